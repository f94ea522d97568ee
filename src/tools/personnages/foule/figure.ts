// What is seen of a passer-by: his body, its clips and their cross-fades, the phone in his hand.
import {
  BoxGeometry,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  PlaneGeometry,
  Quaternion,
  Vector3,
} from 'three'
import { applyLook, applyPose, applyWave, GAIT_SPEEDS } from '../../../characters/motion/anim'
import type { Character } from '../../../characters/types'
import { ramp } from '../../../shared/maths'
import type { CrowdAgent, Gait } from './types'

const FONDU = 0.35

/**
 * Holds a copy of the new rotation: slerpQuaternions first writes its start value into the bone's
 * own quaternion, which would otherwise wipe out the target.
 */
const _cible = new Quaternion()

export function corpsDe(c: Character): Pick<CrowdAgent, 'c' | 'bones' | 'rotations' | 'positions'> {
  const bones = Object.values(c.bones)
  return { c, bones, rotations: bones.map(() => new Quaternion()), positions: bones.map(() => new Vector3()) }
}

/** Cross-fades to a clip over `fondu` seconds; with 0 it replaces the old one at once. */
export function jouer(a: CrowdAgent, name: string, fondu = FONDU, t = 0): void {
  // A clip that already runs goes on, so montrer can ask for it in each frame. With a fade of 0
  // even the same clip starts afresh.
  if (fondu && a.pose.name === name) return
  a.prev = fondu ? a.pose : null
  a.pose = { name, t }
  a.fadeT = 0
  // May be 0, because poser divides by it only while prev is set.
  a.fadeDur = fondu
}

export function seTaire(a: CrowdAgent): void {
  a.talkName = null
  jouer(a, a.idleName, 0.45)
}

export function prendreAllure(a: CrowdAgent, gait: Gait): void {
  a.gait = gait
  a.speed = GAIT_SPEEDS[gait] * a.jit
  tenirTelephone(a, gait === 'walk_text')
}

export function tenirTelephone(a: CrowdAgent, tenu: boolean): void {
  // Whether a phone exists is the only record of holding one, so a repeated call changes nothing.
  if (tenu === Boolean(a.phone)) return
  if (a.phone) {
    a.phone.removeFromParent()
    for (const { geometry, material } of [a.phone, ...a.phone.children] as Mesh[]) {
      geometry.dispose()
      ;(material as Material).dispose()
    }
    a.phone = null
    return
  }
  const ecran = new Mesh(new PlaneGeometry(0.038, 0.075), new MeshBasicMaterial({ color: '#8fb4d8' }))
  // Half a millimetre outside the case, whose half depth is 0.006, and turned round because a
  // plane faces +z.
  ecran.position.z = -0.0065
  ecran.rotation.y = Math.PI
  a.phone = new Mesh(new BoxGeometry(0.045, 0.09, 0.012), new MeshLambertMaterial({ color: '#16171a' }))
  a.phone.position.set(0.012, -0.1, 0.02)
  a.phone.rotation.x = 0.2
  a.c.bones['hand.R'].add(a.phone.add(ecran))
}

export function montrer(a: CrowdAgent, step: number, maintenant: number): void {
  const { root, mesh, jiggle } = a.c
  mesh.material.opacity = a.fade
  mesh.material.depthWrite = a.fade > 0.98
  root.visible = a.fade > 0.02
  root.position.set(a.x, 0, a.z)
  root.rotation.y = a.heading
  const marche = a.state === 'walk'
  // Somebody walking back to his group keeps the clip that rester gave him, and a speaker keeps
  // his talk clip.
  if (marche && !a.stand && !a.ret) jouer(a, a.gait)
  else if ((a.state === 'idle' || (marche && a.stand)) && !a.talkName) jouer(a, a.idleName)
  poser(a, step, marche ? a.rate : 1)
  // Wave and look go on top of the blended clip, so they have to follow poser. The time passed in
  // must be on the clock that set waveT.
  if (a.waveT >= 0) applyWave(a.c.bones, maintenant - a.waveT)
  applyLook(a.c.bones, a.lookAng, a.lookW)
  jiggle?.update(step)
}

function poser(a: CrowdAgent, step: number, cadence: number): void {
  const { bones, rotations, positions, pose } = a
  pose.t += step * cadence
  if (a.prev) a.fadeT += step / a.fadeDur
  if (a.fadeT >= 1) a.prev = null
  // While a fade lasts, the old clip is posed first and its bones are stored, then the new clip is
  // posed and blended with the store. With a fade of 0.35 s, a step of 0.035 s adds a tenth.
  if (a.prev) {
    a.prev.t += step
    applyPose(a.c.bones, a.prev.name, a.prev.t)
    for (let k = 0; k < bones.length; k++) {
      rotations[k].copy(bones[k].quaternion)
      positions[k].copy(bones[k].position)
    }
  }
  applyPose(a.c.bones, pose.name, pose.t)
  if (!a.prev) return
  const poids = ramp(a.fadeT)
  for (let k = 0; k < bones.length; k++) {
    const { quaternion, position } = bones[k]
    quaternion.slerpQuaternions(rotations[k], _cible.copy(quaternion), poids)
    position.lerp(positions[k], 1 - poids)
  }
}
