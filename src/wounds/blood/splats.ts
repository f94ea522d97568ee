// The shapes that blood leaves where it lands, painted once for the page: round drops, drops with a tail, mist,
// and the burst of a heavy jet. Grey, since a stain brings its own colour.

import type { CanvasTexture } from 'three'
import { canvas2d } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { jitter } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'

/**
 * A `dir` cell has its blob near the left edge and its tail towards greater x, so whoever places
 * it must turn that axis along the flight. `splash` cells are 64 pixels wide, the others 32.
 */
export type SplatFamily = 'round' | 'dir' | 'mist' | 'splash'

/** One shape: a square of the atlas, in texture units. */
export interface Splat {
  u0: number
  v0: number
  du: number
  dv: number
  /** Middle of the blob across the cell, and its radius, as fractions of the cell. */
  cu: number
  /**
   * Turns a wanted blob size into a cell size: with 6/32, a blob 3 cm across needs a cell of 0.03
   * / (2 × 0.1875) = 0.08 m.
   */
  rc: number
}

export interface SplatAtlas {
  map: CanvasTexture
  cells: Record<SplatFamily, Splat[]>
}

const SIZE = 256
const CORE = '#ffffff'
const BODY = '#b4b4b4'
const DOT = '#d2d2d2'

const { round, floor, sqrt, cos, sin } = Math
/**
 * Both ends are included: `count(3, 7)` gives 3 to 7.
 */
const count = (from: number, to: number) => from + floor(Math.random() * (to - from + 1))
const small = (chance: number) => (Math.random() < chance ? 2 : 1)

let _atlas: SplatAtlas | null = null

/**
 * Paints at the first call and returns the same atlas from then on, so the random shapes stay as
 * they are and one texture is enough.
 */
