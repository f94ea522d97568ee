// The small pictures of the ritual place: its iron, its rags, its flames, its banner, its planks.

import type { Texture } from 'three'
import { type Context2D, canvas2d, fillRect } from '../../shared/canvas'
import { fromCentre, saturate, TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { fbmSpec } from '../../world/textures/painter'
import { fbm, type Painter } from '../../world/textures/tex'
import { CLEAR, fillEllipse, fillStar, lerpRgb, noisyTex } from '../bric/kit'

/**
 * Makes the small textures of the ritual place. Where a picture is a plain function of position,
 * noisyTex receives noise specs and a function from u and v to a colour. The banner needs shapes
 * laid over one another, so it goes through ritualCanvasTex, which keeps finished textures by key.
 * There paintedImage turns a painter into pixels for the base, and the canvas calls then draw on
 * top.
 */
const LOOSE = { alpha: true, repeat: false }
const [SOOT, BONE] = ['#140c0a', '#d8ccaa']

const _drawn = new Map<string, Texture>()

/** One drawing for each key. `draw` is handed the texture too, so that it may finish later. */
export function ritualCanvasTex(
  key: string,
  w: number,
  h: number,
  draw: (ctx: Context2D, w: number, h: number, texture: Texture) => void,
  { mip = false } = {},
): Texture {
  // Size, drawing and filter count on the first call with a key; later calls get that first
  // texture whatever they pass. It is stored after `draw` returns, so a drawing that throws leaves
  // no entry.
  let texture = _drawn.get(key)
  if (!texture) {
    const { canvas, ctx } = canvas2d(w, h)
    texture = canvasTexture(canvas, { filter: mip ? 'near' : 'pixels', name: key })
    draw(ctx, w, h, texture)
    _drawn.set(key, texture)
  }
  return texture
}

/** The whole canvas as `painter` gives it, not yet put back. */
export function paintedImage(ctx: Context2D, painter: Painter): ImageData {
  const { width, height } = ctx.canvas
  const image = ctx.createImageData(width, height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // A painter may give three channels and is then opaque. u and v start at 0 and stop one
      // texel short of 1.
      const [r, g, b, alpha = 255] = painter(x / width, y / height, x, y)
      image.data.set([r, g, b, alpha], 4 * (y * width + x))
    }
  }
  return image
}

export const castIronTex = noisyTex(
  'fonte rouillée',
  [64, 64],
  [fbmSpec(1201, 5, 4), fbmSpec(1202, 16, 2)],
  (grain, pits) => (u, v) => {
    const iron = lerpRgb([30, 28, 27], [62, 56, 51], grain(u, v))
    // Rust gains weight where the grain passes 0.58: a grain of 0.68 gives 0.24. The shifted,
    // stretched sample keeps the patches from following the light and dark of the iron.
    const c = lerpRgb(iron, [112, 58, 28], (grain(1.3 * u + 0.2, 0.6 * v) - 0.58) * 2.4)
    return pits(u, v) < 0.27 ? lerpRgb(c, [16, 14, 13], 0.55) : c
  },
)

export const ragTex = noisyTex(
  'chiffon',
  [16, 64],
  [fbmSpec(1211, 4, 3), fbmSpec(1212, 3, 2), fbmSpec(1213, 6, 2)],
  (cloth, tear, holes) => (u, v, x, y) => {
    // The tear noise is read at a fixed v, so the ragged end depends on the column alone; a noise
    // of 0.5 ends the cloth at 0.85.
    const end = 0.72 + 0.26 * tear(u, 0.3)
    const thread = x % 3 === 1 && v < end + 0.12 * cloth(3 * u, 0.7)
    // Threads in one column of three outlast the end, but holes cut them too.
    if ((v > end && !thread) || holes(u, v) > 0.74) return CLEAR
    let c = lerpRgb([214, 208, 192], [250, 246, 232], cloth(u, v))
    if ((x + y) % 2) c = lerpRgb(c, [180, 172, 156], 0.25)
    return cloth(1.7 * u + 0.3, 1.3 * v) > 0.64 ? lerpRgb(c, [120, 96, 70], 0.45) : c
  },
  LOOSE,
)

