/*
 * Holds `toSoup` and `lightByFace` to three's own `toNonIndexed` and `computeVertexNormals`, on
 * shapes with and without an index, comparing exact values.
 */
import { BoxGeometry, type BufferGeometry, CylinderGeometry, TorusGeometry } from 'three'
import { expect, test } from 'vitest'
import { lightByFace, toSoup } from './soup'

const numbers = ({ attributes }: BufferGeometry) =>
  Object.entries(attributes).map(([name, { array, itemSize }]) => [name, itemSize, [...array]])

test('a soup is the one that three cooks, to the last bit', () => {
  for (const make of [
    () => new BoxGeometry(1, 2, 3),
    // A cone's tip has triangles without a surface.
    () => new CylinderGeometry(0, 0.7, 1.3, 7).rotateX(0.4),
    () => new TorusGeometry(1, 0.3, 5, 9).deleteAttribute('normal'),
    () => new TorusGeometry(1, 0.3, 5, 9).toNonIndexed(),
  ]) {
    // Two separate builds: `toSoup` hands an unindexed geometry back as it is, so with a shared
    // one the last case would compare an object with itself.
    const [ours, theirs] = [toSoup(make()), make()]
    const cooked = theirs.index ? theirs.toNonIndexed() : theirs
    expect(numbers(ours)).toEqual(numbers(cooked))
    expect(ours.groups).toEqual(cooked.groups)
    lightByFace(ours)
    cooked.computeVertexNormals()
    expect(numbers(ours)).toEqual(numbers(cooked))
  }
})
