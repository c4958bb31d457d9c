// A paper coast at sunset.
#include "papercut.glsl"
float edge(float x, int i) {
  float n = float(i);
  return 0.66 - n * 0.098 + (0.05 + 0.004 * n) * sin(x * (2.3 + 0.35 * n) + n * 2.1 + 0.5)
    + 0.022 * sin(x * (5.1 - 0.3 * n) + n * 4.0);
}
vec3 sheetColour(vec2 p, int i) {
  vec3 sheets[7] = vec3[7](rgb(0xffb27c), rgb(0xfa8a63), rgb(0xe8606a), rgb(0xb94a7c), rgb(0x74407f),
    rgb(0x3d3670), rgb(0x1d2450));
  return sheets[i] * (0.92 + 0.16 * p.x / 1.78);
}
vec3 paint(vec2 p) {
  vec2 sun = vec2(1.2, 0.67);
  vec3 sky = blend(rgb(0xffe0ab), rgb(0xffc08f), ease(0.55, 1.1, p.y));
  float away = length(p - sun);
  float disc = ease(0.1925, 0.191, away);
  sky *= 1.0 - 0.2 * (1.0 - disc) * exp(-max(length(p - sun + vec2(-0.006, 0.014)) - 0.19, 0.0) * 60.0);
  sky = mix(sky, blend(rgb(0xfff3d0), rgb(0xffdf9f), ease(0.85, 0.5, p.y)), disc);
  return stack(p, sky, 7, vec2(0.35, 0.94), 0.035);
}
