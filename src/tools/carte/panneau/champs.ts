// One control of the property panel, made from a field's descriptor. One visit of a control is one undo step.
import type { FieldDescriptor, MapItem } from '../../../world/types'
import { bouton, champ, choix, el } from '../../elements'
import { commitChange, snapshotMap } from '../document'
import { etat } from '../etat'
import { openInterior } from '../projet/creation'

export type Valeur = string | number | null
type Controle = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

const INVITE = "Ce qu'on y voit, ce qu'on y trouve, l'ambiance…"

/** Without a setter, the value goes into the target's field as it is. */
export function fieldControl(
  descripteur: FieldDescriptor,
  cible: object,
  poser: (valeur: Valeur) => void = valeur => Object.assign(cible, { [descripteur.key]: valeur }),
): HTMLElement {
  const { key, label, type } = descripteur
  if (type === 'interior') {
    const batiment = cible as MapItem
    const touche = bouton(batiment.interior ? "Ouvrir l'intérieur →" : "Créer l'intérieur", () =>
      openInterior(batiment),
    )
    return el('div', 'champ', el('span', '', label), touche)
  }
  const controle = controleDe(descripteur, String((cible as Record<string, unknown>)[key] ?? ''))
  controle.name = key
  const auChoix = type === 'select' || type === 'floor' || type === 'color'
  parVisite(controle, auChoix ? 'change' : 'input', () => poser(valeurLue(type, controle.value)))
  return champ(label, controle)
}

export function parVisite(controle: Controle, signal: 'change' | 'input', changer: () => void): void {
  let entamee = false
  controle.addEventListener(signal, () => {
    if (!entamee) snapshotMap()
    entamee = true
    changer()
    commitChange(false)
  })
  controle.addEventListener('blur', () => {
    entamee = false
  })
}

function valeurLue(type: FieldDescriptor['type'], texte: string): Valeur {
  if (type === 'number') return texte === '' ? null : Number(texte)
  return type === 'floor' ? texte || null : texte
}

function controleDe({ type, options = [], step, min }: FieldDescriptor, value: string): Controle {
  if (type === 'textarea') return el('textarea', { rows: 5, placeholder: INVITE, value })
  // A file may hold a value that the list doesn't offer: it shows, and stays until another is chosen.
  if (type === 'select') return choix(options.includes(value) ? options : [value, ...options], value)
  if (type === 'floor')
    return choix([['', '—'], ...(etat.map.floors ?? []).map(f => [f.id, f.name] as const)], value)
  const saisie = el('input', { type, value })
  if (step !== undefined) saisie.step = `${step}`
  if (min !== undefined) saisie.min = `${min}`
  return saisie
}
