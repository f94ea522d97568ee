/*
 * Houses made from a handful of items are built whole, then probed the way a game or a viewer
 * would: by asking for the ground under a walker, pushing a circle out of obstacles, casting rays
 * and measuring boxes. The small makers at the top share one set of three floors and hand their
 * items to buildInterior, whose finished world the checks read. A plan's y is the world's z, and
 * heights are the world's y. As addFloors sorts by elevation, world.floors[1] is 'bas' and
 * world.floors[2] is 'haut'.
 */
import { Box3, BoxGeometry, type BufferGeometry, Group, type Material, Mesh, Raycaster, Vector3 } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { wallReach } from './indoors/wall-joints'
import { buildInterior, setFloorView, setWallsLow } from './interior'
import { newItem, newMap } from './map-model'
import { setRenderMode } from './models/catalog'
import { FINAL_MODELS, registerModels } from './registre'
import type { MapItem, MapWorld, Point2, WalkerState } from './types'

beforeEach(() => {
  // The render mode outlives a test, and the furniture test switches it to 'final'; without this
  // reset, what a test builds would depend on those run before it.
  setRenderMode('esquisse')
})

const FLOORS = [
  { id: 'cave', name: 'Cave', elevation: -2.8, height: 2.6 },
  { id: 'bas', name: 'Bas', elevation: 0, height: 2.6 },
  { id: 'haut', name: 'Haut', elevation: 2.8, height: 2.2 },
]
/**
 * The first corner isn't repeated. A wall that is to run all the way round gets [0, 0] once more
 * at its end, as in the test of corners.
 */
const rect = (x0: number, z0: number, x1: number, z1: number): Point2[] => [
  [x0, z0],
  [x1, z0],
  [x1, z1],
  [x0, z1],
]
const room = (floor: string) => newItem('room', { id: `sol-${floor}`, pts: rect(0, 0, 8, 6), floor })
const wall = (id: string, pts: Point2[], more: Partial<MapItem> = {}) =>
  newItem('wall', { id, pts, floor: 'bas', kind: 'mur', thickness: 0.2, ...more })
const build = (...items: MapItem[]) =>
  buildInterior({ ...newMap('interieur'), size: [8, 6], floors: FLOORS, items })

/** Heights that a ray straight down meets, of what one can see from above. */
function below(world: MapWorld, x: number, z: number, from: number): number[] {
  // Rays are tested against world matrices, and no renderer runs here to bring them up to date.
  world.group.updateMatrixWorld(true)
  const ray = new Raycaster(new Vector3(x, from, z), new Vector3(0, -1, 0))
  // Hits come nearest first, so the first height is the topmost surface. Adding 0 turns a −0 left
  // by the rounding into 0, which toBe tells apart.
  return ray.intersectObjects(world.pick, true).map(({ point }) => Math.round(point.y * 100) / 100 + 0)
}

test('stairs carry one from floor to floor, and who turns back stays where he was', () => {
  const stairs = newItem('stairs', { id: 'e', x: 4, y: 3, w: 1, d: 2, rot: 0, floor: 'bas', toFloor: 'haut' })
  const world = build(stairs)
  expect(world.stairs[0]).toMatchObject({ n: 15, e0: 0, e1: 2.8, holeFloor: 'haut' })
  const walker: WalkerState = { floor: 'bas' }
  // One walker object goes through all the calls, and ground changes its floor on the way, so the
  // order of the points matters.
  const walk = (...zs: number[]) => zs.map(z => Math.round(world.ground(4, z, walker) * 10) / 10)
  // The flight rises from z = 4 to z = 2, which makes the height (4 − z) / 2 × 2.8: 0.7 at 3.5,
  // and 1.12, rounded to 1.1, at 3.2.
  expect(walk(5, 3.5, 3.2, 4.5)).toEqual([0, 0.7, 1.1, 0])
  expect(walker.floor).toBe('bas')
  expect(walk(3.5, 2.5, 1)).toEqual([0.7, 2.1, 2.8])
  expect(walker).toMatchObject({ floor: 'haut', on: null })
  // Someone in the cellar, right under the middle of the flight, keeps the cellar's ground: this
  // flight joins the two floors above.
  expect(world.ground(4, 3, { floor: 'cave' })).toBe(-2.8)
})

