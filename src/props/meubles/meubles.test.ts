/*
 * Checks that the furniture kit and the interior models built on it give sound and repeatable
 * geometry. The first group drives the kit by itself: its seeded draws, the placing of boxes and
 * cylinders, and the choice of a variant. The second builds models by way of `INTERIOR_MODELS` and
 * compares them byte for byte, which asks of the builders that their random draws depend on the
 * variant alone.
 */
import { Box3, type BufferGeometry, type Group, type Material, type Mesh, Vector3 } from 'three'
import { describe, expect, test } from 'vitest'
import type { ModelInfo } from '../../world/types'
import { SEATING_MODELS } from '../assises'
import { KITCHEN_MODELS } from '../cuisine'
import { WALL_ART_MODELS } from '../murs'
import { TEXTILE_MODELS } from '../textiles'
import { INTERIOR_MODELS } from '.'
import { addCandelabrum, finishFurniture, furnitureBuilder, FURNITURE_MATERIALS as M, variantOf } from './kit'

/**
 * Keys stand in the order seats, textiles, wall art, kitchen, because the listing test compares
 * arrays; a new model must be entered at its place in that order.
 */
const VARIANTS = {
  table: 6,
  chaise: 3,
  piano: 1,
  coffre: 1,
  "banc d'église": 1,
  bureau: 1,
  console: 1,
  canapé: 2,
  fauteuil: 2,
  lit: 3,
  commode: 1,
  portant: 1,
  coussin: 1,
  chevalet: 8,
  tableau: 18,
  graffiti: 6,
  symbole: 2,
  masques: 1,
  patères: 1,
  poêle: 1,
  évier: 1,
  armoire: 2,
  plante: 3,
  casseroles: 2,
  bocaux: 2,
  billot: 1,
  crochets: 2,
  vaisselle: 2,
  'plan de travail': 4,
}

const build = (kind: string, variant?: number) => INTERIOR_MODELS[`furniture/${kind}`]({ variant }) as Group
const meshesOf = (group: Group) => group.children as Mesh<BufferGeometry, Material>[]
/**
 * The comparison is exact, so meshes and their attributes must come in the same order too. Indices
 * and materials do not enter into it.
 */
const bytesOf = (group: Group) =>
  Buffer.concat(
    meshesOf(group).flatMap(({ geometry }) =>
      Object.values(geometry.attributes).map(({ array }) => new Uint8Array(array.buffer)),
    ),
  )

describe('the kit', () => {
  test.each([1, 0, 2 ** 32, 1.9])('seed %s draws as 1 does', seed => {
    const { R } = furnitureBuilder(seed)
    expect([R(), R(), R()]).toEqual([0.70369, 0.34689, 0.35461])
  })

  test('a box turns about x, then z, then y; a cylinder stands unless it is tilted', () => {
    const b = furnitureBuilder(1)
    const quarter = Math.PI / 2
    // Sizes 1, 2, 3 become 1, 3, 2 about x, then 3, 1, 2 about z, then 2, 1, 3 about y. The order
    // x, y, z would give 3, 2, 1.
    b.box(1, 2, 3, 0, 0, 0, M.oak(), { rx: quarter, ry: quarter, rz: quarter })
    b.cyl(1, 1, 4, 4, 0, 1, 0, M.oak(), { ry: 1, rx: 0 })
    b.cyl(1, 1, 4, 4, 0, 1, 0, M.oak(), { rz: quarter })
    const boxes = b.parts.map(({ geo }) => new Box3().setFromArray(geo.attributes.position.array))
    expect(boxes[0].getSize(new Vector3()).round().toArray()).toEqual([2, 1, 3])
    // The box rests on y = 0 and turns about its middle, at 1. A cylinder 4 high placed at y = 1
    // has its middle at 3 when it stands, but at 1 when tilted, since the given point is then its
    // centre.
    expect(boxes.map(box => Math.round(box.getCenter(new Vector3()).y))).toEqual([1, 3, 1])
  })

  test('glass is white, not unpainted; a lit candelabrum takes five draws and keeps them in its flames', () => {
    const b = furnitureBuilder(1)
    b.box(1, 1, 1, 0, 0, 0, M.glass())
    addCandelabrum(b, 0, 0, 0, 1, false)
    addCandelabrum(b, 0, 0, 0)
    const meshes = meshesOf(finishFurniture(b, 'essai', {}))
    expect(new Set(meshes[0].geometry.attributes.color.array)).toEqual(new Set([1]))
    expect(meshes.at(-1)!.geometry.attributes.color.getX(0)).toBeCloseTo(0.70369, 5)
    const { R } = furnitureBuilder(1)
    // The next draw must be the sixth of a fresh generator, so the box and the unlit candelabrum
    // may not draw at all.
    expect(b.R()).toBe(Array.from({ length: 6 }, R)[5])
  })

  test.each([
    [18, 0],
    [-1, 17],
    [2.6, 2],
    [Number.NaN, 0],
    [undefined, 0],
  ])('variant %s of 18 is %s', (variant, wanted) => {
    expect(variantOf(variant, 18)).toBe(wanted)
  })
})

describe('seats, soft furniture, wall art and the kitchen', () => {
  test('are all listed here', () => {
    expect(
      Object.keys({ ...SEATING_MODELS, ...TEXTILE_MODELS, ...WALL_ART_MODELS, ...KITCHEN_MODELS }),
    ).toEqual(Object.keys(VARIANTS).map(kind => `furniture/${kind}`))
  })

  test.each(Object.entries(VARIANTS))(
    '%s: every variant is sound, and the same once round the table',
    (kind, count) => {
      for (let variant = 0; variant < count; variant++) {
        const group = build(kind, variant)
        const meshes = meshesOf(group)
        const info: ModelInfo = group.userData.info
        expect(info.box ?? info.r ?? info.wall ?? info.flat).toBeTruthy()
        // Parts that share a material have to be merged into one mesh.
        expect(new Set(meshes.map(({ material }) => material.name)).size).toBe(meshes.length)
        for (const { geometry, material, name } of meshes) {
          expect(
            Object.values(geometry.attributes).every(({ array }) => array.every(Number.isFinite)),
            name,
          ).toBe(true)
          if (material.vertexColors) expect(geometry.hasAttribute('color'), name).toBe(true)
        }
        expect(bytesOf(build(kind, variant + count)).equals(bytesOf(group))).toBe(true)
      }
    },
    60_000,
  )

  // 11 modulo 8 is 3, the fourth counting from 0.
  test('an easel without a variant is the fourth', () => {
    expect(bytesOf(build('chevalet')).equals(bytesOf(build('chevalet', 11)))).toBe(true)
  })

  // Both are centred at 1.78, and number 4 reaches 0.04 further on each side.
  test.each([
    [0, 1.028, 2.532, 0.572],
    [4, 0.988, 2.572, 0.612],
  ])('painting %s hangs from %s to %s', (n, bottom, top, half) => {
    expect(build('tableau', n).userData.info.hang).toEqual({
      bottom: expect.closeTo(bottom),
      top: expect.closeTo(top),
      half: expect.closeTo(half),
    })
  })
})
