// What Dada takes or is given: guns, rounds, first aid kits, and everything that goes into the inventory.
import { WEAPON_INFO, WEAPON_KEYS } from '../etat/chapitres'
import { translate } from '../etat/langue'
import { saveCurrentGame } from '../etat/partie'
import { bouton, gamepadActive } from '../interface/libelles'
import type { Jeu, StoryItem, WeaponKey } from '../types'
import { agir, geste } from './gestes'
import { dansLHistoire } from './presence'
import { itemText } from './texte-objet'

export function weaponOfName(name: string): WeaponKey | null {
  if (/870|shotgun|pompe/i.test(name)) return 'shotgun'
  if (/700|rifle|carabine/i.test(name)) return 'rifle'
  return /beretta|pistol/i.test(name) ? 'pistol' : null
}

export function ammoOfName(name: string): WeaponKey {
  if (/12|gauge|shell|calibre/i.test(name)) return 'shotgun'
  return /rifle|carabine/i.test(name) ? 'rifle' : 'pistol'
}

export const nomDe = ({ name, kind }: StoryItem) => name || kind || ''

export function prendre(jeu: Jeu, item: StoryItem): Promise<void> {
  return agir(jeu, geste(jeu, item), item.x, item.y, () => jeu.ajouter(item))
}

export function ajouter(jeu: Jeu, ...items: StoryItem[]): void {
  const { p, carte, taken } = jeu
  const pris = items.filter(({ id }) => !taken.has(id))
  if (!pris.length) return
  const recus = pris.map(item => ranger(jeu, item))
  for (const { id } of pris) taken.add(id)
  p.pris[carte] = [...(p.pris[carte] ?? []), ...pris.map(({ id }) => id)]
  montrerObjets(jeu)
  saveCurrentGame(p)
  jeu.P.note(
    recus.length > 1 ? translate('Pris : {objet}', { objet: recus.join(', ') }) : annonce(pris[0], recus[0]),
  )
}

/** What the player is told of a single thing. */
function annonce(item: StoryItem, objet: string): string {
  if (item.kind === 'munitions' || item.kind === 'soin') return objet
  if (item.kind !== 'arme') return translate('Pris : {objet}', { objet })
  const arme = weaponOfName(nomDe(item))
  return gamepadActive()
    ? translate("{objet} — {lb} / {rb} : changer d'arme", { objet, lb: bouton('lb'), rb: bouton('rb') })
    : translate('{objet} — touche {n}', { objet, n: arme ? WEAPON_INFO[arme].touche : '?' })
}

/** Puts it where its kind belongs, and answers what it is, with how many. */
function ranger(jeu: Jeu, item: StoryItem): string {
  const { p } = jeu
  const nom = nomDe(item)
  const objet = translate(nom)
  const n = Number(item.qty) || 1
  switch (item.kind) {
    case 'arme':
      rangerArme(jeu, weaponOfName(nom))
      return objet
    case 'munitions': {
      const arme = ammoOfName(nom)
      const cartouches = n * WEAPON_INFO[arme].boite
      p.munitions[arme] += cartouches
      return `${objet} (+${cartouches})`
    }
    case 'soin':
      p.soins += n
      return n > 1 ? `${objet} × ${n}` : objet
    default:
      p.objets.push({ nom, sorte: item.kind ?? '', texte: itemText(item), carte: jeu.carte })
      return objet
  }
}

function rangerArme(jeu: Jeu, arme: WeaponKey | null): void {
  if (!arme || jeu.p.armes.includes(arme)) return
  jeu.p.armes.push(arme)
  jeu.armsOwned()
}

/** A gift is an item of this map, present or not. */
export function donner(jeu: Jeu, names: string): void {
  const dons = new Set<StoryItem>()
  for (const nom of names.split(';').map(part => part.trim())) {
    const item =
      nom && jeu.items.find(item => item.name === nom && !jeu.taken.has(item.id) && !dons.has(item))
    if (item) dons.add(item)
  }
  jeu.ajouter(...dons)
  saveCurrentGame(jeu.p)
}

/** A marker shows while its item can be had. One sees it from other floors too. */
export function montrerObjets(jeu: Jeu): void {
  for (const item of jeu.items) {
    const visible = !jeu.taken.has(item.id) && dansLHistoire(jeu, item)
    for (const marker of jeu.markers.get(item.id) ?? []) marker.visible = visible
  }
}

/** The engine hangs all three guns on him. */
export function armsOwned({ P, p }: Jeu): void {
  for (const arme of WEAPON_KEYS) {
    const attache = P.state.mounts[arme]
    for (const piece of [attache?.group, attache?.strap]) if (piece) piece.visible = p.armes.includes(arme)
  }
  if (!p.armes.some(arme => arme === P.state.want)) P.weapon(WEAPON_INFO.pistol.touche)
}
