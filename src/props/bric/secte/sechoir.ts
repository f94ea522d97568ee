// What the hunt brought in: two pelts laced into frames, or a carcass hung from a tripod to bleed.

import { CircleGeometry, FrontSide, type Group, PlaneGeometry, SphereGeometry, type Vector3 } from 'three'
import { TAU } from '../../../shared/maths'
import { verticesOf } from '../../../shared/shapes'
import { UP } from '../../../shared/space'
import type { Triple } from '../../../world/types'
import { displaceVertices } from '../../final'
import { decodeBricMesh } from '../../sculptures/bric'
import {
  addBloodBlot,
  addSplash,
  addWetGround,
  around,
  bricCardMaterial,
  bricParts,
  type Collector,
  clockedMaterial,
  dripPatch,
  finishBricModel,
  jitter,
  BRIC_MATERIALS as M,
  patchedBricMaterial,
  peltTex,
  placeBricMesh,
  placeMatrix,
  poolGeometry,
  putZincBucket,
  RAW,
  remapUv,
  SIDES,
  type Spot,
  type SubAssembly,
  shifted,
  subAssembly,
  times,
  vec,
  X_AXIS,
} from '../kit'

/**
 * The height of the pelt's centre; the corner and side laces are measured from it, while the top
 * and bottom ones have fixed heights.
 */
const PELT_Y = 1.05
const APEX: Triple = [0, 2.68, 0]
const SPREADER: Triple = [0, 2.32, 0]
const CARCASS = 'carcasse_tinet'
// biome-ignore format: x, z, radius
const SPLASHES = [[0.6, -0.4, 0.06], [-0.62, 0.25, 0.05], [0.2, -0.66, 0.04], [-0.3, -0.55, 0.035], [0.5, 0.45, 0.045]]
const FALLING_BLOOD = { color: '#3a0606', roughness: 0.08, metalness: 0.05, envMapIntensity: 1.2 }

/**
 * Variant 0 builds the two frames; any other value leaves early with the carcass, which is
 * finished with its own name and a round footprint instead of the box.
 */
export function buildHideRack(variant: number): Group {
  const parts = bricParts(4600 + variant)
  if (variant) return hungGame(parts)
  for (const place of [placeMatrix(0, 0.1, 0, -0.8), placeMatrix(0, -0.15, 0, 0.8)]) {
    const frame = subAssembly(parts)
    addFrame(frame)
    addPelt(frame)
    frame.put(place)
  }
  return finishBricModel(parts, 'séchoir à peaux', { box: [2.8, 0.4] })
}

function addFrame(frame: SubAssembly): void {
  const pole = (a: Spot, b: Spot, r: number) =>
    frame.branch(a, b, r, 0.85 * r, { n: 5, sides: 5, bend: 0.025, uv: [1, 3], y1: 2 })
  for (const x of [-0.55, 0.55]) pole([x, -0.05, 0], [x + jitter(frame.R, 0.04), 1.92, 0], 0.04)
  // The cross poles run behind the uprights at z = 0.035, with the lashings between the two
  // depths.
  for (const y of [0.35, 1.75]) {
    pole([-0.66, y, 0.035], [0.66, y + jitter(frame.R, 0.04), 0.035], 0.028)
    for (const x of [-0.55, 0.55]) frame.lash([x, y, 0.02], UP, X_AXIS, 0.04)
  }
}

