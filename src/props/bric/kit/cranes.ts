// Sets the sculpted skulls, antlers and carcass into a prop.

import { type BufferGeometry, type Matrix4, Vector3 } from 'three'
import { verticesOf } from '../../../shared/shapes'
import { finalMaterial } from '../../final'
import { decodeBricMesh } from '../../sculptures/bric'
import { mapUv } from '../../vegetation/formes'
import type { Collector } from './collecteur'
import { bricLitMaterial } from './fabriques'
import { RAW } from './flaques'
import { placeMatrix, times, unindexed } from './formes'

/** Factors on a vertex's colour, by its place in the sculpture. */
type MeshTint = (position: Vector3) => readonly number[]
/**
 * True keeps the triangle. The corners are in the sculpture's own coordinates.
 */
type TriangleFilter = (a: Vector3, b: Vector3, c: Vector3) => boolean

export const bricMeshMaterial = () =>
  finalMaterial('final:bric:ia-village', () => bricLitMaterial({ roughness: 0.8 }))

/**
 * Tint and filter both run before `matrix` is applied, so they depend on the shape of the
 * sculpture and not on where it stands.
 */
export function placeBricMesh(
  parts: Collector,
  key: string,
  matrix: Matrix4,
  tint?: MeshTint | null,
  keep?: TriangleFilter,
): void {
  const mesh = decodeBricMesh(key)
  const vertices = verticesOf(mesh)
  const { array } = mesh.attributes.color
  // Colours lie three to a vertex: the green of vertex 2 is at 3 × 2 + 1 = 7. A tint must
  // therefore return at most three factors, or it would spill into the next vertex.
  if (tint)
    for (const [i, vertex] of vertices.entries())
      for (const [k, factor] of tint(vertex).entries()) array[3 * i + k] *= factor
  // Must happen while the mesh still has its index, whose numbers point into `vertices`. Dropped
  // triangles vanish for good when `withBlankUv` removes the index.
  if (keep) {
    const index = mesh.index!
    const triangles = times(index.count / 3, t => times(3, k => index.getX(3 * t + k)))
    mesh.setIndex(triangles.filter(([a, b, c]) => keep(vertices[a], vertices[b], vertices[c])).flat())
  }
  parts.add(withBlankUv(mesh).applyMatrix4(matrix), bricMeshMaterial(), RAW)
}

export function placeSkull(
  parts: Collector,
  matrix: Matrix4,
  { open = false, tint }: { open?: boolean; tint?: readonly number[] } = {},
): void {
  // One set of factors for the whole skull. Without a tint nothing is passed, and the sculpted
  // colours stay.
  placeBricMesh(parts, open ? 'crane_ouvert' : 'crane', matrix, tint && (() => tint))
}

export function placeSkullAt(
  parts: Collector,
  x: number,
  y: number,
  z: number,
  scale = 1,
  rotY = 0,
  open = false,
): void {
  // `scale` multiplies on the right, so the skull is sized about its own origin first, then turned
  // and moved. Its position is not scaled.
  placeSkull(parts, placeMatrix(0, rotY, 0, x, y, z).scale(new Vector3().setScalar(scale)), { open })
}

/** A sculpture with the attributes of every other part. */
export function withBlankUv(mesh: BufferGeometry): BufferGeometry {
  return mapUv(unindexed(mesh), () => [0, 0])
}
