#include "arches.glsl"
vec3 paint(vec2 p) {
  grain = 0.014;
  vec3 colour = blend(rgb(0xf6efe6), rgb(0xe4e8f6), ease(0.2, 1.5, p.x));
  vec3 warm[5] = vec3[5](rgb(0xffd56b), rgb(0xffa657), rgb(0xff7a62), rgb(0xf4699a), rgb(0xd992ea));
  vec3 cool[5] = vec3[5](rgb(0xbfe8ff), rgb(0x7cc8fa), rgb(0x5f9cf5), rgb(0x7a82f0), rgb(0xb49cf5));
  vec3 mint[5] = vec3[5](rgb(0xe6f7c4), rgb(0xa9e6b4), rgb(0x62cdb0), rgb(0x3fa9ae), rgb(0x4c86b4));
  colour = drawArch(colour, p, Arch(vec2(1.56, 0.86), 0.1, 0.098, 5, 2.5), cool, 0.16);
  colour = drawArch(colour, p, Arch(vec2(0.3, 0.2), 0.09, 0.104, 5, -0.35), warm, 0.16);
  return drawArch(colour, p, Arch(vec2(1.26, -0.12), 0.07, 0.082, 5, 0.3), mint, 0.16);
}
