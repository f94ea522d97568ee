// Old linen, for dust sheets and beds: yellowed, ringed by water, spotted with mildew, hemmed, and on one sheet
// soaked with blood. The graphics card has a twin of both painters: change them together.

import type { Texture } from 'three'
import { saturate, smoothstep } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbmSpec, type PainterJob, registerPainterMode } from '../../world/textures/painter'
import { makeTexture, type Noise, type Rgb } from '../../world/textures/tex'
import { lerpRgb as mix, noisesOf, parseHexColor, roundRgb, scaleRgb as times } from '../manoir-tex'

/** A pool at (u, v) with radii ru and rv; runs and spots are measured in those radii. Runs go towards +u. */
export interface BloodStain {
  u: number
  v: number
  ru: number
  rv: number
  /**
   * `v` is the offset from the pool's centre in units of rv, `len` a length in units of ru counted
   * from 0.6 ru, and `w` half the width at the start. With ru 0.16 and len 1, a run goes from u +
   * 0.096 to u + 0.256.
   */
  drips: { v: number; len: number; w: number }[]
  /**
   * Here u and v are texture coordinates like the pool's own; r alone is in radii.
   */
  spots: { u: number; v: number; r: number }[]
}

export interface LinenOptions {
  base?: string
  w?: number
  h?: number
  seed?: number
  /** Pixels of folded border. */
  hem?: number
  /**
   * Rings are drawn from the generator before mildew, so another number of rings also moves every
   * mildew spot.
   */
  rings?: number
  mildew?: number
  stain?: BloodStain
}

/** u, v, radius, strength. */
type Mark = [number, number, number, number]

/**
 * Their seeds are fixed, so a stain's outline depends on where it lies and not on the sheet's
 * seed.
 */
const STAIN_NOISES = [fbmSpec(8944, 4, 3), fbmSpec(8945, 8, 2)]

/**
 * The random marks are drawn once, before either painter runs, and handed to both: the returned
 * texel function closes over them, and the GPU job carries them as a flat table. That is what
 * makes the two agree.
 */
export function linenTex(name: string, options: LinenOptions = {}): Texture {
  const { base = '#b4ab96', w = 128, h = 128, seed = 1, hem = 2, rings = 4, mildew = 14, stain } = options
  const cloth = parseHexColor(base)
  // The order counts: the shader calls these by index, 0 for the broad noise, 1 for the weave, 2
  // for the patches, and 3 and 4 for the blood, which are there only with a stain.
  const f = [
    fbmSpec(seed, 4, 3),
    fbmSpec(seed + 7, 32, 2),
    fbmSpec(seed + 11, 8, 2),
    ...(stain ? STAIN_NOISES : []),
  ]
  const g = rng(seed + 3)
  const water = Array.from(
    { length: rings },
    (): Mark => [0.1 + 0.8 * g(), 0.1 + 0.8 * g(), 0.03 + 0.06 * g(), 0.3 + 0.4 * g()],
  )
  // The closing 0 is padding, because the shader reads the table four numbers at a time.
  const mould = Array.from({ length: mildew }, (): Mark => [g(), g(), 0.004 + 0.012 * g(), 0])
  // The table holds rings, mildew, the pool, its runs, then its spots, and the shader finds each
  // group by adding up the counts before it. With 2 rings, 4 mildew spots and 5 runs, the pool is
  // mark 6, the runs are 7 to 11 and the spots start at 12.
  const gpu = (): PainterJob => ({
    mode: 'drap',
    p: [cloth, [stain?.drips.length ?? 0, stain?.spots.length ?? 0, 0]],
    i: [rings, mildew, hem, stain ? 1 : 0],
    f,
    d: [...water, ...mould, ...(stain ? stainNumbers(stain) : [])].flat(),
  })

  return makeTexture(
    `textiles:${name}`,
    w,
    () => {
      // A and B are undefined on an unstained sheet; they are used in bloodStain alone, which is
      // called only when there is a stain.
      const [N, weave, G, A, B] = noisesOf(f)
      return (u, v, x, y) => {
        let c = times(cloth, (0.86 + 0.2 * N(u, v)) * (0.93 + 0.14 * weave(u, v)))
        c = mix(c, times(c, [0.94, 0.9, 0.78]), 0.6 * smoothstep(0.55, 0.8, G(u, v)))
        for (const ring of water) c = waterRing(c, u, v, ring, N, G)
        for (const [su, sv, radius] of mould) {
          const d = Math.hypot(u - su, v - sv)
          if (d < radius) c = mix(c, [92, 96, 78], 0.6 * (1 - d / radius))
        }
        // Distance in texels to the nearest border. With a hem of 2, texels 0 and 1 are darkened
        // as the fold and texel 2 is the seam, where one texel in three is a light stitch and the
        // two others are dark.
        const edge = Math.min(x, y, w - 1 - x, h - 1 - y)
        if (edge < hem) c = times(c, 0.88)
        else if (edge === hem) c = times(c, (x + y) % 3 ? 0.8 : 1.02)
        // Blood comes last, so that it covers rings, mildew and hem alike.
        return roundRgb(stain ? bloodStain(c, u, v, stain, A, B) : c)
      }
    },
    { w, h, repeat: false, gpu },
  )
}

