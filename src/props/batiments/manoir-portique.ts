// The manor's front pavilion, with its steps, its four columns, the balcony over them and the great door.
// Drawn in a frame on the front wall, at the door.
import { TorusGeometry } from 'three'
import type { BatchBuilder } from '../../world/types'
import { addWallLantern, paintedStar } from './details'
import {
  type BuildingRecord,
  blocks,
  doorWood,
  drum,
  every,
  type Finish,
  place,
  SIDES,
  STEP_STONE,
} from './kit'
import { addManorWindow, MANOR_WALLS, manorStone } from './manoir-baies'
import {
  across,
  addDeck,
  addRoof,
  addSteps,
  footing,
  frameObstacleBox,
  frameObstacleCircle,
  frameObstacleSeg,
} from './terrain'

/** How far the pavilion stands out from the wall. */
export const PAVILION_FACE = 1.4
/**
 * Distances along the wall and out from it. The wider gap of 2.4 m in the middle lies before the
 * door, and z = 3.8 keeps the columns under the balcony's front edge at 4.2.
 */
const COLUMNS = { at: [-3, -1.2, 1.2, 3], z: 3.8 }

/**
 * Here z = 0 is the manor's wall and PAVILION_FACE the pavilion's front. The parts below measure
 * from the wall; only the lanterns and windows get a frame of their own on the front.
 */
export function addPavilion(batch: BatchBuilder, record: BuildingRecord): void {
  const { wall, dressed } = manorStone(record)
  blocks(batch, wall, [12, 9.8, PAVILION_FACE, 0, 0, PAVILION_FACE / 2])
  // Courses come every 0.7 m but are 0.66 m high, which leaves joints of 4 cm.
  for (const y of every(0.7, 0, MANOR_WALLS)) {
    for (const side of SIDES) blocks(batch, dressed, [0.7, 0.66, 0.5, side * 5.9, y, 1.3])
  }
  // Reaches from the wall to z = 1.56, just past the corner stones, which end at 1.55.
  frameObstacleBox(batch, record.W, [12.4, 1.56, 0, 0.78], true)
  blocks(batch, dressed, [12.3, 0.3, 1.7, 0, 4.85, PAVILION_FACE / 2])
  perron(batch, record)
  columns(batch, record, dressed)
  balcony(batch, dressed)
  greatDoor(batch, dressed)
  // Moves the origin to the pavilion's front, since addManorWindow expects to draw in the plane of
  // a facade.
  batch.frame(0, 0, PAVILION_FACE, 0, () => {
    for (const side of SIDES) addWallLantern(batch, side * 2.1, 2.6)
    addManorWindow(batch, 0, 5.6, 1.6, 3, record, 'fronton')
    for (const side of SIDES) addManorWindow(batch, side * 3.6, 5.7, 1.15, 2.4, record, 'fronton')
    for (const side of SIDES) addManorWindow(batch, side * 3.6, 1.2, 1.25, 2.7, record, 'arc')
  })
}

function perron(batch: BatchBuilder, { W: world }: BuildingRecord): void {
  // The top step lies at floor level and starts at z = 3.8. Five more follow, each 17 cm lower and
  // 40 cm further out.
  addSteps(batch, world, 0, 7.5, 0.25, 6, 0, 0.17, 3.8, 0.4, STEP_STONE, 'stone')
  // Closes both flanks from the pavilion's front to z = 5.2, past the landing's edge; the lower
  // steps stay open at the sides.
  for (const side of SIDES) frameObstacleSeg(batch, world, side * 3.6, PAVILION_FACE, side * 3.6, 5.2)
  // its last 40 cm are the top step
  footing(batch, world, across(0, 3.75, PAVILION_FACE, 3.8, 0), -0.25, STEP_STONE)
  // A level landing, then a slope for walking on. It falls 1.19 m over 2.8 m, which is seven rises
  // of 17 cm at 40 cm each, so it keeps the pitch of the stone steps. Starting at 4 it overlaps
  // the landing by 20 cm and leaves no gap.
  addDeck(batch, world, [across(0, 3.75, 0, 4.2, 0), across(0, 3.1, 4, 6.8, 0, -1.19)], 'pierre')
}

function columns(batch: BatchBuilder, { W: world }: BuildingRecord, stone: Finish): void {
  const { z } = COLUMNS
  // The cover's height of 5.25 is the top of the balcony's slab (4.85 + 0.4).
  addRoof(batch, world, across(0, 3.8, PAVILION_FACE, 4.2, 5.25))
  // The parts stack without gaps: base to 0.25, shaft to 4.55, capital to 4.85, where the balcony
  // begins. A change to one height has to be passed on to the next.
  for (const x of COLUMNS.at) {
    blocks(batch, stone, [0.6, 0.25, 0.6, x, 0, z])
    drum(batch, stone, [0.3, 0.26, 4.3], 12, [x, 0.25, z])
    blocks(batch, stone, [0.7, 0.3, 0.7, x, 4.55, z])
    frameObstacleCircle(batch, world, x, z, 0.32)
  }
}

function balcony(batch: BatchBuilder, stone: Finish): void {
  // Stands on the slab at 5.25 and ends at 6.05, the underside of the handrails.
  const baluster = (x: number, z: number) => drum(batch, stone, [0.09, 0.07, 0.8], 6, [x, 5.25, z])
  blocks(batch, stone, [7.6, 0.4, 2.9, 0, 4.85, 2.75])
  // The limit of 3.7 lies past the last baluster at 3.6, so rounding in the steps cannot drop it.
  for (const x of every(0.3, -3.6, 3.7)) baluster(x, 4.15)
  blocks(batch, stone, [7.6, 0.12, 0.25, 0, 6.05, 4.15])
  for (const side of SIDES) {
    blocks(batch, stone, [0.25, 0.12, 2.8, side * 3.75, 6.05, 2.8])
    for (const z of every(0.3, 1.6, 4.1)) baluster(side * 3.75, z)
  }
}

/**
 * Drawn in the wall's frame, so its depths start from the pavilion's front at 1.4. Surround,
 * leaves, panels and rings each stand a little further out than the layer behind, which keeps them
 * visible and free of flicker.
 */
function greatDoor(batch: BatchBuilder, stone: Finish): void {
  blocks(batch, stone, [3.4, 3.9, 0.12, 0, 0, 1.42])
  for (const side of SIDES) {
    doorWood(batch, '#2a1a12', [1.3, 3.2, 0.06, side * 0.67, 0, 1.48])
    for (const y of [0.3, 1.5, 2.5]) doorWood(batch, '#3a2618', [0.9, 0.8, 0.04, side * 0.67, y, 1.52])
    place(batch, ['#8a7030', 'metal'], new TorusGeometry(0.1, 0.02, 4, 10), [side * 0.25, 1.4, 1.56])
  }
  blocks(batch, ['#5a1a0c', 'glow'], [2.6, 0.5, 0.05, 0, 3.25, 1.46])
  paintedStar(batch, 0, 3.9, 0.8, '#7a1410', 1.5)
}
