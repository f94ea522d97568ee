// The host's own copy of the player's game, saves and settings. The browser writes its storage to disk seconds or
// minutes late, so a crash would lose a save that the game has just called saved. This copy is on disk at once, and
// is put back at the next start.
import {
  closeSync,
  existsSync,
  fsyncSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'

/** How the keys begin: what the game has set aside lies beside the record that it was. */
export const CLES_GARDEES = ['vantorel.partie', 'vantorel.sauvegardes', 'vantorel.options']

type Contenu = Map<string, string | null>

export class Coffre {
  /** Null is a record that was removed. */
  private contenu: Contenu
  /** The name under which a copy is kept that lacks the latest writes: the disk had no room for them. */
  private readonly perime: string

  constructor(private readonly fichier: string) {
    this.perime = `${fichier}.ancien`
    this.contenu = lire(fichier) ?? new Map()
  }

  /** What to put into the browser's storage, which holds `entrees`. A stale copy only fills what is missing there. */
  rendre(entrees: ReadonlyMap<string, string>): Contenu {
    const ancien = existsSync(this.fichier) ? null : lire(this.perime)
    if (!ancien) return this.contenu
    const manquent: Contenu = new Map(
      [...ancien].filter(([cle, valeur]) => valeur !== null && !entrees.has(cle)),
    )
    // The next write tells of all records, so it must know today's.
    this.contenu = new Map([...[...entrees].filter(([cle]) => estGardee(cle)), ...manquent])
    return manquent
  }

  /** `message` is the page's: a key and its new text, as JSON. */
  garder(message: string): void {
    try {
      const [cle, valeur] = JSON.parse(message)
      if (!estValide(cle, valeur)) return
      this.contenu.set(cle, valeur)
      this.ecrire()
    } catch (e) {
      console.error(`Vantorel : copie de sauvegarde impossible (${e instanceof Error ? e.message : e})`)
    }
  }

  /** The old file stays whole until the new one is. Without room for the new one it is kept, but marked as stale. */
  private ecrire(): void {
    const provisoire = `${this.fichier}.tmp`
    try {
      const f = openSync(provisoire, 'w')
      try {
        writeFileSync(f, JSON.stringify(Object.fromEntries(this.contenu)))
        fsyncSync(f)
      } finally {
        closeSync(f)
      }
      renameSync(provisoire, this.fichier)
    } catch (e) {
      rmSync(provisoire, { force: true })
      if (existsSync(this.fichier)) renameSync(this.fichier, this.perime)
      throw e
    }
    rmSync(this.perime, { force: true })
  }
}

/** Null for a file that is missing or can't be read. */
function lire(fichier: string): Contenu | null {
  try {
    const entrees = Object.entries(JSON.parse(readFileSync(fichier, 'utf8')))
    return new Map(entrees.filter((entree): entree is [string, string | null] => estValide(...entree)))
  } catch {
    return null
  }
}

const estGardee = (cle: string) => CLES_GARDEES.some(debut => cle.startsWith(debut))

function estValide(cle: string, valeur: unknown): boolean {
  return estGardee(cle) && (valeur === null || typeof valeur === 'string')
}
