/*
 * Decodes the stored sculptures with the real decoders and measures the vertices that come out. A
 * hand-made triangle pins down the format: units, colour, index width and box projection. The
 * remaining tests hold the data to numbers that the scenery round it depends on, such as bounds
 * and contact points, working from positions and not from a box cached on the geometry.
 */
import { Box3, type BufferGeometry, Vector3 } from 'three'
import { describe, expect, test } from 'vitest'
import { decodeAccessoryMesh } from './accessoires'
import { decodeBricMesh } from './bric'
import { embeddedGeometry, projectBoxUv, shapeGeometry } from './format'
import { stagSkullGeometry } from './massacre'
import { decodeRitualMesh, mountRitualMesh } from './rituel'
import { decodeStatueMesh } from './statues'
import { decodeTrophyMesh } from './trophees'

const text = (values: { buffer: ArrayBuffer }) => Buffer.from(values.buffer).toString('base64')
const pointsOf = ({ attributes: { position } }: BufferGeometry) =>
  Array.from({ length: position.count }, (_, k) => new Vector3().fromBufferAttribute(position, k))
const boxOf = (g: BufferGeometry) => new Box3().setFromPoints(pointsOf(g))

/** Positive when the faces look outwards. */
function volumeOf(g: BufferGeometry): number {
  const p = pointsOf(g.toNonIndexed())
  // Every third point opens a triangle, which spans a tetrahedron with the origin, of signed
  // volume a · (b × c) / 6. Over a closed surface the parts outside it cancel out.
  return p.reduce((sum, a, k) => (k % 3 ? sum : sum + a.dot(p[k + 1].clone().cross(p[k + 2])) / 6), 0)
}

describe('the stored format', () => {
  const triangle = {
    v: text(Int16Array.of(-32768, 0, 0, 0, 1000, 0, 0, 0, 1000)),
    i: text(Uint16Array.of(0, 1, 2)),
    c: text(Uint8Array.of(255, 255, 255, 255, 255, 255, 128, 0, 255)),
    ao: text(Uint8Array.of(0, 255, 128)),
  }

  test('millimetres become metres, and occlusion darkens to 30 %', () => {
    const { position, color } = embeddedGeometry(triangle).attributes
    expect(position.getX(0)).toBeCloseTo(-32.768)
    // The third vertex has full blue, so 0.717 is the bare factor for an occlusion byte of 128. A
    // straight line from 0.3 to 1 would give 0.651: the darkening follows a curve.
    expect([...color.array].map(c => +c.toFixed(3))).toEqual([0.3, 0.3, 0.3, 1, 1, 1, 0.157, 0, 0.717])
  })

  test('big meshes have 32-bit indices', () => {
    // Read as 16-bit numbers, these bytes would come out as 2, 0, 1, 0, 0, 0.
    const g = shapeGeometry({ ...triangle, i: text(Uint32Array.of(2, 1, 0)) }, true)
    expect([...g.index!.array]).toEqual([2, 1, 0])
  })

  test('a face that leans equally to x and y is projected along x', () => {
    // The edges (-1, 1, 0) and (-1, 1, 0.5) give the normal (0.5, 0.5, 0), a tie. Along x, uv is
    // (z, y) times 2, so the last point (0, 1, 0.5) lands on (1, 2).
    const v = text(Int16Array.of(1000, 0, 0, 0, 1000, 0, 0, 1000, 500))
    const { uv } = projectBoxUv(shapeGeometry({ ...triangle, v }).toNonIndexed(), 2).attributes
    expect([...uv.array]).toEqual([0, 0, 0, 2, 1, 2])
  })

  test('every caller has its own copy', () => {
    decodeRitualMesh('cerf').translate(5, 0, 0)
    // 0.352 × 0.7 = 0.2464; had the move above reached a shared geometry, this would be metres
    // off.
    expect(boxOf(decodeRitualMesh('cerf', 0.7)).max.x).toBeCloseTo(0.2464, 4)
    decodeStatueMesh('statue').geometry.translate(0, 1, 0)
    expect(boxOf(decodeStatueMesh('statue').geometry).min.y).toBeCloseTo(0, 2)
  })

  // Plain objects inherit `constructor`, so a bare lookup by key would find something there.
  test.each(['licorne', 'constructor'])('"%s" is no mesh', key => {
    expect(() => decodeBricMesh(key)).toThrow(key)
    expect(decodeAccessoryMesh(key)).toBeNull()
  })

  test('a tint changes only its own copy', () => {
    const tinted = decodeAccessoryMesh('statue', () => [0.5, 1, 0])!.attributes.color
    const plain = decodeAccessoryMesh('statue')!.attributes.color
    expect([0, 1, 2].map(j => tinted.array[j] / plain.array[j])).toEqual([0.5, 1, 0])
  })
})

