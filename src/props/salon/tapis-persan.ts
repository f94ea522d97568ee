// A Persian rug, knot by knot: borders, a trellis, a medallion with pendants, spandrels; then years of feet.

import type { Texture } from 'three'
import { fract, saturate, TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbmSpec, type PainterJob, registerPainterMode } from '../../world/textures/painter'
import { fbm, makeTexture, type Painter, type Rgb } from '../../world/textures/tex'
import { lerpRgb, scaleRgb } from '../manoir-tex'
import {
  abrash,
  aged,
  axisTables,
  glslDyes,
  KNOT,
  phase,
  soiled,
  stripe,
  WARP,
  WEAVE_GLSL,
} from './tapis-trame'

/**
 * Paints the two large rugs, 256 by 176 knots, in one of two colour schemes. persianRugTexture
 * offers two routes to the same picture: paintPersianRug works out each knot in TypeScript, and
 * rugPainterJob packs colours, noises and tables for the GLSL kernel at the end. Both lay the
 * border by distance from the edge, fill the field with the first motif that claims the knot, then
 * add wear, stains and dirt in that order. Stains and noises come from seeds made with the
 * variant, so the two routes share them.
 */
export const RUG = { W: 3.2, D: 2.2 }
const { W, D } = RUG
// biome-ignore format: a table
const DYES = {
  RED: [120, 26, 20], NAVY: [26, 38, 74], IVORY: [214, 198, 160], GOLD: [196, 140, 62], GREEN: [58, 88, 58], DARK: [30, 18, 16],
} satisfies Record<string, Rgb>
const { RED, NAVY, IVORY, GOLD, GREEN, DARK } = DYES
/**
 * The order of the keys matters: rugPainterJob passes Object.values of a scheme, and the kernel
 * reads them as uP[0] to uP[4] under the names FIELD, MEDALLION, BORDER, GUARD and TRELLIS. The
 * variant is the index here, so only 0 and 1 have a scheme.
 */
const SCHEMES = [
  { field: RED, medallion: NAVY, border: NAVY, guard: RED, trellis: NAVY },
  { field: NAVY, medallion: RED, border: RED, guard: NAVY, trellis: GOLD },
]
/** Metres from the edge: kilim end, warp or selvedge, the six bands of the border, and how far edges wear. */
const BANDS = [0.035, 0.012, 0.045, 0.055, 0.22, 0.23, 0.29, 0.3, 0.1]
// biome-ignore format: a table
const STAINS: Rgb[] = [[70, 30, 24], [96, 84, 66], [52, 10, 8], [60, 44, 30]]

type Scheme = (typeof SCHEMES)[number]

export function persianRugTexture(variant: number): Texture {
  const size = { w: Math.round(W / KNOT), h: Math.round(D / KNOT) }
  return makeTexture(`tapis persan:${variant}`, 0, () => paintPersianRug(variant), {
    ...size,
    repeat: false,
    gpu: () => rugPainterJob(variant),
  })
}

/** Four stains, of which a glass left the second, and where the worn path crosses. */
function rugStains(variant: number) {
  // Both the painter and the kernel's job call this, and agree because the seed depends on the
  // variant alone. The draws are taken in order, three for each stain and then one for the path,
  // so an extra draw would move whatever follows it.
  const R = rng(8021 + variant)
  const stains = STAINS.map((c, k) => ({
    x: (R() - 0.5) * W * 0.8,
    z: (R() - 0.5) * D * 0.7,
    r: 0.08 + 0.16 * R(),
    c,
    ring: k === 1,
  }))
  return { stains, path: 0.6 * R() - 0.3 }
}

/**
 * The order is tone, lots, wear, blot, dirt, and the kernel uses the same places as fbm(0) to
 * fbm(4). The first numbers go up by 2, so variant 0 takes 8011 to 8019 and variant 1 takes 8012
 * to 8020 without sharing one.
 */
function noises(variant: number) {
  return [
    [6, 3],
    [3, 2],
    [5, 4],
    [4, 3],
    [12, 2],
  ].map(([base, octaves], k) => fbmSpec(8011 + 2 * k + variant, base, octaves))
}

