// What `npm test` does with the built game under the host's server: it opens every page, tries the engine and the
// session on their trial maps, and plays the game to each of its endings.
import { readdirSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import type { EndingId } from '../../src/jeu/types'
import { attendrePret } from '../pages.mjs'
import { cartesDuJeu } from '../recit/cartes'
import { Solveur } from '../recit/solveur'
import { bilan } from './bilan'
import { marcherDedans } from './dedans'
import { regler } from './options'
import { promener } from './promenade.mjs'
import { PERDU, regarder } from './regards'
import { revenir } from './retour'
import { DELAI, Salle } from './salle'
import { type Options, type Resultat, Seance } from './seance'
import { appuyerEnsemble } from './souris'
import type { SorteDeMains } from './types'
import { visiter } from './visite.mjs'

export type Noter = (nom: string, reussi: boolean, detail?: string) => void

interface Banc {
  jeu: string
  salle: Salle
  solveur: Solveur
  noter: Noter
  hasard: string
}

/** The longest first: they run side by side. */
export const EPREUVES: Readonly<Record<string, (banc: Banc) => Promise<void>>> = {
  A: banc => jouer(banc, 'from the title', ['A'], seance => seance.nouvellePartie()),
  BC: banc => jouer(banc, 'from chapter 6', ['B', 'C'], seance => seance.auChapitre(6)),
  manette: banc => premierChapitre(banc, 'manette', { width: 2560, height: 1080 }),
  tactile: banc => premierChapitre(banc, 'tactile', { width: 1280, height: 800 }),
  pages: ouvrirLesPages,
  dedans: ({ salle, noter }) => marcherDedans(salle, noter),
  options: ({ salle, noter }) => regler(salle, noter),
  souris: ({ salle, noter }) => appuyerEnsemble(salle, noter),
  regards: ({ salle, noter }) => regarder(salle, noter),
  visite: ({ salle, noter }) => visiter(salle, noter),
  retour: ({ salle, noter }) => revenir(salle, noter),
  promenade: ({ salle, noter }) => promener(salle, noter),
}
/** Chapters that are played outdoors. */
const DEHORS = new Set(['1', '2', '3', '5'])
/** That one page keeps busy, with its workers. */
const PROCESSEURS = 2.5

/** `jeu`: the built game's folder. */
export async function eprouver(
  jeu: string,
  noter: Noter,
  noms = Object.keys(EPREUVES),
  hasard = process.env.VITE_HASARD ?? '',
): Promise<void> {
  const inconnue = noms.find(nom => !Object.hasOwn(EPREUVES, nom))
  if (inconnue !== undefined) return noter(inconnue, false, 'there is no such trial')
  const salle = await Salle.ouvrir(jeu)
  const banc = { jeu, salle, solveur: new Solveur(cartesDuJeu()), noter, hasard }
  const file = noms.values()
  const enchainer = async () => {
    for (const nom of file) await EPREUVES[nom](banc).catch(erreur => noter(nom, false, erreur.message))
  }
  await Promise.all(Array.from({ length: Math.max(1, availableParallelism() / PROCESSEURS) }, enchainer))
  await salle.fermer()
}

/** Each loads without an error and becomes ready. Its shaders are compiled and linked, but nothing is drawn. */
async function ouvrirLesPages({ jeu, salle, noter }: Banc): Promise<void> {
  for (const fichier of readdirSync(jeu).filter(nom => nom.endsWith('.html'))) {
    const { page, suivi, fermer } = await salle.poste(fichier, { carteGraphique: 'shaders', chauffe: true })
    try {
      await page.goto(fichier)
      await attendrePret(page, suivi, { delai: DELAI })
      noter(`page ${fichier}`, suivi.erreurs === 0, suivi.erreurs ? `${suivi.erreurs} errors` : '')
    } catch (erreur) {
      noter(`page ${fichier}`, false, (erreur as Error).message)
    }
    await fermer()
  }
}

/** With these hands alone, from the title and through every menu. */
async function premierChapitre(
  { salle, solveur, noter, hasard }: Banc,
  mains: SorteDeMains,
  taille: Options['taille'],
): Promise<void> {
  const seance = await Seance.ouvrir(salle, solveur, mains, {
    invincible: true,
    hasard,
    mains,
    taille,
    menus: true,
  })
  const { suivi, fermer } = seance.poste
  try {
    await seance.nouvellePartie()
    await seance.jouer('A', 1)
    noter(`${mains}: chapter 1 without an error`, suivi.erreurs === 0)
    noter(
      `${mains}: every menu`,
      seance.tournees.includes('charger') && seance.tournees.includes('papier'),
      seance.tournees.join(', '),
    )
  } finally {
    await fermer()
  }
}

/** Out of doors, where trees stand between him and the camera. */
function verifierVue(depart: string, { chiffres }: Resultat, noter: Noter): void {
  const dehors = Object.entries(chiffres).flatMap(([chapitre, c]) => (DEHORS.has(chapitre) ? [c] : []))
  if (!dehors.length) return
  const perdu = dehors.reduce((somme, c) => somme + c.cache.secondes, 0)
  const joue = dehors.reduce((somme, c) => somme + c.secondes, 0)
  const { ou, daffilee } = dehors.map(c => c.cache).sort((a, b) => b.daffilee - a.daffilee)[0]
  const detail = `hidden for ${((100 * perdu) / joue).toFixed(1)} %, ${daffilee.toFixed(1)} s in a row ${ou && `at ${ou}`}`
  noter(`${depart}: Dada in sight`, perdu < PERDU.temps * joue && daffilee <= PERDU.daffilee, detail)
}

/** After each ending but the last, he takes the menu's offer to play the last chapter again. */
async function jouer(
  { salle, solveur, noter, hasard }: Banc,
  depart: string,
  fins: EndingId[],
  commencer: (seance: Seance) => Promise<void>,
): Promise<void> {
  const seance = await Seance.ouvrir(salle, solveur, depart, { invincible: true, hasard })
  const { suivi, fermer } = seance.poste
  try {
    for (const [i, voulue] of fins.entries()) {
      await (i ? seance.rejouer() : commencer(seance))
      const { fin } = await seance.jouer(voulue).finally(() => console.log(bilan(seance.resultat)))
      noter(`${depart} to ending ${voulue}`, fin === voulue, fin === voulue ? '' : `he got ending ${fin}`)
      verifierVue(depart, seance.resultat, noter)
    }
    noter(`${depart} without an error`, suivi.erreurs === 0)
  } finally {
    await fermer()
  }
}
