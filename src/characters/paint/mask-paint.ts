// Paints a bark mask onto the atlas: the carved shell in the sheet's colours, its strap, its antlers.
import { type Context2D, canvas2d, writePixels } from '../../shared/canvas'
import { hexToRgb } from '../../shared/colours'
import { fract, saturate } from '../../shared/maths'
import { MASK_SCULPTS } from '../data/mask-sculpts'
import type { MaskJob, Rect } from '../types'
import { fill, repaint } from './brush'

const { abs, floor, max, round, sin } = Math

/** The colours that the carvings were painted in. */
export const BARK_REFERENCE = '#e3dac6'
export const CLOTH_DEFAULT = '#7a1f22'
/** Edge of a carving's picture. */
const EDGE = 256

const decoded = new Map<number, Uint8ClampedArray>()

/** The picture of one carving, RGBA. Shared: copy it before painting on it. */
export function sculptTexture(base: number): Uint8ClampedArray {
  let pixels = decoded.get(base)
  if (!pixels) {
    const { tex, pal } = MASK_SCULPTS[base]
    const indices = atob(tex)
    pixels = new Uint8ClampedArray(EDGE * EDGE * 4)
    for (let i = 0; i < EDGE * EDGE; i++) {
      const colour = 3 * indices.charCodeAt(i)
      pixels.set([pal[colour], pal[colour + 1], pal[colour + 2], 255], 4 * i)
    }
    decoded.set(base, pixels)
  }
  return pixels
}

export function paintMaskTexture(ctx: Context2D, job: MaskJob): void {
  const { rect, strap, horn } = job
  if (rect.w < 2 || rect.h < 2) return
  paintShell(ctx, job)
  if (strap.w >= 2) paintStrap(ctx, strap)
  if (horn.w >= 1 && horn.h >= 2) paintHorn(ctx, horn)
}

function paintShell(ctx: Context2D, { rect, base, color, color2, cloth }: MaskJob): void {
  const { canvas, ctx: bark } = canvas2d(EDGE, EDGE)
  const image = bark.createImageData(EDGE, EDGE)
  const { data } = image
  data.set(sculptTexture(base))
  const own = hexToRgb(color)
  const ratio = hexToRgb(BARK_REFERENCE).map((reference, c) => own[c] / reference)
  const dyed = color2.toLowerCase() !== CLOTH_DEFAULT
  const rags = dyed ? ragPixels(cloth) : null
  const dye = hexToRgb(color2)
  for (let i = 0; i < data.length; i += 4) {
    const light = (0.3 * data[i] + 0.59 * data[i + 1] + 0.11 * data[i + 2]) / 255
    // Cracks and sockets stay as dark as they are.
    const weight = saturate((light - 0.25) / 0.4)
    for (let c = 0; c < 3; c++) {
      const tinted = data[i + c] * (1 + (ratio[c] - 1) * weight)
      data[i + c] = rags && rags[i] > 127 ? tinted * 0.35 + dye[c] * light * 0.9 : tinted
    }
  }
  writePixels(bark, image, 0, 0)
  ctx.save()
  ctx.imageSmoothingEnabled = false
  ctx.drawImage(canvas, rect.x, rect.y, rect.w, rect.h)
  ctx.restore()
}

/** RGBA, white where the picture shows cloth. */
function ragPixels(cloth: MaskJob['cloth']): Uint8ClampedArray {
  const { ctx } = canvas2d(EDGE, EDGE)
  ctx.fillStyle = '#ffffff'
  for (const corners of cloth) {
    ctx.beginPath()
    for (const [u, v] of corners) ctx.lineTo(u * EDGE, v * EDGE)
    ctx.closePath()
    ctx.fill()
  }
  return ctx.getImageData(0, 0, EDGE, EDGE).data
}

/** Leather with dark edges and two rows of stitches. */
function paintStrap(ctx: Context2D, { x, y, w, h }: Rect): void {
  const edge = max(1, round(0.12 * h))
  fill(ctx, '#3a2618', x, y, w, h)
  fill(ctx, '#24170e', x, y, w, edge)
  fill(ctx, '#24170e', x, y + h - edge, w, edge)
  for (let stitch = x + 2; stitch < x + w - 2; stitch += 6) {
    fill(ctx, '#8a7656', stitch, y + round(0.22 * h), 3, 1)
    fill(ctx, '#8a7656', stitch + 3, y + round(0.76 * h), 3, 1)
  }
}

/** Grooved along its length, dark at the root (top row), pale at the tips. */
function paintHorn(ctx: Context2D, horn: Rect): void {
  const [root, tip] = [hexToRgb('#5c4a33'), hexToRgb('#e6dcc4')]
  const width = floor(horn.w)
  const rows = floor(horn.h)
  repaint(ctx, { ...horn, w: width, h: rows }, data => {
    for (let r = 0; r < rows; r++) {
      const a = r / (rows - 1)
      for (let c = 0; c < width; c++) {
        const s = abs(fract(sin(12.9898 * c + 78.233 * r) * 43758.5453))
        const factor = (c % 3 === 0 ? 0.82 : 1.03) * (0.9 + 0.2 * s) * (a < 0.1 ? 0.7 + 0.3 * s : 1)
        const pixel = 4 * (r * width + c)
        for (let k = 0; k < 3; k++) data[pixel + k] = (root[k] + (tip[k] - root[k]) * a ** 0.8) * factor
        data[pixel + 3] = 255
      }
    }
  })
}
