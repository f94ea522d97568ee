// The cap, the tuque, the beret and the felt hat, each fitted over the head and the hair that are there.
import { Vector3 } from 'three'
import { angleDelta, DEGREES, smoothstep, TAU } from '../../shared/maths'
import type { BuildContext, BuildStep, HatPart, HatType, Rect } from '../types'
import {
  brimClears,
  brimObstacles,
  emitBand,
  emitBrim,
  emitFacet,
  emitFan,
  emitPompom,
  emitStalk,
  type HatColumn,
  type HatFrame,
  hatColumns,
  hatFrame,
  hatObstacles,
  inflateShell,
  inwardOf,
  outwardOf,
  rectCentre,
  rectPoint,
  ringAt,
  shiftRadial,
  splitRect,
  type Uv,
} from './hat-kit'

const { PI, abs, cos, exp, hypot, max, min, sin, tan } = Math

/** Puts on the hat that the sheet names; the helmet of a hazmat suit is no hat. */
export const buildHat: BuildStep = (builder, context, extras) => {
  // A type without a case here falls out of the switch, so neither geometry nor paint is added for
  // it.
  switch (context.spec.outfit.hat.type) {
    case 'cap':
      return buildCap(builder, context, extras)
    case 'tuque':
      return buildTuque(builder, context, extras)
    case 'beret':
      return buildBeret(builder, context, extras)
    case 'fedora':
      return buildFedora(builder, context, extras)
  }
}

/**
 * The clearance test and emitBrim both get this one value, so the brim that is tested and the brim
 * that is built can't drift apart.
 */
const BRIM = 0.005
/** How far inside the crown the lining ends. */
const LINING = 0.004

interface Fitting {
  /** The middle of the skull: every ring is seen from there. */
  c: Vector3
  frame: HatFrame
  /**
   * Kept in the order of the offsets passed to `measure`: the builders look up offsets, ring
   * points and texture turns by the same index j.
   */
  columns: HatColumn[]
  /** Height of the crown of the head above `c`. */
  crown: number
  /** Length of the head's axis, in metres. */
  length: number
}

/** Columns down the head at these offsets from an azimuth that the hat calls its front. */
function measure(context: BuildContext, type: HatType, front: number, offsets: number[]): Fitting {
  // Takes `c` once and hands it to both the columns and the frame, so that heights and radii share
  // one origin. The frame's second direction is a quarter turn past `front`, which means that
  // changing `front` turns the whole hat with it.
  const { head } = context.parts
  const c = head.center(0.6)
  const columns = hatColumns(head, c, type, front, offsets)
  return {
    c,
    columns,
    frame: hatFrame(c, head.axis, head.dir(front), head.dir(front + PI / 2)),
    crown: columns[0].column.dist(0),
    length: head.len,
  }
}

/**
 * The full turn is left out because it would repeat the first angle: evenly(12) gives 0, 30, 60
 * and so on up to 330 degrees, in radians.
 */
const evenly = (n: number) => Array.from({ length: n }, (_, i) => (TAU * i) / n)

/**
 * Works on a clone, since addScaledVector changes its receiver and the callers go on using the
 * point they passed.
 */
const raised = (p: Vector3, up: Vector3, by: number) => p.clone().addScaledVector(up, by)

/** Changes a point's distance from the hat's vertical axis, and its height, in the hat's frame. */
function reshape(frame: HatFrame, p: Vector3, scale: number, height: (y: number) => number): Vector3 {
  const { x, y, z } = frame.loc(p)
  return frame.glob(x * scale, height(y), z * scale)
}

/** Where a brim is sewn on: just inside the edge of the crown and over it. */
function seam(frame: HatFrame, p: Vector3): Vector3 {
  // Dividing by the radius turns the factor into a fixed distance: at a radius of 0.1 the scale is
  // 0.98, at 0.08 it is 0.975, and both move the point in by 2 mm. A point on the axis has radius
  // 0 and must not come here.
  const { x, z } = frame.loc(p)
  return reshape(frame, p, 1 - 0.002 / hypot(x, z), y => y + 0.0025)
}

