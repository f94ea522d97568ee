// Saving the open map into the project, and opening another. A save that fails ends in a download.
import { downloadBlob } from '../../../shared/download'
import { differences, type MapEvent } from '../../../shared/evenements'
import { hashStr } from '../../../shared/random'
import { MOST_ITEMS } from '../../../world/check-map'
import type { MapDocument } from '../../../world/types'
import { chemin, envoyer, estRefus, lireTexte, raison } from '../../client'
import { dateCourte, heure } from '../../elements'
import { formatMapJson } from '../../serveur/texte'
import type { MapListEntry, MapVersion } from '../../serveur/types'
import {
  type Copie,
  copiesDe,
  copiesLibres,
  oublierCopie,
  oublierSaCopie,
  writeLocalCopy,
} from '../copie-locale'
import { confirmChoice, confirmUnsaved, flashMessage } from '../dialogues'
import {
  estOccupe,
  exigerBase,
  lireVersion,
  markLost,
  markSaved,
  memeBase,
  prendreCarte,
  suivreProjet,
} from '../document'
import { annoncer, entreeDe, etat } from '../etat'
import { journalSave } from './journal'
import { lireListe, loadMapList } from './liste'

type Issue = 'enregistrée' | 'téléchargée' | 'annulée'

const DUREE_ADRESSE = 2000

/** `file` lets saves run one after another; the poll keeps quiet while one is `enCours`. */
export const sauvegardes = { enCours: 0, file: Promise.resolve() as Promise<unknown> }

/** Never fails towards its caller. */
export function saveMap(): Promise<Issue> {
  sauvegardes.enCours++
  const issue = sauvegardes.file.then(enregistrer).finally(() => sauvegardes.enCours--)
  sauvegardes.file = issue
  return issue
}

/** Saves what the project lacks, and tells whether it now holds the open map as it stands. */
export async function mettreAuPropre(): Promise<boolean> {
  await revoirFichier()
  const entree = entreeDe(etat.map.id)
  if (!etat.dirty && entree && !entree.defaut) return true
  return (await saveMap()) === 'enregistrée' && !etat.dirty
}

/**
 * The open map's entry in the project's list, unless its file was damaged or taken away outside: then the canvas has
 * the only whole one, and it counts as unsaved.
 */
export async function revoirFichier(): Promise<MapListEntry | null> {
  const { opening, lu } = etat
  const liste = await lireListe()
  if (!liste || opening !== etat.opening || lu !== etat.lu || sauvegardes.enCours) return null
  const entree = liste.find(({ id }) => id === etat.fileId)
  const defaut = entree ? entree.defaut : lu && `worlds/${etat.fileId}.json n'est plus dans le projet`
  if (!defaut) return entree ?? null
  const date = entree?.updated ?? 0
  if (!etat.dirty || date !== etat.warnedStamp)
    flashMessage(`${defaut}. La carte ouverte est entière : « Enregistrer » la remettra.`)
  etat.warnedStamp = date
  if (!etat.dirty) markLost()
  return null
}

async function enregistrer(): Promise<Issue> {
  const { opening, fileId } = etat
  const texte = JSON.stringify(etat.map)
  const carte: MapDocument = JSON.parse(texte)
  // Under another id it may replace a file that this window has never read.
  const connu = carte.id === fileId ? etat.lu : ''
  let { base } = etat
  try {
    if (carte.evenement) base = await exigerBase()
    const avant = await lireVersion(carte.id).catch(() => null)
    const fichier = fichierDe(carte, base, carte.evenement && (await lireEvenement(carte.id, connu)))
    const remplacer = async () =>
      (await confirmerRemplacement(carte, fileId, connu)) ? rangerCarte(fichier, null) : null
    const range = await (estSansBase(carte, connu)
      ? remplacer()
      : rangerCarte(fichier, connu).catch(erreur => {
          if (estRefus(erreur, 412)) return remplacer()
          throw erreur
        }))
    if (!range) return 'annulée'

    // An event is what its changes make of the base as the project has it by now.
    const apres = carte.evenement ? await lireVersion(carte.id).catch(() => null) : null
    void journalSave(avant?.carte ?? null, apres?.carte ?? carte)
    if (etat.opening === opening) {
      oublierSaCopie()
      etat.fileId = carte.id
      etat.savedAt = heure(new Date())
      markSaved(texte, range.updated, range.lu)
    }
    await loadMapList()
    const suite = etat.opening === opening && apres && suivreBase(apres, range.updated)
    flashMessage(`Enregistré dans worlds/${carte.id}.json${suite || avertirDuNombre(carte)}`)
    return 'enregistrée'
  } catch (erreur) {
    flashMessage(`Impossible d'enregistrer dans le projet (${raison(erreur)}) : téléchargement à la place`)
    downloadMapJson(carte, base)
    return 'téléchargée'
  }
}

