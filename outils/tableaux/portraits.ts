// The manor's portraits, and the pictures that are one thing seen close.
import { smoothstep, TAU } from '../../src/shared/maths'
import { carcasse } from '../sculpture/carcasse'
import { craneHumain } from '../sculpture/cranes'
import { redingote, type Visage } from '../sculpture/gens'
import { arc, bruit, dalle, fut, oeuf, os } from '../sculpture/glaise'
import { type Maille, matiere, placer, pose, reunir } from '../sculpture/maille'
import {
  CRANE,
  chasuble,
  coeur,
  corsage,
  EDMUND,
  ELI,
  fidele,
  hure,
  LINGE,
  MARGARET,
  mainAuCoeur,
  modeler,
  NOIR,
  OR,
  peau,
  poil,
  quidam,
  torse,
  visage,
} from './modeles'
import { astre, coulures, fond, foret, rameau, tenture } from './motifs'
import { ATELIER, type Lumiere, poser } from './seance'
import { nuee, type Toile } from './toile'

/** Half-length, the eyes a third of the way down. */
const MI_CORPS = { x: 96, y: 86, echelle: 3.7, penombre: [130, 300] } as const
const BRAISE: Lumiere = {
  ambiance: '#5a4640',
  lampes: [
    [[-0.6, 0.3, 0.75], '#ffe4c0', 1.15],
    [[0.9, -0.3, -0.1], '#ff4820', 0.9],
  ],
}
const LUNAIRE: Lumiere = { ambiance: '#50565c', lampes: [[[-0.45, 0.6, 0.8], '#e8f0f0', 1.15]] }

/**
 * Turns a trunk about the vertical axis through the origin that head and trunk share, so the body
 * can face another way than the head without leaving it: in the first portrait the head is at -16
 * degrees and the coat at 10.
 */
const tourne = (a: Maille, degres: number) => placer(a, pose([0, 0, 0], [0, degres, 0]))

export function edmund(t: Toile): void {
  fond(t, '#1c140e', '#5a4628')
  t.pan('#1c2a38', 142, 20, 60, 104)
  // The view goes in before the frame and sill, which then cover its edges. The box passed here
  // keeps the wash inside the window, since its formula depends on y alone.
  t.lavis('#6a5040', (_, y) => smoothstep(60, 124, y), [142, 20, 192, 124])
  foret(t, 148, 195, 121, 22, '#0e1410')
  astre(t, 170, 48, 2.2)
  t.pan('#2a1e12', 138, 16, 4, 112)
  t.pan('#5e4a2e', 136, 124, 60, 5)
  tenture(t, '#2a0c0a', '#6a2016')
  const habit = torse(g => {
    redingote(g, NOIR, LINGE, matiere('#3a1414'))
    mainAuCoeur(g, NOIR, EDMUND.peau)
  })
  poser(t, reunir(visage(EDMUND, [2, -16, 0]), tourne(habit, 10)), { ...MI_CORPS, x: 90 })
}

export function margaret(t: Toile): void {
  fond(t, '#161c14', '#56603e')
  const habit = torse(g => corsage(g, matiere('#5e2a44', { eclat: 0.14 }), LINGE, MARGARET.peau))
  poser(t, reunir(visage(MARGARET, [4, -18, -4]), tourne(habit, -8)), {
    ...MI_CORPS,
    y: 98,
    echelle: 4.2,
    penombre: [110, 250],
  })
}

