/*
 * Checks the record of a play-through, its saves, the stored settings and the choice between title
 * and game, all against a localStorage kept in a Map. Every test starts on an empty one; a test
 * that needs damaged contents or little room calls `stockage` again and works on the Map it
 * returns, which bypasses the writing code and its limit. Where the order of saves matters the
 * clock is faked, because saves are sorted by a date in milliseconds and two writes in a row could
 * share one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { cartesDuJeu, destinationDe } from '../../../outils/recit/cartes'
import { partieVoulue, titreVoulu } from '../depart'
import type { GameState } from '../types'
import { CHAPTERS, carteDuChapitre, horsRecit } from './chapitres'
import { readOptions } from './options'
import {
  deleteSave,
  formatPlayTime,
  gameAtChapter,
  hasItem,
  hasUnsaved,
  lastSave,
  listSaves,
  loadCurrentGame,
  newGame,
  saveCurrentGame,
  storageDamaged,
  writeAutoSave,
  writeSave,
} from './partie'

/** Holds so many characters. */
function stockage(place = Infinity): Map<string, string> {
  const contenu = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    get length() {
      return contenu.size
    },
    // Follows the order of insertion, and gives undefined past the end.
    key: (i: number) => [...contenu.keys()][i],
    getItem: (cle: string) => contenu.get(cle) ?? null,
    removeItem: (cle: string) => contenu.delete(cle),
    setItem(cle: string, valeur: string) {
      // Measures the values as they would stand after the write, on a copy, so that overwriting a
      // key counts its new text alone. Keys cost nothing here. A refusal throws, as a browser's
      // full storage does, and leaves the contents as they were.
      if ([...new Map(contenu).set(cle, valeur).values()].join('').length > place) throw new Error('plein')
      contenu.set(cle, valeur)
    },
  })
  return contenu
}

// Replaces the storage of the test before. Calling `stockage` within a test does the same, and
// drops what was written until then.
beforeEach(() => void stockage())

test('chapter 6 starts with its kit, and an unknown chapter is a new game', () => {
  const partie = gameAtChapter(6)
  // The star comes first because `newGame` gives it, and the kit is pushed after it.
  expect(partie.objets.map(({ nom }) => nom).join(', ')).toBe(
    "Sheriff's Star, Star Seal, FBI Radio, Cell Key, Ammo Truck Key, Cellar Key, C4 Charges, Detonator",
  )
  expect(partie).toMatchObject({ munitions: { pistol: 120, shotgun: 22, rifle: 36 }, soins: 3 })
  expect(Object.keys(partie.faits)).toHaveLength(2)
  // Names are compared whole and without regard to case: `Star` is a part of two names here but
  // the name of no object. An empty name asks for nothing, hence true.
  expect([hasItem(partie, 'detonator'), hasItem(partie, ''), hasItem(partie, 'Star')]).toEqual([
    true,
    true,
    false,
  ])
  // The two records are made one after the other, so their moments of creation may differ and are
  // blanked. The rest being equal also means that the first chapter's kit must agree with what
  // `newGame` gives.
  expect({ ...gameAtChapter(7), creee: '' }).toEqual({ ...newGame(), creee: '' })
})

// Parts of a second are cut off, not rounded: 59.9 stays at 59. For 125.5, the minutes are 125.5 /
// 60 = 2.09, cut to 02, and the remainder 5.5 is cut to 05. Hours are not padded.
test.each([
  [0, '0:00:00'],
  [59.9, '0:00:59'],
  [125.5, '0:02:05'],
  [36000, '10:00:00'],
])('%d s of play read %s', (secondes, texte) => expect(formatPlayTime(secondes)).toBe(texte))

test('a save is a copy; overwriting keeps its id and moves it to the top', () => {
  vi.useFakeTimers()
  const partie = gameAtChapter(2)
  // The position names another map on purpose: the game's own map must win over it in the saved
  // arrival.
  const premiere = writeSave(partie, 'Jeep', { x: 1, z: 2, carte: 'ailleurs' })!
  vi.advanceTimersByTime(1000)
  const auto = writeAutoSave(partie, {})!
  // Changes the live game after both saves were made; the first must still hold the 1 it was saved
  // with.
  partie.soins = 5
  expect(premiere.partie).toMatchObject({ soins: 1, arrivee: { x: 1, z: 2, carte: partie.carte } })
  expect(listSaves().map(({ id }) => id)).toEqual([auto.id, premiere.id])
  vi.advanceTimersByTime(1000)
  // The slot is written in place under its old id, but with a new date, and the date is what puts
  // it on top.
  writeSave(partie, 'Tente', {}, premiere.id)
  expect(listSaves().map(({ lieu }) => lieu)).toEqual(['Tente', 'Début du chapitre 2 — sauvegarde auto'])
  deleteSave(premiere.id)
  expect(listSaves()).toHaveLength(1)
  vi.useRealTimers()
})

