// Where a limb or the head comes off, and what closes the stump: fresh flesh with its bones, or the healed
// dish of an old amputation. Everything in bind space.
import { type Bone, type BufferGeometry, DoubleSide, MeshLambertMaterial, Vector3 } from 'three'
import { PART_COLORS } from '../characters/atlas'
import type { Character, SegmentName } from '../characters/types'
import { fract, TAU } from '../shared/maths'
import { addPatch, type ShaderPatch } from '../shared/patch'
import { type Colour, FleshBuilder } from './flesh'
import { acrossAxis } from './prism'
import type { CutPlane } from './types'

const CUT_COLORS = {
  rim: [0.45, 0.06, 0.05],
  deep: [0.26, 0.02, 0.02],
  bone: [0.86, 0.82, 0.68],
  marrow: [0.42, 0.1, 0.07],
} satisfies Record<string, Colour>

const OLD_STUMP_COLORS = {
  rim: [0.34, 0.28, 0.33],
  mid: [0.23, 0.13, 0.16],
  deep: [0.12, 0.055, 0.065],
  bone: [0.72, 0.68, 0.56],
  end: [0.52, 0.46, 0.36],
  marrow: [0.18, 0.08, 0.07],
} satisfies Record<string, Colour>

/** How far a cap lies inside the part that keeps it. */
const INSET = 0.0014
const SKIN = { clothed: false }

// ------------------------------------------------------------------------------------------ the plane

/** The cut through one bone's body part at a fraction of its length. */
export function cutPlaneAt({ skeleton, parts }: Character, bone: string, t: number): CutPlane {
  const part = parts[bone.replace('.', '_') as SegmentName]
  const bi = skeleton.bones.findIndex(b => b.name === bone)
  const C = part.center(t).clone()
  const n = part.axis.clone().normalize()
  const sub = new Set<number>()
  const names = new Set<string>()
  const take = (b: Bone) => {
    sub.add(skeleton.bones.indexOf(b))
    names.add(b.name)
    for (const child of b.children) if ((child as Bone).isBone) take(child as Bone)
  }
  take(skeleton.bones[bi]!)
  let r = 0
  for (let k = 0; k < 8; k++) r += C.distanceTo(part.point(t, (k / 8) * TAU, SKIN)) / 8
  const cut: CutPlane = {
    bone,
    bi,
    t,
    C,
    n,
    d: n.dot(C),
    sub,
    bones: new Set(sub),
    names,
    r,
    coreR: 0.3 * r,
    F: part.point(t, 0, SKIN).clone(),
  }
  if (bone === 'head') {
    // A cut neck takes the trunk's skin at the throat and the collar above it, and leaves the shoulders alone.
    const spine = skeleton.bones.findIndex(b => b.name === 'spine')
    cut.bones.add(spine)
    cut.limit = (corner, b) => {
      if (b !== spine) return true
      const [dx, dy, dz] = [corner[0]! - C.x, corner[1]! - C.y, corner[2]! - C.z]
      const above = dx * n.x + dy * n.y + dz * n.z
      return dx * dx + dy * dy + dz * dz - above * above < (1.35 * r + 4 * Math.max(0, above)) ** 2
    }
  }
  return cut
}

/** The bone that holds most of a vertex, −1 when the geometry isn't skinned; the first of equals wins. */
export function vertexBone(
  { attributes: { skinIndex, skinWeight } }: BufferGeometry,
  vertex: number,
): number {
  if (!skinIndex || !skinWeight) return -1
  let best = 0
  for (let e = 1; e < 4; e++)
    if (skinWeight.getComponent(vertex, e) > skinWeight.getComponent(vertex, best)) best = e
  return skinIndex.getComponent(vertex, best)
}

// ---------------------------------------------------------------------------------------- the section

export type Segment = [Vector3, Vector3]
export interface SectionCluster {
  c: Vector3
  n: number
  segs: Segment[]
}

/** The lines that a cut draws on a mesh, where its limit lets it; `takes` may refuse more, by first corner. */
export function planeSection(
  geometry: BufferGeometry,
  cut: CutPlane,
  takes: (vertex: number, allowed: boolean) => boolean = (_, allowed) => allowed,
): Segment[] {
  const { index } = geometry
  const position = geometry.attributes.position!
  const { n, d, bones, limit } = cut
  const count = index ? index.count : position.count
  const height = new Float64Array(position.count)
  for (let v = 0; v < height.length; v++)
    height[v] = position.getX(v) * n.x + position.getY(v) * n.y + position.getZ(v) * n.z - d
  const segments: Segment[] = []
  const skinned = vertexBone(geometry, 0) >= 0
  for (let i = 0; i < count; i += 3) {
    const corners = index ? [index.getX(i), index.getX(i + 1), index.getX(i + 2)] : [i, i + 1, i + 2]
    const beyond = corners.filter(v => height[v]! > 0).length
    if (beyond === 0 || beyond === 3) continue
    const points = corners.map(v => new Vector3().fromBufferAttribute(position, v))
    if (skinned) {
      const bone = vertexBone(geometry, corners[0]!)
      const allowed = !limit || limit(points[0]!.toArray(), bone)
      if (!bones.has(bone) || !takes(corners[0]!, allowed)) continue
    }
    const crossings: Vector3[] = []
    for (let k = 0; k < 3; k++) {
      const next = (k + 1) % 3
      const [a, b] = [height[corners[k]!]!, height[corners[next]!]!]
      if (a > 0 !== b > 0) crossings.push(points[k]!.clone().lerp(points[next]!, a / (a - b)))
    }
    if (crossings.length === 2) segments.push(crossings as Segment)
  }
  return segments
}

