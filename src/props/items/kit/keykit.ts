// What keys share: blades, shafts and bits, split rings, paper tags and their strings.
// A key lies in the x–y plane, its bow towards −x and its bit towards −y.

import { type BufferGeometry, RingGeometry, Vector3 } from 'three'
import { fromCentre } from '../../../shared/maths'
import type { Point, Profile } from '../../../shared/shapes'
import type { Deformer, ItemPart, Noise, Painter, Palette, RegionMap, Triple } from '../types'
import { itemPart, partMatrix, transformParts } from './assembly'
import type { ItemAtlas } from './atlas'
import {
  litCorner,
  litTop,
  METAL_PALETTES,
  noiseRamp,
  rowBands,
  scaleRgb,
  tones,
  valueNoise,
  woven,
} from './colours'
import {
  deformPositions,
  extrudeOutline,
  jitterVertices,
  latheAlong,
  latheGeometry,
  straight,
  torusPart,
} from './geometry'
import { ellipsePoints, ringPoint } from './outlines'
import { tubeAlongCurve } from './sweeps'

const { fer, laiton, papier } = METAL_PALETTES
/** How many letters a line of a tag holds at full size. */
const TAG_LETTERS = 8.5

/** A flat key's blade with a flat-bottomed cut of `prof` × each of `cuts`, on one edge or on both. */
export function keyBladeOutline(
  x0: number,
  length: number,
  width: number,
  cuts: readonly number[],
  { prof = 0.0022, double = false } = {},
): Point[] {
  const pitch = (0.8 * length) / cuts.length
  const [flat, w] = [0.18 * pitch, width / 2]
  const centres = cuts.map((_, i) => x0 + pitch * (i + 0.75))
  const depth = (x: number) =>
    Math.max(0, ...cuts.map((cut, i) => cut * prof - Math.max(0, Math.abs(x - centres[i]) - flat) * 1.1))
  const samples = centres.flatMap((m, i) => [...(i ? [m - pitch / 2] : []), m - flat, m + flat])
  const edge = [...samples, x0 + pitch * (cuts.length + 0.35)].map((x): Point => [x, w - depth(x)])
  const end = x0 + length
  const tip = end - 0.42 * width
  const around: Point[] = double
    ? [...edge.map(([x, y]): Point => [x, -y]), [tip, -0.9 * w], [end, 0], [tip, 0.9 * w]]
    : [
        [end - 0.3 * width, -w],
        [end, -0.1 * width],
        [tip, w],
      ]
  return [[x0, -w], ...around, ...edge.toReversed(), [x0, w]]
}

/** From and to as fractions of the bit's length, and depth. */
export type Notch = Triple

export interface Shaft {
  /** Place and radius of each collar. */
  colliers?: Profile
  /** The bit's length, depth and thickness. */
  bw?: number
  bh?: number
  ep?: number
  encoches?: readonly Notch[]
  /** How far the tip stands beyond the bit. */
  bout?: number
  n?: number
  reg?: Partial<Record<'tige' | 'panneton' | 'creux', string>>
  /** Radius of the hole in a barrel key's tip. */
  creuse?: number
}

/** Shaft, bit and, for a barrel key, the hole in its tip. */
export function keyShaftParts(x0: number, x1: number, r: number, shaft: Shaft = {}): ItemPart[] {
  const {
    colliers = [],
    bw = 0.012,
    bh = 0.012,
    ep = 0.003,
    encoches = [],
    bout = 0.003,
    n = 8,
    creuse = 0,
  } = shaft
  const { tige = 'tige', panneton = 'panneton', creux = tige } = shaft.reg ?? {}
  const collars = colliers.flatMap(([x, wide]): Point[] => [
    [x - 0.0012, r],
    [x - 0.0006, wide],
    [x + 0.0006, wide],
    [x + 0.0012, r],
  ])
  const rings: Point[] = [[x0, 1.25 * r], ...collars, [x1 + 0.6 * bout, r], [x1 + bout, 0.7 * r]]
  const m = x1 - bw
  const notches = encoches.toSorted(byFirst).flatMap(([from, to, depth]): Point[] => [
    [m + from * bw, -bh],
    [m + from * bw, depth - bh],
    [m + to * bw, depth - bh],
    [m + to * bw, -bh],
  ])
  const bit: Point[] = [[m, 0], [m, -bh], ...notches, [x1, -bh], [x1, 0]]
  const parts = [
    itemPart(latheGeometry(rings.sort(byFirst), { n, flat: false }), tige),
    itemPart(extrudeOutline(bit, -ep / 2, ep / 2, Math.min(0.0004, ep / 4)), panneton),
  ]
  // The shaft is closed, so the hole is a dark plug whose face stands just before its tip.
  const plug = straight(x1 + bout - 0.004, x1 + bout + 0.0001, creuse)
  if (creuse) parts.push(itemPart(latheGeometry(plug, { n: 6, caps: [false, true] }), creux))
  return parts
}

