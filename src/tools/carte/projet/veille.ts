// Others change maps behind the editor's back. The open one is read again when that costs no work; otherwise
// its user is warned.
import { oublierSaCopie } from '../copie-locale'
import { flashMessage } from '../dialogues'
import { changeSonChamp, estOccupe, lireVersion, markSaved, memeBase, suivreProjet } from '../document'
import { etat } from '../etat'
import { revoirFichier } from './fichiers'

const AVERTISSEMENT =
  'Attention : cette carte a été modifiée ailleurs (Claude ?). « Enregistrer » te demandera avant de remplacer ces changements.'
const AUTRE_BASE =
  'La carte de base de cet événement a été modifiée ailleurs : tu verras ces changements après avoir enregistré.'

export async function pollProject(): Promise<void> {
  if (document.hidden) return
  const date = (await revoirFichier())?.updated
  if (date === undefined || (etat.serverStamp !== null && date <= etat.serverStamp)) return
  if (date !== etat.warnedStamp || !(etat.dirty || estOccupe())) await reloadFromProject(date)
}

/** `date` is the stamp that the list gave before this reading. */
export async function reloadFromProject(date: number, enSilence = false): Promise<void> {
  const { opening, serverStamp } = etat
  const version = await lireVersion(etat.fileId).catch(() => null)
  if (!version || opening !== etat.opening || serverStamp !== etat.serverStamp) return
  const { carte } = version
  const texte = JSON.stringify(carte)
  const changee = texte !== JSON.stringify(etat.map)
  // An event may look the same over another base.
  if (!changee && memeBase(version)) {
    oublierSaCopie()
    return markSaved(texte, date, version.lu)
  }
  if (etat.dirty || estOccupe() || changeSonChamp(carte)) {
    // The stamp is still the old one, so a later poll sees to it.
    if (etat.warnedStamp === date) return
    etat.warnedStamp = date
    if (version.lu !== etat.lu) flashMessage(AVERTISSEMENT)
    else if (!memeBase(version)) flashMessage(AUTRE_BASE)
    return
  }
  suivreProjet(version, date)
  if (enSilence || !changee) return
  flashMessage(
    carte.evenement
      ? 'Événement relu du projet : lui ou sa carte de base a été modifié ailleurs (Claude ?)'
      : 'Carte relue du projet : elle a été modifiée ailleurs (Claude ?)',
  )
}
