/*
 * Checks that an event, a small file of changes, and the full map it makes from its base can be
 * turned into each other. `appliquer` goes from base and event to the full map, `differences` goes
 * back, and `bilan` sums up the same changes for a reader. Each test starts from a fresh
 * `clairiere` and, where it needs an event, from `evt`.
 */
import { expect, test } from 'vitest'
import { appliquer, bilan, changed, differences, type MapEvent } from './evenements'

interface Carte {
  format: string
  version: number
  id: string
  kind: string
  name: string
  items: ({ id: string } & Record<string, unknown>)[]
  [champ: string]: unknown
}

/**
 * A function, so that each call gives new objects: a test can then compare its base with an
 * untouched one.
 */
const clairiere = (): Carte => ({
  format: 'vantorel-carte',
  version: 1,
  id: 'ext-a',
  kind: 'exterieur',
  name: 'Clairière',
  meteo: 'pluie',
  terrain: { step: 2, height: [0, 1, 2] },
  items: [
    { id: 'p', type: 'door', ouverte: 'non', si: 'alarme' },
    { id: 'q', type: 'tree', x: 1, pts: [{ a: 1, b: 2 }] },
    { id: 'r', type: 'rock', x: 5 },
  ],
})

const evt = (champs: Partial<MapEvent> = {}): MapEvent => ({
  id: 'ext-a--nuit',
  kind: 'evenement',
  base: 'ext-a',
  ...champs,
})

test('an event with nothing in it is its base under another id and name', () => {
  const base = clairiere()
  expect(appliquer(base, evt({ name: 'Clairière · Nuit' }))).toEqual({
    ...base,
    id: 'ext-a--nuit',
    name: 'Clairière · Nuit',
    evenement: { base: 'ext-a', nom: 'Clairière · Nuit', ordre: 0 },
  })
  // Without a name of its own, the event adds a default word to that of its base.
  expect(appliquer(base, evt()).name).toBe('Clairière · Événement')
  // Applying must leave the base as it was.
  expect(base).toEqual(clairiere())
})

test('an event changes, removes and adds items and settings, and leaves the ground alone', () => {
  const carte = appliquer(
    clairiere(),
    evt({
      reglages: { lumiere: 'nuit très noire', terrain: 'volé' } as MapEvent['reglages'],
      modifs: { p: { ouverte: 'oui', si: null }, r: { x: 9 }, inconnu: { x: 1 } },
      retraits: ['r', 'absent'],
      ajouts: [{ id: 'q' }, { id: 'z' }],
    }),
  )
  // null removes the field `si`; ids that the base lacks are passed over; `r` is both changed and
  // removed, and removal wins. The added `q` stands beside the base's own `q` instead of replacing
  // it.
  expect(carte.items).toEqual([
    { id: 'p', type: 'door', ouverte: 'oui' },
    clairiere().items[1],
    { id: 'q' },
    { id: 'z' },
  ])
  // The ground comes from the base even when the settings carry a `terrain`.
  expect(carte).toMatchObject({ kind: 'exterieur', lumiere: 'nuit très noire', terrain: clairiere().terrain })
})

test('the differences of a full map give it back when they are applied', () => {
  const base = clairiere()
  // Against the base, `p` has changed and lost a field, `r` is gone, `tente` is new, and the tree
  // `q` only has its fields in another order.
  const pleine = {
    ...appliquer(base, evt({ name: 'Clairière · Camp', evenement: 'Camp', ordre: 2 })),
    meteo: 'clair',
    vent: 80,
    items: [
      { id: 'p', type: 'door', ouverte: 'oui' },
      { pts: [{ a: 1, b: 2 }], x: 1, type: 'tree', id: 'q' },
      { id: 'tente', type: 'prop' },
      // A second item under a base item's id, as an event may add it.
      { id: 'q', type: 'note' },
    ],
  }
  const fichier = differences(base, pleine)
  // Compares the order of the keys too, which `toEqual` on the objects would let pass.
  expect(Object.keys(fichier)).toEqual(
    'format version id kind base name evenement ordre reglages ajouts retraits modifs'.split(' '),
  )
  expect(fichier).toMatchObject({
    kind: 'evenement',
    evenement: 'Camp',
    ordre: 2,
    reglages: { meteo: 'clair', vent: 80 },
    retraits: ['r'],
    modifs: { p: { ouverte: 'oui', si: null } },
  })
  expect(appliquer(base, fichier)).toEqual(pleine)

  const resume = bilan(base, pleine)
  // `q` appears once, for the added note; the reordered tree does not count as a change.
  expect([...resume.ajouts, ...resume.modifs]).toEqual(['tente', 'q', 'p'])
  expect(resume.retraits).toEqual([base.items[2]])
})

test('a map has no differences from itself, and defaults are none', () => {
  const rien = { reglages: {}, ajouts: [], retraits: [], modifs: {} }
  const base = clairiere()
  expect(differences(base, base)).toMatchObject(rien)
  // Drops one setting and spells out three that the base leaves unsaid; neither may show up as a
  // difference.
  const { meteo: _, ...sansMeteo }: Carte = { ...base, vent: 30, lumiere: 'nuit', fog: 'aucune' }
  expect(differences(base, sansMeteo as Carte).reglages).toEqual({})
  expect(differences(base, base, { evenement: 'Avant', ordre: 4 })).toMatchObject({
    evenement: 'Avant',
    ordre: 4,
  })
})

test('an event remembers what it does to items that its base lacks for a while', () => {
  const base = clairiere()
  const fichier = evt({ modifs: { p: { ouverte: 'oui' }, q: { x: 4 } }, retraits: ['r'] })
  // Keeps only `p`, so the event's entries for `q` and `r` have nothing to act on.
  const sans = { ...base, items: base.items.slice(0, 1) }
  const pleine = appliquer(sans, fichier)
  pleine.items[0].ouverte = 'non'
  // Neither map holds `q` or `r`, so what the event does to them can only come from the earlier
  // file given as third argument.
  const range = differences(sans, pleine, fichier)
  expect(range).toMatchObject({ ajouts: [], retraits: ['r'] })
  // What is there was put back to the base's own.
  expect(range.modifs).toEqual({ q: { x: 4 } })
})

test('field order counts inside a record, not at the top of an item', () => {
  // `r` comes back whole because its inner order differs, while `id` moving to the end goes
  // unnoticed.
  expect(changed({ id: 'a', x: 1, r: { a: 1, b: 2 } }, { x: 1, r: { b: 2, a: 1 }, id: 'a' })).toEqual({
    r: { b: 2, a: 1 },
  })
})
