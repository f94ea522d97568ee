// The rail of meat hooks: laden with game, or empty, bloody, and with a dress on one of them.

import { DoubleSide, type Group, PlaneGeometry } from 'three'
import type { Triple } from '../../world/types'
import { axle, SIDES } from '../assises/formes'
import { displaceVertices } from '../final'
import {
  type FurnitureBuilder,
  finishFurniture,
  furnitureBuilder,
  type LatheProfile,
  furnitureLathe as lathe,
} from '../meubles/kit'
import { vec } from '../meubles/solides'
import { ball, hoop, lobedDisc, loftedTube, type Route } from './formes'
import {
  addPosed,
  addRailHook,
  type HookOptions,
  type PartGroup,
  poseMatrix,
  addSmoothPart as smooth,
} from './kit'
import {
  castIronMaterial,
  driedBloodMaterial,
  facetedMaterial,
  freshBloodMaterial,
  kitchenGlossMaterial,
} from './matieres'
import { addSausageLoops, addSkinnedRabbit, addVenisonLeg } from './viandes'

const { abs, PI, round, sin } = Math

/**
 * Moving y shifts the rail, its end balls and the hooks, but the rods to the ceiling start at a
 * literal 2.624, which is y plus the 0.024 radius of their eyelets, and must be changed by hand.
 */
const RAIL = { y: 2.6, r: 0.016 }
const MEAT_HOOK: HookOptions = { w: 0.005, drop: 0.11, b: 0.03, tip: 1.1, point: true }
// biome-ignore format: a profile
const ROSETTE: LatheProfile = [[0.06, 0], [0.055, 0.015], [0.015, 0.03]]
// biome-ignore format: x and radius
const POOLS = [[-0.66, 0.07], [-0.62, 0.03], [-0.18, 0.04], [0.62, 0.035]]
// biome-ignore format: a route round a hook's lowest point
const SMEAR: Route = [[0, 0.02, -0.03], [0, -0.004, 0], [0, 0.03, 0.03]]
const PUDDLE = { n: 14, rough: 0.6 }

export function buildMeatHooks(variant: number): Group {
  const [b, iron] = [furnitureBuilder(9400 + variant, 3), castIronMaterial()]
  b.add(axle(RAIL.r, 2, 8).translate(0, RAIL.y, 0), iron)
  for (const s of SIDES) b.add(ball(0.024, s, RAIL.y, 0), iron)
  for (const x of [-0.9, 0.9]) {
    b.add(
      hoop(0.024, 0.008)
        .rotateY(PI / 2)
        .translate(x, RAIL.y, 0),
      iron,
    )
    b.beam([x, 2.624, 0], [x, 4.95, 0], 0.009, iron)
    b.add(lathe(ROSETTE, 8).rotateX(PI).translate(x, 4.99, 0), iron)
  }
  if (variant) addEmptyHooks(b)
  else addGame(b)
  return finishFurniture(b, variant ? 'crochets vides' : 'crochets à viande', { box: [2, 0.5], flat: true })
}

/** Answers its lowest point. */
function addMeatHook(b: FurnitureBuilder, x: number, opts: HookOptions = {}): Triple {
  // The caller's options are spread last and so win over MEAT_HOOK's. A plain hook reaches down to
  // 2.6 - 0.11 - 0.03 = 2.46, and its load is placed from that point.
  return addRailHook(b, x, RAIL.y, 0, RAIL.r, castIronMaterial(), { ...MEAT_HOOK, ...opts }).low.toArray()
}

function addGame(b: FurnitureBuilder): void {
  // The hook is an argument of the pose, so it joins the builder before its load, and the point it
  // answers becomes the origin of the pose.
  addPosed(b, poseMatrix(...addMeatHook(b, -0.66, { b: 0.04, tip: 0.5 }), -1.1), addVenisonLeg)
  addPosed(b, poseMatrix(...addMeatHook(b, -0.18), -0.2), addSkinnedRabbit)
  addPosed(b, poseMatrix(...addMeatHook(b, 0.62), 0.3), addSkinnedRabbit)
  addSausageLoops(b, vec(addMeatHook(b, 0.22, { point: false, tip: 0.7 })), MEAT_HOOK.w!)
  addMeatHook(b, 0.9)
  for (const [x, radius] of POOLS) {
    // Rounding keeps the seed whole: x = -0.66 gives 9384. Since no two pools share an x, each
    // gets a seed of its own.
    const pool = lobedDisc(radius, 9450 + round(100 * x), PUDDLE)
    // Pools narrower than 0.04 shift by 0.05, so the one listed at 0.62 lies at 0.67, while 0.04
    // itself stays put. The 0.002 keeps the film off the floor plane.
    smooth(b, pool.translate(radius < 0.04 ? x + 0.05 : x, 0.002, 0.03), freshBloodMaterial())
  }
}

function addEmptyHooks(b: FurnitureBuilder): void {
  const [fresh, old] = [
    freshBloodMaterial(),
    kitchenGlossMaterial('sang-noir', '#1e0404', { rough: 0.2, env: 0.4 }),
  ]
  // The index varies the stains without a random draw: radii run 0.04, 0.07, 0.1, 0.04, 0.07; odd
  // ones are fresh and lie 0.05 along z, even ones are old.
  for (const [n, x] of [-0.72, -0.3, 0.12, 0.55, 0.85].entries()) {
    const [, y, z] = addMeatHook(b, x)
    // Its radius of 0.0065 exceeds the wire's 0.005, so the blood wraps the metal instead of
    // vanishing inside it.
    b.add(loftedTube(SMEAR, 0.0065, { n: 6, rad: 4 }).translate(x, y, z), driedBloodMaterial())
    for (const k of [0, 1])
      smooth(b, ball(0.004, x - 0.003 + 0.006 * k, y - 0.012 - 0.01 * k, z, [1, 2.2, 1]), fresh)
    smooth(
      b,
      lobedDisc(0.04 + 0.03 * (n % 3), 9440 + n, PUDDLE).translate(x, 0.002, 0.05 * (n % 2)),
      n % 2 ? fresh : old,
    )
    if (n === 2) addPosed(b, poseMatrix(x, y + 0.01, z), addHangingDress)
  }
}

/** Narrow at the shoulders, ragged at the hem. */
function addHangingDress(group: PartGroup): void {
  const dress = displaceVertices(new PlaneGeometry(0.28, 0.62, 4, 10).translate(0, -0.28, 0), p => {
    // Runs from about -0.05 at the top edge, which stands 0.03 above the origin, to 0.95 at the
    // hem.
    const t = -p.y / 0.62
    p.z = 0.02 * t * sin(18 * p.x + 5 * t) + 0.05 * t * t
    // Must follow the ripple, which reads the unsqueezed x. The factor is about 0.62 at the top
    // and nearly 1 at the hem.
    p.x *= 1 - 0.35 * (1 - t) ** 2
    // Of the eleven rows of vertices just the last passes 0.9 (the one above is at 0.85), so the
    // tears stay in the hem.
    if (t > 0.9) p.y -= 0.04 * abs(sin(60 * p.x))
  })
  group.put(dress, facetedMaterial('robe', '#4a1414', 0.95, 0, { side: DoubleSide }), { two: true })
}
