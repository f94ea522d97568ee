// The host's own copy of the player's game, saves and settings. The browser writes its storage to disk seconds or
// minutes late, so a crash would lose a save that the game has just called saved. This copy is on disk at once, and
// is put back at the next start.
import { closeSync, fsyncSync, openSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'

export const CLES_GARDEES = ['vantorel.partie', 'vantorel.sauvegardes', 'vantorel.options']

export class Coffre {
  /** Null is a record that was removed. */
  readonly contenu: Record<string, string | null> = {}

  constructor(private readonly fichier: string) {
    try {
      for (const [cle, valeur] of Object.entries(JSON.parse(readFileSync(fichier, 'utf8'))))
        this.prendre(cle, valeur)
    } catch {
      // A first start, or a file that can't be read: the browser's storage stands as it is.
    }
  }

  /** `message` is the page's: a key and its new text, as JSON. */
  garder(message: string): void {
    try {
      const [cle, valeur] = JSON.parse(message)
      if (this.prendre(cle, valeur)) this.ecrire()
    } catch (e) {
      console.error(`Vantorel : copie de sauvegarde impossible (${e instanceof Error ? e.message : e})`)
      // An old copy would be put back over what the browser has.
      rmSync(this.fichier, { force: true })
    }
  }

  private prendre(cle: string, valeur: unknown): boolean {
    if (!CLES_GARDEES.includes(cle) || (valeur !== null && typeof valeur !== 'string')) return false
    this.contenu[cle] = valeur
    return true
  }

  /** The old file stays whole until the new one is. */
  private ecrire(): void {
    const provisoire = `${this.fichier}.tmp`
    const f = openSync(provisoire, 'w')
    try {
      writeFileSync(f, JSON.stringify(this.contenu))
      fsyncSync(f)
    } finally {
      closeSync(f)
    }
    renameSync(provisoire, this.fichier)
  }
}
