/*
 * Plays the game's screens in a real browser, because much of what is checked is layout: overflow,
 * focus and the place of boxes. Most tests build a fake session or a bare `GameUi`, send it keys
 * or clicks, then read the DOM and the saved state. Local storage, the language and the page's
 * body are shared by all of them, so the hooks reset these around each test.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { sessionDEssai } from '../dev/faux-moteur'
import { bindTranslatedText, loadLanguage, translate } from '../etat/langue'
import { readOptions, writeOptions } from '../etat/options'
import { gameAtChapter, listSaves } from '../etat/partie'
import { Cinematic } from '../fins/cine'
import { endTitles } from '../fins/generique'
import type { Language, GameUi as Ui } from '../types'
import { finishLoading, showStartFailure, startLoadingScreen, waitForEngine } from './chargement'
import { makeElement } from './elements'
import { bouton, dualLabelHtml, padFamily, setPadFamily } from './libelles'
import { replique } from './pages'
import { glance } from './sceau'
import { GameUi } from './ui'
import '../../player.css'

/**
 * The `!` only quiets the type checker: a missing element still comes back as null, and some tests
 * compare with null on purpose.
 */
const $ = (selector: string) => document.querySelector<HTMLElement>(selector)!
/**
 * `ui.open` is read anew for every key, since one key may open the screen that the next one is
 * meant for. What a handler returns isn't awaited.
 */
const presser = (ui: Ui, ...keys: string[]) => keys.forEach(key => void ui.open!.key({ key }))
/**
 * Takes the first button in document order whose text begins this way, so the beginning must be
 * enough to tell it from those before it.
 */
const cliquer = (texte: string) =>
  [...document.querySelectorAll('button')].find(b => b.textContent.startsWith(texte))!.click()
const parler = (langue: Language) => writeOptions({ ...readOptions(), langue })
/**
 * One pixel of slack, because the browser rounds these sizes to whole numbers.
 */
const deborde = (e: HTMLElement) => e.scrollHeight > e.clientHeight + 1 || e.scrollWidth > e.clientWidth + 1

// The font must be there before anything is measured: a fallback font has other widths and would
// move the line breaks.
beforeAll(async () => {
  await page.viewport(1280, 720)
  await Promise.all([loadLanguage(), document.fonts.load('24px VT323')])
})
// Clear first, then choose the language: the other way round would wipe the choice just written.
beforeEach(() => {
  localStorage.clear()
  parler('fr')
})
// Harmless for tests on real timers, and needed after the one that fakes them, even if it failed
// halfway.
afterEach(() => {
  vi.useRealTimers()
  document.body.replaceChildren()
})

// The other three cases guard the placeholders: a 0 is a value and not a blank, a name that every
// object inherits, such as `constructor`, isn't taken for a given one, and a number passes through
// unchanged.
test('a bound element follows the language, whatever is put into it later', () => {
  const note = makeElement('p')
  bindTranslatedText(note)
  note.textContent = 'Lampe : allumée'
  parler('en')
  expect([
    note.textContent,
    translate('Chapitre {n}', { n: 0 }),
    translate('{constructor}', {}),
    translate(3),
  ]).toEqual(['Flashlight: on', 'Chapter 0', '{constructor}', 3])
  parler('fr')
  expect(note.textContent).toBe('Lampe : allumée')
})

// The bare words "Wireless Controller" occur in two of the ids, so they can't decide by
// themselves. An id that says nothing known counts as an Xbox pad.
test('pads are told by their id, and their buttons named as printed', () => {
  const ids = ['Wireless Controller (Vendor: 054c)', 'Joy-Con L', 'Xbox Wireless Controller (045e)', 'caps4']
  expect(ids.map(padFamily)).toEqual(['ps', 'nintendo', 'xbox', 'xbox'])
  setPadFamily('nintendo')
  expect([bouton('a'), bouton('haut')]).toEqual(['B', 'haut'])
  setPadFamily(null)
  // Both labels go into HTML, so their special characters have to come out escaped.
  expect(dualLabelHtml('<i>', '"&')).toBe(
    '<span class="qv-clavier">&lt;i&gt;</span><span class="qv-manette">&quot;&amp;</span>',
  )
})

