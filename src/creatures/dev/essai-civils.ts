// Civilians beside a horde and Dada, stepped by hand in the engine's order. Needs a document.
import { buildCharacter } from '../../characters'
import { randomSpec } from '../../characters/random-spec'
import { ShootMode } from '../../wounds/shoot'
import { Civilians } from '../civilians'
import type { CivilianRecord } from '../types'
import { pendant } from './essai-gens'
import { essaiHorde } from './essai-horde'

export const SMALL_BUILD = { detail: 'ps1', textureSize: 128 } as const

export function essaiCivils() {
  const dada = buildCharacter(randomSpec(3), SMALL_BUILD)
  const { horde, put, scene } = essaiHorde(dada, {
    prey: () => civ.prey(),
    onAttack: (m, { h }) => void (h && civ.attacked(m, h)),
  })
  const container = document.createElement('div')
  const vp = { ...horde.vp, container }
  const civ: Civilians = new Civilians({
    vp,
    horde,
    ShootModeClass: ShootMode,
    dada: () => dada,
    build: SMALL_BUILD,
  })

  /** At a place, facing +z, and not turning by himself. */
  const human = (x: number, z: number): CivilianRecord => {
    const h = civ.spawn(7)!
    h.c.root.position.set(x, 0, z)
    h.c.root.rotation.y = 0
    h.c.root.updateMatrixWorld()
    return Object.assign(h, { fixed: true, lookT: Infinity })
  }
  /** Answers the seconds that went by. */
  const live = (seconds: number, until?: () => unknown) =>
    pendant(seconds, step => {
      civ.update(step)
      horde.update(step, civ.time)
      civ.late(step)
      return !!until?.()
    })
  return { dada, horde, civ, scene, monster: put, human, live }
}
