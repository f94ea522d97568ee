// Gives the mouse back to the game's view after a menu. Browsers grant that only on a gesture of the player's, and
// Escape counts as none: then the desktop host lends one, or the next key or click has to do.
import { inDesktopApp } from '../etat/options'
import type { Jeu } from '../types'

/** For a browser that doesn't answer the request. */
const VERIFIER_MS = 120
const GESTES = ['keydown', 'pointerdown'] as const

const aReprendre = ({ ui }: Jeu) => !document.pointerLockElement && !ui.open

async function verrouiller({ P }: Jeu): Promise<void> {
  await (P.vp.renderer.domElement.requestPointerLock() ??
    new Promise(suite => setTimeout(suite, VERIFIER_MS)))
}

export async function reprendreSouris(jeu: Jeu, fromHost = false): Promise<void> {
  if (!jeu.pret || !aReprendre(jeu) || jeu.cine || jeu.P.life.dead || jeu.tactile || jeu.manette.active)
    return
  await verrouiller(jeu).catch(() => {})
  if (!aReprendre(jeu)) return
  if (inDesktopApp && !fromHost) console.log('vantorel:reprendre-souris')
  jeu.armerSouris()
}

export function armerSouris(jeu: Jeu): void {
  if (jeu.sourisArmee) return
  jeu.sourisArmee = true
  const auGeste = (event: Event) => {
    if (!event.isTrusted) return
    const utile = aReprendre(jeu)
    if (utile && (event as KeyboardEvent).key === 'Escape') return
    for (const type of GESTES) removeEventListener(type, auGeste, true)
    jeu.sourisArmee = false
    if (utile) verrouiller(jeu).catch(() => {})
  }
  for (const type of GESTES) addEventListener(type, auGeste, true)
}

/** The engine says that the mouse is free whenever it is; under a menu or a cinematic that is no news. */
export function taireSourisLiberee(jeu: Jeu): void {
  document.addEventListener('pointerlockchange', () => {
    const note = document.getElementById('note')
    if (note && !document.pointerLockElement && (jeu.ui.open || jeu.cine || jeu.P.life.dead))
      note.hidden = true
  })
}
