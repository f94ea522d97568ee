// Dada's flashlight. His left hand takes it from his chest and holds it: low, up beside the pistol, under the wrist
// of both hands, or against the fore-end of a long gun. While he shoulders that gun it waits on his chest, dark.
import {
  type Bone,
  type Camera,
  type Group,
  type MeshBasicMaterial,
  type Object3D,
  Quaternion,
  Vector3,
} from 'three'
import { invert } from '../../armes/aim'
import { ramp as ease, lerp, saturate } from '../../shared/maths'
import { type Bounce, either, type Fall, fly, land } from '../fx/falling'
import type * as T from '../types'
import { buildMount, type ForeHold, foreHold, pickHold } from './torch-holds'
import { type Beam, buildBeam, buildTorch, LENS, TORCH_LIGHT, TORCH_SIZE } from './torch-model'
import { type ArmFrame, approach, compose, look, newArmFrame, newFrame, worldFrame } from './transforms'

/**
 * From the left shoulder: towards the right, down, and ahead. Under both hands: from the right hand, in the
 * pistol's frame. With the way that the elbow points.
 */
export const TORCH_HOLDS = {
  index: { at: [0.15, 0.14, 0.32], pole: [0.7, -1, -0.25] },
  low: { at: [0.11, 0.37, 0.25], pole: [0.5, -1, -0.45] },
  harries: { at: [-0.004, -0.058, -0.03], pole: [0.8, -1, -0.1] },
  /** `arc`: how far the hand swings out on its way. */
  chest: { pole: [0.75, -1, -0.15], arc: 0.07 },
} as const
/** Seconds. `grab`: share of the way at which the hand has it; `retarget`: radians that the beam gives way. */
export const TORCH_TIMES = { take: 0.6, stow: 0.45, quick: 0.3, grab: 0.42, retarget: 0.07 }
/** Past the grab, until it lights. */
const LIGHTS_AFTER = 0.12
const FLICKER = 0.12
const WARM_UP = 0.05
const TORCH_BOUNCE: Bounce = { up: 0.3, along: 0.6, spin: 0.5, still: 0.4 }
const ARM = ['upperarm.L', 'forearm.L', 'hand.L'] as const

/** How far down he points it when its side begins to keep to him. */
const STEEP = 0.9

type Hold = { at: T.Triple; pole: T.Triple }

const AHEAD = new Vector3(0, 0, 1)
const DOWN = new Vector3(0, -1, 0)
const ORIGIN = new Vector3()
const UNTURNED = new Quaternion()
const _aim = new Vector3()
const _way = new Vector3()
const _up = new Vector3()
const _from = new Vector3()
const _axis = new Vector3()
const _beam = new Vector3()
const _eye = new Vector3()
const _q = new Quaternion()
const _r = new Quaternion()
const _arm = newArmFrame()
const _chest = newArmFrame()
const _hold = newArmFrame()
const _other = newArmFrame()
const _spine = newFrame()
const _hand = newFrame()
const _before = [new Quaternion(), new Quaternion(), new Quaternion()]

export class Flashlight implements T.Flashlight {
  on = false
  s = 0
  grip: 'pick' | 'fore' = 'pick'
  lit = false
  /** Brightness, 0 to 1, and seconds since it was last switched. */
  litK = 0
  litT = Infinity
  /** Stays lit on its way back to the chest. */
  chestLit = false
  /** The lamp is where the hand holds it still. */
  posed = false
  readonly fore: Record<string, ForeHold> = {}
  readonly root: Group
  readonly lensMat: MeshBasicMaterial
  readonly mount: Group
  readonly bind: T.HandFrame
  readonly gripPick = pickHold()
  readonly light: Beam['light']
  readonly cone: Beam['cone']
  readonly glow: Beam['glow']
  drop: Fall | null = null

  private readonly state: T.EngineState
  private readonly ground: (x: number, z: number) => number
  private readonly pickInHand = invert(this.gripPick)
  private readonly foreInHand: Record<string, T.HandFrame> = {}
  private readonly effects: Object3D[]
  private readonly all: Object3D[]

  constructor(private readonly options: T.FlashlightOptions) {
    const { vp, state, ground = () => 0 } = options
    this.state = state
    this.ground = ground
    const { root, lens } = buildTorch()
    this.root = root
    this.lensMat = lens
    const straps = Object.values(state.mounts).map(({ strap }) => strap)
    const { mount, bind } = buildMount(state.dada!, root, straps)
    this.mount = mount
    this.bind = bind
    mount.add(root)
    const { light, cone, glow } = buildBeam(vp.scene)
    this.light = light
    this.cone = cone
    this.glow = glow
    this.effects = [cone, glow]
    this.all = [cone, glow, root]
  }

