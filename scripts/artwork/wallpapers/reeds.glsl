// Soft light seen through a pane of fluted glass.
vec3 behind(vec2 p);

vec3 throughReeds(vec2 p, float count, float bend) {
  float reed = p.x * count;
  float across = fract(reed) - 0.5;
  float middle = (floor(reed) + 0.5) / count;
  // Each flute is a lens: it shows a wide stretch of the light, mirrored, and stretches it upwards.
  float lens = asin(clamp(across * 1.96, -0.98, 0.98)) / PI * 2.0;
  vec2 seen = vec2(middle - lens * bend, p.y + 0.05 * lens * lens + 0.012 * sin(floor(reed) * 2.4));
  vec3 colour = behind(seen);
  float side = abs(across) * 2.0;
  colour *= 1.0 - 0.34 * pow(side, 7.0);
  colour += 0.16 * (0.3 + colour) * exp(-pow((across + 0.27) * 9.0, 2.0));
  return colour;
}
