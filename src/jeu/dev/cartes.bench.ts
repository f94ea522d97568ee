// Every map of the game: its time from the page's start to its first frame, by stage, and the most that any of its
// programs asks of a graphics card.
import type { Banc, Mesure } from '../../shared/banc'
import { PREWARM_MAPS } from '../prechauffe'
import { besoinsDesProgrammes } from './programmes-banc'
import { Visite } from './visite-banc'

/** With the title's clearing. */
const CARTES = [{ carte: 'ext-v3ts4y', chapitre: 1 }, ...PREWARM_MAPS]
/** What desktop cards grant a fragment shader, at the least. */
const CARTE_GRAPHIQUE = { unites: 16, vecteurs: 1024 }

export function mesurerVisite(visite: Visite): Mesure[] {
  let avant = 0
  const etapes = [...visite.etapes].map(([nom, fin]) => {
    const valeur = fin - avant
    avant = fin
    return { nom, valeur, unite: 'ms' }
  })
  const besoins = besoinsDesProgrammes(visite)
  const unites = Math.max(...besoins.map(({ unites }) => unites.length))
  const vecteurs = Math.max(...besoins.map(({ vecteurs }) => vecteurs))
  return [
    ...etapes,
    { nom: 'in all', valeur: avant, unite: 'ms' },
    { nom: 'programs', valeur: visite.chauffes },
    { nom: 'texture units of a program', valeur: unites, max: CARTE_GRAPHIQUE.unites },
    { nom: 'uniform vectors of a program', valeur: vecteurs, max: CARTE_GRAPHIQUE.vecteurs },
  ]
}

export default {
  ou: 'page',
  async mesurer() {
    const mesures: Mesure[] = []
    for (const { carte, chapitre } of CARTES) {
      const visite = await Visite.ouvrir(`chapitre=${chapitre}&carte=${carte}`)
      mesures.push(...mesurerVisite(visite).map(mesure => ({ ...mesure, nom: `${carte}: ${mesure.nom}` })))
      visite.fermer()
    }
    return mesures
  },
} satisfies Banc
