// The few materials with which thousands of things throw their shadows: one pair for each kind of mesh.
import {
  type BatchedMesh,
  type InstancedMesh,
  type Material,
  type Mesh,
  MeshDepthMaterial,
  MeshDistanceMaterial,
  type Object3D,
  type SkinnedMesh,
  type Texture,
} from 'three'

type Kind = 'skinné' | 'instancié coloré' | 'instancié' | 'simple'
/** For spot and directional lights, and for point lights. */
interface Pair {
  depth: MeshDepthMaterial
  distance: MeshDistanceMaterial
}
const _pairs = new Map<Kind, Pair>()

/** Answers how many meshes received theirs. */
export function assignShadowDepthMaterials(root: Object3D): number {
  let count = 0
  root.traverse(object => {
    const mesh = object as Mesh
    if (!mesh.isMesh || mesh.customDepthMaterial || mesh.customDistanceMaterial) return
    if ((object as BatchedMesh).isBatchedMesh || mesh.morphTargetInfluences?.length) return
    if (Array.isArray(mesh.material) ? !mesh.material.every(isPlain) : !isPlain(mesh.material)) return
    const { depth, distance } = pairOf(kindOf(mesh))
    mesh.customDepthMaterial = depth
    mesh.customDistanceMaterial = distance
    count++
  })
  return count
}

function kindOf(mesh: Mesh): Kind {
  if ((mesh as SkinnedMesh).isSkinnedMesh) return 'skinné'
  const { isInstancedMesh, instanceColor } = mesh as InstancedMesh
  if (!isInstancedMesh) return 'simple'
  return instanceColor ? 'instancié coloré' : 'instancié'
}

function pairOf(kind: Kind): Pair {
  let pair = _pairs.get(kind)
  if (!pair) {
    pair = {
      depth: kindDepthMaterial(new MeshDepthMaterial(), kind),
      distance: kindDepthMaterial(new MeshDistanceMaterial(), kind),
    }
    _pairs.set(kind, pair)
  }
  return pair
}

/** The renderer hands it the colour map of whatever it draws: that counts only where alpha is tested. */
function kindDepthMaterial<M extends Material>(material: M, kind: Kind): M {
  let map: Texture | null = null
  Object.defineProperty(material, 'map', {
    get: () => (material.alphaTest > 0 ? map : null),
    set: given => {
      map = given
    },
  })
  material.name = `ombre ${kind}`
  material.userData.parSorte = true
  return material
}

type Cut = Material & { alphaMap?: Texture | null; displacementMap?: Texture | null }

/** Its shadow is that of its triangles. */
function isPlain(material: Cut | undefined): boolean {
  if (!material) return false
  const { alphaTest, alphaMap, displacementMap, alphaToCoverage, clippingPlanes, alphaHash } = material
  return !(
    alphaTest > 0 ||
    alphaMap ||
    displacementMap ||
    alphaToCoverage ||
    clippingPlanes?.length ||
    alphaHash
  )
}
