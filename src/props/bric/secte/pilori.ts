// The pillory on its platform, soaked with blood where the neck and the wrists were held.

import { CircleGeometry, type Group } from 'three'
import {
  addBloodBlot,
  bricParts,
  type Collector,
  decalQuad,
  finishBricModel,
  jitter,
  BRIC_MATERIALS as M,
  poolGeometry,
  RAW,
  SIDES,
  soakedBloodMaterial,
  Z_AXIS,
} from '../kit'

/**
 * The height of the platform's top, and that of the line through the middle of the three holes.
 */
const [DECK, STOCKS] = [0.2, 1.46]
const FRONT = [0, 0, -1]
// biome-ignore format: x, radius, size of the stain round it
const HOLES = [[0, 0.1, 0.3], [-0.45, 0.05, 0.17], [0.45, 0.05, 0.15]]
// biome-ignore format: x, z, width
const BLOTS = [[0.05, -0.3, 0.75], [-0.4, 0.2, 0.4], [0.5, -0.45, 0.3], [0.2, 0.35, 0.28]]

export function buildPillory(): Group {
  const parts = bricParts(4500)
  parts.box(2, DECK, 1.4, 0, DECK / 2, 0, M.plank())
  parts.box(1.2, 0.1, 0.35, 0, 0.05, -0.88, M.plank())
  for (const side of SIDES) parts.box(0.14, 2, 0.14, 0.75 * side, 1.2, 0, M.dead(), { y1: 2.2 })
  parts.box(1.7, 0.12, 0.16, 0, 2.15, 0, M.dead())
  // Two planks 0.22 high, centred 0.11 above and below STOCKS, so their joint runs through the
  // middle of the holes.
  for (const side of SIDES) parts.box(1.5, 0.22, 0.08, 0, STOCKS + 0.11 * side, 0, M.plank())
  // The holes are dark discs, not openings. They are turned to face −z and sit 5 mm in front of
  // the planks, whose face is at -0.04.
  for (const [x, radius] of HOLES)
    parts.add(new CircleGeometry(radius, 8).rotateY(Math.PI).translate(x, STOCKS, -0.045), M.dark())
  addBlood(parts)
  return finishBricModel(parts, 'pilori', { box: [2, 1.4] })
}

/**
 * Each decal is set on a face built above, so its fixed coordinates must follow the boxes when
 * those are moved or resized.
 */
function addBlood(parts: Collector): void {
  const [{ R }, blot, run] = [parts, soakedBloodMaterial(0), soakedBloodMaterial(1)]
  parts.add(
    poolGeometry(0.05, -0.3, 0.27, 0.19, 4501, { y: DECK + 0.001, dark: 0.3, h: 0.004, rot: 0.3 }),
    M.bloodPool(),
    RAW,
  )
  // A stain over the hole and a run below it, both scaled by the hole's size: the neck's 0.3 gives
  // a stain 0.3 by 0.27 and a run 0.12 wide.
  for (const [x, , size] of HOLES) {
    parts.add(decalQuad([x + jitter(R, 0.04), STOCKS, -0.04], FRONT, size, 0.9 * size, 3 * R()), blot)
    parts.add(decalQuad([x + jitter(R, 0.06), 1.3, -0.04], FRONT, 0.4 * size, 0.22), run)
  }
  // The one stain on the back of the planks, hence the opposite direction and the positive z.
  parts.add(decalQuad([0.02, 1.47, 0.04], Z_AXIS, 0.26, 0.24, 1), blot)
  for (const [x, z, width] of BLOTS) addBloodBlot(parts, [x, DECK, z], width)
  for (const side of SIDES)
    parts.add(decalQuad([0.75 * side + jitter(R, 0.03), 0.75 + 0.4 * R(), -0.07], FRONT, 0.08, 0.5), run)
  // On the front edge of the platform, at z = -0.7; the next one is on the front of the step, at
  // -0.88 - 0.175 = -1.055.
  parts.add(decalQuad([0.1, 0.12, -0.7], FRONT, 0.4, 0.15, 0.1), run)
  parts.add(decalQuad([-0.1, 0.05, -1.055], FRONT, 0.3, 0.08), blot)
}
