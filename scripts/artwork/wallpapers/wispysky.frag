// High clouds that drift and dissolve, without a seam where the film starts again.
float wisps(vec2 p, float phase, float seed) {
  vec2 q = turn(0.2) * p * vec2(0.95, 2.3) + vec2(-0.42 * phase, 0.05 * phase) + seed;
  vec2 stretch = vec2(fbm(q * 0.8 + 3.0, 3), fbm(q * 0.8 + 13.0 + 0.12 * phase, 3));
  float veil = fbm(q * 0.7 + stretch * 1.1, 4);
  float hair = fbm(vec2(q.x * 1.5 + stretch.x * 1.7, q.y * 4.4 + stretch.y * 3.0), 6);
  return veil * 0.9 + hair * 0.75;
}
vec3 paint(vec2 p) {
  grain = 0.006;
  vec3 colour = blend(rgb(0xcfe6f7), rgb(0x3f86d4), ease(-0.15, 0.95, p.y + 0.08 * p.x));
  colour = blend(colour, rgb(0x2a62b4), 0.7 * ease(0.55, 1.35, p.y));
  // Two skies take turns; each jumps back while it is invisible.
  float a = fract(time), b = fract(time + 0.5);
  vec2 share = vec2(1.0 - abs(2.0 * a - 1.0), 1.0 - abs(2.0 * b - 1.0));
  float cloud = (wisps(p, a, 0.0) * share.x + wisps(p, b, 5.3) * share.y) / length(share);
  float cover = ease(-0.12, 0.72, cloud);
  vec3 white = blend(rgb(0xffffff), rgb(0xffe9d6), ease(0.6, 0.0, p.y));
  return blend(colour, white, cover * 0.92);
}
