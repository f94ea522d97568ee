/*
 * Checks the texture kit against exact numbers: how painted colours become bytes, how a key fixes
 * the first result, how noises wrap round, and what hashes and colour helpers return. Textures
 * stay cached between tests, so each one needs keys of its own.
 */
import { expect, test } from 'vitest'
import { readPixels } from '../../shared/canvas'
import { cellHash, fbm, glslColor, makeTexture, noise2, type Painter, shadedColor } from './tex'

const pixels = (painter: Painter, key: string, alpha = false) =>
  [...readPixels(makeTexture(key, 2, () => painter, { alpha }).image).data].slice(0, 8)

test('a painter’s numbers are stored as clamped bytes, alpha only where it is asked for', () => {
  // Column 1 holds the values no byte can store. Column 0 gives only three numbers, so its alpha
  // is 255 even when alpha is asked for.
  const painter: Painter = (_u, _v, x) => (x ? [-3, Number.NaN, 12, 40] : [255.5, 127.5, 126.5])
  expect(pixels(painter, 'opaque')).toEqual([255, 128, 126, 255, 0, 0, 12, 255])
  expect(pixels(painter, 'claire', true)).toEqual([255, 128, 126, 255, 0, 0, 12, 40])
})

test('the first call with a key decides', () => {
  const une = makeTexture('même', 2, () => () => [1, 2, 3])
  expect(makeTexture('même', 8, () => () => [9, 9, 9])).toBe(une)
  expect(une.image.width).toBe(2)
})

test('noises tile in both directions, below zero too', () => {
  const n = noise2(5, 4)
  expect(n(-0.5, 1.25)).toBeCloseTo(n(3.5, 1.25), 12)
  expect(n(2.3, -4.6)).toBeCloseTo(n(2.3, 3.4), 12)
  expect(n(1, 2)).toBe(n(5, 6))
  const f = fbm(9)
  expect(f(0.3, 0.7)).toBeCloseTo(f(1.3, -0.3), 12)
  expect(f(0.3, 0.7)).toBe(fbm(9, 4, 4)(0.3, 0.7))
})

test('hash and colours', () => {
  expect(cellHash(1, 2)).toBeCloseTo(0.3405359, 7)
  expect(glslColor('#ff7a1a')).toBe('vec3(255.0, 122.0, 26.0)')
  expect(shadedColor('#ffffff', 0.5, '#000000', 0.5).r).toBeCloseTo(0.25)
})
