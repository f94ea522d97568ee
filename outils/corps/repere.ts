// The frame of a body part: where a height on its axis and an azimuth around it lie in the clay.
import { createDefaultSpec } from '../../src/characters/spec'
import type { PartKind, PartProfile, ProfileRing, TemplateJoint } from '../../src/characters/types'
import { ARTICULATIONS, type Figure } from './articulations'
import type { Champ, P3 } from './champ'
import type { Corps } from './sculpture'

const AXES: Record<PartKind, [TemplateJoint, TemplateJoint]> = {
  head: ['neck', 'headTop'],
  torso: ['waist', 'neck'],
  pelvis: ['waist', 'crotch'],
  upperarm: ['shoulder', 'elbow'],
  forearm: ['elbow', 'wrist'],
  hand: ['wrist', 'handEnd'],
  thigh: ['hip', 'knee'],
  shin: ['knee', 'ankle'],
  foot: ['heelMid', 'toeMid'],
}
export const PARTIES = Object.keys(AXES) as PartKind[]
export const SYMETRIQUES: ReadonlySet<PartKind> = new Set<PartKind>(['head', 'torso', 'pelvis'])

/** Centimetres from its middle within which a part's clay lies. */
export const PORTEES: Record<PartKind, number> = {
  head: 14,
  torso: 27,
  pelvis: 27,
  upperarm: 14,
  forearm: 14,
  hand: 13,
  thigh: 14,
  shin: 14,
  foot: 14,
}

export interface Repere {
  A: P3
  axe: P3
  /** Centimetres. */
  len: number
  /** Forward and outward. */
  f: P3
  o: P3
}

const scal = (a: P3, b: P3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const plus = (a: P3, b: P3, k: number): P3 => [a[0] + b[0] * k, a[1] + b[1] * k, a[2] + b[2] * k]
const unite = (a: P3): P3 => {
  const l = Math.hypot(...a)
  return [a[0] / l, a[1] / l, a[2] / l]
}

/** The joints as a default sheet sets them: a woman's hips are a little wider than her template's. */
function jointures(figure: Figure): Record<TemplateJoint, readonly number[]> {
  const J = ARTICULATIONS[figure]
  const ecart = J.hip[0] * (createDefaultSpec(figure).body.hipWidth - 1)
  const vers = ([x, y, z]: readonly number[], part: number) => [x + ecart * part, y, z]
  return {
    ...J,
    hip: vers(J.hip, 1),
    knee: vers(J.knee, 0.6),
    ankle: vers(J.ankle, 0.35),
    heelMid: vers(J.heelMid, 0.35),
    toeMid: vers(J.toeMid, 0.35),
  }
}

export function repere(corps: Corps, kind: PartKind): Repere {
  const J = jointures(corps.figure)
  const [A, B] = AXES[kind].map(j => J[j].map(v => v * corps.cm) as unknown as P3)
  const d = plus(B, A, -1)
  const axe = unite(d)
  const devant: P3 = kind === 'foot' ? [0, 1, 0] : [0, 0, 1]
  const f = unite(plus(devant, axe, -scal(devant, axe)))
  let o = plus([1, 0, 0], axe, -axe[0])
  o = unite(plus(o, f, -scal(o, f)))
  return { A, axe, len: Math.hypot(...d), f, o }
}

/** Point of the axis at `t`, moved by the centre offsets `c` in centimetres. */
export function centre(r: Repere, t: number, c: ArrayLike<number>): P3 {
  return plus(plus(plus(r.A, r.axe, t * r.len), r.f, c[0]), r.o, c[1])
}
export function direction(r: Repere, a: number): P3 {
  const [c, s] = [Math.cos(a), Math.sin(a)]
  return [r.f[0] * c + r.o[0] * s, r.f[1] * c + r.o[1] * s, r.f[2] * c + r.o[2] * s]
}
export const marcher = plus

/** Where a point lies: axis position, azimuth and distance from the centre that `c` gives for that position. */
export function situer(
  r: Repere,
  p: P3,
  c: (t: number) => ArrayLike<number>,
): [t: number, a: number, r: number] {
  const t = scal(plus(p, r.A, -1), r.axe) / r.len
  const d = plus(p, centre(r, t, c(t)), -1)
  const [x, y] = [scal(d, r.f), scal(d, r.o)]
  return [t, Math.atan2(y, x), Math.hypot(x, y)]
}

/** The clay that a part is measured on. */
export function matiere(corps: Corps, kind: PartKind): Champ {
  switch (kind) {
    case 'head':
      return corps.tete
    case 'torso':
      return corps.tronc
    case 'pelvis':
      return (x, y, z) => Math.min(corps.tronc(x, y, z), corps.jambe(Math.abs(x), y, z))
    case 'upperarm':
    case 'forearm':
      return corps.bras
    case 'hand':
      return corps.main
    case 'thigh':
    case 'shin':
      return corps.jambe
    case 'foot':
      return corps.pied
  }
}

export function anneauA(p: PartProfile, t: number): ProfileRing {
  const R = p.rings
  if (t <= R[0].t) return R[0]
  const n = R.findIndex(r => r.t >= t)
  if (n < 0) return R[R.length - 1]
  const [a, b] = [R[n - 1], R[n]]
  const f = (t - a.t) / (b.t - a.t)
  const mix = (u: ArrayLike<number>, v: ArrayLike<number>) => Array.from(u, (x, i) => x + (v[i] - x) * f)
  return { t, c: mix(a.c, b.c), r: mix(a.r, b.r) }
}
export function rayonA(r: ArrayLike<number>, a: number): number {
  const p = ((((a / (2 * Math.PI)) * 16) % 16) + 16) % 16
  const i = Math.floor(p)
  return r[i % 16] * (1 - (p - i)) + r[(i + 1) % 16] * (p - i)
}
