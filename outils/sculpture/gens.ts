// People for the statues and the portraits: a head about the origin at its eyes' level, hands, a coat, a robe.
import { smoothstep } from '../../src/shared/maths'
import type { Champ } from '../corps/champ'
import { arc, bruit, fut, type Glaise, oeuf, os } from './glaise'
import { type Matiere, matiere, meler } from './maille'

export interface Visage {
  peau: Matiere
  cheveux: Matiere
  coiffure: 'courte' | 'longue' | 'chignon' | 'rase'
  femme?: boolean
  barbe?: boolean
  /** From 0, full cheeks, to 1. */
  maigre?: number
  /**
   * Left out, the eyeball takes the lid's colour, as on the stone heads.
   */
  iris?: Matiere
  /** Lids shut. */
  dort?: boolean
}

const ROUGE = matiere('#a8483c', { eclat: 0.3 })
const CERNE = matiere('#4a3030')
const BLANC = matiere('#cfc2ac', { eclat: 0.6 })
const PUPILLE = matiere('#0c0806', { eclat: 1 })

/**
 * Order counts here: a stain colours only the clay laid before it, and later clay covers it. `en`
 * also outlasts the call, so the caller must choose its material again before adding more.
 */
export function tete(g: Glaise, v: Visage): void {
  const { peau, maigre = 0.3 } = v
  const f = v.femme ? 1 : 0
  // Only the +x half is described: the mirror folds x to its absolute value, and lumps centred on
  // x 0 simply straddle the middle.
  g.paire(() => {
    g.en(peau).plus(
      2,
      oeuf(0, 3, -0.8, 7.3, 7.8, 9.4),
      os([0, -4, -2, 5.3 - 0.7 * f], [0, -16, -3.4, 5.6 - 0.9 * f]),
    )
    // Sections climb from the chin to the brow. At the chin the front lies at z 6 + 1.5 = 7.5, and
    // `f` lifts that section from y −11.3 to −10.7.
    g.plus(
      1.6,
      fut(
        [-11.3 + 0.6 * f, 6, 1.6, 1.6, 1.5],
        [-9.6, 4.4, 3.9 - 0.8 * f, 4, 3.9],
        [-6.5, 3, 5.8 - 0.6 * f, 5, 5.6],
        [-2.5, 2.6, 6.7 - 0.2 * f, 5, 5.7, 2.4],
        [2.5, 2.6, 6.5, 5, 6, 2.5],
        [6, 2, 5.4, 4, 5.4],
      ),
    )
    g.plus(1.4, oeuf(4.3, -2.6, 5.7, 2, 1.5, 2), oeuf(0, -9.7 + 0.4 * f, 7.3, 2 - 0.4 * f, 1.4, 1.4))
    // `maigre` moves the cutter without resizing it: from x 7.3, z 7.6 at 0 to x 6.1, z 6.6 at 1,
    // deeper into the cheek.
    g.moins(2, oeuf(7.3 - 1.2 * maigre, -6, 7.6 - maigre, 1.4, 2, 1.6))
    // The sockets must be cut before `yeux` fills them. They reach back to z 7.3 and the eyeballs
    // come forward to 7.8, so a later cut would shave the eyes.
    g.moins(1.3, oeuf(3.1, 0.1, 9, 2, 1.1, 1.7))
    g.plus(
      1,
      arc([1, 1.6, 8.3, 0.6 - 0.3 * f], [3.2, 2, 7.8, 0.65 - 0.3 * f], [5.2, 1.4, 6.2, 0.5 - 0.2 * f]),
    )
    g.plus(0.8, os([0, 0.8, 8.2, 0.55], [0, -3.2, 10.3 - 0.5 * f, 0.85 - 0.1 * f])).plus(
      0.45,
      oeuf(1.1 - 0.15 * f, -3.8, 9, 0.8, 0.65, 0.9),
    )
    g.plus(0.6, oeuf(7.2, -1.2, -0.4, 0.7, 2.8, 1.6, [-12, -20, 0]))
    // A stain leaves the shape alone. It is at half strength on the outline of its shape and fades
    // out 2.2 beyond.
    g.teinte(
      2.2,
      meler(peau, ROUGE, 0.3),
      oeuf(4.2, -3.6, 7, 1.4),
      oeuf(0, -3.4, 10.4, 0.6),
      oeuf(7.6, -1, 0, 1.5),
    )
    g.teinte(0.9, meler(peau, CERNE, 0.2 + 0.4 * maigre), oeuf(2.9, -0.2, 7.6, 1.9, 1.3, 1.5))
    g.en(meler(peau, ROUGE, 0.4 + 0.25 * f)).plus(
      0.45,
      arc([0, -6.05, 8.6, 0.45], [0.8, -6, 8.5, 0.45], [2.2, -6.6, 7.6, 0.2]),
      oeuf(0, -7.05, 8.3, 1.6, 0.5 + 0.08 * f, 0.7),
    )
    // Carved once both lips are there, since the slit at y −6.55 runs between them, at −6 and
    // −7.05.
    g.creux(
      0.15,
      CERNE,
      arc([0, -6.55, 9.05, 0.14], [1.1, -6.55, 8.7, 0.14], [2.4, -6.7, 7.8, 0.14]),
      oeuf(0.8, -4.35, 9.4, 0.4, 0.25, 0.45),
    )
    yeux(g, v)
    g.teinte(
      0.25,
      meler(v.cheveux, CERNE, 0.4),
      arc([1.3, 1.5, 8.8, 0.4 - 0.2 * f], [3.3, 2, 8.4, 0.5 - 0.2 * f], [5.3, 1.4, 6.8, 0.25]),
    )
  })
  // Even 'rase' needs a hair colour: the brows above are stained with it.
  if (v.coiffure !== 'rase') cheveux(g, v)
  if (v.barbe) barbe(g, v.cheveux)
}

