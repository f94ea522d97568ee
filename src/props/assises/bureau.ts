// The pedestal desk: seven drawers, papers by the light of one candle, and a skull on a stand.

import { CapsuleGeometry, type Group, type Material, TorusGeometry } from 'three'
import { TAU } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import {
  addCandle,
  finishFurniture,
  furnitureBuilder,
  type LatheProfile,
  furnitureLathe as lathe,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { addSkull } from './crane'
import { axle, SIDES } from './formes'
import { addSeatingPart as add, addFilletBox, addRod, type SeatingBuilder } from './kit'
import { addBookPile, addClosedBook, addInkwellAndQuill, type BookSize } from './livres'
import {
  deskBlotterMaterial,
  tintedFoodMaterial as food,
  mahoganyGrainMaterial,
  silverMaterial,
} from './matieres'
import { addPaperSheet, PILED } from './papiers'

const { cos, PI, sin } = Math

/**
 * Top of the leather, 0.782 plus half of 0.004. Most things on the desk are placed from here.
 */
const BLOTTER = 0.784
// biome-ignore format: kinds and numbers
const SHEETS = [['lettre', 1], ['notes', 0], ['registre', 0], ['lettre', 1], ['notes', 0], ['registre', 0]] as const
const PILE: BookSize[] = [
  ['#4a2010', 0.2, 0.055, 0.27],
  ['#1e2a3a', 0.17, 0.045, 0.24],
  ['#3a1a2a', 0.15, 0.038, 0.21],
]
// biome-ignore format: a profile
const CHAMBERSTICK: LatheProfile = [
  [0.07, 0], [0.072, 0.008], [0.066, 0.012], [0.02, 0.014], [0.016, 0.04], [0.024, 0.05], [0.02, 0.054], [0, 0.054],
]

/**
 * The seed is fixed and there is no variant, so the same desk comes out each time. Heights are
 * chained by hand: the marble block ends at 0.817, the gilt slab covers 0.813 to 0.819, and the
 * skull starts at 0.819. The light repeats the candle's z of 0.3 and sits 0.026 above its 0.938
 * top, so the two must be moved together.
 */
export function buildDesk(): Group {
  const b = furnitureBuilder(8950)
  addCarcass(b, mahoganyGrainMaterial())
  add(b, boxAt(1.7, 0.004, 0.75, 0, 0.782, 0), deskBlotterMaterial('#2a1410'), { dark: 0.85 })
  addWritingThings(b)
  addChamberstick(b, 0.3)
  addBookPile(b, 0.58, BLOTTER, 0.26, 0.25, PILE)
  addClosedBook(b, 0.36, BLOTTER, 0.24, { ry: 1.1, w: 0.15, t: 0.032, d: 0.21 })
  addFilletBox(b, 0.14, 0.033, 0.14, -0.55, BLOTTER, 0.25, M.dmarble(), { seg: 2 })
  addFilletBox(b, 0.146, 0.006, 0.146, -0.55, 0.813, 0.25, M.gold(), { r: 0.002 })
  addSkull(b, -0.55, 0.819, 0.25, -0.35)
  return finishFurniture(b, 'bureau', {
    box: [2, 1],
    top: BLOTTER,
    light: { y: 0.964, z: 0.3, color: '#ffc070', power: 0.6, kind: 'bougie' },
  })
}

/**
 * The levels meet exactly: plinth to 0.08, pedestals to 0.72, top to 0.78. The front of the desk
 * is towards −z.
 */
function addCarcass(b: SeatingBuilder, wood: Material): void {
  for (const x of [-0.65, 0.65]) {
    addFilletBox(b, 0.64, 0.08, 0.94, x, 0, 0, wood, { r: 0.008, dark: 0.4 })
    addFilletBox(b, 0.6, 0.64, 0.9, x, 0.08, 0, wood)
    // Three fronts of 0.17 at steps of 0.2 leave gaps of 0.03: 0.1 to 0.27, 0.3 to 0.47 and 0.5 to
    // 0.67. With the wide one under the top, that makes seven.
    for (let i = 0; i < 3; i++) addDrawerFront(b, x, 0.1 + 0.2 * i, -0.46, 0.52, 0.17, wood)
  }
  addFilletBox(b, 2, 0.06, 1, 0, 0.72, 0, wood, { r: 0.014, seg: 2 })
  addDrawerFront(b, 0, 0.62, -0.45, 0.6, 0.09, wood)
  addFilletBox(b, 0.7, 0.5, 0.04, 0, 0.2, 0.42, wood, { dark: 0.5 })
}

function addDrawerFront(
  b: SeatingBuilder,
  x: number,
  y: number,
  z: number,
  w: number,
  h: number,
  wood: Material,
): void {
  // Set as shares of the height, so they also suit the low middle drawer. For a front of 0.17 at y
  // 0.1 they fall near 0.194 and 0.222.
  const [handle, keyhole] = [y + 0.55 * h, y + 0.72 * h]
  addFilletBox(b, w, h, 0.02, x, y, z, wood, { r: 0.005, dark: 0.7 })
  // From here each layer stands a little further towards −z than the one it lies on: panel, lock
  // plate, then keyhole. At equal depth they would flicker or disappear.
  add(b, boxAt(w - 0.06, h - 0.06, 0.008, x, y + h / 2, z - 0.012), wood, { dark: 0.7 })
  for (const s of SIDES)
    add(
      b,
      axle(0.008, 0.004, 8)
        .rotateY(PI / 2)
        .translate(x + 0.035 * s, handle, z - 0.018),
      M.brass(),
    )
  // The half ring is made arched upwards; the half turn lets it hang. Its ends fall at 0.035 on
  // either side, where the two mounts are.
  const bail = new TorusGeometry(0.035, 0.0035, 4, 10, PI).rotateZ(PI)
  add(b, bail.translate(x, handle, z - 0.02), M.brass(), { smooth: 0.8 })
  add(b, boxAt(0.016, 0.022, 0.003, x, keyhole + 0.011, z - 0.017), M.brass())
  add(b, boxAt(0.003, 0.009, 0.002, x, keyhole + 0.0095, z - 0.019), M.black())
}

function addWritingThings(b: SeatingBuilder): void {
  const off = () => b.R() - 0.5
  // Each sheet lies 0.0012 above the last, so six overlapping sheets climb from 0.785 to 0.791
  // without cutting through each other. The loose letter that follows, at 0.793, stays above them.
  for (const [k, [kind, n]] of SHEETS.entries())
    addPaperSheet(b, -0.05 + 0.4 * off(), 0.785 + 0.0012 * k, -0.12 + 0.18 * off(), off(), kind, n, PILED)
  addPaperSheet(b, 0.12, 0.793, -0.2, 0.08, 'lettre', 4)
  addInkwellAndQuill(b, -0.5, BLOTTER, -0.2, 0.2)
  addRod(b, [0.28, 0.787, -0.3], [0.46, 0.787, -0.26], 0.004, silverMaterial(), { r1: 0.001, seg: 4 })
  addRod(b, [0.46, 0.788, -0.26], [0.53, 0.788, -0.245], 0.006, M.brass())
  addFilletBox(b, 0.08, 0.012, 0.012, -0.32, BLOTTER, -0.32, food('cire', '#8a1210', 0.3), {
    ry: 0.5,
    r: 0.004,
  })
}

function addChamberstick(b: SeatingBuilder, z: number): void {
  add(b, lathe(CHAMBERSTICK, 14).translate(0, BLOTTER, z), M.brass(), { smooth: 0.8 })
  add(b, new TorusGeometry(0.016, 0.004, 4, 8).translate(0.08, 0.8, z), M.brass())
  // The candle starts at 0.838, which is the blotter's 0.784 plus the 0.054 height of the holder.
  addCandle(b, 0, 0.838, z, 0.1)
  // Four drips of random length and bearing cling to the candle at a radius of 0.018, each centred
  // 0.01 lower than the one before.
  for (let k = 0; k < 4; k++) {
    const [drip, a] = [new CapsuleGeometry(0.004, 0.02 + 0.03 * b.R(), 2, 4), TAU * b.R()]
    add(b, drip.translate(0.018 * cos(a), 0.894 - 0.01 * k, z + 0.018 * sin(a)), M.wax())
  }
}
