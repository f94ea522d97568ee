// How a body answers to what hits it: it sways and its feet stay, its limbs swing, it falls, turns over, crawls,
// rises, or lies dead. Its owner poses the bones first; the reactor leaves the frame's final pose in them.
import { Plane, Vector3 } from 'three'
import type { Character, Side } from '../../characters/types'
import { clamp } from '../../shared/maths'
import { edgesBelow } from '../../world/indoors/flights'
import { hasObstacles, type Obstacle, wallBetween } from '../blood/obstacles'
import { BodyShapes } from '../ragdoll/body-shapes'
import { clampEuler, jointLimits, TRUNK_LIMITS } from '../ragdoll/joints'
import { measureBody, Ragdoll } from '../ragdoll/ragdoll'
import { UnevenGround } from '../ragdoll/ragdoll-ground'
import { flightUnder, isWayOnto, sidesOf } from '../ragdoll/ragdoll-stairs'
import { type SidesFinder, type WallFinder, Walls } from '../ragdoll/ragdoll-walls'
import type * as T from '../types'
import { BodyPose } from './body-pose'
import {
  type Chain,
  type ChainGeometry,
  chainGeometry,
  LIMB_CHAINS,
  LIMB_KEYS,
  MODES,
  newChain,
  renderChain,
  SETTLE_START,
  SETTLED,
  stepChain,
} from './chains'
import { Crawler } from './crawl'
import { Rise, riseProgress } from './rise'
import { classifyBone, Sway } from './sway'
import { TurnOver } from './turn-over'

const LONGEST_STEP = 0.05
const FALL_TO_TURN = 1.6
const RISE_DURATION = 2.6

const AHEAD = new Vector3(0, 0, 1)
const _a = new Vector3()
const _b = new Vector3()

/**
 * A state machine that its owner drives once a frame: from `up` a blow can lead through `fall` and
 * `turn` to `crawl`, or to `dead`, and `rise` leads back to `up`. hit(), kill() and fall() only
 * note what is due, since the owner poses the bones afresh before update(), which then acts on it.
 */
export class HitReactor extends BodyPose implements T.HitReactor {
  state: T.ReactorState = 'up'
  readonly sway = new Sway(this)
  chains: Partial<Record<T.LimbKey, Chain>> = {}
  readonly chainGeo: Partial<Record<T.LimbKey, ChainGeometry>> = {}
  queue: T.QueuedHit[] = []
  lastHit: T.HitReactor['lastHit'] = null
  /**
   * For each useless limb, the index of its first limp bone, counted from the body outwards. A
   * limb that works has no entry, which is what `arms` goes by.
   */
  perm: Partial<Record<T.LimbKey, number>> = {}
  corpse: Ragdoll | null = null
  killQ: T.HitReactor['killQ'] = null
  cuts: T.RagdollCut[] = []
  readonly crawl: Crawler
  recul: T.StaggerDriver | null = null
  vigor = 1
  readonly shapes: BodyShapes
  /** Height of the world's ground under a point; without it a corpse lies on the plane that its root stands on. */
  groundAt: ((x: number, z: number, near: number) => number) | null = null

  private turn: TurnOver | null = null
  private rising: Rise | null = null

  constructor(c: Character) {
    super(c)
    for (const key of LIMB_KEYS) {
      const geo = chainGeometry(c, this.list, this.idx, key)
      if (geo) this.chainGeo[key] = geo
    }
    this.crawl = new Crawler(c)
    this.shapes = new BodyShapes(c)
    measureBody(c)
  }

  get dead(): boolean {
    return this.state === 'dead' || Boolean(this.killQ?.dead)
  }
  get down(): boolean {
    return !this.dead && (this.state !== 'up' || this.killQ !== null)
  }
  get arms(): Record<Side, boolean> {
    return { L: this.perm['arm.L'] === undefined, R: this.perm['arm.R'] === undefined }
  }
  get active(): boolean {
    return this.sway.active || LIMB_KEYS.some(key => this.chains[key])
  }
  get busy(): boolean {
    return this.recul?.busy ?? false
  }
  get riseK(): T.HitReactor['riseK'] {
    return riseProgress(this.rising?.x ?? 1)
  }

  hit({ bone, point, dir, strength = 1, bullet = false }: Parameters<T.HitReactor['hit']>[0]): void {
    this.queue.push({ bone, point: point.clone(), dir: dir.clone().normalize(), strength, bullet })
  }

