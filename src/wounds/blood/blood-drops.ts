// Blood in the air, sprayed or dripping: one small ball for each drop, drawn out along its way.

import {
  type BufferAttribute,
  type BufferGeometry,
  IcosahedronGeometry,
  InstancedMesh,
  Matrix4,
  type MeshStandardMaterial,
  Quaternion,
  Vector3,
} from 'three'
import { UP } from '../../shared/space'
import { bloodMaterial } from './blood-material'

export interface FlyingDrop {
  p: Vector3
  v: Vector3
  /** Its radius as it is drawn, in metres. */
  s: number
}

const _turn = new Quaternion()
const _size = new Vector3()
const _heading = new Vector3()
const _place = new Matrix4()

let _ball: BufferGeometry | null = null
let _blood: MeshStandardMaterial | null = null

/** Room for so many drops; shape and material serve the whole page. */
export function dropMesh(name: string, capacity: number): InstancedMesh {
  if (!_ball) {
    _ball = new IcosahedronGeometry(1, 0)
    // Shaded as if it were round.
    _ball.setAttribute('normal', _ball.attributes.position!.clone())
  }
  _blood ??= bloodMaterial({ name: 'gouttes de sang', color: '#9c0c07', roughness: 0.2 })
  const mesh = new InstancedMesh(_ball, _blood, capacity)
  mesh.name = name
  mesh.count = 0
  mesh.frustumCulled = false
  return mesh
}

/** A drop grows by `stretch` times its length for each m/s, and by `most` times at the most. */
export function showDrops(
  mesh: InstancedMesh,
  drops: readonly FlyingDrop[],
  stretch: number,
  most: number,
): void {
  mesh.count = 0
  for (const { p, v, s } of drops) {
    const speed = v.length()
    if (speed > 1e-4) _turn.setFromUnitVectors(UP, _heading.copy(v).divideScalar(speed))
    else _turn.identity()
    _size.set(s, s * (1 + Math.min(most, stretch * speed)), s)
    mesh.setMatrixAt(mesh.count++, _place.compose(p, _turn, _size))
  }
  if (drops.length) touch(mesh.instanceMatrix, 0, drops.length)
}

/** Uploads a stretch of vertices with the next frame. Stretches grow into one, however long nothing is drawn. */
export function touch(attribute: BufferAttribute, first: number, count: number): void {
  const from = first * attribute.itemSize
  const to = from + count * attribute.itemSize
  const range = attribute.updateRanges[0]
  if (range) {
    const end = Math.max(to, range.start + range.count)
    range.start = Math.min(from, range.start)
    range.count = end - range.start
  } else attribute.addUpdateRange(from, count * attribute.itemSize)
  attribute.needsUpdate = true
}