/**
 * For parts of one flat colour: every vertex gets the middle of the rectangle, well away from its
 * neighbours in the atlas.
 */
const constant = (rect: Rect) => {
  const uv = rectCentre(rect)
  return (): Uv => uv
}

/** Once around a rectangle, from height `va` on the first ring to `vb` on the other. */
const around =
  (rect: Rect, n: number, va: number, vb: number) =>
  (i: number, side: 0 | 1): Uv =>
    rectPoint(rect, i / n, side ? vb : va)

// --------------------------------------------------------------------------------------------------- cap

const CAP_COLUMNS = [0, 30, 60, 90, 120, 160, 180, 200, 240, 270, 300, 330].map(a => a * DEGREES)
/**
 * Index of the 180 degree entry in CAP_COLUMNS. A column inserted before it shifts this number and
 * those in CAP_OPENING as well.
 */
const BACK = 6
/** Share of the way down to the hat line, lift, and more lift over the forehead, in metres. */
const CAP_RINGS = [
  { share: 1, lift: 0.002, front: 0 },
  { share: 0.72, lift: 0.004, front: 0.004 },
  { share: 0.44, lift: 0.007, front: 0.008 },
  { share: 0.18, lift: 0.009, front: 0.004 },
]
/** The gap above the strap reaches higher in its middle. */
const GAP_SHARE = 0.58
/** From these columns to the next the cap is open behind, below ring 1. */
const CAP_OPENING = new Set([5, 6])
/**
 * Length in metres of the strap's facets, measured from ring 0 towards ring 1.
 */
const STRAP = 0.012
/**
 * The visor code takes entries 0, 3 and 6 as first end, middle and last end and divides by 75
 * degrees, so the list must stay symmetric, with seven entries and 75 at its ends.
 */
const VISOR_COLUMNS = [-75, -60, -30, 0, 30, 60, 75].map(a => a * DEGREES)

/**
 * Fits four rings and a button to the head, pushes them clear of the hair, then derives crown,
 * lining, strap and visor from those same points. A cap worn backwards is the same cap measured
 * from azimuth PI, so its opening comes to lie over the forehead.
 */
