/*
 * Checks which pieces of a furnished room are merged into one mesh, and that the mesh still stands
 * and answers picks like the pieces it replaces. Each test places models in a one-room world, then
 * runs them through the batcher with `sort`, which plays the part of instancing. What comes back
 * is the list of ids left to instancing, in the order they were refused or handed back.
 */
import { BoxGeometry, Group, type InstancedMesh, Mesh, MeshLambertMaterial, Raycaster, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { placementMatrix, pointsBounds } from '../geo'
import { newItem, newMap } from '../map-model'
import { pickItemId } from '../models/batch'
import type { RoomBatcher } from '../scene/finish'
import { MapWorld } from '../scene/world'
import type { MapWorld as BuiltWorld, InteriorFloor, Point2 } from '../types'
import { roomBatcher } from './room-batches'
import { roomCells } from './rooms'

function salon(): BuiltWorld {
  const pts: Point2[] = [
    [0, 0],
    [6, 0],
    [6, 6],
    [0, 6],
  ]
  const o = newItem('room', { id: 'salon', pts, floor: 'f0' })
  const world: BuiltWorld = new MapWorld({ ...newMap('interieur'), items: [o] })
  const group = new Group()
  world.group.add(group)
  // Only the fields needed here are filled in; the cast hides the rest of the floor.
  world.floors = [{ id: 'f0', elevation: 0, height: 2.8, group } as InteriorFloor]
  world.parentOf = () => group
  world.polys = [{ o, pts, bb: pointsBounds(pts), floor: 'f0' }]
  return world
}

/**
 * Its feet are at height 0 and its top at 1, so the scale of a placement gives the height of its
 * top directly.
 */
function chair(): Group {
  return new Group().add(
    new Mesh(new BoxGeometry(0.5, 1, 0.5).translate(0, 0.5, 0), new MeshLambertMaterial()),
  )
}

/** Asks the batcher for every piece, as instancing does; answers what it leaves to instancing. */
function sort(world: BuiltWorld, batcher: RoomBatcher): string[] {
  const left: string[] = []
  for (const [parent, models] of world.placed) {
    for (const [model, placed] of models) {
      // The batcher multiplies by the mesh's world matrix, which must be up to date first.
      model.updateMatrixWorld(true)
      for (const p of placed) {
        if (!batcher.prendre(parent, model, model.children[0] as Mesh, p)) left.push(p.id!)
      }
    }
  }
  // Pieces taken at first but left without a partner come back here, after those refused outright.
  batcher.finir((_parent, _model, _mesh, placements) => left.push(...placements.map(({ id }) => id!)))
  return left
}

test('chairs of one room become one mesh that stands where they stood and knows them', () => {
  const world = salon()
  const model = chair()
  world.placeModel({ id: 'c1' }, model, placementMatrix(1, 0, 1, 0.5))
  // Stretched to twice its height, so the ray cast down on it below must hit at 2.
  world.placeModel({ id: 'c2' }, model, placementMatrix(4, 0, 3, 0, 1, 2, 1))
  // Its box reaches x = 6.15, past the room's edge at 6, and it must still count as in this room
  // alone.
  world.placeModel({ id: 'au-mur' }, model, placementMatrix(5.9, 0, 3))
  expect(sort(world, roomBatcher(world, roomCells(world)!))).toEqual([])
  const lot = world.floors[0].group.children[0] as InstancedMesh
  expect([lot.userData.lot, world.stats]).toEqual([3, { lots: 1, lotsInstances: 3 }])
  // The merged mesh has just been added, and the ray uses its world matrix.
  world.group.updateMatrixWorld(true)
  const [hit] = new Raycaster(new Vector3(4, 9, 3), new Vector3(0, -1, 0)).intersectObject(lot)
  expect(hit.point.y).toBeCloseTo(2, 5)
  expect(hit.face!.normal.y).toBeCloseTo(1, 5)
  expect(pickItemId(hit)).toBe('c2')
})

test('a chair alone, a tinted one and a lamp stay instances', () => {
  const world = salon()
  const lamp = chair()
  lamp.userData.info = { light: { y: 1, color: '#fff', power: 1 } }
  const tinted = chair()
  world.placeModel({ id: 'seule' }, chair(), placementMatrix(1, 0, 1))
  for (const [id, model, tint] of [
    ['l1', lamp, 1],
    ['l2', lamp, 1],
    ['t1', tinted, 0.8],
    ['t2', tinted, 1],
  ] as const) {
    world.placeModel({ id }, model, placementMatrix(3, 0, 3), tint)
  }
  // `t2` has no tint, but shares its model with `t1` and so stays with it. `seule` was placed
  // first yet comes last: it was taken, then handed back by `finir`.
  expect(sort(world, roomBatcher(world, roomCells(world)!))).toEqual(['l1', 'l2', 't1', 't2', 'seule'])
})

test('for comparison the merged mesh waits beside the instances', () => {
  const world = salon()
  const model = chair()
  world.placeModel({ id: 'c1' }, model, placementMatrix(1, 0, 1))
  world.placeModel({ id: 'c2' }, model, placementMatrix(3, 0, 3))
  // In comparison the batcher leaves each piece to instancing as well, and `finir` must not hand
  // any back twice.
  expect(sort(world, roomBatcher(world, roomCells(world)!, true))).toEqual(['c1', 'c2'])
  const lot = world.floors[0].group.children[0]
  // No instances were built in this world, so none are found to switch.
  expect([lot.visible, world.lotsPlaces]).toEqual([false, 0])
  world.lotsBascule!(true)
  expect(lot.visible).toBe(true)
})