  // ------------------------------------------------------------------------------------------- what he wants

  get long(): boolean {
    return Boolean(this.options.weapons[this.state.weapon].build)
  }
  get shouldered(): boolean {
    const { draw, mode, sh, scope } = this.state
    return this.long && draw > 0 && (mode === 'aim' || sh > 0.3 || scope > 0.01)
  }

  toggle(): boolean {
    if (this.options.life.dead) return this.on
    this.on = !this.on
    this.chestLit = false
    if (this.on && this.shouldered) this.options.note?.("Lampe : elle s'allumera en baissant l'arme")
    return this.on
  }

  gripFor(): 'pick' | 'fore' {
    return this.long && this.state.mode !== 'holster' ? 'fore' : 'pick'
  }

  wantHand(): boolean {
    if (!this.on || (this.s > 0 && this.grip !== this.gripFor())) return false
    const { want, weapon, mode, draw, sh } = this.state
    if (!this.long) return mode === 'holster' || !this.options.weapons[want].build
    if (want !== weapon) return false
    return mode === 'holster' ? draw === 0 : mode === 'ready' && draw === 1 && sh < 0.05
  }

  /** The long gun waits until the hand is free. */
  blocks(draw: number): boolean {
    return this.s > 0 && this.long && this.state.draw !== draw
  }

  /** Good until the next call. */
  aimPoint(): Vector3 {
    const { mode, dot, rig, dada, aim } = this.state
    if (mode !== 'holster' || dot) return _aim.copy(rig!.cone(dot?.point ?? aim))
    const { yaw } = rig!
    return _aim.set(Math.sin(yaw), 0, Math.cos(yaw)).multiplyScalar(6).add(dada!.root.position)
  }

  // ------------------------------------------------------------------------------------------------ his arm

  /** After his moves have posed his arms. */
  arms(step: number): void {
    const { state } = this
    const { take, stow, quick, grab } = TORCH_TIMES
    this.drop = null
    if (this.s <= 0) this.grip = this.gripFor()
    if (!this.options.moves.suspended) {
      const way = this.wantHand() ? step / take : -step / (this.shouldered ? quick : stow)
      this.s = saturate(this.s + way)
    }
    const { s } = this
    const ready = s >= grab + LIGHTS_AFTER
    const shines = this.on && !this.shouldered
    if (ready) this.chestLit = false
    else if (this.lit && s > 0 && shines) this.chestLit = true
    this.setLit(shines && (ready || this.chestLit))

    const inHand = s >= grab
    const { bones, root } = state.dada!
    if (inHand) this.hang(bones['hand.L'], this.inHand())
    else this.hang(this.mount)
    this.posed = false
    if (s <= 0) return

    root.updateMatrixWorld()
    const target = this.onItsWay(bones)
    const share = inHand ? 1 : s / grab
    const weight = ease(share) * Math.min(1, this.options.moves.aimK)
    if (weight >= 0.001) this.bringArm(bones, target, weight, Math.min(1, weight * share))
  }

  /** Where the lamp, or the hand that reaches for it, is to be. */
  private onItsWay(bones: Record<string, Bone>): ArmFrame {
    const { grab } = TORCH_TIMES
    const { pole, arc } = TORCH_HOLDS.chest
    worldFrame(bones.spine, _spine)
    worldFrame(this.mount, _chest)
      .pole.set(...pole)
      .applyQuaternion(_spine.quat)
    if (this.s < grab) return _chest
    worldFrame(bones['hand.L'], _arm).pole.copy(elbow(bones))
    const e = ease((this.s - grab) / (1 - grab))
    this.posed = e >= 0.999
    approach(_chest, this.holdFrame(_arm), e)
    _chest.pos.addScaledVector(_way.copy(AHEAD).applyQuaternion(_spine.quat), arc * Math.sin(Math.PI * e))
    return _chest
  }

  private bringArm(bones: Record<string, Bone>, lamp: ArmFrame, weight: number, curl: number): void {
    const rig = this.state.rig!
    for (const [i, name] of ARM.entries()) _before[i].copy(bones[name].quaternion)
    const { pos, quat } = this.handFor(lamp)
    rig.armTo('L', pos, quat, lamp.pole)
    if (weight < 1) {
      for (const [i, name] of ARM.entries()) bones[name].quaternion.slerp(_before[i], 1 - weight)
    }
    const fingers = bones['fingers.L'].rotation
    fingers.z = lerp(fingers.z, rig.curl.L, curl)
    bones['upperarm.L'].updateMatrixWorld()
  }

