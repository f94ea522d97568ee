// A family's burial chapel: a little temple on three steps, with a barred bronze door and ivy up its side.
import { IcosahedronGeometry } from 'three'
import type { BatchBuilder } from '../../world/types'
import {
  type BuildingBuilder,
  type BuildingRecord,
  ball,
  blocks,
  drum,
  type Finish,
  place,
  plate,
  SIDES,
  scaleHex,
  slab,
  triangle,
  worn,
} from './kit'
import { across, addDeck, footing } from './terrain'

/**
 * Of the walls and of the columns; the beams lie on it, and the gables start 0.4 m higher.
 */
const HEIGHT = 3.4
const TIER = 0.18
const GRILLE: Finish = ['#1a1b1c', 'metal']

/**
 * The body's back face lies at -d / 2 + 0.3 and its front at d / 2 - 1.3, which leaves an open
 * porch for the two columns. The door's frame uses that same front plane, so changing the body's
 * depth or its shift of -0.5 means moving the door too.
 */
export const buildMausoleum: BuildingBuilder = (batch, _world, _item, record) => {
  const { w, d } = record
  const stone: Finish = [worn(record, '#5a5a5e'), 'stone']
  const dark: Finish = [worn(record, '#3a3a3e'), 'stone']
  plinth(batch, record)
  blocks(batch, stone, [w - 0.6, HEIGHT, d - 1.6, 0, 0, -0.5])
  for (let joint = 1; joint <= 6; joint++) blocks(batch, dark, [w - 0.55, 0.03, d - 1.55, 0, joint / 2, -0.5])
  // Base 0.2, shaft 3 and capital 0.2 add up to HEIGHT, so the columns meet the beam.
  for (const side of SIDES) {
    const [x, z] = [side * (w / 2 - 1.2), d / 2 - 0.3]
    blocks(batch, stone, [0.6, 0.2, 0.6, x, 0, z])
    drum(batch, stone, [0.23, 0.2, 3], 10, [x, 0.2, z])
    blocks(batch, stone, [0.55, 0.2, 0.55, x, 3.2, z])
  }
  blocks(batch, stone, [w - 0.2, 0.4, 1.6, 0, HEIGHT, d / 2 - 0.9], [w - 0.4, 0.4, d - 1.4, 0, HEIGHT, -0.5])
  batch.frame(0, HEIGHT + 0.4, -0.2, 0, () => pediments(batch, record, stone, dark))
  batch.frame(0, 0, d / 2 - 1.3, 0, () => door(batch, record))
  // On the back wall, just clear of the joints that stand out there.
  blocks(batch, ['#5a2018', 'glow'], [0.8, 1, 0.05, 0, 1.6, -d / 2 + 0.24])
  ivy(batch, record)
  return 5.3
}

function plinth(batch: BatchBuilder, record: BuildingRecord): void {
  const { w, d, W: world } = record
  const color = worn(record, '#6a6a66')
  // Listed from the bottom up: the edges reach 0.6, 0.4 and 0.2 m beyond the building at heights
  // of -0.36, -0.18 and 0, so the top tier is the floor. They are centred on the origin, which
  // lets the blocks below take twice `x1` and `z1` as their sizes.
  const tiers = [0, 1, 2].map(e => {
    const out = 0.6 - 0.2 * e
    return across(0, w / 2 + out, -d / 2 - out, d / 2 + out, (e - 2) * TIER)
  })
  // The lowest tier goes down into the ground by a footing that starts at -0.54, one tier beneath
  // its top.
  footing(batch, world, tiers[0], -3 * TIER, color)
  // a centimetre higher: the top one would flicker in the foundation's own top
  for (const { x1, z1, y } of tiers.slice(1))
    blocks(batch, [color, 'stone'], [2 * x1, TIER + 0.01, 2 * z1, 0, y - TIER, 0])
  addDeck(batch, world, tiers, 'pierre')
}

/**
 * The frame's origin lies on the beams, 0.2 m behind the middle. The ridge is 1 m above it
 * whatever the width, so a narrower chapel gets a steeper roof: with w = 4 each half tilts by
 * atan2(1, 2), about 0.46 radians.
 */
function pediments(batch: BatchBuilder, { w, d }: BuildingRecord, stone: Finish, dark: Finish): void {
  const front = (d + 0.3) / 2 - 0.1
  for (const side of SIDES) {
    slab(
      batch,
      dark,
      [w / 2 + 0.2, 0.16, d + 0.1],
      [(side * w) / 4, 0.5, 0.2],
      [0, 0, -side * Math.atan2(1, w / 2)],
    )
  }
  plate(batch, stone, triangle(w, 1), front - 0.15, front + 0.15)
  // 0.6 m narrower than the front gable and lowered in proportion, so that it keeps the roof's
  // slope: with w = 4 its height is 1.7 / 2 = 0.85.
  plate(batch, stone, triangle(w - 0.6, (w / 2 - 0.3) / (w / 2)), -d / 2 + 0.5, -d / 2 + 0.8)
  // Ornaments at both eaves and on the ridge: side 0 gives x = 0 and the full height of 1.
  for (const side of [-1, 0, 1]) {
    const [x, y] = [side * (w / 2 - 0.2), side ? 0 : 1]
    blocks(batch, stone, [0.3, 0.2, 0.3, x, y, front])
    ball(batch, stone, 0.18, [x, y + 0.35, front], 1.3)
  }
  for (let i = 0; i < 7; i++)
    blocks(batch, ['#1a1a1c', 'stone'], [0.16, 0.22, 0.02, -0.55 + 0.18 * i, 0.25, front + 0.16])
}

/**
 * The bars stand at z = 0.12, clear of the bronze plate, whose face is at 0.05. Nine of them, 15
 * cm apart, run from -0.6 to 0.6.
 */
function door(batch: BatchBuilder, record: BuildingRecord): void {
  blocks(batch, [worn(record, '#3a2e1e'), 'metal'], [1.4, 2.3, 0.06, 0, 0, 0.02])
  for (let i = 0; i < 9; i++) blocks(batch, GRILLE, [0.03, 2.4, 0.03, -0.6 + 0.15 * i, 0, 0.12])
  for (const y of [0.2, 1.2, 2.3]) blocks(batch, GRILLE, [1.3, 0.04, 0.04, 0, y, 0.12])
}

/**
 * Each clump draws five numbers, in the order size, shade, x, y, z; one more or fewer would change
 * all that follow. Radii run from 0.18 to 0.33, the shade from 0.8 to 1.2 of the base colour, and
 * z stays within the depth of the body.
 */
function ivy(batch: BatchBuilder, { w, d, r: random }: BuildingRecord): void {
  for (let i = 0; i < 26; i++) {
    const clump = new IcosahedronGeometry(0.18 + 0.15 * random()).scale(1, 1, 0.4)
    const leaves: Finish = [scaleHex('#24341e', 0.8 + 0.4 * random()), 'leaves']
    place(batch, leaves, clump, [
      -w / 2 + 0.3 + 0.5 * random(),
      3.23 * random(),
      -0.5 + (random() - 0.5) * (d - 1.6),
    ])
  }
}
