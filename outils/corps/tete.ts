// The head, carved in planes: a forehead, two cheeks, a nose, a jaw that overhangs the neck. Centimetres from
// the neck joint, the left half of a head that is 22.07 from there to the crown. Eyes lie at y 11, the mouth at 5.4.

import type { Figure } from './articulations'
import { type Cage, doubler, type Tri } from './cage'
import type { P3 } from './champ'

export const HAUTEUR_TETE = 22.07

/** x, y, z on the man, and x, z on the woman: she wears his mesh, which can only move towards the axis or away. */
const COINS = {
  // crown and dome, each row from the front to the back
  top: [0, 21.85, -1.1, 0, -1.1],
  a0: [0, 20.3, 4.7, 0, 4.9],
  a1: [3.7, 20.3, 2.8, 3.7, 2.9],
  a2: [5.1, 20.3, -1.6, 5.1, -1.6],
  a3: [3.7, 20.3, -5.7, 3.7, -5.7],
  a4: [0, 20.3, -6.9, 0, -6.9],
  b0: [0, 17.8, 7.25, 0, 7.5],
  b1: [3.2, 17.8, 6.45, 3.2, 6.65],
  b2: [5.9, 17.8, 3, 5.9, 3.1],
  b3: [6.85, 17.8, -1.6, 6.75, -1.6],
  b4: [5.9, 17.6, -5.5, 5.8, -5.5],
  b5: [3.1, 17.5, -8.3, 3.1, -8.3],
  b6: [0, 17.4, -9, 0, -9],
  c0: [0, 15, 8.45, 0, 8.55],
  c1: [3.2, 15, 7.75, 3.1, 7.75],
  c2: [5.5, 15, 5.2, 5.4, 5.1],
  c3: [6.9, 14.6, 1.6, 6.8, 1.6],
  c4: [7.5, 14.4, -2.4, 7.3, -2.4],
  c5: [6.4, 14.2, -6.6, 6.3, -6.6],
  c6: [3.3, 14, -9.3, 3.3, -9.2],
  c7: [0, 14, -9.9, 0, -9.8],
  // brow
  d0: [0, 12.6, 9.1, 0, 8.65],
  d1: [1.7, 12.5, 8.9, 1.65, 8.45],
  d2: [3.8, 12.7, 8.05, 3.7, 7.7],
  d3: [5.5, 12.4, 5.7, 5.35, 5.5],
  temple: [6.45, 11.7, 2.1, 6.35, 2.1],
  // root of the nose, eye
  e0: [0, 11.3, 8.85, 0, 8.45],
  e1: [1.4, 11.3, 7.85, 1.4, 7.75],
  e2: [3.5, 11.4, 7.45, 3.5, 7.4],
  e3: [5.2, 11.2, 5.85, 5.15, 5.8],
  // bridge of the nose, cheekbone, round the skull
  f0: [0.55, 9.6, 9.6, 0.4, 9.05],
  f1: [1.6, 9.5, 8.1, 1.55, 8],
  f2: [3.7, 9.4, 7.6, 3.7, 7.65],
  f3: [5.7, 9.1, 5.3, 5.65, 5.3],
  f4: [6.8, 9.2, 1.1, 6.5, 1.1],
  f5: [7, 10.2, -2.8, 6.8, -2.8],
  f6: [5.7, 10, -7, 5.5, -6.9],
  f7: [3, 9.8, -8.9, 2.9, -8.7],
  f8: [0, 9.8, -9.4, 0, -9.2],
  // nose: ridge, tip, wing, base
  ridge: [0, 9.6, 9.85, 0, 9.1],
  n0: [0, 7.85, 10.6, 0, 9.85],
  n1: [0.85, 7.85, 10.2, 0.7, 9.55],
  n2: [1.85, 7.5, 8.45, 1.6, 8.25],
  n3: [0, 7.25, 9.05, 0, 8.75],
  // mouth, cheek, nape
  g0: [0, 5.9, 9.15, 0, 8.9],
  g1: [1.3, 5.9, 8.9, 1.25, 8.65],
  g2: [2.7, 5.4, 7.75, 2.5, 7.5],
  g3: [4.6, 6.2, 5.5, 4.35, 5.4],
  g4: [6.15, 7, -0.9, 5.65, -0.8],
  g5: [4.6, 6.6, -5.4, 4.15, -5],
  g6: [2.5, 6.3, -7.1, 2.25, -6.6],
  g7: [0, 6.3, -7.5, 0, -6.9],
  lip: [0, 4.8, 9, 0, 8.8],
  dip: [0, 4.1, 8.6, 0, 8.3],
  // chin and the line of the jaw
  k0: [0, 2.9, 9, 0, 8.5],
  k1: [1.95, 2.95, 8.25, 1.55, 7.8],
  j0: [0, 1.7, 7.75, 0, 7.3],
  j1: [1.9, 1.85, 7.05, 1.5, 6.7],
  j2: [4.35, 2.9, 3.8, 3.55, 3.5],
  j3: [5.7, 4.7, 0.3, 4.85, 0.3],
  // the neck under the jaw and at its foot; its root fills the neckline when the head tilts
  u0: [0, 1.15, 3.5, 0, 2.8],
  u1: [2.6, 1.8, 2.4, 2.2, 1.9],
  u2: [4.35, 3.2, -0.4, 3.7, -0.5],
  u3: [4.7, 3.7, -3, 4, -2.8],
  u4: [3.1, 3.6, -6, 2.65, -5.4],
  u5: [0, 3.6, -6.8, 0, -6.1],
  m0: [0, -3.53, 2.95, 0, 2.35],
  m1: [2.8, -3.53, 1.85, 2.35, 1.4],
  m2: [4.7, -3.53, -0.8, 3.9, -0.9],
  m3: [4.95, -3.53, -3.3, 4.1, -3],
  m4: [3.2, -3.53, -6.2, 2.7, -5.5],
  m5: [0, -3.53, -7, 0, -6.2],
  l0: [0, -4.52, 2.9, 0, 2.3],
  l1: [2.8, -4.52, 1.8, 2.35, 1.35],
  l2: [4.7, -4.52, -0.8, 3.9, -0.9],
  l3: [4.95, -4.52, -3.3, 4.1, -3],
  l4: [3.2, -4.52, -6.1, 2.7, -5.4],
  l5: [0, -4.52, -6.9, 0, -6.1],
  root: [0, -8.5, -1.99, 0, -1.99],
} as const
const NOMS = Object.keys(COINS)

