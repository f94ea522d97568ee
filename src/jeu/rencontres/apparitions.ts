// The map's monster groups, once a frame. A group comes into being when Dada nears it, a member at a time and never
// in front of him; once all of it is finished the game remembers, and it never comes back.

import type { MonsterRecord } from '../../creatures/types'
import { seBaisse } from '../recit/gestes'
import { distanceADada, sonEtage } from '../recit/presence'
import type { Cultist, Jeu, Spawner, SpawnerStatus } from '../types'
import {
  ambush,
  derange,
  epargner,
  estMonstre,
  evincer,
  figer,
  finiPourDeBon,
  frole,
  lacher,
  loin,
  ranger,
  retirer,
} from './apparitions-groupes'
import { poser } from './apparitions-pose'
import { cachette, champ, place, SPAWN, taille, vu } from './apparitions-vue'
import { tough } from './coriaces'
import { CraneFight } from './crane'
import { entreeDeCrane } from './crane-corps'
import { type Boss, Garde } from './crane-garde'
import { amollir } from './reconstitution'
import { centreDuCoeur, DEFAULT_RADIUS, enterrer, estCrane, estSecte, SPAWN_DISTANCES } from './statut'

const HORDE_PLEINE = 8
/** From so many times as far one who plays dead gets up when Dada has bent for something, and has it in his hand. */
const OCCASION = 1.6

interface Candidat {
  s: Spawner
  etat: SpawnerStatus
}

const _candidats: Candidat[] = []

/** `loading`: behind the loading screen, where all that is due or near is placed at once. */
export function monsters(jeu: Jeu, loading = false): void {
  const { horde } = jeu.P
  if (!horde.immortal) for (const m of horde.list) if (!m.calme && finiPourDeBon(m)) calmer(m)
  apparitions(jeu, loading)
  for (const s of jeu.spawners) if (s.up && !s.crane) suivre(jeu, s)
}

function calmer(m: MonsterRecord): void {
  m.calme = true
  amollir(m.tendrils)
}

function suivre(jeu: Jeu, s: Spawner): void {
  const { o, mons } = s
  for (const m of mons) if (estMonstre(m) && !m.gone && m.coriace !== undefined) tough(jeu, s, m)
  if (!jeu.here(o)) {
    for (const m of mons) if (estMonstre(m) && !m.gone && finiPourDeBon(m)) retirer(jeu, m)
    return
  }
  if (s.tenu) return
  const portee = Math.max(SPAWN_DISTANCES.ambush, SPAWN_DISTANCES.ambushK * (o.radius ?? DEFAULT_RADIUS))
  const baisse = o.behavior === 'embuscade' && seBaisse(jeu)
  const pris = baisse && !jeu.gesteEnCours
  if (s.woke || frole(jeu, s, pris ? OCCASION * portee : portee)) ambush(jeu, s)
  if (baisse) epargner(s)
  if (mons.length && !s.left && !s.dead && mons.every(estFini)) enterrer(jeu, s)
}

const estFini = (m: MonsterRecord | Cultist) =>
  estMonstre(m) ? m.gone || finiPourDeBon(m) : m.h.state === 'dead'

// ---------------------------------------------------------------------------------------------- who comes

function apparitions(jeu: Jeu, loading: boolean): void {
  const R = jeu.rayon()
  champ(jeu)
  _candidats.length = 0
  for (const s of jeu.spawners) {
    if (s.dead || s.crane) continue
    if (estCrane(s.o)) {
      if (jeu.here(s.o)) affronter(jeu, s)
      else attendreDada(jeu, s, R)
      continue
    }
    const etat = jeu.etat(s, R)
    if (!loading) commander(jeu, s, etat, R)
    if (s.tenu) tenir(jeu, s, etat, R, loading)
    if (!etat?.du && !etat?.proche) continue
    if (!s.up) dresser(jeu, s, etat, R)
    if (s.left) _candidats.push({ s, etat })
  }
  _candidats.sort(parUrgence)
  if (!loading) poserUn(jeu, R)
  else
    for (const { s, etat } of _candidats)
      while (s.left && poser(jeu, s, place(jeu, s), { etat, charge: true }));
}

