// Straw and dry grass: cut-out cards stuck into a surface.

import { type BufferGeometry, Triangle, Vector3 } from 'three'
import { type Generator, uniform } from '../../../shared/random'
import type { Point } from '../../../shared/shapes'
import { UP } from '../../../shared/space'
import type { Collector } from './collecteur'
import { facesGeometry, flatPlane, jitter, type Spot, times, unindexed, vec, X_AXIS } from './formes'
import { strawCardMaterial } from './matieres'

export interface TuftOptions {
  /** The way they lie; any way when not given. */
  along?: Spot | null
  len?: Point
  wid?: Point
  /** Radians by which they stand off the surface. */
  lift?: Point
  skipDown?: boolean
  /** Which triangles may carry one. */
  cuts?: ((firstVertex: Vector3, normal: Vector3) => boolean) | null
}

export const STRAW_SHADE = { two: true, dark: 0.75 }

export function scatterTufts(
  geometry: BufferGeometry,
  count: number,
  R: Generator,
  options: TuftOptions = {},
): BufferGeometry {
  const { along = null, len = [0.07, 0.15], wid = [0.03, 0.05], lift = [0.2, 1.1] } = options
  const faces = bearingFaces(geometry, options)
  return facesGeometry(face => {
    for (let k = 0; k < count && faces.length; k++) {
      const target = R() * faces.at(-1)!.total
      const { triangle, normal } = faces.find(({ total }) => total >= target) ?? faces.at(-1)!
      const root = pointInside(triangle, R)
      const direction = alongSurface(vec(along ?? times(3, () => R() - 0.5)), normal).applyAxisAngle(
        normal,
        jitter(R, 1.2),
      )
      const angle = uniform(R, ...lift)
      const up = vec(normal)
        .cross(direction)
        .multiplyScalar(Math.cos(angle))
        .addScaledVector(normal, Math.sin(angle))
      const [length, width, mirrored] = [uniform(R, ...len), uniform(R, ...wid), R() < 0.5]
      const centre = root.addScaledVector(normal, 0.004).addScaledVector(up, width / 4)
      // biome-ignore format: a quad
      const corners = [[0, 0], [1, 0], [1, 1], [0, 1]]
      face(
        corners.map(([u, v]) =>
          vec(centre)
            .addScaledVector(direction, (u - 0.5) * length)
            .addScaledVector(up, (v - 0.5) * width),
        ),
        corners.map(([u, v]) => [mirrored ? 1 - u : u, v]),
      )
    }
  })
}

/** Straw that lies round a footprint. */
export function strawSkirt(
  parts: Collector,
  x: number,
  z: number,
  w: number,
  d: number,
  ry: number,
  count: number,
  R: Generator,
  margin = 0.14,
): void {
  const ground = flatPlane(w + 2 * margin, d + 2 * margin, 8, 6).translate(0, 0.006, 0)
  const cuts = (p: Vector3) => Math.abs(p.x) > w / 2 - 0.03 || Math.abs(p.z) > d / 2 - 0.03
  const straw = scatterTufts(ground, count, R, {
    len: [0.06, 0.13],
    lift: [0.04, 0.45],
    skipDown: false,
    cuts,
  })
  parts.add(straw.rotateY(ry).translate(x, 0, z), strawCardMaterial(), STRAW_SHADE)
}

/** Each with the running total of their areas. */
function bearingFaces(geometry: BufferGeometry, { skipDown = true, cuts }: TuftOptions) {
  const { position } = unindexed(geometry).attributes
  let total = 0
  return times(position.count / 3, k =>
    new Triangle().setFromAttributeAndIndices(position, 3 * k, 3 * k + 1, 3 * k + 2),
  ).flatMap(triangle => {
    const [area, normal] = [triangle.getArea(), triangle.getNormal(new Vector3())]
    if (area < 1e-6 || (skipDown && normal.y < -0.5) || (cuts && !cuts(triangle.a, normal))) return []
    total += area
    return { triangle, normal, total }
  })
}

function pointInside({ a, b, c }: Triangle, R: Generator): Vector3 {
  let [s, t] = [R(), R()]
  if (s + t > 1) [s, t] = [1 - s, 1 - t]
  return vec(a)
    .multiplyScalar(1 - s - t)
    .addScaledVector(b, s)
    .addScaledVector(c, t)
}

function alongSurface(direction: Vector3, normal: Vector3): Vector3 {
  if (direction.projectOnPlane(normal).lengthSq() < 1e-6)
    direction.crossVectors(normal, vec(Math.abs(normal.y) > 0.9 ? X_AXIS : UP))
  return direction.normalize()
}
