// The kitchen's hard surfaces, texel by texel: iron, paint, tiles, glazes, copper and wood.

import type { Texture } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { type FbmSpec, fbmSpec } from '../../world/textures/painter'
import { makeTexture, type Noise, type Painter, type TextureOptions } from '../../world/textures/tex'
import { BLACK, lerpRgb as mix, noisesOf } from '../manoir-tex'

/**
 * Paints small colour maps for kitchen surfaces. Each maker gives kitchenTexture a size, a list of
 * noise specs and a function that takes the noises in the same order and returns a painter. The
 * painter answers one colour per texel, from u and v for broad noise tints and from whole x and y
 * for joints, slats and specks. Those regular features have a fixed pitch in texels, so changing a
 * size also changes how many of them fit.
 */
const { abs, atan2, cos, hypot, min, PI, round, sin } = Math

/** Repeating and square, painted from a list of noises. */
export function kitchenTexture(
  name: string,
  size: number,
  specs: readonly FbmSpec[],
  paint: (...noises: Noise[]) => Painter,
  options?: TextureOptions,
): Texture {
  return makeTexture(`cuisine:${name}`, size, () => paint(...noisesOf(specs)), options)
}

/**
 * A fresh generator is seeded for each key and only its first draw is used, so a texel's value
 * does not depend on painting order. Callers fold x and y into one key, and texels that share a
 * key share a value: with 31x + 17y, (0, 31) and (17, 0) both give 527.
 */
export function texelHash(key: number): number {
  return rng(key)()
}

export function castIronTexture(): Texture {
  return kitchenTexture(
    'fonte',
    64,
    [fbmSpec(7701, 4, 4), fbmSpec(7702, 8, 3), fbmSpec(7703, 3, 3)],
    (A, B, C) => (u, v, x, y) => {
      const rust = B(u, v)
      let c = mix(mix([24, 23, 24], [50, 48, 47], A(u, v)), [86, 42, 20], (rust - 0.64) * 3)
      // Only inside the rustiest patches, where about three texels in ten turn a brighter orange.
      // The smooth tint above already starts at 0.64, so the grains never stand on bare iron.
      if (rust > 0.72 && texelHash(7 * x + 131 * y) > 0.7) c = mix(c, [120, 64, 30], 0.45)
      c = mix(c, [8, 7, 6], (0.38 - C(u, v)) * 2.2)
      return texelHash(31 * x + 17 * y) > 0.975 ? mix(c, [62, 58, 54], 0.4) : c
    },
  )
}

export function teaTowelTexture(): Texture {
  return kitchenTexture('torchon', 32, [fbmSpec(7711, 4, 3)], A => (u, v, x, y) => {
    let c = mix(mix([150, 138, 112], [182, 170, 142], A(u, v)), BLACK, 0.08 * ((x + y) % 2))
    const edge = min(v, 1 - v)
    // Measured from the nearer border, so one test draws the bands at both ends: a wide one from
    // 0.075 to 0.125 and a thin one from 0.14 to 0.16.
    if (abs(edge - 0.1) < 0.025 || abs(edge - 0.15) < 0.01) c = mix(c, [120, 30, 24], 0.8)
    return A(0.5 * u + 0.3, 0.5 * v) > 0.66 ? mix(c, [80, 60, 30], 0.4) : c
  })
}

/** Crazed, stained and chipped. */
export function stonewareTexture(): Texture {
  return kitchenTexture(
    'grès-émaillé',
    64,
    [fbmSpec(7801, 4, 3), fbmSpec(7802, 16, 2), fbmSpec(7803, 3, 4)],
    (A, B, C) => (u, v, x, y) => {
      if (texelHash(53 * x + 7 * y) > 0.998) return [160, 132, 96]
      let c = mix([212, 205, 186], [228, 223, 206], A(u, v))
      // Texels where the noise passes close to 0.5 form thin contour lines, which read as crazing.
      // Widening 0.008 thickens the lines.
      if (abs(B(u, v) - 0.5) < 0.008) c = mix(c, [150, 134, 108], 0.3)
      return mix(mix(c, [150, 112, 70], (C(u, v) - 0.66) * 1.6), [120, 112, 94], (0.28 - C(u, v)) * 1.2)
    },
  )
}

