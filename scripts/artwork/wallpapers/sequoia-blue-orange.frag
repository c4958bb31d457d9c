#include "reeds.glsl"
vec3 behind(vec2 p) {
  vec2 q = p + 0.12 * vec2(noise(p * 1.2 + 4.0), noise(p * 1.2 + 19.0));
  vec3 colour = blend(rgb(0x0a1c58), rgb(0x2f7de0), ease(0.1, 1.1, q.y + 0.25 * q.x - 0.2));
  float away = length((q - vec2(0.98, 0.3)) * vec2(0.75, 1.0));
  colour = blend(colour, rgb(0xf0527a), 0.85 * ease(0.72, 0.2, away));
  colour = blend(colour, rgb(0xff8a3d), ease(0.5, 0.12, away));
  return blend(colour, rgb(0xffdc9c), 0.9 * ease(0.3, 0.0, away));
}
vec3 paint(vec2 p) {
  grain = 0.016;
  return throughReeds(turn(0.22) * (p - 0.5) + 0.5, 15.0, 0.2);
}
