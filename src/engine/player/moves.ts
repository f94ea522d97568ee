// Dada's body at work: he crouches, jumps, vaults, rolls and dodges, and makes the gestures that others ask of him.
// A move may take his velocity, his height, his pose, and his arms off the gun.

import { type PerspectiveCamera, Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import {
  isMixamo,
  legLength,
  loadMixamo,
  mixamoFeetLow,
  mixamoHipsY,
  mixamoInfo,
  mixamoNearest,
  mixamoPose,
  mixamoRoot,
} from '../../characters/motion/mixamo'
import { angleDelta, clamp, damp, ramp as ease, lerp, saturate } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Moves as Api, EngineState, Gait, GestureOptions, MoveAct, MoveLife, Side } from '../types'
import { BACKWARD, bearing, followMotion, speedOf, squat, steerFeet, straighten, turnHips } from './gait'
import { keyName, SIDE_KEYS } from './keys'
import { PoseBlend } from './pose-blend'
import { Stance } from './stance'

/**
 * The constructor loads these together, and `ready` turns true only once all of them are there. If
 * one fails, a warning is logged and no move can start.
 */
export const MOVE_CLIPS = [
  'mx.crouch',
  'mx.sneak',
  'mx.jump',
  'mx.jump_run',
  'mx.dodge_L',
  'mx.dodge_R',
  'mx.roll',
  'mx.vault',
]
/**
 * Height is v² / 2g and time in the air 2v / g: standing, 2.62 gives 0.35 m and 0.53 s; running,
 * 3.1 gives 0.49 m and 0.63 s.
 */
export const JUMP = {
  /** Launch speeds, standing and running. */
  up: 2.62,
  upRun: 3.1,
  g: 9.81,
  /** Above this speed a jump is a running jump, and leaves the ground at `vRun` or more. */
  run: 1,
  vRun: 3.8,
  /** Steering a standing jump in the air: metres a second, and at what rate. */
  drift: 1.2,
  air: 2,
  /** Seconds of the clip ahead of its take-off. */
  lead: 8 / 30,
  cool: 0.25,
  /** Share of his height above the ground that the camera leaves out. */
  cam: 0.5,
  /** Playing rate of a standing jump's landing. */
  land: 1.5,
}
/**
 * `speed` caps the walk in metres a second, `gait` is the metres covered per second of the sneak
 * clip, and `cam` is how far the camera sinks when he is fully down.
 */
export const CROUCH = { speed: 0.95, gait: 1.1, cam: 0.42 }
/** The roll loses `slow` of its speed; below `still` he rolls the way he faces. */
export const ROLL = { v: [2.8, 3.8], slow: 0.55, still: 0.15 } as const
/** Seconds into a clip, back out of it, from one gait to another, and to a stand. */
export const MOVE_FADE = { in: 0.16, out: 0.24, gait: 0.2, stand: 0.36 }
/** Seconds in which the arms leave the gun, and come back to it. */
export const ARMS_BLEND = { off: 0.12, on: 0.3 }
/** How far the chest comes upright over crouching legs. */
export const UPRIGHT = { ready: 0.45, aim: 0.85 }
const SNEAK_LEGS = ['thigh.L', 'thigh.R', 'shin.L', 'shin.R']
/** Crossing height and reach of the clip in leg lengths; `pace` is the speed at which it plays as it is. */
export const VAULT = { cross: 1, box: 1.09, pace: 1.6, fast: 1.5, clear: 0.16 }

/** At which footsteps are counted while he sneaks. */
const STEP_PACE = 1.25
/**
 * Short of 1, so `suspended` ends after 0.294 s of the 0.3 s return, while `arms` goes on blending
 * until `aimK` reaches 1.
 */
const ARMS_ON_GUN = 0.98

/**
 * Passes through `start`, `air` and `land` in that order. `t` runs on through all three, while
 * `ct` is worked out anew in each, because the flight stretches the clip to fit the physics. It
 * has no `free`, so the arms stay on the gun.
 */
interface Jump extends MoveAct {
  kind: 'jump'
  run: boolean
  phase: 'start' | 'air' | 'land'
  /** When the phase began. */
  t0: number
  /** Clip times: where it starts, what is shown, take-off, touch-down and end. */
  from: number
  ct: number
  up: number
  down: number
  end: number
  /** Way through the air, 0 to 1, and the seconds expected for it. */
  s: number
  air: number
  v0: number
  /**
   * Set only for a vault done as a leap: the horizontal velocity that replaces his own at
   * take-off.
   */
  vault?: { tag: string; vx: number; vz: number }
}
/**
 * A move that ends when `t` reaches `dur`. `free` takes the arms off the gun, and `yaw` is the
 * direction in which its velocity is laid out.
 */
