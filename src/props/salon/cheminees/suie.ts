// What fire does to a fireplace: burnt brick, soot, scorch marks, charred wood and ashes that still glow.

import type { Material, Texture } from 'three'
import { DoubleSide } from 'three'
import { mod, saturate, smoothstep } from '../../../shared/maths'
import { rng } from '../../../shared/random'
import { fbm, makeTexture, type Noise } from '../../../world/textures/tex'
import { barkTex } from '../../../world/textures/textures'
import { lerpRgb, scaleRgb } from '../../manoir-tex'
import { times } from '../../meubles/solides'
import { coloured, salonDecalMaterial, textured } from '../matieres'

/**
 * For textures whose painter returns a fourth value, the opacity from 0 to 255. They are laid
 * once, not tiled, as each has a definite lower edge.
 */
const DECAL = { alpha: true, repeat: false }

export const burntHearthMaterial = textured('âtre-brûlé', burntBrickTexture, 0.85, { side: DoubleSide })
export const mortarMaterial = textured('mortier', mortarTexture, 1)
export const cinderMaterial = coloured('charbon', '#151312', 0.3, 0.25)
export const firewoodMaterial = textured('bûche', () => barkTex('chêne'), 0.9)
/**
 * glowing() takes a finished texture, not a function that makes one. The arrow puts off painting
 * it until the material is asked for, instead of when the module loads; the ashes do the same.
 */
export const charredLogMaterial = () =>
  textured('bûche-calcinée', charTexture, 0.95, glowing(charGlowTexture(), 1.1))()
export const ashesMaterial = () => textured('cendres', ashTexture, 1, glowing(ashGlowTexture(), 1.2))()

/**
 * The name becomes part of the material's name but the opacity does not, so give each opacity a
 * name of its own, as 'poutre' has 1 and 'trumeau' 0.35.
 */
export function soot(name: string, opacity = 1): Material {
  return salonDecalMaterial(`suie-${name}`, sootTexture(), opacity)
}

export function scorch(name: string, opacity = 1): Material {
  return salonDecalMaterial(`brûlures-${name}`, scorchTexture(), opacity)
}

/**
 * three.js multiplies the emissive colour by the map, so white lets the map's colours through
 * unchanged; with the default black nothing would glow.
 */
function glowing(emissiveMap: Texture, emissiveIntensity: number) {
  return { emissive: '#ffffff', emissiveMap, emissiveIntensity }
}

function burntBrickTexture(): Texture {
  return makeTexture('cheminée:âtre brûlé', 64, () => {
    const [clay, smoke, specks] = [fbm(7321, 6, 3), fbm(7322, 3, 3), fbm(7323, 24, 2)]
    return (u, v, x, y) => {
      const [h, speck] = [1 - v, specks(u, v)]
      let c = lerpRgb([74, 46, 34], [112, 72, 50], clay(u, v))
      // Soot thickens with height: with the noise at its middle it starts at h = 0.04 and is
      // complete at 0.5. The noise moves that border up or down.
      c = lerpRgb(c, [12, 10, 9], smoothstep(0.04, 0.5, h + 0.5 * (smoke(u, v) - 0.5)))
      c = lerpRgb(c, [118, 112, 104], 2.4 * (0.3 - h) * speck)
      // Joints of bricks 16 pixels wide and 8 high. `y & 8` is 0 or 8 on alternate courses, which
      // shifts every second one by half a brick. Both sizes divide 64, so the pattern tiles.
      if (y % 8 === 0 || (x + (y & 8)) % 16 === 0) c = lerpRgb(c, [6, 5, 5], 0.55)
      return speck > 0.8 && h > 0.35 ? lerpRgb(c, [44, 40, 38], 0.7) : c
    }
  })
}

function mortarTexture(): Texture {
  return makeTexture('cheminée:mortier', 32, () => {
    const [tone, grit] = [fbm(7375, 8, 3), fbm(7376, 32, 1)]
    return (u, v) =>
      lerpRgb(lerpRgb([92, 86, 76], [126, 118, 104], tone(u, v)), [60, 56, 50], grit(u, v) > 0.7 ? 0.5 : 0)
  })
}

/** A plume that rises from a dense band along the lower edge. */
function sootTexture(): Texture {
  return makeTexture(
    'cheminée:suie',
    64,
    () => {
      const [density, flicker] = [fbm(7331, 4, 4), fbm(7332, 8, 3)]
      return (u, v) => {
        const [h, aside] = [1 - v, 2 * Math.abs(u - 0.5)]
        // Half the plume's width, on the scale of `aside`, where 0 is the middle and 1 the edge.
        // With the flicker at 0.5 it narrows from 0.92 at the bottom to 0.32 at the top. Sampling
        // the noise at 0.3 * h stretches it into upright streaks.
        const half = 0.92 - 0.6 * h + 0.55 * (flicker(0.5 * u + 0.2, 0.3 * h) - 0.5)
        const plume = saturate((half - aside) / 0.3) * v ** 1.3 * (0.6 + 0.8 * density(u, 0.3 * h))
        // Adds up to 0.6 at the very bottom and nothing from h = 0.12 upwards, fading near the
        // sides.
        const band = 5 * Math.max(0, 0.12 - h) * saturate(4 * (1.02 - aside))
        return [12, 9, 8, Math.round(240 * saturate(1.3 * plume + band))]
      }
    },
    DECAL,
  )
}

