/*
 * Runs cultist groups in a trial game and checks when they notice Dada, strike, break off and
 * fire. `groupe` spawns them through the squad itself; a test then moves Dada by writing to
 * `dada`, lets time pass with `vivre`, and reads the members' state and the damage noted in
 * `journal.coups`. Where `vivre` gets a condition it can stop early, and its result then serves as
 * a measure of time.
 */
import { Vector3 } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { essaiItem } from '../../creatures/dev/essai-gens'
import { groundDistance } from '../../creatures/monsters/senses'
import type { MapItem } from '../../world/types'
import { essaiGens } from '../dev/essai-gens'
import type { Spawner } from '../types'

/** A group at (50, 30) that faces +z, towards where Dada stands at first. */
async function groupe(fields: Partial<MapItem> = {}) {
  const essai = await essaiGens()
  const o = essaiItem('g', 50, 30, { type: 'monster', kind: 'secte (masqué)', rot: 180, ...fields })
  const s: Spawner = { o, mons: [], up: true }
  await essai.jeu.baptises.spawn(s)
  return { ...essai, s, membres: essai.jeu.baptises.list, m: essai.jeu.baptises.list[0] }
}
// The gunman's test pins `Math.random`, which would otherwise stay pinned for whatever runs next.
afterEach(() => void vi.restoreAllMocks())

test('17 m ahead is seen, 17 m behind is not, 2.5 m behind is; a wall hides, and who is held sees nothing', async () => {
  const { jeu, m, dada, vivre } = await groupe()
  const voit = (devant: number, { libre = true, retenu = false } = {}) => {
    // An alarm leaves him in combat, where he no longer watches, so each probe must first make him
    // calm again.
    Object.assign(m, { state: 'calme', retenu })
    Object.assign(m.p, { x: 50, z: 30, yaw: 0 })
    jeu.P.world.vue = () => libre
    dada.z = 30 + devant
    // Longer than the 0.2 s between two looks, so at least one falls within it wherever `seeT`
    // stands.
    vivre(0.3)
    return m.state === 'combat'
  }
  expect([voit(17), voit(19), voit(-17), voit(-2.5)]).toEqual([true, false, false, true])
  expect([voit(5, { libre: false }), voit(5, { retenu: true })]).toEqual([false, false])
})

test('in a mixed group the odd ones carry guns; one hears a shot, and all come', async () => {
  const { jeu, s, membres } = await groupe({ arme: 'mixte', count: 4, perso: 'KZV-1' })
  expect(membres.map(({ p }) => p.gunName)).toEqual([
    'machette',
    'fusil à pompe',
    'machette',
    'fusil à pompe',
  ])
  expect(membres.map(({ p }) => p.o.perso)).toEqual(['KZV-1', undefined, undefined, undefined])
  expect(s.mons).toEqual(membres)
  // The second member stands 1.3 m towards +x, at 51.3: the first noise is 22.1 m from him and the
  // next 21.7 m, either side of the 22 m he hears. The others are 23 m away or more, so he alone
  // raises the alarm and has `los`.
  jeu.baptises.noise(new Vector3(73.4, 0, 30))
  expect(membres.some(m => m.state === 'combat')).toBe(false)
  jeu.baptises.noise(new Vector3(73, 0, 30))
  expect(membres.map(m => `${m.state} ${m.los}`)).toEqual([
    'combat false',
    'combat true',
    'combat false',
    'combat false',
  ])
})

test('a machete comes running and strikes half a second into its swing; at 1.95 m it misses', async () => {
  const { m, dada, journal, vivre } = await groupe()
  dada.z = 40
  // Ten metres take about 3 s: 7 m at 3.2 m/s, then 1.5 m at 1.8 m/s until he is within reach.
  expect(vivre(6, () => m.swing >= 0)).toBeLessThan(4)
  expect(vivre(1, () => journal.coups.length)).toBeCloseTo(0.5, 1)
  // `swing` is exactly 0 only in the frame in which a swing begins, so Dada moves away before this
  // blow can land.
  vivre(3, () => m.swing === 0)
  dada.z = m.p.z + 1.95
  vivre(1)
  expect(journal.coups).toEqual([22])
})

test('of three round Dada one strikes at a time, and the others go round him meanwhile', async () => {
  const { jeu, membres, dada, journal, vivre } = await groupe({ count: 3 })
  // At angles of 0, 2 and 4 radians, 2 m from Dada: all are still out of reach and have to close
  // in.
  for (const [i, { p }] of membres.entries())
    Object.assign(p, { x: dada.x + 2 * Math.sin(2 * i), z: dada.z + 2 * Math.cos(2 * i) })
  jeu.baptises.alarm(membres[0])
  const coups: number[] = []
  let t = 0
  let fige = 0
  vivre(10, step => {
    t += step
    while (coups.length < journal.coups.length) coups.push(t)
    // Time in which a member neither swings nor pauses and yet stands still, which is what going
    // round should prevent.
    if (membres.some(m => m.swing < 0 && m.pauseT <= 0 && !m.p.moving)) fige += step
  })
  expect(coups.length).toBeGreaterThan(7)
  expect(Math.min(...coups.slice(1).map((coup, i) => coup - coups[i]))).toBeGreaterThan(1)
  expect(fige).toBeLessThan(0.5)
})

test('a shot breaks his swing and throws him back; killed, he is done', async () => {
  const { jeu, m, dada, journal, vivre } = await groupe()
  dada.z = 34
  // Well before the blow at half a second, so an empty `coups` shows that the broken swing never
  // landed.
  vivre(6, () => m.swing > 0.1)
  const avant = groundDistance(m.p, dada)
  const { reactor } = jeu.P.civ.arm(m.h)
  reactor!.hit({
    bone: 'spine',
    point: new Vector3(0, 1.2, 0),
    dir: new Vector3(0, 0, -1),
    strength: 1,
    bullet: true,
  })
  vivre(0.07)
  expect([m.swing, !!m.drop]).toEqual([-1, true])
  vivre(0.6)
  expect([m.drop, journal.coups]).toEqual([null, []])
  expect(groundDistance(m.p, dada)).toBeGreaterThan(avant + 0.1)
  jeu.P.civ.die(m.h)
  vivre(3)
  expect([m.state, m.p.external, journal.coups]).toEqual(['mort', true, []])
})

test('a gunman runs from 20 m, aims before he fires, hits 45 times in 100 at 10 m, and backs off from 4 m', async () => {
  const { jeu, m, dada, journal, vivre } = await groupe({ arme: 'fusil' })
  const tirs = vi.spyOn(jeu.sound, 'blast')
  jeu.baptises.alarm(m)
  vivre(0.1)
  expect([m.p.running, m.p.aimAt]).toEqual([true, null])

  dada.z = m.p.z + 10
  m.fireT = 0
  // Just above and then just below the 45 in 100: the first shot misses, the second hits.
  const hasard = vi.spyOn(Math, 'random').mockReturnValue(0.46)
  expect(vivre(3, () => tirs.mock.calls.length)).toBeCloseTo(0.9, 1)
  hasard.mockReturnValue(0.44)
  expect(vivre(4, () => journal.coups.length)).toBeCloseTo(2.57, 1)
  expect([tirs.mock.calls.length, journal.coups]).toEqual([2, [18]])

  dada.z = m.p.z + 4
  vivre(1)
  // 0.84 m in a second is the walk of 1.4 m/s times the 0.6 that `step` applies when he moves with
  // his face to Dada.
  expect(dada.z - m.p.z).toBeCloseTo(4.84, 1)
  expect(m.p.aimAt).not.toBeNull()
})
