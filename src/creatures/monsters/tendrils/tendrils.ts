// The ligaments that hold one body together, all in one mesh: roots out of its stumps, fibres on its skin, reaches
// for what it wants, bridges to what it holds. Its owner updates it after the body's pose is final.
import { Matrix4, type Skeleton, Vector3 } from 'three'
import type { BodyParts } from '../../../characters/types'
import { clamp } from '../../../shared/maths'
import { rngOf } from '../../../shared/random'
import type { CutPlane, SeveredPiece } from '../../../wounds/types'
import type * as C from '../../types'
import { stumpKeyOf } from '../chains'
import { spinStrands, stepBridge } from './bridge'
import { capsulesOf, fibreGone, liesBeyond, sameCut } from './cuts'
import { growRoots, growSprout } from './grow'
import { layoutTubes, type Tube, tubeMesh, writeTubes } from './tube'
import type * as T from './types'
import { stepLie, stepStrand } from './writhe'

/** Triangles of strands and fibres; bridges come on top. */
const BUDGET = { body: 2400, piece: 900 }
/**
 * Holds for each stump and comes before the budget, so a body with many stumps may stay above it.
 */
const FEWEST_ROOTS = 4
/**
 * A long pause counts as 0.1 seconds, so no easing below takes more than a quarter of its way in
 * one step.
 */
const LONGEST_STEP = 0.1
/** Per second. */
const RATES = { agitation: 2.5, mou: 0.5, grow: 0.8, retract: 1.3, bridge: 1.25, wither: 1.6 }
const IDENTITY = new Matrix4()

/**
 * Scratch for reach and sendRoots; the vector that a reach goes on using is its own `goal`.
 */
const _target = new Vector3()
const _way = new Vector3()

/** A character, or a severed piece, which has only a skeleton. */
export interface TendrilBody {
  skeleton: Skeleton
  mesh?: { bindMatrix: Matrix4 }
  parts?: Partial<BodyParts>
}

export interface TendrilOptions {
  stumps?: readonly (T.StumpDescription | CutPlane)[]
  sprouts?: readonly T.FibreSprout[]
  seed?: number
  floor?: number
  budget?: number
}

/**
 * Stumps hold their roots, and `strands` holds the same roots again with branches and standing
 * fibres. Whatever changes the set of tubes sets `dirty`, and the next update lays the mesh out
 * anew. Otherwise an update only moves points. The tubes' count and order must therefore not
 * change without that flag.
 */
export class Tendrils implements C.Tendrils, T.TendrilHost {
  readonly mesh = tubeMesh('ligaments')
  stumps: T.TendrilStump[] = []
  strands: T.TendrilStrand[] = []
  lies: T.LyingFibre[] = []
  readonly bridges = new Map<string, T.TendrilBridge>()
  readonly reaches = new Map<string, T.TendrilReach>()
  /** No strand goes below this height. */
  floor: number
  /** The mood that is asked for: 1 is calm, and `mou` hangs lifeless. */
  agitation = 1
  mou = false
  /** The mood as it is now. */
  agit = 1
  /**
   * Eases between 0 and 1 towards `mou`.
   */
  mouK = 0
  time = 0
  /** The set of tubes has changed. */
  dirty = true
  readonly budget: number
  readonly seed: number
  cuts: CutPlane[]
  capsules: T.Capsule[]
  sproutDefs: readonly T.FibreSprout[]
  /**
   * The tubes for which the mesh is laid out, in that order. It is replaced only together with the
   * layout.
   */
  private drawn: Tube[] = []
  /** Runs faster when it is agitated. */
  private clock = 0
  /**
   * Stamps the cached skins: one with an older number is worked out again.
   */
  private frame = 0
  /**
   * Shared by reaches and bridges, to number those that come without a name.
   */
  private count = 0
  private readonly skins: { frame: number; matrix: Matrix4 }[] = []

  constructor(
    private readonly body: TendrilBody,
    { stumps = [], sprouts = [], seed = 1, floor = 0, budget = BUDGET.body }: TendrilOptions = {},
  ) {
    this.seed = seed >>> 0
    this.floor = floor
    this.budget = budget
    // Only a description with `sub` is a cut that can take other things off. The list must stand
    // before the stumps are added, because isCutOff reads it.
    this.cuts = stumps.filter(stump => 'sub' in stump)
    this.capsules = capsulesOf(Object.values(body.parts ?? {}), this.cuts)
    // Added without fitting; the budget is applied once at the end, when the sprouts are there
    // too.
    for (const stump of stumps) if (!this.isCutOff(stump)) this.addStump(stump, false)
    this.sproutDefs = sprouts
    for (const sprout of sprouts) this.addSprout(sprout)
    this.dropGone()
    this.fit()
  }

