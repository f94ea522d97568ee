// What a polished floor or a puddle reflects. The reflections and the batching of rooms must agree on it.

import { AdditiveBlending, type Color, type Material } from 'three'

/** Metres: smaller, flatter or thinner pieces are left out of a floor's reflection. */
export const MIRROR_THRESHOLDS = {
  /** bounding radius */
  small: 0.3,
  /** height above the floor */
  flat: 0.06,
  /** smallest side */
  thin: 0.1,
  /** height of a thin piece's bottom above the floor */
  hung: 0.6,
} as const

/** True for what shines by itself: flames, screens, lamp glass. */
export function isEmissiveMaterial(material: Material | null | undefined): boolean {
  if (!material) return false
  if (material.blending === AdditiveBlending) return true
  const m = material as Material & {
    isMeshBasicMaterial?: boolean
    emissive?: Color
    emissiveIntensity?: number
  }
  if (m.isMeshBasicMaterial && !m.transparent) return true
  return !!m.emissive && m.emissive.r + m.emissive.g + m.emissive.b > 0 && (m.emissiveIntensity ?? 1) > 0
}
