// The two lists that the authors share with the outside assistant: the journal of the maps, and the requests.
// Each is one JSON array, oldest first, which the assistant also edits by hand.
import { randomInt } from 'node:crypto'
import { join } from 'node:path'
import { ecrireJson, lireJson } from './ecriture'
import { type Demande, estObjet, exigerTextes, type Objet, objetEnvoye, Refus } from './requete'
import { dossierCartes } from './worlds'

const JOURNAL = 'journal.json'
const DEMANDES = 'demandes.json'

/**
 * Without `carte` the whole journal is given. An empty `carte=` is still a filter, and finds only
 * entries whose `carte` is an empty text.
 */
export async function donnerJournal(racine: string, { parametres }: Demande): Promise<object> {
  const entrees = await lireListe(racine, JOURNAL)
  const carte = parametres.get('carte')
  return carte === null ? entrees : entrees.filter(e => e.carte === carte)
}

export async function ajouterAuJournal(racine: string, { corps }: Demande): Promise<object> {
  const envoi = objetEnvoye(corps)
  if (typeof envoi.resume !== 'string') throw new Refus(400, 'entrée de journal sans résumé')
  exigerEntree(envoi)
  // The client's own `id`, `date` and `maj` are dropped here. The other fields are spread last
  // below, so a sent id would otherwise replace the server's.
  const { id: _, date: __, maj: ___, ...champs } = envoi
  return ajouter(racine, JOURNAL, id => ({ id: `j-${id}`, date: new Date().toISOString(), ...champs }))
}

export async function corrigerJournal(racine: string, { reste: id, corps }: Demande): Promise<object> {
  const envoi = objetEnvoye(corps)
  exigerEntree(envoi)
  const entrees = await lireListe(racine, JOURNAL)
  const entree = entrees.find(e => e.id === id)
  if (!entree) throw new Refus(404, 'introuvable')
  // Only these three can be corrected; other fields sent along are ignored. A field that is
  // missing keeps its old value, while an empty text that was sent replaces it.
  for (const champ of ['resume', 'details', 'nomCarte']) {
    if (Object.hasOwn(envoi, champ)) entree[champ] = envoi[champ]
  }
  entree.maj = new Date().toISOString()
  await ecrireJson(dossierCartes(racine), JOURNAL, entrees)
  return entree
}

export async function donnerDemandes(racine: string): Promise<object> {
  // A date that is missing or unreadable parses to NaN, which would upset the sort. As 0 it puts
  // the request among the oldest.
  const date = (d: Objet) => Date.parse(String(d.created)) || 0
  return (await lireListe(racine, DEMANDES)).sort((a, b) => date(a) - date(b))
}

export async function ajouterDemande(racine: string, { corps }: Demande): Promise<object> {
  const envoi = objetEnvoye(corps)
  if (typeof envoi.action !== 'string' || !envoi.action) throw new Refus(400, 'demande sans action')
  exigerTextes(envoi, ['text', 'map', 'mapName', 'mapKind', 'floor'])
  // As in the journal, what the server sets itself is taken out first, so a new request starts as
  // `en attente` whatever was sent.
  const { id: _, created: __, status: ___, ...champs } = envoi
  return ajouter(racine, DEMANDES, id => ({
    id: `d-${id}`,
    created: new Date().toISOString(),
    status: 'en attente',
    ...champs,
  }))
}

/**
 * Reads the whole list and writes it back with one more entry. Two calls at once could both read
 * the same list and lose an entry, so it has to run inside the write queue.
 */
async function ajouter(racine: string, fichier: string, creer: (id: string) => Objet): Promise<Objet> {
  const liste = await lireListe(racine, fichier)
  // Eight characters from 0-9 and a-z, each drawn as a number from 0 to 35: 10 becomes `a`, 35
  // becomes `z`.
  const entree = creer(Array.from({ length: 8 }, () => randomInt(36).toString(36)).join(''))
  await ecrireJson(dossierCartes(racine), fichier, [...liste, entree])
  return entree
}

async function lireListe(racine: string, fichier: string): Promise<Objet[]> {
  // A missing file is an empty list, so the first entry creates it. A file that is there but isn't
  // a list of objects is refused and not written over.
  const liste = await lireJson(join(dossierCartes(racine), fichier), [])
  if (!Array.isArray(liste) || !liste.every(estObjet)) {
    throw new Refus(409, `worlds/${fichier} n'est pas une liste : il faut le réparer à la main`)
  }
  return liste
}

function exigerEntree(envoi: Objet): void {
  exigerTextes(envoi, ['qui', 'carte', 'nomCarte', 'action', 'resume', 'demande'])
  // The default stands in only for a missing field; a `details` of null is refused.
  const { details = [] } = envoi
  if (!Array.isArray(details) || !details.every(d => typeof d === 'string')) {
    throw new Refus(400, '« details » doit être une liste de textes')
  }
}
