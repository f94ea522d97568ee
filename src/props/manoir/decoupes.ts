// What a wall's dressing must leave free: doors and windows, sides without a wall, galleries, furniture.

import { clamp } from '../../shared/maths'
import type { InteriorFloor, Point2 } from '../../world/types'
import {
  cleanPolygon,
  insetCorners,
  itemsOn,
  measure,
  roomEdges,
  roomsOn,
  storeyOf,
  wallSegments,
} from './plan'
import { MANOR_DIMENSIONS } from './style'
import type { Dressing, Wall, WallCut, WallFrame } from './types'

/** No drape hangs in front of these. */
// biome-ignore format: a list
const TALL_WALL_FURNITURE = new Set(['bibliothèque', 'casier', 'armoire', 'horloge', 'cheminée', 'vaisselier', 'râtelier', 'racines'])

/** What a kind keeps clear of sconces and drapes; any other 0.6. */
// biome-ignore format: a table
const WALL_FURNITURE_HALF_WIDTH = new Map(Object.entries({
  tableau: 0.85, graffiti: 0.8, 'tête de cerf': 0.5, cheminée: 1.8, bibliothèque: 1, casier: 1,
  armoire: 0.7, horloge: 0.35, console: 0.75, râtelier: 0.8, sonnettes: 0.85, chaînes: 0.6,
  racines: 1.3, lit: 1, commode: 0.65, bureau: 1, autel: 1.1,
}))

/** Open stretches up to this long are dressed over. */
const LEAST_GAP = 0.25

type Span = [from: number, to: number]
type WallRect = [u0: number, u1: number, y0: number, y1: number]

export function surveyWall(dressing: Dressing, frame: WallFrame, index: number): Wall {
  const { world, floor, e, H } = dressing
  const mezzanines = world.floors.filter(
    f => f !== floor && f.elevation > e + 0.5 && f.elevation < e + H - 0.5,
  )
  const galleries = mezzanineGaps(dressing, frame, mezzanines)
  const inner = innerGaps(dressing, frame)
  const openings = openingCuts(dressing, frame, mezzanines, galleries, inner)
  const { gaps, covered } = openStretches(dressing, frame, openings)
  const furniture = nearbyFurniture(dressing, frame)
  return { ...frame, index, cuts: [...openings, ...gaps, ...galleries, ...inner], covered, furniture }
}

/** The rectangles of the band y0..y1 that no cut covers. */
export function freeWallRects(length: number, y0: number, y1: number, cuts: readonly WallCut[]): WallRect[] {
  const kept = cuts
    .filter(c => c.y0 < y1 && c.y1 > y0 && c.u1 > 0 && c.u0 < length)
    .sort((a, b) => a.y0 - b.y0)
  const ends = kept.flatMap(c => [clamp(c.u0, 0, length), clamp(c.u1, 0, length)])
  const breaks = [...new Set([0, length, ...ends])].sort((a, b) => a - b)
  const rects: WallRect[] = []
  for (let i = 1; i < breaks.length; i++) {
    const [u0, u1] = [breaks[i - 1], breaks[i]]
    const middle = (u0 + u1) / 2
    let level = y0
    for (const cut of kept) {
      if (cut.u0 >= middle || cut.u1 <= middle) continue
      if (cut.y0 > level) rects.push([u0, u1, level, cut.y0])
      level = Math.max(level, cut.y1)
    }
    if (level < y1) rects.push([u0, u1, level, y1])
  }
  return rects
}

/** The abscissae of a segment that lies along the room's edge, within `reach` of it. */
function spanAlong({ start, corner, d, n }: WallFrame, a: Point2, b: Point2, reach: number): Span | null {
  if (Math.abs(measure(start, a, n)) > reach || Math.abs(measure(start, b, n)) > reach) return null
  const [ua, ub] = [measure(corner, a, d), measure(corner, b, d)]
  return [Math.min(ua, ub), Math.max(ua, ub)]
}

/** Above a gallery's floor, the wall is the gallery's to dress, from one of its dressed corners to the next. */
function mezzanineGaps({ world, e, H }: Dressing, frame: WallFrame, mezzanines: InteriorFloor[]): WallCut[] {
  const { corner, d, length } = frame
  const gaps: WallCut[] = []
  for (const { id, elevation } of mezzanines) {
    for (const { pts } of roomsOn(world, id)) {
      const outline = cleanPolygon(pts)
      const corners = insetCorners(roomEdges(outline, wallSegments(world, id)))
      for (const [i, a] of outline.entries()) {
        const next = (i + 1) % outline.length
        if (!spanAlong(frame, a, outline[next], 0.1)) continue
        const [u0, u1] = [corners[i], corners[next]]
          .map(p => clamp(measure(corner, p, d), 0, length))
          .sort((p, q) => p - q)
        if (u1 - u0 > LEAST_GAP) gaps.push({ u0, u1, y0: elevation - e - MANOR_DIMENSIONS.slab, y1: H + 1 })
      }
    }
  }
  return gaps
}

