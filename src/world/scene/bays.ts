// A straight line from a car's open door to its bumper would close the ground between them. Things with such a bay are
// cut in two, each with an outline of its own.
import { convexHull, pointInPolygon, pointsBounds, polygonEdgeDistance } from '../geo'
import type { Point2 } from '../types'

/** Dada's radius, and how far his middle must get into an outline for a bay. */
const BODY = 0.35
const DEPTH = 0.1
const CELL = 0.1
/** Square metres of an outline: no smaller one has room for a bay, and larger things are rocks. */
const [SMALLEST, LARGEST] = [1, 16]
/** Directions and metres between the cuts that are tried. */
const TURNS = 8
const SHIFT = 0.1
/** A cut must spare this share of the outline, and a thing is cut so often at most. */
const GAIN = 0.05
const CUTS = 3

/** The points of a thing in groups, whose outlines leave open what a body gets into. */
export function withoutBays(points: readonly Point2[], cuts = CUTS): (readonly Point2[])[] {
  const outline = convexHull(points)
  const area = areaOf(outline)
  if (!cuts || area < SMALLEST || area > LARGEST || !hasBay(points, outline)) return [points]
  const [a, b] = bestCut(points)
  if (areaOf(convexHull(a)) + areaOf(convexHull(b)) > (1 - GAIN) * area) return [points]
  return [...withoutBays(a, cuts - 1), ...withoutBays(b, cuts - 1)]
}

function hasBay(points: readonly Point2[], outline: readonly Point2[]): boolean {
  const [x0, z0, x1, z1] = pointsBounds(outline)
  const margin = BODY + 2 * CELL
  const columns = Math.ceil((x1 - x0 + 2 * margin) / CELL) + 1
  const rows = Math.ceil((z1 - z0 + 2 * margin) / CELL) + 1
  const reached = new Uint8Array(columns * rows)
  const reach = Math.ceil(BODY / CELL)
  for (const [x, z] of onePerCell(points, CELL / 4)) {
    const i = (x - x0 + margin) / CELL
    const j = (z - z0 + margin) / CELL
    for (let b = Math.round(j) - reach; b <= Math.round(j) + reach; b++)
      for (let a = Math.round(i) - reach; a <= Math.round(i) + reach; a++)
        if ((a - i) ** 2 + (b - j) ** 2 < (BODY / CELL) ** 2) reached[b * columns + a] = 1
  }
  const file = [0]
  reached[0] = 1
  for (let place = file.pop(); place !== undefined; place = file.pop()) {
    const [i, j] = [place % columns, Math.floor(place / columns)]
    const [x, z] = [x0 - margin + i * CELL, z0 - margin + j * CELL]
    if (pointInPolygon(outline, x, z) && polygonEdgeDistance(outline, x, z) > DEPTH) return true
    for (const [a, b] of [
      [i + 1, j],
      [i - 1, j],
      [i, j + 1],
      [i, j - 1],
    ]) {
      if (a < 0 || b < 0 || a >= columns || b >= rows || reached[b * columns + a]) continue
      reached[b * columns + a] = 1
      file.push(b * columns + a)
    }
  }
  return false
}

/** By the straight line that leaves the two smallest outlines. */
function bestCut(points: readonly Point2[]): [Point2[], Point2[]] {
  // in the order that an outline is made in, which is then quick
  const few = [...onePerCell(points, 2 * CELL)].sort(([ax, ay], [bx, by]) => ax - bx || ay - by)
  let best = { nx: 1, nz: 0, at: Number.NEGATIVE_INFINITY }
  let least = Number.POSITIVE_INFINITY
  for (let turn = 0; turn < TURNS; turn++) {
    const [nx, nz] = [Math.cos((turn * Math.PI) / TURNS), Math.sin((turn * Math.PI) / TURNS)]
    const along = few.map(([x, z]) => x * nx + z * nz)
    const [from, to] = [Math.min(...along), Math.max(...along)]
    for (let at = from + SHIFT; at < to; at += SHIFT) {
      const area = [few.filter((_, k) => along[k] < at), few.filter((_, k) => along[k] >= at)]
        .map(side => areaOf(convexHull(side)))
        .reduce((a, b) => a + b)
      if (area >= least) continue
      least = area
      best = { nx, nz, at }
    }
  }
  const { nx, nz, at } = best
  return [points.filter(([x, z]) => x * nx + z * nz < at), points.filter(([x, z]) => x * nx + z * nz >= at)]
}

/** Most points of a thing stand above each other. */
function onePerCell(points: readonly Point2[], size: number): Iterable<Point2> {
  const cells = new Map<number, Point2>()
  for (const p of points) cells.set(Math.round(p[0] / size) * 0x100000 + Math.round(p[1] / size), p)
  return cells.values()
}

function areaOf(outline: readonly Point2[]): number {
  let twice = 0
  for (const [i, [x, z]] of outline.entries()) {
    const [nextX, nextZ] = outline[(i + 1) % outline.length]
    twice += x * nextZ - nextX * z
  }
  return Math.abs(twice) / 2
}
