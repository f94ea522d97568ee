// The passage through the dome's airlock: one at a time, and sprayed in the middle.
import { TAU } from '../../shared/maths'
import { groundDistance } from '../monsters/senses'
import type { Airlock, MapNpc, PositionXZ } from '../types'

/** Half the passage's length and width; the next one waits at its end, so far aside. */
const PASSAGE = { along: 3.6, across: 1.4, aside: 1.1 }
/** Metres from the middle at which one is out again, and at which the jets start. */
const OUT = 3.2
const UNDER_JETS = 0.5

const _spot = { x: 0, z: 0 }

export function leaveAirlock(sas: Airlock | null, npc: MapNpc): void {
  if (sas && groundDistance(npc, sas.mid) <= OUT) return
  npc.deconned = false
  if (sas?.owner === npc && !npc.decon) sas.owner = null
}

/** Whoever is called away from his round leaves the airlock to the next, and its jets off. */
export function abandonAirlock(sas: Airlock | null, npc: MapNpc): void {
  if (npc.decon) {
    endSpraying(sas, npc)
    npc.wait = 0
  }
  if (sas?.owner === npc) sas.owner = null
}

/** Takes the airlock when the way to `goal` leads through it; answers where to wait when somebody else has it. */
export function claimAirlock(sas: Airlock, npc: MapNpc, goal: PositionXZ): PositionXZ | null {
  const { mid, dir } = sas
  const along = (npc.x - mid.x) * dir.x + (npc.z - mid.z) * dir.z
  const across = (npc.z - mid.z) * dir.x - (npc.x - mid.x) * dir.z
  const beyond = (goal.x - mid.x) * dir.x + (goal.z - mid.z) * dir.z
  if (Math.abs(along) >= PASSAGE.along || Math.abs(across) >= PASSAGE.across || beyond * along > 0.01)
    return null
  sas.owner ??= npc
  if (sas.owner === npc) return null
  const end = along < 0 ? -PASSAGE.along : PASSAGE.along
  _spot.x = mid.x + dir.x * end - dir.z * PASSAGE.aside
  _spot.z = mid.z + dir.z * end + dir.x * PASSAGE.aside
  return _spot
}

/** True when the jets have just started on him. */
export function startSpraying(sas: Airlock, npc: MapNpc): boolean {
  if (sas.owner !== npc || npc.deconned || groundDistance(npc, sas.mid) >= UNDER_JETS) return false
  npc.wait = npc.decon = 5 + 2 * npc.R()
  npc.deconT = 0
  npc.deconYaw = npc.yaw
  npc.deconned = true
  sas.spraying++
  if (npc.goal === sas.mid) npc.goal = null
  return true
}

/** He turns through a half circle and back. */
export function beSprayed(sas: Airlock | null, npc: MapNpc, step: number): void {
  const { decon, deconT = 0, deconYaw = 0 } = npc
  if (!decon) return
  npc.deconT = deconT + step
  npc.yaw = deconYaw + (Math.PI * (1 - Math.cos((TAU * npc.deconT) / decon))) / 2
  if (npc.wait > 0) return
  npc.yaw = deconYaw
  endSpraying(sas, npc)
}

function endSpraying(sas: Airlock | null, npc: MapNpc): void {
  npc.decon = 0
  if (sas) sas.spraying = Math.max(0, sas.spraying - 1)
}
