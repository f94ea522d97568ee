// A body without will: how a corpse falls and lies, and how a severed piece tumbles. Rigid clusters of
// particles, one for each body part, hang together at their joints; the bones follow the clusters.
import { type Bone, Euler, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import { BONE_INDEX, BONES } from '../characters/rig'
import type { Character, SegmentName, Side } from '../characters/types'
import { clamp, lerp } from '../shared/maths'
import { BodyShapes, OUT_SPEED } from './body-shapes'
import { jointLimits, TRUNK_LIMITS } from './joints'
import type * as T from './types'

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
const [SLEEP_SPEED, SLEEP_DELAY] = [0.05, 0.5]
/** Values that each angle takes when the reach of a joint is measured. */
const SAMPLES = 7
const SKIN_RADIUS = 0.012
/** How fast uneven ground may lift what got below it. */
const CLIMB_SPEED = 1.5
/** Ground that rises faster than this is a wall. */
const STEEP = 1.5
/** Uneven ground is taken as even between points this far apart: a body lies on a stair as on a ramp. */
const CELL = 0.28
/** A pose may begin beyond what its joints allow: it is brought back over this time, not at once. */
const SETTLE_TIME = 0.4
/** Flesh around a joint slows its turning: share lost in a second. */
const JOINT_FRICTION = 4
/** How far apart the knees get, in lengths of a thigh, and how near the neck gets to an ankle, in those of a leg. */
const [WIDEST_STRIDE, TIGHTEST_FOLD] = [1.35, 0.8]
/** Light points beside every joint: how far, and their share of the cluster's mass. They touch nothing. */
const GUIDE = { aside: 0.16, share: 0.1, least: 0.05 }
/** A guide's distance that may take more than this share of what is possible holds nothing. */
const LOOSE = 0.7

const DEATH = { head: 2.4, neck: 1.1, body: 0.25, knee: 1.1, hips: -0.6 }
const KICK = { reach: 0.25, speed: 2 }

// ------------------------------------------------------------------------------------------- layout

interface Place {
  bone: string
  radius: number
  mass: number
  joint?: string
  /** Or on the clothed skin: a body part, how far along it, and the angle around it. */
  skin?: [part: SegmentName, t: number, theta: number]
}
interface Segment {
  name: string
  parent: string | null
  pivot: string | null
  points: string[]
}

const RING = [0, Math.PI, Math.PI / 2, -Math.PI / 2]
const ring = (name: string) => RING.map((_, i) => name + i)

const PLACES = new Map<string, Place>()
const onJoint = (name: string, bone: string, joint: string, radius: number, mass: number) =>
  PLACES.set(name, { bone, radius, mass, joint })
const onSkin = (name: string, bone: string, part: string, t: number, theta: number, mass: number) =>
  PLACES.set(name, { bone, radius: SKIN_RADIUS, mass, skin: [part as SegmentName, t, theta] })
const onRing = (name: string, bone: string, part: string, t: number, mass: number) =>
  RING.forEach((theta, i) => void onSkin(name + i, bone, part, t, theta, mass))

onJoint('waist', 'hips', 'waist', 0.09, 3)
onRing('pelvis', 'hips', 'pelvis', 0.45, 1.5)
onJoint('neck', 'spine', 'neck', 0.045, 2)
onRing('chest', 'spine', 'torso', 0.6, 2.5)
onSkin('belly0', 'spine', 'torso', 0.22, 0, 2)
onSkin('belly1', 'spine', 'torso', 0.22, Math.PI, 2)
onJoint('top', 'head', 'headTop', 0.02, 0.8)
onRing('skull', 'head', 'head', 0.55, 0.8)
onSkin('chin', 'head', 'head', 0.15, 0, 0.5)

const SEGMENTS: Segment[] = [
  { name: 'hips', parent: null, pivot: null, points: ['waist', 'hip.L', 'hip.R', ...ring('pelvis')] },
  {
    name: 'spine',
    parent: 'hips',
    pivot: 'waist',
    points: ['neck', 'shoulder.L', 'shoulder.R', ...ring('chest'), 'belly0', 'belly1'],
  },
  { name: 'head', parent: 'spine', pivot: 'neck', points: ['top', ...ring('skull'), 'chin'] },
]

for (const side of ['L', 'R'] satisfies Side[]) {
  const joint = (name: string, bone: string, at: string, radius: number, mass: number) =>
    onJoint(`${name}.${side}`, bone, `${at}_${side}`, radius, mass)
  const limb = (name: string, t: number, theta: number, mass: number, kind: string) =>
    onSkin(`${name}.${side}`, `${kind}.${side}`, `${kind}_${side}`, t, theta, mass)
  joint('hip', 'hips', 'hip', 0.07, 4)
  joint('shoulder', 'spine', 'shoulder', 0.045, 3)
  joint('elbow', `upperarm.${side}`, 'elbow', 0.035, 1.5)
  joint('wrist', `forearm.${side}`, 'wrist', 0.025, 0.8)
  joint('hand', `hand.${side}`, 'handEnd', 0.015, 0.25)
  joint('knee', `thigh.${side}`, 'knee', 0.05, 5)
  joint('ankle', `shin.${side}`, 'ankle', 0.035, 2)
  joint('toe', `foot.${side}`, 'toeMid', 0.02, 0.3)
  limb('bicep', 0.5, 0, 0.6, 'upperarm')
  limb('fore', 0.45, 0, 0.4, 'forearm')
  limb('palm', 0.5, 0, 0.15, 'hand')
  limb('quad', 0.5, 0, 2, 'thigh')
  limb('tibia', 0.3, 0, 1, 'shin')
  onSkin(`sole0.${side}`, `foot.${side}`, `foot_${side}`, 0.12, Math.PI, 0.3)
  onSkin(`sole1.${side}`, `foot.${side}`, `foot_${side}`, 0.85, Math.PI, 0.3)

  const segment = (name: string, parent: string, pivot: string, ...points: string[]) =>
    SEGMENTS.push({
      name: `${name}.${side}`,
      parent: parent.includes('.') ? parent + side : parent,
      pivot: `${pivot}.${side}`,
      points: points.map(point => `${point}.${side}`),
    })
  segment('upperarm', 'spine', 'shoulder', 'elbow', 'bicep')
  segment('forearm', 'upperarm.', 'elbow', 'wrist', 'fore')
  segment('hand', 'forearm.', 'wrist', 'hand', 'palm')
  segment('thigh', 'hips', 'hip', 'knee', 'quad')
  segment('shin', 'thigh.', 'knee', 'ankle', 'tibia')
  segment('foot', 'shin.', 'ankle', 'toe', 'sole0', 'sole1')
}

const KEPT_OUT = new Set(['elbow', 'wrist', 'hand', 'fore'].flatMap(name => [`${name}.L`, `${name}.R`]))

// ------------------------------------------------------------------------------------------- ragdoll

/** A rigid cluster: it holds `pts` and its pivot, which belongs to its parent. */
export interface RagdollBody {
  name: string
  /** Skin index of its bone. */
  bi: number
  pivot: number
  pts: number[]
  lim: T.JointLimits | null
  parent: number
  /** Of each point, at rest, from the pivot; for a root from `restC`. */
  rest: Vector3[]
  restC: Vector3
  R: Quaternion
  /** Where a root's centre of mass is now. */
  c: Vector3
}

export interface RagdollOptions {
  /** The segments of a severed piece. */
  only?: ReadonlySet<string>
  cuts?: T.RagdollCut[]
}

/** Height of the ground under a point, in the ragdoll's own frame. */
export type GroundUnder = (x: number, y: number, z: number) => number

const _a = new Vector3()
const _b = new Vector3()
const _q = new Quaternion()
const _turn = new Quaternion()
const _worldQ = BONES.map(() => new Quaternion())
const _worldP = BONES.map(() => new Vector3())

/** Measures a body's joints ahead of its death, whose frame has enough to do. */
export function measureJoints(character: Character): void {
  const P = BONES.map(({ joint }) => (joint ? character.rig.J[joint] : new Vector3()))
  const Q = BONES.map(() => new Quaternion())
  new Ragdoll(character, { P, Q, Pp: P, Qp: Q, dt: 0 }, jointLimits, null)
}

export class Ragdoll implements T.Ragdoll {
  readonly key: Record<string, number> = {}
  readonly bodies: RagdollBody[] = []
  readonly B: Record<string, RagdollBody> = {}
  readonly root: RagdollBody
  readonly arms: number[] = []
  readonly head: Vector3[]
  readonly bind: Vector3[] = []
  readonly r: number[] = []
  readonly m: number[] = []
  readonly w: number[] = []
  readonly x: Vector3[] = []
  readonly xp: Vector3[] = []
  readonly v: Vector3[] = []
  readonly links: [a: number, b: number, distance: number][] = []
  readonly limits: [a: number, b: number, min: number, max: number][] = []
  quiet = 0
  asleep = false
  t = 0
  floorY = 0
  vmax = Infinity
  /** Uneven ground; without it the ground is the plane `floorY`. */
  ground: GroundUnder | null = null

  /** How far each limit was overstepped by the pose that the body started from. */
  private readonly slack: number[] = []
  private readonly floors: number[] = []
  /** Uneven ground under the body, as far as it was asked for. */
  private readonly heights = new Map<number, number>()

  constructor(
    readonly c: Character,
    pose: T.ShownPose,
    limitsOf: T.LimitsOf,
    readonly shapes: BodyShapes | null = new BodyShapes(c),
    { only, cuts = [] }: RagdollOptions = {},
  ) {
    this.head = BONES.map(({ joint }) => (joint ? c.rig.J[joint].clone() : new Vector3()))
    this.layOut(limitsOf, cuts, only)
    this.root = this.bodies.find(body => body.pivot < 0)!
    this.takePose(pose)
    for (const body of this.bodies) this.measureRest(body, pose)
    this.tie()
    this.fit()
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
      if (near > 0 && !this.isGuide(i)) this.v[i].addScaledVector(dir, KICK.speed * strength * near)
    })
    this.wake()
  }

  wake(): void {
    this.asleep = false
    this.quiet = 0
    this.vmax = Infinity
  }

  update(step: number): void {
    const dt = clamp(step, 0, LONGEST_STEP)
    if (this.asleep || !(dt > 0)) return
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
    const heights = this.x.map((x, i) => x.y - this.floorY - this.r[i])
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

  private layOut(limitsOf: T.LimitsOf, cuts: T.RagdollCut[], only?: ReadonlySet<string>): void {
    const cutOf = new Map(cuts.map(cut => [cut.bone, cut]))
    const gone = new Set<string>()
    for (const { name, parent, pivot, points } of SEGMENTS) {
      const above = parent && cutOf.get(parent)
      if (parent && (gone.has(parent) || (above && !above.piece))) gone.add(name)
      if (gone.has(name) || (only && !only.has(name))) continue
      const cut = cutOf.get(name)
      const stump = cut ? [this.addCut('cut:', cut, cut.C), this.addCut('cutF:', cut, cut.F)] : []
      const rooted = !pivot || cut?.piece
      const body: RagdollBody = {
        name,
        bi: BONE_INDEX[name],
        pivot: rooted ? -1 : this.addPoint(pivot),
        pts: cut && !cut.piece ? stump : [...stump, ...points.map(point => this.addPoint(point))],
        lim: name in TRUNK_LIMITS ? TRUNK_LIMITS[name as keyof typeof TRUNK_LIMITS] : limitsOf(name),
        parent: rooted ? -1 : this.bodies.findIndex(other => other.name === parent),
        rest: [],
        restC: new Vector3(),
        R: new Quaternion(),
        c: new Vector3(),
      }
      this.addGuides(body)
      this.bodies.push(body)
      this.B[name] = body
    }
    for (const [name, i] of Object.entries(this.key)) if (KEPT_OUT.has(name)) this.arms.push(i)
  }

  private addPoint(name: string): number {
    const { bone, radius, mass, joint, skin } = PLACES.get(name)!
    const [part, t, theta] = skin ?? []
    const at = () => (joint ? this.c.rig.J[joint].clone() : this.c.parts[part!].point(t!, theta!))
    return this.add(name, bone, at, radius, mass)
  }

  /**
   * The points of a limb lie almost in a line, and distances between such lines let a knee bend forwards and a
   * foot turn backwards. Guides beside the joint tell these apart: three on the parent, and one on the limb,
   * which stays on the first while the joint turns about its main axis.
   */
  private addGuides(body: RagdollBody): void {
    const parent = this.bodies[body.parent]
    if (!parent) return
    const out = body.name.endsWith('.R') ? -GUIDE.aside : GUIDE.aside
    const add = (to: RagdollBody, name: string, x: number, z: number) => {
      const mass = to.pts.reduce((sum, i) => sum + (this.isGuide(i) ? 0 : this.m[i]), 0) * GUIDE.share
      const at = () => this.bind[body.pivot].clone().add(_a.set(x, 0, z))
      to.pts.push(this.add(`${name}:${body.name}`, to.name, at, -Infinity, Math.max(GUIDE.least, mass)))
    }
    add(body, 'own', out, 0)
    add(parent, 'out', out, 0)
    add(parent, 'in', -out, 0)
    add(parent, 'front', 0, GUIDE.aside)
  }

  private isGuide(i: number): boolean {
    return this.r[i] < 0
  }

  private addCut(kind: 'cut:' | 'cutF:', { bone, r, piece }: T.RagdollCut, at: Vector3): number {
    const core = kind === 'cut:'
    const mass = !core ? 0.3 : piece ? 0.6 : 1
    return this.add(kind + bone, bone, () => at.clone(), core ? r : SKIN_RADIUS, mass)
  }

  private add(name: string, bone: string, at: () => Vector3, radius: number, mass: number): number {
    const known = this.key[name]
    if (known !== undefined) return known
    const i = this.x.length
    this.key[name] = i
    this.bind.push(at())
    this.r.push(radius)
    this.m.push(mass)
    this.w.push(1 / mass)
    this.x.push(new Vector3())
    this.xp.push(new Vector3())
    this.v.push(new Vector3())
    this.boneOf.push(BONE_INDEX[bone])
    return i
  }
  private readonly boneOf: number[] = []

  /** Every particle where its bone carries it, as fast as it came there. */
  private takePose({ P, Q, Pp = P, Qp = Q, dt }: T.ShownPose): void {
    const span = dt > 1e-4 ? dt : 1 / 60
    this.bind.forEach((bind, i) => {
      const bone = this.boneOf[i]
      const local = _a.subVectors(bind, this.head[bone])
      this.x[i].copy(local).applyQuaternion(Q[bone]).add(P[bone])
      const before = local.applyQuaternion(Qp[bone]).add(Pp[bone])
      this.v[i].subVectors(this.x[i], before).divideScalar(span).clampLength(0, TOP_START_SPEED)
    })
  }

  private measureRest(body: RagdollBody, { Q }: T.ShownPose): void {
    const { pivot, pts, restC } = body
    if (pivot < 0) {
      let mass = 0
      for (const i of pts) {
        restC.addScaledVector(this.bind[i], this.m[i])
        mass += this.m[i]
      }
      restC.divideScalar(mass)
    } else restC.copy(this.bind[pivot])
    body.rest = pts.map(i => this.bind[i].clone().sub(restC))
    body.R.copy(Q[body.bi])
  }

  /** Rigid links within each cluster; between clusters the distances that their joint allows. */
  private tie(): void {
    for (const body of this.bodies) {
      const own = clusterOf(body)
      own.forEach((a, k) => {
        for (const b of own.slice(k + 1)) this.links.push([a, b, this.bind[a].distanceTo(this.bind[b])])
      })
      if (body.parent >= 0 && body.lim) this.tieToParent(body, body.lim)
    }
    this.tieLegs()
    for (const [a, b, min, max] of this.limits) {
      const d = this.x[a].distanceTo(this.x[b])
      this.slack.push(Math.max(0, min - d, d - max))
    }
  }

  /** Legs lie beside or across each other, not in one another; nobody lands in the splits or folds up flat. */
  private tieLegs(): void {
    const { key, r } = this
    const between = (a: string, b: string, min: number, max = Infinity) => {
      if (a in key && b in key) this.limits.push([key[a], key[b], min, max])
    }
    const [hip, knee, ankle] = ['thigh.L', 'shin.L', 'foot.L'].map(bone => this.head[BONE_INDEX[bone]])
    for (const left of ['knee', 'ankle'])
      for (const right of ['knee', 'ankle']) {
        const apart = r[key[`${left}.L`]] + r[key[`${right}.R`]]
        const widest = left === right && left === 'knee' ? WIDEST_STRIDE * hip.distanceTo(knee) : Infinity
        between(`${left}.L`, `${right}.R`, apart, widest)
      }
    for (const side of ['L', 'R']) between('neck', `ankle.${side}`, TIGHTEST_FOLD * hip.distanceTo(ankle))
  }

  private tieToParent(body: RagdollBody, lim: T.JointLimits): void {
    const names = Object.keys(this.key)
    const known = rangesOf(this.c, lim)
    const others = clusterOf(this.bodies[body.parent]).filter(i => i !== body.pivot)
    body.pts.forEach((b, k) => {
      const rest = body.rest[k]
      for (const a of others) {
        const from = _b.subVectors(this.bind[a], body.restC)
        const pair = `${names[a]} ${names[b]}`
        const range = known.get(pair) ?? measureRange(from, rest, lim)
        // Every cut has its own place.
        if (!pair.includes('cut')) known.set(pair, range)
        const [min, max] = range
        const possible = 2 * Math.min(from.length(), rest.length())
        if ((this.isGuide(a) || this.isGuide(b)) && max - min > LOOSE * possible) continue
        this.limits.push([a, b, min, max])
      }
    })
  }

  // -------------------------------------------------------------------------------------- simulation

  private keepAboveGround(i: number, h: number): void {
    const x = this.x[i]
    const r = this.r[i]
    if (!this.ground) {
      this.floors[i] = this.floorY
      x.y = Math.max(x.y, this.floorY + r)
      return
    }
    let floor = this.heightAt(x)
    if (x.y < floor + r) {
      // Slopes carry a particle, the side of a step stops it, and what got under the ground comes up slowly.
      const before = this.xp[i]
      const gone = Math.hypot(x.x - before.x, x.z - before.z)
      const below = this.heightAt(before)
      if (floor - below > STEEP * gone) {
        x.x = before.x
        x.z = before.z
        floor = below
      }
      x.y = clamp(floor + r, x.y, Math.max(x.y, before.y + STEEP * gone + CLIMB_SPEED * h))
    }
    this.floors[i] = floor
  }

  private heightAt({ x, y, z }: Vector3): number {
    const [u, w] = [x / CELL, z / CELL]
    const [i, j] = [Math.floor(u), Math.floor(w)]
    const near = lerp(this.cornerHeight(i, j, y), this.cornerHeight(i + 1, j, y), u - i)
    const far = lerp(this.cornerHeight(i, j + 1, y), this.cornerHeight(i + 1, j + 1, y), u - i)
    return lerp(near, far, w - j)
  }

  private cornerHeight(i: number, j: number, y: number): number {
    const key = i * 65536 + j
    let height = this.heights.get(key)
    if (height === undefined) {
      height = evened(this.ground!, i * CELL, y, j * CELL)
      this.heights.set(key, height)
    }
    return height
  }

  private substep(h: number): void {
    const { x, xp, v } = this
    for (let i = 0; i < x.length; i++) {
      xp[i].copy(x[i])
      v[i].y -= GRAVITY * h
      x[i].addScaledVector(v[i], h)
    }
    for (let n = 0; n < ITERATIONS; n++) {
      this.holdTogether()
      this.keepOutOfBody(h)
      for (let i = 0; i < x.length; i++) if (!this.isGuide(i)) this.keepAboveGround(i, h)
    }
    this.fit()
    this.readSpeeds(h)
  }

  private holdTogether(): void {
    for (let k = 0; k < this.links.length; k++) {
      const link = this.links[k]
      this.stretch(link[0], link[1], link[2], link[2])
    }
    const grace = Math.max(0, 1 - this.t / SETTLE_TIME)
    for (let k = 0; k < this.limits.length; k++) {
      const limit = this.limits[k]
      const slack = this.slack[k] * grace
      this.stretch(limit[0], limit[1], limit[2] - slack, limit[3] + slack)
    }
  }

  private stretch(a: number, b: number, min: number, max: number): void {
    const p = this.x[a]
    const q = this.x[b]
    const dx = q.x - p.x
    const dy = q.y - p.y
    const dz = q.z - p.z
    const d = Math.sqrt(dx * dx + dy * dy + dz * dz)
    const wanted = clamp(d, min, max)
    if (wanted === d || d < 1e-9) return
    const wa = this.w[a]
    const wb = this.w[b]
    const k = (d - wanted) / (d * (wa + wb))
    p.x += dx * k * wa
    p.y += dy * k * wa
    p.z += dz * k * wa
    q.x -= dx * k * wb
    q.y -= dy * k * wb
    q.z -= dz * k * wb
  }

  private keepOutOfBody(h: number): void {
    const { hips, spine } = this.B
    if (!this.shapes || !hips || !spine) return
    const waist = this.x[spine.pivot]
    const hipsAt = this.rootHead(_b)
    const most = (OUT_SPEED * h) / ITERATIONS
    for (const i of this.arms) {
      const [x, r] = [this.x[i], this.r[i]]
      this.shapes.push('torso', waist, spine.R, this.head[spine.bi], x, r, most)
      this.shapes.push('pelvis', hipsAt, hips.R, this.head[hips.bi], x, r, most)
    }
  }

  /** Turns every cluster's frame to where its particles are. */
  private fit(): void {
    for (const body of this.bodies) {
      const { pivot, pts, rest, c } = body
      if (pivot < 0) {
        c.set(0, 0, 0)
        let mass = 0
        for (const i of pts) {
          c.addScaledVector(this.x[i], this.m[i])
          mass += this.m[i]
        }
        c.divideScalar(mass)
      } else c.copy(this.x[pivot])
      extractRotation(pts, rest, c, this.x, this.m, body.R)
    }
  }

  /** Flesh around a joint slows its turning. */
  private rub(h: number): void {
    const share = Math.min(1, JOINT_FRICTION * h)
    for (let i = 0; i < this.limits.length; i++) {
      const a = this.limits[i][0]
      const b = this.limits[i][1]
      const p = this.x[a]
      const q = this.x[b]
      const u = this.v[a]
      const v = this.v[b]
      const dx = q.x - p.x
      const dy = q.y - p.y
      const dz = q.z - p.z
      const d2 = dx * dx + dy * dy + dz * dz
      if (d2 < 1e-6) continue
      const k =
        (share * ((v.x - u.x) * dx + (v.y - u.y) * dy + (v.z - u.z) * dz)) / (d2 * (this.w[a] + this.w[b]))
      const [ka, kb] = [k * this.w[a], k * this.w[b]]
      u.x += dx * ka
      u.y += dy * ka
      u.z += dz * ka
      v.x -= dx * kb
      v.y -= dy * kb
      v.z -= dz * kb
    }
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
      if (grounded && Math.hypot(x[i].x - xp[i].x, x[i].z - xp[i].z) < STICK_SPEED * h) {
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
      if (!this.isGuide(i)) fastest = Math.max(fastest, v[i].length())
    }
    this.rub(h)
    this.vmax = fastest
    this.quiet = fastest < SLEEP_SPEED ? this.quiet + h : 0
    this.asleep = this.quiet > SLEEP_DELAY
  }
}

