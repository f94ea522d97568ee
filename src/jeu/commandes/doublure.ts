// The pad and the touch screen stand in for keyboard and mouse: what both need in order to speak as those do.
import { Vector2 } from 'three'
import { EDGE_PITCH, movePointer, POINTER_TURN, turnView } from '../../engine/player/pointer'
import { clamp } from '../../shared/maths'
import { isWeapon, WEAPON_INFO, WEAPON_KEYS } from '../etat/chapitres'
import { translate } from '../etat/langue'
import type { Jeu, Moteur } from '../types'

/** Radians that the view turns while he aims, for each half picture pushed past its edge. */
const PAST_EDGE = { x: 2, y: 1 }

export const BOUTON = { tir: 0, visee: 2 } as const

/** Pressed and let go. */
export function touche(key: string, { altKey = false } = {}): void {
  for (const type of ['keydown', 'keyup'])
    document.dispatchEvent(new KeyboardEvent(type, { key, altKey, bubbles: true, cancelable: true }))
}

/** The engine takes the next press as a click in the view, not as a request for the mouse. */
export function prete({ state, vp }: Moteur): void {
  if (state.mouseOff) {
    state.mouseOff = false
    state.forced = null
    vp.renderer.domElement.classList.remove('mouse-off')
  }
  state.lockAsked = true
}

export function clic(P: Moteur, button: number, pointerType: 'mouse' | 'touch'): void {
  prete(P)
  const buttons = button === BOUTON.tir ? 1 : 2
  P.vp.renderer.domElement.dispatchEvent(
    new PointerEvent('pointerdown', { button, buttons, pointerType, bubbles: true, cancelable: true }),
  )
}

/** Takes the next of Dada's weapons, or with −1 the one before. */
export function arme({ p, P: { state } }: Jeu, sens = 1): void {
  const siennes = WEAPON_KEYS.filter(key => p.armes.includes(key))
  const ici = (siennes as string[]).indexOf(state.want || state.weapon)
  const voulue = siennes.at(ici < 0 ? 0 : (ici + sens) % siennes.length)
  if (voulue) touche(String(WEAPON_INFO[voulue].touche))
}

/** Says so when the wanted weapon has no round left. */
export function aSec({ p, P }: Jeu): boolean {
  const key = P.state.want || P.state.weapon
  if (!isWeapon(key) || p.munitions[key] > 0) return false
  P.note(translate('Plus de munitions ({munition})', { munition: WEAPON_INFO[key].munition }))
  return true
}

/** Turns the free camera to the right and down, in radians. */
export function tourner({ state }: Moteur, droite: number, bas: number): void {
  turnView(state, droite, -bas)
}

/** Moves the point that Dada aims at to the right and down; the picture is 2 wide and 2 high. */
export function pointer({ state }: Moteur, droite: number, bas: number): void {
  state.mouse ??= new Vector2()
  movePointer(state, droite, -bas, PAST_EDGE)
  state.forced = null
}

/** Nobody holds it to a side any more: he turns no further, and aims on at the height where he does. */
export function lacherPointeur({ state: { mouse, mode, captured } }: Moteur): void {
  if (!mouse || captured || mode !== 'ready') return
  mouse.x = clamp(mouse.x, -POINTER_TURN.dead, POINTER_TURN.dead)
  mouse.y = clamp(mouse.y, -EDGE_PITCH.edge, EDGE_PITCH.edge)
}

/** Dada tears at a monster's hold once for each change of side. */
export class Lutte {
  private cote: 'a' | 'd' | null = null

  /** `x` from −1, left, to 1. */
  pousser(x: number): void {
    const cote = x < -0.5 ? 'a' : x > 0.5 ? 'd' : null
    if (cote && cote !== this.cote) touche(cote)
    this.cote = cote
  }
}
