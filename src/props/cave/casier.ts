// A wine rack: a lattice of diamonds with bottles lying neck out. In variant 1 one of them has burst.

import { type BufferGeometry, type Group, type Material, Matrix4 } from 'three'
import { TAU } from '../../shared/maths'
import { pick } from '../../shared/random'
import { UP } from '../../shared/space'
import { displaceVertices } from '../final'
import { furnitureLathe, type LatheProfile, type Place } from '../meubles/kit'
import { block, DOWN, disc, FRONT, indexedGeometry, QUARTER, SIDES, times, vec } from '../meubles/solides'
import { dropPoints, fadedStain, ribbonStrip, stainDisc } from './flaques'
import {
  boxProjectUv,
  type CellarBuilder,
  cellarBuilder,
  dustTint,
  finishCellarPiece,
  RAW,
  type Tone,
} from './kit'
import { CELLAR_MATERIALS as M } from './matieres'

/**
 * The inner faces of the frame's boards: 0.985 - 0.015 at the sides, 0.085 + 0.015 below and 2.185
 * - 0.015 above. The front is the -z side. Moving a board in frame means changing these too.
 */
const INSIDE = { half: 0.97, bottom: 0.1, top: 2.17, front: -0.225 }
/**
 * The length of a diamond's side, from board middle to board middle. Its diagonal is 0.343 × √2 =
 * 0.485.
 */
const DIAMOND = 0.343
const RADIUS = 0.0375
// biome-ignore format: a profile
const BOTTLE_PROFILE: LatheProfile = [[RADIUS, 0.03], [RADIUS, 0.2], [0.026, 0.232], [0.0148, 0.252]]
// biome-ignore format: a profile
const CAPSULE_PROFILE: LatheProfile = [[0.0156, 0.246], [0.0158, 0.302], [0, 0.303]]
// biome-ignore format: a table
const BOTTLE_GLASS: Tone[] = [[0.06, 0.12, 0.06], [0.1, 0.11, 0.04], [0.12, 0.06, 0.02], [0.035, 0.045, 0.035], [0.05, 0.1, 0.07]]
// biome-ignore format: a table
const CAPSULE_COLORS: Tone[] = [
  [0.28, 0.02, 0.03], [0.5, 0.36, 0.1], [0.03, 0.03, 0.03], [0.55, 0.52, 0.45], [0.2, 0.2, 0.21], [0.18, 0.02, 0.06],
]
/** A cell's places along its two lower boards, in the order in which bottles settle. */
const SLOTS = times(16, i => [i >> 2, i & 3]).sort(
  ([a, b], [c, d]) => a + b - c - d || Math.abs(a - b) - Math.abs(c - d),
)

type Burst = [cellX: number, x: number, y: number]

/**
 * The bottles come before the spill because they decide which one has burst. The fallback is the
 * first place in the bottom cell at x = 0.485, needed when that cell was drawn empty, so that
 * variant 1 has its spill either way.
 */
export function buildWineRack(variant: number): Group {
  const b = cellarBuilder(4200 + variant, 2.2)
  frame(b)
  lattice(b)
  const burst = bottles(b, variant === 1)
  cobwebs(b)
  if (variant === 1) addWineSpill(b, burst ?? [0.485, 0.485, 0.164])
  return finishCellarPiece(b, 'casier à bouteilles', { box: [2, 0.5] })
}

function board(b: CellarBuilder, geo: BufferGeometry): void {
  b.add(boxProjectUv(geo, 2), M.rackWood())
}

function frame(b: CellarBuilder): void {
  for (const s of SIDES) board(b, block(0.03, 2.2, 0.45, [0.985 * s, 1.1, 0]))
  for (const y of [2.185, 0.085]) board(b, block(1.94, 0.03, 0.45, [0, y, 0]))
  for (const s of SIDES) board(b, block(1.94, 0.07, 0.02, [0, 0.035, 0.215 * s]))
  for (const y of [0.32, 0.92, 1.52]) board(b, block(1.94, 0.09, 0.012, [0, y, 0.219]))
  board(b, block(2.04, 0.03, 0.49, [0, 2.215, 0]))
}

