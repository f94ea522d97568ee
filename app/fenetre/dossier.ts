// Where the game keeps the browser profile that holds its saved games and compiled shaders.
import { readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** A browser from a snap package may only write below its own folder. */
function estSnap(navigateur: string): boolean {
  if (navigateur.startsWith('/snap/')) return true
  // Ubuntu's `chromium-browser` is a short script that starts the snap.
  return statSync(navigateur).size < 10_000 && readFileSync(navigateur, 'utf8').includes('/snap/')
}

export function dossierDuJeu(navigateur: string): string {
  const maison = homedir()
  if (process.platform === 'darwin') return join(maison, 'Library/Application Support/Vantorel')
  if (process.platform === 'win32')
    return join(process.env.LOCALAPPDATA ?? join(maison, 'AppData/Local'), 'Vantorel')
  if (estSnap(navigateur)) return join(maison, 'snap/chromium/common/vantorel')
  return join(process.env.XDG_DATA_HOME || join(maison, '.local/share'), 'vantorel')
}