  /** Where he holds the lamp in the end, given where his left arm is now. Good until the next call. */
  holdFrame(arm: ArmFrame): ArmFrame {
    const { state } = this
    const { bones } = state.dada!
    if (this.grip === 'fore') {
      const { grip, m, shift } = this.foreOf(state.weapon)
      worldFrame(state.guns[state.weapon].root, _hand)
      _hold.pos.copy(m).applyQuaternion(_hand.quat).multiplyScalar(shift).add(arm.pos)
      _hold.quat.copy(arm.quat)
      _hold.pole.copy(arm.pole)
      return compose(_hold, grip, _hold)
    }
    const aim = this.aimPoint()
    worldFrame(bones.spine, _spine)
    this.fromShoulder(TORCH_HOLDS.low, aim, _hold)
    if (this.long) return _hold
    // It sinks with the pistol in talks.
    const raised = 1 - ease(state.lowered)
    approach(_hold, this.fromShoulder(TORCH_HOLDS.index, aim, _other), ease(state.draw) * raised)
    const two = ease(state.two) * raised
    return two > 0.001 ? approach(_hold, this.underWrist(aim, _other), two) : _hold
  }

  private fromShoulder({ at, pole }: Hold, aim: Vector3, out: ArmFrame) {
    const shoulder = _from.setFromMatrixPosition(this.state.dada!.bones['upperarm.L'].matrixWorld)
    out.pos.set(-at[0], -at[1], at[2]).applyQuaternion(_spine.quat).add(shoulder)
    _way.subVectors(aim, out.pos).normalize()
    // Straight down it has no upper side, and his wrist would turn over.
    _up.set(0, 0, -saturate((-_way.y - STEEP) / (1 - STEEP))).applyQuaternion(_spine.quat)
    look(_way, _up.add(DOWN), out.quat)
    out.pole.set(...pole).applyQuaternion(_spine.quat)
    return out
  }

  private underWrist(aim: Vector3, out: ArmFrame): ArmFrame {
    const { at, pole } = TORCH_HOLDS.harries
    const { dada, pistol } = this.state
    worldFrame(pistol!.root, _hand)
    out.pos.set(...at).applyQuaternion(_hand.quat)
    out.pos.add(_from.setFromMatrixPosition(dada!.bones['hand.R'].matrixWorld))
    look(_way.subVectors(aim, out.pos), _up.copy(DOWN).applyQuaternion(_hand.quat), out.quat)
    out.pole.set(...pole).applyQuaternion(_spine.quat)
    return out
  }

  /** Found once for each long gun. */
  foreOf(key: string): ForeHold {
    const { state, options } = this
    this.fore[key] ??= foreHold(
      state.guns[key] as T.LongGun,
      options.weapons[key].support!,
      state.hands[key].support,
    )
    return this.fore[key]
  }

  /** The left hand that holds a lamp there. Good until the next call. */
  handFor(lamp: T.HandFrame): T.HandFrame {
    const { weapon } = this.state
    if (this.grip === 'fore') this.foreInHand[weapon] ??= invert(this.foreOf(weapon).grip)
    return compose(lamp, this.grip === 'fore' ? this.foreInHand[weapon] : this.pickInHand, _hand)
  }

  private inHand(): T.HandFrame {
    return this.grip === 'fore' ? this.foreOf(this.state.weapon).grip : this.gripPick
  }

  private hang(parent: Object3D, at: T.HandFrame | null = null): void {
    const { root } = this
    if (root.parent !== parent) parent.add(root)
    root.position.copy(at?.pos ?? ORIGIN)
    root.quaternion.copy(at?.quat ?? UNTURNED)
  }

  // ---------------------------------------------------------------------------------------------- its light

  setLit(on: boolean): void {
    if (on === this.lit) return
    this.lit = on
    this.litT = 0
    const { sound } = this.options
    if (sound?.ctx?.state !== 'running') return
    const now = sound.ctx.currentTime
    sound.burst(now, 'bandpass', on ? 3900 : 3100, 0.2, 0.022, 1.5)
    sound.burst(now + 0.006, 'highpass', 5200, 0.07, 0.015)
  }

