// Opens bullet channels in skinned meshes, and clips them where a limb came off. Each operation reads one
// geometry and returns another; who replaces a mesh's geometry disposes of it.
import type { BufferGeometry, TypedArray, Vector3 } from 'three'
import type { CutCache, CutPlane, HolePrism, UvRect } from '../types'
import { blankGeometry, smallArray } from './buffers'
import { vertexBone } from './cutplane'
import { cutTriangle } from './pierce'
import { apart, Facet, Offcuts, Polygon, sphereOf, type VertexLayout, vertexLayout } from './polygon'
import { bonesReached, nearPrism } from './prism'

/** What lies inside the body or on it is cut so much coarser than the skin. */
export const INTERIOR_CELL = 2
const UV_SLACK = 1e-5
/** A bone with a smaller share doesn't count as moving a vertex. */
const LEAST_SHARE = 0.01

// ------------------------------------------------------------------------------------------ triangles

type Index = ArrayLike<number> | null

interface TriangleTable {
  version: number
  index: Index
  count: number
  /** Centre and radius of each triangle. */
  spheres: Float32Array
  /** The bone of each triangle's first corner, −1 without skinning. */
  bones: Int32Array
  /** All bones that each triangle hangs on, a bit for each; every bit without skinning. */
  hangs: Int32Array
}

const _tables = new WeakMap<BufferGeometry, TriangleTable>()

function versionOf({ attributes: { position } }: BufferGeometry): number {
  return position && 'version' in position ? position.version : 0
}

const indexOf = (geometry: BufferGeometry): Index => geometry.index?.array ?? null
const trianglesOf = ({ index, attributes }: BufferGeometry): number =>
  Math.floor((index ?? attributes.position!).count / 3)

/** The vertex at corner `k` of triangle `e`. */
export const cornerOf = (index: Index, e: number, k: number): number =>
  index ? index[e * 3 + k]! : e * 3 + k

/** What the tests ask of each triangle; kept with the geometry until its positions change. */
export function triangleTable(geometry: BufferGeometry): TriangleTable {
  const version = versionOf(geometry)
  const known = _tables.get(geometry)
  if (known?.version === version) return known
  const { position, skinIndex, skinWeight } = geometry.attributes
  const index = indexOf(geometry)
  const count = trianglesOf(geometry)
  const spheres = smallArray(Float32Array, count * 4)
  const bones = smallArray(Int32Array, count)
  const hangs = smallArray(Int32Array, count)
  const p = position!.array
  const indices = skinIndex?.array
  const weights = skinWeight?.array
  for (let e = 0; e < count; e++) {
    const a = cornerOf(index, e, 0)
    const b = cornerOf(index, e, 1)
    const c = cornerOf(index, e, 2)
    const x = (p[a * 3]! + p[b * 3]! + p[c * 3]!) / 3
    const y = (p[a * 3 + 1]! + p[b * 3 + 1]! + p[c * 3 + 1]!) / 3
    const z = (p[a * 3 + 2]! + p[b * 3 + 2]! + p[c * 3 + 2]!) / 3
    let far = 0
    let bits = 0
    for (let k = 0; k < 3; k++) {
      const v = cornerOf(index, e, k)
      far = Math.max(far, apart(p, v * 3, x, y, z))
      if (indices && weights)
        for (let i = v * 4; i < v * 4 + 4; i++) if (weights[i]! > LEAST_SHARE) bits |= 1 << indices[i]!
    }
    spheres[e * 4] = x
    spheres[e * 4 + 1] = y
    spheres[e * 4 + 2] = z
    spheres[e * 4 + 3] = Math.sqrt(far)
    bones[e] = bits && !(bits & (bits - 1)) ? 31 - Math.clz32(bits) : vertexBone(geometry, a)
    hangs[e] = bits || -1
  }
  const table = { version, index, count, spheres, bones, hangs }
  _tables.set(geometry, table)
  return table
}

