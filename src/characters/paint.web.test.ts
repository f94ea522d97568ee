/*
 * Paints whole characters at 256 pixels and compares single pixels, or counts of them, with the
 * colours that were asked for. One helper sets up a plain spec, lets the test change it, builds
 * the body and paints its atlas; most tests read the result through the samplers it returns. The
 * last two groups of checks run single paint jobs on a small canvas and mix a reference picture
 * into the head.
 */
import { describe, expect, it } from 'vitest'
import { canvas2d, readPixels } from '../shared/canvas'
import type { AtlasCanvas } from './brush'
import { rgbToHex } from './colours'
import { essaiCorps } from './essai-corps'
import { drawPaintJob, openingWedge, paintAtlas, repaintTorso } from './paint'
import { createDefaultSpec } from './spec'
import type { AtlasRegion, CharacterSpec, PaintInputs, PaintJob } from './types'

/** A plain man in flat colours, changed by `change`, painted at 256. */
function peindre(change: (spec: CharacterSpec) => void, more: Partial<PaintInputs> = {}) {
  const spec = createDefaultSpec('male')
  spec.id = 'KZV-TEST00'
  spec.body.skin = '#c08060'
  // Without shading a painted pixel keeps the exact colour of its material, so tests can compare
  // hex strings.
  spec.shading = { skin: 0, clothes: 0 }
  Object.assign(spec.outfit.top, { style: 'tshirt', color: '#2040c0', pattern: 'solid' })
  // The change comes after the plain values, which it may override, and before the body is built
  // from the spec.
  change(spec)
  const corps = essaiCorps(spec, 256)
  const inputs: PaintInputs = {
    atlas: corps.atlas,
    body: corps,
    extras: [],
    mats: corps.garments.mats,
    spec,
    badge: '',
    geometry: corps.gb.build(),
    ...more,
  }
  const texture = paintAtlas(inputs)
  const canvas = texture.image as AtlasCanvas
  const { data } = readPixels(canvas)
  const pixel = (x: number, y: number) => {
    // Four bytes a pixel in rows of 256: pixel (3, 2) starts at 4 * (2 * 256 + 3) = 2060.
    const i = 4 * (Math.floor(y) * 256 + Math.floor(x))
    return rgbToHex(data.slice(i, i + 3))
  }
  /** At a fraction around the part and along its rows. */
  const at = ({ x, y, w, h }: AtlasRegion, u: number, v: number) => pixel(x + u * w, y + v * h)
  return { inputs, canvas, texture, data, pixel, at, regions: corps.atlas.regions }
}

it('the same sheet gives the same pixels, and every seam repeats', () => {
  const a = peindre(spec => Object.assign(spec.face, { beard: 'stubble', age: 0.8 }))
  const b = peindre(spec => Object.assign(spec.face, { beard: 'stubble', age: 0.8 }))
  expect(a.data).toEqual(b.data)
  for (const { x, y, w, h, pad } of Object.values(a.regions)) {
    // The columns just right of a region repeat its first ones, so that sampling across the seam
    // meets the same colours. Each is checked at half height.
    for (let c = 0; c < pad; c++) expect(a.pixel(x + w + c, y + h / 2)).toBe(a.pixel(x + c, y + h / 2))
  }
})

