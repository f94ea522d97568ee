// Dada's service pistol, and the one that guards wear on their hips.

import { Group } from 'three'
import { hexToRgb } from '../shared/colours'
import { box, curve, extrude, type PartMap, type Profile, partMap, tube } from '../shared/shapes'
import { checkering, GunAtlas, muzzle, polished, times } from './atlas'
import { Assembly, drawBack } from './montage'
import type { GunModel } from './types'

/** Travel of the slide in metres; the hammer's angle when cocked, and what the slide at its rear adds. */
export const BERETTA = { slide: 0.025, cock: 1.05, push: 0.45 }

const BLACK = hexToRgb('#2a2c32')
const EDGE = hexToRgb('#646d80')
const DEEP = hexToRgb('#0c0d10')
const STEEL = hexToRgb('#4a4e57')
const WHITE = hexToRgb('#ecebe2')

/**
 * Each entry is x, y, width and height in pixels. The painters rely on these sizes: row 15 is the
 * last of slide, row 7 the last of slideTop and wall, and the grip's border counts from 32 by 48.
 */
const REGIONS = {
  slide: [0, 0, 64, 16],
  slideTop: [64, 0, 64, 8],
  wall: [64, 8, 64, 8],
  frame: [0, 16, 64, 48],
  grip: [64, 16, 32, 48],
  metal: [96, 16, 32, 32],
  barrel: [96, 48, 32, 16],
  bore: [0, 64, 16, 16],
  sight: [16, 64, 16, 16],
  rsight: [32, 64, 16, 16],
  mag: [48, 64, 16, 16],
  hammer: [64, 64, 16, 16],
  lever: [80, 64, 16, 8],
} as const

// ------------------------------------------------------------------------------------------------- outlines

const SLIDE_REAR: Profile = [
  [0, 0.104],
  [0.108, 0.104],
  [0.108, 0.1135],
  ...curve(3, [0.108, 0.1135], [0.093, 0.1135], [0.085, 0.1302]).slice(0, -1),
  [0.084, 0.1305],
  [0.005, 0.131],
  [0, 0.1265],
]
/**
 * Closes the stretch between the slide's rear block and its front, but only up to 0.1135. The
 * barrel, whose top is at 0.1232, shows above it.
 */
const SLIDE_LEFT: Profile = [
  [0.108, 0.104],
  [0.181, 0.104],
  [0.181, 0.1135],
  [0.108, 0.1135],
]
/** With the notch where the cases leave. */
const SLIDE_RIGHT: Profile = [
  [0.108, 0.104],
  [0.181, 0.104],
  [0.181, 0.1135],
  [0.143, 0.1135],
  [0.139, 0.1085],
  [0.115, 0.1085],
  [0.1115, 0.1135],
  [0.108, 0.1135],
]
/**
 * Begins at 0.181, where both side walls end, and rises from their height to the full slide, so
 * the three pieces read as one.
 */
const SLIDE_FRONT: Profile = [
  [0.181, 0.104],
  [0.2135, 0.104],
  [0.2175, 0.108],
  [0.2175, 0.1245],
  [0.2155, 0.1275],
  [0.192, 0.1278],
  ...curve(2, [0.192, 0.1278], [0.185, 0.1135], [0.181, 0.1135]),
]
/**
 * Drawn as seen from behind, with x across the gun. The notch is 3.2 mm wide, from 0.1335 up to
 * 0.137. It is turned into place when the slide is put together.
 */
const REAR_SIGHT: Profile = [
  [-0.0065, 0.1305],
  [0.0065, 0.1305],
  [0.0065, 0.137],
  [0.0016, 0.137],
  [0.0016, 0.1335],
  [-0.0016, 0.1335],
  [-0.0016, 0.137],
  [-0.0065, 0.137],
]
/**
 * Frame, trigger guard and grip in one outline. The top edge at 0.104 is also the slide's
 * underside, so the slide can travel along x without cutting into it.
 */
