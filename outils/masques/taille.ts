// Carves a mask out of bark: a plate with an outline and a relief, and the splinters, beaks and rags put on it.
// All in centimetres as the reference man wears it: x to his left, y up from the eyes, z to the front.
import { clamp, lerp, smoothstep } from '../../src/shared/maths'

export type P2 = readonly [x: number, y: number]
export type P3 = [x: number, y: number, z: number]
/** A place on the picture, 0 to 1. */
export type Uv = [u: number, v: number]

const { abs, hypot, max, min, sqrt } = Math

// ------------------------------------------------------------------------------------------------- shapes

/** Distance in centimetres to a line that parts two sides: positive inside. */
export type Bord = (x: number, y: number) => number

/** Points from a flat list x, y, x, y… */
export const points = (...xy: number[]): P2[] =>
  Array.from({ length: xy.length / 2 }, (_, i) => [xy[2 * i], xy[2 * i + 1]])

/** How far a place is from a line of points, and at what share of the line it comes closest. */
function pres(ligne: readonly P2[], x: number, y: number): { d: number; part: number } {
  let [d, part] = [Infinity, 0]
  for (let i = 0; i + 1 < ligne.length; i++) {
    const [ax, ay] = ligne[i]
    const [ux, uy] = [ligne[i + 1][0] - ax, ligne[i + 1][1] - ay]
    const t = clamp(((x - ax) * ux + (y - ay) * uy) / (ux * ux + uy * uy), 0, 1)
    const ici = hypot(x - ax - ux * t, y - ay - uy * t)
    if (ici < d) [d, part] = [ici, (i + t) / (ligne.length - 1)]
  }
  return { d, part }
}

export function polygone(...xy: number[]): Bord {
  const tour = points(...xy, xy[0], xy[1])
  return (x, y) => {
    let dedans = false
    for (let i = 0; i + 1 < tour.length; i++) {
      const [[ax, ay], [bx, by]] = [tour[i], tour[i + 1]]
      if (ay > y !== by > y && x < ax + ((y - ay) / (by - ay)) * (bx - ax)) dedans = !dedans
    }
    return (dedans ? 1 : -1) * pres(tour, x, y).d
  }
}

/** An outline given for the wearer's left, from the middle to the middle. */
export function symetrique(...xy: number[]): Bord {
  const droite = points(...xy)
    .slice(1, -1)
    .reverse()
  return polygone(...xy, ...droite.flatMap(([x, y]) => [-x, y]))
}

/** What is drawn on the wearer's left, on both sides. */
export const miroir =
  (bord: Bord): Bord =>
  (x, y) =>
    bord(abs(x), y)

export const grossi =
  (bord: Bord, de: number): Bord =>
  (x, y) =>
    bord(x, y) + de

/** A stroke that goes from one width to another. */
export function trait([debut, fin]: P2, ...xy: number[]): Bord {
  const ligne = points(...xy)
  return (x, y) => {
    const { d, part } = pres(ligne, x, y)
    return lerp(debut, fin, part) / 2 - d
  }
}

export const ellipse =
  (cx: number, cy: number, rx: number, ry: number, tour = 0): Bord =>
  (x, y) => {
    const [c, s] = [Math.cos(tour), Math.sin(tour)]
    const u = ((x - cx) * c + (y - cy) * s) / rx
    const v = ((y - cy) * c - (x - cx) * s) / ry
    return (1 - hypot(u, v)) * min(rx, ry)
  }

export const union =
  (...bords: Bord[]): Bord =>
  (x, y) =>
    max(...bords.map(b => b(x, y)))

export const sauf =
  (a: Bord, ...trous: Bord[]): Bord =>
  (x, y) =>
    min(a(x, y), ...trous.map(t => -t(x, y)))

/** A ridge along a line of points: its height there, falling to 0 at a distance. */
export function arete([haut, large]: P2, ...xy: number[]): Bord {
  const ligne = points(...xy)
  return (x, y) => haut * (1 - smoothstep(0, large, pres(ligne, x, y).d))
}