export const buildCap: BuildStep = (builder, context, extras) => {
  const { hat } = context.spec.outfit
  const backwards = hat.visor === 'back'
  const { c, frame, columns, crown, length } = measure(context, 'cap', backwards ? PI : 0, CAP_COLUMNS)
  const { up } = frame
  const rings = CAP_RINGS.map(({ share, lift, front }, k) =>
    columns.map(({ offset, column, P }, j) => {
      // 1 up to 60 degrees from the front and 0 from 90 degrees on. Ring 1 is therefore lifted
      // 0.004 + 0.004 = 0.008 at 30 degrees but 0.004 at the back.
      const toFront = 1 - smoothstep(PI / 3, PI / 2, abs(angleDelta(0, offset)))
      return column.at(P * (k === 1 && j === BACK ? GAP_SHARE : share), lift + front * toFront)
    }),
  )
  const button = raised(c, up, crown + 0.009)
  // The shell, the crown and the lower lining band share this test, so the hole goes through all
  // of them at the same facets.
  const open = (ring: number, column: number) => ring === 0 && CAP_OPENING.has(column)
  // Has to run before anything is emitted: the crown, the lining, the strap and the visor's seam
  // all read the ring points afterwards.
  inflateShell(c, rings, button, hatObstacles(builder, context, 'cap'), { skip: open })

  const rects = splitRect(context.atlas.regions.hat, {
    crown: [0, 0, 1, 0.55],
    top: [0, 0.55, 0.75, 0.75],
    under: [0, 0.75, 0.75, 1],
    button: [0.75, 0.55, 1, 0.66],
    strap: [0.75, 0.66, 1, 0.77],
    lining: [0.75, 0.77, 1, 0.88],
    edge: [0.75, 0.88, 1, 1],
  })
  // The index one past the last column stands for the full turn, so the closing facet ends at 1
  // and doesn't run back to 0.
  const turn = (i: number) => (CAP_COLUMNS[i] ?? TAU) / TAU
  // Whole indices give their own column; a half index gives the mean of its neighbours. u(3) is
  // 0.25, and u(11.5) is (330/360 + 1) / 2, about 0.958.
  const u = (i: number) => (turn(Math.floor(i)) + turn(Math.ceil(i))) / 2
  // Ring 0 lies at the bottom of the rectangle (1), ring 3 at 0.25 and the button at 0, so
  // neighbouring bands meet at the same height in the texture.
  const onCrown =
    (k: number) =>
    (i: number, side: 0 | 1): Uv =>
      rectPoint(rects.crown, u(i), 1 - (k + side) / 4)
  for (let k = 0; k < 3; k++) {
    const outward = outwardOf(c, rings[k], rings[k + 1])
    emitBand(builder, rings[k], rings[k + 1], onCrown(k), outward, j => open(k, j))
  }
  emitFan(builder, rings[3], button, onCrown(3), j => rings[3][j].clone().sub(c))

  // A positive shift goes towards `c`, a negative one away from it. The lining starts on ring 0
  // itself, which closes the rim, and ends on ring 2; its upper band isn't skipped at the opening.
  const inside = rings[1].map(shiftRadial(c, LINING))
  const higher = rings[2].map(shiftRadial(c, LINING))
  emitBand(builder, rings[0], inside, constant(rects.lining), inwardOf(c, rings[0], inside), j => open(0, j))
  emitBand(builder, inside, higher, constant(rects.lining), inwardOf(c, inside, higher))

  const strap = constant(rects.strap)()
  // One millimetre outside the crown's edge, so that the strap doesn't share a surface with it.
  const outside = shiftRadial(c, -0.001)
  for (const j of CAP_OPENING) {
    const points = [j, j + 1].map(i => rings[0][i])
    // Taken in reverse, so that the four corners run around the facet and don't cross over. The
    // direction comes from ring 1, the length from STRAP, which keeps the strap equally high below
    // the arched gap.
    const above = [j + 1, j].map(i => {
      const way = rings[1][i].clone().sub(rings[0][i])
      return rings[0][i].clone().add(way.setLength(STRAP))
    })
    // The middle of a diagonal, seen from `c`: enough to tell the facet's outer side.
    const facing = points[0].clone().add(above[0]).multiplyScalar(0.5).sub(c)
    emitFacet(builder, [...points, ...above].map(outside), [strap, strap, strap, strap], facing)
  }
  emitStalk(builder, button, up, frame.forward, 6, 0.008, 0.006, 0.004, rectCentre(rects.button))

  // The visor: its outer edge is half an ellipse around the middle between its ends.
  const inner = VISOR_COLUMNS.map(offset => seam(frame, ringAt(rings[0], CAP_COLUMNS, offset)))
  // `loc` is passed bare, so it has to work without the frame as its receiver.
  const base = inner.map(frame.loc)
  const [first, middle, last] = [base[0], base[3], base[6]]
  const x0 = (first.x + last.x) / 2
  const z0 = (first.z + last.z) / 2
  // Each end stands 12 mm wider than the seam. `reach` runs from the line between the ends to the
  // tip: the bulge of the crown plus 32 % of the head's length, which is 8 cm for a head of 0.25.
  const halfWidth = (last.x - first.x) / 2 + 0.012
  const reach = middle.z - z0 + 0.32 * length
  const edgeAt = (tilt: number) =>
    base.map((b, i) => {
      // Stretches the visor's 75 degrees to a quarter turn: 60 becomes 72 and 75 becomes 90. At
      // the ends the cosine is then 0, so the ellipse closes on the line `z0`.
      const turn = ((VISOR_COLUMNS[i] / (75 * DEGREES)) * PI) / 2
      const x = x0 + halfWidth * sin(turn)
      const z = z0 + reach * cos(turn)
      // Falls with the distance from the seam, by about 16 mm over 8 cm at a tilt of 0.2, and by
      // up to 12 mm more towards the ends, which arches the visor.
      return frame.glob(x, b.y - hypot(x - b.x, z - b.z) * tan(tilt) - 0.012 * sin(turn) ** 2, z)
    })
  const obstacles = brimObstacles(builder, frame, angle => ringAt(rings[0], CAP_COLUMNS, angle), {
    x0: -halfWidth - 0.01,
    x1: halfWidth + 0.01,
    y0: middle.y - 0.15,
    y1: middle.y + 0.03,
    z0: z0 - 0.02,
    z1: max(...base.map(b => hypot(b.x, b.z))) + reach,
  })
  let tilt = backwards ? 0.24 : 0.2
  let outer = edgeAt(tilt)
  // A smaller tilt lifts the edge, and below 0 it points upwards. The search stops near -0.4 and
  // keeps the edge it has reached, cleared or not, so it can't run on endlessly.
  while (tilt > -0.4 && !brimClears(frame, inner, outer, obstacles, BRIM, false)) {
    tilt -= 0.04
    outer = edgeAt(tilt)
  }
  emitBrim(builder, up, inner, outer, BRIM, false, rects, p => frame.glob(x0, frame.loc(p).y, z0))

  const { color, color2 } = hat
  // The same rectangles that the texture coordinates point into, now with their paint; a new part
  // needs an entry in both places.
  extras.push({
    kind: 'hatParts',
    parts: [
      { rect: rects.crown, color, deco: 'seams' },
      { rect: rects.top, color, deco: 'stitch' },
      { rect: rects.under, color: color2 },
      { rect: rects.button, color: color2 },
      { rect: rects.strap, color, dark: 0.3 },
      { rect: rects.lining, color, dark: 0.55 },
      { rect: rects.edge, color, dark: 0.12 },
    ],
  })
}

