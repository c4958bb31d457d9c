#include "lake.glsl"
vec3 paint(vec2 p) {
  return lakeView(p, Lake(
    rgb(0x4f97d8), rgb(0xa6d0ea), rgb(0xffd9bd), rgb(0xffb27a) * 0.62,
    rgb(0x9cb9d6), rgb(0x24547d), rgb(0xf3e6df), vec2(1.13, 0.5), 0.0));
}
