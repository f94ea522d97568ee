// The cellar's textures that are painted texel by texel: flesh, the Heart's rock, wood, brick, coal, bone, wool.

import type { Texture } from 'three'
import { hexToRgb } from '../../shared/colours'
import { fract } from '../../shared/maths'
import { fbmSpec, registerPainterMode } from '../../world/textures/painter'
import { fbm, glslColor, makeTexture, type Noise } from '../../world/textures/tex'
import { lerpRgb, scaleRgb } from '../manoir-tex'

/**
 * Each function hands `makeTexture` a name, a size and a maker, which sets up its noises once and
 * returns the function that colours a point (u, v). The two flesh textures also have a shader
 * twin, registered below, that must give the same picture from the same noise specs. Textures that
 * belong together share a field: `veins` places both the flesh's veins and their glow, `fissures`
 * both the rock's cracks and theirs.
 */
const VEIN_NOISES = [fbmSpec(4133, 5, 4), fbmSpec(4134, 11, 3)]
/**
 * The order counts: behind the two vein noises these become 2, 3 and 4 in the shader, for meat,
 * bruise and fat.
 */
const MEAT_NOISES = [fbmSpec(4131, 3, 4), fbmSpec(4132, 6, 3), fbmSpec(4135, 16, 2)]
const [DARK, RAW, BRUISE, FAT, CORE, HALO] = tones('#3e1418 #7e3c3a #2c0c1c #9a7a50 #14040a #a01810')

export function fleshTexture(): Texture {
  const gpu = () => ({ mode: 'chair', i: [0], f: [...VEIN_NOISES, ...MEAT_NOISES] })
  return makeTexture(
    'cave:chair',
    128,
    () => {
      const fromVein = veins()
      const [meat, bruise, fat] = MEAT_NOISES.map(spec => fbm(...spec))
      return (u, v) => {
        // Bruises begin where their noise passes 0.55; at 0.8 their share is 0.45.
        let c = lerpRgb(lerpRgb(DARK, RAW, meat(u, v)), BRUISE, 1.8 * (bruise(u, v) - 0.55))
        c = lerpRgb(c, FAT, 2.5 * (fat(u, v) - 0.74))
        const w = fromVein(u, v)
        // A dark core up to 0.012, then a halo that fades from 0.45 to nothing at 0.03; at 0.021
        // it is 0.225.
        return w < 0.012 ? lerpRgb(c, CORE, 0.8) : lerpRgb(c, HALO, 0.45 * (1 - (w - 0.012) / 0.018))
      }
    },
    { gpu },
  )
}

/** Its veins alone: they pulse with the Heart. */
export function fleshGlowTexture(): Texture {
  // Two specs are enough, since in this mode the shader returns before it reads the other three.
  const gpu = () => ({ mode: 'chair', i: [1], f: VEIN_NOISES })
  return makeTexture(
    'cave:chair-lueur',
    128,
    () => {
      const fromVein = veins()
      return (u, v) => {
        const w = fromVein(u, v)
        // The limit 0.03 is also the halo's outer edge, so the glow covers just the veins and
        // halo. At 0.015 it has half its strength.
        return w < 0.03 ? scaleRgb([200, 50, 30], 1 - w / 0.03) : [16, 4, 3]
      }
    },
    { gpu },
  )
}

// Runs when the module loads. Colours are written in from the constants above, but the thresholds
// and weights are repeated by hand, so a change to either flesh painter must be made here too.
registerPainterMode(
  'chair',
  /* glsl */ `
vec4 peindre_chair(int x, int y, float u, float v) {
  float w = min(abs(fbm(0, u, v) - 0.5), 1.6 * abs(fbm(1, u, v) - 0.5));
  if (uI.x == 1) return vec4(w < 0.03 ? vec3(200.0, 50.0, 30.0) * (1.0 - w / 0.03) : vec3(16.0, 4.0, 3.0), 255.0);
  vec3 c = mixC(mixC(${glslColor(DARK)}, ${glslColor(RAW)}, fbm(2, u, v)), ${glslColor(BRUISE)}, 1.8 * (fbm(3, u, v) - 0.55));
  c = mixC(c, ${glslColor(FAT)}, 2.5 * (fbm(4, u, v) - 0.74));
  return vec4(w < 0.012 ? mixC(c, ${glslColor(CORE)}, 0.8) : mixC(c, ${glslColor(HALO)}, 0.45 * (1.0 - (w - 0.012) / 0.018)), 255.0);
}`,
)

export function heartRockTexture(): Texture {
  return makeTexture('roche-du-cœur', 32, () => {
    const [grain, heat] = [fbm(4111, 5, 4), fissures()]
    const [red, white, dark, light] = tones('#ff4020 #ffd0a0 #0e0a0a #2e2624')
    // Above zero is a crack, red at its edge and near white in the middle.
    return (u, v) => (heat(u, v) > 0 ? lerpRgb(red, white, heat(u, v)) : lerpRgb(dark, light, grain(u, v)))
  })
}