describe('clothes', () => {
  // Returns a change for the helper, so that the open and the closed coat differ in nothing else.
  const coat = (open: boolean) => (spec: CharacterSpec) => {
    Object.assign(spec.outfit.coat, { type: 'long', open, color: '#303030', pattern: 'solid' })
  }

  it('an open coat shows the shirt in a wedge that widens upwards', () => {
    const open = peindre(coat(true))
    const closed = peindre(coat(false))
    const { torso } = open.regions
    // Halfway across the torso's region is the middle of the chest; 0.2 lies well to the side of
    // the opening.
    expect(open.at(torso, 0.5, 0.6)).toBe('#2040c0')
    expect(open.at(torso, 0.2, 0.6)).toBe('#303030')
    expect(closed.at(torso, 0.4, 0.6)).toBe('#303030')
    expect(open.canvas.decoupeLissee).toBe(true)
    expect(closed.canvas.decoupeLissee).toBeUndefined()

    const { paint } = open.inputs.body
    // The wedge is worked out for one band of the torso, the last of type tube.
    const band = paint.torso!.bands.findLast(({ type }) => type === 'tube')!
    const wedge = openingWedge(paint.torso!, band, open.inputs.mats.coat)!
    expect(wedge.h1).toBeGreaterThan(wedge.h0)
    // The same band and coat give no wedge on the pelvis.
    expect(openingWedge(paint.pelvis!, band, open.inputs.mats.coat)).toBeNull()
  })

  it('repainting the torso changes nothing', () => {
    const { inputs, canvas, data } = peindre(coat(true))
    const { atlas, body, mats, spec } = inputs
    // It paints over the finished canvas, so anything laid on twice, or left out the second time,
    // would show as a changed byte.
    repaintTorso(canvas, { atlas, parts: body.parts, mats, spec })
    expect(readPixels(canvas).data).toEqual(data)
  })

  it('a material that is missing is painted as skin', () => {
    const { inputs } = peindre(() => {})
    // Takes the shirt's material out of the list while the spec still wears the shirt.
    const { top: _, ...mats } = inputs.mats
    const { at, regions } = peindre(() => {}, { mats })
    expect(at(regions.torso, 0.3, 0.5)).toBe('#c08060')
  })

  it('fingerless gloves leave the fingers bare', () => {
    const gloves = (type: string) => (spec: CharacterSpec) =>
      Object.assign(spec.outfit.gloves, { type, color: '#104010' })
    // Share of the hand's region where green exceeds red. The glove, #104010, has 64 against 16
    // and counts; the skin, #c08060, has 128 against 192 and does not.
    const green = ({ data, regions: { hand } }: ReturnType<typeof peindre>) => {
      let n = 0
      for (let y = hand.y; y < hand.y + hand.h; y++) {
        for (let x = hand.x; x < hand.x + hand.w; x++) {
          const i = 4 * (y * 256 + x)
          if (data[i + 1] > data[i]) n++
        }
      }
      return n / (hand.w * hand.h)
    }
    expect(green(peindre(gloves('full')))).toBe(1)
    expect(green(peindre(gloves('none')))).toBe(0)
    const half = green(peindre(gloves('fingerless')))
    // Wide bounds: they only rule out a hand that is nearly bare or nearly covered.
    expect(half).toBeGreaterThan(0.15)
    expect(half).toBeLessThan(0.9)
  })

  it('shoes stand on a sole of their second colour', () => {
    const { at, regions } = peindre(spec =>
      Object.assign(spec.outfit.shoes, { type: 'boots', color: '#604020', color2: '#e010e0' }),
    )
    // The sole's colour shows at the very edge of the foot's region, and must not reach the upper
    // near its middle.
    expect(at(regions.foot, 0.01, 0.5)).toBe('#e010e0')
    expect(at(regions.foot, 0.45, 0.3)).not.toBe('#e010e0')
  })
})

