// The player's two hands. All that the pilot does to the game goes through them: on keyboard and mouse, on a pad or
// on a touch screen. Here stands what is the same for all three: where he wants to look.

import { WEAPON_INFO, WEAPON_KEYS } from '../../../src/jeu/etat/chapitres'
import type { Moteur } from '../../../src/jeu/types'
import { angleDelta, clamp } from '../../../src/shared/maths'
import type { Point } from '../types'
import { PAS } from './machine'

/** Radians a second at which he swings the free camera. */
const ORBITE = 5
/** Half the picture's height as an angle, about; and the share of an error that the hand makes up in a frame. */
export const VISEE = { champ: 0.5, gain: 0.75 }

export const capVers = (de: Point, vers: Point) => Math.atan2(vers.x - de.x, vers.z - de.z)
export const aPlat = (de: Point, vers: Point) => Math.hypot(vers.x - de.x, vers.z - de.z)
const pente = (de: Point, vers: Point) => Math.atan2(vers.y - de.y, aPlat(de, vers))

export function centreDe(element: Element): { x: number; y: number } {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  return { x: (left + right) / 2, y: (top + bottom) / 2 }
}

/** For hands that have only a button for the next weapon: until it is that of this key. */
export function prendreArme({ state }: Moteur, key: string, suivante: () => void): void {
  const voulue = WEAPON_KEYS.find(arme => WEAPON_INFO[arme].touche === Number(key))
  for (const _ of WEAPON_KEYS) if (state.mode === 'holster' || state.want !== voulue) suivante()
}

export abstract class Mains {
  constructor(protected readonly P: Moteur) {}

  /** Does what this key of the keyboard does. */
  abstract touche(key: string): void
  /** Does what this button of the mouse does: fires, or raises and lowers the gun. Over before the next frame. */
  abstract clic(button: 0 | 2): void | Promise<void>
  /** Presses a button of a menu. */
  abstract cliquer(bouton: HTMLElement): void
  /** Stands still. */
  abstract tenir(): void
  /** Moves the pointer to that place of the picture, −1 to 1. */
  abstract pointer(x: number, y: number): void
  /** Walks on: so much ahead and to the left of where the camera looks. */
  protected abstract marcher(devant: number, gauche: number, courir: boolean): void
  /** Swings the free camera by so many radians. */
  protected abstract orbiter(droite: number, bas: number): void

  aller(cap: number, courir: boolean): void {
    const ecart = cap - this.P.state.camYaw
    this.marcher(Math.cos(ecart), Math.sin(ecart), courir)
  }

  /** Whether the hand turns the view itself, and doesn't only hold the pointer to a side. */
  protected get tourne(): boolean {
    return this.P.state.mode === 'holster'
  }

  /** Turns the camera that way. */
  regarder(cap: number): void {
    const { mode, explore, camYaw, rig, pitch } = this.P.state
    if (mode === 'aim') this.clic(2)
    if (this.tourne) {
      const plus = ORBITE * PAS
      const haut = mode === 'holster' ? explore.pitch + 0.18 : pitch
      this.orbiter(-clamp(angleDelta(camYaw, cap), -plus, plus), 0.2 * haut)
    } else
      this.pointer(
        clamp(-2.5 * angleDelta(rig!.yaw, cap), -1, 1),
        Math.abs(pitch) > 0.1 ? -0.8 * Math.sign(pitch) : 0,
      )
  }

  /** Moves the pointer towards a point of the world; answers by how many radians it was off. */
  viser(point: Point): number {
    const { state, vp } = this.P
    const oeil = vp.camera.position
    const cote = angleDelta(capVers(oeil, state.aim), capVers(oeil, point))
    const haut = pente(oeil, point) - pente(oeil, state.aim)
    const k = VISEE.gain / VISEE.champ
    const { x = 0, y = 0 } = state.mouse ?? {}
    this.pointer(x - (k * cote) / vp.camera.aspect, y + k * haut)
    return Math.hypot(cote * Math.cos(pente(oeil, point)), haut)
  }

  /** How far right and down that place lies from the pointer; the picture is 2 wide and 2 high. */
  protected chemin(x: number, y: number): [droite: number, bas: number] {
    const ici = this.P.state.mouse ?? { x: 0, y: 0 }
    return [x - ici.x, ici.y - y]
  }
}
