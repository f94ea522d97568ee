// Only the rooms that can be seen from where the camera is are drawn: through open doors, windows and gaps, each as
// large as it shows on the screen.
import {
  Box3,
  type Camera,
  Frustum,
  type InstancedMesh,
  type Light,
  type Line,
  type Material,
  Matrix4,
  type Mesh,
  type Object3D,
  type Points,
  type Scene,
  type SkinnedMesh,
  type Sprite,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { Refill } from '../../shared/refill'
import { buildRoomPortals } from '../../world/indoors/rooms'
import type { MapWorld, RoomGraph, RoomPortal } from '../../world/types'
import type { RoomCulling } from '../types'
import { type Culler, cullDraws } from './culling'

export const ROOM_CULL_MARGINS = {
  /** Round the cells that hold the camera or Dada. */
  depart: 0.4,
  /** By which the box of something that stands still is made smaller, and that of what may move larger. */
  fixe: 0.04,
  mobile: 0.3,
  /** Above and below what lies on a surface: seen along it, it would show too late. */
  plan: 0.5,
}
const RECTS_MAX = 6
/** Pictures drawn whole at first, so that everything has been on the graphics card once. */
const WHOLE_AT_FIRST = 12
const VISITS_PER_CELL = 40
const BEHIND = 0.001
/** Walls are at most so thick, and a floor reaches so far under its room's ground. */
const WALL = 0.6
const SLAB = 0.03
/** From a floor's underside down into the rooms below. */
const STOREY_GAP = 0.4
/** Squared metres after which something's cells are looked up again. */
const MOVED = 0.01

/** [min x, min y, max x, max y] on the screen, −1 to 1. */
type Rect = [number, number, number, number]

interface Cullable {
  o: Object3D
  feuilles: Object3D[]
  /** The layers of the leaves while they are hidden. */
  calques: number[]
  cs: number[]
  coins: Vector3[]
  r: Rect
  /** The picture that `r` was worked out for. */
  n: number
  /** Reaches behind the camera: there is no `r`. */
  dedans: boolean
  /** Heights of the camera at which it always shows. */
  plan: [number, number] | null
  /** Where it stood when its cells were looked up. */
  lieu: Vector3
}

const _frustum = new Frustum()
const _view = new Matrix4()
const _eye = new Vector3()
const _feet = new Vector3()
const _size = new Vector3()
const _place = new Vector3()
const _rect: Rect = [0, 0, 0, 0]

/** `follow` answers Dada's position. Null for a map without rooms, and with `pieces=0` in the address. */
export function installRoomCulling(
  renderer: WebGLRenderer,
  scene: Scene,
  camera: Camera,
  world: MapWorld,
  follow: () => Vector3 | null,
): RoomCulling | null {
  if (new URLSearchParams(globalThis.location?.search ?? '').get('pieces') === '0') return null
  const pieces = buildRoomPortals(world)
  if (!pieces) return null
  const eyes = new RoomEyes(pieces)
  const objets = collect(world, pieces)
  const hidden = new Refill<Cullable>()
  let picture = 0

  const culling: RoomCulling & Culler = {
    actif: true,
    miroirs: true,
    pieces,
    objets,
    stats: { vues: pieces.cells.length, caches: 0, ms: 0, tout: true },
    choisir() {
      const { stats } = culling
      const start = performance.now()
      picture++
      stats.caches = 0
      camera.updateWorldMatrix(true, false)
      stats.tout = picture <= WHOLE_AT_FIRST || !eyes.look(camera, follow())
      stats.vues = stats.tout ? pieces.cells.length : eyes.seen
      if (!stats.tout) {
        for (const cullable of objets) {
          if (isSeen(cullable, eyes, picture, pieces)) continue
          hidden.add(cullable)
          stats.caches += cullable.feuilles.length
        }
      }
      stats.ms = performance.now() - start
      return hidden.done().length > 0
    },
    cacher() {
      for (const { feuilles, calques } of hidden.list) {
        for (let i = 0; i < feuilles.length; i++) {
          calques[i] = feuilles[i].layers.mask
          feuilles[i].layers.mask = 0
        }
      }
    },
    montrer() {
      for (const { feuilles, calques } of hidden.list) {
        for (let i = 0; i < feuilles.length; i++) feuilles[i].layers.mask = calques[i]
      }
    },
  }
  cullDraws(renderer, scene, camera, culling)
  return culling
}

// ---------------------------------------------------------------------------------------- which rooms are seen

/** The parts of the screen through which each room is seen. */
class RoomEyes {
  seen = 0
  readonly starts = new Set<number>()
  private readonly rects: Rect[][]
  private readonly portals: { portal: RoomPortal; to: number }[][]
  private readonly queue: number[] = []
  private readonly queued: boolean[]
  private readonly spare: Rect[] = []

  /** Everything out of doors counts as one more room, after the last. */
  constructor(private readonly pieces: RoomGraph) {
    const { cells, portails, dehors } = pieces
    const outside = cells.length
    this.rects = Array.from({ length: outside + 1 }, () => [])
    this.queued = this.rects.map(() => false)
    this.portals = this.rects.map(() => [])
    for (const portal of [...portails, ...dehors]) {
      const b = portal.b < 0 ? outside : portal.b
      this.portals[portal.a].push({ portal, to: b })
      this.portals[b].push({ portal, to: portal.a })
    }
  }

  rectsOf(cell: number): readonly Rect[] {
    return this.rects[cell]
  }

  /** False when the camera is outside the rooms: then everything may be seen. */
  look(camera: Camera, followed: Vector3 | null): boolean {
    _eye.setFromMatrixPosition(camera.matrixWorld)
    _view.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse)
    _frustum.setFromProjectionMatrix(_view)
    for (const list of this.rects) {
      this.spare.push(...list)
      list.length = 0
    }
    this.seen = 0
    if (!this.findStarts(followed)) return false

    const { queue, queued, starts } = this
    queue.length = 0
    queued.fill(false)
    for (const cell of starts) {
      this.rects[cell].push(this.take(-1, -1, 1, 1))
      queue.push(cell)
      queued[cell] = true
    }
    const visitsMax = VISITS_PER_CELL * this.rects.length
    for (let n = 0; n < queue.length; n++) {
      if (n >= visitsMax) return false
      const cell = queue[n]
      queued[cell] = false
      for (const { portal, to } of this.portals[cell]) {
        if (starts.has(to) || (portal.ouvert && !portal.ouvert())) continue
        if (!_frustum.intersectsBox(portal.box) || !this.lookThrough(portal, cell, to) || queued[to]) continue
        queue.push(to)
        queued[to] = true
      }
    }
    for (const list of this.rects) if (list.length) this.seen++
    return true
  }

  private findStarts(followed: Vector3 | null): boolean {
    const { pieces, starts } = this
    const { depart } = ROOM_CULL_MARGINS
    starts.clear()
    let inside = false
    for (const cell of pieces.dePoint(_eye.x, _eye.y, _eye.z, depart)) {
      const { y0, y1 } = pieces.cells[cell]
      inside ||= _eye.y >= y0 - 0.05 && _eye.y <= y1 + 0.05
      starts.add(cell)
    }
    if (followed) {
      _feet.copy(followed)
      _feet.y += 1
      for (const cell of pieces.dePoint(_feet.x, _feet.y, _feet.z, depart)) starts.add(cell)
    }
    for (const { box, cells } of pieces.escaliers) {
      const onStairs = box.containsPoint(_eye)
      inside ||= onStairs
      if (onStairs || (followed && box.containsPoint(_feet))) for (const cell of cells) starts.add(cell)
    }
    return inside && starts.size > 0
  }

  /** True when more of the next room shows than was known. */
  private lookThrough({ pts }: RoomPortal, from: number, to: number): boolean {
    const bounded = screenRect(pts, _rect)
    let more = false
    for (const r of this.rects[from]) {
      const a = bounded ? Math.max(r[0], _rect[0]) : r[0]
      const b = bounded ? Math.max(r[1], _rect[1]) : r[1]
      const c = bounded ? Math.min(r[2], _rect[2]) : r[2]
      const d = bounded ? Math.min(r[3], _rect[3]) : r[3]
      if (c > a && d > b) more = this.add(to, a, b, c, d) || more
    }
    return more
  }

  private add(cell: number, a: number, b: number, c: number, d: number): boolean {
    const list = this.rects[cell]
    for (const r of list) if (r[0] <= a && r[1] <= b && r[2] >= c && r[3] >= d) return false
    for (let i = list.length - 1; i >= 0; i--) {
      const r = list[i]
      if (a <= r[0] && b <= r[1] && c >= r[2] && d >= r[3]) this.spare.push(...list.splice(i, 1))
    }
    list.push(this.take(a, b, c, d))
    if (list.length > RECTS_MAX) {
      const whole = list[0]
      for (const [x0, y0, x1, y1] of list) {
        whole[0] = Math.min(whole[0], x0)
        whole[1] = Math.min(whole[1], y0)
        whole[2] = Math.max(whole[2], x1)
        whole[3] = Math.max(whole[3], y1)
      }
      this.spare.push(...list.splice(1))
    }
    return true
  }

  private take(a: number, b: number, c: number, d: number): Rect {
    const rect = this.spare.pop() ?? [0, 0, 0, 0]
    rect[0] = a
    rect[1] = b
    rect[2] = c
    rect[3] = d
    return rect
  }
}

