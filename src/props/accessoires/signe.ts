// The sect's sign as it is painted on the board of its crosses: an ochre star, edged in blood, round an open eye.
import type { Material } from 'three'
import { type Context2D, fillDisc } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { type Generator, rng, uniform } from '../../shared/random'
import { accDrawing, traceStar } from './matieres'

const SIZE = 256
/**
 * The centre is above the middle of the canvas, yet the star still fits: its outer radius of 115.2
 * reaches up to 5.12.
 */
const [X, Y] = [128, 120.32]
const STAR = { outer: 115.2, inner: 38.4 }
/** The eye's corners, and the heights that its lids are drawn towards. */
const EYE = { left: 76.8, right: 179.2, upper: 71.68, lower: 158.72 }

/**
 * Each layer paints over the one before. One seeded generator serves the star, the drips and the
 * wear in that order, so one more draw in any of them changes everything painted after it.
 */
export function paintedSign(): Material {
  const paint = (ctx: Context2D) => {
    const random = rng(3301)
    star(ctx, random)
    eye(ctx)
    lids(ctx)
    drips(ctx, random)
    // The wear comes last because it erases: it cuts small holes through all the layers, and
    // `alphaTest` then drops the pixels left below 0.3.
    for (let i = 0; i < 260; i++)
      ctx.clearRect(random() * SIZE, random() * SIZE, uniform(random, 1, 4), uniform(random, 1, 3))
  }
  return accDrawing('signe-peint', [SIZE, SIZE], paint, { alphaTest: 0.3, roughness: 0.75 })
}

function line(
  ctx: Context2D,
  style: string,
  width: number,
  x0: number,
  y0: number,
  x1: number,
  y1: number,
): void {
  // Style and width stay set on the context afterwards, and the line cap is whatever the caller
  // has left there.
  ctx.strokeStyle = style
  ctx.lineWidth = width
  ctx.beginPath()
  ctx.moveTo(x0, y0)
  ctx.lineTo(x1, y1)
  ctx.stroke()
}

/** Out of the centre, from one radius to another. */
function ray(
  ctx: Context2D,
  style: string,
  width: number,
  angle: number,
  from: number,
  to: number,
  squash = 1,
): void {
  // The squash acts on the height alone, so a ring of rays becomes an ellipse.
  const [dx, dy] = [Math.cos(angle), Math.sin(angle) * squash]
  line(ctx, style, width, X + dx * from, Y + dy * from, X + dx * to, Y + dy * to)
}

function star(ctx: Context2D, random: Generator): void {
  traceStar(ctx, X, Y, STAR.outer, STAR.inner)
  ctx.fillStyle = 'rgba(160,104,40,0.82)'
  ctx.fill()
  ctx.lineJoin = 'round'
  // Four translucent outlines, each shifted by up to 1.25 pixels either way, overlap unevenly and
  // give the edge a brushed look.
  for (let pass = 0; pass < 4; pass++) {
    traceStar(ctx, X + (random() - 0.5) * 2.5, Y + (random() - 0.5) * 2.5, STAR.outer, STAR.inner)
    ctx.strokeStyle = `rgba(${110 + 30 * random()},${10 + 12 * random()},${8 + 8 * random()},${0.55 + 0.3 * random()})`
    ctx.lineWidth = uniform(random, 3, 6)
    ctx.stroke()
  }
  // A ray every 15°, long and short in turn. They start at 51.2, the eye's half width, and the
  // squash brings that to 38.4 above and below, clear of the lids.
  for (let k = 0; k < 24; k++)
    ray(ctx, 'rgba(120,16,10,0.75)', 1.6, (TAU * k) / 24, 51.2, k % 2 ? 79.36 : 66.56, 0.75)
}

function eye(ctx: Context2D): void {
  ctx.beginPath()
  ctx.moveTo(EYE.left, Y)
  ctx.quadraticCurveTo(X, EYE.upper, EYE.right, Y)
  ctx.quadraticCurveTo(X, EYE.lower, EYE.left, Y)
  ctx.fillStyle = 'rgba(222,206,170,0.95)'
  ctx.fill()
  // The clip keeps the iris within the eye's outline. The upper lid peaks 24.32 above the centre,
  // the iris's own radius, but the lower one drops just 19.2, so the iris is cut below. Without
  // the restore, the lashes and drips would be clipped too.
  ctx.save()
  ctx.clip()
  fillDisc(ctx, 'rgba(128,22,14,0.95)', X, Y, 24.32)
  for (let k = 0; k < 28; k++)
    ray(ctx, k % 2 ? 'rgba(70,8,6,0.7)' : 'rgba(170,60,30,0.6)', 1, (TAU * k) / 28, 10.24, 23.808)
  fillDisc(ctx, '#100806', X, Y, 9.728)
  fillDisc(ctx, 'rgba(255,240,220,0.85)', 120.832, 112.64, 3.072)
  // The upper lid's shadow: a plain band across the eye, shaped by the clip.
  ctx.fillStyle = 'rgba(40,10,6,0.35)'
  ctx.fillRect(EYE.left, 89.6, 102.4, 14.08)
  ctx.restore()
}

function lids(ctx: Context2D): void {
  const dark = 'rgba(40,8,6,0.95)'
  ctx.strokeStyle = dark
  for (const [towards, width] of [
    [EYE.upper, 4],
    [EYE.lower, 2],
  ]) {
    ctx.lineWidth = width
    ctx.beginPath()
    ctx.moveTo(EYE.left, Y)
    ctx.quadraticCurveTo(X, towards, EYE.right, Y)
    ctx.stroke()
  }
  // The lashes start on the upper lid itself, with the corners left out. Both ends of the curve
  // are at Y and its control point is midway, so x is linear in t and the height is 2t(1 − t) of
  // the way to the control point: at t = 0.5, y is 96. The angles fan by 0.64 radians either side
  // of straight up.
  for (let k = 1; k <= 9; k++) {
    const t = k / 10
    const [x, y] = [EYE.left + (EYE.right - EYE.left) * t, Y + 2 * t * (1 - t) * (EYE.upper - Y)]
    const angle = -Math.PI / 2 + (t - 0.5) * 1.6
    line(ctx, dark, 2, x, y, x + 9 * Math.cos(angle), y + 9 * Math.sin(angle))
  }
}

function drips(ctx: Context2D, random: Generator): void {
  ctx.lineCap = 'round'
  for (let i = 0; i < 9; i++) {
    // Drips start 12.8 to 89.6 below the centre and run for 15 to 72 pixels, so the lowest can
    // leave the canvas and be cut off.
    const [x, y] = [X + (random() - 0.5) * 179.2, Y + SIZE * (0.05 + 0.3 * random())]
    const [length, width] = [SIZE * (0.06 + 0.22 * random()), uniform(random, 2, 5)]
    const blood = `rgba(${100 + 30 * random()},10,8,0.85)`
    line(ctx, blood, width, x, y, x + (random() - 0.5) * 3, y + length)
    // A radius of 0.9 widths is nearly twice the line's half width, which makes a hanging bead.
    fillDisc(ctx, blood, x, y + length, 0.9 * width)
  }
}
