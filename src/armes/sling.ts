// Long guns on a back: where each lies closest, the strap that carries it, and the way it takes from there
// into the hands. Built once for a character and its gun, in the body's bind space.

import {
  type BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  Matrix4,
  type Mesh,
  MeshLambertMaterial,
  type Object3D,
  Quaternion,
  SkinnedMesh,
  Uint16BufferAttribute,
  Vector3,
} from 'three'
import type { Character, Side } from '../characters/types'
import { clamp, mod } from '../shared/maths'
import { handOn } from './aim'
import type { BySide, CarriedGun, GunFrame, HandFrame, SlungGun, Triple } from './types'

export const SLING = {
  mounts: {
    R: { tilt: 0.5, muzzle: [-0.05, 0.25] },
    L: { tilt: 0.47, muzzle: [-0.04, 0.27] },
  } as BySide<{ tilt: number; muzzle: [number, number] }>,
  /** Least clearance between gun and back. */
  gap: 0.016,
  /** The hips count this much further back: they swing. */
  hips: 0.025,
  strap: { w: 0.042, gap: 0.006, step: 0.005 },
  color: '#1c1916',
}

/** The hand that takes a gun from the back; directions of a right hand in bind space. */
export const GRAB = {
  palm: [-0.95, -0.05, -0.3] as Triple,
  fingers: [0.15, -0.45, -0.88] as Triple,
  depth: 0.03,
  reach: 0.045,
  /** Share of the way from the muzzle to where the other hand holds the gun. */
  at: 0.4,
}

const BACK_CELL = 0.01
const COLUMNS = 120
const ROWS = 150
const BACK_X = -0.6
const BACK_Y = 0.6
const SAMPLE = 0.006
/** Shares of the way that the carry path's segments take. */
const CARRY_SEGMENTS = [0.17, 0.3, 0.28, 0.25]
/** Places round a strap, and to how many of them on either side each one yields. */
const BINS = 120
const STRAP_EASE = 7
const ORIGIN = new Vector3()

/** What a strap or a gun never lies on. */
const LIMBS = /^(thigh|shin|foot|forearm|hand|fingers|lock)\./

interface Anchor {
  q: Quaternion
  /** The carrying hand. */
  p: Vector3
  a: number
}

const _m = new Matrix4()
const _p = new Vector3()
const _q = new Quaternion()
const _scale = new Vector3()

/** The rotation whose z axis is `forward`, its y axis as near to `up` as that allows. */
function lookAlong(forward: Vector3, up: Vector3): Quaternion {
  const z = forward.clone().normalize()
  const y = up.clone().addScaledVector(z, -up.dot(z)).normalize()
  const x = new Vector3().crossVectors(y, z)
  return new Quaternion().setFromRotationMatrix(_m.makeBasis(x, y, z))
}

/** The edges of what is seen of a gun, every centimetre, in the frame of its root. */
function edgePoints(root: Object3D): Vector3[] {
  const found: Vector3[] = []
  const corners = [new Vector3(), new Vector3(), new Vector3()]
  root.updateWorldMatrix(true, true)
  const toRoot = root.matrixWorld.clone().invert()
  root.traverseVisible(o => {
    const { isMesh, geometry } = o as Mesh
    if (!isMesh) return
    const { index, attributes } = geometry
    const position = attributes.position as BufferAttribute
    const place = new Matrix4().multiplyMatrices(toRoot, o.matrixWorld)
    for (let i = 0; i + 2 < (index ?? position).count; i += 3) {
      corners.forEach((c, k) => {
        c.fromBufferAttribute(position, index ? index.getX(i + k) : i + k).applyMatrix4(place)
      })
      for (let k = 0; k < 3; k++) {
        const [a, b] = [corners[k], corners[(k + 1) % 3]]
        const steps = Math.ceil(a.distanceTo(b) / BACK_CELL)
        for (let n = 1; n < steps; n++) found.push(new Vector3().lerpVectors(a, b, n / steps))
      }
    }
  })
  return found
}

export class Sling {
  /** Takes bind space into the spine's frame. */
  readonly toSpine: Matrix4
  /** By cell the z of what lies furthest back; infinite where nothing is. */
  readonly grid = new Float32Array(COLUMNS * ROWS).fill(Infinity)
  readonly mounts: SlingMount[] = []
  /** The same, each cell with its neighbours. */
  private readonly near = new Float32Array(COLUMNS * ROWS).fill(Infinity)
  private readonly names: string[]

