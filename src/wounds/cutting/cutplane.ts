// Where a limb or the head comes off, and what closes the stump: fresh flesh with its bones, or the healed
// dish of an old amputation. Everything in bind space.
import { type Bone, type BufferGeometry, DoubleSide, MeshLambertMaterial, Vector3 } from 'three'
import { atlasLayout, PART_COLORS } from '../../characters/atlas'
import type { AtlasKey, Character, SegmentName } from '../../characters/types'
import { fract, TAU } from '../../shared/maths'
import { addPatch, type ShaderPatch } from '../../shared/patch'
import type { CutPlane } from '../types'
import { type Colour, FleshBuilder } from './flesh'
import { acrossAxis } from './prism'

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
/** How far from its axis a cut through the neck takes the trunk's skin, in radii of the neck. */
const THROAT = 1.35
/** Along the head: a cut is moved up to clear the shoulders, but never into the chin. */
const UNDER_CHIN = 0.04
/** What hangs from the head below a cut, and what is sewn to the trunk's clothes beyond one. */
const WORN: Record<'leaves' | 'stays', AtlasKey[]> = {
  leaves: ['hair', 'hairTail', 'beard', 'hat', 'mask', 'maskStrap', 'maskHorn'],
  stays: ['collar', 'hood', 'tails', 'tailsLining', 'skirt', 'lining'],
}
/** Metres between two points of a section that are the same. */
const JOINED = 1e-6

// ------------------------------------------------------------------------------------------ the plane

/** The cut through one bone's body part at a fraction of its length; a neck is cut above the shoulders. */
export function cutPlaneAt(character: Character, bone: string, t: number): CutPlane {
  const { skeleton, parts, mesh } = character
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
  if (/^(head|thigh|shin)/.test(bone)) cut.worn = wornBy(character)
  if (bone !== 'head') return cut

  const spine = skeleton.bones.findIndex(b => b.name === 'spine')
  cut.bones.add(spine)
  cut.limit = (corner, b) => {
    if (b !== spine) return true
    const [dx, dy, dz] = [corner[0]! - C.x, corner[1]! - C.y, corner[2]! - C.z]
    const above = dx * n.x + dy * n.y + dz * n.z
    return dx * dx + dy * dy + dz * dz - above * above < (THROAT * r) ** 2
  }
  // Skin that is spared would stand through the plane in teeth, and leave their gaps in the head.
  const spared = t < UNDER_CHIN ? sparedHeight(mesh.geometry, cut) : 0
  return spared > 0 ? cutPlaneAt(character, bone, Math.min(UNDER_CHIN, t + spared / part.len + 0.002)) : cut
}

function wornBy({ stats }: Character): CutPlane['worn'] {
  const { size, regions } = atlasLayout(stats.texture || 512)
  const paintedOn = (keys: AtlasKey[], x: number, y: number) => {
    for (const key of keys) {
      const region = regions[key]
      if (x > region.x && x < region.x + region.w && y > region.y && y < region.y + region.h) return true
    }
    return false
  }
  return ({ attributes }, a, b, c) => {
    // A mark goes with what it lies on.
    const uv = attributes.srcUv ?? attributes.uv
    if (!uv) return null
    const x = ((uv.getX(a) + uv.getX(b) + uv.getX(c)) * size) / 3
    const y = ((uv.getY(a) + uv.getY(b) + uv.getY(c)) * size) / 3
    return paintedOn(WORN.leaves, x, y) ? 'leaves' : paintedOn(WORN.stays, x, y) ? 'stays' : null
  }
}

/** How far the highest skin that a cut spares stands above it. */
function sparedHeight(geometry: BufferGeometry, cut: CutPlane): number {
  let most = 0
  crossed(geometry, cut, (corners, heights, allowed) => {
    if (!allowed && isSkin(geometry, corners[0])) most = Math.max(most, ...heights)
  })
  return most
}

