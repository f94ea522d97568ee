// The pointer that nobody sees: where in the picture he aims. A hand on the mouse moves it as far as it reaches, and the
// view by all else. A pad and a finger hold it to a side, and he turns that way for as long.
import { type PerspectiveCamera, Vector3 } from 'three'
import { angleDelta, clamp, damp, saturate } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Engine, EngineState } from '../types'

/** Round Dada with the gun stowed; `sens` in radians a pixel, which is the same however he holds his gun. */
export const EXPLORE = {
  height: 1.5,
  dist: 3.1,
  side: 0.32,
  fov: 55,
  sens: 0.0032,
  up: 0.55,
  down: -0.95,
  turn: 10,
  follow: 5,
}
/** The pointer towards an edge of the picture turns him; radians a second, and the share that lets him be. */
export const POINTER_TURN = { dead: 0.06, span: 0.8, idle: 2.2, walk: 2.4, run: 3.2 }
/** Looking up and down with the pointer at the picture's edge. */
export const EDGE_PITCH = {
  edge: 0.6,
  rate: 1.4,
  up: 0.6,
  down: -0.8,
  pivot: new Vector3(0, 1.55, 0),
  floor: 0.35,
}
/**
 * Half pictures from the middle at which a hand that pushes on turns the view. While he aims, that is before the panels
 * in the corners hide his gun.
 */
const REACH = {
  holster: { x: 0, y: 0 },
  ready: { x: 0, y: EDGE_PITCH.edge },
  aim: { x: 0.5, y: EDGE_PITCH.edge },
}
const WHOLE = { x: 1, y: 1 }
/** Half pictures from the middle to which a drawn gun comes back as he goes, and how quickly. */
const LEVEL = { idle: 1, walk: 0.3, run: 0 }
const LEVEL_RATE = 1.5
/** How quickly he looks at what he aimed at, once he lowers the gun. */
const LOOK_THERE = 10
/** Radians from there to the picture's side, about. */
const HALF_VIEW = 0.7
/** Metres from him within which nothing turns the view any faster. */
const CLOSE = 0.6
/** Share of the way between aim and ready at which the camera has arrived. */
const ARRIVED = 0.02

/** To the right and up, in half pictures; `past`: radians for each that goes beyond the pointer's reach. */
export function movePointer(state: EngineState, right: number, up: number, past: { x: number; y: number }) {
  const { mouse, captured, mode } = state
  if (!mouse) return
  const held = !captured && mode === 'ready'
  const reach = held ? WHOLE : REACH[mode]
  const { x, y } = mouse
  mouse.x = within(x + right, x, reach.x)
  mouse.y = within(y + up, y, reach.y)
  if (!held) turnView(state, (x + right - mouse.x) * past.x, (y + up - mouse.y) * past.y)
}

/** What lies farther out already comes in with the hand. */
const within = (at: number, from: number, reach: number) =>
  clamp(at, Math.min(from, -reach), Math.max(from, reach))

/** By a hand: radians to the right and up, at once. */
export function turnView(state: EngineState, right: number, up: number): void {
  state.turned = (state.turned ?? 0) + Math.abs(right) + Math.abs(up)
  swingView(state, right, up)
}

/** The same by itself. */
export function swingView(state: EngineState, right: number, up: number): void {
  const { explore, rig, mode } = state
  explore.yaw -= right
  state.camYaw -= right
  if (mode === 'holster') {
    explore.pitch = clamp(explore.pitch + up, EXPLORE.down, EXPLORE.up)
    explore.look = state.time
  } else state.pitch = clamp(state.pitch + up, EDGE_PITCH.down, EDGE_PITCH.up)
  // His gun keeps its place in the picture.
  if (mode === 'aim') rig!.yaw = angleDelta(0, rig!.yaw - right)
}

/** A pad's stick or a finger holds the pointer, and to a side of the picture it turns the view. */
export function steers({ mode, mouse, captured, forced, reads }: EngineState): boolean {
  return mode === 'ready' && !!mouse && !captured && !forced && !reads
}

/**
 * Nobody walks about with his gun at the ceiling. Low it stays, for he may be backing away from what crawls; but who
 * runs ahead needs his light there.
 */
