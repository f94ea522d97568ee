/*
 * Lets one torn stub lash for two seconds, less than its shortest life, on bodies at two heights,
 * and checks how high and how low its tube reaches.
 */
import { Group, Object3D, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { LigamentStubs } from './stubs'

it.each([
  ['stands', 0.05],
  ['has slid down the stairs', -2],
])('stay on the skin of a victim who %s, and above the ground', (_how, height) => {
  const body = new Group()
  const anchor = new Object3D()
  anchor.userData.n = new Vector3(0, 1, 0)
  body.add(anchor)
  const stubs = new LigamentStubs(new Group())
  stubs.add(anchor, new Vector3(1, 0, 0), 0.04)
  body.position.y = height
  for (let t = 0; t < 2; t += 0.1) stubs.update(0.1, t, 0)
  const heights = stubs.list[0].tube.x.map(({ y }) => y)
  expect(Math.max(...heights)).toBeLessThan(height + 0.2)
  // With the anchor at −2 the floor of 0 no longer counts.
  expect(Math.min(...heights)).toBeGreaterThanOrEqual(Math.min(0, height))
})
