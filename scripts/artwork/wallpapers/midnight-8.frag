#include "satin.glsl"
float fold(vec2 p) {
  vec2 q = turn(-0.55) * p;
  q += vec2(0.16, 0.22) * vec2(noise(p * 1.0 + 2.0), noise(p * 1.2 + 8.0));
  float bend = q.y * 7.5 + 1.5 * noise(vec2(q.x * 0.8, q.y * 1.3) + 4.0) + 0.7 * sin(q.x * 1.9 + q.y);
  // Narrow ridges between wide hollows, as in a cloth that is held up at points.
  float wave = 1.0 - pow(abs(sin(bend * 0.5)), 0.85);
  return 0.13 * wave * (0.7 + 0.8 * noise(q * vec2(0.9, 0.5) + 7.0)) + 0.012 * sin(bend * 2.0 + q.x * 3.0);
}
vec3 paint(vec2 p) {
  grain = 0.014;
  vec3 normal = foldNormal(p, 0.95);
  float rim = pow(1.0 - normal.z, 1.5);
  vec3 key = normalize(vec3(-0.55, 0.7, 0.5));
  vec3 back = normalize(vec3(0.8, -0.45, 0.35));
  float sheen = pow(max(dot(reflect(vec3(0, 0, -1), normal), key), 0.0), 5.0);
  float cool = pow(max(dot(reflect(vec3(0, 0, -1), normal), back), 0.0), 4.0);
  vec3 colour = blend(rgb(0x04060f), rgb(0x0c1436), 0.5 + 0.5 * normal.y);
  colour += rgb(0x3458e8) * 0.62 * sheen + rgb(0x5c3fd0) * 0.2 * cool;
  colour += rgb(0x9fc4ff) * 0.4 * pow(sheen, 5.0) + rgb(0x2340a0) * 0.1 * rim;
  return colour * (0.7 + 0.4 * ease(-0.2, 1.4, p.y + 0.25 * p.x));
}
