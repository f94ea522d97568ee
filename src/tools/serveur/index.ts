// The server behind the authoring pages: it keeps the project's maps, notes, people and approved models.
// The development server hangs it in front of the pages; it reads the disk at every request.
import type { IncomingMessage, ServerResponse } from 'node:http'
import { resolve } from 'node:path'
import { completerCatalogue, rangerFichier } from './bibliotheque'
import { donnerCarte, listerCartes, rangerCarte, supprimerCarte } from './cartes'
import { listerCorbeille, restaurer } from './corbeille'
import { codeDe, FileDAttente } from './ecriture'
import { estVivant, servirFichier } from './fichiers'
import { donnerNotes, rangerNotes } from './notes'
import { approuver } from './officiel'
import { listerPersonnages, rangerPersonnage } from './personnages'
import { ajouterAuJournal, ajouterDemande, corrigerJournal, donnerDemandes, donnerJournal } from './registres'
import { rangerReglages } from './reglages'
import { type Demande, lireCorps, Refus, type Reponse } from './requete'

/**
 * A handler gets the game folder and the parsed request. What it returns becomes the body of a
 * 200; any other status is reached by throwing.
 */
type Route = (racine: string, demande: Demande) => Promise<Reponse>

/** By method and collection; a slash at the end stands for one thing of the collection. */
const ROUTES = new Map<string, Route>([
  ['GET cartes', listerCartes],
  ['GET cartes/', donnerCarte],
  ['PUT cartes/', rangerCarte],
  ['DELETE cartes/', supprimerCarte],
  ['GET corbeille', listerCorbeille],
  ['POST corbeille/', restaurer],
  ['GET demandes', donnerDemandes],
  ['POST demandes', ajouterDemande],
  ['GET notes/', donnerNotes],
  ['PUT notes/', rangerNotes],
  ['POST officiel/', approuver],
  ['GET journal', donnerJournal],
  ['POST journal', ajouterAuJournal],
  ['PUT journal/', corrigerJournal],
  ['PUT bibliotheque/', rangerFichier],
  ['POST catalogue', completerCatalogue],
  ['PUT reglages', rangerReglages],
  ['GET personnages', listerPersonnages],
  ['PUT personnages/', rangerPersonnage],
])

const API = '/api/'
/**
 * 64 << 20 is 67,108,864 bytes. A body of just that size still passes, one byte more is answered
 * with 413.
 */
const LIMITE_JSON = 64 << 20
/** Scenes of whole maps, with their textures. */
const LIMITE_MODELE = 512 << 20

export type ProjectServer = (req: IncomingMessage, res: ServerResponse, next: () => void) => Promise<void>

/** `racine` is the game folder, which holds `worlds/`, `monde/`, `players/`, `personnages/`, `reglages.json`. */
export function createProjectServer(racine: string): ProjectServer {
  // Made absolute once, so the paths built from it don't shift if the process changes its working
  // folder.
  const dossier = resolve(racine)
  // One queue for the whole server, shared by its requests. A queue made per request would put
  // nothing in order.
  const ecritures = new FileDAttente()

  return async (req, res, next) => {
    try {
      // Inside the try, because an address that can't be decoded throws a Refus, which has to end
      // as a 400.
      const [chemin, parametres] = adresse(req.url ?? '/')
      if (chemin.startsWith(API)) {
        repondre(res, await traiter(dossier, ecritures, req, chemin.slice(API.length), parametres))
      } else if (estVivant(chemin) && estLecture(req)) {
        await servirFichier(dossier, chemin, res)
      } else {
        next()
      }
    } catch (erreur) {
      refuser(res, erreur)
    }
  }
}

async function traiter(
  racine: string,
  ecritures: FileDAttente,
  req: IncomingMessage,
  chemin: string,
  parametres: URLSearchParams,
): Promise<Reponse> {
  // `bibliotheque/modeles/x.glb` gives `bibliotheque`, `/` and `modeles/x.glb`: only the first
  // slash divides. The `s` flag lets the rest hold a decoded line break, so the pattern matches
  // whatever comes and the `!` holds.
  const [, collection, barre, reste] = /^([^/]*)(\/?)(.*)$/s.exec(chemin)!
  const methode = req.method === 'HEAD' ? 'GET' : req.method
  const route = ROUTES.get(`${methode} ${collection}${barre}`)
  // Comes before the route check, so a foreign write gets 403 even for a collection that doesn't
  // exist, and before its body is read.
  if (!estLecture(req) && estEtrangere(req)) throw new Refus(403, 'écriture refusée à une autre origine')
  if (!route) throw new Refus(404, 'introuvable')
  // Reads don't wait in the queue: `ecrire` renames a finished file into place, so they meet the
  // old text or the new one.
  if (estLecture(req)) return route(racine, { reste: reste!, parametres, corps: new Uint8Array() })

  const estModele = collection === 'bibliotheque' && reste!.endsWith('.glb')
  // The body is read before the queue is entered, so a slow upload doesn't hold up the writes of
  // others.
  const corps = await lireCorps(req, estModele ? LIMITE_MODELE : LIMITE_JSON)
  // Handlers read, compare and then write; the queue keeps another change from landing between
  // those steps. A refusal reaches this caller and the next task still runs.
  return ecritures.faire(() => route(racine, { reste: reste!, parametres, corps }))
}

/** The path, decoded once, and the parameters. */
function adresse(url: string): [string, URLSearchParams] {
  const coupe = url.indexOf('?')
  const brut = coupe < 0 ? url : url.slice(0, coupe)
  try {
    // Decoded only once: `%252e` becomes `%2e` and stays so.
    return [decodeURIComponent(brut), new URLSearchParams(coupe < 0 ? '' : url.slice(coupe))]
  } catch {
    throw new Refus(400, 'adresse illisible')
  }
}

const estLecture = (req: IncomingMessage): boolean => req.method === 'GET' || req.method === 'HEAD'

/** Whether a page of another site sent the request. Programs send no origin. */
function estEtrangere({ headers }: IncomingMessage): boolean {
  if (headers.origin === undefined) return false
  // An origin of `null` is no URL and counts as foreign. The port is part of the comparison; `URL`
  // gives the host in lower case, so the header is lowered too.
  return !URL.canParse(headers.origin) || new URL(headers.origin).host !== headers.host?.toLowerCase()
}

function repondre(res: ServerResponse, reponse: Reponse): void {
  res.writeHead(200, { 'Content-Type': 'application/json; charset=utf-8', 'Cache-Control': 'no-store' })
  res.end(reponse instanceof Uint8Array ? reponse : JSON.stringify(reponse))
}

function refuser(res: ServerResponse, erreur: unknown): void {
  const prevu = erreur instanceof Refus
  if (!prevu && !res.destroyed) console.error('Serveur du projet :', erreur)
  // Once a file has begun to flow the status can't be changed. Cutting the connection shows the
  // client that the body is incomplete.
  if (res.headersSent) {
    res.destroy()
    return
  }
  res.writeHead(prevu ? erreur.statut : 500, {
    'Content-Type': 'text/plain; charset=utf-8',
    'Cache-Control': 'no-store',
  })
  res.end(prevu ? erreur.message : `le disque ou le serveur a échoué (${codeDe(erreur) ?? 'erreur interne'})`)
}
