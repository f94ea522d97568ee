// Lays the template's low-poly skin on a segment: every height, build and outfit wears the same meshes.
import { Vector3 } from 'three'
import { clamp, mod, smoothstep as S, TAU } from '../shared/maths'
import { PART_COLORS } from './atlas'
import { breastTris } from './breasts'
import { fingerJoint, handCorners, handSkin, handUvPacker } from './hand-uv'
import { BONE_INDEX } from './rig'
import { BODY_TEMPLATES, profileAt, radiusAt } from './template'
import type { BodySegment, MeshBuilder, PartKind, PartMesh, SkinWeights, WorkTriangle } from './types'
import { trunkWeights, waistFit } from './waist'

const { PI, abs, cos, sin, max, min } = Math

/**
 * Places the mesh's vertices on the segment and emits its triangles. A pelvis needs its `waistRef` done
 * before, a thigh its `backRef`. A trunk closes round the `limbs` to come.
 */
export function emitMesh(
  segment: BodySegment,
  builder: MeshBuilder,
  mesh: PartMesh,
  limbs: BodySegment[] = [],
): void {
  const { kind } = segment
  segment.fitObj = segment.waistRef ? waistFit(segment, segment.waistRef) : null
  const positions = placeVertices(segment, mesh)
  for (const limb of limbs) closeRound(limb, positions)
  segment.meshPositions = positions
  segment.meshTris = mesh.tri
  const normals = smoothNormals(segment, mesh, positions)
  const triangles = workingList(mesh, positions, normals)

  if (kind === 'hand') {
    emitHand(segment, builder, mesh, triangles)
    return
  }
  if (kind === 'foot') segment.texTris = []
  if (segment.backRelief) raiseBack(segment, triangles)
  if (kind === 'thigh') triangles.push(...capTop(segment, mesh, positions))

  const emitter = new Emitter(segment, builder)
  const depth = segment.subdiv + (kind === 'torso' ? 1 : 0)
  for (const { P, N } of triangles) emitter.subdivide(emitter.corners(P, N), depth)
  emitter.flush()
  if (segment.breast) {
    for (const { P, N, W } of breastTris(segment, triangles)) emitter.emit(emitter.corners(P, N), W)
  }
}

// ------------------------------------------------------------------------------------ placement

/** How far the trunk's skin stands off the thighs, and keeps within the arms. Metres. */
const LAP = 0.003

/**
 * Where a template vertex goes, and how far from the axis it may stand: `s` times the outline there, or at
 * most `sInt` times the nearest inner outline. The parts' ends tuck into each other.
 */
export function remapTemplateVertex(
  kind: PartKind,
  t: number,
  k: number,
  theta: number,
): { t: number; s?: number; sInt?: number } {
  const front = cos(theta) > 0.4
  if (kind === 'torso') {
    if (t > 1.04) return { t: 1 + 0.2 * (t - 1.04), s: min(k, 0.95) }
    if (t < 0.1) return { t, sInt: 1 }
    return { t, s: min(k, 1.12) }
  }
  if (kind === 'pelvis') {
    if (t < 0.1) return { t, sInt: 0.97 * (1 - 0.3 * S(0, -0.16, t)) }
    if (t > 0.52 && abs(theta) > 0.45 && abs(theta) < 2) {
      return { t: 0.52 + 0.45 * (t - 0.52), s: min(k, front ? 1 : 1.05) }
    }
    if (t < 0.75 && front) return { t, s: min(k, 1.05) }
  }
  if (kind === 'head' && t > 0.8) return { t, s: min(k, 1.1) }
  return { t, s: k }
}

