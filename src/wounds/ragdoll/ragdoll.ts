// A body without will: how a corpse falls and lies, and how a severed piece tumbles. Rigid clusters of
// particles, one for each body part, hang together at their joints; the bones follow the clusters.
import { type Bone, type Object3D, Quaternion, Vector3 } from 'three'
import { BONES } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { clamp } from '../../shared/maths'
import type * as T from '../types'
import { BodyShapes, OUT_SPEED } from './body-shapes'
import { jointLimits, type Range, TRUNK_LIMITS } from './joints'
import { RagdollBody } from './ragdoll-body'
import { GroundContact, LimbContact } from './ragdoll-contacts'
import { STEEP, type UnevenGround } from './ragdoll-ground'
import { RagdollJoint } from './ragdoll-joint'
import { layOut, type Particle, type RagdollOptions } from './ragdoll-layout'
import type { Walls } from './ragdoll-walls'

export { BodyShapes } from './body-shapes'
export { brokenJointLimits, jointLimits } from './joints'

const SUBSTEP = 1 / 240
const LONGEST_STEP = 0.05
const ITERATIONS = 4
const GRAVITY = 9.81
/** Share of its speed that a particle loses in a second; the second one when hardly anything moves any more. */
const [DAMPING, CALM_DAMPING] = [0.35, 4]
const CALM_SPEED = 0.3
const GROUND_FRICTION = 28
/** A particle on the ground that would creep slower than this stays where it is. */
const STICK_SPEED = 0.25
const TOP_SPEED = 12
const TOP_START_SPEED = 4
const [SLEEP_SPEED, SLEEP_SPAN, SLEEP_DELAY] = [0.05, 0.1, 0.5]
/** A limb caught on an edge may never find its rest. */
const LONGEST_WAKE = 10
/** How fast uneven ground may lift what got below it. */
const CLIMB_SPEED = 1.5
/** A pose may begin past its joints' ranges, or in the ground: it is brought back over this time, not at once. */
const SETTLE_TIME = 0.4
/** How far apart the knees get, in lengths of a thigh. */
const WIDEST_STRIDE = 1.35
/**
 * A body that slows down with its pelvis this high, squatting, on knees and forehead or arched over its heels, is tipped
 * over: from what age, below what speed, and for how many seconds in all; by what acceleration for each metre that a
 * part of it is above its middle; and by what acceleration of its feet, before a wall.
 */
const TOPPLE = { height: 0.1, after: 0.7, speed: 0.6, time: 1.5, tilt: 110, slip: 30 }

const DEATH = { head: 2.4, neck: 1.1, body: 0.25, knee: 1.1, hips: -0.6 }
const KICK = { reach: 0.25, speed: 2 }
const KEPT_OUT = /^(elbow|wrist|hand|fore)\./

const _a = new Vector3()
const _b = new Vector3()
const _q = new Quaternion()
const _turn = new Quaternion()
const _worldQ = BONES.map(() => new Quaternion())
const _worldP = BONES.map(() => new Vector3())

/** Two particles that stay between two distances; `slack` is how far the first pose was outside them. */
interface Tie {
  a: number
  b: number
  min: number
  max: number
  slack: number
}

/** By body and segment, the distances that its joints allow, as long as they are whole and have their usual limits. */
const reaches = new WeakMap<Character, Map<string, Range[][]>>()

const jointOf = (segment: string, limitsOf: T.LimitsOf): T.JointLimits | null =>
  segment === 'spine' || segment === 'head' ? TRUNK_LIMITS[segment] : limitsOf(segment)

/** Measures a body's skin and joints ahead of its death, whose frame has enough to do. */
export function measureBody(character: Character): void {
  const P = BONES.map(({ joint }) => (joint ? character.rig.J[joint] : new Vector3()))
  const Q = BONES.map(() => new Quaternion())
  new Ragdoll(character, { P, Q, Pp: P, Qp: Q, dt: 0 }, jointLimits, null)
}

