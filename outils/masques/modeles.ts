// The six masks of the baptised. Each is told by its build: a deer's skull, a cracked moon, a beak, a crown of
// branches, a board with a scream in it, a star.
import { smoothstep } from '../../src/shared/maths'
import {
  type Bande,
  type Peinture,
  peindre,
  surBande,
  surCorne,
  surLoque,
  surPlaque,
  TEINTES,
  type Trait,
} from './ecorce'
import {
  ajouter,
  arete,
  type Bord,
  type Eclat,
  eclat,
  ellipse,
  type Maille,
  mailler,
  nappe,
  type P2,
  type P3,
  polygone,
  sauf,
  symetrique,
  union,
  visage,
} from './taille'

const { abs, cos, max, min, sin } = Math

/** Where every mask ends below, and its rags begin. */
export const MENTON = -11.7

export interface Modele {
  nom: string
  /** Above this only horns stand. */
  haut: number
  maille: Maille
  image: ReturnType<typeof peindre>
}

interface Dessin {
  nom: string
  haut: number
  cadre: Peinture['cadre']
  bord: Bord
  /** Holes: eyes first. */
  trous: Bord[]
  relief: Bord
  /** Thickness of the bark at its edge. */
  epais?: number
  bois?: Bord
  suie?: Bord
  traits?: Trait[]
  fond?: Peinture['fond']
  lignes?: Bord[]
  pas: number
  pieces: Maille[]
}

const rien: Bord = () => 0

function modele(d: Dessin): Modele {
  const { nom, haut, cadre, bord, trous, epais = 0.9, pas, pieces } = d
  const trou = union(...trous)
  const relief: Bord = (x, y) =>
    d.relief(x, y) - epais * (1 - smoothstep(0, 0.7, bord(x, y))) - 1.5 * smoothstep(-0.05, 0.5, trou(x, y))
  const maille = mailler(
    { bord, lignes: [...trous, ...(d.lignes ?? [])], relief, cadre },
    pas,
    surPlaque(cadre),
  )
  for (const piece of pieces) ajouter(maille, piece)
  const { bois = rien, suie = rien, traits = [], fond } = d
  return { nom, haut, maille, image: peindre(nom, { cadre, relief, trou, bois, suie, traits, fond }) }
}

/** Both sides alike but for what a hand does differently the second time. */
const paire = (faire: (cote: 1 | -1) => Maille): Maille[] => [faire(1), faire(-1)]

const pointe = (e: Eclat, bande: Bande) => eclat(e, surBande(bande))

/** On the face, at a height over it. */
const sur = (x: number, y: number, z: number): P3 => [x, y, visage(x, y) + z]

interface Loque {
  x: number
  large: number
  long: number
  /** How far it swings aside at its end. */
  vers?: number
}

/** Strips torn off the same red cloth, nailed behind the lower edge. */
function loques(liste: Loque[], z = 0.6): Maille[] {
  return liste.map(({ x, large, long, vers = 0 }, n) => {
    const rangs: P3[][] = []
    const pas = 4
    const attache = visage(x, -10.6) + z - 0.9
    rangs.push([-0.5, 0, 0.5].map((k): P3 => [x + k * large, -10.6, attache]))
    for (let j = 0; j <= pas; j++) {
      const v = j / pas
      const milieu = x + vers * v * v + 0.25 * sin(3 * v + 2 * n)
      const demi = (large / 2) * (1 - 0.25 * v * v + 0.1 * sin(5 * v + n))
      const y = -12 - long * v
      const devant = visage(x, MENTON) + z + 0.2 * long * v + 0.25 * sin(n * 1.7 + 4 * v)
      // Torn slantwise.
      const biais = j === pas ? (n % 2 ? 0.9 : -0.9) : 0
      rangs.push([
        [milieu - demi, y + biais, devant - 0.3],
        [milieu + demi * 0.1 * (n % 3), y - abs(biais) * 0.4, devant + 0.45],
        [milieu + demi, y - biais, devant - 0.35],
      ])
    }
    // The hidden end lies on the same cloth as what hangs below it: both take the same dye.
    return nappe(rangs, (u, v) => surLoque(n)(u, abs(v - 1 / (pas + 1)) * (1 + 1 / pas)))
  })
}

