// While a text is read his drawn gun points at nobody: it sinks, and he looks at whoever speaks, or at what is spoken of.
// It comes up again once no friend stands before it. An aim is left alone.
import { Vector3 } from 'three'
import { damp, distanceToSegment, ramp, saturate } from '../../shared/maths'
import type { Engine, EngineState } from '../types'

/** Metres before his feet to which it points, and seconds on the way there and back. */
const LOW = { ahead: 1.3, down: 0.6, up: 0.3 }
/** How quickly his eyes go from one thing to another; how high they are, and at how many metres they begin. */
const EYES = { rate: 5, high: 1.6, far: 3 }
/** Metres between a friend and the line of his gun. */
const FRIEND = 0.6

const _eyes = new Vector3()
const _there = new Vector3()
const _low = new Vector3()

/** In talks, in place of the player's hand. */
export function lookAtSpeaker({ state, ground }: Engine, step: number): void {
  const { dada, rig, aim, talk, shown, mode } = state
  if (mode === 'aim') return
  const { x, y, z } = dada!.root.position
  if (talk) _there.setFromMatrixPosition(talk.bones.head.matrixWorld)
  else if (shown) _there.set(shown.x, ground(shown.x, shown.z) + (shown.high ?? EYES.high / 2), shown.z)
  else _there.set(x + EYES.far * Math.sin(rig!.yaw), y + EYES.high, z + EYES.far * Math.cos(rig!.yaw))
  // From something far off, they would set out late.
  _eyes.set(x, y + EYES.high, z)
  aim.sub(_eyes).clampLength(0, EYES.far).add(_eyes).lerp(_there, damp(EYES.rate, step))
}

/** Once it is known what he looks at. */
export function lowerGun(state: EngineState, step: number): void {
  const down = state.mode === 'ready' && (state.reads || (state.lowered > 0 && facesFriend(state)))
  state.lowered = saturate(state.lowered + (down ? step / LOW.down : -step / LOW.up))
  state.rig!.gaze = state.lowered ? state.aim : null
}

/** Where the gun points. Good until the next call. */
export function gunAim({ aim, dada, rig, lowered }: EngineState): Vector3 {
  if (!lowered) return aim
  const { x, y, z } = dada!.root.position
  _low.set(x + LOW.ahead * Math.sin(rig!.yaw), y, z + LOW.ahead * Math.cos(rig!.yaw))
  return _low.lerp(aim, 1 - ramp(lowered))
}

/** Somebody who is none of his enemies stands on the line of his gun. */
function facesFriend({ people, aim, dada }: EngineState): boolean {
  const him = dada!.root.position
  return !!people?.list.some(({ c, o, gone }) => {
    if (gone || o.behavior === 'hostile') return false
    const { x, z } = c.root.position
    return distanceToSegment(x, z, him.x, him.z, aim.x, aim.z) < FRIEND
  })
}
