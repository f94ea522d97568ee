/*
 * Each test queues light requests in a fresh world, lets the lighting code turn them into point
 * lights and then reads back which requests are lit. Requests stand 10 m apart, so a light's x
 * divided by 10 names the one it serves. The pool changes only when the world's callbacks run, so
 * tests of movement step time by hand in frames of 0.05 s. Flame time is shared between tests and
 * is set before callbacks are called.
 */
import { Box3, type PointLight, Vector3 } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { flameTime } from '../../shared/horloge'
import { pointsBounds } from '../geo'
import { newItem, newMap } from '../map-model'
import type { MapWorld as BuiltWorld, InteriorFloor, LightRequest } from '../types'
import { heartbeat, lightWorld, rankedLamp, rankLamps } from './lights'
import { MapWorld } from './world'

/** Requests 10 m apart along x, seen from the first. */
function litWorld(count: number, request: (i: number) => Partial<LightRequest> = () => ({})): BuiltWorld {
  const world: BuiltWorld = new MapWorld(newMap())
  // The ranking measures from here. Without a camera position the distance would drop out of the
  // score and only priority would count.
  world.camPos = new Vector3()
  for (let i = 0; i < count; i++) {
    // The spread comes last, so a test can override a default or add a floor, kind or priority.
    world.light({ x: 10 * i, y: 0, z: 0, color: '#ffffff', power: 1, ...request(i) })
  }
  return world
}

/**
 * Dark lights are left out, since a pooled light keeps its last position after it has faded.
 */
const placesOf = (world: BuiltWorld) =>
  world.lights.filter(light => light.intensity > 0).map(light => light.position.x / 10)

/** Runs the world's callbacks for some seconds, and hands on the lights of every frame. */
function run(world: BuiltWorld, seconds: number, look?: (lights: PointLight[]) => void): void {
  // The pool chooses again once more than 0.25 s have passed, so about every sixth step. Time
  // starts from 0 at each call, but the pool's own counter runs on.
  for (let t = 0; t < seconds; t += 0.05) {
    flameTime.value = t
    for (const anim of world.anims) anim(t, 0.05)
    look?.(world.lights)
  }
}

// Gives console.warn back after the test that silences it.
afterEach(() => vi.restoreAllMocks())

test('up to fourteen lights are fixed; one more and a pool of fourteen serves the nearest', () => {
  const fixed = litWorld(14)
  lightWorld(fixed)
  expect(placesOf(fixed)).toEqual(Array.from({ length: 14 }, (_, i) => i))
  // With power 1 and no room flag, the intensity is 1 × 4 and the range 5 + 1 × 3.5 = 8.5.
  expect(fixed.lights[0]).toMatchObject({ intensity: 4, distance: 8.5, decay: 1.4 })
  expect(fixed.anims).toHaveLength(0)

  // Priority 9 brings the farthest request forward: 140 − 9 × 6 = 86, against 130 − 6 = 124 for
  // request 13, which is the one left out.
  const pool = litWorld(15, i => (i === 14 ? { prio: 9 } : {}))
  lightWorld(pool)
  expect(pool.lights).toHaveLength(14)
  expect(placesOf(pool).sort((a, b) => a - b)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 14])
})

test('walking on, each light fades out before it jumps to its next place', () => {
  const world = litWorld(30)
  lightWorld(world)
  // The camera now stands at request 29. The nearest fourteen are 16 to 29, none of which was lit
  // before, so every pooled light has to move once.
  world.camPos!.x = 290
  let before = world.lights.map(light => ({ x: light.position.x, intensity: light.intensity }))
  let jumps = 0
  run(world, 2, lights => {
    const now = lights.map(light => ({ x: light.position.x, intensity: light.intensity }))
    now.forEach((light, i) => {
      // At full intensity 4 and a fade of 3.5 per second, one step may change a light by 0.7 at
      // most.
      expect(Math.abs(light.intensity - before[i].intensity)).toBeLessThan(4 * 3.5 * 0.05 + 1e-6)
      if (light.x === before[i].x) return
      // Serving a new request resets the fade to 0 in the same frame, so the jump itself is dark.
      expect(light.intensity).toBe(0)
      jumps++
    })
    before = now
  })
  expect(jumps).toBe(14)
  expect(placesOf(world).sort((a, b) => a - b)).toEqual(Array.from({ length: 14 }, (_, i) => i + 16))
  expect(world.lights.every(light => light.intensity === 4)).toBe(true)
})

test('a hidden floor is dark until it shows', () => {
  // The two requests nearest the camera are on the hidden floor, so distance alone would choose
  // them.
  const world = litWorld(20, i => ({ floor: i < 2 ? 'f1' : 'f0' }))
  const floors = ['f0', 'f1'].map(id => ({ id, group: { visible: id === 'f0' } }))
  world.floors = floors as InteriorFloor[]
  lightWorld(world)
  expect(world.lights.filter(light => light.castShadow)).toHaveLength(4)
  run(world, 1)
  expect(placesOf(world).some(i => i < 2)).toBe(false)
  // Visibility is read at every choice, so the pool picks this up without being told.
  world.floors[1].group.visible = true
  run(world, 1)
  expect(placesOf(world)).toEqual(expect.arrayContaining([0, 1]))
})

