// The pad in a menu: it moves the page's own focus from button to button, and presses them.
import { translate } from '../etat/langue'
import { commandesDe } from '../interface/fleches'
import { touche } from './doublure'
import { type Direction, PAD_DIRECTIONS } from './manette-lecture'

/** A step aside counts this many times a step ahead; pixels within which nothing lies ahead. */
const DE_COTE = 3
const MEME_RANG = 2
/** Pixels that a step scrolls the page of licences. */
const DEFILEMENT = 80

export class Curseur {
  private marque: Element | null = null
  /** What had the focus last, in each kind of menu. */
  private readonly memo = new Map<string, HTMLElement>()

  garderFocus(zone: Element, contexte: string): void {
    const ici = focusDans(zone)
    if (ici) this.memo.set(contexte, ici)
    else {
      const commandes = commandesDe(zone)
      ;(commandes.find(commande => commande === this.memo.get(contexte)) ?? commandes[0])?.focus()
    }
  }

  /** The page draws no ring round a focus that neither mouse nor keyboard has moved. */
  marquer(zone: Element | null): void {
    const ici = zone && focusDans(zone)
    if (ici === this.marque) return
    this.marque?.classList.remove('man-choisi')
    ici?.classList.add('man-choisi')
    this.marque = ici
  }
}

export function naviguer(zone: Element, direction: Direction): void {
  const commandes = commandesDe(zone)
  const ici = commandes.find(commande => commande === document.activeElement)
  const [dx, dy] = PAD_DIRECTIONS[direction]
  zone.querySelector('iframe')?.contentWindow?.scrollBy(0, dy * DEFILEMENT)
  if (!ici) commandes[0]?.focus()
  else if (!(ici instanceof HTMLInputElement && dx && glisser(ici, dx)))
    (voisine(ici, commandes, dx, dy) ?? (dy ? autreBout(ici, commandes, dy) : null))?.focus()
}

export function choisir(zone: Element): void {
  const ici = focusDans(zone)
  if (ici instanceof HTMLButtonElement) ici.click()
  else if (!ici) commandesDe(zone)[0]?.focus()
}

export function retour(zone: Element): void {
  const sorties = [translate('Retour'), translate('Fermer'), translate('Reprendre')]
  const sortie = commandesDe(zone, 'button').find(button => sorties.includes(button.textContent.trim()))
  if (sortie) sortie.click()
  else touche('Escape')
}

/** The inventory's next tab, or the next page of the thing that is being read. */
export function onglet(inventaire: Element, sens: number): void {
  if (inventaire.querySelector('.fiche:not([hidden])')) {
    touche(sens > 0 ? 'ArrowRight' : 'ArrowLeft')
    return
  }
  const onglets = commandesDe(inventaire, '.onglets button')
  const voisin = onglets[onglets.findIndex(({ classList }) => classList.contains('on')) + sens]
  if (!voisin) return
  voisin.click()
  ;(commandesDe(inventaire, '.carre')[0] ?? voisin).focus()
}

function focusDans(zone: Element): HTMLElement | null {
  const ici = document.activeElement
  return ici instanceof HTMLElement && ici !== zone && zone.contains(ici) ? ici : null
}

/** False at its end. */
function glisser(curseur: HTMLInputElement, sens: number): boolean {
  const avant = curseur.value
  curseur.stepUp(sens)
  if (curseur.value === avant) return false
  for (const type of ['input', 'change']) curseur.dispatchEvent(new Event(type, { bubbles: true }))
  return true
}

function voisine(
  ici: HTMLElement,
  commandes: HTMLElement[],
  dx: number,
  dy: number,
): HTMLElement | undefined {
  const depart = centre(ici)
  return commandes
    .map(commande => {
      const { x, y } = centre(commande)
      const devant = (x - depart.x) * dx + (y - depart.y) * dy
      return {
        commande,
        devant,
        cout: devant + DE_COTE * Math.abs((x - depart.x) * dy - (y - depart.y) * dx),
      }
    })
    .filter(({ devant }) => devant > MEME_RANG)
    .sort((a, b) => a.cout - b.cout)[0]?.commande
}

/** Past the end of a column comes its other end. */
function autreBout(ici: HTMLElement, commandes: HTMLElement[], dy: number): HTMLElement | undefined {
  const depart = centre(ici)
  return commandes
    .filter(
      commande =>
        Math.abs(centre(commande).x - depart.x) <= Math.max(commande.offsetWidth, ici.offsetWidth) / 2,
    )
    .sort((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)
    .at(dy > 0 ? 0 : -1)
}

function centre(element: Element): { x: number; y: number } {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  return { x: (left + right) / 2, y: (top + bottom) / 2 }
}
