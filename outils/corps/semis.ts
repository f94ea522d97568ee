// Where the corners of trunk and limbs lie, row by row along the part's axis. Azimuths in radians from the front
// (limbs: towards the outer side). Rows share their azimuths, so that lines painted down a part stay straight.
import type { PartKind } from '../../src/characters/types'
import type { P3 } from './champ'

/** A corner on a part's clay, `dehors` centimetres off it; or anywhere, in centimetres. */
export type Graine = { a: number; t: number; dehors?: number; sur?: PartKind } | P3

/** Closes a ring of corners with a point: the part's middle at this `t`, or anywhere. */
export interface Bout {
  /** The ring; without it, the row at that end of the part. */
  bord?: Graine[]
  pointe: number | P3
  /**
   * Smooth with the part; a lid that only keeps one from looking in; a ball that fills a bent joint; or a collar
   * that narrows towards the point and is left for the game to close.
   */
  forme: 'pointe' | 'couvercle' | 'boule' | 'col'
}

export interface Semis {
  /** By rising t. A trunk's rows are its left half; no skin is stretched to a corner that is null. */
  rangs: (Graine | null)[][]
  debut?: Bout
  fins?: Bout[]
}

const PI = Math.PI

/** One position for the whole row, or one for each corner. */
const rang = (as: number[], t: number | number[], dehors: number | number[] = 0, sur?: PartKind): Graine[] =>
  as.map((a, i) => ({
    a,
    t: Array.isArray(t) ? t[i] : t,
    dehors: Array.isArray(dehors) ? dehors[i] : dehors,
    sur,
  }))

/** Beside the spine, clear of the one radius that stands far out of the woman's ring. */
const DOS = (7 * PI) / 8
const TRONC = [0, 0.46, 0.9, 1.25, PI / 2, 1.96, DOS, PI]
const BASSIN = [0, 0.35, 0.78, 1.18, 1.57, 1.96, 2.35, 2.75, PI]
/** From inside at the back, round the front, to straight behind. */
const MEMBRE = [-3, -2, -1, 0, 1, 2, 3, 4].map(k => (k * PI) / 4)

/** The armhole, in the order of a limb's corners: from behind the armpit forward and over the shoulder. */
const EMMANCHURE: P3[] = [
  [14.9, 142.2, -8.2],
  [15.6, 140, -3.4],
  [14.8, 142.2, 1.8],
  [15.2, 147, 2.9],
  [16, 150.2, 1],
  [17.2, 151.2, -3.4],
  [16.1, 150.5, -7.6],
  [15.4, 147, -9.4],
]
/** Where a leg comes out: low between the legs and under the buttock, at the joint outside. */
const AINE = rang(MEMBRE, [0.175, 0.18, 0.135, 0.06, 0.01, 0, 0.06, 0.16], 0, 'thigh')
const COUDE = rang(MEMBRE, 0, 0, 'forearm')
const GENOU = rang(MEMBRE, 0, 0, 'shin')

/** A row of the trunk that has three corners of the armhole at its side. */
function aLEpaule(devant: number[], cote: (number | null)[], dos: number): (Graine | null)[] {
  return [
    ...rang(TRONC.slice(0, 3), devant),
    ...cote.map(i => (i === null ? null : EMMANCHURE[i])),
    ...rang([DOS, PI], dos),
  ]
}
const FOURCHE = [
  { a: 0, t: 0.88 },
  { a: PI, t: 0.99 },
]

