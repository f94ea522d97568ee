// The stuffed animals. A head is modelled from its occiput along +z; a mount's neck leaves the wall at the origin.
import { type Matrix4, Vector3 } from 'three'
import { smoothstep } from '../../src/shared/maths'
import { type P3, portee } from '../corps/champ'
import { palettes, ramure, VIRGINIE } from './bois'
import { arc, bruit, fut, Glaise, museau, oeuf, os, patiner } from './glaise'
import {
  lisser,
  type Maille,
  type Matiere,
  matiere,
  type Noeud,
  placer,
  pose,
  reunir,
  simplifier,
  triangles,
} from './maille'

const TRUFFE = matiere('#171312', { region: 1, eclat: 0.8 })
const PAUPIERE = matiere('#15100c')
const GUEULE = matiere('#5e1c1c', { region: 2, eclat: 0.6 })
const LANGUE = matiere('#a04e50', { region: 2, eclat: 0.6 })
const fourrure = (couleur: string, poil: number) => matiere(couleur, { poil })

export interface Bete {
  maille: Maille
  yeux: { centre: P3; rayon: number; regard: P3 }[]
  /** From root to tip; the first node's radius counts. */
  dents: Noeud[][]
  cornes: Noeud[][]
}

/** An animal on the taxidermist's bench: its clay, and the glass and ivory that are set into it. */
export class Depouille extends Glaise {
  private pieces: Omit<Bete, 'maille'> = { yeux: [], dents: [], cornes: [] }

  /** Sets both eyes where the line from `fond` along `vers` leaves the head. */
  yeux(fond: P3, vers: P3, rayon: number): void {
    for (const s of [1, -1]) {
      const depart = new Vector3(...this.point([s * fond[0], fond[1], fond[2]]))
      const regard = new Vector3(
        ...this.point([s * (fond[0] + vers[0]), fond[1] + vers[1], fond[2] + vers[2]]),
      ).sub(depart)
      const taille = regard.length() / Math.hypot(...vers)
      regard.normalize()
      const loin = portee(this.champ, depart.toArray(), regard.toArray(), 9 * taille) / taille
      const centre = depart.addScaledVector(regard, (loin - rayon * 0.35) * taille).toArray()
      this.pieces.yeux.push({ centre, rayon: rayon * taille, regard: regard.toArray() })
      if (s === 1) continue
      const [x, y, z] = new Vector3(...vers)
        .setLength(loin)
        .add(new Vector3(...fond))
        .toArray()
      this.teinte(0.5, PAUPIERE, oeuf(x, y, z, rayon * 1.6, rayon * 1.35, rayon * 1.9))
    }
  }

  /** A tooth, tusk or claw on both sides. */
  ivoire(genre: 'dents' | 'cornes', ...noeuds: Noeud[]): void {
    for (const s of [1, -1])
      this.pieces[genre].push(noeuds.map(([x, y, z, r]) => [...this.point([s * x, y, z]), r]))
  }

  /** An ear that stands up y from its root, open towards +z. */
  oreille(racine: Matrix4, long: number, large: number, dehors: Matiere, dedans: Matiere): void {
    for (const s of [1, -1]) {
      const repere = s === 1 ? racine : racine.clone().premultiply(MIROIR)
      this.dans(repere, false, () => {
        const e = large * 0.55
        this.en(dehors).plus(
          1.5,
          fut(
            [-2, 0, e, e, e],
            [long * 0.42, 0, large, e * 1.2, e * 0.8],
            [long * 0.8, 0, large * 0.68, e * 0.8, e * 0.5],
            [long, 0, 0.5, 0.5, 0.5],
          ),
        )
        this.creux(0.4, dedans, oeuf(0, long * 0.5, e * 0.8, large * 0.7, long * 0.38, e * 1.1))
      })
    }
  }

  monter(min: P3, max: P3, cellule: number, budget: number, ...bois: Maille[]): Bete {
    const { yeux } = this.pieces
    const visage = new Vector3(...yeux[0].centre)
    const soin = (p: P3) => (visage.distanceTo(new Vector3(...p)) < 26 ? 1.6 : 1)
    const peau = simplifier(this.couler(min, max, cellule), budget - triangles(...bois), soin)
    return { ...this.pieces, maille: reunir(patiner(peau, 0.1, 5), ...bois) }
  }
}

