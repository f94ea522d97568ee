// What grew or lived: wood worn by hands, moss, pumpkins, hides, flesh, bone, feathers, blood.

import type { Texture } from 'three'
import { angleDelta, fract, fromCentre } from '../../../shared/maths'
import type { Point } from '../../../shared/shapes'
import { fbmSpec } from '../../../world/textures/painter'
import type { Noise, Painter, Rgb } from '../../../world/textures/tex'
import { lerpRgb } from '../../manoir-tex/couleurs'
import { CLEAR, noisyTex } from './peinture'

const SMALL: Point = [32, 32]
/**
 * For the textures that return CLEAR outside their outline.
 */
const CUT_OUT = { alpha: true }
/** Four legs, a neck and the stump of a tail: angle, width, length. */
// biome-ignore format: a table
const PELT_LOBES = [
  [-0.7, 0.2, 0.55], [0.7 - Math.PI, 0.2, 0.55], [0.7, 0.2, 0.5], [Math.PI - 0.7, 0.2, 0.5],
  [-Math.PI / 2, 0.22, 0.32], [Math.PI / 2, 0.16, 0.18],
]

/** The grip, dark with use, is at its top. */
export const handleTex = noisyTex(
  'manche',
  [16, 64],
  [fbmSpec(2311, 4, 3), fbmSpec(2312, 16, 2)],
  (tone, grain) => (u, v) => {
    // The grain is read at a tenth of v, which draws it out along the handle.
    let c = lerpRgb([150, 112, 70], [190, 150, 100], 0.7 * tone(0.5 * u, 2 * v) + 0.5 * grain(u, 0.1 * v))
    if (grain(2 * u, 0.05 * v) < 0.3) c = lerpRgb(c, [96, 66, 40], 0.35)
    // The darkening starts at v = 0.34 and grows upwards until it is held at 0.75 from v = 0.09.
    c = lerpRgb(c, [72, 50, 32], Math.min(0.75, (0.34 - v) * 3))
    // The lower end darkens too, from 0.1 at v = 0.9 to 0.5 at the very end.
    return v > 0.9 ? lerpRgb(c, [56, 44, 34], 0.5 - (1 - v) * 4) : c
  },
)

export const mossTex = noisyTex(
  'mousse',
  [32, 16],
  [fbmSpec(2641, 6, 3), fbmSpec(2642, 8, 2)],
  (tone, fringe) => (u, v) => {
    // The moss stands on the lower edge. Its noise is read at a fixed v, so a column has one
    // height: fringe 0.4 gives 0.15 + 0.3 = 0.45 of the texture, with nothing clear below that.
    if (1 - v > 0.15 + 0.75 * fringe(u, 0.3)) return CLEAR
    return lerpRgb([34, 52, 22], [92, 120, 44], 0.8 * tone(u, v) + (tone(3 * u, 2 * v) > 0.6 ? 0.3 : 0))
  },
  CUT_OUT,
)

export function pumpkinTex(rotten: boolean): Texture {
  const painter =
    (tone: Noise, specks: Noise, decay: Noise): Painter =>
    (u, v) => {
      // It is 1 on the line between two ribs and 0 in the middle of a rib. Ten whole ribs fit
      // across u, so the pattern joins up round the fruit.
      const groove = Math.abs(fract(10 * u) - 0.5) * 2
      let c = lerpRgb([190, 92, 20], [232, 138, 42], 0.8 * tone(u, v) + 0.25 * (1 - groove))
      // The groove's shade starts at 0.84 and reaches 0.8 on the line itself.
      c = lerpRgb(c, [118, 58, 16], (groove - 0.84) * 5)
      if (specks(u, v) > 0.6) c = lerpRgb(c, [206, 172, 74], 0.28)
      if (v < 0.14 || v > 0.88) c = lerpRgb(c, [104, 96, 42], 0.45)
      if (!rotten) return c
      const rot = decay(u, v)
      // Rot browns the whole skin first, then blackens it in patches: no black at decay 0.4, about
      // half at 0.55.
      c = lerpRgb(lerpRgb(c, [120, 70, 30], 0.35), [36, 24, 14], (rot - 0.4) * 3.5)
      // Pale mould needs both, rot past 0.55 and a speck, so it stays within the blackened
      // patches.
      return rot > 0.55 && specks(2 * u, 2 * v) > 0.5 ? lerpRgb(c, [190, 192, 176], 0.75) : c
    }
  const noises = [fbmSpec(2821, 4, 3), fbmSpec(2822, 8, 2), fbmSpec(2823, 3, 3)]
  // The two states need names of their own, as they are different pictures.
  return noisyTex(rotten ? 'citrouille pourrie' : 'citrouille', [64, 32], noises, painter)()
}

