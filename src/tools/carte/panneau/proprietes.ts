// The right column: the fields of the selected item, or else the map's own settings.
import { clamp, mod } from '../../../shared/maths'
import type { FieldDescriptor, MapItem, Point2 } from '../../../world/types'
import { bouton, type Enfant, el, estSaisie, parId, remplir } from '../../elements'
import { geometrieDe } from '../edition/geometrie'
import { deleteSelected, duplicateSelected, selectItem } from '../edition/retouches'
import { estInterieur, etat, selection } from '../etat'
import { grouper, libelleDe, typeDe } from '../mots'
import { terrainHeightAt } from '../toile/relief'
import { fieldControl, type Valeur } from './champs'
import { sectionDuPlan } from './etages'
import { dansLaBase, etatDansEvenement, renderEventBlock, renderEventsSection } from './evenement'
import { renderToolOptions } from './palette'

/**
 * The panel is rebuilt whole at each rendering, for the selected item or, without one, for the
 * map. Since that replaces the field somebody may be typing in, the cursor is noted before and put
 * back after, as long as the subject is the same. Fields write into the item or the map through
 * setters, several of which correct the typed value first. The events section alone can be
 * refilled without the rest.
 */
const PAR_DEFAUT = { lumiere: 'nuit', meteo: 'nuageux', meteoForce: 40, vent: 30, ventDir: 270 }

/**
 * Rounded, then held in range: 42.6 gives 43, 130 gives 100, and an emptied field, which comes as
 * null, gives 0.
 */
const pourcent = (valeur: Valeur) => clamp(Math.round(Number(valeur)), 0, 100)

/** Each with what is stored for what was typed. */
const DEHORS: [FieldDescriptor, (valeur: Valeur) => Valeur][] = [
  [{ key: 'waterLevel', label: "Niveau de l'eau (m)", type: 'number', step: 0.1 }, Number],
  [
    {
      key: 'lumiere',
      label: 'Lumière ambiante',
      type: 'select',
      options: ['jour', 'matin', 'aube', 'nuit', 'nuit très noire', 'nuit très très noire'],
    },
    String,
  ],
  [
    {
      key: 'fog',
      label: 'Brume au sol (partout ; plus épaisse dans les zones « brume »)',
      type: 'select',
      options: ['aucune', 'légère', 'épaisse'],
    },
    String,
  ],
  [
    {
      key: 'meteo',
      label: 'Météo',
      type: 'select',
      options: ['clair', 'nuageux', 'pluie', 'orage', 'neige', 'brouillard'],
    },
    String,
  ],
  [{ key: 'meteoForce', label: 'Intensité de la météo (%)', type: 'number', step: 5, min: 0 }, pourcent],
  [{ key: 'vent', label: 'Vent (%)', type: 'number', step: 5, min: 0 }, pourcent],
  [
    {
      key: 'ventDir',
      label: 'Le vent vient du… (°, 0 = nord, 90 = est, 270 = ouest)',
      type: 'number',
      step: 15,
    },
    valeur => mod(Math.round(Number(valeur)), 360),
  ],
]

/** The map or the item whose fields show. */
let sujet = ''

export function renderPropertyPanel(): void {
  const item = selection()
  const panneau = parId('panneau')
  const precedent = sujet
  // Built on `fileId` and not on the map's own id, so typing in the id field doesn't count as a
  // change of subject.
  sujet = `${etat.fileId} ${item?.id}`
  // Must come before `remplir`, which takes the focused field out of the page.
  const remettreCurseur = prendreCurseur(panneau)
  remplir(panneau, ...(item ? panneauDItem(item) : panneauDeCarte()))
  // For another item the cursor is let go: a field of the same name there would otherwise take
  // over the typing.
  if (sujet === precedent) remettreCurseur()
}

/** Answers what puts the cursor into the same field of the panel's next version. */
function prendreCurseur(panneau: HTMLElement): () => void {
  const champ = document.activeElement as HTMLInputElement
  if (!estSaisie(champ) || !panneau.contains(champ)) return () => {}
  const { name, selectionStart, selectionEnd } = champ
  return () => {
    // Fields are found again by name, so names have to be unique within the panel; the floors put
    // their id in theirs for that.
    const suivant = [...panneau.querySelectorAll('input, textarea, select')].find(
      (autre): autre is HTMLInputElement => (autre as HTMLInputElement).name === name,
    )
    suivant?.focus({ preventScroll: true })
    // Number fields answer null for their selection and would throw if given one. Lists have no
    // such method, hence the optional call.
    if (selectionStart !== null) suivant?.setSelectionRange?.(selectionStart, selectionEnd)
  }
}

/**
 * The section exists only while the panel shows a map that isn't an event; otherwise there is
 * nothing to refill.
 */
export function rafraichirEvenements(): void {
  const section = document.getElementById('evenements')
  if (section) remplir(section, ...renderEventsSection())
}

