// The leaves of the nine kinds of door. Each in its own frame: x from the hinge to the free edge, z through it.
import {
  BoxGeometry,
  ConeGeometry,
  CylinderGeometry,
  PlaneGeometry,
  SphereGeometry,
  TorusGeometry,
} from 'three'
import { lcg } from '../../shared/random'
import type { DoorDescription } from '../types'
import { autour, type Bornes, COTES, type Etabli } from './etabli'
import { lueur } from './matieres'

interface Panneaux {
  /**
   * Heights from bottom to top; without them rangsDe chooses by the leaf's height.
   */
  rangs?: Bornes[]
  cols?: number
  /** The top row is glazed. */
  vitre?: boolean
  /**
   * A knocker takes the place of the knob.
   */
  heurtoir?: boolean
}

/** `cote` is −1 for the left leaf. */
type Vantail = (e: Etabli, lw: number, lh: number, cote: number) => void

/**
 * The Record type demands a builder for each kind in DoorDescription, so a new kind won't compile
 * until it has one here.
 */
export const VANTAUX: Readonly<Record<DoorDescription['sorte'], Vantail>> = {
  bois: (e, lw, lh) => panelledLeaf(e, lw, lh, { cols: 2 }),
  service: (e, lw, lh) =>
    panelledLeaf(e, lw, lh, {
      rangs: [
        [0.16, 1],
        [1.15, lh - 0.16],
      ],
      vitre: true,
    }),
  double: (e, lw, lh) => panelledLeaf(e, lw, lh, {}),
  manoir: (e, lw, lh) => panelledLeaf(e, lw, lh, { heurtoir: true }),
  planches: (e, lw, lh) => plankLeaf(e, lw, lh, false),
  cave: (e, lw, lh) => plankLeaf(e, lw, lh, true),
  blindee: armouredLeaf,
  // Only the left leaf carries the crest, which is centred by the free edge and so reaches across
  // to the other leaf.
  grille: (e, lw, lh, cote) => gateLeaf(e, lw, lh, cote < 0),
  tente: tentFlap,
}

function panelledLeaf(
  e: Etabli,
  lw: number,
  lh: number,
  { rangs = rangsDe(lh), cols = 1, vitre, heurtoir }: Panneaux,
): void {
  // The slab's faces lie at z = ±0.025, and the panels, panes and knobs start from there.
  e.boite([0.008, lw - 0.008], [0.004, lh - 0.004], autour(0, 0.025), e.m.bois, 0.6)
  // What is left after the 8 mm gaps and the upright strips of 0.12, shared among the columns.
  // With lw = 1 and two columns each is 0.312 wide; they begin at 0.128 and 0.56, and the last
  // ends 0.128 from the edge.
  const pw = (lw - 0.016 - 0.12 * (cols + 1)) / cols
  for (const face of COTES) {
    for (const rang of rangs) {
      for (let j = 0; j < cols; j++) {
        const x = 0.128 + j * (pw + 0.12)
        ;(vitre && rang === rangs.at(-1) ? carreau : panneau)(e, [x, x + pw], rang, face)
      }
    }
    ;(heurtoir ? marteau : bouton)(e, lw, face)
  }
  for (const y of [0.25, lh / 2, lh - 0.35])
    e.boite([-0.004, 0.03], [y, y + 0.11], autour(0, 0.033), e.m.fer, 0.3)
}

/**
 * Three rows for leaves above 2.3 m, with other proportions above 2.8 m, and two for the rest. At
 * lh = 3 the rows are 0.25 to 1.05, 1.25 to 2.1 and 2.25 to 2.82.
 */
function rangsDe(lh: number): Bornes[] {
  if (lh > 2.8)
    return [
      [0.25, 1.05],
      [1.25, 0.7 * lh],
      [0.7 * lh + 0.15, lh - 0.18],
    ]
  if (lh > 2.3)
    return [
      [0.16, 0.85],
      [1, 1.7],
      [1.82, lh - 0.16],
    ]
  return [
    [0.16, 0.86],
    [1, lh - 0.16],
  ]
}

/**
 * A raised field, 5 cm inside the given bounds, within a flatter frame. The depths run outwards
 * from the slab, so for a face of −1 the larger number comes first.
 */
function panneau(e: Etabli, x: Bornes, y: Bornes, face: number): void {
  e.boite(
    [x[0] + 0.05, x[1] - 0.05],
    [y[0] + 0.05, y[1] - 0.05],
    [face * 0.025, face * 0.041],
    e.m.boisClair,
    0.6,
  )
  e.cadre(x, y, [face * 0.025, face * 0.035], [0.025, 0], e.m.boisSombre, 0.6)
}

