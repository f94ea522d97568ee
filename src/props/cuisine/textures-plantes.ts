// What house plants are painted with: their pots, their soil, and their fronds.

import type { Texture } from 'three'
import { rng } from '../../shared/random'
import { fbmSpec } from '../../world/textures/painter'
import type { Noise, Painter, Rgba } from '../../world/textures/tex'
import { lerpRgb as mix } from '../manoir-tex'
import { kitchenTexture, texelHash } from './textures'

const { abs, min, PI, round, sin } = Math

/**
 * Taken from the table's keys, so a new row there is at once a kind that `frondTexture` accepts.
 */
export type FrondKind = keyof typeof FRONDS

/** `tones`: dark and light of the dead frond, then of the green one. Lengths are shares of the frond's. */
// biome-ignore format: a table
const FRONDS = {
  fougère: {
    noise: 8001, salt: 3, tones: [[[78, 56, 30], [128, 96, 52]], [[40, 70, 26], [92, 124, 48]]],
    bare: 0.08, spacing: 0.05, sweep: 0.2, reach: 0.95, pace: 1.05, fullness: 0.8, width: 0.018, tip: 0.006, brown: 0.75,
  },
  palme: {
    noise: 8002, salt: 5, tones: [[[92, 66, 36], [150, 116, 70]], [[72, 82, 44], [128, 120, 66]]],
    bare: 0.14, spacing: 0.036, sweep: 0.7, reach: 1, pace: 1.1, fullness: 0.6, width: 0.011, tip: 0.005, brown: 0.55,
  },
}
const CLEAR: Rgba = [0, 0, 0, 0]
const CUT_OUT = { alpha: true, repeat: false }

/** A dead frond on the left and a green one on the right, their bases at the bottom. */
export function frondTexture(kind: FrondKind): Texture {
  const { noise, salt, tones, bare, spacing, sweep, reach, pace, fullness, width, tip, brown } = FRONDS[kind]
  const fern = kind === 'fougère'
  const paint =
    (N: Noise): Painter =>
    (u, v) => {
      const green = u < 0.5 ? 0 : 1
      // Stretches either half of the texture to run from -1 to 1 with the stem at 0: u = 0.25 and
      // u = 0.75 both give 0.
      const across = 4 * u - 2 * green - 1
      const [out, along, right, [dark, light]] = [abs(across), 1 - v, across < 0 ? 0 : 1, tones[green]]
      if (out < 0.05 && along < 0.97) return [...mix(mix(dark, [40, 30, 20], 0.4), light, 0.5 * along), 255]

      // Leaflets slant towards the tip, so this follows the slant back to where the texel's
      // leaflet would leave the stem. A texel at along 0.5 and out 0.5 on a palm traces to 0.5 -
      // 0.35 = 0.15.
      const root = along - out * sweep
      const n = round((root - 0.12) / spacing)
      if (along < bare || n < 0) return CLEAR
      // Seeded from the leaflet's number, side and half, so each texel of one leaflet draws the
      // same numbers and agrees on its length without any stored state. The draws below must keep
      // their order.
      const g = rng(13 * n + 7 * right + salt + 101 * green)
      // On a fern the right-hand leaflets sit half a step further along, so the two sides
      // alternate. On a palm they face each other.
      const axis = 0.12 + (n + (fern ? right / 2 : 0)) * spacing
      const torn = g() < (green ? 0.06 : 0.16)
      // A torn leaflet keeps 0.25 to 0.65 of its length, a whole one 0.85 to 1. The `min` stops
      // the sine from going negative near the tip, where the power would give NaN.
      const length =
        reach * sin(PI * min(1, axis * pace)) ** fullness * (torn ? 0.25 + 0.4 * g() : 0.85 + 0.15 * g())
      // Tapers from `width + tip` at the stem to `tip` at the end, and on a fern the ripple in
      // `out` cuts it into lobes. Past the leaflet's end the taper means nothing, but the next
      // line drops those texels.
      const half = (width * (1 - out / length) + tip) * (fern ? 0.6 + 0.6 * abs(sin(34 * out)) : 1)
      if (out > length || abs(root - axis) > half) return CLEAR

      let c = mix(dark, light, 0.3 + 0.6 * N(u, v))
      // Green leaflets turn brown towards their ends, using the dead frond's dark tone: past 0.75
      // of the length on a fern, 0.55 on a palm.
      if (green && out / length > brown) c = mix(c, tones[0][0], 0.7)
      return [...mix(c, [20, 16, 10], abs(root - axis) > 0.6 * half ? 0.25 : 0), 255]
    }
  return kitchenTexture(`fronde:${kind}`, 64, [fbmSpec(noise, 4, 3)], paint, { ...CUT_OUT, h: 128 })
}

