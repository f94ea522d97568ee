// A page under watch: what it prints, what it asks for in vain, and when it is ready.
//
// A page says that it is ready with `data-pret` on its <html>; the attribute's text may name the element
// that is the picture. A page without a script of its own is ready once it is loaded.
import { chromium } from 'playwright-core'
import { trouverNavigateur } from '../app/fenetre/navigateur.mjs'
import { ARGUMENTS_NAVIGATEUR } from './navigateur.mjs'

const PRET = `'pret' in document.documentElement.dataset ||
  (document.readyState === 'complete' && !document.querySelector('script[type=module]:not([src*="@vite"])'))`

/** A browser for pictures, tests and measurements, with a profile of its own. */
export const lancerNavigateur = (plus = []) =>
  chromium.launch({ executablePath: trouverNavigateur(), args: [...ARGUMENTS_NAVIGATEUR, ...plus] })

/** Prints each error and warning of the page once. `erreurs` counts them all. `attendu`: warnings that are no news. */
export function surveiller(page, { bavard = false, nom = '', attendu = /(?!)/ } = {}) {
  const suivi = { erreurs: 0 }
  const vus = new Set()
  const dire = (genre, texte) => {
    if (!vus.has(texte)) console.log(`${nom}${genre}: ${texte}`)
    vus.add(texte)
  }
  page.on('console', message => {
    const [type, texte] = [message.type(), message.text()]
    // The software renderer complains at every read-back, and the address is missing from what a 404 prints.
    if (/GPU stall due to ReadPixels|GL Driver Message/.test(texte)) return
    if (type === 'warning' && attendu.test(texte)) return
    if (type === 'error') suivi.erreurs++
    if (texte.startsWith('Failed to load resource')) return dire('missing', message.location().url)
    if (type === 'error' || type === 'warning' || bavard) dire(type, texte)
  })
  page.on('pageerror', e => {
    suivi.erreurs++
    dire('page error', e.stack ?? String(e))
  })
  page.on('crash', () => {
    suivi.erreurs++
    dire('page error', 'the page crashed')
  })
  return suivi
}

/** Waits for the page; throws when it takes longer than `delai` ms, or when errors have stopped it. */
export async function attendrePret(page, suivi, { delai = 60_000, quand = PRET } = {}) {
  const debut = Date.now()
  while (!(await page.evaluate(quand).catch(() => false))) {
    const attendu = Date.now() - debut
    if (attendu > delai) throw new Error(`the page did not say within ${delai / 1000} s that it is ready`)
    if (suivi.erreurs > 0 && quand === PRET && attendu > 5000)
      throw new Error('the page had errors and is not ready')
    await page.waitForTimeout(30)
  }
}
