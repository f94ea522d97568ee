// What the painters of the village's textures have in common.

import { NearestFilter, type Texture } from 'three'
import type { Context2D } from '../../../shared/canvas'
import { TAU } from '../../../shared/maths'
import type { Point } from '../../../shared/shapes'
import type { FbmSpec } from '../../../world/textures/painter'
import {
  fbm,
  makeTexture,
  type Noise,
  type Painter,
  type Rgba,
  type TextureOptions,
} from '../../../world/textures/tex'
import { traceStar } from '../../accessoires/matieres'
import { canvasTexture as drawnTexture } from '../../manoir-tex/cache'

export const CLEAR: Rgba = [0, 0, 0, 0]

/** A drawing with hard texels, one for each key. */
export const canvasTex = drawnTexture
/** The sect's star of eight tips, as a path. */
export const starPath = traceStar

/** Answers a function that gives the texture of `key`; `painter` is handed the noises. */
export function noisyTex(
  key: string,
  [w, h]: Point,
  noises: readonly FbmSpec[],
  painter: (...noises: Noise[]) => Painter,
  options: TextureOptions = {},
): () => Texture {
  return () => makeTexture(key, w, () => painter(...noises.map(spec => fbm(...spec))), { h, ...options })
}

/** Mipmaps would thin a cut-out away. */
export function nearestFilter(texture: Texture): Texture {
  if (texture.minFilter === NearestFilter) return texture
  texture.minFilter = texture.magFilter = NearestFilter
  texture.generateMipmaps = false
  texture.needsUpdate = true
  return texture
}

export function fillEllipse(
  ctx: Context2D,
  colour: string,
  x: number,
  y: number,
  rx: number,
  ry = rx,
  turn = 0,
): void {
  ctx.fillStyle = colour
  ctx.beginPath()
  ctx.ellipse(x, y, rx, ry, turn, 0, TAU)
  ctx.fill()
}

export function fillStar(
  ctx: Context2D,
  colour: string,
  x: number,
  y: number,
  outer: number,
  inner: number,
): void {
  ctx.fillStyle = colour
  starPath(ctx, x, y, outer, inner)
  ctx.fill()
}

export function fillText(
  ctx: Context2D,
  colour: string,
  font: string,
  text: string,
  x: number,
  y: number,
): void {
  ctx.fillStyle = colour
  ctx.font = font
  ctx.fillText(text, x, y)
}

/** Along the current path. */
export function strokePath(ctx: Context2D, colour: string, width: number): void {
  ctx.strokeStyle = colour
  ctx.lineWidth = width
  ctx.stroke()
}

export function tracePolyline(ctx: Context2D, ...points: Point[]): void {
  ctx.beginPath()
  for (const [x, y] of points) ctx.lineTo(x, y)
}
