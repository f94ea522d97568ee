/*
 * Drives a HitReactor on a whole body step by step and mostly measures where bones and skin end up
 * in the world. One helper builds the body and keeps a clock for it: each step writes a clip's
 * pose first and lets the reactor update after it, the order that the reactor relies on. Hits,
 * falls and deaths are only queued when they are called, so the body moves at the next step that
 * may act on them. Chance comes from a seeded generator that is set anew before each test, which
 * keeps the runs alike.
 */
import { Plane, Quaternion, Vector3 } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { buildCharacter, prepareSpec } from '../../characters/index'
import { applyPose } from '../../characters/motion/anim'
import { BONE_INDEX } from '../../characters/rig'
import { createDefaultSpec } from '../../characters/spec'
import { rngOf } from '../../shared/random'
import { setObstacleFinder } from '../blood/obstacles'
import { lowestVertex } from '../dev/essai-peau'
import { makeMannequin } from '../dev/mannequin'
import type { CutPlane } from '../types'
import { chainImpulse } from './chains'
import { HitReactor } from './reactor'

const STEP = 1 / 60
const AHEAD = new Vector3(0, 0, 1)

beforeEach(() => void vi.spyOn(Math, 'random').mockImplementation(rngOf('réactions')))
afterEach(() => void vi.restoreAllMocks())

function somebody(character = makeMannequin({ hat: false })) {
  const reactor = new HitReactor(character)
  const at = (bone: string) => {
    character.root.updateMatrixWorld(true)
    return character.bones[bone].getWorldPosition(new Vector3())
  }
  let t = 0
  const live = (seconds: number, each = () => {}) => {
    // The clock goes on from one call to the next, so the clips don't start over. Half a step is
    // taken off the end so that rounding in the sum can't add one step too many.
    for (const end = t + seconds; t < end - STEP / 2; t += STEP) {
      applyPose(character.bones, reactor.state === 'up' ? 'idle' : 'rest', t)
      reactor.update(STEP)
      each()
    }
  }
  const strike = (bone: string, strength = 1, dir = new Vector3(0, 0, -1)) =>
    reactor.hit({ bone, point: at(bone).add(new Vector3(0.02, -0.03, 0)), dir, strength })
  return { character, reactor, at, live, strike }
}

/**
 * The cut runs through one fixed place whatever bone is named. mend() and unmend() know a cut by
 * its `C` object, so a test must keep the result and pass the same one again.
 */
const cutAt = (bone: string, ...below: string[]): CutPlane => {
  const names = new Set([bone, ...below])
  const sub = new Set([...names].map(name => BONE_INDEX[name]))
  const C = new Vector3(0.33, 1.03, -0.01)
  const F = new Vector3(0.33, 1.03, 0.03)
  return {
    bone,
    bi: BONE_INDEX[bone],
    t: 0.5,
    C,
    n: new Vector3(0, -1, 0),
    d: 0,
    sub,
    bones: sub,
    names,
    r: 0.04,
    coreR: 0.02,
    F,
  }
}

