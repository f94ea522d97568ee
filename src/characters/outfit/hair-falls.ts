// Hair that hangs: strands that fall from the hairline, clear of neck, shoulders and collar.
import { Vector3 } from 'three'
import { angleDelta, lerp, mod, smoothstep } from '../../shared/maths'
import type { BodySegment, Clearance } from '../types'
import type { HeadColumn } from './hat-line'

const { atan2, ceil, max, PI } = Math

/** Rows that hang below the hairline. */
export const FALL = 5
/** The backness from which hair hangs flat over the back: behind the ears, or it would be swept off them. */
const CURTAIN = 0.55
/** How far a strand's tip can be pushed aside, for each metre of its length past the stiff ones at its root. */
const SWEEP = 0.65
const STIFF = 0.045
/** How far a collar may reach through the hair beside a strand; a shoulder reaches farther, and hair ends on it. */
const COLLAR = 0.03
/** From one strand to the next, and down from one row to the next. */
const ACROSS = [0.25, 0.5, 0.75]
const DOWN = [0.25, 0.5, 0.75, 1]

/** A column of hair, from where it leaves the head. */
export interface Strand {
  j: number
  theta: number
  a: number
  start: Vector3
  length: number
  column: HeadColumn
}

/** A point of a hanging strand: at the back on a curtain that lies flat, elsewhere round the neck. */
type Sample = { y: number; rad: number } & (
  | { planar: true; x: number; dx: number }
  | { planar: false; direction: Vector3; theta: number }
)

/**
 * Lets the strands fall, and moves the points of the rows below the hairline to where they come to lie: both
 * sheets of hair, one list of columns a row.
 */
export function hangStrands(
  strands: Strand[],
  clearance: Clearance | undefined,
  head: BodySegment,
  curlsIn: boolean,
  outer: Vector3[][],
  inner: Vector3[][],
): void {
  const d = outer[0].length
  const back = head.dir(PI)
  const side = head.dir(PI / 2)
  const front = head.dir(0)
  const n = head.axisPoint(0)
  const half = PI / d

  const reach = (s: Sample, y: number, dy: number) => {
    if (!clearance) return -1
    return s.planar
      ? clearance.backDepth(y, s.x, { dy, dx: s.dx, margin: 0.01 })
      : clearance(y, s.theta, { dy, da: half, margin: 0.01 })
  }

  const columns: (Sample[] | undefined)[] = Array.from({ length: d })
  for (const { j, a, start, length: cut, column } of strands) {
    const l = start.clone().sub(n).setY(0)
    const planar = a >= CURTAIN && clearance !== undefined
    const sample = (k: number, length: number): Sample => {
      const o = k / FALL
      const y = start.y - length * o * head.axis.y
      if (planar) {
        return { y, planar, x: l.dot(side) * (1 - 0.12 * o), dx: l.length() * half, rad: l.dot(back) }
      }
      const g = smoothstep(0.05, 0.5, (n.y - y) / head.len)
      const direction = column.radial
        .clone()
        .lerp(back, g * smoothstep(0.3, 0.6, a) * 0.95)
        .normalize()
      const rad = l.dot(column.radial) - (curlsIn ? 0.012 * smoothstep(0.6, 1, o) : 0)
      return { y, planar, direction, theta: atan2(direction.dot(side), direction.dot(front)), rad }
    }
    // Too short to get round a hood or a shoulder, a strand ends on it: else it would stand out like a spike.
    const blocked = (length: number) => {
      const tip = sample(FALL, length)
      return reach(tip, tip.y, length / 10) - tip.rad > SWEEP * max(0, length - STIFF)
    }
    let length = cut
    while (length > 0.25 * cut && blocked(length)) length -= 0.05 * cut
    const samples = Array.from({ length: FALL + 1 }, (_, k) => sample(k, length))
    for (const s of samples.slice(1)) s.rad = max(s.rad, reach(s, s.y, length / 10))
    for (let k = 1; k <= FALL; k++) {
      const [upper, lower] = [samples[k - 1], samples[k]]
      keepBetween(upper, lower, k === 1, (i, y) => reach(between(upper, lower, i), y, 0))
    }
    columns[j] = samples
  }

  for (let k = 1; k <= FALL; k++) {
    const row = columns.map(samples => samples?.[k])
    for (let pass = 0; pass < 2; pass++) {
      const rads = row.map(s => s?.rad ?? 0)
      row.forEach((s, j) => {
        if (!s) return
        const neighbour = (i: number) => (row[mod(i, d)]?.planar === s.planar ? rads[mod(i, d)] : rads[j])
        s.rad = max(s.rad, (neighbour(j - 1) + neighbour(j + 1)) / 2 - 0.004)
      })
    }
    row.forEach((s, j) => {
      if (!s) return
      const out = s.planar ? back : s.direction
      const at = (rad: number) => {
        const p = new Vector3(n.x, s.y, n.z).addScaledVector(out, rad)
        return s.planar ? p.addScaledVector(side, s.x) : p
      }
      outer[k - 1][j] = at(s.rad)
      inner[k - 1][j] = at(s.rad - 0.007)
    })
  }
  if (clearance) coverCollar(strands, clearance, n, outer, inner)
}

