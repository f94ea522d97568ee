// The mixing desk: three buses, one for each volume of the settings, a reverberation that they share, and the
// few moves that every sound is made with. Times are those of the audio clock.
import { between } from '../../shared/random'
import { limiter } from '../../sons/son-kit'
import type { GameOptions } from '../types'

export const AUDIO_MIX = {
  musique: 0.4,
  ambiance: 0.4,
  effets: 0.6,
  /** Seconds that the music is scheduled ahead. */
  avance: 0.4,
  /** Metres within which an enemy raises the combat layer. */
  combat: 18,
  pas: 1.75,
  echoPas: 0.35,
}
/** Exponential ramps can't reach 0. */
const SILENCE = 0.0001
const REVERB = { seconds: 3.2, decay: 2.6, send: 0.55 }
/** What a bus sends into it at full volume: music stays in front of its own echo. */
const ECHOS = { musique: 0.9, ambiance: 1.3, effets: 1 }
const VOLUME_LAG = 0.05

export type Volumes = Pick<GameOptions, 'musique' | 'ambiance' | 'effets'>

export class Mixage {
  readonly master: GainNode
  readonly mus: GainNode
  readonly amb: GainNode
  readonly fx: GainNode
  readonly combatBus: GainNode
  readonly revIn: GainNode
  /** Where the instruments play: a track of its own for each theme, so that the last one can be faded out. */
  theme: GainNode
  /** For each bus and track its way into the reverberation, which follows the same volume. */
  private readonly echos = new WeakMap<AudioNode, AudioNode>()

  constructor(
    readonly ctx: BaseAudioContext,
    private readonly noise: AudioBuffer,
    public volumes: Volumes,
    sortie = limiter(ctx),
  ) {
    this.master = this.gain(1, sortie)
    this.mus = this.gain(this.niveau('musique'), this.master)
    this.amb = this.gain(this.niveau('ambiance'), this.master)
    this.fx = this.gain(this.niveau('effets'), this.master)
    const rev = new ConvolverNode(ctx, { buffer: reponse(ctx) })
    rev.connect(this.master)
    this.revIn = this.gain(REVERB.send, rev)
    for (const [bus, volume] of this.buses()) this.echos.set(bus, this.gain(this.echo(volume), this.revIn))
    this.combatBus = this.piste(this.mus, 0)
    this.theme = this.piste(this.mus)
  }

  get now(): number {
    return this.ctx.currentTime
  }

  niveau(volume: keyof Volumes): number {
    return AUDIO_MIX[volume] * this.volumes[volume]
  }

  regler(volumes: Volumes): void {
    this.volumes = volumes
    for (const [bus, volume] of this.buses())
      this.doser(bus, this.niveau(volume), VOLUME_LAG, this.echo(volume))
  }

  /** A way into a bus with a volume of its own. */
  piste(bus: AudioNode, gain = 1): GainNode {
    const piste = this.gain(gain, bus)
    this.echos.set(piste, this.gain(gain, this.echos.get(bus)!))
    return piste
  }

  /** A way into a bus from one side: −1 left, 1 right. */
  cote(bus: AudioNode, pan: number): AudioNode {
    const [direct, echo] = [bus, this.echos.get(bus)!].map(into => {
      const node = new StereoPannerNode(this.ctx, { pan })
      node.connect(into)
      return node
    })
    this.echos.set(direct, echo)
    return direct
  }

  /** Moves a bus or track, and its echo with it, to a level, most of the way within `lag` seconds. */
  doser(piste: GainNode, niveau: number, lag: number, echo = niveau): void {
    piste.gain.setTargetAtTime(niveau, this.now, lag)
    ;(this.echos.get(piste) as GainNode).gain.setTargetAtTime(echo, this.now, lag)
  }

  /** The gain of one sound, into a bus and, unless it is `dry`, into the reverberation. */
  voix(bus: AudioNode, dry = false): GainNode {
    const node = this.gain(SILENCE, bus)
    if (!dry) node.connect(this.echos.get(bus)!)
    return node
  }

  /** Swells to `peak`, holds it for `hold`, and dies away. */
  env(node: GainNode, t: number, attack: number, peak: number, decay: number, hold = 0): GainNode {
    node.gain.setValueAtTime(SILENCE, t).exponentialRampToValueAtTime(peak, t + attack)
    if (hold) node.gain.setValueAtTime(peak, t + attack + hold)
    node.gain.exponentialRampToValueAtTime(SILENCE, t + attack + hold + decay)
    return node
  }

  osc(
    type: OscillatorType,
    frequency: number,
    start: number,
    stop: number,
    into: AudioNode,
    detune = 0,
  ): OscillatorNode {
    const node = new OscillatorNode(this.ctx, { type, detune })
    node.frequency.setValueAtTime(frequency, start)
    node.connect(into)
    node.start(start)
    node.stop(stop)
    return node
  }

  filtre(type: BiquadFilterType, frequency: number, into: AudioNode, Q = 1): BiquadFilterNode {
    const node = new BiquadFilterNode(this.ctx, { type, frequency, Q })
    node.connect(into)
    return node
  }

  gain(gain: number, into: AudioNode): GainNode {
    const node = new GainNode(this.ctx, { gain })
    node.connect(into)
    return node
  }

  noiseHit(
    t: number,
    type: BiquadFilterType,
    frequency: number,
    peak: number,
    decay: number,
    bus: AudioNode = this.fx,
    rate = 1,
    Q = 1,
  ): BiquadFilterNode {
    const source = new AudioBufferSourceNode(this.ctx, { buffer: this.noise, playbackRate: rate })
    const filtre = this.filtre(type, frequency, this.env(this.voix(bus, true), t, 0.003, peak, decay), Q)
    source.connect(filtre)
    source.start(t, between(0, 0.5))
    source.stop(t + decay + 0.05)
    return filtre
  }

  private buses(): [GainNode, keyof Volumes][] {
    return [
      [this.mus, 'musique'],
      [this.amb, 'ambiance'],
      [this.fx, 'effets'],
    ]
  }

  private echo(volume: keyof Volumes): number {
    return ECHOS[volume] * this.volumes[volume]
  }
}

function reponse(ctx: BaseAudioContext): AudioBuffer {
  const n = Math.floor(ctx.sampleRate * REVERB.seconds)
  const buffer = ctx.createBuffer(2, n, ctx.sampleRate)
  for (const channel of [0, 1]) {
    const samples = buffer.getChannelData(channel)
    for (let i = 0; i < n; i++) samples[i] = between(-1, 1) * (1 - i / n) ** REVERB.decay
  }
  return buffer
}
