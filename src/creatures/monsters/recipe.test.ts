/*
 * Checks the recipe maker against its own odds and limits, on plain data with no body built.
 * Claims about chance are made over 400 fixed seeds; limbs and sprouts are drawn from the seed
 * alone, so the shares do not waver between runs. The other tests compare whole recipes, or one
 * recipe with the person it was made from.
 */
import { expect, it } from 'vitest'
import { createDefaultSpec } from '../../characters/spec'
import { hashStr } from '../../shared/random'
import type { MonsterSpec } from '../types'
import { MONSTER_SKINS, monsterSpec, monsterSprouts, recipeOf } from './recipe'

const SEEDS = Array.from({ length: 400 }, (_, i) => i)
/**
 * Blanks `created`, so that two recipes match when all else in them does.
 */
const undated = (recipe: MonsterSpec) => ({ ...recipe, spec: { ...recipe.spec, created: '' } })

it('makes one monster of a text and of its hash, and leaves an edited recipe alone', () => {
  const recipe = monsterSpec('abc')
  expect(undated(recipe)).toEqual(undated(monsterSpec(hashStr('abc'))))
  expect(undated(recipe)).not.toEqual(undated(monsterSpec('abd')))
  // The fraction is dropped and -1 wraps round to the highest unsigned 32-bit number.
  expect(monsterSpec(-1.5).seed).toBe(2 ** 32 - 1)
  expect(recipeOf(recipe)).toBe(recipe)
})

it('leaves a person his build and his clothes, dead and dirty, and his sheet as it was', () => {
  const cook = createDefaultSpec('male')
  cook.body.height = 174
  cook.outfit.bottom.pattern = 'checker'
  const sheet = structuredClone(cook)
  const { spec } = monsterSpec(3, cook)
  expect([spec.body.height, spec.outfit.bottom.pattern]).toEqual([174, 'checker'])
  expect(MONSTER_SKINS).toContain(spec.body.skin)
  expect(spec.outfit.top.color).not.toBe(sheet.outfit.top.color)
  expect(cook).toEqual(sheet)
})

it('blanches everybody, and takes one arm, both, or one leg, but never both legs', () => {
  const recipes = SEEDS.map(seed => monsterSpec(seed))
  for (const { spec } of recipes) {
    expect(MONSTER_SKINS).toContain(spec.body.skin)
    expect(spec.name).toMatch(/^Monstre \S/)
    expect(spec.outfit.glasses.type).not.toBe('sunglasses')
  }
  const share = (limb: string, n: number) =>
    recipes.filter(({ missing }) => missing.filter(({ key }) => key.startsWith(limb)).length === n).length /
    400
  // Seven in ten lose an arm, which leaves 0.3; a quarter of those lose both, 0.7 × 0.25 = 0.175.
  // One decimal allows an error below 0.05.
  expect(share('arm', 0)).toBeCloseTo(0.3, 1)
  expect(share('arm', 2)).toBeCloseTo(0.175, 1)
  expect(share('leg', 1)).toBeCloseTo(0.15, 1)
  expect(share('leg', 2)).toBe(0)
})

it('grows nothing on what a cut took, nor just above it', () => {
  const sprouts = SEEDS.flatMap(seed => monsterSprouts(seed, [{ bone: 'forearm.L', t: 0.4 }]))
  const furthest = (part: string) => Math.max(...sprouts.filter(s => s.part === part).map(({ t }) => t))
  // No sprout is left on the hand, and the maximum of an empty list is -Infinity.
  expect(furthest('hand_L')).toBe(-Infinity)
  // The cut at 0.4 less the bare margin of 0.12.
  expect(furthest('forearm_L')).toBeLessThanOrEqual(0.28)
  expect(furthest('forearm_L')).toBeGreaterThan(0.25)
  for (const part of ['upperarm_L', 'forearm_R', 'shin_L']) expect(furthest(part)).toBeGreaterThan(0.7)
  // A refused sprout would shift the draws after it, so equal lists show that a cut head refuses
  // none.
  expect(monsterSprouts(7, [{ bone: 'head', t: 0.05 }])).toEqual(monsterSprouts(7))
})
