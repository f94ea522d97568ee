// Breasts and hair swing behind the body as damped springs; hair is then pushed out of neck, trunk and arms.
// The owner of a character updates its jiggle once a frame, after posing.

import { type Bone, Quaternion, Vector3 } from 'three'
import { damp } from '../../shared/maths'
import type { HairCollision, Jiggle, SpringSettings } from '../types'

const STEPS_PER_SECOND = 240
const LONGEST_STEP = 0.05
const SWEEPS = 4
/** At which the hair follows its collisions: a step of the body frees one strand and catches the next at once. */
const EASE = 12
/** Farthest that the collisions may move a hair bone, metres. */
const LARGEST_PUSH = 0.25
const HAIR_BONES = ['hair.1', 'hair.2', 'lock.L', 'lock.R'] as const

interface Spring {
  bone: Bone
  k: number
  c: number
  gain: number
  max: number
  p: Vector3 | null
  v: Vector3
}

const _anchor = new Vector3()
const _offset = new Vector3()
const _toParent = new Quaternion()

/** Spring bones of a character; null when none of the springs has its bone. */
export function createJiggle(
  bones: Record<string, Bone>,
  springs: readonly SpringSettings[],
  hair: HairCollision | null = null,
): Jiggle | null {
  const list = springs.filter(s => bones[s.name])
  if (!list.length) return null
  const masses = list.map((s): Spring => {
    const k = (2 * Math.PI * s.f) ** 2
    const c = 2 * s.zeta * Math.sqrt(k)
    return { bone: bones[s.name], k, c, gain: s.gain, max: s.max, p: null, v: new Vector3() }
  })
  const collide = hair ? hairPass(bones, hair) : null
  return {
    names: list.map(s => s.name),
    reset() {
      for (const m of masses) m.p = null
      collide?.(null)
    },
    update(dt) {
      if (!(dt > 0)) return
      const step = Math.min(dt, LONGEST_STEP)
      for (const m of masses) swing(m, step)
      collide?.(step)
    },
  }
}

/** Springs of a chest; `amount` goes from 0 to 1. */
export function breastSprings(amount: number): SpringSettings[] {
  if (!(amount > 0.01)) return []
  return ['breast.L', 'breast.R'].map(name => ({
    name,
    f: 4.5 - 2 * amount,
    zeta: 0.15,
    gain: 0.6 + 0.8 * amount,
    max: 0.01 + 0.04 * amount,
  }))
}

/** Where a bone stands at rest: noted by the first pose, or here when nothing posed it yet. */
function restOf(bone: Bone): Vector3 {
  bone.userData.rest ??= bone.position.clone()
  return bone.userData.rest
}

function swing(m: Spring, dt: number): void {
  const parent = m.bone.parent!
  parent.updateWorldMatrix(true, false)
  const rest = restOf(m.bone)
  const anchor = _anchor.copy(rest).applyMatrix4(parent.matrixWorld)
  if (!m.p) {
    m.p = anchor.clone()
    m.v.set(0, 0, 0)
  }
  const { p, v } = m
  const n = Math.ceil(STEPS_PER_SECOND * dt)
  const h = dt / n
  for (let i = 0; i < n; i++) {
    v.x -= m.k * h * (p.x - anchor.x)
    v.y -= m.k * h * (p.y - anchor.y)
    v.z -= m.k * h * (p.z - anchor.z)
    v.multiplyScalar(1 - m.c * h)
    p.addScaledVector(v, h)
  }
  const offset = _offset.copy(p).sub(anchor).multiplyScalar(m.gain)
  const length = offset.length()
  if (length > 1e-6) offset.multiplyScalar((m.max * Math.tanh(length / m.max)) / length)
  offset.applyQuaternion(parent.getWorldQuaternion(_toParent).invert())
  m.bone.position.copy(rest).add(offset)
}

interface Capsule {
  chain: Bone[]
  /** The upper arm that this forearm hangs from. */
  above: Capsule | null
  a: Vector3
  b: Vector3
  r: number
  start: Vector3
  end: Vector3
  middle: Vector3
  bound: number
}

