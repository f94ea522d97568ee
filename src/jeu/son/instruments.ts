// The instruments of the music. Chords are MIDI notes, single pitches hertz; `t` and `dur` are seconds.
import { between } from '../../shared/random'
import type { Mixage } from './mixage'

/**
 * `osc` wants a stopping time at the start, and a drone doesn't know its own. One that nobody ends
 * falls silent after an hour.
 */
const DRONE_SECONDS = 3600

/** Ends it at a time. */
export type Drone = (when: number) => void

/**
 * Note 69 is 440 Hz and 12 notes double it: 81 gives 880, 57 gives 220.
 */
export function hertz(note: number): number {
  return 440 * 2 ** ((note - 69) / 12)
}

/** Two saws under a filter that breathes. */
export function drone(mix: Mixage, freq: number, level: number, cutoff: number): Drone {
  const t = mix.now
  const g = mix.voix(mix.theme)
  g.gain.setValueAtTime(0, t).setTargetAtTime(level, t, 2)
  const filtre = mix.filtre('lowpass', cutoff, g, 2)
  // A sine of 0.07 Hz moves the filter by 40% either way, once in about 14 s: a cutoff of 500
  // wanders between 300 and 700.
  const souffle = new GainNode(mix.ctx, { gain: 0.4 * cutoff })
  souffle.connect(filtre.frequency)
  const sources = [
    ...[-7, 6].map(cents => mix.osc('sawtooth', freq, t, t + DRONE_SECONDS, filtre, cents)),
    mix.osc('sine', 0.07, t, t + DRONE_SECONDS, souffle),
  ]
  // A later `stop` replaces the one set at the start. It cuts the saws without a fade, and ends
  // the slow sine too.
  return when => {
    for (const source of sources) source.stop(when)
  }
}

export function pad(
  mix: Mixage,
  notes: readonly number[],
  t: number,
  dur: number,
  level: number,
  cutoff = 800,
): void {
  // For 4 s: swells for 1.2, holds for 1.6, fades for 1.4. It ends at 4.2 s, a little into the
  // next chord, and the saws last until 4.4.
  const filtre = mix.filtre(
    'lowpass',
    cutoff,
    mix.env(mix.voix(mix.theme), t, 0.3 * dur, level, 0.35 * dur, 0.4 * dur),
  )
  for (const note of notes)
    for (const cents of [-9, 8]) mix.osc('sawtooth', hertz(note), t, t + 1.1 * dur, filtre, cents)
}

export function bell(mix: Mixage, freq: number, t: number, level: number): void {
  const voix = mix.env(mix.voix(mix.theme), t, 0.005, level, 2.8)
  mix.osc('sine', freq, t, t + 3, voix)
  // A partial that is no whole multiple of the pitch gives the metallic ring. It passes through
  // the same envelope, but stops halfway.
  mix.osc('sine', 2.76 * freq, t, t + 1.5, mix.gain(0.35, voix))
}

export function pluck(mix: Mixage, freq: number, t: number, level: number): void {
  const filtre = mix.filtre('lowpass', 5200, mix.env(mix.voix(mix.theme), t, 0.003, level, 1.1), 3)
  // The filter closes within 0.4 s while the volume takes 1.1 s, so the note turns dull before it
  // fades.
  filtre.frequency.setValueAtTime(5200, t).exponentialRampToValueAtTime(500, t + 0.4)
  mix.osc('sawtooth', freq, t, t + 1.2, filtre)
  mix.osc('square', 2 * freq, t, t + 0.4, filtre, 4)
}

/**
 * `dur` must exceed about 1.06 s: below that, the hold of 0.85 × `dur` − 0.9 turns negative and
 * would fall before the end of the attack.
 */
export function organ(mix: Mixage, notes: readonly number[], t: number, dur: number, level: number): void {
  const filtre = mix.filtre(
    'lowpass',
    1500,
    mix.env(mix.voix(mix.theme), t, 0.9, level, 0.2 * dur, 0.85 * dur - 0.9),
  )
  for (const note of notes) {
    mix.osc('square', hertz(note), t, t + 1.1 * dur, filtre)
    mix.osc('triangle', hertz(note + 12), t, t + 1.1 * dur, filtre, 3)
  }
}

/** Saws through the two formants of an open "ah". */
export function choir(mix: Mixage, notes: readonly number[], t: number, dur: number, level: number): void {
  const voix = mix.env(mix.voix(mix.theme), t, 0.4 * dur, level, 0.6 * dur)
  for (const formant of [720, 1150]) {
    const filtre = mix.filtre('bandpass', formant, voix, 6)
    // Each note sounds once per formant, each time with its own random detuning, which makes one
    // chord seem several voices.
    for (const note of notes) mix.osc('sawtooth', hertz(note), t, t + dur, filtre, between(-12, 12))
  }
}

export function pulse(mix: Mixage, freq: number, t: number, dur: number, level: number): void {
  const filtre = mix.filtre('lowpass', 900, mix.env(mix.voix(mix.theme, true), t, 0.01, level, dur))
  filtre.frequency.setValueAtTime(900, t).exponentialRampToValueAtTime(160, t + dur)
  mix.osc('sawtooth', freq, t, t + dur + 0.05, filtre)
}

/**
 * `bus` has to be one that the desk knows, made by `piste` or `cote` or one of its three: `voix`
 * looks up its echo. The default is read at each call and so follows a change of theme.
 */
export function stab(mix: Mixage, notes: readonly number[], t: number, level: number, bus = mix.theme): void {
  const filtre = mix.filtre('bandpass', 1400, mix.env(mix.voix(bus), t, 0.008, level, 0.16), 0.8)
  for (const note of notes) mix.osc('sawtooth', hertz(note), t, t + 0.25, filtre, between(-8, 8))
}

export function tom(mix: Mixage, t: number, level: number, bus = mix.theme, freq = 120): void {
  const peau = mix.osc('sine', freq, t, t + 0.4, mix.env(mix.voix(bus), t, 0.004, level, 0.35))
  // The skin drops from 120 to about 50 Hz in 0.25 s.
  peau.frequency.exponentialRampToValueAtTime(0.42 * freq, t + 0.25)
  mix.noiseHit(t, 'lowpass', 900, 0.25 * level, 0.08, bus)
}
