// The sect's altar: an eye in an eight-pointed star on its front, and on its table a chalice, a dagger and the book.

import { type Group, PlaneGeometry, Shape } from 'three'
import { outline, type Profile } from '../../shared/shapes'
import { UP } from '../../shared/space'
import { displaceVertices } from '../final'
import {
  addCandle,
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
  type Place,
  statuaryMarbleMaterial,
  unlitFurnitureMaterial,
} from '../meubles/kit'
import {
  BACK,
  block,
  disc,
  drum,
  facing,
  hoop,
  moveTo,
  ORIGIN,
  pane,
  QUARTER,
  SIDES,
  toward,
} from '../meubles/solides'
import { bloodRunsMaterial, glyphMaterial, grimoireMaterial } from './autel-images'
import {
  addChamferedBox,
  addStoneBlock,
  addTurned,
  chamferedPlate,
  extrudeToRoom,
  roundFront,
  salonBoxUv,
  starPoints,
  sweepProfile,
} from './kit'
import { coloured, limestoneMaterial as L, waxedOakMaterial } from './matieres'

/**
 * Assembles the altar in one furniture builder, from the masonry up to the book, and hands it to
 * finishFurniture. The front faces negative z, so a part nearer the viewer has a smaller z. Pieces
 * on the table take their height from TABLE or from numbers just above it, and the emblem is
 * centred on EYE. Changing a block's size therefore means moving what rests against it. Materials
 * are functions, called when a part is added.
 */
const TABLE = 1.12
const EYE = 0.58
/**
 * In radians, about 31.5 degrees; the book, its rest and its lip share this tilt.
 */
const SLOPE = 0.55
// biome-ignore format: profiles
const PROFILES = {
  base: [[0, 0], [0.05, 0], [0.05, 0.03], [0.025, 0.05], [0.02, 0.08], [0, 0.09]],
  cornice: [[0, 0], [0.015, 0], [0.03, 0.02], [0.06, 0.05], [0.06, 0.07], [0, 0.07]],
  candlestick: [[0.12, 0], [0.12, 0.03], [0.03, 0.08], [0.025, 1.1], [0.07, 1.16], [0.05, 1.2], [0, 1.2]],
  chalice: [[0.05, 0], [0.05, 0.008], [0.012, 0.03], [0.01, 0.1], [0.025, 0.11], [0.055, 0.16], [0.06, 0.2], [0.056, 0.2], [0.05, 0.165]],
  cheek: [[-0.12, 0], [0.12, 0], [0.12, 0.2], [-0.1, 0.06]],
} satisfies Record<string, Profile>

const enamel = coloured('émail-rouge', '#7a1410', 0.25, 0.1)
/** Outer and inner radius, depth, chamfer: one upon the other. */
const STARS = [
  [0.27, 0.125, 0.008, 0.004, M.gold],
  [0.248, 0.112, 0.012, 0.003, enamel],
  [0.165, 0.078, 0.016, 0.002, coloured('émail-rouge-sombre', '#3a0806', 0.3)],
  [0.15, 0.07, 0.017, 0.002, enamel],
] as const
const ivory = coloured('ivoire', '#ddd0b0', 0.35)
const iris = coloured('iris', '#140a08', 0.2)
const silver = coloured('argent-terni', '#8a8680', 0.3, 0.8, { envMapIntensity: 0.5 })
const blood = coloured('sang-calice', '#1a0202', 0.05)
const blade = coloured('acier-dague', '#8a8c90', 0.2, 0.8)
const grip = coloured('cuir-noir', '#1a1210', 0.6)
const binding = coloured('cuir-grimoire', '#3a1a12', 0.55)

export function buildStarAltar(): Group {
  const b = furnitureBuilder(7700, 1.6)
  masonry(b)
  star(b)
  // The block's front lies at 0.85 / 2 = 0.425, so these panes stand 0.002 before it and the blood
  // 0.004. Coplanar faces would flicker.
  for (const s of SIDES) b.add(pane(0.42, 0.62, [0.62 * s, 0.6, -0.427]), glyphMaterial())
  b.add(pane(0.16, 0.34, [-0.28, 0.87, -0.429]), bloodRunsMaterial())
  cloth(b)
  candles(b)
  addTurned(b, PROFILES.chalice, 14, [-0.3, TABLE, 0.05], silver())
  // Just under the chalice's rim at 1.32 and above the bottom of its hollow at 1.285; the radius
  // of 0.05 fits inside the wall there.
  b.add(disc(0.05, 14, [-0.3, 1.31, 0.05], UP), blood())
  dagger(b)
  lectern(b, 0.55, -0.08)
  return finishFurniture(b, "autel de l'Étoile", {
    box: [2.32, 1.3],
    top: TABLE,
    light: { y: 1.8, color: '#ffb060', power: 1.2, kind: 'bougie' },
  })
}

