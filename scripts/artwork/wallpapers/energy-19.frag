// A bundle of glowing threads.
vec3 paint(vec2 p) {
  grain = 0.014;
  vec3 colour = blend(rgb(0x05030f), rgb(0x1b0b34), ease(-0.1, 1.1, 1.0 - p.y)) ;
  const int threads = 64;
  for (int i = 0; i < threads; i++) {
    float n = float(i) / float(threads - 1);
    float x = p.x * 1.35;
    float twist = sin(x * 1.25 + n * 2.5 + 0.6) * 0.5 + 0.5;
    float y = 0.47 + 0.2 * sin(x * 1.05 + 0.3) + (n - 0.5) * (0.72 * twist + 0.05) + 0.05 * sin(x * 2.7 + n * 5.0);
    float slant = 0.27 * cos(x * 1.05 + 0.3) + (n - 0.5) * 0.56 * cos(x * 1.25 + n * 2.5 + 0.6);
    float away = abs(p.y - y) / sqrt(1.0 + slant * slant);
    vec3 hue = blend(rgb(0xff7a3c), rgb(0xe0389a), n * 2.0);
    hue = blend(hue, rgb(0x5a6bff), n * 2.0 - 1.0);
    float bright = 0.35 + 0.65 * pow(0.5 + 0.5 * sin(p.x * 2.1 + n * 7.0), 2.0);
    colour += hue * bright * (0.00042 / (away + 0.0009) + 0.011 * exp(-away * 26.0));
  }
  return colour;
}