// The hole is cut in the floor at the upper end. For stairs that go down, that is the floor they
// start from, whether or not they have a target; stairs that go up without another floor to reach
// open nothing.
test.each<[string, Partial<MapItem>, number, string | null]>([
  ['up to nowhere', { dir: 'monte' }, 2.8, null],
  ['down to nowhere', { dir: 'descend' }, -2.8, 'bas'],
  ['down to the cellar', { toFloor: 'cave' }, -2.8, 'bas'],
  ['to its own floor', { toFloor: 'bas' }, 2.8, null],
])('stairs leading %s', (_, more, e1, holeFloor) => {
  const [stairs] = build(newItem('stairs', { id: 'e', x: 4, y: 3, floor: 'bas', ...more })).stairs
  expect(stairs.e1).toBeCloseTo(e1)
  expect(stairs.holeFloor).toBe(holeFloor)
})

test('stairwells are open through the floor and the ground round the house, even against a wall', () => {
  const stairs = newItem('stairs', { id: 'e', kind: 'échelle', w: 1, d: 2, rot: 0, floor: 'bas' })
  const down = build(room('bas'), { ...stairs, x: 7.5, y: 3, toFloor: 'cave' })
  // The ladder covers x 7 to 8 and z 2 to 4, up to the very edge of the room. Neither the floor at
  // 0 nor the ground outside, whose top is at −0.08, may stop the ray; hits deeper down don't
  // count.
  expect(below(down, 7.6, 3.6, 1).filter(y => y > -0.3)).toEqual([])
  expect(below(down, 6.5, 3, 1)[0]).toBe(0)
  const up = build(room('bas'), room('haut'), { ...stairs, x: 1, y: 1, toFloor: 'haut' })
  expect(below(up, 1, 1.6, 4)).toContain(0)
  expect(below(up, 1, 1.6, 4)).not.toContain(2.8)
  expect(below(up, 3, 3, 4)[0]).toBe(2.8)
})

test('openings keep under the ceiling of a low floor', () => {
  const low = wall('m', rect(0, 0, 8, 6), { floor: 'haut' })
  const door = newItem('door', { id: 'p', x: 4, y: 0.1, floor: 'haut' })
  const window = newItem('window', { id: 'f', x: 8, y: 1, floor: 'haut' })
  const world = build(low, door, window)
  const [p, f] = world.openings.get('m')!
  // Tops are measured from the floor's own level, not from the world's zero: under a ceiling of
  // 2.2 the door ends 0.25 below it, the window 0.3.
  expect(p.top).toBeCloseTo(1.95)
  // `k` is the piece of the wall, counted from 0. The window at (8, 1) sits on the piece from (8,
  // 0) to (8, 6) and takes up 0.5 to 1.5 along it.
  expect(f).toMatchObject({ k: 1, a: 0.5, b: 1.5, sill: 0.9 })
  expect(f.top).toBeCloseTo(1.9)
})

// A door with `to` leads out of the map: it stops walkers as the wall does, has no leaves, and is
// listed in world.doors rather than in world.seuils.
test.each<[string, string, Partial<MapItem>, boolean, number]>([
  ['a door', 'door', { kind: 'porte' }, true, 1],
  ['a double door', 'door', { kind: 'double porte' }, true, 2],
  ['an arch', 'door', { kind: 'arche' }, true, 0],
  ['a door to another map', 'door', { kind: 'porte', to: 'ext-1' }, false, 0],
  ['a window', 'window', { kind: 'fenêtre' }, false, 0],
])('%s in a wall', (_, type, more, open, leaves) => {
  const item = newItem(type, { id: 'o', x: 4, y: 3, floor: 'bas', width: 1.2, ...more })
  const world = build(
    wall('m', [
      [0, 3],
      [8, 3],
    ]),
    item,
  )
  // The wall's faces are at z = 2.9 and 3.1, so a circle of radius 0.3 at 3.05 overlaps it and is
  // moved, unless the opening lets it stand there.
  const stopped = world.obstacles.resolve({ x: 4, z: 3.05 }, 0.3, 'bas').z !== 3.05
  expect(stopped).toBe(!open)
  expect(world.battants?.[0]?.leaves.length ?? 0).toBe(leaves)
  expect(world.seuils?.length ?? 0, 'ways from room to room').toBe(open ? 1 : 0)
  expect(world.doors.map(({ to, floor, out }) => [to, floor, out])).toEqual(
    item.to ? [['ext-1', 'bas', [0, 1]]] : [],
  )
})

