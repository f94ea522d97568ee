// The small pieces that every page of the workshop is made of, dressed by `atelier.css`. Texts enter as text.

/** What is falsy is left out, so a child can hang on a condition. */
export type Enfant = Node | string | false | null | undefined

export function el<K extends keyof HTMLElementTagNameMap>(
  balise: K,
  proprietes: string | Partial<HTMLElementTagNameMap[K]> = '',
  ...enfants: Enfant[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(balise)
  if (typeof proprietes !== 'string') Object.assign(element, proprietes)
  else if (proprietes) element.className = proprietes
  remplir(element, ...enfants)
  return element
}

export function remplir(element: Element, ...enfants: Enfant[]): void {
  element.replaceChildren(...enfants.filter((enfant): enfant is Node | string => Boolean(enfant)))
}

/** An element that the page's own markup holds. */
export function parId<E extends HTMLElement = HTMLElement>(id: string): E {
  const element = document.getElementById(id)
  if (!element) throw new Error(`élément « ${id} » absent de la page`)
  return element as E
}

export function bouton(
  texte: string,
  action: () => unknown,
  proprietes: Partial<HTMLButtonElement> = {},
): HTMLButtonElement {
  return el('button', { type: 'button', onclick: () => void action(), ...proprietes }, texte)
}

/** A control under its label. */
export const champ = (libelle: string, controle: HTMLElement): HTMLLabelElement =>
  el('label', 'champ', el('span', '', libelle), controle)

/** Options are values, or pairs of a value and its label. */
export function choix(
  options: readonly (string | readonly [string, string])[],
  valeur: string,
  surChoix?: (valeur: string) => unknown,
): HTMLSelectElement {
  const liste = el('select')
  remplirChoix(liste, options, valeur)
  if (surChoix) liste.onchange = () => void surChoix(liste.value)
  return liste
}

export function remplirChoix(
  liste: HTMLSelectElement,
  options: readonly (string | readonly [string, string])[],
  valeur: string,
): void {
  remplir(liste, ...options.map(o => (typeof o === 'string' ? new Option(o, o) : new Option(o[1], o[0]))))
  liste.value = valeur
}

export function coche(
  libelle: string,
  cochee: boolean,
  surChoix: (cochee: boolean) => unknown,
): HTMLLabelElement {
  const boite = el('input', { type: 'checkbox', checked: cochee })
  boite.onchange = () => void surChoix(boite.checked)
  return el('label', 'coche', boite, libelle)
}

/** A slider with its value beside its label. */
export function curseur(
  libelle: string,
  [min, max, pas]: readonly [min: number, max: number, pas: number],
  valeur: number,
  surValeur: (valeur: number) => unknown,
): HTMLLabelElement {
  const glissiere = el('input', { type: 'range', min: `${min}`, max: `${max}`, step: `${pas}` })
  glissiere.value = `${valeur}`
  const lue = el('output', '', glissiere.value)
  glissiere.oninput = () => {
    lue.textContent = glissiere.value
    surValeur(glissiere.valueAsNumber)
  }
  return el('label', 'champ', el('span', '', libelle, lue), glissiere)
}

/** Whether a key belongs to a control and not to the page's shortcuts. */
export const estSaisie = (cible: EventTarget | null): boolean =>
  cible instanceof Element &&
  cible.matches('textarea, select, input:not([type=checkbox], [type=range], [type=color], [type=file])')

export const dateCourte = (date: Date): string =>
  date.toLocaleString('fr-CA', { dateStyle: 'short', timeStyle: 'short' })

export const heure = (date: Date): string =>
  date.toLocaleTimeString('fr-CA', { hour: '2-digit', minute: '2-digit' })
