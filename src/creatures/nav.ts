// Where a walker can go on a built map: for each floor a grid of points, blocked near the world's colliders.
// Monsters, followers and cultists ask it every frame for the point to walk towards.
import { colliderBounds, distanceTo, type SolidCollider } from '../world/scene/collision'
import type { Collider, MapWorld } from '../world/types'
import { GridSearch, NAV_SEARCH } from './nav-search'
import type { NavAgent, PositionXZ } from './types'

/** Metres kept from every collider. */
const NAV_CLEARANCE = 0.27
const NAV_TARGET_CELLS = 250000
const SMALLEST_CELL = 0.2
const NAV_FOLLOW = {
  /** Seconds until a free straight line, a full route and a partial one are looked at again. */
  revoir: 0.3,
  garde: 1.5,
  partiel: 2.5,
  /** Metres that the goal may move, and at which a waypoint is reached. */
  bouge: 1.2,
  atteint: 0.35,
}
/** Who stays this many seconds within `NAV_STUCK_RADIUS` is stuck. */
const NAV_STUCK_TIME = 2
const NAV_STUCK_RADIUS = 0.15
/** Doors that opened or shut are noticed after so many milliseconds. */
const REFRESH_MS = 500

type NavWorld = Pick<MapWorld, 'obstacles'> & Partial<Pick<MapWorld, 'size' | 'map' | 'floors'>>

export interface FloorGrid {
  fl: string
  /** By point, how many colliders cover it. */
  occ: Uint16Array
  /** By point, its region; 0 when blocked. Out of date while `sale`. */
  comp: Int32Array
  sale: boolean
  /** The colliders taken in, with the state in which they were last marked. */
  list: { collider: SolidCollider; off: boolean }[]
  connus: Set<Collider>
  /** The world's count of colliders at the last intake, and the millisecond of the last refresh. */
  compte: number
  vu: number
}

const grids = new WeakMap<NavWorld, NavGrid>()

/** One for each world, made when first asked for. */
export function navGridOf(world: NavWorld): NavGrid {
  let grid = grids.get(world)
  if (!grid) {
    grid = new NavGrid(world)
    grids.set(world, grid)
  }
  return grid
}

export class NavGrid {
  /** Metres between two points; point (i, j) lies at (i c, j c) and has the index j nx + i. */
  readonly c: number
  readonly nx: number
  readonly nz: number
  readonly grilles = new Map<string, FloorGrid>()
  readonly stats = { recherches: 0, ms: 0, max: 0, cases: 0 }
  /** Millisecond at which the last search ended. */
  private derniere = -Infinity
  private readonly search: GridSearch

  constructor(readonly W: NavWorld) {
    const [width, depth] = W.size ?? W.map?.size ?? [100, 100]
    this.c = Math.max(SMALLEST_CELL, Math.sqrt((width * depth) / NAV_TARGET_CELLS))
    this.nx = Math.ceil(width / this.c) + 1
    this.nz = Math.ceil(depth / this.c) + 1
    this.search = new GridSearch(this.nx, this.nz)
  }

  /** Does behind the loading screen what the first walker would else pay for. */
  prepare(): void {
    const floors = this.W.floors?.length ? this.W.floors.map(floor => floor.id) : ['*']
    for (const id of floors) this.composantes(this.grille(id))
  }

  grille(fl = '*'): FloorGrid {
    let grid = this.grilles.get(fl)
    if (!grid) {
      const occ = new Uint16Array(this.nx * this.nz)
      const comp = new Int32Array(occ.length)
      grid = { fl, occ, comp, sale: true, list: [], connus: new Set(), compte: -1, vu: 0 }
      this.grilles.set(fl, grid)
    }
    if (grid.compte !== this.W.obstacles.count || performance.now() - grid.vu > REFRESH_MS) this.sync(grid)
    return grid
  }

