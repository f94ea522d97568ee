/*
 * Runs a map's people in simulated time and checks where they end up, whom they wait for and what
 * they hold. A helper builds a small world from map items, awaits the loading, and hands back the
 * manager, its list and a function that steps `update` for some seconds or until a condition
 * holds. The tests then change records, routines or Dada's place between steps and look at the
 * same live objects afterwards. A few check sheets or the surveyed site without loading anybody.
 */
import { Vector3 } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { createDefaultSpec } from '../../characters/spec'
import type { MapItem } from '../../world/types'
import { essaiItem, essaiMonde, pendant } from '../dev/essai-gens'
import { bearing, groundDistance } from '../monsters/senses'
import { People } from './people'
import { stillPose } from './routines'
import { npcSheet } from './sheet'
import { NPC_WALK } from './steering'

const DOME = essaiItem('dome', 50, 50, { type: 'prop', kind: 'enceinte de verre', rot: 0 })
const GUARD = { tenue: 'garde armé' }
const THROUGH = { pose: 'marche', description: 'Passe par le SAS' }
const SMALL = { detail: 'ps1', textureSize: 128 } as const

/** No list of sheets can be fetched here, and no clip. */
async function camp(items: MapItem[], dada?: Vector3) {
  const world = essaiMonde(items)
  // The vector itself is handed over, not a copy, so a test that moves `dada` between steps moves
  // the one who is followed and avoided.
  const people = new People(world, { build: SMALL, others: () => (dada ? [dada] : []) })
  await people.load()
  // Answers the seconds that went by. A truthy `until` ends the run early, so a result below the
  // limit means that the condition was met.
  const live = (seconds: number, until?: () => unknown) =>
    pendant(seconds, step => {
      people.update(step)
      return until?.()
    })
  return { world, people, live, list: people.list }
}
afterEach(() => void vi.restoreAllMocks())

test('an id always gives the same person; a sheet of the project is taken as it is', () => {
  const sheet = { ...createDefaultSpec('female'), name: 'Nora' }
  const sheets = new Map([['KZV-1', sheet]])
  // `created` is blanked on both sides, so that it can't decide the comparison.
  const of = (fields: Partial<MapItem>) => ({
    ...npcSheet(essaiItem('a', 0, 0, fields), sheets),
    created: '',
  })
  // An id that is missing from the sheets falls back on the draw by item id, which is 'a' both
  // times.
  expect(of({ tenue: 'baptisé' })).toEqual(of({ tenue: 'baptisé', perso: 'absent' }))
  expect(of({ tenue: 'baptisé' }).outfit).toMatchObject({ mask: { type: 'cult' }, coat: { type: 'long' } })
  expect(of({ tenue: 'blouse', name: 'Autre', perso: 'KZV-1' })).toMatchObject({
    name: 'Nora',
    outfit: sheet.outfit,
  })
})

test('a sketched dome gets its airlock, and the camp its places to go', () => {
  const tent = essaiItem('t', 20, 50, { type: 'prop', kind: 'tente militaire' })
  const { sas, spots } = new People(essaiMonde([DOME, tent]))
  expect([sas!.out.z, sas!.mid.z, sas!.in.z].map(z => z.toFixed(3))).toEqual(['32.975', '37.575', '41.975'])
  expect(spots).toEqual([{ x: 24.6, z: 50 }, sas!.out])
})

test('guards take turns at long gun and pistol; patrols sling theirs; the dead drop theirs', async () => {
  const { list } = await camp([
    essaiItem('a', 10, 10, GUARD),
    essaiItem('b', 20, 10, { ...GUARD, pose: 'patrouille', arme: 'carabine' }),
    essaiItem('c', 30, 10, { ...GUARD, pose: 'mort' }),
    essaiItem('d', 40, 10, GUARD),
    essaiItem('e', 50, 10, GUARD),
  ])
  // Only guards at a post whose weapon is left open move the counter: a makes it 1 (long gun), d 2
  // (pistol), e 3 (long gun). The patrol has his weapon named, and the dead man is ruled out
  // before the count, so neither shifts the turns.
  expect(list.map(p => (p.rig ? 'ready' : p.holster ? 'holster' : (p.mount?.side ?? 'ground')))).toEqual([
    'ready',
    'L',
    'ground',
    'holster',
    'ready',
  ])
  expect(list[1].routine).toEqual({ kind: 'still', pose: 'garde' })
  // The gun falls 0.6 m away along a single bearing, so the distance is the same whatever the yaw.
  expect(groundDistance(list[2], list[2].gun!.position)).toBeCloseTo(0.6)
})

