// Small exteriors made on the spot, for the tests, the benchmark and the looking page of the outdoor world.
import { buildExterior } from '../../world/build'
import { setRenderMode } from '../../world/models/catalog'
import { registerHooks, registerModels } from '../../world/registre'
import type { MapDocument, MapItem, MapWorld } from '../../world/types'
import { ACCESSORY_HOOKS, ACCESSORY_MODELS } from '../accessoires'
import { BUILDING_PASSES } from '../batiments'
import { FENCE_MODELS, FENCE_PASSES } from '../clotures'
import { OUTDOOR_MODELS, OUTDOOR_PASSES } from '../dehors'

/**
 * Only `type` is required, because `meadow` fills in an id and a place at 0, 0 where they are left
 * out.
 */
export type Sketch = Partial<MapItem> & { type: string }

/**
 * Metres between two height samples. The grid's size, the points where `relief` is asked and the
 * terrain's own `step` all use it, and they must agree.
 */
const STEP = 2

/** Builds it in the finished look; no other family needs to be loaded. */
export function finished(map: MapDocument): MapWorld {
  // Models, hooks and the render mode are all set before `buildExterior` runs, since it is handed
  // nothing but the map.
  registerModels({ ...OUTDOOR_MODELS, ...FENCE_MODELS, ...ACCESSORY_MODELS })
  registerHooks({ ...OUTDOOR_PASSES, ...FENCE_PASSES, ...BUILDING_PASSES, ...ACCESSORY_HOOKS })
  setRenderMode('final')
  return buildExterior(map)
}

/** Where the copies of every model whose name begins so were placed. */
export function placesOf(world: MapWorld, name: string): { x: number; z: number }[] {
  // Reads only what is recorded under the world's own group, and gives an empty list if there is
  // nothing. Elements 12 and 14 of a column-major matrix are its shift along x and z.
  return [...(world.placed.get(world.group) ?? [])]
    .flatMap(([model, placed]) => (model.name.startsWith(name) ? placed : []))
    .map(({ m }) => ({ x: m.elements[12], z: m.elements[14] }))
}

/** All grass, and level unless `relief` says otherwise. Items without an id are numbered. */
export function meadow(
  [w, d]: [number, number],
  items: readonly Sketch[] = [],
  settings: Partial<MapDocument> = {},
  relief: (x: number, z: number) => number = () => 0,
): MapDocument {
  // One sample more than there are steps, so that both edges have one: 120 m gives 61 columns. An
  // odd width is rounded up, and at 125 m the grid reaches 126.
  const [cols, rows] = [Math.ceil(w / STEP) + 1, Math.ceil(d / STEP) + 1]
  // Heights run row by row along x. With 61 columns, sample 62 is column 1 of row 1, at x = 2, z =
  // 2.
  const height = Array.from({ length: cols * rows }, (_, i) =>
    relief((i % cols) * STEP, Math.floor(i / cols) * STEP),
  )
  // Ground is kept by square, not by corner, hence one less each way, and 0 points to the first of
  // `grounds`. An item's own fields beat the defaults. The number in a made-up id is the item's
  // place in the whole list, so inserting one shifts those after it. `settings` comes last and
  // replaces whole fields, even `items` or `terrain`.
  return {
    format: 'vantorel-carte',
    version: 1,
    id: 'ext-pre',
    kind: 'exterieur',
    name: '',
    description: '',
    size: [w, d],
    waterLevel: -50,
    grounds: ['herbe', 'terre', 'boue'],
    terrain: { step: STEP, cols, rows, height, ground: new Array((cols - 1) * (rows - 1)).fill(0) },
    items: items.map((item, i) => ({ id: `${item.type}-${i}`, x: 0, y: 0, ...item })),
    ...settings,
  }
}

