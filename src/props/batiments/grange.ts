// A red barn under a gambrel roof, with sliding doors, hay loft and cupola; or, when its name says so, a stable.
import { ConeGeometry, TorusGeometry } from 'three'
import type { Profile } from '../../shared/shapes'
import type { BatchBuilder } from '../../world/types'
import { WROUGHT_IRON } from './details'
import {
  awayFrom,
  type BuildingBuilder,
  type BuildingRecord,
  bays,
  blocks,
  corners,
  doorsOn,
  eachFacade,
  every,
  type Finish,
  gableEnds,
  place,
  pyramid,
  QUARTER,
  SIDES,
  scaleHex,
  slab,
  slats,
  strut,
  worn,
} from './kit'
import { addWindow } from './ouvertures'
import { frameObstacleBox, onGround } from './terrain'

const BARN = { height: 4.2, walls: '#8a3a2a', roof: '#5a5650' }
const STABLE = { height: 3.2, walls: '#6e4a34', roof: '#4a4038' }
/**
 * `lower` and `upper` are slopes in radians, `knee` is the share of the half span under the steep
 * part, and `overhang` is a length.
 */
const GAMBREL = { lower: 1.05, upper: 0.38, knee: 0.42, overhang: 0.35 }
const WHITEWASH: Finish = ['#e0d8c6', 'wood']
const STALL_TRIM: Finish = ['#cfc6b4', 'wood']
const TRACK: Finish = ['#2a2a28', 'metal']
/** Beside a sliding door: x, y, z and yaw of each. */
const BALES = [
  [0.2, 0, 0.45, 0.1],
  [-0.35, 0, 0.9, -0.3],
  [0.15, 0.45, 0.5, 0.2],
]

/**
 * Walls come first, then each facade in its own frame, then the roof, whose ridge height places
 * the loft, the cupola and the answer.
 */
export const buildBarn: BuildingBuilder = (batch, _world, item, record) => {
  const { w, d } = record
  // Found anywhere in the name, in either case; an item without a name is a barn.
  const stable = /stable|écurie/i.test(item.name ?? '')
  const { height, ...colors } = stable ? STABLE : BARN
  const boards: Finish = [worn(record, colors.walls), 'boards']
  const metal: Finish = [worn(record, colors.roof), 'metal']
  const trim: Finish = [worn(record, '#cfc6b4'), 'wood']
  blocks(batch, boards, [w - 0.04, height, d - 0.04, 0, 0, 0])
  for (const [x, z] of corners(w, d)) blocks(batch, trim, [0.2, height, 0.2, x, 0, z])
  blocks(batch, trim, [w + 0.05, 0.2, d + 0.05, 0, height - 0.2, 0])

  eachFacade(batch, w, d, ({ id, L }) => {
    if (stable && id === 'avant') {
      // A front of 10 gets stalls at -3.8, -1.6, 0.6 and 2.8. The early return leaves this wall
      // without sliding doors or windows.
      for (const x of every(2.2, -L / 2 + 1.2, L / 2 - 0.8)) stall(batch, record, x)
      return
    }
    const doors = doorsOn(record, id)
    // Both measures are capped: a wall of 10 gives a width of 3.6, one of 6 gives 2.4. The height
    // is 3.4 on a barn and 2.8 on a stable.
    for (const u of doors)
      slidingDoors(batch, record, u, Math.min(L / 2 - 0.6, 3.6), Math.min(height - 0.4, 3.4))
    // A wall of 10 has two bays, centred at -2.5 and 2.5; one shorter than 4.2 has none. A door
    // nearer than 2.6 takes the window's place.
    for (const u of bays(L, Math.floor((L - 1) / 3.2))) {
      if (awayFrom(doors, u, 2.6)) addWindow(batch, u, 1.6, 0.7, 0.7, record, { shutters: false, board: 0.4 })
    }
  })

  // A stable keeps its ridge along x, with gables at the sides. A barn is turned a quarter, with
  // depth as length and width as span, so that a gable faces the front for the loft door.
  if (stable) return gambrelRoof(batch, w, d, height, metal, boards) + 0.3
  let ridge = 0
  batch.frame(0, 0, 0, -QUARTER, () => {
    ridge = gambrelRoof(batch, d, w, height, metal, boards)
  })
  // The loft's floor is 0.2 above the eaves but the gable is measured from the eaves, so the hoist
  // beam, set at gable - 0.9, starts 0.7 below the ridge.
  batch.frame(0, height + 0.2, d / 2, 0, () => hayLoft(batch, record, ridge - height))
  batch.frame(0, ridge, 0, -QUARTER, () => cupola(batch, metal, boards))
  // The vane's mast ends 2.5 above the ridge.
  return ridge + 2.6
}

function stall(batch: BatchBuilder, record: BuildingRecord, x: number): void {
  blocks(batch, STALL_TRIM, [1.2, 2.3, 0.08, x, 0, 0.02])
  for (const [bottom, height] of [
    [0.05, 1.1],
    [1.2, 1],
  ]) {
    blocks(batch, [worn(record, '#5a3a28'), 'boards'], [1, height, 0.05, x, bottom, 0.06])
    strut(
      batch,
      STALL_TRIM,
      [x - 0.45, bottom + 0.05, 0.1],
      [x + 0.45, bottom + height - 0.05, 0.1],
      0.06,
      0.04,
    )
  }
  // the windows of the other walls count on this draw
  record.r()
}

