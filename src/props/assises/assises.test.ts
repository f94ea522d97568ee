/*
 * Checks the shared seating helpers first, then whole pieces of furniture taken from the model
 * table. The helper tests feed in small shapes whose results can be worked out by hand. The
 * furniture tests look up a merged mesh by its material's name and count its corners, or measure
 * bounding boxes, so they depend on those names and on how finely a key or a plate is meshed.
 * Refining a mesh can therefore break a count without changing the number of objects.
 */
import {
  Box3,
  BoxGeometry,
  type BufferGeometry,
  type Group,
  type Material,
  type Mesh,
  Vector2,
  Vector3,
} from 'three'
import { describe, expect, test } from 'vitest'
import { furnitureBuilder } from '../meubles/kit'
import { SEATING_MODELS } from '.'
import { clipPolylineToBand, convexHull2d, offsetPolyline } from './contours'
import { addWineGlass } from './couvert'
import { filletBoxGeometry, smoothCreases, splitFaces } from './formes'
import { addSeatingPart } from './kit'
import { addClosedBook } from './livres'
import { tintedFoodMaterial } from './matieres'

const build = (kind: string, variant?: number) => SEATING_MODELS[`furniture/${kind}`]({ variant }) as Group
/**
 * Reads the raw positions, so the transforms of any mesh or group that holds the geometry are not
 * counted.
 */
const boundsOf = (geo: BufferGeometry) => new Box3().setFromArray(geo.attributes.position.array)
/**
 * The cast hides a missing mesh: if no object has that name, reading `geometry` throws, and the
 * test fails there rather than on a count.
 */
const cornersOf = (group: Group, material: string) =>
  (group.getObjectByName(`final:meuble:assises:${material}`) as Mesh<BufferGeometry, Material>).geometry
    .attributes.position.count
/**
 * These matchers work inside `toEqual`; three digits allow a difference of less than 0.0005.
 */
const near = (values: number[], digits = 3) => values.map(value => expect.closeTo(value, digits))

describe('the kit', () => {
  test('two tints multiply, and the caller keeps its own', () => {
    const [plain, tinted] = [furnitureBuilder(1), furnitureBuilder(1)]
    // Frozen, so in module code any attempt to write a merged tint back into the options throws.
    const opts = Object.freeze({ tint: [0.5, 1, 1] as const })
    const { attributes: a } = addSeatingPart(plain, new BoxGeometry(), tintedFoodMaterial('', '#ffffff'))
    const { attributes: b } = addSeatingPart(
      tinted,
      new BoxGeometry(),
      tintedFoodMaterial('', '#ff00ff'),
      opts,
    )
    // Both builders have the same seed, so dividing by the plain piece cancels the shading they
    // share. What is left is 0.5 × 1, 1 × 0 and 1 × 1.
    expect([0, 1, 2].map(k => b.color.array[k] / a.color.array[k])).toEqual(near([0.5, 0, 1]))
  })

  test('a fillet keeps the size, and only blunt creases are smoothed', () => {
    expect(boundsOf(filletBoxGeometry(1, 0.01, 2, 0.5)).max.toArray()).toEqual(near([0.5, 0.005, 1]))
    // The edges of a cube turn by about 1.571 radians. A limit of 1.5 leaves them hard, with
    // normals along an axis; 1.6 blends them, so no component comes near 1.
    const steepest = (angle: number) =>
      Math.max(...smoothCreases(new BoxGeometry().toNonIndexed(), angle).attributes.normal.array)
    expect(steepest(1.5)).toBe(1)
    expect(steepest(1.6)).toBeLessThan(0.9)
    // A cube has 12 triangles, or 36 corners: two triangles on top give 6, and the other five
    // faces 30.
    expect(
      splitFaces(new BoxGeometry(), normal => normal.y > 0.5).map(geo => geo.attributes.uv.count),
    ).toEqual([6, 30])
  })

  test('outlines: hull, mitre, band', () => {
    // biome-ignore format: points
    expect(convexHull2d([[1, 1], [2, 0], [1, 0], [0, 0], [1, 3]])).toEqual([[0, 0], [2, 0], [1, 3]])
    const corner = [new Vector2(0, 0), new Vector2(1, 0), new Vector2(1, 4)]
    // The offset goes to the left of travel. The first stretch moves to y = 0.1 and the second to
    // x = 0.9, so the mitred corner is where they cross.
    expect(offsetPolyline(corner, 0.1)[1].toArray()).toEqual(near([0.9, 0.1]))
    expect(clipPolylineToBand(corner, 1, 2).map(p => p.y)).toEqual([1, 2])
  })

  test('a book answers its height; a tipped glass holds no wine', () => {
    // The book stands at height 1, yet the answer is 0.0532: it is the book's own height, not the
    // level of its top.
    expect(addClosedBook(furnitureBuilder(1), 0, 1, 0, { t: 0.05 })).toBeCloseTo(0.0532, 4)
    const b = furnitureBuilder(1)
    addWineGlass(b, 0, 0, 0, 1, -0.5)
    addWineGlass(b, 0, 0, 0, 1)
    // The tipped glass gives one part even though it was asked to be full; the upright one gives
    // two.
    expect(b.parts).toHaveLength(3)
    expect(boundsOf(b.parts[2].geo).max.toArray()).toEqual(near([0.033, 0.116, 0.033]))
  })
})

describe('the pieces', () => {
  test('the piano has 52 white keys and 36 black, and its lid stands open', () => {
    const piano = build('piano')
    // A key is a plain box of 12 triangles with unshared corners, hence 36.
    expect(['ivoire', 'ébène'].map(key => cornersOf(piano, key) / 36)).toEqual([52, 36])
    expect(new Box3().setFromObject(piano).max.y).toBeCloseTo(1.84, 1)
  })

  test('the banquet is laid for eight', () => {
    const plate = 8 * 11 * 6
    expect(cornersOf(build('table'), 'porcelaine') / plate).toBe(8)
  })

  // Numbers outside the usual range are covered too: −1 gives the same table as 4, and 6 gives the
  // banquet.
  test.each([
    [1, 'table de lecture', 1.099],
    [4, 'guéridon', 0.941],
    [-1, 'guéridon', 0.941],
    [6, 'table de banquet', 1.3],
  ])('table %s is the %s, lit at %s', (variant, name, y) => {
    const table = build('table', variant)
    expect([table.name, table.userData.info.light.y]).toEqual([name, expect.closeTo(y)])
  })

  test('the overturned table stands in its footprint, and the fallen chair lies on the floor', () => {
    const table = new Box3().setFromObject(build('table', 3).children[0])
    expect(table.max.y).toBeCloseTo(1, 1)
    expect(Math.abs(table.max.z)).toBeLessThan(0.15)
    const chair = new Box3().setFromObject(build('chaise', 1))
    expect(chair.min.y).toBeCloseTo(0, 5)
    // The width is left free; depth and height are checked to one digit, within 0.05.
    expect(chair.getSize(new Vector3()).toArray()).toEqual([expect.any(Number), ...near([0.52, 1.27], 1)])
  })
})
