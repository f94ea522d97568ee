// What the library page answers to the map editor, and what it keeps of an approval.

export interface ReponseTelechargement {
  type: 'glb'
  files: { id: string; name: string; kind: string; buffer: ArrayBuffer }[]
  errors: string[]
}

export interface ReponseApprobation {
  type: 'bibliotheque'
  carte: string
  version: number
  /** Catalogue keys. */
  models: string[]
  /** Paths in the library. */
  scenes: string[]
  errors: string[]
  ok: boolean
}

export type LibraryExportReply = ReponseTelechargement | ReponseApprobation

/** Sent while the page works: a line of its log. */
export interface Avancement {
  type: 'avancement'
  ligne: string
}

/** One record of the library's `index.json`. */
export interface LibraryApproval extends Omit<ReponseApprobation, 'type' | 'ok'> {
  /** ISO 8601. */
  date: string
  maps: string[]
}
