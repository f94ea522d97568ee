// Chairs left outdoors: a rocking chair, and a spindle-back chair knocked onto its side.

import { type Group, Matrix4, Quaternion, TorusGeometry } from 'three'
import type { Generator } from '../../../shared/random'
import { UP } from '../../../shared/space'
import type { Triple } from '../../../world/types'
import {
  bricParts,
  finishBricModel,
  knobbedRod,
  BRIC_MATERIALS as M,
  ON_GROUND,
  pin,
  placeMatrix,
  QUARTER,
  randomPlank,
  SIDES,
  type Spot,
  type SubAssembly,
  subAssembly,
  times,
  vec,
} from '../kit'

/** The three points on which the fallen chair rests. */
// biome-ignore format: points
const RESTS = [[-0.21, 0, -0.21], [-0.2, 0, 0.22], [-0.18, 0.95, 0.27]]

/**
 * Variant 0 rocks upright; every other value gives the fallen chair. Both are built standing, and
 * only the final `put` decides how they lie.
 */
export function buildYardChair(variant: number): Group {
  const parts = bricParts(5200 + variant)
  const chair = subAssembly(parts)
  if (variant === 0) {
    addRockingChair(chair)
    chair.put()
    return finishBricModel(parts, 'chaise berçante', { r: 0.35 })
  }
  addChairFrame(chair, parts.R)
  const [a, b, c] = RESTS.map(vec)
  // The order of the cross product matters: this way the normal points along +x, into the chair,
  // and swapping the two would turn the chair over onto its other side. `sub` changes `c` and `b`
  // in place, so neither is a resting point afterwards.
  const inward = c.sub(a).cross(b.sub(a)).normalize()
  const fall = new Matrix4().makeRotationFromQuaternion(new Quaternion().setFromUnitVectors(inward, UP))
  // The fall comes first, then a turn of 0.6 about the vertical, which keeps the resting plane
  // level. That plane ends up about 0.2 below the origin, and the matrix has no lift to correct
  // it, so the height is left to `ON_GROUND`.
  chair.put(placeMatrix(0, 0.6, 0).multiply(fall), ON_GROUND)
  return finishBricModel(parts, 'chaise renversée', { r: 0.35 })
}

function addRockingChair(chair: SubAssembly): void {
  const turned = M.handle()
  // An arc of 0.9 radians, turned back by half of that, is centred on the lowest point of its
  // circle. That point is at 0.97 - 0.95 - 0.022, practically zero, so the rockers touch the
  // ground without further placing.
  for (const s of SIDES)
    chair.add(
      new TorusGeometry(0.95, 0.022, 4, 16, 0.9).applyMatrix4(
        placeMatrix(0, QUARTER, -QUARTER - 0.45, 0.25 * s, 0.97, 0.02),
      ),
      M.boards(),
      { dark: 0.7 },
    )
  for (const s of SIDES) {
    // Both turned lengths share this joint, so the post has no gap at the seat. Its foot at 0.05
    // sits inside the rocker, which passes at about 0.046 there.
    const seat = [0.24 * s, 0.42, -0.19]
    chair.addAll(
      [knobbedRod([0.25 * s, 0.05, -0.2], seat, 0.019), knobbedRod(seat, [0.25 * s, 0.64, -0.2], 0.016)],
      turned,
    )
  }
  for (const s of SIDES)
    chair.tube(
      [
        [0.25 * s, 0.05, 0.2],
        [0.235 * s, 0.42, 0.19],
        [0.22 * s, 0.85, 0.28],
        [0.21 * s, 1.15, 0.36],
      ],
      [0.02, 0.019, 0.017, 0.015],
      6,
      turned,
    )
  for (const s of SIDES) {
    chair.plank([0.27 * s, 0.66, -0.26], [0.235 * s, 0.7, 0.3], 0.022, 0.065)
    // biome-ignore lint/suspicious/noApproximativeNumericConstant: a height
    chair.cyl(0.006, 0.006, 0.004, 5, 0.27 * s, 0.693, -0.2, M.dark())
  }
  for (const s of SIDES)
    for (const y of [0.18, 0.3]) addStretcher(chair, [0.245 * s, y, -0.2], [0.24 * s, y, 0.2])
  addStretcher(chair, [-0.245, 0.16, -0.2], [0.245, 0.16, -0.2])
  addStretcher(chair, [-0.245, 0.24, 0.2], [0.245, 0.24, 0.2])
  // Boards 0.115 wide, set 0.117 apart, leave a gap of 2 mm.
  for (let k = 0; k < 4; k++)
    chair.add(
      randomPlank(chair.R, 0.5, 0.115, 0.026)
        .rotateX(-QUARTER)
        .translate(0, 0.433, -0.17 + 0.117 * k),
      M.boards(),
    )
  addTopRail(chair, [0.22, 1.1, 0.35], 0.04, [0.035, 0.038, 0.035])
  for (const x of times(7, k => -0.165 + 0.055 * k))
    chair.add(knobbedRod([x, 0.45, 0.2], [0.95 * x, 1.08, 0.345], 0.009), turned)
}

