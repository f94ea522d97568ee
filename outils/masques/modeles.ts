// The six masks of the baptised. At ten metres a head is six pixels wide, so each is one outline and one
// pattern of light and dark: a white wedge, a crescent, a black head with a blade, a red one with a crown,
// a tall board, a star.
import { lerp, saturate, smoothstep } from '../../src/shared/maths'
import { type Couche, peindre, surBande, surPlaque, TEINTES } from './ecorce'
import { couture, dents, etoile, felure, loques, main, pointe, regard, suie, sur } from './pieces'
import {
  ajouter,
  arete,
  type Bord,
  bourrelet,
  ellipse,
  grossi,
  type Maille,
  mailler,
  miroir,
  nappe,
  type P3,
  type Plaque,
  polygone,
  sauf,
  somme,
  symetrique,
  trait,
  union,
  visage,
} from './taille'

const { abs, cos, hypot, max, sin, PI } = Math
const { ecorce, ocre, rouge, sang } = TEINTES

export interface Modele {
  /**
   * It seeds the random dashes in `peindre` and is written between quotes into the generated
   * source, so a new name gives a new picture and must hold no quote mark.
   */
  nom: string
  /** Above this only horns stand. */
  haut: number
  /**
   * Corners are in centimetres with y = 0 at the eyes; the generator turns y into y / 54 + 0.48
   * when it writes them out.
   */
  maille: Maille
  /**
   * One palette index for each pixel of a 256 by 256 picture, and the palette as a flat run of
   * red, green and blue.
   */
  image: ReturnType<typeof peindre>
}

/**
 * `lignes` is left out because `modele` fills it from `trous`, so a mask states its holes once.
 */
interface Dessin extends Omit<Plaque, 'lignes'> {
  haut: number
  /** Eyes and mouths. */
  trous: Bord[]
  /**
   * Painted in list order, so a later layer covers an earlier one. Those marked `pose` wait until
   * the holes have been blackened, which is how teeth can lie across a mouth.
   */
  couches: Couche[]
  /** Centimetres from one corner of the plate to the next. */
  pas: number
  /**
   * Meshes added to the plate after it is built. They are not passed to `peindre`: their colour
   * comes from the strips and rags that are in the picture of each mask.
   */
  pieces: Maille[]
}

/**
 * Turns one drawing into a mesh and its picture. Both are made from the same `cadre`, holes and
 * finished relief, so painted light and dirt fall where the carving really rises and sinks.
 */
function modele(nom: string, dessin: Dessin): Modele {
  const { haut, cadre, bord, trous, couches, pas, pieces } = dessin
  const trou = union(...trous)
  // Fields are above 0 inside a shape and below 0 outside. The rim drops by 0.7 at the outline and
  // is back to full height 0.7 further in; a hole sinks by up to 1.2, reached where its field is
  // 0.6.
  const relief: Bord = (x, y) =>
    dessin.relief(x, y) - 0.7 * smoothstep(0.7, 0, bord(x, y)) - 1.2 * smoothstep(-0.05, 0.6, trou(x, y))
  // `relief` has to follow the spread, or the raw relief of the drawing would replace the one with
  // sunken rim and holes. `surPlaque` clamps to `cadre`, so a corner outside the frame would only
  // repeat the pixels at its edge.
  const maille = mailler({ ...dessin, lignes: trous, relief }, pas, surPlaque(cadre))
  // `ajouter` changes `maille` in place; nothing it returns is used.
  for (const piece of pieces) ajouter(maille, piece)
  return { nom, haut, maille, image: peindre(nom, { bord, cadre, relief, trou, couches }) }
}

/**
 * Used both to mirror a piece and to make the two sides differ: with `long + s`, horns of 11
 * become 12 on one side and 10 on the other.
 */
const COTES = [1, -1]

/** Carved horns: of those who wear antlers they are broken off. */
const cornes = (x: number, y: number, long: number, z = -0.4) =>
  COTES.map(s =>
    pointe('bois', {
      pied: sur(s * x, y, z),
      vers: s * 30,
      long: long + s,
      large: 2.4,
      fort: 1,
      courbe: -s * 40,
    }),
  )