test('a lamp of another floor burns only near stairs, and those of his own room before any other', () => {
  // two rooms of 10 m on each of two floors; stairs lead up at the far end of the first
  const room = (id: string, x: number, floor: string) =>
    newItem('room', { id, floor, pts: [[x, 0], [x + 10, 0], [x + 10, 10], [x, 10]] }) // biome-ignore format: corners
  const world: BuiltWorld = new MapWorld(newMap('interieur'))
  // The rooms must be known before the lamps are wrapped below, because a lamp's room is looked up
  // once, at that moment.
  for (const o of [room('a', 0, 'f0'), room('b', 10, 'f0'), room('c', 0, 'f1'), room('d', 10, 'f1')])
    world.polys.push({ o, pts: o.pts!, bb: pointsBounds(o.pts!), floor: o.floor! })
  world.floors = ['f0', 'f1'].map((id, i) => ({
    id,
    elevation: 4 * i,
    group: { visible: true },
  })) as InteriorFloor[]
  world.etages = {
    actif: true,
    caches: 0,
    ouvertures: [{ box: new Box3(new Vector3(8, 0, 4), new Vector3(10, 6, 6)), ids: ['f0', 'f1'] }],
  }
  // On f0 in room a. Lamp 0 scores 7.1 − 6 − 12 = −10.9, the last 12 for sharing the room. Lamp 2
  // stands in the opening and scores 8.4 − 18 = −9.6, lamp 1 scores 9.1 − 18 = −8.9. Lamp 3 is 6 m
  // from the opening, beyond half its range of 8.5, so its score is infinite.
  world.camPos = new Vector3(2, 1.9, 5)
  const lamp = (x: number, floor: string, prio: number) => ({
    x,
    y: floor === 'f0' ? 1 : 5,
    z: 5,
    floor,
    prio,
    power: 1,
    color: '#fff',
  })
  const lamps = [lamp(9, 'f0', 1), lamp(11, 'f0', 3), lamp(9, 'f1', 3), lamp(2, 'f1', 3)].map(request =>
    rankedLamp(world, request),
  )
  // Scores are written into the lamps in place; sorting a copy keeps the indices meaningful.
  const order = () => {
    rankLamps(world, lamps)
    return lamps
      .filter(({ score }) => score < Infinity)
      .toSorted((a, b) => a.score - b.score)
      .map(l => lamps.indexOf(l))
  }
  expect(order()).toEqual([0, 2, 1])
  // Eye height alone decides the floor: 5.9 lies above the 4 m of f1, so the camera is now in room
  // c with lamps 2 and 3.
  world.camPos.y = 5.9
  expect(order()).toEqual([3, 2, 1, 0])
})

test('flames flicker, a switched-off light stays off, and nobody but its effect moves the meteorite', () => {
  const kinds = ['feu', 'météorite', 'lampe', 'cœur']
  const world = litWorld(4, i => ({ kind: kinds[i] }))
  lightWorld(world)
  const seen = world.lights.map(() => new Set<number>())
  run(world, 1, lights => {
    for (const [i, light] of lights.entries()) seen[i].add(light.intensity)
  })
  expect(seen.map(values => values.size > 1)).toEqual([true, false, false, true])
  // The callback holds the same state object as userData, so the flag reaches it; otherwise the
  // next frame would light the flame again.
  Object.assign(world.lights[0], { intensity: 0 }).userData.off = true
  run(world, 0.2)
  expect(world.lights[0].intensity).toBe(0)
  // At 0.16 / 0.3 s the second, weaker beat peaks at 0.6; at 1.7 s both have died away.
  expect([heartbeat(0), heartbeat(0.16 / 0.3), heartbeat(1.7)].map(v => Math.round(v * 10) / 10)).toEqual([
    1, 0.6, 0,
  ])
})

test('the game borrows three lights that were always there; a fourth costs a warning', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const world = litWorld(1)
  lightWorld(world)
  // Counted after the reserve was added, so borrowing from it must leave the number unchanged.
  const before = world.group.children.length
  const borrowed = [1, 2, 3].map(() => world.emprunterLumiere!('#ff0000', 9, 1.6))
  expect(new Set(borrowed).size).toBe(3)
  expect(borrowed[0]).toMatchObject({ intensity: 0, distance: 9, decay: 1.6 })
  expect([world.group.children.length, warn.mock.calls.length]).toEqual([before, 0])
  world.emprunterLumiere!('#ff0000', 9, 1.6)
  expect(world.group.children.length).toBe(before + 1)
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    'réserve de lumières vide : lumière ajoutée en jeu (shaders recompilés)',
  )
})

test("the Heart's light keeps the time of its glow, whatever the world's own clock says", () => {
  const world = litWorld(1, () => ({ kind: 'cœur' }))
  lightWorld(world)
  const [light] = world.lights
  // The last time is one full period, where the beat must join up with the one at 0. The share is
  // 0.35 + 0.9 × heartbeat: 1.25 at a beat, 0.35 at rest.
  const shares = [0, 0.5333, 2, 10 / 3].map(t => {
    flameTime.value = t
    // The world's time stays at 1.5 throughout, so any change in intensity can only come from
    // flame time.
    for (const anim of world.anims) anim(1.5, 0.05)
    return Number((light.intensity / light.userData.base).toFixed(3))
  })
  expect(shares).toEqual([1.25, 0.89, 0.35, 1.25])
})
