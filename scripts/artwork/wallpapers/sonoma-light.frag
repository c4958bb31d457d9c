#include "hills.glsl"
vec3 paint(vec2 p) {
  return hillsView(p, Hills(
    rgb(0x5fa8e0), rgb(0xfbe3bd), rgb(0xffd6a0), rgb(0x8fb8dc) * 0.55, rgb(0x9db35a), rgb(0x3f6a34),
    rgb(0xe6d3b0), normalize(vec3(-0.86, 0.26, 0.44)), 0.36));
}
