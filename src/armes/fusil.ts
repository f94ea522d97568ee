// The pump shotgun from the sheriff's rack: walnut, blued steel, a brass bead.

import { Group } from 'three'
import { hexToRgb } from '../shared/colours'
import { box, drum, extrude, type PartMap, type Profile, partMap, taper, tube } from '../shared/shapes'
import { GunAtlas, grain, muzzle, polished, rings, times, WOOD } from './atlas'
import { Assembly, drawBack } from './montage'
import type { GunModel } from './types'

/**
 * Builds the shotgun from side outlines in one drawing, with x toward the muzzle, y up and the
 * bore on y = 0. Stock and receiver are shaped first, because painting needs their maps between
 * atlas and drawing. An Assembly then merges the still parts into one mesh and the pump into
 * another, both on one material, and moves the origin to the grip. Afterwards only the pump
 * changes place, through pose.
 */
const BLACK = hexToRgb('#26282d')
const EDGE = hexToRgb('#5d6577')
const DEEP = hexToRgb('#0b0c0e')
const STEEL = hexToRgb('#30333a')
const BOLT = hexToRgb('#5f646d')

/**
 * Each entry is x, y, width and height in atlas pixels. The painters below test fixed rows such as
 * 31 and 15, the last ones of regions 32 and 16 high, so a change of size must be carried over
 * there.
 */
const REGIONS = {
  stock: [0, 0, 128, 64],
  woodTop: [128, 0, 128, 32],
  recvL: [128, 32, 128, 32],
  pump: [0, 64, 128, 32],
  recvR: [128, 64, 128, 32],
  metal: [0, 96, 64, 32],
  barrel: [64, 96, 64, 16],
  tube: [64, 112, 64, 16],
  recvTop: [128, 96, 128, 16],
  recvBot: [128, 112, 128, 16],
  pad: [0, 128, 64, 32],
  cap: [64, 128, 32, 32],
  bore: [96, 128, 16, 16],
  bead: [112, 128, 16, 16],
  woodEnd: [128, 128, 32, 32],
} as const

/** Height of the magazine tube's axis under the barrel's. */
const MAGAZINE = -0.0228

/**
 * Ties the magazine tube to the barrel: it starts below the tube's underside at −0.0336 and ends
 * inside the barrel, whose radius is 0.0098.
 */
const BAND: Profile = [
  [0.9, -0.0365],
  [0.928, -0.0365],
  [0.928, -0.006],
  [0.9, -0.006],
]
const RECEIVER: Profile = [
  [0.3, -0.038],
  [0.503, -0.038],
  [0.508, -0.032],
  [0.508, 0.0115],
  [0.503, 0.0165],
  [0.335, 0.0165],
  [0.306, 0.0095],
  [0.3, 0.004],
]
/**
 * The top edge at −0.037 sits 1 mm inside the receiver, whose underside is at −0.038, so no gap
 * shows between them.
 */
const GUARD: Profile = [
  [0.316, -0.037],
  [0.468, -0.037],
  [0.466, -0.0455],
  [0.42, -0.047],
  [0.416, -0.06],
  [0.404, -0.0745],
  [0.372, -0.078],
  [0.346, -0.074],
  [0.333, -0.061],
  [0.325, -0.0475],
  [0.317, -0.046],
]
const GUARD_HOLE: Profile = [
  [0.338, -0.0495],
  [0.409, -0.0495],
  [0.406, -0.06],
  [0.398, -0.0695],
  [0.372, -0.0725],
  [0.351, -0.069],
  [0.341, -0.059],
]
/**
 * Stands in the guard's hole. Its top at −0.0485 is sunk 1 mm into the metal above the hole, and
 * its tip at −0.068 stays clear of the hole's lower edge at −0.0725.
 */
const TRIGGER: Profile = [
  [0.369, -0.0485],
  [0.376, -0.0485],
  [0.3775, -0.058],
  [0.374, -0.0675],
  [0.3695, -0.068],
  [0.3715, -0.058],
]
/**
 * Runs 2 mm into the receiver in front, and its rear edge lies inside the rubber pad, so both
 * joints are covered.
 */
const STOCK: Profile = [
  [0.302, -0.037],
  [0.302, 0.004],
  [0.258, -0.012],
  [0.16, -0.026],
  [0.046, -0.047],
  [0.042, -0.183],
  [0.15, -0.123],
  [0.205, -0.098],
  [0.24, -0.09],
  [0.266, -0.08],
  [0.288, -0.062],
  [0.3, -0.047],
]
const PAD: Profile = [
  [0.02, -0.045],
  [0.044, -0.047],
  [0.042, -0.183],
  [0.018, -0.184],
]

