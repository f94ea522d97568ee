// The 15 parts of a body, built into the character's mesh or put together again from what a worker sent.

import { PART_MESHES } from '../data'
import type {
  BodyPaint,
  BodyParts,
  BodyRegion,
  BodySegment,
  BuiltBody,
  MeshBuilder,
  PersistedPart,
  SegmentContext,
  SegmentName,
} from '../types'
import { bodySegmentDefs } from './body'
import { emitMesh, placeMesh, type Skin, skinOf } from './deform'
import { sewPositions, sewSkins } from './seams'
import { PERSISTED_PART_FIELDS } from './segment'
import { waistFit } from './waist'

const PAINT_ORDER: BodyRegion[] = [
  'head',
  'torso',
  'pelvis',
  'upperarm',
  'forearm',
  'hand',
  'thigh',
  'shin',
  'foot',
  'handR',
]

/** Deforms and emits the whole body. `gb` is the character's mesh, still empty. */
export function buildBodySegments(context: SegmentContext & { gb: MeshBuilder }): BuiltBody {
  const { defs, make, body } = bodySegmentDefs(context)
  const minRows = Math.max(1, Math.round(context.atlas.size / 256))
  const parts = {} as BodyParts
  const painted: BodyPaint = {}
  for (const row of defs) {
    const segment = make(row)
    const info = segment.emit(minRows)
    join(segment, parts, body.sex)
    placeMesh(segment, PART_MESHES[segment.name])
    parts[segment.name] = segment
    painted[segment.name === 'hand_R' ? 'handR' : segment.kind] ??= info
  }
  sewPositions(parts)
  const skins = {} as Record<SegmentName, Skin>
  for (const { name } of defs) skins[name] = skinOf(parts[name], PART_MESHES[name])
  sewSkins(parts, skins)
  for (const { name } of defs) emitMesh(parts[name], context.gb, PART_MESHES[name], skins[name])

  const paint: BodyPaint = {}
  for (const key of PAINT_ORDER) paint[key] = painted[key]
  return { parts, paint }
}

/** The same segments from the fields that a worker sent; nothing is emitted. */
export function restoreBodySegments(
  context: SegmentContext,
  saved: Partial<Record<SegmentName, PersistedPart>>,
): BodyParts {
  const { defs, make, body } = bodySegmentDefs(context)
  const parts = {} as BodyParts
  for (const row of defs) {
    const segment = make(row)
    const kept = saved[segment.name] ?? {}
    for (const field of PERSISTED_PART_FIELDS) {
      if (kept[field] !== undefined) Object.assign(segment, { [field]: kept[field] })
    }
    if (segment.paintInfo) segment.paintInfo.region = segment.region
    join(segment, parts, body.sex)
    segment.fitObj = segment.waistRef ? waistFit(segment, segment.waistRef) : null
    segment.meshTris = PART_MESHES[segment.name].tri
    parts[segment.name] = segment
  }
  return parts
}

/** The pelvis hangs from the torso, the thighs from the pelvis. */
function join(segment: BodySegment, parts: BodyParts, sex: number): void {
  if (segment.kind === 'pelvis') {
    segment.waistRef = parts.torso
    segment.sex = sex
  }
  if (segment.kind === 'thigh') segment.backRef = parts.pelvis.fitObj
}