/** A deer's skull on a charred ground, with a man's teeth in it. */
function cerf(): Dessin {
  // Points are x, y pairs running from the crown down to the chin, with only the half where x is 0
  // or more written out.
  const crane = symetrique(
    0,
    10,
    3,
    10.6,
    6,
    9,
    6.8,
    5,
    8.8,
    2.6,
    8.6,
    -1.8,
    5.8,
    -4,
    4,
    -7,
    3.5,
    -11,
    0,
    -12.4,
  )
  // The plate is larger than the skull. What lies between the two is the charred ground: the soot
  // layer below uses `-crane`, which is above 0 just where the skull is not.
  const bord = union(crane, ellipse(0, -3, 7.3, 9.3))
  const orbites = miroir(polygone(2.5, -0.6, 3, 0.8, 5.4, 2.3, 6.8, 1.6, 6.5, -0.4, 4.6, -1.3))
  const naseaux = miroir(polygone(0.25, -5.6, 1.4, -7.4, 1.2, -8.4, 0.25, -8))
  const gueule = trait([1.5, 1.5], -2.5, -10.1, 0, -10.7, 2.5, -10.1)
  // The snout starts at y = 3, reaches its full 10.5 at y = -6.5 and fades out again between -9
  // and -14.4. On the midline at y = -1.75 the first factor is 4.75 / 9.5, so it stands out 5.25.
  // Sideways it falls to nothing at 4.3.
  const museau: Bord = (x, y) =>
    10.5 * saturate((3 - y) / 9.5) * smoothstep(-14.4, -9, y) * smoothstep(4.3, 0.5, abs(x))
  return {
    haut: 10.2,
    cadre: [-9, 10.8, 9, -12.6],
    bord,
    trous: [orbites, naseaux, gueule],
    relief: somme(
      (x, y) => 0.9 * smoothstep(-0.5, 0.9, crane(x, y)),
      museau,
      miroir(arete([0.9, 1.3], 2, 1.4, 5.2, 3.4, 7.8, 2.2)),
      miroir(arete([0.8, 1.2], 7.8, -0.9, 4.4, -2.8)),
    ),
    couches: [
      suie((x, y) => -crane(x, y), 0.2),
      suie(orbites, 0.4, 3.5),
      felure(0.3, 10.2, -0.3, 9.2, 0.4, 8.6),
      felure(5.6, 2.8, 5, 4.8, 5.6, 5.8, 4.4, 8.4),
      felure(0, -5.6, 0.15, -2, -0.1, 1.4),
      etoile(0, 6, 2.1),
      { ou: grossi(gueule, 0.35), teinte: sang, flou: 0.6 },
      ...dents([7, 1.2, 0.66], -3, -9.5, 0, -10.1, 3, -9.5),
      ...regard(4.2, 0.2),
      ...regard(-4.2, 0.2),
    ],
    pas: 0.76,
    pieces: [
      // The ears of a dead thing hang.
      ...COTES.map(s =>
        pointe('ecorce', {
          pied: sur(s * 5.8, 6.4, 0),
          vers: s * (74 + 8 * s),
          long: 12,
          large: 4,
          fort: 0.9,
          penche: -0.2,
          courbe: s * (85 + 15 * s),
          feuille: true,
        }),
      ),
      ...cornes(3.6, 9.6, 11),
      ...loques(6, [8, 12.5, 7, 11]),
    ],
  }
}

