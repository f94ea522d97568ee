// The cage's prisoner: seated against the back bars, legs towards the door, the skull fallen aside.

import {
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three'
import type { Generator } from '../../../shared/random'
import { displaceVertices } from '../../final'
import {
  addBloodBlot,
  alignMatrix,
  around,
  type BricOptions,
  boxAt,
  type Collector,
  driedBloodMaterial,
  flatPlane,
  jitter,
  longBone,
  BRIC_MATERIALS as M,
  oldBoneMaterial,
  placeMatrix,
  placeSkull,
  pointAlong,
  poolGeometry,
  RAW,
  SIDES,
  type Spot,
  shifted,
  times,
  tubeGeometry,
  vec,
  X_AXIS,
} from '../kit'

/** The x of the body's middle. */
const MIDDLE = 0.12
// biome-ignore format: a path
const SPINE = [[0.12, 0.12, 0.45], [0.11, 0.3, 0.53], [0.1, 0.47, 0.6], [0.08, 0.6, 0.63]]
// biome-ignore format: x, z, heading
const LOOSE_RIBS = [[0.29, 0.28, 0.5], [-0.08, 0.38, 2.4]]
const CLEAN = { dark: 0.7, y1: 0.8 }
/**
 * Spreads CLEAN, so a change there reaches the stained bones too and only the tint differs. The
 * skull borrows this tint as well.
 */
const STAINED: BricOptions = { ...CLEAN, tint: [0.72, 0.5, 0.44] }

/**
 * Bones are built from the pelvis up, then the limbs side by side. The arms, knees and lower legs
 * draw from the one generator R, so an extra draw anywhere in the loop reshapes each limb after it
 * and whatever the caller draws next.
 */
export function addSkeletonRemains(parts: Collector, R: Generator): void {
  const bone = oldBoneMaterial()
  parts.add(flatPlane(0.7, 0.5, 4, 3).rotateY(0.4).translate(0.07, 0.006, 0.25), M.red(), {
    two: true,
    dark: 0.6,
  })
  parts.add(
    poolGeometry(MIDDLE, 0.28, 0.34, 0.26, 4391, { dark: 0.3, h: 0.0015, lobes: 0.6, y: 0.008 }),
    driedBloodMaterial(),
    RAW,
  )
  // The flat layers are kept apart in height so that they don't flicker through one another: blots
  // at 0.004, the cloth at 0.006, the pool at 0.008.
  addBloodBlot(parts, [0.02, 0.004, 0.1], 0.6)
  addBloodBlot(parts, [0.37, 0.004, 0.35], 0.4)
  addBloodBlot(parts, [-0.23, 0.004, 0.5], 0.3)
  parts.addAll(pelvis(), bone, STAINED)
  parts.addAll(
    [
      tubeGeometry(SPINE, 0.008, 5),
      ...times(15, k => vertebra(k / 14)).flat(),
      ...ribs(),
      ...SIDES.map(shoulderBlade),
    ],
    bone,
    CLEAN,
  )
  for (const side of SIDES) {
    parts.addAll(arm(side, R), bone, CLEAN)
    // Worked out once and handed to both the thigh and the lower leg, so the two bones meet at the
    // same random spot.
    const knee = [MIDDLE + side * (0.19 + 0.04 * R()), 0.03, -0.02]
    parts.addAll(longBone([MIDDLE + 0.085 * side, 0.07, 0.38], knee, 0.015), bone, side < 0 ? STAINED : CLEAN)
    parts.addAll(lowerLeg(side, knee, R), bone, CLEAN)
  }
  placeSkull(parts, placeMatrix(0.7, 0.5, -0.9, -0.03, 0.5, 0.5), { open: true, tint: STAINED.tint })
}

/**
 * The blade is a factory because rotating and translating change a geometry in place, so the two
 * sides can't share one. Its bend pushes z back by 9x²: at the rim, x = 0.07, that is 0.044,
 * against nothing at the middle.
 */
function pelvis(): BufferGeometry[] {
  const blade = () =>
    displaceVertices(new SphereGeometry(1, 8, 6).scale(0.07, 0.065, 0.02), v => v.setZ(v.z - 9 * v.x * v.x))
  return [
    ...SIDES.map(side =>
      blade()
        .rotateY(0.75 * side)
        .rotateX(-0.35)
        .translate(MIDDLE + 0.065 * side, 0.09, 0.415),
    ),
    new ConeGeometry(0.04, 0.1, 4)
      .scale(1, 1, 0.45)
      .rotateX(Math.PI - 0.5)
      .translate(MIDDLE, 0.085, 0.45),
    new TorusGeometry(0.045, 0.011, 4, 8, Math.PI).rotateX(-1.1).translate(MIDDLE, 0.045, 0.37),
    ...SIDES.map(side => new SphereGeometry(0.02, 6, 4).translate(MIDDLE + 0.085 * side, 0.07, 0.39)),
  ]
}

/**
 * Builds the piece upright at the origin, then moves it to share t of the spine. The direction
 * comes from two points 0.02 apart, and at t = 1 these are 0.98 and 1.
 */
function vertebra(t: number): BufferGeometry[] {
  // the topmost has nothing above it to point at
  const from = Math.min(t, 0.98)
  const up = pointAlong(SPINE, from + 0.02).sub(pointAlong(SPINE, from))
  // X crossed with an upward direction gives +z, so the spine's bony spur, built along +z, points
  // to the back whatever the lean.
  const frame = alignMatrix(pointAlong(SPINE, t), up, vec(X_AXIS).cross(up))
  return [
    new CylinderGeometry(0.016, 0.017, 0.016, 6),
    boxAt(0.008, 0.008, 0.028, 0, 0, 0.022),
    ...SIDES.map(side => boxAt(0.03, 0.006, 0.008, 0.018 * side, 0, 0.01)),
  ].map(piece => piece.applyMatrix4(frame))
}

/** Two have fallen off. */
function ribs(): BufferGeometry[] {
  // The positive side lacks rib 2 and the negative side rib 5, which leaves twelve of fourteen in
  // place.
  const pairs = times(7, k =>
    SIDES.filter(side => k !== (side > 0 ? 2 : 5)).map(side => {
      // Half the width of the cage, signed by side. It swells towards the middle pair: 0.107 at k
      // = 0, 0.135 at k = 3, 0.107 again at k = 6.
      const w = side * (0.09 + 0.045 * Math.sin(((k + 1) * Math.PI) / 8))
      // biome-ignore format: a path
      const rib = [[0, 0, 0], [0.45 * w, 0.005, 0.03], [w, -0.02, -0.03], [0.95 * w, -0.06, -0.11], [0.55 * w, -0.1 - 0.004 * k, -0.17]]
      // The path starts at its own origin, so this shift roots the rib on the spine. It is not
      // turned with the spine's lean.
      return tubeGeometry(rib, [0.007, 0.0075, 0.0075, 0.0065, 0.005], 4).translate(
        ...pointAlong(SPINE, 0.42 + 0.075 * k).toArray(),
      )
    }),
  )
  // The paths carry their own height, 0.008 at the ends for a tube of radius 0.007, so they rest
  // just clear of the floor and are moved in x and z alone.
  const loose = LOOSE_RIBS.map(([x, z, a]) =>
    tubeGeometry(
      [[0, 0.008, 0], around(a, 0.08, 0.012), [0.16 * Math.cos(a + 0.6), 0.008, 0.14 * Math.sin(a + 0.6)]],
      0.007,
      4,
    ).translate(x, 0, z),
  )
  return [...pairs.flat(), ...loose]
}

/**
 * Half a turn about z puts the cone's point downwards. The pair is centred on x = 0.1 and not on
 * MIDDLE because the spine has leaned that far at this height.
 */
function shoulderBlade(side: number): BufferGeometry {
  return new ConeGeometry(0.06, 0.13, 3)
    .scale(1, 1, 0.12)
    .rotateZ(Math.PI)
    .rotateX(-0.45)
    .translate(0.1 + 0.08 * side, 0.5, 0.64)
}

/**
 * The shoulder hangs from the top point of SPINE and follows it when that is moved, while elbow
 * and wrist are measured from MIDDLE and lie near the floor.
 */
function arm(side: number, R: Generator): BufferGeometry[] {
  const neck = SPINE[3]
  const elbow = [MIDDLE + 0.23 * side, 0.025, 0.42]
  const wrist = new Vector3(MIDDLE + side * (0.3 + 0.05 * R()), 0.02, 0.16)
  return [
    tubeGeometry([shifted(neck, 0, -0.02, -0.04), shifted(neck, 0.13 * side, -0.01, -0.02)], 0.007),
    ...longBone(shifted(neck, 0.15 * side, -0.04, -0.01), elbow, 0.011),
    ...longBone(elbow, wrist, 0.008),
    ...times(6, () =>
      boxAt(0.008, 0.007, 0.022)
        .rotateY(3 * R())
        .translate(wrist.x + jitter(R, 0.08), 0.004, wrist.z - 0.03 - 0.06 * R()),
    ),
  ]
}

/**
 * The ankle is drawn first because the toes are scattered around it. Each toe is a new call, so it
 * takes its own turn and place from R.
 */
function lowerLeg(side: number, knee: Spot, R: Generator): BufferGeometry[] {
  const ankle = new Vector3(MIDDLE + side * (0.27 + 0.06 * R()), 0.026, -0.42)
  const toe = () =>
    boxAt(0.01, 0.008, 0.035)
      .rotateY(0.3 * side + jitter(R, 0.4))
      .translate(ankle.x + 0.01 * side + jitter(R, 0.04), 0.006, ankle.z - 0.04 - 0.04 * R())
  return [...longBone(knee, ankle, 0.012), ...times(5, toe)]
}
