// A fresh grave: a heap of dug earth, a cross of two planks with a tin plate, and the shovel left standing in it.
import { type BufferGeometry, CylinderGeometry, type Material, type Texture, TorusGeometry } from 'three'
import type { Context2D } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { type Generator, rng, uniform } from '../../shared/random'
import { boxAt, extrude } from '../../shared/shapes'
import { fbm, makeTexture } from '../../world/textures/tex'
import type { Triple } from '../../world/types'
import { displaceVertices, mixBytes } from '../final'
import { mapUv, triangleSoup } from '../vegetation/formes'
import { type Assembly, curveTube, facingQuad, pin, SIDES, stoneLump, taperBetween } from './formes'
import {
  accColor,
  accDrawing,
  accRope,
  accStone,
  accTextured,
  freshEarth,
  rustedIron,
  weatheredPlank,
} from './matieres'

/** Its half axes, its middle, and the rings and sides of its mesh. */
const HEAP = { x: 0.56, z: 1.02, middle: -1.12, rings: 9, sides: 26 }
/**
 * The spot lies on the heap: (0.4 / 0.56)² + (0.42 / 1.02)² is about 0.68, below 1. `sunk` is how
 * far the blade's tip goes below the surface there, so moving the shovel off the ellipse would
 * leave it planted in the 0.012 skirt.
 */
const SHOVEL = { x: 0.4, z: -1.54, sunk: 0.13 }
// biome-ignore format: an outline
const BLADE = [[-0.096, 0.06], [-0.04, 0], [0.04, 0], [0.096, 0.06], [0.1, 0.27], [-0.1, 0.27]] as const
/**
 * The canvas takes the first of these fonts that is installed, so the lettering may differ between
 * machines; the generic names at the end make sure something is drawn.
 */
const HAND_LETTERING = '"Comic Sans MS", "Segoe Print", cursive, sans-serif'

/**
 * One generator is drawn from in turn by the heap, the clods, the roots and the stones, so adding,
 * removing or moving a draw changes everything placed after it. The cross and the shovel take no
 * draws.
 */
export function freshGrave(grave: Assembly, random: Generator): void {
  grave.add(heap(random), freshEarth(), { seed: 1, y1: 0.4 })
  clods(grave, random)
  for (let k = 0; k < 6; k++) grave.add(root(random, k), accColor('racine', '#6a4a30', { roughness: 0.9 }))
  // The square root spreads the stones evenly over the area; a plain random fraction would crowd
  // them at the middle. With 1.05 a few may land just past the edge, where the ground is flat.
  for (let k = 0; k < 14; k++) {
    const size = uniform(random, 0.015, 0.04)
    const stone = stoneLump(random, size).translate(
      ...onHeap(TAU * random(), 1.05 * Math.sqrt(random()), 0.4 * size),
    )
    grave.add(stone, accStone(), { tint: [1.2, 1.2, 1.15] })
  }
  plankCross(grave)
  shovel(grave)
}

/**
 * Height of the earth at a point, shared by the mesh and by what lies or stands on it, so a change
 * of shape moves them together. `inside` is 1 at the middle and 0 on the ellipse. Leaving the
 * lumps aside, the middle stands at 0.012 + 0.34 = 0.352, and a point with `inside` 0.5 at about
 * 0.236.
 */
function heapHeight(x: number, z: number): number {
  const inside = 1 - (x / HEAP.x) ** 2 - ((z - HEAP.middle) / HEAP.z) ** 2
  // Outside the ellipse the ground is a thin flat skirt. The early return also keeps negative
  // numbers from the fractional power and the square root below, which would give NaN.
  if (inside <= 0) return 0.012
  const lumps =
    0.03 * Math.sin(21 * x + 7 * z) * Math.sin(17 * z - 5 * x) +
    0.018 * Math.sin(47 * x + 1) * Math.sin(39 * z + 2) +
    0.012 * Math.sin(71 * (x + z))
  // The lumps fade with the square root of `inside`, so they vanish at the edge and the surface
  // meets the skirt without a step.
  return 0.012 + 0.34 * inside ** 0.6 + lumps * Math.sqrt(inside)
}

/** At a fraction of the way from the heap's middle to its edge, and `lift` above it. */
function onHeap(angle: number, fraction: number, lift = 0): Triple {
  const [x, z] = [Math.cos(angle) * fraction * HEAP.x, HEAP.middle + Math.sin(angle) * fraction * HEAP.z]
  return [x, heapHeight(x, z) + lift, z]
}

/**
 * Builds one vertex at the middle, then 9 rings of 26, 235 in all, joined by a fan inside the
 * first ring and by two triangles per cell further out.
 */
