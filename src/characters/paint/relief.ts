// How light and dark lie on a body: looked up in the relief maps of the two reference figures, for the painters
// that shade skin and clothes on the atlas. A factor of 1 is level.
import { clamp, fract, smoothstep, TAU } from '../../shared/maths'
import { RELIEF_MAPS, type ReliefFigure, type ReliefMap } from '../data'
import type { PartKind } from '../types'

/** How strongly the painters apply the relief of the trunk and the face. */
export const RELIEF_GAINS = { head: 1.8, torso: 1.6, pelvis: 1.4 } as const

/** Bare legs borrow the arms' relief: from which map, and which stretch of it. */
export const SKIN_FROM_ARMS = {
  thigh: { map: 'upperarm:skin', from: 0.585, to: 1 },
  shin: { map: 'forearm:skin', from: 0.08, to: 0.68 },
} as const

export interface DecodedRelief {
  w: number
  h: number
  t0: number
  t1: number
  bytes: Uint8Array
  /** Mean of the bytes over 128, so that every map reads 1 on average. */
  norm: number
}

const decoded: Record<ReliefFigure, Map<string, DecodedRelief>> = { orlan: new Map(), maevy: new Map() }

export function decodeRelief(map: ReliefMap): DecodedRelief {
  const bytes = Uint8Array.from(atob(map.data), c => c.charCodeAt(0))
  const mean = bytes.reduce((sum, b) => sum + b, 0) / bytes.length
  return { w: map.w, h: map.h, t0: map.t0, t1: map.t1, bytes, norm: mean ? mean / 128 : 1 }
}

function relief(figure: ReliefFigure, name: string): DecodedRelief {
  let map = decoded[figure].get(name)
  if (!map) {
    map = decodeRelief(RELIEF_MAPS[figure][name])
    decoded[figure].set(name, map)
  }
  return map
}

/** The relief at axis position `t` and fraction `u` around the part (0.5 in front). */
export function sampleRelief(map: DecodedRelief, t: number, u: number): number {
  const { w, h, bytes } = map
  const r = clamp(((map.t1 - t) / (map.t1 - map.t0)) * h - 0.5, 0, h - 1)
  const c = u * w - 0.5
  const r0 = Math.floor(r)
  const c0 = Math.floor(c)
  const top = r0 * w
  const bottom = Math.min(h - 1, r0 + 1) * w
  const left = (((c0 | 0) % w) + w) % w
  const right = (left + 1) % w
  const fr = r - r0
  const fc = c - c0
  const above = bytes[top + left] * (1 - fc) + bytes[top + right] * fc
  const below = bytes[bottom + left] * (1 - fc) + bytes[bottom + right] * fc
  return (above * (1 - fr) + below * fr) / 128 / map.norm
}

/** A map of the man (0) blended with the woman's (1). */
function between(name: string, share: number, t: number, u: number): number {
  return (
    sampleRelief(relief('orlan', name), t, u) * (1 - share) +
    sampleRelief(relief('maevy', name), t, u) * share
  )
}

/** Creases of cloth, stretched over the whole length of a part and laid `repeat` times around it. */
export function foldRelief(folds: DecodedRelief, kind: PartKind, t: number, u: number, repeat = 1): number {
  const part = relief('orlan', kind)
  const along = (t - part.t0) / (part.t1 - part.t0)
  return sampleRelief(folds, folds.t0 + along * (folds.t1 - folds.t0), fract(u * repeat))
}

/** Relief of a clothed part; `sex` runs from man (0) to woman (1). */
export function bodyRelief(kind: PartKind, sex: number, t: number, u: number): number {
  switch (kind) {
    case 'torso':
      return between(kind, sex, t, u) * foldRelief(relief('maevy', 'folds'), kind, t, u, 2)
    case 'upperarm':
    case 'forearm':
      return foldRelief(relief('maevy', 'folds'), kind, t, u)
    case 'thigh':
      return between(kind, 0.5, t, u)
    case 'pelvis':
      return sampleRelief(relief('maevy', kind), t, u)
    default:
      return sampleRelief(relief('orlan', kind), t, u)
  }
}

/** Relief of bare skin. */
export function skinRelief(kind: PartKind, sex: number, t: number, u: number): number {
  const womanly = 0.7 * sex
  switch (kind) {
    case 'head': {
      // The nape fades out: hair and collars lie there.
      const fade = smoothstep(1.45, 2.05, Math.abs((u - 0.5) * TAU)) * (1 - smoothstep(0.34, 0.46, t))
      return 1 + (between(kind, womanly, t, u) - 1) * (1 - fade)
    }
    case 'upperarm':
      return between('upperarm:skin', womanly, t, u)
    case 'forearm':
      return between('forearm:skin', womanly, t, u)
    case 'thigh':
    case 'shin': {
      const { map, from, to } = SKIN_FROM_ARMS[kind]
      const at = from + (to - from) * clamp(t, 0, 1)
      return 1 + (sampleRelief(relief('orlan', map), at, u) - 1) * (1 - 0.4 * sex)
    }
    default:
      return 1
  }
}
