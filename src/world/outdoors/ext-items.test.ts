/*
 * Builds small exteriors of 60 × 60 m from a handful of items and compares the resulting world
 * with figures worked out by hand. The checks read what a build leaves behind: placed matrices,
 * colliders, jumps, labels, light requests and pickable meshes. Tests of the final look first
 * switch the render mode and put tiny models or hooks into the global tables, and this must come
 * before the build that is to use them. The hooks around the tests return the mode to the sketch
 * and empty those tables, so that no test depends on another.
 */
import { BoxGeometry, Group, Mesh, MeshBasicMaterial, type Object3D } from 'three'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { hashStr, rng } from '../../shared/random'
import { buildExterior } from '../build'
import { newItem, newMap } from '../map-model'
import { setRenderMode } from '../models/catalog'
import { FINAL_HOOKS, FINAL_MODELS } from '../registre'
import type { MapDocument, MapItem, MapWorld, ModelInfo, PlacedInstance, Point2 } from '../types'
import { treeBlocked } from './ext-areas'

// `void` keeps the return value away from vitest, which would take a returned function for a
// clean-up.
beforeEach(() => void setRenderMode('esquisse'))
afterEach(() => {
  for (const table of [FINAL_MODELS, FINAL_HOOKS] as Record<string, unknown>[]) {
    // The keys are deleted in place because the tables are imported objects shared with the code
    // under test; a new object would not reach it.
    for (const key of Object.keys(table)) delete table[key]
  }
})

/** 60 × 60 m, flat at height 0 unless `height` says otherwise. */
function build(
  items: MapItem[],
  changes: Partial<MapDocument> = {},
  height?: (x: number, z: number) => number,
) {
  // The order matters: `changes` may override the water level, while `items` comes last and wins.
  // At -1 the water stays below the flat ground, so nothing is drowned by default.
  const map = { ...newMap('exterieur', { size: [60, 60] }), waterLevel: -1, ...changes, items }
  const { step, cols } = map.terrain!
  if (height) {
    // Heights are stored row by row along x. With 31 columns 2 m apart, index 33 would be column 2
    // of row 1, which is x 4 and z 2.
    map.terrain!.height = map.terrain!.height.map((_, i) =>
      height((i % cols) * step, Math.floor(i / cols) * step),
    )
  }
  return buildExterior(map)
}

function square(x0: number, z0: number, x1: number, z1: number): Point2[] {
  return [
    [x0, z0],
    [x1, z0],
    [x1, z1],
    [x0, z1],
  ]
}

function placements(world: MapWorld, id: string): PlacedInstance[] {
  // The placements lie two maps deep, so both levels are flattened before the item's own are
  // picked out.
  const lists = [...world.placed.values()].flatMap(models => [...models.values()])
  return lists.flat().filter(placement => placement.id === id)
}

/** A model that reaches 2 m up, with what it says about itself. */
function model(info?: ModelInfo): () => Object3D {
  // A fresh group for each call, so two items never share a node. The box is shifted up by half
  // its height to stand on 0.
  return () => {
    const group = new Group().add(
      new Mesh(new BoxGeometry(1, 2, 1).translate(0, 1, 0), new MeshBasicMaterial()),
    )
    if (info) group.userData.info = info
    return group
  }
}

/**
 * 52 m at a spacing of 4.1 m makes 13 × 13 = 169 tries, which leaves room for the hundred trees
 * asked for below.
 */
const wood = (extra: Partial<MapItem> = {}) =>
  newItem('forest', { id: 'bois', pts: square(4, 4, 56, 56), density: 6, ...extra })

