// The guns on their way: out of the holster or off the back, into the hands, to the shoulder, and home again.
import { type Bone, Matrix4, Quaternion, Vector3 } from 'three'
import { handOn, invert } from '../../armes/aim'
import type { LongPose } from '../../armes/types'
import { ramp as ease, lerp } from '../../shared/maths'
import type { Engine, GunFrame, HandFrame, LongGun, LongGunHands, Side } from '../types'
import { gunAim } from './lowering'
import { DRAW_TIMES, GRIP, gunFrame, REACH, SHOULDER_TIME } from './weapon-table'

const ARM = ['upperarm', 'forearm', 'hand'] as const
/** Share of the time to the grab in which the arm leaves its pose. */
const ARM_LEAVES = 0.25

/** Towards a goal, by at most `most`. */
const toward = (x: number, goal: number, most: number) =>
  x < goal ? Math.min(goal, x + most) : Math.max(goal, x - most)

export function handleWeapon(engine: Engine, step: number, kick: number, turnRate: number | null): void {
  const { state, weapons, panels, moves } = engine
  const { anim } = weapons[state.weapon]
  const goal = state.mode === 'holster' || state.want !== state.weapon ? 0 : 1
  // A roll or a vault needs the arms: until they are back, the gun waits where it is on its way.
  if (!moves.suspended && !state.torch?.blocks(goal)) {
    const seconds = goal ? (anim?.draw ?? DRAW_TIMES.draw) : (anim?.stow ?? DRAW_TIMES.holster)
    state.draw = toward(state.draw, goal, step / seconds)
  }
  if (state.draw === 0 && state.want !== state.weapon) {
    state.weapon = state.want
    panels.refreshStatus()
  }
  for (const key in state.mounts) if (key !== state.weapon) placeGun(engine, key, false)
  if (weapons[state.weapon].build) handleLongGun(engine, step, kick, turnRate)
  else handlePistol(engine, step, kick, turnRate)
}

/** Past the point at which the hand takes it. */
export function gunInHand({ state, weapons }: Engine): boolean {
  return state.draw > (weapons[state.weapon].anim?.grab ?? DRAW_TIMES.grab)
}

// ------------------------------------------------------------------------------------------------- pistol

const _gunQ = new Quaternion()
const _gunP = new Vector3()
const _scale = new Vector3()
const _before: ArmPose = { arm: [new Quaternion(), new Quaternion(), new Quaternion()], fingers: 0 }
const _aiming: ArmPose = { arm: [new Quaternion(), new Quaternion(), new Quaternion()], fingers: 0 }

function handlePistol(engine: Engine, step: number, kick: number, turnRate: number | null): void {
  const { state, controls } = engine
  const { dada, rig, pistol, holster, draw } = state
  const { grab, two } = DRAW_TIMES
  const both = state.mode === 'aim' && draw >= 1 && state.want === 'pistol'
  state.two = toward(state.two, both ? 1 : 0, step / two)
  const { bones } = dada!
  const inHand = draw >= grab
  const raised = ease((draw - grab) / (1 - grab))
  hangInHand(engine)
  keepArm(bones, 'R', _before)
  if (inHand) rig!.apply(gunAim(state), step, kick, turnRate, { two: ease(state.two), stance: raised })
  else {
    controls.turnDada(step, turnRate)
    dada!.root.updateMatrixWorld()
  }
  if (draw > 0 && draw < 1) {
    // The arm travels between where it was and the holster, then from there to its aim.
    keepArm(bones, 'R', _aiming)
    holster!.matrixWorld.decompose(_gunP, _gunQ, _scale)
    rig!.reach(_gunQ, _gunP)
    if (inHand) blendArm(bones, 'R', _aiming, 1 - raised)
    else blendArm(bones, 'R', _before, ease(draw / grab))
    bones['fingers.R'].rotation.z = lerp(_before.fingers, rig!.curl.R, Math.min(1, draw / grab))
  }
  if (inHand) return
  holster!.add(pistol!.root)
  pistol!.root.position.set(0, 0, 0)
  pistol!.root.quaternion.identity()
}

/** The hand closes on it where it will hold it: what the arm reaches for depends on that. */
function hangInHand({ state }: Engine): void {
  const { root } = state.pistol!
  const hand = state.dada!.bones['hand.R']
  if (root.parent !== hand) hand.add(root)
  root.position.fromArray(GRIP.pos)
  gunFrame(GRIP, root.quaternion)
}

// ---------------------------------------------------------------------------------------------- long guns

const _spineQ = new Quaternion()
const _handQ = new Quaternion()
const _grabQ = new Quaternion()
const _pole = new Vector3()
const _sidePole = new Vector3()
const _hold = new Vector3()
const _points = [new Vector3(), new Vector3(), new Vector3(), new Vector3()] as const
const _supportAt: HandFrame = { pos: new Vector3(), quat: new Quaternion() }
const _gripAt: HandFrame = { pos: new Vector3(), quat: new Quaternion() }

