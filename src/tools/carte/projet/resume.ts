// What changed between two versions of a map, told in French for the journal.
import { changed } from '../../../shared/evenements'
import type { MapDocument, MapItem, Terrain } from '../../../world/types'
import { countWord, grouper, libelleDe, typeDe } from '../mots'

export interface Resume {
  resume: string
  details: string[]
}

/** A word for the summary line, and its lines of detail. */
type Constat = [etiquette: string, ...details: string[]]

const MOTS_DES_REGLAGES: [keyof MapDocument, string][] = [
  ['name', 'nom'],
  ['lumiere', 'lumière ambiante'],
  ['fog', 'brume'],
  ['meteo', 'météo'],
  ['meteoForce', 'intensité de la météo (%)'],
  ['vent', 'vent (%)'],
  ['ventDir', 'direction du vent (°)'],
  ['waterLevel', "niveau de l'eau"],
  ['size', 'taille'],
  ['description', 'description'],
]
const MOTS_DES_CHAMPS = new Map(
  Object.entries({
    x: 'position',
    y: 'position',
    pts: 'tracé',
    w: 'largeur',
    d: 'profondeur',
    rot: 'rotation',
    floor: 'étage',
    description: 'description',
    name: 'nom',
  }),
)
/** Fields whose value would tell a reader nothing. */
const MUETS = ['x', 'y', 'pts', 'description']
const NOMS_CITES = 6

export function summarizeChanges(avant: MapDocument | null, apres: MapDocument): Resume | null {
  if (!avant) {
    return {
      resume: `Carte créée (${countWord(apres.items.length, 'élément')})`,
      details: grouper(apres.items, item => item.type).map(([, items]) => compter(items)),
    }
  }
  const constats: Constat[] = [
    ...reglages(avant, apres),
    ...(avant.terrain && apres.terrain ? terrain(avant.terrain, apres.terrain) : []),
    ...(pareil(avant.floors, apres.floors) ? [] : [['étages', 'Étages modifiés'] satisfies Constat]),
    ...absents(apres, avant, '+', 'Ajout'),
    ...absents(avant, apres, '−', 'Retrait'),
    ...modifies(avant, apres),
  ]
  if (!constats.length) return null
  return {
    resume: capitale(constats.map(([etiquette]) => etiquette).join(', ')),
    details: constats.flatMap(([, ...details]) => details),
  }
}

function reglages(avant: MapDocument, apres: MapDocument): Constat[] {
  return MOTS_DES_REGLAGES.filter(([cle]) => !pareil(avant[cle], apres[cle])).map(([cle, mot]) => [
    mot,
    cle === 'description'
      ? 'Description de la carte modifiée'
      : `${capitale(mot)} : ${dire(avant[cle])} → ${dire(apres[cle])}`,
  ])
}

function terrain(avant: Terrain, apres: Terrain): Constat[] {
  if (avant.cols !== apres.cols || avant.rows !== apres.rows) return [['relief', 'Relief redimensionné']]
  const points = apres.height.filter((h, i) => Math.abs(h - avant.height[i]) > 0.005).length
  const cases = apres.ground.filter((sol, i) => sol !== avant.ground[i]).length
  const constats: Constat[] = []
  if (points) constats.push(['relief', `Relief retouché (${countWord(points, 'point')})`])
  if (cases) constats.push(['sol', `Sol repeint (${countWord(cases, 'case')})`])
  return constats
}

/** The items of `carte` that `autre` lacks. */
function absents(carte: MapDocument, autre: MapDocument, signe: string, mot: string): Constat[] {
  const ids = new Set(autre.items.map(item => item.id))
  const seuls = carte.items.filter(item => !ids.has(item.id))
  return grouper(seuls, item => item.type).map(([, items]) => [
    signe + compter(items),
    `${mot} : ${compter(items)}${nommer(items)}`,
  ])
}

function modifies(avant: MapDocument, apres: MapDocument): Constat[] {
  const anciens = new Map(avant.items.map(item => [item.id, item]))
  const retouches = apres.items.flatMap(item => {
    const champs = Object.entries(changed(anciens.get(item.id) ?? item, item))
    const mots = [...new Set(champs.map(([cle]) => motDuChamp(item.type, cle)))].join(', ')
    return champs.length ? [{ item, champs, mots }] : []
  })
  if (!retouches.length) return []
  const details = grouper(retouches, ({ item, mots }) => `${item.type}|${mots}`).map(([, groupe]) => {
    const [{ champs, mots }] = groupe
    const items = groupe.map(({ item }) => item)
    const [[cle, valeur]] = champs
    const commune = champs.length === 1 && !MUETS.includes(cle) && groupe.every(r => pareil(r.champs, champs))
    return `Modifié : ${compter(items)} (${mots}${commune ? ` → ${dire(valeur)}` : ''})${nommer(items)}`
  })
  return [[`${countWord(retouches.length, 'élément')} modifié${retouches.length > 1 ? 's' : ''}`, ...details]]
}

function motDuChamp(type: string, cle: string): string {
  return (
    MOTS_DES_CHAMPS.get(cle) ??
    typeDe(type)?.fields.find(({ key }) => key === cle)?.label ??
    cle
  ).toLowerCase()
}

/** Items of one type. */
function compter(items: MapItem[]): string {
  return countWord(
    items.length,
    String(libelleDe(items[0].type))
      .replace(/\s*\(.*\)/, '')
      .toLowerCase(),
  )
}

function nommer(items: MapItem[]): string {
  const noms = items.filter(item => item.name).map(item => `« ${item.name} »`)
  return noms.length ? ` : ${noms.slice(0, NOMS_CITES).join(', ')}${noms.length > NOMS_CITES ? '…' : ''}` : ''
}

function dire(valeur: unknown): string {
  if (valeur === undefined || valeur === null) return '—'
  if (typeof valeur === 'string') return `« ${valeur} »`
  if (typeof valeur === 'boolean') return valeur ? 'oui' : 'non'
  return Array.isArray(valeur) ? valeur.join(' × ') : String(valeur)
}

const pareil = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b)

const capitale = (texte: string): string => texte.charAt(0).toUpperCase() + texte.slice(1)
