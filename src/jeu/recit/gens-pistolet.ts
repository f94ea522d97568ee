// The pistol of an armed companion: in both hands while there is something to shoot at, and otherwise in its holster.
import { Euler, Group, Quaternion, Vector3 } from 'three'
import { AimRig } from '../../armes/aim'
import { buildBeretta } from '../../armes/pistolet'
import { GRIP, gunFrame, SUPPORT } from '../../engine/gear/weapon-table'
import { ramp, saturate } from '../../shared/maths'
import type { MapNpc } from '../types'

/** Seconds to draw, and to put it away; the part of the way at which the hand has it. */
const DEGAINER = { duree: 0.4, prise: 0.3 }

const EN_MAIN = 'pistolet en main'

const _avant: Quaternion[] = []

/** Asked again and again; from the first time on his arms follow `aimAt`. */
export function armerLaMain(p: MapNpc): void {
  if (!p.holster || p.overlay) return
  const range = p.holster.children.at(-1)!
  const rig = enMain(p)
  const { root } = rig.pistol!
  const vers = new Vector3()
  let leve = 0
  p.overlay = (_bones, { aimAt }, step) => {
    leve = saturate(leve + (aimAt ? step : -step) / DEGAINER.duree)
    root.visible = leve > DEGAINER.prise
    range.visible = !root.visible
    if (aimAt) vers.copy(aimAt)
    if (leve) viser(p, rig, vers, ramp(leve))
  }
}

/** Where the barrel of the pistol in his hand ends; null while he holds none. */
export function boutDuCanon({ c }: MapNpc, out: Vector3): Vector3 | null {
  const pistolet = c.bones['hand.R'].getObjectByName(EN_MAIN)
  return pistolet?.visible ? pistolet.localToWorld(out.copy(pistolet.userData.canon)) : null
}

/** `part` of the way from the pose that he had. */
function viser({ c, yaw, kick }: MapNpc, rig: AimRig, vers: Vector3, part: number): void {
  const os = c.skeleton.bones
  for (const [i, { quaternion }] of os.entries()) {
    _avant[i] ??= new Quaternion()
    _avant[i].copy(quaternion)
  }
  rig.yaw = yaw
  rig.apply(vers, 0, kick)
  for (const [i, { quaternion }] of os.entries()) quaternion.slerp(_avant[i], 1 - part)
}

function enMain({ c }: MapNpc): AimRig {
  const { model, points } = buildBeretta()
  const root = new Group().add(model)
  root.position.set(...GRIP.pos)
  gunFrame(GRIP, root.quaternion)
  root.name = EN_MAIN
  root.userData.canon = points.muzzle
  root.visible = false
  c.bones['hand.R'].add(root)
  const gauche = {
    pos: new Vector3(...SUPPORT.pos),
    quat: new Quaternion().setFromEuler(new Euler(...SUPPORT.rot)),
  }
  return new AimRig(c, { root, muzzle: points.muzzle, bore: points.muzzle.y }, gauche)
}
