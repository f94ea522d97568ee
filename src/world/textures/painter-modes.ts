// The named textures' painters for the graphics card. Each repeats the formula of its texture in `textures.ts`,
// down to the order of its terms: change both together.

import { registerPainterMode } from './painter'
import { glslColor as c } from './tex'

// With uI.x at 0 the colours are built in and the marks stretch along x, because v runs 16 times
// as fast as u in the second noise. Otherwise uP[0] and uP[1] give the colours and the streaks run
// along v. Dark marks fade in above 0.62: o = 0.70 blends by 0.48. The second branch reads noise 3
// even when uI.y leaves noise 2 unused, so the job must list all four.
registerPainterMode(
  'ecorce',
  /* glsl */ `
vec4 peindre_ecorce(int x, int y, float u, float v) {
  if (uI.x == 0) {
    vec3 t = mixJ(${c('#c9c4b4')}, ${c('#e8e4d8')}, fbm(0, u, v));
    float o = fbm(1, 0.5 * u, 8.0 * v);
    if (o > 0.62) t = mixJ(t, ${c('#1c1a18')}, min(1.0, (o - 0.62) * 6.0));
    if (fbm(2, u, v) > 0.72) t = mixJ(t, ${c('#6a6a50')}, 0.4);
    return vec4(t, 255.0);
  }
  float l = fbm(1, u, 0.12 * v);
  vec3 t = mixJ(uP[0].rgb, uP[1].rgb, 0.7 * fbm(0, u, v) + 0.5 * l);
  if (l < 0.38) t = mixJ(t, vec3(16.0, 12.0, 10.0), 0.55);
  if (uI.y == 1 && fbm(2, u, 2.0 * v) > 0.6) t = mixJ(t, ${c('#b07a4a')}, 0.35);
  if (fbm(3, u, v) > 0.7) t = mixJ(t, ${c('#55663a')}, 0.45);
  return vec4(t, 255.0);
}`,
)

// uP[2].xy scales the noise coordinates. Grids wrap at their period, so whole scales keep opposite
// edges matching: 2 shows the noise twice across.
registerPainterMode(
  'melange',
  /* glsl */ `
vec4 peindre_melange(int x, int y, float u, float v) {
  return vec4(mixJ(uP[0].rgb, uP[1].rgb, fbm(0, u * uP[2].x, v * uP[2].y)), 255.0);
}`,
)

// The two ramps meet at uP[1] when n is 0.45, so no seam shows there; n = 0.725 lies halfway from
// uP[1] to uP[2]. With uI.x at 1 the flecks form a lattice, at x = 0, 5 in row 0 and x = 2, 7 in
// row 1. Otherwise they are scattered by a hash of the pixel.
registerPainterMode(
  'feuillage',
  /* glsl */ `
vec4 peindre_feuillage(int x, int y, float u, float v) {
  float n = fbm(0, u, v);
  float d = alea(131 * x + 7 * y + 3);
  vec3 t = n < 0.45 ? mixJ(uP[0].rgb, uP[1].rgb, n / 0.45) : mixJ(uP[1].rgb, uP[2].rgb, (n - 0.45) / 0.55);
  if (uI.x == 1) {
    if ((x + 3 * y) % 5 == 0) t = mixJ(t, uP[0].rgb, 0.5);
  } else {
    if (d > 0.93) t = mixJ(t, uP[2].rgb, 0.6);
    if (d < 0.05) t = mixJ(t, vec3(8.0, 10.0, 8.0), 0.6);
  }
  return vec4(t, 255.0);
}`,
)

