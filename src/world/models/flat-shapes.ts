// Flat pieces cut from map outlines: floors with their stairwells, the ground round a house, zones.
import { type BufferGeometry, ExtrudeGeometry, Path, Shape, ShapeGeometry, Vector2 } from 'three'
import { centroid } from '../geo'
import type { Point2 } from '../types'

/** Thickness of a house's floors. */
export const FLOOR_SLAB = 0.16
/** A hole ends this far inside the outline: where the two touch, the cut would go wrong. */
const RIM = 0.002

/** Its top lies at height 0, `thickness` of it below. Holes are convex; what sticks out of the outline is cut off. */
export function flatSlab(
  outline: readonly Point2[],
  holes: readonly (readonly Point2[])[],
  thickness: number,
): BufferGeometry {
  const shape = flatShape(outline)
  for (const hole of holes) {
    const inside = shrink(clip(outline, hole))
    if (inside.length >= 3) shape.holes.push(new Path(flatShape(inside).getPoints()))
  }
  return new ExtrudeGeometry(shape, { depth: thickness, bevelEnabled: false })
    .rotateX(-Math.PI / 2)
    .translate(0, -thickness, 0)
}

/** One sheet that faces up. */
export function flatSheet(outline: readonly Point2[]): BufferGeometry {
  return new ShapeGeometry(flatShape(outline)).rotateX(-Math.PI / 2)
}

/** Drawn upside down, so that it lies right once it is laid flat. */
function flatShape(points: readonly Point2[]): Shape {
  return new Shape(points.map(([x, y]) => new Vector2(x, -y)))
}

/** The part of a polygon that lies in a convex one. */
function clip(polygon: readonly Point2[], window: readonly Point2[]): Point2[] {
  const [cx, cy] = centroid(window)
  let rest = [...polygon]
  window.forEach(([ax, ay], i) => {
    const [bx, by] = window[(i + 1) % window.length]
    const sideOf = ([x, y]: Point2) => (bx - ax) * (y - ay) - (by - ay) * (x - ax)
    const inner = Math.sign(sideOf([cx, cy]))
    const kept: Point2[] = []
    rest.forEach((p, k) => {
      const q = rest[(k + 1) % rest.length]
      const sp = inner * sideOf(p)
      const sq = inner * sideOf(q)
      if (sp >= 0) kept.push(p)
      if (sp * sq < 0) {
        const t = sp / (sp - sq)
        kept.push([p[0] + t * (q[0] - p[0]), p[1] + t * (q[1] - p[1])])
      }
    })
    rest = kept
  })
  return rest
}

function shrink(points: readonly Point2[]): Point2[] {
  if (points.length < 3) return []
  const [cx, cy] = centroid(points)
  return points.map(([x, y]) => {
    const length = Math.hypot(x - cx, y - cy) || 1
    const k = 1 - RIM / length
    return [cx + k * (x - cx), cy + k * (y - cy)]
  })
}
