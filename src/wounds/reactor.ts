// How a body answers to what hits it: it sways and its feet stay, its limbs swing, it falls, turns over, crawls,
// rises, or lies dead. Its owner poses the bones first; the reactor leaves the frame's final pose in them.
import { type Bone, Quaternion, Vector3 } from 'three'
import type { Character, Side } from '../characters/types'
import { clamp, saturate } from '../shared/maths'
import { BodyShapes } from './body-shapes'
import {
  type Chain,
  type ChainGeometry,
  chainGeometry,
  LIMB_CHAINS,
  LIMB_KEYS,
  MODES,
  newChain,
  renderChain,
  SETTLE_SPAN,
  SETTLE_START,
  SETTLED,
  stepChain,
} from './chains'
import { Crawler } from './crawl'
import { clampEuler, jointLimits, TRUNK_LIMITS } from './joints'
import { ease } from './measures'
import { measureJoints, Ragdoll } from './ragdoll'
import type * as T from './types'

const SUBSTEP = 1 / 240
/**
 * Longest frame, in seconds, that update lets through. After a longer pause the reactions run late
 * rather than in one great leap.
 */
const LONGEST_STEP = 0.05
/** Seconds after the last hit: the trunk's sway fades from the first to the second, and is over. */
const [FADE_START, TRUNK_ACTIVE] = [1.3, 1.8]
/**
 * Seconds after which a falling body starts to turn over even if its ragdoll has not come to rest.
 */
const FALL_TO_TURN = 1.6
const TURN_DURATION = 1.2
const RISE_DURATION = 2.6

/**
 * The hit's strength and the struck part's shares multiply these. The first three apply to a lever
 * arm crossed with a direction and end as rad/s; `push` and `drop` end as m/s of the hips' shift.
 */
const GAIN = { spine: 15, hips: 6, head: 24, vertical: 1.3, push: 0.45, drop: 0.3 }

interface Spring {
  /** Natural frequency in rad/s, damping ratio, and how far it goes each way. */
  w0: number
  zeta: number
  x: readonly [number, number]
  y: readonly [number, number]
  z: readonly [number, number]
}
const HEAD_RANGES = { x: [-0.7, 0.6], y: [-0.8, 0.8], z: [-0.5, 0.5] } as const
/**
 * `push` is a shift of the hips in metres, the others are rotations in radians. The limits are
 * enforced in stepSpring, so applyTrunk can use the values as they are.
 */
const TRUNK_SPRINGS = {
  hips: { w0: 9, zeta: 0.55, x: [-0.15, 0.15], y: [-0.3, 0.3], z: [-0.1, 0.1] },
  spine: { w0: 8, zeta: 0.42, x: [-0.45, 0.4], y: [-0.5, 0.5], z: [-0.35, 0.35] },
  head: { w0: 11, zeta: 0.4, ...HEAD_RANGES },
  push: { w0: 7, zeta: 0.7, x: [-0.08, 0.08], y: [-0.07, 0.01], z: [-0.08, 0.08] },
} satisfies Record<string, Spring>
/** Right after a hit the head swings freely. */
const LOOSE_HEAD = { w0: 3.5, zeta: 0.22 }

/** Metres that a rising body keeps between these bones and the ground. */
const RISE_CLEARANCE: [bone: string, radius: number][] = [
  ['hips', 0.09],
  ['spine', 0.1],
  ['head', 0.06],
  ...(['L', 'R'] as const).flatMap((side): [string, number][] => [
    [`shin.${side}`, 0.05],
    [`foot.${side}`, 0.04],
    [`forearm.${side}`, 0.04],
    [`hand.${side}`, 0.03],
  ]),
]
const TIP_CLEARANCE = 0.015

type TrunkBone = 'hips' | 'spine' | 'head'
type BoneClass = TrunkBone | { chain: T.LimbKey; j: number }

/**
 * One spring per axis: `th` is how far it is displaced, `om` how fast that changes. stillTrunk
 * must zero both, or leftover speed would start a sway without a hit.
 */
interface SpringState {
  def: Spring
  th: Vector3
  om: Vector3
}
const spring = (def: Spring): SpringState => ({ def, th: new Vector3(), om: new Vector3() })

const SIDES: readonly Side[] = ['L', 'R']
const IDENTITY = new Quaternion()
const AHEAD = new Vector3(0, 0, 1)
const UP = new Vector3(0, 1, 0)
/**
 * Scratch objects shared by the whole module, so a value in one survives only until the next
 * method that writes to it. legIK holds `_a` and `_b` while it calls point; clearance overwrites
 * both.
 */
const _a = new Vector3()
const _b = new Vector3()
const _c = new Vector3()
const _kick = new Vector3()
const _q = new Quaternion()
const _r = new Quaternion()

/**
 * Sorts a bone into the trunk part or limb joint that reacts for it. `j` is the bone's place in
 * its chain, counted from 0 at the trunk's end. Unknown names count as spine, so a hit is never
 * lost.
 */
