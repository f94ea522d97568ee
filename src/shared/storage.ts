// The page's key-value storage, which may be missing, full, or hold anything. Nothing here throws.

/** `local` outlives the window; `session` only the page. */
type Area = 'local' | 'session'

const storageOf = (area: Area): Storage => (area === 'local' ? localStorage : sessionStorage)

export function readStoredText(key: string, area: Area = 'local'): string | null {
  try {
    return storageOf(area).getItem(key)
  } catch {
    return null
  }
}

export function readStoredJson(key: string, fallback: unknown, area: Area = 'local'): unknown {
  try {
    return JSON.parse(readStoredText(key, area) ?? 'null') ?? fallback
  } catch {
    return fallback
  }
}

/** `null` takes the key away. False when the storage refuses. */
export function writeStoredText(key: string, text: string | null, area: Area = 'local'): boolean {
  try {
    if (text === null) storageOf(area).removeItem(key)
    else storageOf(area).setItem(key, text)
    return true
  } catch {
    return false
  }
}
