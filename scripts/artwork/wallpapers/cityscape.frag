// A city after sunset, lit from its own streets.
vec3 paint(vec2 p) {
  grain = 0.014;
  vec3 colour = blend(rgb(0xff9d72), rgb(0x8a5fa8), ease(0.2, 0.56, p.y));
  colour = blend(colour, rgb(0x1b2358), ease(0.42, 1.02, p.y));
  colour += rgb(0xff7a52) * 0.25 * exp(-length((p - vec2(1.3, 0.28)) * vec2(0.8, 1.6)) * 3.0);
  for (int layer = 0; layer < 5; layer++) {
    float depth = float(layer) / 4.0;
    float wide = mix(26.0, 9.0, depth);
    float x = p.x * wide + float(layer) * 31.7;
    // Two rows of houses a layer, so that roofs overlap.
    for (int row = 0; row < 2; row++) {
      float place = x + float(row) * 0.53;
      float cell = floor(place);
      float dice = random(vec2(cell, float(layer * 2 + row) * 7.0));
      float middle = 1.0 - abs((cell + 0.5 - float(layer) * 31.7) / wide - 1.05) / 1.5;
      float tall = mix(0.2, 0.09, depth) + (0.09 + 0.25 * pow(dice, 2.6)) * mix(1.0, 0.8, depth) * (0.45 + 0.75 * middle);
      float across = fract(place);
      float inset = 0.05 + 0.12 * random(vec2(cell + 3.0, 5.0 + float(layer)));
      if (dice > 0.62) tall -= 0.03 * step(0.36 - inset * 0.5, abs(across - 0.5));
      float mast = dice > 0.86 ? ease(0.022, 0.014, abs(across - 0.5)) * 0.05 : 0.0;
      bool wall = p.y < tall && across > inset * 0.5 && across < 1.0 - inset * 0.5;
      if (!wall && !(p.y < tall + mast)) continue;
      vec3 stone = blend(rgb(0x8d6a9e), rgb(0x0d1030), pow(depth, 0.75));
      stone = blend(stone, rgb(0xff9d7c), 0.34 * (1.0 - depth) * ease(0.3, 0.0, p.y));
      stone *= 0.9 + 0.2 * across;
      vec2 grid = vec2(across * mix(7.0, 11.0, depth), p.y * mix(190.0, 82.0, depth));
      vec2 pane = abs(fract(grid) - 0.5);
      float lamp = random(vec3(floor(grid), 0.0).xy + vec2(cell * 17.0, float(layer) * 91.0));
      float lit = step(lamp, mix(0.05, 0.2, dice * dice)) * step(pane.x, 0.3) * step(pane.y, 0.27) * step(p.y, tall - 0.008);
      vec3 glow = blend(rgb(0xffb764), rgb(0xfff0cc), random(floor(grid) + 5.0));
      colour = mix(stone, glow * mix(0.7, 1.15, depth), lit * mix(0.3, 0.8, depth) * (0.4 + 0.6 * random(floor(grid) + 9.0)));
    }
    colour = blend(colour, blend(rgb(0xffa27c), rgb(0x5a4a90), depth), mix(0.42, 0.16, depth) * ease(0.3, 0.0, p.y));
  }
  return colour;
}
