// A standing tree, in each of its four ways of growing: conifer, crown, dead tree, stump.
import { ConeGeometry, CylinderGeometry, Vector3 } from 'three'
import { lerp, TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { bakeVertexShade, displaceVertices } from '../final'
import type { Part } from '../types'
import { type ConiferShape, type CrownShape, type TreeShape, treeShape } from './essences'
import {
  branchStrip,
  leafCluster,
  limbBetween,
  mapUv,
  needleCone,
  partsOf,
  pointOnLimb,
  rootFlares,
  surfaceNoise,
  taperedTrunk,
  triangleSoup,
  trunkAxis,
} from './formes'
import { barkMaterial, leafCardMaterial, leafMaterial, needleMaterial, stumpTopMaterial } from './matieres'

/**
 * What a break needs to know of the tree it topples, besides the parts themselves.
 */
export interface StandingTree {
  /** The trunk comes first. */
  parts: Part[]
  /**
   * The height from which a snapped tree takes its break, not always that of the whole trunk: 0.6
   * of a conifer's height, the fork of a crowned tree, the full height of a dead one.
   */
  trunkH: number
  /**
   * Breaks turn it into the height at which a lying trunk rests on its crown, so a larger value
   * lifts the trunk.
   */
  crownR: number
}

/** One tree while it grows. */
interface Growth {
  species: string
  seed: number
  /**
   * Fewer and larger pieces, for a tree seen from a distance. A stump ignores it.
   */
  far: boolean
  /**
   * One stream for the whole tree: a draw added, dropped or moved changes whatever is drawn later.
   */
  random: Generator
}

/**
 * The bole, the ring read back from its top and the fan that closes it must agree on this number.
 */
const STUMP_SIDES = 10

/**
 * The generator starts afresh from the seed, so the same arguments grow the same tree. The switch
 * has no default: a new form in TreeShape needs a case here.
 */
export function standingTree(species: string, seed: number, far: boolean): StandingTree {
  const shape = treeShape(species)
  const growth = { species, seed, far, random: rng(seed) }
  switch (shape.form) {
    case 'conifer':
      return conifer(shape, growth)
    case 'crown':
      return crowned(shape, growth)
    case 'dead':
      return deadTree(shape, growth)
    case 'stump':
      return stump(shape, growth)
  }
}

/** `reach` metres from a point towards a compass angle, and `rise` above it. */
function outward(from: Vector3, angle: number, reach: number, rise: number): Vector3 {
  // Angle 0 is +x and a quarter turn is +z. The result is a new vector, so `from` stays as it was.
  return new Vector3(Math.cos(angle) * reach, rise, Math.sin(angle) * reach).add(from)
}

// ---------------------------------------------------------------------------------------------- conifer

function conifer(shape: ConiferShape, growth: Growth): StandingTree {
  const { h, rb, spire } = shape
  const { species, seed, far } = growth
  const parts: Part[] = [{ geo: taperedTrunk(0.97 * h, rb, 0.04, seed, 0.12), mat: barkMaterial(species) }]
  parts.push(...coreCones(shape, growth))
  const whorls = far ? Math.min(7, shape.whorls) : shape.whorls
  // The fraction goes from 0 at the lowest whorl to 1 at the highest. It needs at least two
  // whorls, as a single one would divide by zero.
  for (let k = 0; k < whorls; k++) parts.push(...whorl(shape, growth, k, k / (whorls - 1)))
  // A cone is centred on its middle, so this puts its base at h - 1.1, below the highest whorl at
  // h - 0.9. A spruce's tip is then at 11 - 1.1 + 1.3 = 11.2 m.
  const top = new ConeGeometry(0.22, spire, 5).translate(0, h - 1.1 + spire / 2, 0)
  parts.push({ geo: bakeVertexShade(top, { y0: 0, y1: h, seed }), mat: leafMaterial(species) })
  return { parts, trunkH: 0.6 * h, crownR: shape.r0 }
}

/** Near, they are the dark between the boughs; far, they are most of the tree. */
function coreCones(shape: ConiferShape, { species, seed, far }: Growth): Part[] {
  const { h, r0, r1, y0 } = shape
  const tiers = far ? 3 : shape.coreTiers
  const core = far ? Math.max(0.55, shape.core) : shape.core
  // Half as tall again as an even share, so that the tiers overlap. A spruce has four of 3.71 m,
  // set 2.43 m apart.
  const height = (1.5 * (h - y0)) / tiers
  return Array.from({ length: tiers }, (_, k) => {
    const i = k / (tiers - 1)
    const geo = needleCone(lerp(r0, r1, i) * core, height, y0 + (h - y0 - 0.7 * height) * i, seed + 13 * k)
    const colors = geo.attributes.color.array
    // Darkens the colours that the cone already carries, in place. The far form skips it, because
    // there the cones are seen and not hidden behind boughs.
    if (!far) for (let c = 0; c < colors.length; c++) colors[c] *= shape.coreDark
    return { geo, mat: leafMaterial(species) }
  })
}

/** Whorl `k`, at the fraction `u` of the way up. */
function whorl(shape: ConiferShape, { species, seed, far, random }: Growth, k: number, u: number): Part[] {
  const { h, rb, y0, nb } = shape
  const y = y0 + (h - y0 - 0.9) * u
  const radius = lerp(shape.r0, shape.r1, u) * (0.88 + random() * 0.24)
  const high = u > 0.85
  // The bounds are both reachable: [6, 8] gives 6, 7 or 8. Far trees and high whorls take 4 and
  // make no draw.
  const boughs = far || high ? 4 : nb[0] + Math.floor(random() * (nb[1] - nb[0] + 1))
  const parts: Part[] = []

  // Leaf cards fill the space between the boughs; near the top two are enough, and far trees do
  // without.
  const clusters = far ? 0 : high ? 2 : shape.fill
  for (let j = 0; j < clusters; j++) {
    const angle = random() * TAU
    const distance = radius * (0.25 + random() * 0.5)
    const size = radius * (0.75 + random() * 0.35)
    const [x, z] = [Math.cos(angle) * distance, Math.sin(angle) * distance]
    const cards = leafCluster(size, x, y + 0.1 * size, z, seed + 700 + 13 * k + j)
    const geo = bakeVertexShade(cards, { y0: 0, y1: h, dark: 0.3, seed: seed + 900 + 7 * k + j, two: true })
    parts.push({ geo, mat: leafCardMaterial(species) })
  }

  // Without a value of its own the species gets 0.1 at the bottom, falling to 0.04 at the top.
  const rise = shape.rise ?? 0.1 - 0.06 * u
  for (let j = 0; j < boughs; j++) {
    // The turn of 2.39 radians from one whorl to the next keeps the boughs from standing in
    // columns.
    const angle = (j / boughs) * TAU + 2.39 * k + random() * 0.3
    const root = outward(new Vector3(), angle, 0.4 * rb, y)
    // Near, a bough is a pair of strips rolled to opposite sides, so it has body from more angles;
    // far, one nearly flat strip does.
    for (const roll of far ? [0] : shape.rolls) {
      const rolled = roll + (random() - 0.5) * 0.2
      const strip = branchStrip(
        root,
        angle,
        radius,
        shape.w * radius,
        shape.droop * radius,
        rise,
        rolled,
        far ? 2 : 3,
      )
      const geo = bakeVertexShade(strip, { y0: 0, y1: h, dark: 0.32, seed: seed + 31 * k + j, two: true })
      parts.push({ geo, mat: needleMaterial(species) })
    }
  }
  return parts
}

// ------------------------------------------------------------------------------------------------ crown

function crowned(shape: CrownShape, growth: Growth): StandingTree {
  const { h, rb, spread, flat } = shape
  const { species, seed, far, random } = growth
  const fork = shape.trunk * h
  const leader = new Vector3((random() - 0.5) * 0.4, 0.93 * h, (random() - 0.5) * 0.4)
  const anchors = [leader]
  // The trunk must stay first in this list, as it becomes the first part. It runs 0.8 above the
  // fork and the leader starts at 0.6, so the two overlap at the joint.
  const wood = [
    taperedTrunk(fork + 0.8, rb, 0.5 * rb, seed, 0.3),
    limbBetween(new Vector3(0, fork + 0.6, 0), leader, 0.45 * rb, 0.12 * rb, seed + 3),
  ]

  const limbs = far ? 3 : shape.limbs
  for (let k = 0; k < limbs; k++) {
    // The stray of 0.6 radians is less than the step between limbs, 1.05 for six of them, so limbs
    // do not overtake one another.
    const angle = (k / limbs) * TAU + random() * 0.6
    // Up to 1.07 of the fork's height, which is still below the trunk's end: for a pine 9.74
    // against 9.9.
    const start = new Vector3(0, fork * (0.72 + random() * 0.35), 0)
    const reach = spread * (0.7 + random() * 0.45)
    // A flat crown keeps its tips within 0.3 m of the centre's height. Others lean upwards: for an
    // oak from 0.69 below to 1.29 above.
    const height = shape.y + (flat ? (random() - 0.5) * 0.6 : (random() - 0.35) * spread * 0.6)
    const tip = outward(new Vector3(), angle, reach, height)
    wood.push(limbBetween(start, tip, 0.42 * rb, 0.1 * rb, seed + 40 + k))
    anchors.push(tip)
    // Near trees get a branch to each side of the limb, leaving it between 45 and 70 per cent of
    // its length.
    for (const side of far ? [] : [-1, 1]) {
      const from = start.clone().lerp(tip, 0.45 + random() * 0.25)
      const towards = angle + side * (0.5 + random() * 0.5)
      const length = reach * (0.45 + random() * 0.25)
      const end = outward(from, towards, length, length * (flat ? 0.1 : 0.45) * (0.5 + random()))
      wood.push(limbBetween(from, end, 0.14 * rb, 0.04 * rb, seed + 60 + 2 * k + side, 4))
      anchors.push(end)
    }
  }
  // Clusters without wood of their own, which close the hollow inside the ring of limbs.
  for (let k = 0; k < (far ? 0 : 3); k++) {
    const [angle, distance] = [random() * TAU, spread * 0.45 * random()]
    anchors.push(outward(new Vector3(), angle, distance, shape.y + (random() - 0.3) * spread * 0.4))
  }
  const parts = [...partsOf(wood, barkMaterial(species)), ...foliage(shape, growth, anchors)]
  return { parts, trunkH: fork, crownR: spread + shape.r[1] }
}

function foliage(shape: CrownShape, { species, seed, far, random }: Growth, anchors: Vector3[]): Part[] {
  // Near, two clusters share an anchor and differ by their draws. An oak has 1 + 6 * 3 + 3 = 22
  // anchors and so 44 clusters; its far form has 4.
  const places = far ? anchors : anchors.flatMap(anchor => [anchor, anchor])
  return places.map(({ x, y, z }, m) => {
    // The table holds radii, hence the doubling. Far clusters are 1.3 times larger, to make up for
    // their small number.
    const size = 2 * lerp(shape.r[0], shape.r[1], random()) * (far ? 1.3 : 1)
    // A bias of 0.5 strays evenly to both sides; 0.3 goes up more than down, from -0.105 to 0.245
    // of the size.
    const jitter = (bias: number) => (random() - bias) * 0.35 * size
    const cards = leafCluster(
      size,
      x + jitter(0.5),
      y + jitter(0.3),
      z + jitter(0.5),
      seed + 100 + m,
      shape.flat,
    )
    // The range spans the crown and not the single cluster, so low clusters are darker than high
    // ones. An oak's goes from 2.7 to 9.
    const shade = { y0: shape.y - shape.spread, y1: shape.h, dark: 0.42, seed: seed + m + 1, two: true }
    return { geo: bakeVertexShade(cards, shade), mat: leafCardMaterial(species) }
  })
}

// --------------------------------------------------------------------------------------- dead tree, stump

function deadTree({ h, rb }: TreeShape, { species, seed, far, random }: Growth): StandingTree {
  const wood = [taperedTrunk(h, rb, 0.06, seed, 0.5)]
  // Height, seed and 0.5 must match the call that made the trunk: the branches start on this axis,
  // and would come loose from a trunk bent in another way.
  const axis = trunkAxis(h, seed, 0.5)
  for (let k = 0; k < (far ? 3 : 7); k++) {
    const y = h * (0.35 + 0.55 * random())
    const angle = random() * TAU
    const length = 1.2 + random() * 1.8
    const start = axis(y)
    const end = outward(start, angle, length, length * (0.3 + random() * 0.5))
    // At most 0.8 of the trunk's radius at that height, so that a branch is thinner than the trunk
    // it leaves.
    const radius = Math.min(0.07, 0.8 * lerp(rb, 0.06, y / h))
    wood.push(limbBetween(start, end, radius, 0.015, seed + k))
    for (const side of far ? [] : [-1, 1]) {
      // Takes the seed of the limb just made, so that the point follows that limb's own bends.
      const from = pointOnLimb(start, end, seed + k, 0.6)
      const tip = outward(from, angle + side * (0.6 + random() * 0.5), 0.45 * length, 0.225 * length)
      const thickness = Math.min(0.025, 0.75 * lerp(radius, 0.015, 0.6))
      wood.push(limbBetween(from, tip, thickness, 0.006, seed + 30 + 2 * k + side, 4))
    }
  }
  return { parts: partsOf(wood, barkMaterial(species)), trunkH: h, crownR: 2 }
}

/**
 * Cuts an open cylinder along a slanted plane, closes it with a fan of triangles, and adds a few
 * splinters and the flares of the roots. It draws from its own generator and leaves the one in
 * `growth` alone.
 */
function stump({ h, rb }: TreeShape, { species, seed }: Growth): StandingTree {
  const random = rng(seed + 11)
  const [sx, sz] = [(random() - 0.5) * 0.14, (random() - 0.5) * 0.14]
  // Height of the saw's plane at a point. The slope is at most 0.07 either way, about 2 cm at the
  // rim.
  const cutAt = (x: number, z: number) => h + x * sx + z * sz
  const noise = surfaceNoise(seed + 5)
  const bole = new CylinderGeometry(0.9 * rb, rb, h, STUMP_SIDES, 3, true).translate(0, h / 2, 0)
  displaceVertices(bole, v => {
    const swell = 1 + 0.06 * noise(v, 6)
    // Height is stretched in proportion: the foot, at 0, stays on the ground, the top ring lands
    // on the plane, and the rings between tilt part of the way.
    v.set(v.x * swell, (v.y * cutAt(v.x * swell, v.z * swell)) / h, v.z * swell)
  })

  // a cylinder's first vertices are its top ring, anticlockwise from above
  const ring = Array.from({ length: STUMP_SIDES }, (_, i) =>
    new Vector3().fromBufferAttribute(bole.attributes.position, i),
  )
  // The ring lies on the plane, so its mean does too, and the face stays flat.
  const centre = ring.reduce((sum, v) => sum.add(v), new Vector3()).divideScalar(STUMP_SIDES)
  // Centre, vertex, next vertex: anticlockwise from above, so the triangles face up. The remainder
  // joins the last vertex to the first.
  const face = triangleSoup(ring.flatMap((v, i) => [...centre, ...v, ...ring[(i + 1) % STUMP_SIDES]]))
  // Seen from above, the face fills the texture around its middle: 1.8 * rb is the width of the
  // top before it swells.
  mapUv(face, v => [0.5 + (v.x - centre.x) / (1.8 * rb), 0.5 + (v.z - centre.z) / (1.8 * rb)])

  const hinge = random() * TAU
  const splinters = [0, 1, 2, 3].map(k => {
    // Four splinters side by side on a short arc, at -0.48, -0.16, 0.16 and 0.48 radians from the
    // hinge.
    const { x, z } = outward(centre, hinge + (k - 1.5) * 0.32, 0.62 * 0.9 * rb, 0)
    const height = 0.04 + random() * 0.09
    const cone = new ConeGeometry(0.035 + random() * 0.02, height, 3)
      .rotateY(random() * 2)
      .rotateZ((random() - 0.5) * 0.3)
      .translate(x, cutAt(x, z) - 0.01 + height / 2, z)
    return bakeVertexShade(
      mapUv(cone, () => [0.76, 0.5]),
      { y0: h - 0.05, y1: h + 0.1, dark: 0.75, seed: seed + k },
    )
  })

  const bark = [
    bakeVertexShade(bole, { y0: 0, y1: h, dark: 0.5, seed, uvScale: [1.5, 0.5] }),
    ...rootFlares(rb, seed),
  ]
  const cut = [bakeVertexShade(face, { y0: 0, y1: h, dark: 0.92, seed }), ...splinters]
  // The bark goes first, with the bole at its head, to keep the trunk in front.
  return {
    parts: [...partsOf(bark, barkMaterial(species)), ...partsOf(cut, stumpTopMaterial())],
    trunkH: h,
    crownR: rb,
  }
}
