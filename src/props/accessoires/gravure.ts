// Letters and stars cut into gravestones: a dark edge towards the top left, and a pale floor.
import type { Material } from 'three'
import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { accDrawing, traceStar } from './matieres'

const HAIR_SPACE = '\u200a'

/** Its words, then its size and its place as parts of the picture's height. */
export type EngravedLine = readonly [text: string, size: number, y: number]

/** `stroke` runs a drawing twice, the second time offset. */
export interface Chisel {
  ctx: Context2D
  width: number
  height: number
  stroke(draw: (dx: number, dy: number) => void): void
}

export function engraving(
  name: string,
  width: number,
  height: number,
  cut: (chisel: Chisel) => void,
): Material {
  const paint = (ctx: Context2D) => {
    const stroke: Chisel['stroke'] = draw => {
      ctx.globalCompositeOperation = 'source-over'
      ctx.fillStyle = ctx.strokeStyle = 'rgba(34,31,28,0.96)'
      draw(0, 0)
      ctx.globalCompositeOperation = 'source-atop'
      ctx.fillStyle = ctx.strokeStyle = 'rgba(176,170,160,0.92)'
      draw(2, 2)
    }
    cut({ ctx, width, height, stroke })
  }
  return accDrawing(`gravure:${name}`, [width, height], paint, { alphaTest: 0.35, roughness: 0.95 })
}

export function engraveText({ ctx, width, height, stroke }: Chisel, lines: readonly EngravedLine[]): void {
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  for (const [text, size, y] of lines) {
    ctx.font = `bold ${Math.round(size * height)}px "Times New Roman", Georgia, serif`
    stroke((dx, dy) => ctx.fillText([...text].join(HAIR_SPACE), width / 2 + dx, y * height + dy, 0.9 * width))
  }
}

/** The star with its eye. */
export function engraveStar({ ctx, stroke }: Chisel, x: number, y: number, radius: number): void {
  ctx.lineWidth = Math.max(3, 0.09 * radius)
  ctx.lineJoin = 'miter'
  stroke((dx, dy) => {
    traceStar(ctx, x + dx, y + dy, radius, 0.45 * radius)
    ctx.stroke()
    ctx.beginPath()
    ctx.ellipse(x + dx, y + dy, 0.36 * radius, 0.18 * radius, 0, 0, TAU)
    ctx.stroke()
    ctx.beginPath()
    ctx.arc(x + dx, y + dy, 0.09 * radius, 0, TAU)
    ctx.fill()
  })
}