// ------------------------------------------------------------------------------------------------- tuque

const TUQUE_RINGS = [
  { share: 1, lift: 0.003 },
  { share: 0.7, lift: 0.004 },
  { share: 0.42, lift: 0.012 },
  { share: 0.18, lift: 0.016 },
]
/** How thick the fold is. */
const CUFF = 0.007

export const buildTuque: BuildStep = (builder, context, extras) => {
  const n = 10
  const { c, frame, columns, crown } = measure(context, 'tuque', 0, evenly(n))
  const { up } = frame
  const rings = TUQUE_RINGS.map(({ share, lift }) =>
    columns.map(({ column, P }) => column.at(P * share, lift)),
  )
  // Stands 14 mm above the head, close to the 16 mm lift of the last ring, which leaves the top
  // rounded.
  const apex = raised(c, up, crown + 0.014)
  inflateShell(c, rings, apex, hatObstacles(builder, context, 'tuque'))

  const rects = splitRect(context.atlas.regions.hat, {
    body: [0, 0, 1, 0.48],
    cuff: [0, 0.48, 1, 0.78],
    lip: [0, 0.78, 0.5, 0.89],
    lining: [0.5, 0.78, 1, 0.89],
    pom: [0, 0.89, 1, 1],
  })
  // Starts at ring 1, since the fold covers the band below it. Texture heights run 1, 2/3, 1/3 up
  // the rings, and the fan takes the last third down to 0.
  for (const k of [1, 2]) {
    const uv = around(rects.body, n, 1 - (k - 1) / 3, 1 - k / 3)
    emitBand(builder, rings[k], rings[k + 1], uv, outwardOf(c, rings[k], rings[k + 1]))
  }
  emitFan(builder, rings[3], apex, around(rects.body, n, 1 / 3, 0), j =>
    rings[3][j].clone().add(apex).multiplyScalar(0.5).sub(c),
  )

  const outside = shiftRadial(c, -CUFF)
  // The fold hangs 2 mm lower than the edge of the knit, so the strip that joins them faces
  // downwards.
  const low = rings[0].map(p => raised(outside(p), up, -0.002))
  const high = rings[1].map(outside)
  const lip = constant(rects.lip)
  // For the narrow strips that close the fold above and below. Outward alone hardly tells their
  // visible side, so the upward axis is added with `sign`; normalizing first gives the two
  // directions equal weight.
  const tilted = (a: Vector3[], b: Vector3[], sign: number) => (j: number) =>
    outwardOf(c, a, b)(j).normalize().addScaledVector(up, sign)
  emitBand(builder, low, high, around(rects.cuff, n, 1, 0), outwardOf(c, low, high))
  emitBand(builder, high, rings[1], lip, tilted(high, rings[1], 1))
  emitBand(builder, rings[0], low, lip, tilted(rings[0], low, -1))

  const inside = rings[1].map(shiftRadial(c, LINING))
  emitBand(builder, rings[0], inside, constant(rects.lining), inwardOf(c, rings[0], inside))
  emitPompom(builder, raised(apex, up, 0.018), 0.022, up, frame.forward, frame.side, rectCentre(rects.pom))

  const { color, color2 } = context.spec.outfit.hat
  extras.push({
    kind: 'hatParts',
    parts: [
      { rect: rects.body, color, deco: 'ribs' },
      { rect: rects.cuff, color, deco: 'ribs' },
      { rect: rects.lip, color, dark: 0.15 },
      { rect: rects.lining, color, dark: 0.5 },
      { rect: rects.pom, color: color2 },
    ],
  })
}