interface Timed extends MoveAct {
  dur: number
  yaw: number
  free: true
}
interface Vault extends Timed {
  kind: 'vault'
  tag: string
  /** How much lower, or higher, than in the clip he crosses. */
  drop: number
  lift: number
  /**
   * `reach` stretches only the forward travel, to fit the gap. `rate` speeds up the clip and its
   * travel together.
   */
  reach: number
  rate: number
}
interface Dodge extends Timed {
  kind: 'dodge'
}
interface Roll extends Timed {
  kind: 'roll'
  v0: number
}
interface Gesture extends Timed {
  kind: 'geste'
  /**
   * `t` starts at `from`, not at 0, and `at` and `dur` are on the same clock. An `at` beyond `dur`
   * may never be reached, and then `onAt` is not called.
   */
  from: number
  at: number
  onAt: (() => void) | null
  low: number
  map: ((t: number) => number) | null
}
type Act = Jump | Vault | Dodge | Roll | Gesture

export interface MovesOptions {
  state: EngineState
  life: MoveLife
  ground: (x: number, z: number) => number
  note: (text: string) => void
  /** Puts a drawn long gun into the right hand. */
  toHand: () => void
}

/**
 * One move runs at a time, held in `act`; a new one is refused, not queued, until it is over.
 * `drive` turns the move into velocity, `update` advances its clock and height, `pose` shows it
 * and `arms` blends the arms between the gun and the move.
 */
export class Moves implements Api {
  readonly S: EngineState
  readonly life: MoveLife
  private readonly ground: MovesOptions['ground']
  private readonly note: MovesOptions['note']
  private readonly toHand: MovesOptions['toHand']

  crouch = false
  act: Act | null = null
  y = 0
  vy = 0
  /**
   * Eased from 0 standing to 1 crouching, for the camera alone.
   */
  camK = 0
  /**
   * 1 with the arms on the gun, 0 with the move holding them.
   */
  aimK = 1
  sneakT = 0
  upK = UPRIGHT.ready
  /** What poses him: a gait, or a clip. */
  src = 'idle'
  /** The last source was a move. */
  private acted = false
  readonly blend = new PoseBlend()
  private readonly stance = new Stance()
  /**
   * Seconds left before the next jump or vault; dodges, rolls and gestures do not wait for it.
   */
  cool = 0
  spaceHeld = false
  ready = false

  constructor({ state, life, ground, note, toHand }: MovesOptions) {
    this.S = state
    this.life = life
    this.ground = ground
    this.note = note
    this.toHand = toHand
    Promise.all(MOVE_CLIPS.map(loadMixamo)).then(
      () => {
        this.ready = true
      },
      error => console.warn(error instanceof Error ? error.message : String(error)),
    )
  }

  get able(): boolean {
    return this.ready && !!this.S.dada && !this.life.dead && !this.life.infest.held
  }
  get suspended(): boolean {
    return !!this.act?.free || this.aimK < ARMS_ON_GUN
  }
  get speed(): number {
    return speedOf(this.S)
  }
  /**
   * In a vault done as a leap the tag appears only at take-off, since he is still on the ground
   * during `start`.
   */
  get vaultTag(): string | null {
    const { act } = this
    if (act?.kind === 'vault') return act.tag
    if (act?.kind === 'jump' && act.phase !== 'start') return act.vault?.tag ?? null
    return null
  }
  get vaultReach(): number | null {
    return this.S.dada && mixamoInfo('mx.vault') ? VAULT.box * this.leg : null
  }

  private get leg(): number {
    return legLength(this.S.dada!.bones)
  }
  private get yaw(): number {
    return this.S.rig?.yaw ?? 0
  }
  /** Nothing else runs, and he can. */
  private get free(): boolean {
    return this.able && !this.act
  }

  // ------------------------------------------------------------------------------------------------- keys

