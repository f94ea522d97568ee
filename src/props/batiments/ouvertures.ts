// The sash windows and panelled doors of the wooden buildings, drawn in a facade's frame at `u` along it.
import { SphereGeometry } from 'three'
import type { BatchBuilder } from '../../world/types'
import { paintedStar } from './details'
import {
  type BuildingRecord,
  blocks,
  DARK_GLASS,
  doorWood,
  place,
  SHUTTER_COLORS,
  SIDES,
  STEP_STONE,
  scaleHex,
  slab,
  TRIM,
} from './kit'
import { across, addDeck, footing } from './terrain'

/**
 * Chosen by `seed % 4` when the caller gives no colour, so the doors of one building match.
 */
const DOOR_COLORS = ['#3a2418', '#2a3428', '#5a1a14', '#2a2a30']
/**
 * Height of one stone step; the walking slope uses it too, so both keep the same pitch.
 */
const RISE = 0.18

export interface WindowOptions {
  /** Factor on the chance that it is boarded up. */
  board?: number
  /**
   * On unless set to false.
   */
  shutters?: boolean
}

/**
 * Left out, `h` is 2.1, `frame` and `steps` are true and `stepsN` is 2; the colour then comes from
 * the seed, and the transom is dark.
 */
export interface DoorOptions {
  h?: number
  color?: string
  frame?: boolean
  lit?: boolean
  /**
   * The side of the handle; anything but 'gauche', even nothing, puts it on the right.
   */
  knob?: 'gauche' | 'droite'
  symbol?: boolean
  steps?: boolean
  stepsN?: number
}

/** `y` is its sill. */
export function addWindow(
  batch: BatchBuilder,
  u: number,
  y: number,
  w: number,
  h: number,
  record: BuildingRecord,
  { board = 1, shutters = true }: WindowOptions = {},
): void {
  const { r: random, cond } = record
  // Without `cond.lit` one window in ten is lit.
  const lit = random() < (cond.lit ?? 0.1)
  // With a chance of 0.4 and `board` at 0.5, one window in five is boarded; a factor of 0 rules it
  // out.
  const boarded = random() < (cond.boarded ?? 0) * board
  // Boards exclude broken glass. For a boarded window the second half is not evaluated, so it
  // takes one number less from the building's sequence.
  const broken = !boarded && random() < 0.18
  batch.frame(u, y, 0, 0, () => {
    blocks(batch, [lit ? '#e8b866' : DARK_GLASS, 'glow'], [w, h, 0.06, 0, 0, -0.02])
    sash(batch, w, h)
    for (let i = 0; broken && i < 3; i++) {
      const x = (random() - 0.5) * (w / 2)
      slab(batch, ['#c8d0d4', 'vc'], [0.05, 0.22, 0.01], [x, 0.62 * h, 0.035], [0, 0, (random() - 0.5) * 2.4])
    }
    // Three boards at 0.2, 0.5 and 0.8 of the height, each with its own tilt of up to 0.2 radians.
    for (const i of boarded ? [-1, 0, 1] : []) {
      const askew = (random() - 0.5) * 0.4
      slab(batch, ['#6a5a44', 'boards'], [w + 0.3, 0.16, 0.03], [0, h / 2 + i * 0.3 * h, 0.07], [0, 0, askew])
    }
    if (shutters) for (const side of SIDES) shutter(batch, side, w, h, record)
  })
}

/**
 * The glass ends at z = 0.01 and all these parts reach further out, so the frame shows before it.
 */
function sash(batch: BatchBuilder, w: number, h: number): void {
  // sill, head, cap
  blocks(
    batch,
    TRIM,
    [w + 0.16, 0.1, 0.1, 0, -0.1, 0.02],
    [w + 0.24, 0.14, 0.08, 0, h, 0.02],
    [w + 0.3, 0.04, 0.12, 0, h + 0.14, 0.03],
  )
  for (const side of SIDES) blocks(batch, TRIM, [0.08, h, 0.06, side * (w / 2 + 0.04), 0, 0.02])
  // meeting rail, muntins, glazing bars
  blocks(batch, TRIM, [w, 0.06, 0.05, 0, h / 2 - 0.03, 0.03])
  // Uprights at a sixth of the width to either side make three columns, and the rail with two bars
  // makes four rows: twelve panes.
  for (const side of SIDES) blocks(batch, TRIM, [0.025, h, 0.03, (side * w) / 6, 0, 0.02])
  for (const part of [0.25, 0.75]) blocks(batch, TRIM, [w, 0.025, 0.03, 0, part * h, 0.02])
}

