// Who and what sits for the paintings, in the sculptor's clay.
import type { P3 } from '../corps/champ'
import { Depouille, FAUVE, teteDeCerf } from '../sculpture/betes'
import { ROYAL, ramure, VIRGINIE } from '../sculpture/bois'
import { main, plis, redingote, robe, THORAX, tete, type Visage, voile } from '../sculpture/gens'
import { arc, bruit, dalle, fut, Glaise, oeuf, os, patiner } from '../sculpture/glaise'
import { type Maille, type Matiere, matiere, placer, pose, reunir, tordre } from '../sculpture/maille'
import { ETOILE, manches } from '../sculpture/statues'

export const LINGE = matiere('#e0d8c4')
export const NOIR = matiere('#2c2a2c', { eclat: 0.03 })
export const POURPRE = matiere('#8a1c16', { eclat: 0.04 })
export const OR = matiere('#c89c38', { eclat: 0.9 })
export const peau = (couleur: string) => matiere(couleur, { eclat: 0.13 })
export const poil = (couleur: string) => matiere(couleur, { eclat: 0.07 })

export const EDMUND: Visage = {
  peau: peau('#cc9c78'),
  cheveux: poil('#5a4634'),
  coiffure: 'courte',
  barbe: true,
  maigre: 0.7,
  iris: matiere('#4a5458'),
}
export const MARGARET: Visage = {
  peau: peau('#e2bc9c'),
  cheveux: poil('#3e2618'),
  coiffure: 'chignon',
  femme: true,
  maigre: 0,
  iris: matiere('#4a3420'),
}
export const CRANE: Visage = {
  peau: peau('#d4b494'),
  cheveux: poil('#b8b4ac'),
  coiffure: 'longue',
  maigre: 1,
  iris: matiere('#d81c10'),
}
export const ELI: Visage = {
  peau: peau('#d0b09a'),
  cheveux: poil('#6a5648'),
  coiffure: 'rase',
  maigre: 0.6,
  iris: matiere('#30281e'),
}

/**
 * Runs `travail` on a fresh lump of `m`, then casts what lies between `min` and `max`. The
 * callback's result is ignored, so it must work on the `g` it is given, and the box must leave
 * room for whatever it adds.
 */
export function modeler(m: Matiere, min: P3, max: P3, cellule: number, travail: (g: Glaise) => void): Maille {
  const g = new Glaise(m)
  travail(g)
  return g.couler(min, max, cellule)
}

/**
 * The head is carved and given its patina facing straight ahead, and turned by `tour` only at the
 * end. `retouche` therefore works in the unturned frame, after the head is in place, and the box
 * fits whatever the turn.
 */
export function visage(v: Visage, tour: P3, cellule = 0.17, retouche?: (g: Glaise) => void): Maille {
  const face = modeler(v.peau, [-14, -33, -14], [14, 20, 16], cellule, g => {
    tete(g, v)
    retouche?.(g)
  })
  return placer(patiner(face, 0.04, 2), pose([0, 0, 0], tour))
}

/** Half a figure, under a head at the origin. */
export function torse(habiller: (g: Glaise) => void): Maille {
  // Painters flatter: the shoulders are narrower and more sloping than a tailor would have them.
  const corps = modeler(NOIR, [-34, -72, -18], [34, -4, 34], 0.42, habiller)
  // Both corrections grow with the distance from the middle: a point at x = 30 comes in to 25.05
  // and drops by 2.9, while one at x = 0 rises by 1.6. The squeeze keeps points in order up to |x|
  // of about 90, far beyond this box, so the cloth does not fold over itself.
  return tordre(corps, ([x, y, z]) => [x * (1 - 0.0055 * Math.abs(x)), y + 1.6 - 0.005 * x * x, z])
}

