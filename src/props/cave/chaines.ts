// Two chains of real links on the wall z = 0, each ending in an open shackle: one hangs, one trails on the floor.

import {
  type BufferGeometry,
  CatmullRomCurve3,
  type Group,
  LatheGeometry,
  Matrix4,
  Vector2,
  Vector3,
} from 'three'
import { smoothstep, TAU } from '../../shared/maths'
import type { Place } from '../meubles/kit'
import {
  BACK,
  block,
  drum,
  FRONT,
  gridIndices,
  hoop,
  indexedGeometry,
  orientAlong,
  QUARTER,
  RIGHT,
  SIDES,
  times,
  toward,
  vec,
} from '../meubles/solides'
import { cellarMaterial } from './base'
import { type CellarBuilder, cellarBuilder, finishCellarPiece } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'
import { rivetGeometry } from './robinets'

/** Half a link's straight side, the radius of its ends, the radius of its wire. */
const CELLAR_LINK = { hs: 0.013, rc: 0.0155, rw: 0.0062 }
const { hs, rc, rw } = CELLAR_LINK
/**
 * Centre to centre, the inner length of a link, 2 × (0.013 + 0.0155 − 0.0062) = 0.0446.
 * Neighbouring wires are then exactly two wire radii apart, so the links touch without cutting
 * into each other.
 */
const PITCH = 2 * (hs + rc - rw)
/**
 * Where the pin stands on the shackle's own x, within the thickness of the cuff's wall (0.041 to
 * 0.052).
 */
const HINGE = -0.048
// biome-ignore format: a profile
const CUFF = [
  [0.043, -0.03], [0.049, -0.03], [0.052, -0.026], [0.052, 0.026], [0.049, 0.03], [0.043, 0.03], [0.041, 0], [0.043, -0.03],
].map(([r, y]) => new Vector2(r, y))
/** The way of each chain below its ring, with x from the ring's. */
// biome-ignore format: paths
const CHAINS: { x: number; trails: boolean; way: Place[] }[] = [
  { x: -0.42, trails: false, way: [[0.005, 1.6, -0.052], [0.01, 1.32, -0.055]] },
  { x: 0.42, trails: true, way: [[-0.005, 1.4, -0.055], [-0.02, 0.6, -0.065], [-0.04, 0.12, -0.09], [-0.08, 0, -0.27], [-0.2, 0, -0.4]] },
]

let link: BufferGeometry | undefined

export function buildChains(): Group {
  const b = cellarBuilder(4700, 2.2)
  for (const { x, trails, way } of CHAINS) {
    wallPlate(b, x)
    // The top wire of the first link rests inside the ring, whose lowest wire has its upper side
    // at 1.935 − 0.03 + 0.0075 = 1.9125. Moving the ring means changing this height too.
    const points = [vec([0, 1.9125 + rw - hs - rc, -0.05]), ...way.map(vec)].map(p => p.setX(p.x + x))
    const { P, T } = layChainLinks(b, new CatmullRomCurve3(points))
    // From the centre of the last link to the middle of the wire at its far end, where the shackle
    // takes hold.
    const end = toward(P, T, hs + rc)
    if (trails) addShackle(b, lyingAfter(end, T), 1.2)
    else addShackle(b, hangingFrom(end), 0.9)
    rustStreak(b, x)
  }
  return finishCellarPiece(b, 'chaînes', { wall: true })
}

function wallPlate(b: CellarBuilder, x: number): void {
  b.box(0.13, 0.17, 0.014, x, 1.88, -0.007, M.iron())
  for (const dy of [0.06, -0.06])
    for (const s of SIDES)
      b.add(orientAlong(rivetGeometry(1.1), [x + 0.045 * s, 1.965 + dy, -0.014], FRONT), M.iron())
  // Ends at the top of the ring: 1.935 + 0.03.
  b.beam([x, 1.965, -0.014], [x, 1.965, -0.05], 0.008, M.iron())
  b.add(hoop(0.03, 0.0075, 6, 16, [x, 1.935, -0.05], BACK), M.iron())
}

/** Long along y, wide along x. */
function cellarChainLink(): BufferGeometry {
  // One geometry serves both chains, so a caller must clone it before transforming it.
  if (link) return link
  const positions = times(14, j =>
    times(5, k => {
      // Stations 6 and 7 share the angle π, one raised by `hs` and one lowered, which makes a
      // straight side. The other side lies between station 13, at a full turn, and station 0.
      const [round, wire] = [(Math.PI * (j < 7 ? j : j - 1)) / 6, (TAU * k) / 5]
      const r = rc + rw * Math.cos(wire)
      return [r * Math.cos(round), r * Math.sin(round) + (j < 7 ? hs : -hs), rw * Math.sin(wire)]
    }),
  ).flat(2)
  // The fifteenth row is folded back onto the first by the modulo, 14 × 5 = 70. The ends share
  // vertices, so the computed normals show no seam.
  link = indexedGeometry(
    positions,
    gridIndices(15, 5, { flip: true, wrap: true }).map(i => i % 70),
  )
  link.computeVertexNormals()
  return link
}

function forge(b: CellarBuilder, geo: BufferGeometry): void {
  b.addSmooth(geo, M.forged(), 0, 2, 0.6)
}

