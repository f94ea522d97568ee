// The two people that everybody in the game is blended from, modelled in clay. Centimetres, y up, facing +z,
// left side at +x; a man of 180 and a woman of 166, to be compared with a tape measure.
import { ARTICULATIONS, type Figure, TAILLES } from './articulations'
import {
  Argile,
  boudin,
  type Champ,
  cordon,
  dansBoite,
  ellipsoide,
  fonte,
  mannequin,
  type P3,
  union,
} from './champ'

export interface Corps {
  figure: Figure
  /** Centimetres in one template unit. */
  cm: number
  /** Skull, face and neck; the second with its ears. */
  tete: Champ
  teteEntiere: Champ
  /** Corners of the left ear: front top and bottom, the rim from top to lobe, two where its back meets the skull. */
  oreille: P3[]
  tronc: Champ
  /** The left limbs. */
  bras: Champ
  main: Champ
  jambe: Champ
  pied: Champ
  /** The whole person, both sides. */
  tout: Champ
}

const Y = 1
const X = 0
const Z = 2

// ------------------------------------------------------------------------------------------- the head

/** Origin at the neck joint, sizes of the man's head (22 cm from there to the crown); `f` 1 for the woman. */
function tete(f: number): { nue: Champ; oreilles: Champ } {
  const m = (homme: number, femme: number) => homme + (femme - homme) * f
  const a = new Argile()
  // skull: an egg with its big end behind, a forehead in front
  a.plus(1, ellipsoide([0, 14.35, -1.6], [7.6, 7.7, 8.6]))
  a.plus(2.5, ellipsoide([0, 14.2, 2], [m(5.9, 5.8), 6.6, m(6.6, 6.5)]))
  // face: a wedge that narrows from the temples to the chin
  a.plus(
    1.6,
    mannequin(
      [
        [1.4, 0, 3.2, 2.6, 2.6, 3, 4.3, 2.2],
        [3, 0, 3, m(4.2, 3.2), m(4.2, 3.2), 4, 5.2, 2.2],
        [5.4, 0, 2, m(5.4, 4.5), m(5.4, 4.5), 4, 6.3, 2.3],
        [8.6, 0, 1.5, m(6.1, 5.7), m(6.1, 5.7), 5, 6.5, 2.3],
        [12, 0, 1, 5.8, 5.8, 6, 6.9, 2.3],
        [13.5, 0, 1, 5.4, 5.4, 6, 6.5, 2.2],
      ],
      [Y, X, Z],
    ),
  )
  // jaw: from its corner under the ear to the chin
  a.plus(
    1.2,
    cordon([
      [m(5.9, 5.4), 8, -0.4, 1],
      [m(5.6, 4.6), 4.6, 0.2, m(1.25, 1)],
      [m(3.9, 3), 2.8, 4.6, m(1.2, 1)],
      [m(1.5, 0.8), 2.3, 7.3, m(1.2, 1.05)],
    ]),
  )
  a.plus(1.1, ellipsoide([0, 2.9, 7.9], [m(2.1, 1.5), m(1.45, 1.35), m(1.45, 1.3)]))
  // cheekbones and the arch that runs back to the ear
  a.plus(1.5, ellipsoide([4.3, 8.9, 5.2], [1.9, m(1.25, 1.35), 2], [0, 30, 0]))
  a.plus(1.6, boudin([4.9, 9.1, 4.5], [6, 9.6, -0.2], 0.75, 0.6))
  // the flesh between cheekbone and jaw
  a.plus(2, ellipsoide([3.5, 6.4, 2.6], [m(1.55, 1.4), 2.8, 3], [0, 20, 0]))
  // brow
  a.plus(
    m(1, 1.5),
    cordon([
      [0.4, 12.3, 8.2, m(0.85, 0.6)],
      [2.4, 12.75, 7.8, m(0.95, 0.65)],
      [5, 12.35, 5.4, m(0.8, 0.6)],
    ]),
  )
  a.moins(2, ellipsoide([8.5, 12.4, 3.2], [1.6, 3, 3], [0, 20, 0]))
  // eye sockets, and the eyes in them
  a.moins(1.3, ellipsoide([3.35, 10.85, 9.1], [2.35, 1.45, 2.1], [0, 20, 0]))
  a.plus(0.45, ellipsoide([3.25, 10.95, 6.5], [1.65, 1.15, 1.35], [0, 20, 0]))
  // nose
  a.plus(
    0.9,
    cordon([
      [0, 12, 7.9, 0.75],
      [0, 10.6, m(8.8, 8.4), m(0.7, 0.6)],
      [0, 8.35, m(9.95, 9.4), m(0.85, 0.72)],
    ]),
  )
  a.plus(0.5, ellipsoide([0, 8, m(9.95, 9.4)], [m(1, 0.82), 0.78, 0.95]))
  a.plus(0.5, ellipsoide([m(1.2, 0.95), 7.8, m(8.8, 8.5)], [0.75, 0.72, 1.1], [0, -12, 0]))
  // mouth: the roundness of the teeth, two lips, a line between them
  a.plus(1.8, ellipsoide([0, 5.7, 5.9], [3.2, 2.4, 2.9]))
  a.plus(
    0.5,
    cordon([
      [0, 5.85, 8.65, m(0.42, 0.5)],
      [0.8, 5.95, 8.55, m(0.42, 0.5)],
      [2.4, 5.4, 7.6, 0.25],
    ]),
  )
  a.plus(
    0.5,
    cordon([
      [0, 4.95, 8.45, m(0.52, 0.62)],
      [1.1, 5, 8.2, m(0.48, 0.55)],
      [2.4, 5.35, 7.6, 0.25],
    ]),
  )
  a.moins(
    0.35,
    cordon([
      [0, 5.42, 9.3, 0.14],
      [1.1, 5.42, 9.05, 0.12],
      [2, 5.42, 8.5, 0.04],
    ]),
  )
  a.moins(0.8, ellipsoide([0, 4.15, 9.5], [1.7, 0.45, 1]))
  // neck, leaning forward out of the shoulders, with its two strings and the Adam's apple
  const cou = m(5.4, 4.2)
  a.plus(
    1.4,
    mannequin(
      [
        [-12, 0, -3, cou - 0.2, cou - 0.2, m(3.6, 3), m(5, 4.2), 2.1],
        [-4, 0, -2.4, cou, cou, m(4.9, 4.2), m(5.2, 4.4), 2.1],
        [1, 0, -1.8, cou, cou, m(5.1, 4.5), m(5, 4.3), 2.1],
        [7, 0, -2, cou, cou, m(5.4, 5), 5, 2.1],
        [10, 0, -2, cou - 0.5, cou - 0.5, 6, 4, 2.1],
      ],
      [Y, X, Z],
    ),
  )
  a.plus(1, boudin([m(4.9, 3.9), 6.2, -2.4], [1.4, -6.6, m(2, 1.4)], m(1, 0.6), m(0.9, 0.6)))
  if (f < 0.5) a.plus(0.8, ellipsoide([0, 0.3, 3.1], [0.8, 1.1, 0.8]))

  const o = new Argile()
  o.plus(0.4, ellipsoide([7.25, 8.9, -1.5], [0.62, 3, 1.75], [0, -28, -8]))
  o.moins(0.5, ellipsoide([7.9, 9.2, -0.9], [0.55, 1.6, 0.9], [0, -28, -8]))
  return { nue: a.fondre(true), oreilles: o.fondre(true) }
}

