// The pumpkins of the vegetable patch, each at the end of its withered vine.

import { type BufferGeometry, PlaneGeometry, SphereGeometry, Vector3 } from 'three'
import { TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import { displaceVertices } from '../../final'
import {
  around,
  bricCardMaterial,
  bricColorMaterial,
  bricMatte,
  bricSurface,
  type Collector,
  jitter,
  lowestPoint,
  placeMatrix,
  pumpkinTex,
  QUARTER,
  shifted,
  squashLeafTex,
  times,
  vec,
} from '../kit'

/**
 * Each pumpkin lies in a furrow: z 0.3 is midway between the ridges that potager.ts lays at 0.01
 * and 0.59, so the two tables must change together. Anything in an entry besides x, z and size
 * goes on as an option of addPumpkin.
 */
const PUMPKINS = [
  { x: -1.2, z: 0.3, size: 0.2 },
  { x: -0.75, z: 0.32, size: 0.13, green: true },
  { x: 0.6, z: -0.8, size: 0.17 },
  { x: 1.3, z: 0.9, size: 0.22, rot: true },
  { x: 0.2, z: 0.86, size: 0.15, rot: true },
]

export function addPumpkinPatch(parts: Collector, R: Generator): void {
  for (const { x, z, size, ...kind } of PUMPKINS) {
    addPumpkin(parts, x, z, size, R, { ...kind, yaw: TAU * R() })
    const angle = TAU * R()
    const tip = new Vector3(x + 0.9 * size * Math.cos(angle), 0.035, z + 0.6 * size * Math.sin(angle))
    // tip.add changes tip itself, so the seven steps add up and the vine creeps 0.12 to 0.17
    // further along +x at each point.
    const vine = times(7, () => vec(tip.add(new Vector3(0.12 + 0.05 * R(), 0, jitter(R, 0.12)))))
    parts.tube(vine, 0.007, 4, bricMatte('tige-courge', '#4e4a26'), { dark: 0.8 })
    for (const k of [1, 3, 5]) addLeaf(parts, vine[k], R)
  }
}

function addPumpkin(
  parts: Collector,
  x: number,
  z: number,
  size: number,
  R: Generator,
  { rot = false, green = false, yaw = 0 } = {},
): void {
  const gourd = pumpkinShape(rot, TAU * R())
    .scale(size, size, size)
    .rotateY(yaw)
  // Measured after scaling. A sound gourd of size 0.2 reaches down to -0.576 * 0.2 = -0.115, so it
  // is lifted by 0.105 and its base ends 0.01 below the ground.
  const lift = -lowestPoint(gourd) - 0.01
  const skin = bricSurface(`final:bric:citrouille:${+rot}`, () => pumpkinTex(rot), {
    roughness: rot ? 0.7 : 0.55,
  })
  parts.add(gourd.translate(x, lift, z), skin, {
    dark: 0.6,
    y1: 0.5,
    tint: green ? [0.62, 0.78, 0.4] : undefined,
  })
  const lean = TAU * R()
  // The crown of a rotten gourd has sunk, so its stalk starts at 0.5 of the size instead of 0.58.
  const stalk = [
    [0, -0.01, 0],
    around(lean, 0.01, 0.03),
    [0.035 * Math.cos(lean), 0.055, 0.03 * Math.sin(lean)],
    [0.06 * Math.cos(lean + 1), 0.06, 0.05 * Math.sin(lean + 1)],
  ].map(point => shifted(point, x, lift + (rot ? 0.5 : 0.58) * size, z))
  parts.tube(
    stalk,
    [0.12 * size, 0.018, 0.015, 0.011],
    5,
    bricColorMaterial('pedoncule', '#5a5228', { roughness: 0.95 }),
    { dark: 0.8 },
  )
}

/** Ten ribs, flat above and below; a rotten one has fallen in on its +x side. */
function pumpkinShape(rotten: boolean, phase: number): BufferGeometry {
  return displaceVertices(new SphereGeometry(1, 30, 12), v => {
    // The sine is zero at ten angles, and those are the grooves. With 30 segments every third
    // column of vertices falls exactly in one; a count that is not a multiple of ten would cut
    // them unevenly.
    const groove = 1 - Math.sqrt(Math.abs(Math.sin(5 * Math.atan2(v.z, v.x))))
    const rib = 1 - 0.16 * groove * (1 - 0.6 * Math.abs(v.y))
    v.set(v.x * rib, v.y * 0.68, v.z * rib)
    v.y += 0.8 * Math.max(0, -0.55 - v.y) - 0.9 * Math.max(0, v.y - 0.5)
    // The height factor is 1 at x = -0.2 and 0.4 at x = 0.8, so the collapse begins without a step
    // in height.
    if (rotten && v.x > -0.2) v.set(v.x * 0.9, v.y * (1 - 0.6 * (v.x + 0.2)), v.z * 1.04)
    if (rotten && v.y > 0.2 && v.x > 0.1) v.y -= 0.15
    const lopsided = 1 + 0.04 * Math.sin(3 * v.x + 2 * v.z + phase)
    v.set(v.x * lopsided, v.y, v.z * lopsided)
  })
}

function addLeaf(parts: Collector, { x, z }: Vector3, R: Generator): void {
  const size = 0.09 + 0.06 * R()
  // The middle column of vertices drops to -0.15 of the size and the two edges rise to +0.15,
  // which folds the leaf along its midrib.
  const leaf = displaceVertices(new PlaneGeometry(size, size, 2, 1), v =>
    v.setZ(0.6 * Math.abs(v.x) - 0.15 * size),
  )
  leaf.applyMatrix4(placeMatrix(0.25 - QUARTER, TAU * R(), 0, x, 0.05, z))
  parts.add(leaf, bricCardMaterial('final:bric:feuille-courge', squashLeafTex()), { two: true, dark: 0.8 })
}
