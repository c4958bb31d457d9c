#include "reeds.glsl"
vec3 behind(vec2 p) {
  vec2 q = p + 0.1 * vec2(noise(p * 1.4), noise(p * 1.4 + 9.0));
  vec3 colour = blend(rgb(0x06143f), rgb(0x1b56c9), ease(0.0, 1.05, q.y));
  colour = blend(colour, rgb(0x8ad8ff), 0.95 * exp(-dot(q - vec2(1.12, 0.74), q - vec2(1.12, 0.74)) * 8.0));
  colour = blend(colour, rgb(0x4f7bff), 0.7 * exp(-dot(q - vec2(0.42, 0.42), q - vec2(0.42, 0.42)) * 9.0));
  return blend(colour, rgb(0x030920), 0.85 * exp(-dot(q - vec2(0.95, 0.05), q - vec2(0.95, 0.05)) * 6.0));
}
vec3 paint(vec2 p) {
  grain = 0.016;
  return throughReeds(p, 18.0, 0.17);
}
