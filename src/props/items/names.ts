// From what a map or the game state calls an item to its key, its icon and the way to its model.

import { ITEM_BUILDERS } from './builders'
import type { ItemKey, ItemReference, WeaponId } from './types'

/**
 * Turns loose text, such as an item's name, its kind or a weapon id, into a reference saying how
 * its model is obtained: as a weapon, from a builder in code, or from a .glb file. The name and
 * kind tables are folded once at load with the same normalisation that lookups use, so both sides
 * must keep sharing it. A name is tried first and the kind only when that fails, and what matches
 * neither gives null. Icon paths follow from the key in the resolved reference.
 */
export const MODEL_FILE_KEYS: readonly ItemKey[] = ['c4-charges', 'detonator']

/**
 * Read both ways: from id to key in `weaponReference`, and from key to id through `WEAPON_OF_KEY`.
 * Two ids with one key would leave only the later id in the reversed map.
 */
const WEAPON_ITEM_KEYS: Record<WeaponId, ItemKey> = {
  pistol: 'beretta-92fs',
  shotgun: 'remington-870',
  rifle: 'remington-700',
}

/**
 * Several names may lead to one key, but two names that fold to the same text must not lead to
 * different keys, since the later entry would win silently.
 */
export const ITEM_NAMES: Record<string, ItemKey> = {
  "Sheriff's Star": 'sheriffs-star',
  "Kevin's Camcorder": 'kevins-camcorder',
  'FBI Radio': 'fbi-radio',
  'C4 Charges': 'c4-charges',
  Detonator: 'detonator',
  "Lionel's Truck Key": 'lionels-truck-key',
  'Federal Pass': 'federal-pass',
  'Ammo Truck Key': 'ammo-truck-key',
  'Trophy Room Key': 'trophy-room-key',
  'Stag Medallion': 'stag-medallion',
  'Doe Medallion': 'doe-medallion',
  'Cellar Key': 'cellar-key',
  'Observatory Key': 'observatory-key',
  'Cell Key': 'cell-key',
  'Star Seal': 'star-seal',
  "Deacon's House Key": 'deacons-house-key',
  "Trooper Dale's Notebook": 'trooper-dales-notebook',
  'Ashford Epitaph': 'ashford-epitaph',
  'FBI File: Crane (1993)': 'fbi-file-crane-1993',
  'Map of Elk Hollow': 'map-of-elk-hollow',
  'Preliminary Autopsy Report': 'preliminary-autopsy-report',
  '.30-30 Casing': '30-30-casing',
  'Torn Red Robe': 'torn-red-robe',
  'Ashford Family Journal (1891)': 'ashford-family-journal-1891',
  'Hymn of the Star': 'hymn-of-the-star',
  'The Rite of Baptism': 'the-rite-of-baptism',
  "Crane's Journal": 'cranes-journal',
  'Painting: The Fall': 'painting-the-fall',
  'The Book of Wormwood': 'the-book-of-wormwood',
  "A Follower's Diary": 'a-followers-diary',
  'Beretta 92FS': 'beretta-92fs',
  'Remington 870': 'remington-870',
  'Remington 870 Shotgun': 'remington-870',
  'Remington 700': 'remington-700',
  'Remington 700 Scoped Rifle': 'remington-700',
  '9mm Ammo Box': '9mm-ammo-box',
  '9 mm': '9mm-ammo-box',
  '9mm Magazine': '9mm-magazine',
  'Chargeur 9 mm entamé': '9mm-magazine',
  'Casquette et chargeur de Jo': 'jos-cap',
  '12-Gauge Shells': '12-gauge-shells',
  'calibre 12': '12-gauge-shells',
  '12-gauge': '12-gauge-shells',
  'Rifle Rounds': 'rifle-rounds',
  carabine: 'rifle-rounds',
  'First Aid Kit': 'first-aid-kit',
}

/** What stands in for an item of a kind that has no model of its own. */
const ITEM_KIND_KEYS: Record<string, ItemKey> = {
  clé: 'generique-cle',
  document: 'generique-document',
  carte: 'generique-document',
  munitions: 'generique-munitions',
  soin: 'generique-soin',
  'objet de quête': 'generique-objet',
  objet: 'generique-objet',
  autre: 'generique-objet',
  arme: 'generique-objet',
}

/**
 * Joins the same three sources that `referenceForKey` recognises. A key present in two of them
 * would be listed twice.
 */
export const ITEM_KEYS: readonly ItemKey[] = [
  ...ITEM_BUILDERS.keys(),
  ...MODEL_FILE_KEYS,
  ...Object.values(WEAPON_ITEM_KEYS),
]

const KEY_OF_NAME = folded(ITEM_NAMES)
const KEY_OF_KIND = folded(ITEM_KIND_KEYS)
const WEAPON_OF_KEY = new Map(Object.entries(WEAPON_ITEM_KEYS).map(([id, key]) => [key, id as WeaponId]))

/** Names and kinds come from maps and saved games, where they may be missing. */
export type Given = string | null | undefined

/** Without case, accents, apostrophes or punctuation. */
export function normaliseItemName(name: Given): string {
  // The order matters. NFD splits "é" into "e" and a mark that the next step drops; otherwise the
  // letter would turn into a space. Apostrophes go before other punctuation so that "Deacon's
  // House Key" gives "deacons house key" and not "deacon s house key". A missing name gives empty
  // text.
  return String(name ?? '')
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/['’]/g, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
}

/**
 * An unknown name with the kind "clé" ends at `generique-cle`; a known name ignores its kind.
 */
export function resolveItem(name: Given, kind?: Given): ItemReference | null {
  return referenceForKey(KEY_OF_NAME.get(normaliseItemName(name))) ?? referenceForKind(kind)
}

/**
 * Expects an exact key, without folding: "c4-charges" gives `./objets3d/c4-charges.glb`, "C4
 * Charges" gives null. Weapons are tested first, so a weapon key that also had a builder would
 * still come back as a weapon.
 */
export function referenceForKey(cle: Given): ItemReference | null {
  if (!cle) return null
  const arme = WEAPON_OF_KEY.get(cle)
  if (arme) return { cle, arme }
  if (ITEM_BUILDERS.has(cle)) return { cle, code: cle }
  return MODEL_FILE_KEYS.includes(cle) ? { cle, url: `./objets3d/${cle}.glb` } : null
}

export function referenceForKind(kind: Given): ItemReference | null {
  return referenceForKey(KEY_OF_KIND.get(normaliseItemName(kind)))
}

/**
 * The own-property test keeps inherited names such as "constructor" from passing as weapon ids.
 * Case counts: "Pistol" gives null.
 */
export function weaponReference(id: Given): ItemReference | null {
  return id && Object.hasOwn(WEAPON_ITEM_KEYS, id) ? referenceForKey(WEAPON_ITEM_KEYS[id as WeaponId]) : null
}

function iconPath(key: Given): string | null {
  return key ? `./objets/${key}.png` : null
}

export function itemIcon(name: Given, kind?: Given): string | null {
  return iconPath(resolveItem(name, kind)?.cle)
}

export function weaponIcon(id: Given): string | null {
  return iconPath(weaponReference(id)?.cle)
}

function folded(table: Record<string, ItemKey>): Map<string, ItemKey> {
  return new Map(Object.entries(table).map(([name, key]) => [normaliseItemName(name), key]))
}