export function silas(t: Toile): void {
  fond(t, '#160c0a', '#42241a', 96, 80)
  // A halo centred on 96, 76. The first term is a thin ring at radius 56. In the second, the ninth
  // power sharpens the cosine but keeps its sign, so the edge sits near 52, shoots out to 74 at
  // eight angles and draws in to 30 halfway between them.
  t.lavis('#a07c30', (x, y) => {
    const r = Math.hypot(x - 96, y - 76)
    return (
      0.7 * smoothstep(1.6, 0.5, Math.abs(r - 56)) +
      0.45 * smoothstep(0, 6, 52 + 22 * Math.cos(8 * Math.atan2(y - 76, x - 96)) ** 9 - r)
    )
  })
  // Inside paire the shapes are given for positive x and repeated on the other side. The furrows
  // are cut with creux, while teinte colours the skin round the eyes without changing its form.
  const tete = visage(CRANE, [5, 0, 0], 0.17, g =>
    g.paire(() => {
      const ride = matiere('#6e4c3a')
      g.creux(
        0.5,
        ride,
        arc([1.9, -3.6, 9.1, 0.2], [3.1, -5.6, 8.3, 0.3], [3.2, -8.4, 7.4, 0.2]),
        os([0.5, 1, 9, 0.2], [0.6, 3, 9, 0.15]),
      )
      g.teinte(
        1.1,
        ride,
        oeuf(5, -6, 6.4, 0.8, 1.6, 1.4),
        oeuf(3.1, -1.5, 7.8, 1.4, 0.3, 1),
        oeuf(3, 1, 8, 1.8, 0.4, 1.4),
      )
    }),
  )
  poser(t, reunir(tete, torse(chasuble)), MI_CORPS, {
    ...ATELIER,
    lampes: [
      [[-0.6, 0.7, 0.62], '#fff0d8', 1.5],
      [[0.9, -0.2, -0.2], '#ff4820', 0.4],
    ],
  })
  // These glows are set on the canvas by hand and don't follow the model. The eyes lie about 3.1
  // from the axis, which at the MI_CORPS scale of 3.7 is close to the 11.3 used here, so a new
  // scale or head angle means moving them.
  for (const s of [-1, 1]) t.lueur(96 + s * 11.3, 88.5, 1.3, 1.3, '#ff1000', 1.6)
}

export function pretreCerf(t: Toile): void {
  fond(t, '#140606', '#6a2410', 96, 90)
  const tete = placer(hure([40, -14, 0]), pose([0, 5, -5]))
  poser(t, reunir(tete, torse(chasuble)), { x: 96, y: 116, echelle: 2.7, penombre: [170, 320] }, BRAISE)
  // The head is turned by -14 degrees, so the two glows are not symmetric about x 96. They hold
  // for this angle, position and scale.
  for (const x of [74.5, 104]) t.lueur(x, 118, 2, 2, '#ff3018', 2.2)
}

/** A farmhand, and the blade of bone that has grown out of his head. */
export function fendu(t: Toile): void {
  fond(t, '#140c08', '#54401e')
  const plaie = matiere('#7a1210', { eclat: 0.8 })
  const tete = visage({ ...ELI, peau: peau('#b09474'), maigre: 1 }, [0, 0, 0], 0.17, g => {
    g.creux(0.8, plaie, oeuf(5, 2, 6, 2.4, 8, 5, [0, 0, -20])).teinte(
      0.5,
      plaie,
      os([4, -3, 8, 1.4], [3.4, -11, 7, 0.7]),
    )
    g.creux(0.4, matiere('#200808'), oeuf(0, -7, 9, 1.7, 1.3, 2))
  })
  const lame = modeler(matiere('#d8c4a8', { eclat: 0.4 }), [-2, -22, -2], [36, 16, 14], 0.25, g => {
    g.dans(pose([0, 0, 5]), false, () => {
      g.plus(
        1,
        dalle(
          [
            [4, 4],
            [13, 9],
            [23, 5],
            [30, -5],
            [32, -18],
            [26, -7],
            [23, -5],
            [21, -1],
            [18, -2],
            [15, 2],
            [5, -1],
          ],
          0.4,
        ),
      )
      // The ridge follows the outer edge of the plate through the same points, from 13, 9 to 32,
      // -18, and thins from 2.4 to 0.2. Change both lists together, or the ridge leaves the blade.
      g.plus(
        2,
        arc([3, 2, 0, 2.4], [13, 9, 0, 1.5], [23, 5, 0, 1.1], [30, -5, 0, 0.7], [32, -18, 0, 0.2]),
      ).teinte(3, plaie, oeuf(4, 2, 0, 5))
    })
  })
  const habit = torse(g => redingote(g, matiere('#54402c'), matiere('#8a6a58'), null))
  // Head and blade are joined before the 10 degree tilt, so the blade stays in its wound. The
  // figure stands at x 70 to leave room: before the tilt, the tip is 32 * 3.3, about 106 units,
  // further right, at 176.
  poser(t, reunir(placer(reunir(tete, lame), pose([0, 0, 0], [0, 0, 10])), tourne(habit, 14)), {
    ...MI_CORPS,
    x: 70,
    y: 96,
    echelle: 3.3,
  })
  coulures(t, '#7a100c', 82, 100, 132, 70, 6)
}

