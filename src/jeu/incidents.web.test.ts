import { afterEach, expect, it, vi } from 'vitest'
import { sessionDEssai } from './dev/faux-moteur'
import { DEFAULT_OPTIONS, readOptions } from './etat/options'
import { listSaves, loadCurrentGame, newGame, storageDamaged, writeSave } from './etat/partie'
import { parerAuxIncidents } from './incidents'
import { leaveFor } from './interface/chargement'

vi.mock('./interface/chargement', { spy: true })

afterEach(() => localStorage.clear())

it.each([
  { objets: null },
  { objets: [null] },
  { munitions: { pistol: 'x' } },
  { pris: { carte: 3 } },
  { chapitre: 9 },
  { format: 'autre' },
])('a stored game with %j counts as absent, and is told of', abime => {
  localStorage.setItem('vantorel.partie', JSON.stringify({ ...newGame(), ...abime }))
  expect([loadCurrentGame(), storageDamaged()]).toEqual([null, true])
})

it('a save over a list that was cut off keeps a copy of that list', () => {
  writeSave(newGame(), 'Radio', {})
  expect(storageDamaged()).toBe(false)
  const coupee = localStorage.getItem('vantorel.sauvegardes')!.slice(0, -9)
  localStorage.setItem('vantorel.sauvegardes', coupee)
  writeSave(newGame(), 'Radio', {})
  expect([listSaves().length, JSON.parse(localStorage.getItem('vantorel.sauvegardes.abime')!)]).toEqual([
    1,
    coupee,
  ])
})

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
