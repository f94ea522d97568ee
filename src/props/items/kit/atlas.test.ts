/*
 * Holds the item atlas to fixed numbers and pixels, since its random draws decide what is painted.
 * The lettering cases blacken a region, write on it in white and read the canvas back as rows of
 * signs. The two seeded cases share seed 1, so the third number of the first is the next draw left
 * in the second.
 */
import { describe, expect, it } from 'vitest'
import { readPixels } from '../../../shared/canvas'
import { ItemAtlas, type PixelText, small } from './atlas'
import { valueNoise } from './colours'
import { glyphRows } from './fonts'

/** White text on a black region of w × h pixels, as rows of signs. */
function written(w: number, h: number, write: (atlas: ItemAtlas) => void): string[] {
  const atlas = new ItemAtlas([w, h], { a: [0, 0, w, h] })
  atlas.paint('a', '#000000')
  write(atlas)
  const { data } = readPixels(atlas.canvas)
  return Array.from({ length: h }, (_, y) =>
    Array.from({ length: w }, (_, x) => (data[4 * (y * w + x)] ? '#' : '.')).join(''),
  )
}

it('draws the same numbers as ever', () => {
  const { r } = new ItemAtlas(1, {}, 1)
  expect([r(), r(), r()]).toEqual([0.236455526, 0.369270674, 0.504242032].map(x => expect.closeTo(x, 8)))
  const noise = valueNoise(11, 6)
  expect(noise(0.3, 0.7)).toBeCloseTo(0.298044, 6)
  // At frequency 6, 64 / 6 in u is 64 cells: cell 1 becomes cell −63, which the lattice mask
  // brings back to 1.
  expect(noise(0.3 - 64 / 6, 0.7)).toBeCloseTo(0.298044, 6)
})

it('draws once for each noisy pixel, and not at all without noise', () => {
  const atlas = new ItemAtlas(2, { a: [0, 0, 2, 1] }, 1)
  atlas.paint('a', '#808080')
  // The first draw shifts by (0.236 − 0.5) × 2 × 100 ≈ −52.7, before clamping: 300 gives 247,
  // while 0 stays 0.
  atlas.paint('a', [100, 0, 300], 100)
  expect([...readPixels(atlas.canvas).data.slice(0, 8)]).toEqual([47, 0, 247, 255, 74, 0, 255, 255])
  expect(atlas.r()).toBeCloseTo(0.504242032, 8)
})

describe('pixel lettering', () => {
  it.each([
    ['e', 'E'],
    ['é', 'E'],
    ['%', '#'],
    ['«', '#'],
  ])('prints %s as %s', (asked, printed) => {
    expect(glyphRows(3, asked)).toEqual(glyphRows(3, printed))
  })

  it.each<[string, PixelText, string[]]>([
    ['upright', {}, ['.#....', '.#....', '.#....', '.#....', '.###..', '......']],
    ['bold, into the gap', { gras: true }, ['.##...', '.##...', '.##...', '.##...', '.####.', '......']],
    ['upside down', { rot: Math.PI }, ['.###..', '...#..', '...#..', '...#..', '...#..', '......']],
    ['turned clockwise', { rot: Math.PI / 2 }, ['......', '#####.', '#.....', '#.....', '......', '......']],
  ])('writes an L %s', (_, options, rows) => {
    expect(written(6, 6, atlas => atlas.lettres('a', 'L', 0.5, 0.5, small('#ffffff', options)))).toEqual(rows)
  })

  it('reads from left to right along the bottom of a ring', () => {
    // Two characters 0.6 apart sit 0.3 to either side of the angle, so the L lands at π, upright
    // on the ring's lowest point.
    const ring = written(40, 40, atlas =>
      atlas.arc('a', 'L ', 0.5, 0.5, 10, Math.PI - 0.3, small('#ffffff', { bas: true, pas: 0.6 })),
    )
    expect(ring.slice(27, 32).map(row => row.slice(18, 21))).toEqual(['#..', '#..', '#..', '#..', '###'])
  })
})
