// The turfed plot of an old grave, inside its kerbs. It runs from the headstone towards −z.
import {
  type BufferGeometry,
  ConeGeometry,
  DoubleSide,
  ExtrudeGeometry,
  PlaneGeometry,
  Shape,
  type Texture,
  Vector2,
} from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, uniform } from '../../shared/random'
import { fbm, makeTexture } from '../../world/textures/tex'
import type { Triple } from '../../world/types'
import { displaceVertices, mixBytes } from '../final'
import { triangleSoup } from '../vegetation/formes'
import { type Assembly, QUARTER, SIDES, stoneLump, tintPart } from './formes'
import { accColor, accStone, accTextured, grey } from './matieres'

/** Half its width and length, and its middle. */
const PLOT = { x: 0.4, z: 0.95, middle: -1.13 }
/**
 * `head` and `foot` are the middles of the two stones on each side. At 0.942 long they cover
 * −0.184 to −1.126 and −1.134 to −2.076, leaving a joint of 8 mm.
 */
const KERB = { width: 0.1, height: 0.13, head: -0.655, foot: -1.605 }

export const graveGranite = () => accTextured('final:pierre:tombe', graniteTex)

/**
 * All the steps draw from one generator in turn. A broken plot skips one draw in `kerbs`, so its
 * later stones, pebbles and grass differ from those of a whole plot given the same seed.
 */
export function graveMound(grave: Assembly, random: Generator, { broken = false } = {}): void {
  turf(grave)
  kerbs(grave, random, broken)
  for (let i = 0; i < 22; i++) {
    const pebble = stoneLump(random, uniform(random, 0.008, 0.022), { detail: 0 })
    const [x, z] = [uniform(random, -0.36, 0.36), uniform(random, -0.18, -2.08)]
    // Follows the crown of the turf across the plot: 0.07 at the middle, about 0.046 at x = 0.36.
    pebble.translate(x, 0.04 + 0.03 * (1 - (x / PLOT.x) ** 2), z)
    grave.add(pebble, accStone(), { tint: [1.25, 1.22, 1.15], dark: 0.8 })
  }
  const tufts = Array.from({ length: 18 }, () => {
    // The kerbs fill 0.4 to 0.5 on each side, so a tuft grows either within them, on the raised
    // turf, or outside at ground level.
    const [side, outside] = [random() < 0.5 ? -1 : 1, random() < 0.45]
    const z = uniform(random, -0.23, -2.23)
    return grassTuft(
      random,
      side * (outside ? 0.52 : 0.38),
      outside ? 0 : 0.03,
      z,
      uniform(random, 0.08, 0.18),
    )
  })
  tufts.push(...SIDES.map(side => grassTuft(random, side * 0.46, 0, -2.23, 0.14, 9)))
  grave.addAll(
    accColor('brins-herbe', '#5a6a2e', { roughness: 1, side: DoubleSide }),
    { dark: 0.45, y1: 0.2, two: true },
    ...tufts,
  )
}

/** A chamfered stone along z, with a worn top. */
export function kerbStone(
  random: Generator,
  width: number,
  height: number,
  length: number,
  chamfer = 0.016,
): BufferGeometry {
  const half = width / 2
  const right = [
    new Vector2(half, 0),
    new Vector2(half, height - chamfer),
    new Vector2(half - chamfer, height),
  ]
  // The right side going up, then its mirror image coming down, makes one closed outline.
  const section = new Shape([...right, ...right.toReversed().map(({ x, y }) => new Vector2(-x, y))])
  // The wear needs vertices along the stone: 0.942 gives 5 steps. With a single step, just the two
  // ends would move.
  const steps = Math.max(1, Math.round(length / 0.2))
  const [p, q] = [9 * random(), 9 * random()]
  const stone = new ExtrudeGeometry(section, { depth: length, steps, bevelEnabled: false }).translate(
    0,
    0,
    -length / 2,
  )
  return displaceVertices(stone, v => {
    // Lowers the upper half by 0 to 0.012 and never raises it, so `height` remains the limit. The
    // random phases give each stone its own wear.
    if (v.y > height / 2) v.y -= 0.006 * (1 + Math.sin(9 * v.z + p) * Math.sin(31 * v.x + q))
  })
}

function grassTuft(
  random: Generator,
  x: number,
  y: number,
  z: number,
  height = 0.12,
  blades = 7,
): BufferGeometry {
  // Each blade is a single triangle, two feet and a tip, which is why its material has to be
  // double-sided.
  const corners = Array.from({ length: blades }, () => {
    const [angle, lean, tall] = [
      TAU * random(),
      uniform(random, 0.2, 0.7),
      height * uniform(random, 0.55, 1.15),
    ]
    const [fx, fz] = [x + uniform(random, -0.02, 0.02), z + uniform(random, -0.02, 0.02)]
    const [half, cos, sin] = [uniform(random, 0.006, 0.01), Math.cos(angle), Math.sin(angle)]
    // The feet are set across the direction of the lean, so the blade bends over its flat side.
    const foot = SIDES.flatMap(side => [fx - side * sin * half, y, fz + side * cos * half])
    return [...foot, fx + cos * lean * tall, y + tall, fz + sin * lean * tall]
  })
  return triangleSoup(corners.flat())
}