export function classifyBone(name: string): BoneClass {
  if (name === 'root' || name === 'hips') return 'hips'
  if (name === 'head' || name.startsWith('hair') || name.startsWith('lock')) return 'head'
  const bone = name.replace('fingers', 'hand')
  for (const chain of LIMB_KEYS) {
    const j = LIMB_CHAINS[chain].bones.indexOf(bone)
    if (j >= 0) return { chain, j }
  }
  return 'spine'
}

/**
 * A state machine stepped once a frame by update. A pending `killQ` leads to `fall` or `dead`;
 * `fall` leads to `turn` and then `crawl` while `vigor` is above 0; rise leads from where the body
 * lies through `rise` to `up`. In `up` and `crawl` the animated pose is bent by springs and limb
 * chains, in `fall` and `dead` a ragdoll writes the bones, and in `turn` and `rise` a stored pose
 * is blended into the animated one.
 */
export class HitReactor implements T.HitReactor {
  state: T.ReactorState = 'up'
  readonly list: Bone[]
  readonly idx: Record<string, number> = {}
  readonly parent: number[]
  /** The animated pose: local, and in the mesh's frame, now and in the last frame. */
  qa: Quaternion[]
  pa: Vector3[]
  QA: Quaternion[]
  PA: Vector3[]
  PAprev: Vector3[]
  /**
   * False whenever `PAprev` does not hold the frame just before, as after a turn or a rise. Speeds
   * taken from the difference would then be wrong.
   */
  hasPrev = false
  lastStep = 1 / 60
  /** After the trunk's reaction. */
  P: Vector3[]
  Q: Quaternion[]
  readonly trunk = {
    hips: spring(TRUNK_SPRINGS.hips),
    spine: spring(TRUNK_SPRINGS.spine),
    head: spring(TRUNK_SPRINGS.head),
  }
  readonly push = spring(TRUNK_SPRINGS.push)
  trunkT = Infinity
  headT = Infinity
  /**
   * Holds a limb only while it swings or hangs; a limb without an entry follows the animation.
   * `chainGeo` has no entry for a limb that the character lacks, and such a limb is skipped
   * throughout.
   */
  chains: Partial<Record<T.LimbKey, Chain>> = {}
  readonly chainGeo: Partial<Record<T.LimbKey, ChainGeometry>> = {}
  queue: T.QueuedHit[] = []
  lastHit: T.HitReactor['lastHit'] = null
  /**
   * For a limb that hangs useless, the place in its chain of the first limp bone. 0 means the
   * whole limb, a higher number only its outer part.
   */
  perm: Partial<Record<T.LimbKey, number>> = {}
  corpse: Ragdoll | null = null
  /**
   * A death or fall that waits for the next update, where startCorpse uses it up. The getters
   * `dead` and `down` already count it, so callers see the change at once.
   */
  killQ: T.HitReactor['killQ'] = null
  cuts: T.RagdollCut[] = []
  /**
   * Indices of bones beyond a cut. endFrame resets their rotation each frame, and clearance
   * ignores them, so that a lost foot does not hold the body up.
   */
  ghost = new Set<number>()
  readonly crawl: Crawler
  recul: T.StaggerDriver | null = null
  vigor = 1
  readonly shapes: BodyShapes
  /**
   * The last shown local pose, `qs` and `ps`, and the one before it, `qsp` and `psp`. A ragdoll
   * needs both to start with the body's motion, and a rise starts from the newer.
   */
  qs: Quaternion[]
  ps: Vector3[]
  qsp: Quaternion[]
  psp: Vector3[]
  shownDt = 1 / 60
  shownN = 0
  /** Height of the world's ground under a point; without it a corpse lies on the plane that its root stands on. */
  groundAt: ((x: number, z: number, near: number) => number) | null = null

  /** The bones' own local places and rotations. */
  private readonly places: Vector3[]
  private readonly turns: Quaternion[]
  private readonly riseQ: Quaternion[]
  private readonly riseP = new Vector3()
  private readonly riseWeight: number[]
  private riseT = 0
  private riseDur = RISE_DURATION
  private turn: { t: number; q: Quaternion[]; p: Vector3 } | null = null

