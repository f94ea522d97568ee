// Hands and soles lie on the atlas in pieces, not unrolled: they are painted triangle by triangle.
import type { Context2D } from '../../shared/canvas'
import { hexToRgb, mixColor } from '../../shared/colours'
import { clamp, smoothstep } from '../../shared/maths'
import { SHOE_TYPES } from '../body/garments'
import { HAND_IMAGE } from '../data'
import type { BodySegment, GarmentMaterial, GarmentMaterials, HandTri } from '../types'
import { repaint } from './brush'

const { abs, ceil, floor, max, min, round } = Math

/** Visits every pixel whose centre a triangle covers, with the weights of its corners. */
function rasterise(
  [x0, x1, x2]: number[],
  [y0, y1, y2]: number[],
  slack: number,
  visit: (px: number, py: number, a: number, b: number, c: number) => void,
): void {
  // Twice the signed area. Dividing by it gives the same weights whichever way round the corners
  // run.
  const det = (y1 - y2) * (x0 - x2) + (x2 - x1) * (y0 - y2)
  // A triangle without area has no usable weights and covers nothing.
  if (abs(det) < 1e-9) return
  const right = ceil(max(x0, x1, x2))
  const bottom = ceil(max(y0, y1, y2))
  for (let py = floor(min(y0, y1, y2)); py <= bottom; py++) {
    for (let px = floor(min(x0, x1, x2)); px <= right; px++) {
      // Weights are taken at the pixel's centre, hence the half.
      const dx = px + 0.5 - x2
      const dy = py + 0.5 - y2
      const a = ((y1 - y2) * dx + (x2 - x1) * dy) / det
      const b = ((y2 - y0) * dx + (x0 - x2) * dy) / det
      const c = 1 - a - b
      // Slack lets in centres slightly outside, so that neighbouring triangles overlap instead of
      // leaving gaps. A weight passed to `visit` can therefore be a little below 0, and the
      // visitor has to check its own bounds.
      if (a >= -slack && b >= -slack && c >= -slack) visit(px, py, a, b, c)
    }
  }
}

// ------------------------------------------------------------------------------------------- hands

/** Along the hand's axis, where the fingers begin. */
const FINGER_ZONE = 0.7

const SKIN = 1
const EMPTY = 2

/** What the picture of a hand in a fingerless glove is made of. */
export interface HandImageStats {
  /** RGB bytes. */
  d: Uint8Array
  /** Per pixel 1 skin, 0 glove, 2 empty. */
  skin: Uint8Array
  lum: Float32Array
  /** Per pixel the nearest one that isn't empty. */
  near: Int32Array
  /**
   * Medians per channel, taken from the brighter skin pixels only.
   */
  skinMed: number[]
  skinLum: number
  gloveLum: number
}

/**
 * Filled on first use and then shared by all callers, so its arrays must not be written to.
 */
let stats: HandImageStats | undefined

export function handImageStats(): HandImageStats {
  stats ??= measureHandImage()
  return stats
}

const luminance = (r: number, g: number, b: number) => 0.299 * r + 0.587 * g + 0.114 * b

function median(values: number[]): number {
  // Sorts the caller's array in place. Of an even number it takes the upper middle one: 10 and 20
  // give 20. An empty list or a median of 0 gives 1, because the result is used as a divisor.
  return values.sort((a, b) => a - b)[floor(values.length / 2)] || 1
}

function measureHandImage(): HandImageStats {
  const { w, h, data } = HAND_IMAGE
  const d = Uint8Array.from(atob(data), c => c.charCodeAt(0))
  const skin = new Uint8Array(w * h)
  const lum = new Float32Array(w * h)
  const bright: number[][] = [[], [], []]
  const glove: number[] = []
  for (let i = 0; i < w * h; i++) {
    const [r, g, b] = d.subarray(3 * i, 3 * i + 3)
    const l = luminance(r, g, b)
    lum[i] = l
    const sum = r + g + b
    // Pure black stands for empty. Otherwise the lead of red over blue is measured against the
    // sum, so it doesn't depend on brightness: 200, 150, 120 gives 80 / 470 = 0.17 and is skin,
    // while 90, 88, 85 gives 0.02 and is glove.
    if (sum === 0) skin[i] = EMPTY
    else if ((r - b) / sum > 0.08 && l > 28) {
      skin[i] = SKIN
      // Shadowed skin is still skin, but stays out of the medians.
      if (l > 90) for (const [k, v] of [r, g, b].entries()) bright[k].push(v)
    } else glove.push(l)
  }
  const skinMed = bright.map(median)
  const [r, g, b] = skinMed
  return {
    d,
    skin,
    lum,
    near: nearestFilled(skin, w, h),
    skinMed,
    skinLum: luminance(r, g, b),
    gloveLum: median(glove),
  }
}

