/*
 * Pins down whether an item gets a model file, a builder's model or nothing, using a stubbed fetch
 * and small builders. The tested module is loaded once, so its catalogue and caches live on from
 * one test to the next. Only the render mode, the mocks and the registry are put back around each
 * test, so a test that builds or loads needs a key of its own.
 */
import { Group, Mesh } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newItem, newMap } from '../map-model'
import { FINAL_MODELS } from '../registre'
import {
  catalogKeys,
  catalogModel,
  catalogSignature,
  catalogStats,
  preloadMapModels,
  renderMode,
  setRenderMode,
} from './catalog'

beforeEach(() => setRenderMode('final'))
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  // The registry is one shared object: a builder left in it would also answer in later tests.
  for (const key in FINAL_MODELS) delete FINAL_MODELS[key]
})

test.each([
  [{ type: 'tree', kind: 'pin', etat: 'tombé' }, ['tree/pin:tombé', 'tree/pin']],
  [{ type: 'tree', kind: 'pin', etat: 'intact' }, ['tree/pin']],
  [{ type: 'building', kind: 'maison', condition: 'brûlé' }, ['building/maison:brûlé', 'building/maison']],
  [{ type: 'note' }, ['note']],
])('%j is looked up as %j', (item, keys) => {
  expect(catalogKeys(item)).toEqual(keys)
})

test('a code-built model is made once a variant, with a far one for trees, in the final look only', () => {
  const build = vi.fn(() => new Group().add(new Mesh()))
  FINAL_MODELS['tree/essai'] = build
  const tree = { type: 'tree', kind: 'essai' }
  const model = catalogModel(tree)
  // No builder is registered for tree/essai:tombé, so the lookup falls back to tree/essai and
  // meets the same cached group.
  expect(catalogModel({ ...tree, etat: 'tombé' })?.root).toBe(model?.root)
  expect(build.mock.calls).toEqual([[{ variant: 0 }], [{ variant: 0, lod: true }]])
  expect(model?.root.userData.lod).toBeInstanceOf(Group)
  expect(catalogModel({ ...tree, variant: 2 })?.root).not.toBe(model?.root)
  setRenderMode('esquisse')
  expect(catalogModel(tree)).toBeNull()
})

test('any mode but the sketch is the final look', () => {
  expect(setRenderMode('esquisse')).toBe('esquisse')
  expect(setRenderMode('autre')).toBe('final')
  expect(renderMode()).toBe('final')
})

test('a model file that cannot be read is told once, and the item does without', async () => {
  const models = { 'prop/essai': { file: 'assets/monde/absent.glb', rotY: 90 }, 'prop/vide': { file: null } }
  vi.stubGlobal('fetch', async (url: unknown) =>
    url === 'monde/catalog.json' ? Response.json({ models }) : new Response(null, { status: 404 }),
  )
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const items = [1, 2].map(() => newItem('prop', { kind: 'essai' }))
  await preloadMapModels({ ...newMap(), items })
  // The catalogue is fetched again, but the failed file is remembered as null, so it is neither
  // read nor warned about a second time.
  await preloadMapModels({ ...newMap(), items })
  expect(warn).toHaveBeenCalledTimes(1)
  expect(warn.mock.calls[0][0]).toMatch(/^Vue 3D : modèle assets\/monde\/absent\.glb illisible/)
  expect(catalogModel(items[0])).toBeNull()
  // After the file come 0 for not loaded, scale 1, rotY 90 and the offset, then floors and length,
  // both empty. The entry without a file is left out.
  expect(catalogSignature()).toBe('prop/essai=assets/monde/absent.glb:0:1:90:0,0,0::')
  expect(catalogStats()).toEqual({ entries: 2, withFile: 1, loaded: 0 })
})

test('an approved export never takes the place of the builder that it was made from', async () => {
  const models = {
    'furniture/essai': { file: 'assets/monde/bibliotheque/modeles/essai.glb', source: 'code' },
  }
  const fetched = vi.fn(async () => Response.json({ models }))
  vi.stubGlobal('fetch', fetched)
  // Has to be registered before the preload: with a builder present the export's file is not
  // requested, which leaves the catalogue as the one fetch.
  FINAL_MODELS['furniture/essai'] = ({ variant }) =>
    Object.assign(new Group(), { name: `variante ${variant}` })
  const items = [newItem('furniture', { kind: 'essai', variant: 1 })]
  setRenderMode('final')
  await preloadMapModels({ ...newMap(), items })
  expect(fetched).toHaveBeenCalledTimes(1)
  expect(catalogModel(items[0])?.root.name).toBe('variante 1')
})
