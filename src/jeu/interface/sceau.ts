// The seal: a sixteen-point star that turns, with an eye that glances left and right. It waits on the loading
// screen and stands behind the title, dithered like the game's own frames. Seal units: its size is 100.
import { context2d } from '../../shared/canvas'
import { lerp, saturate, TAU } from '../../shared/maths'
import { pixelScale, readOptions } from '../etat/options'
import type { GameOptions } from '../types'
import { makeElement } from './elements'

type Ctx = CanvasRenderingContext2D

/**
 * Sixteen thresholds in rows of four. The half step keeps them strictly between 0 and 1, from 1/32
 * to 31/32.
 */
const BAYER4 = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5].map(k => (k + 0.5) / 16)
const ANNEAU = { rayon: 44, tirets: 32 }
/**
 * Seconds for one full glance. The eye's film strip on the loading screen lasts exactly as long,
 * so that it loops without a jump.
 */
export const REGARD_S = 5.2
/** Where the pupil is, by share of the cycle. */
const REGARD: readonly [number, number][] = [
  [0, 0],
  [0.4, 0],
  [0.5, -2.5],
  [0.62, -2.5],
  [0.72, 2.5],
  [0.84, 2.5],
  [0.94, 0],
  [1, 0],
]
const REPEINT_MS = 50

export const loadingPixelSize = (options: GameOptions) => (options.pixels ? pixelScale(3) : 1)

/**
 * Needs `t` at zero or above: `s` then lies in [0, 1), and the entry found always has one before
 * it. At t = 2.34, s is 0.45, halfway between the stops 0.4 and 0.5, which gives −1.25.
 */
export function glance(t: number): number {
  const s = (t % REGARD_S) / REGARD_S
  const i = REGARD.findIndex(([fin]) => s < fin)
  const [[s0, p0], [s1, p1]] = [REGARD[i - 1], REGARD[i]]
  return lerp(p0, p1, (s - s0) / (s1 - s0))
}

/**
 * Leaves a path for the caller to fill or stroke. Sixteen corners alternate between the two radii,
 * which makes eight tips, the first straight up; an eighth of a turn therefore looks the same.
 */
function etoile(ctx: Ctx, pointe: number, creux: number): void {
  ctx.beginPath()
  for (let r = 0; r < 16; r++) {
    const rayon = r % 2 ? creux : pointe
    ctx.lineTo(Math.sin((r / 16) * TAU) * rayon, -Math.cos((r / 16) * TAU) * rayon)
  }
  ctx.closePath()
}

function trait(ctx: Ctx, largeur: number, couleur: string): void {
  ctx.lineWidth = largeur
  ctx.strokeStyle = couleur
  ctx.stroke()
}

function disque(ctx: Ctx, x: number, y: number, rayon: number, couleur: string): void {
  ctx.beginPath()
  ctx.arc(x, y, rayon, 0, TAU)
  ctx.fillStyle = couleur
  ctx.fill()
}

export function drawSealStar(ctx: Ctx, x: number, y: number, size: number, angle: number): void {
  ctx.save()
  ctx.translate(x, y)
  ctx.scale(size / 100, size / 100)
  ctx.rotate(angle)
  etoile(ctx, 48, 19.2)
  ctx.fillStyle = 'rgba(90, 11, 8, .55)'
  ctx.fill()
  ctx.lineJoin = 'miter'
  trait(ctx, 2.4, '#c8241a')
  etoile(ctx, 30, 12)
  trait(ctx, 1, 'rgba(232, 220, 203, .55)')
  // The period divides the circle into 32 whole dashes, so the ring closes without a seam: 276.5 /
  // 32 is about 8.64, drawn for 3.24 and left open for 5.40.
  const periode = (TAU * ANNEAU.rayon) / ANNEAU.tirets
  ctx.setLineDash([(periode * 3) / 8, (periode * 5) / 8])
  ctx.beginPath()
  ctx.arc(0, 0, ANNEAU.rayon, 0, TAU)
  trait(ctx, 1, 'rgba(200, 36, 26, .35)')
  ctx.restore()
}

function paupiere(ctx: Ctx): void {
  ctx.beginPath()
  ctx.moveTo(-17, 0)
  ctx.quadraticCurveTo(0, -12.5, 17, 0)
}

