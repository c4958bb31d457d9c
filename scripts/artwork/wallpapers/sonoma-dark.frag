// A clear night above black hills.
float starLight(vec2 at, float density) {
  vec2 cell = floor(at);
  float chance = random(cell);
  if (chance > density) return 0.0;
  vec2 place = 0.2 + 0.6 * vec2(random(cell + 311.0), random(cell + 733.0));
  float size = random(cell + 97.0);
  float glow = length(fract(at) - place);
  return (0.2 + 3.2 * pow(size, 9.0)) * exp(-glow * glow * mix(420.0, 150.0, pow(size, 8.0)));
}
vec3 paint(vec2 p) {
  vec3 colour = blend(rgb(0x2a4a86), rgb(0x050a20), ease(0.05, 0.95, p.y));
  colour += rgb(0xff9d7a) * 0.2 * exp(-pow(p.y - 0.17, 2.0) * 55.0) * ease(-0.2, 1.3, p.x);
  // The band of the galaxy, split by dust.
  vec2 along = turn(0.87) * (p - vec2(1.02, 0.62));
  vec2 warped = along + 0.06 * vec2(fbm(p * 2.3, 4), fbm(p * 2.3 + 9.0, 4));
  float band = exp(-warped.y * warped.y * 42.0) * ease(0.05, 0.45, p.y);
  float cloud = 0.5 + 0.9 * fbm(along * vec2(3.2, 7.0) + 4.0, 6);
  float dust = ease(0.0, 0.5, fbm(along * vec2(3.6, 9.0) + 31.0, 6)) * exp(-warped.y * warped.y * 260.0);
  float shine = band * cloud * (1.0 - 0.85 * dust);
  colour += shine * blend(rgb(0x7f9dff), rgb(0xffc9b0), exp(-warped.y * warped.y * 120.0) * 0.8) * 0.42;
  float high = ease(0.1, 0.5, p.y);
  colour += high * (starLight(p * 52.0, 0.2) + 0.5 * starLight(p * 150.0 + 40.0, 0.12 + 0.5 * shine)) * vec3(0.86, 0.93, 1.0);
  for (int i = 0; i < 4; i++) {
    float depth = float(i) / 3.0;
    float top = mix(0.245, 0.075, depth) + mix(0.05, 0.085, depth) * noise(vec2(p.x * mix(2.6, 1.2, depth) + float(i) * 7.7, 2.0))
      + 0.012 * noise(vec2(p.x * 6.0 + float(i), 8.0));
    if (p.y > top) continue;
    vec3 hill = blend(rgb(0x22396b), rgb(0x03050f), pow(depth, 0.7));
    colour = blend(hill, rgb(0x3b5590), 0.55 * (1.0 - depth) * ease(0.0, 0.12, top - p.y));
  }
  return colour;
}
