// A mahogany bookcase. Variants 0 and 1 are tall, 2 and 3 low; the odd ones have been ransacked.

import { type Group, Vector3 } from 'three'
import { bookSpinesTexture } from '../manoir-tex'
import {
  addLyingBook,
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureMaterial,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { drum, pane, RIGHT, SIDES } from '../meubles/solides'
import { coloured, textured } from './matieres'

/**
 * Builds a bookcase from its variant number, which fixes both the size and whether it has been
 * ransacked. The carcass and boards come first, then the books shelf by shelf, then perhaps a
 * ladder or a heap on the floor. All parts go into one builder and draw chance from its `R`, so
 * the order of the calls decides the result.
 */
const TALL = { height: 3.8, shelves: 9 }
const LOW = { height: 2.3, shelves: 5 }
/** The middle and the width of each run of books on a shelf. */
// biome-ignore format: a table
const RUNS = { full: [[-0.456, 0.89], [0.494, 0.814]], halfEmpty: [[-0.475, 0.855]] }
const ON_SHELVES = ['#4a3020', '#5a1a14', '#1e2a3a']
const ON_FLOOR = ['#5a1a14', '#2a3a22', '#1e2a3a', '#4a3020']

const gilding = coloured('moulure-dorée', '#6a5022', 0.4, 0.5)
const vase = coloured('vase-bibli', '#2a3a4a', 0.3)

export function buildBookcase(variant: number): Group {
  const b = furnitureBuilder(7400 + variant)
  const { height, shelves } = variant < 2 ? TALL : LOW
  const ransacked = variant % 2 === 1
  // The height left between base and cornice, shared out: 3.46 / 9 is about 0.384 for a tall case,
  // 1.96 / 5 = 0.392 for a low one.
  const pitch = (height - 0.34) / shelves
  carcass(b, height)
  // One board more than there are shelves, so the top row is closed as well.
  for (let k = 0; k <= shelves; k++) {
    b.box(1.8, 0.03, 0.41, 0, 0.14 + k * pitch, 0, M.wood(), { dark: 0.7 })
    b.box(1.8, 0.04, 0.02, 0, 0.13 + k * pitch, -0.205, M.wood(), { dark: 0.7 })
  }
  // Books stand on the board's upper face, 0.14 + 0.03. Of the 0.05 taken off the pitch, 0.03 is
  // the next board and 0.02 is air.
  for (let k = 0; k < shelves; k++) books(b, k, 0.17 + k * pitch, pitch - 0.05, ransacked)
  // The draw is made for variant 0 alone; the other variants leave the stream untouched here.
  if (variant === 0 && b.R() < 0.6) ladder(b, height - 0.5)
  if (ransacked) fallenBooks(b)
  return finishFurniture(b, 'bibliothèque', { box: [1.9, 0.45] })
}

function carcass(b: FurnitureBuilder, height: number): void {
  b.box(1.9, 0.14, 0.45, 0, 0, 0, M.wood())
  b.box(2.04, 0.16, 0.55, 0, height - 0.16, -0.03, M.wood())
  b.box(2.12, 0.06, 0.61, 0, height, -0.05, M.wood())
  b.box(2, 0.08, 0.51, 0, 0.14, -0.02, M.wood(), { dark: 0.5 })
  for (const s of SIDES) {
    b.box(0.06, height - 0.14, 0.45, 0.92 * s, 0.14, 0, M.wood())
    b.box(0.04, height - 0.4, 0.03, 0.92 * s, 0.2, -0.235, gilding())
  }
  b.box(1.84, height - 0.3, 0.02, 0, 0.14, 0.205, M.wood(), { dark: 0.35 })
}

function books(b: FurnitureBuilder, shelf: number, y: number, height: number, ransacked: boolean): void {
  // The shift of 3 gives a ransacked case a different picture on the same shelf: shelf 0 shows set
  // 3 instead of 0.
  const set = (shelf + (ransacked ? 3 : 0)) % 5
  const spines = textured(`livres:${set}`, () => bookSpinesTexture(set), 0.7, { alphaTest: 0.5 })
  for (const [x, width] of ransacked && shelf % 3 === 1 ? RUNS.halfEmpty : RUNS.full) {
    // A plain dark body behind the spines. Its front is at 0.03 - 0.155 = -0.125, while the
    // picture hangs at -0.155.
    b.box(width, 0.9 * height, 0.31, x, y, 0.03, furnitureMaterial('livres-tranche', '#2a1a12'), {
      dark: 0.4,
    })
    b.add(pane(width, height, [x, y + height / 2, -0.155]), spines(), { dark: 0.85 })
  }
  if (b.R() < 0.45)
    addLyingBook(b, 0.65 - 0.6 * b.R(), y, -0.06, 0.1 + 0.3 * b.R(), 0.2, 0.045, 0.28, ON_SHELVES[shelf % 3])
  if (b.R() < 0.2) b.cyl(0.05, 0.06, 0.18, 8, -0.65, y, -0.08, vase())
}

/** One that falls onto others lies on them. */
function fallenBooks(b: FurnitureBuilder): void {
  const fallen: Vector3[] = []
  for (let k = 0; k < 9; k++) {
    const at = new Vector3(2 * (b.R() - 0.5), 0, -0.5 - 0.6 * b.R())
    // Looks at the books already down, whose heights are settled. A book near two others at 0 and
    // 0.04 ends at 0.08, since 0.04 is also the thickness of a book.
    for (const { x, y, z } of fallen)
      if (Math.hypot(x - at.x, z - at.z) < 0.26) at.y = Math.max(at.y, y + 0.04)
    fallen.push(at)
    addLyingBook(b, at.x, at.y, at.z, 3 * b.R(), 0.16, 0.04, 0.23, ON_FLOOR[k % 4])
  }
}

function ladder(b: FurnitureBuilder, rail: number): void {
  b.beam([-0.95, rail, -0.305], [0.95, rail, -0.305], 0.015, M.brass())
  for (const x of [0.13, 0.57]) b.beam([x, 0.02, -0.975], [x, rail, -0.325], 0.025, M.oak())
  // Height and depth use the same fraction k / 11, so the rungs follow the leaning sides, which go
  // from -0.975 to -0.325. The length 0.44 is the distance between them, 0.57 - 0.13.
  for (let k = 1; k <= 10; k++)
    b.add(drum(0.015, 0.44, 5, [0.35, (k / 11) * rail, -0.975 + (0.65 * k) / 11], RIGHT), M.oak())
}
