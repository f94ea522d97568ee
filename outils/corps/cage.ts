// Forms that are carved in planes, not kneaded: a few named corners and the facets between them.
import type { Champ, P3 } from './champ'

export type Tri = [number, number, number]

export interface Cage {
  points: P3[]
  /** Counter-clockwise seen from outside. */
  tris: Tri[]
}

const moins = (a: P3, b: P3): P3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
const scal = (a: P3, b: P3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const croix = (a: P3, b: P3): P3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]

/** A left half with its mirror image; corners at x = 0 belong to both. */
export function doubler({ points: gauche, tris }: Cage): Cage {
  const points = [...gauche]
  const jumeau = gauche.map(([x, y, z], i) => (Math.abs(x) < 1e-6 ? i : points.push([-x, y, z]) - 1))
  return { points, tris: [...tris, ...tris.map(([a, b, c]): Tri => [jumeau[a], jumeau[c], jumeau[b]])] }
}

/** The cage as clay: the distance to its nearest facet. */
export function massif({ points, tris }: Cage): Champ {
  const facettes = tris.map(tri => {
    const P = tri.map(i => points[i])
    const aretes = P.map((p, i) => moins(P[(i + 1) % 3], p))
    const vers = croix(aretes[0], aretes[1])
    const n = vers.map(v => v / Math.hypot(...vers)) as unknown as P3
    const milieu = [0, 1, 2].map(i => (P[0][i] + P[1][i] + P[2][i]) / 3) as unknown as P3
    const rayon = Math.max(...P.map(p => Math.hypot(...moins(p, milieu))))
    return { P, aretes, n, dedans: aretes.map(a => croix(n, a)), milieu, rayon }
  })
  return (x, y, z) => {
    const p: P3 = [x, y, z]
    let proche = Infinity
    let hauteur = 0
    for (const { P, aretes, n, dedans, milieu, rayon } of facettes) {
      if ((x - milieu[0]) ** 2 + (y - milieu[1]) ** 2 + (z - milieu[2]) ** 2 > (proche + rayon) ** 2) continue
      const h = scal(moins(p, P[0]), n)
      let d = Infinity
      for (let i = 0; i < 3; i++) {
        const q = moins(p, P[i])
        if (scal(q, dedans[i]) >= 0) continue
        const a = aretes[i]
        const s = Math.min(1, Math.max(0, scal(q, a) / scal(a, a)))
        d = Math.min(d, Math.sqrt((q[0] - a[0] * s) ** 2 + (q[1] - a[1] * s) ** 2 + (q[2] - a[2] * s) ** 2))
      }
      if (d === Infinity) d = Math.abs(h)
      // Of the facets that share the nearest edge, the one that faces the point most knows its side.
      if (d < proche - 1e-9 || (d < proche + 1e-9 && Math.abs(h) > Math.abs(hauteur))) {
        proche = d
        hauteur = h
      }
    }
    return hauteur < 0 ? -proche : proche
  }
}
