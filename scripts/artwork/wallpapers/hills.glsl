// Rolling hills, combed with rows of vines.
#include "land.glsl"
struct Hills {
  vec3 skyTop, skyLow, sunColour, shade, rowLight, rowDark, haze;
  vec3 sun;
  float hazeAmount;
};

float ground(vec2 at) {
  float height = 1.05 * noise(at * 0.19 + 3.3) + 0.34 * noise(at * 0.45 + 9.1) + 0.03 * noise(at * 1.3);
  return height * (0.8 + 0.035 * at.y);
}

vec3 hillSky(vec3 ray, Hills h) {
  vec3 colour = blend(h.skyLow, h.skyTop, ease(-0.02, 0.42, ray.y));
  float towards = max(dot(ray, h.sun), 0.0);
  colour += h.sunColour * (0.35 * pow(towards, 10.0) + 0.5 * pow(towards, 90.0));
  vec2 drift = ray.xz / (ray.y + 0.12) * vec2(0.6, 1.4);
  float cloud = ease(0.05, 0.55, fbm(drift + fbm(drift * 0.7, 3), 5)) * ease(0.03, 0.2, ray.y);
  return blend(colour, h.skyLow + h.sunColour * pow(towards, 6.0) * 0.4, cloud * 0.5);
}

vec3 hillsView(vec2 p, Hills h) {
  vec3 eye = vec3(0.6, 1.28, -2.2);
  vec3 ray = normalize(vec3(p.x - 0.889, p.y - 0.62, 1.25));
  vec3 sky = hillSky(ray, h);
  float t = walk(eye, ray, 46.0, 420);
  if (t < 0.0) return sky;
  vec3 at = eye + ray * t;
  vec3 normal = groundNormal(at.xz, 0.012 + 0.002 * t);
  // Each field is planted in its own direction; far rows melt together.
  vec2 cell = at.xz * 0.3 + 0.35 * vec2(noise(at.xz * 0.35), noise(at.xz * 0.35 + 40.0));
  float field = random(floor(cell) + 50.0);
  vec2 along = vec2(cos(field * 2.6 + 0.3), sin(field * 2.6 + 0.3));
  float phase = dot(at.xz, along) * 46.0 + 2.0 * noise(at.xz * 0.8);
  float leaves = 0.5 * noise(at.xz * 34.0) + 0.35 * noise(at.xz * 80.0);
  float near = 1.0 - ease(2.0, 9.0, t);
  float vine = ease(-0.5, 0.45, sin(phase) + leaves * near);
  vine = mix(0.6, vine, 0.25 + 0.75 * near);
  // A row is a hedge: one of its sides faces the sun.
  float flank = cos(phase) * dot(along, normalize(h.sun.xz)) * near;
  normal = normalize(normal - 0.5 * flank * vec3(along.x, 0.0, along.y) * vine * sign(dot(along, h.sun.xz)));
  vec3 soil = blend(h.rowLight, h.sunColour, 0.35);
  vec3 leaf = blend(h.rowDark, h.rowLight, 0.35 + 0.3 * (field - 0.5) + 0.5 * leaves * near + 0.2 * noise(at.xz * 1.1));
  leaf = blend(soil, leaf, vine);
  float direct = max(dot(normal, h.sun), 0.0) * sunlight(at + normal * 0.01, h.sun, 7.0);
  float open = 0.5 + 0.5 * normal.y;
  vec3 colour = leaf * (h.sunColour * 3.0 * direct + h.shade * open);
  float towards = max(dot(ray, h.sun), 0.0);
  vec3 air = h.haze + h.sunColour * 0.55 * pow(towards, 7.0);
  return mix(colour, air, 1.0 - exp(-t * t * h.hazeAmount * 0.01 - t * h.hazeAmount * 0.06));
}
