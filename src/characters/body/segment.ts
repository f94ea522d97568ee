// One part of a body: rings of radii along a straight axis, reshaped by the sheet and widened by clothes.
// Every later step of a build, and the wounds, ask it where the surface lies.
import { Vector3 } from 'three'
import { lerp, smoothstep, TAU } from '../../shared/maths'
import type {
  BodySegment as Contract,
  GarmentLayer,
  PaintBand,
  PartKind,
  PartProfile,
  PersistedPart,
  ProfileRing,
  SegmentDefinition,
  SegmentName,
  SegmentPaintInfo,
  ShapeFunction,
  Side,
  WaistFit,
} from '../types'
import { layerEdges, layersAt } from './garments'
import { allocateBands } from './mesh-builder'
import { profileAt, radiusAt } from './template'

/** All that a build leaves on a segment and that can't be computed again from its definition. */
export const PERSISTED_PART_FIELDS = [
  'paintInfo',
  'meshPositions',
  'texTris',
  'handTris',
  'fingerJoint',
  'breastAnchors',
] as const satisfies readonly (keyof PersistedPart)[]

/** Forward and outward of a part. A foot's forward is its instep. */
export function segmentFrame(axis: Vector3, kind: PartKind, side?: Side): { f: Vector3; o: Vector3 } {
  // Both directions start from a world axis and lose their part along `axis`; `o` also loses its
  // part along `f`, so the three end up perpendicular. An axis parallel to the starting direction
  // would leave nothing to normalize.
  const f = kind === 'foot' ? new Vector3(0, 1, 0) : new Vector3(0, 0, 1)
  f.addScaledVector(axis, -f.dot(axis)).normalize()
  const o = new Vector3(side === 'R' ? -1 : 1, 0, 0)
  o.addScaledVector(axis, -o.dot(axis))
  o.addScaledVector(f, -o.dot(f)).normalize()
  return { f, o }
}

/** Chain coordinates: garments change right at their edge, so both sides of it are asked this far off. */
const EDGE = 1e-4
/** Rings closer than this to a garment's edge make way for it. */
const CROWDED = 0.03

/**
 * Scratch values shared by all segments: `project` overwrites the first, `centreAt` the second, so
 * neither may be kept across calls.
 */
const _toPoint = new Vector3()
const _centre = [0.5, 0.5]

const identity = (t: number) => t

/**
 * A place on the surface is `t` along the axis and `theta` around it, from `f` (0) towards `o` (a
 * quarter turn). Garments are looked up by a third number, `x`, which runs along a chain of parts.
 * `point` goes from coordinates to space and `project` comes back; `emit` lays the surface out in
 * rows, and `tToY` works only after it.
 */
export class BodySegment implements Contract {
  declare name: SegmentName
  declare kind: PartKind
  declare side?: Side
  declare A: Vector3
  declare B: Vector3
  declare axisLen?: number
  declare unmap?: (t: number) => number
  declare bone: string
  declare chain: SegmentDefinition['chain']
  declare radial: number
  declare ringStep?: number
  declare extraTs?: number[]
  declare kR: number
  declare items: GarmentLayer[]
  declare sole: number
  declare subdiv: number
  declare uvTol: number
  declare profile: PartProfile
  declare shape: ShapeFunction
  declare breast: SegmentDefinition['breast']
  declare backRelief: SegmentDefinition['backRelief']
  declare region: SegmentDefinition['region']

  /**
   * Written by `emit` and read by `tToY`.
   */
  declare paintInfo?: SegmentPaintInfo
  declare meshPositions?: Vector3[]
  declare meshTris?: ArrayLike<number>
  declare texTris?: PersistedPart['texTris']
  declare handTris?: PersistedPart['handTris']
  declare fingerJoint?: Vector3
  declare breastAnchors?: PersistedPart['breastAnchors']
  declare waistRef?: Contract
  declare sex?: number
  declare fitObj?: WaistFit | null
  declare backRef?: WaistFit | null

  /**
   * Scales the centre offsets, as `kR` scales the radii; without a value of its own it equals
   * `kR`.
   */
  kC: number
  /**
   * Turns `t` into a fraction of `len`. A segment with its own `map` needs the inverse in `unmap`,
   * or `project` won't find the `t` that `point` was given.
   */
  map: (t: number) => number
  readonly axis: Vector3
  readonly f: Vector3
  readonly o: Vector3
  readonly len: number