export class Ragdoll implements T.Ragdoll {
  readonly key: Record<string, number> = {}
  readonly bodies: RagdollBody[]
  readonly B: Record<string, RagdollBody> = {}
  readonly root: RagdollBody
  readonly arms: number[] = []
  readonly head: Vector3[]
  readonly bind: Vector3[]
  readonly r: number[]
  readonly m: number[]
  readonly w: number[]
  readonly x: Vector3[]
  readonly xp: Vector3[]
  readonly v: Vector3[]
  /** Within each cluster; and between clusters, as their joint allows. */
  readonly links: Tie[] = []
  readonly limits: Tie[] = []
  readonly joints: RagdollJoint[] = []
  quiet = 0
  asleep = false
  t = 0
  floorY = 0
  vmax = Infinity
  /** Without it the ground is the plane `floorY`. */
  ground: UnevenGround | null = null
  walls: Walls | null = null

  private readonly skins: GroundContact[]
  private readonly limbs: LimbContact[]
  /** By particle: the ground under it, and how deep it was in there at first. */
  private readonly floors: Float64Array
  private readonly sunk: Float64Array
  /** By particle: how deep it was in the trunk at first, as the arms of the stout are. */
  private readonly tucked: Float64Array
  /** Where the particles were when the present span of quiet began. */
  private readonly lay: Vector3[]
  /** Falls from 1 to 0 while the first pose is brought back. */
  private grace = 1
  private woke = 0
  /** For how long it was tipped, and whether to its left or right. */
  private toppled = 0
  private lean = 0
  /** All but the arms, which would be flung. */
  private readonly bulk: number[]

  constructor(
    readonly c: Character,
    pose: T.ShownPose,
    limitsOf: T.LimitsOf,
    readonly shapes: BodyShapes | null = new BodyShapes(c),
    options: RagdollOptions = {},
  ) {
    const { particles, segments } = layOut(c, options)
    this.head = BONES.map(({ joint }) => (joint ? c.rig.J[joint].clone() : new Vector3()))
    this.bind = particles.map(({ bind }) => bind)
    this.r = particles.map(({ radius }) => radius)
    this.m = particles.map(({ mass }) => mass)
    this.w = particles.map(({ mass }) => 1 / mass)
    this.x = particles.map(particle => this.carried(particle, pose.P, pose.Q))
    this.xp = particles.map(particle => this.carried(particle, pose.Pp ?? pose.P, pose.Qp ?? pose.Q))
    const span = pose.dt > 1e-4 ? pose.dt : 1 / 60
    this.v = this.x.map((x, i) =>
      x.clone().sub(this.xp[i]).divideScalar(span).clampLength(0, TOP_START_SPEED),
    )
    this.lay = this.x.map(x => x.clone())
    this.floors = new Float64Array(particles.length)
    this.sunk = new Float64Array(particles.length)
    this.tucked = new Float64Array(particles.length)
    particles.forEach(({ name }, i) => {
      this.key[name] = i
      if (KEPT_OUT.test(name)) this.arms.push(i)
    })

    this.bodies = segments.map(segment => new RagdollBody(segment, particles, this.x))
    this.root = this.bodies.find(body => body.pivot < 0)!
    this.bulk = this.bodies.flatMap(({ name, pts }) => (/arm|hand/.test(name) ? [] : pts))
    for (const body of this.bodies) {
      this.B[body.name] = body
      body.face(pose.Q[body.bi])
      body.fit()
      this.link(body)
      const limits = jointOf(body.name, limitsOf)
      const parent = this.bodies[body.parent]
      const above = this.joints.find(joint => joint.body === parent)
      if (parent && limits) this.join(new RagdollJoint(parent, body, limits, above))
    }
    this.tieKnees()
    this.skins = this.bodies.map(body => new GroundContact(body))
    this.limbs = LimbContact.among(this.B)
    for (const i of this.arms) this.tucked[i] = this.outOfTrunk(this.x[i].clone(), this.r[i], Infinity)
  }

