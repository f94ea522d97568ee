// The eye that follows Dada: behind him, in his own eyes, over a shoulder, or round him while his gun is stowed.
// Offsets stand in the frame of the camera's yaw at his feet: x to his left, y up, z ahead.

import { type PerspectiveCamera, Quaternion, Vector3 } from 'three'
import { angleDelta, clamp, damp, ramp as ease, lerp, saturate, TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Cameras as Api, Engine, EngineState, ShoulderCamera, Sprung } from '../types'
import { CameraWalls, SHOOTS } from './camera-walls'
import { JUMP } from './moves'
import {
  EDGE_PITCH,
  EXPLORE,
  levelPointer,
  POINTER_TURN,
  PointerHold,
  pointerRate,
  steers,
  swingView,
} from './pointer'
import { ShownView } from './shown-view'
import { hold, pull } from './spring'
import { TalkCamera } from './talk-camera'
import { WALK_CYCLES } from './walking'
import { WallBehind } from './wall-behind'

export const READY_CAM = { pos: new Vector3(-0.42, 2.1, -3), look: new Vector3(-0.15, 1.25, 3), fov: 50 }
/** `sway` moves what it looks at with the pointer. */
export const CAM: ShoulderCamera = {
  pos: new Vector3(-0.62, 1.9, -1.35),
  look: new Vector3(-0.2, 1.3, 6),
  sway: new Vector3(-0.7, 0.4, 0),
  fov: 40,
}
export const FIRST_PERSON = { up: 0.1, look: new Vector3(0, -0.45, 6), fov: 58, near: 0.02 }
/**
 * Metres from his eyes that the camera takes in one step, in and out: between them it would look through his hat, his
 * neck and the guns on his back.
 */
const THROUGH_HEAD = 1.1
/** Radians aside from where his body faces, at which his eyes would look at his own shoulder from within. */
const OVER_SHOULDER = 0.9
/** Bearings of the aim that send the camera to a shoulder, and those that bring it back. */
export const SHOULDER = { left: 0.24, right: -0.24, centre: 0.1, speed: 4 }
/**
 * Metres to a monster from which he aims with his bare eyes: over his shoulder it would stand hidden behind him, and the
 * scope would show its coat, or nothing.
 */
const PRESSED = 1.8
/** Share of the orbit from which it leads the view. */
export const ORBITS = 0.02

/** Share of the draw from which it sets out for his eyes: sooner, neither he nor the gun would be in the picture. */
const SETS_OUT = 0.5

const NEAR = 0.05
/** Through the scope nothing is seen of the gun that lies before the eye, up to its muzzle. */
const PAST_MUZZLE = 0.97
/** How quickly he looks past it, and into it again. */
const SCOPE_RATE = 8
const BOB = { up: 0.022, side: 0.011, roll: 0.0035, pitch: 0.0025 }
/**
 * Seconds after a look by hand when the orbit swings back behind him: standing, unless he is `turned` to the camera, and
 * walking about straight on.
 */
const LOOKED = { still: 2.5, turned: 1.9, moving: 1.5, within: 0.8, rate: 1.6 }
/**
 * He starts, stops and climbs ledges at once, the camera after him. Who is farther away was put there. What rises
 * faster than stairs (`slope`) and jumps (metres a second) is a ledge.
 */
const TRAIL = { stiffness: 14, most: 1.2, slope: 1.2, jump: 1.6 }

const turned = (v: Vector3, yaw: number) => v.applyAxisAngle(UP, yaw)

