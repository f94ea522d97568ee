// What all painters of a character's texture share: crisp fills, seams that wrap, the finished texture.

import type { CanvasTexture } from 'three'
import { type Context2D, writePixels } from '../../shared/canvas'
import { lerp } from '../../shared/maths'
import { canvasTexture } from '../../shared/texture'
import type { Atlas, AtlasRegion, Colour, PaintBand, Rect, SegmentPaintInfo } from '../types'

/** The canvas of an atlas. */
export type AtlasCanvas = HTMLCanvasElement & {
  /** Something on it was cut with soft edges: a build from a worker has its torso painted again on the page. */
  decoupeLissee?: boolean
}

export function markSmoothCut(ctx: Context2D): void {
  ;(ctx.canvas as AtlasCanvas).decoupeLissee = true
}

export function fill(ctx: Context2D, colour: Colour, x: number, y: number, w: number, h: number): void {
  ctx.fillStyle = colour
  ctx.fillRect(x, y, w, h)
}

export function bandRect({ x, y, w }: AtlasRegion, { y0, y1 }: PaintBand): Rect {
  return { x, y: y + y0, w, h: y1 - y0 }
}

/** Runs `paint` with everything outside the rectangle masked. */
export function clipped(ctx: Context2D, { x, y, w, h }: Rect, paint: () => void): void {
  ctx.save()
  ctx.beginPath()
  ctx.rect(x, y, w, h)
  ctx.clip()
  paint()
  ctx.restore()
}

/** Rewrites the pixels of a rectangle. */
export function repaint(
  ctx: Context2D,
  { x, y, w, h }: Rect,
  paint: (rgba: Uint8ClampedArray) => void,
): void {
  const image = ctx.getImageData(x, y, w, h)
  paint(image.data)
  writePixels(ctx, image, x, y)
}

/** Repeats a region's first columns right of it, so that the texture goes on across the seam. */
export function padSeam(ctx: Context2D, { x, y, w, h, pad }: AtlasRegion): void {
  // Drawing a canvas onto itself copies all of it first.
  if (pad > 0) writePixels(ctx, ctx.getImageData(x, y, pad, h), x + w, y)
}

export function padSeams(ctx: Context2D, atlas: Atlas): void {
  for (const region of Object.values(atlas.regions)) padSeam(ctx, region)
}

/** Addressed in pixels from the top, never smoothed. `data` is for values that aren't colours. */
export function atlasTexture(canvas: HTMLCanvasElement, name: string, data = false): CanvasTexture {
  return canvasTexture(canvas, { filter: 'pixels', flipY: false, name, data })
}

/** The axis position of a row of the part's region. */
export function rowToT({ tyPairs }: Pick<SegmentPaintInfo, 'tyPairs'>, row: number): number {
  if (row <= tyPairs[0][1]) return tyPairs[0][0]
  for (let n = 1; n < tyPairs.length; n++) {
    if (tyPairs[n][1] < row) continue
    const [t1, y1] = tyPairs[n]
    const [t0, y0] = tyPairs[n - 1]
    return y1 - y0 < 1e-6 ? t1 : lerp(t0, t1, (row - y0) / (y1 - y0))
  }
  return tyPairs[tyPairs.length - 1][0]
}
