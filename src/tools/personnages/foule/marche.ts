// One frame of a passer-by's feet: walking, standing, or stumbling after a shove.
import { CLIP_DURATIONS, GAIT_SPEEDS } from '../../../characters/motion/anim'
import { angleDelta, clamp } from '../../../shared/maths'
import { jouer, seTaire } from './figure'
import { deplacer, distance, PORTAILS } from './lieu'
import { tenirSaPlace } from './placement'
import type { CrowdAgent, Foule } from './types'

/** Seconds without progress after which a walker takes another goal. */
const PATIENCE = 6

export function avancer(foule: Foule, a: CrowdAgent, step: number): void {
  if (a.state === 'walk') marcher(foule, a, step)
  else if (a.state === 'idle') rester(foule, a, step)
  else trebucher(foule, a, step)
}

function marcher(foule: Foule, a: CrowdAgent, step: number): void {
  const suivi = Math.min(1, 4 * step)
  a.vx += (a.wantX - a.vx) * suivi
  a.vz += (a.wantZ - a.vz) * suivi
  const vitesse = Math.hypot(a.vx, a.vz)
  pietiner(a, vitesse, step)
  const devie = a.deflT > 0 ? 1 : 0
  a.deflT = Math.max(0, a.deflT - step)
  const dx = a.stand ? 0 : (a.vx + a.deflX * devie) * step
  const dz = a.stand ? 0 : (a.vz + a.deflZ * devie) * step
  const { x, z } = a
  deplacer(foule, a, dx, dz)
  // The share of the step that obstacles left him. Standing divides by zero, but neither NaN nor
  // Infinity is below 0.6, so the braking at the end is skipped.
  const fait = Math.hypot(a.x - x, a.z - z) / Math.hypot(dx, dz)

  if (vitesse > 0.05) tourner(a, Math.atan2(a.vx, a.vz), 6 * step)
  const enAvant = a.vx * Math.sin(a.heading) + a.vz * Math.cos(a.heading)
  // The clip follows the speed along his heading, so a sidestep slows it.
  a.rate = a.stand ? 1 : clamp(enAvant / GAIT_SPEEDS[a.gait], 0.25, 1.6)
  if (!a.ret) progresser(foule, a, step)
  else if (distance(a, a.spot!) <= 0.06) tenirSaPlace(a, a.spot!)
  if (fait < 0.6) {
    // With a fifth of the step done, the speed drops to 0.6 of itself, so he doesn't keep pressing
    // at full speed against what blocks him.
    a.vx *= 0.5 + 0.5 * fait
    a.vz *= 0.5 + 0.5 * fait
  }
}

/** A walker who hardly moves stands, so that he doesn't tread on the spot. */
function pietiner(a: CrowdAgent, vitesse: number, step: number): void {
  const normale = GAIT_SPEEDS[a.gait]
  if (a.stand) {
    // He stops after a while under 0.22 of his pace but starts again only above 0.45, so he
    // doesn't flicker between the two. vx and vz go on following the wish while he stands.
    a.stand = Math.max(vitesse, Math.hypot(a.wantX, a.wantZ)) <= 0.45 * normale
    a.standT = 0
    return
  }
  a.standT = vitesse < 0.22 * normale ? a.standT + step : 0
  // On his way back to a group he never wants to be fast enough to start again.
  a.stand = a.standT > 0.6 && !a.ret
}

function progresser(foule: Foule, a: CrowdAgent, step: number): void {
  const reste = distance(a, foule.portals[a.goal])
  // Only a gain of 0.3 m counts as progress, so pacing to and fro can't reset the clock.
  if (reste < a.best - 0.3) {
    a.best = reste
    a.stallT = 0
  } else a.stallT += step
  if (reste < 0.9 && !a.fadeDir) a.fadeDir = -1
  if (a.stallT <= PATIENCE) return
  // Two to five portals on, so never the same one: from 7 it is 1 to 4.
  a.goal = (a.goal + 2 + Math.floor(4 * foule.rng())) % PORTAILS
  a.best = Infinity
  a.stallT = 0
}

function rester(foule: Foule, a: CrowdAgent, step: number): void {
  a.vx = a.vz = 0
  // A speaker finishes first. The others leave at 0.12 m and marcher ends the walk at 0.06 m,
  // which keeps them from setting off again at once.
  if (a.group && a.group.speaker !== a && distance(a, a.spot!) > 0.12) {
    a.state = 'walk'
    a.ret = true
    a.talkName = null
    a.speed = GAIT_SPEEDS.walk * a.jit
    jouer(a, 'walk', 0.3)
    return
  }
  tourner(a, a.idleH, 2 * step)
  if (a.talkName && foule.t >= a.talkEnd) seTaire(a)
}

function trebucher(foule: Foule, a: CrowdAgent, step: number): void {
  const coup = a.shove!
  coup.t += step
  deplacer(foule, a, a.pushX * step, a.pushZ * step)
  // At 30 frames a second the push keeps 0.8 of itself per frame.
  const reste = Math.max(0, 1 - 6 * step)
  a.pushX *= reste
  a.pushZ *= reste
  if (coup.t < 0.9 * CLIP_DURATIONS.shoved) return
  a.shove = null
  a.pushX = a.pushZ = 0
  // Back to what the shove interrupted; a group member pushed too far from his place then walks
  // back through rester.
  a.state = coup.from
  jouer(a, a.state === 'idle' ? a.idleName : a.gait, 0.4)
}

function tourner(a: CrowdAgent, vers: number, part: number): void {
  a.heading += angleDelta(a.heading, vers) * Math.min(1, part)
}
