// Marks that lie on a body. A decal is cut from the skin that it covers and hangs on the same bones, so it
// follows every motion, and channels and amputations cut it like the skin.
import {
  BufferAttribute,
  BufferGeometry,
  type Group,
  type Material,
  Matrix4,
  SkinnedMesh,
  Vector3,
} from 'three'
import type { Character } from '../characters/types'
import { triangleTable } from './cutting'
import { smallArray } from './room'
import { addShare, type SkinShare, strongest } from './skin-shares'
import type { AttachedData, HoleDamage } from './types'

/** Ranges along tangent, bitangent and normal, in metres from the centre. */
type Range = readonly [min: number, max: number]
export type DecalBox = readonly [across: Range, along: Range, deep: Range]

/** A corner of a clipped triangle: place in the decal, and share of each of the triangle's corners. */
type Corner = [x: number, y: number, z: number, a: number, b: number, c: number]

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
const _p = new Vector3()
const _skin = new Matrix4()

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
  const frames = decalFrames(mesh, centre)
  const near = nearTriangles(source, frames, box, bones)
  const { skinIndex, skinWeight } = source.attributes
  const place = (vertex: number, ...shares: [number, number, number]): Corner => {
    _p.fromBufferAttribute(source.attributes.position!, vertex)
    const corner: Corner = [0, 0, 0, ...shares]
    for (let e = 0; e < 4; e++) {
      const w = skinWeight!.getComponent(vertex, e)
      if (w <= 0) continue
      const m = skinIndex!.getComponent(vertex, e) * 12
      for (let axis = 0; axis < 3; axis++) corner[axis]! += w * along(frames, m + axis * 4, _p.x, _p.y, _p.z)
    }
    return corner
  }
  const cut = new DecalGeometry(source, box)
  const { index } = triangleTable(source)
  for (const e of near) {
    const [a, b, c] = index
      ? [index[e * 3]!, index[e * 3 + 1]!, index[e * 3 + 2]!]
      : [e * 3, e * 3 + 1, e * 3 + 2]
    const triangle = [place(a, 1, 0, 0), place(b, 0, 1, 0), place(c, 0, 0, 1)]
    if (misses(triangle, box) || facing(triangle) < minFacing) continue
    const polygon = triangle.every(corner => holds(box, corner)) ? triangle : clip(triangle, box)
    if (polygon.length >= 3) cut.add(polygon, a, b, c)
  }
  const geometry = cut.build()
  if (!geometry) return null
  const decal = new SkinnedMesh(geometry, material)
  decal.name = material.name
  decal.bind(skeleton, mesh.bindMatrix)
  decal.frustumCulled = false
  decal.receiveShadow = true
  return decal
}

/** Three rows of four for each bone: they take a point of bind space to its place in the decal. */
function decalFrames(mesh: SkinnedMesh, centre: Vector3): Float64Array {
  const { skeleton, bindMatrix, bindMatrixInverse } = mesh
  const frames = new Float64Array(skeleton.bones.length * 12)
  let at = 0
  for (let i = 0; i < skeleton.bones.length; i++) {
    _skin.multiplyMatrices(bindMatrixInverse, skeleton.bones[i]!.matrixWorld)
    const m = _skin.multiply(skeleton.boneInverses[i]!).multiply(bindMatrix).elements
    for (const { x, y, z } of [_t, _b, _n]) {
      for (let k = 0; k < 16; k += 4) frames[at++] = x * m[k]! + y * m[k + 1]! + z * m[k + 2]!
      frames[at - 1]! -= x * centre.x + y * centre.y + z * centre.z
    }
  }
  return frames
}

const along = (frames: Float64Array, row: number, x: number, y: number, z: number): number =>
  frames[row]! * x + frames[row + 1]! * y + frames[row + 2]! * z + frames[row + 3]!

/** A triangle lies at most this far from where its main bone alone would put it: at a joint, and elsewhere. */
const BLEND = 0.06
const ALONE = 0.005

/** The triangles that the box may touch, found without posing any. */
function nearTriangles(
  source: BufferGeometry,
  frames: Float64Array,
  box: DecalBox,
  on: Set<number> | null,
): number[] {
  const { count, spheres, bones, hangs } = triangleTable(source)
  const near: number[] = []
  for (let e = 0; e < count; e++) {
    const bone = bones[e]!
    if (on && !on.has(bone)) continue
    const x = spheres[e * 4]!
    const y = spheres[e * 4 + 1]!
    const z = spheres[e * 4 + 2]!
    const slack = spheres[e * 4 + 3]! + (hangs[e]! & (hangs[e]! - 1) ? BLEND : ALONE)
    let touches = true
    for (let axis = 0; axis < 3 && touches; axis++) {
      const place = along(frames, Math.max(0, bone) * 12 + axis * 4, x, y, z)
      touches = place > box[axis]![0] - slack && place < box[axis]![1] + slack
    }
    if (touches) near.push(e)
  }
  return near
}

const holds = ([[x0, x1], [y0, y1], [z0, z1]]: DecalBox, [x, y, z]: Corner): boolean =>
  x >= x0 && x <= x1 && y >= y0 && y <= y1 && z >= z0 && z <= z1

function misses([a, b, c]: Corner[], box: DecalBox): boolean {
  for (let axis = 0; axis < 3; axis++) {
    const [min, max] = box[axis]!
    const [x, y, z] = [a![axis]!, b![axis]!, c![axis]!]
    if ((x > max && y > max && z > max) || (x < min && y < min && z < min)) return true
  }
  return false
}

