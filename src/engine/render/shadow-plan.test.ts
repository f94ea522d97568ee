/*
 * Runs the shadow schedule frame by frame without a renderer and counts how often each lamp is
 * told to draw. `hang` builds a world round the given lamps and uses up their first draw, then
 * `run` moves the walker, schedules and tallies. The camera stays at the origin looking down -z,
 * so lamps hang at z = -10.
 */
import { Group, PerspectiveCamera, PointLight, SpotLight, Vector3 } from 'three'
import { beforeEach, expect, it } from 'vitest'
import type { MapWorld } from '../../world/types'
import { scheduleShadows } from './shadow-plan'

const camera = new PerspectiveCamera(60, 1, 0.1, 100)
let world: MapWorld
let lamps: (PointLight | SpotLight)[]
let walker: Vector3

beforeEach(() => {
  walker = new Vector3(50, 0, 0)
})

function hang(...made: (PointLight | SpotLight)[]): void {
  lamps = made
  const group = new Group()
  for (const lamp of lamps) {
    lamp.castShadow = true
    group.add(lamp)
    if ('target' in lamp) group.add(lamp.target)
  }
  group.updateMatrixWorld()
  world = {
    group,
    floors: [
      { id: 'f0', elevation: 0, height: 2.6 },
      { id: 'f1', elevation: 2.8, height: 2.6 },
    ],
  } as unknown as MapWorld
  // New lamps are due once in any case; that draw is spent here, so later counts start from 0.
  run(1, () => {})
}
function bulb(x: number, y = 2, floor?: string): PointLight {
  const lamp = new PointLight('#fff', 1, 5)
  lamp.position.set(x, y, -10)
  lamp.userData.floor = floor
  return lamp
}

/** How often each lamp drew its shadow in so many frames. */
function run(frames: number, move: () => void, fogFar?: number): number[] {
  const drawn = lamps.map(() => 0)
  for (let i = 0; i < frames; i++) {
    move()
    scheduleShadows(world, camera, fogFar, [walker])
    lamps.forEach(({ shadow }, k) => {
      if (shadow.needsUpdate) drawn[k]++
      // Lowers the flag as the renderer would after drawing.
      shadow.needsUpdate = false
    })
  }
  return drawn
}
const stand = () => {}
const walk = () => {
  // More than the 0.015 that counts as a move.
  walker.x += 0.02
}

it('draws under a walker in every frame, slowly once he stands, and once more when he has left', () => {
  hang(bulb(0))
  expect(run(12, stand)).toEqual([0])
  walker.set(0, 0, -10)
  expect(run(12, walk)).toEqual([12])
  // Frames 26 to 38: the first still owes a draw from walking, then 30 and 36 are multiples of 6.
  expect(run(13, stand)).toEqual([3])
  run(1, walk)
  walker.x = 50
  expect(run(12, stand)).toEqual([1])
})

it('draws the two nearest lamps in every frame, and the third in turns', () => {
  hang(bulb(-1), bulb(2), bulb(0.5))
  walker.set(0, 0, -10)
  // The lamp at x = 2 is third, so it draws only in frames 4, 7, 10 and 13.
  expect(run(12, walk)).toEqual([12, 4, 12])
})

it.each([
  ['behind the camera', () => hang(bulb(0).translateZ(30)), 20, undefined],
  ['beyond the fog', () => hang(bulb(0)), -10, 4],
  ['on the floor above', () => hang(bulb(0, 4.5, 'f1')), -10, undefined],
])('leaves alone a lamp %s', (_name, make, z, fog) => {
  make()
  walker.set(0, 0, z)
  expect(run(12, walk, fog)).toEqual([0])
})

it('a spot lamp minds who walks in its light', () => {
  const spot = new SpotLight('#fff', 1, 12, 0.3)
  spot.position.set(0, 8, -10)
  spot.target.position.set(0, 0, -10)
  hang(spot)
  walker.set(0, 0, -10)
  expect(run(6, walk)).toEqual([6])
  // About 0.71 rad off the axis, where the cone and his width allow 0.39. The next single frame
  // takes the draw owed for his leaving.
  walker.set(6, 0, -10)
  run(1, walk)
  expect(run(6, walk)).toEqual([0])
})
