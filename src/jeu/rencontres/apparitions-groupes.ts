// A group that stands on the map: held still until it is due, let loose, woken by a shot, or put away to make room.

import { Vector3 } from 'three'
import { bearing } from '../../creatures/monsters/senses'
import type { MonsterRecord } from '../../creatures/types'
import { translate } from '../etat/langue'
import { estLibre, tous } from '../recit/gens'
import { shortName } from '../recit/gens-noms'
import { estTemoin } from '../recit/gens-tir'
import { distanceADada } from '../recit/presence'
import type { Cultist, Jeu, Spawner, SpawnerStatus } from '../types'
import { degage, SPAWN, vu } from './apparitions-vue'
import { ramper } from './reconstitution'
import { estCrane, SPAWN_DISTANCES } from './statut'

/** Metres within which monsters hear what woke a group. */
export const PORTEE_DU_REVEIL = 60
/** Metres that a group on another floor counts as farther. */
const AUTRE_ETAGE = 30
/** Metres within which a companion sees one who played dead get up. */
const TEMOIN = 16
/** Seconds after Dada has straightened up. */
const SURSIS = 0.6

type Membre = MonsterRecord | Cultist

const _ou = new Vector3()
const _tete = new Vector3()
const _teteDeDada = new Vector3()

export const estMonstre = (membre: Membre): membre is MonsterRecord => !('h' in membre)
export const estMort = ({ shooter }: MonsterRecord) => !!shooter.reactor?.dead
export const aTerre = (m: MonsterRecord) => !!m.feint || estMort(m) || !!m.shooter.reactor?.down
/** A tough one that hasn't come to its end. */
const resiste = (m: MonsterRecord) => m.coriace !== undefined && !m.done
export const finiPourDeBon = (m: MonsterRecord) =>
  estMort(m) && !m.feint && !m.recon && !m.vies && !resiste(m)

/** Without rays: whether it may show. */
function visible(jeu: Jeu, m: MonsterRecord): boolean {
  return aTerre(m) ? vu(jeu, gisant(m), true, false) : vu(jeu, m.c.root.position, false, false)
}

/** The ground under one who lies. Good until the next call. */
const gisant = ({ c: { root, bones } }: MonsterRecord) =>
  _ou.setFromMatrixPosition(bones.hips.matrixWorld).setY(root.position.y)

export function retirer({ P }: Jeu, m: MonsterRecord): void {
  P.horde.retire(m)
  m.gone = true
}

// ------------------------------------------------------------------------------------------ held and loose

/** Somebody of a held group has been shot or alarmed. */
export const derange = ({ mons }: Spawner) => mons.some(m => !(estMonstre(m) ? m.brain : m).retenu)

/** Held monsters cost nothing while nobody looks. */
export function figer(jeu: Jeu, { mons }: Spawner, now: number): void {
  for (const m of mons)
    if (estMonstre(m) && !m.gone) m.fige = now - (m.nee ?? Infinity) > SPAWN.fige && !visible(jeu, m)
}

export function lacher(jeu: Jeu, s: Spawner): void {
  const { behavior } = s.o
  s.tenu = false
  for (const m of s.mons) {
    if (!estMonstre(m)) {
      m.retenu = false
      if (behavior === 'embuscade') jeu.baptises.alarm(m)
    } else if (!m.gone) {
      m.fige = m.brain.retenu = false
      if (s.woke) m.brain.asleep = false
      else if (behavior === 'surgit' && !aTerre(m) && m.state === 'idle') surgir(jeu, m)
    }
  }
  if (!s.woke) return
  jeu.P.horde.noise(s.woke, PORTEE_DU_REVEIL, 'coup de feu')
  jeu.baptises.noise(s.woke)
}

function surgir(jeu: Jeu, m: MonsterRecord): void {
  const { dada, world } = jeu.P
  const { root, bones } = m.c
  if (!visible(jeu, m)) root.rotation.y = bearing(root.position, dada.root.position)
  if (!world.vue(bones.head.getWorldPosition(_tete), dada.bones.head.getWorldPosition(_teteDeDada))) return
  m.brain.headFor(dada.root.position)
  m.brain.cause = 'vu'
  m.brain.set('alert')
}

/** Those of the group who play dead get up, and whoever fights beside Dada calls out. */
export function ambush(jeu: Jeu, { mons }: Spawner): void {
  const { P } = jeu
  let premier: MonsterRecord | null = null
  for (const m of mons) {
    if (!estMonstre(m) || !m.feint || m.gone) continue
    m.feint = false
    if (!P.horde.reasm.canRise(m)) ramper(m)
    else if (!P.horde.rise(m)) continue
    m.brain.headFor(P.dada.root.position)
    m.brain.cause = 'embuscade'
    premier ??= m
  }
  if (premier) avertir(jeu, premier)
}