function placeVertices(segment: BodySegment, mesh: PartMesh): Vector3[] {
  const { kind, profile, kR, kC, f, o } = segment
  const raw = BODY_TEMPLATES.raw.parts[kind]
  const lo = raw.rings[1].t
  const hi = raw.rings[raw.rings.length - (kind === 'head' ? 1 : 2)].t

  const positions: Vector3[] = []
  for (let i = 0; i < mesh.v.length; i += 3) {
    const theta = mesh.v[i + 1]
    const k = mesh.v[i + 2]
    const { t, s, sInt } = remapTemplateVertex(kind, mesh.v[i], k, theta)
    const inner = clamp(t, lo, hi)
    const rawHere = profileAt(raw, t)
    const rawInner = profileAt(raw, inner)
    const own = profileAt(profile, inner)
    const a = radiusAt(rawHere.r, theta)
    const b = radiusAt(rawInner.r, theta)
    /** How far this body departs from the measured one. */
    const m = clamp(radiusAt(own.r, theta) / max(1e-5, b), 0.5, 2)
    const h = sInt === undefined ? s! * a * m : min(sInt, (k * a) / max(1e-5, b)) * b * m

    const x = segment.chainX(t)
    const r = segment.dress(segment.shape(t, theta, h) * kR, segment.layers(x), x, theta)
    const forward = (rawHere.c[0] + own.c[0] - rawInner.c[0]) * kC + r * cos(theta)
    const outward = (rawHere.c[1] + own.c[1] - rawInner.c[1]) * kC + r * sin(theta)
    const p = segment.axisPoint(t).addScaledVector(f, forward).addScaledVector(o, outward)

    if (segment.fitObj) segment.fitObj.fit(p, t, theta)
    else if (segment.backRef && cos(theta) < 0.3) segment.backRef.back(p, 0.003)
    positions.push(p)
  }
  return positions
}

/**
 * Trunks grow wider with weight than limbs do. Where a thigh comes out, the trunk's edge lies on its skin; a
 * shoulder stays inside its arm.
 */
function closeRound(limb: BodySegment, positions: Vector3[]): void {
  const arm = limb.kind === 'upperarm'
  for (const p of positions) {
    if (p.x * limb.A.x <= 0) continue
    const { t, th, r } = limb.project(p)
    const share = arm
      ? S(-0.09, -0.03, t) * S(0, 0.3, sin(th))
      : // Buttocks hang over.
        S(-0.08, -0.01, t) * S(-0.75, -0.45, cos(th)) * S(-0.3, 0.1, sin(th))
    if (share === 0) continue
    const out = r - limb.point(t, th).distanceTo(limb.center(t)) - (arm ? -4 * LAP : LAP)
    if (out > 0) p.addScaledVector(limb.dir(th), -out * share)
  }
}

function smoothNormals(segment: BodySegment, mesh: PartMesh, positions: Vector3[]): Vector3[] {
  const { tri, g, v } = mesh
  const sums = new Map<number, Vector3>()
  for (const group of Array.from(g)) if (!sums.has(group)) sums.set(group, new Vector3())
  for (let i = 0; i < tri.length; i += 3) {
    const face = faceVector(positions[tri[i]], positions[tri[i + 1]], positions[tri[i + 2]])
    for (let j = 0; j < 3; j++) sums.get(g[tri[i + j]])!.add(face)
  }
  return positions.map((p, i) => {
    const normal = sums.get(g[i])!.clone().normalize()
    const t = v[3 * i]
    if (segment.kind === 'pelvis' && t > 0.35) {
      // Crotch and leg openings are shaded as if they faced outward.
      const out = new Vector3().subVectors(p, segment.center(t)).normalize()
      normal.addScaledVector(out, 1.5 * S(0.35, 0.8, t)).normalize()
    }
    return normal
  })
}

function faceVector(a: Vector3, b: Vector3, c: Vector3): Vector3 {
  return new Vector3().subVectors(b, a).cross(new Vector3().subVectors(c, a))
}

function workingList({ tri }: PartMesh, positions: Vector3[], normals: Vector3[]): WorkTriangle[] {
  const triangles: WorkTriangle[] = []
  for (let i = 0; i < tri.length; i += 3) {
    const [a, b, c] = [tri[i], tri[i + 1], tri[i + 2]]
    triangles.push({
      P: [positions[a], positions[b], positions[c]],
      N: [normals[a], normals[b], normals[c]],
    })
  }
  return triangles
}

