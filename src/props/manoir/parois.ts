// One wall of a room, from the skirting to the cornice, with the casings of its doors and windows.

import type { Material } from 'three'
import { pointInPolygon } from '../../shared/maths'
import type { Point2 } from '../../world/types'
import { freeWallRects } from './decoupes'
import { wallBox, wallPanel, wallPoint } from './formes'
import { MANOR_MATERIALS as M } from './matieres'
import { addCornerCobweb, addDrapes, addSconces } from './ornements'
import { layFloor } from './sol'
import { DEFAULT_TONE, MANOR_DIMENSIONS as SIZE } from './style'
import type { Dressing, Wall, WallCut } from './types'

/** Doors wider than this get a cornice of their own. */
const GRAND_DOOR = 1.6
/** Boards in a doorway, and how far they stand out of the wall: a shut leaf leaves 6 mm. */
const LINING = { thick: 0.012, proud: 0.004 }

export function dressWall(dressing: Dressing, wall: Wall): void {
  const { style, random, within } = dressing
  addBands(dressing, wall)
  for (const cut of wall.cuts) {
    if (!cut.opening || cut.u1 < 0 || cut.u0 > wall.length) continue
    addCasing(dressing, wall, cut)
    if (cut.opening.door) lineDoorway(dressing, wall, cut)
    if (!cut.opening.door && style.drape) addDrapes(dressing, wall, cut, style.drape)
  }
  if (!style.noSconce) addSconces(dressing, wall)
  const isOwnCorner = !within.some(({ outline }) => pointInPolygon(outline, ...wall.corner))
  if (wall.index % 2 === 0 && wall.covered > wall.length / 2 && random() < 0.8 && isOwnCorner)
    addCornerCobweb(dressing, wall)
}

/** Heights here are above the room's floor. */
function addBands({ style, decor, e, H }: Dressing, wall: Wall): void {
  const tone = style.tone ?? DEFAULT_TONE
  const free = (y0: number, y1: number) =>
    freeWallRects(wall.length, y0, y1, wall.cuts).filter(
      ([u0, u1, from, to]) => u1 - u0 >= 0.02 && to - from >= 0.01,
    )
  const moulding = (y0: number, y1: number, depth: number) => {
    for (const [u0, u1, from, to] of free(y0, y1)) {
      decor.bake(
        wallBox(wall, u0, u1, e + from, e + to, 0, depth),
        M.trim(tone),
        [e, e + H],
        0.7,
        7 * wall.index + 1,
      )
    }
  }
  const lining = (y0: number, y1: number, material: Material, off: number, stretched = false) => {
    for (const [u0, u1, from, to] of free(y0, y1)) {
      const panel = wallPanel(wall, u0, u1, e + from, e + to, off, stretched ? [e + y0, e + y1] : [e, e + 1])
      decor.bake(panel, material, [e, e + H], 0.72, 7 * wall.index + 2)
    }
  }

  const ceiling = H - SIZE.slab
  const cornice = ceiling - SIZE.cornice
  const wains = style.wains === 'plein' ? cornice : style.wains
  moulding(0, SIZE.base, 0.03)
  if (wains) {
    lining(SIZE.base, wains, M.wains(tone), 0.012, style.wains !== 'plein')
    moulding(wains, wains + SIZE.rail, 0.045)
  }
  const skinFrom = wains ? wains + SIZE.rail : SIZE.base
  if (skinFrom < cornice)
    lining(skinFrom, cornice, M.wall(style.wall === 'boiserie' ? 'pierre' : style.wall), 0.002)
  moulding(cornice, cornice + SIZE.cornice / 2, 0.06)
  moulding(cornice + SIZE.cornice / 2, ceiling, 0.12)
}

function addCasing({ style, decor, e, H }: Dressing, wall: Wall, { u0, u1, y0, y1, opening }: WallCut): void {
  const { door, item } = opening!
  const trim = M.trim(style.tone ?? DEFAULT_TONE)
  const board = (
    from: number,
    to: number,
    low: number,
    high: number,
    depth: number,
    seed: number,
    dark?: number,
  ) => decor.bake(wallBox(wall, from, to, e + low, e + high, 0, depth), trim, [e, e + H], dark, seed)

  const [left, right] = [u0 - SIZE.case, u1 + SIZE.case]
  const foot = door ? y0 : y0 - 0.06
  board(left, u0, foot, y1 + SIZE.case, 0.05, 11, 0.7)
  board(u1, right, foot, y1 + SIZE.case, 0.05, 11, 0.7)
  board(left, right, y1, y1 + 0.14, 0.06, 12, 0.7)
  if (!door) board(left, right, foot, y0, 0.14, 14)
  else if ((item.width ?? 0) > GRAND_DOOR) board(u0 - 0.192, u1 + 0.192, y1 + 0.14, y1 + 0.26, 0.12, 13)
}

/** The wall's depth, up to its middle, where the next room's lining begins. */
function lineDoorway(dressing: Dressing, wall: Wall, { u0, u1, y0, y1, opening }: WallCut): void {
  const { style, decor, e, H } = dressing
  const { thick, proud } = LINING
  const trim = M.trim(style.tone ?? DEFAULT_TONE)
  const board = (from: number, to: number, low: number, high: number) =>
    decor.bake(wallBox(wall, from, to, e + low, e + high, -wall.off, wall.off), trim, [e, e + H], 0.6, 15)
  board(u0 + proud - thick, u0 + proud, y0, y1)
  board(u1 - proud, u1 - proud + thick, y0, y1)
  board(u0, u1, y1 - proud, y1 - proud + thick)
  if (opening!.item.kind !== 'arche' || opening!.dy) return
  // an arch has no sill: the floors of both rooms meet in it
  const corner = (u: number, v: number): Point2 => {
    const { x, z } = wallPoint(wall, u, v, 0)
    return [x, z]
  }
  layFloor(dressing, [corner(u0, 0), corner(u1, 0), corner(u1, -wall.off), corner(u0, -wall.off)])
}
