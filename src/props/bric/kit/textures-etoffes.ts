// Cloth: the sect's robe and ribbons, sacking, laundry.

import type { Texture } from 'three'
import { type Context2D, fillRect } from '../../../shared/canvas'
import { fbmSpec } from '../../../world/textures/painter'
import type { Rgb } from '../../../world/textures/tex'
import { lerpRgb } from '../../manoir-tex/couleurs'
import { CLEAR, canvasTex, noisyTex, tracePolyline } from './peinture'

const LINEN = '#f2eee4'

export const robeTex = noisyTex(
  'robe de la secte',
  [64, 64],
  [fbmSpec(2621, 6, 3), fbmSpec(2622, 3, 3)],
  (dye, dirt) => (u, v, x, y) => {
    const odd = (x + y) % 2
    // The pixel checker adds a tenth to the weight on odd pixels, which reads as a weave.
    let c = lerpRgb([78, 12, 10], [138, 26, 20], 0.8 * dye(u, v) + 0.1 * odd)
    // The sine crosses zero every π/44, so some 14 dark lines run down the cloth, bent by the same
    // noise that dyes it.
    if (Math.abs(Math.sin(44 * u + 6 * dye(u, v))) < 0.09) c = lerpRgb(c, [44, 6, 6], 0.45)
    if (dirt(u, v) > 0.64) c = lerpRgb(c, [58, 40, 26], 0.5)
    const patch = u > 0.3 && u < 0.43 && v > 0.42 && v < 0.6
    // Odd pixels within 0.01 of the patch's border turn dark, which makes a dashed seam.
    const stitch = odd && (u < 0.31 || u > 0.42 || v < 0.43 || v > 0.59)
    if (patch) return stitch ? [40, 30, 22] : lerpRgb([96, 74, 50], [126, 100, 70], dye(3 * u, 3 * v))
    // Dirt climbs from the hem: v grows downwards, and the weight goes from 0 at v = 0.8 to 0.7 at
    // v = 1.
    return lerpRgb(c, [50, 38, 28], (v - 0.8) * 3.5)
  },
)

export const juteTex = noisyTex('jute', [32, 32], [fbmSpec(2631, 4, 3)], dirt => (u, v, x, y) => {
  let c: Rgb = (x + y) % 2 ? [170, 142, 98] : [128, 104, 70]
  if (x % 4 === 0 || y % 4 === 0) c = lerpRgb(c, [96, 76, 50], 0.35)
  return dirt(u, v) > 0.62 ? lerpRgb(c, [70, 56, 40], 0.5) : c
})

/** Grey, to be tinted; the frayed end is below. */
export const frayedRibbonTex = noisyTex(
  'ruban effiloché',
  [16, 64],
  [fbmSpec(2901, 4, 3), fbmSpec(2902, 8, 2)],
  (cloth, wear) => (u, v, x, y) => {
    // Height above the lower end, and the height where the fray starts. The noise is read at a
    // fixed v, so the fray line varies with u alone: wear of 0.5 puts it at 0.14 + 0.11 = 0.25.
    const [up, frayed] = [1 - v, 0.14 + 0.22 * wear(u, 0.2)]
    // Threads hang in even columns, with lengths scattered by the remainder: column 0 keeps the
    // upper 0.8 of the frayed part, column 2 the upper 0.32.
    if (up < frayed)
      return x % 2 === 0 && up > frayed * (0.2 + ((7 * x) % 5) * 0.12) ? [150, 146, 136] : CLEAR
    // Worn holes, then nibbled edges. Each edge reads its noise at a fixed u, so the bite changes
    // along the length.
    if (wear(2 * u, v) > 0.78 || u < 0.04 + 0.08 * cloth(0.1, v) || u > 0.96 - 0.08 * cloth(0.9, v))
      return CLEAR
    const grey = 150 + (cloth(u, v) - 0.5) * 60 + 12 * ((x + y) % 2)
    return [grey, grey - 4, grey - 10]
  },
  { alpha: true },
)

/** A garment's outline, to be tinted. */
export function laundryTex(kind: string): Texture {
  return canvasTex(`linge:${kind}`, 32, 64, ctx => {
    paintGarment(ctx, kind)
    // Ten stains at fixed spots, the same for each garment: the second falls at (5, 53), the third
    // at (10, 42).
    for (let e = 0; e < 10; e++)
      fillRect(ctx, 'rgba(90,70,50,0.35)', (37 * e) % 32, (53 * e) % 64, 2 + (e % 3), 2)
    // Bites a hole near the lower right corner of the sheet. The shirt ends at x = 24 there and
    // the trousers at 26, so they keep their outline.
    ctx.clearRect(27, 55, 3, 6)
  })
}

function paintGarment(ctx: Context2D, kind: string): void {
  ctx.fillStyle = LINEN
  if (kind === 'drap') {
    ctx.fillRect(0, 0, 32, 62)
  } else if (kind === 'chemise') {
    ctx.fillRect(8, 0, 16, 60)
    // This wide block over the narrower body makes the sleeves.
    ctx.fillRect(0, 0, 32, 22)
    fillRect(ctx, '#d8d2c4', 15, 0, 2, 58)
  } else if (kind === 'pantalon') {
    ctx.fillRect(6, 0, 20, 14)
    for (const x of [6, 17]) ctx.fillRect(x, 14, 9, 48)
  } else {
    // Other kinds fall through to this flared shape, 12 pixels wide at the top and 28 at the foot.
    tracePolyline(ctx, [10, 0], [22, 0], [30, 64], [2, 64])
    ctx.fill()
  }
}
