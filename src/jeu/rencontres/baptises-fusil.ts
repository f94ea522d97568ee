// A cultist with a shotgun: he keeps his distance, takes his time to aim, and moves when something is in his line.
import { Ray, Vector3 } from 'three'
import { turnTowards } from '../../creatures/people'
import { between } from '../../shared/random'
import type { Cultist, Jeu, MapNpc } from '../types'
import { arreter, CULTIST_MOVE, step } from './baptises-pas'

export const CULTIST_GUN = {
  /** Metres between which he stands, and beyond which he runs. */
  near: 6,
  far: 13,
  run: 19,
  /** Seconds between two shots, of aiming before one, and of looking for a clear line. */
  every: [2, 3.2],
  aim: 0.9,
  bouge: 1.2,
  damage: 18,
  /** Of a miss. */
  spread: 0.05,
} as const
/** Height at which Dada is aimed at, and how well the gunman must face him. */
const MIRE = { hauteur: 1.25, cone: 0.2 }
const PORTEE_DU_BRUIT = 30

const _tete = new Vector3()
const _recul = { x: 0, z: 0 }

function hitChance(metres: number): number {
  return Math.max(0.15, 0.85 - 0.04 * metres)
}

/** `d` and `b`: distance and bearing to Dada. */
export function gun(jeu: Jeu, m: Cultist, dt: number, d: number, b: number): void {
  const { p } = m
  const dada = jeu.P.dada.root.position
  p.kick = Math.max(0, (p.kick ?? 0) - 4 * dt)
  m.bouge -= dt
  if (!m.los || m.bouge > 0 || d > CULTIST_GUN.far) {
    baisser(m)
    step(jeu, m, dada, d > CULTIST_GUN.run ? CULTIST_MOVE.run : 1.7, dt)
    return
  }
  if (d < CULTIST_GUN.near) {
    _recul.x = p.x - 2 * Math.sin(b)
    _recul.z = p.z - 2 * Math.cos(b)
    step(jeu, m, _recul, CULTIST_MOVE.walk, dt, b)
  } else arreter(p)
  const ecart = turnTowards(p, b, d < CULTIST_GUN.near ? 0 : 5 * dt)

  p.aimAt = (p.aimAt ?? new Vector3()).copy(dada)
  p.aimAt.y += MIRE.hauteur
  m.aimT += dt
  m.fireT -= dt
  if (m.fireT > 0 || m.aimT < CULTIST_GUN.aim || Math.abs(ecart) > MIRE.cone) return
  if (tirLibre(jeu, p, p.aimAt)) {
    m.fireT = between(...CULTIST_GUN.every)
    fire(jeu, m, d, p.aimAt)
  } else {
    m.bouge = CULTIST_GUN.bouge
    baisser(m)
  }
}

function baisser(m: Cultist): void {
  m.p.aimAt = null
  m.aimT = 0
}

/** The barrel doesn't stick through a wall, and nothing stands before it. */
function tirLibre({ P: { world } }: Jeu, p: MapNpc, cible: Vector3): boolean {
  const bouche = boucheDe(p)
  _tete.setFromMatrixPosition(p.c.bones.head.matrixWorld)
  return (!p.long || world.vue(_tete, bouche, 0.02)) && world.vue(bouche, cible)
}

function fire(jeu: Jeu, { p, h }: Cultist, d: number, cible: Vector3): void {
  const { civ, life, world, state } = jeu.P
  const bouche = boucheDe(p)
  p.kick = 1
  jeu.muzzle(bouche)
  jeu.sound.blast(bouche)
  civ.noise(bouche, PORTEE_DU_BRUIT, 'coup de feu', h)
  jeu.baptises.noise(bouche)
  if (Math.random() < hitChance(d)) {
    life.hurt(CULTIST_GUN.damage, p)
    return
  }
  const ecart = new Vector3(between(-1, 1), between(-0.4, 0.6), between(-1, 1))
  const sens = cible
    .clone()
    .sub(bouche)
    .normalize()
    .addScaledVector(ecart, 2.5 * CULTIST_GUN.spread)
  const impact = world.cast(new Ray(bouche, sens.normalize()).recast(0.3), 60)
  if (impact) state.impacts?.burst(impact.point, impact.normal, impact.surface, 1)
}

function boucheDe({ long, c }: MapNpc): Vector3 {
  return long ? long.root.localToWorld(long.muzzle.clone()) : c.bones.head.getWorldPosition(new Vector3())
}
