// Pitches a tent on a map: a level plywood floor over the highest ground, the model on it, its ropes staked into
// the real terrain, and flaps and suits that swing.

import type { Group } from 'three'
import { hangFlaps } from '../../effects/air/rabats'
import type { FlapDescription } from '../../effects/types'
import { lerp } from '../../shared/maths'
import { hashStr } from '../../shared/random'
import type { Deck, MapItem, MapWorld, ModelInfo, Point2, Roof } from '../../world/types'
import { QUARTER, range, SIDES } from '../vehicules/formes'
import { hangingSuitGeometry } from './combinaison'
import { riggingMaterials, tentGuyRopes } from './haubans'
import { type BuilderOf, labBuilder, Site, type Stairs } from './kit'
import { labMaterial, TWO_SIDED } from './matieres'
import { buildMilitaryTent, TENT_CASES, TENT_POSTS } from './tente'
import { MILITARY_TENT, tentCanvasMaterial, tentRoofSurface, WALL_OLIVE } from './toile'

const { hw, hd, ov, wall, ridge, door, win, rack } = MILITARY_TENT
/**
 * `half` is half the width of the steps, 1.4 m in all. It serves both the drawn steps and the ramp
 * in `deckOf`, so what is seen and what is walked on keep the same width.
 */
const STEP = { least: 0.2, rise: 0.18, tread: 0.28, most: 6, half: 0.7 }
// biome-ignore format: an outline
const CORNERS: Point2[] = [[-hw, -hd], [hw, -hd], [hw, hd], [-hw, hd]]
/**
 * At least two, since `suits` divides by one less.
 */
const SUITS = 7

/**
 * One model for each variant, shared by the tents that use it. Whatever depends on the terrain,
 * such as the floor, the steps and the ropes, is therefore built per tent and kept out of the
 * model.
 */
const tentModelCache = new Map<number, Group>()

interface Pitch {
  site: Site
  /** Of the floor. */
  floor: number
  stairs: Stairs
}

type Carpenter = BuilderOf<typeof materials>

/**
 * The survey comes first, because floor, model, ropes, flaps, deck and roof all take their height
 * from it.
 */
export function dressMilitaryTent(world: MapWorld, item: MapItem): void {
  const pitch = survey(new Site(world, item))
  const { site, floor } = pitch
  const carpenter = labBuilder(hashStr(item.id), 1, materials())
  for (const build of [boards, skirting, stilts, stairs]) build(carpenter, pitch)
  site.raise(carpenter.parts, 'plancher de tente')

  const { variant = 0 } = item
  if (!tentModelCache.has(variant)) tentModelCache.set(variant, buildMilitaryTent(variant, true))
  const model = tentModelCache.get(variant)!
  const placement = site.placement(floor)
  world.placeModel(item, model, placement)
  for (const segment of (model.userData.info as ModelInfo).segs ?? []) site.wall(...segment, 0.1)
  for (const [x, z] of TENT_POSTS) {
    const at = site.at(x, 0, z)
    world.obstacles.circle(at.x, at.z, 0.05)
  }
  const cases = site.at(TENT_CASES.x, 0, TENT_CASES.z)
  world.obstacles.rect(cases.x, cases.z, TENT_CASES.w, TENT_CASES.d, -site.yaw)

  const rigging = labBuilder(hashStr(item.id) + 5, ridge, riggingMaterials())
  // The ropes are built in the tent's own frame, where the floor is at 0, so the ground is given
  // relative to it: ground at 1.8 under a floor at 2 becomes −0.2. The placement applied next adds
  // the floor's height back; absolute heights here would count it twice.
  tentGuyRopes(rigging, (x, z) => site.ground(x, z) - floor)
  for (const { geo } of rigging.parts) geo.applyMatrix4(placement)
  site.raise(rigging.parts, 'haubans de tente')

  hangFlaps(world, [...canvasFlaps(pitch), ...suits(pitch)])
  world.decks ??= []
  world.decks.push(deckOf(pitch))
  world.roofs ??= []
  world.roofs.push(roofOf(pitch))
}

/** The floor over a point in a tent, pitched already or not: the order of a map's items is its author's. */
export function tentFloor(world: MapWorld, x: number, z: number): number | null {
  for (const item of world.map.items) {
    if (item.type !== 'prop' || item.kind !== 'tente militaire') continue
    // Surveyed afresh, since the tent may not have put its deck in the world yet. A point on the
    // steps gets the ramp's height, and the first tent that covers the point answers.
    const floor = deckOf(survey(new Site(world, item))).at(x, z)
    if (floor !== null) return floor
  }
  return null
}

/**
 * Depends on nothing but the site, so that `tentFloor` and `dressMilitaryTent` arrive at the same
 * height. The grid reaches all four edges, and the floor clears its highest point by 8 cm.
 */
function survey(site: Site): Pitch {
  const grid = range(6).flatMap(i =>
    range(8).map((j): Point2 => [lerp(-hw, hw, i / 5), lerp(-hd, hd, j / 7)]),
  )
  const floor = site.highest(grid) + 0.08
  return { site, floor, stairs: site.stairs(floor, -hd, -1, STEP) }
}

function materials() {
  return {
    contreplaqué: labMaterial('contreplaque', '#8c7a56', 0.85),
    plinthe: labMaterial('plinthe', '#4a3c2a', 0.9, 0.1, TWO_SIDED),
    poteau: labMaterial('poteau-bois', '#5a4832', 0.9),
  }
}

/**
 * Twelve panels with gaps of 2 cm. They are 4 cm thick and centred 2 cm below `floor`, which makes
 * `floor` the surface that one walks on.
 */
