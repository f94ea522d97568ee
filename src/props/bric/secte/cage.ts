// The sect's cage of lashed branches: open and empty but for a few bones, or tied shut on its prisoner.

import { DoubleSide, type Group, TorusGeometry, Vector3 } from 'three'
import { lerp, TAU } from '../../../shared/maths'
import { UP } from '../../../shared/space'
import type { ModelInfo } from '../../../world/types'
import {
  around,
  branchGeometry,
  bricColorMaterial,
  bricParts,
  type Collector,
  finishBricModel,
  hoop,
  jitter,
  longBone,
  BRIC_MATERIALS as M,
  oldBoneMaterial,
  placeMatrix,
  QUARTER,
  SIDES,
  type Spot,
  type SubAssembly,
  shifted,
  subAssembly,
  times,
  vec,
  X_AXIS,
  Z_AXIS,
} from '../kit'
import { addSkeletonRemains } from './squelette'

/**
 * Half the side of the square cage, which is thus 1.4 wide.
 */
const HALF = 0.7
/** The door's side first. */
// biome-ignore format: walls
const WALLS: NonNullable<ModelInfo['segs']> = [
  [-HALF, -HALF, HALF, -HALF], [HALF, -HALF, HALF, HALF], [HALF, HALF, -HALF, HALF], [-HALF, HALF, -HALF, -HALF],
]
/** Swung out; the doorway is too narrow for a grown man. */
const OPEN_DOOR: (typeof WALLS)[number] = [-0.28, -0.72, -0.35, -1.22]
const RAILS = [0.15, 1.75]
/**
 * The door's sticks end at 1.36, so it swings clear beneath this.
 */
const LINTEL = 1.42

const cord = () => bricColorMaterial('corde-cage', '#7a6a48', { roughness: 1, side: DoubleSide })

/**
 * Variant 0 is the open cage with five loose bones; any other value shuts the door, ties it and
 * adds the remains. The collision segments follow the same choice.
 */
export function buildBranchCage(variant: number): Group {
  const parts = bricParts(4300 + variant)
  const { R } = parts
  // Each wall starts where the one before it ends, so the four starting points are the four
  // corners and each corner gets one post.
  for (const [x, z] of WALLS)
    addPole(parts, [x, -0.06, z], [x + jitter(R, 0.04), 1.92, z + jitter(R, 0.04)], 0.06, 0.045, 0.015)
  for (const [k, wall] of WALLS.entries()) addWall(parts, wall, k === 0)
  // Six roof poles, evenly spaced and centred: k = 0 gives 0.7 × (0.5 / 3 - 1) = -0.583 and k = 5
  // gives 0.583. They overhang the walls by 0.06 at both ends.
  for (const x of times(6, k => HALF * ((k + 0.5) / 3 - 1))) {
    addPole(parts, [x, 1.82, -0.76], [x, 1.82, 0.76], 0.028, 0.024, 0.02)
    for (const side of SIDES) parts.lash([x, 1.79, side * HALF], Z_AXIS, X_AXIS, 0.03, cord())
  }
  addDoor(subAssembly(parts), variant ? 0.03 : 1.7)
  if (variant) {
    addRopeLock(parts)
    addSkeletonRemains(parts, R)
  } else {
    for (const at of times(5, () => around(TAU * R(), 0.4 * R(), 0.02)))
      parts.add(longBone(at, shifted(at, 0.15, 0, 0.1), 0.012)[0], oldBoneMaterial())
  }
  return finishBricModel(parts, 'cage', { segs: variant ? WALLS : [...WALLS, OPEN_DOOR] })
}

/**
 * The second uv number grows with the pole's length, so the bark keeps its scale: a pole 1.4 long
 * gets 2.8.
 */
function addPole(parts: Collector, a: Spot, b: Spot, r0: number, r1: number, bend = 0.04): void {
  const pole = branchGeometry(a, b, r0, r1, parts.R, { bend, n: 5, sides: 5 })
  parts.add(pole, parts.R() < 0.5 ? M.dead() : M.bark(), { uv: [1, 2 * vec(a).distanceTo(vec(b))], y1: 1.8 })
}

