// The manor's boiler: a riveted shell on a brick bed, along x, with its fire door open at −x and its flue at +x.

import { CylinderGeometry, type Group, OctahedronGeometry, Path, Shape, ShapeGeometry } from 'three'
import { candleFlameGeometry, candleFlameMaterial } from '../../effects/air/flammes'
import { TAU } from '../../shared/maths'
import type { Place } from '../meubles/kit'
import {
  ball,
  block,
  disc,
  dome,
  drum,
  facing,
  LEFT,
  orientAlong,
  pane,
  RIGHT,
  SIDES,
  toward,
} from '../meubles/solides'
import { ashHeap, stokersCorner } from './charbon'
import { fittings } from './chaudiere-organes'
import { boxProjectUv, type CellarBuilder, cellarBuilder, finishCellarPiece, RAW } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'
import { pipeRun, rivetGeometry } from './robinets'

const AXIS = 1.15
/** Plates lap: every other ring is the wider one. */
const RINGS = { first: -1.45, length: 0.725, radii: [0.68, 0.689] }
const PLATING = { y0: 0.45, y1: 1.9 }
/** Below this the bed hides the shell. */
const BED = 0.58

/**
 * Each part adds itself to one builder in the boiler's own coordinates, with no parent to carry
 * it. Parts that meet therefore agree only through shared constants such as `AXIS`, or through
 * matching numbers. Finishing comes last, when everything is in the builder.
 */
export function buildBoiler(): Group {
  const b = cellarBuilder(4300, 2.4)
  bed(b)
  shell(b)
  endPlates(b)
  firebox(b)
  fireDoor(b)
  ashPit(b)
  ashHeap(b)
  smokeBox(b)
  steamDome(b)
  fittings(b)
  stokersCorner(b)
  return finishCellarPiece(b, 'chaudière', {
    box: [3.2, 1.6],
    light: { y: 1, z: -1, color: '#ff6a20', power: 1.2, kind: 'feu' },
  })
}

function bed(b: CellarBuilder): void {
  // The bed's top, 0.55, is above the lowest point of the shell, 1.15 − 0.689 = 0.461, so the
  // shell sinks into the brick and no gap shows.
  const piers = SIDES.map(s => block(0.4, 0.62, 1.3, [1.25 * s, 0.31, 0]))
  for (const geo of [block(2.96, 0.55, 1.12, [0, 0.275, 0]), ...piers])
    b.add(boxProjectUv(geo, 1.6), M.brick(), { y1: 1.5 })
}

function sleeve(r: number, length: number, sides: number, x: number) {
  // An open tube: whoever uses it has to cover its ends.
  return orientAlong(new CylinderGeometry(r, r, length, sides, 1, true), [x, AXIS, 0], RIGHT)
}

/** `angle` goes from straight up towards the room. */
function rivet(b: CellarBuilder, x: number, r: number, angle: number, head?: Place): void {
  const outward: Place = [0, Math.cos(angle), -Math.sin(angle)]
  const at = toward([x, AXIS, 0], outward, r)
  // A rivet hidden by the bed is left out. `head` lets the end plate point its rivets along the
  // axis while they are still placed round the circle.
  if (at.y >= BED) b.add(orientAlong(rivetGeometry(), at, head ?? outward), M.shell())
}

function shell(b: CellarBuilder): void {
  // Four rings from −1.45 to 1.45, with their lengthwise seams turned by 0.55 radians each, so
  // that no two line up.
  const rings = [0, 1, 2, 3].map(k => ({
    start: RINGS.first + RINGS.length * k,
    r: RINGS.radii[k % 2],
    seam: 0.5 + 0.55 * k,
  }))
  // Each sleeve is 0.735 long on a pitch of 0.725, so neighbours overlap by a centimetre and leave
  // no slit.
  for (const { start, r } of rings) b.add(sleeve(r, 0.735, 36, start + RINGS.length / 2), M.shell(), PLATING)
  for (const { start, r, seam } of rings) {
    // Two rows, one on either side of the seam, the second begun half a pitch later (0.032), so
    // that the rivets are staggered.
    for (const row of SIDES)
      for (let x = row < 0 ? 0.04 : 0.072; x <= 0.7; x += 0.064) rivet(b, start + x, r, seam + 0.03 * row)
  }
  // Round the three joints and near both ends, at the wider radius, so that no head is buried
  // under the lapping plate.
  for (const x of [-0.725, 0, 0.725, -1.42, 1.42])
    for (let k = 0; k < 44; k++) rivet(b, x, 0.689, (TAU * k) / 44)
}

function endPlates(b: CellarBuilder): void {
  const front = new Shape().absarc(0, 0, 0.692, 0, TAU)
  // The fire hole. With `AXIS` added it spans 0.84 to 1.11 in height and 0.19 to either side,
  // exactly the section of the firebrick block in `firebox`; change them together.
  front.holes.push(
    new Path().moveTo(-0.19, -0.31).lineTo(0.19, -0.31).lineTo(0.19, -0.04).lineTo(-0.19, -0.04),
  )
  b.add(facing(new ShapeGeometry(front, 20), [-1.454, AXIS, 0], LEFT), M.shell(), PLATING)
  b.add(disc(0.692, 28, [1.454, AXIS, 0], RIGHT), M.shell())
  for (let k = 0; k < 36; k++) rivet(b, -1.47, 0.64, (TAU * k) / 36, LEFT)
}

