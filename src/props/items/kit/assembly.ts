// From parts to an item: each triangle takes the atlas region of the way it faces, the parts become one mesh,
// and the mesh is laid on the ground. Builders model an item as the showcase shows it, its front towards +z.

import {
  Box3,
  type BufferGeometry,
  Euler,
  Float32BufferAttribute,
  Group,
  type Material,
  Matrix4,
  Mesh,
  Quaternion,
  Vector3,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { DEGREES } from '../../../shared/maths'
import type { Point } from '../../../shared/shapes'
import type { Deformer, Facing, InventoryItemModel, ItemPart, RegionMap, Triple } from '../types'
import type { ItemAtlas } from './atlas'
import { deformPositions } from './geometry'

const REST_POSES = {
  /** Lying face up. */
  plat: new Matrix4().makeRotationX(-Math.PI / 2),
  debout: new Matrix4(),
}

/** A flat part still needs a size to be divided by. */
const LEAST_SIZE = new Vector3().setScalar(1e-6)

/** Where a corner lies in its region, from its place in the part's box (0 to 1 on each axis). */
const PROJECTIONS: Record<Facing, (p: Vector3, murs: boolean) => Point> = {
  R: p => [p.x, 1 - p.y],
  L: p => [1 - p.x, 1 - p.y],
  top: (p, murs) => (murs ? [1 - p.x, 1 - p.z] : [p.x, p.z]),
  bot: (p, murs) => [p.x, murs ? 1 - p.z : p.z],
  front: (p, murs) => (murs ? [p.y, 1 - p.z] : [p.z, 1 - p.y]),
  back: (p, murs) => (murs ? [1 - p.y, 1 - p.z] : [1 - p.z, 1 - p.y]),
}

type Entry = readonly [parts: ItemPart[], atlas: ItemAtlas, material?: Material, name?: string]

interface Pose {
  repos?: keyof typeof REST_POSES | Matrix4
  /** The showcase's view of the build frame, in degrees about x, y and z. */
  vue?: Triple
}

export function itemPart(
  geometry: BufferGeometry,
  reg: RegionMap | string,
  proj: ItemPart['proj'] = null,
): ItemPart {
  const geo = geometry.index ? geometry.toNonIndexed() : geometry
  for (const name of Object.keys(geo.attributes)) if (name !== 'position') geo.deleteAttribute(name)
  geo.setAttribute('uv', new Float32BufferAttribute(geo.attributes.position.count * 2, 2))
  geo.clearGroups()
  return { geo, reg: typeof reg === 'string' ? { side: reg } : reg, proj }
}

/** The angle about z comes first: most parts only turn in the plane that they lie in. */
export function partMatrix(rz: number, x: number, y: number, z = 0, rx = 0, ry = 0): Matrix4 {
  return new Matrix4().makeRotationFromEuler(new Euler(rx, ry, rz)).setPosition(x, y, z)
}

/** Moves parts once they are textured; a later call applies after an earlier one. */
export function transformParts(parts: ItemPart[], matrix: Matrix4): ItemPart[] {
  for (const part of parts) part.M = part.M ? part.M.premultiply(matrix) : matrix.clone()
  return parts
}

export function deformParts(parts: ItemPart[], deformer: Deformer): ItemPart[] {
  for (const part of parts) part.D = [...(part.D ?? []), deformer]
  return parts
}

export function assembleItem(
  name: string,
  entries: readonly Entry[],
  { repos = 'plat', vue = [0, 0, 0] }: Pose = {},
): InventoryItemModel {
  const rest = typeof repos === 'string' ? REST_POSES[repos] : repos
  const meshes = entries.map(([parts, atlas, material, meshName], k) =>
    mergeParts(parts, atlas, material ?? atlas.material(), meshName ?? (k ? `${name} ${k}` : name)),
  )
  const bounds = new Box3()
  for (const { geometry } of meshes) {
    geometry.applyMatrix4(rest).computeBoundingBox()
    bounds.union(geometry.boundingBox!)
  }
  const centre = bounds.getCenter(new Vector3())
  for (const { geometry } of meshes)
    geometry.translate(-centre.x, -bounds.min.y, -centre.z).computeVertexNormals()

  const model: InventoryItemModel = new Group().add(...meshes)
  const view = new Quaternion().setFromEuler(
    new Euler(vue[0] * DEGREES, vue[1] * DEGREES, vue[2] * DEGREES, 'YXZ'),
  )
  model.name = name
  model.userData.vue = view.multiply(new Quaternion().setFromRotationMatrix(rest).invert())
  model.userData.triangles = meshes.reduce(
    (sum, mesh) => sum + mesh.geometry.attributes.position.count / 3,
    0,
  )
  return model
}

export function regionFor(reg: RegionMap, facing: Facing): string | undefined {
  const second = facing === 'bot' ? reg.top : facing === 'front' || facing === 'back' ? reg.end : undefined
  return reg[facing] || second || reg.side
}

/** Stretches each region over the part's own box. */
export function mapRegions({ geo, reg, proj }: ItemPart, atlas: ItemAtlas): void {
  const { position, uv } = geo.attributes
  geo.computeBoundingBox()
  const box = geo.boundingBox!
  const size = box.getSize(new Vector3()).max(LEAST_SIZE)
  const [p, q, s] = [new Vector3(), new Vector3(), new Vector3()]
  for (let i = 0; i < position.count; i += 3) {
    p.fromBufferAttribute(position, i)
    q.fromBufferAttribute(position, i + 1).sub(p)
    s.fromBufferAttribute(position, i + 2).sub(p)
    const facing = facingOf(q.cross(s), proj)
    const region = atlas.rect(String(regionFor(reg, facing)))
    for (let k = i; k < i + 3; k++) {
      p.fromBufferAttribute(position, k).sub(box.min).divide(size)
      uv.setXY(k, ...atlas.uv(region, ...PROJECTIONS[facing](p, reg.murs ?? false)))
    }
  }
}

function mergeParts(parts: ItemPart[], atlas: ItemAtlas, material: Material, name: string): Mesh {
  for (const part of parts) {
    mapRegions(part, atlas)
    for (const deformer of part.D ?? []) deformPositions(part.geo, deformer)
    if (part.M) part.geo.applyMatrix4(part.M)
  }
  const mesh = new Mesh(mergeGeometries(parts.map(part => part.geo)), material)
  mesh.name = name
  mesh.receiveShadow = true
  return mesh
}

function facingOf(normal: Vector3, proj: ItemPart['proj']): Facing {
  const [x, y, z] = [Math.abs(normal.x), Math.abs(normal.y), Math.abs(normal.z)]
  const axis = proj ?? (z >= y && z >= x ? 'z' : y >= x ? 'y' : 'x')
  if (axis === 'z') return normal.z >= 0 ? 'R' : 'L'
  if (axis === 'y') return normal.y >= 0 ? 'top' : 'bot'
  return normal.x >= 0 ? 'front' : 'back'
}
