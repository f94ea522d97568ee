// The two people that everybody in the game is blended from, modelled in clay. Centimetres, y up, facing +z,
// left side at +x; a man of 180 and a woman of 166, to be compared with a tape measure.
// Clothes only widen a body, so the clay already has their fall: it spans hollows, and no muscle stands out of it.
import { ARTICULATIONS, type Figure, TAILLES } from './articulations'
import { type Cage, massif } from './cage'
import { Argile, type Champ, cordon, dansBoite, ellipsoide, fonte, mannequin, type P3, union } from './champ'
import { pied } from './pied'
import { HAUTEUR_TETE, tete } from './tete'

export interface Corps {
  figure: Figure
  /** Centimetres in one template unit. */
  cm: number
  /** Skull, face and neck. */
  tete: Champ
  tronc: Champ
  /** The left limbs. */
  bras: Champ
  main: Champ
  jambe: Champ
  pied: Champ
  /** The arm with its muscles, to shade bare skin by. */
  brasNu: Champ
  /** Trunk and limbs, both sides. */
  tout: Champ
  /** What was carved, where it stands on the figure. */
  cages: Record<'tete' | 'oreilles' | 'pied', Cage>
}

const Y = 1
const X = 0
const Z = 2

/** Rows are height, centre x and z, half-width inward and outward, depth behind and in front, squareness. */
interface Mesures {
  tronc: number[][]
  bras: number[][]
  jambe: number[][]
  muscles: Champ[]
}

