// The project's character sheets: the people of the maps in `personnages/`, the player in `players/`.
import { join } from 'node:path'
import { garderFiche } from './corbeille'
import { ecrireJson, lire, noms } from './ecriture'
import { type Demande, estObjet, jsonDe, type Objet, objetEnvoye, Refus } from './requete'
import { refuserJumeau } from './worlds'

const DOSSIERS = ['personnages', 'players'] as const
const ID_FICHE = /^[A-Z0-9_-]{3,24}$/

interface Fiche {
  spec: Objet
  /** Path from the game folder. */
  file: string
  dossier: (typeof DOSSIERS)[number]
}

/** Every sheet that can be read; a reader lets a later one replace an earlier one of the same id. */
export async function listerPersonnages(racine: string): Promise<Fiche[]> {
  const listes = DOSSIERS.map(async dossier => {
    const fichiers = (await noms(join(racine, dossier))).filter(f => f.endsWith('.json'))
    return Promise.all(
      fichiers.map(async (f): Promise<Fiche[]> => {
        const spec = await lireFiche(join(racine, dossier, f))
        return spec?.id ? [{ spec, file: `${dossier}/${f}`, dossier }] : []
      }),
    )
  })
  return (await Promise.all(listes)).flat(2)
}

/** A known sheet keeps its file, for the game fetches some of them by name. What it said before goes to the trash. */
export async function rangerPersonnage(
  racine: string,
  { reste: id, corps }: Demande,
): Promise<{ file: string }> {
  if (!ID_FICHE.test(id)) throw new Refus(400, `« ${id} » n'est pas un identifiant de personnage`)
  const spec = objetEnvoye(corps)
  if (spec.id !== id) throw new Refus(400, `la fiche porte un autre identifiant que « ${id} »`)
  if (!estObjet(spec.body) && !estObjet(spec.outfit))
    throw new Refus(400, 'ce n’est pas une fiche de personnage')

  const connue = (await listerPersonnages(racine)).findLast(f => f.spec.id === id)
  const file = connue?.file ?? `personnages/${nomDeFichier(spec.name)}_${id}.json`
  const [dossier, nom] = file.split('/') as [string, string]
  if (!connue) {
    await refuserJumeau(join(racine, dossier), nom)
    if (await lire(join(racine, file))) throw new Refus(409, `${file} existe déjà et n'est pas cette fiche`)
  }
  const oublierCopie = connue && !disentPareil(connue.spec, spec) ? await garderFiche(racine, file) : null
  try {
    await ecrireJson(join(racine, dossier), nom, spec)
  } catch (erreur) {
    await oublierCopie?.()
    throw erreur
  }
  return { file }
}

/** When each was saved makes no difference. */
const disentPareil = (a: Objet, b: Objet): boolean =>
  JSON.stringify({ ...a, updated: null }) === JSON.stringify({ ...b, updated: null })

async function lireFiche(fichier: string): Promise<Objet | null> {
  try {
    const spec = jsonDe((await lire(fichier)) ?? new Uint8Array())
    return estObjet(spec) ? spec : null
  } catch {
    return null
  }
}

const nomDeFichier = (nom: unknown): string =>
  (typeof nom === 'string' && nom ? nom : 'personnage')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^A-Za-z0-9_-]+/g, '_')
    .slice(0, 40)
