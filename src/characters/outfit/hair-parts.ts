// The pieces that stand out of a head of hair: locks beside the face, ponytail, bun, tufts, a mohawk's crest.
import { Vector3 } from 'three'
import { clamp, lerp, saturate, smoothstep } from '../../shared/maths'
import { lcgStep } from '../../shared/random'
import { PART_COLORS } from '../atlas'
import { emitGrid, emitTube } from '../body/mesh-builder'
import { BONE_INDEX } from '../rig'
import type { BodySegment, BuildContext, MeshBuilder, PaintJob, Rect, SkinWeights } from '../types'
import { keepBetween } from './hair-falls'
import { easedLookup, type HairStyleEntry, hairThickness } from './hair-styles'
import { flattenUnderHat, headColumn, tailAnchor } from './hat-line'

const { abs, cos, hypot, max, min, PI, sin, sign } = Math

/** Bones that carry the points of a line. */
export type LineWeights = (point: number) => SkinWeights

const HEAD = BONE_INDEX.head
const { hair: HAIR } = PART_COLORS

// ------------------------------------------------------------------------------------------- locks

/** Styles with hair long enough at the temples. */
const LOCK_STYLES = new Set<string>([
  'long',
  'curly',
  'bob',
  'ponytail',
  'bun',
  'afro',
  'short',
  'styled',
  'messy',
])
/** Metres. */
const LOCK_LENGTH = 0.22
/** Kept between a lock and the body, and half the width that it needs. */
const LOCK_MARGIN = 0.007
const LOCK_ARC = 0.014

/** Hangs up to two locks on each side of the face. True when there is one. */
export function buildLocks(
  builder: MeshBuilder,
  context: BuildContext,
  head: BodySegment,
  centre: Vector3,
  style: HairStyleEntry,
  region: Rect,
): boolean {
  const { hair } = context.spec
  if (!LOCK_STYLES.has(hair.style) || !style.edge) return false
  const length = clamp((Number(hair.lockLength) || 0) / 100 || LOCK_LENGTH, 0.05, 0.5)
  const position = saturate(hair.lockPosition ?? 0.5)
  let any = false
  for (const side of ['L', 'R'] as const) {
    const way = side === 'L' ? 1 : -1
    const wanted = Number(side === 'L' ? hair.locksLeft : hair.locksRight) || 0
    const bone = BONE_INDEX[`lock.${side}`]
    for (let p = 0; p < min(2, wanted); p++) {
      const azimuth = way * (0.3 + 0.6 * position + 0.22 * p)
      const back = abs(azimuth) / PI
      const t = max(easedLookup(style.edge, back) + 0.03, 0.6 - 0.15 * position)
      const lift = flattenUnderHat(context.spec, 0.6 * hairThickness(style, back, t), t, azimuth)
      const root = scalpPoint(head, centre, min(0.97, t), azimuth, lift).point
      const line = lockLine(context, head, root, azimuth, p, length * (p ? 0.85 : 1))
      const along = arcLengths(line)
      const shares = along.map(s => s / (along[along.length - 1] || 1))
      const weights: LineWeights = i => [
        [HEAD, 1 - shares[i]],
        [bone, shares[i]],
      ]
      const widths = shares.map(s => 0.014 - 0.008 * s)
      emitRibbon(builder, line, widths, 0.004, head, region, weights)
      if (p === 0) context.hairJoints = { ...context.hairJoints, [`lock_${side}`]: root.clone() }
      any = true
    }
  }
  return any
}

