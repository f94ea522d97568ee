/*
 * Builds a two-room house in memory and checks the room graph made from it: which portals each
 * wall or opening yields, when a door counts as open, how stairs join storeys, and which rooms a
 * point or box falls in. `house` makes a MapWorld and then sets by hand the fields the graph is
 * built from: floors, floorOf, polys and openings. The door and stairs tests add their hinges or
 * stairs to that world before they build the graph. Expected numbers are room indices, given in
 * the order in which the rooms appear in the items.
 */
import { Box3, Group, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { pointsBounds } from '../geo'
import { newItem, newMap } from '../map-model'
import { MapWorld } from '../scene/world'
import type {
  MapWorld as BuiltWorld,
  HingedDoor,
  InteriorFloor,
  MapItem,
  Point2,
  StairsRecord,
  WallOpening,
} from '../types'
import { buildRoomPortals, roomCells } from './rooms'

const rect = (x0: number, z0: number, x1: number, z1: number): Point2[] => [
  [x0, z0],
  [x1, z0],
  [x1, z1],
  [x0, z1],
]
const room = (id: string, pts: Point2[], floor = 'f0') =>
  newItem('room', { id, name: id, pts, floor, height: 2.8 })
const wall = (id: string, pts: Point2[], kind = 'cloison') => newItem('wall', { id, pts, floor: 'f0', kind })

/** Rooms a and b, 4 × 4 m each, side by side along x, with a wall between them unless told otherwise. */
function house(between: MapItem[], openings: Partial<WallOpening>[] = [], more: MapItem[] = []): BuiltWorld {
  // The first corner is repeated because a wall's points are not closed into a ring; without it
  // the side x = 0 would count as a gap.
  const outer = wall('dehors', [...rect(0, 0, 8, 4), [0, 0]])
  const items = [room('a', rect(0, 0, 4, 4)), room('b', rect(4, 0, 8, 4)), outer, ...between, ...more]
  const world: BuiltWorld = new MapWorld({ ...newMap('interieur'), items })
  // f0 spans 0 to 2.8 m and f1 spans 3 to 5.8 m, so rooms on different floors share no height.
  world.floors = [0, 3].map((elevation, i) => ({ id: `f${i}`, elevation, height: 2.8 }) as InteriorFloor)
  world.floorOf = item => world.floors.find(({ id }) => id === item.floor)!
  world.polys = items
    .filter(({ type }) => type === 'room')
    .map(o => ({ o, pts: o.pts!, bb: pointsBounds(o.pts!), floor: o.floor! }))
  // By default an opening runs from 1 to 2 m along the wall's first segment; a test's own values
  // win.
  world.openings = new Map([
    ['mur', openings.map(o => ({ k: 0, a: 1, b: 2, top: 2.1, ...o }) as WallOpening)],
  ])
  return world
}

const MIDDLE = wall('mur', [
  [4, 0],
  [4, 4],
])
const door = (more: Partial<MapItem> = {}) => ({ door: true, item: newItem('door', { id: 'p', ...more }) })
const window = (kind: string) => ({ door: false, sill: 0.9, item: newItem('window', { id: 'f', kind }) })

test.each<[string, BuiltWorld, string[]]>([
  ['a wall joins nothing', house([MIDDLE]), []],
  ['an arch', house([MIDDLE], [door()]), ['porte']],
  ['a door to another map', house([MIDDLE], [door({ to: 'ext-1' })]), []],
  ['a window', house([MIDDLE], [window('fenêtre')]), ['fenêtre']],
  ['a boarded window', house([MIDDLE], [window('fenêtre barricadée')]), []],
  ['no wall at all', house([]), ['passage']],
  ['wire mesh', house([{ ...MIDDLE, kind: 'grillage' }]), ['passage']],
  [
    'a gap of 0.2 m',
    house([
      wall('mur', [
        [4, 0],
        [4, 3.8],
      ]),
    ]),
    [],
  ],
  [
    'a third room over both',
    house([MIDDLE], [], [room('c', rect(3, 1, 5, 3))]),
    ['recouvrement', 'recouvrement'],
  ],
])('what one sees through: %s', (_name, world, sortes) => {
  // Room c has no walls of its own, so its edges also yield passages. Where two kinds are listed,
  // only portals of the first kind are compared.
  const found = buildRoomPortals(world)!.portails.filter(
    ({ sorte }) => sortes.length < 2 || sorte === sortes[0],
  )
  expect(found.map(({ sorte }) => sorte)).toEqual(sortes)
})

test('a shut door leaves light gaps; swung open or torn off, it lets one see', () => {
  const world = house([MIDDLE], [door()])
  const pivot = new Group()
  const frame = new Group().add(pivot)
  // The id must equal that of the door item, or the opening is taken for an arch. One leaf means
  // three light gaps; a second would add one in the middle.
  world.battants = [{ o: { id: 'p' }, leaves: [{ pivot, th0: 0, sd: 1 }] } as unknown as HingedDoor]
  const { portails } = buildRoomPortals(world)!
  expect(portails.map(({ sorte, ouvert }) => `${sorte}${ouvert ? '?' : ''}`)).toEqual([
    'porte?',
    'jour',
    'jour',
    'jour',
  ])
  const open = portails[0].ouvert!
  expect(portails[0].box.containsPoint(new Vector3(4, 1, 1.5))).toBe(true)
  expect(open()).toBe(false)
  // A full turn brings the leaf back to its frame, so angles must be compared modulo 2π.
  pivot.rotation.y = 2 * Math.PI
  expect(open()).toBe(false)
  pivot.rotation.y = 0.1
  expect(open()).toBe(true)
  pivot.rotation.y = 0
  // Rotation is back at 0 here, so only the missing parent makes the door open.
  frame.remove(pivot)
  expect(open()).toBe(true)
})

test('stairs join the rooms at their foot and head, once', () => {
  const world = house([MIDDLE], [], [room('haut', rect(0, 0, 4, 4), 'f1')])
  // The foot is looked up at y = 1 and the head at y = 4, which finds rooms 0 and 2.
  const stairs = { x: 2, y: 2, e0: 0, e1: 3, corners: rect(1.5, 0.5, 2.5, 3.5) } as StairsRecord
  world.stairs = [stairs]
  const { portails, escaliers } = buildRoomPortals(world)!
  expect(portails.map(({ a, b, sorte }) => [a, b, sorte])).toEqual([[0, 2, 'escalier']])
  expect(escaliers[0].cells).toEqual([0, 2])
})

test('the rooms at a point and in a box', () => {
  const cells = roomCells(house([]))!
  // x = 4.1 lies 0.1 m outside room a, so a margin of 0.2 brings it in.
  expect([cells.dePoint(2, 1, 2), cells.dePoint(4.1, 1, 2), cells.dePoint(4.1, 1, 2, 0.2)]).toEqual([
    [0],
    [1],
    [0, 1],
  ])
  expect([cells.dePoint(2, 5, 2), cells.dePoint(-0.1, 1, 2), cells.dePoint(-0.1, 1, 2, 0.2)]).toEqual([
    [],
    [],
    [0],
  ])
  const box = (x0: number, x1: number) => new Box3(new Vector3(x0, 0, 1), new Vector3(x1, 1, 1.2))
  // The box reaches 0.03 m into room b; trimmed by 0.04 it ends at 3.99 and touches a alone.
  expect([cells.deBoite(box(3, 4.03)), cells.deBoite(box(3, 4.03), 0.04)]).toEqual([[0, 1], [0]])
  // The margin exceeds the box, which shrinks to a sliver round its middle, not to nothing.
  expect(cells.deBoite(box(3.9, 3.95), 1)).toEqual([0])
  const rug = new Box3(new Vector3(1, 0, 1), new Vector3(2, 0.01, 2))
  expect(cells.deBoite(rug)).toEqual([0])
  expect(roomCells(new MapWorld(newMap()))).toBeNull()
})
