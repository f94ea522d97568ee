// While somebody talks with Dada, the camera stands to that side of him from which both are in the picture.
import { type PerspectiveCamera, Quaternion, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { lerp, ramp, saturate } from '../../shared/maths'
import type { Engine } from '../types'
import type { CameraWalls } from './camera-walls'

/**
 * Radians between the two in the picture; metres from Dada, by the room that there is; and how much higher than the heads
 * the camera stands, and lower than they it looks.
 */
const TALK = { apart: 0.3, far: [2.1, 1.6, 1.1], over: 0.1, under: 0.28 }
/** Field of view for somebody within `from` metres, and for one who calls from `to`: his face is to be seen too. */
const LENS = { near: 50, far: 32, from: 3, to: 9 }
/** Metres from a wall, and seconds of the way there and back. */
const GAP = 0.25
const GLIDE = 0.6
/** Metres from his eyes within which the camera doesn't glide: it would pass through his head. */
const IN_HEAD = 0.8

export class TalkCamera {
  private other: Character | null = null
  /** It has found a place from which both are seen. */
  private aside = false
  /** How far it is on its way, from the last picture before. */
  private t = 1
  private readonly from = { position: new Vector3(), turn: new Quaternion(), fov: 0 }
  private readonly shown = { position: new Vector3(), turn: new Quaternion(), fov: 0 }
  private readonly there = { position: new Vector3(), look: new Vector3(), fov: 0 }

  constructor(
    private readonly engine: Engine,
    private readonly walls: CameraWalls,
  ) {}

  /** It stands aside of him, or is on its way there or back. */
  get away(): boolean {
    return this.aside || this.t < 1
  }

  /** After the camera has its usual place. */
  update(step: number, eyes: Vector3): void {
    const { state, vp } = this.engine
    const { camera } = vp
    // Whoever aims keeps his eyes on the aim.
    const other = (state.mode !== 'aim' && state.talk) || null
    if (other !== this.other) this.leave(other)
    if (!this.away) {
      keep(camera, this.shown)
      return
    }
    this.t = saturate(this.t + step / GLIDE)
    if (this.aside) {
      camera.position.copy(this.there.position)
      camera.lookAt(this.there.look)
      camera.fov = this.there.fov
    }
    const cut = [camera.position, this.from.position].some(at => at.distanceTo(eyes) < IN_HEAD)
    if (cut) this.t = 1
    const back = 1 - ramp(this.t)
    camera.position.lerp(this.from.position, back)
    camera.quaternion.slerp(this.from.turn, back)
    camera.fov = lerp(camera.fov, this.from.fov, back)
    camera.updateProjectionMatrix()
    if (this.away) state.fpK = 0
    keep(camera, this.shown)
  }

  private leave(other: Character | null): void {
    const stood = this.aside
    this.other = other
    this.aside = !!other && this.find(other)
    if (!stood && !this.aside) return
    const { position, turn, fov } = this.shown
    this.from.position.copy(position)
    this.from.turn.copy(turn)
    this.from.fov = fov
    this.t = 0
  }

  /** Whether there is a place from which both are seen: the roomiest, and of two the nearer. */
  private find(other: Character): boolean {
    const { state, world } = this.engine
    const his = _his.setFromMatrixPosition(state.dada!.bones.head.matrixWorld)
    const theirs = _theirs.setFromMatrixPosition(other.bones.head.matrixWorld)
    const way = Math.atan2(theirs.x - his.x, theirs.z - his.z)
    const apart = Math.hypot(theirs.x - his.x, theirs.z - his.z)
    const free = (from: Vector3, to: Vector3) =>
      !world || (world.blockCamera(from, to) === null && world.voit(from, to, 0))
    const { position, look } = this.there
    this.there.fov = lerp(LENS.near, LENS.far, saturate((apart - LENS.from) / (LENS.to - LENS.from)))
    for (const far of TALK.far) {
      const aside = TALK.apart + Math.asin(Math.min(1, (far * Math.sin(TALK.apart)) / apart))
      const place = (side: number, from: number, out: Vector3) => {
        const yaw = way + side * aside
        return out.set(his.x - Math.sin(yaw) * from, his.y + TALK.over, his.z - Math.cos(yaw) * from)
      }
      const sides = [1, -1].sort(
        (a, b) =>
          place(a, far, _a).distanceTo(this.shown.position) -
          place(b, far, _b).distanceTo(this.shown.position),
      )
      for (const side of sides) {
        if (!free(his, place(side, far + GAP, position)) || !free(place(side, far, position), theirs))
          continue
        // In another room a door's post or its leaf would stand before one of them.
        if (world && this.walls.doorwayAt(his, position, far) !== null) continue
        // Between them, as the camera sees them.
        look.subVectors(his, position).normalize().add(_a.subVectors(theirs, position).normalize())
        look.setLength(far).add(position)
        look.y -= (TALK.under * this.there.fov) / LENS.near
        return true
      }
    }
    return false
  }
}

function keep({ position, quaternion, fov }: PerspectiveCamera, at: TalkCamera['shown']): void {
  at.position.copy(position)
  at.turn.copy(quaternion)
  at.fov = fov
}

const _his = new Vector3()
const _theirs = new Vector3()
const _a = new Vector3()
const _b = new Vector3()