/** What pushes the hair out of the body, or with null forgets how far it did; null when there is no hair bone. */
function hairPass(bones: Record<string, Bone>, hair: HairCollision): ((step: number | null) => void) | null {
  const head = bones.head
  const hairBones = HAIR_BONES.map(name => bones[name] as Bone | undefined)
  if (!head || hairBones.every(b => !b)) return null

  const { samples, neck, back, side, gap } = hair
  const moved = HAIR_BONES.map(() => new Vector3())
  const pushed = HAIR_BONES.map(() => new Vector3())
  const eased = HAIR_BONES.map(() => new Vector3())
  let fresh = true
  const margin = { margin: gap }
  const trunk = { margin: gap, da: 0.07 }
  const upward = { margin: gap, max: 0.03 }

  const capsules: Capsule[] = []
  for (const limb of hair.limbs) {
    const chain = limb.bones.map(name => bones[name])
    if (chain.some(b => !b)) continue
    const above = capsules.find(c => chain.length === 2 && c.chain.length === 1 && c.chain[0] === chain[0])
    capsules.push({
      chain,
      above: above ?? null,
      a: new Vector3().copy(limb.a),
      b: new Vector3().copy(limb.b),
      r: limb.r,
      start: new Vector3(),
      end: new Vector3(),
      middle: new Vector3(),
      bound: 0,
    })
  }

  const turn = new Quaternion()
  const unturn = new Quaternion()
  const arm = new Quaternion()
  const X = new Vector3()
  const S = new Vector3()
  const push = new Vector3()
  const near = new Vector3()
  const axis = new Vector3()

  /** Where a sample is now: before the head's turn in X, after it in S. */
  const locate = (i: number) => {
    const wA = samples[i + 3]
    const wB = samples[i + 4]
    const lock = samples[i + 5]
    X.set(samples[i], samples[i + 1], samples[i + 2])
    const first = lock ? lock + 1 : 0
    X.addScaledVector(moved[first], wA).addScaledVector(pushed[first], wA)
    if (!lock) X.addScaledVector(moved[1], wB).addScaledVector(pushed[1], wB)
    S.copy(X).sub(neck).applyQuaternion(turn).add(neck)
  }
  /** Gives the correction in `push` to the bone that carries the sample. */
  const correct = (i: number) => {
    const wB = samples[i + 4]
    const lock = samples[i + 5]
    if (!lock && wB >= 0.5) pushed[1].addScaledVector(push, 1 / wB)
    else pushed[lock ? lock + 1 : 0].addScaledVector(push, 1 / Math.max(samples[i + 3], 0.5))
    locate(i)
  }

  const outOfNeck = (i: number): boolean => {
    const dx = X.x - neck.x
    const dz = X.z - neck.z
    const rho = Math.sqrt(dx * dx + dz * dz)
    if (rho <= 1e-4 || hair.neckRadial.beyond(X.y, rho, gap)) return false
    const s = hair.neckRadial(X.y, Math.atan2(dx, dz), margin) - rho
    if (s <= 0) return false
    push.set((dx / rho) * s, 0, (dz / rho) * s)
    correct(i)
    return true
  }
  const outOfTrunk = (i: number): boolean => {
    const dx = S.x - neck.x
    const dz = S.z - neck.z
    const rho = Math.sqrt(dx * dx + dz * dz)
    if (rho <= 1e-4 || hair.radial.beyond(S.y, rho, gap)) return false
    const azimuth = Math.atan2(dx, dz)
    let s = hair.radial(S.y, azimuth, trunk) - rho
    if (s <= 0) return false
    push.set(dx / rho, 0, dz / rho)
    if (samples[i + 6]) {
      const across = dx * side.x + dz * side.z
      const behind = hair.depth(S.y, across, margin) - (dx * back.x + dz * back.z)
      if (behind < s) {
        s = behind
        push.copy(back)
      }
    }
    if (!samples[i + 5]) {
      const up = hair.radial.up(S.y, azimuth, rho, upward)
      if (up < s) {
        s = up
        push.set(0, 1, 0)
      }
    }
    if (s <= 0) return false
    push.multiplyScalar(s).applyQuaternion(unturn)
    correct(i)
    return true
  }
  const outOfArm = (i: number, c: Capsule): boolean => {
    if (S.distanceToSquared(c.middle) > c.bound) return false
    axis.copy(c.end).sub(c.start)
    const along = near.copy(S).sub(c.start).dot(axis) / Math.max(axis.lengthSq(), 1e-12)
    near.copy(c.start).addScaledVector(axis, Math.min(1, Math.max(0, along)))
    push.copy(S).sub(near)
    const d = push.length()
    const wanted = c.r + gap
    if (d < 1e-4 || d >= wanted) return false
    push.multiplyScalar((wanted - d) / d).applyQuaternion(unturn)
    correct(i)
    return true
  }

  return step => {
    if (step === null) {
      fresh = true
      return
    }
    turn.copy(head.quaternion)
    unturn.copy(turn).invert()
    hairBones.forEach((bone, b) => {
      if (bone) moved[b].copy(bone.position).sub(restOf(bone))
      else moved[b].set(0, 0, 0)
      pushed[b].set(0, 0, 0)
    })
    for (const c of capsules) {
      arm.identity()
      for (const bone of c.chain) arm.multiply(bone.quaternion)
      c.start.copy(c.above ? c.above.end : c.a)
      c.end.copy(c.b).sub(c.a).applyQuaternion(arm).add(c.start)
      c.middle.copy(c.start).add(c.end).multiplyScalar(0.5)
      c.bound = (c.end.distanceTo(c.start) / 2 + c.r + gap) ** 2
    }
    for (let sweep = 0; sweep < SWEEPS; sweep++) {
      let any = false
      for (let i = 0; i + 6 < samples.length; i += 7) {
        locate(i)
        if (outOfNeck(i)) any = true
        if (outOfTrunk(i)) any = true
        for (const c of capsules) if (outOfArm(i, c)) any = true
      }
      if (!any) break
    }
    const share = fresh ? 1 : damp(EASE, step)
    fresh = false
    hairBones.forEach((bone, b) => {
      bone?.position.add(eased[b].lerp(pushed[b].clampLength(0, LARGEST_PUSH), share))
    })
  }
}
