// Buildings, doors and the parts of a house on the looking page.
import type { Group } from 'three'
import type { Planche } from '../../shared/planche-types'
import { buildInterior, setFloorView, setWallsLow } from '../interior'
import { BatchBuilder } from '../models/batch'
import { setRenderMode } from '../models/catalog'
import { addBuilding, BUILDING_CONDITIONS, BUILDING_LOOKS } from '../outdoors/buildings'
import { freeDoor } from '../scene/doors'
import { MapWorld } from '../scene/world'
import type { MapWorld as BuiltWorld, MapDocument, MapItem, Point2 } from '../types'

const TOITS = ['pignon', 'croupe', 'appentis', 'plat', 'effondré', 'brûlé']
/**
 * The order matters on the page: the first door is the one that leads outside, and those from the
 * fifth on stand in the second row.
 */
const PORTES = [
  'porte',
  'porte verrouillée',
  'double porte',
  'porte blindée',
  'trappe',
  'grille',
  'arche',
  'porte secrète',
]

/** Flat ground at height 0, and nothing on it. */
function pre(items: MapItem[]): BuiltWorld {
  const map: MapDocument = {
    format: 'vantorel-carte',
    version: 1,
    id: 'planche',
    kind: 'exterieur',
    name: '',
    description: '',
    items,
    size: [100, 100],
  }
  const world: BuiltWorld = new MapWorld(map)
  world.batch = new BatchBuilder()
  world.batchOf = () => world.batch
  world.parentOf = () => world.group
  // No terrain is installed here, so the two height functions are supplied by hand, both flat.
  world.heightAt = () => 0
  world.baseY = () => 0
  return world
}

/**
 * Builds all items into one batch and gives back the group. The batch is flushed once, after the
 * last item, and before the shadows are switched on, so that the flushed meshes get them too.
 */
function batir(items: MapItem[]): Group {
  setRenderMode('esquisse')
  const world = pre(items)
  for (const item of items) {
    // Set before the item is built, so that the batch carries the right id while parts are being
    // added.
    world.batch.id = item.id
    if (item.type === 'building') addBuilding(world, item)
    else if (!world.claimed.has(item.id)) freeDoor(world, item)
  }
  world.group.add(world.batch.flush('decor'))
  world.group.traverse(object => {
    object.castShadow = true
    object.receiveShadow = true
  })
  return world.group
}

/**
 * Goes round the rectangle and stops at the fourth corner. That does for a room's outline; a wall
 * is an open line and has to repeat the first point to close.
 */
const coins = (x0: number, y0: number, x1: number, y1: number): Point2[] => [
  [x0, y0],
  [x1, y0],
  [x1, y1],
  [x0, y1],
]

/** A room of two storeys, five metres square, with one piece of everything in its walls. */
function essai(question: URLSearchParams): Group {
  setRenderMode('esquisse')
  const items: MapItem[] = []
  // The list only grows, so its length makes each id unique: `room0`, `wall1`, `room2`. `more` is
  // spread last and can therefore move a piece to another floor.
  const poser = (type: string, more: Partial<MapItem>) =>
    items.push({ id: `${type}${items.length}`, type, x: 0, y: 0, floor: 'f0', ...more })
  const escalier = question.get('escalier') ?? 'escalier'
  for (const floor of ['f0', 'f1']) {
    poser('room', { floor, pts: coins(0, 0, 6, 5) })
    poser('wall', { floor, kind: 'mur', thickness: 0.2, pts: [...coins(0, 0, 6, 5), [0, 0]] })
  }
  poser('wall', {
    kind: question.get('mur') ?? 'cloison',
    pts: [
      [3.4, 0],
      [3.4, 5],
    ],
  })
  // Its x is that of the partition, 3.4, and y = 2 falls between the wall's ends at 0 and 5, so
  // the door lies on the wall's line. The openings below lie on the outer walls in the same way.
  poser('door', {
    kind: question.get('porte') ?? 'porte',
    x: 3.4,
    y: 2,
    key: question.get('cle') ?? undefined,
  })
  poser('door', { kind: 'double porte', x: 1.7, y: 5, width: 1.6, to: 'ext' })
  poser('window', { kind: 'fenêtre', x: 0, y: 1.4 })
  poser('window', { kind: 'fenêtre barricadée', x: 0, y: 3.6 })
  poser('window', { kind: 'vitre brisée', x: 4.8, y: 0 })
  poser('window', { kind: 'lucarne', x: 1.6, y: 0 })
  const etroit = escalier === 'échelle'
  // `toFloor` must name one of the floors listed below. A ladder gets a much smaller footprint
  // than a flight of stairs.
  poser('stairs', {
    kind: escalier,
    x: 5.2,
    y: 2.6,
    w: etroit ? 0.6 : 1,
    d: etroit ? 0.8 : 3.4,
    toFloor: 'f1',
  })
  // The upper floor starts at 2.8 while the lower room is 2.6 high, which leaves 0.2 between
  // ceiling and floor.
  const world = buildInterior({
    format: 'vantorel-carte',
    version: 1,
    id: 'planche',
    kind: 'interieur',
    name: '',
    description: '',
    items,
    size: [6, 5],
    floors: [
      { id: 'f0', name: '0', elevation: 0, height: 2.6 },
      { id: 'f1', name: '1', elevation: 2.8, height: 2.2 },
    ],
  })
  // without the ground round it, which is as wide as a field
  world.group.getObjectByName('decor:dirt')?.removeFromParent()
  // `etage=f0` passes that floor and true; without the parameter the call gets null and false.
  setFloorView(world, question.get('etage'), question.has('etage'))
  if (question.has('bas')) setWallsLow(world, true)
  // `ouvert` is a turn in radians, multiplied by each leaf's `sd`: with `th0` 0, `sd` 1 and
  // `ouvert=1` the pivot ends at -1. Missing or unreadable, it counts as 0 and the leaf stays at
  // `th0`.
  for (const { leaves } of world.battants ?? []) {
    for (const { pivot, th0, sd } of leaves)
      pivot.rotation.y = th0 - sd * (Number(question.get('ouvert')) || 0)
  }
  return world.group
}

