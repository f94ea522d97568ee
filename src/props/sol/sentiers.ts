// Footpaths are worn into the map's ground grid before anything is built, so that all that reads it sees earth.
import { fbm } from '../../world/textures/tex'
import type { MapDocument } from '../../world/types'
import { groundPaths, pathDistance } from './terrain'

/** Replaces the map's terrain and list of grounds by painted copies. */
export function paintPaths(map: MapDocument): void {
  const paths = groundPaths(map)
  if (!paths.length || !map.terrain) return
  const { step, cols, rows } = map.terrain
  const ground = [...map.terrain.ground]
  // without a list every cell is grass, and must stay so
  const grounds = map.grounds?.length ? [...map.grounds] : ['herbe']
  if (!grounds.includes('terre')) grounds.push('terre')
  const earth = grounds.indexOf('terre')
  const noise = fbm(311, 3, 3)

  for (const { pts, half, bounds } of paths) {
    const first = (edge: number) => Math.max(0, Math.floor((edge - half - 1) / step))
    const last = (edge: number, points: number) => Math.min(points - 2, Math.ceil((edge + half + 1) / step))
    for (let row = first(bounds[1]); row <= last(bounds[3], rows); row++) {
      for (let column = first(bounds[0]); column <= last(bounds[2], cols); column++) {
        const [x, z] = [(column + 0.5) * step, (row + 0.5) * step]
        if (pathDistance(pts, x, z) < half + (noise(x / 7, z / 7) - 0.5) * 1.1)
          ground[row * (cols - 1) + column] = earth
      }
    }
  }
  map.terrain = { ...map.terrain, ground }
  map.grounds = grounds
}
