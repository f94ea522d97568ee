// The player's two hands. All that the pilot does to the game goes through here, as events of keyboard and mouse.

import type { Moteur } from '../../../src/jeu/types'
import { angleDelta, clamp } from '../../../src/shared/maths'
import type { Point } from '../types'
import { PAS } from './machine'

/** Radians a second at which he swings the free camera, and a pixel of the mouse. */
const ORBITE = { vitesse: 5, pixel: 0.0032 }
/** Half the picture's height as an angle, about; and the share of an error that the hand makes up in a frame. */
const VISEE = { champ: 0.5, gain: 0.75 }
/** A key is held when the way leads so much to its side: eight directions. */
const PART = 0.38

export const capVers = (de: Point, vers: Point) => Math.atan2(vers.x - de.x, vers.z - de.z)
export const aPlat = (de: Point, vers: Point) => Math.hypot(vers.x - de.x, vers.z - de.z)
const pente = (de: Point, vers: Point) => Math.atan2(vers.y - de.y, aPlat(de, vers))

function clavier(type: 'keydown' | 'keyup', key: string): void {
  const cible = document.activeElement ?? document.body
  cible.dispatchEvent(new KeyboardEvent(type, { key, bubbles: true, cancelable: true }))
}

export class Mains {
  private tenues: string[] = []
  private readonly toile: HTMLElement
  private readonly cadre: DOMRect

  constructor(private readonly P: Moteur) {
    this.toile = P.vp.renderer.domElement
    this.cadre = this.toile.getBoundingClientRect()
  }

  touche(key: string): void {
    clavier('keydown', key)
    clavier('keyup', key)
  }

  /** Holds these keys and no others. */
  tenir(...touches: string[]): void {
    for (const key of this.tenues) if (!touches.includes(key)) clavier('keyup', key)
    for (const key of touches) if (!this.tenues.includes(key)) clavier('keydown', key)
    this.tenues = touches
  }

  /** By the keys that lead that way from where the camera looks. */
  aller(cap: number, courir: boolean): void {
    const ecart = cap - this.P.state.camYaw
    const [devant, gauche] = [Math.cos(ecart), Math.sin(ecart)]
    const parts = Object.entries({ w: devant, s: -devant, a: gauche, d: -gauche, Shift: Number(courir) })
    this.tenir(...parts.filter(([, part]) => part > PART).map(([key]) => key))
  }

  clic(button: 0 | 2): void {
    for (const type of ['pointerdown', 'pointerup'])
      this.toile.dispatchEvent(new PointerEvent(type, { button, bubbles: true, cancelable: true }))
  }

  cliquer(bouton: HTMLElement): void {
    bouton.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  }

  /** Turns the camera that way: round him with the gun stowed, else with him, by the pointer at the edge. */
  regarder(cap: number): void {
    const { mode, explore, rig, pitch } = this.P.state
    if (mode === 'aim') this.clic(2)
    if (mode === 'holster') {
      const plus = ORBITE.vitesse * PAS
      const tour = clamp(angleDelta(explore.yaw, cap), -plus, plus)
      this.bouger(-tour / ORBITE.pixel, (0.2 * (explore.pitch + 0.18)) / ORBITE.pixel)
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

  /** To that place of the picture, −1 to 1. */
  pointer(x: number, y: number): void {
    const ici = this.P.state.mouse ?? { x: 0, y: 0 }
    this.bouger(((x - ici.x) * this.cadre.width) / 2, ((ici.y - y) * this.cadre.height) / 2)
  }

  private bouger(droite: number, bas: number): void {
    const event = new PointerEvent('pointermove', { bubbles: true })
    // The constructor would round them: a mouse is finer than this small window's pixels.
    Object.defineProperties(event, { movementX: { value: droite }, movementY: { value: bas } })
    this.toile.dispatchEvent(event)
  }
}