/**
 * The pane lies on the slab's surface, not in a hole through it, so each face needs its own.
 */
function carreau(e: Etabli, x: Bornes, y: Bornes, face: number): void {
  e.boite(x, y, [face * 0.025, face * 0.029], e.m.vitre)
  e.croisillon(x, y, [face * 0.025, face * 0.041], e.m.bois)
  e.cadre(x, y, [face * 0.025, face * 0.035], [0.01, 0.02], e.m.boisSombre, 0.6)
}

/**
 * Plate, neck and ball follow one another outwards from the face, at 0.031, 0.05 and 0.075.
 */
function bouton(e: Etabli, lw: number, face: number): void {
  const x = lw - 0.093
  e.piece(disque(0.03, 0.012, 8).translate(x, 0.98, face * 0.031), e.m.laiton, 0.2)
  e.piece(disque(0.01, 0.04, 6).translate(x, 0.98, face * 0.05), e.m.laiton, 0.2)
  e.piece(boule(0.032).translate(x, 0.98, face * 0.075), e.m.laiton, 0.2)
  e.boite(autour(x, 0.02), [0.8, 0.9], [face * 0.025, face * 0.031], e.m.laiton, 0.2)
}

function marteau(e: Etabli, lw: number, face: number): void {
  e.piece(disque(0.06, 0.02, 10).translate(lw - 0.3, 1.5, face * 0.035), e.m.laiton)
  e.piece(anneau(0.1, 0.018).translate(lw - 0.3, 1.38, face * 0.065), e.m.laiton)
}

/** A barn's door on battens, or the cellar's: arched, and strapped with iron. */
function plankLeaf(e: Etabli, lw: number, lh: number, cave: boolean): void {
  // Planks of about 16 cm, but never fewer than four; their width then follows from the count.
  const n = Math.max(4, Math.round(lw / 0.16))
  // A fixed seed gives the same uneven plank tops each time the door is built.
  const R = lcg(77)
  for (let i = 0; i < n; i++) {
    const milieu = ((i + 0.5) * lw) / n
    // The cellar's planks end on a half circle as wide as the leaf. With lw = 1 and lh = 2 there
    // are six; the first, centred at 0.083, stops at 1.5 + 0.276 = 1.776. The barn's fall short of
    // the top by up to 3 cm.
    const haut = cave ? lh - lw / 2 + Math.sqrt((lw / 2) ** 2 - (milieu - lw / 2) ** 2) : lh - 0.03 * R()
    e.boite(autour(milieu, lw / n / 2 - 0.004), [0.004, haut - 0.004], autour(0, 0.03), e.m.planches, 0.6)
  }
  ;(cave ? pentures : traverses)(e, lw, lh)
}

/**
 * Straps and ring sit on the positive z side only, starting at the planks' surface at 0.03; the
 * studs stand on the straps.
 */
function pentures(e: Etabli, lw: number, lh: number): void {
  for (const y of [0.35, 0.62 * lh]) {
    e.boite([-0.01, lw - 0.12], [y, y + 0.07], [0.03, 0.042], e.m.fer, 0.3)
    for (let x = 0.06; x < lw - 0.14; x += 0.12)
      e.boite(autour(x, 0.012), autour(y + 0.035, 0.012), [0.042, 0.054], e.m.fer, 0.3)
  }
  e.piece(anneau(0.07, 0.014).translate(lw - 0.16, 0.95, 0.06), e.m.fer, 0.3)
}

function traverses(e: Etabli, lw: number, lh: number): void {
  for (const y of [0.25, lh - 0.35]) e.boite([0.04, lw - 0.04], [y, y + 0.1], [0.03, 0.05], e.m.planches, 0.6)
  const [dx, dy] = [lw - 0.2, lh - 0.74]
  // The brace runs from low on the hinge side to high on the free edge. For lw = 1 and lh = 2 it
  // spans 0.8 by 1.26: 1.49 long, at about 58°. It must be turned while still centred on the
  // origin, and moved afterwards.
  const echarpe = new BoxGeometry(Math.hypot(dx, dy), 0.1, 0.02).rotateZ(Math.atan2(dy, dx))
  e.piece(echarpe.translate(lw / 2, lh / 2, 0.04), e.m.planches, 0.6)
  e.boite([lw - 0.2, lw - 0.05], [1, 1.04], [0.03, 0.06], e.m.fer, 0.3)
}

