// The meteorite: a squat rock with glowing veins and thirteen notches that go down to its fire. Also the loose
// fragment.
import {
  type BufferGeometry,
  Color,
  DoubleSide,
  Float32BufferAttribute,
  type Group,
  type Material,
  MeshBasicMaterial,
  Vector3,
} from 'three'
import { hashStr, rng } from '../../shared/random'
import { meteorGlow, meteorTex } from '../../world/textures/textures'
import type { ModelInfo } from '../../world/types'
import {
  bakeVertexShade,
  displaceVertices,
  finalMaterial,
  mergeByMaterial,
  outdoorRoughMaterial,
} from '../final'
import { METEORITE_RADIUS } from '../sol/terrain'
import { geodesicSphere, mapUv, surfaceNoise, triangleSoup } from '../vegetation/formes'

/**
 * Also the name by which the glow's animation finds this material to make it pulse.
 */
export const METEOR_MATERIAL = 'final:meteor'

/**
 * The middle of the rock after its shift upwards. Notch axes point away from it and funnels sink
 * towards it.
 */
const CENTRE = new Vector3(0, 0.9, 0)
const NOTCHES = 13
const FIRE = new Color('#ff5a14')
/** A notch's wall from its rim down: depth as a part of the whole, width as a part of the rim's. */
const FUNNEL = [
  { depth: 0, width: 1, color: new Color('#120c0a') },
  { depth: 0.3, width: 0.7, color: new Color('#000000') },
  { depth: 0.7, width: 0.45, color: new Color('#000000').lerp(FIRE, 0.25) },
]

const INFO: ModelInfo = {
  r: METEORITE_RADIUS,
  rim: true,
  glow: { y: 1.2, size: 10 },
  light: { y: 4.4, color: '#ff5a18', power: 7, kind: 'météorite', prio: 5, shadow: true },
  scatter: { key: 'prop/météorite:débris', n: 18, r0: 3.4, r1: 9, size: [0.6, 1.6] },
}

type Triangle = [Vector3, Vector3, Vector3]
type Edge = [Vector3, Vector3]

interface Notch {
  site: Vector3
  /** Points out of the rock. */
  axis: Vector3
  radius: number
  /**
   * Filled by `cutOut`, and empty until then.
   */
  cut: Triangle[]
}

/**
 * Shapes the rock, picks the notches on it, takes out the triangles around them and sets a funnel
 * in each hole. The removed triangles come back as an unseen lid.
 */
export function buildMeteorite(): Group {
  const seed = hashStr('météorite')
  const noise = surfaceNoise(seed)
  const rock = displaceVertices(geodesicSphere(2.6, 10), v => {
    v.multiplyScalar(1 + 0.28 * noise(v, 1.4) + 0.08 * noise(v, 4))
    // Flattened about 0 first, then raised; the other way round, the rock would sit lower.
    v.y = v.y * 0.72 + CENTRE.y
  })
  const triangles = trianglesOf(rock)
  const notches = notchSites(triangles.flat(), seed)
  // The filter also fills each notch's `cut`, so it must run before the rims and the lid are made.
  const kept = triangles.filter(triangle => !cutOut(triangle, notches))
  // Edges still in use by the rock. A removed triangle's edge that is found here lies on the
  // border of a hole.
  const keptEdges = new Set(kept.flatMap(edgesOf).map(edgeKey))

  const body = slantUv(soupOf(kept), 0.32)
  const parts = [
    {
      geo: bakeVertexShade(body, { y0: -1, y1: 3, dark: 0.55, seed }),
      mat: veinedRock(METEOR_MATERIAL, 2.4),
    },
    ...notches.map(notch => {
      // Edges between two removed triangles drop out, so a funnel hangs from the rock alone, even
      // where two notches touch.
      const rim = notch.cut.flatMap(edgesOf).filter(edge => keptEdges.has(edgeKey(edge)))
      return { geo: funnel(notch, rim), mat: notchMaterial() }
    }),
    { geo: soupOf(notches.flatMap(({ cut }) => cut)), mat: lidMaterial() },
  ]
  const group = mergeByMaterial(parts, 'météorite')
  // A notch of radius 0.2 is passed on with its point 0.44 below the surface and a radius of 0.12,
  // so what grows from it starts inside the funnel.
  group.userData.info = {
    ...INFO,
    notches: notches.map(({ site, axis, radius }) => ({
      p: site
        .clone()
        .addScaledVector(axis, -2.2 * radius)
        .toArray(),
      n: axis.toArray(),
      r: 0.6 * radius,
    })),
  } satisfies ModelInfo
  return group
}

