// Sizes and small functions that every wound shares.
import { Vector3 } from 'three'
import { ramp } from '../shared/maths'
import type { Calibre } from './types'

export const CALIBRES: readonly Calibre[] = [1, 2, 3, 4]

/** Half the side of an impact mark at calibre 1, in metres. */
export const RING_RADIUS = 0.026
/** Radius of a bullet's channel for each unit of calibre: the mark's transparent middle. */
export const CHANNEL_RADIUS = (19 / 32) * RING_RADIUS
/** A bullet leaves a wider hole than it makes going in. */
export const EXIT_FACTOR = 1.25
/** How far a bullet that stays in the body gets past its entry. */
export const BLIND_DEPTH = 0.12

/** Rises smoothly from 0 to 1, and stays there. */
export const ease = ramp

const _reste = new Vector3()

/**
 * `v` without its part along `axis`, at length 1; both may have any length. A `v` that lies along the axis
 * gives way to the world's up, or to x when the axis is steep.
 */
export function perpendicularUnit(v: Vector3, axis: Vector3, out = new Vector3()): Vector3 {
  const longueur = axis.lengthSq()
  if (!longueur) return out.copy(v).normalize()
  const sansAxe = (p: Vector3) => _reste.copy(p).addScaledVector(axis, -p.dot(axis) / longueur)
  if (sansAxe(v).lengthSq() <= 1e-12 * v.lengthSq())
    sansAxe(axis.y * axis.y < 0.81 * longueur ? _haut : _droite)
  return out.copy(_reste).normalize()
}

const _haut = new Vector3(0, 1, 0)
const _droite = new Vector3(1, 0, 0)
