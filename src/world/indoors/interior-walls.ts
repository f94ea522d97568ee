// The walls of a house, cut round their doors and windows. A door that opens leaves a gap to walk through; windows
// and the doors to other maps leave the wall closed.
import { BoxGeometry, type BufferAttribute, Color } from 'three'
import { hashStr, rng, rngOf } from '../../shared/random'
import { fitModelToBox } from '../geo'
import { catalogModel, renderMode } from '../models/catalog'
import { FLOOR_SLAB } from '../models/flat-shapes'
import { FINAL_HOOKS } from '../registre'
import { doorPanel } from '../scene/doors'
import type { BatchBuilder, InteriorFloor, MapItem, MapWorld, Point2, WallOpening } from '../types'
import { WALL_THICKNESS } from './interior-openings'
import { wallReach } from './wall-joints'
import { windowFill } from './windows'

/**
 * How a kind of wall looks; wallPiece reads it for each piece it builds.
 */
interface WallKind {
  material: string
  color: string
  /** Its texture runs on along the wall, once from floor to ceiling. */
  papered: boolean
}

const kind = (material: string, color: string, papered: boolean): WallKind => ({ material, color, papered })
/**
 * Also what wallPiece uses for a wall whose kind is missing or unknown.
 */
const PLAIN = kind('wallpaper', '#b8a888', true)

export const WALL_KINDS: ReadonlyMap<string, WallKind> = new Map([
  ['mur', PLAIN],
  ['cloison', kind('wallpaper', '#a8b0a0', true)],
  ['mur porteur', kind('wallpaper', '#b0a08a', true)],
  ['mur effondré', kind('stone', '#7a766c', false)],
  ['grillage', kind('wire', '#8a8a88', false)],
])

/** Metres of wall for one width of wallpaper. */
const PAPER = 1.2
/** Closed between a wall and the floor above it. */
const SMALL_GAP = 0.3
/**
 * How far a sill or a lintel reaches into the wall on either side of its opening.
 */
const LAP = 0.015

/**
 * One straight run between two points of the wall. `openings` holds only those of this run, sorted
 * by where they start, and their `a` and `b` are distances from `p`.
 */
interface Segment {
  p: Point2
  yaw: number
  length: number
  openings: WallOpening[]
}

/**
 * Goes through the wall's segments twice over: drawSegment builds what is seen, closeSegment what
 * stops a walker. placeOpenings must have run before, or doors and windows would be walled up.
 */
export function addWall(world: MapWorld, item: MapItem): void {
  const floor = world.floorOf(item)
  const { wallBatch, elevation, height } = floor
  const pts = item.pts!
  const thickness = item.thickness || WALL_THICKNESS
  // When this hook draws a wire wall, the pieces below are not built. Its openings and colliders
  // still are.
  const railing = item.kind === 'grillage' && renderMode() === 'final' ? FINAL_HOOKS.balustrade : undefined
  railing?.(world, item)

  // Seeded by the wall's id and shared by all its segments, so a broken wall gets the same outline
  // at each build.
  const random = rng(hashStr(item.id))
  const openings = world.openings.get(item.id) ?? []
  for (let k = 0; k + 1 < pts.length; k++) {
    const [p, q] = [pts[k], pts[k + 1]]
    const length = Math.hypot(q[0] - p[0], q[1] - p[1])
    // Points that coincide give no direction to build along. `k` still counts them, so the
    // openings of later segments keep their index.
    if (length < 0.01) continue
    const segment: Segment = {
      p,
      length,
      yaw: -Math.atan2(q[1] - p[1], q[0] - p[0]),
      openings: openings.filter(opening => opening.k === k).sort((a, b) => a.a - b.a),
    }
    // Extra length at both ends for the joints with other walls. Only the drawing uses it; the
    // colliders run from 0 to `length`.
    const [before, after] = wallReach(world, item, k)
    wallBatch.frame(p[0], elevation, p[1], segment.yaw, () => {
      const piece = (from: number, to: number, low: number, high: number) => {
        if (!railing) wallPiece(wallBatch, from, to, low, high, thickness, height, item, random)
      }
      drawSegment(world, floor, item, segment, thickness, [-before, length + after], piece)
    })
    closeSegment(world, floor.id, item, segment, thickness / 2)
  }
  wallBatch.id = null
  if (item.name) {
    world.label(item.name, pts[0][0], elevation + height + 0.3, pts[0][1], { max: 15, floor: floor.id })
  }
}

