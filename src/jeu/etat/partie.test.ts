import { beforeEach, expect, test, vi } from 'vitest'
import { partieVoulue, titreVoulu } from '../depart'
import { readOptions } from './options'
import {
  autoSaveLabel,
  deleteSave,
  formatPlayTime,
  gameAtChapter,
  hasItem,
  listSaves,
  loadCurrentGame,
  newGame,
  saveCurrentGame,
  writeSave,
} from './partie'

/** Holds so many characters. */
function stockage(place = Infinity): Map<string, string> {
  const contenu = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    get length() {
      return contenu.size
    },
    key: (i: number) => [...contenu.keys()][i],
    getItem: (cle: string) => contenu.get(cle) ?? null,
    removeItem: (cle: string) => contenu.delete(cle),
    setItem(cle: string, valeur: string) {
      if ([...new Map(contenu).set(cle, valeur).values()].join('').length > place) throw new Error('plein')
      contenu.set(cle, valeur)
    },
  })
  return contenu
}

beforeEach(() => void stockage())

test('chapter 6 starts with its kit, and an unknown chapter is a new game', () => {
  const partie = gameAtChapter(6)
  expect(partie.objets.map(({ nom }) => nom).join(', ')).toBe(
    "Sheriff's Star, Star Seal, FBI Radio, Cell Key, Ammo Truck Key, Cellar Key, C4 Charges, Detonator",
  )
  expect(partie).toMatchObject({ munitions: { pistol: 120, shotgun: 22, rifle: 36 }, soins: 3 })
  expect(Object.keys(partie.faits)).toHaveLength(2)
  expect([hasItem(partie, 'detonator'), hasItem(partie, ''), hasItem(partie, 'Star')]).toEqual([
    true,
    true,
    false,
  ])
  expect({ ...gameAtChapter(7), creee: '' }).toEqual({ ...newGame(), creee: '' })
})

test.each([
  [0, '0:00:00'],
  [59.9, '0:00:59'],
  [125.5, '0:02:05'],
  [36000, '10:00:00'],
])('%d s of play read %s', (secondes, texte) => expect(formatPlayTime(secondes)).toBe(texte))

test('a save is a copy; overwriting keeps its id and moves it to the top', () => {
  vi.useFakeTimers()
  const partie = newGame()
  const premiere = writeSave(partie, 'Jeep', { x: 1, z: 2, carte: 'ailleurs' })!
  vi.advanceTimersByTime(1000)
  writeSave(partie, autoSaveLabel(2), {}, 'auto-ch2')
  partie.soins = 5
  expect(premiere.partie).toMatchObject({ soins: 0, arrivee: { x: 1, z: 2, carte: partie.carte } })
  expect(listSaves().map(({ id }) => id)).toEqual(['auto-ch2', premiere.id])
  vi.advanceTimersByTime(1000)
  writeSave(partie, 'Tente', {}, premiere.id)
  expect(listSaves().map(({ lieu }) => lieu)).toEqual(['Tente', 'Début du chapitre 2 — sauvegarde auto'])
  deleteSave(premiere.id)
  expect(listSaves()).toHaveLength(1)
  vi.useRealTimers()
})

test.each(['{', '3', '{"chapitre":2}', '[null,{"id":"s-1","partie":{}}]'])(
  '%s in storage counts as absent',
  texte => {
    stockage().set('vantorel.partie', texte).set('vantorel.sauvegardes', texte)
    expect([loadCurrentGame(), listSaves()]).toEqual([null, []])
  },
)

test('a full storage gives up its caches, and nothing else', () => {
  const contenu = stockage(1000).set('vantorel.textiles.tissu:drap', 'x'.repeat(900)).set('vantorel.aa', '1')
  expect(saveCurrentGame(newGame())).toBe(true)
  expect([...contenu.keys()]).toEqual(['vantorel.aa', 'vantorel.partie'])
  expect(writeSave(gameAtChapter(6), 'Jeep', {})).toBeNull()
})

test('with saving disabled nothing is written', async () => {
  vi.resetModules()
  const module = await import('./partie')
  const contenu = stockage()
  module.disableSaving()
  const partie = newGame()
  expect([module.saveCurrentGame(partie), module.writeSave(partie, '', {}), module.deleteSave('s')]).toEqual([
    true,
    null,
    false,
  ])
  expect(contenu.size).toBe(0)
})

test.each([
  [
    { musique: 0.5, ambiance: 1, effets: 0.75 },
    { ambiance: 0.75, effets: 1 },
  ],
  [
    { musique: 0.5, ambiance: 1, effets: 0.3 },
    { ambiance: 1, effets: 0.3 },
  ],
  [
    { ambiance: 1, effets: 0.75, v: 2 },
    { ambiance: 1, effets: 0.75 },
  ],
  [{ luminosite: 0.9 }, { luminosite: 0.6 }],
  [{ luminosite: 0.9, luminositeChoisie: true }, { luminosite: 0.9 }],
])('stored settings %j read as %j', (gardees, lues) => {
  stockage().set('vantorel.options', JSON.stringify(gardees))
  expect(readOptions()).toMatchObject(lues)
})

test.each([
  ['nouvelle', { chapitre: 1, carte: 'ext-v3ts4y--the-fall', annonce: true, arrivee: null }],
  ['chapitre=4', { chapitre: 4, carte: 'int-ashford-manor', annonce: true, arrivee: null }],
  [
    'chapitre=4&x=10&z=-3&etage=f1',
    { chapitre: 4, arrivee: { carte: 'int-ashford-manor', x: 10, z: -3, floor: 'f1' } },
  ],
  ['chapitre=9&x=1&z=2', { chapitre: 1, annonce: true, arrivee: { x: 1, z: 2 } }],
  ['carte=int-meeting-hall&x=1&z=2', { chapitre: 3, carte: 'int-meeting-hall', arrivee: null }],
])('?%s with a game of chapter 3 stored', (query, attendue) => {
  saveCurrentGame(gameAtChapter(3))
  const params = new URLSearchParams(query)
  const partie = partieVoulue(params)
  expect(titreVoulu(params)).toBe(false)
  expect(partie).toMatchObject(attendue)
  expect('annonce' in partie).toBe('annonce' in attendue)
})

test('the title wins, and a map that is no id never reaches the record', () => {
  for (const query of ['', 'tactile', 'titre&nouvelle'])
    expect(titreVoulu(new URLSearchParams(query))).toBe(true)
  expect(() => partieVoulue(new URLSearchParams('carte=../x'))).toThrow('introuvable')
})
