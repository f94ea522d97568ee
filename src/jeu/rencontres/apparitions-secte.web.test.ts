/*
 * Plays groups of cultists through the encounter trial with a real `CultistSquad`: once from being
 * held to being recorded as dead, once through their collapse under the countdown. `village` sets
 * the scene; the tests then move time on with `vivre` and read the squad's list after each step.
 */
import { expect, test } from 'vitest'
import { navGridOf } from '../../creatures/nav'
import type { MapItem } from '../../world/types'
import { essaiRencontres } from '../dev/essai-rencontres'
import { CultistSquad } from './baptises'

/** Behind Dada, out of the camera's sight. */
const SECTE = { id: 's', type: 'monster', kind: 'secte (masqué)', count: 2, x: 20, y: 5 }
const CHARGES = { id: 'charges', type: 'trigger', x: 0, y: 0 } as MapItem

/** With a real squad, and every body built beforehand. */
async function village(items: Partial<MapItem>[]) {
  const essai = await essaiRencontres(items)
  const { jeu } = essai
  Object.assign(jeu.P.world, { chemins: navGridOf(jeu.W) })
  jeu.baptises = new CultistSquad(jeu)
  // The squad has to be in place by now, since it is what builds the bodies of a cultist group.
  await Promise.all(jeu.spawners.flatMap(s => jeu.preparer(s, true)))
  const etats = () => jeu.baptises.list.map(({ state, retenu }) => (retenu ? 'retenu' : state))
  return { ...essai, etats }
}

test.each([
  ['dort', 'calme'],
  ['embuscade', 'combat'],
])('cultists (%s) are held until Dada is near, and recorded once all are dead', async (behavior, ensuite) => {
  const { jeu, horde, etats, vivre, poser } = await village([{ ...SECTE, behavior }])
  vivre(1)
  expect([etats(), horde.list]).toEqual([['retenu', 'retenu'], []])
  poser(20, 12.5)
  vivre(0.1)
  expect(etats()).toEqual([ensuite, ensuite])
  const morts = jeu.baptises.list.map(({ h }) => {
    jeu.P.civ.arm(h)
    jeu.P.civ.die(h)
    vivre(0.1)
    return jeu.p.morts.essai
  })
  // The first death alone records nothing; the group's id appears with the last.
  expect(morts).toEqual([undefined, ['s']])
})

test('under the countdown the cultists collapse one after another, and no more come', async () => {
  const { jeu, notes, vivre } = await village([
    SECTE,
    { ...SECTE, id: 'renfort', si: 't' },
    { id: 't', type: 'trigger' },
  ])
  const debout = () => jeu.baptises.list.filter(({ h }) => h.state !== 'dead').length
  vivre(1)
  jeu.rebours.start(CHARGES)
  jeu.p.faits['essai:t'] = true
  // The steps add up to 1.9, 2.1, 4.9 and 8.2 seconds: one falls between the first two counts, the
  // other between the last two.
  const comptes = [1.9, 0.2, 2.8, 3.3].map(secondes => {
    vivre(secondes)
    return debout()
  })
  expect(comptes).toEqual([2, 1, 1, 0])
  expect(jeu.baptises.list).toHaveLength(2)
  expect(notes).toEqual(["Les Baptized s'effondrent : le Cœur les lâche"])
})
