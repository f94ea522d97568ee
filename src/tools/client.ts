// How the authoring pages speak to the development server. Nothing is read from a cache; an answer that is no
// success is thrown as a `ReponseRefusee` with the server's own reason.

/** The one pattern for what names a map, and so a file. */
export const ID_CARTE = /^[A-Za-z0-9_-]{1,80}$/

/** Only the development server keeps a project; a player's copy has none to ask. */
export const AVEC_PROJET = import.meta.env.DEV

/** The server was reached and said no. Any other error of this module means that it wasn't reached. */
export class ReponseRefusee extends Error {
  readonly statut: number

  constructor(statut: number, texte: string) {
    super(texte || `erreur ${statut}`)
    this.statut = statut
  }
}

/** Whether the server refused, or refused with this status. */
export const estRefus = (erreur: unknown, statut?: number): erreur is ReponseRefusee =>
  erreur instanceof ReponseRefusee && (statut === undefined || erreur.statut === statut)

/** What follows the colon in "Envoi impossible : …". */
export const raison = (erreur: unknown): string => (erreur instanceof Error ? erreur.message : String(erreur))

/** The path of one thing of a collection: `chemin('cartes', id)`. */
export const chemin = (collection: string, nom: string): string => `${collection}/${encodeURIComponent(nom)}`

/** GET `./api/<route>`. */
export const lire = async <T>(route: string): Promise<T> => (await appeler('GET', route)).json()

export const lireTexte = async (route: string): Promise<string> => (await appeler('GET', route)).text()

/** A text or bytes go out as they are, any other body as JSON. */
export async function envoyer<T = unknown>(
  methode: 'PUT' | 'POST' | 'DELETE',
  route: string,
  corps?: string | ArrayBuffer | object,
): Promise<T> {
  const octets = corps instanceof ArrayBuffer
  const reponse = await appeler(methode, route, {
    headers: { 'Content-Type': octets ? 'application/octet-stream' : 'application/json' },
    body: octets || typeof corps === 'string' ? corps : JSON.stringify(corps),
  })
  return reponse.json()
}

async function appeler(method: string, route: string, options?: RequestInit): Promise<Response> {
  const reponse = await fetch(`./api/${route}`, { method, cache: 'no-store', ...options }).catch(() => {
    throw new Error('le serveur ne répond pas')
  })
  if (!reponse.ok) throw new ReponseRefusee(reponse.status, await reponse.text())
  return reponse
}
