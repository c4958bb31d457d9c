// Thick soft bands, bent into nested arches.
struct Arch { vec2 centre; float inner; float wide; int count; float turned; };

// Distance from the middle of the nearest band (-1 to 1), its number, and whether the point is on it.
vec3 bandAt(vec2 p, Arch arch) {
  vec2 q = turn(arch.turned) * (p - arch.centre);
  float from = q.y > 0.0 ? length(q) : abs(q.x);
  float place = (from - arch.inner) / arch.wide;
  float on = place > 0.0 && place < float(arch.count) ? 1.0 : 0.0;
  return vec3(fract(place) * 2.0 - 1.0, floor(place), on);
}
vec3 drawArch(vec3 colour, vec2 p, Arch arch, vec3 tones[5], float gloss) {
  vec2 q = turn(arch.turned) * (p - arch.centre);
  float from = q.y > 0.0 ? length(q) : abs(q.x);
  float outer = arch.inner + arch.wide * float(arch.count);
  vec2 s = turn(arch.turned) * (p - arch.centre + vec2(-0.012, 0.03));
  float shadowFrom = s.y > 0.0 ? length(s) : abs(s.x);
  float beyond = max(shadowFrom - outer, arch.inner - shadowFrom);
  colour *= 1.0 - 0.42 * ease(0.075, -0.03, beyond);
  vec3 band = bandAt(p, arch);
  if (band.z < 0.5) return colour;
  vec2 outward = q.y > 0.0 ? normalize(q) : vec2(sign(q.x), 0.0);
  outward = outward * turn(arch.turned);
  float bulge = sqrt(max(1.0 - band.x * band.x, 0.0));
  vec3 normal = normalize(vec3(outward * band.x * 0.95, bulge + 0.12));
  vec3 light = normalize(vec3(-0.45, 0.75, 0.62));
  float lit = 0.5 + 0.5 * dot(normal, light);
  vec3 tone = tones[int(band.y) % 5];
  vec3 own = tone * (0.28 + 0.95 * lit * lit);
  own += gloss * pow(max(dot(reflect(vec3(0, 0, -1), normal), light), 0.0), 14.0) * (0.4 + tone);
  return own * (1.0 - 0.45 * pow(abs(band.x), 9.0));
}