/** The right forearm across the body, its hand on the chest. */
export function mainAuCoeur(g: Glaise, drap: Matiere, chair: Matiere): void {
  // The sleeve stops at (−12.6, −44.6, 16.4), a little short of the hand's own frame; the linen
  // cuff, laid in that frame, covers the join. Move one and the other has to follow.
  g.en(drap).plus(1.5, os([-24, -54, 9, 5.4], [-12.6, -44.6, 16.4, 3.9]))
  g.dans(pose([-8, -41.6, 17], [0, 180, 58], 0.92), false, () => {
    g.en(LINGE).plus(0.2, os([0, -2.6, 0, 3.3], [0, -1.4, 0, 3.2]))
    main(g.en(chair), -1, 0.35)
  })
}

function etoileDOr(g: Glaise, en: P3, rayon: number): void {
  const branches = dalle(
    ETOILE.map(([x, y]) => [x * rayon, y * rayon]),
    0.35,
  )
  // Taking a cone away from the slab's field makes the star swell towards its middle: by 1 at the
  // centre, 0.5 at half the radius and nothing at `rayon`.
  g.dans(pose(en), false, () =>
    g.en(OR).plus(0.1, (x, y, z) => branches(x, y, z) - Math.max(0, 1 - Math.hypot(x, y) / rayon)),
  )
}

/** A priest's robe with a gold collar and the star. */
export function chasuble(g: Glaise): void {
  g.paire(() => {
    g.en(POURPRE)
      .plus(1, plis(THORAX, -12, -40, 2))
      .plus(4, arc([6, -17, -3, 4.6], [18, -25, -3, 6], [24, -44, -2, 7], [24, -66, 1, 7]))
    // The noise runs about six times slower along y than along x (0.06 against 0.35), which draws
    // it out into upright folds.
    g.relief((x, y, z) => 0.6 * bruit(x * 0.35, y * 0.06, z * 0.2))
    g.en(OR).plus(
      0.2,
      fut([-17, -2.6, 6.7, 6.2, 7.6], [-13.4, -2.4, 6.2, 6, 6.8]),
      arc([7, -16.6, 2, 0.45], [5.4, -25, 9.4, 0.45], [0, -31, 13, 0.45]),
    )
  })
  // Stands outside the mirrored pair because the star sits on the middle line and is needed once.
  etoileDOr(g, [0, -37, 14.4], 6)
}

/** A woman's bodice with puffed sleeves and a lace neckline. */
export function corsage(g: Glaise, soie: Matiere, dentelle: Matiere, chair: Matiere): void {
  g.paire(() => {
    // The whole bust is laid in flesh first. The silk and lace of the bodice are then only tints
    // on it, so its outline is that of the body; the sleeves alone add cloth.
    g.en(chair).plus(
      0,
      fut(
        [-60, -1, 11, 8, 9],
        [-48, -1, 12.4, 9, 10],
        [-35, -1.6, 15.4, 9, 13],
        [-25, -3, 15, 8, 9],
        [-19, -3.4, 9, 6, 6],
        [-14, -3.2, 4.6, 4.6, 4.4],
      ),
    )
    g.plus(3, os([4, -18, -3.6, 3], [14, -23.5, -3, 4]))
    // Zero along the neckline, a parabola that is lowest in the middle: y = −28.5 at x = 0 and
    // −25.3 at x = 10.
    const encolure = (x: number, y: number) => y + 28.5 - 0.032 * x * x
    // The silk goes on before the lace, which straddles its edge. The sine makes the band's
    // half-width swing between 1.3 and 2, and that gives the scallops.
    g.teinte(0.2, soie, encolure).teinte(
      0.25,
      dentelle,
      (x, y) => Math.abs(encolure(x, y)) - 1.3 - 0.7 * Math.abs(Math.sin(x * 1.5)),
    )
    const gigot = arc([17, -28, -3, 6.4], [20, -37, -2, 7], [20, -58, 2, 4])
    g.en(soie).plus(0.6, (x, y, z) => gigot(x, y, z) + 0.7 * bruit(x * 0.45, y * 0.1, z * 0.45))
    g.en(OR).plus(0.1, oeuf(0, -30.5, 10.6, 1.5, 1.9, 1))
    g.en(NOIR).plus(0.1, fut([-14.6, -3.1, 5.2, 5.2, 5.3], [-13.6, -3.1, 5.1, 5.1, 5.2]))
  })
}

