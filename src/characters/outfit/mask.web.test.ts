/*
 * Paints the mask texture on a 256 by 256 canvas and checks colours read back from it. The helper
 * picks the rag triangles out of the first sculpt, paints them, and returns one rag pixel and the
 * darkest sum of channels, which the test compares between dyes.
 */
import { expect, it } from 'vitest'
import { canvas2d } from '../../shared/canvas'
import { MASK_SCULPTS } from '../data/mask-sculpts'
import { CLOTH_DEFAULT, paintMaskTexture } from '../paint/mask-paint'
import type { MaskJob } from '../types'

/** Mean colour of a rag and of the darkest eye, painted with these colours. */
function paint(color: string, color2: string) {
  const { v, uv, tri, feat } = MASK_SCULPTS[0]
  const cloth: MaskJob['cloth'] = []
  for (let i = 0; i < tri.length; i += 3) {
    const corners = [tri[i], tri[i + 1], tri[i + 2]]
    // The second of three coordinates is the height: a triangle is rag only when all its corners
    // lie more than 0.02 below the chin.
    if (corners.every(c => v[3 * c + 1] < feat.chin[1] - 0.02)) {
      cloth.push(corners.map(c => [uv[2 * c], uv[2 * c + 1]]))
    }
  }
  const { ctx } = canvas2d(256, 256)
  const none = { x: 0, y: 0, w: 0, h: 0 }
  const rect = { x: 0, y: 0, w: 256, h: 256 }
  paintMaskTexture(ctx, { kind: 'mask', rect, strap: none, horn: none, base: 0, color, color2, cloth })
  const { data } = ctx.getImageData(0, 0, 256, 256)
  const at = (u: number, w: number) => Array.from(data.slice(4 * (256 * w + u), 4 * (256 * w + u) + 3))
  const [a, b, c] = cloth[Math.floor(cloth.length / 2)]
  const middle = [0, 1].map(k => Math.floor((256 * (a[k] + b[k] + c[k])) / 3))
  const darkest = Array.from({ length: 65536 }, (_, i) => data[4 * i] + data[4 * i + 1] + data[4 * i + 2])
  // The first 20000 pixels are rows 0 to 77 and 32 pixels of row 78; what is dark further down
  // does not count.
  return { rag: at(middle[0], middle[1]), dark: Math.min(...darkest.slice(0, 20000)) }
}

it('dyes the rags, and leaves the sockets black', () => {
  const own = paint('#e3dac6', CLOTH_DEFAULT.toUpperCase())
  const blue = paint('#e3dac6', '#2040c0')
  expect(own.rag[0]).toBeGreaterThan(2 * own.rag[2])
  const light = (0.3 * own.rag[0] + 0.59 * own.rag[1] + 0.11 * own.rag[2]) / 255
  for (const [c, dye] of [0x20, 0x40, 0xc0].entries()) {
    // At full light a channel of 0xc0, or 192, adds 0.9 * 192 = 172.8 to 0.35 of the undyed value.
    expect(Math.abs(blue.rag[c] - (0.35 * own.rag[c] + 0.9 * light * dye))).toBeLessThan(1)
  }
  expect(paint('#ffffff', CLOTH_DEFAULT).dark).toBe(own.dark)
})