  kill({ dir, strength = 1, head = 1 }: { dir?: Vector3; strength?: number; head?: number }): void {
    if (dir) {
      for (const v of this.v) v.addScaledVector(dir, DEATH.body * strength)
      for (const i of this.B.head?.pts ?? []) this.v[i].addScaledVector(dir, DEATH.head * strength * head)
      const neck = this.B.head?.pivot ?? -1
      if (neck >= 0) this.v[neck].addScaledVector(dir, DEATH.neck * strength * head)
    }
    const { hips } = this.B
    if (hips) {
      const forward = _a.set(0, 0, 1).applyQuaternion(hips.R).setY(0).normalize()
      for (const side of ['L', 'R']) {
        const knee = this.key[`knee.${side}`]
        if (knee === undefined) continue
        const ahead = DEATH.knee * (0.85 + 0.3 * Math.random())
        const aside = (Math.random() - 0.5) * 0.5
        this.v[knee].x += forward.x * ahead + forward.z * aside
        this.v[knee].z += forward.z * ahead - forward.x * aside
      }
      for (const i of hips.pts) this.v[i].y += DEATH.hips
    }
    this.wake()
  }

  push(velocity: Vector3, spin = 0): void {
    const axis = _a.set(Math.random() - 0.5, Math.random() - 0.5, Math.random() - 0.5).normalize()
    this.x.forEach((x, i) => {
      const around = _b.subVectors(x, this.root.c).cross(axis)
      this.v[i].add(velocity).addScaledVector(around, spin)
    })
    this.wake()
  }

  kick({ point, dir, strength = 1 }: T.HitRecord): void {
    if (!point || !dir) return
    this.x.forEach((x, i) => {
      const near = 1 - x.distanceTo(point) / KICK.reach
      if (near > 0) this.v[i].addScaledVector(dir, KICK.speed * strength * near)
    })
    this.wake()
  }

  wake(): void {
    this.asleep = false
    this.quiet = 0
    this.woke = this.t
    this.vmax = Infinity
  }

  update(step: number): void {
    const dt = clamp(step, 0, LONGEST_STEP)
    if (this.asleep || !(dt > 0)) return
    if (this.vmax > CALM_SPEED) this.walls?.look()
    const n = Math.max(1, Math.ceil(dt / SUBSTEP - 1e-6))
    for (let i = 0; i < n && !this.asleep; i++) this.substep(dt / n)
    this.t += dt
  }

  /** Where the joint of the root's bone is. */
  rootHead(out: Vector3): Vector3 {
    const { bi, restC, R, c } = this.root
    return out.subVectors(this.head[bi], restC).applyQuaternion(R).add(c)
  }

  /** Poses a skeleton whose bones come parents first. */
  apply(bones: Bone[]): void {
    bones.forEach((bone, i) => {
      const parent = bone.parent ? bones.indexOf(bone.parent as Bone) : -1
      const body = this.B[bone.name]
      const parentQ = parent < 0 ? _q.identity() : _q.copy(_worldQ[parent])
      if (body === this.root) {
        this.rootHead(bone.position)
        if (parent >= 0) {
          bone.position.sub(_worldP[parent]).applyQuaternion(_turn.copy(parentQ).invert())
        }
      }
      if (body) bone.quaternion.copy(parentQ).invert().multiply(body.R).normalize()
      _worldQ[i].copy(parentQ).multiply(bone.quaternion)
      _worldP[i].copy(bone.position).applyQuaternion(parentQ)
      if (parent >= 0) _worldP[i].add(_worldP[parent])
    })
  }

