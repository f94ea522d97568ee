// Paints the one texture that a person wears: skin, clothes band by band, the marks on them, hands, soles,
// hair and hats, and the face on top.
import type { BufferGeometry, CanvasTexture } from 'three'
import { type Context2D, canvas2d, context2d, writePixels } from '../../shared/canvas'
import { hexToRgb, mixColor, shadeColor } from '../../shared/colours'
import { clamp, lerp, smoothstep } from '../../shared/maths'
import { hashStr, rng, rngOf } from '../../shared/random'
import { SLEEVE_ENDS } from '../body/garments'
import type {
  Atlas,
  BodyParts,
  CharacterSpec,
  Colour,
  GarmentMaterial,
  GarmentMaterials,
  PaintBand,
  PaintInputs,
  PaintJob,
  Rect,
  SegmentPaintInfo,
} from '../types'
import {
  type AtlasCanvas,
  atlasTexture,
  bandRect,
  clipped,
  fill,
  markSmoothCut,
  padSeam,
  padSeams,
} from './brush'
import { mixFaceReference, paintFace } from './face'
import { paintHatPart } from './hat-paint'
import { paintHazmatMarking } from './hazmat-mark'
import { paintMaskTexture } from './mask-paint'
import { paintHand, paintShoeSoles } from './paint-hands'
import { patternTile } from './patterns'
import { shadeBand } from './shade'

/** Sleeves that end farther down the arm than this reach the hand. */
const WRIST = 0.95
/** Where fingerless gloves end, from the wrist (0) to the fingertips (1). */
export const FINGERLESS_CUT = 0.68

/**
 * Layers are painted from the skin outwards, and each covers or alters what lies below: the soles
 * darken the finished foot, the hands replace the bands of the hand parts, and the face comes
 * after hair and hats. Changing the order changes the picture.
 */
export function paintAtlas(inputs: PaintInputs): CanvasTexture {
  const { atlas, body, extras, mats, spec, faceRef, badge, geometry } = inputs
  const { parts } = body
  const { canvas, ctx } = canvas2d(atlas.size, atlas.size)
  ctx.imageSmoothingEnabled = false
  // Whatever no later step covers stays plain skin.
  fill(ctx, spec.body.skin, 0, 0, atlas.size, atlas.size)

  for (const info of Object.values(body.paint)) paintSegmentBands(ctx, info, mats, spec)
  paintHazmatMarking(ctx, parts.torso, mats, badge, geometry)
  if (mats.shoes) paintShoeSoles(ctx, parts.foot_L, mats.shoes)
  // Only a missing value becomes 0.7; a shading of 0 is kept.
  for (const hand of [parts.hand_L, parts.hand_R]) paintHand(ctx, hand, mats, spec.shading.skin ?? 0.7)
  for (const job of extras) drawPaintJob(ctx, job, mats)
  // Seeded from the id, so the same person gets the same random numbers each time.
  paintFace(ctx, parts.head, spec, rng(hashStr(spec.id || 'x')))
  if (faceRef) mixFaceReference(ctx, parts.head, faceRef)

  // Comes last, because the padding has to repeat finished pixels.
  padSeams(ctx, atlas)
  return atlasTexture(canvas, `${spec.id}_atlas`)
}

/** Paints the torso of a finished atlas again, in place. */
export function repaintTorso(
  canvas: AtlasCanvas,
  {
    parts,
    mats,
    spec,
    badge = null,
    geometry = null,
  }: {
    atlas: Atlas
    parts: BodyParts
    mats: GarmentMaterials
    spec: CharacterSpec
    badge?: string | null
    geometry?: BufferGeometry | null
  },
): void {
  const ctx = context2d(canvas)
  const info = parts.torso.paintInfo!
  // The context belongs to a canvas that was drawn on before and may hold any state. It is reset
  // for the paint and given back as it was.
  ctx.save()
  ctx.setTransform(1, 0, 0, 1, 0, 0)
  ctx.setLineDash([])
  Object.assign(ctx, CONTEXT_DEFAULTS)
  paintSegmentBands(ctx, info, mats, spec)
  paintHazmatMarking(ctx, parts.torso, mats, badge ?? '', geometry)
  padSeam(ctx, info.region)
  ctx.restore()
}

