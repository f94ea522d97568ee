/*
 * Checks how a graft is scored and named, with one table of bone pairs and one of labels. The
 * scores are sums with fractions, so they are compared with a tolerance.
 */
import { expect, it } from 'vitest'
import { chainOf } from '../chains'
import { graftLabel, graftScore } from './graft-fit'

it.each([
  ['shin.L', 'thigh.R', 8.8],
  ['thigh.L', 'shin.L', -1],
  ['upperarm.L', 'thigh.L', 4],
  ['upperarm.L', 'hand.L', 7.6],
  ['head', 'head', 10],
  ['head', 'upperarm.L', -1],
  ['thigh.L', 'head', -1],
  ['spine', 'thigh.L', -1],
])('a piece cut at %s on a stump at %s scores %d', (piece, stump, score) => {
  // On the same chain each rank apart costs 1.2: a hand on an upper arm is two off, so 10 − 2.4 =
  // 7.6.
  expect(graftScore({ bone: stump }, { cut: { bone: piece } })).toBeCloseTo(score)
})

it.each([
  ['head', 'neck', 0, 'tête greffée'],
  ['hand.L', 'leg', 0.3, 'main greffée comme pied'],
  ['foot.L', 'arm', 0, 'pied greffé comme main'],
  ['thigh.L', 'arm', 0, 'jambe greffée comme bras'],
  ['upperarm.L', 'arm', 0.1, 'bras recollé'],
  ['upperarm.L', 'arm', 0.3, "bras au bout d'un ligament (30 cm)"],
] as const)('%s on the %s, %d m off: %s', (piece, slot, gap, text) => {
  expect(graftLabel(chainOf(piece)!, slot, gap, false)).toBe(text)
})
