// The page's key-value storage, which may be missing, full, or hold anything.

/** What can be computed again: it gives way when a write is refused. */
const CACHES = ['vantorel.textiles.']

export function readStoredJson<T>(key: string, fallback: T): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') ?? fallback
  } catch {
    return fallback
  }
}

export function readStoredText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function writeStoredJson(key: string, value: unknown): boolean {
  return ecrire(key, value) || (viderCaches() && ecrire(key, value))
}

function ecrire(key: string, value: unknown): boolean {
  try {
    localStorage.setItem(key, JSON.stringify(value))
    return true
  } catch {
    return false
  }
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
