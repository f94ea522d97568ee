// Where Dada hears a thing from: how far off it is, and on which side of the picture that the player looks at.
import type { Vector3Like } from 'three'
import type { Ecoute } from './types'

/** A metre of height counts as two: there is a floor between. */
const ETAGE = 2
/** How far to a side a sound goes, and metres within which it comes nearer to the middle. */
const COTE = { large: 0.8, pres: 1.5 }

export function oreille({ P }: Ecoute, at: Vector3Like): { distance: number; pan: number } {
  const { x, y, z } = P.dada.root.position
  const [dx, dz] = [at.x - x, at.z - z]
  const loin = Math.hypot(dx, dz)
  const { elements } = P.vp.camera.matrixWorld
  const droite = (dx * elements[0] + dz * elements[2]) / Math.hypot(elements[0], elements[2])
  return {
    distance: loin + ETAGE * Math.abs(at.y - y),
    pan: (COTE.large * droite) / Math.max(loin, COTE.pres),
  }
}
