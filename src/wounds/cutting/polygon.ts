// Cuts single triangles of skinned meshes. A cut is worked out in the triangle's own plane, where the point (u, v) lies
// u along the edge to its second corner and v along the edge to its third; only what is left gets vertices.
import { type BufferGeometry, Sphere, type TypedArray, Vector3 } from 'three'
import type { AttributeKind } from './buffers'
import { SkinBlend } from './skin-shares'

interface LayoutEntry extends AttributeKind {
  /** Place of the first value in a vertex record: all values of one vertex in a row. */
  off: number
  array: TypedArray
}
export interface VertexLayout {
  entries: LayoutEntry[]
  stride: number
  by: Record<string, LayoutEntry | undefined>
}

export function vertexLayout({ attributes }: Pick<BufferGeometry, 'attributes'>): VertexLayout {
  const layout: VertexLayout = { entries: [], stride: 0, by: {} }
  for (const name in attributes) {
    const { array, itemSize: size, normalized } = attributes[name]!
    const ctor = array.constructor as unknown as LayoutEntry['ctor']
    const entry = { name, size, off: layout.stride, array, ctor, normalized }
    layout.entries.push(entry)
    layout.by[name] = entry
    layout.stride += size
  }
  return layout
}

export function readVertex({ entries }: VertexLayout, vertex: number, out: Float64Array, at: number): void {
  for (let k = 0; k < entries.length; k++) {
    const { array, size, off } = entries[k]!
    for (let i = 0; i < size; i++) out[at + off + i] = array[vertex * size + i]!
  }
}

// ------------------------------------------------------------------------------------------- polygons

/** A triangle gains one corner at most from each plane that cuts it. */
const CORNERS_MAX = 32

/** A convex part of a triangle, as u, v of each corner; it turns the way the triangle does. */
export class Polygon {
  points = new Float64Array(2 * CORNERS_MAX)
  private spare = new Float64Array(2 * CORNERS_MAX)
  count = 0

  /** Becomes the triangle whose corners stand in `corners` from `at` on; the whole one without them. */
  set(corners = WHOLE, at = 0): this {
    for (let i = 0; i < 6; i++) this.points[i] = corners[at + i]!
    this.count = 3
    return this
  }

  /** Keeps what lies where h + hu·u + hv·v is at most 0; false when nothing is left. */
  splitPolygon(h: number, hu: number, hv: number): boolean {
    const { points, spare, count } = this
    let left = 0
    let lastU = points[count * 2 - 2]!
    let lastV = points[count * 2 - 1]!
    let before = h + hu * lastU + hv * lastV
    for (let k = 0; k < count; k++) {
      const u = points[k * 2]!
      const v = points[k * 2 + 1]!
      const height = h + hu * u + hv * v
      if (height * before < 0) {
        const t = before / (before - height)
        spare[left++] = lastU + (u - lastU) * t
        spare[left++] = lastV + (v - lastV) * t
      }
      if (height <= 0) {
        spare[left++] = u
        spare[left++] = v
      }
      lastU = u
      lastV = v
      before = height
    }
    this.points = spare
    this.spare = points
    this.count = left >> 1
    return left >= 6
  }
}

export const WHOLE = Float64Array.of(0, 0, 1, 0, 0, 1)

// --------------------------------------------------------------------------------------------- facets

/** One triangle of a mesh while it is cut, and the triangles that take its place. */
export class Facet {
  /** The records of its three corners. */
  readonly corners: Float64Array
  /** Vertices of the triangles that were kept. */
  count = 0
  private readonly position: number
  private readonly normal: number
  private readonly skinIndex: number
  private readonly skinWeight: number

  /** They share their scratch memory: one facet at a time. */
  constructor(readonly layout: VertexLayout) {
    const { by, stride } = layout
    if (_corners.length < 3 * stride) _corners = new Float64Array(3 * stride)
    this.corners = _corners
    this.position = by.position!.off
    this.normal = by.normal?.off ?? -1
    this.skinIndex = by.skinIndex?.off ?? -1
    this.skinWeight = by.skinWeight?.off ?? -1
  }

  /** Takes up the triangle of these vertices; nothing of it is kept so far. */
  load(a: number, b: number, c: number): void {
    const { layout, corners } = this
    readVertex(layout, a, corners, 0)
    readVertex(layout, b, corners, layout.stride)
    readVertex(layout, c, corners, 2 * layout.stride)
    this.count = 0
  }

  /** One coordinate of a corner's position. */
  place(corner: number, axis: number): number {
    return this.corners[corner * this.layout.stride + this.position + axis]!
  }

  /** Keeps the point at `at` of `points`; three of them make a triangle. */
  keep(points: Float64Array, at: number): void {
    if (this.count * 2 === _kept.length) {
      const old = _kept
      _kept = new Float64Array(old.length * 2)
      _kept.set(old)
    }
    _kept[this.count * 2] = points[at]!
    _kept[this.count++ * 2 + 1] = points[at + 1]!
  }

  fan({ points, count }: Polygon): void {
    for (let i = 1; i < count - 1; i++) {
      this.keep(points, 0)
      this.keep(points, i * 2)
      this.keep(points, i * 2 + 2)
    }
  }

