/*
 * Lets ragdolls fall in steps of 1/60 s and checks how they start, come to rest, wake and are cut,
 * and then how joint limits turn a rotation back. The bodies are built from one shared mannequin:
 * a clip poses it, `posed` reads its bones in world space, and a ragdoll starts from two such
 * readings. `apply` writes a body back into the same bones, so a test that looks at the skin must
 * do so before the mannequin is posed again.
 */
import { Euler, Quaternion, Vector3 } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { applyPose } from '../../characters/motion/anim'
import { BONES } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { rngOf } from '../../shared/random'
import { lowestVertex } from '../dev/essai-peau'
import { makeMannequin } from '../dev/mannequin'
import type { ShownPose } from '../types'
import { clampEuler } from './joints'
import { brokenJointLimits, jointLimits, Ragdoll } from './ragdoll'
import { UnevenGround } from './ragdoll-ground'
import type { RagdollOptions } from './ragdoll-layout'

const STEP = 1 / 60
const mannequin = makeMannequin({ hat: false })

beforeEach(() => void vi.spyOn(Math, 'random').mockImplementation(rngOf('chutes')))
afterEach(() => void vi.restoreAllMocks())

function pose(character: Character, clip: string, t: number): Pick<ShownPose, 'P' | 'Q'> {
  applyPose(character.bones, clip, t)
  return posed(character)
}

function posed(character: Character): Pick<ShownPose, 'P' | 'Q'> {
  character.root.updateMatrixWorld(true)
  const { bones } = character.skeleton
  return {
    P: bones.map(bone => bone.getWorldPosition(new Vector3())),
    Q: bones.map(bone => bone.getWorldQuaternion(new Quaternion())),
  }
}

/**
 * The two poses lie one frame apart, and their difference gives the body its first speed. The
 * earlier one is taken first, so that the mannequin is left in the later one.
 */
function ragdoll(clip = 'idle', t = 0, options?: RagdollOptions): Ragdoll {
  const before = pose(mannequin, clip, t - STEP)
  const now = pose(mannequin, clip, t)
  const shown = { ...now, Pp: before.P, Qp: before.Q, dt: STEP }
  return new Ragdoll(mannequin, shown, jointLimits, undefined, options)
}

/**
 * The same pose serves as both frames, so nothing moves at the start.
 */
function still(options?: RagdollOptions): Ragdoll {
  const { P, Q } = pose(mannequin, 'rest', 0)
  return new Ragdoll(mannequin, { P, Q, Pp: P, Qp: Q, dt: STEP }, jointLimits, null, options)
}

/** The joints of a body that are past their angles by more than so many radians. */
function bentTooFar({ joints }: Ragdoll, by: number): string[] {
  // The rotation between parent and body is compared with a clamped copy of itself; `clampEuler`
  // changes what it is given, hence the clone. Joints within bounds give an empty list, which
  // `flatMap` drops, so a failing test names the bad ones.
  return joints.flatMap(({ parent, body, limits }) => {
    const turn = parent.R.clone().invert().multiply(body.R)
    const allowed = turn.clone()
    clampEuler(allowed, limits)
    return turn.angleTo(allowed) > by ? body.name : []
  })
}

/** On a stair one in thirty rocks for longer than 8 s; after 10 it is held. */
function comeToRest(body: Ragdoll): void {
  // Stops after 660 steps at the latest without complaint, so callers must check `asleep`
  // themselves where it matters.
  for (let i = 0; i < 60 * 11 && !body.asleep; i++) body.update(STEP)
}

/**
 * Null leaves the body on its plane. The stair rises by 0.17 at each 0.28, so x = 0.3 is at height
 * 0.17 and x = −0.1 at −0.17. That is gentler than the 0.42 in a cell from which `UnevenGround`
 * speaks of a wall.
 */
const GROUNDS: Record<string, ((x: number) => number) | null> = {
  'even ground': null,
  'a slope': x => 0.3 * x,
  'a stair': x => Math.floor(x / 0.28) * 0.17,
}

