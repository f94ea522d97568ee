// The blockout shapes of outdoor props and of furniture: boxes, cones and beams at the origin, facing −z. The
// final look takes their place where a family has a model of that kind.
import { BoxGeometry, type BufferGeometry } from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import type { BatchBuilder, ModelInfo } from '../types'
import { pebble, pole } from './figures'

/** Radius of the obstacle, and the light that a lamp or a fire gives. */
export interface PropSketch extends ModelInfo {
  /**
   * A circle about the origin in the ground plane, in the units of the shapes. It need not cover
   * all that is drawn.
   */
  r: number
}

/** Width along x, depth along z, height. */
export interface FurnitureSketch {
  w: number
  d: number
  h: number
}

/** Any kind without a shape of its own is a crate. */
export function addProp(batch: BatchBuilder, kind: string): PropSketch {
  // The record handed back is the one in the table itself, shared by all calls for that kind, so a
  // caller that wrote to it would change it for the others too.
  const [draw, sketch] = PROPS.get(kind) ?? CRATE
  draw(batch)
  return sketch
}

/** Nothing for a chair, which is no shelf. */
export function addFurniture(batch: BatchBuilder, kind: string): FurnitureSketch | undefined {
  // The cube stands in only for a kind that is not in the table. A chair is in it without a size,
  // so it keeps its own shape and the answer is undefined.
  const [draw, size] = FURNITURE.get(kind) ?? CUBE
  draw(batch)
  return size && { w: size[0], d: size[1], h: size[2] }
}

/**
 * Factors that mirror a part: one loop over them places the left and the right, or the front and
 * the back.
 */
const SIDES = [-1, 1]
/** Lays a pole down: along +z when turned about x, along −x when turned about z. */
const FLAT = Math.PI / 2

/** A board that stands on its origin, to be put at an angle. */
function board(w: number, h: number, d: number): BufferGeometry {
  // The box is made round its middle, so it is lifted by half its height. A later turn then pivots
  // on the underside and not on the centre.
  return new BoxGeometry(w, h, d).translate(0, h / 2, 0)
}

// --------------------------------------------------------------------------------------------------- props

const WOOD = '#5a4430'
const DARK = '#2a2622'
const IRON = '#3a3a3e'

/**
 * How to draw the shape, then what addProp answers for it. The numbers of the second are written
 * by hand and must be kept in step with the drawing.
 */
type PropShape = readonly [(batch: BatchBuilder) => void, PropSketch]

const CRATE: PropShape = [b => b.box(0.8, 0.8, 0.8, 0, 0, 0, '#6a5038', 'boards'), { r: 0.5 }]

const CAR: PropShape = [
  b => {
    b.box(1.8, 0.7, 4.6, 0, 0.35, 0, '#4a3a30', 'metal')
    b.box(1.6, 0.55, 2.2, 0, 1.05, 0.3, '#3e322a', 'metal')
    b.box(1.62, 0.4, 0.05, 0, 1.12, -0.8, '#151a1e', 'glow')
    for (const z of [-1.4, 1.5]) {
      for (const s of SIDES) {
        // Turned about z, the pole runs from its foot towards −x, so the foot is set half the
        // wheel's width further along +x. The right wheel goes from 1.025 to 0.775, centred on
        // 0.9.
        b.put(pole(0.36, 0.36, 0.25, 8), '#1a1a1a', 'vc', 0.9 * s + 0.125, 0.36, z, 0, 0, FLAT)
      }
    }
  },
  { r: 2.3 },
]

