// The drawing room's fireplace: a white marble chimney-piece round a cast-iron insert, with a coal fire in its grate.

import {
  ConeGeometry,
  CylinderGeometry,
  type Group,
  QuadraticBezierCurve3,
  Shape,
  SphereGeometry,
  TorusGeometry,
  TubeGeometry,
} from 'three'
import { outline, type Profile } from '../../../shared/shapes'
import { UP } from '../../../shared/space'
import {
  type FurnitureBuilder,
  furnitureBuilder,
  furnitureLathe,
  FURNITURE_MATERIALS as M,
  statuaryMarbleMaterial as W,
} from '../../meubles/kit'
import { BACK, ball, drum, pane, QUARTER, RIGHT, SIDES, vec } from '../../meubles/solides'
import {
  addChamferedBox,
  addFloorDecal,
  addTurned,
  addWallDecal,
  chamferedPlate,
  extrudeToRoom,
  roundFront,
  sweepProfile,
} from '../kit'
import { coloured, OPEN_BRASS } from '../matieres'
import {
  hearthTilesMaterial,
  insertMaterial,
  blackMarbleMaterial as K,
  tulipTilesMaterial,
} from './fonte-matieres'
import { addFireToolStand, finishFireplace, lump } from './foyer'
import { mantelGarniture, overmantelMirror } from './garniture'
import { burntHearthMaterial, cinderMaterial, scorch, soot } from './suie'

// biome-ignore format: profiles
const PROFILES = {
  fender: [[0, 0], [0.028, 0], [0.032, 0.012], [0.018, 0.03], [0.02, 0.07], [0.03, 0.08], [0.03, 0.095], [0, 0.1], [0, 0]],
  urn: [[0.001, 0], [0.03, 0.005], [0.016, 0.02], [0.045, 0.06], [0.04, 0.1], [0.022, 0.12], [0.03, 0.13]],
  underShelf: [[0, 0], [0.012, 0], [0.03, 0.02], [0.05, 0.035], [0.065, 0.06], [0, 0.06]],
  scuttle: [[0.1, 0], [0.13, 0.03], [0.14, 0.2], [0.12, 0.3], [0.11, 0.3], [0.125, 0.2], [0.11, 0.06], [0, 0.05]],
} satisfies Record<string, Profile>

const hoodBrass = coloured('laiton-hotte', '#8a6a2a', 0.35, 0.75, OPEN_BRASS)
const copper = coloured('cuivre', '#7a4a2a', 0.4, 0.7, { envMapIntensity: 0.4 })

/**
 * Assembles the piece in one builder, centred on x = 0 with the floor at y = 0 and the room
 * towards -z. The parts meet through matching literal numbers rather than shared constants, so
 * moving one means checking its neighbours. The grate and the scuttle draw from the builder's
 * random numbers, and swapping them would change how the coals fall. Finishing comes last, as it
 * turns the builder into the group.
 */
export function buildCastIronFireplace(): Group {
  const b = furnitureBuilder(7301, 2.6)
  hearth(b)
  for (const s of SIDES) pier(b, s)
  frieze(b)
  shelf(b)
  insert(b)
  grate(b)
  mantelGarniture(b)
  overmantelMirror(b)
  addFireToolStand(b, [1.27, 0.04, -0.62], 0.85)
  scuttle(b, -1.3, -0.62)
  return finishFireplace(b, { box: [2.3, 0.9], top: 1.5, fire: { y: 0.3, r: 0.12, h: 0.42 } }, 1.8)
}

function hearth(b: FurnitureBuilder): void {
  addChamferedBox(b, [2.7, 0.04, 0.62], 0.008, [0, 0, -0.59], K())
  // Four repeats over 1.5 and 0.8 over 0.3 both make 0.375 per repeat, which keeps the tile
  // pattern square.
  b.box(1.5, 0.006, 0.3, 0, 0.04, -0.47, hearthTilesMaterial(), { uv: [4, 0.8] })
  b.add(sweepProfile(PROFILES.fender, roundFront(1.18, -0.86, -0.3), 0.04, 0.3), M.brass())
  // Lies half a millimetre above the tiles' top at 0.046, so the two surfaces don't flicker
  // through each other.
  addFloorDecal(b, 1.3, 0.3, [0, 0.0465, -0.45], scorch('carreaux', 0.6))
}