  /** Follows the colliders that were switched, and takes in the new ones. */
  sync(grid: FloorGrid): void {
    const { obstacles } = this.W
    grid.vu = performance.now()
    for (const entry of grid.list) {
      if (entry.off === !!entry.collider.off) continue
      entry.off = !entry.off
      this.marquer(grid, entry.collider, entry.off ? -1 : 1)
    }
    if (grid.compte === obstacles.count) return
    grid.compte = obstacles.count
    for (const cell of obstacles.grid.values()) {
      for (const collider of cell) {
        if (grid.connus.has(collider)) continue
        grid.connus.add(collider)
        // A solid box has four walls too, which enclose its inside.
        if ('b' in collider) continue
        if (grid.fl !== '*' && collider.floor !== '*' && collider.floor !== grid.fl) continue
        grid.list.push({ collider, off: !!collider.off })
        if (!collider.off) this.marquer(grid, collider, 1)
      }
    }
  }

  marquer(grid: FloorGrid, collider: SolidCollider, sign: 1 | -1): void {
    const { c, nx, nz } = this
    const [x0, z0, x1, z1] = colliderBounds(collider)
    const i0 = Math.max(0, Math.floor((x0 - NAV_CLEARANCE) / c))
    const i1 = Math.min(nx - 1, Math.ceil((x1 + NAV_CLEARANCE) / c))
    const j0 = Math.max(0, Math.floor((z0 - NAV_CLEARANCE) / c))
    const j1 = Math.min(nz - 1, Math.ceil((z1 + NAV_CLEARANCE) / c))
    for (let j = j0; j <= j1; j++) {
      for (let i = i0; i <= i1; i++) {
        if (distanceTo(collider, i * c, j * c) < NAV_CLEARANCE) grid.occ[j * nx + i] += sign
      }
    }
    grid.sale = true
  }

  composantes(grid: FloorGrid): void {
    this.search.regions(grid.occ, grid.comp)
    grid.sale = false
  }

  libre(grid: FloorGrid, i: number, j: number): boolean {
    return i >= 0 && j >= 0 && i < this.nx && j < this.nz && grid.occ[j * this.nx + i] === 0
  }

  /** Index of the nearest free point within a square of `radius` points; −1 when there is none. */
  proche(grid: FloorGrid, i: number, j: number, radius = 4): number {
    if (this.libre(grid, i, j)) return j * this.nx + i
    let best = -1
    let least = Infinity
    for (let dj = -radius; dj <= radius; dj++) {
      for (let di = -radius; di <= radius; di++) {
        const distance = di * di + dj * dj
        if (distance >= least || !this.libre(grid, i + di, j + dj)) continue
        least = distance
        best = (j + dj) * this.nx + i + di
      }
    }
    return best
  }

  /** The two ends are never tested: who stands in an obstacle still sees a way out. */
  passe(grid: FloorGrid, x0: number, z0: number, x1: number, z1: number): boolean {
    const { c } = this
    const n = Math.ceil(Math.hypot(x1 - x0, z1 - z0) / (c / 2))
    for (let k = 1; k < n; k++) {
      const i = this.line(x0 + ((x1 - x0) * k) / n)
      const j = this.line(z0 + ((z1 - z0) * k) / n)
      if (this.libre(grid, i, j)) continue
      const atStart = i === this.line(x0) && j === this.line(z0)
      if (!atStart && !(i === this.line(x1) && j === this.line(z1))) return false
    }
    return true
  }

  libreEntre(a: PositionXZ, b: PositionXZ, floor = '*'): boolean {
    return this.passe(this.grille(floor), a.x, a.z, b.x, b.z)
  }

  /** The nearest free place for somebody who stands in an obstacle; null when he doesn't, or none is near. */
  degager(position: PositionXZ, floor = '*', radius = 1.2): PositionXZ | null {
    const grid = this.grille(floor)
    const i = this.line(position.x)
    const j = this.line(position.z)
    if (this.libre(grid, i, j)) return null
    const free = this.proche(grid, i, j, Math.ceil(radius / this.c))
    return free < 0 ? null : this.place(free)
  }

  /** Asked every frame: where to put a walker who has been wedged in an obstacle for a while. */
  coince(agent: NavAgent, position: PositionXZ, floor = '*'): PositionXZ | null {
    const now = performance.now() / 1000
    const { p0, t0 = now } = agent
    if (!p0 || Math.hypot(position.x - p0.x, position.z - p0.z) > NAV_STUCK_RADIUS) {
      agent.p0 = { x: position.x, z: position.z }
      agent.t0 = now
      return null
    }
    if (now - t0 < NAV_STUCK_TIME) return null
    agent.t0 = now
    return this.degager(position, floor)
  }

