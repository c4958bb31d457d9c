#include "hills.glsl"
vec3 paint(vec2 p) {
  return hillsView(p, Hills(
    rgb(0x3d3f8f), rgb(0xff9a6c), rgb(0xff8446), rgb(0x7f6cc4) * 0.6, rgb(0xc9945c), rgb(0x6a4560),
    rgb(0xb8627a), normalize(vec3(0.6, 0.15, 0.78)), 0.42));
}
