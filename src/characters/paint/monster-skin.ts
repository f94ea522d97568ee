// Spoils the painted skin and clothes of somebody who has risen: veins, sunken and clouded eyes, dirt, old blood.
import type { Texture } from 'three'
import { type Context2D, writePixels } from '../../shared/canvas'
import { hexToRgb } from '../../shared/colours'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { garmentLayers } from '../body/garments'
import { FACE_LANDMARKS } from '../body/template'
import type {
  AtlasRegion,
  BodySegment,
  CharacterSpec,
  GarmentMaterials,
  Rect,
  Rgb,
  SegmentName,
  SegmentPaintInfo,
} from '../types'
import { bandRect } from './brush'
import { EYE, faceGrid } from './face'
import { openingWedge, wedgeSpan } from './paint'

/**
 * Picked with floor(draw() * 3), like DIRT and BLOOD: a fourth entry would never be chosen, and
 * with only two, dab could be handed an undefined colour.
 */
const VEINS = ['#4f6b74', '#5d5470', '#4a5f58'].map(hexToRgb)
const BLOTCH = hexToRgb('#7d8f86')
const SOCKET = hexToRgb('#3b3443')
const HOLLOW = hexToRgb('#56605c')
const DIRT = ['#3a3128', '#2e2a22', '#4a3f30'].map(hexToRgb)
const BLOOD = ['#32190f', '#26130c', '#3d2015'].map(hexToRgb)

/** Colours of the painted eyes, how far a pixel may be off, and what a dead eye has there. */
const EYES: readonly (readonly [from: Rgb, within: number, to: Rgb])[] = [
  [hexToRgb(EYE.white), 40, [205, 206, 190]],
  [hexToRgb(EYE.pupil), 60, [112, 118, 114]],
]

/** Right limbs wear the left ones' paint, hands excepted. */
const PAINTED = new Set<string>([
  'head',
  'torso',
  'pelvis',
  'upperarm_L',
  'forearm_L',
  'hand_L',
  'thigh_L',
  'shin_L',
  'hand_R',
] satisfies SegmentName[])

type PaintedPart = Pick<BodySegment, 'paintInfo' | 'tToY'>

/** A character, or as much of one as a worker has. */
export interface Risen {
  spec: CharacterSpec
  parts: Partial<Record<SegmentName, PaintedPart>>
  mesh: { material: object }
}

/** What a dab may touch. */
type On = 'skin' | 'cloth'

const { abs, ceil, cos, floor, max, min, round, sign, sin } = Math
const { eyeT, noseT, eyeTheta } = FACE_LANDMARKS

/** The same draws give the same skin; monsters draw from their seed, the freshly dead from anywhere. */
export function paintMonsterSkin({ spec, parts, mesh }: Risen, draw: Generator = Math.random): void {
  const { map } = mesh.material as { map?: Texture }
  const canvas = map?.image as HTMLCanvasElement | undefined
  // An image that has no getContext leaves ctx undefined, and the function returns without
  // changing anything.
  const ctx: Context2D | null | undefined = canvas?.getContext?.('2d', { willReadFrequently: true })
  if (!map || !canvas || !ctx) return
  // All the work happens on this copy in memory; the canvas keeps its old pixels until the single
  // write at the end.
  const image = ctx.getImageData(0, 0, canvas.width, canvas.height)
  const brush = new Brush(image, spec, parts, draw)

  const painted = Object.entries(parts).filter(([name, part]) => PAINTED.has(name) && part.paintInfo)
  const { head } = parts
  // Has to come before decay and face: it takes the eyes out of the skin mask, so that veins and
  // dark sockets pass them by.
  if (head?.paintInfo) brush.spareEyes(head)
  // With a seeded generator, the order of these calls is part of the result: an added, dropped or
  // moved draw changes everything painted after it.
  for (const [name, part] of painted) brush.decay(part.paintInfo!.region, name === 'head')
  if (head?.paintInfo) brush.face(head)
  for (const [name, part] of painted) if (name !== 'head') brush.soil(part, name)
  // Comes last, because it copies finished columns; anything painted later would show on one side
  // of the seam only.
  for (const part of Object.values(parts)) if (part.paintInfo) brush.padSeam(part.paintInfo.region)
  writePixels(ctx, image, 0, 0)
  map.needsUpdate = true
}