// uI.x chooses the ground and uI.y shifts the seed of the pixel hash. Both noises are read before
// the switch, so a job needs two even for grounds that use one. Kind 8 cuts the picture into 8 by
// 8 slabs: the hash takes the slab's indices, so a slab has one base shade, and the first tenth
// along each axis is the joint. At u = 0.3, 8u = 2.4 falls in column 2, past its joint. An
// unlisted kind gets the plain blend at the end.
registerPainterMode(
  'sol',
  /* glsl */ `
vec3 teinteSol(int x, int y, float u, float v) {
  float n = fbm(0, u, v);
  float l = fbm(1, u, v);
  float d = alea(uint(977 * x + 131 * y) + uint(uI.y));
  vec3 t;
  switch (uI.x) {
    case 0:
      t = mixJ(${c('#25331a')}, ${c('#4a5e2c')}, n);
      if (d > 0.86) t = mixJ(t, ${c('#6a7a3a')}, 0.6);
      if (l < 0.3) t = mixJ(t, ${c('#3a3220')}, 0.35);
      return t;
    case 1:
      t = mixJ(${c('#2a3418')}, ${c('#5a6a2a')}, n);
      if ((x + int(floor(3.0 * d))) % 3 == 0) t = mixJ(t, ${c('#7a7a3a')}, 0.4);
      if (d < 0.08) t = mixJ(t, ${c('#141a0e')}, 0.6);
      return t;
    case 2:
      t = mixJ(${c('#2e2318')}, ${c('#5a4630')}, n);
      if (d > 0.94) t = mixJ(t, ${c('#8a7a62')}, 0.7);
      if (l > 0.68) t = mixJ(t, ${c('#1a140e')}, 0.4);
      return t;
    case 3:
      return mixJ(${c('#1e1812')}, ${c('#3a2e22')}, 0.8 * n + (d > 0.95 ? 0.4 : 0.0));
    case 4:
      t = mixJ(${c('#4a4640')}, ${c('#7a746a')}, n);
      if (d > 0.6) return mixJ(t, ${c('#9a948a')}, 0.4);
      return d < 0.2 ? mixJ(t, ${c('#2a2824')}, 0.5) : t;
    case 5:
      return mixJ(${c('#7a6a48')}, ${c('#a89470')}, 0.7 * n + 0.3 * d);
    case 6:
      t = mixJ(${c('#3a3a38')}, ${c('#6a6862')}, n);
      return l < 0.35 ? mixJ(t, ${c('#1a1a18')}, 0.5) : t;
    case 7:
      return mixJ(${c('#a8b0b8')}, ${c('#dfe4ea')}, n);
    case 8: {
      float bx = floor(8.0 * u);
      float by = floor(8.0 * v);
      t = mixJ(${c('#3a3836')}, ${c('#5e5a56')}, alea(31 * int(bx) + int(by)));
      if (8.0 * u - bx < 0.1 || 8.0 * v - by < 0.1) return mixJ(t, vec3(12.0), 0.6);
      return mixJ(t, ${c('#2a2826')}, 0.4 * n);
    }
  }
  return mixJ(${c('#25331a')}, ${c('#4a5e2c')}, n);
}
vec4 peindre_sol(int x, int y, float u, float v) {
  return vec4(teinteSol(x, y, u, v), 255.0);
}`,
)

registerPainterMode(
  'meteore',
  /* glsl */ `
vec4 peindre_meteore(int x, int y, float u, float v) {
  float n = fbm(0, u, v);
  if (uI.x == 1) {
    float arete = 1.0 - 2.0 * abs(n - 0.5);
    return vec4(${c('#ff7a1a')} * pow(max(0.0, (arete - 0.86) / 0.14), 1.5), 255.0);
  }
  vec3 t = mixJ(${c('#121010')}, ${c('#3a3430')}, n);
  if (fbm(1, u, v) < 0.32) t = mixJ(t, vec3(4.0, 3.0, 3.0), 0.7);
  if (alea(53 * x + 17 * y) > 0.97) t = mixJ(t, ${c('#7a6a5a')}, 0.5);
  return vec4(t, 255.0);
}`,
)