  /** From bind space into the world, for what hangs rigidly on a bone; as of the last update. */
  skin(bone: number): Matrix4 {
    const { skeleton, mesh } = this.body
    // Worked out at most once per bone and update. The matrix returned is the cached one, so
    // callers must not change it.
    const skin = (this.skins[bone] ??= { frame: -1, matrix: new Matrix4() })
    if (skin.frame === this.frame) return skin.matrix
    skin.frame = this.frame
    return skin.matrix
      .multiplyMatrices(skeleton.bones[bone].matrixWorld, skeleton.boneInverses[bone])
      .multiply(mesh?.bindMatrix ?? IDENTITY)
  }

  // ---------------------------------------------------------------------------------- stumps, sprouts

  /** The newest with that key. */
  stump(key: string): T.TendrilStump | null {
    // Searched from the end, so the order of `stumps` carries meaning and must be kept.
    for (let i = this.stumps.length - 1; i >= 0; i--) if (this.stumps[i].key === key) return this.stumps[i]
    return null
  }

  addStump(description: T.StumpDescription, fit = true): T.TendrilStump | null {
    const { bone, bi, C, n, r = 0.04, t, key = stumpKeyOf(bone) } = description
    // A bone that the skeleton lacks gives no stump, and nothing has been changed yet.
    if (!this.body.skeleton.bones[bi]) return null
    const section = { key, bone, bi, C, n: n.clone().normalize(), r, t }
    const stump = { ...section, P: new Vector3(), N: new Vector3(), roots: [], grow: 1, growTo: 1 }
    // Placed at once, so that a reach can measure from it before the next update.
    this.place(stump)
    this.stumps.push(stump)
    // Seeded by the body, the key, the bone and the place of the cut: a stump that comes back at
    // the same spot grows the same roots.
    this.strands.push(...growRoots(stump, rngOf([this.seed, key, bone, t].join(':'))))
    this.dirty = true
    if (fit) this.fit()
    return stump
  }

  removeStump(stump: T.TendrilStump, fit = true): void {
    this.stumps = this.stumps.filter(other => other !== stump)
    // Branches carry their stump too and go with it; fibres have none and stay. A reach from this
    // stump ends at once, without drawing back.
    this.strands = this.strands.filter(strand => strand.stump !== stump)
    for (const reach of this.reaches.values()) if (reach.stump === stump) this.reaches.delete(reach.id)
    this.dirty = true
    if (fit) this.fit()
  }

  addSprout(sprout: T.FibreSprout): void {
    const part = this.body.parts?.[sprout.part]
    // A severed piece has no parts, so a sprout is passed over there. The budget is not applied
    // here; callers fit afterwards.
    if (!part) return
    const { strands, lies } = growSprout(sprout, part)
    this.strands.push(...strands)
    this.lies.push(...lies)
    this.dirty = true
  }

  /** Fresh cuts get stumps, what left with a limb goes, and healing brings the sprouts back. */
  syncCuts(cuts: readonly CutPlane[]): void {
    // Fewer cuts than before count as healing, so this must be read before the list is replaced.
    const healed = cuts.length < this.cuts.length
    this.cuts = [...cuts]
    // removeStump puts a new array in place of the old, so this loop goes on undisturbed over the
    // old one.
    for (const stump of this.stumps)
      if (!cuts.some(cut => sameCut(cut, stump)) || this.isCutOff(stump)) this.removeStump(stump, false)
    // The same section, to three decimals of `t`, keeps its stump and its grown strands. A cut
    // that itself lies beyond another gets none.
    for (const cut of cuts)
      if (!this.stumps.some(stump => sameCut(cut, stump)) && !this.isCutOff(cut)) this.addStump(cut, false)
    this.capsules = capsulesOf(Object.values(this.body.parts ?? {}), cuts)
    // Lost fibres are not kept anywhere, so all are grown again from their definitions. dropGone
    // then takes off those that lie beyond the cuts that remain.
    if (healed) {
      this.strands = this.strands.filter(({ kind }) => kind !== 'fiber')
      this.lies = []
      this.dirty = true
      for (const sprout of this.sproutDefs) this.addSprout(sprout)
    }
    this.dropGone()
    this.fit()
  }

