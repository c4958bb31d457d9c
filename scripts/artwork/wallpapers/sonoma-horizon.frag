// Nothing but sea and sky.
vec3 paint(vec2 p) {
  grain = 0.02;
  float line = 0.36;
  vec2 sun = vec2(0.889, line + 0.035);
  bool water = p.y < line;
  float high = water ? line + (line - p.y) * 1.25 : p.y;
  vec3 colour = blend(rgb(0xffd3a1), rgb(0xf58e8e), ease(line, line + 0.2, high));
  colour = blend(colour, rgb(0x8468b4), ease(line + 0.08, line + 0.42, high));
  colour = blend(colour, rgb(0x2c3f8c), ease(line + 0.3, line + 0.8, high));
  vec2 from = vec2(p.x, high) - sun;
  colour += rgb(0xffb070) * 0.6 * exp(-length(from * vec2(0.5, 1.0)) * 7.0);
  if (!water) {
    colour += rgb(0xfff0c8) * 2.0 * ease(0.0575, 0.0565, length(from));
    return colour;
  }
  float below = line - p.y;
  float waves = log(below + 0.006) * 13.0;
  float swell = fbm(vec2(p.x * 1.7 / (below + 0.14) + waves * 0.3, waves), 5);
  colour = colour * (0.72 + 0.22 * swell) * vec3(0.86, 0.9, 1.02);
  float path = exp(-pow((p.x - sun.x) / (0.05 + below * 0.34), 2.0));
  colour += rgb(0xffc58a) * path * ease(-0.08, 0.42, swell) * (0.95 - below * 1.4);
  return mix(colour, rgb(0xffd9b0), 0.5 * exp(-below * 110.0));
}
