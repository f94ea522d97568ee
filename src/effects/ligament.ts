// The wet fibre that holds monsters together and creeps out of the meteorite: its colours and its one material.
import { Color, DoubleSide, type MeshStandardMaterial } from 'three'
import { wetMaterial } from '../shared/wet'

/** Shared by everybody: read them, never write into them. */
export const LIGAMENT_COLORS = {
  dark: new Color('#381310'),
  red: new Color('#5c1d16'),
  mid: new Color('#4b3542'),
  mid2: new Color('#3a2c37'),
  tip: new Color('#b2a28c'),
  tip2: new Color('#8c7f71'),
  skin: new Color('#4a3540'),
  vein: new Color('#2f2a36'),
} as const

let material: MeshStandardMaterial | undefined

/** Takes its colour from the vertices, and needs no normals. */
export function ligamentMaterial(): MeshStandardMaterial {
  material ??= wetMaterial({
    name: 'ligaments',
    vertexColors: true,
    flatShading: true,
    roughness: 0.42,
    envMapIntensity: 0.3,
    side: DoubleSide,
  })
  return material
}