export function jitteredKeyShaft(x0: number, x1: number, r: number, shaft: Shaft, jitter = 0): ItemPart[] {
  const parts = keyShaftParts(x0, x1, r, shaft)
  if (jitter > 0) for (const { geo } of parts) jitterVertices(geo, jitter, 7)
  return parts
}

export function splitRing(
  cx: number,
  cy: number,
  radius: number,
  wire: number,
  region: string,
  tilt = 0.12,
  segments = 24,
  height = 0,
  coils = 2,
): ItemPart[] {
  return Array.from({ length: coils }, (_, k) => {
    const side = coils > 1 ? (2 * k) / (coils - 1) - 1 : 0
    const coil = torusPart(radius, wire, segments, 4)
      .rotateZ(0.4 * k)
      .translate(0, 0, side * 0.95 * wire)
    return itemPart(coil.rotateY(tilt).translate(cx, cy, height), region)
  })
}

export interface KeyRing {
  centre: Point
  radius: number
  tilt: number
}

/** Hangs parts whose origin lies in their hole on the ring's wire, pointing outward, `lift` above it. */
export function hangOnRing(
  parts: ItemPart[],
  { centre, radius, tilt }: KeyRing,
  angle: number,
  lift = 0,
): ItemPart[] {
  return transformParts(
    parts,
    partMatrix(angle, ...ringPoint(centre, radius, angle), ringHeight(radius, angle, tilt) + lift),
  )
}

/** The height of a ring's wire at an angle, the ring being tilted about y. */
function ringHeight(radius: number, angle: number, tilt: number): number {
  return -radius * Math.cos(angle) * Math.sin(tilt)
}

interface Tag {
  ep?: number
  z?: number
  reg?: RegionMap
  oeillet?: string
  /** How much the damp has warped it. */
  gondole?: number
}

/** A luggage tag and its grommet; `trou` is where its string is tied. */
function tagParts(x: number, y: number, angle: number, length: number, width: number, tag: Tag = {}) {
  const { ep = 0.0004, z = 0, oeillet = 'oeillet', gondole = 0.0012 } = tag
  const { reg = { R: 'tag', L: 'tagDos', side: 'tagChant' } } = tag
  const [l, w, cut] = [length / 2, width / 2, 0.28 * width]
  const hole = -l + 0.36 * width
  const outline: Profile = [
    [-l, cut - w],
    [cut - l, -w],
    [l, -w],
    [l, w],
    [cut - l, w],
    [-l, w - cut],
  ]
  const warp: Deformer = p => {
    const t = (p.x + l) / length
    p.z += (Math.sin(Math.PI * t) + 0.6 * t * t) * gondole
  }
  const placed = (geometry: BufferGeometry) =>
    deformPositions(geometry, warp).rotateZ(angle).translate(x, y, 0)
  const card = extrudeOutline(outline, z - ep / 2, z + ep / 2, 0, [ellipsePoints(hole, 0, 0.11 * width, 8)])
  const grommet = new RingGeometry(0.11 * width, 0.2 * width, 10, 1).translate(hole, 0, z + ep / 2 + 0.00008)
  return {
    parts: [itemPart(placed(card), reg), itemPart(placed(grommet), oeillet)],
    trou: ringPoint([x, y], hole, angle),
  }
}

/** A flat loop of string through two holes, slacker on one side, and its knot. */
export function stringLoop(
  from: Triple,
  to: Triple,
  r: number,
  region: string,
  { mou = 0.004, noeud = true } = {},
): ItemPart[] {
  const [a, b] = [new Vector3(...from), new Vector3(...to)]
  const [middle, length, u] = [a.clone().lerp(b, 0.5), a.distanceTo(b), b.clone().sub(a).normalize()]
  const near = (p: Vector3, along: number, aside: number, up: number): Triple => [
    p.x + along * u.x - aside * u.y,
    p.y + along * u.y + aside * u.x,
    p.z + along * u.z + up,
  ]
  const loop = [
    near(a, -0.003, 0, 0.0012),
    near(a, 0, 0.0012, -0.0006),
    near(middle, 0, 0.6 * mou, 0.0008),
    near(b, 0, 0.0012, 0.0004),
    near(b, 0.0035, 0, 0.0009),
    near(b, 0, -0.0012, 0.0004),
    near(middle, 0, -0.4 * mou, 0.0009),
    near(a, 0, -0.0012, -0.0006),
  ]
  const parts = [
    itemPart(tubeAlongCurve(loop, r, { ferme: true, k: Math.max(16, Math.round(900 * length)) }), region),
  ]
  const bead: Profile = [
    [-2.2 * r, 1.2 * r],
    [-0.8 * r, 2.3 * r],
    [0.8 * r, 2.3 * r],
    [2.2 * r, 1.2 * r],
  ]
  if (noeud)
    parts.push(itemPart(latheAlong(bead, { n: 6, axe: 'z', at: near(b, -0.18 * length, 0, 0.0008) }), region))
  return parts
}