type Piece = (from: number, to: number, low: number, high: number) => void

/**
 * Works along the segment with a cursor: solid wall up to an opening, the sill under a window, the
 * lintel above, then the door or window itself. It needs the openings sorted by `a`.
 */
function drawSegment(
  world: MapWorld,
  floor: InteriorFloor,
  wall: MapItem,
  segment: Segment,
  thickness: number,
  [start, end]: Point2,
  piece: Piece,
): void {
  const { wallBatch } = floor
  const height = ceilingOf(world, floor)
  wallBatch.id = wall.id
  let cursor = start
  for (const opening of segment.openings) {
    const { a, b, top, item, door, sill = 0 } = opening
    // Where openings overlap the cursor may already be past `a`; wallPiece drops a piece of
    // negative length.
    piece(cursor, a, 0, height)
    if (!door) piece(a, b, 0, sill)
    piece(a, b, top, height)
    // The panel or window goes under its own item's id, and the wall's id must be restored before
    // the next piece.
    wallBatch.id = item.id
    if (!placeOpeningModel(world, floor, segment, opening, thickness)) {
      if (door) doorPanel(wallBatch, opening, thickness, world, floor)
      else windowFill(wallBatch, opening, thickness, world, floor)
    }
    wallBatch.id = wall.id
    // A narrow opening inside a wider one must not pull the cursor back, or wall would fill the
    // wider one.
    cursor = Math.max(cursor, b)
  }
  piece(cursor, end, 0, height)
}

/** The walls end at the underside of the floor above, when there is one just over them. */
function ceilingOf({ floors }: MapWorld, { elevation, height }: InteriorFloor): number {
  const top = elevation + height
  const above = floors.find(floor => floor.elevation > top)
  // With a top at 2.8 and the next floor at 3, the gap is 0.2 less the slab. A gap of SMALL_GAP or
  // more stays open.
  const gap = above ? above.elevation - FLOOR_SLAB - top : 0
  return gap > 0 && gap < SMALL_GAP ? height + gap : height
}

/**
 * Answers false when the catalogue has no model, which tells drawSegment to draw a plain door or
 * window instead.
 */
function placeOpeningModel(
  world: MapWorld,
  { elevation }: InteriorFloor,
  { p, yaw }: Segment,
  { a, b, top, item, sill = 0 }: WallOpening,
  thickness: number,
): boolean {
  const model = catalogModel(item)
  if (!model) return false
  const middle = (a + b) / 2
  const x = p[0] + middle * Math.cos(yaw)
  // The yaw is the negated angle of the wall, hence the minus: for a wall running towards +y it is
  // −90°, and the opening lies at `p[1] + middle`.
  const z = p[1] - middle * Math.sin(yaw)
  // Slightly deeper than the wall, so that their faces do not coincide.
  const depth = thickness + 0.04
  const placement = fitModelToBox(model, x, elevation + sill, z, yaw, b - a, depth, top - sill)
  world.placeModel(item, model.root, placement)
  return true
}

