// The line at the bottom right: the gun and its rounds, and the first aid kits.
import { isWeapon, WEAPON_INFO } from '../etat/chapitres'
import { translate } from '../etat/langue'
import type { Jeu, WeaponKey } from '../types'
import { escapeHtml } from './elements'
import { bouton, dualLabelHtml } from './libelles'

/** The one that he is drawing, else the one that he holds. */
export function armeEnMain({ P }: Jeu): WeaponKey | null {
  const arme = P.state.want || P.state.weapon
  return isWeapon(arme) ? arme : null
}

export function hud(jeu: Jeu): void {
  const { p } = jeu
  const arme = jeu.P.state.mode === 'holster' ? null : armeEnMain(jeu)
  const ligne = arme
    ? `${WEAPON_INFO[arme].nom} &nbsp;<b>${Number(p.munitions[arme])}</b>`
    : escapeHtml(translate('Arme rangée'))
  const soins = escapeHtml(translate('Trousses de soins : {n}', { n: p.soins }))
  const aide = dualLabelHtml(
    jeu.tactile ? '' : ` · ${translate('Tab : inventaire')}`,
    ` · ${translate('{y} : inventaire', { y: bouton('y') })}`,
  )
  jeu.ui.hud(`${ligne}<small>${soins}${aide}</small>`)
}
