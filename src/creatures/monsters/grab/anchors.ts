// The two ends of a ligament that seizes somebody: where it leaves the monster, and where it enters the victim.

import { Matrix4, Object3D, Vector3 } from 'three'
import { FACE_LANDMARKS } from '../../../characters/body/template'
import { BONE_INDEX } from '../../../characters/rig'
import type { BodySegment, Character, SegmentName } from '../../../characters/types'
import { TAU } from '../../../shared/maths'
import { between } from '../../../shared/random'
import { skinToWorld } from '../../../wounds/cutting/skin'
import { SIDES } from '../../bones'
import type { GrabSource, GripKind, MonsterBody } from '../../types'
import { segmentOf } from '../chains'
import { limbStatus } from '../recoil'

/** How readily each is used, its bundle, and the most of its kind in one grab. */
export const GRAB_SOURCES = {
  stump: { w: 1.6, thick: 0.04, strands: 5, cap: 2 },
  hand: { w: 1.25, thick: 0.03, strands: 4, cap: 2 },
  sprout: { w: 0.85, thick: 0.022, strands: 3, cap: 2 },
  mouth: { w: 3, thick: 0.03, strands: 4, cap: 1 },
}
/** Metres from the victim's chest. */
const GRAB_REACH = 0.95
const SPROUT_PARTS = /^(torso|head|upperarm|forearm|hand)/

/** `bite` is the factor on the weight for what comes out of a mouth. */
const GRAB_ZONES = [
  { part: 'forearm', t: [0.3, 0.75], w: 1.2, label: 'avant-bras', bite: 0.5 },
  { part: 'upperarm', t: [0.3, 0.8], w: 1.1, label: 'bras', bite: 0.5 },
  { part: 'upperarm', t: [0.05, 0.14], w: 0.9, label: 'épaule', bite: 2.5 },
  { part: 'head', t: [0.02, 0.08], w: 1, label: 'cou', bite: 4 },
  { part: 'torso', t: [0.35, 0.82], w: 1.4, label: 'torse', bite: 0.5 },
].flatMap(row =>
  row.part === 'head' || row.part === 'torso'
    ? { ...row, key: row.label, name: row.label }
    : SIDES.map(({ side }) => ({
        ...row,
        part: `${row.part}_${side}`,
        key: row.label + side,
        name: `${row.label} ${side === 'L' ? 'G' : 'D'}`,
      })),
)
/** What is left of a zone's worth with each link that it has already. */
const CROWDED = 0.3
const ANGLES = 12
/** Metres under the skin at which a ligament ends. */
const BURIED = 0.015
const BARE = { clothed: false }

/** From bind space into a bone's own. */
function boneSpace({ skeleton, mesh }: Character, bone: number): Matrix4 {
  return new Matrix4().multiplyMatrices(skeleton.boneInverses[bone], mesh.bindMatrix)
}

function boneAnchor(
  c: Character,
  kind: GrabSource['kind'],
  name: string,
  P: Vector3,
  N: Vector3,
): GrabSource {
  const bone = c.bones[name]
  const toBone = boneSpace(c, BONE_INDEX[name])
  const point = P.clone().applyMatrix4(toBone)
  const normal = N.clone().transformDirection(toBone)
  const [here, out] = [new Vector3(), new Vector3()]
  return {
    kind,
    bone,
    world: () => here.copy(point).applyMatrix4(bone.matrixWorld),
    normal: () => out.copy(normal).transformDirection(bone.matrixWorld),
  }
}

