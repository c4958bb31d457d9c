// Above a sea of clouds at sunrise.
float vapour(vec3 at, int detail, bool exact) {
  float top = 1.5 * max(noise(at.xz * 0.23 + 3.0), -0.1) + 0.5 * noise(at.xz * 0.5 + 11.0);
  // Most places are so far above the clouds that their fine shape can't matter.
  float highest = top + 0.51 - at.y * 1.25;
  if (highest < 0.0 && !exact) return highest;
  // Folded noise makes the round heads that rise from a cloud.
  float heads = 0.0, size = 0.5;
  vec3 q = at * 0.72;
  for (int i = 0; i < detail; i++) {
    heads += size * (0.6 - 1.9 * abs(noise(q)));
    q = q.yzx * 2.07 + vec3(17.1, 3.7, 9.2);
    size *= 0.5;
  }
  return top + 0.85 * heads - at.y * 1.25;
}
vec3 paint(vec2 p) {
  vec3 sun = normalize(vec3(0.62, 0.2, 0.62));
  vec3 eye = vec3(0.0, 1.75, 0.0);
  vec3 ray = normalize(vec3(p.x - 0.889, p.y - 0.62, 1.2));
  float towards = max(dot(ray, sun), 0.0);
  vec3 sky = blend(rgb(0xffbf92), rgb(0xf7d3d6), ease(-0.02, 0.16, ray.y));
  sky = blend(sky, rgb(0x4f8ad6), ease(0.05, 0.44, ray.y));
  sky += rgb(0xffb06a) * (0.45 * pow(towards, 14.0) + 0.9 * pow(towards, 420.0));
  vec3 colour = vec3(0.0);
  float clear = 1.0;
  float t = ray.y < 0.0 ? min((1.45 - eye.y) / ray.y, 40.0) : 0.0;
  t = max(t, 0.3) + 0.05 * random(ivec3(gl_FragCoord.xy, 5 + pass));
  if (ray.y < 0.12) {
    for (int i = 0; i < 150; i++) {
      vec3 at = eye + ray * t;
      float thick = vapour(at, t < 9.0 ? 5 : 4, false);
      float pace = 0.04 + 0.02 * t;
      if (thick > 0.0) {
        float lit = vapour(at + sun * 0.32, 3, true);
        float shine = clamp((thick - lit) * 1.25 + 0.3, 0.0, 1.0);
        vec3 cloud = blend(rgb(0x5f78b8), rgb(0xffe0c2), shine) * (0.75 + 0.55 * shine);
        cloud += rgb(0xff9e62) * 0.5 * pow(towards, 6.0) * shine;
        cloud = mix(cloud, sky * 0.5 + rgb(0xf8c4a8) * 0.5, 1.0 - exp(-t * 0.028));
        float cover = clear * (1.0 - exp(-thick * 16.0 * pace));
        colour += cloud * cover;
        clear -= cover;
        if (clear < 0.01) break;
      }
      pace *= 0.7 + 0.6 * random(ivec3(gl_FragCoord.xy, 99 + pass + i * 16));
      t += thick < -0.5 ? pace * 2.0 : pace;
      if (t > 70.0) break;
    }
  }
  return colour + sky * clear;
}