// r is 0 at the centre, 1 at the middle of an edge and more in the corners, hence the min before
// each pow. Values go through rond because its halves go up, while octet alone would send 2.5 to
// 2. In the last kind uP[0].x raises the threshold: at 0.5, alpha starts at m = 0.51 and is full
// at 0.73.
registerPainterMode(
  'voile',
  /* glsl */ `
vec4 peindre_voile(int x, int y, float u, float v) {
  float r = 2.0 * length(vec2(u, v) - 0.5);
  if (uI.x == 4) {
    float q = pow(1.0 - min(1.0, r), 2.2);
    return vec4(255.0, rond(120.0 + 90.0 * q), rond(40.0 + 60.0 * q), rond(255.0 * q));
  }
  float n = fbm(0, u, v);
  if (uI.x == 0) {
    float a = clamp((1.0 - r) * 1.6 + (n - 0.5) * 0.8, 0.0, 1.0);
    return vec4(mixJ(${c('#0a0806')}, ${c('#2a2018')}, n), rond(a * 235.0));
  }
  if (uI.x == 1) return vec4(vec3(255.0), rond(max(0.0, n - 0.3) / 0.7 * 255.0));
  if (uI.x == 2) {
    float a = max(0.0, pow(1.0 - min(1.0, r), 1.6) * (0.55 + 0.9 * n) - 0.12);
    return vec4(vec3(255.0), rond(min(1.0, a) * 255.0));
  }
  float m = 0.85 * n + 0.15 * fbm(1, u, v);
  return vec4(vec3(255.0), rond(235.0 * clamp((m - 0.62 * uP[0].x - 0.2) / 0.22, 0.0, 1.0)));
}`,
)

// The table holds uI.x records of eight numbers, then five more for the stems. Leaves are tried
// from last to first and the first hit returns, so later records lie on top and stems show only
// where no leaf does. A record is a thick segment when uI.y is 1, otherwise a turned ellipse with
// q below 1 inside. A segment of no length counts as a point, which avoids dividing by zero.
registerPainterMode(
  'feuilles',
  /* glsl */ `
float auSegment(vec2 p, int k) {
  vec2 a = vec2(tab(k), tab(k + 1));
  vec2 ab = vec2(tab(k + 2), tab(k + 3)) - a;
  float l2 = dot(ab, ab);
  float t = l2 > 0.0 ? clamp(dot(p - a, ab) / l2, 0.0, 1.0) : 1.0;
  return length(p - a - ab * t);
}
vec4 peindre_feuilles(int x, int y, float u, float v) {
  vec2 p = vec2(u, v);
  vec3 a = uP[0].rgb;
  vec3 b = uP[1].rgb;
  vec3 c = uP[2].rgb;
  for (int i = uI.x - 1; i >= 0; i--) {
    int k = uD + 8 * i;
    if (uI.y == 1) {
      if (auSegment(p, k) >= tab(k + 4)) continue;
      float e = alea(61 * x + 17 * y + 5);
      return vec4(mixJ(mixJ(a, b, 0.4 + 0.4 * e), c, tab(k + 5)), 255.0);
    }
    vec2 d = p - vec2(tab(k), tab(k + 1));
    float co = tab(k + 2);
    float si = tab(k + 3);
    float lx = (d.x * co + d.y * si) / tab(k + 4);
    float ly = (d.y * co - d.x * si) / tab(k + 5);
    float q = lx * lx + ly * ly;
    if (q >= 1.0) continue;
    vec3 t = mixJ(mixJ(a, b, tab(k + 6)), c, tab(k + 7) * (1.0 - 0.5 * q));
    if (abs(ly) < 0.12 && q < 0.8) t = mixJ(t, a, 0.45);
    if (d.y < -0.01 && q > 0.55) t = mixJ(t, c, 0.25);
    return vec4(t, 255.0);
  }
  for (int i = 0; i < 5; i++) {
    if (auSegment(p, uD + 8 * (uI.x + i)) < 0.012) return vec4(58.0, 44.0, 30.0, 255.0);
  }
  return vec4(0.0);
}`,
)

