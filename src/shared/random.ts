// Chance that can be repeated: the same seed always builds the same tree, face or stain.
// The order of the draws is part of the result.

import { clamp } from './maths'

export { clamp }

/** A number in [0, 1), the next one at every call. */
export type Generator = () => number

/** Mulberry32. The seed is taken modulo 2^32, so sums of products may be passed as they are. */
export function rng(seed: number): Generator {
  let state = uint32(seed)
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let t = Math.imul(state ^ (state >>> 15), state | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296
  }
}

/** FNV-1a over the characters of a text: one step each, with its first 16-bit unit. */
export function hashStr(text: string): number {
  let h = 2166136261
  for (const c of text) h = Math.imul(h ^ c.charCodeAt(0), 16777619)
  return h >>> 0
}

/** The generator for one purpose, named by a text such as "masque:" and an id. */
export function rngOf(purpose: string): Generator {
  return rng(hashStr(purpose))
}

export function chance(g: Generator, p: number): boolean {
  return g() < p
}

export function uniform(g: Generator, a: number, b: number): number {
  return a + (b - a) * g()
}

/** Unseeded: for what nobody can see twice. */
export function between(a: number, b: number): number {
  return uniform(Math.random, a, b)
}

/** Unseeded, within half the width on either side of 0. */
export function jitter(width: number): number {
  return (Math.random() - 0.5) * width
}

/** Two draws each time. */
export function gaussian(g: Generator, mean = 0, deviation = 1): number {
  const r = Math.sqrt(-2 * Math.log(1 - g()))
  return mean + deviation * r * Math.cos(2 * Math.PI * g())
}

export function pick<T>(g: Generator, list: readonly T[]): T {
  return list[Math.floor(g() * list.length)]!
}

/** One value of a list of pairs (value, weight); one draw. */
export function weightedPick<T>(g: Generator, pairs: readonly (readonly [T, number])[]): T {
  let rest = g() * pairs.reduce((sum, [, weight]) => sum + weight, 0)
  for (const [value, weight] of pairs) {
    rest -= weight
    if (rest < 0) return value
  }
  return pairs[pairs.length - 1]![0]
}

/** The painters' step: a linear congruential generator over 32 bits. */
export function lcgStep(x: number): number {
  return (Math.imul(x, 1664525) + 1013904223) >>> 0
}

/** The painters' generator; it never returns the seed itself. */
export function lcg(seed: number): Generator {
  let state = uint32(seed)
  return () => (state = lcgStep(state)) / 4294967296
}

/** The furniture's and the rooms' generator: whole multiples of 1/100000. A seed of 0 counts as 1. */
export function xorshift(seed: number): Generator {
  let x = uint32(seed) || 1
  return () => {
    x ^= x << 13
    x ^= x >>> 17
    x ^= x << 5
    return (uint32(x) % 100000) / 100000
  }
}

function uint32(x: number): number {
  return x >>> 0
}
