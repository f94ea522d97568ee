// What a character wears on its head, and how a hit takes it off: its triangles leave the body, with the wounds
// that lie on them, and go on as a thing of their own.
import {
  type BufferGeometry,
  type Intersection,
  type Material,
  Quaternion,
  type Texture,
  Vector3,
} from 'three'
import { BONE_INDEX, NECK_SPLIT } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { carryMarks } from '../blood/marks'
import { filterByUvRects, inRects } from '../cutting/cutting'
import { worldSkinMatrices } from '../cutting/posed'
import { boneSkinMatrix, boneUnskinMatrix, dominantBone } from '../cutting/skin'
import type { AccessoryKind, AccessoryKit, ShootMode, UvRect } from '../types'
import { ACCESSORY_REGIONS, accessoryRects, HAIR_REGIONS, LooseAccessory } from './accessories'

const LOOSE_LIMIT = 10
/** m/s */
const HEAD_SPEED_MAX = 4

/** The head gear of the character that stands now. */
export function accessories(mode: Pick<ShootMode, 'char' | 'kit'>): AccessoryKit | null {
  const { char } = mode
  if (!char) return null
  if (mode.kit?.c === char) return mode.kit
  const rects = {} as Record<AccessoryKind, UvRect[]>
  for (const kind of Object.keys(ACCESSORY_REGIONS) as AccessoryKind[])
    rects[kind] = accessoryRects(char, ACCESSORY_REGIONS[kind])
  mode.kit = { c: char, head: BONE_INDEX.head!, hair: accessoryRects(char, HAIR_REGIONS), rects }
  return mode.kit
}

/** Whether a ray met the head itself: neither the neck nor hair. */
export function onHead({ face, uv, point }: Intersection, body: BufferGeometry, kit: AccessoryKit): boolean {
  if (!face || dominantBone(body, [face.a, face.b, face.c]) !== kit.head) return false
  if (uv && inRects(kit.hair, uv.x, uv.y)) return false
  const { c, head } = kit
  const rest = c.mesh.worldToLocal(point.clone()).applyMatrix4(boneUnskinMatrix(c, head))
  return c.parts.head.project(rest).t >= NECK_SPLIT
}

const atlasOf = ({ mesh }: Character): Texture => {
  const material: Material & { map?: Texture } = mesh.userData.baseMaterial ?? mesh.material
  return material.map!
}

/** Takes these off. What isn't worn, or isn't any more, is passed over. */
export function knockOff(
  mode: Pick<ShootMode, 'char' | 'kit' | 'damage' | 'group' | 'marks' | 'bleeds' | 'loose'>,
  kinds: Iterable<AccessoryKind>,
): LooseAccessory[] {
  const { char, damage, group, loose } = mode
  const kit = accessories(mode)
  if (!char || !damage || !kit) return []
  char.root.updateMatrixWorld(true)
  const bones = worldSkinMatrices(char.mesh)
  const off: LooseAccessory[] = []
  for (const kind of kinds) {
    const rects = kit.rects[kind]
    if (!rects.length) continue
    const worn = filterByUvRects(char.mesh.geometry, rects, 'uv', true)
    if (!worn.attributes.position!.count) continue
    const accessory = new LooseAccessory(kind, worn, bones, atlasOf(char))
    if (worn !== char.mesh.geometry) worn.dispose()
    if (kind === 'hat') takeGlass(char, accessory, bones)
    carryMarks(mode, accessory, rects, bones)
    damage.removeRegions(rects, kit.head)
    group.add(accessory.root)
    off.push(accessory)
  }
  loose.push(...off)
  while (loose.length > LOOSE_LIMIT) loose.shift()!.dispose()
  return off
}

/** A visor goes with its helmet. */
function takeGlass({ glass }: Character, hat: LooseAccessory, bones: Parameters<typeof hat.attach>[2]): void {
  if (!glass || glass.userData.off) return
  hat.attach(glass.geometry, glass.material, bones)
  glass.userData.off = true
  glass.visible = false
}

/** Where the head is, in the world, and how fast it moves; no speed before two poses were shown. */
export function headMotion({ char, reactor }: Pick<ShootMode, 'char' | 'reactor'>): {
  head: Vector3
  vHead: Vector3 | null
} {
  const { mesh, parts } = char!
  const bone = BONE_INDEX.head!
  const head = parts.head.center(0.6).clone().applyMatrix4(boneSkinMatrix(char!, bone))
  head.applyMatrix4(mesh.matrixWorld)
  const { P, Pp, dt } = reactor?.shownPose() ?? { P: [], Pp: [], dt: 0 }
  if (!(dt > 0)) return { head, vHead: null }
  const vHead = new Vector3().subVectors(P[bone]!, Pp[bone]!).divideScalar(dt)
  vHead.applyQuaternion(mesh.getWorldQuaternion(new Quaternion())).clampLength(0, HEAD_SPEED_MAX)
  return { head, vHead }
}
