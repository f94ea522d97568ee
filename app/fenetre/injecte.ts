// Runs in every document of the game ahead of the page's own scripts: keys, closing, full screen and title.
// It is sent to the browser as text, so it stands on nothing outside itself but what it is handed.
import type { regleTouche } from '../serveur/regles'

export const LIAISON = 'vantorelHote'
export const LIAISON_COFFRE = 'vantorelCoffre'

export type Appel = 'basculer' | 'outils' | 'recharger' | 'fermer' | 'plein-ecran' | 'fenetre' | 'taille'

export function injecter(regle: typeof regleTouche, liaison: string): void {
  const page = window as unknown as Record<string, (appel: string) => void>
  const appeler = page[liaison] as (appel: Appel) => void
  delete page[liaison]

  window.addEventListener(
    'keydown',
    e => {
      // Keys that the game's own pad and touch controls send are none of the host's business.
      const suite = e.isTrusted && regle(e)
      if (!suite) return
      e.preventDefault()
      if (suite === 'retenir') return
      e.stopImmediatePropagation()
      if (!e.repeat) appeler(suite)
    },
    true,
  )
  if (window !== window.top) return

  // A page that has been navigated may not close its window by itself.
  window.close = () => appeler('fermer')
  document.addEventListener('fullscreenchange', () =>
    appeler(document.fullscreenElement ? 'plein-ecran' : 'fenetre'),
  )
  window.addEventListener('resize', () => {
    if (outerWidth < 640 || outerHeight < 360) appeler('taille')
  })
  const nommer = () => {
    if (document.title !== 'Vantorel') document.title = 'Vantorel'
  }
  document.addEventListener('DOMContentLoaded', () => {
    nommer()
    new MutationObserver(nommer).observe(document.head, {
      childList: true,
      subtree: true,
      characterData: true,
    })
  })
}

/** Tells the host of every write to the page's lasting storage, to keys that begin like these, once it has succeeded. */
export function doublerStockage(cles: readonly string[], liaison: string): void {
  const page = window as unknown as Record<string, (message: string) => void>
  const garder = page[liaison]
  delete page[liaison]
  for (const methode of ['setItem', 'removeItem'] as const) {
    const ecrire = Storage.prototype[methode]
    Storage.prototype[methode] = function (this: Storage, cle: string, valeur?: string) {
      ecrire.call(this, cle, valeur!)
      if (this === localStorage && cles.some(debut => cle.startsWith(debut)))
        garder(JSON.stringify([cle, this.getItem(cle)]))
    }
  }
}

/** The room that the screen has for the window, and whether the player wants all of it. */
export function ecranEtChoix() {
  const { availLeft = 0, availTop = 0, availWidth, availHeight } = screen as Screen & Record<string, number>
  let pleinEcran = true
  try {
    pleinEcran = JSON.parse(localStorage.getItem('vantorel.options') ?? '{}').pleinEcran !== false
  } catch {
    // Settings that can't be read are the defaults.
  }
  return { x: availLeft, y: availTop, largeur: availWidth, hauteur: availHeight, pleinEcran }
}
