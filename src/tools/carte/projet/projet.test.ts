/*
 * Checks how changes between two maps are worded, how saves share a journal entry, how a typed
 * size and an imported JSON are read, and how ids and counts are formed. The wording, journal and
 * import cases all start from the map `bois`, which has to stay as it is from one test to the
 * next. Only the journal test involves a clock and a server, and it replaces both, so nothing
 * leaves the machine.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { newItem, newMap } from '../../../world/map-model'
import type { MapDocument } from '../../../world/types'
import { ID_CARTE } from '../../client'
import { countWord, idDEvenement, idDeCarte, idDeCopie, slugify } from '../mots'
import { lireImport, lireTaille } from './creation'
import { journalSave } from './journal'
import { summarizeChanges } from './resume'

// Runs after a failed test as well, so a fake clock or `fetch` never reaches the next one.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * The order of the items matters: the cases below reach the trees as 0 to 4 and the zone as 5.
 */
const bois: MapDocument = {
  ...newMap('exterieur', { size: [8, 8] }),
  items: [
    ...[1, 2, 3, 4, 5].map(x => newItem('tree', { x, y: 1 })),
    newItem('zone', {
      name: 'Brume du cratère',
      pts: [
        [0, 0],
        [4, 0],
        [4, 4],
      ],
    }),
  ],
}

// Each row has the expected title, a change made in place and the expected details. Five trees
// given the same kind show the new value, while two scales set to 2 and 3 name only the field.
test.each<[string, (carte: MapDocument) => unknown, string[]]>([
  [
    '5 éléments modifiés',
    c => c.items.slice(0, 5).map(i => Object.assign(i, { kind: 'pin' })),
    ['Modifié : 5 arbres (essence → « pin »)'],
  ],
  [
    '1 élément modifié',
    c => c.items[5].pts!.reverse(),
    ['Modifié : 1 zone nommée (tracé) : « Brume du cratère »'],
  ],
  [
    '2 éléments modifiés',
    c => [0, 1].map(i => Object.assign(c.items[i], { scale: 2 + i })),
    ['Modifié : 2 arbres (échelle)'],
  ],
  ['Météo', c => Object.assign(c, { meteo: 'pluie' }), ['Météo : « nuageux » → « pluie »']],
  [
    'Relief, sol',
    c => [c.terrain!.height.fill(1, 0, 3), c.terrain!.ground.fill(2, 0, 1)],
    ['Relief retouché (3 points)', 'Sol repeint (1 case)'],
  ],
  [
    '+1 eau, −2 arbres',
    c => c.items.splice(0, 2, newItem('water', { name: 'Mare' })),
    ['Ajout : 1 eau : « Mare »', 'Retrait : 2 arbres'],
  ],
])('the journal says "%s"', (resume, changer, details) => {
  // The changes write into nested arrays and items, so a shallow copy would alter `bois` for the
  // following rows.
  const apres = structuredClone(bois)
  changer(apres)
  expect(summarizeChanges(bois, apres)).toEqual({ resume, details })
})

test('saves within a quarter of an hour of the first share its entry', async () => {
  vi.useFakeTimers()
  const appels: string[] = []
  // Every call is answered with the id j-1, which the journal keeps for its group and puts in the
  // routes of the later PUT requests.
  vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
    appels.push(`${method} ${url} ${JSON.parse(body as string).resume}`)
    return Response.json({ id: 'j-1' })
  })
  let avant = bois
  // The change at minute 5 adds weather to the wind, yet the expected text names both: it is
  // measured from before minute 0. Minute 10 goes back to `bois`, hence no net change, and 16 lies
  // past the quarter of an hour.
  for (const [minute, change] of [
    [0, { vent: 1 }],
    [5, { vent: 1, meteo: 'pluie' }],
    [10, {}],
    [16, { vent: 2 }],
  ] as const) {
    vi.setSystemTime(minute * 60_000)
    // Awaited so that the save reads the clock before the next turn moves it.
    await journalSave(avant, { ...bois, ...change })
    avant = { ...bois, ...change }
  }
  expect(appels).toEqual([
    'POST ./api/journal Vent (%)',
    'PUT ./api/journal/j-1 Météo, vent (%)',
    'PUT ./api/journal/j-1 Aucun changement net',
    'POST ./api/journal Vent (%)',
  ])
})

// Expected limits: 2000 comes down to 1024 and 10 goes up to 32. A single number makes a square,
// and an empty text gives 256 by 256.
test.each([
  ['2000 x 10', [1024, 32], 4],
  ['100', [100, 100], 2],
  ['512×64', [512, 64], 2],
  ['', [256, 256], 2],
])('a size typed as "%s"', (texte, size, step) => {
  expect(lireTaille(texte)).toEqual({ size, step })
})

// Each row spoils one field of a map that is otherwise whole; the message needs only to contain
// the text given.
test.each([
  [{ format: 'autre' }, "ce n'est pas une carte Vantorel"],
  [{ items: null }, 'carte incomplète'],
  [{ kind: 'evenement' }, 'carte incomplète'],
  [{ id: '../reglages' }, "n'est pas un identifiant"],
  [{ terrain: null }, 'carte abîmée'],
])('an import with %j is refused', (defaut, message) => {
  expect(() => lireImport(JSON.stringify({ ...bois, ...defaut }))).toThrow(message)
})

test('an event with long names has an id that the project takes', () => {
  const base = idDeCarte('Le vieux camp de bûcherons au bord de la rivière', 'ext-abc123')
  const pris = new Set<string>()
  // Each id joins those already taken, so the same long name has to give twelve different ones,
  // suffix included, that still fit the pattern.
  for (let n = 0; n < 12; n++)
    pris.add(idDEvenement(base, 'Les scientifiques sont arrivés au camp de nuit', id => pris.has(id)))
  expect([...pris].every(id => ID_CARTE.test(id))).toBe(true)
  expect(pris.size).toBe(12)
})

test('ids and counts', () => {
  expect(idDEvenement('ext', 'Nuit !', id => id === 'ext--nuit')).toBe('ext--nuit-2')
  // Copying a copy replaces its suffix instead of adding a second one.
  expect(idDeCopie('ext-copie-ab12')).toMatch(/^ext-copie-\w{4}$/)
  expect(slugify('…')).toBe('carte')
  expect([countWord(2, 'zone nommée'), countWord(2, 'croix')]).toEqual(['2 zones nommée', '2 croix'])
})
