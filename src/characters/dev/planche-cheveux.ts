// Loose hair on the looking page: somebody runs, stops and turns round, and the springs do the rest.
import { smoothstep } from '../../shared/maths'
import type { Planche } from '../../shared/planche-types'
import { buildCharacter } from '../index'
import { applyPose } from '../motion/anim'
import { isMixamo, loadMixamo } from '../motion/mixamo'
import type { CharacterSpec } from '../types'

const FRAME = 1 / 60
/** When he stops and when he turns, in seconds; metres a second before that. */
const HALTE = 1.1
const VOLTE = 1.7
const ALLURE = 3

export function cheveux(fiche: (question: URLSearchParams) => Promise<CharacterSpec>): Planche {
  return {
    cheveux: {
      texte:
        'swinging hair: runs, stops at 1.1 s, turns at 1.7 s: qui=<name>, coupe=<style>, meches=<0 to 2>, repos=1 without springs',
      exemple: ['qui=Reyes&coupe=long&vue=bande', 'qui=Pierce&vue=bande&angle=90'],
      montrer: async question => {
        const spec = await fiche(question)
        const { hair } = spec
        hair.style = (question.get('coupe') ?? hair.style) as typeof hair.style
        hair.locksLeft = question.get('meches') ?? hair.locksLeft
        hair.locksRight = question.get('meches') ?? hair.locksRight
        for (const clip of ['run', 'idle']) if (isMixamo(clip)) await loadMixamo(clip)
        const { root, bones, jiggle, spec: fini } = buildCharacter(spec)
        const ressorts = question.get('repos') ? null : jiggle
        let image = 0
        const temps = (secondes: number) => {
          for (; image * FRAME <= secondes; image++) {
            const t = image * FRAME
            root.position.z = ALLURE * Math.min(t, HALTE)
            root.rotation.y = 2.4 * smoothstep(VOLTE, VOLTE + 0.35, t)
            applyPose(bones, t < HALTE ? 'run' : 'idle', t)
            root.updateMatrixWorld(true)
            ressorts?.update(FRAME)
          }
          // The picture stays on him; the springs only know where he was.
          root.position.set(0, 0, 0)
        }
        temps(0)
        const instants = Array.from({ length: 16 }, (_, i) => 0.3 + 0.14 * i)
        return {
          objet: root,
          seul: true,
          temps,
          instants,
          note: `${fini.name}: ${jiggle?.names ?? 'no springs'}`,
        }
      },
    },
  }
}
