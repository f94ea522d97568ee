// The project's list of maps, as last read.
import { AVEC_PROJET, lire } from '../../client'
import type { MapListEntry } from '../../serveur/types'
import { annoncer, etat } from '../etat'

export const projet = { absent: !AVEC_PROJET }

/** Nothing when it can't be read. */
export async function lireListe(): Promise<MapListEntry[] | null> {
  return AVEC_PROJET ? lire<MapListEntry[]>('cartes').catch(() => null) : null
}

export async function loadMapList(): Promise<void> {
  const liste = await lireListe()
  projet.absent = !liste
  etat.list = liste ?? []
  annoncer('liste')
}