test('a forest keeps off paths, houses and water, and its other trees stay where they were', () => {
  const path = newItem('path', {
    pts: [
      [30, 0],
      [30, 60],
    ],
    width: 4,
  })
  const house = newItem('building', { x: 15, y: 15, w: 8, d: 6, rot: 30 })
  const pond = newItem('water', { pts: square(40, 40, 50, 50), level: 0.5 })
  // Elements 12 and 14 of a three.js matrix are the translation along x and z.
  const at = (world: MapWorld) => placements(world, 'bois').map(({ m }) => [m.elements[12], m.elements[14]])
  const free = at(build([wood()]))
  const kept = at(build([wood(), path, house, pond]))
  expect(free.length).toBeGreaterThan(100)
  expect(kept.length).toBeLessThan(free.length)
  // An exact subset: a tree that is kept has the very position it had in the free forest. This
  // fails as soon as a blocked place skips one of its draws.
  expect(free).toEqual(expect.arrayContaining(kept))
  // Half of the path's 4 m plus the 1 m verge.
  for (const [x] of kept) expect(Math.abs(x - 30)).toBeGreaterThanOrEqual(3)

  // No forest here: the question is answered from the path, the house and the pond alone.
  const world = build([path, house, pond])
  const blocked = ([x, z]: Point2) => treeBlocked(world, x, z)
  // The path ends 3 m from x = 30, hence 32.9 and 33.1. The point (15, 21) is 6 m from the middle
  // of the house, but turned by 30° that makes 5.2 m across its depth, beyond the 4.5 m kept free.
  expect(
    [
      [30, 5],
      [32.9, 5],
      [33.1, 5],
      [15, 15],
      [15, 21],
      [45, 45],
      [39, 45],
    ].map(p => blocked(p as Point2)),
  ).toEqual([true, true, false, true, false, true, false])
})

test('density 0 is a thin wood, not an ordinary one', () => {
  const trees = placements(build([wood({ density: 0 })]), 'bois').length
  expect(trees).toBeGreaterThan(0)
  // The spacing is 44.7 m in a box of 52 m, so the grid has two steps each way and four tries at
  // most.
  expect(trees).toBeLessThanOrEqual(4)
})

// The figures after the height are whether it can be vaulted and how far a line of sight gets,
// from 0 to 1. The two wooden rows enclose the vaulting limit; the hedge of 1.1 m is below it and
// still can't be vaulted.
test.each([
  ['clôture de bois', 1.15, true, 1],
  ['clôture de bois', 1.2, false, 1],
  ['haie', 1.1, false, 1],
  ['haie', 1.2, false, 0.5],
  ['palissade', 2.2, false, 0.5],
  ['barbelés', 0.9, false, 1],
])('%s of %f m: vaulted %s, seen past up to %f', (kind, height, vaulted, sight) => {
  const world = build([
    newItem('fence', {
      id: 'clo',
      kind,
      height,
      pts: [
        [10, 20],
        [30, 20],
      ],
    }),
  ])
  // The tag ends in the index of the segment, 0 for the first. `jumps` is not created until a
  // fence can be vaulted, hence the fallback.
  expect(world.jumps?.map(({ tag, top }) => [tag, top]) ?? []).toEqual(
    vaulted ? [['saut:clo:0', height]] : [],
  )
  // The ray crosses the fence halfway along its 20 m, so a fence that hides stops it at 0.5 and 1
  // means nothing was hit.
  expect(world.obstacles.cast(20, 10, 20, 30)).toBe(sight)
  // A body of radius 0.35 placed 0.05 m from the fence overlaps it. Naming the tag lets it stay
  // there; a fence without that tag pushes it out.
  expect(world.obstacles.resolve({ x: 20, z: 20.05 }, 0.35, '*', 'saut:clo:0').z === 20.05).toBe(vaulted)
})

test('a fence model is cut to length, follows the slope and tells its sections', () => {
  setRenderMode('final')
  FINAL_MODELS['fence/palissade'] = model()
  const pts: Point2[] = [
    [10, 20],
    [20, 20],
  ]
  // The ground rises 0.5 m for each metre along x, so the fence climbs from 5 to 10.
  const world = build([newItem('fence', { id: 'p', kind: 'palissade', height: 3, pts })], {}, x => x / 2)
  // The model is 1 m wide, so 10 m of fence take ten of them.
  expect(world.sections).toHaveLength(10)
  const [{ rec, p, q }] = world.sections!
  const [ax, ay] = rec.m.elements
  expect(Math.atan2(ay, ax)).toBeCloseTo(Math.atan2(q.y - p.y, 1))
  // The first section runs from (10, 5) to (11, 5.5): it is placed at the middle in x but at the
  // height of its lower end.
  expect(rec.m.elements.slice(12, 15)).toEqual([10.5, 5, 20])
})