  /** Poses loose objects, one for each bone of `order`, in the ragdoll's own frame. */
  applyWorld(objects: (Object3D | undefined)[], order: number[], parentOf: number[]): void {
    for (const i of order) {
      const object = objects[i]
      if (!object) continue
      const body = this.B[BONES[i].name]
      if (body === this.root) {
        this.rootHead(object.position)
        object.quaternion.copy(body.R)
        continue
      }
      const parent = objects[parentOf[i]]
      if (!parent) continue
      object.quaternion.copy(body ? body.R : parent.quaternion)
      object.position
        .subVectors(this.head[i], this.head[parentOf[i]])
        .applyQuaternion(parent.quaternion)
        .add(parent.position)
    }
  }

  debug(): object {
    const rounded = (p: Vector3) => p.toArray().map(x => Number(x.toFixed(3)))
    const heights = this.x.map((x, i) => x.y - (this.ground?.heightAt(x) ?? this.floorY) - this.r[i])
    const top = this.x[this.key.top]
    return {
      t: Number(this.t.toFixed(2)),
      asleep: this.asleep,
      vmax: Number(this.vmax.toFixed(3)),
      lowest: Number(Math.min(...heights).toFixed(4)),
      root: rounded(this.root.c),
      hips: rounded(this.root.c),
      head: top ? rounded(top) : null,
    }
  }

  // ------------------------------------------------------------------------------------ construction

  /** Where its bone puts a particle. */
  private carried({ bind, bi }: Particle, P: Vector3[], Q: Quaternion[]): Vector3 {
    return bind.clone().sub(this.head[bi]).applyQuaternion(Q[bi]).add(P[bi])
  }

  private link({ cluster }: RagdollBody): void {
    cluster.forEach((a, k) => {
      for (const b of cluster.slice(k + 1)) {
        const distance = this.bind[a].distanceTo(this.bind[b])
        this.links.push(this.tie(a, b, distance, distance))
      }
    })
  }

  private join(joint: RagdollJoint): void {
    const whole =
      joint.limits === jointOf(joint.body.name, jointLimits) &&
      !this.isCut(joint.body) &&
      !this.isCut(joint.parent)
    const { name, pivot, pts } = joint.body
    const fromPivot = (i: number) => this.bind[i].clone().sub(this.bind[pivot])
    const others = joint.parent.cluster.filter(i => i !== pivot)
    const arms = others.map(fromPivot)
    const measured = reaches.get(this.c) ?? new Map<string, Range[][]>()
    reaches.set(this.c, measured)
    const ranges = (whole && measured.get(name)) || pts.map(b => joint.reach(fromPivot(b), arms))
    if (whole) measured.set(name, ranges)
    pts.forEach((b, i) => {
      for (const [k, [min, max]] of ranges[i].entries()) this.limits.push(this.tie(others[k], b, min, max))
    })
    this.joints.push(joint)
  }

  private isCut({ name }: RagdollBody): boolean {
    return `cut:${name}` in this.key
  }

  /** Nobody who dies in mid-stride lands in the splits. */
  private tieKnees(): void {
    const { key, bind } = this
    const [left, right, hip] = [key['knee.L'], key['knee.R'], key['hip.L']]
    if (left === undefined || right === undefined || hip === undefined) return
    this.limits.push(this.tie(left, right, 0, WIDEST_STRIDE * bind[left].distanceTo(bind[hip])))
  }

  private tie(a: number, b: number, min: number, max: number): Tie {
    const distance = this.x[a].distanceTo(this.x[b])
    return { a, b, min, max, slack: Math.max(0, min - distance, distance - max) }
  }

  // -------------------------------------------------------------------------------------- simulation

  private substep(h: number): void {
    const { x, xp, v, bodies, joints } = this
    if (this.grace === 1) this.findGround()
    this.grace = Math.max(0, this.grace - h / SETTLE_TIME)
    this.topple(h)
    for (let i = 0; i < x.length; i++) {
      xp[i].copy(x[i])
      v[i].y -= GRAVITY * h
      x[i].addScaledVector(v[i], h)
    }
    for (const body of bodies) body.mark()
    for (let n = 0; n < ITERATIONS; n++) {
      this.stretch(this.links)
      this.stretch(this.limits)
      for (const body of bodies) {
        body.fit()
        body.stiffen()
      }
      if (n === 0) for (const joint of joints) joint.soften(h)
      for (const joint of joints) joint.hold(this.grace)
      for (const pair of this.limbs) pair.press(this.grace)
      this.keepOutOfBody(h)
      for (const skin of this.skins) this.layDown(skin)
      for (let i = 0; i < x.length; i++) {
        this.keepAboveGround(i, h)
        this.walls?.hold(i, xp[i], this.r[i], h)
      }
    }
    for (const body of bodies) {
      body.fit()
      body.recover()
    }
    this.readSpeeds(h)
    this.doze(h)
  }