/**
 * Models one eye at +x and relies on the caller's `paire` for the other.
 */
function yeux(g: Glaise, { peau, iris, dort }: Visage): void {
  const paupiere = meler(peau, CERNE, 0.2)
  g.en(dort || !iris ? paupiere : BLANC).plus(0.15, oeuf(3.1, -0.1, 6.45, 1.45, 1.25, 1.35))
  if (iris && !dort)
    g.teinte(0.08, iris, oeuf(3.05, 0, 7.8, 0.66)).teinte(0.08, PUPILLE, oeuf(3.05, 0, 7.8, 0.3))
  // Height of the upper lid's middle. Shut, the lid sits at −0.45 + 0.1 = −0.35, near enough to
  // the lower one at −0.85 for their radii, 0.34 and 0.3, to overlap.
  const cil = dort ? -0.45 : 0.62
  g.en(paupiere).plus(
    0.2,
    arc([1.7, -0.1, 7.2, 0.25], [3, cil + 0.1, 7.6, 0.34], [4.6, -0.1, 6.7, 0.25]),
    arc([1.7, -0.3, 7.2, 0.2], [3.2, -0.85, 7.4, 0.3], [4.6, -0.3, 6.6, 0.2]),
  )
  g.teinte(0.1, PUPILLE, arc([1.8, -0.15, 7.45, 0.1], [3, cil - 0.2, 7.85, 0.17], [4.5, -0.15, 6.95, 0.12]))
}

/** Combs a mass of hair: locks that run from the parting round to the nape. */
const meches =
  (masse: Champ, creux: number): Champ =>
  (x, y, z) => {
    // The noise shifts the field by `creux` at the most, 0.6 in the calls below, so beyond 2 it
    // could not bring the surface here and is skipped.
    const d = masse(x, y, z)
    // The noise varies fast round the head and slowly down it, which draws it out into locks. It
    // needs the mirror: with x never negative the angle stays between 0 and π and has no seam.
    return d > 2 ? d : d + creux * bruit(Math.atan2(x, z + 1) * 7 + y * 0.25, y * 0.12, 3)
  }

function cheveux(g: Glaise, { cheveux, coiffure }: Visage): void {
  // The cap is cut by a slanting limit: at x 0 hair begins above y = 0.8 z + 2, so at 8.4 for z 8
  // and at −2 for z −5. The factor 0.7 keeps that limit's slope below 1, as a distance needs.
  const calotte = oeuf(0, 3.7, -1.3, 8.2, 8.3, 10)
  // The hairline: high over the forehead, down before the ears to the nape.
  const lisiere: Champ = (x, y, z) => Math.max(calotte(x, y, z), (0.8 * z + 2 - y - 0.16 * Math.abs(x)) * 0.7)
  g.paire(() => {
    g.en(cheveux).plus(0.4, meches(lisiere, 0.35))
    if (coiffure === 'courte')
      g.plus(1, meches(oeuf(6.6, 2, -1, 2, 3, 4.6), 0.4), meches(oeuf(0, -3, -6.4, 6, 4, 3.6), 0.4))
    else
      g.plus(1, meches(arc([1.8, 9, 4.6, 1.7], [5.4, 6, 4.4, 2], [7.2, 1, 1.4, 2], [6.4, -3, -3, 2.4]), 0.3))
    if (coiffure === 'chignon') g.plus(1, meches(oeuf(0, 10.5, -5, 4.8, 4, 4.8), 0.4))
    // Leaves only this callback; `paire` still restores the frame.
    if (coiffure !== 'longue') return
    g.plus(
      2,
      meches(arc([6.6, 1, -1, 2.6], [7.6, -8, 0, 2.6], [8.4, -17, 3, 2.4], [8, -29, 8, 1]), 0.6),
      meches(oeuf(0, -8, -6, 8, 14, 4.6), 0.6),
    )
  })
}