const FRAME: Profile = [
  [0.003, 0.104],
  [0.196, 0.104],
  [0.196, 0.0935],
  [0.194, 0.0925],
  [0.1225, 0.0925],
  [0.1215, 0.06],
  [0.1258, 0.0585],
  [0.1258, 0.0532],
  [0.1185, 0.0495],
  [0.074, 0.0495],
  ...curve(2, [0.074, 0.0495], [0.058, 0.0495], [0.0545, 0.058]),
  ...curve(3, [0.0545, 0.058], [0.0435, 0.034], [0.033, 0.0062]),
  [-0.0195, 0.0112],
  ...curve(3, [-0.0195, 0.0112], [-0.0105, 0.05], [0.0005, 0.085]),
  [-0.0045, 0.0905],
  [-0.011, 0.0935],
  [-0.0125, 0.0975],
  [-0.007, 0.1015],
]
/**
 * The trigger hangs from this hole's upper edge at 0.0875, and its lowest point at 0.0605 leaves 6
 * mm to the lower edge.
 */
const GUARD_HOLE: Profile = [
  [0.0655, 0.0875],
  [0.1145, 0.0875],
  [0.1145, 0.0575],
  [0.1085, 0.0545],
  [0.0725, 0.0545],
  ...curve(2, [0.0725, 0.0545], [0.0638, 0.0545], [0.0632, 0.0625]),
  [0.0638, 0.078],
]
/**
 * The last curve drops its end point, because that is the outline's first point and would
 * otherwise be there twice.
 */
const GRIP_PANEL: Profile = [
  [-0.0145, 0.0168],
  [0.0292, 0.0122],
  ...curve(2, [0.0292, 0.0122], [0.0385, 0.035], [0.0485, 0.0565]),
  [0.0502, 0.064],
  [0.045, 0.0755],
  [0.0005, 0.0865],
  ...curve(2, [0.0005, 0.0865], [-0.0065, 0.05], [-0.0145, 0.0168]).slice(0, -1),
]
const TRIGGER: Profile = [
  [0.087, 0.0875],
  [0.093, 0.0875],
  [0.0955, 0.077],
  [0.0955, 0.066],
  [0.0935, 0.0605],
  [0.0915, 0.0625],
  [0.0925, 0.069],
  [0.0905, 0.078],
]
/**
 * Slopes like the bottom of the grip and stands out from it by about 2.5 mm at front and rear.
 */
const FLOOR_PLATE: Profile = [
  [-0.0218, 0.0113],
  [0.0356, 0.0058],
  [0.0356, -0.0004],
  [-0.0218, 0.0051],
]
/**
 * Its pin at (−0.0035, 0.1005) lies inside the lower end, so that end stays near its place while
 * the top swings.
 */
const HAMMER: Profile = [
  [-0.008, 0.097],
  [0.0005, 0.097],
  [0.0005, 0.116],
  [-0.002, 0.1245],
  [-0.008, 0.127],
  [-0.0125, 0.1235],
  [-0.0105, 0.111],
]

