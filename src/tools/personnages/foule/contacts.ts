// Passers-by who touch: they are moved apart, and when they meet fast the slower one stumbles.
import { jouer } from './figure'
import { clePaire, deplacer, distance, RAYON } from './lieu'
import type { CrowdAgent, Foule } from './types'

/** Closing speeds that make a shove, in metres a second. */
const CHOC = 1.3
/**
 * The lower threshold for a pair marked `careless`, until one second after its `until`.
 */
const CHOC_DISTRAIT = 0.5
const REPOS_PAIRE = 5
const REPOS_VICTIME = 2

const vitesseDe = (a: CrowdAgent) => Math.hypot(a.vx, a.vz)
/** Positive when `b` is on the left of `a`. */
const coteDe = (a: CrowdAgent, b: CrowdAgent) =>
  (b.x - a.x) * Math.cos(a.heading) - (b.z - a.z) * Math.sin(a.heading)

/**
 * Visits each pair once. Agents are moved at once, so later pairs see the new positions.
 */
export function contacts(foule: Foule): void {
  const { agents } = foule
  for (let i = 0; i < agents.length; i++) {
    for (let k = i + 1; k < agents.length; k++) {
      if (agents[i].fade >= 0.5 && agents[k].fade >= 0.5) toucher(foule, agents[i], agents[k])
    }
  }
}

function toucher(foule: Foule, a: CrowdAgent, b: CrowdAgent): void {
  const d = distance(a, b)
  // An overlap of up to 4% is left alone.
  if (d >= 2 * RAYON * 0.96) return
  // Two agents on the same spot have no direction between them; x is taken, which avoids a
  // division by zero.
  const nx = d > 0 ? (b.x - a.x) / d : 1
  const nz = d > 0 ? (b.z - a.z) / d : 0
  // The relative speed along the line from `a` to `b`, positive when they close in: 1 against -0.5
  // head-on gives 1.5, above `CHOC`.
  if (seHeurtent(foule, a, b, (a.vx - b.vx) * nx + (a.vz - b.vz) * nz)) {
    foule.pairCool.set(clePaire(a, b), foule.t + REPOS_PAIRE)
    if (vitesseDe(a) <= vitesseDe(b)) bousculer(foule, a, b, -nx, -nz)
    else bousculer(foule, b, a, nx, nz)
  }
  // Each takes half the overlap. An idle agent stays put unless both are idle; a victim just
  // shoved is no longer idle and moves.
  const recul = (2 * RAYON - d) / 2
  if (a.state !== 'idle' || b.state === 'idle') deplacer(foule, a, -nx * recul, -nz * recul)
  if (b.state !== 'idle' || a.state === 'idle') deplacer(foule, b, nx * recul, nz * recul)
}

function seHeurtent(foule: Foule, a: CrowdAgent, b: CrowdAgent, approche: number): boolean {
  if (a.shove || b.shove || a.cool > 0 || b.cool > 0) return false
  const cle = clePaire(a, b)
  const paire = foule.pairs.get(cle)
  const distraits = paire?.careless && foule.t <= paire.until + 1
  return approche > (distraits ? CHOC_DISTRAIT : CHOC) && (foule.pairCool.get(cle) ?? 0) <= foule.t
}

/** (nx, nz) is the unit vector from the one who shoves to his victim. */
function bousculer(foule: Foule, victime: CrowdAgent, auteur: CrowdAgent, nx: number, nz: number): void {
  const side = coteDe(victime, auteur) > 0 ? 'L' : 'R'
  const walking = vitesseDe(victime) > 0.35
  // Must come before the assignment below, which overwrites the state kept in `from`.
  victime.shove = { t: 0, side, walking, from: victime.state }
  Object.assign(victime, {
    state: 'shoved',
    cool: REPOS_VICTIME,
    stand: false,
    standT: 0,
    talkName: null,
    waveT: -1,
  })
  // A walking victim keeps part of its own speed: with `nx` 1 and `vx` 1 the push is 1.2, while a
  // standing one gets 0.45.
  victime.pushX = walking ? 0.9 * nx + 0.3 * victime.vx : 0.45 * nx
  victime.pushZ = walking ? 0.9 * nz + 0.3 * victime.vz : 0.45 * nz
  jouer(victime, `${walking ? 'shoved' : 'shoved_still'}${side === 'L' ? '_L' : ''}`, 0.12)

  // Steers the shover away from the victim: to the right when the victim is on its left.
  const ecart = coteDe(auteur, victime) > 0 ? -0.6 : 0.6
  auteur.deflX = ecart * Math.cos(auteur.heading)
  auteur.deflZ = -ecart * Math.sin(auteur.heading)
  auteur.deflT = 0.35
  foule.events.push({ t: foule.t, ev: 'shove', who: victime.i, by: auteur.i, side, walking })
}