function boards({ box }: Carpenter, { site, floor }: Pitch): void {
  const [w, d] = [(2 * hw) / 4, (2 * hd) / 3]
  for (const i of range(4))
    for (const j of range(3))
      box(
        w - 0.02,
        0.04,
        d - 0.02,
        ...site.xyz((i - 1.5) * w, floor - 0.02, (j - 1) * d),
        'contreplaqué',
        site.yaw,
      )
}

function skirting({ quad }: Carpenter, { site, floor }: Pitch): void {
  for (const [k, [x0, z0]] of CORNERS.entries()) {
    const [x1, z1] = CORNERS[(k + 1) % 4]
    const feet = range(5).map(i => site.onGround(lerp(x0, x1, i / 4), -0.05, lerp(z0, z1, i / 4)))
    for (const piece of range(4)) {
      const [a, b] = feet.slice(piece)
      // The feet are sunk 5 cm into the ground, so a piece is left out where the visible gap is 1
      // cm or less.
      if (floor - Math.min(a.y, b.y) > 0.06)
        quad(b, a, [a.x, floor - 0.04, a.z], [b.x, floor - 0.04, b.z], 'plinthe')
    }
  }
}

function stilts({ box }: Carpenter, { site, floor }: Pitch): void {
  for (const lx of [-hw, 0, hw]) {
    for (const lz of [-hd, 0, hd]) {
      const { x, y, z } = site.onGround(lx, -0.1, lz)
      // The foot is 10 cm underground, so a post appears only where the gap exceeds 5 cm. Its top
      // ends 2 cm below the floor, inside the boards: with the floor at 1 and the foot at 0.6, the
      // centre is at 0.78 and the top at 0.98.
      if (floor - y > 0.15) box(0.1, floor - y, 0.1, x, (floor + y) / 2 - 0.02, z, 'poteau', site.yaw)
    }
  }
}

function stairs({ box }: Carpenter, { site, floor, stairs: { drop, count } }: Pitch): void {
  for (let step = 1; step <= count; step++) {
    const z = -hd - (step - 0.5) * STEP.tread
    // The first step is already one rise below the floor, and the last lies the whole drop below
    // it. With a count of 0 the loop draws nothing.
    const top = floor - (step * drop) / count
    const bottom = Math.min(site.ground(-STEP.half, z), site.ground(STEP.half, z)) - 0.1
    if (top > bottom)
      box(
        2 * STEP.half,
        top - bottom,
        STEP.tread,
        ...site.xyz(0, (top + bottom) / 2, z),
        'contreplaqué',
        site.yaw,
      )
  }
}

function canvasFlaps({ site, floor }: Pitch): FlapDescription[] {
  // The walls' canvas, and no material of theirs: a flap is thinned before Dada.
  const canvas = { mat: tentCanvasMaterial('toile-rabat', WALL_OLIVE), kind: 'toile', shadow: true }
  const doorFlap = { ...canvas, name: 'rabat de porte', yaw: site.yaw, w: 0.86, h: wall - 0.06, n: 3 }
  const windowFlap = {
    ...canvas,
    name: 'rabat de fenêtre',
    w: win.w,
    h: 0.62,
    n: 2,
    min: -1.25,
    max: 0.02,
    wind: 2.6,
  }
  return [
    ...SIDES.map(s => ({
      ...doorFlap,
      top: site.at(s * (door / 2 - 0.42), floor + wall - 0.03, -hd - 0.04),
    })),
    ...SIDES.flatMap(s =>
      win.z.map(z => ({
        ...windowFlap,
        top: site.at(s * (hw + 0.06), floor + win.y1 + 0.16, z),
        yaw: site.yaw + s * QUARTER,
      })),
    ),
  ]
}

function suits({ site, floor }: Pitch): FlapDescription[] {
  const mat = labMaterial('combinaison-pendue', '#ffffff', 0.5, 0.05)
  const suit = { name: 'combinaison pendue', kind: 'combinaison', mat, shadow: true, w: 0.46, h: 1.62, n: 3 }
  const swing = { yaw: site.yaw + QUARTER, min: -0.45, max: 0.9, reach: 0.28 }
  return range(SUITS).map(k => ({
    ...suit,
    ...swing,
    top: site.at(rack.x, floor + rack.y - 0.01, lerp(rack.z0 + 0.25, rack.z1 - 0.25, k / (SUITS - 1))),
    // Adding k gives neighbours on the rack different folds, while the hash of the item's id sets
    // one tent's row apart from another's.
    geo: (segment, _count, height) => hangingSuitGeometry(segment, height, (hashStr(site.item.id) % 97) + k),
  }))
}

function roofOf({ site, floor }: Pitch): Roof {
  const { zF, zB, at } = tentRoofSurface
  const half = hw + ov
  return {
    x: site.item.x,
    z: site.item.y,
    r: Math.hypot(half, zF),
    at(x, z) {
      const [aside, along] = [site.across(x, z), site.along(x, z)]
      if (Math.abs(aside) > half || along < zF || along > zB) return null
      // The last argument runs from 0 at the eaves to 1 at the ridge. The surface is measured from
      // the tent's floor, hence the sum.
      return floor + at(aside < 0 ? -1 : 1, along, 1 - Math.abs(aside) / half).y
    },
  }
}

/** The steps walk as a ramp. */
function deckOf({ site, floor, stairs: { drop, run } }: Pitch): Deck {
  return {
    at(x, z) {
      const aside = Math.abs(site.across(x, z))
      const along = site.along(x, z)
      if (aside <= hw && Math.abs(along) <= hd) return floor
      const down = -hd - along
      // Falls evenly from the floor to the full drop at the end of the run, so halfway out it is
      // down by half. With a run of 0 the test fails before the division.
      return aside <= STEP.half && down > 0 && down <= run ? floor - (drop * down) / run : null
    },
  }
}
