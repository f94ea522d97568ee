// Unrolls a segment's triangles onto its region of the atlas and hands them to the builder, split wherever the
// painting would stretch on them. The surface stays as flat as it was.
import { Vector3 } from 'three'
import { clamp, fract, TAU } from '../../shared/maths'
import { PART_COLORS } from '../atlas'
import { BONE_INDEX } from '../rig'
import type { BodySegment, MeshBuilder, SkinWeights, WorkTriangle } from '../types'
import { trunkWeights } from './waist'

const { abs, max, min } = Math

/** Metres from the axis within which a corner has no side. */
const ON_AXIS = 0.004

/** A corner and where it falls on the region. */
class Corner {
  readonly p = new Vector3()
  readonly n = new Vector3()
  /** The fraction around, from the back; NaN on the axis. */
  u = 0.5
  /** The row of the atlas. */
  y = 0.5
  /** Near a seam: how far it goes with the other part's bone, and that bone. */
  share = 0.5
  other = 0
}

/** A body has tens of thousands of corners: all segments use the same ones, one after the other. */
const _corners: Corner[] = []
const _on = { t: 0.5, th: 0.5, r: 0.5 }
const _centroid = new Vector3()
const _uv = new Float64Array(2)
const _u = new Float64Array(3)

export class Unwrapper {
  private readonly weights: SkinWeights
  /** On the trunk, where some six triangles meet in every corner. */
  private readonly byHeight = new Map<number, SkinWeights>()
  private taken = 0
  /** The triangles that need no more splitting, three corners each, and the places of those corners. */
  private readonly kept: Corner[] = []
  private readonly places = new Set<number>()

  constructor(
    private readonly segment: BodySegment,
    private readonly builder: MeshBuilder,
    /** The corners that go partly with another part's bone. */
    private readonly shared: ReadonlyMap<Vector3, [bone: number, share: number]>,
  ) {
    this.weights = [[BONE_INDEX[segment.bone], 1]]
  }

  /** Emits a surface, each triangle split into four at most `depth` times. */
  refine(triangles: WorkTriangle[], depth: number): void {
    for (const { P, N } of triangles) {
      this.subdivide(this.corner(P[0], N[0]), this.corner(P[1], N[1]), this.corner(P[2], N[2]), depth)
    }
    const { kept } = this
    for (let i = 0; i < kept.length; i += 3) this.sew(kept[i], kept[i + 1], kept[i + 2])
  }

  /** Emits a triangle as it is, with weights of its own. */
  whole({ P, N, W }: WorkTriangle & { W?: SkinWeights[] }): void {
    this.emit(this.corner(P[0], N[0]), this.corner(P[1], N[1]), this.corner(P[2], N[2]), W)
  }

  private subdivide(a: Corner, b: Corner, c: Corner, depth: number): void {
    if (depth > 0) {
      const ab = this.middle(a, b)
      const bc = this.middle(b, c)
      const ca = this.middle(c, a)
      const tolerance = this.tolerance(a, b, c)
      if (max(this.error(a, b, ab), this.error(b, c, bc), this.error(c, a, ca)) > tolerance) {
        this.subdivide(a, ab, ca, depth - 1)
        this.subdivide(ab, b, bc, depth - 1)
        this.subdivide(ca, bc, c, depth - 1)
        this.subdivide(ab, bc, ca, depth - 1)
        return
      }
      this.taken -= 3
    }
    this.kept.push(a, b, c)
    this.places.add(placeBetween(a, a)).add(placeBetween(b, b)).add(placeBetween(c, c))
  }

  /** Where a neighbour was split along a common edge, this side takes on its corner. */
  private sew(a: Corner, b: Corner, c: Corner): void {
    if (!(this.sewEdge(a, b, c) || this.sewEdge(b, c, a) || this.sewEdge(c, a, b))) this.emit(a, b, c)
  }

  private sewEdge(from: Corner, to: Corner, tip: Corner): boolean {
    if (!this.places.has(placeBetween(from, to))) return false
    const middle = this.middle(from, to)
    this.sew(from, middle, tip)
    this.sew(middle, to, tip)
    return true
  }

