// How a building meets the world round it: the ground under its steps, what one bumps into, what one walks on.
import { Box3, Vector3 } from 'three'
import { lerp } from '../../shared/maths'
import type { BatchBuilder } from '../../world/types'
import type { Site } from './kit'

/** Metres round a deck in which nothing grows. */
const CLEAR_MARGIN = 0.45

/** In the current frame. With `y1` it slopes from `y` at z0 to `y1` at z1: steps are walked as a ramp. */
export interface DeckRectangle {
  x0: number
  x1: number
  z0: number
  z1: number
  y: number
  y1?: number
}

const _local = new Vector3()

export function framePoint(batch: BatchBuilder, x: number, y: number, z: number): Vector3 {
  return new Vector3(x, y, z).applyMatrix4(batch.top)
}

/** The lowest ground under a rectangle, from the frame's floor: negative where it lies below. */
export function groundClearance(
  batch: BatchBuilder,
  world: Site,
  x0: number,
  x1: number,
  z0: number,
  z1: number,
): number {
  if (!world?.heightAt) return -0.6
  let lowest = Infinity
  for (let k = 0; k < 16; k++) {
    const { x, y, z } = framePoint(batch, lerp(x0, x1, (k % 4) / 3), 0, lerp(z0, z1, Math.floor(k / 4) / 3))
    lowest = Math.min(lowest, world.heightAt(x, z) - y)
  }
  return lowest
}

/** Draws what stands beside the building's raised floor: lowered to the ground under a rectangle w by d. */
export function onGround(
  batch: BatchBuilder,
  world: Site,
  [x, z, w, d]: readonly [x: number, z: number, w: number, d: number],
  draw: () => void,
): void {
  const ground = groundClearance(batch, world, x - w / 2, x + w / 2, z - d / 2, z + d / 2)
  batch.frame(0, ground, 0, 0, draw)
}

/** A block of stone or wood from `top` down into the ground, and at least down to `bottom`. */
export function footing(
  batch: BatchBuilder,
  world: Site,
  { x0, x1, z0, z1, y: top }: DeckRectangle,
  bottom: number,
  color: string,
  kind = 'stone',
): void {
  const foot = Math.min(bottom, groundClearance(batch, world, x0, x1, z0, z1) - 0.1)
  batch.box(x1 - x0, top - foot, z1 - z0, (x0 + x1) / 2, foot, (z0 + z1) / 2, color, kind)
}

/** `half` to either side of `x`. */
export function across(
  x: number,
  half: number,
  z0: number,
  z1: number,
  y: number,
  y1?: number,
): DeckRectangle {
  return { x0: x - half, x1: x + half, z0, z1, y, y1 }
}

export function addSteps(
  batch: BatchBuilder,
  world: Site,
  x: number,
  width: number,
  narrowing: number,
  count: number,
  top: number,
  rise: number,
  z0: number,
  run: number,
  color: string,
  kind: string,
): void {
  for (let i = 0; i < count; i++) {
    const step = across(x, (width - i * narrowing) / 2, z0 + i * run, z0 + (i + 1) * run, top - i * rise)
    footing(batch, world, step, step.y - rise, color, kind)
  }
}

export function frameObstacleSeg(
  batch: BatchBuilder,
  world: Site,
  x0: number,
  z0: number,
  x1: number,
  z1: number,
  half = 0.06,
): void {
  const [a, b] = [framePoint(batch, x0, 0, z0), framePoint(batch, x1, 0, z1)]
  world?.obstacles?.seg(a.x, a.z, b.x, b.z, half)
}

export function frameObstacleCircle(
  batch: BatchBuilder,
  world: Site,
  x: number,
  z: number,
  radius: number,
): void {
  const centre = framePoint(batch, x, 0, z)
  world?.obstacles?.circle(centre.x, centre.z, radius)
}

/** Nobody walks through it; with `hides`, it stops eyes too. */
export function frameObstacleBox(
  batch: BatchBuilder,
  world: Site,
  [w, d, x, z]: readonly [w: number, d: number, x: number, z: number],
  hides = false,
): void {
  const centre = framePoint(batch, x, 0, z)
  const along = framePoint(batch, x + 1, 0, z).sub(centre)
  const angle = Math.atan2(along.z, along.x)
  world?.obstacles?.rect(centre.x, centre.z, w, d, angle, '*', 0.02, hides, true)
}

/** `sol` is what the footsteps sound like. */
export function addDeck(
  batch: BatchBuilder,
  world: Site,
  rectangles: readonly DeckRectangle[],
  sol = 'bois',
): void {
  if (!world || !rectangles.length) return
  const { highest } = surfaceOf(batch, rectangles)
  world.decks ??= []
  world.decks.push({
    sol,
    at: (x, z) => highest(x, z, 0),
    clear: (x, z) => highest(x, z, CLEAR_MARGIN) !== null || null,
  })
}

/** Under it, it doesn't rain. */
export function addRoof(batch: BatchBuilder, world: Site, rectangle: DeckRectangle): void {
  if (!world) return
  const { highest, min, max } = surfaceOf(batch, [rectangle])
  const { x, z } = min.clone().lerp(max, 0.5)
  world.roofs ??= []
  world.roofs.push({ x, z, r: min.distanceTo(max) / 2, at: (px, pz) => highest(px, pz, 0) })
}

/** The rectangles as they lie on the map: their bounds, and the height of the highest at a point or near it. */
function surfaceOf(batch: BatchBuilder, rectangles: readonly DeckRectangle[]) {
  const toFrame = batch.top.clone().invert()
  const base = framePoint(batch, 0, 0, 0).y
  const { min, max } = new Box3().setFromPoints(
    rectangles.flatMap(({ x0, x1, z0, z1 }) =>
      [x0, x1].flatMap(x => [z0, z1].map(z => framePoint(batch, x, 0, z))),
    ),
  )
  const highest = (x: number, z: number, margin: number): number | null => {
    if (x < min.x - margin || x > max.x + margin || z < min.z - margin || z > max.z + margin) return null
    const p = _local.set(x, base, z).applyMatrix4(toFrame)
    let height: number | null = null
    for (const { x0, x1, z0, z1, y, y1 = y } of rectangles) {
      if (p.x < x0 - margin || p.x > x1 + margin || p.z < z0 - margin || p.z > z1 + margin) continue
      height = Math.max(height ?? -Infinity, base + lerp(y, y1, (p.z - z0) / (z1 - z0)))
    }
    return height
  }
  return { highest, min, max }
}
