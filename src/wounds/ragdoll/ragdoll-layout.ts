// What a ragdoll is made of: particles on the joints and the skin of a body, the segments that they form, and
// what is left of both when the body was cut.
import type { Vector3 } from 'three'
import { BONE_INDEX } from '../../characters/rig'
import type { BodySegment, Character, SegmentName, Side } from '../../characters/types'
import { lerp, TAU } from '../../shared/maths'
import type { RagdollCut } from '../types'

const SKIN_RADIUS = 0.012
/** Clothes and flesh give way by this much under the body's weight. */
const GIVE = 0.004
/** Where along a part its hull has rings, and how many points go round a limb, and round what has corners. */
const HULL = { along: [0, 0.35, 0.7, 1], limb: 8, boxy: 12 }

interface Place {
  bone: string
  radius: number
  mass: number
  joint?: string
  /** Or on the clothed skin: a body part, how far along it, and the angle around it. */
  skin?: [part: SegmentName, t: number, theta: number]
}
interface Segment {
  name: string
  parent: string | null
  pivot: string | null
  points: string[]
}

const RING = [0, Math.PI, Math.PI / 2, -Math.PI / 2]
const ring = (name: string) => RING.map((_, i) => name + i)

const PLACES = new Map<string, Place>()
const onJoint = (name: string, bone: string, joint: string, radius: number, mass: number) =>
  PLACES.set(name, { bone, radius, mass, joint })
const onSkin = (name: string, bone: string, part: string, t: number, theta: number, mass: number) =>
  PLACES.set(name, { bone, radius: SKIN_RADIUS, mass, skin: [part as SegmentName, t, theta] })
const onRing = (name: string, bone: string, part: string, t: number, mass: number) =>
  RING.forEach((theta, i) => void onSkin(name + i, bone, part, t, theta, mass))

onJoint('waist', 'hips', 'waist', 0.09, 3)
onRing('pelvis', 'hips', 'pelvis', 0.45, 1.5)
onJoint('neck', 'spine', 'neck', 0.045, 2)
onRing('chest', 'spine', 'torso', 0.6, 2.5)
onSkin('belly0', 'spine', 'torso', 0.22, 0, 2)
onSkin('belly1', 'spine', 'torso', 0.22, Math.PI, 2)
onJoint('top', 'head', 'headTop', 0.02, 0.8)
onRing('skull', 'head', 'head', 0.55, 0.8)
onSkin('chin', 'head', 'head', 0.15, 0, 0.5)

const SEGMENTS: Segment[] = [
  { name: 'hips', parent: null, pivot: null, points: ['waist', 'hip.L', 'hip.R', ...ring('pelvis')] },
  {
    name: 'spine',
    parent: 'hips',
    pivot: 'waist',
    points: ['neck', 'shoulder.L', 'shoulder.R', ...ring('chest'), 'belly0', 'belly1'],
  },
  { name: 'head', parent: 'spine', pivot: 'neck', points: ['top', ...ring('skull'), 'chin'] },
]

for (const side of ['L', 'R'] satisfies Side[]) {
  const joint = (name: string, bone: string, at: string, radius: number, mass: number) =>
    onJoint(`${name}.${side}`, bone, `${at}_${side}`, radius, mass)
  const limb = (name: string, t: number, theta: number, mass: number, kind: string) =>
    onSkin(`${name}.${side}`, `${kind}.${side}`, `${kind}_${side}`, t, theta, mass)
  joint('hip', 'hips', 'hip', 0.07, 4)
  joint('shoulder', 'spine', 'shoulder', 0.045, 3)
  joint('elbow', `upperarm.${side}`, 'elbow', 0.035, 1.5)
  joint('wrist', `forearm.${side}`, 'wrist', 0.025, 0.8)
  joint('hand', `hand.${side}`, 'handEnd', 0.015, 0.25)
  joint('knee', `thigh.${side}`, 'knee', 0.05, 5)
  joint('ankle', `shin.${side}`, 'ankle', 0.035, 2)
  joint('toe', `foot.${side}`, 'toeMid', 0.02, 0.3)
  limb('bicep', 0.5, 0, 0.6, 'upperarm')
  limb('fore', 0.45, 0, 0.4, 'forearm')
  limb('palm', 0.5, 0, 0.15, 'hand')
  limb('quad', 0.5, 0, 2, 'thigh')
  limb('tibia', 0.3, 0, 1, 'shin')
  onSkin(`sole0.${side}`, `foot.${side}`, `foot_${side}`, 0.12, Math.PI, 0.3)
  onSkin(`sole1.${side}`, `foot.${side}`, `foot_${side}`, 0.85, Math.PI, 0.3)

  const segment = (name: string, parent: string, pivot: string, ...points: string[]) =>
    SEGMENTS.push({
      name: `${name}.${side}`,
      parent: parent.includes('.') ? parent + side : parent,
      pivot: `${pivot}.${side}`,
      points: points.map(point => `${point}.${side}`),
    })
  segment('upperarm', 'spine', 'shoulder', 'elbow', 'bicep')
  segment('forearm', 'upperarm.', 'elbow', 'wrist', 'fore')
  segment('hand', 'forearm.', 'wrist', 'hand', 'palm')
  segment('thigh', 'hips', 'hip', 'knee', 'quad')
  segment('shin', 'thigh.', 'knee', 'ankle', 'tibia')
  segment('foot', 'shin.', 'ankle', 'toe', 'sole0', 'sole1')
}

