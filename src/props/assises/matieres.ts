// The materials of tables, chairs and the piano. Small things share a few of them and carry their own colour
// in their vertices, so that a laid table stays a handful of meshes.

import {
  AdditiveBlending,
  Color,
  DoubleSide,
  type Material,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three'
import type { Triple } from '../../world/types'
import { finalMaterial } from '../final'
import { velvetTexture } from '../manoir-tex'
import { furnitureMaterial } from '../meubles/kit'
import { lampHaloTexture, paintedEnvMap } from './dessins'
import type { TintedMaterial } from './kit'
import {
  breadCrustTexture,
  corrodedIronTexture,
  deskBlotterTexture,
  hamSliceTexture,
  laceDoilyTexture,
  leatherTexture,
  pageEdgeTexture,
  roastSkinTexture,
  tableclothTexture,
  woodGrainTexture,
} from './textures'

/**
 * Supplies the materials for furniture, tableware, food and paper. Calls narrow towards one point:
 * facetedStuff adds flat shading and hands on to smoothStuff, which gives seatingMaterial a
 * factory to run under a prefixed key, so settings that vary must show in the key. Colours that
 * vary take one of two roads: into the key, as for velvet, or into a tint returned beside a common
 * material, as for food and bindings. Ivory, ebony and felt go through furnitureMaterial instead.
 */
type Overrides = MeshStandardMaterialParameters

/** Every binding is this one leather, tinted. */
const BINDING = '#c8bcb0'
const BINDING_LEATHER_BASE = hexToTint(BINDING)
/** Food up to this roughness gleams. */
const GLOSSY = 0.35

export function seatingMaterial<T extends Material>(key: string, make: () => T): T {
  return finalMaterial(`final:meuble:assises:${key}`, make)
}

/** A new material every time. */
function smoothFurnitureMaterial(overrides: Overrides): MeshStandardMaterial {
  // `overrides` is spread last, so it wins over the defaults. Reflections start at zero: a caller
  // who wants them must pass an intensity along with the map, which reflecting does.
  return new MeshStandardMaterial({
    vertexColors: true,
    roughness: 0.5,
    metalness: 0,
    envMapIntensity: 0,
    ...overrides,
  })
}

/** The smooth material of that key; the first call decides its settings. */
export function smoothStuff(key: string, settings: Overrides): MeshStandardMaterial {
  // The settings object is built by the caller before the key is looked at, so a texture function
  // named in it runs on each call.
  return seatingMaterial(key, () => smoothFurnitureMaterial(settings))
}

export function facetedStuff(
  key: string,
  map: Texture,
  roughness: number,
  more: Overrides = {},
): MeshStandardMaterial {
  return smoothStuff(key, { map, roughness, flatShading: true, ...more })
}

export function reflecting(intensity: number): Overrides {
  return { envMap: paintedEnvMap(), envMapIntensity: intensity }
}

/** Linear, as a material's own colour would be. */
function hexToTint(colour: string): Triple {
  const { r, g, b } = new Color(colour)
  return [r, g, b]
}

/** The label only tells the reader what it is. */
export function tintedFoodMaterial(_label: string, colour: string, roughness = 0.5): TintedMaterial {
  // The roughness asked for is only a switch between two shared materials: 0.32 gets the gleaming
  // one at 0.28, 0.45 the matt one at 0.7. A value between them can't be had here.
  const mat =
    roughness <= GLOSSY
      ? smoothStuff('mets-luisants', { roughness: 0.28, ...reflecting(0.6) })
      : smoothStuff('mets-mats', { roughness: 0.7 })
  return { tinted: true, tint: hexToTint(colour), mat }
}

export function twoSidedTintMaterial(_label: string, colour: string): TintedMaterial {
  const mat = smoothStuff('teinte-deux-faces', { roughness: 0.85, flatShading: true, side: DoubleSide })
  return { tinted: true, tint: hexToTint(colour), mat }
}

export function bindingLeatherMaterial(colour: string): TintedMaterial {
  // The leather texture already carries BINDING, and the tint multiplies it, so the base is
  // divided out first: BINDING itself gives [1, 1, 1], a brighter colour gives values above 1. The
  // loose array from map is unpacked and packed again to satisfy Triple.
  const [r, g, b] = hexToTint(colour).map((value, i) => value / BINDING_LEATHER_BASE[i])
  return { tinted: true, tint: [r, g, b], mat: facetedStuff('cuir-reliure', leatherTexture(BINDING), 0.55) }
}

export const blackLacquerMaterial = () =>
  smoothStuff('laque-noire', { color: '#0a0909', roughness: 0.12, ...reflecting(1.5) })
export const mahoganyGrainMaterial = () => facetedStuff('acajou-fil', woodGrainTexture('#3a1c10', 9401), 0.42)
export const oakGrainMaterial = () => facetedStuff('chêne-fil', woodGrainTexture('#5a3a20', 9411), 0.55)
export const corrodedIronMaterial = () =>
  facetedStuff('fer-rouillé', corrodedIronTexture(), 0.72, { metalness: 0.45 })
export const ivoryMaterial = () => furnitureMaterial('assises:ivoire', '#e2d8bc', { roughness: 0.32 })
export const ebonyMaterial = () => furnitureMaterial('assises:ébène', '#0e0c0c', { roughness: 0.25 })
export const feltMaterial = () => furnitureMaterial('assises:feutre', '#1c1414', { roughness: 1 })

export const porcelainMaterial = () =>
  smoothStuff('porcelaine', { color: '#e6e2d6', roughness: 0.22, ...reflecting(0.9) })
export const silverMaterial = () =>
  smoothStuff('argent', {
    color: '#a8a69e',
    roughness: 0.3,
    metalness: 0.85,
    side: DoubleSide,
    ...reflecting(1.3),
  })
/**
 * No depth is written, so glass drawn first doesn't hide what stands behind or inside it; both
 * faces are drawn because the far wall shows through.
 */
export const clearGlassMaterial = () =>
  smoothStuff('verre', {
    color: '#d4e2de',
    roughness: 0.04,
    metalness: 0.1,
    transparent: true,
    opacity: 0.28,
    depthWrite: false,
    side: DoubleSide,
    ...reflecting(1.8),
  })
export const bottleGlassMaterial = () =>
  smoothStuff('verre-bouteille', { color: '#18280f', roughness: 0.08, ...reflecting(1.8) })

export const wineMaterial = () =>
  smoothStuff('vin', { color: '#3c0610', roughness: 0.06, ...reflecting(1.2) })
export const inkMaterial = () => tintedFoodMaterial('encre', '#060508', 0.05)
export const smoothBoneMaterial = () => smoothStuff('os-lisse', { color: '#d6caa8', roughness: 0.6 })
export const roastSkinMaterial = () => smoothStuff('peau-rôtie', { map: roastSkinTexture(), roughness: 0.38 })
export const breadCrustMaterial = () => smoothStuff('croûte', { map: breadCrustTexture(), roughness: 0.75 })
export const hamSliceMaterial = () =>
  smoothStuff('tranche-jambon', { map: hamSliceTexture(), roughness: 0.45 })

export const pageEdgeMaterial = () => facetedStuff('tranche', pageEdgeTexture(), 0.85)
export const deskBlotterMaterial = (colour: string) =>
  facetedStuff(`sous-main:${colour}`, deskBlotterTexture(colour), 0.6)
export const tableclothMaterial = () => facetedStuff('nappe', tableclothTexture(), 0.95, { side: DoubleSide })
export const seatingVelvetMaterial = (colour: string) =>
  smoothStuff(`velours:${colour}`, { map: velvetTexture(colour), roughness: 0.95 })
/**
 * alphaTest cuts the holes out of the lace pixel by pixel, so it needs no blending and no sorting.
 */
export const laceDoilyMaterial = () =>
  facetedStuff('dentelle', laceDoilyTexture(), 1, { alphaTest: 0.5, side: DoubleSide })

/**
 * A basic material, unlit, so it skips smoothStuff. Its light is added to what is behind it, and
 * since it writes no depth it can't blot out things drawn later.
 */
export function lampHaloMaterial(): MeshBasicMaterial {
  const added = { transparent: true, opacity: 0.32, blending: AdditiveBlending, depthWrite: false }
  return seatingMaterial(
    'halo-lampe',
    () => new MeshBasicMaterial({ map: lampHaloTexture(), color: '#ffd8a0', ...added }),
  )
}
