// Measures the hollows that a skeleton encloses: the organs lie in them, and the end of the ribs parts chest
// wounds from belly wounds.
import { Box3, Vector3 } from 'three'
import { distanceToSegment, lerp, TAU } from '../../shared/maths'
import type { Steps } from '../types'
import { type BoneTube, ringPoints, tubeContains, tubeSolidContains } from './bone-tube'
import { besides, frontOf, type Layout } from './skeleton-layout'
import { LUMBAR, type RibCage, type Spine, THORACIC } from './skeleton-trunk'
import { skinDepth } from './skin-depth'

/**
 * Turns a laid-out skeleton into three hollows, each described by an ellipsoid: skull, thorax and
 * belly. The bones give each one a centre and its greatest half axes, and fitEllipsoid then
 * shrinks those until sample points on the surface pass that hollow's point test. Pairs of rib
 * lines become closed rings, which supply both the chest test and the slices, and the lowest ring
 * is also the ceiling of the belly. The work is a generator that pauses between fits, so the
 * result exists only once it has run to its end.
 */
type PointTest = (p: Vector3) => boolean

/** A centre, and half axes along x, y and z. */
export interface Ellipsoid {
  center: Vector3
  radii: Vector3
}
interface SkullCavity extends Ellipsoid {
  bone: 'head'
  inside: PointTest
}
/** An ellipse at one height, its centre at x 0. */
interface ThoraxSlice {
  y: number
  cz: number
  a: number
  b: number
}
export interface ThoraxCavity extends Ellipsoid {
  bone: 'spine'
  /** One for each rib that closes round the chest, from the top down. */
  slices: ThoraxSlice[]
  lungs: [left: Ellipsoid, right: Ellipsoid]
  /**
   * Follows the rib rings, not the ellipsoid, and doesn't exclude points within bone.
   */
  inside: PointTest
}
interface BellyCavity extends Ellipsoid {
  bone: 'spine'
}
export interface BodyCavities {
  skull: SkullCavity
  thorax: ThoraxCavity
  belly: BellyCavity
}

// --------------------------------------------------------------------------------------- ellipsoids

const SAMPLES = Array.from({ length: 64 }, (_, k) => {
  const theta = Math.acos(1 - (2 * (k + 0.5)) / 64)
  const phi = k * 2.39996
  return new Vector3(Math.sin(theta) * Math.cos(phi), Math.cos(theta), Math.sin(theta) * Math.sin(phi))
})
const _sample = new Vector3()

/** The largest half axes up to `radii` whose ellipsoid passes the test all over. */
export function fitEllipsoid(center: Vector3, radii: Vector3, test: PointTest): Vector3 {
  // Every call reuses one scratch vector, so a test must not keep the point it is given.
  const passes = (size: Vector3) => SAMPLES.every(unit => test(_sample.copy(unit).multiply(size).add(center)))
  if (passes(radii)) return radii.clone()
  const trial = new Vector3()
  // A tenth is accepted untested, so the result never shrinks to nothing. Seven halvings narrow
  // the scale to about 0.007.
  let [lo, hi] = [0.1, 1]
  for (let n = 0; n < 7; n++) {
    const mid = (lo + hi) / 2
    if (passes(trial.copy(radii).multiplyScalar(mid))) lo = mid
    else hi = mid
  }
  const best = radii.clone().multiplyScalar(lo)
  // Each axis then grows alone while the other two hold still, so x has first claim on spare room,
  // and y and z must fit what it took.
  for (const axis of ['x', 'y', 'z'] as const) {
    let [inside, out] = [best[axis], radii[axis]]
    for (let n = 0; n < 5; n++) {
      const mid = (inside + out) / 2
      trial.copy(best)[axis] = mid
      if (passes(trial)) inside = mid
      else out = mid
    }
    best[axis] = inside
  }
  return best
}

// ------------------------------------------------------------------------------------------- thorax

/** The closed line of one pair of ribs, seen from above. */
interface RibRing {
  y: number
  points: Vector3[]
}

/**
 * Counts edge crossings in plan view, ignoring height; an odd count means inside. Points nearer
 * than `margin` to an edge fail first.
 */
function insideRing({ points }: RibRing, x: number, z: number, margin: number): boolean {
  let inside = false
  for (let i = 0, j = points.length - 1; i < points.length; j = i++) {
    const a = points[i]!
    const b = points[j]!
    if (distanceToSegment(x, z, a.x, a.z, b.x, b.z) < margin) return false
    // An edge with equal z at both ends fails the first condition, so the division never meets
    // zero.
    if (a.z > z !== b.z > z && x < a.x + ((z - a.z) / (b.z - a.z)) * (b.x - a.x)) inside = !inside
  }
  return inside
}

