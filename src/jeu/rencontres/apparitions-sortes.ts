// What a monster item makes of a plain monster: its clothes, its gait, its legs, its lives, and how it waits.
import { Vector3 } from 'three'
import { randomSpec } from '../../characters/random-spec'
import { normalizeSpec } from '../../characters/spec'
import type { CharacterSpec } from '../../characters/types'
import { monsterSpec, monsterSprouts } from '../../creatures/monsters/recipe'
import type { ProjectSheets } from '../../creatures/people'
import type { MonsterRecord, Recipe } from '../../creatures/types'
import { TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import type { MapItem } from '../../world/types'
import type { Jeu, Spawner } from '../types'
import { SPAWN } from './apparitions-vue'
import { endurcir } from './coriaces'

const IMAGES_PAR_SECONDE = 30

/** Whom the item's `perso` names, for the first of a group; the others wear the same. */
export function personne(
  { perso = '' }: MapItem,
  seed: number,
  premier: boolean,
  fiches?: ProjectSheets | null,
) {
  const fiche = fiches?.get(perso)
  if (!fiche) return undefined
  const lui = normalizeSpec(structuredClone(fiche))
  return premier ? lui : { ...randomSpec(seed), outfit: lui.outfit }
}

/** `lui` is who it was, if the story names him. */
export function specOf({ tenue }: MapItem, seed: number, lui?: CharacterSpec): Recipe {
  if (lui) return monsterSpec(seed, lui)
  if (tenue !== 'soldat baptisé') return seed
  const recette = monsterSpec(seed)
  const { outfit } = recette.spec
  const camouflage = { pattern: 'camo', color: '#4a5d3a' } as const
  outfit.top = { ...outfit.top, ...camouflage, style: 'sweater', sleeves: 'long', color2: '#2a3324' }
  outfit.bottom = { ...outfit.bottom, ...camouflage, type: 'pants', length: 'long', color2: '#2a2c22' }
  outfit.coat = { ...outfit.coat, type: 'long', open: true, pattern: 'solid', color: '#5a1612' }
  outfit.shoes = { ...outfit.shoes, type: 'boots', color: '#1b1b1d', color2: '#1b1b1d' }
  outfit.jacket.type = outfit.hat.type = 'none'
  return { ...recette, missing: [], sprouts: monsterSprouts(recette.seed) }
}

export function variant(jeu: Jeu, m: MonsterRecord, { o, woke }: Spawner): void {
  if (String(o.coriace ?? '') !== '') endurcir(m, Number(o.coriace) || 0)
  if (o.kind === 'boss') enBoss(m)
  else if (o.kind === 'rôdeur') enRodeur(m)
  else if (o.kind === 'créature') sansJambes(m, () => between(0.45, 0.65))
  if (m.coriace === undefined) jeu.recon.armer(m, m.seed)
  if (woke) return
  if (o.behavior === 'dort') m.brain.asleep = true
  else if (o.behavior === 'embuscade') feign(m)
}

function enBoss({ style, brain }: MonsterRecord): void {
  style.speed = between(1.8, 2.2)
  style.period *= 0.5
  style.step *= 1.4
  style.knee *= 1.2
  style.lean += 0.1
  style.turn *= 1.7
  style.arms = 'reach2'
  style.grab = 0.85
  brain.react *= 0.35
}

function enRodeur({ style, brain }: MonsterRecord): void {
  style.speed = between(1.9, 2.6)
  style.period *= 0.45
  style.step *= 1.5
  style.knee *= 1.3
  style.lean += 0.15
  style.lurch *= 0.5
  style.turn *= 1.8
  style.arms = 'reach2'
  brain.react *= 0.4
}

/** Both legs end in the thigh, at the share of it that `ou` answers; it falls, and will crawl. */
export function sansJambes({ shooter }: MonsterRecord, ou: () => number): void {
  for (const cote of ['L', 'R'] as const) {
    const [bone, t] = [`thigh.${cote}`, ou()]
    // Its recipe may have taken more of this leg already.
    if (!shooter.amputations.some(vieille => vieille.bone === bone && vieille.t <= t))
      shooter.amputate(`leg.${cote}`, { bone, t })
  }
  const chute = { dir: new Vector3(0, 0, 1), strength: 0.3 }
  shooter.applyLimbs(chute)
  shooter.reactor?.fall(chute)
}

function feign(m: MonsterRecord): void {
  const { mesh, bones } = m.c
  const point = bones.spine.getWorldPosition(new Vector3())
  point.y += 0.2
  const dir = new Vector3().setFromCylindricalCoords(1, between(0, TAU), 0)
  m.feint = true
  m.shooter.reactor?.kill({ point: mesh.worldToLocal(point), dir, strength: 0.15, head: 0 })
}

/** Lets a body that is placed down finish its fall before anybody sees it. */
export function coucher({ P }: Jeu, m: MonsterRecord): void {
  const { horde, dada, state } = P
  const pos = dada.root.position
  const proies = [{ key: 'dada', name: 'Dada', pos, eye: dada.bones.head.getWorldPosition(new Vector3()) }]
  const step = 1 / IMAGES_PAR_SECONDE
  for (let reste = Math.round(SPAWN.couche * IMAGES_PAR_SECONDE) - 1; reste >= 0; reste--)
    horde.step(m, step, state.time - reste * step, pos, proies, horde.wall())
}
