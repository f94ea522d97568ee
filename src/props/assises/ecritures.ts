// Old paper, and marks that look like writing from an arm's length: a hand, print, figures, music.

import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { fbm, type Rgb } from '../../world/textures/tex'
import { Brush, trace } from '../manoir-tex'

/**
 * Ages a sheet of paper and covers it with marks that only suggest writing. The ground must be
 * painted first, because it replaces the pixels of its area; the line painters then add ink on
 * top. Every random choice comes from the generator passed in, so the same seed and the same order
 * of calls repeat a page exactly, while an added draw changes the marks that follow it.
 */
const { abs, floor, max, min, round } = Math

export const PAPER_INK = 'rgba(34,20,12,0.92)'
const NOTE_INK = 'rgba(16,12,10,0.95)'

/** Cloudy, yellowed towards its rim, and foxed. */
export function paintPaperGround(
  ctx: Context2D,
  w: number,
  h: number,
  g: Generator,
  [red, green, blue]: Readonly<Rgb>,
): void {
  const cloud = fbm(9100 + floor(800 * g()), 4, 3)
  const image = ctx.createImageData(w, h)
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      // The rim is 1 at the edge and fades to 0 at 7% of the width: on a sheet 100 wide, a pixel 3
      // from the edge gets 1 − 3/7, about 0.57.
      const rim = max(0, 1 - min(x, y, w - 1 - x, h - 1 - y) / (0.07 * w))
      const f = 0.9 + 0.16 * cloud(x / w, y / h) + 0.04 * (g() - 0.5) - 0.22 * rim
      // Blue loses the most towards the rim and red the least, which turns the edge yellow-brown
      // as well as darker.
      image.data.set([red * f, green * (f - 0.05 * rim), blue * (f - 0.15 * rim), 255], 4 * (y * w + x))
    }
  }
  // putImageData overwrites what is there instead of blending, so the brown spots have to come
  // after it.
  ctx.putImageData(image, 0, 0)
  const brush = new Brush(ctx, w, h)
  for (let k = 0; k < 8; k++)
    brush.oval(`rgba(130,84,30,${0.06 + 0.12 * g()})`, w * g(), h * g(), 0.8 + 3.5 * g())
}

export function scribbleLine(
  ctx: Context2D,
  g: Generator,
  x0: number,
  x1: number,
  baseline: number,
  size = 2.2,
  colour = PAPER_INK,
): void {
  ctx.strokeStyle = colour
  ctx.lineWidth = 0.8
  ctx.lineCap = ctx.lineJoin = 'round'
  // The pen moves inside the loop too: each pass writes one word of one to seven letters, then
  // skips a gap of 1.8 to 3.4. The last letter may run past x1 by less than its own width.
  for (let pen = x0; pen < x1 - 3; pen += 1.8 + 1.6 * g()) {
    const letters = 1 + floor(7 * g())
    ctx.beginPath()
    ctx.moveTo(pen, baseline)
    for (let k = 0; k < letters && pen < x1; k++) pen += traceLetter(ctx, g, pen, baseline, size)
    // About one word in ten gets a short stroke above its last letter, like the bar of a t.
    if (g() < 0.1)
      trace(ctx, [
        [pen - 3, baseline - 1.3 * size],
        [pen - 0.5, baseline - 1.45 * size],
      ])
    ctx.stroke()
  }
}

/** Answers its width. */
function traceLetter(ctx: Context2D, g: Generator, x: number, baseline: number, size: number): number {
  const [width, kind, slant] = [1.5 + 0.9 * g(), g(), 0.4 * size]
  // Some 17% of letters rise to 2.2 times the size, and a tenth pull below the baseline. Each
  // begins and ends on the baseline, so letters join into one line.
  const top = baseline - size * (kind < 0.17 ? 2.2 : 0.85 + 0.3 * g())
  ctx.quadraticCurveTo(x + slant, top, x + 0.55 * width + 0.6 * slant, top + 0.3)
  ctx.quadraticCurveTo(x + 0.7 * width, baseline + (kind > 0.9 ? 1.4 * size : 0.4), x + width, baseline)
  return width
}