/** The bone that holds most of a vertex, −1 when the geometry isn't skinned; the first of equals wins. */
export function vertexBone(
  { attributes: { skinIndex, skinWeight } }: BufferGeometry,
  vertex: number,
): number {
  if (!skinIndex || !skinWeight) return -1
  const weights = skinWeight.array
  let best = 4 * vertex
  for (let e = best + 1; e < 4 * vertex + 4; e++) if (weights[e]! > weights[best]!) best = e
  return skinIndex.array[best]!
}

const LOOSE = [PART_COLORS.hair, PART_COLORS.extra]

/** Neither hair nor anything that is worn over the body. */
export function isSkin({ attributes: { color } }: BufferGeometry, vertex: number): boolean {
  if (!color) return true
  const [red, green, blue] = [color.getX(vertex), color.getY(vertex), color.getZ(vertex)]
  for (const tag of LOOSE)
    if (Math.abs(red - tag[0]) + Math.abs(green - tag[1]) + Math.abs(blue - tag[2]) < 0.02) return false
  return true
}

// ---------------------------------------------------------------------------------------- the section

type Segment = [Vector3, Vector3]
interface SectionCluster {
  c: Vector3
  n: number
  segs: Segment[]
}

type Triple = [number, number, number]

/** Visits the triangles of the cut's bones that lie on both sides of it: their vertices, and how far beyond each is. */
function crossed(
  geometry: BufferGeometry,
  { n, d, bones, limit }: CutPlane,
  visit: (corners: Triple, heights: Triple, allowed: boolean) => void,
): void {
  const position = geometry.attributes.position!.array
  const index = geometry.index?.array
  const count = index ? index.length : position.length / 3
  const { x, y, z } = n
  const height = (v: number) => position[3 * v]! * x + position[3 * v + 1]! * y + position[3 * v + 2]! * z - d
  for (let i = 0; i < count; i += 3) {
    const a = index ? index[i]! : i
    const b = index ? index[i + 1]! : i + 1
    const c = index ? index[i + 2]! : i + 2
    const beyond = height(a) > 0
    if (height(b) > 0 === beyond && height(c) > 0 === beyond) continue
    const bone = vertexBone(geometry, a)
    if (bone >= 0 && !bones.has(bone)) continue
    const allowed = bone < 0 || !limit || limit(position.subarray(3 * a, 3 * a + 3), bone)
    visit([a, b, c], [height(a), height(b), height(c)], allowed)
  }
}

/** The lines that a cut draws on a mesh, where its limit lets it; `takes` may refuse more, by first corner. */
export function planeSection(
  geometry: BufferGeometry,
  cut: CutPlane,
  takes?: (geometry: BufferGeometry, vertex: number) => boolean,
): Segment[] {
  const point = (v: number) => new Vector3().fromBufferAttribute(geometry.attributes.position!, v)
  const segments: Segment[] = []
  crossed(geometry, cut, (corners, heights, allowed) => {
    if (!allowed || (takes && !takes(geometry, corners[0]))) return
    const crossings: Vector3[] = []
    for (let k = 0; k < 3; k++) {
      const next = (k + 1) % 3
      const [a, b] = [heights[k]!, heights[next]!]
      if (a > 0 !== b > 0) crossings.push(point(corners[k]!).lerp(point(corners[next]!), a / (a - b)))
    }
    segments.push(crossings as Segment)
  })
  return segments
}

/** Gathers segments that lie close together. */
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

