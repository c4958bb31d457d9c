// Afternoon sun on a plastered wall, through a window and the leaves before it.
vec2 twig(float branch, float along) {
  vec2 root = vec2(1.95 - 0.3 * branch, 1.14 - 0.3 * branch);
  float bend = 2.75 + 0.2 * branch + along * (0.36 - 0.1 * branch);
  return root + along * vec2(cos(bend), sin(bend));
}
float leafShade(vec2 p, float blur) {
  float shade = 0.0;
  for (int branch = 0; branch < 3; branch++) {
    float b = float(branch);
    vec2 before = twig(b, 0.0);
    for (int i = 0; i < 14; i++) {
      float along = 0.08 + float(i) * 0.083;
      vec2 stem = twig(b, along);
      vec2 run = stem - before;
      float t = clamp(dot(p - before, run) / dot(run, run), 0.0, 1.0);
      shade = max(shade, 0.8 * ease(blur * 1.2 + 0.004, -blur, length(p - before - run * t) - 0.004 + 0.003 * along));
      float heading = atan(run.y, run.x);
      before = stem;
      float side = i % 2 == 0 ? 1.0 : -1.0;
      float tilt = heading + side * (0.8 - 0.3 * along) + 0.25 * (random(vec2(float(i), b)) - 0.5);
      float size = 0.17 * (1.0 - 0.45 * along) * (0.8 + 0.4 * random(vec2(float(i) + 40.0, b)));
      vec2 q = turn(tilt) * (p - stem);
      float l = clamp(q.x / size, 0.0, 1.0);
      float wide = size * 0.27 * pow(max(sin(pow(l, 0.8) * PI), 0.0), 0.85);
      float away = max(abs(q.y) - wide, max(-q.x, q.x - size));
      shade = max(shade, ease(blur, -blur * 0.9, away) * 0.95);
    }
  }
  return shade;
}
vec3 paint(vec2 p) {
  grain = 0.014;
  vec2 q = vec2(p.x - 0.42 * (1.0 - p.y), p.y + 0.16 * p.x);
  vec2 cell = abs(fract((q - vec2(0.05, 0.11)) * vec2(1.85, 1.55)) - 0.5);
  float blur = 0.02 + 0.03 * (1.0 - p.y);
  float bars = max(ease(0.47 - blur, 0.47 + blur, cell.x), ease(0.472 - blur, 0.472 + blur, cell.y));
  float frame = ease(0.0, 0.08, q.x + 0.12) * ease(0.0, 0.07, q.y - 0.13);
  float sun = frame * (1.0 - bars) * (1.0 - 0.85 * leafShade(p, 0.012 + 0.012 * (1.0 - p.y)));
  float plaster = fbm(p * 7.0, 6) + 0.5 * fbm(p * 42.0, 4);
  vec3 wall = blend(rgb(0xe9d6c0), rgb(0xdcc3aa), ease(0.0, 1.8, p.x + 0.3 * p.y)) * (1.0 + 0.035 * plaster);
  return wall * (rgb(0x8d93b4) * 0.95 + rgb(0xffdfae) * 0.75 * sun);
}
