// The map manager: every map of the project with its events and interiors, and the trash.
import { newMap } from '../../../world/map-model'
import { chemin, envoyer, lire, raison } from '../../client'
import { bouton, dateCourte, el, parId, remplir } from '../../elements'
import { suiteDe } from '../../serveur/famille'
import type { MapListEntry, TrashEntry } from '../../serveur/types'
import { writeLocalCopy } from '../copie-locale'
import { confirmChoice, flashMessage } from '../dialogues'
import { inedite, prendreCarte, showMap, snapshotMap } from '../document'
import { entreeDe, etat, eventsOf } from '../etat'
import { countWord, icone, idDeCopie } from '../mots'
import { decompte } from './evenements'
import { downloadMapsGlb, downloadProjectMap } from './exports'
import { openProjectMap, ouvrir, sauvegardes } from './fichiers'
import { postJournal } from './journal'
import { lireListe, loadMapList } from './liste'

type Liste = readonly MapListEntry[]

const dialogue = () => parId<HTMLDialogElement>('gestion')

/**
 * The dialog must be shown first, since renderMapManager returns at once while it is closed.
 */
export function openMapManager(): Promise<void> {
  dialogue().showModal()
  return renderMapManager()
}

/** Does nothing while the dialog is closed. */
export async function renderMapManager(): Promise<void> {
  if (!dialogue().open) return
  // Neither reading rejects: a failed one gives null. The two are told apart from empty lists
  // below, where null means that the server didn't answer and an empty array that there is nothing
  // to show.
  const [liste, corbeille] = await Promise.all([
    lireListe(),
    lire<TrashEntry[]>('corbeille').catch(() => null),
  ])
  // Fills one of the two lists, or puts the sentence `vide` there when it has no rows. The old
  // content is replaced whole, so rows never outlive the list they were made from.
  const garnir = (id: string, lignes: HTMLElement[], vide: string) =>
    remplir(parId(id), ...lignes, !lignes.length && el('p', 'aide', vide))
  if (!liste || !corbeille) {
    garnir('gestion-cartes', [], '(serveur de cartes absent)')
    garnir('gestion-corbeille', [], '')
    return
  }
  garnir(
    'gestion-cartes',
    arbre(liste).map(([entree, enfant]) => mapRow(entree, enfant, liste)),
    'Aucune carte dans worlds/.',
  )
  garnir('gestion-corbeille', corbeille.map(trashRow), 'Vide.')
}

/** Each entry once, after the map that it belongs to, with whether there is one. */
export function arbre(liste: Liste): [MapListEntry, boolean][] {
  // A Map keeps the order of insertion, so it serves both as the order of the rows and as the
  // record of what was already visited.
  const lignes = new Map<MapListEntry, boolean>()
  const visiter = (entree: MapListEntry, enfant: boolean) => {
    // This also ends cycles. With A and B naming each other as parent, the walk goes A, then B as
    // its child, then stops on meeting A again.
    if (lignes.has(entree)) return
    lignes.set(entree, enfant)
    // Depth first: a map's events come right after it, then its interiors, each followed by its
    // own.
    for (const suite of [...eventsOf(entree.id, liste), ...liste.filter(e => e.parent === entree.id)])
      visiter(suite, true)
  }
  // An entry whose parent or base isn't in the list counts as a root too, so an interior still
  // shows after its outdoor map was deleted.
  const racines = liste.filter(({ parent, base }) => !liste.some(({ id }) => id === parent || id === base))
  // Maps that name each other as their parent have no root, and still show.
  for (const entree of [...racines, ...liste]) visiter(entree, false)
  return [...lignes]
}

function mapRow(entree: MapListEntry, enfant: boolean, liste: Liste): HTMLElement {
  const { id } = entree
  const ouverte = id === etat.fileId
  // For the map already open, closing the dialog is enough: loading it again would put the
  // project's version in place of the canvas. For another one, openProjectMap first asks about
  // unsaved changes.
  const montrer = () => {
    dialogue().close()
    if (!ouverte) void openProjectMap(id)
  }
  const rang = ligne(
    entree.kind === 'evenement' ? `⚡ ${entree.evenement}` : `${icone(entree.kind)} ${entree.name}`,
    sousTitre(entree, ouverte, liste),
    bouton('Ouvrir', montrer),
    bouton('JSON', () => downloadProjectMap(id), { title: 'Télécharger la carte éditable (.json)' }),
    bouton('3D .glb', () => downloadMapsGlb([id]), { title: 'Télécharger la 3D finale (.glb)' }),
    bouton('Supprimer', () => deleteMap(entree, liste), {
      className: 'danger',
      title: 'Mettre cette carte à la corbeille (confirmation demandée)',
    }),
  )
  rang.classList.toggle('enfant', enfant)
  rang.classList.toggle('ouverte', ouverte)
  return rang
}