const PROPS: ReadonlyMap<string, PropShape> = new Map<string, PropShape>([
  ['jeep', CAR],
  ['voiture', CAR],
  [
    'lampadaire',
    [
      b => {
        b.cyl(0.06, 0.09, 4.2, 6, 0, 0, 0, IRON)
        b.box(0.06, 0.06, 0.9, 0, 4.1, -0.4, IRON)
        b.box(0.35, 0.25, 0.35, 0, 3.9, -0.8, '#1c1c1c')
        // The housing ends at 3.9 and this begins at 3.86, so a strip of 0.04 shows beneath it.
        // The light itself sits lower still, at 3.7, clear of both.
        b.box(0.22, 0.08, 0.22, 0, 3.86, -0.8, '#ffe0a0', 'glow')
      },
      { r: 0.15, light: { y: 3.7, z: -0.8, color: '#ffcf8a', power: 2.2 } },
    ],
  ],
  [
    'banc',
    [
      b => {
        b.box(1.8, 0.06, 0.45, 0, 0.45, 0, WOOD)
        b.box(1.8, 0.4, 0.05, 0, 0.5, 0.22, WOOD)
        for (const s of SIDES) b.box(0.06, 0.45, 0.45, 0.8 * s, 0, 0, IRON)
      },
      { r: 0.6 },
    ],
  ],
  [
    'puits',
    [
      b => {
        for (let k = 0; k < 8; k++) {
          const a = (TAU * k) / 8
          const x = 0.75 * Math.cos(a)
          const z = 0.75 * Math.sin(a)
          // The turn sets the long side of each stone along the ring. At k = 0 the stone lies at x
          // = 0.75 and is turned by a quarter, so its 0.55 runs along z.
          b.box(0.55, 0.8, 0.28, x, 0, z, '#6c6a64', 'stone', Math.PI / 2 - a)
        }
        // The corners of this square are about 0.85 from the middle, inside the diagonal stones,
        // which reach from 0.61 to 0.89, so they do not stick out of the ring.
        b.box(1.2, 0.02, 1.2, 0, 0.3, 0, '#101418', 'glow')
        for (const s of SIDES) b.box(0.12, 2.1, 0.12, 0.85 * s, 0, 0, WOOD)
        for (const s of SIDES) {
          // The tilt has the sign of the side, so each half of the roof falls outwards. The inner
          // edges rise to about 2.25 and pass the middle by some 0.06, which closes the ridge.
          b.put(board(2.2, 0.08, 0.7), WOOD, 'boards', 0, 2.08, 0.25 * s, 0.5 * s)
        }
        // the drum lies between the posts
        b.put(pole(0.08, 0.08, 1.6, 6), DARK, 'vc', 0.8, 1.6, 0, 0, 0, FLAT)
      },
      { r: 1 },
    ],
  ],
  [
    'tas de bois',
    [
      b => {
        for (let t = 0; t < 3; t++) {
          for (let n = 0; n < 4 - t; n++) {
            const log = pole(0.14, 0.14, 1.4, 6)
            // Rows of 4, 3 and 2 logs. Each row starts half a spacing further in, so a log rests
            // over the gap between two below: the second row lies at x = −0.3, 0 and 0.3. The feet
            // are at z = −0.7 because the logs run 1.4 along +z.
            b.put(log, '#6a4a30', 'bark', -0.45 + 0.3 * n + 0.15 * t, 0.14 + 0.25 * t, -0.7, FLAT)
          }
        }
      },
      { r: 0.8 },
    ],
  ],
  [
    'charrette',
    [
      b => {
        b.box(1.4, 0.5, 2.4, 0, 0.55, 0, WOOD, 'boards')
        for (const s of SIDES) b.box(0.08, 0.08, 1.8, 0.3 * s, 0.6, -2, WOOD)
        b.put(pole(0.55, 0.55, 0.08, 10), DARK, 'wood', -0.78, 0.55, 0.2, 0, 0, FLAT)
      },
      { r: 1.3 },
    ],
  ],
  [
    'panneau',
    [
      b => {
        b.box(0.1, 2.2, 0.1, 0, 0, 0, WOOD)
        b.box(1.4, 0.6, 0.06, 0, 1.6, -0.06, '#c8bfa8', 'boards')
      },
      { r: 0.2 },
    ],
  ],
  [
    'croix',
    [
      b => {
        b.box(0.18, 2.6, 0.18, 0, 0, 0, '#4a3a2a', 'wood')
        b.box(1.3, 0.18, 0.18, 0, 1.9, 0, '#4a3a2a', 'wood')
      },
      { r: 0.3 },
    ],
  ],
  [
    'tombe',
    [
      b => {
        b.box(0.7, 0.9, 0.18, 0, 0, 0, '#7a7a76', 'stone')
        // The mound lies behind the headstone, from z = 0.05 to 1.85. The radius of 0.4 takes in
        // the stone alone, so the mound is no obstacle.
        b.box(0.8, 0.1, 1.8, 0, 0, 0.95, '#4a4038', 'dirt')
      },
      { r: 0.4 },
    ],
  ],
  [
    'feu de camp',
    [
      b => {
        for (let k = 0; k < 7; k++) {
          const a = (TAU * k) / 7
          // A pebble has its origin in its middle, unlike a pole: at 0.08 with a radius of 0.16 it
          // is partly sunk in the ground.
          b.put(pebble(0.16), '#5a5650', 'stone', 0.55 * Math.cos(a), 0.08, 0.55 * Math.sin(a))
        }
        for (let k = 0; k < 3; k++) {
          b.put(pole(0.06, 0.06, 0.9, 5), '#3a2a1a', 'vc', 0, 0.15, 0, 1.1, 2.1 * k)
        }
        b.cyl(0, 0.25, 0.5, 5, 0, 0.1, 0, '#ff8a30', 'glow')
      },
      { r: 0.7, light: { y: 0.6, z: 0, color: '#ff8a40', power: 2.2, kind: 'feu' } },
    ],
  ],
  [
    'place rituelle',
    [
      b => {
        b.cyl(2.8, 2.8, 0.55, 8, 0, 0, 0, '#6a6660', 'stone')
        // the foot on which the brazier stands
        b.cyl(0.8, 1, 0.25, 8, 0, 0.55, 0, '#2a2622', 'metal')
        // The parts are stacked by hand: the base ends at 0.55, the foot at 0.8 and this bowl at
        // 1.6. The flame starts at 1.5, below the rim, so no gap shows under it. A change to one
        // height must be carried on to those above.
        b.cyl(2.4, 1, 0.8, 10, 0, 0.8, 0, '#2a2622', 'metal')
        b.cyl(0, 1.6, 3.5, 6, 0, 1.5, 0, '#ff7a30', 'glow')
      },
      { r: 2.9, light: { y: 3, z: 0, color: '#ff8a40', power: 6, kind: 'feu' } },
    ],
  ],
  [
    'boîte aux lettres',
    [
      b => {
        b.box(0.08, 1.1, 0.08, 0, 0, 0, WOOD)
        b.box(0.25, 0.25, 0.5, 0, 1.1, 0, '#5a6a72', 'metal')
      },
      { r: 0.15 },
    ],
  ],
])

