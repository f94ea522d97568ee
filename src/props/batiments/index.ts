// Buildings as one sees them from outside, and the estate's gate.
import type { BatchBuilder, BuildingHookOptions, FinalHooks, MapItem, MapWorld } from '../../world/types'
import { buildInn } from './auberge'
import { buildCabin } from './cabane'
import { buildBarn } from './grange'
import { gate } from './grille'
import {
  type BuildingBuilder,
  type BuildingRecord,
  buildingFacades,
  type Facade,
  facadeOfOpening,
} from './kit'
import { buildHouse } from './maison'
import { buildManor } from './manoir'
import { buildMausoleum } from './mausolee'

const BUILDING_KINDS: ReadonlyMap<string, BuildingBuilder> = new Map([
  ['maison', buildHouse],
  ['auberge', buildInn],
  ['grange', buildBarn],
  ['cabane', buildCabin],
  ['chapelle', buildMausoleum],
  ['manoir', buildManor],
])

const NARROWEST_MANOR = 30

export const BUILDING_PASSES: FinalHooks = {
  building: Object.assign(building, { kinds: [...BUILDING_KINDS.keys()], handles }),
  gate,
}

function handles({ kind = '', name = '', w = 0 }: MapItem): boolean {
  if (kind === 'chapelle') return /mausol|caveau|tomb/i.test(name)
  return kind === 'manoir' ? w >= NARROWEST_MANOR : BUILDING_KINDS.has(kind)
}

/** Answers the height of its top; false for a kind that it can't draw. */
function building(
  batch: BatchBuilder,
  world: MapWorld,
  item: MapItem,
  options: BuildingHookOptions,
): number | false {
  const build = BUILDING_KINDS.get(item.kind ?? '')
  if (!build) return false
  const { w, d, doors } = options
  const record: BuildingRecord = { ...options, seed: seedOf(item.id), W: world }
  const real = doors.filter(door => door.item)
  // a chapel's own door is at its end; the way into a mausoleum is where its door is drawn
  if (item.kind === 'chapelle' && !real.length)
    for (const door of doors) Object.assign(door, { lx: 0, lz: d / 2, nx: 0, nz: 1 })
  if (item.kind === 'manoir' || !real.length || real.some(({ nz }) => nz > 0))
    return build(batch, world, item, record)

  const front = buildingFacades(w, d).find(({ id }) => id === facadeOfOpening(real[0]).id)!
  let top = 0
  batch.frame(0, 0, 0, front.yaw, () => {
    top = build(batch, world, item, facing(record, front))
  })
  return top
}

function seedOf(id: string): number {
  let seed = 0
  for (const character of id) seed = (seed * 31 + character.charCodeAt(0)) >>> 0
  return seed
}

/** The same building, told as if this facade were its front. */
function facing(record: BuildingRecord, { id, yaw, L }: Facade): BuildingRecord {
  const [cos, sin] = [Math.cos(yaw), Math.sin(yaw)]
  const doors = record.doors.map(({ lx, lz, nx, nz, ...door }) => ({
    ...door,
    lx: lx * cos - lz * sin,
    lz: lx * sin + lz * cos,
    nx: Math.round(nx * cos - nz * sin),
    nz: Math.round(nx * sin + nz * cos),
  }))
  return { ...record, doors, w: L, d: id === 'arrière' ? record.d : record.w }
}
