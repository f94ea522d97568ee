// What bullet channels leave of one triangle. One channel is cut out exactly; where several overlap, the triangle is
// torn into small pieces, which stay or go.

import type { HolePrism } from '../types'
import { type Facet, Polygon, WHOLE } from './polygon'

/** Where channels overlap, skin is cut into pieces of this size, and twice that inside the body. */
const MIN_CELL = 0.006
const PIECES_MAX = 20000
/** Halvings after which a triangle of any size has come down to its cell. */
const DEPTH_MAX = 16
/** Twice the area, in m², below which a triangle is only an edge. */
const NO_AREA = 1e-10
/** Corners this close, in metres, are one. */
const SAME_POINT = 1e-7
const PLANES = 12
/** Channels through one triangle: twice as many as a body keeps. */
const CHANNELS_MAX = 256

export function minCellEdge({ hole }: HolePrism, cell = 1): number {
  return cell * Math.max(MIN_CELL, 0.32 * Math.min(hole.r, hole.rOut ?? hole.r))
}

/** For each channel and each of its planes, the height over it: at the first corner, and its change along u and v. */
const _lines = new Float64Array(CHANNELS_MAX * PLANES * 3)
/** For each channel, the square of its cell's edge. */
const _cells = new Float64Array(CHANNELS_MAX)
/** A stack of the channels that cross a piece: each one's number, then the planes that it crosses, a bit for each. */
const _near = new Int32Array(CHANNELS_MAX * 2 * (DEPTH_MAX + 2))
/** A stack of pieces, six values each: the whole triangle, and one for every halving. */
const _pieces = new Float64Array(6 * (DEPTH_MAX + 1))
const _hole = new Polygon()
/** Of the whole triangle: twice its area, and the square of its longest edge. */
const _whole = { area: 0.5, longest: 0.5 }

/** What `meet` says of a channel that misses a piece, and of one that holds it whole. */
const APART = -1
const HOLDS = 0

/** Has the facet keep what the channels leave of it; false when they all miss it. */
export function cutTriangle(facet: Facet, prisms: HolePrism[], count: number, cell = 1): boolean {
  const x = facet.place(0, 0)
  const y = facet.place(0, 1)
  const z = facet.place(0, 2)
  const ux = facet.place(1, 0) - x
  const uy = facet.place(1, 1) - y
  const uz = facet.place(1, 2) - z
  const vx = facet.place(2, 0) - x
  const vy = facet.place(2, 1) - y
  const vz = facet.place(2, 2) - z
  let found = 0
  for (let p = 0; p < count && found < CHANNELS_MAX; p++) {
    const { planes } = prisms[p]!
    let i = 0
    for (let at = found * PLANES * 3; i < planes.length; i++, at += 3) {
      const { n, d } = planes[i]!
      const h = (_lines[at] = n.x * x + n.y * y + n.z * z - d)
      const hu = (_lines[at + 1] = n.x * ux + n.y * uy + n.z * uz)
      const hv = (_lines[at + 2] = n.x * vx + n.y * vy + n.z * vz)
      if (h > 0 && h + hu > 0 && h + hv > 0) break
    }
    if (i < planes.length) continue
    _cells[found] = minCellEdge(prisms[p]!, cell) ** 2
    _near[found * 2] = found
    _near[found++ * 2 + 1] = (1 << planes.length) - 1
  }
  if (!found) return false
  const uu = ux * ux + uy * uy + uz * uz
  const vv = vx * vx + vy * vy + vz * vz
  const uv = ux * vx + uy * vy + uz * vz
  _whole.area = Math.sqrt(Math.max(0, uu * vv - uv * uv))
  _whole.longest = Math.max(uu, vv, uu + vv - 2 * uv)
  _pieces.set(WHOLE)
  return subdivideNearPrisms(facet, 0, 0, found * 2)
}

/** The corners of a triangle's four quarters, each as the middle of two of its own. */
const QUARTERS = Int8Array.of(0, 0, 0, 1, 2, 0, 0, 1, 1, 1, 1, 2, 2, 0, 1, 2, 2, 2, 0, 1, 1, 2, 2, 0)

/** Cuts the piece of this depth by the channels that stand in `_near` from `first` to `end`; false when it stays whole. */
function subdivideNearPrisms(facet: Facet, depth: number, first: number, end: number): boolean {
  const piece = depth * 6
  let top = end
  let least = Infinity
  for (let i = first; i < end; i += 2) {
    const channel = _near[i]!
    const crossed = meet(channel, _near[i + 1]!, piece)
    if (crossed === HOLDS) return true
    if (crossed === APART) continue
    _near[top++] = channel
    _near[top++] = crossed
    least = Math.min(least, _cells[channel]!)
  }
  if (top === end) return keepPiece(facet, piece)
  if (top === end + 2) return clipOutsidePrism(facet, piece, end)
  const small = _whole.longest <= least * (1 << depth) * (1 << depth)
  if (small || depth === DEPTH_MAX || facet.count > 3 * PIECES_MAX) return tear(facet, piece, end, top)

  const before = facet.count
  let cut = false
  for (let q = 0; q < QUARTERS.length; q += 6) {
    for (let k = 0; k < 6; k += 2) {
      const one = piece + 2 * QUARTERS[q + k]!
      const other = piece + 2 * QUARTERS[q + k + 1]!
      _pieces[piece + 6 + k] = (_pieces[one]! + _pieces[other]!) / 2
      _pieces[piece + 7 + k] = (_pieces[one + 1]! + _pieces[other + 1]!) / 2
    }
    cut = subdivideNearPrisms(facet, depth + 1, end, top) || cut
  }
  if (cut) return true
  // Four whole quarters are one triangle.
  facet.count = before
  return keepPiece(facet, piece)
}