/** The colliders' round ends meet the edges of the doors. */
function closeSegment(
  { obstacles }: MapWorld,
  floorId: string,
  wall: MapItem,
  { p, yaw, length, openings }: Segment,
  half: number,
): void {
  const close = (from: number, to: number) => {
    if (to <= from) return
    const [c, s] = [Math.cos(yaw), -Math.sin(yaw)]
    // A collapsed wall stops walkers but not the camera.
    const blocksCamera = wall.kind !== 'mur effondré'
    obstacles.seg(
      p[0] + from * c,
      p[1] + from * s,
      p[0] + to * c,
      p[1] + to * s,
      half,
      floorId,
      null,
      blocksCamera,
    )
  }
  let from = 0
  for (const { a, b, door, item } of openings) {
    // Windows and doors that lead to another map leave the collider whole.
    if (!door || item.to) continue
    // With a wall 0.15 thick and a door from 1 to 1.9, the colliders stop at 0.925 and resume at
    // 1.975; their round ends of 0.075 then reach exactly the door's edges.
    close(from, a - half)
    from = Math.max(from, b + half)
  }
  close(from, length)
}

/** A piece of wall in the frame of its segment, from `low` to `high` above the floor. */
export function wallPiece(
  batch: BatchBuilder,
  from: number,
  to: number,
  low: number,
  high: number,
  thickness: number,
  floorHeight: number,
  wall: MapItem,
  random: () => number,
): void {
  // Also drops the empty and negative pieces that overlapping openings or a full-height opening
  // produce.
  if (to - from < 0.01 || high - low < 0.01) return
  const { material, color, papered } = WALL_KINDS.get(wall.kind ?? '') ?? PLAIN
  if (wall.kind === 'mur effondré') {
    for (let x = from; x < to - 0.01; x += 0.5) {
      const length = Math.min(0.5, to - x)
      // Each half metre ends between a quarter and three quarters of the storey: 0.7 to 2.1 for a
      // height of 2.8. A lintel that starts at 2.1 therefore vanishes.
      const top = Math.min(high, floorHeight * (0.25 + 0.5 * random()))
      if (top > low + 0.05) batch.box(length, top - low, thickness, x + length / 2, low, 0, color, material)
    }
  } else if (wall.kind === 'grillage') {
    batch.box(to - from, high - low, 0.02, (from + to) / 2, low, 0, color, material)
    for (let x = from; x <= to; x += 2) batch.box(0.06, high - low, 0.06, x, low, 0, '#5a5a5a', 'metal')
  } else {
    // what spans an opening rests in the wall beside it
    const lap = low > 0 || high < floorHeight ? LAP : 0
    const box = new BoxGeometry(to - from + 2 * lap, high - low, thickness)
    box.translate((from + to) / 2, (low + high) / 2, 0)
    if (papered) hangPaper(box, floorHeight)
    // `keep` preserves the coordinates set by hangPaper, and without jitter the pieces of one wall
    // have one tone.
    batch.geo(box, toneOf(wall, color), material, { jitter: 0, ...(papered && { uv: 'keep' }) })
  }
}

/** A wall is lighter or darker than its neighbours as a whole: its pieces must not show. */
function toneOf({ id }: MapItem, color: string): Color {
  // The factor lies between 0.94 and 1.06 and depends on the id alone, so each piece of a wall
  // gets the same one.
  return new Color(color).multiplyScalar(1 + (rngOf(`ton:${id}`)() - 0.5) * 0.12)
}

/**
 * Takes texture coordinates from the position in the segment, not from the box, so the pattern
 * runs on across pieces. A point 3 along the wall gets u = 2.5; halfway up it gets v = 0.5.
 */
function hangPaper(box: BoxGeometry, floorHeight: number): void {
  const { position, normal, uv } = box.attributes as Record<string, BufferAttribute>
  for (let i = 0; i < position.count; i++) {
    // The end faces have no extent along the wall, so they use the thickness instead.
    const u = Math.abs(normal.getX(i)) > 0.5 ? position.getZ(i) : position.getX(i)
    const flat = Math.abs(normal.getY(i)) > 0.5
    // A wall may rise a little past the storey's height to meet the slab above; the clamp stops
    // the paper from starting again there.
    uv.setXY(i, u / PAPER, flat ? position.getZ(i) : Math.min(1, position.getY(i) / floorHeight))
  }
}
