/*
 * Checks what a building leaves in the world: its doors, obstacles, decks, label and drawn meshes.
 * `field` builds a small world on a slope and adds its buildings, and the tests then read the
 * finished world or flush its batch and measure the geometry. Most expected numbers follow from
 * the default house: walls at x 45 and 55 and z 47 and 53, with the floor at 5.5 + 0.25 = 5.75.
 * Render mode and hooks are shared between tests, so each test starts in 'esquisse'. The last two
 * cover free doors and the look of door leaves.
 */
import { Box3, type Mesh, Raycaster, Vector3 } from 'three'
import { beforeEach, expect, test, vi } from 'vitest'
import { newItem, newMap } from '../map-model'
import { BatchBuilder } from '../models/batch'
import { setRenderMode } from '../models/catalog'
import { leafLook } from '../models/door-leaf'
import { FINAL_HOOKS, registerHooks } from '../registre'
import { freeDoor } from '../scene/doors'
import { MapWorld } from '../scene/world'
import type { MapWorld as BuiltWorld, MapItem } from '../types'
import { addBuilding } from './buildings'

beforeEach(() => {
  setRenderMode('esquisse')
})

const building = (more: Partial<MapItem> = {}) =>
  newItem('building', { id: 'b', kind: 'maison', x: 50, y: 50, w: 10, d: 6, rot: 0, name: '', ...more })
/**
 * The id is made from the position, so two doors on one spot would count as the same door once
 * claimed.
 */
const door = (x: number, y: number, more: Partial<MapItem> = {}) =>
  newItem('door', { id: `p${x},${y}`, x, y, ...more })

/** On a slope that rises by 0.1 m for each metre along x. */
function field(...items: MapItem[]): BuiltWorld {
  const world: BuiltWorld = new MapWorld({ ...newMap(), items })
  world.batch = new BatchBuilder()
  world.batchOf = () => world.batch
  // Must be set before the buildings are added, which read the ground to find their floor.
  world.heightAt = x => x / 10
  world.baseY = ({ x }) => x / 10
  for (const item of items) if (item.type === 'building') addBuilding(world, item)
  return world
}

/**
 * Adding 0 turns -0 into 0, which `toEqual` tells apart.
 */
const rounded = (n: number) => Math.round(n * 100) / 100 + 0

test.each<[string, Partial<MapItem>, number[]]>([
  ['a house, on its front', {}, [50, 54.3, 0, 1]],
  ['a house turned by a quarter', { rot: 90 }, [45.7, 50, -1, 0]],
  ['a church, under its tower', { kind: 'église' }, [56.3, 50, 1, 0]],
])('%s has a door of its own', (_, more, place) => {
  const { doors } = field(building({ interior: 'int-1', ...more }))
  // A door's place is 1.3 m outside its wall: 53 + 1.3 = 54.3 on the front.
  expect(doors.map(({ x, z, out }) => [x, z, ...out].map(rounded))).toEqual([place])
  expect(doors[0]).toMatchObject({ item: null, to: 'int-1', name: more.kind ?? 'maison' })
})

test.each<[string, number, number, number[] | null]>([
  ['on the front', 52, 53.4, [52, 54.3]],
  ['on the back wall, near the corner', 45.2, 47.2, [45.7, 45.7]],
  ['on a side', 54.6, 51, [56.3, 51]],
  ['too far outside', 50, 54.3, null],
  ['in the middle of the house', 50, 50.5, null],
])('a door item %s', (_, x, y, place) => {
  const item = door(x, y, { to: 'int-2' })
  const world = field(building(), item)
  expect(world.claimed.has(item.id)).toBe(place !== null)
  const [record] = world.doors
  expect(record.item).toBe(place ? item : null)
  expect([record.x, record.z].map(rounded)).toEqual(place ?? [50, 54.3])
})

test('beside the tower, the doors of a church sit on its walls', () => {
  // The tower is 0.6 × 6 = 3.6 wide. The first door slides to 1.8 - 0.7 = 1.1 from the axis, the
  // second back along the nave to 5 - 3.6 - 0.7 = 0.7.
  const { doors } = field(building({ kind: 'église' }), door(54.8, 52), door(54, 53))
  expect(doors.map(({ x, z }) => [x, z].map(rounded))).toEqual([
    [56.3, 51.1],
    [50.7, 54.3],
  ])
})

test('it stands level on the slope, over ground that it fills', () => {
  const world = field(building())
  world.batch.id = null
  const meshes = world.batch.flush().children as Mesh[]
  const box = new Box3()
  for (const mesh of meshes) box.expandByObject(mesh)
  expect(box.min.y).toBeCloseTo(4.5 - 0.6)
  expect(box.max.y).toBeGreaterThan(5.5 + 0.25 + 3)
  expect(world.obstacles.cast(50, 40, 50, 50)).toBeLessThan(1)
})

