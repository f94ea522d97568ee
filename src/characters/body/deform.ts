// Lays the template's low-poly skin on a segment: every height, build and outfit wears the same meshes.
import { Vector3 } from 'three'
import { clamp, mod, smoothstep as S, TAU } from '../../shared/maths'
import { PART_COLORS } from '../atlas'
import type { BodySegment, MeshBuilder, PartKind, PartMesh, WorkTriangle } from '../types'
import { breastTris } from './breasts'
import { fingerJoint, handCorners, handSkin, handUvPacker } from './hand-uv'
import { BODY_TEMPLATES, profileAt, radiusAt } from './template'
import { Unwrapper } from './unwrap'
import { waistFit } from './waist'

const { PI, abs, cos, sin, max, min } = Math

/** What a placed mesh has beside its `meshPositions`. */
export interface Skin {
  /**
   * One for each vertex, in the order of `meshPositions`.
   */
  normals: Vector3[]
  /** The corners that go partly with another part's bone: at most half, on the seam itself. */
  shared: Map<Vector3, [bone: number, share: number]>
}

/** Puts the mesh's vertices on the segment. A pelvis needs its `waistRef` placed before, a thigh its `backRef`. */
export function placeMesh(segment: BodySegment, mesh: PartMesh): void {
  // The fit is set first, because `placeVertices` reads `fitObj` at every vertex; null clears one
  // left from an earlier placing.
  segment.fitObj = segment.waistRef ? waistFit(segment, segment.waistRef) : null
  segment.meshPositions = placeVertices(segment, mesh)
  segment.meshTris = mesh.tri
}

/**
 * Needs `placeMesh` to have run. The map starts empty and is keyed by the vector objects of
 * `meshPositions` themselves, so an equal copy of a point is not found in it.
 */
export function skinOf(segment: BodySegment, mesh: PartMesh): Skin {
  return { normals: smoothNormals(segment, mesh, segment.meshPositions!), shared: new Map() }
}

/** Emits the triangles of a placed mesh. */
export function emitMesh(
  segment: BodySegment,
  builder: MeshBuilder,
  mesh: PartMesh,
  { normals, shared }: Skin,
): void {
  const { kind } = segment
  const positions = segment.meshPositions!
  const triangles = workingList(mesh, positions, normals)

  // Hands leave before any step that adds or splits triangles, since `emitHand` matches them to
  // the mesh by index.
  if (kind === 'hand') {
    emitHand(segment, builder, mesh, triangles)
    return
  }
  if (kind === 'foot') segment.texTris = []
  // The relief must be in the list before it is refined and before `breastTris` reads it.
  if (segment.backRelief) raiseBack(segment, triangles, shared)
  if (kind === 'thigh') triangles.push(...capTop(segment, mesh, positions))

  const unwrapper = new Unwrapper(segment, builder, shared)
  unwrapper.refine(triangles, segment.subdiv + (kind === 'torso' ? 1 : 0))
  if (segment.breast) for (const triangle of breastTris(segment, triangles)) unwrapper.whole(triangle)
}