test('a railway has its sleepers 0.7 m apart on two rails', () => {
  const world = build([
    newItem('path', {
      id: 'v',
      kind: 'voie ferrée',
      width: 3,
      pts: [
        [10, 30],
        [24.2, 30],
      ],
    }),
  ])
  // The geometry has three vertices to a triangle and no sharing, so the count divides evenly; a
  // box or a beam makes 12 triangles.
  const triangles = (kind: string) => {
    const mesh = world.pick.find(object => object.name === `decor:${kind}`) as Mesh
    return mesh.geometry.attributes.position.count / 3
  }
  // 14.2 / 0.7 is 20.3, and the remainder gets no sleeper.
  expect(triangles('wood') / 12).toBe(20)
  // The line is sampled in 16 pieces of at most 0.9 m, with one beam to a piece on either rail.
  expect(triangles('metal') / 12).toBe(2 * Math.ceil(14.2 / 0.9))
})

test('in the final look a trail is only named, a road is drawn', () => {
  setRenderMode('final')
  const pts: Point2[] = [
    [10, 30],
    [20, 30],
  ]
  const world = build([newItem('path', { name: 'Trail', pts }), newItem('path', { kind: 'route', pts })])
  // The road has no name, and an empty text leaves no label.
  expect(world.labels.map(({ text }) => text)).toEqual(['Trail'])
  expect(world.pick.map(({ name }) => name)).toEqual(['decor:decal-asphalt'])
})

test('`rot` spares a tree the draw of its direction, so its brightness changes', () => {
  const at = { id: 'a', x: 30, y: 30 }
  const g = rng(hashStr('a'))
  // Without `rot` the first draw goes to the direction and the second to the tint. With it, the
  // tint takes the first.
  const [first, second] = [g(), g()]
  expect(placements(build([newItem('tree', at)]), 'a')[0].tint).toBe(0.9 + second * 0.2)
  // A `rot` of 0 counts as given, so a test for truthiness in the handler would break this.
  expect(placements(build([newItem('tree', { ...at, rot: 0 })]), 'a')[0].tint).toBe(0.9 + first * 0.2)
})

test('a fallen trunk is a chain of colliders as far as it lies low; a thin one is vaulted', () => {
  setRenderMode('final')
  const fut: ModelInfo['fut'] = [
    [0, 0.3, 0, 0.3],
    [0, 0.5, 4, 0.2],
    [0, 3, 6, 0.1],
    [0, 4, 9, 0.1],
  ]
  FINAL_MODELS['tree/pin'] = model()
  // Two points make a single stretch that stays low, so this trunk gets one collider and can be
  // vaulted.
  FINAL_MODELS['tree/pin:tombé'] = model({ fut: fut.slice(0, 2) })
  FINAL_MODELS['tree/pin:cassé'] = model({ fut, motte: [-1, 0, 1, 0, 0.4] })
  const tree = (id: string, etat: string, x: number) =>
    newItem('tree', { id, kind: 'pin', etat, x, y: 20, rot: 180 })
  const world = build([tree('bas', 'tombé', 20), tree('haut', 'cassé', 40)])
  // The tag is null for the trunk that can't be vaulted, and it adds nothing to `jumps`.
  expect(world.futs?.map(({ id, obs, tag }) => [id, obs.length, tag])).toEqual([
    ['bas', 1, 'saut:bas'],
    ['haut', 3, null],
  ])
  expect(world.jumps?.map(({ tag }) => tag)).toEqual(['saut:bas'])
})

