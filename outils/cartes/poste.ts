// A game warden's post, outside and inside, to try the session on: one of everything that a story is told with,
// along one straight way north from the start.
import { interiorToExterior } from '../../src/world/geo'
import type { MapDocument, MapItem, Point2 } from '../../src/world/types'
import { Chantier } from './chantier'

/**
 * The two maps name each other: `interior` and the outer door's `to` lead in, `parent` and the
 * inner door's `to` lead out.
 */
const [DEHORS, DEDANS] = ['ext-essai-poste', 'int-essai-poste']
/**
 * Its 6 by 8 agrees with the inner walls, which run from 2 to 8 and from 2 to 10. The interior
 * cites the same `id`.
 */
const CABANE = {
  id: 'bui-poste1',
  kind: 'cabane',
  condition: 'habité',
  roof: 'pignon',
  w: 6,
  d: 8,
  rot: 0,
  floors: 1,
}
const PORTE = 'Post Door'

/**
 * The corners in order around a rectangle, left open: 26, 22, 32, 28 gives [26, 22], [32, 22],
 * [32, 28], [26, 28]. A closed line needs the first one again.
 */
const coins = (x0: number, y0: number, x1: number, y1: number): Point2[] => [
  [x0, y0],
  [x1, y0],
  [x1, y1],
  [x0, y1],
]

export function poste(): MapDocument {
  const lieu = new Chantier('exterieur', {
    id: DEHORS,
    name: "Warden's Post",
    size: [40, 40],
    waterLevel: -2,
    lumiere: 'aube',
  })
  // A strip 4 wide, between x = 18 and x = 22, under the straight way north.
  lieu.sol('terre', x => Math.abs(x - 20) < 2)
  lieu.pose('spawn', { x: 20, y: 30, rot: 0 })
  lieu.pose('trigger', {
    kind: 'message',
    x: 20,
    y: 27.5,
    w: 6,
    d: 1,
    texte:
      "Rita (radio) : Harlan ? Le poste du garde ne répond plus depuis minuit. Va voir, et rappelle-moi.|Dada : J'y suis.",
  })
  lieu.pose('npc', {
    name: 'Vozi Brenner',
    role: 'game warden',
    perso: 'KZV-7VB3TW',
    behavior: 'parle',
    x: 21,
    y: 24,
    rot: 180,
    texte: "La clé est dans l'herbe, là où je l'ai lâchée. Moi, je n'y retourne pas.",
    donne: '12-Gauge Shells',
  })
  // The warden's `donne` cites these shells by name, so both spellings have to agree.
  lieu.pose('item', { kind: 'munitions', name: '12-Gauge Shells', qty: 2, si: '—', x: 22, y: 24 })
  lieu.pose('item', { kind: 'clé', name: 'Post Key', x: 20.3, y: 20 })
  // As wide as the map, 40, so that there is no way round. The key lies at y = 20, on the start's
  // side of it; beyond y = 18 it could not be reached.
  lieu.pose('trigger', {
    kind: 'barrage',
    requis: 'Post Key',
    x: 20,
    y: 18,
    w: 40,
    d: 1,
    texte: 'Dada : Pas sans la clé.',
  })
  lieu.pose('zone', { kind: 'danger', pts: coins(26, 22, 32, 28) })
  const cabane = lieu.pose('building', { ...CABANE, name: "Warden's Post", interior: DEDANS, x: 20, y: 10 })
  // 5, 10 is where `posteDedans` puts the same door. The cabin has to be posed first, since the
  // outer place is reckoned from it.
  const [x, y] = interiorToExterior(cabane, 5, 10)
  lieu.pose('door', { name: PORTE, x, y, rot: 0, width: 1, key: 'Post Key', to: DEDANS })
  lieu.semer('tree', 'pin', [
    [13, 12],
    [27, 8],
    [14, 22],
    [28, 16],
  ])
  return lieu.map
}

export function posteDedans(): MapDocument {
  const floor = 'f0'
  const lieu = new Chantier('interieur', {
    id: DEDANS,
    name: "Warden's Post",
    building: CABANE.id,
    parent: DEHORS,
    size: [10, 12],
    floors: [{ id: floor, name: 'Rez-de-chaussée', elevation: 0, height: 2.8 }],
  })
  // `floor` comes last, so it wins over one given in `fields`.
  const pose = (type: string, fields: Partial<MapItem>) => lieu.pose(type, { ...fields, floor })
  for (const [name, pts] of [
    ['Office', coins(2, 2, 8, 5.5)],
    ['Front Room', coins(2, 5.5, 8, 10)],
  ] as const) {
    pose('room', { name, kind: 'salon', floorMat: 'plancher', light: 'éclairée', height: 2.8, pts })
  }
  // The first corner is repeated to close the loop. Without it the west wall would be missing.
  pose('wall', { kind: 'mur porteur', thickness: 0.25, pts: [...coins(2, 2, 8, 10), [2, 2]] })
  pose('wall', {
    kind: 'cloison',
    thickness: 0.15,
    pts: [
      [2, 5.5],
      [8, 5.5],
    ],
  })
  pose('door', { name: PORTE, x: 5, y: 10, rot: 0, width: 1, to: DEHORS })
  // It takes the same key as the door outside, so one find opens both.
  pose('door', { name: 'Office Door', x: 5, y: 5.5, rot: 0, width: 1.1, key: 'Post Key' })
  pose('spawn', { x: 5, y: 8.5, rot: 0 })
  pose('furniture', { kind: 'table', x: 6.6, y: 8, rot: 90 })
  pose('item', {
    kind: 'document',
    name: "Warden's Log",
    x: 6.3,
    y: 8,
    texte:
      '18 octobre. Trois orignaux morts au gué, sans une blessure. Les corbeaux ne les touchent pas.|19 octobre. Ils ne sont plus au gué.',
  })
  pose('item', { kind: 'soin', name: 'First Aid Kit', x: 2.8, y: 9.2 })
  pose('item', { kind: 'arme', name: 'Remington 870 Shotgun', x: 7.2, y: 3 })
  pose('furniture', { kind: 'radio', x: 5, y: 2.5, rot: 180 })
  // Centred on 5, 3 and 1.5 deep, it reaches from 2.25 to 3.75 and takes in the radio at 2.5.
  pose('trigger', { kind: 'sauvegarde', name: 'Radio du poste', x: 5, y: 3, w: 1.5, d: 1.5 })
  return lieu.map
}
