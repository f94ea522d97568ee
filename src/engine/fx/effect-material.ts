// What flashes, beams and dots of light are made of: small painted textures, added onto the picture.

import { AdditiveBlending, Color, NearestFilter, type Texture } from 'three'
import { canvas2d } from '../../shared/canvas'
import { canvasTexture } from '../../shared/texture'

/** Light that adds itself to what lies behind it, whatever the air between is like. */
export const GLOWING = {
  transparent: true,
  blending: AdditiveBlending,
  depthWrite: false,
  fog: false,
  toneMapped: false,
}

/** A white core in a halo of two colours. */
export function glowTexture(inner: string, outer: string, size = 64): Texture {
  const { canvas, ctx } = canvas2d(size, size)
  const half = size / 2
  const gradient = ctx.createRadialGradient(half, half, 0, half, half, half)
  gradient.addColorStop(0, '#ffffff')
  gradient.addColorStop(0.18, inner)
  gradient.addColorStop(0.45, outer)
  gradient.addColorStop(1, 'rgba(0,0,0,0)')
  ctx.fillStyle = gradient
  ctx.fillRect(0, 0, size, size)
  return srgb(canvas)
}

/** A picture painted pixel by pixel, with hard edges; null leaves a hole. */
export function pixelTexture(
  width: number,
  height: number,
  colour: (x: number, y: number) => string | null,
): Texture {
  const { canvas, ctx } = canvas2d(width, height)
  const image = ctx.createImageData(width, height)
  const paint = new Color()
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const text = colour(x, y)
      if (!text) continue
      const hex = paint.set(text).getHex()
      image.data.set([hex >> 16, (hex >> 8) & 255, hex & 255, 255], 4 * (y * width + x))
    }
  }
  ctx.putImageData(image, 0, 0)
  const texture = srgb(canvas)
  texture.magFilter = NearestFilter
  return texture
}

function srgb(canvas: HTMLCanvasElement): Texture {
  return canvasTexture(canvas, { filter: 'smooth' })
}
