// What a benchmark is. `npm run bench` runs every `src/**/*.bench.ts` whose path holds the word it was given:
//
//   export default {
//     ou: 'page',                     // or 'node', or ['node', 'page']
//     async mesurer() {
//       const nu = await duree(() => renderer.render(scene, camera))
//       const jeu = await duree(() => frame(1 / 60))
//       return [{ nom: 'frame', valeur: jeu, unite: 'ms' }, { nom: 'frame / bare render', valeur: jeu / nu, max: 2 }]
//     },
//   } satisfies Banc
//
// Machines differ, so limits belong on ratios between measurements of one run, not on milliseconds.

export interface Mesure {
  nom: string
  valeur: number
  unite?: string
  /** The benchmark fails above or below these. */
  max?: number
  min?: number
}

export interface Banc {
  ou: 'node' | 'page' | ('node' | 'page')[]
  mesurer: () => Mesure[] | Promise<Mesure[]>
}

/** Median milliseconds of a call, after warming up: at least `fois` calls and `pendant` ms. */
export async function duree(
  appel: () => unknown,
  { fois = 9, pendant = 300, chauffe = 3 }: { fois?: number; pendant?: number; chauffe?: number } = {},
): Promise<number> {
  for (let i = 0; i < chauffe; i++) await appel()
  const temps: number[] = []
  const fin = performance.now() + pendant
  while (temps.length < fois || performance.now() < fin) {
    const debut = performance.now()
    const suite = appel()
    if (suite instanceof Promise) await suite
    temps.push(performance.now() - debut)
  }
  temps.sort((a, b) => a - b)
  return temps[temps.length >> 1]!
}

export const mediane = (temps: number[]) => temps.sort((a, b) => a - b)[temps.length >> 1]
