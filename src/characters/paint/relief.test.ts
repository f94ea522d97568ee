/*
 * Checks how relief maps are decoded, sampled and combined into factors around 1. Small hand-made
 * maps pin down the arithmetic of `sampleRelief`; the real maps of both figures then serve to
 * rebuild by hand what `bodyRelief` and `skinRelief` should return for a part and sex.
 */
import { describe, expect, it } from 'vitest'
import { RELIEF_MAPS } from '../data'
import type { PartKind } from '../types'
import { bodyRelief, decodeRelief, foldRelief, SKIN_FROM_ARMS, sampleRelief, skinRelief } from './relief'

const map = (bytes: number[], w: number, h: number, t0 = 0, t1 = 1) =>
  decodeRelief({ w, h, t0, t1, data: btoa(String.fromCharCode(...bytes)) })
const { orlan, maevy } = RELIEF_MAPS
const of = (figure: typeof orlan, name: string, t: number, u: number) =>
  sampleRelief(decodeRelief(figure[name]), t, u)

describe('sampleRelief', () => {
  it('reads a level map as 1, whatever its grey', () => {
    // Samples are divided by the map's own mean, so an even grey of 40 cancels out just as 128
    // does.
    for (const grey of [128, 40]) expect(sampleRelief(map(Array(6).fill(grey), 3, 2), 0.3, 0.7)).toBe(1)
  })

  it('runs from t1 in the first row to t0 in the last, holds beyond, and closes round the part', () => {
    // These bytes average 128, so the norm is 1 and a sample times 128 is a byte again. At `t` = 2
    // the row is (3 - 2) / 4 * 4 - 0.5 = 0.5, halfway between 100 and 120: 110.
    const m = map([100, 120, 140, 152], 1, 4, -1, 3)
    const at = (t: number) => Math.round(sampleRelief(m, t, 0.4) * 128)
    expect([9, 2.5, 2, -0.5, -9].map(at)).toEqual([100, 100, 110, 152, 152])
    const round = map([100, 110, 130, 172], 4, 1)
    expect(sampleRelief(round, 0, 0)).toBe(sampleRelief(round, 0, 1))
    // At `u` = 0 the column is -0.5, so the last and the first byte count half each.
    expect(sampleRelief(round, 0, 0) * 128).toBeCloseTo((100 + 172) / 2)
  })
})

describe('bodyRelief', () => {
  it('lays creases twice round the torso of the sheet’s sex, and averages both figures on the thigh', () => {
    const folds = foldRelief(decodeRelief(maevy.folds), 'torso', 0.4, 0.8, 2)
    expect(bodyRelief('torso', 0, 0.4, 0.8)).toBeCloseTo(of(orlan, 'torso', 0.4, 0.8) * folds)
    expect(bodyRelief('torso', 1, 0.4, 0.8)).toBeCloseTo(of(maevy, 'torso', 0.4, 0.8) * folds)
    // The thigh takes half of each figure even though the sex passed is 1.
    const thigh = (of(orlan, 'thigh', 0.2, 0.4) + of(maevy, 'thigh', 0.2, 0.4)) / 2
    expect(bodyRelief('thigh', 1, 0.2, 0.4)).toBeCloseTo(thigh)
  })

  it('has a map for every part', () => {
    const kinds: PartKind[] = [
      'head',
      'torso',
      'pelvis',
      'upperarm',
      'forearm',
      'hand',
      'thigh',
      'shin',
      'foot',
    ]
    for (const kind of kinds) {
      // Samples eight heights from 0 to 1 while going once round the part.
      const values = Array.from({ length: 64 }, (_, i) => bodyRelief(kind, 0.3, (i % 8) / 7, i / 64))
      expect(Math.min(...values), kind).toBeGreaterThan(0.2)
      expect(Math.max(...values) - Math.min(...values), `${kind} is flat`).toBeGreaterThan(0.02)
    }
  })
})

describe('skinRelief', () => {
  it('leaves hands and the nape flat, and gives legs the arms’ relief, weaker on a woman', () => {
    expect(skinRelief('hand', 0, 0.5, 0.2)).toBe(1)
    expect(skinRelief('head', 0, 0.3, 0)).toBe(1)
    expect(skinRelief('head', 0, 0.5, 0.5)).toBeCloseTo(of(orlan, 'head', 0.5, 0.5))
    const { map: name, from, to } = SKIN_FROM_ARMS.shin
    // Only the departure from 1 is compared, because that is what the woman's 0.6 weakens. Halfway
    // down the shin reads the arm's map at 0.08 + 0.6 * 0.5 = 0.38.
    const arm = of(orlan, name, from + (to - from) * 0.5, 0.3) - 1
    expect(skinRelief('shin', 0, 0.5, 0.3) - 1).toBeCloseTo(arm)
    expect(skinRelief('shin', 1, 0.5, 0.3) - 1).toBeCloseTo(0.6 * arm)
  })
})
