// The set of a door: the wall, the ground before it, the leaves on their pivots, and what frames each kind. The
// door stands at the origin and faces +z.
import { ConeGeometry, Group, type Material, Path, Shape, SphereGeometry, Vector2 } from 'three'
import { TAU } from '../../shared/maths'
import type { DoorDescription } from '../types'
import { autour, type Bornes, COTES, Etabli } from './etabli'
import { type DoorMaterials, lueur } from './matieres'
import { VANTAUX } from './vantaux'

type Sorte = DoorDescription['sorte']

/** Metres, and the widest swing in radians. */
const DOOR_KINDS: Readonly<
  Record<Sorte, { w: number; h: number; vantaux: 1 | 2; imposte?: number; swing: number }>
> = {
  bois: { w: 0.95, h: 2.1, vantaux: 1, imposte: 0.3, swing: 1.75 },
  planches: { w: 1, h: 2, vantaux: 1, swing: 1.75 },
  double: { w: 2.2, h: 2.5, vantaux: 2, imposte: 0.34, swing: 1.6 },
  manoir: { w: 2.6, h: 3.2, vantaux: 2, imposte: 0.55, swing: 1.6 },
  service: { w: 1.1, h: 2.4, vantaux: 1, swing: 1.75 },
  grille: { w: 3.4, h: 2.9, vantaux: 2, swing: 1.5 },
  cave: { w: 0.95, h: 1.95, vantaux: 1, swing: 1.75 },
  blindee: { w: 1.2, h: 2.1, vantaux: 1, swing: 1.75 },
  tente: { w: 1.3, h: 1.95, vantaux: 2, swing: 1.4 },
}
/**
 * Widest opening of a gate, whatever the description asks for.
 */
const GRILLE_MAX = 4.2
/**
 * The pivots sit inside the wall's thickness, which runs from `FOND_DU_MUR` to its face at z = 0.
 */
const GONDS_Z = -0.09
const FOND_DU_MUR = -0.3
/**
 * The kinds that get steps, and then only when seen from outside.
 */
const AVEC_PERRON: readonly Sorte[] = ['bois', 'double', 'manoir', 'service']

/** A door's measures: its width, its leaves' height, and that of the whole opening. */
export interface Baie {
  sorte: Sorte
  w: number
  h: number
  /**
   * Equals `h` for the kinds without a transom; otherwise the transom fills the space from `h` up
   * to here.
   */
  G: number
  swing: number
  dehors: boolean
  allumee: boolean
}

export interface Decor {
  groupe: Group
  /** `cote` is −1 on the left jamb; `repos` the turn at which it is shut. */
  vantaux: { pivot: Group; cote: number; repos: number }[]
}

/**
 * What is added round the opening once the leaves hang. The record is keyed by every kind, so a
 * new one doesn't compile without an entry here.
 */
const ABORDS: Readonly<Record<Sorte, (e: Etabli, baie: Baie) => void>> = {
  manoir: portail,
  double: (e, baie) =>
    facade(e, baie, {
      chambranle: 0.14,
      imposte: baie.dehors ? '#d8a858' : '#141a26',
      lanternes: COTES,
      lanterne: [0.6, 2.2],
      fenetre: [1.9, 0.9, 1.4],
    }),
  // Here the transom's colour follows `allumee`, where the double door's follows the side it is
  // seen from. The single lantern hangs on the right.
  bois: (e, baie) =>
    facade(e, baie, {
      chambranle: 0.12,
      imposte: baie.allumee ? '#d8a858' : '#0b0e11',
      lanternes: [1],
      lanterne: [0.5, 2],
      fenetre: [1.5, 0.75, 1.25],
    }),
  service: jambages,
  blindee: jambages,
  cave: arc,
  planches: (e, baie) => doorCasing(e, baie, 0.1, 0.04, e.m.planches),
  grille: piliers,
  tente: pignonDeToile,
}

/**
 * An unknown kind falls back to `bois`; the own-property test also turns down inherited names such
 * as "constructor". A width of zero or none takes the kind's own. A `grille` asked for at 6 comes
 * out at 4.2, and a plain `bois` at 0.95 with G = 2.4.
 */
export function baieDe({ sorte: voulue, largeur, dedans, allumee }: DoorDescription): Baie {
  const sorte = Object.hasOwn(DOOR_KINDS, voulue) ? voulue : 'bois'
  const { w, h, imposte = 0, swing } = DOOR_KINDS[sorte]
  const large = largeur || w
  return {
    sorte,
    w: sorte === 'grille' ? Math.min(GRILLE_MAX, large) : large,
    h,
    G: h + imposte,
    swing,
    dehors: !dedans,
    allumee,
  }
}