/** A star of the sect, drawn with one finger: a long stroke down, the others across it. */
const etoile = (x: number, y: number, r: number, teinte = TEINTES.sang): Trait[] =>
  [90, 18, -38].map((a, i) => {
    const [dx, dy] = [cos((a * Math.PI) / 180) * r, sin((a * Math.PI) / 180) * r]
    const k = i === 0 ? 1.5 : 1
    return {
      points: [
        [x - dx * k, y - dy * k],
        [x + dx, y + dy],
      ],
      large: 0.5,
      teinte,
    }
  })

// ------------------------------------------------------------------------------------------------ 1: deer

function cerf(): Modele {
  const bord = polygone(
    symetrique([
      [0, 8.6],
      [2.4, 9.2],
      [4.9, 8.2],
      [5.8, 5],
      [6.6, 2.6],
      [8.3, 1.4],
      [8, -0.8],
      [6.6, -2.5],
      [4.9, -3.6],
      [4, -6],
      [3.6, -8.6],
      [3.4, -11.2],
      [1.8, -12.3],
      [0, -12.3],
    ]),
  )
  const oeil = (s: number) => ellipse(s * 4.15, 0.1, 2.1, 1.65, s * -0.35)
  const museau: Bord = (x, y) =>
    smoothstep(3.9 + 0.12 * min(0, y), 2.2 + 0.1 * min(0, y), abs(x)) * smoothstep(4, -2, y)
  const relief: Bord = (x, y) =>
    1.1 *
      arete(
        [
          [2.2, 2.6],
          [4.6, 2.5],
          [7.4, 0.8],
        ],
        1.7,
      )(abs(x), y) +
    0.5 *
      arete(
        [
          [0, 9],
          [0, 2],
        ],
        1.6,
      )(x, y) +
    0.5 * museau(x, y)
  // The bone of the nose: long, narrow, and far out at its end.
  const dos = (y: number) => 0.9 + 8.5 * smoothstep(3.5, -10.5, y)
  const rangs: P3[][] = [3.4, 0.6, -2.4, -5.6, -8.6, -10.9].map(y => {
    const demi = y > 0 ? 1.5 : 2.5 - 0.04 * y - (y < -8 ? 0.3 : 0)
    const z = visage(0, max(y, -8)) + dos(y)
    return [
      [-demi, y, visage(demi, y) + 0.5],
      [-demi * 0.62, y, z - 0.75],
      [0, y, z],
      [demi * 0.62, y, z - 0.75],
      [demi, y, visage(demi, y) + 0.5],
    ]
  })
  const bas = visage(0, -11) + 1.6
  rangs.push([-2, -1.2, 0, 1.2, 2].map((x): P3 => [x, -12.2, bas - 0.3 * abs(x)]))
  const cadre = [-8.6, 9.8, 8.6, -12.6] as const
  const nez = nappe(rangs, (u, v) => {
    const y = 3.4 - v * 15.6
    return surPlaque(cadre)([(u - 0.5) * 5, y])
  })
  const naseau = (s: number) => ellipse(s * 1.15, -9.3, 0.62, 1.35, s * 0.25)
  return modele({
    nom: 's1',
    haut: 9.2,
    cadre,
    bord,
    trous: [oeil(1), oeil(-1)],
    relief,
    suie: (x, y) =>
      max(
        3.6 * max(naseau(1)(x, y), naseau(-1)(x, y), 0),
        0.9 *
          arete(
            [
              [0, -12.2],
              [0, -7.2],
            ],
            0.35,
          )(x, y),
        0.8 *
          arete(
            [
              [3.3, -2.6],
              [2.5, -6],
            ],
            0.5,
          )(abs(x), y),
      ),
    bois: (x, y) =>
      0.6 *
      arete(
        [
          [0.8, 7],
          [2.6, 3.4],
        ],
        0.8,
      )(abs(x), y),
    traits: [...etoile(0, 5.4, 1.7)],
    pas: 0.86,
    pieces: [
      nez,
      // Ears: two curled leaves of bark, one torn.
      ...paire(s =>
        pointe(
          {
            pied: sur(s * 6, 4.4, 0.2),
            vers: s * 68,
            long: s > 0 ? 12.5 : 11.5,
            large: 6,
            fort: 1.4,
            penche: -0.1,
            courbe: s * 24,
            feuille: true,
          },
          'ecorce',
        ),
      ),
      ...paire(s =>
        pointe(
          { pied: sur(s * 2.9, 8.4, 0), vers: s * 16, long: 6.5, large: 1.9, fort: 0.9, courbe: s * 18 },
          'os',
        ),
      ),
      ...loques([
        { x: -2.5, large: 2.2, long: 7.5, vers: -1.6 },
        { x: -1, large: 2.2, long: 9.4, vers: -0.6 },
        { x: 0.7, large: 2, long: 6.8, vers: 0.3 },
        { x: 2.3, large: 2.3, long: 9.2, vers: 1.5 },
      ]),
    ],
  })
}