export const tallFlameTex = noisyTex(
  'flamme haute',
  [64, 128],
  [fbmSpec(1301, 4, 3), fbmSpec(1302, 6, 2)],
  (wobble, breakup) => (u, v) => {
    const h = 1 - v
    // The sideways shift grows with h, the height above the root, so the root stays centred while
    // the tip sways.
    const x = 2 * (u - 0.5 - (wobble(0.5 * u, 0.8 * v) - 0.5) * 0.4 * h)
    // 1 on the axis, 0 at the edge, negative outside. Halfway up, the half-width is about 0.57.
    // The floor of 0.02 prevents a division by zero at the very tip, where v is 0.
    const inside = 1 - Math.abs(x) / Math.max(0.02, v ** 0.8 * (0.55 + 0.45 * Math.min(1, 6 * h)))
    // The threshold rises with height, from 0.42 just above h = 0.4 towards 0.6, so the flame
    // breaks up more near its tip.
    const gap = h > 0.4 && breakup(u, v) < 0.3 + 0.3 * h
    const alpha = saturate(2.4 * inside) * Math.min(1, h / 0.05) * (gap ? 0.15 : 1)
    const core = Math.max(0, inside) * v
    return [255, Math.round(110 + 140 * core), Math.round(30 + 160 * core * core), Math.round(255 * alpha)]
  },
  LOOSE,
)

export const seatPlankTex = noisyTex(
  'planche du siège',
  [32, 32],
  [fbmSpec(1501, 10, 3)],
  grain => (u, v) => {
    const grey = 60 + 60 * grain(0.2 * u, v)
    return [grey + 14, grey + 6, grey - 4]
  },
)

/** The firelight on the ground. */
export const softGlowTex = noisyTex(
  'lueur douce',
  [64, 64],
  [],
  () => (u, v) => {
    // Capping the distance at 1 keeps the base from going negative, which a fractional power would
    // turn into NaN.
    const n = (1 - Math.min(1, fromCentre(u, v))) ** 1.35
    return [255, Math.round(150 + 80 * n), Math.round(70 + 60 * n), Math.round(255 * n)]
  },
  LOOSE,
)

export function bannerTex(): Texture {
  const paint = (ctx: Context2D, w: number, h: number) => {
    const [folds, R] = [fbm(1401, 4, 3), rng(1402)]
    const cloth: Painter = (u, v) =>
      lerpRgb(
        [70, 10, 8],
        [120, 20, 14],
        folds(u, v) * (0.75 + 0.25 * Math.sin(3 * TAU * u + 2 * folds(u, v))),
      )
    // Must come first, because putImageData replaces pixels instead of blending with them.
    ctx.putImageData(paintedImage(ctx, cloth), 0, 0)
    fillRect(ctx, SOOT, 0, 0, w, 10)
    ctx.fillRect(0, 12, w, 2)
    ctx.fillRect(0, h - 46, w, 3)
    fillStar(ctx, BONE, w / 2, 62, 27, 11)
    fillStar(ctx, '#6a1410', w / 2, 62, 17, 8)
    fillEllipse(ctx, BONE, w / 2, 62, 11, 6)
    fillEllipse(ctx, SOOT, w / 2, 62, 4)
    fillEllipse(ctx, '#a01810', w / 2, 62, 1.6)
    for (let k = 0; k < 9; k++)
      fillRect(ctx, 'rgba(30,6,4,0.8)', 8 + R() * (w - 16), 92, 1 + Math.floor(2 * R()), 12 + 40 * R())
    // Comes last, so that the rips go through the star and the stains as well as the cloth.
    tearBanner(ctx, w, h)
  }
  // From afar, single texels would make another sign of its star.
  return ritualCanvasTex('bannière de la secte', 64, 192, paint, { mip: true })
}

function tearBanner(ctx: Context2D, w: number, h: number): void {
  const rips = fbm(1403, 5, 3)
  const image = ctx.getImageData(0, 0, w, h)
  for (let x = 0; x < w; x++) {
    // With h = 192 and a noise of 0.5 the hem lies at 166; one column in seven hangs 10 texels
    // lower as a loose thread.
    const hem = h - 26 + 40 * (rips(x / w, 0.5) - 0.5) + (x % 7 === 3 ? 10 : 0)
    for (let y = 0; y < h; y++)
      if (y > hem || rips((2 * x) / w, (3 * y) / h) > 0.79) image.data[4 * (y * w + x) + 3] = 0
  }
  ctx.putImageData(image, 0, 0)
}