/** Its fur to the front. */
function addPelt(frame: SubAssembly): void {
  const skin = () =>
    displaceVertices(new PlaneGeometry(0.95, 1.2, 6, 6), v =>
      v.setZ(0.025 * Math.sin(5 * v.x) + 0.015 * Math.cos(4 * v.y)),
    )
  const face = (name: string, fur: boolean) =>
    bricCardMaterial(`final:bric:${name}`, peltTex(fur), { side: FrontSide })
  // Two one-sided sheets lie back to back, each moved 1.5 mm from the pelt's plane. The half turn
  // makes the fur face −z, and each sheet is invisible from behind, so either side shows only its
  // own texture.
  frame.add(skin().rotateY(Math.PI).translate(0, PELT_Y, -0.0015), face('peau-fourrure', true), {
    dark: 0.75,
  })
  frame.add(skin().translate(0, PELT_Y, 0.0015), face('peau-cuir', false), { dark: 0.75 })
  // The cord's midpoint is dropped by 0.02 so that it hangs slightly slack. The hole is only a
  // dark disc just in front of the fur.
  const lace = (hole: Triple, knot: Triple) => {
    frame.tube([hole, shifted(vec(hole).lerp(vec(knot), 0.5), 0, -0.02, 0.01), knot], 0.0045, 3, M.rope(), {
      dark: 0.8,
    })
    frame.add(new CircleGeometry(0.008, 5).rotateY(Math.PI).translate(hole[0], hole[1], -0.004), M.dark())
  }
  for (const side of SIDES)
    for (const up of SIDES)
      lace([0.32 * side, PELT_Y + 0.42 * up, 0], [0.53 * side, PELT_Y + 0.68 * up, 0.02])
  // The side holes follow an oval: t = 0.35 gives x = 0.235 and y = 1.05 + 0.151 = 1.201. Their
  // knots end at 0.53, next to the uprights at 0.55.
  for (const t of [-0.3, 0.05, 0.35]) {
    const y = PELT_Y + 0.44 * Math.sin(t)
    for (const side of SIDES) lace([0.25 * side * Math.cos(t), y, 0], [0.53 * side, y + 0.02, 0.02])
  }
  // The knots end beside the cross poles, at 1.73 under the pole at 1.75 and at 0.37 over the one
  // at 0.35.
  lace([0, 1.63, 0], [0.02, 1.73, 0.03])
  lace([0, 0.55, 0], [-0.02, 0.37, 0.03])
}

/**
 * The carcass is placed before the ropes and drips are made, because their ends are searched for
 * among its placed vertices.
 */
function hungGame(parts: Collector): Group {
  // Each leg's top is turned 2 radians on from its foot, so the three lean past one another and
  // cross near the apex, where the lashing goes.
  for (const angle of times(3, k => (TAU * k) / 3 + 0.3))
    parts.branch(around(angle, 1, -0.05), around(angle + 2, 0.14, APEX[1] + 0.18), 0.055, 0.04, {
      bend: 0.025,
      uv: [1, 5],
      y1: 2.8,
    })
  parts.lash(shifted(APEX, 0, 0.02, 0), [1, 0.3, 0], [0, 0.3, 1], 0.07)
  const place = placeMatrix(0, -1.87, 0, 0, 2.12, 0)
  // This copy is only measured. It needs the same matrix as the mesh that is drawn, or ropes and
  // drips would miss it.
  const vertices = verticesOf(decodeBricMesh(CARCASS).applyMatrix4(place))
  parts.tube([shifted(APEX, 0, -0.04, 0), SPREADER], 0.008, 6, M.rope())
  for (const tip of barTips(vertices)) parts.tube([SPREADER, tip], 0.006, 6, M.rope())
  // The tint goes by height in the sculpture's own coordinates, before it is raised by 2.12: the
  // limits -1 and -0.7 are 1.12 and 1.42 above the ground.
  placeBricMesh(parts, CARCASS, place, ({ y }) =>
    y < -1 ? [0.62, 0.32, 0.3] : y < -0.7 ? [0.85, 0.62, 0.6] : [1, 1, 1],
  )
  addDrips(
    parts,
    furthest(vertices, ({ y }) => -y),
  )
  addBloodOnGround(parts)
  putZincBucket(
    parts,
    { fill: 0.16, bail: 1.25, liquid: M.bloodPool() },
    placeMatrix(0, 0.5, 0, 0.36, 0, 0.3),
  )
  return finishBricModel(parts, 'gibier pendu', { r: 0.4 })
}

