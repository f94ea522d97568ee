/*
 * Builds kitchen pieces in memory and measures their geometry and materials, without drawing
 * anything. The first group calls the shape helpers and the hook builder directly, to check which
 * way faces point, how normals are shared and where a hook ends. The second goes through
 * KITCHEN_MODELS, finds meshes by the material part of their name, and probes them with rays and
 * bounding boxes. Several expected heights and depths are literals, so moving a piece's parts can
 * mean changing a number here too.
 */
import { Box3, type BufferGeometry, type Group, type Mesh, Raycaster, Triangle, Vector3 } from 'three'
import { describe, expect, test } from 'vitest'
import { furnitureBuilder, FURNITURE_MATERIALS as M } from '../meubles/kit'
import { KITCHEN_MODELS } from '.'
import { lobedDisc, loftedTube, radialSurface, softEdgeBox } from './formes'
import { addRailHook, bakeKitchenShade } from './kit'

const build = (kind: string, variant?: number) => KITCHEN_MODELS[`furniture/${kind}`]({ variant }) as Group
/**
 * The cast hides that getObjectByName answers undefined for an unknown name, so a renamed material
 * shows up as a failure in the code that uses the mesh.
 */
const meshOf = (group: Group, name: string) => group.getObjectByName(`final:meuble:cuisine:${name}`) as Mesh
/**
 * Hits come sorted by distance, so this is the nearest one, or undefined on a miss. The direction
 * must have length 1, since nothing normalizes it here.
 */
const firstHit = (group: Group, from: number[], towards: number[]) =>
  new Raycaster(new Vector3(...from), new Vector3(...towards)).intersectObject(group)[0]

function facesOf(geo: BufferGeometry): Triangle[] {
  // Without an index, every three consecutive vertices make one face, which the arithmetic below
  // counts on.
  const { position } = (geo.index ? geo.toNonIndexed() : geo).attributes
  return Array.from({ length: position.count / 3 }, (_, i) =>
    new Triangle().setFromAttributeAndIndices(position, 3 * i, 3 * i + 1, 3 * i + 2),
  )
}

describe('the kit', () => {
  test.each([
    ['a tube', loftedTube([new Vector3(0, -1, 0), new Vector3(0, 1, 0)], 0.2), 0],
    ['a slab thinner than its radius', softEdgeBox(0.01, 0.5, 0.5, 0.02), 0],
    ['a puddle', lobedDisc(1, 7), -1],
    ['a heap', radialSurface(1, 3, 8, (_x, _z, out) => 1 - out, 7), -1],
  ])('every face of %s looks outward', (_, geo, inside) => {
    // The reference point is (0, inside, 0): -1 puts it under the flat pieces, so outward means
    // upward for them. isFrontFacing wants a direction of view, hence the negation. A face with no
    // area fails as well, its dot product being 0.
    for (const face of facesOf(geo))
      expect(
        face.isFrontFacing(
          face.a
            .clone()
            .setY(face.a.y - inside)
            .negate(),
        ),
      ).toBe(true)
  })

  test('round things stay round, unless they are asked flat', () => {
    const normalsOfFirstFace = (flat: boolean) => {
      const { normal } = bakeKitchenShade(
        radialSurface(1, 2, 6, (_x, _z, out) => -out, 1),
        { flat },
      ).attributes
      // Counts the distinct x components among the first face's three normals: three when each
      // corner has its own, one when the face is flat.
      return new Set([0, 1, 2].map(i => normal.getX(i))).size
    }
    expect([normalsOfFirstFace(false), normalsOfFirstFace(true)]).toEqual([3, 1])
  })

  test('a hook says where its wire is lowest', () => {
    const b = furnitureBuilder(1)
    const { low, w } = addRailHook(b, 0, 2, 0, 0.016, M.iron(), { w: 0.005, drop: 0.11, b: 0.03 })
    expect(low.toArray()).toEqual([0, expect.closeTo(1.86), expect.closeTo(0.009, 5)])
    // The answered point is on the wire's centre line, so the metal itself ends w lower, at 1.855.
    // The bend has to be in the builder's first part.
    expect(new Box3().setFromArray(b.parts[0].geo.attributes.position.array).min.y).toBeCloseTo(low.y - w, 2)
  })
})

describe('the pieces', () => {
  test('what is set on the block lies on its end grain', () => {
    const block = build('billot')
    expect(firstHit(block, [-0.38, 2, -0.28], [0, -1, 0]).point.y).toBeCloseTo(block.userData.info.top, 4)
  })

  test("the range's boiling plates are seen from above", () => {
    // The expected height is the cooktop's 0.835 plus the lid's 0.013. The ray comes down about
    // 0.022 from the plate's middle, on the flat of the lid and clear of its slots.
    expect(firstHit(build('poêle'), [0.16, 1.2, -0.13], [0, -1, 0]).point.y).toBeCloseTo(0.848, 4)
  })

  test("the dresser's cups hang in their hooks, not under them", () => {
    const cups = meshOf(build('armoire'), 'porcelaine')
    const handle = new Raycaster(new Vector3(-0.48, 1.49, -0.043), new Vector3(0, -1, 0)).intersectObject(
      cups,
    )[0]
    expect(handle.point.y).toBeGreaterThan(1.5 - 0.042)
  })

  test('pans swing until their weight is under the rail', () => {
    const { min, max } = new Box3().setFromObject(meshOf(build('casseroles'), 'cuivre-martelé'))
    expect(Math.abs((min.z + max.z) / 2 + 0.19)).toBeLessThan(0.015)
    expect(max.y).toBeLessThan(1.6)
  })

  test('no piece takes its look from one that was built before it', () => {
    // All three are built before the first check, so a material altered by a later build would be
    // caught too.
    const [range, sink, pans] = [build('poêle'), build('évier'), build('casseroles')]
    expect(meshOf(range, 'graisse').material).toMatchObject({ transparent: false })
    expect(meshOf(sink, 'graisse-flottante').material).toMatchObject({ transparent: true })
    expect(meshOf(range, 'cuivre').material).toMatchObject({ map: null })
    expect(meshOf(pans, 'cuivre-martelé').material).toMatchObject({ map: expect.anything() })
  })

  test('the full shelf holds an eye and fingers', () => {
    const shelf = build('bocaux')
    // Turns a height into a shelf number, with shelves 0.4 apart from 0.1 up: a lowest point
    // between 0.5 and 0.9 gives 1, one between 1.3 and 1.7 gives 3.
    const heights = ['iris', 'chair-pâle'].map(name => new Box3().setFromObject(meshOf(shelf, name)).min.y)
    expect(heights.map(y => Math.floor((y - 0.1) / 0.4))).toEqual([1, 3])
  })
})
