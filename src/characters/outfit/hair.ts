// Hair: a shell that is thick on the crown and thin at the hairline, from which long styles fall over neck,
// shoulders and back. What stands out of it (locks, tails, tufts) is in `hair-parts.ts`.
import { Vector3 } from 'three'
import { angleDelta, smoothstep, TAU } from '../../shared/maths'
import { PART_COLORS } from '../atlas'
import { emitGrid } from '../body/mesh-builder'
import { BONE_INDEX } from '../rig'
import type { BodySegment, BuildStep, MeshBuilder, SkinWeights } from '../types'
import { FALL, hangStrands, type Strand } from './hair-falls'
import { buildBun, buildCrest, buildLocks, buildPonytail, buildTufts } from './hair-parts'
import { easedLookup, HAIR_STYLES, hairThickness } from './hair-styles'
import { backness, flattenUnderHat, headColumn } from './hat-line'

const { abs, cos, floor, max, PI, sin } = Math

/** The last row on the scalp: the hairline. */
const HAIRLINE = 7
/** Radians by which a lock's side is turned from its neighbour's, at the tips. */
const LOCK_TURN = 0.7

const HEAD = BONE_INDEX.head
const HAIR_1 = BONE_INDEX['hair.1']
const HAIR_2 = BONE_INDEX['hair.2']
const ON_HEAD: SkinWeights = [[HEAD, 1]]

export const buildHair: BuildStep = (builder, context, extras) => {
  const { spec, detail, atlas, parts } = context
  const { head } = parts
  const { hair, hairTail } = atlas.regions
  const style = HAIR_STYLES.get(spec.hair.style)
  if (!style) return
  if (style.crest || !style.edge) {
    buildCrest(builder, context, head, hair, () => ON_HEAD, extras)
    return
  }

  const { edge, fall, jag, bumpy, curls, bangs } = style
  const d = max(12, detail.hair + 4)
  const c = head.center(0.6)
  const rows = HAIRLINE + 1 + (fall ? FALL : 0)
  const outer: Vector3[][] = Array.from({ length: rows }, () => [])
  const inner: Vector3[][] = Array.from({ length: rows }, () => [])
  const strands: Strand[] = []
  const falling: boolean[] = []
  const overEars = earCover(head)

  for (let j = 0; j < d; j++) {
    const theta = PI + (TAU * j) / d
    const a = backness(theta)
    const column = headColumn(head, c, theta)
    const zig = j % 2 ? 1 : -0.7
    const hangs = fall ? easedLookup(fall, a) : 0
    falling[j] = hangs > 0.02
    const hairline = easedLookup(edge, a) - (falling[j] ? 0 : (bangs ? 0.03 : jag) * zig)
    const end = column.phiOfT(hairline)
    for (let r = 0; r <= HAIRLINE; r++) {
      const down = r / HAIRLINE
      const phi = end * down
      let thickness = hairThickness(style, a, hairline + (1 - down) * (1 - hairline))
      if (bumpy) {
        const ringlet = curls ? ((j + r) % 2 ? 0.6 : -0.6) : 0
        thickness += bumpy * (sin(2.3 * j + 1.7 * r) * cos(0.7 * j + 2.9 * r) + ringlet)
      }
      if (!falling[j]) thickness *= 0.1 + 0.9 * (1 - smoothstep(0.55, 1, down))
      const direction = column.dir(phi)
      const scalp = column.distAt(phi)
      const on = (distance: number) => c.clone().addScaledVector(direction, distance)
      const { t } = head.project(on(scalp))
      thickness = flattenUnderHat(spec, thickness, t, theta)
      if (falling[j]) thickness = max(thickness, overEars(t, theta, TAU / d))
      outer[r].push(on(scalp + thickness))
      inner[r].push(on(scalp + max(0.0015, thickness - 0.006)))
    }
    const start = outer[HAIRLINE][j]
    for (let r = HAIRLINE + 1; r < rows; r++) {
      outer[r].push(start.clone())
      inner[r].push(inner[HAIRLINE][j].clone())
    }
    if (falling[j] || !fall) {
      strands.push({ j, theta, a, start, length: hangs * head.len * (1 + jag * zig), column })
    }
  }

  // Columns differ in thickness, but there is only one crown.
  for (const [crown, ...rest] of [outer[0], inner[0]]) {
    for (const p of rest) crown.add(p)
    crown.divideScalar(d)
    for (const p of rest) p.copy(crown)
  }

  if (fall) {
    const below = HAIRLINE + 1
    const curlsIn = spec.hair.style === 'bob'
    hangStrands(strands, context.clearance, head, curlsIn, outer.slice(below), inner.slice(below))
  }
  if (strands.length > 0) {
    const length = strands.reduce((sum, s) => sum + s.length, 0) / strands.length
    const hair_1 = new Vector3()
    for (const { start } of strands) hair_1.addScaledVector(start, 1 / strands.length)
    const hair_2 = hair_1.clone().addScaledVector(head.axis, -0.5 * length)
    context.hairJoints = { ...context.hairJoints, hair_1, hair_2 }
    context.hairLength = length
  }

  // Once around: the last column is the first again.
  for (const row of [...outer, ...inner]) row.push(row[0])
  const weights = (row: number, column: number): SkinWeights =>
    row > HAIRLINE && falling[column % d] ? hangingWeights((row - HAIRLINE) / FALL) : ON_HEAD
  // Where a short strand meets a long one the sheet is twisted.
  const sheet = { closed: true, folds: true, rect: hair, weights, color: PART_COLORS.hair }
  const outward = (row: number, column: number) => (row === 0 ? head.axis : outer[row][column].clone().sub(c))
  const first = builder.count
  emitGrid(builder, { ...sheet, rows: outer, outward })
  if (!bumpy) shadeLocks(builder, first, d, head.axis)
  emitGrid(builder, { ...sheet, rows: inner, outward, flip: true })
  const last = rows - 1
  const down = head.axis.clone().negate()
  emitGrid(builder, {
    ...sheet,
    rows: [outer[last], inner[last]],
    rect: { ...hair, y: hair.y + hair.h - 1, h: 1 },
    weights: (_, column) => weights(last, column),
    outward: () => down,
  })
  extras.push({ kind: 'hair', rect: hair, color: spec.hair.color, curls: curls ?? false })

  buildTufts(builder, context, head, c, style, hairTail, () => ON_HEAD, extras)
  if (style.tail === 'ponytail') buildPonytail(builder, context, head, c, hairTail)
  if (style.tail === 'bun') buildBun(builder, context, head, c, hairTail, () => ON_HEAD)
  if (buildLocks(builder, context, head, c, style, hairTail) || style.tail) {
    extras.push({ kind: 'hair', rect: hairTail, color: spec.hair.color })
  }
}

