// Every human but Dada who can be hurt: the sandbox's civilians, the range's target, the map's people.
// The engine updates it first in its frame; monsters and shots reach the humans through it.
import { type Object3D, Vector3 } from 'three'
import { buildCharacter } from '../../characters'
import { randomSpec } from '../../characters/random-spec'
import type { BuildOptions, Character } from '../../characters/types'
import { TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import type { ShootMode } from '../../wounds/types'
import { Infestation } from '../monsters/infestation'
import { groundDistance, onOneLevel } from '../monsters/senses'
import type * as T from '../types'
import { segmentCrossesBox } from './flight'
import { stepHuman } from './frame'
import { attacked, die, forceGrab, hurt, isLost } from './harm'
import { asLazy, isLazy, LazyShooter } from './lazy-shooter'
import { CIVILIAN_SPEEDS, SAME_FLOOR } from './legs'
import { CIVILIAN_THRESHOLDS, face, newCivilianMind } from './mind'
import { lineOf, statsOf } from './report'

const MOST_HUMANS = 6
const MOST_EVENTS = 80
/** Metres at which humans hear an attack and a scream, and monsters a scream. */
const CIVILIAN_NOISES = { attack: 10, scream: 15, monsters: 12 }
/** Round Dada, and so far from other humans and from monsters. */
const CIVILIAN_SPAWN_RING = { min: 3, max: 12, gap: 1.5, monster: 5, tries: 80 }
/** Metres from a monster at which somebody may soon be hurt. */
const IN_DANGER = 10
/** Aimed at from this near, hands go up, and stay so many seconds after. */
const HANDS_UP = { near: 6, hold: 0.3 }

type Human = T.CivilianRecord
type Identity = Pick<Human, 'key' | 'name'> & Partial<Pick<Human, 'target' | 'on'>> & { veins?: boolean }

const _here = new Vector3()
const _source = new Vector3()

export class Civilians {
  readonly vp: T.CreatureStage
  readonly horde: T.Horde
  readonly ShootModeClass: T.ShootModeClass
  readonly floorR: number
  readonly build: BuildOptions
  readonly dada: () => Character | null
  readonly wall: () => T.Backstop | null
  readonly surfaces: () => Object3D[]
  /** On a map: pushes a point out of obstacles and puts it on the ground. */
  collide: ((position: Vector3, radius: number) => void) | null = null

  /** The target comes first. */
  readonly list: Human[] = []
  readonly log: { t: number; who: string; text: string }[] = []
  /** Whether the bitten rise. */
  contamination = true
  /** On whom Dada's gun lies: he may be hurt next. */
  inSights: Human | null = null
  time = 0
  private n = 0
  private readonly stepping: Human[] = []
  private readonly places: Vector3[] = []
  private readonly offered: T.PreyEntry[] = []

  readonly clearLine: T.LineTest = (from, to) => !this.horde.blocked(from, to, this.wall())

  constructor(options: T.CiviliansOptions) {
    this.vp = options.vp
    this.horde = options.horde
    this.ShootModeClass = options.ShootModeClass
    this.floorR = options.floorR ?? 30
    this.build = options.build ?? {}
    this.dada = options.dada
    this.wall = options.wall ?? (() => null)
    this.surfaces = options.surfaces ?? (() => [])
  }

  // -------------------------------------------------------------------------------------------- frame

  update(step: number): void {
    this.time += step
    this.prepareNext()
    // A corpse that rises leaves the list on the way.
    this.stepping.length = 0
    for (const h of this.list) this.stepping.push(h)
    for (const h of this.stepping) stepHuman(this, h, step)
  }

  /** After Dada's pose. */
  late(step: number): void {
    for (const h of this.list) if (h.on()) h.infest.late(step, false)
  }

  set(h: Human, state: T.CivilianState): void {
    if (h.state === state) return
    h.state = state
    h.t = 0
  }

  event(h: Human, text: string): void {
    this.log.push({ t: Math.round(this.time * 100) / 100, who: h.name, text })
    if (this.log.length > MOST_EVENTS) this.log.shift()
  }

  // ---------------------------------------------------------------------------------------- questions

  get target(): Human | null {
    return this.list[0]?.target ? this.list[0] : null
  }

  /** The dead included. */
  get count(): number {
    return this.list.filter(h => h.on()).length
  }

  alive(h: Human): boolean {
    return h.on() && h.state !== 'dead'
  }

  at(h: Human, out = new Vector3()): Vector3 {
    return this.horde.at(h, out)
  }

  /** Where those stand whom Dada and the monsters can bump into. Good until the next call. */
  standing(): Vector3[] {
    const level = this.dada()?.root.position.y
    this.places.length = 0
    for (const h of this.list) {
      const { root } = h.c
      if (!this.alive(h) || h.shooter.reactor?.state !== 'up' || !isShown(root)) continue
      // A companion gives way by himself.
      if (h.npc?.routine.kind === 'follow' && !h.npc.external) continue
      if (level === undefined || Math.abs(root.position.y - level) < SAME_FLOOR)
        this.places.push(root.position)
    }
    return this.places
  }

  /** Good until the next call. */
  prey(): T.PreyEntry[] {
    this.offered.length = 0
    for (const h of this.list) {
      if (!this.alive(h)) continue
      h.prey ??= { key: h.key, name: h.name, h, pos: new Vector3(), eye: new Vector3() }
      this.at(h, h.prey.pos)
      h.prey.eye.setFromMatrixPosition(h.c.bones.head.matrixWorld)
      this.offered.push(h.prey)
    }
    return this.offered
  }

  lines(focus: ShootMode | null = null): T.ListLine[] {
    return this.list
      .filter(h => h.on())
      .map(h => ({ text: lineOf(this, h), state: h.state, focus: h.shooter === focus }))
  }

  stats(): ReturnType<typeof statsOf>[] {
    return this.list.map(statsOf)
  }

  // ------------------------------------------------------------------------------------------ hearing

  noise(point: Vector3, radius: number, kind: T.NoiseKind = 'bruit', except: Human | null = null): void {
    for (const h of this.list) {
      if (h === except || !this.alive(h)) continue
      if (groundDistance(this.at(h, _here), point) < radius) this.hear(h, point, kind)
    }
  }

  hear(h: Human, point: Vector3, kind: T.NoiseKind): void {
    if (h.guard && kind !== 'touché') return
    if (h.state !== 'idle' && (h.state !== 'alert' || h.spotted)) return
    h.state = 'alert'
    h.t = 0
    face(h, point)
    h.cause = kind
    h.alertT = between(...CIVILIAN_THRESHOLDS.alert)
  }

  /** A bullet from there has hit him. */
  shot(h: Human, from: Vector3): void {
    if (!this.alive(h)) return
    this.hear(h, from, 'touché')
    if (!h.guard) h.aimT = 1.2
    this.scream(h)
  }

  /** Every frame in which Dada's aim lies on him. */
  aimed(h: Human): void {
    const dada = this.dada()
    if (!dada || h.ami || h.guard || !this.alive(h)) return
    if (groundDistance(this.at(h, _here), dada.root.position) > HANDS_UP.near) return
    h.aimT = Math.max(h.aimT, HANDS_UP.hold)
  }

  scream(h: Human): void {
    if (h.screamT > 0 || !this.alive(h)) return
    h.screamT = between(1.5, 3)
    h.k.scream = 1
    this.noise(this.at(h, _source), CIVILIAN_NOISES.scream, 'cri', h)
    this.horde.noise(_source, CIVILIAN_NOISES.monsters, 'cri')
  }

  /** The others hear a monster's attack. */
  alarm(monster: T.MonsterRecord, victim: Human | null = null): void {
    this.noise(this.horde.at(monster, _source), CIVILIAN_NOISES.attack, 'attaque', victim)
  }

  // --------------------------------------------------------------------------------------------- harm

  attacked(monster: T.MonsterRecord, h: Human): ReturnType<typeof attacked> {
    return attacked(this, monster, h)
  }

  grab(h: Human, monster = this.horde.list[0], kind: T.GripKind = 'both'): T.Grip | null {
    return monster && this.alive(h) ? forceGrab(this, h, monster, kind) : null
  }

  hurt(h: Human, amount: number, by: T.MonsterRecord | null = null): void {
    hurt(this, h, amount, by)
  }

  die(h: Human, killer: T.MonsterRecord | null = null): void {
    die(this, h, killer)
  }

  heal(h: Human): void {
    if (h.state !== 'dead') h.hp = 100
  }

  reset(h: Human): void {
    h.infest.clear()
    Object.assign(h, newCivilianMind())
    h.known.clear()
  }

  // ------------------------------------------------------------------------------- coming and leaving

  /** Somebody drawn by chance, near Dada; null when there are enough. */
  spawn(seed = Math.floor(Math.random() * 1e9)): Human | null {
    if (this.count >= MOST_HUMANS) return null
    const c = buildCharacter(randomSpec(seed), this.build)
    const shooter = this.shooterFor(c)
    shooter.sync()
    this.vp.stage.add(c.root)
    this.n++
    const h = this.make(c, shooter, { key: `civil:${this.n}`, name: `civil #${this.n}` })
    h.seed = seed
    c.root.position.copy(this.freeSpot())
    c.root.rotation.y = Math.random() * TAU
    c.root.updateMatrixWorld()
    this.list.push(h)
    return h
  }

  setTarget(c: Character, shooter: ShootMode, on: () => boolean): Human {
    const { target } = this
    if (target) {
      this.reset(target)
      Object.assign(target, { c, shooter, on, legs: undefined })
      this.install(target)
      return target
    }
    const h = this.make(c, shooter, { key: 'cible', name: 'cible', target: true, on })
    h.fixed = true
    this.list.unshift(h)
    return h
  }

  /** One of the map's people. No tendrils take hold of him, and he has no damage model until he needs one. */
  adopt(npc: T.MapNpc, { guard = false } = {}): Human {
    const { id, name, role } = npc.o
    const lazy = new LazyShooter(() => this.arm(h))
    this.n++
    const h: Human = this.make(npc.c, lazy as unknown as ShootMode, {
      key: `pnj:${id}`,
      name: name || role || `PNJ #${this.n}`,
      on: () => !npc.gone,
      veins: false,
    })
    this.list.push(Object.assign(h, { npc, guard }))
    return h
  }

  /** His real damage model, built now if need be. */
  arm(h: Human): ShootMode {
    const lazy = asLazy(h.shooter)
    if (!lazy) return h.shooter
    const real = lazy.next ?? this.shooterFor(h.c)
    real.sync()
    h.shooter = real
    return real
  }

  /** A slice in each frame for somebody who may be hurt soon: built all at once, his insides would halt the game. */
  private prepareNext(): void {
    const { inSights, list } = this
    this.inSights = null
    const next =
      inSights && isUnprepared(inSights)
        ? inSights
        : list.find(h => isUnprepared(h) && this.alive(h) && this.isInDanger(h))
    // Built, but not put in place: whoever has a real one counts as wounded, and leaves his work.
    const lazy = next && asLazy(next.shooter)
    if (lazy) (lazy.next ??= this.shooterFor(next.c)).syncStep()
  }

  private isInDanger({ c }: Human): boolean {
    const here = c.root.position
    return this.horde.list.some(
      m => onOneLevel(m.c.root.position, here) && groundDistance(m.c.root.position, here) < IN_DANGER,
    )
  }

  /** One slice of building it; true once it is in place. */
  prepare(h: Human): boolean {
    const lazy = asLazy(h.shooter)
    if (!lazy) return true
    lazy.next ??= this.shooterFor(h.c)
    if (lazy.next.syncStep()) return false
    h.shooter = lazy.next
    return true
  }

  /** He is a civilian no more; his body stays, for whoever takes it over. */
  release(h: Human): void {
    h.infest.dispose()
    const at = this.list.indexOf(h)
    if (at >= 0) this.list.splice(at, 1)
  }

  remove(h: Human): void {
    this.release(h)
    h.c.root.removeFromParent()
    h.shooter.dispose()
    h.c.dispose()
    if (h.npc) h.npc.gone = true
  }

  /** All but the target. */
  clear(): void {
    for (const h of this.list.filter(h => !h.target)) this.remove(h)
    this.n = 0
  }

  private make(c: Character, shooter: ShootMode, identity: Identity): Human {
    const { key, name, target = false, on = () => true, veins = true } = identity
    const h: Human = {
      key,
      name,
      target,
      on,
      c,
      shooter,
      infest: new Infestation({ scene: this.vp.stage, horde: this.horde }),
      known: new Map(),
      run: between(...CIVILIAN_SPEEDS.run),
      animT: between(0, 20),
      // Not everybody looks in the same frame.
      seeT: between(0, 0.1),
      blindT: 0,
      ...newCivilianMind(),
    }
    if (veins) this.install(h)
    return h
  }

  private install(h: Human): void {
    h.infest.install(h.c, { skip: bone => isLost(h, bone) })
  }

  private shooterFor(c: Character): ShootMode {
    const shooter = new this.ShootModeClass(this.vp, () => c)
    shooter.surfaces = this.surfaces
    return shooter
  }

  /** The last one tried when none is free. */
  private freeSpot(): Vector3 {
    const { min, max, tries } = CIVILIAN_SPAWN_RING
    const centre = this.dada()?.root.position ?? new Vector3()
    const spot = new Vector3()
    for (let i = 0; i < tries; i++) {
      spot.setFromCylindricalCoords(between(min, max), Math.random() * TAU, 0).add(centre)
      if (this.isFree(spot)) break
    }
    this.collide?.(spot, 0.3)
    return spot
  }

  private isFree(spot: Vector3): boolean {
    const { gap, monster } = CIVILIAN_SPAWN_RING
    const wall = this.wall()
    const near = (body: T.Body, metres: number) => groundDistance(this.horde.at(body, _here), spot) < metres
    if (!this.collide && spot.length() > this.floorR - 1.5) return false
    if (this.list.some(h => h.on() && near(h, gap)) || this.horde.list.some(m => near(m, monster)))
      return false
    return !wall || !segmentCrossesBox(wall, spot, spot, 0.8)
  }
}

/** Friends can't be wounded. */
function isUnprepared({ shooter, ami }: Human): boolean {
  return isLazy(shooter) && !ami
}

/** Visible all the way up to a scene. */
function isShown(object: Object3D): boolean {
  return object.visible && (object.parent ? isShown(object.parent) : 'isScene' in object)
}