/**
 * Feet and back posts must agree with `RESTS`: moving a leg or the top of a post here without
 * changing those points leaves the fallen chair floating or sunk.
 */
function addChairFrame(chair: SubAssembly, R: Generator): void {
  const turned = M.handle()
  for (const s of SIDES) {
    const back = [0.18 * s, 0.45, 0.18]
    chair.addAll(
      [
        knobbedRod([0.21 * s, 0, -0.21], [0.18 * s, 0.45, -0.18], 0.017),
        knobbedRod([0.2 * s, 0, 0.22], back, 0.017),
      ],
      turned,
      { dark: 0.7 },
    )
    chair.tube([back, [0.18 * s, 0.75, 0.22], [0.17 * s, 0.95, 0.27]], [0.018, 0.016, 0.015], 6, turned, {
      dark: 0.75,
    })
    // Side rods at 0.15 and 0.3 miss the front one at 0.12 and the rear one at 0.2, so they don't
    // collide inside the legs.
    for (const y of [0.15, 0.3]) addStretcher(chair, [0.2 * s, y, -0.2], [0.19 * s, y, 0.2])
  }
  addStretcher(chair, [-0.2, 0.12, -0.2], [0.2, 0.12, -0.2])
  addStretcher(chair, [-0.2, 0.2, 0.2], [0.2, 0.2, 0.2])
  // The seat's underside is at 0.4625 - 0.0125 = 0.45, exactly where the legs end.
  for (let k = 0; k < 4; k++)
    chair.add(
      randomPlank(R, 0.42, 0.105, 0.025)
        .rotateX(-QUARTER)
        .translate(0, 0.4625, -0.16 + 0.107 * k),
      M.boards(),
    )
  addTopRail(chair, [0.19, 0.93, 0.26], 0.02, [0.03, 0.032, 0.03])
  // Five spindles, from -0.12 to 0.12, start in the seat and end just under the bowed rail.
  for (const x of times(5, k => -0.12 + 0.06 * k))
    chair.add(knobbedRod([x, 0.47, 0.19], [x, 0.91, 0.25], 0.009), turned)
  for (const s of SIDES)
    chair.addAll(
      [pin('z', 0.006, 0.004, 0.18 * s, 0.44, -0.21, 5), pin('z', 0.006, 0.004, 0.17 * s, 0.93, 0.235, 5)],
      M.dark(),
    )
}

function addStretcher(chair: SubAssembly, a: Spot, b: Spot): void {
  chair.tube([a, b], 0.011, 5, M.handle())
}

/** From one end to the other, bowed up by `rise` and a little back. */
function addTopRail(chair: SubAssembly, [x, y, z]: Triple, rise: number, radii: number[]): void {
  chair.tube(
    [
      [-x, y, z],
      [0, y + rise, z + 0.03],
      [x, y, z],
    ],
    radii,
    6,
    M.handle(),
    { flat: 0.45, dark: 0.8 },
  )
}
