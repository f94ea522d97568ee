// Hands on a pad. They only move its sticks and buttons, and the game finds it among `navigator.getGamepads()`.
import {
  type Direction,
  PAD_BUTTONS,
  PAD_DIRECTIONS,
  PAD_TUNING,
  type PadButton,
} from '../../../src/jeu/commandes/manette-lecture'
import { apresChaqueImage, PAS, rafraichir } from './machine'
import { centreDe, Mains, prendreArme } from './mains'

const BOUTONS: Readonly<Record<string, PadButton>> = { e: 'a', ' ': 'b', f: 'x', Tab: 'y', c: 'l3' }
/** The left stick's push at a walk, and the steps that the way to a menu's button may take. */
const AU_PAS = 0.78
const ETAPES = 40

const pad = {
  id: 'Xbox pad',
  index: 0,
  connected: true,
  mapping: 'standard',
  axes: [0, 0, 0, 0],
  buttons: Object.keys(PAD_BUTTONS).map(() => ({ pressed: false, touched: false, value: 0 })),
}

export function brancherManette(): void {
  navigator.getGamepads = () => [pad as unknown as Gamepad]
  // The right thumb is told anew in every frame what to do.
  apresChaqueImage(() => pousser(1, 0, 0))
}

function enfoncer(nom: PadButton, pressed: boolean): void {
  // The game sees the screen change before it sees the button.
  rafraichir()
  pad.buttons[PAD_BUTTONS[nom]] = { pressed, touched: pressed, value: Number(pressed) }
  rafraichir()
}

function presser(nom: PadButton): void {
  enfoncer(nom, true)
  enfoncer(nom, false)
}

/** So that the game reads this, right and down, once it has taken off the dead zone and raised the rest to `courbe`. */
function pousser(stick: 0 | 1, x: number, y: number, courbe = 1): void {
  const { mort } = PAD_TUNING
  const voulu = Math.hypot(x, y)
  const k = voulu && (mort + (1 - mort) * Math.min(1, voulu) ** (1 / courbe)) / voulu
  pad.axes.splice(2 * stick, 2, x * k, y * k)
}

export class MainsALaManette extends Mains {
  touche(key: string): void {
    if (/^\d$/.test(key)) prendreArme(this.P, key, () => presser('rb'))
    else if (key === 'a' || key === 'd') {
      pousser(0, key === 'a' ? -1 : 1, 0)
      rafraichir()
    } else if (key === 'Escape') presser(document.querySelector('.jeu-menu') ? 'b' : 'start')
    else if (Object.hasOwn(BOUTONS, key)) presser(BOUTONS[key])
    else throw new Error(`a pad has nothing for the key ${key}`)
  }

  clic(button: 0 | 2): void {
    if (button === 0) presser('rt')
    else {
      const vise = this.P.state.mode === 'aim'
      enfoncer('lt', vise)
      enfoncer('lt', !vise)
    }
  }

  /** With the cross, the most promising way first and none twice, until the mark is on it. */
  cliquer(bouton: HTMLElement): void {
    const essayees = new Map<Element, Direction[]>()
    rafraichir()
    for (let n = 0; n < ETAPES; n++) {
      const ici = document.querySelector('.man-choisi')
      if (!ici) break
      if (ici === bouton) {
        presser('a')
        return
      }
      // Sideways, a slider would move.
      const deja = essayees.get(ici) ?? (ici instanceof HTMLInputElement ? ['gauche', 'droite'] : [])
      const direction = directions(ici, bouton).find(nom => !deja.includes(nom)) ?? 'bas'
      essayees.set(ici, [...deja, direction])
      presser(direction)
    }
    throw new Error(`the pad doesn't get to "${bouton.ariaLabel ?? bouton.textContent}"`)
  }

  tenir(): void {
    pousser(0, 0, 0)
  }

  /** The stick is the pointer's speed while he aims, and else its place. */
  pointer(x: number, y: number): void {
    const { state, vp } = this.P
    const [droite, bas] = this.chemin(x, y)
    const parImage = PAD_TUNING.vise * (state.scope > 0.5 ? PAD_TUNING.lunette : 1) * PAS
    if (state.mode === 'aim')
      pousser(1, (droite * vp.camera.aspect) / parImage, bas / parImage, PAD_TUNING.courbe)
    else pousser(1, x, -y, PAD_TUNING.courbe)
  }

  protected marcher(devant: number, gauche: number, courir: boolean): void {
    const force = courir ? 1 : AU_PAS
    pousser(0, -gauche * force, -devant * force)
  }

  protected orbiter(droite: number, bas: number): void {
    const { cam, courbe } = PAD_TUNING
    pousser(1, droite / (cam[0] * PAS), bas / (cam[1] * PAS), courbe)
  }
}

/** The one that leads most towards `but` first. */
function directions(ici: Element, but: Element): Direction[] {
  const [de, vers] = [centreDe(ici), centreDe(but)]
  const gain = (nom: Direction) =>
    PAD_DIRECTIONS[nom][0] * (vers.x - de.x) + PAD_DIRECTIONS[nom][1] * (vers.y - de.y)
  return (Object.keys(PAD_DIRECTIONS) as Direction[]).sort((a, b) => gain(b) - gain(a))
}
