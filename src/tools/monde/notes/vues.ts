// How notes look on the page: the form of a new one, the form of an old one, and the list of all.
import { bouton, dateCourte, type Enfant, el } from '../../elements'
import type { MapNote, NoteDraft } from '../types'
import { ABANDONNE, couleurDe, FAIT, NOTE_STATUSES } from './carnet'

/**
 * A filter value that is not one of the statuses: passe lets a note of any status through for it,
 * and panneau labels it "Toutes".
 */
export const TOUS = 'tous'

/** What the buttons of a form do. */
export interface Gestes {
  enregistrer(): unknown
  fermer(): unknown
  voir(): unknown
  supprimer(): unknown
}

export interface Liste {
  file: string
  notes: readonly MapNote[]
  /**
   * TOUS or the status that a note must have to be listed.
   */
  filter: string
  /** Why the file can't be read. */
  panne: string
  describe(note: MapNote): string
  filtrer(filter: string): void
  fermer(): void
  voir(note: MapNote): void
  /**
   * Gets the rectangle of the pencil button, so that the form can open at the height of that row.
   */
  modifier(note: MapNote, touche: DOMRect): void
}

const CLASSES = new Map<string, string>([
  [FAIT, 'faite'],
  [ABANDONNE, 'faite barree'],
])

/**
 * This form has no status buttons, so saisie answers an undefined status for it. Its field starts
 * empty: until something other than blanks is typed, nothing counts as being in progress.
 */
export function formulaireNeuf(draft: NoteDraft, file: string, gestes: Gestes): Enfant[] {
  const cible = draft.targetType ? `${draft.targetName} (${draft.targetType})` : 'le sol'
  return [
    el('div', '', el('b', '', 'Nouvelle note'), el('span', 'aide', ` · ${file}`)),
    el('p', 'aide', `sur ${cible} · ${draft.pos.map(n => n.toFixed(1)).join(', ')}`),
    el('textarea', { rows: 4, placeholder: "Ce qu'il faut changer ici…" }),
    el(
      'div',
      'rangee',
      bouton('Enregistrer', gestes.enregistrer, { className: 'principal' }),
      bouton('Annuler', gestes.fermer),
      el('span', 'aide', 'Ctrl+Entrée'),
    ),
  ]
}

export function formulaire(note: MapNote, numero: number, cible: string, gestes: Gestes): Enfant[] {
  const date = el('span', 'aide', ` · ${formatNoteDate(note.created)}`)
  return [
    el('div', 'rangee', pastille(note, numero), el('b', '', `Note n° ${numero}`), date),
    el('p', 'aide', cible),
    el('textarea', { rows: 4, value: note.text ?? '' }),
    note.reponse && el('p', 'reponse', `Claude : ${note.reponse}`),
    choixDuStatut(note.status),
    el(
      'div',
      'rangee',
      bouton('Enregistrer', gestes.enregistrer, { className: 'principal' }),
      bouton('Vue', gestes.voir, { title: "Revenir à la vue d'où la note a été posée" }),
      enDeuxTemps(gestes.supprimer),
      bouton('Fermer', gestes.fermer),
    ),
  ]
}

/** What has been typed and chosen in either form. */
export function saisie(popup: HTMLElement): { text: string; status?: string } {
  // Needs a form in the popup: without a textarea this throws, so callers first check that one is
  // open. The text is trimmed, so blanks added at either end don't count as a change.
  return {
    text: popup.querySelector('textarea')!.value.trim(),
    status: popup.querySelector<HTMLButtonElement>('.statuts .actif')?.value,
  }
}

/**
 * The list and the pins in the scene share this test, so both show the same notes.
 */
export const passe = (note: MapNote, filter: string): boolean => filter === TOUS || note.status === filter

export function panneau(liste: Liste): Enfant[] {
  const { file, notes, filter, panne } = liste
  // Counts are taken over all the notes, not over the filtered ones. With three notes of which one
  // is "à faire", the buttons read "Toutes 3" and "à faire 1" whatever the filter is.
  const filtres = [TOUS, ...NOTE_STATUSES].map(nom => {
    const texte = `${nom === TOUS ? 'Toutes' : nom} ${notes.filter(note => passe(note, nom)).length}`
    return bouton(texte, () => liste.filtrer(nom), { className: nom === filter ? 'actif' : '' })
  })
  // The number comes from the place in the whole list, before filtering, and so matches the pin.
  // If the first and third notes pass, they are shown as 1 and 3.
  const lignes = notes.flatMap((note, i) => (passe(note, filter) ? ligne(note, i + 1, liste) : []))
  return [
    el(
      'div',
      'tete',
      el('h2', '', 'Notes'),
      el('span', 'aide', file),
      bouton('×', liste.fermer, { title: 'Fermer (L)' }),
    ),
    el('div', 'rangee', ...filtres),
    lignes.length
      ? el('ol', '', ...lignes)
      : el('p', 'aide', panne || 'Aucune note. N (ou « + Note ») pour en accrocher une.'),
  ]
}

function ligne(note: MapNote, numero: number, liste: Liste): HTMLElement {
  const modifier = el('button', { type: 'button', title: 'Modifier' }, '✎')
  // One handler serves the whole row, as a click on the pencil bubbles up to it. The button holds
  // nothing but text, so the target is then the button itself.
  const onclick = ({ target }: MouseEvent) =>
    target === modifier ? liste.modifier(note, modifier.getBoundingClientRect()) : liste.voir(note)
  return el(
    'li',
    { title: 'Clic : aller à la vue de la note', onclick },
    pastille(note, numero),
    el(
      'div',
      '',
      el('p', CLASSES.get(note.status), note.text),
      note.reponse && el('p', 'reponse', `↳ ${note.reponse}`),
      el(
        'p',
        'aide',
        `${note.status} · ${liste.describe(note)} · `,
        el('time', '', formatNoteDate(note.created)),
      ),
    ),
    modifier,
  )
}

function pastille({ status }: MapNote, numero: number): HTMLElement {
  const rond = el('span', 'pastille', `${numero}`)
  rond.style.background = couleurDe(status)
  return rond
}

/**
 * The choice lives in the "actif" class alone, where saisie reads it; no note changes until the
 * form is saved.
 */
function choixDuStatut(actuel: string): HTMLElement {
  const marquer = (choisi: string) => {
    // A status that has no button leaves none active; saving then keeps the status of the note.
    for (const touche of touches) touche.classList.toggle('actif', touche.value === choisi)
  }
  const touches = NOTE_STATUSES.map(value => bouton(value, () => marquer(value), { value }))
  marquer(actuel)
  return el('div', 'rangee statuts', ...touches)
}

function enDeuxTemps(supprimer: () => unknown): HTMLElement {
  const touche = el('button', { type: 'button', className: 'danger' }, 'Supprimer')
  touche.onclick = ({ detail }) => {
    // The second half of a double click answers no question.
    if (detail > 1) return
    // The test comes before the arming, or the first click would already delete. Click one finds
    // no "arme" and adds it; a separate second click finds it and deletes. The button stays armed
    // for as long as this form lives.
    if (touche.classList.contains('arme')) supprimer()
    touche.classList.add('arme')
    touche.textContent = 'Confirmer ?'
  }
  return touche
}

function formatNoteDate(iso = ''): string {
  const date = new Date(iso)
  // A missing date gives an empty text, and one that can't be parsed is shown as it was written.
  return Number.isNaN(date.getTime()) ? iso : dateCourte(date)
}
