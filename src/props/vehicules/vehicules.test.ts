/*
 * Builds vehicles on their own, or sets them in a small map world, and checks what a player could
 * see: meshes, names, lamps, beams, ruts and burnt ground. Model tests read the facts in
 * `userData.info` or shoot rays at the model. World tests sketch items on a meadow, find the
 * resulting meshes by name and compare their vertices with world positions worked out by hand.
 */
import {
  BoxGeometry,
  type BufferAttribute,
  DoubleSide,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type MeshStandardMaterial,
  type Object3D,
  Raycaster,
  type SpotLight,
  Vector3,
} from 'three'
import { describe, expect, it } from 'vitest'
import { patchOf } from '../../shared/patch'
import type { MapItem, MapWorld, ModelInfo, Triple } from '../../world/types'
import { pitched, prop } from '../dev/essai-camp'
import { meadow, type Sketch } from '../dev/essai-dehors'
import { buildCar } from '.'
import { buildEquipmentCrates } from './caisses'
import { buildMilitaryTruck } from './camion'
import { range, vector } from './formes'
import { buildJeep } from './jeep'
import { paint } from './matieres'
import { headlights } from './phares'
import { carWearMaterial } from './usure'

const infoOf = (model: Object3D): ModelInfo => model.userData.info
const named = (world: MapWorld, name: string) => world.group.getObjectsByProperty('name', name) as Mesh[]
/**
 * Applies no mesh matrix, so it suits marks whose geometry is already written in world
 * coordinates.
 */
const vertex = ({ geometry }: Mesh, i: number) =>
  new Vector3().fromBufferAttribute(geometry.attributes.position, i)
/**
 * `relief` gives the height of the ground at x, z, in a meadow of 40 by 40.
 */
const field = (items: Sketch[], relief?: (x: number, z: number) => number) =>
  pitched(meadow([40, 40], items, {}, relief))

it.each([
  [0, 9, true],
  [1, 9, false],
  [2, 10, true],
  [3, 10, false],
])('jeep %i has %i meshes; its cabin lit: %s', (variant, meshes, lit) => {
  const jeep = buildJeep(variant)
  expect(jeep.children).toHaveLength(meshes)
  // Asks for the key itself: a dark jeep must lack `light`, not hold it as undefined.
  expect('light' in infoOf(jeep)).toBe(lit)
  expect(infoOf(jeep).wheels).toEqual({ front: -1.3, rear: 1.25, track: 1.6 })
  expect(jeep.children.filter(mesh => !mesh.castShadow).map(mesh => mesh.name)).toEqual(['final:jeep:feux'])
})

it.each([
  [0, 'berline', undefined, 1],
  [1, 'voiture brûlée', true, undefined],
  [2, 'pick-up', undefined, undefined],
  [3, 'berline', undefined, 1],
])('car %i is the %s', (variant, name, burnt, spots) => {
  const car = buildCar(variant)
  // A car without spots must lack the list altogether, since an empty one would give 0 here
  // instead of undefined.
  expect([car.name, infoOf(car).burnt, infoOf(car).spots?.length]).toEqual([name, burnt, spots])
})

// Rays start 9 m out and run along one axis. The front of a car is at negative z, so a headlight
// is looked at from z -9 towards +z.
it.each<[string, number, Triple, Triple]>([
  ['phare', 0, [0.66, 0.67, -9], [0, 0, 1]],
  ['feu-arrière', 0, [0.55, 0.78, 9], [0, 0, -1]],
  ['plaque:ma', 0, [0, 0.6, 9], [0, 0, -1]],
  ['chrome', 0, [-9, 0.35, -1.54], [1, 0, 0]],
  ['vitre', 0, [-9, 1.1, -0.2], [1, 0, 0]],
  ['vitre', 0, [9, 1.1, -0.2], [-1, 0, 0]],
  ['pickup:phare', 2, [0.62, 0.83, -9], [0, 0, 1]],
  ['pickup:feu-arrière', 2, [0.86, 1.09, 9], [0, 0, -1]],
  ['pneu', 2, [0.83, 0.2, 9], [0, 0, -1]],
])('"%s" of car %i is what one sees from %j', (word, variant, from, dir) => {
  // Hits come sorted by distance, so the first is the visible surface: a lamp sunk behind the
  // bodywork would give the name of the bodywork.
  const [hit] = new Raycaster(vector(from), vector(dir)).intersectObject(buildCar(variant))
  expect(hit.object.name).toBe(`final:voiture:${word}`)
})

