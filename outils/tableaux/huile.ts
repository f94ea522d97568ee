// From underpainting to oil: brushes from broad to fine that follow the forms, then what a century does.
import { clamp, lerp, saturate, smoothstep } from '../../src/shared/maths'
import { bruit } from '../sculpture/glaise'
import { FINESSE, nuee, type Toile } from './toile'

export interface Maniere {
  /** Each brush's radius in samples, and how far off the colour must be for it to be used. */
  brosses: readonly (readonly [number, number])[]
  /** How much one stroke's colour strays, and how high its paint stands. */
  fougue: number
  /** Yellowed varnish and cracks, from 0 to 1. */
  age: number
  /** Pixels of canvas left bare at the edge. */
  reserve: number
}

export const ANCIENNE: Maniere = {
  brosses: [
    [8, 0],
    [4.2, 6],
    [2.2, 14],
    [1.1, 27],
  ],
  fougue: 0.1,
  age: 1,
  reserve: 0,
}
/** Eli paints fast, before the dream goes. */
export const FIEVREUSE: Maniere = {
  brosses: [
    [8, 0],
    [4.4, 12],
    [2.4, 36],
    [1.3, 62],
  ],
  fougue: 0.17,
  age: 0,
  reserve: 6,
}

const LIN = [200, 190, 164]
const VERNIS = [1, 0.95, 0.8]

class Pate {
  readonly rgb: Float32Array
  readonly relief: Float32Array
  readonly large: number
  readonly haut: number

  constructor(
    private readonly t: Toile,
    private readonly fougue: number,
  ) {
    this.large = t.large * FINESSE
    this.haut = t.haut * FINESSE
    this.rgb = t.rgb.slice()
    this.relief = new Float32Array(this.large * this.haut)
  }

  /** Goes over the whole canvas with one brush, wherever the paint is further than `seuil` from the model. */
  passer(rayon: number, seuil: number): void {
    const { t } = this
    for (let n = (1.3 * this.large * this.haut) / (rayon * rayon); n > 0; n--) {
      const [x, y] = [t.entre(0, this.large), t.entre(0, this.haut)]
      const k = 3 * this.rang(x, y)
      if (this.ecart(this.rgb.subarray(k, k + 3), k) >= seuil) this.toucher(x, y, rayon)
    }
  }

  private rang(x: number, y: number): number {
    return clamp(Math.floor(y), 0, this.haut - 1) * this.large + clamp(Math.floor(x), 0, this.large - 1)
  }

  private ecart(c: Float32Array, k: number): number {
    const { rgb } = this.t
    return Math.max(Math.abs(c[0] - rgb[k]), Math.abs(c[1] - rgb[k + 1]), Math.abs(c[2] - rgb[k + 2]))
  }

  /** Along the line of equal light; where the tone is flat, the way the wrist goes. */
  private sens(x: number, y: number, pas: number): number {
    const ton = (px: number, py: number) =>
      this.t.rgb[3 * this.rang(px, py)] + this.t.rgb[3 * this.rang(px, py) + 1]
    const [gx, gy] = [ton(x + pas, y) - ton(x - pas, y), ton(x, y + pas) - ton(x, y - pas)]
    const poignet = -0.8 + 1.2 * bruit(x / 50, y / 50) + this.t.entre(-0.3, 0.3)
    return Math.hypot(gx, gy) > 5 ? Math.atan2(gx, -gy) : poignet
  }

