// The ground as the rain finds it: a fine grid over the soft soil and the roads of a map, and at each of its
// vertices how readily water stands there.

import { clamp, lerp, saturate, smoothstep } from '../../shared/maths'
import { inBounds, pointsBounds, polylineDistance } from '../../world/geo'
import type { Bounds, MapWorld, Point2, Terrain } from '../../world/types'
import type { Noise } from './noise'
import { waterLevelAt } from './rain'

const SOIL_WETNESS = new Map([
  ['terre', 1],
  ['boue', 1.35],
])
/** A road's crown above the terrain. */
const ROAD_LIFT = new Map([
  ['route', 0.08],
  ['chemin', 0.07],
  ['sentier', 0.06],
])
const SPACING = 0.25
/** Of the grid, around the wet cells. */
const MARGIN = 1.5
/** A hollow is ground that lies below the mean of so many metres around. */
const SURROUNDINGS = 5
const RIM_BIN = 4

/** Vertex (i, j) has the index j·nx + i and lies at (x0 + i·cs, z0 + j·cs). */
export interface Grid {
  x0: number
  z0: number
  cs: number
  nx: number
  nz: number
}

export interface SoftGround extends Grid {
  /** Height of what one walks on. */
  surface: Float32Array
  soil: Float32Array
  /** 0 where no puddle may be, 1 where any may. */
  strength: Float32Array
  hollow: Float32Array
  /** 1 at the shore of open water, into which a puddle would drain. */
  shore: Uint8Array
}

interface Road {
  pts: Point2[]
  half: number
  lift: number
  box: Bounds
}

type Circle = [x: number, z: number, radius: number]

const _road = { lift: 0, crown: 0 }

/** Null when nothing on the map holds water. */
export function surveyGround(world: MapWorld, terrain: Terrain, variation: Noise): SoftGround | null {
  const { step, cols, rows } = terrain
  const roads = roadsOf(world)
  const soils = cellSoils(world, terrain, roads)
  const grid = gridOver(soils, terrain)
  if (!grid) return null
  const smoothed = smoothedHeights(terrain)
  const rims = binRims(world)
  const n = grid.nx * grid.nz
  const [surface, soil, strength, hollow] = [0, 1, 2, 3].map(() => new Float32Array(n))
  const shore = new Uint8Array(n)
  for (let v = 0; v < n; v++) {
    const x = vertexX(grid, v)
    const z = vertexZ(grid, v)
    const height = (surface[v] = world.heightAt(x, z))
    soil[v] = bilinear(soils, cols - 1, rows - 1, x / step - 0.5, z / step - 0.5)
    if (soil[v] <= 0.02) continue
    const { lift, crown } = roadAt(roads, x, z)
    // Tracks that are only painted on the ground have no crown: their water would hover.
    if (lift > 0) surface[v] += Math.min(lift, world.walkAt(x, z) - height)
    let holds = smoothstep(0.35, 0.75, Math.min(1, soil[v]) + (variation(x / 1.7, z / 1.7) - 0.5) * 0.45)
    if (lift > 0) holds = Math.min(holds, crown)
    if (holds > 0 && !onRim(world, rims, x, z, height)) strength[v] = holds * flatness(world, x, z)
    shore[v] = surface[v] < waterLevelAt(world, x, z) + 0.03 ? 1 : 0
    hollow[v] = saturate((bilinear(smoothed, cols, rows, x / step, z / step) - height) / 0.25)
  }
  return { ...grid, surface, soil, strength, hollow, shore }
}

export const vertexX = ({ x0, cs, nx }: Grid, v: number) => x0 + (v % nx) * cs
export const vertexZ = ({ z0, cs, nx }: Grid, v: number) => z0 + Math.floor(v / nx) * cs

/** In a table of w × h values, clamped at its edges. */
export function bilinear(values: ArrayLike<number>, w: number, h: number, u: number, v: number): number {
  const x = clamp(u, 0, w - 1)
  const y = clamp(v, 0, h - 1)
  const i = Math.floor(x)
  const right = Math.min(i + 1, w - 1)
  const above = Math.floor(y) * w
  const below = Math.min(Math.floor(y) + 1, h - 1) * w
  return lerp(
    lerp(values[above + i], values[above + right], x - i),
    lerp(values[below + i], values[below + right], x - i),
    y - Math.floor(y),
  )
}

/** One number for each square of `side` metres. */
export function binOf(x: number, z: number, side: number): number {
  return Math.floor(x / side) * 65536 + Math.floor(z / side)
}