export function splatAtlas(): SplatAtlas {
  if (_atlas) return _atlas
  const { canvas, ctx } = canvas2d(SIZE, SIZE)

  const polygon = (points: [x: number, y: number][], colour: string) => {
    ctx.fillStyle = colour
    ctx.beginPath()
    // The first `lineTo` of an empty path only sets the starting point, so no `moveTo` is needed.
    for (const [x, y] of points) ctx.lineTo(x, y)
    ctx.closePath()
    ctx.fill()
  }
  // Points at even angles around the origin, each with its own radius. With radius 6 and `j` 0.18
  // that is 5.46 to 6.54, and a spike stretches it by 1.25 to 1.55, to 10.1 at most.
  const outline = (n: number, radius: number, j: number, spikes = 0) =>
    Array.from({ length: n }, (_, i): [number, number] => {
      let r = radius * (1 - j / 2 + j * Math.random())
      if (Math.random() < spikes) r *= 1.25 + 0.3 * Math.random()
      return [r * cos((TAU * i) / n), r * sin((TAU * i) / n)]
    })
  const fill = (shape: [number, number][], x: number, y: number, scale: number, colour: string) =>
    polygon(
      shape.map(([a, b]) => [x + scale * a, y + scale * b]),
      colour,
    )
  /** The body, and a lighter core. */
  const blob = (shape: [number, number][], x: number, y: number, core: number) => {
    fill(shape, x, y, 1, BODY)
    // The same outline shrunk about its middle, so the core can't stick out of the body.
    fill(shape, x, y, core, CORE)
  }
  const dot = (x: number, y: number, size: number, colour: string) => {
    ctx.fillStyle = colour
    // Whole pixels keep a dot of one or two pixels from being smeared over its neighbours.
    ctx.fillRect(round(x - size / 2), round(y - size / 2), size, size)
  }
  const cell = (x: number, y: number, size: number, cu: number, rc: number): Splat => ({
    u0: x / SIZE,
    v0: y / SIZE,
    du: size / SIZE,
    dv: size / SIZE,
    cu,
    rc,
  })

  const paintRound = (x: number, y: number) => {
    const [cx, cy] = [x + 16, y + 16]
    blob(outline(16, 6, 0.18, 0.25), cx, cy, 0.65)
    for (let n = count(3, 7); n > 0; n--) {
      const a = TAU * Math.random()
      // 10.2 to 15 pixels from the middle: clear of an unspiked body, and still inside the cell,
      // whose edge is 16 away.
      const far = 6 * (1.7 + 0.8 * Math.random())
      dot(cx + far * cos(a), cy + far * sin(a), small(0.3), DOT)
    }
    return cell(x, y, 32, 0.5, 6 / 32)
  }

  const paintTail = (x: number, y: number) => {
    const [cx, cy] = [x + 9, y + 16]
    const shape = outline(12, 5, 0.1)
    // The tip lies 17 to 25 pixels from the cell's left edge, which leaves room for loose dots
    // beyond it.
    const tip: [number, number] = [cx + 8 + 8 * Math.random(), cy + jitter(2)]
    fill(shape, cx, cy, 1, BODY)
    // The tail's base is inside the body, 3.7 pixels from its middle where the outline is at least
    // 4.75 away, so no gap opens between them. The core follows last, or the tail would cover it.
    polygon([[cx + 2, cy - 3.1], tip, [cx + 2, cy + 3.1]], BODY)
    fill(shape, cx, cy, 0.62, CORE)
    for (let n = count(1, 3); n > 0; n--) {
      const from = tip[0] + 2
      dot(from + Math.random() * (x + 31 - from), tip[1] + jitter(4), small(0.35), DOT)
    }
    return cell(x, y, 32, 9 / 32, 5 / 32)
  }

  const paintMist = (x: number, y: number) => {
    for (let n = count(6, 14); n > 0; n--) {
      const a = TAU * Math.random()
      // The square root spreads the dots evenly over the area; without it they would crowd in the
      // middle.
      const r = sqrt(Math.random())
      dot(x + 16 + 13 * r * cos(a), y + 16 + 9 * r * sin(a), small(0.25), Math.random() < 0.5 ? CORE : BODY)
    }
    return cell(x, y, 32, 0.5, 0.5)
  }

  const paintSplash = (x: number, y: number) => {
    // Left of the middle, as the burst throws further towards greater x.
    const [cx, cy] = [x + 22, y + 32]
    /** As far along a direction as the cell allows. */
    const reach = (a: number, far: number, margin: number) => {
      const [dx, dy] = [cos(a), sin(a)]
      // Distance to the cell's edge along one axis, less the margin. With margin 4 that is 64 - 4
      // - 22 = 38 pixels to the right and 18 to the left; a direction without a share in this axis
      // isn't limited by it.
      const room = (d: number, low: number, high: number) =>
        d > 0 ? (64 - margin - high) / d : d < 0 ? (margin - low) / d : Infinity
      return Math.min(far, room(dx, 22, 22), room(dy, 32, 32))
    }
    for (let n = count(7, 12); n > 0; n--) {
      const a = Math.random() < 0.8 ? jitter(2.4) : TAU * Math.random()
      // Forward rays want 12 to 38 pixels, the others 12 to 20, before `reach` trims them.
      const far = reach(a, 12 + Math.random() * (cos(a) > 0 ? 26 : 8), 4)
      const half = 1.5 + 1.5 * Math.random()
      const [dx, dy] = [cos(a), sin(a)]
      const [rx, ry] = [cx + 6 * dx, cy + 6 * dy]
      // A thin triangle whose base sits 6 pixels out from the middle. Rays come before the blobs,
      // so that the blobs lie over their roots.
      const points: [number, number][] = [
        [rx - half * dy, ry + half * dx],
        [cx + far * dx, cy + far * dy],
        [rx + half * dy, ry - half * dx],
      ]
      polygon(points, BODY)
      // This dot sits a pixel beyond the tip; the margin of 4 keeps it out of the neighbouring
      // cell.
      dot(cx + (far + 1) * dx, cy + (far + 1) * dy, 2, BODY)
    }
    for (let n = count(5, 7); n > 0; n--) {
      // From 4.2 pixels behind the middle to 9.8 ahead of it, so the heap leans the way the burst
      // goes.
      const [dx, dy] = [(Math.random() - 0.3) * 14, jitter(7)]
      blob(outline(12, 5 + 5 * Math.random(), 0.22), cx + dx, cy + dy, 0.7)
    }
    for (let n = count(18, 31); n > 0; n--) {
      const a = Math.random() < 0.75 ? jitter(2.2) : TAU * Math.random()
      const far = reach(a, 14 + 26 * Math.random(), 3)
      dot(cx + far * cos(a), cy + far * sin(a), small(0.3), DOT)
    }
    return cell(x, y, 64, 22 / 64, 0.5)
  }

  // Cells wrap on to further lines: 16 cells of 32 pixels take two lines of eight.
  const row = (n: number, size: number, top: number, paint: (x: number, y: number) => Splat) => {
    const across = SIZE / size
    return Array.from({ length: n }, (_, i) => paint(size * (i % across), top + size * floor(i / across)))
  }
  // The tops must leave room for those lines: `dir` fills 32 to 96, and `splash`, four to a line,
  // fills 128 to 256, the last of the canvas.
  const cells = {
    round: row(8, 32, 0, paintRound),
    dir: row(16, 32, 32, paintTail),
    mist: row(8, 32, 96, paintMist),
    splash: row(8, 64, 128, paintSplash),
  }

  // Unflipped, so that `v0` counts down from the top as the canvas does.
  const map = canvasTexture(canvas, { filter: 'pixels', flipY: false })
  _atlas = { map, cells }
  return _atlas
}

export const pickSplat = (family: SplatFamily): Splat => {
  const list = splatAtlas().cells[family]
  // `Math.random()` stays below 1, so the index is always within the list.
  return list[floor(Math.random() * list.length)]!
}