function lattice(b: CellarBuilder): void {
  // Each k is a board at 45° that crosses x = 0 at atMiddle, clipped to the inside of the frame,
  // then mirrored. For k = 0 it runs from x = 0 to 0.97, is 1.372 long and has its middle at
  // (0.485, 0.585).
  for (let k = -14; k <= 14; k++) {
    const atMiddle = INSIDE.bottom + k * DIAMOND * Math.SQRT2
    const [from, to] = [
      Math.max(-INSIDE.half, INSIDE.bottom - atMiddle),
      Math.min(INSIDE.half, INSIDE.top - atMiddle),
    ]
    // The range of k is wider than the frame, so boards that miss it come out with a negative
    // length. They are dropped here, together with slivers.
    if (to - from < 0.015) continue
    const x = (from + to) / 2
    for (const slope of SIDES)
      board(
        b,
        block((to - from) * Math.SQRT2, 0.016, 0.41)
          .rotateZ((slope * Math.PI) / 4)
          .translate(slope * x, atMiddle + x, 0),
      )
  }
}

/** The lowest corners of the diamonds that lie wholly inside the frame. */
function cells(): number[][] {
  // Half a diagonal, 0.2425. Stepping a and c moves along the two slopes, so the points are just
  // the crossings of the lattice. After the filter eighteen cells remain, in rows of three and two
  // by turns.
  const half = DIAMOND / Math.SQRT2
  return times(21, a => times(21, c => [(a - c) * half, INSIDE.bottom + (a + c - 16) * half]))
    .flat()
    .filter(([x, y]) => y >= INSIDE.bottom && y + 2 * half <= INSIDE.top && Math.abs(x) + half <= INSIDE.half)
}

function bottles(b: CellarBuilder, plundered: boolean): Burst | undefined {
  const { R } = b
  let burst: Burst | undefined
  for (const [cellX, cellY] of cells()) {
    // Sixteen places make a full cell. The colours are drawn even for an empty cell.
    const count = Math.round(16 * filling(R(), plundered))
    const [glass, capsule] = [pick(R, BOTTLE_GLASS), pick(R, CAPSULE_COLORS)]
    for (const slot of SLOTS.slice(0, count)) {
      // 0.0455 is the bottle's radius plus half a board, and 0.075 is one bottle's width. Place
      // [1, 0] lies 0.085 up the right board's axis and 0.032 up the left one's: 0.053 right of
      // the corner and 0.117 above it.
      const [right, left] = slot.map(n => (0.0455 + 0.075 * n) / Math.SQRT2)
      const [x, y] = [cellX + right - left, cellY + right + left]
      // The first bottle of the bottom cell on the right is noted instead of built, and its
      // neighbours stay. Comparing heights exactly works because the bottom row adds zero times
      // half to INSIDE.bottom.
      if (plundered && !burst && cellY === INSIDE.bottom && cellX > 0.3) burst = [cellX, x, y]
      else
        addBottle(
          b,
          racked(x, y, 0.18 + 0.02 * (R() - 0.5)),
          R() < 0.85 ? glass : pick(R, BOTTLE_GLASS),
          capsule,
          0.2 + 0.4 * R(),
        )
    }
  }
  return burst
}

/**
 * One draw decides both whether a cell is filled and how far. Plundered, four in ten are empty and
 * the rest hold 5 to 9 bottles. Otherwise 18 per cent are empty, 15 per cent full, and the rest
 * hold 4 to 9.
 */
function filling(r: number, plundered: boolean): number {
  if (plundered) return r < 0.4 ? 0 : 0.15 + 0.4 * r
  if (r < 0.18) return 0
  return r < 0.33 ? 1 : 0.1 + 0.45 * r
}

/**
 * A quarter turn back about x sends the profile's height to -z, so the neck points to the front
 * and the base to the rear.
 */
function racked(x: number, y: number, z: number): Matrix4 {
  return new Matrix4().makeRotationX(-QUARTER).setPosition(x, y, z)
}

/** Lying, with the height `middle` of its profile at `at`. */
function lying(at: Place, yaw: number, middle: number, tilt = QUARTER): Matrix4 {
  // Read from the last factor: the profile is first lowered by middle, then tipped over, turned
  // and placed. The lowering must come first for that height to land on the given place.
  const matrix = new Matrix4()
    .makeRotationY(yaw)
    .multiply(new Matrix4().makeRotationX(tilt))
    .setPosition(vec(at))
  return matrix.multiply(new Matrix4().makeTranslation(0, -middle, 0))
}

function dusty(
  b: CellarBuilder,
  geo: BufferGeometry,
  mat: Material,
  tone: Tone,
  dust: number,
  dark = 0.8,
): void {
  // The tint works on what b.add returns, so the piece has to be added before it can be coloured.
  dustTint(b.add(geo, mat, { dark }), tone, dust)
}

