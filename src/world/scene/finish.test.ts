/*
 * Runs finishWorld on small hand-made worlds and reads back the meshes, tiles, pick list and
 * shadow flags it leaves. Trees and boxes must be in the world before the finish, which turns only
 * what it finds into instances and meshes. Distance switching happens later, when the test runs
 * the world's anims.
 */
import { BoxGeometry, Group, InstancedMesh, Mesh, MeshLambertMaterial, type Object3D, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { placementMatrix } from '../geo'
import { newMap } from '../map-model'
import { BatchBuilder } from '../models/batch'
import type { MapWorld as BuiltWorld } from '../types'
import { finishWorld } from './finish'
import { MapWorld } from './world'

/**
 * One batch and one group serve every item, so placements are found under world.group and the
 * shapes come out in a single 'decor' group.
 */
function emptyWorld(): BuiltWorld {
  const world: BuiltWorld = new MapWorld({ ...newMap(), items: [] })
  world.batch = new BatchBuilder()
  world.batchOf = () => world.batch
  world.parentOf = () => world.group
  return world
}

function model(name: string): Group {
  const group = new Group().add(new Mesh(new BoxGeometry(), new MeshLambertMaterial()))
  group.name = name
  return group
}

/** Trees in a row of 40 m tiles, `perTile` each, at the middle of their tile. */
function plant(world: BuiltWorld, tree: Object3D, count: number, perTile: number): void {
  for (let i = 0; i < count; i++) {
    // With 25 per tile, trees 0 to 24 stand at x = 20 and tree 25 starts the next tile at x = 60.
    world.placeModel({ id: `t${i}` }, tree, placementMatrix(20 + 40 * Math.floor(i / perTile), 0, 20))
  }
}

const finish = (world: BuiltWorld) => finishWorld(world, { settleItemMarks() {} })
const instancesOf = (world: BuiltWorld) =>
  world.group.children.filter((o): o is InstancedMesh => o instanceof InstancedMesh)

test('a wood of more than 48 trees shows its far trees beyond 62 m', () => {
  const world = emptyWorld()
  const tree = model('arbre')
  tree.userData.lod = model('loin')
  // 49 is one more than the longest list kept whole, so the trees split by tile into 25 and 24.
  plant(world, tree, 49, 25)
  finish(world)
  const tiles = world.lodTiles!
  expect(tiles.map(({ near, far }) => [near[0].count, far[0].count])).toEqual([
    [25, 25],
    [24, 24],
  ])
  const shown = () => tiles.map(({ near, far }) => [near[0].visible, far[0].visible])
  expect(shown()).toEqual([
    [true, false],
    [true, false],
  ])
  // The first tile's mean position is (20, 20), so the camera is 61 m from it and 101 m from the
  // second. Tiles start near and change only when the anims run.
  world.camPos = new Vector3(20 - 61, 0, 20)
  for (const anim of world.anims) anim(0, 0.1)
  expect(shown()).toEqual([
    [true, false],
    [false, true],
  ])
  world.camPos.x = 20 - 63
  for (const anim of world.anims) anim(0, 0.1)
  expect(shown()[0]).toEqual([false, true])
})

test('forty trees stay in one piece, without those that were switched off', () => {
  const world = emptyWorld()
  const tree = model('arbre')
  tree.userData.lod = model('loin')
  plant(world, tree, 40, 20)
  // The flag must be set before the finish, which filters on it. With the fourth tree gone, 39
  // remain and index 3 of the ids moves on to 't4'.
  world.placed.get(world.group)!.get(tree)![3].off = true
  finish(world)
  expect(world.lodTiles).toEqual([])
  const [instances] = instancesOf(world)
  expect([instances.count, instances.userData.ids[3], world.pick.includes(instances)]).toEqual([
    39,
    't4',
    true,
  ])
})

test('shapes are drawn and can be picked, but for zones; what is solid throws shadows, unless its builder says no', () => {
  const world = emptyWorld()
  for (const kind of ['wood', 'zone', 'glass', 'glow']) world.batch.box(1, 1, 1, 0, 0, 0, '#ffffff', kind)
  const pipes = new Mesh(new BoxGeometry(), new MeshLambertMaterial())
  // Receiving without casting is how a builder says no: setShadowFlags gives a shadow only to
  // meshes that cast already or do not yet receive.
  pipes.receiveShadow = true
  world.group.add(pipes)
  finish(world)
  expect(pipes.castShadow).toBe(false)
  const shapes = world.group.getObjectByName('decor')!.children
  expect(
    shapes.map(mesh => [mesh.name, world.pick.includes(mesh), mesh.castShadow, mesh.receiveShadow]),
  ).toEqual([
    ['decor:wood', true, true, true],
    ['decor:zone', false, false, false],
    ['decor:glass', true, false, true],
    ['decor:glow', true, false, false],
  ])
})
