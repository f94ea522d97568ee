// Where a ray goes into a body and out of it again. Shots, volleys and scratches start here.
import {
  type BufferGeometry,
  type Face,
  type Intersection,
  Matrix4,
  type Mesh,
  Quaternion,
  Ray,
  type Raycaster,
  type SkinnedMesh,
  Triangle,
  Vector2,
  Vector3,
} from 'three'
import type { Character } from '../../characters/types'
import { BLIND_DEPTH, CHANNEL_RADIUS, EXIT_FACTOR } from '../measures'
import type { Hole } from '../types'
import { cornerOf } from './cutting'
import { posePoints } from './posed'
import { acrossAxis } from './prism'
import { boneUnskinMatrix, dominantBone } from './skin'

/** One stretch of a ray inside the body; without `out` the bullet stayed in it. */
export interface Channel {
  in: SkinCrossing
  out: SkinCrossing | null
}

const _turn = new Quaternion()
const _end = new Vector3()
const _unskin = new Matrix4()
const _toLocal = new Matrix4()
const _ray = new Ray()
const _across = new Vector3()
const _other = new Vector3()
const _shares = new Vector3()
const _triangle = new Triangle()

/** Brings everything up to date that a ray test at the posed body reads. */
export function readyForRays({ root, skeleton }: Character): void {
  // Only `updateMatrixWorld` also renews the matrix by which a skinned mesh leaves its place in the world.
  root.parent?.updateWorldMatrix(true, false)
  root.updateMatrixWorld(true)
  skeleton.update()
}

/**
 * A crossing of posed skin; normals are in the mesh's frame. Its face counts the vertices of the geometry that its
 * `object` had then, so it is read before that is cut.
 */
export type SkinCrossing = Intersection<Mesh> & {
  face: Face
  /** The same point of the skin in bind space, however many bones move it. */
  rest: Vector3
}

let _points = new Float32Array(0)

/** The points of a mesh as it stands; good until the next call. */
function posedPoints(mesh: SkinnedMesh): Float32Array {
  const length = mesh.geometry.attributes.position!.count * 3
  if (_points.length < length) _points = new Float32Array(length * 2)
  posePoints(mesh, _points)
  return _points
}

/** All crossings of the posed skin, or of a copy of it, nearest first, those on the way out included. */
export function castAtBody(
  { ray, far }: Raycaster,
  { mesh }: { mesh: SkinnedMesh },
  proxy?: Mesh,
): SkinCrossing[] {
  const object = proxy ?? mesh
  const { geometry, matrixWorld } = object
  const { index, drawRange, attributes } = geometry
  const points = proxy ? (attributes.position!.array as Float32Array) : posedPoints(mesh)
  const corners = index?.array ?? null
  const end = Math.min((index ?? attributes.position!).count, drawRange.start + drawRange.count)
  _ray.copy(ray).applyMatrix4(_toLocal.copy(matrixWorld).invert())
  const hits: SkinCrossing[] = []
  for (const e of trianglesBeside(points, corners, Math.floor(drawRange.start / 3), Math.floor(end / 3))) {
    const [a, b, c] = [cornerOf(corners, e, 0), cornerOf(corners, e, 1), cornerOf(corners, e, 2)]
    _triangle.a.fromArray(points, a * 3)
    _triangle.b.fromArray(points, b * 3)
    _triangle.c.fromArray(points, c * 3)
    if (!_ray.intersectTriangle(_triangle.a, _triangle.b, _triangle.c, false, _end)) continue
    const point = _end.clone().applyMatrix4(matrixWorld)
    const distance = point.distanceTo(ray.origin)
    if (distance > far || !_triangle.getBarycoord(_end, _shares)) continue
    const face = { a, b, c, normal: _triangle.getNormal(new Vector3()), materialIndex: 0 }
    const { uv, rest = attributes.position! } = attributes
    hits.push({
      distance,
      point,
      face,
      object,
      uv: uv && mix(uv, face, new Vector2()),
      rest: mix(rest, face, new Vector3()),
    })
  }
  return hits.sort((a, b) => a.distance - b.distance)
}

/** The few triangles that reach to both sides of two planes that meet in the ray. */
function trianglesBeside(p: Float32Array, corners: ArrayLike<number> | null, first: number, end: number) {
  const { origin, direction } = _ray
  const one = acrossAxis(direction, _across)
  const other = _other.crossVectors(direction, one)
  const d1 = one.dot(origin)
  const d2 = other.dot(origin)
  const found: number[] = []
  for (let e = first; e < end; e++) {
    const a = 3 * cornerOf(corners, e, 0)
    const b = 3 * cornerOf(corners, e, 1)
    const c = 3 * cornerOf(corners, e, 2)
    if (straddles(p, a, b, c, other, d2) && straddles(p, a, b, c, one, d1)) found.push(e)
  }
  return found
}

/** Rounding doesn't open a slit between two triangles. */
const SLIT = 1e-9

function straddles(
  p: Float32Array,
  a: number,
  b: number,
  c: number,
  { x, y, z }: Vector3,
  d: number,
): boolean {
  const ha = x * p[a]! + y * p[a + 1]! + z * p[a + 2]! - d
  const hb = x * p[b]! + y * p[b + 1]! + z * p[b + 2]! - d
  const hc = x * p[c]! + y * p[c + 1]! + z * p[c + 2]! - d
  return !((ha > SLIT && hb > SLIT && hc > SLIT) || (ha < -SLIT && hb < -SLIT && hc < -SLIT))
}

/** An attribute at the point of a face that `_shares` names. */
function mix<V extends Vector2 | Vector3>(
  attribute: BufferGeometry['attributes'][string],
  { a, b, c }: Face,
  out: V,
): V {
  for (let i = 0; i < attribute.itemSize; i++) {
    const at = (vertex: number) => attribute.getComponent(vertex, i)
    out.setComponent(i, _shares.x * at(a) + _shares.y * at(b) + _shares.z * at(c))
  }
  return out
}

/** A world direction in the frame of the body's mesh. */
export function toLocalDirection({ mesh }: Character, dir: Vector3, out = new Vector3()): Vector3 {
  return out.copy(dir).applyQuaternion(mesh.getWorldQuaternion(_turn).invert())
}

/** Whether the ray goes in here; `dir` in the frame of the body's mesh. */
export const isWayIn = (hit: SkinCrossing, dir: Vector3): boolean => hit.face.normal.dot(dir) < 0

/** The bone that holds the skin where a ray crossed it. */
export function boneOfHit({ face: { a, b, c }, object }: SkinCrossing): number {
  return dominantBone(object.geometry, [a, b, c])
}

/** A channel as the body keeps it: in bind space. `dir` in the frame of the body's mesh. */
export function holeOf(character: Character, channel: Channel, dir: Vector3, calibre: number): Hole {
  const b1 = boneOfHit(channel.in)
  const b2 = channel.out ? boneOfHit(channel.out) : b1
  const A = channel.in.rest.clone()
  const inwards = () => dir.clone().transformDirection(boneUnskinMatrix(character, b1, _unskin))
  const B = channel.out?.rest.clone() ?? A.clone().addScaledVector(inwards(), BLIND_DEPTH)
  const r = CHANNEL_RADIUS * calibre
  return {
    A,
    B,
    r,
    rOut: channel.out ? r * EXIT_FACTOR : r,
    b1,
    b2,
    blind: !channel.out,
  }
}
