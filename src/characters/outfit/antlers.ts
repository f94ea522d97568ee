// The antlers of a bark mask: thin tubes that grow out of its brow, outside of the wearer's hair.
import { Vector3 } from 'three'
import { clamp, mod, TAU } from '../../shared/maths'
import { chance, type Generator, uniform, weightedPick } from '../../shared/random'
import { BONE_INDEX } from '../rig'
import type { BodySegment, BuildContext, MeshBuilder, Rect } from '../types'
import { ON_HEAD, rectPoint, type Uv } from './hat-kit'

const { PI, abs, cos, floor, max, min, sin } = Math

/** How often each pair is worn. */
export const ANTLER_KINDS = [
  ['dague', 2],
  ['fourche', 2.5],
  ['cerf', 4],
  /** One side a stump. */
  ['casse', 1.4],
  /** A stag's on the right, a fork on the left. */
  ['asym', 1.6],
  ['aucun', 0.6],
] as const
type AntlerKind = (typeof ANTLER_KINDS)[number][0]

interface AntlerSide {
  /** Factor on every length. */
  len: number
  /** Leaning outward and backward. */
  spread: number
  back: number
  /** Azimuth of the root, from the front. */
  th: number
  tines: number
  /** A tine right over the brow. */
  brow: boolean
}
export interface Antlers {
  antlers: AntlerKind
  antlerSize: number
  /** Of a broken pair, the side that is whole: 1 the wearer's left, −1 the right. */
  antlerBroken: 1 | -1
  /** The wearer's right, then the left. */
  antlerSide: [AntlerSide, AntlerSide]
}

export function drawAntlers(g: Generator): Antlers {
  const side = (): AntlerSide => ({
    len: uniform(g, 0.85, 1.15),
    spread: uniform(g, -0.15, 0.2),
    back: uniform(g, -0.15, 0.2),
    th: uniform(g, 0.38, 0.62),
    tines: 3 + floor(g() * 3),
    brow: chance(g, 0.75),
  })
  return {
    antlers: weightedPick(g, ANTLER_KINDS),
    antlerSize: uniform(g, 0.8, 1.3),
    antlerBroken: chance(g, 0.5) ? 1 : -1,
    antlerSide: [side(), side()],
  }
}

// ------------------------------------------------------------------------------- what is round the head

const ON_THE_HEAD = new Set(['head', 'hair.1', 'hair.2', 'lock.L', 'lock.R'].map(name => BONE_INDEX[name]))
/** Azimuth bins round the head. */
export const BINS = 48
/** Neighbours that count, too: half a bin more than one. */
export const BESIDE = 0.13

export const binOf = (theta: number) => mod(floor((theta / TAU + 1) * BINS), BINS)

/** Every point of the head and of what it already wears: position on its axis, azimuth, distance. */
export function aroundHead(
  { pos, si, count }: MeshBuilder,
  head: BodySegment,
  visit: (t: number, theta: number, r: number) => void,
): void {
  const see = (p: Vector3) => {
    const { t, th, r } = head.project(p)
    visit(t, th, r)
  }
  for (const p of head.meshPositions ?? []) see(p)
  const p = new Vector3()
  for (let i = 0; i < count; i++) if (ON_THE_HEAD.has(si[4 * i])) see(p.fromArray(pos, 3 * i))
}

const ROWS = 40
const LOW = 0.2
const ROW = 0.03

/** How far from the head's axis an antler has to stay, at a height and an azimuth. */
export function hairEnvelope(builder: MeshBuilder, head: BodySegment): (t: number, theta: number) => number {
  const table = new Float64Array(ROWS * BINS)
  aroundHead(builder, head, (t, theta, r) => {
    const row = floor((t - LOW) / ROW)
    if (row < 0 || row >= ROWS) return
    const cell = row * BINS + binOf(theta)
    table[cell] = max(table[cell], r)
  })
  const rowOf = (t: number) => clamp(floor((t - LOW) / ROW), 0, ROWS - 1)
  return (t, theta) => {
    let reach = head.skinR(min(t, 1), theta)
    for (let row = rowOf(t - 0.04); row <= rowOf(t + 0.04); row++) {
      for (const a of [theta - BESIDE, theta, theta + BESIDE])
        reach = max(reach, table[row * BINS + binOf(a)])
    }
    return reach
  }
}

