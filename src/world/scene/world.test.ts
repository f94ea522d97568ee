/*
 * Tries the queries of a built world on scenes of a few cubes: which area lies under a point, what
 * a ray meets among objects, ground and triggers, and how copies, labels and markers are kept.
 * Worlds come from a helper that hangs everything on the root group, and most rays run along −z
 * from z = 10. Expected distances follow from that and from the size of the cubes.
 */
import {
  BoxGeometry,
  Group,
  InstancedMesh,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  Raycaster,
  Sprite,
  Vector3,
} from 'three'
import { expect, test } from 'vitest'
import { pointsBounds } from '../geo'
import { newItem, newMap } from '../map-model'
import type { MapItem, Point2 } from '../types'
import { hitNormal, MapWorld } from './world'

function worldOf(...items: MapItem[]): MapWorld {
  const world = new MapWorld({ ...newMap(), id: 'ext-essai', items })
  // The class only declares this query, and both `add` and `placeModel` call it, so it must be
  // there before either.
  world.parentOf = () => world.group
  return world
}

/**
 * A square with one corner at the origin, so that areas of different sizes overlap there; type and
 * size make up the id.
 */
function area(type: string, size: number, floor?: string): MapItem {
  const pts: Point2[] = [
    [0, 0],
    [size, 0],
    [size, size],
    [0, size],
  ]
  return newItem(type, { id: `${type}-${size}`, pts, floor })
}

function cube(size = 1): Mesh {
  return new Mesh(new BoxGeometry(size, size, size), new MeshBasicMaterial())
}

/** Looks along −z from (x, 0, 10). */
function look(x = 0): Raycaster {
  const ray = new Raycaster(new Vector3(x, 0, 10), new Vector3(0, 0, -1))
  // Sprites can't be tested against a ray that has no camera.
  ray.camera = new PerspectiveCamera()
  return ray
}

test('the area under a point: rooms before water, zones and forests, on the floor asked for', () => {
  // Listed from the weakest rank to the strongest, so that taking the first match would fail. At x
  // = 1 all four overlap and the room wins; asked for f0, the room on f1 drops out and the water,
  // which names no floor, is next.
  const items = [area('forest', 9), area('zone', 8), area('water', 4), area('room', 3, 'f1')]
  const world = worldOf(...items)
  world.polys = items.map(o => ({ o, pts: o.pts!, bb: pointsBounds(o.pts!), floor: o.floor ?? undefined }))
  const at = (x: number, floor?: string) => world.polyAt(x, 1, floor)?.type
  expect([at(8.5), at(5), at(3.5), at(1), at(1, 'f0'), at(20)]).toEqual([
    'forest',
    'zone',
    'water',
    'room',
    'water',
    undefined,
  ])
})

test('a ray passes sprites and what is hidden, and answers with the item it meets', () => {
  const world = worldOf()
  const sprite = new Sprite()
  sprite.position.z = 6
  const hidden = new Group()
  const ghost = cube()
  ghost.position.z = 4
  hidden.add(ghost)
  hidden.visible = false
  world.add(sprite, { id: 'halo' })
  world.add(hidden, { id: 'ghost' })
  world.add(cube(), { id: 'wall' })
  // Rays are tested against world matrices, which don't follow a changed position until they are
  // updated.
  world.group.updateMatrixWorld(true)
  // The cube's near face is at z = 0.5, hence 10 − 0.5 = 9.5; sprite and ghost are nearer, yet
  // don't count.
  expect(world.raycast(look())).toMatchObject({ id: 'wall', distance: 9.5 })
  expect(world.raycast(look(5))).toBeNull()
})

test('ground that lies nearer hides what is behind it, and carries the name of its area', () => {
  const meadow = area('zone', 20)
  const world = worldOf(meadow)
  world.polys = [{ o: meadow, pts: meadow.pts!, bb: pointsBounds(meadow.pts!) }]
  world.add(cube(), { id: 'wall' })
  world.group.updateMatrixWorld(true)
  let near = 4
  world.rayGround = (origin, direction, max = 0) => {
    const point = origin.clone().addScaledVector(direction, near)
    const normal = new Vector3(0, 1, 0)
    // `max` is the distance of the object already hit, 9.5: ground at 4 replaces it, ground at 9.6
    // gives null and the wall stays.
    return near < max ? { point, normal, id: null, object: world.group, distance: near, terrain: true } : null
  }
  expect(world.raycast(look())).toMatchObject({ terrain: true, id: meadow.id })
  near = 9.6
  expect(world.raycast(look())).toMatchObject({ id: 'wall' })
})

test('a trigger is found by soft hits alone, while it shows and nothing stands before it', () => {
  const world = worldOf()
  const volume = cube(2)
  volume.userData.itemId = 'tri-1'
  world.soft.push(volume)
  const layer = new Group().add(volume)
  expect(world.softHit(look())).toBe('tri-1')
  // The near face is 9 away, beyond the limit of 5.
  expect(world.softHit(look(), 5)).toBeNull()
  expect(world.raycast(look())).toBeNull()
  // The volume itself stays visible; hiding its parent is enough.
  layer.visible = false
  expect(world.softHit(look())).toBeNull()
})

test('copies of a model are kept by parent and model, in order; labels need a text', () => {
  const world = worldOf()
  const tree = new Group()
  const first = world.placeModel({ id: 'a' }, tree, new Matrix4())
  world.placeModel({ id: null }, tree, new Matrix4(), [1, 0.5, 0.5])
  expect(
    world.placed
      .get(world.group)
      ?.get(tree)
      ?.map(p => p.id),
  ).toEqual(['a', null])
  expect(first).toMatchObject({ id: 'a', tint: 1 })
  expect(world.label('', 0, 0, 0)).toBeNull()
  expect(world.label('Puits', 0, 0, 0, { cls: 'zone' })).toMatchObject({ max: 60, cls: 'zone' })
  expect(world.labels).toHaveLength(1)
})

test('an item without a model is marked by the fallback, unscaled', () => {
  const fallback = cube()
  const marker = worldOf().marker(newItem('prop', { kind: 'inconnu' }), fallback, 3)
  expect(marker.children).toHaveLength(1)
  expect(marker.children[0]).not.toBe(fallback)
  // The product of both scales shows that the 3 is applied neither to the marker nor to its child.
  expect(marker.children[0].scale.x * marker.scale.x).toBe(1)
})

test('the normal of a hit turns with its instance', () => {
  const logs = new InstancedMesh(new BoxGeometry(), undefined, 1)
  // A quarter turn about z takes +x to +y, so the side face of the box looks up.
  logs.setMatrixAt(0, new Matrix4().makeRotationZ(Math.PI / 2))
  const face = { normal: new Vector3(1, 0, 0) }
  expect(hitNormal({ object: logs, face, instanceId: 0 }).y).toBeCloseTo(1)
  expect(hitNormal({ object: logs, face: null }).y).toBe(1)
})