function masonry(b: FurnitureBuilder): void {
  // Base and cornice follow the same path. The base starts on top of the plinth at 0.14; the
  // cornice ends at 0.97 + 0.07 = 1.04, the underside of the slab.
  const path = roundFront(0.95, -0.425, 0.42)
  addStoneBlock(b, [2.32, 0.14, 1.3], ORIGIN, L(), { r: 0.02, j: 0.01, t: 0.8 })
  addStoneBlock(b, [1.9, 0.9, 0.85], [0, 0.14, 0], L(), { r: 0.012, j: 0.004, t: 0.92 })
  b.add(sweepProfile(PROFILES.base, path, 0.14, 0.8), L())
  b.add(sweepProfile(PROFILES.cornice, path, 0.97, 0.8), L())
  // 1.04 + 0.08 = 1.12, which must remain equal to TABLE.
  addChamferedBox(b, [2.12, 0.08, 1.02], 0.015, [0, 1.04, 0], statuaryMarbleMaterial())
}

function star(b: FurnitureBuilder): void {
  // The front of the round stone: its middle at -0.445 less half its thickness of 0.04. The
  // stone's back meets the block at -0.425.
  const face: Place = [0, EYE, -0.465]
  // A quadratic curve rises to half the height of its control point, so a control at 2h gives an
  // almond of half-height h.
  const almond = (w: number, h: number) =>
    new Shape()
      .moveTo(-w, 0)
      .quadraticCurveTo(0, 2 * h, w, 0)
      .quadraticCurveTo(0, -2 * h, -w, 0)
  b.add(drum(0.33, 0.04, 40, [0, EYE, -0.445], BACK), L(), { tint: [0.9, 0.88, 0.86] })
  b.add(hoop(0.33, 0.018, 5, 40, face, BACK), L())
  b.add(hoop(0.295, 0.008, 4, 40, face, BACK), M.gold())
  // From one star to the next the radius shrinks and the depth grows, from 0.008 to 0.017, so a
  // border of the star beneath stays visible.
  for (const [outer, inner, depth, bevel, material] of STARS)
    b.add(moveTo(extrudeToRoom(outline(starPoints(8, outer, inner)), depth, bevel), face), material())
  b.add(moveTo(extrudeToRoom(almond(0.112, 0.06), 0.02, 0.003, null, 12), face), M.black())
  b.add(moveTo(extrudeToRoom(almond(0.1, 0.052), 0.024, 0.003, null, 12), face), ivory())
  b.add(drum(0.036, 0.012, 20, [0, EYE, -0.497], BACK), iris())
  // Its front at -0.508 clears the iris's at -0.503.
  b.add(drum(0.014, 0.006, 12, [0, EYE, -0.505], BACK), unlitFurnitureMaterial('pupille', '#c02414'))
}

function cloth(b: FurnitureBuilder): void {
  const velvet = displaceVertices(new PlaneGeometry(3.08, 0.56, 44, 3).rotateX(-QUARTER), p => {
    // How far the point lies beyond the table's half-width, 2.12 / 2 = 1.06. Points with none stay
    // flat; the outermost, at 1.54, have 0.48 and drop 0.466.
    const over = Math.abs(p.x) - 1.06
    if (over <= 0) return
    // The folds grow from nothing to full depth over the first 0.25, so the cloth does not jump at
    // the table's edge.
    const folds = 0.012 * Math.sin(11 * p.z + 5 * over) * Math.min(1, 4 * over)
    p.set(
      Math.sign(p.x) * (1.06 + 0.03 * Math.sin(Math.min(1, over / 0.06) * QUARTER) + folds),
      -0.97 * over,
      p.z,
    )
  })
  // velvet is drawn from one side only, and the hanging ends are seen from both
  const front = [...velvet.index!.array]
  // Reading the whole list backwards keeps the triples together and reverses the winding of each
  // triangle.
  velvet.setIndex([...front, ...[...front].reverse()])
  b.add(velvet.translate(0, 1.125, 0.05), M.velvet('#5a0e0c'), { two: true, dark: 0.7 })
  for (const s of SIDES) {
    for (let k = 0; k < 16; k++) {
      const z = -0.26 + 0.035 * k
      // Follows the velvet's hem: 2.4 is 5 * 0.48 from the fold formula, 1.09 is 1.06 + 0.03, and
      // 0.05 repeats the cloth's shift in z. The tassel's top, 0.634 + 0.025, meets the hem at
      // 0.659. Change the cloth and these numbers must follow.
      b.add(
        drum(0.006, 0.05, 4, [s * (1.09 + 0.012 * Math.sin(11 * z + 2.4)), 0.634, z + 0.05], UP, 0.004),
        M.gold(),
      )
    }
  }
}

