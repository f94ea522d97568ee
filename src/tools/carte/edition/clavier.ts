// The editor's keys. Saving works everywhere; the others leave text fields and dialogs alone.
import { estSaisie } from '../../elements'
import { redoMap, undoMap } from '../document'
import { etat, requestRedraw } from '../etat'
import { saveMap } from '../projet/fichiers'
import { deleteSelected, duplicateSelected, finishShape, selectItem, tournerSelection } from './retouches'

/**
 * The boolean is the state of Shift; the keys are lower case because the handler lowers `key`, so
 * Shift+R also arrives as 'r'.
 */
type Touches = Map<string, (maj: boolean) => void>

const AVEC_CONTROLE: Touches = new Map([
  ['z', (maj: boolean) => (maj ? redoMap() : undoMap())],
  ['y', redoMap],
  ['d', duplicateSelected],
])
const SEULES: Touches = new Map([
  ['escape', abandonner],
  ['backspace', reculer],
  ['delete', deleteSelected],
  ['r', (maj: boolean) => tournerSelection(maj ? -15 : 15)],
])

export function brancherClavier(toile: HTMLElement): void {
  const tenirEspace = (tenue: boolean) => {
    etat.space = tenue
    toile.classList.toggle('main', tenue)
  }
  addEventListener('keydown', evenement => {
    // A keydown can come without a `key`; undefined then matches nothing and the event is left
    // alone.
    const touche = evenement.key?.toLowerCase()
    const controle = evenement.ctrlKey || evenement.metaKey
    if (controle && touche === 's') {
      evenement.preventDefault()
      // Repeats of a held key are swallowed too, so the browser's own save stays away, but only
      // the first press saves.
      if (!evenement.repeat) void saveMap()
      return
    }
    if (estSaisie(evenement.target) || document.querySelector('dialog[open]')) return
    const action = (controle ? AVEC_CONTROLE : SEULES).get(touche)
    if (touche === ' ') tenirEspace(true)
    else if (touche === 'enter' && etat.draw) finishShape()
    else if (action) action(evenement.shiftKey)
    else return
    evenement.preventDefault()
  })
  addEventListener('keyup', ({ key }) => key === ' ' && tenirEspace(false))
  // Once the window loses focus the keyup may never come, and the next click would still pan.
  addEventListener('blur', () => tenirEspace(false))
}

function abandonner(): void {
  // One press gives up one thing: with a drawing under way the selection survives.
  if (!etat.draw) selectItem(null)
  etat.draw = null
  requestRedraw()
}

function reculer(): void {
  const { draw } = etat
  if (draw && 'pts' in draw) {
    draw.pts.pop()
    // Taking back the last point ends the drawing, so an empty list of points is not left behind.
    if (!draw.pts.length) etat.draw = null
    requestRedraw()
  } else deleteSelected()
}
