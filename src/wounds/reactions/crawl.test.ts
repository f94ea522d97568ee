/*
 * Plays a crawl and an injured walk frame by frame on one shared mannequin, then measures where
 * its bones ended up. Every test poses the same bones, so a reading belongs to whichever run posed
 * them last, while a crawler keeps its own position, hands and rest.
 */
import { Quaternion, Vector3 } from 'three'
import { afterEach, expect, it, vi } from 'vitest'
import { applyPose } from '../../characters/motion/anim'
import { makeMannequin } from '../dev/mannequin'
import { Crawler } from './crawl'
import { InjuredGait } from './limp'

const STEP = 1 / 60
const BOTH = { L: true, R: true }
const character = makeMannequin({ hat: false })
const { bones } = character

afterEach(() => void vi.restoreAllMocks())

function crawl(vigor: number, seconds: number, arms = BOTH): Crawler {
  const crawler = new Crawler(character)
  crawler.vigor = vigor
  crawler.start(new Vector3(), new Vector3(0, 0, 1))
  // Rounding gives whole frames: 1.6 s makes 96.
  for (let i = 0; i < Math.round(seconds / STEP); i++) {
    applyPose(bones, 'rest', 0)
    crawler.pose(bones, STEP, arms)
  }
  character.root.updateMatrixWorld(true)
  return crawler
}

const at = (bone: string) => bones[bone].getWorldPosition(new Vector3())

it('pulls itself 0.48 m with two strokes, one hand on the ground', () => {
  const { pos, hands } = crawl(1, 1.6)
  expect(pos.z).toBeCloseTo(0.48, 2)
  // A fresh run from the origin: the bones now show 0.4 s, while `pos` and `hands` still belong to
  // the run of 1.6 s.
  crawl(1, 0.4)
  expect(at('hand.L').y).toBeCloseTo(0.065, 2)
  expect(hands.L.planted.y).toBe(0.065)
  expect(at('head').z).toBeGreaterThan(at('hips').z + 0.4)
})

it('veers towards its only arm, and turns home when it got far', () => {
  expect(crawl(1, 2.2, { L: false, R: true }).yaw).toBeLessThan(0)
  expect(bones['upperarm.L'].quaternion.equals(new Quaternion())).toBe(true)
  // At 0.48 m in 1.6 s, a straight crawl would get about 6 m away.
  const { pos } = crawl(1, 20)
  expect(Math.hypot(pos.x, pos.z)).toBeLessThan(2)
})

it('rests between strokes when weak, and only lets its hands sink when weaker', () => {
  // With chance held still, 1.7 s ends 0.1 s into the rest, so 1.65 s remain.
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  // One stroke of half a 3.2 s cycle, then 1.75 s of rest.
  expect(crawl(0.5, 1.7).rest).toBeCloseTo(1.65, 1)
  const { pos } = crawl(0.4, 3)
  expect(pos.length()).toBe(0)
  for (const hand of ['hand.L', 'hand.R']) expect(at(hand).y).toBeCloseTo(0.065, 2)
})

it.each([
  ['its strength fails', 0.3, BOTH],
  ['the other arm is lost', 1, { L: false, R: true }],
])('keeps a reaching hand from leaping when %s', (_, vigor, arms) => {
  const crawler = crawl(1, 0.6)
  const before = at('hand.R')
  crawler.vigor = vigor
  // One more frame, without the rest pose before it: 0.04 m here is 2.4 m/s.
  crawler.pose(bones, STEP, arms)
  expect(at('hand.R').distanceTo(before)).toBeLessThan(0.04)
})

it('limps on the leg that is left, fading from the walk before', () => {
  const gait = new InjuredGait()
  const play = (clip: string, perm: Record<string, number>, t: number) => {
    applyPose(bones, gait.pick(clip, perm, t), t)
    gait.apply(bones, STEP)
    // Cloned, because `expected` poses the same bones again before the two are compared.
    return bones['thigh.L'].quaternion.clone()
  }
  const expected = (clip: string, bone: string) => {
    applyPose(bones, clip, 0.3)
    const { x, y, z, w } = bones[bone].quaternion
    // Negating y and z mirrors a rotation from right to left.
    return bone.endsWith('R') ? new Quaternion(x, -y, -z, w) : new Quaternion(x, y, z, w)
  }
  expect(play('idle', { 'leg.R': 0 }, 0.3).angleTo(expected('idle', 'thigh.L'))).toBeLessThan(1e-6)
  play('walk', {}, 0.3)
  for (let i = 0; i < 60; i++) play('walk', { 'arm.L': 0 }, 0.3)
  // The first frame after the wound still shows the old walk; 40 more finish the fade.
  expect(play('walk', { 'leg.R': 1 }, 0.3).angleTo(expected('walk', 'thigh.L'))).toBeLessThan(1e-6)
  for (let i = 0; i < 40; i++) play('walk', { 'leg.R': 1 }, 0.3)
  expect(play('walk', { 'leg.R': 1 }, 0.3).angleTo(expected('walk_injured', 'thigh.R'))).toBeLessThan(1e-6)
  // With both legs hurt there is no good side to mirror for.
  expect(gait.pick('run', { 'leg.L': 0, 'leg.R': 0 }, 0)).toBe('walk_injured')
  expect(gait.now?.mirror).toBe(false)
})