/** Kinds with a shape of their own. */
export const SKETCHED_PROPS: readonly string[] = [...PROPS.keys()]

// ----------------------------------------------------------------------------------------------- furniture

const OAK = '#5a3e2a'
const BLACK_WOOD = '#2e2620'
const CLOTH = '#6a5a4a'
const LINEN = '#c8c4b8'

/**
 * The size is optional: a shape without one is drawn like the others, but addFurniture answers
 * undefined for it. Mind the order, width, depth, height, while a box takes its height second.
 */
type FurnitureShape = readonly [(batch: BatchBuilder) => void, (readonly [w: number, d: number, h: number])?]

const CUBE: FurnitureShape = [b => b.box(0.7, 0.7, 0.7, 0, 0, 0, OAK, 'wood'), [0.7, 0.7, 0.7]]

/**
 * The middle of each leg is a whole thickness inside w and d, so its outer face is half a
 * thickness inside. For the table, 1.4 / 2 − 0.05 puts it at 0.65, well under a top that reaches
 * 0.75.
 */
function legs(b: BatchBuilder, w: number, d: number, h: number, t = 0.05): void {
  for (const z of SIDES) {
    for (const x of SIDES) b.box(t, h, t, x * (w / 2 - t), 0, z * (d / 2 - t), BLACK_WOOD, 'wood')
  }
}

