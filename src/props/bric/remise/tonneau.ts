// Oak barrels: closed, open to the rain, and lying on its side with the tap left running.

import type { BufferGeometry, Group } from 'three'
import { angleDelta, TAU } from '../../../shared/maths'
import type { Generator } from '../../../shared/random'
import type { Profile } from '../../../shared/shapes'
import {
  addSplash,
  addWetGround,
  around,
  BOARD_SPAN,
  boardV,
  brassMaterial,
  bricParts,
  type Collector,
  dome,
  facesGeometry,
  finishBricModel,
  flatShape,
  jitter,
  liquidDisc,
  BRIC_MATERIALS as M,
  pickBoard,
  placeMatrix,
  plankDisc,
  poolGeometry,
  QUARTER,
  RAW,
  randomPlank,
  SIDES,
  type SubAssembly,
  stencilDecal,
  subAssembly,
  times,
} from '../kit'
import { buildBurningBarrel } from './baril-brulant'

/**
 * Must equal the last entry of BARREL_PROFILE, because a stave finds its upper end by comparing
 * with this number.
 */
const BARREL_HEIGHT = 0.9
const STAVE_THICKNESS = 0.022
/**
 * An angle in radians, not a length: about a millimetre at the barrel's radius.
 */
const STAVE_GAP = 0.0035
/**
 * The heights at which a stave is bent; barrelRadius gives the width at each.
 */
const BARREL_PROFILE = [0, 0.03, 0.12, 0.25, 0.38, 0.52, 0.65, 0.78, 0.87, 0.9]
/** Height and width. */
// biome-ignore format: a table
const HOOPS = [[0.06, 0.045], [0.25, 0.04], [0.65, 0.04], [0.84, 0.045]]
const HOOP_THICKNESS = 0.003
// biome-ignore format: an outline
const TRICKLE: Profile = [
  [-0.008, 0], [0.009, 0], [0.011, -0.025], [0.007, -0.05], [0.012, -0.075], [0.004, -0.092], [-0.003, -0.08],
  [-0.006, -0.05], [-0.011, -0.03],
]
// biome-ignore format: a path
const STREAM = [[-0.5, 0.125, 0], [-0.505, 0.08, 0.002], [-0.509, 0.035, 0.006], [-0.511, 0.004, 0.008]]
// biome-ignore format: x, z, radius
const SPLASHES = [[-1.25, -0.12, 0.07], [-1.18, 0.32, 0.045], [-0.38, -0.3, 0.05]]
const SHADE = { y1: BARREL_HEIGHT }

/**
 * The variant is an index from 0 to 3 and also part of the seed. Any other number finds no
 * builder, and the call throws.
 */
export function buildBarrel(variant: number): Group {
  return [closedBarrel, rainBarrel, lyingBarrel, buildBurningBarrel][variant](bricParts(3100 + variant))
}

function closedBarrel(parts: Collector): Group {
  const body = subAssembly(parts)
  addBarrelBody(body, parts.R)
  body.put()
  return finishBricModel(parts, 'tonneau', { r: 0.34 })
}

/**
 * Without a top the inside shows, so this barrel relies on the staves' inner faces and on the
 * bottom head, which is built in any case.
 */
function rainBarrel(parts: Collector): Group {
  const body = subAssembly(parts)
  addBarrelBody(body, parts.R, { top: false, bung: false, brand: false })
  body.put()
  // The water reaches to 0.001 short of the staves' inner side: at height 0.8 that is 0.296 -
  // 0.022 - 0.001, about 0.273.
  parts.add(
    liquidDisc(barrelRadius(0.8) - STAVE_THICKNESS - 0.001, 0.8, { men: 0.025, dark: 0.45 }),
    M.water(),
    RAW,
  )
  addLid(parts)
  // The front of the staves at the tap's height, about -0.3. The pipe is centred 0.02 further out
  // and is 0.07 long, so 0.015 of it is sunk in the wood.
  const z = -barrelRadius(0.12)
  parts.cyl(0.016, 0.018, 0.07, 6, 0, 0.12, z - 0.02, brassMaterial(), { rx: QUARTER })
  parts.cyl(0.007, 0.008, 0.035, 5, 0, 0.1, z - 0.05, brassMaterial())
  parts.box(0.04, 0.012, 0.012, 0, 0.14, z - 0.045, brassMaterial())
  return finishBricModel(parts, 'tonneau', { r: 0.34 })
}