function turf(grave: Assembly): void {
  // Distance from the middle as a rectangle measures it: 0 at the centre, 1 along the whole
  // border.
  const outward = (x: number, z: number) => Math.max(Math.abs(x) / PLOT.x, Math.abs(z - PLOT.middle) / PLOT.z)
  const sod = displaceVertices(
    new PlaneGeometry(0.82, 1.92, 8, 16).rotateX(-QUARTER).translate(0, 0, PLOT.middle),
    v => {
      const { x, z } = v
      // The turf falls from about 0.065 at the middle to 0.03 at the border, give or take ripples
      // of 0.008. The sheet runs 1 cm beyond the plot, under the kerbs, hence the clamp at 1.
      v.y =
        0.03 +
        0.035 * (1 - Math.min(1, outward(x, z)) ** 2) +
        0.005 * Math.sin(23 * x + 17 * z) +
        0.003 * Math.sin(41 * z)
    },
  )
  const grass = accTextured('final:motte:gazon-tombe', turfTex, { roughness: 1 })
  // Darkens towards the kerbs: no change up to 0.75, then down to 0.65 at the border.
  tintPart(grave.add(sod, grass, { seed: 6, dark: 0.85, y1: 0.3, uv: [2, 4] }), ({ x, z }) =>
    grey(1 - 1.4 * Math.max(0, outward(x, z) - 0.75)),
  )
}

function kerbs(grave: Assembly, random: Generator, broken: boolean): void {
  const lichen = fbm(1764, 4, 3)
  // Takes a stone already in place, since the green depends on its final height. The overall tint
  // is drawn once for each stone.
  const set = (stone: BufferGeometry) => {
    const tint: Triple = [
      uniform(random, 0.88, 1.03),
      uniform(random, 0.9, 1.02),
      uniform(random, 0.86, 0.98),
    ]
    tintPart(grave.add(stone, graveGranite(), { dark: 0.6, y1: 0.25, tint }), ({ x, y, z }) => {
      // Up to 0.5 from the damp in the lowest 6 cm, and 0.35 more in patches of lichen. At 0.5 the
      // tint is [0.85, 0.975, 0.725].
      const green = 0.5 * Math.max(0, 1 - y / 0.06) + (lichen(3 * x + 0.5, 1.5 * z + 0.5) > 0.62 ? 0.35 : 0)
      return [1 - 0.3 * green, 1 - 0.05 * green, 1 - 0.55 * green]
    })
  }
  const kerb = (length: number) => kerbStone(random, KERB.width, KERB.height, length)
  const askew = () => uniform(random, -0.01, 0.01)
  for (const side of SIDES) {
    // The left stone near the head has sunk by 2.5 cm.
    set(
      kerb(0.942)
        .rotateY(askew())
        .translate(side * 0.45, side < 0 ? -0.025 : 0, KERB.head),
    )
    // The right stone near the foot is tipped over and pushed out of line, to 0.56 instead of
    // 0.45.
    if (broken && side > 0) set(kerb(0.942).rotateZ(0.5).rotateY(0.25).translate(0.56, 0.02, KERB.foot))
    else
      set(
        kerb(0.942)
          .rotateY(askew())
          .translate(side * 0.45, 0, KERB.foot),
      )
  }
  set(
    kerb(0.992)
      .rotateY(QUARTER + askew())
      .translate(0, 0, -2.13),
  )
  for (const side of SIDES) {
    set(kerbStone(random, 0.15, 0.2, 0.15, 0.012).translate(side * 0.46, 0, -2.14))
    // The cap's radius runs to its corners: 0.106 / √2 ≈ 0.075, half the post's width, so their
    // edges meet. It spans 0.2 to 0.27, starting at the post's nominal top.
    set(new ConeGeometry(0.106, 0.07, 4).rotateY(Math.PI / 4).translate(side * 0.46, 0.235, -2.14))
  }
}

function graniteTex(): Texture {
  return makeTexture('granit gris', 32, () => {
    const [grain, lichen] = [fbm(951, 8, 3), fbm(952, 4, 2)]
    return (u, v) => {
      const value = 95 + 60 * grain(u, v)
      // Lichen takes more from red and blue than from green.
      return lichen(u, v) > 0.68 ? [value - 20, value - 6, value - 26] : [value, value, value + 4]
    }
  })
}

function turfTex(): Texture {
  return makeTexture('tombe : terre et gazon', 64, () => {
    const [coarse, fine, moss] = [fbm(1761, 5, 3), fbm(1762, 24, 2), fbm(1763, 9, 2)]
    return (u, v) => {
      const soil = mixBytes([44, 34, 24], [82, 64, 46], 0.8 * coarse(u, v) + 0.3 * fine(u, v))
      const grass = mixBytes([46, 58, 26], [92, 104, 46], 0.9 * fine(1.7 * u, v) + 0.2 * coarse(u, v))
      // Coarse noise chooses between soil and grass: the share of grass passes 0 at 0.38 and 1 at
      // about 0.71, which gives patches with soft borders.
      const tone = mixBytes(soil, grass, 3 * (coarse(0.8 * u + 3, v) - 0.38))
      return moss(u, v) > 0.7 ? mixBytes(tone, [56, 74, 34], 0.6) : tone
    }
  })
}
