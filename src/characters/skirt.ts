// Cloth that hangs free of the body and swings with the legs: skirts, and the tails of coats.
import { Vector3 } from 'three'
import { clamp, smoothstep, TAU } from '../shared/maths'
import { rayTriangle } from './hat-kit'
import { emitGrid, emitStrip } from './mesh-builder'
import { BONE_INDEX } from './rig'
import type {
  AtlasRegion,
  BodyParts,
  BodySegment,
  BuildContext,
  MeshBuilder,
  PaintJob,
  SkinWeights,
  SkirtExtra,
} from './types'

const { atan2, cos, max, min, sin } = Math

/** Room between body and cloth: at the waistband, and how much more at the hem. Metres. */
export const SKIRT_FIT = new Map<string, readonly [base: number, growth: number]>([
  ['tight', [0.006, 0.012]],
  ['normal', [0.012, 0.06]],
  ['loose', [0.02, 0.15]],
])
/** Half the gap in front of an open coat, radians. */
const OPENING = 0.22
const CLOTH = 0.007

export function buildSkirt(
  builder: MeshBuilder,
  { detail, parts, rig }: BuildContext,
  { top, end, fit, mat, open, lining }: SkirtExtra,
  extras: PaintJob[],
  outer: AtlasRegion,
  inner: AtlasRegion,
): void {
  const { pelvis, torso, thigh_L, shin_L } = parts
  const { hips, waist, crotch, hip_L } = rig.J
  const waistband = (top <= 1 ? pelvis.axisPoint(1 - top) : torso.axisPoint(top - 1)).y
  const hem = (end <= 0.5 ? thigh_L.axisPoint(end / 0.5) : shin_L.axisPoint((end - 0.5) / 0.5)).y
  const last = detail.ringStep > 1 ? 3 : 6
  const columns = detail.extra
  const gap = open ? OPENING : 0
  const azimuths = Array.from({ length: columns + 1 }, (_, i) => gap + ((TAU - 2 * gap) * i) / columns)
  const outward = azimuths.map(a => new Vector3(sin(a), 0, cos(a)))
  const [base, growth] = SKIRT_FIT.get(fit) ?? SKIRT_FIT.get('normal')!

  const bodyAt = hitBody(parts)
  const half = (hem - waistband) / last / 2
  const rows: Vector3[][] = []
  let widest = 0
  let above: number[] = []
  for (let r = 0; r <= last; r++) {
    const t = r / last
    const y = waistband + (hem - waistband) * t
    const axis = new Vector3(0, y, hips.z)
    const reach = outward.map((s, i) => {
      let d = max(...[y, y + half, y - half].map(at => bodyAt(new Vector3(0, at, hips.z), s)))
      if (d > 0) d += 0.004
      else if (y >= crotch.y - 0.02) {
        const p = max(pelvis.profile.rings[0].t, (waist.y - y) / (waist.y - crotch.y))
        d = pelvis.point(p, azimuths[i]).sub(axis).dot(s)
      }
      if (y < hip_L.y) d = max(d, legReach(parts, axis, s))
      d += 0.006 + base + growth * t
      // Below the crotch cloth falls straight, or wider.
      if (r > 0 && y < crotch.y + 0.03) d = max(d, above[i] * (t > 0.3 ? 1 : 0.97))
      return d
    })
    rows.push(outward.map((s, i) => axis.clone().addScaledVector(s, reach[i])))
    widest = max(widest, ...reach)
    above = reach
  }
  const inside = rows.map(row => row.map((p, i) => p.clone().addScaledVector(outward[i], -CLOTH)))

  const weights = (row: number, column: number) => swing(row / last, azimuths[column])
  const facing = (_: number, column: number) => outward[column]
  emitGrid(builder, { rows, closed: !open, rect: outer, weights, outward: facing })
  emitGrid(builder, { rows: inside, closed: !open, rect: inner, weights, outward: facing, flip: true })
  const down = new Vector3(0, -1, 0)
  emitStrip(builder, rows[last], inside[last], outer, column => weights(last, column), down)
  if (open) {
    for (const [column, side] of [
      [0, 1],
      [columns, -1],
    ]) {
      const edge = (of: Vector3[][]) => of.map(row => row[column])
      const towards = new Vector3(side, 0, 0.4)
      emitStrip(builder, edge(rows), edge(inside), outer, row => weights(row, column), towards)
    }
  }
  extras.push({ kind: 'fabric', rect: outer, mat, circ: TAU * widest, len: waistband - hem })
  extras.push({ kind: 'solid', rect: inner, mat: lining })
}

/** The waistband stays with the hips; towards the hem each side goes along with its leg. */
function swing(t: number, azimuth: number): SkinWeights {
  const n = 0.85 * smoothstep(0.12, 1, t)
  const left = (1 + sin(azimuth)) / 2
  return [
    [BONE_INDEX.hips, 1 - n],
    [BONE_INDEX['thigh.L'], n * left],
    [BONE_INDEX['thigh.R'], n * (1 - left)],
  ]
}

/** How far out along a level ray the pelvis and the thighs reach; 0 where it meets none of them. */
function hitBody(parts: BodyParts): (from: Vector3, towards: Vector3) => number {
  const triangles: { corners: [Vector3, Vector3, Vector3]; low: number; high: number }[] = []
  for (const { meshPositions: p = [], meshTris = [] } of [parts.pelvis, parts.thigh_L, parts.thigh_R]) {
    for (let i = 0; i < meshTris.length; i += 3) {
      const [a, b, c] = [p[meshTris[i]], p[meshTris[i + 1]], p[meshTris[i + 2]]]
      triangles.push({ corners: [a, b, c], low: min(a.y, b.y, c.y), high: max(a.y, b.y, c.y) })
    }
  }
  return (from, towards) => {
    let reach = 0
    for (const { corners, low, high } of triangles) {
      if (from.y >= low && from.y <= high) reach = max(reach, rayTriangle(from, towards, ...corners))
    }
    return reach
  }
}

function legReach(parts: BodyParts, axis: Vector3, s: Vector3): number {
  const need = (thigh: BodySegment, shin: BodySegment) => {
    const part = axis.y >= thigh.B.y ? thigh : shin
    const t = clamp((part.A.y - axis.y) / (part.A.y - part.B.y), -0.1, 1.1)
    return (
      part
        .point(t, atan2(s.dot(part.o), s.dot(part.f)))
        .sub(axis)
        .dot(s) + 0.006
    )
  }
  return max(need(parts.thigh_L, parts.shin_L), need(parts.thigh_R, parts.shin_R))
}
