// The eighteen pictures that stand in for a painting whose image is missing, each under its old varnish.

import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { Brush, type Dot, starDots } from './pinceau'

/**
 * Colours are CSS strings. An optional part that is left out is simply not painted.
 */
interface Portrait {
  fond: string
  robe: string
  col?: string
  peau: string
  cheveux: string
  longs?: boolean
  barbe?: string
  yeuxRouges?: boolean
}

/** The brush, the canvas's size and middle, and the picture's own generator. */
interface Easel {
  /**
   * Pixels and shares of `w` and `h` are mixed freely in the pictures, so another canvas size
   * shifts parts against each other.
   */
  b: Brush
  w: number
  h: number
  cx: number
  G: Generator
}

/**
 * Factors that mirror an offset from the middle: `cx + 4 * s` gives 4 pixels to the left, then 4
 * to the right.
 */
const SIDES = [-1, 1]

// biome-ignore format: in the order of their numbers
const PICTURES = [
  founder, lady, moonlitFirs, fallingStar, theChosen, stillLife, congregation, darkLake, stagPriest,
  beak, carcass, burningVillage, crackedFace, beast, manyEyes, gallows, baptism, lastAshford,
]

/**
 * A number without an entry gets the last picture. Picture and varnish draw from separate
 * generators (3600 + n and 3700 + n), so a change in how often a picture draws leaves its cracks
 * where they were.
 */
export function paintPainting(ctx: Context2D, w: number, h: number, n: number): void {
  const b = new Brush(ctx, w, h)
  const picture = PICTURES[n] ?? lastAshford
  picture({ b, w, h, cx: w / 2, G: rng(3600 + n) })
  paintingVarnish(b, 3700 + n)
}

function paintingVarnish(b: Brush, seed: number): void {
  const { w, h } = b
  const G = rng(seed)
  // On 64 × 64 the radii are 12.8 and 48, and a corner lies about 45 from the middle, so the
  // darkening is nearly complete there.
  b.glow(w / 2, h / 2, 0.2 * Math.min(w, h), 0.75 * Math.max(w, h), [
    'rgba(120,90,20,0.08)',
    'rgba(10,6,2,0.65)',
  ])
  // Each crack takes ten draws: two for its start and two for each of its four steps, which go at
  // most 5 pixels along either axis.
  for (let k = 0; k < 18; k++) {
    b.line(
      'rgba(0,0,0,0.25)',
      1,
      ...wander([G() * w, G() * h], 4, () => [10 * (G() - 0.5), 10 * (G() - 0.5)]),
    )
  }
}

/**
 * Returns `steps + 1` dots, each step added to the dot before it. `move` runs once a step and in
 * order, so it may carry state along, as the heading in `manyEyes` does. The `wander` of
 * `pinceau.ts` is another function, with a fixed stride.
 */
function wander(start: Dot, steps: number, move: () => Dot): Dot[] {
  const dots = [start]
  for (let k = 0; k < steps; k++) {
    const [dx, dy] = move()
    dots.push([dots[k][0] + dx, dots[k][1] + dy])
  }
  return dots
}

/**
 * Paints from back to front: clothes, face, neck, hair, beard, and the eyes and mouth last.
 * Callers add their own details afterwards, on top.
 */
