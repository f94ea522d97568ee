// Where the corners of the low-poly people lie. Azimuth in radians from the front (limbs: towards the outer
// side), then position along the part's axis. Faces get most of them: that is where one looks.
import type { PartKind } from '../../src/characters/types'

/**
 * `dehors` lifts the corner off the clay, in centimetres: skin that laps over the next part. `axe`: the azimuth is
 * meant around the axis itself, which torso and hips share at the waist.
 */
type Graine = readonly [a: number, t: number, dehors?: number, axe?: boolean]

/** How an end is closed: by a point on the axis at `t`; as a ball when a joint bends there. */
export interface Bout {
  t: number
  boule?: boolean
  /** Only a lid, so that one doesn't look into the limb when the joint bends. */
  couvercle?: boolean
}

/** Corners of an ear as `sculpture.ts` places them: front top and bottom, three of the rim, two behind. */
export const FACETTES_OREILLE: ReadonlyArray<readonly [number, number, number]> = [
  [0, 1, 3],
  [0, 3, 2],
  [1, 4, 3],
  [2, 3, 5],
  [3, 6, 5],
  [3, 4, 6],
  [0, 2, 5],
]

export interface Semis {
  points: Graine[]
  /** Typical radius in centimetres, to weigh widths against heights. */
  rayon: number
  /** Only the left half is sown. */
  miroir: boolean
  bouts?: Bout[]
}

const PI = Math.PI

/** Rings at the heights `ts`, corners at the angles `as` (without π: the seam is added). */
function anneaux(ts: number[], as: number[], dehors = 0): Graine[] {
  return ts.flatMap(t => [-PI, ...as, PI].map(a => [a, t, dehors] as Graine))
}

const TAILLE = [0, 0.55, 1.05, 1.57, 2.05, 2.6, PI]
const tour = (t: number, ...as: number[]) => as.map(a => [a, t] as Graine)

const TETE: Graine[] = [
  // neck
  ...tour(-0.3, 0, 0.7, 1.3, 1.9, 2.5, PI),
  ...tour(-0.03, 0, 0.7, 1.3, 1.9, 2.5, PI),
  [0, 0.03],
  [0.9, 0.035],
  // under the jaw, along it, up to its corner
  [0, 0.078],
  [0.32, 0.086],
  [0.78, 0.118],
  [1.2, 0.17],
  [1.5, 0.25],
  [2.1, 0.2],
  [PI, 0.19],
  // chin and mouth
  [0, 0.145],
  [0.27, 0.148],
  [0.6, 0.215],
  [0, 0.222],
  [0.33, 0.243],
  [0, 0.268],
  [0.17, 0.268],
  // nose
  [0, 0.318],
  [0.15, 0.325],
  [0, 0.36],
  [0.21, 0.36],
  [0, 0.455],
  [0.17, 0.46],
  [0, 0.53],
  // cheeks
  [0.4, 0.315],
  [0.68, 0.3],
  [1.05, 0.3],
  [0.46, 0.41],
  [0.74, 0.41],
  [1.08, 0.43],
  // eyes and brow
  [0.22, 0.505],
  [0.44, 0.5],
  [0.7, 0.505],
  [0, 0.585],
  [0.24, 0.57],
  [0.52, 0.58],
  [0.86, 0.555],
  [1.2, 0.54],
  // side and back of the skull
  [1.55, 0.41],
  [2.1, 0.4],
  [2.65, 0.36],
  [PI, 0.38],
  // dome
  [0, 0.7],
  [0.5, 0.7],
  [1, 0.69],
  [1.57, 0.64],
  [2.15, 0.62],
  [2.65, 0.6],
  [PI, 0.6],
  ...tour(0.84, 0, 0.65, 1.2, 1.75, 2.4, PI),
  ...tour(0.95, 0, 0.8, 1.57, 2.35, PI),
]

/** Half a radian beside the spine. */
const DOS = PI - 0.5

