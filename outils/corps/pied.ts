// The left foot as a cobbler's last: a round heel, a waist, a ball, a toe that springs; the ankle stands in the shin.
import type { Cage, Tri } from './cage'
import type { P3 } from './champ'

/**
 * From heel to toe, in centimetres on the man: z, x of the middle, then half-width and height of the sole, of the
 * widest place and of the top. A shoe grows away from the foot's middle: a narrow sole grows down, not sideways.
 */
const FORME = [
  [-9.3, 11.05, 1.6, 0.3, 2.2, 3, 1.2, 5.8],
  [-7.2, 11.05, 2.3, 0, 3.3, 3.2, 1.7, 8.2],
  [-3, 11.05, 2.7, 0, 3.6, 3.8, 2.2, 9.6],
  [1, 11.1, 2.6, 0, 3.6, 3.6, 1.7, 8.8],
  [5, 11.2, 2.3, 0, 3.9, 3, 2.1, 6.5],
  [10, 11.4, 1.9, 0, 4.5, 2.1, 2.6, 4.6],
  [14.2, 11.3, 1.7, 0, 4.3, 1.9, 2.6, 3.8],
  [17.2, 11, 1.4, 0.15, 3.1, 2, 1.9, 3.3],
]
const TALON: P3 = [11.05, 3.2, -10.1]
/** Just over the middle of the last ring: under it, a sole would pull it down. */
const POINTE: P3 = [10.95, 2.05, 19]

export function pied(): Cage {
  const points = FORME.flatMap(([z, x, semelle, bas, cote, mi, dessus, haut]): P3[] => [
    [x + semelle, bas, z],
    [x + cote, mi, z],
    [x + dessus, haut, z],
    [x - dessus, haut, z],
    [x - cote, mi, z],
    [x - semelle, bas, z],
  ])
  const dernier = points.length - 6
  const talon = points.push(TALON) - 1
  const pointe = points.push(POINTE) - 1
  const tris: Tri[] = []
  for (let j = 0; j < 6; j++) {
    const k = (j + 1) % 6
    tris.push([k, j, talon], [dernier + j, dernier + k, pointe])
    for (let i = 0; i < dernier; i += 6) {
      const [a, b] = [i + j, i + k]
      // The two sides are cut alike.
      if (j < 3) tris.push([a, b, b + 6], [a, b + 6, a + 6])
      else tris.push([a, b, a + 6], [b, b + 6, a + 6])
    }
  }
  return { points, tris }
}
