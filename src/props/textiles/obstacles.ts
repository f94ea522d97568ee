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

const _local = new Float64Array(3)
const _beyond = new Float64Array(3)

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

function boxDistance({ centre, half, r, e }: BoxCollider, x: number, y: number, z: number): number {
  let outside = 0
  let nearest = 0
  for (let m = 0; m < 3; m++) {
    _local[m] = e[3 * m] * (x - centre[0]) + e[3 * m + 1] * (y - centre[1]) + e[3 * m + 2] * (z - centre[2])
    _beyond[m] = Math.abs(_local[m]) - half[m] + r
    if (_beyond[m] > 0) outside += _beyond[m] * _beyond[m]
    if (_beyond[m] > _beyond[nearest]) nearest = m
  }
  outside = Math.sqrt(outside)
  distanceGradient.fill(0)
  for (let m = 0; m < 3; m++) {
    const part = outside > 0 ? Math.max(_beyond[m], 0) / outside : Number(m === nearest)
    for (let k = 0; k < 3; k++) distanceGradient[k] += e[3 * m + k] * (_local[m] < 0 ? -part : part)
  }
  return (outside > 0 ? outside : _beyond[nearest]) - r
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
