// How a room looks, told from its name, kind, floor material and storey. The dressing, the hang height and the
// footsteps read it, so it imports no code.

import type { MapItem } from '../../world/types'

export type FloorKind =
  'parquet' | 'marbre' | 'dalles' | 'moquette' | 'cuisine' | 'ciment' | 'planches' | 'terre'
export type Wallpaper = 'damas vert' | 'damas bordeaux' | 'rayures' | 'feuillage' | 'bleu nuit'
export type WallSkin = Wallpaper | 'pierre' | 'planches'
export type Ceiling =
  'caissons' | 'plâtre' | 'poutres' | 'verrière' | 'voûte' | 'coupole' | 'cave' | 'charpente'

export interface RoomStyle {
  floor: FloorKind
  wall: WallSkin | 'boiserie'
  /** Top of the wainscot in metres; 0 is none, `plein` goes up to the cornice. */
  wains: number | 'plein'
  /** Wood of the panels and trims. */
  tone?: string
  ceil: Ceiling
  drape?: string | null
  /** Height of the sconces. */
  sconce?: number
  noSconce?: boolean
  /** The roof is open over each patched-hole marker in the room. */
  breach?: boolean
}

export const DEFAULT_TONE = '#3a2416'
/** Storeys under this are cellars. */
export const CELLAR_LEVEL = -0.5

export const MANOR_DIMENSIONS = {
  /** Skirting. */
  base: 0.2,
  /** Dado rail. */
  rail: 0.06,
  cornice: 0.4,
  /** From the room's top down to the ceiling's underside. */
  slab: 0.17,
  /** Casing round an opening. */
  case: 0.12,
  /** From one sconce to the next. */
  sconce: 3.6,
} as const

// biome-ignore format: one room a line
export const ROOM_STYLES: Readonly<Record<string, Readonly<RoomStyle>>> = {
  'Great Hall': { floor: 'marbre', wall: 'pierre', wains: 1.5, tone: '#3a2416', ceil: 'caissons', drape: '#5a1414', sconce: 2.6 },
  Rotunda: { floor: 'parquet', wall: 'bleu nuit', wains: 1.1, tone: '#2e1c12', ceil: 'plâtre', drape: '#1e2a44' },
  'Dining Hall': { floor: 'parquet', wall: 'damas bordeaux', wains: 1.2, tone: '#3a2014', ceil: 'caissons', drape: '#5a1414' },
  Kitchen: { floor: 'cuisine', wall: 'pierre', wains: 0, ceil: 'poutres', drape: null },
  "Servants' Hall": { floor: 'planches', wall: 'rayures', wains: 1, tone: '#4a3424', ceil: 'poutres', drape: '#4a4a3a' },
  'Service Stairwell': { floor: 'dalles', wall: 'pierre', wains: 0, ceil: 'plâtre', drape: null },
  Conservatory: { floor: 'ciment', wall: 'feuillage', wains: 0.9, tone: '#3a3024', ceil: 'verrière', drape: '#2a3a2a' },
  'Chapel of the Star': { floor: 'dalles', wall: 'pierre', wains: 0, ceil: 'voûte', drape: '#5a1010' },
  'Trophy Room': { floor: 'parquet', wall: 'boiserie', wains: 'plein', tone: '#3a2010', ceil: 'poutres', drape: '#3a2a14', sconce: 2.4 },
  'Music Room': { floor: 'parquet', wall: 'rayures', wains: 1.1, tone: '#3a2416', ceil: 'plâtre', drape: '#6a4a1a' },
  Library: { floor: 'moquette', wall: 'damas vert', wains: 1.2, tone: '#2e1a10', ceil: 'caissons', drape: '#1e3a26' },
  'Hall of Visions': { floor: 'parquet', wall: 'bleu nuit', wains: 1, tone: '#2a1810', ceil: 'plâtre', drape: '#5a1010' },
  "Crane's Study": { floor: 'moquette', wall: 'damas bordeaux', wains: 1.2, tone: '#2a160c', ceil: 'caissons', drape: '#4a0e0e' },
  Infirmary: { floor: 'cuisine', wall: 'rayures', wains: 1.2, tone: '#c8c2b0', ceil: 'plâtre', drape: '#8a8676', sconce: 2.2 },
  'Dormitory of the Faithful': { floor: 'planches', wall: 'rayures', wains: 0, ceil: 'poutres', drape: '#3a3a30', noSconce: true },
  Observatory: { floor: 'parquet', wall: 'pierre', wains: 1, tone: '#2a1a10', ceil: 'coupole', drape: null },
}

const ROOM_KIND_SURFACES = new Map<string | undefined, [FloorKind, WallSkin]>([
  ['hall', ['marbre', 'pierre']],
  ['salon', ['parquet', 'damas bordeaux']],
  ['cuisine', ['cuisine', 'pierre']],
  ['couloir', ['planches', 'rayures']],
  ['chambre', ['parquet', 'feuillage']],
  ['bureau', ['moquette', 'damas vert']],
  ['chapelle', ['dalles', 'pierre']],
  ['salle de bain', ['cuisine', 'rayures']],
])

const FLOOR_MATERIAL_KINDS = new Map<string | undefined, FloorKind>([
  ['plancher', 'parquet'],
  ['carrelage', 'cuisine'],
  ['tapis', 'moquette'],
  ['béton', 'dalles'],
  ['terre battue', 'terre'],
  ['pierre', 'dalles'],
])

export function roomStyle(
  room: Pick<MapItem, 'name' | 'kind' | 'floorMat'>,
  { elevation }: { elevation: number },
): Readonly<RoomStyle> {
  const { kind } = room
  const name = room.name ?? ''
  if (Object.hasOwn(ROOM_STYLES, name)) return ROOM_STYLES[name]

  const laid = FLOOR_MATERIAL_KINDS.get(room.floorMat)
  if (elevation < CELLAR_LEVEL) {
    const floor = laid === 'terre' ? laid : 'dalles'
    return { floor, wall: 'pierre', wains: 0, ceil: 'cave', drape: null, sconce: 2.3 }
  }
  if (kind === 'grenier' || /attic|observatory stair/i.test(name)) {
    const breach = /breach/i.test(name)
    return {
      floor: 'planches',
      wall: 'planches',
      wains: 0,
      ceil: 'charpente',
      drape: null,
      noSconce: true,
      breach,
    }
  }
  const [floor, wall] = ROOM_KIND_SURFACES.get(kind) ?? [laid ?? 'parquet', 'rayures']
  return {
    floor: laid === 'moquette' ? laid : floor,
    wall,
    wains: wall === 'pierre' ? 0 : 1.1,
    tone: DEFAULT_TONE,
    ceil: kind === 'couloir' ? 'plâtre' : 'caissons',
    drape: '#5a1a14',
  }
}