/** A moon that had its shadow burnt in, broke, and was sewn together again. It smiles. */
function lune(): Dessin {
  const disque = ellipse(0, 2, 14, 14.3)
  // Its upper corners at y = 17 lie beyond the top of the disc, 16.3, so the cut opens the rim
  // instead of leaving a hole inside it.
  const breche = polygone(-1.4, 17, 3.6, 17, 2.2, 13.4, 1.2, 11.6, 0.6, 13.6)
  // This soot covers the place of the small eye, so the pale ring around that eye has to come
  // later in `couches`.
  const ombre = ellipse(-4.6, 3.4, 6.2, 8)
  const grand = ellipse(4.6, 0.5, 2.5, 2.9, -0.2)
  const petit = ellipse(-3.7, 0.1, 1.5, 1.5)
  // Runs along the upper lip from one corner to the other, then back along the lower lip. The
  // corners, at -3 and -2.2, sit well above the middle at -6.7, and that makes the smile.
  const sourire = polygone(-8.8, -3, -4.6, -6, 0, -6.7, 5, -5.9, 10, -2.2, 6.6, -7.8, 0.4, -9.9, -5.6, -8.2)
  // Starts at the tip of the notch and wanders down towards the mouth. The black line and the
  // stitches both take this list, so they stay on the same path.
  const cassure = [1.2, 11.8, 0.2, 9, 1.3, 6.2, 0.1, 3.4, 0.5, -0.5, -0.2, -5.4]
  return {
    haut: 16.2,
    cadre: [-14.2, 16.5, 14.2, -12.5],
    bord: sauf(disque, breche),
    trous: [grand, petit, sourire],
    relief: somme(
      bourrelet(grossi(disque, -2.2), 0.7, 1.4),
      bourrelet(grand, 0.8, 1.2),
      bourrelet(petit, 0.8, 1.2),
      bourrelet(sourire, 0.6, 1.2),
    ),
    couches: [
      suie(ombre, 0.7, 2),
      suie(grossi(grand, 0.1), 0.6, 3.5),
      { ou: sauf(grossi(petit, 0.75), petit), teinte: ecorce, coule: 3 },
      { ou: trait([0.7, 0.4], ...cassure), teinte: TEINTES.noir },
      felure(13.4, 6, 10.6, 5.4, 9.4, 3.8, 7.2, 2.4),
      couture([8, 2.6], ocre, ...cassure),
      ...dents([13, 1.5, 0.9], -7.4, -4.1, -4.6, -6.1, 0, -6.8, 5, -6, 8.4, -3.6),
      ...dents([9, 1.1, 0.8], 6, -7.9, 0.4, -9.8, -5.4, -8.2),
      ...regard(4, 0.1),
    ],
    pas: 1.02,
    pieces: [...cornes(6, 13.4, 9), ...loques(9, [6, 11, 13, 8, 10])],
  }
}

/** A crow: all soot, hackles raised, and a blade of bone that has been dipped. */
function corbeau(): Dessin {
  const yeux = miroir(polygone(2.5, -0.5, 2.9, 0.7, 6, 1.9, 6, 0, 4.4, -1.1))
  /** Along the beak: height and depth of its ridge, half its width, and how far its edges lie under the ridge. */
  const bec = [
    [4.4, 1.4, 0.5, 0.6],
    [2.2, 3.6, 1.9, 2.8],
    [-0.8, 7, 2.7, 6.2],
    [-3.2, 11, 2.7, 8.6],
    [-5.6, 14.4, 1.9, 4.6],
    [-8, 16.4, 0.9, 1.7],
    [-10.3, 17, 0, 0],
  ]
  // Five points across for each row, falling away from the ridge. The row at 2.2 has its edges at
  // x = ±1.9 and depth 3.6 - 2.8 = 0.8, counted from the face at eye level. The last row has no
  // width and no drop, so its five points meet in the tip.
  const rangs = bec.map(([y, z, demi, bas]) =>
    [-1, -0.6, 0, 0.6, 1].map((k): P3 => [k * demi, y, visage(0, 0) + z - bas * abs(k) ** 1.6]),
  )
  // Half the width hidden by the beak at height `y`, plus 0.15. At y = 0.7, halfway between the
  // rows at 2.2 and -0.8, that is 2.3 + 0.15 = 2.45. The search needs the rows of `bec` to go from
  // high to low.
  const couvert = (y: number) => {
    const i = bec.findIndex(([ici]) => ici <= y)
    // Covers heights from 2.2 up, where the index is 0 or 1, and those below the tip, where it is
    // -1; it also keeps `bec[i - 1]` within the list.
    if (i < 2) return 0
    return 0.15 + lerp(bec[i][2], bec[i - 1][2], (y - bec[i][0]) / (bec[i - 1][0] - bec[i][0]))
  }
  // Shingles, each over the root of the next, sweeping down to the shoulders.
  const plumes = [14, 32, 50, 68, 88, 108, 128].flatMap((degres, n) =>
    COTES.map(s => {
      // Counted from the top of the head, so sine gives x and cosine gives y: 14 degrees puts a
      // root near (1.4, 6.9), 128 degrees near (4.7, -4.9). Each step down also sets the root 0.12
      // further back.
      const a = (degres * PI) / 180
      return pointe('brule', {
        pied: sur(s * 5.9 * sin(a), 7.4 * cos(a) - 0.3, 0.3 - 0.12 * n),
        vers: s * (24 + 17 * n + 14 * main(n + s)),
        long: (n === 6 ? 5.5 : 7.5) + 3 * main(3 * n + s),
        large: 4.4,
        fort: 0.7,
        penche: -0.3,
        courbe: s * (n < 2 ? 15 : 45),
      })
    }),
  )
  // The soot over the whole plate must stay first in `couches`, since the pale rings and grey
  // strokes are painted on top of it.
  return {
    haut: 13,
    cadre: [-7.8, 9.8, 7.8, -12.6],
    bord: symetrique(0, 9.4, 3.4, 8.4, 6.2, 6, 7.5, 2.2, 7.3, -2.4, 6, -7, 3.6, -11, 0, -12.3),
    trous: [yeux],
    relief: somme(bourrelet(yeux, 0.7, 1.1), miroir(arete([1.3, 1.4], 1.6, 1.2, 6.6, 3.4))),
    couvert,
    couches: [
      suie(() => 1, 0.1),
      { ou: grossi(yeux, 0.7), teinte: ecorce, coule: 6 },
      ...[0, 1, 2].map(n => ({
        ou: miroir(trait([0.5, 0.1], 0.3, 4.4 + 1.4 * n, 3.8 - n, 6.2 + 1.1 * n)),
        teinte: TEINTES.gris,
      })),
      ...regard(4.1, 0.1),
      ...regard(-4.1, 0.1),
    ],
    pas: 0.76,
    pieces: [
      nappe(rangs, surBande('os')),
      ...plumes,
      ...cornes(2.4, 10.4, 11),
      ...loques(5.5, [11, 7, 13, 9]),
    ],
  }
}