test("an automatic save replaces its own play-through's, and nothing that was saved by hand or by another", () => {
  // `creee` is what tells play-throughs apart. Fixed values keep these two distinct even when both
  // are made within one millisecond.
  const longue = { ...gameAtChapter(2), creee: '2026-01-01', temps: 9000 }
  const courte = { ...gameAtChapter(2), creee: '2026-02-02', temps: 600 }
  // Saves by hand over an automatic save. The slot is taken over but gets an id of its own, so
  // that the automatic saves below don't find it.
  writeSave(longue, 'Radio', {}, writeAutoSave(longue, {})!.id)
  // The long game writes twice under one id, made of its chapter and `creee`, so the second write
  // replaces the first. The short game has another id: with the save by hand that leaves three.
  for (const partie of [longue, longue, courte]) writeAutoSave(partie, {})
  const gardees = listSaves().map(({ lieu, temps }) => [lieu.slice(0, 5), temps])
  // Sorted as text, because these saves may share a date and `listSaves` would then not fix their
  // order.
  expect(gardees.sort()).toEqual([
    ['Début', 600],
    ['Début', 9000],
    ['Radio', 9000],
  ])
})

test('a death leads back to the save that the game went into or came out of, never into another play-through', () => {
  vi.useFakeTimers()
  const sauver = (partie: GameState, lieu: string) => {
    // Gives each save a later date and, since ids by hand are made from the clock, a different id.
    vi.advanceTimersByTime(1000)
    return writeSave(partie, lieu, {})!
  }
  const ancienne = { ...gameAtChapter(2), creee: '2026-01-01', temps: 900 }
  const [jeep] = ['Jeep', 'Tente'].map(lieu => sauver(ancienne, lieu))
  const neuve = { ...newGame(), creee: '2026-02-02', temps: 60 }
  // Without a save of its own, the new game has 60 seconds to lose, more than the 5 that `ENTAMEE`
  // lets pass. The old one remembers no save, so its newest counts.
  expect([lastSave(neuve), hasUnsaved(neuve), lastSave(ancienne)?.lieu]).toEqual([null, true, 'Tente'])
  sauver(neuve, 'Radio')
  expect([lastSave(neuve)?.lieu, hasUnsaved(neuve)]).toEqual(['Radio', false])
  // Reading the list stamps each game with the id of its slot. That mark makes the resumed game
  // fall back on Jeep, though Tente is newer.
  const reprise = listSaves().find(({ id }) => id === jeep.id)!.partie
  expect(lastSave({ ...reprise, temps: 950 })?.lieu).toBe('Jeep')
  // Just resumed, the times are equal; at 950 against 900 there are 50 seconds to lose.
  expect([hasUnsaved(reprise), hasUnsaved({ ...reprise, temps: 950 })]).toEqual([false, true])
  vi.useRealTimers()
})

// In turn: no JSON at all, JSON of the wrong kind, an object without the fields of a game, and a
// list in which no entry can be read.
test.each(['{', '3', '{"chapitre":2}', '[null,{"id":"s-1","partie":{}}]'])(
  '%s in storage counts as absent, is told of, and is set aside by the next write',
  texte => {
    const contenu = stockage().set('vantorel.partie', texte).set('vantorel.sauvegardes', texte)
    expect([loadCurrentGame(), listSaves(), storageDamaged()]).toEqual([null, [], true])
    // An address that names a map needs a readable game to go with it; here there is none, so the
    // title is shown.
    expect(titreVoulu(new URLSearchParams('carte=ext-elk-hollow'))).toBe(true)
    saveCurrentGame(newGame())
    writeSave(newGame(), 'Radio', {})
    expect([listSaves().length, storageDamaged()]).toEqual([1, false])
    // The last text comes back letter for letter although the unreadable entries are serialised
    // anew, because it is written just as `JSON.stringify` would.
    expect(['partie', 'sauvegardes'].map(cle => contenu.get(`vantorel.${cle}.abime`))).toEqual([texte, texte])
  },
)

