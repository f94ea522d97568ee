// The three endings, from the countdown's last second to the end titles. Loaded only when one is due.
import { translate } from '../etat/langue'
import { saveCurrentGame } from '../etat/partie'
import type { Jeu } from '../types'
import { endingScene } from './aube'
import { Cinematic } from './cine'
import { craterScene } from './cratere'
import { manorExplosion } from './explosion'
import { endTitles } from './generique'
import { lieu, type Plateau, setupEndingStage } from './plateau'
import { endingFor } from './textes'

const CRATER_MAP = 'ext-v3ts4y--camp-overrun'

/** Ends when the last menu is up, or the page leaves for the crater. */
export async function finale(jeu: Jeu, sauves: string[]): Promise<void> {
  const { p } = jeu
  const id = endingFor(sauves)
  p.fin = { id, sauves, temps: p.temps, date: new Date().toISOString() }
  saveCurrentGame(p)
  const cine = new Cinematic(jeu)
  cine.begin()
  const plateau = setupEndingStage(jeu)
  const eteindre = await explosionShot(cine, plateau)
  await cine.fade(1, 2.2)
  eteindre()
  await endingScene(cine, plateau, id, sauves)
  await cine.fade(1, 2)
  if (id === 'C') {
    p.finale = { id, etape: 'cratere' }
    if (jeu.aller(CRATER_MAP, null)) return
    // Storage refused the journey: the titles come without the epilogue, rather than never.
    p.finale = undefined
  }
  await endTitles(cine, id)
}

/** On the crater's map, after the page has loaded again. */
export async function reprendre(jeu: Jeu): Promise<void> {
  const cine = new Cinematic(jeu)
  cine.noir.style.opacity = '1'
  cine.begin()
  await craterScene(cine)
  jeu.p.finale = undefined
  saveCurrentGame(jeu.p)
  await endTitles(cine, 'C')
}

/** Answers what puts the fire out. */
async function explosionShot(cine: Cinematic, plateau: Plateau): Promise<() => void> {
  const auDessus = (h: number) => plateau.manoir.clone().setY(plateau.manoir.y + h)
  silenceAll(cine.jeu)
  cine.shot(lieu(plateau, 3.4, 1.3, 1.9), auDessus(14), {
    to: lieu(plateau, 5.2, 1.3, 2.3),
    lookTo: auDessus(24),
    dur: 11,
  })
  await cine.wait(2)
  await cine.say(translate('Derrière Dada, le minuteur arrive à zéro.'), { auto: 1.2 })
  const eteindre = manorExplosion(cine, plateau)
  await cine.wait(5.5)
  await cine.say(translate("Zidozaz Uvere s'effondre sur son sous-sol. Le Cœur avec lui."), { auto: 2.5 })
  await cine.wait(1)
  return eteindre
}

/** All that the Heart kept alive dies with it. */
function silenceAll(jeu: Jeu): void {
  const { horde, civ } = jeu.P
  for (const m of horde.list) {
    // A tough one would only fall.
    m.finished = m.done = true
    m.fige = false
    m.shooter.reactor?.kill({ strength: 0.3, head: 0.4 })
  }
  for (const { state, h } of jeu.baptises.list) {
    if (state === 'mort' || h.state === 'dead') continue
    civ.arm(h)
    civ.die(h)
  }
  jeu.spawners = []
}
