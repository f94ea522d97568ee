// The browser's own ways about, in the built game: back, forward, the mouse's side buttons, a reload in the middle of
// a journey, and an old address. None may bring back a map that the stored game has left.
import { attendrePret } from '../pages.mjs'
import type { Noter } from './epreuves'
import { DELAI, type Salle } from './salle'

const DEPART = 'jeu.html?nouvelle&carte=ext-essai-poste'
const AVANT = 'version.json'
/** Of the game that has just ended its first chapter. */
const ICI = '2 ext-v3ts4y--scientists-on-site'

export async function revenir(salle: Salle, noter: Noter): Promise<void> {
  const { page, suivi, fermer } = await salle.poste('retour')
  const ou = async () => {
    await attendrePret(page, suivi, { delai: DELAI })
    return page.evaluate(() => `${globalThis.__jeu?.p.chapitre} ${globalThis.__jeu?.carte}`)
  }
  const dire = (quoi: string, vu: string, attendu: string) =>
    noter(`ways back: ${quoi}`, vu === attendu, vu === attendu ? '' : vu)
  try {
    await page.goto(AVANT)
    await page.goto(DEPART)
    await ou()
    await page.evaluate(() => __pilote.jusqua(() => globalThis.__jeu!.pret && !globalThis.__jeu!.ui.open, 1))
    await page.keyboard.press('e')
    // The journey is stored, and the page is about to leave.
    await page.evaluate(() => void globalThis.__jeu!.finChapitre(1))
    await page.keyboard.press('e')
    await page.waitForFunction(() => !globalThis.__jeu?.pret)
    await page.reload()
    dire('a reload on the way out arrives', await ou(), ICI)

    const souris = await page.context().newCDPSession(page)
    for (const type of ['mousePressed', 'mouseReleased'] as const)
      await souris.send('Input.dispatchMouseEvent', { type, x: 99, y: 99, button: 'back', clickCount: 1 })
    await page.waitForTimeout(1000)
    dire("the mouse's side button stays", await ou(), ICI)

    await page.goBack()
    dire('back leaves the game', new URL(page.url()).pathname, `/${AVANT}`)
    await page.goForward()
    dire('forward comes back to it', await ou(), ICI)
    await page.goto('jeu.html?carte=ext-v3ts4y--the-fall')
    dire("an old chapter's address", await ou(), ICI)
    dire('no error', suivi.premiere, '')
  } finally {
    await fermer()
  }
}