// ---------------------------------------------------------------------------------------- 2: cracked moon

function lune(): Modele {
  const disque = ellipse(0, 0.9, 13.4, 13.2)
  const fente = polygone([
    [-2.6, 14.6],
    [3, 14.6],
    [1.3, 8.6],
    [1.5, 5.2],
    [0.1, 1.9],
    [-0.6, 5],
    [-0.7, 9],
  ])
  const bord = sauf(disque, fente)
  const oeil = (s: number) => ellipse(s * 3.6, 0.2 + 0.3 * s, 1.75, 1.75)
  const bouche = ellipse(0.2, -7.2, 1.5, 1.7)
  const relief: Bord = (x, y) => {
    const r = Math.hypot(x, y - 0.9)
    // A bowl turned over: it stands off the temples, with a raised rim.
    return (
      0.9 * smoothstep(13.4, 7, r) +
      0.7 * smoothstep(1.3, 0, abs(r - 11.4)) +
      0.7 * max(smoothstep(1.5, 0, abs(Math.hypot(abs(x) - 3.6, y - 0.2) - 2.6)), 0) +
      0.7 * smoothstep(1.4, 0, abs(Math.hypot(x - 0.2, y + 7.2) - 2.3)) +
      1.2 *
        arete(
          [
            [0, 1],
            [0, -3.6],
          ],
          1.3,
        )(x, y) +
      (x > 0 ? 0.45 : 0) * smoothstep(-1, 5, y)
    )
  }
  const fil = (y: number, a: number): Trait => ({
    points: [
      [-2.6, y + a],
      [2.9, y - a],
    ],
    large: 0.42,
    teinte: TEINTES.rouge,
    force: 1,
  })
  return modele({
    nom: 's2',
    haut: 14.2,
    cadre: [-13.6, 14.4, 13.6, -12.5],
    bord,
    trous: [oeil(1), oeil(-1), bouche],
    relief,
    bois: (x, y) => smoothstep(0.9, 0.2, abs(fente(x, y))) * 0.8,
    suie: (x, y) => 0.8 * smoothstep(1.6, 0.2, -max(oeil(1)(x, y), oeil(-1)(x, y))),
    traits: [fil(4.2, 0.3), fil(6.4, -0.35), fil(8.4, 0.2), fil(10.6, -0.3)],
    pas: 1.06,
    pieces: [
      ...paire(s =>
        pointe({ pied: sur(s * 5, 12, 0.4), vers: s * 20, long: 7, large: 2, fort: 0.9 }, 'bois'),
      ),
      ...loques([
        { x: -4.2, large: 2.2, long: 5.6, vers: -0.8 },
        { x: -2.2, large: 2.2, long: 8.4, vers: -0.4 },
        { x: -0.2, large: 2.2, long: 9.4 },
        { x: 1.9, large: 2.2, long: 7.2, vers: 0.2 },
        { x: 4, large: 2.3, long: 8.8, vers: 0.9 },
      ]),
    ],
  })
}

// ------------------------------------------------------------------------------------------------ 3: beak

