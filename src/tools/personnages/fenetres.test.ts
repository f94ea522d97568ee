// Two windows of one browser on the same person: they share the library and the working copy.
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { type AtelierEssai, ouvrirAtelier } from '../carte/dev/atelier-essai'

let atelier: AtelierEssai
/**
 * Texts of the dialogs from all windows, in order. Tests empty it in place, since the dialog
 * handlers go on pushing to this array.
 */
const questions: string[] = []
const erreurs: string[] = []
/** What its author answers to every question. */
let accord = false

// One workshop serves all the tests, so what one of them writes into the project's folder is still
// there for the next.
beforeAll(async () => {
  atelier = await ouvrirAtelier()
})
// An uncaught error in a page fails the test during which it came. `splice` also empties the list,
// or the same error would fail the following tests too.
afterEach(() => expect(erreurs.splice(0)).toEqual([]))
afterAll(() => atelier.fermer())

/**
 * Opens a window on the editor and waits until it is ready. The listeners are attached before
 * `goto`, so errors and questions during loading are caught as well.
 */
async function fenetre(ouvrir: () => Promise<Page>): Promise<Page> {
  const page = await ouvrir()
  page.setDefaultTimeout(120_000)
  page.on('pageerror', erreur => erreurs.push(String(erreur)))
  page.on('dialog', question => {
    // A `beforeunload` dialog may carry no text; its type is noted then, which is what the tests
    // look for.
    questions.push(question.message() || question.type())
    // `accord` is read when the question comes, so a test can change the answer for a window that
    // is already open.
    return accord ? question.accept() : question.dismiss()
  })
  await page.goto(`${atelier.adresse}index.html`)
  await page.waitForSelector('html[data-pret]', { state: 'attached' })
  return page
}

const taille = (page: Page) => page.evaluate<number>('__editor.state.spec.body.height')
/**
 * The height in the library, as opposed to `taille`, which reads the sheet being edited.
 */
const gardee = (page: Page) =>
  page.evaluate<number>(
    "JSON.parse(localStorage['vantorel.characters.v1']).find(e => e.spec.name === 'Ada').spec.body.height",
  )

/**
 * One press on the second slider of the open tab; the arrow decides whether the value rises or
 * falls. The editor stores its working copy only after a short quiet, so this waits until the
 * stored text equals the sheet. Without that wait, a reload or another window could meet an older
 * copy.
 */
async function grandir(page: Page, touche: string): Promise<void> {
  await page.getByRole('slider').nth(1).press(touche)
  await page.waitForFunction("localStorage['vantorel.session'] === JSON.stringify(__editor.state.spec)")
}

/** Until the editor says what came of it: of somebody whom the project has, its last word is about that. */
async function sauvegarder(page: Page, issue = 'Sauvegardé'): Promise<void> {
  // Emptied first, or the message of an earlier save would end the wait at once.
  await page.evaluate("document.getElementById('message').textContent = ''")
  await page.keyboard.press('Control+s')
  await page.locator('#message', { hasText: issue }).waitFor({ state: 'attached' })
}

/** To the last byte. */
const remplirStockage = (page: Page) =>
  page.evaluate(() => {
    // Starts with pieces of 4,194,304 characters and halves them down to 1. Each size is written
    // until `setItem` throws; the next smaller one then fills part of the gap that is left.
    for (let taille = 1 << 22; taille; taille >>= 1) {
      try {
        for (let n = 0; ; n++) localStorage.setItem(`bourre-${taille}-${n}`, 'x'.repeat(taille))
      } catch {}
    }
  })

// Both windows come from one context, since only then do they share `localStorage` and the locks
// by which they count each other.
test("neither window takes the other one's work", async () => {
  const navigateur = await atelier.navigateur.newContext()
  const une = await fenetre(() => navigateur.newPage())
  await une.fill('#nom', 'Ada')
  await sauvegarder(une)
  const autre = await fenetre(() => navigateur.newPage())
  expect(await taille(autre)).toBe(await taille(une))

  await grandir(une, 'ArrowRight')
  await sauvegarder(une)
  expect(questions).toEqual([])
  // This window still builds on the Ada from before the other's second save, so saving must ask.
  // `accord` is false, the question is dismissed, and the library keeps the height of `une`.
  await grandir(autre, 'ArrowLeft')
  await autre.keyboard.press('Control+s')
  await expect
    .poll(() => questions.splice(0))
    .toEqual([expect.stringContaining('Une autre version de « Ada »')])
  expect(await gardee(autre)).toBe(await taille(une))

  // There is one place for the copies of both: whoever stays could write over what the other one leaves there.
  await grandir(une, 'ArrowRight')
  // Both have unsaved changes and two windows hold the lock, so `peutPartir` refuses and each
  // close asks. Dismissing the question keeps the page open.
  for (const page of [autre, une]) {
    await page.close({ runBeforeUnload: true })
    await expect.poll(() => questions.splice(0)).toEqual(['beforeunload'])
    expect(page.isClosed()).toBe(false)
  }
  // Without `runBeforeUnload` the page closes unasked and its lock is released.
  await autre.close()
  // A new change makes the editor store its copy and count the locks again. With one window left,
  // it may go although its sheet is unsaved, because the next visit finds the copy.
  await grandir(une, 'ArrowRight')
  // It may still be counting the windows.
  await expect
    .poll(() => une.isClosed() || une.close({ runBeforeUnload: true }), { interval: 1000 })
    .toBe(true)
})

