/*
 * Puts a few humans on a small test stage, advances simulated time and checks what they do and
 * what becomes of them. `live` runs the stage for some seconds or until its condition holds, and
 * answers the seconds that passed, so many checks are about durations. `scene` adds one monster
 * that the tests move by hand to set off fear, flight or calm. The later tests also build `People`
 * and hand each person to `civ.adopt`, and those that need both step them together.
 */
import { Scene, Vector3 } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { readPixels } from '../../shared/canvas'
import { essaiCivils, SMALL_BUILD } from '../dev/essai-civils'
import { essaiItem, essaiMonde } from '../dev/essai-gens'
import { whole } from '../dev/essai-horde'
import { People } from '../people'
import type { Body, CivilianRecord, MonsterRecord } from '../types'
import { clipFor } from './body'
import { asLazy, isLazy } from './lazy-shooter'

/** With one monster that stays where it is put. */
function scene(x: number, z: number) {
  const stage = essaiCivils()
  stage.dada.root.position.set(25, 0, 0)
  const m = Object.assign(stage.monster(whole(5), x, z, Math.PI), { fige: true })
  const moveTo = (x: number, z: number) => {
    m.c.root.position.set(x, 0, z)
    // Writing a position leaves three.js's world matrix stale until it is recomputed, so this
    // keeps readers of the matrix from finding the monster at its old place.
    m.c.root.updateMatrixWorld()
  }
  return { ...stage, m, moveTo }
}
// One test pins `Math.random` to 0.5; left in place, that would take the chance out of the tests
// after it.
afterEach(() => void vi.restoreAllMocks())

test('he sees ahead and feels behind; far off he stares, near he runs', () => {
  const { civ, human, live, moveTo } = scene(0, 0)
  const h = human(0, 0)
  // Each case starts from the same calm human at the origin. Yaw 0 faces +z, so a positive z is
  // ahead of him and a negative one behind.
  const after = (x: number, z: number) => {
    civ.reset(h)
    h.lookT = Infinity
    h.c.root.position.set(0, 0, 0)
    h.c.root.rotation.y = 0
    h.c.root.updateMatrixWorld()
    moveTo(x, z)
    live(0.8)
    return h.state
  }
  expect([after(0, 16), after(0, -3), after(0, 14), after(0, 8), after(0, -0.8)]).toEqual([
    'idle',
    'idle',
    'alert',
    'flee',
    'flee',
  ])
})

test('he runs off, calms down wary beyond 12 m, and forgets after 10 s', () => {
  const { civ, human, live, moveTo } = scene(0, 4)
  const h = human(0, 0)
  live(10, () => h.state === 'flee')
  live(10, () => h.state === 'idle')
  // The monster stands at z = 4, so below -8 he has put more than 12 m between them.
  expect(h.c.root.position.z).toBeLessThan(-8)
  expect(civ.lines()[0].text).toBe('civil #1 : aux aguets')
  moveTo(0, 28)
  const [known] = h.known.values()
  const age = known.t
  // The memory had already aged when the monster was moved away, so its age then and the wait that
  // follows must add up to the 10 s, within half a second.
  expect(age + live(20, () => h.known.size === 0)).toBeCloseTo(10, 0)
})

test('at the edge of the floor he runs along it; with no way out he cowers, until the monster backs off', () => {
  const { civ, horde, human, live, m, moveTo } = scene(0, 24)
  const h = human(0, 28)
  h.c.root.rotation.y = Math.PI
  live(3)
  // Straight away from the monster is +z, towards the edge; a sideways shift of over 3 m shows
  // that he turned along it.
  expect(Math.abs(h.c.root.position.x)).toBeGreaterThan(3)

  // On a floor so small, every heading leaves it.
  Object.assign(civ, { floorR: 2 })
  // From 0.9 m off centre, a 3 m probe ends at least 2.1 m out. The limit is 2 - 1.5 = 0.5, so
  // even the best heading costs 1.5 × 1.6 = 2.4.
  h.c.root.position.set(0, 0, -0.9)
  h.c.root.rotation.y = 0
  moveTo(0, 0.6)
  // The attack makes him know the monster at once. Chance may turn it into a hold, which the next
  // line undoes so that he is free to cower.
  civ.attacked(m, Object.assign(h, { hp: 100 }))
  h.infest.clear()
  expect(live(2, () => h.state === 'cornered')).toBeLessThan(2)
  const standing = h.c.rig.J.hips.y
  live(1)
  expect(h.c.bones.hips.getWorldPosition(new Vector3()).y).toBeLessThan(standing - 0.25)
  moveTo(0, 4)
  expect(live(2, () => h.state === 'flee')).toBeLessThan(1)
  expect(horde.list).toEqual([m])
})

