// Stands before everything that a map offers, as a player would, and asks the game's own rule what it offers there.
// The places come from what one sees and from the free ground, not from where the map keeps its targets.
import { Vector3 } from 'three'
import { CHAPTERS, carteDuChapitre } from '../../src/jeu/etat/chapitres'
import { newGame } from '../../src/jeu/etat/partie'
import { near } from '../../src/jeu/recit/cibles'
import { apresOk, battantDe, chapitreOk, here, murEntre, siOk } from '../../src/jeu/recit/presence'
import { locks } from '../../src/jeu/recit/verrous'
import type { InteractionTarget, Jeu, MapNpc } from '../../src/jeu/types'
import { fromBuildingLocal } from '../../src/world/geo'
import type { MapItem, Point2 } from '../../src/world/types'
import { auChapitre, clesDe, deType, nommes, noms } from './cartes'
import type { Lieu, Plan } from './plan'
import { PORTEES } from './solveur'

/** Radians off a side at which he still comes from there. */
const SECTEUR = Math.PI / 8
const AUTOUR = Array.from(
  { length: 8 },
  (_, k): Point2 => [Math.cos(k * (Math.PI / 4)), Math.sin(k * (Math.PI / 4))],
)
/** What a radio or a way off is part of, and the sides from which one uses it, as it faces. */
const SUPPORTS = new Map<string, Point2>([
  ['jeep', [-1, 0]],
  ['voiture', [-1, 0]],
  ['radio', [0, -1]],
  ['poste de travail', [0, 1]],
])
const SUPPORT_PRES = 2

interface Chose {
  item: MapItem
  x: number
  z: number
  etage: string | null | undefined
  /** From the thing to whoever uses it. He comes from each of them. */
  cotes: readonly Point2[]
  /** What he carries, besides what the thing asks for. */
  avec?: string
  estLa: (cible: InteractionTarget | null) => boolean
}

/** One line for each place at which something else is offered than what he stands before, or nothing. */
export function relireAbords(plan: Plan): string[] {
  const { map } = plan
  const chapitres = CHAPTERS.map(({ n }) => n).filter(n => carteDuChapitre(n, map.id))
  const jeu = surPapier(plan)
  const fermer = (ferme: boolean) => {
    for (const { obs, open } of jeu.locked) if (obs && !open) obs.off = !ferme
  }
  fermer(true)
  const fautes = [...choses(plan, jeu)].flatMap(chose => {
    const { item } = chose
    const chapitre = chapitres.find(n => auChapitre(item, n))
    if (!chapitre) return []
    const places = chose.cotes.flatMap(cote => placeDevant(plan, chose, cote) ?? [])
    const fausses = places.flatMap(place => {
      arriver(jeu, chose, chapitre, place)
      const cible = apresLesTextes(jeu)
      const dit = cible?.prompt?.texte ?? 'rien'
      return chose.estLa(cible) || dAbord(chose, cible, place)
        ? []
        : `de ${place.x.toFixed(1)}, ${place.z.toFixed(1)} on a « ${dit} »`
    })
    const faute = places.length ? fausses : ['personne ne peut se tenir devant']
    return faute.map(texte => `${item.id} (${item.name || item.kind}) : ${texte}`)
  })
  fermer(false)
  return fautes
}

/** One thing lies before the other: he takes it, and finds the other. */
function dAbord({ item, x, z }: Chose, cible: InteractionTarget | null, ici: Lieu): boolean {
  const autre = cible?.item
  if (!autre || cible.prompt?.non || item.type !== 'item') return false
  return Math.hypot(autre.x - ici.x, autre.y - ici.z) < Math.hypot(x - ici.x, z - ici.z)
}

function* choses({ map, world }: Plan, jeu: Jeu): Iterable<Chose> {
  for (const door of world.doors) {
    const { to, building, out, floor: etage } = door
    const item = door.item ?? building
    if (!to || !item) continue
    const [x, z] = battantDe(door)
    const cote: Point2 = building ? out : [-out[0], -out[1]]
    yield { item, x, z, etage, cotes: [cote], estLa: cible => cible?.door === door }
  }
  for (const lock of jeu.locked) {
    const { d, x, z, n, open } = lock
    if (open) continue
    const item = map.items.find(({ id }) => id === d.id) ?? ({ ...d, type: 'door', x, y: z } as MapItem)
    const estLa = (cible: InteractionTarget | null) =>
      cible?.lock === lock || (!!lock.sens && !!cible?.prompt?.non)
    yield { item, x, z, etage: d.floor, cotes: [n, [-n[0], -n[1]]], estLa }
  }
  for (const item of map.items) {
    const { type, kind, x, y: z, floor: etage, si, behavior, requis } = item
    const ici = { item, x, z, etage }
    if (type === 'item' && si !== '—') yield { ...ici, cotes: AUTOUR, estLa: cible => cible?.item === item }
    if (type === 'npc' && behavior === 'parle')
      yield { ...ici, cotes: AUTOUR, estLa: cible => cible?.npc?.o === item }
    if (
      type === 'trigger' &&
      kind !== 'barrage' &&
      (requis || kind === 'sauvegarde' || kind === 'changement de carte')
    )
      yield* declencheur(map.items, ici)
  }
}

