// How the sect writes: wobbling brush strokes, capitals made of them, and paint that runs.
// All of it is drawn in the context's own fill and stroke.

import type { Context2D } from '../../shared/canvas'
import { lerp, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { Brush, type Dot, trace } from '../manoir-tex'

/** It closes a little past its start. */
const RING = Array.from({ length: 13 }, (_, t): Dot => {
  const angle = -Math.PI / 2 - (TAU * 1.04 * t) / 12
  return [0.32 + 0.32 * Math.cos(angle), 0.5 + 0.5 * Math.sin(angle)]
})

/** A letter's width and its strokes, in a box one unit high whose y grows downward. */
// biome-ignore format: one letter a line
const BRUSH_GLYPHS: Readonly<Record<string, [width: number, ...strokes: Dot[][]] | undefined>> = {
  A: [0.66, [[0, 1], [0.33, 0], [0.66, 1]], [[0.14, 0.62], [0.52, 0.6]]],
  D: [0.6, [[0, 0], [0, 1]], [[0, 0], [0.34, 0.05], [0.58, 0.3], [0.6, 0.66], [0.38, 0.95], [0, 1]]],
  E: [0.56, [[0.56, 0], [0, 0], [0, 1], [0.56, 1]], [[0, 0.5], [0.44, 0.5]]],
  F: [0.54, [[0.54, 0], [0, 0], [0, 1]], [[0, 0.48], [0.42, 0.48]]],
  H: [0.6, [[0, 0], [0, 1]], [[0.6, 0], [0.6, 1]], [[0, 0.5], [0.6, 0.5]]],
  L: [0.52, [[0, 0], [0, 1], [0.52, 1]]],
  M: [0.78, [[0, 1], [0.04, 0], [0.39, 0.62], [0.74, 0], [0.78, 1]]],
  O: [0.64, RING],
  R: [0.6, [[0, 1], [0, 0], [0.4, 0.02], [0.58, 0.18], [0.52, 0.4], [0.04, 0.5]], [[0.24, 0.5], [0.6, 1]]],
  S: [0.58, [[0.58, 0.1], [0.38, 0], [0.1, 0.04], [0.02, 0.24], [0.28, 0.47], [0.54, 0.6], [0.58, 0.84], [0.38, 1], [0.04, 0.92]]],
  T: [0.64, [[0, 0], [0.64, 0.02]], [[0.32, 0], [0.33, 1]]],
  U: [0.58, [[0, 0], [0, 0.74], [0.13, 0.97], [0.45, 0.97], [0.58, 0.74], [0.58, 0]]],
  W: [0.82, [[0, 0], [0.18, 1], [0.41, 0.36], [0.64, 1], [0.82, 0]]],
}
const SPACE = 0.42
const LETTER_GAP = 0.24

/** It starts with a blot and thins as the brush empties. */
export function brushStroke(ctx: Context2D, G: Generator, points: readonly Dot[], width: number): void {
  let [ox, oy] = [0, 0]
  const dots = resample(points).map(([x, y]): Dot => {
    ox = 0.6 * ox + 0.32 * (G() - 0.5)
    oy = 0.6 * oy + 0.32 * (G() - 0.5)
    return [x + ox, y + oy]
  })
  ctx.beginPath()
  ctx.arc(...dots[0], width / 2, 0, TAU)
  ctx.fill()
  const pressure = 0.75 + 0.5 * G()
  for (let k = 0; k + 1 < dots.length; k++) {
    ctx.lineWidth = width * pressure * (1.12 - (0.5 * k) / Math.max(1, dots.length - 2)) * (0.85 + 0.3 * G())
    ctx.beginPath()
    trace(ctx, dots.slice(k, k + 2))
    ctx.stroke()
  }
}

/** Centred on (cx, cy). A character without a glyph is a space. */
export function brushLettering(
  ctx: Context2D,
  G: Generator,
  text: string,
  cx: number,
  cy: number,
  maxHeight: number,
  maxWidth: number,
): void {
  const glyphs = [...text].map(character => BRUSH_GLYPHS[character])
  const advances = glyphs.map(glyph => (glyph ? glyph[0] + LETTER_GAP : SPACE))
  const length = advances.reduce((sum, advance) => sum + advance, 0) - LETTER_GAP
  const unit = Math.min(maxHeight, maxWidth / length)
  let pen = cx - (length * unit) / 2
  for (const [i, glyph] of glyphs.entries()) {
    if (glyph) {
      const [width, ...strokes] = glyph
      const size = unit * (0.86 + 0.28 * G())
      const [x0, y0] = [pen + (width * size) / 2, cy + 0.16 * unit * (G() - 0.5)]
      const tilt = 0.2 * (G() - 0.5)
      const place = ([x, y]: Dot): Dot => {
        const [dx, dy] = [(x - width / 2) * size, (y - 0.5) * size]
        return [
          x0 + dx * Math.cos(tilt) - dy * Math.sin(tilt),
          y0 + dx * Math.sin(tilt) + dy * Math.cos(tilt),
        ]
      }
      for (const stroke of strokes) brushStroke(ctx, G, stroke.map(place), unit * (0.16 + 0.04 * G()))
    }
    pen += advances[i] * unit
  }
}

/** Runs from the lower edges of what is painted already, in the canvas's own pixels. */
export function paintDrips(
  ctx: Context2D,
  w: number,
  h: number,
  G: Generator,
  count: number,
  colour: string,
  lengthScale = 1,
): void {
  const edges = lowerEdges(ctx.getImageData(0, 0, w, h))
  if (!edges.length) return
  const sources: Dot[] = []
  for (let tries = 0; tries < 400 && sources.length < count; tries++) {
    const [x, y] = edges[Math.floor(G() * edges.length)]
    if (!sources.some(([sx, sy]) => Math.abs(sx - x) < 6 && Math.abs(sy - y) < 30)) sources.push([x, y])
  }
  ctx.save()
  ctx.setTransform(1, 0, 0, 1, 0, 0)
  const brush = new Brush(ctx, w, h)
  for (const [x, y] of sources) {
    drip(brush, G, colour, x + 0.5, y, Math.min(h - 4 - y, (5 + 34 * G() ** 1.6) * lengthScale))
  }
  ctx.restore()
}

function resample(points: readonly Dot[]): Dot[] {
  const dots: Dot[] = []
  for (let i = 1; i < points.length; i++) {
    const [[px, py], [qx, qy]] = [points[i - 1], points[i]]
    const n = Math.max(1, Math.ceil(Math.hypot(qx - px, qy - py) / 0.7))
    for (let k = 0; k < n; k++) dots.push([lerp(px, qx, k / n), lerp(py, qy, k / n)])
  }
  return [...dots, points.at(-1)!]
}

/** The bottom of paint that is at least three pixels thick. */
function lowerEdges({ data, width, height }: ImageData): Dot[] {
  const painted = (x: number, y: number) => data[4 * (y * width + x) + 3] > 150
  const edges: Dot[] = []
  for (let y = 3; y < height - 8; y++) {
    for (let x = 2; x < width - 2; x++) {
      const thick = painted(x, y) && painted(x, y - 1) && painted(x, y - 2)
      if (thick && !painted(x, y + 1) && !painted(x, y + 2)) edges.push([x, y])
    }
  }
  return edges
}

/** A soft joint at the top, narrowing downward, and the drop at its end. */
function drip(brush: Brush, G: Generator, colour: string, x: number, y: number, length: number): void {
  const top = 1.9 + 1.3 * G()
  const end = Math.max(1.4, top * (0.5 + 0.25 * G()))
  const steps = Math.max(2, Math.round(length / 3))
  const [left, right]: Dot[][] = [[], []]
  let drift = 0
  for (let k = 1; k <= steps; k++) {
    drift += 0.5 * (G() - 0.5)
    const half = lerp(top, end, Math.sqrt(k / steps)) / 2
    const row = y - 1 + (k / steps) * length
    left.push([x + drift - half, row])
    right.push([x + drift + half, row])
  }
  brush.shape(colour, ctx => {
    ctx.moveTo(x - 1.6 * top, y - 1)
    ctx.quadraticCurveTo(x - 0.6 * top, y, ...left[0])
    for (const dot of [...left.slice(1), ...right.toReversed()]) ctx.lineTo(...dot)
    ctx.quadraticCurveTo(x + 0.6 * top, y, x + 1.6 * top, y - 1)
  })
  const drop = Math.max(1.6, 0.85 * end + 0.6)
  brush.oval(colour, x + drift, y - 1 + length + drop / 2, drop, 1.3 * drop)
}
