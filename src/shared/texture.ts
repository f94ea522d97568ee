// A painted canvas becomes a texture.

import { CanvasTexture, NearestFilter, NoColorSpace, RepeatWrapping, SRGBColorSpace } from 'three'
import type { AnyCanvas } from './canvas'

export interface TextureLook {
  /**
   * `pixels`: hard texels at every distance, no mipmaps. `near`: hard texels close up, mipmaps far away, so
   * that floors and walls don't shimmer. `smooth`: filtered throughout, for glows and soft masks.
   */
  filter?: 'pixels' | 'near' | 'smooth'
  repeat?: boolean
  /** Its bytes are numbers (heights, masks), not colours. */
  data?: boolean
  flipY?: boolean
  name?: string
}

export function canvasTexture(
  canvas: AnyCanvas,
  { filter = 'near', repeat = false, data = false, flipY = true, name = '' }: TextureLook = {},
): CanvasTexture {
  const texture = new CanvasTexture(canvas as HTMLCanvasElement)
  texture.name = name
  texture.flipY = flipY
  texture.colorSpace = data ? NoColorSpace : SRGBColorSpace
  if (repeat) texture.wrapS = texture.wrapT = RepeatWrapping
  if (filter !== 'smooth') texture.magFilter = NearestFilter
  if (filter === 'pixels') {
    texture.minFilter = NearestFilter
    texture.generateMipmaps = false
  }
  return texture
}