const TRONC: Graine[] = [
  ...TAILLE.map(a => [a, -0.047, a > 1.9 ? 0 : 0.3, true] as Graine),
  ...tour(0.17, 0, 0.6, 1.1, 1.57, 1.96, 2.75, PI),
  ...tour(0.4, 0, 0.6, 1.1, 1.57, 1.96, 2.75, PI),
  // under the chest, across it; the back's corners stand where a woman's shoulder blades are laid on
  [0, 0.56],
  [0.55, 0.54],
  [1, 0.57],
  [1.57, 0.58],
  [DOS, 0.5],
  [PI, 0.5],
  [0, 0.72],
  [0.6, 0.7],
  [1.1, 0.74],
  [1.57, 0.72],
  [1.4, 0.79],
  [1.57, 0.79],
  [1.76, 0.79],
  [1.96, 0.7],
  [DOS, 0.66],
  [PI, 0.66],
  [DOS, 0.8],
  [PI, 0.8],
  // collarbones, shoulders, the slope up to the neck
  [0, 0.84],
  [0.75, 0.855],
  [1.22, 0.85],
  [1.57, 0.895],
  [1.95, 0.86],
  [DOS, 0.92],
  [PI, 0.92],
]
const BASSIN: Graine[] = [
  ...TAILLE.map(a => [a, -0.165, 0, true] as Graine),
  ...TAILLE.map(a => [a, 0.09, 0, true] as Graine),
  // just under the hem the hips keep within it, then they widen
  [1.57, 0.17, -1.8],
  [2.05, 0.17, -2.2],
  [2.6, 0.17, -1.8],
  [PI, 0.17, -1.5],
  [0, 0.4],
  [0.6, 0.38],
  [1.1, 0.36],
  [1.57, 0.36],
  [2.08, 0.38],
  [2.6, 0.4],
  [PI, 0.42, 0.4],
  [0, 0.72],
  [2.65, 0.72],
  [PI, 0.68, 1.6],
  [0, 0.92, 0.5],
  [PI, 0.965, 0.8],
]

/** Where the neck comes out of the trunk, going around the neck: the pit in front, the slopes of the shoulders. */
export const COL: Graine[] = [
  [0, -0.24],
  [0.7, -0.2],
  [1.3, -0.09],
  [1.9, -0.055],
  [2.5, -0.06],
  [PI, -0.09],
]

/** Where a thigh's skin comes out of the trunk, going around the thigh: low inside and behind, high outside. */
export const AINE: Graine[] = [
  [-2.36, 0.165],
  [-1.57, 0.16],
  [-0.79, 0.1],
  [0, 0.02],
  [0.79, 0.005],
  [1.57, 0.015],
  [2.36, 0.1],
  [PI, 0.17],
]

/** The thigh goes on a little way inside the trunk, so that a lifted leg shows no hole. */
const HAUT_DE_CUISSE: Graine[] = [
  [-2.36, 0.06, -3],
  [-1.57, 0.05, -3],
  [-0.79, 0, -3],
  [0, -0.06, -3],
  [0.79, -0.08, -3],
  [1.57, -0.06, -3],
  [2.36, 0.03, -3],
  [PI, 0.06, -3],
]

const SEPT = [-2.4, -1.57, -0.6, 0.6, 1.57, 2.4]
const HUIT = [-2.36, -1.57, -0.79, 0, 0.79, 1.57, 2.36]

/**
 * The foot, ring by ring: z, x, half-width of the sole, half-width and height of the widest place, height and
 * half-width of the top. Centimetres.
 */
export const LAST: ReadonlyArray<readonly [number, number, number, number, number, number, number]> = [
  [-10.4, 11.1, 2.4, 2.7, 3, 6.8, 1.9],
  [-7.9, 11.05, 3.3, 3.7, 3.4, 10.8, 2.6],
  [-3, 11.05, 3.5, 3.9, 3.4, 10.4, 3.75],
  [1.4, 11.1, 3.6, 4, 3.4, 11, 2.5],
  [5.6, 11.2, 4, 4.3, 3.2, 8, 2.5],
  [10.4, 11.4, 4.7, 5, 2.4, 5.3, 3],
  [15.6, 11.3, 4.6, 4.8, 1.9, 3.8, 3],
  [19.4, 10.9, 3, 3.1, 1.4, 2.5, 2],
]

export const SEMIS = {
  head: { points: TETE, rayon: 8, miroir: true, bouts: [{ t: 1 }] },
  torso: { points: TRONC, rayon: 14, miroir: true, bouts: [{ t: 0.02, couvercle: true }] },
  pelvis: { points: BASSIN, rayon: 14, miroir: true, bouts: [{ t: 0.99 }] },
  upperarm: {
    points: [...anneaux([-0.045], SEPT, -0.7), ...anneaux([0.05, 0.24, 0.55, 0.82, 1], SEPT)],
    rayon: 5,
    miroir: false,
    bouts: [{ t: -0.08 }, { t: 1.22, boule: true }],
  },
  forearm: {
    points: [...anneaux([0, 0.24, 0.55, 0.8, 0.95], SEPT), ...anneaux([1.02], SEPT, -0.6)],
    rayon: 4,
    miroir: false,
    bouts: [{ t: -0.06, couvercle: true }],
  },
  thigh: {
    points: [
      [-PI, 0.06, -3],
      ...HAUT_DE_CUISSE,
      [-PI, 0.17],
      ...AINE,
      ...anneaux([0.34, 0.6, 0.86, 1], HUIT),
    ],
    rayon: 8,
    miroir: false,
    bouts: [{ t: 1.175, boule: true }],
  },
  shin: {
    points: anneaux([0, 0.14, 0.32, 0.54, 0.8, 1.05], HUIT),
    rayon: 5.5,
    miroir: false,
    bouts: [{ t: -0.06, couvercle: true }],
  },
} satisfies Partial<Record<PartKind, Semis>>