  private isCutOff(section: T.StumpDescription): boolean {
    // A cut never lies beyond itself, since on the same bone it must be nearer by more than
    // 0.0001.
    return this.cuts.some(cut => liesBeyond(cut, section))
  }

  private dropGone(): void {
    const before = this.strands.length + this.lies.length
    this.strands = this.strands.filter(strand => strand.kind !== 'fiber' || !fibreGone(this.cuts, strand))
    this.lies = this.lies.filter(lie => !fibreGone(this.cuts, lie))
    if (this.strands.length + this.lies.length < before) this.dirty = true
  }

  /** The least missed go first: branches, standing fibres, lying fibres, and last some roots. */
  private fit(): void {
    // Starts at minus the budget, so the sum is the excess: 2500 triangles against 2400 give 100.
    // Shedding stops as soon as it is 0 or less.
    let over = [...this.strands, ...this.lies].reduce((sum, { tube }) => sum + tube.tris, -this.budget)
    if (over <= 0) return
    const shed = <Item extends { tube: Tube }>(list: Item[], goes: (item: Item) => boolean) => {
      // Runs backwards, so that a splice doesn't shift the items still to be looked at, and the
      // newest go first.
      for (let i = list.length - 1; i >= 0 && over > 0; i--)
        if (goes(list[i])) over -= list.splice(i, 1)[0].tube.tris
    }
    shed(this.strands, ({ kind }) => kind === 'branch')
    shed(this.strands, ({ kind }) => kind === 'fiber')
    shed(this.lies, () => true)
    // Reached with an excess only when all branches are gone, so no branch loses its parent. The
    // test itself takes the root out of its stump's list, and shed then takes it out of `strands`.
    shed(this.strands, root => {
      const { roots } = root.stump!
      return roots.length > FEWEST_ROOTS && roots.splice(roots.indexOf(root), 1).length > 0
    })
    this.dirty = true
  }

  // --------------------------------------------------------------------------------- reaches, bridges

  resolveTarget(target: T.TendrilTarget | null, out: Vector3): Vector3 | null {
    // A string is the key of a stump, an object is a scene object or a plain point, and the rest
    // is a function to be asked. Null means that there is no such place now, and a target may come
    // back later.
    if (!target) return null
    if (typeof target === 'object')
      return 'isObject3D' in target ? target.getWorldPosition(out) : out.copy(target)
    // A stump's point is the one of the last placing, so update places the stumps before it asks
    // for targets.
    const point = typeof target === 'string' ? this.stump(target)?.P : target()
    return point ? out.copy(point) : null
  }

  /** Sends roots of a stump to a target; without a key, those of the stump nearest to it. */
  reach(key: string, target: T.TendrilTarget, options?: T.ReachOptions): T.TendrilReach | null
  reach(target: Exclude<T.TendrilTarget, string>, options?: T.ReachOptions | number): T.TendrilReach | null
  reach(
    first: T.TendrilTarget,
    second?: T.TendrilTarget | T.ReachOptions | number,
    options?: T.ReachOptions,
  ): T.TendrilReach | null {
    if (typeof first === 'string')
      return this.sendRoots(this.stump(first), second as T.TendrilTarget, options)
    const at = this.resolveTarget(first, _target)
    // Sorted as a copy, because stump() relies on the order of the list itself. A target without a
    // place leaves the first stump to reach.
    const near = at ? [...this.stumps].sort((a, b) => a.P.distanceTo(at) - b.P.distanceTo(at)) : this.stumps
    return this.sendRoots(
      near[0],
      first,
      typeof second === 'number' ? { maxDist: second } : (second as T.ReachOptions),
    )
  }

