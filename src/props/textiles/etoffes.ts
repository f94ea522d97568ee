// The textures of soft furniture, linen apart: velvet's nap, mahogany, cotton, ticking, lace, quilt, blanket,
// and blood that has run down a mattress.

import type { Texture } from 'three'
import { fract, smoothstep } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbmSpec, registerPainterMode } from '../../world/textures/painter'
import { fbm, makeTexture, type Rgba } from '../../world/textures/tex'
import { parseHexColor as hex, lerpRgb as mix, noisesOf, roundRgb, scaleRgb as times } from '../manoir-tex'

const { abs, hypot, max, min, sin, cos, PI } = Math
const CLEAR: Rgba = [0, 0, 0, 0]
const CUT_OUT = { alpha: true, repeat: false }

/**
 * Painted by either of two routes, the function here or the 'poil' shader below, so the two
 * formulas must stay the same. The order of `f` counts: its first noise is `fbm(0, …)` in the
 * shader, its second `fbm(1, …)`. With both noises at 0.5 the colour is multiplied by 0.91.
 */
export function napTex(colour: string): Texture {
  const pile = hex(colour)
  const f = [fbmSpec(7711, 4, 3), fbmSpec(7712, 16, 2)]
  return makeTexture(
    `textiles:velours:${colour}`,
    64,
    () => {
      const [A, B] = noisesOf(f)
      return (u, v) => roundRgb(times(pile, 0.7 + 0.42 * A(u, v) + 0.14 * (B(u, v) - 0.5)))
    },
    { gpu: () => ({ mode: 'poil', p: [pile], f }) },
  )
}

// Runs when the module loads, and the name must match the `mode` that `napTex` asks for.
registerPainterMode(
  'poil',
  /* glsl */ `
vec4 peindre_poil(int x, int y, float u, float v) {
  return vec4(rond(uP[0].rgb * (0.7 + 0.42 * fbm(0, u, v) + 0.14 * (fbm(1, u, v) - 0.5))), 255.0);
}`,
)

export function mahoganyTexture(): Texture {
  return makeTexture('textiles:acajou', 64, () => {
    const [A, B, pores] = [fbm(7741, 4, 3), fbm(7742, 2, 3), fbm(7743, 32, 2)]
    return (u, v) => {
      // 28 half waves make 14 whole stripes over v, so the undisturbed pattern ends in the phase
      // it began with. B bends the stripes, and A, read slowly along u, draws them out lengthwise.
      const grain = 0.5 + 0.5 * sin(PI * (28 * v + 1.6 * B(u, v) + 0.8 * A(0.3 * u, v)))
      const c = mix([50, 22, 13], [84, 38, 21], 0.3 + 0.35 * grain + 0.3 * A(u, v))
      return pores(u, v) > 0.74 ? roundRgb(times(c, 0.85)) : c
    }
  })
}

export function cottonTexture(colour: string): Texture {
  return makeTexture(`textiles:coton2:${colour}`, 64, () => {
    const [A, B] = [fbm(7731, 4, 3), fbm(7732, 8, 2)]
    const white = hex(colour)
    // Blue loses most, which turns the cloth yellow. The stain starts where A passes 0.55 and is
    // complete at 0.85; at 0.7 it is half mixed in.
    const yellowed = times(white, [0.92, 0.86, 0.7])
    return (u, v) =>
      roundRgb(times(mix(white, yellowed, smoothstep(0.55, 0.85, A(u, v))), 0.95 + 0.07 * B(u, v)))
  })
}

export function tickingTexture(name: string, a = '#8a8676', b = '#4a5260', seed = 5): Texture {
  // One weight per texel column: 0 gives `a`, 1 gives `b`. Eight columns go into 64 a whole number
  // of times, so the stripes meet at the edges. Only `name` goes into the texture's name, not the
  // colours or the seed.
  const stripes = [1, 1, 0, 0, 0.5, 0, 0, 0]
  return makeTexture(`textiles:coutil:${name}`, 64, () => {
    const N = fbm(seed, 4, 3)
    return (u, v, x) => roundRgb(times(mix(hex(a), hex(b), stripes[x % 8]), 0.82 + 0.3 * N(u, v)))
  })
}

/** A round doily. */
export function laceTexture(): Texture {
  return makeTexture(
    'textiles:dentelle',
    128,
    () => {
      const N = fbm(7801, 4, 2)
      return (u, v) =>
        isThread(2 * u - 1, 2 * v - 1) ? roundRgb(times([222, 212, 186], 0.9 + 0.12 * N(u, v))) : CLEAR
    },
    CUT_OUT,
  )
}

/** From the middle: a spiral, a collar, six petals on net, a band, spokes on net, and the scalloped edge. */
function isThread(x: number, y: number): boolean {
  // The rings are tested from the middle outwards, and each test relies on the earlier ones having
  // returned. The rim swings between 0.88 and 0.98, so the corners of the square stay clear.
  const r = hypot(x, y)
  const angle = Math.atan2(y, x)
  const rim = 0.93 + 0.05 * cos(28 * angle)
  const net = abs(sin(70 * x)) < 0.35 || abs(sin(70 * y)) < 0.35
  if (r < 0.2) return r < 0.06 || abs(sin(6 * angle + 20 * r)) > 0.25
  if (r < 0.26) return abs(sin(16 * angle)) <= 0.7
  if (r < 0.58) {
    // The left side runs from 0 at the collar to 1 at the band. At a lobe's peak the petal reaches
    // 0.26 + 0.95 · 0.32 = 0.564, just short of the band; between lobes it shrinks to nothing and
    // the net shows.
    const petal = (r - 0.26) / 0.32 < 0.95 * abs(cos(6 * angle)) ** 0.7
    return petal ? abs(sin(24 * angle + 30 * r)) > 0.2 : net
  }
  if (r < 0.64) return true
  // The solid edge is 0.05 wide and follows the scallops; net and spokes fill the space inside it.
  return r < rim - 0.05 ? net || abs(sin(28 * angle)) < 0.18 : r <= rim
}

