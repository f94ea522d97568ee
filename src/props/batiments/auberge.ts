// The inn that became the sect's meeting house: tall windows, double doors under a canopy, a louvred turret.
import type { BatchBuilder } from '../../world/types'
import { addWallLantern, paintedStar, WROUGHT_IRON } from './details'
import {
  awayFrom,
  type BuildingBuilder,
  type BuildingRecord,
  bays,
  blocks,
  corners,
  DARK_GLASS,
  doorsOn,
  eachFacade,
  pyramid,
  QUARTER,
  SIDES,
  STEP_STONE,
  slab,
  slats,
  strut,
  TRIM,
  worn,
} from './kit'
import { addDoor, addWindow } from './ouvertures'
import { across, addDeck, addSteps } from './terrain'
import { addGableRoof, addGutters } from './toits'

const HEIGHT = 4.6

/**
 * Walls and trim come first, then the facades, the roof and the turret, which needs the ridge
 * height that the roof yields. The result lies above the turret's star, whose centre is at ridge -
 * 0.3 + 5.4.
 */
export const buildInn: BuildingBuilder = (batch, _world, _item, record) => {
  const { w, d } = record
  const siding = worn(record, '#b8ae96')
  // The walls are drawn 0.02 inside the outline on each side and the bands below 0.03 outside it,
  // so the trim stands out and shares no plane with the siding.
  blocks(batch, [siding, 'siding'], [w - 0.04, HEIGHT, d - 0.04, 0, 0, 0])
  blocks(batch, TRIM, [w + 0.06, 0.26, d + 0.06, 0, 0, 0], [w + 0.06, 0.24, d + 0.06, 0, HEIGHT - 0.24, 0])
  for (const [x, z] of corners(w, d)) blocks(batch, TRIM, [0.2, HEIGHT, 0.2, x, 0, z])

  eachFacade(batch, w, d, ({ id, L }) => {
    const doors = doorsOn(record, id)
    for (const u of doors) entrance(batch, record, u)
    // About one window for each 2.6 of length, and at least one: a facade of 12 gives floor(11 /
    // 2.6) = 4. Places too close to a door are then dropped.
    for (const u of bays(L, Math.max(1, Math.floor((L - 1) / 2.6)))) {
      if (awayFrom(doors, u, 1.8))
        addWindow(batch, u, 1.1, 0.95, 2.3, record, { shutters: false, board: 0.5 })
    }
  })

  let ridge = 0
  // The quarter turn swaps the sides, which is why d is passed before w. The ridge is set inside
  // the callback and read after it, so batch.frame has to run the callback at once.
  batch.frame(0, 0, 0, -QUARTER, () => {
    const roof = addGableRoof(batch, d, w, HEIGHT, {
      pitch: 0.42,
      color: worn(record, '#34302c'),
      wallC: siding,
    })
    addGutters(batch, d, w, HEIGHT, roof)
    ridge = roof.yR
  })
  batch.frame(0, ridge - 0.3, d / 2 - 1.6, 0, () => turret(batch, siding))
  return ridge + 6.2
}

function entrance(batch: BatchBuilder, record: BuildingRecord, u: number): void {
  const leaf = { color: '#3a2014', h: 2.5, steps: false, lit: true, frame: false }
  blocks(batch, TRIM, [2.47, 2.92, 0.08, u, -0.02, 0.02])
  // Two leaves of 1.05 with centres 1.1 apart, which leaves 0.05 between them. They bring no frame
  // or steps of their own, as the trim above and the shared steps below serve both.
  addDoor(batch, u - 0.55, 1.05, record, leaf)
  addDoor(batch, u + 0.55, 1.05, record, { ...leaf, knob: 'gauche' })
  addSteps(batch, record.W, u, 3.4, 0.2, 3, 0, 0.18, 0.1, 0.4, STEP_STONE, 'stone')
  addDeck(batch, record.W, [across(u, 1.7, -0.2, 0.5, 0), across(u, 1.5, 0.3, 1.9, 0, -0.72)], 'pierre')
  batch.frame(u, 3, 0, 0, () => {
    slab(batch, ['#3a3632', 'shingles'], [3.4, 0.08, 1.4], [0, 0.2, 0.7], [0.25, 0, 0])
    for (const side of SIDES) strut(batch, TRIM, [side * 1.5, -0.6, 0.04], [side * 1.5, 0.05, 1.2], 0.08, 0.1)
  })
  paintedStar(batch, u, 4.05, 0.8, '#8a1810', 0.03)
  for (const side of SIDES) addWallLantern(batch, u + side * 1.6, 2.1)
}

function turret(batch: BatchBuilder, siding: string): void {
  blocks(batch, [siding, 'siding'], [1.4, 1.2, 1.4, 0, 0, 0])
  blocks(batch, TRIM, [1.5, 0.12, 1.5, 0, 1.2, 0])
  const louvres = () => {
    blocks(batch, [DARK_GLASS, 'glow'], [0.9, 0.9, 0.05, 0, 0, 0])
    for (let i = 0; i < 5; i++) slats(batch, TRIM, [0.9, 0.04, 0.12, 0, 0.12 + 0.17 * i, 0.04])
  }
  // The louvres start at 1.32, on top of the lower band (1.2 + 0.12), and their 0.9 ends at 2.22,
  // where the upper band begins. A change to one height moves the rest, up to the roof.
  eachFacade(batch, 1.4, 1.4, louvres, 1.32)
  blocks(batch, TRIM, [1.5, 0.12, 1.5, 0, 2.22, 0])
  pyramid(batch, ['#2e2a28', 'shingles'], 1.1, 2.2, [0, 3.44, 0])
  blocks(batch, WROUGHT_IRON, [0.06, 1, 0.06, 0, 4.5, 0])
  // A painted star is flat, so two of them cross at right angles to be seen from every side.
  for (const yaw of [0, QUARTER]) batch.frame(0, 0, 0, yaw, () => paintedStar(batch, 0, 5.4, 0.75, '#6a5a2a'))
}
