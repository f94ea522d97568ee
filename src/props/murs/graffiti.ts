// What the sect has painted on the walls in blood: its star, its slogans, hands, and a count of days.

import { type Group, MeshStandardMaterial, type Texture } from 'three'
import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { finalMaterial } from '../final'
import { Brush, canvasTexture, type Dot, starDots, trace } from '../manoir-tex'
import { finishFurniture, furnitureBuilder } from '../meubles/kit'
import { brushLettering, brushStroke, paintDrips } from './lettres'
import { facingRoom } from './tableau'

/** Motifs are drawn on a grid of 64 × 48, at twice that size. */
const CANVAS = { w: 128, h: 96, scale: 2 }
/**
 * Chosen by number modulo 3, so motifs 0 and 3 share the first.
 */
const BLOODS = ['#5a0606', '#6a0a08', '#4a0404']
/** Root along the palm, length, and splay. */
// biome-ignore format: four fingers
const FINGERS = [[-2.3, 4.2, -0.18], [-0.75, 5.2, -0.05], [0.8, 5, 0.06], [2.3, 3.8, 0.2]]

/**
 * What a motif is given to paint with. `brush` works on the same `ctx`, which is already scaled to
 * the grid and set to the blood colour.
 */
interface Hand {
  ctx: Context2D
  brush: Brush
  G: Generator
  blood: string
}

/**
 * The place in this list is the variant's number, and it also settles the seed and the colour.
 * Reordering would repaint the motifs, not just renumber them.
 */
const MOTIFS = [
  watchingStar,
  slogan('HE FELL', 'FOR US'),
  slogan('THE STAR', 'SEES'),
  handprints,
  tally,
  wormwood,
]
export const GRAFFITI_COUNT = MOTIFS.length

/**
 * `n` must be an index of MOTIFS. The tally gets a smaller panel, 1 by 0.75, in the canvas's own
 * proportions.
 */
export function buildGraffiti(n: number): Group {
  const b = furnitureBuilder(8180 + n)
  const [w, h] = MOTIFS[n] === tally ? [1, 0.75] : [1.5, 1.12]
  const material = finalMaterial(`final:meuble:graffiti:${n}`, () => {
    // Texels with an alpha below 0.4 are dropped, so the bare wall shows between the strokes
    // without blending. The offset favours the paint over the wall in the depth test.
    const decal = { alphaTest: 0.4, polygonOffset: true, polygonOffsetFactor: -2 }
    return new MeshStandardMaterial({
      map: graffitiTexture(n),
      roughness: 0.85,
      envMapIntensity: 0,
      ...decal,
    })
  })
  b.add(facingRoom(w, h).translate(0, 1.55, -0.012), material)
  return finishFurniture(b, 'graffiti', { wall: true })
}

export function graffitiTexture(n: number): Texture {
  return canvasTexture(`graffiti:${n}`, CANVAS.w, CANVAS.h, (ctx, w, h) => {
    const blood = BLOODS[n % BLOODS.length]
    // Must come before any drawing: it makes 64 × 48 units fill the 128 × 96 pixels.
    ctx.scale(CANVAS.scale, CANVAS.scale)
    ctx.fillStyle = ctx.strokeStyle = blood
    ctx.lineCap = ctx.lineJoin = 'round'
    MOTIFS[n]({ ctx, brush: new Brush(ctx, w, h), G: rng(3850 + n), blood })
  })
}

/**
 * Motifs call this after their own strokes. The size handed on is in pixels, not in grid units.
 */
function letItRun({ ctx, G, blood }: Hand, count: number, length = 1): void {
  paintDrips(ctx, CANVAS.w, CANVAS.h, G, count, blood, length)
}

function watchingStar(hand: Hand): void {
  const { ctx, brush, G, blood } = hand
  // Shakes the corners by up to one unit each way, but leaves the first where it is.
  const star = starDots(32, 22, 19, 7).map(
    ([x, y], k): Dot => (k ? [x + 2 * (G() - 0.5), y + 2 * (G() - 0.5)] : [x, y]),
  )
  ctx.lineWidth = 2.4
  ctx.beginPath()
  trace(ctx, star)
  ctx.closePath()
  ctx.stroke()
  ctx.lineWidth = 1.6
  ctx.beginPath()
  ctx.ellipse(32, 22, 6, 3, 0, 0, TAU)
  ctx.stroke()
  brush.oval(blood, 32.5, 22, 1.6)
  letItRun(hand, 9, 0.9)
}

