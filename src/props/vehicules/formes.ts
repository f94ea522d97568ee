// The solids that vehicles and the camp's equipment are made of. Each is centred on the origin unless it is
// given points; models face −z.

import {
  BoxGeometry,
  BufferAttribute,
  type BufferGeometry,
  CircleGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  PlaneGeometry,
  Shape,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three'
import { ConvexGeometry } from 'three/addons/geometries/ConvexGeometry.js'
import { lerp, TAU } from '../../shared/maths'
import type { Point, Profile } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { triangleSoup, turnTowards } from '../vegetation/formes'

export type Place = Readonly<Triple> | Vector3
export type Axis = 'x' | 'y' | 'z'
export type Facing = '+x' | '-x' | '+y' | '+z' | '-z'
/** One radius, or that of the end towards +axis and that of the other end. */
export type Radius = number | readonly [number, number]

export const QUARTER = Math.PI / 2
/** Left, then right. */
export const SIDES = [-1, 1] as const

export const vector = (place: Place) => new Vector3(...place)
export const outwards = (side: number): Facing => (side < 0 ? '-x' : '+x')
export const range = (count: number) => Array.from({ length: count }, (_, i) => i)
export const unindexed = (geometry: BufferGeometry) => (geometry.index ? geometry.toNonIndexed() : geometry)
export const shapeOf = (points: Profile) => new Shape(points.map(([x, y]) => new Vector2(x, y)))

export function withUv(geometry: BufferGeometry): BufferGeometry {
  const { uv, position } = geometry.attributes
  return uv
    ? geometry
    : geometry.setAttribute('uv', new BufferAttribute(new Float32Array(2 * position.count), 2))
}

export function block(w: number, h: number, d: number): BufferGeometry {
  return new BoxGeometry(w, h, d)
}

/** A box whose edges and corners are cut flat by `inset`. */
export function roundedBoxShape(w: number, h: number, d: number, inset: number): BufferGeometry {
  const [x, y, z] = [w / 2 - inset, h / 2 - inset, d / 2 - inset]
  const points: Vector3[] = []
  for (const sx of SIDES)
    for (const sy of SIDES)
      for (const sz of SIDES)
        points.push(
          new Vector3((sx * w) / 2, sy * y, sz * z),
          new Vector3(sx * x, (sy * h) / 2, sz * z),
          new Vector3(sx * x, sy * y, (sz * d) / 2),
        )
  return new ConvexGeometry(points)
}

/** Turns what stands on y onto that axis. */
export function layAlong(geometry: BufferGeometry, axis: Axis): BufferGeometry {
  if (axis === 'x') return geometry.rotateZ(-QUARTER)
  return axis === 'z' ? geometry.rotateX(QUARTER) : geometry
}

export function cylinder(radius: Radius, length: number, sides: number, axis: Axis = 'y'): BufferGeometry {
  const [top, bottom] = typeof radius === 'number' ? [radius, radius] : radius
  return layAlong(new CylinderGeometry(top, bottom, length, sides), axis)
}

/** A cylinder with open ends. */
export function sleeve(radius: number, length: number, sides: number, axis: Axis): BufferGeometry {
  return layAlong(new CylinderGeometry(radius, radius, length, sides, 1, true), axis)
}

/** The upper half of a cylinder that lies along x. */
export function vault(radius: number, length: number, sides: number, open: boolean): BufferGeometry {
  return new CylinderGeometry(radius, radius, length, sides, 1, open, 0, Math.PI).rotateZ(QUARTER)
}

/** The upper half of a sphere. */
export function dome(radius: number, around: number, up: number): BufferGeometry {
  return new SphereGeometry(radius, around, up, 0, TAU, 0, QUARTER)
}

/** Stands in the plane of x and y. */
export function ring(radius: number, tube: number, sides = 4, segments = 10, arc = TAU): BufferGeometry {
  return new TorusGeometry(radius, tube, sides, segments, arc)
}

export function flatRing(radius: number, tube: number, sides = 4, segments = 10): BufferGeometry {
  return ring(radius, tube, sides, segments).rotateX(QUARTER)
}

/** Turns what looks along +z to look that way. */
export function face(geometry: BufferGeometry, facing: Facing): BufferGeometry {
  if (facing === '+y') return geometry.rotateX(-QUARTER)
  return geometry.rotateY({ '+z': 0, '-z': Math.PI, '+x': QUARTER, '-x': -QUARTER }[facing])
}

export function plane(w: number, h: number, facing: Facing = '+z'): BufferGeometry {
  return face(new PlaneGeometry(w, h), facing)
}

export function disc(radius: number, sides: number, facing: Facing): BufferGeometry {
  return face(new CircleGeometry(radius, sides), facing)
}

export function strutBetween(a: Place, b: Place, radius: number, sides = 5): BufferGeometry {
  const from = vector(a)
  const along = vector(b).sub(from)
  const strut = cylinder(radius, along.length(), sides).applyQuaternion(turnTowards(along))
  const { x, y, z } = from.addScaledVector(along, 0.5)
  return strut.translate(x, y, z)
}

/** Three points for each triangle. */
export function triangles(points: readonly Place[]): BufferGeometry {
  const geometry = withUv(triangleSoup(points.flatMap(point => [...point])))
  geometry.computeVertexNormals()
  return geometry
}

/** A flat polygon. Its front is where the points run counter-clockwise, or else the side towards `out`. */
export function fanGeometry(points: readonly Place[], out?: Place): BufferGeometry {
  const [a, b, c] = points.map(vector)
  const backwards = out && b.sub(a).cross(c.sub(a)).dot(vector(out)) < 0
  const fan = backwards ? points.toReversed() : points
  return triangles(range(fan.length - 2).flatMap(k => [fan[0], fan[k + 1], fan[k + 2]]))
}

/** Points [z, y] of a vehicle's side, from behind the centre over the top unless angles are given. */
export function archPoints(z: number, y: number, radius: number, steps = 8, from = 0, to = Math.PI): Point[] {
  return range(steps + 1).map(k => {
    const angle = lerp(from, to, k / steps)
    return [z + radius * Math.cos(angle), y + radius * Math.sin(angle)]
  })
}

/** An outline of [z, y], drawn out across x. The end faces keep it; the walls lie `bevel` outside it. */
export function sideProfileExtrusion(points: Profile, width: number, bevel = 0.04): BufferGeometry {
  const depth = Math.max(0.01, width - 2 * bevel)
  const body = new ExtrudeGeometry(shapeOf(points), {
    depth,
    curveSegments: 6,
    bevelEnabled: bevel > 0,
    bevelThickness: bevel,
    bevelSize: bevel,
    bevelSegments: 1,
  })
  return body.translate(0, 0, -depth / 2).rotateY(-QUARTER)
}

/** The band over a wheel whose axle lies at (y, z), from x0 to x1. */
export function wheelArchGeometry(
  y: number,
  z: number,
  x0: number,
  x1: number,
  inner: number,
  outer: number,
  from = 0.25,
  to = Math.PI - 0.25,
  steps = 8,
): BufferGeometry {
  const band = [...archPoints(z, y, outer, steps, from, to), ...archPoints(z, y, inner, steps, to, from)]
  return sideProfileExtrusion(band, x1 - x0, 0).translate((x0 + x1) / 2, 0, 0)
}
