// Ashford's gun cabinet: four long guns chained in their slots, and the mark of a fifth that somebody took.

import { CatmullRomCurve3, type Group, Shape, type Texture, TorusGeometry, TubeGeometry } from 'three'
import { saturate } from '../../shared/maths'
import type { Profile } from '../../shared/shapes'
import { makeTexture } from '../../world/textures/tex'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { drawnTexture } from '../meubles/plume'
import { BACK, drum, hoop, pane, RIGHT, SIDES, vec } from '../meubles/solides'
import { addLongGun } from './fusils'
import {
  addChamferedBox,
  addLinkChain,
  addPanelBox,
  extrudeToRoom,
  roundFront,
  salonBoxUv,
  sweepProfile,
} from './kit'
import {
  coloured,
  waxedOakMaterial as O,
  salonDecalMaterial,
  steelMaterial,
  TIMES,
  textured,
} from './matieres'

const SLOTS = [-0.52, -0.26, 0, 0.26, 0.52]
/**
 * It must equal one of SLOTS exactly, for the guns are placed by comparing with it. A value that
 * matched none would give five guns.
 */
const EMPTY = 0.26
// biome-ignore format: a profile
const MOULDING: Profile = [[0, 0], [0.02, 0], [0.02, 0.015], [0.035, 0.03], [0.035, 0.045], [0, 0.045], [0, 0]]

const felt = coloured('feutre-vert', '#1e3a26', 1)
const darkOak = coloured('chêne-sombre', '#2a1a0e', 0.6)
const leather = coloured('cuir', '#4a2a14', 0.6)
const shell = coloured('douille', '#8a2a1a', 0.4)
const namePlate = textured('plaque-râtelier', namePlateTexture, 0.35, { metalness: 0.6 })

/**
 * The helpers lay everything out with the back board near z 0.08, and the shift before the return
 * moves whatever has been added by then. A part added after that loop would stand 0.14 too far
 * forward.
 */
export function buildGunRack(): Group {
  const b = furnitureBuilder(8600, 2.2)
  cupboard(b)
  rack(b)
  crest(b)
  // The kind is the position among the slots left after the filter, not the slot's own: x 0.52
  // gets kind 3, not 4. The guns stand at 0.795, the top of the counter (0.76 + 0.035).
  for (const [kind, x] of SLOTS.filter(x => x !== EMPTY).entries()) addLongGun(b, kind, x, 0.795, -0.09)
  // The back board's face is at z 0.05, so the mark hangs half a millimetre before it. It is 1.12
  // high about y 1.35, from just below the counter top to 1.91.
  b.add(
    pane(0.16, 1.12, [EMPTY, 1.35, 0.0495]),
    salonDecalMaterial('râtelier-place-vide', emptySlotTexture()),
  )
  chain(b)
  cartridgeBelt(b)
  // its collider has its middle where the item stands
  for (const { geo } of b.parts) geo.translate(0, 0, 0.14)
  return finishFurniture(b, 'râtelier', { box: [1.5, 0.45] })
}

function cupboard(b: FurnitureBuilder): void {
  b.box(1.42, 0.06, 0.4, 0, 0, -0.11, darkOak())
  addPanelBox(b, [1.4, 0.7, 0.38], [0, 0.05, -0.11], O(), 0.6)
  // The moulding follows the front of the box above, 0.7 to either side and from z -0.3 to 0.08,
  // and starts at its top, 0.05 + 0.7.
  b.add(sweepProfile(MOULDING, roundFront(0.7, -0.3, 0.08), 0.75, 0.5), O())
  for (const x of [-0.35, 0.35]) {
    for (const y of [0.38, 0.09]) addChamferedBox(b, [0.62, 0.26, 0.02], 0.008, [x, y, -0.305], O())
    // Half a ring turned upside down makes a drop handle. Its ends, 0.03 to either side of x, meet
    // the two drums of the next line.
    b.add(new TorusGeometry(0.03, 0.005, 4, 8, Math.PI).rotateZ(Math.PI).translate(x, 0.5, -0.33), M.brass())
    for (const s of SIDES) b.add(drum(0.01, 0.008, 8, [x + 0.03 * s, 0.505, -0.321], BACK), M.brass())
    b.box(0.016, 0.026, 0.004, x, 0.56, -0.317, M.brass())
    b.box(0.003, 0.009, 0.002, x, 0.568, -0.32, M.black())
    b.box(0.12, 0.03, 0.006, x, 0.22, -0.318, M.brass())
  }
}

