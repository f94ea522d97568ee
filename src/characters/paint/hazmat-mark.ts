// What is printed on a hazmat suit: the biohazard sign on back and chest, and the wearer's number.
import { type BufferGeometry, Vector3 } from 'three'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { clamp, lerp, mod, TAU } from '../../shared/maths'
import type { BodySegment, Colour, GarmentMaterials, SegmentPaintInfo } from '../types'
import { bandRect, markSmoothCut } from './brush'

export const HAZARD_INK = '#121212'

/** In units of the sign's own square; angles start straight up. */
const BIOHAZARD_GEOMETRY = {
  /** Half the side of the square. */
  R: 28.2,
  /** Distance and radius of the outer circles, then of the inner ones that make crescents of them. */
  oc: 13.675,
  orad: 14.45,
  ic: 17.06,
  irad: 11.45,
  /** The ring. */
  r0: 9.65,
  r1: 11.975,
  /** Clearance where a crescent crosses the ring. */
  gap: 1.44,
  hole: 3,
  /** Half width of the slots. */
  slot: 0.89,
}

/** Pixels. */
const SMALL = 20

const { ceil, floor, max, min, round } = Math
const ARMS = [0, TAU / 3, (2 * TAU) / 3]

/** The sign, stretched over a canvas of its own. */
export function biohazardSymbol(
  width: number,
  height: number,
  color: Colour = HAZARD_INK,
): HTMLCanvasElement {
  const { canvas, ctx } = canvas2d(max(1, ceil(width)), max(1, ceil(height)))
  const { R, oc, orad, ic, irad, r0, r1, gap, hole, slot } = BIOHAZARD_GEOMETRY
  ctx.translate(canvas.width / 2, canvas.height / 2)
  ctx.scale(canvas.width / (2 * R), canvas.height / (2 * R))
  ctx.fillStyle = color
  const circle = (x: number, y: number, r: number) => {
    ctx.moveTo(x + r, y)
    ctx.arc(x, y, r, 0, TAU)
  }
  const along = (angle: number, d: number): [number, number] => [d * Math.sin(angle), -d * Math.cos(angle)]
  const crescents = (wider: number) => {
    for (const angle of ARMS) {
      ctx.save()
      ctx.beginPath()
      ctx.rect(-4 * R, -4 * R, 8 * R, 8 * R)
      circle(...along(angle, ic), irad - wider)
      ctx.clip('evenodd')
      ctx.beginPath()
      circle(...along(angle, oc), orad + wider)
      ctx.fill()
      ctx.restore()
    }
  }

  // On a chest the ring would fill the crescents up to a blot; and printed once they would come out grey.
  if (canvas.width < SMALL) {
    for (let print = 0; print < 3; print++) crescents(0)
    return canvas
  }
  ctx.beginPath()
  circle(0, 0, r1)
  circle(0, 0, r0)
  ctx.fill('evenodd')
  ctx.globalCompositeOperation = 'destination-out'
  crescents(gap)
  ctx.globalCompositeOperation = 'source-over'
  crescents(0)
  ctx.globalCompositeOperation = 'destination-out'
  ctx.beginPath()
  circle(0, 0, hole)
  ctx.fill()
  for (const angle of ARMS) {
    ctx.save()
    ctx.rotate(angle)
    ctx.fillRect(-slot, -(ic - irad + 0.5), 2 * slot, ic - irad + 0.5)
    ctx.restore()
  }
  return canvas
}

// ------------------------------------------------------------------------------------------- digits

