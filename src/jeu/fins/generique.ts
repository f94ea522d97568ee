// After an ending's last scene: its title, the credits, Dr. Marsh's report, and the menu from which no way leads back.
import { CHAPTERS } from '../etat/chapitres'
import { translate } from '../etat/langue'
import { formatPlayTime } from '../etat/partie'
import { leaveFor } from '../interface/chargement'
import { bloc, makeElement } from '../interface/elements'
import { menuSansRetour } from '../interface/menus'
import { recommencer } from '../recit/voyage'
import type { Cinematic, EndingId, GameState, Jeu } from '../types'
import { CREDITS, ENDINGS, REPORT_LINES } from './textes'

/** Seconds. `rouleau` is also the length of the roll's animation in the style sheet. */
const DUREE = { titre: 4.5, rouleau: 34, blanc: 1.5, signe: 0.03, ligne: 0.9, chute: 2.2, fin: 3 }
/**
 * The report's first lines, which get the heading's class.
 */
const LIGNES_D_EN_TETE = 2

/** Ends when the menu is open. */
export async function endTitles(cine: Cinematic, id: EndingId): Promise<void> {
  const { jeu } = cine
  const partie = jeu.p
  const titre = bloc('titre', bloc('n', translate('Fin {id}', { id })), bloc('t', ENDINGS[id].titre))
  await afficher(bloc('cine-texte', titre), () => cine.wait(DUREE.titre))
  // Whichever comes first, the end of the roll or a key, takes the credits away.
  await afficher(bloc('cine-generique', rouleau()), () =>
    Promise.race([cine.wait(DUREE.rouleau), cine.press()]),
  )
  // If the roll ran out by itself, the key would still hold the callback left by `press`.
  cine.next = null
  await cine.wait(DUREE.blanc)
  const rapport = bloc('rapport')
  await afficher(bloc('cine-texte', rapport), () => taperRapport(cine, rapport))
  // The band, subtitle and camera go back before the menu opens, but the curtain stays, so the
  // menu doesn't come up over the game's scene. `begin` had hidden the HUD, hence the next line.
  cine.end()
  jeu.ui.hudEl.hidden = false
  postGameMenu(jeu, id, partie)
}

/**
 * The screen is on the page exactly as long as `pendant` runs, which starts after it has been
 * added.
 */
async function afficher(ecran: HTMLElement, pendant: () => Promise<void>): Promise<void> {
  document.body.append(ecran)
  await pendant()
  ecran.remove()
}

function rouleau(): HTMLElement {
  const lignes = CREDITS.map(({ texte, role, sorte }) => {
    const ligne = bloc(sorte ? `l ${sorte}` : 'l', translate(texte) || ' ')
    if (role) ligne.append(makeElement('small', null, translate(role)))
    return ligne
  })
  return bloc('rol', ...lignes)
}

async function taperRapport(cine: Cinematic, rapport: HTMLElement): Promise<void> {
  for (const [i, source] of REPORT_LINES.entries()) {
    const texte = translate(source)
    const [tape, reste] = [makeElement('span'), makeElement('span', 'reste', texte)]
    rapport.append(bloc(i < LIGNES_D_EN_TETE ? 'l h' : 'l', tape, reste))
    // No key is bound here, so the report can't be hurried: 40 characters take 1.2 s. The two
    // spans together hold the whole line at every moment.
    await cine.chaque(t => {
      const signes = Math.floor(t / DUREE.signe)
      tape.textContent = texte.slice(0, signes)
      reste.textContent = texte.slice(signes)
      return signes < texte.length
    })
    // The longer pause falls before the last line: with six lines it follows the one at index 4.
    await cine.wait(i === REPORT_LINES.length - 2 ? DUREE.chute : DUREE.ligne)
  }
  await cine.wait(DUREE.fin)
}

export function postGameMenu(jeu: Jeu, id: EndingId, partie: GameState): Promise<void> {
  // The chapter offered for replay is the last of the list, whichever ending was reached.
  const { n, nom } = CHAPTERS.at(-1)!
  // Makes a menu action that marks the game as not ready before it leaves the page.
  const vers = (query: string) => () => {
    jeu.pret = false
    leaveFor(query)
    return true
  }
  const texte = {
    titre: translate('Fin {id} — {titre}', { id, titre: ENDINGS[id].titre }),
    lignes: [
      translate('Temps de jeu : {temps}', { temps: formatPlayTime(partie.temps) }),
      translate('Sauvés : {noms}', { noms: partie.fin?.sauves.join(', ') || translate('personne') }),
    ],
    aide: translate("Merci d'avoir joué à Vantorel."),
  }
  return menuSansRetour(jeu, texte, [
    [translate('Nouvelle partie'), vers('nouvelle')],
    [translate('Rejouer le chapitre {n} ({nom})', { n, nom }), () => recommencer(jeu)],
    [translate('Écran titre'), vers('titre')],
  ])
}