function firebox(b: CellarBuilder): void {
  const { R } = b
  b.add(block(0.42, 0.27, 0.38, [-1.25, 0.975, 0]), M.firebrick(), { dark: 0.9 })
  for (let k = 0; k < 26; k++) {
    const ember = new OctahedronGeometry(0.025 + 0.03 * R()).scale(1, 0.6, 1).rotateY(3 * R())
    // Stays inside the firebox: from 0.86, just over its floor at 0.84, and at most 0.17 from the
    // middle in z.
    b.add(ember.translate(-1.42 + 0.36 * R(), 0.86 + 0.04 * R(), 0.34 * (R() - 0.5)), M.embers(), RAW)
  }
  // A glowing back wall, 5 mm before the far face of the block at −1.04.
  b.add(pane(0.36, 0.27, [-1.045, 0.975, 0], LEFT), M.embers(), RAW)
  for (let k = 0; k < 5; k++)
    b.add(
      candleFlameGeometry(-1.37 + 0.28 * R(), 0.89, 0.28 * (R() - 0.5), 0.1 + 0.08 * R(), R()),
      candleFlameMaterial(),
    )
}

function fireDoor(b: CellarBuilder): void {
  for (const y of [0.828, 1.122]) b.add(block(0.05, 0.024, 0.44, [-1.47, y, 0]), M.castIron())
  // The uprights stand on the height given, unlike `block`, which is centred: 0.816 to 1.134, the
  // outer edges of the two rails. They begin at 0.19 in z, where the hole ends.
  for (const s of SIDES) b.box(0.05, 0.318, 0.03, -1.47, 0.816, 0.205 * s, M.castIron())
  // the leaf is drawn shut, round its hinge
  const leaf = [
    block(0.035, 0.29, 0.4, [-0.0175, 0, -0.2]),
    ...SIDES.map(s => block(0.015, 0.025, 0.36, [-0.042, 0.12 * s, -0.2])),
    ...[-0.035, -0.365].map(z => block(0.015, 0.22, 0.025, [-0.042, 0, z])),
    drum(0.05, 0.02, 10, [-0.045, 0, -0.2], LEFT, 0.045),
    block(0.03, 0.03, 0.12, [-0.055, 0, -0.33]),
    ball(0.018, [-0.07, 0, -0.39], 6, 4),
    ...SIDES.map(s => drum(0.014, 0.06, 6, [-0.01, 0.1 * s, 0])),
  ]
  // Kept apart from the leaf only because they glow; they stand slightly proud of the round boss.
  const vents = [0, 1, 2, 3].map(j => block(0.004, 0.01, 0.044, [-0.056, 0.02 * j - 0.03, -0.2]))
  // The hinge is at the origin here, so the turn has to come before the move. The free edge, 0.4
  // from the hinge, swings out to about x = −1.73. Both loops below add the geometries already
  // moved.
  for (const geo of [...leaf, ...vents]) geo.rotateY(0.62).translate(-1.5, 0.975, 0.21)
  for (const geo of leaf) b.add(geo, M.castIron())
  for (const geo of vents) b.add(geo, M.embers(), RAW)
}

function ashPit(b: CellarBuilder): void {
  b.box(0.04, 0.17, 0.42, -1.475, 0.62, 0, M.castIron())
  // The slits stand a little proud of the door's face at −1.495, or it would cover them.
  for (let j = 0; j < 4; j++) b.add(block(0.004, 0.006, 0.2, [-1.496, 0.66 + 0.025 * j, 0]), M.ashGlow())
  b.box(0.03, 0.03, 0.12, -1.51, 0.7, 0.12, M.castIron())
}

function smokeBox(b: CellarBuilder): void {
  const iron = M.castIron()
  // From 1.45 to 1.81, closing against the shell's back plate at 1.454.
  b.add(sleeve(0.66, 0.36, 32, 1.63), iron)
  b.add(disc(0.66, 28, [1.81, AXIS, 0], RIGHT), iron)
  b.add(drum(0.44, 0.04, 20, [1.83, AXIS, 0], RIGHT, 0.42), iron)
  // Each lug is made above the origin and turned about x, and only then raised to the axis; the
  // other order would swing it round the floor.
  for (let k = 0; k < 8; k++)
    b.add(
      block(0.05, 0.05, 0.04, [0, 0.48, 0])
        .rotateX((TAU * k) / 8)
        .translate(1.84, AXIS, 0),
      iron,
    )
  b.add(block(0.03, 0.04, 0.5, [1.87, AXIS, 0]), iron)
  b.add(block(0.03, 0.5, 0.04, [1.87, AXIS, 0]), iron)
  // biome-ignore format: a path
  pipeRun(b, [[1.63, 1.7, 0], [1.63, 4.65, 0]], 0.2, M.pipe(), { seg: 14, flanges: [[0, 0.2], [0, 0.55], [0, 0.85]] })
  // The damper's spindle goes right through the flue and sticks out on both sides, further on the
  // room side, where its lever is.
  b.beam([1.63, 2.35, -0.37], [1.63, 2.35, 0.3], 0.012, iron)
  b.box(0.03, 0.3, 0.03, 1.63, 2.35, -0.31, iron, { rx: 0.4 })
}

function steamDome(b: CellarBuilder): void {
  // Starts at 1.77, below the crest of the shell at 1.83, and narrows to 0.26 at 2.13, where the
  // cap of the same radius sits.
  b.cyl(0.29, 0.26, 0.36, 24, 0.35, 1.77, 0, M.shell())
  b.add(dome(0.26, 24, 8).scale(1, 0.4, 1).translate(0.35, 2.13, 0), M.shell())
  for (let k = 0; k < 24; k++) {
    const [cos, sin] = [Math.cos((TAU * k) / 24), Math.sin((TAU * k) / 24)]
    // The heads lean upward and out, by 0.6 to 1, as if set in a sloping flange.
    b.add(orientAlong(rivetGeometry(), [0.35 + 0.29 * cos, 1.83, 0.29 * sin], [cos, 0.6, sin]), M.shell())
  }
}
