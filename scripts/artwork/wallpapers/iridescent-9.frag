#include "satin.glsl"
float fold(vec2 p) {
  vec2 q = p * 1.2 + 0.38 * vec2(noise(p * 0.95 + 2.0), noise(p * 0.95 + 12.0));
  q += 0.16 * vec2(noise(q * 2.1 + 31.0), noise(q * 2.1 + 44.0));
  return 0.16 * sin(q.x * 3.1 + q.y * 4.4 + 2.6 * noise(q * 1.1)) + 0.07 * sin(q.y * 7.0 - q.x * 3.0);
}
vec3 paint(vec2 p) {
  grain = 0.014;
  vec3 normal = foldNormal(p, 0.9);
  // A film as thin as a soap bubble's: its colour follows the angle it is seen at.
  float film = fract(1.25 * normal.z + 0.3 * normal.x - 0.24 * normal.y + 1.3 * fold(p) + 0.22 * p.x) * 5.0;
  vec3 tones[6] = vec3[6](rgb(0xa9c8ff), rgb(0xc9b2ff), rgb(0xffb3d9), rgb(0xffd2b0), rgb(0xbdf0e4), rgb(0xa9c8ff));
  int tone = int(film);
  vec3 colour = blend(tones[tone], tones[tone + 1], ease(0.0, 1.0, fract(film)));
  vec3 light = normalize(vec3(-0.4, 0.72, 0.6));
  float lit = max(dot(normal, light), 0.0);
  colour *= mix(rgb(0x7a78c8), vec3(1.08), 0.12 + 0.95 * lit);
  vec3 mirrored = reflect(vec3(0, 0, -1), normal);
  colour += 0.5 * pow(max(dot(mirrored, light), 0.0), 22.0);
  return colour + rgb(0xffd9f0) * 0.2 * pow(max(dot(mirrored, normalize(vec3(0.8, -0.3, 0.5))), 0.0), 6.0);
}
