// A canvas's calls as single strokes of a brush, for the small pictures that are painted with few shapes.

import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'

export type Dot = readonly [x: number, y: number]
type Paint = string | CanvasGradient

export class Brush {
  constructor(
    readonly ctx: Context2D,
    readonly w: number,
    readonly h: number,
  ) {}

  fill(paint: Paint): void {
    this.rect(paint, 0, 0, this.w, this.h)
  }

  /** Over the whole canvas, from top to bottom; the colours lie evenly apart unless `stops` places them. */
  gradient(colours: string[], stops?: number[]): void {
    this.fill(withStops(this.ctx.createLinearGradient(0, 0, 0, this.h), colours, stops))
  }

  /** Over the whole canvas, outward from radius `r0` to `r1`. */
  glow(x: number, y: number, r0: number, r1: number, colours: string[], stops?: number[]): void {
    this.fill(withStops(this.ctx.createRadialGradient(x, y, r0, x, y, r1), colours, stops))
  }

  rect(paint: Paint, x: number, y: number, w: number, h: number): void {
    this.ctx.fillStyle = paint
    this.ctx.fillRect(x, y, w, h)
  }

  oval(paint: Paint, x: number, y: number, rx: number, ry = rx, turn = 0): void {
    this.shape(paint, ctx => ctx.ellipse(x, y, rx, ry, turn, 0, TAU))
  }

  ring(paint: Paint, width: number, x: number, y: number, rx: number, ry = rx, turn = 0): void {
    const { ctx } = this
    ctx.strokeStyle = paint
    ctx.lineWidth = width
    ctx.beginPath()
    ctx.ellipse(x, y, rx, ry, turn, 0, TAU)
    ctx.stroke()
  }

  halfOval(paint: Paint, half: 'upper' | 'lower', x: number, y: number, rx: number, ry: number): void {
    const from = half === 'upper' ? Math.PI : 0
    this.shape(paint, ctx => ctx.ellipse(x, y, rx, ry, 0, from, from + Math.PI))
  }

  polygon(paint: Paint, ...dots: Dot[]): void {
    this.shape(paint, ctx => trace(ctx, dots))
  }

  line(paint: Paint, width: number, ...dots: Dot[]): void {
    const { ctx } = this
    ctx.strokeStyle = paint
    ctx.lineWidth = width
    ctx.beginPath()
    trace(ctx, dots)
    ctx.stroke()
  }

  /** Fills the path that `outline` draws. */
  shape(paint: Paint, outline: (ctx: Context2D) => void): void {
    const { ctx } = this
    ctx.fillStyle = paint
    ctx.beginPath()
    outline(ctx)
    ctx.fill()
  }
}

/** Adds a polyline to the current path. */
export function trace(ctx: Context2D, dots: readonly Dot[]): void {
  for (const [i, [x, y]] of dots.entries()) {
    if (i) ctx.lineTo(x, y)
    else ctx.moveTo(x, y)
  }
}

/** A crack or a vein: each step goes at most half of `stride` along x and along y. */
export function wander(g: Generator, start: Dot, steps: number, stride: number): Dot[] {
  const dots = [start]
  for (let k = 0; k < steps; k++)
    dots.push([dots[k][0] + stride * (g() - 0.5), dots[k][1] + stride * (g() - 0.5)])
  return dots
}

/** The sect's eight-pointed star, its first point straight up. */
export function starDots(cx: number, cy: number, outer: number, inner: number): Dot[] {
  return Array.from({ length: 16 }, (_, k) => {
    const angle = (k * Math.PI) / 8 - Math.PI / 2
    const radius = k % 2 ? inner : outer
    return [cx + radius * Math.cos(angle), cy + radius * Math.sin(angle)]
  })
}

function withStops(gradient: CanvasGradient, colours: string[], stops?: number[]): CanvasGradient {
  for (const [i, colour] of colours.entries())
    gradient.addColorStop(stops?.[i] ?? i / (colours.length - 1), colour)
  return gradient
}
