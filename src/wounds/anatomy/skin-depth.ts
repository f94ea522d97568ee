// How deep inside a body a point lies. The skin of each part is measured once in slices around its axis; the
// skeleton and the organs are then laid out by it. The build worker makes the same maps ahead of time.

import { type BufferGeometry, Vector3 } from 'three'
import { BONE_INDEX } from '../../characters/rig'
import type { Character, SegmentName, Side } from '../../characters/types'
import { TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import { isSkin, vertexBone } from '../cutting/cutplane'
import { perpendicularUnit } from '../measures'

const DEPTH_SLICE = 0.01
const DEPTH_SECTORS = 32
/** A slice with less skin around it than this is open, and says nothing. */
const SECTORS_MIN = 0.6 * DEPTH_SECTORS
const SECTOR = TAU / DEPTH_SECTORS
/** Metres between samples of a triangle's section. */
const SAMPLE = 0.003
const MARCH = 0.004

export type SkinTriangle = readonly [Vector3, Vector3, Vector3]

/** The body parts, and the bones whose triangles are their skin. */
export const PART_BONES: Readonly<Record<SegmentName, readonly string[]>> = {
  head: ['head'],
  torso: ['spine', 'breast.L', 'breast.R'],
  pelvis: ['hips'],
  ...limbBones('L'),
  ...limbBones('R'),
}

function limbBones<S extends Side>(side: S) {
  return {
    [`upperarm_${side}`]: [`upperarm.${side}`],
    [`forearm_${side}`]: [`forearm.${side}`],
    [`thigh_${side}`]: [`thigh.${side}`],
    [`shin_${side}`]: [`shin.${side}`],
    [`foot_${side}`]: [`foot.${side}`],
    [`hand_${side}`]: [`hand.${side}`, `fingers.${side}`],
  } as Record<Exclude<SegmentName, 'head' | 'torso' | 'pelvis'>, string[]>
}

/** The innermost skin of one body part, by slice along its axis and by angle around it. */
export class SkinDepthMap {
  A: Vector3
  u: Vector3
  L: number
  /** Angle 0 of the sectors, and a quarter turn from it. */
  e1: Vector3
  e2: Vector3
  /** Where the first slice begins, from `A`. */
  s0: number
  nt: number
  /** `nt` × `DEPTH_SECTORS` radii; infinite where there is no skin. */
  r: Float32Array
  /** The slices that can be used. */
  has: boolean[]

  constructor(triangles: readonly SkinTriangle[], A: Vector3, B: Vector3) {
    this.A = A.clone()
    this.u = B.clone().sub(A)
    this.L = this.u.length()
    this.u.normalize()
    this.e1 = perpendicularUnit(Math.abs(this.u.z) < 0.9 ? AHEAD : UP, this.u)
    this.e2 = this.u.clone().cross(this.e1)
    this.s0 = -0.4 * this.L
    this.nt = Math.ceil((1.8 * this.L) / DEPTH_SLICE) + 1
    this.r = new Float32Array(this.nt * DEPTH_SECTORS).fill(Infinity)
    for (const triangle of triangles) this.rasterise(triangle)
    this.has = Array.from({ length: this.nt }, (_, k) => this.mend(k))
  }

  /** Slices from the map's start, sectors around the axis, metres from it. */
  coords(p: Vector3): [slice: number, sector: number, radius: number] {
    const { A, u, e1, e2 } = this
    const dx = p.x - A.x
    const dy = p.y - A.y
    const dz = p.z - A.z
    const x = dx * e1.x + dy * e1.y + dz * e1.z
    const y = dx * e2.x + dy * e2.y + dz * e2.z
    const along = dx * u.x + dy * u.y + dz * u.z
    return [(along - this.s0) / DEPTH_SLICE, sectorOf(x, y), Math.sqrt(x * x + y * y)]
  }

  /** Metres to the skin, roughly; negative outside, −∞ where the map knows no skin. */
  depth(p: Vector3): number {
    const [t, sector, rho] = this.coords(p)
    const slice = Math.floor(t - 0.5)
    const lower = this.has[slice] === true
    const upper = this.has[slice + 1] === true
    if (!lower && !upper) return -Infinity
    // Past the last slice the body closes over the length of one.
    const w = t - 0.5 - slice
    const below = lower ? (upper ? 1 : 1 - w) : 0
    const above = upper ? (lower ? 1 : w) : 0

    const j = Math.floor(sector)
    const within = sector - j
    const R = this.radius(slice, j, below, above)
    if (R === Infinity) return -Infinity
    let depth = R - rho
    for (let e = -2; e <= 2; e++) {
      if (e === 0) continue
      const Rn = this.radius(slice, j + e, below, above)
      if (Rn === Infinity) continue
      const gap = (e > 0 ? e - within : within - e - 1) * SECTOR
      const away =
        Rn < rho ? rho * Math.sin(gap) : Math.sqrt(rho * rho + Rn * Rn - 2 * rho * Rn * Math.cos(gap))
      if (away < depth) depth = away
    }
    return depth
  }

  /** The smaller of two slices' radii; a share of 0 leaves a slice out. */
  private radius(slice: number, sector: number, below: number, above: number): number {
    const j = (sector + DEPTH_SECTORS) % DEPTH_SECTORS
    const at = slice * DEPTH_SECTORS + j
    const lower = below > 0 ? this.r[at]! * below : Infinity
    const upper = above > 0 ? this.r[at + DEPTH_SECTORS]! * above : Infinity
    return Math.min(lower, upper)
  }

  private rasterise(triangle: SkinTriangle): void {
    for (let i = 0; i < 3; i++) {
      _d.subVectors(triangle[i]!, this.A)
      _corners[i]!.set(_d.dot(this.e1), _d.dot(this.e2), (_d.dot(this.u) - this.s0) / DEPTH_SLICE - 0.5)
    }
    const first = Math.max(0, Math.ceil(Math.min(_corners[0].z, _corners[1].z, _corners[2].z)))
    const last = Math.min(this.nt - 1, Math.floor(Math.max(_corners[0].z, _corners[1].z, _corners[2].z)))
    for (let k = first; k <= last; k++) {
      let met = 0
      for (let i = 0; i < 3; i++) {
        const from = _corners[i]!
        const to = _corners[(i + 1) % 3]!
        if (from.z >= k !== to.z >= k) _section[met++]!.lerpVectors(from, to, (k - from.z) / (to.z - from.z))
      }
      if (met) this.trace(k, _section[0], _section[1])
    }
  }

  /** A line of skin in one slice. */
  private trace(slice: number, a: Vector3, b: Vector3): void {
    const { r } = this
    const steps = Math.max(1, Math.ceil(a.distanceTo(b) / SAMPLE))
    for (let i = 0; i <= steps; i++) {
      const x = a.x + ((b.x - a.x) * i) / steps
      const y = a.y + ((b.y - a.y) * i) / steps
      const at = slice * DEPTH_SECTORS + Math.floor(sectorOf(x, y))
      const radius = Math.sqrt(x * x + y * y)
      if (radius < r[at]!) r[at] = radius
    }
  }

  /**
   * Fills single gaps and takes back stray spikes; what borders on a gap is left out. Says whether enough skin
   * remains.
   */
  private mend(slice: number): boolean {
    const row = this.r.subarray(slice * DEPTH_SECTORS, (slice + 1) * DEPTH_SECTORS)
    const before = row.slice()
    let filled = 0
    for (let j = 0; j < DEPTH_SECTORS; j++) {
      const left = before[(j + DEPTH_SECTORS - 1) % DEPTH_SECTORS]!
      const right = before[(j + 1) % DEPTH_SECTORS]!
      const around = left < Infinity && right < Infinity ? Math.min(left, right) : Infinity
      if (before[j] === Infinity || before[j]! < 0.5 * around) row[j] = around
      if (row[j] !== Infinity) filled++
    }
    if (filled >= SECTORS_MIN) return true
    row.fill(Infinity)
    return false
  }
}

const AHEAD = new Vector3(0, 0, 1)
const _d = new Vector3()
/** Across the axis in x and y, in slices along it in z. */
const _corners = [new Vector3(), new Vector3(), new Vector3()] as const
const _section = [new Vector3(), new Vector3()] as const

/** In [0, 32). */
function sectorOf(x: number, y: number): number {
  const angle = Math.atan2(y, x)
  const sector = (angle < 0 ? angle + TAU : angle) / SECTOR
  return sector < DEPTH_SECTORS ? sector : 0
}

// ------------------------------------------------------------------------------------ a whole body

/** What the maps are made from; a build without a scene will do. */
export interface SkinOwner extends Pick<Character, 'parts' | 'rig'> {
  mesh: { geometry: BufferGeometry }
  interieur?: Character['interieur']
}

export type BodyShells = Partial<Record<SegmentName, SkinDepthMap>> & {
  /** The skin of some bones: its triangles, and all their corners in a row. */
  tris(bones: readonly string[]): SkinTriangle[]
  verts(bones: readonly string[]): Vector3[]
}

export function bodyShells(character: SkinOwner): BodyShells {
  const tris = skinByBone(character.mesh.geometry)
  const shells: BodyShells = { tris, verts: bones => tris(bones).flat() }
  const ready = character.interieur?.coques as Partial<Record<SegmentName, SkinDepthMap>> | undefined
  for (const name of Object.keys(PART_BONES) as SegmentName[]) {
    const part = character.parts[name]
    if (!part) continue
    const saved = ready?.[name]
    shells[name] = saved
      ? Object.assign(Object.create(SkinDepthMap.prototype) as SkinDepthMap, saved)
      : new SkinDepthMap(tris(PART_BONES[name]), part.A, handTipPoint(character, name) ?? part.B)
  }
  return shells
}

/** Triangles by the bone that holds their first corner, without hair and what is worn. */
function skinByBone(geometry: BufferGeometry): BodyShells['tris'] {
  const { index } = geometry
  const position = geometry.attributes.position!
  const vertex = (i: number) => (index ? index.getX(i) : i)
  const corner = (i: number) => new Vector3().fromBufferAttribute(position, vertex(i))
  // Only their places are noted: with maps from the worker, no more than head and hands are asked for.
  const byBone: number[][] = []
  const { count } = index ?? position
  for (let e = 0; e + 2 < count; e += 3)
    if (isSkin(geometry, vertex(e))) (byBone[vertexBone(geometry, vertex(e))] ??= []).push(e)
  return bones =>
    bones.flatMap(bone => byBone[BONE_INDEX[bone]!] ?? []).map(e => [corner(e), corner(e + 1), corner(e + 2)])
}

/** Where a hand's axis ends: past the finger joint, so that it follows the bent hand. Null for other parts. */
export function handTipPoint({ parts, rig }: Pick<SkinOwner, 'parts' | 'rig'>, name: string): Vector3 | null {
  if (name !== 'hand_L' && name !== 'hand_R') return null
  const joint = rig.J[`fingers_${name.slice(-1)}`]
  const { A } = parts[name]
  if (!joint || joint.distanceTo(A) <= 0.01) return null
  return A.clone().lerp(joint, 1.6)
}

// ------------------------------------------------------------------------------------ what is asked

export type SkinMaps = readonly SkinDepthMap[]

/** Inside the body is inside any of its parts. */
export function skinDepth(maps: SkinMaps, p: Vector3): number {
  let depth = -Infinity
  for (const map of maps) depth = Math.max(depth, map.depth(p))
  return depth
}

const _probe = new Vector3()

/** How far one gets along a unit direction before leaving the body. */
export function distanceToSkin(maps: SkinMaps, p: Vector3, dir: Vector3, max = 0.4): number {
  const outside = (d: number) => skinDepth(maps, _probe.copy(p).addScaledVector(dir, d)) < 0
  let last = 0
  for (let i = 1; i * MARCH <= max; i++) {
    const d = i * MARCH
    if (outside(d)) {
      let out = d
      for (let n = 0; n < 6; n++) {
        const mid = (last + out) / 2
        if (outside(mid)) out = mid
        else last = mid
      }
      return last
    }
    last = d
  }
  return max
}

const _from = new Vector3()

/** Moves `p` towards an anchor, no further than it takes to lie `margin` under the skin. */
export function pullInside(maps: SkinMaps, p: Vector3, margin: number, anchor: Vector3): Vector3 {
  if (skinDepth(maps, p) >= margin || skinDepth(maps, anchor) < margin) return p
  _from.copy(p)
  let inside = 0
  let out = 1
  for (let n = 0; n < 8; n++) {
    const mid = (inside + out) / 2
    if (skinDepth(maps, _probe.lerpVectors(anchor, _from, mid)) >= margin) inside = mid
    else out = mid
  }
  return p.lerpVectors(anchor, _from, inside)
}

const CELL = 0.005
const cellKey = (ix: number, iz: number) => ix * 100003 + iz

/** The height of a surface seen from above; −∞ beside it. */
export function topHeightField(triangles: readonly SkinTriangle[]): (p: Vector3) => number {
  const heights = new Map<number, number>()
  for (const [a, b, c] of triangles) {
    const area = (b.x - a.x) * (c.z - a.z) - (c.x - a.x) * (b.z - a.z)
    if (Math.abs(area) < 1e-12) continue
    const x1 = Math.ceil(Math.max(a.x, b.x, c.x) / CELL)
    const z1 = Math.ceil(Math.max(a.z, b.z, c.z) / CELL)
    for (let ix = Math.floor(Math.min(a.x, b.x, c.x) / CELL); ix <= x1; ix++) {
      for (let iz = Math.floor(Math.min(a.z, b.z, c.z) / CELL); iz <= z1; iz++) {
        const x = ix * CELL
        const z = iz * CELL
        const l = ((b.x - x) * (c.z - z) - (c.x - x) * (b.z - z)) / area
        const f = ((c.x - x) * (a.z - z) - (a.x - x) * (c.z - z)) / area
        if (l < -0.05 || f < -0.05 || l + f > 1.05) continue
        const y = l * a.y + f * b.y + (1 - l - f) * c.y
        const key = cellKey(ix, iz)
        heights.set(key, Math.max(heights.get(key) ?? -Infinity, y))
      }
    }
  }
  return p => heights.get(cellKey(Math.round(p.x / CELL), Math.round(p.z / CELL))) ?? -Infinity
}
