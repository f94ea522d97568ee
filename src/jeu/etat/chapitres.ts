// The six chapters, Dada's three guns, and what he carries when a game starts at a chapter.
import type { Chapter, FactKey, WeaponKey } from '../types'
import { translate } from './langue'

export const CHAPTERS: readonly Chapter[] = [
  { n: 1, nom: 'The Fall', carte: 'ext-v3ts4y--the-fall' },
  { n: 2, nom: 'The Feds', carte: 'ext-v3ts4y--scientists-on-site' },
  { n: 3, nom: 'Elk Hollow', carte: 'ext-elk-hollow' },
  { n: 4, nom: 'Zidozaz Uvere', carte: 'int-ashford-manor' },
  { n: 5, nom: 'Camp Overrun', carte: 'ext-v3ts4y--camp-overrun' },
  { n: 6, nom: 'The Heart', carte: 'ext-elk-hollow--the-baptism' },
]

export const chapterByNumber = (n: number): Chapter => CHAPTERS.find(row => row.n === n) ?? CHAPTERS[0]

const VILLAGE = ['ext-elk-hollow', 'int-meeting-hall', 'int-deacons-house', 'int-ashford-manor']
/** Where doors lead from a chapter's own map. */
const ALENTOURS: Readonly<Record<number, readonly string[]>> = {
  3: VILLAGE,
  4: VILLAGE,
  6: ['int-ashford-manor'],
}
/** Where the last ending's epilogue plays, in the middle of another chapter's story. */
const CRATERE = 'ext-v3ts4y--camp-overrun'

/** What a map's id looks like. */
export const ID_CARTE = /^[A-Za-z0-9_-]{1,80}$/
/** Every chapter's maps, and the bare places that its events change. */
const DU_RECIT: ReadonlySet<string> = new Set([
  ...CHAPTERS.flatMap(({ carte }) => [carte, carte.split('--')[0]]),
  ...Object.values(ALENTOURS).flat(),
])

/** An author's own map, or a trial: it stands in every chapter, and may be gone by the next visit. */
export const horsRecit = (carte: string): boolean => ID_CARTE.test(carte) && !DU_RECIT.has(carte)

/** Whether Dada can be there in chapter `n`. */
export function carteDuChapitre(n: number, carte: string): boolean {
  return carte === chapterByNumber(n).carte || !!ALENTOURS[n]?.includes(carte) || horsRecit(carte)
}

/** The map of a record that names `carte`: another one when the record can't be there. */
export function carteSure(n: number, carte: unknown, finale?: { etape: string }): string {
  if (finale?.etape === 'cratere' || (finale?.etape === 'generique' && carte === CRATERE)) return CRATERE
  return typeof carte === 'string' && carteDuChapitre(n, carte) ? carte : chapterByNumber(n).carte
}

export interface WeaponInfo {
  /** The number key that draws it. */
  touche: number
  nom: string
  readonly munition: string
  /** Rounds in one box. */
  boite: number
}

export const WEAPON_INFO: Readonly<Record<WeaponKey, WeaponInfo>> = {
  pistol: { touche: 1, nom: 'Beretta 92FS', munition: '9 mm', boite: 1 },
  rifle: {
    touche: 3,
    nom: 'Remington 700',
    get munition() {
      return translate('carabine')
    },
    boite: 5,
  },
  shotgun: {
    touche: 4,
    nom: 'Remington 870',
    get munition() {
      return translate('calibre 12')
    },
    boite: 8,
  },
}

export const WEAPON_KEYS = Object.keys(WEAPON_INFO) as WeaponKey[]
export const isWeapon = (key: string): key is WeaponKey => Object.hasOwn(WEAPON_INFO, key)

export interface StartingKit {
  armes: WeaponKey[]
  munitions: Partial<Record<WeaponKey, number>>
  soins: number
  objets: [nom: string, sorte: string][]
  faits?: FactKey[]
}

const QUETE = 'objet de quête'

export const STARTING_KITS: Readonly<Record<number, StartingKit>> = {
  1: { armes: ['pistol'], munitions: { pistol: 15 }, soins: 0, objets: [] },
  2: {
    armes: ['pistol'],
    munitions: { pistol: 30 },
    soins: 1,
    objets: [
      ["Kevin's Camcorder", QUETE],
      ["Lionel's Truck Key", 'clé'],
    ],
  },
  3: {
    armes: ['pistol', 'shotgun'],
    munitions: { pistol: 45, shotgun: 16 },
    soins: 2,
    objets: [
      ['Federal Pass', QUETE],
      ['FBI File: Crane (1993)', 'document'],
      ['Map of Elk Hollow', QUETE],
      ['Preliminary Autopsy Report', 'document'],
    ],
  },
  4: {
    armes: ['pistol', 'shotgun', 'rifle'],
    munitions: { pistol: 100, shotgun: 36, rifle: 14 },
    soins: 2,
    objets: [
      ['Map of Elk Hollow', QUETE],
      ["Deacon's House Key", 'clé'],
      ['Star Seal', 'clé'],
      ['The Book of Wormwood', 'document'],
    ],
  },
  5: {
    armes: ['pistol', 'shotgun', 'rifle'],
    munitions: { pistol: 105, shotgun: 16, rifle: 30 },
    soins: 2,
    objets: [
      ['Star Seal', 'clé'],
      ['FBI Radio', QUETE],
      ['Cell Key', 'clé'],
    ],
  },
  6: {
    armes: ['pistol', 'shotgun', 'rifle'],
    munitions: { pistol: 120, shotgun: 22, rifle: 36 },
    soins: 3,
    objets: [
      ['Star Seal', 'clé'],
      ['FBI Radio', QUETE],
      ['Cell Key', 'clé'],
      ['Ammo Truck Key', 'clé'],
      ['Cellar Key', 'clé'],
      ['C4 Charges', QUETE],
      ['Detonator', QUETE],
    ],
    // Jo was taken in the library, and the camp has fallen.
    faits: ['int-ashford-manor:tri-yhkr4xq', 'ext-v3ts4y--camp-overrun:tri-fw48yy6'],
  },
}