const MIROIR = pose([0, 0, 0]).makeScale(-1, 1, 1)
const MUR = (_x: number, _y: number, z: number) => z - 3

export const FAUVE = fourrure('#7a6244', 12)

export function teteDeCerf(g: Depouille): void {
  const [ras, blanc] = [fourrure('#806a50', 4), fourrure('#e4dccb', 4)]
  g.en(ras).plus(
    4,
    museau(
      [-2, 0, 3, 3, 3],
      [2, 0, 6, 6.5, 5.4],
      [8, 0, 6.8, 8, 5.8, 2.3],
      [13, -0.5, 5.6, 7, 4.9],
      [18, -1.6, 3.9, 5, 3.9],
      [24, -2.6, 3.1, 3.7, 3.1, 2.4],
      [27.5, -2.8, 2.6, 2.8, 2.5],
      [28.6, -2.8, 1.4, 1.5, 1.4],
    ),
  )
  g.plus(1.5, oeuf(4.7, 3, 11, 2, 1.6, 2.8), oeuf(4, -4, 8, 2.6, 3.8, 5), oeuf(0, -6, 24, 2.1, 1.3, 3.4))
  g.teinte(2, fourrure('#5e452c', 7), oeuf(0, 6, 9, 3.6, 2.5, 7), oeuf(0, 2.5, 19, 1.4, 1.5, 5))
  g.teinte(
    0.7,
    blanc,
    oeuf(5.8, 1.7, 12.4, 2.6, 2.4, 3.3),
    oeuf(0, -3, 25, 5, 5, 1.3),
    oeuf(0, -7.6, 21, 4, 2.2, 8),
  )
  g.en(TRUFFE)
    .plus(0.5, oeuf(0, -1.9, 27.6, 2.4, 1.8, 1.8))
    .moins(0.3, oeuf(1.6, -1.6, 28.8, 0.7, 0.6, 1))
  g.creux(0.3, PAUPIERE, arc([0, -4.7, 28.2, 0.3], [2.4, -4.8, 25.8, 0.35], [3.3, -4.7, 20.5, 0.25]))
  g.yeux([2.5, 1.4, 10.5], [1, 0.15, 0.55], 1.45)
  g.oreille(pose([5, 3, 2.5], [-8, 12, -58]), 17, 4.2, ras, fourrure('#b0a08c', 3))
}

export function cerf(): Bete {
  const g = new Depouille(FAUVE)
  const tete = pose([1.5, 29, 25], [12, 14, 0], 1.08)
  g.paire(() => {
    g.plus(0, museau([0, -2, 15.5, 22, 20], [9, -2, 14.5, 20, 18], [17, 0, 11, 16, 14], [23, 2, 4, 7, 7]))
    g.plus(6, arc([0, 2, 10, 12], [0, 12, 22, 9.6], [0, 25, 27, 7.6]), oeuf(9, -9, 8, 6, 11, 8))
    g.teinte(1.5, fourrure('#e4dccb', 12), oeuf(0, 17, 34, 6, 5, 6)).teinte(
      5,
      fourrure('#5e4830', 18),
      oeuf(0, -14, 20, 4, 12, 9),
      oeuf(0, 22, 10, 4, 8, 14),
    )
  })
  let bois: Maille[] = []
  g.dans(tete, true, () => {
    teteDeCerf(g)
    bois = [placer(ramure(VIRGINIE, [3.4, 5.6, 6], 1.2), tete)]
  }).moins(0.5, MUR)
  return g.monter([-28, -28, 0], [30, 52, 62], 0.45, 3000, ...bois)
}

