// The stag's skull over the stone fireplace.

import { BufferAttribute, type BufferGeometry } from 'three'
import { STAG_SKULL_MESH } from './data/massacre'
import { base64Bytes, linearOf, shapeGeometry } from './format'

let skull: BufferGeometry | undefined

/** Indexed, and shared by the page: clone it before moving it. */
export function stagSkullGeometry(): BufferGeometry {
  if (skull) return skull
  const colours = Float32Array.from(base64Bytes(STAG_SKULL_MESH.c), linearOf)
  skull = shapeGeometry(STAG_SKULL_MESH)
  skull.setAttribute('color', new BufferAttribute(colours, 3))
  return skull.setAttribute('uv', new BufferAttribute(new Float32Array((colours.length / 3) * 2), 2))
}
