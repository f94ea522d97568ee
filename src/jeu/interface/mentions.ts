// The privacy and licences page, in a frame over everything.
import { currentLanguage, translate } from '../etat/langue'
import { bloc, makeElement, touche } from './elements'

/** The pad closes it through `fermer`. */
type PrivacyFrame = HTMLElement & { fermer(): void }

const ouverte = () => document.querySelector<PrivacyFrame>('.jeu-mentions')

// Installed as the module loads, so ahead of the session's and the title's own listeners.
addEventListener(
  'keydown',
  event => {
    const cadre = ouverte()
    if (!cadre) return
    event.stopImmediatePropagation()
    if (event.key === 'Escape') cadre.fermer()
  },
  true,
)

export const privacyLabel = () =>
  currentLanguage() === 'fr' ? 'Confidentialité et licences' : 'Privacy & licenses'

/** `retour` gets the focus afterwards. */
export function openPrivacyFrame(retour?: HTMLElement): void {
  if (ouverte()) return
  const fermer = () => {
    cadre.remove()
    retour?.focus()
  }
  const page = makeElement('iframe')
  page.title = privacyLabel()
  page.src = `./licences.html${currentLanguage() === 'fr' ? '#privacy-fr' : ''}`
  const sortie = touche(translate('Retour'), fermer)
  const cadre: PrivacyFrame = Object.assign(bloc('jeu-mentions', sortie, page), { fermer })
  document.body.append(cadre)
  sortie.focus()
}
