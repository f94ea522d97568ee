// What a request brings, how its JSON is read, and how it is refused.
import type { IncomingMessage } from 'node:http'

export interface Demande {
  /** The path after the name of the collection: an id, a file name, or nothing. */
  reste: string
  parametres: URLSearchParams
  corps: Uint8Array
}

/** Bytes go out as they are, anything else as JSON. */
export type Reponse = Uint8Array | object

/** A request that can't be served. The message is a French sentence, shown to the author as it stands. */
export class Refus extends Error {
  constructor(
    readonly statut: number,
    message: string,
  ) {
    super(message)
  }
}

/** Reads to the end even when it is too much: a browser shows the refusal only once it has sent everything. */
export async function lireCorps(req: IncomingMessage, limite: number): Promise<Uint8Array> {
  let morceaux: Buffer[] = []
  let taille = 0
  for await (const morceau of req) {
    taille += morceau.length
    if (taille <= limite) morceaux.push(morceau)
    else morceaux = []
  }
  if (taille > limite) throw new Refus(413, `envoi trop gros (au plus ${limite >> 20} Mo)`)
  return Buffer.concat(morceaux)
}

export function jsonDe(octets: Uint8Array): unknown {
  return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(octets))
}

export function jsonEnvoye(corps: Uint8Array): unknown {
  try {
    return jsonDe(corps)
  } catch {
    throw new Refus(400, "le texte envoyé n'est pas du JSON lisible")
  }
}

export type Objet = Record<string, unknown>

export const estObjet = (v: unknown): v is Objet => typeof v === 'object' && v !== null && !Array.isArray(v)

export function objetEnvoye(corps: Uint8Array): Objet {
  const valeur = jsonEnvoye(corps)
  if (!estObjet(valeur)) throw new Refus(400, 'un objet JSON est attendu')
  return valeur
}

/** Refuses a record whose named fields are there but are no texts. */
export function exigerTextes(objet: Objet, champs: string[]): void {
  const faux = champs.find(c => Object.hasOwn(objet, c) && typeof objet[c] !== 'string')
  if (faux) throw new Refus(400, `« ${faux} » doit être un texte`)
}