  /** Stiff joints and sticky ground would hold a balance that no dead body keeps. */
  private topple(h: number): void {
    const { hips } = this.B
    if (!hips || this.t < TOPPLE.after || this.toppled > TOPPLE.time) return
    if (this.v[this.key.waist].length() > TOPPLE.speed) return
    for (const i of hips.pts) if (this.x[i].y - this.r[i] - this.floors[i] < TOPPLE.height) return
    this.toppled += h
    const wall = this.walls?.facing(hips)
    if (wall) {
      // Against a wall it sits down: its feet slip away.
      for (const side of ['L', 'R'])
        for (const i of this.B[`foot.${side}`]?.cluster ?? [])
          this.v[i].addScaledVector(wall, TOPPLE.slip * h)
      return
    }
    // Who squats sits down backwards, everybody else rolls onto his side.
    const squats = this.squats()
    const way = _a.setFromMatrix3Column(hips.frame, squats ? 2 : 0)
    const lean = squats ? -1 : (this.lean ||= way.y < 0 ? 1 : -1)
    way.y = 0
    // What is low gives way by as much as what is high goes over: pulled by its pelvis alone, a body that lies wider
    // than it is high slides along as it is.
    let [mass, moment] = [0, 0]
    for (const i of this.bulk) {
      mass += this.m[i]
      moment += this.m[i] * this.x[i].y
    }
    const middle = moment / mass
    for (const i of this.bulk) this.v[i].addScaledVector(way, lean * TOPPLE.tilt * (this.x[i].y - middle) * h)
  }

  /** On both feet, its knees higher than its hips. */
  private squats(): boolean {
    const { x, key } = this
    const bent = (knee?: number, hip?: number) => x[knee!]?.y > x[hip!]?.y
    return bent(key['knee.L'], key['hip.L']) && bent(key['knee.R'], key['hip.R'])
  }

  private stretch(ties: Tie[]): void {
    const { x, w, grace } = this
    for (let n = 0; n < ties.length; n++) {
      const { a, b, min, max, slack } = ties[n]
      const p = x[a]
      const q = x[b]
      const dx = q.x - p.x
      const dy = q.y - p.y
      const dz = q.z - p.z
      const d = Math.sqrt(dx * dx + dy * dy + dz * dz)
      const wanted = clamp(d, min - slack * grace, max + slack * grace)
      if (wanted === d || d < 1e-9) continue
      const k = (d - wanted) / (d * (w[a] + w[b]))
      p.x += dx * k * w[a]
      p.y += dy * k * w[a]
      p.z += dz * k * w[a]
      q.x -= dx * k * w[b]
      q.y -= dy * k * w[b]
      q.z -= dz * k * w[b]
    }
  }

  private keepOutOfBody(h: number): void {
    for (const i of this.arms) {
      const margin = this.r[i] - this.tucked[i] * this.grace
      this.outOfTrunk(this.x[i], margin, (OUT_SPEED * h) / ITERATIONS, this.m[i])
    }
  }