const FURNITURE: ReadonlyMap<string, FurnitureShape> = new Map<string, FurnitureShape>([
  [
    'table',
    [
      b => {
        legs(b, 1.4, 0.8, 0.72)
        // The y of a box is its underside: the top rests on legs of 0.72 and adds 0.05, which
        // gives the 0.77 listed as the height.
        b.box(1.5, 0.05, 0.9, 0, 0.72, 0, OAK, 'wood')
      },
      [1.5, 0.9, 0.77],
    ],
  ],
  [
    'chaise',
    [
      b => {
        legs(b, 0.42, 0.42, 0.45, 0.04)
        b.box(0.45, 0.04, 0.45, 0, 0.45, 0, OAK, 'wood')
        // The back is at +z since the seat faces −z, and starts at 0.49, where the seat ends.
        b.box(0.45, 0.5, 0.04, 0, 0.49, 0.21, OAK, 'wood')
      },
    ],
  ],
  [
    'lit',
    [
      b => {
        b.box(1.5, 0.35, 2.05, 0, 0, 0, BLACK_WOOD, 'wood')
        // The height listed for the bed, 0.55, is near the top of this mattress at 0.53. It is not
        // that of the headboard, which rises to 0.9.
        b.box(1.4, 0.18, 1.95, 0, 0.35, 0, LINEN, 'plaster')
        b.box(1.3, 0.12, 0.4, 0, 0.53, -0.75, '#d8d4c8')
        b.box(1.5, 0.9, 0.06, 0, 0, -1, BLACK_WOOD, 'wood')
        b.box(1.4, 0.06, 1.2, 0, 0.53, 0.35, '#6a2a2a', 'carpet')
      },
      [1.5, 2.05, 0.55],
    ],
  ],
  [
    'armoire',
    [
      b => {
        b.box(1.1, 2, 0.6, 0, 0, 0, OAK, 'wood')
        // The front of the body is at z = −0.3 and the strip spans −0.32 to −0.3. Any further back
        // it would vanish inside the solid box.
        b.box(0.02, 1.8, 0.02, 0, 0.1, -0.31, BLACK_WOOD)
      },
      [1.1, 0.6, 2],
    ],
  ],
  [
    'commode',
    [
      b => {
        b.box(1, 0.85, 0.5, 0, 0, 0, OAK, 'wood')
        for (let k = 0; k < 3; k++) b.box(0.9, 0.02, 0.02, 0, 0.2 + 0.25 * k, -0.26, BLACK_WOOD)
      },
      [1, 0.5, 0.87],
    ],
  ],
  [
    'bibliothèque',
    [
      b => {
        b.box(1, 2, 0.35, 0, 0, 0, BLACK_WOOD, 'wood')
        // The seed is fixed and the generator starts afresh at each drawing, so the books come out
        // the same. One more draw in the loop would change all the books after it.
        const g = rng(7)
        for (let n = 0; n < 4; n++) {
          for (let k = 0; k < 12; k++) {
            const h = 0.3 + 0.1 * g()
            // The index runs from 0 to 3 as long as g() stays below 1: 0.99 gives 3. The 4 must
            // follow the number of colours.
            const cover = ['#6a2a2a', '#2a3a5a', '#3a4a2a', '#6a5a3a'][Math.floor(4 * g())]
            // The case is solid, so the books must stand out of it: their front is at z = −0.185
            // and that of the case at −0.175. The top row starts at 1.53 and ends at 1.93 at most,
            // under the 2 of the case.
            b.box(0.06, h, 0.25, -0.42 + 0.07 * k, 0.15 + 0.46 * n, -0.06, cover)
          }
        }
      },
      [1, 0.35, 2],
    ],
  ],
  [
    'bureau',
    [
      b => {
        legs(b, 1.2, 0.6, 0.75)
        b.box(1.3, 0.05, 0.7, 0, 0.75, 0, OAK, 'wood')
        b.box(0.4, 0.6, 0.6, 0.4, 0.1, 0, OAK, 'wood')
      },
      [1.3, 0.7, 0.8],
    ],
  ],
  [
    'canapé',
    [
      b => {
        b.box(2, 0.42, 0.9, 0, 0, 0, CLOTH, 'carpet')
        b.box(2, 0.45, 0.2, 0, 0.42, 0.35, CLOTH, 'carpet')
        for (const s of SIDES) b.box(0.18, 0.25, 0.9, 0.92 * s, 0.42, 0, CLOTH, 'carpet')
        // A sheet laid over the seat; its top, 0.65, is the height listed. Without jitter its
        // colour is kept as given.
        b.box(2.05, 0.05, 0.95, 0, 0.6, 0, '#cfcabc', 'plaster', 0, { jitter: 0 })
      },
      [2, 0.9, 0.65],
    ],
  ],
  [
    'baignoire',
    [
      b => {
        b.box(0.75, 0.55, 1.7, 0, 0.1, 0, LINEN, 'plaster')
        // The tub is a solid block that ends at 0.65, so its contents are a thin slab that rises
        // 0.01 above it.
        b.box(0.6, 0.02, 1.5, 0, 0.64, 0, '#4a3a2a', 'glow')
        for (const x of SIDES) {
          for (const z of SIDES) b.box(0.08, 0.1, 0.08, 0.3 * x, 0, 0.75 * z, '#8a7a50')
        }
      },
      [0.75, 1.7, 0.65],
    ],
  ],
  [
    'évier',
    [
      b => {
        b.box(1, 0.85, 0.55, 0, 0, 0, '#8a8478', 'wood')
        b.box(0.6, 0.02, 0.4, 0, 0.86, 0, '#5a5a5e', 'metal')
      },
      [1, 0.55, 0.87],
    ],
  ],
  [
    'poêle',
    [
      b => {
        b.box(0.9, 0.75, 0.6, 0, 0.12, 0, '#1e1e20', 'metal')
        legs(b, 0.85, 0.55, 0.12)
        // The pipe starts on the top of the body, 0.12 + 0.75 = 0.87. The height listed stops
        // there and leaves the pipe out.
        b.cyl(0.08, 0.08, 1.6, 6, 0.25, 0.87, 0.15, '#1e1e20')
        b.box(0.25, 0.12, 0.02, -0.2, 0.35, -0.31, '#ff7a30', 'glow')
      },
      [0.9, 0.6, 0.87],
    ],
  ],
  [
    'piano',
    [
      b => {
        b.box(1.5, 1.25, 0.6, 0, 0, 0, '#1a1414', 'wood')
        // The keyboard juts out to z = −0.525 before a body that starts at −0.3, which is why the
        // depth listed is 0.85 and not 0.6.
        b.box(1.4, 0.05, 0.25, 0, 0.72, -0.4, '#e8e4d8')
        b.box(1.4, 0.04, 0.06, 0, 0.75, -0.47, '#101010')
      },
      [1.5, 0.85, 1.25],
    ],
  ],
  [
    'coffre',
    [
      b => {
        b.box(0.9, 0.5, 0.5, 0, 0, 0, '#4a3020', 'wood')
        // Wider and deeper than the chest by 0.02, so the band stands 0.01 proud on each side.
        b.box(0.92, 0.04, 0.52, 0, 0.35, 0, '#2a2a2a')
      },
      [0.9, 0.5, 0.5],
    ],
  ],
  [
    'autel',
    [
      b => {
        b.box(1.8, 1, 0.8, 0, 0, 0, '#6a6660', 'stone')
        b.box(1.9, 0.05, 0.9, 0, 1, 0, '#d8d0c0')
        for (const s of SIDES) {
          // The candles stand on the slab, whose top at 1.05 is the height listed; the flames
          // start where the candles end, at 1.3.
          b.cyl(0.03, 0.03, 0.25, 5, 0.7 * s, 1.05, 0, '#e8e0d0')
          b.box(0.04, 0.06, 0.04, 0.7 * s, 1.3, 0, '#ffb050', 'glow')
        }
      },
      [1.8, 0.8, 1.05],
    ],
  ],
  [
    'caisses',
    [
      b => {
        b.box(0.7, 0.7, 0.7, 0, 0, 0, '#7a6040', 'boards')
        b.box(0.6, 0.6, 0.6, 0.15, 0.7, 0.05, '#6a5038', 'boards', 0.4)
        // This crate stands beside the stack, so the group is not centred on its origin: before
        // the turns it goes from x = −0.35 to 1.05, the 1.4 listed.
        b.box(0.6, 0.6, 0.6, 0.75, 0, 0.1, '#7a6040', 'boards', -0.2)
      },
      [1.4, 0.8, 1.3],
    ],
  ],
  [
    'cheminée',
    [
      b => {
        b.box(2.2, 1.4, 0.6, 0, 0, 0, '#6a645c', 'stone')
        // The hearth is no hollow but a dark block 0.02 proud of the stone. The embers reach
        // further forward still, to z = −0.345, or the dark block would hide them.
        b.box(1.1, 0.9, 0.2, 0, 0.05, -0.22, '#0c0a08')
        b.box(0.9, 0.18, 0.25, 0, 0.08, -0.22, '#ff7a30', 'glow')
        b.box(2.4, 0.12, 0.72, 0, 1.4, 0, '#4a3424', 'wood')
        b.box(1.6, 1.7, 0.5, 0, 1.52, 0.05, '#6a645c', 'stone')
      },
      [2.4, 0.72, 3.2],
    ],
  ],
  [
    'télescope',
    [
      b => {
        for (let k = 0; k < 3; k++) {
          // 2.1 radians is close to a third of a turn, so the three feet are evenly spread.
          const x = Math.sin(2.1 * k)
          const z = Math.cos(2.1 * k)
          // each leans inwards: they meet under the tube
          const leg = pole(0.03, 0.03, 1.3, 5)
          b.put(leg, BLACK_WOOD, 'wood', 0.3 * x, 0, 0.3 * z, -0.25 * z, 0, 0.25 * x)
        }
        b.put(pole(0.09, 0.14, 1.9, 8), '#9a7a44', 'metal', 0, 1.15, 0, 0.95)
      },
      [0.9, 0.9, 2],
    ],
  ],
  ['trou rapiécé', [patchedHole, [3.8, 3.4, 0.22]]],
  ['fragment', [fallenFragment, [2.6, 2.6, 1.2]]],
  [
    'bassin de sève',
    [
      b => {
        for (const s of SIDES) b.box(3.4, 0.55, 0.3, 0, 0, 1.05 * s, '#5a564e', 'stone')
        for (const s of SIDES) b.box(0.3, 0.55, 2.4, 1.55 * s, 0, 0, '#5a564e', 'stone')
        // The edges run 0.05 into the walls on each side, so no gap shows, and the surface at 0.44
        // stays below the rim at 0.55.
        b.box(2.9, 0.02, 1.9, 0, 0.42, 0, '#8a120c', 'glow')
      },
      [3.4, 2.4, 0.55],
    ],
  ],
  [
    'cocon',
    [
      b => {
        b.box(0.75, 1.9, 0.6, 0, 0, 0, '#5a1e22', 'plaster', 0.2)
        b.box(0.5, 1.55, 0.45, 0.06, 0.2, 0.06, '#7a2a2e', 'plaster', -0.3)
        b.box(0.06, 1.6, 0.04, 0.2, 0.15, -0.31, '#2a0c0c', 'vc', 0.2)
        b.box(0.06, 1.4, 0.04, -0.18, 0.25, -0.3, '#2a0c0c', 'vc', 0.1)
        b.put(pole(0.04, 0.08, 1.4, 5), '#3e1818', 'vc', 0, 0.05, 0.25, FLAT)
      },
      [0.8, 0.7, 1.9],
    ],
  ],
])