function handleLongGun(engine: Engine, step: number, kick: number, turnRate: number | null): void {
  const { state, weapons, controls } = engine
  const { weapon: key, draw, pumpK, mode } = state
  const { anim, cycle, support } = weapons[key]
  const { grab, other } = anim ?? { grab: DRAW_TIMES.grab, other: 0.72 }
  state.sh = toward(state.sh, mode === 'aim' ? 1 : 0, step / SHOULDER_TIME)
  if (draw <= grab) {
    placeGun(engine, key, false)
    controls.turnDada(step, turnRate)
    state.dada!.root.updateMatrixWorld()
    if (draw > 0) reachBack(engine, draw / grab)
    return
  }
  const rig = state.rig!
  const gun = state.guns[key] as LongGun
  const mount = state.mounts[key]
  const stance = (draw - grab) / (1 - grab)
  const pose = rig.longPose(gun, gunAim(state), step, kick, turnRate, {
    sh: ease(state.sh),
    stance: ease(stance),
    pump: pumpK,
  })
  const hands = state.hands[key]
  // The left hand works the pump.
  _supportAt.quat.copy(hands.support.quat)
  _supportAt.pos.copy(hands.support.pos)
  if (cycle?.kind === 'pump') _supportAt.pos.z -= cycle.stroke * pumpK
  if (stance >= 1) {
    gunToSpine(engine, key, pose)
    rig.miss.R = rig.place('R', pose.q, pose.p, rightHand(engine, hands), pose.poleR)
    rig.miss.L = rig.place('L', pose.q, pose.p, _supportAt, pose.poleL)
    return
  }
  const right = mount.hand === 'R'
  if (right) _hold.set(0, 0, 0)
  else _hold.copy(gun.support).setZ(gun.support.z + support!.shift)
  const way = mount.path(arriving(stance), pose, _hold)
  const held = ease(way.a)
  placeGun(engine, key, true, way.a, mount.hand)
  const joins = (other - grab) / (1 - grab)
  rig.hold(gun, way.q, way.p, {
    hand: mount.hand,
    pole: sidePole(engine, mount.hand, _pole).lerp(right ? pose.poleR : pose.poleL, held),
    other: right ? _supportAt : hands.grip,
    otherPole: right ? pose.poleL : pose.poleR,
    two: ease((stance - joins) / (1 - joins)),
  })
}

/** The gun comes to rest softly over the last quarter of its way: else it would stop dead in the hands. */
function arriving(t: number): number {
  const u = Math.max(0, 4 * t - 3)
  return t + (u * u * (1 - u)) / 4
}

/** Over the shoulder to the gun on the back; `t` runs to 1 at the grab. */
function reachBack({ state }: Engine, t: number): void {
  const rig = state.rig!
  const { bones } = state.dada!
  const { hand: side, grab, group } = state.mounts[state.weapon]
  const c = ease(t)
  keepArm(bones, side, _before)
  spineTurn(bones)
  const hand = bones[`hand.${side}`]
  const shoulder = _scale.setFromMatrixPosition(bones[`upperarm.${side}`].matrixWorld)
  const [from, a, b, to] = _points
  from.setFromMatrixPosition(hand.matrixWorld)
  for (const [k, point] of [a, b].entries()) {
    point.copy(REACH[k])
    if (side === 'L') point.x = -point.x
    point.applyQuaternion(_spineQ).add(shoulder)
  }
  to.copy(grab.pos).applyMatrix4(group.matrixWorld)
  group.getWorldQuaternion(_grabQ).multiply(grab.quat)
  hand.getWorldQuaternion(_handQ).slerp(_grabQ, c)
  bezier(_points, c, _hold)
  _pole.set(0, -1, 0.05).applyQuaternion(_spineQ).lerp(sideDirection(side, _sidePole), c)
  rig.armTo(side, _hold, _handQ, _pole)
  if (t < ARM_LEAVES) blendArm(bones, side, _before, ease(t / ARM_LEAVES))
  const fingers = bones[`fingers.${side}`].rotation
  fingers.z = lerp(_before.fingers, rig.curl[side], c)
}

function bezier([p0, p1, p2, p3]: typeof _points, t: number, out: Vector3): Vector3 {
  const s = 1 - t
  return out
    .copy(p0)
    .multiplyScalar(s * s * s)
    .addScaledVector(p1, 3 * s * s * t)
    .addScaledVector(p2, 3 * s * t * t)
    .addScaledVector(p3, t * t * t)
}

function spineTurn(bones: Record<string, Bone>): void {
  bones.spine.matrixWorld.decompose(_gunP, _spineQ, _scale)
}

