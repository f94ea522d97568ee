// The left column: the tools of the map's kind, and the options of the one in hand. Also the layer toggles.
import { GROUND_KINDS, TOOLS } from '../../../world/map-model'
import { bouton, champ, choix, coche, curseur, type Enfant, el, parId, remplir } from '../../elements'
import { flashMessage } from '../dialogues'
import { pasDAimant } from '../edition/geometrie'
import { estInterieur, etat, perime, requestRedraw } from '../etat'
import { typeDe } from '../mots'
import type { Calque, Pinceau } from '../types'

/**
 * Choosing a tool always passes through `selectTool`, which sets the tool, its item type and the
 * active button, then rebuilds the options below. The options write straight into `etat` (brush,
 * scatter, ground, last kinds, snapping), where the tools' settings are kept. Opening another map
 * draws the palette again, and the tool in hand survives only if that map can use it.
 */
const TOOL_ICONS: Record<string, string | undefined> = {
  select: '⬚',
  height: '⛰️',
  ground: '🖌️',
  scatter: '🌲✦',
  forest: '🌲',
  water: '💧',
  zone: '▱',
  path: '〰️',
  fence: '╫',
  cable: '➰',
  building: '🏠',
  room: '▭',
  wall: '▮',
  stairs: '🪜',
}
const MODES: [Pinceau['mode'], string][] = [
  ['raise', 'Monter'],
  ['lower', 'Creuser'],
  ['flatten', 'Aplanir'],
  ['smooth', 'Adoucir'],
]
/**
 * Keyed by tool for the first three, and by the way an item is placed for the others.
 */
const AIDES = {
  select:
    'Clic : choisir. Glisser : déplacer. Carrés jaunes : sommets / coins. Suppr : effacer. Ctrl+D : dupliquer. R : tourner. Molette : zoom. Clic droit ou Espace + glisser : déplacer la vue.',
  height:
    'Glisser pour peindre le relief. Maj : inverse monter/creuser. Aplanir prend la hauteur au premier clic.',
  scatter:
    'Glisser pour semer des arbres (essences mêlées). Pour une grande forêt, tracer plutôt une zone « Forêt ».',
  ouverture: "Clic près d'un mur : la porte s'y colle et prend son sens.",
  point: 'Clic pour poser.',
  rect: "Glisser d'un coin à l'autre (ou clic : taille par défaut).",
  points:
    'Clic pour chaque point ; double-clic ou Entrée pour finir ; Retour arrière : dernier point ; Échap : annuler.',
}

const outils = () => TOOLS[estInterieur() ? 'interieur' : 'exterieur']

/**
 * Null for a tool that makes no item, and for one that this kind of map doesn't have.
 */
const toolItemType = (outil: string): string | null => outils().find(([cle]) => cle === outil)?.[2] ?? null

/** An event has its base's relief and ground. */
const estReserve = (outil: string): boolean =>
  Boolean(etat.map.evenement) && (outil === 'height' || outil === 'ground')

export function renderToolPalette(): void {
  const touches = outils().map(([outil, libelle, type]) => {
    // The tool's own sign comes first, then the icon of the item type that it makes, then a dot.
    const signe = TOOL_ICONS[outil] ?? typeDe(type ?? '')?.icon ?? '•'
    const touche = el(
      'button',
      { type: 'button', value: outil, onclick: () => selectTool(outil) },
      el('i', '', signe),
      libelle,
    )
    // Greyed but not disabled: a click still reaches `selectTool`, which tells why the tool isn't
    // available.
    if (estReserve(outil)) {
      touche.className = 'grise'
      touche.title = 'Commun à la carte de base et à tous ses événements : à peindre dans la carte de base'
    }
    return touche
  })
  remplir(parId('outils'), ...touches)
  // With the relief brush in hand, opening an event falls back to 'select' here, before
  // `selectTool` could show its message: that appears only for a click.
  const garde = outils().some(([outil]) => outil === etat.tool) && !estReserve(etat.tool)
  selectTool(garde ? etat.tool : 'select')
}

function selectTool(outil: string): void {
  if (estReserve(outil)) {
    flashMessage(
      'Relief et sols : communs à la carte de base et à tous ses événements. Les peindre dans la carte de base.',
    )
  }
  etat.tool = estReserve(outil) ? 'select' : outil
  // Taken from `etat.tool` and not from `outil`, since a reserved tool has just been replaced by
  // 'select'.
  etat.toolType = toolItemType(etat.tool)
  // A shape begun with the former tool is dropped.
  etat.draw = null
  for (const touche of parId('outils').querySelectorAll('button'))
    touche.classList.toggle('actif', touche.value === etat.tool)
  parId('toile').classList.toggle('viseur', etat.tool !== 'select')
  renderToolOptions()
  requestRedraw()
}

