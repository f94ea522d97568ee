// Whether a ray meets a body as it stands in this frame: its skin is posed on the processor, once a frame however
// many rays ask, and tested triangle by triangle.
import {
  Box3,
  type BufferAttribute,
  type BufferGeometry,
  FrontSide,
  Matrix4,
  type Ray,
  type SkinnedMesh,
  Vector3,
} from 'three'
import { crossing } from './raygrid'

/** Metres of flesh round the bones. */
export const BONE_BOX_MARGIN = 0.45

const _place = new Matrix4()
const _bone = new Matrix4()
const _point = new Vector3()
const _a = new Vector3()
const _b = new Vector3()
const _c = new Vector3()

export interface SkinHit {
  distance: number
  point: Vector3
  normal: Vector3
}

function reaches(ray: Ray, box: Box3, far: number): boolean {
  if (box.containsPoint(ray.origin)) return true
  const entry = ray.intersectBox(box, _point)
  return entry !== null && entry.distanceToSquared(ray.origin) < far * far
}

export class SkinnedRayHit {
  mesh: SkinnedMesh | null = null
  geo: BufferGeometry | null = null
  frame = -1
  /** World positions of the vertices, and one matrix for each bone; grown, never shrunk. */
  pos = new Float32Array(0)
  mats = new Float32Array(0)
  readonly box = new Box3()
  readonly bones = new Box3()

  /** Where the body can be at most, without skinning it. */
  boneBox({ skeleton }: SkinnedMesh): Box3 {
    this.bones.makeEmpty()
    for (const bone of skeleton.bones) {
      this.bones.expandByPoint(_point.setFromMatrixPosition(bone.matrixWorld))
    }
    return this.bones.expandByScalar(BONE_BOX_MARGIN)
  }

  skin(mesh: SkinnedMesh, frame: number): void {
    const { geometry } = mesh
    if (mesh === this.mesh && geometry === this.geo && frame === this.frame) return
    this.mesh = mesh
    this.geo = geometry
    this.frame = frame
    this.placeBones(mesh)

    const { position, skinIndex, skinWeight } = geometry.attributes as Record<string, BufferAttribute>
    const count = position.count
    if (this.pos.length < count * 3) this.pos = new Float32Array(count * 3)
    const { pos, mats, box } = this
    const rest = position.array
    const indices = skinIndex.array
    const weights = skinWeight.array
    const unit = skinWeight.normalized ? 1 / (2 ** (8 * skinWeight.array.BYTES_PER_ELEMENT) - 1) : 1
    const { min, max } = box.makeEmpty()
    for (let v = 0; v < count; v++) {
      const rx = rest[v * 3]
      const ry = rest[v * 3 + 1]
      const rz = rest[v * 3 + 2]
      let x = 0
      let y = 0
      let z = 0
      for (let k = v * 4; k < v * 4 + 4; k++) {
        const w = weights[k] * unit
        if (w === 0) continue
        const m = indices[k] * 16
        x += w * (mats[m] * rx + mats[m + 4] * ry + mats[m + 8] * rz + mats[m + 12])
        y += w * (mats[m + 1] * rx + mats[m + 5] * ry + mats[m + 9] * rz + mats[m + 13])
        z += w * (mats[m + 2] * rx + mats[m + 6] * ry + mats[m + 10] * rz + mats[m + 14])
      }
      pos[v * 3] = x
      pos[v * 3 + 1] = y
      pos[v * 3 + 2] = z
      if (x < min.x) min.x = x
      if (y < min.y) min.y = y
      if (z < min.z) min.z = z
      if (x > max.x) max.x = x
      if (y > max.y) max.y = y
      if (z > max.z) max.z = z
    }
  }

  /** The nearest triangle that faces the ray, closer than `far`. */
  hit(mesh: SkinnedMesh, ray: Ray, far: number, frame: number): SkinHit | null {
    if (!mesh.skeleton || !reaches(ray, this.boneBox(mesh), far)) return null
    this.skin(mesh, frame)
    if (!ray.intersectsBox(this.box)) return null

    const { pos } = this
    const { index, attributes, drawRange } = mesh.geometry
    const corners = index?.array
    const end = Math.min((index ?? attributes.position).count, drawRange.start + drawRange.count)
    let best = far
    let found = -1
    for (let i = drawRange.start; i + 2 < end; i += 3) {
      const a = 3 * (corners ? corners[i] : i)
      const b = 3 * (corners ? corners[i + 1] : i + 1)
      const c = 3 * (corners ? corners[i + 2] : i + 2)
      const t = crossing(pos, a, b, c, ray.origin, ray.direction, FrontSide)
      if (t <= 0 || t >= best) continue
      best = t
      found = i
    }
    if (found < 0) return null
    const corner = (k: number, out: Vector3) =>
      out.fromArray(pos, 3 * (corners ? corners[found + k] : found + k))
    corner(0, _a)
    const normal = new Vector3().crossVectors(corner(1, _b).sub(_a), corner(2, _c).sub(_a)).normalize()
    return { distance: best, point: ray.at(best, new Vector3()), normal }
  }

  /** From the rest pose to the world, for each bone. */
  private placeBones({ matrixWorld, bindMatrix, bindMatrixInverse, skeleton }: SkinnedMesh): void {
    const { bones, boneInverses } = skeleton
    if (this.mats.length < bones.length * 16) this.mats = new Float32Array(bones.length * 16)
    _place.multiplyMatrices(matrixWorld, bindMatrixInverse)
    bones.forEach((bone, i) => {
      _bone.multiplyMatrices(_place, bone.matrixWorld).multiply(boneInverses[i]).multiply(bindMatrix)
      _bone.toArray(this.mats, i * 16)
    })
  }
}