/**
 * Holds the pixels and a mask of the same size, 1 for skin and 0 for anything else. The mask is
 * settled before the first stain, so paint laid on later can't change what counts as skin. The
 * pixel array is the ImageData's own, which is how the changes reach the caller's final write.
 */
class Brush {
  private readonly w: number
  private readonly h: number
  private readonly rgba: Uint8ClampedArray
  private readonly skin: Uint8Array

  constructor(
    { width, height, data }: ImageData,
    spec: CharacterSpec,
    parts: Risen['parts'],
    private readonly draw: Generator,
  ) {
    this.w = width
    this.h = height
    this.rgba = data
    this.skin = skinMask(data, spec.body.skin)
    const { mats } = garmentLayers(spec)
    for (const part of Object.values(parts)) if (part.paintInfo) this.coverCloth(part.paintInfo, mats)
  }

  /** Grey cloth has the hue of dead skin: what is worn there decides. */
  private coverCloth(info: SegmentPaintInfo, mats: GarmentMaterials): void {
    for (const band of info.bands) {
      // The first entry of a stack is the layer worn outermost; one without a material counts as
      // bare skin.
      const outer = mats[band.stack[0]] ?? mats.skin
      // Bare fingers lie anywhere in their region: there the hue has to do.
      if (outer.kind === 'skin' || (info.key === 'hand' && outer.style === 'fingerless')) continue
      const rect = bandRect(info.region, band)
      // Only where skin lies directly under the outer layer can its opening show any.
      const wedge = band.stack[1] === 'skin' ? openingWedge(info, band, outer) : null
      for (let j = 0; j < rect.h; j++) {
        const row = (rect.y + j) * this.w
        // Without an opening the bare span is empty, so the second fill clears the whole row. With
        // a rect from 10 to 110 and a bare span of 20 from 50, columns 10 to 49 and 70 to 109 are
        // cleared, and those between keep what their hue decided.
        const bare = wedge ? wedgeSpan(wedge, j, rect.h) : { x: rect.x, w: 0 }
        this.skin.fill(0, row + rect.x, row + bare.x)
        this.skin.fill(0, row + bare.x + bare.w, row + rect.x + rect.w)
      }
    }
  }

  private dab(px: number, py: number, colour: Rgb, strength: number, on: On): void {
    const x = round(px)
    const y = round(py)
    if (x < 0 || y < 0 || x >= this.w || y >= this.h || strength <= 0) return
    const i = y * this.w + x
    // Whatever isn't masked as skin takes cloth dabs, dark pixels included.
    if ((this.skin[i] === 1) !== (on === 'skin')) return
    const k = min(1, strength)
    // Moves each channel part of the way to the colour: 100 towards 40 at strength 0.25 gives 85.
    // Alpha stays as it is.
    for (let c = 0; c < 3; c++) this.rgba[4 * i + c] += (colour[c] - this.rgba[4 * i + c]) * k
  }