/**
 * The marble core spans 0.55 to 1.15 from the middle, which leaves an opening 1.1 wide. In front
 * of it base, shaft and cap stack up to 1.07, and the scroll carries on to 1.44, a centimetre into
 * the shelf board.
 */
function pier(b: FurnitureBuilder, side: number): void {
  const x = 0.88 * side
  b.box(0.6, 0.95, 0.6, 0.85 * side, 0, 0, W())
  addChamferedBox(b, [0.3, 0.14, 0.09], 0.008, [x, 0, -0.33], W())
  addChamferedBox(b, [0.24, 0.88, 0.05], 0.01, [x, 0.14, -0.32], W())
  b.box(0.14, 0.68, 0.01, x, 0.24, -0.346, K())
  for (const s of SIDES) b.cyl(0.008, 0.008, 0.74, 5, x + 0.075 * s, 0.21, -0.346, W())
  addChamferedBox(b, [0.3, 0.05, 0.09], 0.008, [x, 1.02, -0.33], W())
  // Drawn as a side view: its x is how far it stands out from the pier.
  const scroll = new Shape()
    .moveTo(0, 0)
    .lineTo(0.035, 0)
    .bezierCurveTo(0.085, 0.04, 0.02, 0.16, 0.06, 0.23)
    .bezierCurveTo(0.09, 0.28, 0.135, 0.28, 0.135, 0.37)
    .lineTo(0, 0.37)
  // The quarter turn sends the drawing's x to -z, into the room, and its thickness along x; taking
  // off 0.09 centres the 0.18 width on the pier.
  b.add(
    chamferedPlate(scroll, 0.18, 0.006, 6)
      .rotateY(QUARTER)
      .translate(x - 0.09, 1.07, -0.3),
    W(),
  )
  for (const s of SIDES) {
    b.add(drum(0.028, 0.01, 10, [x + 0.097 * s, 1.12, -0.335], RIGHT), W())
    b.add(drum(0.02, 0.01, 8, [x + 0.097 * s, 1.39, -0.4], RIGHT), W())
  }
  b.add(new ConeGeometry(0.04, 0.14, 4).scale(1, 1, 0.3).translate(x, 1.22, -0.385), W())
}

function frieze(b: FurnitureBuilder): void {
  b.box(2.3, 0.48, 0.6, 0, 0.95, 0, W())
  b.box(1.24, 0.3, 0.01, 0, 1.02, -0.306, K())
  addChamferedBox(b, [0.34, 0.2, 0.03], 0.01, [0, 1.07, -0.32], W())
  b.add(furnitureLathe(PROFILES.urn, 8).scale(1, 1, 0.35).translate(0, 1.1, -0.34), W())
  for (const s of SIDES) {
    b.add(drum(0.035, 0.015, 10, [0.53 * s, 1.19, -0.312], BACK), W())
    b.add(ball(0.018, [0.53 * s, 1.19, -0.32], 6, 4), W())
    // The low middle point only pulls the curve: the swag hangs to about 1.12, not to 1.03.
    const swag = new QuadraticBezierCurve3(
      vec([0.19 * s, 1.22, -0.32]),
      vec([0.35 * s, 1.03, -0.33]),
      vec([0.5 * s, 1.2, -0.32]),
    )
    b.add(new TubeGeometry(swag, 10, 0.02, 5), W())
    // Seven points less the two ends leave five, so no leaf is buried where the swag meets the
    // tablet or the rosette.
    for (const { x, y, z } of swag.getPoints(6).slice(1, 6))
      b.add(ball(0.016, [x, y - 0.012, z - 0.008], 5, 3, [1, 0.7, 0.6]), W())
  }
  for (const s of SIDES) b.cyl(0.014, 0.014, 0.95, 6, 0.556 * s, 0, -0.308, W())
  b.add(drum(0.014, 1.13, 6, [0, 0.956, -0.308], RIGHT), W())
}

/**
 * The moulding rises to 1.44 and the board starts at 1.43, so they overlap without a gap. The
 * board's top at 1.5 is the height the garniture stands on.
 */
function shelf(b: FurnitureBuilder): void {
  b.add(sweepProfile(PROFILES.underShelf, roundFront(1.15, -0.3, 0.3), 1.38, 0.5), W())
  addChamferedBox(b, [2.54, 0.07, 0.76], 0.02, [0, 1.43, -0.08], W())
}

