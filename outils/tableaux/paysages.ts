// The manor's landscapes, and the scenes that the church had painted.
import { smoothstep } from '../../src/shared/maths'
import { matiere } from '../sculpture/maille'
import { biche, CRANE, ELI, fidele, LINGE, NOIR, POURPRE, quidam } from './modeles'
import {
  type Bardage,
  brume,
  chute,
  colline,
  fenetres,
  flammes,
  fond,
  foret,
  maison,
  nuages,
  rameau,
  sapin,
} from './motifs'
import { type Lumiere, poser } from './seance'
import { nuee, type Toile } from './toile'

/**
 * Both lamps have a negative z, while faces are modelled towards positive z, so the light comes
 * from behind a figure that faces the viewer. The dream pictures reuse these lamps, so moving one
 * here relights them too.
 */
export const CONTRE_JOUR: Lumiere = {
  ambiance: '#5a4444',
  lampes: [
    [[0.8, 0.4, -0.35], '#ff7038', 2],
    [[-0.8, 0.4, -0.5], '#ff5020', 1],
  ],
}

export function clairDeLune(t: Toile): void {
  t.degrade([0, '#16223a'], [120, '#5a7080'])
  t.lueur(178, 42, 38, 38, '#b8c4b0', 0.8)
  nuages(t, '#202a3a', '#d8dcc4', 178, 42, 110, -0.05)
  t.tache(178, 42, 10, 10, '#f4f0d4')
  colline(t, 100, 26, '#364858')
  brume(t, 122, 12, '#7a8c94', 0.6)
  foret(t, 0, 260, 126, 20, '#1c2c30')
  t.miroir(129, '#14202c', 0.3)
  // The moon's trail, centred on the moon's x of 178. The bound y - 124 widens the strokes towards
  // the viewer, from 3.2 at most on either side at y 132 to 20.2 on the last, at 174.5.
  for (let y = 132; y < 176; y += 2.5)
    t.trait(
      '#e0e0c0',
      [
        [178 - t.entre(0, y - 124) * 0.4, y, 0.9],
        [178 + t.entre(1, y - 124) * 0.4, y, 0.6],
      ],
      0.5,
    )
  colline(t, 176, 12, '#0e1610', '#34442e')
  for (const [x, h] of [
    [70, 92],
    [14, 150],
    [42, 172],
    [96, 56],
    [246, 120],
    [226, 70],
  ])
    sapin(t, x, 186, h, '#0a1410', '#40584c')
}

export function lac(t: Toile): void {
  t.degrade([0, '#4a5e74'], [70, '#98a4a4'], [104, '#e0c898'])
  nuages(t, '#4a525e', '#f4e4c0', 90, 84, 100, 0.12)
  colline(t, 88, 30, '#66707c')
  colline(t, 101, 12, '#46545a')
  foret(t, 150, 264, 106, 24, '#22302c')
  foret(t, -4, 44, 106, 15, '#2c3a36')
  // The mirror follows the sky, hills and trees it has to double. The boat and reeds come
  // afterwards to stay out of the reflection, so the boat gets its own dark patch on the water.
  t.miroir(108, '#1a2a34', 0.42)
  // An empty boat, one oar still out.
  t.tache(108, 156, 27, 4, '#101a1e', 0.5, 0.8)
  t.forme('#3a2416', [
    [78, 141],
    [104, 146],
    [132, 143],
    [129, 153],
    [104, 156],
    [87, 153],
  ])
  t.forme('#8a6a44', [
    [78, 141],
    [106, 140],
    [132, 143],
    [104, 147],
  ])
  t.forme('#20140c', [
    [85, 142],
    [106, 141.4],
    [127, 143],
    [104, 145.6],
  ])
  t.trait('#a88858', [
    [106, 141, 1.2],
    [122, 152, 1.2],
    [134, 161, 2.4],
  ])
  for (let k = 0; k < 60; k++) {
    const x = t.entre(-4, 56) + (k % 3 ? 0 : 214)
    t.trait(k % 4 ? '#1c2214' : '#7a7040', [
      [x, 192, 1.4],
      [x + 1, 176, 1],
      [x + t.entre(-4, 8), t.entre(146, 172), 0.3],
    ])
  }
}

/**
 * Everything is measured from the centre line x and the ground line pied, with y growing
 * downwards, so the house moves as a block. With 98 and 156 its walls span x 42 to 154 and the
 * spire ends at y 62.
 */
