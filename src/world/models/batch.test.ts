/*
 * Draws small shapes into a BatchBuilder and reads back its raw buffers or the meshes that flush
 * makes of them. The checks cover positions, texture coordinates, the ranges that lead from a
 * triangle to its item, and the shared materials. Flushing empties the builder, so a test draws
 * everything first and takes the meshes once.
 */
import {
  BoxGeometry,
  BufferGeometry,
  Float32BufferAttribute,
  Group,
  InstancedMesh,
  type Mesh,
  type MeshLambertMaterial,
  Vector3,
} from 'three'
import { expect, test } from 'vitest'
import { BatchBuilder, materialForKind, pickItemId } from './batch'
import { doorLeaf } from './door-leaf'

/** One triangle from its corners. */
function triangle(...corners: number[]): BufferGeometry {
  return new BufferGeometry().setAttribute('position', new Float32BufferAttribute(corners, 3))
}

/**
 * Meshes come in the order in which their kinds were first used.
 */
const meshes = (batch: BatchBuilder) => batch.flush('decor').children as Mesh[]

test('an indexed geometry adds what its unfolded copy adds, and stays indexed', () => {
  const box = new BoxGeometry(2, 1, 3)
  const a = new BatchBuilder().geo(box, '#804020', 'stone', { jitter: 0 })
  const b = new BatchBuilder().geo(box.toNonIndexed(), '#804020', 'stone', { jitter: 0 })
  expect(a.buf).toEqual(b.buf)
  expect(box.index).not.toBeNull()
})

test('triangles are credited to the item that is being built, kind by kind', () => {
  const batch = new BatchBuilder()
  batch.box(1, 1, 1, 0, 0, 0)
  batch.id = 'a'
  batch.box(1, 1, 1, 0, 0, 0).box(1, 1, 1, 0, 0, 0, '#fff', 'stone').box(1, 1, 1, 0, 0, 0)
  batch.id = 'b'
  batch.box(1, 1, 1, 0, 0, 0)
  const [plain, stone] = meshes(batch)
  expect([plain.name, stone.name]).toEqual(['decor:vc', 'decor:stone'])
  // A box has 12 triangles. The first was drawn without an id and gets no range; the two plain
  // boxes of 'a' join into 12 to 36, since the stone one between them went to another buffer. Ends
  // are exclusive, so face 48 belongs to nobody.
  expect(plain.userData.ranges).toEqual([
    [12, 36, 'a'],
    [36, 48, 'b'],
  ])
  expect([11, 12, 35, 36, 48].map(faceIndex => pickItemId({ object: plain, faceIndex }))).toEqual([
    null,
    'a',
    'a',
    'b',
    null,
  ])
  const house = new Group().add(plain)
  house.userData.itemId = 'house'
  // Face 0 lies in no range, so the search climbs the parents to the house.
  expect(pickItemId({ object: plain, faceIndex: 0 })).toBe('house')
  expect(batch.flush().children).toEqual([])
})

test('an instance answers for its own item only', () => {
  const trees = new InstancedMesh(new BoxGeometry(), undefined, 2)
  trees.userData = { ids: ['t1', null], itemId: 'forest' }
  // An instance whose id is null gives null and doesn't fall back on 'forest'.
  expect([0, 1].map(instanceId => pickItemId({ object: trees, instanceId }))).toEqual(['t1', null])
})

test('shapes stand on their point, in nested frames that a failure does not leave open', () => {
  const batch = new BatchBuilder()
  batch.frame(10, 1, 0, Math.PI / 2, () => batch.box(2, 4, 1, 3, 0, 0), 2)
  const broken = () => {
    throw new Error('meuble sans pieds')
  }
  expect(() => batch.frame(1, 1, 1, 0, broken)).toThrow('meuble')
  expect(batch.stack).toHaveLength(1)
  const [mesh] = meshes(batch)
  mesh.geometry.computeBoundingBox()
  const { min, max } = mesh.geometry.boundingBox!
  // Scaled by 2, the box spans x 4 to 8 and y 0 to 8. The quarter turn takes x to −z, giving z −8
  // to −4, and the move adds 10 to x and 1 to y.
  expect(min.toArray().map(Math.round)).toEqual([9, 1, -8])
  expect(max.toArray().map(Math.round)).toEqual([11, 9, -4])
})

