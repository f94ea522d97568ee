// House plants that nobody waters: a dead palm in a brass urn, a fern in majolica, a pot broken on the floor.

import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  type Group,
  IcosahedronGeometry,
  PlaneGeometry,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { rng } from '../../shared/random'
import { fbm } from '../../world/textures/tex'
import type { Triple } from '../../world/types'
import { layFlat, SIDES } from '../assises/formes'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  furnitureLathe as lathe,
  type PartOptions,
} from '../meubles/kit'
import { vec } from '../meubles/solides'
import { ball, hoop, loftedTube, type Route, radialSurface, rippled, surface } from './formes'
import { poseMatrix, addSmoothPart as smooth } from './kit'
import {
  facetedMaterial,
  kitchenCutoutMaterial,
  kitchenTexturedMaterial,
  roundTexturedMaterial,
} from './matieres'
import {
  deadLeafTexture,
  type FrondKind,
  frondTexture,
  majolicaTexture,
  palmTrunkTexture,
  soilTexture,
  tarnishedBrassTexture,
  terracottaTexture,
} from './textures-plantes'

const { abs, atan2, cos, max, min, PI, sin, sqrt } = Math

interface Frond {
  yaw: number
  /**
   * Radians above the horizontal at the base. `droop` bends the frond down from there.
   */
  pitch?: number
  length: number
  width: number
  droop?: number
  /** How far its two halves rise into a V. */
  fold: number
  /**
   * Chooses the green half of the frond texture. Left out, the frond is a dead one.
   */
  green?: boolean
  segments?: number
  /** The share of its length at which it has snapped, or 0. */
  snap?: number
}

// biome-ignore format: profiles
const PROFILES = {
  urn: [
    [0.001, 0], [0.16, 0], [0.17, 0.02], [0.15, 0.05], [0.19, 0.12], [0.25, 0.3], [0.27, 0.4], [0.29, 0.44],
    [0.295, 0.46], [0.275, 0.462], [0.262, 0.43], [0.245, 0.36], [0.001, 0.36],
  ],
  saucer: [[0.001, 0], [0.2, 0], [0.225, 0.018], [0.22, 0.026], [0.19, 0.01], [0.001, 0.01]],
  jardiniere: [
    [0.001, 0.01], [0.13, 0.01], [0.14, 0.025], [0.13, 0.04], [0.16, 0.1], [0.2, 0.3], [0.215, 0.38], [0.225, 0.4],
    [0.228, 0.42], [0.21, 0.422], [0.2, 0.39], [0.19, 0.33], [0.001, 0.33],
  ],
  pot: [[0.001, 0], [0.12, 0], [0.13, 0.015], [0.17, 0.3], [0.152, 0.3], [0.115, 0.02], [0.001, 0.02]],
} as const
// biome-ignore format: a route
const TRUNK: Route = [[0, 0.36, 0], [0.02, 0.7, 0.01], [0.05, 1.05, -0.01], [0.06, 1.42, 0]]
/**
 * In the order of the variants, so moving an entry changes which plant a variant number builds.
 */
const PLANTS = [
  { name: 'palmier mort', grow: addDeadPalm },
  { name: 'fougère', grow: addFern },
  { name: 'pot cassé', grow: addBrokenPot },
]

const soil = () => kitchenTexturedMaterial('terreau', soilTexture(), { roughness: 1 })
const terracotta = () => kitchenTexturedMaterial('terre-cuite', terracottaTexture(), { roughness: 0.9 })

export function buildPlant(variant: number): Group {
  const [b, { name, grow }] = [furnitureBuilder(7950 + variant, 2.2), PLANTS[variant]]
  grow(b)
  return finishFurniture(b, name, { r: 0.3 })
}

function addDeadPalm(b: FurnitureBuilder): void {
  const brass = roundTexturedMaterial('laiton-terni', tarnishedBrassTexture(), 0.42, 0.55)
  const bark = kitchenTexturedMaterial('stipe', palmTrunkTexture(), { roughness: 0.95 })
  smooth(b, lathe(PROFILES.urn, 16), brass)
  for (const s of SIDES) {
    smooth(b, ball(0.035, 0.272 * s, 0.36, 0, [0.5, 1, 1]), brass)
    smooth(
      b,
      hoop(0.04, 0.006)
        .rotateY(PI / 2)
        .translate(0.28 * s, 0.32, 0),
      brass,
    )
  }
  addPotSoil(b, 0.25, 0.37, 7951, 7)
  // The trunk thins from 0.062 at the soil to 0.046 at the crown.
  b.add(
    loftedTube(TRUNK, t => 0.062 - 0.016 * t, { n: 14, rad: 8 }),
    bark,
    { uv: [1, 6] },
  )
  for (let k = 0; k < 7; k++) {
    // The cone is tipped outwards along x, then turned about the trunk. The minus sign is needed
    // because `rotateY` carries x towards -z, while the translation below goes round by cos and
    // sin of +2.4k. Without it the stubs would point away from their own places.
    const stub = new ConeGeometry(0.03, 0.12, 4).rotateZ(-1.1).rotateY(-2.4 * k)
    b.add(stub.translate(0.06 * cos(2.4 * k) + 0.04, 0.95 + 0.06 * k, 0.06 * sin(2.4 * k)), bark)
  }
  addPalmCrown(b)
  addFrond(b, 'palme', [0.32, 0.005, -0.18], { yaw: -0.4, length: 0.6, width: 0.45, fold: 0.2, segments: 4 })
}

