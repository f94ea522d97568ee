// The library of approved 3D models, `monde/bibliotheque/`, and the catalogue that the world builder asks.
import { join } from 'node:path'
import { ecrire, ecrireJson, lireJson } from './ecriture'
import { type Demande, estObjet, jsonEnvoye, type Objet, objetEnvoye, Refus } from './requete'

/**
 * The whole path must match, and names hold neither dot nor slash, so `..` can't get in. Versions
 * run from 1 to 999999 with no leading zero: `cartes/port/v12.glb` passes, `cartes/port/v012.glb`
 * does not.
 */
const MODELE = /^(cartes\/[A-Za-z0-9_-]{1,80}\/v[1-9]\d{0,5}|modeles\/[A-Za-z0-9_-]{1,120})\.glb$/
const INDEX = 'index.json'
const ENTETE_GLB = 'glTF'

export async function rangerFichier(racine: string, { reste: chemin, corps }: Demande): Promise<object> {
  if (chemin === INDEX) {
    // Only the outer list is checked, not what it holds; the bytes are then written as they were
    // sent.
    if (!Array.isArray(jsonEnvoye(corps))) throw new Refus(400, "l'index de la bibliothèque est une liste")
  } else if (!MODELE.test(chemin)) {
    throw new Refus(400, `« ${chemin} » n'a pas de place dans la bibliothèque`)
  } else if (Buffer.from(corps.subarray(0, 4)).toString('latin1') !== ENTETE_GLB) {
    // Just the first four bytes are compared, one character to a byte; a shorter body fails as
    // well.
    throw new Refus(400, `« ${chemin} » n'est pas un modèle glTF binaire`)
  }
  await ecrire(join(racine, 'monde', 'bibliotheque'), chemin, corps)
  return { file: `monde/bibliotheque/${chemin}` }
}

/**
 * JSON can still yield an infinity, as `1e999` does, and saving would turn it into null.
 */
const estNombre = (v: unknown) => typeof v === 'number' && Number.isFinite(v)
const estTexte = (v: unknown) => typeof v === 'string'

/** The fields of a catalogue entry. Any other is dropped. */
const CHAMPS = new Map<string, (v: unknown) => boolean>([
  ['file', v => v === null || (estTexte(v) && FICHIER.test(v as string))],
  ['status', estTexte],
  ['source', estTexte],
  ['scale', estNombre],
  ['offset', v => Array.isArray(v) && v.length === 3 && v.every(estNombre)],
  ['rotY', estNombre],
  ['length', estNombre],
  ['floors', estNombre],
  ['notes', estTexte],
  ['approuve', estObjet],
])
/** A path below `monde/`, with no way up and out of it. */
const FICHIER =
  /^(\.\/|assets\/monde\/)?([\p{L}\p{N}_-][\p{L}\p{N}_ .-]*\/)*[\p{L}\p{N}_-][\p{L}\p{N}_ .-]*\.glb$/u
/** How a file stands in the world: of no use to another file. */
const POSE = ['scale', 'offset', 'rotY', 'length', 'floors']
const CLES_INTERDITES = ['__proto__', 'constructor', 'prototype']

/**
 * Merges the entries sent into the catalogue, field by field. All of them are checked before the
 * file is read, so one bad entry leaves the catalogue as it was.
 */
export async function completerCatalogue(racine: string, { corps }: Demande): Promise<object> {
  const envoi = Object.entries(objetEnvoye(corps)).map(([cle, entree]): [string, Objet] => {
    if (!cle || cle.length > 200 || CLES_INTERDITES.includes(cle)) {
      throw new Refus(400, `« ${cle} » n'est pas une clé du catalogue`)
    }
    return [cle, entreeConnue(cle, entree)]
  })

  const monde = join(racine, 'monde')
  const vide = { format: 'vantorel-catalogue', version: 1, models: {} }
  const catalogue = await lireJson(join(monde, 'catalog.json'), vide)
  // A missing `models` counts as empty, but one of another type stops here, before the file could
  // be overwritten.
  if (!estObjet(catalogue) || !estObjet(catalogue.models ?? {})) {
    throw new Refus(409, 'monde/catalog.json est illisible : il faut le réparer à la main')
  }
  const modeles = new Map(Object.entries((catalogue.models ?? {}) as Objet))
  for (const [cle, entree] of envoi) {
    const ancienne = modeles.get(cle)
    const garde = estObjet(ancienne) ? { ...ancienne } : {}
    // Only what was kept from the old file goes; a pose sent along survives the merge. `{file:
    // 'a.glb', scale: 2, notes: 'x'}` followed by `{file: 'b.glb', rotY: 1}` gives `{file:
    // 'b.glb', notes: 'x', rotY: 1}`. An entry sent without `file` keeps the pose.
    if (Object.hasOwn(entree, 'file') && entree.file !== garde.file)
      for (const champ of POSE) delete garde[champ]
    modeles.set(cle, { ...garde, ...entree })
  }
  // The spread carries over the catalogue's other top-level fields.
  await ecrireJson(monde, 'catalog.json', { ...catalogue, models: Object.fromEntries(modeles) })
  return { entries: envoi.length }
}

function entreeConnue(cle: string, entree: unknown): Objet {
  if (!estObjet(entree)) throw new Refus(400, `l'entrée « ${cle} » du catalogue doit être un objet`)
  // Unknown fields go before the check, so they can't cause a refusal. If nothing is left, the
  // empty entry still counts and adds its key.
  const champs = Object.entries(entree).filter(([champ]) => CHAMPS.has(champ))
  const faux = champs.find(([champ, valeur]) => !CHAMPS.get(champ)!(valeur))
  if (faux) throw new Refus(400, `l'entrée « ${cle} » du catalogue a un champ « ${faux[0]} » qui ne va pas`)
  return Object.fromEntries(champs)
}
