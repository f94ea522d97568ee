// The feet of a gait by formula. A sine swings a leg well enough, but its foot slides while it bears: here each foot
// comes down at a place and rolls over it from heel to toe, and the knees bend as they must.

import { type Bone, Quaternion, Vector3 } from 'three'
import { mod, ramp, TAU } from '../../shared/maths'
import type { Side } from '../types'
import { LEGS, solveLeg } from './leg-solver'

/** How a gait steps. The right foot bears about the beginning of the cycle, the left one about its middle. */
export interface Footfall {
  /** Metres in a cycle. */
  travel: number
  /** Share of the cycle that each foot bears. */
  bears: Readonly<Record<Side, number>>
  /** Metres that the hips ride below their rest, and how much higher over a foot than between two. */
  sink: number
  bob: number
  /** Metres between the ground and the sole of a foot that passes the other. */
  lift: number
  /** Metres that the feet bear behind the hips. */
  behind?: number
  /** How far a foot lags half-way through the air, as a share of that time: the heel of who runs swings up behind. */
  trails?: number
}

/** When in the cycle each foot is half-way through its time on the ground. */
const MIDDLES = [
  ['L', 0.5],
  ['R', 0],
] as const
/** Of the foot's length behind and before the ankle, what lies flat on the ground. */
const FLAT = 0.88
/** From the ankle to heel and toe, for a skeleton that doesn't say. */
const SOLE = [-0.08, 0.2]

const _turn = new Quaternion()
const _at = new Vector3()
const _ankle = new Vector3()

/** Sets the feet of a pose down as the gait has them at a share of its cycle. They stay tilted as the pose has them. */
export function setFeet(bones: Record<string, Bone>, cycle: number, gait: Footfall): void {
  const { hips } = bones
  if (!hips || MIDDLES.some(([side]) => !bones[LEGS[side].foot])) return
  hips.position.y += (gait.bob / 2) * Math.cos(2 * TAU * cycle) - gait.sink
  for (const [side, middle] of MIDDLES) {
    const bears = gait.bears[side]
    const since = mod(cycle - middle + bears / 2, 1)
    const at = onGround(bones, side)
    at.z -= gait.behind ?? 0
    if (since < bears) at.z += gait.travel * (bears / 2 - since)
    else {
      // It leaves the ground, and comes back to it, as fast as the ground goes by.
      const part = (since - bears) / (1 - bears)
      const air = part - (gait.trails ?? 0) * Math.sin(Math.PI * part) ** 2
      const along = bears * (ramp(air) - 0.5) - (1 - bears) * air * (1 - air) * (1 - 2 * air)
      at.z += gait.travel * along
      at.y += gait.lift * Math.sin(Math.PI * air) ** 2
    }
    solveLeg(bones, side, at)
  }
}

/** The ankle of a foot that stands under the hips and is tilted as in the pose, on its heel or on its toes. */
function onGround(bones: Record<string, Bone>, side: Side): Vector3 {
  _ankle.copy(bones.hips.userData.rest)
  _turn.copy(bones.hips.quaternion)
  for (const name of Object.values(LEGS[side])) {
    _ankle.add(bones[name].position)
    _turn.multiply(bones[name].quaternion)
  }
  const [heel, toe] = bones[LEGS[side].foot].userData.sole ?? SOLE
  const pivot = FLAT * (_at.set(0, 0, 1).applyQuaternion(_turn).y < 0 ? toe : heel)
  _at.set(0, _ankle.y, -pivot).applyQuaternion(_turn)
  _ankle.y = 0
  _ankle.z += pivot
  return _at.add(_ankle)
}