describe('the meshes fit what is built round them', () => {
  // Key, decoder, triangle count, then the box in metres: lowest x, y, z, highest x, y, z.
  test.each([
    ['cerf', decodeRitualMesh, 1600, [-0.352, 0, -0.296, 0.352, 0.861, 0.01]],
    ['elan', decodeRitualMesh, 3000, [-0.625, 0, -0.407, 0.625, 1.244, 0.318]],
    ['crane', decodeBricMesh, 2000, [-0.073, 0, -0.087, 0.073, 0.187, 0.087]],
    ['crane_ouvert', decodeBricMesh, 2200, [-0.073, 0, -0.092, 0.073, 0.186, 0.092]],
    ['ramure', decodeBricMesh, 1600, [-0.4, 0, -0.25, 0.4, 0.85, 0.02]],
    ['carcasse_tinet', decodeBricMesh, 4000, [-0.309, -1.351, -0.327, 0.309, 0, 0.327]],
  ])('%s', (key, decode, triangles, bounds) => {
    const g = decode(key)
    const { min, max } = boxOf(g)
    for (const [k, v] of [...min, ...max].entries()) expect(v).toBeCloseTo(bounds[k], 3)
    expect(g.index!.count / 3).toBe(triangles)
    expect(volumeOf(g)).toBeGreaterThan(0)
  })

  test('mounted skulls stand on the ground and lean on their own backs', () => {
    for (const { g, back, at } of [
      mountRitualMesh('cerf', 0.7, 0.2, 0.3),
      mountRitualMesh('elan', 1, 0.3, 0.7),
    ]) {
      expect(boxOf(g).min.y).toBeCloseTo(0)
      expect(back).toBeGreaterThan(0)
      expect(at).toBeGreaterThan(0.05)
    }
    // Once the skull is set on y = 0, no vertex lies under a `top` of -1, so the starting values
    // come back.
    expect(mountRitualMesh('cerf', 1, 0, -1)).toMatchObject({ back: -Infinity, at: 0 })
  })

  test("the scarecrow's hat hides the cut of both beams", () => {
    const cut = pointsOf(decodeBricMesh('ramure')).filter(p => Math.abs(p.y - 0.28) < 0.025)
    // Without vertices on both sides, the loop below could pass on nothing.
    expect(cut.some(p => p.x > 0.04) && cut.some(p => p.x < -0.04)).toBe(true)
    for (const p of cut) expect(Math.abs(p.x)).toBeLessThan(0.15)
  })

  test("the gambrel's ends meet the tripod's ropes", () => {
    const points = pointsOf(decodeBricMesh('carcasse_tinet'))
    for (const s of [1, -1]) {
      const end = new Vector3(-0.83, 0, 0.56).multiplyScalar(0.36 * s)
      expect(Math.min(...points.map(p => p.distanceTo(end)))).toBeLessThan(0.02)
    }
  })

  test("the mourner stands on the fountain's plinth, the bear between its stones", () => {
    const mourner = decodeAccessoryMesh('statue')!
    expect(boxOf(mourner).min.y).toBeCloseTo(1.98, 2)
    for (const p of pointsOf(mourner)) if (p.y < 2.1) expect(Math.hypot(p.x, p.z)).toBeLessThan(0.42)
    const { v } = decodeTrophyMesh('ours_debout')
    // These are raw millimetres. Each view runs on to the array's end, but its first three numbers
    // are the vertex.
    const soles = Array.from({ length: v.length / 3 }, (_, k) => v.subarray(3 * k)).filter(p => p[1] < 130)
    expect(Math.max(...soles.map(p => Math.hypot(p[0], p[2] + 40)))).toBeLessThan(240)
  })

  test("the fireplace's skull stays under the cap and off the wall", () => {
    const { min, max } = boxOf(stagSkullGeometry())
    expect(min.y).toBe(0)
    expect(max.y).toBeLessThan(0.9)
    expect(max.z).toBeLessThanOrEqual(0)
  })
})