const OREILLE: P3[] = [
  [6.75, 10.7, 0.1],
  [6.55, 6.7, 0],
  [7.8, 11.2, -1.6],
  [8.3, 9.5, -2.8],
  [7.3, 6.9, -1.7],
  [6.5, 10.6, -2.9],
  [6.2, 7.4, -2.4],
]

// ------------------------------------------------------------------------------------------- the man

function homme() {
  const tronc = new Argile()
    .plus(
      0,
      mannequin(
        [
          // height, –, z, half-width ×2, depth behind, in front, squareness
          [89.8, 0, -1, 3.5, 3.5, 3.5, 2.5, 2.2],
          [91.5, 0, -1, 9, 9, 7, 5.6, 2.2],
          [94, 0, -1, 14.5, 14.5, 9.6, 8.2, 2.3],
          [98, 0, -0.8, 17.6, 17.6, 10.6, 9.8, 2.4],
          [105, 0, -0.3, 16.6, 16.6, 9.6, 10, 2.4],
          [111.5, 0, 0, 15.4, 15.4, 8.9, 10.3, 2.4],
          [118, 0, 0.2, 15.1, 15.1, 9.4, 10, 2.4],
          [126, 0, 0.2, 15.7, 15.7, 10.2, 10, 2.4],
          [134, 0, 0, 17, 17, 11, 10.4, 2.6],
          [140, 0, -0.2, 17.2, 17.2, 11.5, 11.2, 3.1],
          [144.5, 0, -0.4, 17.9, 17.9, 11.9, 11.4, 3.9],
          [148.5, 0, -1.4, 17.2, 17.2, 9.6, 9, 2.6],
          [152, 0, -2.8, 15.6, 15.6, 6.9, 6.3, 2.2],
          [154, 0, -3.6, 13, 13, 5.9, 5, 2.2],
          [155.7, 0, -3.8, 10.6, 10.6, 5.4, 4.5, 2.1],
          [157, 0, -4, 7.6, 7.6, 5.2, 4.2, 2.1],
          [158.5, 0, -4, 5.6, 5.6, 5, 4, 2.1],
          [164, 0, -4, 5.2, 5.2, 4.6, 4, 2.1],
        ],
        [Y, X, Z],
      ),
    )
    .plus(2, ellipsoide([8.4, 140.5, 7.2], [7.8, 5.6, 3.9], [0, 22, 0]))
    .plus(2.2, boudin([3, 158.5, -7], [14.4, 151.2, -5.6], 2, 2.4))
    .plus(1.2, boudin([2.2, 150.4, 4.2], [15.4, 152, 0], 0.7, 0.8))
    .plus(2, ellipsoide([8.8, 140, -8.9], [5.6, 8, 2.6], [0, -14, 8]))
    .plus(2.5, ellipsoide([7.2, 95.8, -6.9], [7.4, 7.6, 6]))
    // the root of the arm: what one sees when it is raised
    .plus(2.2, ellipsoide([18.6, 146.4, -4], [6.4, 4.4, 4.6]))
    .moins(3, boudin([0, 150, -14.4], [0, 110, -11.4], 1.4, 1.2))
  const bras = new Argile()
    .plus(
      0,
      mannequin(
        [
          [148, 23.5, -4, 4.6, 4.5, 5.1, 5.1, 2.1],
          [143, 23.6, -4, 4.6, 4.6, 5, 5.2, 2.1],
          [136, 23.8, -4.1, 4.5, 4.6, 5, 5.1, 2.1],
          [130, 24.2, -4.3, 4.2, 4.1, 4.5, 4.6, 2.1],
          [125, 24.9, -4.6, 4.2, 4, 4.2, 3.9, 2.2],
          [119, 25.7, -4.5, 4.4, 4.5, 4.4, 4.5, 2.1],
          [113, 26.6, -4.5, 4, 4.1, 4.2, 4.4, 2.1],
          [106, 27.8, -4.6, 3, 3, 3.4, 3.5, 2.1],
          [100, 28.6, -4.7, 2.4, 2.4, 3.1, 3.1, 2.2],
          [95, 28.6, -4.6, 2.2, 2.2, 3.2, 3.2, 2.2],
        ],
        [Y, X, Z],
      ),
    )
    .plus(2, ellipsoide([23, 145.8, -4], [5.3, 6.9, 5.5], [0, 0, 14]))
    .plus(1.5, ellipsoide([23.9, 135.5, -1.4], [3.1, 6.4, 2.9]))
    .plus(1.5, ellipsoide([24.1, 137.5, -6.4], [3.2, 7, 2.9]))
    .plus(1, ellipsoide([24.9, 124.8, -7.8], [1.6, 1.9, 1.2]))
  const jambe = new Argile()
    .plus(
      0,
      mannequin(
        [
          [106, 9.2, -1, 6.6, 6.4, 7, 6.8, 2.2],
          [100, 9.3, -0.9, 7.7, 7.2, 8.2, 8, 2.2],
          [95.5, 9.4, -0.7, 8.5, 8.2, 9.2, 9, 2.2],
          [90, 9.4, -0.6, 8.7, 8.2, 9.2, 9, 2.2],
          [80, 9.7, -0.3, 8.2, 8, 8.2, 8.6, 2.15],
          [70, 10.2, 0, 7.2, 7.1, 7, 7.5, 2.1],
          [63, 10.5, 0, 6.2, 6, 6.2, 6.3, 2.1],
          [58, 10.8, -0.2, 5.6, 5.4, 5.6, 5.9, 2.3],
          [53, 10.9, -0.6, 5.2, 5.2, 5.8, 5.2, 2.2],
          [46, 11, -1.3, 5.4, 5.4, 6.4, 5.1, 2.1],
          [40, 11, -1.8, 5.1, 5.2, 6, 4.9, 2.1],
          [32, 11, -2.3, 4.3, 4.3, 4.9, 4.4, 2.1],
          [22, 11, -2.8, 3.4, 3.4, 3.9, 3.8, 2.1],
          [14, 11, -3, 3.1, 3.1, 3.8, 3.6, 2.1],
          [8.8, 11, -3.1, 3.4, 3.4, 4.3, 4.2, 2.1],
          [3, 11, -3.1, 3.4, 3.4, 4.5, 4.5, 2.2],
        ],
        [Y, X, Z],
      ),
    )
    .plus(1.5, ellipsoide([7.4, 66, 3], [2.7, 5, 3]))
    .plus(1.2, ellipsoide([10.8, 58.4, 4.7], [2.5, 2.9, 1.6]))
    .plus(1.6, ellipsoide([8.4, 44.5, -4.8], [2.8, 8, 3]))
    .plus(1.6, ellipsoide([13, 46, -4.6], [2.6, 7.4, 2.9]))
    .plus(0.8, ellipsoide([7.9, 9.8, -2.4], [0.9, 1.4, 1.2]))
    .plus(0.8, ellipsoide([14.2, 8.4, -3.6], [0.9, 1.4, 1.2]))
  return { tronc, bras, jambe, pied: pied(11, -10.8, 20, 1), cheville: [11, 8.8, -3] as P3 }
}