// ------------------------------------------------------------------------------------------------- beret

/** It leans by this much towards its wearer's right and a little back. */
const BERET_TILT = 0.24
/** Heights below the top, and radii as shares of the widest. */
const BERET_RINGS = [
  { height: -0.042, scale: 0.94 },
  { height: -0.032, scale: 1 },
  { height: -0.009, scale: 0.58 },
]

export const buildBeret: BuildStep = (builder, context, extras) => {
  const n = 12
  const { c, frame, columns, crown } = measure(context, 'beret', 0, evenly(n))
  const { up, forward, side } = frame
  const bottom = columns.map(({ column, P }) => column.at(P, 0.003))
  const top = bottom.map(p => raised(p, up, 0.01))
  // The mean radius of the band. A head isn't round but the plate is, so it needs a single radius.
  const radius = top.map(frame.loc).reduce((sum, { x, z }) => sum + hypot(x, z), 0) / n

  const towards = side.clone().multiplyScalar(-0.94).addScaledVector(forward, -0.34).normalize()
  // Perpendicular to both directions, in the order that makes a positive angle tip `up` over
  // towards `towards`.
  const hinge = new Vector3().crossVectors(up, towards).normalize()
  const lean = (v: Vector3) => v.clone().applyAxisAngle(hinge, BERET_TILT)
  const apex = raised(c, up, crown + 0.018).addScaledVector(towards, 0.014)
  // The three axes are turned together and stay square; the origin is the apex, which is why the
  // heights in BERET_RINGS are negative.
  const leaning = hatFrame(apex, lean(up), lean(forward), lean(side))
  // With a band radius of 0.09 the widest ring measures 0.125 and the last 0.0725. Each plate
  // point keeps the offset of its column, so the facets between band and plate aren't twisted.
  const plate = BERET_RINGS.map(({ height, scale }) =>
    columns.map(({ offset }) => {
      const r = (radius + 0.035) * scale
      return leaning.glob(r * sin(offset), height, r * cos(offset))
    }),
  )
  const rings = [bottom, top, ...plate]
  // The lean makes left and right differ, hence `sym: false`.
  inflateShell(c, rings, apex, hatObstacles(builder, context, 'beret'), { sym: false })

  const rects = splitRect(context.atlas.regions.hat, {
    body: [0, 0, 1, 0.7],
    band: [0, 0.7, 0.5, 0.85],
    lining: [0.5, 0.7, 1, 0.85],
    stalk: [0, 0.85, 1, 1],
  })
  // The plate overhangs its band, so "away from the head" doesn't tell its outer side: the winding does.
  const winding = (a: Vector3[], b: Vector3[]) => (j: number) =>
    a[(j + 1) % n].clone().sub(a[j]).cross(b[j].clone().sub(a[j]))
  // Calibrated on the first facet of the band, where away from the head really is outside. The
  // rings all run the same way round, so one sign serves the plate too.
  const sign = winding(bottom, top)(0).dot(bottom[0].clone().sub(c)) < 0 ? -1 : 1
  for (const k of [1, 2, 3]) {
    const normal = winding(rings[k], rings[k + 1])
    emitBand(builder, rings[k], rings[k + 1], around(rects.body, n, (k - 1) / 4, k / 4), j =>
      normal(j).multiplyScalar(sign),
    )
  }
  emitFan(builder, rings[4], apex, around(rects.body, n, 3 / 4, 1), () => leaning.up)

  const outside = shiftRadial(c, -0.003)
  const low = bottom.map(outside)
  const high = top.map(outside)
  const inside = top.map(shiftRadial(c, LINING))
  const band = constant(rects.band)
  emitBand(builder, low, high, band, outwardOf(c, low, high))
  // The ledge between the thickened band and the cloth, which faces straight up.
  emitBand(builder, high, top, band, () => up)
  emitBand(builder, low, inside, constant(rects.lining), inwardOf(c, low, inside))
  emitStalk(builder, apex, leaning.up, leaning.forward, 4, 0.0028, 0.0018, 0.011, rectCentre(rects.stalk))

  const { color } = context.spec.outfit.hat
  extras.push({
    kind: 'hatParts',
    parts: [
      { rect: rects.body, color },
      { rect: rects.band, color, dark: 0.25 },
      { rect: rects.lining, color, dark: 0.5 },
      { rect: rects.stalk, color, dark: 0.2 },
    ],
  })
}

