/*
 * Checks the blockout shapes by measuring the geometry they produce. A test draws into a fresh
 * BatchBuilder, then either reads the raw positions from the buffer of one material kind or
 * flushes the batch into meshes and measures those with boxes and rays. Trees and bushes come from
 * a cache that lasts for the whole run, so they are compared by identity.
 */
import { Box3, DoubleSide, type Mesh, MeshBasicMaterial, Raycaster, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { BatchBuilder } from './batch'
import { addRock, bushGeometry, treeGeometry } from './figures'
import { sketchFigure } from './figures-people'
import { addFurniture, addProp } from './figures-props'

test('a tree is made once, and no bush of its name is mistaken for it', () => {
  expect(treeGeometry('pin')).toBe(treeGeometry('pin'))
  expect(bushGeometry('pin')).not.toBe(treeGeometry('pin'))
  const unknown = treeGeometry('baobab')
  unknown.computeBoundingBox()
  // 0.62 of the 11 metres of an épinette, and the crown above it
  expect(unknown.boundingBox!.max.y).toBeGreaterThan(9)
})

test('every corner of a stone is shared: no gap opens between its faces', () => {
  for (const seed of ['v0', 'v1', 'v2']) {
    const batch = new BatchBuilder()
    expect(addRock(batch, 'rocher', seed)).toBe(0.9)
    const { positions } = batch.buf.get('ballast')!
    // Positions come as x, y, z in a row without sharing, so a corner appears once for each
    // triangle that uses it. Rounding to 1e-4 merges the copies.
    const corners = new Set<string>()
    for (let i = 0; i < positions.length; i += 3) {
      corners.add(
        positions
          .slice(i, i + 3)
          .map(v => Math.round(v * 1e4))
          .join(),
      )
    }
    // A dodecahedron has 20 corners; copies that had drifted apart would raise the count.
    expect(corners.size).toBe(20)
  }
})

test('a boulder is no narrower at the ground than above it, or it hovers', () => {
  for (const seed of ['v0', 'v1', 'v2']) {
    const batch = new BatchBuilder()
    addRock(batch, 'gros rocher', seed)
    const group = batch.flush()
    for (const mesh of group.children as Mesh[]) mesh.material = new MeshBasicMaterial({ side: DoubleSide })
    for (let angle = 0; angle < 6; angle++) {
      const out = new Vector3(Math.cos(angle), 0, Math.sin(angle))
      const radius = (y: number) => {
        const from = out.clone().multiplyScalar(9).setY(y)
        // The ray starts 9 out and runs back to the axis, so 9 less the distance to the first hit
        // is the radius on that side.
        return 9 - new Raycaster(from, out.clone().negate()).intersectObject(group)[0].distance
      }
      expect(radius(0.15) / radius(0.9), `${seed} ${angle}`).toBeGreaterThan(0.85)
    }
  }
})

test('the draws of a rock come from its text', () => {
  const draw = (seed: string) => {
    const batch = new BatchBuilder()
    addRock(batch, 'pierres', seed)
    return batch.buf.get('ballast')!.positions
  }
  expect(draw('v1')).toEqual(draw('v1'))
  expect(draw('v1')).not.toEqual(draw('v2'))
})

test('a prowler leans forward from the hips, over legs that stand', () => {
  const size = (kind: string) => new Box3().setFromObject(sketchFigure('monster', kind, 'v0'))
  const [prowler, boss] = [size('rôdeur'), size('boss')]
  expect(prowler.max.y).toBeLessThan(1.6)
  expect(prowler.min.z).toBeLessThan(-0.6)
  expect(prowler.max.z).toBeLessThan(0.3)
  expect(boss.max.y).toBeGreaterThan(2.2)
  expect(boss.min.y).toBeCloseTo(0)
})

test('48 books, each to be seen', () => {
  const batch = new BatchBuilder()
  expect(addFurniture(batch, 'bibliothèque')).toEqual({ w: 1, d: 0.35, h: 2 })
  const group = batch.flush()
  const books = group.children.find(({ name }) => name === 'batch:vc') as Mesh
  // A box is 12 triangles of 3 corners each, 36 positions where none are shared.
  expect(books.geometry.attributes.position.count / 36).toBe(48)
  const [front, shelf] = [books, group.children[0]].map(mesh => new Box3().setFromObject(mesh).min.z)
  // Forward is −z, so the smaller value is nearer the viewer.
  expect(front).toBeLessThan(shelf)
})

// Plain objects inherit a property named 'constructor', so a lookup in one would find something
// where the Map finds nothing.
test.each(['constructor', 'tonneau'])('a %s is drawn as a crate, or as a cube indoors', kind => {
  expect(addProp(new BatchBuilder(), kind)).toEqual({ r: 0.5 })
  expect(addFurniture(new BatchBuilder(), kind)).toEqual({ w: 0.7, d: 0.7, h: 0.7 })
  expect(addFurniture(new BatchBuilder(), 'chaise')).toBeUndefined()
})
