// The porch before a house's main door, drawn in that facade's frame: floor, posts, railings, stairs and roof.
import { clamp } from '../../shared/maths'
import type { BatchBuilder } from '../../world/types'
import { addWallLantern } from './details'
import { type BuildingRecord, blocks, every, type Finish, SIDES, type Site, slab, TRIM, worn } from './kit'
import {
  across,
  addDeck,
  addRoof,
  addSteps,
  frameObstacleCircle,
  frameObstacleSeg,
  groundClearance,
} from './terrain'

const DEPTH = 2.2
/** Its boards lie just under the house's floor. */
const FLOOR = -0.05
/**
 * FLOOR less the 12 cm of the planks; the skirting hangs from here.
 */
const UNDERSIDE = -0.17
/**
 * 10 cm inside the floor's front edge; posts, front railings and the roof's beam share it.
 */
const POST_LINE = 2.1
/** Kept free to both sides of the door's middle. */
const DOORWAY = 0.75
/**
 * Slightly narrower than the 1.5 m kept free at the door, so the railings end beside the stairs.
 */
const STAIRS = { width: 1.4, run: 0.3 }
/**
 * `pitch` is in radians, `reach` is measured level from the wall and passes the floor by 35 cm.
 */
const ROOF = { pitch: 0.28, reach: 2.55 }
const SKIRT: Finish = ['#5a4a38', 'boards']

/**
 * Shared by all the parts below, so they agree on one position. `door` may differ from `x`,
 * because the porch cannot always be centred on it.
 */
interface Porch {
  batch: BatchBuilder
  world: Site
  /** Its middle, its width, and where the door is. */
  x: number
  width: number
  door: number
}

export function addPorch(batch: BatchBuilder, wall: number, door: number, record: BuildingRecord): void {
  // 62 % of the wall but at least 3.2 m, and in any case 0.4 m less than the wall: 9 m gives 5.58,
  // 4 m gives 3.2, 3 m gives 2.6.
  const width = Math.min(wall - 0.4, Math.max(3.2, 0.62 * wall))
  // How far the porch may slide to follow the door while staying 10 cm inside the wall's ends. The
  // width's upper limit keeps it at 0.1 or more, so the clamp's bounds cannot cross.
  const play = (wall - width) / 2 - 0.1
  const porch: Porch = { batch, world: record.W, x: clamp(door, -play, play), width, door }
  // Has to run before the side railings: it measures the ground there and answers in the order of
  // SIDES, the order in which they read it.
  const groundBeside = floor(porch)
  posts(porch)
  frontRailings(porch)
  SIDES.forEach((side, i) => {
    sideRailing(porch, side, FLOOR - groundBeside[i])
  })
  stairs(porch)
  roof(porch, worn(record, '#3a3632'))
  addWallLantern(batch, door + 0.85, 1.75, record.r() < 0.6)
  if (record.r() < 0.6) chest(porch)
}

/** Answers the ground's height under its left and right edge. */
function floor({ batch, world, x, width }: Porch): number[] {
  // Reaches 6 cm into the ground, and is at least 0.5 m high: ground at -1 needs 0.89, ground at
  // -0.3 would need 0.19 and gets 0.5.
  const skirt = (ground: number) => Math.max(0.5, UNDERSIDE - ground + 0.06)
  const front = skirt(groundClearance(batch, world, x - width / 2, x + width / 2, 2.15, 2.25))
  blocks(batch, ['#7a6650', 'planks'], [width, 0.12, DEPTH, x, UNDERSIDE, DEPTH / 2])
  blocks(batch, SKIRT, [width, front, 0.04, x, UNDERSIDE - front, DEPTH])
  return SIDES.map(side => {
    const edge = x + (side * width) / 2
    const ground = groundClearance(batch, world, edge - 0.05, edge + 0.05, 0, DEPTH)
    blocks(batch, SKIRT, [0.04, skirt(ground), DEPTH, edge, UNDERSIDE - skirt(ground), DEPTH / 2])
    return ground
  })
}

function posts({ batch, world, x, width, door }: Porch): void {
  // A porch wider than 4 m gets a second pair: at 5.58 m the posts stand 2.69 and 0.93 from its
  // middle.
  const offsets = width > 4 ? [width / 2 - 0.1, width / 6] : [width / 2 - 0.1]
  for (const at of offsets.flatMap(offset => [x - offset, x + offset])) {
    // The offsets count from the porch's middle, so with a door to one side a post could block the
    // way in.
    if (Math.abs(at - door) < DOORWAY) continue
    blocks(
      batch,
      TRIM,
      [0.14, 2.45, 0.14, at, FLOOR, POST_LINE],
      [0.22, 0.12, 0.22, at, FLOOR, POST_LINE],
      [0.2, 0.1, 0.2, at, 2.3, POST_LINE],
    )
    frameObstacleCircle(batch, world, at, POST_LINE, 0.1)
  }
}