export interface RagdollOptions {
  /** The segments of a severed piece. */
  only?: ReadonlySet<string>
  cuts?: RagdollCut[]
}

export interface Particle {
  name: string
  /** Skin index of the bone that carries it. */
  bi: number
  bind: Vector3
  radius: number
  mass: number
}

export interface LaidSegment {
  name: string
  /** Index of a segment, and of the particle that they share; −1 for a root. */
  parent: number
  pivot: number
  pts: number[]
  /** In bind space: points all over its skin, and the ends of its centre line. */
  hull: Vector3[]
  core: [Vector3, Vector3]
}

/** Particles in the order in which the segments name them, and the segments, parents first. */
export function layOut(
  character: Character,
  { only, cuts = [] }: RagdollOptions,
): { particles: Particle[]; segments: LaidSegment[] } {
  const particles: Particle[] = []
  const segments: LaidSegment[] = []
  const add = (name: string, bone: string, bind: Vector3, radius: number, mass: number) =>
    particles.push({ name, bi: BONE_INDEX[bone], bind, radius, mass }) - 1

  const gone = new Set<string>()
  for (const { name, parent, pivot, points } of SEGMENTS) {
    const above = cuts.some(cut => cut.bone === parent && !cut.piece)
    if (parent && (above || gone.has(parent))) gone.add(name)
    if (gone.has(name) || (only && !only.has(name))) continue
    const part = partOf(character, name)
    const cut = cuts.findLast(({ bone }) => bone === name)
    const at = cut ? part.project(cut.C).t : 0
    const [from, to] = !cut ? [0, 1] : cut.piece ? [at, 1] : [0, at]
    const pts: number[] = []
    if (cut) {
      pts.push(add(`cut:${name}`, name, cut.C.clone(), cut.r, cut.piece ? 0.6 : 1))
      pts.push(add(`cutF:${name}`, name, cut.F.clone(), SKIN_RADIUS, 0.3))
    }
    for (const point of cut && !cut.piece ? [] : points) {
      const { bone, radius, mass, joint, skin } = PLACES.get(point)!
      // A piece must not rest on skin that stayed with the body.
      const bind = skin
        ? character.parts[skin[0]].point(Math.max(skin[1], from), skin[2])
        : character.rig.J[joint!].clone()
      pts.push(add(point, bone, bind, radius, mass))
    }
    const rooted = !pivot || cut?.piece
    segments.push({
      name,
      parent: rooted ? -1 : segments.findIndex(other => other.name === parent),
      pivot: rooted ? -1 : particles.findIndex(other => other.name === pivot),
      pts,
      hull: cut ? measureHull(part, name, from, to) : hullOf(character, name),
      core: [part.center(from), part.center(to)],
    })
  }
  return { particles, segments }
}

function partOf({ parts }: Character, segment: string): BodySegment {
  if (segment === 'hips') return parts.pelvis
  return segment === 'spine' ? parts.torso : parts[segment.replace('.', '_') as SegmentName]
}

const hulls = new WeakMap<BodySegment, Vector3[]>()

/** Points all over the skin of a whole segment, in bind space. */
export function hullOf(character: Character, segment: string): Vector3[] {
  const part = partOf(character, segment)
  const hull = hulls.get(part) ?? measureHull(part, segment, 0, 1)
  hulls.set(part, hull)
  return hull
}

function measureHull(part: BodySegment, segment: string, from: number, to: number): Vector3[] {
  const around = /arm|hand|thigh|shin/.test(segment) ? HULL.limb : HULL.boxy
  return HULL.along.flatMap(share =>
    Array.from({ length: around }, (_, k) =>
      part.point(lerp(from, to, share), (TAU * k) / around, { extra: -GIVE }),
    ),
  )
}