// ------------------------------------------------------------------------------------ placement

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
    // What lies above 1.04 is squeezed to a fifth: 1.54 becomes 1 + 0.2 * 0.5 = 1.1.
    if (t > 1.04) return { t: 1 + 0.2 * (t - 1.04), s: min(k, 0.95) }
    if (t < 0.1) return { t, sInt: 1 }
    return { t, s: min(k, 1.12) }
  }
  if (kind === 'pelvis') {
    if (t < 0.1) return { t, sInt: 0.97 * (1 - 0.3 * S(0, -0.16, t)) }
    // From 0.52 on, the flanks are drawn back toward that height: 0.8 becomes 0.52 + 0.45 * 0.28 =
    // 0.646. At 0.52 itself nothing moves, so the surface does not jump.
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
  // The range in which this body's own outline is read. Outside it the template's end rings give
  // the shape, scaled as the body differs at the nearest inner ring.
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
    // With a = 0.08, b = 0.1 and `sInt` = 0.97, a vertex at k = 1 keeps its 0.08, while one at k =
    // 1.5 would reach 0.12 and is held at 0.097; both then take the body's factor `m`.
    const h = sInt === undefined ? s! * a * m : min(sInt, (k * a) / max(1e-5, b)) * b * m

    const x = segment.chainX(t)
    // Cloth is added after the scaling by `kR`, so its thickness does not grow with the body.
    const r = segment.dress(segment.shape(t, theta, h) * kR, segment.layers(x), x, theta)
    // Between `lo` and `hi` the two raw centres are the same and only the body's own remains.
    // Beyond them its centre line goes on with the bend of the template.
    const forward = (rawHere.c[0] + own.c[0] - rawInner.c[0]) * kC + r * cos(theta)
    const outward = (rawHere.c[1] + own.c[1] - rawInner.c[1]) * kC + r * sin(theta)
    const p = segment.axisPoint(t).addScaledVector(f, forward).addScaledVector(o, outward)

    // Both calls are made for what they do to `p`, which is stored afterwards. The thigh's
    // correction leaves out its front, where the cosine is 0.3 or more.
    if (segment.fitObj) segment.fitObj.fit(p, t, theta)
    else if (segment.backRef && cos(theta) < 0.3) segment.backRef.back(p, 0.003)
    positions.push(p)
  }
  return positions
}

function smoothNormals(segment: BodySegment, mesh: PartMesh, positions: Vector3[]): Vector3[] {
  const { tri, g, v } = mesh
  // Sums are kept by group and not by vertex, so vertices of one group get the same sum and no
  // crease shows between them.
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
      // The outward pull grows from nothing at 0.35 to one and a half times the normal at 0.8.
      normal.addScaledVector(out, 1.5 * S(0.35, 0.8, t)).normalize()
    }
    return normal
  })
}

/**
 * Left at its full length, twice the triangle's area, so that large faces weigh more in the
 * smoothed normals.
 */
function faceVector(a: Vector3, b: Vector3, c: Vector3): Vector3 {
  return new Vector3().subVectors(b, a).cross(new Vector3().subVectors(c, a))
}

/**
 * The corners are the very vectors of `positions`, which lets maps keyed by point recognise them.
 * The `P` and `N` arrays are new, so a corner can be replaced without touching the mesh.
 */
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
  // Edges are compared by group and without direction; otherwise a seam with doubled vertices
  // would pass for an open border.
  const keyOf = ([a, b]: [number, number]) => `${min(g[a], g[b])} ${max(g[a], g[b])}`
  for (let i = 0; i < tri.length; i += 3) {
    for (let j = 0; j < 3; j++) {
      const edge: [number, number] = [tri[i + j], tri[i + ((j + 1) % 3)]]
      edges.push(edge)
      uses.set(keyOf(edge), (uses.get(keyOf(edge)) ?? 0) + 1)
    }
  }
  // A thigh is open at its lower end too; the limit keeps only the border near the top.
  const high = (i: number) => segment.project(positions[i]).t <= 0.35
  const rim = edges.filter(edge => uses.get(keyOf(edge)) === 1 && high(edge[0]) && high(edge[1]))
  if (rim.length < 3) return []
  const centre = new Vector3()
  for (const [a] of rim) centre.addScaledVector(positions[a], 1 / rim.length)
  const up = segment.axis.clone().negate()
  // The border edge is run backwards, as a neighbouring triangle would, so the lid faces the same
  // side as the skin around it.
  return rim.map(([a, b]) => ({ P: [centre, positions[b], positions[a]], N: [up, up, up] }))
}

// ------------------------------------------------------------------------------------ back relief