  constructor(readonly dada: Character) {
    const { skeleton, mesh, bones } = dada
    this.names = skeleton.bones.map(b => b.name)
    const spine = skeleton.bones.indexOf(bones.spine)
    this.toSpine = skeleton.boneInverses[spine].clone().multiply(mesh.bindMatrix)
    this.surface((p, bone) => {
      if (p.z < 0.06) this.lower(p.x, p.y, p.z - (bone === 'hips' ? SLING.hips : 0))
    })
  }

  /** The caller hangs the gun's root on the mount's group. */
  add(gun: SlungGun, side: Side = 'R'): SlingMount {
    const mount = new SlingMount(this, gun, side)
    this.mounts.push(mount)
    const { q, p } = mount.bind
    for (const points of [mount.pts, mount.edges]) {
      for (const point of points) {
        _p.copy(point).applyQuaternion(q).add(p)
        this.lower(_p.x, _p.y, _p.z)
      }
    }
    return mount
  }

  /** Whether straps and guns lie on this part of the body. */
  keep(bone: string, top: number): boolean {
    const { J } = this.dada.rig
    if (LIMBS.test(bone)) return false
    if (bone.startsWith('upperarm.')) return top > J.shoulder_R.y + 0.02
    if (bone === 'head') return top < J.neck.y + 0.05
    return true
  }

  cell(x: number, y: number): number {
    const i = Math.floor((x - BACK_X) / BACK_CELL)
    const j = Math.floor((y - BACK_Y) / BACK_CELL)
    return i < 0 || j < 0 || i >= COLUMNS || j >= ROWS ? -1 : j * COLUMNS + i
  }

  /** Depth of the back within a centimetre of a point. */
  back(x: number, y: number): number {
    const cell = this.cell(x, y)
    return cell < 0 ? Infinity : this.near[cell]
  }

  private lower(x: number, y: number, z: number): void {
    const cell = this.cell(x, y)
    if (cell < 0 || z >= this.grid[cell]) return
    this.grid[cell] = z
    for (let i = -1; i <= 1; i++) {
      for (let j = -1; j <= 1; j++) {
        const around = this.cell(x + i * BACK_CELL, y + j * BACK_CELL)
        if (around >= 0) this.near[around] = Math.min(this.near[around], z)
      }
    }
  }

  /** The bone that moves a vertex most. */
  boneOf(vertex: number): string {
    const { skinIndex, skinWeight } = this.dada.mesh.geometry.attributes
    let best = 0
    for (let k = 1; k < 4; k++) {
      if (skinWeight.getComponent(vertex, k) > skinWeight.getComponent(vertex, best)) best = k
    }
    return this.names[skinIndex.getComponent(vertex, best)]
  }

  /** Walks over the kept skin in steps of 6 mm. */
  surface(visit: (point: Vector3, bone: string) => void): void {
    const { geometry } = this.dada.mesh
    const { index } = geometry
    const position = geometry.attributes.position as BufferAttribute
    const [a, b, c, p] = [new Vector3(), new Vector3(), new Vector3(), new Vector3()]
    const count = index ? index.count : position.count
    for (let i = 0; i + 2 < count; i += 3) {
      const corners = [i, i + 1, i + 2].map(k => (index ? index.getX(k) : k))
      a.fromBufferAttribute(position, corners[0])
      b.fromBufferAttribute(position, corners[1])
      c.fromBufferAttribute(position, corners[2])
      const bone = this.boneOf(corners[0])
      if (!this.keep(bone, Math.max(a.y, b.y, c.y))) continue
      const edge = Math.max(a.distanceTo(b), b.distanceTo(c), c.distanceTo(a))
      const d = Math.max(1, Math.ceil(edge / SAMPLE))
      for (let s = 0; s <= d; s++) {
        for (let t = 0; t <= d - s; t++) {
          p.copy(a)
            .multiplyScalar(1 - (s + t) / d)
            .addScaledVector(b, s / d)
            .addScaledVector(c, t / d)
          visit(p, bone)
        }
      }
    }
  }
}