function write({ ctx, G }: Hand, text: string, y: number): void {
  brushLettering(ctx, G, text, 32 + 3 * (G() - 0.5), y, 12.5, 59)
}

/**
 * Returns the motif, to be run when its texture is painted. Lines are 15.5 apart: the first at
 * 12.5, the second at 28.
 */
function slogan(...lines: string[]): (hand: Hand) => void {
  return hand => {
    for (const [i, line] of lines.entries()) write(hand, line, 12.5 + 15.5 * i)
    letItRun(hand, 11)
  }
}

function wormwood(hand: Hand): void {
  const { ctx, brush, G, blood } = hand
  write(hand, 'WORMWOOD', 15)
  for (const side of [-1, 1]) {
    // Nine dots from x = 23 to 41. The sine is 0 at both ends, so the lids meet there; in the
    // middle, at x = 32, they lie at 30.8 and 39.2.
    const lid = Array.from(
      { length: 9 },
      (_, k): Dot => [23 + (18 * k) / 8, 35 + side * 4.2 * Math.sin((Math.PI * k) / 8)],
    )
    brushStroke(ctx, G, lid, 1.7)
  }
  brush.oval(blood, 32.4, 35, 2.1)
  letItRun(hand, 11)
}

function handprints(hand: Hand): void {
  const { ctx, brush, G, blood } = hand
  for (let k = 0; k < 6; k++) {
    const x = 7 + 18 * (k % 3) + 8 * G()
    const y = 12 + 18 * Math.floor(k / 3) + 4 * G()
    // Each hand has its own place, turn and size; without save and restore these would pile up
    // from one to the next.
    ctx.save()
    ctx.translate(x, y)
    ctx.rotate((G() - 0.5) * 0.7)
    const size = 0.85 + 0.3 * G()
    // A negative width mirrors the print, which makes the other hand.
    ctx.scale(G() < 0.5 ? -size : size, size)
    handprint(hand)
    ctx.restore()
    for (let drip = 0; drip < 2; drip++) {
      // Drawn after the restore, so the drips run straight down however the hand is turned. They
      // begin at 5.5 sizes, inside the palm that ends at 6.5.
      const [left, length, wrist] = [x - 1.5 + 3 * G(), 3 + 9 * G(), y + 5.5 * size]
      brush.rect(blood, left, wrist, 0.8, length)
      brush.oval(blood, left + 0.4, wrist + length, 0.9, 1.1)
    }
  }
}

/**
 * Drawn about the middle of the palm's upper edge, with the fingers toward negative y.
 */
function handprint({ brush, blood }: Hand): void {
  brush.shape(blood, palm => {
    palm.moveTo(-3.2, 0)
    palm.quadraticCurveTo(-3.6, 4.5, -2, 6.5)
    palm.lineTo(2.2, 6.5)
    palm.quadraticCurveTo(3.6, 4, 3.2, 0)
  })
  for (const [root, length, splay] of FINGERS) {
    // A finger starts half a unit inside the palm. The second goes from (−0.75, 0.5) to about
    // (−1.01, −4.69).
    brush.line(blood, 1.5, [root, 0.5], [root + Math.sin(splay) * length, 0.5 - Math.cos(splay) * length])
  }
  brush.line(blood, 1.7, [-3, 3.8], [-6, 1.4])
}

/**
 * Sixteen gates in four rows, each of four uprights and a slash, make eighty days. Gate 6 stands
 * in column 2 of row 1, at (34, 16).
 */
function tally({ brush, G, blood }: Hand): void {
  for (let gate = 0; gate < 16; gate++) {
    const [x, y] = [6 + 14 * (gate % 4), 5 + 11 * Math.floor(gate / 4)]
    for (let k = 0; k < 4; k++) brush.line(blood, 1.2, [x + 2.4 * k, y], [x + 2.4 * k + G() - 0.5, y + 8])
    brush.line(blood, 1.2, [x - 1, y + 7], [x + 9, y + 1])
  }
}
