/*
 * Plays the horde, the mending of torn bodies and the grab on Dada in a small world that is
 * rebuilt before each test. The tests share that world through `e`: `e.put` places a monster,
 * `e.tear` takes a limb off, and `e.live` lets seconds pass, until a condition holds if one is
 * given. Outcomes are read from states, callbacks, bone positions and the French status line.
 * Conditions passed to `e.live` often measure as well, which is how jumps between two steps are
 * caught.
 */
import { BoxGeometry, Mesh, Vector3 } from 'three'
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { buildCharacter } from '../../characters/index'
import { loadMixamo } from '../../characters/motion/mixamo'
import { randomSpec } from '../../characters/random-spec'
import { patchOf } from '../../shared/patch'
import { ShootMode, setGroundProvider } from '../../wounds/shoot'
import { essaiHorde, whole } from '../dev/essai-horde'
import type { MonsterRecord } from '../types'
import { attachMonster, buildMonsterSteps, finish } from './monster'
import { groundDistance } from './senses'

/**
 * Replaced before each test, so the helpers below read it when called and must not keep a copy.
 */
let e: ReturnType<typeof essaiHorde>

beforeAll(() => loadMixamo('hit'))
beforeEach(() => {
  e = essaiHorde()
})
// The ground provider is set outside `e`, so a new world would not reset it: without the null, the
// slope of one test would tilt the ground of the next.
afterEach(() => {
  e.horde.clear()
  setGroundProvider(null)
})

const away = () => e.dada.root.position.set(0, 0, -25)
/**
 * Makes a new vector at each call, so a result can be kept and compared with a later one.
 */
const where = (m: MonsterRecord, bone: string) => m.c.bones[bone].getWorldPosition(new Vector3())
const line = (m: MonsterRecord) => e.horde.lines().find(({ id }) => id === m.id)!
const kill = (m: MonsterRecord) => m.shooter.reactor!.kill({ strength: 0.2 })
/** Torn off and gone from the world. */
const lose = (m: MonsterRecord, ...bones: string[]) => {
  // Tearing comes first, then `splice(0)` empties the list and disposes of every piece in it,
  // earlier ones included. A limb that the monster should find again must therefore be torn after
  // this call.
  for (const bone of bones) e.tear(m, bone)
  for (const piece of m.shooter.pieces.splice(0)) piece.dispose()
}

