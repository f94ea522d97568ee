// Small pictures that are drawn with a canvas's own calls: labels, plates, papers, paintings. One a key.

import type { CanvasTexture } from 'three'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { canvasTexture as textureOf } from '../../shared/texture'
import { keepPicture, restorePicture } from '../../world/textures/kept-pictures'

export type CanvasPainter = (ctx: Context2D, w: number, h: number) => void

const _textures = new Map<string, CanvasTexture>()

/** The first call with a key decides its size and its picture. */
export function canvasTexture(key: string, w: number, h: number, painter: CanvasPainter): CanvasTexture {
  let texture = _textures.get(key)
  if (!texture) {
    const { canvas, ctx } = canvas2d(w, h)
    // `makeTexture` has keys of its own.
    const name = `dessin:${key}`
    if (!restorePicture(name, ctx)) {
      painter(ctx, w, h)
      keepPicture(name, ctx.getImageData(0, 0, w, h))
    }
    _textures.set(key, (texture = textureOf(canvas, { filter: 'pixels', name: key })))
  }
  return texture
}