function barbe(g: Glaise, poil: Matiere): void {
  // Three times slower in y than in x and z, so the curls come out taller than wide.
  const boucles =
    (masse: Champ): Champ =>
    (x, y, z) =>
      masse(x, y, z) + 0.4 * bruit(x * 0.9, y * 0.3, z * 0.9)
  g.paire(() => {
    g.en(poil).plus(0.6, boucles(arc([6.6, -0.5, 2, 0.9], [5.6, -6.4, 3.4, 1.8], [3, -10.4, 5.8, 2.4])))
    g.plus(1.5, boucles(oeuf(0, -12.4, 6.6, 4, 4.8, 3.2)))
    g.plus(0.3, arc([0.4, -5.2, 9.2, 0.65], [2, -5.8, 8.7, 0.8], [3.5, -7.6, 7.4, 0.5]))
  })
}

/** A hand from its wrist along +y, the palm to +z; `pouce` is the thumb's side, `pli` bends the fingers. */
export function main(g: Glaise, pouce: number, pli: number): void {
  g.plus(1, oeuf(0, 4.6, 0, 3.7, 5.2, 1.5), os([0, -3, 0, 2.3], [0, 1, 0, 2.1]))
  // Fingers go from the thumb's side outwards, x 2.6 to −2.65 for `pouce` 1; −1 gives the other
  // hand. Bending shortens the reach and brings the tip towards the palm: with `pli` 0.6 the
  // second finger, 8.8 long, ends at y 8 + 8.8 × 0.85 = 15.48, z 3.
  for (let k = 0; k < 4; k++) {
    const [x, l] = [pouce * (2.6 - 1.75 * k), [8, 8.8, 8.2, 6.6][k]]
    g.plus(
      0.3,
      os(
        [x, 8, 0, 1],
        [x * 1.08, 8 + l * 0.55, pli * 1.5, 0.9],
        [x * 1.05, 8 + l * (1 - 0.25 * pli), pli * 5, 0.72],
      ),
    )
  }
  g.plus(0.8, os([pouce * 2.4, 2.4, 0.6, 1.5], [pouce * 4.8, 6, 1.6, 1.05], [pouce * 5, 9.4, 2.4, 0.8]))
}

/** Shoulders and chest under a head at the origin. */
export const THORAX = fut(
  [-70, -1, 18, 11, 13],
  [-48, -1, 17, 11, 13, 2.4],
  [-32, -2, 19, 10.5, 13, 2.4],
  [-24, -3, 17, 9, 10.4],
  [-18, -3.4, 10, 7.4, 7.2],
  [-13, -3.2, 6, 5.6, 5.4],
)

/** A frock coat with lapels over a shirt with a standing collar. */
export function redingote(g: Glaise, drap: Matiere, linge: Matiere, cravate: Matiere | null): void {
  g.paire(() => {
    g.en(drap)
      .plus(0.5, THORAX)
      .plus(3, os([5, -17, -3.6, 4], [17, -23, -3, 5]))
      .plus(3, arc([17.5, -24, -3, 6], [22.5, -42, -3, 5.8], [23, -62, 1, 5.2]))
    // Creases whatever is already laid, so it comes after the coat and before the shirt, lapels
    // and buttons, which stay smooth.
    g.relief((x, y, z) => 0.45 * smoothstep(-20, -30, y) * bruit(x * 0.22 + y * 0.12, y * 0.08, z * 0.1))
    // The V of the shirt front, by colour alone: half-width (y + 36) × 0.27, so 5.94 at y −14 and
    // nothing at −36. The −z term keeps it off the back.
    const echancrure: Champ = (x, y, z) => Math.max(x - (y + 36) * 0.27, -z, y + 14)
    g.teinte(0.15, linge, echancrure)
    g.en(linge).plus(0.2, fut([-17, -2.6, 6.5, 6, 7.4], [-11.6, -2.4, 6, 6, 6.4]))
    g.en(drap).plus(
      0.3,
      arc([0, -12.6, -8.6, 1.3], [6, -14, -5, 1.4], [7, -18, 3, 1.3], [4, -27, 9.2, 1], [0, -38, 11.6, 0.8]),
    )
    g.plus(0.2, oeuf(7.2, -26.5, 8.4, 3.4, 9.5, 1.1, [-20, 22, -24]))
    for (const y of [-41, -48, -55]) g.plus(0.1, oeuf(3.4, y, 11.9, 1, 1, 0.7))
    if (cravate)
      g.en(cravate).plus(
        0.2,
        oeuf(0, -17.6, 5.4, 1.3),
        oeuf(2.6, -18, 5.2, 2.4, 1.4, 1),
        oeuf(0, -23, 7.2, 2, 5, 1.2, [-22, 0, 0]),
      )
  })
}

