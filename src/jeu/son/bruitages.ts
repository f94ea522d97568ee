// The short sounds of what Dada does and of the screens, and those of a monster that stitches itself together.
import { between } from '../../shared/random'
import type { Mixage } from './mixage'

export function bip(mix: Mixage, freq = 880, peak = 0.04, decay = 0.06): void {
  const t = mix.now
  mix.osc('square', freq, t, t + decay + 0.02, mix.env(mix.voix(mix.fx, true), t, 0.003, peak, decay))
}

/** The latch, then the hinge. */
export function porte(mix: Mixage): void {
  const t = mix.now
  mix.noiseHit(t, 'bandpass', 2600, 0.25, 0.05, mix.fx, 1.2, 4)
  const gond = mix.filtre('bandpass', 1100, mix.env(mix.voix(mix.fx), t + 0.1, 0.2, 0.09, 0.65), 10)
  mix
    .osc('sawtooth', between(160, 220), t + 0.1, t + 1, gond)
    .frequency.linearRampToValueAtTime(between(240, 320), t + 0.8)
}

export function objet(mix: Mixage, kind: string): void {
  const { now: t, fx } = mix
  if (/arme|munitions/.test(kind)) {
    mix.noiseHit(t, 'bandpass', 3000, 0.22, 0.04, fx, 1.2, 6)
    mix.noiseHit(t + 0.09, 'bandpass', 2200, 0.18, 0.05, fx, 1.1, 6)
  } else if (kind.includes('document')) {
    mix.noiseHit(t, 'highpass', 3500, 0.12, 0.22, fx, 0.8)
    mix.noiseHit(t + 0.15, 'highpass', 4200, 0.08, 0.12)
  } else if (kind.includes('clé')) {
    for (const at of [t, t + 0.05, t + 0.1])
      mix.osc(
        'triangle',
        between(2600, 3800),
        at,
        at + 0.18,
        mix.env(mix.voix(fx, true), at, 0.002, 0.05, 0.15),
      )
  } else {
    mix.noiseHit(t, 'bandpass', 1200, 0.15, 0.12, fx, 0.8)
    mix.noiseHit(t + 0.06, 'lowpass', 400, 0.12, 0.08)
  }
}

/** A dressing torn open. */
export function soin(mix: Mixage): void {
  mix.noiseHit(mix.now, 'highpass', 2500, 0.2, 0.25, mix.fx, 1.4)
  mix.noiseHit(mix.now + 0.3, 'highpass', 3000, 0.15, 0.18, mix.fx, 1.6)
}

export function radio(mix: Mixage): void {
  const t = mix.now
  mix.noiseHit(t, 'bandpass', 1800, 0.18, 0.6, mix.fx, 1, 1.5)
  mix.osc('square', 1250, t + 0.5, t + 0.65, mix.env(mix.voix(mix.fx, true), t + 0.5, 0.005, 0.06, 0.12))
}

/** Each takes its loudness, from 0 to 1. */
export const COUTURES = { chair, os, reveil }

function chair(mix: Mixage, fort: number): void {
  const { now: t, fx } = mix
  mix.noiseHit(
    t,
    'bandpass',
    between(380, 650),
    0.3 * fort,
    between(0.12, 0.22),
    fx,
    between(0.35, 0.55),
    2.5,
  )
  mix.noiseHit(t + 0.06, 'lowpass', 320, 0.2 * fort, 0.2, fx, 0.4)
}

function os(mix: Mixage, fort: number): void {
  const craquements = Math.floor(between(2, 5))
  for (let k = 0; k < craquements; k++)
    mix.noiseHit(
      mix.now + k * between(0.03, 0.08),
      'highpass',
      between(1800, 3200),
      0.2 * fort,
      0.025,
      mix.fx,
      1.3,
      1.5,
    )
}

/** The groan of something that gets up. */
function reveil(mix: Mixage, fort: number): void {
  const [t, duree, f] = [mix.now, between(1.1, 1.6), between(62, 85)]
  const gorge = mix.filtre('bandpass', 420, mix.env(mix.voix(mix.fx), t, 0.25, 0.16 * fort, duree - 0.25), 3)
  gorge.frequency.setValueAtTime(420, t).linearRampToValueAtTime(700, t + duree)
  const { frequency } = mix.osc('sawtooth', f, t, t + duree + 0.05, gorge)
  frequency.linearRampToValueAtTime(1.35 * f, t + 0.7 * duree).linearRampToValueAtTime(1.1 * f, t + duree)
  mix.noiseHit(t, 'bandpass', 500, 0.25 * fort, 0.25, mix.fx, 0.45, 2)
}
