import { BufferAttribute, BufferGeometry, Group, Mesh, MeshBasicMaterial } from 'three'
import { expect, test } from 'vitest'
import type { MapWorld } from '../../world/types'
import { drawDecorByItem } from './decor-pieces'

test('houses that were merged are drawn one by one, every triangle once', () => {
  const triangles = 15_000
  const positions = new Float32Array(9 * triangles)
  for (let i = 0; i < 3 * triangles; i++) positions[3 * i] = i < 3 * 12_000 ? 0 : 100
  const geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(positions, 3))
  const merged = new Mesh(geometry, new MeshBasicMaterial())
  // the last 1000 belong to nobody
  merged.userData.ranges = [
    [0, 12_000, 'house'],
    [12_000, 14_000, 'barn'],
  ]
  const group = new Group().add(merged)
  expect(drawDecorByItem({ group } as unknown as MapWorld)).toBe(3)
  const pieces = (group.children as Mesh[]).filter(({ visible }) => visible)
  expect(
    pieces.map(({ geometry: { drawRange, boundingSphere } }) => [drawRange, boundingSphere!.center.x]),
  ).toEqual([
    [{ start: 0, count: 36_000 }, 0],
    [{ start: 36_000, count: 6000 }, 100],
    [{ start: 42_000, count: 3000 }, 100],
  ])
})