describe('the horde', () => {
  it('holds eight that live, on a ring round Dada; the dead make room', () => {
    const { horde } = e
    for (let seed = 1; seed <= 8; seed++) {
      const far = horde.spawn(seed)!.c.root.position.length()
      expect(far >= 6 && far <= 12).toBe(true)
    }
    // A refused spawn uses up no id: the next one that succeeds, once a monster has died, gets 9.
    expect(horde.spawn(9)).toBeNull()
    kill(horde.list[0])
    expect([horde.alive(), horde.spawn(9)?.id]).toEqual([7, 9])
    horde.clear()
    expect(e.scene.children).toEqual([e.dada.root, e.infest.stubs.mesh])
    // Clearing also starts the ids again at 1.
    expect(horde.spawn(1)!.id).toBe(1)
  })

  it('builds one outside the scene, to be attached later', () => {
    const place = { vp: e.horde.vp, scene: e.scene }
    const m = finish(buildMonsterSteps(4, { ...place, hors: true }))
    // A function, because the same three parents are read before and after attaching.
    const parents = () => [m.c.root, m.shooter.group, m.tendrils.mesh].map(({ parent }) => parent)
    expect(parents()).toEqual([null, null, null])
    expect(m.stumps.map(({ key }) => key)).toEqual(m.missing.map(({ key }) => key))
    attachMonster(m, place)
    expect(parents()).toEqual([e.scene, e.scene, e.scene])
  })

  it('sends one that heard a shot round the wall, and strikes only what is in reach', () => {
    const wall = new Mesh(new BoxGeometry(3, 4, 0.2))
    wall.position.z = -2
    // The wall is in no scene that would update it, so its world matrix must be computed by hand
    // after the move.
    wall.updateMatrixWorld()
    e.horde.wall = () => wall
    const attacks = (e.horde.onAttack = vi.fn())
    const m = e.put(whole(2), 0.2, -4)
    e.live(3)
    // Three seconds with the wall between them leave it idle, so what follows is owed to the
    // noise.
    expect(m.state).toBe('idle')
    expect(e.horde.noise(e.dada.root.position, 25, 'coup de feu')).toBe(1)
    expect(e.live(30, () => m.state === 'attack')).toBe(true)
    expect(line(m).text).toBe('#1 attaque Dada')
    // Puts Dada 1.8 m from the monster on the line that already joins them: the offset is taken,
    // given that length, and added back.
    e.dada.root.position.sub(m.c.root.position).setLength(1.8).add(m.c.root.position)
    e.live(1.3)
    expect(attacks).not.toHaveBeenCalled()
    e.live(8)
    expect(attacks).toHaveBeenCalledWith(m, expect.objectContaining({ key: 'dada' }))
    expect(groundDistance(m.c.root.position, e.dada.root.position)).toBeGreaterThan(0.79)
  })

  it('lets each of four round Dada strike in his turn', () => {
    const order: number[] = []
    e.horde.onAttack = ({ id }) => void order.push(id)
    for (let i = 0; i < 4; i++) {
      const a = (i * Math.PI) / 2
      // The yaw `a + π` turns each towards the centre. For i = 1, a is π/2, which gives the place
      // (1.2, 0) and the yaw 3π/2.
      e.put(whole(2 + i), 1.2 * Math.sin(a), 1.2 * Math.cos(a), a + Math.PI)
    }
    e.live(12)
    // Four different ids among the first five strikes: at most one monster may strike twice before
    // all have had a turn.
    expect(new Set(order.slice(0, 5)).size).toBe(4)
  })

  it('loses a strike to a hard hit, and stands still when it is frozen', () => {
    const attacks = (e.horde.onAttack = vi.fn())
    const m = e.put(whole(2), 0, -1.1)
    e.live(5, () => m.state === 'attack')
    // Lands while the attack is under way and pushes along -z, away from Dada: from -1.1 the
    // monster must end beyond -1.35.
    m.shooter.reactor!.hit({
      bone: 'spine',
      point: new Vector3(0, 1.3, 0),
      dir: new Vector3(0, 0, -1),
      strength: 2,
      bullet: true,
    })
    e.live(0.7)
    expect([m.state, attacks.mock.calls.length]).toEqual(['chase', 0])
    expect(m.c.root.position.z).toBeLessThan(-1.35)
    m.fige = true
    const head = where(m, 'head')
    e.live(1)
    expect(where(m, 'head')).toEqual(head)
  })

  it('crawls to Dada without legs, root under its hips, and claws every 2.2 s', () => {
    const attacks = (e.horde.onAttack = vi.fn())
    const m = e.put(whole(2), 0.5, -2.5)
    e.live(0.1)
    lose(m, 'thigh.L', 'thigh.R')
    // The count is 0, hence false, until the first claw, so the wait ends on that strike.
    expect(e.live(60, () => attacks.mock.calls.length)).toBe(true)
    expect(line(m).text).toBe('#1 rampe vers Dada · sans jambe G, jambe D')
    expect(groundDistance(m.c.root.position, where(m, 'hips'))).toBeLessThan(0.1)
    // 4.6 s hold two more periods of 2.2 s (4.4 s) but not a third (6.6 s), which makes three
    // strikes with the first.
    e.live(4.6)
    expect(attacks).toHaveBeenCalledTimes(3)
  })

  it('raises a dead human in his own body', () => {
    const c = buildCharacter(randomSpec(8), { textureSize: 128 })
    const shooter = new ShootMode(e.horde.vp, () => c)
    shooter.update(0)
    shooter.reactor!.kill({})
    shooter.blood!.stop()
    // 120 steps of 1/60 s give the body two seconds to fall before it is adopted.
    for (let i = 0; i < 120; i++) shooter.update(1 / 60)
    away()
    const m = e.horde.adopt(c, shooter)!
    expect(line(m)).toMatchObject({ text: '#1 se relève', state: 'rise' })
    e.live(3.2)
    expect([m.c, m.state, shooter.reactor!.state]).toEqual([c, 'chase', 'up'])
  })
})

