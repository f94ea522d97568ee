// Crates: one alone, a stack of three, and one of corn whiskey that somebody has broken into.

import { BoxGeometry, type Group, type Matrix4, PlaneGeometry } from 'three'
import { TAU } from '../../../shared/maths'
import { fbm } from '../../../world/textures/tex'
import { displaceVertices } from '../../final'
import {
  AMBER_GLASS,
  bricParts,
  type Collector,
  finishBricModel,
  GREEN_GLASS,
  jitter,
  BRIC_MATERIALS as M,
  ON_GROUND,
  placeMatrix,
  putBottle,
  QUARTER,
  randomPlank,
  type SubAssembly,
  subAssembly,
  vec,
} from '../kit'
import { addCrate, brokenBoardGeometry, type CrateOptions } from './caisse-clouee'

// biome-ignore format: a table
const CRATES = {
  alone: { w: 0.6, d: 0.5, H: 0.56, brace: true,
    labels: [['ELK HOLLOW', 0.12, 'left', 0, 0.62], ['No 14', 0.12, 'right', 0, 0.55], ['THIS SIDE UP', 0.1, 'top']] },
  left: { w: 0.64, d: 0.52, H: 0.54, x: -0.33, ry: 0.04,
    labels: [['FRAGILE', 0.15, 'front', 0, 0.62], ['HANDLE WITH CARE', 0.1, 'front', 0, 0.3], ['THIS SIDE UP', 0.1, 'left', 0, 0.55]] },
  right: { w: 0.6, d: 0.5, H: 0.54, x: 0.34, z: 0.03, ry: -0.06, brace: true,
    labels: [['NAILS 50 LBS', 0.11, 'right', 0, 0.62], ['LOT 1891', 0.1, 'top']] },
  upper: { w: 0.52, d: 0.42, H: 0.4, ry: 0.22, rails: false, handles: true,
    labels: [['SALT PORK', 0.13, 'front', 0, 0.55], ['KEEP DRY', 0.1, 'top']] },
  smashed: { w: 0.66, d: 0.5, H: 0.5, ry: 0.2, lid: false, rails: false, broken: 1,
    labels: [['XXX', 0.17, 'front', 0, 0.86], ['CORN WHISKEY', 0.09, 'front', 0, 0.14], ['ELK HOLLOW DIST. CO.', 0.08, 'right'], ['FRAGILE', 0.1, 'left']] },
} satisfies Record<string, CrateOptions>
// biome-ignore format: a path
const CROWBAR = [[-0.32, 0.012, -0.05], [0.22, 0.012, 0.04], [0.26, 0.016, 0.045], [0.29, 0.032, 0.04], [0.295, 0.055, 0.03]]
/**
 * The inside of the smashed crate, 0.66 and 0.5 less two boards of 0.018, with 0.003 spare on each
 * side. A new size in the table needs new values here.
 */
const [BED_WIDTH, BED_DEPTH] = [0.618, 0.458]
/**
 * In radians, measured from the ground, about 69 degrees.
 */
const LID_LEAN = 1.2

/**
 * Variant 2 is the smashed crate, 0 the single one, and other values give the stack. The variant
 * is part of the seed, so the same number builds the same model again.
 */
export function buildCrate(variant: number): Group {
  const parts = bricParts(3200 + variant)
  if (variant === 2) return buildSmashedCrate(parts)
  if (variant === 0) {
    addCrate(parts, CRATES.alone)
    return finishBricModel(parts, 'caisse', { r: 0.36 })
  }
  // Left and right share H = 0.54, so their tops are level at 0.56 and the upper crate can
  // straddle both. The left one has to be added first, since it gives the height.
  const y = addCrate(parts, CRATES.left)
  addCrate(parts, CRATES.right)
  addCrate(parts, { ...CRATES.upper, y })
  return finishBricModel(parts, 'pile de caisses', { box: [1.4, 0.75] })
}

function buildSmashedCrate(parts: Collector): Group {
  addCrate(parts, CRATES.smashed)
  addStraw(subAssembly(parts))
  addBottles(parts)
  addLeaningLid(subAssembly(parts))
  // Splinters take at most 0.07 from each end, so at least 0.16 of the board stays whole. It lies
  // flat with its middle at half its thickness.
  const board = brokenBoardGeometry(0.3, 0.14, 0.018, parts.R, true, true)
  parts.add(board.applyMatrix4(withCrate(-QUARTER, 0.5, 0, -0.25, 0.009, -0.55)), M.boards(), { dark: 0.7 })
  // The crowbar's path is drawn on the ground and then moved before the crate. Its lowest points
  // are at 0.012, just above the tube's radius of 0.011, so it does not sink in.
  const dropped = placeMatrix(0, 2.2, 0, -0.05, 0, -0.62)
  parts.tube(
    CROWBAR.map(point => vec(point).applyMatrix4(dropped)),
    0.011,
    6,
    M.iron(),
    { y1: 0.3 },
  )
  return finishBricModel(parts, 'caisse éventrée', { r: 0.42 })
}

/** A place in the smashed crate's own frame. */
function withCrate(...place: Parameters<typeof placeMatrix>): Matrix4 {
  // The place is applied first and the crate's turn after it. The table gives this crate no x, y
  // or z, so the turn is enough; a crate moved there would leave its straw, bottles and lid
  // behind.
  return placeMatrix(0, CRATES.smashed.ry, 0).multiply(placeMatrix(...place))
}

