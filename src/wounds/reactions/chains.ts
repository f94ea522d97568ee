// An arm or a leg that swings from a hit, or hangs useless: four points pulled towards the animation, which
// take over the limb's bones for a moment, or for good. The hit reactor runs them.
import { type Bone, Quaternion, Vector3 } from 'three'
import type { Character, Side } from '../../characters/types'
import { clamp, lerp } from '../../shared/maths'
import { ease } from '../measures'
import { type BodyShapes, OUT_SPEED } from '../ragdoll/body-shapes'
import { brokenJointLimits, clampEuler, jointLimits } from '../ragdoll/joints'
import type * as T from '../types'
import type { BodyPose } from './body-pose'

const SUBSTEP = 1 / 120
const GRAVITY = 9.81
/** A hit keeps a limb soft this long; then it stiffens over the second span and is given back. */
export const SETTLE_START = 0.4
export const SETTLE_SPAN = 0.8
export const SETTLED = SETTLE_START + SETTLE_SPAN
const GROUND_FRICTION = 12
const TOP_SPEED = 12
/** How fast a joint that is bent too far turns back, in radians a second. */
const UNBEND_SPEED = 10
const LYING_LEG_RADII = [0.09, 0.06, 0.04]

export type ChainMode = T.LimbChain['modes'][number]
/** From the weakest. */
export const MODES: readonly ChainMode[] = ['limp', 'semi', 'loose']
/** Stiffness, damping, share of gravity. */
const CHAIN_MODES: Record<ChainMode, Pull> = {
  limp: { k: 0, c: 0.8, g: 1 },
  semi: { k: 30, c: 5, g: 0.35 },
  loose: { k: 110, c: 10, g: 0 },
}
const STIFF: Pull = { k: 170, c: 1.7 * Math.sqrt(170), g: 0 }

interface Pull {
  k: number
  c: number
  g: number
}

interface ChainDefinition {
  side: Side
  leg: boolean
  bones: readonly [string, string, string]
  /** The rig joints whose difference is the last bone. */
  tip: readonly [string, string]
  masses: readonly [number, number, number]
  radii: readonly [number, number, number]
  speed: number
  /** Share of a hit on each bone that reaches the trunk. */
  transmit: readonly [number, number, number]
}

const arm = (side: Side): ChainDefinition => ({
  side,
  leg: false,
  bones: [`upperarm.${side}`, `forearm.${side}`, `hand.${side}`],
  tip: [`wrist_${side}`, `handEnd_${side}`],
  masses: [1.6, 1, 0.45],
  radii: [0.045, 0.035, 0.02],
  speed: 3.2,
  transmit: [0.5, 0.32, 0.18],
})
const leg = (side: Side): ChainDefinition => ({
  side,
  leg: true,
  bones: [`thigh.${side}`, `shin.${side}`, `foot.${side}`],
  tip: [`ankle_${side}`, `toeMid_${side}`],
  masses: [5, 2.5, 0.8],
  radii: [0.06, 0.05, 0.015],
  speed: 1.5,
  transmit: [0.7, 0.45, 0.25],
})
export const LIMB_CHAINS: Readonly<Record<T.LimbKey, ChainDefinition>> = {
  'arm.L': arm('L'),
  'arm.R': arm('R'),
  'leg.L': leg('L'),
  'leg.R': leg('R'),
}
export const LIMB_KEYS = Object.keys(LIMB_CHAINS) as T.LimbKey[]

export interface ChainGeometry {
  name: T.LimbKey
  def: ChainDefinition
  /** Skin indices of its bones, and of the bone that carries it. */
  ib: number[]
  ip: number
  /** From each joint to the next, at rest. */
  offs: Vector3[]
  dirs: Vector3[]
  len: number[]
  /** How high points 1 to 3 of a standing body stay above the ground. */
  floor: number[]
  lim: T.JointLimits[]
  limBroken: T.JointLimits[]
  invm: number[]
}

export interface ChainImpulse {
  j: number
  point: Vector3
  dir: Vector3
  speed: number
}