// A negative and a fractional variant must also yield a heap with drums and the same box as
// variant 2.
it.each([2, -1, 1.5])('crates of the variant %f are a pallet of drums', variant => {
  const heap = buildEquipmentCrates(variant)
  expect([!!heap.getObjectByName('final:caisses:fut'), infoOf(heap).box]).toEqual([true, [2.2, 1.1]])
})

it('only the open truck carries a load', () => {
  const loaded = range(3).map(variant => !!buildMilitaryTruck(variant).getObjectByName('final:camion:caisse'))
  expect(loaded).toEqual([false, true, false])
})

it('paints share a program, each with its own wear', () => {
  const paints = ['rouge', 'blanc'].map(
    word =>
      (buildCar(2).getObjectByName(`final:voiture:pickup:${word}`) as Mesh).material as MeshStandardMaterial,
  )
  // three.js looks compiled programs up by this key, so whatever differs between two paints has to
  // travel in uniforms, not in shader source.
  expect(paints[0].customProgramCacheKey()).toBe(paints[1].customProgramCacheKey())
  expect(paints.map(material => patchOf(material, 'voiture-usure')!.uniforms!.uUsure.value.y)).toEqual([
    1.7, 1.2,
  ])
  expect(() => carWearMaterial(paint('#ffffff', 1), { wheels: [1, 2, 3] })).toThrow('deux essieux au plus')
})

describe('headlights', () => {
  // The reach follows the wall only between 0.4 and 11 m. The half width keeps the same share of
  // it, about 0.4228: 11 × 0.4228 ≈ 4.651.
  it.each([
    [3, 3, 1.268],
    [0.1, 0.4, 0.169],
    [20, 11, 4.651],
  ])('a wall %f m ahead ends the beam at %f m', (ahead, reach, halfWidth) => {
    const world = field([])
    const wall = new Mesh(new BoxGeometry(9, 9, 0.01), new MeshBasicMaterial({ side: DoubleSide }))
    // The last 0.005 is half the thickness of the wall, so its near face lies `ahead` + 0.05 from
    // the lamp. For 3 m the face is at z 26.95 and the beam must end at 27, just short of it.
    wall.position.set(20, 5, 30 - 0.05 - ahead - 0.005)
    world.add(wall, { id: 'mur' })
    // Moves a real jeep lamp to the origin, looking along -z, so that the matrix given to
    // `headlights` alone decides where the beam starts. With `heads` undefined, one beam is
    // expected.
    const spot = {
      ...infoOf(buildJeep()).spots![0],
      p: [0, 0, 0] as Triple,
      dir: [0, 0, -1] as Triple,
      heads: undefined,
    }
    headlights(world, {} as MapItem, { spots: [spot] }, new Matrix4().setPosition(20, 5, 30))
    const [beam, ...others] = named(world, 'faisceau de phare')
    expect(others).toEqual([])
    expect(vertex(beam, 1).z).toBeCloseTo(30 - reach, 3)
    expect(vertex(beam, 1).x - 20).toBeCloseTo(halfWidth, 3)
    // it fades where one looks along its surface
    const { normal } = beam.geometry.attributes
    // Vertex 0 is the tip of the beam. Each normal visited must be square to the line from the
    // tip, or the fading would not match the surface.
    for (let i = 1; i < normal.count; i += 3) {
      const along = vertex(beam, i).sub(vertex(beam, 0)).normalize()
      expect(along.dot(new Vector3().fromBufferAttribute(normal, i))).toBeCloseTo(0, 3)
    }
  })

  it('a lit jeep has one shadowed light and two beams, a dark one none', () => {
    const world = field([prop('jeep', 10, 20), prop('jeep', 30, 20, { eteint: true })])
    const lights = world.group.getObjectsByProperty('isSpotLight', true) as SpotLight[]
    expect(lights.map(light => [light.castShadow, light.position.x])).toEqual([[true, 10]])
    // Both beams belong to the lit jeep, although it has a single real light.
    expect(named(world, 'faisceau de phare')).toHaveLength(2)
  })
})

