/*
 * Checks the finished outdoor models without a renderer, by building them from the merged
 * registries and reading their geometry and the info kept in userData. One test goes over every
 * key for repeatable results, and the others measure particular shapes. Many look up meshes by
 * name or rely on vertex order, so renaming a part or changing how it is assembled can fail a test
 * even when the model looks the same.
 */
import { Box3, type Mesh, type Object3D } from 'three'
import { describe, expect, it } from 'vitest'
import type { ModelInfo } from '../world/types'
import { ACCESSORY_MODELS } from './accessoires'
import { FENCE_MODELS } from './clotures'
import { OUTDOOR_MODELS } from './dehors'
import { finished, meadow } from './dev/essai-dehors'

const MODELS = { ...OUTDOOR_MODELS, ...FENCE_MODELS, ...ACCESSORY_MODELS }
/**
 * How many variants to build for a key. Models that are not listed are only tested with variant 0.
 */
const VARIANTS = new Map([
  ['prop/puits', 2],
  ['prop/charrette', 2],
  ['prop/tombe', 4],
])

const build = (key: string, variant = 0, lod = false) => MODELS[key]({ variant, lod }) as Object3D
const meshes = (model: Object3D) => model.getObjectsByProperty('isMesh', true) as Mesh[]
const infoOf = (model: Object3D): ModelInfo => model.userData.info
const vertices = (model: Object3D) =>
  meshes(model).reduce((sum, mesh) => sum + mesh.geometry.attributes.position.count, 0)

/** NaN as soon as one number is. */
function checksum(model: Object3D): number {
  const arrays = meshes(model).flatMap(mesh =>
    Object.values(mesh.geometry.attributes).map(({ array }) => array as Float32Array),
  )
  // The weight, from 1 to 7 by position, makes the sum notice swapped values: 2, 3 gives 8 but 3,
  // 2 gives 7. A single NaN carries through to the end.
  return arrays.reduce((sum, array) => array.reduce((part, value, i) => part + value * (1 + (i % 7)), sum), 0)
}

it.each(Object.keys(MODELS))('%s builds, the same twice', key => {
  for (let variant = 0; variant < (VARIANTS.get(key) ?? 1); variant++) {
    const sum = checksum(build(key, variant))
    expect(sum).not.toBeNaN()
    // Compared exactly, which works because the same numbers are added in the same order. An
    // unseeded random draw in a builder would show up here.
    expect(checksum(build(key, variant))).toBe(sum)
  }
})

describe('trees', () => {
  it.each(['épinette', 'chêne', 'mort'])('a far %s is much cheaper', species => {
    expect(vertices(build(`tree/${species}`, 0, true))).toBeLessThan(0.5 * vertices(build(`tree/${species}`)))
  })

  it.each([
    ['cassé', 0.5],
    ['tombé', 0.5],
    ['arraché', 0.6],
    ['en miettes', 1.1],
  ])('%s lies along +z from its break', (state, z0) => {
    const { fut, motte } = infoOf(build(`tree/épinette:${state}`))
    const along = fut!.map(section => section[2])
    expect(along[0]).toBe(z0)
    // The sections have to run from the break towards the tip. toSorted works on a copy, so the
    // original order is what gets compared.
    expect(along).toEqual(along.toSorted((a, b) => a - b))
    expect(along.at(-1)).toBeGreaterThan(7)
    expect(motte).toEqual(state === 'arraché' ? [-0.72, 0.15, 0.72, 0.15, 0.24] : undefined)
  })

  it('a stump is cut on top', () => {
    const { normal } = (build('tree/souche').getObjectByName('final:wood:souche') as Mesh).geometry.attributes
    // Reads vertex 0 alone, so the cut face has to come first in the merged geometry.
    expect(normal.getY(0)).toBeGreaterThan(0.9)
  })
})

