// Writes what the game must not lose: when the storage is full, caches make room.

import { writeStoredText } from '../../shared/storage'

/** What can be computed again: it gives way when a write is refused. */
const CACHES = ['vantorel.textiles.']

export function writeStoredJson(key: string, value: unknown): boolean {
  const texte = JSON.stringify(value)
  return writeStoredText(key, texte) || (viderCaches() && writeStoredText(key, texte))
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