function panneauDItem(item: MapItem): Enfant[] {
  const retrait = dansLaBase(item) ? 'Retirer de cet événement' : 'Effacer cet élément'
  return [
    el('h2', '', libelleDe(item.type)),
    el('p', 'aide', situation(item)),
    ...etatDansEvenement(item),
    ...(typeDe(item.type)?.fields ?? []).map(descripteur =>
      fieldControl(descripteur, item, valeur => {
        // Passing a setter replaces the default one, so the value has to be stored here as well. A
        // new kind is also remembered for its type, and the palette is redrawn to show it.
        Object.assign(item, { [descripteur.key]: valeur })
        if (descripteur.key !== 'kind') return
        etat.lastKind[item.type] = String(valeur)
        renderToolOptions()
      }),
    ),
    estInterieur() &&
      fieldControl({ key: 'floor', label: 'Étage', type: 'floor' }, item, etage => {
        // The empty choice arrives as null and is stored as the floor 'f0'.
        item.floor = String(etage ?? 'f0')
      }),
    el(
      'div',
      'rangee',
      bouton('Dupliquer', duplicateSelected),
      bouton(retrait, deleteSelected, { className: 'danger' }),
    ),
  ]
}

/**
 * Items without a usable geometry get their id instead of a place, since the canvas can't point to
 * them.
 */
function situation(item: MapItem): string {
  const { x, y, pts = [] } = item
  switch (geometrieDe(item)) {
    case null:
      return `Sans place sur la carte (${item.id})`
    case 'poly':
      return `${pts.length} points · aire ${aire(pts).toFixed(0)} m²`
    case 'line':
      return `${pts.length} points · longueur ${longueur(pts).toFixed(1)} m`
    default: {
      const altitude = estInterieur()
        ? ''
        : ` · altitude ${terrainHeightAt(etat.map.terrain, x, y).toFixed(1)} m`
      return `Position : ${x.toFixed(1)}, ${y.toFixed(1)} m${altitude}`
    }
  }
}

/**
 * Shoelace formula. For the first point `at(-1)` is the last one, which closes the outline. The
 * square (0,0), (10,0), (10,10), (0,10) sums to -200 and gives 100; `abs` makes the direction of
 * drawing irrelevant, and no points give 0.
 */
const aire = (pts: Point2[]): number =>
  Math.abs(pts.reduce((somme, [x, y], i) => somme + x * pts.at(i - 1)![1] - y * pts.at(i - 1)![0], 0)) / 2

/**
 * After `slice(1)`, `pts[i]` is the point before the current one: (0,0), (3,4), (3,10) give 5 + 6
 * = 11. A single point gives 0.
 */
const longueur = (pts: Point2[]): number =>
  pts.slice(1).reduce((somme, [x, y], i) => somme + Math.hypot(x - pts[i][0], y - pts[i][1]), 0)

function panneauDeCarte(): Enfant[] {
  const { map } = etat
  const label = map.evenement ? "Ce qui se passe (description de l'événement)" : 'Description générale'
  // One entry per type, in the order in which the types first occur among the items.
  const comptes = grouper(map.items, item => item.type).map(
    ([type, items]) => `${libelleDe(type)} : ${items.length}`,
  )
  return [
    ...(map.evenement ? [el('h2', '', 'Événement'), ...renderEventBlock()] : identite()),
    fieldControl({ key: 'description', label, type: 'textarea' }, map),
    ...(estInterieur() ? sectionDuPlan() : reglagesDuDehors()),
    !map.evenement && el('section', { id: 'evenements' }, ...renderEventsSection()),
    // The canvas can't show these, so this is the only way to them.
    ...map.items
      .filter(item => !geometrieDe(item))
      .map(item => bouton(`⚠ Sans place : ${libelleDe(item.type)} (${item.id})`, () => selectItem(item.id))),
    el('p', 'aide compte', comptes.join(' · ') || 'Carte vide'),
  ]
}

function identite(): Enfant[] {
  const { map } = etat
  return [
    el('h2', '', estInterieur() ? 'Intérieur' : 'Carte extérieure'),
    fieldControl({ key: 'name', label: 'Nom', type: 'text' }, map),
    fieldControl({ key: 'id', label: 'Identifiant (nom du fichier)', type: 'text' }, map, id => {
      // Each character other than an ASCII letter, a digit, '_' or '-' becomes one hyphen: « Phare
      // nord » is stored as « Phare-nord ».
      map.id = String(id).replace(/[^\w-]/g, '-')
    }),
  ]
}

function reglagesDuDehors(): Enfant[] {
  const { map } = etat
  // Missing settings are written into the map itself, before the fields below read them. The loose
  // comparison catches null and undefined only, so a wind of 0 stays 0.
  for (const [cle, valeur] of Object.entries(PAR_DEFAUT)) {
    if (map[cle as keyof typeof PAR_DEFAUT] == null) Object.assign(map, { [cle]: valeur })
  }
  const herite = map.evenement ? ' (relief et sols : ceux de la carte de base)' : ''
  // `retenir` turns what was typed into what is stored: a wind direction of 450 becomes 90, a wind
  // of 130 becomes 100.
  return [
    ...DEHORS.map(([descripteur, retenir]) =>
      fieldControl(descripteur, map, valeur => Object.assign(map, { [descripteur.key]: retenir(valeur) })),
    ),
    el(
      'p',
      'aide',
      `Taille : ${map.size.join(' × ')} m · relief : un point tous les ${map.terrain?.step} m${herite}`,
    ),
  ]
}