function paintPortrait({ b, w, h, cx }: Easel, sitter: Portrait): void {
  const { fond, robe, col, peau, cheveux, longs, barbe, yeuxRouges } = sitter
  b.fill(fond)
  // The outline stays open along the bottom edge; filling closes it.
  b.shape(robe, ctx => {
    ctx.moveTo(cx - 0.42 * w, h)
    ctx.quadraticCurveTo(cx - 0.4 * w, 0.62 * h, cx, 0.6 * h)
    ctx.quadraticCurveTo(cx + 0.4 * w, 0.62 * h, cx + 0.42 * w, h)
  })
  if (col) b.polygon(col, [cx - 6, 0.6 * h], [cx, 0.72 * h], [cx + 6, 0.6 * h])
  b.oval(peau, cx, 0.42 * h, 0.15 * w, 0.15 * h)
  b.rect(peau, cx - 4, 0.5 * h, 8, 0.1 * h)
  // Slightly wider than the face (0.16 against 0.15 of the width) and 0.01 of the height above its
  // top, so that no skin shows round the hair.
  b.halfOval(cheveux, 'upper', cx, 0.34 * h, 0.16 * w, 0.08 * h)
  // The offsets are left edges. With a width of 0.06 the strips cover -0.17 to -0.11 and 0.11 to
  // 0.17, which is symmetrical.
  if (longs) for (const x of [-0.17, 0.11]) b.rect(cheveux, cx + x * w, 0.33 * h, 0.06 * w, 0.22 * h)
  if (barbe) {
    b.halfOval(barbe, 'lower', cx, 0.5 * h, 0.12 * w, 0.07 * h)
    // The right strip starts its own 3 pixels further in, so both end flush with the sides of the
    // face.
    for (const x of [-0.15 * w, 0.15 * w - 3]) b.rect(barbe, cx + x, 0.4 * h, 3, 0.1 * h)
  }
  for (const x of [-7, 3]) b.rect('rgba(20,10,8,0.85)', cx + x, 0.41 * h, 4, 2)
  // Two pixels inside a dark eye of four: -6 to -4 within -7 to -3, which leaves a dark pixel on
  // either side.
  if (yeuxRouges) for (const x of [-6, 4]) b.rect('#c01810', cx + x, 0.41 * h, 2, 2)
  b.rect('rgba(90,40,30,0.6)', cx - 3, 0.48 * h, 6, 1)
}

/**
 * `half` is in pixels, `neck` a share of the height. A `neck` below 0.6 lifts the middle above the
 * two shoulder points.
 */
function shoulders({ b, h, cx }: Easel, colour: string, half: number, neck: number): void {
  b.polygon(colour, [cx - half, h], [cx - 14, 0.6 * h], [cx, neck * h], [cx + 14, 0.6 * h], [cx + half, h])
}

function founder(easel: Easel): void {
  paintPortrait(easel, {
    fond: '#1a1410',
    robe: '#0e0c0c',
    peau: '#b08a6a',
    cheveux: '#3a2a20',
    barbe: '#4a3a2a',
    col: '#d8d0c0',
  })
}

function lady(easel: Easel): void {
  const { b, h, cx } = easel
  paintPortrait(easel, { fond: '#20261e', robe: '#3a1a2a', peau: '#d0aa8a', cheveux: '#2a1a12', longs: true })
  b.rect('#d8d0c0', cx - 8, 0.6 * h, 16, 2)
}

function moonlitFirs({ b, w, h, G }: Easel): void {
  b.gradient(['#0e1420', '#2a3440', '#141a14'], [0, 0.6, 1])
  b.oval('#d8d4b8', 0.7 * w, 0.2 * h, 5)
  // Six draws a tree: place, foot, tip and three for the colour. The trees are not sorted by their
  // foot, so a later one covers an earlier one wherever they meet.
  for (let k = 0; k < 14; k++) {
    const x = G() * w
    const foot = h * (0.7 + 0.3 * G())
    const tip = foot - 14 - 16 * G()
    b.polygon(
      `rgb(${10 + 14 * G()},${20 + 16 * G()},${14 + 10 * G()})`,
      [x, tip],
      [x - 6, foot],
      [x + 6, foot],
    )
  }
}

function fallingStar({ b, w, h }: Easel): void {
  b.fill('#100806')
  // A glow fills the whole canvas, so its last colour must be transparent, or it would wipe out
  // the background beyond 22 pixels.
  b.glow(0.55 * w, 0.22 * h, 1, 22, ['#ffd0a0', '#c02010', 'rgba(60,0,0,0)'], [0, 0.3, 1])
  b.line('#a01810', 2, [0.55 * w, 0.22 * h], [0.15 * w, -4])
  b.rect('#1a1616', 0.15 * w, 0.66 * h, 0.7 * w, 0.22 * h)
  b.polygon('#1a1616', [0.12 * w, 0.66 * h], [0.5 * w, 0.52 * h], [0.88 * w, 0.66 * h])
  for (let k = 0; k < 6; k++) b.rect('#c84020', 0.2 * w + 5 * k, 0.72 * h, 2, 3)
  b.rect('#0a0806', 0, 0.88 * h, w, 0.12 * h)
}

