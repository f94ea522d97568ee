import { PerspectiveCamera, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { CollisionGrid } from '../../world/scene/collision'
import type { WorldLabel } from '../../world/types'
import { newViewerState } from './etat'
import { placerEtiquettes } from './etiquettes'
import { Walker } from './marcheur'
import { moletter, orbiter, partirEnVol, tourner, updateFly } from './navigation'
import type { ViewedWorld } from './types'

const etat = () => newViewerState(800, 600)
/**
 * Adding 0 turns −0 into 0, which `toEqual` tells apart.
 */
const arrondi = (v: Vector3) => v.toArray().map(n => Math.round(n * 100) / 100 + 0)

// The speed is 8 at the start. Forward at a pitch of 30° gives 8 · cos = 6.93 to the west and 8 ·
// sin = 4 upwards. Shift triples it to 24; downwards that would end at −14, so the ground stops
// the camera at 2 + 0.35.
test.each([
  [['KeyW'], [-6.93, 14, 0]],
  [['KeyD'], [0, 10, -8]],
  [['KeyE'], [0, 18, 0]],
  [
    ['PageUp', 'ShiftLeft'],
    [0, 34, 0],
  ],
  [
    ['KeyC', 'ShiftRight'],
    [0, 2.35, 0],
  ],
])('looking west and up over ground at 2 m, a second of %o flies to %o', (touches, attendu) => {
  const S = etat()
  const camera = new PerspectiveCamera()
  S.world = { heightAt: () => 2 } as unknown as ViewedWorld
  Object.assign(S.fly, { pos: new Vector3(0, 10, 0), yaw: Math.PI / 2, pitch: Math.PI / 6 })
  S.keys = new Set(touches)
  updateFly(S, camera, 1)
  expect(arrondi(camera.position)).toEqual(attendu)
})

test('a flight turns the short way, ignores keys, and stops when the mouse turns the view', () => {
  const S = etat()
  const camera = new PerspectiveCamera()
  S.fly.yaw = 3
  S.keys.add('KeyW')
  // The target yaw is about −3.04. From 3 the short way is 0.24 upwards, through π, and not 6.04
  // back.
  partirEnVol(S, { pos: [10, 0, 0], dir: [0.2, 0, 2] })
  updateFly(S, camera, 0.4)
  expect(arrondi(camera.position)).toEqual([5, 0, 0])
  expect(S.fly.yaw).toBeGreaterThan(3)
  updateFly(S, camera, 0.4)
  expect(S.flight).toBeNull()
  expect(arrondi(camera.getWorldDirection(new Vector3()))).toEqual([0.1, 0, 1])

  partirEnVol(S, { pos: [0, 0, 0], dir: [0, 0, 1] })
  tourner(S, 1, 0)
  expect(S.flight).toBeNull()
})

test('the wheel down slows the free camera, and takes the other one away', () => {
  const S = etat()
  // Thirty notches of 1.2 are more than enough to reach either limit. Each loop must leave the
  // other camera's value alone.
  for (let i = 0; i < 30; i++) moletter(S, 100)
  expect([S.fly.speed, S.orbit.dist]).toEqual([0.5, 5])
  S.mode = 'walk'
  for (let i = 0; i < 30; i++) moletter(S, 100)
  expect([S.fly.speed, S.orbit.dist]).toEqual([0.5, 16])
})

// The eye point is at 3 + 1.55 = 4.55 m and the arm is 5 m long. The wall counts up to 3 + 2.6 +
// 0.3 = 5.9 m, so a level camera stops at 2 − 0.25 = 1.75. Low walls count up to 4.35 m, below the
// camera. At a pitch of 0.75 it stands at about 7.96 m, over the full wall.
test.each([
  ['level', 0, false, 1.75],
  ['level, over low walls', 0, true, 5],
  ['from above the walls', 0.75, false, 5],
])('with a wall 2 m behind the walker, the camera %s', (_cas, pitch, low, distance) => {
  const S = etat()
  const obstacles = new CollisionGrid()
  obstacles.seg(0, 12, 20, 12, 0, 'f1', null, true)
  const world = { obstacles, floors: [{ id: 'f1', elevation: 3, height: 2.6 }] } as unknown as ViewedWorld
  const walker = new Walker()
  const camera = new PerspectiveCamera()
  walker.place(10, 3, 10, 0, 'f1')
  S.orbit.pitch = pitch
  S.floor.low = low
  orbiter(S, walker, world, camera)
  expect(camera.position.distanceTo(new Vector3(10, 4.55, 10))).toBeCloseTo(distance)
})

test('the 42 nearest labels show, of those in reach, in view, below the toolbar and on the floor', () => {
  const label = (text: string, plus: Partial<WorldLabel>) => ({ text, x: 0, y: 0, z: -5, max: 100, ...plus })
  const labels = [
    label('too far', { max: 4 }),
    label('behind', { z: 5 }),
    label('under the toolbar', { y: 2 }),
    label('upstairs', { floor: 'f1' }),
    ...Array.from({ length: 50 }, (_, i) => label(`${69 - i}`, { z: i - 69, floor: 'f0' })),
  ]
  const world = { labels, floors: [{ id: 'f0' }] } as unknown as ViewedWorld
  const placees = placerEtiquettes(world, new PerspectiveCamera(), 'f0', 800, 600)
  expect(placees.map(p => p.label.text)).toEqual(Array.from({ length: 42 }, (_, i) => `${20 + i}`))
  expect(placees[0]).toMatchObject({ x: 400, y: 300, opacite: 1 })
  // This label is 50 m away, half of its reach.
  expect(placees[30].opacite).toBeCloseTo(0.75)
})
