// The game's share of keyboard and mouse. These handlers stand in front of the engine's, and keep from it what
// belongs to a screen, to an action, or to a gun that Dada doesn't have or has no rounds for.
import { keyName } from '../../engine/player/keys'
import { WEAPON_INFO, WEAPON_KEYS } from '../etat/chapitres'
import { translate } from '../etat/langue'
import { armeEnMain } from '../interface/hud'
import { devantUnAmi, unPasTropLoin } from '../recit/cibles'
import { shortName } from '../recit/gens-noms'
import { REPIT } from '../recit/mesures'
import type { InteractionTarget, Jeu } from '../types'

/** What these do on the target range (calibre, retro look, targets, monsters …) is no part of the game. */
const TOUCHES_DU_STAND: ReadonlySet<string> = new Set([
  'x',
  'p',
  'r',
  'n',
  'm',
  'h',
  'backspace',
  '+',
  '=',
  '-',
  '_',
])
/** Seconds between two reminders that one doesn't shoot at friends. */
const RAPPEL_ALLIE = 2

function retenir(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

export function key(jeu: Jeu, event: KeyboardEvent): void {
  jeu.sound.unlock()
  // Reload, full screen and the like stay the window's.
  if (event.ctrlKey || event.metaKey || /^F\d/.test(event.key)) return
  const ecran = jeu.ui.open ?? jeu.cine
  const touche = keyName(event)
  if (ecran || !jeu.pret) {
    retenir(event)
    ecran?.key({ key: touche, repeat: event.repeat })
  } else if (enJeu(jeu, touche, event.repeat)) retenir(event)
}

/** True when the key was the game's. */
function enJeu(jeu: Jeu, touche: string, repeat: boolean): boolean {
  const { life, moves } = jeu.P
  switch (touche) {
    case 'escape':
      if (document.pointerLockElement || repeat || jeu.busy || life.dead) return false
      jeu.pause()
      return true
    case 'e': {
      if (jeu.busy || moves.act || recent(jeu, jeu.ecranT)) return true
      const cible = life.dead ? null : jeu.near()
      // What he is offered he may take at once; without it, a press too many would draw his gun.
      if (!cible || cible.auto) return recent(jeu, jeu.occupeT) || devantUnAmi(jeu) || unPasTropLoin(jeu)
      // But nobody leaves for good by a press too many.
      if (quitteLaCarte(cible) && recent(jeu, jeu.occupeT)) return true
      if (!repeat) jeu.run(cible)
      return true
    }
    case 'tab':
    case 'i':
      if (!repeat) jeu.inventaire()
      return true
    default:
      return /^[1-4]$/.test(touche) ? armeAbsente(jeu, Number(touche)) : TOUCHES_DU_STAND.has(touche)
  }
}

const quitteLaCarte = ({ door, trigger }: InteractionTarget) =>
  !!door || trigger?.kind === 'changement de carte'

/** The press may still have been meant for what has just ended. */
const recent = ({ p }: Jeu, fin: number) => p.temps - fin < REPIT

function armeAbsente({ p, P }: Jeu, touche: number): boolean {
  const arme = WEAPON_KEYS.find(cle => WEAPON_INFO[cle].touche === touche)
  if (arme && p.armes.includes(arme)) return false
  P.note(arme ? translate("Tu n'as pas encore cette arme") : translate('Emplacement vide'))
  return true
}

export function pointer(jeu: Jeu, event: PointerEvent): void {
  const { ui } = jeu
  const gauche = event.button === 0
  jeu.sound.unlock()
  if (gauche && !jeu.cine && ui.open?.kind === 'texte') ui.open.key({ key: 'e' })
  if (ui.open || jeu.cine || (gauche && !jeu.P.state.mouseOff && recent(jeu, jeu.occupeT))) retenir(event)
  else if (gauche && jeu.P.state.mode !== 'holster' && (viseUnAllie(jeu) || aVide(jeu))) retenir(event)
}

function viseUnAllie(jeu: Jeu): boolean {
  const { P, p } = jeu
  const vise = P.state.dot?.owner?.h
  if (!vise?.ami) return false
  if (p.temps - (jeu.amiSaid ?? -Infinity) > RAPPEL_ALLIE) {
    jeu.amiSaid = p.temps
    const nom = vise.npc?.o.name ? shortName(vise.npc.o) : translate('Un allié')
    P.note(translate('{nom} — on ne tire pas sur un allié', { nom }))
  }
  return true
}

/** A click that only takes the mouse back is no shot. */
function aVide(jeu: Jeu): boolean {
  const { mouseOff, lockAsked } = jeu.P.state
  const arme = armeEnMain(jeu)
  if (!arme || mouseOff || !(document.pointerLockElement || lockAsked) || jeu.p.munitions[arme] > 0)
    return false
  jeu.P.note(translate('Plus de munitions ({munition})', { munition: WEAPON_INFO[arme].munition }))
  return true
}