export class Cameras implements Api {
  readonly aimCamera: PerspectiveCamera
  /** He was put here, and didn't walk. */
  private placed = true
  /** Where his eyes look from, or the gun's sights. */
  private readonly eyes = new Vector3()
  /** How far the camera is behind him on each axis, and how he last moved. */
  private readonly trail: Sprung[] = [0, 1, 2].map(() => ({ at: 0, speed: 0 }))
  private readonly there = new Vector3(Number.NaN)
  private readonly pace = new Vector3()
  /** He aims, and his gun was up since; another that he takes meanwhile doesn't bring the camera out of his eyes. */
  private aims = false
  /** 0 while somebody is too close for the scope, or talks. */
  private scoped = 1
  private readonly walls: CameraWalls
  private readonly behind: WallBehind
  private readonly pointer: PointerHold
  private readonly talk: TalkCamera
  private readonly shown: ShownView

  constructor(private readonly engine: Engine) {
    this.walls = new CameraWalls(engine)
    this.behind = new WallBehind(engine)
    this.aimCamera = engine.vp.camera.clone()
    this.pointer = new PointerHold(engine, this.aimCamera)
    this.talk = new TalkCamera(engine, this.walls)
    this.shown = new ShownView(engine)
  }

  updateCamera(step: number): void {
    const { state, vp, life, moves } = this.engine
    const { camera } = vp
    this.pointer.take(step)
    if (state.view) {
      camera.position.copy(state.view.pos)
      camera.lookAt(state.view.look)
      setLens(camera, READY_CAM.fov, NEAR)
      this.keepForAim()
      state.scope = 0
      return
    }
    const exploring = state.mode === 'holster' && !life.dead
    levelPointer(state, step)
    this.shown.turn(step)
    this.turnCamera(exploring, step)
    const lens = this.frame(step)
    this.pitch(step)
    lens.fov = this.orbit(exploring, step, lens.fov)
    moves.camera([camera])
    this.stepThroughHead(lens)
    setLens(camera, lens.fov, lens.near)
    this.bob(step)
    this.follow(step)
    const cut = this.walls.keepOut(step, this.placed)
    this.behind.drawBack(this.eyes, this.walls, cut, step)
    this.shown.comeCloser(camera, step)
    this.keepForAim()
    this.pointer.keep()
    this.talk.update(step, this.eyes)
    this.lookThroughScope(step)
  }

  leaveOutWalls(): void {
    const { vp, world } = this.engine
    // In talks the camera stands free in his room.
    const free = this.talk.away && world?.blockCamera(this.eyes, vp.camera.position) === null
    this.behind.leaveOut(!free)
  }

  chooseShoulder(): void {
    const { state } = this.engine
    // Under a hand on the mouse the picture keeps its place.
    if (state.captured) {
      state.shoulder = 0
      return
    }
    if (state.kickT < SHOOTS) return
    const { position } = state.dada!.root
    const way = Math.atan2(state.aim.x - position.x, state.aim.z - position.z)
    const side = angleDelta(state.rig!.yaw, way)
    if (this.isPressed()) state.shoulder = 0
    else if (side > SHOULDER.left) state.shoulder = -1
    else if (side < SHOULDER.right) state.shoulder = 1
    else if (Math.abs(side) < SHOULDER.centre) state.shoulder = 0
  }

  private isPressed(): boolean {
    const { state, horde } = this.engine
    const { position } = state.dada!.root
    return horde.list.some(monster => {
      if (!horde.standing(monster) || !horde.onOneLevel(position, monster.c.root.position)) return false
      const { x, z } = horde.at(monster, _v)
      return Math.hypot(x - position.x, z - position.z) < PRESSED
    })
  }

  private turnCamera(exploring: boolean, step: number): void {
    const { state } = this.engine
    const { explore, mode, captured, viewLeads } = state
    const { yaw } = state.rig!
    const orbits = exploring || explore.k > ORBITS
    if (exploring) this.swingBack(step)
    // While the orbit fades, and after a text, his body follows the view, and the view the pointer.
    else if ((orbits || viewLeads) && steers(state))
      swingView(state, -pointerRate(state) * POINTER_TURN.idle * step, 0)
    if (orbits) state.camYaw = explore.yaw
    else if (mode === 'ready' && !captured && !viewLeads) {
      // After an aim to one side it sets out gently.
      const rate = 6 * Math.min(1, 0.1 + 2 * state.modeK)
      state.camYaw += angleDelta(state.camYaw, yaw) * damp(rate, step)
    }
  }