export function buildShotgun(): GunModel {
  const atlas = new GunAtlas(256, 870, REGIONS)
  const receiver = extrude(RECEIVER, -0.0143, 0.0143, 0.0018)
  const stock = taper(
    extrude(STOCK, -0.02, 0.02, 0.0055),
    [
      [0.05, 0.0205],
      [0.15, 0.0185],
      [0.24, 0.014],
      [0.3, 0.0142],
    ],
    0.02,
  )
  // The same two geometries go into the body below, so what is painted at a place in the drawing
  // lands there on the gun.
  paint(atlas, partMap(stock), partMap(receiver))

  // The second argument is the drawing's point that becomes the origin. The muzzle at (1, 0) thus
  // lands at y 0.045 and z 0.72.
  const gun = new Assembly(atlas, [0.28, -0.045])
  // A part with no region for its underside takes that of its top, as the stock does with woodTop;
  // with neither, it takes the side's.
  const body = gun.mesh('fusil', [
    [
      tube([
        [0.485, 0.0098],
        [1, 0.0098],
      ]),
      { side: 'barrel', end: 'bore' },
    ],
    [box(0.986, 0.992, 0.009, 0.0138, -0.0022, 0.0022), 'bead'],
    [
      tube(
        [
          [0.5, 0.0108],
          [0.93, 0.0108],
        ],
        { y: MAGAZINE },
      ),
      { side: 'tube', end: 'metal' },
    ],
    [extrude(BAND, -0.0125, 0.0125, 0.002), 'metal'],
    [
      tube(
        [
          [0.928, 0.0122],
          [0.952, 0.0122],
          [0.962, 0.0092],
        ],
        { y: MAGAZINE },
      ),
      { side: 'cap', end: 'metal' },
    ],
    [
      tube(
        [
          [0.866, 0.0122],
          [0.88, 0.0122],
        ],
        { y: MAGAZINE },
      ),
      'metal',
    ],
    [receiver, { R: 'recvR', L: 'recvL', top: 'recvTop', bot: 'recvBot', end: 'metal' }],
    [extrude(GUARD, -0.0068, 0.0068, 0.001, [GUARD_HOLE]), 'metal'],
    [extrude(TRIGGER, -0.0026, 0.0026), 'metal'],
    [drum(0.0034, 0.019, 6, [0.333, -0.0425, 0], 'across'), 'metal'],
    [stock, { side: 'stock', top: 'woodTop', end: 'woodEnd' }],
    [extrude(PAD, -0.0212, 0.0212, 0.004), 'pad'],
  ])
  // No pivot is given, so the group rests at zero. The two bars reach 13 mm into the receiver at
  // rest and lie within its half-width of 0.0143, so they slide inside. At pump = 0.085 the wood's
  // rear end moves from 0.594 to 0.509, just short of the receiver's front at 0.508.
  const pump = gun.moving('pompe (mobile)', 'pompe', [
    [
      tube(
        [
          [0.594, 0.02, 0.018],
          [0.608, 0.0235, 0.0215],
          [0.77, 0.0235, 0.0215],
          [0.784, 0.02, 0.018],
        ],
        { y: -0.019 },
      ),
      { side: 'pump', end: 'woodEnd' },
    ],
    [box(0.495, 0.596, -0.0275, -0.0195, 0.0102, 0.0122), 'metal'],
    [box(0.495, 0.596, -0.0275, -0.0195, -0.0122, -0.0102), 'metal'],
  ])

  const model = new Group()
  model.name = 'Remington 870'
  model.add(body, pump.group)
  // The length is the muzzle at 1 less the pad's rear at 0.018. The eject point has z 0.025 in the
  // drawing, which becomes x −0.025: the gun's right is −x, about 1 cm off the receiver's wall.
  // The laser's bottom is the magazine tube's underside, −0.0228 − 0.0108.
  return {
    name: 'fusil à pompe',
    model,
    length: 0.982,
    points: {
      muzzle: gun.point(1, 0),
      eject: gun.point(0.456, -0.005, 0.025),
      butt: gun.point(0.019, -0.115),
      pump: gun.point(0.689, -0.019),
      laser: {
        bottom: gun.point(0, -0.0336).y,
        front: gun.point(0.895, 0).z,
        size: [0.055, 0.022, 0.024],
      },
    },
    // Sets the distance from rest rather than adding to it, so repeated calls do not pile up and a
    // call without pump brings it forward again.
    pose({ pump: back = 0 } = {}) {
      drawBack(pump, back)
    },
  }
}

