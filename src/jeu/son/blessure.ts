// A bullet that meets a body: the blow, the flesh that gives way, and the breath that it drives out of whoever lives.
import { between } from '../../shared/random'
import type { Mixage } from './mixage'

/** Seconds after the shot: under its crack nobody would hear the body. */
const APRES = { coup: 0.05, souffle: 0.1 }
/** Pitch of a voice in hertz, the hertz at which it rattles, its seconds, and what its mouth lets through. */
const GORGES: Record<Gorge, Voix> = {
  monstre: { hauteur: [72, 104], rauque: 27, duree: [0.35, 0.65], bouche: [430, 980] },
  humain: { hauteur: [125, 185], rauque: 0, duree: [0.16, 0.26], bouche: [640, 1250] },
}

type Paire = readonly [number, number]
interface Voix {
  hauteur: Paire
  rauque: number
  duree: Paire
  bouche: Paire
}
export type Gorge = 'monstre' | 'humain'

/** `force` is the shot's, about 1 for a pistol; `fort` is how loud it is heard. Answers when the voice is silent. */
export function blessure(
  mix: Mixage,
  force: number,
  fort: number,
  bus: AudioNode,
  gorge: Gorge | null,
): number {
  const t = mix.now + APRES.coup
  const poids = fort * force ** 0.5
  // The harder the blow, the deeper.
  const grave = between(0.85, 1.15) / force ** 0.3
  mix
    .osc('sine', 165 * grave, t, t + 0.2, mix.env(mix.voix(bus, true), t, 0.002, 0.9 * poids, 0.15))
    .frequency.exponentialRampToValueAtTime(52 * grave, t + 0.09)
  mix.noiseHit(t, 'bandpass', 780 * grave, 2.2 * poids, between(0.05, 0.08), bus, 0.6, 1.2)
  mouiller(mix, t + between(0.02, 0.05), 1.6 * poids, bus)
  if (Math.random() < 0.5) mouiller(mix, t + between(0.08, 0.13), poids, bus)
  return gorge ? souffle(mix, fort, bus, gorge) : 0
}

/** Wet flesh: a narrow noise that slips downwards. */
function mouiller(mix: Mixage, t: number, peak: number, bus: AudioNode): void {
  const [f, duree] = [between(1500, 2300), between(0.07, 0.13)]
  mix
    .noiseHit(t, 'bandpass', f, peak, duree, bus, 0.7, 5)
    .frequency.setValueAtTime(f, t)
    .exponentialRampToValueAtTime(0.35 * f, t + duree)
}

function souffle(mix: Mixage, fort: number, bus: AudioNode, gorge: Gorge): number {
  const { hauteur, rauque, duree, bouche } = GORGES[gorge]
  const [t, d, f] = [mix.now + APRES.souffle, between(...duree), between(...hauteur)]
  const fin = t + d + 0.05
  const sortie = mix.env(mix.voix(bus), t, 0.04, 0.8 * fort, 0.55 * d, 0.45 * d - 0.04)
  const voix = new GainNode(mix.ctx)
  for (const [i, formant] of bouche.entries())
    voix.connect(mix.filtre('bandpass', formant * between(0.92, 1.08), mix.gain(1 / (1 + i), sortie), 4))
  const { frequency } = mix.osc('sawtooth', f, t, fin, voix)
  frequency.linearRampToValueAtTime(0.68 * f, t + d)
  const rale = new GainNode(mix.ctx, { gain: 0.3 * f })
  rale.connect(frequency)
  mix.osc('sine', rauque * between(0.8, 1.2), t, fin, rale)
  mix.noiseHit(t, 'bandpass', 1.2 * bouche[1], 0.8 * fort, 1.5 * d, bus, 0.9, 1.5)
  return fin
}