function heap(random: Generator): BufferGeometry {
  const { rings, sides } = HEAP
  const positions = [...onHeap(0, 0)]
  const index: number[] = []
  for (let k = 1; k <= rings; k++) {
    // Vertex 0 is the middle, so ring 1 starts at index 1. The modulo closes each ring: ring 2
    // with n = 26 gives 27, its own first vertex. It may be asked for n + 1 before that vertex is
    // pushed, since only its number is needed.
    const vertex = (ring: number, n: number) => 1 + (ring - 1) * sides + (n % sides)
    for (let n = 0; n < sides; n++) {
      const ragged = k === rings ? 0.08 : 0.02
      // Odd rings are turned by half a step so that the triangles interlock. Ring 8 falls near
      // 1.05 and ring 9 near 1.18 of the way out, both beyond the ellipse; even with the ragged
      // factors, ring 8 stays under 1.07 and ring 9 above 1.08, so they cannot cross.
      const [x, y, z] = onHeap(
        (TAU * (n + (k % 2) / 2)) / sides,
        ((1.18 * k) / rings) * uniform(random, 1 - ragged, 1 + ragged),
      )
      // The outermost ring drops to 0.004, which brings the skirt down almost to the ground.
      positions.push(x, k === rings ? 0.004 : y, z)
      const [a, b] = [vertex(k, n), vertex(k, n + 1)]
      // The order b before a makes the faces look upwards; swapped, they would be culled from
      // above.
      if (k === 1) index.push(0, b, a)
      else index.push(vertex(k - 1, n), vertex(k - 1, n + 1), a, vertex(k - 1, n + 1), b, a)
    }
  }
  return mapUv(triangleSoup(positions), v => [1.6 * v.x, 1.6 * v.z]).setIndex(index)
}

/** The last seven have rolled off. */
function clods(grave: Assembly, random: Generator): void {
  for (let k = 0; k < 36; k++) {
    const [angle, rolled] = [TAU * random(), k >= 29]
    // Beyond 1 the clods lie on the flat skirt height; the others stay within 0.92 of the edge,
    // spread evenly by the square root.
    const fraction = rolled ? uniform(random, 1.02, 1.32) : 0.92 * Math.sqrt(random())
    const size = 0.035 + random() * (rolled ? 0.03 : 0.06)
    const clod = stoneLump(random, size, {
      flat: uniform(random, 0.55, 0.85),
      cuts: 2,
      lumpy: 1.6,
      detail: size > 0.06 ? 1 : 0,
    })
    // The turn comes before the move because `rotateY` works about the origin; afterwards it would
    // swing the clod away from its place.
    clod.rotateY(TAU * random()).translate(...onHeap(angle, fraction, 0.25 * size))
    const bright = uniform(random, 0.85, 1.3)
    grave.add(clod, freshEarth(), { y1: 0.4, tint: [bright, 0.97 * bright, 0.94 * bright] })
  }
}

/**
 * Five points follow the surface for 0.16 in a direction 1.2 radians off the outward one. Both
 * ends lie 0.02 under the earth and the middle rises 0.015 above it, so the root seems to come out
 * and go back in. `k` shifts the wobble, and the radius falls from 0.009 to 0.00225.
 */
function root(random: Generator, k: number): BufferGeometry {
  const angle = TAU * random()
  const [x0, , z0] = onHeap(angle, uniform(random, 0.3, 0.85))
  const points = [0, 0.25, 0.5, 0.75, 1].map((t): Triple => {
    const [x, z] = [
      x0 + 0.16 * t * Math.cos(angle + 1.2) + 0.015 * Math.sin(5 * t + k),
      z0 + 0.16 * t * Math.sin(angle + 1.2),
    ]
    return [x, heapHeight(x, z) - 0.02 + 0.035 * Math.sin(Math.PI * t), z]
  })
  return curveTube(points, t => 0.009 * (1 - 0.75 * t), 4, 10)
}

function plankCross(grave: Assembly): void {
  const planks = [boxAt(0.075, 1.05, 0.045, 0, 0.5, 0.13), boxAt(0.46, 0.065, 0.04, 0, 0.78, 0.085)]
  for (const plank of planks) grave.add(plank.rotateZ(0.03), weatheredPlank(2))
  for (const x of [0.005, 0.035]) grave.add(pin('z', 0.006, 0.01, x, 0.78, 0.06), rustedIron())
  for (let k = 0; k < 3; k++) {
    grave.add(
      new TorusGeometry(0.05, 0.007, 3, 8).rotateY(Math.PI / 4 + 0.3 * k).translate(0.02, 0.78, 0.11),
      accRope(),
    )
  }
  const tin = accColor('fer-blanc', '#6a6a64', { metalness: 0.5, roughness: 0.5 })
  grave.add(boxAt(0.16, 0.08, 0.004).rotateZ(0.05).translate(0.02, 0.62, 0.106), tin)
  // The painted face sits at z 0.1035, just in front of the tin, whose near face is at 0.106 −
  // 0.002 = 0.104. Level with it, the two would flicker. It takes the same turn and the same x and
  // y as the tin.
  grave.raw(facingQuad(0.15, 0.072).rotateZ(0.05).translate(0.02, 0.62, 0.1035), paintedPlaque())
}

