// Pictures, drawn small, from where a player strays to: off the paths and under the firs, where the pilot never walks.
// In each, Dada is to be seen, and the picture isn't black.
import { attendrePret } from '../pages.mjs'
import type { Noter } from './epreuves'
import { DELAI, type Salle } from './salle'

/**
 * Share of his body that may be hidden, and of the picture that may be as good as black; for how much of a play-through's
 * chapters out of doors he may be hidden all the same, and for how many seconds in a row: two looks, each half a second
 * and a frame after the one before.
 */
export const PERDU = { cache: 0.5, noir: 2 / 3, temps: 0.01, daffilee: 1.25 }

/** Chapters by their maps; where he stands, and the degrees towards which he and the camera look. */
const ENDROITS: Readonly<Record<number, readonly [x: number, z: number, cap: number][]>> = {
  // Off the hunters' path, with a fir's crown round the camera; and under the trees by the landing.
  1: [
    [135.4, 83.9, 70],
    [137, 61.8, 210],
    [128, 78, 200],
  ],
}
const TAILLE = { width: 480, height: 270 }

export async function regarder(salle: Salle, noter: Noter): Promise<void> {
  const reglages = { carteGraphique: 'tout', invincible: true } as const
  const { page, suivi, fermer } = await salle.poste('regards', reglages, TAILLE)
  try {
    await page.exposeFunction('__journal', () => {})
    for (const [chapitre, endroits] of Object.entries(ENDROITS)) {
      await page.goto(`jeu.html?chapitre=${chapitre}&x=${endroits[0][0]}&z=${endroits[0][1]}`)
      await attendrePret(page, suivi, { delai: DELAI })
      for (const endroit of endroits) {
        const { cache, noir } = await page.evaluate(async ([x, z, cap]) => {
          const { dada, state, world } = globalThis.__player!
          // Whatever is said to him there comes first.
          for (let fois = 0; fois < 2; fois++) {
            dada!.root.position.set(x, world!.ground(x, z), z)
            await __pilote.faire(null)
          }
          state.rig!.yaw = state.explore.yaw = (cap * Math.PI) / 180
          await __pilote.jusqua(() => false, 1.5)
          return __pilote.regarder()
        }, endroit)
        const detail = `${Math.round(100 * (cache ?? 1))} % of him hidden, ${Math.round(100 * noir)} % black`
        const bien = (cache ?? 1) <= PERDU.cache && noir <= PERDU.noir
        noter(`chapter ${chapitre} at ${endroit.slice(0, 2)}: in sight`, bien, detail)
      }
    }
    noter('astray without an error', suivi.erreurs === 0)
  } finally {
    await fermer()
  }
}
