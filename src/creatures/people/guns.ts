// The weapons of guards and cultists: who gets which, how a long gun is held at the ready, and where it falls.
import { Group, Matrix4, type Mesh, type Object3D, Quaternion, Vector3 } from 'three'
import { AimRig, handOn, invert, LONG } from '../../armes/aim'
import { buildRifle } from '../../armes/carabine'
import { buildShotgun } from '../../armes/fusil'
import { buildBeretta } from '../../armes/pistolet'
import { Sling } from '../../armes/sling'
import type { GunModel, HandHold } from '../../armes/types'
import type { Side } from '../../characters/types'
import { UP } from '../../shared/space'
import { rotateBoneByEuler } from '../bones'
import type { HeldGun, MapNpc } from '../types'
import { buildHolster, buildMachete, MACHETE_HOLD, shadowed } from './belongings'
import type { People } from './people'

const NPC_GUN_HOLD = {
  grip: { pos: new Vector3(0.03, -0.06, 0), barrel: new Vector3(0, -1, 0.42), up: new Vector3(0, 0.42, 1) },
  support: { palm: [-0.5, 0.86, 0], fingers: [-0.45, 0.1, 0.9], depth: 0.034, reach: 0.04 } as HandHold,
  /** By gun: metres that the left hand holds further along it, and the shoulder that it hangs over. */
  shift: { 'fusil à pompe': -0.06, 'carabine à lunette': -0.04 } as Record<string, number>,
  mount: { 'fusil à pompe': 'R', 'carabine à lunette': 'L' } as Record<string, Side>,
  /** Where a guard at rest points his gun. */
  ready: { ahead: 3.2, left: 0.8, up: 0.1, stance: 1 },
}
const AIMING = { sh: 1, stance: NPC_GUN_HOLD.ready.stance }
const AT_REST = { sh: 0, stance: NPC_GUN_HOLD.ready.stance }

const _point = new Vector3()
const _head = new Quaternion()
const _place = new Matrix4()
const _inHand = new Matrix4()
const _toParent = new Matrix4()
const ONE = new Vector3(1, 1, 1)

export function arm(people: People, npc: MapNpc): void {
  const { c, o } = npc
  if (o.arme === 'machette') {
    npc.blade = buildMachete()
    npc.blade.position.set(...MACHETE_HOLD.pos)
    npc.blade.rotation.set(...MACHETE_HOLD.rot)
    npc.gunName = 'machette'
    ;(c.bones['hand.R'] ?? c.root).add(npc.blade)
    return
  }
  const patrols = o.pose === 'patrouille'
  const pistol = o.arme ? o.arme === 'pistolet' : !npc.dead && !patrols && ++people.posted % 2 === 0
  const gun = pistol ? buildBeretta() : longGunFor(npc)
  npc.gunName = gun.name
  shadowed(gun.model)
  if (pistol) {
    npc.gun = null
    npc.holster = buildHolster(gun.model)
    c.bones.hips.add(npc.holster)
    return
  }

  const long = wrapGun(gun)
  npc.long = long
  npc.gun = long.root
  if (patrols) {
    npc.mount = new Sling(c).add(long, NPC_GUN_HOLD.mount[long.name] ?? 'R')
    npc.mount.group.add(long.root)
    npc.slung = true
    return
  }
  npc.parent.add(long.root)
  if (!npc.dead) holdAtTheReady(npc, long)
}

/** It lies on its side, to the right of who let go of it. */
export function dropGun(people: People, npc: MapNpc): void {
  const { gun, yaw, R } = npc
  if (!gun) return
  const x = npc.x + 0.6 * Math.sin(yaw - 1.3)
  const z = npc.z + 0.6 * Math.cos(yaw - 1.3)
  const angle = yaw + 1.2 + R()
  const barrel = new Vector3(Math.cos(angle), 0, Math.sin(angle))
  gun.position.set(x, people.groundAt(x, z, npc) + 0.035, z)
  gun.quaternion.copy(quatFromAxes(barrel, barrel.clone().cross(UP)))
  if (!gun.parent) npc.parent.add(gun)
  npc.rig = null
}