/** The edge of the flesh. Where two parts lie one inside the other, as at a joint, it is the outer one's. */
function skinOutline(cut: CutPlane, body: BufferGeometry): Segment[] {
  const segments = planeSection(body, cut, isSkin)
  if (!segments.length) return circle(cut, cut.C, cut.r, 12)
  const e1 = acrossAxis(cut.n)
  const e2 = cut.n.clone().cross(e1)
  const flat = segments.map(ends => ends.flatMap(p => [p.dot(e1) - cut.C.dot(e1), p.dot(e2) - cut.C.dot(e2)]))
  // Whether the line from the middle through a point goes on to meet more skin.
  const covered = (x: number, y: number) =>
    flat.some(ends => {
      const ax = ends[0]!
      const ay = ends[1]!
      const ex = ends[2]! - ax
      const ey = ends[3]! - ay
      const turn = x * ey - y * ex
      const along = (ax * y - ay * x) / turn
      return along >= 0 && along <= 1 && (ax * ey - ay * ex) / turn > 1.001
    })
  return segments.filter((_, i) => {
    const [ax, ay, bx, by] = flat[i]!
    return !covered(ax!, ay!) || !covered(bx!, by!)
  })
}

/** One for each bone: those of a forearm lie closer together than a vertebra is wide, so closed lines come first. */
function boneOutlines(cut: CutPlane, interiors: BufferGeometry[]): SectionCluster[] {
  return interiors
    .flatMap(geometry => {
      const { closed, open } = chainSegments(planeSection(geometry, cut))
      return [...closed.flatMap(ring => clusterSegments(ring, Infinity)), ...clusterSegments(open)]
    })
    .filter(cluster => cluster.segs.length >= 3)
}

/** Joins segments end to end, and empties their list. */
function chainSegments(left: Segment[]): { closed: Segment[][]; open: Segment[] } {
  const same = (p: Vector3, q: Vector3) => p.distanceToSquared(q) < JOINED ** 2
  const closed: Segment[][] = []
  const open: Segment[] = []
  for (let first = left.pop(); first; first = left.pop()) {
    const chain = [first]
    let end = first[1]
    for (;;) {
      const at = left.findIndex(([p, q]) => same(p, end) || same(q, end))
      if (at < 0) break
      const next = left.splice(at, 1)[0]!
      chain.push(next)
      end = same(next[0], end) ? next[1] : next[0]
    }
    if (same(end, first[0])) closed.push(chain)
    else open.push(...chain)
  }
  return { closed, open }
}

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
  fan(C, skinOutline(cut, body), deep, rim)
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
 * Muscles with pale sheaths between them, the fat under the skin, and blood over all. The flesh's red tells how far from the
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
  vec3 q = vViande * 100.0;
  if (vColor.g < 0.07) {
    float u = sin(q.x * 1.1 + q.y * 0.5 + 0.9 * sin(q.z * 0.9 + q.y * 0.6));
    float v = sin(q.z * 1.0 - q.y * 0.7 + 0.9 * sin(q.x * 0.8 + 1.0));
    float gaine = 1.0 - smoothstep(0.03, 0.25, min(abs(u), abs(v)));
    diffuseColor.rgb = mix(diffuseColor.rgb * (0.75 + 0.3 * u * v), vec3(0.36, 0.13, 0.1), 0.3 * gaine);
    float gras = smoothstep(0.87, 0.9, bord + 0.04 * u * v) * (1.0 - smoothstep(0.965, 0.985, bord));
    diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.46, 0.22, 0.1), gras);
  }
  // In texels as coarse as the skin's.
  q = floor(q * 3.0) / 5.5;
  float sang = sin(q.x * 0.9 + 1.7 * sin(q.z * 1.3 + q.y)) * sin(q.z * 0.8 + q.y * 0.9 + 1.9 * sin(q.x * 1.4 - q.y))
    + 0.3 * fract(sin(dot(q, vec3(12.99, 78.23, 37.72))) * 437.585) - 0.15;
  float couvre = vColor.g < 0.07 ? 0.8 : 0.3;
  diffuseColor.rgb *= vec3(0.9, 0.76, 0.7);
  diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.27, 0.008, 0.005), couvre * smoothstep(-0.1, 0.15, sang));
  diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.09, 0.003, 0.003), couvre * smoothstep(0.4, 0.6, sang));`,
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
