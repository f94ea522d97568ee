// Writes what the game must not lose: when the storage is full, caches make room, and what can't be read is never
// written over.

import { readStoredText, writeStoredText } from '../../shared/storage'

/** What can be computed again: it gives way when a write is refused. */
const CACHES = ['vantorel.textiles.']

export function writeStoredJson(key: string, value: unknown): boolean {
  const texte = JSON.stringify(value)
  return writeStoredText(key, texte) || (viderCaches() && writeStoredText(key, texte))
}

/**
 * Writes over a record of which this part can't be read. It is moved aside, where a hand may still mend it: two copies
 * might not fit. Either both are written, or all stays as it was.
 */
export function replaceDamaged(key: string, abime: string, value: unknown): boolean {
  const ancien = readStoredText(key)
  let cote = `${key}.abime`
  for (let n = 2; readStoredText(cote) !== null; n++) cote = `${key}.abime${n}`
  writeStoredText(key, null)
  if (writeStoredText(cote, abime) && writeStoredJson(key, value)) return true
  writeStoredText(cote, null)
  writeStoredText(key, ancien)
  return false
}

/** True when there was something to free. */
function viderCaches(): boolean {
  try {
    const cles = Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i) ?? '')
    const caches = cles.filter(cle => CACHES.some(debut => cle.startsWith(debut)))
    for (const cle of caches) localStorage.removeItem(cle)
    return caches.length > 0
  } catch {
    return false
  }
}
