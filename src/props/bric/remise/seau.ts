// Two zinc buckets, one kicked over; or three milk cans.

import { type Group, Matrix4 } from 'three'
import {
  addSplash,
  addWetGround,
  bricParts,
  type Collector,
  finishBricModel,
  BRIC_MATERIALS as M,
  MILK_CAN,
  placeMatrix,
  poolGeometry,
  putZincBucket,
  QUARTER,
  RAW,
  revolveProfile,
} from '../kit'

/**
 * The lean of the bucket's side, about 0.1 radians from a rise of 0.3 and a run of 0.03.
 */
const WALL_FLARE = Math.atan2(0.03, 0.3)
// biome-ignore format: x, z, radius
const SPLASHES = [[1.32, 0.05, 0.06], [1.25, 0.62, 0.045]]

export function buildBucket(variant: number): Group {
  // Zero gives the buckets, and any other number the milk cans.
  return (variant ? milkCans : buckets)(bricParts(3800 + variant))
}

function buckets(parts: Collector): Group {
  putZincBucket(parts, { fill: 0.23, bail: 0.25 }, placeMatrix(0, 0.3, 0))
  // Tipping by a full quarter turn would level the axis and leave the sloping side off the ground;
  // the flare taken off lays that side flat.
  putZincBucket(parts, { bail: 1.3 }, placeMatrix(0, -0.35, WALL_FLARE - QUARTER, 0.36, 0, 0.2), true)
  // Pool and wet ground share this and the seed 3811, while the wet patch is larger, so it shows
  // as a damp border of like outline around the water.
  const spill = { rot: -0.35, lobes: 0.42, dark: 0.45 }
  parts.add(poolGeometry(0.86, 0.3, 0.4, 0.28, 3811, spill), M.water(), RAW)
  addWetGround(parts, 0.88, 0.3, 0.54, 0.4, 3811, spill)
  // The seed comes from the splash's x, here 3952 and 3945, so the two differ in shape.
  for (const splash of SPLASHES)
    addSplash(parts, splash, 3820 + Math.round(100 * splash[0]), M.water(), { n: 12, lobes: 0.3, dark: 0.55 })
  return finishBricModel(parts, 'seaux', { r: 0.3 })
}

/**
 * One can stands at the origin, one beside it, and the third lies with its axis 0.17 above the
 * ground.
 */
function milkCans(parts: Collector): Group {
  for (const place of [
    new Matrix4(),
    placeMatrix(0, 0, 0, 0.4, 0, 0.1),
    placeMatrix(0, 0, QUARTER, 0.45, 0.17, 0.45),
  ])
    parts.add(revolveProfile(MILK_CAN, 10).applyMatrix4(place), M.zinc(), { y1: 0.6 })
  return finishBricModel(parts, 'bidons à lait', { r: 0.45 })
}
