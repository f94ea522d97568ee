// The folder `worlds/`: which names a map may have, where its files lie, and when they last changed.
import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { noms } from './ecriture'
import { Refus } from './requete'

const ID_CARTE = /^[A-Za-z0-9_-]{1,80}$/
/** Files that lie beside the maps and are none. */
const RESERVES = ['journal', 'demandes']

export const dossierCartes = (racine: string): string => join(racine, 'worlds')
export const dossierCorbeille = (racine: string): string => join(racine, 'worlds', 'corbeille')

export const estIdCarte = (id: unknown): id is string =>
  typeof id === 'string' && ID_CARTE.test(id) && !RESERVES.includes(id.toLowerCase())

export function exigerIdCarte(id: string): void {
  if (!estIdCarte(id)) throw new Refus(400, `« ${id} » n'est pas un identifiant de carte`)
}

export async function idsDesCartes(racine: string): Promise<string[]> {
  const fichiers = await noms(dossierCartes(racine))
  return fichiers
    .filter(f => f.endsWith('.json'))
    .map(f => f.slice(0, -5))
    .filter(estIdCarte)
}

/** On many disks two names that differ by case alone are one file. */
export async function refuserJumeau(dossier: string, fichier: string): Promise<void> {
  const jumeau = (await noms(dossier)).find(f => f !== fichier && f.toLowerCase() === fichier.toLowerCase())
  if (jumeau) throw new Refus(409, `« ${fichier} » ne diffère de « ${jumeau} » que par les majuscules`)
}

/** Milliseconds. A file put back with its old date counts from when it was put back. */
export const modifieLe = (s: Stats): number => Math.ceil(Math.max(s.mtimeMs, s.ctimeMs))

/** A date later than that of any map, thrown away ones included, so that every write is seen as newer. */
export async function prochaineDate(racine: string): Promise<Date> {
  const dates = [dossierCartes(racine), dossierCorbeille(racine)].map(async dossier => {
    const fichiers = (await noms(dossier)).filter(f => f.endsWith('.json'))
    return Promise.all(fichiers.map(f => stat(join(dossier, f)).then(modifieLe, () => 0)))
  })
  return new Date((await Promise.all(dates)).flat().reduce((a, b) => Math.max(a, b + 1), Date.now()))
}