function roadsOf({ map }: MapWorld): Road[] {
  return map.items.flatMap(({ type, kind = 'chemin', pts = [], width = 3 }) => {
    const lift = ROAD_LIFT.get(kind)
    if (type !== 'path' || lift === undefined || pts.length < 2) return []
    const [x0, z0, x1, z1] = pointsBounds(pts)
    return { pts, lift, half: width / 2, box: [x0 - width, z0 - width, x1 + width, z1 + width] }
  })
}

/** `crown` is 0 along a road's edges, which shed their water. Good until the next call. */
function roadAt(roads: Road[], x: number, z: number): typeof _road {
  _road.lift = _road.crown = 0
  for (const { pts, half, lift, box } of roads) {
    const away = inBounds(box, x, z) ? polylineDistance(pts, x, z) : half
    if (away >= half) continue
    _road.lift = Math.max(_road.lift, lift)
    _road.crown = Math.max(_road.crown, saturate((half - 0.3 - away) / 0.5))
  }
  return _road
}

function cellSoils({ map }: MapWorld, { step, cols, rows, ground }: Terrain, roads: Road[]): Float32Array {
  return Float32Array.from({ length: (cols - 1) * (rows - 1) }, (_, cell) => {
    const soil = SOIL_WETNESS.get(map.grounds?.[ground[cell]] ?? '') ?? 0
    const x = ((cell % (cols - 1)) + 0.5) * step
    const z = (Math.floor(cell / (cols - 1)) + 0.5) * step
    return soil < 1 && roadAt(roads, x, z).crown > 0 ? 1 : soil
  })
}

function gridOver(soils: Float32Array, { step, cols, rows }: Terrain): Grid | null {
  const wet: Point2[] = []
  soils.forEach((soil, cell) => {
    if (soil > 0) wet.push([cell % (cols - 1), Math.floor(cell / (cols - 1))])
  })
  if (!wet.length) return null
  const [c0, r0, c1, r1] = pointsBounds(wet)
  const cs = step / Math.max(1, Math.round(step / SPACING))
  const span = (first: number, last: number, vertices: number) => {
    const from = Math.max(0, Math.floor(first - MARGIN / step)) * step
    const to = Math.min(vertices - 1, Math.ceil(last + 1 + MARGIN / step)) * step
    return [from, Math.round((to - from) / cs) + 1]
  }
  const [x0, nx] = span(c0, c1, cols)
  const [z0, nz] = span(r0, r1, rows)
  return { x0, z0, cs, nx, nz }
}

function smoothedHeights({ step, cols, rows, height }: Terrain): Float32Array {
  const reach = Math.max(1, Math.round(SURROUNDINGS / step))
  const blur = (values: ArrayLike<number>, di: number, dj: number) =>
    Float32Array.from({ length: cols * rows }, (_, v) => {
      const [i, j] = [v % cols, Math.floor(v / cols)]
      let sum = 0
      for (let k = -reach; k <= reach; k++) {
        sum += values[clamp(j + k * dj, 0, rows - 1) * cols + clamp(i + k * di, 0, cols - 1)]
      }
      return sum / (2 * reach + 1)
    })
  return blur(blur(height, 1, 0), 0, 1)
}

/** The earth that is heaped around trunks and rocks. */
function binRims({ _rims = [] }: MapWorld): Map<number, Circle[]> {
  const bins = new Map<number, Circle[]>()
  for (const [x, z, radius] of _rims) {
    const reach = radius + 2.5
    for (let j = Math.floor((z - reach) / RIM_BIN); j * RIM_BIN <= z + reach; j++) {
      for (let i = Math.floor((x - reach) / RIM_BIN); i * RIM_BIN <= x + reach; i++) {
        const bin = binOf(i, j, 1)
        bins.set(bin, [...(bins.get(bin) ?? []), [x, z, 0.95 * radius]])
      }
    }
  }
  return bins
}

function onRim(world: MapWorld, rims: Map<number, Circle[]>, x: number, z: number, height: number): boolean {
  const near = rims.get(binOf(x, z, RIM_BIN))
  if (!near) return false
  return world.walkAt(x, z) - height > 0.01 || near.some(([cx, cz, r]) => Math.hypot(x - cx, z - cz) < r)
}

function flatness(world: MapWorld, x: number, z: number): number {
  const alongX = world.heightAt(x + 0.3, z) - world.heightAt(x - 0.3, z)
  const alongZ = world.heightAt(x, z + 0.3) - world.heightAt(x, z - 0.3)
  return saturate((0.42 - Math.hypot(alongX, alongZ) / 0.6) / 0.14)
}
