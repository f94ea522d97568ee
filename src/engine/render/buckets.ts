// Fewer draws in a forest: like trees, rocks and fences of all tiles are copied into one mesh, which is drawn in their
// place. The single meshes stay where rays and reflections look for them.
import {
  InstancedBufferAttribute,
  InstancedMesh,
  type Material,
  type Object3D,
  Sphere,
  type TypedArray,
} from 'three'
import type { LodTile, MapWorld } from '../../world/types'
import type { InstanceBucket, InstanceBuckets } from '../types'

type Variant = InstanceBucket['v']

/** Triangles of a tuft. */
const BLADE = 8

/** Null when there is nothing to gather. */
export function installInstanceBuckets(world: MapWorld): InstanceBuckets | null {
  const found = gather(world)
  const grass = found.filter(isSown)
  for (const [, mesh] of grass.flatMap(({ parts }) => parts)) mesh.castShadow = false
  const all = found.filter(bucket => !grass.includes(bucket))
  if (!all.some(({ parts, v }) => parts.length > 1 || v !== 'fixe')) return null
  // a single mesh has nothing to merge with, but what it holds may stand all over the map
  const seaux = all.filter(({ n, v }) => n > 1 || v !== 'fixe')
  for (const bucket of seaux) {
    bucket.mesh = emptyMesh(bucket)
    ;(bucket.im.parent ?? world.group).add(bucket.mesh)
    for (const [, mesh] of bucket.parts) mesh.userData.seau = true
  }

  const buckets: InstanceBuckets = { actif: true, seaux, remplis: 0 }
  const tiles = world.lodTiles ?? []
  /** What each tile showed when the buckets were last filled. */
  const near = tiles.map(({ on }) => on)
  let active: boolean | null = null
  world.anims.push(() => {
    let changed = buckets.actif !== active
    active = buckets.actif
    for (let i = 0; i < tiles.length; i++) {
      if (near[i] === tiles[i].on) continue
      near[i] = tiles[i].on
      changed = true
    }
    // every frame, since a tile that switches shows its own meshes
    if (active || changed) {
      for (const { v, parts } of seaux) {
        for (const [tile, mesh] of parts) mesh.visible = !active && shows(tile, v)
      }
    }
    if (!changed) return
    for (const bucket of seaux) fill(bucket, active, !buckets.tries)
    buckets.remplis++
  })
  return buckets
}

/** Like meshes together, by everything that decides how they are drawn. */
function gather(world: MapWorld): InstanceBucket[] {
  const tileOf = new Map<InstancedMesh, [LodTile, Variant]>()
  for (const tile of world.lodTiles ?? []) {
    for (const mesh of tile.near) tileOf.set(mesh, [tile, 'près'])
    for (const mesh of tile.far) tileOf.set(mesh, [tile, 'loin'])
  }
  const buckets = new Map<string, InstanceBucket>()
  world.group.traverse(object => {
    const mesh = object as InstancedMesh
    if (!mesh.isInstancedMesh || !mesh.userData.ids || !mesh.frustumCulled) return
    const [tile, v] = tileOf.get(mesh) ?? [null, 'fixe']
    // what somebody has hidden stays hidden
    if (!tile && !mesh.visible) return
    if (mesh.matrixAutoUpdate) mesh.updateMatrix()
    const key = keyOf(mesh, v)
    let bucket = buckets.get(key)
    // its own mesh is made once it is known how many it holds
    if (!bucket) buckets.set(key, (bucket = { n: 0, im: mesh, v, parts: [], mesh }))
    bucket.n += mesh.count
    bucket.parts.push([tile, mesh])
  })
  return [...buckets.values()]
}

/**
 * Grass: thousands of blades that weigh more in a buffer than on the screen. Each tile stays a mesh that never
 * changes, is left out as a whole, and throws no shadow.
 */
function isSown({ im, v }: InstanceBucket): boolean {
  const { index, attributes } = im.geometry
  return v === 'fixe' && (index ?? attributes.position).count <= 3 * BLADE
}

function keyOf(mesh: InstancedMesh, variant: Variant): string {
  const materials = [mesh.material].flat() as Material[]
  return [
    variant,
    mesh.geometry.uuid,
    ...materials.map(({ uuid }) => uuid),
    mesh.castShadow,
    mesh.receiveShadow,
    !!mesh.instanceColor,
    mesh.customDepthMaterial?.uuid,
    mesh.customDistanceMaterial?.uuid,
    mesh.parent?.uuid,
    mesh.renderOrder,
    mesh.layers.mask,
    ...mesh.matrix.elements,
  ].join('|')
}

function emptyMesh(bucket: InstanceBucket): InstancedMesh {
  const { n, im, v } = bucket
  const mesh = likeBucket(new InstancedMesh(im.geometry, im.material, n), bucket)
  mesh.name = `seau:${v}:${im.name}`
  return mesh
}

/** Makes an empty mesh draw as the bucket's own parts do. */
export function likeBucket<M extends InstancedMesh>(mesh: M, { n, im }: InstanceBucket): M {
  mesh.count = 0
  mesh.visible = false
  mesh.castShadow = im.castShadow
  mesh.receiveShadow = im.receiveShadow
  mesh.customDepthMaterial = im.customDepthMaterial
  mesh.customDistanceMaterial = im.customDistanceMaterial
  mesh.renderOrder = im.renderOrder
  mesh.layers.mask = im.layers.mask
  if (im.instanceColor) mesh.instanceColor = new InstancedBufferAttribute(new Float32Array(n * 3), 3)
  mesh.userData.noPick = mesh.userData.noReflet = true
  freezeAt(mesh, im)
  return mesh
}

function freezeAt(object: Object3D, { matrix }: Object3D): void {
  object.matrixAutoUpdate = false
  object.matrix.copy(matrix)
  object.matrix.decompose(object.position, object.quaternion, object.scale)
  object.matrixWorldNeedsUpdate = true
}

export function shows(tile: LodTile | null, variant: Variant): boolean {
  return !tile || tile.on === (variant === 'près')
}

/** `copied`: with the instances; else each pass takes what it sees (`buckets-culling.ts`). */
function fill({ mesh, parts, v }: InstanceBucket, active: boolean, copied: boolean): void {
  let count = 0
  // From the parts' own spheres: going through every tree of a forest at each change of a tile is a hitch.
  mesh.boundingSphere ??= new Sphere()
  mesh.boundingSphere.makeEmpty()
  for (const [tile, part] of active ? parts : []) {
    if (!shows(tile, v)) continue
    if (copied) copyInto(mesh.instanceMatrix, part.instanceMatrix, count, part.count)
    if (copied && mesh.instanceColor) copyInto(mesh.instanceColor, part.instanceColor!, count, part.count)
    count += part.count
    if (!part.boundingSphere) part.computeBoundingSphere()
    mesh.boundingSphere.union(part.boundingSphere!)
  }
  mesh.visible = count > 0
  if (copied) mesh.count = count
  if (!count || !copied) return
  for (const attribute of [mesh.instanceMatrix, mesh.instanceColor]) {
    if (!attribute) continue
    attribute.clearUpdateRanges()
    attribute.addUpdateRange(0, count * attribute.itemSize)
    attribute.needsUpdate = true
  }
}

function copyInto(
  to: InstancedBufferAttribute,
  from: InstancedBufferAttribute,
  place: number,
  count: number,
): void {
  const { itemSize } = to
  ;(to.array as TypedArray).set((from.array as TypedArray).subarray(0, count * itemSize), place * itemSize)
}
