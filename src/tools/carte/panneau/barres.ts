// The top bar and the status line: which map is open, whether it is saved, and which others there are.
import { MOST_ITEMS } from '../../../world/check-map'
import { parId, remplirChoix } from '../../elements'
import { copiesDe, idsDesCopies } from '../copie-locale'
import { entreeDe, estInterieur, etat, eventsOf } from '../etat'
import { icone } from '../mots'
import { projet } from '../projet/liste'
import { terrainHeightAt } from '../toile/relief'

/** No id looks like this. */
export const NOUVEL_EVENEMENT = '+'

/**
 * Each render function reads `etat` afresh and writes the result into fixed elements, so they can
 * be called in any order and as often as needed. The two lists are built as pairs of value and
 * text, where the value is a map's id, '' for the prompt or '+' for a new event. Their choice is
 * handled by the page, not here.
 */
type Entree = [string, string]

export function renderMapInfo(): void {
  const { map } = etat
  const sorte = parId('sorte')
  const lieu = estInterieur() ? 'Intérieur' : 'Extérieur'
  // An event is named as such even when its map is an interior.
  sorte.textContent = map.evenement ? 'Événement' : lieu
  sorte.classList.toggle('evenement', Boolean(map.evenement))
  parId('parent').hidden = !map.parent
}

export function updateStatusLine(): void {
  const { map, mouse, cam, dirty, savedAt } = etat
  // Readings that don't apply are falsy and drop out before the join, so no stray separator is
  // left.
  const releves = [
    `${mouse.wx.toFixed(1)}, ${mouse.wy.toFixed(1)} m`,
    !estInterieur() &&
      map.terrain &&
      `altitude ${terrainHeightAt(map.terrain, mouse.wx, mouse.wy).toFixed(2)} m`,
    `zoom ${cam.z.toFixed(1)} px/m`,
    `${map.items.length} éléments`,
    map.items.length > MOST_ITEMS && `⚠ le jeu n'en ouvre pas plus de ${MOST_ITEMS}`,
  ]
  const enregistree = savedAt ? `enregistré ${savedAt}` : ''
  dire('statut', releves.filter(Boolean).join(' · '))
  dire('nom', map.name)
  dire('sauvegarde', dirty ? '● non enregistré' : enregistree).classList.toggle('sale', dirty)
}

/** Called at every move of the mouse: an unchanged text costs no layout. */
function dire(id: string, texte: string): HTMLElement {
  const element = parId(id)
  if (element.textContent !== texte) element.textContent = texte
  return element
}

export function renderMapSelector(): void {
  const entrees: Entree[] = projet.absent
    ? [['', '(serveur de cartes absent)']]
    : [['', '— Ouvrir une carte —'], ...cartesDuProjet(), ...copiesOrphelines()]
  // An open map that isn't among the entries, such as one never saved, selects '' and so shows the
  // prompt.
  const ouverte = entrees.some(([id]) => id === etat.fileId) ? etat.fileId : ''
  remplirChoix(parId<HTMLSelectElement>('cartes'), entrees, ouverte)
}

function cartesDuProjet(): Entree[] {
  const cartes = etat.list.filter(({ kind }) => kind !== 'evenement')
  // Events are listed under their base; those whose base isn't in the list would appear nowhere,
  // so they get a line of their own at the end.
  const sansBase = etat.list.filter(({ kind, base }) => kind === 'evenement' && !entreeDe(base ?? ''))
  return [
    ...cartes.flatMap(({ id, kind, name, defaut }): Entree[] => [
      [id, `${icone(kind)} ${name} (${defaut ? 'fichier abîmé' : id})`],
      ...eventsOf(id).map((e): Entree => [e.id, `\u2003⚡ ${e.evenement}`]),
    ]),
    ...sansBase.map(({ id, name, base }): Entree => [id, `⚠ ${name} (base « ${base} » absente)`]),
  ]
}

/** Maps that were left before their first save live only in the browser. */
function copiesOrphelines(): Entree[] {
  return idsDesCopies()
    .filter(id => id !== etat.fileId && !entreeDe(id))
    .map(id => [id, `● ${copiesDe(id)[0]?.carte.name ?? id} (copie locale)`])
}

export function renderEventSelector(): void {
  const liste = parId<HTMLSelectElement>('moments')
  // With an event open, its base leads the list and its sibling events follow; with a base open,
  // the base itself does. The list hides while the project doesn't know that base.
  const base = etat.map.evenement?.base ?? etat.fileId
  const moments = eventsOf(base).map((e): Entree => [e.id, `⚡ ${e.evenement}`])
  liste.hidden = !entreeDe(base)
  remplirChoix(
    liste,
    [[base, 'Carte de base'], ...moments, [NOUVEL_EVENEMENT, '+ Nouvel événement…']],
    etat.fileId,
  )
}
