// A bone is a tube: rings along a line, fitted inside the skin. The skeleton is made of them, drawn, and asked
// whether a point lies in bone.
import { Box3, type BufferGeometry, Color, Vector3 } from 'three'
import { BONE_INDEX } from '../../characters/rig'
import { clamp, fract, lerp, TAU } from '../../shared/maths'
import { type Colour, FleshBuilder } from '../cutting/flesh'
import { perpendicularUnit } from '../measures'
import { pullInside, type SkinDepthMap, type SkinMaps, skinDepth } from './skin-depth'

/** What a bone keeps from the skin. */
const BONE_MARGIN = 0.01
export const HAND_BONE_MARGIN = 0.003
export const FOOT_BONE_MARGIN = 0.006
const TIP_SLACK = 0.003

const colour = (hex: string): Colour => new Color(hex).toArray() as unknown as Colour
export type BoneColour = 'bone' | 'cart' | 'dark' | 'tooth'
const BONE_COLORS: Readonly<Record<BoneColour, Colour>> = {
  bone: colour('#ddd0aa'),
  cart: colour('#c3cbc4'),
  dark: colour('#3b2a1c'),
  tooth: colour('#efe8d2'),
}

// ---------------------------------------------------------------------------------- cross-sections

/** A convex outline: its corners, and for each edge the outward normal with its distance from the middle. */
export interface TubeShape {
  pts: readonly (readonly [x: number, y: number])[]
  pl: readonly (readonly [nx: number, ny: number, o: number])[]
}

export function shape2d(pts: [number, number][]): TubeShape {
  const pl = pts.map(([x, y], k) => {
    const [x1, y1] = pts[(k + 1) % pts.length]!
    const length = Math.hypot(x1 - x, y1 - y)
    const nx = (y1 - y) / length
    const ny = (x - x1) / length
    const o = nx * x + ny * y
    return o < 0 ? ([-nx, -ny, -o] as const) : ([nx, ny, o] as const)
  })
  return { pts, pl }
}

const round = (sides: number, from = 0) =>
  shape2d(
    Array.from({ length: sides }, (_, k) => {
      const angle = from + (TAU * k) / sides
      return [Math.cos(angle), Math.sin(angle)]
    }),
  )

/** The order of the corners numbers the edges for painting. */
export const TUBE_SHAPES = {
  tri: shape2d([
    [1, 0],
    [-1, 1],
    [-1, -1],
  ]),
  box: shape2d([
    [1, 1],
    [-1, 1],
    [-1, -1],
    [1, -1],
  ]),
  r5: round(5, Math.PI / 2),
  r6: round(6),
  r8: round(8),
  r10: round(10),
}

// -------------------------------------------------------------------------------------------- rings

export interface TubeRing {
  c: Vector3
  /** Unit axes of the ring's plane, and half its size along each. */
  u: Vector3
  v: Vector3
  a: number
  b: number
  /** How far the fitting shrank them. */
  fa?: number
  fb?: number
}

type Sizes = number | readonly number[]
type RingAxis = Vector3 | ((k: number, tangent: Vector3) => Vector3)

/** Rings across a line; `up` says where their first axis points. */
export function ringFrames(centres: readonly Vector3[], a: Sizes, b: Sizes, up: RingAxis): TubeRing[] {
  const size = (sizes: Sizes, k: number) => (typeof sizes === 'number' ? sizes : sizes[k]!)
  return centres.map((c, k) => {
    const before = centres[Math.max(k - 1, 0)]!
    const after = centres[Math.min(k + 1, centres.length - 1)]!
    const tangent = after.clone().sub(before).normalize()
    const u = perpendicularUnit(typeof up === 'function' ? up(k, tangent) : up, tangent)
    return { c: c.clone(), u, v: tangent.clone().cross(u), a: size(a, k), b: size(b, k) }
  })
}

/** One corner of a ring whose sizes are scaled by `sa` and `sb`. */
function corner(ring: TubeRing, [x, y]: readonly [number, number], out: Vector3, sa = 1, sb = 1): Vector3 {
  return out
    .copy(ring.c)
    .addScaledVector(ring.u, x * ring.a * sa)
    .addScaledVector(ring.v, y * ring.b * sb)
}

export function ringPoints(ring: TubeRing, { pts }: TubeShape): Vector3[] {
  return pts.map(at => corner(ring, at, new Vector3()))
}

