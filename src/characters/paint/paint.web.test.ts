/*
 * Paints whole characters and checks the colours of single texels. `peindre` changes a plain male
 * sheet, builds a body from it, paints the atlas and hands back readers for the pixels, so a test
 * can compare variants as hex strings. Regions are addressed by fractions: 0.5 across the torso is
 * the front, while 0 and 1 meet at the back. The face tests go through `visage`, which finds
 * texels of the head by azimuth and height instead. The last tests run `drawPaintJob` on a small
 * canvas and blend a reference picture into the head.
 */
import { describe, expect, it } from 'vitest'
import { canvas2d, readPixels } from '../../shared/canvas'
import { hexToRgb, mixColor, rgbToHex, shadeColor } from '../../shared/colours'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { FACE_LANDMARKS } from '../body/template'
import { essaiCorps } from '../dev/essai-corps'
import { createDefaultSpec } from '../spec'
import type { AtlasRegion, CharacterSpec, OutfitSpec, PaintInputs, PaintJob } from '../types'
import { type AtlasCanvas, fill } from './brush'
import { paintFace } from './face'
import { drawPaintJob, openingWedge, paintAtlas, repaintTorso } from './paint'

/** A plain man in flat colours, changed by `change`. */
function peindre(change: (spec: CharacterSpec) => void, more: Partial<PaintInputs> = {}, size = 256) {
  const spec = createDefaultSpec('male')
  spec.id = 'KZV-TEST00'
  spec.body.skin = '#c08060'
  // With no shading, flat areas keep the exact colour of the sheet, so tests can ask for `#2040c0`
  // itself and not a range.
  spec.shading = { skin: 0, clothes: 0 }
  Object.assign(spec.outfit.top, { style: 'tshirt', color: '#2040c0', pattern: 'solid' })
  // Runs after the defaults, so a test can override them, and before the body is built, because
  // `essaiCorps` takes the same sheet.
  change(spec)
  const corps = essaiCorps(spec, size)
  // `more` is spread last, so its fields replace the ones built here: a test can pass its own
  // `mats`, `badge` or `faceRef`.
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
    // Four bytes a texel, row by row, in an atlas `size` wide: at 256, texel (3, 2) starts at byte
    // 4 * (2 * 256 + 3) = 2060. The slice of three leaves alpha out.
    const i = 4 * (Math.floor(y) * size + Math.floor(x))
    return rgbToHex(data.slice(i, i + 3))
  }
  /** At a fraction around the part and along its rows. */
  const at = ({ x, y, w, h }: AtlasRegion, u: number, v: number) => pixel(x + u * w, y + v * h)
  return { inputs, canvas, texture, data, pixel, at, regions: corps.atlas.regions }
}

// Each run builds its own sheet, body and canvas, so equal bytes mean that chance in the painting
// falls out alike for the same sheet.
it('the same sheet gives the same pixels, and every seam repeats', () => {
  const a = peindre(spec => Object.assign(spec.face, { beard: 'stubble', age: 0.8 }))
  const b = peindre(spec => Object.assign(spec.face, { beard: 'stubble', age: 0.8 }))
  expect(a.data).toEqual(b.data)
  for (const { x, y, w, h, pad } of Object.values(a.regions)) {
    // The `pad` columns past the right edge must repeat the part's first columns, since the part
    // closes round on itself. The middle row stands for the others.
    for (let c = 0; c < pad; c++) expect(a.pixel(x + w + c, y + h / 2)).toBe(a.pixel(x + c, y + h / 2))
  }
})