/**
 * Transform and line dash are missing here because they are set by calls, not by assigning
 * properties.
 */
const CONTEXT_DEFAULTS = {
  imageSmoothingEnabled: false,
  globalAlpha: 1,
  globalCompositeOperation: 'source-over',
  filter: 'none',
  shadowBlur: 0,
  shadowColor: 'rgba(0, 0, 0, 0)',
  lineWidth: 1,
  lineCap: 'butt',
  lineJoin: 'miter',
  miterLimit: 10,
} as const

// ------------------------------------------------------------------------------------ a body part

export function paintSegmentBands(
  ctx: Context2D,
  info: SegmentPaintInfo,
  mats: GarmentMaterials,
  spec: CharacterSpec,
): void {
  const { region, key } = info
  // No id, or an id that nobody wears, falls back to skin.
  const material = (id: string | undefined) => mats[id ?? 'skin'] ?? mats.skin
  // Patterns run on from band to band.
  let metres = 0
  // The cloth of the last step near the wrist, kept for the bands that follow it.
  let sleeve: GarmentMaterial | null = null
  for (const band of info.bands) {
    // A band without rows is skipped and doesn't move the pattern on.
    if (band.y1 <= band.y0) continue
    const rect = bandRect(region, band)
    // Beyond the wrist, a step leaves its cloth in `sleeve`, and skin bands after it are filled
    // with a flat shade of that cloth, without shading or details. So bands must come in order
    // down the arm. Without such a step the skin is painted as usual.
    if (key === 'forearm' && band.x0 > WRIST) {
      // Past its end a sleeve narrows to the wrist: there one looks into it, and sees no skin.
      if (band.type === 'step') sleeve = material(band.stack[0])
      else if (sleeve && band.stack[0] === 'skin') {
        fill(ctx, shadeColor(sleeve.color, -0.5), rect.x, rect.y, rect.w, rect.h)
        continue
      }
    }
    // Pixels per metre around the body: 128 pixels around 0.5 m make 256. The lower limits here
    // and below keep a tiny measure from blowing up the scale.
    const across = region.w / Math.max(0.05, band.circ)
    const along = rect.h / Math.max(0.001, band.phys)
    // Patterns are centred on the middle column, the front of the trunk.
    const originX = region.x + region.w / 2
    // Moves the origin up by the length already painted: after 0.3 m at 200 pixels per metre it
    // lies 60 pixels above this band, so the pattern meets the previous one even if their scales
    // differ.
    const originY = rect.y - metres * along
    const outer = material(band.stack[0])
    const cover = (area: Rect, cloth: GarmentMaterial) =>
      fillMaterial(ctx, area, cloth, across, along, originX, originY)

    cover(rect, outer)
    // The edge of a garment gets one flat shade, which hides the pattern just laid down.
    if (band.type === 'step' && outer.kind !== 'skin') {
      fill(ctx, shadeColor(outer.color, -0.3), rect.x, rect.y, rect.w, rect.h)
    }

    const wedge = openingWedge(info, band, outer)
    if (wedge) {
      const under = material(band.stack[1])
      // One pixel for each 128 of width, so 256 gives 2.
      const edge = Math.max(1, Math.round(region.w / 128))
      markSmoothCut(ctx)
      // Whole texels, as they shine: half covered ones hang from a dark coat like a fringe.
      for (let j = 0; j < rect.h; j++) {
        const opening = { ...wedgeSpan(wedge, j, rect.h), y: rect.y + j, h: 1 }
        // The edge goes on from row to row, or a lapel looks frayed.
        const beside = [j - 1, j, j + 1].map(row => wedgeSpan(wedge, row, rect.h))
        // Takes the widest of this row and its two neighbours: widths of 10, 11 and 12 give an
        // edge around 12.
        const { x, w } = beside.reduce((a, b) => (b.w > a.w ? b : a))
        // Drawn wider than the opening and before it, so that only a border on both sides is left
        // once the layer below covers the middle.
        fill(ctx, shadeColor(outer.color, -0.35), x - edge, opening.y, w + 2 * edge, 1)
        cover(opening, under)
      }
    }

    const skin = outer.kind === 'skin'
    // A head is shaded by age: with the default of 0.35 the strength is 0.6. Other skin and
    // clothes follow the person's settings.
    const strength =
      skin && key === 'head'
        ? 0.25 + (spec.face.age ?? 0.35)
        : skin
          ? spec.shading.skin
          : spec.shading.clothes
    // Comes before the details, so that seams and buttons keep their own colours.
    shadeBand(ctx, info, rect, strength, spec.body.sex, skin)
    // Details are placed by their position on the whole part; the clip cuts off what falls outside
    // this band.
    clipped(ctx, rect, () => paintGarmentDetails(ctx, info, band, rect, outer, mats, spec))
    metres += band.phys
  }
}

