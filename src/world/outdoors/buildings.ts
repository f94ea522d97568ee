// Buildings of an exterior map: a model, the finished house of a family, or the blockout drawn here. Whatever the
// look, a building takes the doors that stand on its walls, stops who walks into it, and can be entered.

import { Color, type ColorRepresentation, Matrix4, type Mesh } from 'three'
import { DEGREES } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { fitModelToBox, fromBuildingLocal, rectCorners, toBuildingLocal } from '../geo'
import { catalogModel, renderMode } from '../models/catalog'
import { FINAL_HOOKS } from '../registre'
import { addSolid } from '../scene/solids'
import type { BatchBuilder, BuildingCondition, BuildingDoorSpot, MapItem, MapWorld, Point2 } from '../types'
import { buildingRoof } from './building-roofs'
import { buildingDoorway, buildingWalls, type WallStretch } from './building-walls'

export interface BuildingLook {
  wall: string
  wallColor: string
  roof: string
  roofColor: string
}

const look = (wall: string, wallColor: string, roof: string, roofColor: string): BuildingLook => ({
  wall,
  wallColor,
  roof,
  roofColor,
})
const OTHER = look('plaster', '#a8a090', 'shingles', '#4a4038')

/** By building kind. */
export const BUILDING_LOOKS: ReadonlyMap<string, BuildingLook> = new Map([
  ['maison', look('siding', '#cfc8b6', 'shingles', '#4a3e3a')],
  ['manoir', look('stone', '#77716a', 'shingles', '#2a2c32')],
  ['cabane', look('logs', '#7a5a3e', 'boards', '#4a3a2a')],
  ['grange', look('boards', '#8e3a2c', 'metal', '#5a5048')],
  ['église', look('stone', '#a8a49a', 'shingles', '#3a3c44')],
  ['chapelle', look('stone', '#aca698', 'shingles', '#3a3a40')],
  ['magasin', look('boards', '#9a8a6a', 'metal', '#5a5a58')],
  ['auberge', look('siding', '#b8a888', 'shingles', '#4a3a30')],
  ['moulin', look('stone', '#9a948a', 'shingles', '#4a4038')],
  ['scierie', look('boards', '#7a6248', 'metal', '#5a5450')],
  ['hangar', look('metal', '#8a8a86', 'metal', '#6a6a66')],
  ['tour', look('stone', '#8a8680', 'shingles', '#3a3a3e')],
  ['ruine', look('stone', '#7a766e', 'shingles', '#3a3632')],
  ['autre', OTHER],
])

const WORN: BuildingCondition = { k: 0.86, lit: 0.12, boarded: 0.1 }

export const BUILDING_CONDITIONS: ReadonlyMap<string, BuildingCondition> = new Map([
  ['habité', { k: 1, lit: 0.7, boarded: 0 }],
  ['usé', WORN],
  ['abandonné', { k: 0.7, lit: 0, boarded: 0.55 }],
  ['en ruine', { k: 0.6, lit: 0, boarded: 0.3, ruin: true }],
  ['brûlé', { k: 0.32, lit: 0, boarded: 0, ruin: true, burnt: true }],
])

const CHURCHES: ReadonlySet<string> = new Set(['église', 'chapelle'])
const STOREY = 3
/** How far from a wall a door item may stand and still belong to it. */
const DOOR_REACH = 1.2
/** Metres that one steps up onto a ruin's floor, and over which a wall hides what is behind it. */
const STEP_UP = 0.45
const EYE_LEVEL = 1.5
/** What lies at least between a door's middle and the corner. */
const CORNER = 0.7

/** What the blockout is drawn from; lengths in the building's frame, heights above its floor. */
interface Site {
  item: MapItem
  w: number
  d: number
  /** Height of the walls. */
  height: number
  /** World height of the floor, and the lowest ground under the building. */
  floor: number
  lowest: number
  look: BuildingLook
  cond: BuildingCondition
  wallColor: Color
  roofColor: Color
  doors: BuildingDoorSpot[]
  random: () => number
  /** What the blockout has drawn: its walls, and what stands or lies between them. */
  walls: WallStretch[]
  inTheWay: Mesh[]
  /** Metres from the floor down to the ground before a door. */
  drop(spot: BuildingDoorSpot): number
}

