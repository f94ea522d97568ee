// The altar's pictures: its carved glyphs, the blood that ran down its front, and the pages of its book.

import type { Texture } from 'three'
import { rng } from '../../shared/random'
import { lerpRgb } from '../manoir-tex'
import { drawnTexture, type Pen } from '../meubles/plume'
import { grey, reliefCanvasTexture, salonDecalMaterial, TIMES, textured, traceStar } from './matieres'

/**
 * Paints three small canvases with the pen and wraps them as materials for the altar. The glyphs
 * are drawn as grey levels that reliefCanvasTexture turns into height and slope before colouring;
 * the blood and the pages are drawn in their final colours. Coordinates are canvas pixels, so a
 * change of canvas size means moving the drawing too.
 */
const RUBRIC = '#7a1410'

export const glyphMaterial = textured('autel-glyphes', glyphTexture, 0.9)
export const grimoireMaterial = textured('grimoire', grimoirePagesTexture, 0.85)
export const bloodRunsMaterial = () => salonDecalMaterial('coulures-sang', bloodRunsTexture())

function glyphTexture(): Texture {
  // The height picks the stone's tone and the slope pulls it towards a light or a dark edge: a
  // slope of 1 goes halfway. On flat stone the weight is 0, so the choice of edge colour has no
  // effect there.
  return reliefCanvasTexture('autel:glyphes', 32, 48, carveGlyphs, (_x, _y, height, slope) =>
    lerpRgb(
      lerpRgb([96, 90, 80], [170, 162, 146], height),
      slope > 0 ? [214, 206, 190] : [40, 36, 32],
      Math.abs(slope) / 2,
    ),
  )
}

function carveGlyphs(pen: Pen): void {
  pen.fill(grey(200))
  pen.frame(grey(60), 2, 4, 4, 24, 40)
  pen.line(grey(40), 1.5, ...traceStar(8, 16, 16, 8, 4))
  pen.line(grey(40), 1.5, [16, 26], [16, 42])
  pen.line(grey(40), 1.5, [10, 32], [22, 32])
  pen.bow(grey(40), 1.5, [11, 38], [16, 44], [21, 38])
}

function bloodRunsTexture(): Texture {
  return drawnTexture('autel:coulures', 32, 64, pen => {
    const [R, blood] = [rng(7731), 'rgba(46,8,6,0.9)']
    pen.rect(blood, 0, 0, 32, 4)
    for (let k = 0; k < 6; k++) {
      const [x, length, width] = [2 + 28 * R(), 10 + 50 * R(), 1 + 2.5 * R()]
      pen.rect(blood, x, 0, width, length)
      pen.oval(blood, x + width / 2, length, 0.9 * width, 1.2 * width)
    }
  })
}

function grimoirePagesTexture(): Texture {
  return drawnTexture('autel:pages', 128, 64, pen => {
    const shadows = pen.ctx.createLinearGradient(0, 0, 128, 0)
    for (const [at, alpha] of [
      [0, 0.35],
      [0.45, 0],
      [0.55, 0],
      [1, 0.35],
    ])
      shadows.addColorStop(at, `rgba(90,60,20,${alpha})`)
    // Stops are ordered by offset, so this one falls between the two clear stops at 0.45 and 0.55
    // and makes the narrow shadow of the fold.
    shadows.addColorStop(0.5, 'rgba(60,40,10,0.45)')
    pen.fill('#d8c8a0')
    pen.fill(shadows)
    script(pen)
    pen.line(RUBRIC, 1, ...traceStar(8, 95, 28, 15, 7))
    pen.ring(RUBRIC, 1, 95, 28, 17)
    pen.oval(RUBRIC, 95, 28, 5, 2.6)
    pen.oval('#1a0a08', 95, 28, 1.6)
    pen.text('#8a1a14', `bold 9px ${TIMES}`, 'R', 11, 14)
    pen.oval('rgba(70,10,6,0.6)', 40, 50, 6, 4, 0.4)
    pen.rect('rgba(70,10,6,0.6)', 43, 53, 1.5, 6)
  })
}

function script(pen: Pen): void {
  const R = rng(7721)
  for (const [left, right] of [
    [7, 58],
    [70, 121],
  ]) {
    for (let y = 7; y < 59; y += 3.2) {
      // Leaves the right page free for the ringed star: rows stop after 10.2 and resume at 45.4,
      // while the ring spans 11 to 45.
      if (left > 64 && y > 12 && y < 44) continue
      for (let x = left; x < right; ) {
        const word = 2 + 6 * R()
        // The last word is cut at the margin; x still advances by its full length, which ends the
        // row.
        pen.rect('rgba(40,24,12,0.8)', x, y, Math.min(word, right - x), 1)
        x += word + 1.5
      }
    }
  }
}
