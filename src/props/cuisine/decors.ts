// The eight services of the house, on one atlas. Each decor is painted about the middle of a plate of radius 32.

import type { Texture } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { SIDES } from '../assises/formes'
import { Brush, canvasTexture, wander } from '../manoir-tex'
import { write } from './etiquettes'

const { cos, floor, sin } = Math

/**
 * The position in this list is at once the cell in the atlas and the offset of the seed, so
 * inserting a decor moves and re-ages all those after it.
 */
const DECORS: [ground: string, paint: (brush: Brush) => void][] = [
  ['#e8e4d8', bluePrint],
  ['#ece2cc', roses],
  ['#f0eee6', bands],
  ['#eadcb8', blueAndGold],
  ['#f2f0ea', monogram],
  ['#efe6dc', redToile],
  ['#e8dcc0', hunt],
  ['#eceae4', basket],
]

export function plateAtlas(): Texture {
  return canvasTexture('cuisine:assiettes', 256, 128, (ctx, w, h) => {
    for (const t of DECORS.keys()) {
      ctx.save()
      // Four cells to a row, with the origin in the middle of the cell: hunt, at index 6, is
      // painted about (160, 96).
      ctx.translate((t % 4) * 64 + 32, floor(t / 4) * 64 + 32)
      platePattern(new Brush(ctx, w, h), t)
      ctx.restore()
    }
  })
}

function platePattern(brush: Brush, t: number): void {
  // A seed for each plate keeps its cracks and chip the same however the other plates are painted.
  const [[ground, paint], g] = [DECORS[t], rng(9300 + t)]
  brush.oval(ground, 0, 0, 32)
  paint(brush)
  // Laid over the decor, so that paint and ground yellow together, a little darker towards the
  // rim. The cracks and the chip come after it and keep their own colours.
  const yellowed = brush.ctx.createRadialGradient(0, 0, 4, 0, 0, 32)
  yellowed.addColorStop(0, 'rgba(150,120,60,0.12)')
  yellowed.addColorStop(1, 'rgba(90,70,40,0.2)')
  brush.oval(yellowed, 0, 0, 32)
  for (let k = 0; k < 6; k++)
    brush.line('rgba(80,60,40,0.25)', 0.5, ...wander(g, [(g() - 0.5) * 50, (g() - 0.5) * 50], 4, 12))
  const chip = TAU * g()
  // Turned by the angle at which it sits, so its longer axis lies along the radius and the chip
  // bites into the rim.
  brush.oval('#8a7a62', 31 * cos(chip), 31 * sin(chip), 2.5, 1.5, chip)
}

function fillet(brush: Brush, colour: string, radius: number, width = 1): void {
  brush.ring(colour, width, 0, 0, radius)
}

/** Each copy is painted about its own origin, with +x outward. */
function motifRing({ ctx }: Brush, count: number, radius: number, motif: (i: number) => void): void {
  for (let i = 0; i < count; i++) {
    ctx.save()
    // Rotation has to come before the shift: copy 1 of 6 at radius 25 lands near (12.5, 21.7). The
    // other way round, the copies would pile up at (radius, 0), each merely spinning in place.
    ctx.rotate((TAU * i) / count)
    ctx.translate(radius, 0)
    motif(i)
    ctx.restore()
  }
}

function house(brush: Brush, colour: string, x: number, ground: number): void {
  // y grows downwards, so what stands on the ground is subtracted from it. With ground at 5 the
  // walls go from -2 to 5 and the roof's peak is at -8.
  brush.rect(colour, x - 5, ground - 7, 10, 7)
  brush.polygon(colour, [x - 7, ground - 7], [x, ground - 13], [x + 7, ground - 7])
  brush.rect(colour, x + 2, ground - 14, 2, 5)
}

function tree(brush: Brush, colour: string, x: number, ground: number): void {
  brush.rect(colour, x - 1, ground - 8, 2, 8)
  brush.oval(colour, x, ground - 11, 5, 4)
  brush.oval(colour, x + 2, ground - 7, 4, 2)
}

function bluePrint(brush: Brush): void {
  const [dark, light] = ['#1e3a8a', '#2a4aa0']
  fillet(brush, dark, 31, 5)
  motifRing(brush, 16, 26, () => brush.oval(light, 0, 0, 2, 3))
  fillet(brush, dark, 21)
  brush.oval(light, 2, 11, 10, 3)
  house(brush, dark, -7, 5)
  tree(brush, light, 9, 5)
  brush.line(dark, 1, [-17, 5.5], [17, 5.5])
  // Two birds, each a V: x = -3 gives wing tips at y = -17 and a body at -15. Dividing x by 3 sets
  // the second one a little lower.
  for (const x of [-3, 4]) brush.line(dark, 1, [x - 2, x / 3 - 16], [x, x / 3 - 14], [x + 2, x / 3 - 16])
}