export function addBuilding(world: MapWorld, item: MapItem): void {
  const site = survey(world, item)
  const { w, d, floor, doors } = site
  const yaw = -(item.rot ?? 0) * DEGREES
  const { batch } = world
  const model = catalogModel(item)
  const hook = renderMode() === 'final' && !site.cond.ruin ? FINAL_HOOKS.building : undefined
  let top = site.height

  batch.frame(item.x, floor, item.y, yaw, () => {
    drawFoundation(batch, site)
    if (model) return
    if (!hook?.handles(item)) {
      top = drawBuilding(batch, site)
      return
    }
    const drawn = hook(batch, world, item, {
      w,
      d,
      floors: site.height / STOREY,
      H: site.height,
      doors,
      cond: site.cond,
      r: site.random,
      wallC: site.wallColor,
      roofC: site.roofColor,
    })
    top = drawn || site.height
  })
  if (model) {
    const vertical = (site.height / STOREY / (model.entry.floors ?? 1)) as number
    const placement = fitModelToBox(model, item.x, floor, item.y, yaw, w, d, null, vertical)
    world.placeModel(item, model.root, placement)
    top = model.size.y * placement.elements[5]
  }

  if (site.walls.length) closeWalls(world, site)
  else world.obstacles.rect(item.x, item.y, w, d, -yaw, '*', 0.12, true)
  const name = item.name || item.kind || ''
  for (const spot of doors) {
    const [x, z] = fromBuildingLocal(item, spot.lx + 1.3 * spot.nx, spot.lz + 1.3 * spot.nz)
    const leaf = fromBuildingLocal(item, spot.lx, spot.lz)
    const out: Point2 = fromBuildingLocal({ x: 0, y: 0, rot: item.rot }, spot.nx, spot.nz)
    const to = spot.item?.to || item.interior || null
    world.doors.push({ item: spot.item ?? null, building: item, to, x, z, leaf, out, name })
  }
  const sub = item.interior ? 'intérieur — clic pour entrer' : ''
  world.label(name, item.x, floor + top + 1.2, item.y, { sub, max: 140, cls: 'building' })
}

/** One bumps into the walls that are drawn, and walks into a ruin where they are gone and the floor is low enough. */
function closeWalls(world: MapWorld, { item, w, d, floor, walls, inTheWay, cond, doors }: Site): void {
  for (const { a, b, height } of walls) {
    const climb = floor - Math.min(world.heightAt(a.x, a.z), world.heightAt(b.x, b.z))
    if (height || climb > STEP_UP)
      world.obstacles.seg(a.x, a.z, b.x, b.z, 0.12, '*', null, height > EYE_LEVEL)
  }
  if (!cond.ruin) return
  for (const block of inTheWay) addSolid(world, block, new Matrix4())
  // a door may be all that is left of its wall
  for (const { lx, lz, nx, nz, width } of doors) {
    const [a, b] = [-1, 1].map(side =>
      fromBuildingLocal(item, lx + (side * nz * width) / 2, lz + (side * nx * width) / 2),
    )
    world.obstacles.seg(...a, ...b, 0.12)
  }
  const boards = floor + 0.07
  const reach = (w + d) / 2
  world.decks ??= []
  world.decks.push({
    at(x, z) {
      if (Math.abs(x - item.x) > reach || Math.abs(z - item.y) > reach) return null
      const [lx, lz] = toBuildingLocal(item, x, z)
      return Math.abs(lx) < w / 2 && Math.abs(lz) < d / 2 ? boards : null
    },
  })
}