function corbeau(): Modele {
  const bord = polygone(
    symetrique([
      [0, 7.8],
      [3, 8.2],
      [5.9, 6],
      [7.3, 2.2],
      [7.2, -2],
      [6, -6.6],
      [4.4, -9.8],
      [2.4, -12],
      [0, -12.3],
    ]),
  )
  const oeil = (s: number) => ellipse(s * 3.7, 0.3, 1.75, 1.9)
  const anneau = (x: number, y: number) => Math.hypot(abs(x) - 3.7, (y - 0.3) * 0.94)
  const relief: Bord = (x, y) =>
    0.95 * smoothstep(1.2, 0, abs(anneau(x, y) - 2.5)) +
    0.6 *
      arete(
        [
          [0, 7],
          [0, 2],
        ],
        1.8,
      )(x, y)
  // The ridge of the beak, out to its point and back under it to the throat. Steeper sides would be lost:
  // a mask keeps only what can be seen from the front.
  const bec: [y: number, z: number][] = [
    [3.4, 1.6],
    [1.9, 4.6],
    [-0.2, 8.2],
    [-2.8, 11.6],
    [-6.4, 14.8],
    [-7.9, 10.4],
    [-9.5, 5.6],
    [-11, 1.9],
  ]
  const rangs = bec.map(([y, z]): P3[] => {
    const pied = min(z, visage(2.6, y) + 0.1)
    const joue = pied + (z - pied) * 0.5
    return [
      [-2.7, y, pied],
      [-1.2, y, joue],
      [0, y, z],
      [1.2, y, joue],
      [2.7, y, pied],
    ]
  })
  return modele({
    nom: 's3',
    haut: 16.5,
    cadre: [-7.8, 8.8, 7.8, -12.6],
    bord,
    trous: [oeil(1), oeil(-1)],
    relief,
    suie: (x, y) =>
      max(0.95 * smoothstep(3.4, 2.3, anneau(x, y)), 0.9 * smoothstep(-5.5, -9, y + 0.25 * abs(x))),
    traits: [
      ...[-1, 1].flatMap((s): Trait[] =>
        [0, 1, 2].map(i => ({
          points: [
            [s * (4.2 + 0.4 * i), -3.3 - 1.5 * i],
            [s * (6.6 - 0.5 * i), -2.4 - 1.6 * i],
          ],
          large: 0.45,
          teinte: TEINTES.sang,
        })),
      ),
    ],
    pas: 0.84,
    pieces: [
      nappe(rangs, surCorne),
      // A comb of shingles, laid back like feathers.
      pointe(
        { pied: sur(0.2, 6.6, 0.4), vers: 1, long: 13, large: 4, fort: 1.1, penche: -0.25, feuille: true },
        'ecorce',
      ),
      ...paire(s =>
        pointe(
          {
            pied: sur(s * 2.6, 6.4, 0.2),
            vers: s * 13,
            long: 10.5,
            large: 3.4,
            fort: 0.9,
            penche: -0.3,
            feuille: true,
          },
          'os',
        ),
      ),
      ...paire(s =>
        pointe(
          {
            pied: sur(s * 4.7, 5.4, 0.1),
            vers: s * 28,
            long: 7,
            large: 2.8,
            fort: 0.8,
            penche: -0.4,
            feuille: true,
          },
          'bois',
        ),
      ),
      ...loques([
        { x: -3.1, large: 2, long: 9, vers: -1.2 },
        { x: -1.3, large: 2, long: 6.4, vers: -0.3 },
        { x: 0.5, large: 2.1, long: 9.4 },
        { x: 2.4, large: 2.2, long: 7.4, vers: 0.9 },
      ]),
    ],
  })
}

// ------------------------------------------------------------------------------------ 4: crown of branches