function theChosen(easel: Easel): void {
  const { b, h, cx } = easel
  const colours = { fond: '#140c0a', robe: '#6a1210', peau: '#c09a7a', cheveux: '#d8d4cc', col: '#d8c060' }
  paintPortrait(easel, { ...colours, longs: true, yeuxRouges: true })
  // Set at 0.82 of the height, below the collar's tip at 0.72.
  b.polygon('#c8a040', ...starDots(cx, 0.82 * h, 5, 2))
}

function stillLife({ b, w, h }: Easel): void {
  b.fill('#16120c')
  b.rect('#3a2a1a', 0, 0.7 * h, w, 0.3 * h)
  b.oval('#6a4a2a', 0.45 * w, 0.62 * h, 14, 6, 0.3)
  b.oval('#5a2a1a', 0.7 * w, 0.66 * h, 6, 5)
  b.rect('#8a7a3a', 0.15 * w, 0.4 * h, 4, 26)
}

function congregation({ b, h, cx }: Easel): void {
  b.fill('#14100c')
  for (let k = 0; k < 7; k++) {
    // The first four stand at 5, 16, 27 and 38; the other three, in the upper row, at 10, 21 and
    // 32, about half a step across.
    const x = 5 + 11 * (k % 4) + (k > 3 ? 5 : 0)
    const y = (k > 3 ? 0.38 : 0.62) * h
    b.rect('#0a0808', x - 4, y, 8, 18)
    b.oval('#b8987a', x, y - 3, 3)
  }
  b.oval('#a01810', cx, 0.14 * h, 3)
}

function darkLake({ b, w, h, G }: Easel): void {
  // The narrow gap between the stops 0.5 and 0.55 makes the shore line. The streaks below start at
  // 0.55, so none lands in the sky.
  b.gradient(['#3a4a5a', '#5a6a72', '#1a2a34', '#0e161c'], [0, 0.5, 0.55, 1])
  for (let k = 0; k < 12; k++) b.rect('#d8d8d0', G() * w, h * (0.55 + 0.4 * G()), 3 + 6 * G(), 1)
}

function stagPriest(easel: Easel): void {
  const { b, h, cx } = easel
  b.gradient(['#1a0806', '#050202'])
  shoulders(easel, '#6a1210', 18, 0.55)
  b.oval('#3a2a1a', cx, 0.42 * h, 7, 10)
  b.oval('#2a1e14', cx, 0.5 * h, 4, 6)
  // One main antler and two short tines a side, each tine starting close to the main line so that
  // the strokes read as one.
  for (const s of SIDES) {
    b.line('#c8b896', 1.5, [cx + 4 * s, 0.34 * h], [cx + 12 * s, 0.16 * h], [cx + 18 * s, 0.06 * h])
    b.line('#c8b896', 1.5, [cx + 9 * s, 0.24 * h], [cx + 15 * s, 0.2 * h])
    b.line('#c8b896', 1.5, [cx + 13 * s, 0.13 * h], [cx + 10 * s, 0.04 * h])
  }
  for (const s of SIDES) b.oval('#ff3020', cx + 3 * s, 0.4 * h, 1.2, 1)
}

function beak({ b, h, cx, G }: Easel): void {
  b.gradient(['#120a06', '#060403'])
  b.oval('#3a2a20', cx - 4, 0.38 * h, 9, 12)
  b.oval('#4a382a', cx - 3, 0.3 * h, 5, 6)
  b.oval('#0a0505', cx - 1, 0.32 * h, 1.5, 2.5)
  b.polygon('#c8b4a0', [cx + 2, 0.36 * h], [cx + 20, 0.5 * h], [cx + 18, 0.56 * h], [cx, 0.45 * h])
  b.oval('#8a1010', cx + 2, 0.38 * h, 3, 2)
  for (let k = 0; k < 6; k++) b.rect('#8a1010', cx + 4 + 12 * G(), h * (0.45 + 0.3 * G()), 1, 3 + 8 * G())
  // Comes after the drops and hides those parts of them that fall within its right edge.
  b.polygon('#2a1e16', [cx - 12, h], [cx - 10, 0.5 * h], [cx + 4, 0.5 * h], [cx + 6, h])
}