// ------------------------------------------------------------------------------------------- tubes

/** The stretch from one ring to the next. */
interface TubeSegment {
  R0: TubeRing
  R1: TubeRing
  d: Vector3
  nA: Vector3
  nB: Vector3
  /** The fractions between which it is asked: neighbours overlap a little. */
  s0: number
  s1: number
}

export interface BoneTube {
  bone: string
  rings: TubeRing[]
  shape: TubeShape
  /** Points before the first ring and after the last, to which the ends narrow. */
  tip0: Vector3 | null
  tip1: Vector3 | null
  margin: number
  color: BoneColour
  /** The skin that it must stay under; none leaves it as it is. */
  hulls: SkinMaps | null
  /** Colour of one face. Ring −1 is the start's cap, the last ring the end's. */
  paint: ((ring: number, edge: number) => BoneColour | null) | null
  /** The inside surface of a hollow: faces inward and is no bone. */
  inv: boolean
  /** What is carved out of this tube. */
  hollow: BoneTube | null
  segs: TubeSegment[]
  box: Box3
}

export function boneTube(bone: string, rings: TubeRing[], options: Partial<BoneTube> = {}): BoneTube {
  return {
    bone,
    rings,
    shape: TUBE_SHAPES.r6,
    tip0: null,
    tip1: null,
    margin: BONE_MARGIN,
    color: 'bone',
    hulls: null,
    paint: null,
    inv: false,
    hollow: null,
    segs: [],
    box: new Box3(),
    ...options,
  }
}

// --------------------------------------------------------------------------------- under the skin

const _corner = new Vector3()

/** The largest of a few scales between `lo` and `hi` that pass; `lo` itself isn't asked. */
function largest(lo: number, hi: number, passes: (scale: number) => boolean): number {
  for (let n = 0; n < 6; n++) {
    const mid = (lo + hi) / 2
    if (passes(mid)) lo = mid
    else hi = mid
  }
  return lo
}

/** Brings a tube under the skin: its line first, deepest ring ahead, then its girth. */
export function fitTube(tube: BoneTube): void {
  const { hulls, margin, shape } = tube
  if (!hulls?.length) return
  const depth = (p: Vector3) => skinDepth(hulls, p)
  const fits = (ring: TubeRing, sa: number, sb: number) =>
    shape.pts.every(at => depth(corner(ring, at, _corner, sa, sb)) >= margin)

  centreRings(tube, hulls, depth)
  if (!tube.paint) trimEnds(tube, depth)
  const { rings } = tube
  for (const ring of rings) shrinkRing(ring, (sa, sb) => fits(ring, sa, sb))
  shrinkBetween(rings, fits)

  // Where a limb closes over a tip, its slices are least exact. A tip that can't come inside is left out.
  for (const [tip, end] of [
    ['tip0', rings[0]!],
    ['tip1', rings.at(-1)!],
  ] as const) {
    if (!tube[tip]) continue
    pullInside(hulls, tube[tip], margin + TIP_SLACK, end.c)
    if (depth(tube[tip]) < 0) tube[tip] = null
  }
}

function centreRings({ rings, margin }: BoneTube, hulls: SkinMaps, depth: (p: Vector3) => number): void {
  const fix = (ring: TubeRing, previous?: TubeRing) => {
    if (depth(ring.c) >= margin + 0.002) return
    const need = margin + 0.3 * Math.min(ring.a, ring.b) + 0.001
    const anchor = previous && depth(previous.c) >= need ? previous.c : onAxis(hulls[0]!, ring.c)
    pullInside(hulls, ring.c, need, anchor)
  }
  const depths = rings.map(ring => depth(ring.c))
  const deepest = depths.indexOf(Math.max(...depths))
  fix(rings[deepest]!)
  for (let k = deepest - 1; k >= 0; k--) fix(rings[k]!, rings[k + 1])
  for (let k = deepest + 1; k < rings.length; k++) fix(rings[k]!, rings[k - 1])
}

function onAxis({ A, u, L }: SkinDepthMap, p: Vector3): Vector3 {
  return A.clone().addScaledVector(u, clamp(p.clone().sub(A).dot(u), 0, L))
}

