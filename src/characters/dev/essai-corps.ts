// A whole body without the rest of a person, for tests of what stands on it.
import { type Bone, Vector3 } from 'three'
import { atlasLayout } from '../atlas'
import { bodySegmentDefs } from '../body/body'
import { buildBodySegments } from '../body/body-segments'
import { standingRig } from '../body/carriage'
import { garmentLayers } from '../body/garments'
import { MeshBuilder } from '../body/mesh-builder'
import { bodyTemplate } from '../body/template'
import { BONES, buildSkeleton } from '../rig'
import { createDefaultSpec } from '../spec'
import type {
  BuiltBody,
  BuiltSkeleton,
  CharacterSpec,
  GarmentLayer,
  SegmentContext,
  SegmentName,
} from '../types'
import { DETAIL_LEVELS } from '../workshop/detail'

export function essaiContexte(
  spec: CharacterSpec = createDefaultSpec('male'),
  taille = 512,
): SegmentContext & { gb: MeshBuilder } {
  const prof = bodyTemplate(spec.body.sex)
  const garments = garmentLayers(spec)
  const sheet = { spec, prof, garments, atlas: atlasLayout(taille), detail: DETAIL_LEVELS.normal }
  return { ...sheet, rig: standingRig(sheet), gb: new MeshBuilder(taille) }
}

export function essaiCorps(
  spec?: CharacterSpec,
  taille?: number,
): SegmentContext & BuiltBody & { gb: MeshBuilder } {
  const context = essaiContexte(spec, taille)
  return { ...context, ...buildBodySegments(context) }
}

/** The body's bones; those of hair and locks, which it hasn't, lie in its head. */
export function essaiOs({ rig, parts }: ReturnType<typeof essaiCorps>): BuiltSkeleton {
  for (const side of ['L', 'R'] as const) {
    rig.J[`fingers_${side}`] = parts[`hand_${side}`].fingerJoint!
    rig.J[`breast_${side}`] = parts.torso.breastAnchors?.[side] ?? new Vector3()
  }
  for (const { joint } of BONES) if (joint) rig.J[joint] ??= parts.head.center(0.6)
  return buildSkeleton(rig)
}

/** Where every vertex of the body lies once `poser` has turned its bones. */
export function essaiPose(
  body: ReturnType<typeof essaiCorps>,
  poser: (bones: Record<string, Bone>) => void,
): Vector3[] {
  const { bones, byName, skeleton } = essaiOs(body)
  poser(byName)
  bones[0].updateMatrixWorld(true)
  const moves = bones.map((bone, i) => bone.matrixWorld.clone().multiply(skeleton.boneInverses[i]))
  const { pos, si, sw, count } = body.gb
  const moved = new Vector3()
  return Array.from({ length: count }, (_, i) => {
    const p = new Vector3()
    for (let slot = 4 * i; slot < 4 * i + 4; slot++) {
      if (sw[slot]) p.addScaledVector(moved.fromArray(pos, 3 * i).applyMatrix4(moves[si[slot]]), sw[slot])
    }
    return p
  })
}

/** One part in clothes of the test's own; nothing is emitted. */
export function essaiSegment(name: SegmentName, items: GarmentLayer[] = [], sole = 0) {
  const context = essaiContexte()
  context.garments = { ...context.garments, items, sole }
  const { defs, make } = bodySegmentDefs(context)
  return make(defs.find(row => row.name === name)!)
}