describe('clothes', () => {
  // Returns the change itself, so the open and the closed coat differ in nothing but `open`.
  const coat = (open: boolean) => (spec: CharacterSpec) => {
    Object.assign(spec.outfit.coat, { type: 'long', open, color: '#303030', pattern: 'solid' })
  }

  it('an open coat shows the shirt in a wedge that widens upwards', () => {
    const open = peindre(coat(true))
    const closed = peindre(coat(false))
    const { torso } = open.regions
    // The front shows the shirt's blue at 0.5, while 0.2 is far enough round to be coat again.
    expect(open.at(torso, 0.5, 0.6)).toBe('#2040c0')
    expect(open.at(torso, 0.2, 0.6)).toBe('#303030')
    expect(closed.at(torso, 0.4, 0.6)).toBe('#303030')
    expect(open.canvas.decoupeLissee).toBe(true)
    expect(closed.canvas.decoupeLissee).toBeUndefined()

    const { paint } = open.inputs.body
    const band = paint.torso!.bands.findLast(({ type }) => type === 'tube')!
    const wedge = openingWedge(paint.torso!, band, open.inputs.mats.coat)!
    // The wedge is larger at its `h1` end than at `h0`, and the same band gives no wedge at all on
    // the pelvis.
    expect(wedge.h1).toBeGreaterThan(wedge.h0)
    expect(openingWedge(paint.pelvis!, band, open.inputs.mats.coat)).toBeNull()
  })

  it('an open hoodie has half of its pocket on either side of the shirt', () => {
    const { inputs, pixel } = peindre(spec =>
      Object.assign(spec.outfit.jacket, { type: 'hoodie', open: true, color: '#808080' }),
    )
    const { region, bands } = inputs.body.paint.torso!
    // Picks the tube band whose stretch contains axis position 1; the pocket is then read along
    // the middle row of that band.
    const { y0, y1 } = bands.find(({ type, x0, x1 }) => type === 'tube' && x0 <= 1 && x1 >= 1)!
    const across = (u: number) => pixel(region.x + u * region.w, region.y + (y0 + y1) / 2)
    const pocket = shadeColor('#808080', -0.15)
    // The two samples lie 0.09 and 0.085 from the centre, one on each side; the three below lie
    // within 0.03 of it, where the opening must have cut the pocket away.
    expect([0.41, 0.585].map(across)).toEqual([pocket, pocket])
    expect([0.47, 0.5, 0.53].map(across)).not.toContain(pocket)
  })

  it.each<[string, Partial<Record<keyof OutfitSpec, object>>, 'torso' | 'pelvis' | 'thigh' | 'shin', string]>(
    [
      ['the buttons of a shirt', { top: { style: 'shirt' } }, 'torso', mixColor('#2040c0', '#ffffff', 0.6)],
      ['those of a long coat', { coat: { type: 'long', open: false, color: '#808080' } }, 'torso', '#404040'],
      ['a zip', { jacket: { type: 'bomber', open: false, color: '#404040' } }, 'torso', '#808080'],
      ['a buckle', { belt: { enabled: true } }, 'pelvis', '#c8b070'],
      [
        'the seams of jeans',
        { bottom: { type: 'jeans', color: '#000000', color2: '#c8c8c8' } },
        'thigh',
        '#464646',
      ],
      ['laces', { shoes: { type: 'boots', color: '#c8c8c8' } }, 'shin', '#6e6e6e'],
    ],
  )('shows %s', (_, worn, part, colour) => {
    // The belt is taken off first so that its buckle can't add to another row's count; the
    // buckle's own row puts it back on.
    const { data, regions } = peindre(({ outfit }) => {
      outfit.belt.enabled = false
      for (const [item, fields] of Object.entries(worn))
        Object.assign(outfit[item as keyof OutfitSpec], fields)
    })
    const { x, y, w, h } = regions[part]
    // Turns a running number within the region into a byte offset in the 256 wide atlas: with `w`
    // = 40, number 85 is row 2, column 5.
    const texel = (n: number) => 4 * ((y + Math.floor(n / w)) * 256 + x + (n % w))
    const colours = Array.from({ length: w * h }, (_, n) => rgbToHex(data.slice(texel(n), texel(n) + 3)))
    const count = colours.filter(c => c === colour).length
    // More than three texels prove that the detail is there; less than a tenth of the region
    // proves that it stayed a detail and didn't flood the part.
    expect(count).toBeGreaterThan(3)
    expect(count).toBeLessThan(0.1 * w * h)
  })

  it('repainting the torso changes nothing', () => {
    const { inputs, canvas, data } = peindre(coat(true))
    const { atlas, body, mats, spec } = inputs
    // Paints over a canvas that is already finished, so the torso has to cover its old pixels
    // completely and draw the same chances again.
    repaintTorso(canvas, { atlas, parts: body.parts, mats, spec })
    expect(readPixels(canvas).data).toEqual(data)
  })

  it("a long sleeve ends dark round the hand, and bare arms don't", () => {
    const end = (sleeves: string) => {
      const { at, regions } = peindre(spec => Object.assign(spec.outfit.top, { sleeves }))
      // Reads the red channel alone. Skin has 0xc0 and the shirt 0x20, so a long sleeve must end
      // darker than its own cloth, and a bare arm must stay well above both.
      return Number.parseInt(at(regions.forearm, 0.3, 0.97).slice(1, 3), 16)
    }
    expect(end('long')).toBeLessThan(0x20)
    expect(end('short')).toBeGreaterThan(0x80)
  })

  it('a material that is missing is painted as skin', () => {
    const { inputs } = peindre(() => {})
    // Copies the materials without `top`; the shirt is still on the sheet, but the painter finds
    // no material for it and falls back to the skin colour.
    const { top: _, ...mats } = inputs.mats
    const { at, regions } = peindre(() => {}, { mats })
    expect(at(regions.torso, 0.3, 0.5)).toBe('#c08060')
  })

  it('fingerless gloves leave the fingers bare', () => {
    const gloves = (type: string) => (spec: CharacterSpec) =>
      Object.assign(spec.outfit.gloves, { type, color: '#104010' })
    // The share of the hand's texels with more green than red. The glove `#104010` counts (0x40
    // over 0x10) and the skin `#c08060` doesn't (0x80 under 0xc0), so 1 is fully gloved and 0 is
    // bare.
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
    expect(half).toBeGreaterThan(0.15)
    expect(half).toBeLessThan(0.9)
  })

  it('shoes stand on a sole of their second colour', () => {
    const { at, regions } = peindre(spec =>
      Object.assign(spec.outfit.shoes, { type: 'boots', color: '#604020', color2: '#e010e0' }),
    )
    // The sole's magenta is far from the brown of the boot, so a match can't come from shading of
    // the upper.
    expect(at(regions.foot, 0.01, 0.5)).toBe('#e010e0')
    expect(at(regions.foot, 0.45, 0.3)).not.toBe('#e010e0')
  })
})