export default {
  batiment: {
    texte: 'one blockout building',
    exemple: ['kind=maison', 'kind=église&w=16', 'kind=grange&condition=en ruine', 'kind=magasin&roof=plat'],
    montrer: question => {
      // A missing, unreadable or zero value falls back to the default: `w=16` gives 16, but `w=0`
      // gives 9.
      const nombre = (cle: string, sinon: number) => Number(question.get(cle)) || sinon
      const item: MapItem = {
        id: question.get('id') ?? 'a',
        type: 'building',
        kind: question.get('kind') ?? 'maison',
        x: 0,
        y: 0,
        w: nombre('w', 9),
        d: nombre('d', 7),
        floors: nombre('floors', 1),
        roof: question.get('roof') ?? undefined,
        condition: question.get('condition') ?? 'habité',
        interior: question.get('interior'),
      }
      return { objet: batir([item]) }
    },
  },
  toits: {
    texte: 'every roof, each in two conditions',
    exemple: ['vue=grand&angles=30', 'vue=grand&angles=210&hauteur=35'],
    // Three columns 14 m apart, with both conditions of a roof one behind the other. The fifth
    // roof in its second condition lands at x = 1 * 14 - 14 = 0 and y = 26 + 13 - 20 = 19. The
    // flat roof is shown on a shop, the others on a house.
    montrer: () => ({
      objet: batir(
        TOITS.flatMap((roof, i) =>
          ['usé', 'en ruine'].map((condition, j) => ({
            id: `${roof}${j}`,
            type: 'building',
            kind: roof === 'plat' ? 'magasin' : 'maison',
            x: (i % 3) * 14 - 14,
            y: Math.floor(i / 3) * 26 + j * 13 - 20,
            w: 9,
            d: 7,
            roof,
            condition,
          })),
        ),
      ),
      seul: true,
    }),
  },
  village: {
    texte: 'every kind of building, or every condition of one',
    exemple: ['vue=grand&angles=30', 'kind=maison&vue=grand&angles=30'],
    montrer: question => {
      const kind = question.get('kind')
      // With `kind` given, the conditions vary and a `condition` in the query has no effect;
      // without it, the kinds vary and share one condition.
      const sortes = kind
        ? [...BUILDING_CONDITIONS.keys()].map(condition => ({ kind, condition }))
        : [...BUILDING_LOOKS.keys()].map(k => ({ kind: k, condition: question.get('condition') ?? 'usé' }))
      // Five to a row, 16 m apart: the eighth building, i = 7, stands at x = 2 * 16 - 32 = 0 and y
      // = 16 - 16 = 0.
      const items = sortes.map((sorte, i) => ({
        id: `b${i}`,
        type: 'building',
        x: (i % 5) * 16 - 32,
        y: Math.floor(i / 5) * 16 - 16,
        w: 11,
        d: 8,
        floors: Number(question.get('floors')) || 1,
        ...sorte,
      }))
      return { objet: batir(items), seul: true }
    },
  },
  portes: {
    texte: 'every door, free in its frame',
    exemple: ['vue=grand&angles=0', 'vue=grand&angles=200'],
    // Four to a row, centred on x = 0: from -3.3 to 3.3 in steps of 2.2. The spread at the end
    // replaces y = 0 by 2.5 for the second row; for the first it spreads `false`, which adds
    // nothing.
    montrer: () => ({
      objet: batir(
        PORTES.map((kind, i) => ({
          id: kind,
          type: 'door',
          kind,
          x: (i % 4) * 2.2 - 3.3,
          y: 0,
          rot: 0,
          width: kind === 'double porte' ? 1.6 : 0.9,
          to: i === 0 ? 'ext' : null,
          ...(i > 3 && { y: 2.5 }),
        })),
      ),
      seul: true,
    }),
  },
  maison: {
    texte: 'a small house of two storeys: stairs, doors, windows',
    exemple: [
      'etage=f0&ouvert=1',
      'bas',
      'escalier=échelle',
      'escalier=rampe',
      'mur=mur effondré',
      'mur=grillage',
    ],
    montrer: question => ({ objet: essai(question), seul: true }),
  },
} satisfies Planche
