// Others change maps behind the editor's back. The open one is read again when that costs no work; otherwise
// its user is warned.
import { flashMessage } from '../dialogues'
import { lireCarte, markSaved, prendreCarte } from '../document'
import { etat } from '../etat'
import { sauvegardes } from './fichiers'
import { lireListe } from './liste'

const AVERTISSEMENT =
  'Attention : cette carte a été modifiée ailleurs (Claude ?). Avant de remplacer ces changements, « Enregistrer » demandera ; pour les voir, rouvre-la sans enregistrer.'

export async function pollProject(): Promise<void> {
  if (document.hidden) return
  const { opening } = etat
  const date = (await lireListe())?.find(({ id }) => id === etat.fileId)?.updated
  if (date === undefined || opening !== etat.opening || sauvegardes.enCours) return
  if (etat.serverStamp === null) etat.serverStamp = date
  if (date <= etat.serverStamp) return
  if (!etat.dirty) return reloadFromProject(date)
  if (date === etat.warnedStamp) return
  etat.warnedStamp = date
  flashMessage(AVERTISSEMENT)
}

/** `date` is the stamp that the list gave before this reading. */
export async function reloadFromProject(date: number, enSilence = false): Promise<void> {
  const { opening, serverStamp } = etat
  const carte = await lireCarte(etat.fileId).catch(() => null)
  // What was done meanwhile is kept, a half-drawn shape too: the stamp is still the old one, so the next poll sees to it.
  if (!carte || etat.dirty || etat.draw || opening !== etat.opening || serverStamp !== etat.serverStamp)
    return
  const texte = JSON.stringify(carte)
  if (texte === JSON.stringify(etat.map) && !carte.evenement) return markSaved(texte, date)
  const changee = texte !== JSON.stringify(etat.map)
  // An event is taken again even when it looks the same: its base may differ under what it overrides.
  prendreCarte(carte, { date, recentrer: false })
  if (enSilence || !changee) return
  flashMessage(
    carte.evenement
      ? 'Événement relu du projet : lui ou sa carte de base a été modifié ailleurs (Claude ?)'
      : 'Carte relue du projet : elle a été modifiée ailleurs (Claude ?)',
  )
}