test('a ruin is the same every time, and no window hangs above its walls', () => {
  const stone = building({ condition: 'en ruine', kind: 'magasin', roof: 'plat', w: 24, d: 16, floors: 2 })
  const draw = () => {
    const shapes = field(stone).batch.flush().children as Mesh[]
    // Meshes are found by material name. For a 'magasin', 'boards' holds the wall stumps as well
    // as the planks over windows.
    return new Map(shapes.map(mesh => [(mesh.material as { name: string }).name, mesh]))
  }
  const ruin = draw()
  const points = (kind: string, from = ruin) => Array.from(from.get(kind)!.geometry.attributes.position.array)
  expect(points('boards')).toEqual(points('boards', draw()))

  const panes = points('glow')
  const walls = points('boards')
  const wallAt = (x: number, z: number) =>
    walls.reduce((top, y, k) => {
      // Positions run x, y, z, so each y has its x before it and its z after. Stumps are 1 m long
      // with points only at their ends, hence a radius just over 1.
      const near = k % 3 === 1 && Math.hypot(walls[k - 1] - x, walls[k + 1] - z) < 1.05
      return near ? Math.max(top, y) : top
    }, 0)
  const hanging = panes.filter((y, k) => k % 3 === 1 && y > wallAt(panes[k - 1], panes[k + 1]) + 0.01)
  // Without any panes the next check would pass for nothing.
  expect(panes.length).toBeGreaterThan(0)
  expect(hanging).toEqual([])
})

test('one bumps into the walls that stand: not beside a church tower, nor in the gaps of a ruin', () => {
  const pushed = (world: BuiltWorld, x: number, z: number) => {
    const p = world.obstacles.resolve({ x, z }, 0.3)
    return Math.hypot(p.x - x, p.z - z) > 0.01
  }
  const church = field(building({ kind: 'église' }), door(46, 50))
  // The tower's front is at z 51.8, the nave's at 53. The first point would touch the plot's edge
  // but stands clear of the tower.
  expect([pushed(church, 53.5, 52.9), pushed(church, 53.2, 51.9), pushed(church, 48, 53.1)]).toEqual([
    false,
    true,
    true,
  ])

  // Its long side at x = 58 lies on the highest ground; at x = 42 the floor is too high to step on.
  const ruin = field(building({ condition: 'en ruine', kind: 'maison', w: 24, d: 16, rot: 90 }))
  const shapes = ruin.batch.flush().children as Mesh[]
  const siding = shapes.find(({ material }) => (material as { name: string }).name === 'siding')!
  // The middles of the metre-long stumps between z 38 and 62.
  const along = Array.from({ length: 22 }, (_, i) => 39.5 + i)
  const stands = (z: number) =>
    new Raycaster(new Vector3(60, 6.5, z), new Vector3(-1, 0, 0), 0, 3).intersectObject(siding).length > 0
  expect(along.map(z => pushed(ruin, 58, z))).toEqual(along.map(stands))
  // Both standing and missing stumps must occur, or the comparison proves little.
  expect(new Set(along.map(stands)).size).toBe(2)
  expect(along.every(z => pushed(ruin, 42, z))).toBe(true)
  expect(ruin.decks![0].at(57, 50)).toBeCloseTo(5.8 + 0.32)
})

test('a family draws the finished house, but no ruin', () => {
  setRenderMode('final')
  const hook = Object.assign(
    vi.fn(() => 9),
    { handles: ({ kind }: MapItem) => kind === 'maison' },
  )
  registerHooks({ building: hook })
  const labelled = (more: Partial<MapItem>) => field(building(more)).labels[0].y - 5.75
  expect(labelled({ floors: 2 })).toBeCloseTo(9 + 1.2)
  expect(hook.mock.calls[0]).toMatchObject([{}, {}, { id: 'b' }, { w: 10, d: 6, floors: 2, H: 6 }])
  // A burnt house counts as a ruin and a 'moulin' is not handled, so neither reaches the hook.
  labelled({ condition: 'brûlé' })
  labelled({ kind: 'moulin' })
  expect(hook).toHaveBeenCalledTimes(1)
  // The registry outlives the test, so the family is taken out again.
  delete FINAL_HOOKS.building
})

test('a free door is a way out only when it leads somewhere', () => {
  const world = field()
  freeDoor(world, door(10, 10))
  expect([world.doors.length, world.labels.length]).toEqual([0, 0])
  freeDoor(world, door(20, 10, { to: 'int-3', rot: 90 }))
  expect(world.doors[0].out.map(rounded)).toEqual([-1, 0])
  expect(world.labels[0]).toMatchObject({ text: 'Porte', sub: '→ int-3' })
})

// A key locks a door unless it reads 'AUCUNE', and 'porte verrouillée' is locked without one. A
// secret door has its pale colour only in a wall.
test.each<[Partial<MapItem>, boolean, boolean, string]>([
  [{ kind: 'porte' }, true, false, '#5a3e2a'],
  [{ kind: 'porte', key: 'Cellar Key' }, true, true, '#6a2a22'],
  [{ kind: 'porte', key: 'AUCUNE' }, true, false, '#5a3e2a'],
  [{ kind: 'porte verrouillée' }, false, true, '#6a2a22'],
  [{ kind: 'grille', key: 'Gate Key' }, true, true, '#2a2a2a'],
  [{ kind: 'porte secrète' }, true, false, '#b0a08a'],
  [{ kind: 'porte secrète' }, false, false, '#5a3e2a'],
])('the leaf of %o', (more, inWall, locked, color) => {
  expect(leafLook({ ...door(0, 0), key: '', ...more }, inWall)).toMatchObject({ locked, color })
})