/**
 * The noises, stains and scheme are prepared once, and the returned function then runs for each
 * knot. In the field, a null from spandrel, medallion or pendant hands the knot on to the next,
 * and trellis always answers.
 */
function paintPersianRug(variant: number): Painter {
  const scheme = SCHEMES[variant]
  const [tone, lots, wear, blot, dirt] = noises(variant).map(spec => fbm(...spec))
  const { stains, path } = rugStains(variant)
  return (u, v, x, y) => {
    const [X, Z] = [(u - 0.5) * W, (v - 0.5) * D]
    const [dx, dz] = [W / 2 - Math.abs(X), D / 2 - Math.abs(Z)]
    const edge = Math.min(dx, dz)
    let c: Rgb
    // The warp ends lie across X here, since this rug is longer in W. Each test is only an upper
    // limit, so the narrow bands have to come before the wide ones.
    if (dx < 0.012) c = WARP
    else if (dx < 0.035) c = stripe(Math.abs(Z), 0.05) ? IVORY : lerpRgb(IVORY, [150, 120, 90], 0.4)
    else if (dz < 0.012) c = lerpRgb(scheme.border, DARK, 0.5)
    else if (edge < 0.3) c = borders(scheme, edge, dx < dz ? Z : X)
    else
      c =
        spandrel(scheme, dx, dz, x, y) ??
        medallion(scheme, X, Z, x, y) ??
        pendant(scheme, X, Z) ??
        trellis(scheme, X, Z, lots(u / 2, 0.5))
    // The path is a slanting line, Z = path + 0.12 X, fading out over 40 cm on both sides. Against
    // the 0.66 taken off below, the wear noise must pass 0.48 on the line but 0.88 away from it;
    // the outer 10 cm get 0.1 more.
    const trodden =
      0.75 * wear(u, v) + 0.3 * saturate(1 - Math.abs(Z - path - 0.12 * X) / 0.4) + (edge < 0.1 ? 0.1 : 0)
    // One knot in seven along a row is a little darker, and the place shifts with each row, which
    // gives the plain wool a grain.
    c = aged(c, 0.25 * (tone(u, v) - 0.5) + ((x + 3 * y) % 7 ? 0 : 0.06), trodden - 0.66, x, y)
    // Added to a distance counted in radii, this noise makes the stains' outlines uneven. It is
    // read once per knot and shared by the four.
    const ragged = 0.6 * (blot(2 * u, 2 * v) - 0.5)
    for (const stain of stains) {
      const t = Math.hypot(X - stain.x, Z - stain.z) / stain.r + ragged
      // The ring tints only a thin line about one radius out. The others fade from 0.5 at t = 0 to
      // 0.25 at the rim, and a later stain tints over an earlier one.
      if (stain.ring ? Math.abs(t - 1) < 0.08 : t < 1)
        c = lerpRgb(c, stain.c, stain.ring ? 0.35 : 0.5 * (1 - t / 2))
    }
    return soiled(c, 0.18 - edge, dirt(u, v))
  }
}

function borders(scheme: Scheme, edge: number, along: number): Rgb {
  if (edge < 0.045) return stripe(along + 10, 0.025) ? IVORY : scheme.guard
  if (edge < 0.055) return GOLD
  // Across the band `t` runs from -0.5 to 0.5: an edge of 0.1375 gives 0.0825 / 0.165 - 0.5, which
  // is 0, the middle.
  if (edge < 0.22) return mainBorder(scheme, phase(along, 0.24), (edge - 0.055) / 0.165 - 0.5)
  if (edge < 0.23) return GOLD
  if (edge >= 0.29) return DARK
  // Both terms are fractions of 6 cm, so the dots are round, about 17 mm in radius. The stripe
  // below has the same step and offset as the phase, so the colour changes between dots.
  if (Math.hypot(phase(along, 0.06) - 0.5, (edge - 0.23) / 0.06 - 0.5) < 0.28)
    return stripe(along + 10, 0.06) ? GOLD : IVORY
  return lerpRgb(scheme.guard, DARK, 0.2)
}

