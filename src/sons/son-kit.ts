// The guns' sounds, and the two primitives that explosions, quakes and clicks are composed of. A kit owns its
// audio context, which exists only after a first key or click: until it runs, nothing sounds and nothing waits.
import { between } from '../shared/random'

const KIT_GAIN = 0.5
const NOISE_SECONDS = 1.2
/** Louder than `knee` a sound is rounded off, up to `headroom` times full scale. */
const LIMIT = { knee: 0.7, headroom: 3, steps: 1025 }
const SILENT = 0.001
const BOLT_CLICKS: Readonly<Record<string, number>> = { open: 3400, back: 2200, close: 1600 }

interface Place {
  x: number
  y: number
  z: number
}

export class SoundKit {
  ctx: AudioContext | null = null
  noise!: AudioBuffer
  out!: GainNode
  /** Where all that plays on the context leaves it. */
  sortie!: AudioNode
  /** How loud a place is heard, and from which side (−1 left, 1 right): set by who knows the listener. */
  ecoute?: (at: Place) => { gain: number; pan: number }
  private level = 1

  unlock(): void {
    if (!this.ctx && typeof AudioContext !== 'undefined') this.connect(new AudioContext())
    if (this.ctx?.state === 'suspended') this.ctx.resume().catch(() => {})
  }

  /** Plays on this context from now on. */
  connect(ctx: AudioContext, sortie = limiter(ctx)): void {
    this.ctx = ctx
    this.noise = whiteNoise(ctx, NOISE_SECONDS)
    this.out = new GainNode(ctx, { gain: KIT_GAIN * this.level })
    this.out.connect(sortie)
    this.sortie = sortie
  }

  /** The player's volume of effects, 0 to 1. */
  setVolume(level: number): void {
    this.level = level
    if (this.ctx) this.out.gain.setTargetAtTime(KIT_GAIN * level, this.ctx.currentTime, 0.05)
  }

  /** Filtered noise that dies away. Like `thump`, only for a kit whose context runs. */
  burst(
    t: number,
    type: BiquadFilterType,
    frequency: number,
    peak: number,
    duration: number,
    rate = 1,
  ): void {
    const ctx = this.ctx!
    const source = new AudioBufferSourceNode(ctx, { buffer: this.noise, playbackRate: rate })
    source.connect(new BiquadFilterNode(ctx, { type, frequency })).connect(this.decay(t, peak, duration))
    source.start(t, between(0, 0.2))
    source.stop(t + duration + 0.02)
  }

  /** A tone that falls in pitch as it dies away. */
  thump(
    t: number,
    from: number,
    to: number,
    peak: number,
    duration: number,
    type: OscillatorType = 'sine',
  ): void {
    this.fall(t, type, from, to, 0.6 * duration, this.decay(t, peak, duration), duration + 0.02)
  }

  /** The three guns sound in Dada's hands, or from where somebody else fires. */
  shot(at?: Place): void {
    const t = this.now()
    if (t === null) return
    const kit = this.from(at)
    kit.burst(t, 'highpass', 1100, 1, 0.09, between(0.9, 1.1))
    kit.burst(t, 'lowpass', 1400, 0.55, 0.45)
    kit.fall(t, 'sine', 150, 45, 0.14, kit.decay(t, 0.9, 0.22), 0.25)
  }

  /** Explosions too, of any loudness. */
  blast(at?: Place, loudness?: number): void {
    const t = this.now()
    if (t === null) return
    const kit = this.from(at, loudness)
    kit.burst(t, 'highpass', 700, 1.3, 0.12, between(0.75, 0.85))
    kit.burst(t, 'lowpass', 900, 1.1, 0.9, 0.8)
    kit.burst(t + 0.01, 'bandpass', 260, 0.9, 0.35, 0.6)
    kit.thump(t, 110, 28, 1.4, 0.42)
  }

  rifle(at?: Place): void {
    const t = this.now()
    if (t === null) return
    const kit = this.from(at)
    kit.burst(t, 'highpass', 1800, 1.4, 0.06, 1.1)
    kit.burst(t, 'lowpass', 1200, 1, 1.1, 0.85)
    kit.thump(t, 150, 32, 1.2, 0.35)
  }

  /** False: the forward stroke. */
  pump(back = true): void {
    const t = this.now()
    if (t === null) return
    this.burst(t, 'bandpass', back ? 2600 : 1700, 0.45, 0.05, 1.3)
    this.burst(t + 0.012, 'bandpass', back ? 1200 : 900, 0.3, 0.07)
    this.thump(t, back ? 260 : 190, 110, 0.25, 0.06, 'triangle')
  }

  bolt(phase = 'open'): void {
    const t = this.now()
    if (t === null) return
    this.burst(t, 'bandpass', BOLT_CLICKS[phase] ?? 2000, 0.35, 0.04, 1.4)
    if (phase !== 'open') this.thump(t, 300, 140, 0.18, 0.05, 'triangle')
  }

  /** A spent shell that bounces. */
  clink(strength = 1): void {
    const t = this.now()
    if (t === null || strength < 0.05) return
    const pitch = between(3200, 4100)
    this.fall(t, 'triangle', pitch, pitch, 0.07, this.decay(t, 0.06 * strength, 0.07, 0.0005), 0.08)
  }

  /** The audio clock, or null while nothing can sound. */
  now(): number | null {
    return this.ctx?.state === 'running' ? this.ctx.currentTime : null
  }

  /** This kit, heard from a place, and as loud as that is far, unless the caller knows better. Only while it runs. */
  from(at?: Place, loudness?: number): this {
    if (!at || !this.ecoute) return this
    const { gain, pan } = this.ecoute(at)
    const out = new GainNode(this.ctx!, { gain: loudness ?? gain })
    out.connect(new StereoPannerNode(this.ctx!, { pan })).connect(this.out)
    return Object.create(this, { out: { value: out } })
  }

  private decay(t: number, peak: number, duration: number, floor = SILENT): GainNode {
    const node = new GainNode(this.ctx!)
    node.gain.setValueAtTime(peak, t).exponentialRampToValueAtTime(floor, t + duration)
    node.connect(this.out)
    return node
  }

  private fall(
    t: number,
    type: OscillatorType,
    from: number,
    to: number,
    glide: number,
    into: GainNode,
    length: number,
  ): void {
    const tone = new OscillatorNode(this.ctx!, { type })
    tone.frequency.setValueAtTime(from, t).exponentialRampToValueAtTime(to, t + glide)
    tone.connect(into)
    tone.start(t)
    tone.stop(t + length)
  }
}

/** The way out: shots, and what sounds beside them, add up to more than full scale, which would crackle. */
export function limiter(ctx: BaseAudioContext): AudioNode {
  const { knee, headroom, steps } = LIMIT
  const curve = Float32Array.from({ length: steps }, (_, i) => {
    const x = headroom * ((2 * i) / (steps - 1) - 1)
    const over = Math.abs(x) - knee
    return over <= 0 ? x : Math.sign(x) * (knee + (0.95 - knee) * Math.tanh(over / (0.95 - knee)))
  })
  const input = new GainNode(ctx, { gain: 1 / headroom })
  input.connect(new WaveShaperNode(ctx, { curve })).connect(ctx.destination)
  return input
}

export function whiteNoise(ctx: BaseAudioContext, seconds: number): AudioBuffer {
  const buffer = ctx.createBuffer(1, Math.floor(ctx.sampleRate * seconds), ctx.sampleRate)
  const samples = buffer.getChannelData(0)
  for (let i = 0; i < samples.length; i++) samples[i] = between(-1, 1)
  return buffer
}
