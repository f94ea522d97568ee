// A vegetable patch in October: five ridges of dead stalks and pumpkins, behind a picket fence with a gap.

import { ConeGeometry, CylinderGeometry, DoubleSide, type Group, PlaneGeometry } from 'three'
import type { ModelInfo } from '../../../world/types'
import { displaceVertices } from '../../final'
import {
  bricColorMaterial,
  bricParts,
  type Collector,
  finishBricModel,
  flatPlane,
  jitter,
  BRIC_MATERIALS as M,
  QUARTER,
  SIDES,
  solidEarthMaterial,
  times,
} from '../kit'
import { addPumpkinPatch } from './citrouilles'

const RIDGES = times(5, k => -1.15 + 0.58 * k)
const PICKET_SPACING = 0.22
/**
 * Six stakes as pairs of x and z, used both for the posts and for the segs further down.
 */
const STAKES = [-1.5, 0, 1.5].flatMap(x => SIDES.map(side => [x, 0.9 * side]))

export function buildVegetablePatch(): Group {
  const parts = bricParts(4000)
  parts.add(flatPlane(4, 3, 8, 6).translate(0, 0.03, 0), solidEarthMaterial(), { dark: 0.7, uv: [3, 2] })
  for (const [k, z] of RIDGES.entries()) {
    const ridge = new CylinderGeometry(0.2, 0.2, 3.6, 6, 4).rotateZ(QUARTER)
    // Squashed to 0.45 of its height, with the lower half under the earth. Adding k to the wave
    // keeps the five ridges from rippling alike.
    displaceVertices(ridge, v => v.set(v.x, 0.45 * v.y + 0.02 + 0.02 * Math.sin(4 * v.x + k), v.z + z))
    parts.add(ridge, solidEarthMaterial(), { uv: [4, 1] })
  }
  for (const z of RIDGES) addDeadStalks(parts, z)
  // Stalks, pumpkins, stakes and fence all draw from the same R, so an extra draw in one changes
  // the look of those after it.
  addPumpkinPatch(parts, parts.R)
  for (const [x, z] of STAKES) parts.box(0.03, 1.1, 0.03, x, 0.55, z, M.cut(), { rz: jitter(parts.R, 0.1) })
  addFence(parts)
  // biome-ignore format: walls
  const segs: NonNullable<ModelInfo['segs']> = [[-2, -1.6, -0.4, -1.6], [0.4, -1.6, 2, -1.6], [-2, -1.5, -2, 1.5], [2, -1.5, 2, 1.5]]
  // A stake is a segment whose two ends coincide.
  for (const [x, z] of STAKES) segs.push([x, z, x, z])
  return finishBricModel(parts, 'potager', { low: true, segs })
}

function addDeadStalks(parts: Collector, z: number): void {
  const { R } = parts
  // The step makes its own draw even after a continue, so a gap left by the next line still moves
  // x on by 0.32 to 0.47 and the loop always ends.
  for (let x = -1.6; x < 1.7; x += 0.32 + 0.15 * R()) {
    if (R() < 0.2) continue
    const h = 0.25 + 0.55 * R()
    parts.box(0.015, h, 0.015, x, 0.06 + h / 2, z, bricColorMaterial('tige-morte', '#5a4a30'), {
      rz: jitter(R, 0.5),
      rx: jitter(R, 0.5),
    })
    if (R() >= 0.5) continue
    // The leaf hangs at 0.55 of the stalk's height, measured from the stalk's foot at 0.06.
    const leaf = new PlaneGeometry(0.12, 0.06)
      .rotateY(3 * R())
      .rotateZ(-0.6)
      .translate(x + 0.01, 0.06 + 0.55 * h, z)
    parts.add(leaf, bricColorMaterial('feuille-morte', '#6a5a2a', { side: DoubleSide }), { two: true })
  }
}

function addFence(parts: Collector): void {
  const [{ R }, wood] = [parts, M.plank()]
  // Nineteen places from -2 to 1.96. The filter drops -0.24, -0.02 and 0.2, which opens the gap.
  // Its limit of 0.4 is also where the front rails and the front segs stop, so all three must
  // agree.
  for (const x of times(19, k => -2 + PICKET_SPACING * k).filter(x => Math.abs(x) >= 0.4)) {
    parts.box(0.06, 0.7, 0.02, x, 0.35, -1.6, wood, { rz: jitter(R, 0.08) })
    // The tip is 0.08 high and centred on 0.74, so it starts at 0.7, the top of the picket.
    parts.add(new ConeGeometry(0.035, 0.08, 4).translate(x, 0.74, -1.6), wood)
  }
  for (const side of SIDES)
    for (let k = 0; k < 14; k++)
      parts.box(0.02, 0.7, 0.06, 2.05 * side, 0.35, -1.5 + PICKET_SPACING * k, wood, { rx: jitter(R, 0.08) })
  for (const y of [0.18, 0.55]) {
    // Rails 1.6 long centred on 1.2 run from 0.4 to 2 on either side of the gap.
    for (const side of SIDES) parts.box(1.6, 0.04, 0.03, 1.2 * side, y, -1.58, wood)
    for (const side of SIDES) parts.box(0.03, 0.04, 3, 2.03 * side, y, 0, wood)
  }
}
