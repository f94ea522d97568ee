// Paints a face on the head: features where the landmarks lie, age, make-up, and the hair that grows too short
// to be modelled.
import { type Context2D, canvas2d } from '../../shared/canvas'
import { hexToRgb, mixColor, shadeColor } from '../../shared/colours'
import { lerp, mod, ramp, TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { FACE_LANDMARKS } from '../body/template'
import type { BodySegment, CharacterSpec, Colour, FaceReference, PaintBand } from '../types'
import { fill, repaint, rowToT } from './brush'

const { chinT, mouthT, noseT, eyeT, browT, eyeTheta, earTheta, earT } = FACE_LANDMARKS
const { abs, max, min, round } = Math
const SIDES = [-1, 1] as const

const isBare = ({ stack }: PaintBand) => stack[0] === 'skin'

/** Places on a head: azimuth (0 in front) and position along its axis. */
type Spot = readonly [theta: number, t: number]

/** A painted eye: half its size, in radians and along the head's axis, and its colours. */
export const EYE = { theta: 0.14, t: 0.022, white: '#e6e1d8', pupil: '#0b0706' }

/** Pixels of the atlas for angles and heights on a head. */
export function faceGrid(head: Pick<BodySegment, 'paintInfo' | 'tToY'>) {
  // Needs a head with paintInfo. `perT` is the mean scale between 0.3 and 0.7, and has to be
  // positive, with rows growing as t does, or every ellipse would shrink to its smallest height.
  const { x, y, w } = head.paintInfo!.region
  return {
    // Azimuth 0 lands in the middle of the region and the back of the head at its edges: for w =
    // 129, 0 gives x + 64.5, while -π and π both give x + 0.5.
    column: (theta: number) => x + 0.5 + mod((theta - Math.PI) / TAU, 1) * (w - 1),
    row: (t: number) => y + head.tToY(t),
    perRadian: (w - 1) / TAU,
    perT: (head.tToY(0.7) - head.tToY(0.3)) / 0.4,
  }
}

/** Draws on the head's region in the coordinates of the head. */
class FaceBrush {
  constructor(
    private readonly ctx: Context2D,
    private readonly grid: ReturnType<typeof faceGrid>,
  ) {}

  /** What `paint` draws is this opaque. */
  at(opacity: number, paint: () => void): void {
    // Goes back to 1 afterwards, not to the opacity before. A `line` inside another `at` would
    // leave the rest of the outer one opaque.
    this.ctx.globalAlpha = opacity
    paint()
    this.ctx.globalAlpha = 1
  }

  rect(color: Colour, thetaA: number, thetaB: number, tA: number, tB: number): void {
    const { column, row } = this.grid
    // The ends may come in either order, which lets callers mirror a shape by its sign. Rounding
    // keeps the edges hard, and a thinner shape still gets one pixel.
    const left = round(column(min(thetaA, thetaB)))
    const right = round(column(max(thetaA, thetaB)))
    const [a, b] = [round(row(tA)), round(row(tB))]
    fill(this.ctx, color, left, min(a, b), max(1, right - left), max(1, abs(b - a)))
  }

  ellipse(color: Colour, theta: number, t: number, radiusTheta: number, radiusT: number): void {
    const { ctx, grid } = this
    const across = max(0.6, radiusTheta * grid.perRadian)
    const along = max(0.6, radiusT * grid.perT)
    ctx.fillStyle = color
    ctx.beginPath()
    ctx.ellipse(grid.column(theta), grid.row(t), across, along, 0, 0, TAU)
    ctx.fill()
  }

  line(color: Colour, opacity: number, spots: readonly Spot[], width = 1): void {
    const { ctx, grid } = this
    ctx.strokeStyle = color
    ctx.lineWidth = width
    ctx.beginPath()
    for (const [theta, t] of spots) ctx.lineTo(grid.column(theta), grid.row(t))
    this.at(opacity, () => ctx.stroke())
  }
}

/** Paints over the head as the bands left it. The same generator always gives the same stubble. */
export function paintFace(ctx: Context2D, head: BodySegment, spec: CharacterSpec, rand: Generator): void {
  const { face, hair } = spec
  const { skin } = spec.body
  const female = spec.body.sex >= 0.5
  const { makeup } = face
  const brush = new FaceBrush(ctx, faceGrid(head))
  const shade = (k: number) => shadeColor(skin, k)
  ctx.save()
  // Neither the chin's shadow nor the lines of the neck lie on a collar. One rectangle: any other outline is
  // smoothed on the page and not in a worker.
  const { region } = head
  // Without a bare band the clip's height becomes 0, and nothing of the face gets through.
  const collar = head.paintInfo!.bands.find(isBare)?.y0 ?? region.h
  ctx.beginPath()
  ctx.rect(region.x, region.y + collar, region.w, region.h - collar)
  ctx.clip()

  brush.at(0.1, () => brush.rect(shade(-0.5), -0.9, 0.9, chinT - 0.07, chinT - 0.02))
  brush.at(0.12, () => {
    for (const e of SIDES) brush.ellipse(shade(-0.45), e * eyeTheta, eyeT + 0.01, 0.2, 0.05)
  })
  paintAge(brush, shade(-0.45), face.age ?? 0.35)

  const [earLow, earHigh] = earT
  const earMiddle = (earLow + earHigh) / 2
  for (const e of SIDES) {
    brush.ellipse(shade(-0.12), e * earTheta, earMiddle, 0.13, (earHigh - earLow) / 2)
    brush.ellipse(shade(-0.4), e * (earTheta + 0.02), earMiddle, 0.06, (earHigh - earLow) / 3.2)
  }

  const brow = shadeColor(hair.color, female ? -0.1 : -0.2)
  const browHeight = female ? 0.012 : 0.02
  // The order matters: each layer covers part of the ones before, from eye shadow and white to
  // pupil, lash line and brow. Offsets multiplied by e point away from the nose when positive, on
  // both sides.
  for (const e of SIDES) {
    const at = e * eyeTheta
    if (female && makeup > 0) {
      brush.at(0.25 * makeup, () => brush.ellipse('#5a3a4a', at, eyeT + 0.03, 0.17, 0.035))
    }
    brush.ellipse(EYE.white, at, eyeT, EYE.theta, EYE.t)
    brush.ellipse(face.eyeColor, e * (eyeTheta + 0.01), eyeT - 0.002, 0.06, 0.02)
    brush.ellipse(EYE.pupil, e * (eyeTheta + 0.01), eyeT - 0.002, 0.025, 0.009)
    brush.rect(female ? '#1a100c' : shade(-0.6), at - 0.15, at + 0.15, eyeT + 0.018, eyeT + 0.03)
    brush.rect(brow, at - 0.14 * e, at + 0.1 * e, browT, browT + browHeight)
    brush.rect(brow, at + 0.08 * e, at + 0.17 * e, browT - 0.008, browT - 0.008 + browHeight)
  }

  brush.at(0.35, () => brush.rect(shade(-0.4), 0.05, 0.1, noseT + 0.02, eyeT - 0.03))
  brush.at(0.3, () => brush.rect(shade(-0.4), -0.05, 0.05, noseT - 0.008, noseT))
  for (const e of SIDES) brush.ellipse(shade(-0.55), 0.04 * e, noseT - 0.004, 0.014, 0.006)

  const lip = mixColor(face.lipColor, skin, female ? 0.3 - 0.3 * makeup : 0.55)
  // The two lips stay between mouthT - 0.034 and mouthT + 0.024 and within 0.24 radians, inside
  // the gap that `inBeard` leaves. Larger ones would be grown over by a full beard.
  brush.ellipse(lip, 0, mouthT - 0.012, 0.24, 0.022)
  brush.ellipse(shadeColor(lip, -0.2), 0, mouthT + 0.01, 0.24, 0.014)
  brush.rect(shadeColor(lip, -0.55), -0.27, 0.27, mouthT - 0.003, mouthT + 0.003)
  if (female && makeup > 0) {
    brush.at(0.22 * makeup, () => {
      for (const e of SIDES) brush.ellipse('#d86a7a', 0.55 * e, noseT + 0.03, 0.2, 0.05)
    })
  }
  // Ends the clip. Short hair checks the bands row by row itself, and comes last because it blends
  // with the features already painted.
  ctx.restore()
  paintShortHair(ctx, head, spec, female, rand)
}

/** Lines that begin to show at thirty in a hundred. */
function paintAge(brush: FaceBrush, color: Colour, age: number): void {
  // 0 up to age 0.3 and 1 at age 1, scaling every opacity below: age 0.65 gives 0.5.
  const g = max(0, (age - 0.3) / 0.7)
  if (g === 0) return
  // Two lines show as soon as g is above 0, since 1 < 1 + 2.5 g. The third needs g over 0.4, an
  // age over 0.58.
  for (let k = 0; k < 3 && k < 1 + 2.5 * g; k++) {
    const s = browT + 0.045 + 0.03 * k
    brush.line(color, 0.35 * g, [
      [-0.32, s],
      [-0.12, s + 0.006],
      [0.12, s + 0.006],
      [0.32, s],
    ])
  }
  for (const e of SIDES) {
    const corner = e * (eyeTheta + 0.17)
    for (const d of [-0.012, 0, 0.012]) {
      brush.line(color, 0.3 * g, [
        [corner, eyeT + 0.5 * d],
        [corner + 0.09 * e, eyeT + 1.6 * d],
      ])
    }
    brush.line(color, 0.35 * g, [
      [e * (eyeTheta - 0.12), eyeT - 0.03],
      [e * eyeTheta, eyeT - 0.04],
      [e * (eyeTheta + 0.12), eyeT - 0.03],
    ])
    const fold: Spot[] = [
      [0.1 * e, noseT + 0.01],
      [0.2 * e, noseT - 0.03],
      [0.3 * e, mouthT - 0.005],
    ]
    brush.line(color, 0.45 * g, fold, 1.2)
    // Subtracting 0.4 lets this crease fade in instead of appearing at once: g = 0.7 gives an
    // opacity of 0.175, g = 1 gives 0.35.
    if (g > 0.4) {
      brush.line(color, (0.35 * (g - 0.4)) / 0.6, [
        [0.29 * e, mouthT - 0.015],
        [0.3 * e, chinT + 0.025],
      ])
    }
  }
  for (const s of [0, 0.04]) {
    brush.line(color, 0.25 * g, [
      [-0.7, s],
      [0, s - 0.008],
      [0.7, s],
    ])
  }
}

// ------------------------------------------------------------------------------ scalp, beard, stubble

const CROPPED = new Set(['buzz', 'mohawk'])

/**
 * Blends hair into the region's pixels in one read and one write. Scalp and face each give a cover
 * from 0 to 1 for a texel, and the larger decides colour and strength; on a tie the scalp wins.
 * Rows under clothing stay as they are.
 */
function paintShortHair(
  ctx: Context2D,
  head: BodySegment,
  { face, hair }: CharacterSpec,
  female: boolean,
  rand: Generator,
): void {
  const { region, paintInfo } = head
  const scalp = hexToRgb(hair.color)
  const beard = hexToRgb(face.beardColor || hair.color)
  const coverage = facialHairCoverage(face.beard, face.moustache)
  const cropped = CROPPED.has(hair.style)
  // Azimuth of each column's middle: four columns would give -0.75π, -0.25π, 0.25π and 0.75π. The
  // hairline depends on nothing else, so it is worked out once per column.
  const thetas = Array.from({ length: region.w }, (_, c) => ((c + 0.5) / region.w - 0.5) * TAU)
  const hairline = thetas.map(theta => scalpHairline(theta, female))
  const onScalp = (theta: number, line: number, t: number) => {
    if (hair.style === 'bald' || t <= line) return 0
    if (!cropped) return 1
    // The sine is small at the back as well as in front, so the crest runs over the whole head as
    // one strip.
    const crest = hair.style === 'mohawk' && abs(Math.sin(theta)) < 0.22 && t > line + 0.02
    return crest ? 1 : 0.55
  }
  const covered = (row: number) =>
    paintInfo!.bands.some(band => band.y0 <= row && row < band.y1 && !isBare(band))

  repaint(ctx, region, rgba => {
    for (let r = 0; r < region.h; r++) {
      if (covered(r)) continue
      const t = rowToT(paintInfo!, r + 0.5)
      for (let c = 0; c < region.w; c++) {
        const theta = thetas[c]
        const ofScalp = onScalp(theta, hairline[c], t)
        const ofFace = coverage(theta, t)
        const facial = ofFace > ofScalp
        const cover = facial ? ofFace : ofScalp
        if (cover <= 0) continue
        // Only texels with hair draw from the generator: once for brightness, and again only where
        // the hair is stippled. Changing the number or order of draws changes the pattern.
        const j = 0.85 + 0.3 * rand()
        const stippled = facial ? ofFace < 1 : cropped
        // A draw of 0.7 or more leaves a weaker dot: stubble of 0.35 drops to 0.14, a buzz cut of
        // 0.55 to 0.22.
        const strength = stippled && rand() >= 0.7 ? 0.4 * cover : cover
        const color = facial ? beard : scalp
        const i = 4 * (r * region.w + c)
        for (let k = 0; k < 3; k++) rgba[i + k] = rgba[i + k] * (1 - strength) + color[k] * j * strength
      }
    }
  })
}

/** Fraction of the way round to the back of the head, and the height of the hairline there. */
const HAIRLINES: Record<'male' | 'female', readonly (readonly [n: number, t: number])[]> = {
  male: [
    [0, 0.73],
    [0.1, 0.72],
    [0.2, 0.67],
    [0.4, 0.56],
    [0.54, 0.52],
    [0.75, 0.34],
    [1, 0.24],
  ],
  female: [
    [0, 0.76],
    [0.1, 0.755],
    [0.2, 0.69],
    [0.3, 0.62],
    [0.38, 0.57],
    [0.46, 0.38],
    [0.5, 0.5],
    [0.58, 0.52],
    [0.75, 0.34],
    [1, 0.22],
  ],
}

/** Hair grows above this. */
export function scalpHairline(theta: number, female: boolean): number {
  const line = HAIRLINES[female ? 'female' : 'male']
  // Folds both sides onto one scale, 0 in front and 1 at the back: -0.2π and 0.2π both give 0.2.
  const n = abs(mod(theta + Math.PI, TAU) - Math.PI) / Math.PI
  // Finds the first point at or past n, so the points must be sorted and end at 1. For n = 0 that
  // is point 0, which has none before it, hence the limit of 1. At n = 0.3 the male line gives
  // 0.615, halfway between 0.67 and 0.56.
  const i = max(
    1,
    line.findIndex(([at]) => at >= n),
  )
  const [n0, t0] = line[i - 1]
  const [n1, t1] = line[i]
  return lerp(t0, t1, (n - n0) / (n1 - n0))
}

/** The jaw's edge of a full beard. */
export function beardLowLine(theta: number): number {
  return chinT - 0.025 + 0.15 * ramp((abs(theta) - 0.35) / 1.1)
}

/** Its upper edge: under the lip, round the mouth, along the cheek. */
export function beardHighLine(theta: number): number {
  const a = abs(theta)
  const underLip = mouthT - 0.035
  const cheek = noseT + 0.01
  if (a < 0.26) return underLip
  // The ramp is 0 at 0.26 and 1 at 0.5, so the line meets both neighbours without a step.
  if (a < 0.5) return underLip + (cheek - underLip) * ramp((a - 0.26) / 0.24)
  return cheek + 0.12 * ramp((a - 0.9) / 0.5)
}

type Coverage = (theta: number, t: number) => number

const inBeard = (theta: number, t: number) => {
  const a = abs(theta)
  const mouth = a < 0.24 && t > mouthT - 0.035 && t < mouthT + 0.03
  return a < 1.5 && t > beardLowLine(theta) && t < beardHighLine(theta) && !mouth
}
const inMoustache = (theta: number, t: number, half: number) =>
  abs(theta) < half && t > mouthT + 0.025 && t < noseT - 0.008
const inStrap = (theta: number, t: number) => {
  const low = beardLowLine(theta)
  return abs(theta) < 1.5 && t > low && t < low + 0.05 + 0.03 * ramp(abs(theta) / 1.5)
}
const inChin = (theta: number, t: number) => abs(theta) < 0.3 && t > beardLowLine(theta) && t < mouthT - 0.035
/**
 * The inner abs joins left and right, the outer measures the distance from 0.3: two upright bars
 * between 0.24 and 0.36 radians.
 */
const inBars = (theta: number, t: number) => abs(abs(theta) - 0.3) < 0.06 && t > chinT && t < mouthT + 0.04

type Zone = (theta: number, t: number) => boolean
const BEARDS = new Map<string, readonly [Zone, number]>([
  ['stubble', [inBeard, 0.35]],
  ['short', [inBeard, 1]],
  ['full', [inBeard, 1]],
  ['chinstrap', [inStrap, 1]],
  ['goatee', [inChin, 1]],
])
const MOUSTACHES = new Map<string, Zone>([
  ['thin', (theta, t) => inMoustache(theta, t, 0.24) && t < mouthT + 0.045],
  ['thick', (theta, t) => inMoustache(theta, t, 0.3)],
  ['handlebar', (theta, t) => inMoustache(theta, t, 0.34)],
  ['horseshoe', (theta, t) => inMoustache(theta, t, 0.3) || inBars(theta, t)],
])

/** How thickly a face is grown over, 0 to 1. */
export function facialHairCoverage(beard: string, moustache: string): Coverage {
  // Names not in the maps, 'none' among them, mean no hair. A map finds only what was put in it,
  // whereas a plain object would also answer to 'constructor'.
  const [inZone, density] = BEARDS.get(beard) ?? [() => false, 0]
  const onLip = MOUSTACHES.get(moustache) ?? (() => false)
  return (theta, t) => (onLip(theta, t) ? 1 : inZone(theta, t) ? density : 0)
}

// ------------------------------------------------------------------------------- reference photograph

/** Along the head's axis, what the height of a reference picture covers. */
const FACE_IMAGE_SPAN = { from: -0.2, length: 1.2 }
/**
 * Keyed by the image object, so the pixels can be collected with it. A canvas redrawn later still
 * gives the pixels of its first reading.
 */
const faceImageCache = new WeakMap<object, ImageData>()

/** Lays a picture of an unrolled head over the painted one. */
export function mixFaceReference(ctx: Context2D, head: BodySegment, { mode, image }: FaceReference): void {
  if (mode === 'off' || !image) return
  const { width, height, data } = pixelsOf(image)
  const { region, paintInfo } = head
  const k = mode === 'mix' ? 0.5 : 1
  repaint(ctx, region, rgba => {
    for (let r = 0; r < region.h; r++) {
      const t = rowToT(paintInfo!, r + 0.5)
      // The picture stands upright, t = 1 at its top edge and -0.2 at its bottom, so t = 0.4 falls
      // halfway down. Rows beyond it keep their paint.
      const row = Math.floor((1 - (t - FACE_IMAGE_SPAN.from) / FACE_IMAGE_SPAN.length) * height)
      if (row < 0 || row >= height) continue
      for (let c = 0; c < region.w; c++) {
        const column = min(width - 1, Math.floor(((c + 0.5) / region.w) * width))
        const from = 4 * (row * width + column)
        // Alpha only decides whether a pixel counts: below 128 the painted face stays, from there
        // on the colour goes in at the full share k.
        if (data[from + 3] < 128) continue
        const to = 4 * (r * region.w + c)
        for (let j = 0; j < 3; j++) rgba[to + j] = rgba[to + j] * (1 - k) + data[from + j] * k
      }
    }
  })
}

function pixelsOf(image: CanvasImageSource): ImageData {
  let pixels = faceImageCache.get(image)
  if (!pixels) {
    const source = image as { naturalWidth?: number; naturalHeight?: number; width: number; height: number }
    // An img element's width can be its size on the page, the natural one is the file's. Sources
    // without a natural size, such as canvases, fall back to width.
    const width = source.naturalWidth || source.width
    const height = source.naturalHeight || source.height
    const { ctx } = canvas2d(width, height)
    ctx.drawImage(image, 0, 0, width, height)
    pixels = ctx.getImageData(0, 0, width, height)
    faceImageCache.set(image, pixels)
  }
  return pixels
}
