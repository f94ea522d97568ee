// Reads a map's story as a proof-reader would: names that match nothing, and the traps that the game's rules set
// for an author. Each fault is one line, with the id of its item.
import { personnages } from '../../app/serveur/http'
import type { MapDocument, MapItem } from '../../src/world/types'
import { type Cartes, clesDe, destinationDe, deType, estSerrure, nommes, noms } from './cartes'
import type { Plan } from './plan'
import { PORTEES } from './solveur'

/** The `si` of a thing that is only ever given. */
const JAMAIS = '—'
const COMPTES = ['Deputy Jo Pierce', 'Kevin Dawson']
const DORMEURS = ['surgit', 'embuscade', 'dort']
const MONSTRES_VIVANTS = 8
/** "x,y", "x,y,height" or "x,y,height,width", for a door with how it stands; and the metres from a trigger within which something can be shown. */
const MONTRE = /^-?[\d.]+,-?[\d.]+(,-?[\d.]+){0,2}(,fermée|,ouverte)?$/
const EN_VUE = 80
const DU_RECIT = ['item', 'npc', 'monster', 'trigger']
/** Kinds that Dada counts or wears: no name of theirs is among what he carries. */
const HORS_DU_SAC = ['arme', 'munitions', 'soin']
const INDISPENSABLES = ['clé', 'objet de quête', 'arme']

interface Lecture {
  map: MapDocument
  cartes: Cartes
  /** The names of all that can be carried, in lower case. */
  objets: ReadonlySet<string>
  fiches: ReadonlySet<string>
}

type Regle = (item: MapItem, lecture: Lecture) => Iterable<string>

const REGLES: readonly Regle[] = [
  renvois,
  objetsRequis,
  cadeaux,
  portes,
  declencheurs,
  gens,
  objetsFermes,
  retours,
]

export function relire(map: MapDocument, cartes: Cartes): string[] {
  const objets = [...cartes.values()]
    .flatMap(carte => deType(carte, 'item'))
    .filter(({ kind = '' }) => !HORS_DU_SAC.includes(kind))
  const lecture = {
    map,
    cartes,
    objets: new Set(objets.map(({ name = '' }) => name.toLowerCase())),
    fiches: new Set(personnages('app/jeu').map(({ spec }) => spec.id)),
  }
  const fautes = map.items.flatMap(item =>
    REGLES.flatMap(regle => [...regle(item, lecture)]).map(
      faute => `${item.id} (${item.name || item.kind}) : ${faute}`,
    ),
  )
  return [...ensemble(map), ...fautes]
}

/** What only the built map can tell: things out of reach, and things in reach through a wall. */
export function relireSurPlace(plan: Plan): string[] {
  const fautes = plan.depart ? [] : ['le départ est dans un obstacle']
  for (const item of plan.map.items) {
    const portee = porteeDe(item)
    if (portee === null) continue
    const regions = [...plan.regionsDe(item, portee)]
    const nom = `${item.id} (${item.name || item.kind})`
    if (regions.length === 0) fautes.push(`${nom} : on ne peut pas l'atteindre`)
    const precieux = item.compte || (item.type === 'item' && INDISPENSABLES.includes(item.kind!))
    if (precieux && regions.filter(({ obstacles }) => obstacles.length === 0).length > 1)
      fautes.push(`${nom} : à portée depuis l'autre côté d'une serrure ou d'un barrage`)
  }
  return fautes
}

/** Doors are asked for where they are drawn, with everything else that is offered. */
function porteeDe({ type, kind, si, behavior, requis }: MapItem): number | null {
  if (type === 'item') return si === JAMAIS ? null : PORTEES.objet
  if (type === 'npc') return behavior === 'parle' ? PORTEES.personne : null
  if (type === 'trigger') return requis || kind === 'sauvegarde' ? PORTEES.bord : 0
  return type === 'monster' ? PORTEES.monstre : null
}

function* ensemble(map: MapDocument): Iterable<string> {
  if (deType(map, 'spawn').length === 0) yield 'pas de départ'
  if (map.kind === 'interieur') return
  const eveilles = deType(map, 'monster').filter(
    ({ kind, behavior, si, apres }) =>
      kind !== 'secte (masqué)' && !DORMEURS.includes(behavior!) && !si && !apres,
  )
  if (eveilles.reduce((n, { count = 1 }) => n + count, 0) > MONSTRES_VIVANTS / 2)
    yield 'dehors, les monstres éveillés viennent tous à la fois et prennent la place des autres'
}

function* renvois({ si, apres, acheve, perso, type }: MapItem, { map, fiches }: Lecture): Iterable<string> {
  if (si && !(si === JAMAIS && type === 'item')) {
    const trouves = nommes(map, 'trigger', si).length
    if (trouves !== 1) yield `« ${si} » nomme ${trouves} déclencheurs`
  }
  if (apres && nommes(map, 'monster', apres).length === 0) yield `« ${apres} » ne nomme aucun monstre`
  if (acheve && nommes(map, 'npc', acheve).length === 0) yield `« ${acheve} » ne nomme personne`
  if (perso && !fiches.has(perso)) yield `pas de fiche ${perso}`
}

