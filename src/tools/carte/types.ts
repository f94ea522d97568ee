// What the map editor holds while it works.
import type { BilanEvenement } from '../../shared/evenements'
import type { MapDocument, MapItem, Point2 } from '../../world/types'
import type { MapListEntry } from '../serveur/types'

export type Calque = 'terrain' | 'contours' | 'grid' | 'labels' | 'icons' | 'evt'
export type Changement = 'ajout' | 'modif' | 'retrait'
export type Poignee = { vertex: number } | { corner: number }

export interface Pinceau {
  mode: 'raise' | 'lower' | 'flatten' | 'smooth'
  radius: number
  strength: number
}

/** The shape being drawn: a rectangle between two corners, or a list of points. */
export type Ebauche = { type: string; a: Point2; b: Point2 } | { type: string; pts: Point2[] }

/** An item held by the mouse: by a handle, or whole. `orig` is the item as it was at the press. */
export interface Prise {
  o: MapItem
  h?: Poignee
  x0: number
  y0: number
  orig: MapItem
  moved: boolean
}

export interface MapEditorState {
  /** An event is held as its applied full map. */
  map: MapDocument
  tool: string
  toolType: string | null
  floor: string
  sel: string | null
  /** Centre of the view in metres, and pixels per metre. */
  cam: { x: number; y: number; z: number }
  pan: { sx: number; sy: number; x: number; y: number } | null
  draw: Ebauche | null
  drag: Prise | null
  brush: Pinceau
  /** The height that the flatten brush aims at. */
  flatten: number | null
  groundIdx: number
  scatter: { radius: number; spacing: number }
  scatterAcc: number
  snap: boolean
  lastKind: Record<string, string | undefined>
  layers: Record<Calque, boolean>
  undo: string[]
  redo: string[]
  /**
   * The project's version on the other side of the history's first step, when another's was taken in there: what was
   * undone before was made from an older one.
   */
  avant: Pick<MapEditorState, 'lu' | 'base' | 'serverStamp'> | null
  dirty: boolean
  savedAt: string | null
  /** The map's JSON as the project has it, when that is known. */
  savedText: string | null
  /** The id under which the map was opened or last saved: its own may have been retyped since. */
  fileId: string
  /** Grows whenever another document takes the canvas, so that a late answer can tell that it is late. */
  opening: number
  serverStamp: number | null
  /** Mark of the file's text that the open map was made from; empty when there was no file, or nobody knows. */
  lu: string
  /** Of the version from elsewhere that its user was warned of. */
  warnedStamp: number | null
  mouse: { wx: number; wy: number; sx: number; sy: number; down: boolean; button: number; shift: boolean }
  space: boolean
  /** The base that the open event was applied to. What the project made of it since comes in with a save. */
  base: MapDocument | null
  evtBilan: BilanEvenement<MapItem> | null
  list: MapListEntry[]
}
