// A painter's easel with its canvas, the palette hung on a leg, a jar of brushes, and a spot of blood below.

import {
  BoxGeometry,
  type BufferGeometry,
  CircleGeometry,
  ExtrudeGeometry,
  type Group,
  IcosahedronGeometry,
  Path,
  Shape,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { finalMaterial } from '../final'
import { easelTexture, parseHexColor, scaleRgb } from '../manoir-tex'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureMaterial,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { facingRoom, paintingCanvasMaterial } from './tableau'

const EASEL_PAINTS = ['#9a1810', '#b88a2a', '#d8d2c0', '#5a3018', '#1a2a4a', '#141010', '#c84a1a']
const LEG = { height: 1.9, lean: 0.15, radius: 0.025 }
/**
 * About 4.5°. The canvas and the palette lean by it to lie along the front legs.
 */
const TILT = Math.atan2(LEG.lean, LEG.height)
const LEDGE = 0.78
const PEG = 0.6

/** Half the spread of the front legs at a height, and where their front face lies. */
const spread = (y: number) => 0.35 - (0.3 * y) / LEG.height
/**
 * At the ledge, 0.78 up, this gives −0.1 + 0.0616 − 0.025, about −0.063; smaller z is nearer the
 * room.
 */
const front = (y: number) => -0.1 + (LEG.lean * y) / LEG.height - LEG.radius
/**
 * White, so that dabs and brush hairs can share one material and take their colour from `tint`.
 */
const oilPaint = () => furnitureMaterial("peinture à l'huile", '#ffffff', { roughness: 0.3 })
const paint = (k: number) => scaleRgb(parseHexColor(EASEL_PAINTS[k % EASEL_PAINTS.length]), 1 / 255)

/**
 * The palette and the brushes draw from one generator, so changing their order or their number of
 * draws alters the look of every easel.
 */
export function buildEasel(n: number): Group {
  const b = furnitureBuilder(9000 + n)
  stand(b)
  canvas(b, n)
  palette(b)
  brushes(b)
  b.add(new CircleGeometry(0.06, 6).rotateX(-Math.PI / 2).translate(0.25, 0.006, -0.3), M.blood())
  return finishFurniture(b, 'chevalet', { box: [1, 0.7] })
}

function stand(b: FurnitureBuilder): void {
  const z = front(LEDGE)
  for (const s of [-1, 1]) b.beam([0.35 * s, 0, -0.1], [0.05 * s, LEG.height, 0.05], LEG.radius, M.oak())
  b.beam([0, 0, 0.55], [0, 1.85, 0.08], LEG.radius, M.oak())
  // The shelf's top lies at LEDGE and its back edge touches the front of the legs. The lip below
  // it in the code ends flush with its front edge, at z − 0.09.
  b.box(0.98, 0.035, 0.09, 0, LEDGE - 0.035, z - 0.045, M.oak())
  b.box(0.98, 0.022, 0.012, 0, LEDGE, z - 0.084, M.oak())
  // The blocks reach from 0.675 to 0.745, right under the shelf; 0.71 is their middle, where the
  // spread of the legs is taken.
  for (const s of [-1, 1]) b.box(0.04, 0.07, 0.045, s * spread(0.71), 0.675, z - 0.02, M.oak())
}

function canvas(b: FurnitureBuilder, n: number): void {
  // The parts are modelled with their lower edge at y = 0, so the tilt turns them about that edge
  // before they are set on the ledge. Half the thickness is 0.0125, which leaves 1 mm to the legs.
  const leaning = (geo: BufferGeometry) => geo.rotateX(TILT).translate(0, LEDGE, front(LEDGE) - 0.0135)
  const picture = finalMaterial(`final:meuble:chevalet-toile:${n}`, () => {
    const material = paintingCanvasMaterial(easelTexture(n), 0.8)
    // the paint lies a third of a millimetre in front of the cloth
    material.setValues({ polygonOffset: true, polygonOffsetFactor: -1, polygonOffsetUnits: -2 })
    return material
  })
  b.add(leaning(new BoxGeometry(0.72, 0.97, 0.025).translate(0, 0.485, 0)), M.cloth('#c8c0a8'))
  b.add(leaning(facingRoom(0.7, 0.95).translate(0, 0.485, -0.0128)), picture)
  b.add(leaning(new BoxGeometry(0.2, 0.05, 0.065).translate(0, 0.995, 0.007)), M.oak())
}

/** It hangs on its peg by the thumb hole. */
function palette(b: FurnitureBuilder): void {
  const [x, z] = [-spread(PEG), front(PEG)]
  // The first shift brings the thumb hole, at (−0.1, 0.02), to the origin, so both turns go round
  // the hole. Its centre ends at 0.586, 14 mm below the foot of the peg.
  const hung = (geo: BufferGeometry) =>
    geo
      .translate(0.1, -0.02, 0)
      .rotateZ(-1.373)
      .rotateX(TILT)
      .translate(x, 0.586, z - 0.002)
  // The peg rises 12 mm toward the room, so the palette cannot slide off.
  b.beam([x, PEG, z + 0.012], [x, PEG + 0.012, z - 0.04], 0.007, M.oak())

  const outline = new Shape().absellipse(0, 0, 0.17, 0.12, 0, TAU)
  outline.holes.push(new Path().absellipse(-0.1, 0.02, 0.018, 0.022, 0, TAU, true))
  const board = new ExtrudeGeometry(outline, { depth: 0.006, bevelEnabled: false, curveSegments: 5 })
  // Moves the board to z from −0.006 to 0, with its painted side toward the room.
  b.add(hung(board.translate(0, 0, -0.006)), M.pine(), { dark: 0.8 })
  for (let k = 0; k < EASEL_PAINTS.length; k++) {
    // Angles run from −1.1 to 1.9, which keeps the dabs in an arc away from the thumb hole.
    const angle = -1.1 + 0.5 * k
    const dab = new IcosahedronGeometry(0.016 + 0.008 * b.R())
      .scale(1, 1, 0.35)
      .translate(0.02 + 0.1 * Math.cos(angle), 0.075 * Math.sin(angle), -0.0075)
    b.add(hung(dab), oilPaint(), { dark: 0.9, tint: paint(k) })
  }
}

function brushes(b: FurnitureBuilder): void {
  // Midway across the shelf's depth, and beyond the edge of the canvas at 0.36.
  const [x, z] = [0.43, front(LEDGE) - 0.045]
  b.cyl(0.033, 0.028, 0.09, 7, x, LEDGE, z, M.china(), { dark: 0.8 })
  for (let k = 0; k < 4; k++) {
    const angle = 1.7 * k + b.R()
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    // The handles start 2 cm above the jar's bottom and fan out to tips between 1.02 and 1.08
    // high. Steps of 1.7 in angle spread them round the jar.
    const tip = new Vector3(x + 0.045 * cos, 1.02 + 0.06 * b.R(), z + 0.03 * sin)
    b.beam([x, 0.8, z], tip, 0.004, M.pine())
    const hairs = new Vector3(0.01 * cos, 0.03, 0.008 * sin).add(tip)
    b.beam(tip, hairs, 0.006, oilPaint(), { r1: 0.002, tint: paint(2 * k) })
  }
}
