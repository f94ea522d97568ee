// Cloth that hangs free of the body and swings with the legs: skirts, and the tails of coats.
import { Vector3 } from 'three'
import { clamp, smoothstep, TAU } from '../shared/maths'
import { rngOf } from '../shared/random'
import { PART_COLORS } from './atlas'
import { shadeColor } from './colours'
import { rayTriangle } from './hat-kit'
import { emitGrid, emitStrip } from './mesh-builder'
import { BONE_INDEX } from './rig'
import type {
  AtlasRegion,
  BodyParts,
  BodySegment,
  BuildContext,
  GarmentMaterials,
  MeshBuilder,
  PaintJob,
  Rect,
  Rig,
  SkinWeights,
  SkirtExtra,
} from './types'
import { trunkWeights } from './waist'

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
/** From the middle of a hanging hand to its palm, and a little air. */
const PALM = 0.03
/** Between a skirt and the coat over it. */
const OVER_SKIRT = 0.008
/** Rows of a coat between the waist's seam and the waistband: how far up they lie. */
const YOKE = [0.92, 0.5]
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
  const { hips, waist, crotch, hip_L, shoulder_L, wrist_L, handEnd_L } = rig.J
  const within = wrist_L.x - 0.07 * (shoulder_L.y - wrist_L.y) - PALM
  const waistband = (top <= 1 ? pelvis.axisPoint(1 - top) : torso.axisPoint(top - 1)).y
  const hem = (end <= 0.5 ? thigh_L.axisPoint(end / 0.5) : shin_L.axisPoint((end - 0.5) / 0.5)).y
  const last = detail.ringStep > 1 ? 3 : 6
  const columns = detail.extra
  const gap = open ? OPENING : 0
  const azimuths = Array.from({ length: columns + 1 }, (_, i) => gap + ((TAU - 2 * gap) * i) / columns)
  const outward = azimuths.map(a => new Vector3(sin(a), 0, cos(a)))
  const [base, growth] = SKIRT_FIT.get(fit) ?? SKIRT_FIT.get('normal')!

  const trunkAt = reachOf(meshOf(pelvis, torso))
  // A skirt's band goes round whatever is worn above it, a coat's tails round the skirt.
  const bodyAt = reachOf(meshOf(pelvis, thigh_L, thigh_R, ...(top < 1 ? [] : [torso])))
  const skirt = top < 1 ? hanging(builder) : []
  const skirtReach = reachOf(skirt)
  // Half-way between two columns a coat runs closer to what is under it than at either.
  const halfColumn = PI / detail.extra
  const skirtAt = (at: Vector3, azimuth: number) => {
    if (!skirt.length) return 0
    const around = [-1, -0.5, 0, 0.5, 1].map(share => azimuth + share * halfColumn)
    return max(...around.map(a => skirtReach(at, new Vector3(sin(a), 0, cos(a))))) / cos(halfColumn)
  }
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
      const near = (r === 0 ? [y] : [y, y + half, y - half]).map(at => new Vector3(0, at, hips.z))
      let d = max(...near.map(at => bodyAt(at, s)))
      if (d > 0) d += 0.004
      else if (y >= crotch.y - 0.02) {
        const p = max(pelvis.profile.rings[0].t, (waist.y - y) / (waist.y - crotch.y))
        d = pelvis.point(p, azimuths[i]).sub(axis).dot(s)
      }
      if (y < hip_L.y) d = max(d, legReach(parts, axis, s))
      const overSkirt = OVER_SKIRT + max(...near.map(at => skirtAt(at, azimuths[i])))
      const closest = max(d + 0.006, overSkirt)
      d = max(d + 0.006 + base + growth * t, overSkirt)
      // Below the crotch cloth falls straight, or wider.
      if (r > 0 && y < crotch.y + 0.03) d = max(d, above[i] * (t > 0.3 ? 1 : 0.97))
      // Arms hang turned in a little: beside the hands cloth stays inside them.
      const beside = smoothstep(0.6, 0.8, abs(s.x)) * smoothstep(handEnd_L.y - 0.1, handEnd_L.y, y)
      return d + min(0, max(closest, within / abs(s.x)) - d) * beside
    })
    rows.push(outward.map((s, i) => axis.clone().addScaledVector(s, reach[i])))
    widest = max(widest, ...reach)
    above = reach
  }
  const inside = rows.map(row => row.map((p, i) => p.clone().addScaledVector(outward[i], -CLOTH)))

  // The cloth goes on up to a seam on the body: a skirt's right at its band, a coat's under the hem of the trunk,
  // from where it follows the hips.
  const hemline = torso.axisPoint(torso.profile.t0).y
  const tailsTop = skirt.length ? waist.y + 0.008 : max(waistband, hemline) + 0.004
  const seamAt = new Vector3(0, top < 1 ? tailsTop : waistband + 0.002, hips.z)
  const seam = outward.map((s, i) => {
    const d = trunkAt(seamAt, s) - 0.003
    return d > 0 ? seamAt.clone().addScaledVector(s, d) : rows[0][i]
  })
  const yoke = (top < 1 ? YOKE : []).map(share => {
    const drop = hemline - 0.004 - waistband
    const axis = new Vector3(0, waistband + share * drop, hips.z)
    const heights = [-0.15, 0, 0.15].map(d => new Vector3(0, axis.y + d * drop, hips.z))
    return outward.map((s, i) => {
      const d = max(
        ...heights.map(at => bodyAt(at, s)),
        ...[-halfColumn, halfColumn].map(
          a => bodyAt(axis, new Vector3(sin(azimuths[i] + a), 0, cos(azimuths[i] + a))) / cos(halfColumn),
        ),
      )
      if (d <= 0) return rows[0][i]
      // Right under the hem it may hardly stand out from it.
      const edge = trunkAt(seamAt, s) + 0.001 + 0.05 * (1 - share)
      const near = min(edge, d + 0.003 + (1 - share) * base)
      return axis.clone().addScaledVector(s, max(near, OVER_SKIRT + skirtAt(axis, azimuths[i])))
    })
  })

  const outside = [seam, ...yoke, ...rows]
  const swings = (of: Vector3[][]) => (row: number, column: number) =>
    swing(rig, of[row][column].y, azimuths[column], open)
  const weights = swings(rows)
  const facing = (_: number, column: number) => outward[column]
  emitGrid(builder, {
    rows: outside,
    closed: !open,
    rect: outer,
    weights: swings(outside),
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

/**
 * On the hips a coat or jacket goes all the way round: between the edges of an open one the clothes under it are
 * painted back.
 */
export function openFront({ paintInfo }: BodySegment, mats: GarmentMaterials): PaintJob[] {
  const { region, bands } = paintInfo!
  // Hardly wider than between the tails: what is painted ends under their edges.
  const half = round(((OPENING + 0.03) / TAU) * region.w)
  const middle = round(region.x + region.w / 2)
  const edges: PaintJob[] = []
  const front: Extract<PaintJob, { kind: 'fabric' }>[] = []
  for (const { type, stack, y0, y1, circ, phys } of bands) {
    const [outermost, under] = stack
    const cloth = mats[outermost]
    if (!cloth?.open || type === 'cap' || y1 <= y0) continue
    const rect = { x: middle - half, y: region.y + y0, w: 2 * half, h: y1 - y0 }
    for (const x of [rect.x - 1, rect.x + rect.w]) {
      edges.push({ kind: 'solid', rect: { ...rect, x, w: 1 }, color: shadeColor(cloth.color, -0.35) })
    }
    const above = front.at(-1)
    if (above?.mat === under && above.rect.y + above.rect.h === rect.y) {
      above.rect.h += rect.h
      above.len += phys
    } else {
      front.push({ kind: 'fabric', rect, mat: under, circ: (circ * rect.w) / region.w, len: phys })
    }
  }
  return [...edges, ...front]
}

/**
 * The waistband goes with the trunk. Below them each side goes along with its leg, and under the knee the back
 * follows the calf while the front hangs between thigh and shin.
 */
function swing({ J }: Rig, y: number, azimuth: number, open: boolean): SkinWeights {
  const ahead = cos(azimuth)
  const legs = smoothstep(J.hip_L.y + 0.04, J.hip_L.y - 0.14, y)
  const left = open && ahead > 0 ? Number(azimuth < PI) : smoothstep(-0.5, 0.5, sin(azimuth))
  const calf = (1 - 0.5 * max(0, ahead)) * smoothstep(J.knee_L.y + 0.06, J.knee_L.y - 0.12, y)
  const trunk = trunkWeights('hips', J.waist.y, y).map(([bone, w]): [number, number] => [
    bone,
    w * (1 - legs),
  ])
  const shares: [string, number][] = [
    ['thigh.L', legs * left * (1 - calf)],
    ['thigh.R', legs * (1 - left) * (1 - calf)],
    ['shin.L', legs * left * calf],
    ['shin.R', legs * (1 - left) * calf],
  ]
  const limbs = shares.map(([bone, w]): [number, number] => [BONE_INDEX[bone], w])
  return [...trunk, ...limbs].filter(([, w]) => w > 0)
}

type Corners = [Vector3, Vector3, Vector3]

function meshOf(...parts: BodySegment[]): Corners[] {
  return parts.flatMap(({ meshPositions: p = [], meshTris = [] }) =>
    Array.from(
      { length: meshTris.length / 3 },
      (_, i): Corners => [p[meshTris[3 * i]], p[meshTris[3 * i + 1]], p[meshTris[3 * i + 2]]],
    ),
  )
}

/** The cloth that hangs on the body already. */
function hanging({ pos, col, idx }: MeshBuilder): Corners[] {
  const [tag] = PART_COLORS.extra
  const at = (vertex: number) => new Vector3().fromArray(pos, 3 * vertex)
  const found: Corners[] = []
  for (let i = 0; i < idx.length; i += 3) {
    if (col[3 * idx[i]] === tag && col[3 * idx[i] + 1] === tag)
      found.push([at(idx[i]), at(idx[i + 1]), at(idx[i + 2])])
  }
  return found
}

/** How far out along a level ray these triangles reach; 0 where it meets none of them. */
function reachOf(mesh: Corners[]): (from: Vector3, towards: Vector3) => number {
  const triangles = mesh.map(corners => {
    const heights = corners.map(p => p.y)
    return { corners, low: min(...heights), high: max(...heights) }
  })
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
