// Where new maps come from: a dialog, a building that wants an interior, a file.
import { clamp } from '../../../shared/maths'
import { checkFrame } from '../../../world/check-map'
import { MAP_FORMAT, type NewMapOptions, newItem, newMap } from '../../../world/map-model'
import type { MapDocument, MapItem, MapKind, Point2 } from '../../../world/types'
import { estRefus, ID_CARTE, raison } from '../../client'
import { confirmChoice, flashMessage, promptForFields } from '../dialogues'
import { inedite, prendreCarte, snapshotMap } from '../document'
import { annoncer, entreeDe, etat } from '../etat'
import { idDeCarte, idDeCopie } from '../mots'
import { chargerCarte, mettreAuPropre, ouvrir, peutQuitter, rangerCarte, saveMap } from './fichiers'
import { postJournal } from './journal'
import { loadMapList } from './liste'

/** Metres of plan around a building's walls. */
const MARGE = 2

/**
 * Nothing changes until the dialog is confirmed. The new map is then put in the editor as dirty
 * and isn't written to the project here; that is left to a later save.
 */
export async function createMapDialog(kind: MapKind): Promise<void> {
  if (!(await peutQuitter())) return
  const dehors = kind === 'exterieur'
  const nom = { key: 'nom', label: 'Nom', value: dehors ? 'Nouvelle carte' : 'Nouvel intérieur' }
  const saisie = await promptForFields({
    title: dehors ? 'Nouvelle carte extérieure' : 'Nouvel intérieur',
    text: dehors ? 'Repères : une maison fait environ 10 m, une clairière 30 m, un hameau 80 à 150 m.' : '',
    fields: dehors
      ? [nom, { key: 'taille', label: 'Taille (m), largeur × hauteur', value: '256 x 256' }]
      : [nom],
    ok: 'Créer',
  })
  if (!saisie) return
  const carte = newMap(kind, {
    name: saisie.nom.trim() || nom.value,
    ...(dehors && lireTaille(saisie.taille)),
  })
  carte.id = idDeCarte(carte.name, carte.id)
  prendreCarte(inedite(carte), { dirty: true })
}

/**
 * Reads a free text such as "600×20": the sides are clamped to 32 and 1024, giving [600, 32], and
 * a longest side above 512 sets step to 4 instead of 2. One number counts for both sides; zero or
 * a word becomes 256. Without the trim, a leading space would yield an empty first part and so a
 * width of 256.
 */
export function lireTaille(texte: string): NewMapOptions {
  const [a, b] = texte
    .trim()
    .split(/[x×*,\s]+/)
    .map(Number)
  const size: Point2 = [clamp(a || 256, 32, 1024), clamp(b || a || 256, 32, 1024)]
  return { size, step: Math.max(...size) > 512 ? 4 : 2 }
}

export async function openInterior(batiment: MapItem): Promise<void> {
  if (batiment.interior) {
    if (!(await mettreAuPropre())) return
    try {
      await chargerCarte(batiment.interior)
      return
    } catch (erreur) {
      // Only an interior that is truly gone is replaced.
      if (!estRefus(erreur, 404)) return flashMessage(`Ouverture impossible : ${raison(erreur)}`)
    }
  }
  const interieur = interieurDe(batiment, etat.map.id)
  // The order matters. The snapshot comes before the link is written so that undo can take it
  // back, and the outer map is settled while it is still the open one. After prendreCarte, saveMap
  // works on the interior.
  snapshotMap()
  batiment.interior = interieur.id
  annoncer('panneau')
  if (!(await mettreAuPropre())) return
  prendreCarte(inedite(interieur), { dirty: true })
  await saveMap()
}

