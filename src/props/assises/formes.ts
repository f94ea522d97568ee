// The joiner's shapes, and what can be done to one: filleted boxes, cushions, soft creases, faces set apart.

import {
  BoxGeometry,
  BufferGeometry,
  CircleGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  Float32BufferAttribute,
  Quaternion,
  type Shape,
  SphereGeometry,
  Triangle,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Point2, Triple } from '../../world/types'
import { displaceVertices } from '../final'
import type { Place } from '../meubles/kit'
import { vec } from '../meubles/solides'

const { abs, cos, exp, max, min, PI, round } = Math

type Axis = 'x' | 'y' | 'z'

export const SIDES = [-1, 1] as const
/** Signs along x and along z. */
export const CORNERS = SIDES.flatMap(sx => SIDES.map(sz => [sx, sz] as const))

/** Lying flat and facing up. */
export function flatDisc(radius: number, segments: number): BufferGeometry {
  return layFlat(new CircleGeometry(radius, segments))
}

/** From the xy plane to the floor: its face looks up, its top points to −z. */
export function layFlat(geo: BufferGeometry): BufferGeometry {
  return geo.rotateX(-PI / 2)
}

export function ellipsoid(rx: number, ry: number, rz: number, around: number, down: number): BufferGeometry {
  return new SphereGeometry(1, around, down).scale(rx, ry, rz)
}

export function halfSphere(
  half: 'upper' | 'lower',
  radius: number,
  around: number,
  down: number,
): BufferGeometry {
  return new SphereGeometry(radius, around, down, 0, TAU, half === 'upper' ? 0 : PI / 2, PI / 2)
}

/** A cylinder that lies along x, centred. */
export function axle(radius: number, length: number, sides: number): BufferGeometry {
  return new CylinderGeometry(radius, radius, length, sides).rotateZ(PI / 2)
}

/** Centred on its thickness, which is `depth` and a bevel on each face; the outline stays the widest section. */
export function board(
  shape: Shape,
  depth: number,
  bevel: number,
  curveSegments: number,
  bevelSegments = 1,
): BufferGeometry {
  const edge = {
    bevelEnabled: bevel > 0,
    bevelThickness: bevel,
    bevelSize: bevel,
    bevelOffset: -bevel,
    bevelSegments,
  }
  return new ExtrudeGeometry(shape, { depth, curveSegments, ...edge }).translate(0, 0, -depth / 2)
}

/** Centred. `segments` steps cross each half of a fillet, `mid` the flat part along each axis. */
export function filletBoxGeometry(
  w: number,
  h: number,
  d: number,
  radius: number,
  segments = 1,
  mid: Readonly<Triple> = [1, 1, 1],
): BufferGeometry {
  const half = [w / 2, h / 2, d / 2]
  const r = max(1e-4, min(radius, ...half) - 1e-5)
  const steps = mid.map(flat => 2 * segments + flat)
  const onGrid = (c: number, axis: number) => {
    const [n, H] = [steps[axis], half[axis]]
    const k = round((c + 0.5) * n)
    if (k <= segments) return -H + (r * k) / segments
    if (k >= n - segments) return H - (r * (n - k)) / segments
    return -H + r + ((2 * H - 2 * r) * (k - segments)) / mid[axis]
  }
  const geo = displaceVertices(new BoxGeometry(1, 1, 1, ...steps), p => p.fromArray(p.toArray().map(onGrid)))
  return roundEdges(geo, half, r)
}

/** Draws the edges and corners of a box of these half sizes in to radius `r`. */
export function roundEdges(geo: BufferGeometry, half: readonly number[], r: number): BufferGeometry {
  const high = new Vector3().fromArray(half).subScalar(r)
  const [low, inner] = [high.clone().negate(), new Vector3()]
  displaceVertices(geo, p => {
    if (inner.copy(p).clamp(low, high).distanceTo(p) > 1e-9) p.sub(inner).setLength(r).add(inner)
  })
  geo.computeVertexNormals()
  return geo
}

