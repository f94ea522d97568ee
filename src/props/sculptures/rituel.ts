// The deer and moose skulls of the sect's ritual place.

import type { BufferGeometry } from 'three'
import { RITUAL_MESHES } from './data/rituel'
import { embeddedDecoder } from './format'

export const decodeRitualMesh = embeddedDecoder(RITUAL_MESHES)

/**
 * A skull tipped back by `tilt` and set on y = 0, to lean against something behind it:
 * `back` is the z of its rearmost point near the middle and below `top`, `at` that point's height.
 */
export function mountRitualMesh(
  key: string,
  scale: number,
  tilt: number,
  top: number,
): { g: BufferGeometry; back: number; at: number } {
  const g = decodeRitualMesh(key, scale).rotateX(tilt)
  g.computeBoundingBox()
  g.translate(0, -g.boundingBox!.min.y, 0)
  const { position } = g.attributes
  let back = -Infinity
  let at = 0
  for (let k = 0; k < position.count; k++) {
    if (Math.abs(position.getX(k)) >= 0.12 * scale || position.getY(k) >= top) continue
    if (position.getZ(k) <= back) continue
    back = position.getZ(k)
    at = position.getY(k)
  }
  return { g, back, at }
}