describe('a falling body', () => {
  it.each(Object.keys(GROUNDS))('comes to rest on %s, whole, and no joint broken', name => {
    const ground = GROUNDS[name]
    // A generator of its own for each ground, so that its falls stay the same whichever other
    // grounds are tested.
    const random = rngOf(name)
    for (const clip of ['idle', 'walk', 'run', 'yell', 'idle2', 'walk_injured']) {
      const body = ragdoll(clip, 2 * random())
      if (ground) body.ground = new UnevenGround(ground)
      const angle = 7 * random()
      // Strengths run from 0.5 to 2, and angles up to 7 cover the full circle.
      body.kill({ dir: new Vector3(Math.cos(angle), 0, Math.sin(angle)), strength: 0.5 + 1.5 * random() })
      comeToRest(body)
      expect(body.asleep, clip).toBe(true)
      // Measured against the evened ground that the body really lies on, not the sharp steps; 2 mm
      // of sinking is let through.
      const heights = body.x.map((x, k) => x.y - body.r[k] - (body.ground?.heightAt(x) ?? 0))
      expect(Math.min(...heights)).toBeGreaterThan(-2e-3)
      // The absolute value makes a link that is squeezed count as much as one that is stretched.
      const stretched = body.links.map(({ a, b, min: d }) => Math.abs(body.x[a].distanceTo(body.x[b]) - d))
      expect(Math.max(...stretched)).toBeLessThan(0.02)
      expect(bentTooFar(body, 0.08)).toEqual([])
      const neck = body.x[body.key.neck]
      expect(neck.y - (ground?.(neck.x) ?? 0)).toBeLessThan(0.5)
    }
  })

  it.each([
    ['the front', 0, -1],
    ['behind', 0, 1],
    ['the side', 1, 0],
    ['nowhere', 0, 0],
  ])('struck from %s lies on its skin, and not folded over its heels', (_, x, z) => {
    for (const t of [0, 0.7, 1.9]) {
      const body = ragdoll('idle', t)
      body.kill({ dir: new Vector3(x, 0, z) })
      comeToRest(body)
      body.apply(mannequin.skeleton.bones)
      const { mesh, bones } = mannequin
      // The skin may sink 3 cm into the ground at most, while the trunk has to come within 4 cm of
      // it: a body propped up on its limbs would fail the second check.
      expect(lowestVertex(mesh)).toBeGreaterThan(-0.03)
      expect(lowestVertex(mesh, /hips|spine/)).toBeLessThan(0.04)
      // The smaller of the two bends is looked at, so one leg may stay folded, but not both.
      expect(Math.min(bones['shin.L'].rotation.x, bones['shin.R'].rotation.x)).toBeLessThan(1.6)
      const [left, right] = ['tibia.L', 'tibia.R'].map(name => body.x[body.key[name]])
      expect(left.distanceTo(right)).toBeGreaterThan(0.05)
    }
  })

  it('that is hardly pushed sinks or tips over where it is, and glides nowhere', () => {
    // Eight directions: the last is 7π/4, about 5.5, and the bound of 6.2 leaves out the full turn
    // even if the sum is slightly off.
    for (let angle = 0; angle < 6.2; angle += Math.PI / 4) {
      const body = still()
      body.kill({ dir: new Vector3(Math.sin(angle), 0, Math.cos(angle)), strength: 0.15, head: 0 })
      // The first second belongs to the fall. Only what the hips travel after it is held against
      // the body.
      for (let i = 0; i < 60; i++) body.update(STEP)
      const { x, z } = body.root.c
      comeToRest(body)
      const { c } = body.root
      expect(Math.hypot(c.x - x, c.z - z), `${angle}`).toBeLessThan(0.55)
      expect(c.y, `${angle}`).toBeLessThan(0.2)
    }
  })

  it('that begins in the ground comes out of it without a leap', () => {
    const body = still()
    body.kill({ dir: new Vector3(0, 0, 1) })
    comeToRest(body)
    body.apply(mannequin.skeleton.bones)
    // Takes a body that already lies and lowers it by 8 cm, so that the new ragdoll begins in the
    // ground and without speed.
    mannequin.bones.hips.position.y -= 0.08
    const { P, Q } = posed(mannequin)
    const sunk = new Ragdoll(mannequin, { P, Q, Pp: P, Qp: Q, dt: STEP }, jointLimits)
    let highest = 0
    for (let i = 0; i < 90; i++) {
      sunk.update(STEP)
      highest = Math.max(highest, sunk.root.c.y)
    }
    // The highest point in a second and a half has to match the height at which the first body
    // rested. Staying sunk would leave it too low, and a leap would carry it too high.
    expect(Math.abs(highest - body.root.c.y)).toBeLessThan(0.02)
  })

  it('starts at rest, or as fast as it moved, up to 4 m/s', () => {
    expect(still().v.every(v => v.length() === 0)).toBe(true)
    const { P, Q } = pose(mannequin, 'rest', 0)
    // 0.2 m in one frame would be 12 m/s, well above the limit of 4.
    const Pp = P.map(p => p.clone().add(new Vector3(0.2, 0, 0)))
    const body = new Ragdoll(mannequin, { P, Q, Pp, Qp: Q, dt: STEP }, jointLimits)
    for (const v of body.v) expect(v.length()).toBeCloseTo(4, 9)
  })

  it('buckles at the knees without a push', () => {
    const body = still()
    body.kill({})
    // Read before any update, so these are the speeds that `kill` itself gives: knees forward,
    // waist down, head untouched.
    expect(body.v[body.key['knee.L']].z).toBeGreaterThan(0.9)
    expect(body.v[body.key.waist].y).toBeCloseTo(-0.6)
    expect(body.v[body.key.top].length()).toBe(0)
  })

  it('wakes from a kick, which moves only what is near', () => {
    const body = still()
    body.asleep = true
    const dir = new Vector3(0, 0, 1)
    // Without a point the kick does nothing. The next one, above the head, wakes the body but
    // reaches no particle; only the third moves something.
    body.kick({ dir })
    expect(body.asleep).toBe(true)
    body.kick({ point: new Vector3(0, 2.2, 0), dir })
    expect([body.asleep, Math.max(...body.v.map(v => v.length()))]).toEqual([false, 0])
    body.kick({ point: body.x[body.key.top].clone(), dir })
    expect(body.v[body.key.top].z).toBeCloseTo(2)
    expect(body.v[body.key['toe.L']].length()).toBe(0)
  })

  it('falls on after a kick that is no number', () => {
    const body = still()
    body.kill({ dir: new Vector3(0, 0, 1) })
    body.kick({ point: body.x[body.key.top].clone(), dir: new Vector3(NaN, 0, 0) })
    for (let i = 0; i < 240; i++) body.update(STEP)
    // One NaN would spread through links and joints, so the rotation of each segment is looked at
    // after four seconds.
    expect(body.bodies.every(({ R }) => Number.isFinite(R.w))).toBe(true)
    expect(body.x[body.key.neck].y).toBeLessThan(0.5)
  })

  it('ends in a stump where a part came off, and the part falls by itself', () => {
    const [C, F] = [new Vector3(0.33, 1.03, -0.01), new Vector3(0.33, 1.03, 0.03)]
    const cut = { bone: 'forearm.L', C, F, r: 0.03 }
    // A cut without `piece` keeps the stump: the forearm still hangs on the elbow but loses its
    // wrist, and the hand goes with it.
    const body = still({ cuts: [cut] })
    expect(body.B['hand.L']).toBeUndefined()
    expect(body.B['forearm.L'].pivot).toBe(body.key['elbow.L'])
    expect(body.key['cut:forearm.L']).toBeDefined()
    expect(body.key['wrist.L']).toBeUndefined()

    const only = new Set(['forearm.L', 'hand.L'])
    // The same cut seen from the other side: the forearm becomes a root without a parent, and the
    // hand stays on it.
    const piece = still({ only, cuts: [{ ...cut, piece: true }] })
    expect(piece.bodies.map(part => part.name)).toEqual([...only])
    expect(piece.root.name).toBe('forearm.L')
    piece.push(new Vector3(0.5, 0.3, 0), 3)
    comeToRest(piece)
    expect(piece.asleep).toBe(true)
    expect(piece.x[piece.key['wrist.L']].y).toBeLessThan(0.1)
  })

  it('puts its bones where its parts are', () => {
    const body = ragdoll('run', 0.2)
    body.kill({ dir: new Vector3(1, 0, 0) })
    for (let i = 0; i < 40; i++) body.update(STEP)
    body.apply(mannequin.skeleton.bones)
    mannequin.root.updateMatrixWorld(true)
    // Each bone begins at the joint that its segment shares with the one above, so its origin
    // should be at that particle.
    for (const [bone, particle] of [
      ['spine', 'waist'],
      ['head', 'neck'],
      ['forearm.L', 'elbow.L'],
      ['foot.R', 'ankle.R'],
    ]) {
      const at = mannequin.bones[bone].getWorldPosition(new Vector3())
      expect(at.distanceTo(body.x[body.key[particle]]), bone).toBeLessThan(0.03)
    }
  })
})

