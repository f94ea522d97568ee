// A cocoon of flesh with somebody in it, moored by silk and tentacles to the wall behind, the ceiling and the floor.

import {
  type BufferGeometry,
  Float32BufferAttribute,
  type Group,
  QuadraticBezierCurve3,
  Vector3,
} from 'three'
import { smoothstep, TAU } from '../../shared/maths'
import { beamBetween, type Place } from '../meubles/kit'
import { ball, gridIndices, indexedGeometry, QUARTER, SIDES, times, toward, vec } from '../meubles/solides'
import { CocoonSkin, faceRelief, handRelief } from './cocon-peau'
import { type Drop, dropPoints, fadedStain, stainDisc } from './flaques'
import { type CellarBuilder, cellarBuilder, finishCellarPiece, RAW } from './kit'
import { CELLAR_MATERIALS, ichorColor, COCOON_MATERIALS as M } from './matieres'
import { livingTube } from './tube-vivant'
import { COCOON_SHAPE } from './vivant-glsl'

/**
 * The centre and half-height come from COCOON_SHAPE, so whatever is placed from CX, CY, CZ and RY
 * follows the shape if it changes. The wall, ceiling and floor positions used further down are
 * literals and do not.
 */
const [CX, CY, CZ] = COCOON_SHAPE.c
const RY = COCOON_SHAPE.r[1]
/** The angle of its front, and the z of the wall. */
const FRONT = -QUARTER
const WALL = 0.5
/** Angles from the front; the hand's height from the centre. */
const CAPTIVES = [
  { face: -0.05, hand: 0.6, handY: -0.05 },
  { face: 0.1, hand: -0.75, handY: -0.05 },
  { face: null, hand: 0.6, handY: 0.25 },
]

/**
 * `variant` must be 0, 1 or 2, a row of CAPTIVES, and it also shifts the seeds. From the threads
 * to the drips, the helpers draw from the one generator `b.R`, so adding a draw or swapping two
 * calls reshapes everything built afterwards.
 */
export function buildCocoon(variant: number): Group {
  const b = cellarBuilder(4600 + variant, 2.4)
  const skin = new CocoonSkin(variant)
  flesh(b, skin, variant)
  wrapping(b, skin)
  veils(b, skin)
  // Threads, moorings and feelers differ from one call to the next through `b.R`; the last two
  // also take the index, which decides their place and kind.
  for (let i = 0; i < 24; i++) thread(b, skin)
  for (let i = 0; i < 6; i++) mooring(b, skin, i)
  for (let i = 0; i < 7; i++) feeler(b, skin, i)
  ichorPool(b, variant)
  // Each `drip` call adds its string to the builder and returns where its drop hangs, so strings
  // and drops stay paired. The base key 3 + 5 * variant gives 3, 8 or 13; with dropPoints' step of
  // 37 per drop, no two drops of the three variants share a key.
  b.add(
    dropPoints(
      times(5, () => drip(b, skin)),
      3 + 5 * variant,
    ),
    M.drop(),
    RAW,
  )
  return finishCellarPiece(b, 'cocon de chair', { box: [1, 0.8] })
}

function flesh(b: CellarBuilder, skin: CocoonSkin, variant: number): void {
  const { face, hand, handY } = CAPTIVES[variant]
  const add = (geo: BufferGeometry) => b.addSmooth(geo, M.flesh(), 0.2, 2.2, 0.6)
  add(skin.cocoonSheet())
  // The test is against null, not falsiness, because an angle of 0 would be a valid face looking
  // straight ahead. The third captive has no face, only a hand.
  if (face !== null) add(skin.reliefPatch(FRONT + face, CY + 0.42, 0.95, 0.34, 22, faceRelief))
  add(skin.reliefPatch(FRONT + hand, CY + handY, 0.75, 0.3, 18, handRelief))
}

