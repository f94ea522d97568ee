// The longcase clock's enamel dial, and the shell inlaid in its base.

import type { Texture } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { drawnTexture, onDial, type Pen, polar } from '../meubles/plume'
import { SIDES } from '../meubles/solides'
import { crazing, TIMES, textured } from './matieres'

/**
 * Draws two pictures for the longcase clock and wraps them as materials: a round enamel dial, and
 * a framed fan for the base. The dial is laid from the ground up: enamel, ring of hours, small
 * fittings, cracks and a chip, then a shadow towards the rim. Its measures are pixels from the
 * centre C, and the sheet is 2 * C square.
 */
const C = 96
const INK = '#1c1814'
const HOURS = ['XII', 'I', 'II', 'III', 'IIII', 'V', 'VI', 'VII', 'VIII', 'IX', 'X', 'XI']

/**
 * The drawing functions can be named before they appear, since function declarations are hoisted.
 */
export const clockDialMaterial = textured('cadran-émail', clockDialTexture, 0.3)
export const marquetryMaterial = textured('marqueterie', marquetryTexture, 0.22)

function clockDialTexture(): Texture {
  return drawnTexture('horloge:cadran', 2 * C, 2 * C, pen => {
    const { ctx } = pen
    const wash = (gradient: CanvasGradient, from: string, to: string) => {
      gradient.addColorStop(0, from)
      gradient.addColorStop(1, to)
      pen.oval(gradient, C, C, 95)
    }
    pen.fill('#2a2016')
    wash(ctx.createRadialGradient(C - 20, C - 25, 10, C, C, 96), '#f2ecdc', '#d6c9aa')
    // Set before the hours and the centre are drawn, for both place their figures by mid height.
    ctx.textBaseline = 'middle'
    chapterRing(pen)
    centre(pen)
    const R = rng(7521)
    for (let k = 0; k < 26; k++)
      pen.line(
        'rgba(90,70,40,0.35)',
        0.6,
        ...crazing(R, [C + 170 * (R() - 0.5), C + 170 * (R() - 0.5)], 4, 14, 14),
      )
    pen.oval('#3a3026', C + 64, C + 58, 4, 2.5, 0.7)
    // Clear out to radius 60, then darker to the edge. It goes on last so that it dims the figures
    // and cracks too.
    wash(ctx.createRadialGradient(C, C, 60, C, C, 96), 'rgba(80,60,30,0)', 'rgba(80,60,30,0.3)')
  })
}

function chapterRing(pen: Pen): void {
  for (const [r, width] of [
    [90, 1.4],
    [83, 1],
    [62, 1.2],
    [59, 0.8],
  ])
    pen.ring(INK, width, C, C, r)
  for (let k = 0; k < 60; k++) pen.line(INK, k % 5 ? 0.9 : 2.2, onDial(C, 83, k / 60), onDial(C, 90, k / 60))
  for (const [k, hour] of HOURS.entries()) {
    // The hour turns with its place, its foot towards the centre: III lies on its side and VI is
    // upside down.
    pen.turned(onDial(C, 71, k / 12), (TAU * k) / 12, () => {
      pen.ctx.scale(0.8, 1)
      pen.text(INK, `bold 15px ${TIMES}`, hour, 0, 1)
    })
    // Minutes stand upright outside the ring. The count is one ahead, so k = 0 writes 5 at one
    // o'clock and k = 11 writes 60 at the top.
    const [x, y] = onDial(C, 93.5 * 0.985, (k + 1) / 12)
    pen.text(INK, '7px serif', String(5 * (k + 1)), x, y + 0.5)
  }
}

/** The seconds, the winding holes, the date and the maker. */
function centre(pen: Pen): void {
  pen.turned([C, C - 30], 0, () => {
    pen.ring(INK, 0.8, 0, 0, 17)
    for (let k = 0; k < 12; k++) pen.line(INK, 0.8, onDial(0, 14, k / 12), onDial(0, 17, k / 12))
    // 2.2 radians is 0.35 of a turn, so the small hand rests at about 21 seconds.
    pen.line(INK, 1.2, [0, 0], onDial(0, 15, 2.2 / TAU))
  })
  for (const x of SIDES.map(s => C + 30 * s)) {
    pen.oval('rgba(60,44,24,0.35)', x, C + 20, 11)
    pen.oval('#9a7a30', x, C + 20, 7)
    pen.oval('#0c0a08', x, C + 20, 5)
    pen.rect('#6a5a3a', x - 1.5, C + 18.5, 3, 3)
  }
  pen.rect(INK, C - 8, C + 26, 16, 10)
  pen.rect('#e8e0cc', C - 6, C + 27, 12, 8)
  pen.text(INK, 'bold 7px serif', '17', C, C + 31.5)
  pen.text(INK, `italic 9px ${TIMES}`, 'Edm. Ashford', C, C + 44)
  pen.text(INK, 'italic 7px serif', 'London', C, C + 52)
}

function marquetryTexture(): Texture {
  return drawnTexture('horloge:marqueterie', 64, 48, pen => {
    pen.fill('#5a1e0e')
    pen.frame('#d8c08a', 1, 3.5, 3.5, 57, 41)
    pen.frame('#1a0a04', 1, 5.5, 5.5, 53, 37)
    pen.oval('#c8a060', 32, 24, 16, 12)
    for (let k = 0; k <= 10; k++) {
      // Angles from PI to TAU have a negative sine, which is upwards here: the ribs open from the
      // left, over the top, to the right.
      const [dx, dy] = polar(0, 0, 1, Math.PI * (1 + k / 10))
      pen.line('#7a4a1a', 1, [32, 31], [32 + 14 * dx, 31 + 15 * dy])
    }
    pen.ring('#e8d4a0', 1, 32, 24, 16, 12)
    for (const [x, y, turn] of [
      [8, 8, 0.8],
      [56, 8, 2.4],
      [8, 40, -0.8],
      [56, 40, -2.4],
    ])
      pen.oval('#c8a060', x, y, 4, 1.6, turn)
  })
}
