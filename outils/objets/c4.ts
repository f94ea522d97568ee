// The army's demolition charge: three wrapped blocks taped together, a receiver on top, wired to two blasting caps.
// It lies with its top towards +z, and measures 0.28 × 0.16 × 0.06 m.

import {
  assembleItem,
  chamferedSlab,
  discBands,
  extrudeOutline,
  fillBox,
  ItemAtlas,
  itemPart,
  jitterVertices,
  latheAlong,
  METAL_PALETTES,
  noiseRamp,
  rodBetween,
  roundedRectPoints,
  rowBands,
  small,
  toBorder,
  tones,
  tubeAlongCurve,
  valueNoise,
} from '../../src/props/items/kit'
import type { InventoryItemModel, ItemPart, Noise, Painter, Triple } from '../../src/props/items/types'

/**
 * Each entry is left, top, width and height in pixels on the 256-pixel sheet. The rectangles must
 * not overlap. Parts and painting calls find each other only by these names, so a renamed region
 * has to change in both.
 */
const REGIONS = {
  bloc0: [0, 0, 256, 48],
  bloc1: [0, 48, 256, 48],
  bloc2: [0, 96, 256, 48],
  flanc: [0, 144, 256, 32],
  facade: [0, 176, 80, 48],
  boitier: [80, 176, 48, 16],
  ruban: [80, 192, 48, 32],
  bout: [128, 176, 48, 32],
  pate: [176, 176, 32, 32],
  alu: [208, 176, 32, 8],
  rouge: [208, 184, 32, 8],
  bleu: [208, 192, 32, 8],
  temoin: [240, 176, 16, 16],
} as const

const OLIVE = { sombre: '#2c3420', moyen: '#46522e', clair: '#66744a' }
const [JAUNE, NOIR] = ['#dcc050', '#17171a']
/**
 * The blocks lie 0.053 apart and are 0.052 wide, which leaves a gap of 1 mm between neighbours.
 */
const BLOC = { demiLongueur: 0.14, largeur: 0.052, hauteur: 0.038 }
/** Each block's place across, and how much shorter it is at either end: they were stacked by hand. */
const BLOCS = [
  { y: -0.053, gauche: 0.004, droite: 0 },
  { y: 0, gauche: 0, droite: 0.007 },
  { y: 0.053, gauche: 0.006, droite: 0.002 },
]
const RUBANS = [-0.098, 0.098]
/**
 * Height of the blocks' upper side, 0.039. They start at 0.001 so that the tape, which starts at
 * 0, can pass beneath them.
 */
const DESSUS = 0.001 + BLOC.hauteur
// biome-ignore format: a drawing
const FIL_ROUGE: Triple[] = [
  [0.018, 0.012, 0.048], [0.034, 0.02, 0.055], [0.05, 0.036, 0.048], [0.04, 0.058, 0.042],
  [0.022, 0.066, 0.044], [0.03, 0.054, 0.053], [0.05, 0.052, 0.054],
]
// biome-ignore format: a drawing
const FIL_BLEU: Triple[] = [
  [0.018, -0.01, 0.048], [0.03, -0.014, 0.052], [0.04, -0.02, 0.043], [0.028, -0.018, 0.041],
  [0.03, -0.002, 0.048], [0.05, 0, 0.054],
]

export function chargesC4(): InventoryItemModel {
  const atlas = new ItemAtlas(256, REGIONS, 271)
  const bruit = valueNoise(271, 6)
  const pieces = [
    ...blocs(),
    ...RUBANS.map(ruban),
    ...recepteur(),
    ...amorce(FIL_ROUGE, 'rouge'),
    ...amorce(FIL_BLEU, 'bleu'),
  ]
  peindreBlocs(atlas, bruit)
  peindreRecepteur(atlas, bruit)
  return assembleItem('C4 Charges', [[pieces, atlas]], { vue: [-42, 14, -4] })
}

/**
 * The stacking offsets cut into the full length: the first block runs from 0.004 - 0.14 = -0.136
 * to 0.14, the last from -0.134 to 0.138.
 */