function survey(world: MapWorld, item: MapItem): Site {
  const w = item.w ?? 8
  const d = item.d ?? 6
  const kind = item.kind ?? ''
  const ground = [...rectCorners({ ...item, w, d }), [item.x, item.y]].map(([x, z]) => world.heightAt(x, z))
  const buildingLook = BUILDING_LOOKS.get(kind) ?? OTHER
  const cond = BUILDING_CONDITIONS.get(item.condition ?? '') ?? WORN
  const floor = Math.max(...ground) + 0.25
  return {
    item,
    w,
    d,
    height: STOREY * Math.max(1, item.floors ?? 1),
    floor,
    lowest: Math.min(...ground),
    look: buildingLook,
    cond,
    wallColor: weathered(buildingLook.wallColor, '#141210', 0.55, cond),
    roofColor: weathered(buildingLook.roofColor, '#100e0c', 0.6, cond),
    doors: claimDoors(world, item, w, d),
    random: rng(hashStr(item.id)),
    walls: [],
    inTheWay: [],
    drop: ({ lx, lz, nx, nz }) =>
      floor - world.heightAt(...fromBuildingLocal(item, lx + 0.9 * nx, lz + 0.9 * nz)),
  }
}

function weathered(color: string, soot: string, share: number, { burnt, k }: BuildingCondition): Color {
  const mixed = new Color(color)
  if (burnt) mixed.lerp(new Color(soot), share)
  return mixed.multiplyScalar(k)
}

/** The door items on this building's walls; a building without any has a door of its own. */
function claimDoors(world: MapWorld, building: MapItem, w: number, d: number): BuildingDoorSpot[] {
  const spots: BuildingDoorSpot[] = []
  for (const item of world.map.items) {
    if (item.type !== 'door' || world.claimed.has(item.id)) continue
    const [a, b] = toBuildingLocal(building, item.x, item.y)
    const beyondX = Math.abs(a) - w / 2
    const beyondZ = Math.abs(b) - d / 2
    if (beyondX > DOOR_REACH || beyondZ > DOOR_REACH) continue
    if (beyondX < -DOOR_REACH && beyondZ < -DOOR_REACH) continue
    const width = item.width ?? 0.9
    if (beyondX > beyondZ) {
      const nx = a < 0 ? -1 : 1
      spots.push({ item, lx: (nx * w) / 2, lz: clearOfCorner(b, d), nx, nz: 0, width })
    } else {
      const nz = b < 0 ? -1 : 1
      spots.push({ item, lx: clearOfCorner(a, w), lz: (nz * d) / 2, nx: 0, nz, width })
    }
    world.claimed.add(item.id)
  }
  if (spots.length) return spots
  return CHURCHES.has(building.kind ?? '')
    ? [{ lx: w / 2, lz: 0, nx: 1, nz: 0, width: 1.8 }]
    : [{ lx: 0, lz: d / 2, nx: 0, nz: 1, width: 1 }]
}

function clearOfCorner(along: number, length: number): number {
  const reach = Math.max(0, length / 2 - CORNER)
  return Math.min(reach, Math.max(-reach, along))
}

function drawFoundation(batch: BatchBuilder, { w, d, floor, lowest }: Site): void {
  const depth = floor - lowest + 0.6
  batch.box(w + 0.3, depth, d + 0.3, 0, -depth, 0, '#5a5650', 'stone')
}

