// Coloured clay: lumps are added, carved and stained in order, then the whole is cast into a mesh.
import { Matrix4 } from 'three'
import { lerp, saturate, smoothstep } from '../../src/shared/maths'
import type { Profile } from '../../src/shared/shapes'
import { surfaceNets } from '../../src/shared/surface-nets'
import { type Champ, cordon, ellipsoide, fonte, mannequin, type P3 } from '../corps/champ'
import { lisser, type Maille, type Matiere, meler, type Noeud, porter } from './maille'

/** Cells along a block. A block asks only the gestures that come near it, and none if no surface does. */
const BLOC = 4
/** Lofts and ellipsoids overstate distances: how much more room they are given. */
const MARGE = 1.7

interface Geste {
  genre: 'plus' | 'moins' | 'teinte' | 'relief'
  champ: Champ
  k: number
  matiere?: Matiere
}

export const oeuf = (x: number, y: number, z: number, rx: number, ry = rx, rz = rx, rot?: P3): Champ =>
  ellipsoide([x, y, z], [rx, ry, rz], rot)
export const os = (...noeuds: Noeud[]): Champ => cordon(noeuds)
export const arc = (...noeuds: Noeud[]): Champ => cordon(lisser(noeuds, (noeuds.length - 1) * 3))
/** Sections up y: height, centre z, half-width, reach to the back, reach to the front, squareness. */
export const fut = (...sections: number[][]): Champ =>
  mannequin(
    sections.map(([y, z, large, dos, face, carre = 2]) => [y, 0, z, large, large, dos, face, carre]),
    [1, 0, 2],
  )
/** Sections along z: z, centre y, half-width, reach down, reach up, squareness. */
export const museau = (...sections: number[][]): Champ =>
  mannequin(
    sections.map(([z, y, large, bas, haut, carre = 2]) => [z, 0, y, large, large, bas, haut, carre]),
    [2, 0, 1],
  )

/** A slab of this outline in x and y, round at its edges. */
export function dalle(contour: Profile, demiEpaisseur: number): Champ {
  return (x, y, z) => {
    let carre = Infinity
    let dedans = false
    for (let k = 0, j = contour.length - 1; k < contour.length; j = k++) {
      const [ex, ey] = [contour[j][0] - contour[k][0], contour[j][1] - contour[k][1]]
      const [px, py] = [x - contour[k][0], y - contour[k][1]]
      const t = saturate((px * ex + py * ey) / (ex * ex + ey * ey))
      carre = Math.min(carre, (px - ex * t) ** 2 + (py - ey * t) ** 2)
      if (py < 0 !== py < ey && px < (ex * py) / ey) dedans = !dedans
    }
    return Math.sqrt((dedans ? 0 : carre) + z * z) - demiEpaisseur
  }
}

function grain(x: number, y: number, z: number): number {
  let h = Math.imul(x, 374761393) ^ Math.imul(y, 668265263) ^ Math.imul(z, 1440662683)
  h = Math.imul(h ^ (h >>> 13), 1274126177)
  return ((h ^ (h >>> 16)) >>> 0) / 2147483648 - 1
}

/** Smooth noise from −1 to 1, one bump a unit. */
export function bruit(x: number, y: number, z = 0): number {
  const [i, j, k] = [Math.floor(x), Math.floor(y), Math.floor(z)]
  const [u, v, w] = [smoothstep(0, 1, x - i), smoothstep(0, 1, y - j), smoothstep(0, 1, z - k)]
  const nappe = (c: number) =>
    lerp(lerp(grain(i, j, c), grain(i + 1, j, c), u), lerp(grain(i, j + 1, c), grain(i + 1, j + 1, c), u), v)
  return w === 0 ? nappe(k) : lerp(nappe(k), nappe(k + 1), w)
}

export class Glaise {
  private gestes: Geste[] = []
  private repere = new Matrix4()
  private miroir = false

  constructor(private matiere: Matiere) {}

  /** What is added from now on is made of this. */
  en(matiere: Matiere): this {
    this.matiere = matiere
    return this
  }

  /** Works in another frame; with `miroir`, what is done at +x is done at −x too. */
  dans(repere: Matrix4, miroir: boolean, travail: () => void): this {
    const avant = [this.repere, this.miroir] as const
    this.repere = this.repere.clone().multiply(repere)
    this.miroir = miroir
    travail()
    ;[this.repere, this.miroir] = avant
    return this
  }

  paire(travail: () => void): this {
    return this.dans(new Matrix4(), true, travail)
  }

  /** Adds lumps that melt in over `k` centimetres. */
  plus(k: number, ...champs: Champ[]): this {
    return this.noter('plus', k, champs, this.matiere)
  }

  moins(k: number, ...champs: Champ[]): this {
    return this.noter('moins', k, champs)
  }

