// `npm run partie`: a mortal plays the built game, and leaves his figures and his pictures.
import { rmSync } from 'node:fs'
import { parseArgs } from 'node:util'
import type { EndingId } from '../../src/jeu/types'
import { cartesDuJeu } from '../recit/cartes'
import { Solveur } from '../recit/solveur'
import { bilan } from './bilan'
import { EPREUVES, eprouver } from './epreuves'
import { Salle } from './salle'
import { Seance } from './seance'

/**
 * The folder of a run that names none. It is the one folder emptied beforehand, so what earlier
 * runs left there is gone.
 */
const PHOTOS = '.cache/partie'
const MAINS = ['clavier', 'manette', 'tactile'] as const
/** The game draws one pixel for three of the window: in the small one, a picture would lose Dada's hat. */
const TAILLES = { photos: '1280x720', aveugle: '640x360' }
const AIDE = `npm run partie -- [options]      from the title to ending A, then chapter 6 again to B and to C
  --chapitre=N     only that chapter, from its own starting kit; with --suite, on to the end
  --fins=ABC       the endings to play
  --photos=folder  where the pictures go (default: ${PHOTOS}); --sans-photos is many times faster
  --mains=manette  or tactile, or clavier: with those hands alone, from the title, and through every menu
  --taille=WxH     of the window (default: ${TAILLES.photos}, without pictures ${TAILLES.aveugle})
  --invincible     as in npm test
  --hasard=text    other luck
  --bavard         prints every errand and fight
  --epreuves=a,b   instead, what npm test does with the built game: ${Object.keys(EPREUVES).join(', ')}`

const OPTIONS = {
  chapitre: { type: 'string' },
  suite: { type: 'boolean' },
  fins: { type: 'string' },
  photos: { type: 'string' },
  'sans-photos': { type: 'boolean' },
  invincible: { type: 'boolean', default: false },
  mains: { type: 'string' },
  taille: { type: 'string' },
  hasard: { type: 'string', default: '' },
  bavard: { type: 'boolean' },
  epreuves: { type: 'string' },
  aide: { type: 'boolean' },
} as const

/** `jeu` builds the game and answers its folder. Answers the exit code. */
export async function partie(args: string[], jeu: () => Promise<string>): Promise<number> {
  const { values: voulu } = parseArgs({ args, options: OPTIONS })
  // 0 stands for the whole story. Text that is no number becomes NaN, and NaN, 7 or 2.5 all fail
  // the pattern below, which ends in the help and exit code 2.
  const chapitre = Number(voulu.chapitre ?? 0)
  // One letter, one ending, played in the order given: "CB" plays C, then B. A chapter by itself
  // goes for A alone.
  const fins = [...(voulu.fins ?? (chapitre ? 'A' : 'ABC'))] as EndingId[]
  const mains = MAINS.find(nom => nom === voulu.mains)
  const taille = voulu.taille ?? (voulu['sans-photos'] ? TAILLES.aveugle : TAILLES.photos)
  const [width, height] = taille.split('x').map(Number)
  // An unknown name of hands finds nothing in MAINS and so differs from what was asked, while no
  // name at all is undefined on both sides and passes. "640x360" gives 640 and 360; "640" leaves
  // the height undefined, which isn't above 0.
  const compris = mains === voulu.mains && width > 0 && height > 0
  if (voulu.aide || !compris || !/^[ABC]+$/.test(fins.join('')) || !/^[0-6]$/.test(String(chapitre))) {
    console.log(AIDE)
    return voulu.aide ? 0 : 2
  }
  // The game is built only once the options have been accepted, here as below.
  if (voulu.epreuves) return seulement(voulu.epreuves.split(','), await jeu(), voulu.hasard)
  const photos = voulu['sans-photos'] ? undefined : (voulu.photos ?? PHOTOS)
  // A folder named with --photos keeps what it holds, unless it is the default one by the same
  // spelling.
  if (photos === PHOTOS) rmSync(PHOTOS, { recursive: true, force: true })
  // The last chapter to play: 3 for --chapitre=3, without end when --suite is added or no chapter
  // is named.
  const dernier = chapitre && !voulu.suite ? chapitre : Infinity

  const salle = await Salle.ouvrir(await jeu())
  try {
    const seance = await Seance.ouvrir(salle, new Solveur(cartesDuJeu()), 'partie', {
      ...voulu,
      photos,
      mains,
      menus: !!mains,
      taille: { width, height },
    })
    // With hands named, chapter 1 also starts from the title, since 1 > 1 is false; without them 1
    // > 0 sends it to its own start. Chapter 0 is a new game either way.
    await (chapitre > (mains ? 1 : 0) ? seance.auChapitre(chapitre) : seance.nouvellePartie())
    for (const [i, fin] of fins.entries()) {
      if (i > 0) await seance.rejouer()
      // The figures are printed even when the play fails; the error then goes on to the catch
      // below.
      const obtenue = await seance
        .jouer(fin, dernier)
        .finally(() => console.log(bilan(seance.resultat)))
        .then(resultat => resultat.fin)
      // A play that stops without an ending leaves the remaining ones unplayed.
      if (!obtenue) break
      console.log(`Ending ${obtenue}.`)
      if (obtenue !== fin) throw new Error(`He played for ending ${fin}.`)
    }
    if (photos) console.log(`Pictures: ${photos}`)
    // Errors noted by the page make the run fail even when he reached every ending.
    return seance.poste.suivi.erreurs ? 1 : 0
  } catch (erreur) {
    console.error(erreur instanceof Error ? erreur.message : erreur)
    return 1
  } finally {
    await salle.fermer()
  }
}

async function seulement(noms: string[], jeu: string, hasard: string): Promise<number> {
  let echecs = 0
  // Counts the failures for the exit code. An empty detail adds nothing, not even the colon.
  const noter = (nom: string, reussi: boolean, detail = '') => {
    if (!reussi) echecs++
    console.log(`${reussi ? 'passed' : 'FAILED'}  ${nom}${detail && `: ${detail}`}`)
  }
  await eprouver(jeu, noter, noms, hasard)
  return echecs ? 1 : 0
}
