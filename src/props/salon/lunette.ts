// The observatory's telescope: a brass refractor with its finder, pointing up over the room, and its case.

import { CylinderGeometry, DoubleSide, type Group, Shape, type Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import type { Profile } from '../../shared/shapes'
import { UP } from '../../shared/space'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe,
  FURNITURE_MATERIALS as M,
  stretchBetween,
} from '../meubles/kit'
import {
  ball,
  block,
  disc,
  drum,
  hoop,
  orientAlong,
  pane,
  QUARTER,
  RIGHT,
  SIDES,
  toward,
  vec,
} from '../meubles/solides'
import { addChamferedBox, addPanelBox, chamferedPlate, salonBoxUv } from './kit'
import { equatorialMount, knob, PIVOT, tripod } from './lunette-monture'
import {
  coloured,
  flameMahoganyMaterial as mahogany,
  polishedBrassMaterial as P,
  steelMaterial,
} from './matieres'

/** The line of sight, and what is up for the tube. */
const SIGHT = vec([0, Math.sin(0.62), -Math.cos(0.62)])
/**
 * The order of the cross product matters: swapped, TOP would point below the tube. RIGHT, SIGHT
 * and TOP are unit vectors square to one another, which lets `onTube` offsets count as plain
 * distances.
 */
const TOP = vec(RIGHT).cross(SIGHT)
const BACKWARD = SIGHT.clone().negate()
/** Along the tube from its middle. */
const TAIL = -0.95
/**
 * The front end of the tube. With TAIL it gives a length of 2.15, the last band offset in `tube`,
 * so these must change together.
 */
const CELL = 1.2
// biome-ignore format: profiles
const EYEPIECES = {
  main: [[0.02, 0], [0.02, 0.012], [0.015, 0.02], [0.015, 0.07], [0.022, 0.08], [0.024, 0.1], [0.018, 0.102]],
  finder: [[0.01, 0], [0.01, 0.05], [0.016, 0.06], [0.016, 0.07]],
} satisfies Record<string, Profile>

const lining = coloured('noir-mat-2f', '#0a0909', 0.95, 0, { side: DoubleSide })
const lens = coloured('objectif', '#1c3a3e', 0.02, 0.6, { envMapIntensity: 1 })

/**
 * The parts share one builder and otherwise meet only through PIVOT and the sight vectors, so
 * `finishFurniture` has to come last, once everything is added. The case alone is placed in floor
 * coordinates.
 */
export function buildTelescope(): Group {
  const b = furnitureBuilder(9050, 3)
  tripod(b)
  equatorialMount(b)
  cradle(b)
  tube(b)
  focuser(b)
  finder(b)
  b.beam(onTube(-0.06, 0, -0.21), onTube(TAIL, -0.08, -0.12), 0.004, steelMaterial())
  knob(b, 0.02, onTube(TAIL, -0.1, -0.12))
  carryingCase(b, -0.75)
  return finishFurniture(b, 'lunette', { box: [1.2, 1.4] })
}

/**
 * Converts tube coordinates to the model's: `along` follows the sight, `up` follows TOP, and
 * `aside` adds to the 0.34 by which the tube stands off PIVOT. The chained calls alter the vector
 * that `toward` returns, so that must not be a shared one.
 */
function onTube(along: number, up = 0, aside = 0): Vector3 {
  return toward(PIVOT, RIGHT, 0.34 + aside)
    .addScaledVector(SIGHT, along)
    .addScaledVector(TOP, up)
}

function cradle(b: FurnitureBuilder): void {
  // Centred at 0.34 - 0.1 = 0.24 and 0.06 wide, it spans 0.21 to 0.27: from the declination
  // circle's outer face at 0.211 to just inside the tube's wall at 0.26.
  b.add(orientAlong(block(0.06, 0.4, 0.05), onTube(0, 0, -0.1), SIGHT), M.brass())
  for (const at of [-0.25, 0.25]) {
    // Inner radius 0.094 - 0.013 = 0.081, a hair more than the tube's 0.08.
    b.add(hoop(0.094, 0.013, 5, 20, onTube(at), SIGHT), M.brass())
    b.beam(onTube(at, 0, -0.09), onTube(at, 0, -0.1), 0.014, M.brass())
    b.add(drum(0.008, 0.05, 6, onTube(at, 0.1), TOP), steelMaterial())
    b.add(ball(0.012, onTube(at, 0.128), 6, 4), P())
  }
}

function tube(b: FurnitureBuilder): void {
  // An open cylinder of height 1, stretched between two points on the sight line. Its top radius
  // comes first, so `far` is the mouth.
  const dewShield = (far: number, near: number) =>
    stretchBetween(new CylinderGeometry(far, near, 1, 20, 1, true), onTube(CELL), onTube(CELL + 0.32))
  b.beam(onTube(TAIL), onTube(CELL), 0.08, P(), { seg: 20, dark: 0.85 })
  for (const d of [0, 0.42, 0.85, 1.3, 1.75, 2.15])
    b.add(hoop(0.082, 0.007, 4, 20, onTube(TAIL + d), SIGHT), M.brass())
  b.add(dewShield(0.09, 0.088), P())
  // Lies 0.003 inside the brass so the surfaces stay apart. The outer shell shows its outward side
  // only, so this one supplies the inside.
  b.add(dewShield(0.087, 0.085), lining(), { two: true })
  b.add(hoop(0.09, 0.008, 4, 20, onTube(CELL + 0.32), SIGHT), M.brass())
  b.add(hoop(0.09, 0.01, 4, 20, onTube(CELL), SIGHT), M.brass())
  b.add(disc(0.075, 20, onTube(CELL + 0.04), SIGHT), lens())
  b.add(hoop(0.076, 0.006, 3, 20, onTube(CELL + 0.045), SIGHT), M.brass())
}

