// Marks that lie on a body. A decal is cut from the skin that it covers and hangs on the same bones, so it
// follows every motion, and channels and amputations cut it like the skin.
import {
  BufferAttribute,
  type BufferGeometry,
  type Group,
  type Material,
  Matrix4,
  SkinnedMesh,
  Vector3,
} from 'three'
import { BONES } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { assembleGeometry, cornerOf, triangleTable } from '../cutting/cutting'
import { Facet, Offcuts, Polygon, type VertexLayout, vertexLayout } from '../cutting/polygon'
import { weightUnit } from '../cutting/posed'
import { boundAsBody } from '../cutting/skin'
import type { AttachedData, HoleDamage } from '../types'

/** Ranges along tangent, bitangent and normal, in metres from the centre. */
type Range = readonly [min: number, max: number]
export type DecalBox = readonly [across: Range, along: Range, deep: Range]

/** The skin faces the mark at least this much. */
export const MIN_FACING = 0.15

const TRUNK = /^(head|spine|breast|hips)/
const TRUNK_AND_THIGHS = /^(head|spine|breast|hips|thigh)/

/** What a mark on one bone may run onto: along the trunk, or along the limb, never from the arm to the ribs. */
export function decalBones({ skeleton: { bones } }: Character, bone: number): Set<number> {
  const start = bones[bone]!
  if (TRUNK.test(start.name))
    return new Set(bones.flatMap(({ name }, i) => (TRUNK_AND_THIGHS.test(name) ? [i] : [])))
  const covered = new Set<number>()
  start.traverse(child => {
    const i = bones.indexOf(child as typeof start)
    if (i >= 0) covered.add(i)
  })
  const parent = bones.indexOf(start.parent as typeof start)
  if (parent >= 0 && !start.name.startsWith('upperarm')) covered.add(parent)
  return covered
}

const _t = new Vector3()
const _b = new Vector3()
const _n = new Vector3()
const _skin = new Matrix4()
const _rest = new Polygon()
/** Where the corners of one triangle lie in the decal: the three along its first axis, its second, its third. */
const _at = new Float64Array(9)
const _frames = new Float64Array(BONES.length * 12)

/**
 * Lays a material on the posed skin inside a box; null where there is no skin that faces it. Centre, normal and
 * tangent are in the frame of the body's mesh, the tangent across the normal.
 */
export function projectDecal(
  { mesh, skeleton }: Character,
  centre: Vector3,
  normal: Vector3,
  tangent: Vector3,
  box: DecalBox,
  material: Material,
  source: BufferGeometry = mesh.geometry,
  bones: Set<number> | null = null,
  minFacing = MIN_FACING,
): SkinnedMesh | null {
  _n.copy(normal).normalize()
  _t.copy(tangent)
  _b.crossVectors(_n, _t)
  placeFrames(mesh, centre)
  const limits = Float64Array.from(box.flat())
  const layout = decalLayout(source)
  const facet = new Facet(layout)
  const offcuts = new Offcuts()
  const { index } = triangleTable(source)
  const unit = weightUnit(source)
  for (const e of nearTriangles(source, limits, bones)) {
    for (let k = 0; k < 3; k++) placeCorner(layout, cornerOf(index, e, k), k, unit)
    if (facing() < minFacing || !clipToBox(limits)) continue
    facet.load(cornerOf(index, e, 0), cornerOf(index, e, 1), cornerOf(index, e, 2))
    mapPicture(facet, limits)
    facet.fan(_rest)
    offcuts.add(facet)
  }
  const { records } = offcuts
  if (!records.length) return null
  const geometry = assembleGeometry(layout, [records])
  const decal = boundAsBody(new SkinnedMesh(geometry, material))
  decal.name = material.name
  decal.bind(skeleton, mesh.bindMatrix)
  decal.frustumCulled = false
  decal.receiveShadow = true
  return decal
}

/** A decal's vertices are the skin's; its own texture coordinates are written over the ones that are read. */
function decalLayout({ attributes }: BufferGeometry): VertexLayout {
  const { position, normal, uv, skinIndex, skinWeight } = attributes
  const own = uv ?? new BufferAttribute(position!.array, 2)
  const kept = {
    position: position!,
    normal: normal!,
    uv: own,
    skinIndex: skinIndex!,
    skinWeight: skinWeight!,
  }
  return vertexLayout({ attributes: uv ? { ...kept, srcUv: uv } : kept })
}

/** Three rows of four for each bone: they take a point of bind space to its place in the decal. */
function placeFrames({ skeleton, bindMatrix, bindMatrixInverse }: SkinnedMesh, centre: Vector3): void {
  const { bones, boneInverses } = skeleton
  for (let i = 0; i < bones.length; i++) {
    _skin.multiplyMatrices(bindMatrixInverse, bones[i]!.matrixWorld)
    _skin.multiply(boneInverses[i]!).multiply(bindMatrix)
    placeRow(i * 12, _t, centre)
    placeRow(i * 12 + 4, _b, centre)
    placeRow(i * 12 + 8, _n, centre)
  }
}