export class SlingMount {
  readonly hand: Side
  readonly pts: Vector3[]
  /** Points along the edges between them: a barrel has no vertex on its way. */
  readonly edges: Vector3[]
  /** On the spine bone: what hangs here at the identity lies on the back. */
  readonly group = new Group()
  /** The gun at rest, in bind space, and the tilt that was chosen. */
  readonly bind: { q: Quaternion; p: Vector3; beta: number }
  readonly strap: SkinnedMesh<BufferGeometry, MeshLambertMaterial>
  /** In the gun's frame: the point that the hand grabs, and the hand on it. */
  readonly grabAt: Vector3
  readonly grab: HandFrame
  /** First four stations of the way to the hands, in the spine's frame. */
  readonly keys: Anchor[]

  private readonly sign: number
  private readonly end: Anchor = { q: new Quaternion(), p: new Vector3(), a: 1 }
  private readonly carried: CarriedGun = { q: new Quaternion(), p: new Vector3(), a: 0 }

  constructor(
    readonly sling: Sling,
    readonly gun: SlungGun,
    readonly side: Side,
  ) {
    this.hand = side
    this.sign = side === 'R' ? 1 : -1
    this.pts = gun.hull()
    this.edges = edgePoints(gun.root)
    this.bind = this.place()
    const { bones } = sling.dada
    this.group.name = `${gun.root.name} dans le dos`
    this.group.matrix.compose(this.bind.p, this.bind.q, _scale.setScalar(1)).premultiply(sling.toSpine)
    this.group.matrix.decompose(this.group.position, this.group.quaternion, this.group.scale)
    bones.spine.add(this.group)
    this.strap = this.buildStrap(sling.mounts.length)
    sling.dada.root.add(this.strap)

    this.grabAt = gun.muzzle.clone().lerp(gun.support, GRAB.at)
    const toGun = this.bind.q.clone().invert()
    const inGun = (v: Triple) => this.mirror(v).applyQuaternion(toGun).toArray()
    this.grab = handOn(side, this.grabAt, { ...GRAB, palm: inGun(GRAB.palm), fingers: inGun(GRAB.fingers) })
    this.keys = this.buildKeys()
  }

  mirror([x, y, z]: Triple): Vector3 {
    return new Vector3(this.sign * x, y, z)
  }

  /**
   * The gun on its way: `t` 0 on the back, 1 at `target`, held there at `hold` (in the gun's frame). The answer
   * is good until the next call.
   */
  path(t: number, target: GunFrame, hold: Vector3 = ORIGIN): CarriedGun {
    const { spine } = this.sling.dada.bones
    const { end, carried } = this
    spine.matrixWorld.decompose(_p, _q, _scale)
    end.q.copy(_q).invert().multiply(target.q)
    end.p.copy(hold).applyQuaternion(target.q).add(target.p).applyMatrix4(_m.copy(spine.matrixWorld).invert())

    let left = clamp(t, 0, 1)
    let i = 0
    while (i < 3 && left > CARRY_SEGMENTS[i]) left -= CARRY_SEGMENTS[i++]
    const f = Math.min(1, left / CARRY_SEGMENTS[i])
    const key = (k: number) => (k > 3 ? end : this.keys[Math.max(0, k)])
    const [from, to] = [key(i), key(i + 1)]
    const f2 = f * f
    const f3 = f2 * f
    carried.p
      .set(0, 0, 0)
      .addScaledVector(key(i - 1).p, -0.5 * f3 + f2 - 0.5 * f)
      .addScaledVector(from.p, 1.5 * f3 - 2.5 * f2 + 1)
      .addScaledVector(to.p, -1.5 * f3 + 2 * f2 + 0.5 * f)
      .addScaledVector(key(i + 2).p, 0.5 * f3 - 0.5 * f2)
      .applyMatrix4(spine.matrixWorld)
    carried.q.slerpQuaternions(from.q, to.q, f).premultiply(_q)
    carried.a = from.a + (to.a - from.a) * f2 * (3 - 2 * f)
    carried.p.sub(_p.copy(this.grabAt).lerp(hold, carried.a).applyQuaternion(carried.q))
    return carried
  }