  key(event: KeyboardEvent): boolean {
    const key = keyName(event)
    if (key === 'alt' || key === 'altgraph') {
      event.preventDefault()
      return true
    }
    // Tested before Alt, so a press with both Ctrl and Alt is passed on and does not dodge.
    if (event.ctrlKey || event.metaKey) return false
    if (event.altKey) {
      const side = SIDE_KEYS.get(key)
      if (!side) return false
      event.preventDefault()
      // A repeat is still taken, so that it reaches nothing else, but it does not dodge again.
      if (!event.repeat) this.dodge(side)
      return true
    }
    if (key === 'c') {
      if (!event.repeat) this.toggleCrouch()
      return true
    }
    if (key !== ' ') return false
    event.preventDefault()
    // One press gives one try: `spaceHeld` is set even if the jump is refused, so he must let go
    // and press again.
    if (event.repeat || this.spaceHeld) return true
    this.spaceHeld = true
    if (this.crouch) this.roll()
    else this.jump()
    return true
  }

  letGo(event?: KeyboardEvent): void {
    // Without an event it releases the key as well.
    if (!event || event.key === ' ') this.spaceHeld = false
    // Alone it would open the browser's menu.
    else if (event.key === 'Alt') event.preventDefault()
  }

  // ------------------------------------------------------------------------------------------------ moves

  toggleCrouch(): boolean {
    if (!this.free) return false
    this.crouch = !this.crouch
    this.note(this.crouch ? 'Accroupi (C : se relever, Espace : roulade)' : 'Debout')
    return true
  }

  jump(): boolean {
    // Moving backwards gives a jump on the spot however fast he goes, because the running clip
    // leads forwards.
    const runs = this.speed > JUMP.run && Math.abs(bearing(this.S)) <= BACKWARD
    return this.leap(runs, runs ? JUMP.upRun : JUMP.up)
  }

  vault(
    height: number,
    dx: number,
    dz: number,
    distance: number,
    tag: string,
    top?: number,
    gap?: number,
  ): boolean {
    if (!this.free || this.cool > 0) return false
    const info = mixamoInfo('mx.vault')
    // With the obstacle's top and gap known, the clip carries him over; otherwise he leaps. With
    // legs of 0.9 m, a top of 0.5 gives a drop of 0.9 - 0.66 = 0.24 and a top of 1.1 a lift of
    // 0.2; between 0.74 and 0.9 both are zero.
    if (info && top !== undefined && gap !== undefined) {
      const { leg } = this
      this.begin<Vault>({
        kind: 'vault',
        name: 'mx.vault',
        dur: info.dur,
        yaw: Math.atan2(dx, dz),
        tag,
        drop: Math.max(0, VAULT.cross * leg - (top + VAULT.clear)),
        lift: Math.max(0, top - VAULT.cross * leg),
        reach: clamp(gap / (VAULT.box * leg), 0.6, 1.3),
        rate: clamp(this.speed / VAULT.pace, 1, VAULT.fast),
      })
      return true
    }
    // Launch speed and flight time from the height, then the horizontal speed that covers the
    // distance in that time: 0.5 m high and 1.5 m far gives 3.13 m/s up, 0.64 s and 2.35 m/s
    // along. `dx` and `dz` must be a unit direction, and `height` above zero, since `air` is a
    // divisor.
    const v0 = Math.sqrt(2 * JUMP.g * height)
    const air = (2 * v0) / JUMP.g
    return this.leap(true, v0, { tag, vx: (dx * distance) / air, vz: (dz * distance) / air })
  }

  dodge(side: Side): boolean {
    const name = `mx.dodge_${side}`
    const info = mixamoInfo(name)
    if (!this.free || !info) return false
    this.begin<Dodge>({ kind: 'dodge', name, dur: info.dur, yaw: this.yaw })
    return true
  }

  roll(): boolean {
    const info = mixamoInfo('mx.roll')
    if (!this.free || !info) return false
    const { speed, crouch } = this
    const { vel } = this.S
    this.begin<Roll>({
      kind: 'roll',
      name: 'mx.roll',
      dur: info.dur,
      yaw: speed > ROLL.still ? Math.atan2(vel.x, vel.z) : this.yaw,
      v0: clamp(speed, ...ROLL.v),
    })
    // `begin` has just made him stand, so the crouch read before it is put back: whoever rolls out
    // of a crouch ends in one.
    this.crouch = crouch
    return true
  }

  gesture(clip: string, options: GestureOptions = {}): boolean {
    const info = mixamoInfo(clip)
    if (!this.free || !info) return false
    // Without `at` the callback is due on the first step. With a `map` the time need not be clip
    // time, so `to` is not cut to the clip's length.
    const { from = 0, to = info.dur, at = from, onAt = null, yaw = this.yaw, low = 0, map = null } = options
    this.begin<Gesture>(
      { kind: 'geste', name: clip, from, dur: map ? to : Math.min(to, info.dur), at, onAt, yaw, low, map },
      from,
    )
    return true
  }

