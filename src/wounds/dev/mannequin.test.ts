/*
 * Checks the development figure at rest: that its surface is closed with the volume of an adult,
 * that a ray through the chest agrees with the torso's own formulas, and that each part's bone
 * carries vertices. Each test makes its own figure, so a changed material stays inside its test.
 */
import { DoubleSide, Raycaster, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { atlasLayout } from '../../characters/atlas'
import { makeMannequin } from './mannequin'

it('is closed, faces outward and holds what a person holds', () => {
  const { geometry } = makeMannequin().mesh
  const { position } = geometry.attributes
  const corner = (i: number) => new Vector3().fromBufferAttribute(position!, i)
  // Corners are compared by place, to a millionth of a metre, because vertices are doubled at
  // texture seams and between the faces of the hat.
  const key = (p: Vector3) =>
    p
      .toArray()
      .map(x => Math.round(x * 1e6))
      .join()
  const index = geometry.index!.array
  const edges = new Map<string, number>()
  let volume = 0
  for (let i = 0; i < index.length; i += 3) {
    const [a, b, c] = [0, 1, 2].map(k => corner(index[i + k]!)) as [Vector3, Vector3, Vector3]
    // Signed volume of the tetrahedron between the origin and the triangle; the sum comes out
    // positive when the triangles face outward.
    volume += a.dot(b.clone().cross(c)) / 6
    for (const [p, q] of [
      [a, b],
      [b, c],
      [c, a],
    ] as const) {
      const [k, l] = [key(p), key(q)]
      // An edge counts +1 in one direction and −1 in the other, so neighbours with the same
      // winding cancel to 0, while a hole or a flipped triangle leaves a remainder.
      const [cle, sens] = k < l ? [`${k} ${l}`, 1] : [`${l} ${k}`, -1]
      edges.set(cle, (edges.get(cle) ?? 0) + sens)
    }
  }
  expect([...edges.values()].filter(n => n !== 0)).toEqual([])
  // Litres of an adult.
  expect(volume * 1000).toBeGreaterThan(55)
  expect(volume * 1000).toBeLessThan(85)
})

it('answers a ray through the chest with one way in and one way out, in the torso region', () => {
  const { mesh, parts, stats } = makeMannequin({ hat: false })
  // On a one-sided material the raycaster skips faces seen from behind, and the way out is such a
  // face.
  mesh.material.side = DoubleSide
  const ray = new Raycaster(new Vector3(0.03, 1.3, 2), new Vector3(0, 0, -1))
  const hits = ray.intersectObject(mesh, false)
  expect(hits.map(h => Math.sign(h.face!.normal.z))).toEqual([1, -1])
  const { x, y, w, h, pad } = atlasLayout(stats.texture).regions.torso
  for (const { uv } of hits) {
    expect(uv!.x * stats.texture).toBeGreaterThanOrEqual(x)
    // Triangles across the back may run into the strip to the right of the region, hence `pad`.
    expect(uv!.x * stats.texture).toBeLessThanOrEqual(x + w + pad)
    expect(uv!.y * stats.texture).toBeGreaterThanOrEqual(y)
    expect(uv!.y * stats.texture).toBeLessThanOrEqual(y + h)
  }
  const { t, th, r } = parts.torso.project(hits[0]!.point)
  // The tolerance of 5 mm covers flat triangles and the soft merging of parts.
  expect(Math.abs(r - parts.torso.skinR(t, th))).toBeLessThan(0.005)
  expect(parts.torso.point(t, th).distanceTo(hits[0]!.point)).toBeLessThan(0.005)
})

it('has the parts of a body under the bones that carry them', () => {
  const { skeleton, parts, mesh } = makeMannequin()
  expect([skeleton.bones.length, Object.keys(parts).length]).toEqual([24, 15])
  const { skinIndex, skinWeight } = mesh.geometry.attributes
  const carried = new Set<string>()
  for (let i = 0; i < skinIndex!.count; i++) {
    const weights = [0, 1, 2, 3].map(k => skinWeight!.getComponent(i, k))
    expect(weights.reduce((a, b) => a + b)).toBeCloseTo(1)
    carried.add(skeleton.bones[skinIndex!.getComponent(i, 0)]!.name)
  }
  for (const part of Object.values(parts)) expect(carried).toContain(part.bone)
})