/** The lid that closes a thigh where it enters the pelvis: one sees it when the leg is raised. */
export function capTop(segment: BodySegment, { tri, g }: PartMesh, positions: Vector3[]): WorkTriangle[] {
  const edges: [number, number][] = []
  const uses = new Map<string, number>()
  const keyOf = ([a, b]: [number, number]) => `${min(g[a], g[b])} ${max(g[a], g[b])}`
  for (let i = 0; i < tri.length; i += 3) {
    for (let j = 0; j < 3; j++) {
      const edge: [number, number] = [tri[i + j], tri[i + ((j + 1) % 3)]]
      edges.push(edge)
      uses.set(keyOf(edge), (uses.get(keyOf(edge)) ?? 0) + 1)
    }
  }
  const high = (i: number) => segment.project(positions[i]).t <= 0.35
  const rim = edges.filter(edge => uses.get(keyOf(edge)) === 1 && high(edge[0]) && high(edge[1]))
  if (rim.length < 3) return []
  const centre = new Vector3()
  for (const [a] of rim) centre.addScaledVector(positions[a], 1 / rim.length)
  const up = segment.axis.clone().negate()
  return rim.map(([a, b]) => ({ P: [centre, positions[b], positions[a]], N: [up, up, up] }))
}

// ------------------------------------------------------------------------------------ back relief

/** A woman's upper back stands out further than its outline says. */
function raiseBack(segment: BodySegment, triangles: WorkTriangle[]): void {
  for (const t of [0.5, 0.66, 0.8, 0.92]) {
    for (const theta of [PI, PI - 0.5, PI + 0.5]) insertVertexAt(segment, triangles, t, theta)
  }
  const height = (t: number, theta: number) => {
    const d = segment.backD(t, theta)
    if (d === 0) return 0
    const layers = segment.layers(segment.chainX(t))
    return segment.dress(d, layers, 0, theta) - segment.dress(0, layers, 0, theta)
  }
  const raise = (p: Vector3, n: Vector3): [Vector3, Vector3] => {
    const { t, th, r } = segment.project(p)
    const h = height(t, th)
    if (h === 0) return [p, n]
    const d = 0.01
    const along = (height(t + d, th) - height(t - d, th)) / (2 * d * segment.len)
    const around = (height(t, th + d) - height(t, th - d)) / (2 * d * max(r, 0.02))
    const tilted = n
      .clone()
      .addScaledVector(segment.axis, -along)
      .addScaledVector(segment.f, sin(th) * around)
      .addScaledVector(segment.o, -cos(th) * around)
      .normalize()
    return [p.clone().addScaledVector(segment.dir(th), h), tilted]
  }
  // New points: `meshPositions` stay without the relief, for the pelvis is fitted to them.
  const raised = new Map<Vector3, [Vector3, Vector3]>()
  for (const triangle of triangles) {
    for (const i of [0, 1, 2]) {
      const p = triangle.P[i]
      const moved = raised.get(p) ?? raise(p, triangle.N[i])
      raised.set(p, moved)
      triangle.P[i] = moved[0]
      triangle.N[i] = moved[1]
    }
  }
}

/** Splits the outermost triangle under a point of the segment into three that meet there. */
export function insertVertexAt(
  segment: Pick<BodySegment, 'project'>,
  triangles: WorkTriangle[],
  t: number,
  theta: number,
): void {
  let best: { i: number; w: [number, number, number]; r: number } | null = null
  triangles.forEach(({ P }, i) => {
    const q = P.map(p => segment.project(p))
    if (q.some(({ th }) => cos(th - theta) < 0.5)) return
    const x = q.map(({ th }) => mod(th - theta + PI, TAU) - PI)
    const y = q.map(corner => corner.t - t)
    const det = (y[1] - y[2]) * (x[0] - x[2]) + (x[2] - x[1]) * (y[0] - y[2])
    if (abs(det) < 1e-12) return
    const a = ((y[1] - y[2]) * -x[2] + (x[2] - x[1]) * -y[2]) / det
    const b = ((y[2] - y[0]) * -x[2] + (x[0] - x[2]) * -y[2]) / det
    const c = 1 - a - b
    if (min(a, b, c) < -1e-6) return
    const r = a * q[0].r + b * q[1].r + c * q[2].r
    if (!best || r > best.r) best = { i, w: [a, b, c], r }
  })
  if (!best) return
  const { i, w } = best as { i: number; w: [number, number, number] }
  const { P, N, O } = triangles[i]
  const mix = (of: Vector3[]) =>
    new Vector3().addScaledVector(of[0], w[0]).addScaledVector(of[1], w[1]).addScaledVector(of[2], w[2])
  const X = mix(P)
  const NX = mix(N).normalize()
  const OX: [number, number] | null = O
    ? ([0, 1].map(axis => w[0] * O[0][axis] + w[1] * O[1][axis] + w[2] * O[2][axis]) as [number, number])
    : null
  const split = [0, 1, 2].map((a): WorkTriangle => {
    const b = (a + 1) % 3
    const part: WorkTriangle = { P: [P[a], P[b], X], N: [N[a], N[b], NX] }
    if (O && OX) part.O = [O[a], O[b], OX]
    return part
  })
  triangles.splice(i, 1, ...split)
}