/** The mean height within a cell; where that is a stair, the height of its edges. */
function evened(ground: GroundUnder, x: number, y: number, z: number): number {
  const here = ground(x, y, z)
  let height = here
  for (const [dx, dz] of [
    [CELL / 4, 0],
    [0, CELL / 4],
  ]) {
    const line = [-2, -1, 0, 1, 2].map(k => ground(x + k * dx, y, z + k * dz))
    const steps = line.slice(1).map((h, k) => Math.abs(h - line[k]))
    const even = Math.abs(line[4] - line[0]) / 4
    height += line.reduce((sum, h) => sum + h) / 5 - here
    height += Math.min(0.1, (2 / 3) * (Math.max(...steps) - even))
  }
  return height
}

function clusterOf({ pivot, pts }: RagdollBody): number[] {
  return pivot < 0 ? pts : [pivot, ...pts]
}

type Range = readonly [min: number, max: number]
const ranges = new WeakMap<Character, Map<T.JointLimits, Map<string, Range>>>()

/** What was measured on a body before, by the names of two particles. */
function rangesOf(character: Character, lim: T.JointLimits): Map<string, Range> {
  const joints = ranges.get(character) ?? new Map<T.JointLimits, Map<string, Range>>()
  ranges.set(character, joints)
  const known = joints.get(lim) ?? new Map<string, Range>()
  joints.set(lim, known)
  return known
}

