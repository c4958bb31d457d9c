// Walks along a ray over hilly ground. The picture defines the ground's height.
float ground(vec2 at);

float walk(vec3 eye, vec3 ray, float far, int steps) {
  float t = 0.05;
  for (int i = 0; i < steps; i++) {
    vec3 at = eye + ray * t;
    float above = at.y - ground(at.xz);
    if (above < 0.0006 * t) return t;
    t += above * 0.42 + 0.0004 * t;
    if (t > far) break;
  }
  return -1.0;
}
vec3 groundNormal(vec2 at, float reach) {
  vec2 e = vec2(reach, 0.0);
  return normalize(vec3(
    ground(at - e.xy) - ground(at + e.xy), 2.0 * reach, ground(at - e.yx) - ground(at + e.yx)));
}
float sunlight(vec3 at, vec3 sun, float softness) {
  float light = 1.0, t = 0.03;
  for (int i = 0; i < 36; i++) {
    vec3 p = at + sun * t;
    float above = p.y - ground(p.xz);
    light = min(light, 0.5 + 0.5 * above * softness / t);
    if (light < 0.0) break;
    t += clamp(above * 0.7, 0.03, 0.6);
  }
  light = max(light, 0.0);
  return light * light * (3.0 - 2.0 * light);
}