function avertir(jeu: Jeu, m: MonsterRecord): void {
  jeu.son.reconstitution('os', m.c.bones.hips.getWorldPosition(_ou))
  const temoin = tous(jeu).find(
    p => p.o.combat && p.o.behavior !== 'hostile' && estLibre(p) && estTemoin(jeu.P, p, m, TEMOIN),
  )
  if (temoin) jeu.P.note(translate('{nom} : Ça bouge ! Recule !', { nom: shortName(temoin.o) }))
}

/** They don't strike a man who bends for what lies beside them. */
export function epargner({ mons }: Spawner): void {
  for (const m of mons) {
    if (!estMonstre(m)) continue
    m.brain.cool = Math.max(m.brain.cool, SURSIS)
    m.grabT = Math.max(m.grabT, SURSIS)
  }
}

/** Dada has fired from there. */
export function wakeSpawners(jeu: Jeu, position: Vector3): void {
  for (const s of jeu.spawners) {
    const d = Math.hypot(s.o.x - position.x, s.o.y - position.z)
    if (s.dead || d > SPAWN_DISTANCES.noise || !jeu.here(s.o)) continue
    if (!s.up || s.tenu) s.woke = position.clone()
    else ambush(jeu, s)
  }
}

/** Dada has come near one who plays dead, and no wall hides it from the player. */
export function frole(jeu: Jeu, s: Spawner, portee: number): boolean {
  const { temps } = jeu.p
  if (temps < (s.feintT ?? 0)) return false
  for (const m of s.mons) {
    if (!estMonstre(m) || !m.feint || m.gone) continue
    const { x, z } = m.c.root.position
    if (distanceADada(jeu, x, z) >= portee) continue
    if (degage(jeu, gisant(m), true)) return true
    s.feintT = temps + SPAWN.revoir
  }
  return false
}

// -------------------------------------------------------------------------------------------- putting away

export function loin(jeu: Jeu, { o }: Spawner, etat: SpawnerStatus | null, R: number): boolean {
  if (!etat || etat.du || etat.proche) return false
  if (etat.d > R + SPAWN.range) return true
  return !etat.ici && !jeu.parOuverture(o.floor!, o.x, o.y, SPAWN.etage + SPAWN.range)
}

/** Refused for cultists, and while anybody may show. The group will come back without its dead. */
export function ranger(jeu: Jeu, s: Spawner): boolean {
  const { mons } = s
  if (!mons.every(estMonstre) || mons.some(m => !m.gone && visible(jeu, m))) return false
  // Those who are gone already were finished, too.
  s.tues = (s.tues ?? 0) + mons.filter(m => m.gone || finiPourDeBon(m)).length
  for (const m of mons) retirer(jeu, m)
  Object.assign(s, { up: false, tenu: false, mons: [], left: 0, prep: undefined })
  return true
}

/** Nobody of it is after Dada, or in the middle of something. */
function aLecart(mons: MonsterRecord[]): boolean {
  const oisif = (m: MonsterRecord) =>
    m.coriace === undefined && !m.recon && !aTerre(m) && (m.state === 'idle' || m.state === 'search')
  return mons.every(m => m.gone || finiPourDeBon(m) || oisif(m))
}

/** Makes room in the horde for a group that is due, at the cost of the farthest that can be spared. */
export function evincer(jeu: Jeu, du: SpawnerStatus, R: number): boolean {
  const seuil = du.d + SPAWN.range
  let choisi: Spawner | null = null
  let plusLoin = 0
  for (const s of jeu.spawners) {
    const { mons } = s
    if (!s.up || estCrane(s.o) || !mons.every(estMonstre) || mons.every(m => m.gone || estMort(m))) continue
    const etat = jeu.etat(s, R)
    const d = etat ? etat.d + (etat.ici ? 0 : AUTRE_ETAGE) : Infinity
    const cede = s.tenu ? !etat?.du && d >= seuil : du.d <= R && d >= Math.max(R, seuil) && aLecart(mons)
    if (!cede || d <= plusLoin) continue
    choisi = s
    plusLoin = d
  }
  const libre = !choisi?.tenu
  if (!choisi || !ranger(jeu, choisi)) return false
  choisi.ecarte = libre
  return true
}
