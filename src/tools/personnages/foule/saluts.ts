// Waves and looks: passers-by greet each other, and the edited person, who stands for the player.
import { angleDelta, clamp, DEGREES } from '../../../shared/maths'
import { pick, uniform } from '../../../shared/random'
import { CENTRE, capVers, clePaire, distance } from './lieu'
import type { CrowdAgent, Foule, Point } from './types'

const ENVIE = { walk: 1, idle: 1, walk_sad: 0.4, walk_injured: 0.4, walk_text: 0 }
const REPONSE = 0.7
/** Seconds. */
const SALUT = 2.4
const REPOS = 25
const SOUVENIR = 20
/** After so long without a wave the next meeting makes one; after so long, anybody does. */
const CALME = 20
const SILENCE = 25

/**
 * Standing people count as idle whatever their gait. A walker with a phone has 0, so peutSaluer
 * keeps him from starting or answering a wave.
 */
const envieDe = (a: CrowdAgent) => ENVIE[a.state === 'idle' ? 'idle' : a.gait]
const angleVers = (a: CrowdAgent, p: Point) => angleDelta(a.heading, capVers(a, p))
const voit = (a: CrowdAgent, p: Point) => Math.abs(angleVers(a, p)) <= 45 * DEGREES
const aPortee = (a: Point, b: Point) => distance(a, b) > 3 && distance(a, b) < 9

function peutSaluer(a: CrowdAgent): boolean {
  const libre = a.state !== 'shoved' && !a.talkName && !a.ret && a.fade >= 1 && !a.fadeDir
  return libre && a.waveT < 0 && a.waveCool <= 0 && envieDe(a) > 0
}

/**
 * Ongoing waves and heads are handled in each frame, but meetings are looked for about five times
 * a second, since that compares every pair.
 */
export function saluts(foule: Foule, step: number): void {
  for (const a of foule.agents) {
    suivreSonSalut(foule, a, step)
    regarder(a, step)
  }
  foule.waveClock -= step
  if (foule.waveClock > 0) return
  foule.waveClock = 0.2
  for (const [cle, fin] of foule.met) if (fin < foule.t) foule.met.delete(cle)
  const presents = foule.agents.filter(a => a.fade >= 1)
  for (const [i, a] of presents.entries())
    for (let k = i + 1; k < presents.length; k++) croiser(foule, a, presents[k])
  for (const a of presents) croiserLeJoueur(foule, a)
  if (foule.t - foule.lastWave > SILENCE) rompreLeSilence(foule, presents)
}

function suivreSonSalut(foule: Foule, a: CrowdAgent, step: number): void {
  a.waveCool = Math.max(0, a.waveCool - step)
  if (a.waveT >= 0 && foule.t - a.waveT > SALUT) a.waveT = -1
  if (!a.waveDue || foule.t < a.waveDue.t) return
  const { who } = a.waveDue
  // Cleared before the test, so an answer that falls due at a bad moment is dropped and not tried
  // again.
  a.waveDue = null
  if (peutSaluer(a)) saluer(foule, a, who, true)
}

function regarder(a: CrowdAgent, step: number): void {
  const orateur = a.state === 'idle' && a.group?.speaker !== a ? a.group?.speaker : null
  // While he waves or is about to, he looks at the one he greets; otherwise a listener looks at
  // his group's speaker.
  const cible = a.waveT >= 0 || a.waveDue ? a.look : orateur
  const angle = cible ? angleVers(a, cible) : Infinity
  const voulu = Math.abs(angle) <= 110 * DEGREES ? 1 : 0
  // The angle stays as it was once the target is gone, so the head swings back by weight alone.
  if (voulu) a.lookAng = clamp(angle, -1.2, 1.2)
  else if (a.lookW < 0.001) a.look = null
  a.lookW += (voulu - a.lookW) * Math.min(1, (voulu > a.lookW ? 5 : 2.5) * step)
}

/** False when the two have met a short while ago. */
function rencontrer(foule: Foule, cle: string): boolean {
  if (foule.met.has(cle)) return false
  foule.met.set(cle, foule.t + SOUVENIR)
  return true
}

/**
 * A number is drawn even when the long calm decides, and a chance of 0 stays a no.
 */
const decide = (foule: Foule, chance: number) =>
  foule.rng() < chance || (chance > 0 && foule.t - foule.lastWave > CALME)

function croiser(foule: Foule, a: CrowdAgent, b: CrowdAgent): void {
  if (!aPortee(a, b) || !voit(a, b) || !voit(b, a) || (a.group && a.group === b.group)) return
  // The meeting is noted even if both are busy, so this pair gets its next chance only some 20 s
  // later.
  if (!rencontrer(foule, clePaire(a, b)) || (!peutSaluer(a) && !peutSaluer(b))) return
  if (!decide(foule, 0.05 * Math.max(envieDe(a), envieDe(b)))) return
  // The keener one tends to go first: a plain walker against a sad one in 1 / 1.4, about 71
  // percent of cases. The sum can't be 0, as decide refuses a chance of 0.
  const paire = foule.rng() < envieDe(a) / (envieDe(a) + envieDe(b)) ? [a, b] : [b, a]
  // At least one of them can wave, as tested above, so a swap is enough.
  const [premier, second] = peutSaluer(paire[0]) ? paire : paire.reverse()
  saluer(foule, premier, second)
  if (peutSaluer(second) && foule.rng() < REPONSE)
    repondre(foule, second, premier, uniform(foule.rng, 0.3, 0.7))
}

function croiserLeJoueur(foule: Foule, a: CrowdAgent): void {
  // Distance and view come first, so a meeting is noted only when he faces the player.
  if (!aPortee(a, CENTRE) || !voit(a, CENTRE) || !rencontrer(foule, `p${a.i}`)) return
  if (peutSaluer(a) && decide(foule, 0.08 * envieDe(a))) saluer(foule, a, null)
}

function rompreLeSilence(foule: Foule, presents: CrowdAgent[]): void {
  const candidats = presents.filter(peutSaluer)
  if (!candidats.length) return
  const a = pick(foule.rng, candidats)
  const [voisin] = presents.filter(b => b !== a).sort((b, c) => distance(a, b) - distance(a, c))
  // The wave goes to the player if he is nearer than the nearest neighbour, or if there is no
  // neighbour. A neighbour who is busy can still be greeted, but his answer is dropped if he isn't
  // free when it falls due.
  const autre = voisin && distance(a, voisin) <= distance(a, CENTRE) ? voisin : null
  saluer(foule, a, autre)
  if (autre && foule.rng() < REPONSE) repondre(foule, autre, a, 0.5)
}

/** Without `qui`, at the player. */
function saluer(foule: Foule, a: CrowdAgent, qui: CrowdAgent | null, reply = false): void {
  a.waveT = foule.lastWave = foule.t
  a.waveCool = REPOS
  a.look = qui ?? CENTRE
  foule.events.push({ t: foule.t, ev: 'wave', who: a.i, to: qui?.i ?? 'player', reply })
}

function repondre(foule: Foule, a: CrowdAgent, who: CrowdAgent, delai: number): void {
  a.waveDue = { t: foule.t + delai, who }
  // Set ahead of the wave, so the head already turns during the delay.
  a.look = who
}
