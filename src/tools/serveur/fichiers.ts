// The folders that the tools write into, served as they are on disk at this moment.
import { constants } from 'node:fs'
import { open } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { DOSSIERS_VIVANTS } from './dossiers.mjs'
import { estDans } from './ecriture'
import { Refus } from './requete'

const TYPES = new Map([
  ['.json', 'application/json; charset=utf-8'],
  ['.glb', 'model/gltf-binary'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.txt', 'text/plain; charset=utf-8'],
])

export const estVivant = (chemin: string): boolean => DOSSIERS_VIVANTS.some(d => chemin.startsWith(`/${d}/`))

/** `chemin` is decoded and begins with one of the living folders. */
export async function servirFichier(racine: string, chemin: string, res: ServerResponse): Promise<void> {
  const dossier = join(racine, chemin.split('/')[1]!)
  const fichier = resolve(racine, `.${chemin}`)
  const permis = !chemin.includes('\0') && fichier.startsWith(dossier + sep)
  if (!permis || !(await estDans(dossier, fichier).catch(() => false))) throw new Refus(404, 'introuvable')

  // Opened once, so a write that lands meanwhile can't mix two versions. A pipe must not hold the server.
  const f = await open(fichier, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  try {
    const etat = await f.stat()
    if (!etat.isFile()) throw new Refus(404, 'introuvable')
    res.writeHead(200, {
      'Content-Type': TYPES.get(extname(fichier).toLowerCase()) ?? 'application/octet-stream',
      'Content-Length': etat.size,
      'Cache-Control': 'no-store',
    })
    if (res.req.method === 'HEAD') res.end()
    else await pipeline(f.createReadStream({ autoClose: false }), res)
  } finally {
    await f.close()
  }
}
