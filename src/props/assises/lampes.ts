// The two table lamps. Each stands on (x, y, z) and answers the height of its light.

import {
  type BufferGeometry,
  CircleGeometry,
  CylinderGeometry,
  DoubleSide,
  Float32BufferAttribute,
  IcosahedronGeometry,
  Matrix4,
  MeshBasicMaterial,
  PlaneGeometry,
  SphereGeometry,
  TorusGeometry,
} from 'three'
import { candleFlameGeometry, candleFlameMaterial } from '../../effects/air/flammes'
import { displaceVertices } from '../final'
import { furnitureLathe as lathe, FURNITURE_MATERIALS as M, unlitFurnitureMaterial } from '../meubles/kit'
import { axle, layFlat, SIDES } from './formes'
import { addSeatingPart as add, addRod, frameAt, inFrame, type SeatingBuilder } from './kit'
import {
  clearGlassMaterial,
  tintedFoodMaterial as food,
  lampHaloMaterial,
  reflecting,
  seatingMaterial,
  smoothStuff,
} from './matieres'

/**
 * Assembles a shaded desk lamp and an oil lamp from lathed profiles, tubes and thin shells,
 * handing each part to the builder as it is made. Profiles are pairs of radius and height. The
 * green shade and the body of the oil lamp are modelled about the origin and carried into place by
 * a frame; the other parts are moved there directly. The oil lamp draws from b.R(), so moving its
 * call shifts the draws that follow.
 */
const { cos, exp, PI, sin } = Math

// biome-ignore format: profiles
const DESK_LAMP = {
  base: [[0.08, 0], [0.083, 0.006], [0.077, 0.014], [0.04, 0.022], [0.016, 0.03], [0.012, 0.036], [0, 0.036]],
  stem: [[0.008, 0], [0.008, 0.16], [0.013, 0.17], [0.013, 0.18], [0.008, 0.19], [0.007, 0.3], [0, 0.3]],
} as const
/**
 * The arc stops short of a half turn, at about 169°. The tilt, about 16°, lowers the +z edge to
 * 0.021 below the shade's axis and lifts the other to 0.034 above it, so the shade opens towards
 * −z.
 */
const SHADE = { radius: 0.075, length: 0.27, arc: 0.94 * PI, tilt: 0.28 }

// biome-ignore format: profiles
const OIL_LAMP = {
  foot: [[0.072, 0], [0.074, 0.006], [0.066, 0.014], [0.03, 0.03], [0.018, 0.058], [0.022, 0.068], [0.03, 0.078], [0, 0.078]],
  oil: [[0, 0.08], [0.045, 0.09], [0.06, 0.112], [0.058, 0.124], [0, 0.124]],
  font: [[0.02, 0.078], [0.05, 0.09], [0.068, 0.12], [0.06, 0.15], [0.03, 0.165], [0.022, 0.168]],
  burner: [[0.024, 0.164], [0.024, 0.182], [0.03, 0.19], [0.03, 0.206], [0.022, 0.212], [0, 0.212]],
  globe: [
    [0.035, 0.214], [0.06, 0.235], [0.083, 0.27], [0.086, 0.3], [0.072, 0.33], [0.056, 0.344], [0.066, 0.356],
    [0.064, 0.358], [0.054, 0.346],
  ],
  chimney: [[0.022, 0.206], [0.026, 0.222], [0.034, 0.25], [0.026, 0.28], [0.019, 0.3], [0.019, 0.44], [0.0205, 0.446]],
  soot: [[0.019, 0.405], [0.0192, 0.44], [0.0205, 0.446]],
} as const

export function addGreenShadeLamp(b: SeatingBuilder, x: number, y: number, z: number): number {
  const [brass, h] = [M.brass(), y + 0.345]
  // Squeezed to an oval before it is moved; scaled afterwards, its z position would shrink too.
  add(b, lathe(DESK_LAMP.base, 14).scale(1, 1, 0.75).translate(x, y, z), brass, { smooth: 0.8 })
  add(b, lathe(DESK_LAMP.stem, 8).translate(x, y + 0.036, z), brass, { smooth: 0.8 })
  addRod(b, [x - 0.13, h, z], [x + 0.13, h, z], 0.004, brass)
  inFrame(b, new Matrix4().makeRotationX(SHADE.tilt).setPosition(x, h, z), () => addGreenShade(b))
  const bulb = new SphereGeometry(0.014, 8, 6).scale(2.4, 1, 1).translate(x, h + 0.006, z + 0.004)
  add(b, bulb, unlitFurnitureMaterial('assises:ampoule', '#fff8e4'))
  addRod(b, [x + 0.06, h + 0.02, z - 0.052], [x + 0.06, h - 0.07, z - 0.054], 0.0012, brass)
  add(b, new IcosahedronGeometry(0.006).translate(x + 0.06, h - 0.075, z - 0.054), brass)
  // Lifted 1.5 mm so that it does not flicker against the surface below, and set towards −z, where
  // the shade opens.
  add(b, layFlat(new PlaneGeometry(0.8, 0.55)).translate(x, y + 0.0015, z - 0.16), lampHaloMaterial())
  return h - 0.03
}