// The slope from the neck runs on into the arm, which hangs well inside its joint.
const MESURES: Record<Figure, Mesures> = {
  male: {
    tronc: [
      [89.8, 0, -1, 3.5, 3.5, 3.5, 2.5, 2.2],
      [91.5, 0, -1.2, 9, 9, 8, 6, 2.2],
      [94, 0, -1.2, 14.6, 14.6, 9.8, 8.4, 2.4],
      [98, 0, -1, 17.2, 17.2, 10.8, 9.8, 2.5],
      [104, 0, -0.6, 16.3, 16.3, 10.5, 10.3, 2.5],
      [110, 0, -0.2, 15.2, 15.2, 9.8, 10.3, 2.4],
      [118, 0, -0.2, 14.8, 14.8, 9.9, 10.4, 2.4],
      [128, 0, -0.5, 15.2, 15.2, 10.8, 10.8, 2.55],
      [138, 0, -0.9, 16, 16, 11.3, 11.3, 2.65],
      [144, 0, -1.3, 16.6, 16.6, 11.2, 11.1, 2.55],
      [148.3, 0, -2.4, 18.4, 18.4, 9.6, 9.8, 2.2],
      [151, 0, -3.2, 17, 17, 7.8, 8, 2.05],
      [153.3, 0, -3.9, 11.8, 11.8, 6.3, 6.2, 2],
      [155.6, 0, -4.3, 6.9, 6.9, 5.4, 5.1, 2],
      [157.5, 0, -4.3, 4.8, 4.8, 4.9, 4.7, 2],
      [163, 0, -4.3, 4.4, 4.4, 4.4, 4.4, 2],
    ],
    bras: [
      [151.2, 14.6, -3.4, 2.8, 2.8, 3, 3, 2],
      [150.2, 15.4, -3.4, 4.8, 4.8, 4.6, 4.6, 2.1],
      [148.2, 17.2, -3.4, 5.4, 5.4, 5.8, 5.8, 2.2],
      [146, 18.9, -3.4, 5.3, 5.3, 5.9, 5.9, 2.1],
      [143.3, 20, -3.5, 5.1, 5.1, 5.8, 5.8, 2.1],
      [136.5, 21.4, -3.8, 4.7, 4.7, 5.4, 5.4, 2.1],
      [130, 22.7, -4.2, 4.3, 4.3, 4.9, 4.8, 2.1],
      [125, 23.7, -4.6, 4.2, 4.2, 4.6, 4.5, 2.1],
      [119, 24.9, -4.6, 4.2, 4.2, 4.5, 4.6, 2.1],
      [112, 26.3, -4.6, 3.7, 3.7, 4.1, 4.2, 2.1],
      [104, 27.9, -4.7, 2.8, 2.8, 3.4, 3.5, 2.1],
      [100, 28.6, -4.7, 2.5, 2.5, 3.2, 3.2, 2.2],
      [95, 28.6, -4.6, 2.2, 2.2, 3.2, 3.2, 2.2],
    ],
    jambe: [
      [106, 9, -1.2, 3.6, 3.6, 3.8, 3.8, 2.1],
      [104.2, 9, -1.1, 5.4, 5.4, 5.9, 5.8, 2.1],
      [101, 9.2, -1, 7.2, 7.3, 8.1, 8, 2.2],
      [97, 9.2, -0.8, 8, 8, 9.2, 8.9, 2.2],
      [90, 9.4, -0.6, 8.2, 7.8, 9.2, 8.9, 2.2],
      [80, 9.9, -0.5, 7.6, 7.4, 8.2, 8.4, 2.15],
      [68, 10.4, -0.6, 6.5, 6.4, 7, 7.3, 2.1],
      [58.5, 10.8, -1, 5.7, 5.6, 6.1, 6.4, 2.1],
      [47, 11, -1.6, 5.6, 5.5, 6.8, 5.8, 2.1],
      [34, 11, -2.2, 4.9, 4.9, 5.8, 5.3, 2.1],
      [21, 11, -2.7, 4.2, 4.2, 4.9, 4.9, 2.1],
      [11.5, 11, -2.9, 3.7, 3.7, 4.4, 4.6, 2.1],
      [5.5, 11, -3, 3.4, 3.4, 4.5, 4.9, 2.1],
    ],
    muscles: [
      ellipsoide([20.4, 144.6, -3.4], [5.6, 6.4, 6.2], [0, 0, 14]),
      ellipsoide([21.5, 134.5, -0.8], [3.3, 6, 3.2]),
      ellipsoide([21.8, 136.5, -6.8], [3.4, 6.6, 3.1]),
      ellipsoide([23.7, 124.8, -8.6], [1.6, 1.9, 1.2]),
      ellipsoide([26.6, 118.5, -2.6], [2.9, 6, 2.9]),
    ],
  },
  female: {
    tronc: [
      [85.2, 0, -3.6, 3.5, 3.5, 3.5, 2.5, 2.2],
      [87, 0, -3.6, 9, 9, 8, 6, 2.2],
      [89.6, 0, -3.5, 14.6, 14.6, 10.2, 8.2, 2.4],
      [93.5, 0, -3.3, 16.5, 16.5, 11, 9.4, 2.4],
      [100, 0, -2.9, 15.2, 15.2, 10, 9.6, 2.4],
      [106, 0, -2.3, 13.6, 13.6, 8.5, 9.3, 2.3],
      [112, 0, -1.9, 12.8, 12.8, 8.2, 9.2, 2.3],
      [119, 0, -1.6, 13, 13, 8.8, 9.6, 2.35],
      [127, 0, -1.3, 13.6, 13.6, 9.7, 10.1, 2.4],
      [132.5, 0, -1.3, 14.1, 14.1, 9.8, 10, 2.4],
      [136.6, 0, -1.8, 15.2, 15.2, 8.8, 8.3, 2.2],
      [139, 0, -2, 13.6, 13.6, 7.3, 6.7, 2.05],
      [140.9, 0, -1.9, 9.4, 9.4, 5.8, 5.3, 2],
      [142.9, 0, -1.8, 5.5, 5.5, 4.7, 4.3, 2],
      [144.6, 0, -1.8, 3.9, 3.9, 4.1, 3.9, 2],
      [150, 0, -1.8, 3.6, 3.6, 3.8, 3.6, 2],
    ],
    bras: [
      [138.8, 10.7, -2.2, 2.3, 2.3, 2.5, 2.5, 2],
      [137.8, 11.4, -2.2, 3.9, 3.9, 3.8, 3.8, 2.1],
      [135.8, 13.3, -2.2, 4.3, 4.3, 4.7, 4.7, 2.2],
      [133.6, 14.6, -2.2, 4.1, 4.1, 4.7, 4.7, 2.1],
      [131.2, 15.8, -2.2, 4, 4, 4.7, 4.6, 2.1],
      [125, 17.6, -2.2, 3.8, 3.8, 4.4, 4.3, 2.1],
      [119, 18.9, -2.2, 3.5, 3.5, 4, 3.9, 2.1],
      [114.5, 19.8, -2.2, 3.3, 3.3, 3.6, 3.5, 2.1],
      [109, 20.5, -2.2, 3.3, 3.3, 3.6, 3.6, 2.1],
      [103, 21.4, -2.2, 3, 3, 3.3, 3.4, 2.1],
      [96.5, 22.1, -2.3, 2.3, 2.3, 2.8, 2.8, 2.1],
      [92.8, 22.5, -2.4, 2, 2, 2.6, 2.6, 2.2],
      [88, 22.6, -2.6, 1.9, 1.9, 2.7, 2.7, 2.2],
    ],
    jambe: [
      [104.2, 8.2, -3.8, 3.2, 3.2, 3.6, 3.6, 2.1],
      [102.6, 8.2, -3.8, 4.8, 4.8, 5.4, 5.4, 2.1],
      [99.3, 8.4, -3.7, 6.6, 6.7, 7.6, 7.6, 2.2],
      [95, 8.6, -3.5, 7.9, 7.9, 9, 8.7, 2.2],
      [88, 8.8, -3.1, 8.3, 8.2, 9.4, 8.9, 2.2],
      [77, 8.9, -2.5, 7.7, 7.5, 8.3, 8.2, 2.15],
      [65, 8.9, -2, 6.4, 6.3, 6.9, 6.9, 2.1],
      [55, 8.9, -1.8, 5.1, 5.1, 5.7, 5.8, 2.1],
      [44, 9, -1.9, 5.2, 5.2, 6.3, 5.2, 2.1],
      [32, 9.2, -2, 4.4, 4.5, 5.1, 4.7, 2.1],
      [19.5, 9.5, -2.2, 3.3, 3.3, 3.9, 3.9, 2.1],
      [10.5, 9.8, -2.4, 3, 3, 3.7, 3.8, 2.1],
      [4.5, 9.8, -2.5, 2.9, 2.9, 3.9, 4.2, 2.1],
    ],
    muscles: [
      ellipsoide([15.8, 132.6, -2.2], [4.4, 5.6, 4.8], [0, 0, 12]),
      ellipsoide([17.8, 124, -0.1], [2.5, 5.4, 2.4]),
      ellipsoide([17.7, 125.5, -4.4], [2.6, 6, 2.4]),
    ],
  },
}

