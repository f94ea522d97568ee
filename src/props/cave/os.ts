// The pieces of each kind of bone: meshed from their fields, with teeth set along the jaws; ribs and fingers.

import {
  Box3,
  BoxGeometry,
  type BufferGeometry,
  CatmullRomCurve3,
  CylinderGeometry,
  Float32BufferAttribute,
  Matrix4,
  Vector3,
} from 'three'
import { saturate, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { UP } from '../../shared/space'
import { surfaceNets } from '../../shared/surface-nets'
import { displaceVertices } from '../final'
import { furnitureLathe, type LatheProfile } from '../meubles/kit'
import { ball, gridIndices, indexedGeometry, QUARTER, SIDES, times, toward } from '../meubles/solides'
import type { Tone } from './kit'
import { BONE_SHAPES, type BoneShape } from './os-champs'

/**
 * Turns a kind of bone into a list of geometries, each with a colour factor. Bones that have a
 * field are meshed once, baked with normals, texture coordinates and `ao`, and kept in a cache
 * from which copies are given; ribs and fingers are modelled directly. Skulls and jaws also get
 * teeth, placed by walking along an elliptical arch. bonePieces is the way in for whole bones, and
 * centres the pieces together at the end. The draws from `R` settle lost teeth and sizes, so their
 * order decides what a given seed yields.
 */
export type BoneKey = keyof typeof BONE_SHAPES
export type BoneKind = BoneKey | 'crâne et mâchoire' | 'côte' | 'phalange'
/**
 * The factor is only handed on beside the geometry, not applied to it here. It may exceed 1, as
 * the enamel's red does.
 */
export type BonePiece = [geo: BufferGeometry, factor: Tone]

const BONE: Tone = [1, 1, 1]
const JAW: Tone = [0.96, 0.95, 0.92]
const ENAMEL: Tone = [1.08, 1.02, 0.86]
/** From the middle: two incisors, the canine, two premolars, three molars. */
const TOOTH_WIDTHS = [0.0085, 0.0068, 0.0076, 0.007, 0.0068, 0.0102, 0.0095, 0.009]
/**
 * `front` is the `z` of the arch's two open ends, not of its foremost tooth, which stands at
 * `front` − `depth`: −0.082 here and −0.078 in the lower row, so the upper teeth close just ahead
 * of the lower.
 */
const UPPER = { half: 0.032, depth: 0.05, front: -0.032, y: -0.024, direction: -1 }
const LOWER = { half: 0.033, depth: 0.074, front: -0.004, y: -0.0435, direction: 1 }
/** Radians by which a skull's jaw has dropped. */
const GAPE = 0.16
// biome-ignore format: a profile
const FINGER: LatheProfile = [
  [0, 0], [0.004, 0.001], [0.0052, 0.004], [0.0032, 0.01], [0.0035, 0.018], [0.0048, 0.023], [0.0038, 0.027], [0, 0.028],
]

/**
 * These meshes must not be handed out themselves, since callers move theirs in place.
 */
const boneMeshCache = new Map<BoneKey, BufferGeometry>()

/** They belong to the caller, and lie together round the origin. */
export function bonePieces(kind: BoneKind, R: Generator): BonePiece[] {
  const pieces = piecesOf(kind, R)
  const bounds = new Box3()
  for (const [geo] of pieces) {
    geo.computeBoundingBox()
    bounds.union(geo.boundingBox!)
  }
  // One shift for all pieces, taken from their joint bounds. Centring each alone would pull the
  // teeth out of the jaw.
  const { x, y, z } = bounds.getCenter(new Vector3())
  for (const [geo] of pieces) geo.translate(-x, -y, -z)
  return pieces
}

/** A copy of its mesh, whose attribute `ao` is lower in creases and holes. */
export function boneGeometry(key: BoneKey): BufferGeometry {
  if (!boneMeshCache.has(key)) boneMeshCache.set(key, bakeBoneMesh(BONE_SHAPES[key]))
  return boneMeshCache.get(key)!.clone()
}

function piecesOf(kind: BoneKind, R: Generator): BonePiece[] {
  const jaw = (loss: number): BonePiece[] => [[boneGeometry('mâchoire'), JAW], ...toothRow(R, LOWER, loss)]
  switch (kind) {
    case 'crâne':
      return [[boneGeometry(kind), BONE], ...toothRow(R, UPPER, 0.15)]
    case 'mâchoire':
      return jaw(0.3)
    case 'crâne et mâchoire': {
      // The skull's teeth are drawn from `R` before the jaw's.
      const [skull, lower] = [piecesOf('crâne', R), jaw(0.2)]
      // Brings the hinge to the origin, turns, and puts it back. The offsets are the hinge of the
      // jaw's recipe, 0.4 and 1.3 in centimetres, and must follow it. The front teeth drop by
      // about 0.014.
      for (const [geo] of lower) geo.translate(0, -0.004, -0.013).rotateX(-GAPE).translate(0, 0.004, 0.013)
      return [...skull, ...lower]
    }
    case 'côte':
      return rib(0.2 + 0.12 * R())
    case 'phalange':
      // Stretches only the length, from 0.7 to 1.5 times the profile's 0.028.
      return [[furnitureLathe(FINGER, 5).scale(1, 0.7 + 0.8 * R(), 1), BONE]]
    default:
      // What remains here is a BoneKey, so a new kind with neither a field nor a case of its own
      // fails to compile.
      return [[boneGeometry(kind), BONE]]
  }
}

function bakeBoneMesh({ field, min, max, cell }: BoneShape): BufferGeometry {
  const geo = surfaceNets(field, min, max, cell)
  const { position } = geo.attributes
  const [normals, uv, ao]: number[][] = [[], [], []]
  const e = 0.0015
  for (let i = 0; i < position.count; i++) {
    const { x, y, z } = new Vector3().fromBufferAttribute(position, i)
    // The difference is not divided by the step, because only its direction is kept.
    const slope = (dx: number, dy: number, dz: number) =>
      field(x + dx, y + dy, z + dz) - field(x - dx, y - dy, z - dz)
    const n = new Vector3(slope(e, 0, 0), slope(0, e, 0), slope(0, 0, e)).normalize()
    // Steps out along the normal and compares the field with the distance walked. Over open ground
    // they agree and give 1; in a crease another wall is nearer and the ratio falls, to 0 if the
    // step ends inside bone.
    const open = (d: number) => saturate(field(x + d * n.x, y + d * n.y, z + d * n.z) / d)
    normals.push(...n)
    uv.push(7 * x + 5 * z, 7 * y + 3 * z)
    // Runs from 0.2 to 1. A near ratio of 0.5 and a far one of 1 give 0.2 + 0.8 × 0.775 = 0.82.
    ao.push(0.2 + 0.8 * (0.45 * open(0.006) + 0.55 * open(0.016)))
  }
  return geo
    .setAttribute('normal', new Float32BufferAttribute(normals, 3))
    .setAttribute('uv', new Float32BufferAttribute(uv, 2))
    .setAttribute('ao', new Float32BufferAttribute(ao, 1))
}

/** Walks each half of the arch tooth by tooth; a lost one leaves its gap. */
function toothRow(
  R: Generator,
  { half, depth, front, y, direction }: typeof UPPER,
  loss: number,
): BonePiece[] {
  const teeth: BonePiece[] = []
  for (const side of SIDES) {
    const onArch = (angle: number) =>
      new Vector3(side * half * Math.sin(angle), y, front - depth * Math.cos(angle))
    let angle = 0
    for (const [rank, width] of TOOTH_WIDTHS.entries()) {
      const from = angle
      // Adds up short chords until the tooth's width is covered, because equal angles cover
      // unequal lengths on an ellipse. The end of the arch stops it too, so the widths have to
      // fit: a tooth that started there would have no direction.
      for (let walked = 0; walked < width && angle < QUARTER; angle += 0.0004)
        walked += onArch(angle).distanceTo(onArch(angle + 0.0004))
      // Drawn after the walk, so `angle` has already passed the gap.
      if (R() < loss) continue
      const along = onArch(angle).sub(onArch(from)).normalize()
      // Width runs along the arch and height upwards. The third axis points into the mouth on one
      // side and out of it on the other, so a tooth must be alike front and back.
      const place = new Matrix4()
        .makeBasis(along, UP, along.clone().cross(UP))
        .setPosition(onArch((from + angle) / 2))
      teeth.push([tooth(rank, width, direction).applyMatrix4(place), ENAMEL])
    }
  }
  return teeth
}

/** Its root on the origin, its crown up or down. */
function tooth(rank: number, width: number, direction: number): BufferGeometry {
  const rooted = (geo: BufferGeometry, height: number) => geo.translate(0, (direction * height) / 2, 0)
  if (rank > 4) return rooted(new BoxGeometry(0.92 * width, 0.0065, 0.0095), 0.0065)
  // The cone comes with its narrow end up, so an upper canine is turned over.
  if (rank === 2)
    return rooted(
      new CylinderGeometry(0.0018, 0.0038, 0.0105, 6).rotateX(direction < 0 ? Math.PI : 0),
      0.0105,
    )
  // Thins the crown half to 45 per cent, from 0.006 to 0.0027 for an incisor. It must precede
  // `rooted`, while the box is still centred and the sign of `y` tells crown from root.
  const chisel = displaceVertices(new BoxGeometry(0.9 * width, 0.0092, rank < 2 ? 0.006 : 0.0075), p => {
    if (p.y * direction > 0) p.z *= 0.45
  })
  return rooted(chisel, 0.0092)
}

function rib(size: number): BonePiece[] {
  const points = times(15, k => {
    const angle = 0.15 + (2.45 * k) / 14
    return new Vector3(
      0.55 * size * Math.cos(angle),
      0.012 * Math.sin(1.3 * angle) + 0.0015 * k,
      0.42 * size * Math.sin(angle),
    )
  })
  const curve = new CatmullRomCurve3(points)
  // Eighteen segments give nineteen frames, one for each ring below. The two numbers must change
  // together.
  const { normals, binormals } = curve.computeFrenetFrames(18)
  const positions = times(19, i =>
    times(6, m => {
      const [t, angle] = [i / 18, (TAU * m) / 6]
      // Only the first two rings fall under 0.1 and form the thicker head; after them the width
      // tapers to 0.75.
      const [thick, wide] = t < 0.1 ? [1.4, 0.8 + 2 * t] : [1, 1 - 0.25 * t]
      const p = toward(curve.getPointAt(t), normals[i], 0.0028 * thick * Math.cos(angle))
      return toward(p, binormals[i], 0.0065 * wide * Math.sin(angle)).toArray()
    }),
  ).flat(2)
  // The tube has no caps; the ball is wider than its first ring and closes that end.
  return [
    [indexedGeometry(positions, gridIndices(19, 6, { wrap: true })), BONE],
    [ball(0.007, points[0], 6, 5), BONE],
  ]
}
