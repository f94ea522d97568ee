// Hands on keyboard and mouse. The mouse's buttons are the browser's own: he holds the right one while he shoots.
import { DEGREES } from '../../../src/shared/maths'
import { suivre } from './machine'
import { Mains, VISEE } from './mains'

/** Radians that a pixel of the mouse swings the free camera. */
const PIXEL = 0.0032
/** Degrees that his bare eyes see while he aims; through the scope the mouse is as much slower as that magnifies. */
const A_L_OEIL = 58
/** A key is held when the way leads so much to its side: eight directions. */
const PART = 0.38

const demi = (champ: number) => Math.tan((champ / 2) * DEGREES)

function clavier(type: 'keydown' | 'keyup', key: string): void {
  const cible = document.activeElement ?? document.body
  cible.dispatchEvent(new KeyboardEvent(type, { key, bubbles: true, cancelable: true }))
}

export class MainsAuClavier extends Mains {
  private tenues: string[] = []
  private vise = false
  private readonly toile = this.P.vp.renderer.domElement
  private readonly cadre = this.toile.getBoundingClientRect()

  touche(key: string): void {
    clavier('keydown', key)
    clavier('keyup', key)
  }

  clic(button: 0 | 2): Promise<void> {
    if (button === 0) return suivre(__souris('left', true, false))
    this.vise = !this.vise
    return suivre(this.vise ? __souris('right', true) : this.baisser())
  }

  /** Let go too soon, the button was only clicked, and the gun stays up. */
  private async baisser(): Promise<void> {
    await __souris('right', false)
    if (this.P.state.mode === 'aim') await __souris('right', true, false)
  }

  cliquer(bouton: HTMLElement): void {
    bouton.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  }

  /** Holds these keys and no others. */
  tenir(...touches: string[]): void {
    for (const key of this.tenues) if (!touches.includes(key)) clavier('keyup', key)
    for (const key of touches) if (!this.tenues.includes(key)) clavier('keydown', key)
    this.tenues = touches
  }

  protected override get tourne(): boolean {
    return this.P.state.mode !== 'aim'
  }

  pointer(x: number, y: number): void {
    const [droite, bas] = this.chemin(x, y)
    const { camera } = this.P.vp
    const loupe = this.P.state.scope ? demi(A_L_OEIL) / demi(camera.fov) : 1
    const cote = this.tourne
      ? (droite * camera.aspect * VISEE.champ) / PIXEL
      : (droite * this.cadre.width * loupe) / 2
    this.bouger(cote, (bas * this.cadre.height * loupe) / 2)
  }

  protected marcher(devant: number, gauche: number, courir: boolean): void {
    const parts = Object.entries({ w: devant, s: -devant, a: gauche, d: -gauche, Shift: Number(courir) })
    this.tenir(...parts.filter(([, part]) => part > PART).map(([key]) => key))
  }

  protected orbiter(droite: number, bas: number): void {
    this.bouger(droite / PIXEL, bas / PIXEL)
  }

  private bouger(droite: number, bas: number): void {
    const event = new PointerEvent('pointermove', { bubbles: true })
    // The constructor would round them: a mouse is finer than this small window's pixels.
    Object.defineProperties(event, { movementX: { value: droite }, movementY: { value: bas } })
    this.toile.dispatchEvent(event)
  }
}
