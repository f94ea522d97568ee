// One member of a group comes into the world: its body is ordered ahead, then put at a point.
import type { Vector3 } from 'three'
import { rounded } from '../../creatures/monsters/recipe'
import { bearing } from '../../creatures/monsters/senses'
import type { Recipe } from '../../creatures/types'
import { hashStr } from '../../shared/random'
import type { Jeu, Spawner, SpawnerStatus } from '../types'
import { aTerre, PORTEE_DU_REVEIL } from './apparitions-groupes'
import { coucher, personne, specOf, variant } from './apparitions-sortes'
import { prochain, taille } from './apparitions-vue'
import { estSecte } from './statut'

/** Members whose bodies are ordered beyond those that stand. */
const AVANCE = 2
const JOURNAL = { plein: 300, oubli: 100 }

export interface Pose {
  etat?: SpawnerStatus
  /** Behind the loading screen; in a hiding place; in plain view. */
  charge?: boolean
  cachette?: boolean
  force?: boolean
}

function recetteDe({ P }: Jeu, { o }: Spawner, i: number): Recipe {
  const seed = hashStr(o.id) + i
  return specOf(o, seed, personne(o, seed, i === 0, P.state.people?.persos))
}

/** Orders the bodies of the next members, or of all that are left; answers the waits for them. */
export function preparer(jeu: Jeu, s: Spawner, all = false, assemble = true): Promise<unknown>[] {
  const secte = estSecte(s.o)
  const premier = prochain(s)
  const fin = Math.min(taille(s.o), all ? Infinity : premier + AVANCE)
  const attentes: Promise<unknown>[] = []
  s.prep ??= new Map()
  for (let i = premier; i < fin; i++) {
    let commande = s.prep.get(i)
    if (!commande || (assemble && !commande.assemble)) {
      const corps = secte
        ? jeu.baptises.preparer(s, i)
        : jeu.P.horde.prepare(recetteDe(jeu, s, i), { assemble })
      if (!corps) continue
      commande = { attente: corps.catch(() => null), assemble: assemble || secte }
      s.prep.set(i, commande)
    }
    attentes.push(commande.attente)
  }
  return attentes
}

/** False when the member's body isn't ready or the horde is full: a later frame tries again. */
export function poser(jeu: Jeu, s: Spawner, point: Vector3, pose: Pose): boolean {
  const i = prochain(s)
  const venu = (estSecte(s.o) ? poserBaptise : poserMonstre)(jeu, s, i, point, !!pose.charge)
  if (!venu) return false
  s.left = taille(s.o) - i - 1
  s.prep?.delete(i)
  jeu.poseT = jeu.p.temps
  noter(jeu, s, i, pose)
  return true
}

function poserBaptise({ baptises }: Jeu, s: Spawner, i: number, point: Vector3, charge: boolean): boolean {
  const membre = baptises.poser(s, i, point, charge)
  if (!membre) return false
  if (s.tenu) membre.retenu = true
  else if (s.o.behavior === 'embuscade' || s.o.si) baptises.alarm(membre)
  return true
}

function poserMonstre(jeu: Jeu, s: Spawner, i: number, point: Vector3, charge: boolean): boolean {
  const { horde, dada } = jeu.P
  const recette = recetteDe(jeu, s, i)
  if (!charge && !s.surLaPage && !horde.ready(recette)) {
    horde.prepare(recette, { urgent: true }).catch(() => (s.surLaPage = true))
    return false
  }
  const m = horde.spawn(recette)
  if (!m) return false
  const { root } = m.c
  root.position.copy(point)
  root.rotation.y = bearing(point, dada.root.position)
  root.updateMatrixWorld(true)
  m.mapId = s.o.id
  s.mons.push(m)
  if (s.tenu) {
    m.brain.retenu = true
    m.nee = jeu.p.temps
  }
  variant(jeu, m, s)
  if (aTerre(m)) coucher(jeu, m)
  if (s.woke && !s.tenu) horde.noise(s.woke, PORTEE_DU_REVEIL, 'coup de feu')
  return true
}

function noter(jeu: Jeu, { o, tenu = false }: Spawner, i: number, { etat, ...comment }: Pose): void {
  const d = rounded(etat?.d ?? 0, 1)
  jeu.journalApparitions ??= []
  const journal = jeu.journalApparitions
  const { charge = false, cachette = false, force = false } = comment
  journal.push({ t: rounded(jeu.p.temps, 2), id: o.id, i, du: !!etat?.du, tenu, d, charge, cachette, force })
  if (journal.length > JOURNAL.plein) journal.splice(0, JOURNAL.oubli)
  if (force)
    console.info(`apparition forcée en vue : ${o.name || o.id} (${o.id}#${i}), Dada à ${d.toFixed(1)} m`)
}
