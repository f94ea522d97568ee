// The arrow keys in a menu. The game takes Tab for the inventory, so they are the keyboard's only way around.

/** Pixels within which two controls stand on one row. */
const MEME_RANG = 4

const SENS: ReadonlyMap<string, number> = new Map([
  ['arrowleft', -1],
  ['arrowright', 1],
  ['arrowup', -1],
  ['arrowdown', 1],
])

/** The controls in `panel` that show and can be used. */
export function commandesDe(panel: Element, selector = 'button, input'): HTMLElement[] {
  const toutes = [...panel.querySelectorAll<HTMLButtonElement>(selector)]
  return toutes.filter(commande => !commande.disabled && commande.offsetParent)
}

/** Moves the focus among `commandes`, or the slider that has it. False for a key that is no arrow. */
export function suivreFleche(key: string, commandes: HTMLElement[], premiere = commandes[0]): boolean {
  const sens = SENS.get(key)
  if (!sens) return false
  const ici = commandes.find(commande => commande === document.activeElement)
  if (!ici) premiere?.focus()
  else if (key === 'arrowup' || key === 'arrowdown') rangVoisin(ici, commandes, sens)?.focus()
  else if (ici instanceof HTMLInputElement) glisser(ici, sens)
  else commandes[commandes.indexOf(ici) + sens]?.focus()
  return true
}

function glisser(curseur: HTMLInputElement, sens: number): void {
  curseur.stepUp(sens)
  curseur.dispatchEvent(new Event('input', { bubbles: true }))
}

/** In the next row above or below, the control that is most in line. */
function rangVoisin(ici: HTMLElement, commandes: HTMLElement[], sens: number): HTMLElement | undefined {
  const depart = ici.getBoundingClientRect()
  const plusLoin = commandes
    .map(commande => {
      const { top, left, right } = commande.getBoundingClientRect()
      return {
        commande,
        loin: (top - depart.top) * sens,
        ecart: Math.abs(left + right - depart.left - depart.right),
      }
    })
    .filter(({ loin }) => loin > MEME_RANG)
  const rang = Math.min(...plusLoin.map(({ loin }) => loin)) + MEME_RANG
  return plusLoin.filter(({ loin }) => loin <= rang).sort((a, b) => a.ecart - b.ecart)[0]?.commande
}