/**
 * A left hand hanging at the thigh, thumb in front, palm towards the leg. Made in its own axes: u down the hand
 * from the wrist, v towards the thumb, w out of the back of the hand.
 */
function main(figure: Figure, cm: number): Champ {
  const { wrist, handEnd } = ARTICULATIONS[figure]
  const e = figure === 'male' ? 1 : 0.9
  const a = new Argile()
    .plus(
      0,
      mannequin(
        [
          // down, v, w, towards the little finger, the index, the palm, the back, squareness
          [-4, 0, 0, 3.1, 3.1, 2.3, 2.3, 2.2],
          [0, 0, 0, 3.1, 3.1, 2.2, 2.2, 2.3],
          [3, 0.1, 0, 3.8, 3.6, 2.2, 1.8, 2.6],
          [6.5, 0, 0, 4.4, 4.2, 2, 1.6, 2.8],
          [9.8, -0.1, 0, 4.3, 4.3, 1.6, 1.7, 3],
          [12, -0.1, -0.3, 4.1, 4.1, 1.25, 1.25, 3.2],
          [14.6, -0.1, -0.9, 3.9, 3.9, 1.15, 1.15, 3.2],
          [17.4, 0, -1.9, 3.2, 3.2, 1.05, 1, 3],
          [19.4, 0.2, -2.9, 2, 2.2, 0.9, 0.8, 2.6],
        ],
        [X, Y, Z],
      ),
    )
    .plus(1.2, ellipsoide([4.6, 2.6, -1.4], [4, 1.9, 1.7], [0, 0, 24]))
    .plus(
      0.7,
      cordon([
        [2.6, 2.8, -1.2, 1.5],
        [6.6, 5, -2, 1.3],
        [9.6, 6, -2.5, 1.15],
        [12, 6.2, -2.9, 0.85],
      ]),
    )
  const champ = a.fondre()
  // the hand's axes in the body's
  const A = wrist.map(v => v * cm)
  const B = handEnd.map(v => v * cm)
  const L = Math.hypot(B[0] - A[0], B[1] - A[1], B[2] - A[2])
  const ax = A.map((v, i) => (B[i] - v) / L)
  const norme = (v: number[]) => v.map(c => c / Math.hypot(v[0], v[1], v[2]))
  const f = norme([0, 0, 1].map((v, i) => v - ax[i] * ax[2]))
  const df = f[0]
  const o = norme([1, 0, 0].map((v, i) => v - ax[i] * ax[0] - f[i] * df))
  return (x, y, z) => {
    const [px, py, pz] = [(x - A[0]) / e, (y - A[1]) / e, (z - A[2]) / e]
    return (
      e *
      champ(
        px * ax[0] + py * ax[1] + pz * ax[2],
        px * f[0] + py * f[1] + pz * f[2],
        px * o[0] + py * o[1] + pz * o[2],
      )
    )
  }
}

const faits = new Map<Figure, Corps>()

export function sculpter(figure: Figure): Corps {
  const fait = faits.get(figure)
  if (fait) return fait
  const cm = TAILLES[figure] * 100
  const { neck, headTop } = ARTICULATIONS[figure]
  const e = ((headTop[1] - neck[1]) * cm) / HAUTEUR_TETE
  const surLeCou = ({ points, tris }: Cage): Cage => ({
    points: points.map(([x, y, z]): P3 => [x * e, y * e + neck[1] * cm, z * e + neck[2] * cm]),
    tris,
  })
  const { nue, oreilles } = tete(figure)
  const cages = { tete: surLeCou(nue), oreilles: surLeCou(oreilles), pied: pied() }

  const mesures = MESURES[figure]
  const [tronc, bras, jambe] = [mesures.tronc, mesures.bras, mesures.jambe].map(m => mannequin(m, [Y, X, Z]))
  const laMain = dansBoite(main(figure, cm), [16, cm * 0.42, -13], [36, cm * 0.58, 9])
  const gauche = union(bras, laMain, jambe)
  const corps: Corps = {
    figure,
    cm,
    tete: massif(cages.tete),
    tronc,
    bras,
    main: laMain,
    jambe,
    pied: massif(cages.pied),
    brasNu: new Argile()
      .plus(0, bras)
      .plus(1.2, ...mesures.muscles)
      .fondre(),
    tout: (x, y, z) => fonte(tronc(x, y, z), gauche(Math.abs(x), y, z), 1.8),
    cages,
  }
  faits.set(figure, corps)
  return corps
}