  constructor(readonly c: Character) {
    this.list = c.skeleton.bones
    this.list.forEach((bone, i) => {
      this.idx[bone.name] = i
    })
    // A bone whose parent is not in the list gets -1, which fk treats as a root.
    this.parent = this.list.map(bone => this.list.indexOf(bone.parent as Bone))
    // These are the bones' own objects, not copies, so fkBones reads whatever the bones hold at
    // that moment. Replacing an entry by a clone would freeze it.
    this.places = this.list.map(bone => bone.position)
    this.turns = this.list.map(bone => bone.quaternion)
    const rotations = () => this.list.map(() => new Quaternion())
    const points = () => this.list.map(() => new Vector3())
    ;[this.qa, this.QA, this.Q, this.qs, this.qsp, this.riseQ] = Array.from({ length: 6 }, rotations)
    ;[this.pa, this.PA, this.PAprev, this.P, this.ps, this.psp] = Array.from({ length: 6 }, points)
    // Factors on the unfolding share `w` in risePose, where the product is capped at 1. An arm at
    // 1.8 has reached its animated rotation when `w` is about 0.56, a leg at 1.3 when it is about
    // 0.77.
    this.riseWeight = this.list.map(({ name }) =>
      /^(upperarm|forearm|hand|fingers)/.test(name) ? 1.8 : /^(thigh|shin|foot)/.test(name) ? 1.3 : 1,
    )
    for (const key of LIMB_KEYS) {
      const geo = chainGeometry(c, this.list, this.idx, key)
      if (geo) this.chainGeo[key] = geo
    }
    this.crawl = new Crawler(c)
    this.shapes = new BodyShapes(c)
    measureJoints(c)
  }

  get dead(): boolean {
    return this.state === 'dead' || Boolean(this.killQ?.dead)
  }
  get down(): boolean {
    return !this.dead && (this.state !== 'up' || this.killQ !== null)
  }
  /**
   * An arm counts as usable only with no limp joint at all; a limp hand is enough to rule it out
   * for crawling.
   */
  get arms(): Record<Side, boolean> {
    return { L: this.perm['arm.L'] === undefined, R: this.perm['arm.R'] === undefined }
  }
  get active(): boolean {
    return this.trunkT < TRUNK_ACTIVE || LIMB_KEYS.some(key => this.chains[key])
  }
  /** How far a rise has got, and its two eased parts: unfolding, then leaving the ground. */
  get riseK(): { x: number; w: number; u: number } {
    const x = this.state === 'rise' ? Math.min(1, this.riseT / this.riseDur) : 1
    // The two parts overlap. Of a rise of 2.6 s, `w` runs from 0.02 to 0.52 of it, about 0.05 s to
    // 1.35 s, and `u` from 0.42 to the end, so the body starts to leave the ground just before it
    // has unfolded.
    return { x, w: riseEase((x - 0.02) / 0.5, 4.5), u: riseEase((x - 0.42) / 0.58, 3.5) }
  }

  hit({ bone, point, dir, strength = 1, bullet = false }: Parameters<T.HitReactor['hit']>[0]): void {
    // The vectors are cloned because the hit waits in the queue until update; the caller may reuse
    // its own meanwhile. The springs rely on `dir` having length 1.
    this.queue.push({ bone, point: point.clone(), dir: dir.clone().normalize(), strength, bullet })
  }

  kill({ point, dir, strength = 1, head = 1, soft = false }: Parameters<T.HitReactor['kill']>[0] = {}): void {
    // Replaces a fall that is still pending, so death wins over a fall asked for in the same
    // frame. A second kill is ignored.
    if (!this.dead) this.killQ = { point, dir, strength, head, soft, dead: true }
  }

  fall({ point, dir, strength = 1 }: T.HitRecord = {}): void {
    // Only a standing or rising body can fall. A pending death or fall is left as it is.
    if (this.killQ || (this.state !== 'up' && this.state !== 'rise')) return
    this.killQ = { point, dir, strength: strength / 2, dead: false }
  }

  /** The body dies of its wounds. */
  expire(): void {
    if (this.dead) return
    // A body already falling just stays down with the ragdoll it has and gets no new blow. In
    // other states a weak kill is queued, and `soft` makes startCorpse wake the ragdoll instead of
    // striking it, unless the body stands.
    if (this.state === 'fall' && this.corpse && !this.killQ) this.state = 'dead'
    else this.kill({ strength: 0.3, head: 0, soft: this.state !== 'up' })
  }