/**
 * The chair is among them, though addFurniture gives no size for it.
 */
export const SKETCHED_FURNITURE: readonly string[] = [...FURNITURE.keys()]

/** Where something came up through the floor: boards and a tarpaulin over it, a glow in the cracks. */
function patchedHole(b: BatchBuilder): void {
  // This has to stay a function declaration: the table above names it while the module loads,
  // before a const down here would have its value.
  const g = rng(41)
  b.box(3.6, 0.02, 3.2, 0, 0.004, 0, '#050403')
  for (let n = 0; n < 7; n++) {
    const colour = n % 3 ? '#6a5034' : '#7a6040'
    b.box(3.9, 0.045, 0.24, 0, 0.03, -1.45 + 0.48 * n, colour, 'boards', 0.3 * (g() - 0.5))
  }
  for (const x of [-1.25, 1.3]) b.box(0.2, 0.17, 3.7, x, 0.03, 0, '#4a3624', 'wood', 0.2 * (g() - 0.5))
  b.box(2.1, 0.015, 1.7, 0.35, 0.082, 0.25, '#2c3d38', 'carpet', 0.35)
  for (let n = 0; n < 5; n++) {
    const w = 0.5 + 0.6 * g()
    const x = 2.6 * (g() - 0.5)
    // The heights are layered: the dark sheet ends at 0.024, the glow lies from 0.026 to 0.038 and
    // the boards reach 0.075. So the glow shows only where no board covers it.
    b.box(w, 0.012, 0.05, x, 0.026, -1.2 + 0.6 * n, '#ff3a1a', 'glow', 0.4 * (g() - 0.5))
  }
}