export function orignal(): Bete {
  const [sombre, ras] = [fourrure('#3e2d20', 24), fourrure('#57422e', 6)]
  const g = new Depouille(sombre)
  const tete = pose([0, 20, 36], [22, -8, 0])
  g.paire(() => {
    g.plus(0, museau([0, 0, 23, 31, 31], [14, 1, 21, 28, 29], [30, 8, 15, 23, 20], [44, 11, 11, 17, 13]))
  })
  g.dans(tete, true, () => {
    g.en(ras).plus(
      6,
      museau(
        [-3, 0, 6, 7, 6],
        [4, 0, 11, 14, 9],
        [16, 0, 11.5, 17, 9.5, 2.3],
        [28, -1, 8.4, 14, 8],
        [40, -2, 7.2, 11, 9],
        [52, -3, 8, 10, 9.6],
        [60, -5, 7.6, 9, 7.6],
        [64, -7, 4, 5, 4],
      ),
    )
    // The overhanging lip and the bell under the throat are what make a moose.
    g.plus(3, oeuf(0, -10, 59, 7, 6.4, 6), oeuf(8.6, 5.5, 19, 3, 2.6, 4.4)).plus(
      1,
      oeuf(0, -15, 48, 4.6, 3, 8),
    )
    g.en(sombre).plus(5, oeuf(0, -19, 19, 3.6, 9, 9), os([0, -22, 20, 3.6], [0, -38, 27, 2]))
    g.teinte(5, fourrure('#6e5a44', 4), oeuf(0, 0, 54, 10, 12, 10))
    g.creux(1, PAUPIERE, oeuf(5.6, -3.6, 60, 2.4, 2, 4.4, [30, -28, 0]))
    g.creux(0.5, PAUPIERE, arc([0, -15.4, 56.5, 0.6], [5, -13.6, 52, 0.7], [6.2, -11, 41, 0.5]))
    g.yeux([5, 3, 19], [1, 0.1, 0.5], 1.8)
    g.oreille(pose([7, 6, 1], [-30, 15, -36]), 23, 5.6, ras, fourrure('#8a7a66', 5))
  }).moins(0.5, MUR)
  const bois = placer(palettes([8, 8, 11], 52, 1200), tete)
  return g.monter([-32, -36, 0], [32, 54, 104], 0.7, 3200, bois)
}

const NOIR = fourrure('#322924', 30)

/** Snarling. */
function teteDOurs(g: Depouille): void {
  const [face, tan] = [fourrure('#382d27', 9), fourrure('#745a40', 3)]
  g.en(face)
    .plus(5, oeuf(0, 0, 7, 11.5, 10.5, 11.5))
    .en(NOIR)
    .plus(3, oeuf(7, -4.5, 5, 6.4, 7.4, 7))
  g.en(tan).plus(
    3.5,
    museau(
      [12, 0, 6, 4, 5.5],
      [19, -1, 4.9, 3.3, 4, 2.5],
      [26, -1.6, 4, 2.9, 3, 2.6],
      [28.5, -1.6, 2.6, 2, 2],
    ),
  )
  g.en(face).plus(2, oeuf(4.6, 5.2, 15, 2.8, 1.6, 2.4, [0, 0, 20]))
  g.dans(pose([0, -6, 9], [24, 0, 0]), true, () => {
    g.en(tan).plus(
      1.5,
      museau([0, 0, 6, 4, 2], [9, 0, 4.2, 3, 1.4], [15, 0, 3.2, 2.3, 1.3, 2.6], [17, 0, 2, 1.3, 1]),
    )
    g.teinte(0.5, GUEULE, oeuf(0, 1.8, 9, 3.8, 1.5, 8))
      .en(LANGUE)
      .plus(0.4, oeuf(0, 1.3, 9, 2, 0.9, 5.4))
    g.ivoire('dents', [2.2, 0.8, 14.6, 0.62], [2.6, 3.9, 15.2, 0])
    for (const [x, z] of [
      [0.45, 16],
      [1.3, 15.8],
      [2.8, 11.5],
      [3.1, 9.5],
    ])
      g.ivoire('dents', [x, 0.8, z, 0.42], [x, 2.2, z, 0])
  })
  g.teinte(0.5, GUEULE, oeuf(0, -5.4, 19, 3.9, 1.9, 8.6))
  g.en(TRUFFE)
    .plus(0.5, oeuf(0, 0.1, 28, 2.7, 1.9, 1.8))
    .moins(0.3, oeuf(1.3, -0.1, 29.6, 0.7))
  g.ivoire('dents', [2.8, -3.4, 25.4, 0.7], [3, -7.6, 25.2, 0])
  for (const [x, z] of [
    [0.5, 27.2],
    [1.5, 26.9],
    [3.4, 22],
    [3.7, 19.8],
  ])
    g.ivoire('dents', [x, -3.4, z, 0.45], [x, -5.3, z, 0])
  g.moins(
    0.5,
    ...[18.4, 20.6, 22.8].map(z =>
      arc(
        [0, 6.3 - z * 0.16, z, 0.3],
        [2.8, 5.5 - z * 0.16, z - 0.3, 0.35],
        [4.6, 3.4 - z * 0.16, z - 1.4, 0.2],
      ),
    ),
  )
  g.yeux([3.2, 2.8, 12], [0.4, 0.08, 1], 1.05)
  g.en(fourrure('#2e2622', 9)).plus(1.5, oeuf(9.2, 9, 3, 3.4, 4.2, 2, [-15, 25, -30]))
  g.creux(0.6, fourrure('#3e322c', 6), oeuf(9.9, 9.9, 4.7, 2, 2.6, 1.5, [-15, 25, -30]))
}

