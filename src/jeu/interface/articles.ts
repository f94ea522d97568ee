// What the inventory holds, as its squares and cards show it: guns, first aid, things, and papers.
import type { Object3D } from 'three'
import { inventoryModel, inventoryWeaponModel, itemIcon, weaponIcon } from '../../props/items'
import { WEAPON_INFO } from '../etat/chapitres'
import { translate } from '../etat/langue'
import { saveCurrentGame } from '../etat/partie'
import { DESCRIPTIONS } from '../recit/descriptions'
import type { InventoryEntry, Jeu, WeaponKey } from '../types'

/**
 * Used both for the sentence on the card and for the healing itself, so the promise and the effect
 * agree.
 */
const FIRST_AID_HEAL = 55
/**
 * Name and kind in the order `itemIcon` and `inventoryModel` take them. `as const` keeps it a
 * pair, which can be spread into their arguments.
 */
const TROUSSE = ['First Aid Kit', 'soin'] as const

export interface Article {
  label: string
  icone: string | null
  /** In the square's corner. */
  compte?: number
  titre: string
  texte: string
  /**
   * A function, so that a model is only made when somebody asks for it, not for every square of
   * the list.
   */
  modele(): Object3D | Promise<Object3D | null>
  /** Closes the inventory. */
  usage?: { label: string; possible: boolean; faire(): void }
}

/**
 * Labels, counts and texts are computed at the call and don't follow the game afterwards: after a
 * change, call this again. Weapons keep the order in which the player holds them.
 */
export function articles(jeu: Jeu): Record<'armes' | 'soins' | 'objets' | 'documents', Article[]> {
  const { armes, objets } = jeu.p
  // Every kind but these two falls among the things, including one added later.
  const estPapier = ({ sorte }: InventoryEntry) => sorte === 'document' || sorte === 'carte'
  return {
    armes: armes.map(cle => arme(jeu, cle)),
    soins: jeu.p.soins ? [trousse(jeu)] : [],
    objets: objets.filter(entree => !estPapier(entree)).map(objet),
    documents: objets.filter(estPapier).map(objet),
  }
}

function arme({ p }: Jeu, cle: WeaponKey): Article {
  const { touche, nom, munition } = WEAPON_INFO[cle]
  const n = p.munitions[cle]
  return {
    label: `${touche} · ${nom} — ${n} (${munition})`,
    icone: weaponIcon(cle),
    compte: n,
    titre: nom,
    texte: translate('Touche {touche}. Munitions : {n}.', { touche, n }),
    modele: () => inventoryWeaponModel(cle),
  }
}

function trousse(jeu: Jeu): Article {
  const { hp, max, dead } = jeu.P.life
  const n = jeu.p.soins
  const label = `${TROUSSE[0]} × ${n}`
  const effet = translate('rend {n} points, arrête le saignement', { n: FIRST_AID_HEAL })
  const reste = translate("Il t'en reste {n}. Santé : {hp} / {max}.", { n, hp: Math.round(hp), max })
  return {
    label,
    icone: itemIcon(...TROUSSE),
    titre: label,
    texte: `${effet}\n\n${reste}`,
    // Health is compared unrounded: at 99.6 of 100 the card reads 100 / 100, yet the kit can still
    // be used.
    modele: () => inventoryModel(...TROUSSE),
    usage: { label: translate('Utiliser'), possible: hp < max && !dead, faire: () => soigner(jeu) },
  }
}

/**
 * Checks neither the stock nor the health: it relies on `articles` listing the kit only while some
 * are left, and on `possible`. The health is capped, so 30 becomes 85 and 70 becomes 100 when the
 * maximum is 100. `p.vie` has to be copied from `life` before the save, or the saved game would
 * hold the old health with one kit fewer.
 */
function soigner({ p, P, son }: Jeu): void {
  const { life } = P
  p.soins--
  life.set(Math.min(life.max, life.hp + FIRST_AID_HEAL))
  p.vie = life.hp
  son.soin()
  saveCurrentGame(p)
  P.note(translate('Soigné ({hp} / {max})', { hp: Math.round(life.hp), max: life.max }))
}

/**
 * An entry's own text wins. An empty one gives way to the description filed under the untranslated
 * name, and failing that to a dash.
 */
function objet({ nom, sorte, texte }: InventoryEntry): Article {
  return {
    label: translate(nom),
    icone: itemIcon(nom, sorte),
    titre: translate(nom),
    texte: translate(texte || DESCRIPTIONS.get(nom)) || '—',
    modele: () => inventoryModel(nom, sorte),
  }
}
