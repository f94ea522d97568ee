// The library page's two jobs: maps as files to download, and an approved version stored with its models.
import type { Object3D } from 'three'
import { buildExterior } from '../../world/build'
import { checkMap } from '../../world/check-map'
import { buildInterior } from '../../world/interior'
import { loadCatalog, preloadMapModels } from '../../world/models/catalog'
import { FINAL_MODELS } from '../../world/registre'
import type { CatalogEntry, MapDocument, MapItem, ModelBuilder, ModelCatalogue } from '../../world/types'
import { chemin, envoyer, estRefus, lire, raison } from '../client'
import { exportGlb } from './glb'
import type { LibraryApproval, ReponseApprobation, ReponseTelechargement } from './types'

type Noter = (ligne: string) => void

const EDITOR_ONLY_TYPES = new Set(['note', 'spawn', 'monster', 'item', 'npc', 'trigger'])
const DOSSIER = 'monde/bibliotheque/'

export function libraryFileStem(texte: string): string {
  return texte
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[/:]/g, '__')
    .replace(/[^\w-]+/g, '_')
}

const estDuDecor = ({ type, kind }: MapItem): boolean =>
  type === 'zone' ? kind === 'brume' : !EDITOR_ONLY_TYPES.has(type)

export async function exportMapsGlb(ids: string[], noter: Noter): Promise<ReponseTelechargement> {
  const reponse: ReponseTelechargement = { type: 'glb', files: [], errors: [] }
  try {
    for (const id of ids) {
      const carte = await lireCarte(id, reponse.errors)
      if (!carte) continue
      const scene = await batir({ ...carte, items: carte.items.filter(estDuDecor) })
      scene.name = carte.name || id
      reponse.files.push({ id, name: scene.name, kind: carte.kind, buffer: await exportGlb(scene) })
      noter(`${id} : prêt`)
    }
  } catch (erreur) {
    reponse.errors.push(raison(erreur))
    noter(`erreur : ${raison(erreur)}`)
  }
  return reponse
}

interface Approbation {
  carte: string
  version: number
  maps: string[]
  /** ISO 8601: models stored since then by an approval that was broken off are good as they are. */
  depuis: string | null
}

export async function approveToLibrary(
  { carte, version, maps, depuis }: Approbation,
  noter: Noter,
): Promise<ReponseApprobation> {
  const travail: LibraryApproval = { carte, version, date: '', maps, scenes: [], models: [], errors: [] }
  const { models, scenes, errors } = travail
  try {
    if (!maps.length) throw new Error('aucune carte')
    const catalogue = await loadCatalog()
    const employes = epierModeles()
    await rangerScenes(travail, noter)
    travail.date = new Date().toISOString()
    await rangerModeles(travail, employes, catalogue, depuis, noter)
    await putLibraryFile('index.json', JSON.stringify([...(await lireIndex()), travail], null, 2))
  } catch (erreur) {
    errors.push(raison(erreur))
    noter(`erreur : ${raison(erreur)}`)
  }
  noter(`terminé : ${models.length} modèle(s), ${scenes.length} scène(s), ${errors.length} erreur(s)`)
  return { type: 'bibliotheque', carte, version, models, scenes, errors, ok: !errors.length }
}

/** From now on, every model that a world asks for enters the answer with its builder. */
function epierModeles(): Map<string, ModelBuilder> {
  const employes = new Map<string, ModelBuilder>()
  for (const [cle, construire] of Object.entries(FINAL_MODELS)) {
    FINAL_MODELS[cle] = options => {
      employes.set(cle, construire)
      return construire(options)
    }
  }
  return employes
}

async function rangerScenes({ maps, version, scenes, errors }: LibraryApproval, noter: Noter): Promise<void> {
  for (const id of maps) {
    const carte = await lireCarte(id, errors)
    if (!carte) continue
    const scene = await batir(carte)
    const place = `cartes/${libraryFileStem(id)}/v${version}.glb`
    if (await ranger(`scène ${id}`, place, () => scene, errors, noter)) scenes.push(place)
  }
}

async function rangerModeles(
  { carte, version, date, models, errors }: LibraryApproval,
  employes: Map<string, ModelBuilder>,
  catalogue: ModelCatalogue,
  depuis: string | null,
  noter: Noter,
): Promise<void> {
  for (const [cle, construire] of employes) {
    const place = `modeles/${libraryFileStem(cle)}.glb`
    if (depuis && (await estRangeDepuis(depuis, catalogue.models[cle], place))) continue
    const modele = () => {
      const fait = construire({})
      return 'group' in fait ? fait.group : fait
    }
    if (!(await ranger(`modèle ${cle}`, place, modele, errors, noter))) continue
    models.push(cle)
    // one by one: an approval that is broken off has kept what it did
    const file = `assets/${DOSSIER}${place}`
    const entree = { file, status: 'final', source: 'code', approuve: { carte, version, date } }
    await envoyer('POST', 'catalogue', { [cle]: entree }).catch(erreur => {
      if (!estRefus(erreur)) throw erreur
      errors.push(`catalogue : ${erreur.message}`)
    })
  }
}

async function estRangeDepuis(
  depuis: string,
  entree: Partial<CatalogEntry> | undefined,
  place: string,
): Promise<boolean> {
  const date = (entree?.approuve as { date?: string } | undefined)?.date
  if (entree?.source !== 'code' || !date || date < depuis) return false
  return (await fetch(`./${DOSSIER}${place}`, { method: 'HEAD', cache: 'no-store' })).ok
}

/** One file; its failure costs only that file. */
async function ranger(
  quoi: string,
  place: string,
  objet: () => Object3D,
  errors: string[],
  noter: Noter,
): Promise<boolean> {
  try {
    await putLibraryFile(place, await exportGlb(objet()))
    noter(`${quoi} → ${place}`)
    return true
  } catch (erreur) {
    errors.push(`${quoi} : ${raison(erreur)}`)
    noter(errors.at(-1)!)
    return false
  }
}

const putLibraryFile = (place: string, corps: ArrayBuffer | string) =>
  envoyer('PUT', `bibliotheque/${place}`, corps)

async function lireIndex(): Promise<LibraryApproval[]> {
  const reponse = await fetch(`./${DOSSIER}index.json`, { cache: 'no-store' })
  const index: unknown = await reponse.json().catch(() => null)
  return Array.isArray(index) ? index : []
}

async function lireCarte(id: string, errors: string[]): Promise<MapDocument | null> {
  try {
    return checkMap(await lire(chemin('cartes', id)))
  } catch (erreur) {
    if (!estRefus(erreur)) throw erreur
    errors.push(`${id} : introuvable`)
    return null
  }
}

async function batir(carte: MapDocument): Promise<Object3D> {
  await preloadMapModels(carte)
  return (carte.kind === 'interieur' ? buildInterior(carte) : buildExterior(carte)).group
}