/** False when a point lies beside or behind the camera. */
function screenRect(points: readonly Vector3[], out: Rect): boolean {
  const e = _view.elements
  out[0] = out[1] = Infinity
  out[2] = out[3] = -Infinity
  for (const { x, y, z } of points) {
    const w = e[3] * x + e[7] * y + e[11] * z + e[15]
    if (w < BEHIND) return false
    const sx = (e[0] * x + e[4] * y + e[8] * z + e[12]) / w
    const sy = (e[1] * x + e[5] * y + e[9] * z + e[13]) / w
    out[0] = Math.min(out[0], sx)
    out[1] = Math.min(out[1], sy)
    out[2] = Math.max(out[2], sx)
    out[3] = Math.max(out[3], sy)
  }
  return true
}

// By index: taking arrays of numbers apart leaves garbage, thousands of times a frame.
const overlap = (a: Rect, b: Rect) => a[0] < b[2] && a[2] > b[0] && a[1] < b[3] && a[3] > b[1]

function isSeen(cullable: Cullable, eyes: RoomEyes, picture: number, pieces: RoomGraph): boolean {
  const { plan, lieu, o } = cullable
  if (plan && _eye.y > plan[0] && _eye.y < plan[1]) return true
  // a chair that was pushed into the next room
  if (o.matrixAutoUpdate && _place.setFromMatrixPosition(o.matrixWorld).distanceToSquared(lieu) > MOVED)
    lookUp(cullable, pieces)
  if (!cullable.cs.length) return true
  for (const cell of cullable.cs) {
    if (eyes.starts.has(cell)) return true
    const rects = eyes.rectsOf(cell)
    if (!rects.length) continue
    if (cullable.n !== picture) {
      cullable.n = picture
      cullable.dedans = !screenRect(cullable.coins, cullable.r)
    }
    if (cullable.dedans) return true
    for (let i = 0; i < rects.length; i++) if (overlap(cullable.r, rects[i])) return true
  }
  return false
}