test('without a leg he drags himself away from the monster', () => {
  const { civ, human, live } = scene(0, 4)
  const h = human(0, 0)
  live(0.2)
  h.shooter.amputate('leg.L', { bone: 'thigh.L', t: 0.5 })
  h.shooter.reactor!.fall({ dir: new Vector3(1, 0, 0) })
  live(8, () => h.shooter.reactor!.state === 'crawl')
  // Measured only once he crawls, so that ground covered before or during the fall doesn't count.
  const from = civ.at(h).z
  live(7)
  expect(civ.lines()[0].text).toBe('civil #1 : rampe, fuit')
  expect(civ.at(h).z).toBeLessThan(from - 0.3)
})

test('a shot turns him for some seconds; a near aim raises his hands, a far one or a guard does not', () => {
  const { civ, dada, human, live } = essaiCivils()
  const h = human(0, 5)
  civ.noise(dada.root.position, 25, 'coup de feu')
  live(3)
  // A half turn may come out as π or -π, which are the same heading.
  expect(Math.abs(h.c.root.rotation.y)).toBeCloseTo(Math.PI)
  expect(live(9, () => h.state === 'idle')).toBeLessThan(5.1)
  expect(h.wary).toBe(false)

  const raised = (fields: Partial<CivilianRecord>, z: number) => {
    // The hands are lowered and both exemptions cleared before each case, or an earlier one would
    // decide the result.
    Object.assign(h, { aimT: 0, guard: false, ami: false }, fields).c.root.position.z = z
    civ.aimed(h)
    return h.aimT > 0
  }
  expect([raised({}, 5), raised({}, 7), raised({ guard: true }, 5), raised({ ami: true }, 5)]).toEqual([
    true,
    false,
    false,
    false,
  ])
})

test.each([
  [{ v: 0 }, 'idleAuto', 1],
  [{ v: 0, wary: true }, 'idle', 1],
  [{ v: 0, yawRate: 1 }, 'walk', 0.45],
  [{ v: 1.5 }, 'walk', 1.2],
  [{ v: 2.4 }, 'run', 0.75],
])('%j plays %s', (fields, clip, rate) => {
  // `clipFor` gets just the fields these cases need; the row's own fields come last and override
  // the defaults.
  const h = { state: 'idle', yawRate: 0, shooter: { reactor: { perm: {} } }, ...fields } as CivilianRecord
  expect(clipFor(h)).toEqual({ clip, rate: expect.closeTo(rate) })
})

test('two hands hold without a scratch and drain him to death; a swipe marks him, and the others hear it', () => {
  const { civ, human, live, m } = scene(0, 0.75)
  const [h, witness] = [human(0, 0), human(6, -6)]
  // Neither a swipe's hold nor an escape.
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  // At 0.5 the swipe takes no hold, and its damage is the middle of 6 to 10: 100 - 8 = 92.
  m.anim.kind = 'L'
  expect(civ.attacked(m, h)).toBe('swipe')
  expect([h.hp, h.shooter.blood!.sources.length > 0, witness.state]).toEqual([92, true, 'alert'])
  const wounds = h.shooter.blood!.sources.length

  // The same 0.5 is enough for a two-handed hold. That costs the middle of 3 to 5, hence 88, and
  // skips `wound`, so the number of bleeding sources stays.
  m.anim.kind = 'both'
  m.fige = false
  m.brain.prey = h.key
  expect(civ.attacked(m, h)).toBe('prise')
  expect(h.shooter.blood!.sources.length).toBe(wounds)
  expect(civ.lines()[0].text).toBe('civil #1 : agrippé par #1 · 88 PV')
  expect(live(25, () => h.state === 'dead')).toBeGreaterThan(14)
  // Death lets go of all grips, and the delay drawn from 20 to 40 s is 30 at a random value of
  // 0.5.
  expect(h).toMatchObject({ state: 'dead', turnAt: 30, infest: { held: false } })
})

