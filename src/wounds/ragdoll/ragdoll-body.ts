// One segment of a ragdoll: a rigid cluster of particles. It finds where its particles have carried it, and can be
// pushed and twisted as the solid that it stands for.
import { Line3, Matrix3, Matrix4, Quaternion, Vector3 } from 'three'
import { BONE_INDEX } from '../../characters/rig'
import { turnBy } from './joints'
import type { LaidSegment, Particle } from './ragdoll-layout'

/** kg m²: particles that lie in one line, as on a very short stump, would spin about it for nothing. */
const LEAST_INERTIA = 1e-4
/** A limb's particles lie near its centre line, its flesh around it: that rolls less readily, by this of m r². */
const ROLL = 1
/** The search for its turn ends with a step smaller than this, in radians, or after so many. */
const FIT = { enough: 0.01, steps: 12 }

const _arm = new Vector3()
const _torque = new Vector3()
const _spin = new Vector3()
const _move = new Vector3()
const _q = new Quaternion()
const _matrix = new Matrix4()
const _back = new Matrix3()

export class RagdollBody {
  readonly name: string
  /** Skin index of its bone. */
  readonly bi: number
  readonly parent: number
  readonly pivot: number
  readonly pts: number[]
  /** Its points and its pivot, which it shares with its parent. */
  readonly cluster: number[]
  readonly mass: number
  /** Centre of mass at rest; from there, at rest, the cluster, the skin, and the ends of the centre line. */
  readonly restC = new Vector3()
  readonly rest: Vector3[]
  readonly hull: Vector3[]
  readonly core: Vector3[]
  /** How far the skin reaches from the centre, and how far it lies from the centre line on average. */
  readonly reach: number
  readonly radius: number
  /** Centre and turn: now, and a substep ago. */
  readonly c = new Vector3()
  readonly R = new Quaternion()
  readonly cp = new Vector3()
  readonly Rp = new Quaternion()
  /** `R` as a matrix. */
  readonly frame = new Matrix3()
  /** Inverse inertia in the ragdoll's frame: what a torque turns it by. */
  readonly give = new Matrix3()

  /** The same at rest; and that of the particles alone. */
  private readonly restGive = new Matrix3()
  private readonly fitGive = new Matrix3()
  private readonly points: Vector3[]
  private readonly masses: number[]

  /** `x` holds the places of all the ragdoll's particles. */
  constructor({ name, parent, pivot, pts, hull, core }: LaidSegment, particles: Particle[], x: Vector3[]) {
    this.name = name
    this.bi = BONE_INDEX[name]
    this.parent = parent
    this.pivot = pivot
    this.pts = pts
    this.cluster = pivot < 0 ? pts : [pivot, ...pts]
    this.points = this.cluster.map(i => x[i])
    this.masses = this.cluster.map(i => particles[i].mass)
    this.mass = this.masses.reduce((sum, mass) => sum + mass)
    for (const i of this.cluster) this.restC.addScaledVector(particles[i].bind, particles[i].mass / this.mass)
    const centred = (point: Vector3) => point.clone().sub(this.restC)
    this.rest = this.cluster.map(i => centred(particles[i].bind))
    this.hull = hull.map(centred)
    this.core = core.map(centred)
    this.reach = Math.max(...this.hull.map(point => point.length()))

    const line = new Line3(...(this.core as [Vector3, Vector3]))
    const girth = this.hull.reduce(
      (sum, p) => sum + line.closestPointToPoint(p, false, _arm).distanceTo(p),
      0,
    )
    this.radius = girth / this.hull.length || 0

    const inertia = new Matrix3().multiplyScalar(LEAST_INERTIA)
    this.rest.forEach((arm, k) => {
      const own = this.masses[k] * arm.lengthSq()
      for (let i = 0; i < 9; i += 4) inertia.elements[i] += own
      addOuter(inertia, arm, -this.masses[k])
    })
    this.fitGive.copy(inertia).invert()
    if (name.includes('.'))
      addOuter(inertia, line.delta(_arm).normalize(), ROLL * this.mass * this.radius ** 2)
    this.restGive.copy(inertia).invert()
  }

