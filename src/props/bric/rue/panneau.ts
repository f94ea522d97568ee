// A painted sign on two posts: the town's, a warning knocked askew, the sect's with its offerings, or a path's.

import type { Group } from 'three'
import {
  addCandles,
  bricParts,
  canvasTex,
  facingQuad,
  finishBricModel,
  BRIC_MATERIALS as M,
  placeSkullAt,
  SIDES,
  SIGN_PAINTERS,
  signMaterial,
} from '../kit'

// biome-ignore format: x, z, y, height
const CANDLES = [[-0.3, -0.25, 0, 0.18], [0.1, -0.3, 0, 0.12], [0.35, -0.2, 0, 0.22]]

export function buildSignboard(variant: number): Group {
  const parts = bricParts(5000 + variant)
  const [lean, tilt] = variant === 1 ? [0.03, 0.04] : [0, 0]
  const key = `enseigne:${variant}`
  for (const side of SIDES) parts.box(0.09, 1.9, 0.09, 0.65 * side, 0.95, 0.06, M.dead(), { rz: lean * side })
  parts.box(1.56, 0.68, 0.04, 0, 1.4, 0.02, M.plank(), { rz: tilt })
  parts.add(
    facingQuad(1.5, 0.62).rotateZ(tilt).translate(0, 1.4, -0.002),
    signMaterial(key, () => canvasTex(key, 128, 52, SIGN_PAINTERS[variant])),
  )
  if (variant === 2) {
    addCandles(parts, CANDLES)
    placeSkullAt(parts, 0.6, 0, -0.3, 1, 0.3)
  }
  return finishBricModel(parts, 'panneau', { r: 0.25 })
}