/** Paints and makes a handwritten tag tied to `anchor`. The atlas needs tag, tagDos, tagChant, oeillet and ficelle. */
export function buildKeyTag(
  atlas: ItemAtlas,
  anchor: Point,
  at: Point,
  angle: number,
  lines: readonly string[],
  length = 0.046,
  width = 0.024,
  height = 0.0004,
  ink = '#2a2018',
): ItemPart[] {
  const { parts, trou } = tagParts(0, 0, 0, length, width, { z: height })
  const string = stringLoop(
    [...anchor, 0.0002],
    [...ringPoint(at, trou[0], angle), height],
    0.00045,
    'ficelle',
    { mou: 0.003 },
  )
  paintTag(atlas, lines, Math.cos(angle) < 0, ink)
  return [...transformParts(parts, partMatrix(angle, ...at)), ...string]
}

export function paintMetalBand(
  atlas: ItemAtlas,
  region: string,
  palette: Palette,
  noise: Noise,
  topRows = 2,
  frequency = 3,
  darkFoot = true,
): void {
  const { dark, mid, light, hi = light } = palette
  const foot = darkFoot ? atlas.rect(region)[3] - 1 : -1
  const metal: Painter = (u, v, _col, row) =>
    row === foot ? dark : tones(mid, light, 0.25 + 0.6 * noise(frequency * u, frequency * v), 4)
  atlas.paint(region, litTop(topRows, hi, metal), 5)
}

export function paintBrassShaft(atlas: ItemAtlas): void {
  atlas.paint('tige', rowBands([laiton.hi, laiton.light, laiton.mid, laiton.dark], [3, 6, 13]), 5)
  atlas.paint(
    'panneton',
    litCorner(laiton.light, (_u, v) => tones(laiton.mid, laiton.dark, v, 2)),
    5,
  )
}

/** An iron shaft, lit from above by `shine`. */
export function ironShaft(shine: number, iron: Painter): Painter {
  return litTop(3, scaleRgb(fer.light, shine), (u, v, col, row) =>
    row > 12 ? fer.dark : iron(u, v, col, row),
  )
}

/** A flat blade with grooves milled on some `rows`, between u0 and u1. */
export function groovedBlade(
  { dark, light, hi = light }: Palette,
  rows: readonly number[],
  u0: number,
  u1: number,
  metal: Painter,
): Painter {
  return litTop(2, hi, (u, v, col, row) =>
    row > 13 || (rows.includes(row) && u > u0 && u < u1) ? dark : metal(u, v, col, row),
  )
}

/** A tag that hangs to the left is written upside down, so that it reads once it hangs. */
function paintTag(atlas: ItemAtlas, lines: readonly string[], turned: boolean, couleur: string): void {
  const noise = valueNoise(71, 5)
  const card: Painter = (u, v) =>
    u < 0.03 || v < 0.05 || u > 0.97 || v > 0.95
      ? scaleRgb(papier.ombre, 0.95)
      : tones(papier.vieux, papier.clair, 0.4 + 0.5 * noise(3 * u, 3 * v), 3)
  const grommet: Painter = (u, v) =>
    fromCentre(u, v) < 0.6 ? scaleRgb(papier.ombre, 0.8) : tones('#a89060', '#d0bc8a', u, 2)
  atlas.paint('tag', card, 4)
  atlas.paint('tagDos', noiseRamp(papier.ombre, papier.vieux, noise, 3, 3), 4)
  atlas.paint('tagChant', papier.ombre, 3)
  atlas.paint('oeillet', grommet, 3)
  atlas.paint('ficelle', woven(3, '#7a6448', '#b49a74'), 3)
  const [, , w, h] = atlas.rect('tag')
  const hand = { police: 'serif', italique: true, couleur }
  lines.forEach((text, k) => {
    const v = 0.5 + (turned ? -1 : 1) * (k - (lines.length - 1) / 2) * 0.38
    // A long word is written smaller, to fit between the grommet and the tag's end.
    const px = Math.round(0.4 * h * Math.min(1, TAG_LETTERS / text.length))
    atlas.ecrire('tag', text, 0.6, v, {
      ...hand,
      px,
      seuil: text.length > TAG_LETTERS ? 0.35 : 0.5,
      sx: w > 60 ? 0.9 : 0.8,
      rot: turned ? Math.PI : 0,
    })
  })
  atlas.tache('tag', 0.82, 0.75, 0.1, '#8a6a40', { alpha: 0.22, n: 4 })
}

function byFirst(a: readonly number[], b: readonly number[]): number {
  return a[0] - b[0]
}
