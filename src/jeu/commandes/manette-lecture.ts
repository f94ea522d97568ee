// A pad's buttons and sticks as they are in one frame, whatever its make.

export const PAD_BUTTONS = {
  a: 0,
  b: 1,
  x: 2,
  y: 3,
  lb: 4,
  rb: 5,
  lt: 6,
  rt: 7,
  select: 8,
  start: 9,
  l3: 10,
  r3: 11,
  haut: 12,
  bas: 13,
  gauche: 14,
  droite: 15,
} as const

export const PAD_TUNING = {
  /** Shares of a stick's way: its dead zone, from where Dada runs, down to where he goes on running. */
  mort: 0.18,
  course: 0.9,
  marche: 0.8,
  /** A trigger is pressed above the first, and stays so above the second. */
  gachette: [0.5, 0.35],
  courbe: 2,
  /** Radians a second, yaw and pitch; half-heights of the picture a second, and their share in the scope. */
  cam: [3, 2],
  vise: 1.7,
  lunette: 0.35,
  /** Per second. */
  suivi: 14,
  recentre: 9,
  /** Seconds to a menu's first repeat, and between the next. */
  rep: [0.38, 0.11],
  /** Seconds after a button in which the system's own keys for it are ignored. */
  echo: 0.25,
} as const

/** On the screen, where y grows downwards. */
export const PAD_DIRECTIONS = { haut: [0, -1], bas: [0, 1], gauche: [-1, 0], droite: [1, 0] } as const

export type PadButton = keyof typeof PAD_BUTTONS
export type Direction = keyof typeof PAD_DIRECTIONS
export type Pad = Pick<Gamepad, 'buttons' | 'axes' | 'mapping'>

export interface Stick {
  x: number
  y: number
  force: number
}

const DIRECTIONS = Object.keys(PAD_DIRECTIONS) as Direction[]
const STICK_EN_CROIX = 0.55

/** The pad in use, in this frame beside the last. */
export class Prise {
  constructor(
    readonly pad: Gamepad,
    private readonly etats: readonly boolean[],
    private readonly avant: readonly boolean[],
  ) {}

  tenu(nom: PadButton): boolean {
    return this.etats[PAD_BUTTONS[nom]] ?? false
  }

  /** Whether one of these went down in this frame. */
  appui(...noms: PadButton[]): boolean {
    return noms.some(nom => this.tenu(nom) && !this.avant[PAD_BUTTONS[nom]])
  }

  get unAppui(): boolean {
    return this.etats.some((presse, i) => presse && !this.avant[i])
  }

  get unTenu(): boolean {
    return this.etats.includes(true)
  }

  /** 0 is the left one. Without its dead zone. */
  stick(numero: 0 | 1): Stick {
    const [x = 0, y = 0] = this.pad.axes.slice(2 * numero)
    const brut = Math.hypot(x, y)
    if (brut < PAD_TUNING.mort) return { x: 0, y: 0, force: 0 }
    const force = Math.min(1, (brut - PAD_TUNING.mort) / (1 - PAD_TUNING.mort))
    return { x: (x / brut) * force, y: (y / brut) * force, force }
  }

  /** In a menu: the cross, else the left stick. */
  get direction(): Direction | null {
    const croix = DIRECTIONS.find(nom => this.tenu(nom))
    if (croix) return croix
    const [x = 0, y = 0] = this.pad.axes
    if (Math.max(Math.abs(x), Math.abs(y)) <= STICK_EN_CROIX) return null
    if (Math.abs(y) >= Math.abs(x)) return y < 0 ? 'haut' : 'bas'
    return x < 0 ? 'gauche' : 'droite'
  }
}

export function lireBoutons({ buttons, axes, mapping }: Pad, avant: readonly boolean[]): boolean[] {
  const etats = buttons.map(({ value = 0, pressed }, i) => {
    if (i !== PAD_BUTTONS.lt && i !== PAD_BUTTONS.rt) return pressed || value > 0.5
    // A digital trigger is pressed without a value.
    return value > PAD_TUNING.gachette[avant[i] ? 1 : 0] || (pressed && value === 0)
  })
  if (mapping !== 'standard' && buttons.length < 16 && axes.length >= 8) {
    for (const nom of DIRECTIONS) {
      const [x, y] = PAD_DIRECTIONS[nom]
      etats[PAD_BUTTONS[nom]] = x * axes[6] + y * axes[7] > 0.5
    }
  }
  return etats
}

/** A held direction acts at once, and then again and again. */
export class Repetition {
  private dir: Direction | null = null
  private repT = 0

  /** What is held now does nothing until it is let go. */
  bloquer(dir: Direction | null): void {
    this.dir = dir
    this.repT = Infinity
  }

  update(step: number, dir: Direction | null): Direction | null {
    const nouvelle = dir !== this.dir
    this.dir = dir
    this.repT -= step
    if (!nouvelle && this.repT > 0) return null
    this.repT = PAD_TUNING.rep[nouvelle ? 0 : 1]
    return dir
  }
}
