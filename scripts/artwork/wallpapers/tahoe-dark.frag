#include "lake.glsl"
vec3 paint(vec2 p) {
  vec3 colour = lakeView(p, Lake(
    rgb(0x060b24), rgb(0x12275a), rgb(0x2c5a8c), rgb(0x9ec4ff) * 0.35,
    rgb(0x1d3c6c), rgb(0x050a1c), rgb(0x2c4f80), vec2(0.52, 0.78), 0.028));
  return colour;
}
