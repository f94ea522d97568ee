// The engine's notes speak of keys and of the mouse. With a pad or a touch screen in hand, they speak of that.
import { rewordTranslatedText, translate } from '../etat/langue'
import { bouton, gamepadActive } from '../interface/libelles'
import type { Jeu } from '../types'

export function reformulerNotes(jeu: Jeu): void {
  rewordTranslatedText(document.getElementById('note'), note => {
    if (!gamepadActive() && !jeu.tactile) return null
    if (/^(Souris libérée|Cliquez dans la vue)/.test(note)) return ''
    if (!note.startsWith('Accroupi (')) return null
    const signes = gamepadActive()
      ? { l3: bouton('l3'), b: bouton('b') }
      : { l3: translate('Accroupi'), b: translate('Saut') }
    return translate('Accroupi ({l3} : se relever, {b} : roulade)', signes)
  })
}
