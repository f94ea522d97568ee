// Cloth that hangs free of the body and swings with the legs: skirts, and the tails of coats.
import { Vector3 } from 'three'
import { lerp, saturate, smoothstep, TAU } from '../../shared/maths'
import { rngOf } from '../../shared/random'
import { PART_COLORS } from '../atlas'
import { emitGrid, emitStrip } from '../body/mesh-builder'
import { castHull, convexHull2D, trunkWeights } from '../body/waist'
import { BONE_INDEX } from '../rig'
import type {
  AtlasRegion,
  BodySegment,
  BuildContext,
  GarmentMaterials,
  MeshBuilder,
  PaintJob,
  Rect,
  Rig,
  SkinWeights,
  SkirtExtra,
} from '../types'
import { rectPoint } from './hat-kit'

const { abs, cos, max, min, round, sin, PI } = Math

/** Room between body and cloth: at the waistband, and how much more at the hem. Metres. */
export const SKIRT_FIT = new Map<string, readonly [base: number, growth: number]>([
  ['tight', [0.006, 0.012]],
  ['normal', [0.012, 0.06]],
  ['loose', [0.02, 0.15]],
])
/** Half the gap in front of an open coat, radians. */
const OPENING = 0.22
/** Half the gap of an open jacket, as a share of the way round. */
const JACKET_GAP = 0.055
const CLOTH = 0.007
/** Under the cloth, wherever it is pressed to the body. */
const AIR = 0.01
/** From the middle of a hanging hand to its palm, and a little air. */
const PALM = 0.03
/** Between a skirt and the coat over it. */
const OVER_SKIRT = 0.008
/** Share of its flare that the cloth keeps in front: it rides on the thigh there, and would lift like a shelf. */
const FRONT_FLARE = 0.35
/** Cloth bends only along its rows: these lie at the joints, in metres above them, the chief ones first. */
const AT_HIP = [-0.01, 0.07, 0.03, -0.06]
const AT_KNEE = [-0.075, -0.15, 0.02]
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
  context: BuildContext,
  extra: SkirtExtra,
  extras: PaintJob[],
  outer: AtlasRegion,
  inner: AtlasRegion,
): void {
  const { detail, rig } = context
  const { mat, open, lining } = extra
  // Each leg takes its half of the cloth along: a column must lie close to where the halves part.
  const columns = 2 * detail.extra
  const gap = open ? OPENING : 0
  const azimuths = Array.from({ length: columns + 1 }, (_, i) => gap + ((TAU - 2 * gap) * i) / columns)
  const outward = azimuths.map(a => new Vector3(sin(a), 0, cos(a)))
  const { heights, reach } = drape(context, extra, azimuths, extra.top < 1 ? hanging(builder) : [])
  const last = heights.length - 1
  const len = heights[0] - heights[last]

  const sheet = (inset: number) =>
    heights.map((y, r) =>
      outward.map((s, i) => new Vector3(0, y, rig.J.hips.z).addScaledVector(s, reach[r][i] - inset)),
    )
  const [rows, inside] = [sheet(0), sheet(CLOTH)]
  const [, room] = SKIRT_FIT.get(extra.fit) ?? SKIRT_FIT.get('normal')!
  const swings = heights.map(y => azimuths.map(azimuth => swing(rig, y, azimuth, open, room)))
  const weights = (row: number, column: number) => swings[row][column]
  const grid = { closed: !open, weights, outward: (_: number, column: number) => outward[column] }

  const first = builder.count
  emitGrid(builder, { ...grid, rows, rect: outer })
  // The rows lie unevenly; the cloth's pattern must not.
  for (let v = first; v < builder.count; v++) {
    const down = (heights[0] - builder.pos[3 * v + 1]) / len
    builder.uv[2 * v + 1] = rectPoint(outer, 0, down)[1] / builder.S
  }
  // Nobody sees the lining above the hips.
  const lined = min(
    last - 1,
    heights.findIndex(y => y < rig.J.hip_L.y),
  )
  emitGrid(builder, {
    ...grid,
    rows: inside.slice(lined),
    weights: (row, column) => weights(lined + row, column),
    rect: inner,
    flip: true,
  })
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
  extras.push({ kind: 'fabric', rect: outer, mat, circ: TAU * max(...reach.flat()), len })
  extras.push(...folds(outer))
  extras.push({ kind: 'solid', rect: inner, mat: lining })
}

