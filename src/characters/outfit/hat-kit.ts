// What hats and helmets are made of: a shell lifted off the head and blown up over whatever pokes through,
// brims that tilt until they clear the hair, flat facets, small trims.

import { Vector3 } from 'three'
import { mod, TAU } from '../../shared/maths'
import { rayTriangle } from '../../shared/space'
import { PART_COLORS } from '../atlas'
import { BONE_INDEX } from '../rig'
import type { BodySegment, BuildContext, HatType, MeshBuilder, Rect, SkinWeights } from '../types'
import { type HeadColumn, hatLine, headColumn } from './hat-line'

const { abs, atan2, ceil, cos, hypot, max, min, round, sin } = Math

export type Uv = [x: number, y: number]
export const ON_HEAD: SkinWeights = [[BONE_INDEX.head, 1]]

// -------------------------------------------------------------------------------------------- rectangles

/** Left, top, right and bottom, as shares of a rectangle. */
export type Box = readonly [number, number, number, number]

/** From the centre of a rectangle's first texel to that of its last. */
export function rectPoint({ x, y, w, h }: Rect, u: number, v: number): Uv {
  return [x + 0.5 + u * (w - 1), y + 0.5 + v * (h - 1)]
}

export function rectCentre({ x, y, w, h }: Rect): Uv {
  return [x + w / 2, y + h / 2]
}

export function splitRect<K extends string>(rect: Rect, boxes: Record<K, Box>): Record<K, Rect> {
  const cut = {} as Record<K, Rect>
  for (const key of Object.keys(boxes) as K[]) {
    const [ua, va, ub, vb] = boxes[key]
    const x = rect.x + round(rect.w * ua)
    const y = rect.y + round(rect.h * va)
    cut[key] = { x, y, w: rect.x + round(rect.w * ub) - x, h: rect.y + round(rect.h * vb) - y }
  }
  return cut
}

// ------------------------------------------------------------------------------------ columns and frames

/** The head under a hat, along one azimuth, seen from inside. */
interface CrownColumn extends HeadColumn {
  /** The surface at an angle from the head's axis, lifted outward. */
  at(phi: number, lift: number): Vector3
  dist(phi: number): number
}
export interface HatColumn {
  /** From the azimuth that the hat calls its front. */
  offset: number
  column: CrownColumn
  /** Angle from the head's axis down to the hat line. */
  P: number
}

export function crownColumn(head: BodySegment, centre: Vector3, azimuth: number): CrownColumn {
  const column = headColumn(head, centre, azimuth)
  return {
    ...column,
    at: (phi, lift) =>
      column
        .dir(phi)
        .multiplyScalar(column.distAt(phi) + lift)
        .add(centre),
    dist: column.distAt,
  }
}

export function hatColumns(
  head: BodySegment,
  centre: Vector3,
  type: HatType,
  azimuth: number,
  offsets: readonly number[],
): HatColumn[] {
  return offsets.map(offset => {
    const column = crownColumn(head, centre, azimuth + offset)
    return { offset, column, P: column.phiOfT(hatLine(type, azimuth + offset)!) }
  })
}

/** A hat's own coordinates: x to its side, y up, z to its front. */
export interface HatFrame {
  origin: Vector3
  up: Vector3
  forward: Vector3
  side: Vector3
  loc(p: Vector3): Vector3
  glob(x: number, y: number, z: number): Vector3
}

export function hatFrame(origin: Vector3, up: Vector3, forward: Vector3, side: Vector3): HatFrame {
  return {
    origin,
    up,
    forward,
    side,
    loc(p) {
      const from = p.clone().sub(origin)
      return new Vector3(from.dot(side), from.dot(up), from.dot(forward))
    },
    glob: (x, y, z) =>
      origin.clone().addScaledVector(side, x).addScaledVector(up, y).addScaledVector(forward, z),
  }
}

/** Moves a point towards the centre by the distance, or away from it by a negative one. */
export function shiftRadial(centre: Vector3, distance: number): (p: Vector3) => Vector3 {
  return p => centre.clone().sub(p).setLength(distance).add(p)
}

