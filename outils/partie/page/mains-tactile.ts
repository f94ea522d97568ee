// Hands on a touch screen. A finger lands on whatever lies at its place, so a control that is covered, hidden or
// off the screen ends the game.

import type { Moteur } from '../../../src/jeu/types'
import { apresChaqueImage, rafraichir } from './machine'
import { centreDe, Mains, prendreArme } from './mains'

const BOUTONS: Readonly<Record<string, string>> = {
  e: 'E',
  ' ': 'Jump',
  c: 'Crouch',
  f: 'Light',
  Tab: 'Bag',
  Escape: '❚❚',
}
/** Pixels from the joystick's middle at a walk and at a run; of one stroke over the view, at most. */
const PIXELS = { pas: 40, course: 62, trait: 60 }
/** Radians that a pixel swings the free camera; the pointer's way for a stroke across the whole view. */
const SENS = { orbite: 0.0065, visee: 2.2 }

interface Place {
  x: number
  y: number
}

let doigts = 1

class Doigt {
  private readonly pointerId = ++doigts
  private readonly cible: Element

  /** `voulu` must be what he finds there. */
  constructor(
    private ici: Place,
    voulu: Element = document.body,
  ) {
    const cible = document.elementFromPoint(ici.x, ici.y)
    if (!cible || !voulu.contains(cible))
      throw new Error(`the finger finds ${decrire(cible)} in place of ${decrire(voulu)}`)
    this.cible = cible
    this.envoyer('pointerdown')
  }

  glisser(vers: Place): void {
    this.ici = vers
    this.envoyer('pointermove')
  }

  lever(): void {
    this.envoyer('pointerup')
  }

  /** Unless the page declines it, a tap ends in a click on what lies there by then. */
  taper(): void {
    this.lever()
    if (!this.cible.dispatchEvent(new Event('touchend', { bubbles: true, cancelable: true }))) return
    const dessous = document.elementFromPoint(this.ici.x, this.ici.y)
    if (dessous) this.envoyer('click', dessous)
  }

  private envoyer(type: string, cible = this.cible): void {
    const { pointerId, ici } = this
    const doigt = { pointerId, pointerType: 'touch', clientX: ici.x, clientY: ici.y, width: 20, height: 20 }
    cible.dispatchEvent(new PointerEvent(type, { ...doigt, bubbles: true, cancelable: true }))
  }
}

const decrire = (element: Element | null) =>
  element
    ? `<${element.localName} class="${element.className}"> ${element.textContent.slice(0, 30)}`
    : 'nothing'

function commande(selecteur: string, texte?: string): HTMLElement {
  const toutes = [...document.querySelectorAll<HTMLElement>(selecteur)]
  const trouvee = toutes.find(({ textContent }) => texte === undefined || textContent === texte)
  if (!trouvee) throw new Error(`the screen has no ${texte ?? selecteur}`)
  return trouvee
}

export class MainsSurLEcran extends Mains {
  private pouce: { doigt: Doigt; centre: Place } | null = null
  /** It stays on the view for a frame: he turns only while it is there. */
  private autre: Doigt | null = null

  constructor(P: Moteur) {
    super(P)
    apresChaqueImage(() => this.leverAutre())
  }

  touche(key: string): void {
    const jeu = globalThis.__jeu
    if (document.querySelector('.jeu-menu'))
      this.cliquer(commande(key === 'e' ? '.jeu-menu :focus' : '.jeu-menu > .actions > :last-child'))
    // The title's prompt, a dialogue, a chapter's card, a scene: anywhere will do.
    else if (!jeu || jeu.ui.open || jeu.cine) new Doigt({ x: innerWidth / 2, y: innerHeight / 3 }).taper()
    else if (/^\d$/.test(key)) prendreArme(this.P, key, () => this.presser('Gun'))
    else if (key === 'a' || key === 'd') this.marcher(0, key === 'a' ? 1 : -1, false)
    else if (Object.hasOwn(BOUTONS, key)) this.presser(BOUTONS[key])
    else throw new Error(`a touch screen has nothing for the key ${key}`)
  }

  clic(button: 0 | 2): void {
    this.presser(button === 0 ? 'Fire' : 'Aim')
  }

  cliquer(bouton: HTMLElement): void {
    rafraichir()
    // A finger scrolls a long menu.
    if (bouton.closest('.jeu-menu:not(.inv)')) bouton.scrollIntoView({ block: 'nearest' })
    new Doigt(centreDe(bouton), bouton).taper()
  }

  tenir(): void {
    this.pouce?.doigt.lever()
    this.pouce = null
  }

  pointer(x: number, y: number): void {
    const [droite, bas] = this.chemin(x, y)
    this.balayer((droite * innerWidth) / SENS.visee, (bas * innerHeight) / SENS.visee)
  }

  protected marcher(devant: number, gauche: number, courir: boolean): void {
    if (!this.pouce) {
      rafraichir()
      const manche = commande('.tac .manche')
      const centre = centreDe(manche)
      this.pouce = { doigt: new Doigt(centre, manche), centre }
    }
    const { doigt, centre } = this.pouce
    const loin = courir ? PIXELS.course : PIXELS.pas
    doigt.glisser({ x: centre.x - gauche * loin, y: centre.y - devant * loin })
  }

  protected orbiter(droite: number, bas: number): void {
    this.balayer(droite / SENS.orbite, bas / SENS.orbite)
  }

  private presser(texte: string): void {
    this.cliquer(commande('.tac .bouton', texte))
  }

  /** In as many strokes as it takes. */
  private balayer(droite: number, bas: number): void {
    const depart = { x: 0.6 * innerWidth, y: 0.4 * innerHeight }
    const traits = Math.ceil(Math.hypot(droite, bas) / PIXELS.trait)
    rafraichir()
    for (let n = 0; n < traits; n++) {
      this.leverAutre()
      this.autre = new Doigt(depart, commande('.tac .champ'))
      this.autre.glisser({ x: depart.x + droite / traits, y: depart.y + bas / traits })
    }
  }

  private leverAutre(): void {
    this.autre?.lever()
    this.autre = null
  }
}