test('beside a damaged save, the others can be written and deleted in a storage without room for a copy', () => {
  const contenu = stockage()
  for (const lieu of ['Jeep', 'Tente']) writeSave(newGame(), lieu, {})
  const [jeep, tente] = JSON.parse(contenu.get('vantorel.sauvegardes')!)
  // A game whose objects are a string is refused. Its length makes a second copy impossible in the
  // room left below.
  const abimee = { ...jeep, partie: { ...jeep.partie, objets: 'x'.repeat(5000) } }
  const liste = JSON.stringify([jeep, abimee, tente])
  // 60 characters to spare: the deletion succeeds because the old list is removed before the
  // damaged part is set aside and the rest is written.
  stockage(liste.length + 60).set('vantorel.sauvegardes', liste)
  expect(listSaves()).toHaveLength(2)
  expect(deleteSave(jeep.id)).toBe(true)
  expect([listSaves().map(({ lieu }) => lieu), storageDamaged()]).toEqual([['Tente'], false])
  expect(localStorage.getItem('vantorel.sauvegardes.abime')).toBe(JSON.stringify([abimee]))
})

test('saves that share an id are told apart', () => {
  const slot = writeSave(newGame(), 'Jeep', {})
  // On reading, the second slot gets a `~` after its id, so deleting by the shared id reaches the
  // first alone.
  stockage().set('vantorel.sauvegardes', JSON.stringify([slot, { ...slot, lieu: 'Tente' }]))
  deleteSave(slot!.id)
  expect(listSaves().map(({ lieu }) => lieu)).toEqual(['Tente'])
})

test.each([
  { objets: null },
  { objets: [null] },
  { pris: { carte: 3 } },
  { faits: 'x' },
  { chapitre: 9 },
  { format: 'autre' },
])('a stored game with %j has lost a part of its story, and is refused', abime => {
  // One field is spoilt in an otherwise whole game, so the refusal can be due to nothing else.
  stockage().set('vantorel.partie', JSON.stringify({ ...newGame(), ...abime }))
  expect([loadCurrentGame(), storageDamaged()]).toEqual([null, true])
})

const KIT = gameAtChapter(6)
// Left, what is laid over the stored game; right, how the game read back differs from the kit. An
// empty object means that the spoilt fields are dropped or return to the kit's value. When the map
// doesn't suit, the arrival goes with it, since its coordinates belong to that map.
test.each<[object, object]>([
  [{ munitions: { pistol: 'x', rifle: null } }, { munitions: { pistol: 0, rifle: 0, shotgun: 0 } }],
  [{ armes: ['laser', 'rifle'] }, { armes: ['rifle'] }],
  [{ armes: null }, { armes: KIT.armes }],
  [{ escorte: -1, sauves: 3, vie: 'x', rebours: 'x', finale: {}, debutChapitre: 'x' }, {}],
  [
    { escorte: [{ id: 'jo', o: { name: 'Jo', role: 3 } }, { id: 'x' }] },
    { escorte: [{ id: 'jo', o: { name: 'Jo' } }] },
  ],
  [{ debutChapitre: gameAtChapter(5) }, {}],
  [{ arrivee: { x: 'x', z: 3, floor: 'f0' } }, { arrivee: { floor: 'f0' } }],
  [{ carte: 'ext-v3ts4y--the-fall', arrivee: { x: 1, z: 2 } }, {}],
  [{ carte: '../x' }, {}],
  [{ carte: ['ext-mine'] }, {}],
  [{ carte: 'ext-v3ts4y' }, {}],
  [
    { finale: { id: 'C', etape: 'cratere' } },
    { carte: 'ext-v3ts4y--camp-overrun', finale: { id: 'C', etape: 'cratere' } },
  ],
])('a stored game of chapter 6 with %j is mended', (abime, lue) => {
  stockage().set('vantorel.partie', JSON.stringify({ ...KIT, ...abime }))
  expect(loadCurrentGame()).toEqual({ ...KIT, ...lue })
})

test("each chapter's maps are those to which its doors lead", () => {
  const cartes = cartesDuJeu()
  for (const { n, carte: depart } of CHAPTERS) {
    const vues = new Set([depart])
    // A Set hands out members added during the loop, so this goes on until no door leads anywhere
    // new, and visits no map twice.
    for (const id of vues)
      for (const item of cartes.get(id)!.items) {
        const vers = item.type === 'door' && destinationDe(item)
        // A door without `chapitre` is open throughout. Otherwise the digits are searched: 23
        // opens in chapters 2 and 3.
        const ferme = item.chapitre && !String(item.chapitre).includes(String(n))
        // When the chapter starts on a variant, a door to the base map leads back to that variant:
        // in chapter 1, `ext-v3ts4y` stands for `ext-v3ts4y--the-fall`.
        if (vers && !ferme) vues.add(depart.startsWith(`${vers}--`) ? depart : vers)
      }
    const siennes = [...cartes.keys()].filter(id => carteDuChapitre(n, id) && !horsRecit(id))
    // The left side is not sorted, so `cartesDuJeu` must give its maps in the order of their ids.
    expect(siennes).toEqual([...vues].sort())
  }
})