/** Which stretch of a rising table, all of it within one turn, an angle lies in, and how far along. */
export function angleLookup(angles: readonly number[], angle: number): { i: number; f: number } {
  const a = mod(angle, TAU)
  let i = angles.length - 1
  while (i > 0 && angles[i] > a) i--
  const end = i + 1 < angles.length ? angles[i + 1] : TAU
  return { i, f: (a - angles[i]) / (end - angles[i]) }
}

/** The point of a closed ring at an angle, on the straight line between its neighbours. */
export function ringAt(ring: Vector3[], angles: readonly number[], angle: number): Vector3 {
  const { i, f } = angleLookup(angles, angle)
  return ring[i].clone().lerp(ring[(i + 1) % ring.length], f)
}

// ------------------------------------------------------------------------------------------------ facets

const _a = new Vector3()
const _b = new Vector3()
const _n = new Vector3()

/** A flat triangle or quad, turned to face a direction. */
export function emitFacet(builder: MeshBuilder, points: Vector3[], uvs: Uv[], facing: Vector3): void {
  const [p0, p1, p2, p3] = points
  if (p3) _n.crossVectors(_a.subVectors(p2, p0), _b.subVectors(p3, p1))
  else _n.crossVectors(_a.subVectors(p1, p0), _b.subVectors(p2, p0))
  if (_n.dot(facing) < 0) _n.negate()
  _n.normalize()
  const first = builder.count
  for (const [i, p] of points.entries()) builder.vertex(p, _n, uvs[i], ON_HEAD, PART_COLORS.extra)
  if (p3) builder.quad(first, first + 1, first + 2, first + 3, _n)
  else builder.tri(first, first + 1, first + 2, _n)
}

/** Joins two closed rings. `uv` gets the column and the side: 0 for ring A, 1 for ring B. */
export function emitBand(
  builder: MeshBuilder,
  a: Vector3[],
  b: Vector3[],
  uv: (i: number, side: 0 | 1) => Uv,
  facing: (i: number) => Vector3,
  skip?: (i: number) => boolean,
): void {
  a.forEach((_, i) => {
    if (skip?.(i)) return
    const next = (i + 1) % a.length
    emitFacet(
      builder,
      [a[i], a[next], b[next], b[i]],
      [uv(i, 0), uv(i + 1, 0), uv(i + 1, 1), uv(i, 1)],
      facing(i),
    )
  })
}

/** Closes a ring on one point. */
export function emitFan(
  builder: MeshBuilder,
  ring: Vector3[],
  apex: Vector3,
  uv: (i: number, side: 0 | 1) => Uv,
  facing: (i: number) => Vector3,
): void {
  ring.forEach((p, i) => {
    emitFacet(
      builder,
      [p, ring[(i + 1) % ring.length], apex],
      [uv(i, 0), uv(i + 1, 0), uv(i + 0.5, 1)],
      facing(i),
    )
  })
}

/** The outward side of a band's facets: from the centre to the middle of each. */
export function outwardOf(centre: Vector3, a: Vector3[], b: Vector3[]): (i: number) => Vector3 {
  return i =>
    a[i]
      .clone()
      .add(b[(i + 1) % b.length])
      .multiplyScalar(0.5)
      .sub(centre)
}

export function inwardOf(centre: Vector3, a: Vector3[], b: Vector3[]): (i: number) => Vector3 {
  const outward = outwardOf(centre, a, b)
  return i => outward(i).negate()
}

// ------------------------------------------------------------------------------------------------- shells

/** A point that a shell must pass outside of, and by how much. */
export interface Obstacle {
  point: Vector3
  margin: number
}

/** Points all over a triangle, about `spacing` apart. */
export function spreadOver(a: Vector3, b: Vector3, c: Vector3, spacing: number): Vector3[] {
  const n = max(1, ceil(max(a.distanceTo(b), b.distanceTo(c), c.distanceTo(a)) / spacing))
  const points: Vector3[] = []
  for (let i = 0; i <= n; i++) {
    for (let j = 0; i + j <= n; j++) {
      const point = a.clone().multiplyScalar((n - i - j) / n)
      points.push(point.addScaledVector(b, i / n).addScaledVector(c, j / n))
    }
  }
  return points
}