describe('meteorite', () => {
  it('has thirteen holes, each closed by a funnel, and to the camera by a lid', () => {
    const rock = build('prop/météorite')
    const { notches } = infoOf(rock)
    expect(notches).toHaveLength(13)
    for (const { r } of notches!) expect(r).toSatisfy(value => value >= 0.096 && value <= 0.156)

    const [body, funnels, lids] = meshes(rock).map(mesh => mesh.geometry.attributes.position)
    const uses = new Map<string, number>()
    // Counts the edges used by one triangle only. The map is kept between calls: the body goes
    // first and leaves its open edges, then the lids are added and must close all of them.
    const openWith = (sheet: typeof body) => {
      const name = (i: number) =>
        [sheet.getX(i), sheet.getY(i), sheet.getZ(i)].map(c => Math.round(c * 1e3)).join()
      for (let i = 0; i < sheet.count; i++) {
        // The corners come in threes, and the second index is the next corner of the same
        // triangle: from 5 it goes back to 3. Sorting makes the edge the same in both directions,
        // and rounding to a millimetre joins corners that nearly coincide.
        const edge = [name(i), name(i - (i % 3) + ((i + 1) % 3))].sort().join('|')
        uses.set(edge, (uses.get(edge) ?? 0) + 1)
      }
      return [...uses.values()].filter(count => count === 1).length
    }
    const open = openWith(body)
    expect(open).toBeGreaterThanOrEqual(13 * 3)
    // Fifteen vertices, or five triangles, for each open edge of the body.
    expect(funnels.count).toBe(open * 15)
    expect(openWith(lids)).toBe(0)
  })

  it('sinks its debris by four centimetres', () => {
    expect(new Box3().setFromObject(build('prop/météorite:débris')).min.y).toBeCloseTo(-0.04)
  })
})

describe('fences and accessories', () => {
  it('keeps a hedge within its section', () => {
    const { min, max } = new Box3().setFromObject(build('fence/haie'))
    expect([min.x, max.x]).toEqual([expect.closeTo(-0.75), expect.closeTo(0.75)])
  })

  it("paints the palisade's star outside the bark", () => {
    const palisade = build('fence/palissade')
    const star = new Box3().setFromObject(palisade.getObjectByName('final:palissade:peinture')!)
    const { position } = (palisade.getObjectByName('final:bark:palissade') as Mesh).geometry.attributes
    let bark = 0
    for (let i = 0; i < position.count; i++) {
      // Only looks at bark behind the star, since a post bulging elsewhere says nothing about this
      // gap.
      if (Math.abs(position.getX(i) + 0.375) < 0.1 && Math.abs(position.getY(i) - 1.55) < 0.7)
        bark = Math.max(bark, position.getZ(i))
    }
    expect(star.min.z - bark).toSatisfy(gap => gap > -0.004 && gap < 0.02)
  })

  it('lays the overturned cart inside its obstacle', () => {
    const cart = build('prop/charrette', 1)
    const { min, max } = new Box3().setFromObject(cart.getObjectByName('final:acc:fer-rouillé')!)
    expect(infoOf(cart)).toEqual({ box: [2.2, 3.2] })
    // Half of the box's 2.2 width, on whichever side the iron reaches further.
    expect(Math.max(-min.x, max.x)).toBeLessThan(1.1)
  })

  // Variants 7 and 2 are past the two that exist and give the plain model. They do not wrap
  // around: 7 would otherwise be the dry fountain, like 1.
  it.each([
    ['prop/puits', 1, 'fontaine à sec'],
    ['prop/puits', 7, 'puits'],
    ['prop/charrette', 2, 'charrette'],
  ])('%s %i is "%s"', (key, variant, name) => {
    expect(build(key, variant).name).toBe(name)
  })

  it('gives every grave its rim, and counts graves in fours', () => {
    for (const variant of [0, 1, 2, 3])
      expect(infoOf(build('prop/tombe', variant))).toEqual({ r: 0.45, rim: true })
    // Graves do wrap around, so 6 is the same as 2.
    expect(checksum(build('prop/tombe', 6))).toBe(checksum(build('prop/tombe', 2)))
  })
})

it('leaves out a fallen trunk without an outline', () => {
  const { jumps = [] } = finished(meadow([20, 20], [{ id: 'z', type: 'zone', kind: 'tronc', pts: [] }]))
  expect(jumps).toEqual([])
})