export interface Chain extends T.LimbChain {
  geo: ChainGeometry
  impulses: ChainImpulse[]
  tv: Vector3[]
  rad: number[]
  q: Quaternion[]
  radMode?: 'floor' | 'lying'
}

/** What a chain needs of the body that it hangs on. */
export interface ChainBody extends BodyPose {
  state: T.ReactorState
  shapes: BodyShapes
  permOf(key: T.LimbKey): number | undefined
}

/** Null when the skeleton lacks one of the limb's bones. */
export function chainGeometry(
  { rig: { J } }: Character,
  list: Bone[],
  idx: Record<string, number>,
  name: T.LimbKey,
): ChainGeometry | null {
  const def = LIMB_CHAINS[name]
  const ib = def.bones.map(bone => idx[bone])
  if (ib.includes(undefined as never)) return null
  const tip = J[def.tip[1]].clone().sub(J[def.tip[0]])
  const offs = [list[ib[1]].position.clone(), list[ib[2]].position.clone(), tip]
  return {
    name,
    def,
    ib,
    ip: list.indexOf(list[ib[0]].parent as Bone),
    offs,
    dirs: offs.map(off => off.clone().normalize()),
    len: offs.map(off => off.length()),
    floor: def.leg ? [def.radii[0], ...def.tip.map(joint => J[joint].y - 0.004)] : [...def.radii],
    lim: def.bones.map(bone => jointLimits(bone)!),
    limBroken: def.bones.map(bone => brokenJointLimits(bone)!),
    invm: [0, ...def.masses.map(mass => 1 / mass)],
  }
}

/** How high points 1 to 3 of a lying body stay above the ground. */
export const lyingRadii = ({ def }: ChainGeometry) => (def.leg ? LYING_LEG_RADII : def.radii)

const four = () => [new Vector3(), new Vector3(), new Vector3(), new Vector3()]

export function newChain(geo: ChainGeometry): Chain {
  return {
    geo,
    modes: ['loose', 'loose', 'loose'],
    t: 0,
    init: false,
    impulses: [],
    x: four(),
    xp: four(),
    v: four(),
    tgt: four(),
    tgtPrev: four(),
    tv: four(),
    pinPrev: new Vector3(),
    rad: [...geo.def.radii],
    q: [new Quaternion(), new Quaternion(), new Quaternion()],
  }
}

const _R = new Quaternion()
const _q = new Quaternion()
const _free = new Quaternion()
const _arc = new Quaternion()
const _world = new Quaternion()
const _dir = new Vector3()
const _to = new Vector3()
const _aim = new Vector3()
const _speeds = new Float64Array(4)

const carried = (body: ChainBody, { ip }: ChainGeometry, out: Quaternion) =>
  ip < 0 ? out.identity() : out.copy(body.Q[ip])

/** The animated limb, hung from the reacted body. */
export function chainTargets(body: ChainBody, { geo }: Chain, out: Vector3[]): void {
  out[0].copy(body.P[geo.ib[0]])
  carried(body, geo, _R)
  for (let k = 0; k < 3; k++) {
    _R.multiply(body.qa[geo.ib[k]])
    out[k + 1].copy(geo.offs[k]).applyQuaternion(_R).add(out[k])
  }
}

const _pull: Pull = { k: 0, c: 0, g: 0 }

export function params(mode: ChainMode, age: number): Pull {
  const soft = CHAIN_MODES[mode]
  const r = ease((age - SETTLE_START) / SETTLE_SPAN)
  _pull.k = lerp(soft.k, STIFF.k, r)
  _pull.c = lerp(soft.c, STIFF.c, r)
  _pull.g = soft.g * (1 - r)
  return _pull
}

/** A hit on one bone: the further along it, the more of it moves. */
export function chainImpulse({ x, v }: Chain, { j, point, dir, speed }: ChainImpulse): void {
  const bone = _dir.subVectors(x[j + 1], x[j])
  const u = clamp(_to.subVectors(point, x[j]).dot(bone) / Math.max(bone.lengthSq(), 1e-9), 0, 1)
  const d = 0.3 + 0.7 * u
  v[j + 1].addScaledVector(dir, speed * d)
  for (let k = j + 2; k < 4; k++) v[k].addScaledVector(dir, speed * d * 0.55)
  if (j > 0) v[j].addScaledVector(dir, speed * (1 - u) * 0.7)
}

