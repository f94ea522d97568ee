// What the programs of a page ask of a graphics card. The software renderer grants more than a player's card does.
import { samplerTypes } from '../../engine/dev/samplers'
import type { Visite } from './visite-banc'

export interface Besoins {
  nom: string
  /** Names of its samplers, once for each texture unit. */
  unites: string[]
  /** Rows of four numbers, for both stages together. */
  vecteurs: number
}

/** Of the programs that are still alive. */
export function besoinsDesProgrammes({ P, programmes }: Visite): Besoins[] {
  const gl = P.vp.renderer.getContext() as WebGL2RenderingContext
  const samplers = samplerTypes(gl)
  const lignes: Record<number, number> = { [gl.FLOAT_MAT2]: 2, [gl.FLOAT_MAT3]: 3, [gl.FLOAT_MAT4]: 4 }
  return programmes
    .filter(programme => gl.isProgram(programme))
    .map(programme => {
      const connu = P.vp.renderer.info.programs?.find(({ program }) => program === programme)
      const besoins: Besoins = {
        nom: connu?.name || connu?.cacheKey.slice(0, 20) || '',
        unites: [],
        vecteurs: 0,
      }
      for (let i = gl.getProgramParameter(programme, gl.ACTIVE_UNIFORMS); i--; ) {
        const { name, type, size } = gl.getActiveUniform(programme, i)!
        if (samplers.includes(type)) besoins.unites.push(...Array<string>(size).fill(name))
        else besoins.vecteurs += size * (lignes[type] ?? 1)
      }
      return besoins
    })
}
