// Antlers, each from its burr: x outwards, y up, z forwards.
import { smoothstep } from '../../src/shared/maths'
import { rngOf, uniform } from '../../src/shared/random'
import type { P3 } from '../corps/champ'
import { arc, dalle, Glaise, oeuf } from './glaise'
import {
  lisser,
  type Maille,
  type Matiere,
  matiere,
  meler,
  type Noeud,
  placer,
  pose,
  refleter,
  reunir,
  simplifier,
  tordre,
  tube,
} from './maille'

const ECORCE = matiere('#6b5034', { region: 3 })
const SILLON = matiere('#4a3521', { region: 3 })
const POINTE = matiere('#e6dabb', { region: 3 })

interface Ramure {
  merrain: Noeud[]
  /** Where on the beam a tine starts, from 0 to 1; then its bend and its tip, seen from there. */
  andouillers: [number, P3, P3][]
}

/** A tall rack: brow tines over the face, a crown on top. */
// biome-ignore format: a line of points
export const ROYAL: Ramure = {
  merrain: [[0, 0, 0, 2.1], [3.5, 7, -1, 1.9], [12, 17, -3.5, 1.75], [22, 29, -4, 1.65], [27, 42, -1, 1.5], [26, 53, 4, 1.15], [20, 64, 10, 0.2]],
  andouillers: [
    [0.09, [3, 2, 9], [3.5, 12, 17]],
    [0.25, [6, 1.5, 7], [11, 10, 12]],
    [0.42, [-1.5, 4, 8], [-6, 15, 13]],
    [0.62, [-5, 6, 4], [-11, 16, 6]],
    [0.72, [3.5, 6, -1.5], [4, 16, -3]],
  ],
}

/** The whitetail's basket: beams that sweep out and forward, tines standing on them. */
// biome-ignore format: a line of points
export const VIRGINIE: Ramure = {
  merrain: [[0, 0, 0, 2], [4, 6, -3, 1.8], [13, 12, -4, 1.65], [22, 16, 3, 1.55], [24, 18, 14, 1.35], [19, 20, 24, 1], [10, 24, 30, 0.2]],
  andouillers: [
    [0.14, [-1, 5, 1.5], [-2, 11, 2]],
    [0.41, [1.5, 12, -1], [-2, 25, 1]],
    [0.6, [1, 11, 0], [-3, 22, 1]],
    [0.77, [0, 7, 0.5], [-2.5, 14, 1]],
  ],
}

/** Brown and furrowed at the root, rubbed white at the tips. */
const patine =
  (debut: number) =>
  (long: number, cote: number): Matiere =>
    meler(cote % 2 ? SILLON : ECORCE, POINTE, debut + (1 - debut) * smoothstep(0.15, 1, long) ** 1.5)

function perche({ merrain, andouillers }: Ramure, finesse: number, graine: string): Maille {
  const hasard = rngOf(graine)
  const cotes = Math.round(3 + 3 * finesse)
  const fil = lisser(merrain, 100)
  const r = merrain[0][3]
  const meule = tube(
    [
      [0, -0.9, 0, r],
      [0.1, 0, 0, r * 1.5],
      [0.5, 1.3, -0.2, r * 0.95],
    ],
    cotes + 1,
    (_, c) => patine(0.15)(0, c),
  )
  const branches = andouillers.map(([t, coude, bout]) => {
    const [x, y, z, rayon] = fil[Math.round(t * 100)]
    // No two sides of a rack are alike.
    const l = uniform(hasard, 0.86, 1.08)
    const noeud = (p: P3, epais: number): Noeud => [x + p[0] * l, y + p[1] * l, z + p[2] * l, epais]
    const ligne = lisser(
      [[x, y, z, rayon * 0.95], noeud(coude, rayon * 0.64), noeud(bout, 0.18)],
      Math.round(1 + 3 * finesse),
    )
    return tube(ligne, cotes - 1, patine(0.1 + 0.3 * t))
  })
  return reunir(tube(lisser(merrain, Math.round(12 * finesse)), cotes, patine(0.08)), meule, ...branches)
}

/** Both antlers, the burrs at ±x of `meule`. */
export function ramure(forme: Ramure, meule: P3, finesse: number, taille = 1): Maille {
  const [gauche, droite] = ['gauche', 'droite'].map(cote =>
    placer(perche(forme, finesse, cote), pose(meule, [0, 0, 0], taille)),
  )
  return reunir(gauche, refleter(droite))
}

/** The points round a moose's palm, in its own plane: root, then tip. */
// biome-ignore format: a line of points
const DOIGTS = [
  [24, -2, 30, -15], [30, 1, 42, -9], [35, 7, 50, 3], [42, 20, 56, 20], [44, 29, 58, 33], [44, 38, 56, 46],
  [41, 46, 50, 58], [36, 52, 41, 66], [29, 54, 30, 68], [23, 50, 20, 62],
]
// biome-ignore format: an outline
const PAUME = [[14, 3], [24, -2], [31, 1], [35, 7], [32, 12], [42, 19], [45, 33], [42, 46], [35, 53], [24, 53], [19, 40], [19, 18]] as const

/** A bull moose's two palms, cupped; `couche` lays them back from upright, in degrees. */
export function palettes(meule: P3, couche: number, budget: number): Maille {
  const g = new Glaise(meler(ECORCE, POINTE, 0.25))
  g.plus(0, arc([0, 0, 0, 3], [8, 0.5, 0, 2.6], [16, 4, 0, 2.7], [24, 13, 0, 1.6])).plus(
    0.6,
    oeuf(1, 0, 0, 1.4, 4.2, 4.2),
  )
  g.en(meler(ECORCE, POINTE, 0.36)).plus(3, dalle(PAUME, 1.1))
  for (const [x, y, px, py] of DOIGTS) {
    g.plus(2.5, arc([x, y, 0, 1.9], [(x + px) / 2, (y + py) / 2, 0.5, 1.5], [px, py, 3.5, 0.65]))
    g.teinte(6, POINTE, oeuf(px, py, 3, 6))
  }
  // The veins that fed the velvet have left their beds in the palm.
  for (const [x, y] of DOIGTS.slice(3))
    g.teinte(1.6, ECORCE, arc([20, 9, 0, 0.8], [(x + 24) / 2, y / 2, 0, 0.5], [x - 2, y - 6, 0, 0.1]))
  g.teinte(6, ECORCE, oeuf(4, 0, 0, 13))
  const plate = simplifier(g.couler([-5, -19, -6], [62, 72, 8], 0.6), budget / 2)
  const creuse = tordre(plate, ([x, y, z]) => [
    x,
    y,
    z + 0.011 * ((x - 26) ** 2 - 676) + 0.004 * ((y - 18) ** 2 - 324),
  ])
  const gauche = placer(creuse, pose(meule, [-couche, 0, 0]))
  return reunir(gauche, refleter(gauche))
}
