// What keeps Dada's camera out of walls, staircases and the ground.

import { Vector3 } from 'three'
import { angleDelta, clamp, damp, lerp, saturate } from '../../shared/maths'
import { UP } from '../../shared/space'
import { toBuildingLocal } from '../../world/geo'
import { aboveSteps, stepsBelow } from '../../world/indoors/flights'
import type { Doorway, StairsRecord } from '../../world/types'
import type { Engine, Sprung } from '../types'
import { CROUCH } from './moves'
import { hold, pull } from './spring'

/**
 * Seconds after a shot until the camera may leave his eyes or a shoulder: in a fight the picture would jump with whoever
 * comes close.
 */
export const SHOOTS = 2
/**
 * Walls pull the camera in towards his head at once, or a quick turn would show what lies behind them, and let it out
 * slowly. A trunk or a post, which is less than `beside` wide, only pulls: one that goes by doesn't shake it.
 */
const WALL = { from: 1.6, gap: 0.25, least: 0.05, floor: 0.3, beside: 0.65, post: 6, out: 3 }
/**
 * The camera hangs `over` the steps that he comes down, and above their handrails; over his shoulder, as he aims, it
 * hangs lower. Its way is searched for other steps every `look` metres. Above his own steps his head is no higher than
 * `high`.
 */
const STAIRS = { over: 1.05, aims: 0.4, side: 0.5, high: 2.6, look: 0.2 }
/** Radians by which it looks down for each metre that steps lift it; how quickly, and how many a second at most. */
const LOOKS_DOWN = { tilt: 0.3, rate: 6, most: 0.5 }
/** Metres above his feet from which a house's floor is the next storey's: behind a wall there may be no other. */
const NEXT_STOREY = 2.6
/**
 * A doorway that he has gone through is a wall behind him: the camera glides after him into his room, and stays `least`
 * metres from his head however close he stands. The frame stands `out` from the wall, and `beside` the opening; `him` is
 * half of what he takes up in it.
 */
const DOORWAY = { least: 0.9, out: 0.06, beside: 0.15, him: 0.2, rate: 4, turns: 2 }
/** Metres that it keeps from what hangs over its way, and how quickly. */
const LINTEL = { gap: 0.3, rate: 8 }
/** Metres that it keeps from what stands beside it, and how quickly. */
const SIDE_WALL = { gap: 0.3, rate: 8 }

/** Half of the widest crack, at the camera's distance. */
const CRACK = 0.05

export class CameraWalls {
  /** Share of the way from his head that walls leave to the camera. */
  private room = 1
  /** Metres of that way. */
  private way = 1
  /** The view's, in the last frame. */
  private yaw = 0
  /** How far walls at his side push it in behind him. */
  private inward = 0
  /** By how much it hangs higher, over steps, and lower, under a lintel. */
  private climb = 0
  private low = 0
  /** Radians by which it looks down on steps. */
  private tilt = 0
  /** In the last frame it was in his eyes. */
  private wasInEyes = false
  /** Where its way ends. */
  private readonly end = new Vector3()
  stop: Vector3 | null = null
  /** The doorway behind him, if it ends there. */
  doorway: Doorway | null = null
  /** He stands in one. */
  inDoorway = false
  /** Metres that it still has to come after him into his room. */
  private readonly after: Sprung = { at: 0, speed: 0 }

  constructor(private readonly engine: Engine) {}

  /** Answers whether the picture is cut: then nothing glides. */
  keepOut(step: number, placed: boolean): boolean {
    const { state, vp, world, moves } = this.engine
    if (!world) {
      this.stayAbove(WALL.floor)
      return placed
    }
    const inEyes = state.fpK === 1
    const cut = placed || inEyes !== this.wasInEyes
    this.wasInEyes = inEyes
    if (inEyes) this.climb = 0
    this.lookDown(step)
    if (inEyes) return cut
    const head = _pivot.copy(state.dada!.root.position)
    head.y += WALL.from - CROUCH.cam * moves.camK
    const { position, quaternion } = vp.camera
    this.climbStairs(head, position, step)
    this.duck(head, position, cut ? 1 : damp(LINTEL.rate, step))
    const side = _side.set(1, 0, 0).applyQuaternion(quaternion)
    this.keepFromSideWalls(head, position, side, cut ? 1 : damp(SIDE_WALL.rate, step))
    const wall = this.blockedAt(head, position)
    const way = head.distanceTo(position)
    const door = this.doorwayAt(head, position, wall ?? way)
    const blocked = door === null ? wall : Math.max(door, DOORWAY.least + WALL.gap)
    this.stop = blocked === null ? null : this.end.lerpVectors(head, position, blocked / way)
    const share = (metres: number) => Math.max(WALL.least, (metres - WALL.gap) / way)
    let room = blocked === null ? 1 : share(blocked)
    // A wall leaves it as many metres on a shorter way.
    if (way < this.way) this.room = Math.min(1, (this.room * this.way) / way)
    this.way = way
    if (door === null || cut || room >= this.room) hold(this.after, 0)
    else {
      if (!this.after.at) hold(this.after, (this.room - room) * way)
      // Turning, he would soon be seen past the wall.
      const turn = step && Math.abs(angleDelta(this.yaw, state.camYaw)) / step
      pull(this.after, 0, DOORWAY.rate + DOORWAY.turns * turn, step)
      // What it has not yet left behind, it doesn't pass through.
      room = Math.min(room + this.after.at / way, wall === null ? 1 : share(wall))
    }
    const post = door === null && room < this.room && this.isPost(head, position, blocked!)
    if (cut || (room < this.room && !post)) this.room = room
    else this.room += (room - this.room) * damp(post ? WALL.post : WALL.out, step)
    this.yaw = state.camYaw
    if (this.room < 0.999) position.lerpVectors(head, position, this.room)

    this.stayAbove(WALL.floor)
    return cut
  }