function couronne(): Modele {
  const bord = polygone(
    symetrique([
      [0, 6.6],
      [4.2, 6.9],
      [6.9, 5.4],
      [7.4, 1.4],
      [7, -3],
      [6.6, -7.2],
      [5.2, -10.8],
      [2.4, -12.2],
      [0, -12],
    ]),
  )
  const oeil = (s: number) =>
    polygone([
      [s * 1.7, 0.5],
      [s * 3.6, 1.3],
      [s * 5.7, 0.3],
      [s * 5.3, -0.9],
      [s * 3.2, -0.6],
    ])
  const bouche = polygone(
    symetrique([
      [0, -7.1],
      [2.2, -7.4],
      [3.9, -8.4],
      [2.2, -8.5],
      [0, -8.3],
    ]),
  )
  const relief: Bord = (x, y) =>
    1.5 *
      arete(
        [
          [0, 3.4],
          [0, -4.9],
        ],
        1.5,
      )(x, y) +
    1.1 *
      arete(
        [
          [0.6, 2.9],
          [3.5, 2.7],
          [6.4, 1.2],
        ],
        1.3,
      )(abs(x), y) +
    0.9 *
      arete(
        [
          [2.4, -4.4],
          [5.8, -2.6],
        ],
        1.6,
      )(abs(x), y) +
    0.6 *
      arete(
        [
          [0, -10.4],
          [3, -10],
        ],
        1.5,
      )(abs(x), y)
  const rameaux: [x: number, vers: number, long: number, large: number, courbe: number][] = [
    [-6, -52, 14, 3.6, 30],
    [-4, -27, 18, 4.2, 18],
    [-1.2, -8, 14.5, 3.6, -8],
    [1.4, 6, 18.5, 4.2, 8],
    [4.2, 26, 14, 3.8, -12],
    [6, 50, 16, 3.8, -28],
  ]
  const branches = rameaux.flatMap(([x, vers, long, large, courbe], i) => {
    const pied = sur(x, 5 - 0.05 * x * x, 0.9)
    const a = ((vers + courbe * 0.3) * Math.PI) / 180
    const k = 0.45 * long
    const fourche: P3 = [pied[0] + sin(a) * k, pied[1] + cos(a) * k, pied[2] + 0.2]
    return [
      pointe({ pied, vers, long, large, fort: 1.4, courbe, bout: 0.08 }, 'os'),
      pointe(
        { pied: fourche, vers: vers + (i % 2 ? 38 : -36), long: 0.4 * long, large: 2.2, fort: 0.8 },
        'os',
      ),
    ]
  })
  return modele({
    nom: 's4',
    haut: 19,
    cadre: [-7.8, 7.3, 7.8, -12.6],
    bord,
    trous: [oeil(1), oeil(-1), bouche],
    relief,
    // Burnt black; hands and weather have worn it through on all that stands out.
    suie: (x, y) => 1 - 1.5 * smoothstep(0.75, 1.25, relief(x, y)),
    traits: [
      // A cord bound over the roots of the branches.
      {
        points: [
          [-7.2, 4.3],
          [-3.5, 5],
          [0, 5.2],
          [3.5, 5],
          [7.2, 4.3],
        ],
        large: 0.9,
        teinte: TEINTES.rouge,
        force: 1,
      },
      {
        points: [
          [-3.4, -1.2],
          [-3.3, -6.4],
        ],
        large: 0.55,
        teinte: TEINTES.ecorce,
      },
      {
        points: [
          [3.4, -1.2],
          [3.6, -5.2],
        ],
        large: 0.55,
        teinte: TEINTES.ecorce,
      },
    ],
    pas: 0.82,
    pieces: [
      ...branches,
      ...loques([
        { x: -4, large: 2.2, long: 8.8, vers: -0.8 },
        { x: -2, large: 2.1, long: 6.2, vers: -0.4 },
        { x: 0, large: 2.2, long: 9.4 },
        { x: 2, large: 2, long: 7.6, vers: 0.4 },
        { x: 4, large: 2.2, long: 9.2, vers: 0.8 },
      ]),
    ],
  })
}

// -------------------------------------------------------------------------------------- 5: screaming board

function planche(): Modele {
  const bord = polygone(
    [
      [-8.5, 15.4],
      [-6.4, 18.6],
      [-4.7, 16.2],
      [-2.6, 19.6],
      [-0.5, 15.6],
      [1.4, 17.8],
      [3.1, 20.2],
      [5, 17],
      [6.9, 18.4],
      [8.4, 14.4],
      [7.6, 4],
      [7, -4],
      [6.7, -11.9],
      [2.6, -12.3],
      [-2.4, -12],
      [-6.6, -12.2],
      [-7.2, -3],
      [-7.4, 5],
    ].reverse() as unknown as P2[],
  )
  const oeil = (s: number) => ellipse(s * 3.4, 0.3, 1.15, 2.3, s * 0.16)
  const bouche = ellipse(0, -7.3, 2, 3.9)
  const relief: Bord = (x, y) =>
    0.9 * smoothstep(1.7, 0.2, abs(Math.hypot(x / 2, (y + 7.3) / 3.9) - 1.25) * 2) +
    1.3 *
      arete(
        [
          [0, 5.2],
          [0, -2.2],
        ],
        1.2,
      )(x, y) +
    0.9 *
      arete(
        [
          [0.3, 4.4],
          [3.4, 3.6],
          [5.8, 1.8],
        ],
        1.2,
      )(abs(x), y) +
    0.35 * sin(x * 1.5 + 0.3 * sin(y * 0.4))
  const rides: Trait[] = [7, 9].map((y, i) => ({
    points: [
      [-5.2 + i * 0.7, y - 1.2],
      [0, y],
      [5.2 - i * 0.6, y - 1.3],
    ],
    large: 0.42,
    teinte: TEINTES.suie,
    force: 0.9,
  }))
  return modele({
    nom: 's5',
    haut: 20,
    cadre: [-8.7, 20.4, 8.7, -12.6],
    bord,
    trous: [oeil(1), oeil(-1), bouche],
    relief,
    epais: 1.1,
    fond: [206, 198, 180],
    bois: (x, y) => 0.8 * smoothstep(1.8, 0.4, -bouche(x, y)) + 0.7 * smoothstep(14.5, 18, y + sin(x * 2)),
    traits: [
      ...rides,
      {
        points: [
          [-3.4, -2.4],
          [-3.6, -9],
        ],
        large: 0.5,
        teinte: TEINTES.suie,
      },
      {
        points: [
          [3.4, -2.4],
          [3.8, -7.8],
        ],
        large: 0.5,
        teinte: TEINTES.suie,
      },
      ...etoile(0, 13, 2),
    ],
    pas: 0.95,
    pieces: [
      ...loques([
        { x: -5.4, large: 2.2, long: 9.2, vers: -0.3 },
        { x: -3.3, large: 2.2, long: 7 },
        { x: -1.1, large: 2.3, long: 9.4 },
        { x: 1.1, large: 2.2, long: 8 },
        { x: 3.3, large: 2.2, long: 9.4, vers: 0.2 },
        { x: 5.4, large: 2.2, long: 6.4, vers: 0.4 },
      ]),
    ],
  })
}

