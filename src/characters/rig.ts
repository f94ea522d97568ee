// The 24 bones that every character shares, and where a sheet's proportions put their joints.
// The order of BONES is the skin index of every character's geometry.

import { Bone, Skeleton, Vector3 } from 'three'
import type { BodyTemplate, BoneDefinition, BuiltSkeleton, CharacterSpec, Rig, TemplateJoint } from './types'

const bone = (name: string, parent: string | null, joint: string | null): BoneDefinition => ({
  name,
  parent,
  joint,
})

/**
 * A parent must stand before its children, because buildSkeleton attaches each bone to one it has
 * already made. Root has no joint and rests at the origin; the other joint names are keys of
 * `Rig.J`.
 */
export const BONES: readonly BoneDefinition[] = [
  bone('root', null, null),
  bone('hips', 'root', 'hips'),
  bone('spine', 'hips', 'waist'),
  bone('head', 'spine', 'neck'),
  bone('upperarm.L', 'spine', 'shoulder_L'),
  bone('forearm.L', 'upperarm.L', 'elbow_L'),
  bone('hand.L', 'forearm.L', 'wrist_L'),
  bone('thigh.L', 'hips', 'hip_L'),
  bone('shin.L', 'thigh.L', 'knee_L'),
  bone('foot.L', 'shin.L', 'ankle_L'),
  bone('upperarm.R', 'spine', 'shoulder_R'),
  bone('forearm.R', 'upperarm.R', 'elbow_R'),
  bone('hand.R', 'forearm.R', 'wrist_R'),
  bone('thigh.R', 'hips', 'hip_R'),
  bone('shin.R', 'thigh.R', 'knee_R'),
  bone('foot.R', 'shin.R', 'ankle_R'),
  bone('fingers.L', 'hand.L', 'fingers_L'),
  bone('fingers.R', 'hand.R', 'fingers_R'),
  bone('breast.L', 'spine', 'breast_L'),
  bone('breast.R', 'spine', 'breast_R'),
  bone('hair.1', 'head', 'hair_1'),
  bone('hair.2', 'hair.1', 'hair_2'),
  bone('lock.L', 'head', 'lock_L'),
  bone('lock.R', 'head', 'lock_R'),
]

export const BONE_INDEX: Readonly<Record<string, number>> = Object.fromEntries(
  BONES.map((row, i) => [row.name, i]),
)

/** Share of the head axis, from the neck joint up, that `neckLength` stretches. */
export const NECK_SPLIT = 0.12

/**
 * Placed once, while the names in PAIRED are worked out for the left side and mirrored to the
 * right.
 */
const MIDLINE = ['hips', 'crotch', 'waist', 'neck', 'headTop'] as const
const PAIRED = ['shoulder', 'elbow', 'wrist', 'handEnd', 'hip', 'knee', 'ankle', 'heelMid', 'toeMid'] as const

