/*
 * Pins the outlines of scalp and facial hair to numbers, so that a moved line shows here. Azimuths
 * are in radians with 0 in front, heights run along the head's axis. The outlines are tested as
 * plain functions and coverage as its value at one spot; nothing is drawn.
 */
import { describe, expect, it } from 'vitest'
import { FACE_LANDMARKS } from '../body/template'
import { beardHighLine, beardLowLine, facialHairCoverage, scalpHairline } from './face'

const { chinT, mouthT, noseT } = FACE_LANDMARKS

it.each([
  [0, false, 0.73],
  [Math.PI, false, 0.24],
  [-0.2 * Math.PI, false, 0.67],
  [0.3 * Math.PI, false, 0.615],
  [0.46 * Math.PI, true, 0.38],
  [0.5 * Math.PI, true, 0.5],
])('hair at %d rad, woman %s, grows from %d', (theta, female, t) => {
  expect(scalpHairline(theta, female)).toBeCloseTo(t, 6)
})

it('a beard reaches from the jaw to the cheek, and the lines meet nowhere in front', () => {
  expect(beardLowLine(0)).toBeCloseTo(chinT - 0.025)
  expect(beardLowLine(-1.45)).toBeCloseTo(chinT + 0.125)
  expect(beardHighLine(0.1)).toBeCloseTo(mouthT - 0.035)
  expect(beardHighLine(0.6)).toBeCloseTo(noseT + 0.01)
  for (let theta = 0; theta < 1.45; theta += 0.05) {
    expect(beardHighLine(theta)).toBeGreaterThan(beardLowLine(theta))
  }
})

describe('facial hair', () => {
  const cheek = [0.8, 0.3] as const
  const chin = [0, 0.17] as const
  const lip = [0, 0.3] as const
  const mouth = [0, mouthT] as const
  const besideMouth = [0.3, 0.2] as const
  // The last row uses names that every plain object inherits: they have to count as no hair. The
  // mouth row keeps the lips free inside a full beard, and stubble under a thick moustache shows
  // that the moustache wins.
  it.each([
    ['stubble', 'none', cheek, 0.35],
    ['full', 'none', cheek, 1],
    ['full', 'none', mouth, 0],
    ['chinstrap', 'none', chin, 0],
    ['chinstrap', 'none', [0, 0.13] as const, 1],
    ['goatee', 'none', chin, 1],
    ['goatee', 'none', cheek, 0],
    ['none', 'thick', lip, 1],
    ['none', 'thin', lip, 0],
    ['none', 'horseshoe', besideMouth, 1],
    ['stubble', 'thick', lip, 1],
    ['constructor', 'toString', chin, 0],
  ])('%s and %s at %j: %d', (beard, moustache, [theta, t], coverage) => {
    expect(facialHairCoverage(beard, moustache)(theta, t)).toBe(coverage)
  })
})
