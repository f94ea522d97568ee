// The question before another game takes the place of the one that is being played.
import { chapterByNumber } from '../etat/chapitres'
import { translate } from '../etat/langue'
import { formatPlayTime, hasUnsaved } from '../etat/partie'
import type { GameState, GameUi } from '../types'
import { bloc, makeElement, touche } from './elements'
import { bouton, dualLabel } from './libelles'

/** `action` names what is about to happen. Unasked when all of the game is saved, or there is none. */
export async function peutRemplacer(ui: GameUi, partie: GameState | null, action: string): Promise<boolean> {
  if (!partie || !hasUnsaved(partie)) return true
  const valeurs = { ...chapterByNumber(partie.chapitre), temps: formatPlayTime(partie.temps) }
  const lignes = [
    translate('La partie en cours sera remplacée (les sauvegardes restent)'),
    translate('Chapitre {n} — {nom} · {temps}', valeurs),
  ]
  const oui = await ui.menu<true>((panneau, close) => {
    // The focus begins on the first, where a second press does no harm.
    const choix = [touche(translate('Retour'), () => close()), touche(action, () => close(true))]
    const aide = dualLabel(translate('Échap : retour'), translate('{b} : retour', { b: bouton('b') }))
    panneau.append(
      makeElement('h2', null, action),
      bloc('detail', lignes.join('\n')),
      bloc('actions', ...choix),
      bloc('aide', aide),
    )
  })
  return oui === true
}
