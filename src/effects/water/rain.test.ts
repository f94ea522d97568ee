/*
 * Builds small maps in memory, runs the puddle, wetness and drip passes on them and compares the
 * outcome with worked numbers. Puddles are laid once per world, then sampled on a lattice, stepped
 * in by a puppet or advanced frame by frame; wetness is read from a puppet's uniforms after
 * simulated seconds. Time passes only in fixed steps. The rain uniforms belong to the module, not
 * to a world, so a value set by one test is still there in the next.
 */
import { BoxGeometry, Group, Mesh, MeshStandardMaterial, type Points, Scene, Vector3 } from 'three'
import { describe, expect, test } from 'vitest'
import { patchNames, patchOf } from '../../shared/patch'
import { buildExterior } from '../../world/build'
import { newItem } from '../../world/map-model'
import { RAIN_UNIFORMS } from '../../world/outdoors/weather'
import type { MapDocument, MapWorld } from '../../world/types'
import { advance, GROUND_HEIGHT, puppet, rainyMap } from '../dev/essais'
import { DRIP_PASSES } from './drips'
import { PUDDLE_PASSES } from './flaques'
import { installCharacterWetness, updateCharacterWetness } from './wetness'

const STEP = 0.05

/**
 * `prepare` runs between the build and the puddle pass, the last moment to change what the pass
 * will find in the world.
 */
function rainedOn(map: MapDocument, prepare?: (world: MapWorld) => void): MapWorld {
  const world = buildExterior(map)
  prepare?.(world)
  PUDDLE_PASSES.puddles!(world)
  return world
}

/** Every point of a half-metre lattice that lies in a puddle. */
function wetPoints({ puddles }: MapWorld): [x: number, z: number][] {
  // Covers 0 to 32 on both axes, row by row: i = 66 gives column 1 and row 1, so (0.5, 0.5).
  const points = Array.from({ length: 65 * 65 }, (_, i): [number, number] => [
    (i % 65) / 2,
    Math.floor(i / 65) / 2,
  ])
  // A world without puddles gives an empty list.
  return points.filter(([x, z]) => puddles && puddles.depthAt(x, z) > 0.004)
}

/**
 * Positions lie flat as x, y, z, so index 1 of every three is a height. Only drops above 0 count.
 */
const cloud = (world: MapWorld, name: string) =>
  [...(world.group.getObjectByName(`flaques : ${name}`) as Points).geometry.attributes.position.array].filter(
    (y, i) => i % 3 === 1 && y > 0,
  )

describe('puddles', () => {
  // Heights climb by 1 with each column, from 1 to 17, and are the same in every row.
  const slope = {
    ...rainyMap('boue').terrain!,
    height: Array.from({ length: 17 * 17 }, (_, i) => 1 + (i % 17)),
  }

  test.each<[string, string, Partial<MapDocument>]>([
    ['snow', 'boue', { meteo: 'neige' }],
    ['a drizzle', 'boue', { meteoForce: 1 }],
    ['grass', 'herbe', { items: [] }],
    ['a steep slope', 'boue', { terrain: slope }],
    ['the shore', 'boue', { waterLevel: GROUND_HEIGHT - 0.01, items: [] }],
  ])('there are none with %s', (_, ground, changes) => {
    expect(rainedOn(rainyMap(ground, changes)).puddles).toBeUndefined()
  })

  test('on a road they lie on its crown, off its edges, the same every time', () => {
    const world = rainedOn(rainyMap())
    const wet = wetPoints(world)
    expect(world.puddles!.count).toBeGreaterThan(8)
    expect(wet).toEqual(wetPoints(rainedOn(rainyMap())))
    // Leaves out the last metres at both ends of the map, where the bounds on x are not checked.
    for (const [x, z] of wet.filter(([, z]) => Math.abs(z - 16) < 13.5)) {
      expect(Math.abs(x - 16)).toBeLessThan(2.7)
      // The 0.08 is what a road adds: the painted track below expects the same sum without it.
      expect(world.puddles!.levelAt(x, z)).toBeCloseTo(GROUND_HEIGHT + 0.08 + 0.015)
    }
    // Off the map the depth is 0, but the level is null, since 0 could be a real height.
    expect([world.puddles!.depthAt(-5, 3), world.puddles!.levelAt(-5, 3)]).toEqual([0, null])
  })

  test('on a track that is only painted on the ground they do not hover', () => {
    const world = rainedOn(rainyMap('herbe', { items: [{ ...rainyMap().items[0], kind: 'chemin' }] }))
    expect(world.puddles!.levelAt(...wetPoints(world)[0])).toBeCloseTo(GROUND_HEIGHT + 0.015)
  })

  test('more rain makes more of them, but none on the earth around a trunk', () => {
    const heavy = wetPoints(rainedOn(rainyMap('boue')))
    expect(wetPoints(rainedOn(rainyMap('boue', { meteoForce: 10 }))).length).toBeLessThan(0.6 * heavy.length)
    const nearTrunk = ([x, z]: number[]) => Math.hypot(x - 6, z - 16) < 4
    // The rim has to be in the world before the pass lays its puddles. Its 5 is wider than the 4
    // tested, so points at the very edge do not matter.
    const rimmed = rainedOn(rainyMap('boue'), world =>
      Object.assign(world, { _rims: [[6, 16, 5, null, null]] }),
    )
    // The first half proves that a puddle lies there without the rim; otherwise its absence would
    // show nothing.
    expect([heavy.some(nearTrunk), wetPoints(rimmed).some(nearTrunk)]).toEqual([true, false])
  })

  test('a foot that lands in one splashes, once; the drops fall back', () => {
    const world = rainedOn(rainyMap())
    const [x, z] = wetPoints(world)[0]
    const walker = puppet('foot.L')
    const stride = (end: number) => {
      // Six frames of a foot: on the ground, lifted to 0.06 while it moves 0.1 a frame, then down
      // and at rest.
      for (const [back, up] of [
        [0.3, 0],
        [0.2, 0.06],
        [0.1, 0.06],
        [0, 0.01],
        [0, 0],
        [0, 0],
      ]) {
        walker.root.position.set(end - back, world.walkAt(end - back, z) + up, z)
        world.puddles!.feet(STEP, [walker])
      }
      // A frame with nobody in it parts the strides, as the next one starts somewhere else.
      world.puddles!.feet(STEP, [])
    }
    stride(3)
    stride(x)
    // Both strides count as steps, but the one that ends at x = 3 is off the road and lands dry.
    expect(world.puddles!.stats).toEqual({ steps: 2, splashes: 1 })
    expect(world.puddles!.uniforms.uSplash.value[0].w).toBeCloseTo(0.45 + 0.6 / 3)
    expect(cloud(world, 'éclaboussures')).toHaveLength(24)
    // 25 steps of 0.05 make 1.25 seconds, enough for all 24 drops to come down.
    for (let i = 0; i < 25; i++) advance(world, 0, STEP)
    expect(cloud(world, 'éclaboussures')).toEqual([])
  })

  test('rain knocks droplets out of those near the camera', () => {
    RAIN_UNIFORMS.uRain.value = 1
    const droplets = (x: number) => {
      const world = rainedOn(rainyMap())
      // The sky's place stands in for the camera's: 16 is on the road, 80 far outside the map.
      world.sky = new Group().translateX(x)
      advance(world, 0, STEP)
      return cloud(world, 'gouttelettes').length
    }
    expect(droplets(16)).toBeGreaterThan(2)
    expect(droplets(80)).toBe(0)
  })
})

