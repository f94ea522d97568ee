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
    // Right after Escape, browsers refuse for a second.
    if (utile) verrouiller(jeu).catch(() => aReprendre(jeu) && jeu.armerSouris())
  }
  for (const type of GESTES) addEventListener(type, auGeste, true)
}

/**
 * Escape and other windows take the mouse: nobody dies of it. What it does before a text isn't meant for the view, unless
 * the text turns that itself: then the hand may turn it elsewhere.
 */
export function surveillerSouris(jeu: Jeu): void {
  const toile = jeu.P.vp.renderer.domElement
  const retenir = (event: Event) => {
    const ecran = jeu.ui.open && !(jeu.ui.open.kind === 'texte' && jeu.montre)
    if (!jeu.pret || ecran || jeu.cine) event.stopImmediatePropagation()
  }
  toile.addEventListener('pointermove', retenir, true)
  document.addEventListener('pointerlockchange', () => {
    if (document.pointerLockElement) return
    pauserSansSouris(jeu)
    // The engine says that it is free whenever it is; under a menu or a cinematic that is no news.
    const note = document.getElementById('note')
    if (note && (jeu.ui.open || jeu.cine || jeu.P.life.dead)) note.hidden = true
  })
}

function pauserSansSouris(jeu: Jeu): void {
  const enMain = jeu.tactile || jeu.manette.active
  if (!jeu.pret || !aReprendre(jeu) || jeu.cine || jeu.P.life.dead || enMain) return
  // A gesture comes to its end first.
  if (jeu.busy) requestAnimationFrame(() => pauserSansSouris(jeu))
  else void jeu.pause()
}