function baluster(batch: BatchBuilder, x: number, z: number): void {
  blocks(batch, TRIM, [0.035, 0.72, 0.035, x, 0.09, z])
}

function frontRailings({ batch, world, x, width, door }: Porch): void {
  // From each corner post to the edge of the doorway. With the door near a corner a span can
  // shrink to nothing or turn negative; the length test below drops it.
  const spans = [
    [x - width / 2 + 0.1, door - 0.75],
    [door + 0.75, x + width / 2 - 0.1],
  ]
  for (const [from, to] of spans) {
    const [length, middle] = [to - from, (from + to) / 2]
    if (length < 0.3) continue
    blocks(
      batch,
      TRIM,
      [length, 0.06, 0.08, middle, 0.8, POST_LINE],
      [length, 0.05, 0.06, middle, 0.07, POST_LINE],
    )
    for (const at of every(0.14, from + 0.12, to)) baluster(batch, at, POST_LINE)
    frameObstacleSeg(batch, world, from, POST_LINE, to, POST_LINE)
  }
}

/** Only where one could fall: `drop` is the floor's height above the ground there. */
function sideRailing({ batch, world, x, width }: Porch, side: number, drop: number): void {
  const at = x + side * (width / 2 - 0.1)
  // Between 0.3 and 0.45 m of drop the edge blocks the way but shows no railing.
  if (drop > 0.3) frameObstacleSeg(batch, world, at, 0, at, POST_LINE)
  if (drop <= 0.45) return
  blocks(batch, TRIM, [0.08, 0.06, 2, at, 0.8, 1.05], [0.06, 0.05, 2, at, 0.07, 1.05])
  for (const z of every(0.14, 0.16, 2.05)) baluster(batch, at, z)
}

function stairs({ batch, world, x, width, door }: Porch): void {
  const { run } = STAIRS
  const half = STAIRS.width / 2
  // ground that stands higher than the porch would turn the steps inside out
  const drop = Math.max(0.02, FLOOR - groundClearance(batch, world, door - half, door + half, DEPTH, 3.1))
  // Rises of about 18 cm, from 2 to 10 of them. A drop of 0.6 gives round(3.33) = 3 rises of 0.2
  // m.
  const count = clamp(Math.round(drop / 0.18), 2, 10)
  const rise = drop / count
  // One step fewer than there are rises: the first lies one rise below the floor, and the last
  // rise leads to the ground.
  addSteps(
    batch,
    world,
    door,
    STAIRS.width,
    0,
    count - 1,
    FLOOR - rise,
    rise,
    DEPTH,
    run,
    '#6a5a46',
    'planks',
  )
  // Low stairs stay open at the sides. From three rises on, the lines stop short of the lowest
  // step: with three they are 0.3 m long.
  for (const at of count >= 3 ? [door - 0.75, door + 0.75] : []) {
    frameObstacleSeg(batch, world, at, DEPTH, at, DEPTH + (count - 2) * run)
  }
  // Starts 15 cm inside the floor's edge, so the slope and the level deck overlap.
  const flight = across(door, half, 2.05, DEPTH + (count - 0.5) * run, FLOOR, FLOOR - drop)
  addDeck(batch, world, [across(x, width / 2, -0.3, DEPTH, FLOOR), flight])
}

function roof({ batch, world, x, width }: Porch, color: string): void {
  const { pitch, reach } = ROOF
  // 2.55 * tan(0.28), about 0.73: the roof meets the wall at 3.13 and ends at 2.4 in front. The
  // slab is longer than the reach, by 1 / cos(pitch), because it follows the slope.
  const rise = reach * Math.tan(pitch)
  addRoof(batch, world, across(x, width / 2 + 0.2, -0.3, reach, 2.4 + rise, 2.4))
  slab(
    batch,
    [color, 'shingles'],
    [width + 0.4, 0.08, reach / Math.cos(pitch)],
    [x, 2.4 + rise / 2, reach / 2],
    [pitch, 0, 0],
  )
  // fascia, ledger board, beam
  blocks(
    batch,
    TRIM,
    [width + 0.4, 0.18, 0.06, x, 2.34, 2.5],
    [width + 0.4, 0.16, 0.08, x, 2.32 + rise, 0.04],
    [width - 0.1, 0.14, 0.14, x, 2.37, POST_LINE],
  )
}

/**
 * Against the wall at the porch's right end. The lid starts at 0.37, where the box on the floor
 * ends (-0.05 + 0.42).
 */
function chest({ batch, world, x, width }: Porch): void {
  const at = x + width / 2 - 0.5
  blocks(batch, SKIRT, [0.55, 0.42, 0.45, at, FLOOR, 0.4])
  blocks(batch, ['#5a4a38', 'wood'], [0.6, 0.06, 0.5, at, 0.37, 0.4])
  frameObstacleCircle(batch, world, at, 0.4, 0.28)
}
