// The painted counter: drawers over doors, tiles behind. Each of its four widths has its own work on it.

import type { Group, Material } from 'three'
import { SIDES } from '../assises/formes'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  FURNITURE_MATERIALS as M,
} from '../meubles/kit'
import { addBaking, addButchery, addPantryThings, addSoupAndCoffee, WORKTOP } from './besognes'
import { addCutlery, addDrawerPull, type CutleryKind } from './faience'
import { ball } from './formes'
import { addBlock, poseMatrix } from './kit'
import {
  castIronMaterial,
  kitchenBrassMaterial,
  kitchenTexturedMaterial,
  paintedWoodMaterial,
  wallTileMaterial,
} from './matieres'
import { worktopTexture } from './textures'

const { max, round } = Math

/**
 * Indexed by variant, in step with `OPEN_BAYS` and `WORK`. A new width needs an entry in all
 * three, or `WORK[variant]` is undefined and the call throws.
 */
export const WORKTOP_WIDTHS = [2, 1.6, 1.4, 1.2]
/** For each variant, the bay whose drawer stands open. */
const OPEN_BAYS = [1, null, 0, null]
const WORK = [addBaking, addButchery, addSoupAndCoffee, addPantryThings]
const IN_DRAWER: [kind: CutleryKind, x: number, yaw: number][] = [
  ['couteau', -0.06, 0.1],
  ['fourchette', -0.02, -0.05],
  ['cuiller', 0.03, 0.06],
  ['couteau', 0.07, -0.12],
]

export function buildWorktop(variant: number): Group {
  const [b, w] = [furnitureBuilder(9600 + variant), WORKTOP_WIDTHS[variant]]
  const planks = kitchenTexturedMaterial('plan', worktopTexture(), { roughness: 0.55 })
  addBlock(b, w - 0.04, 0.08, 0.52, 0.01, 0, 0, 0.05, M.black())
  addBlock(b, w, 0.76, 0.58, 0.012, 0, 0.08, 0.02, paintedWoodMaterial(), { uv: [1.5 * w, 1] })
  addBlock(b, w + 0.03, 0.055, 0.64, 0.008, 0, 0.845, -0.005, planks, { uv: [w, 1] })
  addBlock(b, w, 0.42, 0.012, 0.002, 0, WORKTOP, 0.3, wallTileMaterial(), { uv: [w / 1.3, 0.84] })
  addBlock(b, w + 0.02, 0.025, 0.03, 0.004, 0, 1.32, 0.295, M.oak())
  // The bays get 0.06 less than the full width, which leaves 0.03 of frame showing at each end.
  addBays(b, w - 0.06, OPEN_BAYS[variant])
  WORK[variant](b)
  return finishFurniture(b, 'plan de travail', { box: [w + 0.03, 0.64], top: WORKTOP })
}

function addBays(b: FurnitureBuilder, span: number, open: number | null): void {
  // Adds the 0.06 back to count from the full width, one bay to about every half metre and never
  // under two. Widths 2, 1.6, 1.4 and 1.2 give 4, 3, 3 and 2 bays.
  const count = max(2, round((span + 0.06) / 0.5))
  const [paint, bay] = [paintedWoodMaterial(), span / count]
  for (let e = 0; e < count; e++) {
    // Bays are centred on x = 0: at width 1.2 the span is 1.14, each bay 0.57, and the centres
    // fall at -0.285 and 0.285. An open drawer's front stands 0.14 further out.
    const [x, front] = [bay * (e + 0.5) - span / 2, e === open ? -0.42 : -0.28]
    addBlock(b, bay - 0.03, 0.13, 0.022, 0.006, x, 0.66, front, paint)
    addDrawerPull(b, x, 0.735, front - 0.012)
    if (e === open) addOpenDrawer(b, x, bay - 0.08)
    // Hinge sides alternate, so the knobs of bays 0 and 1 meet at their shared edge.
    addCabinetDoor(b, x, bay - 0.03, paint, castIronMaterial(), kitchenBrassMaterial(), e % 2 ? 1 : -1)
    // The upright sits on the edge shared with the bay before, so the first bay has none.
    if (e) b.box(0.03, 0.66, 0.012, x - bay / 2, 0.1, -0.276, paint, { dark: 0.4 })
  }
}

function addOpenDrawer(b: FurnitureBuilder, x: number, width: number): void {
  for (const s of SIDES) b.box(0.012, 0.1, 0.16, x + (s * width) / 2, 0.67, -0.325, M.pine())
  b.box(width, 0.008, 0.16, x, 0.67, -0.325, M.pine())
  // 0.678 is the drawer floor's 0.67 plus its thickness of 0.008, so the cutlery rests on the
  // wood.
  for (const [kind, off, yaw] of IN_DRAWER) addCutlery(b, poseMatrix(x + off, 0.678, -0.325, yaw), kind)
}

/** Hinged towards `side` along x. */
function addCabinetDoor(
  b: FurnitureBuilder,
  x: number,
  width: number,
  door: Material,
  hinge: Material,
  knob: Material,
  side: number,
): void {
  addBlock(b, width, 0.46, 0.022, 0.006, x, 0.14, -0.28, door)
  for (const y of [0.2, 0.52]) {
    // The strap covers half the door's width and is centred 0.22 of it towards the hinge, so it
    // stops 0.03 of the width short of that edge.
    b.box(0.5 * width, 0.022, 0.006, x + side * 0.22 * width, y, -0.294, hinge)
    b.add(ball(0.006, x + side * 0.42 * width, y + 0.011, -0.298), hinge)
  }
  // On the side away from the hinge, 0.06 in from the door's edge.
  b.add(ball(0.015, x - side * (width / 2 - 0.06), 0.42, -0.3), knob)
}
