// The trash of the maps, `worlds/corbeille/`: a deleted map waits there with its notes until it is restored. Character
// sheets that were replaced lie in its folder `personnages/`: the character editor imports them.
import { copyFile, mkdir, open, rm, stat, utimes } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { codeDe, ecrire, ecrireJson, lire, lireJson, noms, renommer } from './ecriture'
import { type Demande, estObjet, jsonDe, Refus } from './requete'
import { formatMapJson } from './texte'
import type { TrashEntry } from './types'
import {
  dossierCartes,
  dossierCorbeille,
  estIdCarte,
  exigerIdCarte,
  idsDesCartes,
  prochaineDate,
  refuserJumeau,
} from './worlds'

/** A map and its notes. The map goes first into the trash and comes last out of it. */
const SUFFIXES = ['.json', '.notes.json']
const NOM_JETE = /^([A-Za-z0-9_-]+)\.(\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z)\.json$/

/** Newest first. */
export async function listerCorbeille(racine: string): Promise<TrashEntry[]> {
  const dossier = dossierCorbeille(racine)
  const fichiers = (await noms(dossier)).filter(f => f.endsWith('.json') && !f.endsWith('.notes.json'))
  const entrees = await Promise.all(fichiers.map(f => entree(dossier, f)))
  return entrees.filter(e => e !== null).sort((a, b) => (a.deleted < b.deleted ? 1 : -1))
}

/** Moves maps out of the project, all of them or none. */
export async function jeter(racine: string, ids: string[]): Promise<void> {
  const corbeille = dossierCorbeille(racine)
  const places: string[] = []
  try {
    const chemins: Trajet[] = []
    for (const id of ids) {
      const place = await reserver(corbeille, id)
      places.push(place)
      chemins.push(...SUFFIXES.map((s): Trajet => [join(dossierCartes(racine), id + s), place + s]))
    }
    await deplacer(chemins)
  } catch (erreur) {
    for (const place of places) await rm(`${place}.json`, { force: true })
    throw erreur
  }
}

export const garderCarte = (racine: string, id: string): Promise<() => Promise<void>> =>
  garderCopie(join(dossierCartes(racine), id), dossierCorbeille(racine))

/** `file` is the sheet's path from the game folder. */
export const garderFiche = (racine: string, file: string): Promise<() => Promise<void>> =>
  garderCopie(join(racine, file.slice(0, -'.json'.length)), join(dossierCorbeille(racine), 'personnages'))

/** Keeps a copy of what is about to be replaced; the answer takes the copy away again. */
async function garderCopie(source: string, corbeille: string): Promise<() => Promise<void>> {
  const place = await reserver(corbeille, basename(source))
  const oublier = async () => {
    for (const s of SUFFIXES) await rm(place + s, { force: true })
  }
  try {
    // whole or not at all, and the map last: a server that is killed here leaves nothing that looks like a copy
    for (const s of SUFFIXES.toReversed()) {
      const partielle = `${place}${s}.tmp`
      const copiee = await copyFile(source + s, partielle).then(() => true, siAbsent)
      if (copiee) await renommer(partielle, place + s)
    }
  } catch (erreur) {
    await oublier()
    throw erreur
  }
  return oublier
}

/** Under the name that it had, or as a copy under `id`: its place may have been taken since. */
export async function restaurer(
  racine: string,
  { reste: fichier, parametres }: Demande,
): Promise<{ id: string }> {
  const jetee = (await listerCorbeille(racine)).find(e => e.file === fichier)
  if (!jetee) throw new Refus(404, 'introuvable')
  const id = parametres.get('id') ?? jetee.id
  exigerIdCarte(id)
  const cartes = dossierCartes(racine)
  if ((await idsDesCartes(racine)).includes(id)) throw new Refus(409, `la carte « ${id} » existe déjà`)
  await refuserJumeau(cartes, `${id}.json`)

  const place = join(dossierCorbeille(racine), fichier.slice(0, -'.json'.length))
  await reunirNotes(`${place}.notes.json`, join(cartes, `${id}.notes.json`))
  const aDesNotes = await lire(`${place}.notes.json`)
  const date = await prochaineDate(racine)
  if (id !== jetee.id) {
    const copie = await copieNommee(`${place}.json`, id)
    if (aDesNotes) await ecrire(cartes, `${id}.notes.json`, aDesNotes)
    await ecrire(cartes, `${id}.json`, copie, date)
    for (const s of SUFFIXES) await rm(place + s, { force: true })
    return { id }
  }
  await utimes(`${place}.json`, date, date)
  await deplacer(SUFFIXES.map((s): Trajet => [place + s, join(cartes, id + s)]).reverse())
  return { id }
}