function blocs(): ItemPart[] {
  return BLOCS.map(({ y, gauche, droite }, k) => {
    const [x, dy] = [BLOC.demiLongueur, BLOC.largeur / 2]
    const bloc = chamferedSlab(gauche - x, x - droite, y - dy, y + dy, 0.001, DESSUS, 0.004)
    // The region's name comes from the index, so a fourth block needs a `bloc3` in REGIONS as
    // well.
    return itemPart(bloc, { R: `bloc${k}`, L: 'flanc', top: 'flanc', end: 'bout', murs: true })
  })
}

/**
 * The outline is drawn as height by width, drawn in by `jeu` on all sides. The outer one reaches
 * 0.04 high and 0.08 across, 1 mm beyond the blocks; the inner one, 2 mm smaller, ends 1 mm inside
 * them, so no slit shows between tape and wrapper.
 */
function ruban(x: number): ItemPart {
  const tour = (jeu: number) => roundedRectPoints(jeu, jeu - 0.08, DESSUS + 0.001 - jeu, 0.08 - jeu, 0.005, 1)
  // The quarter turn makes the outline's first coordinate the height and lays the extrusion, 26 mm
  // wide, along x.
  return itemPart(
    extrudeOutline(tour(0), -0.013, 0.013, 0, [tour(0.002)])
      .rotateY(-Math.PI / 2)
      .translate(x, 0, 0),
    'ruban',
  )
}

/**
 * Parts are sunk into what carries them: the box starts 1 mm under the blocks' top, the lamp 1 mm
 * under the lid at 0.057. Moving one alone opens a gap.
 */
function recepteur(): ItemPart[] {
  // The terminals start 2 mm inside the box and end at x = 0.019. The wires begin at x = 0.018
  // with the same y and height, hence inside them; the first points of FIL_ROUGE and FIL_BLEU must
  // follow any change here.
  const borne = (y: number) => itemPart(rodBetween([0.012, y, 0.048], [0.019, y, 0.048], 0.003), 'alu')
  return [
    itemPart(chamferedSlab(-0.072, 0.014, -0.026, 0.026, DESSUS - 0.001, 0.057, 0.0025), {
      R: 'facade',
      side: 'boitier',
      murs: true,
    }),
    itemPart(
      latheAlong(
        [
          [0.056, 0.0042],
          [0.0585, 0.004],
          [0.06, 0.002],
        ],
        { axe: 'z', at: [0.002, 0.014, 0] },
      ),
      'temoin',
    ),
    ...[-0.01, 0.012].map(borne),
    itemPart(rodBetween([-0.064, 0.025, 0.05], [-0.064, 0.034, 0.05], 0.0036), 'boitier'),
    itemPart(rodBetween([-0.064, 0.034, 0.05], [-0.066, 0.077, 0.053], 0.0014, 5), 'alu'),
  ]
}

/** A wire, and the cap at its end, pushed aslant into putty where the wrapper is slit. */
function amorce(fil: Triple[], couleur: string): ItemPart[] {
  // The wire's last point is where the cap begins, so the list must not be empty.
  const [x, y, z] = fil.at(-1)!
  // The putty sits where the cap goes in. From z = 0.054 the cap drops 0.017 over 0.023, and so
  // passes the blocks' top at 0.039 about 0.0203 along, next to the putty's middle at 0.02.
  const motte = latheAlong(
    [
      [-0.001, 0.012, 0.009],
      [0.002, 0.01, 0.007],
      [0.0035, 0.005, 0.004],
    ],
    { axe: 'z', at: [x + 0.02, y, DESSUS] },
  )
  // `couleur` is the name of a region, not a colour value.
  return [
    itemPart(tubeAlongCurve(fil, 0.0015, { k: 20 }), couleur),
    itemPart(rodBetween([x, y, z], [x + 0.023, y, DESSUS - 0.002], 0.0034), 'alu'),
    itemPart(jitterVertices(motte, 0.0008, 9), 'pate'),
  ]
}

