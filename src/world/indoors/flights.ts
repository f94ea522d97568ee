// Where somebody is on a staircase: what keeps the camera out of it, and the dead on its steps.

import type { Vector3 } from 'three'
import { lerp, saturate } from '../../shared/maths'
import { toBuildingLocal } from '../geo'
import type { StairsRecord } from '../types'

/** Metres above its steps to which a flight reaches. Those that lead down are a slab, all others closed to the floor. */
const FLIGHT = { height: 2, slab: 0.3 }

/** The flight that a point lies over, or in. */
export function flightAt(stairs: readonly StairsRecord[], at: Vector3): StairsRecord | null {
  const { x, y, z } = at
  for (const flight of stairs) {
    const { w, d, e0, e1 } = flight
    if (Math.abs(x - flight.x) + Math.abs(z - flight.y) > w + d) continue
    const [lx, lz] = toBuildingLocal(flight, x, z)
    if (Math.abs(lx) > w / 2 || Math.abs(lz) > d / 2) continue
    const top = stepsBelow(flight, at)
    if (y > (e1 > e0 ? e0 : top - FLIGHT.slab) && y < top + FLIGHT.height) return flight
  }
  return null
}

/** Metres from a point down to the steps below it, negative inside a staircase; infinite where there is none. */
export function aboveSteps(stairs: readonly StairsRecord[], at: Vector3): number {
  const flight = flightAt(stairs, at)
  return flight ? at.y - stepsBelow(flight, at) : Infinity
}

/** The height of the steps there; before and behind a flight, that of the floors which it joins. */
export function stepsBelow(flight: StairsRecord, { x, z }: Vector3): number {
  const [, lz] = toBuildingLocal(flight, x, z)
  return lerp(flight.e0, flight.e1, saturate(0.5 - lz / flight.d))
}

/** The height of the line that joins the edges of its steps: on them lies who is longer than a step. */
export function edgesBelow(flight: StairsRecord, { x, z }: Vector3): number {
  const { o, d, e0, e1, n } = flight
  const [, lz] = toBuildingLocal(flight, x, z)
  const steps = o.kind === 'rampe' || e1 < e0 || lz > d / 2 ? 0 : 1
  return lerp(e0, e1, saturate(0.5 - lz / d + steps / n))
}