function rack(b: FurnitureBuilder): void {
  addChamferedBox(b, [1.3, 0.035, 0.24], 0.008, [0, 0.76, -0.07], O())
  // half a millimetre proud of the counter, with which it would flicker
  for (const x of SLOTS) b.box(0.16, 0.0065, 0.12, x, 0.789, -0.09, felt())
  addPanelBox(b, [1.4, 1.3, 0.03], [0, 0.76, 0.065], O(), 0.6)
  for (const y of [0.8, 1.98]) addChamferedBox(b, [1.36, 0.04, 0.02], 0.006, [0, y, 0.04], O())
  for (const s of SIDES) addChamferedBox(b, [0.04, 1.18, 0.02], 0.006, [0.66 * s, 0.8, 0.04], O())
  // Read in pairs, these are the two sides of the wood left between the notches: -0.7 to -0.55,
  // then -0.49 to -0.29, and so on to 0.7, six pieces in all. It needs SLOTS in rising order and
  // more than 0.06 apart, or a width would be zero or negative.
  const ends = [-0.7, ...SLOTS.flatMap(x => [x - 0.03, x + 0.03]), 0.7]
  for (let i = 0; i < ends.length; i += 2)
    b.box(ends[i + 1] - ends[i], 0.05, 0.16, (ends[i] + ends[i + 1]) / 2, 1.6, -0.02, O())
  // Each pad is as wide as its notch and ends at 1.6, where the wood begins. The empty slot has
  // one too.
  for (const x of SLOTS) b.box(0.06, 0.006, 0.16, x, 1.594, -0.02, felt())
}

function crest(b: FurnitureBuilder): void {
  const outline = new Shape()
    .moveTo(-0.7, 0)
    .lineTo(0.7, 0)
    .lineTo(0.7, 0.06)
    .quadraticCurveTo(0.5, 0.06, 0.4, 0.12)
    .quadraticCurveTo(0.2, 0.22, 0, 0.24)
    .quadraticCurveTo(-0.2, 0.22, -0.4, 0.12)
    .quadraticCurveTo(-0.5, 0.06, -0.7, 0.06)
  // The crest stands at 2.02, where the upper rail of the frame ends (1.98 + 0.04).
  b.add(salonBoxUv(extrudeToRoom(outline, 0.03, 0.006), 0.5).translate(0, 2.02, 0.08), O())
  b.box(0.22, 0.05, 0.006, 0, 2.08, 0.035, M.brass())
  b.add(pane(0.2, 0.04, [0, 2.105, 0.0315]), namePlate())
}

function chain(b: FurnitureBuilder): void {
  // An iron eye at either side, with a bar from its lowest point, 1.195 - 0.014, back into the
  // board.
  for (const x of [-0.67, 0.67]) {
    b.add(hoop(0.014, 0.004, 4, 8, [x, 1.195, -0.09], RIGHT), M.iron())
    b.beam([x, 1.181, -0.09], [x, 1.181, 0.08], 0.004, M.iron())
  }
  addLinkChain(b, [0.67, 1.185, -0.09], [-0.67, 1.165, -0.09], M.iron(), 0.022)
  addChamferedBox(b, [0.05, 0.055, 0.02], 0.008, [-0.67, 1.095, -0.095], M.brass())
  // The shackle rises from the top of the brass body, 1.095 + 0.055, to about 1.166, which is
  // where the left end of the chain hangs.
  b.add(new TorusGeometry(0.016, 0.004, 4, 8, Math.PI).translate(-0.67, 1.15, -0.095), steelMaterial())
  b.box(0.004, 0.012, 0.002, -0.67, 1.115, -0.106, M.black())
}

function cartridgeBelt(b: FurnitureBuilder): void {
  // biome-ignore format: a path
  const loop = new CatmullRomCurve3([vec([-0.75, 1.5, 0.02]), vec([-0.8, 1.2, 0.01]), vec([-0.76, 1.05, 0.01]), vec([-0.7, 1.2, 0.015])], true)
  b.add(drum(0.012, 0.06, 6, [-0.75, 1.5, 0.05], BACK), O())
  // The scale flattens the strap but also halves the path's distance from z 0, and the shift makes
  // up for that: a point at 0.01 ends at 0.015. The cartridges take the unscaled path less 0.008,
  // here 0.002, and so lie on the front of the leather.
  b.add(new TubeGeometry(loop, 24, 0.012, 4, true).scale(1, 1, 0.5).translate(0, 0, 0.01), leather())
  for (let k = 0; k < 10; k++) {
    // The parameter runs from 0.15 to 0.78, which keeps the cartridges away from the peg, where
    // the loop starts and ends.
    const { x, y, z } = loop.getPoint(0.15 + 0.07 * k)
    b.add(drum(0.006, 0.04, 5, [x, y - 0.02, z - 0.008]), shell())
  }
}

function namePlateTexture(): Texture {
  return drawnTexture('râtelier:plaque', 64, 12, pen => {
    pen.fill('#a8883a')
    pen.text('#2a1e0a', `bold 8px ${TIMES}`, 'E. ASHFORD', 32, 9)
  })
}

function emptySlotTexture(): Texture {
  // Here aside is 0 in the middle and 1 at the edges. The inner 0.22 is bare, the dust then has
  // alpha 70 as far as 0.5 and fades to nothing at the edge: at 0.75 it is 35. On a pane 0.16 wide
  // the bare strip is about 35 mm.
  const dust = (aside: number) => (aside < 0.22 ? 0 : 70 * saturate(2 - 2 * aside))
  return makeTexture('râtelier:empreinte', 16, () => u => [40, 34, 26, dust(Math.abs(2 * u - 1))], {
    alpha: true,
    repeat: false,
  })
}