function shutter(
  batch: BatchBuilder,
  side: number,
  w: number,
  h: number,
  { r: random, seed }: BuildingRecord,
): void {
  // One shutter in ten is missing. Each side draws for itself, so a window may keep only one.
  if (random() < 0.1) return
  const askew = random() < 0.12
  // The offset of 1 keeps shutters and doors from using the same index: with seed 3 the shutters
  // take 0 and the door 3.
  const color = SHUTTER_COLORS[(seed + 1) % 4]
  // A crooked shutter hangs lower by 0.15 of its height and leans 0.35 radians, mirrored by
  // `side`.
  batch.frame(side * (w / 2 + 0.36), askew ? -0.15 * h : 0, 0.04, 0, () => {
    slab(batch, [color, 'boards'], [w / 2 + 0.06, h, 0.035], [0, h / 2, 0], [0, 0, askew ? side * 0.35 : 0])
    for (let i = 1; i <= 6; i++)
      blocks(batch, [scaleHex(color, 0.6), 'wood'], [w / 2, 0.02, 0.02, 0, (h * i) / 7, 0.02])
  })
}

export function addDoor(
  batch: BatchBuilder,
  u: number,
  w: number,
  record: BuildingRecord,
  options: DoorOptions = {},
): void {
  const {
    h = 2.1,
    color = DOOR_COLORS[record.seed % 4],
    frame = true,
    lit,
    knob,
    symbol,
    steps = true,
    stepsN = 2,
  } = options
  // The surround passes the leaf by 16 cm on each side and 40 cm at the top, which leaves room for
  // the transom from h + 0.06 to h + 0.34.
  if (frame) blocks(batch, TRIM, [w + 0.32, h + 0.42, 0.08, u, -0.02, 0.02])
  doorWood(batch, color, [w, h, 0.05, u, 0, 0.05])
  // Two columns of a lower and an upper panel. Their heights are fixed and end at 1.9 m, so a
  // lower `h` would let them stick out of the leaf.
  for (const x of [u - w / 4, u + w / 4]) {
    doorWood(
      batch,
      scaleHex(color, 1.15),
      [w / 2 - 0.12, 0.7, 0.03, x, 0.25, 0.075],
      [w / 2 - 0.12, 0.75, 0.03, x, 1.15, 0.075],
    )
  }
  blocks(batch, [lit ? '#d8a858' : DARK_GLASS, 'glow'], [w, 0.28, 0.04, u, h + 0.06, 0.06])
  // 10 cm in from the leaf's edge: 0.375 from the middle of a door 0.95 m wide.
  const latch = u + (knob === 'gauche' ? -1 : 1) * (w / 2 - 0.1)
  place(batch, ['#a88838', 'metal'], new SphereGeometry(0.035, 6, 4), [latch, 1, 0.11])
  if (symbol) paintedStar(batch, u, 1.45, 0.42, '#8a1810', 0.09)
  if (steps) doorSteps(batch, u, w + 0.7, stepsN, record)
}

/**
 * The first step is level with the floor; each next one lies 18 cm lower and 30 cm further out,
 * and is 15 cm narrower. They are 50 cm deep, so each runs 20 cm under the one above and no gap
 * opens.
 */
function doorSteps(
  batch: BatchBuilder,
  u: number,
  width: number,
  count: number,
  { W: world }: BuildingRecord,
): void {
  for (let i = 0; i < count; i++) {
    const step = across(u, (width - 0.15 * i) / 2, 0.05 + 0.3 * i, 0.55 + 0.3 * i, -RISE * i)
    footing(batch, world, step, step.y - RISE, STEP_STONE)
  }
  // One rise and one tread more than there are steps, to lead down to the ground: for two steps it
  // falls 0.54 m over 0.9 m.
  const ramp = across(u, width / 2, 0.4, 0.4 + 0.3 * (count + 1), 0, -RISE * (count + 1))
  // The level part begins 20 cm behind the facade, so the way through the door has no gap.
  addDeck(batch, world, [across(u, width / 2, -0.2, 0.55, 0), ramp], 'pierre')
}