/** A digit is 7 units wide and 10 high. */
const CELL = { width: 7, height: 10, advance: 8.5, bridge: 0.7 }
const DIGIT_SEGMENTS = {
  a: [0, 0, 7, 2.3],
  g: [0, 3.85, 7, 2.3],
  d: [0, 7.7, 7, 2.3],
  f: [0, 0, 2.3, 6.15],
  e: [0, 3.85, 2.3, 6.15],
  b: [4.7, 0, 2.3, 6.15],
  c: [4.7, 3.85, 2.3, 6.15],
} as const
/** Segments, and those that a stencil bridge splits. */
const DIGIT_GLYPHS = [
  ['abcdef', 'ad'],
  ['bc', ''],
  ['abged', ''],
  ['abgcd', ''],
  ['fgbc', ''],
  ['afgcd', ''],
  ['afgedc', 'd'],
  ['abc', ''],
  ['abcdefg', 'adg'],
  ['abcdfg', 'a'],
]
/** Bridges would close up below this height in pixels. */
const BRIDGED_FROM = 22

/** The digits of a text, as if sprayed through a stencil. */
export function stencilDigits(text: string, height: number, widthScale = 0.7): HTMLCanvasElement {
  const digits = text.replace(/\D/g, '')
  const tall = height / CELL.height
  const wide = (widthScale * height) / CELL.width
  const units = digits.length * CELL.advance - (CELL.advance - CELL.width)
  const { canvas, ctx } = canvas2d(digits ? max(1, ceil(units * wide)) : 1, max(1, ceil(height)))
  ctx.fillStyle = HAZARD_INK
  for (const [i, digit] of [...digits].entries()) {
    // Whole pixels: on a chest every bar is hardly wider than one, and the digits must not touch.
    const left = round(i * CELL.advance * wide)
    const next = round((i + 1) * CELL.advance * wide)
    const cell = max(3, next - left - max(1, round((CELL.advance - CELL.width) * wide)))
    const across = cell / CELL.width
    const bar = (x: number, y: number, w: number, h: number) => {
      const top = round(y * tall)
      const rows = max(1, round((y + h) * tall) - top)
      ctx.fillRect(left + round(x * across), top, max(1, round(w * across)), rows)
    }
    const [segments, bridged] = DIGIT_GLYPHS[Number(digit)]
    for (const name of segments as Iterable<keyof typeof DIGIT_SEGMENTS>) {
      const [x, y, w, h] = DIGIT_SEGMENTS[name]
      if (height < BRIDGED_FROM || !bridged.includes(name)) {
        bar(x, y, w, h)
        continue
      }
      const half = (w - CELL.bridge) / 2
      bar(x, y, half, h)
      bar(x + half + CELL.bridge, y, half, h)
    }
    if (digit === '1') bar(2.7, 0, 2, 2.3)
  }
  return canvas
}

// ------------------------------------------------------------------------- the flat part of the chest

const SLOPE_STEP = 0.0125
const BINS = 96

export interface SlopeProfile {
  /** How much the surface faces up the body's axis; null where there is none. */
  slope(t: number): number | null
  /** How far it stands out from the plain suit, in metres. */
  dev(t: number): number | null
}

const _a = new Vector3()
const _b = new Vector3()
const _c = new Vector3()
const _normal = new Vector3()
const _sample = new Vector3()

/** Measures the suit as built, between two fractions of the way round it. */
export function surfaceSlopeProfile(
  torso: BodySegment,
  geometry: BufferGeometry,
  atlasSize: number,
  from: number,
  to: number,
): SlopeProfile {
  const { x, y, w, h, pad } = torso.region
  const { position, uv } = geometry.attributes
  const index = geometry.index!
  const sum = new Float64Array(BINS)
  const weight = new Float64Array(BINS)
  const excess = new Float64Array(BINS).fill(Number.NEGATIVE_INFINITY)
  for (let i = 0; i < index.count; i += 3) {
    const corner = index.getX(i)
    const px = uv.getX(corner) * atlasSize
    const py = uv.getY(corner) * atlasSize
    if (px < x || px > x + w + pad || py < y || py > y + h) continue
    _a.fromBufferAttribute(position, corner)
    _b.fromBufferAttribute(position, index.getX(i + 1))
    _c.fromBufferAttribute(position, index.getX(i + 2))
    _normal.subVectors(_b, _a).cross(_sample.subVectors(_c, _a))
    const area = _normal.length()
    if (area === 0) continue
    _normal.divideScalar(area)
    for (const [ka, kb, kc] of SAMPLES) {
      _sample.set(0, 0, 0).addScaledVector(_a, ka).addScaledVector(_b, kb).addScaledVector(_c, kc)
      const { t, th, r } = torso.project(_sample)
      const u = mod(th / TAU + 0.5, 1)
      const bin = round(t / SLOPE_STEP)
      if (u < from || u > to || bin < 0 || bin >= BINS) continue
      const outward = _normal.dot(torso.dir(th)) < 0 ? -1 : 1
      sum[bin] += area * outward * _normal.dot(torso.axis)
      weight[bin] += area
      const at = torso.chainX(t)
      const plain = torso.dress(torso.skinR(t, th) + torso.backD(t, th), torso.layers(at), at, th)
      excess[bin] = max(excess[bin], r - plain)
    }
  }
  const read = (value: (bin: number) => number) => (t: number) => {
    const bin = round(t / SLOPE_STEP)
    return weight[bin] > 0 ? value(bin) : null
  }
  return { slope: read(bin => sum[bin] / weight[bin]), dev: read(bin => excess[bin]) }
}