const _flats = new WeakMap<BufferGeometry, { version: number; arrays: TypedArray[] }>()

/** The attributes with three vertices for each triangle. An indexed geometry is written out once. */
function flatArrays(geometry: BufferGeometry, { entries }: VertexLayout): TypedArray[] {
  const index = indexOf(geometry)
  if (!index) return entries.map(({ array }) => array)
  const version = versionOf(geometry)
  const known = _flats.get(geometry)
  if (known?.version === version) return known.arrays
  const arrays = entries.map(({ array, size, ctor }) => {
    const out = smallArray(ctor, index.length * size)
    let at = 0
    for (let i = 0; i < index.length; i++)
      for (let s = index[i]! * size; s < (index[i]! + 1) * size; s++) out[at++] = array[s]!
    return out
  })
  _flats.set(geometry, { version, arrays })
  return arrays
}

/** Works out ahead of time what the first cut of a geometry would wait for. */
export function prepareForCuts(geometry: BufferGeometry): void {
  triangleTable(geometry)
  flatArrays(geometry, vertexLayout(geometry))
  sphereOf(geometry)
}

/** Triangles that stay as they are, in rising order: the first of each run, and the one after its last. */
type Runs = number[]

function keepTriangle(runs: Runs, e: number): void {
  if (runs.length && runs[runs.length - 1] === e) runs[runs.length - 1] = e + 1
  else runs.push(e, e + 1)
}

/** The runs of a source's triangles, and then new ones, given as the records of their vertices. */
export function assembleGeometry(
  layout: VertexLayout,
  pieces: Float32Array[],
  source?: BufferGeometry,
  runs: Runs = [],
): BufferGeometry {
  const { entries, stride } = layout
  let vertices = 0
  for (let i = 0; i < runs.length; i += 2) vertices += 3 * (runs[i + 1]! - runs[i]!)
  for (const piece of pieces) vertices += piece.length / stride
  const geometry = blankGeometry(entries, vertices)
  const flat = source && runs.length ? flatArrays(source, layout) : []
  for (let k = 0; k < entries.length; k++) {
    const { name, size, off } = entries[k]!
    const out = geometry.attributes[name]!.array
    let at = 0
    for (let i = 0; i < runs.length; i += 2)
      at = copyValues(flat[k]!, runs[i]! * 3 * size, runs[i + 1]! * 3 * size, out, at)
    for (let i = 0; i < pieces.length; i++) at = copyColumn(pieces[i]!, off, size, stride, out, at)
  }
  return geometry
}

/** Fewer values than this are copied faster one by one. */
const SHORT_RUN = 64

function copyValues(from: TypedArray, first: number, end: number, out: TypedArray, at: number): number {
  if (end - first > SHORT_RUN) out.set(from.subarray(first, end), at)
  else for (let i = first; i < end; i++) out[at + i - first] = from[i]!
  return at + end - first
}

function copyColumn(
  from: Float32Array,
  off: number,
  size: number,
  stride: number,
  out: TypedArray,
  at: number,
) {
  for (let v = off; v < from.length; v += stride) for (let s = v; s < v + size; s++) out[at++] = from[s]!
  return at
}

/** What is left of a mesh still fits into the sphere round all of it. */
function leftOf(source: BufferGeometry, layout: VertexLayout, runs: Runs, pieces: Float32Array[] = []) {
  const left = assembleGeometry(layout, pieces, source, runs)
  left.boundingSphere = sphereOf(source).clone()
  return left
}

/** A part that may be much smaller than its mesh gets a sphere of its own. */
function partOf(source: BufferGeometry, layout: VertexLayout, runs: Runs, pieces: Float32Array[] = []) {
  const part = assembleGeometry(layout, pieces, source, runs)
  sphereOf(part)
  return part
}

// ------------------------------------------------------------------------------------------- channels

