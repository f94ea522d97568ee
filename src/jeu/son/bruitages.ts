// The short sounds of what Dada does and of the screens, and those of a monster that stitches itself together.
import { between } from '../../shared/random'
import type { Mixage } from './mixage'

/**
 * The square wave outlasts its envelope by 0.017 s, so it is cut when already silent. `peak` must
 * be above 0, because `env` ramps to it exponentially.
 */
export function bip(mix: Mixage, freq = 880, peak = 0.12, decay = 0.06): void {
  const t = mix.now
  mix.osc('square', freq, t, t + decay + 0.02, mix.env(mix.voix(mix.fx, true), t, 0.003, peak, decay))
}

/** The latch, then the hinge. */
export function porte(mix: Mixage, fort = 1, bus: AudioNode = mix.fx): void {
  const t = mix.now
  mix.noiseHit(t, 'bandpass', 2600, 1.4 * fort, 0.05, bus, 1.2, 4)
  // The hinge starts 0.1 s after the latch, swells for 0.2 s and dies away in 0.65 s: silent at
  // 0.95 s, just before its saw stops at 1 s.
  const gond = mix.filtre('bandpass', 1100, mix.env(mix.voix(bus), t + 0.1, 0.2, 1.1 * fort, 0.65), 10)
  mix
    .osc('sawtooth', between(160, 220), t + 0.1, t + 1, gond)
    .frequency.linearRampToValueAtTime(between(240, 320), t + 0.8)
}

/**
 * The first match wins, and it is a search within `kind`, so a kind that holds both "arme" and
 * "document" sounds like a weapon. Whatever matches nothing gets the dull thud at the end.
 */
export function objet(mix: Mixage, kind: string): void {
  const { now: t, fx } = mix
  if (/arme|munitions/.test(kind)) {
    mix.noiseHit(t, 'bandpass', 3000, 2.2, 0.04, fx, 1.2, 6)
    mix.noiseHit(t + 0.09, 'bandpass', 2200, 1.8, 0.05, fx, 1.1, 6)
  } else if (kind.includes('document')) {
    mix.noiseHit(t, 'highpass', 3500, 0.24, 0.22, fx, 0.8)
    mix.noiseHit(t + 0.15, 'highpass', 4200, 0.16, 0.12)
  } else if (kind.includes('clé')) {
    // Three small strokes 0.05 s apart, each with a pitch of its own; they ring for 0.15 s and so
    // overlap into a jingle.
    for (const at of [t, t + 0.05, t + 0.1])
      mix.osc(
        'triangle',
        between(2600, 3800),
        at,
        at + 0.18,
        mix.env(mix.voix(fx, true), at, 0.002, 0.12, 0.15),
      )
  } else {
    mix.noiseHit(t, 'bandpass', 1200, 1.2, 0.12, fx, 0.8)
    mix.noiseHit(t + 0.06, 'lowpass', 400, 1, 0.08)
  }
}

/** A dressing torn open. */
export function soin(mix: Mixage): void {
  mix.noiseHit(mix.now, 'highpass', 2500, 0.25, 0.25, mix.fx, 1.4)
  mix.noiseHit(mix.now + 0.3, 'highpass', 3000, 0.18, 0.18, mix.fx, 1.6)
}

export function radio(mix: Mixage): void {
  const t = mix.now
  mix.noiseHit(t, 'bandpass', 1800, 0.3, 0.6, mix.fx, 1, 1.5)
  // The tone comes in at 0.5 s, while the last of the 0.6 s hiss is still dying away.
  mix.osc('square', 1250, t + 0.5, t + 0.65, mix.env(mix.voix(mix.fx, true), t + 0.5, 0.005, 0.09, 0.12))
}

/** Each takes its loudness, from 0 to 1, and its way into the effects. */
export const COUTURES = { chair, os, reveil }

/**
 * A slowed noise for the tear, with a low thump 0.06 s later. The random band, length and speed
 * make each call differ.
 */
function chair(mix: Mixage, fort: number, bus: AudioNode): void {
  const t = mix.now
  mix.noiseHit(
    t,
    'bandpass',
    between(380, 650),
    2.5 * fort,
    between(0.12, 0.22),
    bus,
    between(0.35, 0.55),
    2.5,
  )
  mix.noiseHit(t + 0.06, 'lowpass', 320, 1.7 * fort, 0.2, bus, 0.4)
}

function os(mix: Mixage, fort: number, bus: AudioNode): void {
  const craquements = Math.floor(between(2, 5))
  // The gap is drawn anew for each crack and multiplied by `k`: the first sounds at once, the
  // second after 0.03 to 0.08 s, the third after 0.06 to 0.16 s.
  for (let k = 0; k < craquements; k++)
    mix.noiseHit(
      mix.now + k * between(0.03, 0.08),
      'highpass',
      between(1800, 3200),
      0.9 * fort,
      0.025,
      bus,
      1.3,
      1.5,
    )
}

/** The groan of something that gets up. */
function reveil(mix: Mixage, fort: number, bus: AudioNode): void {
  const [t, duree, f] = [mix.now, between(1.1, 1.6), between(62, 85)]
  // Attack and decay add up to `duree`, which is at least 1.1 s, so the decay stays positive.
  const gorge = mix.filtre('bandpass', 420, mix.env(mix.voix(bus), t, 0.25, 1.25 * fort, duree - 0.25), 3)
  gorge.frequency.setValueAtTime(420, t).linearRampToValueAtTime(700, t + duree)
  const { frequency } = mix.osc('sawtooth', f, t, t + duree + 0.05, gorge)
  // From 70 Hz the voice climbs to 94.5 at 70% of its length, then sinks to 77.
  frequency.linearRampToValueAtTime(1.35 * f, t + 0.7 * duree).linearRampToValueAtTime(1.1 * f, t + duree)
  mix.noiseHit(t, 'bandpass', 500, 1.9 * fort, 0.25, bus, 0.45, 2)
}