function roses(brush: Brush): void {
  motifRing(brush, 6, 25, () => {
    // Along the rim is y here, so the leaves lie on either side of the flower. They are painted
    // first and the flower covers their inner ends.
    brush.oval('#3a6a2a', -1, -6, 1.6, 3.2, 0.4)
    brush.oval('#4a7a32', -1, 6, 1.6, 3.2, -0.4)
    brush.oval('#c04a5a', 0, 0, 4)
    brush.oval('#8a2032', 0, 0, 2)
  })
  fillet(brush, '#b08a3a', 31)
  brush.oval('#3a6a2a', 6, 5, 5, 2.2, 0.6)
  brush.oval('#c04a5a', 0, 0, 6)
  brush.oval('#d86a7a', -1, -1, 3)
}

function bands(brush: Brush): void {
  fillet(brush, '#2a6a3a', 30, 2)
  fillet(brush, '#2a6a3a', 26)
  fillet(brush, '#b08a3a', 20)
}

function blueAndGold(brush: Brush): void {
  const [blue, leaf] = ['#2a4a9a', '#3a7a3a']
  fillet(brush, blue, 30, 2)
  fillet(brush, '#c0a020', 27)
  motifRing(brush, 4, 22, () => {
    brush.oval(leaf, 0, 4, 1.4, 3)
    brush.oval(blue, 0, 0, 2.5)
  })
  // Stem and leaves go down before the petals, which then overlap the stem's top; the red centre
  // hides where the petals meet.
  brush.line(blue, 1.2, [0, 3], [1, 12], [-1, 18])
  for (const s of SIDES) brush.oval(leaf, 4 * s, 14, 4, 1.5, -0.5 * s)
  motifRing(brush, 6, 6, () => brush.oval('#e0b020', 0, 0, 5, 2.5))
  brush.oval('#c0402a', 0, 0, 3)
}

function monogram(brush: Brush): void {
  fillet(brush, '#a8822a', 30, 2)
  fillet(brush, '#a8822a', 22)
  write(brush.ctx, 'A', 'bold 22px serif', '#8a6420', 0, 1)
  motifRing(brush, 12, 26, () => brush.oval('#a8822a', 0, 0, 1))
}

function redToile(brush: Brush): void {
  const [red, pale] = ['#a8323a', '#f2dcdc']
  fillet(brush, red, 31, 6)
  // Twenty is even, so the two colours still alternate where the ring closes. An odd count would
  // put two red ones side by side.
  motifRing(brush, 20, 26, i => brush.oval(i % 2 ? '#e8c8c8' : red, 0, 0, 1.5, 2.5))
  brush.oval(pale, 0, 0, 20)
  fillet(brush, red, 20)
  house(brush, red, 5, 7)
  // A door in the house just painted, whose walls span x = 0 to 10: it uses the medallion's own
  // pale colour, so it looks cut out.
  brush.rect(pale, 4, 2, 2, 5)
  tree(brush, '#b8424a', -10, 7)
  brush.line(red, 1, [-16, 7.5], [16, 7.5])
}

function hunt(brush: Brush): void {
  const brown = '#5a3a20'
  fillet(brush, brown, 31, 5)
  // The index serves as an angle in radians, which tilts each leaf differently without a random
  // draw.
  motifRing(brush, 10, 26, i => brush.oval('#6a4a2a', 0, 0, 3, 1.5, i))
  fillet(brush, brown, 20)
  brush.oval(brown, -2, 2, 8, 3.5)
  // The feet are 1.2 times as far from the middle as the hips, so the legs splay: -8 goes to -9.6
  // and 4 to 4.8.
  for (const x of [-8, -5, 2, 4]) brush.line(brown, 1.2, [x, 3], [1.2 * x, 11])
  brush.line(brown, 3, [4, 1], [7, -5])
  brush.oval(brown, 9, -6, 3.2, 1.7, 0.3)
  for (const s of SIDES) {
    brush.line(brown, 0.8, [7, -7], [6 + 3 * s, -11], [5 + 3 * s, -15])
    brush.line(brown, 0.8, [6 + 3 * s, -11], [6 + 6 * s, -13])
  }
  brush.line(brown, 1, [-14, 11.5], [14, 11.5])
}

function basket(brush: Brush): void {
  const [blue, fruit] = ['#1a3a8a', '#2a50a8']
  fillet(brush, blue, 31, 3)
  // Every third dot is drawn long, 8 of the 24, and as 24 divides by 3 the rhythm closes evenly.
  motifRing(brush, 24, 27, i => brush.oval(blue, 0, 0, 1, i % 3 ? 1 : 2.5))
  fillet(brush, blue, 23)
  // Two curves share their ends at (-13, 3) and (13, 3). In the middle one sags to y = 15 and the
  // other to y = 6, and the crescent between them is the basket.
  brush.shape(blue, ctx => {
    ctx.moveTo(-13, 3)
    ctx.quadraticCurveTo(0, 27, 13, 3)
    ctx.quadraticCurveTo(0, 9, -13, 3)
  })
  // Painted after the basket, so the lower fruit overlap its rim.
  motifRing(brush, 7, 9, () => brush.oval(fruit, 0, 0, 3, 2))
  brush.oval(fruit, 0, -2, 3)
}
