// Plain solids put in their place by one call, and sheets of quads. Each is centred on `at`.

import {
  BoxGeometry,
  BufferGeometry,
  CircleGeometry,
  CylinderGeometry,
  Float32BufferAttribute,
  PlaneGeometry,
  Quaternion,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three'
import { UP } from '../../shared/space'
import type { Place } from './assemblage'

export const QUARTER = Math.PI / 2
export const SIDES = [-1, 1] as const
export const ORIGIN: Place = [0, 0, 0]
export const RIGHT: Place = [1, 0, 0]
export const LEFT: Place = [-1, 0, 0]
export const DOWN: Place = [0, -1, 0]
/** A piece of furniture shows its front to the room, and has the wall behind it. */
export const FRONT: Place = [0, 0, -1]
export const BACK: Place = [0, 0, 1]

export function vec([x, y, z]: Place): Vector3 {
  return new Vector3(x, y, z)
}

/** The place that lies `distance` times `direction` from another. */
export function toward(from: Place, direction: Place, distance: number): Vector3 {
  return vec(from).addScaledVector(vec(direction), distance)
}

export function times<T>(count: number, of: (i: number) => T): T[] {
  return Array.from({ length: count }, (_, i) => of(i))
}

export function moveTo<G extends BufferGeometry>(geo: G, [x, y, z]: Place): G {
  return geo.translate(x, y, z)
}

/** Turns its +y onto `direction` by the shortest way, then moves it. */
export function orientAlong<G extends BufferGeometry>(geo: G, at: Place, direction: Place): G {
  return moveTo(geo.applyQuaternion(new Quaternion().setFromUnitVectors(UP, vec(direction).normalize())), at)
}

/** Turns its +z onto `direction` and keeps its picture upright; lying, the picture's top points to −z. */
export function facing<G extends BufferGeometry>(geo: G, at: Place, direction: Place): G {
  const [x, y, z] = direction
  return moveTo(geo.rotateX(-Math.atan2(y, Math.hypot(x, z))).rotateY(Math.atan2(x, z)), at)
}

export function block(w: number, h: number, d: number, at: Place = ORIGIN): BufferGeometry {
  return moveTo(new BoxGeometry(w, h, d), at)
}

export function ball(
  r: number,
  at: Place,
  around = 8,
  up = 6,
  [sx, sy, sz]: Place = [1, 1, 1],
): BufferGeometry {
  return moveTo(new SphereGeometry(r, around, up).scale(sx, sy, sz), at)
}

/** The upper half of a ball, on the origin. */
export function dome(r: number, around: number, up: number): BufferGeometry {
  return new SphereGeometry(r, around, up, 0, 2 * Math.PI, 0, QUARTER)
}

/** `rHead` is its radius at the end that `axis` points to. */
export function drum(
  r: number,
  length: number,
  sides: number,
  at: Place,
  axis: Place = UP,
  rHead = r,
): BufferGeometry {
  return orientAlong(new CylinderGeometry(rHead, r, length, sides), at, axis)
}

export function hoop(
  r: number,
  tube: number,
  tubeSides: number,
  segments: number,
  at: Place,
  axis: Place = UP,
): BufferGeometry {
  return facing(new TorusGeometry(r, tube, tubeSides, segments), at, axis)
}

export function disc(r: number, sides: number, at: Place, normal: Place = FRONT): BufferGeometry {
  return facing(new CircleGeometry(r, sides), at, normal)
}

export function pane(w: number, h: number, at: Place, normal: Place = FRONT): BufferGeometry {
  return facing(new PlaneGeometry(w, h), at, normal)
}

/** Without indices, the corners of separate triangles. */
export function indexedGeometry(
  positions: number[],
  indices: number[] | null,
  { uv, col }: { uv?: number[]; col?: number[] } = {},
): BufferGeometry {
  const geo = new BufferGeometry().setAttribute('position', new Float32BufferAttribute(positions, 3))
  if (uv) geo.setAttribute('uv', new Float32BufferAttribute(uv, 2))
  if (col) geo.setAttribute('color', new Float32BufferAttribute(col, (3 * col.length) / positions.length))
  return geo.setIndex(indices)
}

/**
 * Triangles over `rows` rows of `columns` vertices. They face along a row crossed with the way to the next row,
 * or against it with `flip`; `wrap` closes each row into a ring.
 */
export function gridIndices(rows: number, columns: number, { flip = false, wrap = false } = {}): number[] {
  const indices: number[] = []
  for (let i = 0; i + 1 < rows; i++) {
    for (let j = 0; j < (wrap ? columns : columns - 1); j++) {
      const [a, b] = [i * columns + j, i * columns + ((j + 1) % columns)]
      const [c, d] = [a + columns, b + columns]
      if (flip) indices.push(a, d, b, a, c, d)
      else indices.push(a, b, d, a, d, c)
    }
  }
  return indices
}
