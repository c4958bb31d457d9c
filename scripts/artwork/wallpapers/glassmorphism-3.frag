// Frosted panes before bright discs.
float box(vec2 p, vec2 extent, float corner) {
  vec2 d = abs(p) - extent + corner;
  return length(max(d, 0.0)) + min(max(d.x, d.y), 0.0) - corner;
}
vec3 lamp(vec3 colour, vec2 p, vec2 centre, float radius, vec3 upper, vec3 lower, float blur) {
  vec2 q = p - centre;
  vec3 own = blend(lower, upper, 0.5 + q.y / radius * 0.5 + q.x / radius * 0.18);
  return mix(colour, own, ease(radius + blur, radius - blur, length(q)));
}
vec3 scenery(vec2 p, float blur) {
  vec3 colour = blend(rgb(0xdfe6ff), rgb(0xf7dff0), ease(0.0, 1.78, p.x + 0.3 * p.y));
  colour = blend(colour, rgb(0xb9c9ff), 0.8 * exp(-length(p - vec2(0.1, 0.0)) * 2.0));
  colour = lamp(colour, p, vec2(0.27, 0.74), 0.27, rgb(0xffa46b), rgb(0xf0447f), blur);
  colour = lamp(colour, p, vec2(1.52, 0.27), 0.33, rgb(0x63c6ff), rgb(0x4a4ff0), blur);
  colour = lamp(colour, p, vec2(0.42, 0.05), 0.16, rgb(0xc58bff), rgb(0x7b5cf5), blur);
  return lamp(colour, p, vec2(1.19, 0.93), 0.13, rgb(0xffdf80), rgb(0xff9b54), blur);
}
vec3 pane(vec3 colour, vec2 p, vec2 centre, vec2 extent, float angle) {
  vec2 q = turn(angle) * (p - centre);
  float d = box(q, extent, 0.055);
  float shadow = box(q + vec2(0.0, 0.022), extent, 0.055);
  colour *= 1.0 - 0.2 * ease(0.075, -0.05, shadow) * step(0.0, d);
  if (d > 0.0) return colour;
  vec3 inside = scenery(p, 0.14);
  inside = mix(inside, vec3(1.0), 0.2 + 0.16 * ease(-extent.y, extent.y, q.y));
  inside *= 1.0 + 0.02 * noise(p * 420.0);
  float rim = exp(d * 420.0);
  return mix(inside, vec3(1.0), 0.75 * rim * ease(-0.6, 1.0, dot(normalize(q), vec2(-0.5, 0.86))) + 0.12 * rim);
}
vec3 paint(vec2 p) {
  vec3 colour = scenery(p, 0.0016);
  colour = pane(colour, p, vec2(0.5, 0.38), vec2(0.46, 0.26), 0.16);
  return pane(colour, p, vec2(1.36, 0.62), vec2(0.27, 0.33), -0.12);
}
