// Blood, wherever it lies: wet, but too thick and dark to take on the colour of the sky.
import type { MeshStandardMaterial } from 'three'
import { setWetness, type WetOptions, wetMaterial } from '../shared/wet'

const WETNESS = 0.4

export function bloodMaterial(options: WetOptions): MeshStandardMaterial {
  const material = wetMaterial(options)
  setWetness(material, WETNESS)
  return material
}