export function renderToolOptions(): void {
  // The grid step is read when the options are built, so the label is as old as the last
  // rendering.
  const aimant = coche(`Aimanter à la grille (${pasDAimant()} m)`, etat.snap, oui => {
    etat.snap = oui
  })
  remplir(parId('options'), ...optionsDe(etat.tool), aimant)
}

function optionsDe(outil: string): Enfant[] {
  const { brush, scatter } = etat
  if (outil === 'height') {
    // `option` rebuilds the options after each choice, which is what moves the mark to the new
    // mode.
    const modes = MODES.map(([mode, libelle]) =>
      option(libelle, brush.mode === mode, () => Object.assign(brush, { mode })),
    )
    return [
      el('div', 'modes', ...modes),
      reglage('Rayon', [2, 40, 1], brush, 'radius'),
      reglage('Force', [0.2, 4, 0.1], brush, 'strength'),
      aide(AIDES.height),
    ]
  }
  if (outil === 'ground') {
    return [
      nuancier(),
      aide(`Sol : ${GROUND_KINDS[etat.groundIdx].label}`),
      reglage('Rayon', [1, 40, 1], brush, 'radius'),
    ]
  }
  if (outil === 'scatter') {
    return [
      reglage('Rayon', [2, 30, 1], scatter, 'radius'),
      reglage('Espacement (m)', [1.5, 10, 0.5], scatter, 'spacing'),
      aide(AIDES.scatter),
    ]
  }
  // Tools without an item type that weren't handled above, 'select' among them, get the help of
  // 'select'.
  return etat.toolType ? [choixDeSorte(etat.toolType), aide(aideDe(etat.toolType))] : [aide(AIDES.select)]
}

const aide = (texte: string) => el('p', 'aide', texte)

/**
 * Doors and windows are told apart by type, since they snap to a wall. Of the rest, any geometry
 * but 'point' and 'rect', a missing one included, is explained as a series of points.
 */
function aideDe(type: string): string {
  if (type === 'door' || type === 'window') return AIDES.ouverture
  const geometrie = typeDe(type)?.geom
  return geometrie === 'point' || geometrie === 'rect' ? AIDES[geometrie] : AIDES.points
}

/**
 * The active class is fixed when the button is made, so the choice has to be stored before the
 * options are rebuilt.
 */
function option(libelle: string, choisie: boolean, choisir: () => void): HTMLButtonElement {
  const agir = () => {
    choisir()
    renderToolOptions()
  }
  return bouton(libelle, agir, { className: choisie ? 'actif' : '' })
}

function nuancier(): HTMLElement {
  // The index is named after the field of `etat` that it goes into, which lets `Object.assign`
  // take it as it is.
  const nuances = GROUND_KINDS.map(({ label, color }, groundIdx) => {
    const nuance = option('', groundIdx === etat.groundIdx, () => Object.assign(etat, { groundIdx }))
    nuance.title = label
    nuance.style.background = color
    return nuance
  })
  return el('div', 'nuancier', ...nuances)
}

/**
 * `bornes` holds the least value, the greatest and the step. `K` ties the key to its target, so
 * one helper serves both `brush` and `scatter`.
 */
function reglage<K extends string>(
  libelle: string,
  bornes: [number, number, number],
  cible: Record<K, number>,
  cle: K,
) {
  return curseur(libelle, bornes, cible[cle], valeur => {
    cible[cle] = valeur
    requestRedraw()
  })
}

function choixDeSorte(type: string): Enfant {
  // The type must be a known one: it comes from the tool in hand.
  const { fields, def } = typeDe(type)!
  const sorte = fields.find(({ key }) => key === 'kind')
  if (!sorte?.options) return null
  // The kind last chosen for this type, here or in an item's panel, then the type's default, then
  // an empty one.
  const liste = choix(sorte.options, etat.lastKind[type] ?? def.kind ?? '', kind => {
    etat.lastKind[type] = kind
  })
  return champ(sorte.label, liste)
}

export function renderLayerToggles(): void {
  const calque = (cle: Calque, libelle: string) =>
    coche(libelle, etat.layers[cle], visible => {
      etat.layers[cle] = visible
      // Marked for each layer, whichever one is toggled.
      perime.terrain = true
      requestRedraw()
    })
  remplir(
    parId('calques'),
    !estInterieur() && calque('terrain', 'Relief'),
    !estInterieur() && calque('contours', 'Courbes'),
    calque('grid', 'Grille'),
    calque('labels', 'Noms'),
    calque('icons', 'Icônes'),
    etat.map.evenement && calque('evt', 'Changements (+ ~ ×)'),
  )
}