/**
 * On a tie the earlier point wins. An empty list throws, as `reduce` has no starting value here.
 */
function furthest(points: Vector3[], measure: (point: Vector3) => number): Vector3 {
  return points.reduce((best, point) => (measure(point) > measure(best) ? point : best))
}

/** The two ends of the bar that spreads the hind legs: the widest thing at the carcass's top. */
function barTips(vertices: Vector3[]): Vector3[] {
  // The search keeps to the top 0.2 of the carcass, which always holds at least the highest
  // vertex. The first tip is the point furthest from the vertical axis, the second the one
  // furthest from the first.
  const top = furthest(vertices, ({ y }) => y).y
  const bar = vertices.filter(({ y }) => y > top - 0.2)
  const first = furthest(bar, ({ x, z }) => Math.hypot(x, z))
  return [first, furthest(bar, point => point.distanceTo(first))]
}

/** Three strands under the lowest point; from each, two drops fall in turn. */
function addDrips(parts: Collector, lowest: Vector3): void {
  const [{ R }, shade] = [parts, { dark: 0.9 }]
  const drop = (radius: number, stretch: number, at: Vector3) =>
    new SphereGeometry(radius, 6, 4).scale(1, stretch, 1).translate(at.x, at.y, at.z)
  // Each strand starts slightly inside the flesh, 0.006 above the lowest point, and hangs 0.025 to
  // 0.06. The returned tips are where the falling drops begin.
  const tips = [-1, 0, 1].map(aside => {
    const root = shifted(lowest, 0.012 * aside, 0.006, jitter(R, 0.012))
    const end = shifted(root, 0.002 * aside, -0.025 - 0.035 * R(), 0.002)
    const tip = shifted(end, 0, -0.006, 0)
    parts.tube([root, vec(root).lerp(end, 0.6), end], [0.0035, 0.0022, 0.0018], 4, M.bloodPool(), shade)
    parts.add(drop(0.0065, 1.25, tip), M.bloodPool(), shade)
    return tip
  })
  // The tips are handed to the patch while the material's name stays fixed, so this counts on a
  // single set of tips.
  const falling = patchedBricMaterial(
    'final:bric:gouttes-chute',
    () => clockedMaterial(FALLING_BLOOD),
    dripPatch(tips, 0.004),
  )
  for (const [j, tip] of tips.entries()) {
    for (const half of [0, 0.5]) {
      // The two drops of a strand are half a cycle apart, and 0.37 per strand keeps the three out
      // of step. For j = 2 the second drop gets 0.74 + 0.5 = 1.24, which wraps to 0.24, before the
      // small random part.
      const phase = (0.37 * j + half + 0.1 * R()) % 1
      // Every vertex of a drop carries the same pair in its uv: the phase and the number of its
      // strand.
      parts.add(
        remapUv(drop(0.006, 1.3, tip), () => [phase, j]),
        falling,
        shade,
      )
    }
  }
}

function addBloodOnGround(parts: Collector): void {
  const pool = { dark: 0.28, lobes: 0.55, h: 0.006, rot: 0.4 }
  parts.add(poolGeometry(0.02, -0.02, 0.5, 0.4, 4611, pool), M.bloodPool(), RAW)
  // Takes the pool's number and options again with larger radii, so that the wet ground shows as a
  // border round the blood.
  addWetGround(parts, 0, -0.02, 0.68, 0.55, 4611, pool)
  // The number for each splash is made from its position and rounded to an integer: 0.6 and -0.4
  // give 4620 + 56 = 4676. Moving a splash can therefore change its number too.
  for (const splash of SPLASHES)
    addSplash(parts, splash, 4620 + Math.round(100 * splash[0] + 10 * splash[1]), M.bloodPool(), { n: 10 })
  addBloodBlot(parts, [0.3, 0.002, 0.1], 0.5)
  addBloodBlot(parts, [-0.25, 0.002, -0.3], 0.4)
}