/**
 * Builds everything into one group and hands back the pivots, which the caller needs to swing the
 * leaves.
 */
export function monterDecor(baie: Baie, m: DoorMaterials): Decor {
  const { sorte, w, dehors } = baie
  const e = new Etabli(new Group(), m)
  // These two stand without a wall: pillars or a canvas gable close the view beside them.
  const enPleinAir = sorte === 'grille' || sorte === 'tente'
  const avecPerron = dehors && AVEC_PERRON.includes(sorte)
  if (!enPleinAir) mur(e, baie)
  // With steps the ground lies 0.36 lower and begins at z = 1.3, where the lower step ends. The
  // door itself stays at height 0 in either case.
  const sol = avecPerron ? -0.36 : 0
  e.boite([-7, 7], [sol - 0.2, sol], [avecPerron ? 1.3 : FOND_DU_MUR, 9], m.sol, 1.2)
  // The sill reaches 5 cm past each jamb and stands 2 cm proud of the floor, so it covers the
  // joint under the leaves through the whole thickness of the wall.
  e.boite(autour(0, w / 2 + 0.05), [-0.2, 0.02], [FOND_DU_MUR, 0.02], dehors ? m.marche : m.cadre, 0.6)
  const vantaux = pendre(e, baie)
  ABORDS[sorte](e, baie)
  // Indoors the wall gets low panelling on both sides, starting 15 cm from the jamb to leave room
  // for the frame.
  if (!dehors && !enPleinAir && sorte !== 'cave')
    for (const cote of COTES)
      e.boite([cote * (w / 2 + 0.15), cote * 6], [0, 0.95], [0, 0.03], m.planches, 0.6)
  if (avecPerron) perron(e, baie)
  return { groupe: e.groupe, vantaux }
}

function mur(e: Etabli, { sorte, w, h, G }: Baie): void {
  const contour = polygone([
    [-6, -0.4],
    [6, -0.4],
    [6, 7],
    [-6, 7],
  ])
  // The hole must match what frames it: the cellar's springs at h − w/2, so that its crown reaches
  // exactly `h`, while the others go up to `G` to take in the transom.
  contour.holes.push(sorte === 'cave' ? cintre(new Path(), w / 2, h - w / 2) : ouverture(w, G))
  e.profil(contour, [FOND_DU_MUR, 0], 8, e.m.mur, e.m.echelleDuMur)
}

function pendre(e: Etabli, { sorte, w, h }: Baie): Decor['vantaux'] {
  const n = DOOR_KINDS[sorte].vantaux
  // One leaf hangs on the first side of `COTES`, two on both, each w / n wide: a 2.2 opening gets
  // two leaves of 1.1, pivoting at x = ±1.1.
  return COTES.slice(0, n).map(cote => {
    const pivot = new Group()
    pivot.position.set((cote * w) / 2, 0, GONDS_Z)
    VANTAUX[sorte](new Etabli(pivot, e.m), w / n, h, cote)
    e.groupe.add(pivot)
    // Half a turn points a right-hand pivot's x axis back across the opening, so π is its shut
    // position. The pivot isn't turned here; that is left to whoever uses `repos`.
    return { pivot, cote, repos: cote > 0 ? Math.PI : 0 }
  })
}

/**
 * The landing is level with the door and the step lies 0.18 lower, halfway down to the ground at
 * −0.36. Blocks of ground on either side of the step fill the strip out to x = ±7, which would
 * otherwise be open.
 */
function perron(e: Etabli, { w }: Baie): void {
  const marche = w / 2 + 0.9
  e.boite([-7, 7], [-0.4, 0], [FOND_DU_MUR, 0.9], e.m.marche, 0.6)
  e.boite([-marche, marche], [-0.4, -0.18], [0.9, 1.3], e.m.marche, 0.6)
  for (const cote of COTES) e.boite([cote * marche, cote * 7], [-0.4, -0.18], [0.9, 1.3], e.m.sol, 1.2)
}

// ------------------------------------------------------------------------------------------ round each kind

/** The manor's: pilasters, a lintel, and the star against red glass. */
function portail(e: Etabli, baie: Baie): void {
  const { w, h, G, dehors } = baie
  for (const cote of COTES)
    e.boite([(cote * w) / 2, cote * (w / 2 + 0.4)], [-0.02, G + 0.4], [0, 0.12], e.m.pierre, 1.2)
  e.boite(autour(0, w / 2 + 0.55), [G + 0.4, G + 0.62], [0, 0.18], e.m.pierre, 1.2)
  transomLight(e, w, [h + 0.05, G], '#3e0f08')
  const pointes = Array.from({ length: 16 }, (_, i) => {
    // Sized by the transom so that the star fits its height: for a gap of 0.55 the tips reach
    // 0.253 from a centre at 3.495, just under the opening's top at 3.75. Its depth puts it 5 mm
    // before the glass.
    const rayon = (i % 2 ? 0.19 : 0.46) * (G - h)
    return [rayon * Math.sin((i * TAU) / 16), (G + h) / 2 + 0.02 + rayon * Math.cos((i * TAU) / 16)] as const
  })
  e.profil(polygone(pointes), [-0.095, -0.075], 1, e.m.fer, 0.3)
  if (dehors) for (const cote of COTES) wallLantern(e, cote * (w / 2 + 0.75), 2.4)
}

