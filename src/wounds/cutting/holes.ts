// The channels and amputations of one body, and every mesh that shows them: skin, channel walls, skeleton,
// organs. The damage model makes one for each character, and a new one when the body heals.
import { type BufferGeometry, type Object3D, SkinnedMesh, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import type * as T from '../types'
import { holeWall, holeWalls, wallCells, wallMaterial } from './channel-walls'
import {
  clipByPlanes,
  cornerOf,
  cutByPrisms,
  filterByUvRects,
  INTERIOR_CELL,
  paintedFrom,
  planeTouches,
  prepareForCuts,
  triangleTable,
} from './cutting'
import { keepUnderSkin, liningMaterial } from './lining'
import { closestPointOnTriangle, sphereOf } from './polygon'
import { acrossAxis, holePrism, nearPrism, PRISM_EXTEND, prismContains } from './prism'
import { boundAsBody } from './skin'
import { SkinBlend, type SkinShare } from './skin-shares'

export const HOLE_LIMIT = 120
/** Channels whose entries lie this close tear the flesh between them. */
const BRIDGE_REACH = 0.05
/** A piece of wall this far outside the skin isn't drawn. */
const OUTSIDE = 0.002
/** How far round a channel the skin is asked. */
const SKIN_SEARCH = 0.03
/** What stands out of a channel's mouth goes with it, up to this far, and this much more is cut. */
const STANDS_OUT_MAX = 0.05
const CLEAR = 0.003
/** Radius of the flesh that an arm and the chest share. */
const SHOULDER = 0.06
const GOLDEN_ANGLE = 2.39996

/** One triangle of the whole skin. */
interface SkinTriangle {
  /** Its vertices. */
  v: [number, number, number]
  P: [Vector3, Vector3, Vector3]
  N: Vector3
  c: Vector3
  r: number
}

const _closest = new Vector3()
const _middle = new Vector3()
const _edge = new Vector3()
const _blend = new SkinBlend()

export class HoleDamage implements T.HoleDamage {
  readonly src: BufferGeometry
  holes: T.Hole[] = []
  prisms: T.HolePrism[] = []
  cache: T.CutCache = []
  changed: T.HolePrism[] | null = null
  dropped = false
  readonly walls: SkinnedMesh
  /** The body's skin seen from inside, so that no gap in the flesh lets daylight through. */
  readonly lining: SkinnedMesh
  interiors: T.InteriorEntry[] = []
  cuts: T.CutPlane[] = []
  removed: T.UvRect[] = []
  boneTris: Map<number, number[]> | null = null
  /** Walls and insides are left to `wallStep` and `flushInteriors`. */
  deferInteriors = false
  pending: T.HolePrism[] | null = null
  pendingAll = false
  /** Channels whose walls are still to be fitted. */
  private bare: T.HolePrism[] = []
  private wallsStale = false
  /** Those of the intact skin that a channel has come near, by number. */
  private readonly triangles: Record<number, SkinTriangle> = {}

  constructor(
    readonly c: Character,
    readonly parent: Object3D,
  ) {
    this.src = c.mesh.geometry
    this.walls = new SkinnedMesh(holeWalls([]), wallMaterial())
    this.walls.name = 'parois des trous'
    this.lining = new SkinnedMesh(this.src, liningMaterial())
    this.lining.name = 'dedans'
    this.lining.visible = false
    for (const mesh of [this.walls, this.lining].map(boundAsBody)) {
      mesh.frustumCulled = false
      mesh.bind(c.skeleton, c.mesh.bindMatrix)
      parent.add(mesh)
    }
  }

  /** Builds ahead of the first shot what it would wait for. */
  prepare(): void {
    skinByBone(this.src)
    for (const { src } of [this, ...this.interiors]) if (src) prepareForCuts(src)
  }

  // ---------------------------------------------------------------------------------------- channels

  add(hole: T.Hole, limit = HOLE_LIMIT): void {
    this.addMany([hole], limit)
  }

  /** Beyond the limit the oldest channels close. */
  addMany(holes: T.Hole[], limit = HOLE_LIMIT): void {
    const batch: T.Hole[] = []
    for (const hole of holes) {
      const added = [hole, ...this.bridgesFor(hole)]
      this.holes.push(...added)
      batch.push(...added)
    }
    this.dropped = this.holes.length > limit
    if (this.dropped) this.holes.splice(0, this.holes.length - limit)
    const staying = new Set(this.holes)
    const known = new Map(this.prisms.map(prism => [prism.hole, prism]))
    const fresh = batch.filter(hole => staying.has(hole)).map(hole => this.solidOf(hole))
    const closed = this.prisms.filter(prism => !staying.has(prism.hole))
    for (const prism of fresh) {
      prism.reaches = this.joined(prism)
      known.set(prism.hole, prism)
    }
    this.prisms = this.holes.map(hole => known.get(hole)!)
    this.changed = this.dropped ? null : fresh
    this.bare.push(...fresh)
    // The skin is cut within the frame of the shot, so there even a full body is cut only where it changed.
    this.rebuild([...fresh, ...closed])
  }

  /** The channel's solid, long enough to take a nose or a chin with it that stands out beside the mouth. */
  private solidOf(hole: T.Hole): T.HolePrism {
    const prism = holePrism(hole)
    const { A, B, r, rOut = r, blind } = hole
    const skin = this.skinNear(prism, Math.min(STANDS_OUT_MAX, rOut))
    const before = standsOut(skin, A, prism.u.clone().negate(), r)
    const beyond = blind ? PRISM_EXTEND : standsOut(skin, B, prism.u, rOut)
    return before > PRISM_EXTEND || beyond > PRISM_EXTEND ? holePrism(hole, before, beyond) : prism
  }

  /** At a joint the flesh of both bones lies one in the other, and a channel goes through both. */
  private joined(prism: T.HolePrism): number {
    const all = this.c.skeleton.bones
    let bits = 0
    for (const bone of prism.bones) {
      const own = all[bone]!
      bits |= 1 << bone
      for (let i = 0; i < all.length; i++) {
        const other = all[i]!
        const child = other.parent === own ? other : own.parent === other ? own : null
        if (child && !this.sparesShoulder(prism, child.name)) bits |= 1 << i
      }
    }
    return bits
  }

  /** In bind space an arm hangs against the ribs, wherever it was when it was hit: only the shoulder joins them. */
  private sparesShoulder(prism: T.HolePrism, bone: string): boolean {
    if (!bone.startsWith('upperarm')) return false
    const { x, y, z } = this.c.parts[bone.endsWith('L') ? 'upperarm_L' : 'upperarm_R'].center(0)
    return !nearPrism(prism, x, y, z, SHOULDER)
  }

  /** Torn flesh between a channel and those close by. */
  bridgesFor(hole: T.Hole): T.Hole[] {
    const bridges: T.Hole[] = []
    const bones = [hole.b1, hole.b2]
    for (const h of this.holes) {
      if (h === hole || h.bridge || !(bones.includes(h.b1) || bones.includes(h.b2))) continue
      const apart = h.A.distanceTo(hole.A)
      const least = Math.min(h.r, hole.r)
      if (apart > Math.max(BRIDGE_REACH, 1.25 * (h.r + hole.r)) || apart < 0.5 * least) continue
      const count = Math.ceil(apart / (0.8 * least)) - 1
      for (let k = 1; k <= count; k++) {
        const f = k / (count + 1)
        const between = (a: number, b: number) => (a * (1 - f) + b * f) * 0.95
        bridges.push({
          A: h.A.clone().lerp(hole.A, f),
          B: h.B.clone().lerp(hole.B, f),
          r: between(h.r, hole.r),
          rOut: between(h.rOut ?? h.r, hole.rOut ?? hole.r),
          b1: hole.b1,
          b2: hole.b2,
          blind: Boolean(h.blind || hole.blind),
          bridge: true,
        })
      }
    }
    return bridges
  }

  /** Cuts the body anew from its intact skin, then the walls; the interiors now or with the next flush. */
  rebuild(skinChanged = this.changed): void {
    const { src, cache, changed, prisms } = this
    const cut = cutByPrisms(src, prisms, { cache, changed: skinChanged })
    this.showBody(this.dropRemoved(this.clipCuts(cut, src)))
    this.c.mesh.userData.damaged = true
    this.wallsStale = true
    if (!this.deferInteriors) {
      while (this.wallStep());
      for (const entry of this.interiors) this.cutInterior(entry)
    } else if (!changed || this.dropped) this.pendingAll = true
    else this.pending = [...(this.pending ?? []), ...changed]
  }

  private showBody(geometry: BufferGeometry): void {
    replace(this.c.mesh, geometry, this.src)
    this.lining.geometry = geometry
    this.lining.visible = geometry !== this.src
  }

  // --------------------------------------------------------------------------------------- interiors

  addInterior(part: T.InteriorPart): void {
    const entry: T.InteriorEntry = { part, src: part.mesh?.geometry ?? null, cache: [], cutSrc: null }
    this.interiors.push(entry)
    for (const material of [part.mesh?.material ?? []].flat()) keepUnderSkin(material)
    if (this.prisms.length || this.cuts.length) this.cutInterior(entry, true)
  }

  /** Does what deferred changes left to do; false when that was nothing. */
  flushInteriors(): boolean {
    while (this.wallStep());
    const { pending, pendingAll } = this
    this.pending = null
    this.pendingAll = false
    if (!pending && !pendingAll) return false
    for (const entry of this.interiors) this.cutInterior(entry, pendingAll, pending)
    return true
  }

  cutInterior(entry: T.InteriorEntry, full = false, changed = this.changed): void {
    const { part, src, cache } = entry
    const { mesh } = part
    if (!src || !mesh?.isSkinnedMesh) return
    if (part.cut === false) {
      const base = this.interiorBase(entry)
      if (mesh.geometry !== base) replace(mesh, base, src, entry.cutSrc)
      return
    }
    if (full) cache.length = 0
    const prisms = this.interiorPrisms(entry, this.prisms)
    const mapped = changed && this.interiorPrisms(entry, changed)
    const result = full
      ? this.clipCuts(cutByPrisms(src, prisms, { cache, cell: INTERIOR_CELL }), src)
      : this.cut(src, cache, prisms, mapped, !changed)
    if (result) replace(mesh, result, src, entry.cutSrc)
  }

  /** The part without what left with the severed limbs. */
  interiorBase(entry: T.InteriorEntry): BufferGeometry {
    const { src } = entry
    if (entry.cutSrc) return entry.cutSrc
    const cuts = this.cuts.filter(cut => planeTouches(src!, cut))
    entry.cutSrc = cuts.length ? clipByPlanes(src!, cuts) : src
    return entry.cutSrc!
  }

  /** What a part is cut by; it answers once for each channel. */
  interiorPrisms(entry: T.InteriorEntry, prisms: T.HolePrism[]): T.HolePrism[] {
    const { part } = entry
    if (!part.cutPrisms) return prisms
    entry.map ??= new WeakMap()
    const own: T.HolePrism[] = []
    for (const prism of prisms) {
      let answer = entry.map.get(prism)
      if (answer === undefined) entry.map.set(prism, (answer = part.cutPrisms(prism)))
      if (answer) own.push(answer)
    }
    return own
  }

  // ------------------------------------------------------------------------------ any mesh on the body

  cut(
    geometry: BufferGeometry,
    cache: T.CutCache | null = null,
    prisms = this.prisms,
    changed = this.changed,
    dropped = this.dropped,
  ): BufferGeometry | null {
    let result: BufferGeometry
    if (cache?.length && changed && !dropped) {
      const { center, radius } = sphereOf(geometry)
      if (!changed.some(prism => nearPrism(prism, center.x, center.y, center.z, radius))) return null
      result = cutByPrisms(geometry, prisms, { cache, changed, cell: INTERIOR_CELL })
    } else {
      if (cache) cache.length = 0
      result = cutByPrisms(geometry, prisms, { cache, cell: INTERIOR_CELL })
    }
    return this.dropRemoved(this.clipCuts(result, geometry), 'srcUv')
  }

  /** Takes off what left with severed limbs; a geometry that is replaced is disposed of. */
  clipCuts(geometry: BufferGeometry, reference = geometry): BufferGeometry {
    const cuts = this.cuts.filter(cut => planeTouches(reference, cut))
    if (!cuts.length) return geometry
    const clipped = clipByPlanes(geometry, cuts)
    geometry.dispose()
    return clipped
  }

  dropRemoved(geometry: BufferGeometry, attribute = 'uv'): BufferGeometry {
    if (!this.removed.length) return geometry
    const left = filterByUvRects(geometry, this.removed, attribute)
    if (left !== geometry) geometry.dispose()
    return left
  }

  // ------------------------------------------------------------------------------------- amputations

  addCut(cut: T.CutPlane): void {
    while (this.wallStep());
    this.cuts.push(cut)
    this.showBody(clipByPlanes(this.c.mesh.geometry, [cut]))
    replace(this.walls, clipByPlanes(this.walls.geometry, [cut]))
    for (const entry of this.interiors) {
      const { part, src, cutSrc } = entry
      if (!src || !part.mesh || !planeTouches(src, cut)) continue
      replace(part.mesh, clipByPlanes(part.mesh.geometry, [cut]), src, cutSrc)
      if (cutSrc && cutSrc !== src) cutSrc.dispose()
      entry.cutSrc = null
    }
  }

  /** Tears what was painted from these regions off the body: a hat that was shot away, with its hair. */
  removeRegions(rects: T.UvRect[], bone = -1): void {
    this.removed.push(...rects)
    const { mesh } = this.c
    const left = filterByUvRects(mesh.geometry, rects)
    if (left !== mesh.geometry) {
      this.showBody(left)
      mesh.userData.damaged = true
    }
    this.boneTris = null
    const touched = this.prisms.filter(prism => prism.bones.includes(bone))
    if (!touched.length) return
    this.bare.push(...touched.filter(prism => !this.bare.includes(prism)))
    // After a shot they wait for their turn anyway.
    if (this.wallsStale && this.deferInteriors) return
    this.wallsStale = true
    while (this.wallStep());
  }

  // ------------------------------------------------------------------------------------------- walls

  /** Fits the walls of one more channel, and at last shows them all; false when there was nothing to do. */
  wallStep(): boolean {
    const prism = this.bare.shift()
    if (prism) {
      if (!this.prisms.includes(prism)) return true
      this.maskWalls(prism)
      holeWall(prism, this.prisms)
      return true
    }
    if (!this.wallsStale) return false
    this.wallsStale = false
    replace(this.walls, this.clipCuts(holeWalls(this.prisms)))
    return true
  }

  /** Fits the channel's wall to the skin, and leaves out what stands outside it or in a bone or organ. */
  maskWalls(prism: T.HolePrism): void {
    const { A, B, bones, RA, RB, hole } = prism
    const skin = this.skinNear(prism, SKIN_SEARCH)
    const [before, beyond] = [A.distanceTo(hole.A), B.distanceTo(hole.B)]
    const rim = skin.filter(({ c, r }) => besideAxis(prism, c) < prism.reach + r)
    const edges = RA.map((a, k) => insideOf(a, RB[k]!, rim, before, beyond))
    prism.cells = wallCells({ RA: edges.map(({ from }) => from), RB: edges.map(({ to }) => to) })
    prism.mouths = [
      edges.map(({ entry }) => this.sharesAt(entry, bones[0])),
      edges.map(({ exit }) => this.sharesAt(exit, bones[1])),
    ]
    prism.bottomless = Boolean(prism.hole.blind) && standsOutside(prism.hole.B, skin)
    // Between edges that run from skin to skin the wall is inside; only a channel that grazes needs a look.
    const inside = edges.map(({ entry, exit }) => Boolean(entry && exit))
    const stands = (at: Vector3) => !standsOutside(at, skin)
    prism.wallMask = prism.cells.map(({ m, j, fm, a0, a1, b0, b1 }) => {
      const one = inside[j]!
      const two = inside[(j + 1) % inside.length]!
      return (
        (one && two) ||
        (stands(m) &&
          (one || stands(_edge.lerpVectors(a0, b0, fm))) &&
          (two || stands(_edge.lerpVectors(a1, b1, fm))))
      )
    })
    prism.buried = this.buried
  }

  private readonly buried = (p: Vector3): boolean => this.interiors.some(({ part }) => part.inside?.(p))

  /** The skin of a channel's bones that comes this close to it. */
  private skinNear(prism: T.HolePrism, margin: number): SkinTriangle[] {
    const [b1, b2] = prism.bones
    const { spheres, hangs } = triangleTable(this.src)
    const near: number[] = []
    const gather = (skin: number[], done: number) => {
      for (let i = 0; i < skin.length; i++) {
        const at = skin[i]! * 4
        const radius = spheres[at + 3]! + margin
        if (hangs[skin[i]!]! & done) continue
        if (nearPrism(prism, spheres[at]!, spheres[at + 1]!, spheres[at + 2]!, radius)) near.push(skin[i]!)
      }
    }
    gather(this.trisOf(b1), 0)
    if (b2 !== b1) gather(this.trisOf(b2), 1 << b1)
    return near.map(e => (this.triangles[e] ??= skinTriangle(this.src, e)))
  }

  private sharesAt(crossing: Crossing | null, bone: number): SkinShare[] {
    if (!crossing) return [[bone, 1]]
    const { triangle, u, v } = crossing
    const { skinIndex, skinWeight } = this.src.attributes
    _blend.clear()
    for (let k = 0; k < 3; k++)
      for (let e = 0; e < 4; e++)
        _blend.add(k, skinIndex!.getComponent(triangle.v[k]!, e), skinWeight!.getComponent(triangle.v[k]!, e))
    return _blend.at(u, v)
  }

  /** The numbers of the intact skin's triangles that hang on a bone, without what was torn off. */
  trisOf(bone: number): number[] {
    const { src, removed } = this
    this.boneTris ??= new Map()
    let skin = this.boneTris.get(bone)
    if (!skin) {
      const uv = src.attributes.uv?.array
      skin = skinByBone(src).get(bone) ?? []
      const { index } = triangleTable(src)
      if (uv && removed.length)
        skin = skin.filter(
          e => !paintedFrom(removed, uv, cornerOf(index, e, 0), cornerOf(index, e, 1), cornerOf(index, e, 2)),
        )
      this.boneTris.set(bone, skin)
    }
    return skin
  }

  // ----------------------------------------------------------------------------------------- measures

  /** How much of a disc across the line from A to B the bone's channels took, 0 to 1. */
  removedFraction(bone: number, A: Vector3, B: Vector3, radius: number, t: number, samples = 64): number {
    const prisms = this.prisms.filter(prism => prism.bones.includes(bone))
    if (!prisms.length) return 0
    const along = B.clone().sub(A).normalize()
    const e1 = acrossAxis(along)
    const e2 = along.clone().cross(e1)
    const centre = A.clone().lerp(B, t)
    let gone = 0
    for (let k = 0; k < samples; k++) {
      const far = radius * Math.sqrt((k + 0.5) / samples)
      const angle = k * GOLDEN_ANGLE
      const { x, y, z } = _middle
        .copy(centre)
        .addScaledVector(e1, Math.cos(angle) * far)
        .addScaledVector(e2, Math.sin(angle) * far)
      if (prisms.some(prism => prismContains(prism, x, y, z))) gone++
    }
    return gone / samples
  }

  /** Gives the body and its interiors back as they were. */
  dispose(): void {
    this.showBody(this.src)
    this.c.mesh.userData.damaged = false
    for (const { part, src, cutSrc } of this.interiors) {
      if (part.mesh && src) replace(part.mesh, src, cutSrc)
      if (cutSrc !== src) cutSrc?.dispose()
    }
    this.lining.removeFromParent()
    this.walls.removeFromParent()
    this.walls.geometry.dispose()
  }
}

const _skins = new WeakMap<BufferGeometry, Map<number, number[]>>()

/** The triangles that hang on each bone; worked out once for each body. */
function skinByBone(src: BufferGeometry): Map<number, number[]> {
  const known = _skins.get(src)
  if (known) return known
  const { count, hangs } = triangleTable(src)
  const sorted = new Map<number, number[]>()
  for (let e = 0; e < count; e++)
    for (let bone = 0; bone < 32; bone++) {
      if (!(hangs[e]! & (1 << bone))) continue
      const list = sorted.get(bone)
      if (list) list.push(e)
      else sorted.set(bone, [e])
    }
  _skins.set(src, sorted)
  return sorted
}

function skinTriangle(src: BufferGeometry, e: number): SkinTriangle {
  const { index, spheres } = triangleTable(src)
  const { position, normal } = src.attributes
  const v: SkinTriangle['v'] = [cornerOf(index, e, 0), cornerOf(index, e, 1), cornerOf(index, e, 2)]
  const P = v.map(corner => new Vector3().fromArray(position!.array, corner * 3)) as SkinTriangle['P']
  const N = new Vector3()
  for (let k = 0; k < 3; k++) N.add(_closest.fromArray(normal!.array, v[k]! * 3))
  return { v, P, N: N.normalize(), c: new Vector3().fromArray(spheres, e * 4), r: spheres[e * 4 + 3]! }
}

/** Shows another geometry and disposes of the last one, unless it is among those to keep. */
function replace(mesh: SkinnedMesh, geometry: BufferGeometry, ...keep: (BufferGeometry | null)[]): void {
  const old = mesh.geometry
  mesh.geometry = geometry
  if (old !== geometry && !keep.includes(old)) old.dispose()
}

/** How far skin stands out of a channel's mouth, within its width. */
function standsOut(skin: SkinTriangle[], mouth: Vector3, out: Vector3, radius: number): number {
  const most = Math.min(STANDS_OUT_MAX, radius)
  let least = PRISM_EXTEND
  for (let i = 0; i < skin.length; i++)
    for (let k = 0; k < 3; k++) {
      const far = _middle.subVectors(skin[i]!.P[k]!, mouth).dot(out)
      if (far + CLEAR <= least || far > most) continue
      if (_middle.addScaledVector(out, -far).lengthSq() < radius * radius) least = far + CLEAR
    }
  return least
}

function besideAxis({ A, u }: T.HolePrism, p: Vector3): number {
  return _closest.subVectors(p, A).cross(u).length()
}

function standsOutside(m: Vector3, skin: SkinTriangle[]): boolean {
  let least = Infinity
  let nearest: SkinTriangle | null = null
  for (let i = 0; i < skin.length; i++) {
    const triangle = skin[i]!
    const { P, c, r } = triangle
    if (nearest && c.distanceToSquared(m) > (least + r) ** 2) continue
    const distance = closestPointOnTriangle(m, P[0], P[1], P[2], _closest).distanceTo(m)
    if (distance >= least) continue
    least = distance
    nearest = triangle
  }
  if (!nearest) return true
  closestPointOnTriangle(m, ...nearest.P, _closest)
  return _closest.subVectors(m, _closest).dot(nearest.N) >= OUTSIDE
}

const _along = new Vector3()
const _ab = new Vector3()
const _ac = new Vector3()
const _cross = new Vector3()
const _from = new Vector3()

/** Where a line goes through the skin: how far along, in which triangle, and where in it. */
interface Crossing {
  f: number
  triangle: SkinTriangle
  u: number
  v: number
}
interface Edge {
  from: Vector3
  to: Vector3
  entry: Crossing | null
  exit: Crossing | null
}

/** The stretch of a channel's edge from skin to skin, at most as far as the channel is cut. */
function insideOf(a: Vector3, b: Vector3, skin: SkinTriangle[], before: number, beyond: number): Edge {
  _along.subVectors(b, a)
  const length = _along.length()
  let entry: Crossing | null = null
  let exit: Crossing | null = null
  for (const triangle of skin) {
    const { P, c, r } = triangle
    // Where the line passes the triangle's centre tells whether it can hit.
    const t = _from.subVectors(c, a).dot(_along) / _along.lengthSq()
    if (_from.addScaledVector(_along, -t).lengthSq() > r * r) continue
    _ab.subVectors(P[1], P[0])
    _ac.subVectors(P[2], P[0])
    _cross.crossVectors(_along, _ac)
    const det = _ab.dot(_cross)
    if (Math.abs(det) < 1e-14) continue
    _from.subVectors(a, P[0])
    const u = _from.dot(_cross) / det
    if (u < 0 || u > 1) continue
    _from.cross(_ab)
    const v = _along.dot(_from) / det
    if (v < 0 || u + v > 1) continue
    const f = _ac.dot(_from) / det
    // The skin faces outwards: a positive determinant is a way in. The one nearest to the mouth counts.
    if (det > 0) {
      if (!entry || Math.abs(f) < Math.abs(entry.f)) entry = { f, triangle, u, v }
    } else if (!exit || Math.abs(f - 1) < Math.abs(exit.f - 1)) exit = { f, triangle, u, v }
  }
  const from = entry ? Math.max(entry.f, -before / length) : 0
  const to = exit ? Math.min(exit.f, 1 + beyond / length) : 1
  if (from >= to) return { from: a, to: b, entry: null, exit: null }
  return { from: a.clone().lerp(b, from), to: a.clone().lerp(b, to), entry, exit }
}
