/*
 * Shoots holes through a single flat triangle and compares what is left with the prisms
 * themselves. Texture coordinates and bone weights run evenly over the sheet, so the right value
 * at any new vertex follows from its position alone. The last two tests cover triangles on other
 * bones and the reuse of a disposed cut's memory.
 */
import { BufferAttribute, BufferGeometry, Mesh, Raycaster, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { rngOf } from '../../shared/random'
import { cutByPrisms } from './cutting'
import { minCellEdge } from './pierce'
import { holePrism, prismContains } from './prism'

/** One triangle in z = 0 whose texture coordinates are its x and y; bone 1 takes over from bone 0 along x. */
function sheet(): BufferGeometry {
  const floats = (size: number, ...values: number[]) => new BufferAttribute(Float32Array.from(values), size)
  return new BufferGeometry()
    .setAttribute('position', floats(3, 0, 0, 0, 0.25, 0, 0, 0, 0.25, 0))
    .setAttribute('uv', floats(2, 0, 0, 0.25, 0, 0, 0.25))
    .setAttribute('skinIndex', new BufferAttribute(Uint16Array.of(0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0), 4))
    .setAttribute('skinWeight', floats(4, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0))
}

/**
 * The channel leans by 0.01 from end to end, so it meets the sheet at `x + 0.005`.
 */
const channel = (x: number, y: number, r: number, bone = 0) =>
  holePrism({ A: new Vector3(x, y, 0.05), B: new Vector3(x + 0.01, y, -0.05), r, b1: bone, b2: bone })

it.each([
  ['in its middle', [channel(0.07, 0.07, 0.03)], 0],
  ['over an edge', [channel(0.1, 0, 0.03)], 0],
  ['over a corner', [channel(0, 0, 0.05)], 0],
  ['over all of it', [channel(0.1, 0.1, 0.3)], 0],
  ['twice, apart', [channel(0.04, 0.04, 0.02), channel(0.14, 0.05, 0.02)], 0],
  // Where they overlap, the rim is torn: right to within a cell.
  ['three times in one place', [0.05, 0.08, 0.11].map(x => channel(x, x / 2, 0.025)), 1],
])('leaves of a triangle that is shot %s all that lies outside, once', (_, prisms, cells) => {
  const cut = cutByPrisms(sheet(), prisms)
  const mesh = new Mesh(cut)
  const random = rngOf('feuille')
  const slack = cells * minCellEdge(prisms[0]!)
  const gone = (x: number, y: number) => prisms.some(prism => prismContains(prism, x, y, 0))
  for (let i = 0; i < 1500; i++) {
    const [x, y] = [0.25 * random(), 0.25 * random()]
    // With no slack all four corners are the point itself and nothing is skipped; with one cell,
    // points that close to a rim are left out.
    const onRim = [-slack, slack].some(a => [-slack, slack].some(b => gone(x + a, y + b) !== gone(x, y)))
    if (onRim) continue
    // Counts layers: 0 is a hole, 2 would be pieces that overlap. The default material shows front
    // faces only, so a piece turned over would be missed as well.
    const layers = new Raycaster(new Vector3(x, y, 1), new Vector3(0, 0, -1)).intersectObject(mesh)
    expect(layers.length, `at ${x}, ${y}`).toBe(x + y > 0.25 || gone(x, y) ? 0 : 1)
  }

  const { position, uv, skinIndex, skinWeight } = cut.attributes
  for (let v = 0; v < position!.count; v++) {
    const x = position!.getX(v)
    expect([uv!.getX(v), uv!.getY(v)]).toEqual([x, position!.getY(v)])
    // Bone 0 adds nothing to the sum and bone 1 adds its weight, whichever slot holds it: at x =
    // 0.1 that makes 0.4.
    const share = (e: number) => skinIndex!.getComponent(v, e) * skinWeight!.getComponent(v, e)
    expect(share(0) + share(1)).toBeCloseTo(x / 0.25, 5)
  }
})

it('spares a triangle that hangs on other bones', () => {
  // The prism does pass through the sheet, but belongs to bone 5, while the triangle hangs on 0
  // and 1.
  const { position } = cutByPrisms(sheet(), [channel(0.07, 0.07, 0.03, 5)]).attributes
  expect(position!.array).toEqual(sheet().attributes.position!.array)
})

it('writes over the memory of a cut that was disposed of, and hands it out only once', () => {
  const cut = () => cutByPrisms(sheet(), [channel(0.07, 0.07, 0.03)])
  const memory = (geometry: BufferGeometry) => geometry.attributes.position!.array.buffer
  const first = cut()
  first.dispose()
  // Disposing twice must not offer the same memory twice: the two cuts below are both alive, and
  // would write over each other.
  first.dispose()
  expect([cut(), cut()].map(next => memory(next) === memory(first))).toEqual([true, false])
})
