// Shadows that follow a surface which its vertex program moves.

import {
  type Group,
  type Material,
  type Mesh,
  MeshDepthMaterial,
  MeshDistanceMaterial,
  RGBADepthPacking,
} from 'three'
import { addPatch, type ShaderPatch } from '../../shared/patch'

/** Gives a material its two shadow twins, moved by `patch`. */
export function addShadowTwins(material: Material, patch: ShaderPatch): void {
  const twins = {
    depthMat: new MeshDepthMaterial({ depthPacking: RGBADepthPacking }),
    distanceMat: new MeshDistanceMaterial(),
  }
  for (const twin of Object.values(twins)) {
    // the renderer hands them the surface's map at each draw, which would cost a program of its own
    Object.defineProperty(twin, 'map', { get: () => null, set() {} })
    addPatch(twin, { ...patch, name: `${patch.name}:${twin.type}` })
  }
  Object.assign(material.userData, twins)
}

/** Hands each mesh of a merged model its material's twins. */
export function useShadowTwins(model: Group): Group {
  for (const mesh of model.children as Mesh<never, Material>[]) {
    mesh.customDepthMaterial = mesh.material.userData.depthMat
    mesh.customDistanceMaterial = mesh.material.userData.distanceMat
  }
  return model
}