/** What a look across the middle of a window in the north wall meets first; `way` 1 looks in, −1 out. */
function through(world: MapWorld, way: number): string {
  world.group.updateMatrixWorld(true)
  const ray = new Raycaster(new Vector3(4.2, 1.34, -way), new Vector3(0, 0, way))
  // The raycaster skips the back faces of one-sided materials. Glass is double-sided and is met
  // from either side, a glowing pane from its front alone.
  const [{ object, face }] = ray.intersectObject(world.group)
  const { geometry, material } = object as Mesh<BufferGeometry, Material>
  // A bright sky and a dark pane can both be of the kind 'glow'; the red of the vertex colour
  // tells them apart.
  return geometry.attributes.color.getX(face!.a) > 0.15 && material.name === 'glow' ? 'sky' : material.name
}

test.each([
  ['fenêtre', undefined, 'glass', 'glass'],
  ['fenêtre barricadée', undefined, 'glow', 'glow'],
  ['fenêtre', 'matin', 'sky', 'wallpaper'],
  ['fenêtre barricadée', 'matin', 'sky', 'wallpaper'],
])(
  'through a %s one sees, with light of %s, %s from the room and %s from behind',
  (kind, lumiere, out, into) => {
    const window = newItem('window', { id: 'f', kind, x: 4, y: 0, floor: 'bas' })
    const outline = [...rect(0, 0, 8, 6), [0, 0] as Point2]
    // The wall is drawn in both directions, because the order of its points must not decide which
    // side is the room.
    for (const pts of [outline, outline.toReversed()]) {
      const items = [room('bas'), wall('m', pts), window]
      const world = buildInterior({ ...newMap('interieur'), size: [8, 6], floors: FLOORS, lumiere, items })
      expect([through(world, -1), through(world, 1)]).toEqual([out, into])
    }
  },
)

test('hinged leaves fill their opening when shut, whichever way the wall runs', () => {
  const door = newItem('door', { id: 'p', kind: 'double porte', x: 4, y: 3, floor: 'bas', width: 1.6 })
  for (const pts of [
    [
      [4, 0],
      [4, 6],
    ],
    [
      [4, 6],
      [4, 0],
    ],
  ] as Point2[][]) {
    const world = build(wall('m', pts), door)
    world.group.updateMatrixWorld(true)
    const box = new Box3().setFromObject(world.floors[1].battants!)
    expect([box.min.z, box.max.z].map(z => z.toFixed(2))).toEqual(['2.20', '3.80'])
    expect([box.min.y, box.max.y].map(y => y.toFixed(2))).toEqual(['0.00', '2.08'])
    // The wall runs along z, so the normal lies along x; its sign may differ between the two
    // directions.
    expect(Math.abs(world.battants![0].n[0])).toBeCloseTo(1)
  }
})

test('one wall closes each corner, and the others stop at its face', () => {
  const outer = wall('tour', [...rect(0, 0, 8, 6), [0, 0]], { thickness: 0.3 })
  const across = wall('travers', [
    [0, 3],
    [8, 3],
  ])
  const half = wall('moitié', [
    [4, 3],
    [4, 5],
  ])
  const world = build(outer, across, half)
  const reach = (item: MapItem, k = 0) => wallReach(world, item, k).map(metres => Number(metres.toFixed(3)))
  // Each pair tells how far a piece runs past its two ends, negative where it stops short. Where a
  // piece closes a corner it adds half the thickness, 0.15; its neighbour stops 0.12 before the
  // corner, which is 0.03 inside the other's face, so that no gap opens.
  expect([0, 1, 2, 3].map(k => reach(outer, k))).toEqual([
    [0.15, 0.15],
    [-0.12, 0.15],
    [-0.12, 0.15],
    [-0.12, -0.12],
  ])
  expect(reach(across)).toEqual([-0.12, -0.12])
  // The same rule against the thinner wall gives 0.1 − 0.03 = 0.07 short at the joint, and half
  // its own thickness more at the free end.
  expect(reach(half)).toEqual([-0.07, 0.1])
  expect(reach({ ...half, id: 'ruine', kind: 'mur effondré' })).toEqual([-0.07, 0.1])
})