export function grabSources(m: MonsterBody, kind: GripKind): GrabSource[] {
  const { c, tendrils } = m
  const sources: GrabSource[] = []
  for (const { key, bone, C, n, roots } of tendrils.stumps)
    if (roots.length && !key.startsWith('morceau'))
      sources.push({ ...boneAnchor(c, 'stump', bone, C, n), key })

  const limbs = limbStatus(m)
  for (const { arm, hand } of SIDES) {
    const part = segmentOf(c, hand)
    if (part && limbs[arm] === 'ok') sources.push(boneAnchor(c, 'hand', hand, part.center(0.85), part.axis))
  }

  const fibres = [...tendrils.strands, ...tendrils.lies]
  for (const sprout of m.sprouts) {
    if (!SPROUT_PARTS.test(sprout.part) || !fibres.some(f => 'sprout' in f && f.sprout === sprout)) continue
    const part = c.parts[sprout.part]
    const P = part.point(sprout.t, sprout.th)
    sources.push(boneAnchor(c, 'sprout', part.bone, P, P.clone().sub(part.center(sprout.t))))
  }

  const { head } = c.parts
  if (kind === 'bite' && head && !tendrils.stump('neck'))
    sources.push(boneAnchor(c, 'mouth', head.bone, head.point(FACE_LANDMARKS.mouthT, 0), head.f))
  return sources
}

/** At most `count` of those within reach of the chest; the near ones are the likely ones. */
export function bestSources(sources: GrabSource[], chest: Vector3, count: number): GrabSource[] {
  const scored = sources.flatMap(source => {
    const far = source.world().distanceTo(chest)
    return far > GRAB_REACH
      ? []
      : { source, score: (GRAB_SOURCES[source.kind].w * between(0.7, 1.3)) / (0.3 + far) }
  })
  const taken: GrabSource[] = []
  for (const { source } of scored.sort((a, b) => b.score - a.score)) {
    const alike = taken.filter(({ kind }) => kind === source.kind).length
    if (taken.length < count && alike < GRAB_SOURCES[source.kind].cap) taken.push(source)
  }
  return taken
}

export interface Zone {
  name: string
  /** On the skin, in the victim's bind space. */
  P: Vector3
  /** Not yet hung on its bone; `userData.n` is the way out of the skin, in the bone's space. */
  anchor: Object3D
  bone: Object3D
}

/** The place that faces a source best, counted in `used`; null when `skip` leaves none. */
export function chooseZone(
  victim: Character,
  source: GrabSource,
  used: Map<string, number>,
  skip: (bone: number) => boolean,
): Zone | null {
  const from = source.world()
  const candidates = GRAB_ZONES.flatMap(row => {
    const part = victim.parts[row.part as SegmentName]
    if (!part || skip(BONE_INDEX[part.bone])) return []
    const t = between(row.t[0], row.t[1])
    const { th, facing, far } = sideFacing(victim, part, t, from)
    const weight = row.w * (source.kind === 'mouth' ? row.bite : 1) * CROWDED ** (used.get(row.key) ?? 0)
    return { row, part, t, th, score: (weight * between(0.6, 1.4) * (0.6 + 0.4 * facing)) / (0.25 + far) }
  })
  if (!candidates.length) return null
  const { row, part, t, th } = candidates.reduce((best, other) => (other.score > best.score ? other : best))
  used.set(row.key, (used.get(row.key) ?? 0) + 1)

  const toBone = boneSpace(victim, BONE_INDEX[part.bone])
  const P = part.point(t, th, BARE)
  const anchor = new Object3D()
  anchor.name = `ligament : ${row.name}`
  anchor.position.copy(part.point(t, th, { ...BARE, extra: -BURIED })).applyMatrix4(toBone)
  anchor.userData.n = P.clone().sub(part.center(t)).transformDirection(toBone)
  return { name: row.name, P, anchor, bone: victim.bones[part.bone] }
}

function sideFacing(victim: Character, part: BodySegment, t: number, from: Vector3) {
  const toWorld = skinToWorld(victim, BONE_INDEX[part.bone])
  const centre = part.center(t).applyMatrix4(toWorld)
  let best = { th: 0, facing: -Infinity, far: 0 }
  for (let i = 0; i < ANGLES; i++) {
    const th = (TAU * i) / ANGLES
    const point = part.point(t, th, BARE).applyMatrix4(toWorld)
    const facing = from.clone().sub(point).normalize().dot(point.clone().sub(centre).normalize())
    if (facing > best.facing) best = { th, facing, far: point.distanceTo(from) }
  }
  return best
}
