// The canvases of the framed paintings and of the easel: dark until their image arrives, and painted with a
// small picture of their own when it doesn't.

import { type Texture, TextureLoader } from 'three'
import { type Context2D, context2d } from '../../shared/canvas'
import { clamp } from '../../shared/maths'
import { type CanvasPainter, canvasTexture } from './cache'
import { paintPainting } from './esquisses'
import { Brush } from './pinceau'

export const PAINTING_COUNT = 18
export const EASEL_COUNT = 8
export const LANDSCAPE_PAINTINGS: readonly number[] = [2, 3, 6, 7]

export function paintingTexture(number: number): Texture {
  const n = among(number, PAINTING_COUNT)
  const [w, h] = LANDSCAPE_PAINTINGS.includes(n) ? [64, 48] : [48, 64]
  const texture = canvasTexture(`toile:${n}`, w, h, darkCanvasGround)
  return loadPaintingImage(texture, `${n}`, (ctx, w, h) => paintPainting(ctx, w, h, n))
}

export function easelTexture(number: number): Texture {
  const n = among(number, EASEL_COUNT)
  const texture = canvasTexture(`chevalet:${n}`, 48, 64, darkCanvasGround)
  return loadPaintingImage(texture, `chevalet-${n}`, (ctx, w, h) => paintPainting(ctx, w, h, n))
}

/** The number becomes part of a path. */
function among(number: number, count: number): number {
  return clamp(Math.floor(number) || 0, 0, count - 1)
}

function darkCanvasGround(ctx: Context2D, w: number, h: number): void {
  new Brush(ctx, w, h).glow(w / 2, h / 2, 1, 0.7 * Math.max(w, h), ['#2a1c12', '#0a0604'])
}

function loadPaintingImage(texture: Texture, name: string, painter: CanvasPainter): Texture {
  if (texture.userData.png) return texture
  texture.userData.png = name
  const show = ({ image }: Texture) => {
    // the image has a size of its own, so the card's storage must be made anew
    texture.dispose()
    texture.image = image
    texture.needsUpdate = true
  }
  const paint = () => {
    const canvas = texture.image as HTMLCanvasElement
    painter(context2d(canvas), canvas.width, canvas.height)
    texture.needsUpdate = true
  }
  if (typeof document === 'undefined') paint()
  else new TextureLoader().load(`./textures/tableaux/${name}.png`, show, undefined, paint)
  return texture
}