test('somebody who cannot be built is skipped; a disposed manager stops loading', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Only the first call throws, which is a's; b goes through the real `add`.
  vi.spyOn(People.prototype, 'add').mockImplementationOnce(() => {
    throw new Error('cassé')
  })
  const items = [essaiItem('a', 1, 1), essaiItem('b', 9, 9)]
  const { people } = await camp(items)
  expect(people).toMatchObject({ ready: true, list: [{ o: { id: 'b' } }] })
  expect(warn).toHaveBeenCalledWith('personnage « a » ignoré', expect.any(Error))

  const stopped = new People(essaiMonde(items), { build: SMALL })
  // Progress is reported after the first person is added. Disposing there empties the list, and
  // the next turn of the loop returns before `ready` is set.
  await stopped.load(() => stopped.dispose())
  expect(stopped).toMatchObject({ ready: false, list: [] })
})

test('a patrol walks inside the longest fence, and comes back', async () => {
  const fence = (id: string, length: number) =>
    essaiItem(id, 0, 0, { type: 'fence', pts: [50, 50 + length].map(x => [x, 40]) })
  const { list, live } = await camp([
    fence('short', 2),
    fence('long', 8),
    essaiItem('g', 50, 42, { pose: 'patrouille' }),
  ])
  // The short fence ends at x = 52 and the long one at 58, so getting past 56.5 shows which of
  // them he follows.
  expect(live(20, () => list[0].x > 56.5)).toBeLessThan(20)
  expect(list[0].z).toBeGreaterThan(40.9)
  expect(live(20, () => list[0].x < 50.6)).toBeLessThan(20)
})

test('two pass the airlock one after the other, each sprayed for 5 to 7 s', async () => {
  const { people, list, live } = await camp([
    DOME,
    essaiItem('a', 50, 32, THROUGH),
    essaiItem('b', 51, 31, THROUGH),
  ])
  const sas = people.sas!
  live(20, () => sas.spraying > 0)
  const first = sas.owner!
  const second = list.find(p => p !== first)!
  // 6 give or take 1.1 covers the 5 to 7 s, with a tenth to spare for the length of a step.
  expect(Math.abs(live(10, () => sas.spraying === 0) - 6)).toBeLessThan(1.1)
  expect(groundDistance(second, { x: 51.1, z: sas.mid.z - 3.6 })).toBeLessThan(0.7)
  live(20, () => sas.spraying > 0)
  expect(sas.owner).toBe(second)
  expect(first.z).toBeGreaterThan(sas.mid.z + 3)
})

test.each([
  { external: true },
  { gone: true },
  { routine: { kind: 'hostile' } },
  { routine: { kind: 'follow', rank: 1 } },
  { routine: { kind: 'flee', to: { x: 0, z: 0 }, rest: [] } },
])('the airlock is free again after %j', async change => {
  const { people, list, live } = await camp([DOME, essaiItem('a', 50, 35, THROUGH)])
  live(20, () => people.sas!.spraying > 0)
  expect(people.sas!.owner).toBe(list[0])
  Object.assign(list[0], change)
  // One short step is enough: `update` gives the airlock up before it branches on who is gone or
  // external.
  people.update(0.02)
  expect(people.sas).toMatchObject({ owner: null, spraying: 0 })
})

test('a chain forms a group of four at most, who speak in turn; a greeting ends in the old heading', async () => {
  const { people, list, live } = await camp([0, 2, 4, 7, 9].map(x => essaiItem(`p${x}`, 10 + x, 10)))
  const [conv] = people.convs
  // The gaps are 2, 2, 3 and 2 m. The fifth stands as near to the fourth as the others do, so it
  // is the limit of four that leaves him out.
  expect(people.convs.map(({ members }) => members)).toEqual([list.slice(0, 4)])
  const speakers: unknown[] = [null]
  // Only changes are noted. The silences between lines are filtered out below, so two equal
  // neighbours would mean that somebody spoke twice running.
  live(40, () => void (conv.speaker !== speakers.at(-1) && speakers.push(conv.speaker)))
  const lines = speakers.filter(Boolean)
  expect(lines.length).toBeGreaterThan(6)
  expect(lines.some((speaker, i) => speaker === lines[i - 1])).toBe(false)

  const loner = list[4]
  const { yaw } = loner
  const dada = { x: 25, z: 10 }
  expect(people.greet(loner, dada)).toBe(true)
  expect(people.greet(loner, dada)).toBe(false)
  live(2)
  expect(loner.yaw).toBeCloseTo(bearing(loner, dada))
  live(4)
  expect(loner.talk).toBeNull()
  // The cosine makes headings a full turn apart count as equal.
  expect(Math.cos(loner.yaw - yaw)).toBeCloseTo(1)
})

test('a follower runs round a wall to Dada; who flees goes through it and is gone', async () => {
  const dada = new Vector3(20, 0, 30)
  const { world, list, live } = await camp([essaiItem('a', 20, 20), essaiItem('b', 24, 20)], dada)
  const [follower, fugitive] = list
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  // The wall crosses both straight ways. From x = 20 its nearer end is 5 m off, at x = 15, hence
  // the bound on `widest`; the fugitive's way crosses it at x = 24.
  world.obstacles.seg(15, 25, 27, 25)
  follower.routine = { kind: 'follow', rank: 1 }
  fugitive.routine = { kind: 'flee', to: { x: 24, z: 28 }, rest: [{ x: 30, z: 28 }] }
  live(0.1)
  expect(follower.running).toBe(true)
  let widest = 0
  live(12, () => {
    // Simulated steps take hardly any real time, so the mocked clock is moved on by hand, 33 ms a
    // step.
    now += 33
    widest = Math.max(widest, Math.abs(follower.x - 20))
  })
  expect(widest).toBeGreaterThan(5)
  expect(groundDistance(follower, dada)).toBeLessThan(2.9)
  expect(follower.moving).toBe(false)
  expect(fugitive).toMatchObject({ gone: true, c: { root: { visible: false } } })
  expect(fugitive.x).toBeGreaterThan(29)
})

