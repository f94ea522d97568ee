/*
 * Runs the finishing passes over small meadow maps and measures what damage the palisades come out
 * with. Broken wood is looked up by mesh name, and an empty box stands for a map without any. One
 * test lays a fence across a fallen trunk and checks which sections are hidden; the other walks
 * through gaps that do or don't count as breaches.
 */
import { Box3 } from 'three'
import { expect, it } from 'vitest'
import type { MapWorld } from '../../world/types'
import { finished, meadow, type Sketch } from '../dev/essai-dehors'

const palisade = (from: number, to: number, description = ''): Sketch => ({
  type: 'fence',
  kind: 'palissade',
  height: 3,
  description,
  pts: [
    [from, 15],
    [to, 15],
  ],
})

/** Where the broken wood lies; empty without any. */
function damage(world: MapWorld): Box3 {
  const wood = world.group.getObjectByName('final:wood:palissade')
  return wood ? new Box3().setFromObject(wood) : new Box3()
}

it('rebuilds only the sections that a trunk fell across', () => {
  const tree: Sketch = { type: 'tree', kind: 'épinette', etat: 'tombé', x: 20, y: 10, rot: 0 }
  const [near, far] = finished(meadow([40, 30], [tree])).futs![0].pts.slice(1, 3)
  // The fence runs along the trunk's step turned a quarter, so it crosses squarely at `near`: a
  // step of (1, 0) gives (0, -1).
  const [x, z, dx, dz] = [near.x, near.z, far.z - near.z, near.x - far.x]
  const across: Sketch = {
    ...palisade(0, 0),
    pts: [
      [x - 3 * dx, z - 3 * dz],
      [x + 3 * dx, z + 3 * dz],
    ],
  }
  const world = finished(meadow([40, 30], [tree, across]))
  const hidden = world.sections!.filter(({ rec }) => rec.off)
  expect(hidden.length).toBeOneOf([1, 2])
  for (const { p, q } of hidden)
    expect(Math.hypot((p.x + q.x) / 2 - x, (p.z + q.z) / 2 - z)).toBeLessThan(1.7)
  expect(damage(world).min.y).toSatisfy(y => y > -0.2 && y < 0.05)
})

// The slit is 21.4 - 19 = 2.4 m wide, just under the least width of 2.5.
it.each([
  ['a gap called a breach', [palisade(2, 17, 'La BRÈCHE'), palisade(23, 38)], true],
  ['a plain gap', [palisade(2, 17), palisade(23, 38)], false],
  ['a slit', [palisade(2, 19, 'brèche'), palisade(21.4, 38)], false],
  [
    'an entrance',
    [palisade(2, 17, 'brèche'), palisade(23, 38), { type: 'door', kind: 'grille', x: 20, y: 15 }],
    false,
  ],
])('knows whether to dress %s', (_, items, dressed) => {
  const world = finished(meadow([40, 30], items))
  expect(!damage(world).isEmpty()).toBe(dressed)
  if (!dressed) return
  const blocked = (x: number, z: number) => world.obstacles.resolve({ x, z }, 0.3).x !== x
  expect([blocked(22, 15.5), blocked(19.5, 15)]).toEqual([true, false])
})
