/*
 * Small outdoor maps are built from a few items, and the tests read the markers, labels, picking
 * lists and start that result. The later tests add a support, raised ground or a deck to a built
 * world and settle the item marks again, to see at what height a thing comes to rest. A settled
 * mark lies 0.02 m above whatever carries it.
 */
import { BoxGeometry, Group, Mesh, MeshBasicMaterial } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { buildExterior } from '../build'
import { newItem, newMap } from '../map-model'
import { setRenderMode } from '../models/catalog'
import { EXT } from '../outdoors/handlers-ext'
import type { MapItem } from '../types'
import { dispatchItems } from './dispatch'
import { settleItemMarks } from './settle'

// The render mode is kept outside the world, so it is set again for each test; outside final mode
// the markers use sketches.
beforeEach(() => void setRenderMode('esquisse'))

const build = (...items: MapItem[]) =>
  buildExterior({ ...newMap('exterieur', { size: [40, 40] }), waterLevel: -1, items })

test.each([
  [1, 1],
  [30, 12],
])('a group of %i monsters shows %i, always in the same places', (count, shown) => {
  const item = newItem('monster', { id: 'm', x: 20, y: 20, count, radius: 6 })
  const places = () => build(item).group.children.find(({ userData }) => userData.itemId === 'm')!.children
  // The last child is the ring of the radius, added after the figures.
  const figures = places().slice(0, -1)
  expect(figures).toHaveLength(shown)
  // A second world is built from the same item: places depend on the id and not on chance.
  expect(figures.map(f => f.position.toArray())).toEqual(
    places()
      .slice(0, -1)
      .map(f => f.position.toArray()),
  )
  if (shown === 1) expect(figures[0].position.toArray()).toEqual([0, 0, 0])
})

test('a trigger is found by soft picking only; somebody without a name is a PNJ', () => {
  const world = build(newItem('trigger', { id: 't', x: 10, y: 10 }), newItem('npc', { x: 30, y: 30 }))
  expect(world.soft.map(({ userData }) => userData.itemId)).toEqual(['t'])
  expect(world.pick.some(({ userData }) => userData.itemId === 't')).toBe(false)
  expect(world.labels.map(({ text }) => text)).toEqual(['message', 'PNJ'])
})

test('the last start counts', () => {
  const world = build(newItem('spawn', { x: 5, y: 5 }), newItem('spawn', { x: 30, y: 8, rot: 90 }))
  // The map's y becomes the world's z, and a turn of 90 degrees becomes a yaw of −π/2.
  expect(world.spawn).toEqual({ x: 30, y: 0, z: 8, yaw: -Math.PI / 2, floor: null })
})

/** What lies at (20, 20) when a board of that item type hangs at `height`, tilted by `slope`. */
function restingHeight(type: string, height: number, slope = 0, visible = true): number {
  const world = build(newItem('item', { id: 'clé', x: 20, y: 20 }))
  world.items.set('support', newItem(type, { id: 'support' }))
  const board = new Mesh(new BoxGeometry(2, 0.1, 2), new MeshBasicMaterial())
  // The board is 0.1 thick and placed by its centre, so this puts its upper face at `height` while
  // it lies flat.
  board.position.set(20, height - 0.05, 20)
  board.rotation.x = slope
  board.visible = visible
  world.add(new Group().add(board), { id: 'support' })
  settleItemMarks(world)
  const [mark] = world.itemMarks!
  // The label starts 0.9 above the base and the mark 0.02, so the gap of 0.88 shows that both
  // moved together.
  expect(mark.label!.y - mark.g.position.y).toBeCloseTo(0.88)
  return Math.round(mark.g.position.y * 100) / 100
}

// 0.82 means the key rests on the board at 0.8, 0.02 that it stayed on the ground. The slope is in
// radians, so 1 is about 57 degrees.
test.each([
  ['on a crate', 'prop', 0.8, 0, true, 0.82],
  ['under a roof', 'building', 1.4, 0, true, 0.02],
  ['against a steep face', 'rock', 0.8, 1, true, 0.02],
  ['through somebody’s hand', 'npc', 0.8, 0, true, 0.02],
  ['below something hidden', 'prop', 0.8, 0, false, 0.02],
] as const)('a key lies %s', (_, type, height, slope, visible, y) => {
  expect(restingHeight(type, height, slope, visible)).toBe(y)
})

test('the earth round a boulder lifts what lies on it', () => {
  const world = build(newItem('item', { x: 20, y: 20 }))
  world.walkAt = () => 0.4
  settleItemMarks(world)
  expect(world.itemMarks![0].g.position.y).toBeCloseTo(0.42)
})

test('a deck lifts what lies on it', () => {
  const world = build()
  // The deck covers only x above 10; null means there is none at that place, so the second item
  // stays on the ground.
  world.decks = [{ at: x => (x > 10 ? 0.6 : null) }]
  dispatchItems(world, [newItem('item', { x: 20, y: 20 }), newItem('item', { x: 5, y: 20 })], EXT)
  settleItemMarks(world)
  expect(world.itemMarks!.map(({ g }) => g.position.y)).toEqual([0.62, 0.02])
})