  /** Writes the records of what was kept. */
  write(out: Float32Array, at = 0): void {
    const { corners, count } = this
    const { stride } = this.layout
    let blended = false
    for (let i = 0; i < count; i++, at += stride) {
      const u = _kept[i * 2]!
      const v = _kept[i * 2 + 1]!
      if ((u === 0 || u === 1) && (v === 0 || v === 1)) {
        const own = (u === 1 ? 1 : v === 1 ? 2 : 0) * stride
        for (let s = 0; s < stride; s++) out[at + s] = corners[own + s]!
        continue
      }
      if (!blended) this.gatherBones()
      blended = true
      this.lerpVertex(u, v, out, at)
    }
  }

  private gatherBones(): void {
    const { corners, skinIndex, skinWeight } = this
    if (skinIndex < 0 || skinWeight < 0) return
    _blend.clear()
    for (let k = 0, at = 0; k < 3; k++, at += this.layout.stride)
      for (let e = at; e < at + 4; e++) _blend.add(k, corners[skinIndex + e]!, corners[skinWeight + e]!)
  }

  /** A new vertex hangs on the bones of all corners by their shares, so that a cut edge stays closed when it bends. */
  private lerpVertex(u: number, v: number, out: Float32Array, at: number): void {
    const { corners, normal, skinIndex, skinWeight } = this
    const { stride } = this.layout
    for (let s = 0; s < stride; s++) {
      const first = corners[s]!
      out[at + s] = first + u * (corners[stride + s]! - first) + v * (corners[2 * stride + s]! - first)
    }
    if (skinIndex >= 0 && skinWeight >= 0) _blend.write(u, v, out, at + skinIndex, at + skinWeight)
    if (normal < 0) return
    const n = at + normal
    const length = Math.sqrt(out[n]! * out[n]! + out[n + 1]! * out[n + 1]! + out[n + 2]! * out[n + 2]!) || 1
    for (let i = n; i < n + 3; i++) out[i]! /= length
  }
}

let _corners = new Float64Array(0)
let _kept = new Float64Array(1024)
const _blend = new SkinBlend()
let _records = new Float32Array(1 << 15)

/** The records of many facets in a row. They are good until the next of these is made. */
export class Offcuts {
  private length = 0

  add(facet: Facet): void {
    const end = this.length + facet.count * facet.layout.stride
    if (end > _records.length) {
      const old = _records
      _records = new Float32Array(2 * end)
      _records.set(old)
    }
    facet.write(_records, this.length)
    this.length = end
  }

  get records(): Float32Array {
    return _records.subarray(0, this.length)
  }
}

// ------------------------------------------------------------------------------------------ distances

/** The square of the distance between a point in an array and another. */
export function apart(p: TypedArray, at: number, x: number, y: number, z: number): number {
  const dx = p[at]! - x
  const dy = p[at + 1]! - y
  const dz = p[at + 2]! - z
  return dx * dx + dy * dy + dz * dz
}

/** The bounding sphere, worked out when it is missing. */
export function sphereOf(geometry: BufferGeometry): Sphere {
  if (geometry.boundingSphere) return geometry.boundingSphere
  const p = geometry.attributes.position!.array
  const sphere = (geometry.boundingSphere = new Sphere())
  if (!p.length) return sphere.set(sphere.center, 0)
  for (let axis = 0; axis < 3; axis++) {
    let min = Infinity
    let max = -Infinity
    for (let i = axis; i < p.length; i += 3) {
      if (p[i]! < min) min = p[i]!
      if (p[i]! > max) max = p[i]!
    }
    sphere.center.setComponent(axis, (min + max) / 2)
  }
  const { x, y, z } = sphere.center
  let far = 0
  for (let i = 0; i < p.length; i += 3) far = Math.max(far, apart(p, i, x, y, z))
  sphere.radius = Math.sqrt(far)
  return sphere
}

const _ab = new Vector3()
const _ac = new Vector3()
const _ap = new Vector3()

export function closestPointOnTriangle(
  p: Vector3,
  a: Vector3,
  b: Vector3,
  c: Vector3,
  out: Vector3,
): Vector3 {
  _ab.subVectors(b, a)
  _ac.subVectors(c, a)
  _ap.subVectors(p, a)
  const d1 = _ab.dot(_ap)
  const d2 = _ac.dot(_ap)
  if (d1 <= 0 && d2 <= 0) return out.copy(a)
  _ap.subVectors(p, b)
  const d3 = _ab.dot(_ap)
  const d4 = _ac.dot(_ap)
  if (d3 >= 0 && d4 <= d3) return out.copy(b)
  _ap.subVectors(p, c)
  const d5 = _ab.dot(_ap)
  const d6 = _ac.dot(_ap)
  if (d6 >= 0 && d5 <= d6) return out.copy(c)
  const vc = d1 * d4 - d3 * d2
  // At the tip of a tuft or a crown, `a` and `b` are one point and have no edge between them.
  if (vc <= 0 && d1 >= 0 && d3 <= 0 && d1 > d3) return out.copy(a).addScaledVector(_ab, d1 / (d1 - d3))
  const vb = d5 * d2 - d1 * d6
  if (vb <= 0 && d2 >= 0 && d6 <= 0) return out.copy(a).addScaledVector(_ac, d2 / (d2 - d6))
  const va = d3 * d6 - d5 * d4
  if (va <= 0 && d4 >= d3 && d5 >= d6) return out.copy(b).lerp(c, (d4 - d3) / (d4 - d3 + (d5 - d6)))
  const sum = va + vb + vc
  return out
    .copy(a)
    .addScaledVector(_ab, vb / sum)
    .addScaledVector(_ac, vc / sum)
}