/**
 * Models the shovel upright with the tip of its blade at the origin, then tilts each piece about
 * that point and plants it. The pieces must share the same turns in the same order, or they would
 * come apart.
 */
function shovel(grave: Assembly): void {
  const { x, z, sunk } = SHOVEL
  const axis = 0.012
  const steel = [
    displaceVertices(extrude(BLADE, -0.003, 0.003), v => v.setZ(v.z + 0.016 * (v.x / 0.1) ** 2)),
    boxAt(0.205, 0.014, 0.03, 0, 0.272, 0.008),
    new CylinderGeometry(0.02, 0.03, 0.2, 8).translate(0, 0.37, axis),
    ...SIDES.flatMap(side => [
      boxAt(0.016, 0.13, 0.004, 0, 0.52, axis + side * 0.019),
      pin('z', 0.004, 0.006, 0, 0.55, axis + side * 0.022),
    ]),
  ]
  const wood = [
    taperBetween([0, 0.31, axis], [0, 1.05, axis], 0.0185, 0.017),
    ...SIDES.map(side => taperBetween([0, 1.04, axis], [side * 0.055, 1.13, axis], 0.013, 0.012)),
    pin('x', 0.016, 0.14, 0, 1.135, axis),
  ]
  const blade = accTextured('final:acc:lame-pelle', shovelSteelTex, { roughness: 0.45, metalness: 0.5 })
  // Steel comes first in the joined list, so the index alone picks the material: 0 to 6 are steel,
  // 7 to 10 wood. A steel piece must be added to `steel`, not to the end.
  for (const [i, piece] of [...steel, ...wood].entries()) {
    piece
      .rotateX(0.12)
      .rotateZ(-0.24)
      .rotateY(0.5)
      .translate(x, heapHeight(x, z) - sunk, z)
    grave.add(piece, i < steel.length ? blade : weatheredPlank(1), { seed: 1900 + i, y1: 1.3 })
  }
}

function shovelSteelTex(): Texture {
  return makeTexture('acier de pelle', 32, () => {
    const [sheen, rust] = [fbm(1901, 6, 3), fbm(1902, 10, 2)]
    return (u, v) => {
      const tone = mixBytes([92, 90, 86], [140, 138, 132], sheen(u, v))
      // Rust comes in patches where the noise passes 0.62, and also as an unbroken band over the
      // lowest 0.15 of v.
      return rust(u, v) > 0.62 || v < 0.15 ? mixBytes(tone, [110, 60, 30], 0.6) : tone
    }
  })
}

function paintedPlaque(): Material {
  return accDrawing('plaque-peinte', [256, 128], paintPlaque, { roughness: 0.5, metalness: 0.4 })
}

function paintPlaque(ctx: Context2D): void {
  // A generator of its own keeps the plate the same each time it is painted and leaves the grave's
  // sequence untouched.
  const random = rng(3401)
  ctx.fillStyle = '#8a8a82'
  ctx.fillRect(0, 0, 256, 128)
  const edge = (far: number) => (random() < 0.5 ? 0 : far)
  for (let i = 0; i < 60; i++) {
    ctx.fillStyle = `rgba(${110 + 40 * random()},${50 + 20 * random()},20,${0.2 + 0.4 * random()})`
    // Rust starts along the four borders: half the blots run along the top or bottom, half down
    // the left or right. The far starts, 112 and 236, leave room for blots up to 17 high and 22
    // wide, which at most slightly overrun the canvas and are clipped.
    const [x, y] = random() < 0.5 ? [256 * random(), edge(112)] : [edge(236), 128 * random()]
    ctx.fillRect(x, y, uniform(random, 4, 22), uniform(random, 3, 17))
  }
  ctx.fillStyle = 'rgba(24,20,18,0.92)'
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.font = `bold 34px ${HAND_LETTERING}`
  ctx.fillText('REST IN', 128, 42, 230)
  ctx.font = `bold 30px ${HAND_LETTERING}`
  // The last argument caps the width at 230, so a wider fallback font is squeezed instead of
  // running off the plate.
  ctx.fillText('THE STAR', 128, 88, 230)
  ctx.strokeStyle = 'rgba(24,20,18,0.7)'
  ctx.lineWidth = 2
  // Three short drips of paint run down from y 104, below the second line of lettering, each with
  // a slight slant.
  for (let i = 0; i < 3; i++) {
    const x = 60 + 140 * random()
    ctx.beginPath()
    ctx.moveTo(x, 104)
    ctx.lineTo(x + (random() - 0.5) * 2, 112 + 10 * random())
    ctx.stroke()
  }
}
