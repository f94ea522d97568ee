// How a cultist gets about and what he sees: his steps along the map's ways, his strolls, his line to Dada.
import { Vector3 } from 'three'
import { bearing, groundDistance } from '../../creatures/monsters/senses'
import { floorId, stepAside, turnTowards } from '../../creatures/people'
import type { PositionXZ } from '../../creatures/types'
import { TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import type { Cultist, Jeu, MapNpc } from '../types'

/** m/s; `turn` is the share of what is left in a second, `r` the body's radius. */
export const CULTIST_MOVE = { walk: 1.4, run: 3.2, turn: 7, r: 0.3 }
const ECART = { membre: 0.6, dada: 0.75 }
/** Share of the group's radius, and of the walking speed; seconds at a goal, and at most on the way to it. */
const FLANERIE = { rayon: 0.6, allure: 0.75, pause: [2, 5], lasse: 12, essais: 8 } as const
/** Height at which Dada is looked for. */
const POITRINE = 1.35

const _tete = new Vector3()
const _dada = new Vector3()

export function arreter(p: MapNpc): void {
  p.moving = p.running = false
}

/** Nothing lies between his eyes and Dada. */
export function clear({ P }: Jeu, { p }: Cultist): boolean {
  _dada.copy(P.dada.root.position).y += POITRINE
  return P.world.vue(_tete.setFromMatrixPosition(p.c.bones.head.matrixWorld), _dada)
}

/** Round what is in the way; with a `face`, straight there, backwards or sideways. */
export function step(
  jeu: Jeu,
  m: Cultist,
  but: PositionXZ,
  vitesse: number,
  dt: number,
  face: number | null = null,
): void {
  const { p } = m
  const etape = face === null ? prochaineEtape(jeu, m, but) : but
  const reste = groundDistance(p, but)
  if (reste < 0.05 || groundDistance(p, etape) < 0.001 || dt <= 0) {
    arreter(p)
    return
  }
  const cap = bearing(p, etape)
  const ecart = turnTowards(p, face ?? cap, CULTIST_MOVE.turn * dt)
  const pas = Math.min(vitesse * dt, reste) * (face === null ? Math.max(0.25, Math.cos(ecart)) : 0.6)
  p.x += Math.sin(cap) * pas
  p.z += Math.cos(cap) * pas
  jeu.W.obstacles.resolve(p, CULTIST_MOVE.r, floorId(p))
  for (const autre of jeu.baptises.list) {
    if (autre !== m && autre.state !== 'mort' && autre.p.floor === p.floor)
      stepAside(p, autre.p, ECART.membre, 0.5)
  }
  stepAside(p, jeu.P.dada.root.position, ECART.dada, 1)
  p.moving = true
  p.running = vitesse > 1.5
}

export function wander(jeu: Jeu, m: Cultist, dt: number): void {
  if (m.waitT > 0) {
    m.waitT -= dt
    arreter(m.p)
    return
  }
  m.walkT += dt
  if (m.goal && (groundDistance(m.p, m.goal) < 0.4 || m.walkT > FLANERIE.lasse)) {
    m.goal = null
    m.waitT = between(...FLANERIE.pause)
    arreter(m.p)
    return
  }
  if (!m.goal) {
    m.goal = butDeFlanerie(jeu, m)
    m.walkT = 0
  }
  step(jeu, m, m.goal, FLANERIE.allure * CULTIST_MOVE.walk, dt)
}

function prochaineEtape({ P }: Jeu, { p, nav }: Cultist, but: PositionXZ): PositionXZ {
  const { chemins } = P.world
  Object.assign(p, chemins.coince(nav, p, floorId(p)))
  return chemins.vers(nav, p, but, floorId(p))
}

/** In plain sight of the group's point, so that he keeps to his room. */
function butDeFlanerie({ P }: Jeu, { p, s: { o } }: Cultist): PositionXZ {
  const centre = { x: o.x, z: o.y }
  const rayon = FLANERIE.rayon * Math.max(2, o.radius ?? 6)
  for (let essai = 0; essai < FLANERIE.essais; essai++) {
    const angle = Math.random() * TAU
    const distance = Math.random() * rayon
    const but = { x: o.x + Math.sin(angle) * distance, z: o.y + Math.cos(angle) * distance }
    if (P.world.chemins.libreEntre(centre, but, floorId(p))) return but
  }
  return centre
}
