// The easels: what Eli Brenner dreamt and painted in the year before the fall, in the order in which it came true.
import { TAU } from '../../src/shared/maths'
import { ROYAL, ramure } from '../sculpture/bois'
import { redingote } from '../sculpture/gens'
import { bruit, fut, oeuf } from '../sculpture/glaise'
import { matiere, reunir } from '../sculpture/maille'
import { coeur, EDMUND, ELI, MARGARET, modeler, NOIR, POURPRE, poil, quidam, torse, visage } from './modeles'
import { astre, brume, chute, colline, coulures, fond, foret, maison, nuages, rameau, sapin } from './motifs'
import { CONTRE_JOUR } from './paysages'
import { type Lumiere, poser } from './seance'
import { nuee, type Toile } from './toile'

/**
 * The lamps are the same array as in CONTRE_JOUR, not a copy; the paler ambient colour lifts the
 * backs that these figures turn to the viewer.
 */
const DE_DOS: Lumiere = { ambiance: '#a09cac', lampes: CONTRE_JOUR.lampes }
const DOS = [0, 175, 0] as const

/** A sky that turns round (x, y). */
function tourbillon(t: Toile, x: number, y: number, nuit: string, remous: string): void {
  t.degrade([0, nuit])
  // A spiral of two arms. The angle needs a whole-number factor: atan2 jumps by a full turn on the
  // left, and 2 makes that two whole periods of the sine, so no seam shows. Noise bends the arms,
  // and the exponential fades them to about 37% at radius 130.
  t.lavis(remous, (px, py) => {
    const r = Math.hypot(px - x, py - y)
    return (
      (0.5 + 0.5 * Math.sin(r * 0.3 + 2 * Math.atan2(py - y, px - x) + 4 * nuee(px / 30, py / 30))) *
      Math.exp(-r / 130)
    )
  })
}

function route(t: Toile, horizon: number, couleur: string): void {
  t.forme(
    couleur,
    [
      [70, horizon],
      [98, horizon],
      [156, 228],
      [12, 228],
    ],
    (x, y) => 0.8 + 0.4 * nuee(x / 6, y / 14),
  )
  // Squaring k gives the perspective: at k 1 a tree stands 23.9 from the centre line and is 26.4
  // tall, at k 6 it stands 90.4 away and is 180.4 tall. Counting upwards paints near trees over
  // far ones.
  for (const s of [-1, 1]) {
    for (let k = 1; k < 7; k++)
      sapin(t, 84 + s * (22 + k * k * 1.9), horizon + k * k * 1.7, 22 + k * k * 4.4, '#0c141c', '#2c4450')
  }
}

function laCoupe(t: Toile): void {
  tourbillon(t, 104, 92, '#101a3c', '#3c5c9c')
  chute(t, 10, -10, 104, 92, 6)
  foret(t, 0, 168, 178, 46, '#0c1218')
  colline(t, 178, 4, '#24140e', '#c05820')
  // The stumps come in order of y, so nearer ones overlap those behind. Their radius grows from
  // about 1.8 at y 184 to 5.8 at 220.4, and the pale cut face goes on top of its own trunk.
  for (let k = 0; k < 14; k++) {
    const [x, y] = [t.entre(8, 160), 184 + k * 2.8]
    const r = (y - 168) / 9
    t.pan('#120a08', x - r, y - r * 1.4, 2 * r, r * 1.6)
    t.tache(x, y - r * 1.4, r, r * 0.4, '#f0a050')
  }
}

function leGarcon(t: Toile): void {
  tourbillon(t, 98, 118, '#140c20', '#7a2418')
  foret(t, 0, 168, 122, 56, '#0e0c14')
  colline(t, 122, 4, '#20100c', '#7a2c14')
  t.tache(98, 146, 64, 22, '#e05818', 0.3)
  for (let k = 0; k < 9; k++) rameau(t, [98, 136, 6], (TAU * k) / 9, 40, '#30080a', '#f08030')
  // The heart is cut off at y 150 so that it seems sunk in the ground; the glow comes after it and
  // spreads over the join.
  poser(t, coeur(), { x: 98, y: 128, echelle: 0.72, coupe: 150 })
  t.lueur(98, 134, 24, 20, '#ff7020', 0.8)
  const kevin = quidam(matiere('#d82418'), matiere('#44608c'), {
    ...ELI,
    coiffure: 'courte',
    cheveux: poil('#d0b060'),
  })
  poser(t, kevin, { x: 42, y: 222, echelle: 0.56, tour: [0, 150, 0] }, DE_DOS)
}

