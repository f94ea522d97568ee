// The scarecrow's crow. Its material turns its head, pecks and flaps.

import { type BufferGeometry, ConeGeometry, SphereGeometry } from 'three'
import type { Triple } from '../../../world/types'
import {
  boxAt,
  type Collector,
  clockedMaterial,
  crowPatch,
  patchedBricMaterial,
  QUARTER,
  remapUv,
  SIDES,
  shifted,
} from '../kit'

/**
 * These numbers are written into the u coordinate of each vertex, which lets one material tell the
 * parts of the bird apart.
 */
const [BODY, HEAD, LEFT_WING, RIGHT_WING] = [0, 1, 2, 3]
const FEATHERS = { color: '#17151b', flatShading: true, roughness: 0.42, metalness: 0.15 }

/** It faces −z. The perch is written into the material, so there is one perch. */
export function addCrow(parts: Collector, perch: Triple): void {
  // Three points fixed relative to the perch: one between body and head, and one near the front of
  // each wing.
  const patch = crowPatch(
    shifted(perch, 0, 0.1, -0.05),
    shifted(perch, -0.035, 0.1, -0.02),
    shifted(perch, 0.035, 0.1, -0.02),
  )
  const material = patchedBricMaterial('final:bric:corbeau', () => clockedMaterial(FEATHERS), patch)
  // Shapes are modelled with the feet at the origin and moved to the perch last. The shading
  // heights are therefore taken from the perch as well, not from the ground.
  const add = (id: number, shape: BufferGeometry) =>
    parts.add(remapUv(shape, () => [id, 0]).translate(...perch), material, {
      y0: perch[1] - 0.3,
      y1: perch[1] + 0.2,
      dark: 0.7,
    })
  const wing = (x: number) =>
    new SphereGeometry(1, 6, 4).scale(0.012, 0.036, 0.1).rotateX(0.35).translate(x, 0.085, 0.03)

  // The tilt of 0.35 lowers the tail end and lifts the breast; the wings use the same angle so
  // that they lie along the body.
  add(BODY, new SphereGeometry(1, 8, 6).scale(0.045, 0.05, 0.095).rotateX(0.35).translate(0, 0.075, 0.005))
  add(BODY, boxAt(0.05, 0.01, 0.1).rotateX(0.55).translate(0, 0.045, 0.1))
  for (const side of SIDES) add(BODY, boxAt(0.005, 0.05, 0.005, 0.014 * side, 0.025, -0.005))
  for (const side of SIDES) add(BODY, boxAt(0.008, 0.004, 0.04, 0.014 * side, 0.002, -0.012))
  add(HEAD, new SphereGeometry(0.032, 7, 5).scale(1, 1, 1.15).translate(0, 0.125, -0.075))
  // A cone points up the y axis; this turn aims its tip at −z, the way the bird faces.
  add(HEAD, new ConeGeometry(0.011, 0.055, 5).rotateX(-QUARTER).translate(0, 0.118, -0.128))
  add(LEFT_WING, wing(-0.045))
  add(RIGHT_WING, wing(0.045))
}
