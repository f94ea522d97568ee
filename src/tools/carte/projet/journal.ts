// The project's history of its maps: the editor writes its own actions there, and shows everybody's.
// The journal never stops an action: what fails to be written is dropped.
import type { MapDocument } from '../../../world/types'
import { chemin, envoyer, lire } from '../../client'
import { el, heure, parId, remplir } from '../../elements'
import type { JournalEntry } from '../../serveur/types'
import { etat } from '../etat'
import { grouper } from '../mots'
import { summarizeChanges } from './resume'

/** Saves of one map this soon after a first one share its entry. */
const DUREE_GROUPE = 15 * 60_000
/**
 * The key is also the CSS class of the entry. Any other author gets the class `systeme` and shows
 * under the raw name, or « ? » when that is empty.
 */
const AUTEURS = new Map([
  ['toi', 'Toi'],
  ['claude', 'Claude'],
])
const VIDE =
  "Rien encore pour cette carte : chaque enregistrement, demande et réponse de Claude s'inscrira ici."

/**
 * The entry that further saves rewrite. `avant` is the map as it was before the first of them, and
 * `debut` the time of that first one; neither moves while the group lasts.
 */
let groupe: { entree: string; carte: string; avant: MapDocument | null; debut: number } | null = null
/** A save waits for the entry of the one before it. */
let file = Promise.resolve()

/**
 * The fields given win over the defaults, which describe the open map. A failure gives null
 * instead of rejecting.
 */
export function postJournal(champs: Omit<JournalEntry, 'id' | 'date' | 'qui'>): Promise<JournalEntry | null> {
  const entree = { qui: 'toi', carte: etat.map.id, nomCarte: etat.map.name, ...champs }
  return envoyer<JournalEntry>('POST', 'journal', entree).catch(() => null)
}

export function journalSave(avant: MapDocument | null, carte: MapDocument): Promise<void> {
  // The catch keeps the chain alive: after one rejected link, `then` would skip all later saves.
  file = file.then(() => inscrire(avant, carte)).catch(() => {})
  return file
}

async function inscrire(avant: MapDocument | null, carte: MapDocument): Promise<void> {
  const debut = Date.now()
  // Counted from the first save, not the latest: after one at minute 0, those at 5 and 10 rewrite
  // its entry and one at 16 starts another. Only one map is remembered at a time.
  if (groupe?.carte === carte.id && debut - groupe.debut < DUREE_GROUPE) {
    // Compared with the state before the group, so the entry tells the net change. If that was
    // undone, the entry already exists and has to say so.
    const resume = summarizeChanges(groupe.avant, carte) ?? { resume: 'Aucun changement net', details: [] }
    await envoyer('PUT', chemin('journal', groupe.entree), { ...resume, nomCarte: carte.name })
    return
  }
  const resume = summarizeChanges(avant, carte)
  // A save that changes nothing makes no entry and leaves the group as it was.
  if (!resume) return
  const entree = await postJournal({
    carte: carte.id,
    nomCarte: carte.name,
    action: avant ? 'modifié' : 'créé',
    ...resume,
  })
  // Without an entry there is no id to rewrite, so the next save tries to post its own.
  if (entree) groupe = { entree: entree.id, carte: carte.id, avant, debut }
}

export function openJournal(): Promise<void> {
  parId<HTMLDialogElement>('journal').showModal()
  return renderJournal()
}

export async function renderJournal(): Promise<void> {
  const toutes = parId<HTMLInputElement>('journal-toutes').checked
  const route = toutes ? 'journal' : `journal?carte=${encodeURIComponent(etat.map.id)}`
  const entrees = await lire<JournalEntry[]>(route).catch(() => null)
  const liste = parId('journal-liste')
  // Null means that the request failed, an empty array that nothing was written yet.
  if (!entrees?.length) return remplir(liste, el('p', 'aide', entrees ? VIDE : '(serveur absent)'))
  entrees.sort((a, b) => Date.parse(b.date) - Date.parse(a.date))
  const jours = grouper(entrees, ({ date }) =>
    new Date(date).toLocaleDateString('fr-CA', { dateStyle: 'full' }),
  )
  remplir(
    liste,
    ...jours.flatMap(([jour, duJour]) => [el('h3', '', jour), ...duJour.map(e => ligne(e, toutes))]),
  )
}

function ligne(
  { qui, action, date, maj, carte, nomCarte, resume, details }: JournalEntry,
  avecCarte: boolean,
) {
  // An entry rewritten since shows both its times.
  const quand = (maj ? [date, maj] : [date]).map(moment => heure(new Date(moment))).join(' → ')
  return el(
    'article',
    AUTEURS.has(qui) ? qui : 'systeme',
    el(
      'div',
      'rangee',
      el('b', '', AUTEURS.get(qui) ?? (qui || '?')),
      el('span', 'etiquette', action),
      el('span', 'aide', quand),
      avecCarte && el('span', 'aide', `· ${nomCarte || carte || ''}`),
    ),
    el('p', '', resume),
    Array.isArray(details) &&
      details.length > 0 &&
      el('ul', 'aide', ...details.map(detail => el('li', '', detail))),
  )
}