interface Facade {
  chambranle: number
  imposte: string
  /** The sides that have one; its distance from the jamb and its height. */
  lanternes: readonly number[]
  lanterne: Bornes
  /** Distance from the jamb, width, height. */
  fenetre: readonly [number, number, number]
}

/**
 * Lanterns belong to the outside only, but the windows are set on both sides of the door in either
 * case. A `bois` door 0.95 wide has its right window centred at x = 1.975, from 1.6 to 2.35.
 */
function facade(
  e: Etabli,
  baie: Baie,
  { chambranle, imposte, lanternes, lanterne, fenetre: [loin, large, haute] }: Facade,
): void {
  const { w, h, G, dehors } = baie
  doorCasing(e, baie, chambranle)
  transomLight(e, w, [h + 0.04, G], imposte)
  if (dehors) for (const cote of lanternes) wallLantern(e, cote * (w / 2 + lanterne[0]), lanterne[1])
  for (const cote of COTES) sideWindow(e, autour(cote * (w / 2 + loin), large / 2), [1, 1 + haute], dehors)
}

/**
 * The lintel overlaps the tops of the jambs and stands 2 cm further out, so their ends don't show.
 * Both kinds that come here have no transom, so `h` is the whole opening.
 */
function jambages(e: Etabli, { sorte, w, h, dehors }: Baie): void {
  const material = sorte === 'blindee' ? e.m.fer : e.m.pierre
  for (const cote of COTES)
    e.boite([(cote * w) / 2, cote * (w / 2 + 0.2)], [0, h + 0.2], [0, 0.08], material, 0.8)
  e.boite(autour(0, w / 2 + 0.25), [h, h + 0.25], [0, 0.1], material, 0.8)
  if (dehors) wallLantern(e, w / 2 + 0.55, 2.1)
}

/**
 * One outline makes the band: out along the larger arch, then back along the opening's edge,
 * clockwise this time. The `absarc` joins itself to the foot by a straight line. The springing
 * height is the same as for the hole in the wall, which keeps the band an even 0.22 wide.
 */
function arc(e: Etabli, { w, h }: Baie): void {
  const naissance = h - w / 2
  const bande = cintre(new Shape(), w / 2 + 0.22, naissance)
  bande
    .lineTo(-w / 2, 0)
    .absarc(0, naissance, w / 2, Math.PI, 0, true)
    .lineTo(w / 2, 0)
  e.profil(bande, [0, 0.08], 10, e.m.pierre, 0.6)
}

function piliers(e: Etabli, { w }: Baie): void {
  const { pierre, allee } = e.m
  for (const cote of COTES) {
    // Half a pillar's width beyond the jamb, so that its inner face is flush with the opening: at
    // w = 3.4 it stands from 1.7 to 2.5, and the low wall goes on from there.
    const x = cote * (w / 2 + 0.4)
    e.boite(autour(x, 0.4), [-0.2, 3.5], autour(0, 0.4), pierre, 1.2)
    e.boite(autour(x, 0.48), [3.5, 3.68], autour(0, 0.48), pierre, 1.2)
    e.piece(new SphereGeometry(0.28, 8, 6).translate(x, 3.95, 0), pierre, 1.2)
    e.boite([x + cote * 0.4, cote * 7], [-0.2, 2.2], [FOND_DU_MUR, 0.1], pierre, 1.2)
    wallLantern(e, x, 2.35, 0.4)
  }
  e.boite([-7, 7], [-0.2, 0], [-14, FOND_DU_MUR], allee, 1.2)
  // A dark backdrop just past the end of the drive, which closes the view through the bars.
  e.boite([-30, 30], [-2, 14], [-15, -14.9], lueur('#0b0f17'))
}

function pignonDeToile(e: Etabli, { w, h }: Baie): void {
  // The doorway is a notch in the outline, not a hole, because it is open down to the ground. Its
  // height `h` must stay below the sloping edge above it.
  const pignon = polygone([
    [-3, 0],
    [-w / 2, 0],
    [-w / 2, h],
    [w / 2, h],
    [w / 2, 0],
    [3, 0],
    [3, 1.6],
    [0, 3],
    [-3, 1.6],
  ])
  e.profil(pignon, [-0.04, 0], 2, e.m.toile, 0.4)
  for (const cote of COTES)
    e.boite(autour((cote * w) / 2, 0.03), [0, h + 0.05], [-0.05, 0.02], e.m.planches, 0.6)
}