const parUrgence = ({ etat: a }: Candidat, { etat: b }: Candidat) =>
  +b.du - +a.du || +b.ici - +a.ici || a.d - b.d

function affronter(jeu: Jeu, s: Spawner): void {
  s.up = s.crane = true
  jeu.crane = new CraneFight(jeu, s)
}

/** Whoever speaks is seen, and bullets reach him no more than they will in the fight. */
function attendreDada(jeu: Jeu, s: Boss, R: number): void {
  if (!s.entree && annonce(jeu, s, R)) {
    const centre = centreDuCoeur(jeu, s.o)
    const garde = new Garde(jeu, centre.y)
    s.garde = garde
    s.entree = entreeDeCrane(jeu, s.o, centre)
    s.entree.then(
      lui => (garde.lui = lui),
      // The fight asks again, and tells.
      () => {},
    )
  }
  s.garde?.update()
}

/** Has bodies built before they are needed. */
function commander(jeu: Jeu, s: Spawner, etat: SpawnerStatus | null, R: number): void {
  if (s.up && !s.left) return
  if (etat?.du || etat?.proche) jeu.preparer(s)
  else if (etat && etat.d <= R + SPAWN.range) jeu.preparer(s, false, false)
  else if (!etat && !s.up && annonce(jeu, s, R)) jeu.preparer(s)
}

/** It waits for nothing but its trigger, and Dada is near. */
function annonce(jeu: Jeu, { o }: Spawner, R: number): boolean {
  if (jeu.siOk(o) || !jeu.apresOk(o) || !jeu.chapitreOk(o)) return false
  return sonEtage(jeu, o) && distanceADada(jeu, o.x, o.y) <= R
}

function tenir(jeu: Jeu, s: Spawner, etat: SpawnerStatus | null, R: number, loading: boolean): void {
  if (!s.woke && derange(s)) s.woke = jeu.P.dada.root.position.clone()
  if (etat?.du || s.woke) lacher(jeu, s)
  else if (loading || !loin(jeu, s, etat, R) || !ranger(jeu, s)) figer(jeu, s, jeu.p.temps)
}

function dresser(jeu: Jeu, s: Spawner, etat: SpawnerStatus, R: number): void {
  if (s.ecarte && etat.d > R) return
  s.ecarte = false
  const left = taille(s.o) - (s.tues ?? 0)
  if (left > 0) Object.assign(s, { up: true, tenu: !etat.du, left, mons: [] })
  else enterrer(jeu, s)
}

// ------------------------------------------------------------------------------------------------ and where

const couche = ({ o, woke }: Spawner) =>
  o.kind === 'créature' || (o.behavior === 'embuscade' && !estSecte(o) && !woke)

/** At most one member in a frame. */
function poserUn(jeu: Jeu, R: number): void {
  const now = jeu.p.temps
  const repose = now - (jeu.poseT ?? -Infinity) >= SPAWN.ecart
  let rayons = SPAWN.rayons
  for (const { s, etat } of _candidats) {
    // Making room may have put a later candidate away.
    if (!s.left || (!etat.du && !repose) || (s.vuT ?? 0) > now) continue
    if (!estSecte(s.o) && jeu.P.horde.alive() >= HORDE_PLEINE && !(etat.du && evincer(jeu, etat, R))) continue
    const p = place(jeu, s)
    let enVue = !(etat.du && s.o.si) && vu(jeu, p, couche(s), false)
    if (enVue) {
      if (rayons <= 0) continue
      rayons--
      enVue = vu(jeu, p, couche(s))
    }
    const abri = enVue && etat.du && rayons > 0 ? cachette(jeu, s, couche(s)) : null
    if (enVue && etat.du) rayons = 0
    const force = enVue && !abri
    if (force && !(etat.du && etat.d <= SPAWN.force)) s.vuT = now + SPAWN.revoir
    else if (poser(jeu, s, abri ?? p, { etat, cachette: !!abri, force })) return
  }
}
