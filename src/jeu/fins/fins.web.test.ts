import { afterEach, expect, test, vi } from 'vitest'
import { essaiRencontres } from '../dev/essai-rencontres'
import type { Jeu } from '../types'
import { finale, reprendre } from './fins'

afterEach(() => document.body.replaceChildren())

async function route() {
  const { jeu } = await essaiRencontres([
    { type: 'trigger', kind: 'fin du jeu', x: 20, y: 30 },
    { type: 'building', kind: 'manoir', x: 20, y: 8, w: 12, d: 8 },
  ])
  Object.assign(jeu.P, { setMode: () => {} })
  Object.assign(jeu.P.moves, { cancel: () => {} })
  return jeu
}

/** Turns every page as soon as it can be turned. */
async function regarder(jeu: Jeu, fin: Promise<void>): Promise<void> {
  let finie = false
  const suite = fin.finally(() => (finie = true))
  while (!finie) {
    jeu.cine?.frame(0.5)
    jeu.cine?.next?.()
    await new Promise(image => setTimeout(image))
  }
  await suite
}

test.each([
  [['Deputy Jo Pierce', 'Kevin Dawson'], 'A', ['fin-jo', 'fin-kevin', 'fin-medic', 'fin-reyes']],
  [['Kevin Dawson'], 'B', ['fin-kevin', 'fin-medic', 'fin-reyes']],
])('%j: ending %s shows them, and leads to the last menu', async (sauves, id, gens) => {
  const jeu = await route()
  await regarder(jeu, finale(jeu, sauves))
  expect([jeu.p.fin?.id, jeu.ui.open?.kind]).toEqual([id, 'menu'])
  expect(jeu.P.state.people?.list.map(({ o }) => o.id).sort()).toEqual(gens)
})

test('alone, the ending goes on at the crater', async () => {
  const jeu = await route()
  const aller = vi.spyOn(jeu, 'aller').mockReturnValue(true)
  await regarder(jeu, finale(jeu, []))
  expect(aller).toHaveBeenCalledWith('ext-v3ts4y--camp-overrun', null)
  expect([jeu.p.finale?.etape, jeu.ui.open]).toEqual(['cratere', null])
  await regarder(jeu, reprendre(jeu))
  expect([jeu.p.finale, jeu.p.fin?.id, jeu.ui.open?.kind]).toEqual([undefined, 'C', 'menu'])
})
