// Cloth that falls in long, soft folds.
float fold(vec2 p);

vec3 foldNormal(vec2 p, float depth) {
  vec2 e = vec2(0.0012, 0.0);
  vec2 slope = vec2(fold(p + e.xy) - fold(p - e.xy), fold(p + e.yx) - fold(p - e.yx)) / (2.0 * e.x);
  return normalize(vec3(-slope * depth, 1.0));
}