  cancel(): void {
    // Drops the move where it is: a pending `onAt` is not called and no waiting time is set.
    this.act = null
    this.crouch = false
    this.y = this.vy = 0
  }

  /**
   * Callers check `free` first, as this replaces whatever is running.
   */
  private begin<A extends Timed>(act: Omit<A, 't' | 'free'>, t = 0): void {
    this.crouch = false
    this.act = { ...act, t, free: true } as unknown as Act
  }

  private leap(run: boolean, v0: number, vault?: Jump['vault']): boolean {
    const name = run ? 'mx.jump_run' : 'mx.jump'
    const info = mixamoInfo(name)
    if (!this.free || this.cool > 0 || !info) return false
    // The clip is entered 0.27 s ahead of its take-off, so the jump answers quickly: a take-off at
    // 0.5 starts at 0.23. If the clip has less than that before it, it starts at 0.
    const up = info.takeoff ?? 0
    const from = Math.max(0, up - JUMP.lead)
    this.crouch = false
    this.act = {
      kind: 'jump',
      name,
      run,
      phase: 'start',
      t: 0,
      t0: 0,
      from,
      ct: from,
      s: 0,
      up,
      down: info.touchdown ?? info.dur,
      end: info.dur,
      v0,
      air: (2 * v0) / JUMP.g,
      vault,
    }
    return true
  }

  // ------------------------------------------------------------------------------------------- his velocity

  drive(velocity: Vector3, wanted: Vector3, run: boolean, step: number): boolean {
    if (!this.able) return false
    const { act } = this
    // Running makes him stand up; otherwise `wanted` itself is shortened for the caller, and the
    // result is still false.
    if (this.crouch && !act && wanted.lengthSq() > 0) {
      if (run) {
        this.crouch = false
        this.note('Debout')
      } else wanted.clampLength(0, CROUCH.speed * this.life.slow)
    }
    if (!act) return false
    switch (act.kind) {
      case 'jump':
        // While he lands the clip plays on, but the velocity is no longer the move's.
        if (act.phase === 'land') return false
        // Only a standing jump can be steered. In a running one, and before any take-off, true is
        // returned with the velocity untouched, so he keeps what he had.
        if (act.phase === 'air' && !act.run) {
          velocity.lerp(_v.copy(wanted).clampLength(0, JUMP.drift), damp(JUMP.air, step))
        }
        return true
      case 'roll':
        // From 2.8 m/s he slows towards 2.8 · 0.45 = 1.26 at the end.
        _v.set(0, 0, act.v0 * (1 - ROLL.slow * ease(act.t / act.dur)))
        break
      case 'geste':
        _v.set(0, 0, 0)
        break
      case 'dodge':
        this.travel(act, step, 1, 1)
        break
      case 'vault':
        this.travel(act, step, act.rate, act.reach)
    }
    // `_v` is in the move's own axes, z ahead; this turns it into the world.
    velocity.copy(_v).applyAxisAngle(UP, act.yaw)
    return true
  }

  /** The velocity that the clip itself has now, before it is turned. */
  private travel(act: Act, step: number, rate: number, reach: number): void {
    // Takes the clip's travel over the coming step, the same stretch by which `play` advances
    // `act.t`, so the steps join without gap or overlap. It is divided by `step` and not by `step
    // * rate`, so a faster clip also moves him faster: 0.02 leg lengths in 1/60 s with legs of 0.9
    // m is 1.08 m/s. A zero step gives zero velocity.
    const from = mixamoRoot(act.name, act.t, _from)
    const to = mixamoRoot(act.name, act.t + step * rate, _to)
    const k = step > 0 ? this.leg / step : 0
    _v.set((to.x - from.x) * k, 0, (to.z - from.z) * k * reach)
  }

  // --------------------------------------------------------------------------------------------- each frame

  update(step: number): void {
    const { dada } = this.S
    if (!dada) return
    // Death or being held ends a move at once, in mid-air too.
    if (!this.able && (this.act || this.crouch || this.y > 0)) this.cancel()
    this.camK += ((this.crouch ? 1 : 0) - this.camK) * damp(6, step)
    this.cool = Math.max(0, this.cool - step)
    const { act } = this
    if (act?.kind === 'jump') this.fly(act, step)
    else if (act) this.play(act, step)
    // Once he is dead the height of the root is left alone.
    if (!this.life.dead) {
      const { position } = dada.root
      position.y = this.ground(position.x, position.z) + this.y
    }
  }