export function paintedWoodTexture(): Texture {
  return kitchenTexture(
    'bois-peint',
    64,
    [fbmSpec(7811, 4, 4), fbmSpec(7812, 8, 3), fbmSpec(7813, 2, 3)],
    (A, B, C) => (u, v, x) => {
      // Doubling both coordinates halves the size of the patches, and a whole factor keeps a
      // repeating noise repeating.
      const worn = B(2 * u, 2 * v) > 0.7
      let c = worn
        ? mix([70, 48, 30], [96, 66, 40], C(4 * u, v))
        : mix([78, 92, 80], [104, 118, 102], A(u, v))
      if (x % 16 === 0) c = mix(c, [16, 14, 12], 0.7)
      if (x % 16 === 1) c = mix(c, [255, 255, 240], 0.08)
      return mix(c, [30, 26, 20], (1 - v) * 0.35 * C(u, v))
    },
  )
}

/** Eight tiles by three, one of them cracked. */
export function wallTileTexture(): Texture {
  const paint = (A: Noise, B: Noise): Painter => {
    const g = rng(7823)
    // Drawn once per texture, outside the painter, so that all texels of a tile share one
    // brightness between 0.85 and 1.05.
    const firing = Array.from({ length: 40 }, () => 0.85 + 0.2 * g())
    return (u, v, x, y) => {
      const [i, j, p, q] = [x >> 4, y >> 4, x % 16, y % 16]
      // The index gives each of the 24 tiles its own entry: the last one, i = 7 and j = 2, reaches
      // 41 and wraps to 1, which no other tile uses.
      let c = mix([196, 196, 186], [222, 222, 214], A(u, v) * firing[(5 * i + 3 * j) % 40])
      if (!p || !q) c = [92, 88, 80]
      else if (p === 1 || q === 1) c = mix(c, [255, 255, 255], 0.2)
      c = mix(c, [130, 116, 90], (B(u, 0.3 * v) - 0.62) * 1.4)
      // One slanted line in a single tile, 0.7 texel across for each texel of q. At q = 4 it
      // passes 5.8, so p = 6 is dark and p = 5 is not.
      return i === 5 && j === 1 && abs(p - 3 - 0.7 * q) < 0.6 ? mix(c, [60, 56, 50], 0.6) : c
    }
  }
  return kitchenTexture('faïence', 128, [fbmSpec(7821, 4, 3), fbmSpec(7822, 8, 2)], paint, { h: 48 })
}

export function drainerTexture(): Texture {
  return kitchenTexture('égouttoir', 32, [fbmSpec(7831, 4, 3)], A => (u, v, _x, y) => {
    const c = mix([92, 80, 62], [132, 118, 94], A(0.3 * u, v))
    if (y % 4 === 0) return mix(c, [34, 28, 22], 0.7)
    return y % 4 === 1 ? mix(c, [180, 170, 150], 0.15) : c
  })
}

export function pumpTexture(): Texture {
  return kitchenTexture('pompe', 32, [fbmSpec(7841, 4, 3), fbmSpec(7842, 8, 3)], (A, B) => (u, v) => {
    // Paint and rust are two separate palettes, not a blend. Rust begins at its darkest brown on
    // the border and lightens inward, with a weight of 0.3 where B is 0.7.
    const rust = B(u, v) - 0.6
    return rust > 0 ? mix([36, 30, 26], [110, 56, 26], 3 * rust) : mix([30, 52, 36], [46, 70, 48], A(u, v))
  })
}