export function typeLine(
  ctx: Context2D,
  g: Generator,
  x0: number,
  x1: number,
  row: number,
  colour = 'rgba(30,26,22,0.82)',
): void {
  ctx.fillStyle = colour
  // Words are bars of whole pixels, 2 to 10 long and shorter where the line runs out. Each bar is
  // at least 1 long, so the loop always moves on.
  for (let x = x0; x < x1 - 1; ) {
    const length = max(1, round(min(x1 - x, 2 + 8 * g())))
    ctx.fillRect(round(x), row, length, 1)
    if (g() < 0.5) ctx.fillRect(round(x + length * g()), row - 1, 1, 1)
    x += length + 1.4
  }
}

export function scribbleDigits(ctx: Context2D, g: Generator, x0: number, y: number, count = 4): void {
  ctx.strokeStyle = PAPER_INK
  ctx.lineWidth = 0.75
  for (let x = x0; x < x0 + 3 * count; x += 3) {
    // One of four signs is picked for each column of 3 pixels: a stroke, a ring, a zigzag or a
    // double curve.
    const figure = floor(4 * g())
    ctx.beginPath()
    if (figure === 0)
      trace(ctx, [
        [x + 1, y - 4],
        [x + 1, y],
      ])
    if (figure === 1) ctx.ellipse(x + 1, y - 2, 1, 1.6, 0, 0, TAU)
    // biome-ignore format: a zigzag
    if (figure === 2) trace(ctx, [[x, y - 4], [x + 2, y - 4], [x, y], [x + 2, y]])
    if (figure === 3) {
      ctx.moveTo(x, y - 4)
      ctx.quadraticCurveTo(x + 3, y - 3, x, y - 2)
      ctx.quadraticCurveTo(x + 3, y - 1, x, y)
    }
    ctx.stroke()
  }
}

export function paintStaff(
  ctx: Context2D,
  g: Generator,
  x0: number,
  x1: number,
  top: number,
  barlines: readonly number[],
): void {
  ctx.fillStyle = 'rgba(28,24,20,0.85)'
  for (let line = 0; line < 5; line++) ctx.fillRect(x0, top + 2 * line, x1 - x0, 1)
  ctx.fillRect(x0 + 1, top - 2, 1, 13)
  for (const tick of [1, 5]) ctx.fillRect(x0 + 2, top + tick, 2, 1)

  // paintNote and paintBeam set no colour of their own and rely on this one.
  ctx.fillStyle = NOTE_INK
  let last: Note | null = null
  for (let x = x0 + 9; x < x1 - 4; x += 3) {
    if (barlines.some(bar => abs(bar - x) <= 2)) {
      // Forgetting the last note keeps a beam from crossing a barline.
      last = null
      continue
    }
    // Steps run from −1 to 8, one pixel each: 0 is the bottom line, 8 the top one, and −1 falls
    // below the staff and gets a ledger line. Steps under 4 have their stems up.
    const step = floor(10 * g()) - 1
    const note = { x, y: top + 8 - step, up: step < 4 }
    paintNote(ctx, note, step < 0)
    if (last && g() < 0.5 && last.up === note.up) paintBeam(ctx, last, note)
    last = note
    // With the loop's own 3, notes stand 3 to 5 pixels apart.
    x += floor(3 * g())
  }
}

interface Note {
  x: number
  y: number
  /** Its stem. */
  up: boolean
}

function paintNote(ctx: Context2D, { x, y, up }: Note, ledger: boolean): void {
  ctx.beginPath()
  ctx.ellipse(x + 1, y + 0.5, 1.3, 0.9, -0.4, 0, TAU)
  ctx.fill()
  if (ledger) ctx.fillRect(x - 1, y, 5, 1)
  // A rising stem stands at the head's right and a falling one at its left; paintBeam repeats
  // these offsets and the length of 6.
  ctx.fillRect(up ? x + 2 : x, up ? y - 6 : y + 1, 1, 6)
}

function paintBeam(ctx: Context2D, from: Note, to: Note): void {
  // The beam is level and takes its height from the note furthest in the stem's direction: heads
  // at 20 and 23 with stems up give 14.
  const y = to.up ? min(from.y, to.y) - 6 : max(from.y, to.y) + 6
  ctx.fillRect(from.x + (to.up ? 2 : 0), y, to.x - from.x + 1, 1)
}
