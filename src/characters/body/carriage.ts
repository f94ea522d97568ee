// How far from the body somebody carries his arms. The joints of a rig know nothing of girth, and walking swings
// the arms inward: on wide hips the hands would pass through the thighs.
import { Vector3 } from 'three'
import { computeRig } from '../rig'
import type { BodySegment, Rig, SegmentContext } from '../types'
import { bodySegmentDefs, handAxisEnd } from './body'

/** Radians by which standing and walking bring an arm nearer than it rests. */
const SWING_IN = 0.08
/** Radians: nobody walks with his arms further out. */
const WIDEST = 0.38
/** Metres from a hand's axis to the skin of its palm and curled fingers, and a little air. */
const PALM = 0.036
/** Metres by which a skirt or a coat's tails stand off the hips. */
const SKIRT = 0.015
/** The same for a forearm, which may rest against a belly and press it in a little. */
const FOREARM = 0.03

const FORWARD = new Vector3(0, 0, 1)

/** The sheet's rig, with the arms turned out at the shoulders until forearms and hands clear the body. */
export function standingRig(context: Omit<SegmentContext, 'rig'>): Rig {
  const { spec, prof, garments } = context
  const rig = computeRig(spec, prof, garments.sole)
  const { J } = rig
  const { defs, make } = bodySegmentDefs({ ...context, rig })
  const [torso, pelvis, thigh] = ['torso', 'pelvis', 'thigh_L'].map(name =>
    make(defs.find(row => row.name === name)!),
  )
  const cloth = garments.extras.skirt || garments.extras.tails ? SKIRT : 0

  let spread = 0
  const clear = (part: BodySegment, t: number, arm: Vector3[], room: number) => {
    const side = part.point(t, Math.PI / 2)
    const [from, to] = arm
    // Where the arm passes this height; beyond its ends it needs no room.
    const along = (from.y - side.y) / (from.y - to.y)
    if (along < -0.2 || along > 1.2) return
    const short = side.x + room - (from.x + (to.x - from.x) * along)
    spread = Math.max(spread, short / (J.shoulder_L.y - side.y) + SWING_IN)
  }
  const hand = [J.wrist_L, handAxisEnd(J, 'L')]
  const forearm = [J.elbow_L, J.wrist_L]
  for (const t of [0, 0.1, 0.2, 0.3, 0.4, 0.5]) clear(thigh, t, hand, PALM + cloth)
  for (const t of [0.2, 0.5]) clear(pelvis, t, forearm, FOREARM + cloth)
  clear(torso, 0, forearm, FOREARM)

  const angle = Math.min(spread, WIDEST)
  if (angle === 0) return rig
  for (const joint of ['elbow', 'wrist', 'handEnd']) {
    const { x, y, z } = J[`${joint}_L`].sub(J.shoulder_L).applyAxisAngle(FORWARD, angle).add(J.shoulder_L)
    J[`${joint}_R`].set(-x, y, z)
  }
  return rig
}