test('a follower gives way to Dada who walks into him', async () => {
  const dada = new Vector3(20, 0, 22)
  const { list, live } = await camp([essaiItem('a', 20.1, 20)], dada)
  const [follower] = list
  follower.routine = { kind: 'follow', rank: 1 }
  let nearest = Infinity
  live(2, () => {
    nearest = Math.min(nearest, groundDistance(follower, dada))
    dada.z -= 0.05
  })
  // Dada has to get past z = 20, where the follower stood. Had he stayed put, they would have come
  // within about 0.1 m.
  expect(dada.z).toBeLessThan(19.5)
  expect(nearest).toBeGreaterThan(0.6)
})

test('frightened from his pose, he walks back to it and turns as he was', async () => {
  const { list, live } = await camp([essaiItem('s', 20, 20, { pose: 'assis', rot: 90 })])
  const [clerk] = list
  const { yaw } = clerk
  clerk.external = true
  clerk.c.root.position.set(24, 0, 23)
  clerk.c.root.rotation.y = yaw + 2
  // At least one step must run while he is external: it is then that his post is stored and his
  // record follows the body.
  live(0.1)
  clerk.external = false
  // Handed back, he waits 1 to 3 s, so after half a second he still stands where the fright left
  // him.
  live(0.5)
  expect([groundDistance(clerk, { x: 24, z: 23 }) < 0.1, stillPose(clerk)]).toEqual([true, 'debout'])
  live(12)
  expect([groundDistance(clerk, { x: 20, z: 20 }) < 0.02, stillPose(clerk)]).toEqual([true, 'assis'])
  expect(clerk.yaw).toBeCloseTo(yaw, 1)
})

test('frightened out of a group, he comes back to it, and they talk on', async () => {
  const { people, list, live } = await camp([essaiItem('a', 20, 20), essaiItem('b', 22, 20)])
  const [runner, other] = list
  const [conv] = people.convs
  // He is taken away in the middle of his own line. That clears his talk but leaves him a member
  // of the group, which is how he can join in again.
  live(10, () => conv.speaker === runner)
  runner.external = true
  runner.c.root.position.set(20, 0, 26)
  live(2)
  runner.external = false
  live(12)
  expect(groundDistance(runner, { x: 20, z: 20 })).toBeLessThan(0.05)
  live(12, () => conv.speaker === runner)
  expect([conv.speaker, other.talk?.to]).toEqual([runner, runner])
})

test('his feet step as far as he gets, also past somebody who slows him down', async () => {
  const { list, live } = await camp([essaiItem('s', 20, 20, { pose: 'assis' }), essaiItem('o', 40, 40)])
  const [walker, other] = list
  // Moved only after loading, when groups have already been formed. He now stands about 0.1 m off
  // the straight line from (24, 23) to (20, 20).
  Object.assign(other, { x: 22, z: 21.4 })
  walker.external = true
  walker.c.root.position.set(24, 0, 23)
  live(0.1)
  walker.external = false
  live(0.1)
  const from = walker.gaitT
  let way = 0
  let { x, z } = walker
  live(7, () => {
    way += groundDistance(walker, { x, z })
    ;({ x, z } = walker)
  })
  // Makes sure that he did walk; with no way covered, the next comparison would hold for nothing.
  expect(way).toBeGreaterThan(3)
  expect((walker.gaitT - from) * NPC_WALK.gait).toBeCloseTo(way, 1)
})

test('who is taken over drops gun and crate; handed back, he takes the crate up again', async () => {
  const { world, list, live } = await camp([
    essaiItem('g', 10, 10, GUARD),
    essaiItem('p', 20, 10, { pose: 'porte' }),
  ])
  const [guard, porter] = list
  live(0.1)
  expect(
    guard.gun!.position.distanceTo(guard.c.bones['hand.R'].getWorldPosition(new Vector3())),
  ).toBeLessThan(0.12)
  guard.external = porter.external = true
  live(0.1)
  expect([guard.gun!.position.y, porter.crate!.position.y, porter.crate!.parent]).toEqual([
    0.035,
    0.15,
    world.group,
  ])
  guard.external = porter.external = false
  live(0.1)
  // The crate goes back under his root, but the gun stays on the ground: dropping it cleared
  // `rig`, without which `readyPose` does nothing.
  expect([guard.gun!.position.y, porter.crate!.parent]).toEqual([0.035, porter.c.root])
})
