// The paper coast under the moon.
#include "papercut.glsl"
float edge(float x, int i) {
  float n = float(i);
  return 0.6 - n * 0.092 + (0.06 + 0.004 * n) * sin(x * (2.0 + 0.3 * n) + n * 1.7 + 2.4)
    + 0.02 * sin(x * (4.6 + 0.4 * n) + n * 3.0);
}
vec3 sheetColour(vec2 p, int i) {
  vec3 sheets[7] = vec3[7](rgb(0x3c5f9e), rgb(0x2f4c8a), rgb(0x273b74), rgb(0x212e60), rgb(0x1a234d),
    rgb(0x13193a), rgb(0x0c1028));
  return sheets[i] * (1.14 - 0.25 * p.x / 1.78);
}
vec3 paint(vec2 p) {
  vec2 moon = vec2(0.5, 0.74);
  vec3 sky = blend(rgb(0x2e4a86), rgb(0x141d48), ease(0.5, 1.05, p.y));
  sky = blend(sky, rgb(0x4c74b8), 0.5 * exp(-length(p - moon) * 3.2));
  float disc = ease(0.1015, 0.1, length(p - moon));
  sky *= 1.0 - 0.35 * (1.0 - disc) * exp(-max(length(p - moon + vec2(-0.005, 0.012)) - 0.1, 0.0) * 70.0);
  sky = mix(sky, blend(rgb(0xfff4da), rgb(0xd8dcf2), ease(0.8, 0.66, p.y)), disc);
  return stack(p, sky, 7, vec2(-0.25, 0.97), 0.035);
}