export function buildBeretta(): GunModel {
  const atlas = new GunAtlas(128, 92, REGIONS)
  // Only the rear block has a map and wears the slide region; the walls and the front take the
  // wall region instead.
  const slide = extrude(SLIDE_REAR, -0.015, 0.015, 0.0012)
  const frame = extrude(FRAME, -0.014, 0.014, 0.0012, [GUARD_HOLE])
  const panel = extrude(GRIP_PANEL, 0.0125, 0.019, 0.0016)
  // One panel's map is enough: both panels have the same outline and wear the same pixels, so what
  // is painted once shows on either side.
  paint(atlas, partMap(slide), partMap(frame), partMap(panel))

  // This point of the drawing becomes the origin. The muzzle at (0.2175, 0.116) lands at y 0.082
  // and z 0.2005.
  const gun = new Assembly(atlas, [0.017, 0.034])
  const wall = { side: 'wall', top: 'slideTop', end: 'metal', bot: 'metal' }
  const grip = { side: 'grip', top: 'mag', end: 'mag' }
  // What stays still when the gun is worked, barrel and trigger included. The barrel ends flush
  // with the slide's front at rest, so with the slide 0.025 back it stands out by 25 mm.
  const body = gun.mesh('carcasse', [
    [frame, { side: 'frame', top: 'metal', end: 'metal' }],
    [panel, grip],
    [extrude(GRIP_PANEL, -0.019, -0.0125, 0.0016), grip],
    [extrude(TRIGGER, -0.003, 0.003), 'metal'],
    [
      tube(
        [
          [0.062, 0.0072],
          [0.2175, 0.0072],
        ],
        { y: 0.116 },
      ),
      { side: 'barrel', end: 'bore' },
    ],
    [extrude(FLOOR_PLATE, -0.0128, 0.0128), 'mag'],
    [box(0.062, 0.085, 0.0962, 0.1018, -0.0168, -0.0132), 'metal'],
    [box(0.1025, 0.1115, 0.0948, 0.1005, -0.0168, -0.0132), 'metal'],
  ])
  // Both sights belong to this group and travel with the slide. Only their back faces get the
  // regions with the white dots, as those face the one who aims.
  const slideGroup = gun.moving('culasse (mobile)', 'culasse', [
    [slide, { side: 'slide', top: 'slideTop', bot: 'metal', end: 'metal' }],
    [extrude(SLIDE_LEFT, -0.015, -0.0105), wall],
    [extrude(SLIDE_RIGHT, 0.0105, 0.015), wall],
    [extrude(SLIDE_FRONT, -0.015, 0.015, 0.0008), wall],
    [box(0.2045, 0.2115, 0.127, 0.1335, -0.0013, 0.0013), { side: 'metal', back: 'sight' }],
    [
      extrude(REAR_SIGHT, 0, 0.008)
        .rotateY(Math.PI / 2)
        .translate(0.007, 0, 0),
      { side: 'metal', back: 'rsight' },
    ],
    [box(0.009, 0.032, 0.1202, 0.1272, 0.0144, 0.0186), 'lever'],
    [box(0.009, 0.032, 0.1202, 0.1272, -0.0186, -0.0144), 'lever'],
  ])
  // The pivot is taken out of the mesh and given to the group, at y 0.0665 and z −0.0205. Without
  // it the hammer would turn about the grip instead of its pin.
  const hammer = gun.moving(
    'chien (mobile)',
    'chien',
    [[extrude(HAMMER, -0.004, 0.004), 'hammer']],
    gun.point(-0.0035, 0.1005),
  )

  const model = new Group()
  model.name = 'Beretta 92FS'
  model.add(body, slideGroup.group, hammer.group)
  // No pump, fore or butt is named here, so code that looks for a second hold must cope without
  // one. The eject point lies 6 mm outside the slide's right wall, over its notch.
  return {
    name: 'pistolet',
    model,
    points: {
      muzzle: gun.point(0.2175, 0.116),
      eject: gun.point(0.12, 0.1165, 0.021),
      guard: gun.point(0.054, 0.0555),
      laser: {
        bottom: gun.point(0, 0.0925).y,
        front: gun.point(0.2115, 0).z,
        size: [0.042, 0.02, 0.022],
      },
    },
    // Both values are set from rest, so a call without them closes the slide and lowers the
    // hammer. The angle is negated because a negative turn about x carries the top toward −z, to
    // the rear: at 1.05 a point 26.5 mm above the pin goes back about 23 mm. The slide does not
    // push the hammer here; the caller has to add that to the angle.
    pose({ slide = 0, hammer: angle = 0 } = {}) {
      drawBack(slideGroup, slide)
      hammer.group.rotation.x = -angle
    },
  }
}

/**
 * Within a region the fill comes first, and outlines and screws are drawn over it; the other way
 * round the fill would cover them.
 */