function leDome(t: Toile): void {
  tourbillon(t, 84, 120, '#0c1428', '#28486a')
  foret(t, 0, 168, 140, 52, '#081014')
  colline(t, 142, 3, '#1c2418', '#7a8460')
  // Half a disc of radius 54 standing on y 152, with an edge that softens over less than two
  // units. The red of the next wash is full within 10.2 units of its own centre and gone at 44.2,
  // inside the shell.
  t.lavis('#d8dcd0', (x, y) => (y < 152 ? (54 - Math.hypot(x - 84, y - 152)) * 0.6 : 0))
  t.lavis('#e03c14', (x, y) => (y < 152 ? 1.3 - Math.hypot(x - 84, y - 146) / 34 : 0))
  for (const dx of [-44, -22, 22, 44])
    t.trait('#5a6468', [
      [84, 98, 1],
      [84 + dx * 0.75, 118, 1],
      [84 + dx, 152, 1],
    ])
  rameau(t, [84, 152, 6], -1.57, 26, '#30080a')
  // 84 - x changes sign between the two masts, so one set of formulas gives mirrored beams that
  // cross: from x 16 the beam lands at 118 and 56.8. Beam, mast and glare are painted in that
  // order, the glare on top.
  for (const x of [16, 152]) {
    t.forme(
      '#f0f4e0',
      [
        [x, 66],
        [84 + (84 - x) * 0.5, 176],
        [84 - (84 - x) * 0.4, 186],
      ],
      0.2,
    )
    t.trait('#06080a', [
      [x, 170, 2.4],
      [x, 66, 2],
    ])
    t.lueur(x, 66, 9, 9, '#ffffff', 2.4)
  }
  const jaune = matiere('#f0c820')
  // The hood is a large egg merged over the head, and the dark visor is a tint on its front, so it
  // must come after the egg.
  const homme = quidam(jaune, jaune, ELI, 0, g =>
    g
      .en(jaune)
      .plus(4, oeuf(0, -1, 0, 14, 17, 15))
      .teinte(0.5, NOIR, oeuf(0, 0, 13, 9, 7, 8)),
  )
  for (const [x, y, tour] of [
    [120, 192, -30],
    [44, 204, 20],
    [92, 222, 0],
  ])
    poser(t, homme, { x, y, echelle: (y - 110) / 270, tour: [0, tour, 0] })
}

function leSherif(t: Toile): void {
  tourbillon(t, 84, 84, '#181430', '#b03818')
  astre(t, 84, 40, 6)
  t.lueur(84, 124, 44, 38, '#ff8028', 1.6)
  colline(t, 128, 2, '#14100e')
  route(t, 128, '#b0683c')
  // The shadow widens towards the viewer because the glow is behind the man. It is painted before
  // him so that he stands on it.
  t.forme(
    '#1c1010',
    [
      [74, 208],
      [94, 208],
      [108, 228],
      [62, 228],
    ],
    0.8,
  )
  const feutre = matiere('#3e2814')
  const dada = quidam(matiere('#b89860'), NOIR, { ...EDMUND, barbe: false }, 0, g =>
    g.en(feutre).plus(1, oeuf(0, 5.4, 0, 21, 2.4, 21), fut([5, 0, 9.4, 10.6, 10.6], [16, 0, 7, 8, 8])),
  )
  poser(t, dada, { x: 84, y: 214, echelle: 0.7, tour: DOS }, DE_DOS)
}

function leMasque(t: Toile): void {
  t.degrade([0, '#66707a'], [130, '#b0ac98'])
  nuages(t, '#4c525c', '#d8d0b8', 84, 60, 120, 0.1)
  colline(t, 136, 4, '#5a5238', '#a08c50')
  for (const [x, l] of [
    [-6, 40],
    [120, 44],
  ])
    maison(t, x, 150, l, 40, { mur: '#9a9a92', toit: '#2a2a2e', vitre: '#f0a838' })
  const masque = modeler(matiere('#8a6c48'), [-14, -34, -12], [14, 16, 16], 0.3, g => {
    g.paire(() => {
      // The relief's noise runs about seven times slower along y than along x, which draws the
      // surface out into an upright grain.
      g.plus(0, oeuf(0, -1, 3, 8.6, 13.6, 9))
        .plus(1.5, oeuf(0, -1, 11, 1.2, 5, 2))
        .relief((x, y) => 0.5 * bruit(x * 0.9, y * 0.13))
      g.creux(0.4, matiere('#060404'), oeuf(3.6, 1.4, 10.6, 2.1, 1.4, 4), oeuf(0, -8, 10, 1.5, 2.4, 4))
      g.en(POURPRE).plus(0.3, oeuf(9, -10, 4, 1.6, 16, 1), oeuf(11, -6, 2, 1.2, 13, 1, [0, 0, 8]))
    })
  })
  const veste = torse(g => redingote(g, matiere('#3e4c44'), matiere('#a09884'), null))
  poser(t, reunir(masque, ramure(ROYAL, [4.4, 10, 4], 2, 0.55), veste), {
    x: 84,
    y: 118,
    echelle: 2.4,
    tour: [0, 0, -3],
  })
  coulures(t, '#a01810', 56, 112, 160, 50, 5)
}