function insert(b: FurnitureBuilder): void {
  // These panels fill 0.35 to 0.55, exactly from the iron plate's edge to the pier.
  for (const s of SIDES) b.box(0.2, 0.88, 0.012, 0.45 * s, 0.05, -0.25, tulipTilesMaterial())
  // an arch open at its foot is part of the outline: as a hole it would touch the edge
  const plate = outline([
    [-0.23, 0],
    [-0.23, 0.5],
  ])
    .absarc(0, 0.5, 0.23, Math.PI, 0, true)
    .lineTo(0.23, 0)
    .lineTo(0.35, 0)
    .lineTo(0.35, 0.9)
    .lineTo(-0.35, 0.9)
    .lineTo(-0.35, 0)
  b.add(extrudeToRoom(plate, 0.02, 0.006, [-0.35, 0, 0.7, 0.9]).translate(0, 0.045, -0.23), insertMaterial())
  b.box(0.5, 0.75, 0.03, 0, 0.04, 0.2, burntHearthMaterial())
  for (const s of SIDES) b.box(0.03, 0.55, 0.26, 0.24 * s, 0.04, 0.08, burntHearthMaterial())
  // An open half cylinder; after the turn its curved half is uppermost. Its axis at 0.545 is the
  // arch's spring, 0.5 plus the plate's lift of 0.045, and its radius is 5 mm over the arch's so
  // its edge stays behind the plate.
  const vault = new CylinderGeometry(0.235, 0.235, 0.27, 10, 1, true, QUARTER, Math.PI).rotateX(QUARTER)
  b.add(vault.translate(0, 0.545, 0.075), burntHearthMaterial())
  // The front upper quarter of a sphere, flattened to about 0.11 high. Its foot at 0.74 hangs
  // below the arch's crown at 0.775 and so covers it.
  b.add(
    new SphereGeometry(0.27, 12, 4, Math.PI, Math.PI, 0, QUARTER)
      .scale(1, 0.42, 0.5)
      .translate(0, 0.74, -0.262),
    hoodBrass(),
  )
  addWallDecal(b, 0.62, 0.42, [0, 0.6, -0.264], soot('insert', 0.85))
  // Sits 5 mm before the black panel's face at -0.311.
  addWallDecal(b, 0.9, 0.3, [0, 0.945, -0.316], soot('marbre', 0.6))
}

function grate(b: FurnitureBuilder): void {
  const { R } = b
  for (const y of [0.14, 0.19, 0.24, 0.29]) b.add(drum(0.008, 0.44, 5, [0, y, -0.28], RIGHT), M.iron())
  for (const s of SIDES) {
    b.cyl(0.012, 0.012, 0.3, 6, 0.21 * s, 0.04, -0.28, M.iron())
    b.beam([0.21 * s, 0.12, -0.28], [0.21 * s, 0.12, -0.1], 0.008, M.iron())
  }
  b.box(0.44, 0.08, 0.01, 0, 0.045, -0.275, insertMaterial(), { uv: [1, 0.15] })
  for (let k = 0; k < 26; k++) {
    // The names are in the order the random numbers are drawn, x, z, then y; reordering them would
    // rearrange the heap.
    const [x, z, y] = [0.38 * (R() - 0.5), -0.25 + 0.15 * R(), 0.29 + 0.07 * R()]
    // Lowering by a fifth of the distance from the middle heaps the coals: at x = 0.19 a lump lies
    // 0.038 lower.
    const coal = lump(0.022 + 0.02 * R())
      .rotateY(3 * R())
      .translate(x, y - 0.2 * Math.abs(x), z)
    // One lump in four glows, seven of the 26, beginning with the first.
    b.add(coal, k % 4 ? cinderMaterial() : M.coals(), { dark: 0.7 })
  }
  // A glowing sheet under the lumps, so the gaps between them show fire and not the empty grate.
  b.add(pane(0.4, 0.14, [0, 0.285, -0.18], UP), M.coals())
}

function scuttle(b: FurnitureBuilder, x: number, z: number): void {
  addTurned(b, PROFILES.scuttle, 10, [x, 0, z], copper())
  for (let k = 0; k < 8; k++)
    b.add(lump(0.03).translate(x + 0.14 * (b.R() - 0.5), 0.3, z + 0.14 * (b.R() - 0.5)), cinderMaterial())
  b.add(new TorusGeometry(0.13, 0.008, 4, 12, Math.PI).rotateY(0.3).translate(x, 0.3, z), M.iron())
}