/** Spreads the picture into its empty surroundings. */
function nearestFilled(skin: Uint8Array, w: number, h: number): Int32Array {
  // A pixel keeps -1 only if the picture has no filled pixel at all.
  const near = new Int32Array(w * h).fill(-1)
  const queue: number[] = []
  for (let i = 0; i < w * h; i++) {
    if (skin[i] === EMPTY) continue
    near[i] = i
    queue.push(i)
  }
  // The queue grows while it is read. All filled pixels stand in it first, so the empty ones are
  // reached in order of their distance, counted in steps along rows and columns.
  for (let q = 0; q < queue.length; q++) {
    const i = queue[q]
    const x = i % w
    const reach = (j: number) => {
      if (near[j] >= 0) return
      near[j] = near[i]
      queue.push(j)
    }
    // These edge checks keep a step sideways from landing in the row above or below.
    if (x > 0) reach(i - 1)
    if (x < w - 1) reach(i + 1)
    if (i >= w) reach(i - w)
    if (i < w * (h - 1)) reach(i + w)
  }
  return near
}

/** A triangle of the hand with the way its picture runs across the atlas. */
interface Patch extends HandTri {
  /** Change of the picture's coordinates per atlas pixel. */
  ux: number
  uy: number
  vx: number
  vy: number
  /** How many times across and down a texel looks at the picture. */
  samples: number
}

/**
 * Works out how fast the picture's coordinates change across the triangle. They are linear in it,
 * so one set of four slopes holds for all its texels. Gives null for a triangle without area.
 */
function patchOf(tri: HandTri): Patch | null {
  const [x0, x1, x2] = tri.x
  const [y0, y1, y2] = tri.y
  const det = (y1 - y2) * (x0 - x2) + (x2 - x1) * (y0 - y2)
  if (abs(det) < 1e-9) return null
  const [a, b, c] = tri.o
  const perX = (k: 0 | 1) => ((y1 - y2) * (a[k] - c[k]) + (y2 - y0) * (b[k] - c[k])) / det
  const perY = (k: 0 | 1) => ((x2 - x1) * (a[k] - c[k]) + (x0 - x2) * (b[k] - c[k])) / det
  const [ux, uy, vx, vy] = [perX(0), perY(0), perX(1), perY(1)]
  // Samples grow with the stretch of picture under one texel: a stretch of 2.6 picture pixels
  // rounds to 3, which means 3 × 3 = 9 looks. The limit of 4 keeps it to 16.
  const samples = clamp(round(max(Math.hypot(ux, uy), Math.hypot(vx, vy)) * HAND_IMAGE.size[0]), 1, 4)
  return { ...tri, ux, uy, vx, vy, samples }
}

/**
 * What each texel of a hand's region shows: the triangle that faces outwards most, and three numbers a texel,
 * the place in the picture and the position along the hand.
 */
export function handTexels({ region, handTris = [] }: BodySegment) {
  const { w, h } = region
  // Works like a depth buffer: starting at minus infinity, it lets the first triangle on a texel
  // win, and later ones only if they face outwards more. On a tie the earlier one stays.
  const facing = new Float64Array(w * h).fill(Number.NEGATIVE_INFINITY)
  const at = new Float32Array(3 * w * h)
  const owner: (Patch | undefined)[] = new Array(w * h)

  for (const tri of handTris) {
    const patch = patchOf(tri)
    if (!patch) continue
    const { o, t } = patch
    rasterise(patch.x, patch.y, 0.02, (px, py, a, b, c) => {
      const x = px - region.x
      const y = py - region.y
      if (x < 0 || y < 0 || x >= w || y >= h) return
      const i = y * w + x
      if (patch.facing <= facing[i]) return
      facing[i] = patch.facing
      owner[i] = patch
      at[3 * i] = a * o[0][0] + b * o[1][0] + c * o[2][0]
      at[3 * i + 1] = a * o[0][1] + b * o[1][1] + c * o[2][1]
      at[3 * i + 2] = a * t[0] + b * t[1] + c * t[2]
    })
  }
  return { owner, at }
}

