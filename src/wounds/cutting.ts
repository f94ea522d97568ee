// Opens bullet channels in skinned meshes, clips them where a limb came off, and lines the channels with
// flesh. Each operation reads one geometry and returns another; who replaces a mesh's geometry disposes of it.
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  MeshLambertMaterial,
  type TypedArray,
  Vector3,
} from 'three'
import { vertexBone } from './cutplane'
import { FleshBuilder } from './flesh'
import { nearPrism, prismContains, prismSphere } from './prism'
import { addShare, type SkinShare, strongest } from './skin-shares'
import type { CutCache, CutPlane, HolePrism, UvRect, WallCell } from './types'

/** Where channels overlap, skin is cut into pieces of this size, and twice that inside the body. */
const MIN_CELL = 0.006
export const INTERIOR_CELL = 2
const PIECES_MAX = 20000
const WALL_CELL = 0.015
const WALL_COLORS = { end: [0.36, 0.04, 0.03], middle: [0.2, 0.015, 0.012] } as const
const UV_SLACK = 1e-5

// ------------------------------------------------------------------------------------------- vertices

/** All attribute values of one vertex in a row. */
export type VertexRecord = number[]
export type Triangle = VertexRecord[]

interface LayoutEntry {
  name: string
  size: number
  /** Place of the first value in a vertex record. */
  off: number
  array: TypedArray
  ctor: new (length: number) => TypedArray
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
function ringBetween(outer: VertexRecord[], inner: VertexRecord[], off: number): Triangle[] {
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

function fan(polygon: VertexRecord[], out: Triangle[]): void {
  for (let i = 1; i < polygon.length - 1; i++) out.push([polygon[0]!, polygon[i]!, polygon[i + 1]!])
}

// ------------------------------------------------------------------------------------------ triangles

interface TriangleTable {
  version: number
  index: ArrayLike<number> | null
  count: number
  /** Centre and radius of each triangle. */
  spheres: Float32Array
  /** The bone of each triangle's first corner, −1 without skinning. */
  bones: Int32Array
  /** All bones that each triangle hangs on, a bit for each. */
  hangs: Uint32Array
}

const _tables = new WeakMap<BufferGeometry, TriangleTable>()

function versionOf({ attributes: { position } }: BufferGeometry): number {
  return position && 'version' in position ? position.version : 0
}

/** What the tests ask of each triangle; kept with the geometry until its positions change. */
export function triangleTable(geometry: BufferGeometry): TriangleTable {
  const position = geometry.attributes.position!
  const version = versionOf(geometry)
  const known = _tables.get(geometry)
  if (known?.version === version) return known
  const index = geometry.index?.array ?? null
  const count = Math.floor((index?.length ?? position.count) / 3)
  const spheres = new Float32Array(count * 4)
  const bones = new Int32Array(count)
  const hangs = new Uint32Array(count)
  const p = position.array
  for (let e = 0; e < count; e++) {
    const a = index ? index[e * 3]! : e * 3
    const b = index ? index[e * 3 + 1]! : a + 1
    const c = index ? index[e * 3 + 2]! : a + 2
    const x = (p[a * 3]! + p[b * 3]! + p[c * 3]!) / 3
    const y = (p[a * 3 + 1]! + p[b * 3 + 1]! + p[c * 3 + 1]!) / 3
    const z = (p[a * 3 + 2]! + p[b * 3 + 2]! + p[c * 3 + 2]!) / 3
    const apart = (v: number) => (p[v * 3]! - x) ** 2 + (p[v * 3 + 1]! - y) ** 2 + (p[v * 3 + 2]! - z) ** 2
    spheres[e * 4] = x
    spheres[e * 4 + 1] = y
    spheres[e * 4 + 2] = z
    spheres[e * 4 + 3] = Math.sqrt(Math.max(apart(a), apart(b), apart(c)))
    bones[e] = vertexBone(geometry, a)
    hangs[e] = bonesOf(geometry, a) | bonesOf(geometry, b) | bonesOf(geometry, c)
  }
  const table = { version, index, count, spheres, bones, hangs }
  _tables.set(geometry, table)
  return table
}

/** The bones that move a vertex, as bits. */
function bonesOf({ attributes: { skinIndex, skinWeight } }: BufferGeometry, vertex: number): number {
  let bits = 0
  if (skinIndex && skinWeight)
    for (let e = 0; e < 4; e++)
      if (skinWeight.getComponent(vertex, e) > 0.01) bits |= 1 << skinIndex.getComponent(vertex, e)
  return bits
}

const cornerOf = ({ index }: TriangleTable, e: number, k: number): number =>
  index ? index[e * 3 + k]! : e * 3 + k

const readTriangle = (layout: VertexLayout, table: TriangleTable, e: number): Triangle => [
  readVertex(layout, cornerOf(table, e, 0)),
  readVertex(layout, cornerOf(table, e, 1)),
  readVertex(layout, cornerOf(table, e, 2)),
]

const _flats = new WeakMap<BufferGeometry, { version: number; arrays: TypedArray[] }>()

/** The attributes with three vertices for each triangle. An indexed geometry is written out once. */
function flatArrays(geometry: BufferGeometry, { entries }: VertexLayout): TypedArray[] {
  const index = geometry.index?.array
  if (!index) return entries.map(({ array }) => array)
  const version = versionOf(geometry)
  const known = _flats.get(geometry)
  if (known?.version === version) return known.arrays
  const arrays = entries.map(({ array, size, ctor }) => {
    const out = new ctor(index.length * size)
    let at = 0
    for (let i = 0; i < index.length; i++)
      for (let s = index[i]! * size; s < (index[i]! + 1) * size; s++) out[at++] = array[s]!
    return out
  })
  _flats.set(geometry, { version, arrays })
  return arrays
}

/** The values of new triangles, one array for each attribute. */
function pack({ entries }: VertexLayout, triangles: Triangle[]): TypedArray[] {
  return entries.map(({ size, off, ctor }) => {
    const out = new ctor(triangles.length * 3 * size)
    let at = 0
    for (const triangle of triangles)
      for (const vertex of triangle) for (let s = off; s < off + size; s++) out[at++] = vertex[s]!
    return out
  })
}

/** The kept triangles of a geometry, in rising order, and then new ones. */
function assembleGeometry(
  source: BufferGeometry,
  layout: VertexLayout,
  kept: ArrayLike<number>,
  keptCount: number,
  pieces: TypedArray[][],
): BufferGeometry {
  const runs: [first: number, end: number][] = []
  for (let i = 0; i < keptCount; i++) {
    const run = runs[runs.length - 1]
    if (run?.[1] === kept[i]) run[1]++
    else runs.push([kept[i]!, kept[i]! + 1])
  }
  const geometry = new BufferGeometry()
  const flat = flatArrays(source, layout)
  for (const [i, { name, size, ctor, normalized }] of layout.entries.entries()) {
    const from = flat[i]!
    const length = pieces.reduce((sum, piece) => sum + piece[i]!.length, keptCount * 3 * size)
    const out = new ctor(length) as Float32Array
    let at = 0
    const append = (values: TypedArray) => {
      out.set(values as Float32Array, at)
      at += values.length
    }
    for (const [first, end] of runs) append(from.subarray(first * 3 * size, end * 3 * size))
    for (const piece of pieces) append(piece[i]!)
    geometry.setAttribute(name, new BufferAttribute(out, size, normalized))
  }
  return geometry
}

// ------------------------------------------------------------------------------------------- channels

export function minCellEdge({ hole }: HolePrism, cell = 1): number {
  return cell * Math.max(MIN_CELL, 0.32 * Math.min(hole.r, hole.rOut ?? hole.r))
}

interface Piece {
  triangle: Triangle
  /** The channels that cross it. */
  near: HolePrism[]
}

/** Cuts a triangle up where channels overlap, and leaves out what lies inside one. Elsewhere pieces stay large. */
export function subdivideNearPrisms(
  layout: VertexLayout,
  triangle: Triangle,
  prisms: HolePrism[],
  cell = 1,
  out: Piece[] = [],
): Piece[] {
  const { off } = layout.by.position!
  const [a, b, c] = triangle as [VertexRecord, VertexRecord, VertexRecord]
  const near: HolePrism[] = []
  for (const prism of prisms) {
    const meeting = meet(prism, a, b, c, off)
    if (meeting === 'holds') return out
    if (meeting === 'crosses') near.push(prism)
  }
  const small = () => {
    let least = Infinity
    for (const prism of near) least = Math.min(least, minCellEdge(prism, cell))
    return Math.max(apart(a, b, off), apart(b, c, off), apart(c, a, off)) <= least * least
  }
  if (near.length < 2 || out.length > PIECES_MAX || small()) {
    out.push({ triangle, near })
    return out
  }
  const ab = lerpVertex(layout, a, b, 0.5)
  const bc = lerpVertex(layout, b, c, 0.5)
  const ca = lerpVertex(layout, c, a, 0.5)
  const before = out.length
  subdivideNearPrisms(layout, [a, ab, ca], near, cell, out)
  subdivideNearPrisms(layout, [ab, b, bc], near, cell, out)
  subdivideNearPrisms(layout, [ca, bc, c], near, cell, out)
  subdivideNearPrisms(layout, [ab, bc, ca], near, cell, out)
  // Four quarters that nothing crosses are one triangle.
  if (out.length === before + 4 && !out.slice(before).some(piece => piece.near.length)) {
    out.length = before
    out.push({ triangle, near: [] })
  }
  return out
}

const apart = (v: VertexRecord, w: VertexRecord, off: number): number =>
  (v[off]! - w[off]!) ** 2 + (v[off + 1]! - w[off + 1]!) ** 2 + (v[off + 2]! - w[off + 2]!) ** 2

/** How a channel and a triangle meet; near a corner of the solid it may say that it crosses when it doesn't. */
function meet(
  { planes }: HolePrism,
  a: VertexRecord,
  b: VertexRecord,
  c: VertexRecord,
  off: number,
): 'apart' | 'crosses' | 'holds' {
  let holds = true
  for (let i = 0; i < planes.length; i++) {
    const { n, d } = planes[i]!
    let beyond = 0
    if (n.x * a[off]! + n.y * a[off + 1]! + n.z * a[off + 2]! > d) beyond++
    if (n.x * b[off]! + n.y * b[off + 1]! + n.z * b[off + 2]! > d) beyond++
    if (n.x * c[off]! + n.y * c[off + 1]! + n.z * c[off + 2]! > d) beyond++
    if (beyond === 3) return 'apart'
    if (beyond) holds = false
  }
  return holds ? 'holds' : 'crosses'
}

/** Adds to `out` what the channels leave of a triangle. */
export function cutTriangle(
  layout: VertexLayout,
  triangle: Triangle,
  prisms: HolePrism[],
  out: Triangle[],
  cell = 1,
): void {
  const { off } = layout.by.position!
  for (const { triangle: piece, near } of subdivideNearPrisms(layout, triangle, prisms, cell)) {
    let cutBy = near
    if (near.length > 1) {
      cutBy = near.filter(p => piece.some(v => prismContains(p, v[off]!, v[off + 1]!, v[off + 2]!)))
      if (cutBy.length > 1) {
        const [a, b, c] = piece as [VertexRecord, VertexRecord, VertexRecord]
        const middle = (i: number) => (a[off + i]! + b[off + i]! + c[off + i]!) / 3
        const gone = cutBy.some(prism => prismContains(prism, middle(0), middle(1), middle(2)))
        if (gone) continue
        cutBy = []
      }
    }
    const left = cutBy.length ? clipOutsidePrism(layout, piece, cutBy[0]!) : null
    if (left) out.push(...left)
    else out.push(piece)
  }
}

/**
 * The channels that go through one of some bones. A body's neighbouring limb is spared, and skin that hangs
 * on two bones is cut by the channels of both. What hangs on none is cut by all.
 */
function byBones(prisms: HolePrism[]): (hangs: number) => HolePrism[] {
  const lists = new Map<number, HolePrism[]>([[0, prisms]])
  return hangs => {
    let list = lists.get(hangs)
    if (!list) {
      list = prisms.filter(({ bones: [b1, b2] }) => hangs & ((1 << b1) | (1 << b2)))
      lists.set(hangs, list)
    }
    return list
  }
}

function isNear(prism: HolePrism, spheres: Float32Array, e: number): boolean {
  const [sx, sy, sz, reach] = prismSphere(prism)
  const x = spheres[e * 4]!
  const y = spheres[e * 4 + 1]!
  const z = spheres[e * 4 + 2]!
  const radius = spheres[e * 4 + 3]!
  const limit = reach + radius
  if ((x - sx) ** 2 + (y - sy) ** 2 + (z - sz) ** 2 >= limit * limit) return false
  return nearPrism(prism, x, y, z, radius)
}

export interface CutOptions {
  /** Kept between calls with the same geometry. */
  cache?: CutCache | null
  /** The channels that came or went since the cache was filled; without them everything is cut anew. */
  changed?: HolePrism[] | null
  /** `INTERIOR_CELL` for what lies inside the body. */
  cell?: number
}

/** Takes the channels out of a mesh. */
export function cutByPrisms(
  geometry: BufferGeometry,
  prisms: HolePrism[],
  { cache, changed, cell = 1 }: CutOptions = {},
): BufferGeometry {
  const layout = vertexLayout(geometry)
  const table = triangleTable(geometry)
  const { spheres, hangs, count } = table
  const prismsOf = byBones(prisms)
  const changedOf = cache && changed ? byBones(changed) : null
  const kept = new Uint32Array(count)
  let keptCount = 0
  const pieces: TypedArray[][] = []
  for (let e = 0; e < count; e++) {
    const on = hangs[e]!
    let result = changedOf ? cache![e] : undefined
    if (result === undefined || changedOf!(on).some(prism => isNear(prism, spheres, e))) {
      const near = prismsOf(on).filter(prism => isNear(prism, spheres, e))
      result = near.length ? cutOne(layout, readTriangle(layout, table, e), near, cell) : null
      if (cache) cache[e] = result
    }
    if (result) pieces.push(result)
    else kept[keptCount++] = e
  }
  const cut = assembleGeometry(geometry, layout, kept, keptCount, pieces)
  // What is left of a mesh still fits into the sphere round all of it.
  if (!geometry.boundingSphere) geometry.computeBoundingSphere()
  cut.boundingSphere = geometry.boundingSphere!.clone()
  return cut
}

/** What replaces a triangle, or null when the channels miss it. */
function cutOne(layout: VertexLayout, triangle: Triangle, near: HolePrism[], cell: number) {
  const left: Triangle[] = []
  cutTriangle(layout, triangle, near, left, cell)
  return left.length === 1 && left[0] === triangle ? null : pack(layout, left)
}

// --------------------------------------------------------------------------------------------- planes

/** Keeps what stays on the body, or what left with the severed side. */
export function clipByPlanes(
  geometry: BufferGeometry,
  planes: CutPlane[],
  keepSevered = false,
): BufferGeometry {
  const layout = vertexLayout(geometry)
  const position = layout.by.position!.array
  const index = geometry.index?.array ?? null
  const count = Math.floor((index?.length ?? position.length / 3) / 3)
  const table = { index, count } as TriangleTable
  const kept = new Uint32Array(count)
  let keptCount = 0
  const pieces: Triangle[] = []
  const planesOf = new Map<number, CutPlane[]>()
  const corner = [0, 0, 0]
  for (let e = 0; e < count; e++) {
    const a = cornerOf(table, e, 0)
    const bone = vertexBone(geometry, a)
    let applicable = planesOf.get(bone)
    if (!applicable) planesOf.set(bone, (applicable = planes.filter(plane => plane.bones.has(bone))))
    if (applicable.some(plane => plane.limit)) {
      for (let i = 0; i < 3; i++) corner[i] = position[a * 3 + i]!
      applicable = applicable.filter(plane => !plane.limit || plane.limit(corner, bone))
    }
    let [reached, whole, straddled] = [false, false, false]
    for (const { n, d } of applicable) {
      let beyond = 0
      for (let k = 0; k < 3; k++) {
        const v = cornerOf(table, e, k) * 3
        if (n.x * position[v]! + n.y * position[v + 1]! + n.z * position[v + 2]! - d > 0) beyond++
      }
      reached ||= beyond > 0
      whole ||= beyond === 3
      straddled ||= beyond > 0 && beyond < 3
    }
    if (!reached || (whole && (!keepSevered || !straddled))) {
      if (reached === keepSevered) kept[keptCount++] = e
      continue
    }
    let rest: VertexRecord[] = readTriangle(layout, table, e)
    for (const { n, d } of applicable) {
      rest = splitPolygon(layout, rest, n, d)[keepSevered ? 0 : 1]
      if (rest.length < 3) break
    }
    fan(rest, pieces)
  }
  const clipped = assembleGeometry(geometry, layout, kept, keptCount, [pack(layout, pieces)])
  clipped.computeBoundingSphere()
  return clipped
}

/** Whether a plane may take something off a mesh. */
export function planeTouches(geometry: BufferGeometry, { n, d }: CutPlane): boolean {
  if (!geometry.boundingSphere) geometry.computeBoundingSphere()
  const { center, radius } = geometry.boundingSphere!
  return radius > 0 && n.dot(center) - d > -radius
}

// ------------------------------------------------------------------------------------ texture regions

export function inRects(rects: UvRect[], u: number, v: number): boolean {
  return rects.some(
    ([u0, v0, u1, v1]) =>
      u >= u0 - UV_SLACK && u <= u1 + UV_SLACK && v >= v0 - UV_SLACK && v <= v1 + UV_SLACK,
  )
}

/** Drops the triangles that are painted from these rectangles, or all others. The same geometry when all stay. */
export function filterByUvRects(
  geometry: BufferGeometry,
  rects: UvRect[],
  attribute = 'uv',
  keepInside = false,
): BufferGeometry {
  const uv = geometry.attributes[attribute]
  const index = geometry.index?.array ?? null
  const count = Math.floor((index?.length ?? geometry.attributes.position!.count) / 3)
  const table = { index, count } as TriangleTable
  const kept: number[] = []
  for (let e = 0; e < count; e++) {
    let [u, v] = [0, 0]
    for (let k = 0; k < 3 && uv; k++) {
      const corner = cornerOf(table, e, k)
      u += uv.getX(corner) / 3
      v += uv.getY(corner) / 3
    }
    if ((Boolean(uv) && inRects(rects, u, v)) === keepInside) kept.push(e)
  }
  if (kept.length === count) return geometry
  const filtered = assembleGeometry(geometry, vertexLayout(geometry), kept, kept.length, [])
  filtered.computeBoundingSphere()
  return filtered
}

// ---------------------------------------------------------------------------------------------- walls

export function wallCells({ RA, RB }: Pick<HolePrism, 'RA' | 'RB'>): WallCell[] {
  const slices = Math.max(1, Math.ceil(RA[0]!.distanceTo(RB[0]!) / WALL_CELL))
  const cells: WallCell[] = []
  for (let j = 0; j < RA.length; j++) {
    const next = (j + 1) % RA.length
    const [a0, a1, b0, b1] = [RA[j]!, RA[next]!, RB[j]!, RB[next]!]
    for (let k = 0; k < slices; k++) {
      const [f0, f1] = [k / slices, (k + 1) / slices]
      const fm = (f0 + f1) / 2
      const m = a0.clone().lerp(b0, fm).add(a1.clone().lerp(b1, fm)).multiplyScalar(0.5)
      cells.push({ j, f0, f1, fm, m, a0, a1, b0, b1 })
    }
  }
  return cells
}

/** One channel's wall, and what it was made from: it is made again when any of that changes. */
interface Wall {
  others: HolePrism[]
  mask?: boolean[]
  flesh: FleshBuilder
}
const _walls = new WeakMap<HolePrism, Wall>()

/** The flesh around the channels. None where one channel runs through another. */
export function holeWalls(prisms: HolePrism[]): BufferGeometry {
  const prismsOf = byBones(prisms)
  const walls = prisms.map(prism => {
    const [x, y, z, radius] = prismSphere(prism)
    const [b1, b2] = prism.bones
    const others = prismsOf((1 << b1) | (1 << b2)).filter(other => {
      const [ox, oy, oz, reach] = prismSphere(other)
      return other !== prism && (ox - x) ** 2 + (oy - y) ** 2 + (oz - z) ** 2 < (reach + radius) ** 2
    })
    const known = _walls.get(prism)
    const same = known?.others.length === others.length && known.others.every((o, i) => o === others[i])
    if (same && known.mask === prism.wallMask) return known.flesh
    const flesh = wallOf(prism, others)
    _walls.set(prism, { others, mask: prism.wallMask, flesh })
    return flesh
  })
  return FleshBuilder.join(walls)
}

const _middle = new Vector3()
const _normal = new Vector3()
const _corner = new Vector3()
const _colour: [number, number, number] = [0, 0, 0]

function wallOf(prism: HolePrism, others: HolePrism[]): FleshBuilder {
  const { A, B, u, bones, wallMask, hole, bottomless, RB } = prism
  const flesh = new FleshBuilder(150)
  _middle.copy(A).add(B).multiplyScalar(0.5)
  const corner = (a: Vector3, b: Vector3, f: number, bone: number) => {
    const depth = 1 - Math.abs(f - 0.5) * 2
    const { end, middle } = WALL_COLORS
    for (let i = 0; i < 3; i++) _colour[i] = end[i]! + (middle[i]! - end[i]!) * depth
    flesh.vertex(_corner.lerpVectors(a, b, f), _normal, _colour, bone)
  }
  const cells = prism.cells ?? wallCells(prism)
  for (const [k, { m, a0, a1, b0, b1, f0, f1, fm }] of cells.entries()) {
    if (wallMask && !wallMask[k]) continue
    if (others.some(other => prismContains(other, m.x, m.y, m.z))) continue
    _normal.copy(a0).add(a1).multiplyScalar(0.5).sub(_middle)
    _normal.addScaledVector(u, -_normal.dot(u)).normalize().negate()
    const bone = bones[fm < 0.5 ? 0 : 1]
    corner(a0, b0, f0, bone)
    corner(a1, b1, f0, bone)
    corner(a1, b1, f1, bone)
    corner(a0, b0, f0, bone)
    corner(a1, b1, f1, bone)
    corner(a0, b0, f1, bone)
  }
  // The bullet stayed here.
  if (hole.blind && !bottomless && !others.some(other => prismContains(other, B.x, B.y, B.z))) {
    _normal.copy(u).negate()
    for (let j = 1; j < RB.length - 1; j++)
      for (const p of [RB[0]!, RB[j]!, RB[j + 1]!]) flesh.vertex(p, _normal, WALL_COLORS.middle, bones[1])
  }
  return flesh
}

let _parois: MeshLambertMaterial | null = null

/** One for every channel of every body. */
export function wallMaterial(): MeshLambertMaterial {
  _parois ??= new MeshLambertMaterial({
    name: 'parois',
    vertexColors: true,
    side: DoubleSide,
    emissive: '#140100',
  })
  return _parois
}

// ------------------------------------------------------------------------------------------ distances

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