/** Corners, middles of the edges, centre. */
const SAMPLES = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
  [0.5, 0.5, 0],
  [0, 0.5, 0.5],
  [0.5, 0, 0.5],
  [1 / 3, 1 / 3, 1 / 3],
]

/** The highest stretch of a chest that a print can lie flat on. */
export function findFlatBand({ slope, dev }: SlopeProfile): { top: number; bottom: number } | null {
  const last = 36
  const slopeAt = (bin: number) => slope(bin * SLOPE_STEP)
  const devAt = (bin: number) => dev(bin * SLOPE_STEP)
  const flat = (bin: number) => {
    const s = slopeAt(bin)
    return s === null || (s > -0.15 && s < 0.38)
  }
  let bin = 76
  // Down past the shoulders.
  while (bin > last && (slopeAt(bin) ?? 1) > 0.45) bin--
  while (bin > last) {
    while (bin > last && !flat(bin)) bin--
    let top = bin
    while (bin > last && flat(bin - 1)) bin--
    const bottom = bin
    if (top - bottom < 2) {
      bin--
      continue
    }
    const lower: number[] = []
    for (let b = bottom; b <= bottom + max(1, floor((top - bottom) / 2)); b++) {
      const d = devAt(b)
      if (d !== null) lower.push(d)
    }
    const usual = lower.sort((a, b) => a - b)[floor(lower.length / 2)] ?? 0
    // A collar or a fold that stands out.
    while (top - bottom >= 3 && (devAt(top) ?? -1) > usual + 0.004) top--
    return { top: (top + 0.5) * SLOPE_STEP, bottom: (bottom - 0.5) * SLOPE_STEP }
  }
  return null
}

// ---------------------------------------------------------------------------------------- the marking

/** Metres. */
const BACK_SIGN = 0.25
const CHEST_SIGN = 0.07
const CHEST_MARGIN = 0.022
const NUMBER = { height: 0.05, width: 0.12 }
/** From the middle of the chest towards the wearer's left. */
const SIGN_AT = -0.09
const NUMBER_AT = 0.105
/** Of the way round, from the middle: the number lies past the placket, and beyond the second an arm hides it. */
const CHEST = { from: 0.03, to: 0.155 }

/** The row of a region that belongs to a position along the part's axis. */
export function tToRow({ tyPairs }: Pick<SegmentPaintInfo, 'tyPairs'>, t: number): number {
  if (t <= tyPairs[0][0]) return tyPairs[0][1]
  for (let n = 1; n < tyPairs.length; n++) {
    const [t1, y1] = tyPairs[n]
    if (t > t1) continue
    const [t0, y0] = tyPairs[n - 1]
    return t1 === t0 ? y1 : lerp(y0, y1, (t - t0) / (t1 - t0))
  }
  return tyPairs[tyPairs.length - 1][1]
}

