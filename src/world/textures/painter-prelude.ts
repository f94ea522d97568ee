// The start and the end of every texture painter's fragment program: the same noises and roundings as the
// processor's painters, on 0..255.

export const PAINTER_PRELUDE = /* glsl */ `
precision highp float;
precision highp int;
precision highp sampler2D;

uniform int uD;         // where the job's own numbers start in the table
uniform ivec2 uOrig;    // the job's corner in the atlas
uniform ivec2 uTaille;
uniform ivec4 uI;
uniform vec4 uP[24];
uniform ivec4 uF[8];    // start of the grids, base, octaves
uniform sampler2D uTab;
uniform sampler2D uE0;
uniform sampler2D uE1;
uniform sampler2D uE2;
out vec4 sortie;

float tab(int i) {
  return texelFetch(uTab, ivec2(i & 2047, i >> 11), 0).r;
}
vec4 lire(sampler2D image, int x, int y) {
  return floor(texelFetch(image, ivec2(x, y), 0) * 255.0 + 0.5);
}

// mulberry32; 24 bits are what a float can hold
float alea(uint s) {
  s += 0x6D2B79F5u;
  uint t = (s ^ (s >> 15u)) * (s | 1u);
  t ^= t + (t ^ (t >> 7u)) * (t | 61u);
  return float((t ^ (t >> 14u)) >> 8u) / 16777216.0;
}
float alea(int s) {
  return alea(uint(s));
}

int imod(int a, int m) {
  int r = a % m;
  return r < 0 ? r + m : r;
}

float bruit(int debut, int periode, float x, float y) {
  vec2 c = floor(vec2(x, y));
  vec2 s = vec2(x, y) - c;
  s = s * s * (3.0 - 2.0 * s);
  int i0 = imod(int(c.x), periode);
  int j0 = imod(int(c.y), periode);
  int i1 = i0 + 1 == periode ? 0 : i0 + 1;
  int j1 = j0 + 1 == periode ? 0 : j0 + 1;
  int haut = debut + j0 * periode;
  int bas = debut + j1 * periode;
  return mix(mix(tab(haut + i0), tab(haut + i1), s.x), mix(tab(bas + i0), tab(bas + i1), s.x), s.y);
}

// The number of octaves is known only at run time, so the loop is never unrolled: far shorter compiles.
float fbm(ivec4 d, float u, float v) {
  int debut = d.x;
  int periode = d.y;
  float somme = 0.0;
  float poids = 0.5;
  float total = 0.0;
  for (int k = 0; k < d.z; k++) {
    somme += bruit(debut, periode, u * float(periode), v * float(periode)) * poids;
    total += poids;
    poids *= 0.5;
    debut += periode * periode;
    periode *= 2;
  }
  return somme / total;
}
float fbm(int k, float u, float v) {
  return fbm(uF[k], u, v);
}

float mixJ(float a, float b, float t) { return a + (b - a) * t; }
vec3 mixJ(vec3 a, vec3 b, float t) { return a + (b - a) * t; }
vec4 mixJ(vec4 a, vec4 b, float t) { return a + (b - a) * t; }
float rond(float x) { return floor(x + 0.5); }
vec3 rond(vec3 x) { return floor(x + 0.5); }
vec4 rond(vec4 x) { return floor(x + 0.5); }
float mixC(float a, float b, float t) { return rond(a + (b - a) * clamp(t, 0.0, 1.0)); }
vec3 mixC(vec3 a, vec3 b, float t) { return rond(a + (b - a) * clamp(t, 0.0, 1.0)); }
float sstep(float a, float b, float x) {
  float s = clamp((x - a) / (b - a), 0.0, 1.0);
  return s * s * (3.0 - 2.0 * s);
}

// As a byte is stored: halves go to the even neighbour.
float octet(float v) {
  v = clamp(v, 0.0, 255.0);
  float r = floor(v + 0.5);
  return r - v == 0.5 && mod(r, 2.0) == 1.0 ? r - 1.0 : r;
}`

/**
 * Goes after the prelude and the mode's source, since it calls functions of both; `mode` must
 * match the suffix of the source's `peindre_` function. gl_FragCoord lies at pixel centres, so the
 * cast drops the half and p counts from the job's own corner, wherever the atlas puts it. uv is
 * the pixel's corner, not its centre: in a job 64 wide, u runs from 0 to 63/64 and doesn't reach
 * 1. Channels are made whole before the division by 255, so the card has no fraction left to round
 * its own way: 2.5 is stored as 2 and 3.5 as 4.
 */
export const PAINTER_MAIN = (mode: string) => /* glsl */ `
void main() {
  ivec2 p = ivec2(gl_FragCoord.xy) - uOrig;
  vec2 uv = vec2(p) / vec2(uTaille);
  vec4 c = peindre_${mode}(p.x, p.y, uv.x, uv.y);
  sortie = vec4(octet(c.r), octet(c.g), octet(c.b), octet(c.a)) / 255.0;
}`
