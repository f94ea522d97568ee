// Records the game's sounds faster than they play, and measures them, for tests and for the looking page.
import { PerspectiveCamera, Vector3 } from 'three'
import { SoundKit } from '../../sons/son-kit'
import type { MapDocument } from '../../world/types'
import { DEFAULT_OPTIONS } from '../etat/options'
import { Ambiances } from '../son/ambiances'
import { Mixage, type Volumes } from '../son/mixage'
import { Musique } from '../son/musique'
import { Footsteps } from '../son/pas'
import { GameAudio } from '../son/son'
import { synthKit } from '../son/synthese'
import type { ThemeName } from '../son/themes'
import type { Ecoute } from '../son/types'

export const CADENCE = 44100
/** Seconds between two updates. */
const PAS = 0.25
/** Thirds of an octave from 60 Hz to 8 kHz, and how sharply they are cut out, twice over. */
const BANDES = { centres: Array.from({ length: 22 }, (_, i) => 62.5 * 2 ** (i / 3)), Q: 3 }
/** Seconds over which an ear sums up a short sound. */
const OREILLE = 0.125

export interface Seance {
  secondes: number
  theme?: ThemeName
  danger?: number
  /** The place whose ambience plays. */
  lieu?: Partial<MapDocument>
  volumes?: Partial<Volumes>
  /** Called at every update. Dada stands at the origin and looks along −z. */
  chaque?: (kit: SoundKit, seconde: number, son: GameAudio) => void
}

/** The left channel. */
export async function enregistrer(seance: Seance): Promise<Float32Array> {
  return (await enregistrerStereo(seance))[0]
}

export async function enregistrerStereo({
  secondes,
  theme,
  danger = 0,
  lieu,
  volumes,
  chaque,
}: Seance): Promise<[gauche: Float32Array, droite: Float32Array]> {
  const ctx = new OfflineAudioContext(2, secondes * CADENCE, CADENCE)
  const kit = new SoundKit()
  kit.connect(ctx as unknown as AudioContext)
  // A recording is suspended whenever it is written to.
  kit.now = () => ctx.currentTime
  const mix = new Mixage(ctx, kit.noise, { ...DEFAULT_OPTIONS, ...volumes }, kit.sortie)
  const musique = new Musique(mix)
  const jeu = ecouteDe(kit, lieu)
  const ambiances = lieu && new Ambiances(jeu, mix)
  const son = new GameAudio(jeu)
  son.actif = { mix, musique, ambiances: ambiances!, pas: new Footsteps(jeu, mix, 0) }
  for (let t = 0; t < secondes; t += PAS) {
    ctx.suspend(t).then(() => {
      if (theme) musique.setTheme(theme)
      musique.update(PAS, danger)
      musique.schedule()
      ambiances?.update(PAS)
      chaque?.(kit, t, son)
      return ctx.resume()
    })
  }
  const rendu = await ctx.startRendering()
  return [rendu.getChannelData(0), rendu.getChannelData(1)]
}

function ecouteDe(sound: SoundKit, lieu: Partial<MapDocument> = {}): Ecoute {
  const rien = () => {}
  const P = {
    dada: { root: { position: new Vector3() } },
    world: { floor: 'b1' },
    vp: { camera: new PerspectiveCamera() },
    targets: {},
    sound: new SoundKit(),
  }
  return {
    map: { items: [], ...lieu },
    carte: lieu.id ?? '',
    W: { floors: [] },
    ui: { menu: rien, texte: rien, chapitre: rien },
    sound,
    P,
  } as unknown as Ecoute
}

/** The loudest sample and the mean power between two seconds, in decibels under full scale. */
export function niveaux(
  samples: Float32Array,
  de = 0,
  a = samples.length / CADENCE,
): { crete: number; moyen: number } {
  const part = samples.subarray(de * CADENCE, a * CADENCE)
  const crete = part.reduce((most, x) => Math.max(most, Math.abs(x)), 0)
  const puissance = part.reduce((sum, x) => sum + x * x, 0) / part.length
  return { crete: 20 * Math.log10(crete), moyen: 10 * Math.log10(puissance) }
}

/** By how many decibels a short sound stands above a background's bands, in the one where it does so best. */
export function relief(son: Float32Array, fond: number[]): number {
  return Math.max(...bandes(son, OREILLE).map((niveau, i) => niveau - fond[i]))
}

/** For each band the mean power in decibels, of the whole or of the loudest stretch of so many seconds. */
export function bandes(samples: Float32Array, secondes = samples.length / CADENCE): number[] {
  const kit = synthKit(CADENCE, 0, Math.random)
  const n = Math.floor(secondes * CADENCE)
  return BANDES.centres.map(f => {
    const bande = new Float32Array(samples)
    for (let i = 0; i < 2; i++) kit.filtre(bande, 'bp', f, BANDES.Q)
    let [somme, plus] = [0, 0]
    for (let i = 0; i < bande.length; i++) {
      somme += bande[i] ** 2 - (i >= n ? bande[i - n] ** 2 : 0)
      if (i >= n - 1) plus = Math.max(plus, somme)
    }
    return 10 * Math.log10(plus / n + 1e-14)
  })
}