  private swingBack(step: number): void {
    const { explore, time, gait, rig, captured } = this.engine.state
    const behind = angleDelta(explore.yaw, rig!.yaw)
    const aside = Math.abs(behind)
    const stands = gait === 'idle'
    // A hand on the mouse looks where it wants to, however long it lies still.
    if (captured || aside > (stands ? LOOKED.turned : LOOKED.within)) return
    const patience = stands ? LOOKED.still : LOOKED.moving
    if (time - (explore.look ?? Number.NEGATIVE_INFINITY) > patience)
      explore.yaw += behind * damp(LOOKED.rate, step)
  }

  /** Between his eyes, the shoulder and the place behind him. */
  private frame(step: number): { fov: number; near: number } {
    const { state, vp } = this.engine
    const { camYaw, mouse, mode, draw } = state
    this.aims = mode === 'aim' && (this.aims || draw > SETS_OUT)
    const { position } = state.dada!.root

    state.side += (state.shoulder - state.side) * damp(SHOULDER.speed, step)
    const mirror = state.side < 0 ? -1 : 1
    const u = ease(Math.abs(state.side))
    const sight = this.sight()
    const eye = turned(this.eye(sight, _pos).sub(position), -camYaw)
    eye.y += FIRST_PERSON.up + ((this.weapon.eye?.up ?? 0) - FIRST_PERSON.up) * sight
    this.eyes.copy(turned(_v.copy(eye), camYaw)).add(position)
    _look.copy(eye).add(FIRST_PERSON.look).lerp(mirrored(CAM.look, mirror), u)
    _pos.lerp(mirrored(CAM.pos, mirror), u)
    // Grows out of the aim, or the picture would jump when he lowers the gun.
    if (mouse) {
      _look.x += CAM.sway.x * mouse.x * state.modeK
      _look.y += CAM.sway.y * mouse.y * state.modeK
    }

    state.fpK = (1 - u) * (1 - state.modeK)
    state.modeK += ((this.aims ? 0 : 1) - state.modeK) * damp(5, step)
    const b = ease(state.modeK)
    _pos.lerp(_v.copy(READY_CAM.look).lerp(READY_CAM.pos, state.camZoom ?? 1), b)
    _v.copy(READY_CAM.look)
    _v.y += 0.3 * (mouse?.y ?? 0)
    _look.lerp(_v, b)

    const { camera } = vp
    camera.position.copy(turned(_pos, camYaw).add(position))
    camera.lookAt(turned(_look, camYaw).add(position))
    const fov = lerp(FIRST_PERSON.fov, CAM.fov, u)
    _lens.fov = lerp(fov, READY_CAM.fov, b)
    _lens.near = state.fpK > 0.01 ? FIRST_PERSON.near : NEAR
    return _lens
  }

  private get weapon() {
    const { state, weapons } = this.engine
    return weapons[state.weapon]
  }

  /** How far a long gun is up: its sights and its scope come last. It isn't while his hands do something else. */
  private raised(): number {
    const { state, moves } = this.engine
    const { sh, draw } = state
    const from = this.weapon.anim?.laser ?? 0
    return ease(sh) * ease((draw - from) / (1 - from)) * Math.min(1, moves.aimK)
  }

  private sight(): number {
    const { eye } = this.weapon
    return eye ? eye.k * this.raised() : 0
  }

  /** His eye, drawn to the gun's sights. */
  private eye(sight: number, out: Vector3): Vector3 {
    const { state } = this.engine
    state.fp!.eye(out)
    const { eye } = this.weapon
    if (eye && sight > 0) out.lerp(state.guns[state.weapon].world(_m.set(...eye.at), _v), sight)
    return out
  }