export function levelPointer(
  { mode, captured, mouse, keys, gait = 'idle' }: EngineState,
  step: number,
): void {
  if (mode !== 'ready' || !captured || !mouse) return
  const most = LEVEL[gait]
  const least = gait === 'run' && keys.has('w') ? -most : -1
  mouse.y += (clamp(mouse.y, least, most) - mouse.y) * damp(LEVEL_RATE, step)
}

/** How fast a held pointer turns him to his left: a factor of what he turns standing. */
export function pointerRate({ mouse, gait = 'idle' }: EngineState): number {
  const { x } = mouse!
  const share = saturate((Math.abs(x) - POINTER_TURN.dead) / POINTER_TURN.span)
  return share && (-Math.sign(x) * share * POINTER_TURN[gait]) / POINTER_TURN.idle
}

/** While the camera goes into his eyes and out again, a captured mouse stays on what he aims at. */
export class PointerHold {
  private holds = false
  /** What that is. A push of the hand moves it on. */
  private readonly held = new Vector3()
  /** In the last picture: where he stood, where the view went, and where in it the pointer was. */
  private readonly stood = new Vector3()
  private yaw = 0
  private pitch = 0
  private x = 0
  private y = 0

  constructor(
    private readonly engine: Engine,
    private readonly camera: PerspectiveCamera,
  ) {}

  private get travels(): boolean {
    const { mode, modeK } = this.engine.state
    return mode === 'ready' ? modeK < 1 - ARRIVED : mode === 'aim' && modeK > ARRIVED
  }

  /** While the camera still is where the last picture was taken. */
  take(step: number): void {
    const { mouse, aim, captured, forced, view, mode, pitch } = this.engine.state
    const before = this.holds
    this.holds = !!mouse && !!captured && !forced && !view && this.travels
    if (!mouse || !this.holds) return
    if (!before) {
      this.held.copy(aim)
      // With the gun stowed the view had a pitch of its own.
      this.pitch = pitch
    }
    const pushed = mouse.x !== this.x || mouse.y !== this.y
    if (pushed && this.find()) {
      _lies.x += mouse.x - this.x
      _lies.y += mouse.y - this.y
      this.held.copy(_lies.unproject(this.camera))
    }
    if (mode === 'ready') this.lookThere(mouse.x, step)
  }

  /** Where in the camera's picture it lies, unless it is behind the camera. */
  private find(): boolean {
    return Math.abs(_lies.copy(this.held).project(this.camera).z) < 1
  }

  /** With the gun lowered, what he aimed at to one side comes into the middle: there the view turns about it. */
  private lookThere(aside: number, step: number): void {
    const { x, z } = this.held
    const { camera, stood } = this
    const far = Math.hypot(x - camera.position.x, z - camera.position.z)
    // He turns about himself: what is closer to him than to the camera moves less in the picture.
    const turns = far / Math.max(CLOSE, Math.hypot(x - stood.x, z - stood.z))
    const turn = aside * HALF_VIEW * turns * damp(LOOK_THERE, step)
    swingView(this.engine.state, turn, 0)
    this.yaw -= turn
  }

  /** Once the camera is where this frame shows it. */
  keep(): void {
    const { mouse, camYaw, pitch, dada, mode, captured, forced } = this.engine.state
    const { position } = dada!.root
    if (!mouse) return
    if (this.holds) {
      // It has gone along with him, and turned with the hand.
      _axis.set(Math.cos(camYaw), 0, -Math.sin(camYaw))
      _lies.subVectors(this.held, this.stood).sub(EDGE_PITCH.pivot)
      _lies.applyAxisAngle(UP, angleDelta(this.yaw, camYaw)).applyAxisAngle(_axis, this.pitch - pitch)
      this.held.copy(_lies).add(EDGE_PITCH.pivot).add(position)
      if (this.find()) mouse.set(clamp(_lies.x, -1, 1), clamp(_lies.y, -1, 1))
      else mouse.x = 0
    } else if (mode === 'ready' && captured && !forced) mouse.x = 0
    this.stood.copy(position)
    this.yaw = camYaw
    this.pitch = pitch
    this.x = mouse.x
    this.y = mouse.y
  }
}

const _axis = new Vector3()
const _lies = new Vector3()