/** The middles of triangles. */
function middles(points: Vector3[], triangles: ArrayLike<number>): Vector3[] {
  const found: Vector3[] = []
  for (let i = 0; i < triangles.length; i += 3) {
    const [a, b, c] = [points[triangles[i]], points[triangles[i + 1]], points[triangles[i + 2]]]
    found.push(a.clone().add(b).add(c).divideScalar(3))
  }
  return found
}

/** What sticks out above a hat's line: nose bridge, ears, skull, and the shell of the hair. */
export function hatObstacles(builder: MeshBuilder, context: BuildContext, type: HatType): Obstacle[] {
  const { head } = context.parts
  const obstacles: Obstacle[] = []
  const add = (points: Vector3[], margin: number) => {
    for (const point of points) {
      const { t, th } = head.project(point)
      const line = hatLine(type, th)
      if (line !== null && t >= line + 0.02) obstacles.push({ point, margin })
    }
  }
  if (head.meshPositions) {
    add(head.meshPositions, 0.004)
    add(middles(head.meshPositions, head.meshTris ?? []), 0.004)
  }

  const { pos, col, idx } = builder
  const region = context.atlas.regions.hair
  const hair: (Vector3 | null)[] = []
  for (let i = 0; i < builder.count; i++) {
    const tagged = PART_COLORS.hair.every((value, c) => abs(col[3 * i + c] - value) < 0.0001)
    const inside = tagged && liesIn(builder, i, region)
    hair.push(inside ? new Vector3(pos[3 * i], pos[3 * i + 1], pos[3 * i + 2]) : null)
  }
  add(
    hair.filter(point => point !== null),
    0.003,
  )
  const strands: number[] = []
  for (let i = 0; i < idx.length; i += 3) {
    if (hair[idx[i]] && hair[idx[i + 1]] && hair[idx[i + 2]]) strands.push(idx[i], idx[i + 1], idx[i + 2])
  }
  add(middles(hair as Vector3[], strands), 0.003)
  return obstacles
}

/** Whether a vertex takes its colour from a region of the atlas, edges included. */
export function liesIn({ uv, S }: MeshBuilder, vertex: number, { x, y, w, h }: Rect): boolean {
  const u = uv[2 * vertex] * S
  const v = uv[2 * vertex + 1] * S
  return u >= x && u <= x + w && v >= y && v <= y + h
}

/**
 * Blows a shell up, seen from its centre, until every obstacle lies inside, then evens the bulges out. Moves
 * the points of the rings and the apex in place. With `sym` both sides of a head get the larger bulge; the
 * columns must then lie symmetrically about the first.
 */
export function inflateShell(
  centre: Vector3,
  rings: Vector3[][],
  apex: Vector3 | null,
  obstacles: Obstacle[],
  { skip, sym = true }: { skip?: (ring: number, column: number) => boolean; sym?: boolean } = {},
): void {
  const n = rings[0].length
  const triangles: [Vector3, Vector3, Vector3][] = []
  for (let k = 0; k + 1 < rings.length; k++) {
    for (let j = 0; j < n; j++) {
      if (skip?.(k, j)) continue
      const next = (j + 1) % n
      triangles.push([rings[k][j], rings[k][next], rings[k + 1][next]])
      triangles.push([rings[k][j], rings[k + 1][next], rings[k + 1][j]])
    }
  }
  if (apex) {
    const last = rings[rings.length - 1]
    for (let j = 0; j < n; j++) triangles.push([last[j], last[(j + 1) % n], apex])
  }
  const remembered = rings.map(ring => ring.map(p => p.distanceTo(centre)))

  for (let pass = 0; pass < 4; pass++) if (!grow(centre, triangles, obstacles)) break

  rings.forEach((ring, k) => {
    let growth = ring.map((p, j) => p.distanceTo(centre) - remembered[k][j])
    if (sym) {
      for (let j = 1; j < n / 2; j++) growth[j] = growth[n - j] = max(growth[j], growth[n - j])
    }
    for (let pass = 0; pass < 2; pass++) {
      const from = growth
      growth = from.map((g, j) => max(g, (from[(j + n - 1) % n] + from[(j + 1) % n]) / 2 - 0.002))
    }
    ring.forEach((p, j) => {
      p.sub(centre)
        .setLength(remembered[k][j] + growth[j])
        .add(centre)
    })
  })
}