/**
 * The opening of a jacket within one band, in atlas pixels, centred on `cx`.
 */
export interface Wedge {
  cx: number
  /** Half widths at the band's top and bottom edge. */
  h0: number
  h1: number
}

/** What an open jacket shows of the layer below: a V under lapels and coats, nearly a strip under others. */
export function openingWedge(
  info: SegmentPaintInfo,
  band: PaintBand,
  material: GarmentMaterial,
): Wedge | null {
  // Only the trunk opens, and the step at a garment's edge stays closed.
  if (!material.open || info.key !== 'torso' || band.type === 'step') return null
  const { x, w } = info.region
  const wide = material.style === 'blazer' || material.garment === 'coat'
  // Half the opening at a position along the trunk. In a region 256 wide, a coat goes from 14
  // pixels at 1.35 to almost 40 at 1.95, other jackets from 14 at 1.6 to almost 22 at 2.
  const half = (at: number) =>
    (0.055 + (wide ? 0.1 * smoothstep(1.35, 1.95, at) : 0.03 * smoothstep(1.6, 2, at))) * w
  return { cx: x + w / 2, h0: half(band.x0), h1: half(band.x1) }
}

/** The whole texels that a wedge opens on row `j` of its band, which has `rows` of them. */
export function wedgeSpan({ cx, h0, h1 }: Wedge, j: number, rows: number): { x: number; w: number } {
  // Measured at the middle of the row.
  const half = lerp(h0, h1, (j + 0.5) / rows)
  const x = Math.round(cx - half)
  // Rounds both edges and not the width: a centre of 64 with a half of 5.3 runs from 59 to 69,
  // which is 10 texels.
  return { x, w: Math.round(cx + half) - x }
}

/** Cloth at its size in life. Scales are in pixels per metre; the pattern starts at the origin. */
export function fillMaterial(
  ctx: Context2D,
  { x, y, w, h }: Rect,
  { pattern, color, color2, scale }: GarmentMaterial,
  across: number,
  along: number,
  originX: number,
  originY: number,
): void {
  if (!pattern || pattern === 'solid') {
    fill(ctx, color, x, y, w, h)
    return
  }
  const tile = patternTile(pattern, color, color2 || color, scale || 1)
  // Metres per pixel of the tile: 0.1 m on 50 pixels is 0.002, and at 256 atlas pixels per metre
  // each tile pixel is drawn 0.512 wide.
  const metres = tile.meters / tile.canvas.width
  const cloth = ctx.createPattern(tile.canvas, 'repeat')!
  // Both directions have their own scale, so the cloth keeps its proportions on the body even
  // where the atlas is stretched.
  cloth.setTransform({ a: across * metres, b: 0, c: 0, d: along * metres, e: originX, f: originY })
  ctx.fillStyle = cloth
  ctx.fillRect(x, y, w, h)
}

// ----------------------------------------------------------------------------- seams, buttons, laces

const { round, min, max } = Math

/** Styles that close in front, and how far apart their buttons sit along the trunk. */
const BUTTONS = new Map([
  ['shirt', 0.14],
  ['blazer', 0.28],
  ['mid', 0.28],
  ['long', 0.28],
])
/** Of a hoodie, in fractions along the trunk. */
const POCKET = { from: 0.8, to: 1.25 }
const ZIPPED = new Set(['bomber', 'hoodie'])
const RIBBED = new Set(['sweater', 'bomber', 'hoodie', 'hazmat'])