function wrapping(b: CellarBuilder, skin: CocoonSkin): void {
  const weave = skin.cocoonSheet({
    offset: 0.04,
    y0: CY - 0.93 * RY,
    y1: CY + 0.97 * RY,
    U: 3,
    V: 2.5,
    S: 20,
    R: 20,
  })
  // An alpha of 1 everywhere leaves the weave unfaded; the call still gives it the four-component
  // colours that the veil carries.
  b.add(
    thinned(weave, () => 1),
    M.silk('trame'),
  )
  const veil = skin.cocoonSheet({
    offset: 0.14,
    from: FRONT - 1.15,
    to: FRONT + 1,
    y0: CY - 0.62,
    y1: CY + 0.82,
    U: 1.6,
    V: 2.2,
    S: 20,
    R: 20,
  })
  const { uv } = veil.attributes
  // Turns the veil's uv back into shares from 0 to 1 and fades all four borders. The 1.6, 2.2 and
  // 2.15 repeat U, V and the angular span 1.15 + 1 given above, so they must change together. A
  // smoothstep whose first edge is the larger one falls: across = 0.85 lies midway from 1 to 0.7
  // and gives 0.5.
  const alphaAt = (i: number) => {
    const [across, up] = [uv.getX(i) / ((1.6 * 2.15) / TAU), uv.getY(i) / 2.2]
    return (
      smoothstep(0, 0.3, across) *
      smoothstep(1, 0.7, across) *
      smoothstep(0.18, 0.4, up) *
      smoothstep(0.95, 0.75, up)
    )
  }
  b.add(thinned(veil, alphaAt), M.silk('voile'))
}

function veils(b: CellarBuilder, skin: CocoonSkin): void {
  const on = (angle: number, y: number) => skin.point(angle, y, -0.02)
  for (const s of SIDES) {
    // Taking the angle from pi flips the cosine and keeps the sine, so x changes side while z
    // stays: 0.15 becomes about 2.99.
    const mirrored = (angle: number) => (s > 0 ? angle : Math.PI - angle)
    veilSheet(
      b,
      p => on(mirrored(0.15), 0.55 + 1.35 * p),
      p => [s * (0.85 + 0.25 * p), 0.35 + 1.9 * p, WALL],
      [0, -0.08, -0.06],
      10,
      7,
    )
    // This pair ends at y = 0, spread along the floor beside the cocoon, whereas the pair above
    // ends on the wall.
    veilSheet(
      b,
      p => on(mirrored(-0.5), 0.7 + 0.9 * p),
      p => [s * (1.05 + 0.3 * p), 0, -0.25 + 0.6 * p],
      [0, 0.05, 0],
      9,
      6,
    )
  }
  // Anchored on the wall above the cocoon, along an arch that rises from y = 3 at its ends to 3.25
  // in the middle.
  const overhead = (p: number): Place => [-0.75 + 1.5 * p, 3 + 0.25 * Math.sin(Math.PI * p), WALL]
  veilSheet(b, p => on(FRONT - 1.2 + 2.4 * p, CY + 0.8 * RY), overhead, [0, -0.1, -0.12], 10, 6)
  const hem = (p: number): Place => [
    0.95 * Math.cos(FRONT - 1.4 + 2.8 * p),
    0,
    CZ + 0.75 * Math.sin(FRONT - 1.4 + 2.8 * p),
  ]
  // The sag is positive here, so the skirt bulges upwards halfway instead of hanging.
  veilSheet(b, p => on(FRONT - 1.3 + 2.6 * p, CY - 0.72 * RY), hem, [0, 0.06, 0], 12, 5)
}

/** Silk stretched between two curves: it narrows and sags halfway, and thins along its edges. */
function veilSheet(
  b: CellarBuilder,
  start: (p: number) => Vector3,
  end: (p: number) => Place,
  sag: Place,
  n: number,
  m: number,
): void {
  // Vertices go row by row from `start` to `end`, n + 1 to a row. gridIndices and the lookup in
  // `alphas` both rely on that order.
  const [positions, uv, alphas]: number[][] = [[], [], []]
  for (let i = 0; i <= m; i++) {
    for (let j = 0; j <= n; j++) {
      const [d, f] = [i / m, j / n]
      // Zero at both ends, so the first and last rows lie on their curves; the narrowing and the
      // sag are fullest halfway.
      const slack = Math.sin(Math.PI * d)
      // Halfway along, the width shrinks to 0.68 of itself: f = 0 gives p = 0.16 and f = 1 gives p
      // = 0.84.
      const p = 0.5 + (f - 0.5) * (1 - 0.32 * slack)
      positions.push(
        ...toward(start(p).lerp(vec(end(p)), d), sag, slack * (0.6 + 0.4 * Math.sin(Math.PI * p))),
      )
      uv.push(1.5 * p, 1.2 * d)
      const edges = 0.35 + 0.65 * smoothstep(0, 0.25, f) * smoothstep(1, 0.75, f)
      alphas.push(edges * (0.5 + 0.5 * smoothstep(0, 0.2, d)) * (0.7 + 0.3 * smoothstep(1, 0.8, d)))
    }
  }
  b.add(
    thinned(indexedGeometry(positions, gridIndices(m + 1, n + 1), { uv }), i => alphas[i]),
    M.silk('voile'),
  )
}