  kill({ point, dir, strength = 1, head = 1, soft = false }: Parameters<T.HitReactor['kill']>[0] = {}): void {
    if (this.dead) return
    // Keeps the pose now on show before the owner writes the next clip, so that update() can bring
    // it back as long as the fall is put off. A fall that is due gets replaced, since only death
    // blocks this call.
    this.keepPose()
    this.killQ = { point, dir, strength, head, soft, dead: true }
  }

  fall({ point, dir, strength = 1 }: T.HitRecord = {}): void {
    if (this.killQ || (this.state !== 'up' && this.state !== 'rise')) return
    this.keepPose()
    this.killQ = { point, dir, strength: strength / 2, dead: false }
  }

  /** The body dies of its wounds. */
  expire(): void {
    if (this.dead) return
    // A body that is falling keeps its ragdoll and goes on from where it is. Otherwise a death is
    // queued, and unless the body still stands it is a soft one, without a push.
    if (this.state === 'fall' && this.corpse && !this.killQ) this.state = 'dead'
    else this.kill({ strength: 0.3, head: 0, soft: this.state !== 'up' })
  }

  setLimp(bone: string, on = true): boolean {
    const kind = classifyBone(bone)
    if (typeof kind === 'string' || !this.chainGeo[kind.chain]) return false
    const { chain: key, j } = kind
    if (on) {
      this.perm[key] = Math.min(this.perm[key] ?? j, j)
      return true
    }
    delete this.perm[key]
    const chain = this.chains[key]
    if (chain) {
      // The chain stays, with its timer set to the start of settling, and runChains() drops it
      // once it has settled. Deleting it here would make the limb jump to the clip's pose.
      chain.t = SETTLE_START
      chain.modes = ['limp', 'limp', 'limp']
    }
    return true
  }

  /** From which bone a limb hangs useless; the legs of a crawling body always do. */
  permOf(key: T.LimbKey): number | undefined {
    return this.perm[key] ?? (this.state === 'crawl' && LIMB_CHAINS[key].leg ? 0 : undefined)
  }

  /** The body lost what lies below a cut. */
  sever({ bone, C, F, r, sub, bi }: T.CutPlane): void {
    this.cuts.push({ bone, C, F, r: Math.max(0.01, 0.8 * r) })
    // The cut bone keeps its upper part and so stays out of the ghosts. A ragdoll takes its cuts
    // when it is built, so one that exists is built anew from the shown pose.
    for (const i of sub) if (i !== bi) this.ghost.add(i)
    if (this.corpse) this.makeCorpse()
  }

  /** A graft put it back. */
  mend({ C, sub }: T.CutPlane): void {
    // A cut is known by the very object `C`, not by its numbers, so the caller must pass a plane
    // that holds the same one.
    const left = this.cuts.filter(cut => cut.C !== C)
    const found = left.length < this.cuts.length
    this.cuts = left
    for (const i of sub) this.ghost.delete(i)
    if (!this.corpse || !found) return
    // The parts that come back hung on no joint while they were off, so their kept rotations may
    // be beyond what a joint allows. Both kept poses are brought within the limits before the new
    // ragdoll is made from them.
    for (const i of sub) {
      const { name } = this.list[i]
      const limits = name === 'head' ? TRUNK_LIMITS.head : jointLimits(name)
      if (limits) for (const shown of [this.qs, this.qsp]) clampEuler(shown[i], limits)
    }
    this.makeCorpse()
  }

  unmend(cut: T.CutPlane): void {
    if (!this.cuts.some(({ C }) => C === cut.C)) this.sever(cut)
  }

  /**
   * Stands a body that is down up over `T` seconds. Who moves and turns the character's root under it passes the
   * same `shift` and `turn`, so that it rises from where it lies.
   */
  rise({ T = RISE_DURATION, turn = 0, shift = null }: Parameters<T.HitReactor['rise']>[0] = {}): void {
    if (!this.shownN) this.saveShown(0)
    const ground = this.groundAt && new UnevenGround((x, y, z, from) => this.heightAt(_a.set(x, y, z), from))
    // Must be read before settle(), which lets go of the corpse.
    const level = this.corpse === null
    this.settle()
    this.rising = new Rise(this, { T, turn, shift, ground, level })
    this.state = 'rise'
  }