/** How much a triangle faces along the decal's third axis; −1 without an area. */
function facing([a, b, c]: Corner[]): number {
  const [ax, ay, az] = [b![0] - a![0], b![1] - a![1], b![2] - a![2]]
  const [bx, by, bz] = [c![0] - a![0], c![1] - a![1], c![2] - a![2]]
  const nz = ax * by - ay * bx
  const length = Math.hypot(ay * bz - az * by, az * bx - ax * bz, nz)
  return length > 1e-12 ? nz / length : -1
}

function clip(polygon: Corner[], box: DecalBox): Corner[] {
  for (const [axis, [min, max]] of box.entries()) {
    polygon = clipHalf(polygon, axis, max, 1)
    if (polygon.length < 3) return polygon
    polygon = clipHalf(polygon, axis, min, -1)
    if (polygon.length < 3) return polygon
  }
  return polygon
}

/** What lies at most `sign`·`limit` along `sign`·`axis`. */
function clipHalf(polygon: Corner[], axis: number, limit: number, sign: 1 | -1): Corner[] {
  const kept: Corner[] = []
  for (const [i, from] of polygon.entries()) {
    const to = polygon[(i + 1) % polygon.length]!
    const [over, next] = [sign * (from[axis]! - limit), sign * (to[axis]! - limit)]
    if (over <= 0) kept.push(from)
    if (over <= 0 === next <= 0) continue
    const f = over / (over - next)
    kept.push(from.map((x, n) => x + (to[n]! - x) * f) as Corner)
  }
  return kept
}

/** Where the vertices of one decal are written, with room for more of the same. */
const _sheet = {
  position: new Float32Array(0),
  normal: new Float32Array(0),
  uv: new Float32Array(0),
  skinWeight: new Float32Array(0),
  srcUv: new Float32Array(0),
  skinIndex: new Uint16Array(0),
}
const SIZES = { position: 3, normal: 3, uv: 2, skinWeight: 4, srcUv: 2, skinIndex: 4 }
const NAMES = Object.keys(SIZES) as (keyof typeof SIZES)[]

/** Collects clipped triangles with everything that the skin knows of them. One at a time. */
class DecalGeometry {
  private n = 0

  constructor(
    private readonly source: BufferGeometry,
    private readonly box: DecalBox,
  ) {}

  add(polygon: Corner[], a: number, b: number, c: number): void {
    for (let i = 1; i < polygon.length - 1; i++)
      for (const corner of [polygon[0]!, polygon[i]!, polygon[i + 1]!]) this.vertex(corner, a, b, c)
  }

  private vertex([x, y, , f, g, h]: Corner, a: number, b: number, c: number): void {
    if (this.n * 3 === _sheet.position.length) enlarge()
    const { position, normal, uv, skinIndex, skinWeight } = this.source.attributes
    const at = this.n++
    const [[left, right], [top, bottom]] = this.box
    _sheet.uv[at * 2] = (x - left) / (right - left)
    _sheet.uv[at * 2 + 1] = (y - top) / (bottom - top)

    // Most corners are the skin's own.
    const own = f === 1 ? a : g === 1 ? b : h === 1 ? c : -1
    if (own >= 0) {
      for (let e = 0; e < 3; e++) {
        _sheet.position[at * 3 + e] = position!.getComponent(own, e)
        _sheet.normal[at * 3 + e] = normal!.getComponent(own, e)
      }
      if (uv) for (let e = 0; e < 2; e++) _sheet.srcUv[at * 2 + e] = uv.getComponent(own, e)
      for (let e = 0; e < 4; e++) {
        _sheet.skinIndex[at * 4 + e] = skinIndex!.getComponent(own, e)
        _sheet.skinWeight[at * 4 + e] = skinWeight!.getComponent(own, e)
      }
      return
    }
    const mix = (attribute: typeof position, axis: number) =>
      f * attribute!.getComponent(a, axis) +
      g * attribute!.getComponent(b, axis) +
      h * attribute!.getComponent(c, axis)
    for (let axis = 0; axis < 3; axis++) _sheet.position[at * 3 + axis] = mix(position, axis)
    _p.set(mix(normal, 0), mix(normal, 1), mix(normal, 2))
      .normalize()
      .toArray(_sheet.normal, at * 3)
    if (uv) for (let axis = 0; axis < 2; axis++) _sheet.srcUv[at * 2 + axis] = mix(uv, axis)
    const shares: SkinShare[] = []
    for (let e = 0; e < 4; e++) {
      addShare(shares, skinIndex!.getComponent(a, e), f * skinWeight!.getComponent(a, e))
      addShare(shares, skinIndex!.getComponent(b, e), g * skinWeight!.getComponent(b, e))
      addShare(shares, skinIndex!.getComponent(c, e), h * skinWeight!.getComponent(c, e))
    }
    for (const [e, [bone, weight]] of strongest(shares).entries()) {
      _sheet.skinIndex[at * 4 + e] = bone
      _sheet.skinWeight[at * 4 + e] = weight
    }
  }

  build(): BufferGeometry | null {
    if (!this.n) return null
    const geometry = new BufferGeometry()
    for (const name of NAMES) {
      if (name === 'srcUv' && !this.source.attributes.uv) continue
      const size = SIZES[name]
      const values = smallArray(_sheet[name].constructor as typeof Float32Array, this.n * size)
      values.set(_sheet[name].subarray(0, this.n * size))
      geometry.setAttribute(name, new BufferAttribute(values, size))
    }
    return geometry
  }
}

function enlarge(): void {
  const vertices = Math.max(2048, (_sheet.position.length / 3) * 2)
  const larger = <A extends Float32Array | Uint16Array>(old: A, size: number): A => {
    const array = new (old.constructor as new (n: number) => A)(vertices * size)
    array.set(old)
    return array
  }
  for (const name of NAMES) Object.assign(_sheet, { [name]: larger(_sheet[name], SIZES[name]) })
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
