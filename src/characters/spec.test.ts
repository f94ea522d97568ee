/*
 * Checks how loose or damaged character data becomes complete sheets, and how those sheets are
 * stored, merged with the project's files and read back. The first tests call the sheet functions
 * directly and compare results with fresh defaults. Seeded people are then checked for
 * repeatability and for combinations of body and clothes that must not occur. The library tests
 * run against a `Map` in place of `localStorage` and a `fetch` defined by each test that needs
 * one; both are undone after every test, and the store is emptied before the next.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { hashStr } from '../shared/random'
import {
  changedInProject,
  importCharacters,
  listCharacters,
  parseCharacterFile,
  safeFileName,
  saveCharacter,
  syncProjectCharacters,
  writeProjectCharacter,
} from './library'
import { randomSpec } from './random-spec'
import { createDefaultSpec, newId, normalizeSpec, typeDefaults } from './spec'

/**
 * Turns an object into nested pairs of key and content, with every leaf as null. `toEqual` ignores
 * the order of an object's keys but not that of a list, so this form makes the order count while
 * values such as the id don't matter.
 */
const keys = (value: unknown): unknown =>
  value && typeof value === 'object' ? Object.entries(value).map(([k, v]) => [k, keys(v)]) : null

describe('normalizeSpec', () => {
  it.each([null, undefined, {}, 'text', { body: null, outfit: 'none' }, { body: [], face: 3 }])(
    '%j gives a complete man',
    sheet => {
      const spec = normalizeSpec(sheet)
      expect(spec).toMatchObject({ body: { height: 178, sex: 0 }, outfit: { top: { color: '#6d6f75' } } })
      expect(spec.id).toMatch(/^KZV-[0-9A-HJ-NP-Z]{6}$/)
      expect(keys(spec)).toEqual(keys(createDefaultSpec()))
    },
  )

  it('takes a woman as woman, and keeps the order of keys whatever the order of the file', () => {
    // Sex 0.7 is past the 0.5 limit, so the missing height comes from the woman's defaults (165,
    // not 178) and the chest isn't reset to 0. The unknown key `extra` goes behind the known ones.
    const spec = normalizeSpec({ outfit: { belt: {}, top: {} }, extra: 1, body: { chest: 0.6, sex: 0.7 } })
    expect(spec.body).toMatchObject({ sex: 0.7, height: 165, chest: 0.6 })
    expect(Object.keys(spec)).toEqual([...Object.keys(createDefaultSpec()), 'extra'])
    expect(Object.keys(spec.outfit)).toEqual(Object.keys(createDefaultSpec().outfit))
  })

  it.each([
    [{ body: { height: 300 } }, { body: { height: 220 } }],
    [{ body: { height: '180' } }, { body: { height: 180 } }],
    [{ body: { height: 'tall' } }, { body: { height: 178 } }],
    [{ body: { height: {} } }, { body: { height: 178 } }],
    [{ body: { chest: 0.6 } }, { body: { chest: 0 } }],
    [{ outfit: { hat: { finish: 'chrome' } } }, { outfit: { hat: { finish: 'matte' } } }],
    [{ outfit: { hat: { finish: 'constructor' } } }, { outfit: { hat: { finish: 'matte' } } }],
    [{ outfit: { hat: { finish: 'vinyl' } } }, { outfit: { hat: { finish: 'vinyl' } } }],
    [{ outfit: { top: { number: '12a345' } } }, { outfit: { top: { number: '1234' } } }],
    [{ outfit: { top: { number: 7 } } }, { outfit: { top: { number: '7' } } }],
    [{ face: { beard: 'moustache' } }, { face: { beard: 'none', moustache: 'thick' } }],
    [{ face: { beard: 'full' } }, { face: { beard: 'full', moustache: 'thick' } }],
    [{ face: { beard: 'goatee' } }, { face: { beard: 'goatee', moustache: 'thin' } }],
    [{ face: { beard: 'stubble' } }, { face: { beard: 'stubble', moustache: 'none' } }],
    [{ face: { beard: 'full', moustache: 'none' } }, { face: { beard: 'full', moustache: 'none' } }],
    [
      { version: 2, id: 'Bob', hair: { style: 'wig' } },
      { version: 1, id: 'Bob', hair: { style: 'wig' } },
    ],
  ])('%j', (sheet, expected) => {
    // The text taken before the call shows that normalising leaves the given sheet unchanged,
    // including where a beard is migrated.
    const before = JSON.stringify(sheet)
    expect(normalizeSpec(sheet)).toMatchObject(expected)
    expect(JSON.stringify(sheet)).toBe(before)
  })

  it('a file cannot change what every object is', () => {
    // `JSON.parse` makes "__proto__" an ordinary own key, which an object literal would not.
    // Copying it by plain assignment would replace the prototype of the result, and `sex` would
    // then be inherited as 1.
    const spec = normalizeSpec(JSON.parse('{"__proto__": {"x": 1}, "body": {"__proto__": {"sex": 1}}}'))
    expect(Object.getPrototypeOf(spec)).toBe(Object.prototype)
    expect(Object.getPrototypeOf(spec.body)).toBe(Object.prototype)
    expect(spec.body.sex).toBe(0)
  })
})