  private toucher(x: number, y: number, rayon: number): void {
    const { t, fougue } = this
    const depart = 3 * this.rang(x, y)
    const modele = t.rgb.subarray(depart, depart + 3)
    const angle = this.sens(x, y, rayon + 1)
    const [ux, uy] = [Math.cos(angle), Math.sin(angle)]
    const [avant, arriere] = [1, -1].map(s => {
      let l = rayon
      while (l < rayon * 3.5 && this.ecart(modele, 3 * this.rang(x + s * ux * l, y + s * uy * l)) < 16)
        l += rayon / 2
      return l
    })
    const [valeur, chaleur] = [t.entre(-1, 1) * fougue, t.entre(-0.5, 0.5) * fougue]
    const poils = Array.from({ length: 8 }, () => t.entre(-1, 1))
    const [rx, ry] = [ux, uy].map(u => Math.abs(u) * Math.max(avant, arriere) + rayon)
    for (let j = Math.max(0, Math.floor(y - ry)); j < Math.min(this.haut, y + ry); j++) {
      for (let i = Math.max(0, Math.floor(x - rx)); i < Math.min(this.large, x + rx); i++) {
        const [dx, dy] = [i + 0.5 - x, j + 0.5 - y]
        const long = dx * ux + dy * uy
        const [u, v] = [long / (long > 0 ? avant : arriere), (dy * ux - dx * uy) / rayon]
        const charge = saturate((1 - u ** 4 - v * v) * 2.5) * 0.9
        if (charge === 0) continue
        const [k, poil] = [j * this.large + i, poils[Math.floor(v * 3.99 + 4)]]
        for (let c = 0; c < 3; c++) {
          const couleur = modele[c] * (1 + valeur + chaleur * (1 - c) + poil * fougue * 0.4)
          this.rgb[3 * k + c] = lerp(this.rgb[3 * k + c], couleur, charge)
        }
        this.relief[k] = lerp(this.relief[k], 1 + 0.4 * poil + u * 0.5, charge)
      }
    }
  }
}

/** 1 on a crack, which runs where two flakes of paint meet. */
function craquelure(x: number, y: number): number {
  const [u, v] = [x / 8 + 0.25 * bruit(x / 5, y / 5, 7), y / 6 + 0.25 * bruit(x / 5, y / 5, 8)]
  const distances: number[] = []
  for (let n = 0; n < 9; n++) {
    const [i, j] = [Math.round(u) + (n % 3) - 1, Math.round(v) + Math.floor(n / 3) - 1]
    distances.push(Math.hypot(i + 0.45 * bruit(i, j, 5) - u, j + 0.45 * bruit(i, j, 6) - v))
  }
  distances.sort((a, b) => a - b)
  return smoothstep(0.12, 0.02, distances[1] - distances[0]) * smoothstep(-0.4, 0.5, nuee(x / 45, y / 45))
}

/** The finished picture: three bytes a pixel, rows from the top. */
export function peindre(t: Toile, { brosses, fougue, age, reserve }: Maniere): Uint8ClampedArray {
  const pate = new Pate(t, fougue)
  for (const [rayon, seuil] of brosses) pate.passer(rayon, seuil)
  const image = new Uint8ClampedArray(t.large * t.haut * 3)
  for (let y = 0; y < t.haut; y++) {
    for (let x = 0; x < t.large; x++) {
      const k = y * FINESSE * pate.large + x * FINESSE
      const coins = [k, k + 1, k + pate.large, k + pate.large + 1]
      const bord = Math.min(x, y, t.large - 1 - x, t.haut - 1 - y)
      const nue = reserve ? smoothstep(1.5, -1.5, bord - reserve * (0.3 + 0.9 * nuee(x / 24, y / 24))) : 0
      const rasant = 1 + fougue * 0.7 * (pate.relief[coins[3]] - pate.relief[k])
      const trame = 1 + ((x + y) % 2 ? 0.012 : -0.012) * (1 + 3 * nue)
      const crasse = 1 - age * (0.3 * smoothstep(34, 0, bord) + (age && 0.15 * craquelure(x, y)))
      const peinture = [0, 1, 2].map(
        c => (coins.reduce((somme, coin) => somme + pate.rgb[3 * coin + c], 0) / 4) * rasant,
      )
      const gris = 0.4 * peinture[0] + 0.5 * peinture[1] + 0.1 * peinture[2]
      for (let c = 0; c < 3; c++) {
        const vernie = lerp(peinture[c], lerp(peinture[c], gris, 0.2) * VERNIS[c] + 10 - 3 * c, age)
        image[3 * (y * t.large + x) + c] = lerp(vernie, LIN[c], nue) * trame * crasse
      }
    }
  }
  return image
}