function paint(atlas: GunAtlas, slide: PartMap, frame: PartMap, panel: PartMap): void {
  atlas.paint('metal', () => BLACK, 7)
  atlas.paint(
    'slide',
    (u, v, px, py) => {
      if (py === 0) return EDGE
      const [x, y] = [slide.x(u), slide.y(v)]
      // Measured in the drawing, not in pixels, so the grooves keep their place if the region is
      // resized. Their width of 31.5 mm covers about 19 columns, dark and light in turn.
      const serrated = x > 0.0045 && x < 0.036 && y > 0.1062 && y < 0.1268
      if (serrated) return px % 2 ? DEEP : times(EDGE, 0.78)
      return py === 15 ? times(BLACK, 0.7) : BLACK
    },
    7,
  )
  atlas.paint(
    'slideTop',
    (_u, _v, _px, py) => {
      // Across the top, v runs from the left rim to the right one: rows 0 and 7 are the lit rims,
      // and rows 3 and 4 a darker band down the middle.
      if (py === 0 || py === 7) return times(EDGE, 0.85)
      return py === 3 || py === 4 ? times(BLACK, 0.75) : BLACK
    },
    6,
  )
  atlas.paint(
    'wall',
    (u, _v, px, py) => {
      if (py === 0) return EDGE
      // Two lit pixels and a gap, repeated along one row, look like a line of small lettering.
      if (py === 4 && u > 0.12 && u < 0.7 && px % 3) return times(BLACK, 1.35)
      return py === 7 ? times(BLACK, 0.7) : BLACK
    },
    6,
  )
  atlas.paint('frame', () => BLACK, 7)
  atlas.outline('frame', frame, FRAME, '#5a6272')
  atlas.outline('frame', frame, GUARD_HOLE, '#16171b')
  // Places are given in the drawing: this one sits 4 mm above the top of the trigger.
  atlas.screw('frame', frame, 0.0905, 0.0915, 1, '#7a8292', '#111216', false)
  atlas.screw('frame', frame, 0.074, 0.0985, 1, '#7a8292', '#111216', false)
  const [ridge, cut] = [hexToRgb('#2e2f34'), hexToRgb('#121215')]
  atlas.paint(
    'grip',
    (_u, _v, px, py) => {
      // Leaves a plain rim two pixels wide on all four sides of the 32 by 48 region, with the
      // checkering inside it.
      const border = px < 2 || py < 2 || px > 29 || py > 45
      return border ? times(BLACK, 0.9) : checkering(px, py, ridge, cut)
    },
    5,
  )
  atlas.screw('grip', panel, 0.0115, 0.025, 1.6, '#8e95a0', '#0d0d10')
  atlas.screw('grip', panel, 0.0225, 0.0775, 2.2, '#5e646e', '#0d0d10', false)
  atlas.paint(
    'barrel',
    polished(STEEL, [
      [2, 1.55],
      [5, 1.2],
      [12, 1],
      [15, 0.7],
    ]),
    6,
  )
  atlas.paint('bore', muzzle(0.24, 0.42, hexToRgb('#050506'), times(EDGE, 0.9), BLACK), 4)
  // One white dot in front, two behind.
  atlas.paint('sight', (u, v) => (Math.hypot(0.6 * (u - 0.5), v - 0.38) < 0.2 ? WHITE : BLACK))
  atlas.paint('rsight', (u, v) => {
    // Dividing 0.16 by 0.8 gives a dot 0.2 wide to either side in u: one covers 0 to 0.4, the
    // other 0.6 to 1. The notch lies between them, from about 0.38 to 0.62.
    const dot = (at: number) => Math.hypot(0.8 * (u - at), v - 0.62) < 0.16
    return dot(0.2) || dot(0.8) ? WHITE : BLACK
  })
  atlas.paint('mag', () => hexToRgb('#2d2d31'), 6)
  atlas.paint('lever', (_u, _v, px, py) => (py === 0 ? EDGE : px % 3 === 2 ? DEEP : times(BLACK, 1.25)), 5)
  atlas.paint(
    'hammer',
    (_u, _v, px, py) => {
      // A dark square of four by four pixels near the top stands for the hole in the hammer; it is
      // tested before the lit rim.
      if (px >= 5 && px <= 8 && py >= 2 && py <= 5) return DEEP
      return py < 2 || px < 2 || px > 13 ? EDGE : times(BLACK, 1.2)
    },
    6,
  )
}