/** A limb's bone may end short where the skin does. */
function trimEnds(tube: BoneTube, depth: (p: Vector3) => number): void {
  const { rings, margin } = tube
  const outside = (ring: TubeRing) => rings.length > 2 && depth(ring.c) < 0.5 * margin
  while (outside(rings.at(-1)!)) {
    rings.pop()
    tube.tip1 = null
  }
  while (outside(rings[0]!)) {
    rings.shift()
    tube.tip0 = null
  }
}

function scale(ring: TubeRing, sa: number, sb: number): void {
  ring.a *= sa
  ring.b *= sb
  ring.fa = (ring.fa ?? 1) * sa
  ring.fb = (ring.fb ?? 1) * sb
}

/** Flat where that keeps more of the bone, else smaller all round. */
function shrinkRing(ring: TubeRing, fits: (sa: number, sb: number) => boolean): void {
  if (fits(1, 1)) return
  const search = (passes: (s: number) => boolean) => {
    const s = largest(0.15, 1, passes)
    return passes(s) ? s : 0
  }
  const sa = search(s => fits(s, 1))
  const sb = search(s => fits(1, s))
  const su = search(s => fits(s, s)) || 0.15
  if (su * su >= Math.max(sa, sb)) scale(ring, su, su)
  else if (sa >= sb) scale(ring, sa, 1)
  else scale(ring, 1, sb)
}

/** The skin may dip between two rings that fit. */
function shrinkBetween(rings: TubeRing[], fits: (ring: TubeRing, sa: number, sb: number) => boolean): void {
  const factors = rings.map(() => 1)
  for (let k = 0; k + 1 < rings.length; k++) {
    for (const f of [0.25, 0.5, 0.75]) {
      const ring = between(rings[k]!, rings[k + 1]!, f)
      if (fits(ring, 1, 1) || !fits(ring, 0.3, 0.3)) continue
      const s = largest(0.3, 1, s => fits(ring, s, s))
      factors[k] = Math.min(factors[k]!, s)
      factors[k + 1] = Math.min(factors[k + 1]!, s)
    }
  }
  rings.forEach((ring, k) => {
    scale(ring, factors[k]!, factors[k]!)
  })
}

function between(R0: TubeRing, R1: TubeRing, f: number): TubeRing {
  return {
    c: R0.c.clone().lerp(R1.c, f),
    u: R0.u.clone().lerp(R1.u, f).normalize(),
    v: R0.v.clone().lerp(R1.v, f).normalize(),
    a: lerp(R0.a, R1.a, f),
    b: lerp(R0.b, R1.b, f),
  }
}

// ------------------------------------------------------------------------------- what lies in bone

/** Call it when the tube has its final form: `tubeContains` reads what it prepares. */
export function tubeSegments(tube: BoneTube): void {
  const { rings, tip0, tip1, shape } = tube
  const last = rings.length - 1
  const segment = (R0: TubeRing, R1: TubeRing, s0: number, s1: number): TubeSegment => {
    const d = R1.c.clone().sub(R0.c)
    const normal = ({ u, v }: TubeRing) => {
      const n = u.clone().cross(v).normalize()
      return n.dot(d) < 0 ? n.negate() : n
    }
    return { R0, R1, d, nA: normal(R0), nB: normal(R1), s0, s1 }
  }
  const point = (ring: TubeRing, c: Vector3): TubeRing => ({ ...ring, c, a: 0, b: 0 })
  tube.segs = rings
    .slice(0, -1)
    .map((ring, k) => segment(ring, rings[k + 1]!, k > 0 || tip0 ? -0.2 : 0, k + 1 < last || tip1 ? 1.2 : 1))
  for (const [ring, tip] of [
    [rings[0]!, tip0],
    [rings[last]!, tip1],
  ] as const)
    if (tip) tube.segs.push(segment(ring, point(ring, tip), last > 0 ? -0.2 : 0, 1))

  const points = rings.flatMap(ring => ringPoints(ring, shape))
  for (const tip of [tip0, tip1]) if (tip) points.push(tip)
  tube.box = new Box3().setFromPoints(points).expandByScalar(0.005)
}

/** With a margin the tube counts as that much thicker. */
export function tubeContains({ box, segs, shape }: BoneTube, p: Vector3, margin = 0): boolean {
  return box.containsPoint(p) && segs.some(segment => segmentContains(segment, shape, p, margin))
}

const _offset = new Vector3()
const _axis = new Vector3()