function peindreBlocs(atlas: ItemAtlas, bruit: Noise): void {
  const film =
    (decalage: number): Painter =>
    (u, v) => {
      // A crease is drawn where the noise passes close to 0.5, which gives thin winding lines
      // instead of patches.
      const pli = Math.abs(bruit(2.5 * u + decalage, 0.5 * v + u) - 0.5) < 0.018
      if (pli || v < 0.08) return OLIVE.clair
      return tones(OLIVE.sombre, OLIVE.moyen, v > 0.9 ? 0 : 0.5 + 0.6 * bruit(2 * u + decalage, v), 3)
    }
  for (const k of BLOCS.keys()) atlas.paint(`bloc${k}`, film(3 * k), 4)
  atlas.lettres('bloc0', 'COMP C-4', 0.5, 0.42, { couleur: JAUNE, ech: 3 })
  atlas.lettres('bloc0', '1 1/4 LBS  LOT 93-0417', 0.5, 0.8, small(JAUNE))
  atlas.lettres('bloc2', 'CHARGE', 0.43, 0.38, { couleur: JAUNE })
  atlas.lettres('bloc2', 'DEMOLITION', 0.43, 0.62, { couleur: JAUNE })
  atlas.paint('flanc', film(9), 4)
  atlas.lettres('flanc', 'HIGH EXPLOSIVE', 0.5, 0.5, { couleur: JAUNE, gras: true, espace: 2 })
  for (const region of ['bloc0', 'bloc2', 'flanc']) {
    // Wears off the lettering alone: the yellow has a red value of 220, the lightest olive only
    // 102. It must therefore run after the letters are written; `bloc1` has none and is left out.
    atlas.retouche(region, ([rouge], u, v) =>
      rouge > 180 && bruit(24 * u, 6 * v) > 0.86 ? OLIVE.clair : null,
    )
  }
  atlas.tache('flanc', 0.06, 1, 0.05, METAL_PALETTES.boue)
  // The wrapper is folded over the ends as on a parcel.
  atlas.paint(
    'bout',
    (u, v) => (Math.abs(u - 0.5) > Math.abs(v - 0.5) + 0.12 ? OLIVE.sombre : OLIVE.moyen),
    4,
  )
  // The dark folds come to a point at 0.38 and 0.62 at half height, and this line joins the two
  // points.
  atlas.filet('bout', OLIVE.clair, 0.38, 0.62, 0.5)
  atlas.paint('pate', noiseRamp('#c4bca4', '#ece6d2', bruit, 1, 3), 3)
  atlas.paint(
    'ruban',
    (u, v) => (u < 0.05 || u > 0.95 ? '#3c3c42' : tones(NOIR, '#303036', bruit(0.3 * u, 3 * v), 2)),
    3,
  )
}

function peindreRecepteur(atlas: ItemAtlas, bruit: Noise): void {
  atlas.paint(
    'facade',
    (u, v) => (toBorder(u, v) < 0.05 ? '#6a6e76' : tones('#222428', '#34363c', bruit(u, v), 2)),
    4,
  )
  // Both fields have to be there before the text that stands on them. Their sizes are in pixels of
  // the 80 × 48 region and do not grow with it.
  atlas.draw('facade', (g, X, Y) => {
    fillBox(g, '#1a0504', Math.round(X(0.1)), Math.round(Y(0.16)), 49, 19)
    fillBox(g, JAUNE, Math.round(X(0.1)), Math.round(Y(0.66)), 63, 9)
  })
  atlas.lettres('facade', 'CH 3', 0.42, 0.38, { couleur: '#ff4428', ech: 2 })
  atlas.lettres('facade', 'REMOTE RECEIVER', 0.5, 0.78, small(NOIR))
  atlas.paint('boitier', rowBands(['#50545e', '#24262a'], [3]), 4)
  atlas.paint('temoin', discBands(0.4, 0.4, ['#ffb090', '#e82010'], [0.18]))
  atlas.paint('alu', rowBands(['#e4e6e8', '#a0a4ac', '#5a5e66'], [2, 6]), 3)
  atlas.paint('rouge', '#d02818', 8)
  atlas.paint('bleu', '#3868c8', 8)
}
