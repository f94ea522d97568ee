// The game on a touch screen: a joystick on the left, a field to drag the view on the right, and round buttons.
import { Vector2 } from 'three'
import type { HeldKey } from '../../engine/types'
import { bindTranslatedText, markForTranslation, translate } from '../etat/langue'
import { coarsePointer } from '../etat/options'
import { bloc, makeElement } from '../interface/elements'
import type { Jeu } from '../types'
import { arme, aSec, BOUTON, clic, Lutte, lacherPointeur, pointer, prete, touche, tourner } from './doublure'
import './tactile.css'

const TOUCH_PARAMS = {
  /** Pixels to the joystick's rim; shares of that: its dead zone, and from where Dada runs. */
  r: 62,
  mort: 0.22,
  course: 0.9,
  /** Radians a pixel; the aim's way for a drag across the whole view. */
  sens: 0.0065,
  vise: 2.2,
}

const MARCHE: readonly HeldKey[] = ['w', 'a', 's', 'd', 'shift']

export class TouchControls {
  static voulu(): boolean {
    return new URLSearchParams(location.search).has('tactile') || coarsePointer
  }

  readonly root = bloc('tac')
  private readonly knob = bloc('pommeau')
  /** A finger lies on the view. */
  private regarde = false

  constructor(private readonly jeu: Jeu) {
    const { P } = jeu
    // Without a pointer, his first draw would turn the view to where his body faces.
    P.state.mouse ??= new Vector2()
    this.glisser()
    this.joystick()
    this.bouton('tir', markForTranslation('Tir'), () => this.tir())
    const viser = this.bouton('vis', markForTranslation('Viser'), () => clic(P, BOUTON.visee, 'touch'))
    this.bouton('act', 'E', () => touche('e'))
    this.bouton('saut', markForTranslation('Saut'), () => touche(' '))
    const accroupi = this.bouton('accr', markForTranslation('Accroupi'), () => touche('c'))
    const petits: [string, () => unknown][] = [
      ['❚❚', () => jeu.busy || jeu.pause()],
      [markForTranslation('Sac'), () => touche('Tab')],
      [markForTranslation('Arme'), () => arme(jeu)],
      [markForTranslation('Lampe'), () => touche('f')],
    ]
    for (const [rang, [label, action]] of petits.entries())
      this.bouton('petit', label, action).style.setProperty('--rang', String(rang))

    document.body.classList.add('tactile')
    document.body.append(this.root)
    addEventListener(
      'pointerdown',
      ({ pointerType }) => {
        if (pointerType !== 'mouse') jeu.cine?.key({ key: 'e' })
      },
      true,
    )
    // Only a finger's lifting lets the browser start the sound, and the joystick sends no key that would ask for it.
    addEventListener('pointerup', () => jeu.sound.unlock(), true)
    this.retenirDoigts()
    const rafraichir = () => {
      if (this.root.isConnected) requestAnimationFrame(rafraichir)
      this.root.classList.toggle('off', !!jeu.ui.open || !!jeu.cine)
      if (!this.regarde && !jeu.manette?.active) lacherPointeur(P)
      viser.classList.toggle('on', P.state.mode === 'aim')
      accroupi.classList.toggle('on', P.moves.crouch)
    }
    rafraichir()
  }

  private retenirDoigts(): void {
    const toile = this.jeu.P.vp.renderer.domElement
    // These act when the finger lands: the click at its lifting would fall on the menu or card that has opened.
    for (const element of [this.root, toile])
      element.addEventListener('touchend', event => event.cancelable && event.preventDefault())
    // To the engine a thumb that misses the joystick would be a mouse: it would turn Dada and fire.
    const retenir = (event: PointerEvent) => {
      if (event.target !== toile || !event.isTrusted || event.pointerType !== 'touch') return
      event.stopPropagation()
      if (event.type === 'pointerdown' && this.jeu.ui.open?.kind === 'texte' && !this.jeu.cine)
        this.jeu.ui.open.key({ key: 'e' })
    }
    for (const type of ['pointerdown', 'pointermove'] as const) addEventListener(type, retenir, true)
  }

