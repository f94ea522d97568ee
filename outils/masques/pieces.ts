// What several masks have on them: splinters, rags, teeth, stitches, the star of the sect.
import { lerp } from '../../src/shared/maths'
import { type Bande, type Couche, surBande, surLoque, TEINTES } from './ecorce'
import {
  type Bord,
  type Eclat,
  eclat,
  ellipse,
  type Maille,
  nappe,
  type P2,
  type P3,
  points,
  trait,
  union,
  visage,
} from './taille'

const { abs, cos, floor, hypot, min, sin, PI } = Math

/** Where every mask ends below, and its rags begin. */
export const MENTON = -11.7

/** On the face, at a height over it. */
export const sur = (x: number, y: number, z: number): P3 => [x, y, visage(x, y) + z]

export const pointe = (bande: Bande, e: Eclat) => eclat(e, surBande(bande))

/** 0 to 1: what a hand does differently each time. */
export const main = (n: number) => 0.5 + 0.5 * sin(n * 12.9898 + 2 * sin(n * 4.1))

/** Strips torn off the same red cloth, nailed behind the lower edge over a width: one for each length. */
export function loques(etendue: number, longueurs: number[], clou = -10.6): Maille[] {
  const pas = 4
  return longueurs.map((long, n) => {
    const x = etendue * (n / (longueurs.length - 1) - 0.5)
    const large = (1.1 + 0.5 * main(n + long)) * (etendue / (longueurs.length - 1))
    const z = 0.2 + 0.3 * (n % 2)
    const rangs = [[-0.5, 0, 0.5].map(k => sur(x + k * large, clou, z - 1.3))]
    for (let j = 0; j <= pas; j++) {
      const v = j / pas
      const milieu = x + 0.2 * x * v * v + 0.6 * v * sin(4 * v + 2.3 * n)
      const demi = (large / 2) * (1 - 0.75 * v ** 3 + 0.22 * sin(7 * v + n))
      const y = -12.2 - long * v
      const devant = visage(x, MENTON) + z + 0.1 * long * v + 0.3 * sin(n * 1.7 + 4 * v)
      // Torn slantwise.
      const biais = (n % 2 ? 1.1 : -1.1) * v * v
      rangs.push([
        [milieu - demi, y + biais, devant - 0.3],
        [milieu + demi * 0.1 * (n % 3), y, devant + 0.25 * demi],
        [milieu + demi, y - biais, devant - 0.35],
      ])
    }
    // The hidden end lies on the same cloth as what hangs below it: both take the same dye.
    return nappe(rangs, (u, v) => surLoque(n)(u, abs(v - 1 / (pas + 1)) * (1 + 1 / pas)))
  })
}

/** Evenly many places on a line of points, and the way to the line's right there. */
function semer(combien: number, xy: number[]): { lieu: P2; travers: P2 }[] {
  const ligne = points(...xy)
  return Array.from({ length: combien }, (_, n) => {
    const part = ((n + 0.5) / combien) * (ligne.length - 1)
    const i = min(ligne.length - 2, floor(part))
    const [[ax, ay], [bx, by]] = [ligne[i], ligne[i + 1]]
    const long = hypot(bx - ax, by - ay)
    return {
      lieu: [lerp(ax, bx, part - i), lerp(ay, by, part - i)],
      travers: [(by - ay) / long, (ax - bx) / long],
    }
  })
}

/** Pegs set in a gum, pointing to its right: none like the next, and one has fallen out. */
export function dents([combien, long, large]: P3, ...gencive: number[]): Couche[] {
  return semer(combien, gencive).flatMap(({ lieu: [x, y], travers: [dx, dy] }, n) => {
    const sort = main(n + 3 * gencive[1])
    if (sort < 0.02) return []
    const l = long * (0.65 + 0.5 * sort)
    const ou = trait([large, 0.35 * large], x, y, x + dx * l + 0.3 * (sort - 0.5), y + dy * l)
    return [{ ou, teinte: TEINTES.os, force: 0.8 + 0.2 * main(n * 7), pose: true }]
  })
}

/** A cord drawn to and fro across a line. */
export function couture([combien, long]: P2, teinte: Couche['teinte'], ...ligne: number[]): Couche {
  const brins = semer(combien, ligne).map(({ lieu: [x, y], travers: [dx, dy] }, n) => {
    const biais = (n % 2 ? 0.3 : -0.2) + 0.2 * main(n)
    const [ux, uy] = [((dx - biais * dy) * long) / 2, ((dy + biais * dx) * long) / 2]
    return trait([0.42, 0.42], x - ux, y - uy, x + ux, y + uy)
  })
  return { ou: union(...brins), teinte, pose: true }
}

/** The star of the sect, drawn with one finger: a long stroke down, the others across it. */
export function etoile(x: number, y: number, r: number): Couche {
  const traits = [90, 22, -26].map((degres, i) => {
    const [dx, dy] = [cos((degres * PI) / 180) * r, sin((degres * PI) / 180) * r]
    const k = i === 0 ? 1.5 : 1
    return trait([0.75, 0.45], x + dx, y + dy, x - dx * k, y - dy * k)
  })
  return { ou: union(...traits), teinte: TEINTES.sang, coule: 2.2 }
}

/** Somebody is in there: the wet of an eye, far back in its hole. */
export function regard(x: number, y: number): Couche[] {
  return [
    { ou: ellipse(x, y, 0.85, 0.42), teinte: TEINTES.os, force: 0.62, pose: true },
    { ou: ellipse(x, y + 0.05, 0.24, 0.26), teinte: TEINTES.noir, pose: true },
  ]
}

export const felure = (...xy: number[]): Couche => ({ ou: trait([0.42, 0.05], ...xy), teinte: TEINTES.noir })

export const suie = (ou: Bord, flou: number, coule = 0): Couche => ({ ou, teinte: TEINTES.suie, flou, coule })