  /** A stain that thins out and frays towards its edge. */
  private blot(
    cx: number,
    cy: number,
    rx: number,
    ry: number,
    colour: Rgb,
    strength: number,
    on: On,
    clip: Rect,
  ): void {
    for (let y = floor(cy - ry); y <= cy + ry; y++) {
      for (let x = floor(cx - rx); x <= cx + rx; x++) {
        // Squared distance in units of the radii: 0 at the centre, 1 on the rim.
        const d = ((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2
        if (d > 1 || !inside(clip, x, y)) continue
        // Drops about half of the pixels in the outer zone, which makes the ragged edge. A number
        // is drawn only there, so the size and clipping of a blot shift all later draws.
        if (d > 0.6 && this.draw() < 0.5) continue
        // The rim gets 40 percent of the strength: 0.5 at the centre fades to 0.2.
        this.dab(x, y, colour, strength * (1 - 0.6 * d), on)
      }
    }
  }

  /** Veins and blotches. */
  decay(region: AtlasRegion, head: boolean): void {
    const { draw } = this
    const { x, y, w, h } = region
    const area = w * h
    // The head is veined more densely: 9000 pixels get 12 veins there and 8 on another part.
    const veins = round(area / (head ? 900 : 1400)) + 2
    for (let i = 0; i < veins; i++) this.vein(region)
    const blotches = round(area / 2500) + 1
    for (let i = 0; i < blotches; i++) {
      const [cx, cy] = [x + draw() * w, y + draw() * h]
      const [rx, ry] = [3 + 10 * draw(), 3 + 10 * draw()]
      this.blot(cx, cy, rx, ry, BLOTCH, 0.18 + 0.15 * draw(), 'skin', region)
    }
  }

  private vein(region: AtlasRegion): void {
    const { draw } = this
    let x = region.x + draw() * region.w
    let y = region.y + draw() * region.h
    let heading = draw() * TAU
    const colour = VEINS[floor(draw() * 3)]
    const strength = 0.25 + 0.25 * draw()
    const length = 14 + 40 * draw()
    for (let c = 0; c < length; c++) {
      // A random walk of one pixel per step that turns by at most 0.45 radians each time, so the
      // line winds without kinks.
      heading += (draw() - 0.5) * 0.9
      x += cos(heading)
      y += sin(heading)
      if (!inside(region, x, y)) return
      this.dab(x, y, colour, strength * (1 - (0.5 * c) / length), 'skin')
      // About one step in 25 goes on to grow a branch.
      if (draw() >= 0.04) continue

      const way = draw() < 0.5 ? 1 : -1
      let turned = heading + way * (0.6 + 0.6 * draw())
      let [bx, by] = [x, y]
      // The limit is drawn anew at every pass, so a branch has between 6 and 16 steps, and each
      // check uses up a number.
      for (let k = 0; k < 6 + 10 * draw(); k++) {
        turned += (draw() - 0.5) * 0.8
        bx += cos(turned)
        by += sin(turned)
        this.dab(bx, by, colour, 0.7 * strength, 'skin')
      }
    }
  }

  /** Pale eyes have the hue of dead skin, and must stay clear of the sockets' dark. */
  spareEyes(head: PaintedPart): void {
    const { column, row, perRadian, perT } = faceGrid(head)
    const [rx, ry] = [EYE.theta * perRadian, EYE.t * perT]
    for (const e of [-1, 1]) {
      const [cx, cy] = [column(e * eyeTheta), row(eyeT)]
      for (let y = floor(cy - ry); y <= cy + ry; y++) {
        for (let x = floor(cx - rx); x <= cx + rx; x++) {
          // Tests the pixel's centre. Once cleared, the eye takes no skin dabs, and as the head is
          // never soiled, only the recolouring in face reaches it.
          if (((x + 0.5 - cx) / rx) ** 2 + ((y + 0.5 - cy) / ry) ** 2 <= 1) this.skin[y * this.w + x] = 0
        }
      }
    }
  }

  /** Hollow sockets, cheeks and temples, and clouded eyes. */
  face(head: PaintedPart): void {
    const { region } = head.paintInfo!
    const { column, row, perRadian, perT } = faceGrid(head)
    for (const e of [-1, 1]) {
      const hollow = (theta: number, t: number, rx: number, ry: number, colour: Rgb, strength: number) =>
        this.blot(column(e * theta), row(t), rx * perRadian, ry * perT, colour, strength, 'skin', region)
      // The second, smaller ellipse lies within the first, so the shade is deepest on that side of
      // the eye.
      hollow(eyeTheta, eyeT + 0.004, 0.24, 0.075, SOCKET, 0.42)
      hollow(eyeTheta, eyeT - 0.04, 0.17, 0.028, SOCKET, 0.5)
      hollow(0.62, noseT - 0.03, 0.2, 0.06, HOLLOW, 0.22)
      hollow(0.95, eyeT + 0.03, 0.12, 0.05, HOLLOW, 0.18)
    }

    const { rgba } = this
    // Rows may grow or shrink with t, hence the min and max in the loop below.
    const [a, b] = [row(eyeT - 0.05), row(eyeT + 0.05)]
    for (const e of [-1, 1]) {
      const middle = column(e * eyeTheta)
      for (let y = floor(min(a, b)); y <= ceil(max(a, b)); y++) {
        for (let x = floor(middle - 0.2 * perRadian); x <= ceil(middle + 0.2 * perRadian); x++) {
          if (!inside(region, x, y)) continue
          const i = 4 * (y * this.w + x)
          // Adds up the differences of the three channels: 10 off in each makes 30 and passes for
          // the white, 15 in each makes 45 and doesn't.
          const eye = EYES.find(
            ([[r, g, b], within]) => abs(rgba[i] - r) + abs(rgba[i + 1] - g) + abs(rgba[i + 2] - b) < within,
          )
          // Written straight to the pixels, since dab would refuse: spareEyes has taken these out
          // of the skin. Three values are set, so alpha survives.
          if (eye) rgba.set(eye[2], i)
        }
      }
    }
  }

  /** Dirt, and blood that has run down and dried. */
  soil(part: PaintedPart, name: string): void {
    const { draw } = this
    const { region } = part.paintInfo!
    const { x, y, w, h } = region
    const trunk = name === 'torso'
    // Which way rows run towards the feet: from t 1 to t 0 on the torso, from 0 to 1 on the other
    // parts. If the torso's t 0 lies on row 0 and t 1 on row 200, blood runs towards smaller rows.
    // Should both ends share a row, 1 stands in for 0, or a run would never leave its first row.
    const down = sign(trunk ? part.tToY(0) - part.tToY(1) : part.tToY(1) - part.tToY(0)) || 1
    const stains = round((w * h) / 1800) + 2
    for (let i = 0; i < stains; i++) {
      const [cx, cy] = [x + draw() * w, y + draw() * h]
      const [rx, ry] = [4 + 14 * draw(), 3 + 10 * draw()]
      const colour = DIRT[floor(draw() * 3)]
      this.blot(cx, cy, rx, ry, colour, 0.2 + 0.25 * draw(), 'cloth', region)
    }
    const tries = trunk || name === 'pelvis' ? 3 : 1
    for (let i = 0; i < tries; i++) {
      // Each try leaves blood about two times in three, so some parts stay without.
      if (draw() < 0.35) continue
      const [cx, cy] = [x + draw() * w, y + draw() * h]
      const colour = BLOOD[floor(draw() * 3)]
      this.blot(cx, cy, 3 + 8 * draw(), 3 + 6 * draw(), colour, 0.55, 'cloth', region)
      // Drawn anew at every pass, like the branches of a vein: between 2 and 6 runs.
      for (let j = 0; j < 2 + 4 * draw(); j++) {
        const x0 = cx + (draw() - 0.5) * 10
        const length = 6 + 26 * draw()
        for (let k = 0; k < length; k++) {
          // Sways by up to 0.6 of a pixel and fades out towards the end of the run.
          this.dab(x0 + 0.6 * sin(0.3 * k), cy + down * k, colour, 0.5 * (1 - k / length), 'cloth')
        }
      }
    }
  }

  /** The columns right of a region repeat its first ones, or a clean strip runs down the back. */
  padSeam({ x, y, w, h, pad }: AtlasRegion): void {
    for (let row = y; row < y + h; row++) {
      const first = 4 * (row * this.w + x)
      // With w 100 and pad 4, columns 0 to 3 are copied onto 100 to 103.
      this.rgba.copyWithin(first + 4 * w, first, first + 4 * pad)
    }
  }
}

function inside({ x, y, w, h }: Rect, px: number, py: number): boolean {
  // The right and lower edges are exclusive, so neighbouring regions share no pixel.
  return px >= x && py >= y && px < x + w && py < y + h
}

/** 1 where a pixel has the hue of the skin and isn't in the dark. */
function skinMask(rgba: Uint8ClampedArray, skin: string): Uint8Array {
  const tone = hexToRgb(skin)
  const total = tone[0] + tone[1] + tone[2]
  const mask = new Uint8Array(rgba.length / 4)
  for (let i = 0; i < mask.length; i++) {
    const [r, g, b] = [rgba[4 * i], rgba[4 * i + 1], rgba[4 * i + 2]]
    const sum = r + g + b
    // Keeps black pixels from dividing by zero, and leaves out those with at most 30 percent of
    // the skin's brightness, where hue says little.
    if (sum < 1 || sum <= 0.3 * total) continue
    // Compares each channel's share of the sum, so shading doesn't matter: 200, 150, 100 and 100,
    // 75, 50 have the same shares and differ by 0. For a pure black skin colour the result is NaN,
    // and no pixel counts as skin.
    const off = Math.hypot(r / sum - tone[0] / total, g / sum - tone[1] / total, b / sum - tone[2] / total)
    if (off < 0.03) mask[i] = 1
  }
  return mask
}