/**
 * `at` turns a fraction t of the wall into a point, from 0 at the first corner to 1 at the second.
 * Everything on the wall is placed by such fractions.
 */
function addWall(parts: Collector, [ax, az, bx, bz]: readonly number[], door: boolean): void {
  const at = (t: number, y = 0) => new Vector3(lerp(ax, bx, t), y, lerp(az, bz, t))
  const along = at(1).sub(at(0))
  const lashAt = ({ x, z }: Vector3, heights: number[], r: number) => {
    for (const y of heights) parts.lash([x, y, z], UP, along, r, cord())
  }
  // Only the starting corner is lashed here. The far end is the next wall's start and gets its
  // lashing there.
  for (const y of RAILS) {
    addPole(parts, at(0, y), at(1, y), 0.035, 0.03, 0.02)
    lashAt(at(0), [y], 0.05)
  }
  for (const t of times(6, k => (k + 1) / 7)) {
    // The foot's jitter is drawn before the door test, so skipped uprights use up their two draws
    // as well.
    const foot = shifted(at(t), jitter(parts.R, 0.03), 0.07, jitter(parts.R, 0.03))
    // Of the six uprights at k / 7, this drops those at 0.43 and 0.57. The ones at 0.29 and 0.71
    // stay, just outside the door posts.
    if (door && t > 0.3 && t < 0.7) continue
    addPole(parts, foot, vec(foot).setY(1.81), 0.024, 0.02)
    lashAt(foot, RAILS, 0.026)
  }
  if (!door) return
  for (const t of [0.3, 0.7]) {
    addPole(parts, at(t, 0.07), at(t, 1.81), 0.036, 0.03, 0.015)
    lashAt(at(t), [...RAILS, LINTEL], 0.036)
  }
  addPole(parts, at(0.27, LINTEL), at(0.73, LINTEL), 0.03, 0.028, 0.02)
  // Short sticks fill the space above the lintel, at the places of the two uprights left out
  // below.
  for (const t of [0.43, 0.57]) {
    addPole(parts, at(t, 1.4), at(t, 1.79), 0.02, 0.018, 0.02)
    lashAt(at(t), [LINTEL], 0.024)
  }
}

/**
 * The door is built with its hinge edge at x = 0, so `swing` turns it about that edge before it is
 * moved to the doorpost at x = -0.28.
 */
function addDoor(door: SubAssembly, swing: number): void {
  const stick = (a: Spot, b: Spot, r: number) =>
    door.branch(a, b, r, 0.9 * r, { n: 4, sides: 5, bend: 0.03, uv: [1, 2], y1: 1.8 })
  for (const x of [0.04, 0.48]) stick([x, 0.2, 0], [x, 1.36, 0], 0.024)
  for (const y of [0.22, 0.8, 1.34]) stick([0, y, 0], [0.52, y, 0], 0.02)
  for (const x of [0.17, 0.3, 0.43]) stick([x, 0.2, 0.01], [x, 1.36, 0.01], 0.016)
  stick([0.06, 0.24, -0.015], [0.46, 1.3, -0.015], 0.018)
  for (const y of [0.4, 1.15]) door.add(hoop(0.045, 0.006, y, 3, 8), cord(), { dark: 0.85 })
  // With a swing of 1.7 the free edge, 0.52 from the hinge, ends near x = -0.35, z = -1.24.
  // OPEN_DOOR repeats that line by hand for collisions, so the two must change together.
  door.put(placeMatrix(0, swing, 0, -0.28, 0, -0.72))
}

/**
 * The rings sit at x = 0.26, between the shut door's free edge at about 0.24 and the doorpost at
 * 0.28, level with the door's middle crossbar. This fits only the nearly closed swing of 0.03.
 */
function addRopeLock(parts: Collector): void {
  for (let k = 0; k < 3; k++)
    parts.add(
      new TorusGeometry(0.05, 0.006, 3, 8)
        .rotateY(QUARTER)
        .rotateX(0.5 * k)
        .translate(0.26, 0.8 + 0.02 * k, -0.72),
      cord(),
    )
  parts.tube(
    [
      [0.28, 0.78, -0.75],
      [0.3, 0.65, -0.77],
      [0.28, 0.52, -0.76],
    ],
    0.006,
    6,
    cord(),
  )
}
