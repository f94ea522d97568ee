// The inside of a body's skin, measured in slices: organs are fitted into it, and guts that hang out of a belly
// stay outside it. All in bind space; angles run from the front to the body's left.

import { type BufferGeometry, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { clamp, fract, lerp, mod, TAU } from '../../shared/maths'
import { rayTriangle } from '../../shared/space'
import { vertexBone } from '../cutting/cutplane'

/** The skin of one region: triangles that face outward, as flat lists. */
interface Skin {
  count: number
  /** Nine numbers each. */
  corners: Float64Array
  /** Sum of the three vertex normals. */
  normals: Float64Array
  bones: Uint16Array
  lowest: Float64Array
  highest: Float64Array
  /** Squared distance from the first corner to the farthest. */
  reach: Float64Array
}

/** Where the skin crosses one height: six numbers each (x and z of both ends, x and z of the normal). */
interface Outline {
  ends: number[]
  bones: number[]
}

type Hit = readonly [distance: number, bone: number]

/** The skin index that holds most of each vertex. */
export function vertexBones(geometry: BufferGeometry): Uint16Array {
  const bones = new Uint16Array(geometry.attributes.position!.count)
  for (let i = 0; i < bones.length; i++) bones[i] = vertexBone(geometry, i)
  return bones
}

/** `bones` are skin indices. Null when no slice meets the skin. */
export function cavityMap(
  { mesh }: Pick<Character, 'mesh'>,
  boneOf: ArrayLike<number>,
  bones: readonly number[],
  y0: number,
  top: number,
  z0: number,
  step = 0.01,
  sectors = 32,
): CavityMap | null {
  const skin = gatherSkin(mesh.geometry, boneOf, new Set(bones))
  const slices = Math.max(2, Math.ceil((top - y0) / step) + 1)
  const map = new CavityMap(skin, y0, step, slices, sectors)
  const met: number[] = []
  let centre = z0
  for (let i = 0; i < slices; i++) {
    // A hair above, so that no plane runs exactly through a row of vertices.
    const outline = outlineAt(skin, y0 + i * step + 0.00001)
    if (outline.bones.length) {
      for (let round = 0; round < 2; round++) {
        const front = castInSlice(outline, centre, 0)
        const back = castInSlice(outline, centre, Math.PI)
        if (front && back) centre += (front[0] - back[0]) / 2
      }
    }
    map.centres[i] = centre
    const hits = Array.from({ length: sectors }, (_, j) => castInSlice(outline, centre, (TAU * j) / sectors))
    if (fillSectors(hits, map, i)) met.push(i)
  }
  if (!met.length) return null
  for (let i = 0; i < slices; i++) {
    const nearest = met.reduce((best, k) => (Math.abs(k - i) < Math.abs(best - i) ? k : best))
    if (nearest !== i) map.copySlice(nearest, i)
  }
  return map
}

function gatherSkin(
  { attributes, index }: BufferGeometry,
  boneOf: ArrayLike<number>,
  wanted: ReadonlySet<number>,
): Skin {
  const { position, normal } = attributes
  const vertex = (i: number) => (index ? index.getX(i) : i)
  const firsts: number[] = []
  for (let i = 0; i < (index ?? position!).count; i += 3) if (wanted.has(boneOf[vertex(i)]!)) firsts.push(i)
  const count = firsts.length
  const skin: Skin = {
    count,
    corners: new Float64Array(9 * count),
    normals: new Float64Array(3 * count),
    bones: new Uint16Array(count),
    lowest: new Float64Array(count).fill(Infinity),
    highest: new Float64Array(count).fill(-Infinity),
    reach: new Float64Array(count),
  }
  const [first, p, sum] = [new Vector3(), new Vector3(), new Vector3()]
  firsts.forEach((from, i) => {
    skin.bones[i] = boneOf[vertex(from)]!
    first.fromBufferAttribute(position!, vertex(from))
    sum.set(0, 0, 0)
    for (let k = 0; k < 3; k++) {
      sum.add(p.fromBufferAttribute(normal!, vertex(from + k)))
      p.fromBufferAttribute(position!, vertex(from + k)).toArray(skin.corners, 9 * i + 3 * k)
      skin.lowest[i] = Math.min(skin.lowest[i]!, p.y)
      skin.highest[i] = Math.max(skin.highest[i]!, p.y)
      skin.reach[i] = Math.max(skin.reach[i]!, p.distanceToSquared(first))
    }
    sum.toArray(skin.normals, 3 * i)
  })
  return skin
}

function outlineAt({ count, corners, normals, bones, lowest, highest }: Skin, y: number): Outline {
  const outline: Outline = { ends: [], bones: [] }
  for (let i = 0; i < count; i++) {
    if (lowest[i]! > y || highest[i]! < y) continue
    const crossings: number[] = []
    for (let k = 0; k < 3; k++) {
      const a = 9 * i + 3 * k
      const b = 9 * i + 3 * ((k + 1) % 3)
      const [ya, yb] = [corners[a + 1]!, corners[b + 1]!]
      if (ya > y === yb > y) continue
      const f = (y - ya) / (yb - ya)
      crossings.push(lerp(corners[a]!, corners[b]!, f), lerp(corners[a + 2]!, corners[b + 2]!, f))
    }
    if (crossings.length !== 4) continue
    outline.ends.push(...crossings, normals[3 * i]!, normals[3 * i + 2]!)
    outline.bones.push(bones[i]!)
  }
  return outline
}

/** The farthest of what each bone's skin has nearest: an arm's hem doesn't hide the chest behind it. */
function castInSlice({ ends, bones }: Outline, centre: number, angle: number): Hit | null {
  const [dx, dz] = [Math.sin(angle), Math.cos(angle)]
  const nearest = new Map<number, number>()
  for (let i = 0; i < bones.length; i++) {
    const k = 6 * i
    if (ends[k + 4]! * dx + ends[k + 5]! * dz <= 0) continue
    const ax = ends[k]!
    const az = ends[k + 1]! - centre
    const ex = ends[k + 2]! - ax
    const ez = ends[k + 3]! - centre - az
    const det = dx * ez - dz * ex
    if (Math.abs(det) < 1e-12) continue
    const distance = (ax * ez - az * ex) / det
    const along = (ax * dz - az * dx) / det
    if (distance <= 0 || along < 0 || along > 1) continue
    const bone = bones[i]!
    if (distance < (nearest.get(bone) ?? Infinity)) nearest.set(bone, distance)
  }
  let best: Hit | null = null
  for (const [bone, distance] of nearest) if (!best || distance > best[0]) best = [distance, bone]
  return best
}

/** Writes one slice; directions without skin lie between their neighbours. False when there is none at all. */
function fillSectors(hits: (Hit | null)[], map: CavityMap, slice: number): boolean {
  const n = hits.length
  if (!hits.some(Boolean)) return false
  for (let j = 0; j < n; j++) {
    let before = 0
    let after = 0
    while (!hits[mod(j - before, n)]) before++
    while (!hits[(j + after) % n]) after++
    const [r0, bone0] = hits[mod(j - before, n)]!
    const [r1, bone1] = hits[(j + after) % n]!
    map.radii[slice * n + j] = before ? lerp(r0, r1, before / (before + after)) : r0
    map.bones[slice * n + j] = before <= after ? bone0 : bone1
  }
  return true
}

const _first = new Vector3()
const _second = new Vector3()
const _third = new Vector3()
const _normal = new Vector3()

export class CavityMap {
  /** Depth of the axis in each slice. */
  readonly centres: Float64Array
  /** By slice, then by sector: metres from the axis to the skin, and whose skin it is. */
  readonly radii: Float64Array
  readonly bones: Uint16Array
  readonly y1: number

  constructor(
    private readonly skin: Skin,
    readonly y0: number,
    readonly step: number,
    readonly slices: number,
    readonly sectors: number,
  ) {
    this.centres = new Float64Array(slices)
    this.radii = new Float64Array(slices * sectors)
    this.bones = new Uint16Array(slices * sectors)
    this.y1 = y0 + (slices - 1) * step
  }

  copySlice(from: number, to: number): void {
    const n = this.sectors
    this.centres[to] = this.centres[from]!
    this.radii.copyWithin(to * n, from * n, (from + 1) * n)
    this.bones.copyWithin(to * n, from * n, (from + 1) * n)
  }

  private sliceAt(y: number): number {
    return clamp((y - this.y0) / this.step, 0, this.slices - 1.0001)
  }

  private sectorAt(theta: number): number {
    const sector = this.sectors * fract(theta / TAU)
    // The remainder of a tiny negative angle rounds up to the full circle.
    return sector < this.sectors ? sector : 0
  }

  /** Depth of the axis at a height. */
  cz(y: number): number {
    const f = this.sliceAt(y)
    const i = Math.floor(f)
    return lerp(this.centres[i]!, this.centres[i + 1]!, f - i)
  }

  /** From the axis to the skin. */
  rTh(y: number, theta: number): number {
    const n = this.sectors
    const f = this.sliceAt(y)
    const i = Math.floor(f)
    const s = this.sectorAt(theta)
    const j = Math.floor(s)
    const k = (j + 1) % n
    const { radii } = this
    const below = lerp(radii[i * n + j]!, radii[i * n + k]!, s - j)
    const above = lerp(radii[i * n + n + j]!, radii[i * n + n + k]!, s - j)
    return lerp(below, above, f - i)
  }

  theta({ x, y, z }: Vector3): number {
    return Math.atan2(x, z - this.cz(y))
  }

  /** Metres to the skin, away from the axis; negative outside. */
  room(p: Vector3): number {
    return this.rTh(p.y, this.theta(p)) - Math.hypot(p.x, p.z - this.cz(p.y))
  }

  /** Skin index of the bone that the nearest skin hangs on. */
  bone(p: Vector3): number {
    const f = this.sliceAt(p.y)
    const i = Math.floor(f) + (f - Math.floor(f) > 0.5 ? 1 : 0)
    const j = Math.round(this.sectorAt(this.theta(p))) % this.sectors
    return this.bones[i * this.sectors + j]!
  }

  /** Depth of the front skin. */
  front(x: number, y: number): number {
    let r = this.rTh(y, 0)
    for (let n = 0; n < 3; n++) r = this.rTh(y, Math.asin(clamp(x / r, -0.97, 0.97)))
    return this.cz(y) + Math.sqrt(Math.max(0, r * r - x * x))
  }

  /** Where a ray from inside, of length 1, leaves the skin, and the cosine between the two. */
  exit(origin: Vector3, direction: Vector3): [distance: number, cosine: number] {
    const { count, corners, normals, reach } = this.skin
    let best: [number, number] = [Infinity, 1]
    const { x: dx, y: dy, z: dz } = direction
    for (let i = 0; i < count; i++) {
      // Most triangles lie far beside the ray.
      const ox = corners[9 * i]! - origin.x
      const oy = corners[9 * i + 1]! - origin.y
      const oz = corners[9 * i + 2]! - origin.z
      const ahead = ox * dx + oy * dy + oz * dz
      if (ox * ox + oy * oy + oz * oz - ahead * ahead > reach[i]!) continue
      _normal.fromArray(normals, 3 * i)
      const facing = _normal.dot(direction)
      if (facing <= 0) continue
      const k = 9 * i
      const distance = rayTriangle(
        origin,
        direction,
        _first.fromArray(corners, k),
        _second.fromArray(corners, k + 3),
        _third.fromArray(corners, k + 6),
      )
      if (distance > 0 && distance < best[0]) best = [distance, facing / _normal.length()]
    }
    return best
  }

  /** Pulls `p` towards the axis until it lies this deep; on a sloping wall up to three times as far in. */
  clamp(p: Vector3, margin: number | ((theta: number) => number)): Vector3 {
    const { y } = p
    const theta = this.theta(p)
    const slope = (this.rTh(y + this.step, theta) - this.rTh(y - this.step, theta)) / (2 * this.step)
    const depth = typeof margin === 'number' ? margin : margin(theta)
    const most = Math.max(0, this.rTh(y, theta) - depth * Math.min(3, Math.hypot(1, slope)))
    const cz = this.cz(y)
    const r = Math.hypot(p.x, p.z - cz)
    if (r <= most) return p
    p.x *= most / r
    p.z = cz + (p.z - cz) * (most / r)
    return p
  }
}