describe('reassembly', () => {
  beforeEach(away)

  it('hauls its arm in, wears it where it was, and loses it to a shot', () => {
    const m = e.put(whole(3), 0, 0)
    e.live(0.1)
    const piece = e.tear(m, 'upperarm.L')!
    // The live position of the piece's bone, not a copy: it follows the arm by itself, which is
    // why `last` has to be cloned.
    const hand = piece.bones[m.shooter.reactor!.idx['hand.L']]!.position
    e.live(1.3)
    expect(line(m).text).toBe('#1 attend · sans bras G')
    e.live(0.5)
    expect(line(m)).toMatchObject({ text: '#1 ramasse un membre', state: 'reasm' })
    const last = hand.clone()
    let leap = 0
    // Runs as a probe at each step: it keeps the longest way the hand went between two calls, and
    // ends the wait at the first graft. A limb that jumped into place would exceed 0.1 m.
    const grafted = e.live(10, () => {
      leap = Math.max(leap, hand.distanceTo(last))
      last.copy(hand)
      return m.reasm!.grafts.length
    })
    expect([grafted, leap < 0.1]).toEqual([true, true])
    e.live(1)
    expect(line(m).text).toBe('#1 attend · bras recollé G')
    expect(hand.distanceTo(where(m, 'hand.L'))).toBeLessThan(0.05)
    piece.kick(hand, new Vector3(1, 0, 0))
    e.live(1)
    expect([line(m).text, piece.hold, hand.y < 0.3]).toEqual(['#1 attend · sans bras G', null, true])
  })

  it.each([0, 0.25])('takes its leg back and stands up on a slope of %d', slope => {
    setGroundProvider((_x, z) => slope * z)
    // Must give the same height as the ground provider, or feet and root would stand on different
    // floors. At z = 3 a slope of 0.25 is 0.75 m high.
    e.horde.collide = p => p.setY(slope * p.z)
    const m = e.put(whole(3), 0, 3)
    m.brain.retenu = true
    e.live(0.1)
    e.tear(m, 'shin.R')
    expect(e.live(5, () => m.state === 'down')).toBe(true)
    const last = where(m, 'hips')
    let leap = 0
    const stood = e.live(25, () => {
      leap = Math.max(leap, where(m, 'hips').distanceTo(last))
      last.copy(where(m, 'hips'))
      return m.state === 'chase'
    })
    e.live(0.1)
    expect(stood).toBe(true)
    // Compares once more after a further 0.1 s, so a jump just after it stands up is caught too.
    expect(Math.max(leap, where(m, 'hips').distanceTo(last))).toBeLessThan(0.1)
    expect(line(m).text).toBe('#1 poursuit Dada · jambe recollée D')
  })

  const amputate = (m: MonsterRecord, ...sides: ('L' | 'R')[]) => {
    for (const side of sides) m.shooter.amputate(`leg.${side}`, { bone: `thigh.${side}`, t: 0.5 })
  }
  const standing = () => {
    const m = e.put(whole(3), 0, 0)
    e.live(0.1)
    return m
  }
  /** On a leg that it has just taken back, its only one. */
  const rising = () => {
    const m = standing()
    lose(m, 'thigh.L')
    // The left leg is gone for good, but this shin stays in the world, so it is the one leg it can
    // take back.
    e.tear(m, 'shin.R')
    expect(e.live(40, () => m.shooter.reactor!.state === 'rise')).toBe(true)
    e.live(1.2)
    return m
  }

  const shootGraft = (m: MonsterRecord) => {
    m.reasm!.grafts[0].piece.kick(where(m, 'hips'), new Vector3(1, 0, 0))
  }
  // The order matters: it lies dead before the legs are cut, so the fall that is counted comes
  // from raising it.
  const raiseLegless = (m: MonsterRecord) => {
    kill(m)
    e.live(2)
    amputate(m, 'L', 'R')
    e.horde.rise(m)
  }

  it.each<[string, falls: number, start: () => MonsterRecord, loseLegs: (m: MonsterRecord) => void]>([
    ['both legs cut off as it stands', 1, standing, m => amputate(m, 'L', 'R')],
    ['one leg cut off', 0, standing, m => amputate(m, 'L')],
    ['its graft shot off as it gets up', 1, rising, shootGraft],
    ['raised without legs', 1, standing, raiseLegless],
  ])('stands on no air: %s', (_, falls, start, loseLegs) => {
    const m = start()
    loseLegs(m)
    const seen = { falls: 0, highest: 0 }
    let was = m.shooter.reactor!.state
    // Returns nothing, so the full four seconds pass. Only a change into `fall` counts, so one
    // long fall is one.
    e.live(4, () => {
      const { state } = m.shooter.reactor!
      if (state === 'fall' && was !== 'fall') seen.falls++
      was = state
    })
    e.live(1, () => {
      seen.highest = Math.max(seen.highest, where(m, 'hips').y)
    })
    // Hips must stay under 0.4 m in the last second exactly where a fall is expected; on one leg
    // it keeps standing.
    expect([seen.falls, seen.highest < 0.4]).toEqual([falls, falls > 0])
  })

  it('leaves a limb alone that lies on another floor', () => {
    const m = e.put(whole(3), 0, 0)
    e.live(0.1)
    const piece = e.tear(m, 'upperarm.L')!
    expect(e.horde.limbsNear(m)).toHaveLength(1)
    // Lifts the cut bone by 3 m without moving it sideways, so height alone decides.
    piece.bones[piece.cut.bi]!.position.y += 3
    expect(e.horde.limbsNear(m)).toHaveLength(0)
  })

  it('drags an arm that stands in for a leg, and drops it when it leaves the world', () => {
    const [m, giver] = [e.put(whole(3), 0, 0), e.put(whole(2), -0.7, 0)]
    const own = m.style.stiffK
    e.live(0.1)
    lose(m, 'thigh.L', 'thigh.R')
    kill(m)
    const arm = e.tear(giver, 'upperarm.L')!
    giver.busy = 'grab'
    expect(e.live(12, () => m.reasm!.grafts.length)).toBe(true)
    expect([m.reasm!.grafts[0].text, m.style.stiffK]).toEqual(['bras greffé comme jambe', 0.95])
    arm.kick(new Vector3(), new Vector3(0, -1, 0))
    // No time passes after the kick: losing the graft must give back its own stiffness at once.
    expect(m.style.stiffK).toBe(own)
    expect(e.live(12, () => arm.hold)).toBe(true)
    // Retired while it holds the arm, so both hold and claim must be given up, or the limb would
    // stay bound to a monster that is gone.
    e.horde.retire(m)
    expect([arm.hold, arm.claim]).toEqual([null, null])
  })

  it('tears from a neighbour what it needs to stand', () => {
    const [m, donor] = [e.put(whole(3), 0, 0), e.put(whole(2), 0.8, 0)]
    e.live(0.1)
    lose(m, 'thigh.L', 'thigh.R')
    lose(donor, 'upperarm.L', 'upperarm.R', 'head', 'shin.R')
    kill(m)
    e.live(2)
    // The donor has lost its right shin, so the left leg is the one taken. That leaves the donor
    // unable to rise.
    expect(e.horde.reassemble()).toEqual([{ id: 1, from: 2, parts: ['thigh.L'] }])
    expect([line(donor).text.split(' · ')[0], e.horde.reasm.force]).toEqual(['#2 dépecé par #1', false])
    expect(e.live(20, () => m.state === 'chase')).toBe(true)
    expect([e.horde.reasm.legs(m), e.horde.reasm.canRise(donor), donor.busy]).toEqual([1, false, null])
  })

  it('leaves the dead lying among mortals, until the game raises them', () => {
    e.horde.immortal = false
    const m = e.put(whole(3), 0, 0)
    e.live(0.1)
    e.tear(m, 'forearm.L')
    kill(m)
    e.live(14)
    expect(line(m).text).toBe('#1 à terre (mort) · sans bras G')
    // The second call is refused because the first has already begun to raise it.
    expect([e.horde.rise(m), e.horde.rise(m)]).toEqual([true, false])
    e.live(3.2)
    expect(e.horde.standing(m)).toBe(true)
  })
})