// The half-width narrows as v grows: with noise at 0.5 it falls from 0.47 towards 0.12. Gaps are
// cut only beyond 55% of it, so the middle stays solid.
registerPainterMode(
  'aiguilles',
  /* glsl */ `
vec4 peindre_aiguilles(int x, int y, float u, float v) {
  float demi = 0.47 * (1.0 - 0.75 * v) * (0.85 + 0.3 * fbm(0, u, v));
  float cote = abs(u - 0.5);
  if (cote < 0.025 && v < 0.97) return vec4(52.0, 40.0, 28.0, 255.0);
  if (cote > demi) return vec4(0.0);
  float rang = fract(9.0 * v + 2.5 * cote);
  if (fract(22.0 * v + 18.0 * cote) > 0.62 && cote > 0.55 * demi) return vec4(0.0);
  vec3 t = mixJ(uP[0].rgb, uP[1].rgb, 0.9 * fbm(0, 2.0 * u, 2.0 * v));
  if (rang < 0.16) t = mixJ(t, vec3(40.0, 32.0, 22.0), 0.5);
  t = mixJ(t, uP[2].rgb, max(0.0, 0.5 - cote) * 0.35 + (alea(37 * x + 11 * y) > 0.9 ? 0.35 : 0.0));
  if (cote > 0.8 * demi) t = mixJ(t, uP[0].rgb, 0.4);
  return vec4(t, 255.0);
}`,
)

// Blades are tried in table order and the first hit returns, so earlier records lie on top, the
// reverse of `feuilles`. Records are eight apart though six numbers are read. Halfway up a blade,
// the lean is a quarter of its full value and the width half.
registerPainterMode(
  'herbe',
  /* glsl */ `
vec4 peindre_herbe(int x, int y, float u, float v) {
  float haut = 1.0 - v;
  for (int i = 0; i < uI.x; i++) {
    int k = uD + 8 * i;
    float h = tab(k + 1);
    if (haut > h) continue;
    float t = haut / h;
    if (abs(u - (tab(k) + tab(k + 2) * t * t)) >= tab(k + 3) * (1.0 - t)) continue;
    return vec4(mixJ(mixJ(uP[0].rgb, uP[1].rgb, tab(k + 4)), uP[2].rgb, t * t * tab(k + 5)), 255.0);
  }
  return vec4(0.0);
}`,
)

// The table holds two numbers for each pixel column, the crest's height and a shade, so its length
// must be twice the job's width.
registerPainterMode(
  'lisiere',
  /* glsl */ `
vec4 peindre_lisiere(int x, int y, float u, float v) {
  float cime = tab(uD + 2 * x);
  float haut = 1.0 - v;
  if (haut > cime) return vec4(0.0);
  float k = 0.5 + 0.5 * haut / max(0.01, cime);
  float t = k * (0.5 + 0.5 * tab(uD + 2 * x + 1)) * (0.7 + 0.5 * fbm(0, u, v));
  return vec4(mixJ(uP[0].rgb, uP[1].rgb, t), 255.0);
}`,
)

// The outline's noise is read along the angle mapped to 0..1; since the grid wraps, the edge
// closes where atan jumps from π to -π. The whole factor 9 does the same for the streaks. The
// centre gets angle 0 because atan(0, 0) is undefined.
registerPainterMode(
  'motte',
  /* glsl */ `
vec4 peindre_motte(int x, int y, float u, float v) {
  vec2 d = vec2(u, v) - 0.5;
  float r = 2.0 * length(d);
  float angle = r > 0.0 ? atan(d.y, d.x) : 0.0;
  float n = fbm(0, u, v);
  float bord = 0.72 + (fbm(1, angle / 6.283185307179586 + 0.5, 0.3) - 0.5) * 0.5 + (n - 0.5) * 0.25;
  if (r > bord) return vec4(0.0);
  vec3 t = mixJ(${c('#20160e')}, ${c('#4a3a28')}, n);
  if (abs(sin(9.0 * angle + 4.0 * n)) < 0.22) t = mixJ(t, ${c('#140e09')}, 0.5);
  if (alea(71 * x + 13 * y + 9) > 0.9) t = mixJ(t, ${c('#6e5a42')}, 0.6);
  if (r > bord - 0.12) t = mixJ(t, ${c('#5a4630')}, 0.35);
  return vec4(t, 255.0);
}`,
)
