// What the world draws only for a map's author, and a player never sees.
import type { Material, Mesh, Object3D } from 'three'
import type { MapItem } from '../world/types'

const AIDES: ReadonlySet<string> = new Set(['trigger', 'monster', 'spawn', 'note'])
const ZONES_VISIBLES: ReadonlySet<string | undefined> = new Set(['tronc', 'brume', 'marche'])

export const estUneAide = ({ type, kind }: MapItem) =>
  AIDES.has(type) || (type === 'zone' && !ZONES_VISIBLES.has(kind))

/** The colour that lies over a zone's ground: one mesh for the whole map, which bears no item's id. */
export const estUneNappe = (object: Object3D) => ((object as Mesh).material as Material)?.name === 'zone'
