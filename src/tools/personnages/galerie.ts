// The character editor's last tab: a card for each sheet of the browser's library.
import {
  deleteCharacter,
  downloadFile,
  type LibraryEntry,
  listCharacters,
  saveCharacter,
} from '../../characters/library'
import { newId } from '../../characters/spec'
import { bouton, el, parId, remplir } from '../elements'
import type { Editeur } from './editeur'
import { NON_STOCKE, showToast } from './message'

const VIDE =
  'Aucun personnage sauvegardé pour l’instant. Donne un nom à ton personnage, puis clique sur « Sauvegarder » : il apparaîtra ici avec son ID.'

/**
 * The library is read once per rendering. The export button closes over that same list, so a
 * change to the library reaches the cards and the export after the page is rendered again.
 */
export function renderLibraryPage(page: HTMLElement, editeur: Editeur): void {
  const entrees = listCharacters()
  remplir(
    page,
    el(
      'div',
      'rangee',
      bouton('Exporter la bibliothèque', () => exporter(entrees), { disabled: !entrees.length }),
      bouton('Importer…', () => parId('fichier').click()),
    ),
    entrees.length ? el('div', 'galerie', ...entrees.map(e => carte(e, editeur))) : el('p', 'aide', VIDE),
  )
}

/**
 * The file takes the bare sheets: thumbnails, saving times and project marks are left out.
 */
function exporter(entrees: LibraryEntry[]): void {
  const fichier = { format: 'vantorel-characters', version: 1, characters: entrees.map(({ spec }) => spec) }
  // The first ten characters of the ISO text are year, month and day, counted in UTC.
  const jour = new Date().toISOString().slice(0, 10)
  downloadFile(`vantorel_bibliotheque_${jour}.json`, JSON.stringify(fichier, null, 2))
}

function carte(entree: LibraryEntry, editeur: Editeur): HTMLElement {
  const { spec, thumb, savedAt, projet } = entree
  // Makes a click handler that runs the action and then refreshes the library, even if the action
  // returned early because the user refused.
  const puis = (action: (entree: LibraryEntry, editeur: Editeur) => void) => () => {
    action(entree, editeur)
    editeur.rafraichirBibliotheque()
  }
  const portrait = bouton('', puis(charger), { className: 'portrait', title: `Charger ${spec.name}` })
  // JSON.stringify puts the address in quotes and escapes those inside it, so that it cannot end
  // the url() early.
  if (thumb) portrait.style.backgroundImage = `url(${JSON.stringify(thumb)})`
  const date = new Date(savedAt).toLocaleDateString('fr-CA', {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
  })
  // The class marks the card whose ID is that of the sheet being edited.
  return el(
    'article',
    spec.id === editeur.state.spec.id ? 'courante' : '',
    portrait,
    el('b', '', spec.name || 'Sans nom'),
    el('code', '', spec.id),
    el('small', 'aide', date, projet && ` · ${projet === 'players' ? 'joueur' : 'projet'}`),
    el(
      'div',
      'rangee',
      bouton('Charger', puis(charger)),
      bouton('Copier', puis(copier), { title: 'Dupliquer avec un nouvel ID' }),
      bouton('Suppr.', puis(supprimer), { title: 'Supprimer', className: 'danger' }),
    ),
  )
}

function charger({ spec }: LibraryEntry, editeur: Editeur): void {
  // The question comes before setSpec, because that call replaces the sheet being edited.
  if (!editeur.confirmDiscard()) return
  editeur.setSpec(spec, { saved: true })
  showToast(`Chargé : ${spec.name} (${spec.id})`)
}

function copier({ spec, thumb }: LibraryEntry): void {
  // The spread is shallow: the nested parts still belong to the original entry, so nothing below
  // the top level may be changed here.
  const copie = { ...spec, id: newId(), name: `${spec.name} (copie)` }
  if (saveCharacter(copie, thumb)) showToast(`Copie créée : ${copie.id}`)
  else showToast(`Échec de la sauvegarde (${NON_STOCKE}).`, true)
}

function supprimer({ spec, projet, local }: LibraryEntry, editeur: Editeur): void {
  // Three cases: a sheet outside the project gets no warning, one with a local version as well is
  // told that its changes will be lost, and one from the project alone that it will return.
  const reste = !projet
    ? ''
    : local
      ? ' (Le projet en garde une autre version, qui reviendra au prochain démarrage : tes dernières modifications n’y sont pas et seront perdues.)'
      : ' (Son fichier reste dans le projet : il reviendra au prochain démarrage.)'
  if (!confirm(`Supprimer « ${spec.name} » (${spec.id}) de la bibliothèque ?${reste}`)) return
  deleteCharacter(spec.id)
  // Deleting the sheet being edited leaves it in the editor, but its saved text is forgotten.
  if (spec.id !== editeur.state.spec.id) return
  editeur.state.savedJSON = null
  editeur.marquer()
}
