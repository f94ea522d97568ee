// The hunting rifle with its scope: one shot, then the bolt.

import { Group, IcosahedronGeometry, TorusGeometry } from 'three'
import { hexToRgb } from '../shared/colours'
import { pointInPolygon } from '../shared/maths'
import { box, drum, extrude, type PartMap, type Profile, partMap, rod, taper, tube } from '../shared/shapes'
import { checkering, GunAtlas, grain, mix, muzzle, polished, times, WOOD } from './atlas'
import { Assembly, drawBack, type Part } from './montage'
import type { GunModel } from './types'

const BLUE = hexToRgb('#1e2330')
const EDGE = hexToRgb('#56637e')
const DEEP = hexToRgb('#0a0b0f')
const SCOPE = hexToRgb('#1b1c20')
const STEEL = hexToRgb('#8a8f98')

/**
 * Each entry is x, y, width and height in pixels of the 256-pixel atlas. The rectangles must not
 * overlap, and an unknown name throws. Painters below count on some sizes: the barrel's bands end
 * at row 15 of 16, and the tip's last columns start at 29 of 32.
 */
const REGIONS = {
  stock: [0, 0, 256, 64],
  woodTop: [0, 64, 128, 32],
  metal: [128, 64, 64, 32],
  barrel: [192, 64, 64, 16],
  bore: [192, 80, 16, 16],
  lens: [208, 80, 16, 16],
  turret: [224, 80, 32, 16],
  recvR: [0, 96, 128, 32],
  steel: [128, 96, 64, 32],
  scope: [0, 128, 128, 32],
  pad: [128, 128, 64, 32],
  tip: [192, 128, 32, 32],
  ring: [224, 128, 32, 32],
} as const

/** Height of the scope's axis above the bore. */
const AXIS = 0.048

/**
 * Profiles are pairs of distance along the gun and height, with the bore at height 0 and the butt
 * near distance 0. The edge at 0.8 is shared with TIP, and the edge from (0.02, -0.038) to (0.017,
 * -0.168) with PAD, so move those points together or a gap opens.
 */
const STOCK: Profile = [
  [0.8, -0.031],
  [0.8, -0.006],
  [0.535, -0.003],
  [0.3, -0.003],
  [0.282, -0.012],
  [0.232, -0.021],
  [0.215, -0.019],
  [0.095, -0.015],
  [0.066, -0.032],
  [0.02, -0.038],
  [0.017, -0.168],
  [0.165, -0.112],
  [0.2, -0.097],
  [0.228, -0.11],
  [0.258, -0.113],
  [0.27, -0.104],
  [0.292, -0.066],
  [0.306, -0.047],
  [0.33, -0.041],
  [0.52, -0.041],
  [0.64, -0.035],
]
/**
 * Eight points of an ellipse centred on (0.135, -0.05), so it spans 0.077 to 0.193 in length. It
 * is extruded on the side away from the bolt handle, with its inner face at 0.016, sunk in the
 * wood.
 */
const CHEEK: Profile = Array.from({ length: 8 }, (_, k) => {
  const a = (k * Math.PI) / 4
  return [0.135 + 0.058 * Math.cos(a), -0.05 + 0.021 * Math.sin(a)] as const
})
const TIP: Profile = [
  [0.8, -0.031],
  [0.828, -0.027],
  [0.828, -0.009],
  [0.8, -0.006],
]
const PAD: Profile = [
  [0, -0.037],
  [0.02, -0.038],
  [0.017, -0.168],
  [-0.002, -0.169],
]
const GUARD: Profile = [
  [0.302, -0.044],
  [0.372, -0.044],
  [0.366, -0.06],
  [0.352, -0.069],
  [0.322, -0.069],
  [0.307, -0.06],
]
/**
 * Cut out of GUARD, so its points must stay inside that outline. TRIGGER starts at -0.046, above
 * the hole's top edge of -0.0475, and so hangs from the rim instead of floating.
 */