// ---------------------------------------------------------------------------------------------- their parts

function doorCasing(
  e: Etabli,
  { w, G }: Baie,
  large: number,
  saillie = 0.05,
  material: Material = e.m.cadre,
): void {
  // Measured from `G`, so that the frame takes in the transom as well. The strip on top overhangs
  // by 3 cm at the sides and in front.
  for (const cote of COTES)
    e.boite([(cote * w) / 2, cote * (w / 2 + large)], [0, G + large], [0, saillie], material, 0.6)
  e.boite(autour(0, w / 2 + large + 0.03), [G + large, G + large + 0.06], [0, saillie + 0.03], material, 0.6)
}

function transomLight(e: Etabli, w: number, y: Bornes, couleur: string): void {
  e.boite(autour(0, w / 2), y, [-0.12, -0.1], lueur(couleur))
  e.boite(autour(0, w / 2), [y[0] - 0.04, y[0] + 0.02], [-0.14, -0.04], e.m.cadre, 0.6)
  // Bars at a sixth of the width on each side of the middle make three equal panes. The rail below
  // reaches 4 cm under `y[0]`, which is why callers start the glass a little above the leaves.
  for (const cote of COTES) e.boite(autour((cote * w) / 6, 0.015), y, [-0.12, -0.08], e.m.cadre, 0.6)
}

/**
 * The window is laid on the face of the wall, which has no hole there, so each layer stands
 * slightly further out than the one before. From inside, the pane is a flat dark colour and there
 * are no shutters.
 */
function sideWindow(e: Etabli, x: Bornes, y: Bornes, dehors: boolean): void {
  const { cadre, vitre, planches } = e.m
  e.cadre(x, y, [0, 0.05], [0, 0.08], cadre, 0.6)
  e.boite(x, y, [0.005, 0.015], dehors ? vitre : lueur('#120d08'))
  e.croisillon(x, y, [0.015, 0.04], cadre)
  e.boite([x[0] - 0.12, x[1] + 0.12], [y[0] - 0.12, y[0] - 0.06], [0, 0.12], cadre, 0.6)
  if (!dehors) return
  // Each shutter is half as wide as the window, as if the pair could close over it, and lies open
  // 10 cm from its edge.
  const volet = (x[1] - x[0]) / 2
  for (const bord of [x[0] - 0.1 - volet, x[1] + 0.1])
    e.boite([bord, bord + volet], y, [0.02, 0.06], planches, 0.6)
}

/** On a wall whose face is at z = `mur`. */
function wallLantern(e: Etabli, x: number, y: number, mur = 0): void {
  const { fer } = e.m
  // The lantern's body hangs clear of the wall, and the bracket above bridges the distance.
  const z = mur + 0.28
  e.boite(autour(x, 0.02), [y + 0.28, y + 0.32], [mur, mur + 0.26], fer, 0.3)
  for (const dx of COTES)
    for (const dz of COTES)
      e.boite(autour(x + 0.08 * dx, 0.012), autour(y, 0.12), autour(z + 0.08 * dz, 0.012), fer, 0.3)
  e.boite(autour(x, 0.09), [y - 0.14, y - 0.11], autour(z, 0.09), fer, 0.3)
  // Four segments make the cone a pyramid. An eighth of a turn brings its edges over the corner
  // posts, and its sides, about 0.092 from the middle, just cover the base.
  e.piece(new ConeGeometry(0.13, 0.1, 4).rotateY(Math.PI / 4).translate(x, y + 0.17, z), fer, 0.3)
  e.boite(autour(x, 0.065), [y - 0.11, y + 0.1], autour(z, 0.065), lueur('#ffcc78'))
}

function ouverture(w: number, G: number): Path {
  return polygone([
    [-w / 2, 0],
    [w / 2, 0],
    [w / 2, G],
    [-w / 2, G],
  ])
}

/** Up the right side, over the half circle, and down the left. */
function cintre<P extends Path>(trace: P, rayon: number, naissance: number): P {
  // Returns the path it was given, left unclosed at the left foot: the wall uses it as a hole, and
  // the cellar's band goes on drawing from there.
  return trace
    .moveTo(rayon, 0)
    .lineTo(rayon, naissance)
    .absarc(0, naissance, rayon, 0, Math.PI, false)
    .lineTo(-rayon, 0)
}

function polygone(points: readonly Bornes[]): Shape {
  return new Shape(points.map(([x, y]) => new Vector2(x, y)))
}