describe('a standing body', () => {
  it('sways from a hit while its feet stay, and is still again after 1.8 s', () => {
    const { reactor, at, live } = somebody()
    live(0.2)
    const [foot, head] = [at('foot.L'), at('head')]
    reactor.hit({ bone: 'spine', point: at('head').setZ(0.1), dir: AHEAD.clone().negate(), strength: 1.5 })
    let [slid, swayed] = [0, 0]
    live(0.5, () => {
      slid = Math.max(slid, at('foot.L').distanceTo(foot))
      swayed = Math.max(swayed, at('head').distanceTo(head))
    })
    expect(slid).toBeLessThan(0.01)
    expect(swayed).toBeGreaterThan(0.04)
    live(1.4)
    // Exactly 0, not nearly: the sway has to come to an end, since `active` stays true as long as
    // the sway or a limb's chain is still under way.
    const { hips, spine, head: neck } = reactor.sway.trunk
    for (const { th, om } of [hips, spine, neck, reactor.sway.push]) expect(th.length() + om.length()).toBe(0)
    expect([reactor.active, reactor.state]).toEqual([false, 'up'])
  })

  it('lets the struck part of a limb hang, and never stiffens what is weaker already', () => {
    const { reactor, live, strike } = somebody()
    strike('hand.L')
    live(STEP)
    expect(reactor.chains['arm.L']!.modes).toEqual(['semi', 'limp', 'limp'])
    expect(reactor.chains['arm.R']!.modes).toEqual(['loose', 'loose', 'loose'])
    // The blows come one step apart, while the chain is still young. The last one asks for a
    // `semi` first bone again, yet the `limp` that the blow on the upper arm gave it stays.
    strike('upperarm.L')
    live(STEP)
    strike('forearm.L')
    live(STEP)
    expect(reactor.chains['arm.L']!.modes).toEqual(['limp', 'limp', 'limp'])
  })

  it('moves the end of a bone more than its start', () => {
    const { reactor, live, strike } = somebody()
    strike('upperarm.L')
    live(STEP)
    const chain = reactor.chains['arm.L']!
    for (const [end, share] of [
      [0, 0.3],
      [1, 1],
    ]) {
      // Cleared so that the second case starts from rest like the first. Of a speed of 2, a blow
      // at the bone's start passes on 0.3, which is 0.6, and one at its end the whole 2.
      for (const v of chain.v) v.set(0, 0, 0)
      chainImpulse(chain, { j: 0, point: chain.x[end].clone(), dir: AHEAD, speed: 2 })
      expect(chain.v[1].z).toBeCloseTo(2 * share)
    }
  })

  it('drags a useless arm outside its body, without trembling', () => {
    const { character, reactor, at, live } = somebody()
    expect([reactor.setLimp('spine'), reactor.setLimp('forearm.L')]).toEqual([false, true])
    expect(reactor.arms).toEqual({ L: false, R: true })
    live(2)
    const before = at('hand.L')
    let fastest = 0
    live(1, () => {
      const now = at('hand.L')
      fastest = Math.max(fastest, now.distanceTo(before) / STEP)
      before.copy(now)
    })
    expect(fastest).toBeLessThan(0.2)
    const { t, th, r } = character.parts.torso.project(before)
    expect(t < 0 || r > character.parts.torso.skinR(t, th)).toBe(true)
  })
})