  private sendRoots(
    stump: T.TendrilStump | null | undefined,
    target: T.TendrilTarget,
    { maxDist = 1.2, count = 4, speed = 1 }: T.ReachOptions = {},
  ): T.TendrilReach | null {
    if (!stump?.roots.length) return null
    // If the target has no place yet, the way to it is zero, all roots aim equally well and keep
    // their order.
    const toTarget = (this.resolveTarget(target, _target) ?? _target.copy(stump.P)).sub(stump.P)
    // Larger when the root's first segment points more towards the target.
    const aim = ({ tube }: T.TendrilStrand) => _way.subVectors(tube.x[1], tube.x[0]).normalize().dot(toTarget)
    // A root serves one reach at a time, so those already sent are left out.
    const strands = stump.roots
      .filter(root => !root.reach)
      .sort((a, b) => aim(b) - aim(a))
      .slice(0, Math.max(1, count))
    const course = { goal: new Vector3(), found: false, progress: 0, grabbed: false, out: false, hold: 0 }
    const id = `reach${++this.count}`
    const reach = { id, key: stump.key, stump, target, maxDist, speed, active: true, strands, ...course }
    // Each strand knows its reach and its rank in it; stepReach clears the link when the reach
    // ends.
    for (const [rj, strand] of strands.entries()) Object.assign(strand, { reach, rj })
    this.reaches.set(id, reach)
    return reach
  }

  /** Asked again under its id, a bridge takes the new ends and keeps its growth. */
  bridge(
    name: string | null,
    a: T.TendrilTarget,
    b: T.TendrilTarget,
    { thickness = 0.02, strands, dirA = null, dirB = null, sag = 0.5 }: T.BridgeOptions = {},
  ): string {
    const id = name ?? `bridge${++this.count}`
    // Unless told otherwise the thickness sets the number of strands: 0.02 gives four, 0.026 gives
    // six.
    const K = clamp(strands ?? Math.round(thickness / 0.0045), 3, 6)
    const old = this.bridges.get(id)
    const ends = { id, a, b, thickness, dirA, dirB, sag, dying: false }
    // With the same number of strands only the ends and measures change, and one that was
    // withering grows again.
    if (old?.K === K) Object.assign(old, ends)
    else {
      // Another number of strands needs new tubes, but the growth reached so far is carried over.
      const spun = spinStrands(K, rngOf(`${this.seed}:${id}`))
      this.bridges.set(id, { ...ends, ...spun, e: old?.e ?? 0, ref: new Vector3(1, 0, 0) })
      this.dirty = true
    }
    return id
  }

  /** A reach draws back, a bridge withers. */
  release(what: T.TendrilReach | string | null | undefined): boolean {
    // Only marks it. update then draws it back or withers it, and removes it when nothing is left.
    // An id is looked up among both kinds, and a bridge comes first.
    if (!what) return false
    const reach = typeof what === 'string' ? this.reaches.get(what) : what
    const bridge = typeof what === 'string' ? this.bridges.get(what) : undefined
    if (bridge) bridge.dying = true
    else if (reach) reach.active = false
    return Boolean(bridge ?? reach)
  }

  // ------------------------------------------------------------------------------------------- frames

  update(step: number, elapsed = this.time + step): void {
    // Eases and growth use the limited step, while `time` takes the elapsed time as it is given.
    const dt = clamp(step, 0, LONGEST_STEP)
    this.time = elapsed
    // Must come before the first skin of this update, or the stumps would be placed by the last
    // frame's matrices.
    this.frame++
    this.agit += (this.agitation - this.agit) * RATES.agitation * dt
    this.mouK += (Number(this.mou) - this.mouK) * RATES.mou * dt
    // At an agitation of 1 the clock keeps pace with time, at 2 it runs 1.9 times as fast, at 0 it
    // creeps at a tenth.
    this.clock += dt * (1 + 0.9 * (this.agit - 1))

    // Stumps go first, because reaches measure from them and bridges may end on them. The capsules
    // are moved before the strands that slide over them.
    for (const stump of this.stumps) {
      this.place(stump)
      stump.grow += (stump.growTo - stump.grow) * RATES.grow * dt
    }
    for (const { bi, a, b, A, B } of this.capsules) {
      A.copy(a).applyMatrix4(this.skin(bi))
      B.copy(b).applyMatrix4(this.skin(bi))
    }
    for (const reach of this.reaches.values()) this.stepReach(reach, dt)
    for (const strand of this.strands) stepStrand(this, strand, dt, this.clock)
    for (const lie of this.lies) stepLie(this, lie, elapsed)
    for (const bridge of this.bridges.values()) {
      // A full bridge takes 0.8 seconds to grow and 0.625 to wither.
      bridge.e = bridge.dying ? bridge.e - RATES.wither * dt : Math.min(1, bridge.e + RATES.bridge * dt)
      if (bridge.dying && bridge.e <= 0) this.removeBridge(bridge.id)
      else stepBridge(this, bridge, elapsed)
    }

    // Comes after the loops, so that a bridge removed above is out of the layout in the same
    // update.
    if (this.dirty) {
      this.dirty = false
      this.drawn = this.tubes
      layoutTubes(this.mesh, this.drawn)
    }
    writeTubes(this.mesh, this.drawn)
  }

