/*
 * Plays encounters in a small test world and checks where and when monsters appear, wake, rise and
 * stay dead. A test builds its world from map items, lets time pass, then looks at the horde, the
 * groups and what the game has recorded. A wait that is given a condition ends once it holds, and
 * the seconds it took are often what is measured. Triggers, gestures and walls are written
 * straight into the game's objects between two waits. The last test needs no world and checks only
 * how wounds are sorted.
 */
import { Fog, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import type { MonsterRecord } from '../../creatures/types'
import type { Hole } from '../../wounds/types'
import { essaiRencontres } from '../dev/essai-rencontres'
import { ranger } from './apparitions-groupes'
import { sansJambes } from './apparitions-sortes'
import { plaies } from './reconstitution-points'

/** Behind Dada, out of the camera's sight. */
const GROUPE = { id: 'g', type: 'monster', kind: 'zombie', name: 'Eli (baptisé)', x: 20, y: 5 }

const abattre = (m: MonsterRecord) => m.shooter.reactor!.kill({})
/**
 * Lives go to zero before the blow, because a monster that still has some closes its wounds and
 * rises again.
 */
function achever(m: MonsterRecord): void {
  m.vies = 0
  abattre(m)
}

test('the spawn radius follows the fog', async () => {
  const { jeu } = await essaiRencontres([])
  const rayons = [null, new Fog(0, 5, 15), new Fog(0, 10, 75), new Fog(0, 4, 26)].map(fog => {
    jeu.P.vp.scene.fog = fog
    return jeu.rayon()
  })
  // Without fog the range is infinite and is cut to 55. The others give 5 + 9.5 + 3 = 17.5, raised
  // to 20; 10 + 61.75 + 3 = 74.75, cut to 55; and 4 + 20.9 + 3 = 27.9, which lies within the
  // bounds.
  expect(rayons).toEqual([55, 20, 55, expect.closeTo(27.9)])
})

test('a group that was put away comes back without its dead, and is recorded once', async () => {
  const { jeu, horde, vivre } = await essaiRencontres([{ ...GROUPE, count: 3 }])
  vivre(1 / 30)
  // At most one member is placed in a frame, so two of the three are still to come.
  expect(horde.list).toHaveLength(1)
  vivre(0.2)
  achever(horde.list[0])
  expect(ranger(jeu, jeu.spawners[0])).toBe(true)
  expect(horde.list).toHaveLength(0)
  vivre(0.2)
  // The group is set up again with its size less its dead, 3 - 1 = 2.
  expect(horde.list).toHaveLength(2)
  expect(jeu.p.morts.essai).toBeUndefined()
  horde.list.forEach(achever)
  vivre(0.2)
  expect(jeu.p.morts.essai).toEqual(['g'])
})

test('a group comes although the workers fail to build it', async () => {
  const { horde, vivre } = await essaiRencontres([GROUPE])
  Object.assign(horde, { ready: () => false, prepare: () => Promise.reject(new Error('atelier')) })
  vivre(0.1)
  // Lets the rejected promise reach its handlers before time goes on.
  await new Promise(suite => setTimeout(suite))
  vivre(0.1)
  expect(horde.list).toHaveLength(1)
})

test('nobody appears in view, unless Dada walks up to the place or a trigger calls him', async () => {
  const info = vi.spyOn(console, 'info').mockImplementation(() => {})
  const { jeu, horde, vivre, poser } = await essaiRencontres([
    { ...GROUPE, y: 38 },
    { ...GROUPE, id: 'appelé', y: 36, si: 't' },
    { id: 't', type: 'trigger' },
  ])
  vivre(1)
  // Both groups are in view: the first is too far off to be forced, the second still waits for its
  // trigger.
  expect(horde.list).toHaveLength(0)
  jeu.p.faits['essai:t'] = true
  vivre(0.1)
  expect(horde.list.map(({ mapId }) => mapId)).toEqual(['appelé'])
  // Puts Dada 4.5 m from the group, within the 5 m at which a due group comes even in view if no
  // hiding place is found.
  poser(20, 33.5)
  vivre(0.5)
  expect(jeu.journalApparitions?.at(-1)).toMatchObject({ id: 'g', force: true })
  expect(info).toHaveBeenCalledOnce()
})

test('sleepers stand ready and frozen until a shot wakes them', async () => {
  const { jeu, horde, vivre } = await essaiRencontres([{ ...GROUPE, behavior: 'surgit' }])
  vivre(1)
  const [m] = horde.list
  expect([m.fige, m.brain.retenu]).toEqual([true, true])
  // This shot falls 33 m from the sleeper and leaves it frozen; the next, at 15 m, wakes it.
  jeu.wakeSpawners(new Vector3(20, 0, 38))
  vivre(0.1)
  expect(m.fige).toBe(true)
  jeu.wakeSpawners(new Vector3(20, 0, 20))
  vivre(0.1)
  expect([m.fige, m.state]).toEqual([false, 'alert'])
})

test.each([
  [-20, ['appelé']],
  [0, Array(8).fill('g')],
])('a full horde of sleepers at z = %i gives way to a due group only from far off', async (y, presents) => {
  const { jeu, horde, vivre } = await essaiRencontres([
    { ...GROUPE, y, count: 8, behavior: 'surgit' },
    { ...GROUPE, id: 'appelé', y: 10, si: 't' },
    { id: 't', type: 'trigger' },
  ])
  // Sleepers aren't due, so they come at least 0.3 s apart: the eighth stands no sooner than 2.1 s
  // after the first.
  vivre(4, () => horde.list.length === 8)
  expect(horde.list).toHaveLength(8)
  jeu.p.faits['essai:t'] = true
  vivre(0.1)
  expect(horde.list.map(({ mapId }) => mapId)).toEqual(presents)
  // Being put away to make room must not count as being killed.
  expect(jeu.p.morts.essai).toBeUndefined()
})

test.each([
  [{}, 'up'],
  [{ coriace: 1 }, 'up'],
  [{ kind: 'créature' }, 'crawl'],
])('%o plays dead until Dada is near', async (sorte, etat) => {
  const { jeu, horde, vivre, poser } = await essaiRencontres([
    { ...GROUPE, y: 10, behavior: 'embuscade', ...sorte },
  ])
  vivre(9)
  const { reactor } = horde.list[0].shooter
  // The body is dead to its reactor, but the group must not be taken for finished, or it would
  // never get up.
  expect([reactor!.dead, jeu.spawners[0].dead]).toEqual([true, undefined])
  const { world } = jeu.P
  Object.assign(world, { voit: () => false })
  poser(20, 12.5)
  vivre(1)
  expect(reactor!.dead, 'behind a wall').toBe(true)
  Object.assign(world, { voit: () => true })
  vivre(8, () => reactor!.state === etat)
  expect(reactor!.state).toBe(etat)
})

test('one who plays dead gets up four metres off as Dada takes something; a companion calls out', async () => {
  const { jeu, horde, notes, vivre, poser } = await essaiRencontres([
    { ...GROUPE, y: 10, behavior: 'embuscade' },
    { type: 'npc', name: 'Deputy Jo Pierce', combat: 'oui', x: 20, y: 16 },
  ])
  vivre(2)
  poser(20, 14)
  const { reactor } = horde.list[0].shooter
  const pendant = (name: string, gesteEnCours?: object) => {
    Object.assign(jeu.P.moves, { act: { kind: 'geste', name } })
    // Left out, the second argument is undefined, and assigning that clears the gesture: Dada then
    // has the thing in his hand.
    Object.assign(jeu, { gesteEnCours })
    vivre(0.2)
    return reactor!.state
  }
  // At 4 m Dada is outside the plain reach but within 1.6 times it. Opening something isn't
  // bending, and a pickup still under way doesn't widen the reach; only the finished one does.
  expect(pendant('mx.open')).toBe('dead')
  expect(pendant('mx.pickup', {})).toBe('dead')
  expect(notes).toEqual([])
  expect(pendant('mx.pickup')).toBe('rise')
  expect(notes).toEqual(['Jo Pierce : Ça bouge ! Recule !'])
})

test.each(['zombie', 'créature'])(
  'a %s that rises beside Dada strikes only once he has straightened up',
  async kind => {
    const { jeu, horde, vivre, poser } = await essaiRencontres([
      { ...GROUPE, kind, y: 10, behavior: 'embuscade' },
    ])
    const coups = vi.spyOn(horde, 'onAttack')
    const frappe = () => coups.mock.calls.length
    vivre(2)
    poser(20, 11.1)
    Object.assign(jeu.P.moves, { act: { kind: 'geste' } })
    // The wait would end at the first blow, so a count of zero means that ten whole seconds passed
    // without one.
    vivre(10, frappe)
    expect(frappe()).toBe(0)
    Object.assign(jeu.P.moves, { act: null })
    vivre(10, frappe)
    expect(frappe()).toBe(1)
  },
)

test('a tough one rises twice, and is then finished by the one whom the map names', async () => {
  const { jeu, horde, notes, vivre } = await essaiRencontres([
    { ...GROUPE, coriace: 2, acheve: 'Vozi' },
    { type: 'npc', name: 'Vozi', x: 25, y: 5 },
  ])
  const coup = vi.spyOn(jeu.sound, 'rifle')
  vivre(0.1)
  const [m] = horde.list
  const reactor = m.shooter.reactor!
  for (const fois of [1, 2]) {
    abattre(m)
    expect(reactor.dead).toBe(false)
    // Turning onto its belly starts the count again.
    vivre(8, () => m.heal || reactor.state === 'crawl')
    // Adds the time already counted on the ground to what is still to wait, so the sum is the full
    // delay wherever the previous wait stopped.
    const attente = (m.downT ?? 0) + vivre(5, () => m.heal)
    expect(m.heal).toBe(true)
    if (attente) expect(Math.abs(attente - 2.8)).toBeLessThan(0.1)
    vivre(5, () => m.rises === fois)
    expect(reactor.state).toBe('up')
  }
  expect(notes).toEqual(['Eli se relève !', 'Eli se relève !'])
  abattre(m)
  // Each wait starts where the one before it ended: the finisher comes after 2.8 s, his shot 0.68
  // s later, and the death is recorded another 1.2 s after that.
  expect(vivre(5, () => jeu.finisher)).toBeCloseTo(2.8, 1)
  expect(vivre(5, () => coup.mock.calls.length)).toBeCloseTo(0.68, 1)
  expect(vivre(5, () => jeu.p.morts.essai)).toBeCloseTo(1.2, 1)
  expect(reactor.dead).toBe(true)
})

test('a tough one that has lost its legs crawls on, and can then be killed', async () => {
  const { horde, vivre } = await essaiRencontres([{ ...GROUPE, coriace: 2 }])
  vivre(0.1)
  const [m] = horde.list
  const reactor = m.shooter.reactor!
  sansJambes(m, () => 0.5)
  abattre(m)
  // Far longer than the 2.8 s after which one with legs begins to heal, so it has had time to get
  // up if it could.
  vivre(9)
  expect([reactor.state, reactor.dead]).toEqual(['crawl', false])
  abattre(m)
  expect(reactor.dead).toBe(true)
})

test.each([
  ['waits for the leg that it hauls in, and gets up', true],
  ['whose leg never arrives crawls on, and can then be killed', false],
])('a tough one %s', async (_quoi, arrive) => {
  const { horde, vivre } = await essaiRencontres([{ ...GROUPE, coriace: 2 }])
  vivre(0.1)
  const [m] = horde.list
  const reactor = m.shooter.reactor!
  const jambes = (['L', 'R'] as const).map(cote => horde.reasm.tear(m, `leg.${cote}`, `thigh.${cote}`, 0.5)!)
  // It looks for them only once it crawls.
  m.busy = 'grab'
  vivre(9, () => reactor.state === 'crawl')
  m.busy = null
  vivre(2.5, () => m.reasm!.pick?.stage === 'pull')
  // Moves the count past the 2.8 s delay, so that only the leg still being hauled in keeps it
  // down.
  m.downT = 3
  vivre(0.1)
  expect([m.reasm!.pick?.stage, m.rises]).toEqual(['pull', 0])
  if (!arrive) for (const jambe of jambes) jambe.dispose()
  vivre(9, () => m.rises)
  // Without its legs all its rises are used up at once, 2 of 2, which is why the next kill is
  // final.
  expect([reactor.state, m.rises]).toEqual(arrive ? ['up', 1] : ['crawl', 2])
  abattre(m)
  expect(reactor.dead).toBe(!arrive)
})

test('a monster closes its wounds and rises, as long as it has lives', async () => {
  const { jeu, horde, notes, vivre } = await essaiRencontres([{ ...GROUPE, tenue: 'soldat baptisé' }])
  vivre(0.1)
  const [m] = horde.list
  const { shooter } = m
  expect([2, 3]).toContain(m.vies)
  // The number of lives varies, so it is set to one: the first death is followed by a rise, the
  // second is final.
  m.vies = 1
  const ventre = m.c.bones.spine.getWorldPosition(new Vector3())
  // Fired from two metres in front of the spine, to leave a hole that has to be closed.
  shooter.fireRay(ventre.add(new Vector3(0, 0, 2)), new Vector3(0, 0, -1))
  abattre(m)
  const gisant = vivre(8, () => m.reprise)
  expect(gisant).toBeGreaterThan(4)
  expect(shooter.damage!.holes.length).toBeGreaterThan(0)
  vivre(0.6)
  // Map keys keep the order in which they were added, so three moorings must come before the first
  // stitch.
  expect([...m.tendrils.bridges.keys()].join()).toMatch(/(amarre.*){3}recoud/)
  // With zero digits the tolerance is half a second; the 0.6 s already waited comes on top.
  expect(vivre(8, () => !m.reprise)).toBeCloseTo(2.6, 0)
  expect(shooter.damage!.holes).toEqual([])
  vivre(5, () => !m.recon)
  expect([shooter.reactor!.state, m.vies, jeu.spawners[0].dead]).toEqual(['up', 0, undefined])
  expect(notes).toEqual(['Il se reconstitue !'])
  abattre(m)
  vivre(0.1)
  expect([m.recon, m.calme, jeu.spawners[0].dead]).toEqual([null, true, true])
})

test('holes near each other are one wound, and the highest wound comes first', () => {
  const trous = [1, 1.5, 1.12, 1.06].map(y => ({ A: new Vector3(0, y, 0) }) as Hole)
  // The heights inside a wound are sorted here, so only the order of the wounds themselves is
  // checked. The hole at 1.5 is 0.38 from its nearest neighbour and stands alone; the others lie
  // 0.06 apart.
  expect(plaies(trous).map(plaie => plaie.map(({ A }) => A.y).sort())).toEqual([[1.5], [1, 1.06, 1.12]])
})