describe('the face', () => {
  const { chinT, mouthT, eyeT, browT, eyeTheta } = FACE_LANDMARKS

  /** The colour that the head's mesh shows at an azimuth and a height. */
  function visage(change: (spec: CharacterSpec) => void) {
    // A larger atlas than elsewhere, so that pupils, lids and lips cover enough texels to be hit
    // by their landmarks.
    const { inputs, pixel } = peindre(change, {}, 1024)
    const { head } = inputs.body.parts
    const { x, y, w } = head.region
    // Spreads the azimuth from -π to π over the centres of the first and last columns: the ends
    // give `x + 0.5` and `x + w - 0.5`, and 0 gives the middle of the region.
    return (theta: number, t: number) => pixel(x + 0.5 + (theta / TAU + 0.5) * (w - 1), y + head.tToY(t))
  }

  it('has eyes, brows and lips at their landmarks, on both sides', () => {
    const at = visage(({ face, hair }) => {
      Object.assign(face, { eyeColor: '#208020', lipColor: '#c02020' })
      hair.color = '#505050'
    })
    // The sign mirrors each azimuth, so both halves of the face are held to the same colours.
    for (const e of [-1, 1]) {
      expect(at(e * (eyeTheta - 0.09), eyeT)).toBe('#e6e1d8')
      // Between pupil and white every texel of the iris has something of either.
      const [red, green] = hexToRgb(at(e * (eyeTheta + 0.01), eyeT - 0.015))
      // The pure iris `#208020` has 96 more green than red, so a lead above 50 means that it makes
      // up over half of the mixture.
      expect(green - red).toBeGreaterThan(50)
      expect(at(e * eyeTheta, eyeT + 0.024)).toBe(shadeColor('#c08060', -0.6))
      // Brows follow the hair, darkened by a fifth: 0x50 is 80, and 0x40 is 64.
      expect(at(e * eyeTheta, browT + 0.01)).toBe('#404040')
      expect(at(e * 0.1, mouthT - 0.018)).toBe(mixColor('#c02020', '#c08060', 0.55))
    }
  })

  it('grows old above a turtleneck, not on it', () => {
    const neck = (style: string) => {
      // Paints one head at each age; the sheets are otherwise equal, so a differing texel can only
      // come from age.
      const [young, old] = [0.3, 1].map(age =>
        visage(({ face, outfit }) => {
          face.age = age
          Object.assign(outfit.top, { style })
        }),
      )
      // One differing height out of four is enough to count as aged. For the turtleneck the answer
      // must be false, so all four have to match.
      return [-0.01, -0.005, 0, 0.005].some(t => young(0.2, t) !== old(0.2, t))
    }
    expect(neck('tshirt')).toBe(true)
    expect(neck('turtleneck')).toBe(false)
  })

  it('grows a beard on the chin, but not through a collar that covers it', () => {
    const { inputs } = peindre(spec => Object.assign(spec.face, { beard: 'full', beardColor: '#000000' }))
    const { head } = inputs.body.parts
    const chin = (stack: string[]) => {
      // Overwrites the stacks of the shared head in place. That is harmless between calls because
      // each call sets every band again before it paints.
      for (const band of head.paintInfo!.bands) band.stack = stack
      const { ctx } = canvas2d(256, 256)
      // White ground: a texel that the face painter leaves alone reads 255, and one under the
      // black beard reads 0.
      fill(ctx, '#ffffff', 0, 0, 256, 256)
      paintFace(ctx, head, inputs.spec, rng(1))
      const { x, y, w } = head.region
      return ctx.getImageData(x + w / 2, y + head.tToY(chinT + 0.03), 1, 1).data[0]
    }
    expect(chin(['skin'])).toBe(0)
    expect(chin(['top', 'skin'])).toBe(255)
  })
})