export const squashLeafTex = noisyTex(
  'feuille de courge fanée',
  SMALL,
  [fbmSpec(2831, 4, 2)],
  noise => (u, v) => {
    // With the angle times 2.5, the absolute cosine peaks every 72 degrees, which gives five
    // lobes. It is 0 at both ends of the atan2 range, so the outline has no break there.
    const [lobe, r] = [2.5 * Math.atan2(v - 0.5, u - 0.5), fromCentre(u, v)]
    if (r > 0.62 + 0.3 * Math.abs(Math.cos(lobe)) + (noise(u, v) - 0.5) * 0.25) return CLEAR
    const c = lerpRgb([92, 70, 30], [150, 130, 60], noise(2 * u, 2 * v))
    // The sine is 0 where the cosine peaks, so a vein runs down the middle of each lobe.
    return Math.abs(Math.sin(lobe)) < 0.08 && r > 0.1 ? lerpRgb(c, [60, 44, 20], 0.6) : c
  },
  CUT_OUT,
)

export const hideTex = noisyTex('peau', SMALL, [fbmSpec(2151, 8, 3)], tone => (u, v) => {
  const r = fromCentre(u, v)
  let c = lerpRgb([120, 82, 50], [186, 140, 92], 0.7 * tone(u, v) + 0.4 * (1 - r))
  // A darker line down the back.
  if (Math.abs(u - 0.5) < 0.06) c = lerpRgb(c, [80, 54, 34], 0.5)
  return r > 0.85 ? lerpRgb(c, [70, 48, 30], 0.6) : c
})

/** A whole skin, from its fur's side or its scraped side. */
export function peltTex(fur: boolean): Texture {
  const painter =
    (tone: Noise, ragged: Noise, veins: Noise): Painter =>
    (u, v) => {
      const [p, q] = [2 * u - 1, 2 * v - 1]
      // In these units r = 1 is the ellipse of the body, 0.6 of the half width and 0.75 of the
      // half height.
      const [angle, r] = [Math.atan2(q, p), Math.hypot(p / 0.6, q / 0.75)]
      let edge = 1 + (ragged(u, v) - 0.5) * 0.16
      // Each limb swells the outline by its full length at its own angle and fades out to both
      // sides. The neck brings the edge to 1.32 * 0.75 = 0.99 of the half height, before the
      // ragged noise, so a longer one would be cut by the texture's border.
      for (const [at, width, length] of PELT_LOBES)
        edge += length * Math.exp(-((angleDelta(at, angle) / width) ** 2))
      if (r > edge) return CLEAR
      if (fur) {
        const streak = Math.abs(Math.sin(60 * u + 8 * tone(u, v))) < 0.3 ? 0.2 : 0
        const hair = lerpRgb([104, 70, 42], [176, 130, 84], 0.8 * tone(u, v) + streak)
        // The stripe along the spine stops at the ellipse and leaves out the neck and the tail.
        return r < 1 && Math.abs(p) < 0.07 ? lerpRgb(hair, [62, 42, 26], 0.55) : hair
      }
      let c = lerpRgb([170, 150, 112], [210, 192, 150], tone(u, v))
      // The sine passes zero at evenly spaced levels of the noise, so the veins are its contour
      // lines and wander without breaking.
      if (Math.abs(Math.sin(22 * veins(u, v))) < 0.07) c = lerpRgb(c, [130, 70, 50], 0.5)
      return ragged(2 * u, 2 * v) > 0.7 ? lerpRgb(c, [110, 40, 28], 0.55) : c
    }
  const noises = [fbmSpec(2911, 8, 3), fbmSpec(2912, 4, 2), fbmSpec(2913, 6, 2)]
  return noisyTex(fur ? 'peau : fourrure' : 'peau : cuir', [64, 64], noises, painter, CUT_OUT)()
}

