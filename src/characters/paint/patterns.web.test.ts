/*
 * Reads tiles back pixel by pixel and compares them with the two colours or their mixtures. The
 * table picks texels on both sides of an edge or where layers overlap, and the later tests check
 * the tones of the camouflage and the closing of the noise.
 */
import { expect, it } from 'vitest'
import { readPixels } from '../../shared/canvas'
import { mixColor, rgbToHex, shadeColor } from '../../shared/colours'
import { rng } from '../../shared/random'
import { noiseCanvas, patternTile } from './patterns'

const A = '#804020'
const B = '#20c0ff'

function colourAt(canvas: HTMLCanvasElement | OffscreenCanvas, x: number, y: number): string {
  const { data, width } = readPixels(canvas)
  return rgbToHex(data.slice(4 * (y * width + x), 4 * (y * width + x) + 3))
}

it.each([
  ['hstripes', 1, 3, A],
  ['hstripes', 1, 4, B],
  ['vstripes', 4, 1, B],
  ['plaid', 0, 0, A],
  ['plaid', 1, 5, mixColor(A, B, 0.55)],
  ['plaid', 5, 5, B],
  ['plaid', 5, 12, shadeColor(A, -0.35)],
  ['checker', 5, 1, A],
  ['dots', 6, 6, B],
  ['denim', 3, 1, mixColor(A, B, 0.22)],
  ['rib', 2, 0, shadeColor(A, -0.2)],
])('%s at %i, %i', (pattern, x, y, colour) => {
  expect(colourAt(patternTile(pattern, A, B).canvas, x, y)).toBe(colour)
})

it('camouflage uses four tones and no other', () => {
  const { canvas } = patternTile('camo', A, B)
  const seen = new Set<string>()
  // Walks the tile row by row: `i % 32` is the column and `i >> 5` the row.
  for (let i = 0; i < 32 * 32; i++) seen.add(colourAt(canvas, i % 32, i >> 5))
  expect([...seen].sort()).toEqual([A, B, mixColor(A, B, 0.5), shadeColor(A, -0.4)].sort())
})

it('noise repeats without a seam', () => {
  const grey = (v: number) => rgbToHex([v * 255, v * 255, v * 255])
  const { data } = readPixels(noiseCanvas(32, rng(3), grey, 4))
  const at = (x: number, y: number) => data[4 * ((y % 32) * 32 + (x % 32))]
  // Between two values four pixels apart no step is larger than a quarter of the range.
  for (let i = 0; i < 32; i++) {
    // Column 32 wraps to column 0, so this compares the two edges that meet. A quarter of 255 is
    // 63.75; 65 leaves room for rounding.
    expect(Math.abs(at(31, i) - at(32, i))).toBeLessThanOrEqual(65)
    expect(Math.abs(at(i, 31) - at(i, 32))).toBeLessThanOrEqual(65)
  }
})
