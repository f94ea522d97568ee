// The last fight, as a player learns it: stay in sight of the Heart, step out from under its lash, keep the
// monsters off, and fire when it opens.
import type { CraneFight } from '../../../src/jeu/rencontres/crane'
import { DERNIER_CHARGEUR } from '../types'
import type { Combat } from './combat'
import { cartouches } from './compte'
import type { Joueur } from './joueur'
import { PAS } from './machine'
import { aPlat, capVers } from './mains'

/** Metres from the Heart between which he stays; within which a monster comes first; from the core that a shot may land. */
const PLACE = { pres: 3.4, loin: 5.5, monstre: 3.5, touche: 0.7 }
/** Seconds that the fight may last, and for which he moves on round the Heart when he couldn't hit it. */
const TEMPS = { plus: 600, tour: 1.2 }
const OUVERT = 0.65

/** He breaks off, to look for rounds, when he comes down to his last magazine, and again when that is spent. */
export async function abattreLeCoeur(j: Joueur, combat: Combat): Promise<void> {
  const { mains, P, ici } = j
  const crane = j.jeu.crane as CraneFight
  const { core, heart } = crane
  let [sens, tourT] = [1, 0]
  const plancher = cartouches(j.jeu) > DERNIER_CHARGEUR ? DERNIER_CHARGEUR : 0
  for (const fin = j.temps + TEMPS.plus; !crane.done && cartouches(j.jeu) > plancher; await j.pas()) {
    if (j.temps > fin) throw new Error(`the Heart still beats, with ${cartouches(j.jeu)} rounds left`)
    j.compte.evenement()
    // What it sends can't be killed: his last rounds are all for it.
    const ennemi = heart.k > 0 || !plancher ? undefined : combat.menace(undefined, PLACE.monstre)
    if (ennemi) {
      await combat.affronter(ennemi, combat.choisir())
      continue
    }
    const cadre = combat.epauler(core, combat.choisir()) < Infinity
    const dessus = !!P.state.dot && P.state.dot.point.distanceTo(core) < PLACE.touche
    if (cadre && dessus && heart.k > OUVERT && (await combat.tirer())) await j.dire('fires at the Heart')

    const loin = aPlat(ici, core)
    const fouet = crane.lashes.some(({ tested, age }) => !tested && age > 0.15)
    tourT = cadre && !dessus && tourT <= -TEMPS.tour ? TEMPS.tour : tourT - PAS
    const versLui = capVers(ici, core)
    const avant = ici.clone()
    if (fouet || tourT > 0) mains.aller(versLui + (sens * Math.PI) / 2, fouet)
    else if (loin > PLACE.loin) mains.aller(versLui, false)
    else if (loin < PLACE.pres) mains.aller(versLui + Math.PI, false)
    else mains.tenir()
    // Where he couldn't go on, the other way round.
    avant.x += Math.sin(versLui + (sens * Math.PI) / 2)
    avant.z += Math.cos(versLui + (sens * Math.PI) / 2)
    if (j.jeu.W.obstacles.cast(ici.x, ici.z, avant.x, avant.z, P.world.floor ?? '*') < 1) sens = -sens
  }
  mains.tenir()
}