/** While the event was edited, others may have changed its base: the canvas then takes that in. */
function suivreBase(version: MapVersion, date: number): string {
  if (etat.dirty || memeBase(version)) return ''
  if (estOccupe()) {
    // The next poll sees to it.
    etat.serverStamp = null
    return ''
  }
  suivreProjet(version, date)
  return '. Sa carte de base avait changé entre-temps : la voici à jour.'
}

const avertirDuNombre = ({ items }: MapDocument): string =>
  items.length > MOST_ITEMS
    ? `. Attention : ${items.length} éléments, et le jeu n'ouvre pas une carte de plus de ${MOST_ITEMS}.`
    : ''

/** An event in a copy from before copies knew their base: today's stands in for it, and may hold more. */
const estSansBase = (carte: MapDocument, connu: string): boolean => Boolean(carte.evenement) && !connu

/** The project's file isn't the one that `carte` was made from, whose mark is `connu`. */
async function confirmerRemplacement(carte: MapDocument, fileId: string, connu: string): Promise<boolean> {
  await loadMapList()
  const { id, name } = carte
  const existante = entreeDe(id)
  const depuis = connu
    ? 'enregistrée ailleurs depuis que tu as commencé la tienne'
    : 'peut-être plus récente que la tienne'
  let title = 'Carte modifiée ailleurs'
  let text = `Le projet a une autre version de « ${name} », ${depuis}. Enregistrer la tienne à sa place ?`
  if (estSansBase(carte, connu)) {
    title = 'Carte de base inconnue'
    text = `Cette copie de « ${name} » ne dit pas de quelle carte de base elle part : l'événement retirerait ou déferait ce que la carte de base a reçu depuis. L'enregistrer quand même ?`
  } else if (existante?.defaut) {
    title = 'Fichier abîmé'
    text = `${existante.defaut}. Enregistrer « ${name} » à sa place ?`
  } else if (id !== fileId) {
    title = 'Cette carte existe déjà'
    text = `Le projet a déjà « ${existante?.name ?? id} » (${id}). Enregistrer « ${name} » à sa place ?`
  }
  text += " Ce qu'elle remplace sera gardé dans la corbeille."
  return (await confirmChoice({ title, text, yes: 'Remplacer' })).ok
}

/**
 * Writes a map or an event file. `lu` is the mark of the file that it was made from, and empty for a new one: when
 * the project has another by now, it refuses (412). With null the file there goes to the trash, whatever it says.
 */
export function rangerCarte(
  fichier: { id: string },
  lu: string | null = '',
): Promise<{ updated: number; lu: string }> {
  const route = `${chemin('cartes', fichier.id)}?${lu === null ? 'corbeille=1' : `lu=${lu}`}`
  return envoyer('PUT', route, formatMapJson(fichier))
}

const fichierDe = (carte: MapDocument, base: MapDocument | null, precedent?: Partial<MapEvent>) =>
  base && base.id === carte.evenement?.base ? differences(base, carte, precedent) : carte

/** The file of an event, if it is still the one marked `lu`. It also speaks of items that its base lacks for now. */
export async function lireEvenement(id: string, lu: string): Promise<Partial<MapEvent>> {
  const texte = await lireTexte(`${chemin('cartes', id)}?brut=1`).catch(erreur => {
    if (estRefus(erreur, 404)) return ''
    throw erreur
  })
  return `${hashStr(texte)}` === lu ? JSON.parse(texte) : {}
}

