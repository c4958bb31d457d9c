// Sheets of paper, cut in waves and laid over one another.
float edge(float x, int sheet);
vec3 sheetColour(vec2 p, int sheet);

vec3 stack(vec2 p, vec3 backdrop, int count, vec2 light, float lift) {
  vec3 colour = backdrop;
  for (int i = 0; i < count; i++) {
    float top = edge(p.x, i);
    float slant = (edge(p.x + 0.002, i) - edge(p.x - 0.002, i)) / 0.004;
    float away = (p.y - top) / sqrt(1.0 + slant * slant);
    if (away <= 0.0) {
      colour = sheetColour(p, i);
      float fibre = noise(p * vec2(190.0, 210.0) + float(i) * 31.0) + 0.6 * noise(p * vec2(60.0, 420.0));
      colour *= 1.0 + 0.02 * fibre;
      colour += colour * 0.3 * exp(away * 620.0);
    } else {
      float reach = lift * (0.5 + 0.12 * float(i));
      vec2 lifted = p - light * reach;
      float shaded = (lifted.y - edge(lifted.x, i)) / sqrt(1.0 + slant * slant);
      colour *= 1.0 - 0.5 * ease(reach * 1.5, -reach * 0.9, shaded);
      colour *= 1.0 - 0.25 * exp(-away * 130.0);
    }
  }
  return colour;
}
