// The brush with an engraver's strokes added, for dials, plates, maps and labels.

import type { CanvasTexture } from 'three'
import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { Brush, canvasTexture, type Dot } from '../manoir-tex'

export class Pen extends Brush {
  /** Strokes the path that `outline` draws. */
  stroke(paint: string, width: number, outline: (ctx: Context2D) => void): void {
    const { ctx } = this
    ctx.strokeStyle = paint
    ctx.lineWidth = width
    ctx.beginPath()
    outline(ctx)
    ctx.stroke()
  }

  frame(paint: string, width: number, x: number, y: number, w: number, h: number): void {
    this.stroke(paint, width, ctx => ctx.rect(x, y, w, h))
  }

  bow(paint: string, width: number, from: Dot, control: Dot, to: Dot): void {
    this.stroke(paint, width, ctx => {
      ctx.moveTo(...from)
      ctx.quadraticCurveTo(...control, ...to)
    })
  }

  /** Centred on x. */
  text(paint: string, font: string, text: string, x: number, y: number): void {
    Object.assign(this.ctx, { fillStyle: paint, font, textAlign: 'center' }).fillText(text, x, y)
  }

  /** Lets `draw` work round a new origin, turned by `angle`. */
  turned([x, y]: Dot, angle: number, draw: () => void): void {
    const { ctx } = this
    ctx.save()
    ctx.translate(x, y)
    ctx.rotate(angle)
    draw()
    ctx.restore()
  }
}

/** The first call with a key decides its picture. */
export function drawnTexture(key: string, w: number, h: number, draw: (pen: Pen) => void): CanvasTexture {
  return canvasTexture(key, w, h, ctx => draw(new Pen(ctx, w, h)))
}

export function polar(x: number, y: number, r: number, angle: number): Dot {
  return [x + r * Math.cos(angle), y + r * Math.sin(angle)]
}

/** As on a dial: clockwise from the top, in turns. */
export function onDial(centre: number, r: number, turns: number): Dot {
  return polar(centre, centre, r, TAU * (turns - 0.25))
}