/**
 * The same flattening and veins at a small size, without notches. The coarse sphere leaves it
 * angular.
 */
export function buildMeteoriteFragment(): Group {
  const seed = hashStr('fragment de météorite')
  const noise = surfaceNoise(seed)
  const stone = displaceVertices(geodesicSphere(0.5, 1), v => {
    v.multiplyScalar(1 + 0.35 * noise(v, 3) + 0.1 * noise(v, 8))
    v.y = v.y * 0.72 + 0.16
  })
  const geo = bakeVertexShade(slantUv(stone, 0.9), { y0: -0.2, y1: 0.6, dark: 0.55, seed })
  const group = mergeByMaterial(
    [{ geo, mat: veinedRock('final:meteor:fragment', 1.2) }],
    'fragment de météorite',
  )
  group.userData.info = { r: 0.45, rim: true } satisfies ModelInfo
  return group
}

/**
 * Materials go by name, so the two strengths of glow need two names.
 */
function veinedRock(name: string, emissiveIntensity: number): Material {
  return finalMaterial(name, () =>
    outdoorRoughMaterial(meteorTex(), {
      emissive: '#ff5a10',
      emissiveMap: meteorGlow(),
      emissiveIntensity,
      bumpScale: 10.5,
      // its crust overhangs the notches
      side: DoubleSide,
    }),
  )
}

/**
 * Unlit, so the funnel shows its own colours, from black to fire, whatever light falls on it.
 */
function notchMaterial(): Material {
  return finalMaterial(
    'final:meteor:encoche',
    () => new MeshBasicMaterial({ vertexColors: true, side: DoubleSide }),
  )
}

/** Never drawn: over its notches the camera stops as it does before the rock, or it would hang in one. */
function lidMaterial(): Material {
  return finalMaterial(
    'final:meteor:couvercle',
    () => new MeshBasicMaterial({ visible: false, transparent: true, side: DoubleSide }),
  )
}

/** Projected askew, so that no side of the rock is seen edge on. */
function slantUv(geometry: BufferGeometry, scale: number): BufferGeometry {
  return mapUv(geometry, ({ x, y, z }) => [(x + 0.7 * z) * scale, (y - 0.4 * z) * scale])
}

const soupOf = (triangles: readonly Triangle[]) => triangleSoup(triangles.flat().flatMap(v => v.toArray()))

/**
 * Takes each three positions in a row as a triangle, so it needs a geometry without an index.
 */
function trianglesOf({ attributes: { position } }: BufferGeometry): Triangle[] {
  const corner = (i: number) => new Vector3().fromBufferAttribute(position, i)
  return Array.from({ length: position.count / 3 }, (_, t) => [
    corner(3 * t),
    corner(3 * t + 1),
    corner(3 * t + 2),
  ])
}

function edgesOf([a, b, c]: Triangle): Edge[] {
  return [
    [a, b],
    [b, c],
    [c, a],
  ]
}

/** The same from either end, and for a coordinate a hair to either side of 0. */
function edgeKey(edge: Edge): string {
  // Corners are rounded to ten-thousandths, so 1.23456 becomes 12346 and tiny differences vanish.
  // The sort compares them as text; any order will do, as long as both directions give the same
  // one.
  return edge
    .map(v => v.toArray().map(c => Math.round(c * 1e4)))
    .sort()
    .join('|')
}