/** Palmettes and rosettes in turn, on a vine. */
function mainBorder(scheme: Scheme, e: number, t: number): Rgb {
  // One repeat is 0.24 long and the band 0.165 wide; the ratio brings `e` to the units of `t`, so
  // that motifs are not stretched along the border. The sum of absolute values makes a diamond.
  const palmette = 1.6 * Math.abs(((e - 0.75) * 0.24) / 0.165) + Math.abs(t + 0.05)
  if (palmette < 0.34) return palmette < 0.18 ? scaleRgb(RED, 1.15) : GREEN
  const rx = ((e - 0.25) * 0.24) / 0.165
  const r = Math.hypot(rx, t)
  // Outside the rosette's circle only the vine is left. Its sine has the same height at e = 0 and
  // e = 1, so it joins up from one repeat to the next.
  if (r >= 0.32) return Math.abs(t - 0.28 * Math.sin(TAU * e)) < 0.07 ? GOLD : scheme.border
  if (r < 0.1) return GOLD
  // Eight petals, whose tips reach 0.32, the circle's own limit, and whose hollows go in to 0.16.
  const petal = 0.24 + 0.08 * Math.cos(8 * Math.atan2(t, rx))
  if (Math.abs(r - petal) < 0.03) return DARK
  return r < petal ? IVORY : scheme.guard
}

/**
 * A distance whose contours lie between a diamond (power 1) and a circle (power 2): for 0.5 and
 * 0.5 it gives about 0.82, against 1 and 0.71.
 */
function lozenge(a: number, b: number): number {
  return (Math.abs(a) ** 1.4 + Math.abs(b) ** 1.4) ** (1 / 1.4)
}

/**
 * One knot in thirty is gold, and alternate groups of five columns are shifted by three rows. With
 * column 1 and row 2 there is a dot at x 1, y 2 and the next at x 6, y 5.
 */
function dotted(ground: Rgb, x: number, y: number, column: number, row: number): Rgb {
  return x % 5 === column && (y + 3 * stripe(x, 5)) % 6 === row ? GOLD : ground
}

/**
 * Measured from the border's inner corner, 0.3 in from both edges. As dx and dz are already
 * distances to the nearer edge, one formula serves the four corners.
 */
function spandrel(scheme: Scheme, dx: number, dz: number, x: number, y: number): Rgb | null {
  const d = lozenge((dx - 0.3) / (0.16 * W), (dz - 0.3) / (0.2 * D))
  if (d >= 1) return null
  if (d > 0.88) return d > 0.92 ? IVORY : DARK
  return dotted(scheme.medallion, x, y, 1, 2)
}

function medallion(scheme: Scheme, X: number, Z: number, x: number, y: number): Rgb | null {
  const [mx, mz] = [X / (0.24 * W), Z / (0.25 * D)]
  const [d, angle] = [lozenge(mx, mz), Math.atan2(mz, mx)]
  // Sixteen lobes move the outline between 0.93 and 1.07. The rim tests further down subtract from
  // `lobe`, so the ivory and dark lines follow the scallops.
  const lobe = 1 + 0.07 * Math.cos(16 * angle)
  if (d >= lobe) return null
  if (d < 0.05) return RED
  if (d < 0.2) return d < 0.12 + 0.06 * Math.cos(8 * angle) ? IVORY : GOLD
  // The tests go outwards from the centre, each relying on the earlier ones. This limit waves
  // between 0.47 and 0.53, so the ivory ring that starts at 0.44 is never broken.
  if (2 * d < 1 + 0.06 * Math.cos(12 * angle)) return d > 0.44 ? IVORY : scaleRgb(scheme.field, 1.1)
  if (d > lobe - 0.1) return d > lobe - 0.07 ? IVORY : DARK
  return dotted(scheme.medallion, x, y, 2, 1)
}

function pendant(scheme: Scheme, X: number, Z: number): Rgb | null {
  const beyond = Math.abs(X) - 0.24 * W
  const d = Math.hypot((beyond - 0.13) / 0.09, Z / 0.11)
  if (d < 0.85) return d < 0.45 ? GOLD : scheme.medallion
  return d < 1 || (beyond > -0.04 * W && beyond < 0.06 && Math.abs(Z) < 0.018) ? IVORY : null
}