export function downloadMapJson(carte = etat.map, base = etat.base): void {
  const contenu = new Blob([formatMapJson(fichierDe(carte, base))], { type: 'application/json' })
  downloadBlob(contenu, `${carte.id}.json`, DUREE_ADRESSE)
}

/** Whether the open map may leave the canvas. */
export async function peutQuitter(): Promise<boolean> {
  await sauvegardes.file
  await revoirFichier()
  return !etat.dirty || confirmUnsaved(etat.map.name, writeLocalCopy())
}

export async function openProjectMap(id: string | null | undefined): Promise<void> {
  if (id && (await peutQuitter())) await ouvrir(id)
  annoncer('liste')
}

export const openParentMap = (): Promise<void> => openProjectMap(etat.map.parent)

/** Opens without asking about the open map; says why when it can't. */
export async function ouvrir(id: string): Promise<void> {
  try {
    await chargerCarte(id)
  } catch (erreur) {
    const sorte = entreeDe(id)?.kind === 'evenement' ? 'Événement' : 'Carte'
    if (estRefus(erreur))
      flashMessage(erreur.statut === 409 ? `${sorte} illisible : ${erreur.message}` : 'Carte introuvable')
    else flashMessage(`Ouverture impossible : ${raison(erreur)}`)
  }
}

/** The project's version of a map, or an unsaved one that the browser kept if its user wants that. */
export async function chargerCarte(id: string): Promise<void> {
  // The stamp is read before the map: a write between the two is then seen by the next poll.
  await loadMapList()
  const date = entreeDe(id)?.updated ?? null
  // Reopening the open map is how one drops one's changes: nothing is offered then.
  const copies = id === etat.fileId ? [] : await copiesLibres(id)
  const version = await lireVersion(id).catch(erreur => {
    if (copies.length) return null
    if (copiesDe(id).length) throw new Error('elle est ouverte dans une autre fenêtre')
    throw erreur
  })
  for (const copie of copies) {
    if (JSON.stringify(copie.carte) === JSON.stringify(version?.carte)) oublierCopie(copie)
    else if (await proposerCopie(copie, version)) {
      return prendreCarte(copie, { copie, date, fileId: id, recentrer: !memeLieu(copie.carte) })
    }
  }
  if (version) prendreCarte(version, { date, fileId: id, recentrer: !memeLieu(version.carte) })
}

/** `version` is the project's, if it has one. */
async function proposerCopie(copie: Copie, version: MapVersion | null): Promise<boolean> {
  const { carte, lu, date } = copie
  const quand = date ? `, du ${dateCourte(new Date(date))}` : ''
  const autre = lu ? 'a changé' : 'a peut-être changé'
  const phrases = [
    `Le navigateur a gardé une version non enregistrée de « ${carte.name} »${quand}. La reprendre ?`,
    version &&
      version.lu !== lu &&
      `Depuis, celle du projet ${autre} : « Enregistrer » te demandera avant de la remplacer.`,
  ]
  const { ok, opt } = await confirmChoice({
    title: 'Changements non enregistrés',
    text: phrases.filter(Boolean).join(' '),
    option: 'Effacer cette copie si je ne la reprends pas',
    yes: 'Reprendre',
    no: version ? 'Ouvrir celle du projet' : 'Annuler',
  })
  if (!ok && opt) oublierCopie(copie)
  return ok
}

/** A map and its events are one place: the view stays where it is between them. */
function memeLieu({ id, size }: MapDocument): boolean {
  const { map } = etat
  return [map.id, map.evenement?.base].includes(id.split('--')[0]) && `${size}` === `${map.size}`
}

export async function ouvrirVue3d(): Promise<void> {
  if (await mettreAuPropre()) open(`./monde.html?carte=${encodeURIComponent(etat.map.id)}`, 'vantorel-monde')
}
