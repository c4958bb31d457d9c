// Northern lights over a frozen plain.
vec3 curtain(vec2 p, float seed, vec3 low, vec3 high, float foot, float tall) {
  // The curtain hangs in loops, so that the same place can be seen through it twice.
  float loop = 0.1 * noise(vec2(p.x * 1.4 + seed, 1.0));
  float along = p.x + 0.22 * sin(p.x * 2.1 + seed) + loop;
  float above = p.y - foot - 0.9 * loop - 0.07 * sin(p.x * 2.3 + seed * 1.7);
  float rays = 0.78 + 0.42 * noise(vec2(along * 9.0 + seed, 0.3 * p.y)) + 0.24 * noise(vec2(along * 31.0 + seed, 0.5 * p.y));
  float reach = tall * (0.8 + 0.5 * noise(vec2(along * 2.6 + seed, 9.0)));
  float shine = above < 0.0 ? exp(above * 26.0) : exp(-above / reach * 2.6);
  shine *= 0.78 + 0.6 * exp(-abs(above) * 40.0);
  float power = 0.62 + 0.7 * noise(vec2(p.x * 1.2 + seed * 2.0, 14.0));
  return blend(low, high, max(above, 0.0) / reach * 1.15) * shine * max(rays, 0.0) * max(power, 0.05);
}
vec3 paint(vec2 p) {
  grain = 0.016;
  float line = 0.17;
  bool mirrored = p.y < line;
  vec2 q = p;
  if (mirrored) {
    float below = line - p.y;
    q = vec2(p.x + 0.012 * noise(vec2(p.x * 5.0, log(below + 0.01) * 12.0)), line + below * 1.9);
  }
  vec3 colour = blend(rgb(0x0d3350), rgb(0x040818), ease(line, 1.0, q.y));
  vec2 cell = floor(q * 90.0);
  float star = random(cell);
  if (star < 0.09 && !mirrored) {
    vec2 place = 0.25 + 0.5 * vec2(random(cell + 311.0), random(cell + 733.0));
    colour += exp(-pow(length(fract(q * 90.0) - place), 2.0) * 90.0) * (0.2 + 1.4 * pow(star / 0.09, 6.0)) * ease(0.3, 0.7, q.y);
  }
  colour += curtain(q, 3.0, rgb(0x2ef0a0), rgb(0x3a55d8), 0.5, 0.34) * 0.62;
  colour += curtain(q, 17.0, rgb(0x5dffb4), rgb(0x9a48e0), 0.37, 0.5) * 0.95;
  colour += curtain(q + vec2(0.3, 0.0), 41.0, rgb(0x38e8c0), rgb(0xe04aa8), 0.64, 0.3) * 0.42;
  if (mirrored) return colour * 0.62 + rgb(0x0a2236) * 0.2;
  float top = line + 0.05 + 0.07 * noise(vec2(p.x * 2.7, 3.0)) + 0.018 * noise(vec2(p.x * 8.0, 5.0)) + 0.006 * noise(vec2(p.x * 30.0, 7.0));
  return p.y < top ? blend(rgb(0x040b16), rgb(0x0f3a4c), ease(0.06, 0.0, p.y - line)) : colour;
}
