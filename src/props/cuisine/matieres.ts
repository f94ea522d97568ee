// The kitchen's materials. One name is one material, so what two pieces share is defined here.

import {
  DoubleSide,
  type Material,
  MeshLambertMaterial,
  type MeshLambertMaterialParameters,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three'
import { useSkyReflection } from '../../effects/air/vitre'
import { finalMaterial } from '../final'
import { furnitureMaterial, texturedFurnitureMaterial } from '../meubles/kit'
import { plateAtlas } from './decors'
import { castIronTexture, oakTexture, paintedWoodTexture, teaTowelTexture, wallTileTexture } from './textures'
import { cutFaceTexture, fatTexture } from './textures-boucherie'

type Overrides = MeshStandardMaterialParameters

/**
 * Spread first wherever it is used, so a caller that passes its own `flatShading` still wins.
 */
const ROUND = { flatShading: false }

/** Smooth-shaded. */
export function kitchenMaterial(name: string, colour: string, overrides: Overrides = {}): Material {
  return furnitureMaterial(`cuisine:${name}`, colour, { ...ROUND, ...overrides })
}

/**
 * Sets no `flatShading` of its own and leaves that to the kit. `more` is spread last, so it can
 * replace even the roughness and metalness given before it.
 */
export function facetedMaterial(
  name: string,
  colour: string,
  roughness = 0.6,
  metalness = 0,
  more: Overrides = {},
): Material {
  return furnitureMaterial(`cuisine:${name}`, colour, { roughness, metalness, ...more })
}

/**
 * The texture is an argument, so it is asked for on every call. Only the making of the material is
 * put off, inside the callback handed to `named`.
 */
export function kitchenTexturedMaterial(name: string, texture: Texture, overrides: Overrides = {}): Material {
  return named(name, () => texturedFurnitureMaterial(texture, overrides))
}

export function roundTexturedMaterial(
  name: string,
  texture: Texture,
  roughness: number,
  metalness = 0,
): Material {
  return kitchenTexturedMaterial(name, texture, { ...ROUND, roughness, metalness })
}

/** A liquid that lies on something. */
export function kitchenGlossMaterial(
  name: string,
  color: string,
  { opacity = 1, rough = 0.05, metal = 0.1, env = 0.6 } = {},
): Material {
  // An opaque film (opacity 1, the default) writes depth like a solid. Below 1 it blends and stops
  // writing depth, so it doesn't hide what is drawn after it. The offset of 2 keeps the film from
  // flickering against the surface it lies on.
  const film = { opacity, transparent: opacity < 1, depthWrite: opacity >= 1, ...drawnOver(2) }
  return reflectingMaterial(name, {
    color,
    roughness: rough,
    metalness: metal,
    envMapIntensity: env,
    ...film,
  })
}

/**
 * Vertex colours are switched on first and `settings` spread after them, so a caller can turn them
 * off.
 */
export function reflectingMaterial(name: string, settings: Overrides): Material {
  return named(name, () => useSkyReflection(new MeshStandardMaterial({ vertexColors: true, ...settings })))
}

export function kitchenDecalMaterial(
  name: string,
  map: Texture,
  color: string,
  overrides: Overrides = {},
): Material {
  // An offset of 4 against the gloss film's 2 lets a decal show over a film on the same plane.
  // Depth isn't written, so overlapping decals don't cut holes in one another. `overrides` comes
  // after all this and can undo it.
  const decal = { transparent: true, depthWrite: false, roughness: 0.8, envMapIntensity: 0, ...drawnOver(4) }
  return named(
    name,
    () => new MeshStandardMaterial({ map, color, vertexColors: true, ...decal, ...overrides }),
  )
}

export function kitchenCutoutMaterial(
  name: string,
  map: Texture,
  overrides: MeshLambertMaterialParameters = {},
): Material {
  // Texels with alpha under 0.5 are discarded, not blended, so crossing leaves need no sorting and
  // still write depth. Both faces are drawn because a leaf is a single sheet, and `frondStrip`
  // winds its two halves opposite ways.
  return named(
    name,
    () =>
      new MeshLambertMaterial({ map, vertexColors: true, alphaTest: 0.5, side: DoubleSide, ...overrides }),
  )
}

/**
 * These are functions and not constants, so importing the module paints no texture and builds no
 * material.
 */
export const castIronMaterial = () =>
  kitchenTexturedMaterial('fonte', castIronTexture(), { roughness: 0.78, metalness: 0.35 })
export const nickelMaterial = () => facetedMaterial('nickel', '#9a988e', 0.28, 0.7)
export const kitchenBrassMaterial = () => facetedMaterial('laiton', '#a07c34', 0.3, 0.7)
export const copperMaterial = () => kitchenMaterial('cuivre', '#9a5a32', { roughness: 0.32, metalness: 0.6 })
export const steelMaterial = () => facetedMaterial('acier', '#5a5852', 0.35, 0.7)
export const groundEdgeMaterial = () => facetedMaterial('fil', '#9a9890', 0.25, 0.8)
export const boneHandleMaterial = () => facetedMaterial('manche-os', '#c8bc98')

export const oakMaterial = () => kitchenTexturedMaterial('chêne', oakTexture(), { roughness: 0.5 })
export const paintedWoodMaterial = () =>
  kitchenTexturedMaterial('bois-peint', paintedWoodTexture(), { roughness: 0.85 })
export const wallTileMaterial = () =>
  kitchenTexturedMaterial('faïence', wallTileTexture(), { roughness: 0.25 })
export const teaTowelMaterial = () =>
  kitchenTexturedMaterial('torchon', teaTowelTexture(), { roughness: 0.95, side: DoubleSide })
export const porcelainMaterial = () => kitchenMaterial('porcelaine', '#e4dfd2', { roughness: 0.2 })
export const plateMaterial = () => roundTexturedMaterial('assiettes', plateAtlas(), 0.2)

export const boneMaterial = () => kitchenMaterial('os', '#e2d6bc', { roughness: 0.5 })
export const fatMaterial = () => roundTexturedMaterial('gras', fatTexture(), 0.5)
export const cutFaceMaterial = () => roundTexturedMaterial('coupe', cutFaceTexture(), 0.38)
export const freshBloodMaterial = () =>
  kitchenGlossMaterial('sang-frais', '#4a0606', { rough: 0.04, env: 0.7 })
export const driedBloodMaterial = () => facetedMaterial('sang-séché', '#2a0806', 0.5)

/**
 * The key holds the name alone, neither colour nor settings. Two calls that want different looks
 * must therefore use different names.
 */
function named(name: string, make: () => Material): Material {
  return finalMaterial(`final:meuble:cuisine:${name}`, make)
}

/**
 * Negative offsets bring the surface nearer in the depth test without moving its vertices: 2 steps
 * give a factor and units of -2.
 */
function drawnOver(steps: number): Overrides {
  return { polygonOffset: true, polygonOffsetFactor: -steps, polygonOffsetUnits: -steps }
}