function lesCages(t: Toile): void {
  fond(t, '#140808', '#a04c14', 84, 90)
  for (let k = 0; k < 12; k++) rameau(t, [84, 84, 10], (TAU * k) / 12, 62, '#2a0c0a', '#d06828')
  poser(t, coeur(), { x: 84, y: 88, echelle: 1.05 })
  const captifs = [
    [36, quidam(matiere('#d82418'), matiere('#44608c'), ELI, 20)],
    [132, quidam(matiere('#4a7040'), matiere('#a08c60'), MARGARET, -14)],
  ] as const
  for (const [x, captif] of captifs) {
    // Glow, captive, then bars: this order puts the prisoner inside the cage. The bars leave one
    // point at y 132 and reach their full spacing at 170.
    t.lueur(x, 182, 22, 32, '#f0a040', 0.9)
    poser(t, captif, { x, y: 212, echelle: 0.36 })
    t.trait('#0a0606', [
      [x, 0, 1.6],
      [x, 134, 1.6],
    ])
    for (const dx of [-22, -13, -5, 5, 13, 22])
      t.trait('#0a0606', [
        [x, 132, 1.6],
        [x + dx * 0.9, 146, 1.6],
        [x + dx, 170, 1.6],
        [x + dx, 214, 1.6],
      ])
    for (const y of [168, 213])
      t.trait('#0a0606', [
        [x - 22, y, 2.4],
        [x + 22, y, 2.4],
      ])
  }
}

/** His father, as he will look at him on the road. */
function lePere(t: Toile): void {
  tourbillon(t, 84, 90, '#14202c', '#3c6470')
  const tete = visage({ ...EDMUND, cheveux: poil('#b0aca4'), maigre: 0.9 }, [6, 8, 3], 0.2, g => {
    g.en(matiere('#3c6a38')).plus(
      0.4,
      fut(
        [4.2, -0.8, 8.8, 10.6, 10.6],
        [8, -0.8, 8.8, 10.4, 10.2],
        [13, -1.4, 6.6, 7.6, 7.6],
        [16, -2, 2, 2, 2],
      ),
    )
  })
  const chemise = torse(g => {
    redingote(g, matiere('#a82c20'), matiere('#b0a890'), null)
    // The two signs add up to -2, 0 or 2, which the factors bring to -0.9, 0 or 0.9. Negative
    // counts as inside, so the black is strongest where both bands meet, in a check that repeats
    // about every 5.7 units.
    g.teinte(1.2, NOIR, (x, y) => 0.9 * (Math.sign(Math.sin(x * 1.1)) + Math.sign(Math.sin(y * 1.1))) * 0.5)
  })
  poser(
    t,
    reunir(tete, chemise),
    { x: 84, y: 92, echelle: 4.2 },
    { ambiance: '#607080', lampes: [[[0.7, 0.1, 0.7], '#ffd0a0', 1.4]] },
  )
  coulures(t, '#c8dce0', 100, 104, 98, 26, 1)
}

function lAube(t: Toile): void {
  t.degrade([0, '#3c5078'], [70, '#c08c84'], [124, '#f8d890'])
  nuages(t, '#6a5878', '#ffe0a8', 84, 120, 110)
  colline(t, 126, 2, '#1c2420')
  route(t, 126, '#8a8490')
  brume(t, 134, 12, '#e8d0b0', 0.6)
  t.forme('#161a1c', [
    [62, 178],
    [62, 158],
    [67, 156],
    [70, 143],
    [98, 143],
    [101, 156],
    [106, 158],
    [106, 178],
    [98, 178],
    [98, 172],
    [70, 172],
    [70, 178],
  ])
  t.forme('#a0a8b0', [
    [70, 155],
    [72, 146],
    [96, 146],
    [98, 155],
  ])
  // Only the driver's seat is taken.
  t.tache(91, 152, 2.6, 3.6, '#161a1c')
  t.tache(91, 149.5, 5, 0.9, '#161a1c')
  for (const x of [68, 100]) {
    // The tall, fainter streak lies on the road below the lamp and is painted first, so the glare
    // at y 163 stays on top.
    t.lueur(x, 198, 7, 22, '#ffe8a0', 0.8)
    t.lueur(x, 163, 5, 5, '#fff4c8', 3)
  }
}

/**
 * The functions themselves are not exported, so callers reach the pictures through this array, and
 * a dream is known by its position in it.
 */
export const REVES = [laCoupe, leGarcon, leDome, leSherif, leMasque, lesCages, lePere, lAube]