// ---------------------------------------------------------------------------------------------- antlers

type Dir = readonly [up: number, out: number, back: number]
type Step = readonly [direction: Dir, length: number]

/** Steps from the root, each turned by the side's own lean. */
const BEAMS: Record<'moignon' | 'dague' | 'fourche' | 'cerf', Step[]> = {
  moignon: [
    [[1, 0.5, 0.1], 0.025],
    [[1, 0.4, 0.2], 0.02],
  ],
  dague: [
    [[1, 0.45, 0.1], 0.04],
    [[1, 0.35, 0.25], 0.045],
    [[1, 0.2, 0.3], 0.03],
  ],
  fourche: [
    [[1, 0.55, 0.05], 0.045],
    [[1, 0.45, 0.25], 0.05],
    [[0.9, 0.3, 0.45], 0.04],
  ],
  cerf: [
    [[1, 0.6, 0.05], 0.045],
    [[1, 0.5, 0.25], 0.05],
    [[0.85, 0.3, 0.5], 0.05],
    [[0.6, 0.1, 0.65], 0.04],
  ],
}
const STUMP_RADII = [0.009, 0.008, 0.0072]
const SPIKE_RADII = [0.008, 0.0068, 0.0045, 0.0012]
const BEAM_RADII = [0.0095, 0.0082, 0.0066, 0.0048, 0.0016]
const BEAM_TIP = 0.0014
const TINE_LENGTHS = [0.06, 0.055, 0.048, 0.04, 0.034]
const TINE_TIP = 0.0011
/** Kept between an antler and the hair. */
const GAP = 0.004

/** Nobody grows antlers through a hat. */
export function buildAntlers(builder: MeshBuilder, context: BuildContext, params: Antlers): void {
  const { antlers, antlerSize, antlerBroken, antlerSide } = params
  if (antlers === 'aucun' || context.spec.outfit.hat.type !== 'none') return
  const { head } = context.parts
  const cell = context.atlas.regions.maskHorn
  const envelope = hairEnvelope(builder, head)
  const up = head.axis
  const front = head.dir(0)
  const thickness = 1.25 * (0.85 + 0.15 * antlerSize)

  for (const s of [-1, 1] as const) {
    const { len, spread, back, th, tines, brow } = antlerSide[s < 0 ? 0 : 1]
    const unit = 1.35 * antlerSize * (head.len / 0.24) * len
    const side = head.dir((s * PI) / 2)
    const along = (p: Vector3, a: number, b: number, c: number) =>
      p.addScaledVector(up, a).addScaledVector(side, b).addScaledVector(front, c)
    /** Out of hair and mask, all but the root. */
    const clear = (points: Vector3[], radii: number[]) => {
      for (let i = 1; i < points.length; i++) {
        const { t, th: azimuth, r } = head.project(points[i])
        const reach = envelope(t, azimuth) + radii[i] + GAP
        if (r < reach) points[i].addScaledVector(head.dir(azimuth), reach - r)
      }
    }

    let kind: keyof typeof BEAMS
    if (antlers === 'casse') kind = s === antlerBroken ? 'cerf' : 'moignon'
    else if (antlers === 'asym') kind = s < 0 ? 'cerf' : 'fourche'
    else kind = antlers

    const azimuth = s * th
    const points = [head.center(0.86).addScaledVector(head.dir(azimuth), envelope(0.86, azimuth) - GAP)]
    // A stump is too short to lean back.
    const lean = kind === 'moignon' ? 0 : back
    for (const [[a, b, c], length] of BEAMS[kind]) {
      const way = along(new Vector3(), a, b + spread, -(c + lean)).normalize()
      points.push(points[points.length - 1].clone().addScaledVector(way, length * unit))
    }

    if (kind === 'moignon' || kind === 'dague') {
      const radii = (kind === 'dague' ? SPIKE_RADII : STUMP_RADII).map(r => r * thickness)
      clear(points, radii)
      buildTube(builder, points, radii, 5, cell, kind === 'dague' ? 'tip' : 'blunt')
      continue
    }
    const radii = points.map((_, i) => (i === points.length - 1 ? BEAM_TIP : BEAM_RADII[i] * thickness))
    clear(points, radii)
    buildTube(builder, points, radii, 5, cell, 'tip')

    const browTine = brow && kind === 'cerf'
    const count = kind === 'cerf' ? tines : 1
    for (let i = 0; i < count; i++) {
      const low = browTine && i === 0
      const n = min(points.length - 2, i + (browTine ? 0 : 1))
      const start = low ? points[0].clone().lerp(points[1], 0.6) : points[n].clone()
      const r = low ? 0.7 * radii[0] : 0.75 * radii[n]
      const length = unit * (low ? 0.045 : TINE_LENGTHS[i])
      const way = low ? along(new Vector3(), 0.35, 0.15, 1) : along(new Vector3(), 1, 0.12 + 0.08 * i, 0.55)
      way.normalize()
      const middle = start
        .clone()
        .addScaledVector(way, 0.55 * length)
        .addScaledVector(up, 0.1 * length)
      const tine = [start, middle, start.clone().addScaledVector(way, length)]
      const tineRadii = [r, 0.6 * r, TINE_TIP]
      clear(tine, tineRadii)
      buildTube(builder, tine, tineRadii, 4, cell, 'tip')
    }
  }
}