  stayAbove(height: number): void {
    const { state, vp, world, ground } = this.engine
    const { position } = vp.camera
    const floor = ground(position.x, position.z)
    if (world?.floor && floor > state.dada!.root.position.y + NEXT_STOREY) return
    position.y = Math.max(position.y, floor + height)
  }

  /**
   * It hangs beside him, where a long wall or a door's leaf may be: then it comes in behind his back. What stands beside
   * him alone, such as a trunk, goes by.
   */
  private keepFromSideWalls(head: Vector3, eye: Vector3, side: Vector3, rate: number): void {
    const { blockCamera } = this.engine.world!
    const beside = _v.subVectors(eye, head).dot(side)
    const reach = Math.abs(beside) + SIDE_WALL.gap
    const free = (depth: number) => {
      const behind = _look.copy(eye).addScaledVector(side, -beside).sub(head).multiplyScalar(depth).add(head)
      return blockCamera(behind, _v.copy(behind).addScaledVector(side, Math.sign(beside) * reach)) ?? reach
    }
    const least = Math.min(free(1), Math.max(free(0), free(0.5)))
    this.inward += (Math.min(reach - least, Math.abs(beside)) - this.inward) * rate
    eye.addScaledVector(side, -Math.sign(beside) * this.inward)
  }

  /** Where the way to it leads just under a lintel, it would else go by with the lens in the wall. */
  private duck(head: Vector3, eye: Vector3, rate: number): void {
    const { blockCamera } = this.engine.world!
    _look.copy(head).y += LINTEL.gap
    _v.copy(eye).y += LINTEL.gap
    const tight = blockCamera(_look, _v) !== null
    _v.y -= 2 * LINTEL.gap
    const under = tight && blockCamera(head, _v) === null
    this.low += ((under ? LINTEL.gap : 0) - this.low) * rate
    eye.y -= this.low
  }

  /**
   * Metres from his head at which the way to the camera leaves his room by a doorway, if nothing stops it before. In the
   * doorway itself it may well lead past a post that would hide him.
   */
  doorwayAt(head: Vector3, eye: Vector3, free: number): number | null {
    const { W, floor } = this.engine.world!
    const way = head.distanceTo(eye)
    let nearest = Infinity
    this.doorway = null
    this.inDoorway = false
    for (const doorway of W?.seuils ?? []) {
      if (doorway.floor !== floor) continue
      const { x, z, u, w } = doorway
      /** Metres beside the opening, after that share of the way. */
      const beside = (share: number) =>
        Math.abs((lerp(head.x, eye.x, share) - x) * u[0] + (lerp(head.z, eye.z, share) - z) * u[1]) - w / 2
      const here = across(doorway, head)
      const there = across(doorway, eye)
      const face = faceOf(doorway)
      const isIn = Math.abs(here) < face + DOORWAY.him && beside(0) < 0
      // His far shoulder is the first that a post hides.
      const shoulder = here - Math.sign(there) * DOORWAY.him
      const out = saturate((Math.sign(there) * face - shoulder) / (there - shoulder))
      let far = 0
      if (!isIn || beside(out) < -DOORWAY.him) {
        const share = Math.abs(here) / Math.abs(here - there)
        if (here * there > 0 || beside(share) > DOORWAY.beside) continue
        far = way * share * saturate(1 - face / Math.abs(here))
      }
      if (far > free || far >= nearest) continue
      nearest = far
      this.doorway = doorway
      this.inDoorway = isIn
    }
    return this.doorway && nearest
  }

