import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import type { Engine } from '../types'
import { Walking } from './walking'

it.each([
  ['on his floor', 0, true],
  ['on the floor above', 3, false],
  ['on the floor below', -3, false],
])('a monster %s is in his way: %s m up, %s', (_where, height, blocks) => {
  const feet = new Vector3(0, height, 0)
  const monster = { c: { root: { position: feet } } }
  const dada = { root: { position: new Vector3(0.3, 0, 0) } }
  const engine = {
    state: { dada, vel: new Vector3(), keys: new Set(), manche: null, camYaw: 0 },
    life: { dead: false, slow: 1, infest: { held: false } },
    moves: { drive: () => false },
    civ: { standing: () => [] },
    horde: {
      list: [monster],
      standing: () => true,
      at: (_m: unknown, out: Vector3) => out.copy(feet).setY(0),
      onOneLevel: (a: Vector3, b: Vector3) => Math.abs(a.y - b.y) < 1.5,
    },
    weapons: { pistol: {} },
  }
  Object.assign(engine.state, { weapon: 'pistol' })
  new Walking(engine as unknown as Engine).move(1 / 60)
  expect(dada.root.position.x > 0.6).toBe(blocks)
})
