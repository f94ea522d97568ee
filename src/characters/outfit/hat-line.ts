// Where a hat meets the head. Hair lies flat under that line, ponytails and masks make way for it.
import { Vector3 } from 'three'
import { angleDelta, lerp, smoothstep } from '../../shared/maths'
import type { BodySegment, CharacterSpec, HatType } from '../types'

/** Height on the head (0 neck joint, 1 crown) at the front, the sides and the back. */
const HAT_LINE = new Map<string, readonly [front: number, side: number, back: number]>([
  ['cap', [0.635, 0.56, 0.5]],
  ['tuque', [0.595, 0.47, 0.38]],
  ['beret', [0.7, 0.6, 0.55]],
  ['fedora', [0.64, 0.6, 0.575]],
])

/** Height on the head where tied hair comes out under a hat; `capBack` has its visor behind. */
const TAIL_UNDER_HAT = new Map<string, { ponytail: number; bun: number }>([
  ['cap', { ponytail: 0.6, bun: 0.6 }],
  ['capBack', { ponytail: 0.36, bun: 0.26 }],
  ['tuque', { ponytail: 0.28, bun: 0.24 }],
  ['beret', { ponytail: 0.5, bun: 0.45 }],
  ['fedora', { ponytail: 0.44, bun: 0.3 }],
])

/** 0 at the face, 1 at the back of the head. */
export function backness(azimuth: number): number {
  return Math.abs(angleDelta(0, azimuth)) / Math.PI
}

/** Null without a hat, and under a helmet, which covers the whole head. */
export function hatLine(type: HatType, azimuth: number): number | null {
  const line = HAT_LINE.get(type)
  if (!line) return null
  const [front, side, back] = line
  const b = backness(azimuth)
  return b <= 0.5 ? lerp(front, side, smoothstep(0.05, 0.5, b)) : lerp(side, back, smoothstep(0.5, 1, b))
}

/** How thick hair may be at a point of the head: 12 mm under a hat, as thick as it likes well below. */
export function flattenUnderHat(spec: CharacterSpec, thickness: number, t: number, azimuth: number): number {
  const line = hatLine(spec.outfit.hat.type, azimuth)
  if (line === null) return thickness
  return Math.min(thickness, 0.012 + 0.3 * (1 - smoothstep(line - 0.12, line - 0.03, t)))
}

/** Height on the head where a ponytail or a bun sits under the hat; null when nothing moves it. */
export function tailAnchor({ outfit: { hat } }: CharacterSpec, tail: 'ponytail' | 'bun'): number | null {
  const key = hat.type === 'cap' && hat.visor === 'back' ? 'capBack' : hat.type
  return TAIL_UNDER_HAT.get(key)?.[tail] ?? null
}

/**
 * The bare head along one azimuth, seen from a point inside: hair and hats are laid out by the angle φ from
 * the head's axis.
 */
export interface HeadColumn {
  axis: Vector3
  /** Outward at the azimuth. */
  radial: Vector3
  dir(phi: number): Vector3
  /** From the centre to the surface. */
  distAt(phi: number): number
  /** Where the surface reaches a height on the head. */
  phiOfT(t: number): number
}

export function headColumn(head: BodySegment, centre: Vector3, azimuth: number): HeadColumn {
  const { axis } = head
  const radial = head.dir(azimuth)
  const top = head.profile.t1
  const phis = [0]
  const distances = [head.axisPoint(top).sub(centre).dot(axis)]
  const heights = [top]
  for (let i = 0; ; i++) {
    const t = top - 0.03 - 0.02 * i
    if (t < -0.15) break
    const p = head.point(t, azimuth, { clothed: false }).sub(centre)
    const up = p.dot(axis)
    const out = p.dot(radial)
    phis.push(Math.max(phis[i] + 0.0001, Math.atan2(Math.max(0, out), up)))
    distances.push(Math.hypot(up, out))
    heights.push(t)
  }
  return {
    axis,
    radial,
    dir: phi => new Vector3().addScaledVector(axis, Math.cos(phi)).addScaledVector(radial, Math.sin(phi)),
    distAt: phi => lookup(phis, distances, phi),
    phiOfT: t => lookup(heights, phis, t),
  }
}

/** Linear between samples whose keys run either way; beyond an end, the value there. */
function lookup(keys: number[], values: number[], key: number): number {
  const last = keys.length - 1
  const way = keys[last] >= keys[0] ? 1 : -1
  if ((key - keys[0]) * way <= 0) return values[0]
  if ((key - keys[last]) * way >= 0) return values[last]
  let i = 1
  while ((keys[i] - key) * way < 0) i++
  const span = keys[i] - keys[i - 1]
  if (Math.abs(span) < 1e-9) return values[i - 1]
  return lerp(values[i - 1], values[i], (key - keys[i - 1]) / span)
}
