// The three endings, from the countdown's last second to the end titles. Loaded only when one is due. The record
// keeps the step that is being shown, so that a reload shows it again instead of leaving Dada without an ending.
import { translate } from '../etat/langue'
import { saveCurrentGame } from '../etat/partie'
import { presence } from '../recit/gens'
import type { Cinematic as Cine, EndingId, GameState, Jeu } from '../types'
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
  if (p.rebours) Object.assign(p.rebours, { fini: true, sauves })
  p.fin = { id, sauves, temps: p.temps, date: new Date().toISOString() }
  p.finale = { id, etape: 'route' }
  saveCurrentGame(p)
  const cine = new Cinematic(jeu)
  cine.begin()
  await jouer(cine, p.finale)
}

/** After the page has loaded again, on the crater's map or in the middle of a step. */
export async function reprendre(jeu: Jeu): Promise<void> {
  const cine = new Cinematic(jeu)
  cine.noir.style.opacity = '1'
  cine.begin()
  await jouer(cine, jeu.p.finale!)
}

async function jouer(cine: Cine, { id, etape }: NonNullable<GameState['finale']>): Promise<void> {
  const { jeu } = cine
  const suivante = (voulue: typeof etape) => {
    etape = voulue
    jeu.p.finale = { id, etape }
    saveCurrentGame(jeu.p)
  }
  if (etape === 'route') {
    await scene(cine, surLaRoute(cine, id))
    suivante(id === 'C' ? 'cratere' : 'generique')
  }
  if (etape === 'cratere') {
    if (jeu.carte === CRATER_MAP) await scene(cine, craterScene(cine))
    else if (jeu.aller(CRATER_MAP, null)) return
    // Or storage refused the journey: the titles come without the epilogue, rather than never.
    suivante('generique')
  }
  await endTitles(cine, id)
  jeu.p.finale = undefined
  saveCurrentGame(jeu.p)
}

/** Ends in black. One that fails costs what it shows, never the ending. */
async function scene(cine: Cine, enCours: Promise<void>): Promise<void> {
  await enCours.catch(error => console.error('fin', error))
  await cine.fade(1, 2)
}

async function surLaRoute(cine: Cine, id: EndingId): Promise<void> {
  const { jeu } = cine
  const plateau = setupEndingStage(jeu)
  // After a reload nobody has looked yet who is there at this hour.
  cine.chaque(() => {
    presence(jeu)
    return !cine.dead
  })
  cine.fade(0, 1.5)
  const eteindre = await explosionShot(cine, plateau)
  await cine.fade(1, 2.2)
  eteindre()
  await endingScene(cine, plateau, id, jeu.p.fin?.sauves ?? [])
}

/** Answers what puts the fire out. */
async function explosionShot(cine: Cine, plateau: Plateau): Promise<() => void> {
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