/** Each a quarter turn from the one before; on the floor they lie flat or stand on edge. Answers the last. */
function layChainLinks(b: CellarBuilder, curve: CatmullRomCurve3): { P: Vector3; T: Vector3 } {
  const length = curve.getLength()
  // At least one link, and none beyond the curve's end, since `k * PITCH` never exceeds the
  // length.
  const links = times(Math.floor(length / PITCH) + 1, k => {
    // `getPointAt` goes by arc length, which keeps the links evenly spaced however the path's
    // points are spread.
    const [P, T] = [curve.getPointAt((k * PITCH) / length), curve.getTangentAt((k * PITCH) / length)]
    const lying = smoothstep(0.3, 0.06, P.y)
    // Turns from z for hanging links to y for those near the floor. Projecting it off the tangent
    // keeps the basis below square, so links aren't sheared.
    const up = new Vector3(0, lying, 1 - lying).projectOnPlane(T).normalize()
    const width = k % 2 ? T.clone().cross(up).normalize() : up
    // Lifts the link clear of the floor by a millimetre: 0.0227 when its width stands upright,
    // 0.0072 when it lies flat.
    if (P.y < 0.03) P.y = (Math.abs(width.y) > 0.7 ? rc : 0) + rw + 0.001
    forge(
      b,
      cellarChainLink()
        .clone()
        .applyMatrix4(new Matrix4().makeBasis(width, T, width.clone().cross(T)).setPosition(P)),
    )
    return { P, T }
  })
  return links[links.length - 1]
}

/**
 * The quarter turn sends the shackle's own −x, with its hinge and eye, straight up. The tilt of
 * 0.3 acts first, about the axis that becomes the vertical, so it only twists the shackle as it
 * hangs. The eye, 0.065 from the centre, ends 4 mm from the link's end.
 */
function hangingFrom({ x, y, z }: Vector3): Matrix4 {
  return new Matrix4()
    .makeRotationZ(-QUARTER)
    .multiply(new Matrix4().makeRotationX(0.3))
    .setPosition(x, y - 0.061, z)
}

function lyingAfter(end: Vector3, tangent: Vector3): Matrix4 {
  // Needs a tangent that isn't vertical, or nothing is left to normalize.
  const ahead = tangent.clone().setY(0).normalize()
  // Turns the shackle's +x to point ahead, away from the chain. The cuff is 0.03 high on either
  // side of its middle, so 0.031 leaves it a millimetre above the floor.
  return new Matrix4()
    .makeRotationY(Math.atan2(-ahead.z, ahead.x))
    .setPosition(toward(end, ahead, 0.061).setY(0.031))
}

/**
 * Makes two half cuffs, each swung by half of `opening` in opposite directions. The pin and the
 * eye stay unswung, as they belong to both halves.
 */
function addShackle(b: CellarBuilder, place: Matrix4, opening: number): void {
  for (const s of [1, -1]) {
    // Moves the hinge to the origin, turns, and moves it back, so the halves part at +x and stay
    // joined at the pin. `place` must come last, because the hinge is given in the shackle's own
    // coordinates.
    const swung = (geo: BufferGeometry) =>
      geo
        .translate(-HINGE, 0, 0)
        .rotateY((s * opening) / 2)
        .translate(HINGE, 0, 0)
        .applyMatrix4(place)
    forge(b, swung(new LatheGeometry(CUFF, 14, s * QUARTER, Math.PI)))
    b.add(swung(block(0.02, 0.05, 0.014, [0.055, 0, 0])), M.forged(), { y1: 2 })
    if (s > 0)
      b.add(
        swung(block(0.006, 0.012, 0.004, [0.065, 0.006, 0])),
        cellarMaterial('trou-de-serrure', '#050404'),
      )
  }
  b.add(drum(0.008, 0.066, 8, [HINGE, 0, 0]).applyMatrix4(place), M.forged(), { y1: 2 })
  forge(b, hoop(0.013, 0.0045, 6, 12, [-0.065, 0, 0], RIGHT).applyMatrix4(place))
}

function rustStreak(b: CellarBuilder, x: number): void {
  const [width, length] = [0.07 + 0.03 * b.R(), 0.45 + 0.3 * b.R()]
  const [positions, col]: number[][] = [[], []]
  for (const down of times(11, row => row / 10)) {
    // Tapers to 45% of the width at the bottom. The sine takes in `x`, so the two streaks waver
    // differently.
    const span = width * (1 - 0.55 * down) * (0.8 + 0.4 * Math.sin(9 * down + 7 * x))
    for (const across of [0, 0.25, 0.5, 0.75, 1]) {
      positions.push(
        x + 0.012 * Math.sin(5 * down + 11 * x) + (across - 0.5) * span,
        1.8 - down * length,
        -0.0015,
      )
      // Strongest at the middle of the top, 0.55, and nothing at the sides and the foot. There the
      // colour is plain white, so the streak has no visible border; at its strongest it is about
      // (0.73, 0.57, 0.52).
      const rust = 0.55 * Math.sin(Math.PI * across) ** 1.5 * (1 - down) ** 1.3
      col.push(1 - 0.5 * rust, 1 - 0.78 * rust, 1 - 0.88 * rust)
    }
  }
  b.add(indexedGeometry(positions, gridIndices(11, 5), { col }), M.stain())
}