/**
 * How the cloth hangs at rest: the heights of its rows from the seam down to the hem, and for each row and azimuth
 * its distance from the vertical through the hips. `skirt`: what a coat has to go round.
 */
function drape(
  { detail, parts, rig }: BuildContext,
  { top, end, fit }: SkirtExtra,
  azimuths: number[],
  skirt: Corners[],
): { heights: number[]; reach: number[][] } {
  const { pelvis, torso, thigh_L, thigh_R, shin_L, shin_R } = parts
  const { hips, waist, crotch, hip_L, knee_L, shoulder_L, wrist_L, handEnd_L } = rig.J
  const [base, growth] = SKIRT_FIT.get(fit) ?? SKIRT_FIT.get('normal')!
  const waistband = (top <= 1 ? pelvis.axisPoint(1 - top) : torso.axisPoint(top - 1)).y
  const hem = (end <= 0.5 ? thigh_L.axisPoint(end / 0.5) : shin_L.axisPoint((end - 0.5) / 0.5)).y
  // The cloth goes on up to a seam on the body: a skirt's right at its band, a coat's over that and the trunk's hem.
  const seam = max(waistband, waist.y) + (top < 1 ? 0.028 : 0.012)

  // A row makes way for an earlier one that is too close.
  const [steps, crowded] = detail.ringStep > 1 ? [3, 0.07] : [6, 0.02]
  const heights = [seam, seam - 0.014, hem]
  for (const y of [
    ...AT_HIP.map(above => hip_L.y + above),
    ...AT_KNEE.map(above => knee_L.y + above),
    ...Array.from({ length: steps }, (_, r) => lerp(waistband, hem, r / steps)),
  ]) {
    if (y < seam && y > hem && heights.every(other => abs(other - y) > crowded)) heights.push(y)
  }
  heights.sort((a, b) => b - a)

  const body = meshOf(pelvis, torso, thigh_L, thigh_R, shin_L, shin_R)
  const around = (mesh: Corners[], low: number, high: number) => girth(mesh, low, high, hips.z, azimuths)
  const closest: number[][] = []
  const reach: number[][] = []
  for (const [r, y] of heights.entries()) {
    // A row clears what bulges between it and its neighbours, too.
    const low = r === 0 ? y : (y + (heights[r + 1] ?? y)) / 2
    const high = r < 2 ? y : (y + heights[r - 1]) / 2
    const under = around(body, low, high)
    const skirted = around(skirt, low, high)
    const air = r === 0 ? -0.003 : r === 1 ? 0.003 : AIR
    closest.push(under.map((d, i) => max(d + air, r > 0 ? skirted[i] + OVER_SKIRT : 0)))
    const eased = r < 2 ? 0 : smoothstep(seam, seam - 0.12, y)
    const t = saturate((waistband - y) / (waistband - hem))
    reach.push(
      azimuths.map((azimuth, i) => {
        const flare = lerp(1, FRONT_FLARE, smoothstep(0, 0.8, cos(azimuth)))
        const d = max(closest[r][i], under[i] + air + eased * base + growth * t * flare)
        // Below the crotch cloth falls straight, or wider.
        return r > 0 && y < crotch.y + 0.03 ? max(d, reach[r - 1][i] * (t > 0.3 ? 1 : 0.97)) : d
      }),
    )
  }

  // Arms hang turned in a little: beside the hands cloth stays inside them.
  const within = wrist_L.x - 0.07 * (shoulder_L.y - wrist_L.y) - PALM
  for (const [i, azimuth] of azimuths.entries()) {
    const column = taut(
      heights,
      reach.map(row => row[i]),
    )
    const aside = abs(sin(azimuth))
    for (const [r, y] of heights.entries()) {
      const beside = smoothstep(0.6, 0.8, aside) * smoothstep(handEnd_L.y - 0.1, handEnd_L.y, y)
      reach[r][i] = column[r] + min(0, max(closest[r][i], within / aside) - column[r]) * beside
    }
  }
  return { heights, reach }
}