test('a full storage gives up its caches, and nothing else', () => {
  // The cache leaves less than 100 characters, too few for a game: the first write fails, the
  // cache is emptied, and the second attempt fits.
  const contenu = stockage(1000).set('vantorel.textiles.tissu:drap', 'x'.repeat(900)).set('vantorel.aa', '1')
  expect(saveCurrentGame(newGame())).toBe(true)
  expect([...contenu.keys()]).toEqual(['vantorel.aa', 'vantorel.partie'])
  expect(writeSave(gameAtChapter(6), 'Jeep', {})).toBeNull()
})

test('with saving disabled nothing is written', async () => {
  // Saving can't be switched on again once disabled. A fresh copy of the module takes the switch,
  // and the one that the other tests imported goes on writing.
  vi.resetModules()
  const module = await import('./partie')
  const contenu = stockage()
  module.disableSaving()
  const partie = newGame()
  // A skipped write of the current game reports success, while the saves report that nothing was
  // done.
  expect([module.saveCurrentGame(partie), module.writeSave(partie, '', {}), module.deleteSave('s')]).toEqual([
    true,
    null,
    false,
  ])
  expect(contenu.size).toBe(0)
})

// Without a version, volumes that all equal the old defaults become today's; one that was moved,
// here 0.3, keeps all three. With a version they stay, even when equal to the old ones. Brightness
// counts only with the mark that it was chosen.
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
  ['carte=ext-v3ts4y--the-fall', { chapitre: 3, carte: 'ext-elk-hollow' }],
])('?%s with a game of chapter 3 stored', async (query, attendue) => {
  saveCurrentGame(gameAtChapter(3))
  const params = new URLSearchParams(query)
  const partie = await partieVoulue(params)
  expect(titreVoulu(params)).toBe(false)
  expect(partie).toMatchObject(attendue)
  // `toMatchObject` overlooks extra keys, so the absence of `annonce` has to be checked apart.
  expect('annonce' in partie).toBe('annonce' in attendue)
})

test('a page that was reloaded goes where the stored game is, and to the title once that is over', async () => {
  const params = new URLSearchParams('carte=int-meeting-hall')
  saveCurrentGame(gameAtChapter(3))
  // On a reload the stored game's own map counts, not the one in the address.
  expect((await partieVoulue(params, true)).carte).toBe('ext-elk-hollow')
  const fin = { id: 'A' as const, sauves: [], temps: 1, date: '' }
  saveCurrentGame({ ...gameAtChapter(6), fin })
  expect(titreVoulu(params)).toBe(true)
})

// The numbers are the answers for the map and for its base, 0 being a request that fails. In these
// rows a 404 for either one moves the game elsewhere; the other failures leave it where it was
// saved.
test.each([
  ['there', 200, 200, true],
  ['damaged', 409, 200, true],
  ['out of reach', 0, 0, true],
  ['gone', 404, 200, false],
  ['left without its base', 500, 404, false],
])("a save on an author's own map that is %s", async (_, carte, base, reste) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('fetch', async (adresse: string) => {
    const status = adresse.endsWith('/ext-mine') ? base : carte
    // `expect.fail` throws inside an async function, so the caller gets a rejected promise, as it
    // would without a network.
    return status ? new Response('', { status }) : expect.fail('Failed to fetch')
  })
  const laBas = { carte: 'ext-mine--night', arrivee: { x: 1, z: 2, carte: 'ext-mine--night' } }
  const params = new URLSearchParams({ carte: laBas.carte })
  writeSave({ ...gameAtChapter(3), carte: laBas.carte }, 'Radio', { x: 1, z: 2 })
  saveCurrentGame(listSaves()[0].partie)
  // Both ways in, by address and by reload, must agree.
  for (const revenue of [false, true])
    expect(await partieVoulue(params, revenue)).toMatchObject(
      reste ? laBas : { carte: 'ext-elk-hollow', arrivee: null },
    )
  // It may come back.
  expect(listSaves()[0].partie).toMatchObject(laBas)

  // From elsewhere its address leads there too, or nowhere.
  const ici = { carte: 'int-meeting-hall', arrivee: { x: 3, z: 4, carte: 'int-meeting-hall' } }
  // Now the stored game stands on another map. If the one in the address is gone, the game must
  // keep its map and its position too.
  saveCurrentGame({ ...gameAtChapter(3), ...ici })
  expect(await partieVoulue(params)).toMatchObject(reste ? { carte: laBas.carte } : ici)
})

test('the title wins, and a map that is no id never reaches the record', async () => {
  for (const query of ['', 'tactile', 'titre&nouvelle'])
    expect(titreVoulu(new URLSearchParams(query))).toBe(true)
  await expect(partieVoulue(new URLSearchParams('carte=../x'))).rejects.toThrow('introuvable')
})
