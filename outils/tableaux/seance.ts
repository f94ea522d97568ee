// A sitting: a clay model is lit by the painter's lamps and set down on the canvas.
import { Vector3 } from 'three'
import { hexToRgb } from '../../src/shared/colours'
import { lerp, smoothstep } from '../../src/shared/maths'
import type { P3 } from '../corps/champ'
import { bornes, ECLAT, type Maille, normales, placer, pose } from '../sculpture/maille'
import { balayer, eclairement, occlusion } from '../sculpture/rayons'
import { FINESSE, type Toile } from './toile'

/** Where the light comes from (x right, y up, z towards the painter), its colour and its strength. */
type Lampe = readonly [P3, string, number]

export interface Lumiere {
  lampes: readonly Lampe[]
  ambiance: string
}

export const ATELIER: Lumiere = {
  lampes: [
    [[-0.7, 0.6, 0.72], '#fff0d8', 1.3],
    [[0.9, -0.1, 0.2], '#a08c80', 0.25],
  ],
  ambiance: '#66564c',
}

/** A lamp is a window, not a point: its shadows are the mean of these. */
const FENETRE = [
  [0.07, 0.03],
  [-0.07, -0.03],
  [-0.03, 0.07],
  [0.03, -0.07],
]

const lineaire = (c: readonly number[]) => c.slice(0, 3).map(v => (Math.max(0, v) / 255) ** 2.2)

export interface Place {
  /** Where the model's origin comes on the canvas, and pixels a centimetre. */
  x: number
  y: number
  echelle: number
  tour?: P3
  /** Between these two heights on the canvas the light dies away. */
  penombre?: readonly [number, number]
  /** Nothing is painted below this. */
  coupe?: number
}

export function poser(t: Toile, modele: Maille, place: Place, lumiere = ATELIER): void {
  const { x, y, echelle, tour, penombre, coupe = Infinity } = place
  const a = placer(modele, pose([0, 0, 0], tour, echelle))
  const couleurs = eclairer(a, lumiere)
  const [large, haut] = [t.large * FINESSE, t.haut * FINESSE]
  const proche = new Float32Array(large * haut).fill(-Infinity)
  const vus = a.p.map((p): P3 => [(x + p[0]) * FINESSE, (y - p[1]) * FINESSE, p[2]])
  balayer(vus, a.i, large, Math.min(haut, coupe * FINESSE), (pixel, z, k, u, v) => {
    if (z < proche[pixel]) return
    proche[pixel] = z
    const jour = penombre ? lerp(1, 0.25, smoothstep(...penombre, pixel / large / FINESSE)) : 1
    for (let j = 0; j < 3; j++) {
      const c = couleurs[a.i[k]][j] * (1 - u - v) + couleurs[a.i[k + 1]][j] * u + couleurs[a.i[k + 2]][j] * v
      t.rgb[3 * pixel + j] = 255 * Math.min(1, c * jour) ** (1 / 2.2)
    }
  })
}

function eclairer(a: Maille, { lampes, ambiance }: Lumiere): number[][] {
  const [n, boite, fond] = [normales(a), bornes(a), lineaire(hexToRgb(ambiance))]
  const teintes = a.m.map(lineaire)
  const couleurs = occlusion(a, 16, 300).map((ouvert, k) =>
    teintes[k].map((c, j) => c * fond[j] * (0.25 + ouvert)),
  )
  const normale = new Vector3()
  for (const [[x, y, z], couleur, force] of lampes) {
    const feu = lineaire(hexToRgb(couleur)).map(c => (c * force) / FENETRE.length)
    const reflet = new Vector3(x, y, z)
      .normalize()
      .add(new Vector3(0, 0, 1))
      .normalize()
    for (const [dx, dy] of FENETRE) {
      eclairement(a, n, [x + dx, y + dy, z], 600, boite).forEach((part, k) => {
        if (part === 0) return
        const eclat = a.m[k][ECLAT] * Math.max(0, normale.fromArray(n[k]).dot(reflet)) ** 28
        for (let j = 0; j < 3; j++) couleurs[k][j] += feu[j] * (teintes[k][j] * part + eclat * 0.6)
      })
    }
  }
  return couleurs
}
