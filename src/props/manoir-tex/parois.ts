// What walls and ceilings are covered with: wallpapers, wainscot panels, dressed stone, plaster.
// Wallpaper and wainscot have a twin on the graphics card: change both together.

import type { Texture } from 'three'
import { type FbmSpec, fbmSpec, registerPainterMode } from '../../world/textures/painter'
import { fbm, makeTexture } from '../../world/textures/tex'
import type { Wallpaper } from '../manoir/style'
import { BLACK, greyRgb, parseHexColor as hex, lerpRgb as mix } from './couleurs'
import { bumpMapOf } from './relief'
import { factorTable } from './sols'

/** The height of the leaves' wavy stem in each column of the motif. */
const STEM = Array.from({ length: 32 }, (_, f) => 16 + 4 * Math.sin(0.4 * f))

/** Whether the motif covers column f and row p of its 32 texels; the card knows them by their order. */
const MOTIFS = {
  // An ellipse of half-axes 9 and 13: its rim, beyond 0.55, is solid, and inside it only every
  // fourth diagonal is covered. A bar of 3 columns and 19 rows runs down the middle.
  damas(f: number, p: number) {
    const [a, b] = [Math.abs(f - 16), Math.abs(p - 16)]
    const ring = (a / 9) ** 2 + (b / 13) ** 2
    const vein = (p + a) % 4 === 0
    return (ring < 1 && (ring > 0.55 || vein)) || (a < 1.5 && b < 10)
  },
  rayures: (f: number) => f % 16 < 3,
  // `d` is the distance below the stem. One leaf of radius 3 sits 5 above it at column 8, the
  // other 5 below it at column 24.
  feuilles(f: number, p: number) {
    const d = p - STEM[f]
    return Math.abs(d) < 1.4 || (f - 8) ** 2 + (d + 5) ** 2 < 9 || (f - 24) ** 2 + (d - 5) ** 2 < 9
  },
  // Both distances are whole, so `a < 1` means the middle line and `Math.abs(a - b) < 0.8` means a
  // equals b, as the shader writes it.
  étoiles(f: number, p: number) {
    const [a, b] = [Math.abs(f - 16), Math.abs(p - 16)]
    return (a < 1 && b < 5) || (b < 1 && a < 5) || (Math.abs(a - b) < 0.8 && a < 3)
  },
}

/**
 * Functions, so that a paper is painted only when a room asks for it.
 */
export const WALLPAPERS: Readonly<Record<Wallpaper, () => Texture>> = {
  'damas vert': () => wallpaperTexture('damas vert', '#1e3226', '#2a4232', '#8a7a3a', 'damas', 3201),
  'damas bordeaux': () => wallpaperTexture('damas bordeaux', '#3a1418', '#4e1c20', '#9a7a3a', 'damas', 3202),
  rayures: () => wallpaperTexture('rayures', '#8a7a56', '#a8966a', '#5a3a24', 'rayures', 3203),
  feuillage: () => wallpaperTexture('feuillage', '#4a5a4a', '#5e6e5a', '#2a3a2a', 'feuilles', 3204),
  'bleu nuit': () => wallpaperTexture('bleu nuit', '#1a2236', '#232c44', '#8a7a4a', 'étoiles', 3205),
}

/** The noises that a list of specs names, so that both painters are given the same. */
export function noisesOf(specs: readonly FbmSpec[]) {
  return specs.map(spec => fbm(...spec))
}