// -------------------------------------------------------------------------------------- what can be left out

type Any = Object3D &
  Partial<
    Pick<Mesh, 'isMesh'> &
      Pick<Line, 'isLine'> &
      Pick<Points, 'isPoints'> &
      Pick<Light, 'isLight'> &
      Pick<Sprite, 'isSprite'> &
      Pick<SkinnedMesh, 'isSkinnedMesh'> &
      Pick<InstancedMesh, 'isInstancedMesh'>
  >

const isDrawn = ({ isMesh, isLine, isPoints }: Any) => !!(isMesh || isLine || isPoints)
/** What has no bounds to go by, or lights more than its room. */
const isKept = (o: Any) => !!(o.isLight || o.isSprite || o.isSkinnedMesh) || (isDrawn(o) && !o.frustumCulled)

function collect(world: MapWorld, pieces: RoomGraph): Cullable[] {
  const found: Cullable[] = []
  const add = (object: Object3D) => {
    if (some(object, isKept)) {
      for (const child of object.children) add(child)
      return
    }
    const cullable = cullableOf(object)
    if (!isDrawn(object) && object.children.length > 1) {
      const keys = new Set(object.children.map(child => cellsOf(child, pieces).join()))
      if (keys.size > 1) {
        for (const child of object.children) add(child)
        return
      }
    }
    if (cullable.feuilles.length && lookUp(cullable, pieces)) found.push(cullable)
  }
  world.group.updateMatrixWorld(true)
  for (const { group } of world.floors) for (const child of group.children) add(child)
  return found
}

