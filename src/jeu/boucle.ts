// One frame of a session, from top to bottom, round the engine's own.

import { isWeapon } from './etat/chapitres'
import { hud } from './interface/hud'
import { noterPassage } from './recit/cibles'
import { barrage, mist, repousser } from './recit/dangers'
import { allies, follow, greet, presence } from './recit/gens'
import { exclam } from './recit/gens-marques'
import { talkFrame } from './recit/gens-parole'
import { allyFire } from './recit/gens-tir'
import { surveillerGeste } from './recit/gestes'
import { montrerObjets } from './recit/objets'
import { pivoter } from './recit/serrures'
import { stepCharges } from './rencontres/c4'
import { finish } from './rencontres/coriaces'
import { reveiller } from './rencontres/statut'
import type { Jeu } from './types'

/** Seconds for which the player watches Dada lie before the menu comes. */
const AGONIE = 2.5

/** Under a menu the world stands still; under a dialogue only those who talk move. */
export function brancher(jeu: Jeu): void {
  const { vp } = jeu.P
  const moteur = vp.onFrame!
  vp.onFrame = (step, elapsed) => {
    const { open } = jeu.ui
    jeu.cine?.frame(step)
    if (!open) moteur(step, elapsed)
    else if (open.kind === 'texte') {
      talkFrame(jeu, step)
      finirSonPas(jeu, step)
    }
    jeu.update(step)
    exclam(jeu, step)
  }
}

/** A roll or a jump goes on while a text is read: he gets through no barrier, no shut door, and past no trigger. */
function finirSonPas(jeu: Jeu, step: number): void {
  if (jeu.cine || jeu.p.finale || !jeu.pret) return
  jeu.battants.update(step)
  if (!repousser(jeu)) noterPassage(jeu)
}

export function update(jeu: Jeu, step: number): void {
  const { ui, p, P } = jeu
  if (ui.open || !jeu.pret) {
    jeu.ecranT = jeu.occupeT = p.temps
    P.state.pulled = false
    return
  }
  reveiller(jeu)
  jeu.son.update(step)
  if (jeu.cine || p.finale) {
    ui.prompt(null)
    jeu.rebours.update(step)
    return
  }

  // his account
  p.temps += step
  if (!P.life.dead && P.life.hp > 0) p.vie = P.life.hp
  compterCartouches(jeu)
  surveillerGeste(jeu)

  // the place
  pivoter(jeu, step)
  jeu.battants.update(step)
  montrerObjets(jeu)
  hud(jeu)

  // its people
  presence(jeu)
  follow(jeu)
  allies(jeu)
  allyFire(jeu, step)
  greet(jeu)

  // its dangers
  jeu.dt = step
  jeu.monsters()
  jeu.recon.update(step)
  finish(jeu, step)
  stepCharges(jeu, step)
  jeu.crane?.update(step)
  jeu.baptises.update(step)
  jeu.escorte.update(step)
  jeu.rebours.update(step)
  mist(jeu, step)

  // what he can do
  jeu.deadT = P.life.dead ? jeu.deadT + step : 0
  if (P.life.dead) {
    ui.prompt(null)
    if (jeu.deadT > AGONIE && !jeu.busy) jeu.mort()
  } else if (!barrage(jeu)) proposer(jeu)
}

/** The engine fires without counting; the shots are paid for, and heard, here. */
function compterCartouches(jeu: Jeu): void {
  const { state, dada } = jeu.P
  const tires = state.shots - jeu.shots
  if (!tires) return
  jeu.shots = state.shots
  const arme = state.kickGun || state.weapon
  if (isWeapon(arme)) jeu.p.munitions[arme] = Math.max(0, jeu.p.munitions[arme] - tires)
  jeu.baptises.noise(dada.root.position)
  jeu.wakeSpawners(dada.root.position)
}

function proposer(jeu: Jeu): void {
  const { act } = jeu.P.moves
  if (jeu.busy || act?.kind === 'geste') jeu.occupeT = jeu.p.temps
  if (act) noterPassage(jeu)
  jeu.target = jeu.busy || act ? null : jeu.near()
  const prompt = jeu.target?.prompt ?? null
  // Over the gun nothing is said of what can't be done, unless he must run from it.
  const muet = prompt?.non && jeu.P.state.mode === 'aim' && !jeu.charged
  jeu.ui.prompt(muet ? null : prompt)
  if (!jeu.target?.auto) return
  jeu.passe = null
  jeu.run(jeu.target)
}
