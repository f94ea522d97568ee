import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { essaiItem } from '../../creatures/dev/essai-gens'
import { whole } from '../../creatures/dev/essai-horde'
import { essaiGens } from '../dev/essai-gens'
import { allyFire } from './gens-tir'

test('a companion who stands with Dada draws, turns his back to him and shoots what comes from behind', async () => {
  const jo = essaiItem('jo', 50, 52, { combat: 'oui', tenue: 'garde armé', arme: 'pistolet' })
  const { jeu, gens, dada, vivre, monster } = await essaiGens([jo])
  const [p] = gens.list
  p.routine = { kind: 'follow', rank: 0 }
  const enMain = () => p.c.bones['hand.R'].children.at(-1)!.visible
  vivre(1, step => allyFire(jeu, step))
  expect(enMain()).toBe(false)

  let duCanon = Infinity
  jeu.muzzle = eclair => {
    duCanon = eclair.distanceTo(p.c.bones['hand.R'].getWorldPosition(new Vector3()))
  }
  const m = monster(whole(5), 50, 60)
  const touche = () => m.shooter.damage!.holes.length > 0
  vivre(4, step => {
    allyFire(jeu, step)
    return touche()
  })
  expect([touche(), enMain()]).toEqual([true, true])
  expect(duCanon).toBeLessThan(0.3)

  // Dada walks off: he is followed, and the gun goes back.
  jeu.P.horde.clear()
  dada.z = 40
  vivre(8, step => allyFire(jeu, step))
  expect([enMain(), p.z < 45]).toEqual([false, true])
})
