// The named materials of the rooms' dressing, and the glass of their windows.

import {
  DoubleSide,
  type Material,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three'
import { smokedGlassMaterial } from '../../effects/air/vitre'
import { finalMaterial } from '../final'
import {
  ashlarBumpMap,
  ashlarTexture,
  bumpMapOf,
  cobwebTexture,
  FLOOR_TEXTURES,
  flagstoneBumpMap,
  plasterCeilingTexture,
  velvetTexture,
  WALLPAPERS,
  wainscotTexture,
} from '../manoir-tex'
import type { FloorKind, WallSkin } from './style'

/** Polish of the floors that reflect. */
export const FLOOR_GLOSS: Readonly<Partial<Record<FloorKind, number>>> = {
  marbre: 0.95,
  cuisine: 0.6,
  ciment: 0.45,
  parquet: 0.4,
}

const FACETED = { vertexColors: true, flatShading: true }

export const MANOR_MATERIALS = {
  floor: (kind: FloorKind) => named(`sol:${kind}`, () => floorMaterial(kind)),
  wall: (kind: WallSkin) =>
    named(`mur:${kind}`, () => {
      if (kind === 'pierre') return ashlar()
      return kind === 'planches'
        ? embossed(FLOOR_TEXTURES.planches(), 0.95, 3)
        : embossed(WALLPAPERS[kind](), 0.95, 1.2)
    }),
  wains: (tone: string) => named(`lambris:${tone}`, () => embossed(wainscotTexture(tone), 0.6, 2.5)),
  trim: (colour: string) =>
    plain(`moulure:${colour}`, { ...FACETED, color: colour, roughness: 0.55, envMapIntensity: 0 }),
  plaster: () => named('plâtre', () => embossed(plasterCeilingTexture(), 1, 1.5)),
  stone: () => named('pierre', ashlar),
  drape: (colour: string) =>
    named(`rideau:${colour}`, () =>
      manorMaterial(velvetTexture(colour), { roughness: 0.95, side: DoubleSide }),
    ),
  brass: () =>
    plain('laiton', { ...FACETED, color: '#8a6a2a', roughness: 0.4, metalness: 0.7, envMapIntensity: 0.3 }),
  iron: () => plain('fer', { ...FACETED, color: '#1e1c1a', roughness: 0.6, metalness: 0.5 }),
  glass: () => plain('verrière', { color: '#0e161c', roughness: 0.15, metalness: 0.4, envMapIntensity: 0.6 }),
  wax: () => plain('cire', { ...FACETED, color: '#d8d0b8', roughness: 0.5 }),
  web: () =>
    named(
      'toile',
      () =>
        new MeshBasicMaterial({
          map: cobwebTexture(),
          transparent: true,
          opacity: 0.8,
          depthWrite: false,
          side: DoubleSide,
          forceSinglePass: true,
        }),
    ),
}

export function manorMaterial(
  map: Texture,
  overrides: MeshStandardMaterialParameters = {},
): MeshStandardMaterial {
  return new MeshStandardMaterial({
    ...FACETED,
    map,
    roughness: 0.9,
    metalness: 0,
    envMapIntensity: 0,
    ...overrides,
  })
}

let _windowGlass: Material | undefined

export function windowGlass(): Material {
  if (!_windowGlass) {
    _windowGlass = smokedGlassMaterial({
      color: '#0e1620',
      opacity: 0.55,
      roughness: 0.04,
      envMapIntensity: 2.6,
    })
    _windowGlass.name = 'final:vitre-fenêtre'
  }
  return _windowGlass
}

/** The page's one material "final:manoir:" + key. */
export function named<M extends Material>(key: string, make: () => M): M {
  return finalMaterial(`final:manoir:${key}`, make)
}

function plain(key: string, parameters: MeshStandardMaterialParameters): MeshStandardMaterial {
  return named(key, () => new MeshStandardMaterial(parameters))
}

function embossed(map: Texture, roughness: number, bumpScale: number): MeshStandardMaterial {
  return manorMaterial(map, { roughness, bumpMap: bumpMapOf(map), bumpScale })
}

function ashlar(): MeshStandardMaterial {
  return manorMaterial(ashlarTexture(), { roughness: 0.95, bumpMap: ashlarBumpMap(), bumpScale: 6 })
}

function floorMaterial(kind: FloorKind): MeshStandardMaterial {
  const map = FLOOR_TEXTURES[kind]()
  const material = kind === 'marbre' ? embossed(map, 0.35, 0.8) : embossed(map, 0.8, 2)
  if (kind === 'dalles') material.setValues({ bumpMap: flagstoneBumpMap(), bumpScale: 5 })
  // in front of the builder's own slab, 4 mm below
  material.setValues({ polygonOffset: true, polygonOffsetFactor: -2, polygonOffsetUnits: -2 })
  if (FLOOR_GLOSS[kind]) material.userData.lustre = FLOOR_GLOSS[kind]
  return material
}