function some(object: Object3D, test: (o: Any) => boolean): boolean {
  return test(object) || object.children.some(child => some(child, test))
}

function cullableOf(o: Object3D): Cullable {
  const feuilles: Object3D[] = []
  let decal = false
  o.traverse(object => {
    if (!isDrawn(object)) return
    feuilles.push(object)
    decal ||= ([(object as Mesh).material].flat() as Material[]).some(material => material?.polygonOffset)
  })
  return {
    o,
    feuilles,
    calques: [],
    cs: [],
    coins: Array.from({ length: 8 }, () => new Vector3()),
    r: [0, 0, 0, 0],
    n: -1,
    dedans: false,
    plan: decal ? [0, 0] : null,
    lieu: new Vector3(),
  }
}

const _box = new Box3()
const _under = new Box3()

/** Finds the cells of something where it stands now; false when it is in none, and must always be drawn. */
function lookUp(cullable: Cullable, pieces: RoomGraph): boolean {
  const { o, coins, plan, lieu } = cullable
  lieu.setFromMatrixPosition(o.matrixWorld)
  cullable.cs = cellsOf(o, pieces)
  cullable.n = -1
  const { min, max } = _box
  coins.forEach((coin, i) => {
    coin.set(i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z)
  })
  if (plan) {
    plan[0] = min.y - ROOM_CULL_MARGINS.plan
    plan[1] = max.y + ROOM_CULL_MARGINS.plan
  }
  return cullable.cs.length > 0
}

/**
 * None for what has no finite bounds. What reaches out of its rooms counts as out of doors too, and floors also as
 * ceilings of what lies under them. Leaves the space that something may take up in `_box`.
 */
function cellsOf(object: Object3D, pieces: RoomGraph): number[] {
  const { x, y, z } = _box.setFromObject(object).getSize(_size)
  if (_box.isEmpty() || !Number.isFinite(x + y + z)) return []
  if (isDoorLeaf(object)) {
    // wherever it swings
    const width = Math.max(x, z)
    _box.expandByVector(_size.set(width, 0.05, width))
  }
  const still = isStill(object)
  if (!still && !isDoorLeaf(object)) _box.expandByScalar(ROOM_CULL_MARGINS.mobile)
  const inset = still ? ROOM_CULL_MARGINS.fixe : 0
  const cells = pieces.deBoite(_box, inset)
  if (!cells.length) return cells
  const rooms = cells.map(i => pieces.cells[i])
  const { min, max } = _box
  if (still && rooms.every(({ y0 }) => min.y < y0 - SLAB)) {
    _under.copy(_box).min.y -= STOREY_GAP
    for (const i of pieces.deBoite(_under, inset)) if (!cells.includes(i)) cells.push(i)
  }
  const beyond = (k: 0 | 1 | 2 | 3) => Math.max(...rooms.map(({ bb }) => (k < 2 ? -bb[k] : bb[k]))) + WALL
  if (-min.x > beyond(0) || -min.z > beyond(1) || max.x > beyond(2) || max.z > beyond(3)) {
    cells.push(pieces.cells.length)
  }
  return cells
}

function isDoorLeaf(object: Object3D): boolean {
  for (let o: Object3D | null = object; o; o = o.parent) if (o.name === 'battants') return true
  return false
}

function isStill(object: Any): boolean {
  if (object.isInstancedMesh && object.userData.ids) return true
  if (object.name === 'decor' || object.name === 'murs' || object.name.startsWith('decor:')) return true
  for (let o: Object3D | null = object; o; o = o.parent) if (o.userData.fixe) return true
  return false
}