function manoir(t: Toile, x: number, pied: number): void {
  const b: Bardage = { mur: '#44322e', toit: '#160e10', vitre: '#f89838' }
  t.pan(b.mur, x - 56, pied - 36, 112, 36)
  t.forme(b.toit, [
    [x - 60, pied - 35],
    [x - 52, pied - 52],
    [x + 52, pied - 52],
    [x + 60, pied - 35],
  ])
  for (const dx of [-44, -24, 26, 44]) t.pan(b.toit, x + dx - 2, pied - 61, 4.5, 12)
  t.trait('#b04c28', [
    [x - 52, pied - 52, 0.7],
    [x + 52, pied - 52, 1.2],
  ])
  for (const y of [31, 15]) fenetres(t, x - 48, pied - y, 12, 9, b)
  fenetres(t, x - 40, pied - 47, 8, 3, b)
  fenetres(t, x + 24, pied - 47, 8, 3, b)
  // The tower goes over the finished rows of windows and hides the middle of the front, so its own
  // windows, porch and door must come after it.
  t.pan('#523a32', x - 11, pied - 68, 22, 68)
  t.pan('#94482c', x + 9, pied - 68, 2, 68)
  t.forme(b.toit, [
    [x - 14, pied - 67],
    [x - 7, pied - 80],
    [x, pied - 94],
    [x + 7, pied - 80],
    [x + 14, pied - 67],
  ])
  for (const y of [61, 44, 30]) fenetres(t, x - 4.5, pied - y, 9, 2, b)
  t.forme(b.toit, [
    [x - 14, pied - 14],
    [x, pied - 22],
    [x + 14, pied - 14],
  ])
  t.pan('#e88830', x - 3, pied - 12, 6, 12)
}

/** 1891. */
export function laChute(t: Toile): void {
  t.degrade([0, '#14101e'], [80, '#3e1c22'], [140, '#a8482a'])
  nuages(t, '#1c1016', '#f08040', 190, 62, 135, 0.05)
  chute(t, 70, -14, 190, 62, 5.5)
  colline(t, 134, 18, '#44201e')
  foret(t, 0, 256, 152, 26, '#201214')
  colline(t, 153, 4, '#1a120e', '#5a3a1e')
  manoir(t, 98, 156)
  t.forme(
    '#8a5a38',
    [
      [94, 156],
      [102, 156],
      [128, 172],
      [168, 192],
      [120, 192],
      [108, 172],
    ],
    (x, y) => 0.55 + 0.4 * nuee(x / 8, y / 2),
  )
  sapin(t, 12, 194, 120, '#0c0a0a')
  rameau(t, [232, 194, 7], -1.65, 46, '#0c0808')
}

export function incendie(t: Toile): void {
  t.degrade([0, '#2a0a08'], [110, '#8a2410'], [180, '#e07028'])
  nuages(t, '#1e0c0a', '#ff8838', 110, 120, 170, 0.15)
  chute(t, 30, -16, 128, 52, 6)
  foret(t, 0, 192, 182, 34, '#3a120c')
  colline(t, 182, 4, '#1c0c08', '#a0441a')
  const b: Bardage = { mur: '#4a2418', toit: '#120808', vitre: '#ffc050' }
  t.pan(b.toit, 88, 132, 12, 56)
  t.forme(b.toit, [
    [86, 133],
    [94, 96],
    [102, 133],
  ])
  for (const [x, pied, l] of [
    [58, 190, 20],
    [108, 192, 22],
    [146, 206, 30],
    [-4, 216, 38],
    [112, 244, 46],
  ]) {
    // The flames are painted before their own house, so its walls hide their base, yet they cover
    // houses already done. The list runs from the smallest pied to the largest, which lets nearer
    // houses overlap farther ones.
    flammes(t, x + l * 0.95, pied - l * 1.1, l * 0.6, l * 1.7)
    maison(t, x, pied, l, l * 0.8, b)
  }
  const temoin = fidele(NOIR, ELI, true)
  // Scale grows with the distance below y 175, near the ground line at 182: about 0.18 for the
  // witness at 226 and 0.26 for the one at 250.
  for (const [x, y] of [
    [70, 226],
    [84, 238],
    [52, 250],
  ])
    poser(t, temoin, { x, y, echelle: (y - 175) / 290, tour: [0, 170, 0] }, CONTRE_JOUR)
}

export function sousBois(t: Toile): void {
  t.degrade([0, '#14201a'], [130, '#56684a'], [190, '#2a3620'])
  for (const [couleur, nombre, l] of [
    ['#3c4c38', 16, 4],
    ['#223024', 9, 8],
  ] as const) {
    for (let k = 0; k < nombre; k++) {
      const x = t.entre(0, 192)
      t.trait(couleur, [
        [x, 200, l],
        [x + t.entre(-3, 3), 100, l * 0.8],
        [x + t.entre(-6, 6), -4, l * 0.6],
      ])
    }
    // Mist closes both passes, so the thin far trunks are veiled twice and the thick near ones
    // once.
    brume(t, 170, 34, '#70805c', 0.35)
  }
  colline(t, 196, 8, '#1c2012', '#66622c')
  for (const x of [6, 188]) rameau(t, [x, 262, 20], -1.57, 190, '#0e120c', '#2c3420')
  t.tache(110, 224, 62, 6, '#0c0e08', 0.6, 0.8)
  poser(t, biche(), { x: 116, y: 226, echelle: 1.08, penombre: [120, 270] })
  // Foliage hanging from the top edge. The offset 0.6 - y / 36 reaches zero at y 21.6, and further
  // down it takes ever stronger noise to leave a mark, hence the ragged hem.
  t.lavis('#101a0e', (x, y) => smoothstep(0, 0.15, nuee(x / 9, y / 7) + 0.6 - y / 36))
}