describe('a body that goes down', () => {
  it('stands as it stood while its fall is held up, and falls from there', () => {
    const { character, reactor } = somebody()
    const { quaternion } = character.bones['upperarm.L']
    const frame = (clip: string, holds = false) => {
      applyPose(character.bones, clip, 0)
      reactor.update(STEP, holds)
      return quaternion.clone()
    }
    const stood = frame('yell')
    // Keeps the pose that was shown last. The death itself waits while `holds` is set, so for
    // these frames the body counts as dead without having a corpse.
    reactor.kill({ dir: AHEAD, strength: 0.3 })
    for (let i = 0; i < 6; i++) expect(frame('rest', true).angleTo(stood)).toBeLessThan(0.01)
    expect([reactor.dead, reactor.corpse]).toEqual([true, null])
    expect(frame('rest').angleTo(stood)).toBeLessThan(0.2)
    expect(reactor.corpse).not.toBeNull()
  })

  it('falls, turns over, crawls on, and dies where it lies', () => {
    const { reactor, at, live } = somebody()
    live(0.1)
    reactor.fall({ point: at('spine'), dir: AHEAD })
    reactor.fall({ point: at('spine'), dir: AHEAD, strength: 9 })
    // The second fall is ignored because one is due already: the strength is half of the first
    // one's 1, not half of 9.
    expect([reactor.down, reactor.dead, reactor.killQ?.strength]).toEqual([true, false, 0.5])
    const states = new Set<string>()
    let lowest = 0
    live(6, () => {
      states.add(reactor.state)
      for (const bone of ['hips', 'head', 'hand.L', 'shin.R', 'foot.L']) lowest = Math.min(lowest, at(bone).y)
    })
    expect([...states]).toEqual(['fall', 'turn', 'crawl'])
    expect(lowest).toBeGreaterThan(-0.01)
    const lying = at('hips')
    reactor.expire()
    live(2)
    expect(reactor.state).toBe('dead')
    expect(at('hips').distanceTo(lying)).toBeLessThan(0.15)
  })

  it.each([
    ['back', 0, -1],
    ['side', 1, 0],
    ['belly', 0, 1],
  ])('thrown on its %s rolls over along the ground, its limbs above it', (_, x, z) => {
    const { character, reactor, at, live } = somebody()
    live(0.1)
    reactor.fall({ dir: new Vector3(x, 0, z), strength: 2 })
    // Without strength a fallen body doesn't turn over, so it can come to rest as it was thrown.
    // Giving the strength back lets the turn begin at the next step.
    reactor.vigor = 0
    live(3)
    reactor.vigor = 1
    let [trunk, limbs, frames] = [-Infinity, Infinity, 0]
    live(1.4, () => {
      if (reactor.state !== 'turn' || ++frames % 4) return
      trunk = Math.max(trunk, lowestVertex(character.mesh, /hips|spine|head/))
      for (const bone of ['forearm', 'hand', 'shin', 'foot'])
        limbs = Math.min(limbs, at(`${bone}.L`).y, at(`${bone}.R`).y)
    })
    expect(frames).toBeGreaterThan(70)
    expect(trunk).toBeLessThan(0.12)
    expect(limbs).toBeGreaterThan(0)
  })

  it.each([0.35, 0.6])('lies before the walls of a corner, %d m behind it and beside it', away => {
    const { character, reactor, at, live } = somebody()
    character.root.position.set(3, 0, -2)
    character.root.rotation.y = 2
    character.root.updateMatrixWorld(true)
    const walls = [new Vector3(0, 0, 1), new Vector3(1, 0, 0)].map(inwards => {
      const normal = inwards.transformDirection(character.root.matrixWorld)
      // Puts the plane `away` from the root, with the root on the side that the normal points to:
      // the normal's product with the root's position plus this constant gives back `away`.
      return new Plane(normal, away - normal.dot(character.root.position))
    })
    // Set before the blow, since a corpse gets walls only if there is a finder at the moment it is
    // made. The finder isn't tied to this body, so it is taken away again below.
    setObstacleFinder((ray, far) => {
      const hits = walls.map(wall => ({ wall, distance: ray.distanceToPlane(wall) ?? Infinity }))
      const [{ wall, distance }] = hits.sort((a, b) => a.distance - b.distance)
      return distance < far ? { distance, normal: wall.normal, point: ray.at(distance, new Vector3()) } : null
    })
    live(0.1)
    reactor.kill({ dir: new Vector3(-0.5, 0, -1).normalize() })
    live(8)
    setObstacleFinder(null)
    expect(reactor.corpse!.asleep).toBe(true)
    expect(at('hips').y).toBeLessThan(0.4)
    const { mesh } = character
    const skin = new Vector3()
    let deepest = 0
    // Goes over the skin as the bones bend it, not over the joints, since a joint can be clear of
    // a wall while the flesh round it isn't. The world matrices are fresh from at() just above.
    for (let i = 0; i < mesh.geometry.attributes.position.count; i++) {
      mesh.localToWorld(mesh.getVertexPosition(i, skin))
      for (const wall of walls) deepest = Math.max(deepest, -wall.distanceToPoint(skin))
    }
    expect(deepest).toBeLessThan(0.04)
  })

  it('stays down without strength, and a death replaces a fall that is due', () => {
    const { reactor, live } = somebody()
    reactor.vigor = 0
    reactor.fall({ dir: AHEAD })
    live(4)
    expect(reactor.state).toBe('fall')
    reactor.expire()
    // The body lies in a ragdoll already, so expire() only changes the state, and the same ragdoll
    // goes on sleeping.
    expect([reactor.state, reactor.corpse!.asleep]).toEqual(['dead', true])

    const other = somebody().reactor
    other.fall({ dir: AHEAD })
    other.kill({ dir: AHEAD })
    other.fall({ dir: AHEAD })
    expect([other.dead, other.down, other.killQ?.dead]).toEqual([true, false, true])
  })

  it('rises from where it lies, on its feet and never through the ground', () => {
    // In shoes, whose soles lie well below the joints of the foot.
    const { character, reactor, at, live } = somebody(buildCharacter(prepareSpec(createDefaultSpec('male'))))
    live(0.1)
    reactor.kill({ dir: AHEAD })
    live(3)
    const lying = at('hips')
    reactor.rise()
    live(STEP)
    expect(at('hips').distanceTo(lying)).toBeLessThan(0.05)
    let [lowest, soles] = [Infinity, Infinity]
    live(2.6, () => {
      soles = Math.min(soles, lowestVertex(character.mesh, /foot/))
      lowest = Math.min(lowest, at('hand.L').y, at('foot.R').y, at('head').y)
    })
    expect(lowest).toBeGreaterThan(0.01)
    expect(soles).toBeGreaterThan(-0.025)
    expect(reactor.state).toBe('up')
    expect(at('head').y).toBeGreaterThan(1.4)
  })

  it.each([
    ['a slope', (z: number) => -0.3 * z],
    ['stairs', (z: number) => -0.17 * Math.floor(z / 0.28)],
  ])('rises on %s without a jump, and ends on the ground', (_, ground) => {
    const { character, reactor, at, live } = somebody()
    // Both grounds fall away ahead: at z = 0.6 the slope is at -0.18 and the stairs at -0.17 * 2 =
    // -0.34.
    reactor.groundAt = (_x, z) => ground(z)
    live(0.1)
    reactor.kill({ dir: AHEAD, strength: 2 })
    live(5)
    let before = at('hips')
    // Makes sure that the body came to lie at another height than the one it stood at, without
    // which the checks below would prove little.
    expect(Math.abs(ground(before.z))).toBeGreaterThan(0.1)
    const shift = before.clone().setY(0)
    character.root.position.copy(shift).setY(ground(shift.z))
    // The root moves under the body and the same shift goes to rise(), so the hips must stay put
    // in the world. `before` was taken ahead of the move, so the first step is part of the check.
    reactor.rise({ shift })
    let longest = 0
    live(2.7, () => {
      longest = Math.max(longest, at('hips').distanceTo(before))
      before = at('hips')
    })
    expect(longest).toBeLessThan(0.1)
    expect(Math.abs(at('foot.L').y - ground(shift.z))).toBeLessThan(0.15)
  })

  it('stays where it is when its root is moved under it while it crawls', () => {
    const { character, reactor, at, live } = somebody()
    live(0.1)
    reactor.fall({ dir: AHEAD })
    live(6)
    expect(reactor.state).toBe('crawl')
    const bones = ['hips', 'hand.L', 'hand.R', 'foot.L']
    const before = bones.map(at)
    // Taken out as numbers, because shift() changes the position in place. What the reactor
    // remembers goes back by as much as the root goes forward; the small allowance below leaves
    // room for one step of crawling.
    const { x, z } = reactor.crawl.pos
    reactor.shift(x, z)
    character.root.position.set(x, 0, z)
    live(STEP)
    for (const [i, bone] of bones.entries()) expect(at(bone).distanceTo(before[i]), bone).toBeLessThan(0.04)
  })

  it('loses what is cut off, and gets it back once', () => {
    const { character, reactor, live } = somebody()
    const cut = cutAt('forearm.L', 'hand.L', 'fingers.L')
    reactor.kill({ dir: AHEAD })
    live(0.3)
    reactor.sever(cut)
    live(0.3)
    expect(reactor.corpse!.key['wrist.L']).toBeUndefined()
    expect(character.bones['hand.L'].quaternion.equals(new Quaternion())).toBe(true)
    expect(reactor.ghost).toEqual(new Set([BONE_INDEX['hand.L'], BONE_INDEX['fingers.L']]))
    reactor.mend(cut)
    expect([reactor.cuts.length, reactor.ghost.size]).toEqual([0, 0])
    expect(reactor.corpse!.key['wrist.L']).toBeDefined()
    reactor.unmend(cut)
    reactor.unmend(cut)
    expect(reactor.cuts.length).toBe(1)
    reactor.revive()
    expect([reactor.state, reactor.cuts.length, reactor.corpse]).toEqual(['up', 0, null])
  })
})