/** Strands are clear of the collar, but the hair between two of them is flat: where it cuts through, both give way. */
function coverCollar(
  strands: Strand[],
  clearance: Clearance,
  n: Vector3,
  outer: Vector3[][],
  inner: Vector3[][],
): void {
  const starts = new Map(strands.map(({ j, start }) => [j, start]))
  const p = new Vector3()
  for (const { j } of strands) {
    const next = (j + 1) % outer[0].length
    if (!starts.has(next)) continue
    for (let row = 0; row < FALL; row++) {
      const upper = row > 0 ? [outer[row - 1][j], outer[row - 1][next]] : [starts.get(j)!, starts.get(next)!]
      const lower = [outer[row][j], outer[row][next]]
      for (const v of DOWN) {
        for (const u of ACROSS) {
          const shares = [(1 - u) * (1 - v), u * (1 - v), (1 - u) * v, u * v]
          p.set(0, 0, 0)
          for (const [i, corner] of [...upper, ...lower].entries()) p.addScaledVector(corner, shares[i])
          const y = p.y
          if (y < n.y) continue
          p.sub(n).setY(0)
          const overlap = clearance(y, atan2(p.x, p.z), { margin: 0.006 }) - p.length()
          if (overlap <= 0 || overlap > COLLAR) continue
          const give = overlap / max(0.2, shares[2] ** 2 + shares[3] ** 2)
          p.normalize()
          for (const [i, column] of [j, next].entries()) {
            for (const sheet of [outer, inner]) sheet[row][column].addScaledVector(p, give * shares[2 + i])
          }
        }
      }
    }
  }
}

function between(a: Sample, b: Sample, i: number): Sample {
  if (a.planar && b.planar) return { ...b, x: lerp(a.x, b.x, i) }
  if (a.planar || b.planar) return b
  return { ...b, theta: a.theta + i * angleDelta(a.theta, b.theta) }
}

/**
 * Walks down between two points of something that hangs, and moves its ends out where the body would show
 * through. `reach`: how far the body comes, at a share of the way down and a height.
 */
export function keepBetween(
  upper: { y: number; rad: number },
  lower: { y: number; rad: number },
  fixed: boolean,
  reach: (share: number, y: number) => number,
): void {
  const drop = upper.y - lower.y
  const steps = ceil(drop / 0.01)
  for (let s = 1; s < steps; s++) {
    const y = lower.y + 0.01 * s
    const i = (upper.y - y) / drop
    const overlap = reach(i, y) - lerp(upper.rad, lower.rad, i)
    if (overlap <= 0) continue
    if (fixed) {
      lower.rad += overlap / max(i, 0.25)
      continue
    }
    const w = (1 - i) ** 2 + i ** 2
    upper.rad += (overlap * (1 - i)) / w
    lower.rad += (overlap * i) / w
  }
}
