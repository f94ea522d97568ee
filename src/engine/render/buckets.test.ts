/*
 * Switches two tiles on and off and checks that the bounding sphere of their shared bucket covers
 * just the trees shown.
 */
import { BoxGeometry, Group, InstancedMesh, Matrix4, MeshBasicMaterial, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { MapWorld } from '../../world/types'
import { installInstanceBuckets } from './buckets'

test("a bucket's bounds follow the tiles that it shows", () => {
  const [geometry, material] = [new BoxGeometry(), new MeshBasicMaterial()]
  // Being listed in a tile's `near` is what gets a lone tree a bucket.
  const lodTiles = [0, 100].map(x => {
    const tree = new InstancedMesh(geometry, material, 1)
    tree.setMatrixAt(0, new Matrix4().makeTranslation(x, 0, 0))
    tree.userData.ids = ['tree']
    return { on: true, near: [tree], far: [] }
  })
  const group = new Group().add(...lodTiles.flatMap(({ near }) => near))
  const world = { group, lodTiles, anims: [] } as unknown as MapWorld
  const [{ mesh }] = installInstanceBuckets(world)!.seaux
  const held = (...shown: boolean[]) => {
    for (const [i, on] of shown.entries()) lodTiles[i].on = on
    world.anims[0](0, 0)
    // Each probe lies 0.5 from a tree's centre, within its radius of 0.87; with both shown, one
    // sphere around x = 50 holds both.
    return [-0.5, 100.5].map(x => mesh.boundingSphere!.containsPoint(new Vector3(x, 0, 0)))
  }
  expect([held(true, false), held(true, true), held(false, true)]).toEqual([
    [true, false],
    [true, true],
    [false, true],
  ])
})