export function ours(): Bete {
  const g = new Depouille(NOIR)
  g.paire(() =>
    g.plus(0, museau([0, -2, 19, 22, 20], [10, -1, 17.5, 20, 18], [24, 3, 12.5, 14, 12.5], [30, 4, 8, 8, 8])),
  )
  g.dans(pose([-1, 6, 24], [2, -10, 4], 1.12), true, () => teteDOurs(g)).moins(0.5, MUR)
  return g.monter([-24, -28, 0], [24, 28, 62], 0.4, 3000)
}

export function sanglier(): Bete {
  const [soies, ras] = [fourrure('#4c4036', 26), fourrure('#4a4038', 8)]
  const groin = matiere('#5e4642', { region: 1 })
  const g = new Depouille(soies)
  g.paire(() => g.plus(0, museau([0, -1, 17, 22, 22], [12, 0, 15.5, 20, 21], [24, 1, 11, 15, 15])))
  g.dans(pose([0, 4, 17], [14, 10, 0]), true, () => {
    g.en(ras).plus(
      5,
      museau(
        [0, 0, 12, 15, 14],
        [10, -1, 11.5, 14, 12],
        [19, -2, 8, 8, 8.4],
        [28, -3.5, 5.2, 4, 5.2],
        [37, -4, 4, 3.2, 3.8],
        [42, -3.6, 3.9, 3.2, 3.7],
      ),
    )
    g.en(soies)
      .plus(3, oeuf(8, -8, 8, 5.6, 8, 8))
      .en(fourrure('#28211c', 38))
      .plus(4, oeuf(0, 14, -2, 2.6, 6, 16))
    g.en(ras)
      .plus(1.5, oeuf(6, 4.6, 17, 2.4, 1.5, 3.4))
      .teinte(3, fourrure('#7a6e5e', 18), oeuf(9, -9, 13, 4, 3, 11))
    g.en(ras)
      .plus(1.2, os([0, -11, 14, 5.6], [0, -11.4, 26, 3.6], [0, -11.8, 35.5, 2.3]))
      .plus(1.5, oeuf(4.2, -4.6, 31, 1.9, 2, 3))
    g.teinte(0.5, GUEULE, oeuf(0, -8.5, 31, 3.2, 1.6, 8))
    g.en(groin)
      .plus(0.6, oeuf(0, -3.3, 42.2, 4.7, 4.4, 1.4))
      .creux(0.4, TRUFFE, oeuf(1.8, -3.5, 43.4, 1.05, 1.35, 1.8))
    g.ivoire(
      'cornes',
      ...lisser(
        [
          [2.6, -10.4, 32.5, 1.05],
          [6, -7.6, 33.5, 0],
          [8, -3, 32.5, 0],
          [7.8, 1.6, 29.5, 0],
        ],
        5,
      ),
    )
    g.ivoire(
      'cornes',
      ...lisser(
        [
          [4, -6, 29.6, 0.85],
          [7, -5.2, 29.4, 0],
          [8.2, -2.2, 28, 0],
        ],
        3,
      ),
    )
    g.ivoire('dents', [0.7, -10.4, 36, 0.4], [0.7, -8.8, 37.8, 0])
    g.yeux([4, 2.6, 16], [1, 0.4, 0.75], 1.1)
    g.oreille(pose([8, 9, 5], [6, 22, -30]), 14, 4.8, fourrure('#30271f', 12), fourrure('#44362e', 6))
  }).moins(0.5, MUR)
  return g.monter([-26, -28, 0], [28, 34, 66], 0.42, 3000)
}