test('a shattered tree falls to the nearest other ground and leaves splinters', () => {
  setRenderMode('final')
  const tree = newItem('tree', { id: 't', kind: 'pin', etat: 'en miettes', x: 30, y: 30 })
  const { terrain } = newMap('exterieur', { size: [60, 60] })
  // everything east of x = 34 is another ground
  terrain!.ground = terrain!.ground.map((_, i) => ((i % 30) * 2 >= 34 ? 2 : 0))

  FINAL_MODELS['tree/pin'] = model()
  // As long as no shattered model is registered, the tree is a single placement.
  expect(placements(build([tree], { terrain }), 't')).toHaveLength(1)

  FINAL_MODELS['tree/pin:en miettes'] = model({
    fut: [
      [0, 0.3, 0, 0.3],
      [0, 0.3, 5, 0.3],
    ],
  })
  for (const piece of ['copeau', 'écorce', 'brindille', 'rameau'])
    FINAL_MODELS[`tree/débris:${piece}`] = model()
  const world = build([tree], { terrain })
  const placed = placements(world, 't')
  expect(placed).toHaveLength(35)
  // Looks past the border at x = 34, give or take: the tree itself stands at 30, and the trunk
  // must have come to lie 0.3 m into the other ground.
  const trunk = placed.find(({ m }) => m.elements[12] > 33)!
  expect(trunk.m.elements[12]).toBeCloseTo(34.3)
  expect(trunk.m.elements[14]).toBeCloseTo(30)
  expect(world.futs).toHaveLength(1)
})

test('a crate leans with the slope but never floats; a vehicle stands on its wheels', () => {
  setRenderMode('final')
  FINAL_MODELS['prop/caisse'] = model({ box: [1, 1] })
  FINAL_MODELS['prop/jeep'] = model({ wheels: { front: -1.4, rear: 1.4, track: 1.5 } })
  const slope = 0.5
  // The item's `y` is the world's z, so both stand where the ground is 0.5 × 30 = 15 high.
  const items = ['caisse', 'jeep'].map((kind, i) =>
    newItem('prop', { id: kind, kind, x: 20 + 20 * i, y: 30 }),
  )
  const world = build(items, {}, (_, z) => slope * z)
  const [crate] = placements(world, 'caisse')
  const [jeep] = placements(world, 'jeep')
  const { elements } = crate.m
  // The slope is 0.46 rad, but the crate's lean stops at 0.17. The jeep below follows the slope in
  // full.
  expect(Math.atan2(elements[9], elements[10])).toBeCloseTo(0.17)
  // its uphill edge touches the ground, the other one hangs no higher than that slope leaves it
  expect(elements[13]).toBeLessThanOrEqual(15)
  expect(jeep.m.elements[13]).toBeCloseTo(15)
  expect(jeep.m.elements[9]).toBeCloseTo(0.5)
})

test('what stands on a floor stands level on top of it, though its tent comes last on the map', () => {
  setRenderMode('final')
  FINAL_MODELS['prop/caisse'] = model({ box: [1, 1] })
  FINAL_MODELS['prop/chaise'] = model({ r: 0.4 })
  FINAL_MODELS['prop/voiture'] = model({ wheels: { front: -1.4, rear: 1.4, track: 1.5 } })
  // The tent's hook lays a floor 9 m up wherever x is over 30. It is last in the list, so the
  // floors must be known before the others are placed.
  FINAL_HOOKS['prop:tente militaire'] = world => void (world.decks = [{ at: x => (x > 30 ? 9 : null) }])
  const kinds = ['caisse', 'chaise', 'voiture', 'tente militaire']
  const items = kinds.map(kind => newItem('prop', { id: kind, kind, x: 40, y: 30 }))
  const outside = newItem('prop', { id: 'dehors', kind: 'chaise', x: 20, y: 30 })
  const world = build([newItem('npc', { id: 'garde', x: 40, y: 30 }), outside, ...items], {}, x => x / 8)
  const stands = (id: string) => placements(world, id)[0].m.elements.slice(12, 15)
  // The bare ground at x = 40 would be only 5 high.
  expect(['caisse', 'chaise', 'voiture'].map(stands)).toEqual(Array(3).fill([40, 9, 30]))
  // The x axis of the car has no rise, although the ground beneath the floor climbs by 1 in 8.
  expect(placements(world, 'voiture')[0].m.elements[1]).toBeCloseTo(0)
  expect(world.pick.find(({ userData }) => userData.itemId === 'garde')!.position.y).toBe(9)
  // At x = 20 the floor answers null, so the chair stands on the ground: 20 / 8 = 2.5.
  expect(stands('dehors')).toEqual([20, 2.5, 30])
})

