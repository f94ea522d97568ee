// The basin of sap: eight stone sides, full to the brim, spilling through three notches while roots drink from it.

import { type BufferGeometry, type Group, Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { beamBetween } from '../meubles/kit'
import { ball, block, hoop, QUARTER, SIDES, times, vec } from '../meubles/solides'
import { type Drop, dropPoints, fadedStain, ribbonStrip, ringedSurface, stainDisc } from './flaques'
import { boxProjectUv, type CellarBuilder, cellarBuilder, finishCellarPiece, RAW } from './kit'
import { CELLAR_MATERIALS as M, SAP_MATERIALS as SAP, sapColor } from './matieres'
import { livingTube } from './tube-vivant'

const EIGHTH = TAU / 8
/**
 * The radius runs to the middle of a side, at half the wall's thickness, so the faces lie at 1.425
 * and 1.775. An octagon's side there is 3.2 × tan 22.5° = 1.326, and the extra 0.05 makes
 * neighbours overlap at the corners.
 */
const WALL = { radius: 1.6, length: 3.2 * Math.tan(EIGHTH / 2) + 0.05, height: 0.6, thickness: 0.35 }
/**
 * The number of trickles must be odd, here and in SMALL: only then does one have rank 0 and run
 * down to the pool at poolAt.
 */
const LARGE = {
  width: 0.3,
  trickles: 3,
  thin: 1,
  poolAt: 2.15,
  pool: [0.45, 0.32],
  tongue: 0.9,
  stain: [0.65, 0.48],
} as const
const SMALL = {
  width: 0.16,
  trickles: 1,
  thin: 0.7,
  poolAt: 2.05,
  pool: [0.22, 0.16],
  tongue: 0.5,
  stain: [0.32, 0.25],
} as const

type Spout = typeof LARGE | typeof SMALL
// biome-ignore format: a table
const SPOUTS = new Map<number, Spout>([[5, LARGE], [7, LARGE], [2, SMALL]])

/**
 * The heights make the overflow believable: the sap stands at 0.672, above the notches at 0.655
 * and below the coping at 0.68. Later pieces draw from b.R in turn, so reordering the calls
 * changes trickles, stray pools and roots.
 */
export function buildSapBasin(): Group {
  const b = cellarBuilder(4500, 1.2)
  masonry(b)
  b.add(octagon(0.42, 3, 32), SAP.deep(), { y1: 1 })
  b.add(octagon(0.672, 14, 64), SAP.surface(), RAW)
  // Besides building the spouts, this collects their hanging drops, so that all of them go into
  // one set of points.
  const drops = [...SPOUTS].flatMap(([side, spout]) => {
    overflow(b, side, spout)
    trickles(b, side, spout)
    const hanging = hangingDrops(b, side, spout)
    floorPool(b, side, spout)
    return hanging
  })
  b.add(dropPoints(drops, 7), SAP.drop(), RAW)
  for (let j = 0; j < 3; j++) strayPool(b, j)
  for (let j = 0; j < 3; j++) drinkingRoot(b, j)
  return finishCellarPiece(b, 'bassin de sève', {
    box: [3.6, 3.6],
    light: { y: 0.8, color: '#ff3020', power: 2.4, kind: 'cœur', prio: 4 },
  })
}

/** Side 0 faces +x, side 2 +z. */
function onSide(side: number, radial: number, y: number, lateral = 0): Vector3 {
  // The radial part goes outwards and the lateral part along the side. For side 2, cos is 0 and
  // sin is 1, which gives (-lateral, y, radial).
  const [cos, sin] = [Math.cos(side * EIGHTH), Math.sin(side * EIGHTH)]
  return new Vector3(cos * radial - sin * lateral, y, sin * radial + cos * lateral)
}

function masonry(b: CellarBuilder): void {
  const stone = (side: number, length: number, h: number, d: number, y: number, lateral = 0, y1 = 1.2) => {
    const { x, z } = onSide(side, WALL.radius, y, lateral)
    // Turns the stone's length along its side: a quarter turn for side 0, so that it runs along z,
    // and none for side 2, where it already runs along x.
    b.box(length, h, d, x, y, z, M.stone(), { ry: QUARTER - side * EIGHTH, y1 })
  }
  const coping = WALL.length + 0.1
  for (let side = 0; side < 8; side++) {
    stone(side, WALL.length, WALL.height, WALL.thickness, 0, 0, 0.7)
    if (SPOUTS.has(side)) {
      // Each half is 0.558 long with its middle 0.459 from the centre, so it ends 0.18 short of
      // it. The gap of 0.36 takes the lower stone that forms the notch.
      for (const s of SIDES) stone(side, coping / 2 - 0.18, 0.08, 0.45, WALL.height, s * (coping / 4 + 0.09))
      stone(side, 0.36, 0.055, 0.45, WALL.height)
    } else stone(side, coping, 0.08, 0.45, WALL.height)
    // The ring stands at 1.79, just proud of the outer face at 1.775.
    b.add(hoop(0.08, 0.015, 4, 10, onSide(side, 1.79, 0.35), onSide(side, 1, 0)), M.iron())
  }
  // Three steps, each 0.17 lower and 0.3 further out. The highest starts at z = -1.775, flush with
  // the wall of side 6, which has no spout.
  for (const [k, h] of [0.51, 0.34, 0.17].entries())
    b.add(boxProjectUv(block(1.2, h, 0.3, [0, h / 2, -1.925 - 0.3 * k])), M.stone(), { y1: 0.7 })
}

function octagon(y: number, rings: number, points: number): BufferGeometry {
  const point = (share: number, angle: number) => {
    // Dividing by the cosine of the angle to the nearest side's middle turns a circle into an
    // octagon: 1.41 at a side's middle, 1.526 at a corner. The number of points must be a multiple
    // of 16 for one to fall on every corner; otherwise the corners are cut off.
    const r = (1.41 * share) / Math.cos(angle - Math.round(angle / EIGHTH) * EIGHTH)
    return new Vector3(r * Math.cos(angle), y, r * Math.sin(angle))
  }
  // The centre is passed separately, so the rings start at share 1 / rings instead of 0.
  return ringedSurface(
    new Vector3(0, y, 0),
    times(rings, m => times(points, i => point((m + 1) / rings, (TAU * i) / points))),
  )
}

/**
 * Shade multiplies the grey carried by the geometry before it is turned into a colour, so one
 * material serves brighter beads and duller pools.
 */
function sap(b: CellarBuilder, geo: BufferGeometry, shade = 1): void {
  b.addLiquid(geo, SAP.run(), grey => sapColor(shade * grey))
}

/** A film on the lip, a bead along its edge, and the sheet that hangs from it. */
function overflow(b: CellarBuilder, side: number, { width }: Spout): void {
  const { x, z } = onSide(side, WALL.radius, 0)
  sap(
    b,
    stainDisc(x, z, 0.25, 0.55 * width, 4515 + side, {
      y: 0.655,
      h: 0.013,
      rot: side * EIGHTH,
      lobes: 0.15,
      tongues: [[0, 0.12, 0.5]],
      c0: 0.7,
      c1: 1.2,
      n: 32,
    }),
  )
  // The coping's outer face is at 1.6 + 0.225 = 1.825, so the bead sits on its edge. The two balls
  // round off the ends of the beam between them.
  const [from, to] = SIDES.map(s => onSide(side, 1.826, 0.648, s * 0.38 * width))
  for (const bead of [beamBetween(from, to, 0.011, 0.011, 8), ball(0.011, from), ball(0.011, to)])
    sap(b, bead, 1.1)
  const sheet = [onSide(side, 1.829, 0.648), onSide(side, 1.829, 0.625, 0.01), onSide(side, 1.829, 0.603)]
  const normals = sheet.map(() => onSide(side, 1, 0))
  // Just the first piece that ribbonStrip returns is used here, whereas the trickles add all of
  // them.
  sap(
    b,
    ribbonStrip(
      sheet,
      normals,
      u => 0.7 * width * (1 - 0.2 * u),
      () => 0.006,
      { across: 6 },
    )[0],
  )
}

/** Only the middle one reaches the floor. */
function trickles(b: CellarBuilder, side: number, { trickles: count, thin }: Spout): void {
  for (let j = 0; j < count; j++) {
    // Three trickles get ranks -1, 0 and 1, and a single one gets 0. Rank 0 ends at the floor and
    // the others stop between 0.15 and 0.4 above it, so they alone draw a second random number.
    const rank = j - (count - 1) / 2
    const offset = 0.09 * rank + 0.03 * (b.R() - 0.5)
    const end = rank ? 0.15 + 0.25 * b.R() : 0
    // At 1.777 the points run 0.002 outside the wall's face, under the overhang of the coping.
    // Closer in, the stone would swallow them.
    const points = times(11, i =>
      onSide(side, 1.777, 0.6 - (i / 10) * (0.6 - end), offset + 0.01 * Math.sin(0.6 * i + j)),
    )
    const width = (u: number) => (0.05 + 0.02 * Math.sin(11 * u + j)) * thin * (1 - 0.35 * u)
    const normals = points.map(() => onSide(side, 1, 0))
    // A trickle that stops on the wall ends in a bead. One that reaches the floor runs into the
    // pool and needs none.
    for (const geo of ribbonStrip(points, normals, width, u => 0.006 + 0.004 * u, { bead: end ? 0.016 : 0 }))
      sap(b, geo)
  }
}

function hangingDrops(b: CellarBuilder, side: number, { trickles: count }: Spout): Drop[] {
  return times(count, j => {
    const { x, z } = onSide(side, 1.83, 0, 0.08 * (j - (count - 1) / 2))
    // Stretched to 2.2 times its height, the ball reaches from about 0.556 to 0.608 and so
    // overlaps the lower end of the sheet at 0.603.
    sap(b, ball(0.012, [x, 0.582, z], 6, 5, [1, 2.2, 1]))
    return [x, 0.57, z, 0.57]
  })
}

function floorPool(b: CellarBuilder, side: number, { poolAt, pool, tongue, stain }: Spout): void {
  const { x, z } = onSide(side, poolAt, 0)
  const rot = side * EIGHTH
  // biome-ignore format: a table
  const tongues = [[0, tongue, 0.22], [0.9, 0.4, 0.2], [-0.8, 0.45, 0.2]] as const
  sap(
    b,
    stainDisc(x, z, pool[0], pool[1], 4520 + side, {
      h: 0.007,
      rot,
      lobes: 0.35,
      tongues,
      c0: 0.55,
      c1: 1.3,
      n: 48,
    }),
  )
  // The stain is wider than the pool, 0.65 against 0.45 for a large spout, and leaves a dark rim
  // around the liquid.
  b.add(fadedStain(x, z, stain[0], stain[1], 4530 + side, [0.3, 0.12, 0.1], 0.6, { rot }), M.stain())
}

function strayPool(b: CellarBuilder, j: number): void {
  // Angles 2.1 apart are roughly a third of a turn, which spreads the three pools around the
  // basin, clear of its walls.
  const [x, z] = [2.3 * Math.cos(0.6 + 2.1 * j), 2.3 * Math.sin(0.6 + 2.1 * j)]
  sap(
    b,
    stainDisc(x, z, 0.12 + 0.1 * b.R(), 0.1 + 0.08 * b.R(), 4540 + j, { h: 0.002, c0: 0.5, c1: 0.9 }),
    0.6,
  )
  b.add(fadedStain(x, z, 0.3, 0.25, 4545 + j, [0.35, 0.15, 0.12]), M.stain())
}

/** Across the floor, up the wall towards −x, and over the coping into the sap. */
function drinkingRoot(b: CellarBuilder, j: number): void {
  // The three roots start near z = -0.45, 0 and 0.45, each off by at most 0.075, and cross side 4,
  // which has no spout.
  const [z0, r, phase] = [0.45 * (j - 1) + 0.15 * (b.R() - 0.5), 0.026 + 0.022 * b.R(), TAU * b.R()]
  const wander = (x: number) => z0 + 0.1 * Math.sin(2.3 * x + phase)
  const points: Vector3[] = []
  for (let x = -3.7 + 0.35 * j; x < -2.05; x += 0.22)
    points.push(new Vector3(x, 0.82 * r, wander(x) + 0.03 * Math.sin(5 * x + j)))
  // The climb takes its z from the same wandering line as the floor part, so the two join without
  // a kink sideways.
  const c = wander(-1.9)
  // biome-ignore format: a path
  const climb = [
    [-1.775 - 1.1 * r, 0.06, c], [-1.775 - r, 0.3, c + 0.04 * Math.sin(phase)], [-1.775 - r, 0.52, c - 0.03],
    [-1.825 - r, 0.62, c], [-1.8, 0.68 + 0.85 * r, 0.98 * c], [-1.58, 0.68 + 0.8 * r, 0.95 * c],
    [-1.4, 0.665, 0.92 * c], [-1.3, 0.56, 0.9 * c], [-1.22, 0.46, 0.88 * c],
  ] as const
  // The path keeps the root's radius off the wall and rests it on the coping at 0.68. Its last
  // points sink below the sap's surface, which hides the end of the tube.
  livingTube(b, M.floorRoots(), [...points, ...climb.map(vec)], {
    r0: r,
    r1: 0.45 * r,
    sides: 6,
    k: 40 + 7 * j,
    flat: 0.85,
    c0: 0.05,
    c1: 0.5,
    nod: 0.18,
  })
}