export function felee(t: Toile): void {
  fond(t, '#121210', '#40463e')
  const morte: Visage = {
    ...MARGARET,
    peau: peau('#c4c0b4'),
    cheveux: poil('#221a18'),
    coiffure: 'longue',
    maigre: 0.6,
  }
  const tete = visage(morte, [0, 0, 0], 0.17, g =>
    g.paire(() => g.creux(0.5, matiere('#020202'), oeuf(3.1, 0, 8, 1.7, 1.25, 2))),
  )
  poser(
    t,
    reunir(
      tete,
      torse(g => corsage(g, NOIR, matiere('#565250'), morte.peau)),
    ),
    { ...MI_CORPS, y: 92, echelle: 3.9 },
    LUNAIRE,
  )
  // The cracks lie flat over the finished render, as do the trickles below, whose x of 84 and 108
  // match the sockets carved 3.1 off the axis: 3.1 * 3.9 is about 12 on either side of 96.
  for (const [x, y, cap] of [
    [104, 64, 1.9],
    [80, 99, 1.4],
    [113, 99, 1.9],
    [96, 150, 1.6],
  ])
    rameau(t, [x, y, 1.25], cap, 22, '#2a1c1a')
  for (const x of [84, 108]) coulures(t, '#4a0808', x - 3, x + 3, 96, 34, 2)
}

export function dernierAshford(t: Toile): void {
  fond(t, '#16120e', '#544a34')
  tenture(t, '#101a12', '#30482c')
  const velours = matiere('#4a2c4a', { eclat: 0.06 })
  // Hat and neck bones share one model, so both follow the skull when it is turned and enlarged. A
  // call to en sets the material for the shapes added after it.
  const toque = modeler(matiere('#34201e'), [-14, -20, -14], [14, 16, 12], 0.3, g => {
    g.plus(
      1,
      fut([4.4, -0.8, 7.4, 8.8, 8.8], [7, -0.8, 7.4, 8.8, 8.8]),
      oeuf(1.4, 9, -0.8, 10, 3.4, 10, [0, 0, -12]),
    )
      .en(OR)
      .plus(0.1, oeuf(-4, 6, 6.8, 1))
    g.en(matiere('#b8aa88'))
    // Six discs 1.6 tall and 1.9 apart, from y -6 down to -15.5; the blend of 0.4 helps to bridge
    // the gaps of 0.3.
    for (let k = 0; k < 6; k++) g.plus(0.4, oeuf(0, -6 - 1.9 * k, -1, 2.3, 0.8, 2.4))
  })
  const habit = torse(g => {
    redingote(g, velours, LINGE, LINGE)
    mainAuCoeur(g, velours, matiere('#b8aa88'))
  })
  const tete = placer(reunir(craneHumain(30000, 3), toque), pose([0, 0, 0], [3, -16, -4], 1.08))
  poser(t, reunir(tete, tourne(habit, 10)), { ...MI_CORPS, y: 90 })
}