  shift(dx: number, dz: number): void {
    // Everything remembered in the root's frame moves by the opposite of the root's step, so that
    // nothing stirs in the world. Positions and their earlier values go together, or the
    // difference between them would pass for speed. Of the bones only the hips need it, as the
    // others hang from them.
    const by = _a.set(dx, 0, dz)
    const { hips } = this.idx
    this.crawl.shift(by)
    for (const key of LIMB_KEYS) {
      const chain = this.chains[key]
      if (!chain) continue
      for (let i = 0; i < chain.x.length; i++) {
        chain.x[i].sub(by)
        chain.xp[i].sub(by)
        chain.tgt[i].sub(by)
        chain.tgtPrev[i].sub(by)
      }
      chain.pinPrev.sub(by)
    }
    for (let i = 0; i < this.P.length; i++) {
      this.P[i].sub(by)
      this.PA[i].sub(by)
      this.PAprev[i].sub(by)
    }
    this.ps[hips].sub(by)
    this.psp[hips].sub(by)
    this.pa[hips].sub(by)
    this.list[hips].position.sub(by)
  }

  revive(): void {
    this.recul?.stop()
    this.perm = {}
    this.cuts = []
    this.ghost.clear()
    this.settle()
    this.state = 'up'
  }

  /** While it `holds`, a fall that is due waits, and the body stands as it stood. */
  update(step: number, holds = false): void {
    const dt = clamp(step, 0, LONGEST_STEP)
    // The order matters: a fall that may start becomes a ragdoll first, and the switch below then
    // runs its first step in the same frame. A `killQ` that is still there afterwards is being
    // held up.
    if (this.killQ && !holds) this.startCorpse()
    if (this.killQ && this.state === 'up') this.restorePose()
    else this.recul?.step(this, dt)
    switch (this.state) {
      case 'dead':
      case 'fall':
        this.updateDead(dt)
        break
      case 'turn':
        this.turnPose(dt)
        break
      case 'rise':
        // Blows on a rising body are dropped. Those that come during `turn` stay in the queue
        // until the crawl begins and react() takes them.
        this.queue.length = 0
        this.risePose(dt)
        break
      default:
        this.react(dt)
    }
    this.endFrame(dt)
  }

  debug(): object {
    const rounded = (v: Vector3, n = 3) => v.toArray().map(x => Number(x.toFixed(n)))
    const { trunk, push, trunkT } = this.sway
    const { pos, yaw, speed, rest } = this.crawl
    const chains = LIMB_KEYS.flatMap(key => {
      const chain = this.chains[key]
      return chain ? [[key, { t: Number(chain.t.toFixed(3)), modes: chain.modes }]] : []
    })
    const limp = LIMB_KEYS.flatMap(key => {
      const first = this.perm[key]
      return first === undefined ? [] : [[key, LIMB_CHAINS[key].bones[first]]]
    })
    return {
      active: this.active,
      trunkT,
      lastHit: this.lastHit,
      trunk: Object.fromEntries(Object.entries(trunk).map(([name, { th }]) => [name, rounded(th)])),
      push: rounded(push.th),
      chains: Object.fromEntries(chains),
      limp: Object.fromEntries(limp),
      dead: this.dead,
      down: this.down,
      state: this.state,
      vigor: Number(this.vigor.toFixed(2)),
      corpse: this.corpse?.debug() ?? null,
      crawl:
        this.state === 'crawl'
          ? {
              pos: rounded(pos),
              yaw: Number(yaw.toFixed(3)),
              speed: Number(speed.toFixed(3)),
              rest: Number(rest.toFixed(2)),
            }
          : null,
      cuts: this.cuts.map(({ bone }) => bone),
    }
  }

  // -------------------------------------------------------------------------------- standing, crawling