  /** After the guns, when all of him stands. */
  update(step: number, camera: Camera): void {
    if (this.options.life.dead) {
      this.posed = false
      this.fall(step)
    }
    const { light, cone, glow, root, state } = this
    this.litT += step
    this.litK = this.lit ? Math.min(1, this.litK + step / WARM_UP) : 0
    const shines = this.litK > 0
    const flicker = this.lit && this.litT < FLICKER ? 0.35 + 0.65 * Math.random() : 1
    this.lensMat.color.set(shines ? LENS.lit : LENS.dark)
    light.intensity = TORCH_LIGHT.intensity * this.litK * flicker
    light.shadow.needsUpdate = shines
    cone.visible = glow.visible = shines
    if (!shines) return

    const from = _from.set(0, 0, TORCH_SIZE.lens + 0.004).applyMatrix4(root.matrixWorld)
    const axis = _axis.copy(AHEAD).transformDirection(root.matrixWorld)
    const beam = _beam.copy(axis)
    const far = this.reachOfBeam(from, axis, beam)
    light.position.copy(from)
    light.target.position.copy(from).addScaledVector(beam, far ?? 10)

    cone.position.copy(from)
    cone.quaternion.setFromUnitVectors(AHEAD, beam)
    cone.scale.setScalar(Math.min(TORCH_LIGHT.coneLen, far ?? Infinity))
    cone.material.uniforms.opacity.value = TORCH_LIGHT.cone * this.litK * flicker * (1 - 0.75 * state.fpK)

    const into = _eye.setFromMatrixPosition(camera.matrixWorld).sub(from).normalize()
    const p = Math.max(0, axis.dot(into))
    glow.position.copy(from).addScaledVector(axis, 0.004)
    glow.scale.setScalar(TORCH_LIGHT.glow * (1 + 7 * p ** 6) * flicker)
    glow.material.opacity = 0.35 + 0.65 * p * p
  }

  /** Held still, it shines where he aims, if it nearly does: turns `beam` there and answers how far that is. */
  private reachOfBeam(from: Vector3, axis: Vector3, beam: Vector3): number | null {
    const { dot, mode } = this.state
    const target = !this.posed ? null : (dot?.point ?? (mode === 'holster' ? this.aimPoint() : null))
    if (!target) return null
    const way = _way.subVectors(target, from)
    const far = way.length()
    if (far <= 0.2 || way.angleTo(axis) >= TORCH_TIMES.retarget) return null
    beam.copy(way).divideScalar(far)
    return far
  }

  /** It slips from a dead hand; on the chest it stays. */
  fall(step: number): void {
    const { root, state, options } = this
    const { bones, root: dada } = state.dada!
    if (!this.drop) {
      if (root.parent !== bones['hand.L']) return
      options.vp.scene.attach(root)
      const v = new Vector3(0, 0, 0.7).applyQuaternion(dada.quaternion)
      v.add(_way.set(either(0.5), 1.1, either(0.5)))
      this.drop = { v, spin: new Vector3(either(6), either(3), either(6)), rest: false }
    }
    const { drop } = this
    const { position, quaternion } = root
    if (drop.rest) {
      const axis = _axis.copy(AHEAD).applyQuaternion(quaternion)
      const flat = _way.copy(axis).setY(0)
      if (flat.lengthSq() < 1e-6) flat.copy(AHEAD)
      _q.setFromUnitVectors(axis, flat.normalize())
      quaternion.premultiply(_r.identity().slerp(_q, Math.min(1, 8 * step)))
    } else fly(root, drop, step)
    const { head, len } = TORCH_SIZE
    const end = _axis.copy(AHEAD).applyQuaternion(quaternion).multiplyScalar(len).add(position)
    const under = Math.max(
      this.ground(position.x, position.z) + head - position.y,
      this.ground(end.x, end.z) + head - end.y,
    )
    land(root, drop, under, TORCH_BOUNCE)
    root.updateMatrixWorld()
  }

  hide(firstPerson: boolean): Object3D[] {
    return firstPerson ? this.all : this.effects
  }

  stats(): object {
    const { on, s, grip, lit, posed, root, light } = this
    const rounded = (v: Vector3) => v.toArray().map(x => Number(x.toFixed(3)))
    return {
      on,
      s: Number(s.toFixed(3)),
      grip,
      lit,
      posed,
      parent: root.parent?.name ?? null,
      intensity: Number(light.intensity.toFixed(1)),
      at: rounded(light.position),
      target: rounded(light.target.position),
    }
  }
}

/** From the shoulder to the elbow. */
function elbow(bones: Record<string, Bone>): Vector3 {
  _way.setFromMatrixPosition(bones['forearm.L'].matrixWorld)
  return _way.sub(_from.setFromMatrixPosition(bones['upperarm.L'].matrixWorld))
}