function addPalmCrown(b: FurnitureBuilder): void {
  // The crown springs from the trunk's last route point, so reshaping `TRUNK` carries it along.
  // The index 3 must follow if points are added.
  const [{ R }, [x, y, z], shade] = [b, TRUNK[3], { y0: 0.4, y1: 2.2 }]
  for (let k = 0; k < 8; k++) {
    const [yaw, pitch, length, droop] = [
      (TAU * k) / 8 + 0.4 * R(),
      0.55 + 0.7 * R(),
      0.8 + 0.3 * R(),
      0.55 + 0.35 * R(),
    ]
    addFrond(
      b,
      'palme',
      [x, y, z],
      { yaw, pitch, length, droop, width: 0.75, fold: 0.55, green: true },
      shade,
    )
  }
  // The dead fronds hang below the green ones. They start 0.04 to 0.26 lower, and their pitch runs
  // from 0.3 down to -1, so many already point downwards at the base.
  for (let k = 0; k < 8; k++) {
    const [lower, yaw, pitch, length] = [
      0.04 + 0.22 * R(),
      2.2 * k + 0.8 * R(),
      0.3 - 1.3 * R(),
      0.55 + 0.4 * R(),
    ]
    const [width, droop, fold] = [0.5 + 0.2 * R(), 0.6 + 1.4 * R(), 0.2 + 0.3 * R()]
    // Fronds 1, 4 and 7 snap, somewhere between 0.25 and 0.55 of their length. The others draw no
    // random number here, so changing the test also shifts every later draw from `R`.
    const snap = k % 3 === 1 ? 0.25 + 0.3 * R() : 0
    addFrond(b, 'palme', [x, y - lower, z], { yaw, pitch, length, width, droop, fold, snap }, shade)
  }
}

function addFern(b: FurnitureBuilder): void {
  const [{ R }, glaze] = [b, roundTexturedMaterial('majolique', majolicaTexture(), 0.15)]
  smooth(b, lathe(PROFILES.saucer, 16), glaze)
  smooth(b, lathe(PROFILES.jardiniere, 16), glaze)
  smooth(b, layFlat(hoop(0.205, 0.008)).translate(0, 0.31, 0), glaze)
  addPotSoil(b, 0.195, 0.335, 7952, 5)
  for (let k = 0; k < 22; k++) {
    // One frond in four is dead: k = 3, 7, 11, 15 and 19. Steps of 2.399 radians, the golden
    // angle, keep successive fronds from lining up, however many there are.
    const [green, yaw] = [k % 4 !== 3, 2.399 * k + 0.3 * R()]
    // Dead fronds leave the pot almost level and droop harder than the green ones.
    const [pitch, length, droop] = [
      green ? 0.55 + 0.7 * R() : 0.1 + 0.3 * R(),
      0.45 + 0.3 * R(),
      green ? 0.9 + 0.6 * R() : 1.6,
    ]
    const frond = { yaw, pitch, length, droop, green, width: 0.32, fold: 0.22, segments: 7 }
    addFrond(b, 'fougère', [0.03 * cos(yaw), 0.36, 0.03 * sin(yaw)], frond, { y0: 0.2, y1: 1.1 })
  }
  const fallen = { length: 0.45, width: 0.24, fold: 0.1, segments: 4 }
  addFrond(b, 'fougère', [0.26, 0.004, -0.12], { ...fallen, yaw: -0.6 })
  addFrond(b, 'fougère', [-0.24, 0.004, 0.08], { ...fallen, yaw: 2.6 })
}