function addLid(parts: Collector): void {
  const lid = subAssembly(parts)
  // The lid is two discs 0.03 apart, the lower one turned over to face down, with an open cylinder
  // as its rim.
  lid.addAll(plankDisc(0.3, lid.R), M.oak(), { dark: 0.85 })
  for (const board of plankDisc(0.3, lid.R))
    lid.add(board.rotateX(Math.PI).translate(0, -0.03, 0), M.oak(), { dark: 0.6 })
  lid.cyl(0.3, 0.3, 0.03, 14, 0, -0.015, 0, M.oak(), { open: true, dark: 0.7 })
  for (const side of SIDES)
    lid.add(
      randomPlank(lid.R, 0.44, 0.05, 0.02, 0.005)
        .rotateX(-QUARTER)
        .translate(0, 0.01, 0.1 * side),
      M.oak(),
    )
  // Shifted and tilted above the barrel's rim at 0.9, so that the lid lies askew and leaves part
  // of the water in view.
  lid.put(placeMatrix(-0.1, 0.4, 0.17, 0.12, 0.925, 0.05))
}

function lyingBarrel(parts: Collector): Group {
  const body = subAssembly(parts)
  // The bung is asked for on the side that faces up once the barrel lies down.
  addBarrelBody(body, parts.R, { brand: false, bungAt: Math.PI })
  // Tap and stencil are fixed to the bottom head while the barrel still stands, so they are
  // carried along when it is laid down. Local +x becomes down: x = 0.17 puts the tap at a height
  // of 0.335 - 0.17 = 0.165.
  body.cyl(0.02, 0.022, 0.09, 6, 0.17, -0.015, 0, brassMaterial())
  body.cyl(0.008, 0.009, 0.045, 5, 0.19, -0.05, 0, brassMaterial(), { rz: QUARTER })
  body.box(0.012, 0.05, 0.03, 0.13, -0.035, 0, brassMaterial())
  body.add(
    stencilDecal('XXX', 0.1).rotateX(QUARTER).rotateY(-QUARTER).translate(-0.08, 0.027, 0),
    M.stencil(),
  )
  // The quarter turn lays the barrel along x with its bottom towards -x. The lift of 0.335 is the
  // radius at its widest, so the belly just touches the ground.
  body.put(placeMatrix(0, 0, -QUARTER, -0.45, 0.335, 0))

  const spill = { rot: 0.35, lobes: 0.45 }
  // Stream and trickle are given in the model's frame, not the barrel's. The stream starts at x =
  // -0.5, y = 0.125, inside the mouth of the tap, so moving the barrel means moving these as well.
  parts.tube(STREAM, [0.004, 0.0035, 0.0032, 0.005], 4, M.wine(), { dark: 0.9, y1: 0.3 })
  parts.add(flatShape(TRICKLE).rotateY(-QUARTER).translate(-0.4215, 0.158, 0.012), M.wine())
  // The same seed and spill serve the wet ground, which is larger and so borders the wine.
  parts.add(poolGeometry(-0.74, 0.07, 0.44, 0.3, 3141, { ...spill, dark: 0.32, h: 0.006 }), M.wine(), RAW)
  addWetGround(parts, -0.76, 0.07, 0.64, 0.47, 3141, spill)
  for (const splash of SPLASHES)
    addSplash(parts, splash, 3150 + Math.round(100 * splash[0]), M.wine(), { n: 12, lobes: 0.3, dark: 0.5 })
  return finishBricModel(parts, 'tonneau couché', { r: 0.4 })
}

function barrelRadius(y: number): number {
  // A parabola in height: 0.27 at both ends and 0.335 in the middle, at 0.45. It is the outer face
  // of the staves, so inner parts take off their thickness.
  return 0.27 + 0.065 * (1 - ((y - 0.45) / 0.45) ** 2)
}