describe('ruts', () => {
  // Ruts 12 m long behind a jeep whose lamps are off, so no beams join the scene.
  const jeep = prop('jeep', 20, 10, { traces: 12, eteint: true })
  // Vertices come in pairs across the rut: sample n owns 2n and 2n + 1, and their midpoint lies on
  // the centre line.
  const middle = (rut: Mesh, sample: number) => vertex(rut, 2 * sample).lerp(vertex(rut, 2 * sample + 1), 0.5)
  const near = (...values: number[]) => values.map(value => expect.closeTo(value, 3))

  it.each([0, 30])('run straight back and face up, on level ground %i m high', height => {
    const ruts = named(
      field([jeep], () => height),
      'ornières',
    )
    expect(ruts).toHaveLength(2)
    for (const [i, rut] of ruts.entries()) {
      const { position, normal, uv } = rut.geometry.attributes
      // Half the track of 1.6 on either side of the jeep at x 20.
      const x = i ? 20.8 : 19.2
      // 37 samples of two vertices, numbered from the far end towards the jeep.
      expect(position.count).toBe(74)
      // The near end is 0.2 m behind the rear axle: 10 + 1.25 + 0.2 = 11.45. The far end is 12 m
      // further, and both float 0.07 above the ground.
      expect([...middle(rut, 0), ...middle(rut, 36)]).toEqual(
        near(x, height + 0.07, 23.45, x, height + 0.07, 11.45),
      )
      expect(middle(rut, 18).z).toBeCloseTo(17.45, 3)
      // The texture repeats every 0.9 m, whatever the length of the rut.
      expect(uv.getY(73)).toBeCloseTo(12 / 0.9, 3)
      expect(normal.getY(30)).toBeCloseTo(1)
    }
  })

  // Only the `chemin` draws the ruts over to itself; in the other two cases they stay in line with
  // the jeep at x 20.
  it.each([
    ['chemin', 25, 25],
    ['sentier', 25, 20],
    ['route', 32, 20],
  ])('a %s at x %i leaves their ends at x %i', (kind, x, end) => {
    // biome-ignore format: a line
    const [left] = named(field([jeep, { type: 'path', kind, pts: [[x, 0], [x, 0], [x, 40]] }]), 'ornières')
    // The path repeats its first point, so a segment without length must not spoil the result.
    expect(middle(left, 0).x).toBeCloseTo(end - 0.8, 3)
    // Next to the jeep the rut is back under its wheel, even when its far end has gone 5 m aside.
    expect(middle(left, 35).x).toBeCloseTo(19.2, 1)
  })
})

it('a wreck scorches the slope that it stands on, after its id', () => {
  // Variant 1 is the burnt car, and the ground rises by 0.1 m per metre of x.
  const wreck = (id: string) => field([prop('voiture', 20, 20, { id, variant: 1 })], x => 0.1 * x)
  const alphas = (world: MapWorld) =>
    (named(world, 'sol brûlé')[0].geometry.attributes.color as BufferAttribute).array
  const world = wreck('a')
  const [ground] = named(world, 'sol brûlé')
  expect(ground.geometry.attributes.position.count).toBe(1813)
  // The sheet follows the slope vertex by vertex, 0.065 above it: at x 20 it would lie at 2.065.
  expect(vertex(ground, 0).y).toBeCloseTo(0.1 * vertex(ground, 0).x + 0.065, 3)
  expect(world.group.children.filter(({ name }) => name.startsWith('débris '))).toHaveLength(5)
  // The pattern depends on the id alone: building the same wreck again repeats it, another id
  // changes it.
  expect(alphas(wreck('a'))).toEqual(alphas(world))
  expect(alphas(wreck('b'))).not.toEqual(alphas(world))
})
