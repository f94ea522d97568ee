// Only one copy of the game runs at a time. The first one listens on a local socket; the next one knocks there.
import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

function adresse(dossier: string): string {
  const nom = `vantorel-${createHash('sha256').update(dossier).digest('hex').slice(0, 12)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${nom}`
  const prise = join(dossier, 'instance')
  // A socket's path has room for about a hundred characters.
  return prise.length < 100 ? prise : join(tmpdir(), nom)
}

const ecouter = (serveur: Server, ou: string) =>
  new Promise<boolean>((reussir, echouer) => {
    serveur.once('error', (e: NodeJS.ErrnoException) =>
      e.code === 'EADDRINUSE' ? reussir(false) : echouer(e),
    )
    serveur.listen(ou, () => reussir(true))
  })

const frapper = (ou: string) =>
  new Promise<boolean>(fin => {
    const prise = connect(ou, () => prise.end())
    prise.once('error', () => fin(false))
    prise.once('close', erreur => fin(!erreur))
  })

/** Takes the lock for this folder; null when another copy holds it, which then runs its `surAutre`. */
export async function verrouiller(dossier: string, surAutre: () => void): Promise<{ rendre(): void } | null> {
  const ou = adresse(dossier)
  const serveur = createServer(prise => {
    prise.on('error', () => {}).resume()
    prise.end()
    surAutre()
  })
  for (let essai = 0; essai < 3; essai++) {
    if (await ecouter(serveur, ou)) return { rendre: () => void serveur.close() }
    if (await frapper(ou)) return null
    // Nobody answers: left behind by a copy that was killed.
    rmSync(ou, { force: true })
  }
  throw new Error(`impossible de savoir si le jeu tourne déjà (${ou})`)
}
