// The pipes that hang under a boiler room's ceiling: ten along its longer side, a few across.

import { type Material, Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import { pick } from '../../shared/random'
import { UP } from '../../shared/space'
import { ball, hoop, ORIGIN, orientAlong, toward } from '../meubles/solides'
import { CELLAR_MATERIALS as M } from './matieres'
import { type BoilerRoom, BRACKET, BRIGHT, DOORWAYS } from './tuyauterie-plan'

/**
 * Works in the room's own directions, along and across, and turns to x and z only through
 * `Layout.point`. `layoutOf` boxes in the outline, picks the longer side and collects the
 * furniture that reaches the ceiling. `longRun` and `crossRun` then choose a height, have
 * `without` cut the run around those obstacles, and give each piece left its pipe and hangers. As
 * the box may be larger than the room, both also ask `room.contains` before they hang anything.
 */
type Span = readonly [from: number, to: number]

/** A rectangle by its spans along the room and across it. */
interface Area {
  long: Span
  cross: Span
}

interface Layout extends Area {
  point(long: number, y: number, cross: number): Vector3
  /** What rises to the ceiling. */
  obstacles: Area[]
}

// biome-ignore format: a table
const PIPEWORK_FOOTPRINTS = new Map([['chaudière', [5.4, 2.8]], ['cocon', [2.2, 2.2]]])
/** Share of the way across, radius, material. */
// biome-ignore format: a table
const LONG_RUNS = [
  [0.12, 0.05, M.pipe], [0.2, 0.08, M.redPipe], [0.27, 0.035, M.lagging], [0.35, 0.06, M.zincPipe], [0.43, 0.04, M.greenPipe],
  [0.5, 0.11, M.pipe], [0.58, 0.045, M.redPipe], [0.66, 0.07, M.zincPipe], [0.74, 0.035, M.lagging], [0.82, 0.06, M.pipe],
] as const

export function ceilingRuns(room: BoilerRoom): void {
  const layout = layoutOf(room)
  for (let j = 0; j < LONG_RUNS.length; j++) longRun(room, layout, j)
  // The first pipe across is 2.2 from one end; the next follow 3.6 to 4.8 apart and stop 1.5 short
  // of the other.
  for (let at = layout.long[0] + 2.2; at < layout.long[1] - 1.5; at += 3.6 + 1.2 * room.b.R())
    crossRun(room, layout, at)
}

function layoutOf(room: BoilerRoom): Layout {
  const [xs, zs] = [0, 1].map((axis): Span => {
    const values = room.outline.map(p => p[axis])
    return [Math.min(...values), Math.max(...values)]
  })
  // A square room counts as running along x.
  const alongX = xs[1] - xs[0] >= zs[1] - zs[0]
  const area = (x: Span, z: Span): Area => (alongX ? { long: x, cross: z } : { long: z, cross: x })
  // An item's `y` is z in the world.
  const obstacles = room.items.flatMap(({ type, kind = '', x = Number.NaN, y: z = Number.NaN, rot = 0 }) => {
    const size = PIPEWORK_FOOTPRINTS.get(kind)
    if (type !== 'furniture' || !size || !room.contains(new Vector3(x, 0, z))) return []
    // A rotation that is no multiple of 180 swaps the sides: at 90 degrees, 5.4 by 2.8 becomes 2.8
    // by 5.4.
    const [w, d] = rot % 180 ? [size[1], size[0]] : size
    return [area([x - w / 2, x + w / 2], [z - d / 2, z + d / 2])]
  })
  return {
    ...area(xs, zs),
    obstacles,
    point: (a, y, c) => (alongX ? new Vector3(a, y, c) : new Vector3(c, y, a)),
  }
}

function longRun(room: BoilerRoom, { long, cross, obstacles, point }: Layout, j: number): void {
  const [share, r, material] = LONG_RUNS[j]
  // Runs take turns on three levels 0.14 apart. The thickest, number 5, has its axis 0.57 under
  // the ceiling: 0.18 + 0.11 + 0.28.
  const [c, y] = [lerp(...cross, share), room.ceiling - 0.18 - r - 0.14 * (j % 3)]
  // Left out if its underside would hang into the height kept for doorways, or if neither end,
  // taken 0.6 in from the box, lies in the room.
  if (y - r < room.floor + DOORWAYS || !widened(long, -0.6).some(end => room.contains(point(end, y, c))))
    return
  // `point` adds no offset, so this is a unit direction.
  const along = point(1, 0, 0)
  const gaps = obstacles.filter(area => within(area.cross, c)).map(area => area.long)
  for (const [start, end] of without(widened(long, -0.5), gaps, 0)) {
    hungPipe(room, point(start, y, c), point(end, y, c), r, material())
    if (material === M.lagging) room.bands(point(start, y, c), along, 0.5, end - start, r)
    for (let a = start + 0.8; a < end - 0.4; a += 1.5) {
      hanger(room, point(a, y + r, c))
      room.b.add(hoop(r + 0.008, 0.006, 4, 10, point(a, y, c), along), M.iron(), BRACKET)
    }
    // Each run starts its flanges 0.4 further on than the one before, so they don't line up across
    // the room.
    for (let a = start + 2.1 + 0.4 * j; a < end - 1; a += 3.4) room.pipeFlange(point(a, y, c), along, r)
  }
}

function crossRun(room: BoilerRoom, { cross, obstacles, point }: Layout, at: number): void {
  const { R } = room.b
  // Its axis is 0.62 to 0.82 under the ceiling, lower than that of any long run.
  const [r, y] = [0.04 + 0.03 * R(), room.ceiling - 0.62 - 0.2 * R()]
  const material = pick(R, [M.redPipe, M.greenPipe, M.pipe, M.zincPipe])
  if (y - r < room.floor + DOORWAYS) return
  // Obstacles are widened by 0.3 along the room here, and the margin of 0.3 below does the same
  // across it.
  const gaps = obstacles.filter(area => within(widened(area.long, 0.3), at)).map(area => area.cross)
  for (const [start, end] of without(widened(cross, -0.45), gaps, 0.3)) {
    const [from, to] = [point(at, y, start), point(at, y, end)]
    // Both ends are tested, since an outline that is no rectangle leaves corners of the box
    // outside.
    if (!room.contains(from) || !room.contains(to)) continue
    hungPipe(room, from, to, r, material())
    for (let c = start + 0.7; c < end - 0.3; c += 1.4) hanger(room, point(at, y + r, c))
    // `lerp` moves `from` itself to the middle, so this must stay the last use of it.
    if (end - start > 3) overheadValve(room, from.lerp(to, 0.5), point(0, 0, 1), r)
  }
}

/** Both its ends turn up into the ceiling. */
function hungPipe(room: BoilerRoom, from: Vector3, to: Vector3, r: number, material: Material): void {
  room.pipe(from, to, r, material)
  for (const end of [from, to]) {
    // The ball closes the corner between the pipe and its upright, which runs 0.05 into the
    // ceiling.
    room.b.add(ball(1.05 * r, end), material)
    room.pipe(end, end.clone().setY(room.ceiling + 0.05), r, material)
  }
}

function hanger(room: BoilerRoom, top: Vector3): void {
  room.b.beam(top, top.clone().setY(room.ceiling), 0.007, M.iron(), { ...BRACKET, seg: 4 })
}

function overheadValve({ b }: BoilerRoom, at: Vector3, along: Vector3, r: number): void {
  // Below the pipe: with a radius of 0.05 the wheel hangs 0.215 under its axis.
  const wheel = toward(at, UP, -1.9 * r - 0.12)
  b.add(orientAlong(ball(1.9 * r, ORIGIN, 8, 6, [1, 1.3, 1]), at, along), M.iron())
  b.beam(at, wheel, 0.016, M.iron(), { seg: 5 })
  b.add(hoop(0.11, 0.012, 5, 14, wheel), M.wheel(), BRIGHT)
}

function widened([from, to]: Span, by: number): Span {
  // A negative `by` narrows the span.
  return [from - by, to + by]
}

function within([from, to]: Span, at: number): boolean {
  return at >= from && at <= to
}

/** What is left of a span beside its gaps, `margin` away from them; stubs are dropped. */
function without(whole: Span, gaps: Span[], margin: number): Span[] {
  let spans = [whole]
  for (const [low, high] of gaps) {
    // Each gap cuts whatever the earlier ones left. From 0 to 10, a gap from 4 to 5 with margin
    // 0.3 leaves 0 to 3.7 and 5.3 to 10.
    spans = spans.flatMap(([from, to]): Span[] => {
      // A gap that only touches an end cuts nothing.
      if (to <= low || from >= high) return [[from, to]]
      const parts: Span[] = [
        [from, low - margin],
        [high + margin, to],
      ]
      // Also drops the pieces of negative length that appear when a gap reaches past the span's
      // end.
      return parts.filter(([a, b]) => b - a > 0.8)
    })
  }
  return spans
}