function carcass({ b, h, cx, G }: Easel): void {
  b.gradient(['#0e0a08', '#1a1210'])
  b.line('#3a3632', 1, [cx, 0], [cx, 8])
  b.polygon('#8a2018', [cx - 6, 10], [cx + 6, 10], [cx + 5, 0.62 * h], [cx - 5, 0.62 * h])
  // Fixed rows, 14 to 42, whereas the trunk ends at a share of the height. The oval painted next
  // covers whatever of them it reaches.
  for (let k = 0; k < 8; k++) b.rect('#c8a090', cx - 5, 14 + 4 * k, 10, 1)
  b.oval('#7a1a14', cx, 0.68 * h, 5, 6)
  for (const s of SIDES) {
    b.polygon('#8a2a1e', [cx + 5 * s, 14], [cx + 12 * s, 0.7 * h], [cx + 10 * s, 0.72 * h], [cx + 4 * s, 20])
  }
  for (let k = 0; k < 5; k++) b.rect('#5a0808', cx - 4 + 8 * G(), 0.74 * h, 1, h * (0.1 + 0.2 * G()))
}

function burningVillage({ b, w, h, cx, G }: Easel): void {
  const ground = 0.78 * h
  b.gradient(['#5a0e06', '#1a0604'])
  b.glow(cx + 6, 0.18 * h, 1, 16, ['#ffe0a0', '#ff3010', 'rgba(90,10,0,0)'], [0, 0.3, 1])
  // Houses 8 wide every 10 pixels, from 2 to 50. The roof rises 5 above the eaves and the flame 10
  // to 18, so fire shows above every ridge.
  for (let k = 0; k < 5; k++) {
    const x = 2 + 10 * k
    const eaves = ground - 10 - 8 * G()
    b.polygon('#0a0606', [x, ground], [x + 8, ground], [x + 8, eaves], [x + 4, eaves - 5], [x, eaves])
    b.polygon(
      `rgba(255,${100 + 80 * G()},20,0.9)`,
      [x + 2, eaves],
      [x + 4, eaves - 10 - 8 * G()],
      [x + 6, eaves],
    )
  }
  b.rect('#050303', 0, ground, w, 0.22 * h)
}

function crackedFace(easel: Easel): void {
  const { b, h, cx, G } = easel
  paintPortrait(easel, { fond: '#16120e', robe: '#0c0a0a', peau: '#a8a49a', cheveux: '#1a1210', longs: true })
  // Laid over the portrait's own eyes, so this has to follow `paintPortrait`.
  for (const s of SIDES) b.oval('#000000', cx + 4 * s, 0.415 * h, 2.5, 2)
  for (let k = 0; k < 9; k++) {
    // Sideways a step may go either way, but down it goes 2 to 5 pixels, so a crack never climbs
    // and ends 8 to 20 pixels below its start.
    b.line(
      '#1a1010',
      0.8,
      ...wander([cx + 8 * (G() - 0.5), 0.44 * h], 4, () => [5 * (G() - 0.5), 2 + 3 * G()]),
    )
  }
  b.rect('#3a0606', cx - 4, 0.45 * h, 1, 6)
  b.rect('#3a0606', cx + 3, 0.45 * h, 1, 5)
}

function beast({ b, w, h, cx, G }: Easel): void {
  b.gradient(['#0a120c', '#060806'])
  for (let k = 0; k < 8; k++) b.rect('#0e1a10', G() * w, 0, 2 + 3 * G(), h)
  b.oval('#5a4028', cx, 0.6 * h, 14, 7)
  for (const leg of [-10, -6, 6, 10]) b.rect('#5a4028', cx + leg, 0.64 * h, 2, 12)
  b.oval('#c8a890', cx - 12, 0.48 * h, 5, 6)
  for (const eye of [-13.5, -10.5]) b.oval('#0a0505', cx + eye, 0.47 * h, 1, 0.8)
  b.rect('#5a1010', cx - 13, 0.51 * h, 3, 1)
}

