// The stage of the endings: the village's exit, the manor that it looks at, and places measured from the two.
import {
  Group,
  type Object3D,
  Sprite,
  SpriteMaterial,
  type SpriteMaterialParameters,
  type Texture,
  Vector3,
} from 'three'
import type { MapItem } from '../../world/types'
import { tacheDouce } from '../rencontres/decor'
import type { Jeu, MapNpc } from '../types'

/** Metres north of the exit at which a map without a manor has it. */
const MANOIR_ABSENT = 150

export interface Plateau {
  /** The exit and the manor, on the ground. */
  at: Vector3
  manoir: Vector3
  item?: MapItem
  /** Towards the manor, and to the right of that. */
  dir: Vector3
  side: Vector3
  yaw: number
  /** What a scene adds, to be taken away together. */
  fx: Object3D
}

const estLeManoir = ({ type, kind, name = '' }: MapItem) =>
  type === 'building' && (kind === 'manoir' || /manor|manoir/i.test(name))

export const auSol = ({ P }: Jeu, x: number, z: number, haut = 0) =>
  new Vector3(x, P.world.ground(x, z) + haut, z)

export const escortes = ({ P }: Jeu): MapNpc[] => P.state.people?.list.filter(p => p.escorte && !p.dead) ?? []

export function setupEndingStage(jeu: Jeu): Plateau {
  const { P, W, map } = jeu
  const { position } = P.dada.root
  const sortie = jeu.triggers.find(({ kind }) => kind === 'fin du jeu')
  const at = auSol(jeu, sortie?.x ?? position.x, sortie?.y ?? position.z)
  const item = map.items.find(estLeManoir)
  const manoir = auSol(jeu, item?.x ?? at.x, item?.y ?? at.z - MANOIR_ABSENT)
  const dir = manoir.clone().sub(at).setY(0).normalize()
  const side = new Vector3(-dir.z, 0, dir.x)
  const plateau = { at, manoir, item, dir, side, yaw: Math.atan2(dir.x, dir.z), fx: new Group() }
  W.group.add(plateau.fx)

  P.moves.cancel()
  P.state.vel.set(0, 0, 0)
  position.copy(at)
  tournerDada(jeu, plateau.yaw)
  P.setMode('holster')
  for (const [k, p] of escortes(jeu).entries()) placer(p, lieu(plateau, 0.4, 1.1 * (k + 1)), plateau.yaw)
  return plateau
}

/** `a` metres from the exit away from the manor, `b` to the right, `h` above the exit's ground. */
export function lieu({ at, dir, side }: Plateau, a: number, b: number, h = 0): Vector3 {
  return at
    .clone()
    .addScaledVector(dir, -a)
    .addScaledVector(side, b)
    .setY(at.y + h)
}

export function tournerDada({ P: { dada, state } }: Jeu, yaw: number): void {
  dada.root.rotation.y = state.rig!.yaw = state.camYaw = state.explore.yaw = yaw
}

export function placer(p: MapNpc, { x, z }: Vector3, yaw: number, pose = 'debout'): void {
  Object.assign(p, { x, z, yaw, talk: null, routine: { kind: 'still', pose } })
}

let lueur: Texture | undefined

/** A soft spot that no fog dims. */
export function halo({ fx }: Plateau, at: Vector3, taille: number, aspect: SpriteMaterialParameters): Sprite {
  lueur ??= tacheDouce(1, 0.35, 0.6)
  const sprite = new Sprite(new SpriteMaterial({ map: lueur, fog: false, depthWrite: false, ...aspect }))
  sprite.position.copy(at)
  sprite.scale.setScalar(taille)
  fx.add(sprite)
  return sprite
}
