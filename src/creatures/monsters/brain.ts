// What a monster wants, once a frame: to stand, turn, walk, strike or hold on. The horde makes motion of it.
import { Vector3 } from 'three'
import { angleDelta, saturate, TAU } from '../../shared/maths'
import { type Generator, rng, uniform } from '../../shared/random'
import type * as T from '../types'
import type { BrainContext, BrainState, MotionCommand, PreyEntry } from '../types'
import { bearing, groundDistance, MONSTER_SENSES, onOneLevel, seesTarget } from './senses'

const SLEEP_SENSES = { feel: 1.6 }
/** Metres to start a strike, to land it, and to keep from the prey; seconds until a prey is lost, and given up. */
export const CHASE_LIMITS = { attack: 1.3, reach: 1.5, stop: 0.8, lost: 1.5, giveUp: 15 }
/** The present prey counts as nearer than it is; who shoots stays the prey for `lock` seconds. */
const PREY_CHOICE = { keep: 0.75, margin: 0.5, lock: 4 }

export const BRAIN_LABELS: Record<BrainState, string> = {
  idle: 'attend',
  alert: 'alerté',
  chase: 'poursuit',
  attack: 'attaque',
  search: 'cherche',
  down: 'à terre',
  grab: 'agrippe Dada',
}

/** Radians within which the body must face its goal to set off, and its prey to strike. */
const FACING = { chase: 0.7, strike: 0.6 }
const ATTACK_TIME = 1.25
const AT_GOAL = 0.9
/** A way through woods or rooms beside the straight line. */
const DETOUR = 1.6
const HOLD_DISTANCE = 1.05
const WANDER = { reached: 0.4, every: 4, near: 0.8, far: 2.6 }

export class MonsterBrain implements T.MonsterBrain {
  readonly rng: Generator
  state: BrainState = 'idle'
  /** Seconds in this state, and in all. */
  t = 0
  time = 0
  /** Where the prey was last known to be. */
  goal: Vector3 | null = null
  seenT = Infinity
  sees = false
  /** Seconds between noticing and setting off, and that a search lasts. */
  react: number
  giveUp: number
  /** Seconds until it may strike again, and until it may turn to another prey. */
  cool = 0
  lock = 0
  /** How fast it walks, m/s, and until when it follows a noise, in its `time`. */
  pace = 0.5
  private followUntil = 0
  wander: Vector3 | null = null
  down: { at: number; dead: boolean; crawl: boolean } | null = null
  cause: string | null = null
  prey = 'dada'
  asleep = false
  /** Held in place by the game: deaf until it is hit. */
  retenu = false
  private readonly lastKnown = new Vector3()
  private readonly command = {} as MotionCommand

  constructor(seed = 1) {
    this.rng = rng(seed * 2654435761)
    this.react = 0.5 + 0.8 * this.rng()
    this.giveUp = 7 + 6 * this.rng()
  }

  set(state: BrainState): void {
    if (state === this.state) return
    this.state = state
    this.t = 0
  }

  /** The goal becomes this place. */
  headFor({ x, z }: Vector3): void {
    this.goal = this.lastKnown.set(x, 0, z)
  }

  // ------------------------------------------------------------------------------ what happens to it

  hear(source: Vector3, radius: number, listener: Vector3, kind = 'bruit'): boolean {
    const far = groundDistance(source, listener)
    if (this.state === 'down' || this.retenu || far > radius) return false
    if (this.asleep && kind === 'pas') return false
    this.asleep = false
    this.headFor(source)
    this.followUntil = this.time + this.react + (DETOUR * far) / this.pace
    this.cause = kind
    if (this.state === 'idle') this.set('alert')
    else if (this.state === 'search') this.set('chase')
    return true
  }

  hurt(source: Vector3): void {
    this.asleep = this.retenu = false
    if (this.state === 'down') return
    this.headFor(source)
    this.cause = 'touché'
    this.seenT = 0
    this.prey = 'dada'
    this.lock = PREY_CHOICE.lock
    if (this.state === 'grab') this.cool = Math.max(this.cool, 1.2)
    if (this.state !== 'attack') this.set('chase')
  }

  grab(): boolean {
    if (this.state === 'down') return false
    this.set('grab')
    return true
  }

  letGo(cooldown = 1): void {
    if (this.state === 'grab') this.set('chase')
    this.cool = Math.max(this.cool, cooldown)
  }

  revive(): void {
    this.down = null
    this.state = 'idle'
    this.t = 0
  }

  // ---------------------------------------------------------------------------------------- its prey

  see({ eye, gaze, dadaEye, clear }: BrainContext): boolean {
    return seesTarget(eye, gaze, dadaEye, MONSTER_SENSES, clear)
  }

  /** The first of the list is Dada. */
  choose(
    list: readonly PreyEntry[],
    context: Pick<BrainContext, 'pos' | 'eye' | 'gaze' | 'clear'>,
  ): PreyEntry {
    let current: PreyEntry | undefined
    for (const entry of list) if (entry.key === this.prey) current ??= entry
    if (current && (this.lock > 0 || this.state === 'attack' || this.state === 'grab')) return current

    const { pos, eye, gaze, clear } = context
    let seen: PreyEntry | undefined
    let best = Infinity
    for (const entry of list) {
      const d = groundDistance(pos, entry.pos)
      const score = entry === current ? d * PREY_CHOICE.keep - PREY_CHOICE.margin : d
      if (score >= best || !seesTarget(eye, gaze, entry.eye, MONSTER_SENSES, clear)) continue
      seen = entry
      best = score
    }
    const chosen = seen ?? current ?? list[0]
    // It doesn't know where a prey is that it hasn't seen.
    if (chosen.key !== this.prey && !seen) this.seenT = Math.max(this.seenT, CHASE_LIMITS.lost)
    this.prey = chosen.key
    return chosen
  }

