/*
 * Walks a mannequin through `MonsterGait` in frames of a sixtieth of a second and checks what
 * comes out: the steps that `pose` returns, the gait's own drives, and the world heights of bones.
 * Each test that moves a body builds its own with `walker`, from a fixed seed, so chance plays out
 * alike in every run.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { makeMannequin } from '../../wounds/dev/mannequin'
import type { GaitInput } from '../types'
import { MonsterGait } from './gait'
import { monsterStyle } from './style'

const STEP = 1 / 60

function walker(seed = 12345) {
  const c = makeMannequin()
  const height = (bone: string) => c.bones[bone].getWorldPosition(new Vector3()).y
  const ankle = height('foot.L')
  const gait = new MonsterGait(c, monsterStyle(seed))
  // `pose` hands back one and the same object at each call, so every frame is copied; otherwise
  // all entries would show the last frame.
  const live = (frames: number, input: GaitInput = {}) =>
    Array.from({ length: frames }, () => ({ ...gait.pose(STEP, input) }))
  return { c, gait, live, height, ankle }
}

it('draws the same style from a seed for ever', () => {
  const style = monsterStyle(12345)
  const expected = { breath: 5.11468, depth: 1.10257, gasp: 0.23211, speed: 0.53863, period: 2.32723 }
  for (const [field, value] of Object.entries(expected))
    expect(style[field as 'breath']).toBeCloseTo(value, 5)
})

// A strike lands 0.45 × 1.2 = 0.54 s after it starts, which is 32.4 frames, so frame 33 is the
// first to pass it.
it('lands a strike once, in its 33rd frame, and starts no second one meanwhile', () => {
  const { gait, live } = walker()
  expect([gait.attack(), gait.attack()]).toEqual([true, false])
  expect(live(100).flatMap(({ strike }, i) => (strike ? i + 1 : []))).toEqual([33])
  expect(gait.attack()).toBe(true)
  // A rise clears the strike before it can advance, so the attack begun above never lands.
  expect(live(100, { rise: 0.5 }).some(({ strike }) => strike)).toBe(false)
})

it.each([
  ['ok', 'ok', 'both'],
  ['limp', 'ok', 'R'],
  ['gone', 'gone', 'L'],
  ['limp', 'gone', 'R'],
  ['limp', 'limp', 'bite'],
] as const)('with arms %s and %s it strikes: %s', (left, right, kind) => {
  const { gait } = walker()
  gait.style.grab = 1
  gait.attack({ 'arm.L': left, 'arm.R': right })
  expect(gait.kind).toBe(kind)
})

it('keeps a foot on the ground while it shambles, and comes to rest', () => {
  const { gait, live, height, ankle } = walker()
  for (let i = 0; i < 40; i++) {
    live(7, { speed: 0.5 })
    expect(Math.abs(Math.min(height('foot.L'), height('foot.R')) - ankle)).toBeLessThan(0.02)
  }
  const { ph } = gait
  // The walk fades by 2.2 a second: 1 / 2.2 s is 27.3 frames, so 28 are enough.
  live(28)
  expect([gait.walkK, gait.ph]).toEqual([0, ph])
})

it('hops on its one good leg, in pushes, and not without any', () => {
  const { gait, live } = walker()
  // The hop needs 30 frames to blend in fully; the first 40 are dropped so that no walking surge
  // is mixed in.
  const surges = live(200, { speed: 0.5, limbs: { 'leg.L': 'gone' } })
    .slice(40)
    .map(({ surge }) => surge)
  expect([gait.hopK, gait.good]).toEqual([1, 'R'])
  expect(Math.max(...surges)).toBeCloseTo(2.6, 1)
  expect(Math.min(...surges)).toBeLessThanOrEqual(0.2)
  expect(live(40, { limbs: { 'leg.L': 'gone', 'leg.R': 'limp' } }).at(-1)!.hopping).toBe(false)
})

it('ends a rise exactly in its standing pose', () => {
  const [risen, standing, crouched] = [1, undefined, 0].map(rise => {
    const { live, height } = walker()
    live(10, { rise })
    return ['head', 'hand.L', 'shin.R'].map(height)
  })
  // Equal to the last digit, since both bodies share a seed and a clock.
  expect(risen).toEqual(standing)
  expect(crouched[0]).toBeLessThan(standing[0] - 0.4)
})