function* declencheur(
  items: readonly MapItem[],
  ici: Pick<Chose, 'item' | 'x' | 'z' | 'etage'>,
): Iterable<Chose> {
  const estLa = (cible: InteractionTarget | null) => cible?.trigger === ici.item
  const loin = (o: MapItem) => Math.hypot(o.x - ici.x, o.y - ici.z)
  const support = items
    .filter(o => SUPPORTS.has(o.kind!) && o.floor === ici.etage && loin(o) < SUPPORT_PRES)
    .sort((a, b) => loin(a) - loin(b))[0]
  if (!support) {
    yield { ...ici, cotes: AUTOUR, estLa }
    return
  }
  const [u, v] = SUPPORTS.get(support.kind!)!
  const la = { ...ici, x: support.x, z: support.y, estLa }
  yield { ...la, cotes: [cote(support.rot, [u, v])] }
  // Once one can drive off, the driver's door is for that; one still calls from the other.
  const depart = items.find(o => o.kind === 'changement de carte' && loin(o) < SUPPORT_PRES)
  if (depart && depart !== ici.item) yield { ...la, cotes: [cote(support.rot, [-u, v])], avec: depart.requis }
}

const cote = (rot: number | undefined, [u, v]: Point2): Point2 => fromBuildingLocal({ x: 0, y: 0, rot }, u, v)

/** The nearest place on that side that can be walked to, unless a wall stands between. */
function placeDevant(plan: Plan, { item, x, z, etage }: Chose, [nx, nz]: Point2): Lieu | null {
  const loin = item.type === 'item' ? PORTEES.objet : Math.max(item.w ?? 0, SUPPORT_PRES) / 2 + 1.2
  const place = plan
    .pres(x, z, etage, loin)
    .find(
      lieu => (lieu.x - x) * nx + (lieu.z - z) * nz > Math.cos(SECTEUR) * Math.hypot(lieu.x - x, lieu.z - z),
    )
  return place && !murEntre(plan.world, place, { x, z }, place.etage) ? place : null
}

/** At the moment at which the thing is there, with what it asks for in hand, and facing it. */
function arriver(jeu: Jeu, { item, x, z, avec }: Chose, chapitre: number, place: Lieu): void {
  const { map, p, P } = jeu
  const demandes = [
    ...noms(item.requis, '+'),
    ...noms(avec, '+'),
    ...(item.type === 'door' ? clesDe(item) : []),
  ]
  Object.assign(p, { chapitre, faits: {}, morts: {} })
  p.objets = demandes.map(nom => ({ nom, sorte: '', texte: '' }))
  for (let moment: MapItem | undefined = item; moment; ) {
    if (moment.apres) p.morts[map.id] = nommes(map, 'monster', moment.apres).map(({ id }) => id)
    moment = moment.si ? nommes(map, 'trigger', moment.si)[0] : undefined
    if (moment) p.faits[`${map.id}:${moment.id}`] = true
  }
  P.dada.root.position.set(place.x, 0, place.z)
  P.dada.root.rotation.y = P.state.camYaw = Math.atan2(x - place.x, z - place.z)
  P.world.floor = place.etage
}

/** What speaks by itself as he comes has spoken. */
function apresLesTextes(jeu: Jeu): InteractionTarget | null {
  const cible = near(jeu)
  if (!cible?.auto) return cible
  jeu.p.faits[`${jeu.carte}:${cible.trigger!.id}`] = true
  return apresLesTextes(jeu)
}

function surPapier({ map, world }: Plan): Jeu {
  const dada = { root: { position: new Vector3(), rotation: { y: 0 } } }
  const gens = deType(map, 'npc').map(
    o => ({ o, x: o.x, z: o.y, routine: { kind: 'still', pose: o.pose } }) as MapNpc,
  )
  const jeu = {
    p: newGame(),
    map,
    carte: map.id,
    W: world,
    levels: world.floors.length > 1,
    items: deType(map, 'item'),
    triggers: deType(map, 'trigger'),
    taken: new Set(),
    P: { dada, state: { camYaw: 0 }, world: { floor: null }, life: { infest: { held: false } } },
    rebours: { on: false },
    escorte: { has: () => false },
    aDire: () => true,
    here: (o: MapItem) => here(jeu, o),
    siOk: (o: MapItem) => siOk(jeu, o),
    chapitreOk: (o: MapItem) => chapitreOk(jeu, o),
    apresOk: (o: MapItem) => apresOk(jeu, o),
    people: () => gens.filter(({ o }) => here(jeu, o)),
  } as unknown as Jeu
  jeu.locked = locks(jeu)
  return jeu
}
