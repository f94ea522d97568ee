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
import { posedVertex, skinMatrices } from './posed'
import { addShare, type SkinShare, strongest } from './skin-shares'
import type { AttachedData, HoleDamage } from './types'

/** Ranges along tangent, bitangent and normal, in metres from the centre. */
export type DecalBox = readonly (readonly [min: number, max: number])[]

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
const _back = new Matrix4()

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
  const matrices = skinMatrices(mesh)
  const near = nearTriangles(source, matrices, centre, box)
  const place = (vertex: number, ...shares: [number, number, number]): Corner => {
    posedVertex(source, vertex, matrices, _p).sub(centre)
    return [_t.dot(_p), _b.dot(_p), _n.dot(_p), ...shares]
  }
  const cut = new DecalGeometry(source, box)
  const { index, bones: boneOf } = triangleTable(source)
  for (const e of near) {
    if (bones && !bones.has(boneOf[e]!)) continue
    const [a, b, c] = index
      ? [index[e * 3]!, index[e * 3 + 1]!, index[e * 3 + 2]!]
      : [e * 3, e * 3 + 1, e * 3 + 2]
    const triangle = [place(a, 1, 0, 0), place(b, 0, 1, 0), place(c, 0, 0, 1)]
    if (misses(triangle, box) || facing(triangle) < minFacing) continue
    const polygon = clip(triangle, box)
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

/** At a joint, a triangle lies at most this far from where its main bone alone would put it. */
const BLEND = 0.06

/** The triangles that a box round a point of the posed body may touch, found without posing any. */
function nearTriangles(
  source: BufferGeometry,
  matrices: Matrix4[],
  centre: Vector3,
  box: DecalBox,
): number[] {
  const reach = Math.hypot(...box.map(([min, max]) => (max - min) / 2)) + BLEND
  const middle = centre.clone()
  for (const [i, axis] of [_t, _b, _n].entries()) middle.addScaledVector(axis, (box[i]![0] + box[i]![1]) / 2)
  // The box as each bone sees it.
  const seen = matrices.flatMap(matrix => _p.copy(middle).applyMatrix4(_back.copy(matrix).invert()).toArray())
  const { count, spheres, bones } = triangleTable(source)
  const near: number[] = []
  for (let e = 0; e < count; e++) {
    const from = Math.max(0, bones[e]!) * 3
    const x = spheres[e * 4]! - seen[from]!
    const y = spheres[e * 4 + 1]! - seen[from + 1]!
    const z = spheres[e * 4 + 2]! - seen[from + 2]!
    const limit = reach + spheres[e * 4 + 3]!
    if (x * x + y * y + z * z < limit * limit) near.push(e)
  }
  return near
}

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
    const mix = (attribute: typeof position, axis: number) =>
      f * attribute!.getComponent(a, axis) +
      g * attribute!.getComponent(b, axis) +
      h * attribute!.getComponent(c, axis)
    const at = this.n++
    for (let axis = 0; axis < 3; axis++) _sheet.position[at * 3 + axis] = mix(position, axis)
    _p.set(mix(normal, 0), mix(normal, 1), mix(normal, 2))
      .normalize()
      .toArray(_sheet.normal, at * 3)
    const [[left, right], [top, bottom]] = this.box as [[number, number], [number, number]]
    _sheet.uv[at * 2] = (x - left) / (right - left)
    _sheet.uv[at * 2 + 1] = (y - top) / (bottom - top)
    if (uv) for (let axis = 0; axis < 2; axis++) _sheet.srcUv[at * 2 + axis] = mix(uv, axis)

    // Most corners are the skin's own.
    const own = f === 1 ? a : g === 1 ? b : h === 1 ? c : -1
    if (own >= 0) {
      for (let e = 0; e < 4; e++) {
        _sheet.skinIndex[at * 4 + e] = skinIndex!.getComponent(own, e)
        _sheet.skinWeight[at * 4 + e] = skinWeight!.getComponent(own, e)
      }
      return
    }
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
      geometry.setAttribute(name, new BufferAttribute(_sheet[name].slice(0, this.n * size), size))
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