/** In the rack nobody sees its base, so it has none. */
function addBottle(
  b: CellarBuilder,
  place: Matrix4,
  glass: Tone,
  capsule: Tone,
  dust: number,
  base = false,
): void {
  dusty(b, furnitureLathe(BOTTLE_PROFILE, 6).applyMatrix4(place), M.bottle(), glass, dust)
  // The disc closes the profile at its foot, 0.03, with the same six sides as the glass.
  if (base)
    dusty(
      b,
      disc(RADIUS, 6, [0, 0.03, 0], DOWN).rotateY(QUARTER).applyMatrix4(place),
      M.bottle(),
      glass,
      dust,
    )
  dusty(b, furnitureLathe(CAPSULE_PROFILE, 6).applyMatrix4(place), M.capsule(), capsule, 0.8 * dust, 0.85)
}

function cobwebs(b: CellarBuilder): void {
  const { half, top, bottom } = INSIDE
  // Three of the four corners get a web; the lower right one has none.
  for (const [x, y] of [
    [-half, top],
    [half, top],
    [-half, bottom],
  ]) {
    // A right-angled triangle with its corner in the frame's and two sides of 0.28 pointing
    // inwards: from x = -0.97 the second point is at -0.69. It hangs 0.01 behind the front edge.
    const corners = [
      x,
      y,
      -0.215,
      x - 0.28 * Math.sign(x),
      y,
      -0.215,
      x,
      y + (y === top ? -0.28 : 0.28),
      -0.215,
    ]
    b.add(indexedGeometry(corners, null, { uv: [0, 1, 1, 1, 0, 0] }), M.web())
  }
}

function addWineSpill(b: CellarBuilder, [x, bottleX, bottleY]: Burst): void {
  const [green] = BOTTLE_GLASS
  // The stump keeps the place of the bottle that was left out. Its foot at 0.03 comes to z = 0.18
  // - 0.03 = 0.15, which is where the disc closes it.
  dusty(
    b,
    jaggedStump(b, 0.03, 0.12, 0.06).applyMatrix4(racked(bottleX, bottleY, 0.18)),
    M.shard(),
    green,
    0.5,
  )
  dusty(b, disc(RADIUS, 8, [bottleX, bottleY, 0.15]), M.bottle(), green, 0)
  // Wine gathers at the cell's lowest corner, so this goes by the cell's x and not by the
  // bottle's.
  wineOnRack(b, x)
  // This bottle lies on the floor before the rack, where its underside shows, hence the base.
  addBottle(b, lying([-0.45, RADIUS, -0.55], 0.9, 0.15), BOTTLE_GLASS[2], CAPSULE_COLORS[0], 0.35, true)
  brokenGlass(b, x)
  wineOnFloor(b, x - 0.05)
}

function jaggedStump(b: CellarBuilder, foot: number, top: number, teeth: number): BufferGeometry {
  return displaceVertices(
    furnitureLathe([
      [RADIUS, foot],
      [RADIUS, top],
    ]),
    p => {
      // Vertices on the upper rim drop by a random share of teeth, and the foot stays round. The
      // small margin catches rim heights that rounding has shifted.
      if (p.y > top - 0.001) p.y -= teeth * b.R()
    },
  )
}

function wine(b: CellarBuilder, ...geometries: BufferGeometry[]): void {
  for (const geo of geometries) b.addLiquid(geo, M.wine(), k => [0.028 * k, 0.0015 * k, 0.004 * k])
}

function wineOnRack(b: CellarBuilder, x: number): void {
  const { bottom, front } = INSIDE
  const down = ([dx, y]: number[]): Place => [x + dx, y, front - 0.0005]
  // Lies 0.0005 above the bottom board, with its stain at 0.0002 beneath it, so that the three
  // surfaces don't flicker.
  wine(b, stainDisc(x, -0.02, 0.026, 0.19, 4210, { y: bottom + 0.0005, lobes: 0.15, c1: 1.3 }))
  // biome-ignore format: a path
  const run: Place[] = [
    [x, bottom, -0.19], [x, bottom, front + 0.004],
    ...[[0.002, 0.096], [0.003, 0.08], [0.001, 0.05], [-0.002, 0.025], [-0.001, 0.004]].map(down),
  ]
  // One normal for each of the seven points: two on the board, a slanting one at the edge and four
  // down the front. The thin run of three points takes the last three, so shortening this list
  // breaks both.
  const normals = [UP, UP, vec([0, 1, -1]).normalize(), ...times(4, () => FRONT)]
  wine(
    b,
    ...ribbonStrip(
      run,
      normals,
      u => 0.03 - 0.012 * u,
      u => 0.003 * (1 - 0.4 * u),
    ),
  )
  // biome-ignore format: a path
  const thin = [[0.03, 0.097], [0.032, 0.07], [0.031, 0.05]].map(down)
  wine(
    b,
    ...ribbonStrip(
      thin,
      normals.slice(4),
      () => 0.012,
      () => 0.002,
      { bead: 0.006 },
    ),
  )
  b.add(
    dropPoints(
      [
        [x + 0.031, 0.04, front - 0.006, 0.04],
        [x - 0.012, 0.096, front - 0.006, 0.096],
      ],
      11,
    ),
    M.wineDrop(),
    RAW,
  )
  b.add(fadedStain(x, -0.05, 0.08, 0.2, 4213, [0.4, 0.2, 0.22], 0.5, { y: bottom + 0.0002 }), M.stain())
}

