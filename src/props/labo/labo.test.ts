/*
 * Builds the camp's props and measures what comes out, with no pictures to compare. Some models
 * are built alone and probed through checksums, bounding boxes or rays; the others are pitched on
 * a meadow by `field`, and the resulting world is asked for its ground, decks, obstacles, rain and
 * lamps. Most of the slopes are simple formulas in x and z, so the expected heights can be worked
 * out by hand from the prop's position and reach.
 */
import { Box3, type Mesh, type Object3D, type Points, Raycaster, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import type { MapDocument, MapItem, MapWorld, Point2, Triple } from '../../world/types'
import { pitched, prop } from '../dev/essai-camp'
import { meadow, type Sketch } from '../dev/essai-dehors'
import { LandingGrid } from '../meteo/assise'
import { CAR_MODELS } from '../vehicules'
import { range, vector } from '../vehicules/formes'
import { CAMP_MODELS } from '.'
import { figure } from './figurants'
import { riggingMaterials, tentGuyRopes } from './haubans'
import { labBuilder, Site } from './kit'
import { buildMilitaryTent } from './tente'

const MODELS = { ...CAMP_MODELS, ...CAR_MODELS }

/**
 * Without a relief or settings, the meadow's own defaults hold. Relief gives the ground's height
 * from x and z, and settings reach the map document itself, such as its light.
 */
const field = (
  items: Sketch[],
  relief?: (x: number, z: number) => number,
  settings: Partial<MapDocument> = {},
) => pitched(meadow([60, 60], items, settings, relief))
const named = (world: MapWorld, name: string) => world.group.getObjectsByProperty('name', name) as Mesh[]
/**
 * Names of the meshes met, nearest first, since three sorts its hits by distance. The list is
 * empty when nothing lies within `far`, so its first entry is then undefined. Directions must have
 * length 1, as the raycaster does not normalise them.
 */
const hits = (model: Object3D, from: Triple, dir: Triple, far: number) =>
  new Raycaster(vector(from), vector(dir), 0, far).intersectObject(model).map(hit => hit.object.name)

/** NaN as soon as one number is. */
function checksum(model: Object3D): number {
  // Looks at direct children, each of which must be a mesh with a geometry. The weights 1 to 7
  // make order count: 2 then 5 gives 2 + 10 = 12, but 5 then 2 gives 5 + 4 = 9.
  const arrays = (model.children as Mesh[]).flatMap(mesh => Object.values(mesh.geometry.attributes))
  return arrays.reduce(
    (sum, { array }) => (array as Float32Array).reduce((s, v, i) => s + v * (1 + (i % 7)), sum),
    0,
  )
}

it.each(Object.keys(MODELS))('%s builds, the same twice', key => {
  // Tents are built in variant 0 alone, the other models in variants 0 to 3.
  for (const variant of range(key.includes('tente') ? 1 : 4)) {
    const [first, second] = range(2).map(() => checksum(MODELS[key]({ variant }) as Object3D))
    expect(first).not.toBeNaN()
    // Exact equality, so an unseeded random draw in a builder would show up here.
    expect(second).toBe(first)
  }
})

describe('the tent', () => {
  const tent = buildMilitaryTent(0, true)

  // Rays are 3 long. The first runs from z = -5 to -2 through the doorway and meets nothing; moved
  // to x = 1.3, or up to 2.1, it meets canvas, which bounds the opening. The last two differ in
  // height alone: net at 1.3 and canvas at 0.9, so the window's sill lies between them.
  it.each<[Triple, Triple, string | undefined]>([
    // the doorway, and where the suits hang
    [[0.5, 1, -5], [0, 0, 1], undefined],
    [[0.5, 1, 0.4], [1, 0, 0], 'final:labo:toile'],
    [[1.3, 1, -5], [0, 0, 1], 'final:labo:toile'],
    [[0.5, 2.1, -5], [0, 0, 1], 'final:labo:toile'],
    [[4, 1.3, 1.7], [-1, 0, 0], 'final:labo:moustiquaire'],
    [[4, 0.9, 1.7], [-1, 0, 0], 'final:labo:toile'],
  ])('a ray from %j along %j meets %s', (from, dir, name) => {
    expect(hits(tent, from, dir, 3)[0]).toBe(name)
  })

  it('has 18 big stakes and 20 straps, each in the ground as it lies', () => {
    const materials = riggingMaterials()
    const rigging = labBuilder(1, 3.4, materials)
    // The rigging gets a sloping ground as a function: at x = 2, z = 2 it is 0.2 - 0.1 - 1 = -0.9.
    // A stake set at a fixed height would miss it.
    tentGuyRopes(rigging, (x, z) => 0.1 * x - 0.05 * z - 1)
    const mounds = rigging.parts
      .filter(({ mat }) => mat === materials.terre)
      .map(({ geo }) => new Box3().setFromArray(geo.attributes.position.array))
    // Mounds of earth stand for the stakes, and their width in x tells the two sizes apart.
    const big = mounds.filter(({ min, max }) => max.x - min.x > 0.12)
    expect([big.length, mounds.length - big.length]).toEqual([18, 20])
    for (const { x, y, z } of mounds.map(mound => mound.getCenter(new Vector3())))
      expect(y).toBeCloseTo(0.1 * x - 0.05 * z - 1, 2)
  })

  it('is pitched level, with steps down from its door, turned with its item', () => {
    const world = field([prop('tente militaire', 30, 30, { rot: 90 })], x => -0.1 * x)
    // The ground falls as x grows, so the highest ground under the tent is at its low-x end, 30 -
    // 3.7 = 26.3. The floor lies 0.08 above that: -2.63 + 0.08 = -2.55.
    const floor = -0.1 * (30 - 3.7) + 0.08
    const [deck] = world.decks!
    expect([deck.at(27, 28), deck.at(33.6, 32)]).toEqual([expect.closeTo(floor), expect.closeTo(floor)])
    // Walks out from the door in steps of 0.01 and keeps the last point that still has a deck,
    // which is the foot of the steps. There the deck must have come down to the ground, within
    // 0.05.
    const foot = range(200).findLast(i => deck.at(33.7 + 0.01 * i, 30) !== null)! * 0.01 + 33.7
    expect(foot).toBeGreaterThan(34.5)
    expect(deck.at(foot, 30)).toBeCloseTo(-0.1 * foot, 1)
    expect(deck.at(34.4, 31)).toBeNull()
    // Rain lands on the roof, higher over the middle than at the side, and beyond the tent on the
    // bare ground, -0.1 * 30 = -3.
    const rain = new LandingGrid(world)
    expect([rain.at(30, 30) > floor + 2.5, rain.at(30, 32) > floor + 1.8, rain.at(30, 34)]).toEqual([
      true,
      true,
      expect.closeTo(-3),
    ])
    expect(world._rabats!.items).toHaveLength(13)
    // A cast of 1 goes the whole way, here in through the door. Two units aside, the wall stops it
    // in the first half.
    expect(world.obstacles.cast(36, 30, 30, 30)).toBe(1)
    expect(world.obstacles.cast(36, 32, 30, 32)).toBeLessThan(0.5)
    const { min, max } = new Box3().setFromObject(named(world, 'final:labo:terre-piquet')[0])
    // The mounds follow the slope, not the level floor: -3.71 and -2.37 are the ground's heights
    // near x = 37.1 and 23.7.
    expect([min.y, max.y]).toEqual([expect.closeTo(-3.71, 1), expect.closeTo(-2.37, 1)])
  })
})

describe('the dome', () => {
  const dome = (rot = 0, relief?: (x: number, z: number) => number) =>
    field([prop('enceinte de verre', 30, 30, { rot })], relief)

  it.each([0, 90, 215])(
    'turned by %i°, is entered up its steps and through its airlock, and only there',
    rot => {
      const world = dome(rot, (x, z) => 0.08 * x + 0.05 * z)
      const { out, mid, in: inside, dir } = world.sas!
      // `dir` has to point outwards, from the inside to the outside, as the rays below rely on it.
      expect(out.clone().sub(inside).normalize().dot(dir)).toBeCloseTo(1)
      let height = world.walkAt(out.x, out.z)
      for (const i of range(200)) {
        const point = out.clone().lerp(inside, i / 199)
        // A walker of radius 0.35 is not pushed at all, at any of the 200 points. Resolving a
        // clone keeps `point` intact for the comparison.
        expect(world.obstacles.resolve(point.clone(), 0.35).distanceTo(point)).toBe(0)
        // never more than one riser, which is what a slope may leave at the foot of the steps
        expect(Math.abs(world.walkAt(point.x, point.z) - height)).toBeLessThan(0.19)
        height = world.walkAt(point.x, point.z)
      }
      const deck = world.walkAt(mid.x, mid.z)
      expect(deck).toBeGreaterThan(world.heightAt(mid.x, mid.z) + 0.2)

      const frame = named(world, 'final:labo:ossature')[0]
      // Rays go inwards from the middle of the airlock, from shin to head height above its deck,
      // so a bar of the frame across the way would be met.
      for (let y = 0.3; y < 2.1; y += 0.04)
        expect(hits(frame, [mid.x, deck + y, mid.z], [-dir.x, 0, -dir.z], 3)).toEqual([])
      // Site coordinates turn with the dome, so these three points face the same parts of its wall
      // at each angle. The casts aim at its centre and must be stopped before halfway.
      const site = new Site(world, world.map.items[0])
      for (const { x, z } of [site.at(3, 0, -13), site.at(13, 0, 0), site.at(0, 0, 13)])
        expect(world.obstacles.cast(x, z, 30, 30)).toBeLessThan(0.5)
    },
  )

  it.each([30, 60, 144])('its jets reach the deck at %i frames a second, and stop', rate => {
    const world = dome()
    const { position } = (world.group.getObjectByName('jets de décontamination') as Points).geometry
      .attributes
    const dropsAfter = (seconds: number) => {
      // Plays the animations frame by frame, 2 seconds at 60 being 120 calls. The clock restarts
      // at 0 on each call of `dropsAfter`, and what is left in the air carries over.
      for (const i of range(seconds * rate)) for (const anim of world.anims) anim(i / rate, 1 / rate)
      return range(position.count)
        .map(i => position.getY(i))
        .filter(y => y > -9)
    }
    expect(dropsAfter(1)).toEqual([])
    world.sas!.spraying = 1
    const drops = dropsAfter(2)
    expect(drops.length).toBeGreaterThan(250)
    expect(Math.min(...drops)).toBeLessThan(0.35)
    world.sas!.spraying = 0
    expect(dropsAfter(1)).toEqual([])
  })
})

it('on falling ground, the steps into the dome reach the bottom', () => {
  const world = field([prop('enceinte de verre', 30, 30)], (_x, z) => -0.2 * z)
  const { in: inside, mid } = world.sas!
  for (const t of range(100)) {
    const { x, z } = mid.clone().lerp(inside, t / 99)
    // The last pair reaches slightly past `inside`, so the step onto the floor is tested too.
    const next = mid.clone().lerp(inside, (t + 1) / 99)
    expect(Math.abs(world.walkAt(x, z) - world.walkAt(next.x, next.z))).toBeLessThan(0.19)
  }
})

it('into a deep crater, the steps are steep and end before the rock in its middle', () => {
  // Flat at -2.5 up to 8 from the centre, then rising evenly to 0 at 11.5. At z = 21.3, which is
  // 8.7 away, it is -2.5 * 2.8 / 3.5 = -2.
  const crater = (x: number, z: number) =>
    -2.5 * Math.min(1, Math.max(0, (11.5 - Math.hypot(x - 30, z - 30)) / 3.5))
  const world = field([prop('enceinte de verre', 30, 30)], crater)
  const [foot, middle] = [21.3, 20.4]
  expect(world.walkAt(30, foot)).toBe(world.heightAt(30, foot))
  expect(world.walkAt(30, middle)).toBeGreaterThan(world.heightAt(30, middle) + 0.3)
})

it.each([0, 1])('a workstation in a tent stands on its floor, be it number %i on the map', rank => {
  const items = [prop('tente militaire', 30, 30)]
  // Rank 0 puts the workstation before the tent in the list, rank 1 after it. Both must give one
  // deck, the tent's, with no platform added.
  items.splice(rank, 0, prop('poste de travail', 31, 31))
  const world = field(items, x => 0.2 * x)
  expect(world.decks).toHaveLength(1)
  expect(world.walkAt(31, 31)).toBeCloseTo(0.2 * 32.8 + 0.08)
})

it('a workstation stands level over its highest ground', () => {
  const world = field([prop('poste de travail', 30, 30)], x => 0.2 * x)
  expect(world.walkAt(29, 31)).toBeCloseTo(0.2 * 31.15 + 0.12)
  expect(world.decks![0].at(30, 31.2)).toBeNull()
  // Half the table's depth, 0.425, plus the radius 0.3 puts the walker at about 30.725.
  expect(world.obstacles.resolve({ x: 30, z: 30.6 }, 0.3).z).toBeGreaterThan(30.7)
})

it.each([
  ['nuit', false, 1],
  ['aube', false, 1],
  ['matin', false, 0],
  ['nuit', true, 0],
])('a floodlight in the light "%s", switched off %s, lights %i lamp', (lumiere, eteint, count) => {
  const world = field([prop('projecteur', 30, 30, { eteint })], undefined, { lumiere })
  expect(world.group.children.filter(({ userData }) => userData.kind === 'projecteur')).toHaveLength(count)
})

it.each([
  [1, 0],
  [2, 1],
  [6, 2],
])('a barrier of %i panels has %i signs', (panels, signs) => {
  const pts: Point2[] = [
    [10, 10],
    [10 + 3.45 * panels, 10],
  ]
  const world = field([{ type: 'fence', kind: 'barrière métallique', height: 2, pts }])
  expect(world.group.children.filter(({ name }) => name.includes('pancarte'))).toHaveLength(signs)
})

it('a cable lies on the ground, whatever it calls itself', () => {
  const pts: Point2[] = [
    [10, 10],
    [20, 10],
  ]
  // A plain object inherits a property called `constructor`, so looking up a kind without care
  // would find a function instead of nothing.
  const world = field([{ type: 'cable', kind: 'constructor', pts }], x => 0.2 * x)
  const { position } = named(world, 'constructor')[0].geometry.attributes
  for (const i of range(position.count))
    expect(Math.abs(position.getY(i) - 0.2 * position.getX(i))).toBeLessThan(0.04)
})

// An unknown outfit falls back to the civilian. The pose counts for the rifle as well: a lab coat
// on patrol carries one, a dead guard does not.
it.each([
  ['baptisé', undefined, 'civil debout', 1.8, false],
  ['garde armé', undefined, 'garde armé garde', 1.85, true],
  ['blouse', 'patrouille', 'blouse patrouille', 1.8, true],
  ['combinaison', 'accroupi', 'combinaison accroupi', 1.25, false],
  ['garde armé', 'mort', 'garde armé mort', 0.6, false],
])('a figure in "%s", %s, is "%s"', (tenue, pose, name, height, armed) => {
  const model = figure({ id: 'a', tenue, pose } as MapItem)
  const { min, max } = new Box3().setFromObject(model)
  expect(model.name).toBe(name)
  expect(min.y).toBeCloseTo(0)
  expect(Math.abs(max.y - height)).toBeLessThan(0.15)
  expect(model.children.some(mesh => mesh.name.includes('fusil'))).toBe(armed)
})
