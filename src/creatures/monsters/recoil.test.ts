/*
 * Fires hits at a mannequin and measures how far the recoil would move it. Each case builds its
 * own body, queues hits, then runs frames at a fixed step; the reactor steps the recoil, and the
 * push piled up meanwhile is taken at the end. The clip is loaded once beforehand, because the
 * stagger follows its root.
 */
import { readFileSync } from 'node:fs'
import { Vector3 } from 'three'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { applyPose } from '../../characters/motion/anim'
import { loadMixamo } from '../../characters/motion/mixamo'
import { cutPlaneAt } from '../../wounds/cutting/cutplane'
import { makeMannequin } from '../../wounds/dev/mannequin'
import { HitReactor } from '../../wounds/reactions/reactor'
import { limbStatus, recoilOf } from './recoil'

const STEP = 1 / 60

beforeAll(async () => {
  // The clip is read from disk in place of the network; the path is relative, so the tests must
  // run from the project's root.
  vi.stubGlobal('fetch', async () => new Response(readFileSync('app/jeu/anims/mixamo/hit.json')))
  await loadMixamo('hit')
})
afterAll(() => void vi.unstubAllGlobals())

function body(cut?: string) {
  const char = makeMannequin()
  const reactor = new HitReactor(char)
  if (cut) reactor.sever(cutPlaneAt(char, cut, 0.5))
  const recoil = recoilOf({ reactor, char })!
  // Only queues the hit: the recoil sees it at the next update, and shots without an update
  // between them count as one frame's.
  const shoot = (strength: number, bullet: boolean | 'plomb' = true) =>
    reactor.hit({
      bone: 'spine',
      point: new Vector3(0, 1.3, 0.1),
      dir: new Vector3(0, 0, -1),
      strength,
      bullet,
    })
  /** Tells how far it was pushed meanwhile. */
  const live = (seconds: number) => {
    for (let t = 0; t < seconds; t += STEP) {
      // The recoil blends its clip over the pose, so each frame starts from rest again.
      applyPose(char.bones, 'rest', 0)
      reactor.update(STEP)
    }
    return recoil.take(new Vector3())
  }
  return { char, reactor, recoil, shoot, live }
}

// Eight pellets of 0.1 count as 0.6 + 1.6 × 0.8 = 1.88, and 0.25 × 1.88^0.75 = 0.401 m; a cut foot
// halves that. A lone 0.5 is under the threshold of 0.6, and 10 reaches the cap of 0.6 m.
it.each([
  [8, 0.1, 'plomb', undefined, 0.401],
  [8, 0.1, 'plomb', 'foot.L', 0.201],
  [1, 0.5, true, undefined, 0],
  [2, 0.5, true, undefined, 0.25],
  [1, 10, true, undefined, 0.6],
  [1, 10, false, undefined, 0],
] as const)('%i hits of %d (bullet: %s, cut: %s) push %d m', (hits, strength, bullet, cut, metres) => {
  const { char, shoot, live } = body(cut)
  // The shot's way belongs to the body's frame, so after a quarter turn -z becomes the world's -x.
  char.root.rotation.y = Math.PI / 2
  for (let i = 0; i < hits; i++) shoot(strength, bullet)
  expect(-live(1.2).x).toBeCloseTo(metres, 3)
})

it('ignores a second hit while it recovers, unless that is twice as strong', () => {
  const { recoil, shoot, live } = body()
  shoot(1)
  live(0.3)
  expect(recoil.busy).toBe(true)
  // Ends the stagger and takes the rest of its push, so what is measured next is the second hit's
  // alone.
  live(1)
  shoot(1.9)
  expect(live(0.2).length()).toBe(0)
  // Exactly twice the first hit is enough: 0.25 × 2^0.75 = 0.42 m.
  shoot(2)
  expect(live(1.2).length()).toBeCloseTo(0.42, 2)
})

it('slides a crawler a little and makes it rest', () => {
  const { reactor, shoot, live } = body()
  reactor.fall({})
  // Time to fall and start crawling; a body still falling drops its recoil.
  live(5)
  shoot(3)
  // A slide is 0.12 m however hard the hit, and is over in 0.3 s.
  expect(live(0.35).length()).toBeCloseTo(0.12, 3)
  expect(reactor.crawl.rest).toBeGreaterThan(0.1)
})

// A lost hand leaves the arm usable, but a lost foot makes the leg limp.
it.each([
  ['hand.L', 'arm.L', 'ok'],
  ['forearm.L', 'arm.L', 'gone'],
  ['foot.R', 'leg.R', 'limp'],
  ['shin.R', 'leg.R', 'gone'],
] as const)('cut at %s, %s is %s', (cut, limb, status) => {
  expect(limbStatus({ shooter: body(cut) })[limb]).toBe(status)
})
