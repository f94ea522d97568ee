// Cuts the picture of a hand into pieces and packs them, as large as they fit, into a hand's small region.
import { Vector3 } from 'three'
import { HAND_IMAGE, PART_MESHES } from '../data'
import { BONE_INDEX } from '../rig'
import type { BodySegment, PartMesh, Rect, SkinWeights } from '../types'

type HandName = 'hand_L' | 'hand_R'
type Pair = [number, number]
/** Coordinates of a triangle in the picture, 0 to 1, to atlas pixels. */
export type HandMapper = (corners: Pair[]) => Pair[]

/**
 * Bounds in pixels of the picture, not yet rounded; x1 and y1 are far edges, not sizes.
 */
interface Box {
  x0: number
  y0: number
  x1: number
  y1: number
}
/**
 * A box rounded out to whole pixels of the picture, with its margin counted in w and h.
 */
interface Island {
  left: number
  top: number
  w: number
  h: number
}
interface Placed {
  island: Island
  x: number
  y: number
  turned: boolean
}

const { ceil, floor, max, min } = Math
/** Pieces nearer than this, in pixels of the picture, stay together. */
const APART = 4
const SMALLEST = 0.02
const LARGEST = 8

const handUvCache = new Map<string, HandMapper>()

export function handUvPacker(name: HandName, region: Rect): HandMapper {
  // The packing depends only on the hand and the region's numbers, so equal regions share one
  // mapper and the search runs once for them.
  const key = [name, region.x, region.y, region.w, region.h].join()
  let mapper = handUvCache.get(key)
  if (!mapper) {
    mapper = makeMapper(handCorners(name, PART_MESHES[name]), region)
    handUvCache.set(key, mapper)
  }
  return mapper
}

/** The picture's coordinates of every triangle of a hand. */
export function handCorners(name: HandName, { tri }: PartMesh): [number, number][][] {
  const uv = HAND_IMAGE.uv[name]
  const triangles: Pair[][] = []
  for (let i = 0; i < tri.length; i += 3) {
    triangles.push([0, 1, 2].map(j => [uv[2 * tri[i + j]], uv[2 * tri[i + j] + 1]]))
  }
  return triangles
}

function makeMapper(triangles: Pair[][], region: Rect): HandMapper {
  const islands = findIslands(triangles)
  const { turns, scale } = bestPacking(islands, region)
  const placed = pack(islands, region, scale, turns) ?? []
  const [width, height] = HAND_IMAGE.size
  return corners => {
    const pixels = corners.map(([u, v]): Pair => [u * width, v * height])
    // The triangle's middle picks its piece. Margins add less than 2 pixels a side, and separate
    // pieces lie more than 4 apart along some axis, so no two islands overlap and the middle falls
    // in one at most.
    const cx = (pixels[0][0] + pixels[1][0] + pixels[2][0]) / 3
    const cy = (pixels[0][1] + pixels[1][1] + pixels[2][1]) / 3
    const inside = ({ island: { left, top, w, h } }: Placed) =>
      cx >= left && cx <= left + w && cy >= top && cy <= top + h
    const { island, x, y, turned } = placed.find(inside) ?? placed[0]
    return pixels.map(([px, py]) => {
      const ox = px - island.left
      const oy = py - island.top
      // A quarter turn without mirroring. In an island 10 wide and 4 high, the corner (10, 0) goes
      // to (0, 0) and (0, 4) goes to (4, 10), so the result is 4 wide and 10 high.
      const [ix, iy] = turned ? [oy, island.w - ox] : [ox, oy]
      return [region.x + x + ix * scale, region.y + y + iy * scale]
    })
  }
}