function manyEyes({ b, h, cx, G }: Easel): void {
  const cy = 0.55 * h
  b.gradient(['#0a0404', '#140606'])
  for (let k = 0; k < 12; k++) {
    // Kept between the steps of one tendril: each step turns it by at most 0.4 radians, which
    // bends the line smoothly where free steps would jitter.
    let heading = TAU * G()
    const tendril = wander([cx, cy], 6, () => {
      heading += 0.8 * (G() - 0.5)
      return [4 * Math.cos(heading), 4 * Math.sin(heading)]
    })
    b.line('#4a0808', 1.5, ...tendril)
  }
  // Covers the roots of the tendrils, which all start at its centre.
  b.oval('#1a0a08', cx, cy, 11, 9)
  for (let k = 0; k < 7; k++) {
    // At most 8 and 6 pixels from the centre. Even the corner (8, 6) lies within the 11 × 9 oval,
    // as 64/121 + 36/81 is about 0.97.
    const [x, y] = [cx + 16 * (G() - 0.5), cy + 12 * (G() - 0.5)]
    b.oval('#d8c8a0', x, y, 2, 1.4)
    b.oval('#c01810', x, y, 0.8)
  }
  b.glow(cx, cy, 1, 18, ['rgba(255,40,10,0.5)', 'rgba(0,0,0,0)'])
}

function gallows({ b, w, h, cx }: Easel): void {
  const black = '#060404'
  b.gradient(['#2a0806', '#080404'])
  b.oval('#c02010', cx + 10, 0.2 * h, 7)
  b.rect(black, cx - 2, 0.3 * h, 3, 0.7 * h)
  for (const s of SIDES) {
    b.polygon(black, [cx, 0.34 * h], [cx + 20 * s, 0.26 * h], [cx + 20 * s, 0.29 * h], [cx, 0.38 * h])
  }
  // The head comes last and spans 6 to 10 pixels below the beam line, which hides both the end of
  // the rope at 7 and the top of the body at 9.
  for (const t of [-15, -6, 12]) {
    b.rect(black, cx + t, 0.28 * h, 0.6, 7)
    b.rect('#140c0a', cx + t - 2, 0.28 * h + 9, 4, 12)
    b.oval('#1a1210', cx + t, 0.28 * h + 8, 2)
  }
  b.rect(black, 0, 0.9 * h, w, 0.1 * h)
}

function baptism({ b, h, cx }: Easel): void {
  b.gradient(['#100606', '#060303'])
  b.oval('#8a1008', cx, 0.75 * h, 18, 5)
  b.glow(cx, 0.75 * h, 1, 18, ['rgba(255,60,20,0.6)', 'rgba(0,0,0,0)'])
  for (const t of [-18, -10, 10, 18]) {
    const x = cx + t
    b.polygon(
      '#3a0a08',
      [x - 3, 0.72 * h],
      [x + 3, 0.72 * h],
      [x + 2, 0.45 * h],
      [x, 0.4 * h],
      [x - 2, 0.45 * h],
    )
  }
  // Painted after the four figures and the pool, so it stands in front of them.
  b.polygon('#7a1410', [cx - 4, 0.7 * h], [cx + 4, 0.7 * h], [cx + 3, 0.38 * h], [cx - 3, 0.38 * h])
  b.oval('#c8a890', cx, 0.34 * h, 3, 3.5)
  b.oval('#d8c0a8', cx + 3, 0.66 * h, 4, 2, 0.4)
}

/**
 * Number 17, and also the fallback of `paintPainting`.
 */
function lastAshford(easel: Easel): void {
  const { b, h, cx } = easel
  const hollow = '#0a0806'
  b.gradient(['#141210', hollow])
  shoulders(easel, '#2a1a2a', 16, 0.56)
  b.rect('#d8d0c0', cx - 6, 0.58 * h, 12, 3)
  b.oval('#d0c8b4', cx, 0.38 * h, 9, 11)
  for (const s of SIDES) b.oval(hollow, cx + 3.5 * s, 0.37 * h, 2.5, 3)
  b.polygon(hollow, [cx, 0.42 * h], [cx - 1.5, 0.46 * h], [cx + 1.5, 0.46 * h])
  // Seven dark strokes 0.8 wide and 1.4 apart; the 0.6 of skull left between them reads as teeth.
  for (let t = -3; t <= 3; t++) b.rect(hollow, cx + 1.4 * t, 0.49 * h, 0.8, 2.5)
  b.oval('#1a1010', cx, 0.27 * h, 10, 5)
}
