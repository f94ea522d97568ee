// The small things laid over the picture: messages, the loading text, the question at a door, the keys' help.

import { clamp } from '../../shared/maths'
import type { MapDocument } from '../../world/types'
import { bouton, el, parId, remplir } from '../elements'
import { estInterieur } from './etat'
import type { Mode, ViewerState } from './types'

/** Pixels kept between a box and the window's edge. */
export const BORD = 8

/** The names of keys stand between stars. */
const AIDE: Record<Mode, string[]> = {
  walk: [
    '*ZQSD / WASD* marcher',
    '*Maj* courir',
    '*clic droit glissé* tourner la caméra (*M* souris verrouillée)',
    '*molette* distance',
    '*E* entrer / sortir',
    '*N* note au curseur',
    '*L* notes',
    '*V* vue libre',
    '*R* recharger',
  ],
  fly: [
    '*ZQSD / WASD* avancer',
    '*Espace / E* monter',
    '*C* descendre',
    '*clic droit glissé* regarder (*M* souris verrouillée)',
    '*Maj* vite',
    '*molette* vitesse',
    '*N* note au curseur',
    '*L* notes',
    '*V* personnage',
    '*clic* porte, bâtiment, épingle',
    '*R* recharger',
  ],
}
const AIDE_DEDANS = ['*X* murs bas', '*Pg↑ Pg↓* étage']

/**
 * Shared by all messages. Were the old timer not cleared, a message shown 3000 ms after another of
 * 3200 ms would vanish after 200 ms.
 */
let finDuMessage = 0

export function showFlash(text: string, ms = 3200): void {
  const boite = parId('flash')
  boite.textContent = text
  boite.hidden = false
  clearTimeout(finDuMessage)
  finDuMessage = window.setTimeout(() => (boite.hidden = true), ms)
}

/** Null takes it away. */
export function montrerAttente(texte: string | null): void {
  Object.assign(parId('loading'), { textContent: texte, hidden: !texte })
}

/**
 * No label hides the hint. The box is refilled only when its text differs, so the comparison must
 * spell exactly what `remplir` puts there: the bold E followed by the rest.
 */
export function montrerPorte(label?: string): void {
  const boite = parId('hint')
  boite.hidden = !label
  if (label && boite.textContent !== `E : ${label}`) remplir(boite, el('b', '', 'E'), ` : ${label}`)
}

/** Shows a box with its top left corner there, or as near as the window allows. */
export function poserBoite(boite: HTMLElement, x: number, y: number): void {
  // Shown before it is measured: a hidden box has no width or height to clamp with.
  boite.hidden = false
  // In a window 1000 wide, a box of 300 asked for at 900 lands at 1000 - 300 - 8 = 692. The inner
  // `Math.max` keeps the upper bound from falling below `BORD` when the box is wider than the
  // window.
  boite.style.left = `${clamp(x, BORD, Math.max(BORD, innerWidth - boite.offsetWidth - BORD))}px`
  boite.style.top = `${clamp(y, BORD, Math.max(BORD, innerHeight - boite.offsetHeight - BORD))}px`
}

export function askConfirm(text: string, okLabel: string, onOk: () => unknown, x: number, y: number): void {
  const boite = parId('ask')
  // Closes first, so that `onOk` may ask a further question in the same box without having it shut
  // at once.
  const accepter = () => {
    closeAsk()
    onOk()
  }
  remplir(
    boite,
    el('p', '', text),
    el('div', 'rangee', bouton(okLabel, accepter, { className: 'principal' }), bouton('Annuler', closeAsk)),
  )
  poserBoite(boite, x + 12, y - 10)
}

export function closeAsk(): void {
  parId('ask').hidden = true
}

export function renderHelp({ help, mode, map }: ViewerState): void {
  const ligne = parId('help')
  const conseils = [...AIDE[mode], ...(estInterieur(map) ? AIDE_DEDANS : []), '*H* aide']
  // Stars come in pairs: '*E* entrer' splits into '', 'E' and ' entrer', and the pieces of odd
  // rank are the bold ones.
  const enGras = (conseil: string) => conseil.split('*').map((bout, i) => (i % 2 ? el('b', '', bout) : bout))
  ligne.hidden = !help
  remplir(ligne, ...conseils.flatMap((conseil, i) => [i > 0 && ' — ', el('span', '', ...enGras(conseil))]))
}

/** Header, links, title and address name the open map. */
export function titrer(map: MapDocument, id: string): void {
  const nom = map.name || id
  const requete = `?carte=${encodeURIComponent(id)}`
  const genre = estInterieur(map) ? 'Intérieur' : 'Extérieur'
  parId('name').textContent = nom
  parId('kind').textContent = map.evenement ? 'Événement' : genre
  parId('back').hidden = !map.parent
  parId<HTMLAnchorElement>('edit2d').href = `carte.html${requete}`
  parId<HTMLAnchorElement>('play').href = `player.html${requete}`
  document.title = `Vantorel · ${nom} (3D)`
  // Replaces the address without adding a history entry. The whole query goes, so a `perso` given
  // at the start is no longer in it after this.
  history.replaceState(null, '', requete)
}

/**
 * Leaving out `allume` also takes the lit look away from a button that had it.
 */
export function libeller(id: string, texte: string, allume = false): void {
  const touche = parId(id)
  touche.textContent = texte
  touche.classList.toggle('actif', allume)
}

export function basculerNotes(): void {
  const panneau = parId('notes')
  panneau.hidden = !panneau.hidden
}