/** One pass: false when nothing poked through. */
function grow(centre: Vector3, triangles: [Vector3, Vector3, Vector3][], obstacles: Obstacle[]): boolean {
  const cones = triangles.map(corners => {
    const dirs = corners.map(p => p.clone().sub(centre).normalize())
    const axis = dirs[0].clone().add(dirs[1]).add(dirs[2]).normalize()
    return { axis, limit: min(...dirs.map(dir => dir.dot(axis))) - 0.001 }
  })
  const factors = new Map<Vector3, number>()
  const u = new Vector3()
  for (const { point, margin } of obstacles) {
    const r = u.subVectors(point, centre).length()
    if (r === 0) continue
    u.divideScalar(r)
    for (let i = 0; i < triangles.length; i++) {
      if (u.dot(cones[i].axis) < cones[i].limit) continue
      const corners = triangles[i]
      const t = rayTriangle(centre, u, corners[0], corners[1], corners[2])
      if (t === 0) continue
      if (t < r + margin) {
        for (const corner of corners) {
          factors.set(corner, max(factors.get(corner) ?? 0, (r + margin) / t - 1))
        }
      }
      break
    }
  }
  for (const [point, g] of factors)
    if (g > 0)
      point
        .sub(centre)
        .multiplyScalar(1 + g)
        .add(centre)
  return factors.size > 0
}

// -------------------------------------------------------------------------------------------------- brims

export interface FrameBox {
  x0: number
  x1: number
  y0: number
  y1: number
  z0: number
  z1: number
}

/** In the hat's frame, all that was built inside the box and stands out from the base of the crown. */
export function brimObstacles(
  { pos, count }: MeshBuilder,
  frame: HatFrame,
  crownBase: (angle: number) => Vector3,
  box: FrameBox,
): Vector3[] {
  const found: Vector3[] = []
  const world = new Vector3()
  for (let i = 0; i < count; i++) {
    const p = frame.loc(world.set(pos[3 * i], pos[3 * i + 1], pos[3 * i + 2]))
    if (p.x < box.x0 || p.x > box.x1 || p.y < box.y0 || p.y > box.y1 || p.z < box.z0 || p.z > box.z1) continue
    const base = frame.loc(crownBase(atan2(p.x, p.z)))
    if (hypot(p.x, p.z) > hypot(base.x, base.z) + 0.006) found.push(p)
  }
  return found
}

/** Whether a brim between two rows of points passes over, or well under, every obstacle of the frame. */
export function brimClears(
  frame: HatFrame,
  inner: Vector3[],
  outer: Vector3[],
  obstacles: Vector3[],
  thickness: number,
  closed: boolean,
): boolean {
  const a = inner.map(frame.loc)
  const b = outer.map(frame.loc)
  const segments = closed ? a.length : a.length - 1
  for (let i = 0; i < segments; i++) {
    const next = (i + 1) % a.length
    for (const [p, q, r] of [
      [a[i], a[next], b[next]],
      [a[i], b[next], b[i]],
    ]) {
      const area = (q.x - p.x) * (r.z - p.z) - (r.x - p.x) * (q.z - p.z)
      if (abs(area) < 1e-10) continue
      for (const o of obstacles) {
        const v = ((o.x - p.x) * (r.z - p.z) - (r.x - p.x) * (o.z - p.z)) / area
        const w = ((q.x - p.x) * (o.z - p.z) - (o.x - p.x) * (q.z - p.z)) / area
        if (v < 0 || w < 0 || v + w > 1) continue
        const under = p.y + v * (q.y - p.y) + w * (r.y - p.y) - thickness
        if (under - 0.004 < o.y && o.y < under + thickness + 0.02) return false
      }
    }
  }
  return true
}

