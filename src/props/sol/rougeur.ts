// How far a meteorite has stained the ground red: strongest at the rock, then along all the bare earth that
// touches it. Trees, clods and grass are tinted by it.
import type { MapDocument, MapWorld, Terrain, Tint } from '../../world/types'
import { cellUnder, EARTH_KINDS, groundKind, type Impact, meteorites } from './terrain'

/** Metres over which the stain fades beyond the earth. */
const FADE = 5
// biome-ignore lint/suspicious/noApproximativeNumericConstant: the stain's outline is made with this very figure
const DIAGONAL = 1.414

export function redness(world: MapWorld): (x: number, z: number) => number {
  world._red ??= rednessOf(world.map)
  return world._red
}

/** A brightness, reddened; `gain` is how much the red channel grows. */
export function reddened(value: number, red: number, gain: number): Tint {
  return red < 0.02 ? value : [value * (1 + gain * red), value * (1 - 0.5 * red), value * (1 - 0.55 * red)]
}

function rednessOf(map: MapDocument): (x: number, z: number) => number {
  const impacts = meteorites(map)
  if (!impacts.length) return () => 0
  const terrain = map.terrain!
  const distances = spread(stainedEarth(map, impacts), terrain)
  return (x, z) => {
    const fromEarth = distances[cellUnder(terrain, x, z)]
    let red = 0
    for (const impact of impacts) {
      const radii = Math.hypot(x - impact.x, z - impact.z) / impact.radius
      if (radii < 2.4) red = Math.max(red, (1 - radii / 2.4) ** 0.85)
      if (fromEarth < FADE)
        red = Math.max(red, (1 - fromEarth / FADE) * Math.max(0.35, 1 - (radii - 2) / 5) * 0.8)
    }
    return Math.min(1, red)
  }
}

/** For each cell: 0 on the earth that a meteorite lies in, outside its crater; very far otherwise. */
function stainedEarth(map: MapDocument, impacts: readonly Impact[]): Float64Array {
  const terrain = map.terrain!
  const { step, ground } = terrain
  const [width, depth] = [terrain.cols - 1, terrain.rows - 1]
  const distances = new Float64Array(width * depth).fill(1e9)
  const seen = new Uint8Array(width * depth)
  const open = impacts.map(({ x, z }) => cellUnder(terrain, x, z))
  while (open.length) {
    const cell = open.pop()!
    if (seen[cell] || !EARTH_KINDS.has(groundKind(map, ground[cell]))) continue
    seen[cell] = 1
    const [column, row] = [cell % width, Math.floor(cell / width)]
    const [x, z] = [(column + 0.5) * step, (row + 0.5) * step]
    if (impacts.every(impact => Math.hypot(x - impact.x, z - impact.z) / impact.radius > 2))
      distances[cell] = 0
    if (column > 0) open.push(cell - 1)
    if (column + 1 < width) open.push(cell + 1)
    if (row > 0) open.push(cell - width)
    if (row + 1 < depth) open.push(cell + width)
  }
  return distances
}

/** Metres to the nearest cell that holds 0: one sweep down the grid and one back. */
function spread(distances: Float64Array, { step, cols, rows }: Terrain): Float64Array {
  const [width, depth] = [cols - 1, rows - 1]
  const at = (column: number, row: number) =>
    column < 0 || row < 0 || column >= width || row >= depth ? Infinity : distances[row * width + column]
  for (const way of [1, -1]) {
    for (let k = 0; k < distances.length; k++) {
      const cell = way > 0 ? k : distances.length - 1 - k
      const [column, row] = [cell % width, Math.floor(cell / width)]
      const straight = Math.min(at(column - way, row), at(column, row - way))
      const diagonal = Math.min(at(column - 1, row - way), at(column + 1, row - way))
      distances[cell] = Math.min(distances[cell], straight + step, diagonal + DIAGONAL * step)
    }
  }
  return distances
}