function waterRing(cloth: Rgb, u: number, v: number, [ru, rv, radius, k]: Mark, N: Noise, G: Noise): Rgb {
  // Distance in ring radii, then shifted by up to 0.45 either way for noise between 0 and 1. A
  // ring can therefore reach out to 1.45 times its radius.
  const d = Math.hypot(u - ru, v - rv) / radius + 0.9 * (N(4 * u, 4 * v) - 0.5)
  if (d >= 1) return cloth
  // The edges are given in falling order: full strength up to d = 0.6, none at 1, so the ring ends
  // without a step. GLSL's built-in smoothstep leaves that order undefined, and the twin calls
  // sstep instead.
  const c = mix(cloth, times(cloth, [0.95, 0.92, 0.84]), 0.45 * k * smoothstep(1, 0.6, d))
  const tideLine = d > 0.88 && G(3 * u, 3 * v) > 0.45
  // The line is strongest at d = 0.94 and fades to nothing at both 0.88 and 1, the bounds within
  // which it is drawn. The test on G breaks it into pieces.
  return tideLine ? mix(c, times(c, [0.86, 0.76, 0.6]), 0.35 * k * (1 - Math.abs(d - 0.94) / 0.06)) : c
}

/** The texel under the pool, its runs, its pale halo or a spot; any other as it was. */
function bloodStain(c: Rgb, u: number, v: number, stain: BloodStain, A: Noise, B: Noise): Rgb {
  // Dividing by the radii turns the oval pool into a unit circle, so that below r = 1 is the pool.
  const [du, dv] = [(u - stain.u) / stain.ru, (v - stain.v) / stain.rv]
  const r = Math.hypot(du, dv) + 0.9 * (A(2.5 * u, 2.5 * v) - 0.5) + 0.18 * (B(9 * u, 9 * v) - 0.5)
  let run = 0
  for (const drip of stain.drips) {
    const along = (du - 0.6) / drip.len
    const aside = Math.abs(dv - drip.v - 0.03 * Math.sin(7 * du + 5 * drip.v))
    // The half-width shrinks from w at the start to about 0.66 w halfway and to 0 at the end. Past
    // the end the right side is 0, which no distance is below, so the run stops by itself.
    // Overlapping runs keep the stronger value.
    if (along > 0 && aside < drip.w * (1 - saturate(along)) ** 0.6) run = Math.max(run, 1 - 0.4 * along)
  }
  // A texel on a run outside the pool takes 0.8 in place of r, which gives it a fairly light blood
  // colour whatever its distance; inside, the pool is darkest at its middle.
  if (r < 1 || run > 0) {
    let blood = mix(
      [24, 6, 5],
      [76, 18, 13],
      smoothstep(0.2, 0.95, r < 1 ? r : 0.8) * (0.7 + 0.5 * B(5 * u, 5 * v)),
    )
    if (r > 0.88 && r < 1) blood = mix(blood, [44, 9, 7], 0.75)
    return mix(c, blood, r < 1 ? 0.97 : 0.9 * run)
  }
  // The pool has already returned, so r is at least 1 here and the root's argument stays between 0
  // and 1. The halo starts at 0.62 and vanishes at 1.45.
  if (r < 1.45) return mix(c, [168, 116, 98], 0.62 * Math.sqrt(1 - (r - 1) / 0.45))
  // Reached only outside the halo, so the part of a spot that lies within it is not drawn. The
  // first spot that matches wins, even if only its pale border does.
  for (const spot of stain.spots) {
    const d = Math.hypot((u - spot.u) / stain.ru, (v - spot.v) / stain.rv)
    if (d < spot.r) return mix(c, [52, 12, 9], 0.9)
    if (d < 1.7 * spot.r) return mix(c, [168, 118, 100], 0.45)
  }
  return c
}

/**
 * One row of four for each mark, in the order the shader counts on: pool, runs, spots.
 */
