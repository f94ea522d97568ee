// Cloth that hangs free of the body and swings with the legs: skirts, and the tails of coats.
import { Vector3 } from 'three'
import { clamp, smoothstep, TAU } from '../shared/maths'
import { rngOf } from '../shared/random'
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
  Rect,
  Rig,
  SkinWeights,
  SkirtExtra,
} from './types'

const { abs, atan2, cos, max, min, round, sin, PI } = Math

/** Room between body and cloth: at the waistband, and how much more at the hem. Metres. */
export const SKIRT_FIT = new Map<string, readonly [base: number, growth: number]>([
  ['tight', [0.006, 0.012]],
  ['normal', [0.012, 0.06]],
  ['loose', [0.02, 0.15]],
])
/** Half the gap in front of an open coat, radians. */
const OPENING = 0.22
const CLOTH = 0.007
const FOLDS = 8
/** Across a fold: translucent, over whatever cloth it is. */
const FOLD = [
  '#00000006',
  '#0000000c',
  '#00000014',
  '#0000000e',
  '#00000005',
  '#ffffff05',
  '#ffffff06',
  '#ffffff05',
]

export function buildSkirt(
  builder: MeshBuilder,
  { detail, parts, rig }: BuildContext,
  { top, end, fit, mat, open, lining }: SkirtExtra,
  extras: PaintJob[],
  outer: AtlasRegion,
  inner: AtlasRegion,
): void {
  const { pelvis, torso, thigh_L, thigh_R, shin_L } = parts
  const { hips, waist, crotch, hip_L } = rig.J
  const waistband = (top <= 1 ? pelvis.axisPoint(1 - top) : torso.axisPoint(top - 1)).y
  const hem = (end <= 0.5 ? thigh_L.axisPoint(end / 0.5) : shin_L.axisPoint((end - 0.5) / 0.5)).y
  const last = detail.ringStep > 1 ? 3 : 6
  const columns = detail.extra
  const gap = open ? OPENING : 0
  const azimuths = Array.from({ length: columns + 1 }, (_, i) => gap + ((TAU - 2 * gap) * i) / columns)
  const outward = azimuths.map(a => new Vector3(sin(a), 0, cos(a)))
  const [base, growth] = SKIRT_FIT.get(fit) ?? SKIRT_FIT.get('normal')!

  const trunkAt = reachOf(pelvis, torso)
  // A skirt's band goes round whatever is worn above it.
  const bodyAt = reachOf(pelvis, thigh_L, thigh_R, ...(top < 1 ? [] : [torso]))
  const half = (hem - waistband) / last / 2
  const rows: Vector3[][] = []
  let widest = 0
  let above: number[] = []
  for (let r = 0; r <= last; r++) {
    const t = r / last
    const y = waistband + (hem - waistband) * t
    const axis = new Vector3(0, y, hips.z)
    const reach = outward.map((s, i) => {
      // The band itself lies close; every other row also clears what bulges above and below it.
      const near = r === 0 ? [y] : [y, y + half, y - half]
      let d = max(...near.map(at => bodyAt(new Vector3(0, at, hips.z), s)))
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

  // The cloth goes on up to a seam on the body: a coat's at the waist, a skirt's right at its band.
  const seamAt = new Vector3(0, top < 1 ? waistband + 0.8 * (waist.y - waistband) : waistband + 0.002, hips.z)
  const seam = outward.map((s, i) => {
    const d = trunkAt(seamAt, s) - 0.003
    return d > 0 ? seamAt.clone().addScaledVector(s, d) : rows[0][i]
  })

  const weights = (row: number, column: number) => swing(rig, rows[row][column].y, azimuths[column], open)
  const facing = (_: number, column: number) => outward[column]
  emitGrid(builder, {
    rows: [seam, ...rows],
    closed: !open,
    rect: outer,
    weights: (row, column) => weights(max(0, row - 1), column),
    outward: facing,
  })
  emitGrid(builder, { rows: inside, closed: !open, rect: inner, weights, outward: facing, flip: true })
  const down = new Vector3(0, -1, 0)
  emitStrip(builder, rows[last], inside[last], outer, column => weights(last, column), down)
  if (open) {
    for (const [column, side] of [
      [0, -1],
      [columns, 1],
    ]) {
      const edge = (of: Vector3[][]) => of.map(row => row[column])
      const towards = new Vector3(side, 0, 0.4)
      emitStrip(builder, edge(rows), edge(inside), outer, row => weights(row, column), towards)
    }
  }
  extras.push({ kind: 'fabric', rect: outer, mat, circ: TAU * widest, len: seamAt.y - hem })
  extras.push(...folds(outer))
  extras.push({ kind: 'solid', rect: inner, mat: lining })
  if (open) extras.push(...openFront(pelvis, mat))
}

/** Shade in the cloth's folds, and light on the ridge beside each; both run out upward. */
function folds({ x, y, w, h }: Rect): PaintJob[] {
  const g = rngOf(`folds ${x} ${y}`)
  const texel = max(1, round(w / 128))
  const jobs: PaintJob[] = []
  for (let k = 0; k < FOLDS; k++) {
    const middle = round((w * (k + 0.25 + 0.5 * g())) / FOLDS)
    const height = 0.55 + 0.4 * g()
    FOLD.forEach((color, i) => {
      const column = middle + (i - 2) * texel
      if (column < 0 || column + texel > w) return
      for (const reach of [1, 0.8, 0.6, 0.4]) {
        const rows = round(h * height * reach * (1 - 0.1 * abs(i - 2)))
        // The last row of the region colours the edges.
        jobs.push({
          kind: 'solid',
          rect: { x: x + column, y: y + h - rows, w: texel, h: rows - texel },
          color,
        })
      }
    })
  }
  return jobs
}

/** On the body the coat goes all the way round: between its open edges the clothes under it are painted back. */
function openFront({ paintInfo }: BodySegment, mat: string): PaintJob[] {
  const { region, bands } = paintInfo!
  const half = round(0.055 * region.w)
  const jobs: Extract<PaintJob, { kind: 'fabric' }>[] = []
  for (const { type, stack, y0, y1, circ, phys } of bands) {
    const [outermost, under] = stack
    if (outermost !== mat || type === 'cap' || y1 <= y0) continue
    const above = jobs.at(-1)
    if (above?.mat === under && above.rect.y + above.rect.h === region.y + y0) {
      above.rect.h += y1 - y0
      above.len += phys
    } else {
      const rect = { x: round(region.x + region.w / 2) - half, y: region.y + y0, w: 2 * half, h: y1 - y0 }
      jobs.push({ kind: 'fabric', rect, mat: under, circ: (circ * rect.w) / region.w, len: phys })
    }
  }
  return jobs
}

/**
 * The waistband stays with the hips. Below them each side goes along with its leg, and under the knee the back
 * follows the calf while the front hangs between thigh and shin.
 */
function swing({ J }: Rig, y: number, azimuth: number, open: boolean): SkinWeights {
  const ahead = cos(azimuth)
  const legs = smoothstep(J.hip_L.y + 0.04, J.hip_L.y - 0.14, y)
  const left = open && ahead > 0 ? Number(azimuth < PI) : smoothstep(-0.5, 0.5, sin(azimuth))
  const calf = (1 - 0.5 * max(0, ahead)) * smoothstep(J.knee_L.y + 0.06, J.knee_L.y - 0.12, y)
  const shares: [string, number][] = [
    ['hips', 1 - legs],
    ['thigh.L', legs * left * (1 - calf)],
    ['thigh.R', legs * (1 - left) * (1 - calf)],
    ['shin.L', legs * left * calf],
    ['shin.R', legs * (1 - left) * calf],
  ]
  return shares.filter(([, w]) => w > 0).map(([bone, w]) => [BONE_INDEX[bone], w])
}

/** How far out along a level ray these parts reach; 0 where it meets none of them. */
function reachOf(...parts: BodySegment[]): (from: Vector3, towards: Vector3) => number {
  const triangles: { corners: [Vector3, Vector3, Vector3]; low: number; high: number }[] = []
  for (const { meshPositions: p = [], meshTris = [] } of parts) {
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