/** Its own weight draws cloth straight over every hollow, from one thing that it lies on to the next. */
function taut(heights: number[], reach: number[]): number[] {
  return reach.map((d, r) => {
    for (let above = 1; above < r; above++) {
      for (let below = r + 1; below < reach.length; below++) {
        const share = (heights[above] - heights[r]) / (heights[above] - heights[below])
        d = max(d, lerp(reach[above], reach[below], share))
      }
    }
    return d
  })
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
 * On the hips a coat or a jacket goes all the way round: between the edges of an open one the clothes under it are
 * painted back.
 */
export function openFront({ paintInfo }: BodySegment, mats: GarmentMaterials): PaintJob[] {
  const { region, bands } = paintInfo!
  // What is painted ends well under the tails: seen from aside, or when a leg draws one away, no coat shows there.
  const underTails = round(((OPENING + 0.8) / TAU) * region.w)
  const middle = round(region.x + region.w / 2)
  const front: Extract<PaintJob, { kind: 'fabric' }>[] = []
  for (const { stack, y0, y1, circ, phys } of bands) {
    const [outermost, under] = stack
    const cloth = mats[outermost]
    if (!cloth?.open || y1 <= y0) continue
    const half = cloth.garment === 'coat' ? underTails : round(JACKET_GAP * region.w)
    const rect = { x: middle - half, y: region.y + y0, w: 2 * half, h: y1 - y0 }
    const above = front.at(-1)
    if (above?.mat === under && above.rect.y + above.rect.h === rect.y) {
      above.rect.h += rect.h
      above.len += phys
    } else {
      front.push({ kind: 'fabric', rect, mat: under, circ: (circ * rect.w) / region.w, len: phys })
    }
  }
  return front
}

/**
 * The waistband goes with the trunk. Below it each side goes along with its leg: in front and beside from the hip
 * joint on, behind only well under the seat, so that it covers a squat. Lower down it goes with the shin: in front
 * only well past the knee, which would come through cloth that is shared between two bones. Behind, cloth with room
 * to spare hangs down rather than fly up with the heel.
 */
function swing({ J }: Rig, y: number, azimuth: number, open: boolean, room: number): SkinWeights {
  const ahead = cos(azimuth)
  const seat = smoothstep(0, -0.45, ahead)
  const thigh = J.hip_L.y - J.knee_L.y
  const legs = smoothstep(lerp(0.07, -0.28 * thigh, seat), lerp(-0.01, -0.75 * thigh, seat), y - J.hip_L.y)
  const left = open && ahead > 0 ? Number(azimuth < PI) : smoothstep(-0.2, 0.2, sin(azimuth))
  const knee = J.knee_L.y - 0.09 * smoothstep(-0.5, 0.3, ahead)
  const hangs = min(0.5, 4 * room) * smoothstep(0.2, -0.6, ahead)
  const calf = (1 - 0.15 * smoothstep(0.3, 0.9, ahead) - hangs) * smoothstep(-0.01, -0.105, y - knee)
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

/** How far from the vertical through `z` a tape runs that is drawn round these triangles between two heights. */
function girth(mesh: Corners[], low: number, high: number, z: number, azimuths: number[]): number[] {
  const points: number[][] = []
  for (const corners of mesh) {
    for (let k = 0; k < 3; k++) {
      const [a, b] = [corners[k], corners[(k + 1) % 3]]
      if (a.y >= b.y || b.y < low || a.y > high) continue
      for (const y of [max(a.y, low), min(b.y, high)]) {
        const share = (y - a.y) / (b.y - a.y)
        points.push([lerp(a.z, b.z, share) - z, lerp(a.x, b.x, share), 0])
      }
    }
  }
  const hull = convexHull2D(points)
  return azimuths.map(azimuth => castHull(hull, azimuth).r)
}
