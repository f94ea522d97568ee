// What a place sounds like by itself: rain, wind, thunder, crickets, a house that creaks, a cellar that drips,
// and the Heart, heard through the floors.
import { between } from '../../shared/random'
import { whiteNoise } from '../../sons/son-kit'
import { elevationDe } from '../recit/presence'
import type { Mixage } from './mixage'
import { oreille } from './oreille'
import type { Ecoute } from './types'

/** Seconds to the first time, and between two times. */
const ATTENTES = {
  thunder: { premiere: [6, 18], puis: [14, 38] },
  creak: { premiere: [4, 10], puis: [6, 16] },
  drip: { premiere: [2, 6], puis: [1.5, 5] },
  cricket: { premiere: [1, 3], puis: [0.4, 2.2] },
} as const
/** Metres at which it is last heard; a metre of height counts as 2.5. Seconds between two beats. */
const COEUR = { portee: 60, hauteur: 2.5, calme: 3.33, affole: 0.9 }

/** Seconds of the two loops that rain and wind are made of: together they repeat after 77. */
const BOUCLES = [7, 11]

/**
 * Each key is also the name of a method of the class: `attendre` calls `this[bruit]()`, so a new
 * entry in ATTENTES needs a method of that name which takes no arguments.
 */
type Bruit = keyof typeof ATTENTES

/**
 * The constructor reads the map once, starts the endless loops of wind and rain, and settles which
 * passing sounds may occur; `update` then stirs the wind and counts the others down. Another map
 * or weather therefore needs a new instance.
 */
export class Ambiances {
  /** How wet the rain has made the ground, 0 to 1. */
  readonly mouille: number
  private readonly inside: boolean
  private readonly storm: boolean
  private readonly crickets: boolean
  private readonly wind: { flt: BiquadFilterNode; g: GainNode }
  private readonly windBase: number
  /**
   * Seconds left for each sound. A missing entry means that it has never been waited for, and
   * `attendre` then draws from `premiere`.
   */
  private readonly restes = new Map<Bruit, number>()
  private readonly heartAt: { x: number; y: number; z: number } | undefined
  /**
   * Seconds to the next beat. It runs down only while the heart can be heard.
   */
  private heartT = 1

  constructor(
    private readonly jeu: Ecoute,
    private readonly mix: Mixage,
  ) {
    const { map, carte } = jeu
    const inside = map.kind === 'interieur'
    const force = (map.meteoForce ?? 50) / 100
    // Indoors, a map that names no weather may still get rain, depending on `carte`; outdoors it
    // is clear.
    const meteo = map.meteo ?? (inside && carte.includes('ashford') ? 'pluie' : 'clair')
    const pleut = /pluie|orage/.test(meteo)
    this.inside = inside
    // Rain of strength 50 gives 0.3 + 0.7 × 0.5 = 0.65; the cap matters only above 100.
    this.mouille = pleut && !inside ? Math.min(1, 0.3 + 0.7 * force) : 0
    this.storm = meteo === 'orage'
    // Rain silences them only above strength 55, so the default of 50 lets them sing. A map
    // without a light counts as night.
    this.crickets = !inside && /nuit|aube/.test(map.lumiere ?? 'nuit') && !(pleut && force > 0.55)

    const souffles = BOUCLES.map(seconds => souffle(mix.ctx, seconds))
    if (pleut && inside) this.boucle(souffles, 'lowpass', 500, 0.7, 0.25 * (0.5 + force), 2)
    else if (pleut) this.boucle(souffles, 'bandpass', 1400, 0.5, 0.22 * (0.5 + force), 2)
    // Outdoors without a `vent`: 0.35 × (0.3 + 0.3) = 0.21.
    this.windBase = (inside ? 0.12 : 0.35) * (0.3 + (map.vent ?? (inside ? 20 : 30)) / 100)
    this.wind = this.boucle(souffles, 'bandpass', 400, 1.2, this.windBase, 3)

    const coeur = map.items.find(({ type, kind }) => type === 'furniture' && kind === 'fragment')
    // The map's y is the world's z; the world's y is height.
    this.heartAt = coeur && { x: coeur.x, z: coeur.y, y: elevationDe(jeu, coeur) }
  }

  update(step: number): void {
    const { ui, P } = this.jeu
    // An open menu freezes every countdown, while the loops play on.
    if (ui.open?.kind === 'menu') return
    const T = this.mix.now
    const { sin } = Math
    // The two sines add up to 380 at most, so the target stays between 0 and 760 Hz. Their
    // unrelated periods keep the gusts from sounding regular.
    this.wind.flt.frequency.setTargetAtTime(380 + 260 * sin(0.21 * T) + 120 * sin(0.53 * T), T, 0.5)
    this.wind.g.gain.setTargetAtTime(
      this.windBase * (0.7 + 0.45 * Math.max(0, sin(0.17 * T) * sin(0.41 * T))),
      T,
      0.6,
    )
    if (this.storm) this.attendre('thunder', step)
    if (this.crickets) this.attendre('cricket', step)
    if (this.inside) this.attendre('creak', step)
    if (this.inside && P.world.floor === 'b1') this.attendre('drip', step)
    this.heart(step)
  }

