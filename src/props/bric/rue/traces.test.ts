/*
 * Builds each kind of track on a sloping meadow and checks where its vertices end up. `marques`
 * sorts them by mesh name into prints and casings, so the test can compare which kinds exist
 * before it checks every point against the slope and the path.
 */
import type { Mesh } from 'three'
import { expect, test } from 'vitest'
import '../../dev/essai-village'
import { finished, meadow } from '../../dev/essai-dehors'

/** On a slope that rises towards the south. */
function marques(variant: number) {
  const traces = { type: 'prop', kind: 'traces', x: 10, y: 16, rot: 0, variant }
  const { group } = finished(meadow([20, 20], [traces], {}, (_x, z) => 0.1 * z))
  const points: Record<string, number[][]> = {}
  group.traverse(objet => {
    const { geometry, name } = objet as Mesh
    if (!/traces|douilles/.test(name)) return
    const { array } = geometry.getAttribute('position')
    points[name.includes('douilles') ? 'douilles' : 'traces'] = Array.from(
      { length: array.length / 3 },
      (_, i) => [...array.slice(3 * i, 3 * i + 3)],
    )
  })
  return points
}

test.each([
  [0, ['traces']],
  [1, ['traces']],
  [2, ['traces', 'douilles']],
  [3, ['douilles']],
  [4, ['traces']],
])('tracks %i run north from their place, on the slope', (variant, sortes) => {
  const points = marques(variant)
  expect(Object.keys(points).sort()).toEqual([...sortes].sort())
  for (const [x, y, z] of Object.values(points).flat()) {
    // Subtracting the slope leaves the height above ground, so a mark laid flat instead of
    // following it would fail.
    expect(y - 0.1 * z).toBeGreaterThan(0)
    expect(y - 0.1 * z).toBeLessThan(0.12)
    expect(Math.abs(x - 10)).toBeLessThan(2.2)
    expect(z).toBeGreaterThan(9)
    // The limit lies south of 16 because the pool is centred on the starting point.
    expect(z).toBeLessThan(17.5)
  }
})