function sliceOf(ring: RibRing, margin: number): ThoraxSlice {
  const { min, max } = new Box3().setFromPoints(ring.points)
  const cz = (min.z + max.z) / 2
  // The ellipse is centred on x 0, so the wider side sets the half width.
  const a = Math.max(max.x, -min.x)
  const b = (max.z - min.z) / 2
  const fits = (o: number) => {
    for (let i = 0; i < 24; i++) {
      const angle = (TAU * i) / 24
      if (!insideRing(ring, a * o * Math.cos(angle), cz + b * o * Math.sin(angle), margin)) return false
    }
    return true
  }
  // If the third size tried is the first to fit, the scale is 0.92. After twenty steps it stops
  // near 0.2 without another test.
  let o = 1
  for (let n = 0; n < 20 && !fits(o); n++) o -= 0.04
  return { y: ring.y, cz, a: a * o, b: b * o }
}

/**
 * Expects ten rib lines a side, from the top down, and a `hollow` that has `tip0`.
 */
export function* layoutCavities(
  layout: Layout,
  hollow: BoneTube,
  spine: Spine,
  cage: RibCage,
): Steps<BodyCavities> {
  const { s, k } = layout
  const solid = layout.tubes.filter(tube => !tube.inv)
  const inBone: PointTest = p => solid.some(tube => tubeSolidContains(tube, p, 0.002))

  const margin = cage.thick + 0.003
  const rings = Array.from({ length: 10 }, (_, i): RibRing => {
    // Out along the left line and back along the right makes one loop; without the reversal, edges
    // would cut across the chest.
    const points = [...cage.lines.L[i]!, ...[...cage.lines.R[i]!].reverse()]
    return { points, y: points.reduce((sum, p) => sum + p.y, 0) / points.length }
  })
  const inThorax: PointTest = p => {
    if (p.y > rings[0]!.y || p.y < rings[9]!.y) return false
    // A point level with the top ring finds index 0, which has no ring above it, hence the minimum
    // of 1.
    const below = Math.max(
      1,
      rings.findIndex(ring => ring.y <= p.y),
    )
    // Ribs slope and differ in width, so a point between two rings must lie within both.
    if (!insideRing(rings[below - 1]!, p.x, p.z, margin) || !insideRing(rings[below]!, p.x, p.z, margin))
      return false
    // Near the midline, the point must also lie in front of the spine.
    return Math.abs(p.x) >= THORACIC.pw * k || p.z >= spine.at(p.y) + THORACIC.d * k + 0.004
  }
  const chest: PointTest = p => inThorax(p) && !inBone(p)

  const slices = rings.map(ring => sliceOf(ring, margin))
  const [highest, lowest] = [slices[0]!, slices[9]!]
  const center = new Vector3(0, (highest.y + lowest.y) / 2, slices[6]!.cz)
  const wide = Math.max(...slices.map(({ a }) => a))
  const tall = (highest.y - lowest.y) / 2
  const deep = slices[6]!.b
  const lung = (sign: number): Ellipsoid => {
    const middle = new Vector3(sign * 0.5 * wide, center.y, center.z)
    // Each lung starts from 0.02 to 0.98 of `wide`, leaving a gap at the midline.
    return { center: middle, radii: fitEllipsoid(middle, new Vector3(0.48 * wide, tall, deep), chest) }
  }
  yield
  const left = lung(1)
  yield
  const right = lung(-1)

  yield
  const corners = hollow.rings.flatMap(ring => ringPoints(ring, hollow.shape))
  const box = new Box3().setFromPoints([...corners, hollow.tip0!])
  const brain = box.getCenter(new Vector3())
  const skull: SkullCavity = {
    bone: 'head',
    center: brain,
    radii: fitEllipsoid(brain, box.getSize(new Vector3()).multiplyScalar(0.5), p =>
      tubeContains(hollow, p, -0.002),
    ),
    inside: p => tubeContains(hollow, p),
  }

  yield
  const thorax: ThoraxCavity = {
    bone: 'spine',
    slices,
    center,
    inside: inThorax,
    lungs: [left, right],
    radii: fitEllipsoid(center, new Vector3(wide, tall, deep), chest),
  }

  yield
  const bottom = spine.yL - 0.02 * s
  const y = (lowest.y + bottom) / 2
  const maps = layout.maps('torso', 'pelvis')
  const middle = new Vector3(0, y, spine.middle(y))
  // With `back` at -0.02 and `front` at 0.10, the centre lies at 0.04 and the half depth starts at
  // 0.06.
  const back = spine.at(y) + LUMBAR.d * k + 0.008
  const front = frontOf(maps, middle) - 0.02
  const half = Math.min(0.12 * s, besides(maps, middle) - 0.025)
  const gut = new Vector3(0, y, lerp(back, front, 0.5))
  const room = new Vector3(half, (lowest.y - bottom) / 2, (front - back) / 2)
  const belly: BellyCavity = {
    bone: 'spine',
    center: gut,
    radii: fitEllipsoid(gut, room, p => skinDepth(maps, p) >= 0.01 && !inBone(p)),
  }
  return { skull, thorax, belly }
}