  /** At once, without withering. */
  removeBridge(id: string): void {
    if (this.bridges.delete(id)) this.dirty = true
  }

  private place(stump: Pick<T.TendrilStump, 'bi' | 'C' | 'n' | 'P' | 'N'>): void {
    // The point takes the whole matrix; the normal is only turned and made unit length again.
    const skin = this.skin(stump.bi)
    stump.P.copy(stump.C).applyMatrix4(skin)
    stump.N.copy(stump.n).transformDirection(skin)
  }

  private stepReach(reach: T.TendrilReach, dt: number): void {
    reach.found = this.resolveTarget(reach.target, reach.goal) !== null
    // A target without a place counts as infinitely far, and so as out of reach.
    const far = reach.found ? reach.goal.distanceTo(reach.stump.P) : Infinity
    reach.out = far > reach.maxDist
    const goes = reach.active && !reach.out
    // The farther the target, the slower the progress: 0.9 per second at 0.7, but 0.6 at 1.2.
    // Drawing back keeps one rate whatever the distance.
    const rate = goes ? (0.9 * reach.speed) / (0.3 + far) : -RATES.retract
    reach.progress = clamp(reach.progress + rate * dt, 0, 1)
    // The clamp lets progress come to exactly 1, so it can be tested for equality.
    reach.grabbed = goes && reach.progress === 1
    // Seconds of unbroken hold; letting go for one update starts it again from 0.
    reach.hold = reach.grabbed ? reach.hold + dt : 0
    // While active, a reach that has drawn back fully stays and sets out again when the target
    // comes near. Only a released one ends, once it is all the way back.
    if (reach.active || reach.progress > 0) return
    for (const strand of reach.strands) strand.reach = null
    this.reaches.delete(reach.id)
  }

  /** In the order in which they are drawn. */
  get tubes(): Tube[] {
    // Builds a new list on each call, so an update that changes nothing keeps using `drawn`.
    const bridged = [...this.bridges.values()].flatMap(({ tubes }) => tubes)
    return [...this.strands, ...this.lies].map(({ tube }) => tube).concat(bridged)
  }

  get triangles(): number {
    // Counts bridges too, unlike the sum that fit holds against the budget.
    return this.tubes.reduce((sum, { tris }) => sum + tris, 0)
  }

  stats() {
    return {
      stumps: this.stumps.map(({ key, bone, roots, P }) => ({
        key,
        bone,
        roots: roots.length,
        P: P.toArray().map(x => Number(x.toFixed(3))),
      })),
      strands: this.strands.length,
      lies: this.lies.length,
      bridges: this.bridges.size,
      reaches: this.reaches.size,
      triangles: this.triangles,
    }
  }

  dispose(): void {
    this.mesh.removeFromParent()
    this.mesh.geometry.dispose()
    this.stumps = []
    this.strands = []
    this.lies = []
    this.drawn = []
    this.bridges.clear()
    this.reaches.clear()
  }
}

/** The key of the stump at a severed piece's own cut. */
export const pieceStumpKey = ({ cut }: SeveredPiece): string => `morceau:${cut.bone}`

/** A severed piece writhes from its open end, and from old stumps that it took along. */
export function pieceTendrils(
  piece: SeveredPiece,
  { seed = 1, floor = 0, cuts = [] }: { seed?: number; floor?: number; cuts?: readonly CutPlane[] } = {},
): Tendrils {
  const { cut, skeleton } = piece
  // Leaves out `sub`, so the new body takes these for plain stumps and not for cuts. Otherwise the
  // piece's own cut would rule out the old stumps beyond it.
  const describe = ({ bone, bi, C, n, r, t }: CutPlane) => ({ bone, bi, C, n, r, t })
  // The cut's normal points to the side that came off, so the open end of the piece faces the
  // other way.
  const open = { ...describe(cut), n: cut.n.clone().negate(), key: pieceStumpKey(piece) }
  // Only earlier cuts that lie within this piece came along with it.
  const old = cuts.filter(other => other.old && liesBeyond(cut, other)).map(describe)
  return new Tendrils({ skeleton }, { stumps: [open, ...old], seed, floor, budget: BUDGET.piece })
}
