// The workbench on which a short sound is made sample by sample, without the audio platform: noise, filters,
// resonances and pings, mixed into one buffer. Times in seconds, frequencies in hertz.
import { TAU } from '../../shared/maths'
import { type Generator, uniform } from '../../shared/random'

export type Tampon = Float32Array<ArrayBuffer>
export type Filtre = 'lp' | 'hp' | 'bp'
export type Mode = readonly [frequency: number, decay: number, weight: number]

/** ln 1000: a decay is the time to −60 dB. */
const SOIXANTE_DB = 6.9078
/** Samples between two settings of a sweeping filter. */
const BALAYAGE = 32

export function synthKit(sr: number, duration: number, R: Generator): SynthKit {
  return new SynthKit(sr, duration, R)
}

export class SynthKit {
  readonly out: Tampon

  constructor(
    readonly sr: number,
    duration: number,
    readonly R: Generator,
  ) {
    this.out = this.vide(duration)
  }

  rnd(a: number, b: number): number {
    return uniform(this.R, a, b)
  }

  vide(duration: number): Tampon {
    return new Float32Array(Math.ceil(duration * this.sr))
  }

  bruit(duration: number): Tampon {
    return this.vide(duration).map(() => 2 * this.R() - 1)
  }

  /** A biquad, in place; it sweeps from `f` to `f2`. */
  filtre(x: Tampon, type: Filtre, f: number, Q = Math.SQRT1_2, f2 = f): Tampon {
    let [b0, b1, b2, a1, a2] = this.biquad(type, f, Q)
    let [x1, x2, y1, y2] = [0, 0, 0, 0]
    for (let i = 0; i < x.length; i++) {
      if (f2 !== f && i % BALAYAGE === 0)
        [b0, b1, b2, a1, a2] = this.biquad(type, f * (f2 / f) ** (i / x.length), Q)
      const y = b0 * x[i] + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2
      x2 = x1
      x1 = x[i]
      y2 = y1
      y1 = y
      x[i] = y
    }
    return x
  }

  env(x: Tampon, attack: number, decay: number): Tampon {
    const montee = Math.max(1, Math.round(attack * this.sr))
    const g = this.chute(decay)
    let niveau = 1
    for (let i = 0; i < x.length; i++) {
      x[i] *= i < montee ? i / montee : niveau
      if (i >= montee) niveau *= g
    }
    return x
  }

  /** What a resonator makes of `x`, in a new buffer. */
  mode(x: Tampon, f: number, decay: number, dur = decay): Tampon {
    const y = new Float32Array(Math.max(x.length, Math.ceil(dur * this.sr)))
    const r = this.chute(decay)
    const c = 2 * r * Math.cos(this.pulsation(f))
    let [y1, y2] = [0, 0]
    for (let i = 0; i < y.length; i++) {
      const valeur = (i < x.length ? x[i] : 0) + c * y1 - r * r * y2
      y2 = y1
      y1 = valeur
      y[i] = valeur
    }
    return y
  }

  modes(x: Tampon, modes: readonly Mode[], dur: number): Tampon {
    const somme = this.vide(dur)
    for (const [f, decay, weight] of modes) {
      const y = this.norm(this.mode(x, f, decay, dur))
      for (let i = 0; i < somme.length; i++) somme[i] += weight * y[i]
    }
    return this.norm(somme)
  }

  norm(x: Tampon): Tampon {
    let crete = 0
    for (let i = 0; i < x.length; i++) crete = Math.max(crete, Math.abs(x[i]))
    if (crete > 0) for (let i = 0; i < x.length; i++) x[i] /= crete
    return x
  }

  /** A click. */
  choc(duration = 0.002): Tampon {
    return this.env(this.bruit(3 * duration), 0.0002, duration)
  }

  mix(x: Tampon, at: number, gain: number): void {
    const { out } = this
    const debut = Math.round(at * this.sr)
    this.norm(x)
    for (let i = Math.max(0, -debut); i < x.length && debut + i < out.length; i++)
      out[debut + i] += gain * x[i]
  }

  /** A sine that dies away, and glides to `glide` times its pitch meanwhile. */
  ping(at: number, f: number, decay: number, amp: number, glide = 1): void {
    const { sr, out } = this
    const debut = Math.round(at * sr)
    const n = Math.min(Math.ceil(7 * decay * sr), out.length - debut)
    const montee = Math.max(1, Math.round(0.0006 * sr))
    const g = Math.exp(-1 / (decay * sr))
    const glissade = Math.log(glide)
    let phase = this.rnd(0, 0.5)
    let niveau = amp
    for (let i = 0; i < n; i++) {
      phase += (TAU * f * Math.exp(Math.min(((i / sr) * glissade) / (4 * decay), glissade))) / sr
      out[debut + i] += Math.sin(phase) * niveau * Math.min(1, i / montee)
      niveau *= g
    }
  }

  bulle(at: number, f: number, decay: number, amp: number, glide = 1.8): void {
    this.ping(at, f, decay, amp, glide)
  }

  /** Many small pings, the most and the loudest at the start. */
  grains(
    at: number,
    spread: number,
    count: number,
    f1: number,
    f2: number,
    d1: number,
    d2: number,
    amp: number,
    shape = 1.5,
  ): void {
    const { R } = this
    for (let i = 0; i < count; i++) {
      const r = R() ** shape
      this.ping(at + r * spread, f1 * (f2 / f1) ** R(), this.rnd(d1, d2), amp * R() ** 1.6 * (1 - 0.7 * r))
    }
  }

  /** The factor from one sample to the next of something that dies away in `decay` seconds. */
  chute(decay: number): number {
    return Math.exp(-SOIXANTE_DB / (decay * this.sr))
  }

  private pulsation(f: number): number {
    return (TAU * Math.min(f, 0.45 * this.sr)) / this.sr
  }

  private biquad(type: Filtre, f: number, Q: number): number[] {
    const w = this.pulsation(f)
    const cos = Math.cos(w)
    const alpha = Math.sin(w) / (2 * Q)
    const haut =
      type === 'lp'
        ? [(1 - cos) / 2, 1 - cos, (1 - cos) / 2]
        : type === 'hp'
          ? [(1 + cos) / 2, -(1 + cos), (1 + cos) / 2]
          : [alpha, 0, -alpha]
    return [...haut, -2 * cos, 1 - alpha].map(c => c / (1 + alpha))
  }
}

export function filteredNoise(
  kit: SynthKit,
  duration: number,
  type: Filtre,
  f: number,
  Q: number,
  attack: number,
  decay: number,
  f2 = f,
): Tampon {
  return kit.env(kit.filtre(kit.bruit(duration), type, f, Q, f2), attack, decay)
}
