// The map's people as the story sees them: who is there on this visit, who follows Dada, who runs off, who hails him.
import { Vector3 } from 'three'
import { isLazy } from '../../creatures/civilians'
import { bearing, groundDistance } from '../../creatures/monsters/senses'
import { stillPose } from '../../creatures/people'
import type { PositionXZ } from '../../creatures/types'
import { centroid } from '../../world/geo'
import { translate } from '../etat/langue'
import { saveCurrentGame } from '../etat/partie'
import { champ, vu } from '../rencontres/apparitions-vue'
import type { Fugitive, Jeu, MapNpc } from '../types'
import { shortName } from './gens-noms'
import { INTERACTION_RADII } from './mesures'

/** Companions come along once Dada is so many metres from where they stood. */
const DEPART = 7
const ATTENTE_MS = 300
/** Metres a second of who comes late to a text. */
const PRESSE = 2
/** Seconds between two looks whether Dada is to be seen: rays through a whole house are dear. */
const GUET = 0.3
const PERSONNE: readonly MapNpc[] = []

const _yeux = new Vector3()
const _lui = new Vector3()

/** Everybody of the map, once all are built. */
export function tous({ P }: Jeu): readonly MapNpc[] {
  return P.state.people?.ready ? P.state.people.list : PERSONNE
}

/** Those who are there, free, and on Dada's floor. */
export function people(jeu: Jeu): MapNpc[] {
  return jeu.P.state.people?.list.filter(p => abordable(jeu, p)) ?? []
}

export function estLibre(p: MapNpc): boolean {
  return !p.dead && !p.external && !p.gone
}

/** On arrival: hides who isn't there, and notes the companions. Whoever is still to come is one of them. */
export function gonePeople(jeu: Jeu): void {
  if (!jeu.P.state.people?.ready) {
    setTimeout(() => gonePeople(jeu), ATTENTE_MS)
    return
  }
  presence(jeu)
  const friends = tous(jeu).filter(p => p.o.suit && jeu.chapitreOk(p.o) && !estParti(jeu, p))
  const la = friends.filter(p => !p.gone)
  const [x, z] = centroid((la.length ? la : friends).map(p => [p.x, p.z]))
  jeu.friends = friends
  jeu.friendsFrom = friends.length ? { x, z } : null
}

/** Hides those whose moment hasn't come or is past, and brings back those who waited for theirs. */
export function presence(jeu: Jeu): void {
  for (const p of tous(jeu)) {
    if (p.forced) continue
    const parti = p.routine.kind !== 'flee' && estParti(jeu, p)
    const absent = parti || !jeu.chapitreOk(p.o) || !jeu.apresOk(p.o) || !jeu.siOk(p.o)
    if (absent ? p.gone : !p.waiting) continue
    p.waiting = absent
    montrer(p, !absent)
  }
}

/** With all that lies or stands beside him. */
export function montrer(p: MapNpc, visible: boolean): void {
  p.gone = !visible
  for (const objet of [p.c.root, p.stake, p.gun, p.crate, p.pool]) if (objet) objet.visible = visible
}

export function follow(jeu: Jeu): void {
  const { friends = [], friendsFrom, P } = jeu
  if (!friendsFrom || jeu.following || groundDistance(P.dada.root.position, friendsFrom) < DEPART) return
  jeu.following = true
  P.state.people?.leaveGroups(friends)
  for (const [rank, p] of friends.entries()) {
    if (p.escorte || p.routine.kind === 'flee') continue
    if (p.talk?.ambient) p.talk = null
    p.routine = { kind: 'follow', rank }
  }
}

/** A friend can't be shot: what hits him leaves no wound. */
export function allies({ P }: Jeu): void {
  for (const h of P.civ.list) {
    if (!h.npc || h.ami !== undefined) continue
    h.ami = h.npc.o.behavior !== 'hostile'
    if (!h.ami || !isLazy(h.shooter)) continue
    h.shooter.fireRay = () => null
    h.shooter.fireRays = (_origine, rayons) => rayons.map(() => null)
  }
}

/** Who has something to say calls out once when he sees Dada come near. */
export function greet(jeu: Jeu): void {
  const { P } = jeu
  const { position } = P.dada.root
  jeu.salues ??= new Set()
  for (const p of tous(jeu)) {
    if (jeu.salues.has(p) || groundDistance(p, position) > INTERACTION_RADII.greet) continue
    if (!abordable(jeu, p) || stillPose(p) === 'attaché' || p.routine.kind === 'flee') continue
    if (!jeu.aDire(p)) continue
    if (jeu.p.temps < (p.vuT ?? 0)) continue
    p.vuT = jeu.p.temps + GUET
    if (!voitDada(jeu, p)) continue
    jeu.salues.add(p)
    if (!P.state.people?.greet(p, position)) continue
    const salut = translate(p.o.salut) || translate('Shérif !')
    P.note(translate('{nom} : {salut}', { nom: shortName(p.o), salut }))
  }
}

function voitDada({ P }: Jeu, { c }: MapNpc): boolean {
  _yeux.setFromMatrixPosition(c.bones.head.matrixWorld)
  return P.world.voit(_yeux, _lui.setFromMatrixPosition(P.dada.bones.head.matrixWorld))
}

/** He has a part in the text that begins, and may have been left behind: he is there, but nobody sees him appear. */
export function rejoindre(jeu: Jeu, p: MapNpc, { x, z }: PositionXZ): void {
  p.speed = PRESSE
  champ(jeu)
  if (vu(jeu, p.c.root.position) || vu(jeu, _lui.set(x, p.c.root.position.y, z))) return
  Object.assign(p, { x, z, nav: {}, yaw: bearing({ x, z }, jeu.P.dada.root.position) })
}

/** They run off along their routes, and are never seen on this map again. */
export function scatter(jeu: Jeu, fugitives: Fugitive[]): void {
  const { people: gens } = jeu.P.state
  gens?.leaveGroups(fugitives.map(({ p }) => p))
  noterDeparts(jeu, fugitives)
  for (const { p, route } of fugitives) {
    const [to, ...rest] = route
    if (!p || p.gone || !to) continue
    p.talk = null
    gens?.free(p)
    p.routine = { kind: 'flee', to, rest }
  }
  saveCurrentGame(jeu.p)
}

/** From the next load on they are gone; until they run they stand where they are. Stores nothing by itself. */
export function noterDeparts(jeu: Jeu, fugitives: Fugitive[]): void {
  for (const { p, route } of fugitives)
    if (p && !p.gone && route.length) jeu.p.faits[faitDuDepart(jeu, p)] = true
}

function abordable({ levels, P }: Jeu, p: MapNpc): boolean {
  return estLibre(p) && (!levels || !p.floor || p.floor.id === P.world.floor)
}

function estParti(jeu: Jeu, p: MapNpc): boolean {
  return !!jeu.p.faits[faitDuDepart(jeu, p)]
}

function faitDuDepart({ carte }: Jeu, { o }: MapNpc): string {
  return `${carte}:parti:${o.id}`
}