export function natureMorte(t: Toile): void {
  fond(t, '#14100a', '#4e3e22', 70, 90)
  const objets = modeler(matiere('#5e3c20', { eclat: 0.1 }), [-32, -22, -24], [32, 44, 22], 0.26, g => {
    // The table top, with y from -3.2 to 0, so objects stand on y 0. It sets no limit on x, and
    // the slab runs to the sides of the box at -32 and 32.
    g.plus(0, (_, y, z) => Math.max(Math.abs(y + 1.6) - 1.6, Math.abs(z) - 17))
    // The cloth is the overlap of five limits, since max is negative only where all its terms are.
    // The sine is multiplied by y, so the folds are nil at table height and deepen as the cloth
    // hangs. The last term gives a pointed hem, lowest at x 6, y -15.
    const nappe = (x: number, y: number, z: number) =>
      Math.max(
        y - 0.4,
        z - 18 - Math.sin(x * 0.8) * y * -0.09,
        -z,
        Math.abs(x - 8) - 13,
        -y - 15 + Math.abs(x - 6) * 0.5,
      )
    g.en(LINGE).plus(0.3, nappe)
    g.dans(pose([-17, 0, -2]), false, () => {
      g.en(OR).plus(
        0.6,
        oeuf(0, 0.4, 0, 5.6, 1.4, 5.6),
        os([0, 0, 0, 1], [0, 19, 0, 0.8]),
        oeuf(0, 6, 0, 2),
        oeuf(0, 13, 0, 1.7, 1, 1.7),
        oeuf(0, 19, 0, 3, 0.7, 3),
      )
      g.en(LINGE).plus(0.3, os([0, 20, 0, 1.2], [0, 33, 0, 1.1]), os([1, 32, 0.6, 0.4], [1.2, 25, 0.6, 0.5]))
    })
    g.en(matiere('#a87034')).plus(0.2, oeuf(-6, 3.4, 9, 9.4, 4.4, 5.4, [0, 20, 0]))
    for (const x of [-10, -6, -2])
      g.creux(0.5, matiere('#e0c48c'), oeuf(x, 7.2, 10 - (x + 6) * 0.35, 0.8, 1.3, 4, [0, -20, 0]))
    g.en(matiere('#9a2a18', { eclat: 0.6 }))
      .plus(0.1, oeuf(18, 3.8, 10, 3.9, 3.6, 3.9), oeuf(10, 3.2, 13.4, 3.2))
      .moins(1, oeuf(18, 7.6, 10.4, 0.7))
    g.teinte(1.4, matiere('#b8923a'), oeuf(8, 4.6, 14.6, 1.4)).teinte(
      0.8,
      matiere('#2a180c'),
      oeuf(20, 3, 13, 1.8),
    )
    g.en(matiere('#3e2014')).plus(0, (x, y, z) =>
      Math.max(Math.abs(x - 9) - 12, Math.abs(y - 2.6) - 2.6, Math.abs(z + 5) - 9),
    )
    // The pages are a tint on the book's front face at z 4, from y 1.1 to 4.3, so the cover's
    // colour still shows above and below them.
    g.teinte(0.1, matiere('#c0a878'), (x, y, z) =>
      Math.max(Math.abs(x - 9) - 11.4, Math.abs(y - 2.7) - 1.6, Math.abs(z - 4) - 0.6),
    )
  })
  const crane = placer(craneHumain(20000, 0), pose([9, 15.6, -4], [-8, -28, 0]))
  poser(t, reunir(objets, crane), { x: 96, y: 184, echelle: 3.5, tour: [14, 0, 0] })
  // The flame is painted on the canvas over the candle: 96 - 17 * 3.5 gives its x of 36.5. Moving
  // the candlestick or changing the scale means moving both the glow and the stroke.
  t.lueur(36.5, 60, 22, 26, '#e09040', 0.6)
  t.trait('#ffe8a8', [
    [36.5, 65, 2],
    [36.5, 61, 4.4],
    [37.5, 51, 0.4],
  ])
}