/** The flayed king: ochre to the bone, no lips, a crown of stakes. */
function roi(): Dessin {
  const yeux = miroir(polygone(1.5, -0.4, 3, 0.8, 5.9, 1.7, 5.3, -0.5, 3.4, -1.1))
  const nez = symetrique(0, -1.6, 1.2, -4, 0.6, -4.5, 0, -4.1)
  const rictus = symetrique(0, -6, 3.4, -5.6, 6.3, -3.6, 5.5, -7.6, 3, -10, 0, -10.5)
  // One stake for each x. The roots follow a shallow arch, 5.8 high in the middle and about 4.7 at
  // x = 6. Outer stakes lean out more, 37 degrees at the ends, and curve back the other way; the
  // middle two are 6 longer.
  const pieux = [-6, -3.8, -1.3, 1.3, 3.8, 6].map((x, n) =>
    pointe('ecorce', {
      pied: sur(x, 5.8 - 0.03 * x * x, 0.9),
      vers: 6.2 * x,
      long: 11 + 3 * main(n + 2) + (abs(x) < 2 ? 6 : 0),
      large: 4.2,
      fort: 1.2,
      courbe: -3.5 * x,
    }),
  )
  // The ochre field is above 0 below a line at y = 4.2 that rises slightly to the sides, about 4.7
  // at x = 7, so the forehead above it keeps its bark.
  return {
    haut: 18,
    cadre: [-8.2, 7.8, 8.2, -12.6],
    bord: symetrique(0, 7.4, 4.2, 7.4, 7.2, 5.6, 7.4, 1.4, 8, -2.4, 7, -7.4, 4.2, -11.4, 0, -12.4),
    trous: [yeux, nez, rictus],
    relief: somme(
      miroir(arete([1.6, 1.4], 0.9, 1.2, 3.4, 2.3, 6.6, 3.2)),
      miroir(arete([1.2, 1.5], 2.8, -3.2, 6.6, -1.8)),
      arete([0.8, 1.1], 0, 1, 0, -1.4),
      bourrelet(rictus, 0.6, 1),
    ),
    couches: [
      { ou: (x, y) => 4.2 - y + 0.01 * x * x, teinte: ocre, flou: 0.3, force: 0.96 },
      ...[0, 1, 2].map(n => ({
        ou: miroir(trait([0.35, 0.1], 1.7 + 1.5 * n, -1.8, 2.2 + 1.3 * n, -5)),
        teinte: sang,
      })),
      suie(grossi(yeux, 0.2), 0.7, 2),
      felure(0.4, 1.4, 0.7, 4),
      felure(-0.5, 1.4, -0.9, 3.8),
      ...dents([10, 2, 0.95], -5.8, -4.4, -3.4, -5.9, 0, -6.3, 3.4, -5.9, 5.8, -4.4),
      ...dents([9, 1.7, 0.9], 5.3, -7.4, 3, -9.7, 0, -10.2, -3, -9.7, -5.3, -7.4),
      {
        ou: trait([0.9, 0.9], -7.4, 3.9, -3.6, 4.6, 0, 4.8, 3.6, 4.6, 7.4, 3.9),
        teinte: TEINTES.bois,
        pose: true,
      },
      couture([13, 0.8], TEINTES.brun, -7.4, 3.9, -3.6, 4.6, 0, 4.8, 3.6, 4.6, 7.4, 3.9),
      ...regard(3.4, 0),
      ...regard(-3.4, 0),
    ],
    pas: 0.7,
    pieces: [...pieux, ...loques(7, [9, 6, 13, 8, 11])],
  }
}