export function wallpaperTexture(
  name: string,
  ground1: string,
  ground2: string,
  motif: string,
  pattern: keyof typeof MOTIFS,
  seed: number,
): Texture {
  const p = [ground1, ground2, motif].map(hex)
  const f = [fbmSpec(seed, 3, 3), fbmSpec(seed + 1, 2, 3), fbmSpec(seed + 2, 8, 2)]
  // The order of the keys in `MOTIFS` is the number that the shader tests: 0 damas, 1 rayures, 2
  // feuilles, and anything else the star. A motif inserted in the middle would shift the others.
  const gpu = () => ({ mode: 'papier', p, f, i: [Object.keys(MOTIFS).indexOf(pattern)], d: STEM })
  return makeTexture(
    `papier:${name}`,
    64,
    () => {
      const [A, B, C] = noisesOf(f)
      return (u, v, x, y) => {
        let c = mix(p[0], p[1], 0.7 * A(u, v))
        // The motif repeats every 32 texels, so twice each way on a tile of 64.
        if (MOTIFS[pattern](x % 32, y % 32)) c = mix(c, p[2], 0.75)
        const damp = B(0.5 * u, 0.5 * v)
        // The weight starts at 0 on the threshold, so a stain has no hard edge: at 0.82 it is
        // 0.44.
        if (damp > 0.62) c = mix(c, [70, 56, 36], 2.2 * (damp - 0.62))
        // The small factor on v stretches the worn patches downward; the top fifth of the tile has
        // none.
        return C(u, 0.3 * v) > 0.78 && v > 0.2 ? mix(c, [150, 136, 110], 0.5) : c
      }
    },
    { gpu },
  )
}

// The damask is tested in whole numbers, so no rounding can flip a texel. The ellipse is
// multiplied by 81 * 169 = 13689, and its rim at 0.55 becomes 7528.95, hence the further factor of
// 100 and 752895.
registerPainterMode(
  'papier',
  /* glsl */ `
bool motifDuPapier(int f, int p) {
  int a = abs(f - 16);
  int b = abs(p - 16);
  if (uI.x == 0) {
    int q = 169 * a * a + 81 * b * b;
    bool nervure = (p + a) % 4 == 0;
    return (q < 13689 && (100 * q > 752895 || nervure)) || (2 * a < 3 && b < 10);
  }
  if (uI.x == 1) return f % 16 < 3;
  if (uI.x == 2) {
    float d = float(p) - tab(uD + f);
    vec2 haute = vec2(float(f - 8), d + 5.0);
    vec2 basse = vec2(float(f - 24), d - 5.0);
    return abs(d) < 1.4 || dot(haute, haute) < 9.0 || dot(basse, basse) < 9.0;
  }
  return (a < 1 && b < 5) || (b < 1 && a < 5) || (a == b && a < 3);
}
vec4 peindre_papier(int x, int y, float u, float v) {
  vec3 c = mixC(uP[0].rgb, uP[1].rgb, 0.7 * fbm(0, u, v));
  if (motifDuPapier(x % 32, y % 32)) c = mixC(c, uP[2].rgb, 0.75);
  float h = fbm(1, 0.5 * u, 0.5 * v);
  if (h > 0.62) c = mixC(c, vec3(70.0, 56.0, 36.0), 2.2 * (h - 0.62));
  if (fbm(2, u, 0.3 * v) > 0.78 && v > 0.2) c = mixC(c, vec3(150.0, 136.0, 110.0), 0.5);
  return vec4(c, 255.0);
}`,
)

/** One framed panel a tile. */
export function wainscotTexture(colour = '#4a2a18'): Texture {
  const wood = hex(colour)
  const f = [fbmSpec(3301, 2, 3), fbmSpec(3302, 8, 2)]
  return makeTexture(
    `lambris:${colour}`,
    32,
    () => {
      // In the order of `f`; the shader reaches the same two as `fbm(0, …)` and `fbm(1, …)`.
      const [A, B] = noisesOf(f)
      const light = mix(wood, [200, 150, 100], 0.35)
      return (u, v, x, y) => {
        let c = mix(wood, light, 0.6 * A(0.3 * u, v) + 0.3 * B(u, v))
        // Three layers whose order counts: the frame is lightened, the groove at 3, 28, 4 and 27
        // darkened, then the lit edge laid on. Where row 3 crosses the groove's columns, the light
        // goes over the dark.
        if (x < 3 || x > 28 || y < 4 || y > 27) c = mix(c, [255, 220, 170], 0.12)
        if (x === 3 || x === 28 || y === 4 || y === 27) c = mix(c, BLACK, 0.45)
        return x === 2 || y === 3 ? mix(c, [255, 230, 190], 0.25) : c
      }
    },
    { gpu: () => ({ mode: 'lambris', p: [wood], f }) },
  )
}

