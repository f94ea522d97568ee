// Staircases and balustrades: oak with a red runner upstairs, bare stone towards the cellar.
// Their colliders stay the world builder's.

import { type BufferGeometry, CylinderGeometry, type Material, Matrix4, SphereGeometry } from 'three'
import { DEGREES, lerp } from '../../shared/maths'
import { boxAt } from '../../shared/shapes'
import type { MapItem, MapWorld, StairsRecord } from '../../world/types'
import { velvetTexture, wainscotTexture } from '../manoir-tex'
import { beamBetween, furnitureLathe } from '../meubles/assemblage'
import { Decor, type Ramp } from './decor'
import { MANOR_MATERIALS as M, manorMaterial, named } from './matieres'
import { CELLAR_LEVEL } from './style'

const RAIL_HEIGHT = 0.92
const TREAD = { thickness: 0.045, nosing: 0.035 }
/** The runner's part of the width. */
const RUNNER = 0.62
const NEWELS = {
  foot: { size: 0.2, cap: 0.26, ball: 0.1 },
  head: { size: 0.16, cap: 0.2, ball: 0.08 },
}
/** A balustrade's rails: height, width, and height of the centre. */
// biome-ignore format: a table
const BALUSTRADE_RAILS = [[0.1, 0.14, 0.08], [0.08, 0.16, 1], [0.05, 0.1, 0.94]]

const oak = () => named('chêne', () => manorMaterial(wainscotTexture('#3a2212'), { roughness: 0.55 }))
const runner = () =>
  named('chemin-escalier', () => manorMaterial(velvetTexture('#5a1410'), { roughness: 0.95 }))

/** Takes a piece in the flight's own frame, which climbs towards −z. */
type Add = (geo: BufferGeometry, material: Material, dark?: number) => void

export function stairs(world: MapWorld, item: MapItem, flight: StairsRecord): void {
  const { x, y, w, rot, e0, e1, n } = flight
  const decor = new Decor()
  const ramp: Ramp = [Math.min(e0, e1), Math.max(e0, e1) + 1]
  const placement = new Matrix4().makeRotationY(-rot * DEGREES).setPosition(x, 0, y)
  const add: Add = (geo, material, dark = 0.6) =>
    decor.bake(geo.applyMatrix4(placement), material, ramp, dark)
  const stone = e1 <= e0 || e0 < CELLAR_LEVEL

  for (let k = 0; k < n; k++) step(add, flight, k, stone)
  if (stone) ironRail(add, flight, w / 2 - 0.05)
  else for (const side of [-1, 1]) oakRail(add, flight, side * (w / 2 - 0.06))
  decor.install(world, item, `escalier:${item.name ?? ''}`, true)
}

export function balustrade(world: MapWorld, wall: MapItem): void {
  const base = world.floorOf(wall).elevation
  const decor = new Decor()
  const pts = wall.pts ?? []
  for (let i = 1; i < pts.length; i++) {
    const [[ax, az], [bx, bz]] = [pts[i - 1], pts[i]]
    const length = Math.hypot(bx - ax, bz - az)
    if (length < 0.05) continue
    const placement = new Matrix4().makeRotationY(Math.atan2(az - bz, bx - ax)).setPosition(ax, base, az)
    const add = (geo: BufferGeometry, dark = 0.6) =>
      decor.bake(geo.applyMatrix4(placement), oak(), [base, base + 1.3], dark)

    for (const [h, d, y] of BALUSTRADE_RAILS) add(boxAt(length, h, d, length / 2, y, 0), 0.7)
    const balusters = Math.max(1, Math.round(length / 0.16))
    for (let k = 0; k < balusters; k++)
      add(balusterLathe(0.81).translate(((k + 0.5) * length) / balusters, 0.13, 0))
    const bays = Math.max(1, Math.round(length / 2.6))
    for (let k = 0; k <= bays; k++) {
      add(boxAt(0.16, 1.15, 0.16, (k * length) / bays, 0.575, 0), 0.55)
      add(new SphereGeometry(0.075, 8, 6).translate((k * length) / bays, 1.24, 0), 0.8)
    }
  }
  decor.install(world, wall, `balustrade:${wall.name ?? ''}`, true)
}

