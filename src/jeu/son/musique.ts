// The conductor: holds the theme, its drones and the beat, and lets the combat layer swell with the danger.
import { type Drone, drone, hertz } from './instruments'
import { AUDIO_MIX, type Mixage } from './mixage'
import { combatBeat, MUSIC_THEMES, play, type ThemeName } from './themes'

/** Seconds in which a theme that ends loses most of its voice. */
const FONDU = 0.6
/** Gain of the combat layer and of its echo at full danger. */
const COMBAT = { direct: 2.4, echo: 15 }
/** Per second: fear comes quickly and leaves slowly. */
const DANGER = { monte: 1.5, retombe: 0.25, audible: 0.03 }
/** Under a screen: what is left of the flight's theme, and seconds in which most of the fight is gone, and back. */
const ECRAN = { fuite: 0.3, baisse: 0.4, revient: 0.2 }

export class Musique {
  /** Null is silence; not set before the first choice. */
  theme?: ThemeName | null
  dangerK = 0
  private drones: Drone[] = []
  private next: number
  private beat = 0
  private enPause = false

  constructor(private readonly mix: Mixage) {
    this.next = mix.now + 0.2
  }

  setTheme(theme: ThemeName | null): void {
    if (theme === this.theme) return
    const { mix } = this
    this.theme = theme
    // What it has begun would otherwise sound on, and be heard again with the next theme.
    mix.doser(mix.theme, 0, FONDU)
    mix.theme = mix.piste(mix.mus)
    for (const stop of this.drones.splice(0)) stop(mix.now + 8 * FONDU)
    if (!theme) return
    this.drones = MUSIC_THEMES[theme].bourdon.map(note =>
      drone(mix, hertz(note), 0.09, theme === 'fuite' ? 400 : 260),
    )
    this.beat = 0
    this.next = Math.max(this.next, mix.now + 0.3)
  }

  /** The world stands still until the next update: drums would go on for a fight that doesn't. */
  pause(): void {
    this.enPause = true
    this.mix.doser(this.mix.combatBus, 0, ECRAN.baisse)
    if (this.theme === 'fuite') this.mix.doser(this.mix.theme, ECRAN.fuite, ECRAN.baisse)
  }

  /** `danger` from 0 to 1. */
  update(step: number, danger: number): void {
    if (this.enPause) this.mix.doser(this.mix.theme, 1, ECRAN.revient)
    this.enPause = false
    this.dangerK +=
      (danger - this.dangerK) * Math.min(1, step * (danger > this.dangerK ? DANGER.monte : DANGER.retombe))
    const k = this.combative ? this.dangerK : 0
    this.mix.doser(this.mix.combatBus, COMBAT.direct * k, 0.2, COMBAT.echo * k)
  }

  /** Writes the beats that begin before `until`. */
  schedule(until = this.mix.now + AUDIO_MIX.avance): void {
    const { mix } = this
    const theme = MUSIC_THEMES[this.theme ?? 'foret']
    const L = 60 / theme.bpm
    for (; this.next < until; this.next += L, this.beat++) {
      if (this.theme) play(mix, theme, this.beat, this.next, L)
      if (this.combative && this.dangerK >= DANGER.audible) combatBeat(mix, theme, this.beat, this.next, L)
    }
  }

  private get combative(): boolean {
    return Boolean(this.theme) && this.theme !== 'fuite'
  }
}
