// The arms that hold guns: turns a body towards its aim, and puts hands, butt and sights where they belong.
// Runs after the frame's pose and adds to it. Dada has one, and so has everybody on a map who carries a gun.

import { type Bone, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { Character, Side } from '../characters/types'
import { angleDelta, clamp, lerp, ramp, saturate } from '../shared/maths'
import { UP } from '../shared/space'
import type { BySide, HandFrame, HandHold, HeldLongGun, HeldPistol, LongPose } from './types'

/** Largest angle between the body's heading and the aim. */
const AIM_CONE = 1.75
/**
 * What lies at his feet: within `near` metres of him and no higher than `high`, and `fade` metres farther out not at all.
 * His arms aim at least so far `ahead` of him, and only the barrel points there: on the line from his eye they would fold
 * into his body. A long gun goes forward by a share of what is missing.
 */
const AT_FEET = { near: 0.4, high: 0.5, fade: 0.4, ahead: 0.35, reach: 0.25 }
/** Aim to either side that needs no turn of the body. */
const TURN_FREE = 0.35
const TURN_RATE = 2.2
/** Where the eye's line starts, from the middle between the shoulders. */
const SIGHT_TWO_HANDS = { up: 0.115, right: 0.02 }
const SIGHT_ONE_HAND = { up: 0.04, right: 0.17 }
/** Share of its length at which the arm holds the pistol. */
const ARM_REACH = 0.97
const PISTOL_KICK = { rise: 0.32, back: 0.055, up: 0.02 }

/** Long guns. Read at every use, so that it can be tuned while the game runs. */
export const LONG = {
  /** The butt in the pocket of the shoulder, and under it at the ready. */
  pocket: { in: 0.1, down: 0.045, fwd: 0.07 },
  low: { in: 0.11, down: 0.17, fwd: 0.06 },
  /** Turn of the trunk away from the aim. */
  blade: 0.6,
  cheek: { down: 0.16, roll: 0.26 },
  kick: { rise: 0.2, back: 0.06, lean: 0.14, twist: 0.12 },
  pump: { dip: -0.05, back: 0.012 },
}

/** The left hand under a fore-end: it carries the gun and leaves the line of sight free. */
export const FORE_HOLD: HandHold = {
  palm: [-0.85, 0.5, 0],
  fingers: [-0.55, -0.35, 0.75],
  depth: 0.034,
  reach: 0.04,
}

const DOWN = new Vector3(0, -1, 0)
const AXE_X = new Vector3(1, 0, 0)

interface ArmChain {
  upper: Bone
  fore: Bone
  hand: Bone
  /** Lengths of upper arm and forearm. */
  a: number
  b: number
  restU: Quaternion
  restF: Quaternion
}

const _m = new Matrix4()
const _x = new Vector3()
const _y = new Vector3()
const _z = new Vector3()

/** The rotation with these axes. */
function basis(x: Vector3, y: Vector3, z: Vector3, out: Quaternion): Quaternion {
  return out.setFromRotationMatrix(_m.makeBasis(x, y, z))
}

/** How a hand lies on a point of a gun, in the gun's frame. */
export function handOn(side: Side, point: Vector3, hold: HandHold): HandFrame {
  const p = new Vector3(...hold.palm).normalize()
  const f = new Vector3(...hold.fingers)
  f.addScaledVector(p, -f.dot(p)).normalize()
  _x.copy(p).multiplyScalar(side === 'R' ? 1 : -1)
  _y.copy(f).negate()
  _z.crossVectors(_x, _y)
  return {
    pos: point.clone().addScaledVector(p, -hold.depth).addScaledVector(f, -hold.reach),
    quat: basis(_x, _y, _z, new Quaternion()),
  }
}

/** A level look along a direction; straight up or down it keeps +x at its side. */
export function gunLook(direction: Vector3, out = new Quaternion()): Quaternion {
  _z.copy(direction).normalize()
  _x.crossVectors(UP, _z)
  if (_x.lengthSq() < 1e-10) _x.copy(AXE_X)
  _x.normalize()
  return basis(_x, _y.crossVectors(_z, _x), _z, out)
}

export function invert(frame: HandFrame): HandFrame {
  const quat = frame.quat.clone().invert()
  return { pos: frame.pos.clone().negate().applyQuaternion(quat), quat }
}

function restOffset(bone: Bone): Vector3 {
  return (bone.userData.rest as Vector3 | undefined) ?? bone.position
}

/** Undoes the frame that lies along a bone at rest. */
function restFrame(offset: Vector3): Quaternion {
  const d = offset.clone().normalize()
  const y = AXE_X.clone().addScaledVector(d, -d.x).normalize()
  return basis(d, y, _z.crossVectors(d, y), new Quaternion()).invert()
}

function armChain(bones: Record<string, Bone>, side: Side): ArmChain {
  const upper = bones[`upperarm.${side}`]
  const fore = bones[`forearm.${side}`]
  const hand = bones[`hand.${side}`]
  const toElbow = restOffset(fore)
  const toWrist = restOffset(hand)
  return {
    upper,
    fore,
    hand,
    a: toElbow.length(),
    b: toWrist.length(),
    restU: restFrame(toElbow),
    restF: restFrame(toWrist),
  }
}

/** Rotation of an object in the world, as its matrix stands. */
function worldRotation(object: Object3D, out: Quaternion): Quaternion {
  object.matrixWorld.decompose(_y, out, _z)
  return out
}

const _o = new Vector3()
const _s = new Vector3()
const _l = new Vector3()
const _d = new Vector3()
const _e = new Vector3()
const _v = new Vector3()
const _n = new Vector3()
const _sq = new Quaternion()
const _uq = new Quaternion()
const _fq = new Quaternion()

/**
 * Two bones to a wrist position and a turn of the hand, the elbow towards `pole`; all in the world.
 * Answers the wrist that was reached: another one than asked only where the arm is too short or too long.
 */
function solveArm(
  chain: ArmChain,
  target: Vector3,
  pole: Vector3,
  hand: Quaternion,
  out = new Vector3(),
): Vector3 {
  const { a, b } = chain
  _o.setFromMatrixPosition(chain.upper.matrixWorld)
  worldRotation(chain.upper.parent!, _sq)
  _s.subVectors(target, _o)
  const c = clamp(_s.length(), Math.abs(a - b) + 0.001, (a + b) * 0.9995)
  _s.normalize()
  _l.copy(pole).addScaledVector(_s, -pole.dot(_s))
  if (_l.lengthSq() < 1e-8) _l.copy(DOWN).addScaledVector(_s, -DOWN.dot(_s))
  // An arm that hangs straight down bends its elbow backwards.
  if (_l.lengthSq() < 1e-8) _l.set(0, 0, -1).applyQuaternion(_sq)
  _l.normalize()
  const u = clamp((a * a + c * c - b * b) / (2 * a * c), -1, 1)
  _d.copy(_s)
    .multiplyScalar(u)
    .addScaledVector(_l, Math.sqrt(1 - u * u))
  _e.copy(_o).addScaledVector(_d, a)
  _v.copy(_o).addScaledVector(_s, c).sub(_e).normalize()
  _n.crossVectors(_v, _d)
  if (_n.lengthSq() < 1e-10) _n.crossVectors(_d, _l)
  _n.normalize()

  basis(_d, _n, _x.crossVectors(_d, _n), _uq).multiply(chain.restU)
  basis(_v, _n, _x.crossVectors(_v, _n), _fq).multiply(chain.restF)
  chain.upper.quaternion.copy(_sq).invert().multiply(_uq)
  chain.fore.quaternion.copy(_uq).invert().multiply(_fq)
  chain.hand.quaternion.copy(_fq).invert().multiply(hand)
  return out.copy(_e).addScaledVector(_v, b)
}

const _cible = new Vector3()
const _oeil = new Vector3()
const _epaule = new Vector3()
const _droite = new Vector3()
const _arriere = new Vector3()
const _ligne = new Vector3()
const _versCible = new Vector3()
const _versPieds = new Vector3()
const _t = new Vector3()
const _main = new Vector3()
const _pole = new Vector3()
const _crosse = new Vector3()
const _w = new Vector3()
const _g = new Quaternion()
const _h = new Quaternion()
const _r = new Quaternion()
const _tour = new Quaternion()
const _avant = [new Quaternion(), new Quaternion(), new Quaternion()]

export class AimRig {
  readonly bones: Record<string, Bone>
  readonly R: ArmChain
  readonly L: ArmChain
  /** Heading of the body; whoever turns the character writes it too. */
  yaw: number
  readonly shoulderY: number
  /** Finger curl of a gripping hand. */
  curl: BySide<number> = { R: 1.15, L: -1 }
  /** Where the pistol was last aimed to, in the world. */
  readonly gunPos = new Vector3()
  readonly gunQ = new Quaternion()
  /** What he looks at while his gun points elsewhere. */
  gaze: Vector3 | null = null
  /** By how much the last `hold` left each hand short. */
  miss: BySide<number> = { R: 0, L: 0 }

  private readonly bord = new Vector3()
  private readonly angles = { rel: 0, elev: 0 }
  private readonly long: LongPose = {
    q: new Quaternion(),
    p: new Vector3(),
    poleR: new Vector3(),
    poleL: new Vector3(),
  }

  /** `left` is the support hand on the pistol. Who holds only long guns has neither. */
  constructor(
    readonly c: Character,
    readonly pistol: HeldPistol | null = null,
    public left: HandFrame | null = null,
  ) {
    this.bones = c.bones
    this.R = armChain(c.bones, 'R')
    this.L = armChain(c.bones, 'L')
    this.yaw = c.root.rotation.y
    this.shoulderY = c.rig.J.shoulder_R.y
  }

  /** The target, or where it would have to be for the body to aim at it. Good until the next call. */
  cone(target: Vector3): Vector3 {
    const edge = this.edge(target)
    const down = this.atFeet(target)
    if (!down) return edge
    _w.set(Math.sin(this.yaw), 0, Math.cos(this.yaw)).multiplyScalar(this.missing(target)).add(target)
    return this.bord.lerpVectors(edge, _w, down)
  }

  private edge(target: Vector3): Vector3 {
    const { position } = this.c.root
    const dx = target.x - position.x
    const dz = target.z - position.z
    const rel = angleDelta(this.yaw, Math.atan2(dx, dz))
    if (Math.abs(rel) <= AIM_CONE) return target
    const heading = this.yaw + Math.sign(rel) * AIM_CONE
    const far = Math.hypot(dx, dz)
    return this.bord.set(position.x + Math.sin(heading) * far, target.y, position.z + Math.cos(heading) * far)
  }

  /** Metres that a target lacks to lie far enough ahead of him. */
  private missing({ x, z }: Vector3): number {
    const { position } = this.c.root
    const ahead = (x - position.x) * Math.sin(this.yaw) + (z - position.z) * Math.cos(this.yaw)
    return Math.max(0, AT_FEET.ahead - ahead)
  }

  /** From 0 to 1. */
  private atFeet(target: Vector3): number {
    if (!this.missing(target)) return 0
    const { x, y, z } = _w.subVectors(target, this.c.root.position)
    const within = (way: number, most: number) => 1 - saturate((way - most) / AT_FEET.fade)
    return ramp(within(Math.hypot(x, z), AT_FEET.near) * within(y, AT_FEET.high))
  }

  /** Turns the body: after the target, or at `rate` times its full speed. Answers where his eyes look then. */
  turn(target: Vector3, step: number, rate?: number | null): { rel: number; elev: number } {
    const { root } = this.c
    const { x, z } = root.position
    const rel = angleDelta(this.yaw, Math.atan2(target.x - x, target.z - z))
    const excess = rel - clamp(rel, -TURN_FREE, TURN_FREE)
    const speed = rate == null ? clamp(8 * excess, -TURN_RATE, TURN_RATE) : rate * TURN_RATE
    this.yaw = angleDelta(0, this.yaw + step * speed)
    root.rotation.y = this.yaw
    const eyes = this.gaze ?? target
    const [dx, dz] = [eyes.x - x, eyes.z - z]
    this.angles.rel = clamp(angleDelta(this.yaw, Math.atan2(dx, dz)), -1.2, 1.2)
    const height = eyes.y - root.position.y - this.shoulderY - SIGHT_TWO_HANDS.up
    this.angles.elev = Math.atan2(height, Math.max(0.3, Math.hypot(dx, dz)))
    return this.angles
  }

  /** The braced stance. */
  legs(k: number): void {
    for (const [side, sign] of [
      ['L', 1],
      ['R', -1],
    ] as const) {
      const thigh = this.bones[`thigh.${side}`].rotation
      const foot = this.bones[`foot.${side}`].rotation
      thigh.z += 0.05 * sign * k
      thigh.x -= 0.06 * k
      this.bones[`shin.${side}`].rotation.x += 0.12 * k
      foot.x -= 0.06 * k
      foot.z -= 0.05 * sign * k
    }
  }

  /** Aims the pistol: its bore lies on the line from the eye to the target. */
  apply(
    aim: Vector3,
    step: number,
    kick = 0,
    rate?: number | null,
    { two = 1, stance = 1 }: { two?: number; stance?: number } = {},
  ): void {
    const { pistol, left } = this
    if (!pistol) return
    _cible.copy(this.cone(aim))
    const { rel, elev } = this.turn(_cible, step, rate)
    const yaw = 0.5 * rel * stance
    const pitch = (0.05 - 0.25 * elev - 0.05 * kick) * stance
    this.trunk(yaw, pitch)
    this.head(stance, pitch, yaw, rel, elev, 0, 0.07)
    this.legs(stance)
    this.refresh()

    _epaule.setFromMatrixPosition(this.R.upper.matrixWorld)
    _oeil.setFromMatrixPosition(this.L.upper.matrixWorld).add(_epaule).multiplyScalar(0.5)
    this.sides()
    _oeil.y += lerp(SIGHT_ONE_HAND.up, SIGHT_TWO_HANDS.up, two)
    _oeil.addScaledVector(_droite, lerp(SIGHT_ONE_HAND.right, SIGHT_TWO_HANDS.right, two))
    _ligne.subVectors(_cible, _oeil)
    const far = _ligne.length()
    if (far > 1e-6) _ligne.divideScalar(far)
    else _ligne.set(Math.sin(this.yaw), 0, Math.cos(this.yaw))
    if (far < 1) _cible.copy(_oeil).add(_ligne)

    const { root } = pistol
    const reach = ARM_REACH * (this.R.a + this.R.b)
    const { gunPos, gunQ } = this
    _pole.copy(DOWN).addScaledVector(_droite, 0.35)
    _r.copy(root.quaternion).invert()
    _versCible.copy(_ligne)
    const down = this.atFeet(aim)
    _versPieds.copy(_ligne)
    // The barrel's axis lies above the grip: each pass turns it a little closer to the target.
    for (let pass = 0; pass < 3; pass++) {
      gunLook(_versCible, gunQ)
      if (down) gunQ.premultiply(_tour.setFromUnitVectors(_versCible, _versPieds))
      _h.copy(gunQ).multiply(_r)
      _t.copy(_oeil).sub(_w.set(0, pistol.bore, 0).applyQuaternion(gunQ))
      _t.sub(_w.copy(root.position).applyQuaternion(_h)).sub(_epaule)
      const along = _t.dot(_ligne)
      const a = -along + Math.sqrt(Math.max(0, along * along - _t.lengthSq() + reach * reach))
      _t.add(_epaule).addScaledVector(_ligne, a)
      solveArm(this.R, _t, _pole, _h, _main)
      gunPos.copy(root.position).applyQuaternion(_h).add(_main)
      _w.copy(pistol.muzzle).applyQuaternion(gunQ).add(gunPos)
      _versCible.subVectors(_cible, _w).normalize()
      _versPieds
        .subVectors(aim, _w)
        .normalize()
        .lerp(_versCible, 1 - down)
        .normalize()
    }
    if (kick > 0) {
      gunQ.multiply(_tour.setFromAxisAngle(AXE_X, -PISTOL_KICK.rise * kick))
      _h.copy(gunQ).multiply(_r)
      gunPos.addScaledVector(_w.set(0, 0, 1).applyQuaternion(gunQ), -PISTOL_KICK.back * kick)
      gunPos.y += PISTOL_KICK.up * kick
      _w.copy(root.position).applyQuaternion(_h)
      solveArm(this.R, _t.copy(gunPos).sub(_w), _pole, _h, _main)
      gunPos.copy(_main).add(_w)
    }
    if (left && two > 0.001) {
      _pole.copy(DOWN).addScaledVector(_droite, -0.45)
      this.reachTo('L', gunQ, gunPos, left, _pole, Math.min(1, two))
    }
    this.bones['fingers.R'].rotation.z = this.curl.R
    this.refresh()
  }

  /** Brings the pistol, which hangs in the right hand, to a place in the world: to draw and to holster it. */
  reach(gunQ: Quaternion, gunPos: Vector3): void {
    if (!this.pistol) return
    const { root } = this.pistol
    _h.copy(gunQ).multiply(_r.copy(root.quaternion).invert())
    _t.copy(gunPos).sub(_w.copy(root.position).applyQuaternion(_h))
    this.sides()
    solveArm(this.R, _t, _pole.copy(_arriere).addScaledVector(_droite, 0.5), _h, _main)
    this.bones['fingers.R'].rotation.z = this.curl.R
    this.refresh()
  }

  armTo(side: Side, target: Vector3, hand: Quaternion, pole: Vector3): void {
    solveArm(this[side], target, pole, hand, _main)
    this.refresh()
  }

  /**
   * Stands the body for a long gun, at the ready (`sh` 0) or in the shoulder (1), and answers where the gun
   * goes. The arms stay as they are. The answer is good until the next call.
   */
  longPose(
    gun: HeldLongGun,
    aim: Vector3,
    step: number,
    kick = 0,
    rate?: number | null,
    { sh = 1, stance = 1, pump = 0 }: { sh?: number; stance?: number; pump?: number } = {},
  ): LongPose {
    const K = LONG.kick
    _cible.copy(this.cone(aim))
    const { rel, elev } = this.turn(_cible, step, rate)
    const yaw = (0.5 * rel - LONG.blade) * stance - K.twist * kick
    const pitch = (0.08 - 0.25 * elev) * stance - K.lean * kick
    this.trunk(yaw, pitch)
    this.head(stance, pitch, yaw, rel, elev, LONG.cheek.down * sh, 0.07 + LONG.cheek.roll * sh)
    this.legs(stance)
    this.refresh()

    this.buttAt(LONG.low, _crosse)
    _crosse.lerp(this.buttAt(LONG.pocket, _w), sh)
    _ligne.subVectors(_cible, _crosse)
    const far = Math.max(1.2, _ligne.length())
    _ligne.normalize()
    _x.crossVectors(UP, _ligne)
    if (_x.lengthSq() < 1e-10) _x.copy(AXE_X)
    _x.normalize()
    _t.crossVectors(_ligne, _x)
    // The bore lies above the butt: it comes down onto the target.
    const drop = Math.min(0.99, (gun.muzzle.y - gun.butt.y) / far)
    const level = Math.sqrt(1 - drop * drop)
    _z.copy(_ligne).multiplyScalar(level).addScaledVector(_t, -drop)
    _y.copy(_ligne).multiplyScalar(drop).addScaledVector(_t, level)
    const { q, p, poleR, poleL } = this.long
    basis(_x, _y, _z, q)
    this.tilt(gun, aim, q)
    let back = 0
    if (kick > 0 || pump > 0) {
      q.multiply(_tour.setFromAxisAngle(AXE_X, -(K.rise * kick + LONG.pump.dip * pump)))
      back = K.back * kick + LONG.pump.back * pump
    }
    p.copy(_crosse).sub(_w.copy(gun.butt).applyQuaternion(q))
    p.addScaledVector(_w.set(0, 0, 1).applyQuaternion(q), -back)

    this.sides()
    poleR.set(0, -1 + 0.5 * sh, 0).add(_droite)
    poleR.addScaledVector(_arriere, 0.6 * (1 - sh))
    poleL.copy(DOWN).addScaledVector(_droite, -0.5)
    return this.long
  }

  /** What lies at his feet a long gun meets only when the butt leaves the shoulder, and the hands go forward. */
  private tilt(gun: HeldLongGun, target: Vector3, q: Quaternion): void {
    const down = this.atFeet(target)
    if (!down) return
    const ahead = AT_FEET.reach * this.missing(target)
    _main.copy(_crosse).sub(_w.copy(gun.butt).applyQuaternion(q))
    _main.addScaledVector(_w.set(Math.sin(this.yaw), 0, Math.cos(this.yaw)), ahead)
    _h.copy(q)
    for (let pass = 0; pass < 3; pass++) {
      _w.set(0, gun.muzzle.y, 0).applyQuaternion(_h).add(_main)
      _versPieds.subVectors(target, _w).normalize()
      _h.premultiply(_tour.setFromUnitVectors(_z.set(0, 0, 1).applyQuaternion(_h), _versPieds))
    }
    q.slerp(_h, down)
    _crosse.lerp(_w.copy(gun.butt).applyQuaternion(_h).add(_main), down)
  }

  /**
   * Puts a hand on the gun that hangs from it, and the other one on `other`. `gunPos` is moved to where the
   * gun ends up.
   */
  hold(
    gun: { root: Object3D },
    gunQ: Quaternion,
    gunPos: Vector3,
    {
      hand = 'R',
      pole,
      other = null,
      otherPole = DOWN,
      two = 0,
    }: { hand?: Side; pole: Vector3; other?: HandFrame | null; otherPole?: Vector3; two?: number },
  ): void {
    const { root } = gun
    _h.copy(gunQ).multiply(_r.copy(root.quaternion).invert())
    _w.copy(root.position).applyQuaternion(_h)
    _t.copy(gunPos).sub(_w)
    solveArm(this[hand], _t, pole, _h, _main)
    const away = hand === 'R' ? 'L' : 'R'
    this.miss[hand] = _main.distanceTo(_t)
    this.miss[away] = 0
    gunPos.copy(_main).add(_w)
    this.bones[`fingers.${hand}`].rotation.z = this.curl[hand]
    this.refresh()
    if (other && two > 0.001) this.miss[away] = this.place(away, gunQ, gunPos, other, otherPole, two)
  }

  /** Puts a hand on a frame of a gun, as far as `weight` says. Answers by how much it falls short. */
  place(side: Side, gunQ: Quaternion, gunPos: Vector3, frame: HandFrame, pole: Vector3, weight = 1): number {
    const miss = this.reachTo(side, gunQ, gunPos, frame, pole, weight)
    this.refresh()
    return miss
  }

  private reachTo(
    side: Side,
    gunQ: Quaternion,
    gunPos: Vector3,
    frame: HandFrame,
    pole: Vector3,
    weight: number,
  ): number {
    const chain = this[side]
    const [u, f, h] = _avant
    u.copy(chain.upper.quaternion)
    f.copy(chain.fore.quaternion)
    h.copy(chain.hand.quaternion)
    _t.copy(frame.pos).applyQuaternion(gunQ).add(gunPos)
    solveArm(chain, _t, pole, _h.copy(gunQ).multiply(frame.quat), _main)
    if (weight < 1) {
      chain.upper.quaternion.slerp(u, 1 - weight)
      chain.fore.quaternion.slerp(f, 1 - weight)
      chain.hand.quaternion.slerp(h, 1 - weight)
    }
    const fingers = this.bones[`fingers.${side}`].rotation
    fingers.z = lerp(fingers.z, this.curl[side], weight)
    return _main.distanceTo(_t)
  }

  private trunk(yaw: number, pitch: number): void {
    const spine = this.bones.spine.rotation
    spine.y += yaw
    spine.x += pitch
  }

  /** Keeps the eyes on the target, whatever the trunk did. */
  private head(
    weight: number,
    pitch: number,
    yaw: number,
    rel: number,
    elev: number,
    down: number,
    roll: number,
  ): void {
    const head = this.bones.head.rotation
    head.set(
      lerp(head.x, 0.3 * head.x + 0.1 + down - 0.7 * elev - pitch, weight),
      lerp(head.y, 0.15 * head.y + 0.9 * (rel - yaw), weight),
      lerp(head.z, roll, weight),
    )
  }

  /** Right and back of the chest, in the world. */
  private sides(): void {
    worldRotation(this.bones.spine, _tour)
    _droite.set(-1, 0, 0).applyQuaternion(_tour)
    _arriere.set(0, 0, -1).applyQuaternion(_tour)
  }

  private buttAt(place: typeof LONG.pocket, out: Vector3): Vector3 {
    worldRotation(this.bones.spine, _tour)
    out.set(place.in, -place.down, place.fwd).applyQuaternion(_tour)
    return out.add(_t.setFromMatrixPosition(this.R.upper.matrixWorld))
  }

  private refresh(): void {
    this.c.root.updateMatrixWorld()
  }
}
