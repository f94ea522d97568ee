// The brass, the jackets and the printed cardboard that all ammunition shares.

import { banded, type ItemAtlas, METAL_PALETTES, mixRgb, ringPoint, rowBands, toBorder } from '../kit'
import type { Colour, Painter, Palette, Triple } from '../types'

const { laiton } = METAL_PALETTES

export const BRASS_RAMP = rowBands([laiton.hi, laiton.light, laiton.mid, laiton.dark], [3, 7, 12])

export function paintPistolRounds(atlas: ItemAtlas): void {
  atlas.paint('etui', BRASS_RAMP, 4)
  atlas.paint('balle', rowBands(['#f0c890', '#d09a5a', '#a86a34', '#6a3a1a'], [3, 7, 12]), 4)
}

/** The light on a round that lies on its side, from its top (0) to its underside (1). */
export function roundShade(v: number, { dark, mid, light, hi = light }: Palette): Colour {
  return banded(v, [dark, hi, light, mid, dark], [0.14, 0.3, 0.5, 0.8])
}

/** A box's side with bands of print above `top` and below `foot`. */
export function printed(card: Painter, ink: Colour, top: number, foot = 1, footInk = ink): Painter {
  return (u, v, col, row) => (v < top ? ink : v > foot ? footInk : card(u, v, col, row))
}

/** The print is rubbed off along the edges. */
export function scuff(atlas: ItemAtlas, region: string, bare: Colour): void {
  atlas.retouche(region, (c, u, v) => (toBorder(u, v) < 0.03 ? mixRgb(c, bare, 0.6) : null))
}

/** The two ends of a round that lies around `centre`. */
export function lying([x, y, z]: Triple, half: number, yaw: number): [Triple, Triple] {
  return [
    [...ringPoint([x, y], -half, yaw), z],
    [...ringPoint([x, y], half, yaw), z],
  ]
}
