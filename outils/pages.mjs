// A page under watch: what it prints, what it asks for in vain, and when it is ready.
//
// A page says that it is ready with `data-pret` on its <html>; the attribute's text may name the element
// that is the picture. A page without a script of its own is ready once it is loaded.
import { chromium } from 'playwright-core'
import { trouverNavigateur } from '../app/fenetre/navigateur.mjs'
import { ARGUMENTS_NAVIGATEUR, PATIENCE } from './navigateur.mjs'

const PRET = `'pret' in document.documentElement.dataset ||
  (document.readyState === 'complete' && !document.querySelector('script[type=module]:not([src*="@vite"])'))`

/** How often a page with errors is asked again: for 5 s, and for longer while it is at work or the machine is busy. */
const REGARDS = 160

/** A browser for pictures, tests and measurements, with a profile of its own. */
export const lancerNavigateur = (plus = []) =>
  chromium.launch({
    executablePath: trouverNavigateur(),
    args: [...ARGUMENTS_NAVIGATEUR, ...plus],
    timeout: PATIENCE,
  })

/**
 * Prints each error and warning of the page once. `erreurs` counts the errors, `premiere` is the first one's text.
 * `attendu`: warnings that are no news.
 */
export function surveiller(page, { bavard = false, nom = '', attendu = /(?!)/ } = {}) {
  const suivi = { erreurs: 0, premiere: '' }
  const vus = new Set()
  const dire = (genre, texte) => {
    if (!vus.has(texte)) console.log(`${nom}${genre}: ${texte}`)
    vus.add(texte)
  }
  const compter = (genre, texte) => {
    suivi.erreurs++
    suivi.premiere ||= `${genre}: ${texte}`
    dire(genre, texte)
  }
  page.on('console', message => {
    const [type, texte] = [message.type(), message.text()]
    // The software renderer complains at every read-back, and the address is missing from what a 404 prints.
    if (/GPU stall due to ReadPixels|GL Driver Message/.test(texte)) return
    if (type === 'warning' && attendu.test(texte)) return
    if (texte.startsWith('Failed to load resource')) {
      const { url } = message.location()
      // For a file that is no page, the browser asks for an icon of its own accord.
      if (!url.endsWith('/favicon.ico')) compter('missing', url)
    } else if (type === 'error') compter(type, texte)
    else if (type === 'warning' || bavard) dire(type, texte)
  })
  page.on('pageerror', e => compter('page error', e.stack ?? String(e)))
  page.on('crash', () => compter('page error', 'the page crashed'))
  return suivi
}

/** Waits for the page; throws when it takes longer than `delai` ms, or when errors have stopped it. */
export async function attendrePret(page, suivi, { delai = 60_000, quand = PRET } = {}) {
  let minuterie
  // A page that hangs answers nothing at all.
  const trop = new Promise((_, echouer) => {
    const erreur = new Error(`the page did not say within ${delai / 1000} s that it is ready`)
    minuterie = setTimeout(echouer, delai, erreur)
  })
  await Promise.race([trop, guetter(page, suivi, quand)]).finally(() => clearTimeout(minuterie))
}

async function guetter(page, suivi, quand) {
  let regards = 0
  while (!(await page.evaluate(quand).catch(() => false))) {
    if (suivi.erreurs > 0 && quand === PRET && ++regards > REGARDS)
      throw new Error(`the page had errors and is not ready. The first: ${suivi.premiere}`)
    await page.waitForTimeout(30)
  }
}
