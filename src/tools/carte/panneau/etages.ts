// The floors of an interior: the bar over the canvas, and their part of the property panel.
import type { MapFloor } from '../../../world/types'
import { bouton, el, parId, remplir } from '../../elements'
import { commitChange, snapshotMap } from '../document'
import { annoncer, estInterieur, etat, requestRedraw } from '../etat'
import { marqueDuMoment } from '../mots'
import { fieldControl, parVisite } from './champs'

/**
 * Buttons and fields here change `etat.map.floors` and `etat.map.size` directly, while
 * `etat.floor` holds the id of the floor in view. Switching floors goes through `showFloor`, which
 * redraws the bar, the canvas and the panel; a new floor is shown the same way. Lengths and
 * heights are in metres.
 */
const ENTRE_ETAGES = 3
const PLUS_PETIT_PLAN = 4
const PLUS_GRAND_PLAN = 1024

export function renderFloorBar(): void {
  const barre = parId('etages')
  // Highest floor first, as in a section of the building. `toSorted` works on a copy, so the order
  // in the map stays.
  const etages = (etat.map.floors ?? []).toSorted((a, b) => b.elevation - a.elevation)
  barre.hidden = !estInterieur()
  remplir(
    barre,
    ...etages.map(({ id, name }) =>
      bouton(name, () => showFloor(id), { className: id === etat.floor ? 'actif' : '' }),
    ),
  )
}

function showFloor(id: string): void {
  etat.floor = id
  // The bar doesn't listen to 'panneau', so it has to be drawn here to move its active mark.
  renderFloorBar()
  requestRedraw()
  annoncer('panneau')
}

/** An event can't hold a plan or floors of its own: there they only show. */
export function sectionDuPlan(): HTMLElement[] {
  const fige = Boolean(etat.map.evenement)
  const ajout = (libelle: string, sens: number) => bouton(libelle, () => addFloor(sens), { disabled: fige })
  const section = [
    coteDuPlan(0, 'Largeur du plan (m)'),
    coteDuPlan(1, 'Profondeur du plan (m)'),
    el('h3', '', 'Étages'),
    ...(etat.map.floors ?? []).map(ligneDEtage),
    el('div', 'rangee', ajout('+ Étage', 1), ajout('+ Sous-sol', -1)),
  ]
  if (!fige) return section
  // This reaches inputs only: the add buttons are disabled as they are made, and « Voir » keeps
  // working.
  for (const partie of section) for (const saisie of partie.querySelectorAll('input')) saisie.disabled = true
  return [...section, el('p', 'aide', 'Plan et étages : ceux de la carte de base.')]
}

function coteDuPlan(axe: 0 | 1, label: string): HTMLElement {
  const { size } = etat.map
  return fieldControl(
    { key: `${axe}`, label, type: 'number', step: 1, min: PLUS_PETIT_PLAN },
    size,
    valeur => {
      // Held between 4 and 1024: a typed 2 is stored as 4, 5000 as 1024, and an emptied field,
      // which arrives as null and counts as 0, as 4.
      size[axe] = Math.min(PLUS_GRAND_PLAN, Math.max(PLUS_PETIT_PLAN, Number(valeur)))
    },
  )
}

function ligneDEtage(etage: MapFloor): HTMLElement {
  const nom = el('input', { name: `nom-${etage.id}`, value: etage.name })
  nom.oninput = () => {
    commitChange()
    etage.name = nom.value
    renderFloorBar()
  }
  const hauteur = el('input', {
    name: `hauteur-${etage.id}`,
    type: 'number',
    step: '0.1',
    title: 'Hauteur du plancher (m)',
    value: `${etage.elevation}`,
  })
  parVisite(hauteur, 'input', () => {
    etage.elevation = Number(hauteur.value)
    // The bar is sorted by elevation, so a new height may change the order of its buttons.
    renderFloorBar()
  })
  return el(
    'div',
    'etage',
    nom,
    hauteur,
    bouton('Voir', () => showFloor(etage.id)),
  )
}

function addFloor(sens: number): void {
  snapshotMap()
  etat.map.floors ??= []
  const { floors } = etat.map
  // The outermost elevation in the direction asked for. With floors at 0 and 3, `sens` 1 finds 3
  // and the new floor goes to 6; `sens` -1 finds 0 and it goes to -3. Without floors it counts
  // from 0.
  const bout = floors.length ? sens * Math.max(...floors.map(etage => sens * etage.elevation)) : 0
  const id = `f${marqueDuMoment()}`
  floors.push({
    id,
    name: sens > 0 ? `Étage ${floors.length}` : 'Sous-sol',
    elevation: Math.round((bout + sens * ENTRE_ETAGES) * 10) / 10,
    height: 2.8,
  })
  showFloor(id)
}