export const SEMIS = {
  torso: {
    rangs: [
      // At the first ring the atlas changes its pace: without a row there the game would split the hem to shreds.
      rang(TRONC, -0.022, 0.2),
      rang(TRONC, -0.0007, 0.2),
      ...[0.17, 0.33, 0.5].map(t => rang(TRONC, t)),
      aLEpaule([0.66, 0.66, 0.66], [2, 1, 0], 0.66),
      aLEpaule([0.76, 0.76, 0.765], [3, null, 7], 0.8),
      aLEpaule([0.84, 0.84, 0.845], [4, 5, 6], 0.92),
      rang(TRONC, [0.905, 0.91, 0.925, 0.95, 0.975, 0.99, 1, 1]),
    ],
    debut: { pointe: -0.022, forme: 'couvercle' },
    fins: [
      { pointe: 1, forme: 'pointe' },
      { bord: [...EMMANCHURE].reverse(), pointe: [15.3, 145.5, -3.4], forme: 'couvercle' },
    ],
  },
  pelvis: {
    rangs: [
      rang(BASSIN, -0.118),
      rang(BASSIN, 0.02),
      // The hips lean forward: behind, they only come out from under the trunk here.
      rang(
        BASSIN,
        [0.3, 0.3, 0.28, 0.25, 0.22, 0.22, 0.25, 0.28, 0.28],
        [0, 0, 0, 0, -0.3, -0.7, -1.6, -0.9, -0.8],
      ),
      rang(BASSIN, [0.6, 0.58, 0.5, 0.46, 0.46, 0.51, 0.64, 0.7, 0.7], [0, 0, 0.1, 0.1, 0.1, 0.1, 0.1, 0, 0]),
      [FOURCHE[0], ...AINE.slice(2), AINE[0], FOURCHE[1]],
    ],
    fins: [
      { bord: [FOURCHE[0], AINE[2], AINE[1], AINE[0], FOURCHE[1]], pointe: 0.99, forme: 'pointe' },
      { bord: AINE, pointe: [9.6, 93, -0.8], forme: 'couvercle' },
    ],
  },
  upperarm: {
    rangs: [
      EMMANCHURE,
      rang(MEMBRE, [0.42, 0.47, 0.42, 0.23, 0.125, 0.105, 0.125, 0.23]),
      rang(MEMBRE, [0.56, 0.6, 0.56, 0.4, 0.28, 0.26, 0.28, 0.4]),
      rang(MEMBRE, [0.76, 0.78, 0.76, 0.64, 0.5, 0.44, 0.5, 0.64]),
      COUDE,
    ],
    debut: { pointe: [13.5, 145.5, -3.4], forme: 'couvercle' },
    fins: [{ pointe: 1.19, forme: 'boule' }],
  },
  forearm: {
    rangs: [COUDE, rang(MEMBRE, 0.3), rang(MEMBRE, 0.62), rang(MEMBRE, 0.92, 0.1), rang(MEMBRE, 1.05, -0.25)],
    debut: { pointe: -0.05, forme: 'pointe' },
    fins: [{ pointe: 1.06, forme: 'pointe' }],
  },
  thigh: {
    rangs: [
      AINE,
      rang(MEMBRE, [0.33, 0.33, 0.31, 0.27, 0.24, 0.24, 0.27, 0.32]),
      rang(MEMBRE, 0.56),
      rang(MEMBRE, 0.87),
      GENOU,
    ],
    debut: { pointe: -0.13, forme: 'col' },
    fins: [{ pointe: 1.17, forme: 'boule' }],
  },
  shin: {
    // Trousers of three quarters' length end between the third row and the fourth.
    rangs: [GENOU, ...[0.22, 0.47, 0.51, 0.95, 1.05].map(t => rang(MEMBRE, t))],
    debut: { pointe: -0.05, forme: 'pointe' },
    fins: [{ pointe: 1.05, forme: 'couvercle' }],
  },
} satisfies Partial<Record<PartKind, Semis>>

/**
 * The parts that have corners in common. Where those go with both bones, `souple` says how far the limb's first rows
 * still go with the trunk: the bend spreads over them, and a raised arm keeps its shoulder.
 */
export const COUTURES = [
  { haut: 'torso', bas: 'upperarm', souple: [0.5, 0.34, 0.14] },
  { haut: 'pelvis', bas: 'thigh', souple: [0.5, 0.1] },
  { haut: 'upperarm', bas: 'forearm', souple: null },
  { haut: 'thigh', bas: 'shin', souple: null },
] as const
