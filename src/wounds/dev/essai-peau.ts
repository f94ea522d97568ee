// For tests of bodies on the ground: where the skin that one sees really is.
import { type SkinnedMesh, Vector3 } from 'three'

const _vertex = new Vector3()

/** Height of a posed mesh's lowest vertex: of all, or of those that hang first on a bone of this name. */
export function lowestVertex(mesh: SkinnedMesh, bones = /./): number {
  mesh.parent!.updateMatrixWorld(true)
  const { skinIndex } = mesh.geometry.attributes
  let lowest = Infinity
  for (let i = 0; i < skinIndex.count; i++)
    if (bones.test(mesh.skeleton.bones[skinIndex.getX(i)].name))
      lowest = Math.min(lowest, mesh.getVertexPosition(i, _vertex).y)
  return lowest
}
