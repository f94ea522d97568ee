// The map editor's one state record, and the signals by which what changes it reaches the panels that show it.
import { type BilanEvenement, bilan } from '../../shared/evenements'
import { newMap } from '../../world/map-model'
import type { MapItem } from '../../world/types'
import type { MapListEntry } from '../serveur/types'
import type { Changement, MapEditorState } from './types'

export const etat: MapEditorState = {
  map: newMap('exterieur', { name: 'Village dans les bois' }),
  tool: 'select',
  toolType: null,
  floor: 'f0',
  sel: null,
  cam: { x: 0, y: 0, z: 3 },
  pan: null,
  draw: null,
  drag: null,
  brush: { mode: 'raise', radius: 8, strength: 1 },
  flatten: null,
  groundIdx: 0,
  scatter: { radius: 6, spacing: 3 },
  scatterAcc: 0,
  snap: true,
  lastKind: Object.create(null),
  layers: { terrain: true, contours: true, grid: true, labels: true, icons: true, evt: true },
  undo: [],
  redo: [],
  avant: null,
  dirty: false,
  savedAt: null,
  savedText: null,
  fileId: '',
  opening: 0,
  serverStamp: null,
  lu: '',
  warnedStamp: null,
  mouse: { wx: 0, wy: 0, sx: 0, sy: 0, down: false, button: 0, shift: false },
  space: false,
  base: null,
  evtBilan: null,
  list: [],
}

/** What the next frame has to paint again. */
export const perime = { dessin: true, terrain: true }

export function requestRedraw(): void {
  perime.dessin = true
  etat.evtBilan = null
}

/** `carte`: another document, or another version of it. `panneau`: what the property panel shows. */
type Signal = 'carte' | 'panneau' | 'statut' | 'liste'

const signaux = new EventTarget()

export const annoncer = (signal: Signal): void => void signaux.dispatchEvent(new Event(signal))

export function ecouter(signal: Signal, ...vues: (() => void)[]): void {
  for (const vue of vues) signaux.addEventListener(signal, () => vue())
}

export const estInterieur = (): boolean => etat.map.kind === 'interieur'

export const surEtage = (item: MapItem): boolean => !estInterieur() || (item.floor || 'f0') === etat.floor

export const selection = (): MapItem | undefined => etat.map.items.find(item => item.id === etat.sel)

export const entreeDe = (id: string): MapListEntry | undefined => etat.list.find(entree => entree.id === id)

/** What the open event changes; nothing outside an event, or while its base isn't loaded. */
export function bilanOuvert(): BilanEvenement<MapItem> | null {
  if (!etat.base || etat.base.id !== etat.map.evenement?.base) return null
  etat.evtBilan ??= bilan(etat.base, etat.map)
  return etat.evtBilan
}

export function changementDe({ id }: MapItem): Changement | null {
  const changes = bilanOuvert()
  if (changes?.ajouts.has(id)) return 'ajout'
  return changes?.modifs.has(id) ? 'modif' : null
}

export function eventsOf(base: string, liste: readonly MapListEntry[] = etat.list): MapListEntry[] {
  return liste
    .filter(entree => entree.kind === 'evenement' && entree.base === base)
    .sort((a, b) => (a.ordre ?? 0) - (b.ordre ?? 0) || (a.evenement ?? '').localeCompare(b.evenement ?? ''))
}