  /** Remembers where it is, before a substep. */
  mark(): void {
    this.cp.copy(this.c)
    this.Rp.copy(this.R)
  }

  /** Goes back there when a substep has left it nowhere. */
  recover(): void {
    if (Number.isFinite(this.c.lengthSq() + this.R.w)) return
    this.c.copy(this.cp)
    this.face(this.Rp)
  }

  /**
   * Shape matching: moves and turns the segment, from where it was, until it lies on its particles as well as a
   * solid can. Each step is weighed by the inertia, or a thin limb's twist would lag behind.
   */
  fit(): void {
    const { c, points, masses, rest, frame } = this
    c.set(0, 0, 0)
    for (let k = 0; k < points.length; k++) c.addScaledVector(points[k], masses[k] / this.mass)
    for (let n = 0; n < FIT.steps; n++) {
      _torque.set(0, 0, 0)
      for (let k = 0; k < points.length; k++) {
        _arm.copy(rest[k]).applyMatrix3(frame).cross(_move.subVectors(points[k], c))
        _torque.addScaledVector(_arm, masses[k])
      }
      _torque.applyMatrix3(_back.copy(frame).transpose())
      this.turn(_spin.copy(_torque).applyMatrix3(this.fitGive).applyMatrix3(frame))
      if (_spin.lengthSq() < FIT.enough ** 2) break
    }
    this.give.multiplyMatrices(frame, this.restGive).multiply(_back.copy(frame).transpose())
  }

  /** Sets its particles where the solid has them. */
  stiffen(): void {
    const { c, points, rest, frame } = this
    for (let k = 0; k < points.length; k++) points[k].copy(rest[k]).applyMatrix3(frame).add(c)
  }

  /** Takes a turn as it is. */
  face(R: Quaternion): void {
    this.R.copy(R)
    this.turn(_spin.set(0, 0, 0))
  }

  /** How far a unit push along `way`, at `arm` from the centre, moves that place. */
  yieldAt(arm: Vector3, way: Vector3): number {
    _torque.crossVectors(arm, way)
    return 1 / this.mass + _spin.copy(_torque).applyMatrix3(this.give).dot(_torque)
  }

  /** A push in kg m, at `arm` from the centre. */
  shove(arm: Vector3, push: Vector3): void {
    _move.copy(push).divideScalar(this.mass)
    this.move(_move, _spin.crossVectors(arm, push).applyMatrix3(this.give))
  }

  /** A twist in kg m² rad, about the centre. */
  twist(torque: Vector3): void {
    this.move(_move.set(0, 0, 0), _spin.copy(torque).applyMatrix3(this.give))
  }

  /** How far the place that is now at `arm` from the centre has come in this substep; `rest` is that arm at rest. */
  travel(rest: Vector3, arm: Vector3, out: Vector3): Vector3 {
    return out.copy(rest).applyQuaternion(this.Rp).add(this.cp).negate().add(arm).add(this.c)
  }

  /** How it has turned in this substep, as an axis times an angle. */
  turned(out: Vector3): Vector3 {
    const { x, y, z } = _q.copy(this.Rp).invert().premultiply(this.R)
    return out.set(2 * x, 2 * y, 2 * z)
  }

  private move(shift: Vector3, spin: Vector3): void {
    const { c, points } = this
    for (let k = 0; k < points.length; k++)
      points[k].sub(_arm.subVectors(points[k], c).cross(spin)).add(shift)
    c.add(shift)
    this.turn(spin)
  }

  private turn(spin: Vector3): void {
    turnBy(this.R, spin)
    this.frame.setFromMatrix4(_matrix.makeRotationFromQuaternion(this.R))
  }
}

function addOuter({ elements }: Matrix3, v: Vector3, factor: number): void {
  for (let i = 0; i < 9; i++)
    elements[i] += factor * v.getComponent(i % 3) * v.getComponent(Math.floor(i / 3))
}