function slidingDoors(
  batch: BatchBuilder,
  record: BuildingRecord,
  u: number,
  width: number,
  height: number,
): void {
  // Half a leaf, thus a quarter of the doorway. For a width of 3.6 the leaves are 1.85 wide,
  // centred at u - 0.9 and u + 0.95, and meet at u + 0.025.
  const half = width / 4
  const leaf = width / 2 + 0.05
  blocks(batch, TRACK, [1.5 * width + 0.4, 0.12, 0.12, u + half, height + 0.1, 0.14])
  onGround(batch, record.W, [u + half, 0.65, 1.6, 1.1], () => {
    for (const [x, y, z, yaw] of BALES) {
      // Each bale has its own frame, so its obstacle turns with it. The third stands at 0.45, a
      // bale's height, on top of the others.
      batch.frame(u + half + x, y, z, yaw, () => {
        blocks(batch, ['#8a7a44', 'boards'], [1, 0.45, 0.5, 0, 0, 0])
        frameObstacleBox(batch, record.W, [1, 0.5, 0, 0])
      })
    }
  })
  for (const x of [u - half, u + half + 0.05]) {
    batch.frame(x, 0, 0.1, 0, () => {
      blocks(batch, [worn(record, '#7a2e22'), 'boards'], [leaf, height, 0.08, 0, 0, 0])
      // Swapping the side at the foot and the head makes the two struts cross in an X.
      for (const side of SIDES)
        strut(batch, WHITEWASH, [-side * half, 0.1, 0.06], [side * half, height - 0.1, 0.06], 0.12, 0.05)
      blocks(batch, WHITEWASH, [leaf, 0.12, 0.05, 0, 0.05, 0.06], [leaf, 0.12, 0.05, 0, height - 0.12, 0.06])
      for (const side of SIDES) blocks(batch, WHITEWASH, [0.12, height, 0.05, side * (half - 0.05), 0, 0.06])
    })
  }
}

/** Its ridge runs along x; answers the ridge's height. */
function gambrelRoof(
  batch: BatchBuilder,
  length: number,
  span: number,
  eaves: number,
  metal: Finish,
  boards: Finish,
): number {
  const { lower, upper, overhang } = GAMBREL
  const half = span / 2
  const inset = GAMBREL.knee * half
  // With a span of 10, `inset` is 2.1, the knee lies about 3.66 above the eaves and the ridge
  // about 4.82.
  const knee = eaves + inset * Math.tan(lower)
  const ridge = knee + (half - inset) * Math.tan(upper)
  const long = length + 2 * overhang
  for (const side of SIDES) {
    // Middle of the steep sheet, which runs from `overhang` outside the wall to `inset` inside it.
    // The slope goes on past the wall, so its lower edge hangs beneath the eaves.
    const low = eaves + 0.05 + ((inset - overhang) / 2) * Math.tan(lower)
    const out = side * (half - (inset - overhang) / 2)
    slab(
      batch,
      metal,
      [long, 0.08, (inset + overhang) / Math.cos(lower)],
      [0, low, out],
      [side * lower, 0, 0],
    )
    const high = (knee + ridge) / 2 + 0.03
    slab(
      batch,
      metal,
      [long, 0.08, (half - inset + 0.1) / Math.cos(upper)],
      [0, high, (side * (half - inset)) / 2],
      [side * upper, 0, 0],
    )
  }
  blocks(batch, [scaleHex(metal[0], 0.7), 'metal'], [long, 0.1, 0.3, 0, ridge, 0])
  // Heights count from the eaves, because gableEnds lifts the outline there.
  const outline: Profile = [
    [-half, 0],
    [half, 0],
    [half - inset, knee - eaves],
    [0, ridge - eaves],
    [inset - half, knee - eaves],
  ]
  gableEnds(batch, boards, outline, length, eaves, 0.2)
  return ridge
}

/** A door in the front gable, and the hoist over it. */
function hayLoft(batch: BatchBuilder, record: BuildingRecord, gable: number): void {
  blocks(batch, [worn(record, '#7a2e22'), 'boards'], [1.6, 1.6, 0.08, 0, 0, 0.05])
  strut(batch, WHITEWASH, [-0.7, 0.1, 0.1], [0.7, 1.5, 0.1], 0.1, 0.04)
  blocks(batch, ['#4a3a2a', 'wood'], [0.2, 0.2, 1.4, 0, gable - 0.9, 0.7])
  place(batch, TRACK, new TorusGeometry(0.12, 0.03, 4, 8), [0, gable - 1.1, 1.25])
  // The rope hangs from the ring to 1.8 below the loft's floor, which is 1.6 under the eaves.
  strut(batch, ['#8a7a5a', 'vc'], [0, gable - 1.2, 1.25], [0.1, -1.8, 1.4], 0.025)
}

function cupola(batch: BatchBuilder, metal: Finish, boards: Finish): void {
  blocks(batch, boards, [1, 0.9, 1, 0, 0, 0])
  const louvres = () => {
    for (let i = 0; i < 4; i++) slats(batch, WHITEWASH, [0.8, 0.04, 0.1, 0, 0.17 * i, 0.02])
  }
  // The slats start 0.15 up each side of the cupola, and the last begins at 0.66, under the roof
  // that sits at 0.9.
  eachFacade(batch, 1, 1, louvres, 0.15)
  pyramid(batch, metal, 0.85, 0.7, [0, 1.25, 0])
  // the vane: mast, arm, head, tail
  blocks(batch, WROUGHT_IRON, [0.04, 0.9, 0.04, 0, 1.6, 0], [0.7, 0.04, 0.04, 0, 2.2, 0])
  place(batch, WROUGHT_IRON, new ConeGeometry(0.08, 0.25, 3), [0.42, 2.22, 0], [0, 0, -QUARTER])
  blocks(batch, WROUGHT_IRON, [0.04, 0.25, 0.22, -0.32, 2.12, 0])
}
