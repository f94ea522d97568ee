// Where arms and legs come out of the trunk, and at elbows and knees, two parts' skins are sewn together. A sheet
// makes each part as wide as it likes; sewn, they leave no notch at the shoulder and no step at the hip.
import { PART_SEAMS } from '../data'
import { BONE_INDEX } from '../rig'
import type { BodyParts, PartKind, SegmentName } from '../types'
import type { Skin } from './deform'

/** How far a seam lies towards where the lower part would have it. The trunk cuts the armhole; an arm follows. */
const SAY: Partial<Record<PartKind, number>> = { upperarm: 0.15, thigh: 0.45, forearm: 0.3, shin: 0.3 }
/** A bare arm draws a thick vest in: farther out, the skin behind the shoulder would fold over. */
const BARE_ARM = 0.5

/** Brings the two sides of every seam together. */
export function sewPositions(parts: BodyParts): void {
  for (const { upper, lower, stitches } of PART_SEAMS) {
    const [trunk, limb] = [parts[upper], parts[lower]]
    const bare = limb.kind === 'upperarm' && limb.layers(limb.chainX(0.2)).length === 0
    const say = bare ? BARE_ARM : SAY[limb.kind]!
    for (const [above, below] of stitches) {
      const p = trunk.meshPositions![above[0]]
      const { t, th } = trunk.project(p)
      p.addScaledVector(trunk.dir(th), trunk.backD(t, th)).lerp(limb.meshPositions![below[0]], say)
      for (const i of above) trunk.meshPositions![i].copy(p)
      for (const i of below) limb.meshPositions![i].copy(p)
    }
  }
}

/** Light runs on across a seam; at shoulder and hip the seam goes with both bones, so it never opens. */
export function sewSkins(parts: BodyParts, skins: Record<SegmentName, Skin>): void {
  for (const { upper, lower, stitches, soft } of PART_SEAMS) {
    for (const [above, below] of stitches) {
      const normal = skins[lower].normals[below[0]]
      normal.copy(skins[upper].normals[above[0]].add(normal).normalize())
    }
    if (!soft) continue
    const share = (own: SegmentName, other: SegmentName, shares: number[]) => {
      const bone = BONE_INDEX[parts[other].bone]
      parts[own].meshPositions!.forEach((p, i) => {
        if (shares[i] > 0) skins[own].shared.set(p, [bone, shares[i]])
      })
    }
    share(upper, lower, soft[0])
    share(lower, upper, soft[1])
  }
}
