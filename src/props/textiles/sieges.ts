// What the sofa and the armchair share: nail heads, and the rolled arm with its rosette.

import { type BufferGeometry, CylinderGeometry, SphereGeometry } from 'three'
import { TAU } from '../../shared/maths'
import type { Triple } from '../../world/types'
import type { FurnitureBuilder } from '../meubles/assemblage'
import { pleatedRosette } from './formes'
import { textileBrass } from './matieres'
import { addTextilePart, type TextileOptions } from './ombrage'

/** Adds a part in the seat's own worn velvet. */
export type Upholster = (geo: BufferGeometry, options?: TextileOptions) => void

export interface ArmRoll {
  radius: number
  length: number
  sides: number
  petals: number
  /** Its radius, and how far in front of the roll it sits. */
  button: [number, number]
}

export const SMOOTH: TextileOptions = { normals: 'smooth' }

/** They look towards −z. */
export function nailHeads(builder: FurnitureBuilder, points: readonly Triple[], r = 0.0075): void {
  for (const point of points) {
    const head = new SphereGeometry(r, 5, 2, 0, TAU, 0, Math.PI / 2).rotateX(-Math.PI / 2)
    addTextilePart(builder, head.translate(...point), textileBrass(), { y1: 0.8 })
  }
}

/** A row of `count` nails along x, 4 cm apart. */
export function nailRow(x: number, y: number, z: number, count: number): Triple[] {
  return Array.from({ length: count }, (_, k) => [x + 0.04 * k, y, z])
}

/** Centred on (x, y, z), lying along z. */
export function rolledArm(add: Upholster, roll: ArmRoll, x: number, y: number, z: number): void {
  const { radius, length, sides, petals, button } = roll
  const front = z - length / 2
  add(new CylinderGeometry(radius, radius, length, sides, 1, true).rotateX(Math.PI / 2).translate(x, y, z))
  add(pleatedRosette(radius, petals).rotateY(Math.PI).translate(x, y, front))
  add(new SphereGeometry(button[0], 6, 4).scale(1, 1, 0.5).translate(x, y, front - button[1]))
}

/** A buttoned panel and then its buttons, all put in place alike. */
export function addTufting(
  add: Upholster,
  { geo, buttons }: { geo: BufferGeometry; buttons: BufferGeometry[] },
  place: (geo: BufferGeometry) => BufferGeometry,
): void {
  add(place(geo), SMOOTH)
  for (const button of buttons) add(place(button))
}
