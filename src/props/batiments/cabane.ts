// A workman's cabin under a tin shed roof, with his bench, his drums and his sawhorse round it.
import type { BatchBuilder } from '../../world/types'
import {
  awayFrom,
  type BuildingBuilder,
  type BuildingRecord,
  blocks,
  corners,
  doorsOn,
  drum,
  eachFacade,
  type Finish,
  plate,
  QUARTER,
  SIDES,
  slab,
  strut,
  worn,
} from './kit'
import { addDoor, addWindow } from './ouvertures'
import { frameObstacleBox, frameObstacleCircle, onGround } from './terrain'

/**
 * PITCH is in radians. HEIGHT is the wall at the low back; the front rises above it by `rise`.
 */
const HEIGHT = 2.7
const PITCH = 0.18
const TIN = '#5a564e'
const TIMBER: Finish = ['#4a3a2a', 'wood']
const PALE_WOOD: Finish = ['#6a5440', 'wood']
const DRUM_COLORS = ['#2a4a6a', '#6a2a1a', '#3a3a38']
/** Where each hangs over the bench, and how long it is. */
const TOOLS = [
  [-0.8, 0.5],
  [-0.5, 0.35],
  [0.2, 0.6],
  [0.6, 0.45],
]

export const buildCabin: BuildingBuilder = (batch, _world, _item, record) => {
  const { w, d } = record
  const boards: Finish = [worn(record, '#7a6248'), 'boards']
  // The roof climbs from back to front by this much: a depth of 4 gives 4 × tan 0.18, about 0.73,
  // so the front posts reach 3.43. The box below stays 2.7 high all round, and shedRoof closes the
  // wedge above it.
  const rise = d * Math.tan(PITCH)
  blocks(batch, boards, [w - 0.04, HEIGHT, d - 0.04, 0, 0, 0])
  for (const [x, z] of corners(w, d))
    blocks(batch, TIMBER, [0.14, z > 0 ? HEIGHT + rise : HEIGHT, 0.14, x, 0, z])

  eachFacade(batch, w, d, ({ id, L }) => {
    const doors = doorsOn(record, id)
    for (const u of doors) addDoor(batch, u, 1, record, { color: TIMBER[0], stepsN: 1 })
    // Front and back only: the bench stands at the right wall and the drums at the left. On a wall
    // of 6 these fall at -2 and 2; a door at 1 drops the second and leaves the first.
    for (const u of id === 'avant' || id === 'arrière' ? [-L / 3, L / 3] : []) {
      if (awayFrom(doors, u, 1.2)) addWindow(batch, u, 1.1, 0.7, 0.8, record, { shutters: false })
    }
  })

  shedRoof(batch, record, rise, boards)
  // The frame of the right-hand facade, with z pointing away from the wall. The obstacles repeat
  // the measures of the bench and its canopy posts in workbench, so both must change together.
  batch.frame(w / 2, 0, 0, QUARTER, () => {
    onGround(batch, record.W, [0, 0.65, 2.4, 1.1], () => workbench(batch))
    frameObstacleBox(batch, record.W, [2, 0.8, 0, 0.4])
    for (const side of SIDES) frameObstacleCircle(batch, record.W, side * 1.2, 1.2, 0.06)
  })
  DRUM_COLORS.forEach((color, i) => {
    const [x, z] = [-w / 2 - 0.4, -d / 2 + 0.6 + 0.65 * i]
    onGround(batch, record.W, [x, z, 0.56, 0.56], () => {
      drum(batch, [color, 'metal'], [0.28, 0.28, 0.88], 10, [x, -0.05, z])
      drum(batch, ['#1a1a18', 'metal'], [0.29, 0.29, 0.04], 10, [x, 0.6, z])
    })
    frameObstacleCircle(batch, record.W, x, z, 0.28)
  })
  const [x, z] = [-w / 2 - 1.3, d / 2 + 0.8]
  onGround(batch, record.W, [x, z, 1, 0.5], () =>
    batch.frame(x, 0, z, 0.4, () => {
      sawhorse(batch)
      frameObstacleBox(batch, record.W, [1.2, 0.3, 0, 0])
    }),
  )
  // The 0.2 clears the front edge: 0.4 of overhang climbs 0.07 more, and the tin adds nearly 0.09.
  return HEIGHT + rise + 0.2
}

function shedRoof(batch: BatchBuilder, record: BuildingRecord, rise: number, boards: Finish): void {
  const { w, d } = record
  const [sheet, middle] = [(d + 0.8) / Math.cos(PITCH), HEIGHT + rise / 2]
  // A negative turn about x lifts the front. Dividing by the cosine makes the tilted sheet still
  // cover d + 0.8 on plan, 0.4 past each wall.
  slab(batch, [worn(record, TIN), 'metal'], [w + 0.8, 0.07, sheet], [0, middle + 0.05, 0], [-PITCH, 0, 0])
  for (const side of SIDES) {
    // Both ends take the same yaw, not mirrored ones, because the outline is lopsided: its x must
    // run towards the front on either side.
    batch.frame((side * w) / 2, HEIGHT, 0, -QUARTER, () =>
      plate(
        batch,
        boards,
        [
          [-d / 2, 0],
          [d / 2, 0],
          [d / 2, rise],
        ],
        -0.06,
        0.06,
      ),
    )
  }
  // A width of 5 gives 4 gaps and so 5 rafters, 1.25 apart, the outer two over the side walls.
  const gaps = Math.max(2, Math.round(w / 1.2))
  for (let i = 0; i <= gaps; i++) {
    slab(batch, TIMBER, [0.07, 0.12, sheet - 0.1], [w * (i / gaps - 0.5), middle - 0.04, 0], [-PITCH, 0, 0])
  }
  blocks(batch, boards, [w - 0.04, rise, 0.12, 0, HEIGHT, d / 2 - 0.08])
  blocks(batch, TIMBER, [w + 0.8, 0.16, 0.04, 0, HEIGHT + rise + 0.4 * Math.tan(PITCH) - 0.13, d / 2 + 0.39])
}

function workbench(batch: BatchBuilder): void {
  // Tilted down away from the wall, so that its underside comes to about 2.1 over the posts at z =
  // 1.2.
  slab(batch, [TIN, 'metal'], [2.6, 0.06, 1.3], [0, 2.25, 0.65], [0.2, 0, 0])
  for (const side of SIDES) blocks(batch, TIMBER, [0.1, 2.1, 0.1, side * 1.2, 0, 1.2])
  blocks(batch, [PALE_WOOD[0], 'planks'], [2, 0.08, 0.7, 0, 0.88, 0.45])
  for (const [x, z] of corners(1.8, 0.6)) blocks(batch, TIMBER, [0.08, 0.88, 0.08, x, 0, 0.45 + z])
  blocks(batch, ['#3a5a3a', 'metal'], [0.45, 0.25, 0.3, -0.5, 0.96, 0.4])
  for (const [x, length] of TOOLS) blocks(batch, ['#5a5650', 'metal'], [0.04, length, 0.02, x, 1.2, 0.03])
  slab(batch, ['#8a8a86', 'metal'], [0.5, 0.04, 0.12], [0.6, 1, 0.5], [0, 0, 0.2])
}

function sawhorse(batch: BatchBuilder): void {
  for (const [x, z] of corners(1, 0.5)) strut(batch, PALE_WOOD, [x, 0, z], [x, 0.75, 0], 0.06)
  blocks(batch, PALE_WOOD, [1.2, 0.1, 0.12, 0, 0.72, 0])
}