/** Joints of a normalised sheet on the blended template, standing on a sole of `sole` metres. */
export function computeRig(sheet: CharacterSpec, template: BodyTemplate, sole = 0): Rig {
  const b = sheet.body
  // Gives a new vector on each call, so onHip and underAnkle may change theirs without touching
  // the template or `o`.
  const at = (name: TemplateJoint) => {
    const [x, y, z] = Array.from(template.joints[name])
    return new Vector3(x, y, z)
  }
  const o = {
    neck: at('neck'),
    headTop: at('headTop'),
    waist: at('waist'),
    shoulder: at('shoulder'),
    elbow: at('elbow'),
    wrist: at('wrist'),
    handEnd: at('handEnd'),
    knee: at('knee'),
    ankle: at('ankle'),
    hip: at('hip'),
  }

  // From the ground up: the legs carry the trunk, the trunk the arms and the head.
  const hipX = o.hip.x * b.hipWidth
  // How far the hip joint moves sideways, in template units. The knee takes 0.6 of it and the
  // ankle 0.35, so the legs slant: a hip moved by 0.01 takes the knee along by 0.006 and the ankle
  // by 0.0035.
  const wider = hipX - o.hip.x
  // The ankle keeps its template height whatever `legLength` is; only shin and thigh stretch, each
  // from the joint below it.
  const ankle = new Vector3(o.ankle.x + 0.35 * wider, o.ankle.y, o.ankle.z)
  const knee = new Vector3(o.knee.x + 0.6 * wider, ankle.y + (o.knee.y - o.ankle.y) * b.legLength, o.knee.z)
  const hip = new Vector3(hipX, knee.y + (o.hip.y - o.knee.y) * b.legLength, o.hip.z)
  // Keeps a trunk joint at its template distance above or below the hip, so longer legs raise it
  // without stretching it.
  const onHip = (name: TemplateJoint) => {
    const p = at(name)
    p.y = hip.y + (p.y - o.hip.y)
    return p
  }
  const waist = onHip('waist')
  const neck = new Vector3(0, waist.y + (o.neck.y - o.waist.y) * b.torsoLength, o.neck.z)
  const shoulder = new Vector3(
    o.shoulder.x * b.shoulderWidth,
    neck.y - (o.neck.y - o.shoulder.y) * b.torsoLength,
    o.shoulder.z,
  )
  // Each part of the arm is the template's own offset, scaled and hung on the joint before it, so
  // the order shoulder, elbow, wrist matters. The hand's offset is not scaled: long arms do not
  // get long hands.
  const elbow = o.elbow.clone().sub(o.shoulder).multiplyScalar(b.armLength).add(shoulder)
  const wrist = o.wrist.clone().sub(o.elbow).multiplyScalar(b.armLength).add(elbow)
  const handEnd = o.handEnd.clone().sub(o.wrist).add(wrist)
  // The foot follows its ankle sideways only. Its height can stay the template's because the
  // ankle's does too.
  const underAnkle = (name: TemplateJoint) => {
    const p = at(name)
    p.x = ankle.x + (p.x - o.ankle.x)
    return p
  }

  const axis = (o.headTop.y - o.neck.y) * b.headSize
  const stretch = b.neckLength
  const split = NECK_SPLIT * stretch
  // Both pieces meet at `split`, so the axis has no jump. With `neckLength` 1.5 the split moves
  // from 0.12 to 0.18: 0.06 maps to 0.09, and 0.5 to 0.56. `unmap` undoes this, and needs a
  // stretch above zero.
  const map = (f: number) => (f < NECK_SPLIT ? f * stretch : split + (f - NECK_SPLIT))
  const unmap = (g: number) => (g < split ? g / stretch : g - split + NECK_SPLIT)
  const headTop = new Vector3(0, neck.y + axis * map(1), o.headTop.z)

  const H = b.height / 100
  // Dividing by the height of the assembled figure keeps `height` exact whatever the proportions:
  // if long legs bring headTop to 1.05, 180 cm gives k = 1.8 / 1.05, about 1.714, and the whole
  // body shrinks to fit.
  const k = H / headTop.y
  const midline = { hips: onHip('hips'), crotch: onHip('crotch'), waist, neck, headTop }
  const left = {
    shoulder,
    elbow,
    wrist,
    handEnd,
    hip,
    knee,
    ankle,
    heelMid: underAnkle('heelMid'),
    toeMid: underAnkle('toeMid'),
  }
  const J: Record<string, Vector3> = {}
  // `sole` is in metres already, so it is added after the scaling.
  const place = (p: Vector3) => new Vector3(p.x * k, p.y * k + sole, p.z * k)
  for (const name of MIDLINE) J[name] = place(midline[name])
  for (const name of PAIRED) {
    const p = place(left[name])
    J[`${name}_L`] = p
    J[`${name}_R`] = new Vector3(-p.x, p.y, p.z)
  }
  return { J, k, H, sole, head: { len: axis * k, map, unmap } }
}

/** Bones at rest on a complete rig: the builder adds fingers, breasts, hair and locks before this. */
export function buildSkeleton(rig: Rig): BuiltSkeleton {
  const byName: Record<string, Bone> = {}
  const bones = BONES.map(row => {
    const bone = new Bone()
    bone.name = row.name
    if (row.joint) bone.position.copy(rig.J[row.joint])
    if (row.parent) {
      // Bones have no rotation at rest, so a position relative to the parent is just the
      // difference of the two joints. Under the root, which has no joint, the joint's own position
      // stands.
      const parentJoint = BONES[BONE_INDEX[row.parent]].joint
      if (parentJoint) bone.position.sub(rig.J[parentJoint])
      byName[row.parent].add(bone)
    }
    byName[row.name] = bone
    return bone
  })
  for (const side of ['L', 'R']) {
    // Heel and toe as distances along z from the ankle, in metres; the heel comes first.
    const [ankle, heel, toe] = ['ankle', 'heelMid', 'toeMid'].map(joint => rig.J[`${joint}_${side}`].z)
    byName[`foot.${side}`].userData.sole = [heel - ankle, toe - ankle]
  }
  // The skeleton takes its bind pose from the bones' world matrices.
  bones[0].updateMatrixWorld(true)
  return { bones, byName, skeleton: new Skeleton(bones) }
}
