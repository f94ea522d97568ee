// The pointer that nobody sees: where in the picture he aims. A hand moves it, and with his gun drawn it turns him. Under
// a captured mouse it stays on what it lies on while he turns there: then he faces that, and rests.
import { type PerspectiveCamera, Vector3 } from 'three'
import { angleDelta, clamp, damp, saturate } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Engine, EngineState } from '../types'

/** The pointer towards an edge of the picture turns him; radians a second, and the share that lets him be. */
export const POINTER_TURN = { dead: 0.06, span: 0.8, idle: 2.2, walk: 2.4, run: 3.2 }
/** Coming to rest he slows down by so much less than the pointer comes back, to this share of his speed. */
const ARRIVAL = { gain: 4, last: 0.1 }
/** Looking up and down with the pointer at the picture's edge. */
export const EDGE_PITCH = {
  edge: 0.6,
  rate: 1.4,
  up: 0.6,
  down: -0.8,
  pivot: new Vector3(0, 1.55, 0),
  floor: 0.35,
}
/** Radians from the picture's middle to its side, about. */
const HALF_VIEW = 0.7
/** What is pushed past the picture's edge: radians that are kept of it, to the side and up, and how quickly it is followed. */
const PUSH = { x: 1.2, y: 0.6, rate: 12 }
/**
 * Metres from the camera at which he looks past scenery: the same push turns him by as much, whether the pointer lies on a
 * twig or on a far wood. Of those whom he aims at, he turns to face the very place.
 */
const SCENERY = 20
/** Share of the way between aim and ready at which the camera has arrived. */
const ARRIVED = 0.02

/**
 * To the right and up, in half pictures. `past`: radians for each half picture beyond the edge, where the view itself
 * has to turn.
 */
export function movePointer(state: EngineState, right: number, up: number, past: { x: number; y: number }) {
  const { mouse, push, captured, mode } = state
  if (!mouse) return
  for (const [axis, way] of [
    ['x', right],
    ['y', up],
  ] as const) {
    // Coming back, the hand first takes back what it has pushed.
    const at = mouse[axis] + push[axis] / past[axis] + way
    const most = captured || mode === 'aim' ? PUSH[axis] : 0
    mouse[axis] = clamp(at, -1, 1)
    push[axis] = clamp((at - mouse[axis]) * past[axis], -most, most)
  }
}

/** How fast the pointer turns him to his left: a factor of what he turns standing. */
export function pointerRate(state: EngineState): number {
  const { mouse, push, captured, back, coming, gait = 'idle' } = state
  const { x } = mouse!
  let share = turnShare(x)
  if (captured) {
    // As fast as the hand has moved it away, until he has got there.
    const left = x + push.x / HALF_VIEW + coming
    const last = left * x > 0 ? turnShare(left) : 0
    share = last && Math.min(turnShare(x + back), ARRIVAL.last + ARRIVAL.gain * last)
  }
  return share && (-Math.sign(x) * share * POINTER_TURN[gait]) / POINTER_TURN.idle
}

const turnShare = (x: number) => saturate((Math.abs(x) - POINTER_TURN.dead) / POINTER_TURN.span)

/** Radians by which the view follows a push past the edge in this frame, at most `rate` a second. */
export function followPush(push: number, rate: number, step: number): number {
  return clamp(push * damp(PUSH.rate, step), -rate * step, rate * step)
}

/** Keeps the pointer on what it lies on, from one frame's camera to the next. */
export class PointerHold {
  private readonly stood = new Vector3()
  private readonly aim = new Vector3()
  /** Where in the last picture that lay. */
  private readonly lay = new Vector3()
  private yaw = 0
  private pitch = 0

  constructor(
    private readonly engine: Engine,
    private readonly camera: PerspectiveCamera,
  ) {}

  /** Before the camera turns. */
  begin(): void {
    const { camYaw, pitch, aim } = this.engine.state
    this.yaw = camYaw
    this.pitch = pitch
    this.lay.copy(aim).project(this.camera)
  }

  /** Once the camera is where this frame shows it. */
  end(): void {
    const { state } = this.engine
    const { mouse, mode, camYaw, explore, rig } = state
    const { position } = state.dada!.root
    this.camera.updateMatrixWorld()
    this.aim.subVectors(position, this.stood).add(state.aim)
    this.stood.copy(position)
    const right = angleDelta(camYaw, this.yaw)
    const up = state.pitch - this.pitch
    const restRight = this.takePush('x', right)
    const restUp = this.takePush('y', up)
    if (!mouse || !state.captured || state.forced || state.view || mode === 'holster') return

    const { x, y, z } = this.lies(0, 0)
    if (Math.max(z, this.lay.z) >= 1) return
    const before = mouse.x
    const behindHim = mode === 'ready' && state.modeK >= 1 - ARRIVED
    if (!behindHim || state.dot?.owner) {
      if (restRight === right) mouse.x = clamp(before + x - this.lay.x, -1, 1)
      if (restUp === up) mouse.y = clamp(mouse.y + y - this.lay.y, -1, 1)
    } else {
      // Here only turning counts, or each sway of the camera would turn him a little.
      const eye = this.camera.position
      this.aim.sub(eye).setLength(SCENERY).add(eye)
      mouse.x = clamp(before + this.lies(0, 0).x - this.lies(restRight, 0).x, -1, 1)
      mouse.y = clamp(mouse.y + this.lies(0, 0).y - this.lies(0, restUp).y, -1, 1)
    }
    if (!behindHim) return
    state.back = Math.abs(mouse.x) > POINTER_TURN.dead ? state.back + before - mouse.x : 0
    // The view comes after him, unless it still fades out of the orbit.
    const coming = explore.k > 0.02 ? 0 : angleDelta(camYaw, rig!.yaw)
    state.coming = this.lies(coming, 0).x - this.lies(0, 0).x
  }

  /** What was pushed past the edge comes first, and leaves the pointer there. Answers what is left of the turn. */
  private takePush(axis: 'x' | 'y', turn: number): number {
    const { push } = this.engine.state
    const most = push[axis] * turn > 0 ? Math.abs(push[axis]) : 0
    const taken = clamp(turn, -most, most)
    push[axis] -= taken
    return turn - taken
  }

  /** Where in the picture his aim would lie, had it turned about him by so much. */
  private lies(right: number, up: number): Vector3 {
    const { camYaw, dada } = this.engine.state
    const pivot = _pivot.copy(EDGE_PITCH.pivot).add(dada!.root.position)
    _axis.set(Math.cos(camYaw), 0, -Math.sin(camYaw))
    _lies.copy(this.aim).sub(pivot).applyAxisAngle(UP, -right).applyAxisAngle(_axis, -up)
    return _lies.add(pivot).project(this.camera)
  }
}

const _pivot = new Vector3()
const _axis = new Vector3()
const _lies = new Vector3()
