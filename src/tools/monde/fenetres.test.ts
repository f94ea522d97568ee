// Two authors with a window each on the same map, with real mice and keys: they share the file of its notes.
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page, Route } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type AtelierEssai, FENETRE, ouvrirAtelier } from '../carte/dev/atelier-essai'
import type { MapNote } from './types'

/**
 * Drives two pages, each in a browser context of its own, and checks their dialogs, their forms
 * and the notes file they both write. The tests build on one another: the first leaves two notes
 * in the file, the second expects its own as the third, and the last looks at the end of the list.
 * Run alone or in another order, the second would fail on its counts.
 */
const CARTE = 'int-essai'
const ICI = [560, 430] as const

let atelier: AtelierEssai
let une: Auteur
let autre: Auteur
const erreurs: string[] = []

class Auteur {
  readonly questions: string[] = []
  /** What he answers to every question. */
  accord = false

  constructor(readonly page: Page) {
    page.setDefaultTimeout(120_000)
    page.on('pageerror', erreur => erreurs.push(String(erreur)))
    page.on('dialog', question => {
      // A `beforeunload` dialog may carry no message; its type is then what is recorded.
      this.questions.push(question.message() || question.type())
      return this.accord ? question.accept() : question.dismiss()
    })
  }

  /**
   * Presses the keys one after the other, each waiting for the one before. As an arrow field it
   * keeps its `this` when taken out of the object, as the first test does.
   */
  touche = (...touches: string[]) =>
    touches.reduce((avant, nom) => avant.then(() => this.page.keyboard.press(nom)), Promise.resolve())

  taper = (texte: string) => this.page.keyboard.type(texte)

  tape = () => this.page.locator('#popup textarea').inputValue()

  /**
   * Waits for the text and not for its being visible, since `showFlash` hides the box after a
   * while but leaves the words in it.
   */
  message = (texte: string) => this.page.locator('#flash', { hasText: texte }).waitFor({ state: 'attached' })

  /**
   * N places the note at the cursor, so the mouse moves first. Typing waits for the field: letters
   * sent earlier would be commands of the viewer.
   */
  async commencer(texte: string): Promise<void> {
    await this.page.mouse.move(...ICI)
    await this.touche('n')
    await this.page.waitForSelector('#popup textarea')
    await this.taper(texte)
  }

  async retoucher(rang: number, texte: string): Promise<void> {
    await this.page.getByTitle('Modifier').nth(rang).click()
    await this.touche('Control+End')
    await this.taper(texte)
  }

  /**
   * The old message is wiped first. Otherwise a second 'mise à jour' would be found at once,
   * before the new save has answered.
   */
  async enregistrer(message = 'Note'): Promise<void> {
    await this.page.evaluate("document.getElementById('flash').textContent = ''")
    await this.touche('Control+Enter')
    await this.message(message)
  }
}

async function auteur(): Promise<Auteur> {
  const navigateur = await atelier.navigateur.newContext({ viewport: FENETRE })
  const fenetre = new Auteur(await navigateur.newPage())
  // Runs before the page's own scripts, so the viewer finds the value when it starts.
  await fenetre.page.addInitScript("localStorage['vantorel.monde.rendu'] = 'esquisse'")
  await fenetre.page.goto(`${atelier.adresse}monde.html?carte=${CARTE}`)
  await fenetre.page.waitForSelector('html[data-pret]', { state: 'attached' })
  await fenetre.touche('l')
  return fenetre
}

const notes = (): Promise<MapNote[]> => atelier.fichier(`worlds/${CARTE}.notes.json`)
const textes = async () => (await notes()).map(({ text }) => text)

beforeAll(async () => {
  atelier = await ouvrirAtelier()
  // Written before either window opens, so both begin with an empty list.
  await writeFile(join(atelier.jeu, `worlds/${CARTE}.notes.json`), '[]')
  une = await auteur()
  autre = await auteur()
})
beforeEach(() => {
  for (const { questions } of [une, autre]) questions.length = 0
})
// `splice(0)` empties the list while reading it, so an error fails one test and isn't counted
// again in the next.
afterEach(() => expect(erreurs.splice(0)).toEqual([]))
afterAll(() => atelier.fermer())