  private play(act: Exclude<Act, Jump>, step: number): void {
    act.t += step * (act.kind === 'vault' ? act.rate : 1)
    if (act.kind === 'vault') {
      // The correction grows with the height of the clip's feet: none while they are on the
      // ground, so he starts and lands level, and all of it from one leg length up. It is negative
      // over a low obstacle.
      this.y = (act.lift - act.drop) * saturate(mixamoFeetLow(act.name, act.t) / VAULT.cross)
    }
    if (act.kind === 'geste' && act.onAt && act.t >= act.at) {
      const { onAt } = act
      // Cleared before the call, so it cannot fire twice. The move still counts as running in
      // there, so the callback cannot start another without `cancel`.
      act.onAt = null
      onAt()
    }
    // The gesture's call may have ended it.
    if (act.t < act.dur || this.act !== act) return
    this.act = null
    // Only a vault changes `y` among these moves, so only it has to reset it.
    if (act.kind !== 'vault') return
    this.y = 0
    this.cool = JUMP.cool
  }

  private fly(act: Jump, step: number): void {
    act.t += step
    const since = act.t - act.t0
    if (act.phase === 'start') {
      act.ct = act.from + act.t
      if (act.ct >= act.up) this.takeOff(act)
    } else if (act.phase === 'air') {
      // Speed first, then height with the new speed.
      this.vy -= JUMP.g * step
      this.y = Math.max(0, this.y + this.vy * step)
      act.s = Math.min(1, since / act.air)
      // Spreads the clip between take-off and touch-down over the expected flight: halfway through
      // the air shows the middle of that stretch.
      act.ct = lerp(act.up, act.down, act.s)
      if (this.y > 0 || this.vy >= 0) return
      // `t0` moves up to now, so `since` counts from touch-down on the next step.
      act.phase = 'land'
      act.t0 = act.t
      act.ct = act.down
      this.vy = 0
    } else {
      act.ct = act.down + since * (act.run ? 1 : JUMP.land)
      if (act.ct < act.end) return
      this.act = null
      this.cool = JUMP.cool
    }
  }

  private takeOff(act: Jump): void {
    const { vel } = this.S
    act.phase = 'air'
    act.t0 = act.t
    act.ct = act.up
    this.vy = act.v0
    this.y = 0
    // A vault sets its own velocity. A run keeps its direction and is raised to at least 3.8 m/s:
    // 2 becomes 3.8, 4.2 stays. At zero speed there is no direction to lengthen. A standing jump
    // keeps what he has.
    if (act.vault) vel.set(act.vault.vx, 0, act.vault.vz)
    else if (act.run && this.speed > 0) vel.setLength(Math.max(JUMP.vRun, this.speed))
  }

  // ------------------------------------------------------------------------------------------------ his pose

  pose(gait: Gait, step: number, base: () => void): void {
    const { bones } = this.S.dada!
    const { act } = this
    const crouches = this.crouch && this.ready && !act
    const src = act?.name ?? (crouches ? (gait === 'idle' ? 'mx.crouch' : 'mx.sneak') : gait)
    // Must come before the new pose is written: `change` works from the last one shown.
    if (src !== this.src) this.change(src)

    if (act) this.poseAct(act, step)
    else if (crouches) this.poseCrouch(src, step)
    else base()
    if (gait === 'idle' && !act) this.stance.apply(bones, this.yaw, step)
    else this.stance.gather(this.yaw)

    // Comes last, so the fade covers everything set above, the stance included.
    this.blend.apply(bones, step)
  }

  private change(src: string): void {
    const { last } = this.blend
    // Enters the sneak at the point where the clip's legs are nearest to how he stands now, so
    // they have less to cross in the fade.
    if (last && src === 'mx.sneak') this.sneakT = mixamoNearest(src, last, SNEAK_LEGS)
    const clip = isMixamo(src)
    const stands = src === 'idle'
    const gaits = !clip && !isMixamo(this.src)
    // When a move has ended `act` is already null, so `acted` tells that he comes out of one.
    const footing = this.act || this.acted ? 'air' : stands ? 'stand' : 'step'
    const { stand, gait, out } = MOVE_FADE
    // Into any clip 0.16 s, out of a clip to a gait 0.24, from gait to gait 0.2, and from a gait
    // to a stand 0.36.
    this.blend.start(clip ? MOVE_FADE.in : !gaits ? out : stands ? stand : gait, footing)
    this.acted = !!this.act
    this.src = src
  }

