// Dada on his feet: from held keys or a stick to a velocity, round people and walls, to the pose of his legs.
import { Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { legLength, loadMixamo, mixamoInfo, mixamoPose, mixamoRoot } from '../../characters/motion/mixamo'
import { angleDelta, damp } from '../../shared/maths'
import type { Engine, Gait } from '../types'
import { followMotion, STILL, speedOf, steerFeet, turnHips } from './gait'

export const MOVE_SPEEDS = {
  walk: 1.5,
  run: 3.4,
  /** At which the velocity follows the keys. */
  accel: 10,
  /** At which the cycles play at their own pace. */
  gait: { walk: 1.25, run: 3.2 },
  /** From standing people and monsters. */
  keepOff: 0.65,
  /** More from people while he holds a long gun. */
  long: 0.45,
} as const
export const WALK_CLIPS = { walk: 'mx.walk', run: 'mx.run' } as const
/** Seconds of gait time in a cycle. */
export const WALK_CYCLES = { walk: 1.1, run: 0.7 } as const

const BODY = 0.35
/** Longest piece of his way in metres that isn't looked at for walls: a long frame is walked in several. */
const PIECE = BODY / 3
/** Of the target range. */
const RANGE_EDGE = 29
/** Part of the cycle where a foot passes the one he stands on: there he starts. */
const PASSING = 0.28
/** Seconds; a shorter stand is only a change of direction. */
const HALT = 0.15
/** Turn of the body to the side that the camera looks at, and to the motion while the gun is stowed. */
const TURN_RATE = 2.2
const TURN_AFTER = 10
const STROLL = 0.25

type Moving = Exclude<Gait, 'idle'>

export class Walking {
  /** The cycle that gait time counts in. */
  private cycle: Moving = 'walk'
  /** Seconds that he has stood. */
  private stood = Number.POSITIVE_INFINITY
  private readonly wanted = new Vector3()

  constructor(private readonly engine: Engine) {
    // Without them he walks by formula.
    for (const clip of Object.values(WALK_CLIPS)) loadMixamo(clip).catch(() => {})
  }

  /** With `rests` he comes to a stand, whatever is pressed. */
  move(step: number, rests = false): Gait {
    const { state, life, moves } = this.engine
    const { vel, keys } = state
    const wanted = rests ? this.wanted.set(0, 0, 0) : this.wish(this.wanted)
    if (!moves.drive(vel, wanted, keys.has('shift'), step)) {
      vel.lerp(wanted, damp(MOVE_SPEEDS.accel, step))
    }
    const pieces = Math.max(1, Math.ceil((vel.length() * step) / PIECE))
    for (let i = 0; i < pieces; i++) this.advance(step / pieces)
    const speed = life.dead ? 0 : speedOf(state)
    const fast = speed > (MOVE_SPEEDS.walk + MOVE_SPEEDS.run) / 2
    const gait = speed < STILL ? 'idle' : fast ? 'run' : 'walk'
    this.keepPhase(gait, step)
    return gait
  }

  /** `rate` is a factor of the fastest turn. With the gun stowed he faces the way he goes. */
  turn(step: number, rate: number | null): void {
    const { state } = this.engine
    const rig = state.rig!
    let yaw = rig.yaw
    if (state.mode !== 'holster') yaw += (rate ?? 0) * TURN_RATE * step
    else if (speedOf(state) > STROLL) {
      yaw += angleDelta(yaw, Math.atan2(state.vel.x, state.vel.z)) * damp(TURN_AFTER, step)
    }
    rig.yaw = angleDelta(0, yaw)
    state.dada!.root.rotation.y = rig.yaw
  }

  pose(gait: Gait, step: number): void {
    if (gait === 'idle') return
    const { state } = this.engine
    const { bones } = state.dada!
    const clip = WALK_CLIPS[gait]
    const pace = MOVE_SPEEDS.gait[gait]
    const cycle = WALK_CYCLES[gait]
    const heading = followMotion(state, step)
    state.gaitT += ((step * speedOf(state)) / pace) * (heading.backward ? -1 : 1)

    const info = mixamoInfo(clip)
    let stride = 1
    if (info) {
      applyPose(bones, 'rest', 0)
      mixamoPose(bones, clip, (state.gaitT / cycle) * info.dur, true)
      // The clip's travel stops a frame before its cycle does.
      const travel = (mixamoRoot(clip, info.dur).z * info.frames) / (info.frames - 1)
      stride = (pace * cycle) / (travel * legLength(bones))
    } else applyPose(bones, gait, state.gaitT)
    steerFeet(bones, heading.feet.at, stride)
    turnHips(bones, heading.hips.at, true)
  }

  /** The velocity that keys or stick ask for. */
  private wish(out: Vector3): Vector3 {
    const { state, life } = this.engine
    const { keys, manche, camYaw } = state
    const held = (key: 'w' | 'a' | 's' | 'd') => (keys.has(key) ? 1 : 0)
    const forward = manche ? manche.f : held('w') - held('s')
    const side = life.infest.held ? 0 : manche ? manche.l : held('a') - held('d')
    const speed = (keys.has('shift') ? MOVE_SPEEDS.run : MOVE_SPEEDS.walk) * life.slow
    const sin = Math.sin(camYaw)
    const cos = Math.cos(camYaw)
    return out.set(sin * forward + cos * side, 0, cos * forward - sin * side).setLength(speed)
  }

  private advance(step: number): void {
    const { state, moves, world } = this.engine
    const { position } = state.dada!.root
    _from.copy(position)
    position.addScaledVector(state.vel, step)
    this.keepOff(position)
    // Nor do those around him push him through a wall.
    position.sub(_from).clampLength(0, PIECE).add(_from)
    if (world) {
      world.collide(position, BODY, world.vault(position, state.vel, moves))
      return
    }
    const far = Math.hypot(position.x, position.z)
    if (far > RANGE_EDGE) {
      position.x *= RANGE_EDGE / far
      position.z *= RANGE_EDGE / far
    }
  }

  private keepOff(position: Vector3): void {
    const { state, civ, horde, weapons } = this.engine
    const { keepOff, long } = MOVE_SPEEDS
    const fromPeople = keepOff + (weapons[state.weapon].build ? long : 0)
    for (const human of civ.standing()) pushOut(position, human, fromPeople)
    for (const monster of horde.list) {
      if (!horde.standing(monster) || !horde.onOneLevel(position, monster.c.root.position)) continue
      pushOut(position, horde.at(monster, _there), keepOff)
    }
  }

  /** Changing his gait he keeps his step; from standing he lifts a foot. */
  private keepPhase(gait: Gait, step: number): void {
    const { state } = this.engine
    if (gait === 'idle') {
      this.stood += step
      return
    }
    if (this.stood > HALT) state.gaitT = PASSING * WALK_CYCLES[gait]
    else if (gait !== this.cycle) state.gaitT *= WALK_CYCLES[gait] / WALK_CYCLES[this.cycle]
    this.cycle = gait
    this.stood = 0
  }
}

const _from = new Vector3()
const _there = new Vector3()

function pushOut(position: Vector3, from: { x: number; z: number }, radius: number): void {
  const dx = position.x - from.x
  const dz = position.z - from.z
  const far = Math.hypot(dx, dz)
  if (far >= radius || far < 1e-6) return
  position.x = from.x + (dx / far) * radius
  position.z = from.z + (dz / far) * radius
}