  /** The tilt at which the gun lies closest along the back. */
  private place(): { q: Quaternion; p: Vector3; beta: number } {
    const { sling, gun, sign, side } = this
    const { tilt, muzzle } = SLING.mounts[side]
    const shoulder = sling.dada.rig.J[`shoulder_${side}`]
    const look = lookAlong(
      new Vector3(-sign * Math.sin(tilt), Math.cos(tilt), 0),
      new Vector3(sign * Math.cos(tilt), Math.sin(tilt), 0),
    )
    const top = new Vector3(shoulder.x - sign * muzzle[0], shoulder.y + muzzle[1], 0)
    let best = { q: look, p: top.clone(), beta: 0 }
    let lowest = Infinity
    for (let k = 0; k < 18; k++) {
      const beta = -0.3 + 0.03 * k
      const q = new Quaternion().setFromAxisAngle(_p.set(1, 0, 0), beta).multiply(look)
      const p = top.clone().sub(_p.copy(gun.muzzle).applyQuaternion(q))
      let shift = Infinity
      let sum = 0
      let count = 0
      for (const point of this.pts) {
        _p.copy(point).applyQuaternion(q).add(p)
        const back = sling.back(_p.x, _p.y)
        if (back === Infinity) continue
        shift = Math.min(shift, back - SLING.gap - _p.z)
        sum += back - _p.z
        count++
      }
      if (!count) continue
      for (const point of this.edges) {
        _p.copy(point).applyQuaternion(q).add(p)
        shift = Math.min(shift, sling.back(_p.x, _p.y) - SLING.gap - _p.z)
      }
      const score = sum / count - shift
      if (score >= lowest) continue
      lowest = score
      p.z += shift
      best = { q, p, beta }
    }
    if (lowest === Infinity) {
      // Over no part of the back: behind all of it.
      const rear = Math.min(0, ...sling.grid)
      const front = Math.max(...this.pts.map(v => _p.copy(v).applyQuaternion(best.q).z))
      best.p.sub(_p.copy(gun.muzzle).applyQuaternion(best.q))
      best.p.z = rear - SLING.gap - front
    }
    return best
  }

