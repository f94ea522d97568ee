import { beforeEach, expect, test } from 'vitest'
import type { MapItem } from '../world/types'
import { sessionDEssai } from './dev/faux-moteur'
import type { LockRecord } from './types'

beforeEach(() => localStorage.clear())

test('while he aims, no refusal lies over the gun; what he can do, and what he must run from, is said', () => {
  const cle: Partial<MapItem> = { type: 'item', kind: 'clé', name: 'Key', y: 11 }
  const { jeu, poser } = sessionDEssai([
    { ...cle, requis: 'Pince' },
    { ...cle, x: 15 },
  ])
  const dit = (x: number, mode: string) => {
    poser(x, 10)
    Object.assign(jeu.P.state, { mode })
    jeu.update(0.1)
    return !jeu.ui.promptEl.hidden
  }
  expect([dit(10, 'ready'), dit(10, 'aim'), dit(15, 'aim'), dit(10, 'ready')]).toEqual([
    true,
    false,
    true,
    true,
  ])
  jeu.charged = { x: 10, z: 10 } as LockRecord
  expect(dit(10, 'aim')).toBe(true)
})