/** Does nothing on other tops, nor where something else is worn over the suit. */
export function paintHazmatMarking(
  ctx: Context2D,
  torso: BodySegment,
  mats: GarmentMaterials,
  badge: string,
  geometry: BufferGeometry | null = null,
): void {
  const info = torso.paintInfo
  if (mats.top?.style !== 'hazmat' || !info) return
  const { region } = info
  const tubes = info.bands.filter(band => band.type === 'tube')
  const suit = tubes.filter(band => band.stack[0] === 'top' && band.y1 > band.y0)
  if (suit.length === 0) return
  markSmoothCut(ctx)

  /** Pixels per metre around the body and along it, and the row on the canvas. */
  const placeAt = (t: number) => {
    const row = tToRow(info, t)
    const here = ({ y0, y1 }: { y0: number; y1: number }) => y0 <= row && row < y1
    const band = suit.find(here) ?? tubes.find(here)
    const rowsPerT = (tToRow(info, t + 0.03) - tToRow(info, t - 0.03)) / 0.06
    return {
      across: region.w / max(0.3, band?.circ ?? 0.9),
      along: max(1, rowsPerT / torso.len),
      row: region.y + row,
    }
  }
  const stamp = (picture: HTMLCanvasElement, u: number, row: number, wrapped = false) => {
    const left = round(region.x + u * region.w - picture.width / 2)
    const top = round(row - picture.height / 2)
    for (const shift of wrapped ? [0, -region.w, region.w] : [0]) {
      // Rows grow towards the neck.
      ctx.save()
      ctx.translate(left + shift, top + picture.height)
      ctx.scale(1, -1)
      ctx.drawImage(picture, 0, 0)
      ctx.restore()
    }
  }

  ctx.save()
  ctx.beginPath()
  for (const band of suit) {
    const { x, y, w, h } = bandRect(region, band)
    ctx.rect(x, y, w, h)
  }
  ctx.clip()

  const back = placeAt(0.6)
  stamp(biohazardSymbol(BACK_SIGN * back.across, BACK_SIGN * back.along), 0, back.row, true)

  const { t, scale } = chestPlace(torso, geometry, ctx.canvas.width, region.w / placeAt(0.7).across)
  const chest = placeAt(t)
  const u = (metres: number) => 0.5 + metres / max(0.3, region.w / chest.across)
  const size = CHEST_SIGN * scale
  stamp(biohazardSymbol(size * chest.across, size * chest.along), u(SIGN_AT), chest.row)
  if (badge) {
    const height = NUMBER.height * max(0.8, scale) * chest.along
    const digits = stencilDigits(badge, height, (0.7 * chest.across) / chest.along)
    const half = digits.width / 2 / region.w
    const inner = max(CHEST.from + half, CHEST.to - half)
    stamp(digits, min(u(NUMBER_AT), 0.5 + inner), chest.row)
  }
  ctx.restore()
}

/** Where on the chest the marking lies flat, and how much of its size fits there. */
function chestPlace(
  torso: BodySegment,
  geometry: BufferGeometry | null,
  atlasSize: number,
  girth: number,
): { t: number; scale: number } {
  const place = { t: 0.69, scale: 1 }
  if (!geometry?.index) return place
  const bands = [
    [SIGN_AT, CHEST_SIGN],
    [NUMBER_AT, NUMBER.width],
  ].flatMap(([at, width]) => {
    const from = 0.5 + (at - width / 2) / girth
    const to = 0.5 + (at + width / 2) / girth
    return findFlatBand(surfaceSlopeProfile(torso, geometry, atlasSize, from, to)) ?? []
  })
  if (bands.length === 0) return place
  const top = min(...bands.map(band => band.top))
  const bottom = max(...bands.map(band => band.bottom))
  const { len } = torso
  const scale = clamp(((top - bottom) * len - 2 * CHEST_MARGIN) / CHEST_SIGN, 0.62, 1)
  const t = max(top - (CHEST_MARGIN + (CHEST_SIGN * scale) / 2) / len, (top + bottom) / 2)
  return { t, scale }
}