describe('the marking of a hazmat suit', () => {
  // Counts dark torso texels between two fractions of its width. The suit's red is 0xf0 and the
  // coat's is 0xc0, both far above 40, so what counts is the marking.
  const ink = ({ data, regions: { torso } }: ReturnType<typeof peindre>, from: number, to: number) => {
    let n = 0
    for (let y = torso.y; y < torso.y + torso.h; y++) {
      for (let x = torso.x + from * torso.w; x < torso.x + to * torso.w; x++) {
        // `x` may start on a fraction of a texel; stepping by 1 and flooring still visits each
        // column no more than once.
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
    expect(ink(plain, 0, 0.2)).toBeGreaterThan(15)
    // The ranges 0.53 to 0.8 and 0.2 to 0.47 mirror each other about the front. The number may add
    // ink to the first alone, and the second must keep its exact count.
    expect(ink(numbered, 0.53, 0.8)).toBeGreaterThan(ink(plain, 0.53, 0.8) + 8)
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
    expect(ink(covered, 0, 1)).toBe(0)
  })
})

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
  // `coat` is the one material known here, so the job that names `cape` must leave the white
  // ground as it is.
  drawPaintJob(ctx, job, { coat: { id: 'coat', kind: 'fabric', color: '#102030' } })
  const { data } = readPixels(canvas)
  // On a canvas 16 wide, texel 36 is row 2, column 4, inside the 8 by 8 rectangle; texel 12 is row
  // 0, column 12, outside it, and must stay white.
  expect(rgbToHex(data.slice(4 * 36, 4 * 36 + 3))).toBe(colour)
  expect(rgbToHex(data.slice(4 * 12, 4 * 12 + 3))).toBe('#ffffff')
})

it('a reference picture is mixed in half and half, where it has pixels', () => {
  const { canvas: image, ctx } = canvas2d(36, 12)
  ctx.fillStyle = '#ffffff'
  // Fills the left half only; the right half stays transparent.
  ctx.fillRect(0, 0, 18, 12)
  const plain = peindre(() => {})
  const off = peindre(() => {}, { faceRef: { mode: 'off', image } })
  const mixed = peindre(() => {}, { faceRef: { mode: 'mix', image } })
  expect(off.data).toEqual(plain.data)
  const { head } = plain.regions
  const i = 4 * ((head.y + 30) * 256 + head.x + 10)
  for (let k = 0; k < 3; k++) {
    // Half and half with white: a channel of 192 should become 223.5, so a difference of 1 leaves
    // room for rounding.
    expect(Math.abs(mixed.data[i + k] - (plain.data[i + k] + 255) / 2)).toBeLessThanOrEqual(1)
  }
  // At 0.8 across, the picture is transparent, so the painted face must come through unchanged.
  expect(mixed.at(head, 0.8, 0.4)).toBe(plain.at(head, 0.8, 0.4))
})
