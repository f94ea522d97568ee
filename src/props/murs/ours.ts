// The stuffed bear, reared up on a walnut base among stones, moss and dead wood.

import { type Group, IcosahedronGeometry } from 'three'
import { TAU } from '../../shared/maths'
import { FURNITURE_MATERIALS, type FurnitureBuilder, finishFurniture, furnitureBuilder } from '../meubles/kit'
import { addMoss } from './pierre'
import { addTrophyHead } from './trophee'
import { TROPHY_MATERIALS } from './trophee-matieres'

/**
 * Builds the bear as one group on a single builder: the animal, two stacked slabs, stones, moss
 * and two branches. Stones and moss draw from the same `b.R()` sequence, so the order of the calls
 * settles the arrangement. `BASE.top` has to match the slabs' heights, 0.09 + 0.03 = 0.12.
 */
const BASE = { top: 0.12, z: -0.08 }
/** Where the bear stands: no stone lies there. */
const FEET = { z: -0.04, radius: 0.24 }

export function buildStandingBear(): Group {
  const b = furnitureBuilder(8550)
  addTrophyHead(b, 'ours_debout', { claws: true })
  b.box(1, 0.09, 0.86, 0, 0, BASE.z, TROPHY_MATERIALS.varnish(), { dark: 0.7 })
  b.box(0.94, 0.03, 0.8, 0, 0.09, BASE.z, TROPHY_MATERIALS.varnish(), { dark: 0.8 })
  stones(b)
  moss(b)
  b.beam([-0.38, 0.135, 0.12], [0.3, 0.14, -0.38], 0.03, FURNITURE_MATERIALS.pine(), { r1: 0.022 })
  b.beam([0.05, 0.14, -0.1], [0.22, 0.15, 0.05], 0.012, FURNITURE_MATERIALS.pine(), { r1: 0.006 })
  return finishFurniture(b, 'ours empaillé', { box: [1, 0.86] })
}

function stones(b: FurnitureBuilder): void {
  for (let k = 0; k < 11; k++) {
    const x = 0.8 * (b.R() - 0.5)
    const z = BASE.z + 0.62 * (b.R() - 0.5)
    // A stone too near the feet is dropped, not moved, so fewer than eleven may lie there. It also
    // skips the draw for its size, so changing `FEET` shifts the later stones and the moss.
    if (Math.hypot(x, z - FEET.z) < FEET.radius) continue
    const stone = new IcosahedronGeometry(0.04 + 0.06 * b.R(), 1)
      .scale(1.3, 0.55, 1)
      .translate(x, BASE.top, z)
    b.add(stone, FURNITURE_MATERIALS.stone(), { y0: 0.1, y1: 0.2, dark: 0.6 })
  }
}

function moss(b: FurnitureBuilder): void {
  for (let k = 0; k < 14; k++) {
    const angle = TAU * b.R()
    const r = 0.2 + 0.24 * b.R()
    addMoss(b, 0.03 + 0.04 * b.R(), 0.35, r * Math.cos(angle), BASE.top, BASE.z + 0.75 * r * Math.sin(angle))
  }
}