function segmentContains(segment: TubeSegment, shape: TubeShape, p: Vector3, margin: number): boolean {
  const { R0, R1, d, nA, nB, s0, s1 } = segment
  const past = _offset.subVectors(p, R0.c).dot(nA)
  const length = past - _offset.subVectors(p, R1.c).dot(nB)
  if (length <= 1e-9) return false
  const f = past / length
  if (f < s0 || f > s1) return false
  const g = clamp(f, 0, 1)
  const a = lerp(R0.a, R1.a, g) + margin
  const b = lerp(R0.b, R1.b, g) + margin
  if (a < 1e-5 || b < 1e-5) return false
  _offset.subVectors(p, R0.c).addScaledVector(d, -f)
  const x = _offset.dot(_axis.lerpVectors(R0.u, R1.u, g).normalize()) / a
  const y = _offset.dot(_axis.lerpVectors(R0.v, R1.v, g).normalize()) / b
  return shape.pl.every(([nx, ny, o]) => nx * x + ny * y <= o)
}

/** The same without what is carved out. */
export function tubeSolidContains(tube: BoneTube, p: Vector3, margin = 0): boolean {
  return tubeContains(tube, p, margin) && !(tube.hollow && tubeContains(tube.hollow, p, -margin))
}

// ---------------------------------------------------------------------------------------- the mesh

/** `out` points out of the tube. */
type EmitTriangle = (
  tube: BoneTube,
  p0: Vector3,
  p1: Vector3,
  p2: Vector3,
  out: Vector3,
  color: BoneColour,
) => void

export function meshTube(tube: BoneTube, emit: EmitTriangle): void {
  const { rings, shape, paint, color } = tube
  const corners = shape.pts.length
  const last = rings.length - 1
  const P = rings.map(ring => ringPoints(ring, shape))
  const colourAt = (ring: number, edge: number) => paint?.(ring, edge) ?? color

  for (let k = 0; k < last; k++) {
    const middle = rings[k]!.c.clone().lerp(rings[k + 1]!.c, 0.5)
    for (let e = 0; e < corners; e++) {
      const f = (e + 1) % corners
      const [a, b, c, d] = [P[k]![e]!, P[k]![f]!, P[k + 1]![f]!, P[k + 1]![e]!]
      // Away from the line: a rib's first rings may be turned so far that their own normals mislead.
      const out = a.clone().add(b).add(c).add(d).divideScalar(4).sub(middle)
      emit(tube, a, b, c, out, colourAt(k, e))
      emit(tube, a, c, d, out, colourAt(k, e))
    }
  }

  const close = (k: number, tip: Vector3 | null, neighbour: number, painted: number) => {
    const ring = rings[k]!
    const rim = P[k]!
    if (tip) {
      for (let e = 0; e < corners; e++) {
        const [p, q] = [rim[e]!, rim[(e + 1) % corners]!]
        const out = p.clone().add(q).add(tip).divideScalar(3).sub(ring.c)
        emit(tube, p, q, tip, out, colourAt(painted, e))
      }
      return
    }
    const out = ring.c.clone().sub(rings[neighbour]!.c)
    for (let e = 1; e <= corners - 2; e++)
      emit(tube, rim[0]!, rim[e]!, rim[e + 1]!, out, colourAt(painted, e))
  }
  close(0, tube.tip0, Math.min(1, last), -1)
  close(last, tube.tip1, Math.max(last - 1, 0), last)
}

/** All tubes as one flat-shaded geometry, each triangle in a shade of its own. */
export function skeletonGeometry(tubes: readonly BoneTube[]): BufferGeometry {
  const flesh = new FleshBuilder(6000)
  const e1 = new Vector3()
  const e2 = new Vector3()
  const normal = new Vector3()
  let count = 0
  for (const each of tubes) {
    meshTube(each, (tube, p0, p1, p2, out, color) => {
      normal.crossVectors(e1.subVectors(p1, p0), e2.subVectors(p2, p0))
      if (normal.lengthSq() < 1e-14) return
      if (normal.dot(out) < 0 !== tube.inv) {
        ;[p1, p2] = [p2, p1]
        normal.negate()
      }
      normal.normalize()
      count++
      const bright = 0.86 + 0.14 * fract(Math.sin(count * 12.9898) * 43758.5453)
      const tint = BONE_COLORS[color] ?? BONE_COLORS.bone
      for (const p of [p0, p1, p2]) flesh.vertex(p, normal, tint, BONE_INDEX[tube.bone]!, bright)
    })
  }
  return flesh.build()
}