const GUARD_HOLE: Profile = [
  [0.313, -0.0475],
  [0.36, -0.0475],
  [0.356, -0.059],
  [0.347, -0.0635],
  [0.325, -0.0635],
  [0.314, -0.057],
]
const TRIGGER: Profile = [
  [0.338, -0.046],
  [0.344, -0.046],
  [0.345, -0.054],
  [0.342, -0.061],
  [0.338, -0.0605],
  [0.34, -0.054],
]

/** Checkered panels at the wrist and at the fore-end. */
const PANELS: readonly Profile[] = [
  [
    [0.232, -0.03],
    [0.282, -0.022],
    [0.292, -0.05],
    [0.262, -0.1],
    [0.226, -0.096],
  ],
  [
    [0.54, -0.009],
    [0.67, -0.009],
    [0.655, -0.028],
    [0.555, -0.03],
  ],
]

/** A stud under the wood, and the ring that a strap goes through. */
function swivel(x: number, y: number): Part[] {
  // The stud reaches 0.006 above y to sink into the wood. The ring's top, at y - 0.002, overlaps
  // the stud's foot at y - 0.004, which keeps the two joined.
  return [
    [box(x - 0.004, x + 0.004, y - 0.004, y + 0.006, -0.003, 0.003), 'metal'],
    [new TorusGeometry(0.0075, 0.0015, 3, 6).translate(x, y - 0.011, 0), 'metal'],
  ]
}

/** Ring and base that hold the scope. */
function scopeMount(x: number): Part[] {
  // x has to fall on the narrow part of the scope, between 0.282 and 0.483, where its radius of
  // 0.0127 fits within the ring's 0.015.
  const ring = tube(
    [
      [x - 0.0065, 0.015],
      [x + 0.0065, 0.015],
    ],
    { y: AXIS },
  )
  return [
    [ring, 'ring'],
    [box(x - 0.0065, x + 0.0065, 0.017, 0.0338, -0.0075, 0.0075), 'ring'],
    [box(x - 0.012, x + 0.012, 0.0152, 0.0195, -0.0085, 0.0085), 'metal'],
  ]
}

/**
 * The stock, receiver and scope are shaped first because painting needs their maps: these turn a
 * place in the atlas back into profile coordinates, so that details land on the right spot of the
 * shape. The body then becomes one mesh, and the bolt a group of its own that pose() can move.
 */
