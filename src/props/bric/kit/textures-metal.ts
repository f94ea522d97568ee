// The metals of the yards, and what burns in them or rolls on them.

import type { Texture } from 'three'
import { canvas2d, fillRect } from '../../../shared/canvas'
import type { Point } from '../../../shared/shapes'
import { canvasTexture } from '../../../shared/texture'
import { fbmSpec, registerPainterMode } from '../../../world/textures/painter'
import type { Noise, Painter, Rgb } from '../../../world/textures/tex'
import { lerpRgb, parseHexColor } from '../../manoir-tex/couleurs'
import { noisyTex, strokePath, tracePolyline } from './peinture'

const SMALL: Point = [32, 32]
/**
 * The order is fixed by the shader, which calls them by index: 0 for the paint's tone, 1 for the
 * chips, 2 for the runs.
 */
const DRUM_NOISES = [fbmSpec(2931, 4, 3), fbmSpec(2932, 16, 2), fbmSpec(2933, 3, 3)]
/** Least heat, and its colour. */
const EMBER_TONES: [number, Rgb][] = [
  [0.72, [255, 214, 120]],
  [0.6, [255, 132, 34]],
  [0.48, [190, 52, 14]],
  [0.4, [92, 20, 8]],
]

export const rustTex = noisyTex(
  'rouille',
  SMALL,
  [fbmSpec(2121, 4, 4), fbmSpec(2122, 12, 2)],
  (bloom, scale) => (u, v) => {
    let c = lerpRgb([70, 40, 24], [150, 82, 40], bloom(u, v))
    // Reading the noise at 0.4 * v stretches the dark scale along v.
    if (scale(u, 0.4 * v) < 0.3) c = lerpRgb(c, [40, 26, 18], 0.6)
    return bloom(2 * u + 0.3, 2 * v) > 0.7 ? lerpRgb(c, [96, 92, 86], 0.4) : c
  },
)

export const zincTex = noisyTex(
  'zinc',
  SMALL,
  [fbmSpec(2131, 6, 3), fbmSpec(2132, 3, 2)],
  (tone, dirt) => (u, v, x, y) => {
    let c = lerpRgb([110, 114, 116], [176, 180, 182], tone(u, v))
    // A regular scatter of bright flecks, one pixel in eleven along a row, shifted from row to
    // row: x = 0, 11, 22 in row 0 and x = 6, 17, 28 in row 1.
    if ((7 * x + 13 * y) % 11 === 0) c = lerpRgb(c, [210, 214, 216], 0.5)
    return dirt(u, v) > 0.66 ? lerpRgb(c, [96, 76, 56], 0.45) : c
  },
)

export const steelTex = noisyTex(
  'acier',
  SMALL,
  [fbmSpec(2321, 4, 3), fbmSpec(2322, 32, 2), fbmSpec(2323, 8, 2)],
  (tone, brush, rust) => (u, v) => {
    // At a tenth of u the fine noise hardly changes sideways, which draws it out into brush marks
    // along u.
    const c = lerpRgb([104, 108, 112], [168, 172, 176], 0.6 * tone(u, v) + 0.5 * brush(0.1 * u, v))
    // Rust sets in where its noise passes 0.66 and stops thickening at 0.83, so some steel still
    // shows through.
    return lerpRgb(c, [112, 58, 26], Math.min(0.85, (rust(u, v) - 0.66) * 5))
  },
)

/** From the eye at u = 0, over the bevel, to the ground edge. */
export const axeHeadTex = noisyTex(
  'fer de hache',
  SMALL,
  [fbmSpec(2331, 4, 3), fbmSpec(2332, 6, 3), fbmSpec(2333, 32, 2)],
  (forge, rust, grind) => (u, v) => {
    // The tests run from the edge inwards, so the order of the bands matters: ground steel, then
    // bevel, then the forged body.
    if (u > 0.86) return lerpRgb([176, 180, 182], [214, 216, 214], grind(u, 0.2 * v))
    // The bevel's dark share falls from 0.4 beside the body to 0 where it meets the ground edge,
    // so there is no step in tone on that side.
    if (u > 0.76)
      return lerpRgb(
        lerpRgb([120, 122, 124], [160, 162, 162], grind(0.3 * u, v)),
        [60, 56, 52],
        (0.86 - u) * 4,
      )
    return lerpRgb(
      lerpRgb([52, 50, 48], [86, 82, 78], forge(u, v)),
      [132, 66, 28],
      Math.min(0.9, (rust(u, v) - 0.46) * 4),
    )
  },
)

