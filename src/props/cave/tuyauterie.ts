// The pipes of a boiler room: five runs round its walls, risers in its corners, valve stations, and the ceiling's.

import type { Material, Mesh, Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { pick } from '../../shared/random'
import { UP } from '../../shared/space'
import type { InteriorFloor, MapItem, MapWorld } from '../../world/types'
import { beamBetween } from '../meubles/kit'
import { ball, block, disc, drum, facing, hoop, ORIGIN, orientAlong, times, toward } from '../meubles/solides'
import { finishCellarPiece } from './kit'
import { CELLAR_MATERIALS as M } from './matieres'
import { around, tryCock } from './robinets'
import { ceilingRuns } from './tuyauterie-plafond'
import { BoilerRoom, BRACKET, BRIGHT, cleanOutline, DOORWAYS } from './tuyauterie-plan'

/** `y` is above the floor or, when negative, under the ceiling. */
const PIPE_RUNS = [
  { r: 0.095, offset: 0.27, y: -0.32, material: M.lagging },
  { r: 0.06, offset: 0.2, y: -0.72, material: M.redPipe },
  { r: 0.045, offset: 0.16, y: -1.02, material: M.pipe },
  { r: 0.035, offset: 0.13, y: 3, material: M.greenPipe },
  { r: 0.026, offset: 0.1, y: 2.72, material: M.zincPipe },
]

/**
 * The outline is cleaned before the room is built, because the wall directions and inward normals
 * come from the order of its corners. With fewer than three points left there is no room to pipe,
 * and nothing is added. The steps after that all add to the one builder `room.b` and draw from its
 * generator `R`, so changing their order or their draws changes the pattern of everything that
 * follows.
 */
export function pipework(world: MapWorld, item: MapItem, storey: InteriorFloor): void {
  const outline = cleanOutline(item.pts ?? [])
  if (outline.length < 3) return
  const room = new BoilerRoom(outline, world.map.items, item, storey)
  perimeterRuns(room)
  wallBrackets(room)
  cornerRisers(room)
  valveStations(room)
  ceilingRuns(room)
  const pipes = finishCellarPiece(room.b, `tuyauterie:${item.name ?? ''}`, {})
  // The spread takes a copy first: should adding a mesh elsewhere detach it from `pipes`, a loop
  // over the live list would skip some.
  for (const mesh of [...pipes.children] as Mesh[]) {
    mesh.userData.noPick = true
    world.add(mesh, item, false)
    mesh.castShadow = false
    mesh.receiveShadow = true
  }
}

/** A low room has only those that clear its doors, and that fit under its ceiling. */
function runsIn(room: BoilerRoom): typeof PIPE_RUNS {
  // Both edges of the pipe count, not just its axis. In a room 3 m high the ceiling limit is 2.83:
  // the lagged run sits at 2.51 and the zinc one at 2.72, so both stay. The red run at 2.11 hangs
  // into the doorways, the next is lower still, and the green one at 3 is above the ceiling.
  return PIPE_RUNS.filter(({ y, r }) => {
    const height = heightIn(room, y)
    return height - r > room.floor + DOORWAYS && height + r < room.ceiling
  })
}

/**
 * Turns a run's signed height into a world height: with a ceiling at 2.83, -0.32 gives 2.51.
 */
function heightIn(room: BoilerRoom, y: number): number {
  return y + (y < 0 ? room.ceiling : room.floor)
}

/**
 * Each run is a closed loop: the modulo joins the last corner to the first, and a ball slightly
 * wider than the pipe covers each joint.
 */
function perimeterRuns(room: BoilerRoom): void {
  const { b } = room
  for (const { r, offset, y, material } of runsIn(room)) {
    const corners = room.insetCorners(offset, heightIn(room, y))
    for (const [k, from] of corners.entries()) {
      const to = corners[(k + 1) % corners.length]
      const [along, length] = [to.clone().sub(from).normalize(), from.distanceTo(to)]
      room.pipe(from, to, r, material())
      b.add(ball(1.06 * r, from), material())
      // Compares the material functions themselves, not what they return. Lagging gets bands at
      // even steps; bare pipe gets flanges at random ones, the first at 1.6 m or more, so a side
      // under 2.1 m has none.
      if (material === M.lagging) room.bands(from, along, 0.6, length, r)
      else
        for (let d = 1.6 + 0.8 * b.R(); d < length - 0.5; d += 3 + 0.8 * b.R())
          room.pipeFlange(toward(from, along, d), along, r)
    }
  }
}

function wallBrackets(room: BoilerRoom): void {
  const { b } = room
  // The strap starts 2.6 m up and stops 12 cm under the ceiling limit. In a room lower than about
  // 2.89 m `head` falls below `foot`, and the test below then leaves the strap out instead of
  // giving it a negative height.
  const [foot, head] = [room.floor + 2.6, room.ceiling - 0.12]
  for (const [k, corner] of room.insetCorners(0).entries()) {
    const { length, along, inward } = room.edges[k]
    for (let d = 0.9; d < length - 0.6; d += 1.7) {
      const out = (offset: number, y: number) => toward(toward(corner, along, d), inward, offset).setY(y)
      if (head > foot)
        b.add(
          facing(block(0.05, head - foot, 0.012), out(0.006, (foot + head) / 2), inward),
          M.iron(),
          BRACKET,
        )
      // Uses the same filter, heights and offsets as `perimeterRuns`, so that each arm ends at the
      // axis of a pipe that was really laid.
      for (const run of runsIn(room)) {
        const y = heightIn(room, run.y)
        b.beam(out(0, y), out(run.offset, y), 0.012, M.iron(), { ...BRACKET, seg: 4 })
        b.add(hoop(run.r + 0.008, 0.007, 4, 10, out(run.offset, y), along), M.iron(), BRACKET)
      }
    }
  }
}

function cornerRisers(room: BoilerRoom): void {
  for (const [k, foot] of room.insetCorners(0.26, room.floor).entries()) {
    if (!room.isFree(foot)) continue
    room.pipe(toward(foot, UP, 0.02), foot.clone().setY(room.ceiling - 0.3), 0.055, M.pipe())
    for (const y of [0.06, 1.9 + 0.4 * (k % 3)]) room.pipeFlange(toward(foot, UP, y), UP, 0.055)
  }
}

function valveStations(room: BoilerRoom): void {
  const { R } = room.b
  for (const [k, corner] of room.insetCorners(0.17, room.floor).entries()) {
    const { length, along, inward } = room.edges[k]
    // Odd sides start 0.9 m later than even ones. The step is drawn even where a station is
    // skipped, but the other draws are not, so moving furniture also changes the stations after
    // it.
    for (let d = 1.5 + 0.9 * (k % 2); d < length - 1.1; d += 2.4 + 1.2 * R()) {
      const at = toward(corner, along, d)
      if (!room.isFree(at)) continue
      dropPipe(room, at, inward, pick(R, [M.pipe, M.redPipe, M.greenPipe])())
      const valveAt = toward(at, UP, 1.35 + 0.25 * R())
      valve(room, valveAt, inward)
      if (R() < 0.75) gauge(room, toward(valveAt, UP, 0.45), inward)
      else tryCock(room.b, toward(valveAt, UP, 0.4), inward, 0.08)
    }
  }
}

function dropPipe(room: BoilerRoom, at: Vector3, inward: Vector3, material: Material): void {
  const foot = toward(at, UP, 0.45)
  room.pipe(foot, at.clone().setY(room.ceiling - 0.66), 0.045, material)
  room.b.add(ball(0.048, foot), material)
  // Back to the wall's face: the upright stands 0.17 m from it.
  room.pipe(foot, toward(foot, inward, -0.17), 0.045, material)
}

function valve(room: BoilerRoom, at: Vector3, inward: Vector3): void {
  const { b } = room
  const hub = toward(at, inward, 0.2)
  b.add(ball(0.075, at, 8, 6, [1, 1.2, 1]), M.iron())
  b.beam(at, hub, 0.022, M.iron(), { r1: 0.018 })
  // Rim, hub and spokes are all made around the origin, then turned and moved together onto the
  // stem's end.
  const spokes = times(5, j => beamBetween(ORIGIN, around((TAU * j) / 5 + b.R(), 0.13), 0.008, 0.007, 4))
  for (const part of [hoop(0.13, 0.014, 5, 16, ORIGIN), drum(0.025, 0.035, 8, ORIGIN), ...spokes])
    b.add(orientAlong(part, hub, inward), M.wheel(), BRIGHT)
  for (const y of [0.12, -0.12]) room.pipeFlange(toward(at, UP, y), UP, 0.045)
}

function gauge({ b }: BoilerRoom, at: Vector3, inward: Vector3): void {
  const out = (offset: number, up: number) => toward(toward(at, inward, offset), UP, up)
  b.beam(at, out(0.1, 0.06), 0.009, M.brass(), { seg: 5 })
  b.add(drum(0.075, 0.04, 14, out(0.12, 0.14), inward), M.brass())
  // The case is 0.04 m deep around 0.12, so its front is at 0.14. The dial lies 1 mm before it, or
  // the two surfaces would flicker.
  b.add(disc(0.066, 14, out(0.141, 0.14), inward), M.dial(), { dark: 1 })
}