test("a project's file that was changed by hand is replaced only after a question, and kept", async () => {
  const [nom] = await readdir(join(atelier.jeu, 'personnages'))
  const fichier = join(atelier.jeu, 'personnages', nom)
  const fiche = JSON.parse(await readFile(fichier, 'utf8'))
  // The file carries no save stamp at the start, so the change by hand below differs from it in
  // nothing but the height.
  expect(fiche.updated).toBeUndefined()
  const page = await fenetre(() => atelier.navigateur.newPage())
  await page.waitForFunction("localStorage['vantorel.characters.v1']")
  // Put on `window` because the next call is a string run in the page, which can't see this test's
  // variables.
  await page.evaluate(f => {
    Object.assign(window, { fiche: f })
  }, fiche)
  // Makes the project's sheet the edited one and its mark the origin, against which a later change
  // of the file can be noticed.
  await page.evaluate('__editor.setSpec(fiche, { saved: true })')
  questions.length = 0

  const parMain = { ...fiche, body: { ...fiche.body, height: 151 } }
  // Written behind the editor's back: the page still holds the sheet as it was read before.
  await writeFile(fichier, JSON.stringify(parMain))
  await grandir(page, 'ArrowRight')
  await sauvegarder(page, 'projet')
  expect(questions.splice(0)).toEqual([expect.stringContaining('a changé dans le projet')])
  expect(JSON.parse(await readFile(fichier, 'utf8'))).toEqual(parMain)

  // The next visit has the other's sheet in its library, and still this one's on the stage.
  await page.reload()
  await page.waitForSelector('html[data-pret]', { state: 'attached' })
  await grandir(page, 'ArrowRight')
  await sauvegarder(page, 'projet')
  // The reload may raise `beforeunload` as well, which is not in question here. The mark of origin
  // was stored beside the working copy, so the reloaded editor still asks about the file.
  expect(questions.filter(q => q !== 'beforeunload')).toEqual([
    expect.stringContaining('a changé dans le projet'),
  ])
  expect(JSON.parse(await readFile(fichier, 'utf8'))).toEqual(parMain)

  accord = true
  await sauvegarder(page, 'projet')
  accord = false
  expect(JSON.parse(await readFile(fichier, 'utf8')).body.height).not.toBe(151)
  // The replaced version must lie here whole, so that even an accepted overwrite loses nothing.
  const corbeille = join(atelier.jeu, 'worlds/corbeille/personnages')
  const [gardee] = await readdir(corbeille)
  expect(JSON.parse(await readFile(join(corbeille, gardee), 'utf8'))).toEqual(parMain)
})

test('where cookies are blocked, or the storage is full, the project keeps its people, and nobody else is called saved', async () => {
  const [nom] = await readdir(join(atelier.jeu, 'personnages'))
  const fichier = async () => JSON.parse(await readFile(join(atelier.jeu, 'personnages', nom), 'utf8'))
  const { id } = await fichier()
  const bloque = await atelier.sansStockage()
  // The same story twice: once in the context without storage, once in a fresh one whose storage
  // is filled to the end.
  for (const navigateur of [bloque, await atelier.navigateur.newContext()]) {
    const page = await fenetre(() => navigateur.newPage())
    if (navigateur !== bloque) await remplirStockage(page)
    const message = (texte: string) => page.locator('#message', { hasText: texte }).waitFor()
    const onglet = (nom: string) => page.getByRole('tab', { name: nom }).click()
    const carte = page.locator('.galerie article', { hasText: id })
    await onglet('Bibliothèque')
    // Loading may ask whether to drop the present sheet. Only that question is accepted; from here
    // on any other one would be dismissed and counted.
    accord = true
    await carte.getByText('Charger').click()
    accord = false
    questions.length = 0
    await onglet('Corps')
    // The second round builds on the editor's own first save, which must not pass for somebody
    // else's change and raise a question.
    for (const _ of [1, 2]) {
      await page.getByRole('slider').nth(1).press('ArrowRight')
      await page.keyboard.press('Control+s')
      await message(`projet : personnages/${nom}`)
      expect((await fichier()).body.height).toBe(await taille(page))
      expect(await page.locator('#non-sauvegarde').isVisible()).toBe(false)
      await page.evaluate("document.getElementById('message').textContent = ''")
    }
    expect(questions).toEqual([])

    await onglet('Bibliothèque')
    // Counted before the attempts: a copy or a new person that can't be stored must leave no card
    // behind.
    const combien = await page.locator('.galerie article').count()
    await carte.getByText('Copier').click()
    await message('Échec de la sauvegarde')
    await page.click('#nouvel-id')
    await page.fill('#nom', 'Ada')
    await page.keyboard.press('Control+s')
    await message('Échec de la sauvegarde')
    expect(await page.locator('#non-sauvegarde').isVisible()).toBe(true)
    expect(await page.locator('.galerie article').count()).toBe(combien)
    await navigateur.close()
  }
})

test('a library file asks before it replaces what was saved here', async () => {
  const page = await fenetre(() => atelier.navigateur.newPage())
  await page.fill('#nom', 'Ada')
  await sauvegarder(page)
  const avant = await gardee(page)
  const ada = await page.evaluate<{ id: string }>('__editor.state.spec')
  // One sheet has Ada's id with another height, the other is new. The question about Ada is
  // dismissed, so just one person is added and her height stays.
  const characters = [
    { ...ada, body: { height: avant + 10 } },
    { id: 'BEA-1', name: 'Béa', body: {} },
  ]
  questions.length = 0
  await page.setInputFiles('#fichier', {
    name: 'bibliotheque.json',
    mimeType: 'application/json',
    buffer: Buffer.from(JSON.stringify({ characters })),
  })
  await page.getByText('1 personnages ajoutés').waitFor({ state: 'attached' })
  expect(questions).toEqual([expect.stringContaining('une autre version de Ada')])
  expect(await gardee(page)).toBe(avant)
})