export function heartFissureTexture(): Texture {
  return makeTexture('failles-du-cœur', 32, () => {
    const heat = fissures()
    // Green climbs from 120 at the crack's edge to 220 in its middle; the rock stays black.
    return (u, v) => (heat(u, v) > 0 ? [255, Math.round(120 + 100 * heat(u, v)), 60] : [0, 0, 0])
  })
}

export function rackWoodTexture(): Texture {
  return makeTexture('cave:bois-casier', 64, () => {
    const [tone, wander] = [fbm(5201, 2, 3), fbm(5202, 16, 2)]
    const [dark, light] = tones('#2c1c10 #6a4c30')
    return (u, v) => {
      // About 14 stripes across v. The noise bends them, and is stretched fourfold along u so that
      // they waver slowly along the grain.
      const stripe = 0.5 + 0.5 * Math.sin(90 * v + 10 * wander(0.25 * u, v))
      return lerpRgb(dark, light, 0.25 + 0.45 * stripe * tone(u, v) + 0.3 * tone(3 * u, v))
    }
  })
}

export function cellarBrickTexture(): Texture {
  return makeTexture('cave:briques', 64, () => {
    const [dirt, firing] = [fbm(5301, 8, 3), fbm(5302, 4, 2)]
    const [mortar, oldMortar, burnt, pale, soot] = tones('#4a443a #2e2a24 #4a1e10 #8a4428 #1a0e08')
    return (u, v) => {
      const course = Math.floor(8 * v)
      // Four bricks to a course, every other course shifted by half a brick.
      const along = 4 * u + 0.5 * (course % 2)
      // Joints take 5% of a brick's length and 12% of a course's height, 0.0125 and 0.015 of the
      // texture, so they look about equally thick.
      if (fract(along) < 0.05 || fract(8 * v) < 0.12) return lerpRgb(mortar, oldMortar, dirt(u, v))
      // Whole numbers only, so a brick has one tone throughout. The point (0.3, 0.2) is in course
      // 1, brick 1, and reads the noise at (0.58, 0.13).
      const own = firing((0.21 * Math.floor(along) + 0.37 * course) % 1, (0.13 * course) % 1)
      return lerpRgb(lerpRgb(burnt, pale, own), soot, 0.4 * dirt(2 * u, 2 * v))
    }
  })
}

export function coalTexture(): Texture {
  return makeTexture('cave:charbon', 32, () => {
    const [grain, glint] = [fbm(5401, 8, 3), fbm(5402, 16, 2)]
    const [dull, bright, black, grey] = tones('#2a2a30 #5a5a64 #070707 #1c1a18')
    return (u, v) => {
      const t = glint(u, v)
      // Glints start from `dull` at 0.78 and get brighter with the noise.
      return t > 0.78 ? lerpRgb(dull, bright, 4 * (t - 0.78)) : lerpRgb(black, grey, grain(u, v))
    }
  })
}

export function boneTexture(): Texture {
  return makeTexture('cave:os', 64, () => {
    const [tone, stain, pits] = [fbm(5501, 4, 4), fbm(5502, 6, 3), fbm(5503, 16, 2)]
    const [dark, light, brown, pit] = tones('#5e5240 #94866a #5a4026 #4a3e2e')
    return (u, v) => {
      // Brown sets in above 0.58: a stain noise of 0.78 gives a share of 0.3.
      const stained = lerpRgb(lerpRgb(dark, light, tone(u, v)), brown, 1.5 * (stain(u, v) - 0.58))
      return lerpRgb(stained, pit, 1.2 * (pits(u, v) - 0.7))
    }
  })
}

export function blanketTexture(): Texture {
  return makeTexture('cave:couverture', 32, () => {
    const [wool, stains] = [fbm(5601, 8, 3), fbm(5602, 3, 3)]
    const [dark, light, stripe, stain] = tones('#2e2a26 #5a544c #3a1410 #2a160c')
    return (u, v) => {
      let c = lerpRgb(dark, light, wool(u, v))
      // Two stripes, each 0.06 wide and near one end of v. Stains come after them and so cover
      // them too.
      if (Math.abs(v - 0.12) < 0.03 || Math.abs(v - 0.88) < 0.03) c = lerpRgb(c, stripe, 0.7)
      return stains(u, v) > 0.66 ? lerpRgb(c, stain, 0.6) : c
    }
  })
}

/** How far from a vein: they run where either noise crosses one half. */
function veins(): Noise {
  const [large, fine] = VEIN_NOISES.map(spec => fbm(...spec))
  // The factor makes fine veins thinner: they stay under 0.03 only within 0.019 of one half, large
  // ones within 0.03.
  return (u, v) => Math.min(Math.abs(large(u, v) - 0.5), 1.6 * Math.abs(fine(u, v) - 0.5))
}

/** 1 in the middle of a crack, 0 and less on the rock. */
function fissures(): Noise {
  const field = fbm(4112, 8, 2)
  // A field of 0.52 gives 0.6; at 0.45 and 0.55 it reaches 0.
  return (u, v) => 1 - Math.abs(field(u, v) - 0.5) / 0.05
}

function tones(list: string) {
  // The order of the list must match the names it is unpacked into.
  return list.split(' ').map(hexToRgb)
}