/** Eight scallops across, an eyelet in each. */
export function ruffleTexture(): Texture {
  return makeTexture(
    'textiles:volant',
    64,
    () => (u, v) => {
      const [across, up] = [fract(8 * u), 1 - v]
      // `up` is measured from v = 1. The cloth ends at 0.78 between two scallops and at 0.96 in
      // the middle of one.
      const beyond = up > 0.78 + 0.18 * sin(PI * across)
      const eyelet = hypot(across - 0.5, up - 0.45) < 0.14
      const perforation = abs(up - 0.2) < 0.05 && abs(sin(64 * PI * u)) > 0.6
      return beyond || eyelet || perforation ? CLEAR : [226, 218, 198]
    },
    { alpha: true },
  )
}

/** Where a texel lies in its diamond of the eiderdown's quilting, along both stitch lines. */
export function quiltCell(u: number, v: number): [number, number] {
  // Both values are 0 on a stitch line and 0.5 halfway between two, so (0.5, 0.5) is the middle of
  // a diamond, as at u = 1/18, v = 0. A diamond is 1/9 wide and 1/7 high.
  return [fract(9 * u + 7 * v), fract(9 * u - 7 * v)]
}

export function eiderdownTexture(): Texture {
  return makeTexture(
    'textiles:édredon',
    128,
    () => {
      const N = fbm(8911, 4, 3)
      return (u, v) => {
        const [a, b] = quiltCell(u, v)
        const stitch = min(a, 1 - a, b, 1 - b)
        // On a stitch the last two factors give 0.75 · 0.6 = 0.45; from 0.12 away they are 1, so
        // the padding looks raised between dark seams.
        const k =
          (0.8 + 0.35 * N(u, v)) * (0.75 + 0.25 * smoothstep(0, 0.12, stitch)) * (stitch < 0.025 ? 0.6 : 1)
        const c = times(hex('#5a1c22'), k)
        return min(u, v, 1 - u, 1 - v) < 0.03 ? mix(c, [168, 128, 60], 0.65) : roundRgb(c)
      }
    },
    { repeat: false },
  )
}

/** A pool at the top, its ragged fringe, and nine runs that end in drops. */
export function dripsTexture(): Texture {
  return makeTexture(
    'textiles:coulures',
    64,
    () => {
      const G = rng(8931)
      const N = fbm(8932, 4, 2)
      // Drawn once, before any texel is painted. The generator is read in the order u, len, w, so
      // adding or swapping a draw changes the runs that follow.
      const runs = Array.from({ length: 9 }, () => ({
        u: 0.18 + 0.64 * G(),
        len: 0.45 + 0.55 * G(),
        w: 0.01 + 0.022 * G(),
      }))
      return (u, v) => {
        const aside = abs(u - 0.5)
        // A parabola 0.34 deep in the middle that reaches zero 0.42 to either side, made ragged by
        // noise that depends on u alone. Further out it turns negative, and no v lies below it.
        const pool = 0.34 * (1 - (aside / 0.42) ** 2) + 0.16 * (N(3 * u, 0.5) - 0.5)
        let darkness = 0
        if (v < pool) darkness = 0.55 + 0.35 * (1 - v / max(0.01, pool))
        else if (v < pool + 0.08 && aside < 0.4 && N(9 * u, 9 * v) > 0.45) darkness = 0.15
        for (const run of runs) {
          const down = v / run.len
          // A run narrows to 60% of its width at its end and sways a little, with a phase of its
          // own.
          const inRun = down < 1 && abs(u - run.u - 0.01 * sin(9 * v + 7 * run.u)) < run.w * (1 - 0.4 * down)
          if (inRun) darkness = max(darkness, 0.45 + 0.4 * (1 - down))
          // The drop is centred on the end of the run; the factor 0.7 makes it taller than wide.
          if (hypot(u - run.u, 0.7 * (v - run.len)) < 1.4 * run.w) darkness = 1
        }
        return darkness ? mix([150, 100, 84], [26, 6, 5], darkness) : CLEAR
      }
    },
    CUT_OUT,
  )
}

/** Army grey, with a dark band near each end. */
export function blanketTexture(): Texture {
  return makeTexture(
    'textiles:couverture',
    64,
    () => {
      const [A, B] = [fbm(8928, 8, 3), fbm(8929, 32, 2)]
      return (u, v) => {
        // Distance to the nearer end, so one test draws both bands.
        const end = min(v, 1 - v)
        const band = end > 0.06 && end < 0.09 ? 0.55 : 1
        const c = times([92, 92, 88], (0.8 + 0.3 * A(u, v)) * (0.9 + 0.2 * B(u, v)) * band)
        return min(u, 1 - u, end) < 0.025 ? mix(c, [40, 36, 34], 0.6) : roundRgb(c)
      }
    },
    { repeat: false },
  )
}
