// What was painted by hand: the road signs, the sect's emblem, and the label of its whiskey.

import { type Material, MeshStandardMaterial, type Texture } from 'three'
import { type Context2D, fillRect } from '../../../shared/canvas'
import { rng } from '../../../shared/random'
import { finalMaterial } from '../../final'
import type { CanvasPainter } from '../../manoir-tex/cache'
import { canvasTex, fillEllipse, fillStar, fillText, strokePath, tracePolyline } from './peinture'

/**
 * Shared by the emblem's eye and the lettering of the proclamation.
 */
const BONE = '#d8ccaa'

export const SIGN_PAINTERS: readonly CanvasPainter[] = [
  paintTownSign,
  paintWarning,
  paintProclamation,
  paintTrail,
]

/**
 * `map` is a function so that the canvas is painted only when the material is made, not at every
 * request for it.
 */
export function signMaterial(name: string, map: () => Texture): Material {
  return finalMaterial(
    `final:bric:${name}`,
    () => new MeshStandardMaterial({ map: map(), roughness: 0.85, envMapIntensity: 0 }),
  )
}

export function sectSignMaterial(): Material {
  return signMaterial('panneau-secte', () =>
    canvasTex('logo-secte', 32, 32, (ctx, w, h) => {
      weatheredSignBoard(ctx, w, h, '#3a2418', 7)
      // The centre and radii are in pixels and fit the 32 × 32 canvas only. Each shape covers the
      // one before: star, pale ellipse, dark middle.
      fillStar(ctx, '#b01c12', 16, 16, 14, 6)
      fillEllipse(ctx, BONE, 16, 16, 6, 3.4)
      fillEllipse(ctx, '#111', 16, 16, 1.8)
    }),
  )
}

export function bottleLabelTex(): Texture {
  return canvasTex('etiquette', 32, 16, (ctx, w, h) => {
    fillRect(ctx, '#cfc2a0', 0, 0, w, h)
    // Two bands, 2 pixels high, at y = 1 and y = 13 on this canvas of 16.
    for (const y of [1, h - 3]) fillRect(ctx, '#7a1610', 0, y, w, 2)
    ctx.textAlign = 'center'
    fillText(ctx, '#1a1612', 'bold 9px serif', 'XXX', w / 2, 12)
    fillRect(ctx, 'rgba(70,50,30,0.35)', 3, 9, 5, 4)
    // Takes the fill colour left by the call before, so it has to stay right after it.
    ctx.fillRect(22, 4, 6, 3)
  })
}

/**
 * Fills the whole canvas, so a painter must call it before anything else. The fixed seed gives the
 * same wear each time, and the different seeds keep the signs from sharing their marks.
 */
function weatheredSignBoard(ctx: Context2D, w: number, h: number, colour: string, seed: number): void {
  const R = rng(seed)
  fillRect(ctx, colour, 0, 0, w, h)
  // Boards are 8 pixels high, each with a dark seam on its first row: a height of 32 gives seams
  // at 0, 8, 16 and 24.
  for (let y = 0; y < h; y += 8) {
    fillRect(ctx, 'rgba(0,0,0,0.35)', 0, y, w, 1)
    // The offset of 1 to 7 keeps each pale streak off the seam above and, being 1 pixel high,
    // nearly clear of the next.
    for (let k = 0; k < 6; k++)
      fillRect(ctx, `rgba(255,255,255,${R() * 0.08})`, R() * w, y + 1 + R() * 6, 4 + R() * 12, 1)
  }
  // These dark spots ignore the seams and fall anywhere, over the streaks as well.
  for (let k = 0; k < 30; k++)
    fillRect(ctx, `rgba(0,0,0,${R() * 0.25})`, R() * w, R() * h, 1 + 3 * R(), 1 + 2 * R())
}

function paintTownSign(ctx: Context2D, w: number, h: number): void {
  weatheredSignBoard(ctx, w, h, '#4a5a3a', 1)
  ctx.beginPath()
  // A stroke is centred on its path, so the 2 pixel frame covers 3 to 5 pixels from the edge.
  ctx.rect(4, 4, w - 8, h - 8)
  strokePath(ctx, '#d8d0b0', 2)
  ctx.textAlign = 'center'
  fillText(ctx, '#e0d8b8', 'bold 15px serif', 'ELK HOLLOW', w / 2, 22)
  fillText(ctx, '#e0d8b8', '8px serif', 'EST. 1891', w / 2, 33)
  // Keeps the colour and font of the line above.
  ctx.fillText('POP. 212', w / 2, 44)
  // Strikes out the population, whose baseline is at 44, and the red figure is then set to its
  // right. Both must come after the text to lie over it.
  tracePolyline(ctx, [w / 2 - 22, 41], [w / 2 + 22, 45])
  strokePath(ctx, '#8a1410', 2)
  fillText(ctx, '#9a1812', 'bold 9px sans-serif', '0', w / 2 + 30, 48)
}

function paintWarning(ctx: Context2D, w: number, h: number): void {
  weatheredSignBoard(ctx, w, h, '#8a8070', 2)
  // The shift and the tilt, about 3.4 degrees anticlockwise, hold for the two lines of text only.
  // The drips after `restore` are again in plain canvas pixels.
  ctx.save()
  ctx.translate(w / 2, h / 2 + 2)
  ctx.rotate(-0.06)
  ctx.textAlign = 'center'
  fillText(ctx, '#7a0e0a', 'bold 18px sans-serif', 'TURN BACK', 0, -2)
  fillText(ctx, '#7a0e0a', 'bold 9px sans-serif', 'HE IS WATCHING', 0, 14)
  ctx.restore()
  // Uneven without chance: the remainders vary start and length. The drip for t = 5 is at x = 89,
  // starts at y = 30 and is 10 long.
  for (let t = 0; t < 7; t++)
    fillRect(ctx, 'rgba(110,10,8,0.8)', 14 + 15 * t, 26 + 2 * (t % 3), 1, 6 + 4 * (t % 4))
}

function paintProclamation(ctx: Context2D, w: number, h: number): void {
  weatheredSignBoard(ctx, w, h, '#2a1a14', 3)
  fillStar(ctx, '#b01c12', 22, h / 2, 17, 7)
  fillEllipse(ctx, BONE, 22, h / 2, 7, 4)
  fillEllipse(ctx, '#111', 22, h / 2, 2)
  // Baselines at 20, 31 and 42. The alignment is left alone here, so each line begins at x = 44,
  // clear of the star, whose points reach x = 39.
  for (const [k, line] of ['WHAT FELL', 'FROM HEAVEN', 'SHALL RISE'].entries())
    fillText(ctx, BONE, 'bold 9px serif', line, 44, 20 + 11 * k)
}

/** To be read from the road, at night. */
function paintTrail(ctx: Context2D, w: number, h: number): void {
  weatheredSignBoard(ctx, w, h, '#3a2a1c', 4)
  ctx.textAlign = 'center'
  fillText(ctx, '#f0e6c4', 'bold 22px sans-serif', 'HUNTERS’', w / 2, 23)
  // Moved 22 pixels left of the middle to leave room for the arrow on the same line.
  fillText(ctx, '#f0e6c4', 'bold 22px sans-serif', 'PATH', w / 2 - 22, 46)
  tracePolyline(ctx, [w / 2 + 14, 38], [w / 2 + 52, 38])
  strokePath(ctx, '#f0e6c4', 5)
  // The head, its tip one pixel beyond the end of the shaft.
  tracePolyline(ctx, [w / 2 + 40, 29], [w / 2 + 53, 38], [w / 2 + 40, 47])
  strokePath(ctx, '#f0e6c4', 5)
}
