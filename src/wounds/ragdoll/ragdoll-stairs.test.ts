/*
 * Kills mannequins on and beside one flight of stairs and checks where their hips end up. The
 * two-storey house is built once for all tests. The obstacle finder and the staircases are state
 * of their modules, so they are set before the tests and emptied after them. `die` plays one death
 * through the reactor, frame by frame, and hands back the measurements that the tests compare.
 */
import { Vector3 } from 'three'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WorldGround } from '../../engine/level/world-ground'
import { WorldSight } from '../../engine/level/world-sight'
import { MANOR_PASSES } from '../../props/manoir'
import { rngOf } from '../../shared/random'
import { buildInterior } from '../../world/interior'
import { newItem, newMap } from '../../world/map-model'
import { setRenderMode } from '../../world/models/catalog'
import { registerHooks } from '../../world/registre'
import { setObstacleFinder } from '../blood/obstacles'
import { makeMannequin } from '../dev/mannequin'
import { HitReactor } from '../reactions/reactor'
import { setStairs } from './ragdoll-stairs'

const STEP = 1 / 60
/** A narrow flight with balusters on both sides. It climbs towards −z. */
const FLIGHT = { x: 6, y: 8, w: 1.6, d: 7 }
const UPSTAIRS = 5.2

let ground: WorldGround

beforeAll(() => {
  registerHooks(MANOR_PASSES)
  setRenderMode('final')
  const room = (floor: string) =>
    newItem('room', {
      floor,
      pts: [
        [0, 0],
        [12, 0],
        [12, 16],
        [0, 16],
      ],
    })
  const world = buildInterior({
    ...newMap('interieur', { size: [12, 16] }),
    floors: [
      { id: 'bas', name: '', elevation: 0, height: 5 },
      { id: 'haut', name: '', elevation: UPSTAIRS, height: 3 },
    ],
    items: [
      room('bas'),
      room('haut'),
      newItem('stairs', { ...FLIGHT, rot: 0, floor: 'bas', toFloor: 'haut' }),
    ],
  })
  // Rays and ground heights are taken in world space, so the matrices must be up to date first.
  world.group.updateMatrixWorld(true)
  ground = new WorldGround(world, 'bas')
  const sight = new WorldSight(world, ground)
  setObstacleFinder((ray, far) => sight.cast(ray, far))
  setStairs(world.stairs)
})
afterAll(() => {
  setObstacleFinder(null)
  setStairs([])
  setRenderMode('esquisse')
})
// `void` keeps the spy from being returned: vitest would take a returned function for a cleanup.
beforeEach(() => void vi.spyOn(Math, 'random').mockImplementation(rngOf('escalier')))
afterEach(() => void vi.restoreAllMocks())

/** Shot dead where he stands, and thrown that way. Answers how far his hips rise after they were lowest. */
function die(x: number, y: number, z: number, dir: Vector3) {
  const character = makeMannequin({ hat: false })
  character.root.position.set(x, y, z)
  // Turns the figure's own −z onto `dir`, as the blow below is always along −z. For `dir` (1, 0,
  // 0) the angle is −π/2.
  character.root.rotation.y = Math.atan2(-dir.x, -dir.z)
  character.root.updateMatrixWorld(true)
  const reactor = new HitReactor(character)
  reactor.groundAt = (x, z, near) => ground.height(x, z, near)
  reactor.update(STEP)
  reactor.kill({ dir: new Vector3(0, 0, -1), strength: 1.4 })
  const hips = new Vector3()
  let [lowest, rise] = [Infinity, 0]
  for (let t = 0; t < 11 && !reactor.corpse?.asleep; t += STEP) {
    reactor.update(STEP)
    character.root.updateMatrixWorld(true)
    character.bones.hips.getWorldPosition(hips)
    // The lowest point so far is the mark, so the fall itself counts for nothing: hips at 0.9, 0.3
    // and 0.5 give a rise of 0.2.
    lowest = Math.min(lowest, hips.y)
    rise = Math.max(rise, hips.y - lowest)
  }
  return { hips, rise, over: hips.y - ground.height(hips.x, hips.z, hips.y) }
}

it.each([
  ['up', 0, -1],
  ['down', 0, 1],
  ['against the left banister', -1, 0],
  ['against the right banister', 1, 0],
])('who is thrown %s on a staircase stays on it, and is not pushed up again', (_, x, z) => {
  for (const share of [0.3, 0.7]) {
    // The flight runs from z 11.5 at its foot to 4.5. A share of 0.3 puts him at height 1.56 and z
    // 9.4.
    const { hips, rise, over } = die(6, UPSTAIRS * share, 11.5 - 7 * share, new Vector3(x, 0, z))
    expect(rise).toBeLessThan(0.25)
    expect(over).toBeLessThan(0.75)
    expect(Math.abs(hips.x - FLIGHT.x)).toBeLessThan(FLIGHT.w / 2)
  }
})

it('who is thrown against its closed side from below stays beside it', () => {
  // The side of the flight is at x 6.8, so he starts half a metre from it, on the lower floor.
  const { hips, over } = die(7.3, 0, 6, new Vector3(-1, 0, 0))
  expect(hips.x).toBeGreaterThan(FLIGHT.x + FLIGHT.w / 2)
  expect(over).toBeLessThan(0.4)
})