  private emit(a: Corner, b: Corner, c: Corner, weights?: SkinWeights[]): void {
    const { segment, builder } = this
    const { region, kind, texTris } = segment
    const us = unwrap(a, b, c)
    for (let i = 0; i < 3; i++) {
      const corner = i === 0 ? a : i === 1 ? b : c
      const { p, n, y } = corner
      us[i] = region.x + 0.5 + min(us[i], 1 + region.pad / region.w) * (region.w - 1)
      _uv[0] = us[i]
      _uv[1] = y
      builder.vertex(p, n, _uv, weights?.[i] ?? this.weightsOf(corner), PART_COLORS[kind])
    }
    const first = builder.count - 3
    builder.tri(first, first + 1, first + 2)
    texTris?.push({
      x: [us[0], us[1], us[2]],
      y: [a.y, b.y, c.y],
      h: [a.p.y, b.p.y, c.p.y],
      ny: [a.n.y, b.n.y, c.n.y],
    })
  }

  private weightsOf({ p, share, other }: Corner): SkinWeights {
    const weights = this.weightsAt(p)
    if (share === 0) return weights
    // On the seam itself nothing is left for the waist: both sides of it move alike.
    const own: SkinWeights = weights.map(([bone, w], i) => [
      bone,
      w * (1 - 2 * share) + (i === 0 ? share : 0),
    ])
    return [...own, [other, share]]
  }

  private weightsAt({ y }: Vector3): SkinWeights {
    const { bone, A } = this.segment
    if (bone !== 'spine' && bone !== 'hips') return this.weights
    let weights = this.byHeight.get(y)
    if (!weights) {
      weights = trunkWeights(bone, A.y, y)
      this.byHeight.set(y, weights)
    }
    return weights
  }

  private corner(p: Vector3, n: Vector3): Corner {
    const corner = this.take()
    corner.p.copy(p)
    corner.n.copy(n)
    const shared = this.shared.get(p)
    corner.other = shared?.[0] ?? 0
    corner.share = shared?.[1] ?? 0
    return this.locate(corner)
  }

  private middle(a: Corner, b: Corner): Corner {
    const corner = this.take()
    corner.p.addVectors(a.p, b.p).multiplyScalar(0.5)
    corner.n.addVectors(a.n, b.n).normalize()
    corner.other = a.other || b.other
    corner.share = (a.share + b.share) / 2
    return this.locate(corner)
  }

  private take(): Corner {
    if (this.taken === _corners.length) _corners.push(new Corner())
    return _corners[this.taken++]
  }

  private locate(corner: Corner): Corner {
    const { segment } = this
    const { t, th, r } = segment.project(corner.p, _on)
    corner.u = r < ON_AXIS ? Number.NaN : fract(th / TAU + 1.5)
    corner.y = segment.region.y + clamp(segment.tToY(t), 0.5, segment.region.h - 0.5)
    return corner
  }

  /** Pixels between where the middle of an edge belongs and where it would be drawn. */
  private error(a: Corner, b: Corner, middle: Corner): number {
    const us = unwrap(a, b, middle)
    const dx = (us[2] - (us[0] + us[1]) / 2) * (this.segment.region.w - 1)
    const dy = middle.y - (a.y + b.y) / 2
    return Math.sqrt(dx * dx + dy * dy)
  }

  /** The chest, with its zips and lapels, is held to less. */
  private tolerance(a: Corner, b: Corner, c: Corner): number {
    const { segment } = this
    const tolerance = segment.uvTol || 1
    if (segment.kind !== 'torso') return tolerance
    _centroid.addVectors(a.p, b.p).add(c.p).divideScalar(3)
    return abs(segment.project(_centroid, _on).th) <= 0.7 ? 0.35 * tolerance : tolerance
  }
}

/** One number for the middle of an edge: equal places are equal to the last bit, and others hardly ever meet. */
function placeBetween({ p }: Corner, { p: q }: Corner): number {
  return 7919 * (p.x + q.x) + 104729 * (p.y + q.y) + 1299709 * (p.z + q.z)
}

/**
 * Brings corners on both sides of the back seam together; one on the axis goes between the others.
 * The result holds until the next call.
 */
function unwrap(a: Corner, b: Corner, c: Corner): Float64Array {
  _u[0] = a.u
  _u[1] = b.u
  _u[2] = c.u
  // Whatever is compared with NaN is false.
  const crosses = abs(a.u - b.u) > 0.5 || abs(b.u - c.u) > 0.5 || abs(c.u - a.u) > 0.5
  let sum = 0
  let known = 0
  for (let i = 0; i < 3; i++) {
    if (Number.isNaN(_u[i])) continue
    if (crosses && _u[i] < 0.5) _u[i] += 1
    sum += _u[i]
    known++
  }
  for (let i = 0; i < 3; i++) if (Number.isNaN(_u[i])) _u[i] = known > 0 ? sum / known : 0.5
  return _u
}