/** Tells the outlines of a section apart: one for each bone or organ that the plane went through. */
export function clusterSegments(segments: Segment[], tolerance = 0.025): SectionCluster[] {
  const clusters: SectionCluster[] = []
  for (const segment of segments) {
    const middle = segment[0].clone().add(segment[1]).multiplyScalar(0.5)
    let nearest: SectionCluster | null = null
    let least = tolerance
    for (const cluster of clusters) {
      const distance = cluster.c.distanceTo(middle)
      if (nearest ? distance >= least : distance > least) continue
      nearest = cluster
      least = distance
    }
    if (!nearest) clusters.push((nearest = { c: middle.clone(), n: 0, segs: [] }))
    nearest.segs.push(segment)
    nearest.c.lerp(middle, 1 / ++nearest.n)
  }
  return clusters
}

function circle({ n }: CutPlane, centre: Vector3, radius: number, count: number): Segment[] {
  const e1 = acrossAxis(n)
  const e2 = n.clone().cross(e1)
  const point = (j: number) =>
    centre
      .clone()
      .addScaledVector(e1, Math.cos((j / count) * TAU) * radius)
      .addScaledVector(e2, Math.sin((j / count) * TAU) * radius)
  return Array.from({ length: count }, (_, j) => [point(j), point(j + 1)])
}

/**
 * The edge of the flesh: not of collars and coat tails. Where the cut spares the skin around it, the stump's
 * flesh goes on underneath, and the piece's ends.
 */
function skinOutline(cut: CutPlane, body: BufferGeometry, side = 1): Segment[] {
  const { color } = body.attributes
  const isSkin = (v: number) =>
    !color || !LOOSE.some(tint => tint.every((x, i) => near(color.getComponent(v, i), x)))
  const segments = planeSection(body, cut, (v, allowed) => allowed && isSkin(v))
  if (!segments.length) return circle(cut, cut.C, cut.r, 12)
  if (!cut.limit) return segments
  const ending = (p: Vector3) => (side > 0 ? p : p.sub(cut.C).clampLength(0, cut.r).add(cut.C))
  const spared = planeSection(body, cut, (v, allowed) => !allowed && isSkin(v))
  return [...segments, ...spared.map(([p, q]): Segment => [ending(p), ending(q)])]
}
const LOOSE = [PART_COLORS.hair, PART_COLORS.extra]
const near = (a: number, b: number) => Math.abs(a - b) < 0.005

const boneOutlines = (cut: CutPlane, interiors: BufferGeometry[]): SectionCluster[] =>
  interiors
    .flatMap(geometry => clusterSegments(planeSection(geometry, cut)))
    .filter(cluster => cluster.segs.length >= 3)

// ------------------------------------------------------------------------------------------- the caps

/**
 * Raw flesh with bone and marrow. `body` and `interiors` are uncut; `side` is 1 for the stump that stays on
 * the body, −1 for the end of the piece that left.
 */
export function freshStumpCap(
  cut: CutPlane,
  body: BufferGeometry,
  interiors: BufferGeometry[],
  side: 1 | -1,
): BufferGeometry {
  const { C, bi } = cut
  const facing = cut.n.clone().multiplyScalar(side)
  const flesh = new FleshBuilder(256)
  const fan = (c: Vector3, segments: Segment[], centre: Colour, rim: Colour, lift = 0, scale = 1) => {
    const place = (p: Vector3) =>
      p
        .clone()
        .sub(c)
        .multiplyScalar(scale)
        .add(c)
        .addScaledVector(facing, lift - INSET)
    const middle = place(c)
    for (const [p, q] of segments) {
      const [a, b] = [place(q), place(p)]
      const turned = a.clone().sub(middle).cross(b.clone().sub(middle)).dot(facing) < 0
      flesh.vertex(middle, facing, centre, bi)
      flesh.vertex(turned ? b : a, facing, rim, bi)
      flesh.vertex(turned ? a : b, facing, rim, bi)
    }
  }
  const { rim, deep, bone, marrow } = CUT_COLORS
  fan(C, skinOutline(cut, body, side), deep, rim)
  const bones = boneOutlines(cut, interiors)
  if (!bones.length) bones.push({ c: C, n: 10, segs: circle(cut, C, cut.coreR, 10) })
  for (const { c, segs } of bones) {
    fan(c, segs, bone, bone, 0.0006)
    fan(c, segs, marrow, marrow, 0.0012, 0.45)
  }
  return flesh.build()
}