function step(add: Add, { w, d, e0, e1, n }: StairsRecord, k: number, stone: boolean): void {
  const run = d / n
  const front = d / 2 - k * run
  const z = front - run / 2
  const top = lerp(e0, e1, (k + 1) / n)
  const under = top - TREAD.thickness
  const bottom = e1 > e0 ? e0 : Math.max(e1, top - 0.3)
  add(
    boxAt(w, Math.max(0.05, under - bottom), run, 0, (under + bottom) / 2, z),
    stone ? M.stone() : M.wains('#2e1a10'),
    0.5,
  )
  const tread = boxAt(
    w + 0.04,
    TREAD.thickness,
    run + TREAD.nosing,
    0,
    (top + under) / 2,
    z + TREAD.nosing / 2,
  )
  add(tread, stone ? M.stone() : oak(), 0.7)
  if (stone) return

  const riser = (e1 - e0) / n
  // over the nosing, and straight down to the next tread
  const edge = run + TREAD.nosing
  add(boxAt(RUNNER * w, 0.012, edge, 0, top + 0.006, z + TREAD.nosing / 2), runner(), 0.8)
  const fall = front + TREAD.nosing + 0.006
  add(boxAt(RUNNER * w, riser, 0.012, 0, top + 0.012 - riser / 2, fall), runner(), 0.7)
  const rod = new CylinderGeometry(0.008, 0.008, 0.66 * w, 5).rotateZ(Math.PI / 2)
  add(rod.translate(0, top + 0.012, front - 0.01), M.brass(), 0.9)
}

function handrail({ d, e0, e1 }: StairsRecord, x: number, radius: number): BufferGeometry {
  return beamBetween([x, e0 + RAIL_HEIGHT, d / 2], [x, e1 + RAIL_HEIGHT, -d / 2], radius, radius, 5)
}

function ironRail(add: Add, flight: StairsRecord, x: number): void {
  const { d, e0, e1, n } = flight
  add(handrail(flight, x, 0.022), M.iron())
  for (let k = 0; k <= n; k += 3) {
    const post = new CylinderGeometry(0.015, 0.015, RAIL_HEIGHT, 5)
    add(post.translate(x, lerp(e0, e1, k / n) + RAIL_HEIGHT / 2, d / 2 - (d * k) / n), M.iron())
  }
}

function oakRail(add: Add, flight: StairsRecord, x: number): void {
  const { d, e0, e1, n } = flight
  add(handrail(flight, x, 0.045), oak())
  for (let k = 0; k < n; k++) {
    const foot = lerp(e0, e1, (k + 1) / n)
    for (const part of [(k + 0.25) / n, (k + 0.75) / n]) {
      const length = lerp(e0, e1, part) + RAIL_HEIGHT - foot
      if (length > 0.2) add(balusterLathe(length).translate(x, foot, d / 2 - d * part), oak(), 0.65)
    }
  }
  newel(add, NEWELS.foot, x, e0, d / 2 - 0.08)
  newel(add, NEWELS.head, x, e1, -d / 2 + 0.08)
}

function newel(add: Add, { size, cap, ball }: typeof NEWELS.foot, x: number, level: number, z: number): void {
  add(boxAt(size, 1.17, size, x, level + 0.585, z), oak(), 0.55)
  add(boxAt(cap, 0.06, cap, x, level + 1.17, z), oak(), 0.7)
  add(new SphereGeometry(ball, 8, 6).translate(x, level + 1.27, z), oak(), 0.8)
}

function balusterLathe(h: number): BufferGeometry {
  // biome-ignore format: a profile
  return furnitureLathe([
    [0.045, 0], [0.045, 0.06], [0.025, 0.1], [0.04, 0.3 * h], [0.05, 0.42 * h], [0.025, 0.62 * h],
    [0.022, 0.85 * h], [0.04, 0.9 * h], [0.04, h],
  ], 6)
}