/** Polygons, counter-clockwise from outside; each is cut into a fan from its first corner. */
const DESSUS = `
  top a0 a1, top a1 a2, top a2 a3, top a3 a4,
  a1 a0 b0 b1, a1 b1 b2, a1 b2 b3 a2, a2 b3 b4 a3, a3 b4 b5, a3 b5 b6 a4,
  b1 b0 c0 c1, b1 c1 c2 b2, b2 c2 c3, b2 c3 c4 b3, b3 c4 c5 b4, b4 c5 c6 b5, b5 c6 c7 b6,
  d1 c1 c0 d0, c1 d1 d2, d2 d3 c2 c1, c2 d3 temple c3, c3 temple f5 c4, c4 f5 f6 c5, c5 f6 f7 c6, c6 f7 f8 c7,
  e0 e1 d1 d0, d1 e1 e2 d2, d2 e2 e3 d3, d3 e3 f3 temple, temple f3 f4, temple f4 f5,
  e0 ridge f0, f0 f1 e1 e0, e1 f1 f2 e2, f2 f3 e3 e2,
  f0 ridge n0 n1, f0 n1 n2 f1, f1 n2 f2,
  n2 n3 g0 g1, n2 g1 g2, g2 g3 f2 n2, f2 g3 f3, f3 g3 j3 f4, f4 j3 g4, f4 g4 f5,
  f5 g4 g5 f6, f6 g5 g6 f7, f7 g6 g7 f8,
  g1 g0 lip, g1 lip g2, g2 lip dip k1, dip k0 k1, k1 k0 j0 j1, k1 j1 j2 g2, g2 j2 g3, g3 j2 j3`
/** What lies under the nose and under the jaw. */
const DESSOUS = `
  n1 n0 n3, n1 n3 n2,
  j1 j0 u0 u1, j1 u1 j2, j2 u1 u2 j3, j3 u2 u3 g4, g4 u3 g5, g5 u3 u4 g6, g6 u4 u5 g7,
  u1 u0 m0 m1, u1 m1 m2 u2, u2 m2 m3 u3, u3 m3 m4 u4, u4 m4 m5 u5,
  m1 m0 l0 l1, m1 l1 l2 m2, m2 l2 l3 m3, m3 l3 l4 m4, m4 l4 l5 m5,
  root l1 l0, root l2 l1, root l3 l2, root l4 l3, root l5 l4`
/** Along these corners light breaks: what lies below them doesn't share their normal. */
const ARETE = ['n0', 'n1', 'n2', 'n3', 'j0', 'j1', 'j2', 'j3']

/** An ear stands off the skull like half a shell: front top and bottom, three corners of the rim, two behind. */
const OREILLE: Cage = {
  points: [
    [6.6, 10.6, 0.1],
    [6, 6.8, 0],
    [7.75, 11.2, -1.5],
    [8.1, 9.6, -2.7],
    [7.05, 6.7, -1.4],
    [6.7, 10.6, -2.7],
    [5.7, 7.4, -2.2],
  ],
  tris: [
    [0, 1, 3],
    [0, 3, 2],
    [1, 4, 3],
    [2, 3, 5],
    [3, 6, 5],
    [3, 4, 6],
    [0, 2, 5],
    [1, 6, 4],
  ],
}

function facettes(polygones: string, rang: (nom: string) => number): Tri[] {
  return polygones.split(',').flatMap(polygone => {
    const [a, ...suite] = polygone.trim().split(' ').map(rang)
    return suite.slice(1).map((c, i): Tri => [a, suite[i], c])
  })
}

/** Skull, face and neck, and the two ears. */
export function tete(figure: Figure): { nue: Cage; oreilles: Cage } {
  const points = [...NOMS, ...ARETE].map((nom): P3 => {
    const [x, y, z, xf, zf] = COINS[nom as keyof typeof COINS]
    return figure === 'male' ? [x, y, z] : [xf, y, zf]
  })
  const tris = [
    ...facettes(DESSUS, nom => NOMS.indexOf(nom)),
    ...facettes(DESSOUS, nom => (ARETE.includes(nom) ? NOMS.length + ARETE.indexOf(nom) : NOMS.indexOf(nom))),
  ]
  return { nue: doubler({ points, tris }), oreilles: doubler(OREILLE) }
}
