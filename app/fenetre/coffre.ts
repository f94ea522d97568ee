// The host's own copy of the player's game, saves and settings. The browser writes its storage to disk seconds or
// minutes late, so a crash would lose a save that the game has just called saved. This copy is on disk at once, and
// the next start puts back what the browser lacks of it.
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
import { reunir } from './reunir'

/** How the keys begin: what the game has set aside lies beside the record that it was. */
export const CLES_GARDEES = ['vantorel.partie', 'vantorel.sauvegardes', 'vantorel.options']

/** On Windows nobody may move a file that a virus scanner looks through: it takes a moment. */
const TENU = ['EPERM', 'EACCES', 'EBUSY']
const REPRISES_MS = [10, 20, 40, 80, 160]

type Contenu = Map<string, string>

export class Coffre {
  private contenu: Contenu
  /** The name under which a copy is kept that lacks the latest writes: the disk had no room for them. */
  private readonly perime: string

  constructor(private readonly fichier: string) {
    this.perime = `${fichier}.ancien`
    this.contenu = lire(fichier) ?? new Map()
  }

  /** What to put into the browser's storage, which holds `entrees`: either may have missed the other's latest writes. */
  rendre(entrees: ReadonlyMap<string, string>): Contenu {
    const ancien = existsSync(this.fichier) ? null : lire(this.perime)
    const siennes = new Map([...entrees].filter(([cle]) => estGardee(cle)))
    const [sur, autre] = ancien ? [siennes, ancien] : [this.contenu, siennes]
    // The next write tells of all records, so it must know today's.
    this.contenu = new Map(autre)
    for (const [cle, valeur] of sur) this.contenu.set(cle, reunir(cle, valeur, autre.get(cle)))
    return new Map([...this.contenu].filter(([cle, valeur]) => valeur !== entrees.get(cle)))
  }

  /** `message` is the page's: a key and its new text, as JSON. A record is removed only to make room for its next text. */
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
      renommer(provisoire, this.fichier)
    } catch (e) {
      if (existsSync(this.fichier)) renommer(this.fichier, this.perime)
      rmSync(provisoire, { force: true })
      throw e
    }
    rmSync(this.perime, { force: true })
  }
}

/** The page's next message must find this write done, so the host stands still meanwhile. */
function renommer(de: string, vers: string): void {
  for (const pause of REPRISES_MS) {
    try {
      renameSync(de, vers)
      return
    } catch (e) {
      if (!TENU.includes((e as NodeJS.ErrnoException).code ?? '')) throw e
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause)
  }
  renameSync(de, vers)
}

/** Null for a file that is missing or can't be read. */
function lire(fichier: string): Contenu | null {
  try {
    const entrees = Object.entries(JSON.parse(readFileSync(fichier, 'utf8')))
    return new Map(entrees.filter((entree): entree is [string, string] => estValide(...entree)))
  } catch {
    return null
  }
}

const estGardee = (cle: string) => CLES_GARDEES.some(debut => cle.startsWith(debut))

function estValide(cle: string, valeur: unknown): boolean {
  return estGardee(cle) && typeof valeur === 'string'
}
