// Dunes in the last sun.
#include "land.glsl"
float ground(vec2 at) {
  vec2 bent = at + vec2(0.9 * noise(at * 0.21 + 7.0), 0.0) + 0.25 * noise(at * 0.6 + 3.0);
  float height = 0.0;
  // The wind heaps sand up slowly and lets it slide down behind the crest.
  for (int i = 0; i < 2; i++) {
    float wide = i == 0 ? 0.24 : 0.62;
    vec2 q = turn(i == 0 ? 0.5 : 0.15) * bent * wide + float(i) * 4.6;
    float phase = fract(q.x + 0.45 * noise(q * vec2(0.5, 0.9) + 13.0));
    float rise = phase < 0.74 ? sin(phase / 0.74 * PI * 0.5) : 1.0 - ease(0.7, 1.0, phase) ;
    float strength = 0.35 + 0.9 * noise(q * 0.8 + 29.0);
    height += rise * max(strength, 0.05) * (i == 0 ? 1.15 : 0.2);
  }
  return height;
}
vec3 paint(vec2 p) {
  vec3 sun = normalize(vec3(-0.83, 0.27, 0.36));
  vec3 eye = vec3(2.4, 1.45, -3.0);
  vec3 ray = normalize(vec3(p.x - 0.889, p.y - 0.66, 1.35));
  vec3 sky = blend(rgb(0xf7b58c), rgb(0x3d5a94), ease(-0.06, 0.34, ray.y));
  sky += rgb(0xff9a5a) * 0.4 * pow(max(dot(ray, sun), 0.0), 5.0);
  float t = walk(eye, ray, 40.0, 260);
  if (t < 0.0) return sky;
  vec3 at = eye + ray * t;
  vec3 normal = groundNormal(at.xz, 0.008 + 0.001 * t);
  float near = 1.0 - ease(1.5, 11.0, t);
  float phase = at.z * 46.0 + at.x * 16.0 + 5.0 * noise(at.xz * 1.7) + 2.2 * noise(at.xz * 5.0);
  normal = normalize(normal + near * 0.16 * vec3(0.35, 0.0, 1.0) * cos(phase));
  float direct = max(dot(normal, sun), 0.0) * sunlight(at + normal * 0.01, sun, 9.0);
  vec3 sand = blend(rgb(0xd98a4e), rgb(0xf0b070), 0.5 + 0.5 * noise(at.xz * 2.0));
  vec3 colour = sand * (rgb(0xffc08a) * 2.3 * direct + rgb(0x5a6fb4) * 0.62 * (0.55 + 0.45 * normal.y));
  return mix(colour, blend(rgb(0xf0a985), rgb(0xd08f8a), 0.4), 1.0 - exp(-t * 0.035 - t * t * 0.0012));
}