describe('a dialogue', () => {
  // A speaker needs a space before the colon, as French typography has it, and a name of
  // reasonable length: 41 characters are already too many.
  test.each([
    ['Reyes (radio) : Je vous suis…', 'Reyes (radio)'],
    ['Touche 4.', null],
    ['Reyes: non', null],
    [`${'x'.repeat(41)} : non`, null],
  ])('%s is said by %s', (texte, qui) => expect(replique(texte).qui).toBe(qui))

  test('types 300 characters in 150 ticks, as text; only the advance key leaves it', async () => {
    vi.useFakeTimers()
    const ui = new GameUi()
    ui.surFermeture = vi.fn()
    // The middle page holds only a space. It must be skipped, so that the next page after the long
    // one is "Deux".
    const fini = ui.texte(`<b>Jo</b> : ${'x'.repeat(300)}| |Deux`)
    const tape = () => $('.dit span').textContent.length
    // Two characters appear per tick of 16 ms: 149 ticks show 298 of them, and one more tick
    // completes the 300.
    vi.advanceTimersByTime(149 * 16)
    expect([tape(), $('.qui').textContent]).toEqual([298, '<b>Jo</b>'])
    vi.advanceTimersByTime(16)
    presser(ui, 'Escape', 'Tab')
    expect(tape()).toBe(300)
    // The page is already complete, so the first press turns it. The second completes "Deux",
    // hence 4 characters and no speaker.
    presser(ui, 'e', 'e')
    expect([tape(), $('.qui').hidden]).toEqual([4, true])
    presser(ui, 'Enter')
    await fini
    // A menu in the same turn: the mouse isn't taken back in between.
    ui.menu(() => {})
    // Whether the interface has really closed is only settled on a timer. Moving the clock by 1 ms
    // lets that timer run, with the new menu open the first time and with nothing open the second.
    vi.advanceTimersByTime(1)
    expect(ui.surFermeture).not.toHaveBeenCalled()
    presser(ui, 'Escape')
    vi.advanceTimersByTime(1)
    expect(ui.surFermeture).toHaveBeenCalledOnce()
  })
})

test.each([
  [1280, 720, 3],
  [960, 540, 5],
  [640, 360, 3],
])('a note stands over the text box, whatever its height (%i × %i, %i lines)', async (w, h, lignes) => {
  await page.viewport(w, h)
  document.body.className = 'jeu'
  document.body.append(Object.assign(makeElement('p', null, 'Jo : Par ici.'), { id: 'note' }))
  new GameUi().texte(`Rita : ${'x\n'.repeat(lignes)}`)
  // Both boxes are measured before the class and the viewport are put back. The expectations come
  // last, so that one that fails doesn't leave the small window to the tests after it.
  const [note, boite] = ['#note', '.jeu-texte'].map(nom => $(nom).getBoundingClientRect())
  document.body.className = ''
  await page.viewport(1280, 720)
  expect(note.top).toBeGreaterThan(0)
  expect(note.bottom).toBeLessThan(boite.top)
  expect(boite.bottom).toBeLessThan(h)
})

describe('menus', () => {
  test('the radio saves, overwrites and deletes, but never saves during the countdown', () => {
    const { jeu, notes } = sessionDEssai([{ type: 'trigger', kind: 'sauvegarde', name: 'Jeep' }])
    jeu.radio(jeu.triggers[0])
    // Saves for the first time, on the entry that has the focus. The later clicks find that save
    // by its chapter and place.
    presser(jeu.ui, 'e')
    jeu.p.soins = 4
    cliquer('The Fall — Jeep')
    cliquer('Écraser')
    // From here on a new save must be refused: the list still holds one, with the 4 kits of the
    // overwrite, and a note says why.
    Object.assign(jeu.rebours, { on: true })
    cliquer('+ Nouvelle')
    expect(listSaves()).toMatchObject([{ lieu: 'Jeep', partie: { soins: 4 } }])
    expect(notes.at(-1)).toBe('Pas le temps de sauvegarder !')
    cliquer('The Fall — Jeep')
    cliquer('Effacer')
    expect(document.querySelectorAll('.case')).toHaveLength(1)
  })

  test('the options are worked by the keyboard alone, and lead back to the pause', async () => {
    const { jeu } = sessionDEssai([])
    jeu.pause()
    const { musique } = readOptions()
    // A second press on what opened them neither closes them nor changes any.
    presser(jeu.ui, 'ArrowRight', 'e', 'e', 'ArrowLeft')
    expect(readOptions()).toMatchObject({ musique: expect.closeTo(musique - 0.05), v: 2 })
    cliquer('English')
    expect([document.activeElement?.textContent, $('.opt .nom').textContent]).toEqual(['English', 'Music'])
    cliquer('Privacy')
    // Sent to the window rather than through `presser`, as a real key would be. It may close the
    // privacy text only, leaving the options open beneath.
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    expect([$('.jeu-mentions'), $('h2').textContent]).toEqual([null, 'Options'])
    cliquer('Back')
    await vi.waitUntil(() => $('h2')?.textContent === 'Pause', 60_000)
  })
})

