// Benches: of slats with a backrest, or half a log pegged onto two mossy stumps.

import type { Group } from 'three'
import { TAU } from '../../../shared/maths'
import {
  around,
  bricCardMaterial,
  bricMatte,
  bricParts,
  type Collector,
  finishBricModel,
  flatDisc,
  flatPlane,
  jitter,
  BRIC_MATERIALS as M,
  mossTex,
  placeMatrix,
  QUARTER,
  SIDES,
  subAssembly,
} from '../kit'

/**
 * Height of the half log's flat top. Its radius is 0.21, so the underside hangs near 0.25 and the
 * stumps, 0.33 tall, run up into it. Pegs, slots and cracks all count their height from here.
 */
const LOG_SEAT = 0.46

export function buildBench(variant: number): Group {
  return (variant ? logBench : plankBench)(bricParts(3500 + variant))
}

function plankBench(parts: Collector): Group {
  const wood = M.plank()
  for (const z of [-0.14, -0.01, 0.12]) parts.box(1.6, 0.04, 0.12, 0, 0.45, z, wood)
  // Each slat stands 0.13 higher and 0.02 further back than the last, at 0.62, 0.75 and 0.88,
  // which roughly follows the 0.12 tilt shared with the rear legs.
  for (let k = 0; k < 3; k++)
    parts.box(1.6, 0.1, 0.03, 0, 0.62 + 0.13 * k, 0.22 + 0.02 * k, wood, { rx: 0.12 })
  for (const side of SIDES) {
    // Centred at 0.235, a 0.47 leg ends level with the top of the seat slats: 0.45 plus half of
    // 0.04.
    parts.box(0.05, 0.47, 0.05, 0.75 * side, 0.235, -0.16, wood)
    parts.box(0.05, 0.95, 0.05, 0.75 * side, 0.47, 0.22, wood, { rx: 0.12 })
    parts.box(0.06, 0.04, 0.5, 0.78 * side, 0.7, 0.03, wood)
    parts.box(0.04, 0.24, 0.04, 0.78 * side, 0.57, -0.18, wood)
  }
  return finishBricModel(parts, 'banc', { box: [1.7, 0.6] })
}

function logBench(parts: Collector): Group {
  const { R } = parts
  const [log, bark] = [subAssembly(parts), M.bark()]
  log
    .log(2, 0.21, { part: 0.5, n: 12, jit: 0.03, slant: 0.04, bark })
    .put(placeMatrix(QUARTER, 0, 0, 0, LOG_SEAT, 0))
  for (const x of [-0.72, 0.72]) {
    log
      .log(0.33, 0.19, { n: 11, jit: 0.04, slant: 0.03, bark })
      .put(placeMatrix(TAU * R(), 0, QUARTER, x, 0.165, 0))
    addMossRing(parts, x, 0, 0.19)
    for (const side of SIDES) {
      const z = jitter(R, 0.04)
      parts.cyl(0.017, 0.017, 0.012, 7, x + 0.06 * side, LOG_SEAT + 0.002, z, M.cut(), {
        tint: [0.5, 0.4, 0.3],
      })
      // The peg's top lies 0.008 above the seat, so this slot, centred at 0.0085 and 0.002 thick,
      // dips into it and still shows.
      parts.box(0.03, 0.002, 0.004, x + 0.06 * side, LOG_SEAT + 0.0085, z, M.dark(), { ry: 3 * R() })
    }
  }
  for (let k = 0; k < 5; k++) {
    // Cracks are 0.25 to 0.75 long and lie 1.5 mm above the seat, because coplanar faces would
    // flicker.
    const [z, length, x, width] = [jitter(R, 0.3), 0.25 + 0.5 * R(), jitter(R, 1.4), 0.004 + 0.004 * R()]
    parts.add(
      flatPlane(length, width).translate(x, LOG_SEAT + 0.0015, z),
      bricMatte('fente-assise', '#20160e'),
    )
  }
  return finishBricModel(parts, 'banc de rondin', { box: [2.2, 0.45] })
}

function addMossRing(parts: Collector, x: number, z: number, r: number, y0 = 0): void {
  const { R } = parts
  const fringe = bricCardMaterial('final:bric:mousse', mossTex())
  // Both radii exceed `r` (0.197 and 0.203 for a stump of 0.19), or the fringe would be lost in
  // the bark.
  parts.cyl(1.035 * r, 1.07 * r, 0.16, 12, x, y0 + 0.08, z, fringe, {
    open: true,
    ry: TAU * R(),
    dark: 0.7,
    y1: 0.5,
  })
  for (let k = 0; k < 5; k++) {
    const [dx, y, dz] = around(TAU * R(), r * (1.05 + 0.3 * R()), y0 + 0.003)
    const patch = flatDisc(0.04 + 0.05 * R(), 6)
      .scale(1.3, 1, 1)
      .rotateY(3 * R())
    parts.add(patch.translate(x + dx, y, z + dz), bricMatte('mousse-sol', '#3a5222'), { dark: 0.8 })
  }
}
