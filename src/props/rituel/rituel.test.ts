/*
 * Builds whole ritual places and reads the finished world: its lights, fires, labels, meshes and
 * vertices. One place is built once and shared by the first three tests, which leave it as it is;
 * the third sets a smaller one on a slope beside it. The emblem layout is tested without a world,
 * and the fire in a meadow whose frames are stepped by hand.
 */
import { Box3, type Material, type Mesh, type Sprite, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { rng } from '../../shared/random'
import type { MapWorld } from '../../world/types'
import { finished, meadow } from '../dev/essai-dehors'
import { ritualPlace } from '../dev/essai-village'
import { layOutEmblems } from './emblemes'
import { addFireEffect } from './feu'

const world = finished(ritualPlace({ name: 'Le baptême', rot: 70 }))

const meshOf = (of: MapWorld, name: string) => of.group.getObjectByName(`final:${name}`) as Mesh
const boundsOf = (of: MapWorld, name: string) => new Box3().setFromObject(meshOf(of, name))

test('it has its lights, its deck, its five fires and its banners, the altar always to the west', () => {
  expect(world.lightReqs.map(({ x, kind, power, prio }) => [Math.round(x), kind, power, prio])).toEqual([
    [21, 'bougie', 1.4, 4],
    [40, 'feu', 2.2, 4],
    [30, 'feu', 7.5, 9],
  ])
  // The deck reaches 11.5 from its middle at 30, the edge included.
  expect([41.5, 41.51].map(x => world.decks![0].at(x, 30))).toEqual([0.1, null])
  // The 22s are the two braziers of the seat and the 300 is the great fire, which is lit last.
  expect(world._braises!.feux.map(({ life }) => life.length)).toEqual([12, 12, 22, 22, 300])
  expect([world._rabats!.items.length, world.labels.length]).toEqual([4, 1])
  expect(world._tissus!.groupes[0].list.length).toBeGreaterThan(180)
  const meshes = world.group.getObjectsByProperty('isMesh', true) as Mesh[]
  expect(meshes.filter(({ geometry }) => geometry.attributes.position.array.some(Number.isNaN))).toEqual([])
})

test('what hangs swings, the more the lower it hangs', () => {
  for (const name of ['rit:lanterne', 'rit:paille', 'rit:os-pend', 'bark:rituel-roue'])
    expect((meshOf(world, name).material as Material).customProgramCacheKey()).toMatch(/\|rit-sway$/)
  const { position, aSway } = meshOf(world, 'rit:verre-lanterne-pend').geometry.attributes
  // Amplitude grows by 0.14 a metre below 2.85: a vertex at 2.35 has 0.07.
  for (let i = 0; i < position.count; i += 17)
    expect(aSway.getX(i)).toBeCloseTo(0.14 * (2.85 - position.getY(i)), 5)
  // The odd entries are the phases.
  expect(new Set(aSway.array.filter((_, i) => i % 2)).size).toBe(18)
})

test('at half the scale it is half as wide and as high as before, on the highest ground under it', () => {
  const small = finished(ritualPlace({ id: 'petite', scale: 0.5 }, {}, x => 0.1 * (x - 30)))
  const [bowl, smallBowl] = [world, small].map(each => boundsOf(each, 'rit:fonte-chaude'))
  expect(smallBowl.max.z - 30).toBeCloseTo((bowl.max.z - 30) / 2, 4)
  // The ground climbs 0.1 a metre, so 0.14 is its height 1.4 from the middle, at the edge of the
  // halved drum.
  expect(smallBowl.max.y).toBeCloseTo(bowl.max.y + 0.14, 4)
  expect(small.labels).toEqual([])
})

test.each([1, 2, 3])('emblems keep clear of each other, the plinth, the altar and the seat (%i)', seed => {
  const emblems = layOutEmblems(1, rng(seed))
  expect(emblems.length).toBeGreaterThan(20)
  expect(emblems.length).toBeLessThanOrEqual(36)
  for (const [k, { x, z, size }] of emblems.entries()) {
    const gaps = emblems
      .slice(0, k)
      .map(other => Math.hypot(other.x - x, other.z - z) - other.size - size - 0.12)
    // `Math.abs(x)` folds the altar and the seat, 9.5 to either side, into one check.
    expect(Math.min(...gaps, Math.hypot(x, z) - 3.4, Math.hypot(Math.abs(x) - 9.5, z) - 2.4)).toBeGreaterThan(
      0,
    )
  }
})

test('tongues and smoke show only once they are born, and a fire without sparks registers none', () => {
  const field = finished(meadow([10, 10]))
  const [sprites, anims] = [field.group.children.length, field.anims.length]
  addFireEffect(field, new Vector3(5, 0, 5), { r: 0.2, h: 1, n: 1, tongues: 3, smoke: 2 }, rng(1))
  const shown = () =>
    (field.group.children.slice(sprites) as Sprite[]).filter(({ visible }) => visible).length
  expect([shown(), field._braises]).toEqual([1, undefined])
  // Without a halo, the fire's own callback is the first one added. The run has to last this long
  // because one puff is born just after 9.
  for (let t = 0; t < 10; t += 0.05) field.anims[anims](t, 0.05)
  expect(shown()).toBe(6)
})
