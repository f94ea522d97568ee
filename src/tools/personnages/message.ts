// The character editor's status message, at the bottom of the page.
import { parId } from '../elements'

export const NON_STOCKE = 'stockage du navigateur plein ou bloqué ?'

const DUREE = 2800
const DUREE_ERREUR = 5000

let fin = 0

export function showToast(texte: string, erreur = false): void {
  const message = parId('message')
  message.textContent = texte
  message.classList.toggle('erreur', erreur)
  message.hidden = false
  clearTimeout(fin)
  fin = window.setTimeout(() => (message.hidden = true), erreur ? DUREE_ERREUR : DUREE)
}
