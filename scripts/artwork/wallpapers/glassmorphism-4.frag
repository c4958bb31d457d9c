// Polished glass pebbles, lit from behind.
float pebbles(vec3 p) {
  float all = 1e3;
  vec4 stones[6] = vec4[6](vec4(-2.75, 1.0, 0.0, 1.3), vec4(-1.5, -1.62, 0.4, 0.86), vec4(2.75, -0.95, -0.1, 1.36),
    vec4(1.35, 1.72, 0.5, 0.74), vec4(-0.1, 0.35, 0.9, 0.5), vec4(0.72, -0.62, 0.6, 0.3));
  for (int i = 0; i < 6; i++) {
    vec3 q = p - stones[i].xyz;
    q.xy = turn(float(i) * 0.9 + 0.4) * q.xy;
    q *= vec3(0.86, 1.12, 1.2);
    float d = length(q) - stones[i].w;
    float k = clamp(0.5 + 0.5 * (all - d) / 0.16, 0.0, 1.0);
    all = mix(all, d, k) - 0.16 * k * (1.0 - k);
  }
  return all * 0.82;
}
vec3 lightRoom(vec3 ray) {
  vec2 q = ray.xy / (abs(ray.z) + 0.55);
  q += 0.12 * vec2(noise(q * 1.6), noise(q * 1.6 + 5.0));
  vec3 colour = blend(rgb(0x1b2470), rgb(0x5b57d8), ease(-0.9, 0.9, q.y));
  colour = blend(colour, rgb(0xff6a5c), exp(-dot(q - vec2(-0.62, 0.15), q - vec2(-0.62, 0.15)) * 5.0));
  colour = blend(colour, rgb(0x2fd6c8), 0.95 * exp(-dot(q - vec2(0.72, -0.22), q - vec2(0.72, -0.22)) * 4.5));
  colour = blend(colour, rgb(0xffc66e), 0.9 * exp(-dot(q - vec2(0.1, 0.62), q - vec2(0.1, 0.62)) * 9.0));
  return colour;
}
vec3 pebbleNormal(vec3 p) {
  vec2 e = vec2(0.0015, 0.0);
  return normalize(vec3(pebbles(p + e.xyy) - pebbles(p - e.xyy), pebbles(p + e.yxy) - pebbles(p - e.yxy),
    pebbles(p + e.yyx) - pebbles(p - e.yyx)));
}
vec3 paint(vec2 p) {
  grain = 0.016;
  vec3 eye = vec3(0.0, 0.0, -5.2);
  vec3 ray = normalize(vec3(p.x - 0.889, p.y - 0.5, 1.35));
  vec3 backdrop = lightRoom(normalize(ray + vec3(0.0, 0.0, -0.2)));
  float t = 3.0;
  bool hit = false;
  for (int i = 0; i < 90; i++) {
    float d = pebbles(eye + ray * t);
    if (d < 0.0008) { hit = true; break; }
    t += d;
    if (t > 9.0) break;
  }
  if (!hit) return backdrop;
  vec3 at = eye + ray * t;
  vec3 normal = pebbleNormal(at);
  float facing = max(dot(-ray, normal), 0.0);
  vec3 colour = vec3(0.0);
  for (int c = 0; c < 3; c++) {
    // Each colour bends a little differently.
    vec3 inward = refract(ray, normal, 1.0 / (1.38 + 0.03 * float(c)));
    float s = 0.05;
    for (int i = 0; i < 40; i++) {
      float d = -pebbles(at + inward * s);
      if (d < 0.001) break;
      s += max(d, 0.01);
    }
    vec3 exitNormal = -pebbleNormal(at + inward * s);
    vec3 outward = refract(inward, exitNormal, 1.38 + 0.03 * float(c));
    if (dot(outward, outward) < 0.1) outward = reflect(inward, exitNormal);
    colour[c] = lightRoom(outward)[c] * exp(-s * 0.1) * 1.15;
  }
  vec3 mirrored = reflect(ray, normal);
  float window = ease(0.2, 0.02, length((mirrored.xy - vec2(-0.42, 0.7)) * vec2(0.9, 1.3)));
  float rim = 0.04 + 0.96 * pow(1.0 - facing, 4.5);
  return mix(colour, lightRoom(mirrored) * 1.5 + 0.12, rim) + vec3(0.85, 0.92, 1.0) * window * 0.9;
}