function* objetsRequis(item: MapItem, { objets }: Lecture): Iterable<string> {
  for (const nom of [...noms(item.requis, '+'), ...(item.type === 'door' ? clesDe(item) : [])])
    if (!objets.has(nom.toLowerCase())) yield `« ${nom} » ne se trouve sur aucune carte`
}

function* cadeaux(item: MapItem, { map }: Lecture): Iterable<string> {
  for (const nom of noms(item.donne, ';'))
    if (!deType(map, 'item').some(({ name }) => name === nom))
      yield `donne « ${nom} », qui n'est pas sur cette carte`
  const donnes = map.items.flatMap(({ donne }) => noms(donne, ';'))
  if (item.si === JAMAIS && !donnes.includes(item.name!)) yield 'personne ne le donne'
}

function* portes(item: MapItem, { map, cartes }: Lecture): Iterable<string> {
  if (item.type !== 'door') return
  const { to, key = '', name, chapitre, si, apres } = item
  if (estSerrure(map, item) && (chapitre || si || apres)) yield 'une serrure ignore chapitre, si et apres'
  if (!to) return
  if (key !== 'aucune' && key.toLowerCase() === 'aucune') yield '« aucune » s’écrit ici en minuscules'
  if (key.includes('+')) yield 'une porte vers une autre carte ne prend qu’une clé'
  const ailleurs = cartes.get(to)
  const base = map.evenement?.base ?? map.id
  if (!ailleurs) yield `mène à « ${to} », qui n'existe pas`
  else if (!deType(ailleurs, 'door').some(porte => porte.to === base && porte.name === name))
    yield `pas de porte du même nom sur ${to}`
}

function* declencheurs(item: MapItem, { map, cartes, objets }: Lecture): Iterable<string> {
  if (item.type !== 'trigger') return
  const { kind, fin, chapitre, requis, name, variante, montre } = item
  const vers = destinationDe(item)
  if (vers && !cartes.has(vers)) yield `mène à « ${vers} », qui n'existe pas`
  if (fin && chapitre !== String(fin)) yield `finit le chapitre ${fin} : il lui faut ce chapitre`
  if (kind === 'compte à rebours' && !requis) yield 'un compte à rebours sans objet requis ne part jamais'
  if (kind === 'sauvegarde' && !name) yield 'une radio donne son nom à la sauvegarde'
  for (const point of montre?.split('|').filter(Boolean) ?? []) {
    if (nommes(map, 'npc', point).length > 0) continue
    const [x, y] = point.split(',').map(Number)
    if (!MONTRE.test(point)) yield `montre « ${point} », qui n'est pas un point, ni quelqu'un`
    else if (Math.hypot(x - item.x, y - item.y) > EN_VUE) yield 'montre ce qui est trop loin'
    else if (point.endsWith('e') && !map.items.some(porte => estBattant(map, porte, x, y)))
      yield `montre « ${point} », où aucune porte ne bat`
  }
  if (typeof variante !== 'string') return
  const sens = [
    nommes(map, 'monster', variante).length > 0,
    nommes(map, 'trigger', variante).length > 0,
    COMPTES.includes(variante),
    objets.has(variante.toLowerCase()),
  ].filter(Boolean).length
  if (sens !== 1) yield `variante « ${variante} » : ${sens} sens`
}

/** A door at that place which the story can shut and open. */
function estBattant(map: MapDocument, porte: MapItem, x: number, y: number): boolean {
  return (
    porte.type === 'door' &&
    !porte.to &&
    !estSerrure(map, porte) &&
    Math.hypot(porte.x - x, porte.y - y) < 0.5
  )
}

function* gens({ type, name = '', soin, compte, fuite, requis, emmene, avec }: MapItem): Iterable<string> {
  if (type !== 'npc') return
  if (soin && compte) yield 'un blessé soigné ne compte pas pour la fin'
  if (soin && fuite && !requis) yield 'il fuirait sans être soigné'
  if (compte && !COMPTES.includes(name)) yield 'seuls Jo et Kevin comptent pour la fin'
  if (compte && !emmene && !(requis && avec)) yield 'ne peut pas être sauvé'
  if (emmene && name === COMPTES[0]) yield 'la fin amène sa propre Jo : elle y serait deux fois'
}

/** A thing that is refused hides the radios and doors near it. */
function* objetsFermes(item: MapItem, { map }: Lecture): Iterable<string> {
  if (item.type !== 'item' || !item.requis) return
  for (const autre of map.items) {
    const cache =
      autre.kind === 'sauvegarde' || (autre.type === 'door' && (autre.to || estSerrure(map, autre)))
    if (
      cache &&
      autre.floor === item.floor &&
      Math.hypot(autre.x - item.x, autre.y - item.y) <= PORTEES.porte
    )
      yield `cache ${autre.id} tant qu'il est fermé`
  }
}

/** An event keeps facts of its own: what was taken or killed on its base is there again. */
function* retours(item: MapItem, { map, cartes }: Lecture): Iterable<string> {
  const base = map.evenement && cartes.get(map.evenement.base)
  if (!base || !DU_RECIT.includes(item.type) || item.chapitre || item.kind === 'sauvegarde') return
  if (base.items.some(({ id }) => id === item.id)) yield 'revient de la carte de base : chapitre, ou retrait'
}
