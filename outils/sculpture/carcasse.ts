// A gutted deer, hung by the hocks from a gambrel along x, head down, its open belly to +z.
import { Depouille, teteDeCerf } from './betes'
import { arc, bruit, fut, oeuf, os, patiner } from './glaise'
import { lisser, type Maille, matiere, meler, pose, reunir, simplifier, triangles, tube } from './maille'

const PEAU = matiere('#80613f')
const CHAIR = matiere('#74302a', { eclat: 0.6 })
const CAILLOT = matiere('#3e1210', { eclat: 0.6 })
const GRAS = matiere('#c8ac90', { eclat: 0.3 })
const SABOT = matiere('#1e1814')
const TINET = matiere('#5e4a34')

function corps(): Maille {
  const g = new Depouille(CHAIR)
  g.paire(() => {
    g.plus(
      0,
      fut(
        [-101, 0, 6, 7, 7],
        [-90, 1, 12.5, 12, 16],
        [-74, 1, 15, 12.5, 18],
        [-58, 0, 12.5, 11, 13],
        [-46, -1, 11.5, 10, 9],
        [-36, -2, 9, 8, 6],
      ),
    )
    g.plus(
      4,
      arc([7, -42, -2, 9], [14, -28, 2, 7], [20, -15, -1, 3.4], [23.5, -3, -1, 2.1]),
      oeuf(11, -88, 3, 4.6, 12, 8),
    )
    g.teinte(
      1.5,
      GRAS,
      oeuf(0, -42, -11, 8, 9, 4),
      os([20, -14, -1, 3], [23.5, -3, -1, 3]),
      os([0, -50, -11, 1], [0, -80, -12, 1]),
    )
    g.creux(
      1.2,
      CAILLOT,
      arc([22, -18, 1, 0.3], [20.6, -29, 5, 0.7], [14, -42, 5, 0.6]),
      arc([18, -20, -5, 0.3], [14, -32, -7.6, 0.7], [9, -46, -11, 0.4]),
    )
    g.teinte(3, meler(CHAIR, GRAS, 0.6), (x, y, z) => 2 - 6 * bruit(x / 5, y / 13, z / 5))
    for (let k = 0; k < 7; k++)
      g.teinte(0.7, meler(CHAIR, GRAS, 0.75), (x, y, z) =>
        Math.max(Math.abs(y + 60 + 4 * k - z * 0.1) - 0.7, 7 - x),
      )
    // Skinned from the hocks down to the shoulders, where the hide hangs in a roll.
    g.en(PEAU).plus(1, fut([-102, 0, 7, 8, 8], [-94, 1, 15, 13, 15], [-87, 1, 17, 14, 16]))
    g.plus(1, os([23.5, -3, -1, 2.3], [25, -2.6, 7, 1.6]))
    g.creux(1, GRAS, oeuf(0, -66, 12, 9.6, 28, 12)).creux(1, CAILLOT, oeuf(0, -68, 4, 10.4, 24, 11.6))
    g.en(GRAS)
    for (let k = 0; k < 9; k++) g.plus(0.5, oeuf(0, -48 - 4.6 * k, -6.4, 1.9, 1.8, 2))
  })
  g.en(PEAU).plus(
    3,
    arc([10, -93, 6, 5.4], [12, -100, 18, 3.2], [12, -101, 29, 2], [11, -116, 34, 1.4]),
    arc([-10, -93, 6, 5.4], [-12, -102, 17, 3.2], [-13, -105, 27, 2], [-13, -121, 30, 1.4]),
  )
  g.en(SABOT).plus(
    0.5,
    os([11, -116, 34, 1.8], [10.6, -121, 35.2, 0.9]),
    os([-13, -121, 30, 1.8], [-13, -126, 30.6, 0.9]),
  )
  g.en(PEAU).plus(4, arc([0, -98, 0, 7.4], [1, -110, -7, 5.8], [2, -118, -17, 5.2]))
  g.dans(pose([2, -116, -15.5], [135, 0, 0], 0.92), true, () => teteDeCerf(g))
  g.creux(0.5, CAILLOT, oeuf(1, -112, 0, 6, 1, 3.4))
  return g.couler([-30, -142, -46], [30, 3, 42], 0.6)
}

/** The ribs stand out of the flesh on the inside, and their sawn ends out of the cut. */
function cotes(): Maille[] {
  return [0, 1, 2, 3, 4, 5, 6].flatMap(k => {
    const y = -60 - 4 * k
    const large = 10.2 * Math.sqrt(1 - ((y + 68) / 26) ** 2)
    return [1, -1].map(s =>
      tube(
        lisser(
          [
            [s * 1.5, y, -6, 0.8],
            [s * large * 0.8, y + 1, -2, 0.9],
            [s * large, y + 1, 6, 0.9],
            [s * large * 0.95, y, 12, 0.85],
            [s * large * 0.75, y - 1, 16, 0.6],
          ],
          6,
        ),
        4,
        () => GRAS,
      ),
    )
  })
}

export function carcasse(budget: number): Maille {
  const tinet = tube(
    [
      [-36.4, -1.2, 0, 1.2],
      [-24, -2.2, 0, 1.8],
      [0, -2.6, 0, 2.1],
      [24, -2.2, 0, 1.8],
      [36.4, -1.2, 0, 1.2],
    ],
    6,
    () => TINET,
  )
  const durs = [tinet, ...cotes()]
  return patiner(reunir(simplifier(corps(), budget - triangles(...durs)), ...durs), 0.14, 4)
}