  constructor(definition: SegmentDefinition) {
    // Copies references, so vectors and garment lists are shared with the definition. The defaults
    // below must come after it, or an undefined `kC` or `map` would overwrite them.
    Object.assign(this, definition)
    this.kC = definition.kC ?? definition.kR
    this.map = definition.map ?? identity
    this.axis = new Vector3().subVectors(definition.B, definition.A)
    // Read before the axis is normalized, since afterwards its length would be 1.
    this.len = definition.axisLen ?? this.axis.length()
    this.axis.normalize()
    const { f, o } = segmentFrame(this.axis, definition.kind, definition.side)
    this.f = f
    this.o = o
  }

  chainX(t: number): number {
    return this.chain[1] + this.chain[2] * t
  }

  axisPoint(t: number): Vector3 {
    return this.A.clone().addScaledVector(this.axis, this.len * this.map(t))
  }

  /**
   * A given ring decides the offset even if it belongs to another `t`: `apex` uses this to keep a
   * tip in line with its end ring.
   */
  center(t: number, ring?: ProfileRing): Vector3 {
    const c = ring ? ring.c : centreAt(this.profile, t)
    return this.axisPoint(t)
      .addScaledVector(this.f, c[0] * this.kC)
      .addScaledVector(this.o, c[1] * this.kC)
  }

  /**
   * The sheet's shape acts on the template's radius before scaling. Relief of the back is not
   * included; `point` adds it.
   */
  skinR(t: number, theta: number, ring: ProfileRing = profileAt(this.profile, t)): number {
    return this.shape(t, theta, radiusAt(ring.r, theta)) * this.kR
  }

  layers(x: number): GarmentLayer[] {
    // What begins or ends right at the waist covers one of the two parts that meet there.
    if (this.kind === 'pelvis') x = Math.min(x, 0.999)
    else if (this.kind === 'torso') x = Math.max(x, 1.001)
    return layersAt(this.items, this.chain[0], x)
  }

  /** The skin's radius with clothes on: the outermost layer hangs loose, and every one adds its thickness. */
  dress(r: number, layers: GarmentLayer[], x: number, theta: number): number {
    // A bare foot leaves here, so it gets no sole either.
    if (layers.length === 0) return r
    // Relies on the layers running from the innermost to the outermost.
    const top = layers[layers.length - 1]
    let loose = top.loose
    // A cinching layer ignores its own looseness and takes a share of the loosest one beneath it:
    // with 0.2 and 0.1 below and a cinch of 0.5, the result is 0.1.
    if (top.cinch) {
      loose = 0
      for (const layer of layers) if (layer !== top) loose = Math.max(loose, layer.loose)
      loose *= top.cinch
    }
    // Only the outermost layer's flare counts, growing over the last 0.3 before its end.
    if (top.flare) loose += top.flare * smoothstep(top.to - 0.3, top.to, x)
    let dressed = r * (1 + loose)
    for (const layer of layers) dressed += layer.thick
    if (this.kind === 'foot' && this.sole > 0) {
      // The sole thickens just the half facing away from the instep. At two thirds of half a turn
      // the cosine is -0.5, which gives about 0.62 of the full amount. The inner `max` matters: a
      // negative number to the power 0.7 is NaN.
      dressed += Math.max(0, this.sole - 0.006) * Math.max(0, -Math.cos(theta)) ** 0.7
    }
    return dressed
  }

  backD(t: number, theta: number): number {
    return this.backRelief ? this.backRelief(t, theta) * this.kR : 0
  }

  point(
    t: number,
    theta: number,
    { clothed = true, extra = 0 }: { clothed?: boolean; extra?: number } = {},
  ): Vector3 {
    const ring = profileAt(this.profile, t)
    // Relief is added before dressing, so loose cloth widens it along with the skin; `extra` comes
    // on top of the clothes.
    let r = this.skinR(t, theta, ring) + this.backD(t, theta)
    if (clothed) {
      const x = this.chainX(t)
      r = this.dress(r, this.layers(x), x, theta)
    }
    return this.offset(this.center(t, ring), r + extra, theta)
  }

  dir(theta: number): Vector3 {
    return this.offset(new Vector3(), 1, theta)
  }

  /**
   * Centre offsets lie only along `f` and `o`, so the distance along the axis gives `t` before the
   * centre is known. `t` is not clamped to the ends, and a point exactly on the centre line gets
   * angle 0. Pass `out` to avoid a new object per call.
   */
  project(p: Vector3, out = { t: 0, th: 0, r: 0 }): { t: number; th: number; r: number } {
    const u = _toPoint.subVectors(p, this.A).dot(this.axis) / this.len
    const t = this.unmap ? this.unmap(u) : u
    const c = centreAt(this.profile, t)
    _toPoint.addScaledVector(this.axis, -this.len * this.map(t))
    const f = _toPoint.dot(this.f) - c[0] * this.kC
    const o = _toPoint.dot(this.o) - c[1] * this.kC
    out.t = t
    out.th = Math.atan2(o, f)
    out.r = Math.sqrt(f * f + o * o)
    return out
  }