/** Answers the angles of its staves' middles. */
function addBarrelBody(
  body: SubAssembly,
  R: Generator,
  { top = true, bung = true, brand = true, bungAt = -QUARTER } = {},
): number[] {
  // The angles are kept to find a stave for the bung and are also answered to the caller.
  const [staves, angles] = barrelStaves(R)
  body.addAll(staves, M.oak(), SHADE)
  for (const [y, width] of HOOPS) {
    const [band, rivets] = barrelHoop(y, width, R)
    body.add(band, M.rust(), { ...SHADE, tint: [0.75 + 0.3 * R(), 0.7 + 0.25 * R(), 0.7 + 0.2 * R()] })
    body.addAll(rivets, M.iron())
  }
  // The disc reaches 0.005 into the staves, so that no slit shows around it. The radius at 0.87
  // serves for both heads because the barrel is as wide at 0.03. Each call draws new boards.
  const head = () => plankDisc(barrelRadius(0.87) - STAVE_THICKNESS + 0.005, R)
  if (top) for (const board of head()) body.add(board.translate(0, 0.87, 0), M.oak(), { ...SHADE, dark: 0.8 })
  for (const board of head())
    body.add(board.rotateX(Math.PI).translate(0, 0.03, 0), M.oak(), { ...SHADE, dark: 0.8 })
  // The staves' angles can run past a full turn, so the distance is taken with angleDelta and not
  // by plain subtraction.
  const off = (angle: number) => Math.abs(angleDelta(angle, bungAt))
  // The stave whose middle lies nearest to the wanted angle takes the bung, which keeps it off the
  // gaps between staves.
  if (bung)
    addBung(
      body,
      angles.reduce((best, angle) => (off(angle) < off(best) ? angle : best)),
    )
  // The brand lies at 0.873, on the top head, so without that head it is left out.
  if (brand && top)
    body.add(
      stencilDecal('XXX', 0.11).rotateX(-QUARTER).rotateY(Math.PI).translate(0, 0.873, 0.04),
      M.stencil(),
      SHADE,
    )
  return angles
}

function addBung(body: SubAssembly, angle: number): void {
  // A cylinder stands along y: the turn about z lays it along x, and the one about y points it out
  // of the barrel. The angle is negated because `around` runs from x towards z, and a turn about y
  // goes the other way.
  const [r, outward] = [barrelRadius(0.45), { rz: -QUARTER, ry: -angle }]
  body.cyl(0.025, 0.025, 0.004, 10, ...around(angle, r + 0.0005, 0.45), M.dark(), outward)
  // The plug is 0.03 long and centred 0.007 inside the surface, so it stands out by 0.008, past
  // the dark ring around it.
  body.cyl(0.019, 0.022, 0.03, 9, ...around(angle, r - 0.007, 0.45), M.cut(), {
    ...outward,
    tint: [0.5, 0.38, 0.28],
  })
}

function barrelStaves(R: Generator, count = 16): [BufferGeometry[], number[]] {
  // Uneven weights make uneven staves, the widest at most five thirds of the narrowest.
  const weights = times(count, () => 0.75 + 0.5 * R())
  const total = weights.reduce((sum, weight) => sum + weight)
  const angles: number[] = []
  let next = TAU * R()
  const staves = weights.map(weight => {
    // The gap is taken out of each stave's share and added back for the next start, so the shares
    // sum to a full turn and the ring closes. Sixteen equal staves would have 0.3927 - 0.0035 =
    // 0.3892 radians each.
    const [start, arc] = [next, (TAU * weight) / total - STAVE_GAP]
    next += arc + STAVE_GAP
    angles.push(start + arc / 2)
    return stave(start, arc, R)
  })
  return [staves, angles]
}