  private react(dt: number): void {
    this.crawl.vigor = this.vigor
    // The crawl writes its pose before capture() is called, so that sway and limbs start from the
    // crawling pose as they otherwise do from the owner's clip.
    if (this.state === 'crawl') this.crawl.pose(this.c.bones, dt, this.arms)
    this.capture()
    for (const hit of this.queue) this.applyHit(hit)
    this.queue.length = 0
    for (const key of LIMB_KEYS) {
      const geo = this.chainGeo[key]
      if (!geo || this.chains[key] || this.permOf(key) === undefined) continue
      this.chains[key] = newChain(geo)
      this.chains[key].t = SETTLED
    }
    if (this.active) {
      const { sway, chains } = this
      if (dt > 0) sway.stepTrunk(dt)
      sway.applyTrunk(this.state === 'crawl')
      if (this.state === 'up' && sway.active) {
        // A swaying trunk would drag the feet along, so each leg is bent to keep its foot in
        // place, unless the leg itself hangs in a chain.
        if (!chains['leg.L']) sway.legIK('L')
        if (!chains['leg.R']) sway.legIK('R')
      }
      this.runChains(dt)
    }
    for (let i = 0; i < this.PA.length; i++) this.PAprev[i].copy(this.PA[i])
    if (dt > 0) this.lastStep = dt
    this.hasPrev = true
  }

  private applyHit(hit: T.QueuedHit): void {
    const { bone, point, dir } = hit
    const kind = classifyBone(bone)
    const limb = typeof kind === 'string' ? null : kind
    this.lastHit = { bone, region: limb ? `${limb.chain}#${limb.j}` : String(kind), point, dir }
    this.sway.applyHit(kind, hit)
    this.swingLimbs(limb, hit)
  }

  private swingLimbs(
    struck: { chain: T.LimbKey; j: number } | null,
    { point, dir, strength }: Required<T.HitRecord>,
  ): void {
    for (const key of new Set<T.LimbKey>(['arm.L', 'arm.R', ...(struck ? [struck.chain] : [])])) {
      const geo = this.chainGeo[key]
      if (!geo) continue
      const isHit = key === struck?.chain
      const wanted: Chain['modes'] = !isHit
        ? ['loose', 'loose', 'loose']
        : struck.j === 0
          ? ['limp', 'limp', 'limp']
          : ['semi', 'limp', 'limp']
      // Read before a chain is made below, to tell one that was swinging already from a new one. A
      // young chain of an arm that wasn't struck is left alone; a struck one takes the weaker of
      // old and new for each bone; one that is settling starts over with the wanted modes.
      const present = this.chains[key]
      const chain = (this.chains[key] ??= newChain(geo))
      const young = present && present.t < SETTLE_START
      if (!young || isHit) {
        chain.modes = young ? wanted.map((mode, k) => weaker(mode, chain.modes[k])) : wanted
        chain.t = 0
      }
      if (isHit) chain.impulses.push({ j: struck.j, point, dir, speed: geo.def.speed * strength })
    }
  }

  private runChains(dt: number): void {
    for (const key of LIMB_KEYS) {
      const chain = this.chains[key]
      if (!chain) continue
      if (dt > 0) stepChain(this, chain, dt)
      renderChain(this, chain)
      if (chain.t >= SETTLED && this.permOf(key) === undefined) delete this.chains[key]
    }
  }

  // ------------------------------------------------------------------------------------ down and up

  private startCorpse(): void {
    const { dir, strength, head = 1, dead, soft } = this.killQ!
    this.killQ = null
    // A body that dies while it falls goes on with the ragdoll it has. A `soft` death only wakes
    // it, without a push, and a mere fall passes on 0 for `head`.
    const corpse = this.corpse ?? this.makeCorpse()
    if (soft) corpse.wake()
    else corpse.kill({ dir, strength, head: dead ? head : 0 })
    this.queue.length = 0
    this.chains = {}
    this.turn = this.rising = null
    this.state = dead ? 'dead' : 'fall'
  }

  private makeCorpse(): Ragdoll {
    const corpse = new Ragdoll(this.c, this.shownPose(), jointLimits, this.shapes, { cuts: this.cuts })
    if (this.groundAt) {
      const { mesh } = this.c
      // The ragdoll lives in the mesh's frame and the ground in the world's: the point goes out,
      // gets its height there and comes back, so the root may stand anywhere and be turned.
      corpse.ground = new UnevenGround((x, y, z, from) => {
        const at = _a.set(x, y, z).applyMatrix4(mesh.matrixWorld)
        at.y = this.heightAt(at, _b.copy(from).applyMatrix4(mesh.matrixWorld))
        return mesh.worldToLocal(at).y
      })
    }
    if (hasObstacles()) corpse.walls = new Walls(this.wallBefore, this.sidesOfStairs, corpse)
    this.corpse = corpse
    return corpse
  }