function findIslands(triangles: Pair[][]): Island[] {
  const [width, height] = HAND_IMAGE.size
  const boxes = triangles.map((corners): Box => {
    const xs = corners.map(([u]) => u * width)
    const ys = corners.map(([, v]) => v * height)
    return { x0: min(...xs), y0: min(...ys), x1: max(...xs), y1: max(...ys) }
  })
  const near = (a: Box, b: Box) =>
    a.x0 - b.x1 <= APART && b.x0 - a.x1 <= APART && a.y0 - b.y1 <= APART && b.y0 - a.y1 <= APART
  // Starts over after each join, because the grown box may now reach one that was already passed
  // over. Every join removes a box, so the loop below comes to an end.
  const joinFirstPair = () => {
    for (let i = 0; i < boxes.length; i++) {
      for (let j = i + 1; j < boxes.length; j++) {
        const [a, b] = [boxes[i], boxes[j]]
        if (!near(a, b)) continue
        boxes[i] = { x0: min(a.x0, b.x0), y0: min(a.y0, b.y0), x1: max(a.x1, b.x1), y1: max(a.y1, b.y1) }
        boxes.splice(j, 1)
        return true
      }
    }
    return false
  }
  while (joinFirstPair());
  return boxes.map(({ x0, y0, x1, y1 }) => {
    // Rounds outward and adds one pixel on each side: x from 10.3 to 20.6 gives left 9 and w 13.
    const left = floor(x0) - 1
    const top = floor(y0) - 1
    return { left, top, w: ceil(x1) + 1 - left, h: ceil(y1) + 1 - top }
  })
}

/** Tries every way of turning the pieces. */
function bestPacking(islands: Island[], region: Rect): { turns: number; scale: number } {
  let best = { turns: 0, scale: SMALLEST }
  // Bit i of `turns` says whether piece i is turned, so three pieces give 8 ways, and each further
  // piece doubles the work.
  for (let turns = 0; turns < 2 ** islands.length; turns++) {
    if (!pack(islands, region, SMALLEST, turns)) continue
    let lo = SMALLEST
    let hi = LARGEST
    // Halving the range 24 times narrows it to less than a millionth. `lo` is always a scale that
    // has packed, `hi` the upper limit or one that has not.
    for (let i = 0; i < 24; i++) {
      const scale = (lo + hi) / 2
      if (pack(islands, region, scale, turns)) lo = scale
      else hi = scale
    }
    // The small margin keeps the earlier way of turning when two fit equally well, so rounding
    // noise doesn't decide.
    if (lo > best.scale + 1e-6) best = { turns, scale: lo }
  }
  // Whole pixels stay whole.
  return { turns: best.turns, scale: best.scale >= 1 ? floor(best.scale) : best.scale }
}

/** On shelves, tallest first. Null when they don't fit. */
function pack(islands: Island[], region: Rect, scale: number, turns: number): Placed[] | null {
  const pieces = islands
    .map((island, i) => {
      const turned = Boolean(turns & (1 << i))
      // Rounded up, plus one pixel of space to the next piece: 10 pixels at scale 1.5 take 16.
      const size = (length: number) => ceil(length * scale) + 1
      return {
        island,
        turned,
        w: size(turned ? island.h : island.w),
        h: size(turned ? island.w : island.h),
      }
    })
    .sort((a, b) => b.h - a.h)
  const placed: Placed[] = []
  let x = 0
  let y = 0
  let shelf = 0
  for (const { island, turned, w, h } of pieces) {
    if (w > region.w) return null
    // The row is full, so a new shelf starts below the tallest piece of the last one.
    if (x + w > region.w) {
      x = 0
      y += shelf
      shelf = 0
    }
    shelf = max(shelf, h)
    if (y + shelf > region.h) return null
    placed.push({ island, x, y, turned })
    x += w
  }
  return placed
}

// ------------------------------------------------------------------------------------ fingers

/** The thumb stands between the front of the hand and its inner side. */
const inThumb = (th: number) => th > -1 && th < -0.25

/** Fingers bend as one block; the thumb's base stays with the palm. */
export function handSkin({ side }: BodySegment, { t, th }: { t: number; th: number }): SkinWeights {
  // At t 0.7 a point with th 0.5 bends with the fingers, while one with th -0.5 is thumb and stays
  // with the palm until t reaches 0.76.
  const finger = t >= 0.66 && !(t < 0.76 && inThumb(th))
  return [[BONE_INDEX[`${finger ? 'fingers' : 'hand'}.${side}`], 1]]
}

/** The middle of the knuckles. */
export function fingerJoint(segment: BodySegment): Vector3 {
  const knuckles = segment.meshPositions!.filter(p => {
    const { t, th } = segment.project(p)
    return t > 0.5 && t < 0.63 && !inThumb(th)
  })
  // With no vertex in the band the mean would divide by zero, so a point on the axis stands for
  // it.
  if (knuckles.length === 0) return segment.axisPoint(0.6)
  return knuckles.reduce((sum, p) => sum.add(p), new Vector3()).divideScalar(knuckles.length)
}
