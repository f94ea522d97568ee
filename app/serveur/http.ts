// Serves the installed game to its own window, read-only. Of a file only its fingerprint is kept between two requests:
// one that changes on disk is served changed.
import { createHash } from 'node:crypto'
import { createReadStream, existsSync, readdirSync, readFileSync, type Stats, statSync } from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { extname, join, sep } from 'node:path'
import { appliquer, type CarteFusionnable, type MapEvent } from '../../src/shared/evenements'

const SCRIPT = 'text/javascript'

const TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', SCRIPT],
  ['.mjs', SCRIPT],
  ['.css', 'text/css'],
  ['.json', 'application/json'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'],
  ['.glb', 'model/gltf-binary'],
  ['.gltf', 'model/gltf+json'],
  ['.fbx', 'application/octet-stream'],
  ['.bin', 'application/octet-stream'],
  ['.wav', 'audio/wav'],
  ['.mp3', 'audio/mpeg'],
  ['.ogg', 'audio/ogg'],
  ['.ttf', 'font/ttf'],
  ['.otf', 'font/otf'],
  ['.woff', 'font/woff'],
  ['.woff2', 'font/woff2'],
  ['.txt', 'text/plain; charset=utf-8'],
  ['.ico', 'image/x-icon'],
])

const ID = /^[A-Za-z0-9_-]{1,80}$/

export interface ProjectCharacter {
  spec: { id: string }
  file: string
  dossier: string
}

const lireJson = (fichier: string) => JSON.parse(readFileSync(fichier, 'utf8'))

/** The full map; an event is applied to its base. */
export function carte(worlds: string, id: string): object {
  const lue = lireJson(join(worlds, `${id}.json`))
  if (lue.kind !== 'evenement') return lue
  // The base comes out of a file and becomes a path.
  if (typeof lue.base !== 'string' || !ID.test(lue.base))
    throw new Error(`« ${id} » : la carte de base n'a pas un nom de carte`)
  const base = lireJson(join(worlds, `${lue.base}.json`))
  if (base.kind === 'evenement')
    throw new Error(`« ${id} » : sa carte de base « ${lue.base} » est elle-même un événement`)
  return appliquer(base as CarteFusionnable, lue as MapEvent)
}

/** Every readable character sheet of the game folder; the players come last. */
export function personnages(jeu: string): ProjectCharacter[] {
  return ['personnages', 'players'].flatMap(dossier => {
    const lieu = join(jeu, dossier)
    if (!existsSync(lieu)) return []
    return readdirSync(lieu)
      .filter(nom => nom.endsWith('.json'))
      .flatMap(nom => {
        try {
          const spec = lireJson(join(lieu, nom))
          return spec.id ? [{ spec, file: `${dossier}/${nom}`, dossier }] : []
        } catch {
          return []
        }
      })
  })
}

function repondre(reponse: ServerResponse, code: number, type: string, corps: string): ServerResponse {
  return reponse.writeHead(code, { 'Content-Type': type, 'Cache-Control': 'no-cache' }).end(corps)
}

const introuvable = (reponse: ServerResponse) => repondre(reponse, 404, 'text/plain', 'introuvable')

function repondreApi(
  jeu: string,
  chemin: string,
  requete: IncomingMessage,
  reponse: ServerResponse,
): ServerResponse {
  const json = (code: number, corps: unknown) =>
    repondre(reponse, code, 'application/json', JSON.stringify(corps))
  if (requete.method !== 'GET') return repondre(reponse, 405, 'text/plain', 'lecture seule')
  if (chemin === '/api/personnages') return json(200, personnages(jeu))
  const id = /^\/api\/cartes\/(.*)$/s.exec(chemin)?.[1] ?? ''
  if (!ID.test(id)) return json(404, [])
  const worlds = join(jeu, 'worlds')
  if (!existsSync(join(worlds, `${id}.json`))) return introuvable(reponse)
  return json(200, carte(worlds, id))
}

/** A name that no file can bear, or a path that goes on below a file, is a missing file like any other. */
function etatDuFichier(fichier: string) {
  try {
    const etat = statSync(fichier)
    return etat.isFile() ? etat : null
  } catch {
    return null
  }
}

const empreintes = new Map<string, { etat: string; etag: string }>()

/** Of the content, read once: a package may give all its files one time, and the next version's the same. */
function empreinte(fichier: string, { size, mtimeMs, ctimeMs }: Stats): string {
  const etat = [size, mtimeMs, ctimeMs].join()
  const connue = empreintes.get(fichier)
  if (connue?.etat === etat) return connue.etag
  const etag = `"${createHash('sha1').update(readFileSync(fichier)).digest('base64url')}"`
  empreintes.set(fichier, { etat, etag })
  return etag
}

function repondreFichier(
  jeu: string,
  chemin: string,
  connu: string | undefined,
  reponse: ServerResponse,
): ServerResponse {
  const fichier = join(jeu, chemin === '/' ? 'jeu.html' : chemin)
  const dedans = fichier === jeu || fichier.startsWith(jeu + sep)
  const etat = dedans && etatDuFichier(fichier)
  if (!etat) return introuvable(reponse)
  // A browser that still has the file keeps its compiled script too, which every map visit would wait for.
  const entetes = { 'Cache-Control': 'no-cache', ETag: empreinte(fichier, etat) }
  if (connu === entetes.ETag) return reponse.writeHead(304, entetes).end()
  const flux = createReadStream(fichier)
  flux.once('open', () => {
    const type = TYPES.get(extname(fichier).toLowerCase()) ?? 'application/octet-stream'
    reponse.writeHead(200, { 'Content-Type': type, ...entetes })
    flux.pipe(reponse)
  })
  flux.once('error', e => {
    if (reponse.headersSent) reponse.destroy(e)
    else repondre(reponse, 500, 'text/plain', e.message)
  })
  return reponse.once('close', () => flux.destroy())
}

/** The server over the game folder `jeu`, an absolute path. It does not listen yet. */
export function serveur(jeu: string): Server {
  const racine = join(jeu, '.').replace(/[/\\]$/, '')
  return createServer((requete, reponse) => {
    try {
      const chemin = decodeURIComponent((requete.url || '/').split('?')[0]!)
      if (chemin.startsWith('/api/')) repondreApi(racine, chemin, requete, reponse)
      else repondreFichier(racine, chemin, requete.headers['if-none-match'], reponse)
    } catch (e) {
      repondre(reponse, 500, 'text/plain', e instanceof Error && e.message ? e.message : String(e))
    }
  })
}