function trellis(scheme: Scheme, X: number, Z: number, lot: number): Rgb {
  const ground = abrash(scheme.field, lot)
  // X + Z and X - Z turn the grid by 45 degrees; `a` and `b` are 0 in the middle of a cell and
  // reach half a cell at its sides.
  const [a, b] = [fract((X + Z) / 0.17) - 0.5, fract((X - Z) / 0.17) - 0.5]
  const sprig = (p: number, q: number) => Math.abs(p) < 0.05 && Math.abs(q + 0.35) < 0.11
  if (sprig(a, b) || sprig(b, a)) return GREEN
  const r = Math.hypot(a, b)
  if (r < 0.13) return r < 0.05 ? GOLD : IVORY
  if (r < 0.17) return lerpRgb(ground, DARK, 0.5)
  return Math.max(Math.abs(a), Math.abs(b)) > 0.46 ? lerpRgb(ground, scheme.trellis, 0.75) : ground
}

function rugPainterJob(variant: number): PainterJob {
  const { stains, path } = rugStains(variant)
  // Seven values again complete the stride of twelve. The kernel finds them at offsets 5 to 11, so
  // their order is fixed; the fifth is the distance from the border's inner edge that the
  // spandrels need.
  const tables = axisTables(W, D, BANDS, (at, half) => [
    phase(at, 0.24),
    stripe(at + 10, 0.025),
    phase(at, 0.06),
    stripe(at + 10, 0.06),
    half - Math.abs(at) - 0.3,
    0,
    stripe(Math.abs(at), 0.05),
  ])
  // The stains follow the last row, eight numbers each with the final 0 as padding. The kernel
  // finds them at rowAt(uTaille.y) and loops four times, so the length of STAINS must stay four.
  const d = [...tables, ...stains.flatMap(({ x, z, r, ring, c }) => [x, z, r, Number(ring), ...c, 0])]
  return { mode: 'tapis', p: [...Object.values(SCHEMES[variant]), [path, W, D]], f: noises(variant), d }
}

