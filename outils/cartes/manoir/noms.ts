// What the manor's rooms know of each other: keys, supplies, and the moments of the story that others wait for.
import type { MapItem } from '../../../src/world/types'
import { montrer as montrerLa, pages } from '../distribution'
import type { Piece } from '../interieur'

export const PASSE = 'Passe de la gouvernante'
export const CLE_DES_TROPHEES = 'Trophy Room Key'
export const CERF = 'Stag Medallion'
export const BICHE = 'Doe Medallion'
export const CLE_DU_GRENIER = 'Clé du grenier'
export const CLE_DE_L_OBSERVATOIRE = 'Observatory Key'
export const RADIO_DU_FBI = 'FBI Radio'
export const CLE_DES_CELLULES = 'Cell Key'
export const CLE_DE_LA_CAVE = 'Cellar Key'
export const C4 = 'C4 Charges'

export const MASQUES = 'The Masks'
export const GARDE_MANGER = 'The Larder'
export const JO_ENLEVEE = 'Jo in the Library'
export const APPEL = 'The Camp Calls'
export const ATTAQUE = 'The Camp Attack'

/** The `si` of what is only ever given. */
export const DONNE = '—'
export const CH4 = { chapitre: '4' }
export const CH6 = { chapitre: '6' }

/** Mostly spent. Pistol rounds count one by one, shells and rifle rounds by the box. */
export const CHARGEUR = { kind: 'munitions', name: 'Chargeur 9 mm entamé', qty: 6 }
export const ENTAME = { ...CHARGEUR, qty: 3 }
export const BOITE = { kind: 'munitions', name: '9mm Ammo Box', qty: 12 }
export const CARTOUCHES = { kind: 'munitions', name: '12-Gauge Shells', qty: 1 }
export const BALLES = { kind: 'munitions', name: 'Rifle Rounds', qty: 1 }
export const TROUSSE = { kind: 'soin', name: 'First Aid Kit' }

export function cle(name: string, texte: string): Partial<MapItem> {
  return { kind: 'clé', name, texte, ...CH4 }
}

export function ecrit(name: string, ...textes: string[]): Partial<MapItem> {
  return { kind: 'document', name, texte: pages(...textes) }
}

/** `montre`, what a text speaks of: a place in the room, metres above its floor, and metres across. */
export function montrer(piece: Piece, u: number, v: number, haut: number, large?: number): string {
  return montrerLa(piece.en(u, v), haut, large)
}

/**
 * A shot wakes every group of its storey within 32 m, which is the whole house. So each group waits for a trigger
 * on the way to it, out of its sight. The masked who are to be caught unawares must `dort`: any others come alarmed.
 */
export function groupe(name: string, kind: string, behavior: string, si: string): Partial<MapItem> {
  return { name, kind, behavior, si, ...CH4 }
}

export const SECTE = 'secte (masqué)'
/** Moonlight is the one lamp that shows no source of its own. */
export const LUNE = { kind: 'lune par la fenêtre', color: '#8fa6d8', power: 1 }
/** The same in the colour of the candles that stand round it, for what must be seen. */
export const LUEUR = { ...LUNE, color: '#ffb060' }