export const embersTex = noisyTex(
  'braises',
  SMALL,
  [fbmSpec(2341, 6, 3), fbmSpec(2342, 12, 2)],
  (broad, fine) => (u, v) => {
    // The weights add up to 1.2, so heat can pass 1. Broad 0.6 and fine 0.5 give 0.42 + 0.25 =
    // 0.67, which is the orange tone.
    const heat = 0.7 * broad(u, v) + 0.5 * fine(u, v)
    // The first tone whose threshold is passed is taken, so the table must stay in falling order.
    // Heat of 0.4 or less gives dead coal.
    return EMBER_TONES.find(([least]) => heat > least)?.[1] ?? [26, 12, 8]
  },
)

export const paintedIronTex = noisyTex(
  'fonte peinte',
  SMALL,
  [fbmSpec(2921, 4, 3), fbmSpec(2922, 12, 2)],
  (tone, wear) => (u, v) => {
    const worn = wear(u, v)
    // Rust begins at wear 0.56 and its weight has reached 0.72 when the bare patches of the next
    // line take over at 0.74.
    const c = lerpRgb(lerpRgb([32, 50, 38], [58, 82, 60], tone(u, v)), [112, 56, 26], (worn - 0.56) * 4)
    return worn > 0.74 ? lerpRgb(c, [56, 50, 44], 0.55) : c
  },
)

/** Painted steel, chipped, with rust running down from its top. */
export function drumTex(colour: string): Texture {
  const paint = parseHexColor(colour)
  // The shader works out this same three-quarter shade from the paint, the one colour handed to
  // it.
  const dull = paint.map(channel => 0.75 * channel)
  const painter =
    (tone: Noise, chips: Noise, runs: Noise): Painter =>
    (u, v) => {
      const chip = chips(u, v)
      let c = lerpRgb(lerpRgb(dull, paint, tone(u, v)), [120, 116, 108], (chip - 0.6) * 5)
      // Deep chips rust right through. The runs read their noise squeezed across and stretched
      // down, which gives streaks, and they end at v = 0.6.
      if (chip > 0.72 || (runs(2 * u, 0.3 * v) > 0.62 && v < 0.6)) c = lerpRgb(c, [104, 50, 22], 0.75)
      return v > 0.85 ? lerpRgb(c, [40, 32, 26], 0.4) : c
    }
  // The colour is part of the name, so that drums of different paint have different names. The
  // closing call turns what noisyTex returns into the texture itself.
  return noisyTex(`fût ${colour}`, [64, 64], DRUM_NOISES, painter, {
    gpu: () => ({ mode: 'fut', p: [paint], f: DRUM_NOISES }),
  })()
}

// The same steps as `drumTex`: change both together.
registerPainterMode(
  'fut',
  /* glsl */ `
vec4 peindre_fut(int x, int y, float u, float v) {
  float chip = fbm(1, u, v);
  vec3 c = mixC(mixC(0.75 * uP[0].rgb, uP[0].rgb, fbm(0, u, v)), vec3(120, 116, 108), (chip - 0.6) * 5.0);
  if (chip > 0.72 || (fbm(2, 2.0 * u, 0.3 * v) > 0.62 && v < 0.6)) c = mixC(c, vec3(104, 50, 22), 0.75);
  return vec4(v > 0.85 ? mixC(c, vec3(40, 32, 26), 0.4) : c, 255.0);
}`,
)

/** Where there is wire; only its green is read. With mipmaps, so that it thins out from afar. */
export function hexWireTex(): Texture {
  const { canvas, ctx } = canvas2d(32, 32)
  fillRect(ctx, '#000000', 0, 0, 32, 32)
  // Rows and columns start at -1 and go past the far side, so that cells cut by the border are
  // drawn as well.
  for (let row = -1; row <= 5; row++) {
    for (let column = -1; column <= 4; column++) {
      // Odd rows shift by half a cell. The bit test also gives 1 for row -1, where a remainder
      // would give -1.
      const [x, y] = [8 * column + 4 * (row & 1), 7 * row]
      // Four points draw the left side and the two upper slants of a cell. Its right side comes
      // from the next column and its lower slants from the row below, so no wire is stroked twice.
      tracePolyline(ctx, [x, y + 7], [x, y + 2], [x + 4, y], [x + 8, y + 2])
      strokePath(ctx, '#ffffff', 1)
    }
  }
  return canvasTexture(canvas, { repeat: true, data: true, name: 'grillage hexagonal' })
}
