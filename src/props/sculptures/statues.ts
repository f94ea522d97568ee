// The manor's draped statue and the bust of Edmund Ashford.

import type { BufferGeometry } from 'three'
import { STATUE_MESHES } from './data/statues'
import { base64Bytes, decodedOnce, shapeGeometry } from './format'

const statueMeshCache = decodedOnce(STATUE_MESHES, mesh => ({
  geometry: shapeGeometry(mesh, mesh.big),
  occlusion: base64Bytes(mesh.ao),
}))

/** The geometry is the caller's own; the occlusion bytes are shared. */
export function decodeStatueMesh(key: string): { geometry: BufferGeometry; occlusion: Uint8Array } {
  const { geometry, occlusion } = statueMeshCache(key)
  return { geometry: geometry.clone(), occlusion }
}