/**
 * Writes white with a per-vertex alpha into the geometry it was given, replacing any colours
 * there, and returns that same geometry. `alphaAt` receives the vertex index.
 */
function thinned(geo: BufferGeometry, alphaAt: (i: number) => number): BufferGeometry {
  const colours = times(geo.attributes.position.count, i => [1, 1, 1, alphaAt(i)])
  return geo.setAttribute('color', new Float32BufferAttribute(colours.flat(), 4))
}

function thread(b: CellarBuilder, skin: CocoonSkin): void {
  const { R } = b
  const angle = TAU * R()
  const start = skin.point(angle, CY + (1.8 * R() - 0.9) * RY, -0.01)
  const where = R()
  const anchor = new Vector3()
  // Of the threads, about 45% go to the wall, 25% to the ceiling and 30% to the floor. Multiplying
  // start.x by two or more makes them fan outwards.
  if (where < 0.45) anchor.set(2.2 * start.x + 0.6 * (R() - 0.5), start.y + 1.2 * (R() - 0.3), WALL)
  else if (where < 0.7) anchor.set(2 * start.x + R() - 0.5, 4.65, CZ + 0.4 * (R() - 0.2))
  else anchor.set(2.4 * start.x + 0.4 * (R() - 0.5), 0, CZ + 0.9 * Math.sin(angle) - 0.2)
  // A quadratic curve goes only half the way to its control point's offset, so a shift of -0.04 to
  // -0.1 dips the thread by 0.02 to 0.05.
  const points = new QuadraticBezierCurve3(
    start,
    halfway(start, anchor, [0, -0.04 - 0.06 * R(), 0]),
    anchor,
  ).getPoints(4)
  for (let k = 0; k < 4; k++) b.beam(points[k], points[k + 1], 0.0022, M.thread(), { seg: 3, dark: 0.9 })
}

/** A tentacle from its shoulders into the wall or the ceiling. */
function mooring(b: CellarBuilder, skin: CocoonSkin, i: number): void {
  const { R } = b
  // The six roots are spread over the full turn less 2.4 radians, which leaves 1.2 free on either
  // side of the front.
  const start = skin.point(FRONT + 1.2 + (i / 5) * (TAU - 2.4), CY + RY * (0.55 + 0.3 * R()), -0.03)
  // Roots 1 and 4 lie at equal angles either side of the front, so the two ceiling moorings form a
  // pair.
  const toCeiling = i === 1 || i === 4
  const anchor = toCeiling
    ? new Vector3(1.6 * start.x + 0.4 * (R() - 0.5), 4.62, CZ + 0.15 + 0.2 * R())
    : new Vector3(2.1 * start.x + 0.3 * (R() - 0.5), 2.8 + 0.9 * R(), 0.48)
  const middle = halfway(start, anchor, [0.2 * (R() - 0.5), 0, -0.08 - 0.1 * R()])
  // The last stretch runs along the surface it reached, 0.25 up the wall or 0.2 across the
  // ceiling, so the tip lies against it.
  const end = new Vector3(0.3 * (R() - 0.5), toCeiling ? 0 : 0.25, toCeiling ? 0.2 : 0).add(anchor)
  const points = [
    start,
    halfway(start, middle, [0, 0.05, -0.04]),
    middle,
    halfway(middle, anchor),
    anchor,
    end,
  ]
  livingTube(b, M.tentacle(), points, {
    r0: 0.05 + 0.02 * R(),
    r1: 0.012,
    sides: 6,
    step: 0.13,
    k: 60 + 11 * i,
    c0: 0.1,
    c1: 0.6,
    // Zero at root and tip and 0.25 midway, so the moored ends hold still while the middle moves.
    wf: (_, t) => 0.25 * Math.sin(Math.PI * t),
  })
}