function focuser(b: FurnitureBuilder): void {
  // Distances count backward from the tube's end, so `by` grows toward the eye.
  const behind = (by: number, up = 0, aside = 0) => onTube(TAIL - by, up, aside)
  b.add(drum(0.072, 0.03, 20, behind(0.012), SIGHT, 0.07), M.brass())
  b.beam(behind(0), behind(0.12), 0.04, M.brass(), { seg: 14 })
  b.beam(behind(0.12), behind(0.3), 0.031, P(), { seg: 14 })
  b.beam(behind(0.12, -0.033), behind(0.29, -0.033), 0.005, steelMaterial(), { seg: 4 })
  // Fourteen teeth at 0.012 run from 0.13 to 0.286, staying on the rack bar that ends at 0.29.
  for (let i = 0; i < 14; i++)
    b.add(orientAlong(block(0.012, 0.004, 0.004), behind(0.13 + 0.012 * i, -0.038), SIGHT), steelMaterial())
  b.add(orientAlong(block(0.05, 0.05, 0.04), behind(0.07, -0.055), SIGHT), M.brass())
  for (const s of SIDES) {
    b.add(drum(0.024, 0.016, 12, behind(0.07, -0.055, 0.04 * s), RIGHT), P())
    b.add(drum(0.006, 0.02, 6, behind(0.07, -0.055, 0.025 * s), RIGHT), steelMaterial())
  }
  // The profile grows along BACKWARD from the end of the draw tube at 0.3 to 0.402, and the black
  // eyecup, starting at 0.395, overlaps its end.
  b.add(orientAlong(furnitureLathe(EYEPIECES.main, 12), behind(0.3), BACKWARD), P())
  b.add(drum(0.022, 0.03, 12, behind(0.41), SIGHT, 0.024), M.black())
}

function finder(b: FurnitureBuilder): void {
  // Shifts the origin to the finder's own rear end, so `along` runs from 0 at the eyepiece to 0.57
  // at the mouth, parallel to the main tube.
  const at = (along: number, up = 0, aside = 0) => onTube(along - 0.55, 0.16 + up, 0.03 + aside)
  b.beam(at(0), at(0.5), 0.024, P(), { seg: 12 })
  b.add(stretchBetween(new CylinderGeometry(0.03, 0.026, 1, 12, 1, true), at(0.5), at(0.57)), P())
  b.add(disc(0.024, 12, at(0.56), SIGHT), lens())
  b.add(orientAlong(furnitureLathe(EYEPIECES.finder), at(0), BACKWARD), M.black())
  for (const along of [0.1, 0.4]) {
    b.add(hoop(0.036, 0.006, 4, 14, at(along), SIGHT), M.brass())
    // The foot works out at up 0.16 - 0.08 = 0.08 and aside 0.03 - 0.03 = 0, exactly on top of the
    // main tube, whose radius is 0.08.
    b.beam(at(along, -0.036), at(along, -0.08, -0.03), 0.008, M.brass())
    for (let n = 0; n < 3; n++) {
      // The difference is cos times TOP plus sin times RIGHT, a unit vector, so 0.045 and 0.058
      // are true distances from the finder's axis. The first screw points straight up, the others
      // a third of a turn away.
      const out = at(along, Math.cos((TAU * n) / 3), Math.sin((TAU * n) / 3)).sub(at(along))
      b.add(drum(0.003, 0.03, 4, toward(at(along), out, 0.045), out), steelMaterial())
      b.add(ball(0.006, toward(at(along), out, 0.058), 5, 3), P())
    }
  }
}

/** In two steps, so that the observer can stand on it. */
function carryingCase(b: FurnitureBuilder, x: number): void {
  // The side board in profile, with an arched foot that peaks at 0.05, half its control point's
  // height. Turned by QUARTER, its x becomes -z, so the tall half ends up at the larger z, under
  // the upper tread.
  const side = new Shape()
    .moveTo(0.21, 0)
    .lineTo(0.16, 0)
    .quadraticCurveTo(0, 0.1, -0.16, 0)
    .lineTo(-0.21, 0)
    .lineTo(-0.21, 0.42)
    .lineTo(0, 0.42)
    .lineTo(0, 0.22)
    .lineTo(0.21, 0.22)
  for (const s of SIDES) {
    const board = chamferedPlate(side, 0.028, 0.003, 6).translate(0, 0, -0.014).rotateY(QUARTER)
    b.add(salonBoxUv(board, 0.45).translate(x + 0.186 * s, 0, 0.55), mahogany())
  }
  addChamferedBox(b, [0.44, 0.025, 0.23], 0.008, [x, 0.22, 0.435], mahogany())
  addChamferedBox(b, [0.44, 0.025, 0.23], 0.008, [x, 0.42, 0.645], mahogany())
  // The width 0.344 is the clear space between the boards, 2 * (0.186 - 0.014). Each height ends
  // beneath a tread: 0.03 + 0.19 = 0.22, while 0.245 + 0.175 and 0.03 + 0.39 both make 0.42.
  for (const [h, y, z] of [
    [0.19, 0.03, 0.352],
    [0.175, 0.245, 0.559],
    [0.39, 0.03, 0.748],
  ])
    addPanelBox(b, [0.344, h, 0.018], [x, y, z], mahogany())
  // The upper tread's top is at 0.445; the extra 0.0005 keeps the velvet from flickering against
  // it.
  b.add(pane(0.324, 0.17, [x, 0.4455, 0.655], UP), M.velvet('#4a1a14'))
  for (const s of SIDES)
    for (const t of SIDES)
      b.add(drum(0.008, 0.004, 6, [x + 0.202 * s, 0.07, 0.55 + 0.18 * t], RIGHT), M.brass())
}