/** A raised lip round a hole. */
export const bourrelet =
  (trou: Bord, haut: number, large: number): Bord =>
  (x, y) =>
    haut * smoothstep(large, 0, abs(trou(x, y) + 0.6 * large))

export const somme =
  (...reliefs: Bord[]): Bord =>
  (x, y) =>
    reliefs.reduce((total, relief) => total + relief(x, y), 0)

/** The front of a head without its features: carvings stand on it, and keep their depth when it is fitted. */
export function visage(x: number, y: number): number {
  const haut = max(0, y - 2) / 4
  const cote = min(abs(x), 6)
  const aile = abs(x) - cote
  return 1.5 - 0.55 * haut * min(haut, 2) - (7.2 - sqrt(7.2 ** 2 - cote ** 2)) - 0.35 * aile
}

// ------------------------------------------------------------------------------------------------- meshes

export interface Maille {
  p: P3[]
  uv: Uv[]
  tri: [number, number, number][]
}

export function ajouter(a: Maille, b: Maille): void {
  const n = a.p.length
  a.p.push(...b.p)
  a.uv.push(...b.uv)
  a.tri.push(...b.tri.map(t => t.map(i => i + n) as [number, number, number]))
}

export interface Plaque {
  bord: Bord
  /** Lines that corners are drawn to: rims of eyes, lips, cracks. */
  lignes: Bord[]
  /** Centimetres over the bare face. */
  relief: Bord
  /** Of the plate: left, top, right, bottom. */
  cadre: readonly [number, number, number, number]
  /** Half the width of a beak, by height. Under it the plate has no corners: the fitting would draw them out. */
  couvert?: (y: number) => number
}

/** A net over the plate whose corners slip onto its edges, so that few of them draw clean lines. */
export function mailler(plaque: Plaque, pas: number, uv: (p: P2) => Uv): Maille {
  const { bord, lignes, relief, cadre, couvert } = plaque
  const [x0, y1, x1, y0] = cadre
  const nx = 2 * Math.ceil((x1 - x0) / 2 / pas)
  const ny = Math.ceil((y1 - y0) / pas)
  const dx = (x1 - x0) / nx
  const dy = (y1 - y0) / ny
  const glisser = (f: Bord, x: number, y: number): P2 => {
    for (let fois = 0; fois < 3; fois++) {
      const e = 0.02
      const gx = (f(x + e, y) - f(x - e, y)) / (2 * e)
      const gy = (f(x, y + e) - f(x, y - e)) / (2 * e)
      const g2 = max(0.05, gx * gx + gy * gy)
      const d = f(x, y)
      x -= (d * gx) / g2
      y -= (d * gy) / g2
    }
    return [x, y]
  }
  const coins: P2[] = []
  for (let j = 0; j <= ny; j++) {
    for (let i = 0; i <= nx; i++) {
      let [x, y] = [x0 + i * dx, y1 - j * dy]
      const portee = 0.5 * min(dx, dy)
      const ligne = [bord, ...lignes].find(f => abs(f(x, y)) < portee)
      if (ligne) {
        const [gx, gy] = glisser(ligne, x, y)
        if (hypot(gx - x, gy - y) < 0.8 * max(dx, dy)) [x, y] = [gx, gy]
      }
      const demi = couvert?.(y) ?? 0
      coins.push([abs(x) < demi ? (i < nx / 2 ? -demi : demi) : x, y])
    }
  }
  const z = coins.map(([x, y]) => visage(x, y) + relief(x, y))
  const maille: Maille = { p: [], uv: [], tri: [] }
  const rang = new Map<number, number>()
  const coin = (i: number) => {
    let n = rang.get(i)
    if (n === undefined) {
      n = maille.p.push([coins[i][0], coins[i][1], z[i]]) - 1
      maille.uv.push(uv(coins[i]))
      rang.set(i, n)
    }
    return n
  }
  const poser = (a: number, b: number, c: number) => {
    const [pa, pb, pc] = [coins[a], coins[b], coins[c]]
    const aire = (pb[0] - pa[0]) * (pc[1] - pa[1]) - (pc[0] - pa[0]) * (pb[1] - pa[1])
    if (aire < 0.01 * dx * dy) return
    if (bord((pa[0] + pb[0] + pc[0]) / 3, (pa[1] + pb[1] + pc[1]) / 3) < 0.04 * dx) return
    maille.tri.push([coin(a), coin(b), coin(c)])
  }
  for (let j = 0; j < ny; j++) {
    for (let i = 0; i < nx; i++) {
      const a = j * (nx + 1) + i
      const [b, c, d] = [a + 1, a + nx + 1, a + nx + 2]
      // The fold of each square follows the ridge.
      if (abs(z[a] - z[d]) < abs(z[b] - z[c]) || (abs(z[a] - z[d]) === abs(z[b] - z[c]) && i < nx / 2)) {
        poser(a, c, d)
        poser(a, d, b)
      } else {
        poser(a, c, b)
        poser(b, c, d)
      }
    }
  }
  return maille
}