  tToY(t: number): number {
    const pairs = this.paintInfo!.tyPairs
    if (t <= pairs[0][0]) return pairs[0][1]
    for (let n = 1; n < pairs.length; n++) {
      const to = pairs[n]
      // Where a step lies, two pairs have the same `t`, and an equal `t` stops at the first. With
      // pairs (0.2, 0), (0.4, 20), (0.4, 24) and (0.6, 44), 0.4 gives 20 and 0.5 gives 34.
      if (t > to[0]) continue
      const from = pairs[n - 1]
      const span = to[0] - from[0]
      // Avoids dividing by a span of nothing.
      return span < 1e-6 ? to[1] : lerp(from[1], to[1], (t - from[0]) / span)
    }
    return pairs[pairs.length - 1][1]
  }

  /**
   * Measures the rings, makes a band of each gap between them with a cap at both ends, and shares
   * out the region's height by physical size. Rows count from the top of the region, not of the
   * atlas.
   */
  emit(minRows = 2): SegmentPaintInfo {
    const rings = this.ringPositions().map(ring => this.measure(ring.t, ring.x))
    const last = rings.length - 1
    const { profile } = this
    const bands: Omit<PaintBand, 'y0' | 'y1'>[] = []

    const cap = (i: number, end: 0 | 1, tEnd: number) => {
      const ring = rings[i]
      const apex = this.apex(tEnd, ring)
      const phys = ring.points.reduce((sum, p) => sum + p.distanceTo(apex), 0) / ring.points.length
      bands.push({ type: 'cap', i, end, phys, stack: ring.stack, x0: ring.x, x1: ring.x, circ: ring.girth })
    }
    cap(0, 0, profile.t0)
    for (let i = 0; i < last; i++) {
      const a = rings[i]
      const b = rings[i + 1]
      const common = { i, x0: a.x, x1: b.x, circ: (a.girth + b.girth) / 2 }
      // Two rings at the same `t` are the two sides of a garment's edge, and the gap between them
      // is a step, not a tube.
      if (b.t - a.t > 1e-6) {
        let phys = 0
        for (let n = 0; n < this.radial; n++) phys += a.points[n].distanceTo(b.points[n]) / this.radial
        // Asked half-way, because the ends may lie right at an edge.
        const stack = materials(this.layers(this.chainX((a.t + b.t) / 2)))
        bands.push({ type: 'tube', phys, stack, ...common })
      } else {
        // The step is as high as the difference in mean radius, at least 0.002 so that it never
        // has zero size. The wider side supplies the materials, as its cloth is what ends there.
        const phys = Math.max(0.002, Math.abs(b.radius - a.radius))
        bands.push({ type: 'step', phys, stack: (b.radius > a.radius ? b : a).stack, ...common })
      }
    }
    cap(last, 1, profile.t1)

    const rows = allocateBands(
      bands.map(band => band.phys),
      this.region.h,
      minRows,
    )
    // Rows are matched by index, so bands must be pushed in order from one end to the other.
    const laid: PaintBand[] = bands.map((band, i) => ({ ...band, ...rows[i] }))
    const tyPairs: SegmentPaintInfo['tyPairs'] = [[profile.t0, laid[0].y0]]
    // Steps add no pairs of their own: the tubes on both sides leave the same `t` with two rows,
    // which is the jump `tToY` needs.
    for (const band of laid) {
      if (band.type === 'tube') tyPairs.push([rings[band.i].t, band.y0], [rings[band.i + 1].t, band.y1])
    }
    tyPairs.push([profile.t1, laid[laid.length - 1].y1])
    this.paintInfo = { key: this.kind, region: this.region, bands: laid, tyPairs, len: this.len }
    return this.paintInfo
  }

