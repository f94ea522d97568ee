// What they wore who came down the cellar stairs: a rail of old coats, and before them a maid's apron and a postman's bag.

import { type Group, PlaneGeometry } from 'three'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { SIDES } from '../meubles/solides'

const RAIL = { y: 1.78, half: 0.95 }
/** Width by the share of the length, from the neck down. */
type Cut = readonly (readonly [down: number, width: number])[]
// biome-ignore format: cuts
const CUTS = {
  coat: [[0, 0.1], [0.08, 0.4], [0.4, 0.36], [1, 0.46]],
  apron: [[0, 0.2], [0.32, 0.24], [0.36, 0.42], [1, 0.62]],
} satisfies Record<string, Cut>

/** Place along the rail, length, colour. */
const COATS = [
  [-0.76, 1.2, '#3a3028'],
  [-0.42, 1.05, '#28303a'],
  [0.1, 1.25, '#33261c'],
  [0.72, 1.1, '#3c3a30'],
] as const

export function buildClothesRail(): Group {
  const b = furnitureBuilder(9130, 1.9)
  for (const s of SIDES) {
    b.beam([s * RAIL.half, 0, 0], [s * RAIL.half, RAIL.y, 0], 0.025, M.oak())
    b.beam([s * RAIL.half, 0.03, -0.28], [s * RAIL.half, 0.03, 0.28], 0.03, M.oak())
  }
  b.beam([-RAIL.half, RAIL.y, 0], [RAIL.half, RAIL.y, 0], 0.02, M.iron())
  for (const [x, length, colour] of COATS) hang(b, CUTS.coat, x, 0.04, length, colour)
  hang(b, CUTS.apron, -0.34, -0.12, 1.05, '#e4dcc8')
  satchel(b, 0.42)
  return finishFurniture(b, 'portant', { box: [2, 0.6] })
}

function hang(b: FurnitureBuilder, cut: Cut, x: number, z: number, length: number, colour: string): void {
  const cloth = displaceVertices(new PlaneGeometry(1, 1, 8, 12).translate(0, -0.5, 0), p => {
    const down = -p.y
    p.z = 0.035 * down * Math.sin(17 * p.x + 3 * x)
    p.x *= widthAt(cut, down)
    p.y *= length
  })
  b.add(cloth.rotateY(Math.PI).translate(x, RAIL.y - 0.03, z), M.cloth(colour), { two: true, dark: 0.75 })
  b.beam([x, RAIL.y, 0], [x, RAIL.y - 0.06, z], 0.01, M.iron()) // its hook
}

function widthAt(cut: Cut, down: number): number {
  const k = Math.max(
    1,
    cut.findIndex(([to]) => down <= to),
  )
  const [[from, a], [to, b]] = [cut[k - 1], cut[k]]
  return a + ((b - a) * (down - from)) / (to - from)
}

/** The strap over the rail, the flap with its brass, and letters that were never brought. */
function satchel(b: FurnitureBuilder, x: number): void {
  const [y, z] = [0.92, -0.16]
  const leather = M.leather('#7a4a24')
  for (const s of SIDES)
    b.beam([x + 0.2 * s, y + 0.28, z], [x + 0.03 * s, RAIL.y + 0.02, -0.03], 0.016, leather, { dark: 0.9 })
  b.box(0.46, 0.32, 0.13, x, y, z, leather, { dark: 0.9 })
  b.box(0.48, 0.2, 0.15, x, y + 0.14, z, M.leather('#5a3418'), { dark: 0.9 })
  b.box(0.07, 0.08, 0.02, x, y + 0.12, z - 0.08, M.brass(), { dark: 1 })
  for (const [dx, tilt] of [
    [-0.12, 0.1],
    [0.02, -0.12],
    [0.14, 0.05],
  ])
    b.box(0.16, 0.12, 0.006, x + dx, y + 0.3, z, M.china(), { rz: tilt, dark: 1 })
}