/** Pushes a point out of trunk and thigh, at most so far at once. */
export function pushOut(
  body: ChainBody,
  { def: { side } }: ChainGeometry,
  point: Vector3,
  radius: number,
  most = Infinity,
): void {
  const { P, Q, idx, shapes } = body
  const { J } = body.c.rig
  const { spine, hips } = idx
  const thigh = idx[`thigh.${side}`]
  if (spine !== undefined) shapes.push('torso', P[spine], Q[spine], J.waist, point, radius, most)
  if (hips !== undefined) shapes.push('pelvis', P[hips], Q[hips], J.hips, point, radius, most)
  if (thigh !== undefined)
    shapes.push(`thigh_${side}`, P[thigh], Q[thigh], J[`hip_${side}`], point, radius, most)
}

export function stepChain(body: ChainBody, chain: Chain, dt: number): void {
  const { geo, x, xp, v, tgt, tgtPrev, tv } = chain
  const perm = body.permOf(geo.name)
  const p = perm ?? Infinity
  /** Points up to this one go where the animation wants them. */
  const driven = p < 3 && chain.t >= SETTLED ? p : 0

  chainTargets(body, chain, tgt)
  if (!chain.init) begin(body, chain)
  if (perm !== undefined) lieOn(chain, body.state === 'crawl' ? 'lying' : 'floor')
  for (const impulse of chain.impulses) chainImpulse(chain, impulse)
  chain.impulses.length = 0
  for (let k = 0; k < 4; k++) tv[k].subVectors(tgt[k], tgtPrev[k]).divideScalar(dt)

  const n = Math.max(1, Math.ceil(dt / SUBSTEP - 1e-6))
  const h = dt / n
  for (let i = 1; i <= n; i++) {
    const f = i / n
    for (let k = 1; k < 4; k++) {
      xp[k].copy(x[k])
      _aim.lerpVectors(tgtPrev[k], tgt[k], f)
      if (k <= driven) {
        x[k].copy(_aim)
        continue
      }
      const { k: stiff, c, g } = k - 1 >= p ? CHAIN_MODES.limp : params(chain.modes[k - 1], chain.t)
      _aim.sub(x[k]).multiplyScalar(stiff).addScaledVector(_to.subVectors(v[k], tv[k]), -c)
      _aim.y -= g * GRAVITY
      v[k].addScaledVector(_aim, h)
      x[k].addScaledVector(v[k], h)
    }
    xp[0].copy(x[0])
    x[0].lerpVectors(chain.pinPrev, tgt[0], f)
    keepLengths(chain, driven)
    liftFromGround(chain, driven)
    if (!geo.def.leg) {
      for (let k = driven + 1; k < 4; k++) {
        const hangs = k - 1 >= p || (chain.modes[k - 1] === 'limp' && chain.t < SETTLE_START)
        if (hangs) pushOut(body, geo, x[k], chain.rad[k - 1], OUT_SPEED * h)
      }
    }
    // A joint at its limit stops a point, it doesn't throw it: a limb dragged over the ground would flap.
    for (let k = 0; k < 4; k++) _speeds[k] = Math.min(TOP_SPEED, x[k].distanceTo(xp[k]) / h)
    turnBones(body, chain, p, UNBEND_SPEED * h)
    if (perm !== undefined) liftFromGround(chain, driven)
    for (let k = 0; k < 4; k++) {
      v[k].subVectors(x[k], xp[k]).divideScalar(h).clampLength(0, _speeds[k])
      if (k === 0 || x[k].y > chain.rad[k - 1] + 1e-4) continue
      const slide = Math.max(0, 1 - GROUND_FRICTION * h)
      v[k].x *= slide
      v[k].z *= slide
      v[k].y = Math.max(0, v[k].y)
    }
  }
  chain.pinPrev.copy(tgt[0])
  for (let k = 0; k < 4; k++) tgtPrev[k].copy(tgt[k])
  chain.t += dt
}

