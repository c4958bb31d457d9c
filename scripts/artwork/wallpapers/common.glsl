#version 300 es
precision highp float;
precision highp int;

uniform vec2 resolution;
uniform int samples;
uniform float time;
out vec4 result;

const float PI = 3.14159265;

// Integer hashing: the usual sine trick repeats visibly over a large picture.
uint scramble(uint v) {
  v = v * 747796405u + 2891336453u;
  v = ((v >> ((v >> 28u) + 4u)) ^ v) * 277803737u;
  return (v >> 22u) ^ v;
}
float random(ivec3 p) {
  uint h = scramble(uint(p.x) + scramble(uint(p.y) + scramble(uint(p.z) + 1013u)));
  return float(h >> 8u) / 16777216.0;
}
float random(vec2 cell) { return random(ivec3(ivec2(floor(cell)), 0)); }

vec3 gradientAt(ivec3 p) {
  return normalize(vec3(random(p), random(p + ivec3(71, 0, 0)), random(p + ivec3(0, 131, 0))) - 0.5001);
}
// Gradient noise, about -0.7 to 0.7, smooth in its second derivative too.
float noise(vec3 p) {
  ivec3 i = ivec3(floor(p));
  vec3 f = fract(p);
  vec3 u = f * f * f * (f * (f * 6.0 - 15.0) + 10.0);
  float n[8];
  for (int c = 0; c < 8; c++) {
    ivec3 o = ivec3(c & 1, (c >> 1) & 1, c >> 2);
    n[c] = dot(gradientAt(i + o), f - vec3(o));
  }
  return mix(
    mix(mix(n[0], n[1], u.x), mix(n[2], n[3], u.x), u.y),
    mix(mix(n[4], n[5], u.x), mix(n[6], n[7], u.x), u.y), u.z) * 1.6;
}
float slope(ivec2 cell, vec2 offset) {
  float angle = random(ivec3(cell, 77)) * 2.0 * PI;
  return dot(vec2(cos(angle), sin(angle)), offset);
}
float noise(vec2 p) {
  ivec2 i = ivec2(floor(p));
  vec2 f = fract(p);
  vec2 u = f * f * f * (f * (f * 6.0 - 15.0) + 10.0);
  return mix(
    mix(slope(i, f), slope(i + ivec2(1, 0), f - vec2(1, 0)), u.x),
    mix(slope(i + ivec2(0, 1), f - vec2(0, 1)), slope(i + ivec2(1, 1), f - 1.0), u.x), u.y) * 1.4;
}
float fbm(vec3 p, int octaves) {
  float sum = 0.0, size = 0.5;
  for (int i = 0; i < octaves; i++) {
    sum += noise(p) * size;
    p = p.yzx * 2.03 + vec3(17.1, 3.7, 9.2);
    size *= 0.5;
  }
  return sum;
}
float fbm(vec2 p, int octaves) {
  float sum = 0.0, size = 0.5;
  for (int i = 0; i < octaves; i++) {
    sum += noise(p) * size;
    p = mat2(1.6, 1.2, -1.2, 1.6) * p + vec2(17.1, 3.7);
    size *= 0.5;
  }
  return sum;
}

vec3 rgb(int hex) {
  vec3 c = vec3((hex >> 16) & 255, (hex >> 8) & 255, hex & 255) / 255.0;
  return pow(c, vec3(2.2));
}
// A gradient through colours that keeps its brightness on the way.
vec3 blend(vec3 a, vec3 b, float t) {
  t = clamp(t, 0.0, 1.0);
  return pow(mix(pow(a, vec3(1.0 / 2.2)), pow(b, vec3(1.0 / 2.2)), t), vec3(2.2));
}
float ease(float from, float to, float v) {
  float t = clamp((v - from) / (to - from), 0.0, 1.0);
  return t * t * t * (t * (t * 6.0 - 15.0) + 10.0);
}
mat2 turn(float angle) { return mat2(cos(angle), sin(angle), -sin(angle), cos(angle)); }

// Rolls bright light off softly instead of cutting it.
vec3 film(vec3 x) {
  vec3 over = max(x - 0.7, 0.0);
  return min(x, 0.7) + 0.3 * (1.0 - exp(-over / 0.3));
}

// p.y runs from 0 at the bottom to 1 at the top, p.x from 0 to the picture's ratio.
vec3 paint(vec2 p);

float grain = 0.012;
// Counts the samples of a pixel, for pictures that scatter their own.
int pass = 0;

//PICTURE

void main() {
  vec3 sum = vec3(0.0);
  for (pass = 0; pass < samples; pass++) {
    vec2 jitter = fract(vec2(0.7548776662, 0.5698402910) * float(pass) + 0.5);
    sum += paint((gl_FragCoord.xy - 0.5 + jitter) / resolution.y);
  }
  vec3 colour = pow(max(film(sum / float(samples)), 0.0), vec3(1.0 / 2.2));
  ivec3 pixel = ivec3(gl_FragCoord.xy, int(time * 4096.0));
  float a = random(pixel), b = random(pixel + ivec3(0, 0, 9001));
  // Two dice make a triangular spread, which hides the steps between 8-bit shades completely.
  result = vec4(colour + (a + b - 1.0) * max(grain, 1.0 / 255.0), 1.0);
}
