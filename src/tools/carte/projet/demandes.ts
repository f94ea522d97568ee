// Work handed to the outside assistant: requests are stored in the project, and its replies read from there.
import { chemin, envoyer, lire, raison } from '../../client'
import { dateCourte, el, parId, remplir } from '../../elements'
import type { AssistantRequest } from '../../serveur/types'
import { flashMessage, promptForFields } from '../dialogues'
import { estInterieur, etat, selection } from '../etat'
import { libelleDe } from '../mots'
import { saveMap } from './fichiers'
import { postJournal } from './journal'

const REQUEST_ACTIONS = new Map([
  ['batir', 'Bâtir la 3D'],
  ['raffiner', 'Raffiner un élément'],
  ['reviser', 'Réviser (notes 3D)'],
  ['approuver', 'Approuvée'],
  ['finaliser', 'Finaliser'],
  ['autre', 'Autre'],
])
const TEINTES = new Map([
  ['en cours', 'en-cours'],
  ['fait', 'fait'],
])
const MONTREES = 12
const RELECTURE = 4000

let minuterie: ReturnType<typeof setInterval> | undefined

/**
 * An action missing from the table shows under its raw key.
 */
const libelle = (action: string): string => REQUEST_ACTIONS.get(action) ?? action

/** Every key is there, so that a context taken earlier replaces a later one whole. */
export function requestContext(): Partial<AssistantRequest> {
  const { map } = etat
  const item = selection()
  return {
    map: map.id,
    mapName: map.name,
    mapKind: map.kind,
    floor: estInterieur() ? etat.floor : undefined,
    evenement: map.evenement,
    element: item && { id: item.id, type: item.type, kind: item.kind || null, name: item.name || null },
  }
}

/**
 * Unsaved work is stored first, so that the request and the project speak of the same map. The
 * extra fields are spread last: approval passes the context it took at the start, and it wins over
 * the current one. Failures reach the caller. Approval writes its own journal entry, hence the
 * exception below.
 */
export async function sendRequest(action: string, text: string, plus: Partial<AssistantRequest> = {}) {
  if (etat.dirty) await saveMap()
  const demande = await envoyer<AssistantRequest>('POST', 'demandes', {
    action,
    text,
    ...requestContext(),
    ...plus,
  })
  if (action !== 'approuver') {
    void postJournal({
      action: 'demande',
      resume: libelle(action) + (text && ` : ${text}`),
      demande: demande.id,
    })
  }
  return demande
}

export function openRequestDialog(): void {
  const dialogue = parId<HTMLDialogElement>('demandes')
  const item = selection()
  const element = item
    ? `élément : ${libelleDe(item.type)}${item.kind ? ` « ${item.kind} »` : ''}${item.name ? ` — ${item.name}` : ''}`
    : 'aucun élément sélectionné'
  // The proposed action follows the selection: raffiner with an item, batir without.
  parId<HTMLSelectElement>('demande-quoi').value = item ? 'raffiner' : 'batir'
  parId('demande-contexte').textContent = `Carte : ${etat.map.name} (${etat.map.id}) · ${element}`
  dialogue.showModal()
  void renderRequests()
  // One timer at a time: reopening the dialog stops the earlier one. Closing it doesn't; the next
  // tick finds the dialog closed and clears the timer.
  clearInterval(minuterie)
  minuterie = setInterval(() => (dialogue.open ? renderRequests() : clearInterval(minuterie)), RELECTURE)
}

export async function envoyerDemande(): Promise<void> {
  const texte = parId<HTMLTextAreaElement>('demande-texte')
  try {
    await sendRequest(parId<HTMLSelectElement>('demande-quoi').value, texte.value.trim())
  } catch (erreur) {
    return flashMessage(`Envoi impossible : ${raison(erreur)}`)
  }
  // Cleared after a successful sending alone, so a failure leaves the text there for another try.
  texte.value = ''
  flashMessage('Demande envoyée à Claude')
  await renderRequests()
}

async function renderRequests(): Promise<void> {
  // A failed request gives null and a project without requests gives an empty list, so the two can
  // show different words.
  const demandes = await lire<AssistantRequest[]>('demandes').catch(() => null)
  const liste = parId('demandes-liste')
  // Requests are stored oldest first. Of 30, the last twelve are kept and turned round: 30 down to
  // 19. The reversal works on the copy made by slice.
  if (demandes?.length) remplir(liste, ...demandes.slice(-MONTREES).reverse().map(ligne))
  else remplir(liste, el('p', 'aide', demandes ? "Aucune demande pour l'instant." : '(serveur absent)'))
}

function ligne({
  action,
  map,
  mapName,
  element,
  status,
  created,
  text,
  reply,
}: AssistantRequest): HTMLElement {
  const sujet = ` · ${mapName || map}${element ? ` · ${element.name || element.type}` : ''}`
  // An empty text or a missing reply leaves a falsy child in place of a paragraph.
  return el(
    'article',
    TEINTES.get(status) ?? '',
    el(
      'div',
      'rangee',
      el('span', '', el('b', '', libelle(action)), sujet),
      el('span', 'etiquette', status),
      el('span', 'aide', dateCourte(new Date(created))),
    ),
    text && el('p', '', text),
    reply && el('p', 'reponse', `↳ ${reply}`),
  )
}

export async function requestReview(): Promise<void> {
  // Notes that can't be read count as 0, so the dialog still opens without them.
  const ouvertes = await lire<{ status?: string }[]>(chemin('notes', etat.map.id))
    .then(notes => notes.filter(note => note.status === 'à faire').length)
    .catch(() => 0)
  const saisie = await promptForFields({
    title: 'Réviser',
    text: `Claude va relire les notes 3D de « ${etat.map.name} » (${ouvertes} à faire) et raffiner en conséquence.`,
    fields: [
      {
        key: 'texte',
        label: 'Précisions (facultatif)',
        placeholder: 'Ex. : surtout la brume et les arbres cassés…',
        multiline: true,
      },
    ],
    ok: 'Envoyer à Claude',
  })
  if (!saisie) return
  try {
    // A blank answer becomes a sentence with the count, so the request has some text.
    const texte = saisie.texte.trim() || `Relire les ${ouvertes} nouvelles notes 3D et raffiner`
    await sendRequest('reviser', texte, { notesOuvertes: ouvertes })
    flashMessage('Révision demandée à Claude')
  } catch (erreur) {
    flashMessage(`Envoi impossible : ${raison(erreur)}`)
  }
}
