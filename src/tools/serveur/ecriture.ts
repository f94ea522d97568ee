// How the project's files are read and written. Whatever stops a write, the old file or the new one is whole.
import { randomBytes } from 'node:crypto'
import { mkdir, open, readdir, readFile, realpath, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { setTimeout as attendre } from 'node:timers/promises'
import { hashStr } from '../../shared/random'
import { jsonDe, Refus } from './requete'
import { formatMapJson } from './texte'

/** No write takes this long: a provisional file older than this was left by a server that was killed. */
const ABANDON_MS = 60_000
const PROVISOIRE = /^\..+\.tmp$/
/** On Windows nobody may move a file that a virus scanner looks through: it takes a moment. */
const TENU = new Set(['EPERM', 'EACCES', 'EBUSY'])
const REPRISES_MS = [20, 50, 100, 200, 400]

/** Changes to the project happen one after the other, so none sees another half done. */
export class FileDAttente {
  #derniere: Promise<unknown> = Promise.resolve()

  faire<T>(tache: () => Promise<T>): Promise<T> {
    const resultat = this.#derniere.then(tache)
    this.#derniere = resultat.catch(() => {})
    return resultat
  }
}

/** Writes `<dossier>/<nom>`; `nom` may lead through folders below it, which are made. */
export async function ecrire(
  dossier: string,
  nom: string,
  contenu: Uint8Array | string,
  date?: Date,
): Promise<void> {
  const fichier = join(dossier, nom)
  const parent = dirname(fichier)
  await mkdir(parent, { recursive: true })
  if (!(await estDans(dossier, parent))) throw new Refus(400, `« ${nom} » mène hors de son dossier`)
  await balayer(parent)

  const cle = `${process.pid}-${randomBytes(4).toString('hex')}`
  const provisoire = join(parent, `.${basename(fichier)}.${cle}.tmp`)
  try {
    const f = await open(provisoire, 'wx')
    try {
      await f.writeFile(contenu)
      if (date) await f.utimes(date, date)
      await f.sync()
    } finally {
      await f.close()
    }
    await renommer(provisoire, fichier)
  } catch (erreur) {
    // One that can't be taken away now is swept up later.
    await rm(provisoire, { force: true }).catch(() => {})
    throw erreur
  }
}

/** Moves a file, as soon as whoever holds it has let go. */
export async function renommer(de: string, vers: string): Promise<void> {
  for (const pause of REPRISES_MS) {
    try {
      return await rename(de, vers)
    } catch (erreur) {
      if (!TENU.has(codeDe(erreur) ?? '')) throw erreur
    }
    await attendre(pause)
  }
  await rename(de, vers)
}

export const ecrireJson = (dossier: string, nom: string, valeur: unknown): Promise<void> =>
  ecrire(dossier, nom, `${formatMapJson(valeur)}\n`)

/** The file's bytes, or null when there is none. */
export async function lire(fichier: string): Promise<Uint8Array | null> {
  try {
    return await readFile(fichier)
  } catch (erreur) {
    if (codeDe(erreur) === 'ENOENT') return null
    throw erreur
  }
}

/** By which a writer shows that he knows what he replaces. */
export const marqueDe = (texte: Uint8Array | string): string =>
  `${hashStr(typeof texte === 'string' ? texte : new TextDecoder().decode(texte))}`

/** The file's JSON, or `absent` when there is no file. A damaged file is never taken for a missing one. */
export async function lireJson(fichier: string, absent: unknown): Promise<unknown> {
  const octets = await lire(fichier)
  if (!octets) return absent
  try {
    return jsonDe(octets)
  } catch {
    throw new Refus(409, `le fichier ${basename(fichier)} est illisible : il faut le réparer à la main`)
  }
}

/** The names in a folder, in order; none when the folder is missing. */
export async function noms(dossier: string): Promise<string[]> {
  try {
    return (await readdir(dossier)).sort()
  } catch (erreur) {
    if (codeDe(erreur) === 'ENOENT') return []
    throw erreur
  }
}

/** Whether `chemin` still lies in `dossier` once every link on the way is followed. */
export async function estDans(dossier: string, chemin: string): Promise<boolean> {
  const [racine, cible] = await Promise.all([realpath(dossier), realpath(chemin)])
  return cible === racine || cible.startsWith(racine + sep)
}

export const codeDe = (erreur: unknown): string | undefined => (erreur as NodeJS.ErrnoException | null)?.code

async function balayer(dossier: string): Promise<void> {
  for (const nom of (await noms(dossier)).filter(n => PROVISOIRE.test(n))) {
    const fichier = join(dossier, nom)
    const date = await stat(fichier).then(
      s => s.mtimeMs,
      () => Date.now(),
    )
    if (Date.now() - date > ABANDON_MS) await rm(fichier, { force: true })
  }
}
