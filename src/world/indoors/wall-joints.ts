// Where the walls of a house meet, one of them owns the corner and the others stop at its face: walls that ran into
// each other would shimmer there.

import type { MapItem, MapWorld, Point2 } from '../types'
import { WALL_THICKNESS } from './interior-openings'

/** These let one look through, and close no corner. */
const OPEN_KINDS: ReadonlySet<string> = new Set(['mur effondré', 'grillage'])

/** How deep a wall's end sits in the wall that it meets. */
const SEAT = 0.03

interface Segment {
  wall: MapItem
  p: Point2
  /** Direction, and length. */
  u: Point2
  length: number
  half: number
}

const _segments = new WeakMap<MapWorld, Map<string, Segment[]>>()

/**
 * How far a wall's segment `k` runs past its two ends, in metres: half a thickness where it stands free, less or
 * nothing where another wall closes the corner.
 */
export function wallReach(world: MapWorld, wall: MapItem, k: number): [number, number] {
  const all = solidSegments(world, world.floorOf(wall).id)
  const mine = segmentOf(wall, k)
  const { u, length, p } = mine
  const q: Point2 = [p[0] + u[0] * length, p[1] + u[1] * length]
  // an open wall is in no list: every solid one comes before it
  const found = all.findIndex(segment => segment.wall === wall && segment.p === p)
  const order = found < 0 ? all.length : found
  return [reachAt(all, mine, order, p, [-u[0], -u[1]]), reachAt(all, mine, order, q, u)]
}

/** `out` points away from the segment at this end. */
function reachAt(all: readonly Segment[], mine: Segment, order: number, end: Point2, out: Point2): number {
  let reach: number | null = null
  const note = (value: number) => {
    reach = reach === null ? value : Math.min(reach, value)
  }
  for (const [i, other] of all.entries()) {
    if (i === order) continue
    const [dx, dz] = [end[0] - other.p[0], end[1] - other.p[1]]
    const along = dx * other.u[0] + dz * other.u[1]
    const slack = mine.half + 0.02
    if (along < -slack || along > other.length + slack) continue
    if (Math.abs(dz * other.u[0] - dx * other.u[1]) > other.half + slack) continue
    const straight = Math.abs(other.u[0] * out[0] + other.u[1] * out[1])
    if (straight > 0.99) {
      if (continues(other, end, out)) note(0)
    } else if (straight < 0.1) {
      // metres from this end to the other wall's middle line
      const line = (other.p[0] - end[0]) * out[0] + (other.p[1] - end[1]) * out[1]
      const inside = along > slack && along < other.length - slack
      const passes =
        inside || all.some(next => next !== other && next.p !== mine.p && runsOn(other, next, end))
      // a little way in: walls that only touched would let light through the seam
      note(passes || i < order ? line - other.half + SEAT : line + other.half)
    } else note(0)
  }
  return reach ?? mine.half
}

/** The other wall begins where this one ends, and goes on in the same line. */
function continues({ p, u, length }: Segment, end: Point2, out: Point2): boolean {
  const ahead = (s: number) => (p[0] + u[0] * s - end[0]) * out[0] + (p[1] + u[1] * s - end[1]) * out[1]
  const [a, b] = [ahead(0), ahead(length)]
  return Math.min(a, b) > -0.02 && Math.min(a, b) < 0.02
}

/** `next` carries `other` on through the point where both end. */
function runsOn(other: Segment, next: Segment, end: Point2): boolean {
  if (Math.abs(other.u[0] * next.u[0] + other.u[1] * next.u[1]) < 0.99) return false
  const middle = (other.p[0] + (other.u[0] * other.length) / 2 - end[0]) * other.u[0]
  const across = (other.p[1] + (other.u[1] * other.length) / 2 - end[1]) * other.u[1]
  const away = Math.sign(middle + across) || 1
  return continues(next, end, [-away * other.u[0], -away * other.u[1]])
}

function solidSegments(world: MapWorld, floorId: string): Segment[] {
  let floors = _segments.get(world)
  if (!floors) _segments.set(world, (floors = new Map()))
  let segments = floors.get(floorId)
  if (segments) return segments
  floors.set(floorId, (segments = []))
  for (const wall of world.map.items) {
    if (wall.type !== 'wall' || OPEN_KINDS.has(wall.kind ?? '') || !wall.pts) continue
    if (world.floorOf(wall).id !== floorId) continue
    for (let k = 0; k + 1 < wall.pts.length; k++) {
      const segment = segmentOf(wall, k)
      if (segment.length >= 0.01) segments.push(segment)
    }
  }
  return segments
}

function segmentOf(wall: MapItem, k: number): Segment {
  const [p, q] = [wall.pts![k], wall.pts![k + 1]]
  const length = Math.hypot(q[0] - p[0], q[1] - p[1])
  const u: Point2 = [(q[0] - p[0]) / (length || 1), (q[1] - p[1]) / (length || 1)]
  return { wall, p, u, length, half: (wall.thickness || WALL_THICKNESS) / 2 }
}