/** On a spiral from the top of the rock down to its waist. */
function notchSites(vertices: readonly Vector3[], seed: number): Notch[] {
  const random = rng(seed + 5)
  // Low vertices are left out, so no notch opens near the ground.
  const candidates = vertices
    .filter(v => v.y >= 0.35)
    .map(site => ({ site, axis: site.clone().sub(CENTRE).normalize() }))
  return Array.from({ length: NOTCHES }, (_, k) => {
    // From 0.92 for the first notch through 0.36 for the seventh to -0.2 for the last.
    const y = 0.92 - (1.12 * k) / (NOTCHES - 1)
    // `ring` gives the wanted direction a length of 1 at its height.
    const [ring, azimuth] = [Math.sqrt(1 - y * y), k * 2.39996 + random() * 0.3]
    const wanted = new Vector3(Math.cos(azimuth) * ring, y, Math.sin(azimuth) * ring)
    // The greatest dot product between unit vectors means the smallest angle. `reduce` has no
    // start value here, so it would throw if no vertex were high enough.
    const nearest = candidates.reduce((best, next) =>
      next.axis.dot(wanted) > best.axis.dot(wanted) ? next : best,
    )
    return { ...nearest, radius: 0.16 + random() * 0.1, cut: [] }
  })
}

/** Hands the triangle to the first notch that it lies in. */
function cutOut(triangle: Triangle, notches: readonly Notch[]): boolean {
  const centroid = triangle.reduce((sum, v) => sum.add(v), new Vector3()).divideScalar(3)
  // Judged by the middle of the triangle, which makes the holes ragged. A radius of 0.2 reaches
  // 0.23.
  const notch = notches.find(({ site, radius }) => centroid.distanceTo(site) < 1.15 * radius)
  notch?.cut.push(triangle)
  return notch !== undefined
}

/**
 * Builds the wall from the real edges of the hole, so it meets the rock without a gap however
 * ragged the rim is.
 */
function funnel({ site, axis }: Notch, rim: readonly Edge[]): BufferGeometry {
  const deepest = 0.85 * site.distanceTo(CENTRE)
  const positions: number[] = []
  const colors: number[] = []
  // Splits the point's offset from the site into a part along the axis and a part across it. The
  // second narrows with `width`.
  const put = (point: Vector3, ring: number) => {
    const { depth, width, color } = FUNNEL[ring]
    const offset = point.clone().sub(site)
    const along = offset.dot(axis)
    const sideways = offset.addScaledVector(axis, -along).multiplyScalar(width)
    // The top ring lies a hair under the rim, not level with it. With `deepest` at 2, the next
    // ring sinks by 0.6.
    const sunk = ring === 0 ? 0.01 : depth * deepest
    // The rim's unevenness along the axis shrinks with depth: at 0.7 only three tenths of it are
    // left.
    positions.push(...sideways.add(site).addScaledVector(axis, along * (1 - depth) - sunk))
    colors.push(...color)
  }
  // Five triangles for each edge: two between each pair of rings, and one from the last ring to
  // the tip.
  for (const [a, b] of rim) {
    for (const ring of [0, 1]) {
      for (const [point, down] of [
        [a, 0],
        [b, 0],
        [b, 1],
        [a, 0],
        [b, 1],
        [a, 1],
      ] as const)
        put(point, ring + down)
    }
    put(a, 2)
    put(b, 2)
    // The tip is shared by the whole funnel and has the full colour of the fire. Positions and
    // colours must be pushed in step, three numbers each.
    positions.push(...site.clone().addScaledVector(axis, -deepest))
    colors.push(...FIRE)
  }
  const geometry = mapUv(triangleSoup(positions), () => [0, 0])
  geometry.computeVertexNormals()
  return geometry.setAttribute('color', new Float32BufferAttribute(colors, 3))
}
