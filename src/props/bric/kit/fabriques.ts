// The makers of the village's materials.

import {
  DoubleSide,
  type Material,
  MeshBasicMaterial,
  MeshDepthMaterial,
  MeshDistanceMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  RGBADepthPacking,
  type Texture,
} from 'three'
import { useSkyReflection } from '../../../effects/air/vitre'
import { addPatch, type ShaderPatch } from '../../../shared/patch'
import { applyRetroSnap } from '../../../world/render/snap'
import { finalMaterial } from '../../final'

export type Overrides = MeshStandardMaterialParameters

/** It takes its baked shade from the vertices. Not cached. */
export function bricLitMaterial(settings: Overrides): MeshStandardMaterial {
  // The geometry must carry a colour attribute, which multiplies the base colour and the map.
  // `settings` comes last, so a caller can replace each of these defaults, such as the zero that
  // turns reflections off.
  return new MeshStandardMaterial({ vertexColors: true, metalness: 0, envMapIntensity: 0, ...settings })
}

/** Not cached. */
export function bricTexturedMaterial(map: Texture, overrides: Overrides = {}): MeshStandardMaterial {
  return bricLitMaterial({ map, flatShading: true, roughness: 0.92, ...overrides })
}

/** The textured material of a full name. */
export function bricSurface(name: string, map: () => Texture, overrides?: Overrides): Material {
  // The name is used as given, while `bricColorMaterial` and its kin put a prefix before theirs.
  return finalMaterial(name, () => bricTexturedMaterial(map(), overrides))
}

export function bricColorMaterial(name: string, color: string, overrides: Overrides = {}): Material {
  // Only the name goes into the key, not the colour or the overrides, so each look needs a name of
  // its own.
  return finalMaterial(`final:bric:${name}`, () =>
    bricLitMaterial({ color, flatShading: true, roughness: 0.8, ...overrides }),
  )
}

/** A colour without any gloss. */
export function bricMatte(name: string, color: string): Material {
  return bricColorMaterial(name, color, { roughness: 1 })
}

export function bricUnlitMaterial(name: string, color: string): Material {
  // `shadedFor` recognises this class and leaves such parts without baked shade.
  return finalMaterial(`final:bric:${name}`, () => new MeshBasicMaterial({ color }))
}

/** It mirrors the sky. */
export function bricLiquidMaterial(name: string, color: string, roughness = 0.04): Material {
  // Raises `envMapIntensity` from the usual 0 to 1.7, without which the reflection would not show.
  return finalMaterial(`final:bric:liquide:${name}`, () =>
    useSkyReflection(bricLitMaterial({ color, roughness, metalness: 0.05, envMapIntensity: 1.7 })),
  )
}

/** Not cached. */
export function cutOutMaterial(map: Texture, overrides: Overrides = {}): MeshStandardMaterial {
  // Texels with an alpha under 0.5 are discarded rather than blended. The material thus does not
  // count as transparent, and `shadedFor` still bakes its shade.
  return bricLitMaterial({ map, side: DoubleSide, alphaTest: 0.5, roughness: 0.95, ...overrides })
}

/** A cut-out whose shadow is cut out too. */
export function bricCardMaterial(name: string, texture: Texture, overrides?: Overrides): Material {
  return finalMaterial(name, () => {
    const material = cutOutMaterial(texture, overrides)
    // Forces both faces into the shadow even when the overrides give the visible material another
    // side.
    for (const twin of addShadowTwins(material)) twin.side = DoubleSide
    return material
  })
}

/** A material whose vertices move, and its shadows with them. Those of one `key` share their programs. */
export function patchedBricMaterial(
  name: string,
  make: () => MeshStandardMaterial,
  patch: ShaderPatch,
  key = name,
): Material {
  // The same patch goes on three materials. Left off the twins, the shadow would keep the shape of
  // the unmoved vertices. Their names differ because the shaders do: a key `k` gives `k`,
  // `k:ombre:depth` and `k:ombre:distance`. Materials that share a key must therefore share the
  // patch too.
  return finalMaterial(name, () => {
    const material = applyRetroSnap(make())
    material.userData.ps1 = true
    const [depth, distance] = addShadowTwins(material)
    addPatch(depth, { ...patch, name: `${key}:ombre:depth` })
    addPatch(distance, { ...patch, name: `${key}:ombre:distance` })
    return addPatch(material, { ...patch, name: key })
  })
}

/**
 * Stores the twins in the material's own `userData`, from where `finishBricModel` hangs them on
 * the meshes. The map and the alpha threshold are copied so that holes let light through. They are
 * copied once: later changes to the material do not reach the twins.
 */
function addShadowTwins({ map, alphaTest, side, userData }: MeshStandardMaterial): Material[] {
  userData.depthMat = new MeshDepthMaterial({ depthPacking: RGBADepthPacking, map, alphaTest, side })
  userData.distanceMat = new MeshDistanceMaterial({ map, alphaTest, side })
  return [userData.depthMat, userData.distanceMat]
}