const building = (
  kind: string,
  x: number,
  y: number,
  w: number,
  d: number,
  more: Partial<MapItem> = {},
): Sketch => ({ type: 'building', kind, x, y, w, d, ...more })
/**
 * Unlike the camp's helper of the same name, this one takes turn and variant by position, and
 * turns a piece by 180 degrees unless told otherwise.
 */
const prop = (kind: string, x: number, y: number, rot = 180, variant = 0): Sketch => ({
  type: 'prop',
  kind,
  x,
  y,
  rot,
  variant,
})
/**
 * `along` is a flat list of x, y pairs: 40, 50, 57.2, 50 becomes [40, 50], [57.2, 50].
 */
const fence = (kind: string, height: number, ...along: number[]): Sketch => ({
  type: 'fence',
  kind,
  height,
  pts: Array.from({ length: along.length / 2 }, (_, i) => [along[2 * i], along[2 * i + 1]]),
})

/** One of every building, fence and accessory: a street along z = 75, and the manor's park north of it. */
export function hamlet(settings: Partial<MapDocument> = {}): MapDocument {
  // Doors are placed by hand on the walls they belong to, so they must move with their building:
  // the manor's middle is at x = 60 and it is 46 wide, which puts its west door at 37. The park's
  // wall and hedge stop at 57.2 and 62.8 to leave room for the gate 4 m wide at 60.
  const items: Sketch[] = [
    {
      type: 'path',
      kind: 'chemin',
      width: 5,
      pts: [
        [0, 76],
        [60, 75],
        [120, 76],
      ],
    },
    {
      type: 'path',
      kind: 'sentier',
      width: 3,
      pts: [
        [60, 75],
        [60, 36],
      ],
    },
    building('maison', 14, 64, 9, 8, { id: 'bui-000001', floors: 2, condition: 'habité' }),
    building('maison', 28, 64, 8, 7, { id: 'bui-000002', condition: 'abandonné' }),
    building('auberge', 44, 62, 11, 14),
    building('grange', 78, 63, 10, 13),
    building('grange', 96, 65, 14, 7, { name: 'Stable' }),
    building('cabane', 24, 87, 6, 5, { rot: 180 }),
    building('maison', 40, 88, 8, 10, { id: 'bui-000003', floors: 2 }),
    { type: 'door', kind: 'porte', x: 41.5, y: 83 },
    building('chapelle', 100, 36, 6, 7, { name: 'Old Tomb' }),
    building('manoir', 60, 20, 46, 24),
    { type: 'door', kind: 'porte', x: 37, y: 22 },
    { type: 'door', kind: 'double porte', x: 60, y: 32 },
    { type: 'door', kind: 'grille', x: 60, y: 50, width: 4 },
    fence('muret de pierre', 2, 40, 50, 57.2, 50),
    fence('haie', 2, 62.8, 50, 80, 50),
    { ...fence('palissade', 3, 62, 96, 84, 96), description: 'brèche' },
    fence('palissade', 3, 90, 96, 110, 96, 110, 84),
    { type: 'tree', kind: 'pin', etat: 'arraché', x: 72, y: 92, rot: 180 },
    prop('puits', 52, 82),
    prop('puits', 66, 85, 180, 1),
    prop('charrette', 76, 81, 120),
    prop('charrette', 84, 82, 100, 1),
    prop('croix', 56, 70),
    prop('feu de camp', 94, 84),
    ...[21, 35, 66].map(x => prop('lampadaire', x, 72)),
    ...[0, 1, 2, 3].map(variant => prop('tombe', 96 + 2 * variant, 45, 180, variant)),
    ...['érable', 'bouleau', 'chêne', 'sapin', 'mort'].map((kind, i) => ({
      type: 'tree',
      kind,
      x: 6 + 7 * i,
      y: 52 - 3 * (i % 2),
    })),
  ]
  return meadow(
    [120, 108],
    items,
    { lumiere: 'jour', ...settings },
    (x, z) => 0.5 * Math.sin(x / 13) + 0.4 * Math.cos(z / 9),
  )
}