/**
 * Draws the small marks of a garment on one band. `u` runs around the part from 0 to 1 with the
 * front at 0.5, `p` along the part's chain. Marks have fixed places on the chain, so a part split
 * into other bands still shows them in the same spots. The caller must clip to the band, since
 * some marks reach past it.
 */
export function paintGarmentDetails(
  ctx: Context2D,
  info: SegmentPaintInfo,
  band: PaintBand,
  rect: Rect,
  material: GarmentMaterial,
  mats: GarmentMaterials,
  _spec: CharacterSpec,
): void {
  const { region, key } = info
  const { kind, style = '', color, color2, open } = material
  const { x0, x1 } = band
  const [low, high] = [min(x0, x1), max(x0, x1)]
  const { x, w } = region
  const bottom = rect.y + rect.h
  const middle = round(x + w / 2)

  const dark = (k: number) => shadeColor(color, k)
  const mix = (other: Colour, k: number) => mixColor(color, other, k)
  const column = (u: number) => round(x + u * w)
  // Turns a chain position into a row: on a band from 0.8 to 1, 0.9 lies halfway down. Positions
  // outside the band give rows outside it. A band without length divides by 1 instead of 0.
  const row = (p: number) => rect.y + ((p - x0) / (x1 - x0 || 1)) * rect.h
  // Both ends count, so a mark on a border belongs to both bands and each draws its share.
  const covers = (p: number) => low <= p && p <= high
  const box = (c: Colour, left: number, top: number, width: number, height: number) =>
    fill(ctx, c, left, top, width, height)
  const vertical = (u: number, c: Colour) => box(c, column(u), rect.y, 1, rect.h)
  const tube = band.type === 'tube'

  if (kind === 'fabric' && tube) {
    const seam = mix(color2 || '#ffffff', 0.35)
    if (style === 'jeans' && (key === 'thigh' || key === 'shin')) {
      vertical(0.25, seam)
      vertical(0.75, seam)
    }
    if (style === 'jeans' && key === 'pelvis') {
      if (covers(0.7) || covers(1)) vertical(0.5, dark(-0.3))
      ctx.strokeStyle = seam
      ctx.lineWidth = 1
      for (const u of [0.08, 0.92]) {
        const [a, b] = [round(row(0.85)), round(row(0.5))]
        // The half pixel puts a line of width 1 on whole pixels instead of across two.
        ctx.strokeRect(column(u) - round(0.06 * w) + 0.5, min(a, b) + 0.5, round(0.12 * w), Math.abs(b - a))
      }
    }

    const step = BUTTONS.get(style)
    if (step && key === 'torso' && !open) {
      vertical(0.5, dark(-0.3))
      // Counted from 0.9 for the whole trunk and not per band, so the spacing holds across
      // borders: a shirt has buttons at 0.9, 1.04, 1.18 and so on.
      for (let p = 0.9; p < 2; p += step) {
        if (!covers(p)) continue
        const y = round(row(p))
        if (style === 'shirt') box(mix('#ffffff', 0.6), middle + 1, y, 1, 1)
        else if (style === 'blazer') box(dark(-0.5), middle + 1, y, 1, 1)
        else for (const left of [column(0.47), column(0.53) - 1]) box(dark(-0.5), left, y, 2, 2)
      }
    }
    if (ZIPPED.has(style) && key === 'torso' && !open) vertical(0.5, mix('#c0c0c0', 0.5))
    if (style === 'hoodie' && key === 'torso' && high >= POCKET.from && low <= POCKET.to) {
      // each band paints its own share of it
      const [a, b] = [row(POCKET.to), row(POCKET.from)].map(y => clamp(round(y), rect.y, bottom))
      const [left, right] = [column(0.4), column(0.4) + round(0.2 * w)]
      // The zip parts the pocket: open, a half hangs on either side.
      const wedge = openingWedge(info, band, material)
      // Uses the wider end of the wedge for the whole band, so that no part of the pocket lies in
      // the opening.
      const gap = wedge ? Math.ceil(max(wedge.h0, wedge.h1)) : 0
      const half = (from: number, to: number) => box(dark(-0.15), from, min(a, b), to - from, Math.abs(b - a))
      half(left, middle - gap)
      half(middle + gap, right)
    }
    if (style === 'hazmat' && (key === 'torso' || key === 'head')) {
      // Half of the front strip: 256 wide gives 7, so the strip has 14 columns. It never gets
      // narrower than 4.
      const half = max(2, round(0.028 * w))
      box(dark(-0.12), middle - half, rect.y, 2 * half, rect.h)
      box(dark(-0.5), middle + half - 1, rect.y, 1, rect.h)
      box(mix('#ffffff', 0.35), middle - half, rect.y, 1, rect.h)
    }
    if (RIBBED.has(style)) {
      const edge = ribbedEdge(key, material)
      if (edge && high >= edge.at - edge.half && low <= edge.at + edge.half) {
        ctx.save()
        ctx.globalAlpha = 0.35
        // Every second column, laid thinly over the cloth, so the colour below still shows.
        for (let c = 0; c < w; c += 2) box(dark(-0.3), x + c, rect.y, 1, rect.h)
        ctx.restore()
      }
    }
  }

  if (kind === 'belt' && tube && high > 0.9 && low < 1) {
    const [a, b] = [round(row(1)), round(row(0.9))]
    // The belt's first and last row, both included: rows 40 and 46 give 40 to 45. They may lie in
    // different bands, so each edge is drawn only where it falls inside this one.
    const [first, last] = [min(a, b), max(a, b) - 1]
    const top = max(rect.y, first)
    const rows = min(bottom, last + 1) - top
    // Rounding can leave a band no row of the belt.
    if (rows >= 1) {
      const edge = dark(-0.4)
      for (const y of [first, last]) if (y >= rect.y && y < bottom) box(edge, x, y, w, 1)
      for (const u of [0.2, 0.8, 0.02, 0.98]) box(edge, column(u), top, 1, rows)
      const half = max(3, round(0.035 * w))
      box('#c8b070', middle - half, top, 2 * half, rows)
      box('#6e5a2a', middle - half + 1, top + 1, 2 * half - 2, max(1, rows - 2))
      box('#d8c080', middle, top, 1, rows)
    }
  }

  if (kind === 'shoes' && tube) {
    const laces = (c: Colour, every: number) => {
      for (let y = rect.y; y < bottom; y += every) box(c, middle - 2, y, 4, 1)
    }
    // Only bands wholly inside this stretch of the foot get laces.
    if (key === 'foot' && x0 > 0.35 && x1 < 0.8) laces(mix(color2 || '#222222', 0.5), 2)
    if (key === 'shin' && (style === 'boots' || style === 'tallBoots')) laces(mix('#000000', 0.45), 3)
  }

  if (kind === 'gloves' && style === 'fingerless' && key === 'hand' && x1 > FINGERLESS_CUT) {
    // Skin starts at the cut, or at the band's top if that lies beyond it: on a band from 0.58 to
    // 0.78 the lower half is bare.
    const top = max(rect.y, round(row(max(FINGERLESS_CUT, x0))))
    box(mats.skin.color, x, top, w, bottom - top)
  }
}