describe('the marking of a hazmat suit', () => {
  // Counts dark pixels in an upright slice of the torso, from one share of its width to another.
  // Red alone decides: below 40 is ink, while the suit's own yellow has 240.
  const ink = ({ data, regions: { torso } }: ReturnType<typeof peindre>, from: number, to: number) => {
    let n = 0
    for (let y = torso.y; y < torso.y + torso.h; y++) {
      // A slice may begin between two pixels, so x can be a fraction and is rounded down before it
      // is used as an index.
      for (let x = torso.x + from * torso.w; x < torso.x + to * torso.w; x++) {
        if (data[4 * (y * 256 + Math.floor(x))] < 40) n++
      }
    }
    return n
  }
  const suit = (spec: CharacterSpec) =>
    Object.assign(spec.outfit.top, { style: 'hazmat', color: '#f0c010', tucked: false, sleeves: 'long' })

  it('has a sign on the back, and a number on the left of the chest when there is one', () => {
    const numbered = peindre(suit, { badge: '721' })
    const plain = peindre(suit)
    // The region's middle is the chest, so its first fifth lies on the back.
    expect(ink(plain, 0, 0.2)).toBeGreaterThan(15)
    // The plain suit's count is the base: the badge must add more than 8 dark pixels to this side.
    expect(ink(numbered, 0.53, 0.8)).toBeGreaterThan(ink(plain, 0.53, 0.8) + 8)
    // The mirrored slice, on the other side of the chest, must not change at all.
    expect(ink(numbered, 0.2, 0.47)).toBe(ink(plain, 0.2, 0.47))
  })

  it('is hidden by a coat', () => {
    const covered = peindre(
      spec => {
        suit(spec)
        Object.assign(spec.outfit.coat, { type: 'mid', open: false, color: '#c0c0c0', pattern: 'solid' })
      },
      { badge: '721' },
    )
    // The coat's grey has a red of 192, so a single dark pixel here would be marking that shows
    // through.
    expect(ink(covered, 0, 1)).toBe(0)
  })
})

// Cloth whose material is missing leaves the white ground as it was, whereas a solid job that
// names neither colour nor material falls back to #555555.
it.each<[string, PaintJob, string]>([
  ['cloth', { kind: 'fabric', rect: { x: 0, y: 0, w: 8, h: 8 }, mat: 'coat', circ: 1, len: 1 }, '#102030'],
  ['no cloth', { kind: 'fabric', rect: { x: 0, y: 0, w: 8, h: 8 }, mat: 'cape', circ: 1, len: 1 }, '#ffffff'],
  ['a colour', { kind: 'solid', rect: { x: 0, y: 0, w: 8, h: 8 }, color: '#aa1122' }, '#aa1122'],
  ['a material', { kind: 'solid', rect: { x: 0, y: 0, w: 8, h: 8 }, mat: 'coat' }, '#102030'],
  ['nothing named', { kind: 'solid', rect: { x: 0, y: 0, w: 8, h: 8 } }, '#555555'],
])('a paint job of %s', (_, job, colour) => {
  const { canvas, ctx } = canvas2d(16, 16)
  ctx.fillStyle = '#ffffff'
  ctx.fillRect(0, 0, 16, 16)
  drawPaintJob(ctx, job, { coat: { id: 'coat', kind: 'fabric', color: '#102030' } })
  const { data } = readPixels(canvas)
  // Pixel 36 is column 4 of row 2, inside the 8 by 8 rectangle; pixel 12 is in row 0, to the right
  // of it, and must stay white.
  expect(rgbToHex(data.slice(4 * 36, 4 * 36 + 3))).toBe(colour)
  expect(rgbToHex(data.slice(4 * 12, 4 * 12 + 3))).toBe('#ffffff')
})

it('a reference picture is mixed in half and half, where it has pixels', () => {
  const { canvas: image, ctx } = canvas2d(36, 12)
  ctx.fillStyle = '#ffffff'
  // Only the left half gets pixels; the right half stays transparent.
  ctx.fillRect(0, 0, 18, 12)
  const plain = peindre(() => {})
  const off = peindre(() => {}, { faceRef: { mode: 'off', image } })
  const mixed = peindre(() => {}, { faceRef: { mode: 'mix', image } })
  expect(off.data).toEqual(plain.data)
  const { head } = plain.regions
  const i = 4 * ((head.y + 30) * 256 + head.x + 10)
  for (let k = 0; k < 3; k++) {
    // A plain value of 192 should become (192 + 255) / 2 = 223.5; the margin of 1 allows for
    // rounding.
    expect(Math.abs(mixed.data[i + k] - (plain.data[i + k] + 255) / 2)).toBeLessThanOrEqual(1)
  }
  // This spot falls under the transparent half, where the painted face must stay as it was.
  expect(mixed.at(head, 0.8, 0.4)).toBe(plain.at(head, 0.8, 0.4))
})
