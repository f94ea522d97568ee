// What furniture is made of: the shared palette, the factories of further materials, and statuary marble.

import {
  DoubleSide,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three'
import { fbm, makeTexture } from '../../world/textures/tex'
import { brokenWoodTex } from '../../world/textures/textures'
import { finalMaterial } from '../final'
import { ashlarBumpMap, ashlarTexture, lerpRgb, velvetTexture, wainscotTexture } from '../manoir-tex'

type Overrides = MeshStandardMaterialParameters

/**
 * With vertex colours on, a geometry needs a `color` attribute or it is drawn black. Overrides are
 * spread after these values and win over them.
 */
const FACETED = { vertexColors: true, flatShading: true, roughness: 0.6, metalness: 0, envMapIntensity: 0 }

/** Each entry answers the one material of its name. Glass and the last four are never shaded. */
export const FURNITURE_MATERIALS = {
  // The texture comes as a function, so it is asked for only when the material is first made.
  wood: () => textured('acajou', () => wainscotTexture('#3a1c10'), 0.45),
  oak: () => textured('chêne', () => wainscotTexture('#5a3a20'), 0.55),
  pine: () => textured('pin', brokenWoodTex, 0.8),
  // The colour is part of the key, so each colour gets a material of its own. The same holds for
  // leather, cloth and fur.
  velvet: (colour: string) => textured(`velours:${colour}`, () => velvetTexture(colour), 0.95),
  leather: (colour: string) => furnitureMaterial(`cuir:${colour}`, colour, { roughness: 0.45 }),
  brass: () =>
    furnitureMaterial('laiton', '#9a7a30', { roughness: 0.35, metalness: 0.75, envMapIntensity: 0.4 }),
  gold: () =>
    furnitureMaterial('dorure', '#a8823a', { roughness: 0.35, metalness: 0.8, envMapIntensity: 0.5 }),
  iron: () => furnitureMaterial('fonte', '#1c1a18', { roughness: 0.55, metalness: 0.5 }),
  marble: () => furnitureMaterial('marbre', '#c8c2b6', { roughness: 0.3 }),
  dmarble: () => furnitureMaterial('marbre-noir', '#2a2826', { roughness: 0.3 }),
  // Built without `textured`, which passes on a roughness but no bump map.
  stone: () =>
    finalMaterial('final:meuble:pierre', () =>
      texturedFurnitureMaterial(ashlarTexture(), { roughness: 0.95, bumpMap: ashlarBumpMap(), bumpScale: 6 }),
    ),
  // Cloth can be a single sheet, so its back has to be drawn too.
  cloth: (colour: string) =>
    furnitureMaterial(`tissu:${colour}`, colour, { roughness: 0.95, side: DoubleSide }),
  wax: () => furnitureMaterial('cire', '#d8d0b8', { roughness: 0.5 }),
  china: () => furnitureMaterial('porcelaine', '#d8d4c8', { roughness: 0.25 }),
  // Being transparent, it is sent by `FurnitureBuilder.add` past the baked shading.
  glass: () =>
    furnitureMaterial('verre', '#4a5a58', {
      roughness: 0.1,
      metalness: 0.2,
      transparent: true,
      opacity: 0.55,
    }),
  bone: () => furnitureMaterial('os', '#d2c6a6'),
  fur: (colour: string) => furnitureMaterial(`fourrure:${colour}`, colour, { roughness: 1 }),
  meat: () => furnitureMaterial('viande-pourrie', '#4a2a18', { roughness: 0.5 }),
  blood: () => furnitureMaterial('sang', '#2a0404', { roughness: 0.12 }),
  black: () => furnitureMaterial('noir', '#0c0a0a', { roughness: 0.7 }),
  flame: () => unlitFurnitureMaterial('flamme', '#ffc060'),
  coals: () => unlitFurnitureMaterial('braises', '#ff5a18'),
  lamp: () => unlitFurnitureMaterial('verre-lampe', '#ffd890'),
  green: () => unlitFurnitureMaterial('abat-jour-vert', '#4a8a5a'),
}

/** A new material every time: the caller names it through `finalMaterial`. */
export function texturedFurnitureMaterial(map: Texture, overrides: Overrides = {}): MeshStandardMaterial {
  // A `map` among the overrides would replace the one given.
  return new MeshStandardMaterial({ ...FACETED, map, ...overrides })
}

/** The first call with a key decides its colour and overrides. */
export function furnitureMaterial(
  key: string,
  colour: string,
  overrides: Overrides = {},
): MeshStandardMaterial {
  return finalMaterial(
    `final:meuble:${key}`,
    () => new MeshStandardMaterial({ ...FACETED, color: colour, ...overrides }),
  )
}

/**
 * Shares its key prefix with `furnitureMaterial`, so a key used by both would answer a material of
 * the wrong class. It reads no vertex colours, and the builder leaves its parts unshaded.
 */
export function unlitFurnitureMaterial(key: string, colour: string): MeshBasicMaterial {
  return finalMaterial(`final:meuble:${key}`, () => new MeshBasicMaterial({ color: colour }))
}

/** Fine grey veins across a warm white. */
export function statuaryMarbleTexture(): Texture {
  return makeTexture('marbre statuaire', 64, () => {
    const A = fbm(8451, 3, 4)
    const B = fbm(8452, 6, 3)
    return (u, v) => {
      const c = lerpRgb([200, 194, 182], [226, 220, 208], B(u, v))
      // Slanting bands, bent by the noise of `A`. A vein runs wherever the sine crosses zero.
      const vein = Math.abs(Math.sin(9 * (0.7 * u + v) + 7 * A(u, v)))
      // The grey weighs 0.5 in the middle of a vein, 0.25 where `vein` is 0.025, and nothing at
      // 0.05, which makes the veins thin and soft at the edge.
      return lerpRgb(c, [150, 144, 136], 0.5 * (1 - vein / 0.05))
    }
  })
}

/**
 * One texture serves as colour and as relief: the veins, being darker, read as slightly sunken.
 */
export function statuaryMarbleMaterial(): MeshStandardMaterial {
  return finalMaterial('final:meuble:marbre-statuaire', () => {
    const marble = statuaryMarbleTexture()
    return texturedFurnitureMaterial(marble, { roughness: 0.35, bumpMap: marble, bumpScale: 1.2 })
  })
}

/**
 * Keys share one space with those of `furnitureMaterial`, so a name must be new to both.
 */
function textured(key: string, map: () => Texture, roughness: number): MeshStandardMaterial {
  return finalMaterial(`final:meuble:${key}`, () => texturedFurnitureMaterial(map(), { roughness }))
}
