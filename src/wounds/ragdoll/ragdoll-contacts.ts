// What the flesh of a ragdoll touches. Its particles alone are too few and too thin to lie on: calves, shoulders
// and shoes would sink into the ground, and one leg would pass through the other.

import { Line3, Vector3 } from 'three'
import { UP } from '../../shared/space'
import type { RagdollBody } from './ragdoll-body'
import type { UnevenGround } from './ragdoll-ground'

/** Friction of cloth on the ground. */
const GRIP = 0.45
/** Half the width of the flat that a segment lies on, as a share of its radius. */
const FLAT = 0.3
/** Uneven ground may rise by this much between a segment's particles and its skin. */
const BUMP = 0.06
/** Share of its thickness to which a limb is pressed by another. */
const SQUEEZE = 0.85

const LEG = ['thigh', 'shin', 'foot']
const ARM = ['forearm', 'hand']
/** Segments that may meet; each row also holds with the sides swapped. */
const NEIGHBOURS: [string, string][] = [
  ...LEG.flatMap((a, i) => LEG.slice(i).map((b): [string, string] => [`${a}.L`, `${b}.R`])),
  ...ARM.flatMap(a =>
    ['head', 'thigh.L', 'thigh.R', 'forearm.R'].map((b): [string, string] => [`${a}.L`, b]),
  ),
]

const _arm = new Vector3()
const _otherArm = new Vector3()
const _at = new Vector3()
const _way = new Vector3()
const _push = new Vector3()
const _lines = [new Line3(), new Line3()]

/** The skin of one segment on the ground. */
export class GroundContact {
  /** How deep it was in the ground when the body began to fall. */
  private sunk = NaN

  constructor(readonly body: RagdollBody) {}

  /** `floor` is the plane, or the highest ground under its particles; `grace` the share of `sunk` still allowed. */
  press(floor: number, ground: UnevenGround | null, grace: number): void {
    const { body } = this
    const { c, hull, frame } = body
    const first = Number.isNaN(this.sunk)
    if (first) this.sunk = 0
    const near = ground ? floor + BUMP : floor
    if (c.y - body.reach > near) return
    const e = frame.elements
    for (let k = 0; k < hull.length; k++) {
      const point = hull[k]
      const y = c.y + e[1] * point.x + e[4] * point.y + e[7] * point.z
      if (y >= near) continue
      _arm.copy(point).applyMatrix3(frame)
      const depth = (ground ? ground.heightAt(_at.addVectors(c, _arm)) : floor) - y
      if (ground?.steep) continue
      if (first) this.sunk = Math.max(this.sunk, depth)
      else if (depth > this.sunk * grace) this.lift(point, depth - this.sunk * grace)
    }
  }

  private lift(point: Vector3, depth: number): void {
    const { body } = this
    const load = depth / body.yieldAt(_arm, UP)
    body.shove(_arm, _push.set(0, load, 0))
    this.brake(load)
    _arm.copy(point).applyMatrix3(body.frame)
    const slid = body.travel(point, _arm, _way).setY(0).length()
    if (slid < 1e-9) return
    _way.divideScalar(-slid)
    body.shove(_arm, _way.multiplyScalar(Math.min(slid / body.yieldAt(_arm, _way), GRIP * load)))
  }

  /** Flesh flattens under its weight: it doesn't roll down a slope like a log. */
  private brake(load: number): void {
    const { body } = this
    const angle = body.turned(_way).length()
    if (angle < 1e-9) return
    _way.divideScalar(-angle)
    const stop = angle / _push.copy(_way).applyMatrix3(body.give).dot(_way)
    body.twist(_way.multiplyScalar(Math.min(stop, FLAT * body.radius * load)))
  }
}

/** Two limbs, each as a rod around its centre line. */
export class LimbContact {
  private readonly rods: [Rod, Rod]
  private readonly apart: number
  /** How far they were inside each other when the body began to fall. */
  private readonly sunk: number

  static among(bodies: Record<string, RagdollBody>): LimbContact[] {
    const swapped = (name: string) => name.replace(/\.[LR]/, side => (side === '.L' ? '.R' : '.L'))
    const pairs = NEIGHBOURS.flatMap(([a, b]) =>
      swapped(a) === b
        ? [[a, b]]
        : [
            [a, b],
            [swapped(a), swapped(b)],
          ],
    )
    return pairs.flatMap(([a, b]) => (bodies[a] && bodies[b] ? new LimbContact(bodies[a], bodies[b]) : []))
  }

  constructor(
    private readonly a: RagdollBody,
    private readonly b: RagdollBody,
  ) {
    this.rods = [rodOf(a), rodOf(b)]
    this.apart = this.rods[0].radius + this.rods[1].radius
    this.sunk = Math.max(0, this.apart - this.gap())
  }

  press(grace: number): void {
    const { a, b } = this
    if (a.c.distanceToSquared(b.c) > (a.reach + b.reach) ** 2) return
    const gap = this.gap()
    const depth = this.apart - this.sunk * grace - gap
    if (depth <= 0 || gap < 1e-6) return
    _way.subVectors(_arm, _otherArm).divideScalar(gap)
    _arm.sub(a.c)
    _otherArm.sub(b.c)
    _way.multiplyScalar(depth / (a.yieldAt(_arm, _way) + b.yieldAt(_otherArm, _way)))
    a.shove(_arm, _way)
    b.shove(_otherArm, _way.negate())
  }

  /** Between the centre lines; leaves their nearest points in the two scratch arms. */
  private gap(): number {
    for (let k = 0; k < 2; k++) {
      const { frame, c } = k ? this.b : this.a
      _lines[k].copy(this.rods[k].line)
      _lines[k].start.applyMatrix3(frame).add(c)
      _lines[k].end.applyMatrix3(frame).add(c)
    }
    return Math.sqrt(_lines[0].distanceSqToLine3(_lines[1], _arm, _otherArm))
  }
}

interface Rod {
  line: Line3
  radius: number
}

/** A thigh's rod begins below the crotch, where the two have room beside each other. */
function rodOf({ name, core: [from, to], radius }: RagdollBody): Rod {
  const whole = new Line3(from, to)
  const [start, end] = name === 'head' ? [0.4, 0.65] : name.startsWith('thigh') ? [0.35, 0.9] : [0.1, 0.85]
  const line = new Line3(whole.at(start, new Vector3()), whole.at(end, new Vector3()))
  return { line, radius: SQUEEZE * radius }
}
