import { beforeEach, expect, test } from 'vitest'
import type { MapItem } from '../world/types'
import { brancher } from './boucle'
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

test('a roll goes on while a text is read: no barrier lets him through, and what he passes is said afterwards', () => {
  const { jeu, poser, dits } = sessionDEssai([
    { type: 'trigger', kind: 'message', texte: 'Ici', y: 12, d: 1 },
    { type: 'trigger', kind: 'barrage', requis: 'Pass', texte: 'Non', y: 16, d: 1.6 },
  ])
  const { root } = jeu.P.dada
  Object.assign(jeu.P, { talkFrame: () => poser(10, root.position.z + 0.2) })
  jeu.P.vp.onFrame = () => {}
  brancher(jeu)
  poser(10, 10)
  const images = (n: number) => {
    for (let i = 0; i < n; i++) jeu.P.vp.onFrame!(0.05, 0)
  }
  jeu.ui.open = { kind: 'texte' } as typeof jeu.ui.open
  images(60)
  expect(root.position.z).toBeGreaterThan(14)
  expect(root.position.z).toBeLessThan(15.2)
  expect(dits).toEqual([])
  jeu.ui.open = null
  images(1)
  expect(dits).toEqual(['Ici'])
})
