// People on the ground: the dead that a map lays out, each in a sprawl of his own, and the wounded on their backs.
import { type Bones, rotateBoneByEuler as turn } from '../bones'
import type { CorpseLayout, LyingLayout, MapNpc } from '../types'
import { bloodPool } from './belongings'
import type { People } from './people'

/** Metres from the heels to the head, over which the slope is taken. */
const BODY_LENGTH = 1.7
const USUAL_HIP = 0.95
/** From the hips to the chest, where the blood is. */
const POOL_OFFSET = 0.35

export function lay(people: People, npc: MapNpc): void {
  const { R, yaw } = npc
  const back = R() < 0.67
  const a = [
    -0.2 + 0.6 * R(),
    0.4 + 1.1 * R(),
    -0.2 + 0.6 * R(),
    0.3 + 1.1 * R(),
    0.1 + 0.9 * R(),
    0.1 + 0.9 * R(),
  ]
  const l = [
    0.3 * R(),
    0.05 + 0.25 * R(),
    R() < 0.5 ? 0.3 + 0.5 * R() : 0,
    0.05 + 0.2 * R(),
    0.4 * R(),
    0.9 * R(),
  ]
  const h = [-0.15 + 0.3 * R(), (R() < 0.5 ? -1 : 1) * (0.5 + 0.6 * R())]
  npc.dead = { back, hip: hipHeight(npc), a, l, h }

  const toChest = back ? -POOL_OFFSET : POOL_OFFSET
  const x = npc.x + Math.sin(yaw) * toChest
  const z = npc.z + Math.cos(yaw) * toChest
  npc.pool = bloodPool(R)
  npc.pool.position.set(x, people.groundAt(x, z, npc) + 0.012, z)
  npc.parent.add(npc.pool)
}

export function hipHeight({ c }: MapNpc): number {
  return c.rig.J.hips?.y ?? USUAL_HIP
}

/** Tips the body over along the slope, its hips over its place. */
export function placeLying(people: People, npc: MapNpc, { back, hip }: LyingLayout): void {
  const s = back ? 1 : -1
  const fx = Math.sin(npc.yaw) * s
  const fz = Math.cos(npc.yaw) * s
  const x = npc.x + fx * hip
  const z = npc.z + fz * hip
  const heels = people.groundAt(x, z, npc)
  const head = people.groundAt(x - fx * BODY_LENGTH, z - fz * BODY_LENGTH, npc)
  const { root } = npc.c
  root.rotation.set(s * (Math.atan2(head - heels, BODY_LENGTH) - Math.PI / 2), npc.yaw, 0, 'YXZ')
  root.position.set(x, heels + (back ? 0.13 : 0.14) + (npc.lift ?? 0), z)
}

/** On the rest pose. */
export function corpse(bones: Bones, { a, l, h }: CorpseLayout): void {
  turn(bones['upperarm.L'], -a[0], 0, a[1])
  turn(bones['upperarm.R'], -a[2], 0, -a[3])
  turn(bones['forearm.L'], -a[4])
  turn(bones['forearm.R'], -a[5])
  turn(bones['thigh.L'], -l[0], 0, l[1])
  turn(bones['thigh.R'], -l[2], 0, -l[3])
  turn(bones['shin.L'], l[4])
  turn(bones['shin.R'], l[5])
  turn(bones.head, h[0], h[1])
}
