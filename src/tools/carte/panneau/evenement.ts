// What the property panel says of events: a map's list of them, an open one's own block, an item's state in it.
import type { MapItem } from '../../../world/types'
import { bouton, type Enfant, el } from '../../elements'
import { snapshotMap } from '../document'
import { annoncer, bilanOuvert, changementDe, entreeDe, etat, eventsOf } from '../etat'
import { createEventDialog, decompte } from '../projet/evenements'
import { openProjectMap } from '../projet/fichiers'
import { CHANGE_BADGES } from '../toile/traits'
import type { Changement } from '../types'
import { fieldControl } from './champs'

/**
 * Three builders answer children for the property panel and leave it to the caller to place them.
 * What changed comes from the comparison of the open event with its base, which may be
 * unavailable; then the counts and the item's state are left out. The two buttons that bring back
 * base items go through `retablir`, which makes each of them an undo step and has the panel drawn
 * again.
 */
const PRESENTATION =
  "La même carte à un autre moment de l'histoire (ex. : scientifiques installés autour du météore, puis tous morts et le matériel détruit). Le relief et les sols restent ceux-ci."

/** Filled apart from the panel: the list may arrive while somebody types there. */
export function renderEventsSection(): Enfant[] {
  const { id } = etat.map
  // An event needs a base that the project lists, so the button stays disabled for a map that
  // isn't there yet.
  const connue = Boolean(entreeDe(id))
  return [
    el('h3', '', 'Événements'),
    el('p', 'aide', PRESENTATION),
    ...eventsOf(id).map(e => bouton(`⚡ ${e.evenement}`, () => openProjectMap(e.id), { title: decompte(e) })),
    bouton('+ Nouvel événement (copie de la carte)', createEventDialog, {
      disabled: !connue,
      title: connue ? '' : "Enregistrer d'abord la carte",
    }),
  ]
}

export function renderEventBlock(): Enfant[] {
  const { map } = etat
  // Call this only with an event open; `panneauDeCarte` checks that first.
  const marque = map.evenement!
  // Without a loaded base, its id stands in for its name.
  const nomDeBase = etat.base?.name ?? marque.base
  const changes = bilanOuvert()
  // Empty when there is no comparison, which also leaves out the button below. The button adds
  // clones, so later edits in the event don't reach the objects it took them from.
  const retires = changes?.retraits ?? []
  return [
    fieldControl({ key: 'nom', label: "Nom de l'événement", type: 'text' }, marque, nom => {
      marque.nom = String(nom)
      // The map's name is rebuilt at each keystroke: base « Phare » and event « Tempête » give «
      // Phare · Tempête ».
      map.name = `${nomDeBase} · ${nom}`
    }),
    fieldControl(
      { key: 'ordre', label: "Moment dans l'histoire (ordre : 1, 2, 3…)", type: 'number', step: 1 },
      marque,
      ordre => {
        marque.ordre = Number(ordre)
      },
    ),
    el(
      'p',
      'aide',
      `Carte de base : « ${nomDeBase} » (${marque.base}). Fichier : worlds/${map.id}.json (seulement les différences).`,
    ),
    bouton('Ouvrir la base', () => openProjectMap(marque.base)),
    changes &&
      el(
        'p',
        '',
        teinte('ajout', `${changes.ajouts.size} ajouté(s)`),
        ' · ',
        teinte('modif', `${changes.modifs.size} modifié(s)`),
        ' · ',
        teinte('retrait', `${retires.length} retiré(s)`),
      ),
    retires.length > 0 &&
      bouton(`Remettre les ${retires.length} élément(s) retiré(s)`, () =>
        retablir(items => items.push(...structuredClone(retires))),
      ),
  ]
}

/**
 * The cases run from least to most known: no comparison gives nothing, an added item has no
 * original to go back to, and only a changed item whose original is found gets the button.
 */
export function etatDansEvenement(item: MapItem): Enfant[] {
  if (!bilanOuvert()) return []
  const changement = changementDe(item)
  if (changement === 'ajout') return [teinte('ajout', 'Ajouté par cet événement')]
  const origine = dansLaBase(item)
  if (!changement || !origine) return [el('p', 'aide', 'Comme dans la carte de base')]
  return [
    teinte('modif', 'Modifié dans cet événement'),
    bouton('Rétablir comme dans la base', () =>
      retablir(items => items.splice(items.indexOf(item), 1, structuredClone(origine))),
    ),
  ]
}

/**
 * Items are matched by id, so an item of an event must keep the id that it has in the base.
 */
export const dansLaBase = ({ id }: MapItem): MapItem | undefined =>
  etat.base?.items.find(item => item.id === id)

/**
 * The snapshot must come before the change, or undo would bring back the changed list. `changer`
 * works on the map's own array in place.
 */
function retablir(changer: (items: MapItem[]) => void): void {
  snapshotMap()
  changer(etat.map.items)
  annoncer('panneau')
}

function teinte(changement: Changement, texte: string): HTMLElement {
  const { couleur, signe } = CHANGE_BADGES[changement]
  const element = el('span', '', `${signe} ${texte}`)
  element.style.color = couleur
  return element
}
