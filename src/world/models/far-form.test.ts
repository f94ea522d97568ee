/*
 * Holds farForm to fewer corners, the same attributes and nearly the same bounds, on an indexed
 * sphere and an unindexed knot, and to null on a coarse box.
 */
import { BoxGeometry, SphereGeometry, TorusKnotGeometry } from 'three'
import { expect, test } from 'vitest'
import { farForm } from './far-form'

test('from afar, what is full of small triangles keeps its outline with few; what is plain stays as it is', () => {
  for (const near of [
    new SphereGeometry(0.5, 40, 40),
    new TorusKnotGeometry(0.5, 0.12, 200, 16).toNonIndexed(),
  ]) {
    const far = farForm(near, 0.1)!
    const count = (near.index ?? near.attributes.position).count
    expect(far.attributes.position.count).toBeLessThan(0.4 * count)
    expect(Object.keys(far.attributes).sort()).toEqual(Object.keys(near.attributes).sort())
    near.computeBoundingBox()
    far.computeBoundingBox()
    for (const end of ['min', 'max'] as const) {
      expect(far.boundingBox![end].distanceTo(near.boundingBox![end])).toBeLessThan(0.1)
    }
  }
  // Its corners lie 1/3 apart, so none merge in cells of 0.1: all 324 would be kept, over the
  // limit of 0.4 × 324.
  expect(farForm(new BoxGeometry(1, 1, 1, 3, 3, 3), 0.1)).toBeNull()
})