// The inner brackets in the second row make the colour itself a list. The number 7 shows that
// colours aren't turned into text as other text fields are.
it.each([[7], [['#102030']], [{ r: 1 }], [true]])(
  'a colour that is no text (%j) gives way to the default',
  color => {
    expect(normalizeSpec({ outfit: { top: { color } } }).outfit.top.color).toBe('#6d6f75')
  },
)

it('rubber gloves are black, unless somebody has chosen their colour', () => {
  const spec = createDefaultSpec('female')
  // The type is set first, as the editor does, because `typeDefaults` changes only the look. The
  // colour here is still the default, so the look is applied and the finish turns to plastic.
  spec.outfit.gloves.type = 'rubber'
  typeDefaults(spec, 'outfit.gloves.type', 'rubber')
  expect(spec.outfit.gloves).toEqual({ type: 'rubber', color: '#1b1b1d', finish: 'plastic' })
  const red = createDefaultSpec()
  // One changed colour is enough to hold back the whole look, so the finish stays matte as well.
  red.outfit.gloves.color = '#b33a2e'
  typeDefaults(red, 'outfit.gloves.type', 'rubber')
  expect(red.outfit.gloves).toMatchObject({ color: '#b33a2e', finish: 'matte' })
})

it('ids use the whole alphabet', () => {
  expect(newId(() => 0)).toBe('KZV-000000')
  // 0.999 × 34 symbols is 33.966, rounded down to 33: the last symbol, Z.
  expect(newId(() => 0.999)).toBe('KZV-ZZZZZZ')
})

describe('randomSpec', () => {
  // The creation time differs between calls, so it is blanked. Everything else, the id included,
  // has to follow from the seed.
  const person = (...args: Parameters<typeof randomSpec>) => ({ ...randomSpec(...args), created: '' })

  it('a seed is a person, whether given as text or as number', () => {
    expect(person('Elk Hollow')).toEqual(person(hashStr('Elk Hollow')))
    expect(person(1)).not.toEqual(person(2))
  })

  it('overrides win, and are normalised', () => {
    const spec = person(5, { name: 'Jo', body: { sex: 1, height: 300 } })
    expect(spec).toMatchObject({ name: 'Jo', body: { sex: 1, height: 220 } })
    // The sex isn't drawn when it is given, so the rest of the person is the one that follows.
    expect(person(5, { body: { sex: 1 } }).id).not.toBe(person(5).id)
  })

  it('five hundred people are all possible', () => {
    for (let seed = 0; seed < 500; seed++) {
      const { body, face, hair, outfit } = person(seed)
      const woman = body.sex >= 0.5
      expect(body.height).toBeGreaterThanOrEqual(145)
      expect(body.height).toBeLessThanOrEqual(205)
      // The small allowance absorbs floating-point rounding at the ends of the range.
      expect(Math.abs(body.neckLength - 1)).toBeLessThanOrEqual(0.24 + 1e-9)
      expect(outfit.coat.type !== 'none' && outfit.jacket.type !== 'none').toBe(false)
      if (outfit.shoes.type === 'sneakers') expect(outfit.shoes.finish).toBe('matte')
      if (woman) expect([face.beard, face.moustache]).toEqual(['none', 'none'])
      else expect([face.makeup, body.chest, outfit.bottom.type === 'skirt']).toEqual([0, 0, false])
      if (['short', 'bald', 'afro'].includes(hair.style)) expect(hair.locksLeft).toBe('0')
    }
  })
})

