// Every map visit is a page load, and a cloth takes long to settle: each is dropped once on a machine, and kept.

import { recall, retain } from '../../shared/kept'
import { hashStr } from '../../shared/random'
import { writeStoredText } from '../../shared/storage'
import { base64Bytes } from '../sculptures/format'
import { type ClothParams, SOLVER_VERSION, simulateCloth } from './solveur'

/** `sig` stands for the solver and its parameters; `d` is the positions' bytes in base64. */
interface ClothCacheRecord {
  sig: number
  d: string
}

const STORAGE_PREFIX = 'vantorel.textiles.tissu:'
const CLOTH_CACHE = new Map<string, Float32Array>()

/** The positions are shared: nobody changes them. Within a page the name alone decides. */
export function cachedCloth(name: string, params: ClothParams): Float32Array {
  const known = CLOTH_CACHE.get(name)
  if (known) return known
  const key = STORAGE_PREFIX + name
  const sig = hashStr(SOLVER_VERSION + JSON.stringify(params))
  // The text storage is emptied of cloths when the saves need its room; the map's own keeping is not.
  const kept = `tissu:${name}:${sig}`
  let positions = read(key, sig, 3 * params.nx * params.nz)
  if (!positions) write(key, sig, (positions = recall<Float32Array>(kept) ?? simulateCloth(params)))
  retain(kept, positions)
  CLOTH_CACHE.set(name, positions)
  return positions
}

function read(key: string, sig: number, length: number): Float32Array | null {
  try {
    const record: ClothCacheRecord | null = JSON.parse(localStorage.getItem(key) ?? 'null')
    if (record?.sig !== sig) return null
    const positions = new Float32Array(base64Bytes(record.d).buffer)
    return positions.length === length && positions.every(Number.isFinite) ? positions : null
  } catch {
    return null
  }
}

function write(key: string, sig: number, positions: Float32Array): void {
  const d = btoa(Array.from(new Uint8Array(positions.buffer), byte => String.fromCharCode(byte)).join(''))
  // Without room for it, the next page drops the cloth again.
  writeStoredText(key, JSON.stringify({ sig, d } satisfies ClothCacheRecord))
}