  /** Metres from his head at which a wall or a staircase begins; rays pass through the steps. */
  private blockedAt(head: Vector3, eye: Vector3): number | null {
    const { W, blockCamera } = this.engine.world!
    const wall = blockCamera(head, eye) ?? this.crackAt(head, eye)
    const far = wall ?? head.distanceTo(eye)
    if (!W?.stairs?.length) return wall
    const way = _look.subVectors(eye, head).normalize()
    const inSteps = (gone: number) => aboveSteps(W.stairs, _v.copy(head).addScaledVector(way, gone)) < 0
    for (let gone = STAIRS.look; gone < far; gone += STAIRS.look) {
      if (!inSteps(gone)) continue
      let before = gone - STAIRS.look
      for (let half = STAIRS.look / 2; half > 0.01; half /= 2) if (!inSteps(before + half)) before += half
      return before
    }
    return wall
  }

  /** Metres at which the way leads through a crack, as between a shut door's two leaves: a ray passes, a camera doesn't. */
  private crackAt(head: Vector3, eye: Vector3): number | null {
    const aside = _side.subVectors(eye, head).cross(UP).setLength(CRACK)
    const beside = (side: number) =>
      this.engine.world!.blockCamera(head, _look.copy(eye).addScaledVector(aside, side))
    const left = beside(-1)
    const right = left === null ? null : beside(1)
    return right === null ? null : Math.min(left!, right)
  }

  /** Down a staircase the steps behind him, and the floor from which they lead, are as high as the camera. */
  private climbStairs(head: Vector3, eye: Vector3, step: number): void {
    let climb = 0
    const over = lerp(STAIRS.aims, STAIRS.over, this.engine.state.modeK)
    for (const flight of this.engine.world!.W?.stairs ?? []) {
      const missing = stepsBelow(flight, eye) + over - eye.y
      if (missing > climb) climb = Math.max(climb, missing * shareOnWay(flight, head, eye))
    }
    this.climb = Math.max(climb, this.climb * (1 - damp(WALL.out, step)))
    eye.y += this.climb
  }

  /** From his eyes too, or the view would tip as he raises his gun. */
  private lookDown(step: number): void {
    const most = LOOKS_DOWN.most * step
    const missing = LOOKS_DOWN.tilt * this.climb - this.tilt
    this.tilt += clamp(missing * damp(LOOKS_DOWN.rate, step), -most, most)
    this.engine.vp.camera.rotateX(-this.tilt)
  }

  /** What stands so far before the camera leaves it a way on both sides. */
  private isPost(head: Vector3, eye: Vector3, far: number): boolean {
    // He stands in it.
    if (!far) return false
    // A wall that he sees at a slant goes on behind it, as far as the camera.
    const beyond = Math.max(far + WALL.beside, head.distanceTo(eye)) / far
    const way = _look.subVectors(eye, head).setLength(far * beyond)
    const across = _side.crossVectors(way, UP).setLength(WALL.beside * beyond)
    const past = (side: number) => _v.copy(head).add(way).addScaledVector(across, side)
    return [1, -1].every(side => this.engine.world!.blockCamera(head, past(side)) === null)
  }
}

const _look = new Vector3()
const _v = new Vector3()
const _pivot = new Vector3()
const _side = new Vector3()

/** Metres from the middle of a doorway's wall, negative on its other side. */
export function across({ x, z, n }: Doorway, at: Vector3): number {
  return (at.x - x) * n[0] + (at.z - z) * n[1]
}

/** Metres from there to where the frame ends. */
export const faceOf = ({ thickness }: Doorway) => thickness / 2 + DOORWAY.out

/**
 * 1 while he comes down this flight and the camera after him, also as long as he is as near to its low end as the camera
 * is to him. Both come onto it over `side` metres: a step aside doesn't lift the camera all at once.
 */
function shareOnWay(flight: StairsRecord, head: Vector3, eye: Vector3): number {
  const up = head.y - stepsBelow(flight, head)
  if (up < 0.5 || up > STAIRS.high) return 0
  const share = ({ x, z }: Vector3, above: number, below: number, aside = 0) => {
    const [lx, lz] = toBuildingLocal(flight, x, z)
    const down = flight.e1 > flight.e0 ? lz : -lz
    const out = Math.max(
      Math.abs(lx) - flight.w / 2 - aside,
      -down - flight.d / 2 - above,
      down - flight.d / 2 - below,
    )
    return saturate(1 - out / STAIRS.side)
  }
  return share(head, 0, Math.hypot(eye.x - head.x, eye.z - head.z)) * share(eye, Infinity, 0, STAIRS.side)
}