function stave(start: number, arc: number, R: Generator): BufferGeometry {
  // One shift for the whole stave, so it stands slightly in or out of line with its neighbours.
  const offset = jitter(R, 0.003)
  // Only the two ends are made uneven; the bends between stay level from stave to stave.
  const heights = BARREL_PROFILE.map(y => (y === 0 || y === BARREL_HEIGHT ? y + jitter(R, 0.006) : y))
  const [row, u0, flipU, flipV] = pickBoard(R, BARREL_HEIGHT)
  // `f` runs from 0 to 1 across the stave, and `depth` goes inwards from its outer face.
  const at = (y: number, f: number, depth = 0) => around(start + f * arc, barrelRadius(y) + offset - depth, y)
  const texel = (y: number, f: number) => [
    u0 + (flipU ? BARREL_HEIGHT - y : y) / BOARD_SPAN,
    boardV(row, flipV ? 1 - f : f),
  ]
  return facesGeometry(face => {
    const strip = (low: number, high: number, f0: number, f1: number, depth = 0) =>
      face(
        [at(low, f0, depth), at(high, f0, depth), at(high, f1, depth), at(low, f1, depth)],
        [texel(low, f0), texel(high, f0), texel(high, f1), texel(low, f1)],
      )
    // The end grain takes all four corners from one spot in the texture, so it shows a single
    // colour and no stretched boards.
    const end = (y: number, f0: number, f1: number) =>
      face(
        [at(y, f0), at(y, f0, STAVE_THICKNESS), at(y, f1, STAVE_THICKNESS), at(y, f1)],
        times(4, () => texel(y, 0.5)),
      )
    // `k` counts from the list without its first entry, so heights[k] is the lower edge of the
    // strip that ends at `high`. The outside has two strips, to follow the curve; the inside has
    // one, with its sides swapped so that it faces the other way.
    for (const [k, high] of heights.slice(1).entries()) {
      strip(heights[k], high, 0, 0.5)
      strip(heights[k], high, 0.5, 1)
      strip(heights[k], high, 1, 0, STAVE_THICKNESS)
    }
    end(heights.at(-1)!, 0, 1)
    // The sides are swapped here as well, so the lower end faces down.
    end(heights[0], 1, 0)
  })
}

/** A band that sits a little askew, lapped over itself, and the lap's two rivets. */
function barrelHoop(
  y: number,
  width: number,
  R: Generator,
  segments = 20,
): [BufferGeometry, BufferGeometry[]] {
  const [tiltX, tiltZ, start, u0] = [jitter(R, 0.012), jitter(R, 0.012), TAU * R(), R()]
  // The lap is 0.07 long, turned into an angle: at height 0.25, where the radius is 0.322, about
  // 0.217 radians.
  const lap = 0.07 / barrelRadius(y)
  const at = (angle: number, v: number, offset: number) => {
    // The tilt raises one side of the band and lowers the other. The radius is then read at the
    // tilted height, so the band still follows the bulge, 0.0022 clear of the staves' nominal
    // face.
    const height = y + tiltX * Math.cos(start + angle) + tiltZ * Math.sin(start + angle) + (v - 0.5) * width
    return around(start + angle, barrelRadius(height) + 0.0022 + offset, height)
  }
  const band = facesGeometry(face => {
    // Sweeps a section along an arc and answers that section, so that the caller can close the
    // end.
    const layer = (arc: number, count: number, inner: number, u: number) => {
      const outer = inner + HOOP_THICKNESS
      // across the band: the place, the offset, the texture's v
      // biome-ignore format: a section
      const section = [[0, inner, 0.05], [0, outer, 0], [1, outer, 1], [1, inner, 0.95]]
      for (let k = 0; k < count; k++) {
        const [a, b] = [(arc * k) / count, (arc * (k + 1)) / count]
        // Four corners give three faces: lower edge, outside and upper edge. The back lies towards
        // the staves and is left open.
        for (let i = 0; i < 3; i++) {
          const corners = [
            [a, ...section[i]],
            [a, ...section[i + 1]],
            [b, ...section[i + 1]],
            [b, ...section[i]],
          ]
          face(
            corners.map(([angle, v, offset]) => at(angle, v, offset)),
            corners.map(([angle, , , v]) => [u + (5 * angle) / TAU, v]),
          )
        }
      }
      return section
    }
    // The full ring comes first. The lap then starts at the same angle with its inner side one
    // thickness out, so it lies on the ring and not in it.
    layer(TAU, segments, 0, u0)
    const step = layer(lap, 2, HOOP_THICKNESS, 0.3)
    // Closes the free end of the lap, where the step would otherwise show an open section.
    face(
      step.map(([v, offset]) => at(lap, v, offset)),
      step.map(([v]) => [0.3, v]),
    )
  })
  // The lap's outside has an offset of 0.006, so the domes at 0.007 sit just on it. Their turn is
  // negated for the same reason as the bung's.
  const rivet = (angle: number) =>
    dome(4, 2)
      .scale(0.0045, 0.0045, 0.0045)
      .applyMatrix4(placeMatrix(0, -start - angle, -QUARTER, ...at(angle, 0.5, 0.007)))
  return [band, [rivet(0.3 * lap), rivet(0.7 * lap)]]
}
