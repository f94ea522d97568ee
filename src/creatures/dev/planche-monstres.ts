// Monsters on the looking page, in the real horde: npm run photo -- 'planche.html?quoi=creatures/monstres'
import { loadMixamo } from '../../characters/motion/mixamo'
import type { Genre, Planche } from '../../shared/planche-types'
import { corpsDe } from '../../wounds/dev/planche-tirs'
import { essaiHorde, whole } from './essai-horde'

type Essai = ReturnType<typeof essaiHorde>
/** Far enough not to be seen, and in view of one that faces +z. */
const AWAY = -25
const AHEAD = 9

function scene(
  texte: string,
  instants: number[],
  dadaZ: number,
  stage: (essai: Essai, seeds: number[]) => void,
): Genre {
  return {
    texte: `${texte}: graines=<seeds>, secondes=<n> goes by first`,
    exemple: 'vue=bande',
    async montrer(question) {
      await loadMixamo('hit')
      const essai = essaiHorde(await corpsDe(new URLSearchParams({ corps: question.get('corps') ?? 'Dada' })))
      const { root } = essai.dada
      root.position.z = dadaZ
      root.rotation.y = Math.PI
      if (Math.abs(dadaZ) > 3) root.removeFromParent()
      stage(essai, (question.get('graines') ?? '1,2,3,4,5').split(',').map(Number))
      // Hidden as they are, their walls would count in the framing.
      for (const { shooter } of essai.horde.list) shooter.wall?.mesh.removeFromParent()
      essai.until(Number(question.get('secondes')) || 0.1)
      return { objet: essai.scene, seul: true, instants, temps: t => void essai.until(t) }
    },
  }
}

const inRow = ({ put }: Essai, seeds: number[]) =>
  seeds.map((seed, i) => put(seed, i - (seeds.length - 1) / 2, 0))

/** A trunk with one arm lies between two dead, who have lost what it needs. */
function piecedTogether({ put, live, tear }: Essai, seeds: number[]): void {
  const [m, left, right] = [0, -0.7, 0.7].map((x, i) => put(whole(seeds[i]), x, 0))
  live(0.1)
  for (const bone of ['thigh.L', 'thigh.R', 'upperarm.L']) tear(m, bone)
  tear(m, 'head', 0.05)
  for (const piece of m.shooter.pieces.splice(0)) piece.dispose()
  for (const bone of ['thigh.L', 'upperarm.R']) tear(left, bone)
  tear(right, 'thigh.R')
  tear(right, 'head', 0.05)
  for (const giver of [left, right]) {
    giver.shooter.reactor!.kill({ strength: 0.2 })
    // Neither picks anything up, merges or rises.
    giver.busy = 'grab'
  }
}

export default {
  monstres: scene('at rest', [0.5, 1.5, 2.5, 3.5], AWAY, inRow),
  chasse: scene('hunting', [2, 2.3, 2.6, 2.9, 3.2, 3.5, 3.8, 4.1], AHEAD, inRow),
  prise: scene('a grab', [0.4, 0.8, 1.1, 1.4, 2, 4, 7, 10], 1.1, ({ put, horde, infest }, [seed]) => {
    put(seed, 0, 0).brain.set('chase')
    horde.onAttack = m => infest.grab(m)
  }),
  releve: scene(
    'killed, and rising',
    [1.9, 2.4, 2.8, 3.2, 3.6, 4, 4.4, 5],
    AWAY,
    ({ put, live, horde }, [seed]) => {
      const m = put(seed, 0, 0)
      live(0.1)
      m.shooter.reactor!.kill({ strength: 0.4 })
      live(1.8)
      horde.rise(m)
    },
  ),
  greffe: scene(
    'taking its arm back',
    [0.3, 1.5, 2.5, 3.5, 4.2, 4.7, 5.2, 6.5],
    AWAY,
    ({ put, live, tear }, [seed]) => {
      const m = put(whole(seed), 0, 0)
      live(0.1)
      tear(m, 'upperarm.L')
    },
  ),
  assemblage: scene('one made of three', [2, 5, 8, 11, 14, 17, 20, 24], AWAY, piecedTogether),
} satisfies Planche