describe('a grab', () => {
  const veins = () => Math.max(...patchOf(e.dada.mesh.material, 'veines')!.uniforms!.uInfK.value)
  const seize = (feed = false) => {
    const m = e.put(2, 0, 0.8, Math.PI)
    e.live(0.1)
    expect(e.infest.grab(m, { feed })!.links).toHaveLength(3)
    return m
  }

  it('drains once its ligaments are in, and leaves stubs and fading veins when it is broken', () => {
    const { infest } = e
    const m = seize()
    // No ligament is in yet, so the drain is 0, and a monster that already holds cannot grab
    // again.
    expect([infest.drain(), infest.grab(m), m.state]).toEqual([0, null, 'grab'])
    e.live(2)
    // One link that is in suffices for the grip's whole rate, which is drawn from 4 to 8 a second.
    expect([infest.drain() >= 4, veins()]).toEqual([true, 1])
    // Taken before the release, which removes the grip and empties its links.
    const { anchor, id } = infest.first()!.links[0]
    const end = m.tendrils.bridges.get(id)!.tubes[0].x.at(-1)!
    expect(end.distanceTo(anchor.getWorldPosition(new Vector3()))).toBeLessThan(0.01)

    const near = m.c.root.position.z
    infest.release(m, 'struggle')
    // Lasts as long as the shove, which fades linearly from 1.6 m/s over 0.35 s, about 0.28 m in
    // all.
    e.live(0.35)
    expect(m.c.root.position.z - near).toBeGreaterThan(0.08)
    expect([infest.stats().stubs, infest.canGrab(m), m.state]).toEqual([3, false, 'chase'])
    // Outlasts the longest cooldown, 6 s, as well as the stubs and the veins.
    e.live(10)
    expect([infest.stats().stubs, infest.canGrab(m), veins(), anchor.parent]).toEqual([0, true, 0, null])
  })

  it.each([
    ['snap', () => e.dada.root.position.set(0, 0, -2)],
    ['shot', (m: MonsterRecord) => e.horde.hurt(m.shooter, e.dada.root.position)],
    ['down', kill],
    ['gone', (m: MonsterRecord) => e.horde.retire(m)],
  ])('ends: %s', (why, cause) => {
    const m = seize()
    e.live(1)
    cause(m)
    e.live(0.1)
    expect([e.infest.held, e.infest.last?.why, m.busy]).toEqual([false, why, null])
  })

  it('drains nothing from the dead, and clears without a trace', () => {
    const m = seize(true)
    e.live(2)
    // Two seconds suffice for links to be in, as above, so the 0 comes from the rate of a feeding
    // grip.
    expect(e.infest.drain()).toBe(0)
    e.infest.clear()
    expect([e.infest.stats().stubs, veins(), m.busy, m.tendrils.bridges.size]).toEqual([0, 0, null, 0])
  })

  it('is refused from afar, and changes nothing', () => {
    const m = e.put(2, 0, 3, Math.PI)
    // `undefined` rather than null shows that `busy` was never written: the refusal comes before
    // the brain or the record is touched.
    expect([e.infest.grab(m), m.state, m.busy]).toEqual([null, 'idle', undefined])
  })
})