/** The nearest and the farthest that a point comes to `from` while it turns about the origin within its limits. */
function measureRange({ x, y, z }: Vector3, rest: Vector3, lim: T.JointLimits): Range {
  const turns = sampledTurns(lim)
  let [min, max] = [Infinity, 0]
  for (let i = 0; i < turns.length; i += 9) {
    const dx = turns[i] * rest.x + turns[i + 1] * rest.y + turns[i + 2] * rest.z - x
    const dy = turns[i + 3] * rest.x + turns[i + 4] * rest.y + turns[i + 5] * rest.z - y
    const dz = turns[i + 6] * rest.x + turns[i + 7] * rest.y + turns[i + 8] * rest.z - z
    const d2 = dx * dx + dy * dy + dz * dz
    if (d2 < min) min = d2
    if (d2 > max) max = d2
  }
  return [Math.sqrt(min), Math.sqrt(max)]
}

const turnsOf = new WeakMap<T.JointLimits, Float64Array>()

/** Rotations all over what a joint allows, as rows of matrices. */
function sampledTurns(limits: T.JointLimits): Float64Array {
  const known = turnsOf.get(limits)
  if (known) return known
  const turns = new Float64Array(SAMPLES ** 3 * 9)
  const at = ([low, high]: readonly [number, number], i: number) => lerp(low, high, i / (SAMPLES - 1))
  const matrix = new Matrix4()
  for (let n = 0; n < SAMPLES ** 3; n++) {
    const [i, j, k] = [Math.floor(n / SAMPLES ** 2), Math.floor(n / SAMPLES) % SAMPLES, n % SAMPLES]
    const e = matrix.makeRotationFromEuler(
      new Euler(at(limits.x, i), at(limits.y, j), at(limits.z, k)),
    ).elements
    turns.set([e[0], e[4], e[8], e[1], e[5], e[9], e[2], e[6], e[10]], 9 * n)
  }
  turnsOf.set(limits, turns)
  return turns
}