/** Where the knitted hem or cuff of a garment lies on the part's chain. */
function ribbedEdge(
  key: SegmentPaintInfo['key'],
  { garment, style, sleeves }: GarmentMaterial,
): { at: number; half: number } | null {
  if (key === 'torso' || key === 'pelvis') {
    // Tops have their hem at 1.06; of the other garments, a bomber ends at 0.82 and the rest at
    // 0.66.
    if (garment !== 'top') return { at: style === 'bomber' ? 0.82 : 0.66, half: 0.12 }
    return style === 'hazmat' ? null : { at: 1.06, half: 0.12 }
  }
  if (key !== 'upperarm' && key !== 'forearm') return null
  const known = garment === 'top' && sleeves && Object.hasOwn(SLEEVE_ENDS, sleeves)
  // Cuffs follow the sleeve length of a top. Any other garment, or an unknown length, counts as
  // long.
  return { at: known ? SLEEVE_ENDS[sleeves] : SLEEVE_ENDS.long, half: 0.06 }
}

// ----------------------------------------------------------------------- what lies beside the body

/** Paints what a geometry step asked for. */
export function drawPaintJob(ctx: Context2D, job: PaintJob, mats: GarmentMaterials): void {
  switch (job.kind) {
    case 'hair':
      paintHairStrands(ctx, job.rect, job.color, job.curls)
      break
    case 'solid': {
      const { x, y, w, h } = job.rect
      // The job's own colour goes first, then that of the named garment, then grey.
      fill(ctx, job.color ?? mats[job.mat ?? '']?.color ?? '#555', x, y, w, h)
      break
    }
    case 'hatParts':
      for (const part of job.parts) paintHatPart(ctx, part)
      break
    case 'mask':
      paintMaskTexture(ctx, job)
      break
    case 'fabric': {
      const material = mats[job.mat]
      // Nothing is painted for a garment that isn't worn.
      if (!material) break
      const { x, y, w, h } = job.rect
      const across = w / max(0.05, job.circ)
      const along = h / max(0.01, job.len)
      fillMaterial(ctx, job.rect, material, across, along, x + w / 2, y)
      // The last row is a darker hem.
      fill(ctx, shadeColor(material.color, -0.3), x, y + h - 1, w, 1)
    }
  }
}