function placeRow(row: number, axis: Vector3, centre: Vector3): void {
  const m = _skin.elements
  for (let k = 0; k < 4; k++)
    _frames[row + k] = axis.x * m[k * 4]! + axis.y * m[k * 4 + 1]! + axis.z * m[k * 4 + 2]!
  _frames[row + 3]! -= axis.dot(centre)
}

const along = (row: number, x: number, y: number, z: number): number =>
  _frames[row]! * x + _frames[row + 1]! * y + _frames[row + 2]! * z + _frames[row + 3]!

/** A triangle lies at most this far from where its main bone alone would put it: at a joint, and elsewhere. */
const BLEND = 0.06
const ALONE = 0.005

/** The triangles that the box may touch, found without posing any. */
function nearTriangles(source: BufferGeometry, limits: Float64Array, on: Set<number> | null): number[] {
  const { count, spheres, bones, hangs } = triangleTable(source)
  let wanted = on ? 0 : -1
  for (const bone of on ?? []) wanted |= 1 << bone
  const near: number[] = []
  for (let e = 0; e < count; e++) {
    const bone = bones[e]!
    if (!((wanted >> bone) & 1)) continue
    const slack = spheres[e * 4 + 3]! + (hangs[e]! & (hangs[e]! - 1) ? BLEND : ALONE)
    let axis = 0
    for (; axis < 3; axis++) {
      const place = along(bone * 12 + axis * 4, spheres[e * 4]!, spheres[e * 4 + 1]!, spheres[e * 4 + 2]!)
      if (place < limits[axis * 2]! - slack || place > limits[axis * 2 + 1]! + slack) break
    }
    if (axis === 3) near.push(e)
  }
  return near
}

/** Poses a vertex, as corner `k` of `_at`. */
function placeCorner({ by }: VertexLayout, vertex: number, k: number, unit: number): void {
  const p = by.position!.array
  const indices = by.skinIndex!.array
  const weights = by.skinWeight!.array
  const x = p[vertex * 3]!
  const y = p[vertex * 3 + 1]!
  const z = p[vertex * 3 + 2]!
  _at[k] = _at[3 + k] = _at[6 + k] = 0
  for (let i = vertex * 4; i < vertex * 4 + 4; i++) {
    const weight = weights[i]! * unit
    if (weight <= 0) continue
    const frame = indices[i]! * 12
    _at[k]! += weight * along(frame, x, y, z)
    _at[3 + k]! += weight * along(frame + 4, x, y, z)
    _at[6 + k]! += weight * along(frame + 8, x, y, z)
  }
}

/** How much the triangle faces along the decal's third axis; −1 without an area. */
function facing(): number {
  const ax = _at[1]! - _at[0]!
  const ay = _at[4]! - _at[3]!
  const az = _at[7]! - _at[6]!
  const bx = _at[2]! - _at[0]!
  const by = _at[5]! - _at[3]!
  const bz = _at[8]! - _at[6]!
  const nx = ay * bz - az * by
  const ny = az * bx - ax * bz
  const nz = ax * by - ay * bx
  const length = Math.sqrt(nx * nx + ny * ny + nz * nz)
  return length > 1e-12 ? nz / length : -1
}

/** Leaves in `_rest` what lies of the triangle inside the box; false when nothing does. */
function clipToBox(limits: Float64Array): boolean {
  _rest.set()
  for (let axis = 0; axis < 3; axis++) {
    const a = _at[axis * 3]!
    const b = _at[axis * 3 + 1]!
    const c = _at[axis * 3 + 2]!
    const min = limits[axis * 2]!
    const max = limits[axis * 2 + 1]!
    if ((a > max || b > max || c > max) && !_rest.splitPolygon(a - max, b - a, c - a)) return false
    if ((a < min || b < min || c < min) && !_rest.splitPolygon(min - a, a - b, a - c)) return false
  }
  return true
}

/** The picture spans the box. */
function mapPicture({ corners, layout }: Facet, limits: Float64Array): void {
  for (let axis = 0; axis < 2; axis++) {
    const min = limits[axis * 2]!
    const width = limits[axis * 2 + 1]! - min
    for (let k = 0; k < 3; k++)
      corners[k * layout.stride + layout.by.uv!.off + axis] = (_at[axis * 3 + k]! - min) / width
  }
}

// --------------------------------------------------------------------------------- meshes on the body

/** Cuts what lies on a body as the body is cut now. */
export function recutAttached(
  damage: HoleDamage | null,
  mesh: SkinnedMesh,
  changed = damage?.changed,
  dropped = damage?.dropped,
): void {
  const data: AttachedData = mesh.userData
  data.src ??= mesh.geometry
  data.cutCache ??= []
  const cut = damage?.cut(data.src, data.cutCache, damage.prisms, changed, dropped)
  if (cut) showAttached(mesh, cut)
}

/** Another geometry for a mesh on the body; the last one is freed unless later cuts start from it. */
export function showAttached(mesh: SkinnedMesh, geometry: BufferGeometry): void {
  const old = mesh.geometry
  mesh.geometry = geometry
  if (old !== geometry && old !== (mesh.userData as AttachedData).src) old.dispose()
}

export function dropMark(group: Group, mesh: SkinnedMesh): void {
  const { src } = mesh.userData as AttachedData
  group.remove(mesh)
  if (src !== mesh.geometry) src?.dispose()
  mesh.geometry.dispose()
}
