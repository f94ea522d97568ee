// A gap between two ends of palisade, dressed as a breach: stumps on one side, posts that lean inward on the
// other, and the rest of it on the ground.
import { CatmullRomCurve3, Matrix4, TorusGeometry, TubeGeometry, Vector3 } from 'three'
import { clamp, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { UP } from '../../shared/space'
import { centroid } from '../../world/geo'
import type { FenceSection, MapItem, MapWorld } from '../../world/types'
import { bakeVertexShade } from '../final'
import { type BreachKit, distanceToTrunks, type SectionFrame, sectionFrame, veered } from './decombres'
import {
  at,
  halfLogRail,
  LASHING_Z,
  POST_SPACING,
  type PostOptions,
  palisadePost,
  palisadePostLayout,
  RAIL_HEIGHTS,
  RAIL_Z,
  railSeed,
  ropeLashing,
} from './pieux'

/** How deep the posts stand in the ground. */
const SUNK = 0.12
/**
 * In metres above the ground. Three entries allow three stumps at most, and the clamp in
 * buildBreachGap keeps to that. A fourth stump would read undefined here and get a height of NaN.
 */
const STUMP_HEIGHTS = [1.45, 0.85, 0.4]
/** The last of the leaning posts is broken off at this height. */
const LAST_LEANER = 1.55
/**
 * The height in metres below which a leaning post counts as in the way. It limits how far the
 * obstacles of the leaners reach.
 */
const PERSON = 1.75
/** A whole post, an upper piece with its point, a lower piece with its foot. */
const PIECES = ['entier', 'haut', 'bas', 'haut', 'entier', 'bas', 'haut', 'entier'] as const

export interface FreeEnd {
  item: MapItem
  /** On y = 0. */
  point: Vector3
  /** The section that ends here. */
  sec: FenceSection
}

interface Gap {
  kit: BreachKit
  random: Generator
  a: Vector3
  b: Vector3
  /** Across the fence, towards what it encloses. */
  inward: Vector3
}

/** One end of a gap; `into` points along the gap. */
interface Jamb extends SectionFrame {
  point: Vector3
  into: Vector3
}

/**
 * Items with fewer than two points are dropped, and a missing list counts as empty. This is why
 * buildBreachGap may read item.pts without a check.
 */
export function palisadeItems({ map }: MapWorld): MapItem[] {
  return map.items.filter(o => o.type === 'fence' && o.kind === 'palissade' && (o.pts?.length ?? 0) >= 2)
}

/**
 * Everything draws from the one random generator in a fixed order, so an extra draw anywhere
 * changes all that comes after it. The two ends must lie apart, because the direction of the gap
 * is taken from their difference.
 */
export function buildBreachGap(kit: BreachKit, endA: FreeEnd, endB: FreeEnd, random: Generator): void {
  const { world } = kit
  const [a, b] = [endA.point, endB.point]
  const along = b.clone().sub(a).normalize()
  const [cx, cz] = centroid(palisadeItems(world).flatMap(item => item.pts!))
  // A quarter turn of the gap's direction gives one of the two normals. The next line flips it
  // when it points away from the centre of all palisade points. With the gap along +x this gives
  // +z, and a centre 5 m towards −z makes the product −5, so it becomes −z.
  const inward = new Vector3(-along.z, 0, along.x)
  if (inward.dot(new Vector3(cx, 0, cz).sub(a.clone().lerp(b, 0.5))) < 0) inward.negate()
  const gap: Gap = { kit, random, a, b, inward }

  const jambA: Jamb = { ...sectionFrame(endA.sec), point: a, into: along }
  // Seen from the second end the gap runs the other way, so the direction is negated. The clone
  // keeps the first jamb's vector as it is.
  const jambB: Jamb = { ...sectionFrame(endB.sec), point: b, into: along.clone().negate() }
  // The end with the smaller distance to the trunks gets the stumps, the other the leaning posts.
  // A tie counts for the second end.
  const [quiet, smashed] =
    distanceToTrunks(world, b) <= distanceToTrunks(world, a) ? [jambA, jambB] : [jambB, jambA]
  // The first 1.2 m count for nothing. A gap of 4 m leaves 2.8, which gives round(1.75) = 2 stumps
  // and round(3.11) = 3 leaners. A gap of 1.2 m or less still gets one stump and two leaners.
  const room = Math.max(0, a.distanceTo(b) - 1.2)
  stumps(gap, quiet, clamp(Math.round(room / 1.6), 1, 3))
  leaners(gap, smashed, clamp(Math.round(room / 0.9), 2, 5))

  // The number placed so far is also the index of the next piece, so a piece that finds no room is
  // tried again with new draws. All eight share the 80 attempts, and those still waiting when
  // these run out are left away.
  for (let attempt = 0, placed = 0; attempt < 80 && placed < PIECES.length; attempt++)
    if (loosePost(gap, jambA, placed)) placed++
  for (let attempt = 0, placed = 0; attempt < 40 && placed < 2; attempt++)
    if (looseRail(gap, placed)) placed++
  for (let i = 0; i < 26; i++) {
    // The offset runs from −0.96 to 2.24 m, so about seven chips in ten fall on the inner side.
    const { x, z } = within(gap, random(), (random() - 0.3) * 3.2)
    kit.chip(random, x, z, random() < 0.3)
  }
}

/** At a fraction of the way from one end to the other, and metres inside the fence. */
function within({ a, b, inward }: Gap, fraction: number, inside: number): Vector3 {
  // The clone matters, since lerp would otherwise move the end of the gap itself. A negative
  // distance lands outside the fence.
  return a.clone().lerp(b, fraction).addScaledVector(inward, inside)
}

/** Where the post with this number from the end would stand. */
function postHole({ kit }: Gap, { point, into, sx }: Jamb, index: number): Vector3 {
  // The half puts the first post half a spacing past the end, not on it. The ground is read only
  // afterwards, as its height depends on the final x and z.
  const hole = point.clone().addScaledVector(into, (index + 0.5) * POST_SPACING * sx)
  return hole.setY(kit.ground(hole.x, hole.z) - SUNK)
}

/** Stands a post as its section would, leaning by `angle` towards `direction`. */
function sectionPostMatrix(
  position: Vector3,
  { X, Z, sx, sy }: SectionFrame,
  direction: Vector3,
  angle: number,
): Matrix4 {
  // Read from the right, a point is scaled, turned to the section's axes, leaned, and moved. Since
  // setPosition fills only the translation, the post pivots about its foot. The axis UP ×
  // direction makes a positive angle tip the top towards the direction, which may have any length
  // but must not be vertical or zero.
  return new Matrix4()
    .makeRotationAxis(UP.clone().cross(direction).normalize(), angle)
    .setPosition(position)
    .multiply(new Matrix4().makeBasis(X, UP, Z).scale(new Vector3(sx, sy, 1)))
}

function stumps(gap: Gap, jamb: Jamb, count: number): void {
  const { kit, random } = gap
  const { point, into, sx, sy } = jamb
  const posts = palisadePostLayout()
  const direction = gap.inward.clone().addScaledVector(into, 0.4)
  for (let e = 0; e < count; e++) {
    // Steps of three take entries 1, 4 and 7 of the layout, so stumps side by side are not copies
    // of neighbouring posts.
    const { k, r } = posts[(3 * e + 1) % posts.length]
    // The matrix scales heights by sy, so the wanted length is divided by it first. SUNK is added
    // because the foot stands that far below the ground. The first stump with a draw of 0.3 is
    // 1.45 + 0.12 = 1.57 m long, whatever sy is.
    const height = (STUMP_HEIGHTS[e] + (random() - 0.3) * 0.25 + SUNK) / sy
    const broken = { top: 0.06 + 0.09 * random(), seed: 700 + 13 * e }
    const matrix = sectionPostMatrix(postHole(gap, jamb, e), jamb, direction, 0.03 + 0.08 * random())
    kit.put(palisadePost(kit.materials, k, r, height, 0, matrix, broken))
  }
  // The last stump stands at (count − 1) + 0.5 spacings, so one obstacle from the end of the fence
  // to there covers them all.
  const reach = (count - 0.5) * POST_SPACING * sx
  kit.world.obstacles.seg(point.x, point.z, point.x + into.x * reach, point.z + into.z * reach, 0.13)
  for (let i = 0; i < 16; i++) {
    const [angle, radius] = [random() * TAU, 0.1 + 0.75 * random()]
    const x = point.x + into.x * reach * random() + Math.cos(angle) * radius
    const z = point.z + into.z * reach * random() + Math.sin(angle) * radius
    kit.chip(random, x, z, random() < 0.3)
  }
}

function leaners(gap: Gap, jamb: Jamb, count: number): void {
  const { kit, random, inward } = gap
  const { sx, sy } = jamb
  const posts = palisadePostLayout()
  const base = 0.58 + 0.08 * random()
  const matrices = Array.from({ length: count }, (_, l) => {
    const { k, r, h, tip } = posts[(l + 2) % posts.length]
    // Each post leans about 0.05 further than the one before. With five posts the angle stays
    // below 0.88 radians, well short of the quarter turn where the tangent used below would run
    // away.
    const angle = base + 0.05 * l + (random() - 0.5) * 0.03
    const foot = postHole(gap, jamb, l)
      .addScaledVector(inward, 0.03 * l)
      .addScaledVector(UP, 0.015 * l)
    const matrix = sectionPostMatrix(foot, jamb, inward, angle)
    const last = l === count - 1
    if (last) kit.put(palisadePost(kit.materials, k, r, LAST_LEANER, 0, matrix, { top: 0.09, seed: 820 + l }))
    else kit.put(palisadePost(kit.materials, k, r, h + SUNK / sy, tip, matrix))
    // as far as nobody can pass under it
    const low =
      Math.min((last ? LAST_LEANER : h + tip) * sy * Math.sin(angle), PERSON * Math.tan(angle)) + 0.1
    // A post leaning by an angle is PERSON high at PERSON · tan(angle) from its foot, and the
    // obstacle ends there or at the post's top, whichever is nearer. A last leaner at 0.7 with sy
    // = 1 gives min(1.00, 1.47) + 0.1 = 1.10 m.
    kit.world.obstacles.seg(foot.x, foot.z, foot.x + inward.x * low, foot.z + inward.z * low, 0.12)
    return matrix
  })
  hangRail(kit, matrices, RAIL_HEIGHTS[0], sy, 0.12, [])
  // The upper rail leaves out the broken last post. With only two leaners a single post would
  // remain, and a rail from a post to itself has no direction.
  if (count > 2) hangRail(kit, matrices.slice(0, -1), RAIL_HEIGHTS[1], sy, 0.1, [1])
  for (let i = 0; i < 14; i++) {
    const [angle, radius] = [random() * TAU, 0.1 + 0.9 * random()]
    const { x, z } = jamb.point.clone().addScaledVector(jamb.into, random() * count * POST_SPACING * sx)
    kit.chip(random, x + Math.cos(angle) * radius, z + Math.sin(angle) * radius, random() < 0.35)
  }
}

/** From the first of these posts to the last, and `overshoot` beyond. */
function hangRail(
  kit: BreachKit,
  posts: readonly Matrix4[],
  y: number,
  sy: number,
  overshoot: number,
  ends: number[],
): void {
  // Only the two outer posts fix the rail, so it is straight whatever the posts between them do.
  // It needs at least two matrices.
  const outer = [0, posts.length - 1]
  const height = y + SUNK / sy
  const [from, to] = outer.map(i => new Vector3(0, height, RAIL_Z).applyMatrix4(posts[i]))
  const [facingFrom, facingTo] = outer.map(i => new Vector3(0, 0, 1).transformDirection(posts[i]))
  // The length has to be measured before the next line, where sub overwrites `to` with the
  // difference.
  const length = from.distanceTo(to) + overshoot
  const axis = to.sub(from).normalize()
  // Crossing the summed facings with the axis, and the axis with the result, leaves the rail's z
  // along the average facing of both posts. The vectors are reused in place, so this order has to
  // stay.
  const up = facingFrom.add(facingTo).cross(axis).normalize()
  const matrix = new Matrix4()
    .makeBasis(axis, up, axis.clone().cross(up))
    .setPosition(from.addScaledVector(axis, length / 2))
  kit.put(halfLogRail(kit.materials, length, railSeed(y), matrix, { ends }))
  for (const i of outer)
    kit.put([ropeLashing(kit.materials, i, at(0, height, LASHING_Z).premultiply(posts[i]))])
}

/** False when it found no room. */
function loosePost(gap: Gap, { sx, sy }: SectionFrame, index: number): boolean {
  const { kit, random } = gap
  const kind = PIECES[index]
  // Five and eight share no factor, so the eight pieces take eight different posts: 3, 0, 5, 2, 7,
  // 4, 1, 6.
  const { k, r, h, tip } = palisadePostLayout()[(5 * index + 3) % 8]
  const side = random() < 0.72 ? 1 : -1
  const distance = kind === 'entier' ? 0.2 + 0.7 * random() : 0.25 + 2.3 * random()
  const position = within(gap, 0.12 + 0.76 * random(), side > 0 ? distance : -Math.min(1.6, distance))
  // On the outer side the heading is reversed, so a piece points away from the fence on whichever
  // side it fell.
  const heading = veered(gap.inward, (random() - 0.5) * 1.5).multiplyScalar(side)
  const [full, snapped] = [(h + 0.1) * sy, (0.9 + 0.9 * random()) * sy]
  // An upper piece begins where the post snapped and a lower piece ends there. With h = 2, sy = 1
  // and a snap at 1.3, the full 2.1 m gives an upper piece of 0.8 m or a lower one of 1.3 m.
  const start = kind === 'haut' ? snapped : 0
  const length = kind === 'bas' ? snapped : full - start
  const lying = kit.lay(length, r * sx * 1.04, position, heading, random() * TAU, start)
  // Nothing has been put yet, so a failed attempt leaves no geometry and costs only its random
  // draws.
  if (!lying) return false
  let ends: PostOptions = { foot: true }
  if (kind === 'haut') ends = { low: 0.05 + 0.07 * random(), seed: 600 + index }
  if (kind === 'bas') ends = { top: 0.05 + 0.08 * random(), foot: true, seed: 640 + index }
  kit.put(
    palisadePost(kit.materials, k, r * sx, length, kind === 'bas' ? 0 : tip * sy, at(0, start, 0), ends),
    lying,
  )
  return true
}

/** A piece of rail with its rope still round it. False when it found no room. */
function looseRail(gap: Gap, index: number): boolean {
  const { kit, random } = gap
  const length = 0.8 + 0.7 * random()
  const position = within(gap, 0.2 + 0.6 * random(), 0.4 + 1.8 * random())
  const angle = random() * TAU
  const lying = kit.lay(length, 0.08, position, new Vector3(Math.cos(angle), 0, Math.sin(angle)), 0)
  if (!lying) return false

  const faceUp = random() < 0.55
  // A laid piece runs along its own y, while a rail runs along x and faces z. The axis, the
  // upright face made square to it and their cross product form that new frame.
  const axis = UP.clone().transformDirection(lying)
  const face = UP.clone()
    .projectOnPlane(axis)
    .setLength(faceUp ? 1 : -1)
  const centre = new Vector3(0, length / 2, 0).applyMatrix4(lying).addScaledVector(UP, faceUp ? 0 : -0.075)
  const matrix = new Matrix4().makeBasis(axis, face.clone().cross(axis), face).setPosition(centre)
  kit.put(halfLogRail(kit.materials, length, 300 + index, matrix, { face: true, ends: [-1, 1] }))

  const knot = new Vector3((random() - 0.5) * length * 0.5, 0, -0.035)
  // The ring is first turned to go round the rail's x axis and only then squeezed in z, to fit the
  // flat half log. Squeezing first would thin the rope along its ring axis instead.
  const loop = new TorusGeometry(0.088, 0.013, 3, 8)
    .rotateY(Math.PI / 2)
    .scale(1, 1, 0.58)
    .translate(knot.x, knot.y, knot.z)
  const mat = kit.materials.rope
  kit.put([{ geo: bakeVertexShade(loop, { y0: -1, y1: 1, seed: 77 + index }), mat }], matrix)
  // This moves the knot itself into world space, so it must follow the loop, which needs it in the
  // rail's frame. The tail is built in world space and is therefore put without a matrix.
  const tail = ropeTail(kit, knot.applyMatrix4(matrix), angle + Math.PI / 2 + (random() - 0.5) * 1.2, index)
  kit.put([{ geo: bakeVertexShade(tail, { y0: -1, y1: 1, seed: 79 + index }), mat }])
  return true
}

/**
 * Six points run from 0.08 to 0.48 m out from the knot, swaying up to 0.04 m aside. Each takes its
 * own ground height plus 0.012, just over the rope's radius of 0.011, so the tail follows a slope
 * without sinking in.
 */
function ropeTail(kit: BreachKit, knot: Vector3, heading: number, index: number): TubeGeometry {
  const [cos, sin] = [Math.cos(heading), Math.sin(heading)]
  const points = Array.from({ length: 6 }, (_, i) => {
    const [out, aside] = [0.08 + 0.08 * i, 0.04 * Math.sin(1.7 * i + index)]
    const [x, z] = [knot.x + cos * out - sin * aside, knot.z + sin * out + cos * aside]
    return new Vector3(x, kit.ground(x, z) + 0.012, z)
  })
  return new TubeGeometry(new CatmullRomCurve3(points), 10, 0.011, 4)
}