export interface CutOptions {
  /** Kept between calls with the same geometry. */
  cache?: CutCache | null
  /** The channels that came or went since the cache was filled; without them everything is cut anew. */
  changed?: HolePrism[] | null
  /** `INTERIOR_CELL` for what lies inside the body. */
  cell?: number
}

/** Takes the channels out of a mesh. A body's neighbouring limb is spared. */
export function cutByPrisms(
  geometry: BufferGeometry,
  prisms: HolePrism[],
  { cache, changed, cell = 1 }: CutOptions = {},
): BufferGeometry {
  const layout = vertexLayout(geometry)
  const table = triangleTable(geometry)
  const { index, count } = table
  const all = new Search(geometry, prisms)
  const recent = cache && changed ? new Search(geometry, changed) : null
  const facet = new Facet(layout)
  const runs: Runs = []
  const pieces: Float32Array[] = []
  for (let e = 0; e < count; e++) {
    let result = recent ? cache![e] : undefined
    if (result === undefined || recent!.near(table, e)) {
      result = null
      const near = all.near(table, e)
      if (near) {
        facet.load(cornerOf(index, e, 0), cornerOf(index, e, 1), cornerOf(index, e, 2))
        if (cutTriangle(facet, all.found, near, cell)) result = recordsOf(facet)
      }
      if (cache) cache[e] = result
    }
    if (!result) keepTriangle(runs, e)
    else if (result.length) pieces.push(result)
  }
  return leftOf(geometry, layout, runs, pieces)
}

const GONE = new Float32Array(0)

function recordsOf(facet: Facet): Float32Array {
  if (!facet.count) return GONE
  const records = smallArray(Float32Array, facet.count * facet.layout.stride)
  facet.write(records)
  return records
}

/** Finds the channels that may touch a triangle of one mesh. */
class Search {
  readonly found: HolePrism[] = []
  private readonly prisms: HolePrism[]
  private readonly reaches: number[]
  private readonly bones: number

  constructor(geometry: BufferGeometry, prisms: HolePrism[]) {
    const { center, radius } = sphereOf(geometry)
    this.prisms = prisms.filter(prism => nearPrism(prism, center.x, center.y, center.z, radius))
    this.reaches = this.prisms.map(bonesReached)
    this.bones = this.reaches.reduce((all, bits) => all | bits, 0)
  }

  /** How many there are; they stand first in `found`. */
  near({ spheres, hangs }: TriangleTable, e: number): number {
    const on = hangs[e]!
    if (!(on & this.bones)) return 0
    const { prisms, reaches, found } = this
    const x = spheres[e * 4]!
    const y = spheres[e * 4 + 1]!
    const z = spheres[e * 4 + 2]!
    const radius = spheres[e * 4 + 3]!
    let count = 0
    for (let i = 0; i < prisms.length; i++)
      if (on & reaches[i]! && nearPrism(prisms[i]!, x, y, z, radius)) found[count++] = prisms[i]!
    return count
  }
}

// --------------------------------------------------------------------------------------------- planes

const _rest = new Polygon()
const _corner = [0.5, 0.5, 0.5]

const heightOver = (n: Vector3, d: number, p: TypedArray, vertex: number): number =>
  n.x * p[vertex * 3]! + n.y * p[vertex * 3 + 1]! + n.z * p[vertex * 3 + 2]! - d