  /** Where the bands part: the profile's rings, and twice each place where other cloth comes to lie outside. */
  private ringPositions(): { t: number; x: number }[] {
    const { rings } = this.profile
    const step = this.ringStep ?? 1
    let positions = rings.filter((_, i) => i % step === 0).map(ring => ring.t)
    const lo = positions[0]
    const hi = rings[rings.length - 1].t
    // Skipping can miss the last ring: of ten rings, a step of 2 takes 0, 2, 4, 6 and 8, so ring 9
    // is added.
    if (positions[positions.length - 1] !== hi) positions.push(hi)

    // Extra rings within 0.02 of an end are ignored; the others displace profile rings that are
    // too near.
    const extra = (this.extraTs ?? []).filter(t => t > lo + 0.02 && t < hi - 0.02)
    if (extra.length > 0) {
      positions = positions.filter(t => extra.every(e => Math.abs(t - e) >= CROWDED))
      positions.push(...extra)
      positions.sort((a, b) => a - b)
    }

    const outermost = (t: number) => this.layers(this.chainX(t)).at(-1)?.mat ?? 'skin'
    // Turns chain coordinates back into `t`, the inverse of `chainX`. An edge hidden under another
    // garment leaves the outermost material unchanged and makes no break.
    const edges = layerEdges(this.items, this.chain[0])
      .map(x => (x - this.chain[1]) / this.chain[2])
      .filter(t => t > lo + 0.001 && t < hi - 0.001 && outermost(t - EDGE) !== outermost(t + EDGE))
      .sort((a, b) => a - b)
    // End rings stay however near an edge is. Each edge enters twice with one `t` but an `x` on
    // either side; the sort is stable, so the pair keeps its order.
    return [
      ...positions
        .filter(
          (t, i) => i === 0 || i === positions.length - 1 || edges.every(e => Math.abs(t - e) >= CROWDED),
        )
        .map(t => ({ t, x: this.chainX(t) })),
      ...edges.flatMap(t => [
        { t, x: this.chainX(t - EDGE) },
        { t, x: this.chainX(t + EDGE) },
      ]),
    ].sort((a, b) => a.t - b.t)
  }

  /**
   * `t` places the ring and `x` chooses its clothes, which is how the two sides of an edge come to
   * differ.
   */
  private measure(t: number, x: number): Ring {
    const ring = profileAt(this.profile, t)
    const layers = this.layers(x)
    const centre = this.center(t, ring)
    const points: Vector3[] = []
    let radius = 0
    let girth = 0
    for (let n = 0; n <= this.radial; n++) {
      // Starts at the back and goes round to it again. The repeated point closes the girth but is
      // left out of the mean radius.
      const theta = Math.PI + (TAU * n) / this.radial
      const r = this.dress(this.skinR(t, theta, ring), layers, x, theta)
      points.push(this.offset(centre.clone(), r, theta))
      if (n < this.radial) radius += r / this.radial
      if (n > 0) girth += points[n].distanceTo(points[n - 1])
    }
    const thick = layers.reduce((sum, layer) => sum + layer.thick, 0)
    return { t, x, ring, points, radius, girth, thick, stack: materials(layers) }
  }

  /** The tip of an end, pushed out by the cloth over it. */
  private apex(tEnd: number, { t, ring, thick }: Ring): Vector3 {
    const out = thick + (this.kind === 'foot' && thick > 0 ? 0.008 : 0)
    // Divides by `len` to turn a distance into `t`, and moves away from the ring: with cloth 0.01
    // thick and a length of 0.4, a tip at 1 goes to 1.025.
    return this.center(tEnd + (Math.sign(tEnd - t) * out) / this.len, ring)
  }

  /**
   * Changes `from` and returns it, so callers hand over a vector of their own.
   */
  private offset(from: Vector3, r: number, theta: number): Vector3 {
    return from.addScaledVector(this.f, r * Math.cos(theta)).addScaledVector(this.o, r * Math.sin(theta))
  }
}

interface Ring {
  t: number
  x: number
  ring: ProfileRing
  /** Once around from the back; the last repeats the first. */
  points: Vector3[]
  radius: number
  girth: number
  thick: number
  stack: string[]
}

function materials(layers: GarmentLayer[]): string[] {
  // Outermost first, the reverse of the layers' order, with skin always last. `map` has made a new
  // array, so reversing leaves the layers alone.
  return [...layers.map(layer => layer.mat).reverse(), 'skin']
}

/** The centre offsets alone: `project` runs for every texel corner of a body. Holds until the next call. */
function centreAt({ rings }: PartProfile, t: number): ArrayLike<number> {
  // Beyond the ends this returns the ring's own array, otherwise the shared one: read it, don't
  // write to it.
  const last = rings.length - 1
  if (t <= rings[0].t) return rings[0].c
  if (t >= rings[last].t) return rings[last].c
  let i = 1
  while (rings[i].t < t) i++
  const a = rings[i - 1]
  const b = rings[i]
  const w = (t - a.t) / (b.t - a.t)
  _centre[0] = lerp(a.c[0], b.c[0], w)
  _centre[1] = lerp(a.c[1], b.c[1], w)
  return _centre
}