test.each([
  [0, 30],
  [8, 35],
])('with %d monsters listed, a bitten corpse twitches from 10.5 s and rises at %d s', (listed, rises) => {
  const { civ, horde, human, live } = essaiCivils()
  const h = Object.assign(human(0, 5), { bitten: true })
  const atlas = () =>
    readPixels((h.c.mesh.material as never as { map: { image: HTMLCanvasElement } }).map.image).data
  const alive = atlas().slice()
  civ.die(h)
  // `die` has just drawn a random delay; a fixed one makes the moment of rising testable.
  h.turnAt = 30
  const twitch = vi.spyOn(h.shooter.reactor!, 'hit')
  expect(live(20, () => twitch.mock.calls.length)).toBeCloseTo(10.5, 0)
  expect(civ.lines()[0].text).toBe('civil #1 : mort · contaminé')

  live(19)
  // The list is padded only around the 30 s mark. The stubs have no field but `fige`, so only
  // `civ` is stepped while they are in it.
  horde.list.push(...Array<MonsterRecord>(listed).fill({ fige: true } as MonsterRecord))
  for (let i = 0; i < 10; i++) civ.update(0.1)
  // With eight stubs he has not risen yet, so they are still the last entries. With none, nothing
  // is cut and a monster that has just risen stays.
  horde.list.length -= listed
  live(10, () => !civ.list.length)
  // The steps above are 0.1 s long, so he may rise up to one step late.
  expect(Math.abs(h.deadT - rises)).toBeLessThan(0.11)
  expect(horde.list).toHaveLength(1)
  // The monster takes over the dead man's own body, whose texture has been repainted.
  expect(horde.list[0].c).toBe(h.c)
  expect(atlas().some((byte, i) => byte !== alive[i])).toBe(true)
  expect(live(8, () => horde.standing(horde.list[0]))).toBeLessThan(8)
})

test('six at most; the target comes first, stays through a clearing and never turns', () => {
  const { civ, human } = essaiCivils()
  const { c, shooter } = human(0, 5)
  // The first human only lends his body and damage model; released, he leaves room for five others
  // and the target.
  civ.release(civ.list[0])
  for (let i = 0; i < 5; i++) civ.spawn(i)
  const target = civ.setTarget(c, shooter, () => true)
  expect(civ.spawn(9)).toBeNull()
  civ.clear()
  civ.die(Object.assign(target, { bitten: true }))
  expect(civ.list).toEqual([target])
  // `die` sets no time of rising for a target, even a bitten one.
  expect(target.turnAt).toBeNull()
})

test("a companion doesn't stand in Dada's way", async () => {
  const { civ } = scene(10, 20)
  const world = essaiMonde([essaiItem('a', 10, 10), essaiItem('b', 20, 10)])
  new Scene().add(world.group)
  const people = new People(world, { build: SMALL_BUILD })
  await people.load()
  for (const npc of people.list) civ.adopt(npc)
  people.list[0].routine = { kind: 'follow', rank: 0 }
  expect(civ.standing()).toEqual([people.list[1].c.root.position])
})

test('who may be hurt soon has his insides before he needs them, a slice in each frame', async () => {
  const { civ, live, m, moveTo } = scene(10, 40)
  const places = [essaiItem('a', 10, 10), essaiItem('b', 40, 10), essaiItem('c', 11, 10)]
  const people = new People(essaiMonde(places), { build: SMALL_BUILD })
  await people.load()
  const [near, far, friend] = people.list.map(npc => civ.adopt(npc))
  friend.ami = true
  // False both before a real model is begun, when `next` is null, and while slices remain; true
  // once `syncStep` has nothing left to do.
  const ready = () => [near, far].map(h => asLazy(h.shooter)?.next?.syncStep() === false)
  live(2)
  expect(ready()).toEqual([false, false])
  moveTo(10, 14)
  live(1 / 30)
  expect(ready()).toEqual([false, false])
  live(20, () => ready()[0])
  expect(ready()).toEqual([true, false])
  // With the monster far off, only being in Dada's sights can get the second one prepared.
  m.c.root.position.z = 100
  live(20, () => {
    civ.inSights = far
    return ready()[1]
  })
  expect(ready()).toEqual([true, true])
  // `void` makes the callback answer undefined, so the run isn't cut short. The friend also stood
  // 1 m from the first man while the monster was near, and still has nothing begun.
  live(0.1, () => void (civ.inSights = friend))
  expect(asLazy(friend.shooter)!.next).toBeNull()
})

