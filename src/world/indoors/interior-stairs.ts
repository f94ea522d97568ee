// Stairs, ladders and ramps of a house: where they lead, how one walks on them, and their blockout.

import { BoxGeometry, Vector3 } from 'three'
import { DEGREES } from '../../shared/maths'
import { fitModelToBox, rectCorners, toBuildingLocal } from '../geo'
import { catalogModel, renderMode } from '../models/catalog'
import { FINAL_HOOKS } from '../registre'
import type { BatchBuilder, MapItem, MapWorld, StairsRecord, WalkerState } from '../types'

/** Height of a step, and the floor between two storeys. */
const STEP = 0.19
const BETWEEN_FLOORS = 0.2

const BOX = new BoxGeometry(1, 1, 1)

/** From the foot at the rectangle's local +z to its other end at −z. */
export function stairsRecord(world: MapWorld, o: MapItem): StairsRecord {
  const { id, x, y, toFloor } = o
  // an emptied box of the editor gives null
  const w = o.w ?? 1
  const d = o.d ?? 3
  const rot = o.rot ?? 0
  const from = world.floorOf(o)
  const to = world.floors.find(floor => floor.id === toFloor && floor !== from)
  const e0 = from.elevation
  const climb = from.height + BETWEEN_FLOORS
  const e1 = to ? to.elevation : e0 + (o.dir === 'descend' ? -climb : climb)
  return {
    o,
    id,
    x,
    y,
    w,
    d,
    rot,
    e0,
    e1,
    from: from.id,
    to: to?.id ?? null,
    corners: rectCorners({ x, y, w, d, rot }),
    holeFloor: e1 > e0 ? (to?.id ?? null) : from.id,
    n: Math.max(3, Math.round(Math.abs(e1 - e0) / STEP)),
  }
}

/** The height under somebody in the house; `state` keeps his floor, and changes it when he leaves stairs. */
export function stairsGround(world: MapWorld, x: number, z: number, state: WalkerState): number {
  for (const stairs of world.stairs) {
    const { from, to, w, d, e0, e1 } = stairs
    if (state.on !== stairs && state.floor !== from && (to === null || state.floor !== to)) continue
    const [lx, lz] = toBuildingLocal(stairs, x, z)
    if (Math.abs(lx) > w / 2 || Math.abs(lz) > d / 2) continue
    state.on = stairs
    state.t = (d / 2 - lz) / d
    return e0 + (e1 - e0) * state.t
  }
  if (state.on) {
    const { from, to } = state.on
    state.floor = (state.t ?? 0) > 0.5 && to !== null ? to : from
    state.on = null
  }
  return (world.floors.find(({ id }) => id === state.floor) ?? world.floors[0]).elevation
}

export function addStairs(world: MapWorld, item: MapItem): void {
  const stairs = world.stairs.find(({ o }) => o === item)!
  const { x, y, w, d, rot, e0, e1 } = stairs
  const yaw = -rot * DEGREES
  const model = catalogModel(item)
  const byHand = item.kind === 'échelle' || item.kind === 'rampe'
  if (model) {
    const placement = fitModelToBox(model, x, Math.min(e0, e1), y, yaw, w, d, Math.abs(e1 - e0))
    world.placeModel(item, model.root, placement)
  } else if (renderMode() === 'final' && FINAL_HOOKS.stairs && !byHand) {
    FINAL_HOOKS.stairs(world, item, stairs)
  } else {
    const batch = world.batchOf(item)
    batch.frame(x, 0, y, yaw, () => {
      if (item.kind === 'échelle') drawLadder(batch, stairs)
      else if (item.kind === 'rampe') drawRamp(batch, stairs)
      else drawSteps(batch, stairs)
    })
  }
  addRails(world, stairs)
}

/** One walks on at the foot and off at the head; on the other floor that end is closed. */
function addRails(world: MapWorld, { id, corners, from, to }: StairsRecord): void {
  const [a, b, c, d] = corners
  const rail = (p: typeof a, q: typeof a, floor: string, tag: string | null) =>
    world.obstacles.seg(p[0], p[1], q[0], q[1], 0.06, floor, tag)
  for (const floor of to === null ? [from] : [from, to]) {
    rail(b, c, floor, null)
    rail(d, a, floor, null)
  }
  rail(a, b, from, id)
  if (to !== null) rail(c, d, to, id)
}

function drawLadder(batch: BatchBuilder, { w, d, e0, e1, n }: StairsRecord): void {
  for (const s of [-1, 1]) {
    const x = 0.35 * w * s
    batch.beam(new Vector3(x, e0, d / 2), new Vector3(x, e1, -d / 2), 0.07, 0.07, '#5a4430', 'wood')
  }
  for (let i = 1; i < n; i++) {
    const t = i / n
    batch.box(0.7 * w, 0.04, 0.05, 0, e0 + (e1 - e0) * t, d / 2 - d * t, '#6a5440', 'wood')
  }
}

function drawRamp(batch: BatchBuilder, { w, d, e0, e1 }: StairsRecord): void {
  const rise = e1 - e0
  const tilt = Math.atan2(rise, d)
  // the walked surface is its upper side
  const y = (e0 + e1) / 2 - 0.075 / Math.cos(tilt)
  batch.put(BOX, '#6a6660', 'concrete', 0, y, 0, tilt, 0, 0, w, 0.15, Math.hypot(d, rise))
}

function drawSteps(batch: BatchBuilder, { w, d, e0, e1, n }: StairsRecord): void {
  const base = Math.min(e0, e1)
  const rises = e1 > e0
  for (let i = 0; i < n; i++) {
    const top = e0 + ((e1 - e0) * (i + 1)) / n
    const bottom = rises ? base : Math.max(base, top - 0.25)
    const z = d / 2 - ((i + 0.5) * d) / n
    const color = i % 2 ? '#6e5038' : '#664a34'
    batch.box(w, Math.max(0.05, top - bottom), d / n, 0, bottom, z, color, 'planks')
  }
  if (!rises) return
  for (const s of [-1, 1]) {
    const x = s * (w / 2 + 0.03)
    const foot = new Vector3(x, e0 + 0.9, d / 2)
    batch.beam(foot, new Vector3(x, e1 + 0.9, -d / 2), 0.05, 0.06, '#3a2a1e', 'wood')
  }
}