function paint(atlas: GunAtlas, stock: PartMap, receiver: PartMap): void {
  atlas.paint('metal', () => BLACK, 7)
  atlas.paint('stock', (u, v) => grain(u, v, 1.1, 1), 6)
  atlas.outline('stock', stock, STOCK, '#24100a', 2)
  atlas.paint('woodTop', (u, v) => grain(u, v, 0.8, 4), 6)
  atlas.paint('woodEnd', rings, 6)
  atlas.paint(
    'pump',
    (u, v, px) => {
      // Repeats every nine pixels: columns 19 and 20 are dark and 21 is light. Outside u 0.08 to
      // 0.92 the wood stays plain.
      const groove = (px + 8) % 9
      const ridged = u >= 0.08 && u <= 0.92
      if (ridged && groove <= 1) return WOOD.oil
      return ridged && groove === 2 ? times(WOOD.light, 1.1) : grain(u, v, 1.3, 7)
    },
    6,
  )
  atlas.paint(
    'recvL',
    (u, _v, px, py) => {
      // v runs downward on the sides, so row 0 is the upper edge, which catches the light, and row
      // 31 the lower one.
      if (py === 0) return EDGE
      if (py === 31) return times(BLACK, 0.7)
      return py === 13 && u > 0.25 && u < 0.62 && px % 4 ? times(BLACK, 1.4) : BLACK
    },
    7,
  )
  // The port on the right shows the bolt that closes it.
  const port = { x0: 0.424, x1: 0.492, y0: -0.016, y1: 0.007 }
  atlas.paint(
    'recvR',
    (u, v, _px, py) => {
      if (py === 0) return EDGE
      // Back into the drawing's coordinates, so that the port is given in the same measures as the
      // outlines and the eject point.
      const [x, y] = [receiver.x(u), receiver.y(v)]
      if (x > port.x0 && x < port.x1 && y > port.y0 && y < port.y1) {
        // The bolt fills only the rear of the port, x 0.424 to 0.452; the rest stays dark.
        return x < 0.452 && y > -0.012 && y < 0.002 ? BOLT : DEEP
      }
      return py === 31 ? times(BLACK, 0.7) : BLACK
    },
    7,
  )
  atlas.draw('recvR', (ctx, x, y) => {
    // The port's upper limit y1 gives the top, because canvas rows count downward.
    const [left, top] = [x(receiver.u(port.x0)), y(receiver.v(port.y1))]
    const [right, bottom] = [x(receiver.u(port.x1)), y(receiver.v(port.y0))]
    ctx.strokeStyle = '#59606f'
    ctx.lineWidth = 1
    // Half a pixel outward on each side puts the one-pixel line around the port instead of over
    // it.
    ctx.strokeRect(left - 0.5, top - 0.5, right - left + 1, bottom - top + 1)
  })
  atlas.paint('recvTop', (_u, _v, _px, py) => (py === 0 || py === 15 ? times(EDGE, 0.85) : BLACK), 6)
  atlas.paint(
    'recvBot',
    (u, v) => {
      // A dark opening with a steel plate inside it; the plate's test matters only within the
      // opening.
      const open = u > 0.34 && u < 0.92 && v > 0.22 && v < 0.78
      return open ? (u > 0.5 && u < 0.85 ? STEEL : DEEP) : BLACK
    },
    6,
  )
  atlas.paint(
    'barrel',
    polished(STEEL, [
      [1, 1.45],
      [12, 1],
      [15, 0.7],
    ]),
    6,
  )
  atlas.paint('tube', polished(STEEL, [[1, 1.3]]), 6)
  atlas.paint('cap', (_u, _v, px) => (px % 3 ? times(STEEL, 1.2) : DEEP), 5)
  atlas.paint('bore', muzzle(0.32, 0.46, hexToRgb('#040405'), times(EDGE, 0.9), BLACK), 4)
  const [lit, brass] = [hexToRgb('#f0d890'), hexToRgb('#b08a3a')]
  atlas.paint('bead', (_u, v) => (v < 0.4 ? lit : brass), 8)
  const [spacer, rib, rubber] = [hexToRgb('#cfcabd'), hexToRgb('#101012'), hexToRgb('#1c1c1f')]
  // The light spacer lies toward the stock, at about x 0.040 to 0.042 of the drawing. Elsewhere
  // every fourth row is a darker rib.
  atlas.paint('pad', (u, _v, _px, py) => (u > 0.86 && u < 0.93 ? spacer : py % 4 ? rubber : rib), 4)
}