// ------------------------------------------------------------------------------------ on the atlas

/** A corner and where it falls on the segment's region: the fraction around, and the row. */
interface Corner {
  p: Vector3
  n: Vector3
  /** None on the axis. */
  u: number | null
  y: number
  th: number
}

class Emitter {
  private readonly weights: SkinWeights
  private readonly widest: number
  private readonly whole: Corner[][] = []
  private readonly points = new Set<number>()

  constructor(
    private readonly segment: BodySegment,
    private readonly builder: MeshBuilder,
  ) {
    const { region } = segment
    this.weights = [[BONE_INDEX[segment.bone], 1]]
    this.widest = 1 + region.pad / region.w
  }

  corners(P: Vector3[], N: Vector3[]): Corner[] {
    return P.map((p, i) => this.corner(p, N[i]))
  }

  private corner(p: Vector3, n: Vector3): Corner {
    const { t, th, r } = this.segment.project(p)
    const { y, h } = this.segment.region
    return {
      p,
      n,
      th,
      u: r < 0.004 ? null : mod(th / TAU + 1.5, 1),
      y: y + clamp(this.segment.tToY(t), 0.5, h - 0.5),
    }
  }

  /** Splits a triangle until the atlas no longer stretches on it. The surface stays as flat as it was. */
  subdivide([a, b, c]: Corner[], depth: number): void {
    if (depth === 0) {
      this.keep([a, b, c])
      return
    }
    const ab = this.middle(a, b)
    const bc = this.middle(b, c)
    const ca = this.middle(c, a)
    const error = max(this.error(a, b, ab), this.error(b, c, bc), this.error(c, a, ca))
    if (error <= this.tolerance(a, b, c)) {
      this.keep([a, b, c])
      return
    }
    this.subdivide([a, ab, ca], depth - 1)
    this.subdivide([ab, b, bc], depth - 1)
    this.subdivide([ca, bc, c], depth - 1)
    this.subdivide([ab, bc, ca], depth - 1)
  }

  private keep(corners: Corner[]): void {
    this.whole.push(corners)
    for (const { p } of corners) this.points.add(placeOf(p.x, p.y, p.z))
  }

  /** Emits what was kept. Where a neighbour was split along a common edge, this side takes on its corner. */
  flush(): void {
    for (const corners of this.whole) this.sew(corners)
    this.whole.length = 0
    this.points.clear()
  }

  private sew([a, b, c]: Corner[]): void {
    for (const [from, to, tip] of [
      [a, b, c],
      [b, c, a],
      [c, a, b],
    ]) {
      const { p } = from
      const { p: q } = to
      if (!this.points.has(placeOf((p.x + q.x) * 0.5, (p.y + q.y) * 0.5, (p.z + q.z) * 0.5))) continue
      const middle = this.middle(from, to)
      this.sew([from, middle, tip])
      this.sew([middle, to, tip])
      return
    }
    this.emit([a, b, c])
  }

