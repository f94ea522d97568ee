// What cloth is dropped on: rounded boxes and capsules that stand for the furniture beneath.

import { type BufferGeometry, Euler, type Material, Matrix3, Matrix4 } from 'three'
import { saturate } from '../../shared/maths'
import type { Triple } from '../../world/types'
import { displaceVertices } from '../final'
import type { FurnitureBuilder } from '../meubles/assemblage'
import { roundedBlock } from './formes'
import { addTextilePart, type TextileOptions } from './ombrage'

/** Plain numbers: they are part of a stored cloth's signature. */
interface Bounded {
  /** Least x, y, z, then greatest. */
  bb: number[]
  /** Radius of a capsule, or of a box's edges. */
  r: number
  /** Never drawn. */
  hide?: boolean
}

interface BoxCollider extends Bounded {
  centre: Triple
  half: Triple
  rx: number
  ry: number
  /** Its rotation, column by column. */
  e: number[]
}

interface CapsuleCollider extends Bounded {
  a: Triple
  /** From `a` to the other end, and the square of that length. */
  span: Triple
  L2: number
}

export type ClothCollider = BoxCollider | CapsuleCollider

/** The outward normal at the point that was last measured. */
export const distanceGradient = new Float64Array(3)

/** Turned about x first, then about y. */
export function boxCollider(
  cx: number,
  cy: number,
  cz: number,
  hx: number,
  hy: number,
  hz: number,
  r = 0.03,
  rx = 0,
  ry = 0,
): ClothCollider {
  const e = [
    ...new Matrix3().setFromMatrix4(new Matrix4().makeRotationFromEuler(new Euler(rx, ry, 0, 'YXZ')))
      .elements,
  ]
  const centre: Triple = [cx, cy, cz]
  const reach = centre.map((_, k) => Math.abs(e[k]) * hx + Math.abs(e[3 + k]) * hy + Math.abs(e[6 + k]) * hz)
  const bb = [-1, 1].flatMap(side => centre.map((c, k) => c + side * reach[k]))
  return { centre, half: [hx, hy, hz], r, rx, ry, e, bb }
}

export function capsuleCollider(a: Triple, b: Triple, r: number): ClothCollider {
  const span: Triple = [b[0] - a[0], b[1] - a[1], b[2] - a[2]]
  const bb = [...a.map((c, k) => Math.min(c, b[k]) - r), ...a.map((c, k) => Math.max(c, b[k]) + r)]
  return { a, span, L2: span[0] ** 2 + span[1] ** 2 + span[2] ** 2 || 1e-9, r, bb }
}

/** Negative inside. Writes `distanceGradient`. */
export function signedDistance(collider: ClothCollider, x: number, y: number, z: number): number {
  return 'half' in collider ? boxDistance(collider, x, y, z) : capsuleDistance(collider, x, y, z)
}

export function wrapOntoCollider(
  geometry: BufferGeometry,
  collider: ClothCollider,
  margin = 0.002,
): BufferGeometry {
  return displaceVertices(geometry, p => {
    const move = margin - signedDistance(collider, p.x, p.y, p.z)
    p.set(
      p.x + distanceGradient[0] * move,
      p.y + distanceGradient[1] * move,
      p.z + distanceGradient[2] * move,
    )
  })
}

/** The frame under a dust sheet, only as high as it can show below it. */
export function drawColliderBoxes(
  builder: FurnitureBuilder,
  colliders: readonly ClothCollider[],
  material: Material,
  inset = 0.02,
  options: TextileOptions = {},
  maxY = 0.55,
): void {
  for (const collider of colliders) {
    if (collider.hide || !('half' in collider) || collider.centre[1] > maxY) continue
    const { centre, half, r, rx, ry } = collider
    const [w, h, d] = half.map(size => 2 * (size - inset))
    const block = roundedBlock(w, h, d, Math.max(0.02, r - inset / 2))
    addTextilePart(
      builder,
      block
        .rotateX(rx)
        .rotateY(ry)
        .translate(...centre),
      material,
      { uvBox: 2, ...options },
    )
  }
}

/** Axis by axis and without a loop: a sofa's dust sheet asks a million times. */
function boxDistance({ centre, half, r, e }: BoxCollider, x: number, y: number, z: number): number {
  const dx = x - centre[0]
  const dy = y - centre[1]
  const dz = z - centre[2]
  const u = e[0] * dx + e[1] * dy + e[2] * dz
  const v = e[3] * dx + e[4] * dy + e[5] * dz
  const w = e[6] * dx + e[7] * dy + e[8] * dz
  const beyondU = Math.abs(u) - half[0] + r
  const beyondV = Math.abs(v) - half[1] + r
  const beyondW = Math.abs(w) - half[2] + r
  let a = Math.max(beyondU, 0)
  let b = Math.max(beyondV, 0)
  let c = Math.max(beyondW, 0)
  let distance = Math.sqrt(a * a + b * b + c * c)
  if (distance > 0) {
    a /= distance
    b /= distance
    c /= distance
  } else {
    // Inside, the way out is through the nearest face.
    distance = Math.max(beyondU, beyondV, beyondW)
    if (distance === beyondU) a = 1
    else if (distance === beyondV) b = 1
    else c = 1
  }
  if (u < 0) a = -a
  if (v < 0) b = -b
  if (w < 0) c = -c
  for (let k = 0; k < 3; k++) distanceGradient[k] = e[k] * a + e[3 + k] * b + e[6 + k] * c
  return distance - r
}

function capsuleDistance({ a, span, L2, r }: CapsuleCollider, x: number, y: number, z: number): number {
  const t = saturate(((x - a[0]) * span[0] + (y - a[1]) * span[1] + (z - a[2]) * span[2]) / L2)
  const wx = x - a[0] - span[0] * t
  const wy = y - a[1] - span[1] * t
  const wz = z - a[2] - span[2] * t
  const distance = Math.sqrt(wx * wx + wy * wy + wz * wz) || 1e-9
  distanceGradient[0] = wx / distance
  distanceGradient[1] = wy / distance
  distanceGradient[2] = wz / distance
  return distance - r
}
