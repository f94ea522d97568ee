// The wound marks of one body: made by its shots, at most thirty, and carried off by a hat that flies away.
import type { Group, Material, Matrix4, SkinnedMesh, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { filterByUvRects } from '../cutting/cutting'
import type { AccessoryKind, Calibre, LooseAccessory, ShootMode, UvRect } from '../types'
import { WoundDecal } from './bleeding'
import { decalBones, dropMark, recutAttached, showAttached } from './decals'
import { impactRing } from './impact'

/** Rings, and bleeding decals. */
const MARK_LIMIT = 30

type Marked = Pick<ShootMode, 'damage' | 'group' | 'marks' | 'bleeds'>

/** Marks a body where a bullet went in or out; false when there is no skin to mark. */
export function addWound(
  mode: Marked,
  character: Character,
  point: Vector3,
  normal: Vector3,
  scale = 1,
  calibre: Calibre = 1,
  bone = -1,
  on: AccessoryKind | null = null,
): boolean {
  const { damage, group, marks } = mode
  const source = damage?.src ?? character.mesh.geometry
  const bones = bone >= 0 ? decalBones(character, bone) : null
  const place = [character, point, normal, scale, source, calibre, bones] as const
  const ring = impactRing(...place)
  if (!ring) return false
  ring.userData.on = on
  recutAttached(damage, ring)
  group.add(ring)
  marks.push(ring)
  while (marks.length > MARK_LIMIT) dropMark(group, marks.shift()!)

  const blood = new WoundDecal(...place)
  blood.on = on
  addBleed(mode, blood)
  return true
}

/** Lays a bleeding decal on the body, unless it found no skin. */
export function addBleed({ damage, group, bleeds }: Marked, decal: WoundDecal): void {
  if (!decal.mesh) {
    decal.dispose()
    return
  }
  recutAttached(damage, decal.mesh)
  group.add(decal.mesh)
  bleeds.push(decal)
  while (bleeds.length > MARK_LIMIT) dropBleed(group, bleeds.shift()!)
}

export function dropBleed(group: Group, decal: Marked['bleeds'][number]): void {
  if (decal.mesh) dropMark(group, decal.mesh)
  decal.dispose()
}

/** Hands an accessory what lies on it; a mark on its edge is shared with the body. */
export function carryMarks(
  mode: Pick<ShootMode, 'group' | 'marks' | 'bleeds'>,
  accessory: LooseAccessory,
  rects: UvRect[],
  bones: Matrix4[],
): void {
  const { group } = mode
  const carry = (mark: SkinnedMesh, on: AccessoryKind | null) => {
    const part = filterByUvRects(mark.geometry, rects, 'srcUv', true)
    if (part.attributes.position!.count) accessory.attach(part, mark.material as Material, bones)
    if (part !== mark.geometry) part.dispose()
    if (on === accessory.kind) dropMark(group, mark)
    else showAttached(mark, filterByUvRects(mark.geometry, rects, 'srcUv'))
  }
  for (const ring of mode.marks) carry(ring, ring.userData.on)
  mode.marks = mode.marks.filter(ring => ring.userData.on !== accessory.kind)
  for (const blood of mode.bleeds) {
    if (blood.mesh) carry(blood.mesh, blood.on)
    if (blood.on !== accessory.kind) continue
    blood.mesh = null
    accessory.bleeds.push(blood)
  }
  mode.bleeds = mode.bleeds.filter(blood => blood.on !== accessory.kind)
}
