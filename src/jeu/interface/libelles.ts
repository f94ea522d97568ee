// Every hint that names a control is on the page twice, for the keyboard and for the pad; the body's class
// `manette` shows one. A pad's button is named as it is printed on the player's own kind of pad.
import { readStoredText } from '../../shared/storage'
import { escapeHtml, makeElement } from './elements'
import './libelles.css'

export type PadFamily = 'xbox' | 'ps' | 'nintendo'

/** In the session's storage, so that the next map's first hint is right before any button is pressed. */
export const PAD_FAMILY_KEY = 'vantorel.manette'

const FAMILLES: readonly PadFamily[] = ['xbox', 'ps', 'nintendo']

/** By the button's place in the standard layout; one label for each of `FAMILLES`. */
const PAD_LABELS: ReadonlyMap<string, readonly string[]> = new Map([
  ['a', ['A', '✕', 'B']],
  ['b', ['B', '○', 'A']],
  ['x', ['X', '□', 'Y']],
  ['y', ['Y', '△', 'X']],
  ['lb', ['LB', 'L1', 'L']],
  ['rb', ['RB', 'R1', 'R']],
  ['lt', ['LT', 'L2', 'ZL']],
  ['rt', ['RT', 'R2', 'ZR']],
  ['select', ['Select', 'Share', '−']],
  ['start', ['Start', 'Options', '+']],
  ['l3', ['L3', 'L3', 'L3']],
  ['r3', ['R3', 'R3', 'R3']],
])

let famille = familleGardee()

export function familleGardee(): PadFamily | null {
  return FAMILLES.find(nom => nom === readStoredText(PAD_FAMILY_KEY, 'session')) ?? null
}

export function padFamily(id: string): PadFamily {
  if (/054c|playstation|dualsense|dualshock|wireless controller|\bps[345]\b/i.test(id) && !/xbox/i.test(id))
    return 'ps'
  return /057e|nintendo|pro controller|joy-?con/i.test(id) ? 'nintendo' : 'xbox'
}

/** The family whose labels `bouton` gives from now on. */
export function setPadFamily(family: PadFamily | null): void {
  famille = family
}

export function bouton(name: string): string {
  return PAD_LABELS.get(name)?.[FAMILLES.indexOf(famille ?? 'xbox')] ?? name
}

export const gamepadActive = () => globalThis.document?.body.classList.contains('manette') ?? false

export function dualLabel(keyboard?: string | null, pad?: string | null): DocumentFragment {
  const paire = document.createDocumentFragment()
  paire.append(makeElement('span', 'qv-clavier', keyboard), makeElement('span', 'qv-manette', pad))
  return paire
}

export function dualLabelHtml(keyboard?: string | null, pad?: string | null): string {
  const [clavier, manette] = [keyboard, pad].map(texte => escapeHtml(texte ?? ''))
  return `<span class="qv-clavier">${clavier}</span><span class="qv-manette">${manette}</span>`
}