export function buildRifle(): GunModel {
  const atlas = new GunAtlas(256, 700, REGIONS)
  const receiver = tube([
    [0.305, 0.0172],
    [0.53, 0.0172],
  ])
  // Pairs of distance and half width: the slab, 0.021 to each side, narrows to 0.015 at the wrist
  // and widens again around the receiver.
  const stock = taper(
    extrude(STOCK, -0.021, 0.021, 0.005),
    [
      [0.03, 0.021],
      [0.2, 0.017],
      [0.26, 0.015],
      [0.3, 0.0185],
      [0.53, 0.0185],
      [0.62, 0.018],
      [0.8, 0.0155],
    ],
    0.021,
  )
  const scope = tube(
    [
      [0.21, 0.0175],
      [0.214, 0.0195],
      [0.254, 0.0195],
      [0.282, 0.0127],
      [0.483, 0.0127],
      [0.52, 0.0222],
      [0.556, 0.0222],
      [0.558, 0.0185],
    ],
    { y: AXIS },
  )
  paint(atlas, partMap(stock), partMap(receiver), partMap(scope))

  // This profile point becomes the model's origin. The muzzle at (1.1, 0) thus ends up at z = 1.1
  // - 0.262 = 0.838 and y = 0.06, and a positive sideways offset becomes negative x.
  const gun = new Assembly(atlas, [0.262, -0.06])
  const body = gun.mesh('carabine', [
    [
      tube([
        [0.528, 0.0145],
        [0.62, 0.0128],
        [1.1, 0.0085],
      ]),
      { side: 'barrel', end: 'bore' },
    ],
    [receiver, { R: 'recvR', side: 'metal' }],
    [box(0.282, 0.306, -0.009, -0.001, -0.0055, 0.0055), 'metal'],
    [stock, { side: 'stock', top: 'woodTop', end: 'woodTop' }],
    [extrude(CHEEK, -0.0245, -0.016, 0.003), 'woodTop'],
    [extrude(TIP, -0.0155, 0.0155, 0.004), 'tip'],
    [extrude(PAD, -0.0215, 0.0215, 0.004), 'pad'],
    [extrude(GUARD, -0.005, 0.005, 0.0008, [GUARD_HOLE]), 'metal'],
    [box(0.33, 0.47, -0.0435, -0.0395, -0.012, 0.012), 'metal'],
    [extrude(TRIGGER, -0.0025, 0.0025), 'metal'],
    ...swivel(0.735, -0.0355),
    ...swivel(0.111, -0.1355),
    [scope, { side: 'scope', end: 'lens' }],
    [box(0.369, 0.397, 0.0365, 0.0622, -0.0115, 0.0142), 'scope'],
    [drum(0.0095, 0.012, 8, [0.383, 0.068, 0], 'up'), 'turret'],
    [drum(0.0095, 0.012, 8, [0.383, 0.048, 0.02], 'across'), 'turret'],
    ...scopeMount(0.318),
    ...scopeMount(0.47),
  ])
  // It turns about the bore.
  const bolt = gun.moving(
    'culasse (mobile)',
    'culasse',
    [
      [
        tube([
          [0.29, 0.0095],
          [0.455, 0.0095],
        ]),
        'steel',
      ],
      [
        tube([
          [0.262, 0.0075],
          [0.27, 0.0105],
          [0.291, 0.0105],
        ]),
        'metal',
      ],
      [rod([0.316, -0.001, 0.007], [0.302, -0.02, 0.043], 0.0036), 'metal'],
      [new IcosahedronGeometry(0.0088, 0).translate(0.3, -0.0235, 0.048), 'metal'],
    ],
    gun.point(0.262, 0),
  )

  const model = new Group()
  model.name = 'Remington 700'
  model.add(body, bolt.group)
  // The length runs from the pad's rear at -0.002 to the muzzle at 1.1. These points repeat
  // numbers from the shapes above, so a change to the barrel, pad, knob or scope must be made here
  // too.
  return {
    name: 'carabine à lunette',
    model,
    length: 1.102,
    points: {
      muzzle: gun.point(1.1, 0),
      eject: gun.point(0.425, 0.01, 0.024),
      butt: gun.point(-0.002, -0.103),
      fore: gun.point(0.64, -0.019),
      bolt: gun.point(0.3, -0.0235, 0.048),
      eyepiece: gun.point(0.21, AXIS),
      laser: null,
    },
    pose({ lift = 0, back = 0 } = {}) {
      // The knob rests at x = -0.048 and 0.0235 below the bore, so it takes a negative turn to
      // raise it: a lift of 1.05 radians brings it to about 0.030 above. Both values are set from
      // rest, not added to the last pose.
      bolt.group.rotation.z = -lift
      drawBack(bolt, back)
    },
  }
}

/**
 * Fills the regions one by one. Within a region the order counts: outlines and screws go on after
 * the base colour, which would otherwise cover them.
 */
