// Around shoulders and hips the skin goes partly with the limb and partly with the trunk. The bones under it must
// do the same, or a raised arm would leave its shoulder blade standing out of the back.
import { type BufferGeometry, Vector3 } from 'three'
import { BONE_INDEX } from '../../characters/rig'
import { isSkin, vertexBone } from '../cutting/cutplane'
import { SIDES } from './skeleton-layout'

/** Metres from a joint within which bones give way, and within which skin is asked. */
const REACH = { bone: 0.28, skin: 0.34 }
/** A bone stays its own, for what cuts it. */
const MOST = 0.49

/** A point of one bone's skin, and how much of it goes with the bone across the joint. */
interface Pull {
  p: Vector3
  share: number
}

/** Shares out the weights of a skeleton's geometry, in place. */
export function followSkin(skeleton: BufferGeometry, body: BufferGeometry, J: Record<string, Vector3>): void {
  for (const [side] of SIDES) {
    for (const [joint, trunk, limb] of [
      [`shoulder_${side}`, 'spine', `upperarm.${side}`],
      [`hip_${side}`, 'hips', `thigh.${side}`],
    ] as const) {
      const [a, b] = [BONE_INDEX[trunk]!, BONE_INDEX[limb]!]
      follow(skeleton, pullsOn(body, J[joint]!, a, b), J[joint]!, a, b)
      follow(skeleton, pullsOn(body, J[joint]!, b, a), J[joint]!, b, a)
    }
  }
}

const _p = new Vector3()

function pullsOn(body: BufferGeometry, joint: Vector3, own: number, other: number): Pull[] {
  const { position, skinIndex, skinWeight } = body.attributes
  const pulls = new Map<number, Pull>()
  for (let v = 0; v < position!.count; v++) {
    if (vertexBone(body, v) !== own || !isSkin(body, v)) continue
    if (_p.fromBufferAttribute(position!, v).distanceTo(joint) > REACH.skin) continue
    let share = 0
    for (let e = 0; e < 4; e++)
      if (skinIndex!.getComponent(v, e) === other) share += skinWeight!.getComponent(v, e)
    // Once for all the triangles that meet there.
    pulls.set(_p.x + 7 * _p.y + 53 * _p.z, { p: _p.clone(), share })
  }
  return [...pulls.values()]
}

function follow(skeleton: BufferGeometry, pulls: Pull[], joint: Vector3, own: number, other: number): void {
  const { position, skinIndex, skinWeight } = skeleton.attributes
  for (let v = 0; v < position!.count; v++) {
    if (skinIndex!.getX(v) !== own) continue
    _p.fromBufferAttribute(position!, v)
    if (_p.x * joint.x <= 0 || _p.distanceTo(joint) > REACH.bone) continue
    let [sum, all] = [0, 0]
    for (const { p, share } of pulls) {
      const near = 1 / (p.distanceToSquared(_p) + 1e-6) ** 2
      sum += near * share
      all += near
    }
    const share = Math.min(MOST, sum / all)
    if (!(share > 0.02)) continue
    skinIndex!.setY(v, other)
    skinWeight!.setXY(v, 1 - share, share)
  }
}