  thunder(): void {
    const { mix } = this
    const t = mix.now + between(0, 0.5)
    mix.noiseHit(t, 'lowpass', 220, 0.55, 3.2, mix.amb, 0.35)
    mix.noiseHit(t + 0.08, 'lowpass', 700, 0.25, 0.6, mix.amb, 0.6)
    const grondement = mix.osc('sine', 48, t, t + 2.7, mix.env(mix.voix(mix.amb, true), t, 0.05, 0.4, 2.5))
    grondement.frequency.exponentialRampToValueAtTime(26, t + 2.5)
  }

  cricket(): void {
    const { mix } = this
    const pitch = between(4200, 5200)
    const cote = mix.cote(mix.amb, between(-0.9, 0.9))
    for (let i = 0; i < 3; i++) {
      // Three chirps 0.07 s apart. Each lasts 0.06 s, so they never overlap, and `gain` instead of
      // `voix` keeps them out of the reverberation.
      const t = mix.now + 0.07 * i
      mix.osc('sine', pitch, t, t + 0.06, mix.env(mix.gain(0, cote), t, 0.005, 0.018, 0.045))
    }
  }

  creak(): void {
    const { mix } = this
    const [t, d, f] = [mix.now, between(0.4, 1.1), between(70, 140)]
    const bois = mix.filtre(
      'bandpass',
      between(600, 1300),
      mix.env(mix.voix(mix.amb), t, 0.3 * d, 0.05, 0.7 * d),
      8,
    )
    mix
      .osc('sawtooth', f, t, t + d + 0.05, bois)
      .frequency.linearRampToValueAtTime(f * between(0.8, 1.3), t + d)
  }

  drip(): void {
    const { mix } = this
    const [t, f] = [mix.now, between(900, 1700)]
    const goutte = mix.osc('sine', f, t, t + 0.15, mix.env(mix.voix(mix.amb), t, 0.002, 0.06, 0.12))
    goutte.frequency.exponentialRampToValueAtTime(0.45 * f, t + 0.08)
  }

  private heart(step: number): void {
    const { heartAt, mix } = this
    const { P, p, cine, rebours } = this.jeu
    if (!heartAt || p?.fin || cine) return
    const { x, y, z } = P.dada.root.position
    const distance = Math.hypot(x - heartAt.x, z - heartAt.z) + COEUR.hauteur * Math.abs(y - heartAt.y)
    // 20 m away and 4 m higher counts as 30 m: 0.5 ** 1.6, about 0.33.
    const fort = Math.max(0, 1 - distance / COEUR.portee) ** 1.6
    // Reached at about 55 m, before `portee`. It also keeps a peak of 0 from the exponential ramp
    // in `env`, which would throw.
    if (fort < 0.02) return
    this.heartT -= step
    if (this.heartT > 0) return
    // The countdown's start or end changes the pace only from the next beat on.
    this.heartT = rebours?.on ? COEUR.affole : COEUR.calme
    const cote = mix.cote(mix.amb, oreille(this.jeu, heartAt).pan)
    for (const [retard, poids] of [
      [0, 1],
      [0.2, 0.7],
    ]) {
      const t = mix.now + retard
      const coup = mix.osc(
        'sine',
        62,
        t,
        t + 0.4,
        mix.env(mix.voix(cote), t, 0.01, 1.06 * fort * poids, 0.32),
      )
      coup.frequency.exponentialRampToValueAtTime(32, t + 0.22)
    }
  }

  private attendre(bruit: Bruit, step: number): void {
    const { premiere, puis } = ATTENTES[bruit]
    // A step longer than the wait plays the sound once, and the excess is dropped.
    const reste = (this.restes.get(bruit) ?? between(premiere[0], premiere[1])) - step
    this.restes.set(bruit, reste > 0 ? reste : between(puis[0], puis[1]))
    if (reste <= 0) this[bruit]()
  }

  private boucle(
    buffers: AudioBuffer[],
    type: BiquadFilterType,
    frequency: number,
    Q: number,
    level: number,
    lag: number,
  ) {
    const { mix } = this
    const g = mix.gain(0, mix.amb)
    g.gain.setTargetAtTime(level, mix.now, lag)
    const flt = mix.filtre(type, frequency, g, Q)
    for (const buffer of buffers) {
      const source = new AudioBufferSourceNode(mix.ctx, { buffer, loop: true })
      // Two unrelated noises add up in power, so 1/√2 for each keeps the pair as loud as one.
      source.connect(mix.gain(Math.SQRT1_2, flt))
      // Rain and wind share the same buffers; random starting points keep them from running in
      // step.
      source.start(0, between(0, buffer.duration))
    }
    return { flt, g }
  }
}

/** Noise that lies around the listener: his right ear hears what the left one hears half a loop later. */
function souffle(ctx: BaseAudioContext, seconds: number): AudioBuffer {
  const gauche = whiteNoise(ctx, seconds).getChannelData(0)
  const buffer = ctx.createBuffer(2, gauche.length, ctx.sampleRate)
  // With 7 samples the right ear gets 3 to 6, then 0 to 2. That inner join is the left ear's own
  // loop point.
  const milieu = Math.floor(gauche.length / 2)
  buffer.copyToChannel(gauche, 0)
  buffer.copyToChannel(gauche.subarray(milieu), 1)
  buffer.copyToChannel(gauche.subarray(0, milieu), 1, gauche.length - milieu)
  return buffer
}