test('a collapsed wall is the same ruin every time, and lets the camera through', () => {
  const ruin = wall(
    'm',
    [
      [0, 3],
      [8, 3],
    ],
    { kind: 'mur effondré' },
  )
  // The house is built anew on each call, so equal corners mean that the ruin's shape comes out
  // the same from the same item.
  const shape = () => {
    const walls = build(ruin).floors[1].walls as Group
    return Array.from((walls.children[0] as Mesh).geometry.attributes.position.array)
  }
  expect(shape()).toEqual(shape())
  // The result is a share of the way from z = 1 to z = 5, not metres: 1 means that nothing was in
  // between.
  expect(build(ruin).obstacles.cast(4, 1, 4, 5, 'bas')).toBe(1)
  expect(build(wall('m', ruin.pts!)).obstacles.cast(4, 1, 4, 5, 'bas')).toBeLessThan(1)
})

test('the viewer cuts the house open and lowers its walls', () => {
  const world = build(room('bas'), room('haut'), wall('m', rect(0, 0, 8, 6), { floor: 'haut' }))
  setFloorView(world, 'bas', true)
  // A cut keeps the chosen floor and those below it, and puts out the lamps of hidden floors.
  expect(world.floors.map(({ group }) => group.visible)).toEqual([true, true, false])
  expect(world.lights.map(light => light.intensity > 0)).toEqual([true, false])
  setFloorView(world, 'bas', false)
  expect(world.lights.every(light => light.intensity > 0)).toBe(true)

  setWallsLow(world, true)
  const box = new Box3().setFromObject(world.floors[2].walls!)
  expect(box.min.y).toBeCloseTo(2.8)
  // The scale is 1.05 / 2.2, about 0.477, and works from the world's zero. Moving the group up by
  // 2.8 × (1 − 0.477) brings the foot back to 2.8 and the top to 3.85.
  expect(box.max.y).toBeCloseTo(2.8 + 1.05)
  setWallsLow(world, false)
  expect(new Box3().setFromObject(world.floors[2].walls!).max.y).toBeCloseTo(5)
})

test('furniture carries what is stacked on it, throws walkers out, and brings its lamp', () => {
  setRenderMode('final')
  const model = (w: number, h: number, d: number, info: object) => () => ({
    group: new Group().add(new Mesh(new BoxGeometry(w, h, d).translate(0, h / 2, 0))),
    info,
  })
  registerModels({
    'furniture/essai-table': model(2, 1.2, 1, { top: 0.75 }),
    'furniture/essai-lampe': model(0.2, 0.4, 0.2, {
      stack: true,
      light: { y: 0.3, z: 0.1, color: '#fff', power: 1 },
    }),
  })
  const put = (id: string, kind: string, x: number, y: number) =>
    newItem('furniture', { id, kind, x, y, rot: 90, floor: 'bas' })
  // The lamp comes before its table in the list and must still end up on it. It stands at z = 3.8,
  // which the table covers only once turned, from z = 2 to 4.
  const world = build(
    put('l', 'essai-lampe', 4, 3.8),
    put('t', 'essai-table', 4, 3),
    put('m', 'essai-lampe', 1, 1),
  )
  expect(world.furn.map(({ o, w, d, top }) => [o.id, w, d, top])).toEqual([['t', 2, 1, 0.75]])
  // The first light is at 0.75 + 0.3 = 1.05, from the table's declared top and not its full height
  // of 1.2. The quarter turn makes the offset of 0.1 along z one of −0.1 along x.
  expect(world.lightReqs.map(({ x, y }) => [x.toFixed(2), y.toFixed(2)])).toEqual([
    ['3.90', '1.05'],
    ['0.90', '0.30'],
  ])
  // turned by a quarter, the table is two metres long the other way
  expect(world.obstacles.resolve({ x: 4.2, z: 3.9 }, 0.2, 'bas')).not.toEqual({ x: 4.2, z: 3.9 })
  // Turned, the table ends at x = 4.5, so a circle of 0.2 at 4.9 is free; unturned it would reach
  // x = 5.
  expect(world.obstacles.resolve({ x: 4.9, z: 3 }, 0.2, 'bas')).toEqual({ x: 4.9, z: 3 })
  // The registry is shared by the module, so the trial models are taken out again.
  for (const key of ['furniture/essai-table', 'furniture/essai-lampe']) delete FINAL_MODELS[key]
})
