// The game as it was at some commit, built from the project's own history, for measurements that set the two side by
// side. It is built with its own tools and holds its own maps.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const RACINE = fileURLToPath(new URL('..', import.meta.url))

/** Its folder, with the built game in `dist/jeu`; null where the history doesn't reach back to it. */
export function construireAncien(commit) {
  const dossier = join(RACINE, '.cache', `ancien-${commit.slice(0, 12)}`)
  if (existsSync(join(dossier, 'dist/jeu/jeu.html'))) return dossier
  const archive = `${dossier}.tar`
  try {
    rmSync(dossier, { recursive: true, force: true })
    mkdirSync(dossier, { recursive: true })
    writeFileSync(archive, '')
    execFileSync('git', ['archive', `--output=${archive}`, commit], { cwd: RACINE, stdio: 'pipe' })
    execFileSync('tar', ['-xf', archive, '-C', dossier])
  } catch {
    rmSync(dossier, { recursive: true, force: true })
    return null
  } finally {
    rmSync(archive, { force: true })
  }
  symlinkSync(join(RACINE, 'node_modules'), join(dossier, 'node_modules'), 'junction')
  execFileSync(process.execPath, ['outils/commande.mjs', 'build'], { cwd: dossier, stdio: 'pipe' })
  return dossier
}
