// Painted pictures that an earlier visit to the map has left.

import type { Context2D } from '../../shared/canvas'
import { recall, retain } from '../../shared/kept'

/** Puts the picture of that key on the canvas. False when there is none: the caller paints. */
export function restorePicture(key: string, ctx: Context2D): boolean {
  const image = recall<ImageData>(nameOf(key))
  const { width, height } = ctx.canvas
  if (image?.width !== width || image.height !== height) return false
  ctx.putImageData(image, 0, 0)
  return true
}

/** `image` is the whole canvas as it was painted, before anybody draws over it. */
export function keepPicture(key: string, image: ImageData): void {
  retain(nameOf(key), image)
}

const nameOf = (key: string) => `image:${key}`