/** Puffed on top, sagging a little below; a button pulls the cover in at each dimple (x, z). */
export function cushionGeometry(
  w: number,
  h: number,
  d: number,
  radius: number,
  puff: number,
  dimples: readonly Point2[] = [],
  mid: Readonly<Triple> = [2, 1, 2],
): BufferGeometry {
  const geo = displaceVertices(filletBoxGeometry(w, h, d, radius, 2, mid), p => {
    const dome = (1 - min(1, abs(p.x) / (w / 2)) ** 2) * (1 - min(1, abs(p.z) / (d / 2)) ** 2)
    const pull = dimples.reduce((sum, [x, z]) => sum + exp(-((p.x - x) ** 2 + (p.z - z) ** 2) / 0.0012), 0)
    p.y += puff * (p.y > 0 ? dome - 1.1 * pull : -0.25 * dome)
  })
  geo.computeVertexNormals()
  return geo
}

/** In a list of triangles, every corner takes the mean normal of the faces within `angle` of its own. */
export function smoothCreases(geo: BufferGeometry, angle = 0.7): BufferGeometry {
  geo.computeVertexNormals()
  const { position, normal } = geo.attributes
  const meeting = new Map<number, number[]>()
  for (let index = 0; index < position.count; index++) {
    const key = placeKey(position.getX(index), position.getY(index), position.getZ(index))
    const corners = meeting.get(key)
    if (corners) corners.push(index)
    else meeting.set(key, [index])
  }
  const faces = normal.clone()
  const [limit, sum, face, other] = [cos(angle), new Vector3(), new Vector3(), new Vector3()]
  for (const corners of meeting.values()) {
    for (const index of corners) {
      face.fromBufferAttribute(faces, index)
      sum.set(0, 0, 0)
      for (const k of corners) if (other.fromBufferAttribute(faces, k).dot(face) >= limit) sum.add(other)
      sum.normalize()
      normal.setXYZ(index, sum.x, sum.y, sum.z)
    }
  }
  return geo
}

/** One number for each place on a grid of tenths of a millimetre, as far as a piece of furniture reaches. */
function placeKey(x: number, y: number, z: number): number {
  return (round(x * 1e4) * 2 ** 17 + round(y * 1e4)) * 2 ** 17 + round(z * 1e4)
}

/** What stood on the origin along +y now runs from `a` towards `b`. */
export function alignToSegment(geo: BufferGeometry, a: Place, b: Place): BufferGeometry {
  const foot = vec(a)
  const turn = new Quaternion().setFromUnitVectors(UP, vec(b).sub(foot).normalize())
  return geo.applyQuaternion(turn).translate(foot.x, foot.y, foot.z)
}

/** The faces that pass the test, then the others; neither has normals. */
export function splitFaces(
  geo: BufferGeometry,
  test: (normal: Vector3, centre: Vector3) => boolean,
): [BufferGeometry, BufferGeometry] {
  const soup = geo.index ? geo.toNonIndexed() : geo
  const { position } = soup.attributes
  const [passed, others]: number[][] = [[], []]
  const face = new Triangle()
  for (let i = 0; i < position.count; i += 3) {
    face.setFromAttributeAndIndices(position, i, i + 1, i + 2)
    const corners = test(face.getNormal(new Vector3()), face.getMidpoint(new Vector3())) ? passed : others
    corners.push(i, i + 1, i + 2)
  }
  soup.deleteAttribute('normal')
  const subset = (corners: number[]) => new BufferGeometry().copy(soup).setIndex(corners).toNonIndexed()
  return [subset(passed), subset(others)]
}

/** The texture lies once over the geometry's extent along two axes. */
export function planarUv(geo: BufferGeometry, a: Axis = 'x', b: Axis = 'z'): BufferGeometry {
  geo.computeBoundingBox()
  const { min: low, max: high } = geo.boundingBox!
  const across = (p: Vector3, axis: Axis) => (p[axis] - low[axis]) / max(1e-6, high[axis] - low[axis])
  return projectUv(geo, p => [across(p, a), across(p, b)])
}

export function projectUv(geo: BufferGeometry, uvOf: (p: Vector3) => Point2): BufferGeometry {
  const uv: number[] = []
  displaceVertices(geo, p => uv.push(...uvOf(p)))
  return geo.setAttribute('uv', new Float32BufferAttribute(uv, 2))
}

export function hasVertices(geo: BufferGeometry): boolean {
  return geo.attributes.position?.count > 0
}
