// Where torso and pelvis meet: the pelvis is drawn to the torso's outline, and neither it nor the thighs may
// stand out behind the back by more than buttocks do.
import { Vector3 } from 'three'
import { lerp, smoothstep as S } from '../../shared/maths'
import { BONE_INDEX } from '../rig'
import type { BodySegment, SkinWeights, WaistFit } from '../types'

const { abs, atan2, cos, hypot, max, min, sin } = Math

/** Metres by which cloth and skin may differ before one sees it. */
const SLACK = 0.004
/** Metres over its joint between which the waist bends: in a first half under the trunk's hem, and above it. */
const BEND = { hips: [-0.1, -0.045], spine: [0.03, 0.12] } as const

/**
 * Whatever lies round the waist goes with both bones, by its height alone: skin, hem and tails stay together when
 * the back bends. Where torso and pelvis overlap they share evenly, so each still belongs most to its own bone,
 * which comes first.
 */
export function trunkWeights(own: 'hips' | 'spine', waist: number, y: number): SkinWeights {
  const spine = 0.5 * S(...BEND.hips, y - waist) + 0.5 * S(...BEND.spine, y - waist)
  const share = max(0.5, own === 'spine' ? spine : 1 - spine)
  if (share === 1) return [[BONE_INDEX[own], 1]]
  return [
    [BONE_INDEX[own], share],
    [BONE_INDEX[own === 'spine' ? 'hips' : 'spine'], 1 - share],
  ]
}

export function waistFit(pelvis: BodySegment, torso: BodySegment): WaistFit {
  const { f, o, axis, len } = pelvis
  const W = pelvis.axisPoint(0)
  const edge = torso
    .meshPositions!.filter(p => torso.project(p).t <= 0.15)
    .map(p => {
      const r = p.clone().sub(W)
      return [r.dot(f), r.dot(o), r.dot(axis)]
    })
  const hull = convexHull2D(edge)
  const backMost = min(...hull.map(p => p[0]))
  const frontMost = max(...hull.map(p => p[0]))

  const buttocks = 0.055 + 0.02 * (pelvis.sex ?? 0)
  const backLimit = (drop: number) => backMost - (SLACK + buttocks * S(0.04, 0.14, drop))
  const fade = (depth: number) => 1 - S(0.85 * len, 0.85 * len + 0.05, depth)
  const roomy = (depth: number) => S(0.02, 0.1, depth)

  const r = new Vector3()
  const back = (p: Vector3, allowance: number) => {
    r.subVectors(p, W)
    const share = fade(r.dot(axis))
    const short = backLimit(W.y - p.y) + allowance - r.dot(f)
    if (share > 0 && short > 0) p.addScaledVector(f, short * share)
  }

  const fit = (p: Vector3, t: number, theta: number) => {
    r.subVectors(p, W)
    const depth = r.dot(axis)
    const front = r.dot(f)
    const upper = 1 - S(0.45, 0.6, t)
    back(p, 0)
    // The belly doesn't hang out in front of the chest's edge.
    if (front > frontMost + SLACK) p.addScaledVector(f, (frontMost + SLACK - front) * upper)

    r.subVectors(p, W)
    const forward = r.dot(f)
    const outward = r.dot(o)
    const phi = atan2(outward, forward)
    const behind = cos(phi) < 0
    const distance = hypot(forward, outward)
    const outline = castHull(hull, phi)
    const fill =
      S(-0.3, 0.2, -cos(theta) + 0.5 * abs(sin(theta))) * (1 - S(0.1, 0.35, t)) * S(-0.01, 0.01, depth)
    const side = sin(phi) ** 2
    const allowance =
      side * 0.06 * roomy(depth) +
      (1 - side) * (behind ? buttocks * S(0.04, 0.14, W.y - p.y) : 0.02 * roomy(depth))
    const limit = outline.r + SLACK + allowance
    let change = 0
    if (fill > 0 && distance < outline.r) {
      change = ((outline.r - distance) / max(distance, 1e-4)) * fill
    } else if (distance > limit) {
      change = ((limit - distance) / distance) * (behind ? fade(depth) : upper)
    }
    p.addScaledVector(f, forward * change).addScaledVector(o, outward * change)

    // The top is tucked up into the torso, at the back most of all. Its very rim is in front too: the two parts lean
    // apart, and a belly would part them.
    const tuck = t < -0.1 ? 1 : t < 0.1 ? S(0.3, -0.2, cos(phi)) : 0
    if (tuck === 0) return
    r.subVectors(p, W)
    const low = r.dot(axis) - (outline.depth - 0.012)
    if (low > 0) p.addScaledVector(axis, -low * tuck)
    const [a, b] = [r.dot(f), r.dot(o)]
    const wide = hypot(a, b)
    const widest = 0.96 * outline.r
    if (wide > widest) {
      const inward = ((widest - wide) / wide) * tuck
      p.addScaledVector(f, a * inward).addScaledVector(o, b * inward)
    }
  }
  return { fit, back }
}

/** Where a ray from the middle leaves the hull, and the third coordinate there. */
export function castHull(hull: number[][], phi: number): { r: number; depth: number } {
  const [dx, dy] = [cos(phi), sin(phi)]
  const out = { r: 0, depth: 0 }
  hull.forEach((a, i) => {
    const b = hull[(i + 1) % hull.length]
    const [ex, ey] = [b[0] - a[0], b[1] - a[1]]
    const det = dx * ey - dy * ex
    if (abs(det) < 1e-12) return
    const r = (a[0] * ey - a[1] * ex) / det
    const along = (a[0] * dy - a[1] * dx) / det
    if (along < -1e-6 || along > 1 + 1e-6 || r <= out.r) return
    out.r = r
    out.depth = lerp(a[2], b[2], along)
  })
  return out
}

/** The hull of the first two coordinates, counter-clockwise; further ones come along. */
export function convexHull2D(points: number[][]): number[][] {
  const sorted = [...points].sort((a, b) => a[0] - b[0] || a[1] - b[1])
  if (sorted.length < 3) return sorted
  const chain = (from: number[][]) => {
    const kept: number[][] = []
    for (const p of from) {
      while (kept.length >= 2 && turn(kept[kept.length - 2], kept[kept.length - 1], p) <= 0) kept.pop()
      kept.push(p)
    }
    return kept.slice(0, -1)
  }
  return [...chain(sorted), ...chain(sorted.reverse())]
}

function turn(a: number[], b: number[], c: number[]): number {
  return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])
}
