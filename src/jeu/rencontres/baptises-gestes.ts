// What a cultist's arms do with his machete, laid over his stand or his run: drawing, guard, swing, putting it away.
import { Quaternion, Vector3 } from 'three'
import { mixamoBlend, mixamoInfo } from '../../characters/motion/mixamo'
import { type Bones, rotateBoneByEuler } from '../../creatures/bones'
import { MACHETE_HOLD } from '../../creatures/people'
import { ramp } from '../../shared/maths'
import { UP } from '../../shared/space'
import type { Cultist, Jeu, MacheteSwing } from '../types'

export const MACHETE_SWINGS: readonly MacheteSwing[] = [
  { clip: 'mx.attack_1h', from: 0.25, to: 1.6, rate: 1.3, strike: 0.87, p: 0.65 },
  { clip: 'mx.attack_2h', from: 0.05, to: 1.55, rate: 1.45, strike: 0.78, p: 0.35, turn: 1.5 },
]
const DRAW_CLIP = { clip: 'mx.draw_sword', rate: 1.2 }
const SHEATHE_CLIP = { clip: 'mx.sheathe_sword', rate: 1 }
export const MACHETE_CLIPS = [...MACHETE_SWINGS, DRAW_CLIP, SHEATHE_CLIP].map(({ clip }) => clip)

/** Seconds in which a clip comes, goes, and goes when it is broken off. */
const CLIP_BLEND = { in: 0.12, out: 0.25, drop: 0.2 }
const BLADE_AIM = {
  /** The wrist in the guard. */
  cock: 0.6,
  /** Seconds of the clip before and after the blow in which the blade seeks Dada. */
  pre: 0.3,
  post: 0.3,
  /** A wrist bends no further: the least angle between forearm and blade. */
  min: 0.87,
}
const ARM_BONES = new Set([
  'spine',
  'head',
  ...['upperarm', 'forearm', 'hand', 'fingers'].flatMap(bone => [`${bone}.L`, `${bone}.R`]),
])
const BRAS_SEULS = { only: ARM_BONES }

const _main = new Vector3()
const _lame = new Vector3()
const _voulu = new Vector3()
const _bras = new Vector3()
const _axe = new Vector3()
const _monde = new Quaternion()
const _tour = new Quaternion()
const _part = new Quaternion()

export const dureeDu = ({ from, to, rate }: MacheteSwing) => (to - from) / rate
export const tempsDuClip = ({ from, rate }: MacheteSwing, seconds: number) => from + seconds * rate
export const poidsDuCoup = (cut: MacheteSwing, seconds: number) => blend(seconds, dureeDu(cut))

/** Runs after `People` has posed him. */
export function armPose(jeu: Jeu, m: Cultist, bones: Bones, step: number): void {
  if (m.sheath !== null) {
    const { clip, rate } = SHEATHE_CLIP
    m.sheath += step
    mixamoBlend(
      bones,
      clip,
      Math.min(finDe(clip), m.sheath * rate),
      ramp(m.sheath / CLIP_BLEND.out),
      BRAS_SEULS,
    )
    return
  }
  if (m.state !== 'combat') return
  enGarde(m, bones, step)
  if (m.cut && m.swing >= 0) coup(jeu, m, m.cut, bones)
  else if (m.drop) {
    m.drop.t += step
    const { cut, time, w, t } = m.drop
    const reste = 1 - t / CLIP_BLEND.drop
    if (reste <= 0) m.drop = null
    else mixamoBlend(bones, cut.clip, Math.min(cut.to, time + t * cut.rate), w * reste)
  }
}

/** The guard comes in as the draw ends. */
function enGarde(m: Cultist, bones: Bones, step: number): void {
  const { clip, rate } = DRAW_CLIP
  const duree = longueurDe(clip) / rate
  if (m.drawT !== null) m.drawT = m.drawT + step > duree ? null : m.drawT + step
  const garde = m.drawT === null ? 1 : ramp(1 - (duree - m.drawT) / CLIP_BLEND.out)
  rotateBoneByEuler(bones['upperarm.R'], -0.7 * garde, 0, -0.1 * garde)
  rotateBoneByEuler(bones['forearm.R'], -1.1 * garde)
  rotateBoneByEuler(bones['hand.R'], BLADE_AIM.cock * garde)
  if (m.drawT !== null) mixamoBlend(bones, clip, m.drawT * rate, blend(m.drawT, duree), BRAS_SEULS)
}

function coup(jeu: Jeu, m: Cultist, cut: MacheteSwing, bones: Bones): void {
  const { clip, from, to, strike, turn } = cut
  const { pre, post } = BLADE_AIM
  const temps = tempsDuClip(cut, m.swing)
  const poids = poidsDuCoup(cut, m.swing)
  const avant = temps < strike
  mixamoBlend(bones, clip, temps, poids)
  if (turn) {
    const elan = avant ? ramp((temps - from) / (strike - from)) : 1 - ramp((temps - strike) / (to - strike))
    _tour.setFromAxisAngle(UP, turn * elan * poids)
    bones.hips.quaternion.premultiply(_tour)
    bones.hips.position.applyQuaternion(_tour)
  }
  const visee = avant
    ? ramp((temps - strike + pre) / (0.85 * pre))
    : 1 - ramp((temps - strike - 0.2 * post) / post)
  aimBlade(jeu, m, bones, visee * poids)
}

/** Turns the wrist so that the blade points at Dada's chest, however tall the two are. */
function aimBlade({ P }: Jeu, { p }: Cultist, bones: Bones, weight: number): void {
  const main = bones['hand.R']
  if (weight <= 0.01 || !main.parent) return
  p.c.root.updateMatrixWorld()
  main.getWorldQuaternion(_monde)
  _main.setFromMatrixPosition(main.matrixWorld)
  _lame.set(...MACHETE_HOLD.blade).applyQuaternion(_monde)
  _voulu.setFromMatrixPosition(P.dada.bones.spine.matrixWorld).sub(_main).normalize()
  _bras.setFromMatrixPosition(bones['forearm.R'].matrixWorld).sub(_main).negate().normalize()
  if (_bras.angleTo(_voulu) < BLADE_AIM.min) {
    if (_axe.crossVectors(_bras, _voulu).lengthSq() < 1e-8) _axe.crossVectors(_bras, _lame)
    _voulu.copy(_bras).applyAxisAngle(_axe.normalize(), BLADE_AIM.min)
  }
  _monde.premultiply(_part.identity().slerp(_tour.setFromUnitVectors(_lame, _voulu), Math.min(1, weight)))
  main.quaternion.copy(main.parent.getWorldQuaternion(_tour).invert().multiply(_monde))
}

/** The weight of a clip that lasts `duree`, `t` seconds into it. */
function blend(t: number, duree: number): number {
  return ramp(t / CLIP_BLEND.in) * ramp((duree - t) / CLIP_BLEND.out)
}

function longueurDe(clip: string): number {
  return mixamoInfo(clip)?.dur || 0.8
}

/** Its last frame: a blended clip starts over beyond it. */
function finDe(clip: string): number {
  const info = mixamoInfo(clip)
  return info ? (info.frames - 1) / info.fps - 1e-3 : 0.8
}
