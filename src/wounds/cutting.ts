// Opens bullet channels in skinned meshes, and clips them where a limb came off. Each operation reads one
// geometry and returns another; who replaces a mesh's geometry disposes of it.
import { BufferAttribute, BufferGeometry, type TypedArray } from 'three'
import { vertexBone } from './cutplane'
import {
  type ArrayKind,
  clipOutsidePrism,
  fan,
  lerpVertex,
  readVertex,
  splitPolygon,
  type Triangle,
  type VertexLayout,
  type VertexRecord,
  vertexLayout,
} from './polygon'
import { nearPrism, prismContains, prismSphere, prismsByBones } from './prism'
import type { CutCache, CutPlane, HolePrism, UvRect } from './types'

/** Where channels overlap, skin is cut into pieces of this size, and twice that inside the body. */
const MIN_CELL = 0.006
export const INTERIOR_CELL = 2
const PIECES_MAX = 20000
const UV_SLACK = 1e-5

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

/** New triangles are written here one after the other: there are too many for memory of their own. */
let _sheet = new Float32Array(0)
let _written = 0

/** New triangles in a row, vertex by vertex with all attributes. */
function pack({ stride }: VertexLayout, triangles: Triangle[]): Float32Array {
  const length = triangles.length * 3 * stride
  if (_sheet.length < _written + length) {
    _sheet = new Float32Array(Math.max(length, 1 << 15))
    _written = 0
  }
  const out = _sheet.subarray(_written, (_written += length))
  let at = 0
  for (const triangle of triangles)
    for (const vertex of triangle) for (let s = 0; s < stride; s++) out[at++] = vertex[s]!
  return out
}

/**
 * The kept triangles of a geometry, in rising order, and then new ones. With `room`, memory to write into or
 * none, it also leaves some to spare for the next.
 */
function assembleGeometry(
  source: BufferGeometry,
  layout: VertexLayout,
  kept: ArrayLike<number>,
  keptCount: number,
  pieces: Float32Array[],
  room?: BufferGeometry | null,
): BufferGeometry {
  const runs: [first: number, end: number][] = []
  for (let i = 0; i < keptCount; i++) {
    const run = runs[runs.length - 1]
    if (run?.[1] === kept[i]) run[1]++
    else runs.push([kept[i]!, kept[i]! + 1])
  }
  const { stride } = layout
  const vertices = pieces.reduce((sum, piece) => sum + piece.length / stride, keptCount * 3)
  const geometry = new BufferGeometry()
  const flat = flatArrays(source, layout)
  for (const [i, { name, size, off, ctor, normalized }] of layout.entries.entries()) {
    const from = flat[i]!
    const old = room === undefined ? undefined : (room?.attributes[name]?.array ?? null)
    const out = arrayFrom(old, ctor, vertices * size) as Float32Array
    let at = 0
    for (const [first, end] of runs) {
      out.set(from.subarray(first * 3 * size, end * 3 * size) as Float32Array, at)
      at += (end - first) * 3 * size
    }
    for (const piece of pieces)
      for (let v = off; v < piece.length; v += stride)
        for (let s = v; s < v + size; s++) out[at++] = piece[s]!
    geometry.setAttribute(name, new BufferAttribute(out, size, normalized))
  }
  return geometry
}

/** Fresh memory costs more than the copy, so an array that is no longer needed is written over. */
function arrayFrom(old: TypedArray | null | undefined, ctor: ArrayKind, length: number): TypedArray {
  if (old === undefined) return new ctor(length)
  const bytes = length * ctor.BYTES_PER_ELEMENT
  if (old && old.buffer.byteLength >= bytes) return new ctor(old.buffer, 0, length)
  return new ctor(new ArrayBuffer(Math.ceil((bytes * 1.2) / 8) * 8), 0, length)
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

let _polygon = new Float64Array(64)
let _rest = new Float64Array(64)

/** How a channel and a triangle meet. */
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
  if (holds) return 'holds'

  // No side of the solid parts them, yet it may pass beside the triangle: see whether anything is left inside.
  for (let i = 0; i < 3; i++) {
    _polygon[i] = a[off + i]!
    _polygon[i + 3] = b[off + i]!
    _polygon[i + 6] = c[off + i]!
  }
  let count = 3
  for (let i = 0; i < planes.length; i++) {
    const { n, d } = planes[i]!
    let left = 0
    let [px, py, pz] = [_polygon[count * 3 - 3]!, _polygon[count * 3 - 2]!, _polygon[count * 3 - 1]!]
    let before = n.x * px + n.y * py + n.z * pz - d
    for (let k = 0; k < count; k++) {
      const x = _polygon[k * 3]!
      const y = _polygon[k * 3 + 1]!
      const z = _polygon[k * 3 + 2]!
      const height = n.x * x + n.y * y + n.z * z - d
      if (height > 0 !== before > 0) {
        const t = before / (before - height)
        _rest[left * 3] = px + (x - px) * t
        _rest[left * 3 + 1] = py + (y - py) * t
        _rest[left++ * 3 + 2] = pz + (z - pz) * t
      }
      if (height <= 0) {
        _rest[left * 3] = x
        _rest[left * 3 + 1] = y
        _rest[left++ * 3 + 2] = z
      }
      px = x
      py = y
      pz = z
      before = height
    }
    if (left < 3) return 'apart'
    ;[_polygon, _rest] = [_rest, _polygon]
    count = left
  }
  return 'crosses'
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

function isNear(prism: HolePrism, spheres: Float32Array, e: number): boolean {
  const sphere = prismSphere(prism)
  const x = spheres[e * 4]!
  const y = spheres[e * 4 + 1]!
  const z = spheres[e * 4 + 2]!
  const radius = spheres[e * 4 + 3]!
  const limit = sphere[3] + radius
  const dx = x - sphere[0]
  const dy = y - sphere[1]
  const dz = z - sphere[2]
  if (dx * dx + dy * dy + dz * dz >= limit * limit) return false
  return nearPrism(prism, x, y, z, radius)
}

export interface CutOptions {
  /** Kept between calls with the same geometry. */
  cache?: CutCache | null
  /** The channels that came or went since the cache was filled; without them everything is cut anew. */
  changed?: HolePrism[] | null
  /** `INTERIOR_CELL` for what lies inside the body. */
  cell?: number
  /** A geometry that nobody reads any more, if there is one: its memory is used again. */
  room?: BufferGeometry | null
}

/** Takes the channels out of a mesh. */
export function cutByPrisms(
  geometry: BufferGeometry,
  prisms: HolePrism[],
  { cache, changed, cell = 1, room }: CutOptions = {},
): BufferGeometry {
  const layout = vertexLayout(geometry)
  const table = triangleTable(geometry)
  const { spheres, hangs, count } = table
  const prismsOf = prismsByBones(prisms)
  const changedOf = cache && changed ? prismsByBones(changed) : null
  const kept = new Uint32Array(count)
  let keptCount = 0
  const pieces: Float32Array[] = []
  for (let e = 0; e < count; e++) {
    const on = hangs[e]!
    let result = changedOf ? cache![e] : undefined
    if (result === undefined || changedOf!(on).some(prism => isNear(prism, spheres, e))) {
      let near: HolePrism[] | null = null
      for (const prism of prismsOf(on)) if (isNear(prism, spheres, e)) (near ??= []).push(prism)
      result = near && cutOne(layout, readTriangle(layout, table, e), near, cell)
      if (cache) cache[e] = result
    }
    if (result) pieces.push(result)
    else kept[keptCount++] = e
  }
  const cut = assembleGeometry(geometry, layout, kept, keptCount, pieces, room)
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
