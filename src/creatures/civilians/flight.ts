// Which way a frightened human runs: sixteen headings, each scored by what lies along it.
import { Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import type { Backstop, CivilianRecord, KnownThreat } from '../types'
import type { Civilians } from './civilians'

const HEADINGS = 16
/** Metres ahead at which a monster spoils a heading. */
const AHEAD = 7
/** Metres ahead at which the range's edge and its wall are felt. */
const PROBE = { edge: 3, wall: 2.5 }

const _away = new Vector3()
const _dir = new Vector3()
const _end = new Vector3()
const _a = new Vector3()
const _b = new Vector3()

export function fleeDir(
  civ: Civilians,
  h: CivilianRecord,
  from: Vector3,
  threats: readonly KnownThreat[],
  best: { yaw: number; score: number },
): typeof best {
  awayFrom(from, threats, _away)
  best.score = -Infinity
  for (let i = 0; i < HEADINGS; i++) {
    const yaw = (i / HEADINGS) * TAU
    _dir.set(Math.sin(yaw), 0, Math.cos(yaw))
    let score = 2 * _dir.dot(_away) + 0.4 * Math.cos(yaw - h.c.root.rotation.y)
    for (const threat of threats) score -= danger(from, _dir, threat)
    score -= hindrance(civ, h, from, _dir)
    if (score <= best.score) continue
    best.yaw = yaw
    best.score = score
  }
  return best
}

/** Of length 1, or 0 between threats that balance; the near ones count most. */
export function awayFrom(from: Vector3, threats: readonly KnownThreat[], out: Vector3): Vector3 {
  out.set(0, 0, 0)
  for (const { at, w } of threats) {
    _a.subVectors(from, at).setY(0)
    const distance = Math.max(0.3, _a.length())
    out.addScaledVector(_a.normalize(), w / distance ** 2)
  }
  return out.normalize()
}

/** Of a monster in the lane, which widens with the distance. */
function danger(from: Vector3, dir: Vector3, { at, w }: KnownThreat): number {
  const along = _a.subVectors(at, from).dot(dir)
  const lateral = Math.abs(_a.x * dir.z - _a.z * dir.x)
  const lane = 1.2 + 0.25 * along
  if (along <= 0 || along > AHEAD || lateral >= lane) return 0
  return w * (0.5 + 3.5 * (1 - along / AHEAD) * (1 - lateral / lane))
}

/** Of the floor's edge, the wall, and other humans. */
function hindrance(civ: Civilians, h: CivilianRecord, from: Vector3, dir: Vector3): number {
  const wall = civ.wall()
  let cost = 0
  if (!civ.collide) {
    const out = _end.copy(from).addScaledVector(dir, PROBE.edge).length() - (civ.floorR - 1.5)
    cost += 1.5 * Math.max(0, out)
  }
  if (wall && segmentCrossesBox(wall, from, _end.copy(from).addScaledVector(dir, PROBE.wall))) cost += 3
  for (const other of civ.list) {
    if (other === h || !civ.alive(other)) continue
    const along = _a.subVectors(other.c.root.position, from).dot(dir)
    if (along > 0 && along < 1.5 && Math.abs(_a.x * dir.z - _a.z * dir.x) < 0.6) cost += 0.6
  }
  return cost
}

/** On the ground, with the footprint grown by `margin`. A segment of no length is a point. */
export function segmentCrossesBox(box: Backstop, a: Vector3, b: Vector3, margin = 0.4): boolean {
  const { width, depth } = box.geometry.parameters
  box.worldToLocal(_a.copy(a))
  box.worldToLocal(_b.copy(b))
  let enter = 0
  let leave = 1
  for (let axis = 0; axis <= 2; axis += 2) {
    const half = (axis === 0 ? width : depth) / 2 + margin
    const start = _a.getComponent(axis)
    const span = _b.getComponent(axis) - start
    if (Math.abs(span) < 1e-9) {
      if (Math.abs(start) > half) return false
      continue
    }
    enter = Math.max(enter, (-Math.sign(span) * half - start) / span)
    leave = Math.min(leave, (Math.sign(span) * half - start) / span)
  }
  return enter <= leave
}
