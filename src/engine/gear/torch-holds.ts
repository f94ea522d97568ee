// Where the flashlight sits: clipped to Dada's chest over his coat and his straps, in his hand, under a fore-end.
import { Box3, Group, Matrix4, type Mesh, type Object3D, Quaternion, Vector3 } from 'three'
import { invert } from '../../armes/aim'
import type { Character } from '../../characters/types'
import type { HandFrame, LongGun, Triple, WeaponRow } from '../types'
import { TORCH_SIZE } from './torch-model'
import { compose, look, newFrame } from './transforms'

/** On every body the same: left of the breastbone, pointing down and a little ahead. */
export const TORCH_CLIP = { x: 0.128, y: 1.515, axis: [0.1, -1, 0.42] as Triple, gap: 0.005 }
/** The lamp in the fist, from the left hand's bone. */
export const TORCH_PICK = { at: [-0.024, -0.08, 0.038] as Triple }
const FORE = { gap: 0.004, back: 0.04 }

const BEHIND = new Vector3(0, 0, -1)
const AHEAD = new Vector3(0, 0, 1)

export function pickHold(): HandFrame {
  const turn = new Matrix4().makeBasis(new Vector3(0, -1, 0), new Vector3(-1, 0, 0), BEHIND)
  return { pos: new Vector3(...TORCH_PICK.at), quat: new Quaternion().setFromRotationMatrix(turn) }
}

// ------------------------------------------------------------------------------------------------- the chest

type Triangle = [Vector3, Vector3, Vector3]

/** Hangs the clip on the spine, as far out as what he wears there. */
export function buildMount(
  dada: Character,
  torch: Object3D,
  straps: Mesh[],
): { mount: Group; bind: HandFrame } {
  const { x, y, axis, gap } = TORCH_CLIP
  const quat = look(new Vector3(...axis), BEHIND, new Quaternion())
  const placed = pointsOf(torch).map(point => point.applyQuaternion(quat).add(new Vector3(x, y, 0)))
  const near = new Box3().setFromPoints(placed).expandByVector(new Vector3(0.05, 0.05, 10))
  const cloth = [dada.mesh as Mesh, ...straps].flatMap(mesh => trianglesIn(mesh, near))
  let depth = -Infinity
  for (const point of placed) depth = Math.max(depth, surfaceAt(cloth, point.x, point.y) + gap - point.z)
  const bind = { pos: new Vector3(x, y, Number.isFinite(depth) ? depth : 0.15), quat }

  const mount = new Group()
  mount.name = 'pince de la lampe'
  const { spine } = dada.bones
  new Matrix4()
    .compose(bind.pos, bind.quat, new Vector3(1, 1, 1))
    .premultiply(dada.mesh.bindMatrix)
    .premultiply(dada.skeleton.boneInverses[dada.skeleton.bones.indexOf(spine)])
    .decompose(mount.position, mount.quaternion, mount.scale)
  spine.add(mount)
  return { mount, bind }
}

function pointsOf(torch: Object3D): Vector3[] {
  return torch.children.flatMap(part => {
    const { position } = (part as Mesh).geometry.attributes
    return Array.from({ length: position.count }, (_, i) => new Vector3().fromBufferAttribute(position, i))
  })
}

function trianglesIn({ geometry }: Mesh, box: Box3): Triangle[] {
  const { index, attributes, drawRange } = geometry
  const { position } = attributes
  const found: Triangle[] = []
  const end = Math.min(index?.count ?? position.count, drawRange.start + drawRange.count)
  for (let i = drawRange.start; i + 2 < end; i += 3) {
    const corner = (k: number) => new Vector3().fromBufferAttribute(position, index?.getX(i + k) ?? i + k)
    const triangle: Triangle = [corner(0), corner(1), corner(2)]
    if (triangle.some(point => box.containsPoint(point))) found.push(triangle)
  }
  return found
}

/** How far ahead the cloth lies there; −∞ beside it. */
function surfaceAt(cloth: Triangle[], x: number, y: number): number {
  let front = -Infinity
  for (const [a, b, c] of cloth) {
    const area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)
    if (Math.abs(area) < 1e-12) continue
    const u = ((x - a.x) * (c.y - a.y) - (c.x - a.x) * (y - a.y)) / area
    const v = ((b.x - a.x) * (y - a.y) - (x - a.x) * (b.y - a.y)) / area
    if (u < 0 || v < 0 || u + v > 1) continue
    front = Math.max(front, a.z + u * (b.z - a.z) + v * (c.z - a.z))
  }
  return front
}

// ---------------------------------------------------------------------------------------------- a long gun

/** The lamp between palm and fore-end. */
export interface ForeHold {
  /** The lamp in the hand's frame. */
  grip: HandFrame
  /** Out of the gun towards the palm, in the gun's frame, and how far the hand moves that way. */
  m: Vector3
  shift: number
  /** From the gun's holding point to the lamp's axis. */
  depth: number
}

/** `hand` is the left hand on the gun without a lamp. */
export function foreHold(
  gun: LongGun,
  support: NonNullable<WeaponRow['support']>,
  hand: HandFrame,
): ForeHold {
  const { head, body, len } = TORCH_SIZE
  const point = gun.support.clone()
  point.z += support.shift
  const palm = new Vector3(support.palm[0], support.palm[1], 0).normalize()
  const m = palm.clone().negate()
  const rear = point.z - FORE.back
  const clear = head + FORE.gap
  let depth = support.depth
  for (const { x, y, z } of gun.hull()) {
    if (z < rear - 0.01 || z > rear + len + 0.01) continue
    const [tx, ty] = [x - point.x, y - point.y]
    const along = tx * m.x + ty * m.y
    const across = Math.hypot(tx - along * m.x, ty - along * m.y)
    if (across < clear) depth = Math.max(depth, along + Math.sqrt(clear * clear - across * across))
  }
  const lamp = { pos: point.addScaledVector(m, depth), quat: look(AHEAD, palm, new Quaternion()) }
  lamp.pos.z = rear
  const shift = depth + body + 0.003 - support.depth
  const moved = { pos: hand.pos.clone().addScaledVector(m, shift), quat: hand.quat }
  return { grip: compose(invert(moved), lamp, newFrame()), m, shift, depth }
}
