// The camera looks through whoever stands between it and Dada: his skin is thinned by its shader. What lies inside him
// has to go as well, or one would see his ribs and lungs instead.
import { Line3, Vector3, type Vector4 } from 'three'
import type { Character } from '../../characters/types'
import { OCCLUSION_PATCH, patchOf } from '../../shared/patch'

/** Metres from a bone of the trunk to the skin round it. */
const TRUNK = 0.3
const TRUNK_BONES = ['head', 'spine', 'hips']

const _way = new Line3()
const _bone = new Vector3()
const _near = new Vector3()

export function isSeenThrough({ mesh, bones }: Character): boolean {
  const thinned = patchOf(mesh.material, OCCLUSION_PATCH)?.uniforms
  if (!thinned) return false
  const eye: Vector4 = thinned.uOccA.value
  const dada: Vector4 = thinned.uOccB.value
  if (!(dada.w > 0)) return false
  _way.start.set(eye.x, eye.y, eye.z)
  _way.end.set(dada.x, dada.y, dada.z)
  return TRUNK_BONES.some(name => {
    _bone.setFromMatrixPosition(bones[name].matrixWorld)
    return _way.closestPointToPoint(_bone, true, _near).distanceTo(_bone) < eye.w + TRUNK
  })
}