describe('the inventory', () => {
  // Each row gives the language, the things and papers added to those of chapter 6, and the number
  // of tabs expected. Of these rows, only the one with 90 things needs a third tab.
  test.each([
    ['fr', 0, 0, 2],
    ['en', 14, 16, 2],
    ['fr', 90, 16, 3],
  ] as const)('never scrolls (%s, %d things, %d papers)', (langue, objets, papiers, onglets) => {
    parler(langue)
    const { jeu } = sessionDEssai([], { partie: gameAtChapter(6) })
    for (let i = 0; i < objets + papiers; i++)
      jeu.p.objets.push({ nom: 'X', sorte: i < objets ? 'clé' : 'document', texte: '' })
    jeu.inventaire()
    expect($('.onglets').children).toHaveLength(onglets)
    // Each tab is opened in turn, for one that fits says nothing about the next.
    for (const onglet of document.querySelectorAll<HTMLElement>('.onglets button')) {
      onglet.click()
      expect([$('.inv'), $('.vue')].some(deborde)).toBe(false)
    }
  })

  test('a long paper is cut into pages that fit and lose no word; Escape goes back one step at a time', () => {
    const { jeu } = sessionDEssai([])
    const mots = Array.from({ length: 300 }, (_, i) => `mot${i}`).join(' ')
    // The bar forces a page break, so "Début." stands alone. The 300 words after it are cut
    // wherever the page is full.
    jeu.p.objets[0].texte = `Début.|${mots}`
    jeu.inventaire()
    presser(jeu.ui, 'ArrowDown', 'ArrowDown', 'e')
    // The folio reads as current/total, and its second number says how many pages to turn. The
    // text is taken before the arrow key replaces it.
    const pages = Array.from({ length: Number($('.folio').textContent.split('/')[1]) }, () => {
      const { textContent } = $('.page')
      expect(deborde($('.page'))).toBe(false)
      presser(jeu.ui, 'ArrowRight')
      return textContent
    })
    // Joining the pages with single spaces must give back the very same words: none lost, doubled
    // or cut in two.
    expect([pages[0], pages.slice(1).join(' '), pages.length > 3]).toEqual(['Début.', mots, true])
    // The first Escape closes the paper and returns the focus to its square. Only the second
    // closes the inventory.
    presser(jeu.ui, 'Escape')
    expect(document.activeElement?.ariaLabel).toBe("Sheriff's Star")
    presser(jeu.ui, 'Escape')
    expect(jeu.ui.open).toBeNull()
  })

  describe.each([1, 2, 3])('a paper of %d pages', n => {
    const textes = ['Un.', 'Deux.', 'Trois.'].slice(0, n)
    /** What shows between presses of the action key, until the paper closes. */
    const lire = (ui: Ui) => {
      const lus: string[] = []
      // The text is noted before each press. The bound on the length ends the loop at n + 1
      // entries if the paper never closes, so the test fails instead of hanging.
      for (; !$('.fiche').hidden && lus.length <= n; presser(ui, 'Enter')) lus.push($('.page').textContent)
      return lus
    }
    const ouvrir = () => {
      const { jeu } = sessionDEssai([])
      jeu.p.objets[0].texte = textes.join('|')
      jeu.inventaire()
      presser(jeu.ui, 'ArrowDown', 'ArrowDown', 'Enter')
      return jeu.ui
    }

    test('is read to its end by who only confirms', () => {
      expect(lire(ouvrir())).toEqual(textes)
    })

    // Two left arrows are enough, since a paper of three pages has at most two behind it.
    test.each([
      ['arrow keys', async (ui: Ui) => presser(ui, 'ArrowLeft', 'ArrowLeft')],
      [
        'clicks',
        async () => {
          const premier = () => $('.fiche button:enabled')
          // On the first page the back button is disabled, so another button becomes the first
          // enabled one and the loop ends.
          while (premier().textContent === '◀') await userEvent.click(premier())
        },
      ],
    ])('and once more by who went back by %s', async (_, reculer) => {
      const ui = ouvrir()
      for (let i = 1; i < n; i++) await userEvent.click($('.page'))
      expect($('.page').textContent).toBe(textes.at(-1))
      await reculer(ui)
      // Having seen the last page once must not let the action key close the paper early: every
      // page has to come by again.
      expect(lire(ui)).toEqual(textes)
    })
  })

  // At 30 points a kit gives 55 and is used up. At full health the button does nothing, and both
  // kits remain.
  test.each([
    [30, 85, 1],
    [100, 100, 2],
  ])('a kit at %d hit points', (avant, apres, restent) => {
    const { jeu } = sessionDEssai([], { partie: gameAtChapter(3) })
    jeu.P.life.set(avant)
    jeu.inventaire()
    $('[aria-label^="First Aid"]').click()
    cliquer('Utiliser')
    expect([jeu.P.life.hp, jeu.p.soins]).toEqual([apres, restent])
  })
})