  private pitch(step: number): void {
    const { state, vp } = this.engine
    const { camYaw } = state
    if (steers(state)) {
      const { y } = state.mouse!
      const beyond = saturate((Math.abs(y) - EDGE_PITCH.edge) / (1 - EDGE_PITCH.edge))
      const turn = Math.sign(y) * beyond * EDGE_PITCH.rate * step
      state.pitch = clamp(state.pitch + turn, EDGE_PITCH.down, EDGE_PITCH.up)
    }
    if (Math.abs(state.pitch) <= 0.0001) return
    const { camera } = vp
    const pivot = turned(_pivot.copy(EDGE_PITCH.pivot), camYaw).add(state.dada!.root.position)
    const axis = _side.set(Math.cos(camYaw), 0, -Math.sin(camYaw))
    ahead(camera, 5, _look)
    camera.position.sub(pivot).applyAxisAngle(axis, -state.pitch).add(pivot)
    _look.sub(pivot).applyAxisAngle(axis, -state.pitch).add(pivot)
    this.walls.stayAbove(EDGE_PITCH.floor)
    camera.lookAt(_look)
  }

  private orbit(exploring: boolean, step: number, fov: number): number {
    const { state, vp } = this.engine
    const { explore } = state
    explore.k += ((exploring ? 1 : 0) - explore.k) * damp(EXPLORE.follow, step)
    if (explore.k <= 0.001) return fov
    const { camera } = vp
    const sin = Math.sin(explore.yaw)
    const cos = Math.cos(explore.yaw)
    const flat = Math.cos(explore.pitch)
    const forward = _side.set(sin * flat, Math.sin(explore.pitch), cos * flat)
    const pivot = _pivot.set(-cos * EXPLORE.side, EXPLORE.height, sin * EXPLORE.side)
    pivot.add(state.dada!.root.position)
    const c = ease(explore.k)
    ahead(camera, 10, _look).lerp(_v.copy(pivot).addScaledVector(forward, 10), c)
    pivot.addScaledVector(forward, -EXPLORE.dist * (state.camZoom ?? 1))
    camera.position.lerp(pivot, c)
    this.walls.stayAbove(EDGE_PITCH.floor)
    camera.lookAt(_look)
    return lerp(fov, EXPLORE.fov, c)
  }

  private stepThroughHead(lens: { near: number }): void {
    const { state, vp, life } = this.engine
    const { position, quaternion } = vp.camera
    if (position.distanceTo(this.eyes) > THROUGH_HEAD) return
    position.copy(this.eyes)
    if (life.dead) {
      // From here on it circles his body.
      position.add(_v.set(0, 0, THROUGH_HEAD).applyQuaternion(quaternion))
      state.fpK = 0
      return
    }
    lens.near = FIRST_PERSON.near
    state.fpK = 1
  }

  private bob(step: number): void {
    const { state, vp } = this.engine
    const { gait = 'idle', vel, gaitT, modeK } = state
    const speed = Math.hypot(vel.x, vel.z)
    const moves = gait !== 'idle' && speed >= 0.2
    const most = (gait === 'run' ? 1.5 : 0.8) * Math.min(1, speed / 1.5) * (0.35 + 0.65 * modeK)
    const k = (state.bobK ?? 0) + ((moves ? most : 0) - (state.bobK ?? 0)) * damp(6, step)
    state.bobK = k
    if (k <= 0.002) return
    const sway = Math.sin((gaitT / WALK_CYCLES[gait === 'run' ? 'run' : 'walk']) * TAU)
    const rise = Math.abs(sway) - 0.6
    const { camera } = vp
    camera.translateY(rise * BOB.up * k)
    camera.translateX(sway * BOB.side * k)
    camera.rotateZ(sway * BOB.roll * k)
    camera.rotateX(rise * BOB.pitch * k)
  }

