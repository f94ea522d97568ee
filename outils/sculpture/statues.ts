// The three stone figures: the fountain's mourner, the manor's Mother with her star, and Edmund Ashford.
import { type Matrix4, Vector3 } from 'three'
import { TAU } from '../../src/shared/maths'
import type { P3 } from '../corps/champ'
import { main, plis, redingote, robe, tete, type Visage, voile } from './gens'
import { arc, dalle, fut, Glaise, oeuf, os } from './glaise'
import { type Maille, matiere, placer, pose, reunir, simplifier, triangles } from './maille'

const PIERRE = matiere('#c8c5bb')
const DORMEUSE: Visage = {
  peau: PIERRE,
  cheveux: PIERRE,
  coiffure: 'rase',
  femme: true,
  maigre: 0,
  dort: true,
}

export const ETOILE = Array.from({ length: 16 }, (_, k) => {
  const r = k % 2 ? 0.42 : 1
  return [r * Math.sin((TAU * k) / 16), r * Math.cos((TAU * k) / 16)] as const
})

/** Both arms in wide sleeves that hang from the forearms. */
export function manches(g: Glaise, coude: P3, poignet: P3): void {
  const [x, y, z] = coude.map((v, k) => (v + poignet[k]) / 2)
  g.plus(2, os([16, 140, -1, 5.6], [...coude, 5.4]), os([...coude, 5.4], [...poignet, 3.8]))
  for (const t of [-0.4, -0.2, 0, 0.2, 0.38]) {
    const [dx, dy, dz] = coude.map((v, k) => (poignet[k] - v) * t)
    g.plus(1.6, os([x + dx, y + dy, z + dz, 3.8], [x + dx * 0.7 + 2, y - 24 - 16 * t, z + dz * 0.8 - 1, 2.4]))
  }
}

/** A folded wing in its own plane, from the shoulder blade: the arm's arch, then three tiers of feathers. */
function aile(g: Glaise): void {
  g.plus(3, arc([0, 0, 0, 5], [8, 22, 0, 4.6], [19, 39, 0, 4], [29, 34, 0, 3.2], [34, 14, 0, 2.4]))
  g.plus(
    2,
    dalle(
      [
        [2, 0],
        [18, 36],
        [29, 31],
        [32, 5],
        [26, -45],
        [10, -30],
      ],
      1.6,
    ),
  )
  const rangs = [
    [-34, 42, 2],
    [-6, 22, 3.8],
    [13, 13, 5.6],
  ]
  for (const [y, long, epais] of rangs) {
    for (let k = 0; k < 5; k++) {
      const l = long * (0.62 + 0.12 * k)
      g.plus(0.4, oeuf(7.5 + 6 * k, y + (long - l) * 0.7, 0, 3.3, l, epais, [0, 32, -3 + 1.5 * k]))
    }
  }
}

/** A head is carved apart, with a finer chisel and triangles of its own. */
function chef(visage: Visage, port: Matrix4, budget: number): Maille {
  const g = new Glaise(PIERRE)
  tete(g, visage)
  const soin = ([x, y, z]: P3) => (z > 5 && Math.abs(x) < 5.5 && y < 3 ? 2.5 : 0.7)
  return placer(simplifier(enPierre(g.couler([-12, -24, -13], [12, 14, 13], 0.16)), budget, soin), port)
}

/** Stone has one colour, whatever the painter's head would have. */
const enPierre = (a: Maille): Maille => ({ ...a, m: a.m.map(() => PIERRE) })

const monter = (corps: Maille, figure: Maille, budget: number) =>
  reunir(simplifier(corps, budget - triangles(figure)), figure)

/** Her head bowed over her joined hands. */
export function pleureuse(budget: number): Maille {
  const g = new Glaise(PIERRE)
  robe(g)
  const port = pose([0, 160, 6], [22, 0, 6])
  g.dans(port, false, () => voile(g))
  g.paire(() => manches(g, [19, 114, 8], [4.4, 128, 20]))
  for (const s of [1, -1])
    g.dans(pose([s * 2.6, 129, 21], [0, -s * 90, -s * 16], 0.92), false, () => main(g, -s, 0.12))
  for (const s of [1, -1])
    g.dans(pose([s * 9, 136, -13], [0, s * 24, -s * 7]).scale(new Vector3(s, 1, 1)), false, () => aile(g))
  g.moins(0.3, (_, y) => y)
  return monter(g.couler([-58, -2, -42], [58, 184, 36], 0.62), chef(DORMEUSE, port, 800), budget)
}

/** She holds the star before her heart, and looks down at who comes. */
export function mere(budget: number): Maille {
  const g = new Glaise(PIERRE)
  robe(g)
  g.plus(
    1,
    plis(
      fut([84, -9, 3, 7, 4], [104, -9, 13, 10, 4], [140, -5, 14, 9, 4], [160, -3, 9, 9, 4]),
      170,
      110,
      2.4,
    ),
  )
  const port = pose([0, 162, 4], [13, -8, -5])
  g.dans(port, false, () => voile(g))
  g.paire(() => manches(g, [22, 113, 4], [14, 112, 24]))
  for (const s of [1, -1])
    g.dans(pose([s * 13.4, 112, 25], [30, -s * 84, 0], 0.95), false, () => main(g, -s, 0.6))
  g.dans(pose([0, 127, 26], [-8, 0, 0]), false, () => {
    const branches = dalle(
      ETOILE.map(([x, y]) => [x * 13, y * 13]),
      0.7,
    )
    g.plus(
      0.5,
      (x, y, z) => branches(x, y, z) - 1.6 * Math.max(0, 1 - Math.hypot(x, y) / 11),
      oeuf(0, 0, 1, 3),
    )
  })
  g.plus(1, fut([0, 0, 31, 30, 31], [2.5, 0, 31, 30, 31])).moins(0.3, (_, y) => y)
  return monter(g.couler([-38, -2, -36], [38, 182, 42], 0.5), chef(DORMEUSE, port, 2400), budget)
}

export function buste(budget: number): Maille {
  const g = new Glaise(PIERRE)
  redingote(g, PIERRE, PIERRE, PIERRE)
  // Cut off under the shoulders, narrowing to the socle.
  g.paire(() =>
    g.moins(
      1,
      (x, y) => (y + 47 - 0.028 * x * x) / Math.hypot(1, 0.056 * x),
      (_, y) => y + 43,
    ),
  )
  g.plus(2, fut([-46, -1, 8.6, 8, 8.6], [-38, -1, 7.6, 7, 8]))
  const edmund: Visage = {
    ...DORMEUSE,
    femme: false,
    dort: false,
    coiffure: 'courte',
    barbe: true,
    maigre: 0.7,
  }
  const figure = chef(edmund, pose([0, 0, 0], [-3, 12, 0], 1.06), budget * 0.66)
  return monter(g.couler([-30, -48, -16], [30, -8, 16], 0.3), figure, budget)
}
