import { BoxGeometry, Vector3 } from 'three'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { clothHeightAt, clothSheetMesh } from './drap'
import { pillowShape, tuftedPanel } from './formes'
import { boxCollider, capsuleCollider, distanceGradient, signedDistance } from './obstacles'
import { bakeTextileShade } from './ombrage'
import { type ClothParams, simulateCloth } from './solveur'

const solver = vi.hoisted(() => ({ runs: 0 }))
vi.mock('./solveur', async original => {
  const real = await original<typeof import('./solveur')>()
  const simulateCloth = (params: ClothParams) => {
    solver.runs++
    return real.simulateCloth(params)
  }
  return { ...real, simulateCloth }
})

const TABLE = boxCollider(0, 0.25, 0, 0.2, 0.25, 0.2)
const NAPKIN: ClothParams = { nx: 14, nz: 12, s: 0.06, at: [0, 0.7, 0], cols: [TABLE] }

describe('shapes', () => {
  test.each([
    [3, 3, 5],
    [8, 3, 15],
    [3, 5, 10],
  ])('a panel of %s × %s cells has %s buttons, each down in a dimple', (cols, rows, count) => {
    const { buttons } = tuftedPanel(0.2 * cols, 0.1 * rows, cols, rows)
    expect(buttons.length).toBe(count)
    for (const { attributes } of buttons) expect(attributes.position.getZ(0)).toBeLessThan(-0.02)
  })

  test('smoothing keeps the edges sharper than the crease, and leaves its input alone', () => {
    const box = new BoxGeometry()
    const slants = (crease: number) =>
      bakeTextileShade(box, { normals: 'smooth', crease }).attributes.normal.array.some(n => n % 1 !== 0)
    expect([slants(1), slants(2), box.hasAttribute('color')]).toEqual([false, true, false])
  })

  test('the halves of a pillow face away from each other', () => {
    const { top, bottom } = pillowShape(0.6, 0.4, 0.15)
    expect([top, bottom].map(({ attributes }) => Math.round(attributes.normal.getY(110)))).toEqual([1, -1])
  })
})

describe('cloth', () => {
  test.each([
    [boxCollider(0, 0, 0, 1, 0.5, 2, 0.1), [0.2, -0.3, 0], -0.2, [0, -1, 0]],
    [boxCollider(0, 0, 0, 1, 1, 1, 0.1), [1.2, 1.3, 0], 0.4, [0.6, 0.8, 0]],
    [boxCollider(0, 0, 0, 1, 0.5, 2, 0.1, 0, Math.PI / 2), [3, 0, 0], 1, [1, 0, 0]],
    [capsuleCollider([0, 0, 0], [0, 1, 0], 0.1), [0, 1.3, 0.4], 0.4, [0, 0.6, 0.8]],
  ])('distance and way out %#', (collider, [x, y, z], distance, way) => {
    expect(signedDistance(collider, x, y, z)).toBeCloseTo(distance)
    expect([...distanceGradient]).toEqual(way.map(k => expect.closeTo(k)))
  })

  test('lies on a table, hangs down its sides, and its surface goes through its particles', () => {
    const cloth = simulateCloth(NAPKIN)
    expect(clothHeightAt(cloth, 0, 0)).toBeCloseTo(0.512, 2)
    expect(clothHeightAt(cloth, 2, 0)).toBeNull()
    expect(cloth[1]).toBeLessThan(0.35)

    const { position, uv } = clothSheetMesh(cloth, 14, 12, {
      top: 0.5,
      seed: 1,
      dust: 0.5,
      fold: 6,
    }).attributes
    const particle = new Vector3().fromArray(cloth, 3 * (4 * 14 + 9))
    const vertex = Array.from({ length: uv.count }).findIndex(
      (_, i) => Math.hypot(uv.getX(i) - 9 / 13, uv.getY(i) - 4 / 11) < 1e-6,
    )
    expect(new Vector3().fromBufferAttribute(position, vertex)).toEqual(particle)
    for (let k = 0; k < cloth.length; k += 3) {
      expect(signedDistance(TABLE, cloth[k], cloth[k + 1], cloth[k + 2])).toBeGreaterThan(0.005)
    }
  })
})

describe('stored cloths', () => {
  const KEY = 'vantorel.textiles.tissu:nappe'
  const stored = new Map<string, string>()

  /** Answers how often the solver ran during this page load. */
  async function page(body: () => Promise<unknown>): Promise<number> {
    vi.resetModules()
    vi.stubGlobal('localStorage', { getItem: stored.get.bind(stored), setItem: stored.set.bind(stored) })
    solver.runs = 0
    await body()
    return solver.runs
  }
  const napkin = (params = NAPKIN) =>
    page(async () => (await import('./reserve')).cachedCloth('nappe', params))

  afterEach(() => {
    stored.clear()
    vi.unstubAllGlobals()
  })

  test('the six of the furniture hold 72,552 bytes, and a second page load runs no solver', async () => {
    const furnish = async () => {
      const { TEXTILE_MODELS } = await import('.')
      for (const build of Object.values(TEXTILE_MODELS)) for (const variant of [0, 1, 2]) build({ variant })
    }
    expect(await page(furnish)).toBe(6)
    expect([...stored.values()].reduce((sum, text) => sum + atob(JSON.parse(text).d).length, 0)).toBe(72552)
    expect(await page(furnish)).toBe(0)
  })

  test.each([
    ['no JSON', () => '{'],
    ['no base64', (sig: number) => JSON.stringify({ sig, d: '§' })],
    ['too short', (sig: number, d: string) => JSON.stringify({ sig, d: d.slice(16) })],
    ['a NaN', (sig: number, d: string) => JSON.stringify({ sig, d: `////////${d.slice(8)}` })],
  ])('a record with %s is dropped anew and replaced', async (_, damage) => {
    await napkin()
    const sound = stored.get(KEY)!
    stored.set(KEY, damage(JSON.parse(sound).sig, JSON.parse(sound).d))
    expect([await napkin(), stored.get(KEY)]).toEqual([1, sound])
  })

  test('other colliders make another cloth', async () => {
    expect([await napkin(), await napkin(), await napkin({ ...NAPKIN, cols: [] })]).toEqual([1, 0, 1])
  })
})
