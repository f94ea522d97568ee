// Saving the open map into the project, and opening another. A save that fails ends in a download.
import { downloadBlob } from '../../../shared/download'
import { differences } from '../../../shared/evenements'
import type { MapDocument } from '../../../world/types'
import { chemin, envoyer, estRefus, raison } from '../../client'
import { heure } from '../../elements'
import { formatMapJson } from '../../serveur/texte'
import { copieDe, oublierCopie, oublierSaCopie } from '../copie-locale'
import { confirmChoice, confirmUnsaved, flashMessage } from '../dialogues'
import { exigerBase, lireCarte, markSaved, prendreCarte } from '../document'
import { annoncer, entreeDe, etat } from '../etat'
import { journalSave } from './journal'
import { loadMapList } from './liste'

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
  if (!etat.dirty && entreeDe(etat.map.id)) return true
  return (await saveMap()) === 'enregistrée' && !etat.dirty
}

async function enregistrer(): Promise<Issue> {
  const { opening, fileId, serverStamp } = etat
  const texte = JSON.stringify(etat.map)
  const carte: MapDocument = JSON.parse(texte)
  let { base } = etat
  try {
    if (carte.evenement) base = await exigerBase()
    await loadMapList()
    const existante = entreeDe(carte.id)
    const remplace = existante !== undefined && carte.id !== fileId
    if (remplace && !(await confirmerRemplacement(existante.name, carte))) return 'annulée'
    const modifiee = !remplace && serverStamp !== null && (existante?.updated ?? 0) > serverStamp
    if (modifiee && !(await confirmerEcrasement(carte))) return 'annulée'
    const precedente = existante ? await lireCarte(carte.id).catch(() => null) : null
    const date = await rangerCarte(fichierDe(carte, base), remplace || modifiee)

    void journalSave(precedente, carte)
    if (etat.opening === opening) {
      oublierSaCopie(fileId)
      etat.fileId = carte.id
      etat.savedAt = heure(new Date())
      markSaved(texte, date)
    }
    await loadMapList()
    flashMessage(`Enregistré dans worlds/${carte.id}.json`)
    return 'enregistrée'
  } catch (erreur) {
    flashMessage(`Impossible d'enregistrer dans le projet (${raison(erreur)}) : téléchargement à la place`)
    downloadMapJson(carte, base)
    return 'téléchargée'
  }
}

async function confirmerRemplacement(nom: string, carte: MapDocument): Promise<boolean> {
  const { ok } = await confirmChoice({
    title: 'Cette carte existe déjà',
    text: `Le projet a déjà « ${nom} » (${carte.id}). Enregistrer « ${carte.name} » à sa place ? L'ancienne version sera gardée dans la corbeille.`,
    yes: 'Remplacer',
  })
  return ok
}

async function confirmerEcrasement({ name }: MapDocument): Promise<boolean> {
  const { ok } = await confirmChoice({
    title: 'Carte modifiée ailleurs',
    text: `« ${name} » a été enregistrée par quelqu'un d'autre depuis que tu l'as ouverte. Enregistrer ta version à sa place ? La sienne sera gardée dans la corbeille.`,
    yes: 'Remplacer',
  })
  return ok
}

/** Writes a map or an event file, and answers its new stamp. What it replaces goes to the trash on request. */
export async function rangerCarte(fichier: { id: string }, corbeille = false): Promise<number> {
  const route = chemin('cartes', fichier.id) + (corbeille ? '?corbeille=1' : '')
  return (await envoyer<{ updated: number }>('PUT', route, formatMapJson(fichier))).updated
}

const fichierDe = (carte: MapDocument, base: MapDocument | null) =>
  base && base.id === carte.evenement?.base ? differences(base, carte) : carte

export function downloadMapJson(carte = etat.map, base = etat.base): void {
  const contenu = new Blob([formatMapJson(fichierDe(carte, base))], { type: 'application/json' })
  downloadBlob(contenu, `${carte.id}.json`, DUREE_ADRESSE)
}

/** Whether the open map may leave the canvas. */
export async function peutQuitter(): Promise<boolean> {
  await sauvegardes.file
  return !etat.dirty || confirmUnsaved(etat.map.name)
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
    if (estRefus(erreur))
      flashMessage(erreur.statut === 409 ? `Événement illisible : ${erreur.message}` : 'Carte introuvable')
    else flashMessage(`Ouverture impossible : ${raison(erreur)}`)
  }
}

/** The project's version of a map, or the unsaved one that the browser kept if its user wants that. */
export async function chargerCarte(id: string): Promise<void> {
  // The stamp is read before the map: a write between the two is then seen by the next poll.
  await loadMapList()
  const date = entreeDe(id)?.updated ?? null
  // Reopening the open map is how one drops one's changes: nothing is offered then.
  const rouverte = id === etat.fileId
  const copie = rouverte ? null : copieDe(id)
  if (copie && date === null) {
    if (await proposerCopie(id, copie, null)) prendreCarte(copie, { dirty: true, fileId: id })
    return
  }
  const carte = await lireCarte(id)
  const reprise = copie && (await proposerCopie(id, copie, carte))
  prendreCarte(reprise || carte, { dirty: Boolean(reprise), date, fileId: id, recentrer: !memeLieu(carte) })
}

/** `carte` is the project's version, if it has one. */
async function proposerCopie(
  id: string,
  copie: MapDocument,
  carte: MapDocument | null,
): Promise<MapDocument | null> {
  const { ok, opt } =
    JSON.stringify(copie) === JSON.stringify(carte)
      ? { ok: false, opt: true }
      : await confirmChoice({
          title: 'Changements non enregistrés',
          text: `Le navigateur a gardé une version non enregistrée de « ${copie.name} ». La reprendre ?${carte ? " Sinon, celle du projet s'ouvre." : ''}`,
          option: 'Effacer cette copie si je ne la reprends pas',
          yes: 'Reprendre',
        })
  if (!ok && opt) oublierCopie(id)
  return ok ? copie : null
}

/** A map and its events are one place: the view stays where it is between them. */
function memeLieu({ id, size }: MapDocument): boolean {
  const { map } = etat
  return [map.id, map.evenement?.base].includes(id.split('--')[0]) && `${size}` === `${map.size}`
}

export async function ouvrirVue3d(): Promise<void> {
  if (await mettreAuPropre()) open(`./monde.html?carte=${encodeURIComponent(etat.map.id)}`, 'vantorel-monde')
}