/** A slab ripped from the trunk, and the scream that was found in it. */
function planche(): Dessin {
  // The splintered top edge as x, y pairs from left to right, not the number returned as `haut`.
  // `bord` goes on from its last point down the right side and back up the left, so the direction
  // matters.
  const haut = [-6.6, 16, -5.6, 21, -4, 18.4, -2.4, 24.5, -0.4, 20, 1.6, 23, 3, 19, 5, 21.4, 6.6, 14]
  const yeux = union(
    polygone(1.4, 2.9, 3.2, 2.4, 5.4, -0.4, 5.2, -2.8, 3, -1.8, 1.6, 0.2),
    polygone(-1.3, 3.6, -3.4, 2.8, -5.3, 0.2, -5.4, -2, -3.2, -1.7, -1.5, 0.4),
  )
  // The ridge, the hole and the blood follow this shape by themselves, but the rows of teeth have
  // their own coordinates and must be moved by hand with it.
  const cri = polygone(-1.1, -3, 1, -2.8, 2.5, -5.2, 3.1, -9.4, 2, -11.5, -1.6, -11.6, -2.9, -9.8, -2.3, -5.4)
  // The frame reads left, top, right, bottom. It reaches just past the tallest splinter at 24.5
  // and the chin at -12.6, and has to grow if either does.
  return {
    haut: 23.4,
    cadre: [-7.8, 24.8, 7.8, -12.8],
    bord: polygone(...haut, 7.5, 5, 7.3, -4, 6, -12.2, 0, -12.6, -5.8, -12.2, -7.2, -4, -7.5, 5),
    trous: [yeux, cri],
    relief: somme(
      bourrelet(cri, 0.9, 1.2),
      miroir(arete([1.2, 1.3], 0.9, 4.8, 3.6, 3.8, 6.4, 0.6)),
      // It stands up straight where the head falls away.
      (x, y) => (visage(0, 2) - visage(0, y)) * 0.7 + 0.25 * sin(x * 1.5 + 0.3 * sin(y * 0.4)),
    ),
    couches: [
      suie(grossi(yeux, 0.1), 0.5, 9),
      { ou: grossi(cri, 0.35), teinte: sang, flou: 0.6, coule: 2 },
      ...[0, 1].map(n => felure(0, 7 + 1.5 * n, 2.2, 6.6 + 1.5 * n, 5 - n, 4.8 + 2 * n)),
      ...[0, 1].map(n => felure(0, 7 + 1.5 * n, -2.2, 6.7 + 1.5 * n, n - 5, 5 + 2 * n)),
      felure(-4, 18.6, -4.2, 15, -3.7, 11.5),
      felure(3, 19.2, 3.4, 16, 3.1, 13),
      etoile(-0.2, 15.4, 2.5),
      ...dents([4, 1.5, 0.6], -1.9, -4.4, -1, -3.1, 1, -3, 1.9, -4.2),
      ...dents([5, 1.3, 0.6], 2.6, -10.2, 1.8, -11.3, -1.5, -11.4, -2.5, -10.2),
    ],
    pas: 0.86,
    pieces: [...cornes(4.6, 18.5, 9, 3), ...loques(9.5, [13, 8, 11, 6.5, 12])],
  }
}

