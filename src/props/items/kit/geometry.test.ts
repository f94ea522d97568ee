/*
 * Checks the shape builders by measuring what they return, then follows parts through texturing
 * and assembly. Solids are compared by signed volume, which catches holes and inverted faces at
 * once; other cases compare bounds or single corners. The last group maps faces to regions of a
 * tiny atlas and measures an assembled model in its final position.
 */
import { Box3, BufferGeometry, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { TAU } from '../../../shared/maths'
import type { Facing, RegionMap, Triple } from '../types'
import {
  assembleItem,
  deformParts,
  itemPart,
  mapRegions,
  partMatrix,
  regionFor,
  transformParts,
} from './assembly'
import { ItemAtlas } from './atlas'
import {
  boxBetween,
  extrudeOutline,
  facetedRelief,
  facetedReliefAt,
  jitterVertices,
  latheAlong,
  latheGeometry,
  orientAlong,
  sheetGeometry,
  straight,
  torusPart,
} from './geometry'
import { keyBladeOutline } from './keykit'
import { ellipsePoints, rectPoints } from './outlines'
import { bandAlongCurve, tubeAlongCurve } from './sweeps'

/**
 * Each run of three entries is one triangle, with no shared corners, which `volume` and the corner
 * counts below rely on.
 */
function corners(geometry: BufferGeometry): Vector3[] {
  const { position } = itemPart(geometry, 'a').geo.attributes
  return Array.from({ length: position.count }, (_, i) => new Vector3().fromBufferAttribute(position, i))
}

/** Negative when the faces look inward; measured from afar, so that a missing face shows too. */
function volume(geometry: BufferGeometry): number {
  // `translate` moves the geometry itself, so each case must build a fresh one. Moving a closed
  // solid leaves its volume alone, but a gap would now change the sum.
  const p = corners(geometry.translate(3, 5, 7))
  let sum = 0
  // Adds the signed tetrahedron between the origin and each triangle. `cross` overwrites its
  // vector, which does no harm as each corner is read once.
  for (let i = 0; i < p.length; i += 3) sum += p[i].dot(p[i + 1].cross(p[i + 2])) / 6
  return sum
}

const SQUARE = rectPoints(-1, -1, 1, 1)
const CIRCLE = ellipsePoints(0, 0, 10, 24).map(([x, y]): Triple => [x, y, 0])

describe('solids are closed and face outward', () => {
  // The volumes are worked by hand. Four sides at radius 1 make a square of area 2, so length 3
  // gives 6; the plate is (4 − 0.25) × 1; the sheet keeps 8 of its 9 cells at thickness 0.5, which
  // is 4. The rings multiply their section by a length of TAU × 10.
  it.each<[string, () => BufferGeometry, number]>([
    ['a lathe', () => latheGeometry(straight(0, 3, 1), { n: 4 }), 6],
    ['a lathe listed backward faces inward', () => latheGeometry(straight(3, 0, 1), { n: 4 }), -6],
    ['an oval along z', () => latheAlong(straight(0, 3, 1, 2), { n: 4, axe: 'z' }), 12],
    ['a plate with a hole', () => extrudeOutline(SQUARE, 1, 2, 0, [rectPoints(0, 0, 0.5, 0.5)]), 3.75],
    ['a relief', () => facetedRelief(SQUARE, 4, () => 1), 8],
    [
      'a sheet with a hole',
      () => sheetGeometry(0, 3, 0, 3, 3, 3, null, { ep: 0.5, garde: (x, y) => x !== 1.5 || y !== 1.5 }),
      4,
    ],
    [
      'a band',
      () =>
        bandAlongCurve(
          [
            [0, 0, 0],
            [2, 0, 0],
            [4, 0, 0],
          ],
          2,
          0.5,
          [0, 1, 0],
        ),
      4,
    ],
    ['a closed tube', () => tubeAlongCurve(CIRCLE, 1, { ferme: true, k: 96 }), 2 * TAU * 10],
    ['a flat one', () => tubeAlongCurve(CIRCLE, [1, 0.5], { ferme: true, k: 96, plan: [0, 0, 1] }), TAU * 10],
    ['a jittered ring', () => jitterVertices(torusPart(10, 1, 96, 4), 0.001), 2 * TAU * 10],
  ])('%s', (_, make, expected) => {
    // Dividing makes the tolerance relative, about half a percent, which leaves room for 96
    // straight pieces in place of a circle. A wrong sign gives −1 and fails.
    expect(volume(make()) / expected).toBeCloseTo(1, 2)
  })
})

it('spans exactly z0 to z1, however large the bevel', () => {
  // A bevel of 5 is far more than a plate 0.2 thick and 2 wide can hold.
  const { min, max } = new Box3().setFromPoints(corners(extrudeOutline(SQUARE, 0.2, 0.4, 5)))
  expect([...min, ...max]).toEqual([-1, -1, 0.2, 1, 1, 0.4].map(x => expect.closeTo(x)))
})

it('roofs an outline alike in both windings, each lift staying with its point', () => {
  // `toReversed` copies the list but keeps the same point objects, so comparing by identity finds
  // the lifted corner at either index.
  const [a, b] = [SQUARE, SQUARE.toReversed()].map(outline =>
    facetedReliefAt(outline, 0, 2, k => (outline[k] === SQUARE[0] ? 1 : 0)),
  )
  expect(corners(a)).toHaveLength(3 * (4 + 2 * 2))
  expect(corners(b)).toEqual(corners(a))
})

it('jitters the two sides of a seam together', () => {
  // The jitter is 2000 times the rounding step used below, so seam corners moved apart would count
  // as extra places beyond the 180 of the grid.
  const places = corners(jitterVertices(torusPart(0.036, 0.0028, 30, 6), 0.0002, 5))
  expect(
    new Set(
      places.map(p =>
        p
          .toArray()
          .map(x => Math.round(x * 1e7))
          .join(),
      ),
    ).size,
  ).toBe(30 * 6)
})

it('lays a part towards −x by a half turn about y', () => {
  const [p] = corners(
    orientAlong(new BufferGeometry().setFromPoints([new Vector3(1, 2, 3)]), [0, 0, 0], [-1, 0, 0]),
  )
  // A half turn about z would give (−1, −2, 3) instead, turning the part's top over.
  expect(p.distanceTo(new Vector3(-1, 2, -3))).toBeLessThan(1e-6)
})

it('cuts a blade flat at the bottom of each cut', () => {
  // The cut drops from the top edge at y = 2 to y = 1 and stays flat from x = 7.44 to 4.56.
  const outline = keyBladeOutline(0, 10, 4, [1], { prof: 1 })
  const expected = [
    [0, -2],
    [8.8, -2],
    [10, -0.4],
    [8.32, 2],
    [10.8, 2],
    [7.44, 1],
    [4.56, 1],
    [0, 2],
  ]
  expect(outline.flat()).toEqual(expected.flat().map(x => expect.closeTo(x)))
})

describe('texturing and assembly', () => {
  const atlas = () => new ItemAtlas(8, { a: [0, 0, 4, 4], b: [4, 4, 4, 4] })

  // `top` also serves `bot`, but not the reverse, and `end` serves both ends until one is named
  // itself. Anything else falls back to `side`.
  it.each<[RegionMap, Facing, string]>([
    [{ side: 's', top: 't' }, 'bot', 't'],
    [{ side: 's', bot: 'b' }, 'top', 's'],
    [{ side: 's', end: 'e' }, 'back', 'e'],
    [{ side: 's', end: 'e', front: 'f' }, 'front', 'f'],
    [{ side: 's', R: 'r' }, 'L', 's'],
  ])('%j gives %s the region %s', (reg, facing, region) => {
    expect(regionFor(reg, facing)).toBe(region)
  })

  it.each<[Facing, boolean, Triple]>([
    ['R', false, [0, 1, 1]],
    ['L', false, [1, 1, 0]],
    ['front', false, [1, 1, 0]],
    ['bot', true, [0, 0, 1]],
    ['top', true, [1, 1, 1]],
    ['back', true, [0, 1, 1]],
  ])("puts the top left of a cube's %s picture (walls: %s) at %j", (facing, murs, corner) => {
    // The computed key comes after `top` and `bot` so that it can replace them; only the face
    // under test then lies in region b.
    const cube = itemPart(boxBetween(0, 1, 0, 1, 0, 1), {
      side: 'a',
      top: 'a',
      bot: 'a',
      [facing]: 'b',
      murs,
    })
    mapRegions(cube, atlas())
    const { position, uv } = cube.geo.attributes
    // Region b starts at pixel (4, 4), whose centre is 4.5 / 8 across and, as v runs upward, 1 −
    // 4.5 / 8 = 3.5 / 8 high. Both fractions are exact in binary, so strict equality works.
    const i = Array.from({ length: uv.count }).findIndex(
      (_, k) => uv.getX(k) === 4.5 / 8 && uv.getY(k) === 3.5 / 8,
    )
    expect(new Vector3().fromBufferAttribute(position, i).toArray()).toEqual(corner)
  })

  it('names the region that is missing', () => {
    expect(() => mapRegions(itemPart(boxBetween(0, 1, 0, 1, 0, 1), 'zut'), atlas())).toThrow(
      'atlas : région zut inconnue',
    )
  })

  it('deforms, moves in order, lays the whole on the ground, and knows the way back up', () => {
    const cube = () => [itemPart(boxBetween(0, 1, 0, 1, 0, 1), 'a')]
    // Moved first, then turned, the cube lies at x −1 to 0 and y 1 to 2; the other order would
    // leave it at y 0 to 1.
    const bar = transformParts(transformParts(cube(), partMatrix(0, 1, 0)), partMatrix(Math.PI / 2, 0, 0))
    deformParts(bar, p => p.setX(2 * p.x))
    const model = assembleItem('Barre', [
      [bar, atlas()],
      [cube(), atlas()],
    ])
    const { min, max } = new Box3().setFromObject(model)
    // Doubling x stretches the bar to −2 to 0, so with the second cube the whole is 3 × 2 × 1.
    // Laid down and centred, the 3 runs along z and the height of 1 starts at 0.
    expect([...min, ...max]).toEqual([-1, 0, -1.5, 1, 1, 1.5].map(x => expect.closeTo(x)))
    expect(model.children.map(mesh => mesh.name)).toEqual(['Barre', 'Barre 1'])
    expect(model.userData.triangles).toBe(24)
    // `vue` turns the laid model's upward direction back to +z.
    expect(new Vector3(0, 1, 0).applyQuaternion(model.userData.vue!).z).toBeCloseTo(1)
  })
})
