/*
 * Runs in a browser the guards that `parerAuxIncidents` hangs on the window and on the renderer's
 * canvas, and the reading of damaged options. Each incident is a real DOM event sent to a fake
 * session, and the outcome is read from the session, from local storage and from the calls to
 * `leaveFor`.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { sessionDEssai } from './dev/faux-moteur'
import { DEFAULT_OPTIONS, readOptions } from './etat/options'
import { loadCurrentGame } from './etat/partie'
import { parerAuxIncidents } from './incidents'
import { leaveFor } from './interface/chargement'

// A spy keeps the real module and records its calls. The tests that lead to `leaveFor` still
// replace its body, or the test page itself would navigate away.
vi.mock('./interface/chargement', { spy: true })

afterEach(() => localStorage.clear())

it('settings of the wrong kind give way to the defaults, one by one', () => {
  localStorage.setItem(
    'vantorel.options',
    JSON.stringify({ v: 2, musique: 'fort', effets: 40, langue: 'xx', ambiance: 0.1 }),
  )
  expect(readOptions()).toEqual({ ...DEFAULT_OPTIONS, v: 2, ambiance: 0.1 })
})

it('a window that loses the focus pauses; one that loses its graphics comes back where Dada stood', () => {
  vi.mocked(leaveFor).mockImplementation(() => {})
  const { jeu, poser } = sessionDEssai([])
  const domElement = document.createElement('canvas')
  // Must come before `parerAuxIncidents`, which attaches its listener to the canvas it finds at
  // that moment.
  Object.assign(jeu.P.vp, { renderer: { domElement } })
  jeu.pause = vi.fn()
  parerAuxIncidents(jeu)
  dispatchEvent(new Event('blur'))
  expect(jeu.pause).toHaveBeenCalledOnce()
  poser(12, 7)
  domElement.dispatchEvent(new Event('webglcontextlost'))
  expect(loadCurrentGame()?.arrivee).toMatchObject({ carte: 'essai', x: 12, z: 7 })
  expect(leaveFor).toHaveBeenCalledWith('carte=essai')
})

it('a game that another window has taken up is left to it', () => {
  vi.mocked(leaveFor).mockImplementation(() => {})
  const { jeu } = sessionDEssai([])
  Object.assign(jeu.P.vp, { renderer: { domElement: document.createElement('canvas') } })
  parerAuxIncidents(jeu)
  // Another key of the same storage must leave the session alone.
  dispatchEvent(new StorageEvent('storage', { key: 'vantorel.options' }))
  expect(jeu.pret).toBe(true)
  dispatchEvent(new StorageEvent('storage', { key: 'vantorel.partie' }))
  expect([jeu.pret, vi.mocked(leaveFor).mock.lastCall]).toEqual([false, ['titre']])
})