// ----------------------------------------------------------------------------------------- the woman

function femme() {
  const tronc = new Argile()
    .plus(
      0,
      mannequin(
        [
          [85.2, 0, -3.6, 3.5, 3.5, 3.5, 2.5, 2.2],
          [87, 0, -3.6, 9, 9, 7, 5.6, 2.2],
          [89.6, 0, -3.5, 14.6, 14.6, 9.6, 8, 2.3],
          [93.5, 0, -3.2, 17, 17, 10.6, 9.4, 2.3],
          [100, 0, -2.8, 14.9, 14.9, 9.4, 9.4, 2.3],
          [106, 0, -2.2, 12.7, 12.7, 8.2, 9.2, 2.3],
          [111, 0, -1.8, 12.2, 12.2, 8, 8.8, 2.3],
          [117, 0, -1.4, 12.8, 12.8, 8.6, 8.8, 2.4],
          [125, 0, -1, 13.8, 13.8, 9.8, 9.2, 2.7],
          [130, 0, -0.9, 14.6, 14.6, 10.4, 9.6, 3.3],
          [133.5, 0, -1.1, 14.8, 14.8, 10.2, 9.2, 3.4],
          [136.5, 0, -1.7, 14.2, 14.2, 8.6, 7.2, 2.6],
          [138.3, 0, -2.2, 12, 12, 6.6, 5.4, 2.3],
          [139.8, 0, -2.4, 8, 8, 5.2, 4.2, 2.2],
          [141.4, 0, -2.2, 5, 5, 4.6, 3.6, 2.1],
          [144, 0, -2, 3.8, 3.8, 4.2, 3.4, 2.1],
          [150, 0, -1.8, 3.6, 3.6, 3.8, 3.2, 2.1],
        ],
        [Y, X, Z],
      ),
    )
    .plus(2, ellipsoide([7, 129, 5.8], [6, 5, 2.6], [0, 22, 0]))
    .plus(2, boudin([2, 143, -4.6], [11, 136, -4.4], 1.2, 1.7))
    .plus(1.1, boudin([1.8, 137.4, 4], [12.4, 138.6, 0], 0.55, 0.65))
    .plus(2, ellipsoide([7.6, 128.5, -8.4], [4.8, 7, 2.2], [0, -14, 8]))
    .plus(2.5, ellipsoide([7.3, 91.5, -8.6], [7.6, 7.8, 6.2]))
    .plus(2, ellipsoide([12.4, 135.2, -2.6], [3.8, 3, 3.4]))
    .moins(3, boudin([0, 136, -13.2], [0, 104, -12.2], 1.3, 1.2))
  const bras = new Argile()
    .plus(
      0,
      mannequin(
        [
          [135, 16.4, -2.6, 3.7, 3.7, 4.2, 4.2, 2.1],
          [130, 17.2, -2.5, 3.7, 3.7, 4.1, 4.2, 2.1],
          [124, 18.2, -2.4, 3.5, 3.5, 4, 3.9, 2.1],
          [119, 19.2, -2.3, 3.3, 3.2, 3.6, 3.6, 2.1],
          [114.5, 20, -2.2, 3.2, 3.1, 3.3, 3.2, 2.2],
          [109.5, 20.6, -2.2, 3.4, 3.4, 3.5, 3.6, 2.1],
          [104, 21.2, -2.2, 3.1, 3.1, 3.3, 3.4, 2.1],
          [98, 22, -2.3, 2.4, 2.4, 2.8, 2.8, 2.1],
          [92.8, 22.5, -2.4, 2, 2, 2.6, 2.6, 2.2],
          [88, 22.6, -2.6, 1.9, 1.9, 2.7, 2.7, 2.2],
        ],
        [Y, X, Z],
      ),
    )
    .plus(2, ellipsoide([16, 134.2, -2.5], [4.5, 6, 4.5], [0, 0, 12]))
    .plus(1.4, ellipsoide([18.4, 124, -0.6], [2.4, 5.4, 2.1]))
    .plus(1.4, ellipsoide([18.6, 125.5, -4.2], [2.5, 6, 2.3]))
  const jambe = new Argile()
    .plus(
      0,
      mannequin(
        [
          [104, 8.6, -3.6, 6, 5.4, 6, 6, 2.2],
          [100, 8.7, -3.6, 6.6, 6.2, 7, 6.8, 2.2],
          [95, 8.8, -3.5, 7.8, 7.3, 8.4, 8, 2.2],
          [90, 8.9, -3.2, 8.5, 8.2, 9.6, 9, 2.2],
          [85, 8.9, -2.8, 8.5, 8.2, 9.4, 8.8, 2.2],
          [76, 8.9, -2.2, 7.9, 7.8, 8.4, 8.2, 2.15],
          [66, 8.8, -1.8, 6.7, 6.7, 7, 7, 2.1],
          [59.5, 8.7, -1.7, 5.6, 5.6, 5.9, 5.8, 2.1],
          [54.5, 8.7, -1.7, 5, 5, 5.2, 5.3, 2.3],
          [50, 8.8, -1.8, 4.7, 4.8, 5.3, 4.8, 2.2],
          [43.5, 8.9, -1.9, 4.9, 4.9, 5.8, 4.5, 2.1],
          [38, 9, -2, 4.6, 4.7, 5.4, 4.3, 2.1],
          [30, 9.1, -2, 3.8, 3.8, 4.3, 3.9, 2.1],
          [20, 9.4, -2.1, 3, 3, 3.5, 3.4, 2.1],
          [12.5, 9.6, -2.3, 2.7, 2.7, 3.4, 3.2, 2.1],
          [7.8, 9.7, -2.4, 2.9, 2.9, 3.9, 3.8, 2.1],
          [3, 9.7, -2.4, 2.9, 2.9, 4, 4, 2.2],
        ],
        [Y, X, Z],
      ),
    )
    .plus(1.3, ellipsoide([8.7, 54.8, 2.8], [2.1, 2.6, 1.3]))
    .plus(1.6, ellipsoide([6.6, 42, -4.8], [2.4, 7.4, 2.6]))
    .plus(1.6, ellipsoide([10.8, 43.4, -4.6], [2.3, 7, 2.5]))
    .plus(0.8, ellipsoide([7, 8.6, -2.2], [0.8, 1.3, 1]))
    .plus(0.8, ellipsoide([12.4, 7.4, -2.8], [0.8, 1.3, 1]))
  return { tronc, bras, jambe, pied: pied(9.6, -9.8, 18.1, 0.86), cheville: [9.1, 7.8, 0.9] as P3 }
}

