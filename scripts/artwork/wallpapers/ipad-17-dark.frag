#include "arches.glsl"
vec3 paint(vec2 p) {
  grain = 0.014;
  vec3 colour = blend(rgb(0x0c0d1a), rgb(0x1a1730), ease(0.2, 1.5, p.x + 0.4 * p.y));
  vec3 ember[5] = vec3[5](rgb(0xff9a4d), rgb(0xe85a4a), rgb(0xb0336a), rgb(0x6c2a7c), rgb(0x382462));
  vec3 deep[5] = vec3[5](rgb(0x6fd0ff), rgb(0x3583e0), rgb(0x2a52b4), rgb(0x27347f), rgb(0x1c2250));
  vec3 moss[5] = vec3[5](rgb(0x7fe3c0), rgb(0x2da795), rgb(0x1b7280), rgb(0x174a64), rgb(0x142c48));
  colour = drawArch(colour, p, Arch(vec2(0.22, 0.92), 0.09, 0.1, 5, 3.6), deep, 0.3);
  colour = drawArch(colour, p, Arch(vec2(1.5, 0.34), 0.1, 0.104, 5, 0.5), ember, 0.3);
  return drawArch(colour, p, Arch(vec2(0.56, -0.16), 0.07, 0.082, 5, -0.2), moss, 0.3);
}