/**
 * Goes on from the right corner where the upper lid ends, so the lid has to be traced first.
 */
function amande(ctx: Ctx): void {
  paupiere(ctx)
  ctx.quadraticCurveTo(0, 12.5, -17, 0)
  ctx.closePath()
}

export function drawSealEye(ctx: Ctx, x: number, y: number, size: number, t: number): void {
  const p = glance(t)
  ctx.save()
  ctx.translate(x, y)
  ctx.scale((size / 100) * 1.22, (size / 100) * 1.22)
  amande(ctx)
  ctx.fillStyle = '#e9e0cf'
  ctx.fill()
  // The inner save confines the clip to the iris, pupil and glint, which the lids cut off as they
  // slide. The discs replace the current path, so the almond is traced again for its outline.
  ctx.save()
  ctx.clip()
  disque(ctx, p, 0, 6.2, '#9a120c')
  disque(ctx, p, 0, 2.7, '#050101')
  disque(ctx, p + 1.7, -1.8, 1, 'rgba(255,255,255,.8)')
  ctx.restore()
  amande(ctx)
  trait(ctx, 2, '#1a0503')
  paupiere(ctx)
  trait(ctx, 2.6, '#1a0503')
  ctx.restore()
}

/** `tour`: seconds for one turn. */
export function drawSeal(ctx: Ctx, x: number, y: number, size: number, t: number, tour = 6): void {
  drawSealStar(ctx, x, y, size, (t / tour) * TAU)
  drawSealEye(ctx, x, y, size, t)
}

/**
 * The mask keeps the lowest two bits, so the pattern repeats every four pixels: (5, 2) reads entry
 * 9, which is 11.5 / 16.
 */
export const seuil = (x: number, y: number) => BAYER4[(y & 3) * 4 + (x & 3)]

/** To 32 shades a channel. */
export function ditherPixel(data: Uint8ClampedArray, index: number, threshold: number): void {
  for (let i = index; i < index + 3; i++) {
    const v = saturate((data[i] / 255 - 0.5) * 1.05 + 0.5)
    // The threshold decides between two neighbouring shades: a channel of 128 gives v × 31 ≈
    // 15.56, which becomes shade 15 at threshold 1/32 but 16 at 23/32. Alpha is left alone.
    data[i] = (Math.min(31, Math.floor(v * 31 + threshold)) * 255) / 31
  }
}

export function ditherCanvas(ctx: Ctx, w: number, h: number): void {
  const image = ctx.getImageData(0, 0, w, h)
  for (let y = 0; y < h; y++)
    for (let x = 0; x < w; x++) ditherPixel(image.data, 4 * (y * w + x), seuil(x, y))
  ctx.putImageData(image, 0, 0)
}

/** The seal by itself, painted anew for as long as its canvas is on the page. */
export class SealCanvas {
  readonly canvas = makeElement('canvas', 'sceau-toile')

  constructor(parent: HTMLElement, { taille = 420, tour = 40, px = null as number | null } = {}) {
    const { canvas } = this
    const ctx = context2d(parent.appendChild(canvas))
    const debut = performance.now()
    // Makes the first frame paint without waiting out the interval.
    let peint = -Infinity
    const image = () => {
      // Taking the canvas off the page ends the loop for good. The parent must therefore be on the
      // page by the first frame, or nothing is painted.
      if (!canvas.isConnected) return
      requestAnimationFrame(image)
      const now = performance.now()
      if (now - peint <= REPEINT_MS) return
      peint = now
      const options = readOptions()
      const cote = Math.round(taille / (px ?? loadingPixelSize(options)))
      // Setting a canvas size wipes it and resets its context, so this is done only when the size
      // changes, for example after a change of the pixel option.
      if (canvas.width !== cote) canvas.width = canvas.height = cote
      // The star's fill is translucent and would build up over the previous picture.
      ctx.clearRect(0, 0, cote, cote)
      drawSeal(ctx, cote / 2, cote / 2, 0.98 * cote, (now - debut) / 1000, tour)
      if (options.tramage) ditherCanvas(ctx, cote, cote)
    }
    requestAnimationFrame(image)
  }
}
