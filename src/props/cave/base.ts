// What all the cellar's materials start from: their plain settings, the room that wet things mirror, and noise.

import {
  EquirectangularReflectionMapping,
  type Material,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  NoColorSpace,
  type Texture,
} from 'three'
import { canvas2d } from '../../shared/canvas'
import { rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { fbm, makeTexture } from '../../world/textures/tex'
import { finalMaterial, smoothCopy } from '../final'
import { Brush } from '../manoir-tex'

export type Look = MeshStandardMaterialParameters

/** x, y, size and colour of the lamps in the mirrored room. */
// biome-ignore format: a table
const LAMPS = [
  [22, 16, 9, '255,190,120'], [70, 12, 7, '255,90,50'], [104, 20, 6, '220,200,170'], [46, 24, 4, '255,150,90'],
  [8, 26, 5, '255,170,110'], [88, 27, 6, '255,120,70'], [118, 9, 5, '255,200,150'], [58, 19, 3, '230,220,200'],
  [34, 28, 3, '255,140,80'],
] as const

/** A room's floor is drawn a little forward; what lies millimetres above it must be too, or it would sink in. */
export const ON_FLOOR: Look = { polygonOffset: true, polygonOffsetFactor: -3, polygonOffsetUnits: -3 }

let envMap: Texture | undefined
let noise: Texture | undefined

export function namedCellarMaterial<M extends Material>(name: string, make: () => M): M {
  return finalMaterial(`final:cave:${name}`, make)
}

/** A new material every time. */
export function cellarStandard(look: Look = {}): MeshStandardMaterial {
  return new MeshStandardMaterial({
    vertexColors: true,
    flatShading: true,
    roughness: 0.8,
    metalness: 0,
    envMapIntensity: 0,
    ...look,
  })
}

export function cellarMaterial(name: string, color: string, look: Look = {}): MeshStandardMaterial {
  return namedCellarMaterial(name, () => cellarStandard({ color, ...look }))
}

export function mirroring(envMapIntensity: number): Look {
  return { envMap: cellarEnvMap(), envMapIntensity }
}

/** Three unrelated noises, one a channel. */
export function cellarNoiseTexture(): Texture {
  if (noise) return noise
  noise = smoothCopy(
    makeTexture('cave:bruit', 64, () => {
      const [r, g, b] = [fbm(5101, 4, 4), fbm(5102, 8, 3), fbm(5103, 2, 4)]
      return (u, v) => [255 * r(u, v), 255 * g(u, v), 255 * b(u, v)]
    }),
  )
  noise.colorSpace = NoColorSpace
  return noise
}

function cellarEnvMap(): Texture {
  if (envMap) return envMap
  const { canvas, ctx } = canvas2d(256, 128)
  const brush = new Brush(ctx, 256, 128)
  const R = rng(5001)
  brush.gradient(['#1e1814', '#16110e', '#2a1e16', '#0c0a08', '#030202'], [0, 0.3, 0.46, 0.53, 1])
  for (let k = 0; k < 14; k++) {
    const x = 256 * R()
    brush.rect(`rgba(60,44,32,${0.25 + 0.25 * R()})`, x, 10 + 20 * R(), 6 + 10 * R(), 40)
  }
  for (const [x, y, size, rgb] of LAMPS) {
    const fading = [1, 0.9, 0.25, 0].map(alpha => `rgba(${rgb},${alpha})`)
    brush.glow(2 * x, 2 * y, 0, 2.2 * 1.6 * size, fading, [0, 0.18, 0.45, 1])
  }
  envMap = canvasTexture(canvas, { filter: 'smooth', name: 'cave:reflets' })
  envMap.mapping = EquirectangularReflectionMapping
  return envMap
}
