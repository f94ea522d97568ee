// A skinned body as it stands at this moment, worked out on the processor: for marks that are laid on it, for
// volleys, and for what is knocked off it.
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Matrix3,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type SkinnedMesh,
  type TypedArray,
  Vector3,
} from 'three'
import { blankGeometry } from './buffers'
import { vertexLayout } from './polygon'

const _blend = new Matrix4()
const _turn = new Matrix3()
const _v = new Vector3()

/** For each bone, what takes a point of bind space into the frame of the mesh. */
function skinMatrices({ skeleton, bindMatrix, bindMatrixInverse }: SkinnedMesh): Matrix4[] {
  return skeleton.bones.map((bone, i) =>
    new Matrix4()
      .multiplyMatrices(bindMatrixInverse, bone.matrixWorld)
      .multiply(skeleton.boneInverses[i]!)
      .multiply(bindMatrix),
  )
}

/** The same, into the world. */
export function worldSkinMatrices(mesh: SkinnedMesh): Matrix4[] {
  return skinMatrices(mesh).map(matrix => matrix.premultiply(mesh.matrixWorld))
}

/** What moves one vertex; good until the next call. */
function vertexMatrix({ attributes }: BufferGeometry, vertex: number, bones: Matrix4[]): Matrix4 {
  const { skinIndex, skinWeight } = attributes
  const sum = _blend.elements.fill(0)
  for (let e = 0; e < 4; e++) {
    const weight = skinWeight!.getComponent(vertex, e)
    if (weight <= 0) continue
    const { elements } = bones[skinIndex!.getComponent(vertex, e)]!
    for (let k = 0; k < 16; k++) sum[k]! += weight * elements[k]!
  }
  return _blend
}

/** A rigid copy of a skinned geometry in the pose of these matrices. */
export function bakeSkinnedGeometry(geometry: BufferGeometry, bones: Matrix4[]): BufferGeometry {
  const { position, normal, uv } = geometry.attributes
  const baked = new BufferGeometry()
  const points = new Float32Array(position!.count * 3)
  const normals = new Float32Array(position!.count * 3)
  for (let i = 0; i < position!.count; i++) {
    const matrix = vertexMatrix(geometry, i, bones)
    _v.fromBufferAttribute(position!, i)
      .applyMatrix4(matrix)
      .toArray(points, i * 3)
    if (!normal) continue
    _v.fromBufferAttribute(normal, i).applyMatrix3(_turn.setFromMatrix4(matrix)).normalize()
    _v.toArray(normals, i * 3)
  }
  baked.setAttribute('position', new BufferAttribute(points, 3))
  if (normal) baked.setAttribute('normal', new BufferAttribute(normals, 3))
  if (uv) baked.setAttribute('uv', uv.clone())
  if (geometry.index) baked.setIndex(geometry.index.clone())
  return baked
}

/** What makes a share of 1 out of a stored weight. */
export function weightUnit({ attributes: { skinWeight } }: BufferGeometry): number {
  return skinWeight!.normalized ? 1 / (2 ** (8 * skinWeight!.array.BYTES_PER_ELEMENT) - 1) : 1
}

const PROXY_MATERIAL = new MeshBasicMaterial({ side: DoubleSide })

/**
 * A static mesh of the current pose, for rays; its maker disposes of its geometry. It needs nothing of the body's
 * own, which a hit may replace while rays still come: the points of bind space are its attribute `rest`.
 */
export function skinnedRayProxy(mesh: SkinnedMesh): Mesh {
  const { geometry } = mesh
  const { position, normal: _, ...others } = geometry.attributes
  const { entries } = vertexLayout({ attributes: { ...others, position: position!, rest: position! } })
  const posed = blankGeometry(entries, position!.count)
  for (const { name, array } of entries) if (name !== 'position') posed.attributes[name]!.array.set(array)
  posePoints(mesh, posed.attributes.position!.array as Float32Array)
  posed.setIndex(geometry.index)
  posed.setDrawRange(geometry.drawRange.start, geometry.drawRange.count)
  const proxy = new Mesh(posed, PROXY_MATERIAL)
  proxy.matrixAutoUpdate = false
  proxy.matrixWorldAutoUpdate = false
  proxy.matrixWorld.copy(mesh.matrixWorld)
  return proxy
}

let _bones = new Float64Array(0)

/** Writes every vertex in its place, in the frame of the mesh. */
export function posePoints(mesh: SkinnedMesh, points: Float32Array): void {
  const { geometry, skeleton, bindMatrix, bindMatrixInverse } = mesh
  const { bones, boneInverses } = skeleton
  if (_bones.length < bones.length * 16) _bones = new Float64Array(bones.length * 16)
  for (let i = 0; i < bones.length; i++) {
    _blend.multiplyMatrices(bindMatrixInverse, bones[i]!.matrixWorld).multiply(boneInverses[i]!)
    _bones.set(_blend.multiply(bindMatrix).elements, i * 16)
  }
  const { position, skinIndex, skinWeight } = geometry.attributes
  skinPoints(position!.array, skinIndex!.array, skinWeight!.array, weightUnit(geometry), _bones, points)
}

/** A body has tens of thousands, so this spares all that a loop can do without. */
function skinPoints(
  rest: TypedArray,
  indices: TypedArray,
  weights: TypedArray,
  unit: number,
  m: Float64Array,
  points: Float32Array,
): void {
  for (let v = 0, at = 0; at < rest.length; v += 4, at += 3) {
    const rx = rest[at]!
    const ry = rest[at + 1]!
    const rz = rest[at + 2]!
    let x = 0
    let y = 0
    let z = 0
    for (let k = v, left = 1; k < v + 4 && left > 0; k++) {
      const w = weights[k]! * unit
      if (w === 0) continue
      left -= w
      const b = indices[k]! * 16
      x += w * (m[b]! * rx + m[b + 4]! * ry + m[b + 8]! * rz + m[b + 12]!)
      y += w * (m[b + 1]! * rx + m[b + 5]! * ry + m[b + 9]! * rz + m[b + 13]!)
      z += w * (m[b + 2]! * rx + m[b + 6]! * ry + m[b + 10]! * rz + m[b + 14]!)
    }
    points[at] = x
    points[at + 1] = y
    points[at + 2] = z
  }
}
