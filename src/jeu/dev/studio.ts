// Records the game's sounds faster than they play, for tests and for the looking page.
import { Vector3 } from 'three'
import { SoundKit } from '../../sons/son-kit'
import type { MapDocument } from '../../world/types'
import { DEFAULT_OPTIONS } from '../etat/options'
import { Ambiances } from '../son/ambiances'
import { Mixage, type Volumes } from '../son/mixage'
import { Musique } from '../son/musique'
import type { ThemeName } from '../son/themes'
import type { Ecoute } from '../son/types'

export const CADENCE = 22050
/** Seconds between two updates. */
const PAS = 0.25

export interface Seance {
  secondes: number
  theme?: ThemeName
  danger?: number
  /** The place whose ambience plays. */
  lieu?: Partial<MapDocument>
  volumes?: Partial<Volumes>
  /** Called at every update. */
  chaque?: (kit: SoundKit, seconde: number) => void
}

/** The left channel. */
export async function enregistrer({
  secondes,
  theme,
  danger = 0,
  lieu,
  volumes,
  chaque,
}: Seance): Promise<Float32Array> {
  const ctx = new OfflineAudioContext(2, secondes * CADENCE, CADENCE)
  const kit = new SoundKit()
  kit.connect(ctx as unknown as AudioContext)
  // A recording is suspended whenever it is written to.
  kit.now = () => ctx.currentTime
  const mix = new Mixage(ctx, kit.noise, { ...DEFAULT_OPTIONS, ...volumes })
  const musique = new Musique(mix)
  const ambiances = lieu && new Ambiances(ecouteDe(lieu), mix)
  for (let t = 0; t < secondes; t += PAS) {
    ctx.suspend(t).then(() => {
      if (theme) musique.setTheme(theme)
      musique.update(PAS, danger)
      musique.schedule()
      ambiances?.update(PAS)
      chaque?.(kit, t)
      return ctx.resume()
    })
  }
  return (await ctx.startRendering()).getChannelData(0)
}

function ecouteDe(lieu: Partial<MapDocument>): Ecoute {
  const P = { dada: { root: { position: new Vector3() } }, world: { floor: 'b1' } }
  return {
    map: { items: [], ...lieu },
    carte: lieu.id ?? '',
    W: { floors: [] },
    ui: {},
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
