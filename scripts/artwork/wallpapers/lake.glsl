// Misty ranges above still water.
struct Lake {
  vec3 skyTop, skyMiddle, skyLow, glow, far, near, mist;
  vec2 sun;
  float sunSize;
};

float range(float x, float seed) {
  float height = 0.0, size = 0.5, scale = 1.0;
  for (int i = 0; i < 7; i++) {
    float n = noise(vec2(x * scale + seed * 13.7, seed * 5.3 + float(i) * 3.1));
    height += size * (i < 3 ? 1.0 - 2.4 * abs(n) : n * 0.8);
    scale *= 2.07;
    size *= 0.47;
  }
  return height;
}

vec3 skyAbove(vec2 p, Lake lake) {
  vec3 colour = blend(lake.skyLow, lake.skyMiddle, ease(0.25, 0.62, p.y));
  colour = blend(colour, lake.skyTop, ease(0.5, 1.08, p.y));
  float away = length((p - lake.sun) * vec2(0.8, 1.25));
  colour += lake.glow * (0.75 * exp(-away * 5.0) + 0.35 * exp(-away * 1.9));
  vec2 drift = vec2(p.x * 1.3 + p.y * 0.9, p.y * 7.0 - p.x * 0.5);
  float cloud = ease(-0.02, 0.5, fbm(drift + 0.7 * fbm(drift * 0.8 + 5.0, 3), 6)) * ease(0.4, 0.75, p.y);
  colour = blend(colour, lake.mist + lake.glow * exp(-away * 2.2), cloud * 0.5);
  if (lake.sunSize > 0.0) {
    colour += lake.glow * 7.0 * ease(lake.sunSize * 1.05, lake.sunSize * 0.95, length(p - lake.sun));
  }
  return colour;
}

vec3 shore(vec2 p, Lake lake) {
  vec3 colour = skyAbove(p, lake);
  const int count = 6;
  for (int i = 0; i < count; i++) {
    float depth = float(i) / float(count - 1);
    float scale = mix(2.6, 1.15, depth);
    float foot = 0.27;
    float top = foot + mix(0.235, 0.03, pow(depth, 0.8)) + mix(0.1, 0.06, depth) * range(p.x * scale, float(i) + 2.0);
    if (p.y > top) continue;
    float below = top - p.y;
    vec3 rock = blend(lake.far, lake.near, pow(depth, 1.25));
    // Lit flanks: the relief of the range itself, seen through the haze.
    float relief = fbm(vec2(p.x * 9.0 * scale, p.y * 14.0) + float(i) * 9.0, 5);
    rock *= 1.0 + 0.22 * relief * (1.0 - 0.55 * depth);
    float haze = ease(0.0, mix(0.24, 0.12, depth), below) * mix(0.92, 0.35, depth);
    float light = exp(-2.4 * length(p - lake.sun));
    colour = blend(rock, lake.mist + lake.glow * 0.5 * light, haze);
  }
  return colour;
}

vec3 lakeView(vec2 p, Lake lake) {
  float line = 0.27;
  if (p.y > line) return shore(p, lake);
  float below = line - p.y;
  // Waves look flatter and closer together towards the horizon.
  float waves = log(below + 0.015) * 16.0;
  float ripple = fbm(vec2(p.x * 2.2 + waves * 0.2, waves), 4);
  vec3 colour = vec3(0.0);
  for (int i = 0; i < 5; i++) {
    float smear = (float(i) / 4.0 - 0.35) * 0.22 * below;
    colour += shore(vec2(p.x + ripple * 0.006, line + below + ripple * 0.035 * ease(0.0, 0.2, below) + smear), lake);
  }
  colour /= 5.0;
  colour = blend(colour, lake.near * 0.9, 0.08 + 0.36 * ease(0.0, 0.34, below));
  float path = 0.8 * exp(-pow((p.x - lake.sun.x) / (0.035 + below * 0.4), 2.0));
  colour += lake.glow * path * ease(0.12, 0.5, ripple + 0.16) * 0.7;
  return colour + lake.mist * 0.25 * exp(-below * 60.0);
}