/** The fire lies beyond its lower edge. */
function scorchTexture(): Texture {
  return makeTexture(
    'cheminée:brûlures',
    64,
    () => {
      const [burn, specks, reach] = [fbm(7341, 5, 4), fbm(7342, 24, 2), fbm(7344, 3, 3)]
      return (u, v) => {
        const [h, speck] = [1 - v, specks(u, v)]
        // With the burn noise at 0.5, the middle gives 0.85 at the lower edge and about 0.31
        // halfway up. The squared term thins the mark towards both sides.
        const cover = 0.85 * saturate((1 - 1.3 * h) * (1.05 - (2 * u - 1) ** 2) + 0.7 * (burn(u, v) - 0.5))
        // Pale ash flecks keep an opacity of at least 0.6, so they still show where the scorch
        // itself has faded.
        if (speck > 0.7 && h < 0.5 + 0.3 * reach(u, v))
          return [...lerpRgb([70, 66, 62], [104, 100, 94], speck), 255 * Math.max(cover, 0.6)]
        return speck < 0.1 && h < 0.6 ? [8, 7, 6, 255 * 0.85] : [16, 12, 10, 255 * cover]
      }
    },
    DECAL,
  )
}

/** Near 0 along the borders of n × n cells; it tiles. */
function cellCrackNoise(seed: number, n: number): Noise {
  const R = rng(seed)
  const points = times(n * n, () => [R(), R()])
  return (u, v) => {
    // Looks at the cell of (u, v) and its eight neighbours. The index wraps but the position does
    // not: with n = 6, the neighbour at i = -1 borrows the point of column 5 and places it left of
    // the edge, which is what makes the pattern tile.
    const distances = times(9, k => {
      const [i, j] = [Math.floor(u * n) + (k % 3) - 1, Math.floor(v * n) + Math.floor(k / 3) - 1]
      const [dx, dy] = points[mod(j, n) * n + mod(i, n)]
      return Math.hypot(i + dx - u * n, j + dy - v * n)
    }).sort((a, b) => a - b)
    // Second nearest minus nearest distance: zero where two points are equally far, which is the
    // border between their cells.
    return distances[1] - distances[0]
  }
}

function charTexture(): Texture {
  return makeTexture('bûche calcinée', 32, () => {
    const [cracks, tone] = [cellCrackNoise(7351, 6), fbm(7352, 4, 3)]
    return (u, v) => {
      const k = cracks(u, v)
      return k < 0.12
        ? [10, 8, 7]
        : lerpRgb([22, 20, 18], [58, 52, 46], 0.6 * tone(u, v) + 0.35 * Math.min(1, k))
    }
  })
}

function charGlowTexture(): Texture {
  return makeTexture('bûche calcinée:braises', 32, () => {
    // Seed and cell count must match those in charTexture, so that the embers fall inside its
    // cracks. The glow ends at 0.1, within the 0.12 painted dark there. A crack value of 0.05 with
    // warmth 0.75 gives 0.5 * 0.5, a quarter of full glow; warmth of 0.5 or less gives none.
    const [cracks, warmth] = [cellCrackNoise(7351, 6), fbm(7353, 2, 3)]
    return (u, v) =>
      scaleRgb([255, 90, 20], saturate(1 - cracks(u, v) / 0.1) * saturate(2 * (warmth(u, v) - 0.5)))
  })
}

function ashTexture(): Texture {
  return makeTexture('cendres', 64, () => {
    const [tone, specks] = [fbm(7361, 8, 3), fbm(7362, 32, 2)]
    return (u, v) =>
      specks(u, v) > 0.74
        ? [18, 16, 14]
        : lerpRgb([72, 68, 64], [158, 152, 144], 0.8 * tone(u, v) + 0.4 * specks(u, v))
  })
}

function ashGlowTexture(): Texture {
  return makeTexture('cendres:braises', 64, () => {
    // The specks share their seed with ashTexture, so the glow follows the same grains. Both
    // noises must pass 0.62 for a grain to light up, and it then has at least 0.81 of full
    // brightness.
    const [specks, warmth] = [fbm(7362, 32, 2), fbm(7363, 6, 3)]
    return (u, v) =>
      scaleRgb([255, 96, 24], Math.min(warmth(u, v), specks(u, v)) > 0.62 ? 0.5 + 0.5 * specks(u, v) : 0)
  })
}