/** From its root over temple and cheek, then straight down in front of the shoulder. */
function lockLine(
  context: BuildContext,
  head: BodySegment,
  root: Vector3,
  azimuth: number,
  p: number,
  length: number,
): Vector3[] {
  const way = sign(azimuth)
  const temple = way * max(1.25 * abs(azimuth), 0.62)
  const jaw = way * max(1.3 * abs(azimuth), 0.72)
  const beside = (t: number, theta: number, out: number) =>
    head.point(t, theta, { clothed: false }).addScaledVector(head.dir(theta), out)
  const line = [
    root,
    beside(0.5, temple, 0.022),
    beside(0.28, jaw, 0.024),
    pushOutOfClearance(context, beside(0.1, jaw, 0.03), LOCK_MARGIN, 0.02, LOCK_ARC),
  ]

  const neck = head.axisPoint(0)
  const towards = head.dir(way * (0.45 + 0.07 * p))
  const turn = line[line.length - 1]
  const reach = 0.9 * hypot(turn.x - neck.x, turn.z - neck.z)
  let measured = arcLengths(line)[line.length - 1]
  for (let step = 0; step < 40 && measured < length - 0.001; step++) {
    const last = line[line.length - 1]
    const drop = clamp(length - measured, 0.002, 0.04)
    const next = new Vector3(neck.x, 0, neck.z).addScaledVector(towards, reach)
    const stay = [0.6, 0.3][step] ?? 0
    next.set(lerp(next.x, last.x, stay), last.y - drop, lerp(next.z, last.z, stay))
    pushOutOfClearance(context, next, LOCK_MARGIN, drop / 2 + 0.005, LOCK_ARC)
    // Over the edge of a collar it hangs on, and doesn't hook back under.
    const out = hypot(next.x - neck.x, next.z - neck.z)
    const before = hypot(last.x - neck.x, last.z - neck.z)
    const least = max(out, before - 0.5 * drop) / (out || 1)
    next.set(neck.x + (next.x - neck.x) * least, next.y, neck.z + (next.z - neck.z) * least)
    measured += next.distanceTo(last)
    line.push(next)
  }

  const along = arcLengths(line)
  const beyond = along.findIndex(s => s > length)
  if (beyond > 0) {
    const share = (length - along[beyond - 1]) / (along[beyond] - along[beyond - 1])
    line.splice(beyond, line.length, line[beyond - 1].clone().lerp(line[beyond], share))
  }
  return line
}

function arcLengths(line: Vector3[]): number[] {
  let sum = 0
  return line.map((p, i) => (sum += i > 0 ? p.distanceTo(line[i - 1]) : 0))
}

/** A flat band with four sides along a line, its width across the direction away from the neck. */
export function emitRibbon(
  builder: MeshBuilder,
  line: Vector3[],
  halfWidths: number[],
  halfThickness: number,
  head: BodySegment,
  rect: Rect,
  weights: LineWeights,
): void {
  const end = line.length - 1
  const neck = head.axisPoint(0)
  const rings = line.map((point, i) => {
    const along = new Vector3().subVectors(line[min(end, i + 1)], line[max(0, i - 1)]).normalize()
    const away = new Vector3(point.x - neck.x, 0, point.z - neck.z).normalize()
    const across = new Vector3().crossVectors(along, away).normalize()
    const thick = new Vector3().crossVectors(across, along).normalize()
    const [w, h] = [halfWidths[i], halfThickness]
    const corners = [
      [w, 0],
      [0, h],
      [-w, 0],
      [0, -h],
      [w, 0],
    ]
    return corners.map(([a, b]) => point.clone().addScaledVector(across, a).addScaledVector(thick, b))
  })
  const tip = (point: Vector3) => Array.from({ length: 5 }, () => point)
  const pointOf = (row: number) => clamp(row - 1, 0, end)
  emitGrid(builder, {
    rows: [tip(line[0]), ...rings, tip(line[end])],
    closed: true,
    rect,
    color: HAIR,
    weights: row => weights(pointOf(row)),
    outward: (row, column) => rings[pointOf(row)][column].clone().sub(line[pointOf(row)]),
  })
}

// -------------------------------------------------------------------------------------- tied hair

/** A tail from the back of the head, over whatever collar lies there. */
export function buildPonytail(
  builder: MeshBuilder,
  context: BuildContext,
  head: BodySegment,
  centre: Vector3,
  region: Rect,
): void {
  const { clearance, spec } = context
  const column = headColumn(head, centre, PI)
  const angle = column.phiOfT(tailAnchor(spec, 'ponytail') ?? 0.6)
  const { axis, radial } = column
  const start = centre.clone().addScaledVector(column.dir(angle), column.distAt(angle) + 0.004)
  const offsets = [
    [-0.006, 0],
    [0.012, 0.004],
    [0.035, -0.02],
    [0.045, -0.08],
    [0.04, -0.15],
    [0.048, -0.21],
  ]
  const points = offsets.map(([out, up]) =>
    start.clone().addScaledVector(radial, out).addScaledVector(axis, up),
  )
  const radii = [0.012, 0.014, 0.026, 0.024, 0.017, 0.006]

  if (clearance) {
    const depth = (p: Vector3) => p.clone().sub(clearance.axis).setY(0).dot(radial)
    const wanted = (y: number, r: number) => clearance.backDepth(y, 0, { dx: r, margin: r + 0.003 })
    const hanging = points.map((p, i) => ({ y: p.y, rad: depth(p), r: radii[i] }))
    for (const s of hanging.slice(2)) s.rad = max(s.rad, wanted(s.y, s.r))
    for (let k = 2; k < points.length; k++) {
      const [upper, lower] = [hanging[k - 1], hanging[k]]
      keepBetween(upper, lower, k === 2, (i, y) => wanted(y, lerp(upper.r, lower.r, i)))
    }
    // Over a hood it hangs on, and doesn't hook back under.
    for (let k = 3; k < points.length; k++) {
      const [upper, lower] = [hanging[k - 1], hanging[k]]
      lower.rad = max(lower.rad, upper.rad - 0.2 * (upper.y - lower.y))
    }
    points.forEach((p, i) => {
      p.addScaledVector(radial, hanging[i].rad - depth(p))
    })
  }

  context.hairJoints = { ...context.hairJoints, hair_1: points[2].clone(), hair_2: points[4].clone() }
  context.hairLength = points[0].distanceTo(points[5])
  const [hair1, hair2] = [BONE_INDEX['hair.1'], BONE_INDEX['hair.2']]
  const weights: SkinWeights[] = [
    [[HEAD, 1]],
    [[HEAD, 1]],
    [
      [HEAD, 0.5],
      [hair1, 0.5],
    ],
    [[hair1, 1]],
    [
      [hair1, 0.5],
      [hair2, 0.5],
    ],
    [[hair2, 1]],
  ]
  emitTube(builder, points, radii, 8, region, i => weights[i], HAIR)
}

