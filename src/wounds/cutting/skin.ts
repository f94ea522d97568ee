// How the skin of a body hangs on its bones: asked by shots, marks, cuts and blood.
import { type BufferGeometry, Matrix4, type SkinnedMesh, Sphere, Vector3 } from 'three'
import type { Character } from '../../characters/types'

/**
 * For what hangs on a body or lies in it. The renderer sorts by bounds, and would pose every vertex to find them, in the
 * frame in which a wound first shows what it shows.
 */
export function boundAsBody<M extends SkinnedMesh>(mesh: M): M {
  mesh.boundingSphere = new Sphere(new Vector3(0, 1, 0), 1.5)
  return mesh
}

const _inverse = new Matrix4()
const _world = new Matrix4()

/** Takes a point of bind space that hangs on one bone to where it is now, in the frame of the body's mesh. */
export function boneSkinMatrix({ mesh, skeleton }: Character, bone: number, out = new Matrix4()): Matrix4 {
  return out
    .multiplyMatrices(mesh.bindMatrixInverse, skeleton.bones[bone]!.matrixWorld)
    .multiply(skeleton.boneInverses[bone]!)
    .multiply(mesh.bindMatrix)
}

/** The same the other way: from the posed body back into bind space. */
export function boneUnskinMatrix(character: Character, bone: number, out = new Matrix4()): Matrix4 {
  return out.copy(boneSkinMatrix(character, bone, _inverse)).invert()
}

/** From bind space into the world. */
export function skinToWorld(character: Character, bone: number, out = new Matrix4()): Matrix4 {
  return boneSkinMatrix(character, bone, out).premultiply(character.mesh.matrixWorld)
}

/** Keeps telling where a point of bind space is in the world, as long as the body `isThere`. */
export function pointOn(
  character: Character,
  bone: number,
  p: Vector3,
  isThere: () => boolean,
): () => Vector3 | null {
  const now = new Vector3()
  return () => (isThere() ? now.copy(p).applyMatrix4(skinToWorld(character, bone, _world)) : null)
}

/** The same for a direction. */
export function directionOn(
  character: Character,
  bone: number,
  dir: Vector3,
  isThere: () => boolean,
): () => Vector3 | null {
  const now = new Vector3()
  return () => (isThere() ? now.copy(dir).transformDirection(skinToWorld(character, bone, _world)) : null)
}

/** The bone that holds most of a triangle, given its three vertices; the first met wins a tie. */
export function dominantBone(geometry: BufferGeometry, corners: ArrayLike<number>): number {
  const { skinIndex, skinWeight } = geometry.attributes
  if (!skinIndex || !skinWeight) return 0
  const poids = new Map<number, number>()
  for (let k = 0; k < 3; k++) {
    for (let e = 0; e < 4; e++) {
      const w = skinWeight.getComponent(corners[k]!, e)
      if (w <= 0) continue
      const bone = skinIndex.getComponent(corners[k]!, e)
      poids.set(bone, (poids.get(bone) ?? 0) + w)
    }
  }
  let [meilleur, plus] = [0, 0]
  for (const [bone, w] of poids) if (w > plus) [meilleur, plus] = [bone, w]
  return meilleur
}