export const fleshTex = noisyTex('chair', SMALL, [fbmSpec(2161, 5, 3)], tone => (u, v) => {
  const c = lerpRgb([80, 16, 14], [150, 40, 34], tone(u, v))
  // Pale bands follow one another about every 0.08 of v, bent by the noise that also shades the
  // flesh.
  return Math.abs(Math.sin(40 * v + 6 * tone(u, v))) < 0.12 ? lerpRgb(c, [210, 190, 160], 0.6) : c
})

export const oldBoneTex = noisyTex(
  'os vieux',
  SMALL,
  [fbmSpec(2801, 6, 3), fbmSpec(2802, 24, 2)],
  (tone, pits) => (u, v) => {
    const c = lerpRgb([150, 132, 100], [214, 200, 168], tone(u, v))
    return pits(u, v) > 0.7 ? lerpRgb(c, [96, 70, 48], 0.5) : c
  },
)

export const featherTex = noisyTex(
  'plume',
  [16, 32],
  [],
  () => (u, v) => {
    // Half the width is compared with a sine that is 0 at v = 0, reaches 0.42 near v = 0.45 and is
    // back to 0 near v = 0.91. Beyond that min holds the sine there.
    const aside = Math.abs(u - 0.5)
    if (v > 0.95 || aside > 0.42 * Math.sin(Math.PI * Math.min(1, 1.1 * v))) return CLEAR
    return aside < 0.04
      ? [236, 230, 214]
      : lerpRgb([196, 188, 172], [240, 236, 226], ((16 * u + 9 * v) % 2) / 2)
  },
  CUT_OUT,
)

/** On white, to be multiplied: kind 0 is a blot, kind 1 a run down a wall. */
export function soakedBloodTex(kind: 0 | 1): Texture {
  const painter = (edge: Noise, spatter: Noise): Painter => {
    // Cover is 1 in the ragged pool, 0.7 in a stray drop near it and 0 elsewhere.
    const blot = (u: number, v: number) => {
      const r = fromCentre(u, v)
      if (r < 0.55 + (edge(u, v) - 0.5) * 0.7) return 1
      return spatter(u, v) > 0.74 && r < 0.95 ? 0.7 : 0
    }
    return (u, v) => {
      const cover = kind ? bloodRun(u, v) : blot(u, v)
      // White leaves what is multiplied by it unchanged.
      if (!cover) return [255, 255, 255]
      const c = lerpRgb([62, 22, 16], [118, 52, 38], 0.9 * edge(2 * u, 2 * v) + 0.2 * (kind ? 0.2 : 0.3))
      // Less cover gives a darker colour here: a drop at 0.7 is scaled by 0.925, the pool by 1.
      return c.map(channel => Math.round(channel * (0.75 + 0.25 * cover))) as Rgb
    }
  }
  return noisyTex(
    `sang imbibé ${kind}`,
    SMALL,
    [fbmSpec(2811 + kind, 4, 3), fbmSpec(2813 + kind, 8, 2)],
    painter,
  )()
}

function bloodRun(u: number, v: number): number {
  // The run narrows downwards, to 45% of its top width at v = 1, while the sine makes its sides
  // uneven.
  const halfWidth = (0.16 + 0.05 * Math.sin(19 * u)) * (1 - 0.55 * v)
  // The middle sways by up to 0.06, and the lower end varies with u between v = 0.78 and 0.98,
  // like separate drips. The plus turns the test into a cover of 1 or 0.
  return +(Math.abs(u - 0.5 - 0.06 * Math.sin(7 * v + 1)) < halfWidth && v < 0.88 + 0.1 * Math.sin(31 * u))
}