/**
 * The casting box shared by the standing figures, in centimetres. Raised hands and hoods have to
 * fit under its top.
 */
const TOISE: [P3, P3] = [
  [-46, -4, -36],
  [46, 200, 46],
]

/** A robed figure on y = 0; `leve` holds its hands up. */
export function fidele(drap: Matiere, v: Visage, capuche: boolean, leve = false): Maille {
  return modeler(drap, ...TOISE, 1, g => {
    robe(g)
    g.paire(() => {
      // Lowered sleeves end at x = 4, so that with their mirror images they meet in front of the
      // body; raised ones end at (36, 152, 16).
      manches(g, leve ? [30, 126, 8] : [19, 114, 6], leve ? [36, 152, 16] : [4, 108, 19])
    })
    // Hands are modelled only when raised, 2 above the sleeve ends; the empty list skips them
    // otherwise. They are placed one by one instead of by the mirrored pair.
    for (const s of leve ? [1, -1] : [])
      g.dans(pose([s * 36, 154, 16]), false, () => main(g.en(v.peau), -s, 0.2))
    g.dans(pose([0, 163, 2], [capuche ? 16 : -4, 0, 0]), false, () => {
      if (capuche) voile(g.en(drap))
      tete(g, v)
    })
  })
}

/** A man in coat and trousers on y = 0, his eyes at 166; `coiffer` works in his head's frame. */
export function quidam(
  drap: Matiere,
  bas: Matiere,
  v: Visage,
  nuque = 0,
  coiffer?: (g: Glaise) => void,
): Maille {
  return modeler(drap, ...TOISE, 0.9, g => {
    // The coat is modelled about a head at the origin, so it is lifted to 166, the same height as
    // the head below.
    g.dans(pose([0, 166, 0]), false, () => redingote(g, drap, LINGE, null))
    g.paire(() => {
      g.en(bas)
        .plus(2, arc([9, 96, 0, 9.6], [10.5, 52, 2, 7], [11, 9, -1, 5.4]))
        .en(NOIR)
        .plus(1, oeuf(12, 4, 4, 5, 4.6, 13))
      g.en(drap).plus(
        2,
        plis(fut([74, -1, 20.5, 13, 13], [104, -1, 18, 11, 13]), 110, 70, 2),
        os([23, 104, 1, 5], [23, 88, 4, 4]),
      )
      // The hand is a plain oval from y = 73 to 87, and its top reaches into the sleeve's end.
      g.en(v.peau).plus(0.5, oeuf(23, 80, 5, 2.6, 7, 4))
    })
    // `nuque` bends the head forward or back and also tips it sideways by 0.7 of that: 10 gives
    // 10° and 7°. The head is modelled before `coiffer` runs, so a hat can be set on it.
    g.dans(pose([0, 166, 0], [nuque, 0, nuque * 0.7]), false, () => {
      tete(g, v)
      coiffer?.(g)
    })
  })
}

/** A stag's head on a neck, its occiput at the origin. */
export function hure(tour: P3): Maille {
  const g = new Depouille(FAUVE)
  const repere = pose([0, 0, 0], tour)
  // Only the head goes into the turned frame. The neck is laid outside it and stays upright
  // whatever `tour` is.
  g.plus(0, os([0, -2, 4, 6.4], [0, -20, 1, 6.4])).dans(repere, true, () => teteDeCerf(g))
  // The antlers follow the head's turn, leaning back 34° more. `setPosition` then replaces the
  // translation and leaves the rotation alone.
  const bois = placer(
    ramure(VIRGINIE, [3.4, 5.6, 6], 2.4, 1.1),
    pose([0, 0, 0], [tour[0] - 34, tour[1], tour[2]]).setPosition(0, -1.5, 1),
  )
  // The antlers join after the casting and the patina, so the box does not cut them and the patina
  // leaves them as they are.
  return reunir(patiner(g.couler([-26, -32, -14], [26, 22, 34], 0.3), 0.15, 2), bois)
}