/** A scarred dish, out of which the ends of the bones rise. */
export function oldStumpCap(
  cut: CutPlane,
  body: BufferGeometry,
  interiors: BufferGeometry[],
): BufferGeometry {
  const { C, n, r, bi } = cut
  const flesh = new FleshBuilder(512)
  type Corner = [p: Vector3, colour: Colour, bright?: number]
  const normal = new Vector3()
  const triangle = (a: Corner, b: Corner, c: Corner) => {
    normal.copy(b[0]).sub(a[0]).cross(c[0].clone().sub(a[0])).normalize()
    const turned = normal.dot(n) < 0
    if (turned) normal.negate()
    for (const [p, colour, bright] of turned ? [a, c, b] : [a, b, c])
      flesh.vertex(p, normal, colour, bi, bright)
  }
  const recess = (p: Vector3, depth: number) => p.clone().addScaledVector(n, -(0.0002 + depth))
  const jitter = (p: Vector3, seed: number) => 0.85 + 0.3 * hash3(p, seed)

  const dish = Math.min(0.35 * r, 0.018)
  const { rim, mid, deep, bone, end, marrow } = OLD_STUMP_COLORS
  const heart: Corner = [recess(C, dish), deep, jitter(C, 5)]
  const lip = (p: Vector3): Corner => [recess(p, 0), rim, jitter(p, 3)]
  const slope = (p: Vector3): Corner => {
    const inward = C.clone().lerp(p, 0.58 + 0.12 * hash3(p, 1))
    return [recess(inward, dish * (0.55 + 0.3 * hash3(p, 2))), mid, jitter(p, 4)]
  }
  for (const [p, q] of skinOutline(cut, body)) {
    const [gp, gq] = [slope(p), slope(q)]
    triangle(lip(p), lip(q), gq)
    triangle(lip(p), gq, gp)
    triangle(gp, gq, heart)
  }

  const ends = boneOutlines(cut, interiors).map(({ c, segs }) => {
    const mean = segs.reduce((sum, [p]) => sum + p.distanceTo(c), 0) / segs.length
    return { c, radius: Math.min(0.45 * r, 1.1 * mean) }
  })
  if (!ends.length) ends.push({ c: C, radius: cut.coreR })
  for (const { c, radius } of ends) {
    const top: Corner = [recess(c, 0.0002), marrow]
    const base = (p: Vector3): Corner => [recess(p, dish + 0.004), bone]
    const edge = (p: Vector3): Corner => [recess(p, 0.0002 * (1 + 2 * hash3(p, 6))), end]
    for (const [p, q] of circle(cut, c, radius, 6)) {
      triangle(base(p), base(q), edge(q))
      triangle(base(p), edge(q), edge(p))
      triangle(edge(p), edge(q), top)
    }
  }
  return flesh.build()
}

/** A number in [0, 1) that belongs to a place. */
export function hash3({ x, y, z }: Vector3, seed = 0): number {
  return fract(Math.sin(127.1 * x + 311.7 * y + 74.7 * z + 19.19 * seed) * 43758.5453)
}

/**
 * Muscles with pale sheaths between them, and the fat under the skin. The flesh's red tells how far from the
 * middle a point lies: it grows from `deep` to `rim`, and bone has far more of it.
 */
const MEAT: ShaderPatch = {
  name: 'viande',
  vertex: { declare: 'varying vec3 vViande;', after: { begin_vertex: 'vViande = position;' } },
  fragment: {
    declare: 'varying vec3 vViande;',
    after: {
      color_fragment: `
  float bord = (vColor.r - ${CUT_COLORS.deep[0]}) / ${(CUT_COLORS.rim[0] - CUT_COLORS.deep[0]).toFixed(3)};
  if (vColor.g < 0.07) {
    vec3 q = vViande * 100.0;
    float u = sin(q.x * 1.1 + q.y * 0.5 + 0.9 * sin(q.z * 0.9 + q.y * 0.6));
    float v = sin(q.z * 1.0 - q.y * 0.7 + 0.9 * sin(q.x * 0.8 + 1.0));
    float gaine = 1.0 - smoothstep(0.03, 0.25, min(abs(u), abs(v)));
    diffuseColor.rgb = mix(diffuseColor.rgb * (0.82 + 0.22 * u * v), vec3(0.36, 0.13, 0.1), 0.4 * gaine);
    float gras = smoothstep(0.87, 0.9, bord + 0.025 * u * v) * (1.0 - smoothstep(0.965, 0.985, bord));
    diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.52, 0.32, 0.14), gras);
  }`,
    },
  },
}

let _coupe: MeshLambertMaterial | null = null
let _vieux: MeshLambertMaterial | null = null

export function cutMaterial(): MeshLambertMaterial {
  _coupe ??= addPatch(
    new MeshLambertMaterial({ name: 'coupe', vertexColors: true, side: DoubleSide, emissive: '#160200' }),
    MEAT,
  )
  return _coupe
}

export function oldStumpMaterial(): MeshLambertMaterial {
  _vieux ??= new MeshLambertMaterial({ name: 'vieux moignon', vertexColors: true, side: DoubleSide })
  return _vieux
}
