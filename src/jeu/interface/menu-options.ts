// The options menu of the pause menu and the title screen. Every change is stored, and heard by the page, at once.
import { translate } from '../etat/langue'
import { inMobileApp, readOptions, writeOptions } from '../etat/options'
import type { GameOptions, Language } from '../types'
import { bloc, makeElement, touche } from './elements'
import { setFullscreen } from './fenetre'
import { openPrivacyFrame, privacyLabel } from './mentions'

/**
 * Each language is named in itself, whatever the current one, so that its readers can find it.
 */
const LANGUES: readonly [Language, string][] = [
  ['en', 'English'],
  ['fr', 'Français'],
]

/**
 * Stored as a fraction, shown as a percentage: 0.35 is 35 on the slider.
 */
type Niveau = 'musique' | 'ambiance' | 'effets' | 'luminosite'
type Bascule = 'pixels' | 'tramage' | 'pleinEcran' | 'vibrations'

/** Stores the settings, draws the menu again and gives the focus to what `selector` finds. */
type Retenir = (selector: string) => void

export function gamepadConnected(): boolean {
  try {
    // A slot without a pad can be null, and a browser may refuse the call by throwing; both count
    // as no pad.
    return navigator.getGamepads().some(pad => pad?.connected)
  } catch {
    return false
  }
}

/**
 * The options are read once. Redraws go on with the same object, which the controls change in
 * place.
 */
export function renderOptionsMenu(container: HTMLElement, back: () => void): void {
  dessiner(container, back, readOptions())
}

function dessiner(container: HTMLElement, back: () => void, options: GameOptions): void {
  // Drawing again replaces the button just pressed, so the focus has to be found anew in the new
  // content.
  const retenir: Retenir = selector => {
    writeOptions(options)
    dessiner(container, back, options)
    container.querySelector<HTMLElement>(selector)?.focus()
  }
  const affichage = [
    bascule(options, 'pixels', 'Pixels', retenir),
    bascule(options, 'tramage', translate('Tramage'), retenir),
  ]
  if (!inMobileApp) affichage.push(bascule(options, 'pleinEcran', translate('Plein écran'), retenir))

  const liste = bloc(
    'options',
    curseur(options, 'musique', translate('Musique')),
    curseur(options, 'ambiance', translate('Ambiances')),
    curseur(options, 'effets', translate('Effets')),
    rang('Language / Langue', langues(options, retenir)),
    rang(translate('Affichage'), affichage),
    curseur(options, 'luminosite', translate('Luminosité')),
  )
  // Looked up at each drawing: a pad connected while the menu is open gets its row at the next
  // one.
  if (gamepadConnected()) {
    liste.append(
      rang(translate('Manette'), [bascule(options, 'vibrations', translate('Vibrations'), retenir)]),
    )
  }
  const mentions = touche(privacyLabel(), () => openPrivacyFrame(mentions))
  const retour = touche(translate('Retour'), () => back())
  container.replaceChildren(
    makeElement('h2', null, 'Options'),
    liste,
    bloc('actions', mentions, retour),
    bloc('aide', translate('Réglages gardés sur cet appareil.')),
  )
  // For the first drawing. In a redraw `retenir` moves the focus on to its own control right
  // after.
  if (!container.contains(document.activeElement)) liste.querySelector('input')?.focus()
}

const rang = (nom: string, choix: HTMLElement[]) =>
  bloc('opt langue', makeElement('span', 'nom', nom), bloc('langues', ...choix))

function choix(label: string, choisi: boolean, action: () => void): HTMLButtonElement {
  const button = touche(label, action, choisi ? 'on' : undefined)
  button.setAttribute('aria-pressed', String(choisi))
  return button
}

function langues(options: GameOptions, retenir: Retenir): HTMLElement[] {
  return LANGUES.map(([code, nom]) => {
    const button = choix(nom, options.langue === code, () => {
      // Choosing the current language again neither stores nor redraws.
      if (options.langue === code) return
      options.langue = code
      retenir(`button[lang="${code}"]`)
    })
    button.lang = code
    return button
  })
}

function bascule(options: GameOptions, cle: Bascule, nom: string, retenir: Retenir): HTMLElement {
  const etat = options[cle] ? translate('activé') : translate('désactivé')
  const button = choix(translate('{nom} : {etat}', { nom, etat }), options[cle], () => {
    options[cle] = !options[cle]
    // Found by key, since the label changes with the state.
    retenir(`[data-cle="${cle}"]`)
    // Still within the click, because browsers grant full screen only on a user's gesture.
    if (cle === 'pleinEcran') setFullscreen(options[cle])
  })
  button.dataset.cle = cle
  return button
}

function curseur(options: GameOptions, cle: Niveau, nom: string): HTMLElement {
  const valeur = makeElement('span', 'val')
  const regle = Object.assign(makeElement('input'), {
    type: 'range',
    min: '0',
    max: '100',
    step: '5',
    ariaLabel: nom,
  })
  const montrer = () => {
    valeur.textContent = `${regle.value} %`
    regle.style.setProperty('--plein', `${regle.value}%`)
  }
  // Rounded because the product can be off by a hair: 0.55 * 100 gives 55.00000000000001. The
  // slider then keeps to its steps of 5, so 0.57 shows as 55 % while the stored value stays until
  // it is moved.
  regle.valueAsNumber = Math.round(options[cle] * 100)
  montrer()
  // `glisser` dispatches this event too, so a slider moved by arrow key is stored the same way.
  // There is no redraw here, which would replace the slider in the middle of a drag.
  regle.addEventListener('input', () => {
    options[cle] = regle.valueAsNumber / 100
    // Set at the first move of the brightness slider, and not cleared by this menu even if the old
    // value is chosen again.
    if (cle === 'luminosite') options.luminositeChoisie = true
    montrer()
    writeOptions(options)
  })
  return bloc('opt', makeElement('span', 'nom', nom), regle, valeur)
}