/** A slab between two rows of points; `centreLine` gives the point of the hat's middle beside a point. */
export function emitBrim(
  builder: MeshBuilder,
  up: Vector3,
  inner: Vector3[],
  outer: Vector3[],
  thickness: number,
  closed: boolean,
  rects: { top: Rect; under: Rect; edge: Rect },
  centreLine: (p: Vector3) => Vector3,
): void {
  const n = inner.length
  const segments = closed ? n : n - 1
  const down = up.clone().negate()
  const below = (p: Vector3) => p.clone().addScaledVector(up, -thickness)
  const lowInner = inner.map(below)
  const lowOuter = outer.map(below)
  const edge = rectCentre(rects.edge)
  const edges = [edge, edge, edge, edge]
  for (let i = 0; i < segments; i++) {
    const next = (i + 1) % n
    const u0 = min(1, i / segments)
    const u1 = min(1, (i + 1) / segments)
    const uvs = (rect: Rect) => [
      rectPoint(rect, u0, 0),
      rectPoint(rect, u1, 0),
      rectPoint(rect, u1, 1),
      rectPoint(rect, u0, 1),
    ]
    emitFacet(builder, [inner[i], inner[next], outer[next], outer[i]], uvs(rects.top), up)
    emitFacet(builder, [lowInner[i], lowInner[next], lowOuter[next], lowOuter[i]], uvs(rects.under), down)
    const outward = outer[i].clone().add(outer[next]).multiplyScalar(0.5).sub(centreLine(outer[i]))
    emitFacet(builder, [outer[i], outer[next], lowOuter[next], lowOuter[i]], edges, outward)
  }
  if (closed) return
  for (const [i, neighbour] of [
    [0, 1],
    [n - 1, n - 2],
  ]) {
    const away = outer[i].clone().sub(outer[neighbour])
    emitFacet(builder, [inner[i], outer[i], lowOuter[i], lowInner[i]], edges, away)
  }
}

// -------------------------------------------------------------------------------------------- small parts

export function emitPompom(
  builder: MeshBuilder,
  centre: Vector3,
  radius: number,
  up: Vector3,
  forward: Vector3,
  side: Vector3,
  uv: Uv,
): void {
  const hexagon = (height: number, turn: number) =>
    Array.from({ length: 6 }, (_, k) => {
      const angle = (TAU * (k + turn)) / 6
      return centre
        .clone()
        .addScaledVector(up, height * radius)
        .addScaledVector(forward, 0.92 * radius * cos(angle))
        .addScaledVector(side, 0.92 * radius * sin(angle))
    })
  const low = hexagon(-0.45, 0)
  const high = hexagon(0.45, 0.5)
  const bottom = centre.clone().addScaledVector(up, -0.8 * radius)
  const top = centre.clone().addScaledVector(up, 0.8 * radius)
  const facet = (...points: Vector3[]) => {
    const outward = points[0].clone().add(points[1]).add(points[2]).divideScalar(3).sub(centre)
    emitFacet(builder, points, [uv, uv, uv], outward)
  }
  for (let k = 0; k < 6; k++) {
    const next = (k + 1) % 6
    facet(low[k], low[next], bottom)
    facet(high[k], high[next], top)
    facet(low[k], low[next], high[k])
    facet(high[k], high[next], low[next])
  }
}

/** A short peg: the button of a cap, the stalk of a beret. */
export function emitStalk(
  builder: MeshBuilder,
  base: Vector3,
  axis: Vector3,
  reference: Vector3,
  sides: number,
  baseRadius: number,
  topRadius: number,
  height: number,
  uv: Uv,
): void {
  const l = reference.clone().addScaledVector(axis, -reference.dot(axis)).normalize()
  const w = new Vector3().crossVectors(axis, l)
  const ring = (radius: number, at: number) =>
    Array.from({ length: sides }, (_, k) => {
      const angle = (TAU * k) / sides
      return base
        .clone()
        .addScaledVector(axis, at)
        .addScaledVector(l, radius * cos(angle))
        .addScaledVector(w, radius * sin(angle))
    })
  const low = ring(baseRadius, -0.002)
  const high = ring(topRadius, height)
  const tip = base.clone().addScaledVector(axis, height + 0.0015)
  const constant = () => uv
  emitBand(builder, low, high, constant, outwardOf(base, low, high))
  emitFan(builder, high, tip, constant, () => axis)
}
