// Others change maps behind the editor's back. The open one is read again when that costs no work; otherwise
// its user is warned.
import { flashMessage } from '../dialogues'
import { lireVersion, markSaved, memeBase, prendreCarte } from '../document'
import { etat } from '../etat'
import { sauvegardes } from './fichiers'
import { lireListe } from './liste'

const AVERTISSEMENT =
  'Attention : cette carte a été modifiée ailleurs (Claude ?). « Enregistrer » te demandera avant de remplacer ces changements.'
const AUTRE_BASE =
  'La carte de base de cet événement a été modifiée ailleurs : tu verras ces changements après avoir enregistré.'

export async function pollProject(): Promise<void> {
  if (document.hidden) return
  const { opening } = etat
  const entree = (await lireListe())?.find(({ id }) => id === etat.fileId)
  if (!entree || opening !== etat.opening || sauvegardes.enCours) return
  const { updated: date, defaut } = entree
  if (etat.serverStamp !== null && date <= etat.serverStamp) return
  if (!etat.dirty && !defaut) return reloadFromProject(date)
  if (date === etat.warnedStamp) return
  etat.warnedStamp = date
  if (defaut) return flashMessage(`${defaut}. La carte ouverte est entière : « Enregistrer » la remettra.`)
  const version = await lireVersion(etat.fileId).catch(() => null)
  if (!version || opening !== etat.opening) return
  if (version.lu !== etat.lu) flashMessage(AVERTISSEMENT)
  else if (!memeBase(version)) flashMessage(AUTRE_BASE)
}

/** `date` is the stamp that the list gave before this reading. */
export async function reloadFromProject(date: number, enSilence = false): Promise<void> {
  const { opening, serverStamp } = etat
  const version = await lireVersion(etat.fileId).catch(() => null)
  // What was done meanwhile is kept, a half-drawn shape too: the stamp is still the old one, so the next poll sees to it.
  if (!version || etat.dirty || etat.draw || opening !== etat.opening || serverStamp !== etat.serverStamp)
    return
  const { carte } = version
  const texte = JSON.stringify(carte)
  const changee = texte !== JSON.stringify(etat.map)
  // An event may look the same over another base.
  if (!changee && memeBase(version)) return markSaved(texte, date, version.lu)
  prendreCarte(version, { date, recentrer: false })
  if (enSilence || !changee) return
  flashMessage(
    carte.evenement
      ? 'Événement relu du projet : lui ou sa carte de base a été modifié ailleurs (Claude ?)'
      : 'Carte relue du projet : elle a été modifiée ailleurs (Claude ?)',
  )
}
