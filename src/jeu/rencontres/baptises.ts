// The baptised: masked villagers with machetes and shotguns. They are people of the map, wounded and killed like any
// human; this squad places them, lets them watch and listen, and sets a whole group on Dada when one of them notices him.
import { Vector3 } from 'three'
import { loadMixamo } from '../../characters/motion/mixamo'
import { isLazy } from '../../creatures/civilians'
import { bearing, groundDistance } from '../../creatures/monsters/senses'
import { buildMachete, floorId, People } from '../../creatures/people'
import type { PositionXZ } from '../../creatures/types'
import { angleDelta, DEGREES, TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import type { MapItem } from '../../world/types'
import type * as T from '../types'
import { CULTIST_GUN, gun } from './baptises-fusil'
import { armPose, MACHETE_CLIPS } from './baptises-gestes'
import { lacherLeCoup, melee } from './baptises-machette'
import { arreter, CULTIST_MOVE, clear, wander } from './baptises-pas'

/** Metres; within `feel` they see whichever way they face. `every`: seconds between two looks. */
const CULTIST_SENSES = { sight: 18, fov: 130 * DEGREES, feel: 3, hear: 22, every: 0.2 }
/** Metres from the group's point at which all but the first stand. */
const CERCLE = 1.3
const ATTENTE_MS = 100

const _recul = new Vector3()

export class CultistSquad implements T.CultistSquad {
  /** In the order in which they were placed; the dead stay. */
  readonly list: T.Cultist[] = []
  /** Those whose damage model is still to be built, a slice in each frame. */
  private readonly toArm: T.Cultist[] = []
  private gens: Promise<People> | null = null

  constructor(private readonly jeu: T.Jeu) {
    for (const clip of MACHETE_CLIPS) loadMixamo(clip).catch(error => console.warn(error.message))
    if (jeu.map.items.some(o => o.type === 'monster' && o.kind === 'secte (masqué)' && o.arme !== 'fusil')) {
      const temoin = buildMachete()
      temoin.name = 'machette (préparation des shaders)'
      temoin.visible = false
      jeu.W.group.add(temoin)
    }
  }

  // ------------------------------------------------------------------------------------------ placing

  /** The map's people manager, once people can be added; a map without people of its own gets one now. */
  people(): Promise<People> {
    this.gens ??= (async () => {
      const gens = this.jeu.P.state.people ?? creerLesGens(this.jeu)
      while (!gens.persos) await new Promise(suite => setTimeout(suite, ATTENTE_MS))
      return gens
    })()
    return this.gens
  }

  /** The whole group at once, round its point. */
  async spawn(s: T.Spawner): Promise<void> {
    await this.people()
    const membres = Array.from({ length: Math.max(1, s.o.count ?? 1) }, (_, i) => i)
    await Promise.allSettled(membres.map(i => this.preparer(s, i)))
    for (const i of membres) this.poser(s, i, null, true)
  }

  item({ o }: T.Spawner, i: number, point: PositionXZ | null = null): MapItem {
    const angle = (i / Math.max(1, o.count ?? 1)) * TAU
    const rayon = i === 0 ? 0 : CERCLE
    const fusil = o.arme === 'fusil' || (o.arme === 'mixte' && i % 2 === 1)
    return {
      id: `${o.id}#${i}`,
      type: 'npc',
      name: o.name,
      tenue: 'baptisé',
      behavior: 'hostile',
      arme: fusil ? 'fusil' : 'machette',
      pose: 'debout',
      x: point?.x ?? o.x + rayon * Math.sin(angle),
      y: point?.z ?? o.y + rayon * Math.cos(angle),
      rot: o.rot ?? 0,
      floor: o.floor,
      perso: i === 0 ? o.perso : undefined,
    }
  }

  /** The wait for a member's body; null while no people can be built. */
  preparer(s: T.Spawner, i: number, urgent = false): Promise<unknown> | null {
    return this.atelier()?.preparer(this.item(s, i), { urgent }) ?? null
  }

  /** Null when he can't be placed yet without holding the page up, unless `force`. */
  poser(s: T.Spawner, i: number, point: PositionXZ | null = null, force = false): T.Cultist | null {
    const { civ, world } = this.jeu.P
    const gens = this.atelier()
    const o = this.item(s, i, point)
    if (!gens) return null
    if (!force && !s.surLaPage && !gens.pret(o)) {
      gens.preparer(o, { urgent: true }).catch(() => (s.surLaPage = true))
      return null
    }
    const p = gens.add(o)
    Object.assign(p, world.chemins.degager(p, floorId(p)), { routine: { kind: 'hostile' } })
    const h = Object.assign(civ.adopt(p, { guard: true }), { hostile: true, ami: false })
    const m = nouveauMembre(p, h, s)
    if (m.melee) p.overlay = (bones, _p, step) => armPose(this.jeu, m, bones, step)
    this.list.push(m)
    this.toArm.push(m)
    s.mons.push(m)
    return m
  }

  private atelier(): People | null {
    const { people: gens } = this.jeu.P.state
    if (gens?.persos) return gens
    this.people()
    return null
  }

  // ----------------------------------------------------------------------------------------- noticing

  /** His whole group comes; only he knows yet where Dada is. */
  alarm(m: T.Cultist): void {
    for (const membre of this.list) {
      if (membre.s !== m.s) continue
      membre.retenu = false
      if (membre.state !== 'calme') continue
      membre.state = 'combat'
      membre.los = membre === m
      membre.seeT = 0
      if (membre.melee) membre.drawT = 0
    }
  }

  noise(position: Vector3): void {
    for (const m of this.list) {
      if (m.state !== 'calme' || m.retenu || !this.jeu.here(m.p.o)) continue
      if (groundDistance(m.p, position) < CULTIST_SENSES.hear) this.alarm(m)
    }
  }

  private sees(m: T.Cultist, d: number, b: number): boolean {
    const { feel, sight, fov } = CULTIST_SENSES
    if (d >= feel && (d > sight || Math.abs(angleDelta(m.p.yaw, b)) > fov / 2)) return false
    return clear(this.jeu, m)
  }

  // -------------------------------------------------------------------------------------------- frame

  update(step: number): void {
    const [premier] = this.toArm
    if (premier && (estMort(premier) || this.jeu.P.civ.prepare(premier.h))) this.toArm.shift()
    for (const m of this.list) {
      if (estMort(m)) m.state = 'mort'
      if (m.state === 'mort' || m.p.external) m.p.aimAt = null
      else this.agir(m, step)
    }
  }

  private agir(m: T.Cultist, step: number): void {
    const { jeu } = this
    const { p } = m
    const dada = jeu.P.dada.root.position
    this.recoil(m)
    const d = groundDistance(p, dada)
    const b = bearing(p, dada)
    if (!jeu.here(p.o)) arreter(p)
    else if (m.h.shooter.reactor?.busy) this.stagger(m)
    else if (m.state === 'calme') this.guetter(m, step, d, b)
    else if (jeu.P.life.dead) baisserLesArmes(m)
    else {
      m.sheath = null
      if (regarde(m, step)) m.los = clear(jeu, m)
      if (m.melee) melee(jeu, m, step, d, b)
      else gun(jeu, m, step, d, b)
    }
  }

  private guetter(m: T.Cultist, step: number, d: number, b: number): void {
    const { behavior } = m.s.o
    const attentif = regarde(m, step) && !this.jeu.P.life.dead
    if (attentif && ((!m.retenu && this.sees(m, d, b)) || touched(m))) this.alarm(m)
    if (m.state === 'calme' && (behavior === 'patrouille' || behavior === 'erre')) wander(this.jeu, m, step)
    else arreter(m.p)
  }

  private recoil({ p, h }: T.Cultist): void {
    const poussee = h.shooter.reactor?.recul?.take?.(_recul)
    if (!poussee?.lengthSq()) return
    p.x += poussee.x
    p.z += poussee.z
    this.jeu.W.obstacles.resolve(p, CULTIST_MOVE.r, floorId(p))
  }

  private stagger(m: T.Cultist): void {
    arreter(m.p)
    m.p.aimAt = null
    if (m.state === 'calme') this.alarm(m)
    lacherLeCoup(m)
    m.pauseT = Math.max(m.pauseT, 0.3)
    m.aimT = 0
    m.fireT = Math.max(m.fireT, 0.5)
  }
}

function creerLesGens({ P, W }: T.Jeu): People {
  const autres = [P.dada.root.position]
  const gens = new People(W, { others: () => autres })
  P.state.people = gens
  W.anims.push((_temps, step) => gens.update(step))
  gens.load().catch(error => console.warn('baptisés', error))
  return gens
}

function nouveauMembre(p: T.MapNpc, h: T.Cultist['h'], s: T.Spawner): T.Cultist {
  return {
    p,
    h,
    s,
    melee: p.o.arme === 'machette',
    state: 'calme',
    retenu: false,
    seeT: CULTIST_SENSES.every * Math.random(),
    los: false,
    fireT: between(...CULTIST_GUN.every) / 2,
    aimT: 0,
    bouge: 0,
    swing: -1,
    cut: null,
    struck: false,
    pauseT: 0,
    drop: null,
    drawT: null,
    sheath: null,
    goal: null,
    waitT: 0,
    walkT: 0,
    nav: {},
  }
}

/** True in the frames in which he takes a look. */
function regarde(m: T.Cultist, step: number): boolean {
  m.seeT -= step
  if (m.seeT > 0) return false
  m.seeT = CULTIST_SENSES.every
  return true
}

function estMort({ state, h, p }: T.Cultist): boolean {
  return state === 'mort' || h.state === 'dead' || !!p.dead
}

function touched({ h }: T.Cultist): boolean {
  const reactor = isLazy(h.shooter) ? null : h.shooter.reactor
  return (
    h.cause === 'touché' || !!(reactor?.lastHit || reactor?.queue.length || reactor?.dead || reactor?.down)
  )
}

/** Over Dada's body. */
function baisserLesArmes(m: T.Cultist): void {
  arreter(m.p)
  m.p.aimAt = null
  if (!m.melee || m.sheath !== null) return
  m.sheath = 0
  m.swing = -1
}