function addBrokenPot(b: FurnitureBuilder): void {
  const pot = displaceVertices(lathe(PROFILES.pot, 14), p => {
    const a = atan2(p.z, p.x)
    // Only the two rim rings, at height 0.3, pass this test. They drop by 0.03 to 0.11 depending
    // on the angle alone, so the inner and outer edges break along the same line.
    if (p.y > 0.299) p.y -= 0.03 + 0.05 * abs(sin(3 * a + 0.7)) + 0.03 * abs(sin(7 * a))
  })
  // The wall widens from 0.12 to 0.17 over a height of 0.3, a slope of atan(0.05 / 0.3) = 0.165.
  // Taking that off the quarter turn lays the wall, not the pot's axis, along the floor.
  b.add(pot.applyMatrix4(poseMatrix(-0.12, 0.123, 0.05, 0.5, 0, 0.165 - PI / 2)), terracotta())
  addSpiltSoil(b)
  for (let k = 0; k < 7; k++) addShard(b, k)
  addRootBall(b)
  for (let k = 0; k < 5; k++) {
    const frond = { yaw: -0.9 + 0.45 * k, pitch: 0.25, length: 0.4 + 0.15 * b.R(), width: 0.22, droop: 0.5 }
    addFrond(b, 'fougère', [0.24, 0.1, -0.2], { ...frond, fold: 0.15, segments: 5 })
  }
}

function addSpiltSoil(b: FurnitureBuilder): void {
  const [{ R }, noise] = [b, fbm(7962, 4, 3)]
  // Both terms carry the factor `1 - out`, so the heap thins to nothing at its edge, and `max`
  // keeps a dip in the noise from going under the floor.
  const height = (x: number, z: number, out: number) =>
    max(0, 0.085 * (1 - out) ** 1.4 + (noise(2 * x + 0.5, 2 * z + 0.5) - 0.5) * 0.05 * (1 - out))
  const heap = radialSurface(0.3, 5, 18, height, 7963, 0.3).scale(1.25, 1, 0.9).rotateY(0.5)
  b.add(heap.translate(0.2, 0.002, -0.12), soil(), { uv: [2, 2] })
  for (let k = 0; k < 11; k++) {
    const [radius, a, out] = [0.018 + 0.03 * R(), TAU * R(), 0.1 + 0.32 * R()]
    const clod = rippled(new IcosahedronGeometry(radius).scale(1, 0.6, 1), 0.2, p =>
      sin(170 * p.x + 130 * p.z + k),
    )
    b.add(
      clod.translate(0.12 + out * cos(a), 0.012, -0.08 + 0.8 * out * sin(a)),
      soil(),
      k % 3 ? {} : { tint: [0.7, 0.65, 0.6] },
    )
  }
}

/** Still curved as the pot was. */
function addShard(b: FurnitureBuilder, k: number): void {
  const [{ R }, curve] = [b, 0.16]
  const width = 0.06 + 0.08 * R()
  // Bends a flat box round a cylinder of radius 0.16: x becomes an angle and y extra radius, and
  // taking `curve` off again brings the middle back to the origin. Halfway through the thickness,
  // x = 0.05 turns by 0.3125 and drops about 0.008. `jag` depends on x and z alone, so the top and
  // bottom faces chip together. The four segments across give the bend its vertices.
  const shard = displaceVertices(new BoxGeometry(width, 0.012, 0.05 + 0.07 * R(), 4), p => {
    const [a, r, jag] = [p.x / curve, curve + p.y, sin(91 * p.x + 37 * p.z + k)]
    p.set(sin(a) * r + 0.004 * jag, cos(a) * r - curve, p.z * (1 - (abs(p.x) / width) * (0.3 + 0.3 * jag)))
  })
  const [a, out, over] = [TAU * R(), 0.18 + 0.3 * R(), R() < 0.5]
  shard.rotateX(over ? PI : 0).rotateY(TAU * R())
  b.add(shard.translate(out * cos(a), over ? 0.026 : 0.006, out * sin(a)), terracotta())
}

function addRootBall(b: FurnitureBuilder): void {
  const [x, y, z] = [0.2, 0.07, -0.16]
  const lump = rippled(new IcosahedronGeometry(0.1, 1), 0.15, p => sin(60 * p.x) * cos(50 * p.z + 30 * p.y))
  b.add(lump.scale(1, 0.8, 1).translate(x, y, z), soil(), { tint: [0.75, 0.68, 0.6] })
  for (let k = 0; k < 6; k++) {
    const a = TAU * b.R()
    // A point at a given reach from the ball's centre, in this root's own direction. The three
    // points run from inside the ball, through its side, to just above the floor.
    const out = (reach: number, height: number): Triple => [x + reach * cos(a), height, z + reach * sin(a)]
    const root = loftedTube([out(0, y), out(0.1, 0.04 + 0.06 * b.R()), out(0.16, 0.01)], 0.004, {
      n: 4,
      rad: 3,
    })
    b.add(root, facetedMaterial('racine', '#6a5038', 0.9))
  }
}