function addStraw(straw: SubAssembly): void {
  const { R } = straw
  // The noise has its own fixed seed, so the bed's bumps do not depend on how many numbers were
  // drawn before.
  const noise = fbm(3211, 3, 2)
  const bed = displaceVertices(
    new BoxGeometry(BED_WIDTH, 0.1, BED_DEPTH, 7, 2, 5).translate(0, 0.118, 0),
    v => {
      // The bed runs from 0.068, the top of the floor, to 0.168, so the test picks its top layer
      // of points. The front row, at z = -0.229, is lifted by 0.05 instead of 0.01, which heaps
      // the straw against the broken wall.
      if (v.y > 0.158) v.y += (noise(v.x + 0.5, v.z + 0.5) - 0.5) * 0.06 + (v.z < -0.219 ? 0.05 : 0.01)
    },
  )
  straw.add(bed, M.straw(), { uv: [2, 1.4] })
  const blade = (x: number, y: number, z: number, yaw: number, pitch: number, length: number) => {
    // The strip is shifted to start at 0, so that a blade turns about its root, the point given,
    // and not about its middle.
    const strip = new PlaneGeometry(length, 0.0045)
      .translate(length / 2, 0, 0)
      .applyMatrix4(placeMatrix(Math.PI * R(), yaw, pitch, x, y, z))
    straw.add(strip, M.straw(), {
      dark: 0.8,
      two: true,
      tint: [0.75 + 0.3 * R(), 0.7 + 0.3 * R(), 0.6 + 0.3 * R()],
    })
  }
  // These root around the bed's top. Their pitch runs from -0.27 to 0.63, so most of them rise.
  for (let k = 0; k < 70; k++)
    blade(
      jitter(R, BED_WIDTH),
      0.168 + jitter(R, 0.03),
      jitter(R, BED_DEPTH),
      TAU * R(),
      (R() - 0.3) * 0.9,
      0.06 + 0.1 * R(),
    )
  // through the hole, and on the ground before it
  for (let k = 0; k < 26; k++)
    blade(
      jitter(R, 0.3),
      0.2 + 0.12 * R(),
      -0.22,
      QUARTER + jitter(R, 1.4),
      -0.2 - 1.1 * R(),
      0.07 + 0.12 * R(),
    )
  // Tufts lie at z from -0.31 to -0.61, before the front wall at -0.25. A tuft has 10 to 23 blades
  // that share a direction, with some scatter, so it looks swept together.
  for (let tuft = 0; tuft < 6; tuft++) {
    const [x, z, count, yaw] = [jitter(R, 0.6), -0.31 - 0.3 * R(), 10 + Math.floor(14 * R()), TAU * R()]
    for (let k = 0; k < count; k++)
      blade(
        x + jitter(R, 0.1),
        0.002 + 0.012 * R(),
        z + jitter(R, 0.1),
        yaw + jitter(R, 1.2),
        jitter(R, 0.12),
        0.05 + 0.11 * R(),
      )
  }
  straw.put(withCrate(0, 0, 0))
}

function addBottles(parts: Collector): void {
  const { R } = parts
  // Places number a grid of three by two: the remainder picks the column, and those below 3 stand
  // in front. Place 4 gives x = 0, z = 0.11 and amber glass. With 2 and 3 left out, two spots are
  // empty. The foot height of 0.068 is the top of the floor.
  for (const place of [0, 1, 4, 5]) {
    const [rx, rz, ry] = [jitter(R, 0.12), jitter(R, 0.12), 3 * R()]
    putBottle(
      parts,
      place % 2 ? GREEN_GLASS : AMBER_GLASS,
      withCrate(rx, ry, rz, 0.2 * ((place % 3) - 1), 0.068, place < 3 ? -0.11 : 0.11),
    )
  }
  // The inner matrix acts first and slides the bottle 0.14 down its own axis, so the quarter turn
  // lays it down about a point in its body and not about its foot.
  putBottle(
    parts,
    AMBER_GLASS,
    withCrate(0, 0.3, QUARTER, 0.08, 0.213, 0.02).multiply(placeMatrix(0, 0, 0, 0, -0.14, 0)),
  )
  // This one lies outside and is placed without the crate's turn.
  putBottle(parts, GREEN_GLASS, placeMatrix(0, 1.9, QUARTER - 0.04, 0.42, 0, -0.42), true)
}

/** Prised off, its nails still in it. */
function addLeaningLid(lid: SubAssembly): void {
  // The lid is built flat, with its foot at x = 0 and its length of 0.7 along x, and tipped up at
  // the end.
  const { R } = lid
  // Boards of 0.12 to 0.17 are laid until 0.22 is reached, and the last is cut at 0.27. Stopping
  // there means that no strip of 0.05 or less is made; the lid ends between 0.49 and 0.54 deep.
  for (let start = -0.27; start < 0.22; ) {
    const width = Math.min(0.12 + 0.05 * R(), 0.27 - start)
    const z = start + width / 2
    lid.add(
      randomPlank(R, 0.7, width - 0.005, 0.018)
        .rotateX(-QUARTER)
        .translate(0.35, 0, z),
      M.boards(),
    )
    // A nail is 0.05 long with its middle at -0.034, so it starts at the board's underside and
    // sticks out from there.
    for (const x of [0.03, 0.67])
      lid.cyl(0.0025, 0.0025, 0.05, 4, x, -0.034, z, M.nail(), { rz: jitter(R, 0.4) })
    start += width
  }
  for (const x of [0.1, 0.6])
    lid.add(
      randomPlank(R, 0.51, 0.06, 0.02).applyMatrix4(placeMatrix(-QUARTER, QUARTER, 0, x, 0.019, 0)),
      M.boards(),
    )
  // The foot stands 0.5 / tan(1.2), about 0.194, beyond x = 0.37, so at the crate's height of 0.5
  // the lid has come in to 0.37, just clear of battens and irons.
  lid.put(withCrate(0, 0, Math.PI - LID_LEAN, 0.37 + 0.5 / Math.tan(LID_LEAN)), ON_GROUND)
}