  /** From the gun's shoulder to the opposite hip, over whatever the body wears. */
  private buildStrap(rank: number): SkinnedMesh<BufferGeometry, MeshLambertMaterial> {
    const { sling, sign } = this
    const { J } = sling.dada.rig
    const { w, gap, step } = SLING.strap
    const top = new Vector3(sign * 0.5 * J.shoulder_R.x, J.neck.y - 0.02, 0)
    const bottom = new Vector3(sign * (J.hip_L.x + 0.07), J.hips.y - 0.03, 0)
    const front = new Vector3(0, 0, 1)
    const along = top.clone().sub(bottom).normalize()
    const across = new Vector3().crossVectors(front, along).normalize()
    const centre = top.clone().add(bottom).multiplyScalar(0.5).setZ(-0.01)

    let bins = new Float64Array(BINS)
    sling.surface(p => {
      _p.subVectors(p, centre)
      if (Math.abs(_p.dot(across)) > w / 2 + 0.012) return
      const [u, v] = [_p.dot(front), _p.dot(along)]
      const bin = Math.floor(mod(Math.atan2(v, u) / (2 * Math.PI), 1) * BINS) % BINS
      bins[bin] = Math.max(bins[bin], Math.hypot(u, v))
    })
    const at = (i: number) => bins[mod(i, BINS)]
    for (let i = 0; i < BINS; i++) {
      for (let k = 1; k < BINS / 2 && !bins[i]; k++) bins[i] = Math.max(at(i + k), at(i - k))
    }
    bins = bins.map((_, i) => Math.max(at(i - 2), at(i - 1), at(i), at(i + 1), at(i + 2)))

    const clearance = gap + rank * step
    const positions: number[] = []
    const faces: number[] = []
    for (let i = 0; i < BINS; i++) {
      const r = Math.max(at(i), (at(i - 1) + 2 * at(i) + at(i + 1)) / 4) + clearance
      const angle = ((i + 0.5) / BINS) * 2 * Math.PI
      _p.copy(centre)
        .addScaledVector(front, Math.cos(angle) * r)
        .addScaledVector(along, Math.sin(angle) * r)
        .addScaledVector(across, -w / 2)
      positions.push(..._p)
      positions.push(..._p.addScaledVector(across, w))
      const j = (i + 1) % BINS
      faces.push(2 * i, 2 * j, 2 * i + 1, 2 * i + 1, 2 * j, 2 * j + 1)
    }
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new Float32BufferAttribute(positions, 3))
    geometry.setIndex(faces)
    this.skinLikeBody(geometry)
    geometry.computeVertexNormals()
    const material = new MeshLambertMaterial({ color: SLING.color, side: DoubleSide, flatShading: true })
    const strap = new SkinnedMesh(geometry, material)
    strap.name = 'bandoulière'
    strap.castShadow = strap.receiveShadow = true
    strap.frustumCulled = false
    strap.bind(sling.dada.skeleton, sling.dada.mesh.bindMatrix)
    return strap
  }

  /**
   * The strap moves with the body's nearest vertices. A trunk turns on its hips like a block on a block: over
   * the waist the strap passes from one to the other little by little, or it would break into steps.
   */
  private skinLikeBody(geometry: BufferGeometry): void {
    const { sling } = this
    const { position, skinIndex, skinWeight } = sling.dada.mesh.geometry.attributes
    const kept: number[] = []
    for (let v = 0; v < position.count; v++) {
      if (sling.keep(sling.boneOf(v), position.getY(v))) kept.push(v)
    }
    const skin = Float32Array.from(kept.flatMap(v => [position.getX(v), position.getY(v), position.getZ(v)]))
    const strap = geometry.attributes.position.array
    const nearest = Array.from({ length: strap.length / 3 }, (_, i) => {
      const [x, y, z] = [strap[3 * i], strap[3 * i + 1], strap[3 * i + 2]]
      let best = 0
      let least = Infinity
      for (let k = 0; k < skin.length; k += 3) {
        const d = (skin[k] - x) ** 2 + (skin[k + 1] - y) ** 2 + (skin[k + 2] - z) ** 2
        if (d >= least) continue
        least = d
        best = k / 3
      }
      return kept[best]
    })
    const bones: number[] = []
    const weights: number[] = []
    for (let bin = 0; bin < BINS; bin++) {
      const sum = new Map<number, number>()
      for (let i = 2 * (bin - STRAP_EASE); i < 2 * (bin + STRAP_EASE + 1); i++) {
        const v = nearest[mod(i, 2 * BINS)]
        for (let k = 0; k < 4; k++) {
          const bone = skinIndex.getComponent(v, k)
          sum.set(bone, (sum.get(bone) ?? 0) + skinWeight.getComponent(v, k))
        }
      }
      const strongest = [...sum].sort((a, b) => b[1] - a[1]).slice(0, 4)
      while (strongest.length < 4) strongest.push([0, 0])
      const total = strongest.reduce((all, [, weight]) => all + weight, 0)
      // Both edges of the band alike: it stays flat.
      for (let edge = 0; edge < 2; edge++) {
        for (const [bone, weight] of strongest) {
          bones.push(bone)
          weights.push(weight / total)
        }
      }
    }
    geometry.setAttribute('skinIndex', new Uint16BufferAttribute(bones, 4))
    geometry.setAttribute('skinWeight', new Float32BufferAttribute(weights, 4))
  }

  /** On the back; slid up out of the strap; over the shoulder; in front of the chest. */
  private buildKeys(): Anchor[] {
    const { toSpine, dada } = this.sling
    const { q, p } = this.bind
    const turn = new Quaternion().setFromRotationMatrix(toSpine)
    const shoulder = dada.rig.J[`shoulder_${this.side}`]
    const rest = turn.clone().multiply(q)
    const grabbed = this.grabAt.clone().applyQuaternion(q).add(p)
    const slid = new Vector3(0, 0, 0.13)
      .applyQuaternion(q)
      .add(grabbed)
      .add(_p.set(0, 0.02, -0.05))
    const key = (direction: Triple, up: Triple, hand: Triple, a: number): Anchor => ({
      q: turn.clone().multiply(lookAlong(this.mirror(direction), this.mirror(up))),
      p: this.mirror(hand).add(shoulder).applyMatrix4(toSpine),
      a,
    })
    return [
      { q: rest, p: grabbed.applyMatrix4(toSpine), a: 0 },
      { q: rest, p: slid.applyMatrix4(toSpine), a: 0 },
      key([-0.45, 0.5, 0.74], [0.85, 0.3, 0.4], [0.03, 0.29, -0.02], 0),
      key([0.04, 0.12, 1], [0.15, 1, -0.1], [0.07, 0.11, 0.36], 1),
    ]
  }
}
