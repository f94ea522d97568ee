/*
 * Checks a clothesline on ground that rises 0.1 m for each metre of z. `hang` builds it and
 * collects the anchors of its laundry from all the cloth groups, so positions and randomness can
 * be compared without drawing anything.
 */
import { expect, test } from 'vitest'
import '../dev/essai-village'
import { finished, meadow, type Sketch } from '../dev/essai-dehors'

function hang(item: Partial<Sketch>) {
  const world = finished(
    meadow(
      [20, 20],
      [{ type: 'prop', kind: 'corde à linge', x: 10, y: 10, ...item }],
      {},
      (_x, z) => 0.1 * z,
    ),
  )
  const groups = world._tissus!.groupes
  return { world, groups, anchors: groups.flatMap(({ list }) => list.map(({ T }) => T)) }
}

test('turned and stretched, its laundry follows the slope and sags by 28 cm', () => {
  const { anchors } = hang({ rot: 90, scale: 2 })
  expect(anchors.length).toBeGreaterThan(8)
  for (const { x, y, z } of anchors) {
    const u = (z - 4) / 12
    expect([Math.abs(x - 10), y]).toEqual(
      [0.22, 0.1 * z + 2.08 - 1.12 * u * (1 - u)].map(n => expect.closeTo(n, 4)),
    )
  }
})

test('each line has a wash of its own', () => {
  expect(hang({ id: 'a' }).anchors).toEqual(hang({ id: 'a' }).anchors)
  expect(hang({ id: 'a' }).anchors).not.toEqual(hang({ id: 'b' }).anchors)
})

test('who walks through it carries the laundry along', () => {
  const hemAfter = (walks: boolean) => {
    const {
      world,
      groups: [group],
    } = hang({})
    const { x, z } = group.list[0].T
    const body = { x, z, vx: 0, vz: 1.2 }
    world.pushers = walks ? [() => [body]] : []
    for (let t = 0; t < 1; t += 1 / 60) {
      body.z = z - 1 + 1.2 * t
      group.cpu(t, 1 / 60)
    }
    // The z of the fourth and last node of the first strip, its hem.
    return group.P[11]
  }
  expect(hemAfter(true) - hemAfter(false)).toBeGreaterThan(0.2)
})