// The name 'tapis' ties this to the job's `mode`. The kernel's `field` merges the four motif
// functions and must keep their order.
registerPainterMode(
  'tapis',
  /* glsl */ `
${WEAVE_GLSL}
${glslDyes(DYES)}
#define FIELD uP[0].rgb
#define MEDALLION uP[1].rgb
#define BORDER uP[2].rgb
#define GUARD uP[3].rgb
#define TRELLIS uP[4].rgb
#define SIZE uP[5].yz

vec3 mainBorder(float e, float t) {
  float palmette = 1.6 * abs((e - 0.75) * 0.24 / 0.165) + abs(t + 0.05);
  if (palmette < 0.34) return palmette < 0.18 ? RED * 1.15 : GREEN;
  float rx = (e - 0.25) * 0.24 / 0.165, r = length(vec2(rx, t));
  if (r >= 0.32) return abs(t - 0.28 * sin(TAU * e)) < 0.07 ? GOLD : BORDER;
  if (r < 0.1) return GOLD;
  float petal = 0.24 + 0.08 * cos(8.0 * atan(t, rx));
  return abs(r - petal) < 0.03 ? DARK : r < petal ? IVORY : GUARD;
}
vec3 borders(int flags, float edge, int along) {
  if (band(flags, 2)) return tab(along + 6) > 0.5 ? IVORY : GUARD;
  if (band(flags, 3)) return GOLD;
  if (band(flags, 4)) return mainBorder(tab(along + 5), (edge - 0.055) / 0.165 - 0.5);
  if (band(flags, 5)) return GOLD;
  if (!band(flags, 6)) return DARK;
  if (length(vec2(tab(along + 7), (edge - 0.23) / 0.06) - 0.5) < 0.28) return tab(along + 8) > 0.5 ? GOLD : IVORY;
  return mixC(GUARD, DARK, 0.2);
}
float lozenge(vec2 p) {
  p = pow(max(abs(p), 1e-9), vec2(1.4));
  return pow(p.x + p.y, 1.0 / 1.4);
}
vec3 dotted(int x, int y, int column, int row) { return x % 5 == column && (y + 3 * (x / 5 % 2)) % 6 == row ? GOLD : MEDALLION; }
vec3 field(vec2 P, vec2 fromCorner, int x, int y, float lot) {
  float d = lozenge(fromCorner / (vec2(0.16, 0.2) * SIZE));
  if (d < 1.0) return d > 0.92 ? IVORY : d > 0.88 ? DARK : dotted(x, y, 1, 2);
  vec2 m = P / (vec2(0.24, 0.25) * SIZE);
  d = lozenge(m);
  if (d < 0.05) return RED;
  float angle = atan(m.y, m.x), lobe = 1.0 + 0.07 * cos(16.0 * angle);
  if (d < 0.2) return d < 0.12 + 0.06 * cos(8.0 * angle) ? IVORY : GOLD;
  if (2.0 * d < 1.0 + 0.06 * cos(12.0 * angle)) return d > 0.44 ? IVORY : FIELD * 1.1;
  if (d < lobe) return d > lobe - 0.07 ? IVORY : d > lobe - 0.1 ? DARK : dotted(x, y, 2, 1);
  float beyond = abs(P.x) - 0.24 * SIZE.x;
  d = length(vec2((beyond - 0.13) / 0.09, P.y / 0.11));
  if (d < 0.85) return d < 0.45 ? GOLD : MEDALLION;
  if (d < 1.0 || (beyond > -0.04 * SIZE.x && beyond < 0.06 && abs(P.y) < 0.018)) return IVORY;
  vec3 ground = abrash(FIELD, lot);
  vec2 q = fract(vec2(P.x + P.y, P.x - P.y) / 0.17) - 0.5;
  if ((abs(q.x) < 0.05 && abs(q.y + 0.35) < 0.11) || (abs(q.y) < 0.05 && abs(q.x + 0.35) < 0.11)) return GREEN;
  d = length(q);
  if (d < 0.17) return d < 0.05 ? GOLD : d < 0.13 ? IVORY : mixC(ground, DARK, 0.5);
  return max(abs(q.x), abs(q.y)) > 0.46 ? mixC(ground, TRELLIS, 0.75) : ground;
}
vec4 peindre_tapis(int x, int y, float u, float v) {
  int column = columnAt(x), row = rowAt(y), ends = int(tab(column + 4)), sides = int(tab(row + 4));
  vec2 P = vec2(tab(column), tab(row));
  float edge = min(tab(column + 2), tab(row + 2));
  vec3 c;
  if (band(ends, 1)) c = WARP;
  else if (band(ends, 0)) c = tab(row + 11) > 0.5 ? IVORY : mixC(IVORY, vec3(150.0, 120.0, 90.0), 0.4);
  else if (band(sides, 1)) c = mixC(BORDER, DARK, 0.5);
  else if (band(ends | sides, 7)) c = borders(ends | sides, edge, tab(column + 3) < tab(row + 3) ? row : column);
  else c = field(P, vec2(tab(column + 9), tab(row + 9)), x, y, fbm(1, u / 2.0, 0.5));
  float trodden = 0.75 * fbm(2, u, v) + 0.3 * max(1.0 - abs(P.y - uP[5].x - 0.12 * P.x) / 0.4, 0.0) + (band(ends | sides, 8) ? 0.1 : 0.0);
  c = aged(c, 0.25 * (fbm(0, u, v) - 0.5) + ((x + 3 * y) % 7 == 0 ? 0.06 : 0.0), trodden - 0.66, x, y);
  float ragged = 0.6 * (fbm(3, 2.0 * u, 2.0 * v) - 0.5);
  for (int k = 0; k < 4; k++) {
    int i = rowAt(uTaille.y) + 8 * k;
    bool ring = tab(i + 3) > 0.5;
    float t = distance(P, vec2(tab(i), tab(i + 1))) / tab(i + 2) + ragged;
    if (ring ? abs(t - 1.0) < 0.08 : t < 1.0) c = mixC(c, vec3(tab(i + 4), tab(i + 5), tab(i + 6)), ring ? 0.35 : 0.5 * (1.0 - t / 2.0));
  }
  return soiled(c, 0.18 - edge, fbm(4, u, v));
}`,
)