/** Writes the limb into its bones: the simulation at first, the animation once it has settled. */
export function renderChain(body: ChainBody, { geo, init, t, q }: Chain): void {
  if (!init) return
  const back = ease((t - SETTLE_START) / SETTLE_SPAN)
  const p = body.permOf(geo.name) ?? Infinity
  carried(body, geo, _R)
  carried(body, geo, _world)
  geo.ib.forEach((bone, k) => {
    _R.multiply(q[k])
    const { quaternion } = body.list[bone]
    if (k >= p) quaternion.copy(_world).invert().multiply(_R)
    else quaternion.copy(q[k]).slerp(body.qa[bone], back)
    _world.multiply(quaternion)
  })
}

function begin(body: ChainBody, chain: Chain): void {
  const { geo, x, v, tgt, tgtPrev, rad } = chain
  for (let k = 0; k < 4; k++) {
    x[k].copy(tgt[k])
    tgtPrev[k].copy(tgt[k])
    const bone = geo.ib[Math.min(k, 2)]
    if (body.hasPrev) v[k].subVectors(body.PA[bone], body.PAprev[bone]).divideScalar(body.lastStep)
    else v[k].set(0, 0, 0)
    // What already lies near the ground must not pop up.
    if (k > 0) rad[k - 1] = Math.min(geo.floor[k - 1], Math.max(0.004, tgt[k].y - 0.003))
  }
  chain.pinPrev.copy(tgt[0])
  chain.init = true
}

function lieOn(chain: Chain, mode: 'floor' | 'lying'): void {
  if (chain.radMode === mode) return
  chain.radMode = mode
  chain.rad = [...(mode === 'floor' ? chain.geo.floor : lyingRadii(chain.geo))]
}

function keepLengths({ geo, x }: Chain, driven: number): void {
  for (let pass = 0; pass < 2; pass++) {
    for (let k = 0; k < 3; k++) {
      const wa = k <= driven ? 0 : geo.invm[k]
      const wb = k + 1 <= driven ? 0 : geo.invm[k + 1]
      const d = _dir.subVectors(x[k + 1], x[k]).length()
      if (wa + wb === 0 || d < 1e-9) continue
      _dir.multiplyScalar((d - geo.len[k]) / (d * (wa + wb)))
      x[k].addScaledVector(_dir, wa)
      x[k + 1].addScaledVector(_dir, -wb)
    }
  }
}

function liftFromGround({ x, rad }: Chain, driven: number): void {
  for (let k = driven + 1; k < 4; k++) x[k].y = Math.max(x[k].y, rad[k - 1])
}

/** Turns the bones towards the points, as far as their joints allow, and sets the points on the bones' ends. */
function turnBones(body: ChainBody, { geo, x, q }: Chain, p: number, most: number): void {
  carried(body, geo, _R)
  for (let k = 0; k < 3; k++) {
    const animated = body.qa[geo.ib[k]]
    _world.copy(_R).multiply(animated)
    _to.subVectors(x[k + 1], x[k])
    if (_to.length() > 1e-6) {
      _dir.copy(geo.dirs[k]).applyQuaternion(_world)
      _world.premultiply(_arc.setFromUnitVectors(_dir, _to.normalize()))
    }
    q[k].copy(_q.copy(_R).invert().multiply(_world))
    _free.copy(q[k])
    if (clampEuler(q[k], k === p ? geo.limBroken[k] : geo.lim[k], animated)) {
      // Near a shoulder's pole the nearest allowed rotation may be far: the arm goes there, it doesn't leap.
      const way = _free.angleTo(q[k])
      if (way > most) q[k].copy(_free.slerp(q[k], most / way))
    }
    _R.multiply(q[k])
    x[k + 1].copy(geo.offs[k]).applyQuaternion(_R).add(x[k])
  }
}