  setLimp(bone: string, on = true): boolean {
    const kind = classifyBone(bone)
    if (typeof kind === 'string' || !this.chainGeo[kind.chain]) return false
    const { chain: key, j } = kind
    if (on) {
      // The joint nearest the trunk wins: with the limb already limp from 0, a later call for
      // joint 2 changes nothing.
      this.perm[key] = Math.min(this.perm[key] ?? j, j)
      return true
    }
    delete this.perm[key]
    const chain = this.chains[key]
    // A limb that is healed does not snap back: its chain is put at the start of the settling
    // phase, still limp, and runChains drops it once it has settled. The whole limb is freed,
    // whichever of its bones was named.
    if (chain) {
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
    // The cut bone itself keeps a stump and is no ghost; only the other bones of the severed part
    // are.
    for (const i of sub) if (i !== bi) this.ghost.add(i)
    // A ragdoll takes its cuts when it is built, so one that is in use must be built anew, from
    // the pose last shown.
    if (this.corpse) this.makeCorpse()
  }

  /** A graft put it back. */
  mend({ C, sub }: T.CutPlane): void {
    // A cut is recognised by the identity of its `C` object, not by its values. The caller must
    // pass the same object that it gave to sever.
    const left = this.cuts.filter(cut => cut.C !== C)
    const found = left.length < this.cuts.length
    this.cuts = left
    for (const i of sub) this.ghost.delete(i)
    if (!this.corpse || !found) return
    // The returned bones may hold rotations that their joints do not allow. Both shown poses are
    // clamped, because makeCorpse reads the two of them right after.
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
    this.qs.forEach((q, i) => void this.riseQ[i].copy(q))
    const { hips } = this.idx
    // Undoes the root's move, so that the stored pose looks unmoved in the world. With the root
    // shifted by 1 m along x and not turned, hips shown at x = 1.2 start the rise at 0.2. The
    // shift comes off before the turn, and only the hips need the correction, as the other bones
    // hang from them.
    this.riseP.copy(this.ps[hips])
    if (shift) this.riseP.sub(shift)
    _q.setFromAxisAngle(UP, -turn)
    this.riseP.applyQuaternion(_q)
    this.riseQ[hips].premultiply(_q)
    // Drops the ragdoll, queued hits and swinging limbs, and sets `vigor` back to 1. Limp limbs
    // and cuts remain; revive is what clears those.
    this.settle()
    this.riseT = 0
    this.riseDur = T
    this.state = 'rise'
  }

  revive(): void {
    this.recul?.stop()
    this.perm = {}
    this.cuts = []
    this.ghost.clear()
    this.settle()
    this.state = 'up'
  }

  /**
   * Gives the last two shown poses in the mesh's frame, in newly made vectors that the caller may
   * keep. With one frame shown so far, both are the same, which means a body without motion.
   */
  shownPose(): T.ShownPose {
    if (!this.shownN) this.saveShown(0)
    const pose = (p: Vector3[], q: Quaternion[]) => {
      const P = p.map(() => new Vector3())
      const Q = q.map(() => new Quaternion())
      this.fk(p, q, P, Q)
      return { P, Q }
    }
    const now = pose(this.ps, this.qs)
    const before = this.shownN > 1 ? pose(this.psp, this.qsp) : now
    return { ...now, Pp: before.P, Qp: before.Q, dt: this.shownDt }
  }

  update(step: number): void {
    const dt = clamp(step, 0, LONGEST_STEP)
    // Comes before the switch, so that a kill takes effect in the same frame and the ragdoll
    // starts from the pose last shown, not from the one that the owner has just set.
    if (this.killQ) this.startCorpse()
    this.recul?.step(this, dt)
    switch (this.state) {
      case 'dead':
      case 'fall':
        this.updateDead(dt)
        break
      case 'turn':
        this.turnPose(dt)
        break
      case 'rise':
        // Hits on a rising body are dropped. During `turn` they stay in the queue instead, and
        // react applies them once the body crawls.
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
      trunkT: this.trunkT,
      lastHit: this.lastHit,
      trunk: Object.fromEntries(Object.entries(this.trunk).map(([name, { th }]) => [name, rounded(th)])),
      push: rounded(this.push.th),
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
    if (this.state === 'crawl') this.crawl.pose(this.c.bones, dt, this.arms)
    // The animated pose is put aside before anything bends the bones. Hits, springs and leg IK all
    // measure against this copy.
    this.list.forEach((bone, i) => {
      this.qa[i].copy(bone.quaternion)
      this.pa[i].copy(bone.position)
    })
    this.fk(this.pa, this.qa, this.PA, this.QA)
    for (const hit of this.queue) this.applyHit(hit)
    this.queue.length = 0
    for (const key of LIMB_KEYS) {
      const geo = this.chainGeo[key]
      if (!geo || this.chains[key] || this.permOf(key) === undefined) continue
      // A useless limb gets a chain without having been hit. Its clock starts at SETTLED, as for a
      // limb whose swing is long over.
      this.chains[key] = newChain(geo)
      this.chains[key].t = SETTLED
    }
    if (this.active) {
      // A frame of no length moves no spring, but the sway is still applied, or a paused body
      // would jump back to its animated pose.
      if (dt > 0) this.stepTrunk(dt)
      this.applyTrunk()
      // Feet are held only on a standing body, and not for a leg that swings by itself. This needs
      // the `P` and `Q` that applyTrunk has just worked out, and runChains comes last, on top of
      // the swayed trunk.
      if (this.state === 'up' && this.trunkT < TRUNK_ACTIVE)
        for (const side of SIDES) if (!this.chains[`leg.${side}`]) this.legIK(side)
      this.runChains(dt)
    }
    for (let i = 0; i < this.PA.length; i++) this.PAprev[i].copy(this.PA[i])
    if (dt > 0) this.lastStep = dt
    this.hasPrev = true
  }

  private applyHit({ bone, point, dir, strength }: T.QueuedHit): void {
    const kind = classifyBone(bone)
    const at = (name: string) => this.PA[this.idx[name]]
    const [S, H, C] = [at('spine'), at('hips'), at('head')]
    let lever = point
    let [spine, hips, push, drop, side] = [1, 0.3, 1, 0.15, 0]
    if (kind === 'hips') [spine, hips, push, drop] = [0.45, 1, 1.2, 0.3]
    else if (kind === 'head') {
      lever = C
      ;[spine, hips, push, drop] = [0.35, 0.1, 0.4, 0.1]
    } else if (typeof kind === 'object') {
      const { bones, transmit, leg, side: s } = LIMB_CHAINS[kind.chain]
      // For a limb, the blow reaches the trunk through the limb's first joint, wherever along the
      // limb it landed. `transmit` says how much of it arrives from the struck bone.
      lever = at(bones[0]) ?? point
      if (leg) [spine, hips, push, drop, side] = [0.25, transmit[kind.j], 0.5, 0.45, s === 'L' ? -1 : 1]
      else [spine, hips, push, drop] = [transmit[kind.j], 0.2, 0.35, 0.1]
    }
    const region = typeof kind === 'string' ? kind : `${kind.chain}#${kind.j}`
    this.lastHit = { bone, region, point, dir }

    const { trunk } = this
    // The arm from the joint to the lever, crossed with the direction, gives the axis and size of
    // the turn. A blow that points straight at the joint turns nothing. The hips get the same
    // treatment below, around their own joint.
    _kick
      .subVectors(lever, S)
      .cross(dir)
      .multiplyScalar(GAIN.spine * strength * spine)
    _kick.y *= GAIN.vertical
    if (side) {
      _kick.x += 1.4 * strength
      _kick.z += side * 1.1 * strength
    }
    trunk.spine.om.add(_kick)
    if (kind !== 'head') trunk.head.om.addScaledVector(_kick, -0.6)

    _kick
      .subVectors(lever, H)
      .cross(dir)
      .multiplyScalar(GAIN.hips * strength * hips)
    _kick.y *= GAIN.vertical
    trunk.hips.om.add(_kick)

    if (kind === 'head') {
      trunk.head.om.addScaledVector(_kick.subVectors(point, C).cross(dir), GAIN.head * strength)
      this.headT = 0
    }
    this.push.om.x += dir.x * GAIN.push * strength * push
    this.push.om.z += dir.z * GAIN.push * strength * push
    this.push.om.y -= GAIN.drop * strength * drop
    this.trunkT = 0
    this.swingLimbs(typeof kind === 'string' ? null : kind, { point, dir, strength })
  }

  private swingLimbs(
    struck: { chain: T.LimbKey; j: number } | null,
    { point, dir, strength }: Required<T.HitRecord>,
  ): void {
    // Both arms swing at any hit, and a struck leg joins them. The set keeps a struck arm from
    // being handled twice.
    for (const key of new Set<T.LimbKey>(['arm.L', 'arm.R', ...(struck ? [struck.chain] : [])])) {
      const geo = this.chainGeo[key]
      if (!geo) continue
      const isHit = key === struck?.chain
      const wanted: Chain['modes'] = !isHit
        ? ['loose', 'loose', 'loose']
        : struck.j === 0
          ? ['limp', 'limp', 'limp']
          : ['semi', 'limp', 'limp']
      const present = this.chains[key]
      const chain = (this.chains[key] ??= newChain(geo))
      // A swing that is still fresh is not restarted by a hit elsewhere, or rapid fire would hold
      // the arms at the start of their motion. A direct hit does restart it, but may only make
      // each joint weaker than it is.
      const young = present && present.t < SETTLE_START
      if (!young || isHit) {
        chain.modes = young ? wanted.map((mode, k) => weaker(mode, chain.modes[k])) : wanted
        chain.t = 0
      }
      if (isHit) chain.impulses.push({ j: struck.j, point, dir, speed: geo.def.speed * strength })
    }
  }

  private stepTrunk(dt: number): void {
    this.trunkT += dt
    this.headT += dt
    const n = Math.max(1, Math.ceil(dt / SUBSTEP - 1e-6))
    // Time since the last hit on the head, not on the body, decides how loosely the head swings,
    // so a blow to a leg leaves the neck firm.
    const firm = ease((this.headT - SETTLE_START) / SETTLE_SPAN)
    const { head } = TRUNK_SPRINGS
    const w0 = LOOSE_HEAD.w0 + (head.w0 - LOOSE_HEAD.w0) * firm
    const zeta = LOOSE_HEAD.zeta + (head.zeta - LOOSE_HEAD.zeta) * firm
    for (let i = 0; i < n; i++) {
      stepSpring(this.trunk.hips, dt / n)
      stepSpring(this.trunk.spine, dt / n)
      stepSpring(this.trunk.head, dt / n, w0, zeta)
      stepSpring(this.push, dt / n)
    }
    if (this.trunkT >= TRUNK_ACTIVE) this.stillTrunk()
  }

  private stillTrunk(): void {
    for (const { th, om } of [...Object.values(this.trunk), this.push]) {
      th.set(0, 0, 0)
      om.set(0, 0, 0)
    }
  }

  /** Sways the bones, and finds where that puts the whole body. */
  private applyTrunk(): void {
    // The fade's argument goes from 0 at 1.3 s to 1 at 1.8 s after the last hit. It brings the
    // sway to nothing by the time stillTrunk zeroes the springs, so there is no jump.
    const e = 1 - ease((this.trunkT - FADE_START) / (TRUNK_ACTIVE - FADE_START))
    if (e > 0) {
      const { hips } = this.idx
      // Right under a crawling body is the ground: it sways up and aside only.
      const lies = this.state === 'crawl'
      if (hips !== undefined) {
        const sway = _a.copy(this.push.th).multiplyScalar(e)
        if (lies) sway.y = Math.max(0, sway.y)
        this.list[hips].position.copy(this.pa[hips]).add(sway)
      }
      for (const name of ['hips', 'spine', 'head'] as const) {
        const i = this.idx[name]
        if (i === undefined) continue
        const sway = _a.copy(this.trunk[name].th).multiplyScalar(e)
        if (lies) sway.x = Math.min(0, sway.x)
        const angle = sway.length()
        if (angle < 1e-9) continue
        // Takes the three spring angles as one rotation vector: its length is the angle, its
        // direction the axis. Multiplying from the left applies it in the frame of the bone's
        // parent.
        _q.setFromAxisAngle(sway.divideScalar(angle), angle)
        this.list[i].quaternion.copy(_q).multiply(this.qa[i])
      }
    }
    this.fkBones()
  }

  /** Keeps a foot where the animation put it while the hips sway. */
  private legIK(side: Side): void {
    const [thigh, shin, foot] = LIMB_CHAINS[`leg.${side}`].bones.map(name => this.idx[name])
    if (thigh === undefined || shin === undefined || foot === undefined) return
    const hip = this.P[thigh]
    const goal = _a.subVectors(this.PA[foot], hip)
    const distance = goal.length()
    if (distance < 1e-6) return
    goal.divideScalar(distance)
    const upper = this.list[shin].position.length()
    const lower = this.list[foot].position.length()
    // The margin of 0.1 mm at both ends keeps the knee from locking quite straight or folding
    // flat, where the direction to bend in would be lost.
    const reach = clamp(distance, Math.abs(upper - lower) + 1e-4, upper + lower - 1e-4)

    const knee = _b.subVectors(this.PA[shin], this.PA[thigh])
    knee.addScaledVector(goal, -knee.dot(goal))
    // A leg that the animation holds straight gives no direction for the knee, so it bends towards
    // the hips' front, again made square to the line to the foot.
    if (knee.lengthSq() < 1e-10) {
      knee.copy(AHEAD).applyQuaternion(this.Q[this.idx.hips])
      knee.addScaledVector(goal, -knee.dot(goal))
    }
    knee.normalize()
    const along = (upper * upper - lower * lower + reach * reach) / (2 * reach)
    const out = Math.sqrt(Math.max(0, upper * upper - along * along))
    knee.multiplyScalar(out).addScaledVector(goal, along)
    goal.multiplyScalar(reach)

    this.point(thigh, shin, knee)
    this.point(shin, foot, goal.sub(knee))
    // The foot's local rotation is what remains of the animated one after the new shin is taken
    // away, so the sole keeps its angle to the ground whatever the leg does.
    this.list[foot].quaternion.copy(this.Q[shin]).invert().multiply(this.QA[foot])
    this.P[foot].copy(this.list[foot].position).applyQuaternion(this.Q[shin]).add(this.P[shin])
    this.Q[foot].copy(this.QA[foot])
  }

  /** Turns a bone by the shortest way so that its child lies towards `to`, given from the bone's joint. */
  private point(bone: number, child: number, to: Vector3): void {
    const parent = this.parent[bone]
    const carrier = parent < 0 ? IDENTITY : this.Q[parent]
    if (parent >= 0) this.P[bone].copy(this.list[bone].position).applyQuaternion(carrier).add(this.P[parent])
    const Q = this.Q[bone].copy(carrier).multiply(this.qa[bone])
    const now = _c.copy(this.list[child].position).applyQuaternion(Q).normalize()
    Q.premultiply(_q.setFromUnitVectors(now, _kick.copy(to).normalize()))
    this.list[bone].quaternion.copy(carrier).invert().multiply(Q)
  }

  private runChains(dt: number): void {
    for (const key of LIMB_KEYS) {
      const chain = this.chains[key]
      if (!chain) continue
      if (dt > 0) stepChain(this, chain, dt)
      renderChain(this, chain)
      // A settled limb goes back to the animation unless it hangs for good; then its chain is kept
      // and goes on being rendered.
      if (chain.t >= SETTLED && this.permOf(key) === undefined) delete this.chains[key]
    }
  }

  // ------------------------------------------------------------------------------------ down and up

  private startCorpse(): void {
    const { dir, strength, head = 1, dead, soft } = this.killQ!
    this.killQ = null
    // A body killed while it falls keeps its ragdoll and thus its motion; otherwise one is built.
    // A fall that is not deadly passes 0 for `head`.
    const corpse = this.corpse ?? this.makeCorpse()
    if (soft) corpse.wake()
    else corpse.kill({ dir, strength, head: dead ? head : 0 })
    this.queue.length = 0
    this.chains = {}
    this.turn = null
    this.state = dead ? 'dead' : 'fall'
  }

  private makeCorpse(): Ragdoll {
    const corpse = new Ragdoll(this.c, this.shownPose(), jointLimits, this.shapes, { cuts: this.cuts })
    const { groundAt } = this
    if (groundAt) {
      const { mesh } = this.c
      // The ragdoll works in the mesh's frame and `groundAt` in the world's. The point is taken to
      // the world, set on the ground there and brought back; its own height goes along as `near`.
      corpse.ground = (x, y, z) => {
        const at = _a.set(x, y, z).applyMatrix4(mesh.matrixWorld)
        at.y = groundAt(at.x, at.z, at.y)
        return mesh.worldToLocal(at).y
      }
    }
    this.corpse = corpse
    return corpse
  }

  private updateDead(dt: number): void {
    const corpse = this.corpse!
    for (const hit of this.queue) corpse.kick(hit)
    this.queue.length = 0
    corpse.update(dt)
    corpse.apply(this.list)
    // A body with no `vigor` stays in `fall` and lies there; only others go on to crawl.
    if (this.state === 'fall' && this.vigor > 0 && (corpse.asleep || corpse.t > FALL_TO_TURN))
      this.startTurn(corpse)
  }

  /** Onto the belly, head where it lies now. */
  private startTurn({ key, x, root }: Ragdoll): void {
    const neck = x[key.neck ?? key['cut:spine']]
    // From the hips' side to the neck, seen from above. If the trunk was cut, the cut's point
    // stands in for the neck. With neither, or a trunk that stands upright, the length is near 0
    // and the body faces straight ahead.
    const heading = neck ? _a.subVectors(neck, root.c).setY(0) : _a.set(0, 0, 0)
    if (heading.length() < 1e-3) heading.copy(AHEAD)
    const hips = this.list[this.idx.hips].position
    this.crawl.start(hips, heading)
    // Must be copied after the ragdoll has written the bones, since the crawler will overwrite
    // them each frame from now on.
    this.turn = { t: 0, q: this.list.map(bone => bone.quaternion.clone()), p: hips.clone() }
    this.corpse = null
    this.state = 'turn'
  }

  private turnPose(dt: number): void {
    const turn = this.turn!
    turn.t += dt
    this.crawl.vigor = this.vigor
    // A step of 0 sets the crawler's pose without moving it on, so the blend has a target that
    // keeps still.
    this.crawl.pose(this.c.bones, 0, this.arms)
    const i = Math.min(1, turn.t / TURN_DURATION)
    const a = ease(i)
    this.list.forEach((bone, k) => {
      bone.quaternion.copy(_q.copy(turn.q[k]).slerp(bone.quaternion, a))
    })
    const { position } = this.list[this.idx.hips]
    position.lerpVectors(turn.p, position, a)
    position.y += 0.12 * Math.sin(Math.PI * i)
    this.drawKnees(ease(i / 0.3))
    // What still gets under the body pushes it up.
    this.fkBones()
    // Only a body that is under the plane is moved, and upwards. The correction fades over the
    // last fifth of the turn, so that the crawler's own height is met without a step.
    position.y -= Math.min(0, this.clearance()) * (1 - ease((i - 0.8) / 0.2))
    if (i < 1) return
    this.turn = null
    this.chains = {}
    this.hasPrev = false
    this.state = 'crawl'
  }

  /** Legs that lie ahead come back bent and to the side, not straight through the ground. */
  private drawKnees(amount: number): void {
    const { bones } = this.c
    for (const side of SIDES) {
      const thigh = bones[`thigh.${side}`]?.rotation
      const shin = bones[`shin.${side}`]?.rotation
      if (!thigh || !shin) continue
      // Works on the blended pose. A thigh at -1 rad, at full amount, forces the shin to at least
      // 1.4 rad and spreads the thigh by 0.5 rad to its own side; a thigh that does not point
      // ahead is left alone.
      const ahead = clamp(-thigh.x, 0, 1.5) * amount
      shin.x = Math.max(shin.x, 1.4 * ahead)
      thigh.z += (side === 'L' ? 0.5 : -0.5) * Math.min(1, ahead)
    }
  }

  private risePose(dt: number): void {
    this.riseT += dt
    const { x, w, u } = this.riseK
    this.list.forEach((bone, i) => {
      const k = Math.min(1, w * this.riseWeight[i])
      bone.quaternion.copy(_q.copy(this.riseQ[i]).slerp(bone.quaternion, k))
    })
    const { position } = this.list[this.idx.hips]
    // The height follows `w` squared, so it lags behind the rest: half unfolded, the hips have
    // made only a quarter of their climb.
    const height = this.riseP.y + (position.y - this.riseP.y) * w * w
    position.lerpVectors(this.riseP, position, w).setY(height)
    this.fkBones()
    const clearance = this.clearance()
    // A part below the ground is lifted out in full. A gap above it is closed only as far as the
    // body has not yet left the ground: 0.1 m with `u` at 0.25 lowers it by 0.075 m. At the end
    // the owner's height stands.
    position.y -= clearance < 0 ? clearance : clearance * (1 - u)
    if (x < 1) return
    this.hasPrev = false
    this.state = 'up'
  }

  /** Between the lowest part of the body and the ground. */
  private clearance(): number {
    const { J } = this.c.rig
    let least = Infinity
    // Takes the height of a bone's joint, or of a tip reached from it by the rig's offset turned
    // with the bone, less the flesh around it. `P` and `Q` must be fresh from fkBones.
    const consider = (name: string, below: number, from?: string, to?: string) => {
      const i = this.idx[name]
      if (i === undefined || this.ghost.has(i)) return
      const at = _a.copy(this.P[i])
      if (from && to) at.add(_b.subVectors(J[to], J[from]).applyQuaternion(this.Q[i]))
      least = Math.min(least, at.y - below)
    }
    for (const [bone, radius] of RISE_CLEARANCE) consider(bone, radius)
    for (const side of SIDES) {
      consider(`foot.${side}`, TIP_CLEARANCE, `ankle_${side}`, `toeMid_${side}`)
      consider(`hand.${side}`, TIP_CLEARANCE, `wrist_${side}`, `handEnd_${side}`)
    }
    return least
  }

  /** Forgets every reaction that is under way. */
  private settle(): void {
    this.corpse = null
    this.killQ = null
    this.turn = null
    this.chains = {}
    this.queue.length = 0
    this.stillTrunk()
    this.trunkT = this.headT = Infinity
    this.vigor = 1
  }

  // ------------------------------------------------------------------------------------------- poses

  /** From local places and rotations to the mesh's frame. */
  fk(p: Vector3[], q: Quaternion[], P: Vector3[], Q: Quaternion[]): void {
    // A single pass is enough only because a parent stands before its children in the list; its
    // result in `P` and `Q` is read a few entries later.
    for (let i = 0; i < p.length; i++) {
      const parent = this.parent[i]
      if (parent < 0) {
        P[i].copy(p[i])
        Q[i].copy(q[i])
      } else {
        P[i].copy(p[i]).applyQuaternion(Q[parent]).add(P[parent])
        Q[i].copy(Q[parent]).multiply(q[i])
      }
    }
  }

  private fkBones(): void {
    this.fk(this.places, this.turns, this.P, this.Q)
  }

  private endFrame(dt: number): void {
    // Before the pose is saved, so that ragdolls and rises built from it see the severed bones at
    // rest too.
    for (const i of this.ghost) this.list[i].quaternion.identity()
    this.saveShown(dt)
  }

  /**
   * Swaps the two stored poses and overwrites the older, so nothing is allocated each frame. A
   * step of 0 leaves `shownDt` alone, since speeds are found by dividing by it.
   */
  private saveShown(dt: number): void {
    ;[this.qs, this.qsp] = [this.qsp, this.qs]
    ;[this.ps, this.psp] = [this.psp, this.ps]
    this.list.forEach((bone, i) => {
      this.qs[i].copy(bone.quaternion)
      this.ps[i].copy(bone.position)
    })
    if (dt > 0) this.shownDt = dt
    this.shownN++
  }
}

/**
 * Relies on MODES being ordered from the weakest to the strongest.
 */
const weaker = (a: Chain['modes'][number], b: Chain['modes'][number]) =>
  MODES[Math.min(MODES.indexOf(a), MODES.indexOf(b))]

/** Rises from 0 to 1 with a little unsteadiness on the way. */
function riseEase(x: number, n = 4): number {
  const s = saturate(x)
  // The second sine brings the wobble to nothing at both ends. Half-way, with `n` at 4.5, both
  // sines are 1 and add 0.045; with 3.5 they take 0.045 away.
  return saturate(ease(s) + 0.045 * Math.sin(2 * Math.PI * n * s) * Math.sin(Math.PI * s))
}

function stepSpring({ def, th, om }: SpringState, h: number, w0 = def.w0, zeta = def.zeta): void {
  for (const axis of ['x', 'y', 'z'] as const) {
    // Spring and damping change the speed before the speed moves the spring. The order matters:
    // the other way round, a lightly damped spring would swing too far.
    om[axis] += (-w0 * w0 * th[axis] - 2 * zeta * w0 * om[axis]) * h
    const moved = th[axis] + om[axis] * h
    const [low, high] = def[axis]
    th[axis] = clamp(moved, low, high)
    if ((moved < low && om[axis] < 0) || (moved > high && om[axis] > 0)) om[axis] = 0
  }
}