/** The gun in both hands: at the ground ahead, or in the shoulder when the game names a target. */
export function readyPose(people: People, npc: MapNpc, step: number): void {
  const { rig, long, hands, aimAt, yaw } = npc
  if (!rig || !long || !hands) return
  const { ahead, left, up, stance } = NPC_GUN_HOLD.ready
  const { head } = npc.c.bones
  const x = npc.x + ahead * Math.sin(yaw) + left * Math.cos(yaw)
  const z = npc.z + ahead * Math.cos(yaw) - left * Math.sin(yaw)
  const aim = aimAt ?? _point.set(x, people.groundAt(x, z, npc) + up, z)

  rig.yaw = yaw
  _head.copy(head.quaternion)
  const { p, q, poleR, poleL } = rig.longPose(long, aim, step, npc.kick ?? 0, null, aimAt ? AIMING : AT_REST)
  // The trunk stands sideways; the eyes stay on what is ahead, not on the sights.
  head.quaternion.copy(_head)
  rotateBoneByEuler(head, 0, LONG.blade * stance)
  putInWorld(long.root, _place.compose(p, q, ONE))
  rig.place('R', q, p, hands.grip, poleR)
  rig.place('L', q, p, hands.support, poleL)
}

/** Runs what follows the pose. A hit may throw the arms about: the gun goes with the right hand. */
export function afterPose(npc: MapNpc, step: number): void {
  const { after, rig, gun, c } = npc
  const hand = c.bones['hand.R']
  if (!after) return
  if (!rig || !gun || !hand) {
    after(step)
    return
  }
  hand.updateWorldMatrix(true, false)
  gun.updateWorldMatrix(true, false)
  _inHand.copy(hand.matrixWorld).invert().multiply(gun.matrixWorld)
  after(step)
  hand.updateWorldMatrix(true, false)
  putInWorld(gun, _place.multiplyMatrices(hand.matrixWorld, _inHand))
}

function longGunFor({ o, R }: MapNpc): GunModel {
  const shotgun = o.arme === 'fusil' || (o.arme !== 'carabine' && R() < 0.6)
  return shotgun ? buildShotgun() : buildRifle()
}

function holdAtTheReady(npc: MapNpc, long: HeldGun): void {
  const { grip, support, shift } = NPC_GUN_HOLD
  const foreEnd = long.support.clone()
  foreEnd.z += shift[long.name] ?? -0.05
  npc.rig = new AimRig(npc.c)
  npc.hands = {
    grip: invert({ pos: grip.pos, quat: quatFromAxes(grip.barrel, grip.up) }),
    support: handOn('L', foreEnd, support),
  }
}

function wrapGun({ name, model, points }: GunModel): HeldGun {
  const root = new Group().add(model)
  root.name = name
  const { muzzle, butt, pump, fore } = points
  return { root, name, muzzle, butt: butt!, support: pump ?? fore!, bore: muzzle.y, hull: () => hullOf(root) }
}

/** Every vertex, in the root's frame. */
function hullOf(root: Object3D): Vector3[] {
  const hull: Vector3[] = []
  root.updateWorldMatrix(true, true)
  const toRoot = root.matrixWorld.clone().invert()
  root.traverse(part => {
    const position = (part as Mesh).geometry?.attributes.position
    for (let i = 0; i < (position?.count ?? 0); i++) {
      hull.push(
        new Vector3().fromBufferAttribute(position, i).applyMatrix4(part.matrixWorld).applyMatrix4(toRoot),
      )
    }
  })
  return hull
}

/** Turned so that z lies along `forward`, and y as near to `up` as can be. */
function quatFromAxes(forward: Vector3, up: Vector3): Quaternion {
  const z = forward.clone().normalize()
  const y = up.clone().addScaledVector(z, -up.dot(z)).normalize()
  return new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(y.clone().cross(z), y, z))
}

function putInWorld(object: Object3D, place: Matrix4): void {
  if (object.parent) place.premultiply(_toParent.copy(object.parent.matrixWorld).invert())
  place.decompose(object.position, object.quaternion, object.scale)
  object.updateMatrixWorld()
}