const BUN_RADIUS = 0.038

/** A knot of hair, a little flatter than a ball. */
export function buildBun(
  builder: MeshBuilder,
  { spec }: BuildContext,
  head: BodySegment,
  centre: Vector3,
  region: Rect,
  weights: LineWeights,
): void {
  const column = headColumn(head, centre, PI)
  const angle = column.phiOfT(tailAnchor(spec, 'bun') ?? 0.8)
  const out = column.dir(angle)
  const middle = centre.clone().addScaledVector(out, column.distAt(angle) + 0.7 * BUN_RADIUS)
  const turns = Array.from({ length: 7 }, (_, k) => (PI * k) / 6)
  const points = turns.map(turn => middle.clone().addScaledVector(out, -0.8 * BUN_RADIUS * cos(turn)))
  const radii = turns.map(turn => max(0.004, BUN_RADIUS * sin(turn)))
  emitTube(builder, points, radii, 10, region, weights, HAIR)
}

// ---------------------------------------------------------------------------------- tufts and crest

/** Hair that was slept on: tufts that lean every way, the same for the same person. */
export function buildTufts(
  builder: MeshBuilder,
  { spec }: BuildContext,
  head: BodySegment,
  centre: Vector3,
  style: HairStyleEntry,
  region: Rect,
  weights: LineWeights,
  extras: PaintJob[],
): void {
  if (!style.tufts || spec.outfit.hat.type !== 'none') return
  let state = 0
  for (const letter of (spec.id || 'x').split('')) state = (31 * state + letter.charCodeAt(0)) >>> 0
  const draw = () => {
    state = lcgStep(state)
    return state / 2 ** 32
  }
  const normal = new Vector3()
  for (let tuft = 0; tuft < style.tufts; tuft++) {
    const [r1, r2, r3, r4, r5, r6] = Array.from({ length: 6 }, draw)
    const azimuth = (2 * r1 - 1) * PI * (0.35 + 0.65 * r2)
    const back = abs(azimuth) / PI
    const t = 0.99 - r3 * (0.99 - (0.8 - 0.25 * back))
    const lift = 0.4 * hairThickness(style, back, t)
    const { point, direction } = scalpPoint(head, centre, min(t, 0.97), azimuth, lift)
    const lean = head
      .dir(0)
      .multiplyScalar(0.8)
      .addScaledVector(head.axis, 0.5)
      .addScaledVector(head.dir(azimuth + (r4 - 0.5) * 2.4), 0.6)
    lean.addScaledVector(direction, -lean.dot(direction)).normalize()
    const way = direction.clone().multiplyScalar(0.55).addScaledVector(lean, 0.85).normalize()
    // A few strands of the picture, lit nearly like the hair that they stand in: else a tuft is a wart.
    const w = max(1, region.w >> 3)
    const strands = {
      x: region.x + (tuft % 8) * w,
      y: region.y + (region.h >> 3),
      w,
      h: max(1, region.h >> 2),
    }
    const first = builder.count
    emitTuft(builder, point, way, 0.016 + 0.018 * r5, 0.012 + 0.004 * r6, strands, weights)
    for (let v = first; v < builder.count; v++) {
      normal
        .fromArray(builder.nor, 3 * v)
        .lerp(direction, 0.7)
        .normalize()
        .toArray(builder.nor, 3 * v)
    }
  }
  extras.push({ kind: 'hair', rect: region, color: spec.hair.color })
}