  /** Carves, and what is laid open is made of `matiere`. */
  creux(k: number, matiere: Matiere, ...champs: Champ[]): this {
    return this.noter('moins', k, champs, matiere)
  }

  /** Stains what lies in the shapes, fading over `flou`. */
  teinte(flou: number, matiere: Matiere, ...champs: Champ[]): this {
    return this.noter('teinte', flou, champs, matiere)
  }

  /** Raises the surface made so far by `hauteur`. */
  relief(hauteur: Champ): this {
    return this.noter('relief', 0, [hauteur])
  }

  /** Where a point of the present frame lies in the whole. */
  point(p: P3): P3 {
    return porter(p, this.repere)
  }

  readonly champ: Champ = (x, y, z) => distance(this.gestes, x, y, z)

  couler(min: P3, max: P3, cellule: number): Maille {
    const cote = BLOC * cellule
    const blocs = new Map<number, Geste[] | number>()
    let [derniere, dernier]: [number, Geste[] | number] = [-1, 0]
    const rapide: Champ = (x, y, z) => {
      const i = Math.floor((x - min[0]) / cote)
      const j = Math.floor((y - min[1]) / cote)
      const k = Math.floor((z - min[2]) / cote)
      const cle = i + 1024 * (j + 1024 * k)
      if (cle !== derniere) {
        derniere = cle
        dernier =
          blocs.get(cle) ??
          this.autour(min[0] + (i + 0.5) * cote, min[1] + (j + 0.5) * cote, min[2] + (k + 0.5) * cote, cote)
        blocs.set(cle, dernier)
      }
      return typeof dernier === 'number' ? dernier : distance(dernier, x, y, z)
    }
    const forme = surfaceNets(rapide, min, max, cellule)
    const { position } = forme.attributes
    const p = Array.from(
      { length: position.count },
      (_, k): P3 => [position.getX(k), position.getY(k), position.getZ(k)],
    )
    return { p, m: p.map(point => this.matiereEn(...point)), i: Array.from(forme.index!.array) }
  }

  private noter(genre: Geste['genre'], k: number, champs: Champ[], matiere?: Matiere): this {
    const e = this.repere.clone().invert().elements
    const taille = this.repere.getMaxScaleOnAxis()
    const { miroir } = this
    for (const local of champs) {
      const champ: Champ = (x, y, z) => {
        const u = e[0] * x + e[4] * y + e[8] * z + e[12]
        const v = e[1] * x + e[5] * y + e[9] * z + e[13]
        return taille * local(miroir ? Math.abs(u) : u, v, e[2] * x + e[6] * y + e[10] * z + e[14])
      }
      this.gestes.push({ genre, champ, k: k * taille, matiere })
    }
    return this
  }

  /** The gestures that count within `rayon` of a point, or the distance if the surface is further off. */
  private autour(x: number, y: number, z: number, rayon: number): Geste[] | number {
    const portee = rayon * MARGE
    const utiles: Geste[] = []
    let d = 1e3
    for (const geste of this.gestes) {
      if (geste.genre === 'teinte') continue
      const v = geste.champ(x, y, z)
      if (geste.genre === 'relief' || (geste.genre === 'plus' ? v - d : v + d) < geste.k + 2 * portee) {
        utiles.push(geste)
      }
      d = appliquer(geste, d, v)
    }
    return Math.abs(d) > portee ? d : utiles
  }

  private matiereEn(x: number, y: number, z: number): Matiere {
    let d = 1e3
    let m = this.matiere
    for (const geste of this.gestes) {
      const v = geste.champ(x, y, z)
      if (geste.matiere) {
        const avance = geste.genre === 'plus' ? d - v : geste.genre === 'moins' ? -v - d : -v
        const flou = geste.genre === 'teinte' ? geste.k : geste.k * 0.4 + 0.02
        m = meler(m, geste.matiere, smoothstep(-flou, flou, avance))
      }
      d = appliquer(geste, d, v)
    }
    return m
  }
}

function appliquer({ genre, k }: Geste, d: number, v: number): number {
  if (genre === 'plus') return fonte(d, v, k)
  if (genre === 'moins') return -fonte(-d, v, k)
  return genre === 'relief' ? d - v : d
}

function distance(gestes: Geste[], x: number, y: number, z: number): number {
  let d = 1e3
  for (const geste of gestes) if (geste.genre !== 'teinte') d = appliquer(geste, d, geste.champ(x, y, z))
  return d
}

/** Mottles a mesh's colours by `force`, in patches of `taille` centimetres. */
export function patiner(a: Maille, force: number, taille: number): Maille {
  const m = a.p.map(([x, y, z], k) => {
    const tache = force * bruit(x / taille, y / taille, z / taille)
    // Blue goes first: stains are warm.
    return a.m[k].map((v, j) => (j < 3 ? v * (1 + tache * (1 + 0.25 * j)) : v))
  })
  return { ...a, m }
}