/** Even ones creep onto the floor, odd ones grope in the air. */
function feeler(b: CellarBuilder, skin: CocoonSkin, i: number): void {
  const { R } = b
  const angle = FRONT + (i / 7 - 0.5) * 3.6 + 0.3 * (R() - 0.5)
  const start = skin.point(angle, CY - RY * (0.25 + 0.55 * R()), -0.03)
  const outward: Place = [Math.cos(angle), 0, Math.sin(angle)]
  const creeps = i % 2 === 0
  const reach = creeps ? 1 + 0.8 * R() : 0.5 + 0.5 * R()
  const points = [start]
  for (let k = 1; k <= 8; k++) {
    const u = k / 8
    // A creeping feeler is measured from its root each time; a groping one steps on from its
    // previous point, so its bends add up.
    const p = creeps ? toward(start, outward, 0.15 + u * reach) : toward(points[k - 1], outward, reach / 8)
    p.x += creeps ? 0.12 * Math.sin(5 * u + i) : 0.05 * Math.sin(4 * u + i)
    // The creeping height drops fast, to about 0.18 of the root's height at u = 0.5, and never
    // below 0.022, which keeps the tube's axis off the floor.
    p.y = creeps ? Math.max(0.022, start.y * (1 - u) ** 2.5) : p.y - 0.06 + 0.09 * u * Math.sin(i)
    // Capping z at 0.3 keeps these points in front of the wall at 0.5.
    points.push(p.setZ(Math.min(p.z, 0.3)))
  }
  livingTube(b, M.tentacle(), points, {
    r0: 0.03 + 0.015 * R(),
    r1: 0.004,
    sides: 5,
    step: 0.1,
    k: 120 + 9 * i,
    flat: creeps ? 0.9 : 1,
    wf: (_, t) => t ** 1.4,
  })
}

function ichorPool(b: CellarBuilder, variant: number): void {
  const { R } = b
  // biome-ignore format: a table
  const tongues = [[FRONT, 0.7, 0.25], [FRONT + 0.9, 0.5, 0.18], [Math.PI + 0.3, 0.4, 0.2], [0.2, 0.35, 0.25]] as const
  // The tongue amounts add to the outline's reach: before the lobes, the front one brings it to
  // 1.7, stretching 0.38 to about 0.65.
  ichor(
    b,
    stainDisc(CX + 0.02, CZ - 0.18, 0.5, 0.38, 4650 + variant, {
      h: 0.008,
      lobes: 0.38,
      tongues,
      c0: 0.5,
      c1: 1.5,
      n: 56,
    }),
  )
  for (let k = 0; k < 8; k++) {
    const [angle, d] = [TAU * R(), 0.55 + 0.3 * R()]
    const [x, z] = [CX + 0.8 * d * Math.cos(angle), CZ - 0.18 + 0.6 * d * Math.sin(angle)]
    ichor(
      b,
      stainDisc(x, z, 0.012 + 0.03 * R(), 0.012 + 0.03 * R(), 4660 + k, { n: 8, lobes: 0.25, c1: 1.4 }),
    )
  }
  // Wider than the pool and 0.001 below its rim, so it shows around the ichor rather than through
  // it.
  b.add(
    fadedStain(CX, CZ - 0.15, 0.85, 0.65, 4670 + variant, [0.32, 0.2, 0.14], 0.7, { lobes: 0.4, n: 24 }),
    CELLAR_MATERIALS.stain(),
  )
}

/** A string of ichor under its belly. Answers the drop that falls from it. */
function drip(b: CellarBuilder, skin: CocoonSkin): Drop {
  const aside = (span: number) => span * (b.R() - 0.5)
  const start = skin.point(FRONT + aside(2.4), CY - 0.82 * RY, -0.01)
  const length = 0.15 + 0.35 * b.R()
  const end = new Vector3(aside(0.03), -length, aside(0.03)).add(start)
  // Works on a clone, since `start` is still needed unmoved as the string's first point.
  const kink = (t: number, span: number) =>
    start
      .clone()
      .lerp(end, t)
      .add(vec([aside(span), 0, aside(span)]))
  const points = [start, kink(0.35, 0.02), kink(0.7, 0.015), end]
  for (let k = 0; k < 3; k++)
    ichor(
      b,
      beamBetween(points[k + 1], points[k], 0.0025 + 0.001 * (2 - k), 0.003 + 0.0015 * (2 - k), 5),
      1.1,
    )
  ichor(b, ball(0.007, [end.x, end.y - 0.004, end.z], 6, 5, [1, 1.7, 1]), 1.2)
  // The fall is measured so that the drop stops at y = 0.01, near the pool's surface: a string
  // ending at 0.5 hangs its drop at 0.49 and lets it fall 0.48. The minimum of 0.05 guards against
  // a tiny or negative fall.
  return [end.x, end.y - 0.01, end.z, Math.max(0.05, end.y - 0.02)]
}

/**
 * `shade` scales the vertex grey before it is turned into a colour, so a grey of 0.5 at shade 1.2
 * is looked up as 0.6.
 */
function ichor(b: CellarBuilder, geo: BufferGeometry, shade = 1): void {
  b.addLiquid(geo, M.ichor(), grey => ichorColor(shade * grey))
}

function halfway(a: Vector3, b: Vector3, moved: Place = [0, 0, 0]): Vector3 {
  return a.clone().lerp(b, 0.5).add(vec(moved))
}
