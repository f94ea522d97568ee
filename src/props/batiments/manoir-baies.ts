// The manor's stones, its windows and its dormers.
import type { BatchBuilder } from '../../world/types'
import { type BuildingRecord, blocks, type Finish, plate, SIDES, slab, triangle, worn } from './kit'

/** Height of its walls, and of the cornice's top, on which the roofs stand. */
export const MANOR_WALLS = 9.5
/**
 * MANOR_WALLS plus the 0.45 m of the cornice that manoir.ts draws on the walls. Change one without
 * the other and the roofs float above it or sink into it.
 */
export const MANOR_EAVES = 9.95
export const SURROUND: Finish = ['#7a766e', 'stone']

/**
 * `wall` serves the large masses, `dressed` the bands, corner stones and columns, `slate` the
 * mansard and the tower's roof.
 */
export interface ManorStone {
  wall: Finish
  dressed: Finish
  slate: Finish
}

export function manorStone(record: BuildingRecord): ManorStone {
  return {
    wall: [worn(record, '#5e5a54'), 'stone'],
    dressed: [worn(record, '#7e7a72'), 'stone'],
    slate: [worn(record, '#2a2c32'), 'shingles'],
  }
}

/**
 * Dark panes have the 'glow' finish too; the colour alone tells a lit one.
 */
export function manorGlass(lit: boolean): Finish {
  return [lit ? '#e8b060' : '#090b0d', 'glow']
}

/** In a facade's frame; `y` is its sill. */
export function addManorWindow(
  batch: BatchBuilder,
  u: number,
  y: number,
  w: number,
  h: number,
  { r: random }: BuildingRecord,
  style: 'arc' | 'fronton',
): void {
  // Three independent draws, taken in this order before anything is drawn: one window can be lit,
  // broken and boarded at once. Shards and boards draw more numbers afterwards, so a broken window
  // shifts what the next ones get.
  const [lit, broken, boarded] = [random() < 0.08, random() < 0.15, random() < 0.12]
  batch.frame(u, y, 0, 0, () => {
    blocks(batch, manorGlass(lit), [w, h, 0.06, 0, 0, -0.03])
    for (const side of SIDES)
      blocks(batch, SURROUND, [0.18, h + 0.1, 0.14, side * (w / 2 + 0.09), -0.05, 0.04])
    blocks(batch, SURROUND, [w + 0.5, 0.14, 0.24, 0, -0.16, 0.06])
    blocks(batch, ['#2a2622', 'wood'], [w, 0.05, 0.05, 0, 0.55 * h, 0], [0.05, h, 0.05, 0, 0, 0])
    if (style === 'arc') flatArch(batch, w, h)
    else pediment(batch, w, h)
    // `broken` sits in the loop's condition, so an intact pane makes no pass and draws nothing.
    // Each shard takes two numbers, for a place within a quarter of the width from the middle and
    // a tilt of up to 1.2 radians.
    for (let i = 0; broken && i < 3; i++) {
      const x = (random() - 0.5) * (w / 2)
      slab(batch, ['#9aa4a8', 'vc'], [0.05, 0.3, 0.01], [x, 0.7 * h, 0.02], [0, 0, (random() - 0.5) * 2.4])
    }
    // One board at mid-height and one 0.28 of the height to either side: about 0.59, 1.35 and 2.11
    // m for a window of 2.7 m.
    for (const i of boarded ? [-1, 0, 1] : []) {
      const askew = (random() - 0.5) * 0.35
      slab(batch, ['#5a4a38', 'boards'], [w + 0.3, 0.18, 0.04], [0, h / 2 + i * 0.28 * h, 0.1], [0, 0, askew])
    }
  })
}

/**
 * Seven stones fan out from the middle one, each step outwards 3.5 cm lower and leaning 0.12
 * radians more. With w = 1.25 the outermost centres lie at 0.58, just inside the opening's edge at
 * 0.625.
 */
function flatArch(batch: BatchBuilder, w: number, h: number): void {
  for (let i = -3; i <= 3; i++) {
    // Index 0 is falsy, which gives the keystone its paler colour.
    const stone: Finish = i ? SURROUND : ['#8a867c', 'stone']
    slab(
      batch,
      stone,
      [0.2, 0.36, 0.16],
      [(i * w) / 6.5, h + 0.12 - 0.035 * Math.abs(i), 0.05],
      [0, 0, -0.12 * i],
    )
  }
}

/**
 * The lintel ends at h + 0.05 + 0.14 = h + 0.19, where the triangle starts.
 */
function pediment(batch: BatchBuilder, w: number, h: number): void {
  blocks(batch, SURROUND, [w + 0.4, 0.14, 0.24, 0, h + 0.05, 0.06])
  plate(batch, SURROUND, triangle(w + 0.6, 0.45), -0.04, 0.16, 0, h + 0.19)
}

/**
 * `x`, `y` is the middle of its foot. The front face lies at z = 0.65 (-0.175 + 1.65 / 2), and the
 * pane and the sill are set just before it; the mansard relies on that depth to place the dormer.
 */
export function addDormer(batch: BatchBuilder, x: number, y: number, record: BuildingRecord): void {
  const stone: Finish = ['#4e4a46', 'stone']
  blocks(batch, stone, [1.5, 1.8, 1.65, x, y, -0.175])
  blocks(batch, manorGlass(record.r() < 0.06), [0.9, 1.3, 0.06, x, y + 0.25, 0.66])
  blocks(batch, SURROUND, [1.1, 0.12, 0.2, x, y + 0.15, 0.68])
  plate(batch, stone, triangle(1.5, 0.5), -1, 0.65, x, y + 1.8)
  // Both roof halves lean outwards from the ridge. They reach z = 0.9, where the wooden verge
  // boards close their front edge with the same tilt.
  for (const side of SIDES) {
    const at = x + side * 0.42
    slab(
      batch,
      [worn(record, '#2c2e34'), 'shingles'],
      [1, 0.08, 2],
      [at, y + 2.05, -0.1],
      [0, 0, -side * 0.62],
    )
    slab(batch, ['#3a3632', 'wood'], [1, 0.14, 0.04], [at, y + 1.98, 0.9], [0, 0, -side * 0.62])
  }
}
