// A clapboard house: shuttered windows, a porch at its main door, a gable to the street, firewood at its side.
import type { BatchBuilder } from '../../world/types'
import { addChimney, addFirewoodStack } from './details'
import {
  awayFrom,
  type BuildingBuilder,
  type BuildingRecord,
  bays,
  blocks,
  buildingFacades,
  corners,
  doorsOn,
  eachFacade,
  type Facade,
  type Finish,
  facadeOfOpening,
  QUARTER,
  SIDING_COLORS,
  STOREY_HEIGHT,
  TRIM_COLOR,
  worn,
} from './kit'
import { addDoor, addWindow } from './ouvertures'
import { addPorch } from './porche'
import { frameObstacleBox, onGround } from './terrain'
import { addGableRoof, addGutters, addRainBarrel } from './toits'

/**
 * Picked by `seed % 3`, so the divisor has to follow the length of this list.
 */
const ROOF_COLORS = ['#3e3632', '#2e3236', '#4a3a30']

/**
 * Builds from the ground up, then answers the ridge's height plus 1.1 m. The variants hang on the
 * seed: with seed 7 the siding is number 2 (7 % 5), the roof colour number 1 (7 % 3), and the
 * chimney takes the place for odd seeds.
 */
export const buildHouse: BuildingBuilder = (batch, _world, _item, record) => {
  const { w, d, seed } = record
  const height = record.floors * STOREY_HEIGHT
  const siding = worn(record, SIDING_COLORS[seed % 5])
  const openings = record.doors.map(facadeOfOpening)
  // A door on 'avant' wins over the order of the list. A house without doors leaves `main`
  // undefined: no facade then matches it, and no porch is drawn.
  const main = openings.find(({ id }) => id === 'avant') ?? openings.at(0)

  walls(batch, record, height, siding)
  eachFacade(batch, w, d, facade => openUp(batch, record, facade, facade.id === main?.id))
  const front = buildingFacades(w, d).find(({ id }) => id === main?.id)
  if (front && main)
    batch.frame(front.x, 0, front.z, front.yaw, () => addPorch(batch, front.L, main.u, record))

  // Filled inside the frame's callback and read after it, so the roof has to be drawn before the
  // return.
  let ridge = 0
  // The frame is turned by a quarter, so the roof, the gutters and the barrel get `d` as their
  // width and `w` as their depth.
  batch.frame(0, 0, 0, -QUARTER, () => {
    const roof = addGableRoof(batch, d, w, height, {
      color: worn(record, ROOF_COLORS[seed % 3]),
      wallC: siding,
    })
    // With d = 10 the chimney stands at 2.5 for an odd seed and at -2.8 for an even one.
    addChimney(batch, seed % 2 ? d / 4 : -0.28 * d, height, roof.yR)
    addGutters(batch, d, w, height, roof)
    addRainBarrel(batch, record.W, d, w)
    ridge = roof.yR
  })
  // At least 1 m of the wall stays free, up to a stack of 2.6 m. No door of the left wall may then
  // lie within 2.6 / 2 + 0.8 = 2.1 m of its middle, or the firewood is left out.
  const stack = Math.min(d - 1, 2.6)
  if (awayFrom(doorsOn(record, 'gauche'), 0, stack / 2 + 0.8)) {
    batch.frame(-w / 2, 0, 0, -QUARTER, () => {
      onGround(batch, record.W, [0, 0.25, stack, 0.45], () => addFirewoodStack(batch, stack, 1.1, record.r))
      frameObstacleBox(batch, record.W, [stack + 0.2, 0.5, 0, 0.25])
    })
  }
  return ridge + 1.1
}

/**
 * The box stays 2 cm behind each facade's plane and the bands stand 3 cm before it, so their faces
 * do not coincide and flicker.
 */
function walls(batch: BatchBuilder, record: BuildingRecord, height: number, siding: string): void {
  const { w, d, floors } = record
  const trim: Finish = [worn(record, TRIM_COLOR), 'wood']
  blocks(batch, [siding, 'siding'], [w - 0.04, height, d - 0.04, 0, 0, 0])
  blocks(batch, trim, [w + 0.06, 0.24, d + 0.06, 0, 0, 0], [w + 0.06, 0.22, d + 0.06, 0, height - 0.22, 0])
  for (const [x, z] of corners(w, d)) blocks(batch, trim, [0.18, height, 0.18, x, 0, z])
  // Starts at 1, since the ground floor has its own band at the foot. Each band straddles the line
  // between two storeys, 6 cm to either side.
  for (let i = 1; i < floors; i++)
    blocks(batch, trim, [w + 0.05, 0.12, d + 0.05, 0, i * STOREY_HEIGHT - 0.06, 0])
}

/** The main facade has the porch's stairs in place of stone steps, and in one house of three the sect's star. */
function openUp(batch: BatchBuilder, record: BuildingRecord, { id, L }: Facade, main: boolean): void {
  const doors = doorsOn(record, id)
  for (const u of doors) {
    // A number is drawn even where the chance is 0, so the later draws do not shift with
    // `cond.lit`.
    const lit = record.r() < (record.cond.lit ?? 0)
    addDoor(batch, u, 0.95, record, { symbol: main && record.seed % 3 === 0, lit, steps: !main })
  }
  for (let storey = 0; storey < record.floors; storey++) {
    // A wall of 9 m gets floor(8.2 / 2.3) = 3 bays; a very short one still gets 1.
    for (const u of bays(L, Math.max(1, Math.floor((L - 0.8) / 2.3)))) {
      // Only the ground floor gives way to doors; upstairs each bay keeps its window.
      if (storey > 0 || awayFrom(doors, u, 1.25))
        addWindow(batch, u, storey * STOREY_HEIGHT + 0.95, 0.82, 1.3, record)
    }
  }
}
