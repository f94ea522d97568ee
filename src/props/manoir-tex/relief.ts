// Bump maps of the interiors.

import type { Texture } from 'three'
import { bumpCopy } from '../final'

/** The one smoothly filtered copy of a texture: relief stays soft while the colours keep their texels. */
export function bumpMapOf(texture: Texture): Texture {
  return bumpCopy(texture)
}