// ------------------------------------------------------------------------------------ feet and hands

/** A left foot from heel to toe; `e` 1 for a man's. */
function pied(cx: number, talon: number, orteil: number, e: number): Argile {
  const L = orteil - talon
  const rows = [
    // along, sideways, –, inner and outer half-width, top
    [0, 0, 2.4, 2.4, 4.2],
    [0.05, 0, 3.2, 3.2, 6],
    [0.14, 0.1, 3.7, 3.6, 8],
    [0.26, 0.1, 3.7, 3.7, 9.6],
    [0.4, 0.1, 3.8, 4, 9],
    [0.54, 0, 4, 4.6, 7],
    [0.68, -0.1, 4.7, 5.1, 5],
    [0.8, -0.3, 4.9, 5, 3.6],
    [0.92, -0.7, 4.3, 4.3, 2.6],
    [1, -1, 2.6, 2.8, 1.8],
  ].map(([s, dx, i, o, h]) => [
    talon + s * L,
    cx + dx * e,
    Math.min(1.6, h * 0.45) * e,
    i * e,
    o * e,
    Math.min(1.6, h * 0.45) * e,
    (h - Math.min(1.6, h * 0.45)) * e,
    2.5,
  ])
  return new Argile().plus(0, mannequin(rows, [Z, X, Y]))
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

// ------------------------------------------------------------------------------------------- together

/** How far inside its shoulder joint an arm hangs, in centimetres. The wrist stays where its joint is. */
const RENTREE: Record<Figure, number> = { male: 2.8, female: 0.6 }

/** The same at the height `y` of somebody `cm` tall. */
export function rentree(figure: Figure, cm: number, y: number): number {
  const { shoulder, wrist } = ARTICULATIONS[figure]
  return RENTREE[figure] * Math.min(1, Math.max(0, (y / cm - wrist[1]) / (shoulder[1] - wrist[1])))
}

const faits = new Map<Figure, Corps>()

export function sculpter(figure: Figure): Corps {
  const fait = faits.get(figure)
  if (fait) return fait
  const cm = TAILLES[figure] * 100
  const J = ARTICULATIONS[figure]
  const { nue, oreilles } = tete(figure === 'female' ? 1 : 0)
  const e = ((J.headTop[1] - J.neck[1]) * cm) / 22.07
  const [ny, nz] = [J.neck[1] * cm, J.neck[2] * cm]
  const placer =
    (c: Champ): Champ =>
    (x, y, z) =>
      e * c(x / e, (y - ny) / e, (z - nz) / e)
  const H = cm
  const teteNue = dansBoite(placer(nue), [-9, H * 0.82, -16], [9, H, 12])
  const o = dansBoite(placer(oreilles), [-10, H * 0.9, -8], [10, H * 0.96, 6])
  const teteEntiere: Champ = (x, y, z) => fonte(teteNue(x, y, z), o(x, y, z), 0.5)
  const p = figure === 'male' ? homme() : femme()
  const tronc = dansBoite(p.tronc.fondre(true), [-24, H * 0.47, -16], [24, H * 0.92, 14])
  const brasDroit = p.bras.fondre()
  const bras = dansBoite(
    (x, y, z) => brasDroit(x + rentree(figure, H, y), y, z),
    [8, H * 0.52, -12],
    [34, H * 0.88, 6],
  )
  const jambe = dansBoite(p.jambe.fondre(), [-1, 0, -16], [21, H * 0.6, 12])
  const pied = dansBoite(p.pied.fondre(), [3, 0, -13], [18, H * 0.07, 21])
  const laMain = dansBoite(main(figure, cm), [16, H * 0.42, -13], [36, H * 0.58, 9])
  const gauche: Champ = union(
    (x, y, z) => fonte(bras(x, y, z), laMain(x, y, z), 1.2),
    (x, y, z) => fonte(jambe(x, y, z), pied(x, y, z), 2.5),
  )
  const corps: Corps = {
    figure,
    cm,
    tete: teteNue,
    teteEntiere,
    oreille: OREILLE.map(([x, y, z]) => [x * e, y * e + ny, z * e + nz]),
    tronc,
    bras,
    main: laMain,
    jambe,
    pied: (x, y, z) => fonte(pied(x, y, z), Math.max(jambe(x, y, z) + 0.4, y - H * 0.062), 2),
    tout: (x, y, z) => {
      const t = fonte(tronc(x, y, z), teteEntiere(x, y, z), 2)
      return fonte(t, gauche(Math.abs(x), y, z), 1.8)
    },
  }
  faits.set(figure, corps)
  return corps
}