function addPotSoil(b: FurnitureBuilder, radius: number, level: number, seed: number, leaves = 6): void {
  // Leaves are scattered from a generator of their own, so their number can change without
  // shifting the draws from `b.R` that shape the rest of the plant.
  const [noise, g] = [fbm(seed % 991, 4, 3), rng(seed + 1)]
  const height = (x: number, z: number, out: number) =>
    level + 0.014 * (1 - out ** 2) + (noise(1.6 * x + 0.5, 1.6 * z + 0.5) - 0.5) * 0.04 * (out < 1 ? 1 : 0.3)
  b.add(radialSurface(radius, 4, 16, height, seed, 0.04), soil(), { uv: [1.5, 1.5] })
  for (let k = 0; k < leaves; k++) {
    // The square root spreads the leaves evenly over the disc, where a plain random radius would
    // crowd them at the centre. The 0.8 keeps their middles off the wall.
    const [a, out, turn] = [TAU * g(), sqrt(g()) * 0.8 * radius, TAU * g()]
    // Curls the leaf while it still stands in the xy plane, before `layFlat`: its ends rise to
    // about 0.010 and its middle only to 0.0016.
    const leaf = displaceVertices(new PlaneGeometry(0.07, 0.04, 2, 1), p =>
      p.setZ(0.25 * abs(p.x) + 4 * p.y ** 2),
    )
    layFlat(leaf)
      .rotateY(turn)
      .translate(out * cos(a), level + 0.02, out * sin(a))
    b.add(leaf, kitchenCutoutMaterial('feuille-morte', deadLeafTexture()), { two: true })
  }
}

function addFrond(
  b: FurnitureBuilder,
  kind: FrondKind,
  base: Triple,
  frond: Frond,
  shade: PartOptions = {},
): void {
  // The kind names both the material and its texture, so all fronds of a kind ask for the same
  // pair.
  b.add(frondStrip(base, frond), kitchenCutoutMaterial(kind, frondTexture(kind)), { two: true, ...shade })
}

/** Two strips along a spine that droops ever more. */
function frondStrip(
  base: Triple,
  { yaw, pitch = 0, length, width, droop = 0, fold, green, segments = 6, snap = 0 }: Frond,
): BufferGeometry {
  const spine = [vec(base)]
  for (let i = 0; i < segments; i++) {
    const f = i / segments
    // The bend grows with the square of the distance. With pitch 0.9, droop 0.7 and six segments,
    // the last one starts at f = 5/6 and points 0.12 above level. Past a snap the rest drops a
    // further 1.2 radians: snap 0.4 takes effect from f = 0.5. A snap of 0 is falsy and skips that
    // term.
    const p = pitch - 1.6 * droop * f * f - (snap && f > snap ? 1.2 : 0)
    // Every step has the same length, so bending a frond never stretches it.
    spine.push(
      new Vector3(cos(yaw) * cos(p), sin(p), sin(yaw) * cos(p))
        .multiplyScalar(length / segments)
        .add(spine[i]),
    )
  }
  const [across, middle] = [new Vector3(-sin(yaw), 0, cos(yaw)), green ? 0.75 : 0.25]
  const points: Vector3[] = []
  const [uv, index]: number[][] = [[], []]
  for (const side of SIDES) {
    for (const [i, point] of spine.entries()) {
      const [f, a] = [i / segments, points.length]
      // The direction between the two neighbours. At either end the missing neighbour is replaced
      // by the point itself. The clone matters, because `sub` would otherwise move the spine.
      const tangent = (spine[i + 1] ?? point).clone().sub(spine[i - 1] ?? point)
      const up = across.clone().cross(tangent).normalize()
      // The width starts at about 43% of full, peaks at f = 0.42 and closes at the tip. Without
      // the `min`, the sine would go negative past f = 0.92, and a fractional power of that is
      // NaN.
      const half = (width / 2) * sin(PI * min(1, 0.08 + f)) ** 0.6
      // Each side pushes its own row of spine vertices, so the halves share none along the fold.
      // The outer point is a clone because `addScaledVector` changes its vector, and the spine is
      // read again for the other side.
      points.push(
        point,
        point
          .clone()
          .addScaledVector(across, half * cos(fold) * side)
          .addScaledVector(up, half * sin(fold)),
      )
      // From the middle of its half of the texture, a side reaches 0.25 outwards: 0 to 0.5 for a
      // dead frond, 0.5 to 1 for a green one.
      uv.push(middle, f, middle + 0.25 * side, f)
      // Two vertices were pushed for each spine point, so a + 2 and a + 3 belong to the next. The
      // last point has no next and starts no quad.
      if (i < segments) index.push(a, a + 2, a + 1, a + 1, a + 2, a + 3)
    }
  }
  return surface(points, uv, index)
}
