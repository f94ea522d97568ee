/*
 * Checks how a stored preset is mended and which of two sources decides the starting look, with
 * storage and network replaced by stubs. The table of cases pairs this machine's choice with the
 * project's and lists what should be sent back: something goes out when a stored choice differs
 * from the project's or the project has none.
 */
import { afterEach, expect, test, vi } from 'vitest'
import shipped from '../../../app/jeu/reglages.json?raw'
import { checkedPreset, DEFAULT_POSTFX, postfxStore } from './store'

afterEach(() => void vi.unstubAllGlobals())

const CRT = { id: 'crt', k: 0.5, px: 3 }

test.each([
  [{ id: 'vhs' }, { id: 'vhs', k: 1, px: 3 }],
  [
    { id: 'vhs', k: 7, px: 7 },
    { id: 'vhs', k: 1, px: 3 },
  ],
  [
    { id: 'vhs', k: -1, px: 0 },
    { id: 'vhs', k: 0, px: 3 },
  ],
  [
    { id: 'vhs', k: '0.2', px: 8 },
    { id: 'vhs', k: 1, px: 8 },
  ],
  [{ k: 1 }, null],
  [12, null],
])('%j is read as %j', (record, preset) => {
  expect(checkedPreset(record)).toEqual(preset)
})

test.each([
  { stored: DEFAULT_POSTFX, project: DEFAULT_POSTFX, chosen: DEFAULT_POSTFX, sent: [] },
  { stored: CRT, project: DEFAULT_POSTFX, chosen: CRT, sent: [{ postfx: CRT }] },
  { stored: CRT, project: null, chosen: CRT, sent: [{ postfx: CRT }] },
  { stored: null, project: CRT, chosen: CRT, sent: [] },
  { stored: null, project: null, chosen: null, sent: [] },
])('stored $stored and project $project', async ({ stored, project, chosen, sent }) => {
  const bodies: unknown[] = []
  // A missing entry reads as null, as in a real storage.
  vi.stubGlobal('localStorage', { getItem: () => stored && JSON.stringify(stored) })
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    // The request that saves has a body and the one that reads has none, so reads leave no trace
    // here.
    if (body) bodies.push(JSON.parse(`${body}`))
    return Response.json({ postfx: project }, { status: project ? 200 : 404 })
  })
  expect(await postfxStore.choisi()).toEqual(chosen)
  // `choisi` does not wait for its save, but the call to fetch has been made by the time it
  // returns.
  expect(bodies).toEqual(sent)
})

test('a storage and a network that refuse cost only the choice', async () => {
  const refuse = () => {
    throw new Error('refusé')
  }
  vi.stubGlobal('localStorage', { getItem: refuse, setItem: refuse })
  vi.stubGlobal('fetch', refuse)
  expect([postfxStore.garder(CRT), await postfxStore.choisi()]).toEqual([false, null])
})

test('the shipped settings hold a preset that needs no mending', () => {
  const { postfx } = JSON.parse(shipped)
  expect(checkedPreset(postfx)).toEqual(postfx)
})
