// Dawn: a grainy mesh of warm and cool light.
vec3 lightAt(vec3 colour, vec2 p, vec2 centre, vec2 reach, vec3 tone) {
  vec2 q = (p - centre) / reach;
  return blend(colour, tone, exp(-dot(q, q)));
}
vec3 paint(vec2 p) {
  grain = 0.035;
  vec2 q = p + 0.17 * vec2(noise(p * 1.25 + 3.0), noise(p * 1.25 + 11.0));
  vec3 colour = blend(rgb(0x39499c), rgb(0xf6d5c0), ease(0.0, 1.0, q.y));
  colour = lightAt(colour, q, vec2(1.6, 0.98), vec2(0.75, 0.5), rgb(0xa9c6f2));
  colour = lightAt(colour, q, vec2(0.2, 0.66), vec2(0.6, 0.42), rgb(0xff9468));
  colour = lightAt(colour, q, vec2(0.86, 0.42), vec2(0.55, 0.24), rgb(0xf47f9c));
  colour = lightAt(colour, q, vec2(1.62, 0.2), vec2(0.5, 0.4), rgb(0x6a55c0));
  return lightAt(colour, q, vec2(0.1, 0.0), vec2(0.55, 0.34), rgb(0x222a6c));
}
