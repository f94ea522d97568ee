// The Ashfords' manor from outside: two tall storeys of stone, and under every window one of the cellar's, which glows.
import type { BatchBuilder } from '../../world/types'
import {
  awayFrom,
  type BuildingBuilder,
  type BuildingRecord,
  bays,
  blocks,
  corners,
  DARK_GLASS,
  doorsOn,
  doorWood,
  eachFacade,
  every,
  type Facade,
  QUARTER,
  SIDES,
  worn,
} from './kit'
import { addManorWindow, MANOR_WALLS, manorStone, SURROUND } from './manoir-baies'
import { addPavilion, PAVILION_FACE } from './manoir-portique'
import { addManorRoofs } from './manoir-toits'
import { addConservatory } from './serre'
import { frameObstacleBox } from './terrain'

/** Metres to either side of the entrance that belong to the pavilion. */
const PAVILION = 6.4

/**
 * The entrance's offset along the front is handed to the facades, the pavilion and the roofs,
 * which all leave room around it; without a front door it is the middle. The doors on the front
 * are then moved in the record itself, out to the pavilion's face, so whoever reads the record
 * later gets the new depth.
 */
export const buildManor: BuildingBuilder = (batch, _world, item, record) => {
  const { w, d } = record
  const entrance = doorsOn(record, 'avant').at(0) ?? 0
  const sideDoor = doorsOn(record, 'gauche').at(0)
  mainBlock(batch, record)
  eachFacade(batch, w, d, facade => openUp(batch, record, facade, entrance))
  batch.frame(entrance, 0, d / 2, 0, () => addPavilion(batch, record))
  // one enters by the pavilion's own door
  for (const door of record.doors) if (door.nz > 0) door.lz = d / 2 + PAVILION_FACE
  addManorRoofs(batch, record, entrance)
  // Compared with undefined because 0, a door in the middle of the wall, is a valid offset.
  if (sideDoor !== undefined)
    batch.frame(-w / 2, 0, sideDoor, -QUARTER, () => addConservatory(batch, item, record))
  // A constant, as the heights of walls and roofs are constants too and do not follow the record.
  return 24.15
}

function mainBlock(batch: BatchBuilder, record: BuildingRecord): void {
  const { w, d } = record
  const { wall, dressed } = manorStone(record)
  blocks(batch, wall, [w - 0.04, MANOR_WALLS, d - 0.04, 0, 0, 0])
  // The plinth starts 30 cm below the floor and ends at 0.6, standing out 5 cm on each side.
  blocks(batch, [worn(record, '#4a4642'), 'stone'], [w + 0.1, 0.9, d + 0.1, 0, -0.3, 0])
  // The upper band ends at 9.5, where the cornice begins.
  for (const y of [4.85, 9.2]) blocks(batch, dressed, [w + 0.16, 0.3, d + 0.16, 0, y, 0])
  for (const [x, z] of corners(w, d)) {
    // Odd and even courses swap their long side between x and z, so the corner stones interlock.
    // Their 0.66 m in a step of 0.7 leaves the joints open.
    every(0.7, 0, MANOR_WALLS).forEach((y, course) => {
      blocks(batch, dressed, course % 2 ? [0.9, 0.66, 0.6, x, y, z] : [0.6, 0.66, 0.9, x, y, z])
    })
    frameObstacleBox(batch, record.W, [0.9, 0.9, x, z])
  }
  blocks(batch, dressed, [w + 0.6, 0.45, d + 0.6, 0, MANOR_WALLS, 0])
  // The extra millimetre keeps the last bracket, at w / 2, from being lost to rounding. Brackets
  // line the front and the back only.
  for (const x of every(0.9, -w / 2, w / 2 + 0.001)) {
    for (const side of SIDES) blocks(batch, dressed, [0.18, 0.25, 0.3, x, 9.28, side * (d / 2 + 0.22)])
  }
}

function openUp(batch: BatchBuilder, record: BuildingRecord, { id, L }: Facade, entrance: number): void {
  const doors = doorsOn(record, id)
  // A front of 40 m has floor(40 / 3.4) = 11 bays. Each holds a ground-floor window with a glowing
  // cellar light below it, and an upper window.
  bays(L, Math.floor(L / 3.4)).forEach(u => {
    // The pavilion covers these bays and draws its own windows.
    if (id === 'avant' && Math.abs(u - entrance) < PAVILION) return
    // A door within 1.6 m takes the place of the lower window and the cellar light; the upper
    // window stays.
    const free = awayFrom(doors, u, 1.6)
    if (free) addManorWindow(batch, u, 1.2, 1.25, 2.7, record, 'arc')
    addManorWindow(batch, u, 5.7, 1.15, 2.4, record, 'fronton')
    // just proud of the plinth, which stands out by 5 cm; one sees them from the park's gate
    if (free) blocks(batch, ['#c8260e', 'glow'], [1.2, 0.55, 0.05, u, 0.4, 0.045])
  })
  // The front is left out because the pavilion draws the great door there.
  for (const u of id === 'avant' ? [] : doors) {
    blocks(batch, SURROUND, [1.5, 2.7, 0.08, u, 0, 0.02])
    doorWood(batch, '#2a1e16', [1.1, 2.4, 0.05, u, 0, 0.06])
    blocks(batch, [DARK_GLASS, 'glow'], [0.8, 0.7, 0.04, u, 1.35, 0.09])
  }
}