function stainNumbers({ u, v, ru, rv, drips, spots }: BloodStain): number[][] {
  return [
    [u, v, ru, rv],
    ...drips.map(drip => [drip.v, drip.len, drip.w, 0]),
    ...spots.map(spot => [spot.u, spot.v, spot.r, 0]),
  ]
}

// The mode name has to match the one in linenTex's job. In the shader uI holds rings, mildew, hem
// and the stain flag, and uP[1] the numbers of runs and spots. Registration happens when the
// module is loaded, before linenTex can be called.
registerPainterMode(
  'drap',
  /* glsl */ `
vec4 marque(int k) {
  int i = uD + 4 * k;
  return vec4(tab(i), tab(i + 1), tab(i + 2), tab(i + 3));
}
vec3 tacheDeSang(vec3 c, vec2 uv, int debut) {
  vec4 tache = marque(debut);
  int coulures = int(uP[1].x);
  vec2 d = (uv - tache.xy) / tache.zw;
  float r = length(d) + 0.9 * (fbm(3, 2.5 * uv.x, 2.5 * uv.y) - 0.5) + 0.18 * (fbm(4, 9.0 * uv.x, 9.0 * uv.y) - 0.5);
  float coule = 0.0;
  for (int k = 0; k < coulures; k++) {
    vec4 m = marque(debut + 1 + k);
    float t = (d.x - 0.6) / m.y;
    if (t <= 0.0 || t >= 1.0) continue;
    if (abs(d.y - m.x - 0.03 * sin(7.0 * d.x + 5.0 * m.x)) < m.z * pow(1.0 - t, 0.6)) coule = max(coule, 1.0 - 0.4 * t);
  }
  if (r < 1.0 || coule > 0.0) {
    float clair = sstep(0.2, 0.95, r < 1.0 ? r : 0.8) * (0.7 + 0.5 * fbm(4, 5.0 * uv.x, 5.0 * uv.y));
    vec3 sang = mixC(vec3(24.0, 6.0, 5.0), vec3(76.0, 18.0, 13.0), clair);
    if (r > 0.88 && r < 1.0) sang = mixC(sang, vec3(44.0, 9.0, 7.0), 0.75);
    return mixC(c, sang, r < 1.0 ? 0.97 : 0.9 * coule);
  }
  if (r < 1.45) return mixC(c, vec3(168.0, 116.0, 98.0), 0.62 * sqrt(max(0.0, 1.0 - (r - 1.0) / 0.45)));
  for (int k = 0; k < int(uP[1].y); k++) {
    vec4 m = marque(debut + 1 + coulures + k);
    float a = length((uv - m.xy) / tache.zw);
    if (a < m.z) return mixC(c, vec3(52.0, 12.0, 9.0), 0.9);
    if (a < 1.7 * m.z) return mixC(c, vec3(168.0, 118.0, 100.0), 0.45);
  }
  return c;
}
vec4 peindre_drap(int x, int y, float u, float v) {
  vec2 uv = vec2(u, v);
  vec3 c = uP[0].rgb * ((0.86 + 0.2 * fbm(0, u, v)) * (0.93 + 0.14 * fbm(1, u, v)));
  c = mixC(c, c * vec3(0.94, 0.9, 0.78), 0.6 * sstep(0.55, 0.8, fbm(2, u, v)));
  float ondule = 0.9 * (fbm(0, 4.0 * u, 4.0 * v) - 0.5);
  bool laisse = fbm(2, 3.0 * u, 3.0 * v) > 0.45;
  for (int k = 0; k < uI.x; k++) {
    vec4 m = marque(k);
    float d = distance(uv, m.xy) / m.z + ondule;
    if (d >= 1.0) continue;
    c = mixC(c, c * vec3(0.95, 0.92, 0.84), 0.45 * m.w * sstep(1.0, 0.6, d));
    if (d > 0.88 && laisse) c = mixC(c, c * vec3(0.86, 0.76, 0.6), 0.35 * m.w * (1.0 - abs(d - 0.94) / 0.06));
  }
  for (int k = 0; k < uI.y; k++) {
    vec4 m = marque(uI.x + k);
    float d = distance(uv, m.xy);
    if (d < m.z) c = mixC(c, vec3(92.0, 96.0, 78.0), 0.6 * (1.0 - d / m.z));
  }
  int bord = min(min(x, y), min(uTaille.x - 1 - x, uTaille.y - 1 - y));
  if (bord < uI.z) c *= 0.88;
  else if (bord == uI.z) c *= (x + y) % 3 == 0 ? 1.02 : 0.8;
  if (uI.w == 1) c = tacheDeSang(c, uv, uI.x + uI.y);
  return vec4(rond(c), 255.0);
}`,
)