/** Where a room inside this one stands at the same wall, it is that room's to dress. */
function innerGaps({ within, H }: Dressing, frame: WallFrame): WallCut[] {
  return within.flatMap(({ outline, top }) =>
    outline.flatMap((a, i) => {
      const span = spanAlong(frame, a, outline[(i + 1) % outline.length], 0.1)
      if (!span || span[1] <= 0 || span[0] >= frame.length) return []
      return { u0: span[0], u1: span[1], y0: -1, y1: top < H ? top : H + 1 }
    }),
  )
}

function openingCuts(
  { world, storey, e, segments }: Dressing,
  frame: WallFrame,
  mezzanines: InteriorFloor[],
  galleries: WallCut[],
  inner: WallCut[],
): WallCut[] {
  const { corner, d, n, off, length } = frame
  const cuts: WallCut[] = []
  /** Near a corner, an opening in the neighbouring wall lies within reach of this one too. */
  const isHere = (id: string) =>
    segments.some(({ wall, a, b }) => wall.id === id && spanAlong(frame, a, b, off + 0.35))
  const all = [...world.openings].flatMap(([id, openings]) => openings.map(opening => ({ id, ...opening })))
  for (const { id: wall, item, door, sill = 0, top } of all) {
    const upstairs = mezzanines.find(({ id }) => id === storeyOf(item))
    if (!upstairs && (storeyOf(item) !== storey || !isHere(wall))) continue
    const dy = upstairs ? upstairs.elevation - e : 0
    const u = measure(corner, [item.x, item.y], d)
    if (Math.abs(measure(corner, [item.x, item.y], n)) > off + 0.35 || u < -0.5 || u > length + 0.5) continue
    if (upstairs && galleries.some(({ u0, u1 }) => u0 < u && u < u1)) continue
    if (inner.some(({ u0, u1, y1 }) => u0 < u && u < u1 && dy < y1)) continue
    const half = (item.width || (door ? 0.9 : 1)) / 2
    cuts.push({
      u0: u - half,
      u1: u + half,
      y0: dy + (door ? 0 : sill),
      y1: dy + top,
      opening: { door, dy, item },
    })
  }
  return cuts
}

function openStretches(
  { segments, H }: Dressing,
  frame: WallFrame,
  openings: WallCut[],
): { gaps: WallCut[]; covered: number } {
  const { length, off } = frame
  const walled: Span[] = []
  for (const { wall, a, b } of segments) {
    const span = wall.kind !== 'grillage' && spanAlong(frame, a, b, off + 0.3)
    if (!span || span[1] + 0.2 <= 0 || span[0] - 0.2 >= length) continue
    walled.push([Math.max(0, span[0] - 0.2), Math.min(length, span[1] + 0.2)])
  }
  const gaps: WallCut[] = []
  const offer = (u0: number, u1: number) => {
    const isOpening = openings.some(cut => cut.u1 > u0 + 0.05 && cut.u0 < u1 - 0.05)
    if (u1 - u0 > LEAST_GAP && !isOpening) gaps.push({ u0, u1, y0: -1, y1: H + 1 })
  }
  let reached = 0
  let covered = 0
  for (const [from, to] of walled.sort((a, b) => a[0] - b[0])) {
    offer(reached, from)
    if (to <= reached) continue
    covered += to - Math.max(reached, from)
    reached = to
  }
  offer(reached, length)
  return { gaps, covered }
}

function nearbyFurniture(
  { world, storey }: Dressing,
  { corner, d, n, length }: WallFrame,
): Wall['furniture'] {
  return itemsOn(world, 'furniture', storey).flatMap(({ x, y, kind = '' }) => {
    const u = measure(corner, [x, y], d)
    if (Math.abs(measure(corner, [x, y], n)) >= 0.9 || u <= -1 || u >= length + 1) return []
    return { u, half: WALL_FURNITURE_HALF_WIDTH.get(kind) ?? 0.6, tall: TALL_WALL_FURNITURE.has(kind) }
  })
}
