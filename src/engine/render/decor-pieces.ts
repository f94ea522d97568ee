// The builder merges the walls of all houses into one mesh for each material: every pass would draw the whole village.
// Out of doors each house is drawn by itself, from the same buffers; rays still find the merged mesh.
import { Box3, BufferGeometry, type InstancedMesh, Mesh, Sphere, Vector3 } from 'three'
import type { FaceRange, MapWorld } from '../../world/types'

/** Triangles from which it pays. */
const LARGE = 12_000

const _corner = new Vector3()

/** Answers how many pieces there are. */
export function drawDecorByItem({ group }: MapWorld): number {
  const merged: Mesh[] = []
  group.traverse(object => {
    const { geometry, userData, visible } = object as Mesh
    const apart = userData.ranges?.length > 1 && visible && !(object as InstancedMesh).isInstancedMesh
    if (apart && geometry.attributes.position.count >= 3 * LARGE && !geometry.index)
      merged.push(object as Mesh)
  })
  let pieces = 0
  for (const mesh of merged) {
    for (const range of partsOf(mesh)) {
      mesh.parent!.add(pieceOf(mesh, range))
      pieces++
    }
    mesh.visible = false
  }
  return pieces
}

/** First and last triangle of each item, with what belongs to none. */
function partsOf({ geometry, userData }: Mesh): [number, number][] {
  const parts: [number, number][] = []
  let done = 0
  for (const [begin, end] of userData.ranges as FaceRange[]) {
    if (begin > done) parts.push([done, begin])
    parts.push([begin, end])
    done = end
  }
  const all = geometry.attributes.position.count / 3
  if (all > done) parts.push([done, all])
  return parts
}

function pieceOf(mesh: Mesh, [begin, end]: [number, number]): Mesh {
  const geometry = new BufferGeometry()
  geometry.attributes = mesh.geometry.attributes
  geometry.setDrawRange(3 * begin, 3 * (end - begin))
  geometry.boundingBox = new Box3()
  const { position } = geometry.attributes
  for (let i = 3 * begin; i < 3 * end; i++) {
    geometry.boundingBox.expandByPoint(_corner.fromBufferAttribute(position, i))
  }
  geometry.boundingSphere = geometry.boundingBox.getBoundingSphere(new Sphere())

  const piece = new Mesh(geometry, mesh.material)
  piece.name = mesh.name
  piece.castShadow = mesh.castShadow
  piece.receiveShadow = mesh.receiveShadow
  piece.customDepthMaterial = mesh.customDepthMaterial
  piece.customDistanceMaterial = mesh.customDistanceMaterial
  piece.renderOrder = mesh.renderOrder
  piece.userData.noPick = true
  piece.matrixAutoUpdate = false
  piece.matrix.copy(mesh.matrix)
  piece.matrixWorldNeedsUpdate = true
  return piece
}