describe('wetness', () => {
  function soaked(world: MapWorld) {
    const man = puppet('foot.L')
    const { uWetRain, uWetLine } = installCharacterWetness(man)
    const spend = (seconds: number, at: Vector3, speed = 0) => {
      for (let i = 0; i < Math.round(seconds / STEP); i++) {
        // Starts again from `at` in each step, so the distance is speed times time and no rounding
        // adds up.
        man.root.position.copy(at).x += speed * STEP * i
        // Nothing renders here, so world matrices would otherwise stay where they were.
        man.root.updateMatrixWorld()
        updateCharacterWetness(STEP, [man], world)
      }
    }
    return { spend, uWetRain, uWetLine }
  }

  test('thirty seconds of full rain soak by half, and a roof dries slowly', () => {
    // Turned by 90 degrees, the shed covers 3 along x and 8 along z. So (13, 10) is in the open
    // and (10, 13) under the roof; without the turn it would be the other way round.
    const shed = newItem('building', { x: 10, y: 10, w: 8, d: 3, rot: 90 })
    const { spend, uWetRain } = soaked(buildExterior(rainyMap('herbe', { items: [shed] })))
    spend(30, new Vector3(13, GROUND_HEIGHT, 10))
    expect(uWetRain.value).toBeCloseTo(0.5)
    spend(48, new Vector3(10, GROUND_HEIGHT, 13))
    // Half is gained in 30 seconds, but 48 seconds under the roof take away only 0.1.
    expect(uWetRain.value).toBeCloseTo(0.4)
  })

  test('wading draws a line, which fades, and is wet again only as high as it had faded to', () => {
    const { spend, uWetLine } = soaked(
      buildExterior(rainyMap('herbe', { meteo: 'clair', items: [], waterLevel: GROUND_HEIGHT + 0.05 })),
    )
    const [inWater, above] = [0, 1].map(y => new Vector3(8, GROUND_HEIGHT + y, 8))
    spend(4, inWater, 2)
    // x is the line's height, well above the 0.05 of water that he walks through; y is its
    // strength.
    expect(uWetLine.value.x).toBeCloseTo(0.28)
    spend(120, above)
    expect(uWetLine.value.y).toBeCloseTo(0.5)
    spend(STEP, inWater)
    // 0.28 at half strength leaves 0.14: the new line starts from there at full strength, not from
    // the old height.
    expect(uWetLine.value.x).toBeCloseTo(0.14)
    expect(uWetLine.value.y).toBe(1)
  })
})

test('drips find their materials by name, once, and stop when the world leaves its scene', () => {
  const world = buildExterior(rainyMap('herbe', { items: [] }))
  const materials = ['final:jeep:métal', 'final:jeep:bâche'].map(name => new MeshStandardMaterial({ name }))
  world.group.add(new Mesh(new BoxGeometry(), materials))
  const patched = [0, 1].map(() => {
    DRIP_PASSES.drips!(world)
    return world.stats!.gouttes
  })
  // The second pass finds the metal already patched and counts nothing; the tarpaulin never gets a
  // patch.
  expect(patched).toEqual([1, 0])
  expect(materials.map(patchNames)).toEqual([['gouttes', 'film'], []])
  const { uGtRain } = patchOf(materials[0], 'gouttes')!.uniforms!
  RAIN_UNIFORMS.uRain.value = 0.7
  new Scene().add(world.group)
  // No frame is advanced between these checks, so joining or leaving the scene must itself switch
  // the rain.
  expect(uGtRain.value).toBe(0.7)
  world.group.removeFromParent()
  expect(uGtRain.value).toBe(0)
})