/** A piece of the meteorite, with the stones it threw up and the roots it has put out. */
function fallenFragment(b: BatchBuilder): void {
  const g = rng(97)
  b.box(4.2, 0.02, 4.2, 0, 0.004, 0, '#140d0b')
  for (let n = 0; n < 14; n++) {
    const a = (TAU * n) / 14
    const out = 2 + 0.5 * g()
    const s = 0.3 + 0.5 * g()
    // The stones lie 2 to 2.5 from the middle, outside the 2.6 by 2.6 listed, which takes in the
    // fragment alone.
    b.box(1.4 * s, s, s, out * Math.cos(a), 0, out * Math.sin(a), '#4a4640', 'stone', 3 * g())
  }
  b.box(1, 0.75, 0.9, 0, 0.02, 0, '#25201e', 'stone', 0.5)
  b.box(0.7, 0.55, 0.75, 0.18, 0.62, 0.05, '#2a2422', 'stone', 1.2)
  b.box(0.55, 0.45, 0.5, -0.3, 0.5, -0.2, '#221c1a', 'stone', 2.3)
  // Each glowing slab has the same turn as one of the three stones above and is deeper than it,
  // 0.95 against 0.9 here, so that its edges come out as veins. Turn a stone and its slab
  // together.
  b.box(0.05, 0.55, 0.95, 0.02, 0.1, 0, '#ff3a1a', 'glow', 0.5)
  b.box(0.05, 0.55, 0.95, 0.15, 0.6, 0.05, '#ff3a1a', 'glow', 1.2)
  b.box(0.05, 0.55, 0.95, -0.25, 0.45, -0.15, '#ff3a1a', 'glow', 2.3)
  for (let n = 0; n < 9; n++) {
    const a = (TAU * n) / 9 + g()
    const root = pole(0.05, 0.11, 1.6 + 1.8 * g(), 5)
    // Once the root is laid along +z, the turn of π/2 − a points it in the direction (cos a, sin
    // a) in which its foot lies, so it grows outwards, the thick end at the stone.
    b.put(root, '#3e1818', 'vc', 0.5 * Math.cos(a), 0.08, 0.5 * Math.sin(a), FLAT, Math.PI / 2 - a)
  }
}