describe('joint limits', () => {
  it('mirror from left to right, and widen where a joint is broken', () => {
    expect(jointLimits('thigh.R')).toEqual({ x: [-1.5, 0.45], y: [-0.45, 0.45], z: [-0.6, 0.2] })
    expect(jointLimits('hips')).toBeNull()
    expect(brokenJointLimits('shin.R')).toEqual({ x: [0, 2.3], y: [-0.6, 0.6], z: [-0.8, 0.8] })
  })

  // −3.3 is the same turn as 2.98. Clamped as a plain number, that would end at 0, though −2.5 is
  // only 0.8 away round the circle. In the last row y = 1.7 is past π/2, where the rotation can
  // also be written with y = 1.44 and the other two angles half a turn on.
  it.each([
    // Past half a turn the nearer end counts, and beyond the pole the same rotation has other angles.
    ['forearm.L', [-3.3, 0, 0], [-2.5, 0, 0]],
    ['forearm.L', [0.4, 0, 0], [0, 0, 0]],
    ['hand.R', [0.2, 0.1, 0.9], [0.2, 0.1, 0.9]],
    ['shin.L', [1.2, 1.7, 0], [1.2, 0.12, 0]],
  ])('turn %s back from %j to %j', (bone, from, to) => {
    const q = new Quaternion().setFromEuler(new Euler(...(from as [number, number, number])))
    const wanted = new Quaternion().setFromEuler(new Euler(...(to as [number, number, number])))
    clampEuler(q, jointLimits(bone)!)
    // Rotations are compared rather than angles, as different angles can stand for one rotation.
    expect(q.angleTo(wanted)).toBeLessThan(1e-6)
  })

  it('cover every bone of a ragdoll', () => {
    const named = BONES.filter(({ name }) => /^(upperarm|forearm|hand|thigh|shin|foot)/.test(name))
    expect(named.map(({ name }) => jointLimits(name)).includes(null)).toBe(false)
  })
})
