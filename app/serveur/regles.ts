// What the page may ask of its host, and which keys the host keeps for itself.

export type Demande = 'souris' | 'plein-ecran' | 'fenetre'

const MESSAGES = new Map<string, Demande>([
  ['vantorel:reprendre-souris', 'souris'],
  ['vantorel:plein-ecran', 'plein-ecran'],
  ['vantorel:fenetre', 'fenetre'],
])

/** The request in a console message of the page; only exact texts count. */
export const demande = (texte: unknown): Demande | undefined =>
  typeof texte === 'string' ? MESSAGES.get(texte) : undefined

export interface Touche {
  key: string
  ctrlKey: boolean
  altKey: boolean
  shiftKey: boolean
  metaKey: boolean
}

/**
 * `basculer`, `outils` and `recharger` are for the host, and the page never sees them. `retenir` goes to the page,
 * but not to the browser: someone who walks on W and crouches on Control must not close the game.
 * Runs inside the page, so it stands on nothing outside itself.
 */
export function regleTouche(t: Touche): 'basculer' | 'outils' | 'recharger' | 'retenir' | undefined {
  if (t.key === 'F11') return 'basculer'
  if (t.key === 'F12') return 'outils'
  const touche = t.key.toLowerCase()
  if (t.ctrlKey && touche === 'r') return 'recharger'
  // Alt with an arrow goes through the history, with F4 it closes the window as everywhere.
  if (t.altKey && !t.ctrlKey) return /^(arrow.*|home|[def])$/.test(touche) ? 'retenir' : undefined
  if (/^F\d+$/.test(t.key)) return 'retenir'
  // AltGr, which writes characters.
  if (t.ctrlKey && t.altKey) return undefined
  // Text fields keep their copy, paste, cut, undo and select all; Command+Q quits everywhere on macOS.
  const champ = t.shiftKey ? /^([vz]|arrow.*|home|end)$/ : /^([acvxyz]|arrow.*|home|end|backspace|delete)$/
  const seule = /^(control|meta|shift|alt)$/.test(touche) || (t.metaKey && touche === 'q')
  return (t.ctrlKey || t.metaKey) && !seule && !champ.test(touche) ? 'retenir' : undefined
}