/** Cloth that hangs in pipes round the y axis, deeper towards the hem; `biais` drags them sideways. */
export function plis(forme: Champ, haut: number, bas: number, creux: number, biais = 0): Champ {
  return (x, y, z) => {
    const d = forme(x, y, z)
    const angle = Math.atan2(x, z)
    const errance = 1.5 * bruit(x * 0.07, y * 0.02, z * 0.07)
    // The sine's absolute value makes 15 pipes a turn. The angle jumps by 2π behind, which 7.5
    // turns into 15π, a whole number of half-waves, so the pipes meet there; a factor such as 7.2
    // would leave a seam.
    const tuyau = Math.abs(Math.sin(angle * 7.5 + errance + biais * y * Math.cos(angle)))
    // Crests stand out by 0.35 of `creux` and furrows sink by 0.65. With the gown's 3.4 that is
    // 1.19 out and 2.21 in at the hem, and a fifth of it at the top.
    return d + creux * (0.2 + 0.8 * smoothstep(haut, bas, y)) * (0.65 - tuyau)
  }
}

/** A veil over a head at the origin, open on the face. Comes before the head. */
export function voile(g: Glaise): void {
  const drap = fut(
    [-24, -4, 15, 9, 6],
    [-12, -2, 11, 10.4, 9],
    [0, -0.5, 10.2, 11.4, 11],
    [7, 0, 8.6, 10, 11],
    [11.6, 0, 4.6, 6, 7],
    [12.8, 0, 1, 2, 2],
  )
  // Taken out of the veil's own field rather than with `moins`, which would also bite into the
  // gown already laid beneath.
  const ouverture = oeuf(0, -7.5, 9, 7.8, 15, 10)
  const plisse = plis(drap, 12, -20, 1.5)
  g.plus(2, (x, y, z) => Math.max(plisse(x, y, z), -ouverture(x, y, z)))
}

/** A woman's gown to the ground, her eyes at 164: girdle, one knee forward, a cloak from the shoulders. */
export function robe(g: Glaise): void {
  // Here y 0 is the ground, not the eyes, so callers pose the veil and head up at about 160.
  g.plus(
    0,
    plis(
      fut(
        [0, 0, 27, 25, 23],
        [12, 0, 23, 20, 19],
        [55, 0, 20, 15, 15],
        [92, 0, 19, 13, 12.5],
        [114, 0, 13.5, 9.5, 10],
        [128, 0, 16, 10, 13],
        [142, -1, 18, 8, 8],
        [149, -2, 7, 6, 5],
      ),
      135,
      30,
      3.4,
    ),
  )
  // Outside any `paire`, so the knee at +x and the foot at −8 stay one-sided.
  g.plus(5, arc([8, 90, 4, 8.4], [8, 54, 14, 6.6], [11, 14, 5, 5])).plus(1, oeuf(-8, 2.6, 22, 4.2, 3, 8))
  g.plus(0.6, fut([112, 0, 14.6, 10.6, 11.6], [115, 0, 14.6, 10.6, 11.6]))
  const cape = plis(
    fut(
      [0, -8, 29, 21, 8],
      [70, -5, 25, 16, 9],
      [118, -3, 23, 12, 8],
      [140, -2, 21, 10, 8],
      [149, -2, 9, 8, 5],
    ),
    150,
    60,
    4,
    0.015,
  )
  g.plus(1, cape)
  // The cloak is drawn across the hips and falls in swags.
  for (let k = 0; k < 4; k++) {
    // Each swag hangs lower and further out: the third node goes from y 92, z 12.6 to y 59, z
    // 18.3.
    g.plus(
      2.6,
      arc(
        [-16, 106 - 3 * k, 2, 1.4],
        [-9, 99 - 9 * k, 11.2 + 0.8 * k, 1.8],
        [6, 92 - 11 * k, 12.6 + 1.9 * k, 2],
        [15, 95 - 10 * k, 9 + k, 1.8],
        [19, 101 - 8 * k, -2, 1.2],
      ),
    )
  }
  g.paire(() => g.plus(2, oeuf(6.4, 129, 8.6, 5.6)))
}