export function deadLeafTexture(): Texture {
  const painter: Painter = (u, v, x, y) => {
    const [across, speck] = [(v - 0.5) / 0.3, texelHash(17 * x + 5 * y)]
    const out = ((u - 0.5) / 0.46) ** 2 + across ** 2
    // An oval with a ragged edge: outside it everything is clear, and in its outer part, past 0.7,
    // texels with a high hash drop out as well.
    if (out > 1 || (out > 0.7 && speck > 0.6)) return CLEAR
    const c = mix([92, 62, 32], [150, 110, 60], 1 - out + 0.3 * speck)
    return [...mix(c, [50, 34, 18], abs(across) < 0.12 ? 0.5 : 0), 255]
  }
  // No noise is needed, so the list is empty and the factory ignores its arguments.
  return kitchenTexture('feuille-morte', 16, [], () => painter, CUT_OUT)
}

/** Cracked, with pebbles and moss. */
export function soilTexture(): Texture {
  return kitchenTexture(
    'terreau',
    64,
    [fbmSpec(8011, 4, 4), fbmSpec(8012, 6, 2), fbmSpec(8013, 12, 2)],
    (A, B, C) => (u, v, x, y) => {
      const [crack, pebble] = [abs(B(u, v) - 0.5), texelHash(41 * x + 13 * y)]
      let c = mix([52, 40, 30], [96, 82, 64], 0.7 * A(u, v) + 0.3 * C(u, v))
      // Cracks follow the line where the noise passes 0.5. Their weight falls from 0.85 on that
      // line to 0.35 at the edge, 0.025 away.
      if (crack < 0.025) c = mix(c, [16, 12, 8], 0.85 - 20 * crack)
      // A pebble replaces the colour outright, pale above 0.975 and dark between 0.96 and 0.975.
      // Moss is mixed in afterwards, so it can grow over one.
      if (pebble > 0.96) c = pebble > 0.975 ? [128, 120, 106] : [70, 64, 56]
      return A(2 * u, 2 * v) > 0.7 ? mix(c, [56, 70, 34], 0.4) : c
    },
  )
}

export function tarnishedBrassTexture(): Texture {
  return kitchenTexture(
    'laiton-terni',
    32,
    [fbmSpec(8021, 4, 3), fbmSpec(8022, 8, 2)],
    (A, B) => (u, v, _x, y) => {
      const c = mix(mix([92, 66, 26], [176, 140, 66], A(u, v)), [70, 112, 88], (B(u, v) - 0.62) * 2.5)
      // Every eighth row is a dark groove with a bright edge on the row after it, which makes four
      // ribs over the 32 rows.
      if (y % 8 === 0) return mix(c, [40, 30, 14], 0.5)
      return y % 8 === 1 ? mix(c, [220, 190, 110], 0.3) : c
    },
  )
}

export function majolicaTexture(): Texture {
  return kitchenTexture(
    'majolique',
    64,
    [fbmSpec(8031, 4, 3), fbmSpec(8032, 16, 1), fbmSpec(8033, 16, 2)],
    (A, B, C) => (u, v, x, y) => {
      // Bare clay where the glaze has gone, only in the top 0.22. Returning here keeps the gilding
      // and the crackle off it.
      if (v < 0.22 && A(3 * u, 3 * v) > 0.62) return [150, 82, 50]
      let c = mix([22, 64, 40], [52, 112, 70], 0.6 * A(u, 0.3 * v) + 0.4 * B(u, 0.5))
      // Stripes four texels wide that shift by one texel every two rows, so the gilt band looks
      // twisted like a rope.
      const gilt = (x + (y >> 1)) % 8 < 4
      if (v > 0.3 && v < 0.38)
        c = gilt ? mix([150, 112, 40], [200, 160, 70], A(u, v)) : mix(c, [10, 30, 20], 0.3)
      return abs(C(u, v) - 0.5) < 0.01 ? mix(c, [10, 20, 14], 0.5) : c
    },
  )
}

export function terracottaTexture(): Texture {
  return kitchenTexture('terre-cuite', 32, [fbmSpec(8041, 4, 3), fbmSpec(8042, 6, 2)], (A, B) => (u, v) => {
    // Salt shows only where v is over 0.5, and then only where the noise passes 0.6.
    const salt = v > 0.5 ? (B(u, v) - 0.6) * 2 : 0
    return mix(mix([132, 66, 36], [176, 98, 58], A(u, v)), [200, 190, 170], salt)
  })
}

export function palmTrunkTexture(): Texture {
  return kitchenTexture('stipe', 32, [fbmSpec(8051, 8, 2)], A => (u, v, x, y) => {
    const c = mix([58, 42, 28], [112, 88, 60], A(3 * u, 0.5 * v))
    // A dark ring every seven rows. The shift reads the noise at a fixed v, so it depends on the
    // column alone and each ring waves without breaking up.
    if ((y + round(6 * A(u, 0.3))) % 7 === 0) return mix(c, [34, 26, 18], 0.45)
    return x % 3 ? c : mix(c, [140, 116, 80], 0.2)
  })
}