  // ------------------------------------------------------------------------------------------ frames

  /** The command is good until the next call. */
  update(step: number, context: BrainContext): MotionCommand {
    this.time += step
    this.t += step
    this.cool = Math.max(0, this.cool - step)
    this.lock = Math.max(0, this.lock - step)
    const { dada: prey, pos, down } = context
    if (down) return this.lie(down, prey)
    if (this.state === 'down') this.revive()

    const command = this.want('idle', null)
    const distance = groundDistance(pos, prey)
    const beside = distance <= SLEEP_SENSES.feel && onOneLevel(context.eye, context.dadaEye)
    if (this.retenu || (this.asleep && !beside)) return command
    if (this.asleep) this.wake(prey)
    this.watch(step, context)

    if (this.state === 'idle') this.wait()
    else if (this.state === 'alert') this.alert(context)
    else if (this.state === 'chase') this.chase(context, distance)
    else if (this.state === 'attack') this.attack(context)
    else if (this.state === 'grab') this.hold(context, distance)
    else this.search(step, context)
    if (this.state === 'idle') command.mode = 'idle'
    return command
  }

  private want(
    mode: MotionCommand['mode'],
    to: Vector3 | null,
    speed = 0,
    look: number | null = null,
    excite = 0,
    reach = 0,
  ): MotionCommand {
    const { command } = this
    command.mode = mode
    command.to = to
    command.speed = speed
    command.look = look
    command.excite = excite
    command.reach = reach
    command.attack = false
    return command
  }

  private lie({ dead, crawl }: NonNullable<BrainContext['down']>, prey: Vector3): MotionCommand {
    if (this.state !== 'down' || !this.down) this.down = { at: this.time, dead, crawl }
    this.set('down')
    this.down.dead = dead
    this.down.crawl = crawl
    return this.want('down', prey)
  }

  private wake(prey: Vector3): void {
    this.asleep = false
    this.headFor(prey)
    this.cause = 'pas'
    this.set('alert')
  }

  private watch(step: number, context: BrainContext): void {
    this.sees = this.see(context)
    this.seenT = this.sees ? 0 : this.seenT + step
    if (!this.sees) return
    this.followUntil = 0
    this.headFor(context.dada)
    this.cause ??= 'vu'
  }

  private wait(): void {
    if (!this.sees) return
    this.cause = 'vu'
    this.set('alert')
  }

  private alert({ pos, yaw }: BrainContext): void {
    const { goal, t, react } = this
    const toGoal = goal ? bearing(pos, goal) : yaw
    this.want('turn', goal, 0, toGoal, 0.6)
    const faces = Math.abs(angleDelta(yaw, toGoal)) < FACING.chase
    if ((faces && t > react * (this.sees ? 0.6 : 1)) || t > react + 2.5) this.set('chase')
  }

  private chase({ pos, yaw, dada: prey, turn }: BrainContext, distance: number): void {
    const recent = this.seenT < CHASE_LIMITS.lost
    const to = recent ? prey : (this.goal ?? pos)
    const reach = recent ? 1 - saturate((distance - 1.2) / 2.5) : 0
    const command = this.want('walk', to, 1, bearing(pos, to), 1, reach)
    const faces = Math.abs(angleDelta(yaw, bearing(pos, prey))) < FACING.strike

    const ready = recent && distance < CHASE_LIMITS.attack && faces && this.cool <= 0
    if (ready && (!turn || turn())) {
      this.set('attack')
      command.mode = 'attack'
      command.attack = true
    } else if (!recent && (groundDistance(pos, to) < AT_GOAL || this.lostForGood())) {
      this.set('search')
      this.wander = null
    } else if (recent && distance < CHASE_LIMITS.stop + 0.1) {
      command.mode = 'turn'
      command.speed = 0
    }
  }

  /** One that follows a noise has seen nobody for ever: it has the time that the way takes. */
  private lostForGood(): boolean {
    return Math.min(this.seenT, this.t) > CHASE_LIMITS.giveUp && this.time > this.followUntil
  }

  private attack({ pos, dada: prey }: BrainContext): void {
    this.want('attack', prey, 0, bearing(pos, prey), 1, 0.5)
    if (this.t <= ATTACK_TIME) return
    this.cool = 0.3 + 0.6 * this.rng()
    this.set('chase')
  }

  private hold({ pos, dada: prey }: BrainContext, distance: number): void {
    const far = distance > HOLD_DISTANCE
    this.want(far ? 'walk' : 'turn', prey, far ? 0.3 : 0, bearing(pos, prey), 1, 1)
  }

  private search(step: number, { pos, yaw }: BrainContext): void {
    if (this.sees) {
      this.set('chase')
      return
    }
    if (!this.wander || groundDistance(pos, this.wander) < WANDER.reached || this.t % WANDER.every < step) {
      const angle = this.rng() * TAU
      const far = uniform(this.rng, WANDER.near, WANDER.far)
      const { x, z } = this.goal ?? pos
      this.wander = new Vector3(x + Math.sin(angle) * far, 0, z + Math.cos(angle) * far)
    }
    this.want('walk', this.wander, 0.55, yaw + 0.9 * Math.sin(1.3 * this.t), 0.5)
    if (this.t <= this.giveUp) return
    this.set('idle')
    this.cause = null
  }
}