  private follow(step: number): void {
    const { state, moves, vp } = this.engine
    const here = _pos.copy(state.dada!.root.position)
    // The camera leaves out a part of his jumps anyhow.
    here.y -= JUMP.cam * moves.y
    const way = _v.subVectors(here, this.there)
    this.there.copy(here)
    this.placed = !(way.length() < TRAIL.most)
    if (this.placed || step <= 0) {
      for (const axis of this.trail) hold(axis, 0)
      this.pace.set(0, 0, 0)
      return
    }
    if (Math.abs(way.y) > TRAIL.slope * Math.hypot(way.x, way.z) + TRAIL.jump * step) {
      this.trail[1].at -= way.y
      way.y = 0
    }
    way.divideScalar(step)
    for (let i = 0; i < 3; i++) {
      const axis = this.trail[i]
      axis.speed += this.pace.getComponent(i) - way.getComponent(i)
      pull(axis, 0, TRAIL.stiffness, step)
    }
    this.pace.copy(way)
    const [x, y, z] = this.trail
    const beside = 1 - state.fpK
    vp.camera.position.add(_v.set(x.at * beside, y.at, z.at * beside))
  }

  /** The mouse points into the picture without the scope. */
  private keepForAim(): void {
    const { camera } = this.engine.vp
    const { aimCamera } = this
    aimCamera.position.copy(camera.position)
    aimCamera.quaternion.copy(camera.quaternion)
    aimCamera.projectionMatrix.copy(camera.projectionMatrix)
    aimCamera.projectionMatrixInverse.copy(camera.projectionMatrixInverse)
    aimCamera.fov = camera.fov
    aimCamera.near = camera.near
    aimCamera.far = camera.far
    aimCamera.aspect = camera.aspect
    aimCamera.updateMatrixWorld()
  }

  private lookThroughScope(step: number): void {
    const { state, vp } = this.engine
    const away = !!state.talk || this.isPressed()
    if (away || state.kickT > SHOOTS) this.scoped += ((away ? 0 : 1) - this.scoped) * damp(SCOPE_RATE, step)
    const { scope } = this.weapon
    const gun = state.guns[state.weapon]
    const eyepiece = 'eyepiece' in gun ? (gun.eyepiece as Vector3) : null
    state.scope = scope && eyepiece && state.fpK === 1 ? this.raised() * this.scoped : 0
    if (!scope || !eyepiece || state.scope <= 0.001) return
    const { camera } = vp
    const s = ease(state.scope)
    const far = Math.max(1, camera.position.distanceTo(state.aim))
    ahead(camera, far, _look).lerp(state.aim, s)
    gun.world(eyepiece, _pos).addScaledVector(gun.axis(_v), -scope.back)
    camera.position.lerp(_pos, s)
    camera.lookAt(_look)
    setLens(camera, lerp(camera.fov, scope.fov, s), lerp(camera.near, PAST_MUZZLE, s))
  }
}

const _pos = new Vector3()
const _look = new Vector3()
const _v = new Vector3()
const _m = new Vector3()
const _pivot = new Vector3()
const _side = new Vector3()
const _q = new Quaternion()
const _lens = { fov: 0, near: 0 }

/** Whether he is to be seen from his own eyes; null while the camera isn't there. */
export function seesHimself({ view, fpK, rig, camYaw }: EngineState): boolean | null {
  return view || fpK < 1 ? null : Math.abs(angleDelta(rig!.yaw, camYaw)) < OVER_SHOULDER
}

function mirrored(v: Vector3, sign: number): Vector3 {
  return _m.set(v.x * sign, v.y, v.z)
}

/** The point `far` metres before a camera. */
function ahead(camera: PerspectiveCamera, far: number, out: Vector3): Vector3 {
  return out.set(0, 0, -far).applyQuaternion(_q.copy(camera.quaternion)).add(camera.position)
}

function setLens(camera: PerspectiveCamera, fov: number, near: number): void {
  if (Math.abs(camera.fov - fov) <= 0.01 && camera.near === near) return
  camera.fov = fov
  camera.near = near
  camera.updateProjectionMatrix()
}
