/*
 * Checks meshes from `surfaceNets`: a ball for closedness, position and winding, then one lone
 * sample for the rule at 0.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { surfaceNets } from './surface-nets'

test('a ball comes out closed, on its surface and facing outwards, in uneven cells too', () => {
  const ball = surfaceNets(
    (x, y, z) => Math.hypot(x, y, z) - 1,
    [-1.3, -1.3, -1.3],
    [1.3, 1.3, 1.3],
    [0.1, 0.25, 0.15],
  )
  const index = [...ball.index!.array]
  // Directed edges; a triangle's third corner steps back two, to its first.
  const edges = index.map((a, k) => [a, index[k % 3 === 2 ? k - 2 : k + 1]])
  const known = new Set(edges.map(String))
  expect(edges.length).toBeGreaterThan(1000)
  // Where the mesh is closed and evenly wound, the neighbouring triangle runs the same edge the
  // other way.
  expect(edges.filter(([a, b]) => !known.has(`${b},${a}`))).toEqual([])
  ball.computeVertexNormals()
  for (let k = 0; k < ball.attributes.position.count; k++) {
    const p = new Vector3().fromBufferAttribute(ball.attributes.position, k)
    expect(p.length()).toBeCloseTo(1, 1)
    expect(p.dot(new Vector3().fromBufferAttribute(ball.attributes.normal, k))).toBeGreaterThan(0.9)
  }
})

test('a sample of exactly 0 is outside', () => {
  const round = (centre: number) =>
    surfaceNets((x, y, z) => (x || y || z ? 1 : centre), [-1, -1, -1], [1, 1, 1], 1)
  expect(round(0).index!.count).toBe(0)
  // One inside sample crosses its six grid edges: 6 quads × 2 triangles × 3 indices = 36.
  expect(round(-1).index!.count).toBe(36)
})