// Every mix stands in the same order as in the painter above, since each one rounds its result and
// a swap would give other bytes.
registerPainterMode(
  'lambris',
  /* glsl */ `
vec4 peindre_lambris(int x, int y, float u, float v) {
  vec3 clair = mixC(uP[0].rgb, vec3(200.0, 150.0, 100.0), 0.35);
  vec3 c = mixC(uP[0].rgb, clair, 0.6 * fbm(0, 0.3 * u, v) + 0.3 * fbm(1, u, v));
  if (x < 3 || x > 28 || y < 4 || y > 27) c = mixC(c, vec3(255.0, 220.0, 170.0), 0.12);
  if (x == 3 || x == 28 || y == 4 || y == 27) c = mixC(c, vec3(0.0), 0.45);
  if (x == 2 || y == 3) c = mixC(c, vec3(255.0, 230.0, 190.0), 0.25);
  return vec4(c, 255.0);
}`,
)

/** Blocks of 32 × 16 texels in running bond. */
export function ashlarTexture(): Texture {
  return makeTexture('mur:pierre de taille', 64, () => {
    const A = fbm(3311, 6, 4)
    const blocks = factorTable(3312, 40, 0.82, 0.3)
    return (u, v, x, y) => {
      const l = alongCourse(x, y)
      // Seven numbers a course: a tile has 4 courses and `l >> 5` reaches 2 at most, so the index
      // ends at 23 and no two stones of a tile share an entry by wrapping round.
      const c = mix(hex('#5a5650'), hex('#8a847a'), A(u, v) * blocks[(7 * (y >> 4) + (l >> 5)) % 40])
      return y % 16 === 0 || l % 32 === 0 ? mix(c, [34, 32, 30], 0.7) : c
    }
  })
}

export function ashlarBumpMap(): Texture {
  return bumpMapOf(
    makeTexture('relief:pierre de taille', 64, () => {
      const A = fbm(3313, 8, 3)
      const B = fbm(3314, 16, 2)
      return (u, v, x, y) => {
        const l = alongCourse(x, y) % 32
        // Texels to the nearest edge of the block, 0 on the edge itself. The height is 0.05 there,
        // then climbs from 0.63 at 1 to 0.99 at 3 and is capped at 1 before the noise scales it.
        const e = Math.min(y % 16, 15 - (y % 16), l, 31 - l)
        const height = e < 1 ? 0.05 : Math.min(1, 0.45 + 0.18 * e) * (0.75 + 0.35 * A(u, v))
        // Chips stay within 4 texels of an edge; the face of the stone keeps its full height.
        const chipped = B(u, v) > 0.72 && e < 4
        return greyRgb(chipped ? 0.55 * height : height)
      }
    }),
  )
}

/**
 * Shifts every second course by half a block: x = 0 counts as 0 in row 0 and as 16 in row 16.
 * Colour and relief both use it, which keeps their joints in line.
 */
function alongCourse(x: number, y: number): number {
  return x + ((y >> 4) % 2) * 16
}

export function plasterCeilingTexture(): Texture {
  return makeTexture('plafond:plâtre', 64, () => {
    const A = fbm(3321, 4, 4)
    const cracks = fbm(3322, 10, 2)
    const water = fbm(3323, 2, 3)
    return (u, v) => {
      let c = mix(hex('#8a8478'), hex('#b0a898'), A(u, v))
      // A thin band where the noise crosses 0.5 follows its contour, which gives long winding
      // lines instead of spots.
      if (Math.abs(cracks(u, v) - 0.5) < 0.012) c = mix(c, [50, 46, 40], 0.7)
      // Below 0.6 the weight is negative and `mix` clamps it to 0, so dry plaster stays as it is;
      // at 0.8 it is 0.4.
      return mix(c, [96, 76, 50], 2 * (water(u, v) - 0.6))
    }
  })
}