describe('the end', () => {
  // Drives the film by hand in steps of 0.02 s, fifty to the second. The empty awaits between
  // frames let pending promises go on, so that the scene's script can reach its next wait before
  // time moves again.
  async function passer(cine: Cinematic, secondes: number): Promise<void> {
    for (let i = 0; i < Math.round(secondes * 50); i++) {
      cine.frame(0.02)
      for (let tour = 0; tour < 8; tour++) await null
    }
  }

  // The first press completes the line, and the repeat of a key held down is ignored, so the line
  // still stands until a fresh press closes it.
  test('a subtitle is completed, then closed, by the key; with `auto` by the frames', async () => {
    const cine = new Cinematic(sessionDEssai([]).jeu)
    cine.say('<i> : On rentre.')
    cine.key({ key: 'E' })
    cine.key({ key: 'e', repeat: true })
    expect([$('.cine-sous b').textContent, $('.cine-sous span').textContent]).toEqual(['<i> :', 'On rentre.'])
    cine.key({ key: 'e' })
    cine.say('x'.repeat(40), { auto: 1.2 })
    // Typing 40 characters and then waiting 1.2 s ends between frames 103 and 105: the text is
    // still whole at 2.06 s and gone at 2.10 s.
    await passer(cine, 2.06)
    expect(cine.sous.textContent).toHaveLength(40)
    await passer(cine, 0.04)
    expect([cine.sous.textContent, cine.next]).toEqual(['', null])
  })

  test('title, roll and report lead to a menu that holds the session', async () => {
    const { jeu } = sessionDEssai([])
    const cine = new Cinematic(jeu)
    // Replaces the trigger's usual script, so that `run` goes straight to the end titles.
    jeu.declencheur = () => endTitles(cine, 'C')
    const action = jeu.run({ trigger: { id: 'fin', type: 'trigger', x: 0, y: 0 } })
    expect($('.cine-texte').textContent).toBe('Fin CWormwood')
    await passer(cine, 5)
    cine.key({ key: 'e' })
    await passer(cine, 20)
    expect($('.rapport .l:last-child span').textContent).toMatch(/que deux\.$/)
    await passer(cine, 4)
    // The action is over by now, and yet Escape must not free the player: the session stays busy
    // while the film is gone.
    await action
    presser(jeu.ui, 'Escape')
    expect([jeu.busy, jeu.cine, $('.detail').textContent]).toEqual([
      true,
      null,
      'Temps de jeu : 0:00:00\nSauvés : personne',
    ])
  })
})

test("the loading screen fades, and comes back with the engine's failure and a way out", async () => {
  document.body.innerHTML =
    '<div id="chargement"></div><p id="loading" class="erreur">Erreur : carte « x » introuvable</p>'
  parler('en')
  startLoadingScreen()
  await finishLoading()
  expect([$('#chargement').className, document.querySelectorAll('.film canvas').length]).toEqual([
    'toile fini',
    2,
  ])
  // What is left of a session that never got ready.
  addEventListener('keydown', event => event.preventDefault(), true)
  // The failure line is already in the page, so the wait rejects at once with its text, and the
  // layer that had faded is shown again.
  await waitForEngine().catch(showStartFailure)
  // `dispatchEvent` returns false when a cancelable event has been prevented. True therefore
  // proves that the layer's listener, registered earlier, stopped the key before the leftover one
  // could block it.
  const entree = new KeyboardEvent('keydown', { key: 'Enter', cancelable: true })
  expect([dispatchEvent(entree), document.activeElement?.textContent]).toEqual([true, 'Back to title'])
  expect([$('#chargement').className, $('.echec').textContent]).toEqual([
    'toile',
    'Error: map “x” not foundBack to title',
  ])
  // Five moments of the seal's glance, in hundredths: at rest, halfway to one side, fully there,
  // fully on the other side, and at rest again. Rounding hides the noise of the decimals.
  expect([0.3, 0.45, 0.55, 0.8, 1.97].map(s => Math.round(glance(s * 5.2) * 100))).toEqual([
    0, -125, -250, 250, 0,
  ])
})