/** About the x axis, from +z over the top. */
function addGreenShade(b: SeatingBuilder): void {
  const { radius, length, arc } = SHADE
  const glass = smoothStuff('abat-jour-vert', {
    color: '#1a5a30',
    emissive: '#0e4420',
    roughness: 0.1,
    side: DoubleSide,
    ...reflecting(1.6),
  })
  const lining = seatingMaterial(
    'abat-jour-dedans',
    () => new MeshBasicMaterial({ color: '#ffeccc', side: DoubleSide }),
  )
  // Once laid along x, angle 0 points to +z and a quarter turn to +y, which the caps and edge rods
  // must match.
  const trough = (r: number, long: number) =>
    new CylinderGeometry(r, r, long, 16, 1, true, 0, arc).rotateZ(PI / 2)
  add(b, trough(radius, length), glass, { smooth: 0.6, two: true })
  // Set 2.5 mm inside the glass and slightly shorter, so the two shells do not coincide.
  add(b, trough(0.0725, 0.265), lining)
  for (const s of SIDES) {
    add(b, new CircleGeometry(radius, 10, 0, arc).rotateY(-PI / 2).translate(0.135 * s, 0, 0), glass, {
      two: true,
    })
    add(
      b,
      new TorusGeometry(radius, 0.0035, 4, 12, arc).rotateY(-PI / 2).translate(0.136 * s, 0, 0),
      M.brass(),
    )
  }
  // Rods along both straight edges: 0 gives (y, z) = (0, 0.075), and `arc` gives about (0.014,
  // −0.074).
  for (const a of [0, arc])
    add(b, axle(0.003, length, 6).translate(0, radius * sin(a), radius * cos(a)), M.brass())
}

export function addOilLamp(b: SeatingBuilder, x: number, y: number, z: number): number {
  const [brass, glass] = [M.brass(), clearGlassMaterial()]
  // As a MeshBasicMaterial it gets no baked shade from addSeatingPart, so the colours written by
  // glowingGlobe stay as they are and multiply this one.
  const frosted = seatingMaterial(
    'globe-dépoli',
    () => new MeshBasicMaterial({ color: '#fbe2b0', vertexColors: true, side: DoubleSide }),
  )
  const film = { transparent: true, opacity: 0.45, depthWrite: false, side: DoubleSide }
  inFrame(b, frameAt(x, y, z), () => {
    add(b, lathe(OIL_LAMP.foot, 14), brass, { smooth: 0.8 })
    // The oil keeps within the font: at height 0.112 it reaches 0.06, the glass about 0.063.
    add(b, lathe(OIL_LAMP.oil, 12), food('huile', '#8a5a16', 0.08), { smooth: 0.9 })
    add(b, lathe(OIL_LAMP.font, 14), glass, { smooth: 0.9 })
    add(b, lathe(OIL_LAMP.burner, 12), brass, { smooth: 0.7 })
    // It spans 0.194 to 0.216, so the globe's lower rim, at 0.214, sits just inside.
    const gallery = new CylinderGeometry(0.035, 0.032, 0.022, 14, 1, true).translate(0, 0.205, 0)
    add(b, gallery, brass, { smooth: 0.8, two: true })
    addRod(b, [0.03, 0.196, 0], [0.05, 0.196, 0], 0.003, brass)
    add(b, axle(0.009, 0.004, 10).translate(0.052, 0.196, 0), brass)
    add(b, glowingGlobe(), frosted)
    add(b, lathe(OIL_LAMP.chimney, 12), glass, { smooth: 0.9 })
    add(b, lathe(OIL_LAMP.soot, 12), smoothStuff('suie', { color: '#1a1410', ...film }))
  })
  // The frame is closed by now, so the flame is given the lamp's own x, y and z.
  b.add(candleFlameGeometry(x, y + 0.214, z, 0.045, b.R()), candleFlameMaterial())
  return y + 0.25
}

/** Brightest at the height of the flame. */
function glowingGlobe(): BufferGeometry {
  const colours: number[] = []
  const globe = displaceVertices(lathe(OIL_LAMP.globe, 16), ({ y }) => {
    // At 0.27 the factor is 1.07; at the lower rim, 0.214, about 0.75. The callback moves nothing:
    // it only collects one colour for each vertex, in the order visited.
    const c = 0.62 + 0.45 * exp(-(((y - 0.27) / 0.05) ** 2))
    colours.push(c, 0.96 * c, 0.9 * c)
  })
  return globe.setAttribute('color', new Float32BufferAttribute(colours, 3))
}
