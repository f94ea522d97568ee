// Strokes and fills inside an atlas's `draw`, in canvas pixels. A colour may also be any style text.

import type { Context2D } from '../../../shared/canvas'
import { TAU } from '../../../shared/maths'
import type { Profile } from '../../../shared/shapes'
import type { Colour } from '../types'
import { rgba } from './colours'
import { starPoints } from './outlines'

export function fillBox(g: Context2D, colour: Colour, x: number, y: number, w: number, h: number): void {
  g.fillStyle = style(colour)
  g.fillRect(x, y, w, h)
}

/** A square on whole pixels whose corner is one pixel up and left of the point. */
export function fillDot(g: Context2D, colour: Colour, x: number, y: number, side = 2): void {
  fillBox(g, colour, Math.round(x) - 1, Math.round(y) - 1, side, side)
}

export function fillDisc(g: Context2D, colour: Colour, x: number, y: number, rx: number, ry = rx): void {
  g.beginPath()
  g.ellipse(x, y, rx, ry, 0, 0, TAU)
  fillPath(g, colour)
}

export function fillPolygon(g: Context2D, colour: Colour, points: Profile): void {
  trace(g, points)
  fillPath(g, colour)
}

export function fillPath(g: Context2D, colour: Colour): void {
  g.fillStyle = style(colour)
  g.fill()
}

export function strokeBox(
  g: Context2D,
  colour: Colour,
  width: number,
  x: number,
  y: number,
  w: number,
  h: number,
): void {
  g.beginPath()
  g.rect(x, y, w, h)
  strokePath(g, colour, width)
}

export function strokeCircle(
  g: Context2D,
  colour: Colour,
  width: number,
  x: number,
  y: number,
  rx: number,
  ry = rx,
): void {
  g.beginPath()
  g.ellipse(x, y, rx, ry, 0, 0, TAU)
  strokePath(g, colour, width)
}

export function strokeLine(
  g: Context2D,
  colour: Colour,
  width: number,
  points: Profile,
  closed = false,
): void {
  trace(g, points)
  if (closed) g.closePath()
  strokePath(g, colour, width)
}

export function strokePath(g: Context2D, colour: Colour, width: number): void {
  g.strokeStyle = style(colour)
  g.lineWidth = width
  g.stroke()
}

/** The sect's sign, an eye in an eight-pointed star whose tips lie 48 × `k` pixels out. The pupil is the caller's. */
export function strokeSign(
  g: Context2D,
  colour: Colour,
  x: number,
  y: number,
  k: number,
  star: number,
  eye: number,
): void {
  strokeLine(g, colour, star, starPoints(x, y, 48 * k, 19.2 * k, 8), true)
  g.beginPath()
  g.moveTo(x - 17 * k, y)
  g.quadraticCurveTo(x, y - 13 * k, x + 17 * k, y)
  g.quadraticCurveTo(x, y + 13 * k, x - 17 * k, y)
  g.closePath()
  strokePath(g, colour, eye)
}

function trace(g: Context2D, points: Profile): void {
  g.beginPath()
  for (const [x, y] of points) g.lineTo(x, y)
}

function style(colour: Colour): string {
  return typeof colour === 'string' ? colour : rgba(colour)
}