/** The star itself: its face is all eyes, and its mouth has been sewn. */
function astre(): Dessin {
  // Polar coordinates about (0, 2.2), with 0 degrees straight up and 90 towards positive x:
  // `rayon(90, 10)` is (10, 2.2). The pair is spread into flat point lists.
  const rayon = (degres: number, r: number) => [
    r * sin((degres * PI) / 180),
    2.2 + r * cos((degres * PI) / 180),
  ]
  const pointes = [
    [2, 21],
    [70, 17],
    [141, 18.6],
    [219, 18.6],
    [289, 17],
  ]
  // Entry n is the valley that follows point n around the star, so both lists need the same length
  // and order. The one at 180 degrees reaches out to 11.4, down to y = -9.2, to leave room for the
  // mouth at -7.6.
  const creux = [
    [36, 7.4],
    [108, 7.8],
    [180, 11.4],
    [252, 7.8],
    [325, 7.4],
  ]
  const bord = polygone(
    ...pointes.flatMap(([a, r], n) => [...rayon(a, r), ...rayon(creux[n][0], creux[n][1])]),
  )
  // Centre and radius of each eye. Order counts: the first three get pale rims and `regard`, the
  // rest ochre rims, through the slices below.
  const yeux = [
    [3.3, 0, 1.5],
    [-3.3, 0, 1.5],
    [0, 4, 1.75],
    [4.2, 4, 0.9],
    [-4.1, 4.2, 0.8],
    [3.9, -3.5, 0.8],
    [-4, -3.4, 0.9],
  ]
  const trous = yeux.map(([x, y, r]) => ellipse(x, y, r, 0.85 * r))
  const face = ellipse(0, 0.9, 6.4, 6.2)
  // It is not among `trous`, so this mouth is only painted and the relief does not sink there.
  const bouche = [-4, -7.6, -2, -6.7, 0, -6.5, 2, -6.7, 4, -7.6]
  // The arms take the highest ridge instead of a sum, so ridges that overlap near the middle do
  // not pile up. The second term bends the arms forward: 17 from the centre adds 0.45 * 10 = 4.5.
  return {
    haut: 21,
    cadre: [-16.4, 23.2, 16.4, -12.5],
    bord,
    trous,
    relief: somme(
      (x, y) => max(...pointes.map(([a, r]) => arete([1.3, 3], ...rayon(a, 8), ...rayon(a, r - 2))(x, y))),
      (x, y) => 0.45 * max(0, hypot(x, y - 2.2) - 7),
    ),
    couches: [
      { ou: (x, y) => 14 - hypot(x, y - 2), teinte: TEINTES.paille, flou: 4, force: 0.8 },
      ...pointes.map(([a, r]) => ({
        ou: trait([1, 0.1], ...rayon(a, 6), ...rayon(a, r - 3)),
        teinte: rouge,
      })),
      suie(face, 1, 2),
      { ou: grossi(union(...trous.slice(3)), 0.45), teinte: ocre, coule: 2 },
      { ou: grossi(union(...trous.slice(0, 3)), 0.55), teinte: ecorce, coule: 1.6 },
      { ou: trait([0.7, 0.7], ...bouche), teinte: TEINTES.noir, coule: 2 },
      couture([7, 2], ocre, ...bouche),
      ...yeux.slice(0, 3).flatMap(([x, y]) => regard(x, y)),
    ],
    pas: 0.88,
    pieces: [
      ...[36, 108, 252, 325].map(a => {
        // These are the angles of the valleys, without the one under the mouth. At 6.8 the roots
        // lie inside the outline, whose valleys there are at 7.4 or 7.8, so no gap shows.
        const [x, y] = rayon(a, 6.8)
        return pointe('brule', { pied: sur(x, y, -0.6), vers: a, long: 6.5, large: 2.2, fort: 0.7 })
      }),
      ...loques(6, [7, 13, 9, 11], -8),
    ],
  }
}

/**
 * The place in the list gives the name, `s1` for `cerf` to `s6` for `astre`. As the name seeds the
 * picture, changing the order renames masks and repaints their dashes; a new one belongs at the
 * end.
 */
export const MODELES = (): Modele[] =>
  [cerf, lune, corbeau, roi, planche, astre].map((dessin, n) => modele(`s${n + 1}`, dessin()))