// An upright beam needs another helper axis: crossed with the vertical, it would have no width.
test.each([
  ['slanted', new Vector3(1, 0, 0), new Vector3(4, 4, 0)],
  ['upright', new Vector3(0, 0, 0), new Vector3(0, 3, 0)],
])('a %s beam runs from end to end', (_, a, b) => {
  const batch = new BatchBuilder().beam(a, b, 0.2, 0.2, '#fff')
  const { geometry } = meshes(batch)[0]
  geometry.computeBoundingSphere()
  expect(geometry.boundingSphere!.center.distanceTo(a.clone().lerp(b, 0.5))).toBeLessThan(1e-5)
  expect(geometry.boundingSphere!.radius).toBeCloseTo(Math.hypot(a.distanceTo(b) / 2, 0.1, 0.1))
})

test('a beam without length adds nothing and takes no draw', () => {
  const a = new BatchBuilder().beam(new Vector3(1, 1, 1), new Vector3(1, 1, 1), 1, 1)
  expect(a.buf.size).toBe(0)
  // An extra random draw would show as a different tint on the box that follows.
  expect(a.box(1, 1, 1, 0, 0, 0).buf).toEqual(new BatchBuilder().box(1, 1, 1, 0, 0, 0).buf)
})

// On a tie, the view from above wins over the sides, and the one along x over the one along z.
// Coordinates are metres divided by 2.5, the repeat of 'vc', so 5 becomes 2.
test.each([
  ['as much up as sideways', [0, 0, 0, 0, 0, 5, -5, 5, 0], [0, 0, 0, 2, -2, 0]],
  ['as much along x as along z', [0, 0, 0, 5, 0, -5, 0, 5, 0], [0, 0, -2, 0, 0, 2]],
  ['facing z', [0, 0, 0, 5, 0, 0, 0, 5, 0], [0, 0, 2, 0, 0, 2]],
])('a face that looks %s is mapped from there', (_, corners, uv) => {
  const [mesh] = meshes(new BatchBuilder().geo(triangle(...corners)))
  expect(Array.from(mesh.geometry.attributes.uv.array).map(x => x + 0)).toEqual(uv)
})

test('the grain of a door runs up', () => {
  const batch = new BatchBuilder()
  doorLeaf(batch, 'porte', 1, 2, '#fff', 'wood', false)
  const [{ geometry }] = meshes(batch)
  const { position, normal, uv } = geometry.attributes
  // The first 36 corners are the twelve triangles of one box; its two faces across z have 12
  // corners between them.
  const leaf = Array.from({ length: 36 }, (_, i) => i).filter(i => Math.abs(normal.getZ(i)) > 0.9)
  expect(leaf).toHaveLength(12)
  for (const i of leaf) {
    // A tile of 'wood' is one metre, so the coordinates equal the positions, with the two axes
    // swapped.
    expect(uv.getX(i)).toBeCloseTo(position.getY(i))
    expect(uv.getY(i)).toBeCloseTo(position.getX(i))
  }
})

test('each kind has one material; bumps belong to the plain tiles alone', () => {
  const stone = materialForKind('stone') as MeshLambertMaterial
  const decal = materialForKind('decal-stone') as MeshLambertMaterial
  expect(materialForKind('stone')).toBe(stone)
  // The bump map is a clone with its own filters, but it shares the image of the colour map.
  expect([stone.flatShading, stone.bumpScale, stone.bumpMap?.image]).toEqual([true, 3, stone.map?.image])
  expect([decal.flatShading, decal.bumpMap, decal.map]).toEqual([false, null, stone.map])
  expect(materialForKind('water').userData.scroll).not.toBe(
    (materialForKind('tile') as MeshLambertMaterial).map,
  )
})