describe('library', () => {
  const store = new Map<string, string>()
  // When set, every write throws, as a browser's storage does once its quota is used up.
  let full = false
  const key = 'vantorel.characters.v1'

  beforeEach(() => {
    store.clear()
    full = false
    // As in the browser, a missing key reads as null rather than undefined.
    vi.stubGlobal('localStorage', {
      getItem: (k: string) => store.get(k) ?? null,
      setItem: (k: string, v: string) => {
        if (full) throw new Error('quota')
        store.set(k, v)
      },
    })
    vi.spyOn(console, 'warn').mockImplementation(() => {})
  })
  afterEach(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })

  const ids = () => listCharacters().map(e => e.spec.id)
  const sheet = (id: string) => normalizeSpec({ id })

  it('new people go first, known ones keep their place, picture and folder', async () => {
    saveCharacter(sheet('a'), 'data:a')
    saveCharacter(sheet('b'), null)
    const reply = [
      { spec: { id: 'a', body: { height: 300 } }, file: 'players/a.json', dossier: 'players' },
      { spec: { id: 'c' }, file: 'personnages/c.json', dossier: 'personnages' },
    ]
    // The project's "a" has another height, but the stored sheet must keep its own. Saving put "b"
    // before "a"; the unknown "c" is expected at the end.
    vi.stubGlobal('fetch', async () => Response.json(reply))
    expect(await syncProjectCharacters()).toBe(2)
    expect(ids()).toEqual(['b', 'a', 'c'])
    expect(listCharacters()[1]).toMatchObject({
      thumb: 'data:a',
      projet: 'players',
      spec: { body: { height: sheet('a').body.height } },
    })
    saveCharacter(sheet('a'), 'data:new')
    expect(listCharacters()[1]).toMatchObject({ thumb: 'data:new', projet: 'players' })
    // An import replaces "a" where it stands and drops its link to the project folder, whereas
    // saving it just before kept that link.
    expect(importCharacters([{ id: 'a' }, { id: 'd' }])).toBe(2)
    expect(ids()).toEqual(['b', 'a', 'c', 'd'])
    expect(listCharacters()[1]).not.toHaveProperty('projet')
  })

  it('an edit survives a start until it is written, and shows whose file it would replace', async () => {
    // like most files of the project, it doesn't say when it was saved
    const project = { id: 'a', name: 'Projet' }
    let refuses = true
    // The second parameter is taken apart, so a request made without an options object would fail
    // here.
    vi.stubGlobal('fetch', async (_url: string, { method = 'GET', body }: RequestInit) => {
      if (method === 'GET') return Response.json([{ spec: project, dossier: 'players' }])
      if (refuses) return new Response('disque plein', { status: 500 })
      // Writing into the same object lets later GET requests return what was stored.
      Object.assign(project, JSON.parse(body as string))
      return Response.json({ file: 'players/a.json' })
    })
    await syncProjectCharacters()
    const mine = normalizeSpec({ id: 'a', name: 'Moi', updated: '2026-01-02' })
    saveCharacter(mine, null)
    await expect(writeProjectCharacter(mine)).rejects.toThrow('disque plein')
    await syncProjectCharacters()
    // After the refused write the edit must outlive another sync, and null says that the project's
    // file hasn't changed meanwhile.
    expect([listCharacters()[0].spec.name, await changedInProject('a')]).toEqual(['Moi', null])

    Object.assign(project, { name: 'Collègue' })
    expect(await changedInProject('a')).toMatchObject({ name: 'Collègue' })
    refuses = false
    await writeProjectCharacter(mine)
    expect(await changedInProject('a')).toBeNull()
    // The edit has been written by now and this version has a later save time, so the sync may
    // replace it.
    Object.assign(project, { name: 'Collègue', updated: '2026-01-04' })
    await syncProjectCharacters()
    expect(listCharacters()[0].spec.name).toBe('Collègue')
  })

  it('says so when nothing could be stored', async () => {
    full = true
    vi.stubGlobal('fetch', async () => Response.json([{ spec: {}, dossier: 'players' }]))
    expect(saveCharacter(sheet('a'), null)).toBe(false)
    expect(importCharacters([{}])).toBe(0)
    expect(await syncProjectCharacters()).toBe(0)
  })

  it.each(['{"half": ', '{}'])('a damaged library (%s) reads as empty, and its text is kept', text => {
    // One text isn't valid JSON, the other is valid but no list. Saving afterwards must work
    // without losing the old text, whichever key it ends up under.
    store.set(key, text)
    expect(listCharacters()).toEqual([])
    expect(saveCharacter(sheet('a'), null)).toBe(true)
    expect(ids()).toEqual(['a'])
    expect([...store.values()]).toContain(text)
  })

  it('reads the three forms of files', async () => {
    const parse = (value: unknown) => parseCharacterFile(new Response(JSON.stringify(value)))
    const [one, two] = [1, 2].map(id => ({ id, body: {} }))
    expect(await parse({ characters: [one, two] })).toHaveLength(2)
    // Wrapped entries and bare sheets may be mixed in one list.
    expect(await parse([{ spec: one, thumb: null }, two])).toEqual([one, two])
    expect(await parse({ body: {} })).toEqual([{ body: {} }])
    // A sheet is known by its `body`. One bad entry, as in the last case, rejects the whole file.
    for (const other of [{ name: 'x' }, null, [1, 2], [{ id: 'j-1', resume: 'Vent' }], [one, null]])
      await expect(parse(other)).rejects.toThrow('Format de fichier non reconnu')
  })

  it('names files in plain letters', () => {
    expect(safeFileName('Émile Côté')).toBe('Emile_Cote')
    expect(safeFileName('')).toBe('personnage')
    expect(safeFileName('../../x')).toBe('_x')
    expect(safeFileName('a'.repeat(60))).toHaveLength(40)
  })
})