/** Turns the normals of a shell's `d` columns aside, each its own way: light falls on locks, not on a helmet. */
function shadeLocks(builder: MeshBuilder, first: number, d: number, up: Vector3): void {
  const normal = new Vector3()
  for (let v = first; v < builder.count; v++) {
    const row = floor((v - first) / (d + 1))
    const j = ((v - first) % (d + 1)) % d
    const turn =
      LOCK_TURN * (j % 2 ? 1 : -1) * (0.75 + 0.25 * sin(2.4 * j + 0.9 * row)) * smoothstep(1, 8, row)
    normal
      .fromArray(builder.nor, 3 * v)
      .applyAxisAngle(up, turn)
      .toArray(builder.nor, 3 * v)
  }
}

/** From the head at the hairline over the first hair bone to the second at the tips. */
function hangingWeights(s: number): SkinWeights {
  return s <= 0.5
    ? [
        [HEAD, 1 - 2 * s],
        [HAIR_1, 2 * s],
      ]
    : [
        [HAIR_1, 2 - 2 * s],
        [HAIR_2, 2 * s - 1],
      ]
}

/** How far hair must stand off the skull to hide the ears, at a height and an azimuth; `step`: between columns. */
function earCover(head: BodySegment): (t: number, theta: number, step: number) => number {
  const ears = (head.meshPositions ?? [])
    .map(p => head.project(p))
    .map(({ t, th, r }) => ({ t, th, out: r - head.skinR(t, th) }))
    .filter(({ th, out }) => abs(sin(th)) > 0.7 && out > 0.004)
  return (t, theta, step) =>
    ears.reduce((cover, ear) => {
      if (abs(angleDelta(theta, ear.th)) >= step) return cover
      return max(cover, (ear.out + 0.004) * smoothstep(0.16, 0.06, abs(t - ear.t)))
    }, 0)
}
