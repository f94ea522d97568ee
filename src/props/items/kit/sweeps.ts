// Wires, cords and straps: a section swept along a smooth curve through a few points.

import { BufferGeometry, CatmullRomCurve3, Vector3 } from 'three'
import { TAU } from '../../../shared/maths'
import type { Point } from '../../../shared/shapes'
import type { Triple } from '../types'
import { rectPoints } from './outlines'

type Place = Triple | Vector3

/** A band's section, in widths and thicknesses. */
const CORNERS = rectPoints(-0.5, -0.5, 0.5, 0.5)

interface Tube {
  /** Sides, and segments along the curve. */
  n?: number
  k?: number
  ferme?: boolean
  /** The section's size along the way from 0 to 1. */
  effile?: (t: number) => number
  /** Holds the section's second radius in this direction, so that a flat wire doesn't twist. */
  plan?: Place
}

/** Open at its ends. */
export function tubeAlongCurve(
  points: readonly Place[],
  radius: number | Point,
  { n = 4, k = 24, ferme = false, effile, plan }: Tube = {},
): BufferGeometry {
  const [rx, ry] = typeof radius === 'number' ? [radius, radius] : radius
  const path = curveThrough(points, ferme)
  const { tangents, normals, binormals } = path.computeFrenetFrames(k, ferme)
  const vertices: Vector3[] = []
  const index: number[] = []
  for (let s = 0; s <= k; s++) {
    const centre = path.getPointAt(s / k)
    const size = effile?.(s / k) ?? 1
    const second = plan ? across(plan, tangents[s]) : binormals[s]
    const first = plan ? second.clone().cross(tangents[s]) : normals[s]
    for (let j = 0; j <= n; j++) {
      const angle = (TAU * (j % n)) / n
      const vertex = centre.clone().addScaledVector(first, -Math.cos(angle) * rx * size)
      vertices.push(vertex.addScaledVector(second, Math.sin(angle) * ry * size))
      const a = (n + 1) * s + j - 1
      const b = a + n + 1
      if (s < k && j > 0) index.push(a, b, a + 1, b, b + 1, a + 1)
    }
  }
  return new BufferGeometry().setFromPoints(vertices).setIndex(index)
}

/** Its width lies along `up`, its thickness across. */
export function bandAlongCurve(
  points: readonly Place[],
  width: number,
  thickness: number,
  up: Place,
  { k = 16, ferme = false } = {},
): BufferGeometry {
  const path = curveThrough(points, ferme)
  const sections = Array.from({ length: k + 1 }, (_, s) => {
    const t = ferme ? (s % k) / k : s / k
    const [centre, tangent] = [path.getPointAt(t), path.getTangentAt(t)]
    const wide = across(up, tangent)
    const thick = tangent.cross(wide)
    return CORNERS.map(([a, b]) =>
      centre
        .clone()
        .addScaledVector(wide, a * width)
        .addScaledVector(thick, b * thickness),
    )
  })
  const corners: Vector3[] = []
  for (let s = 0; s < k; s++) {
    const [here, next] = [sections[s], sections[s + 1]]
    for (let c = 0; c < 4; c++) {
      const d = (c + 1) % 4
      corners.push(here[c], next[d], next[c], here[c], here[d], next[d])
    }
  }
  if (!ferme)
    corners.push(
      ...[0, 2, 1, 0, 3, 2].map(c => sections[0][c]),
      ...[0, 1, 2, 0, 2, 3].map(c => sections[k][c]),
    )
  return new BufferGeometry().setFromPoints(corners)
}

function curveThrough(points: readonly Place[], closed: boolean): CatmullRomCurve3 {
  return new CatmullRomCurve3(
    points.map(p => new Vector3(...p)),
    closed,
    'centripetal',
  )
}

/** The unit vector nearest to `direction` that is square to the tangent. */
function across(direction: Place, tangent: Vector3): Vector3 {
  return new Vector3(...direction).projectOnPlane(tangent).normalize()
}
