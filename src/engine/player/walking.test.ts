import { Vector3 } from 'three'
import { expect, it, vi } from 'vitest'
import type { Engine } from '../types'
import { Walking } from './walking'

/** Dada on bare ground; `more` stands over what the engine has around him. */
function walker(more: Record<string, unknown>, state: Record<string, unknown> = {}) {
  const dada = { root: { position: new Vector3(0.3, 0, 0) } }
  const engine = {
    state: { dada, vel: new Vector3(), keys: new Set(), manche: null, camYaw: 0, weapon: 'pistol', ...state },
    life: { dead: false, slow: 1, infest: { held: false } },
    moves: { drive: () => false },
    civ: { standing: () => [] },
    horde: { list: [] },
    weapons: { pistol: {} },
    ...more,
  }
  return { walking: new Walking(engine as unknown as Engine), position: dada.root.position }
}

it.each([
  ['on his floor', 0, true],
  ['on the floor above', 3, false],
  ['on the floor below', -3, false],
])('a monster %s is in his way: %s m up, %s', (_where, height, blocks) => {
  const feet = new Vector3(0, height, 0)
  const monster = { c: { root: { position: feet } } }
  const { walking, position } = walker({
    horde: {
      list: [monster],
      standing: () => true,
      at: (_m: unknown, out: Vector3) => out.copy(feet).setY(0),
      onOneLevel: (a: Vector3, b: Vector3) => Math.abs(a.y - b.y) < 1.5,
    },
  })
  walking.move(1 / 60)
  expect(position.x > 0.3).toBe(blocks)
})

it.each([
  ['a usual frame', 1 / 60, 1],
  ['a long one', 0.1, 4],
])('looks for walls and fences all along his way: %s', (_name, step, looks) => {
  const vel = new Vector3(0, 0, 3.8)
  const seen: number[] = []
  const at = (point: Vector3) => void seen.push(point.z)
  const fences = vi.fn()
  const { walking, position } = walker(
    { moves: { drive: () => true }, world: { collide: at, vault: fences } },
    { vel },
  )
  walking.move(step)
  expect([seen.length, fences.mock.calls.length]).toEqual([looks, looks])
  seen.forEach((z, i) => void expect(z - (seen[i - 1] ?? 0)).toBeLessThan(0.12))
  expect(position.z).toBeCloseTo(3.8 * step, 9)
})
