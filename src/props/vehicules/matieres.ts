// The kinds of material that vehicles share, and a family's way of asking for one by its own word.

import {
  type Material,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three'
import { type SmokedGlassOptions, smokedGlassMaterial, useSkyReflection } from '../../effects/air/vitre'
import { finalMaterial } from '../final'
import { carTreadTexture } from './textures'

export type Settings = MeshStandardMaterialParameters

/** Flat faces under the baked shade. */
export function paint(color: string, roughness: number, metalness = 0.1, sky = 0, more: Settings = {}) {
  const baked = { vertexColors: true, flatShading: true }
  return new MeshStandardMaterial({ color, roughness, metalness, envMapIntensity: sky, ...baked, ...more })
}

/** Stuck on a panel, and never shaded. */
export function decal(settings: Settings): MeshStandardMaterial {
  const material = new MeshStandardMaterial({ polygonOffset: true, polygonOffsetFactor: -2, ...settings })
  material.userData.decal = true
  return material
}

export function stencilDecal(map: Texture, more: Settings = {}): MeshStandardMaterial {
  return decal({ map, transparent: true, alphaTest: 0.4, roughness: 0.8, envMapIntensity: 0, ...more })
}

/** The materials named "final:", the family, ":" and a word. Whoever asks first fixes each for the page. */
export function materialFamily(family: string) {
  const named = <M extends Material>(word: string, make: () => M) =>
    finalMaterial(`final:${family}:${word}`, make)
  return {
    named,
    plain: (word: string, color: string, roughness: number, metalness?: number) =>
      named(word, () => paint(color, roughness, metalness)),
    metal: (word: string, color: string, roughness: number, metalness: number, sky = 1) =>
      named(word, () => useSkyReflection(paint(color, roughness, metalness, sky))),
    glass: (options?: SmokedGlassOptions) => named('vitre', () => smokedGlassMaterial(options)),
    lenses: () => named('feux', () => new MeshBasicMaterial({ vertexColors: true })),
    tyre: (color: string, roughness: number, map: Texture, bumpScale: number) =>
      named('pneu', () =>
        paint(color, roughness, 0, 1, { flatShading: false, map, bumpMap: map, bumpScale }),
      ),
  }
}

export const jeepMaterials = materialFamily('jeep')
export const carMaterials = materialFamily('voiture')

export function carWheelMaterials() {
  return {
    jante: carMaterials.metal('jante', '#2c2e30', 0.45, 0.7, 0.8),
    pneu: carMaterials.tyre('#8a8a8a', 0.93, carTreadTexture(), 2),
  }
}