// -------------------------------------------------------------------------------------------- felt hat

export const buildFedora: BuildStep = (builder, context, extras) => {
  const n = 12
  const offsets = evenly(n)
  const { c, frame, columns, crown } = measure(context, 'fedora', 0, offsets)
  const { up } = frame
  // Signed angles, so that 330 degrees counts as -30 and the dents come out alike on both sides.
  const wrapped = offsets.map(o => angleDelta(0, o))
  const band = columns.map(({ column, P }) => column.at(P, 0.003))
  const ribbon = band.map(p => reshape(frame, p, 1.01, y => y + 0.026))
  const top = crown + 0.026
  // Two fingers and a thumb have lifted it by the crown for years: dents in front, a crease along the top.
  const edge = band.map((p, j) => {
    const toFront = cos(offsets[j])
    // A bell curve around 38 degrees on either side: at 30 degrees it is about 0.78, which narrows
    // the scale from 0.8 to about 0.66, and from 90 degrees on it is practically 0.
    const dent = exp(-(((abs(wrapped[j]) - 38 * DEGREES) / (16 * DEGREES)) ** 2))
    // Relative to `top` the edge lies 10 mm lower in front, 3 mm higher at the sides and 2 mm
    // higher behind.
    const height = top + 0.003 * (1 - toFront) - 0.01 * max(0, toFront) ** 2 - 0.004 * max(0, -toFront) ** 2
    return reshape(frame, p, 0.8 * (1 - 0.22 * dent), () => height)
  })
  // Less than half as wide as the edge, and sunk 21 mm in front and behind but 7 mm at the sides,
  // so the hollow runs lengthwise.
  const crease = edge.map((p, j) => reshape(frame, p, 0.45, y => y - 0.007 - 0.014 * cos(offsets[j]) ** 2))
  const bottom = frame.glob(0, top - 0.026, 0.004)
  inflateShell(c, [band, ribbon, edge, crease], bottom, hatObstacles(builder, context, 'fedora'))

  const rects = splitRect(context.atlas.regions.hat, {
    crown: [0, 0, 1, 0.42],
    ribbon: [0, 0.42, 1, 0.56],
    top: [0, 0.56, 1, 0.78],
    under: [0, 0.78, 0.5, 1],
    edge: [0.5, 0.78, 0.75, 1],
    lining: [0.75, 0.78, 1, 1],
  })
  emitBand(builder, band, ribbon, around(rects.ribbon, n, 1, 0), outwardOf(c, band, ribbon))
  emitBand(builder, ribbon, edge, around(rects.crown, n, 1, 0), outwardOf(c, ribbon, edge))
  // The band slopes inwards, so `up` outweighs the outward direction when its visible side is
  // chosen.
  const outward = outwardOf(c, edge, crease)
  emitBand(builder, edge, crease, around(rects.top, n, 0, 0.5), j =>
    outward(j).normalize().addScaledVector(up, 1.5),
  )
  emitFan(builder, crease, bottom, around(rects.top, n, 0.5, 1), () => up)
  const inside = ribbon.map(shiftRadial(c, LINING))
  emitBand(builder, band, inside, constant(rects.lining), inwardOf(c, band, inside))

  // The brim dips in front and turns up at the sides.
  const inner = band.map(p => seam(frame, p))
  const edgeAt = (droop: number) =>
    inner.map((p, j) => {
      const { x, z } = frame.loc(p)
      const toFront = cos(offsets[j])
      // Again a fixed distance divided by the radius: the brim is 55 mm wide at the sides and 60
      // mm in front and behind.
      const grown = 1 + (0.055 + 0.005 * toFront ** 2) / hypot(x, z)
      // At a droop of 1 the front dips 16 mm while the sides rise 9 and the back 6. At -0.5 the
      // front stands 8 + 6 = 14 mm up, as the last term lifts the whole edge.
      return reshape(
        frame,
        p,
        grown,
        y =>
          y -
          0.016 * droop * max(0, toFront) ** 2 +
          0.009 * sin(offsets[j]) ** 2 +
          0.006 * max(0, -toFront) ** 2 +
          0.004 * (1 - droop),
      )
    })
  const heights = inner.map(p => frame.loc(p).y)
  const obstacles = brimObstacles(builder, frame, angle => ringAt(band, offsets, angle), {
    x0: -0.2,
    x1: 0.2,
    y0: min(...heights) - 0.15,
    y1: max(...heights) + 0.03,
    z0: -0.2,
    z1: 0.2,
  })
  let droop = 1
  let outer = edgeAt(droop)
  // Tries 1, 0.75 and so on down to -0.25; if none clears, the edge for -0.5 is taken without a
  // test.
  while (droop > -0.5 && !brimClears(frame, inner, outer, obstacles, BRIM, true)) {
    droop -= 0.25
    outer = edgeAt(droop)
  }
  emitBrim(builder, up, inner, outer, BRIM, true, rects, p => frame.glob(0, frame.loc(p).y, 0))

  const { color, color2 } = context.spec.outfit.hat
  const parts: HatPart[] = [
    { rect: rects.crown, color },
    { rect: rects.ribbon, color: color2, deco: 'stitch' },
    { rect: rects.top, color },
    { rect: rects.under, color, dark: 0.1 },
    { rect: rects.edge, color, dark: 0.15 },
    { rect: rects.lining, color, dark: 0.5 },
  ]
  extras.push({ kind: 'hatParts', parts })
}
