// The fountain's mourner and the antlers of the sect's cross, each already in its model's frame.

import { type BufferGeometry, Vector3 } from 'three'
import { ACCESSORY_MESHES } from './data/accessoires'
import { base64Bytes, decodedOnce, embeddedGeometry, projectBoxUv } from './format'

/** Factors on a vertex's colour; `occlusion` is 1 in the open. */
export type VertexTint = (position: Vector3, normal: Vector3, occlusion: number) => readonly number[]

const GAIN = 1.5

const decoded = decodedOnce(ACCESSORY_MESHES, mesh => ({
  geometry: embeddedGeometry(mesh),
  ao: base64Bytes(mesh.ao),
}))

/** A new non-indexed geometry with uv, or null when there is no such mesh. */
export function decodeAccessoryMesh(key: string, tint?: VertexTint): BufferGeometry | null {
  if (!Object.hasOwn(ACCESSORY_MESHES, key)) return null
  const { geometry, ao } = decoded(key)
  const copy = geometry.clone()
  const { position, normal, color } = copy.attributes
  const [p, n] = [new Vector3(), new Vector3()]
  for (let k = 0; k < position.count; k++) {
    const factors = tint?.(p.fromBufferAttribute(position, k), n.fromBufferAttribute(normal, k), ao[k] / 255)
    for (let j = 0; j < 3; j++) color.array[3 * k + j] *= GAIN * (factors?.[j] ?? 1)
  }
  return projectBoxUv(copy.toNonIndexed(), 3)
}