/** A woman's upper back stands out further than its outline says. What is sewn to her arms stays. */
function raiseBack(segment: BodySegment, triangles: WorkTriangle[], sewn: Skin['shared']): void {
  // The relief can only move corners, so twelve are added where it needs them, before anything is
  // raised.
  for (const t of [0.5, 0.66, 0.8, 0.92]) {
    for (const theta of [PI, PI - 0.5, PI + 0.5]) insertVertexAt(segment, triangles, t, theta)
  }
  // What the dressed surface gains by the relief, which is not `d` itself when cloth lies over it.
  const height = (t: number, theta: number) => {
    const d = segment.backD(t, theta)
    if (d === 0) return 0
    const layers = segment.layers(segment.chainX(t))
    return segment.dress(d, layers, 0, theta) - segment.dress(0, layers, 0, theta)
  }
  const raise = (p: Vector3, n: Vector3): [Vector3, Vector3] => {
    const { t, th, r } = segment.project(p)
    const h = height(t, th)
    if (h === 0 || sewn.has(p)) return [p, n]
    const d = 0.01
    // Slopes by central difference, as metres of height per metre of surface. On a segment 0.5
    // long, a difference of 0.002 gives 0.002 / (0.02 * 0.5) = 0.2. The floor of 0.02 keeps points
    // close to the axis from getting huge slopes.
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
  // Each point is raised once and the result shared, so triangles that met in a point still meet
  // in one object.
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

/** Splits the outermost triangle under a point of the segment into three that meet there, unless a corner does. */
export function insertVertexAt(
  segment: Pick<BodySegment, 'project'>,
  triangles: WorkTriangle[],
  t: number,
  theta: number,
): void {
  let best: { i: number; w: [number, number, number]; r: number } | null = null
  triangles.forEach(({ P }, i) => {
    const q = P.map(p => segment.project(p))
    // Corners more than 60 degrees away are on another side of the body, where flattening angles
    // to a plane would mislead.
    if (q.some(({ th }) => cos(th - theta) < 0.5)) return
    // Wrapped to half a turn either way: 3.1 against -3.1 gives about -0.08, not 6.2.
    const x = q.map(({ th }) => mod(th - theta + PI, TAU) - PI)
    const y = q.map(corner => corner.t - t)
    const det = (y[1] - y[2]) * (x[0] - x[2]) + (x[2] - x[1]) * (y[0] - y[2])
    if (abs(det) < 1e-12) return
    // Weights of the wanted point, which is the origin of this plane. For corners (-0.1, -0.1),
    // (0.1, -0.1) and (0, 0.1) they come to 0.25, 0.25 and 0.5.
    const a = ((y[1] - y[2]) * -x[2] + (x[2] - x[1]) * -y[2]) / det
    const b = ((y[2] - y[0]) * -x[2] + (x[0] - x[2]) * -y[2]) / det
    const c = 1 - a - b
    // The small tolerance lets a point on an edge count as inside.
    if (min(a, b, c) < -1e-6) return
    const r = a * q[0].r + b * q[1].r + c * q[2].r
    if (!best || r > best.r) best = { i, w: [a, b, c], r }
  })
  if (!best) return
  // The cast is needed because TypeScript does not follow the assignment made inside the callback.
  const { i, w } = best as { i: number; w: [number, number, number] }
  if (max(...w) > 0.995) return
  const { P, N, O } = triangles[i]
  const mix = (of: Vector3[]) =>
    new Vector3().addScaledVector(of[0], w[0]).addScaledVector(of[1], w[1]).addScaledVector(of[2], w[2])
  const X = mix(P)
  const NX = mix(N).normalize()
  const OX: [number, number] | null = O
    ? ([0, 1].map(axis => w[0] * O[0][axis] + w[1] * O[1][axis] + w[2] * O[2][axis]) as [number, number])
    : null
  // Each part keeps one old edge in its old direction, so all three face as the whole did.
  const split = [0, 1, 2].map((a): WorkTriangle => {
    const b = (a + 1) % 3
    const part: WorkTriangle = { P: [P[a], P[b], X], N: [N[a], N[b], NX] }
    if (O && OX) part.O = [O[a], O[b], OX]
    return part
  })
  triangles.splice(i, 1, ...split)
}

// ------------------------------------------------------------------------------------------ hands

/** Hands take their texture from a picture of a hand, so every triangle goes where its piece was packed. */
function emitHand(
  segment: BodySegment,
  builder: MeshBuilder,
  mesh: PartMesh,
  triangles: WorkTriangle[],
): void {
  const name = segment.name as 'hand_L' | 'hand_R'
  const place = handUvPacker(name, segment.region)
  // One entry for each mesh triangle, in the mesh's order, which `triangles` must still have.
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
    // Outward at the triangle's middle. `facing` is the mean of the three normals against it, so
    // it falls below zero where the skin looks inward.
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