  /**
   * Moves a point out of torso and pelvis, and tells how far. They take the push that they give to a `mass`: else
   * a body that lies on its arm would drive itself along.
   */
  private outOfTrunk(x: Vector3, margin: number, most: number, mass = 0): number {
    const { hips, spine } = this.B
    if (!this.shapes || !hips || !spine) return 0
    let moved = 0
    for (let k = 0; k < 2; k++) {
      const body = k ? hips : spine
      const joint = k ? this.rootHead(_b) : this.x[spine.pivot]
      _a.copy(x)
      if (!this.shapes.push(k ? 'pelvis' : 'torso', joint, body.R, this.head[body.bi], x, margin, most))
        continue
      moved += _a.sub(x).length()
      body.shove(_b.subVectors(x, body.c), _a.multiplyScalar(mass))
    }
    return moved
  }

  /** Before the first substep, when the ground is known. */
  private findGround(): void {
    this.x.forEach((x, i) => {
      this.floors[i] = this.ground?.heightAt(x) ?? this.floorY
      this.sunk[i] = this.ground?.steep ? 0 : Math.max(0, this.floors[i] + this.r[i] - x.y)
    })
    for (const skin of this.skins) this.layDown(skin)
  }

  private layDown(skin: GroundContact): void {
    let floor = this.ground ? -Infinity : this.floorY
    if (this.ground) for (const i of skin.body.cluster) floor = Math.max(floor, this.floors[i])
    skin.press(floor, this.ground, this.grace)
  }

  private keepAboveGround(i: number, h: number): void {
    const { ground } = this
    const x = this.x[i]
    const r = this.r[i] - this.sunk[i] * this.grace
    let floor = ground ? ground.heightAt(x) : this.floorY
    if (!ground) x.y = Math.max(x.y, floor + r)
    else if (x.y < floor + r) {
      // Slopes carry a particle, the side of a step stops it, and what got under the ground comes up slowly.
      const before = this.xp[i]
      const gone = Math.sqrt((x.x - before.x) ** 2 + (x.z - before.z) ** 2)
      const below = ground.heightAt(before)
      if (floor - below > STEEP * gone) {
        x.x = before.x
        x.z = before.z
        floor = below
      }
      x.y = clamp(floor + r, x.y, Math.max(x.y, before.y + STEEP * gone + CLIMB_SPEED * h))
    }
    this.floors[i] = floor
  }

  private readSpeeds(h: number): void {
    const { x, xp, v } = this
    const kept = 1 - (this.vmax < CALM_SPEED ? CALM_DAMPING : DAMPING) * h
    let fastest = 0
    for (let i = 0; i < x.length; i++) {
      if (!Number.isFinite(x[i].x + x[i].y + x[i].z)) {
        x[i].copy(xp[i])
        v[i].set(0, 0, 0)
        continue
      }
      const grounded = x[i].y <= this.floors[i] + this.r[i] + 1e-4
      if (grounded && (x[i].x - xp[i].x) ** 2 + (x[i].z - xp[i].z) ** 2 < (STICK_SPEED * h) ** 2) {
        x[i].x = xp[i].x
        x[i].z = xp[i].z
      }
      v[i].subVectors(x[i], xp[i]).divideScalar(h)
      if (grounded) {
        const slide = Math.max(0, 1 - GROUND_FRICTION * h)
        v[i].x *= slide
        v[i].z *= slide
      }
      v[i].multiplyScalar(kept).clampLength(0, TOP_SPEED)
      fastest = Math.max(fastest, v[i].length())
    }
    this.vmax = fastest
  }

  /** Speed is taken over a span here: a finger that sticks and slips by a millimetre keeps nobody awake. */
  private doze(h: number): void {
    const { x, lay } = this
    let strayed = false
    for (let i = 0; i < x.length; i++) strayed ||= x[i].distanceTo(lay[i]) > SLEEP_SPEED * SLEEP_SPAN
    const spans = Math.floor(this.quiet / SLEEP_SPAN)
    this.quiet = strayed ? 0 : this.quiet + h
    if (strayed || this.quiet / SLEEP_SPAN >= spans + 1) for (let i = 0; i < x.length; i++) lay[i].copy(x[i])
    this.asleep = this.quiet > SLEEP_DELAY || this.t - this.woke > LONGEST_WAKE
  }
}