function keepPiece(facet: Facet, piece: number): false {
  for (let k = piece; k < piece + 6; k += 2) facet.keep(_pieces, k)
  return false
}

/** How a channel meets a piece that lies inside all its planes but these: `APART`, `HOLDS`, or those that cross it. */
function meet(channel: number, planes: number, piece: number): number {
  let crossed = 0
  /** The corners that lie outside, a bit for each. */
  let outside = 0
  for (let left = planes; left; left &= left - 1) {
    const at = lineOf(channel, left)
    const h = _lines[at]!
    const hu = _lines[at + 1]!
    const hv = _lines[at + 2]!
    const beyond =
      (h + hu * _pieces[piece]! + hv * _pieces[piece + 1]! > 0 ? 1 : 0) |
      (h + hu * _pieces[piece + 2]! + hv * _pieces[piece + 3]! > 0 ? 2 : 0) |
      (h + hu * _pieces[piece + 4]! + hv * _pieces[piece + 5]! > 0 ? 4 : 0)
    if (beyond === 7) return APART
    if (beyond) crossed |= left & -left
    outside |= beyond
  }
  // No side of the solid parts them, yet its edge may pass beside the piece.
  return outside === 7 && !findHole(channel, crossed, piece) ? APART : crossed
}

/** Where the first of these planes stands in `_lines`. */
const lineOf = (channel: number, planes: number): number =>
  (channel * PLANES + 31 - Math.clz32(planes & -planes)) * 3

/** Leaves in `_hole` what lies of a piece inside a channel; false when nothing does. */
function findHole(channel: number, planes: number, piece: number): boolean {
  _hole.set(_pieces, piece)
  for (let left = planes; left; left &= left - 1) {
    const at = lineOf(channel, left)
    if (!_hole.splitPolygon(_lines[at]!, _lines[at + 1]!, _lines[at + 2]!)) return false
  }
  return true
}

/** Whether the channel at this place of `_near` holds a point of its piece. */
function holds(near: number, u: number, v: number): boolean {
  for (let left = _near[near + 1]!; left; left &= left - 1) {
    const at = lineOf(_near[near]!, left)
    if (_lines[at]! + _lines[at + 1]! * u + _lines[at + 2]! * v > 0) return false
  }
  return true
}

/** A smallest piece among several channels: one that alone holds a corner cuts it, else its middle decides. */
function tear(facet: Facet, piece: number, first: number, end: number): boolean {
  const p = _pieces
  const middleU = (p[piece]! + p[piece + 2]! + p[piece + 4]!) / 3
  const middleV = (p[piece + 1]! + p[piece + 3]! + p[piece + 5]!) / 3
  let holder = -1
  let holders = 0
  let gone = false
  for (let i = first; i < end; i += 2) {
    let k = piece
    while (k < piece + 6 && !holds(i, p[k]!, p[k + 1]!)) k += 2
    if (k === piece + 6) continue
    holder = i
    holders++
    gone ||= holds(i, middleU, middleV)
  }
  return holders === 1 ? clipOutsidePrism(facet, piece, holder) : gone || keepPiece(facet, piece)
}

/**
 * Keeps the ring between a piece and the hole in it: both are walked round together. New corners lie only round the
 * hole, so that the neighbours still fit, in any pose.
 */
function clipOutsidePrism(facet: Facet, piece: number, near: number): boolean {
  const corners = findHole(_near[near]!, _near[near + 1]!, piece) ? distinctCorners() : 0
  // It only touches a corner or an edge.
  if (corners < 3) return keepPiece(facet, piece)
  const { points } = _hole
  const round = corners * 2
  let j = 0
  for (let k = 2; k < round; k += 2)
    if (turn(_pieces, piece, piece + 2, points, k) < turn(_pieces, piece, piece + 2, points, j)) j = k
  let left = corners
  for (let edge = 0; edge < 6; edge += 2) {
    const from = piece + edge
    const to = piece + ((edge + 2) % 6)
    const then = piece + ((edge + 4) % 6)
    keepTriangle(facet, _pieces, from, to, points, j)
    // On to the hole's corner that is nearest to the next edge.
    for (; left; left--) {
      const next = (j + 2) % round
      if (edge < 4 && turn(_pieces, to, then, points, next) >= turn(_pieces, to, then, points, j)) break
      keepTriangle(facet, points, next, j, _pieces, to)
      j = next
    }
  }
  return true
}

/** Drops the corners of `_hole` that lie on the one before; answers how many are left. */
function distinctCorners(): number {
  const { points, count } = _hole
  let lastU = points[count * 2 - 2]!
  let lastV = points[count * 2 - 1]!
  let left = 0
  for (let k = 0; k < count * 2; k += 2) {
    const u = points[k]!
    const v = points[k + 1]!
    if (((u - lastU) ** 2 + (v - lastV) ** 2) * _whole.longest <= SAME_POINT ** 2) continue
    points[left++] = lastU = u
    points[left++] = lastV = v
  }
  return left >> 1
}

/** Twice the area between an edge of `p` and a point of `q`, as a share of the same for the whole triangle. */
const turn = (p: Float64Array, a: number, b: number, q: Float64Array, c: number): number =>
  (p[b]! - p[a]!) * (q[c + 1]! - p[a + 1]!) - (p[b + 1]! - p[a + 1]!) * (q[c]! - p[a]!)

function keepTriangle(facet: Facet, p: Float64Array, a: number, b: number, q: Float64Array, c: number): void {
  // What has no area lies along an edge that piece and hole share.
  if (turn(p, a, b, q, c) * _whole.area <= NO_AREA) return
  facet.keep(p, a)
  facet.keep(p, b)
  facet.keep(q, c)
}
