// The conductor: holds the theme, its drones and the beat, and lets the combat layer swell with the danger.
import { type Drone, drone, hertz } from './instruments'
import { AUDIO_MIX, type Mixage } from './mixage'
import { combatBeat, MUSIC_THEMES, play, type ThemeName } from './themes'

/** Seconds. */
const FONDU = 2.5
/** Per second: fear comes quickly and leaves slowly. */
const DANGER = { monte: 1.5, retombe: 0.25, audible: 0.03 }

export class Musique {
  /** Null is silence; not set before the first choice. */
  theme?: ThemeName | null
  dangerK = 0
  private drones: Drone[] = []
  private next: number
  private beat = 0

  constructor(private readonly mix: Mixage) {
    this.next = mix.now + 0.2
  }

  setTheme(theme: ThemeName | null): void {
    if (theme === this.theme) return
    const { mix } = this
    const { now } = mix
    this.theme = theme
    for (const { g, stop } of this.drones.splice(0)) {
      g.gain.setTargetAtTime(0, now, 0.8)
      stop(now + 4)
    }
    const { gain } = mix.mus
    gain.cancelScheduledValues(now).setValueAtTime(gain.value, now)
    gain.linearRampToValueAtTime(theme ? mix.niveau('musique') : 0, now + FONDU)
    if (!theme) return
    this.drones = MUSIC_THEMES[theme].bourdon.map(note =>
      drone(mix, hertz(note), theme === 'cave' ? 0.16 : 0.09, theme === 'fuite' ? 400 : 260),
    )
    this.beat = 0
    this.next = Math.max(this.next, now + 0.3)
  }

  /** `danger` from 0 to 1. */
  update(step: number, danger: number): void {
    this.dangerK +=
      (danger - this.dangerK) * Math.min(1, step * (danger > this.dangerK ? DANGER.monte : DANGER.retombe))
    this.mix.combatBus.gain.setTargetAtTime(this.combative ? 0.9 * this.dangerK : 0, this.mix.now, 0.2)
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
