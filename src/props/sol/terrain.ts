// What the passes over the ground read of a map: its cells, its footpaths, its meteorites.
import { clamp } from '../../shared/maths'
import { pointsBounds, polylineDistance } from '../../world/geo'
import type { Bounds, MapDocument, Point2, Terrain } from '../../world/types'

/** Metres of ground for one repeat of its texture. */
export const GROUND_REPEAT = 2.6
export const EARTH_KINDS: ReadonlySet<string> = new Set(['terre', 'boue'])
/** Of a meteorite of scale 1. */
export const METEORITE_RADIUS = 2.9

export interface Footpath {
  pts: Point2[]
  half: number
  bounds: Bounds
}

export interface Impact {
  x: number
  z: number
  scale: number
  radius: number
}

export function groundKind({ grounds }: MapDocument, index: number): string {
  return grounds?.[index] ?? 'herbe'
}

/** The place in `ground` of a cell, or of the nearest one that exists. */
export function cellIndex({ cols, rows }: Terrain, column: number, row: number): number {
  return clamp(row, 0, rows - 2) * (cols - 1) + clamp(column, 0, cols - 2)
}

export function cellUnder(terrain: Terrain, x: number, z: number): number {
  return cellIndex(terrain, Math.floor(x / terrain.step), Math.floor(z / terrain.step))
}

/** Roads, streams and rails are drawn over the ground; these are worn into it. */
export function groundPaths({ items }: MapDocument): Footpath[] {
  return items
    .filter(
      o =>
        o.type === 'path' && ['chemin', 'sentier'].includes(o.kind || 'chemin') && (o.pts?.length ?? 0) >= 2,
    )
    .map(o => ({ pts: o.pts!, half: (o.width || 3) / 2, bounds: pointsBounds(o.pts!) }))
}

export const pathDistance = polylineDistance

export function meteorites({ items }: MapDocument): Impact[] {
  return items
    .filter(o => o.type === 'prop' && o.kind === 'météorite')
    .map(({ x, y, scale }) => ({ x, z: y, scale: scale || 1, radius: METEORITE_RADIUS * (scale || 1) }))
}

/** Two triangles for each quad of a grid that is listed row by row. */
export function gridIndex(rows: number, columns: number, first = 0): number[] {
  const index: number[] = []
  for (let j = 0; j + 1 < rows; j++) {
    for (let i = 0; i + 1 < columns; i++) {
      const a = first + j * columns + i
      index.push(a, a + 1, a + columns, a + 1, a + columns + 1, a + columns)
    }
  }
  return index
}