function candles(b: FurnitureBuilder): void {
  for (const s of SIDES) {
    addTurned(b, PROFILES.candlestick, 10, [1.35 * s, 0, -0.2], M.brass())
    // Starts at 1.2, the top of the candlestick's profile. The sticks stand on the floor, beyond
    // the plinth's end at 1.16.
    addCandle(b, 1.35 * s, 1.2, -0.2, 0.35, 0.035)
  }
  for (let k = 0; k < 9; k++) {
    const [x, z] = [-0.82 + 0.17 * k, 0.3 + 0.1 * (k % 2)]
    addCandle(b, x, TABLE, z, 0.06 + 0.07 * (k % 3), 0.02, k % 4 !== 3)
    // Stretched while still at the origin; scaling after the move would shift the pool along x as
    // well.
    b.add(
      drum(0.05, 0.006, 8, ORIGIN, UP, 0.045)
        .scale(1.2, 1, 1)
        .translate(x + 0.01, 1.123, z),
      M.wax(),
      { dark: 0.95 },
    )
  }
}

function dagger(b: FurnitureBuilder): void {
  // The three centres run roughly along the shared turn of 0.4, so a new angle needs new centres
  // too.
  b.box(0.24, 0.004, 0.025, -0.02, 1.122, -0.15, blade(), { ry: 0.4 })
  b.box(0.03, 0.012, 0.07, -0.13, TABLE, -0.11, M.gold(), { ry: 0.4 })
  b.box(0.09, 0.02, 0.022, -0.18, TABLE, -0.085, grip(), { ry: 0.4 })
}

function lectern(b: FurnitureBuilder, x: number, z: number): void {
  const oak = waxedOakMaterial()
  const [rest, normal]: Place[] = [
    [x, 1.285, z],
    [0, Math.cos(SLOPE), -Math.sin(SLOPE)],
  ]
  const sloping = (w: number, h: number, d: number, at: Place) => moveTo(block(w, h, d).rotateX(-SLOPE), at)
  // -0.15 is half the board's depth of 0.3, which gives its front edge. The book's 0.011 is half
  // the board's thickness plus half the binding's, 0.008 + 0.003, so they touch.
  const [lip, book] = [
    toward(rest, [0, Math.sin(SLOPE), Math.cos(SLOPE)], -0.15),
    toward(rest, normal, 0.011),
  ]
  addChamferedBox(b, [0.38, 0.035, 0.26], 0.008, [x, TABLE, z], oak)
  for (const dx of [-0.16, 0.16])
    b.add(
      salonBoxUv(chamferedPlate(outline(PROFILES.cheek), 0.012, 0.004).rotateY(-QUARTER), 0.4).translate(
        x + dx + 0.006,
        1.155,
        z,
      ),
      oak,
    )
  b.add(salonBoxUv(sloping(0.4, 0.016, 0.3, rest), 0.4), oak)
  b.add(sloping(0.4, 0.035, 0.016, toward(lip, UP, 0.012)), oak)
  b.add(sloping(0.36, 0.006, 0.26, book), binding())
  const leaves = displaceVertices(new PlaneGeometry(0.34, 0.24, 12, 1), p => {
    // 0 at the spine and 1 at the outer edges. The pages rise from 0.01 at the spine to 0.026
    // midway, then fall to 0.006.
    const out = Math.abs(p.x) / 0.17
    p.z = 0.018 * Math.sin(Math.PI * out) + 0.006 + 0.004 * (1 - out)
  })
  b.add(facing(leaves, toward(book, UP, 0.004 * Math.cos(SLOPE)), normal), grimoireMaterial(), { two: true })
  b.add(sloping(0.34, 0.012, 0.24, toward(book, [0, 0.002, -0.001], 1)), M.china(), {
    tint: [0.9, 0.85, 0.72],
  })
  b.add(
    moveTo(pane(0.012, 0.16, [0, -0.08, 0]).rotateX(0.15), toward(lip, [0.03, 0.02, -0.02], 1)),
    M.cloth('#7a1410'),
  )
}
