import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { isSoftware, rendererName } from '../shared/graphics-card'
import { gameAtChapter, loadCurrentGame, newGame, saveCurrentGame, writeSave } from './etat/partie'
import { prewarmNextMap, prewarmStep, sortie } from './prechauffe'
import { Titre } from './titre'

let fin: AbortController

beforeEach(() => {
  fin = new AbortController()
  // Both listen for as long as their page lives.
  const ecouter = window.addEventListener.bind(window)
  vi.spyOn(window, 'addEventListener').mockImplementation((type, listener, options) =>
    ecouter(type, listener, {
      signal: fin.signal,
      ...(typeof options === 'object' ? options : { capture: options }),
    }),
  )
})
afterEach(() => {
  fin.abort()
  vi.useRealTimers()
  vi.restoreAllMocks()
  document.body.replaceChildren()
  localStorage.clear()
  sessionStorage.clear()
})

const presser = (key: string) => dispatchEvent(new KeyboardEvent('keydown', { key }))
const menu = () =>
  [...document.querySelectorAll<HTMLButtonElement>('.titre-menu button:enabled')].map(
    b => b.firstChild!.textContent,
  )

describe('the title', () => {
  it.each([
    ['no game', null, false],
    ['four seconds of the first chapter', { ...newGame(), temps: 4 }, false],
    ['a later chapter', gameAtChapter(2), true],
    [
      'a game that has ended',
      { ...gameAtChapter(6), fin: { id: 'A' as const, sauves: [], temps: 1, date: '' } },
      false,
    ],
  ])('with %s', (_, partie, continuer) => {
    if (partie) saveCurrentGame(partie)
    new Titre().ecran()
    presser('Shift')
    expect(menu()).toEqual([])
    presser('x')
    expect(menu()).toEqual([...(continuer ? ['Continuer'] : []), 'Nouvelle partie', 'Options'])
  })

  it('says that there is no graphics card, as under test', () => {
    const titre = new Titre()
    titre.lent = isSoftware(rendererName(document.createElement('canvas').getContext('webgl2')!))
    titre.ecran()
    presser('x')
    expect(document.querySelector('.avis')?.textContent).toContain('carte graphique')
  })

  it('does not let the press that opens its menu click a button, and goes round the menu by arrows', () => {
    writeSave(newGame(), 'Radio', {})
    const titre = new Titre()
    const options = vi.spyOn(titre, 'options').mockResolvedValue()
    titre.ecran()
    document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    expect(menu()).toEqual(['Nouvelle partie', 'Charger', 'Options'])
    presser('ArrowUp')
    for (const clics of [0, 1]) {
      ;(document.activeElement as HTMLElement).click()
      expect(options).toHaveBeenCalledTimes(clics)
    }
  })
})

it.each(['Nouvelle partie', 'Charger'])('%s asks before what is not saved is replaced', async choix => {
  const partie = { ...newGame(), temps: 600 }
  writeSave({ ...newGame(), creee: 'autre' }, 'Radio', {})
  saveCurrentGame(partie)
  new Titre().ecran()
  presser('x')
  const cliquer = (texte: string) =>
    [...document.querySelectorAll('button')].findLast(b => b.textContent.startsWith(texte))!.click()
  cliquer(choix)
  if (choix === 'Charger') cliquer('The Fall — Radio')
  await vi.waitUntil(() => document.querySelector('.detail')?.textContent.includes('sera remplacée'))
  expect(document.activeElement?.textContent).toBe('Retour')
  presser('Enter')
  await vi.waitUntil(() => !document.querySelector('.detail'))
  expect(loadCurrentGame()?.temps).toBe(600)
})

it('the shaders’ warm-up runs only when asked in a browser, and keeps its progress for the next page', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'setTimeout'] })
  const vers = vi.spyOn(sortie, 'vers').mockImplementation(() => {})
  const page = (query: string) => prewarmStep(new URLSearchParams(query), true)
  expect(await page('')).toBe(null)
  expect(await page('shaders')).toEqual({ carte: 'ext-v3ts4y--the-fall', chapitre: 1 })
  expect(document.documentElement.style.getPropertyValue('--pc-compte')).toBe('"1 / 8"')
  prewarmNextMap()
  prewarmNextMap()
  expect(vers.mock.calls).toEqual([['./jeu.html?prechauffe']])
  expect(JSON.parse(localStorage.getItem('vantorel.shaders')!)).toMatchObject({ faites: 1 })
  expect(await page('prechauffe')).toMatchObject({ chapitre: 2 })
})