function sousTitre(entree: MapListEntry, ouverte: boolean, liste: Liste): string {
  const { id, interiors, defaut } = entree
  // A damaged file shows what is wrong with it instead of its date and counts.
  if (defaut) return defaut
  const date = dateCourte(new Date(entree.updated))
  const moments = eventsOf(id, liste).length
  // Counts of zero drop out through `&&` and the filter below, except that of the items, which is
  // already text by then. A map with 12 items, no interior and 2 events gives its id, 12 éléments,
  // the date and 2 événements.
  const parties =
    entree.kind === 'evenement'
      ? [id, 'événement', decompte(entree), `modifié le ${date}`, ouverte && 'ouvert']
      : [
          id,
          countWord(entree.items ?? 0, 'élément'),
          `modifiée le ${date}`,
          interiors.length && countWord(interiors.length, 'intérieur'),
          moments && countWord(moments, 'événement'),
          ouverte && 'ouverte',
        ]
  return parties.filter(Boolean).join(' · ')
}

function trashRow(jetee: TrashEntry): HTMLElement {
  // The trash writes its times with dashes: T10-20-30-123Z has to become T10:20:30.123Z before
  // Date can parse it.
  const date = new Date(jetee.deleted.replace(/T(\d\d)-(\d\d)-(\d\d)-(\d+)Z$/, 'T$1:$2:$3.$4Z'))
  // A mark that isn't such a time is shown as it stands, rather than as an invalid date.
  const quand =
    /^\d{4}-.*Z$/.test(jetee.deleted) && !Number.isNaN(date.getTime()) ? dateCourte(date) : jetee.deleted
  return ligne(
    `${icone(jetee.kind)} ${jetee.name}`,
    `${jetee.id} · supprimée le ${quand}`,
    bouton('Restaurer', () => restaurer(jetee)),
  )
}

const ligne = (titre: string, detail: string, ...touches: HTMLElement[]): HTMLElement =>
  el('div', 'fiche', el('div', '', el('b', '', titre), el('p', 'aide', detail)), ...touches)

async function restaurer({ id, name, file }: TrashEntry): Promise<void> {
  // Whether the id is taken must be judged on the project as it is now, not on the list from when
  // the dialog was drawn.
  await loadMapList()
  const prise = entreeDe(id) !== undefined
  // Worked out once, so that the question, the request and the journal all speak of the same id.
  const place = prise ? idDeCopie(id) : id
  if (prise && !(await confirmerCopie(name, id, place))) return
  try {
    await envoyer('POST', chemin('corbeille', file) + (prise ? `?id=${place}` : ''))
  } catch (erreur) {
    return flashMessage(`Restauration impossible : ${raison(erreur)}`)
  }
  const nom = prise ? `${name} (copie)` : name
  // Id and name are given here because postJournal would otherwise fill in those of the open map.
  // It isn't awaited: a journal that fails gives null and doesn't hold up the restoring.
  void postJournal({
    carte: place,
    nomCarte: nom,
    action: 'restauré',
    resume: `Carte « ${nom} » restaurée depuis la corbeille`,
  })
  flashMessage(`« ${nom} » restaurée`)
  await Promise.all([loadMapList(), renderMapManager()])
}

/** What was replaced lies in the trash too, while its map goes on. */
async function confirmerCopie(nom: string, id: string, place: string): Promise<boolean> {
  const { ok } = await confirmChoice({
    title: 'Cette carte existe encore',
    text: `Le projet a toujours la carte ${id}. Cette version de « ${nom} » peut revenir à côté d'elle, sous le nom « ${nom} (copie) » (${place}) : la carte actuelle ne change pas.`,
    yes: 'Restaurer comme copie',
  })
  return ok
}

/**
 * Asks, deletes, notes it in the journal, then repairs what the editor still has of the deleted
 * maps. A refusal or a failed request leaves before anything changes here.
 */