  /**
   * The ground at a point, for the part of the body that is at `from`. Who lies on a staircase has its steps round him:
   * what is beside them is a storey lower, or higher.
   */
  private heightAt(at: Vector3, from: Vector3): number {
    const flight = flightUnder(from)
    return flight ? edgesBelow(flight, at) : this.groundAt!(at.x, at.z, at.y)
  }

  private readonly sidesOfStairs: SidesFinder = at => {
    const flight = flightUnder(_a.copy(at).applyMatrix4(this.c.mesh.matrixWorld))
    return flight && sidesOf(flight).map(side => this.planeOf(side))
  }

  private readonly wallBefore: WallFinder = (from, to) => {
    const { matrixWorld } = this.c.mesh
    const wall = wallBetween(_a.copy(from).applyMatrix4(matrixWorld), _b.copy(to).applyMatrix4(matrixWorld))
    // `_a` still holds the start in the world's frame here. planeOf() overwrites it, so the test
    // has to come first.
    return wall && !isWayOnto(wall, _a) ? this.planeOf(wall) : null
  }

  /** In the mesh's frame. */
  private planeOf({ point, normal }: Pick<Obstacle, 'point' | 'normal'>): Plane {
    const { mesh } = this.c
    // Takes two points across instead of the direction, because worldToLocal() would add the
    // mesh's own offset to a bare normal. The difference of the two drops that offset again, and
    // normalizing undoes a scale.
    const before = mesh.worldToLocal(_b.copy(point).add(normal))
    const at = mesh.worldToLocal(_a.copy(point))
    return new Plane().setFromNormalAndCoplanarPoint(before.sub(at).normalize(), at)
  }

  private updateDead(dt: number): void {
    const corpse = this.corpse!
    for (const hit of this.queue) corpse.kick(hit)
    this.queue.length = 0
    corpse.update(dt)
    corpse.apply(this.list)
    // A body that won't come to rest is turned after 1.6 s anyway; one without strength stays in
    // its ragdoll.
    if (this.state === 'fall' && this.vigor > 0 && (corpse.asleep || corpse.t > FALL_TO_TURN))
      this.startTurn(corpse)
  }

  /** Onto the belly, head where it lies now. */
  private startTurn({ key, x, root }: Ragdoll): void {
    // With no neck joint the heading is taken from the cut at the spine. If there is none either,
    // or the neck is right above the root, there is no direction to go by and the body heads for
    // +z.
    const neck = x[key.neck ?? key['cut:spine']]
    const heading = neck ? _a.subVectors(neck, root.c).setY(0) : _a.set(0, 0, 0)
    if (heading.length() < 1e-3) heading.copy(AHEAD)
    const hips = this.list[this.idx.hips].position
    this.crawl.start(hips, heading)
    this.turn = new TurnOver(this, Object.values(this.chainGeo))
    this.corpse = null
    this.state = 'turn'
  }

  private turnPose(dt: number): void {
    const turn = this.turn!
    this.crawl.vigor = this.vigor
    // A step of 0 writes the crawl's pose without moving its beat on, so the crawl is still at the
    // start of its first pull when the turn is done.
    this.crawl.pose(this.c.bones, 0, this.arms)
    turn.update(dt)
    if (!turn.done) return
    this.turn = null
    this.chains = {}
    this.hasPrev = false
    this.state = 'crawl'
  }

  private risePose(dt: number): void {
    const rising = this.rising!
    rising.update(dt)
    if (rising.x < 1) return
    this.rising = null
    this.hasPrev = false
    this.state = 'up'
  }

  /** Forgets every reaction that is under way. */
  private settle(): void {
    // Wounds are left alone: `perm`, `cuts` and `ghost` stay, so a body that rises still has its
    // limp limbs, while revive() clears them itself. Strength returns in full.
    this.corpse = null
    this.killQ = null
    this.turn = this.rising = null
    this.chains = {}
    this.queue.length = 0
    this.sway.forget()
    this.vigor = 1
  }
}

/**
 * The lower index in MODES is the weaker mode: of `semi` and `limp` it gives `limp`, so a new blow
 * can't stiffen a bone that hangs.
 */
const weaker = (a: Chain['modes'][number], b: Chain['modes'][number]) =>
  MODES[Math.min(MODES.indexOf(a), MODES.indexOf(b))]
