// The records that the authoring pages, the outside assistant and the development server exchange.
import type { MarqueEvenement } from '../../shared/evenements'
import type { MapDocument } from '../../world/types'

/** One line of GET `./api/cartes`. */
export interface MapListEntry {
  id: string
  kind: string
  name: string
  parent: string | null
  /** Ids of the maps inside this one: where its buildings lead, and those that name it as their parent. */
  interiors: string[]
  /** How many items the map holds; for an event, once it is applied. */
  items: number
  /** Milliseconds; larger after every write of the map, and for an event of its base too. */
  updated: number
  /** Why the file can't be read. Its name, its date and some of its interiors are all that is known then. */
  defaut?: string

  // events only
  base?: string
  evenement?: string
  ordre?: number
  changes?: { ajouts: number; modifs: number; retraits: number }
}

/** GET `./api/cartes/<id>?edition=1`: a map, and what a change of it is made from. */
export interface MapVersion {
  carte: MapDocument
  /** The map that an event was applied to. */
  base: MapDocument | null
  /** Mark of the file's text. A save names it, and is refused once the file says something else. */
  lu: string
}

export interface TrashEntry {
  id: string
  kind: string
  name: string
  /** Name in the trash folder, the key for restoring. */
  file: string
  /** Time of deletion as in a file name: "2026-01-31T20-15-00-000Z". */
  deleted: string
}

export interface ApprovalReply {
  id: string
  version: number
  /** Folder of the version, from the game folder. */
  dir: string
  /** The approved map, then its interiors. */
  maps: string[]
  notesOuvertes: number
}

export interface JournalEntry {
  id: string
  /** ISO 8601, as is `maj`, the time of the last update. */
  date: string
  maj?: string
  /** "toi" or "claude". */
  qui: string
  carte?: string
  nomCarte?: string
  action: string
  resume: string
  details?: string[]
  /** Id of the assistant request that the entry is about. */
  demande?: string
}

export interface AssistantRequest {
  id: string
  /** ISO 8601. */
  created: string
  /** "en attente", "en cours", then "fait". */
  status: string
  reply?: string
  action: string
  text: string
  map?: string
  mapName?: string
  mapKind?: string
  floor?: string
  evenement?: MarqueEvenement
  element?: { id: string; type: string; kind: string | null; name: string | null }
  notesOuvertes?: number
  version?: number
  dir?: string
  bibliotheque?: { modeles: number; scenes: string[]; erreurs: string[] }
}