function gateLeaf(e: Etabli, lw: number, lh: number, blason: boolean): void {
  const { fer } = e.m
  // At least five bars, which also keeps the division by n − 1 below from failing.
  const n = Math.max(5, Math.round(lw / 0.15))
  for (let i = 0; i < n; i++) {
    const x = 0.07 + (i * (lw - 0.12)) / (n - 1)
    // The tops climb with the square of the distance from the hinge, so a pair of leaves rises
    // towards the middle.
    const haut = lh - 0.35 + 0.3 * (x / lw) ** 2
    e.boite(autour(x, 0.018), [0.08, haut], autour(0, 0.018), fer, 0.4)
    // A cone is centred on its own height, so lifting it by half of 0.16 puts its base on the
    // bar's end.
    e.piece(new ConeGeometry(0.04, 0.16, 4).translate(x, haut + 0.08, 0), fer, 0.4)
  }
  for (const y of [0.12, 1, lh - 0.55]) e.boite([0, lw - 0.02], [y, y + 0.05], autour(0, 0.025), fer, 0.4)
  e.boite([0, 0.07], [0, lh - 0.1], autour(0, 0.035), fer, 0.4)
  for (let i = 0; i < 3; i++) {
    // An arc of half a turn bulges upwards; the outer two are turned over, the middle one isn't.
    const volute = anneau(0.14, 0.014, Math.PI).rotateZ(i === 1 ? 0 : Math.PI)
    e.piece(volute.translate(0.3 + (i * (lw - 0.6)) / 2, 1.3, 0), fer, 0.4)
  }
  if (!blason) return
  const centre = [lw - 0.02, 1.7, 0] as const
  e.piece(anneau(0.38, 0.026).translate(...centre), fer, 0.4)
  // Each bar is as long as the ring is wide, so four of them, 45° apart, make eight spokes.
  for (let i = 0; i < 4; i++)
    e.piece(new BoxGeometry(0.76, 0.03, 0.03).rotateZ((i * Math.PI) / 4).translate(...centre), fer, 0.4)
  e.piece(
    boule(0.09)
      .scale(1.4, 0.7, 0.5)
      .translate(...centre),
    lueur('#5a140c'),
  )
}

function armouredLeaf(e: Etabli, lw: number, lh: number): void {
  const { fer, laiton } = e.m
  e.boite([0.008, lw - 0.008], [0.004, lh - 0.004], autour(0, 0.035), fer, 0.5)
  for (const face of COTES) {
    // Centred on the surface, so half of each rivet is sunk into the plate.
    const rivet = (x: number, y: number) => e.piece(boule(0.014).translate(x, y, face * 0.035), fer, 0.5)
    for (const y of [0.07, lh / 2, lh - 0.07]) for (let x = 0.07; x < lw - 0.04; x += 0.14) rivet(x, y)
    for (const x of [0.07, lw - 0.07]) for (let y = 0.2; y < lh - 0.1; y += 0.2) rivet(x, y)
    e.boite([lw - 0.14, lw - 0.1], [0.8, 1.2], [face * 0.035, face * 0.095], laiton, 0.2)
  }
  for (const y of [0.3, lh - 0.4]) e.boite([-0.03, 0.06], [y, y + 0.16], autour(0, 0.055), fer, 0.5)
}

function tentFlap(e: Etabli, lw: number, lh: number): void {
  // Moved before it is bent, so that the positions run from 0 to lw and from 0 to lh, and the
  // fractions below from 0 to 1.
  const pan = new PlaneGeometry(lw, lh, 4, 6).translate(lw / 2, lh / 2, 0)
  const { position } = pan.attributes
  for (let i = 0; i < position.count; i++) {
    const [u, v] = [position.getX(i) / lw, position.getY(i) / lh]
    // The belly is deepest, 5 cm, at the middle of the lower edge, and vanishes at the top and
    // both sides. A ripple of up to 2 cm runs down the full width.
    position.setZ(i, 0.05 * Math.sin(Math.PI * u) * (1 - v) + 0.02 * Math.sin(9 * v))
  }
  e.piece(pan, e.m.toile, 0.4)
  e.boite([lw - 0.03, lw], [0, lh], autour(0, 0.01), e.m.planches, 0.6)
}

/**
 * A cylinder stands along y; the quarter turn lays its flat ends against the leaf's face.
 */
function disque(rayon: number, epaisseur: number, pans: number): CylinderGeometry {
  return new CylinderGeometry(rayon, rayon, epaisseur, pans).rotateX(Math.PI / 2)
}

/**
 * Without `arc` the ring is closed.
 */
function anneau(rayon: number, tube: number, arc?: number): TorusGeometry {
  return new TorusGeometry(rayon, tube, 4, 12, arc)
}

/**
 * Makes a new geometry at each call, as it must: translate and scale change the one they are
 * given.
 */
function boule(rayon: number): SphereGeometry {
  return new SphereGeometry(rayon, 6, 4)
}
