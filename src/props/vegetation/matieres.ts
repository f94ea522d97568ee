// Bark, foliage, grass and broken wood.
import { DoubleSide, type Material, type Texture } from 'three'
import { angleDelta, mod, TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbm, makeTexture, mixTones, type Rgb } from '../../world/textures/tex'
import {
  barkTex,
  brokenWoodTex,
  grassTex,
  groundTex,
  leafCardTex,
  leafTex,
  needleTex,
} from '../../world/textures/textures'
import {
  finalMaterial,
  foliageSway,
  outdoorMatteMaterial,
  outdoorRoughMaterial,
  swayMaterial,
} from '../final'

/**
 * Pairs surface textures with outdoor materials for the vegetation, each requested from
 * `finalMaterial` by a key and a factory. Leaves, needles and grass are also wrapped in a sway,
 * while bark, wood and earth stay still. The stump's top has no ready texture, so `endGrainTex`
 * computes it pixel by pixel from seeded noise and cracks.
 */
const CUT_OUT = { alphaTest: 0.5, side: DoubleSide }
const END_GRAIN_PIXELS = 128

export function barkMaterial(species: string): Material {
  return finalMaterial(`final:bark:${species}`, () =>
    outdoorRoughMaterial(barkTex(species), { bumpScale: 12 }),
  )
}

export function leafMaterial(species: string): Material {
  return finalMaterial(`final:leaf:${species}`, () =>
    foliageSway(species, outdoorMatteMaterial(leafTex(species)), true),
  )
}

export function leafCardMaterial(kind: string): Material {
  return finalMaterial(`final:card:${kind}`, () =>
    foliageSway(kind, outdoorMatteMaterial(leafCardTex(kind), CUT_OUT)),
  )
}

export function needleMaterial(kind: string): Material {
  return finalMaterial(`final:needles:${kind}`, () =>
    foliageSway(kind, outdoorMatteMaterial(needleTex(kind), CUT_OUT)),
  )
}

export function grassMaterial(long: boolean): Material {
  // The key must differ for long and short grass, because the two are built from different
  // textures.
  return finalMaterial(`final:grass:${long ? 'long' : 'court'}`, () =>
    swayMaterial(
      outdoorMatteMaterial(grassTex(long), { alphaTest: 0.45, side: DoubleSide }),
      0.55,
      1,
      'herbe',
    ),
  )
}

export function brokenWoodMaterial(): Material {
  return finalMaterial('final:wood', () => outdoorRoughMaterial(brokenWoodTex()))
}

export function stumpTopMaterial(): Material {
  return finalMaterial('final:wood:souche', () => outdoorRoughMaterial(endGrainTex(), { bumpScale: 6 }))
}

/** What hangs in the roots of an uprooted tree. */
export function rootEarthMaterial(): Material {
  return finalMaterial('final:ground:terre', () => outdoorMatteMaterial(groundTex('terre')))
}

/** The sawn top of a stump: rings round a pith that is off centre, greyed, cracked, mossy at the bark. */
function endGrainTex(): Texture {
  const scaled = (tone: Rgb, k: number): Rgb => [tone[0] * k, tone[1] * k, tone[2] * k]
  return makeTexture('souche:coupe', END_GRAIN_PIXELS, () => {
    const [grain, patches] = [fbm(4711, 4, 4), fbm(4713, 2, 3)]
    const random = rng(4715)
    // Drawn once, before the pixel function is returned, so that all pixels see the same five
    // cracks.
    const cracks = Array.from({ length: 5 }, () => ({
      angle: random() * TAU,
      r0: 0.05 + random() * 0.25,
      r1: 0.55 + random() * 0.3,
      w: 0.012 + random() * 0.02,
    }))
    return (_u, _v, x, y) => {
      // Samples at pixel centres: x = 0 gives 0.5 / 128, about 0.004.
      const [u, v] = [(x + 0.5) / END_GRAIN_PIXELS, (y + 0.5) / END_GRAIN_PIXELS]
      const [dx, dy] = [u - 0.5, v - 0.5]
      const theta = Math.atan2(dy, dx)
      const f = grain(u, v)
      // 0 at the centre and about 1 at the middle of an edge, with a three-lobed wobble of 4 %.
      // Bark starts beyond 0.9.
      const radius = 2 * Math.hypot(dx, dy) * (1 + 0.04 * Math.sin(3 * theta + 1.3))
      if (radius > 0.9) return scaled([58, 45, 33], 0.75 + 0.5 * f)

      const pith = 2 * Math.hypot(dx - 0.025, dy + 0.018)
      let tone: Rgb = [156, 134, 104]
      // From 0.83 to 0.9 the pale tone stays, without rings.
      if (radius <= 0.83) {
        tone = pith < 0.5 ? [116, 92, 68] : [140, 118, 92]
        // A ring every 1/15 of `pith`, dark for 24 % of its width; the two noises keep the rings
        // from being true circles.
        if (mod(15 * pith + 0.45 * f + 0.25 * patches(u, v), 1) < 0.24) tone = scaled(tone, 0.7)
      }
      tone = pith < 0.035 ? [62, 46, 32] : mixTones(tone, [122, 118, 110], 0.35 + 0.25 * f)
      for (const { angle, r0, r1, w } of cracks) {
        const delta = angleDelta(angle, theta)
        // Distance from the crack's line. The line runs through the centre both ways, so the
        // cosine test keeps only the half on the crack's own side.
        const across = Math.abs(Math.sin(delta)) * radius
        if (radius > r0 && radius < r1 && across < w * (0.4 + radius) && Math.cos(delta) > 0)
          tone = [22, 16, 11]
      }
      // Moss comes last and so also tints cracks and rings near the edge.
      return radius > 0.72 && patches(3 * u, 3 * v) > 0.66 ? mixTones(tone, [70, 88, 42], 0.5) : tone
    }
  })
}