/** Reared up, forepaws out; its soles on y = 0. */
export function oursDebout(): Bete {
  const g = new Depouille(NOIR)
  g.paire(() => {
    g.plus(
      0,
      fut(
        [42, -5, 10, 9, 9],
        [56, -5, 30, 26, 24],
        [84, -2, 35, 28, 33],
        [116, 0, 31, 26, 28],
        [140, 2, 29, 27, 21],
        [157, 6, 21, 22, 16],
        [174, 12, 13, 14, 12],
      ),
    )
    g.plus(
      7,
      arc([17, 62, -3, 20], [21, 38, 5, 16], [16.5, 20, -2, 11.6], [13.5, 8, -5, 9]),
      oeuf(0, 58, -31, 4, 6, 4),
    )
    g.plus(4, oeuf(13.5, 4, 1, 7.6, 5.6, 14))
    for (let k = -2; k <= 2; k++)
      g.ivoire(
        'cornes',
        [13.5 + 2.4 * k, 4, 13 - k * k * 0.5, 0.75],
        [13.5 + 2.6 * k, 3.2, 16.4 - k * k * 0.5, 0],
        [13.5 + 2.7 * k, 0.6, 18.4 - k * k * 0.5, 0],
      )
  })
  for (const [s, leve] of [
    [1, 16],
    [-1, 0],
  ]) {
    const poignet: P3 = [s * (40 + leve * 0.4), 132 + leve * 1.6, 36]
    g.en(NOIR).plus(6, arc([s * 22, 141, 2, 15], [s * 41, 126 + leve * 0.6, 12, 12.4], [...poignet, 8.4]))
    g.dans(pose(poignet, [28 - leve * 3.4, -s * 8, 0]), true, () => {
      g.en(fourrure('#2e2622', 12))
        .plus(3, oeuf(0, 0, 6, 8.8, 5.6, 9))
        .teinte(0.8, matiere('#54463e'), oeuf(0, -5, 7, 5, 2.4, 5.4))
      for (const x of [1.5, 4.5])
        g.ivoire(
          'cornes',
          ...lisser(
            [
              [x, 0.6, 13.6 - x * 0.4, 0.9],
              [x * 1.2, -0.2, 18.6 - x * 0.4, 0],
              [x * 1.3, -4.2, 21.6 - x * 0.4, 0],
            ],
            3,
          ),
        )
    })
  }
  // The pelt hangs in hanks, faded to brown where they stand out.
  const meche = (x: number, y: number, z: number) => bruit(x / 5.5, y / 15, z / 5.5)
  g.relief((x, y, z) => 2.2 * meche(x, y, z) * smoothstep(4, 24, y))
  g.teinte(0.5, fourrure('#4a3a2e', 40), (x, y, z) => Math.max(0.35 - meche(x, y, z), (20 - y) / 10))
  g.teinte(3, fourrure('#7a6c58', 22), oeuf(1, 134, 26, 5, 7, 6))
  g.dans(pose([0, 175, 12], [14, 8, -4], 1.34), true, () => teteDOurs(g)).moins(0.5, (_, y) => y)
  return g.monter([-62, -2, -42], [62, 200, 62], 0.75, 4400)
}
