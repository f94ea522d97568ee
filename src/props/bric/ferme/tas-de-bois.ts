// Firewood: corded under a lean-to, or piled on the ground. Each log rests on those under it.

import type { Group } from 'three'
import { TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import {
  around,
  bricParts,
  type Circle,
  type Collector,
  finishBricModel,
  jitter,
  BRIC_MATERIALS as M,
  nestCircle,
  ON_GROUND,
  placeMatrix,
  QUARTER,
  SIDES,
  subAssembly,
  times,
} from '../kit'
import { buildChoppingBlock, laySplitLog } from './billot'

/** The room between the lean-to's posts, and the top of its base board. */
const CORD = { half: 1.353, top: 1.5, base: 0.06 }
/** Logs are packed this much thinner than they are drawn, so that they press into each other. */
const SQUEEZE = 0.96

export function buildWoodPile(variant: number): Group {
  return [cordedWood, loosePile, buildChoppingBlock][variant](bricParts(3300 + variant))
}

/** Pass after pass from left to right, each log dropped until it touches. */
export function packCord(R: Generator): Circle[] {
  const logs: Circle[] = []
  for (let pass = 0; pass < 12; pass++) {
    const before = logs.length
    for (let left = -CORD.half; ; ) {
      const r = (0.068 + 0.037 * R()) * SQUEEZE
      const x = left + r
      if (x + r > CORD.half) break
      const rests = logs
        .filter(log => Math.abs(x - log[0]) < log[2] + r)
        .map(([lx, ly, lr]) => ly + Math.sqrt((lr + r) ** 2 - (x - lx) ** 2))
      const y = Math.max(CORD.base + r, ...rests)
      if (y + r <= CORD.top) logs.push([x, y, r])
      left = x + r + 0.001
    }
    if (logs.length === before) break
  }
  return logs
}

function cordedWood(parts: Collector): Group {
  const { R } = parts
  for (const [x, y, r] of packCord(R)) {
    subAssembly(parts)
      .log(0.47 + 0.08 * R(), r / SQUEEZE, { n: 8, jit: 0.03, slant: 0.08 })
      .put(placeMatrix(TAU * R(), QUARTER + jitter(R, 0.03), 0, x, y, 0.05 + jitter(R, 0.05)))
  }
  for (const side of SIDES) {
    parts.box(0.09, 1.75, 0.09, 1.4 * side, 0.875, -0.3, M.plank())
    parts.box(0.09, 1.95, 0.09, 1.4 * side, 0.975, 0.45, M.plank())
  }
  parts.box(3, 0.03, 1.1, 0, 1.88, 0.08, M.rust(), { rx: -0.18, uv: [3, 1] })
  parts.box(2.9, CORD.base, 0.6, 0, CORD.base / 2, 0.05, M.plank())
  return finishBricModel(parts, 'bois cordé', { box: [3, 0.9] })
}

function loosePile(parts: Collector): Group {
  const { R } = parts
  const rows = [bottomRow(R)]
  for (let k = 1; k < 4; k++) rows.push(nestedRow(rows[k - 1], k === 3, R))
  const log = subAssembly(parts)
  for (const [x, y, r] of rows.flat())
    log
      .log(1 + 0.5 * R(), r, { jit: 0.05 })
      .put(placeMatrix(0, QUARTER + jitter(R, 0.05), 0, x, y, jitter(R, 0.3)))
  log.log(1.1, 0.1).put(placeMatrix(0, 0.55, 0, 0.75, 0, -0.55), ON_GROUND)
  laySplitLog(parts, 0.45, 0.13, -0.75, -0.6, 3 * R())
  laySplitLog(parts, 0.45, 0.13, -0.35, -0.72, 3 * R())
  for (let k = 0; k < 18; k++) {
    const at = around(TAU * R(), 0.55 + 0.45 * R(), 0.003)
    parts.box(0.04 + 0.05 * R(), 0.006, 0.02 + 0.03 * R(), ...at, k % 3 ? M.cut() : M.bark(), { ry: 3 * R() })
  }
  return finishBricModel(parts, 'tas de rondins', { r: 0.9 })
}

function bottomRow(R: Generator): Circle[] {
  let run = 0
  const row = times(6, () => {
    const r = 0.085 + 0.05 * R()
    const x = run + r
    run = x + r + 0.008 + 0.025 * R()
    return [x, r]
  })
  return row.map(([x, r]) => [x - run / 2, r, r])
}

/** A log in each hollow of the row below, thinner where its neighbour is in the way. */
function nestedRow(below: Circle[], middleOnly: boolean, R: Generator): Circle[] {
  const row: Circle[] = []
  const overlaps = ([x, y, r]: Circle) =>
    row.slice(-1).some(([lx, ly, lr]) => Math.hypot(x - lx, y - ly) < r + lr)
  for (let k = 0; k + 1 < below.length; k++) {
    if (middleOnly && k !== Math.floor((below.length - 1) / 2)) continue
    let log = nestCircle(below[k], below[k + 1], 0.08 + 0.05 * R())
    while (overlaps(log) && log[2] > 0.05) log = nestCircle(below[k], below[k + 1], 0.92 * log[2])
    if (!overlaps(log)) row.push(log)
  }
  return row
}