test("the map's people are borrowed for a fright, armed by a wound, and out of play while hidden", async () => {
  const { civ, live, m } = scene(10, 20)
  const items = [
    essaiItem('a', 10, 10, { rot: 180 }),
    essaiItem('b', 2, 10, { pose: 'attaché' }),
    essaiItem('c', 20, 10),
  ]
  const people = new People(essaiMonde(items), { build: SMALL_BUILD })
  await people.load()
  const [free, tied, hidden] = people.list.map(npc => civ.adopt(npc))
  // `People` must advance in step with the stage, since it poses whoever has not been borrowed.
  const all = (seconds: number) => live(seconds, () => people.update(1 / 30))
  hidden.npc!.gone = true
  all(1)
  expect(free).toMatchObject({
    state: 'idle',
    npc: { external: false },
    known: new Map([[m, expect.anything()]]),
  })
  expect(civ.prey().map(({ key }) => key)).toEqual(['pnj:a', 'pnj:b'])

  m.c.root.position.z = 100
  m.c.root.updateMatrixWorld()
  all(0.2)
  civ.noise(new Vector3(10, 0, 0), 50)
  all(1)
  // The noise frightens the free man alone: the tied one is put back to idle in each frame, and
  // the hidden one is skipped altogether.
  expect([free, tied, hidden].map(h => !!h.npc!.external)).toEqual([true, false, false])
  all(8)
  expect(free.npc!.external).toBe(false)

  m.anim.kind = 'both'
  // No hold comes of it, so the answer is the kind of strike. The wound it leaves needs a real
  // damage model, which replaces the placeholder.
  expect([isLazy(free.shooter), civ.attacked(m, free), isLazy(free.shooter)]).toEqual([true, 'both', false])
})

/** Their arms are far from a corpse's. */
const KILLED: Record<string, (stage: ReturnType<typeof essaiCivils>, people: People) => Body> = {
  monster: ({ monster }) => monster(whole(5), 10, 10, Math.PI),
  // 9 s of raised hands outlast the second that passes before the shot.
  civilian: ({ human }) => Object.assign(human(10, 10), { aimT: 9 }),
  "one of the map's people": ({ civ }, { list }) => Object.assign(civ.adopt(list[0]), { aimT: 9 }),
  'a cultist': ({ civ }, { list }) => {
    // A hostile one is posed by `People` rather than by `civ`, so his fall starts from another
    // source of poses.
    list[0].routine = { kind: 'hostile' }
    return Object.assign(civ.adopt(list[0], { guard: true }), { hostile: true })
  },
}

test.each(
  Object.keys(KILLED).flatMap(who => [
    [who, 'neck', 'head', 0.02, /^fingers/],
    [who, 'head', 'head', 0.12, /^fingers/],
    // The leg that is hit flies.
    [who, 'knee', 'shin.L', 0, /^fingers|^(thigh|shin|foot)\.L/],
  ]) as [string, string, string, number, RegExp][],
)('%s shot in the %s falls from the pose in which he stood', async (who, _where, bone, above, loose) => {
  const { dada, civ, horde, ...stage } = essaiCivils()
  dada.root.position.set(10, 0, 5)
  const item = essaiItem('a', 10, 10, who === 'a cultist' ? { tenue: 'baptisé', arme: 'machette' } : {})
  const people = new People(essaiMonde([item]), { build: SMALL_BUILD })
  await people.load()
  const body = KILLED[who]({ dada, civ, horde, ...stage }, people)
  const bones = body.c.skeleton.bones.filter(({ name }) => !loose.test(name))
  const last = bones.map(({ quaternion }) => quaternion.clone())
  let most = 0
  // Keeps the largest turn of a bone between two frames, from zero at each call. Severed bones are
  // left out, but their last rotation is still recorded.
  const frames = (n: number) => {
    for (most = 0; n--; ) {
      civ.update(1 / 60)
      people.update(1 / 60)
      horde.update(1 / 60, civ.time)
      const { cuts } = body.shooter.reactor!
      for (const [i, { name, quaternion }] of bones.entries()) {
        if (!cuts.some(cut => cut.bone === name)) most = Math.max(most, quaternion.angleTo(last[i]))
        last[i].copy(quaternion)
      }
    }
  }
  frames(60)
  const at = body.c.bones[bone].getWorldPosition(new Vector3())
  at.y += above
  // Set on whatever model he has now; a placeholder passes it on to the real one, so
  // `body.shooter` is read afresh after the shot.
  body.shooter.size = 4
  body.shooter.fireRays(
    at.clone().setZ(at.z - 2),
    [-0.015, 0, 0.015].map(x => new Vector3(x, 0, 1)),
  )
  frames(20)
  expect(body.shooter.reactor!.corpse).not.toBeNull()
  // In radians, about 23° in one frame: a jump from the standing pose to another one would exceed
  // it.
  expect(most).toBeLessThan(0.4)
})