/** The blockout building; answers the height of its top. */
function drawBuilding(batch: BatchBuilder, site: Site): number {
  const { item, w, d, height, look: style, cond, wallColor, roofColor, doors, random } = site
  const kind = item.kind ?? ''
  const church = CHURCHES.has(kind)
  const tower = church ? Math.min(0.6 * d, 5.5) : 0
  const nave = w - tower
  let top = height
  if (church) for (const spot of doors) keepOnChurch(spot, w, tower)

  batch.box(nave - 0.3, 0.05, d - 0.3, -tower / 2, 0.02, 0, '#141210', 'planks')
  const ownDoors = church ? doors.filter(({ nx }) => nx <= 0) : doors
  site.walls.push(
    ...buildingWalls(batch, nave, d, height, -tower / 2, style.wall, wallColor, cond, random, ownDoors),
  )
  if (church) top = drawTower(batch, site, tower)

  const main = church ? undefined : (doors.find(({ nz }) => nz > 0) ?? doors[0])
  const type = cond.burnt ? 'brûlé' : cond.ruin && item.roof !== 'plat' ? 'effondré' : item.roof || 'pignon'
  const yaw = roofYaw(type, main)
  const turned = Math.abs(Math.sin(yaw)) > 0.5
  batch.frame(-tower / 2, 0, 0, yaw, () => {
    const [length, depth] = turned ? [d, nave] : [nave, d]
    const roofTop = buildingRoof(
      batch,
      type,
      length,
      depth,
      height,
      style,
      roofColor,
      wallColor,
      random,
      kind,
      cond.ruin,
      site.inTheWay,
    )
    top = Math.max(top, roofTop)
  })

  for (const spot of doors) {
    const lit = !!(item.interior || spot.item?.to)
    buildingDoorway(batch, spot, item, cond, lit, site.drop(spot))
  }
  return top
}

/** A church is narrower at its tower than its plot: a door that would hang in the air there moves to the next wall. */
function keepOnChurch(spot: BuildingDoorSpot, w: number, tower: number): void {
  const reach = Math.max(0, tower / 2 - CORNER)
  if (spot.nx > 0) spot.lz = Math.min(reach, Math.max(-reach, spot.lz))
  else if (spot.nz) spot.lx = Math.min(spot.lx, w / 2 - tower - CORNER)
}

/** The gable, the high side or the shop front looks out over the main door. */
function roofYaw(type: string, door: BuildingDoorSpot | undefined): number {
  if (!door || type === 'croupe') return 0
  const { nx, nz } = door
  if (type === 'appentis') return Math.atan2(-nx, -nz)
  if (type === 'plat') return Math.atan2(nx, nz)
  return Math.atan2(-nz, nx)
}

function drawTower(batch: BatchBuilder, site: Site, side: number): number {
  const { w, height, look: style, cond, wallColor, roofColor, doors, random } = site
  const x = w / 2 - side / 2
  const top = 1.9 * height
  const shifted = doors.map(spot => ({ ...spot, lx: spot.lx - x }))
  batch.frame(x, 0, 0, 0, () => {
    batch.box(side - 0.3, 0.05, side - 0.3, 0, 0.02, 0, '#141210', 'planks')
    site.walls.push(
      ...buildingWalls(batch, side, side, top, 0, style.wall, wallColor, cond, random, shifted, true),
    )
    // a ruin's walls end below the bells
    if (cond.ruin) return
    for (let k = 0; k < 4; k++) {
      batch.frame(0, 0, 0, (k * Math.PI) / 2, () => {
        batch.box(1, 1.6, 0.06, 0, top - 2.4, side / 2 + 0.125 + 0.01, '#0a0c0e', 'glow')
      })
    }
    batch.box(side + 0.4, 0.3, side + 0.4, 0, top, 0, wallColor, style.wall)
    drawSpire(batch, side, top + 0.3, roofColor, style.roof)
  })
  return cond.ruin ? top : top + 2.2 * side + 2
}

function drawSpire(
  batch: BatchBuilder,
  side: number,
  base: number,
  color: ColorRepresentation,
  kind: string,
): void {
  const tip = base + 2.2 * side
  batch.frame(0, base, 0, Math.PI / 4, () => {
    batch.cyl(0, 0.72 * side, 2.2 * side, 4, 0, 0, 0, color, kind)
  })
  batch.box(0.12, 1.8, 0.12, 0, tip - 0.2, 0, '#2a2a2a', 'metal')
  batch.box(0.8, 0.12, 0.12, 0, tip + 1, 0, '#2a2a2a', 'metal')
}