/**
 * Averages several looks at the picture for each covered texel, then widens the result by a rim. A
 * hand without triangles keeps what was painted on it before.
 */
export function paintHand(
  ctx: Context2D,
  hand: BodySegment,
  mats: GarmentMaterials,
  skinShading = 0.7,
): void {
  const { region, handTris } = hand
  if (!handTris?.length) return
  const { w, h } = region
  const sample = handSampler(mats, skinShading)
  const { owner, at } = handTexels(hand)

  repaint(ctx, region, rgba => {
    const marked = new Uint8Array(w * h)
    const rgb = [0, 0, 0]
    for (let i = 0; i < w * h; i++) {
      const patch = owner[i]
      if (!patch) continue
      const { ux, uy, vx, vy, samples: r } = patch
      // The sampler adds to `rgb`, so the sum has to start from zero for each texel.
      rgb.fill(0)
      let found = 0
      for (let n = 0; n < r * r; n++) {
        // Spreads the looks evenly about the texel's centre: 1 sample sits at 0, 2 sit at -0.25
        // and 0.25.
        const dx = ((n % r) + 0.5) / r - 0.5
        const dy = (floor(n / r) + 0.5) / r - 0.5
        const u = at[3 * i] + ux * dx + uy * dy
        const v = at[3 * i + 1] + vx * dx + vy * dy
        if (sample(u, v, at[3 * i + 2], rgb)) found++
      }
      // A texel that found no colour stays unmarked, so the rim may still fill it.
      if (found === 0) continue
      for (let k = 0; k < 3; k++) rgba[4 * i + k] = min(255, rgb[k] / found)
      marked[i] = 1
    }
    // The second pass starts from what the first one filled, which makes the rim two pixels wide.
    for (let pass = 0; pass < 2; pass++) spreadRim(rgba, marked, w, h)
  })
}

/** Adds the colour of a place in the picture to `rgb`, tinted to this person's skin and gloves. */
function handSampler(mats: GarmentMaterials, skinShading: number) {
  const image = handImageStats()
  const { w, h, x0, y0, size } = HAND_IMAGE
  const { d, skinMed, skinLum, gloveLum } = image
  const skin = hexToRgb(mats.skin.color)
  const glove = mats.gloves ? hexToRgb(mats.gloves.color) : null
  const fingerless = mats.gloves?.style === 'fingerless'
  // Contrast of the picture: 1 at the default shading of 0.7, 0.55 at none, and at most 1.225.
  const k = 0.55 + 0.45 * min(1.5, skinShading / 0.7)
  // Brightness relative to the typical one. Half the middle value gives 0.5 at full contrast and
  // 0.725 when `k` is 0.55, then the limits apply.
  const rel = (value: number, middle: number, low: number, high: number) =>
    clamp(1 + (value / middle - 1) * k, low, high)

  return (u: number, v: number, t: number, rgb: number[]): boolean => {
    const column = clamp(floor(u * size[0]) - x0, 0, w - 1)
    const row = clamp(floor(v * size[1]) - y0, 0, h - 1)
    // Outside the filled part this borrows the nearest filled pixel, so a look just past the edge
    // doesn't pick up black.
    const i = image.near[row * w + column]
    if (i < 0) return false
    const isSkin = image.skin[i] === SKIN
    const l = image.lum[i]
    const finger = t > FINGER_ZONE
    // Decides who gets the picture's own colour variation on skin: nothing under full gloves, the
    // fingers and skin-like pixels in fingerless ones, only the fingers on a bare hand.
    const tinted = glove && !fingerless ? false : finger || (glove !== null && isSkin)
    let e: number
    // Counts only where the pixel isn't tinted. A bare palm is flat skin that darkens to 0.88
    // towards the fingers, where the picture takes over.
    if (!glove) e = 1 - 0.12 * smoothstep(0.62, FINGER_ZONE, t)
    else if (fingerless) e = rel(l, gloveLum, 0.5, 2.2)
    else if (!isSkin) e = rel(l, gloveLum, 0.6, 1.6)
    else e = finger ? 1 + 0.8 * (rel(l, skinLum, 0.45, 1.5) - 1) : 1
    for (let c = 0; c < 3; c++) {
      rgb[c] += tinted ? skin[c] * rel(d[3 * i + c], skinMed[c], 0.35, 1.5) : (glove ?? skin)[c] * e
    }
    return true
  }
}