  /** Waypoints to the goal; `partiel` when they end short of it. Null from the depth of an obstacle. */
  route(
    grid: FloorGrid,
    x0: number,
    z0: number,
    x1: number,
    z1: number,
  ): { pts: PositionXZ[]; partiel: boolean } | null {
    const start = this.proche(grid, this.line(x0), this.line(z0), 4)
    if (start < 0) return null
    const wanted = this.proche(grid, this.line(x1), this.line(z1), 6)
    if (grid.sale) this.composantes(grid)
    const region = grid.comp[start]
    const reachable = wanted >= 0 && grid.comp[wanted] === region
    const goal = reachable ? wanted : this.search.nearestIn(grid.comp, region, this.line(x1), this.line(z1))
    const path = this.search.path(grid.occ, start, goal)
    this.stats.cases = this.search.expanded
    return { pts: this.smooth(grid, path, x0, z0), partiel: !reachable || path.at(-1) !== goal }
  }

  /** The point to walk towards now: a waypoint, or `goal` itself when the way to it is straight. */
  vers(agent: NavAgent, position: PositionXZ, goal: PositionXZ, floor = '*'): PositionXZ {
    const grid = this.grille(floor)
    if (agent.fl !== floor) Object.assign(agent, { fl: floor, pts: null, t: -Infinity })
    const { but, t = -Infinity } = agent
    const moved = !but || Math.hypot(goal.x - but.x, goal.z - but.z) > NAV_FOLLOW.bouge
    if (moved || performance.now() / 1000 >= t) this.reconsider(grid, agent, position, goal)

    const { pts, partiel } = agent
    if (!pts?.length) return goal
    let i = agent.i ?? 0
    for (; i < pts.length; i++) {
      if (Math.hypot(pts[i].x - position.x, pts[i].z - position.z) < NAV_FOLLOW.atteint) continue
      const next = pts[i + 1] ?? (partiel ? null : goal)
      if (!next || !this.passe(grid, position.x, position.z, next.x, next.z)) break
    }
    agent.i = i
    return pts[i] ?? (partiel ? pts[pts.length - 1] : goal)
  }

  private reconsider(grid: FloorGrid, agent: NavAgent, position: PositionXZ, goal: PositionXZ): void {
    const begun = performance.now()
    if (this.passe(grid, position.x, position.z, goal.x, goal.z)) {
      agent.pts = null
      agent.t = begun / 1000 + NAV_FOLLOW.revoir
    } else {
      // Somebody else has just searched: the old route serves for one more frame.
      if (begun - this.derniere < NAV_SEARCH.ecart) return
      const route = this.route(grid, position.x, position.z, goal.x, goal.z)
      this.derniere = performance.now()
      const { stats } = this
      stats.recherches++
      stats.ms += this.derniere - begun
      stats.max = Math.max(stats.max, this.derniere - begun)
      agent.pts = route?.pts ?? null
      agent.i = 0
      agent.partiel = route?.partiel ?? false
      agent.t = begun / 1000 + (agent.partiel ? NAV_FOLLOW.partiel : NAV_FOLLOW.garde)
    }
    agent.but = { x: goal.x, z: goal.z }
  }

  /** Pulls a path straight: from each corner to the last point that is seen from it without a break. */
  private smooth(grid: FloorGrid, path: number[], x: number, z: number): PositionXZ[] {
    const corners: PositionXZ[] = []
    let from = { x, z }
    const seen = (k: number) => {
      const to = this.place(path[k])
      return this.passe(grid, from.x, from.z, to.x, to.z)
    }
    for (let k = 1; k < path.length; k++) {
      while (k + 1 < path.length && seen(k + 1)) k++
      from = this.place(path[k])
      corners.push(from)
    }
    return corners
  }

  /** The nearest row or column. */
  private line(metres: number): number {
    return Math.round(metres / this.c)
  }

  private place(index: number): PositionXZ {
    return { x: (index % this.nx) * this.c, z: Math.floor(index / this.nx) * this.c }
  }
}