function paint(atlas: GunAtlas, stock: PartMap, receiver: PartMap, scope: PartMap): void {
  const [white, cap] = [hexToRgb('#d8d2c4'), hexToRgb('#121214')]
  const worn = times(WOOD.mid, 0.72)
  atlas.paint('metal', () => BLUE, 7)
  atlas.paint(
    'stock',
    (u, v, px, py) => {
      const [x, y] = [stock.x(u), stock.y(v)]
      // The first match wins. At distance 0.25, a height of -0.105 gives the white line and -0.11
      // the dark cap beneath it; the wrist panel ends at -0.1, clear of both.
      if (x > 0.224 && x < 0.268 && y < -0.104) return y < -0.1065 ? cap : white
      if (PANELS.some(panel => pointInPolygon(panel, x, y))) return checkering(px, py, WOOD.mid, worn)
      return grain(u, v, 1.6, 2)
    },
    6,
  )
  atlas.outline('stock', stock, STOCK, '#24100a', 2)
  atlas.paint('woodTop', (u, v) => grain(u, v, 0.8, 5), 6)
  // Rows 0 and 1 are brightest, 2 to 12 slightly lifted, and 13 to 15 dark.
  atlas.paint(
    'barrel',
    polished(BLUE, [
      [1, 1.9],
      [12, 1.15],
      [15, 0.7],
    ]),
    6,
  )
  atlas.paint('bore', muzzle(0.2, 0.42, hexToRgb('#030304'), times(EDGE, 0.9), BLUE), 4)
  atlas.paint(
    'recvR',
    (u, v, _px, py) => {
      const [x, y] = [receiver.x(u), receiver.y(v)]
      // The ejection port, around the eject point at 0.425. Its upper edge and front end are dark
      // and the rest shows dulled steel: (0.42, 0.01) is steel, (0.455, 0.01) dark.
      if (x > 0.392 && x < 0.462 && y > 0.004) return y > 0.0155 || x > 0.45 ? DEEP : times(STEEL, 0.75)
      return py < 2 ? EDGE : BLUE
    },
    7,
  )
  // Shifting by 2 groups pixels in fours, which gives a chequer of 4 × 4 squares.
  atlas.paint('steel', (_u, _v, px, py) => times(STEEL, ((px >> 2) + (py >> 2)) % 2 ? 1.12 : 0.86), 6)
  const shine = mix(SCOPE, EDGE, 0.7)
  atlas.paint(
    'scope',
    (u, _v, px, py) => {
      const x = scope.x(u)
      // Odd columns darken only on the wide eyepiece, which spans 0.214 to 0.254, and read as
      // ridges.
      if (x > 0.216 && x < 0.25 && px % 2) return times(SCOPE, 0.55)
      return py < 2 ? shine : SCOPE
    },
    6,
  )
  const [glint, near, far] = [hexToRgb('#e8f4ff'), hexToRgb('#123c48'), hexToRgb('#06141a')]
  atlas.paint('lens', (u, v) => {
    const d = Math.hypot(u - 0.5, v - 0.5)
    if (d > 0.42) return SCOPE
    // A piece of a circle of radius 0.3 about (0.62, 0.62), kept to one corner: (0.41, 0.41) lies
    // 0.297 from that centre and so shines. Elsewhere 2.2 * d stays below 0.93, so the mix does
    // not run past its far colour.
    const arc = Math.abs(Math.hypot(u - 0.62, v - 0.62) - 0.3) < 0.06 && u < 0.6 && v < 0.6
    return arc ? glint : mix(near, far, 2.2 * d)
  })
  atlas.paint('turret', (_u, _v, px) => times(SCOPE, px % 2 ? 0.6 : 1.35), 4)
  const lit = mix(SCOPE, EDGE, 0.6)
  atlas.paint('ring', (_u, _v, _px, py) => (py < 2 ? lit : SCOPE), 6)
  // An identity map: the screws are placed by fractions of the region itself, not by rifle
  // coordinates.
  const across: PartMap = { u: x => x, v: y => y, x: u => u, y: v => v }
  for (const x of [0.3, 0.7]) atlas.screw('ring', across, x, 0.5, 2, '#5c6170', '#0b0b0d')
  const [spacer, rib, rubber] = [hexToRgb('#d6d0c2'), hexToRgb('#0f0f11'), hexToRgb('#1b1b1e')]
  // The spacer is tested first, so the ribs on every fourth row stop at it.
  atlas.paint('pad', (u, _v, _px, py) => (u > 0.85 && u < 0.92 ? spacer : py % 4 ? rubber : rib), 4)
  const [edge, horn] = [hexToRgb('#3a3a40'), hexToRgb('#121214')]
  atlas.paint('tip', (_u, _v, px, py) => (px > 28 ? spacer : py < 3 ? edge : horn), 3)
}