/** Rows of points from one end to the other, each from the wearer's right to his left, seen from the front. */
export function nappe(rangs: readonly (readonly P3[])[], uv: (u: number, v: number) => Uv): Maille {
  const maille: Maille = { p: [], uv: [], tri: [] }
  const n = rangs[0].length
  rangs.forEach((rang, j) => {
    rang.forEach((p, i) => {
      maille.p.push([...p])
      maille.uv.push(uv(i / (n - 1), j / (rangs.length - 1)))
    })
  })
  const egal = (a: number, b: number) => maille.p[a].every((v, k) => v === maille.p[b][k])
  const poser = (a: number, b: number, c: number) => {
    if (!egal(a, b) && !egal(b, c) && !egal(c, a)) maille.tri.push([a, b, c])
  }
  for (let j = 0; j + 1 < rangs.length; j++) {
    for (let i = 0; i + 1 < n; i++) {
      const a = j * n + i
      poser(a, a + n, a + n + 1)
      poser(a, a + n + 1, a + 1)
    }
  }
  return maille
}

export interface Eclat {
  /** Middle of the root. */
  pied: P3
  /** Towards its point: 0 up, positive to the wearer's left, in degrees. */
  vers: number
  long: number
  large: number
  /** Height of its ridge. */
  fort: number
  /** Forward (or backward) for each centimetre of its length. */
  penche?: number
  /** Degrees that it bends on the way. */
  courbe?: number
  /** Widest in its middle, like an ear. */
  feuille?: boolean
}

const FEUILLE = [0.45, 0.95, 1, 0.66, 0]

/** A splinter, a shingle, a twig: two slopes and a ridge. */
export function eclat(e: Eclat, uv: (u: number, v: number) => Uv): Maille {
  const { pied, vers, long, large, fort, penche = 0, courbe = 0, feuille } = e
  const pas = feuille ? 4 : 3
  let [x, y, z] = pied
  const rangs: P3[][] = []
  for (let i = 0; i <= pas; i++) {
    const a = ((vers + (courbe * i) / pas) * Math.PI) / 180
    const [dx, dy] = [Math.sin(a), Math.cos(a)]
    const demi = (large / 2) * (feuille ? FEUILLE[i] : 1 - (i / pas) ** 1.4)
    const arete = fort * lerp(1, 0.15, i / pas)
    const mince = i === pas
    rangs.push([
      mince ? [x, y, z] : [x - dy * demi, y + dx * demi, z - 0.1],
      [x, y, mince ? z : z + arete],
      mince ? [x, y, z] : [x + dy * demi, y - dx * demi, z - 0.1],
    ])
    x += (dx * long) / pas
    y += (dy * long) / pas
    z += (penche * long) / pas
  }
  // From the point down, so that the rows run from top to bottom.
  return nappe(rangs.reverse(), (u, v) => uv(u, 1 - v))
}
