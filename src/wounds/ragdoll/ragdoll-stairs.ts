// Who falls on a staircase lies on its slope, and between its two sides. Its steps, balusters and handrails are no walls
// for him: they would push him up again. The engine tells which staircases there are.
import { Vector3 } from 'three'
import { fromBuildingLocal, toBuildingLocal } from '../../world/geo'
import { flightAt, stepsBelow } from '../../world/indoors/flights'
import type { StairsRecord } from '../../world/types'
import type { Obstacle } from '../blood/obstacles'

/** Metres by which the handrails stand in from the sides. */
const RAIL = 0.1
/** Who is this far below the steps lies beside them. */
const BESIDE = 0.45
/** From the face of a step or a newel into it. */
const INTO = 0.1

/** A point of an upright surface. */
type Face = Pick<Obstacle, 'point' | 'normal'>

const _inside = new Vector3()

let _stairs: readonly StairsRecord[] = []

/** For the whole page. */
export function setStairs(stairs: readonly StairsRecord[]): void {
  _stairs = stairs
}

/** The flight that carries what is at a point. */
export function flightUnder(at: Vector3): StairsRecord | null {
  const flight = flightAt(_stairs, at)
  return flight && at.y - stepsBelow(flight, at) > -BESIDE ? flight : null
}

/** Whether this is a flight's first step, or a newel, for somebody who lies before it. From beside, a flight is a wall. */
export function isWayOnto({ point, normal }: Face, from: Vector3): boolean {
  const flight = flightUnder(_inside.copy(point).addScaledVector(normal, -INTO))
  return !!flight && Math.abs(toBuildingLocal(flight, from.x, from.z)[0]) < flight.w / 2
}

/** Its two sides, seen from its steps. */
export function sidesOf(flight: StairsRecord): Face[] {
  const [x, z] = fromBuildingLocal(flight, 0, 0)
  return [1, -1].map(side => {
    const [u, v] = fromBuildingLocal(flight, side * (flight.w / 2 - RAIL), 0)
    const point = new Vector3(u, 0, v)
    return { point, normal: new Vector3(x, 0, z).sub(point).normalize() }
  })
}