export function oakTexture(): Texture {
  return kitchenTexture('chêne', 32, [fbmSpec(7911, 2, 3), fbmSpec(7912, 8, 2)], (A, B) => (u, v, x) => {
    const c = mix([44, 26, 14], [86, 56, 32], 0.3 + 0.3 * sin((9 * u + 3 * A(u, v)) * TAU) + 0.4 * B(u, v))
    return x % 7 === 0 && B(2 * u, v) > 0.6 ? mix(c, [20, 12, 6], 0.5) : c
  })
}

export function copperTexture(): Texture {
  return kitchenTexture('cuivre', 32, [fbmSpec(8101, 4, 3), fbmSpec(8102, 8, 2)], (A, B) => (u, v, x, y) => {
    const c = mix(mix([118, 58, 30], [182, 104, 62], A(u, v)), [70, 116, 92], (B(u, v) - 0.66) * 2.2)
    // A regular lattice instead of a hash: one texel in eleven along each row is bright, such as x
    // = 2, y = 1, where the sum is 11.
    return (3 * x + 5 * y) % 11 ? c : mix(c, [220, 150, 100], 0.3)
  })
}

/** A pan's inside, where the copper comes through. */
export function tinningTexture(): Texture {
  return kitchenTexture('étamage', 32, [fbmSpec(8111, 4, 3)], A => (u, v) => {
    const c = mix(
      mix([116, 114, 108], [170, 168, 160], A(u, v)),
      [140, 74, 42],
      A(2 * u, 2 * v) > 0.72 ? 0.5 : 0,
    )
    return mix(c, [36, 30, 24], (v - 0.8) * 3)
  })
}

export function skimmerTexture(): Texture {
  const painter: Painter = (u, v) => {
    const [a, b] = [u - 0.5, v - 0.5]
    const r = 2 * hypot(a, b)
    const ring = round(4 * r) / 4
    // A whole number of steps in half a turn makes the holes close evenly around the ring: 6 at
    // 0.25, 10 at 0.5 and 16 at 0.75. The centre ring would divide by zero without the 1, and gets
    // a single hole.
    const step = PI / (round(10 * ring) || 1)
    const angle = round(atan2(b, a) / step) * step
    const hole = r < 0.85 && hypot(a - (cos(angle) * ring) / 2, b - (sin(angle) * ring) / 2) < 0.035
    return [...mix([110, 108, 100], [170, 166, 156], 1 - 0.5 * r), r > 0.98 || hole ? 0 : 255]
  }
  return kitchenTexture('écumoire', 32, [], () => painter, { alpha: true, repeat: false })
}

/** Eight planks: stained, scored by knives, scrubbed pale in places. */
export function worktopTexture(): Texture {
  const noises = [fbmSpec(9601, 3, 4), fbmSpec(9602, 12, 2), fbmSpec(9603, 4, 3), fbmSpec(9604, 24, 2)]
  return kitchenTexture('plan', 64, noises, (A, B, C, D) => (u, v, _x, y) => {
    const plank = y >> 3
    // The phase shift of 1.7 per plank breaks the grain at each joint, so that neighbours look
    // like separate boards.
    const grain = 0.25 + 0.25 * sin((5 * u + 2 * B(u, v) + 1.7 * plank) * TAU) + 0.5 * A(u, v)
    let c = mix(mix([104, 72, 42], [146, 106, 66], grain), [255, 236, 200], 0.035 * (plank % 3))
    if (y % 8 === 0) c = mix(c, [36, 22, 12], 0.55)
    c = mix(c, [58, 26, 16], (C(u, v) - 0.66) * 2.4)
    if (abs(D(u, v) - 0.5) < 0.012) c = mix(c, [40, 26, 14], 0.55)
    return mix(c, [206, 198, 180], (0.2 - C(u, v)) * 2.2)
  })
}

export function crustTexture(): Texture {
  return kitchenTexture('croûte', 16, [fbmSpec(9501, 4, 2)], A => (u, v, x, y) => {
    const c = mix([34, 22, 12], [86, 58, 30], A(u, v))
    return texelHash(7 * x + 13 * y) > 0.8 ? mix(c, [150, 120, 80], 0.5) : c
  })
}