/** Keeps what stays on the body, or what left with the severed side. */
export function clipByPlanes(
  geometry: BufferGeometry,
  planes: CutPlane[],
  keepSevered = false,
): BufferGeometry {
  const layout = vertexLayout(geometry)
  const p = layout.by.position!.array
  const index = indexOf(geometry)
  const facet = new Facet(layout)
  const offcuts = new Offcuts()
  const runs: Runs = []
  const side = keepSevered ? -1 : 1
  const dressed = planes.filter(plane => plane.worn)
  const applies = (plane: CutPlane, vertex: number): boolean => {
    const bone = vertexBone(geometry, vertex)
    if (!plane.bones.has(bone)) return false
    if (!plane.limit) return true
    for (let axis = 0; axis < 3; axis++) _corner[axis] = p[vertex * 3 + axis]!
    return plane.limit(_corner, bone)
  }
  for (let e = 0, count = trianglesOf(geometry); e < count; e++) {
    const a = cornerOf(index, e, 0)
    const b = cornerOf(index, e, 1)
    const c = cornerOf(index, e, 2)
    let worn = null
    for (const plane of dressed)
      if (plane.bones.has(vertexBone(geometry, a))) worn ??= plane.worn!(geometry, a, b, c)
    if (worn) {
      if ((worn === 'leaves') === keepSevered) keepTriangle(runs, e)
      continue
    }
    let whole = false
    let straddled = false
    for (let i = 0; i < planes.length; i++) {
      const { n, d } = planes[i]!
      const beyond =
        Number(heightOver(n, d, p, a) > 0) +
        Number(heightOver(n, d, p, b) > 0) +
        Number(heightOver(n, d, p, c) > 0)
      if (!beyond || !applies(planes[i]!, a)) continue
      if (beyond === 3) whole = true
      else straddled = true
    }
    if (!straddled || (whole && !keepSevered)) {
      if (whole === keepSevered) keepTriangle(runs, e)
      continue
    }
    _rest.set()
    let left = true
    for (let i = 0; i < planes.length && left; i++) {
      if (!applies(planes[i]!, a)) continue
      const { n, d } = planes[i]!
      const h = side * heightOver(n, d, p, a)
      left = _rest.splitPolygon(h, side * heightOver(n, d, p, b) - h, side * heightOver(n, d, p, c) - h)
    }
    if (!left) continue
    facet.load(a, b, c)
    facet.fan(_rest)
    offcuts.add(facet)
  }
  return (keepSevered ? partOf : leftOf)(geometry, layout, runs, [offcuts.records])
}

/** Whether a plane may take something off a mesh. */
export function planeTouches(geometry: BufferGeometry, { n, d }: CutPlane): boolean {
  const { center, radius } = sphereOf(geometry)
  return radius > 0 && n.dot(center) - d > -radius
}

// ------------------------------------------------------------------------------------ texture regions

export function inRects(rects: UvRect[], u: number, v: number): boolean {
  for (let i = 0; i < rects.length; i++) {
    const r = rects[i]!
    if (u >= r[0] - UV_SLACK && u <= r[2] + UV_SLACK && v >= r[1] - UV_SLACK && v <= r[3] + UV_SLACK)
      return true
  }
  return false
}

/** Whether the middle of a triangle is painted from one of these rectangles. */
export function paintedFrom(rects: UvRect[], uv: TypedArray, a: number, b: number, c: number): boolean {
  const u = (uv[a * 2]! + uv[b * 2]! + uv[c * 2]!) / 3
  return inRects(rects, u, (uv[a * 2 + 1]! + uv[b * 2 + 1]! + uv[c * 2 + 1]!) / 3)
}

/** Drops the triangles that are painted from these rectangles, or all others. The same geometry when all stay. */
export function filterByUvRects(
  geometry: BufferGeometry,
  rects: UvRect[],
  attribute = 'uv',
  keepInside = false,
): BufferGeometry {
  const uv = geometry.attributes[attribute]?.array
  const index = indexOf(geometry)
  const count = trianglesOf(geometry)
  const runs: Runs = []
  for (let e = 0; e < count; e++) {
    const inside =
      uv !== undefined &&
      paintedFrom(rects, uv, cornerOf(index, e, 0), cornerOf(index, e, 1), cornerOf(index, e, 2))
    if (inside === keepInside) keepTriangle(runs, e)
  }
  if (!count || (runs[0] === 0 && runs[1] === count)) return geometry
  return (keepInside ? partOf : leftOf)(geometry, vertexLayout(geometry), runs)
}