  emit(corners: Corner[], weights?: SkinWeights[]): void {
    const { segment, builder } = this
    const { region, kind, texTris } = segment
    const [a, b, c] = corners
    const us = unwrap(a, b, c)
    const x = [0, 0, 0]
    for (let i = 0; i < 3; i++) {
      const { p, n, y } = corners[i]
      x[i] = region.x + 0.5 + min(us[i], this.widest) * (region.w - 1)
      _uv[0] = x[i]
      _uv[1] = y
      builder.vertex(p, n, _uv, weights?.[i] ?? this.weightsAt(p), PART_COLORS[kind])
    }
    const first = builder.count - 3
    builder.tri(first, first + 1, first + 2)
    texTris?.push({ x, y: [a.y, b.y, c.y], h: [a.p.y, b.p.y, c.p.y], ny: [a.n.y, b.n.y, c.n.y] })
  }

  private weightsAt({ y }: Vector3): SkinWeights {
    const { bone, A } = this.segment
    return bone === 'spine' || bone === 'hips' ? trunkWeights(bone, A.y, y) : this.weights
  }

  private middle(a: Corner, b: Corner): Corner {
    return this.corner(
      new Vector3().addVectors(a.p, b.p).multiplyScalar(0.5),
      new Vector3().addVectors(a.n, b.n).normalize(),
    )
  }

  /** Pixels between where the middle of an edge belongs and where it would be drawn. */
  private error(a: Corner, b: Corner, middle: Corner): number {
    const [ua, ub, um] = unwrap(a, b, middle)
    return Math.hypot((um - (ua + ub) / 2) * (this.segment.region.w - 1), middle.y - (a.y + b.y) / 2)
  }

  private tolerance(a: Corner, b: Corner, c: Corner): number {
    const tolerance = this.segment.uvTol || 1
    if (this.segment.kind !== 'torso') return tolerance
    const centroid = new Vector3().add(a.p).add(b.p).add(c.p).divideScalar(3)
    return abs(this.segment.project(centroid).th) <= 0.7 ? 0.35 * tolerance : tolerance
  }
}

/** One number for a place: equal corners are equal to the last bit, and others hardly ever meet. */
const placeOf = (x: number, y: number, z: number) => 7919 * x + 104729 * y + 1299709 * z

const _uv: [number, number] = [0, 0]
const _u: [number, number, number] = [0, 0, 0]

/**
 * Brings corners on both sides of the back seam together; one on the axis goes between the others.
 * The result holds until the next call.
 */
function unwrap(a: Corner, b: Corner, c: Corner): [number, number, number] {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  let sum = 0
  let known = 0
  for (const { u } of [a, b, c]) {
    if (u === null) continue
    if (u < low) low = u
    if (u > high) high = u
  }
  const crosses = high - low > 0.5
  const place = (u: number | null) => (u !== null && crosses && u < 0.5 ? u + 1 : u)
  const us = [place(a.u), place(b.u), place(c.u)]
  for (const u of us) {
    if (u === null) continue
    sum += u
    known++
  }
  const mean = known > 0 ? sum / known : 0.5
  for (let i = 0; i < 3; i++) _u[i] = us[i] ?? mean
  return _u
}

/** Hands take their texture from a picture of a hand, so every triangle goes where its piece was packed. */
function emitHand(
  segment: BodySegment,
  builder: MeshBuilder,
  mesh: PartMesh,
  triangles: WorkTriangle[],
): void {
  const name = segment.name as 'hand_L' | 'hand_R'
  const place = handUvPacker(name, segment.region)
  const O = handCorners(name, mesh)
  segment.handTris = []
  segment.fingerJoint = fingerJoint(segment)
  triangles.forEach(({ P, N }, i) => {
    const atlas = place(O[i])
    const at = P.map(p => segment.project(p))
    const [a, b, c] = P.map((p, j) =>
      builder.vertex(p, N[j], atlas[j], handSkin(segment, at[j]), PART_COLORS.hand),
    )
    builder.tri(a, b, c)
    const centroid = new Vector3().add(P[0]).add(P[1]).add(P[2]).divideScalar(3)
    const out = segment.dir(segment.project(centroid).th)
    segment.handTris!.push({
      x: atlas.map(([x]) => x),
      y: atlas.map(([, y]) => y),
      o: O[i],
      t: at.map(({ t }) => t),
      facing: (N[0].dot(out) + N[1].dot(out) + N[2].dot(out)) / 3,
    })
  })
}