test('two authors lose nothing that either writes into the notes of one map', async () => {
  // Both have read the file before either writes it.
  const prets: (() => void)[] = []
  // Holds back the first PUT until the second arrives, then lets both go. Later ones, such as a
  // repeated save, find two entries in `prets` and pass straight through.
  const attendre = async (route: Route) => {
    if (route.request().method() === 'PUT' && prets.length < 2) {
      const partir = new Promise<void>(laisser => prets.push(laisser))
      if (prets.length === 2) for (const laisser of prets) laisser()
      await partir
    }
    await route.continue()
  }
  for (const { page } of [une, autre]) await page.route('**/api/notes/**', attendre)
  await une.commencer('mur')
  await autre.commencer('porte')
  // Both saves must be under way together: awaiting the first alone would hang, as its PUT waits
  // for the other. Which one lands first is open, hence the sort below.
  await Promise.all([une.enregistrer('enregistrée dans'), autre.enregistrer('enregistrée dans')])
  expect((await textes()).sort()).toEqual(['mur', 'porte'])
  for (const { page, touche, message } of [une, autre]) {
    await page.unrouteAll()
    await touche('r')
    await message('relus')
  }

  // One finds the words, the other one judges.
  const [premiere] = await textes()
  await une.retoucher(0, ' sale')
  await autre.page.getByTitle('Modifier').first().click()
  await autre.page.locator('#popup').getByText('fait', { exact: true }).click()
  // One window changed the words and the other the status of the same note, both from the same
  // earlier state. The second save must keep the first one's words, and without a question.
  await une.enregistrer('mise à jour')
  await autre.page.getByText('Enregistrer', { exact: true }).click()
  await autre.message('mise à jour')
  expect((await notes())[0]).toMatchObject({ text: `${premiere} sale`, status: 'fait' })

  // Both find words.
  await une.retoucher(1, ' ici')
  await autre.retoucher(1, ' là')
  await une.enregistrer('mise à jour')
  // Now both changed the words. With `accord` false the question is refused: the file keeps ' ici'
  // while the form keeps ' là', so a second try, accepted, can still replace it.
  await autre.enregistrer("celle de l'autre auteur reste")
  expect(autre.questions).toEqual([expect.stringMatching(/modifiée ailleurs .* ici » .* La remplacer/)])
  expect((await textes())[1]).toMatch(/ ici$/)
  expect(await autre.tape()).toMatch(/ là$/)
  autre.accord = true
  await autre.enregistrer('mise à jour')
  autre.accord = false
  expect((await textes())[1]).toMatch(/ là$/)
  expect(une.questions).toEqual([])
})

test('a note being typed is given up by its author only', async () => {
  const { page, questions } = une
  await une.commencer('Le plancher')
  // Beside the form, the keys are the viewer's; N brings them back.
  await page.mouse.click(300, 600)
  await une.touche('n')
  await une.taper(' grince')
  await page.getByTitle('Modifier').first().click()
  await page.getByTitle('Clic : aller à la vue de la note').first().click()
  await page.click('#reload')
  await une.message('relus')
  // Editing another note, going to a note's view and reloading the map all left the draft
  // standing, without a question.
  expect([await une.tape(), questions]).toEqual(['Le plancher grince', []])

  await page.locator('#popup textarea').press('Escape')
  await page.getByText('Annuler').click()
  // Playwright doesn't wait for the outcome of such a close, so the questions are polled. Escape
  // and Annuler account for the first two; all three are refused, and page and draft remain.
  await page.close({ runBeforeUnload: true })
  await expect
    .poll(() => questions)
    .toEqual([...Array(2).fill(expect.stringContaining('sera perdue')), 'beforeunload'])
  expect(await une.tape()).toBe('Le plancher grince')

  await page.context().setOffline(true)
  await une.enregistrer('Note non enregistrée : le serveur ne répond pas')
  await page.context().setOffline(false)
  // Whoever types on while it is being written keeps that too.
  await page.route('**/api/notes/**', async route => {
    // The PUT already has its body when ' fort' is typed. The next save must therefore update the
    // same note, leaving one new entry after the two from the first test.
    if (route.request().method() === 'PUT') await une.taper(' fort')
    await route.continue()
  })
  await une.enregistrer('enregistrée dans')
  await page.unrouteAll()
  await une.enregistrer('mise à jour')
  expect((await textes()).slice(2)).toEqual(['Le plancher grince fort'])

  await page.getByTitle('Modifier').last().click()
  // Two quick clicks must get no further than the request to confirm, so all three notes are still
  // in the file.
  await page.getByText('Supprimer').dblclick()
  await page.getByText('Confirmer ?').waitFor()
  expect(await textes()).toHaveLength(3)
})

test('a note begun while another map is being read is asked about', async () => {
  const { page, questions } = autre
  // The note is begun after the other map was chosen but before its data arrives, so the question
  // can only come once the map has been read.
  await page.route('**/api/cartes/ext-essai-poste', async route => {
    await autre.commencer('Entre deux cartes')
    await route.continue()
  })
  await page.click('#pick')
  await page.locator('#picker button', { hasText: 'ext-essai-poste' }).click()
  await expect.poll(() => questions).toEqual([expect.stringContaining('sera perdue')])
  expect(await autre.tape()).toBe('Entre deux cartes')
  await autre.enregistrer('enregistrée dans')
  // `textes` reads the file of `CARTE`: finding the note there shows that the refusal kept this
  // window on its former map.
  expect((await textes()).at(-1)).toBe('Entre deux cartes')
})