async function deleteMap(entree: MapListEntry, liste: Liste): Promise<void> {
  const { id, name } = entree
  const { ok, opt } = await confirmerSuppression(entree, liste)
  if (!ok) return
  let ids: string[]
  try {
    ids = (
      await envoyer<{ deleted: string[] }>('DELETE', chemin('cartes', id) + (opt ? '?interieurs=1' : ''))
    ).deleted
  } catch (erreur) {
    return flashMessage(`Suppression impossible : ${raison(erreur)}`)
  }
  // The first id of the answer is taken for the map itself: [a, b, c] leaves [b, c] as what went
  // along with it.
  const autres = ids.slice(1)
  void postJournal({
    carte: id,
    nomCarte: name,
    action: 'supprimé',
    resume: `Carte « ${name} » mise à la corbeille`,
    ...(autres.length > 0 && { details: [`Avec : ${autres.join(', ')}`] }),
  })
  flashMessage(
    `« ${name} » mise à la corbeille${autres.length ? ` (+ ${countWord(autres.length, 'intérieur')})` : ''}`,
  )
  // Until another map is open, the poll would take this one for lost.
  sauvegardes.enCours++
  try {
    // The list has to be fresh before remplacerOuverte picks from it, or it could choose a map
    // that was just deleted.
    await loadMapList()
    // The open map may be gone as an interior of the deleted one, hence the search through all the
    // ids. If it stays, only its links need care.
    if (ids.includes(etat.fileId)) await remplacerOuverte()
    else delier(ids)
  } finally {
    sauvegardes.enCours--
  }
  await renderMapManager()
}

function confirmerSuppression(entree: MapListEntry, liste: Liste) {
  const { id, name, parent } = entree
  const moments = eventsOf(id, liste)
  // What has this map as its base is left out, since the events are counted apart in `moments`.
  const interieurs = suiteDe(id, liste).filter(e => e.base !== id)
  // 0 stays 0 and is filtered out, 1 gives « son intérieur », 3 gives « ses 3 intérieurs ».
  const siens = (n: number, mot: string) => (n > 1 ? `ses ${n} ${mot}s` : n && `son ${mot}`)
  const phrase = [siens(interieurs.length, 'intérieur'), siens(moments.length, 'événement')]
    .filter(Boolean)
    .join(' et ')
  const noms = [...interieurs.map(e => e.name), ...moments.map(e => e.evenement)].join(', ')
  const evenement = entree.kind === 'evenement'
  const phrases = evenement
    ? [
        `L'événement « ${entree.evenement} » (${id}) sera déplacé dans la corbeille (worlds/corbeille/) avec ses notes 3D : tu pourras le restaurer. Sa carte de base n'est pas touchée.`,
      ]
    : [
        `« ${name} » (${id}) sera retirée du projet et déplacée dans la corbeille (worlds/corbeille/) avec ses notes 3D : tu pourras la restaurer. Les versions officielles déjà approuvées ne sont pas touchées.`,
        parent &&
          (parent === etat.fileId
            ? 'Le bâtiment de la carte ouverte ne mènera plus à cet intérieur : enregistre-la ensuite.'
            : 'Le bâtiment de la carte extérieure garde son lien, pour le cas où tu restaures cet intérieur.'),
        moments.length && "Ses événements ne s'ouvrent plus sans elle.",
      ]
  // The copy is written while the question is being prepared, and only for the open map with
  // unsaved changes. The warning is added when the browser couldn't keep it.
  if (id === etat.fileId && etat.dirty && !writeLocalCopy())
    phrases.push(
      'Ses changements non enregistrés seront perdus : le stockage du navigateur est plein ou bloqué.',
    )
  return confirmChoice({
    title: evenement ? 'Supprimer cet événement ?' : 'Supprimer cette carte ?',
    text: phrases.filter(Boolean).join(' '),
    option: phrase && `Supprimer aussi ${phrase} (${noms})`,
    optionDefault: true,
    yes: 'Supprimer',
  })
}

/** What was unsaved in the deleted map isn't in the trash: it stays in the browser's copy. */
async function remplacerOuverte(): Promise<void> {
  // Damaged files are passed over. When none is left, or the list couldn't be read and is empty, a
  // new unsaved map takes the canvas.
  const suivante = etat.list.find(({ defaut }) => !defaut)
  // `ouvrir` and not openProjectMap, which would ask about saving a map that was just deleted.
  if (suivante) await ouvrir(suivante.id)
  else prendreCarte(inedite(newMap('exterieur', { name: 'Nouvelle carte' })))
}

/** The open map's buildings no longer lead into what was deleted. */
function delier(ids: string[]): void {
  // Works on the canvas only: the change reaches the project's file with the next save.
  const lies = etat.map.items.filter(({ interior }) => interior && ids.includes(interior))
  if (!lies.length) return
  // Taken before the links are emptied, so that it still holds them. With no link to cut, the
  // return above avoids a snapshot for nothing.
  snapshotMap()
  for (const item of lies) item.interior = null
  showMap(false)
}
