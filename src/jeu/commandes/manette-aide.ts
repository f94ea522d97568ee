// What tells the player about his pad: the card of its controls, and its signs in the struggle's prompt.
import { translate } from '../etat/langue'
import { bloc, makeElement } from '../interface/elements'
import { bouton } from '../interface/libelles'

export function carteDAide(): HTMLElement {
  const lignes = [
    [translate('Stick gauche'), translate('marcher (à fond : courir)')],
    [translate('Stick droit'), translate('caméra, visée')],
    [`${bouton('lt')} · ${bouton('rt')}`, translate('viser · tirer')],
    [bouton('a'), translate("action (ramasser, ouvrir, parler), sortir ou ranger l'arme")],
    [bouton('b'), translate('sauter, esquiver (stick sur le côté), rouler (accroupi)')],
    [`${bouton('x')} · ▲`, translate('lampe')],
    [bouton('y'), translate('inventaire')],
    [`${bouton('lb')} ${bouton('rb')} · ◄ ►`, translate('arme précédente, suivante')],
    ['▼', translate("ranger ou sortir l'arme")],
    [bouton('l3'), translate("s'accroupir")],
    [bouton('r3'), translate('caméra derrière Dada')],
    [bouton('start'), 'Pause'],
    [bouton('select'), translate('cette aide')],
  ]
  const cases = lignes.flatMap(([signe, texte]) => [
    makeElement('b', null, signe),
    makeElement('span', null, texte),
  ])
  return bloc(
    'man-aide',
    makeElement('div', null, translate('Commandes de la manette')),
    bloc('lignes', ...cases),
  )
}

/** The prompt names two keys; with a pad it shows the two sides. */
export function doublerLutte(): void {
  const touches = document.querySelectorAll('#struggle .key')
  if (touches.length !== 2 || document.querySelector('#struggle .qv-clavier')) return
  const passage = new Range()
  passage.setStartBefore(touches[0])
  passage.setEndAfter(touches[1])
  const [clavier, manette] = [makeElement('span', 'qv-clavier'), makeElement('span', 'qv-manette')]
  passage.surroundContents(clavier)
  manette.append(makeElement('kbd', 'key', '◄'), ' · ', makeElement('kbd', 'key', '►'))
  clavier.after(manette)
}
