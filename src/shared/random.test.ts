/*
 * Fixes exact outputs for given seeds, then measures two distributions over many draws from one
 * seeded generator, so the figures repeat from run to run.
 */
import { expect, test } from 'vitest'
import { gaussian, hashStr, lcg, rng, weightedPick } from './random'

test('seeds draw what stored worlds were built with', () => {
  const g = rng(1)
  expect([g(), g(), g()].map(x => x.toFixed(7))).toEqual(['0.6270739', '0.0027357', '0.5274470'])
  expect(rng(0)()).toBe(rng(2 ** 32)())
  expect(rng(2 ** 32 + 5)()).toBe(rng(5)())
  expect(hashStr('')).toBe(2166136261)
  expect(hashStr('é')).toBe(1812687940)
  // The hash walks whole characters but takes only the first 16-bit unit of each, so half of the
  // pair gives the same number.
  expect(hashStr('🌲')).toBe(hashStr('🌲'[0]!))
  expect(lcg(1)()).toBe((1664525 + 1013904223) / 2 ** 32)
})

test('a weighted pick follows its weights, a gaussian its spread', () => {
  const g = rng(7)
  const n = 20_000
  let [rares, jamais] = [0, 0]
  let somme = 0
  let carres = 0
  for (let i = 0; i < n; i++) {
    const choix = weightedPick(g, [
      ['jamais', 0],
      ['rare', 1],
      ['courant', 3],
    ] as const)
    if (choix === 'jamais') jamais++
    if (choix === 'rare') rares++
    const x = gaussian(g, 10, 2)
    somme += x
    carres += (x - 10) ** 2
  }
  expect(jamais).toBe(0)
  // Weights 0, 1 and 3 sum to 4, hence 1/4, within 0.05.
  expect(rares / n).toBeCloseTo(0.25, 1)
  expect(somme / n).toBeCloseTo(10, 1)
  expect(Math.sqrt(carres / n)).toBeCloseTo(2, 1)
})