test('a lamp asks for its light, turned with it, unless a light item stands beside it', () => {
  const lamp = newItem('prop', { kind: 'lampadaire', x: 30, y: 30, rot: 90 })
  const bulb = (x: number) => newItem('light', { x, y: 30 })
  const near = build([lamp, bulb(32)]).lightReqs
  const far = build([lamp, bulb(34)]).lightReqs
  // The light item 2 m away has priority 3 and replaces the lamp's own request. At 4 m both are
  // made, and the lamp's has priority 1.
  expect(near.map(({ prio }) => prio)).toEqual([3])
  expect(far).toHaveLength(2)
  const own = far.find(({ prio }) => prio === 1)!
  // Rounded to 0.1 m. The light hangs 0.8 m out from the post, and the quarter turn brings that
  // arm onto +x.
  expect([own.x, own.y, own.z].map(v => Math.round(v * 10) / 10)).toEqual([30.8, 3.7, 30])
})

test('effects are asked for by the model, and lamps can be off', () => {
  setRenderMode('final')
  const info: ModelInfo = { r: 1, glow: { y: 1, size: 2 }, spots: [], lamps: [], fire: { y: 1 } }
  FINAL_MODELS['prop/projecteur'] = model(info)
  const asked: string[] = []
  for (const name of ['meteorFx', 'headlights', 'lamps', 'fire'] as const) {
    FINAL_HOOKS[name] = (_: unknown, item: MapItem) => void asked.push(`${item.id} ${name}`)
  }
  const prop = { kind: 'projecteur', x: 20, y: 20 }
  build([newItem('prop', { id: 'a', ...prop }), newItem('prop', { id: 'b', ...prop, x: 40, eteint: true })])
  // Both lists in `info` are empty, yet their hooks are called. `eteint` silences `headlights` and
  // `lamps` but leaves `meteorFx` and `fire`.
  expect(asked).toEqual(['a meteorFx', 'a headlights', 'a lamps', 'a fire', 'b meteorFx', 'b fire'])
})

test('one bumps into a heavy prop where it is, not into a circle round it', () => {
  setRenderMode('final')
  FINAL_MODELS['prop/météorite'] = () => {
    const group = new Group().add(new Mesh(new BoxGeometry(6, 2, 2, 12, 2, 4), new MeshBasicMaterial()))
    group.userData.info = { r: 3 }
    return group
  }
  const world = build([newItem('prop', { kind: 'météorite', x: 30, y: 30 })])
  const blocked = (x: number, z: number) => {
    const p = world.obstacles.resolve({ x, z }, 0.1)
    // An exact comparison is enough: a body that touches nothing comes back with its coordinates
    // unchanged.
    return p.x !== x || p.z !== z
  }
  // The box reaches 3 m along x but only 1 m along z. The point (30, 32) lies inside a circle of
  // radius 3 and must still be free.
  expect([blocked(32.5, 30), blocked(30, 30.5), blocked(30, 32), blocked(34, 30)]).toEqual([
    true,
    true,
    false,
    false,
  ])
})

test('what lies flat stops nobody, and a signboard only where its board is', () => {
  setRenderMode('final')
  const standing = (kind: string, ...size: [number, number, number]) => {
    FINAL_MODELS[`prop/${kind}`] = () => {
      const [, h] = size
      const group = new Group().add(new Mesh(new BoxGeometry(...size).translate(0, h / 2, 0)))
      group.userData.info = { r: 0.25 }
      return group
    }
  }
  standing('seau renversé', 3, 0.1, 3)
  standing('panneau', 1.4, 3, 0.06)
  const world = build([
    newItem('prop', { kind: 'seau renversé', x: 20, y: 20 }),
    newItem('prop', { kind: 'panneau', x: 40, y: 20 }),
  ])
  const stops = (x: number, z: number) => {
    const p = world.obstacles.resolve({ x, z }, 0.3)
    // Shifts under a centimetre don't count as being stopped.
    return Math.hypot(p.x - x, p.z - z) > 0.01
  }
  // The board is 0.7 m to either side and 0.03 m thick from its middle, so a body of radius 0.3 is
  // free from 0.33 m in front of it.
  expect([stops(20, 20), stops(40.5, 20.1), stops(40, 20.2), stops(40, 20.7)]).toEqual([
    false,
    true,
    true,
    false,
  ])
})