/** A deer in profile, standing on y = 0, that has turned a man's face to the painter. */
export function biche(): Maille {
  const corps = modeler(FAUVE, [-70, -2, -24], [70, 140, 24], 0.9, g => {
    g.plus(
      8,
      oeuf(0, 80, 0, 44, 19, 15),
      oeuf(-28, 80, 0, 18, 23, 14),
      oeuf(34, 84, 0, 20, 19, 14),
      arc([-34, 88, 0, 13], [-46, 106, 4, 8.4], [-48, 122, 8, 6.4]),
    )
    // One pass for each side of the body. `pas` swings the legs of that side, and the feet by 1.4
    // times as much: the front foot stands at x = −34.6 on the near side and −19.2 on the far one,
    // which makes the stride.
    for (const [z, pas] of [
      [8, -4],
      [-8, 7],
    ]) {
      g.plus(
        4,
        os([-30, 70, z, 7], [-30 + pas, 38, z, 3], [-29 + pas * 1.4, 3, z, 2]),
        os([36, 78, z, 12], [34 + pas, 56, z, 6.4], [48 + pas, 38, z, 2.9], [45 + pas * 1.4, 3, z, 2]),
      )
    }
    g.plus(2, os([52, 92, 0, 3.4], [59, 78, 0, 2.4])).teinte(5, LINGE, oeuf(0, 58, 0, 30, 7, 20))
  })
  // The spread copies ELI with a paler skin and leaves the shared face untouched. Fur is packed
  // round the back of the head and down the neck to meet the body.
  const face = reunir(
    visage({ ...ELI, peau: peau('#e4cdb8') }, [0, 0, 0], 0.3, g =>
      g
        .en(FAUVE)
        .plus(1, oeuf(0, 0, -3.4, 9, 12.4, 8.4), os([0, -8, -3, 6.4], [3, -18, -6, 7], [9, -28, -14, 4])),
    ),
    ramure(ROYAL, [4, 8, 1], 2, 0.55),
  )
  // Antlers and face are already one mesh here, so they tilt and grow by 1.35 together. The body
  // alone gets this patina, as `visage` has given the face its own.
  return reunir(patiner(corps, 0.2, 6), placer(face, pose([-48, 130, 14], [0, 4, -9], 1.35)))
}

/** The thing itself: lobes of flesh with veins, about 45 cm round. */
export function coeur(): Maille {
  const chair = matiere('#8a241c', { eclat: 0.7 })
  return modeler(chair, [-56, -56, -44], [56, 74, 44], 0.7, g => {
    g.plus(9, oeuf(4, -6, 0, 31, 40, 28, [0, 0, 22]), oeuf(-20, 14, 4, 20), oeuf(20, 20, 0, 19))
    g.plus(
      5,
      arc([-6, 20, 6, 11], [-7, 42, 4, 10], [9, 52, -4, 9], [22, 34, -16, 8]),
      os([-22, 24, 0, 8], [-25, 44, -4, 6]),
    )
    g.plus(
      3,
      os([-3, 48, 2, 4], [-7, 64, 0, 3]),
      os([8, 52, -3, 4], [10, 66, -4, 3]),
      os([14, -20, 4, 18], [18, -38, 6, 9]),
    )
    // The absolute value of the noise is near zero only where the noise changes sign, and those
    // places form thin winding lines: the veins.
    const veine = (x: number, y: number, z: number) => Math.abs(bruit(x / 13, y / 20, z / 13))
    // The ridge starts where `veine` falls below 1/7 and rises to 1.6. The dark tint begins at
    // 0.08, where the ridge is already about 0.7 high, so each vein keeps a flesh-coloured flank.
    g.relief((x, y, z) => 1.6 * Math.max(0, 1 - 7 * veine(x, y, z)) + 1.2 * bruit(x / 6, y / 6, z / 6))
    g.teinte(0.06, matiere('#38101c', { eclat: 0.7 }), (x, y, z) => veine(x, y, z) - 0.08)
  })
}
