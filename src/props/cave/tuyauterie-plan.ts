// What the pipe fitter knows of a boiler room, and the joints that he uses everywhere. He comes before its walls
// and furniture are built, so he reads them from the map.

import { type BufferGeometry, type Material, ShapeUtils, Vector2, Vector3 } from 'three'
import { distanceToSegment, pointInPolygon } from '../../shared/maths'
import { hashStr } from '../../shared/random'
import type { InteriorFloor, MapItem, Point2 } from '../../world/types'
import type { Place } from '../meubles/kit'
import { drum, orientAlong, toward } from '../meubles/solides'
import { CellarBuilder } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'
import { boltCircle } from './robinets'

/** A side of the room, at height 0. `inset` is half its wall's thickness. */
export interface Edge {
  start: Vector3
  length: number
  along: Vector3
  inward: Vector3
  inset: number
}

export const BRACKET = { dark: 0.5 }
export const BRIGHT = { dark: 0.7 }

/** Metres over the floor that pipes leave free. */
export const DOORWAYS = 2.15

export class BoilerRoom {
  readonly b: CellarBuilder
  readonly floor: number
  readonly ceiling: number
  readonly items: MapItem[]
  readonly edges: Edge[]

  constructor(
    readonly outline: Point2[],
    all: MapItem[],
    room: MapItem,
    storey: Pick<InteriorFloor, 'id' | 'elevation' | 'height'>,
  ) {
    const top = storey.elevation + (room.height || storey.height)
    this.floor = storey.elevation
    this.ceiling = top - 0.17
    this.b = new CellarBuilder(hashStr(room.id) + 77, { y0: this.floor, y1: top, dark: 0.6 })
    this.items = all.filter(item => (item.floor ?? 'f0') === (room.floor ?? storey.id))
    this.edges = outline.map(([x, z], k) => {
      const [nextX, nextZ] = outline[(k + 1) % outline.length]
      const along = new Vector3(nextX - x, 0, nextZ - z)
      const length = along.length()
      along.normalize()
      const inset = this.halfWallAt((x + nextX) / 2, (z + nextZ) / 2)
      return { start: new Vector3(x, 0, z), length, along, inward: new Vector3(-along.z, 0, along.x), inset }
    })
  }

  /** The room's corners, `offset` from the walls' faces. */
  insetCorners(offset: number, y = 0): Vector3[] {
    const moved = ({ start, inward, inset }: Edge) => toward(start, inward, inset + offset).setY(y)
    return this.edges.map((edge, k) => {
      const before = this.edges.at(k - 1)!
      const closing = edge.along.dot(before.inward)
      if (Math.abs(closing) < 1e-6) return moved(edge)
      return toward(moved(edge), edge.along, moved(before).sub(moved(edge)).dot(before.inward) / closing)
    })
  }

  contains({ x, z }: Vector3): boolean {
    return pointInPolygon(this.outline, x, z)
  }

  /** Clear of doors, furniture and what can be picked up. */
  isFree({ x, z }: Vector3): boolean {
    return !this.items.some(item => {
      const distance = Math.hypot(x - item.x!, z - item.y!)
      if (item.type === 'door') return distance <= (item.width ?? 0.9) / 2 + 0.6
      return (item.type === 'furniture' || item.type === 'item') && distance <= 1
    })
  }

  pipe(from: Place, to: Place, r: number, material: Material): void {
    this.b.beam(from, to, r, material, { seg: 8 })
  }

  pipeFlange(at: Place, along: Place, r: number): void {
    const parts: BufferGeometry[] = [drum(1.85 * r, 0.03, 10, [0, 0, 0]), ...boltCircle(1.5 * r, 0.009, 0.06)]
    for (const part of parts) this.b.add(orientAlong(part, at, along), M.iron())
  }

  /** The iron bands that hold lagging, from `first` metres along a pipe. */
  bands(from: Place, along: Place, first: number, length: number, r: number): void {
    for (let d = first; d < length - 0.3; d += 0.9)
      this.b.add(drum(1.06 * r, 0.03, 8, toward(from, along, d), along), M.iron(), BRIGHT)
  }

  private halfWallAt(x: number, z: number): number {
    let nearest = { distance: 0.25, half: 0.15 }
    for (const { type, pts = [], thickness = 0.15 } of this.items) {
      if (type !== 'wall') continue
      for (let i = 1; i < pts.length; i++) {
        const distance = distanceToSegment(x, z, ...pts[i - 1], ...pts[i])
        if (distance < nearest.distance) nearest = { distance, half: thickness / 2 }
      }
    }
    return nearest.half
  }
}

/** Without repeated points, and however it was drawn, from the same corner in the same direction. */
export function cleanOutline(pts: readonly Point2[]): Point2[] {
  const outline = pts.filter(([x, z], k) => x !== pts.at(k - 1)![0] || z !== pts.at(k - 1)![1])
  if (ShapeUtils.isClockWise(outline.map(p => new Vector2(...p)))) outline.reverse()
  const first = outline.indexOf([...outline].sort((a, b) => a[1] - b[1] || a[0] - b[0])[0])
  return [...outline.slice(first), ...outline.slice(0, first)]
}