export function famille(t: Toile): void {
  fond(t, '#16100a', '#5a4426', 130, 70)
  tenture(t, '#240c0a', '#5e2016')
  t.lavis('#2a160e', (_, y) => (y - 158) / 4)
  astre(t, 134, 18, 3)
  const dame = (soie: string, v = MARGARET) => fidele(matiere(soie), v, false)
  const [homme, garcon] = [EDMUND, { ...MARGARET, coiffure: 'courte' as const }].map(v =>
    quidam(NOIR, NOIR, v),
  )
  const rangs: [Maille, number, number, number, number][] = [
    [homme, 0, 0, -30, 1],
    [dame('#4e2438'), -48, 0, -24, 0.96],
    [garcon, 50, 0, -26, 0.96],
    [dame('#26282a', { ...MARGARET, cheveux: poil('#b8b4ac'), maigre: 1 }), 94, -4, 0, 0.9],
    [garcon, -88, -6, 10, 0.76],
    [dame('#c8bca4', { ...MARGARET, coiffure: 'longue' }), -22, -8, 24, 0.66],
    [garcon, 28, -8, 26, 0.58],
  ]
  // The yaw of -x / 7 turns those at the sides towards the centre: about -13.4 degrees at x 94 and
  // 12.6 at -88.
  const groupe = rangs.map(([a, x, y, z, taille]) => placer(a, pose([x, y, z], [0, -x / 7, 0], taille)))
  poser(
    t,
    reunir(...groupe),
    { x: 130, y: 204, echelle: 0.95, penombre: [110, 230] },
    { ...ATELIER, lampes: [[[-0.35, 0.4, 0.9], '#fff0d8', 1.5]] },
  )
}

export function gibier(t: Toile): void {
  fond(t, '#120e0a', '#4a3c2a', 120, 120)
  // Upright boards: a dark joint 1.4 wide every 31 units, with noise stretched twenty times
  // further along y than x for the grain.
  t.lavis('#0e0a08', (x, y) => (x % 31 < 1.4 ? 0.7 : 0.3 * nuee(x / 3, y / 60)))
  t.lavis('#261c14', (_, y) => y - 228)
  t.tache(116, 242, 38, 7, '#5e0c08', 0.2)
  for (const x of [42, 150])
    t.trait('#7a6a4c', [
      [96, -8, 1.6],
      [x, 22, 1.6],
    ])
  poser(t, carcasse(40000), { x: 96, y: 20, echelle: 1.55, tour: [0, -42, 0] })
  coulures(t, '#7a100c', 124, 134, 224, 20, 3)
}

export function regards(t: Toile): void {
  fond(t, '#0c0404', '#54140a', 96, 135)
  for (let k = 0; k < 14; k++) rameau(t, [96, 138, 13], (TAU * k) / 14, 72, '#2e0a0a', '#a03820')
  poser(t, coeur(), { x: 96, y: 142, echelle: 1.5 }, BRAISE)
  for (const [x, y, r] of [
    [98, 138, 15],
    [64, 118, 9],
    [126, 110, 9],
    [80, 168, 8],
    [126, 160, 10],
    [96, 102, 6],
    [108, 184, 5.5],
  ]) {
    t.tache(x, y, r * 1.35, r * 0.95, '#2a0808', 0.3)
    // Positive between the eyelids: the half-height is 0.62 r in the middle and falls to zero at a
    // distance r to either side. For r 15 that is 9.3.
    const amande = (px: number, py: number) => r * 0.62 * (1 - ((px - x) / r) ** 2) - Math.abs(py - y)
    // Taking the smaller of lid and disc keeps iris and pupil from spilling past the lids. The
    // calls below go from the largest disc to the smallest, since each is painted over the one
    // before.
    const dedans = (couleur: string, rayon: number) =>
      t.lavis(couleur, (px, py) =>
        Math.min(amande(px, py), rayon - Math.hypot(px - x, py - y + 1) + 0.4 * bruit(px, py)),
      )
    dedans('#d0bc90', r)
    dedans('#c0400e', r * 0.5)
    dedans('#080202', r * 0.24)
    t.tache(x - r * 0.2, y - r * 0.26, r * 0.1, r * 0.1, '#fff4dc')
  }
}