export function emitTuft(
  builder: MeshBuilder,
  root: Vector3,
  direction: Vector3,
  length: number,
  radius: number,
  region: Rect,
  weights: LineWeights,
): void {
  const points = [0, 0.55, 1].map(share => root.clone().addScaledVector(direction, share * length))
  emitTube(builder, points, [radius, 0.6 * radius, 0.0008], 4, region, weights, HAIR)
}

/** Steps of the crest from forehead to nape. */
const CREST = 16
/** Its feet stand this deep in the scalp, whose flat faces lie inside the head's outline. */
const CREST_ROOT = 0.012

/** A mohawk: two sheets that lean against each other, every second point a spike. No hat goes over it. */
export function buildCrest(
  builder: MeshBuilder,
  { spec }: BuildContext,
  head: BodySegment,
  region: Rect,
  weights: LineWeights,
  extras: PaintJob[],
): void {
  if (spec.outfit.hat.type !== 'none') return
  const side = head.dir(PI / 2)
  const backwards = head.dir(PI)
  const left: Vector3[] = []
  const right: Vector3[] = []
  const tips: Vector3[] = []
  for (const [k, { s, point, direction }] of crestLine(head).entries()) {
    const height =
      0.04 * (0.55 + 0.45 * smoothstep(0, 0.25, s)) * (1 - 0.55 * smoothstep(0.5, 1, s)) +
      (k % 2 ? 0.028 : 0) * (1 - 0.6 * smoothstep(0.6, 1, s))
    const spike = direction
      .clone()
      .multiplyScalar(0.6)
      .addScaledVector(head.axis, 0.65)
      .addScaledVector(backwards, 0.3)
      .normalize()
    const root = point.clone().addScaledVector(direction, -CREST_ROOT)
    left.push(root.clone().addScaledVector(side, 0.013))
    right.push(root.addScaledVector(side, -0.013))
    tips.push(point.addScaledVector(spike, height))
  }
  const sheet = { rect: region, weights, color: HAIR }
  emitGrid(builder, { ...sheet, rows: [left, tips], outward: () => side })
  emitGrid(builder, { ...sheet, rows: [right, tips], outward: () => side.clone().negate() })
  extras.push({ kind: 'hair', rect: region, color: spec.hair.color })
}

/** Up the forehead, over the crown and down to the nape; `s` runs from 0 to 1. */
function crestLine(head: BodySegment): { s: number; point: Vector3; direction: Vector3 }[] {
  const centre = head.center(0.6)
  const line = Array.from({ length: CREST + 1 }, (_, k) => {
    const s = k / CREST
    return s < 0.35
      ? { s, ...scalpPoint(head, centre, 0.8 + (0.17 * s) / 0.35, 0, 0.001) }
      : { s, ...scalpPoint(head, centre, 0.97 - (0.57 * (s - 0.35)) / 0.65, PI, 0.001) }
  })
  // The top of the head is broad: between forehead and nape there is room for two spikes more.
  const before = line.findLastIndex(({ s }) => s < 0.35)
  const [front, back] = [0, PI].map(azimuth => headColumn(head, centre, azimuth))
  const from = -front.phiOfT(head.project(line[before].point).t)
  const to = back.phiOfT(head.project(line[before + 1].point).t)
  const over = [0.2, 0.4, 0.6, 0.8].map(share => {
    const turn = lerp(from, to, share)
    const column = turn < 0 ? front : back
    const direction = column.dir(abs(turn))
    const point = centre.clone().addScaledVector(direction, column.distAt(abs(turn)) + 0.001)
    return { s: 0.35, point, direction }
  })
  line.splice(before + 1, 0, ...over)
  return line
}

// ---------------------------------------------------------------------------------- what they share

/** A point above the bare scalp, and the way up from there. */
export function scalpPoint(
  head: BodySegment,
  centre: Vector3,
  t: number,
  azimuth: number,
  lift: number,
): { point: Vector3; direction: Vector3 } {
  const point = head.point(t, azimuth, { clothed: false })
  const direction = point.clone().sub(centre).normalize()
  return { point: point.addScaledVector(direction, lift), direction }
}

/** Moves a point outward until it hangs clear of the dressed body. `arc`: half the width to keep clear. */
export function pushOutOfClearance(
  { clearance }: BuildContext,
  point: Vector3,
  margin: number,
  dy: number,
  arc: number,
): Vector3 {
  if (!clearance) return point
  const { axis } = clearance
  const [dx, dz] = [point.x - axis.x, point.z - axis.z]
  const out = hypot(dx, dz)
  if (out < 0.0001) return point
  const reach = clearance(point.y, Math.atan2(dx, dz), { dy, da: arc / out, margin })
  if (reach > out) {
    point.x = axis.x + (dx * reach) / out
    point.z = axis.z + (dz * reach) / out
  }
  return point
}