/** A tube along a line of points, ending in a point or sawn off. */
export function buildTube(
  builder: MeshBuilder,
  points: Vector3[],
  radii: number[],
  sides: number,
  cell: Rect,
  end: 'tip' | 'blunt',
): void {
  const last = points.length - 1
  const tangents = points.map((_, i) =>
    new Vector3().subVectors(points[min(last, i + 1)], points[max(0, i - 1)]).normalize(),
  )
  const emit = (p: Vector3, normal: Vector3, uv: Uv) => builder.vertex(p, normal, uv, ON_HEAD)
  const reference = abs(tangents[0].y) > 0.9 ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0)
  const rings = points.slice(0, end === 'tip' ? last : undefined).map((point, a) => {
    const tangent = tangents[a]
    // Carried from ring to ring, so that the tube doesn't twist.
    reference.addScaledVector(tangent, -reference.dot(tangent)).normalize()
    const across = new Vector3().crossVectors(tangent, reference)
    const directions = Array.from({ length: sides + 1 }, (_, j) => {
      const angle = (TAU * (j % sides)) / sides
      return new Vector3().addScaledVector(reference, cos(angle)).addScaledVector(across, sin(angle))
    })
    const positions = directions.map(d => point.clone().addScaledVector(d, radii[a]))
    const first = builder.count
    for (const [j, d] of directions.entries()) {
      emit(positions[j], d, rectPoint(cell, j / sides, a / last))
    }
    return { first, directions, positions }
  })
  for (let a = 1; a < rings.length; a++) {
    const { first: low, directions } = rings[a - 1]
    const high = rings[a].first
    for (let j = 0; j < sides; j++) {
      const outward = directions[j].clone().add(directions[j + 1])
      builder.quad(low + j, low + j + 1, high + j + 1, high + j, outward)
    }
  }

  const { first, directions, positions } = rings[rings.length - 1]
  const tangent = tangents[last]
  if (end === 'tip') {
    for (let j = 0; j < sides; j++) {
      const apex = emit(points[last], tangent, rectPoint(cell, (j + 0.5) / sides, 1))
      const outward = directions[j]
        .clone()
        .add(directions[j + 1])
        .addScaledVector(tangent, 0.5)
      builder.tri(first + j, first + j + 1, apex, outward)
    }
    return
  }
  const centre = emit(points[last], tangent, rectPoint(cell, 0.5, 0.9))
  const edge = rectPoint(cell, 0.5, 0.85)
  const rim = positions.slice(0, sides).map(p => emit(p, tangent, edge))
  for (let j = 0; j < sides; j++) builder.tri(rim[j], rim[(j + 1) % sides], centre, tangent)
}
