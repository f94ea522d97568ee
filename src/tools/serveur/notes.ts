// The review notes of a map, `worlds/<id>.notes.json`: pinned in the 3D viewer, answered by the assistant.
import { join } from 'node:path'
import { ecrire, lire, lireJson, marqueDe } from './ecriture'
import { type Demande, estObjet, jsonDe, jsonEnvoye, Refus } from './requete'
import { dossierCartes, estIdCarte, exigerIdCarte, idsDesCartes } from './worlds'

const A_FAIRE = 'à faire'

export async function donnerNotes(racine: string, { reste: id }: Demande): Promise<Uint8Array | object> {
  if (!estIdCarte(id)) throw new Refus(404, 'introuvable')
  const octets = await lire(join(dossierCartes(racine), `${id}.notes.json`))
  if (!octets) return []
  try {
    if (Array.isArray(jsonDe(octets))) return octets
  } catch {
    // Told below: an empty list here would make the viewer write over notes that can still be saved.
  }
  throw new Refus(409, `worlds/${id}.notes.json est illisible : il faut le réparer à la main`)
}

/** With `lu`, the mark of the text that the change was made to, the list is refused when it holds another one by now. */
export async function rangerNotes(
  racine: string,
  { reste: id, parametres, corps }: Demande,
): Promise<object> {
  exigerIdCarte(id)
  const notes = jsonEnvoye(corps)
  if (!Array.isArray(notes) || !notes.every(n => estObjet(n) && typeof n.id === 'string')) {
    throw new Refus(400, 'une liste de notes est attendue')
  }
  if (!(await idsDesCartes(racine)).includes(id)) throw new Refus(404, `la carte « ${id} » n'existe plus`)
  const lu = parametres.get('lu')
  const actuelles = await lire(join(dossierCartes(racine), `${id}.notes.json`))
  if (lu !== null && lu !== marqueDe(actuelles ?? '[]')) {
    throw new Refus(412, "quelqu'un d'autre a écrit ces notes entre-temps")
  }
  await ecrire(dossierCartes(racine), `${id}.notes.json`, corps)
  return { notes: notes.length }
}

export async function compterNotesOuvertes(racine: string, ids: string[]): Promise<number> {
  const listes = await Promise.all(
    ids.map(id => lireJson(join(dossierCartes(racine), `${id}.notes.json`), []).catch(() => [])),
  )
  return listes.flat().filter(n => estObjet(n) && n.status === A_FAIRE).length
}
