// Layers of card, cut along the lines of a map.
float relief(vec2 p) {
  vec2 q = p * 1.05 + 0.28 * vec2(noise(p * 0.9 + 5.0), noise(p * 0.9 + 15.0));
  return 0.5 + 0.62 * noise(q + vec2(3.1, 7.7)) + 0.2 * noise(q * 2.1 + 21.0);
}
vec3 paint(vec2 p) {
  grain = 0.014;
  const int levels = 9;
  float height = relief(p);
  vec2 e = vec2(0.002, 0.0);
  float steep = length(vec2(relief(p + e.xy) - relief(p - e.xy), relief(p + e.yx) - relief(p - e.yx))) / (2.0 * e.x) + 0.25;
  vec2 light = vec2(-0.5, 0.87);
  vec3 colour = rgb(0x0e3a4a);
  for (int i = 0; i < levels; i++) {
    float at = 0.16 + float(i) * 0.082;
    float n = float(i) / float(levels - 1);
    float inside = (height - at) / steep;
    vec3 card = blend(rgb(0x12505c), rgb(0x4fb0a0), n * 2.0);
    card = blend(card, rgb(0xf6e3b8), n * 2.0 - 1.0);
    if (inside > 0.0) {
      colour = card * (1.0 + 0.018 * noise(p * vec2(210.0, 180.0) + float(i) * 9.0));
      colour += colour * 0.35 * exp(-inside * 700.0);
    } else {
      float covered = (relief(p + light * 0.026) - at) / steep;
      colour *= 1.0 - 0.52 * ease(-0.026, 0.022, covered);
    }
  }
  return colour;
}
