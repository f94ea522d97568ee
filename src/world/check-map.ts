// A map file is outside input: hands and other programs edit it. Whoever loads one passes it through `checkMap`,
// and the builders can then trust its numbers.
import { ITEM_TYPES, MAP_FORMAT } from './map-model'
import type { MapDocument, MapItem } from './types'

/** Metres. The editor stops at half of this. */
const LARGEST_MAP = 2048
const MOST_VERTICES = 1100 * 1100
const HIGHEST = 2000
/** How far outside its map an item may still lie. */
const MARGIN = 256
export const MOST_ITEMS = 10_000
/** Of an area's outline; and of a fence or a path, each of whose stretches is built piece by piece. */
const MOST_POINTS = { poly: 5000, line: 500 }

/** The least and the most that an item's numbers can mean. */
const ITEM_NUMBERS: Readonly<Record<string, readonly [number, number]>> = {
  w: [0, LARGEST_MAP],
  d: [0, LARGEST_MAP],
  rot: [-1e6, 1e6],
  scale: [0, 100],
  variant: [-1e6, 1e6],
  density: [0, 100],
  level: [-HIGHEST, HIGHEST],
  width: [0, 200],
  height: [0, 200],
  floors: [0, 40],
  thickness: [0, 20],
  power: [0, 1e4],
  qty: [0, 1e6],
  count: [0, 200],
  radius: [0, LARGEST_MAP],
  coriace: [0, 1e3],
  duree: [0, 1e6],
}

const ITEM_TEXTS = (
  'name description kind floor roof condition interior etat floorMat light sens key dir toFloor color ' +
  'contenant behavior role tenue pose perso arme to si apres requis texte montre redit avec salut donne fuite chapitre ' +
  'acheve texteVariante'
).split(' ')
const MAP_NUMBERS = ['waterLevel', 'meteoForce', 'vent', 'ventDir', 'cell']
const MAP_TEXTS = ['name', 'description', 'fog', 'meteo', 'lumiere']

type Fields = Record<string, unknown>

/**
 * The map without the items that can't be built, each of which is named in a warning. Throws when the document
 * can't be a map at all. The given one stays as it is.
 */
export function checkMap(given: unknown): MapDocument {
  checkFrame(given)
  if (given.items.length > MOST_ITEMS)
    throw new Error(`carte trop grande : ${given.items.length} éléments, ${MOST_ITEMS} au plus`)
  const map: Fields = { ...given }
  for (const field of MAP_NUMBERS) if (!within(map[field], -1e6, 1e6)) delete map[field]
  readAsTexts(map, MAP_TEXTS)
  map.items = given.items.flatMap((item, i) => {
    const fault = faultOf(item, given.size)
    if (!fault) return tidied(item)
    console.warn(`Carte : élément ${isRecord(item) ? String(item.id) : `n° ${i + 1}`} ignoré (${fault})`)
    return []
  })
  return map as unknown as MapDocument
}

/** All but the items: what an editor needs in order to open a map and let somebody mend them, or take some away. */
export function checkFrame(map: unknown): asserts map is MapDocument {
  if (!isRecord(map) || map.format !== MAP_FORMAT) throw new Error("ce fichier n'est pas une carte Vantorel")
  const { id, size, items } = map
  demand(typeof id === 'string', 'id')
  demand(Array.isArray(items), 'items')
  demand(Array.isArray(size) && size.length === 2 && size.every(n => within(n, 1, LARGEST_MAP)), 'size')
  if (map.kind === 'interieur') checkFloors(map.floors)
  else checkTerrain(map)
}

function checkTerrain({ terrain, grounds }: Fields): void {
  demand(isRecord(terrain), 'terrain')
  const { step, cols, rows, height, ground } = terrain
  demand(within(step, 0.1, LARGEST_MAP), 'terrain.step')
  const fits = (n: unknown): n is number => Number.isInteger(n) && within(n, 2, 2 + (2 * LARGEST_MAP) / step)
  demand(fits(cols), 'terrain.cols')
  demand(fits(rows) && cols * rows <= MOST_VERTICES, 'terrain.rows')
  demand(
    listOf(height, cols * rows, h => within(h, -HIGHEST, HIGHEST)),
    'terrain.height',
  )
  demand(
    listOf(ground, (cols - 1) * (rows - 1), g => Number.isInteger(g) && within(g, 0, 255)),
    'terrain.ground',
  )
  demand(grounds == null || (Array.isArray(grounds) && grounds.every(g => typeof g === 'string')), 'grounds')
}

function checkFloors(floors: unknown): void {
  if (floors == null) return
  demand(Array.isArray(floors), 'floors')
  for (const [i, floor] of floors.entries()) {
    demand(isRecord(floor), `floors[${i}]`)
    demand(typeof floor.id === 'string', `floors[${i}].id`)
    demand(within(floor.elevation, -HIGHEST, HIGHEST), `floors[${i}].elevation`)
    demand(floor.height == null || within(floor.height, 0, 200), `floors[${i}].height`)
  }
}

/** Why an item can't be built, or nothing. */
function faultOf(item: unknown, [width, depth]: MapDocument['size']): string | null {
  if (!isRecord(item)) return 'illisible'
  const { id, type, pts } = item
  if (typeof id !== 'string') return 'id'
  if (typeof type !== 'string') return 'type'
  for (const [field, [least, most]] of Object.entries(ITEM_NUMBERS))
    if (!blank(item[field]) && !within(item[field], least, most)) return field
  if (!Object.hasOwn(ITEM_TYPES, type)) return null

  const onMap = (x: unknown, y: unknown) =>
    within(x, -MARGIN, width + MARGIN) && within(y, -MARGIN, depth + MARGIN)
  const { geom } = ITEM_TYPES[type]
  if (geom === 'point' || geom === 'rect') return onMap(item.x, item.y) ? null : 'position'
  if (!Array.isArray(pts) || !pts.every(p => Array.isArray(p) && onMap(p[0], p[1]))) return 'pts'
  return pts.length > MOST_POINTS[geom] ? `${pts.length} points, ${MOST_POINTS[geom]} au plus` : null
}

/** A field that was emptied in the editor counts as missing. */
function tidied(item: MapItem): MapItem {
  const fields: Fields = { ...item }
  for (const field of Object.keys(ITEM_NUMBERS)) if (blank(fields[field])) delete fields[field]
  readAsTexts(fields, ITEM_TEXTS)
  return fields as unknown as MapItem
}

function readAsTexts(record: Fields, names: readonly string[]): void {
  for (const name of names) {
    const value = record[name]
    if (typeof value === 'number') record[name] = String(value)
    else if (typeof value !== 'string') delete record[name]
  }
}

function demand(holds: boolean, field: string): asserts holds {
  if (!holds) throw new Error(`carte abîmée : le champ « ${field} » est invalide`)
}

function listOf(list: unknown, length: number, sound: (value: unknown) => boolean): boolean {
  return Array.isArray(list) && list.length === length && list.every(sound)
}

function within(value: unknown, least: number, most: number): value is number {
  return typeof value === 'number' && value >= least && value <= most
}

function blank(value: unknown): boolean {
  return value === undefined || value === null || value === ''
}

function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
