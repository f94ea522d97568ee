// The solid that a bullet's channel takes out of a body: what cuts skin and bone, what a limb loses, where
// the channel's wall stands. Everything in bind space.

import { Vector3 } from 'three'
import { clamp, TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import { perpendicularUnit } from '../measures'
import type { HalfSpace, Hole, HolePrism } from '../types'

const SIDES = 10
/** How far the solid reaches before the entry and past the exit, so that it clears the skin. */
export const PRISM_EXTEND = 0.012
/** From the inner to the outer radius of a ring with ten sides. */
const CORNER = 1 / Math.cos(Math.PI / SIDES)
const SLACK = 0.002

/** Any axis across a direction, the same for the same direction. */
export function acrossAxis(u: Vector3, out = new Vector3()): Vector3 {
  return perpendicularUnit(Math.abs(u.y) < 0.9 ? UP : RIGHT, u, out)
}
const RIGHT = new Vector3(1, 0, 0)

/** `before` and `beyond`: how far it reaches out of the body, where the usual doesn't clear what stands out there. */
export function holePrism(hole: Hole, before = PRISM_EXTEND, beyond = PRISM_EXTEND): HolePrism {
  const { r, rOut = r } = hole
  const u = hole.B.clone().sub(hole.A)
  const len = u.length() || 1e-6
  u.divideScalar(len)
  const e1 = acrossAxis(u)
  const e2 = u.clone().cross(e1)
  const ring = (centre: Vector3, radius: number) =>
    Array.from({ length: SIDES }, (_, k) => {
      const angle = ((k + 0.5) / SIDES) * TAU
      return centre
        .clone()
        .addScaledVector(e1, Math.cos(angle) * radius * CORNER)
        .addScaledVector(e2, Math.sin(angle) * radius * CORNER)
    })

  const A = hole.A.clone().addScaledVector(u, -before)
  const B = hole.blind ? hole.B.clone() : hole.B.clone().addScaledVector(u, beyond)
  const slope = (rOut - r) / len
  const rA = r - slope * before
  const rB = rOut + slope * beyond
  const near = ring(A, rA)
  const far = ring(B, rB)
  const middle = hole.A.clone().add(hole.B).multiplyScalar(0.5)
  const planes: HalfSpace[] = near.map((corner, k) => {
    const along = far[k]!.clone().sub(corner)
    const n = near[(k + 1) % SIDES]!.clone().sub(corner).cross(along).normalize()
    if (n.dot(corner) < n.dot(middle)) n.negate()
    return { n, d: n.dot(corner) }
  })
  planes.push({ n: u.clone(), d: u.dot(B) }, { n: u.clone().negate(), d: -u.dot(A) })
  return {
    planes,
    A,
    B,
    u,
    L: A.distanceTo(B),
    reach: Math.max(rA, rB) * CORNER + SLACK,
    reachA: rA * CORNER + SLACK,
    reachB: rB * CORNER + SLACK,
    RA: ring(hole.A, r),
    RB: ring(hole.B, rOut),
    bones: [hole.b1, hole.b2],
    hole,
  }
}

/** The surface belongs to the solid. */
export function prismContains({ planes }: HolePrism, x: number, y: number, z: number): boolean {
  for (let i = 0; i < planes.length; i++) {
    const { n, d } = planes[i]!
    if (n.x * x + n.y * y + n.z * z > d) return false
  }
  return true
}

/** Never less than the solid's reach within `radius` of the place `t` metres along it. */
export function prismReachAt(prism: HolePrism, t: number, radius: number): number {
  const { reachA, reachB, L } = prism
  if (!reachA) return prism.reach
  const towardsWider = Math.sign(reachB - reachA) * radius
  return reachA + (reachB - reachA) * clamp((t + towardsWider) / L, 0, 1)
}

/** Whether a ball may touch the solid; says yes to some that don't. */
export function nearPrism(prism: HolePrism, x: number, y: number, z: number, radius: number): boolean {
  const { A, u, L } = prism
  const wx = x - A.x
  const wy = y - A.y
  const wz = z - A.z
  const t = clamp(wx * u.x + wy * u.y + wz * u.z, 0, L)
  const dx = wx - u.x * t
  const dy = wy - u.y * t
  const dz = wz - u.z * t
  const limit = prismReachAt(prism, t, radius) + radius
  return dx * dx + dy * dy + dz * dz < limit * limit
}

export function prismSphere(prism: HolePrism): [x: number, y: number, z: number, radius: number] {
  if (!prism._sph) {
    const { A, B, L, reach, reachA, reachB } = prism
    const radius = L / 2 + Math.max(reach, reachA || 0, reachB || 0) + 1e-4
    prism._sph = [(A.x + B.x) / 2, (A.y + B.y) / 2, (A.z + B.z) / 2, radius]
  }
  return prism._sph
}

/** The bones whose flesh a channel cuts, a bit for each. */
export function bonesReached({ bones, reaches }: HolePrism): number {
  return reaches ?? (1 << bones[0]) | (1 << bones[1])
}