  private tir(): void {
    const { jeu } = this
    const { P } = jeu
    // Its number: E would talk to whoever stands there.
    if (P.state.mode === 'holster') arme(jeu, 0)
    else if (aSec(jeu)) return
    else if (P.state.dot?.owner?.h?.ami) P.note(translate('On ne tire pas sur un allié'))
    else clic(P, BOUTON.tir, 'touch')
  }

  private bouton(classe: string, label: string, action: () => unknown): HTMLElement {
    const element = this.root.appendChild(makeElement('div', `bouton ${classe}`))
    bindTranslatedText(element)
    element.textContent = label
    element.addEventListener('pointerdown', event => {
      event.preventDefault()
      event.stopPropagation()
      action()
    })
    return element
  }

  private joystick(): void {
    const { state, life } = this.jeu.P
    const { r } = TOUCH_PARAMS
    const disque = this.root.appendChild(bloc('manche', this.knob))
    const lutte = new Lutte()
    const pousser = (dx: number, dy: number) => {
      const tenu = life.infest.held && !life.dead
      for (const key of MARCHE) state.keys.delete(key)
      lutte.pousser(tenu ? dx / r : 0)
      if (!tenu) for (const key of joystickKeys(dx, dy)) state.keys.add(key)
      const borne = Math.min(1, r / Math.hypot(dx, dy))
      this.knob.style.translate = `${dx * borne}px ${dy * borne}px`
    }
    suivreUnDoigt(
      disque,
      ({ clientX, clientY }) => {
        const { left, right, top, bottom } = disque.getBoundingClientRect()
        pousser(clientX - (left + right) / 2, clientY - (top + bottom) / 2)
      },
      () => pousser(0, 0),
    )
  }

  private glisser(): void {
    const { P } = this.jeu
    const { sens, vise } = TOUCH_PARAMS
    const glisser = (event: PointerEvent, avant: PointerEvent) => {
      this.regarde = true
      prete(P)
      const [dx, dy] = [event.clientX - avant.clientX, event.clientY - avant.clientY]
      const { clientWidth, clientHeight } = P.vp.renderer.domElement
      if (P.state.mode === 'holster') tourner(P, dx * sens, dy * sens)
      else pointer(P, (dx / clientWidth) * vise, (dy / clientHeight) * vise)
    }
    suivreUnDoigt(this.root.appendChild(bloc('champ')), glisser, () => {
      this.regarde = false
    })
  }
}

/** The keys for a finger so many pixels right of and below the joystick's middle: eight ways, running at the rim. */
export function joystickKeys(dx: number, dy: number): HeldKey[] {
  const { r, mort, course } = TOUCH_PARAMS
  const poussee = Math.hypot(dx, dy) / r
  if (poussee <= mort) return []
  const secteur = Math.round(Math.atan2(dx, -dy) / (Math.PI / 4))
  const loin = Math.abs(secteur)
  const keys: HeldKey[] = loin <= 1 ? ['w'] : loin >= 3 ? ['s'] : []
  if (loin >= 1 && loin <= 3) keys.push(secteur > 0 ? 'd' : 'a')
  return poussee > course ? [...keys, 'shift'] : keys
}

/** The first finger on an element, until it is lifted; a second one is ignored. */
function suivreUnDoigt(
  element: HTMLElement,
  bouge: (event: PointerEvent, avant: PointerEvent) => void,
  leve?: () => void,
): void {
  let dernier: PointerEvent | null = null
  const suivre = (event: PointerEvent) => {
    bouge(event, dernier ?? event)
    dernier = event
  }
  element.addEventListener('pointerdown', event => {
    if (dernier) return
    if (event.isTrusted) element.setPointerCapture(event.pointerId)
    suivre(event)
  })
  element.addEventListener('pointermove', event => event.pointerId === dernier?.pointerId && suivre(event))
  // A menu that hides the layer takes the finger too.
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const)
    element.addEventListener(type, ({ pointerId }) => {
      if (pointerId !== dernier?.pointerId) return
      dernier = null
      leve?.()
    })
}
