// A standing human's pose: the clip that his speed asks for, and over it his fear, layer upon layer.
import { Vector3 } from 'three'
import { applyPose, GAIT_SPEEDS } from '../../characters/motion/anim'
import { angleDelta, clamp, damp } from '../../shared/maths'
import { between } from '../../shared/random'
import { type Bones, slerpBoneToEuler as bring, SIDES, rotateBoneByEuler as turn } from '../bones'
import { bearing } from '../monsters/senses'
import type { CivilianRecord } from '../types'
import { isCrippled } from './legs'
import { CIVILIAN_THRESHOLDS, JOG } from './mind'

/** Speeds at which the clips play at their own rate. */
const CIVILIAN_GAIT = { walk: 1.25, run: 3.2 }
/** Seconds of the startle. */
const CIVILIAN_FLINCH = 0.55
const CIVILIAN_JOLT = { w: 16, zeta: 0.3 }
/** A layer weaker than this is left out. */
const FAINT = 0.01

const _kick = new Vector3()

/** `time` is the manager's, for what trembles. */
export function pose(h: CivilianRecord, step: number, time: number): void {
  const { c, shooter } = h
  const { clip, rate } = clipFor(h)
  h.animT += step * rate * shooter.cadence
  applyPose(c.bones, shooter.gait(clip, h.animT), h.animT)
  shooter.gaits?.apply(c.bones, step)
  layers(h, step, time)
}

const _choice = { clip: '', rate: 1 }
function play(clip: string, rate: number): typeof _choice {
  _choice.clip = clip
  _choice.rate = rate
  return _choice
}

/** Good until the next call. */
export function clipFor(h: CivilianRecord): typeof _choice {
  if (h.v > 0.08) {
    if (isCrippled(h)) return play('walk', h.v / GAIT_SPEEDS.walk_injured)
    return h.v > JOG ? play('run', h.v / CIVILIAN_GAIT.run) : play('walk', h.v / CIVILIAN_GAIT.walk)
  }
  // Turning, he steps on the spot.
  if (Math.abs(h.yawRate) > 0.35) return play('walk', 0.45)
  return play(h.state === 'idle' && !h.wary ? 'idleAuto' : 'idle', 1)
}

function layers(h: CivilianRecord, step: number, time: number): void {
  const { k, state } = h
  const { bones } = h.c
  const share = damp(6, step)
  k.alert += share * (Number(state === 'alert') - k.alert)
  k.cower += share * (Number(state === 'cornered') - k.cower)
  k.held += share * (Number(state === 'held') - k.held)
  k.hands += share * (Number(h.aimT > 0 && (state === 'idle' || state === 'alert')) - k.hands)
  k.scream *= Math.exp(-2.5 * step)

  h.look += (clamp(wantedLook(h, step), -1.6, 1.6) - h.look) * damp(5, step)
  turn(bones.spine, 0, 0.35 * h.look)
  turn(bones.head, 0, 0.6 * h.look)
  const alarmed = k.alert * (1 - k.hands)
  if (alarmed > FAINT) alarm(h, alarmed)
  if (k.cower > FAINT) cower(h, k.cower, time)
  if (k.held > FAINT) pushOff(h, k.held, time)
  jolt(h, step)
  if (k.hands > FAINT) handsUp(bones, k.hands)
  if (k.scream > FAINT) turn(bones.head, -0.35 * k.scream)
}

/** The head's turn from the body's heading. */
function wantedLook(h: CivilianRecord, step: number): number {
  const { state, goal, near, t } = h
  if (state === 'alert' && goal) return towards(h, goal) + (t > 1.5 ? 0.8 * Math.sin(1.3 * t) : 0)
  if (state === 'cornered' && near) return Math.sin(0.7 * t) < 0 ? 0.5 : -0.5
  if (state === 'flee' && near) {
    h.glanceT -= step
    if (h.glanceT <= 0) {
      h.glanceT = between(...CIVILIAN_THRESHOLDS.glance)
      h.glance = CIVILIAN_THRESHOLDS.look
    }
    if (h.glance <= 0) return 0
    h.glance -= step
    return towards(h, near.at)
  }
  if (state !== 'idle') return 0
  h.lookT -= step
  if (h.lookT <= 0) {
    h.lookT = between(2.5, 6) * (h.wary ? 0.5 : 1)
    h.lookTo = (Math.random() - 0.5) * (h.wary ? 2.8 : 1.4)
  }
  return h.lookTo
}

