// A group's talk: one speaks at a time, and the others turn to him.
import { CLIP_DURATIONS } from '../../../characters/motion/anim'
import { angleDelta, clamp, DEGREES } from '../../../shared/maths'
import { pick, uniform, weightedPick } from '../../../shared/random'
import { jouer, seTaire } from './figure'
import { capVers } from './lieu'
import type { CrowdAgent, CrowdGroup, Foule } from './types'

const VERS_L_ORATEUR = 38 * DEGREES
const PROPOS = [
  ['talk_1', 1],
  ['talk_2', 1],
] as const
const PROPOS_DE_FEMME = [...PROPOS, ['talk_f', 1.4]] as const

const disponible = (a: CrowdAgent) =>
  a.state === 'idle' && !a.ret && a.waveT < 0 && !a.waveDue && a.lookW < 0.3

/**
 * A group without a speaker waits for next, and one with a speaker waits for until. A speaker who
 * is shoved loses his turn at once.
 */
export function converser(foule: Foule, groupe: CrowdGroup): void {
  const { speaker } = groupe
  if (!speaker) {
    if (foule.t >= groupe.next) donnerLaParole(foule, groupe)
    return
  }
  if (speaker.state === 'idle' && foule.t < groupe.until) return
  // Skipped while he stumbles, since the idle clip would cut into the stumble.
  if (speaker.state === 'idle') seTaire(speaker)
  groupe.speaker = null
  groupe.next = foule.t + uniform(foule.rng, 0.4, 1.6)
  for (const a of groupe.members) a.idleH = a.spot!.h
}

function donnerLaParole(foule: Foule, groupe: CrowdGroup): void {
  const { rng, t } = foule
  const candidats = groupe.members.filter(disponible)
  if (!candidats.length) {
    groupe.next = t + 1
    return
  }
  // The last speaker gets another turn at once only when nobody else is free.
  const autres = candidats.filter(a => a !== groupe.last)
  const orateur = pick(rng, autres.length ? autres : candidats)
  const clip =
    rng() < 0.05 ? 'yell' : weightedPick(rng, orateur.c.spec.body.sex >= 0.5 ? PROPOS_DE_FEMME : PROPOS)
  const duree = clip === 'yell' ? Math.min(3.4, CLIP_DURATIONS.yell) : CLIP_DURATIONS[clip]
  jouer(orateur, clip, 0.45)
  orateur.talkName = clip
  orateur.talkEnd = t + duree
  groupe.speaker = groupe.last = orateur
  // The turn ends 0.45 s early, the length of seTaire's fade, so a clip of 5 s is left at 4.55 s
  // while it still moves.
  groupe.until = t + Math.max(1, duree - 0.45)
  for (const a of groupe.members) {
    if (a === orateur) continue
    const { h } = a.spot!
    // At most 38 degrees from the heading of his place, not from the current one, so turns don't
    // add up.
    a.idleH = h + clamp(angleDelta(h, capVers(a, orateur)), -VERS_L_ORATEUR, VERS_L_ORATEUR)
  }
  foule.events.push({ t, ev: 'talk', who: orateur.i, clip })
}
