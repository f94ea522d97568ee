// A horde with Dada and nothing else, stepped by hand: for the looking page and the tests. Needs a document.
import { Group, PerspectiveCamera } from 'three'
import { buildCharacter } from '../../characters/index'
import { applyPose } from '../../characters/motion/anim'
import { randomSpec } from '../../characters/random-spec'
import type { Character } from '../../characters/types'
import type { CutKey } from '../../wounds/types'
import { stumpKeyOf } from '../monsters/chains'
import { Horde } from '../monsters/horde'
import { Infestation } from '../monsters/infestation'
import { monsterSpec } from '../monsters/recipe'
import type { HordeOptions, MonsterRecord, Recipe } from '../types'

const STEP = 1 / 60

/** The monster of a seed with all its limbs. */
export const whole = (seed: number): Recipe => ({ ...monsterSpec(seed), missing: [] })

export function essaiHorde(
  dada: Character = buildCharacter(randomSpec(3), { textureSize: 128 }),
  options: Partial<HordeOptions> = {},
) {
  const scene = new Group().add(dada.root)
  const container = document.createElement('div')
  const vp = {
    scene,
    stage: scene,
    container,
    camera: new PerspectiveCamera(),
    renderer: { domElement: container },
  }
  const horde = new Horde({ vp, dada: () => dada, ...options })
  const infest = new Infestation({ scene, horde })
  infest.install(dada)
  let time = 0

  /** At a place, facing +z unless told otherwise. */
  const put = (recipe: Recipe, x: number, z: number, yaw = 0): MonsterRecord => {
    const m = horde.spawn(recipe)!
    m.c.root.position.set(x, 0, z)
    m.c.root.rotation.y = yaw
    horde.collide?.(m.c.root.position, 0.35)
    m.c.root.updateMatrixWorld(true)
    return m
  }
  /** Runs this many seconds, or until `done`; tells whether it came to that. */
  const live = (seconds: number, done: () => unknown = () => false): boolean => {
    for (const end = time + seconds - STEP / 2; time < end; ) {
      time += STEP
      horde.update(STEP, time)
      infest.update(STEP)
      applyPose(dada.bones, 'idle', time)
      dada.root.updateMatrixWorld()
      infest.late(STEP)
      if (done()) return true
    }
    return false
  }
  const tear = (m: MonsterRecord, bone: string, t = 0.5, key: CutKey = stumpKeyOf(bone)) =>
    horde.reasm.tear(m, key, bone, t)
  return { scene, dada, horde, infest, put, live, tear, until: (t: number) => live(t - time) }
}