/**
 * Sides come before corners, so a rim pixel takes a diagonal colour only when no side has one.
 */
const NEIGHBOURS = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
  [-1, -1],
  [1, -1],
  [-1, 1],
  [1, 1],
]

/** One pixel more around what is painted, so that no seam shows the ground. */
function spreadRim(rgba: Uint8ClampedArray, marked: Uint8Array, w: number, h: number): void {
  // Marks are set only after the whole scan. Set at once, a colour would run on along the row
  // within a single pass.
  const filled: number[] = []
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const i = y * w + x
      if (marked[i]) continue
      const j = markedNeighbour(marked, w, h, x, y)
      if (j < 0) continue
      for (let k = 0; k < 3; k++) rgba[4 * i + k] = rgba[4 * j + k]
      filled.push(i)
    }
  }
  for (const i of filled) marked[i] = 1
}

function markedNeighbour(marked: Uint8Array, w: number, h: number, x: number, y: number): number {
  for (let n = 0; n < NEIGHBOURS.length; n++) {
    const nx = x + NEIGHBOURS[n][0]
    const ny = y + NEIGHBOURS[n][1]
    if (nx >= 0 && ny >= 0 && nx < w && ny < h && marked[ny * w + nx]) return ny * w + nx
  }
  return -1
}

// ------------------------------------------------------------------------------------------- soles

/** Colours the sole by its height above the ground. Both feet share the left one's region. */
export function paintShoeSoles(ctx: Context2D, foot: BodySegment, shoes: GarmentMaterial): void {
  const { region, texTris } = foot
  if (!texTris?.length) return
  const { w, h } = region
  const { style = '', color, color2 } = shoes
  // A style that isn't in the table gets a sole of 0.015.
  const thick = Object.hasOwn(SHOE_TYPES, style) ? SHOE_TYPES[style as keyof typeof SHOE_TYPES].sole : 0.015
  const ground = min(...texTris.flatMap(tri => tri.h))
  const soleLine = ground + max(0.012, thick + 0.005)
  const band = style === 'sneakers' ? 0.006 : 0

  // -1 is uncovered, 0 a surface that faces down, 1 any other.
  const rank = new Int8Array(w * h).fill(-1)
  const height = new Float64Array(w * h)
  const up = new Float32Array(w * h)
  for (const tri of texTris) {
    const top = (tri.ny[0] + tri.ny[1] + tri.ny[2]) / 3 > -0.4 ? 1 : 0
    rasterise(tri.x, tri.y, 0.05, (px, py, a, b, c) => {
      // The pieces of a foot may run past the seam.
      const column = px - region.x
      // In a region 64 wide, column 66 comes back in at 2.
      const x = column >= w ? column - w : column
      const y = py - region.y
      if (x < 0 || y < 0 || x >= w || y >= h) return
      const i = y * w + x
      const at = a * tri.h[0] + b * tri.h[1] + c * tri.h[2]
      // The upper side beats the underside, and among equals the higher point wins. The zeros that
      // `height` starts with never matter, since the rank of -1 loses to any triangle.
      if (top < rank[i] || (top === rank[i] && at <= height[i])) return
      rank[i] = top
      height[i] = at
      up[i] = a * tri.ny[0] + b * tri.ny[1] + c * tri.ny[2]
    })
  }

  const sole = hexToRgb(color2 || '#222222')
  const stripe = hexToRgb(mixColor(color, '#ffffff', 0.55))
  repaint(ctx, region, rgba => {
    for (let i = 0; i < w * h; i++) {
      if (rank[i] < 0) continue
      const flat = height[i] < soleLine ? sole : height[i] < soleLine + band ? stripe : null
      // Surfaces that face up darken, down to 0.7 when level. This multiplies the paint already
      // there, so the foot's bands must be painted first and the soles only once.
      const shade = 1 - 0.3 * max(0, up[i]) ** 1.5
      for (let k = 0; k < 3; k++) rgba[4 * i + k] = flat ? flat[k] : rgba[4 * i + k] * shade
    }
  })
}
