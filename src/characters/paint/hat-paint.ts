// Felt, wool, cloth and rubber of what people wear on their heads, painted piece by piece.
import { type Context2D, writePixels } from '../../shared/canvas'
import { hexToRgb, shadeColor } from '../../shared/colours'
import { fract, lerp, mod, smoothstep } from '../../shared/maths'
import { rngOf } from '../../shared/random'
import type { HatPart } from '../types'

const { abs, floor, max, round } = Math

/** What a decoration does to the brightness of a texel. */
type Look = (column: number, row: number, u: number, v: number) => number

/** Panels sewn together, each a little rounded, with a stitched eyelet, bleached towards the button. */
function panels(w: number, h: number): Look {
  const wide = w / 6
  const eyelet = round(h * 0.4)
  return (column, row, _u, v) => {
    const x = fract(column / wide) * wide
    const middle = abs(x - wide / 2)
    let b = 0.08 * (1 - v) + 0.05 * (1 - (2 * middle) / wide)
    if (x < 1) b -= 0.3
    else if (x < 2 || x >= wide - 1) b += row % 3 === 0 ? -0.08 : 0.07
    if (middle < 1 && row === eyelet) b -= 0.35
    else if (middle < 2 && abs(row - eyelet) <= 1) b += 0.1
    return b
  }
}

/** Rows of stitches along a visor, rubbed pale where a hand takes it. */
const visor: Look = (column, row, u, v) =>
  0.1 * smoothstep(0.75, 1, v) * (1 - abs(2 * u - 1)) -
  0.22 * (1 - smoothstep(0, 0.2, v)) -
  (row % 4 === 2 ? (column % 3 === 0 ? 0.04 : 0.14) : 0)

/** A ribbon: ribbed silk with a flat bow on the left side. */
function ribbon(w: number, h: number): Look {
  const bow = w / 4
  return (column, row) => {
    if (row === 0 || row === h - 1) return -0.25
    const x = column - bow
    const half = max(2, w * 0.035)
    if (abs(x) > half) return column % 2 === 0 ? 0.03 : -0.03
    if (abs(x) < 1) return -0.2
    return abs(x) > half - 1 ? -0.35 : 0.22
  }
}

/** Knitted ribs. */
const ribs: Look = (column, row) => [-0.3, 0.1, 0.02][column % 3] + (row % 2 === 0 ? 0.03 : -0.03)

const plain: Look = () => 0

function lookOf({ deco, rect: { w, h } }: HatPart): Look {
  switch (deco) {
    case 'seams':
      return panels(w, h)
    case 'stitch':
      return w > 5 * h ? ribbon(w, h) : visor
    case 'ribs':
      return ribs
    default:
      return plain
  }
}

/** Large soft stains and faded places that go on around the head. */
function wear(seed: string): (u: number, v: number) => number {
  const g = rngOf(seed)
  const columns = 7
  const rows = 4
  const spots = Array.from({ length: columns * rows }, () => g() - 0.5)
  const at = (i: number, j: number) => spots[mod(i, columns) + columns * (j % rows)]
  return (u, v) => {
    const [x, y] = [u * columns, v * (rows - 1)]
    const [i, j] = [floor(x), floor(y)]
    return lerp(lerp(at(i, j), at(i + 1, j), x - i), lerp(at(i, j + 1), at(i + 1, j + 1), x - i), y - j)
  }
}

/** Fills the piece's own rectangle. Its upper edge catches the light, its lower one lies in shadow. */
export function paintHatPart(ctx: Context2D, part: HatPart): void {
  const { rect, color, dark = 0 } = part
  const { x, y, w, h } = rect
  if (w < 1 || h < 1) return
  const ground = hexToRgb(shadeColor(color, -dark))
  const look = lookOf(part)
  const worn = wear([color, x, y].join('|'))
  const image = ctx.createImageData(w, h)
  for (let row = 0; row < h; row++) {
    const v = (row + 0.5) / h
    const shadow = look === visor || h < 4 ? 0 : 0.05 * (1 - v) - 0.2 * smoothstep(0.8, 1, v)
    for (let column = 0; column < w; column++) {
      const u = (column + 0.5) / w
      const b = 1 + shadow + look(column, row, u, v) + 0.16 * worn(u, v)
      image.data.set([ground[0] * b, ground[1] * b, ground[2] * b, 255], 4 * (row * w + column))
    }
  }
  writePixels(ctx, image, x, y)
}
