/*
 * Plays whole visits one after the other and counts painter calls, to pin down when kept pictures
 * come back from IndexedDB and when they are painted anew. A visit opens the store, asks for two
 * textures, reads their bytes and closes the store. No picture can pass between visits except
 * through that store.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readPixels } from '../../shared/canvas'

const build = { empreinte: 'a' }

beforeEach(() => {
  vi.stubGlobal('fetch', async () => Response.json(build))
  build.empreinte = 'a'
  indexedDB.deleteDatabase('vantorel.visites')
})
afterEach(() => vi.unstubAllGlobals())

/** One visit to the map: how often somebody painted, and the bytes of both pictures. */
async function visit(plan: unknown) {
  // Empties the module-level texture map, which would otherwise hand back the first visit's
  // picture without painting.
  vi.resetModules()
  const { openKept, closeKept } = await import('../../shared/kept')
  const { makeTexture } = await import('../../world/textures/tex')
  const { canvasTexture } = await import('./cache')
  await openKept('bois', plan)
  let painted = 0
  const veil = makeTexture(
    'voile',
    64,
    () => {
      painted++
      // Alpha takes every value from 0 to 255: the last is 4 * 63 + 3.
      return (_u, _v, x, y) => [4 * x, 255 - 4 * y, 3 * (x ^ y), 4 * y + (x & 3)]
    },
    { alpha: true },
  )
  // The veil's key again, so that a clash between the two would show.
  const glass = canvasTexture('voile', 64, 64, ctx => {
    painted++
    for (let i = 0; i < 64; i++) {
      ctx.fillStyle = `rgba(${4 * i}, ${255 - 3 * i}, 77, ${i / 63})`
      ctx.fillRect(i, 0, 1, 64)
    }
  })
  const bytes = [veil, glass].map(texture => readPixels(texture.image).data.join())
  await closeKept()
  return { painted, bytes }
}

it('a second visit paints nothing, and has every half-transparent pixel as it was', async () => {
  const first = await visit('plan')
  expect(first.painted).toBe(2)
  expect(new Set(first.bytes).size).toBe(2)
  expect(await visit('plan')).toEqual({ ...first, painted: 0 })
})

it.each([
  ['another build of the game', () => (build.empreinte = 'b'), 'plan'],
  ['a changed map', () => {}, 'other plan'],
  ['a storage that refuses', () => vi.stubGlobal('indexedDB', undefined), 'plan'],
])('%s paints anew', async (_, change, plan) => {
  const first = await visit('plan')
  change()
  expect(await visit(plan)).toEqual(first)
})
