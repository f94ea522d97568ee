import { beforeEach, expect, it, vi } from 'vitest'
import type { MonsterSpec } from '../types'
import { monsterSpec } from './recipe'
import { MonsterReserve } from './reserve'

// Builds of three steps that take 3 ms each, from workers that deliver when they are told to.
const shop = vi.hoisted(() => ({ on: true, built: new Set<number>(), disposed: [] as number[], now: 0 }))
vi.mock('../../characters/workshop/atelier', () => ({ atelierActif: () => shop.on }))
vi.mock('./monster', async original => ({
  finish: (await original<typeof import('./monster')>()).finish,
  prepareMonster: async () => null,
  monsterReady: ({ seed }: MonsterSpec) => shop.built.has(seed),
  attachMonster: () => {},
  *buildMonsterSteps({ seed }: MonsterSpec) {
    for (let i = 0; i < 3; i++) {
      shop.now += 3
      yield
    }
    return { seed, dispose: () => shop.disposed.push(seed) }
  },
}))

let reserve: MonsterReserve
const frames = (n: number) => Array.from({ length: n }, () => reserve.avancer())

beforeEach(() => {
  Object.assign(shop, { on: true, built: new Set(), disposed: [] })
  vi.spyOn(performance, 'now').mockImplementation(() => shop.now)
  reserve = new MonsterReserve(() => ({}) as never)
})

it('works some milliseconds a frame, on the most urgent whose body has come', () => {
  for (const seed of [1, 2, 3]) reserve.prepare(seed)
  reserve.prepare(3, { urgent: true })
  shop.built = new Set([2, 3])
  frames(1)
  expect([1, 2, 3].map(seed => reserve.ready(seed))).toEqual([false, false, false])
  frames(1)
  expect([1, 2, 3].map(seed => reserve.ready(seed))).toEqual([false, false, true])
  expect([1, 2, 3, 3].map(seed => reserve.takeReady(seed)?.seed)).toEqual([undefined, 2, 3, undefined])
})

it('keeps six, dropping the oldest that nobody asked to keep; clearing frees the half-made too', () => {
  for (let seed = 1; seed <= 7; seed++) {
    reserve.prepare(seed, { garder: seed === 1 })
    shop.built.add(seed)
  }
  frames(20)
  expect(shop.disposed).toEqual([2])
  reserve.prepare(2)
  frames(1)
  reserve.clear()
  expect(shop.disposed.sort()).toEqual([1, 2, 2, 3, 4, 5, 6, 7])
})

it('knows a recipe whenever it was drawn, but not once it is edited; without workers all is ready', () => {
  const recipe = monsterSpec(4)
  expect(reserve.cle({ ...recipe, spec: { ...recipe.spec, created: 'then' } })).toBe(reserve.cle(recipe))
  expect(reserve.cle({ ...recipe, missing: [] })).not.toBe(reserve.cle(recipe))
  expect(reserve.ready(recipe)).toBe(false)
  shop.on = false
  expect(reserve.ready(recipe)).toBe(true)
})
