// All monsters of a page. The engine updates the horde once a frame and tells it of noises and hits; the game and
// the civilians bring it new monsters, and ask it for lines of sight and ways through the map.
import { type Intersection, type Object3D, Raycaster, Vector3 } from 'three'
import type { Character, CharacterBuild } from '../../characters/types'
import { TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import type { ShootMode } from '../../wounds/types'
import { Blows } from '../blows'
import type * as T from '../types'
import { BRAIN_LABELS, CHASE_LIMITS, MonsterBrain } from './brain'
import { MonsterGait } from './gait'
import { assembleMonster, buildMonster, type MonsterOptions } from './monster'
import { Reassembly } from './reassembly/reassembly'
import { randomSeed } from './recipe'
import { MonsterReserve } from './reserve'
import { groundDistance, keepOffWall, onOneLevel, pushFrom } from './senses'
import { stepMonster } from './step'
import { monsterStyle } from './style'

const MOST_ALIVE = 8
/** Metres from Dada, from anybody, from the floor's edge and from the wall; on a map the ring shrinks by this share. */
const SPAWN_RING = { min: 6, max: 12, gap: 1.5, edge: 1.5, wall: 0.8, tries: 80, shrink: 0.85 }
const MONSTER_SEPARATION = { monster: 0.7, dada: CHASE_LIMITS.stop }
const BODY_RADIUS = 0.35
/** Metres of a cell, seconds that an answer is good, and entries from which old ones are thrown out. */
const SIGHT_CACHE = { pas: 0.4, garde: 0.25, most: 400 }
const EYES_ABOVE_HEAD = 0.08

const _at = new Vector3()
const _waypoint = new Vector3()
const _hits: Intersection[] = []

const none = () => []
const cellOf = ({ x, y, z }: Vector3) =>
  `${Math.round(x / SIGHT_CACHE.pas)},${Math.round(y / SIGHT_CACHE.pas)},${Math.round(z / SIGHT_CACHE.pas)}`

export class Horde implements T.Horde {
  readonly vp: T.CreatureStage
  readonly ShootModeClass?: T.ShootModeClass
  floorR: number
  dada: () => Character | null
  dadaPos: () => Vector3 | null
  wall: () => T.Backstop | null
  surfaces: () => Object3D[]
  avoid: () => Vector3[]
  onAttack: (monster: T.MonsterRecord, prey: T.PreyEntry) => void
  onDown: (monster: T.MonsterRecord) => void
  donors: () => ShootMode[]
  prey: () => T.PreyEntry[]
  /** Both are set on a map; `collide` also puts the point on the ground. */
  world: T.HordeWorld | null = null
  collide: ((position: Vector3, radius: number) => void) | null = null

  readonly list: T.MonsterRecord[] = []
  readonly reasm: Reassembly = new Reassembly(this)
  readonly blows = new Blows()
  readonly reserve = new MonsterReserve(() => this.place)
  /** The last id given. */
  private n = 0
  private readonly vues = new Map<string, { clear: boolean; at: number }>()
  private readonly ray = new Raycaster()
  private readonly sheriff: T.PreyEntry = {
    key: 'dada',
    name: 'Dada',
    pos: new Vector3(),
    eye: new Vector3(),
  }
  private readonly offered: T.PreyEntry[] = []

  constructor(options: T.HordeOptions) {
    this.vp = options.vp
    this.ShootModeClass = options.ShootModeClass
    this.floorR = options.floorR ?? 30
    this.dada = options.dada
    this.dadaPos = options.dadaPos ?? (() => null)
    this.wall = options.wall ?? (() => null)
    this.surfaces = options.surfaces ?? none
    this.avoid = options.avoid ?? none
    this.onAttack = options.onAttack ?? (() => {})
    this.onDown = options.onDown ?? (() => {})
    this.donors = options.donors ?? none
    this.prey = options.prey ?? none
  }

  private get place(): MonsterOptions {
    return { vp: this.vp, scene: this.vp.stage, ShootModeClass: this.ShootModeClass }
  }

  // --------------------------------------------------------------------------------- coming and going

  prepare(recipe: T.Recipe, options?: T.PrepareOptions): Promise<CharacterBuild | null> {
    return this.reserve.prepare(recipe, options)
  }

  ready(recipe: T.Recipe): boolean {
    return this.reserve.ready(recipe)
  }

  /** Somewhere round Dada; null while the horde is full. */
  spawn(recipe: T.Recipe = randomSeed()): T.MonsterRecord | null {
    if (this.alive() >= MOST_ALIVE) return null
    const body = this.reserve.takeReady(recipe) ?? buildMonster(recipe, this.place)
    const { root } = body.c
    root.position.copy(this.spot())
    root.rotation.y = between(0, TAU)
    root.updateMatrixWorld(true)
    return this.enlist(body)
  }

  /** A dead human gets up as a monster, in his own body; null while the horde is full. */
  adopt(
    c: Character,
    shooter: ShootMode,
    { seed = randomSeed(), sprouts = [] }: { seed?: number; sprouts?: T.FibreSprout[] } = {},
  ): T.MonsterRecord | null {
    if (this.alive() >= MOST_ALIVE) return null
    c.root.userData.monster = true
    const recipe = { spec: c.spec, missing: [], sprouts, seed }
    const m = this.enlist(assembleMonster(c, shooter, recipe, { scene: this.vp.stage }))
    this.reasm.rise(m)
    return m
  }

  enlist(body: T.MonsterBody): T.MonsterRecord {
    const brain = new MonsterBrain(body.seed)
    const style = monsterStyle(body.seed)
    brain.pace = style.speed
    const mind = { id: ++this.n, brain, style, anim: new MonsterGait(body.c, style) }
    const record = { yawRate: 0, grabT: 0, grabCool: 0, state: brain.state, down: brain.down }
    const m: T.MonsterRecord = Object.defineProperties(Object.assign(body, mind, record), {
      state: { get: () => brain.state },
      down: { get: () => brain.down },
    })
    m.shooter.surfaces = this.surfaces
    this.reasm.add(m)
    this.list.push(m)
    return m
  }

  /** A free place on a ring round Dada, or the last one tried. */
  spot(): Vector3 {
    const centre = this.dada()?.root.position ?? new Vector3()
    const taken = [centre, ...this.avoid(), ...this.list.map(m => this.at(m))]
    const p = new Vector3()
    for (let i = 0; i < SPAWN_RING.tries; i++) {
      // A room may be smaller than the ring.
      const share = this.world ? 1 - (SPAWN_RING.shrink * i) / SPAWN_RING.tries : 1
      const far = share * between(SPAWN_RING.min, SPAWN_RING.max)
      p.setFromCylindricalCoords(far, between(0, TAU), 0).add(centre)
      if (taken.every(other => groundDistance(p, other) >= SPAWN_RING.gap) && this.isOpen(p, centre)) break
    }
    this.collide?.(p, BODY_RADIUS)
    return p
  }

  /** On a map, where no wall stands between it and Dada; on the range, on the floor and clear of the wall. */
  private isOpen(p: Vector3, dada: Vector3): boolean {
    const { world } = this
    if (world) return world.chemins?.libreEntre(dada, p, world.floorAt?.(dada.y) ?? '*') ?? true
    if (Math.hypot(p.setY(0).x, p.z) > this.floorR - SPAWN_RING.edge) return false
    const wall = this.wall()
    if (!wall) return true
    const { x, z } = wall.worldToLocal(_at.copy(p))
    return (
      Math.abs(x) >= wall.geometry.parameters.width / 2 + SPAWN_RING.wall || Math.abs(z) >= SPAWN_RING.wall
    )
  }

  retire(m: T.MonsterRecord): void {
    const i = this.list.indexOf(m)
    if (i < 0) return
    this.reasm.remove(m)
    this.list.splice(i, 1)
    m.dispose()
    m.shooter.dispose()
  }

  clear(): void {
    this.reserve.clear()
    this.reasm.clear()
    while (this.list.length) this.retire(this.list[0])
    this.n = 0
  }

  // --------------------------------------------------------------------------------------- reassembly

  /** While on, those that are down put themselves together and rise, and no loss of blood kills. */
  get immortal(): boolean {
    return this.reasm.on
  }
  set immortal(on: boolean) {
    this.reasm.setImmortal(on)
  }
  dismember(m?: T.MonsterRecord) {
    return this.reasm.dismember(m)
  }
  reassemble() {
    return this.reasm.reassemble()
  }
  rise(m?: T.MonsterRecord | null): boolean {
    return m ? this.reasm.rise(m) : false
  }

  /** The pieces that lie within reach and that no graft holds. */
  limbsNear(m: T.MonsterRecord, radius = 3): T.LooseLimb[] {
    const here = this.at(m, _at)
    const { position: feet } = m.c.root
    const owners = [...this.list, ...this.donors().map(shooter => ({ shooter }))]
    return owners.flatMap(owner =>
      owner.shooter.pieces.flatMap(piece => {
        const { position } = piece.bones[piece.cut.bi]!
        return piece.hold || groundDistance(here, position) > radius || !onOneLevel(feet, position)
          ? []
          : { piece, owner, pos: position.clone() }
      }),
    )
  }

  // ---------------------------------------------------------------------------------------- questions

  alive(): number {
    return this.list.filter(({ shooter }) => !shooter.reactor?.dead).length
  }

  downed(): T.MonsterRecord[] {
    return this.list.filter(({ state }) => state === 'down')
  }

  /** Its place on the plan: under the hips once it is down. */
  at({ c, shooter: { reactor } }: T.Body, out = new Vector3()): Vector3 {
    if (reactor && reactor.state !== 'up') c.bones.hips.getWorldPosition(out)
    else out.copy(c.root.position)
    return out.setY(0)
  }

  standing({ shooter: { reactor } }: T.Body): boolean {
    return Boolean(reactor && !reactor.dead && !reactor.down)
  }

  onOneLevel(a: Vector3, b: Vector3): boolean {
    return onOneLevel(a, b)
  }

  /** Whether `other` stands where `m` could walk into it. */
  inTheWay(m: T.MonsterRecord, other: T.MonsterRecord): boolean {
    return other !== m && this.standing(other) && this.onOneLevel(m.c.root.position, other.c.root.position)
  }

  blocked(from: Vector3, to: Vector3, wall?: T.Backstop | null): boolean {
    if (this.world?.vue && !this.vue(from, to)) return true
    if (!wall) return false
    const { ray } = this
    ray.far = from.distanceTo(to)
    ray.ray.origin.copy(from)
    ray.ray.lookAt(to)
    _hits.length = 0
    wall.raycast(ray, _hits)
    return _hits.length > 0
  }

  /** The map's line of sight; answers are shared for a moment among all who ask from about the same place. */
  vue(from: Vector3, to: Vector3): boolean {
    const { vues } = this
    const key = `${cellOf(from)}|${cellOf(to)}`
    const now = performance.now() / 1000
    const known = vues.get(key)
    if (known && now - known.at < SIGHT_CACHE.garde) return known.clear
    if (vues.size > SIGHT_CACHE.most)
      for (const [old, { at }] of vues) if (now - at > SIGHT_CACHE.garde) vues.delete(old)
    const clear = this.world?.vue?.(from, to) ?? true
    vues.set(key, { clear, at: now })
    return clear
  }

  /** The point to head for on the way to `to`; good until the next call. */
  toward(walker: { c: Character; nav?: T.NavAgent }, from: Vector3, to: Vector3, unstick = true): Vector3 {
    const grid = this.world?.chemins
    if (!grid) return to
    const { position } = walker.c.root
    const floor = this.world?.floorAt?.(position.y) ?? '*'
    walker.nav ??= {}
    const free = unstick ? grid.coince(walker.nav, from, floor) : null
    if (free) position.set(free.x, position.y, free.z)
    const next = grid.vers(walker.nav, free ? position : from, to, floor)
    return next === to ? to : _waypoint.set(next.x, to.y, next.z)
  }

  // ----------------------------------------------------------------------------------- what happens

  /** Tells how many heard it. */
  noise(source: Vector3, radius: number, kind = 'bruit'): number {
    let heard = 0
    for (const m of this.list) if (m.brain.hear(source, radius, this.at(m, _at), kind)) heard++
    return heard
  }

  hurt(shooter: ShootMode, source: Vector3): void {
    this.list.find(m => m.shooter === shooter)?.brain.hurt(source)
  }

  update(step: number, elapsed: number): void {
    this.reserve.avancer()
    this.blows.update(step)
    const dada = this.dada()
    if (dada && this.list.length) {
      const { sheriff, offered } = this
      sheriff.pos.copy(this.dadaPos() ?? dada.root.position)
      dada.bones.head.getWorldPosition(sheriff.eye).y += EYES_ABOVE_HEAD
      offered.length = 0
      offered.push(sheriff, ...this.prey())
      const wall = this.wall()
      for (const m of this.list) if (!m.fige) this.step(m, step, elapsed, sheriff.pos, offered, wall)
    }
    this.reasm.update(step, elapsed)
  }

  step(
    m: T.MonsterRecord,
    step: number,
    elapsed: number,
    dada: Vector3,
    prey: readonly T.PreyEntry[],
    wall: T.Backstop | null,
  ): void {
    stepMonster(this, m, step, elapsed, dada, prey, wall)
  }

  /** Brings the root back under a body that crawls away from it; nothing moves on the screen. */
  recentre({ c: { root }, shooter: { reactor } }: T.Body): void {
    if (!reactor) return
    const { x, z } = reactor.crawl.pos
    if (Math.hypot(x, z) < 1e-5) return
    reactor.shift(x, z)
    root.position.add(_at.set(x, 0, z).applyQuaternion(root.quaternion))
    root.updateMatrixWorld(true)
  }

  keepApart(m: T.MonsterRecord, dada: Vector3, wall: T.Backstop | null): void {
    const p = m.c.root.position
    if (this.onOneLevel(p, dada)) pushFrom(p, dada, MONSTER_SEPARATION.dada)
    for (const other of this.list)
      if (this.inTheWay(m, other)) pushFrom(p, other.c.root.position, MONSTER_SEPARATION.monster)
    for (const human of this.avoid()) if (onOneLevel(p, human)) pushFrom(p, human, MONSTER_SEPARATION.monster)
    if (wall) keepOffWall(p, wall)
    if (this.collide) this.collide(p, BODY_RADIUS)
    else p.clampLength(0, this.floorR - 1)
  }

  // -------------------------------------------------------------------------------------------- panel

  lines(focus: ShootMode | null = null): T.MonsterLine[] {
    return this.list.map(m => {
      const status = this.reasm.status(m)
      const { grafts, missing } = this.reasm.describe(m)
      const parts = [`#${m.id} ${status ?? stateText(m)}`]
      if (grafts.length) parts.push(grafts.join(', '))
      if (missing.length) parts.push(`sans ${missing.join(', ')}`)
      const state = !status ? m.state : m.shooter.reactor?.state === 'rise' ? 'rise' : 'reasm'
      return { id: m.id, text: parts.join(' · '), state, focus: m.shooter === focus }
    })
  }
}

function stateText({ state, down, prey }: T.MonsterRecord): string {
  const name = prey?.name ?? 'Dada'
  if (state === 'grab') return `agrippe ${name}`
  if (state === 'chase' || state === 'attack') return `${BRAIN_LABELS[state]} ${name}`
  if (state === 'down' && down?.dead) return 'à terre (mort)'
  return state === 'down' && down?.crawl ? `rampe vers ${name}` : BRAIN_LABELS[state]
}
