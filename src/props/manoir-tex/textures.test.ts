/*
 * Checks painted textures through the pixels read back from their canvases, the cache through the
 * identity of what it returns, and the numbering of pictures through the name kept in `userData`.
 * An exact colour pins the noise, the palette and the order of the drawing steps together, so a
 * change to one of them can break it.
 */
import type { Texture } from 'three'
import { expect, test } from 'vitest'
import { readPixels } from '../../shared/canvas'
import {
  bookSpinesTexture,
  canvasTexture,
  easelTexture,
  FLOOR_TEXTURES,
  paintingTexture,
  WALLPAPERS,
} from '.'

const canvasOf = (texture: Texture) => texture.image as HTMLCanvasElement

function texel(texture: Texture, x: number, y: number): number[] {
  const { data, width } = readPixels(canvasOf(texture))
  return [...data.subarray(4 * (y * width + x), 4 * (y * width + x) + 4)]
}

test('wallpaper and parquet have their known texels', () => {
  expect(texel(WALLPAPERS['damas vert'](), 16, 16)).toEqual([112, 105, 54, 255])
  expect(texel(FLOOR_TEXTURES.parquet(), 3, 2)).toEqual([91, 59, 35, 255])
})

test.each(['damas vert', 'damas bordeaux'] as const)('a leaf, and no cross, lies in the rings of %s', nom => {
  const wallpaper = WALLPAPERS[nom]()
  const gold = (x: number, y: number) => {
    const [red, , blue] = texel(wallpaper, x, y)
    return red - blue > 40
  }
  // Nineteen texels from x = 7 to 25, centred on x = 16.
  const row = (y: number) => Array.from({ length: 19 }, (_, x) => (gold(7 + x, y) ? '#' : '.')).join('')
  expect([14, 15, 16, 17].map(row)).toEqual([
    '.###...#####...###.',
    '.##.#...###...#.##.',
    '.##..#..###..#..##.',
    '.##...#.###.#...##.',
  ])
})

test('books stand on the bottom edge, with air above the short ones, and each shelf is another', () => {
  const row = (n: number, y: number) =>
    Array.from({ length: 64 }, (_, x) => texel(bookSpinesTexture(n), x, y))
  expect(row(0, 63).every(([, , , alpha]) => alpha === 255)).toBe(true)
  // Both values must occur and nothing between them: a texel is either book or air.
  expect(new Set(row(0, 14).map(([, , , alpha]) => alpha))).toEqual(new Set([0, 255]))
  expect(row(1, 63)).not.toEqual(row(0, 63))
})

test('a key is painted once, at its first size', () => {
  let painted = 0
  const first = canvasTexture('essai', 8, 4, () => painted++)
  expect(canvasTexture('essai', 16, 16, () => painted++)).toBe(first)
  expect([painted, canvasOf(first).width]).toEqual([1, 8])
})

// Fractions round down and numbers out of range go to the nearest end. The string turns into NaN
// and falls back to 0, so its text doesn't reach the image's path. Picture 3 is a landscape, hence
// its width of 64.
test.each([
  [paintingTexture, 3, '3', 64],
  [paintingTexture, 4.7, '4', 48],
  [paintingTexture, -2, '0', 48],
  [paintingTexture, 99, '17', 48],
  [paintingTexture, '../x' as unknown as number, '0', 48],
  [easelTexture, 2, 'chevalet-2', 48],
])('%# picture %s asks for a whole number in range', (ask, n, image, width) => {
  expect([ask(n).userData.png, canvasOf(ask(n)).width]).toEqual([image, width])
})