// ------------------------------------------------------------------------------------------------ 6: star

function astre(): Modele {
  const bord = ellipse(0, -2.2, 7.6, 9.2)
  const oeil = (s: number) => ellipse(s * 3.3, 0, 1.9, 1.25, s * 0.4)
  const relief: Bord = (x, y) =>
    1.3 *
      arete(
        [
          [0, 2.6],
          [0, -4.2],
        ],
        1.4,
      )(x, y) +
    0.9 *
      arete(
        [
          [0.6, 2.2],
          [3.2, 2.6],
          [5.6, 1.4],
        ],
        1.2,
      )(abs(x), y) +
    // No mouth: two folds run down to the chin.
    0.8 *
      arete(
        [
          [1.6, -4],
          [2.6, -7],
          [1.4, -10.4],
        ],
        1,
      )(abs(x), y)
  const rayons = Array.from({ length: 13 }, (_, i) => {
    // None straight down: there hang the rags.
    const vers = -126 + (252 * i) / 12
    const a = (vers * Math.PI) / 180
    const grand = i % 2 === 0
    const long = (grand ? 14 : 6.5) * (abs(vers) > 100 ? 0.6 : 1) + 0.6 * sin(i * 5)
    return pointe(
      {
        pied: sur(sin(a) * 5.8, cos(a) * 7 - 2.2, -0.1),
        vers: vers + 3 * sin(i * 3),
        long,
        large: grand ? 5.6 : 3.4,
        fort: 1.4,
      },
      grand ? 'ecorce' : 'bois',
    )
  })
  return modele({
    nom: 's6',
    haut: 18.5,
    cadre: [-7.8, 7.2, 7.8, -11.8],
    bord,
    trous: [oeil(1), oeil(-1)],
    relief,
    suie: (x, y) => 0.7 * smoothstep(1.2, 0.1, bord(x, y)),
    traits: [
      {
        points: [
          [0, 6.4],
          [0, -10.8],
        ],
        large: 0.7,
        teinte: TEINTES.sang,
      },
      {
        points: [
          [-6.6, -3.2],
          [-1.4, -2.2],
        ],
        large: 0.6,
        teinte: TEINTES.sang,
      },
      {
        points: [
          [6.6, -3.2],
          [1.4, -2.2],
        ],
        large: 0.6,
        teinte: TEINTES.sang,
      },
    ],
    pas: 0.8,
    pieces: [
      ...rayons,
      ...loques(
        [
          { x: -3.2, large: 2, long: 7, vers: -0.8 },
          { x: -1.4, large: 2.1, long: 9.4, vers: -0.3 },
          { x: 0.5, large: 2, long: 6.4 },
          { x: 2.4, large: 2.2, long: 9, vers: 0.6 },
        ],
        0.2,
      ),
    ],
  })
}

export const MODELES = (): Modele[] => [cerf(), lune(), corbeau(), couronne(), planche(), astre()]
