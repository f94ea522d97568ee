// The Ashfords' four-poster: a velvet canopy and curtains, a quilted eiderdown, pillows trimmed with lace.

import { type BufferGeometry, CylinderGeometry, type Group } from 'three'
import { displaceVertices } from '../final'
import {
  FURNITURE_MATERIALS,
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  turnedPost,
} from '../meubles/kit'
import { clothEdgeTube, clothSheetMesh } from './drap'
import { eiderdownTexture, quiltCell } from './etoffes'
import { roundedBlock } from './formes'
import { textileColorMaterial, textileMahogany, textileMaterial } from './matieres'
import { boxCollider, capsuleCollider } from './obstacles'
import { addTextilePart } from './ombrage'
import { addPillow } from './oreiller'
import { cachedCloth } from './reserve'

/**
 * Height of the posts; the canopy, its lining and the valances are all placed from it.
 */
const CANOPY = 2.3
/** x, z */
// biome-ignore format: four places
const POSTS = [[-0.85, -1.05], [-0.85, 1.05], [0.85, -1.05], [0.85, 1.05]]
// biome-ignore format: four places
const CURTAINS = [[-0.85, -0.85], [0.85, -0.85], [-0.85, 0.85], [0.85, 0.85]]
/** x, z, width, depth */
// biome-ignore format: four sides
const VALANCES = [[0, -1.08, 1.7, 0.02], [0, 1.08, 1.7, 0.02], [-0.88, 0, 0.02, 2.1], [0.88, 0, 0.02, 2.1]]

/**
 * Parts are stacked by hand: the frame ends at 0.5, where the mattress begins, and the mattress
 * ends at 0.72. Moving one means moving what rests on it, and the colliders of the eiderdown too.
 */
export function buildFourPoster(): Group {
  const b = furnitureBuilder(8900)
  const board = (geo: BufferGeometry) => addTextilePart(b, geo, textileMahogany(), { uvBox: 1.5 })
  board(roundedBlock(1.7, 0.4, 2.1, 0.02, 1).translate(0, 0.3, 0))
  const cotton = textileColorMaterial('matelas-baldaquin', '#d8d0c0', { roughness: 0.9 })
  addTextilePart(b, roundedBlock(1.6, 0.22, 2, 0.07, 3).translate(0, 0.61, 0), cotton, { y1: 0.9 })
  eiderdown(b)
  pillows(b)
  board(roundedBlock(1.7, 1.2, 0.08, 0.02, 1).translate(0, 1.1, -1.04))
  board(roundedBlock(1.7, 0.5, 0.06, 0.02, 1).translate(0, 0.75, 1.04))
  canopy(b)
  return finishFurniture(b, 'lit à baldaquin', { box: [1.8, 2.2], top: 0.84 })
}

function eiderdown(b: FurnitureBuilder): void {
  // These repeat the drawn mattress, frame, posts and footboard as half sizes: the mattress of 1.6
  // by 0.22 by 2 becomes 0.8, 0.11, 1. The cloth knows nothing of the drawn parts, so the two sets
  // of figures must be changed together.
  const cols = [
    boxCollider(0, 0.61, 0, 0.8, 0.11, 1, 0.07),
    boxCollider(0, 0.3, 0, 0.85, 0.2, 1.05, 0.02),
    ...POSTS.map(([x, z]) => capsuleCollider([x, 0, z], [x, CANOPY, z], 0.06)),
    boxCollider(0, 0.75, 1.04, 0.85, 0.25, 0.03, 0.01),
  ]
  const thick = { bend: 0.12, th: 0.02, squeeze: [0.97, 0.97] }
  const cloth = cachedCloth('lit#0:édredon', {
    nx: 32,
    nz: 23,
    s: 0.062,
    at: [0.02, 1, 0.36],
    yaw: 0.03,
    cols,
    seed: 8901,
    ...thick,
  })
  const quilt = textileMaterial('édredon', eiderdownTexture(), { roughness: 0.8 })
  // The grid of 32 by 23 must be the one the cloth was made with, here and in the edge tube below.
  b.parts.push({
    geo: clothSheetMesh(cloth, 32, 23, { top: 0.85, seed: 8902, dust: 0.3, fold: 6, relief: puff }),
    mat: quilt,
  })
  addTextilePart(b, clothEdgeTube(cloth, 32, 23, 0.016), quilt, { y1: 0.85 })
}

/** Between the stitch lines of its texture, whose v runs the other way. */
function puff(u: number, v: number): number {
  // Zero on the stitch lines and 1.8 cm in the middle of a cell; a quarter of the way in on both
  // axes it is about 1.3 cm. The clamp keeps a tiny negative product from reaching the square root
  // as NaN.
  const [a, b] = quiltCell(u, 1 - v)
  return 0.018 * Math.sqrt(Math.max(0, Math.sin(Math.PI * a) * Math.sin(Math.PI * b)))
}

/** Two lean on the headboard, two lie before them. */
function pillows(b: FurnitureBuilder): void {
  // The turn depends on the sign of x, so the two pillows mirror each other; the lying pair turns
  // the opposite way.
  const leaning = (x: number, seed: number) =>
    addPillow(b, x, 0.97, -0.86, 0.66, 0.62, 0.2, { seed, lace: true, rx: 1.15, ry: 0.1 * x, dent: 0.12 })
  const lying = (x: number, seed: number) =>
    addPillow(b, x, 0.715, -0.58, 0.62, 0.42, 0.17, { seed, lace: true, ry: -0.08 * x })
  leaning(-0.4, 8899)
  leaning(0.4, 8907)
  lying(-0.38, 8903)
  lying(0.38, 8910)
}

function canopy(b: FurnitureBuilder): void {
  const velvet = FURNITURE_MATERIALS.velvet('#4a1a1e')
  for (const [x, z] of POSTS) b.add(turnedPost(CANOPY, 0.05).translate(x, 0, z), textileMahogany())
  b.box(1.82, 0.14, 2.22, 0, CANOPY, 0, textileMahogany())
  b.box(1.74, 0.02, 2.14, 0, CANOPY - 0.02, 0, velvet)
  for (const [x, z, w, d] of VALANCES) b.box(w, 0.3, d, x, CANOPY - 0.3, z, velvet)
  for (const [x, z] of CURTAINS) {
    // Bent before it is moved, so `p.y` runs from -1 to 1 while `z` is the curtain's own place.
    // Curtains at the head and foot therefore wave differently, and the left and right ones of a
    // pair alike. Once moved, it hangs from 2.05 down to 0.05.
    const curtain = displaceVertices(new CylinderGeometry(0.12, 0.2, 2, 8, 3, true), p => {
      p.x += 0.03 * Math.sin(3 * p.y + z)
    })
    b.add(curtain.translate(x, 1.05, z), velvet, { two: true, dark: 0.5 })
  }
}