  private poseCrouch(src: string, step: number): void {
    const { S } = this
    const { bones } = S.dada!
    applyPose(bones, 'rest', 0)
    if (src === 'mx.crouch') mixamoPose(bones, src, S.breath, true)
    else {
      const heading = followMotion(S, step)
      const way = step * this.speed * (heading.backward ? -1 : 1)
      // Advances by distance and not by time, so the feet keep pace with the ground: at 0.95 m/s
      // the clip gains 0.86 s each second. Going backwards plays it in reverse.
      this.sneakT += way / CROUCH.gait
      S.gaitT += way / STEP_PACE
      mixamoPose(bones, src, this.sneakT, true)
      steerFeet(bones, heading.feet.at, 1)
      turnHips(bones, heading.hips.at, true)
    }
    const upright = S.mode === 'aim' ? UPRIGHT.aim : UPRIGHT.ready
    this.upK += (upright - this.upK) * damp(6, step)
    straighten(bones, this.upK)
  }

  private poseAct(act: Act, step: number): void {
    const { bones } = this.S.dada!
    applyPose(bones, 'rest', 0)
    if (act.kind === 'jump') {
      mixamoPose(bones, act.name, act.ct, true)
      if (act.phase === 'air') {
        // `y` already lifts him, so the hips' own rise in the clip is taken out, or he would jump
        // twice as it were. What remains is a straight line from take-off to touch-down height:
        // from 1.10 to 1.06 leg lengths it is 1.08 halfway, and a clip at 1.30 there is lowered by
        // 0.22.
        const straight = lerp(mixamoHipsY(act.name, act.up), mixamoHipsY(act.name, act.down), act.s)
        bones.hips.position.y -= (mixamoHipsY(act.name, act.ct) - straight) * this.leg
      }
      if (act.run) turnHips(bones, followMotion(this.S, step).hips.at, true)
      return
    }
    mixamoPose(bones, act.name, act.kind === 'geste' && act.map ? act.map(act.t) : act.t, true)
    if (act.kind === 'dodge') return
    // The move keeps the direction it began with, while he may turn to look elsewhere; the hips
    // make up the difference.
    turnHips(bones, angleDelta(this.yaw, act.yaw), false)
    if (act.kind === 'geste' && act.low) {
      const { t, from, at, dur } = act
      // Climbs from 0 at `from` to 1 at `at` and falls back to 0 at `dur`: with 0, 0.5 and 1, a
      // time of 0.25 gives 0.5 and 0.95 gives 0.1. The 0.01 prevents a division by zero when two
      // of them coincide.
      const k = t < at ? (t - from) / Math.max(0.01, at - from) : (dur - t) / Math.max(0.01, dur - at)
      squat(bones, act.low * ease(k))
    }
  }

  /** After the gun has taken the arms: a free move takes them back. */
  arms(step: number): void {
    const off = !!this.act?.free
    this.aimK = saturate(this.aimK + (off ? -step / ARMS_BLEND.off : step / ARMS_BLEND.on))
    const { dada } = this.S
    const { last } = this.blend
    if (this.aimK >= 1 || this.life.dead || !last || !dada) return
    const k = 1 - ease(this.aimK)
    // Pulls the bones from where the gun put them back towards the blended pose, fully at `aimK`
    // 0. `toHand` then runs on each such frame, so it must bear being repeated.
    for (const name in last) if (name !== 'hips') dada.bones[name].quaternion.slerp(last[name], k)
    this.toHand()
  }

  camera(cameras: PerspectiveCamera[]): void {
    const { fpK, scope, view } = this.S
    // Fades out in first person, and with the scope from 0.84 on: 1.2 · 0.84 is just over 1.
    const dip = CROUCH.cam * this.camK * (1 - fpK) * (1 - Math.min(1, 1.2 * scope))
    // At the top of a running jump, 0.49 m, the camera is held back by 0.245. In a low vault `y`
    // is negative, hence the `abs` below.
    const rise = JUMP.cam * this.y * (1 - fpK)
    if (view || (dip < 0.001 && Math.abs(rise) < 0.001)) return
    // Subtracts from the position it finds, so that has to be set afresh before each call, or the
    // camera would sink further and further.
    for (const camera of cameras) camera.position.y -= dip + rise
  }
}

/**
 * Scratch shared by `drive` and `travel`: `travel` leaves its result here for `drive` to turn, and
 * nothing is kept between calls.
 */
const _v = new Vector3()
const _from = { x: 0, z: 0 }
const _to = { x: 0, z: 0 }