function brokenGlass(b: CellarBuilder, x: number): void {
  const { R } = b
  const [green] = BOTTLE_GLASS
  // Half the stump's length of 0.14 is the height that lands on the given place, so it lies
  // centred there, at its own radius above the floor.
  const base = lying([x - 0.12, RADIUS, -0.5], -0.5, 0.07)
  dusty(b, jaggedStump(b, 0, 0.14, 0.07).applyMatrix4(base), M.shard(), green, 0.3)
  dusty(b, disc(RADIUS, 8, [0, 0, 0], DOWN).applyMatrix4(base), M.bottle(), green, 0.3)
  const neck = lying([x + 0.18, 0.028, -0.62], 1.9, 0.23, QUARTER - 0.1)
  dusty(
    b,
    furnitureLathe([[0.03, 0.17], ...BOTTLE_PROFILE.slice(1), [0.0148, 0.26]], 8).applyMatrix4(neck),
    M.shard(),
    green,
    0.3,
  )
  dusty(b, furnitureLathe(CAPSULE_PROFILE, 8).applyMatrix4(neck), M.capsule(), CAPSULE_COLORS[0], 0.2)
  for (let k = 0; k < 18; k++) {
    // Squaring the draw favours small splinters: 0.5 gives a size of 0.012, while the largest
    // comes near 0.031.
    const [angle, d, size, turn] = [TAU * R(), 0.05 + 0.45 * R(), 0.006 + 0.025 * R() * R(), TAU * R()]
    const [cx, cz] = [x - 0.12 + d * Math.cos(angle), -0.5 + 0.8 * d * Math.sin(angle)]
    const corner = (at: number, share: number, y: number) => [
      cx + share * size * Math.cos(turn + at),
      y,
      cz + share * size * Math.sin(turn + at),
    ]
    // The corners stand at unequal heights, so the splinters lie tilted. The lowest is at 0.0065,
    // above the pool's thickness of 0.0045.
    const corners = [corner(0, 1, 0.007 + 0.004 * R()), corner(2.2, 0.7, 0.0065), corner(4.1, 0.9, 0.0075)]
    dusty(b, indexedGeometry(corners.flat(), null), M.shard(), [0.05, 0.08, 0.06], 0, 0.9)
  }
}

function wineOnFloor(b: CellarBuilder, x: number): void {
  const { R } = b
  // biome-ignore format: a table
  const tongues = [[-QUARTER - 0.3, 0.55, 0.38], [-QUARTER + 0.7, 0.3, 0.3], [QUARTER, 0.55, 0.45], [Math.PI - 0.35, 0.35, 0.4]] as const
  wine(b, stainDisc(x, -0.43, 0.3, 0.2, 4211, { h: 0.0045, lobes: 0.22, n: 64, c0: 0.55, c1: 1.5, tongues }))
  for (let k = 0; k < 11; k++) {
    // Splashes begin about 0.4 away in x and 0.25 in z, beyond the pool's basic size of 0.3 by
    // 0.2.
    const [angle, d] = [TAU * R(), 0.42 + 0.3 * R()]
    const [px, pz] = [x + 0.95 * d * Math.cos(angle), -0.47 + 0.6 * d * Math.sin(angle)]
    wine(
      b,
      stainDisc(px, pz, 0.007 + 0.018 * R(), 0.007 + 0.018 * R(), 4220 + k, {
        h: 0.0025,
        n: 12,
        lobes: 0.2,
        c0: 0.7,
        c1: 1.4,
      }),
    )
  }
  b.add(
    fadedStain(x, -0.47, 0.5, 0.36, 4231, [0.42, 0.2, 0.22], 0.6, {
      tongues: [[-QUARTER - 0.35, 0.8, 0.22]],
    }),
    M.stain(),
  )
}