export function gibet(t: Toile): void {
  t.degrade([0, '#2c0c0c'], [120, '#8a2c16'], [215, '#d07838'])
  t.lueur(136, 62, 40, 40, '#e03810', 0.8)
  t.tache(136, 62, 24, 24, '#f05424', 0.06)
  nuages(t, '#34100e', '#f07038', 136, 62, 200, -0.1)
  foret(t, 0, 192, 222, 20, '#4a1c12')
  colline(t, 224, 10, '#120a08', '#4a2412')
  const bois = '#140a08'
  t.trait(bois, [
    [97, 240, 11],
    [95, 150, 9],
    [97, 66, 8],
  ])
  for (const s of [-1, 1]) {
    t.trait(bois, [
      [96, 88, 7],
      [96 + s * 40, 78, 6],
      [96 + s * 82, 68, 5],
    ])
    t.trait(bois, [
      [96, 116, 4],
      [96 + s * 24, 84, 4],
    ])
  }
  const pendu = quidam(matiere('#54443a'), NOIR, ELI, 32)
  for (const [x, y, tour] of [
    [28, 178, 30],
    [62, 194, -40],
    [148, 188, 10],
  ]) {
    // The factor 0.24 follows the rise of the arm, 20 units over 82, so the rope starts on the
    // wood: at x 28 it begins near y 71.7. The body is posed afterwards, over the rope's lower
    // end.
    t.trait(bois, [
      [x, 88 - Math.abs(x - 96) * 0.24, 1.3],
      [x, y - 78, 1.3],
    ])
    poser(t, pendu, { x, y, echelle: 0.5, tour: [0, tour, 0] }, CONTRE_JOUR)
  }
  for (const [x, y] of [
    [40, 36],
    [58, 24],
    [72, 44],
    [168, 122],
  ])
    t.trait(bois, [
      [x - 6, y - 1, 0.4],
      [x - 3, y - 2.5, 1.3],
      [x, y, 2],
      [x + 3, y - 3, 1.3],
      [x + 6, y - 2, 0.4],
    ])
}

export function bapteme(t: Toile): void {
  fond(t, '#0e0606', '#4e2412', 96, 150)
  // Darkens the surroundings of an arched opening. Above y 110 the distance is taken from 96, 110,
  // giving a round vault of radius 78; below, Math.min drops the vertical part, so the walls fall
  // straight at x 18 and 174.
  t.lavis(
    '#0c0606',
    (x, y) =>
      smoothstep(-3, 5, Math.hypot(x - 96, Math.min(0, y - 110)) - 78) * (0.7 + 0.3 * nuee(x / 9, y / 5)),
  )
  for (let x = 16; x < 190; x += 26) rameau(t, [x, -4, 5], 1.57, 36, '#1a0c08', '#5a2c14')
  t.lavis('#22120c', (_, y) => (y - 180) / 6)
  t.tache(96, 208, 76, 25, '#54301c')
  t.tache(96, 208, 69, 21, '#a82c0c')
  t.lueur(96, 206, 40, 13, '#ffa030', 1.3)
  // Light from the pool: the lamp is low and leans towards x 96 from wherever the figure stands.
  // At x 50 its sideways part is 46 / 70, about 0.66; at 142 it is the opposite, and at 96 zero.
  const dessous = (x: number): Lumiere => ({
    ambiance: '#54403a',
    lampes: [[[(96 - x) / 70, -0.45, 0.7], '#ffb070', 1.7]],
  })
  const frere = fidele(matiere('#5a1c14'), ELI, true)
  for (const x of [50, 142])
    poser(t, frere, { x, y: 190, echelle: 0.6, tour: [0, (96 - x) * 0.7, 0] }, dessous(x))
  poser(t, fidele(POURPRE, CRANE, false, true), { x: 96, y: 202, echelle: 0.78, coupe: 196 }, dessous(96))
  poser(
    t,
    fidele(LINGE, ELI, false),
    { x: 84, y: 284, echelle: 0.7, tour: [0, 30, -14], coupe: 214 },
    dessous(120),
  )
  // Stretching y by 3.4 flattens the rings into ellipses, about 9 units apart across and gone by
  // 50. They come after the figure so that they pass over the line at 214 where it is cut.
  t.lavis('#ffc060', (x, y) =>
    y > 211
      ? 0.5 *
        Math.sin(Math.hypot(x - 102, (y - 212) * 3.4) * 0.7) *
        smoothstep(50, 16, Math.hypot(x - 102, (y - 212) * 3.4))
      : 0,
  )
  for (const x of [16, 176])
    poser(t, frere, { x, y: 256, echelle: 0.8, tour: [0, x < 96 ? 110 : -110, 0] }, dessous(x))
}