function towards({ c: { root } }: CivilianRecord, point: Vector3): number {
  return angleDelta(root.rotation.y, bearing(root.position, point))
}

/** Shoulders up; in the first instant the arms fly before the face. */
function alarm({ c: { bones }, state, t }: CivilianRecord, p: number): void {
  const flinch = state === 'alert' && t < CIVILIAN_FLINCH ? Math.sin((Math.PI * t) / CIVILIAN_FLINCH) : 0
  turn(bones.spine, 0.07 * p + 0.12 * flinch)
  turn(bones.head, 0.18 * flinch)
  for (const { s, upperarm, forearm } of SIDES) {
    bring(bones[upperarm], -0.12, 0, -0.06 * s, 0.6 * p)
    bring(bones[forearm], -0.45, 0, 0, 0.6 * p)
    if (flinch > FAINT) {
      bring(bones[upperarm], -1.05, 0, -0.32 * s, flinch * p)
      bring(bones[forearm], -1.95, 0, 0, flinch * p)
    }
    bones[upperarm].position.y += 0.012 * p
  }
}

/** Down on his heels, trembling, the arms over the head. */
function cower(h: CivilianRecord, w: number, time: number): void {
  const { bones } = h.c
  crouch(h, 0.95, 1.9, w)
  turn(bones.spine, (0.5 + 0.02 * Math.sin(41 * time)) * w, 0.015 * Math.sin(37 * time) * w)
  turn(bones.head, 0.35 * w)
  for (const { s, upperarm, forearm, hand } of SIDES) {
    bring(bones[upperarm], -1.45, 0, -0.42 * s, w)
    bring(bones[forearm], -2.05, 0, 0, w)
    bring(bones[hand], 0.3, 0, 0, w)
  }
}

/** Thrown back and sobbing, each in his own rhythm, the hands against what holds him. */
function pushOff(h: CivilianRecord, w: number, time: number): void {
  const { bones } = h.c
  crouch(h, 0.25, 0.5, w)
  turn(bones.spine, -0.22 * w)
  turn(bones.head, -(0.45 + 0.15 * Math.max(0, Math.sin(2.3 * time + 9 * h.run))) * w)
  for (const { s, upperarm, forearm, hand } of SIDES) {
    bring(bones[upperarm], -1.35, 0, -0.1 * s, w)
    bring(bones[forearm], -0.3, 0, 0, w)
    bring(bones[hand], -0.5, 0, 0, w)
  }
}

function jolt({ c: { bones }, state, jolt: spring }: CivilianRecord, step: number): void {
  const { th, om } = spring
  const { w, zeta } = CIVILIAN_JOLT
  if (state === 'held') spring.next -= step
  if (state === 'held' && spring.next <= 0) {
    spring.next = between(0.2, 0.55)
    om.add(_kick.set((Math.random() < 0.5 ? -1 : 1) * between(0.8, 2.6), between(-2, 2), between(-1.8, 1.8)))
  }
  // A longer step would let the spring run away.
  const dt = Math.min(step, 1 / 30)
  om.addScaledVector(th, -w * w * dt).multiplyScalar(Math.max(0, 1 - 2 * zeta * w * dt))
  const { x, y, z } = th.addScaledVector(om, dt)
  if (th.manhattanLength() <= 1e-4) return
  turn(bones.spine, x, y, z)
  turn(bones.head, 0.6 * x, 0.6 * y, 0.6 * z)
  for (const { upperarm } of SIDES) turn(bones[upperarm], 0.25 * x, 0.25 * y, 0.25 * z)
}

function handsUp(bones: Bones, w: number): void {
  for (const { s, upperarm, forearm } of SIDES) {
    bring(bones[upperarm], -0.25, 0, 1.25 * s, w)
    bring(bones[forearm], 0, 0, 1.4 * s, w)
  }
}

/** Bends hips by `a` and knees by `b`, and sinks so far that the feet stay on the ground. */
function crouch(h: CivilianRecord, a: number, b: number, w: number): void {
  const { bones, rig } = h.c
  h.legs ??= [rig.J.hip_L.distanceTo(rig.J.knee_L), rig.J.knee_L.distanceTo(rig.J.ankle_L)]
  for (const { thigh, shin, foot } of SIDES) {
    bring(bones[thigh], -a, 0, 0, w)
    bring(bones[shin], b, 0, 0, w)
    bring(bones[foot], a - b, 0, 0, w)
  }
  bones.hips.position.y -= h.legs[0] * (1 - Math.cos(a * w)) + h.legs[1] * (1 - Math.cos((a - b) * w))
}