/** Notes may have been left behind when their map went: those that come back with it then hold them too. */
async function reunirNotes(jetees: string, restees: string): Promise<void> {
  if (!(await lire(jetees)) || !(await lire(restees))) return
  const [avant, depuis] = [await lireJson(jetees, []), await lireJson(restees, [])]
  if (!Array.isArray(avant) || !Array.isArray(depuis))
    throw new Refus(409, `${basename(restees)} n'est pas une liste de notes : il faut le réparer à la main`)
  const notes = new Map([...avant, ...depuis].map(note => [note?.id ?? note, note]))
  await ecrireJson(dirname(jetees), basename(jetees), [...notes.values()])
}

/** The text of a thrown away map or event under another id. */
async function copieNommee(fichier: string, id: string): Promise<string> {
  const octets = await lire(fichier)
  try {
    const carte = jsonDe(octets ?? new Uint8Array())
    if (estObjet(carte)) {
      const copie = { ...carte, id, name: `${carte.name || id} (copie)` }
      return formatMapJson(
        typeof carte.evenement === 'string' ? { ...copie, evenement: `${carte.evenement} (copie)` } : copie,
      )
    }
  } catch {
    // Told below.
  }
  throw new Refus(409, `worlds/corbeille/${basename(fichier)} est abîmé : il faut le réparer à la main`)
}

async function entree(dossier: string, file: string): Promise<TrashEntry | null> {
  const octets = await lire(join(dossier, file))
  if (!octets?.length) return null
  let carte: Record<string, unknown> = {}
  try {
    const lue = jsonDe(octets)
    if (estObjet(lue)) carte = lue
  } catch {
    // A damaged map can still be taken out again: its name says which one it is.
  }
  const [, idDuNom, date] = NOM_JETE.exec(file) ?? []
  const id = idDuNom ?? carte.id
  if (!estIdCarte(id)) return null
  return {
    id,
    kind: typeof carte.kind === 'string' ? carte.kind : '',
    name: typeof carte.name === 'string' && carte.name ? carte.name : id,
    file,
    deleted: date ?? horodatage((await stat(join(dossier, file))).mtimeMs),
  }
}

/** Takes a free place in the trash, by making its file. The answer is its path without the extension. */
async function reserver(corbeille: string, id: string): Promise<string> {
  await mkdir(corbeille, { recursive: true })
  for (let instant = Date.now(); ; instant++) {
    const place = join(corbeille, `${id}.${horodatage(instant)}`)
    try {
      await (await open(`${place}.json`, 'wx')).close()
      return place
    } catch (erreur) {
      if (codeDe(erreur) !== 'EEXIST') throw erreur
    }
  }
}

type Trajet = [de: string, vers: string]

/** Moves the files that exist; when one can't be moved, those before it go back. */
async function deplacer(trajets: Trajet[]): Promise<void> {
  const faits: Trajet[] = []
  try {
    for (const [de, vers] of trajets) {
      if (!(await stat(de).catch(siAbsent))) continue
      await renommer(de, vers)
      faits.push([de, vers])
    }
  } catch (erreur) {
    for (const [de, vers] of faits.reverse()) await renommer(vers, de)
    throw erreur
  }
}

function siAbsent(erreur: unknown): null {
  if (codeDe(erreur) === 'ENOENT') return null
  throw erreur
}

const horodatage = (instant: number): string => new Date(instant).toISOString().replace(/[:.]/g, '-')