/** Up and ahead: where an elbow points that reaches over its shoulder. */
const sideDirection = (side: Side, out: Vector3) =>
  out.set(side === 'R' ? -0.15 : 0.15, 0.8, 0.55).applyQuaternion(_spineQ)

function sidePole({ state }: Engine, side: Side, out: Vector3): Vector3 {
  spineTurn(state.dada!.bones)
  return sideDirection(side, out)
}

const _boltQ = new Quaternion()
const AXE_Z = new Vector3(0, 0, 1)

/** On the grip; while the bolt is worked, on its handle. */
function rightHand({ state, weapons }: Engine, { grip, bolt }: LongGunHands): HandFrame {
  const { cycle } = weapons[state.weapon]
  const { reach, lift, throw: back } = state.bolt
  if (!bolt || cycle?.kind !== 'bolt' || state.kickGun !== state.weapon || reach <= 0) return grip
  const { bore } = state.guns[state.weapon]
  _boltQ.setFromAxisAngle(AXE_Z, -cycle.lift * lift)
  _gripAt.pos.copy(bolt.pos)
  _gripAt.pos.y -= bore
  _gripAt.pos.applyQuaternion(_boltQ)
  _gripAt.pos.y += bore
  _gripAt.pos.z -= cycle.throw * back
  _gripAt.quat.copy(_boltQ).multiply(bolt.quat)
  const k = ease(reach)
  _gripAt.pos.lerp(grip.pos, 1 - k)
  _gripAt.quat.slerp(grip.quat, 1 - k)
  return _gripAt
}

// ------------------------------------------------------------------------------------- where a long gun hangs

const _inHandP = new Vector3()
const _inHandQ = new Quaternion()
const _m = new Matrix4()

/**
 * On the back, or in a hand. With `blend` below 1 the hand still holds it where it grabbed it. When no hand is
 * named it is the right one, except for a gun on its way: that stays in the hand that brings it.
 */
export function placeGun({ state }: Engine, key: string, inHand: boolean, blend = 1, side?: Side): void {
  if (inHand && !side && key === state.weapon && state.draw < 1) return
  const hand = side ?? 'R'
  const { root } = state.guns[key]
  const mount = state.mounts[key]
  const parent = inHand ? state.dada!.bones[`hand.${hand}`] : mount.group
  if (root.parent !== parent) parent.add(root)
  if (!inHand) {
    root.position.set(0, 0, 0)
    root.quaternion.identity()
    return
  }
  const { grip, support } = state.hands[key]
  const held = hand === 'R' ? grip : support
  const k = hand === mount.hand ? ease(blend) : 1
  _inHandP.lerpVectors(mount.grab.pos, held.pos, k)
  _inHandQ.slerpQuaternions(mount.grab.quat, held.quat, k)
  root.quaternion.copy(_inHandQ).invert()
  root.position.copy(_inHandP).negate().applyQuaternion(root.quaternion)
}

/** In both hands it follows neither: it hangs on the chest, and the hands follow it. */
function gunToSpine({ state }: Engine, key: string, { q, p }: GunFrame | LongPose): void {
  const { root } = state.guns[key]
  const { spine } = state.dada!.bones
  if (root.parent !== spine) spine.add(root)
  _m.copy(spine.matrixWorld).invert()
  root.position.copy(p).applyMatrix4(_m)
  _m.decompose(_gunP, _gunQ, _scale)
  root.quaternion.copy(_gunQ).multiply(q)
}

/** How the hands lie on a long gun, from its row in the table. */
export function longGunHands({ state, weapons }: Engine, key: string): LongGunHands {
  const { grip, support, bolt } = weapons[key]
  const gun = state.guns[key] as LongGun
  const inHand = { pos: new Vector3(...grip!.pos), quat: gunFrame(grip!, new Quaternion()) }
  const fore = gun.support.clone().setZ(gun.support.z + support!.shift)
  return {
    grip: invert(inHand),
    support: handOn('L', fore, support!),
    bolt: bolt && gun.bolt ? handOn('R', gun.bolt, bolt) : null,
  }
}

// --------------------------------------------------------------------------------------------- arm poses

interface ArmPose {
  arm: readonly [Quaternion, Quaternion, Quaternion]
  fingers: number
}

function keepArm(bones: Record<string, Bone>, side: Side, pose: ArmPose): void {
  for (const [i, name] of ARM.entries()) pose.arm[i].copy(bones[`${name}.${side}`].quaternion)
  pose.fingers = bones[`fingers.${side}`].rotation.z
}

/** From a kept pose towards the one that the arm has now. */
function blendArm(bones: Record<string, Bone>, side: Side, from: ArmPose, k: number): void {
  for (const [i, name] of ARM.entries()) {
    bones[`${name}.${side}`].quaternion.slerp(from.arm[i], 1 - k)
  }
}
