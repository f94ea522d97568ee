// Textures of what fills a room: rows of books, velvet, cobwebs.

import type { Texture } from 'three'
import { TAU } from '../../shared/maths'
import { pick, rng } from '../../shared/random'
import { fbmSpec, registerPainterMode } from '../../world/textures/painter'
import { fbm, makeTexture, type Rgb } from '../../world/textures/tex'
import { BLACK, parseHexColor as hex, lerpRgb as mix, scaleRgb } from './couleurs'

const BINDINGS = ['#5a1a14', '#2a3a22', '#4a3020', '#1e2a3a', '#6a4a20', '#3a1a2a', '#2a2420', '#7a6a50']

/** One shelf of books standing on the bottom edge; clear above them. */
export function bookSpinesTexture(n = 0): Texture {
  return makeTexture(
    `livres:${n}`,
    64,
    () => {
      // Shelved once a picture; the function returned then runs for each texel.
      const books = shelve(n)
      return (_u, v, x) => {
        // The books are sorted by `from` and the first starts at 0, so a book is found for every
        // column.
        const { from, height, colour } = books.findLast(book => book.from <= x)!
        if (v < 1 - height) return [0, 0, 0, 0]
        // From 0 at the top of the book to 1 at its foot: with a height of 0.75, v = 0.25 gives 0.
        const down = (v - (1 - height)) / height
        const gilt = Math.abs(down - 0.15) < 0.03 || Math.abs(down - 0.85) < 0.03
        const c = gilt ? mix(colour, hex('#c8a040'), 0.7) : colour
        return x === from ? mix(c, BLACK, 0.5) : c
      }
    },
    { alpha: true },
  )
}

function shelve(n: number): { from: number; height: number; colour: Rgb }[] {
  const g = rng(3401 + n)
  const books = []
  // Books are 2 to 5 texels wide. The last may run past 64, where the picture cuts it off.
  for (let from = 0; from < 64; ) {
    const width = 2 + Math.floor(4 * g())
    const height = 0.55 + 0.45 * g()
    const colour = scaleRgb(hex(pick(g, BINDINGS)), 0.7 + 0.5 * g())
    // Thrown away, yet taking it out would change every later book.
    g() // five draws a book
    books.push({ from, height, colour })
    from += width
  }
  return books
}

/** Four soft folds of pile across u. */
export function velvetTexture(colour: string): Texture {
  const pile = hex(colour)
  const spec = fbmSpec(3901, 6, 2)
  return makeTexture(
    `velours:${colour}`,
    32,
    () => {
      const A = fbm(...spec)
      // The weight swings between 0.2 and 1, so the pile goes from about 0.6 of its brightness to
      // all of it.
      return (u, v) => mix(mix(pile, BLACK, 0.5), pile, 0.6 + 0.4 * Math.sin(TAU * 4 * u + 2 * A(u, v)))
    },
    { gpu: () => ({ mode: 'velours', p: [pile], f: [spec] }) },
  )
}

// The twin of the painter above. `fract` drops whole turns, which leaves the sine as it was.
registerPainterMode(
  'velours',
  /* glsl */ `
vec4 peindre_velours(int x, int y, float u, float v) {
  float pli = 0.6 + 0.4 * sin(${TAU} * fract(4.0 * u) + 2.0 * fbm(0, u, v));
  return vec4(mixC(mixC(uP[0].rgb, vec3(0.0), 0.5), uP[0].rgb, pli), 255.0);
}`,
)

/** A corner web, spun from the bottom left. */
export function cobwebTexture(): Texture {
  return makeTexture(
    "toile d'araignée",
    32,
    () => (u, v) => {
      const r = Math.hypot(u, 1 - v)
      const angle = Math.atan2(1 - v, u)
      // Spokes at 0°, 36° and 72°. Dividing by `r` keeps their width even; the 0.2 avoids a
      // division by zero in the corner.
      const spoke = Math.abs(Math.sin(5 * angle)) < 0.05 / Math.max(0.2, r)
      const spiral = Math.abs(Math.sin(28 * r - 0.6 * angle)) < 0.12
      return r <= 1 && (spoke || spiral) ? [210, 210, 200, Math.round(180 * (1 - 0.6 * r))] : [0, 0, 0, 0]
    },
    { alpha: true, repeat: false },
  )
}