/** Locks that fall along the rows, with one band of light across them. */
export function paintHairStrands(ctx: Context2D, rect: Rect, color: Colour, curls = false): void {
  const width = round(rect.w)
  const height = round(rect.h)
  if (width < 1 || height < 1) return
  // Seeded from colour and place, so painting the same hair again gives the same locks. The order
  // of the draws matters too: all strands first, then all gloss.
  const g = rngOf([color, rect.x, rect.y].join('|'))
  const strand = Array.from({ length: width }, () => (g() - 0.5) * 0.5)
  const gloss = Array.from({ length: width }, () => 0.4 + 0.6 * g())
  const [red, green, blue] = hexToRgb(color)
  const image = ctx.createImageData(width, height)
  const { data } = image
  for (let r = 0; r < height; r++) {
    const t = (r + 0.5) / height
    // Darker at the roots, 0.78 rising to 1 within the first 12 percent, and down to 0.85 at the
    // tips.
    const shade = (0.78 + 0.22 * smoothstep(0, 0.12, t)) * (1 - 0.15 * smoothstep(0.75, 1, t))
    // Strongest at 32 percent of the way down with 55, and about 20 a tenth farther on.
    const shine = 55 * Math.exp(-(((t - 0.32) / 0.1) ** 2))
    for (let c = 0; c < width; c++) {
      // Sways the strands sideways by up to one pixel. The remainder is taken twice because a
      // shift to the left can go below 0: at column 0 of 64, -1 becomes 63, so the strands run on
      // across the seam.
      const s = (((c + round(1.3 * Math.sin(7 * t + 0.45 * c)) + width) % width) + width) % width
      let b = 1 + strand[s]
      if (curls) {
        // Makes 22 ringlets across the width, whatever it is in pixels.
        const ringlet = (22 * c) / width
        const a = 0.5 + 0.5 * Math.sin(38 * t + 1.9 * Math.floor(ringlet))
        // Distance from a centre line that swings from side to side on the way down. Close to it
        // the hair is lighter, far from it darker.
        const d = Math.abs((ringlet % 1) - a)
        b = 1 + 0.3 * strand[s] + (d < 0.18 ? 0.22 : d > 0.38 ? -0.3 : 0)
      }
      b *= shade
      const h = shine * gloss[s]
      const i = 4 * (r * width + c)
      // The pixel array clamps, so a bright strand under the shine stops at 255.
      data[i] = red * b + h
      data[i + 1] = green * b + 0.92 * h
      data[i + 2] = blue * b + 0.8 * h
      // New image data is transparent, so each pixel has to be made opaque.
      data[i + 3] = 255
    }
  }
  writePixels(ctx, image, round(rect.x), round(rect.y))
}
