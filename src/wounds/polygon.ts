// Cuts single triangles of skinned meshes: what follows works on vertices with all that hangs on them.
import { type BufferGeometry, type TypedArray, Vector3 } from 'three'
import { addShare, type SkinShare, strongest } from './skin-shares'
import type { HolePrism } from './types'

/** All attribute values of one vertex in a row. */
export type VertexRecord = number[]
export type Triangle = VertexRecord[]

export interface ArrayKind {
  new (length: number): TypedArray
  new (buffer: ArrayBufferLike, offset: number, length: number): TypedArray
  readonly BYTES_PER_ELEMENT: number
}

interface LayoutEntry {
  name: string
  size: number
  /** Place of the first value in a vertex record. */
  off: number
  array: TypedArray
  ctor: ArrayKind
  normalized: boolean
}
export interface VertexLayout {
  entries: LayoutEntry[]
  stride: number
  by: Record<string, LayoutEntry | undefined>
}

export function vertexLayout({ attributes }: BufferGeometry): VertexLayout {
  const layout: VertexLayout = { entries: [], stride: 0, by: {} }
  for (const [name, { array, itemSize: size, normalized }] of Object.entries(attributes)) {
    const ctor = array.constructor as LayoutEntry['ctor']
    const entry = { name, size, off: layout.stride, array, ctor, normalized }
    layout.entries.push(entry)
    layout.by[name] = entry
    layout.stride += size
  }
  return layout
}

export function readVertex({ entries }: VertexLayout, vertex: number): VertexRecord {
  const record: VertexRecord = []
  for (const { array, size } of entries)
    for (let i = vertex * size; i < (vertex + 1) * size; i++) record.push(array[i]!)
  return record
}

export function lerpVertex(
  { by, stride }: VertexLayout,
  a: VertexRecord,
  b: VertexRecord,
  t: number,
): VertexRecord {
  const v: VertexRecord = new Array(stride)
  for (let i = 0; i < stride; i++) v[i] = a[i]! + (b[i]! - a[i]!) * t
  if (by.skinIndex && by.skinWeight) lerpSkin(v, a, b, t, by.skinIndex.off, by.skinWeight.off)
  if (by.normal) {
    const n = by.normal.off
    const length = Math.hypot(v[n]!, v[n + 1]!, v[n + 2]!) || 1
    for (let i = n; i < n + 3; i++) v[i]! /= length
  }
  return v
}

/** Hangs a vertex on the bones of both ends by their shares, so that a cut edge stays closed when it bends. */
function lerpSkin(
  v: VertexRecord,
  a: VertexRecord,
  b: VertexRecord,
  t: number,
  index: number,
  weight: number,
) {
  let same = true
  for (let e = 0; e < 4; e++) {
    if (a[index + e] !== b[index + e] && (a[weight + e] || b[weight + e])) same = false
    v[index + e] = a[weight + e] ? a[index + e]! : b[index + e]!
  }
  if (same) return
  const shares: SkinShare[] = []
  for (let e = 0; e < 4; e++) {
    addShare(shares, a[index + e]!, a[weight + e]! * (1 - t))
    addShare(shares, b[index + e]!, b[weight + e]! * t)
  }
  for (const [e, [bone, share]] of strongest(shares).entries()) {
    v[index + e] = bone
    v[weight + e] = share
  }
}

const _heights: number[] = []

/** The part of a convex polygon beyond a plane, and the part on its near side or in it. */
export function splitPolygon(
  layout: VertexLayout,
  polygon: VertexRecord[],
  n: Vector3,
  d: number,
): [front: VertexRecord[], back: VertexRecord[]] {
  const { off } = layout.by.position!
  let beyond = 0
  for (let k = 0; k < polygon.length; k++) {
    const v = polygon[k]!
    _heights[k] = n.x * v[off]! + n.y * v[off + 1]! + n.z * v[off + 2]! - d
    if (_heights[k]! > 0) beyond++
  }
  if (!beyond) return [[], polygon]
  if (beyond === polygon.length) return [polygon, []]
  const front: VertexRecord[] = []
  const back: VertexRecord[] = []
  for (let k = 0; k < polygon.length; k++) {
    const next = (k + 1) % polygon.length
    const [a, b] = [_heights[k]!, _heights[next]!]
    ;(a > 0 ? front : back).push(polygon[k]!)
    if (a > 0 === b > 0) continue
    const crossing = lerpVertex(layout, polygon[k]!, polygon[next]!, a / (a - b))
    front.push(crossing)
    back.push(crossing)
  }
  return [front, back]
}

/**
 * What a channel leaves of a convex polygon. New corners lie only round the hole, so that the neighbours still
 * fit, in any pose. Null when the channel misses it.
 */
export function clipOutsidePrism(
  layout: VertexLayout,
  polygon: VertexRecord[],
  { planes }: HolePrism,
): Triangle[] | null {
  let hole = polygon
  for (const { n, d } of planes) {
    hole = splitPolygon(layout, hole, n, d)[1]
    if (hole.length < 3) return null
  }
  return ringBetween(polygon, hole, layout.by.position!.off)
}

interface Flat {
  x: number
  y: number
  v: VertexRecord
  /** Direction of the edge that starts here. */
  turn: number
}
const _e1 = new Vector3()
const _e2 = new Vector3()
const _n = new Vector3()

/** The triangles between a convex polygon and one inside it: both are walked round together, by direction. */
function ringBetween(outer: VertexRecord[], inner: VertexRecord[], off: number): Triangle[] | null {
  const origin = outer[0]!
  const from = (v: VertexRecord, out: Vector3) =>
    out.set(v[off]! - origin[off]!, v[off + 1]! - origin[off + 1]!, v[off + 2]! - origin[off + 2]!)
  from(outer[1]!, _e1).normalize()
  _n.crossVectors(_e1, from(outer[2]!, _e2)).normalize()
  _e2.crossVectors(_n, _e1)
  const flatten = (polygon: VertexRecord[]): Flat[] => {
    const flat = polygon.map(v => {
      from(v, _n)
      return { x: _n.dot(_e1), y: _n.dot(_e2), v, turn: 0 }
    })
    const apart = flat.filter((p, i) => {
      const next = flat[(i + 1) % flat.length]!
      p.turn = Math.atan2(next.y - p.y, next.x - p.x)
      return Math.hypot(next.x - p.x, next.y - p.y) > 1e-7
    })
    const first = apart.reduce((least, p, i) => (p.turn < apart[least]!.turn ? i : least), 0)
    return [...apart.slice(first), ...apart.slice(0, first)]
  }
  const P = flatten(outer)
  const Q = flatten(inner)
  // It only touches a corner or an edge.
  if (!P.length || !Q.length) return null
  const triangles: Triangle[] = []
  const add = (a: Flat, b: Flat, c: Flat) => {
    // What has no area lies along an edge that both share.
    if ((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x) > 1e-10) triangles.push([a.v, b.v, c.v])
  }
  for (let i = 0, j = 0; i < P.length || j < Q.length; ) {
    const p = P[i % P.length]!
    const q = Q[j % Q.length]!
    if (j === Q.length || (i < P.length && p.turn <= q.turn)) add(p, P[++i % P.length]!, q)
    else add(Q[++j % Q.length]!, q, p)
  }
  return triangles
}

export function fan(polygon: VertexRecord[], out: Triangle[]): void {
  for (let i = 1; i < polygon.length - 1; i++) out.push([polygon[0]!, polygon[i]!, polygon[i + 1]!])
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
  if (vc <= 0 && d1 >= 0 && d3 <= 0) return out.copy(a).addScaledVector(_ab, d1 / (d1 - d3))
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