/** As many floors as the building has, each with its outer wall. */
function interieurDe({ id, name, kind, floors, ...batiment }: MapItem, parent: string): MapDocument {
  // A building of 10 by 8 has its walls from 2 to 12 and from 2 to 10, on a plan of 14 by 12. A
  // missing side counts as 0.
  const [droite, bas] = [MARGE + (batiment.w ?? 0), MARGE + (batiment.d ?? 0)]
  const size: Point2 = [Math.ceil(droite + MARGE), Math.ceil(bas + MARGE)]
  const carte = newMap('interieur', { name: name || `Intérieur (${kind})`, building: id, parent, size })
  // Zero or missing floors still give one. Floors start 3 apart, at 0, 3, 6, and are 2.8 high,
  // which leaves 0.2 between them.
  carte.floors = Array.from({ length: Math.max(1, floors ?? 1) }, (_, i) => ({
    id: `f${i}`,
    name: i ? `Étage ${i}` : 'Rez-de-chaussée',
    elevation: 3 * i,
    height: 2.8,
  }))
  // A function, so that each floor's wall gets points of its own: with one shared array, moving a
  // corner upstairs could move it below too. The first corner is repeated at the end to close the
  // line.
  const tour = (): Point2[] => [
    [MARGE, MARGE],
    [droite, MARGE],
    [droite, bas],
    [MARGE, bas],
    [MARGE, MARGE],
  ]
  carte.items = carte.floors.map(etage =>
    newItem('wall', { kind: 'mur porteur', thickness: 0.25, pts: tour(), floor: etage.id }),
  )
  return carte
}

/** A map or an event file. */
type Importee = { id: string; kind: string; name?: string }

export async function importMapFile(fichier: File): Promise<void> {
  let lue: Importee
  try {
    lue = lireImport(await fichier.text())
  } catch (erreur) {
    return flashMessage(`Fichier illisible : ${raison(erreur)}`)
  }
  if (!(await peutQuitter())) return
  // Null means that the user gave up, while false means that the id was free or a copy is made, so
  // the test must be for null. The call may also change lue in place, which is why the id is read
  // after it.
  const remplace = await trouverPlace(lue)
  if (remplace === null) return
  try {
    await rangerCarte(lue, remplace ? null : '')
  } catch (erreur) {
    return flashMessage(`Import refusé : ${raison(erreur)}`)
  }
  await ouvrir(lue.id)
  // Opening can end without this map on screen. The number of items then comes from the list entry
  // instead of the open map.
  const ouverte = etat.fileId === lue.id
  const quoi = lue.kind === 'evenement' ? 'Événement importé' : 'Carte importée'
  void postJournal({
    carte: lue.id,
    nomCarte: lue.name,
    action: 'importé',
    resume: `${quoi} depuis « ${fichier.name} »${remplace ? " (remplace l'ancienne version, gardée à la corbeille)" : ''}`,
    details: [`${ouverte ? etat.map.items.length : (entreeDe(lue.id)?.items ?? 0)} élément(s)`],
  })
  // Otherwise the reason why it didn't open stays on the screen.
  if (ouverte) flashMessage(`« ${etat.map.name} » importée dans worlds/${lue.id}.json`)
}

export function lireImport(texte: string): Importee {
  const lue = JSON.parse(texte)
  if (lue?.format !== MAP_FORMAT) throw new Error("ce n'est pas une carte Vantorel")
  const evenement = lue.kind === 'evenement'
  if (!lue.id || !lue.kind || !(evenement ? lue.base : Array.isArray(lue.items)))
    throw new Error('carte incomplète')
  // The type is checked first because a regular expression would turn a number into text and might
  // accept it.
  if (typeof lue.id !== 'string' || !ID_CARTE.test(lue.id))
    throw new Error(`« ${lue.id} » n'est pas un identifiant de carte`)
  if (!evenement) checkFrame(lue)
  return lue
}

/** Whether the file replaces a map of the project; it may become a copy instead. Nothing when its user gives up. */
async function trouverPlace(lue: Importee): Promise<boolean | null> {
  await loadMapList()
  const existante = entreeDe(lue.id)
  if (!existante) return false
  const nom = lue.name ?? lue.id
  const { ok, opt } = await confirmChoice({
    title: 'Cette carte existe déjà',
    text: `Le projet a déjà « ${existante.name} » (${lue.id}). Importer « ${nom} » à sa place ? L'ancienne version sera gardée dans la corbeille.`,
    option: 'Importer plutôt comme une nouvelle carte (copie, nouvel identifiant)',
    optionDefault: true,
    yes: 'Importer',
  })
  if (!ok) return null
  if (opt) Object.assign(lue, { id: idDeCopie(lue.id), name: `${nom} (copie)` })
  return !opt
}
