// One control of the character editor's panel. It holds no value of its own: it is shown one, and reports changes.
import type { CharacterSpec } from '../../characters/types'
import { bouton, choix, el } from '../elements'
import { valeurA } from './fiche'
import type { PanelControl } from './onglets'

/** `commit` is false while a slider, a colour or a text is still moving. */
export type SurChangement = (path: string, valeur: unknown, commit: boolean) => void

export interface Controle {
  el: HTMLElement
  reset: HTMLButtonElement | null
  update(valeur: unknown, spec: CharacterSpec): void
}

/** What the kinds differ in. `cible` is what the label points at, `tete` stands beside the label. */
interface Corps extends Pick<Controle, 'update'> {
  el: HTMLElement
  cible?: HTMLElement
  tete?: HTMLElement[]
}
type Sorte<T> = PanelControl & { type: T }
type Envoi = (valeur: unknown, commit?: boolean) => void

const SEXES = [
  { value: 0, label: 'Homme' },
  { value: 1, label: 'Femme' },
]

let compte = 0

export function makeControl(def: PanelControl, onChange: SurChangement): Controle {
  const id = `ctl-${++compte}`
  if (def.type === 'action') {
    const agir = () => onChange('@action', def.action, true)
    const action = bouton(def.label, agir, { id, title: def.title ?? def.label })
    return {
      el: el('div', 'reglage', action, def.hint && el('p', 'aide', def.hint)),
      reset: null,
      update() {},
    }
  }
  const remettre = () => onChange('@reset', [def.path], true)
  const envoyer: Envoi = (valeur, commit = true) =>
    onChange(def.type === 'sex' ? '@sex' : def.path, valeur, commit)
  const corps = corpsDe(def, envoyer, remettre)
  const cible = corps.cible ?? corps.el
  cible.id = id
  if (corps.el.role) corps.el.ariaLabel = def.label
  const reset =
    def.type === 'sex'
      ? null
      : bouton('↺', remettre, {
          className: 'remise',
          title: 'Valeur par défaut',
          ariaLabel: `Remettre « ${def.label} » par défaut`,
        })
  const tete = el('div', 'tete', el('label', { htmlFor: id }, def.label), ...(corps.tete ?? []), reset)
  return { el: el('div', `reglage ${def.type}`, tete, corps.el), reset, update: corps.update }
}

/** A row of buttons of which one is chosen. */
export function radios<V>(options: readonly { value: V; label: string }[], surChoix: (valeur: V) => void) {
  const boutons = options.map(({ value, label }) => bouton(label, () => surChoix(value), { role: 'radio' }))
  return {
    el: el('div', { className: 'rangee', role: 'radiogroup' }, ...boutons),
    update(valeur: unknown): void {
      boutons.forEach((b, i) => {
        const choisi = String(options[i].value) === String(valeur)
        b.classList.toggle('actif', choisi)
        b.ariaChecked = String(choisi)
      })
    },
  }
}

function corpsDe(
  def: Exclude<PanelControl, { type: 'action' }>,
  envoyer: Envoi,
  remettre: () => void,
): Corps {
  switch (def.type) {
    case 'range':
      return glissiere(def, envoyer, remettre)
    case 'color':
      return nuancier(def, envoyer)
    case 'text':
      return saisie(def, envoyer)
    case 'buttons':
      return radios(def.options, envoyer)
    case 'sex': {
      const rangee = radios(SEXES, envoyer)
      return { el: rangee.el, update: valeur => rangee.update(Number(valeur) < 0.5 ? 0 : 1) }
    }
    case 'select': {
      const liste = choix(
        def.options.map(o => [o.value, o.label] as const),
        '',
        envoyer,
      )
      return { el: liste, update: valeur => (liste.value = String(valeur)) }
    }
    case 'toggle': {
      const boite = el('input', { type: 'checkbox', role: 'switch', onchange: () => envoyer(boite.checked) })
      return { el: boite, update: valeur => (boite.checked = Boolean(valeur)) }
    }
  }
}

function glissiere(def: Sorte<'range'>, envoyer: Envoi, remettre: () => void): Corps {
  const { min, max, step, fmt } = def
  const lue = el('output')
  let courante = min
  const curseur = el('input', {
    type: 'range',
    min: `${min}`,
    max: `${max}`,
    step: `${step}`,
    title: 'Double-clic : valeur par défaut',
    oninput: () => {
      lue.textContent = fmt(curseur.valueAsNumber)
      envoyer(curseur.valueAsNumber, false)
    },
    onchange: () => envoyer(curseur.valueAsNumber),
    ondblclick: remettre,
  })
  const tirer = () => {
    let tiree: number
    do tiree = min + Math.floor(Math.random() * (max - min + 1))
    while (tiree === courante && max > min)
    envoyer(tiree)
  }
  const de = def.dice
    ? [bouton('⚄ Autre', tirer, { title: 'Autre au hasard', ariaLabel: `${def.label} au hasard` })]
    : []
  return {
    el: curseur,
    tete: [lue, ...de],
    update(valeur) {
      courante = Number(valeur)
      curseur.value = `${courante}`
      lue.textContent = fmt(courante)
    },
  }
}

function saisie({ path, placeholder, maxLength, numeric }: Sorte<'text'>, envoyer: Envoi): Corps {
  const champ = el('input', {
    type: 'text',
    placeholder,
    maxLength,
    inputMode: numeric ? 'numeric' : 'text',
    oninput: () => {
      if (numeric) champ.value = champ.value.replace(/\D/g, '')
      envoyer(champ.value, false)
    },
    onchange: () => envoyer(champ.value),
  })
  champ.dataset.path = path
  return {
    el: champ,
    update(valeur) {
      if (document.activeElement !== champ) champ.value = String(valeur ?? '')
    },
  }
}

function nuancier({ palette, fallback }: Sorte<'color'>, envoyer: Envoi): Corps {
  const pastilles = palette.map(couleur => {
    const pastille = bouton('', () => envoyer(couleur), { className: 'pastille', title: couleur })
    pastille.style.background = couleur
    return pastille
  })
  const dialogue = el('input', {
    type: 'color',
    oninput: () => envoyer(dialogue.value, false),
    onchange: () => envoyer(dialogue.value),
  })
  const libre = el('label', { className: 'pastille libre', title: 'Couleur personnalisée' }, '+', dialogue)
  return {
    el: el('div', { className: 'rangee', role: 'group' }, ...pastilles, libre),
    cible: dialogue,
    update(valeur, spec) {
      const choisie = String(valeur ?? '').toLowerCase()
      const rang = palette.findIndex(couleur => couleur.toLowerCase() === choisie)
      for (const [i, pastille] of pastilles.entries()) pastille.ariaPressed = String(i === rang)
      dialogue.value = choisie || String((fallback && valeurA(spec, fallback)) || '#000000')
      libre.style.background = dialogue.value
      libre.classList.toggle('actif', choisie !== '' && rang < 0)
    },
  }
}