/**
 * Turns `R` until it carries the rest offsets onto the particles as well as one rotation can: a few steps from
 * where it was (Müller, Bender, Chentanez, Macklin 2016).
 */
function extractRotation(
  pts: number[],
  rest: Vector3[],
  from: Vector3,
  x: Vector3[],
  m: number[],
  R: Quaternion,
): void {
  const [a0, a1, a2] = _columns
  for (const column of _columns) column.set(0, 0, 0)
  pts.forEach((i, k) => {
    _a.subVectors(x[i], from).multiplyScalar(m[i])
    a0.addScaledVector(_a, rest[k].x)
    a1.addScaledVector(_a, rest[k].y)
    a2.addScaledVector(_a, rest[k].z)
  })
  for (let n = 0; n < 12; n++) {
    _omega.set(0, 0, 0)
    let dots = 0
    for (let k = 0; k < 3; k++) {
      _a.set(k === 0 ? 1 : 0, k === 1 ? 1 : 0, k === 2 ? 1 : 0).applyQuaternion(R)
      dots += _a.dot(_columns[k])
      _omega.add(_a.cross(_columns[k]))
    }
    _omega.divideScalar(Math.abs(dots) + 1e-12)
    const angle = _omega.length()
    if (angle < 1e-7) break
    R.premultiply(_turn.setFromAxisAngle(_omega.divideScalar(angle), angle)).normalize()
  }
}
const _columns = [new Vector3(), new Vector3(), new Vector3()]
const _omega = new Vector3()
