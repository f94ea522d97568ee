// The shapes that a room is lined with: boards and panels along a wall, and flat sheets with holes.

import { difference } from 'polyclip-ts'
import {
  BoxGeometry,
  BufferGeometry,
  Float32BufferAttribute,
  Path,
  Shape,
  ShapeGeometry,
  Vector2,
  Vector3,
} from 'three'
import type { Point2 } from '../../world/types'
import type { WallFrame } from './types'

/** `u` along the wall, `v` into the room, `y` a world height. */
export function wallPoint({ corner, d, n }: WallFrame, u: number, v: number, y: number): Vector3 {
  return new Vector3(corner[0] + u * d[0] + v * n[0], y, corner[1] + u * d[1] + v * n[1])
}

/** Its back lies `off` in front of the wall. */
export function wallBox(
  frame: WallFrame,
  u0: number,
  u1: number,
  y0: number,
  y1: number,
  off: number,
  depth: number,
): BufferGeometry {
  const { x, y, z } = wallPoint(frame, (u0 + u1) / 2, off + depth / 2, (y0 + y1) / 2)
  return new BoxGeometry(Math.max(0.01, u1 - u0), Math.max(0.01, y1 - y0), depth)
    .rotateY(Math.atan2(-frame.d[1], frame.d[0]))
    .translate(x, y, z)
}

/** Faces the room. Its texture runs in metres along the wall, and once up the world heights of `band`. */
export function wallPanel(
  frame: WallFrame,
  u0: number,
  u1: number,
  y0: number,
  y1: number,
  off: number,
  band: readonly [number, number],
): BufferGeometry {
  const { d, n } = frame
  // biome-ignore format: four corners
  const quad = [[u0, y0], [u1, y0], [u1, y1], [u0, y1]]
  const facesRoom = d[0] * n[1] - d[1] * n[0] > 0
  const corners = (facesRoom ? [0, 1, 2, 0, 2, 3] : [0, 2, 1, 0, 3, 2]).map(i => quad[i])
  const uv = corners.flatMap(([u, y]) => [u, (y - band[0]) / (band[1] - band[0])])
  return new BufferGeometry()
    .setFromPoints(corners.map(([u, y]) => wallPoint(frame, u, off, y)))
    .setAttribute('uv', new Float32BufferAttribute(uv, 2))
}

/** A floor (`up`) or a ceiling at height y; one tile of its texture covers `tile` metres. */
export function flatWithHoles(
  outline: Point2[],
  holes: Point2[][],
  y: number,
  faces: 'up' | 'down',
  tile: number,
): BufferGeometry {
  const side = faces === 'up' ? -1 : 1
  const ring = (points: Point2[]) => points.map(([x, z]) => new Vector2(x, side * z))
  // a hole that crosses the outline, or another hole, can't be triangulated as it is
  const islands = holes.length ? difference([outline], ...holes.map(hole => [hole])) : [[outline]]
  const shapes = islands.map(([outer, ...inner]) => {
    const shape = new Shape(ring(outer))
    shape.holes.push(...inner.map(hole => new Path(ring(hole))))
    return shape
  })
  const sheet = new ShapeGeometry(shapes)
  const { uv } = sheet.attributes
  for (let i = 0; i < uv.count; i++) uv.setXY(i, uv.getX(i) / tile, uv.getY(i) / tile)
  return sheet.rotateX((side * Math.PI) / 2).translate(0, y, 0)
}

export function circlePoints(x: number, y: number, radius: number, sides: number): Point2[] {
  return Array.from({ length: sides }, (_, k) => {
    const angle = (2 * Math.PI * k) / sides
    return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
  })
}
